/*
 * Reads a dotXSI file into a new scene. Read checks the header, loads the whole text into an
 * XsiScene and then has ConvertModel build a node for each model, parents before children. Meshes
 * and their materials are converted on the way through the shared context, which also knows
 * whether the file's index arrays are shifted. What was left out can be reported only after that,
 * for the mesh conversion adds to the list.
 */
#include "3dzor/scene/io/FileGaps.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/tree/Scene.h"
#include "formats/common/BlockFormats.h"
#include "formats/common/MeshBuilding.h"
#include "formats/common/ParserFile.h"
#include "formats/xsiport/XsiPort.h"
#include "formats/xsiport/XsiReadContext.h"
#include "platform/core/Words.h"
#include "platform/dotxsi/XsiFile.h"
#include "zortools/foundation/text/UserTexts.h"

#include <cstring>

namespace {

/// Whether the file comes from a version of Deep Exploration that wrote index arrays in another order. A file without
/// an originator may name it in one of its first lines.
bool HasShiftedArrays(std::string_view originator, std::string_view file) {
    constexpr int kLines = 20, kFirstGoodVersion = 7;
    constexpr const char *kProgram = "deep exploration", *kVersion = "version ";
    CStringA text = originator;
    text.MakeLower();
    // An originator in the file settles the matter alone; the lines are searched only without one.
    for (int line = 0; originator.empty() && line < kLines && text.Find(kProgram) < 0; line++) {
        // The last line may have no line break, so both cuts are held to what is left of the text.
        const size_t end = std::min(file.find('\n'), file.size());
        text = file.substr(0, end);
        text.MakeLower();
        file.remove_prefix(std::min(end + 1, file.size()));
    }
    const int at = text.Find(kVersion);
    if (text.Find(kProgram) < 0 || at < 0) return false;
    const std::string rest = text.Mid(at + int(strlen(kVersion))).TrimLeft().Str();
    int32_t version = 0;
    // "version 6" counts as shifted and "version 7" does not; without a readable number the arrays
    // are taken as they stand.
    return ParseLeadingNumber(rest, version) && version < kFirstGoodVersion;
}

C4x4TMatrix<float> ToMatrix(const XsiTransform& transform) {
    C4x4TMatrix<float> matrix;
    // Goes through the order of the axes from its end. The axis letter gives the place of its
    // angle: 'Y' - 'X' is 1, the second.
    for (auto axis = transform.order.rbegin(); axis != transform.order.rend(); ++axis)
        if (const float angle = transform.rotation[size_t(*axis - 'X')]; angle != 0)
            matrix.Rotate(-angle, *axis == 'X', *axis == 'Y', *axis == 'Z'); // which turns clockwise
    matrix.Scale(transform.scale[0], transform.scale[1], transform.scale[2]);
    // Written straight into the matrix after the rotation and scale, so neither changes the shift.
    matrix.SetColumn(3, {transform.shift[0], transform.shift[1], transform.shift[2]});
    return matrix;
}

void ConvertModel(XsiModel& model, C3DSceneNode* parent, CXsiReadContext& context) {
    ThrowIfCancelled();
    C3DBaseObject* object = model.mesh ? context.ConvertMesh(*model.mesh) : nullptr;
    // Frees the source's mesh at once, so that a large file is not held twice until the end.
    model.mesh.reset();
    C3DSceneNode* node =
        AddNamedNode(context.scene, parent, object ? object : new C3DGroup, context.file.Decode(model.name));
    node->SetFlag(NODE_HIDDEN, !model.isVisible);
    if (model.transform) node->AddKey(0, C3DMatrixKey(ToMatrix(*model.transform)));
    for (XsiModel& child : model.children) ConvertModel(child, node, context);
}

}

void XsiPort::LoadDefaultOptions(CSceneImportOptions& options) {
    options.m_forcedFlags = IMPORT_CLEAN_GROUPS;
    options.m_defaultFlags = 0;
}

C3DScene* XsiPort::Read(const CString& fileName, CSceneImportOptions& options) {
    SetScene(nullptr);
    CParserFile file(fileName, CParserFile::READ, IoFile::TEXT);
    const std::string_view text = file.GetText();
    XsiScene source;
    // Names the stage that was under way, for the log entry if the file turns out to be malformed.
    const char* step = "CXSIParser::Open";
    try {
        CheckXsiHeader(text);
        step = "dotXSILoader::Read";
        source = LoadXsiScene(text);
    } catch (const CBlockError& error) {
        options.AddLogInfo(IoLogInfo::information, FormatString(L"ERROR : %s", step));
        return Fail(IO_BAD_FORMAT, options, FromUtf8(error.what()));
    }

    CRef<C3DScene> scene(C3DScene::Create());
    SetScene(scene.Get());
    // Holds references to the source, the file and the scene, so all three must outlast it.
    CXsiReadContext context{source, file.GetTextFile(), *scene, HasShiftedArrays(source.originator, text)};
    for (XsiModel& model : source.models) ConvertModel(model, nullptr, context);
    ThrowIfCancelled();
    ReportLeftOut(source.leftOut, options);
    std::set<CString> skipped;
    for (const std::string& type : source.skipped) skipped.insert(FromUtf8(type));
    NoteLeftOut(*scene, skipped);
    return scene.Detach();
}
