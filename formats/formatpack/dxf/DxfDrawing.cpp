/*
 * Turns the groups of a DXF file into a Drawing of blocks that hold meshes and inserts.
 * ReadDrawing runs one CReader over the file: NextEntity gathers the groups from one keyword to
 * the next into m_entity, and Read passes that by section and keyword to a method that adds to
 * m_block. Vertices are entities of their own, so a polyline stays open until EndPolyline, while
 * lines are gathered and drawn after the last entity. ChooseOrigins sets origins on a finished
 * Drawing, and they take effect when ReadDrawing runs again with it as `known`.
 */
#include "formats/formatpack/dxf/DxfDrawing.h"

#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/editing/FarOrigin.h"
#include "formats/common/MeshBuilding.h"
#include "formats/formatpack/dxf/DxfCodes.h"
#include "formats/formatpack/dxf/DxfEntity.h"
#include "formats/formatpack/dxf/DxfGroups.h"
#include "formats/formatpack/dxf/DxfLines.h"
#include "formats/formatpack/dxf/DxfNames.h"
#include "zortools/foundation/files/IoFile.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/threads/ThreadMarks.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cmath>
#include <numbers>
#include <unordered_map>
#include <utility>

namespace dxf {
namespace {

struct Layer {
    CString name;
    int color = 0; // 0: not in the layer table
    bool isOff = false;
};

// Keeps pointers to blocks, meshes and layers while more of them are added. That works because
// they live in maps and deques that grow only at the end, which leave their elements in place; a
// vector would not.
class CReader {
public:
    CReader(IoFile& file, Drawing& drawing) : m_file(file), m_groups(file.GetText()), m_drawing(drawing) {}

    void Read();

private:
    /// A block has one mesh of single faces for each layer, and one for its first lines.
    using SharedMeshes = std::map<std::pair<const Block*, const Layer*>, Mesh*>;

    bool NextEntity();
    void ReadVariable();
    void CheckDecimals();
    void ReadLayer();
    void ReadEntity();
    void ReadFace(bool isFlat);
    void ReadLine();
    void ReadMesh();
    void ReadPolyline();
    void ReadVertex();
    void ReadInsert();
    void EndPolyline();

    void LeaveOut();

    /// Counted from the block's origin, which flat entities see from their plane.
    C3DTPoint<float> CountFromOrigin(C3DTPoint<double> point, const CEntity* flat = nullptr) const;
    std::optional<C3DTPoint<float>> GetPoint(int code, const CEntity* flat = nullptr) const {
        const auto point = m_entity.GetPoint(code);
        return point ? std::optional(CountFromOrigin(*point, flat)) : std::nullopt;
    }

    CString GetName(std::string_view text) const { return DecodeName(text, m_codePage, m_file.GetTextFile()); }
    Layer& GetLayer(std::string_view text);
    Look GetLook(const Layer& layer) const;
    Mesh& AddMesh(const Layer& layer, const CString& name);
    Mesh& GetMesh(SharedMeshes& meshes);

    IoFile& m_file;
    CDxfGroups m_groups;
    CEntity m_entity;
    std::string_view m_variable; // of the header, the last one
    std::string m_codePage;
    // The group with the next keyword has been read already, but its entity has not begun.
    bool m_atKeyword = false;
    bool m_isDrawn = false; // in the sections of blocks and entities

    // Keyed by the undecoded text, which points into the file, so that a name is decoded once and
    // not for each entity.
    std::unordered_map<std::string_view, Layer*> m_layersByText;
    std::map<CString, Layer> m_layers;
    // Shared by ReadMesh and ReadPolyline, so names stay unique across both.
    CHashTable<CString> m_polylineNames;
    int m_nextColor = 1;

