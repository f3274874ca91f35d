#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/tree/Scene.h"
#include "formats/common/ParserFile.h"
#include "formats/formatpack/dxf/DxfColors.h"
#include "formats/formatpack/dxf/DxfGroups.h"
#include "formats/formatpack/dxf/DxfIo.h"
#include "platform/core/CodePage.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/threads/ThreadMarks.h"

#include <array>
#include <bitset>
#include <charconv>
#include <climits>
#include <cmath>
#include <deque>
#include <map>
#include <numbers>
#include <optional>
#include <unordered_map>

namespace {

enum PolylineFlags {
    POLYLINE_CLOSED = 1,
    POLYLINE_FITTED = 4,
    POLYLINE_3D = 8,
    POLYLINE_GRID = 16,
    POLYLINE_CLOSED_ACROSS = 32,
    POLYLINE_FACES = 64
};
enum VertexFlags { VERTEX_CONTROLS_FIT = 16, VERTEX_IS_POINT = 64, VERTEX_OF_FACES = 128 };

/// The groups from one keyword to the next.
class CEntity {
public:
    std::string_view keyword;
    std::string_view layer;
    std::string_view name; // or the section's, block's, layer's or table's

    // Of a mesh
    std::vector<C3DTPoint<float>> points;
    std::vector<int> faces; // the number of corners and then the corners, for one face after another

    void Begin(std::string_view newKeyword) {
        keyword = newKeyword;
        m_isMesh = keyword == "MESH";
        m_isInFaces = false;
        points.clear();
        faces.clear();
        layer = name = {};
        m_present.reset();
    }
    void Add(const CDxfGroups& group) {
        const int code = group.GetCode();
        if (code == 8) layer = group.GetText();
        if (code == 2 && name.empty()) name = group.GetText();
        if (const size_t place = GetPlace(code); place > 0 && group.GetNumber(m_numbers[place])) m_present.set(place);
        if (m_isMesh) AddToMesh(group);
    }

    bool Has(int code) const { return m_present[GetPlace(code)]; }
    double Get(int code, double missing = 0) const { return Has(code) ? m_numbers[GetPlace(code)] : missing; }
    int GetInt(int code) const { return ToInt(Get(code)); }

    /// The point whose x has that code; nothing when more than one coordinate is missing.
    std::optional<C3DTPoint<float>> GetPoint(int code) const {
        if (Has(code) + Has(code + 10) + Has(code + 20) < 2) return {};
        return C3DTPoint<float>(Get(code), Get(code + 10), Get(code + 20));
    }
    /// 0 when it has none of its own.
    int GetColor() const {
        if (Has(420)) return (GetInt(420) & 0xFFFFFF) | int(kDxfTrueColor);
        const int number = GetInt(62); // negative for a layer that is switched off
        return number > -256 && number < 256 ? std::abs(number) : 0;
    }

private:
    static size_t GetPlace(int code) {
        if (code >= 10 && code < 80) return static_cast<size_t>(code);
        if (code == 210 || code == 220 || code == 230) return static_cast<size_t>(code / 10 - 20);
        return code == 420 ? 4 : 0;
    }

    void AddToMesh(const CDxfGroups& group) {
        const int code = group.GetCode();
        double value = 0;
        group.GetNumber(value);
        if (code >= 93 && code <= 95) m_isInFaces = code == 93; // edges follow
        if (code == 90 && m_isInFaces) faces.push_back(ToInt(value));
        if (code == 10) points.emplace_back(value, 0, 0);
        if (code == 20 && !points.empty()) points.back().y = static_cast<float>(value);
        if (code == 30 && !points.empty()) points.back().z = static_cast<float>(value);
    }

