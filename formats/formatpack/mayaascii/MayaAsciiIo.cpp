#include "formats/formatpack/mayaascii/MayaAsciiIo.h"

#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/faces/EdgeLoop.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "formats/common/ParserFile.h"
#include "formats/common/WriterTools.h"
#include "platform/core/Numbers.h"
#include "platform/core/WriterName.h"
#include "zortools/foundation/files/FilePath.h"

namespace {

/// Names are parts of commands. The preparation leaves only letters, digits and underscores; no name begins with a
/// digit.
std::string ToNodeName(const CString& name) {
    const std::string text = ToUtf8(name);
    return text.empty() || (text[0] >= '0' && text[0] <= '9') ? '_' + text : text;
}

class CScriptWriter {
public:
    explicit CScriptWriter(IoFile& file) : m_file(file) {}

    template <class... Part> void Write(const Part&... parts) {
        (Append(parts), ...);
        constexpr size_t kBlock = 1 << 20;
        if (m_text.size() >= kBlock) Flush();
    }
    void WriteMesh(const std::string& name, const C3DGeomObject& object);
    void WriteCurve(const std::string& name, const C3DGeomObject& object);
    void Flush() {
        m_file.FileWrite(m_text.data(), m_text.size());
        m_text.clear();
    }

private:
    void Append(std::string_view text) { m_text += text; }
    template <class Number>
    requires std::is_arithmetic_v<Number>
    void Append(Number value) {
        AppendNumber(m_text, value);
        m_text += ' ';
    }

    IoFile& m_file;
    std::string m_text;
};

void CScriptWriter::WriteMesh(const std::string& name, const C3DGeomObject& object) {
    const std::span<const C3DTPoint<float>> points = object.GetPointList()->GetPoints();
    const C3DFaceList& faces = *object.GetFaceList();
    CEdgeGraph edges;
    edges.Build(faces);
    if (edges.IsEmpty()) return;

    Write("createNode \"mesh\" -n \"", name, "\";\n\tsetAttr -k off \".v\";\n");
    const auto writeHeader = [&](std::string_view attribute, size_t count, std::string_view type) {
        Write("\tsetAttr -s ", count, "\"", attribute, "\";\n\tsetAttr \"", attribute, "[0:", count - 1, "]\"", type);
    };
    writeHeader(".vt", points.size(), " -type \"float3\"");
    for (const auto& point : points) Write("\n\t\t", point.x, point.y, point.z);

    Write(";\n");
    writeHeader(".ed", edges.GetCount(), "");
    constexpr size_t kEdgesPerLine = 10;
    size_t number = 0;
    for (const auto& [edge, users] : edges) Write(number++ % kEdgesPerLine ? "" : "\n\t\t", edge.first, edge.second, 0);

    Write(";\n");
    std::vector<int> loop;
    writeHeader(".fc", size_t(faces.GetNumberOfFaces(FACE_INVALID | FACE_SKIPPED, false)), " -type \"polyFaces\"");
    for (const size_t face : WalkValidFaces(faces)) {
        loop.clear();
        AppendEdgeLoop(edges, faces.GetCorners(face), loop);
        Write("\n\t\tf ", loop.size());
        for (const int edge : loop) Write(edge);
    }
    Write(";\n");
}

void CScriptWriter::WriteCurve(const std::string& name, const C3DGeomObject& object) {
    const std::span<const C3DTPoint<float>> points = object.GetPointList()->GetPoints();
    if (points.size() < 2) return; // no curve for the command
    Write("curve -n \"", name, "\" -d 1");
    for (const auto& point : points) Write("\n\t-p ", point.x, point.y, point.z);
    Write(";\n");
}

}

void CMayaAsciiIo::SaveDefaultOptions(CSceneExportOptions& options) {
    options.m_forcedFlags =
        EXPORT_REMOVE_GROUPS | EXPORT_REMOVE_UV | EXPORT_REMOVE_VERTEX_COLORS | EXPORT_GLOBAL_COORDINATES;
    options.m_unit = UNIT_CENTIMETER;
    options.m_objectNameRule = NAME_RULE_IDENTIFIER | NAME_RULE_NOT_EMPTY;
}

bool CMayaAsciiIo::Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) {
    CParserFile file(fileName, CParserFile::WRITE);
    CScriptWriter out(file);
    const std::string title = ToLineText(fileStripPath(fileName));
    out.Write("//Maya ASCII 2.0 scene\n//Name : ", title, "\n//Write by " WRITER_NAME ".\nrequires maya \"2.0\";\n",
              "currentUnit -l centimeter -a degree -t film;\n");
    for (const auto& [node, object] : WalkGeometry(*scene)) {
        const std::string name = ToNodeName(node->GetName());
        if (!object->GetPointList() || object->IsFlagSet(OBJECT_EMPTY)) continue;
        if (object->GetKindOf() == OBJECT_CURVE)
            out.WriteCurve(name, *object);
        else if (object->GetFaceList())
            out.WriteMesh(name, *object);
    }
    out.Write("// End of file ", title, "\n");
    out.Flush();
    file.Finish();
    return true;
}
