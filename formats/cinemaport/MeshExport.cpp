#include "formats/cinemaport/MeshExport.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/tree/Scene.h"
#include "formats/cinemaport/Conversions.h"
#include "formats/cinemaport/MeshImport.h"
#include "formats/cinemaport/TextureMapping.h"
#include "formats/common/WriterTools.h"
#include "platform/c4d/Object.h"
#include "platform/core/Lookup.h"

#include <set>

namespace cinema {
namespace {

/// Four values for each face, from its last corner to its first; zeros where the channel has none.
template <class Value> std::vector<c4d::Triple> GetCornerValues(const CFaceList& faces, const Value& value) {
    std::vector<c4d::Triple> values(4 * size_t(faces.GetSize()));
    for (const size_t face : WalkValidFaces(faces)) {
        const std::span<const int> corners = faces.GetCorners(face);
        for (size_t i = 0; i < std::min<size_t>(corners.size(), 4); i++)
            values[4 * face + i] = value(corners[corners.size() - 1 - i]);
    }
    return values;
}

std::vector<c4d::Triple> GetUvws(const CUVWChannel& channel) {
    const auto points = channel.GetUVWPointList()->GetPoints();
    return GetCornerValues(*channel.GetUVWFaceList(), [&](int i) { return c4d::Triple{points[i].u, points[i].v, 0}; });
}

std::vector<c4d::Triple> GetNormals(const CSpecNormalChannel& channel) {
    const auto normals = channel.GetNormalVectorList()->GetPoints();
    return GetCornerValues(*channel.GetNormalFaceList(), [&](int i) {
        const C3DTVector<float>& n = normals[i];
        return n.IsOneFlagSet(POINT_REMOVED | POINT_UNSET) ? c4d::Triple{} : c4d::Triple{n.x, n.y, n.z};
    });
}

std::vector<float> GetWeights(C3DGeomObject& mesh, CWeightChannel& channel) {
    const CGeomInfo geom(&mesh);
    const CRef<CWeightPointList> list(channel.GetWeightPointOnlyList(&geom));
    std::vector<float> weights;
    for (const CWeightPoint& point : list->GetPoints()) weights.push_back(point.weight);
    weights.resize(mesh.GetPointNbr());
    return weights;
}

void ExportPolygons(const C3DFaceList& faces, c4d::Node& object) {
    std::vector<c4d::Polygon> polygons(faces.GetSize());
    for (size_t face = 0; face < polygons.size(); face++) {
        const std::span<const int> corners = faces.GetCorners(face);
        for (size_t i = 0; i < 4 && !corners.empty(); i++)
            polygons[face][i] = corners[corners.size() - 1 - std::min(i, corners.size() - 1)];
    }
    AddPolygons(object, polygons);
}

void ExportPoints(const C3DGeomObject& mesh, c4d::Node& object) {
    std::vector<c4d::Vector> points(mesh.GetPointNbr());
    for (size_t i = 0; i < points.size(); i++) points[i] = ToDocument(*mesh.GetPointList()->ElementAt(int(i)));
    AddPoints(object, points);
}

/// Writes a mesh into an object. Tags that were there keep their places, names and settings if they hold for any mesh,
/// or are given new data.
class CMeshExport {
public:
    CMeshExport(const C3DScene& scene, C3DGeomObject& mesh, c4d::Node& object, CinemaDocContext& context)
        : m_scene(scene), m_mesh(mesh), m_object(object), m_context(context), m_oldTags(object.GetList(c4d::TAGS)) {}

