/*
 * Turns an object of the scene into a dotXSI mesh of positions, value lists and face lists.
 * ToXsiMesh copies the points, has AddValues turn each channel into a named list, and then sends
 * each valid face through AddFace to a list of its material. The channels must come before the
 * faces: AddValues sets aside the indices that AddFace needs where a face has no values. The
 * attributes of a face list stand in the order of the written channels, and AddFace matches the
 * two by number.
 */
#include "formats/xsiport/XsiMeshExport.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/objects/GeomObject.h"
#include "3dzor/scene/tree/Scene.h"
#include "formats/common/WriterTools.h"

#include <array>
#include <iterator>
#include <map>
#include <unordered_map>

namespace {

/// A channel whose values are in the mesh.
struct Written {
    // Points into the object, whose channels must stay until the faces are written.
    const CChannel* channel;
    std::string name;
    std::map<uint32_t, uint32_t> gaps{}; ///< indices for faces without values, by material
};

/// Whether a face of the mesh has values in a channel.
bool HasValues(const CFaceList& mesh, const CFaceList& faces, size_t face) {
    // A face whose corner count differs in the channel counts as one without values, for each
    // corner of the mesh needs exactly one index.
    return faces.IsValid(face) && faces.GetCorners(face).size() == mesh.GetCorners(face).size();
}

void AddFloats(XsiValues& values, const auto& p) { values.floats.insert(values.floats.end(), {p.x, p.y, p.z}); }

/// Every corner needs an index, so where faces have no values, more follow the channel's, one for each material: the
/// origin of the texture, the material's colour, or a normal without length.
Written AddValues(XsiMesh& mesh, const std::string& name, const CChannel& channel, const C3DFaceList& faces,
                  const C3DScene& scene) {
    // The number is the count of lists so far, which gives names such as "Cube-texcoord0" and
    // "Cube-texcoord1".
    const auto addList = [&name](std::vector<XsiValues>& lists, const char* kind) -> XsiValues& {
        return lists.emplace_back(XsiValues{name + kind + std::to_string(lists.size()), {}});
    };
    const CPointList& points = *channel.GetPointList();
    // Must run after the channel's own values are in the list, since the extra ones are numbered
    // from the end of those.
    const auto finish = [&](XsiValues& values, const auto& getNone) {
        Written written{&channel, values.name};
        for (const size_t face : WalkValidFaces(faces)) {
            if (HasValues(faces, *channel.GetFaceList(), face)) continue;
            const uint32_t material = faces.GetMaterials()[face], next = uint32_t(points.GetSize());
            // With 24 values in the channel, the first material with a gap gets index 24 and the
            // next one 25. A material that is already there adds no floats, so indices and values
            // stay in step.
            if (!written.gaps.try_emplace(material, next + uint32_t(written.gaps.size())).second) continue;
            std::ranges::copy(getNone(material), std::back_inserter(values.floats));
        }
        return written;
    };

    if (channel.GetType() == CHANNEL_UVW) {
        XsiValues& values = addList(mesh.textureSets, "-texcoord");
        // The vertical axis is turned over: v = 0.25 is written as 0.75. The import turns it back,
        // and the origin becomes the 0, 1 that fills the gaps below.
        for (const CUVWPoint& p : static_cast<const CUVWPointList&>(points).GetPoints())
            values.floats.insert(values.floats.end(), {p.u, 1 - p.v});
        return finish(values, [](uint32_t) { return std::array{0.f, 1.f}; });
    }
    if (channel.GetType() == CHANNEL_VC) {
        XsiValues& values = addList(mesh.colors, "-color");
        for (const CVCPoint& p : static_cast<const CVCPointList&>(points).GetPoints())
            for (int i = 0; i < 4; i++) values.floats.push_back(p.color[i] / 255.f);
        return finish(values, [&scene](uint32_t id) {
            // Faces whose material is not in the scene are filled with white.
            const C3DMaterial* material = scene.GetMaterialByID(id);
            const CRGBColor color = material ? GetTint(*material, scene) : CRGBColor{255, 255, 255};
            return std::array{color.r / 255.f, color.g / 255.f, color.b / 255.f, 1.f};
        });
    }
    XsiValues& values = addList(mesh.normals, "-normal");
    // An unset normal still takes up its place, or the indices of those after it would be wrong.
    for (const C3DTVector<float>& normal : static_cast<const C3DVectorList&>(points).GetPoints())
        AddFloats(values, normal.IsOneFlagSet(POINT_UNSET) ? C3DTVector<float>() : normal);
    return finish(values, [](uint32_t) { return std::array{0.f, 0.f, 0.f}; });
}

void AddFace(XsiFaceList& list, const C3DFaceList& mesh, size_t face, std::span<const Written> channels) {
    const std::span<const int> corners = mesh.GetCorners(face);
    list.sizes.push_back(static_cast<uint32_t>(corners.size()));
    // The points go first, because the resize below measures by them: after 12 corners, a quad
    // makes 16 points, and four copies of the material's gap index bring the attribute from 12 to
    // 16 as well.
    list.points.insert(list.points.end(), corners.begin(), corners.end());
    for (size_t i = 0; i < channels.size(); i++) {
        const CFaceList& faces = *channels[i].channel->GetFaceList();
        std::vector<uint32_t>& indices = list.attributes[i].indices;
        if (HasValues(mesh, faces, face))
            indices.insert(indices.end(), faces.GetCorners(face).begin(), faces.GetCorners(face).end());
        else
            indices.resize(list.points.size(), channels[i].gaps.at(mesh.GetMaterials()[face]));
    }
}

}

XsiMesh ToXsiMesh(C3DGeomObject& object, const std::string& name, const C3DScene& scene) {
    XsiMesh mesh;
    if (object.GetFaceNbr() == 0) return mesh;
    // Comes before the faces and channels are read, so that they are taken as this call leaves
    // them.
    if (HasSmoothAngle(object, scene) && !HasGivenUpNormals(scene)) CompleteNormals(object, scene);
    const C3DFaceList& faces = *object.GetFaceList();
    mesh.positions.name = name + "-position";
    // All points are written in their order, so the corners of the faces serve as indices
    // unchanged.
    for (const C3DTPoint<float>& point : object.GetPointList()->GetPoints()) AddFloats(mesh.positions, point);

    std::vector<Written> channels;
    for (const CChannel* channel : GetTextureChannels(object)) // materials are shown with the first
        channels.push_back(AddValues(mesh, name, *channel, faces, scene));
    const auto getOther = [&](int rank) {
        return object.GetChannels()->GetChannelByIndex(rank, CHANNEL_VC | CHANNEL_SPEC_NORMAL, true);
    };
    for (int rank = 0; const CChannel* channel = getOther(rank); rank++)
        channels.push_back(AddValues(mesh, name, *channel, faces, scene));

    std::unordered_map<uint32_t, size_t> firstListOf; // of a material: its triangles, then its polygons
    // Each material gets two lists side by side. For the second material they are numbers 2 and 3,
    // so a quad of it goes to 3. Every material of a valid face must be in this map, or the lookup
    // below throws.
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
    for (const size_t face : WalkValidFaces(faces)) {
        const size_t list = firstListOf.at(faces.GetMaterials()[face]) + (faces.GetCorners(face).size() == 3 ? 0 : 1);
        AddFace(mesh.faceLists[list], faces, face, channels);
    }
    // Only now may empty lists go; earlier, it would shift the numbers kept in firstListOf.
    std::erase_if(mesh.faceLists, [](const XsiFaceList& list) { return list.sizes.empty(); });
    return mesh;
}
