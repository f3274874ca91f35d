/*
 * Carries scenes between Cinema 4D documents and the program, in both directions. Read parses the
 * bytes, imports the scene and, if asked, hands it the document context as parser data. Update
 * changes a copy of that context, and Save does the same when the stored document still fits the
 * scene; otherwise Save builds a new document. Since saving works on copies, the context in the
 * scene stays ready for the next time, until ReleaseParser deletes it.
 */
#include "formats/cinemaport/CinemaPort.h"

#include "3dzor/mesh/math/AxisSwap.h"
#include "3dzor/scene/Texts.h"
#include "3dzor/scene/editing/TextureTransforms.h"
#include "3dzor/scene/io/FileGaps.h"
#include "3dzor/scene/io/StoredMeshes.h"
#include "3dzor/scene/tree/Scene.h"
#include "formats/cinemaport/MaterialExport.h"
#include "formats/cinemaport/SceneExport.h"
#include "formats/cinemaport/SceneImport.h"
#include "formats/cinemaport/TextureMapping.h"
#include "formats/common/ParserFile.h"
#include "formats/common/WriterTools.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/text/UserTexts.h"

using namespace cinema;

namespace {

// Callers pass isOurs when the document was built or changed here; the log then gets a note. A
// document saved as it was read gets none.
void Write(const c4d::Document& document, const CString& fileName, bool isOurs, CSceneExportOptions& options) {
    SaveBytes(fileName, document.Save());
    if (isOurs) options.AddLogInfo(IoLogInfo::information, LoadStringW(TEXT_UNTRIED));
}

// Returns null on failure and puts the cause into reason: the place of the fault if the bytes are
// at least recognised as a document, otherwise that it is another kind of file.
std::unique_ptr<c4d::Document> Load(const CString& fileName, CString& reason) {
    CParserFile file(fileName, CParserFile::READ);
    const std::string_view bytes = file.GetText();
    size_t faultAt;
    auto document = c4d::Document::Load(bytes, faultAt);
    if (!document)
        reason =
            c4d::Document::IsDocument(bytes) ? FormatString(TEXT_DAMAGED_FILE, faultAt) : LoadStringW(TEXT_OTHER_FILE);
    return document;
}

}

void CinemaPort::LoadDefaultOptions(CSceneImportOptions& options) {
    options.m_swap = SWAP_YZ;
    options.m_forcedFlags = options.m_defaultFlags = 0;
}

// The context belongs to the unique_ptr until the scene takes it over, so the early returns free
// it. The caller receives the reference to the scene.
C3DScene* CinemaPort::Read(const CString& fileName, CSceneImportOptions& options) {
    auto context = std::make_unique<CinemaDocContext>();
    context->fileName = fileName;
    CString reason;
    context->document = Load(fileName, reason);
    if (!context->document) return Fail(IO_CANNOT_OPEN, options, reason);

    CRef<C3DScene> scene(C3DScene::Create());
    scene->AddTexturePath(fileStripName(fileName) + L"tex/");
    CWarnings warnings(options);
    ImportScene(*context, *scene, warnings, options.m_flags & IMPORT_KEEP_FOR_UPDATE);
    // Objects without a cache are fatal if the scene got no points at all; otherwise reading goes
    // on.
    if (reason = warnings.GetListSentence(TEXT_NO_CACHE); !reason.IsEmpty() && scene->GetPointNbr() == 0)
        return Fail(reason, options);
    CFileGaps gaps;
    gaps.failure = warnings.GetListSentence(TEXT_DAMAGED_MESH);
    gaps.NoteIn(*scene);
    warnings.Report();
    // The class stored here lets Save recognise the parser data as its own.
    if (options.m_flags & IMPORT_KEEP_FOR_UPDATE) scene->SetParserData(true, GetIoMgr().GetClass(), context.release());
    scene->CleanGroups(true);
    return scene.Detach();
}

