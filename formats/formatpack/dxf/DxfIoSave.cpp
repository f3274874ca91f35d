/*
 * Writes a scene as a text drawing with one layer for each object. The constructor of CWriter
 * gathers the objects, gives them unique layer names and picks an encoding that suits all of
 * these; header, layers and entities then follow in this order, which the format expects. Text
 * collects in m_text and goes to the file in large pieces, the last of them at the end of
 * WriteEntities, so that must be called last. The writing methods rely on the flags of
 * SaveDefaultOptions, as they apply no node matrix and write four corners of a face at most.
 */
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/Texts.h"
#include "3dzor/scene/editing/FarOrigin.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "formats/common/ParserFile.h"
#include "formats/common/WriterTools.h"
#include "formats/formatpack/dxf/DxfCodes.h"
#include "formats/formatpack/dxf/DxfColors.h"
#include "formats/formatpack/dxf/DxfIo.h"
#include "formats/formatpack/dxf/DxfNames.h"
#include "zortools/foundation/text/StringTools.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <unordered_map>
#include <vector>

using namespace dxf;

namespace {

constexpr int kNeutralColor = 7; // white, or black on white

class CWriter {
public:
    CWriter(IoFile& file, const C3DScene& scene);

    /// Only for what stands in code pages, or has a unit.
    void WriteHeader();
    void WriteLayers();
    void WriteEntities();

private:
    struct CItem {
        std::string layer;
        C3DTVector<float> place;
        const C3DBaseObject* object;
        bool isHidden;
    };

    void WriteCurve(const std::string& layer, const C3DGeomObject& curve);
    void WritePolyfaceMesh(const std::string& layer, const C3DGeomObject& object);
    void WriteSingleFaces(const std::string& layer, const C3DGeomObject& object);
    void AddFaceColor(const C3DGeomObject& object, size_t face);
    int GetLayerColor(const C3DBaseObject* object);
    int GetColor(uint32_t material);

    // A group is two lines, the code and the value: 8 and "Wall" become "8\nWall\n".
    void Add(int code, std::string_view value) {
        AppendNumber(m_text, code);
        (m_text += '\n').append(value) += '\n';
    }
    // The formatted number is a temporary, which lives until the other Add has copied it.
    void Add(int code, int value) { Add(code, std::string_view(FormatNumber(value))); }
    void AddPoint(const C3DTPoint<float>& point, int code = POINT);
    void Flush() {
        m_file.FileWrite(m_text.data(), m_text.size());
        m_text.clear();
    }
    // Keeps the buffer near 1 MB (1 << 20 bytes) however large the scene is, and is where a long
    // save notices that it was cancelled.
    void FlushIfLong() {
        if (m_text.size() <= 1 << 20) return;
        ThrowIfCancelled();
        Flush();
    }

