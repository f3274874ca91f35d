/*
 * Finds where texture coordinates break across the mesh. InitShareUVFlag goes through the mesh
 * points and leaves marks on both them and the coordinates, while IsUVFrontier answers for a
 * single edge and marks nothing. The first works on the channel's corner graph, which it builds
 * and deletes itself; the second hands the mesh's face list and the channel's own to
 * IsChannelSeam.
 */
#include "3dzor/mesh/channels/UVWChannel.h"
#include "3dzor/mesh/channels/ChannelSeam.h"
#include "3dzor/mesh/faces/GeomInfo.h"

#include <array>

IMPLEMENT_SERIAL(CUVWPointMethods, CElementMethods, 1)
IMPLEMENT_SERIAL(CUVWPointList, CObject, 1)
IMPLEMENT_SERIAL(CUVWFaceList, CFaceList, 1)
IMPLEMENT_SERIAL(CUVWChannel, CChannel, 1)

namespace {

double Distance(const CUVWPoint& a, const CUVWPoint& b) { return C3DTVector<float>(a - b).Length(); }

}

CUVWChannel::CUVWChannel(uint32_t id) : CChannel(id, CHANNEL_UVW, new CUVWPointList, new CUVWFaceList) {}

bool CUVWChannel::Compare(const CPt* a, const CPt* b, double tolerance) const {
    const auto &first = *static_cast<const CUVWPoint*>(a), &second = *static_cast<const CUVWPoint*>(b);
    return tolerance == 0 ? first == second : Distance(first, second) <= tolerance;
}

void CUVWChannel::InitShareUVFlag(const CGeomInfo* geom, float tolerance, bool clearMesh) {
    CPointList& meshPoints = *geom->GetSrcPointList();
    const std::span<CUVWPoint> values = GetUVWPointList()->GetPoints();
    GetUVWPointList()->SetPointsFlags(POINT_UV_SEAM, false);
    if (clearMesh) meshPoints.SetPointsFlags(POINT_UV_SEAM | POINT_UV_SEAM_MULTIPLE, false);

    const auto isEqual = [&](const CUVWPoint& a, const CUVWPoint& b) {
        // The other comparison is strict, so at tolerance 0 even identical coordinates, 0 apart,
        // would count as different; that case compares exactly instead.
        return tolerance == 0 ? a == b : Distance(a, b) < tolerance;
    };
    InitGraph(geom);
    for (int point = 0; point < meshPoints.GetSize(); point++) {
        int corners;
        const auto connections = GetConnections(point, corners);
        if (connections.empty()) continue;

        // Three different coordinates tell as much as more of them.
        std::array<const CUVWPoint*, 3> groups = {};
        size_t count = 0;
        for (const auto& connection : connections) {
            const CUVWPoint& value = values[connection.point];
            size_t group = 0;
            while (group < count && !isEqual(*groups[group], value)) group++;
            // The first coordinate of a group stands for it, and later ones are measured against
            // that one alone.
            if (group == count) groups[count++] = &value;
            if (count == groups.size()) break;
        }
        // Bare corners count as one more group: one coordinate and a bare corner make 2, a plain
        // seam, while two coordinates and a bare corner make 3, which also sets
        // POINT_UV_SEAM_MULTIPLE. Points with nothing but bare corners were skipped above.
        if (int(connections.size()) != corners) count++; // corners without coordinates
        if (count < 2) continue;

        meshPoints[point]->SetFlags(count > 2 ? POINT_UV_SEAM | POINT_UV_SEAM_MULTIPLE : POINT_UV_SEAM, true);
        for (const auto& connection : connections) values[connection.point].SetFlag(POINT_UV_SEAM, true);
    }
    DeleteGraph();
}

bool CUVWChannel::IsUVFrontier(const CGeomInfo* geom, float tolerance, const C3DEdge& edge, int faceA,
                               int faceB) const {
    const std::span<const CUVWPoint> values = GetUVWPointList()->GetPoints();
    return IsChannelSeam(*geom->GetSrcFaceList(), *GetFaceList(), edge, faceA, faceB, false,
                         [&](int a, int b) { return tolerance != 0 && Distance(values[a], values[b]) > tolerance; });
}