void CinemaPort::SaveDefaultOptions(CSceneExportOptions& options) {
    options.m_swap = SWAP_YZ;
    options.m_forcedFlags = EXPORT_QUADRANGULATE;
    options.m_defaultFlags = 0;
    options.m_keepsTextureTransforms = options.m_keepsWeights = true;
    options.m_namedPictures = ~0u;
}

bool CinemaPort::Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) {
    // A file whose meshes we cannot change may still be saved as it is.
    unsigned sourceClass;
    // The pointer may belong to another format, so it must not be followed before the class has
    // been compared. The order of the conditions below sees to that.
    const auto* source = static_cast<const CinemaDocContext*>(scene->GetParserData(sourceClass));
    const bool isOwn = fileIsSameFile(fileName, scene->GetFilename().GetFileName());
    if (source && sourceClass == GetIoMgr().GetClass() && IsSceneStored(*scene, *source) &&
        GetRemovedObjects(*scene, !isOwn || options.m_flags & EXPORT_HIDDEN_OBJECTS).IsEmpty() &&
        GetChangedMaterials(*scene).IsEmpty() && GetChangedObjects(*scene).IsEmpty()) {
        options.m_keepsFile = true;
        options.m_writtenPoints += CountJoinedPoints(*scene);
        CinemaDocContext copy = source->Copy();
        const bool isChanged = MoveTextureNames(*scene, copy, options);
        Write(*copy.document, fileName, isChanged, options);
        return true;
    }

    CinemaDocContext context{c4d::Document::Create()};
    CWarnings warnings(options);
    const std::vector<const C3DMaterial*> materials = GetMaterials(*scene);
    if (!std::ranges::all_of(materials, [](const C3DMaterial* each) { return CanTagProject(*each); }))
        scene->GenerateUVW();
    // The transforms are worked into the scene just when some material does not fit a texture tag.
    // A loss is noted if that fails, or if a material does not have one texture channel.
    const bool areKept =
        std::ranges::all_of(materials, [](const C3DMaterial* each) { return FitsTextureTag(*each); }) ||
        ApplyTextureTransforms(*scene, true);
    if (!areKept || !std::ranges::all_of(materials, HasOneTextureChannel))
        options.m_losses.Note(ELoss::OfMaterials, TEXT_OTHER_PLACES);
    ReportLostTints(*scene, options);
    const auto losesTexture = [](const C3DMaterial* each) {
        return each->GetAmbientMaps() && !each->IsFlagSet(MATERIAL_GLOWS);
    };
    if (std::ranges::any_of(materials, losesTexture)) options.m_losses.Note(ELoss::OfMaterials, TEXT_AMBIENT_TEXTURES);
    // A failed export returns before Write, so the target file is not touched.
    if (!ExportScene(*scene, fileName, context, warnings)) return Fail(LoadStringW(TEXT_TOO_DEEP), options);
    warnings.Report();
    Write(*context.document, fileName, true, options);
    return true;
}

// Null counts as no obstacle here, so Update tests for it separately.
bool CinemaPort::CanUpdate(void* parserData) const {
    const auto* context = static_cast<const CinemaDocContext*>(parserData);
    return !context || (context->document && context->document->CanChangeMeshes());
}

bool CinemaPort::Update(const CString& fileName, C3DScene* scene, void* parserData, CSceneExportOptions& options) {
    if (!parserData || !CanUpdate(parserData)) return false;
    CinemaDocContext copy = static_cast<const CinemaDocContext*>(parserData)->Copy();
    CWarnings warnings(options);
    const bool isRenamed = MoveTextureNames(*scene, copy, options); // first, as objects lose nodes
    // UpdateScene has to stand on the left: after a renaming, the reverse order would skip it and
    // save the old meshes.
    const bool isChanged = UpdateScene(*scene, copy, warnings) || isRenamed;
    warnings.Report();
    options.m_writtenPoints += CountJoinedPoints(*scene);
    Write(*copy.document, fileName, isChanged, options);
    return true;
}

bool CinemaPort::ReleaseParser(bool, void* parserData) {
    // Without the cast to its real type, the context's destructor would not run.
    delete static_cast<CinemaDocContext*>(parserData);
    return true;
}
