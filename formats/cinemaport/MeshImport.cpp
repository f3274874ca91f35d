#include "formats/cinemaport/MeshImport.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "formats/cinemaport/Conversions.h"
#include "platform/c4d/Tags.h"

#include <numbers>

namespace cinema {
namespace {

constexpr unsigned kLastUvChannel = 1, kFirstFurtherUvChannel = 5;

/// What `get` reads of the object's tag of that type; nothing when there is none, or it is damaged.
template <class Get> auto ReadTag(const c4d::Node& object, int32_t type, CWarnings& warnings, const Get& get) {
    typename decltype(get(object))::value_type values;
    if (const c4d::Node* tag = object.FindTag(type)) {
        if (auto read = get(*tag))
            values = std::move(*read);
        else
            warnings.List(TEXT_DAMAGED_MESH, GetLabel(object));
    }
    return values;
}

void ImportPoints(const c4d::Node& object, C3DGeomObject& mesh, CWarnings& warnings) {
    const std::vector<c4d::Vector> points = ReadTag(object, c4d::TAG_POINTS, warnings, c4d::GetPoints);
    mesh.SetPointList(new C3DPointList);
    mesh.GetPointList()->SetSize(int(points.size()));
    std::ranges::transform(points, mesh.GetPointList()->GetPoints().begin(), [](const auto& p) { return ToScene(p); });
}

/// Numbers triples in the order in which they are first met.
class CTripleIndex {
public:
    explicit CTripleIndex(size_t most) : m_slots(std::bit_ceil(2 * most + 2), -1) {}

    int Add(const c4d::Triple& triple) {
        const auto bits = GetBits(triple);
        uint64_t hash = 0;
        for (const uint32_t word : bits) hash = (hash ^ word ^ hash >> 29) * 0x9E3779B97F4A7C15;
        for (size_t slot = hash >> 32;; slot++) {
            int& index = m_slots[slot & (m_slots.size() - 1)];
            if (index < 0) {
                index = int(m_triples.size());
                m_triples.push_back(triple);
            }
            if (GetBits(m_triples[index]) == bits) return index;
        }
    }
    const std::vector<c4d::Triple>& GetTriples() const { return m_triples; }

private:
    static std::array<uint32_t, 3> GetBits(const c4d::Triple& t) {
        return std::bit_cast<std::array<uint32_t, 3>>(c4d::Triple{t[0] + 0.0f, t[1] + 0.0f, t[2] + 0.0f}); // -0 is 0
    }

    std::vector<int> m_slots;
    std::vector<c4d::Triple> m_triples;
};

/// Gives a channel the values of the corners, four for each face; equal values are stored once.
template <class List>
void FillChannel(CFaceList& faces, List& list, std::span<const uint32_t> cornerCounts,
                 const std::vector<c4d::Triple>& values, bool startsWithZero) {
    CTripleIndex index(values.size() + 1);
    if (startsWithZero) index.Add({});
    faces.SetCornerCounts(cornerCounts);
    for (size_t face = 0; face < cornerCounts.size(); face++) {
        const std::span<int> corners = faces.GetCorners(face);
        for (size_t i = 0; i < corners.size(); i++) corners[i] = index.Add(values[4 * face + i]);
    }
    list.SetSize(int(index.GetTriples().size()));
    auto point = list.GetPoints().begin();
    for (const auto& [x, y, z] : index.GetTriples()) *point++ = {x, y, z};
}

class CTagImport {
public:
    CTagImport(const c4d::Node& object, C3DObject& mesh, std::span<const uint32_t> cornerCounts, CWarnings& warnings)
        : m_object(object), m_mesh(mesh), m_cornerCounts(cornerCounts), m_warnings(warnings) {}

    void ImportNormalTags() {
        for (const c4d::Node* tag : m_object.GetList(c4d::TAGS)) {
            if (tag->GetType() != c4d::TAG_NORMALS) continue;
            const auto normals = GetNormals(*tag);
            if (!Fits(normals, 4 * m_cornerCounts.size())) continue;
            auto* channel = new CSpecNormalChannel;
            m_mesh.AddChannel(channel);
            FillChannel(*channel->GetFaceList(), *channel->GetNormalVectorList(), m_cornerCounts, *normals, true);
            channel->GetNormalVectorList()->GetFirst()->SetFlag(POINT_UNSET, true);
        }
    }