    IoFile& m_file;
    const C3DScene& m_scene;
    std::string m_text;
    // A placeholder until the constructor knows all names.
    NameEncoding m_encoding{CString()};
    std::vector<CItem> m_items;                 // each on its own layer
    // Must be set before AddPoint is called, which writes coordinates with regard to it.
    C3DTVector<float> m_place;                  // of the one being written
    std::unordered_map<uint32_t, int> m_colors; // by material
};

CWriter::CWriter(IoFile& file, const C3DScene& scene) : m_file(file), m_scene(scene) {
    CHashTable<CString> used; // letter case makes no difference
    std::vector<CString> names;
    CString allNames;
    for (const auto& [node, object] : WalkNodes(m_scene)) {
        // These get no layer either, since layers are written from m_items.
        if (object->GetKindOf() == OBJECT_GROUP || object->IsFlagSet(OBJECT_EMPTY)) continue;
        const CString name = CleanName(node->GetName());
        // Uniqueness is tested in capitals, but the layer keeps its own letters and takes over
        // just what was appended. "Wall" stays as it is; a later "WALL" gets the addition.
        const CString unique = GetUniqueName(used, CString(name).MakeUpper());
        names.push_back(name + unique.Mid(name.GetLength()));
        allNames += names.back();
        m_items.push_back({{}, GetNodePlace(*node), object, node->IsFlagSet(NODE_HIDDEN)});
    }
    // The encoding depends on all names together, so they are encoded in a second pass. Both lists
    // grew in the same loop, so index i means the same object in each.
    m_encoding = NameEncoding(allNames);
    for (size_t i = 0; i < names.size(); i++) m_items[i].layer = m_encoding.Encode(names[i]);
}

// The neutral colour is entered first and stays if the scene has no material of this id. A known
// id skips the search of the palette.
int CWriter::GetColor(uint32_t id) {
    const auto [found, isNew] = m_colors.try_emplace(id, kNeutralColor);
    if (const C3DMaterial* material = isNew ? m_scene.GetMaterialByID(id) : nullptr)
        found->second = static_cast<int>(FindDxfColor(GetSeenColor(*material)));
    return found->second;
}

// A mesh lends its layer the colour of its first face; AddFaceColor then writes a colour only for
// faces that differ. Without faces it is the neutral one.
int CWriter::GetLayerColor(const C3DBaseObject* object) {
    if (const auto* curve = ObjectAs<C3DCurve>(object)) return GetColor(curve->GetMaterialID());
    const auto* mesh = ObjectAs<C3DGeomObject>(object);
    return mesh && mesh->GetFaceNbr() > 0 ? GetColor(mesh->GetFaceList()->GetMaterials()[0]) : kNeutralColor;
}

// Writes three groups whose codes lie NEXT_AXIS apart: 10, 20 and 30 for the first corner of a
// face, 11, 21 and 31 for the second.
void CWriter::AddPoint(const C3DTPoint<float>& point, int code) {
    constexpr std::ptrdiff_t kDecimals = 6;
    for (int axis = 0; axis < 3; axis++) {
        AppendNumber(m_text, code + NEXT_AXIS * axis);
        m_text += '\n';
        // As many digits as it takes to read the same number back, with six decimals at least.
        char digits[64];
        char* end = m_place[axis] == 0
                        ? std::to_chars(digits, std::end(digits), point[axis], std::chars_format::fixed).ptr
                        : WriteFarCoordinate(digits, std::end(digits), point[axis], m_place[axis]);
        // A whole number has no point yet, and `comma` is then where it goes: "2" becomes
        // "2.000000" and "0.5" becomes "0.500000", while "0.12345678" stays. The largest float has
        // 39 digits before the point, so 64 characters leave room for this.
        char* const comma = std::find(digits, end, '.');
        if (comma == end) *end++ = '.';
        while (end - comma <= kDecimals) *end++ = '0';
        m_text.append(digits, end) += '\n';
    }
}

/// 0 when the scene has none that drawings know.
int GetUnitNumber(const C3DScene& scene) {
    // Compares the ratio, so the tolerance is the same for tiny and huge units and a rounded scale
    // factor still matches.
    const auto isUnit = [&](_UNIT_MODE unit) {
        return unit != UNIT_UNDEFINED && std::abs(scene.GetScaleFactor() / C3DScene::GetUnitFactor(unit) - 1) < 1e-5;
    };
    const auto* const unit = std::ranges::find_if(kUnits, isUnit);
    // The number of a unit is its index in kUnits. A unit that the scene is not certain of is not
    // written.
    return scene.IsUnitCertain() && unit != std::end(kUnits) ? static_cast<int>(unit - kUnits) : 0;
}

void CWriter::WriteHeader() {
    const int unit = GetUnitNumber(m_scene);
    // Plain ASCII names and no unit need no header, so the file then begins with the tables.
    if (m_encoding.codePage.empty() && unit == 0) return;
    Add(KEYWORD, "SECTION");
    Add(NAME, "HEADER");
    Add(VARIABLE, "$ACADVER");
    Add(VERSION, m_encoding.isUtf8 ? "AC1021" : "AC1009"); // the first release with UTF-8, or the last simple one
    // Also written for UTF-8, where NameEncoding leaves "1252" as the page; the version above is
    // what tells the two apart.
    if (!m_encoding.codePage.empty()) {
        Add(VARIABLE, "$DWGCODEPAGE");
        Add(VARIABLE_TEXT, "ANSI_" + m_encoding.codePage);
    }
    if (unit != 0) {
        Add(VARIABLE, "$INSUNITS");
        Add(VARIABLE_NUMBER, unit);
    }
    Add(KEYWORD, "ENDSEC");
}

void CWriter::WriteLayers() {
    Add(KEYWORD, "SECTION");
    Add(NAME, "TABLES");
    Add(KEYWORD, "TABLE");
    Add(NAME, "LAYER");
    Add(TABLE_SIZE, static_cast<int>(m_items.size()));
    for (const auto& [layer, place, object, isHidden] : m_items) {
        Add(KEYWORD, "LAYER");
        Add(NAME, layer);
        Add(FLAGS, 0);
        // A negative colour turns the layer off, which is how a hidden object is kept: 7 becomes
        // -7.
        Add(COLOR, isHidden ? -GetLayerColor(object) : GetLayerColor(object));
        Add(LINE_TYPE, "CONTINUOUS");
    }
    Add(KEYWORD, "ENDTAB");
    Add(KEYWORD, "ENDSEC");
}

void CWriter::WriteEntities() {
    Add(KEYWORD, "SECTION");
    Add(NAME, "ENTITIES");
    for (const auto& [layer, place, object, isHidden] : m_items) {
        const auto* mesh = ObjectAs<C3DGeomObject>(object);
        // What has no points leaves no entity, though its layer is already in the table.
        if (!mesh || !mesh->GetPointList()) continue;
        m_place = place;
        // Curves are geometry objects too, so they must be sorted out before the number of points
        // decides. A mesh of 32767 points still fits a polyface mesh, one of 32768 is written face
        // by face.
        if (mesh->GetKindOf() == OBJECT_CURVE)
            WriteCurve(layer, *mesh);
        else if (mesh->GetPointNbr() > INT16_MAX) // the numbers of a polyface mesh have 16 bits
            WriteSingleFaces(layer, *mesh);
        else
            WritePolyfaceMesh(layer, *mesh);
    }
    Add(KEYWORD, "ENDSEC");
    Add(KEYWORD, "EOF");
    // FlushIfLong leaves up to 1 MB behind, which would be missing from the file without this.
    Flush();
}

// No colour is written, because GetLayerColor has given the layer the curve's own.
void CWriter::WriteCurve(const std::string& layer, const C3DGeomObject& curve) {
    Add(KEYWORD, "POLYLINE");
    Add(LAYER, layer);
    Add(VERTICES_FOLLOW, 1);
    Add(FLAGS, POLYLINE_3D);
    for (const C3DTPoint<float>& point : curve.GetPointList()->GetPoints()) {
        Add(KEYWORD, "VERTEX");
        Add(LAYER, layer);
        AddPoint(point);
        Add(FLAGS, VERTEX_3D);
        FlushIfLong();
    }
    Add(KEYWORD, "SEQEND");
}

// Used both for counting and for writing the faces, so that the count in the header of a polyface
// mesh agrees with what follows.
bool IsWritten(const C3DFaceList& faces, size_t face) {
    return faces.IsValid(face) && faces.GetCorners(face).size() >= 3;
}

void CWriter::AddFaceColor(const C3DGeomObject& object, size_t face) {
    const int color = GetColor(object.GetFaceList()->GetMaterials()[face]);
    if (color != GetLayerColor(&object)) Add(COLOR, color);
}

void CWriter::WriteSingleFaces(const std::string& layer, const C3DGeomObject& object) {
    const C3DFaceList& faces = *object.GetFaceList();
    const std::span<const C3DTPoint<float>> points = object.GetPointList()->GetPoints();
    for (size_t face = 0; face < static_cast<size_t>(faces.GetSize()); face++) {
        if (!IsWritten(faces, face)) continue;
        Add(KEYWORD, "3DFACE");
        Add(LAYER, layer);
        AddFaceColor(object, face);
        const std::span<const int> corners = faces.GetCorners(face);
        // A triangle 5, 6, 7 is written as 5, 6, 7, 7. Corners after the fourth would be dropped,
        // hence EXPORT_QUADRANGULATE.
        for (size_t i = 0; i < 4; i++) // triangles have the last corner twice
            AddPoint(points[size_t(corners[std::min(i, corners.size() - 1)])], POINT + static_cast<int>(i));
        FlushIfLong();
    }
}

// All points come first and then the faces, which refer to them by number, so the points must keep
// their order and none may be skipped.
void CWriter::WritePolyfaceMesh(const std::string& layer, const C3DGeomObject& object) {
    const C3DFaceList& faces = *object.GetFaceList();
    int count = 0;
    for (size_t face = 0; face < static_cast<size_t>(faces.GetSize()); face++) count += IsWritten(faces, face);

    Add(KEYWORD, "POLYLINE");
    Add(LAYER, layer);
    Add(FLAGS, POLYLINE_FACES);
    Add(VERTICES_FOLLOW, 1);
    Add(POLYLINE_POINT_COUNT, object.GetPointNbr());
    Add(POLYLINE_FACE_COUNT, std::min(count, INT16_MAX)); // nobody relies on it, but it must fit
    for (const C3DTPoint<float>& point : object.GetPointList()->GetPoints()) {
        Add(KEYWORD, "VERTEX");
        Add(LAYER, layer);
        Add(FLAGS, VERTEX_OF_FACES | VERTEX_IS_POINT);
        AddPoint(point);
        FlushIfLong();
    }
    for (size_t face = 0; face < static_cast<size_t>(faces.GetSize()); face++) {
        if (!IsWritten(faces, face)) continue;
        Add(KEYWORD, "VERTEX");
        Add(LAYER, layer);
        AddFaceColor(object, face);
        Add(FLAGS, VERTEX_OF_FACES);
        // A vertex that stands for a face has no place of its own; zeros fill its three
        // coordinates.
        m_text += "10\n0\n20\n0\n30\n0\n";
        const std::span<const int> corners = faces.GetCorners(face);
        // Corners count from 1 in the file: 0, 1, 2 become 1, 2, 3. Unlike a 3DFACE, a triangle
        // simply has no fourth group.
        for (size_t i = 0; i < std::min<size_t>(corners.size(), 4); i++)
            Add(VERTEX_CORNER + static_cast<int>(i), corners[i] + 1);
        FlushIfLong();
    }
    Add(KEYWORD, "SEQEND");
}

/// Whether the nearest colour of the palette is visibly another one.
bool HasOtherColor(const C3DMaterial* material) {
    constexpr int kVisible = 8;
    const CRGBColor own = GetSeenColor(*material), written = GetDxfColor(FindDxfColor(own));
    // The channel that is furthest off decides: a difference of 8 passes, one of 9 is reported.
    return std::max({std::abs(own.r - written.r), std::abs(own.g - written.g), std::abs(own.b - written.b)}) > kVisible;
}

}

void CDxfIo::SaveDefaultOptions(CSceneExportOptions& options) {
    // The writer puts out points as they are stored, without the node's matrix, so it needs global
    // coordinates, and it has no groups for texture coordinates or normals.
    options.m_forcedFlags = EXPORT_REMOVE_GROUPS | EXPORT_REMOVE_UV | EXPORT_REMOVE_VERTEX_COLORS |
                            EXPORT_REMOVE_NORMALS | EXPORT_QUADRANGULATE | EXPORT_SUBDIVIDE_PATCHES |
                            EXPORT_UNIQUE_NAMES | EXPORT_GLOBAL_COORDINATES;
    options.m_addsFarOrigin = true;
    options.m_namedPictures = 0;
}

bool CDxfIo::Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) {
    // Losses are noted before the file is opened and do not depend on the writing.
    ReportLostMaterials(*scene, options);
    if (std::ranges::any_of(GetMaterials(*scene), HasOtherColor))
        options.m_losses.Note(ELoss::OfMaterials, TEXT_EXACT_COLORS);
    CParserFile file(fileName, CParserFile::WRITE);
    CWriter writer(file, *scene);
    writer.WriteHeader();
    writer.WriteLayers();
    writer.WriteEntities();
    file.Finish();
    return true;
}