    /// False when something was lost that belonged to the old points and polygons.
    bool Run() {
        const bool keepsTextures = KeepTextures();
        const bool hasNormals = ExportNormals();
        ExportWeights();
        ExportPhong(hasNormals);
        int selections = 0;
        for (CChannel* channel : WalkChannels(m_mesh.GetChannels(), CHANNEL_UVW)) {
            if (!keepsTextures) ExportMaterials(channel, selections);
            const std::vector<c4d::Triple> uvws = GetUvws(static_cast<const CUVWChannel&>(*channel));
            SetUvws(GetTag(c4d::TAG_UVW, channel->GetChannelID(), L"uvw0", keepsTextures), uvws);
        }
        if (!keepsTextures) ExportMaterials(nullptr, selections);
        const bool isAllKept = RemoveOldTags(keepsTextures);
        c4d::RemoveIndexedChunks(m_object);
        m_mesh.GetFaceList() ? ExportPolygons(*m_mesh.GetFaceList(), m_object) : AddPolygons(m_object, {});
        ExportPoints(m_mesh, m_object);
        return isAllKept;
    }

private:
    /// The object's tag for that channel, or a new one.
    c4d::Node& GetTag(int32_t type, unsigned id, const std::wstring& name, bool mayBeOld = true) {
        for (c4d::Node* tag : m_oldTags) {
            const unsigned* known = FindValue(m_context.idOfTag, tag);
            if (mayBeOld && tag->GetType() == type && known && *known == id) return m_kept.insert(tag), *tag;
        }
        c4d::Node& tag = m_object.Append(c4d::TAGS, type, name);
        m_context.idOfTag[&tag] = id;
        return tag;
    }

    /// False when the angle of a phong tag says it all.
    bool ExportNormals() {
        // A phong tag has one angle only.
        const CRef<CSpecNormalChannel> normals =
            HasSeveralSmoothAngles(m_mesh, m_scene) && !HasGivenUpNormals(m_scene)
                ? GetNormalsOfExchangedAxes(m_mesh, m_scene)
                : CRef<CSpecNormalChannel>::Share(m_mesh.GetChannels()->GetSpecNormalChannel());
        if (normals) SetNormals(GetTag(c4d::TAG_NORMALS, kNormalChannel, L"normal0"), GetNormals(*normals));
        return bool(normals);
    }

    void ExportWeights() {
        for (int i = 0; CChannel* channel = m_mesh.GetChannelByIndex(i, CHANNEL_WEIGHT); i++) {
            CString name;
            if (!channel->GetCustomData().GetString(kMapNameKey, name)) name = FormatString(L"weight%d", i);
            c4d::Node& tag = GetTag(c4d::TAG_VERTEX_MAP, channel->GetChannelID(), name.Str());
            SetWeights(tag, GetWeights(m_mesh, static_cast<CWeightChannel&>(*channel)));
        }
    }

    void ExportPhong(bool hasNormals) {
        c4d::Node* const old = m_object.FindTag(c4d::TAG_PHONG);
        if (old && hasNormals) return;
        c4d::Node& tag = old ? *old : m_object.Append(c4d::TAGS, c4d::TAG_PHONG);
        tag.Set(c4d::PHONG_ON, c4d::Int(1));
        tag.Set(c4d::PHONG_LIMITED, c4d::Int(1));
        tag.Set(c4d::PHONG_ANGLE, c4d::Real(GetSmoothAngle(m_mesh, m_scene)));
    }

    /// Lets the texture tags stay, and their selections follow the faces, unless faces have got other materials.
    bool KeepTextures() {
        if (m_context.sourceObjects.empty()) return false; // a new document
        std::set<unsigned> laidOn;
        for (const c4d::Node* node = &m_object; node; node = node->GetParent())
            for (const c4d::Node* tag : node->GetList(c4d::TAGS))
                if (const unsigned* known = FindValue(m_context.idOfTag, tag);
                    known && tag->GetType() == c4d::TAG_TEXTURE)
                    laidOn.insert(*known);
        if (const auto* materials = m_mesh.GetMaterialsHashMap(false))
            for (const auto& [id, faceCount] : *materials)
                if (m_context.materialOfId.contains(id) && !laidOn.contains(id)) return false;

        std::map<std::wstring, c4d::Node*> selections;
        for (c4d::Node* tag : m_oldTags)
            if (tag->GetType() == c4d::TAG_POLYGON_SELECTION) selections[tag->GetName()] = tag;
        std::map<c4d::Node*, std::set<unsigned>> materialsOfSelection;
        for (c4d::Node* tag : m_oldTags) {
            if (tag->GetType() != c4d::TAG_TEXTURE) continue;
            const c4d::Texture texture = GetTexture(*tag);
            c4d::Node* const selection = GetValueOr(selections, texture.restriction, nullptr);
            if (selection && !texture.restriction.empty()) {
                const unsigned* known = FindValue(m_context.idOfTag, tag);
                if (!known || texture.side == c4d::BACK) continue; // no face tells of these
                materialsOfSelection[selection].insert(*known);
            }
            m_kept.insert(tag);
        }
        for (const auto& [selection, materials] : materialsOfSelection) {
            std::vector<c4d::Range> ranges;
            VisitRuns([&](unsigned material, const c4d::Range& run) {
                if (materials.contains(material)) ranges.push_back(run);
            });
            SetPolygonSelection(*selection, ranges);
            m_kept.insert(selection);
        }
        return true;
    }

