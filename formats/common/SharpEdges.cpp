#include "formats/common/SharpEdges.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/objects/GeomObject.h"
#include "formats/common/MeshBuilding.h"
#include "formats/common/SmoothingGroups.h"
#include "formats/common/TripleIndex.h"
#include "platform/core/JoinedSets.h"

#include <algorithm>
#include <cmath>

void ApplySharpEdges(C3DGeomObject& object, std::vector<C3DEdge> sharpEdges, float angle) {
    constexpr double kFlat = 0.9998; // the cosine of a degree
    constexpr size_t kMostFaces = 8; // of an edge, that are compared with each one: more are no surface
    for (C3DEdge& edge : sharpEdges) edge = C3DEdge::Ordered(edge.first, edge.second);
    std::ranges::sort(sharpEdges);

    const C3DFaceList& mesh = *object.GetFaceList();
    CRef<CSpecNormalChannel> channel(new CSpecNormalChannel);
    CNormalFaceList& faces = *channel->GetNormalFaceList();
    static_cast<CFaceList&>(faces) = mesh;
    int cornerCount = 0;
    for (size_t face = 0; face < size_t(mesh.GetSize()); face++)
        for (int& corner : faces.GetCorners(face)) corner = cornerCount++;
    const auto getCorner = [&](int face, int point) {
        const std::span<const int> points = mesh.GetCorners(size_t(face));
        return faces.GetCorners(size_t(face))[size_t(std::ranges::find(points, point) - points.begin())];
    };

    const CGeomInfo geom(object.GetFaceList(), object.GetPointList());
    const CRef<CFaceNormalChannel> faceNormals = CFaceNormalChannel::GetNormalsOf(&geom);
    const std::span<const C3DTVector<float>> ofFaces = faceNormals->GetNormalVectorList()->GetPoints();
    const double cosine = std::cos(std::min(angle, kWidestSmoothAngle));
    CJoinedSets joined{size_t(cornerCount)};
    bool isBent = false;
    CEdgeGraph graph;
    graph.Build(mesh);
    for (const auto& [edge, around] : graph) {
        const bool isSharp = std::ranges::binary_search(sharpEdges, edge);
        for (size_t i = 1; i < around.size(); i++)
            for (size_t j = i - std::min(i, kMostFaces); j < i; j++) {
                const double bend = Dot(ofFaces[size_t(around[i])], ofFaces[size_t(around[j])]);
                isBent |= bend < kFlat;
                if (isSharp || bend < cosine) continue;
                for (const int point : {edge.first, edge.second})
                    joined.Join(getCorner(around[i], point), getCorner(around[j], point));
            }
    }
    if (!isBent) return;

    std::vector<int> ofCorners;
    C3DVectorList& normals = *channel->GetNormalVectorList();
    normals.SetSize(int(joined.CountSets(ofCorners)));
    for (C3DTVector<float>& normal : normals.GetPoints()) normal.SetFlags(POINT_GENERATED);
    for (size_t face = 0; face < size_t(mesh.GetSize()); face++) {
        if (!mesh.IsValid(face)) faces.GetFlags()[face] |= FACE_SKIPPED;
        for (int& corner : faces.GetCorners(face)) corner = ofCorners[size_t(corner)];
    }
    channel->ComputeNormals(&geom);
    CTripleIndex distinct; // a flat face has the same one at all corners
    std::vector<int> places;
    for (const C3DTVector<float>& normal : normals.GetPoints())
        places.push_back(distinct.Add({normal.x, normal.y, normal.z}));
    SetValues(normals, distinct.GetTriples(), [](const auto& v) { return C3DTVector<float>(v[0], v[1], v[2]); });
    for (size_t face = 0; face < size_t(mesh.GetSize()); face++)
        for (int& corner : faces.GetCorners(face)) corner = places[size_t(corner)];
    AddGroupNormals(object, channel.Detach());
}