    bool m_isMesh = false;
    bool m_isInFaces = false;
    std::array<double, 80> m_numbers;
    std::bitset<80> m_present;
};

C4x4TMatrix<float> MakeMove(double x, double y, double z) {
    C4x4TMatrix<float> matrix;
    matrix.SetTranslation(x, y, z);
    return matrix;
}

/// The plane that a flat entity was drawn in, given by its normal alone.
C4x4TMatrix<float> GetPlane(const CEntity& entity) {
    C4x4TMatrix<float> matrix;
    C3DTVector<double> z(entity.Get(210), entity.Get(220), entity.Get(230, 1));
    const double length = std::hypot(z.x, z.y, z.z);
    if (!(length > 0) || !std::isfinite(length)) return matrix;
    z.x /= length, z.y /= length, z.z /= length;
    // The x axis is at right angles to the scene's z axis or, for a normal close to that, to its y axis.
    constexpr double kClose = 1.0 / 64;
    C3DTVector<double> x(-z.y, z.x, 0.0);
    if (std::abs(z.x) < kClose && std::abs(z.y) < kClose) x = C3DTVector<double>(z.z, 0.0, -z.x);
    const double xLength = std::hypot(x.x, x.y, x.z);
    x.x /= xLength, x.y /= xLength, x.z /= xLength;
    matrix.SetColumn(0, C3DTVector<float>(x.x, x.y, x.z));
    matrix.SetColumn(1, C3DTVector<float>(z.y * x.z - z.z * x.y, z.z * x.x - z.x * x.z, z.x * x.y - z.y * x.x));
    matrix.SetColumn(2, C3DTVector<float>(z.x, z.y, z.z));
    return matrix;
}

struct Layer {
    CString name;
    int color = 0; // 0: not in the layer table
};

/// What becomes an object: faces, or without them a line through the points.
struct Mesh {
    CString name;
    int color = 0;
    bool sharesNoPoints = false;
    std::vector<C3DTPoint<float>> points;
    std::vector<int> corners;    // of all faces
    std::vector<uint32_t> sizes; // of each face
    std::vector<int> faceColors; // 0: the mesh's
};

struct Insert {
    std::string_view block;
    std::vector<C4x4TMatrix<float>> places;
};

/// The drawing itself, or a block that it places.
struct Block {
    C3DTPoint<float> base;
    std::deque<Mesh> meshes;
    std::unordered_map<const Layer*, Mesh*> faces, lines; // one of each for a layer
    std::vector<Insert> inserts;
    enum { NEW, BEING_PLACED, PLACED } state = NEW;
    C3DSceneNode* node = nullptr; // where it was placed first
    size_t nodeCount = 0;         // with that one; 0 for a block without content
};

class CReader {
public:
    CReader(C3DScene& scene, IoFile& file)
        : m_scene(scene), m_file(file), m_groups(file.GetText()), m_nodesLeft(10'000 + file.GetText().size() / 16) {}

    void Read();
    void AddToScene();

private:
    bool NextEntity();
    void ReadVariable();
    void ReadEntity();
    void ReadFace();
    void ReadLine();
    void ReadMesh();
    void ReadPolyline();
    void ReadVertex();
    void ReadInsert();
    void EndPolyline();

    CString GetName(std::string_view text) const;
    Layer& GetLayer(std::string_view text);
    Mesh& AddMesh(const Layer& layer, const CString& name);
    Mesh& GetMesh(std::unordered_map<const Layer*, Mesh*>& meshes);

    // Both return how many nodes they added.
    size_t AddContent(Block& block, C3DSceneNode* parent);
    size_t AddInsert(const Insert& insert, C3DSceneNode* parent);
    C3DSceneNode* PlaceFirst(Block& block, const CString& name, C3DSceneNode* parent);
    C3DSceneNode* AddNode(C3DSceneNode* parent, const CString& name, C3DBaseObject* object);
    C3DBaseObject* CreateObject(Mesh& mesh);
    uint32_t GetMaterial(int color);

    C3DScene& m_scene;
    IoFile& m_file;
    CDxfGroups m_groups;
    CEntity m_entity;
    std::string_view m_variable; // of the header, the last one
    std::string m_codePage;
    bool m_atKeyword = false;

    std::unordered_map<std::string_view, Layer*> m_layersByText;
    std::map<CString, Layer> m_layers;
    CHashTable<CString> m_polylineNames, m_materialNames;
    int m_nextColor = 1;
    std::map<int, uint32_t> m_materials; // by colour

    Block m_drawing;
    std::map<std::string_view, Block> m_blocks;
    Block* m_block = &m_drawing; // that entities go to
    Mesh* m_polyline = nullptr;  // that vertices go to
    CEntity m_polylineEntity;
    size_t m_nodesLeft;
};

bool CReader::NextEntity() {
    while (!m_atKeyword) {
        if (!m_groups.Next()) return false;
        m_atKeyword = m_groups.GetCode() == 0;
    }
    m_entity.Begin(m_groups.GetText());
    while (m_groups.Next()) {
        if (m_groups.GetCode() == 0) return true;
        m_entity.Add(m_groups);
        if (m_groups.GetCode() == 9) m_variable = m_groups.GetText();
        if (!m_variable.empty()) ReadVariable();
    }
    m_atKeyword = false;
    return false; // cut off, so its numbers may be too
}

void CReader::ReadVariable() {
    if (m_variable == "$DWGCODEPAGE" && m_groups.GetCode() == 3) {
        // "ANSI_1251", or another name that is known as it is
        const std::string_view name = m_groups.GetText(), number = name.substr(std::min(name.find('_'), name.size()));
        m_codePage = number.empty() ? std::string(name) : "CP" + std::string(number.substr(1));
    } else if (m_variable == "$INSUNITS" && m_groups.GetCode() == 70) {
        constexpr _UNIT_MODE kUnits[] = {UNIT_UNDEFINED,  UNIT_INCH,       UNIT_FOOT,  UNIT_MILE,
                                         UNIT_MILLIMETER, UNIT_CENTIMETER, UNIT_METER, UNIT_KILOMETER};
        const auto unit = static_cast<unsigned>(m_entity.GetInt(70));
        if (unit == 0 || unit >= std::size(kUnits)) return;
        m_scene.SetUnit(kUnits[unit]);
        m_scene.SetScaleFactor(C3DScene::GetUnitFactor(kUnits[unit]));
    }
}

void CReader::Read() {
    std::string_view section;
    while (!ShouldCancelThread() && NextEntity()) {
        m_variable = {};
        if (m_entity.keyword == "SECTION")
            section = m_entity.name;
        else if (section == "TABLES" && m_entity.keyword == "LAYER")
            GetLayer(m_entity.name).color = m_entity.GetColor();
        else if (section == "BLOCKS" || section == "ENTITIES")
            ReadEntity();
    }
    EndPolyline();
}

void CReader::ReadEntity() {
    const std::string_view keyword = m_entity.keyword;
    if (keyword == "VERTEX") return ReadVertex();
    EndPolyline();
    if (keyword == "3DFACE") {
        ReadFace();
    } else if (keyword == "LINE") {
        ReadLine();
    } else if (keyword == "MESH") {
        ReadMesh();
    } else if (keyword == "POLYLINE") {
        ReadPolyline();
    } else if (keyword == "INSERT") {
        ReadInsert();
    } else if (keyword == "BLOCK") {
        m_block = &m_blocks[m_entity.name];
        m_block->base = m_entity.GetPoint(10).value_or(C3DTPoint<float>());
    } else if (keyword == "ENDBLK" || keyword == "ENDSEC") {
        m_block = &m_drawing;
    }
}

void CReader::ReadFace() {
    std::array<C3DTPoint<float>, 4> corners;
    uint32_t size = 0;
    for (int i = 0; i < 4; i++) {
        const auto corner = m_entity.GetPoint(10 + i);
        if (!corner && i < 3) return;
        // Triangles have a corner twice.
        if (corner && (size == 0 || *corner != corners[size - 1])) corners[size++] = *corner;
    }
    if (corners[size - 1] == corners[0]) size--;
    if (size < 3) return;
    Mesh& mesh = GetMesh(m_block->faces);
    mesh.sharesNoPoints = true;
    mesh.sizes.push_back(size);
    mesh.faceColors.push_back(m_entity.GetColor());
    for (uint32_t i = 0; i < size; i++) {
        mesh.corners.push_back(static_cast<int>(mesh.points.size()));
        mesh.points.push_back(corners[i]);
    }
}

void CReader::ReadLine() {
    const auto start = m_entity.GetPoint(10), end = m_entity.GetPoint(11);
    if (!start || !end) return;
    Mesh& mesh = GetMesh(m_block->lines);
    if (const int color = m_entity.GetColor(); color && mesh.points.empty()) mesh.color = color;
    if (mesh.points.empty() || mesh.points.back() != *start) mesh.points.push_back(*start);
    mesh.points.push_back(*end);
}

void CReader::ReadMesh() {
    const Layer& layer = GetLayer(m_entity.layer);
    Mesh& mesh = AddMesh(layer, GetUniqueName(m_polylineNames, layer.name));
    if (const int color = m_entity.GetColor()) mesh.color = color;
    mesh.points.swap(m_entity.points);
    const std::vector<int>& numbers = m_entity.faces;
    for (size_t at = 0; at < numbers.size();) {
        const int size = numbers[at++];
        if (size < 0 || static_cast<size_t>(size) > numbers.size() - at) break;
        const auto first = numbers.begin() + static_cast<ptrdiff_t>(at);
        mesh.corners.insert(mesh.corners.end(), first, first + size);
        mesh.sizes.push_back(static_cast<uint32_t>(size));
        at += static_cast<size_t>(size);
    }
    mesh.faceColors.resize(mesh.sizes.size());
}

void CReader::ReadPolyline() {
    const Layer& layer = GetLayer(m_entity.layer);
    m_polyline = &AddMesh(layer, GetUniqueName(m_polylineNames, layer.name));
    if (const int color = m_entity.GetColor()) m_polyline->color = color;
    m_polylineEntity = m_entity;
}

void CReader::ReadVertex() {
    if (!m_polyline) return;
    const int flags = m_entity.GetInt(70);
    if (m_polylineEntity.GetInt(70) & POLYLINE_FITTED && flags & VERTEX_CONTROLS_FIT) return;
    if (!(flags & VERTEX_OF_FACES) || flags & VERTEX_IS_POINT) {
        if (const auto point = m_entity.GetPoint(10)) m_polyline->points.push_back(*point);
        return;
    }
    // The points' numbers start at 1, and are negative where an edge is not drawn.
    std::array<int, 4> numbers;
    for (int i = 0; i < 4; i++) numbers[size_t(i)] = std::abs(std::max(m_entity.GetInt(71 + i), -INT_MAX));
    if (numbers[0] == 0 || numbers[1] == 0 || numbers[2] == 0) return;
    const uint32_t size = numbers[3] == 0 ? 3 : 4;
    for (uint32_t i = 0; i < size; i++) m_polyline->corners.push_back(numbers[i] - 1);
    m_polyline->sizes.push_back(size);
    m_polyline->faceColors.push_back(m_entity.GetColor());
}

/// The faces between the points of a grid, which may close in itself both ways.
void AddGridFaces(const CEntity& polyline, Mesh& mesh) {
    const int flags = polyline.GetInt(70), first = flags & POLYLINE_FITTED ? 73 : 71;
    const int rows = polyline.GetInt(first), columns = polyline.GetInt(first + 1);
    if (rows < 2 || columns < 2 || static_cast<uint64_t>(rows) * static_cast<uint64_t>(columns) != mesh.points.size())
        return;
    const auto at = [&](int row, int column) { return row % rows * columns + column % columns; };
    for (int row = 0; row < rows - !(flags & POLYLINE_CLOSED); row++)
        for (int column = 0; column < columns - !(flags & POLYLINE_CLOSED_ACROSS); column++) {
            mesh.corners.insert(mesh.corners.end(),
                                {at(row, column), at(row, column + 1), at(row + 1, column + 1), at(row + 1, column)});
            mesh.sizes.push_back(4);
        }
    mesh.faceColors.resize(mesh.sizes.size());
}

void CReader::EndPolyline() {
    if (!m_polyline) return;
    Mesh& mesh = *std::exchange(m_polyline, nullptr);
    const int flags = m_polylineEntity.GetInt(70);
    if (flags & POLYLINE_GRID) {
        AddGridFaces(m_polylineEntity, mesh);
    } else if (!(flags & POLYLINE_FACES)) {
        if (flags & POLYLINE_CLOSED && !mesh.points.empty() && mesh.points.front() != mesh.points.back())
            mesh.points.push_back(C3DTPoint<float>(mesh.points.front()));
        if (flags & POLYLINE_3D) return;
        const C4x4TMatrix<float> plane = GetPlane(m_polylineEntity);
        for (C3DTPoint<float>& point : mesh.points) point.MatrixTransform(plane);
    }
}

void CReader::ReadInsert() {
    const auto at = m_entity.GetPoint(10).value_or(C3DTPoint<float>());
    const double angle = m_entity.Get(50) * std::numbers::pi / 180;
    C4x4TMatrix<float> turn;
    turn.SetColumn(0, C3DTVector<float>(std::cos(angle), std::sin(angle), 0.0));
    turn.SetColumn(1, C3DTVector<float>(-std::sin(angle), std::cos(angle), 0.0));
    C4x4TMatrix<float> scale;
    scale.SetScale(m_entity.Get(41, 1), m_entity.Get(42, 1), m_entity.Get(43, 1));
    const C4x4TMatrix<float> matrix = GetPlane(m_entity) * MakeMove(at.x, at.y, at.z) * turn;

    Insert& insert = m_block->inserts.emplace_back();
    insert.block = m_entity.name;
    const int columns = std::max(m_entity.GetInt(70), 1), rows = std::max(m_entity.GetInt(71), 1);
    for (int row = 0; row < rows; row++)
        for (int column = 0; column < columns; column++) {
            if (m_nodesLeft == 0) return;
            m_nodesLeft--;
            insert.places.push_back(matrix * MakeMove(column * m_entity.Get(44), row * m_entity.Get(45), 0) * scale);
        }
}

/// Characters that the file's code page lacks stand there as "\U+4E2D", in UTF-16. False for other text.
bool ReadEscape(std::u16string_view text, char16_t& unit) {
    if (!text.starts_with(u"\\U+") || text.size() < 7) return false;
    char digits[4];
    uint16_t value = 0;
    std::ranges::transform(text.substr(3, 4), digits, [](char16_t c) { return c < 128 ? static_cast<char>(c) : ' '; });
    if (std::from_chars(digits, std::end(digits), value, 16).ptr != std::end(digits)) return false;
    unit = value;
    return true;
}

CString CReader::GetName(std::string_view text) const {
    std::optional<std::wstring> converted;
    if (!m_codePage.empty() && !IsValidUtf8(text)) converted = FromCodePage(text, m_codePage);
    const std::u16string escaped = converted ? ToUtf16(*converted) : ToUtf16(m_file.GetTextFile().Decode(text));
    std::u16string name;
    for (size_t at = 0; at < escaped.size();) {
        char16_t unit = escaped[at];
        at += ReadEscape(std::u16string_view(escaped).substr(at), unit) ? 7 : 1;
        name += unit;
    }
    return CString(FromUtf16(name)).MakeUpper(); // letter case makes no difference
}

Layer& CReader::GetLayer(std::string_view text) {
    if (text.empty()) text = "0"; // the layer that every drawing has
    Layer*& known = m_layersByText[text];
    if (!known) {
        const CString name = GetName(text);
        known = &m_layers.try_emplace(name, Layer{name}).first->second;
    }
    return *known;
}

Mesh& CReader::AddMesh(const Layer& layer, const CString& name) {
    Mesh& mesh = m_block->meshes.emplace_back();
    mesh.name = name;
    mesh.color = layer.color ? layer.color : m_nextColor++ % 256;
    return mesh;
}

Mesh& CReader::GetMesh(std::unordered_map<const Layer*, Mesh*>& meshes) {
    const Layer& layer = GetLayer(m_entity.layer);
    Mesh*& mesh = meshes[&layer];
    if (!mesh) mesh = &AddMesh(layer, layer.name);
    return *mesh;
}

void CReader::AddToScene() {
    if (AddContent(m_drawing, nullptr) > 0) return;
    // Blocks that nothing places are better than nothing.
    for (auto& [name, block] : m_blocks)
        if (block.state == Block::NEW) AddContent(block, nullptr);
}

size_t CReader::AddContent(Block& block, C3DSceneNode* parent) {
    size_t count = 0;
    std::map<CString, C3DSceneNode*> groups;
    for (Mesh& mesh : block.meshes) {
        if (mesh.points.empty()) continue;
        C3DSceneNode*& group = groups[mesh.name];
        if (!group) group = AddNode(parent, mesh.name, new C3DGroup), count++;
        AddNode(group, mesh.name, CreateObject(mesh)), count++;
    }
    for (const Insert& insert : block.inserts) count += AddInsert(insert, parent);
    return count;
}

size_t CReader::AddInsert(const Insert& insert, C3DSceneNode* parent) {
    const auto found = m_blocks.find(insert.block);
    if (found == m_blocks.end()) return 0;
    Block& block = found->second;
    size_t count = 0;
    for (const C4x4TMatrix<float>& place : insert.places) {
        C3DSceneNode* node = block.node;
        if (block.state == Block::NEW) {
            node = PlaceFirst(block, GetName(insert.block), parent);
        } else {
            // Blocks in blocks can contain themselves, or multiply without end.
            if (block.state == Block::BEING_PLACED || block.nodeCount > m_nodesLeft) break;
            m_nodesLeft -= block.nodeCount;
            if (node) node = node->CopyBranch(parent, COPY_INSTANCE, nullptr);
        }
        if (!node) break;
        count += block.nodeCount;
        node->AddKey(0, C3DMatrixKey(place * MakeMove(-block.base.x, -block.base.y, -block.base.z)));
    }
    return count;
}

C3DSceneNode* CReader::PlaceFirst(Block& block, const CString& name, C3DSceneNode* parent) {
    constexpr int kDeepest = 100;
    if (m_scene.GetNodeDepth(parent ? parent : m_scene.GetRoot()) >= kDeepest) return nullptr;
    block.state = Block::BEING_PLACED;
    block.node = AddNode(parent, name, new C3DGroup);
    block.nodeCount = AddContent(block, block.node);
    block.state = Block::PLACED;
    if (block.nodeCount > 0)
        block.nodeCount++;
    else
        m_scene.RemoveNode(std::exchange(block.node, nullptr));
    return block.node;
}

C3DSceneNode* CReader::AddNode(C3DSceneNode* parent, const CString& name, C3DBaseObject* object) {
    auto* node = new C3DSceneNode;
    node->SetName(name);
    node->SetObject(object);
    m_scene.AddNode(parent, node);
    return node;
}

C3DBaseObject* CReader::CreateObject(Mesh& mesh) {
    if (mesh.points.size() > INT_MAX) throw std::length_error("more points than a mesh can hold");
    auto* points = new C3DPointList;
    points->SetSize(static_cast<int>(mesh.points.size()));
    std::ranges::copy(mesh.points, points->GetPoints().begin());
    if (mesh.sizes.empty()) {
        auto* curve = new C3DCurve;
        curve->SetPointList(points);
        curve->SetMaterialID(GetMaterial(mesh.color));
        return curve;
    }
    auto* faces = new C3DFaceList;
    auto* object = new C3DObject(points, faces, nullptr);
    faces->SetCornerCounts(mesh.sizes);
    auto corner = mesh.corners.begin();
    for (size_t face = 0; face < mesh.sizes.size(); face++) {
        for (int& point : faces->GetCorners(face)) point = *corner++;
        faces->GetMaterials()[face] = GetMaterial(mesh.faceColors[face] ? mesh.faceColors[face] : mesh.color);
    }
    if (mesh.sharesNoPoints) object->Weld3DPoints(0, true, 0);
    return object;
}

uint32_t CReader::GetMaterial(int color) {
    const auto [found, isNew] = m_materials.try_emplace(color);
    if (isNew) {
        C3DMaterial* material = m_scene.CreateNewMaterial();
        material->SetDiffuseColor(0, GetDxfColor(static_cast<unsigned>(color)));
        material->SetName(GetUniqueName(m_materialNames, L"Mat "));
        found->second = material->GetMaterialID();
    }
    return found->second;
}

}

C3DScene* CDxfIo::Read(const CString& fileName, CSceneImportOptions& options) {
    CParserFile file(fileName, CParserFile::READ, IoFile::TEXT);
    CRef<C3DScene> scene(C3DScene::Create());
    CReader reader(*scene, file);
    reader.Read();
    if (ShouldCancelThread()) return Fail(IO_CANCELLED, options);
    reader.AddToScene();
    return scene.Detach();
}
