/*
 * Copies an object's points, faces and channel values into a layer. The constructor decides
 * whether the object itself or a changed copy is read, and all later steps go through that one
 * pointer. Points have to be added to an empty layer, because faces and maps use the mesh's point
 * indices as the layer's. Adding faces records which face each polygon came from, and maps follow
 * that record to find materials and values, so they come last.
 */
#include "formats/formatpack/iff/MeshToLayer.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/math/Geometry.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/materials/Material.h"
#include "3dzor/scene/objects/GeomObject.h"
#include "formats/common/WriterTools.h"

namespace {

// Indexed by IffMapKind, so the order has to be that of the enum.
constexpr _Channel3DType kChannelTypes[IFF_MAP_KINDS] = {CHANNEL_UVW, CHANNEL_SPEC_NORMAL, CHANNEL_VC};
constexpr unsigned kToBeCut = 0x8000; // face flag

// Components that a kind doesn't have stay 0, and AddValue takes only as many as the kind needs.
// The flip of v undoes the one in CLayerToMesh: 0.75 becomes 0.25 again.
std::array<float, 4> GetComponents(IffMapKind kind, const CPt& value) {
    if (kind == IFF_MAP_UV) {
        const auto& uv = static_cast<const CUVWPoint&>(value);
        return {uv.u, 1 - uv.v};
    }
    if (kind == IFF_MAP_NORMAL) {
        const auto& normal = static_cast<const C3DTVector<float>&>(value);
        return {normal.x, normal.y, normal.z};
    }
    const CRGBColor color = static_cast<const CVCPoint&>(value).color;
    return {color.r / 255.f, color.g / 255.f, color.b / 255.f, color.a / 255.f};
}

/// Readers take a polygon's normal from its first and its last edge, and files have its corners the other way round:
/// finds the end of the corners that go first, so that the polygon begins with one that sticks out.
size_t GetEndOfFirstCorners(std::span<const int> corners, std::span<const C3DTPoint<float>> points) {
    constexpr double kFarLess = 0.1;
    const size_t size = corners.size();
    // In a triangle no corner points inwards, so the plain reversed order will do.
    if (size < 4) return size;
    const C3DTVector<double> normal = GetPolygonAreaVector(corners, points);
    // The sign tells whether the corner sticks out: it is positive where the polygon turns the
    // same way as its normal, negative at a corner that points inwards, and near 0 where the edges
    // are almost in line.
    const auto getArea = [&](size_t corner) {
        const C3DTPoint<float>& point = points[size_t(corners[corner])];
        const C3DTVector<double> next(points[size_t(corners[(corner + 1) % size])] - point),
            last(points[size_t(corners[(corner + size - 1) % size])] - point);
        return Dot(Cross(next, last), normal);
    };
    // The last corner is the one that goes first when the order is simply reversed.
    const double usual = getArea(size - 1);
    std::pair largest(usual, size);
    // The pair holds the area and the end that would put its corner first, hence `corner + 1`.
    // Among equal areas the larger end wins, so a tie with the usual corner keeps the usual order.
    for (size_t corner = 0; corner < size - 1; corner++) largest = std::max(largest, {getArea(corner), corner + 1});
    // The start moves only if the usual corner has less than a tenth of the largest area. With
    // areas 1 and 5 it stays; with 0.3 and 5, or with -1 and 5, the largest goes first. When all
    // areas are 0 it stays too.
    return usual < kFarLess * largest.first ? largest.second : size;
}

}