    void ImportUvwTags() {
        unsigned id = kFirstFurtherUvChannel;
        CUVWChannel* channel = nullptr;
        for (const c4d::Node* tag : m_object.GetList(c4d::TAGS)) {
            if (tag->GetType() != c4d::TAG_UVW) continue;
            const auto uvws = GetUvws(*tag);
            if (!Fits(uvws, 4 * m_cornerCounts.size())) continue;
            channel = new CUVWChannel(id++);
            m_mesh.AddChannel(channel);
            FillChannel(*channel->GetFaceList(), *channel->GetUVWPointList(), m_cornerCounts, *uvws, false);
        }
        if (channel) channel->SetChannelID(kLastUvChannel);
    }

    /// A channel's id is its tag's distance from the first vertex map.
    void ImportVertexMaps() {
        const std::vector<c4d::Node*>& tags = m_object.GetList(c4d::TAGS);
        const auto first = std::ranges::find(tags, c4d::TAG_VERTEX_MAP, &c4d::Node::GetType);
        for (auto tag = first; tag != tags.end(); ++tag) {
            if ((*tag)->GetType() != c4d::TAG_VERTEX_MAP) continue;
            const auto weights = GetWeights(**tag);
            if ((weights && weights->empty()) || !Fits(weights, m_mesh.GetPointNbr())) continue;
            auto* channel = new CWeightChannel(uint32_t(tag - first), true);
            m_mesh.AddChannel(channel);
            channel->GetWeightPointList()->SetSize(int(weights->size()));
            std::ranges::transform(*weights, channel->GetWeightPointList()->GetPoints().begin(),
                                   [](float weight) { return CWeightPoint(weight); });
        }
    }

    void ImportPhong() {
        const c4d::Node* tag = m_object.FindTag(c4d::TAG_PHONG);
        if (!tag) return;
        const auto angle = float(tag->Get(c4d::PHONG_ANGLE).GetReal());
        const bool isLimited = tag->Get(c4d::PHONG_LIMITED).GetInt() && std::isfinite(angle);
        m_mesh.SetSmoothAngle(isLimited ? angle : std::numbers::pi_v<float>);
    }

private:
    template <class Values> bool Fits(const std::optional<Values>& values, size_t count) {
        if (values && values->size() == count) return count > 0;
        m_warnings.List(TEXT_DAMAGED_TAG, GetLabel(m_object));
        return false;
    }

    const c4d::Node& m_object;
    C3DObject& m_mesh;
    std::span<const uint32_t> m_cornerCounts;
    CWarnings& m_warnings;
};

}

CRef<C3DObject> ImportPolygonObject(const c4d::Node& object, CWarnings& warnings) {
    CRef<C3DObject> mesh(new C3DObject(nullptr, new C3DFaceList, nullptr));
    ImportPoints(object, *mesh, warnings);
    const std::vector<c4d::Polygon> polygons = ReadTag(object, c4d::TAG_POLYGONS, warnings, c4d::GetPolygons);
    std::vector<uint32_t> cornerCounts(polygons.size());
    std::ranges::transform(polygons, cornerCounts.begin(), c4d::CountCorners);
    C3DFaceList& faces = *mesh->GetFaceList();
    faces.SetCornerCounts(cornerCounts);
    const auto isPoint = [count = mesh->GetPointNbr()](int32_t index) { return index >= 0 && index < count; };
    for (size_t i = 0; i < polygons.size(); i++) {
        if (std::ranges::all_of(polygons[i], isPoint))
            std::copy_n(polygons[i].begin(), cornerCounts[i], faces.GetCorners(i).begin());
        else
            faces.SetFaceFlag(unsigned(i), FACE_INVALID, true);
    }
    if (faces.GetNumberOfFaces(FACE_INVALID, true) > 0) warnings.List(TEXT_DAMAGED_MESH, GetLabel(object));

    CTagImport tags(object, *mesh, cornerCounts, warnings);
    tags.ImportNormalTags();
    tags.ImportUvwTags();
    tags.ImportVertexMaps();
    tags.ImportPhong();
    return mesh;
}

CRef<C3DCurve> ImportSpline(const c4d::Node& object, CWarnings& warnings) {
    CRef<C3DCurve> curve(new C3DCurve);
    ImportPoints(object, *curve, warnings);
    C3DPointList& points = *curve->GetPointList();
    if (object.Get(c4d::SPLINE_CLOSED).GetInt() && points.GetSize() > 0) points.Add(*points.GetFirst());
    if (const c4d::Node* tag = object.FindTag(c4d::TAG_SEGMENTS); tag && GetSegments(*tag).size() > 1)
        warnings.List(TEXT_JOINED_SEGMENTS, GetLabel(object));
    return curve;
}

}
