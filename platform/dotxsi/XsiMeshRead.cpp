/*
 * Reads the mesh block of a dotXSI file, in its older SI_ form or its newer XSI_ form, into one
 * XsiMesh. Read goes through the child blocks and picks a reader for each by its type. Both forms
 * end in the same structure: value arrays pass through AddValues, and each face list is appended
 * first and then filled in place. Point indices are checked once all children are read, whereas
 * attribute indices are passed on as they are.
 */
#include "platform/dotxsi/XsiMeshRead.h"

#include "platform/blocks/BlockReader.h"

#include <numeric>

namespace {

constexpr std::string_view kOlderTextureSet = "TEX_COORD_UV"; // from version 3.5 with a number

// Serves for one mesh, as Read moves the result out of it. The reader and the set of skipped types
// belong to the caller and must outlive it.
class CMeshReader {
public:
    CMeshReader(CBlockReader& in, std::set<std::string>& leftOut) : m_in(in), m_leftOut(leftOut) {}

    XsiMesh Read(bool isOlder);

private:
    void AddValues(std::string_view kind, XsiValues values);
    XsiFaceList& AddFaceList(XsiFaceList::Kind kind, const BlockHead& head);

    void ReadOlderShape();
    void ReadOlderFaces(XsiFaceList& list);
    void NameOlderArrays(XsiFaceList& list, std::string_view arrays);
    void ReadOlderCorners(XsiFaceList& list, size_t corners);

    void ReadValues(const std::string& name);
    void ReadFaces(XsiFaceList& list);

