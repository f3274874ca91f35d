/*
 * Builds Maya meshes from polygon objects. GetWrittenFaces and GetWrittenCorners settle which
 * faces and corners are written and in which order, and geometry, UVs, colours, normals and face
 * selection all follow that one list, which keeps their indexes in step. MakeGeometry makes the
 * mesh itself; the methods that write sets and normals fill in the geometry that the node already
 * has, so they come after it. NameChannels and FindOrAddSet decide which named set a channel goes
 * to.
 */
#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/faces/EdgeLoop.h"
#include "formats/common/WriterTools.h"
#include "mayaconverter/conversion/MayaConverter.h"

namespace {

// A negative limit means none: a count of 10 gives 10 with the limit -1 and 4 with the limit 4.
int Limit(int count, int limit) { return limit < 0 ? count : std::min(count, limit); }

// Adds up the cross products of the triangles that fan out from the first corner, so large
// triangles weigh more and the parts of a concave face cancel out correctly. The unit square
// (0,0), (1,0), (1,1), (0,1) gives (0,0,1) twice, and the sum (0,0,2) is normalized to (0,0,1).
// The indexes are not tested here; MakeGeometry has done so before.
C3DTVector<float> GetFaceNormal(std::span<const int> corners, std::span<const C3DTPoint<float>> points) {
    C3DTVector<float> normal;
    for (size_t i = 2; i < corners.size(); i++)
        normal += Cross(points[corners[i - 1]] - points[corners[0]], points[corners[i]] - points[corners[0]]);
    normal.Normalize();
    return normal;
}

/// The channels of a type, each with a name that no other has: its own, or else "map1", "map2" and so on.
std::vector<std::pair<std::string, CChannel*>> NameChannels(const C3DGeomObject& object, _Channel3DType type,
                                                            const std::string& stem) {
    std::vector<std::pair<std::string, CChannel*>> channels;
    // The empty name is taken from the start, so channels without a name fail the insertion just
    // as duplicates do and wait for the second pass.
    std::set<std::string> taken{""};
    for (CChannel* channel : WalkChannels(object.GetChannels(), type)) {
        CString name;
        channel->GetCustomData().GetString(kMayaSetName, name);
        channels.emplace_back(taken.insert(ToUtf8(name)).second ? ToUtf8(name) : "", channel);
    }
    // Names are made up only after all stored ones are known. With the stem "map", the names
    // "map1", "" and "map1" become "map1", "map2" and "map3": the number 1 is tried and found
    // taken.
    int number = 0;
    for (auto& [name, channel] : channels)
        while (name.empty())
            if (const std::string next = stem + std::to_string(++number); taken.insert(next).second) name = next;
    return channels;
}

/// The index of the set of that name, which is made when there is none.
template <class Set> int FindOrAddSet(std::map<int, Set>& sets, const std::string& name) {
    // The map is sorted by index, so this stops at the first gap: the indexes 0, 1 and 3 lead to
    // 2.
    int free = 0;
    for (const auto& [index, set] : sets) {
        if (set.name == name) return index;
        if (index == free) free++;
    }
    sets[free].name = name;
    return free;
}

}

std::vector<int> CMayaConverter::GetWrittenFaces(const C3DGeomObject& object) const {
    std::vector<int> written;
    for (int face = 0; face < Limit(object.GetFaceNbr(), m_faceLimit); face++) {
        const std::span<const int> corners = object.GetFaceList()->GetCorners(size_t(face));
        size_t edges = 0;
        // An edge between two equal corners has no length and does not count. The corners 4, 4, 7,
        // 9 have three real edges and are written, while 4, 4, 7 has two and is dropped.
        for (size_t i = 0; i < corners.size(); i++) edges += corners[i] != corners[(i + 1) % corners.size()];
        if (object.GetFaceList()->IsValid(size_t(face)) && edges > 2) written.push_back(face);
    }
    return written;
}

// Notes a corner as its face and its place there, not as a point, so that GetValueIds can look up
// the same corner in a channel. Of equal neighbours the last one is kept: 4, 4, 7, 9 gives the
// places 1, 2, 3, or 3, 2, 1 when mirrored.
std::vector<CMayaConverter::WrittenCorner> CMayaConverter::GetWrittenCorners(const C3DGeomObject& object,
                                                                             bool isMirrored) const {
    std::vector<WrittenCorner> written;
    for (const int face : GetWrittenFaces(object)) {
        const std::span<const int> corners = object.GetFaceList()->GetCorners(size_t(face));
        const auto first = std::ssize(written);
        for (size_t i = 0; i < corners.size(); i++)
            if (corners[i] != corners[(i + 1) % corners.size()]) written.push_back({face, int(i)});
        if (isMirrored) std::reverse(written.begin() + first, written.end());
    }
    return written;
}