// The layer is kept by reference, and so is the object unless it has to be copied, so both have to
// outlive this. For LightWave a face of 1023 corners stays whole and one of 1024 is cut.
CMeshToLayer::CMeshToLayer(const C3DGeomObject& object, const C3DScene& scene, IffDialect dialect, IffLayer& layer)
    : m_object(&object), m_dialect(dialect), m_layer(layer) {
    const size_t mostCorners = dialect == IFF_LIGHTWAVE ? kIffShortPolygon : 0xFFFF;
    std::vector<unsigned> large;
    for (int face = 0; face < object.GetFaceNbr(); face++)
        if (object.GetFaceList()->GetCorners(face).size() > mostCorners) large.push_back(face);
    const CSpecNormalChannel* normals = dialect == IFF_MODO ? object.GetChannels()->GetSpecNormalChannel() : nullptr;
    // Only modo's layers get computed normals: when the object has a smooth angle, or when its
    // normal channel has points that are unset, unless the scene has given up normals.
    const bool lacksNormals = dialect == IFF_MODO && !HasGivenUpNormals(scene) &&
                              (HasSmoothAngle(object, scene) ||
                               (normals && normals->GetPointList()->GetNumberOfPoints(POINT_UNSET, true) > 0));
    if (large.empty() && !lacksNormals) return;

    m_copy = CRef(ObjectAs<C3DGeomObject>(object.Copy()));
    m_object = m_copy.Get();
    // Has to precede the changes below, which must not reach the object that was passed in.
    m_copy->OwnContent();
    // Normals are completed while the large faces are still whole; the cut that follows is told to
    // take channels of all types along.
    if (lacksNormals) CompleteNormals(*m_copy, scene);
    if (!large.empty()) {
        // The flag is cleared everywhere first, as one left on another face would have that face
        // cut as well.
        m_copy->GetFaceList()->SetFacesFlags(kToBeCut, false);
        for (const unsigned face : large) m_copy->GetFaceList()->SetFaceFlags(face, kToBeCut, true);
        m_copy->Triangulate(CDependentChannels::kAllTypes, kToBeCut);
    }
}

// Defined here because C3DGeomObject is only declared in the header, while releasing `m_copy`
// needs the complete type.
CMeshToLayer::~CMeshToLayer() = default;

std::vector<CChannel*> CMeshToLayer::GetChannels(IffMapKind kind) const {
    std::vector<CChannel*> channels;
    for (CChannel* channel : WalkChannels(m_object->GetChannels(), kChannelTypes[kind])) channels.push_back(channel);
    return channels;
}

// The material's own channel goes first, then the object's global one, which also steps in when
// the own ID is kNewID or finds nothing. A diffuse map that isn't projected by UV gives null
// without trying the global channel.
CChannel* CMeshToLayer::FindChannel(IffMapKind kind, const C3DMaterial& material) const {
    const auto find = [&](unsigned id) {
        return id == CChannel::kNewID ? nullptr : m_object->GetChannelByID(id, kChannelTypes[kind]);
    };
    if (kind == IFF_MAP_COLOR) {
        float factor;
        CChannel* own = find(material.GetVertexColor(0, factor));
        return own ? own : find(m_object->GetGlobalVCChannel(factor));
    }
    const CMaterialMap* map = material.GetDiffuseMaps();
    if (!map || map->GetProjection() != PROJECTION_UV) return nullptr;
    CChannel* own = find(map->GetChannelID());
    return own ? own : find(m_object->GetGlobalUVWChannel());
}

std::vector<uint32_t> CMeshToLayer::GetMaterials() const {
    std::vector<uint32_t> used;
    if (!m_object->GetFaceList()) return used;
    std::set<uint32_t> met;
    // Comparing with the previous face saves a lookup in the set for each repeated neighbour.
    // Materials 2, 2, 5, 2 take three lookups and give 2, 5.
    const std::span<const uint32_t> materials = m_object->GetFaceList()->GetMaterials();
    for (size_t face = 0; face < materials.size(); face++)
        if ((face == 0 || materials[face] != materials[face - 1]) && met.insert(materials[face]).second)
            used.push_back(materials[face]);
    return used;
}

uint32_t CMeshToLayer::GetFirstMaterial(const CChannel& channel) const {
    for (int face = 0; face < m_object->GetFaceNbr(); face++)
        if (channel.GetFaceList()->IsValid(face)) return m_object->GetFaceList()->GetMaterials()[face];
    return kIffNone;
}

void CMeshToLayer::AddPoints() {
    if (!m_object->GetPointList()) return;
    m_layer.points.reserve(size_t(m_object->GetPointNbr()));
    for (const C3DTPoint<float>& point : m_object->GetPointList()->GetPoints())
        m_layer.points.push_back({point.x, point.y, point.z});
}