    CBlockReader& m_in;
    std::set<std::string>& m_leftOut;
    XsiMesh m_mesh;
};

/// Floats of one value of a kind; 0 for kinds that are of no use.
size_t GetWidth(std::string_view kind) {
    if (kind == "POSITION" || kind == "NORMAL") return 3;
    if (kind == "COLOR") return 4;
    return kind == "TEXCOORD" ? 2 : 0;
}

XsiMesh CMeshReader::Read(bool isOlder) {
    m_mesh.isOlder = isOlder;
    m_in.ForEachChild([&](const BlockHead& head) {
        if (head.Is("SI_Shape")) {
            // Only the first shape that brings positions counts; later ones are passed over.
            if (m_mesh.positions.floats.empty()) ReadOlderShape();
        } else if (head.Is("SI_TriangleList")) {
            // AddFaceList returns a reference into the vector of face lists. It holds only until
            // the next list is added, so it is used up at once.
            ReadOlderFaces(AddFaceList(XsiFaceList::TRIANGLES, head));
        } else if (head.Is("SI_TriStripList")) {
            ReadOlderFaces(AddFaceList(XsiFaceList::STRIPS, head));
        } else if (head.Is("SI_PolygonList")) {
            ReadOlderFaces(AddFaceList(XsiFaceList::POLYGONS, head));
        } else if (head.Is("XSI_Shape")) {
            if (!m_mesh.positions.floats.empty()) return;
            m_in.ForEachChild([&](const BlockHead& list) {
                if (list.Is("XSI_SubComponentAttributeList")) ReadValues(list.name);
            });
        } else if (head.Is("XSI_TriangleList")) {
            ReadFaces(AddFaceList(XsiFaceList::TRIANGLES, head));
        } else if (head.Is("XSI_TriangleStripList")) {
            ReadFaces(AddFaceList(XsiFaceList::STRIPS, head));
        } else if (head.Is("XSI_PolygonList")) {
            ReadFaces(AddFaceList(XsiFaceList::POLYGONS, head));
        } else if (head.Is("SI_ShapeAnimation") || head.Is("XSI_ShapeAnimation")) {
            m_leftOut.emplace(head.type);
        }
    });
    // This waits until all children are read, since a face list may stand before the shape. With
    // 12 floats there are 4 positions, and points 0 to 3 are valid; without positions any point at
    // all fails.
    for (const XsiFaceList& list : m_mesh.faceLists)
        for (const uint32_t point : list.points)
            if (point >= m_mesh.positions.floats.size() / 3) m_in.Fail(BlockFault::BadIndex);
    return std::move(m_mesh);
}

// Keeps the first array of positions and up to kMostLists of each other kind; for those beyond,
// the kind is noted as left out. A kind that is not known would land among the texture sets, so
// callers first sort those out with GetWidth.
void CMeshReader::AddValues(std::string_view kind, XsiValues values) {
    if (kind == "POSITION") {
        if (m_mesh.positions.floats.empty()) m_mesh.positions = std::move(values);
        return;
    }
    std::vector<XsiValues>& lists = kind == "NORMAL"  ? m_mesh.normals
                                    : kind == "COLOR" ? m_mesh.colors
                                                      : m_mesh.textureSets;
    if (lists.size() < XsiMesh::kMostLists)
        lists.push_back(std::move(values));
    else
        m_leftOut.emplace(kind);
}

XsiFaceList& CMeshReader::AddFaceList(XsiFaceList::Kind kind, const BlockHead& head) {
    XsiFaceList& list = m_mesh.faceLists.emplace_back();
    list.kind = kind;
    list.name = head.name;
    return list;
}

void CMeshReader::ReadOlderShape() {
    m_in.Word(); // the number of arrays
    if (m_in.String() != "ORDERED") m_in.Fail(BlockFault::BadValue);
    // The arrays are read for as long as another count follows, whatever number was given at the
    // top.
    while (m_in.HasNumber()) {
        const size_t count = m_in.Count();
        std::string_view kind = m_in.String();
        std::string name(kind);
        if (kind.starts_with(kOlderTextureSet)) {
            kind = "TEXCOORD";
            // Named by rank and not by the text, so that the names agree with those
            // NameOlderArrays gives to the indices.
            name = XsiMesh::GetTextureSetName(m_mesh.textureSets.size());
            if (m_in.HasString()) m_in.String(); // its projection
        }
        if (GetWidth(kind) == 0) m_in.Fail(BlockFault::BadValue);
        AddValues(kind, {name, m_in.Floats(count * GetWidth(kind))});
    }
}

// In whatever order the text names them, the arrays come as normals, colours, texture sets.
void CMeshReader::NameOlderArrays(XsiFaceList& list, std::string_view arrays) {
    for (const std::string_view name : {XsiMesh::kNormals, XsiMesh::kColors})
        if (arrays.find(name) != arrays.npos) list.attributes.push_back({std::string(name), {}});
    size_t sets = 0;
    // Each occurrence counts as one set, with or without a number:
    // "NORMAL|TEX_COORD_UV0|TEX_COORD_UV1" gives NORMAL and two texture sets. The limit of 128
    // sets bounds the index lists, each of which costs one index per corner.
    for (size_t at = arrays.find(kOlderTextureSet); at != arrays.npos; at = arrays.find(kOlderTextureSet, at + 1)) {
        if (sets == 4 * XsiMesh::kMostLists) m_in.Fail(BlockFault::BadCount);
        list.attributes.push_back({XsiMesh::GetTextureSetName(sets++), {}});
    }
}

void CMeshReader::ReadOlderFaces(XsiFaceList& list) {
    const uint32_t count = m_in.Count();
    // Both strings may be absent. When there is just one, it is taken for the array names.
    if (m_in.HasString()) NameOlderArrays(list, m_in.String());
    if (m_in.HasString()) list.materialName = m_in.String();
    switch (list.kind) {
    case XsiFaceList::TRIANGLES:
        // Multiplied as size_t, because a 32-bit product would wrap for counts above 1431655765.
        ReadOlderCorners(list, 3 * size_t(count));
        list.sizes.assign(count, 3);
        break;
    case XsiFaceList::STRIPS:
        m_in.ForEachChild([&](const BlockHead& head) {
            // Each strip is a block with its own count and corners. They are appended to the same
            // flat arrays, and `sizes` keeps them apart.
            if (head.Is("SI_TriStrip")) ReadOlderCorners(list, list.sizes.emplace_back(m_in.Count()));
        });
        break;
    case XsiFaceList::POLYGONS:
        const size_t corners = m_in.Count();
        for (uint32_t i = 0; i < count; i++) list.sizes.push_back(m_in.Count());
        // The sizes must add up to the total, or walking the faces by size would leave the corners
        // that were read. The sum starts as size_t so that it does not wrap at 32 bits.
        if (std::accumulate(list.sizes.begin(), list.sizes.end(), size_t(0)) != corners)
            m_in.Fail(BlockFault::BadCount);
        ReadOlderCorners(list, corners);
    }
}

// The older form stores arrays one after the other: for a triangle with normals, three points and
// then three normal indices. ReadFaces gets them interleaved instead.
void CMeshReader::ReadOlderCorners(XsiFaceList& list, size_t corners) {
    for (size_t i = 0; i < corners; i++) list.points.push_back(m_in.Word());
    for (XsiAttribute& attribute : list.attributes)
        for (size_t i = 0; i < corners; i++) attribute.indices.push_back(m_in.Word());
}

void CMeshReader::ReadValues(const std::string& name) {
    const std::string_view kind = m_in.String(), type = m_in.String();
    const size_t width = GetWidth(kind);
    if (width == 0) return;
    // Besides refusing other types, this keeps the last digit between 2 and 4, so that `stored`
    // fits the four floats of `value` below.
    if (type != "FLOAT2" && type != "FLOAT3" && type != "FLOAT4") m_in.Fail(BlockFault::BadValue);
    const size_t stored = static_cast<size_t>(type.back() - '0');
    XsiValues values{name, {}};
    for (uint32_t left = m_in.Count(stored); left > 0; left--) {
        // Bridges stored and wanted width. A colour stored as FLOAT3 gets 1 as its fourth value, a
        // position stored as FLOAT2 gets 0 for z, and a texture coordinate stored as FLOAT3 loses
        // its third value.
        float value[4] = {0, 0, 0, 1};
        for (size_t i = 0; i < stored; i++) value[i] = m_in.Float();
        values.floats.insert(values.floats.end(), value, value + width);
    }
    AddValues(kind, std::move(values));
}

void CMeshReader::ReadFaces(XsiFaceList& list) {
    for (uint32_t left = m_in.Count(); left > 0; left--) list.attributes.push_back({std::string(m_in.String()), {}});
    if (m_in.HasString()) list.materialName = m_in.String();
    const bool areTriangles = list.kind == XsiFaceList::TRIANGLES;
    // Not needed, as each strip or polygon brings its own size.
    if (!areTriangles) m_in.Word(); // the total of corners
    for (uint32_t left = m_in.Count(); left > 0; left--) {
        const uint32_t size = list.sizes.emplace_back(areTriangles ? 3 : m_in.Count());
        for (uint32_t i = 0; i < size; i++) {
            list.points.push_back(m_in.Word());
            for (XsiAttribute& attribute : list.attributes) attribute.indices.push_back(m_in.Word());
        }
    }
}

}

XsiMesh ReadXsiMesh(CBlockReader& in, bool isOlder, std::set<std::string>& leftOut) {
    return CMeshReader(in, leftOut).Read(isOlder);
}
