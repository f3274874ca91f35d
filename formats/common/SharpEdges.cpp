/*
 * Gives a mesh corner normals that show hard edges, from a list of sharp edges and a limiting
 * angle. Every corner starts with a number of its own; corners of neighbouring faces are joined
 * across smooth edges, and each joined set then shares one normal. Along the way the code records
 * the furthest smooth bend and the least sharp one, which decide whether normals are needed at
 * all, whether faces are simply flat, and whether an angle alone would say the same.
 */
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

void ApplySharpEdges(C3DGeomObject& object, const std::vector<C3DEdge>& sharpEdges, float angle) {
    constexpr double kFlat = 0.9998;  // the cosine of a degree
    constexpr size_t kMostFaces = 8;  // of an edge, that are compared with each one: more are no surface
    constexpr double kBehind = -0.05; // a normal that leans so far would leave the face dark

    const C3DFaceList& mesh = *object.GetFaceList();
    CRef<CSpecNormalChannel> channel(new CSpecNormalChannel);
    CNormalFaceList& faces = *channel->GetNormalFaceList();
    static_cast<CFaceList&>(faces) = mesh;
    int cornerCount = 0;
    // Numbers the corners in sequence, so two triangles get 0 to 5 even where they share points.
    // The joined sets count on these numbers.
    for (size_t face = 0; face < size_t(mesh.GetSize()); face++)
        for (int& corner : faces.GetCorners(face)) corner = cornerCount++;
    // Finds the corner by its point in the mesh but returns the number held in `faces`, so it is
    // of use only until those numbers are replaced by indices of normals.
    const auto getCorner = [&](int face, int point) {
        const std::span<const int> points = mesh.GetCorners(size_t(face));
        return faces.GetCorners(size_t(face))[size_t(std::ranges::find(points, point) - points.begin())];
    };

    const CGeomInfo geom(object.GetFaceList(), object.GetPointList());
    const CRef<CFaceNormalChannel> faceNormals = CFaceNormalChannel::GetNormalsOf(&geom);
    const std::span<const C3DTVector<float>> ofFaces = faceNormals->GetNormalVectorList()->GetPoints();
    const double cosine = std::cos(std::min(angle, kWidestSmoothAngle));
    CJoinedSets joined{size_t(cornerCount)};
    double smooth = 1, sharp = -2; // cosines of the furthest bend that is smooth, and of the least that is not
    CEdgeGraph graph;
    graph.Build(mesh);
    std::vector<bool> areSharp(graph.GetCount());
    // Listed edges that the mesh does not have are passed over.
    for (const C3DEdge& edge : sharpEdges)
        if (const int found = graph.Find(C3DEdge::Ordered(edge.first, edge.second)); found >= 0)
            areSharp[size_t(found)] = true;
    // Runs in step with the graph, so it must advance for every edge, including those with a
    // single face.
    auto next = areSharp.begin();
    for (const auto& [edge, around] : graph) {
        const bool isSharp = *next++;
        for (size_t i = 1; i < around.size(); i++)
            for (size_t j = i - std::min(i, kMostFaces); j < i; j++) {
                const double bend = Dot(ofFaces[size_t(around[i])], ofFaces[size_t(around[j])]);
                const bool isParted = isSharp || bend < cosine;
                // Cosines fall as bends grow, hence the minimum for smooth and the maximum for
                // sharp. Bends below a degree are left out of both, even on a listed edge.
                if (bend < kFlat) isParted ? sharp = std::max(sharp, bend) : smooth = std::min(smooth, bend);
                if (isParted) continue;
                // Joins at both ends of the edge. Faces that meet in a point alone stay apart
                // unless a chain of smooth edges around it links them.
                for (const int point : {edge.first, edge.second})
                    joined.Join(getCorner(around[i], point), getCorner(around[j], point));
            }
    }
    // Neither value has moved, so no bend reaches a degree; the object is left as it was and the
    // channel is dropped.
    if (smooth == 1 && sharp == -2) return; // flat

    for (size_t face = 0; face < size_t(mesh.GetSize()); face++)
        if (!mesh.IsValid(face)) faces.GetFlags()[face] |= FACE_SKIPPED;
    C3DVectorList& normals = *channel->GetNormalVectorList();
    const bool isFaceted = smooth == 1; // each face with one normal, or slight bends would be lost in a reduction
    if (!isFaceted) {
        std::vector<int> ofCorners;
        normals.SetSize(int(joined.CountSets(ofCorners)));
        for (C3DTVector<float>& normal : normals.GetPoints()) normal.SetFlags(POINT_GENERATED);
        for (size_t face = 0; face < size_t(mesh.GetSize()); face++)
            for (int& corner : faces.GetCorners(face)) corner = ofCorners[size_t(corner)];
        channel->ComputeNormals(&geom);
    }
    // A cube with a limit of 30 degrees has bends of cosine 0, below 0.866, so it is faceted and
    // its 24 corners end up with 6 normals.
    CTripleIndex distinct; // a flat face has the same one at all corners
    for (size_t face = 0; face < size_t(mesh.GetSize()); face++)
        for (int& corner : faces.GetCorners(face)) {
            const C3DTVector<float>& own = ofFaces[face];
            const C3DTVector<float>& shared = isFaceted ? own : *normals.ElementAt(corner);
            const C3DTVector<float>& normal = Dot(own, shared) < kBehind ? own : shared;
            corner = distinct.Add({normal.x, normal.y, normal.z});
        }
    // Comes after the loop because that still reads the shared normals from this list.
    SetValues(normals, distinct.GetTriples(), [](const auto& v) { return C3DTVector<float>(v[0], v[1], v[2]); });
    // Smooth to 0.9 and sharp from 0.5 can be parted by one angle. A listed edge of cosine 0.98
    // beside a smooth bend of 0.87 cannot, so the normals then say more than an angle.
    if (sharp < smooth) SetSaysOnlyAngle(*channel); // one that lies between these bends
    AddGroupNormals(object, channel.Detach());
}
