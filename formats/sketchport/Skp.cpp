/*
 * Reads SketchUp files into scenes and writes scenes back. Reading goes in two steps: the bytes
 * become a `skp::Model`, from which a `CSkpReader` then fills the scene, with one `CSkpMaterials`
 * for the materials and textures. Saving first reports what the format will lose, then completes
 * the normals and leaves the rest to a `CSkpWriter`. The folder of unpacked textures passes from
 * `Read` through the scene to `ReleaseParser`.
 */
#include "formats/sketchport/Skp.h"

#include "3dzor/mesh/channels/Channel.h"
#include "3dzor/scene/editing/SmoothNormals.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "formats/common/ParserFile.h"
#include "formats/common/SmoothingGroups.h"
#include "formats/common/WriterTools.h"
#include "formats/sketchport/SkpMaterials.h"
#include "formats/sketchport/SkpReader.h"
#include "formats/sketchport/SkpWriter.h"
#include "formats/sketchport/Texts.h"
#include "platform/skp/ModelFile.h"
#include "zortools/foundation/io/FileIo.h"

namespace {

_UNIT_MODE GetSceneUnit(const skp::Model& model) {
    // A model without a unit counts as centimeters; a number past the end of the table, such as 5,
    // is shown in inches.
    const auto unit = size_t(model.unit.value_or(skp::CENTIMETERS));
    return unit < std::size(kShownUnits) ? kShownUnits[unit] : UNIT_INCH;
}

CString GetReasonText(const skp::ReadResult& result) {
    switch (result.outcome) {
    case skp::ReadResult::TOO_OLD: return LoadStringW(TEXT_TOO_OLD);
    case skp::ReadResult::DAMAGED: return FormatString(TEXT_UNREADABLE, result.damagedAt);
    case skp::ReadResult::ENDLESS_NESTING: return FormatString(TEXT_ENDLESS_NESTING, skp::kDeepestNesting);
    default: return {};
    }
}

}

C3DScene* CSkp::Read(const CString& fileName, CSceneImportOptions& options) {
    skp::Model model;
    CParserFile file(fileName, CParserFile::READ);
    const std::string_view bytes = file.GetText();
    const skp::ReadResult result = skp::ReadModel(bytes, model);
    if (result.outcome != skp::ReadResult::DONE) return Fail(IO_BAD_FORMAT, options, GetReasonText(result));
    CWarnings warnings(options);
    if (const size_t damaged = result.damagedElements + model.lostMaterials)
        warnings.AddFailure(TEXT_DAMAGED_ELEMENTS, damaged);

    // Until `Detach` the reference holds the scene, so that a failure or a cancellation further
    // down lets go of it.
    CRef<C3DScene> scene(C3DScene::Create());
    scene->SetUnit(GetSceneUnit(model));
    scene->SetScaleFactor(C3DScene::GetUnitFactor(UNIT_INCH));
    CSkpMaterials materials(model, *scene, fileName, warnings);
    CSkpReader(model, *scene, materials, warnings, bytes.size()).ReadModel();
    warnings.Report();
    ThrowIfCancelled();
    if (scene->GetNodeNbr(nullptr, OBJECT_GEOMETRY) == 0) return Fail(IO_NO_INFORMATION, options);
    // Up to here `materials` owns the folder. Without written textures there is none, and the
    // scene gets no parser data.
    if (CTextureFolder folder = materials.TakeFolder())
        scene->SetParserData(true, GetIoMgr().GetClass(), folder.release());
    return scene.Detach();
}

void CSkp::SaveDefaultOptions(CSceneExportOptions& options) {
    options.m_forcedFlags = EXPORT_KEEP_BACK_MATERIALS;
    options.m_defaultFlags = EXPORT_GENERATE_UV;
    options.m_unit = UNIT_INCH;
    options.m_namedPictures = 0; // they lie in the file
}

bool CSkp::Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) {
    SetScene(scene);
    // The losses are reported before `CompleteNormals` works on the objects, so they concern the
    // scene as it was handed over.
    ReportLostTextures(*scene, options);
    ReportIgnoredAlpha(*scene, options);
    ReportLostTints(*scene, options, [](const C3DMaterial& material) { return GetTinting(material).has_value(); });
    for (const auto& [node, object] : WalkGeometry(*scene)) ReportLostChannels(*object, CHANNEL_VC, options);
    ReportLostNormals(*scene, options);
    for (const auto& [node, object] : WalkGeometry(*scene, OBJECT_POLYGON | OBJECT_PATCH, WALK_OBJECTS_ONCE))
        CompleteNormals(*object, *scene);
    return CSkpWriter(*scene, options).SaveModel(fileName);
}

bool CSkp::ReleaseParser(bool loading, void* parserData) {
    // This is the pointer that `Read` released to the scene. The temporary owner takes it back and
    // ends it; after saving there is nothing of the kind.
    if (loading) CTextureFolder(static_cast<CString*>(parserData)).reset();
    return loading;
}