    // Has to be declared before m_block, whose initializer takes an address within it.
    Drawing& m_drawing;
    SharedMeshes m_faces, m_firstStrokes;
    std::deque<Lines> m_lines;
    std::map<std::pair<const Mesh*, int>, Lines*> m_linesByLook; // the first stroke and the colour
    Block* m_block = &m_drawing.content;                         // that entities go to
    Mesh* m_polyline = nullptr;                                  // that vertices go to
    // A copy, since each vertex overwrites m_entity while the flags and the normal of its polyline
    // are still needed.
    CEntity m_polylineEntity;
};

// An entity ends only where the next keyword is seen, so this reads one group too many and
// m_atKeyword remembers it for the next call. At the end of the file it returns false although
// m_entity holds the last keyword, which Read looks at afterwards.
bool CReader::NextEntity() {
    while (!m_atKeyword) {
        if (!m_groups.Next()) return false;
        m_atKeyword = m_groups.GetCode() == KEYWORD;
    }
    m_entity.Begin(m_groups.GetText());
    while (m_groups.Next()) {
        if (m_groups.GetCode() == KEYWORD) return true;
        m_entity.Add(m_groups);
        if (m_groups.GetCode() == VARIABLE) m_variable = m_groups.GetText();
        // The whole header arrives as groups of one SECTION entity, where many variables use the
        // same codes. Each value has to be taken as it comes, before the next one overwrites it.
        if (!m_variable.empty()) ReadVariable();
        CheckDecimals();
    }
    m_atKeyword = false;
    return false; // cut off, so its numbers may be too
}

/// Of coordinates that lie far from the origin.
void CReader::CheckDecimals() {
    // From 16384 on, a float has steps of about 0.002 or more.
    constexpr double kFar = 1 << 14;
    // 10 + 20 + 9 = 39, the last code that the z of a point can have.
    constexpr int kLastCoordinate = POINT + 2 * NEXT_AXIS + 9;
    double value = 0;
    if (m_groups.GetCode() < POINT || m_groups.GetCode() > kLastCoordinate || !m_isDrawn ||
        !m_groups.GetNumber(value) || std::abs(value) < kFar)
        return;
    const std::string_view text = m_groups.GetText();
    // Binary files have no text for a number, so it is written out first.
    const double lost = text.empty() ? GetLostDecimals(FormatNumber(value)) : GetLostDecimals(text);
    m_drawing.lostDecimals = std::max(m_drawing.lostDecimals, lost);
}

// Called for each group after a variable's name, and after m_entity has taken that group in. Read
// clears m_variable once the entity is complete.
void CReader::ReadVariable() {
    if (m_variable == "$DWGCODEPAGE" && m_groups.GetCode() == VARIABLE_TEXT) {
        // "ANSI_1251", or another name that is known as it is
        const std::string_view name = m_groups.GetText(), number = name.substr(std::min(name.find('_'), name.size()));
        // "ANSI_1251" leaves "_1251" as the number and becomes "CP1251"; without an underscore the
        // number is empty and the name stays whole.
        m_codePage = number.empty() ? std::string(name) : "CP" + std::string(number.substr(1));
    } else if (m_variable == "$INSUNITS" && m_groups.GetCode() == VARIABLE_NUMBER) {
        // As unsigned, a negative number becomes a huge one and fails the same test as one past
        // the table. 4 gives millimeters.
        const auto unit = static_cast<unsigned>(m_entity.GetInt(VARIABLE_NUMBER));
        if (unit < std::size(kUnits)) m_drawing.unit = kUnits[unit];
    }
}

void CReader::Read() {
    std::string_view section;
    while (!ShouldCancelThread() && NextEntity()) {
        m_variable = {};
        if (section == "ENTITIES")
            m_block = m_entity.GetInt(ON_PAPER) == 1 ? &m_drawing.blocks[kPaperSpace] : &m_drawing.content;
        if (m_entity.keyword == "SECTION")
            section = m_entity.name;
        else if (section == "TABLES" && m_entity.keyword == "LAYER")
            ReadLayer();
        else if (section == "BLOCKS" || section == "ENTITIES")
            ReadEntity();
        // Cleared only after ReadEntity has seen the ENDSEC, which ends an open polyline and
        // leaves the block.
        if (m_entity.keyword == "ENDSEC") section = {};
        // Set after the entity, so CheckDecimals looks at groups from the one that follows
        // SECTION.
        m_isDrawn = section == "BLOCKS" || section == "ENTITIES";
    }
    // A polyline at the very end has no entity behind it that would close it.
    EndPolyline();
    for (const Lines& lines : m_lines) DrawStrokes(lines);
    // The last keyword has no successor, so NextEntity returned false for it and the section was
    // not cleared above. A file that stops right after ENDSEC or EOF is still complete.
    const bool endsWell = m_entity.keyword == "ENDSEC" || m_entity.keyword == "EOF";
    m_drawing.isCutShort = (section == "BLOCKS" || section == "ENTITIES") && !endsWell;
}

// Meshes copy the colour and visibility when they are made, so this acts only on those that come
// after it.
void CReader::ReadLayer() {
    Layer& layer = GetLayer(m_entity.name);
    // kColorOfInsert is -1 and means nothing for a layer, so it becomes 0, as if no colour were
    // given.
    layer.color = std::max(m_entity.GetColor(), 0);
    // A negative colour switches the layer off: -7 is colour 7, hidden.
    layer.isOff = m_entity.GetInt(COLOR) < 0 || m_entity.GetInt(FLAGS) & LAYER_FROZEN;
}

void CReader::ReadEntity() {
    const std::string_view keyword = m_entity.keyword;
    // Has to come before EndPolyline, since vertices are the only entities that leave a polyline
    // open.
    if (keyword == "VERTEX") return ReadVertex();
    EndPolyline();
    if (keyword == "3DFACE") {
        ReadFace(false);
    } else if (keyword == "SOLID" || keyword == "TRACE") {
        ReadFace(true);
    } else if (keyword == "LINE") {
        ReadLine();
    } else if (keyword == "MESH") {
        ReadMesh();
    } else if (keyword == "POLYLINE") {
        ReadPolyline();
    } else if (keyword == "INSERT") {
        ReadInsert();
    } else if (keyword == "BLOCK") {
        // A name that occurs again adds to the same block. On a second reading the block exists
        // already and has its origin.
        m_block = &m_drawing.blocks[GetName(m_entity.name)];
        m_block->base = m_entity.GetPoint(POINT).value_or(C3DTPoint<double>());
    } else if (keyword == "ENDBLK" || keyword == "ENDSEC") {
        m_block = &m_drawing.content;
    } else {
        LeaveOut();
    }
}

void CReader::LeaveOut() {
    for (const char* keyword : {"SEQEND", "ATTDEF", "ATTRIB", "VIEWPORT", "EOF"}) // nothing to be seen
        if (m_entity.keyword == keyword) return;
    m_drawing.leftOut.insert(m_entity.keyword);
}

// Subtracts in double and only then narrows to float: 1000000.01 would be rounded to 1000000 as a
// float, but counted from 1000000 it keeps its 0.01. For a flat entity the origin is first
// expressed along the axes of its plane, by the dot products, so that turning the result by
// GetPlane later gives the point minus the origin.
C3DTPoint<float> CReader::CountFromOrigin(C3DTPoint<double> point, const CEntity* flat) const {
    const C3DTVector<double> origin(m_block->origin);
    if (origin == C3DTVector<double>()) return C3DTPoint<float>(point);
    const C4x4TMatrix<float> plane = flat ? flat->GetPlane() : C4x4TMatrix<float>();
    for (int axis = 0; axis < 3; axis++) point[axis] -= Dot(C3DTVector<double>(plane.GetColumn(axis)), origin);
    return C3DTPoint<float>(point);
}

/// The corners of flat ones lie in a plane, and are listed row by row.
void CReader::ReadFace(bool isFlat) {
    std::array<C3DTPoint<float>, 4> corners;
    uint32_t size = 0;
    // Corners row by row, such as (0,0), (1,0), (0,1), (1,1), would cross over if joined in that
    // order. Taking 0, 1, 3, 2 goes around the edge.
    for (const int i : {0, 1, isFlat ? 3 : 2, isFlat ? 2 : 3}) {
        auto corner = GetPoint(POINT + i, isFlat ? &m_entity : nullptr);
        // Only the fourth corner may be missing.
        if (!corner && i < 3) return;
        if (corner && isFlat) corner->MatrixTransform(m_entity.GetPlane());
        // Triangles have a corner twice.
        if (corner && (size == 0 || *corner != corners[size - 1])) corners[size++] = *corner;
    }
    // The first corner is always there, so size is at least 1. If all corners coincide it drops to
    // 0 and the face is left out.
    if (corners[size - 1] == corners[0]) size--;
    if (size < 3) return;
    Mesh& mesh = GetMesh(m_faces);
    mesh.sharesNoPoints = true;
    mesh.sizes.push_back(size);
    mesh.faceColors.push_back(m_entity.GetColor());
    for (uint32_t i = 0; i < size; i++) {
        // The number of the point that the next statement adds.
        mesh.corners.push_back(static_cast<int>(mesh.points.size()));
        mesh.points.push_back(corners[i]);
    }
}

// Lines of one block, layer and colour share one entry: the mesh stands for the block and the
// layer. An end with too few coordinates drops the line.
void CReader::ReadLine() {
    const auto start = GetPoint(POINT), end = GetPoint(POINT + 1);
    if (!start || !end) return;
    Mesh& first = GetMesh(m_firstStrokes);
    Lines*& lines = m_linesByLook[{&first, m_entity.GetColor()}];
    if (!lines) lines = &m_lines.emplace_back(Lines{m_block, &first, m_entity.GetColor()});
    lines->ends.push_back({*start, *end});
}

void CReader::ReadMesh() {
    const Layer& layer = GetLayer(m_entity.layer);
    Mesh& mesh = AddMesh(layer, GetUniqueName(m_polylineNames, layer.name));
    mesh.look.color = m_entity.GetColor();
    for (const C3DTPoint<double>& point : m_entity.points) mesh.points.push_back(CountFromOrigin(point));
    const std::vector<int>& numbers = m_entity.faces;
    // The list 4, 0, 1, 2, 3, 3, 0, 1, 2 gives a face of four corners and one of three. A size
    // that is negative or exceeds what is left ends the loop, and the faces before it stay.
    // Corners count from 0 here, unlike those in ReadVertex.
    for (size_t at = 0; at < numbers.size();) {
        const int size = numbers[at++];
        if (size < 0 || static_cast<size_t>(size) > numbers.size() - at) break;
        const auto first = numbers.begin() + static_cast<ptrdiff_t>(at);
        mesh.corners.insert(mesh.corners.end(), first, first + size);
        mesh.sizes.push_back(static_cast<uint32_t>(size));
        at += static_cast<size_t>(size);
    }
    // Fills up with 0, which is kColorOfLayer, so every face takes the colour of the mesh.
    mesh.faceColors.resize(mesh.sizes.size());
}

void CReader::ReadPolyline() {
    const Layer& layer = GetLayer(m_entity.layer);
    m_polyline = &AddMesh(layer, GetUniqueName(m_polylineNames, layer.name));
    m_polyline->look.color = m_entity.GetColor();
    m_polylineEntity = m_entity;
}

// A vertex is either a point or, with VERTEX_OF_FACES and without VERTEX_IS_POINT, a face that
// names up to four points.
void CReader::ReadVertex() {
    if (!m_polyline) return;
    const int flags = m_entity.GetInt(FLAGS);
    // A fitted polyline also lists the points that steer the curve, which do not lie on it.
    if (m_polylineEntity.GetInt(FLAGS) & POLYLINE_FITTED && flags & VERTEX_CONTROLS_FIT) return;
    if (!(flags & VERTEX_OF_FACES) || flags & VERTEX_IS_POINT) {
        // Points of flat polylines stay in their plane until EndPolyline turns them all.
        const bool isFlat = !(m_polylineEntity.GetInt(FLAGS) & (POLYLINE_3D | POLYLINE_GRID | POLYLINE_FACES));
        if (const auto point = GetPoint(POINT, isFlat ? &m_polylineEntity : nullptr))
            m_polyline->points.push_back(*point);
        return;
    }
    // The points' numbers start at 1, and are negative where an edge is not drawn.
    std::array<int, 4> numbers;
    // The lowest int has no positive counterpart, so it is raised by one before std::abs.
    for (int i = 0; i < 4; i++) numbers[size_t(i)] = std::abs(std::max(m_entity.GetInt(VERTEX_CORNER + i), -INT_MAX));
    if (numbers[0] == 0 || numbers[1] == 0 || numbers[2] == 0) return;
    const uint32_t size = numbers[3] == 0 ? 3 : 4;
    // Both 5 and -5 mean the point at index 4.
    for (uint32_t i = 0; i < size; i++) m_polyline->corners.push_back(numbers[i] - 1);
    m_polyline->sizes.push_back(size);
    m_polyline->faceColors.push_back(std::max(m_entity.GetColor(), kColorOfLayer)); // else as the polyline
}

/// The faces between the points of a grid, which may close in itself both ways.
void AddGridFaces(const CEntity& polyline, Mesh& mesh) {
    const int flags = polyline.GetInt(FLAGS), first = flags & POLYLINE_FITTED ? POLYLINE_FITTED_ROWS : POLYLINE_ROWS;
    // The product below is taken in 64 bits, since two large counts would overflow an int. If it
    // does not match the points, the mesh gets no faces.
    const int rows = polyline.GetInt(first), columns = polyline.GetInt(first + 1);
    if (rows < 2 || columns < 2 || static_cast<uint64_t>(rows) * static_cast<uint64_t>(columns) != mesh.points.size())
        return;
    // The remainders lead from the last row or column back to the first. With 3 rows of 4 columns,
    // row 3 is row 0 again.
    const auto at = [&](int row, int column) { return row % rows * columns + column % columns; };
    // An open grid has one row of faces less than rows of points: 3 by 4 points give 6 faces, or
    // 12 when closed both ways.
    for (int row = 0; row < rows - !(flags & POLYLINE_CLOSED); row++)
        for (int column = 0; column < columns - !(flags & POLYLINE_CLOSED_ACROSS); column++) {
            mesh.corners.insert(mesh.corners.end(),
                                {at(row, column), at(row, column + 1), at(row + 1, column + 1), at(row + 1, column)});
            mesh.sizes.push_back(4);
        }
    mesh.faceColors.resize(mesh.sizes.size());
}

// Does nothing without an open polyline, so it may be called before every entity. The pointer is
// cleared first, and later vertices are ignored until another polyline begins.
void CReader::EndPolyline() {
    if (!m_polyline) return;
    Mesh& mesh = *std::exchange(m_polyline, nullptr);
    const int flags = m_polylineEntity.GetInt(FLAGS);
    if (flags & POLYLINE_GRID) {
        AddGridFaces(m_polylineEntity, mesh);
    } else if (!(flags & POLYLINE_FACES)) {
        // The line is closed by repeating its first point, unless the file has done so already.
        if (flags & POLYLINE_CLOSED && !mesh.points.empty() && mesh.points.front() != mesh.points.back())
            mesh.points.push_back(C3DTPoint<float>(mesh.points.front()));
        if (flags & POLYLINE_3D) return;
        const C4x4TMatrix<float> plane = m_polylineEntity.GetPlane();
        for (C3DTPoint<float>& point : mesh.points) point.MatrixTransform(plane);
    }
}

// Keeps only the name of the block, so the block may be defined later. Each copy in the rows and
// columns gets a matrix of its own.
void CReader::ReadInsert() {
    const auto at = CountFromOrigin(m_entity.GetPoint(POINT).value_or(C3DTPoint<double>()), &m_entity);
    const double angle = m_entity.Get(INSERT_ANGLE) * std::numbers::pi / 180;
    C4x4TMatrix<float> turn;
    turn.SetColumn(0, C3DTVector<float>(std::cos(angle), std::sin(angle), 0.0));
    turn.SetColumn(1, C3DTVector<float>(-std::sin(angle), std::cos(angle), 0.0));
    C4x4TMatrix<float> scale;
    scale.SetScale(m_entity.Get(INSERT_SCALE, 1), m_entity.Get(INSERT_SCALE + 1, 1), m_entity.Get(INSERT_SCALE + 2, 1));
    // Read from the right: turned about the insert's own point, moved within the plane, then
    // brought from the plane into the scene.
    const C4x4TMatrix<float> matrix = m_entity.GetPlane() * MakeMove(at.x, at.y, at.z) * turn;

    Insert& insert = m_block->inserts.emplace_back();
    insert.block = GetName(m_entity.name);
    insert.look = GetLook(GetLayer(m_entity.layer));
    insert.look.color = m_entity.GetColor();
    const int columns = std::max(m_entity.GetInt(INSERT_COLUMNS), 1), rows = std::max(m_entity.GetInt(INSERT_ROWS), 1);
    for (int row = 0; row < rows; row++)
        for (int column = 0; column < columns; column++) {
            // Spent before each copy is stored, so enormous counts of rows and columns stop at the
            // limit and not when memory runs out.
            m_drawing.SpendNodes(1);
            insert.places.push_back(
                matrix * MakeMove(column * m_entity.Get(INSERT_COLUMN_STEP), row * m_entity.Get(INSERT_ROW_STEP), 0) *
                scale);
        }
}

Layer& CReader::GetLayer(std::string_view text) {
    if (text.empty()) text = "0"; // the layer that every drawing has
    Layer*& known = m_layersByText[text];
    if (!known) {
        // Different texts that decode to one name end at the same layer.
        const CString name = GetName(text);
        known = &m_layers.try_emplace(name, Layer{name}).first->second;
    }
    return *known;
}

Look CReader::GetLook(const Layer& layer) const {
    return {kColorOfLayer, layer.color, m_block != &m_drawing.content && layer.name == L"0"};
}

Mesh& CReader::AddMesh(const Layer& layer, const CString& name) {
    Mesh& mesh = m_block->meshes.emplace_back();
    mesh.name = name;
    mesh.look = GetLook(layer);
    mesh.isHidden = layer.isOff;
    // A layer without a colour gets a counted one, 1 for the first such mesh and 2 for the next,
    // to tell them apart.
    if (layer.color == 0) mesh.look.layerColor = m_nextColor++ % 256;
    return mesh;
}

// Makes the mesh when its block and layer first ask for it.
Mesh& CReader::GetMesh(SharedMeshes& meshes) {
    const Layer& layer = GetLayer(m_entity.layer);
    Mesh*& mesh = meshes[{m_block, &layer}];
    if (!mesh) mesh = &AddMesh(layer, layer.name);
    return *mesh;
}

}

C4x4TMatrix<float> MakeMove(double x, double y, double z) {
    C4x4TMatrix<float> matrix;
    matrix.SetTranslation(x, y, z);
    return matrix;
}

void Drawing::SpendNodes(size_t count) {
    // Tested before subtracting, because an unsigned number would wrap around to a huge rest.
    if (count > nodesLeft) RefuseCopies();
    nodesLeft -= count;
}

// The points already read stay as they are; only another reading counts from the new origins. So
// this needs a drawing that was read with its blocks still at zero.
void ChooseOrigins(Drawing& drawing, const C3DTVector<float>& place) {
    drawing.content.origin = place;
    for (auto& [name, block] : drawing.blocks) {
        C3DPointList all;
        for (const Mesh& mesh : block.meshes)
            for (const C3DTPoint<float>& point : mesh.points) all.Add(point);
        // The fourth column of a matrix is the place where the copy lands.
        for (const Insert& insert : block.inserts)
            for (const C4x4TMatrix<float>& matrix : insert.places) all.Add(matrix.GetColumn(3));
        C3DTPoint<float> min, max;
        all.GetBoundingBox(min, max);
        block.origin = ChooseFarOrigin(min, max);
    }
}

Drawing ReadDrawing(IoFile& file, const Drawing& known) {
    constexpr size_t kNodesOfAnyFile = 1'000'000;
    Drawing drawing;
    // A file of 2,000,000 bytes may make 3,000,000 nodes.
    drawing.nodesLeft = kNodesOfAnyFile + file.GetText().size();
    drawing.content.origin = known.content.origin;
    // Has to be done before reading, since each point is counted from the origin as soon as it is
    // read.
    for (const auto& [name, block] : known.blocks) drawing.blocks[name].origin = block.origin;
    CReader(file, drawing).Read();
    return drawing;
}

}