// Gives nothing if no face can be written or a corner refers to a point that isn't written. The
// determinant of toMesh has the same sign as that of its inverse, the matrix of the mesh, so the
// corners come in the same order here as in GetValueIds.
std::optional<CMayaMesh> CMayaConverter::MakeGeometry(const C3DGeomObject& object, const CMayaMatrix& toMesh) const {
    const std::vector<WrittenCorner> corners = GetWrittenCorners(object, toMesh.GetDeterminant() < 0);
    if (corners.empty() || !object.GetPointList()) return std::nullopt;
    const auto points = object.GetPointList()->GetPoints().first(Limit(object.GetPointNbr(), m_pointLimit));
    std::vector<uint32_t> sizes;
    for (size_t i = 0; i < corners.size(); i++) {
        // The corners of a face follow each other, so a new face number starts a new size: the
        // faces 0, 0, 0, 2, 2, 2, 2 give the sizes 3 and 4.
        if (i == 0 || corners[i].face != corners[i - 1].face) sizes.push_back(0);
        sizes.back()++;
    }
    const CRef<CFaceList> faces(new CFaceList);
    faces->SetCornerCounts(sizes);
    auto corner = corners.begin();
    for (size_t face = 0; face < sizes.size(); face++) {
        for (int& point : faces->GetCorners(face)) {
            point = object.GetFaceList()->GetCorners(size_t(corner->face))[size_t(corner->place)];
            // As an unsigned number a negative index is huge, so one comparison covers both ends.
            // A point cut off by m_pointLimit fails the whole mesh, too.
            if (size_t(point) >= points.size()) return std::nullopt;
            ++corner;
        }
    }

    CMayaMesh mesh;
    for (const auto& point : points) mesh.points.push_back(toMesh.Apply({point.x, point.y, point.z}));
    CEdgeGraph edges;
    edges.Build(*faces);
    std::vector<C3DTVector<float>> normals;
    std::vector<float> angles; // up to which the faces are smooth
    for (size_t face = 0; face < sizes.size(); face++) {
        // The start of a face is the number of corners before it, so it is taken before the edges
        // of the face are appended.
        mesh.faceStarts.push_back(uint32_t(mesh.GetCornerCount()));
        AppendEdgeLoop(edges, faces->GetCorners(face), mesh.cornerEdges);
        normals.push_back(GetFaceNormal(faces->GetCorners(face), points));
        // Faces that are not written shift the numbers, so the first corner tells which face of
        // the object this one comes from.
        const uint32_t id = object.GetFaceList()->GetMaterials()[size_t(corners[mesh.faceStarts[face]].face)];
        angles.push_back(GetSmoothAngle(object, m_scene ? m_scene->GetMaterialByID(id) : nullptr));
    }
    // Where no normals are stored, hard edges keep the creases that the object shows.
    for (const auto& [edge, users] : edges) {
        // The stricter of the two faces decides. Normals 30 degrees apart have a product of 0.87,
        // which is smooth for an angle of 45 degrees (cosine 0.71) and hard for one of 20 (cosine
        // 0.94). At a border, front and back are the same face, which is compared with itself.
        const float angle = std::min(angles[users.front()], angles[users.back()]);
        mesh.edges.push_back(
            {edge.first, edge.second, Dot(normals[users.front()], normals[users.back()]) >= std::cos(angle)});
    }
    return mesh;
}

// Gives one id for each corner of the mesh, in its order. It is -1 where the channel has no such
// face or corner, where the face is invalid or where the id leads to no value. A value flagged as
// unset gives ifUnset, by which a caller can tell it from a missing one.
std::vector<int> CMayaConverter::GetValueIds(const C3DGeomObject& object, CMayaNode& mesh, const CChannel& channel,
                                             int ifUnset) {
    const CFaceList& faces = *channel.GetFaceList();
    std::vector<int> ids;
    for (const auto [face, place] : GetWrittenCorners(object, GetMatrix(mesh).GetDeterminant() < 0)) {
        const bool hasValue =
            face < faces.GetSize() && faces.IsValid(face) && place < std::ssize(faces.GetCorners(face));
        const int id = hasValue ? faces.GetCorners(face)[place] : -1;
        const CPt* const value = id < 0 ? nullptr : channel.GetPointList()->ElementAt(id);
        ids.push_back(!value ? -1 : value->IsFlagSet(POINT_UNSET) ? ifUnset : id);
    }
    return ids;
}

