#include "formats/xsiport/XsiMeshExport.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/objects/GeomObject.h"
#include "3dzor/scene/tree/Scene.h"
#include "formats/common/WriterTools.h"

#include <unordered_map>

namespace {

/// A channel whose values are in the mesh.
struct Written {
    const CChannel* channel;
    std::string name;
};

/// Whether a face of the mesh has values in a channel.
bool HasValues(const CFaceList& mesh, const CFaceList& faces, size_t face) {
    return faces.IsValid(face) && faces.GetCorners(face).size() == mesh.GetCorners(face).size();
}

void AddFloats(XsiValues& values, const auto& p) { values.floats.insert(values.floats.end(), {p.x, p.y, p.z}); }

/// Every corner needs an index, so where faces have no values, one more follows the channel's: the origin of the
/// texture, white, or a normal without length.
Written AddValues(XsiMesh& mesh, const std::string& name, const CChannel& channel, const CFaceList& faces) {
    bool hasGaps = false;
    for (size_t face = 0; face < size_t(faces.GetSize()); face++)
        hasGaps = hasGaps || (faces.IsValid(face) && !HasValues(faces, *channel.GetFaceList(), face));
    const auto addList = [&name](std::vector<XsiValues>& lists, const char* kind) -> XsiValues& {
        return lists.emplace_back(XsiValues{name + kind + std::to_string(lists.size()), {}});
    };
    const auto finish = [&](XsiValues& values, std::initializer_list<float> none) {
        if (hasGaps) values.floats.insert(values.floats.end(), none);
        return Written{&channel, values.name};
    };

    const CPointList& points = *channel.GetPointList();
    if (channel.GetType() == CHANNEL_UVW) {
        XsiValues& values = addList(mesh.textureSets, "-texcoord");
        for (const CUVWPoint& p : static_cast<const CUVWPointList&>(points).GetPoints())
            values.floats.insert(values.floats.end(), {p.u, 1 - p.v});
        return finish(values, {0, 1});
    }
    if (channel.GetType() == CHANNEL_VC) {
        XsiValues& values = addList(mesh.colors, "-color");
        for (const CVCPoint& p : static_cast<const CVCPointList&>(points).GetPoints())
            for (int i = 0; i < 4; i++) values.floats.push_back(p.color[i] / 255.f);
        return finish(values, {1, 1, 1, 1});
    }
    XsiValues& values = addList(mesh.normals, "-normal");
    for (const C3DTVector<float>& normal : static_cast<const C3DVectorList&>(points).GetPoints())
        AddFloats(values, normal.IsOneFlagSet(POINT_UNSET) ? C3DTVector<float>() : normal);
    return finish(values, {0, 0, 0});
}

void AddFace(XsiFaceList& list, const CFaceList& mesh, size_t face, std::span<const Written> channels) {
    const std::span<const int> corners = mesh.GetCorners(face);
    list.sizes.push_back(static_cast<uint32_t>(corners.size()));
    list.points.insert(list.points.end(), corners.begin(), corners.end());
    for (size_t i = 0; i < channels.size(); i++) {
        const CFaceList& faces = *channels[i].channel->GetFaceList();
        std::vector<uint32_t>& indices = list.attributes[i].indices;
        if (HasValues(mesh, faces, face))
            indices.insert(indices.end(), faces.GetCorners(face).begin(), faces.GetCorners(face).end());
        else
            indices.resize(list.points.size(), static_cast<uint32_t>(channels[i].channel->GetPointList()->GetSize()));
    }
}

}

XsiMesh ToXsiMesh(C3DGeomObject& object, const std::string& name, const C3DScene& scene) {
    XsiMesh mesh;
    if (object.GetFaceNbr() == 0) return mesh;
    if (HasSmoothAngle(object, scene)) CompleteNormals(object, scene);
    const C3DFaceList& faces = *object.GetFaceList();
    mesh.positions.name = name + "-position";
    for (const C3DTPoint<float>& point : std::as_const(*object.GetPointList()).GetPoints())
        AddFloats(mesh.positions, point);

    std::vector<Written> channels;
    for (const CChannel* channel : GetTextureChannels(object)) // materials are shown with the first
        channels.push_back(AddValues(mesh, name, *channel, faces));
    const auto getOther = [&](int rank) {
        return object.GetChannels()->GetChannelByIndex(rank, CHANNEL_VC | CHANNEL_SPEC_NORMAL, true);
    };
    for (int rank = 0; const CChannel* channel = getOther(rank); rank++)
        channels.push_back(AddValues(mesh, name, *channel, faces));

    std::unordered_map<uint32_t, size_t> firstListOf; // of a material: its triangles, then its polygons
    for (const auto& [id, users] : *object.GetMaterialsHashMap(true)) {
        firstListOf[id] = mesh.faceLists.size();
        for (const auto kind : {XsiFaceList::TRIANGLES, XsiFaceList::POLYGONS}) {
            XsiFaceList& list = mesh.faceLists.emplace_back();
            list.kind = kind;
            list.name = name + (kind == XsiFaceList::TRIANGLES ? "-Triangles" : "-Polygons");
            if (const C3DMaterial* material = scene.GetMaterialByID(id))
                list.materialName = ToUtf8(material->GetName());
            for (const Written& channel : channels) list.attributes.push_back({channel.name, {}});
        }
    }
    for (size_t face = 0; face < size_t(faces.GetSize()); face++) {
        if (!faces.IsValid(face)) continue;
        const size_t list = firstListOf.at(faces.GetMaterials()[face]) + (faces.GetCorners(face).size() == 3 ? 0 : 1);
        AddFace(mesh.faceLists[list], faces, face, channels);
    }
    std::erase_if(mesh.faceLists, [](const XsiFaceList& list) { return list.sizes.empty(); });
    return mesh;
}