    /// Calls visit(material, range) for each run of faces with one material.
    template <class Visit> void VisitRuns(const Visit& visit) const {
        if (!m_mesh.GetFaceList()) return;
        const std::span<const uint32_t> ids = m_mesh.GetFaceList()->GetMaterials();
        for (size_t first = 0, end = 0; first < ids.size(); first = end) {
            while (end < ids.size() && ids[end] == ids[first]) end++;
            visit(ids[first], c4d::Range{int32_t(first), int32_t(end - 1)});
        }
    }

    /// A selection and a texture tag for each material that lies by that channel. Its UVW tag comes next.
    void ExportMaterials(const CChannel* uvChannel, int& selections) {
        std::map<unsigned, std::vector<c4d::Range>> runs;
        VisitRuns([&](unsigned id, const c4d::Range& run) { runs[id].push_back(run); });
        for (const auto& [id, ranges] : runs) {
            c4d::Node* const material = GetValueOr(m_context.materialOfId, id, nullptr);
            const C3DMaterial* ofScene = m_scene.GetMaterialByID(id);
            if (!material || !ofScene) continue;
            const CChannel* own = GetTextureChannel(m_mesh, GetLeadingMap(*ofScene));
            if ((own ? own : m_mesh.GetChannelByIndex(0, CHANNEL_UVW)) != uvChannel) continue;
            c4d::Texture texture = ExportMapping(*ofScene);
            texture.material = material;
            texture.restriction = L"PolySel." + std::to_wstring(selections++);
            SetPolygonSelection(m_object.Append(c4d::TAGS, c4d::TAG_POLYGON_SELECTION, texture.restriction), ranges);
            m_context.idOfTag[&AddTexture(m_object, texture)] = id;
        }
    }

    bool RemoveOldTags(bool keepsTextures) {
        constexpr int32_t kReplaced[] = {c4d::TAG_POINTS, c4d::TAG_POLYGONS, c4d::TAG_UVW, c4d::TAG_NORMALS};
        bool isAllKept = true;
        std::vector<c4d::Node*> removed;
        for (c4d::Node* tag : m_oldTags) {
            if (m_kept.contains(tag)) continue;
            if (tag->GetType() == c4d::TAG_TEXTURE) {
                const c4d::Texture texture = GetTexture(*tag);
                const bool isStandard = !texture.material || texture.material->GetType() == c4d::TYPE_MATERIAL;
                if (!isStandard && texture.restriction.empty()) continue; // no new tag takes its place
                isAllKept &= !keepsTextures && isStandard && texture.side != c4d::BACK;
            } else {
                const bool isOfMesh = std::ranges::count(kReplaced, tag->GetType()) > 0;
                if (!isOfMesh && !c4d::IsIndexed(*tag)) continue;
                isAllKept &= isOfMesh;
            }
            removed.push_back(tag);
        }
        m_object.RemoveTags(removed);
        return isAllKept;
    }

    const C3DScene& m_scene;
    C3DGeomObject& m_mesh;
    c4d::Node& m_object;
    CinemaDocContext& m_context;
    const std::vector<c4d::Node*> m_oldTags;
    std::set<const c4d::Node*> m_kept; // of these
};

}

void ExportMesh(const C3DScene& scene, C3DGeomObject& mesh, c4d::Node& object, CinemaDocContext& context,
                CWarnings& warnings) {
    if (mesh.GetChannelByIndex(0, CHANNEL_VC)) warnings.List(TEXT_COLORS_LOST, GetLabel(object));
    if (!CMeshExport(scene, mesh, object, context).Run()) warnings.List(TEXT_TAGS_DROPPED, GetLabel(object));
}

void ExportSpline(const C3DGeomObject& curve, c4d::Node& spline) {
    const c4d::Segment segment{curve.GetPointNbr(), false};
    AddSegments(spline, {&segment, 1});
    ExportPoints(curve, spline);
}

}
