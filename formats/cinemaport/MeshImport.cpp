#include "formats/cinemaport/MeshImport.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "formats/cinemaport/Conversions.h"
#include "formats/cinemaport/DocContext.h"
#include "formats/common/MeshBuilding.h"
#include "formats/common/TripleIndex.h"
#include "platform/c4d/Tags.h"

namespace cinema {
namespace {

constexpr unsigned kFirstFurtherUvChannel = 5;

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
    mesh.SetPointList(MakePointList(points, [](const c4d::Vector& point) { return ToScene(point); }));
}

/// Gives a channel the values of the corners, four for each face; equal values are stored once.
template <class List>
void FillChannel(CFaceList& faces, List& list, std::span<const uint32_t> cornerCounts,
                 const std::vector<c4d::Triple>& values, bool startsWithZero) {
    CTripleIndex index;
    if (startsWithZero) index.Add({});
    faces.SetCornerCounts(cornerCounts);
    for (size_t face = 0; face < cornerCounts.size(); face++) {
        const std::span<int> corners = faces.GetCorners(face);
        for (size_t i = 0; i < corners.size(); i++) corners[i] = index.Add(values[4 * face + i]);
    }
    using Point = typename decltype(list.GetPoints())::value_type;
    SetValues(list, index.GetTriples(), [](const c4d::Triple& t) { return Point(t[0], t[1], t[2]); });
}

class CTagImport {
public:
    CTagImport(const c4d::Node& object, C3DObject& mesh, std::span<const uint32_t> cornerCounts,
               CinemaDocContext& context, CWarnings& warnings)
        : m_object(object), m_mesh(mesh), m_cornerCounts(cornerCounts), m_context(context), m_warnings(warnings) {}

    void ImportNormalTags() {
        for (const c4d::Node* tag : m_object.GetList(c4d::TAGS)) {
            if (tag->GetType() != c4d::TAG_NORMALS) continue;
            const auto normals = GetNormals(*tag);
            if (!Fits(normals, 4 * m_cornerCounts.size())) continue;
            auto* channel = new CSpecNormalChannel;
            m_mesh.AddChannel(channel);
            m_context.idOfTag.emplace(tag, kNormalChannel);
            FillChannel(*channel->GetFaceList(), *channel->GetNormalVectorList(), m_cornerCounts, *normals, true);
            channel->GetNormalVectorList()->GetFirst()->SetFlag(POINT_UNSET, true);
        }
    }

    void ImportUvwTags() {
        for (const auto& [tag, id] : GetUvChannels(m_object)) {
            if (tag->GetType() != c4d::TAG_UVW) continue;
            const auto uvws = GetUvws(*tag);
            if (!Fits(uvws, 4 * m_cornerCounts.size())) continue;
            auto* channel = new CUVWChannel(id);
            m_mesh.AddChannel(channel);
            m_context.idOfTag[tag] = id;
            FillChannel(*channel->GetFaceList(), *channel->GetUVWPointList(), m_cornerCounts, *uvws, false);
        }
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
            channel->GetCustomData().SetString(kMapNameKey, (*tag)->GetName());
            m_context.idOfTag[*tag] = channel->GetChannelID();
            m_mesh.AddChannel(channel);
            SetValues(*channel->GetWeightPointList(), *weights, [](float weight) { return CWeightPoint(weight); });
        }
    }

    /// They are not read: only where a material asks for them are they seen.
    void ReportColors() {
        for (const c4d::Node* tag : m_object.GetList(c4d::TAGS))
            if (HasColors(*tag)) return m_warnings.List(TEXT_COLORS_LEFT_OUT, GetLabel(m_object));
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
    CinemaDocContext& m_context;
    CWarnings& m_warnings;
};

}

std::vector<std::pair<const c4d::Node*, unsigned>> GetUvChannels(const c4d::Node& object) {
    const std::vector<c4d::Node*>& tags = object.GetList(c4d::TAGS);
    const c4d::Node *first = object.FindTag(c4d::TAG_UVW), *next = first, *main = first;
    std::unordered_map<const c4d::Node*, const c4d::Node*> uvwOfTexture;
    for (auto tag = tags.rbegin(); tag != tags.rend(); ++tag) {
        if ((*tag)->GetType() == c4d::TAG_UVW) next = *tag;
        if ((*tag)->GetType() == c4d::TAG_TEXTURE) main = uvwOfTexture[*tag] = next;
    }
    std::unordered_map<const c4d::Node*, unsigned> channelOfUvw{{main, kMainUvChannel}};
    std::vector<std::pair<const c4d::Node*, unsigned>> channels;
    unsigned nextChannel = kFirstFurtherUvChannel;
    for (const c4d::Node* tag : tags)
        if (tag->GetType() == c4d::TAG_UVW && channelOfUvw.try_emplace(tag, nextChannel).second) nextChannel++;
    for (const c4d::Node* tag : tags)
        if (tag->GetType() == c4d::TAG_UVW || tag->GetType() == c4d::TAG_TEXTURE)
            channels.emplace_back(tag, channelOfUvw[tag->GetType() == c4d::TAG_UVW ? tag : uvwOfTexture[tag]]);
    return channels;
}

CRef<C3DObject> ImportPolygonObject(const c4d::Node& object, CinemaDocContext& context, CWarnings& warnings) {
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

    CTagImport tags(object, *mesh, cornerCounts, context, warnings);
    tags.ImportNormalTags();
    tags.ImportUvwTags();
    tags.ImportVertexMaps();
    tags.ReportColors();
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