void CMayaConverter::WriteUVSets(const C3DGeomObject& object, CMayaNode& mesh) {
    if (!IsSet(MAYA_UV_SETS)) return;
    CMayaMesh& geometry = *mesh.mesh;
    for (const auto& [name, channel] : NameChannels(object, CHANNEL_UVW, "map")) {
        // A set that already has this name is filled again at its old index. UpdateMesh counts on
        // this when it puts in the old names beforehand.
        const int index = FindOrAddSet(geometry.uvSets, name);
        m_channelOfUVSet[index] = channel->GetChannelID();
        CMayaUVSet& set = geometry.uvSets[index];
        // All values are written in their order, used or not, because the ids of the channel serve
        // as indexes into the set unchanged.
        set.values.clear();
        for (const CUVWPoint& uv : static_cast<const CUVWPointList*>(channel->GetPointList())->GetPoints())
            set.values.push_back({uv.u, 1 - uv.v});
        set.ids = GetValueIds(object, mesh, *channel);
        for (size_t face = 0; face < geometry.GetFaceCount(); face++) { // a face has all its UVs or none
            const std::span ids(set.ids.data() + geometry.faceStarts[face], set.ids.data() + geometry.GetFaceEnd(face));
            if (std::ranges::min(ids) < 0) std::ranges::fill(ids, -1);
        }
    }
    if (!m_channelOfUVSet.empty()) mesh.SetText("cuvs", geometry.uvSets[m_channelOfUVSet.begin()->first].name);
}

void CMayaConverter::WriteColorSets(const C3DGeomObject& object, CMayaNode& mesh) {
    constexpr int kMultiply = 3;
    if (!IsSet(MAYA_COLOR_SETS)) return;
    for (const auto& [name, channel] : NameChannels(object, CHANNEL_VC, "colorSet")) {
        CMayaColorSet& set = mesh.mesh->colorSets[FindOrAddSet(mesh.mesh->colorSets, name)];
        set.values.clear();
        for (const CVCPoint& point : static_cast<const CVCPointList*>(channel->GetPointList())->GetPoints())
            point.color.GetColor4f(set.values.emplace_back().data(), 255);
        set.ids = GetValueIds(object, mesh, *channel);
        // This runs for each channel, so the name of the last one remains.
        mesh.SetText("ccls", name);
        if (!mesh.IsShape()) continue;
        mesh.SetNumber("dcol", 1); // the colours are shown, multiplied with the diffuse one
        mesh.SetText("dcc", "Diffuse");
        mesh.SetNumber("matb", kMultiply);
    }
}

void CMayaConverter::WriteNormals(const C3DGeomObject& object, CMayaNode& mesh) {
    const CSpecNormalChannel* const channel =
        IsSet(MAYA_NORMALS) ? object.GetChannels()->GetSpecNormalChannel() : nullptr;
    if (!channel) return;
    // Tells unset normals from missing ones: the former stay the zero vector that emplace_back
    // makes, the latter are filled with kNoNormal.
    constexpr int kZero = -2;
    // The way back from ReadNormals, from the object to the mesh, hence the inverse.
    const CMayaMatrix matrix = GetMatrix(mesh).GetInverse().value_or(CMayaMatrix()).ForNormals();
    const auto normals = channel->GetNormalVectorList()->GetPoints();
    mesh.mesh->normals.clear();
    for (const int id : GetValueIds(object, mesh, *channel, kZero)) {
        MayaFloat3& normal = mesh.mesh->normals.emplace_back();
        if (id >= 0)
            normal = Normalized(matrix.Apply({normals[id].x, normals[id].y, normals[id].z}));
        else if (id != kZero)
            normal.fill(CMayaMesh::kNoNormal);
    }
}

void CMayaConverter::WriteSelectionFlags(const C3DGeomObject& object, CMayaNode& mesh) {
    const auto select = [&](auto kind, int count, const auto& isMarked) {
        CMayaSelected item{GetPath(mesh), kind};
        // Lists the marked components or, inverted, the unmarked ones, which ReadSelectionFlags
        // turns back into the same marks.
        for (int i = 0; i < count; i++)
            if (isMarked(i) != IsSet(MAYA_INVERT_SELECTION)) item.indices.push_back(i);
        if (!item.indices.empty()) m_graph.selection = {std::move(item)};
    };
    if (IsSet(MAYA_POINT_SELECTION))
        select(CMayaSelected::points, Limit(object.GetPointNbr(), m_pointLimit),
               [&](int i) { return object.GetPointList()->ElementAt(i)->IsOneFlagSet(kMayaMarkedPoint); });
    if (IsSet(MAYA_FACE_SELECTION)) {
        // Faces are counted as they stand in the mesh: if face 1 of the object was not written,
        // its face 2 is selected as 1.
        const std::vector<int> faces = GetWrittenFaces(object);
        select(CMayaSelected::faces, int(faces.size()),
               [&](int i) { return object.GetFaceList()->IsFaceOneFlagSet(unsigned(faces[i]), kMayaMarkedFace); });
    }
}