FLAGRESULT CMeshToLayer::IsSubdivided() const {
    if (m_object->GetKindOf() == OBJECT_PATCH) return FLAG_ALL;
    const std::span<const unsigned> flags = m_object->GetFaceList()->GetFlags();
    const auto count = std::ranges::count_if(flags, [](unsigned each) { return each & FACE_SUBDIVIDED; });
    // The test for 0 has to come first: without faces both counts are 0, and the answer is
    // FLAG_NONE.
    return count == 0 ? FLAG_NONE : size_t(count) == flags.size() ? FLAG_ALL : FLAG_SOME;
}

void CMeshToLayer::AddFaces(uint32_t subdividedType, const std::map<uint32_t, uint32_t>& tags) {
    if (!m_object->GetPointList()) return;
    const C3DFaceList& faces = *m_object->GetFaceList();
    const std::span<const C3DTPoint<float>> points = m_object->GetPointList()->GetPoints();
    const bool isPatch = m_object->GetKindOf() == OBJECT_PATCH;
    m_layer.corners.reserve(faces.GetCornerCount());
    m_faces.reserve(size_t(faces.GetSize()));
    // The set holds a single type when `subdividedType` is FACE itself, so no face is added twice.
    // It is walked in ascending order, so plain faces come first only if the other type's number
    // is the larger one.
    for (const uint32_t type : std::set{"FACE"_4cc, subdividedType})
        for (uint32_t face = 0; face < uint32_t(faces.GetSize()); face++) {
            const bool isSubdivided = isPatch || faces.GetFlags()[face] & FACE_SUBDIVIDED;
            if ((isSubdivided ? subdividedType : "FACE"_4cc) != type) continue;
            if (faces.IsValid(face)) {
                const std::span<const int> corners = faces.GetCorners(face);
                // With corners 10, 11, 12, 13 and an end of 2, the layer gets 11, 10 and then 13,
                // 12: still reversed, but beginning with the chosen corner.
                const auto first = corners.rend() - ptrdiff_t(GetEndOfFirstCorners(corners, points));
                m_layer.corners.insert(m_layer.corners.end(), first, corners.rend());
                m_layer.corners.insert(m_layer.corners.end(), corners.rbegin(), first);
            }
            // A face that isn't valid still makes a polygon, without corners or tag, so that
            // `m_faces` has one entry for each polygon. For a valid face, `at` throws if its
            // material has no tag.
            m_layer.EndPolygon(type, faces.IsValid(face) ? tags.at(faces.GetMaterials()[face]) : kIffNone);
            m_faces.push_back(face);
        }
}

void CMeshToLayer::AddMap(IffMapKind kind, std::string_view name, const CChannel* channel,
                          const std::map<uint32_t, const CChannel*>& exceptions) {
    const C3DFaceList& faces = *m_object->GetFaceList();
    CLargeArray<IffVertexMap::Entry>& entries = m_layer.FindOrAddMap(kind, name).perPolygon;
    for (uint32_t polygon = 0; polygon < m_faces.size(); polygon++) {
        const uint32_t face = m_faces[polygon];
        // A material listed with a null channel gets no values, even if `channel` has some for it.
        const CChannel* source = GetValueOr(exceptions, faces.GetMaterials()[face], channel);
        if (!source || !faces.IsValid(face) || !source->GetFaceList()->IsValid(face)) continue;
        const std::span<const int> points = faces.GetCorners(face), values = source->GetFaceList()->GetCorners(face);
        // Values belong to points by their position in the face, so a different number of them
        // can't be matched.
        if (values.size() != points.size()) continue;
        for (size_t i = 0; i < points.size(); i++) {
            const CPt& value = *source->GetPointList()->ElementAt(values[i]);
            entries.push_back({polygon, uint32_t(points[i]), m_layer.AddValue(kind, GetComponents(kind, value))});
        }
        // Sorts only the entries just added, which leaves the polygons in ascending order. Corners
        // at points 9, 4, 7 are entered as 4, 7, 9; a point met twice is ordered by value index.
        if (m_dialect == IFF_MODO)
            std::sort(entries.end() - ptrdiff_t(points.size()), entries.end(), [](const auto& a, const auto& b) {
                return std::pair(a.point, a.value) < std::pair(b.point, b.value);
            });
    }
}
