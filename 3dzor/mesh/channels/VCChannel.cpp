#include "3dzor/mesh/channels/VCChannel.h"
#include "3dzor/mesh/channels/ChannelSeam.h"
#include "3dzor/mesh/faces/GeomInfo.h"

#include <cstdlib>

IMPLEMENT_SERIAL(CVCPointMethods, CElementMethods, 1)
IMPLEMENT_SERIAL(CVCPointList, CObject, 1)
IMPLEMENT_SERIAL(CVCFaceList, CFaceList, 1)
IMPLEMENT_SERIAL(CVCChannel, CChannel, 1)

namespace {

bool Differ(const CRGBColor& a, const CRGBColor& b, int tolerance) {
    return std::abs(a.r - b.r) > tolerance || std::abs(a.g - b.g) > tolerance || std::abs(a.b - b.b) > tolerance;
}

}

CVCPoint& CVCPoint::operator=(const C4DPoint& p) {
    for (int i = 0; i < 4; i++) (*this)[i] = uint8_t(ToInt(p.v[i]));
    return *this;
}

CVCChannel::CVCChannel(uint32_t id) : CChannel(id, CHANNEL_VC, new CVCPointList, new CVCFaceList) {}

bool CVCChannel::Compare(const CPt* a, const CPt* b, double tolerance) const {
    const auto &first = *static_cast<const CVCPoint*>(a), &second = *static_cast<const CVCPoint*>(b);
    const int levels = ToInt(tolerance * 255);
    return levels == 0 ? first == second : !Differ(first.color, second.color, levels);
}

void CVCChannel::InitVCFrontierFlag(const CGeomInfo* geom, int tolerance, bool clearMesh) {
    CPointList& meshPoints = *geom->GetSrcPointList();
    const std::span<CVCPoint> values = GetVCPointList()->GetPoints();
    const auto isBroken = [&](int a, int b) { return a != b && Differ(values[a].color, values[b].color, tolerance); };

    MarkBreaksAtPoints(*this, geom, POINT_VC_BOUNDARY, clearMesh, isBroken);

    // Colours that differ along an edge
    const CFaceList &meshFaces = *geom->GetSrcFaceList(), &faces = *GetFaceList();
    for (int i = 0; i < std::min(meshFaces.GetSize(), faces.GetSize()); i++) {
        if (!meshFaces.IsValid(i) || !faces.IsValid(i)) continue;
        const std::span<const int> corners = meshFaces.GetCorners(i), colors = faces.GetCorners(i);
        if (corners.size() != colors.size()) continue;
        for (size_t k = 0; k < colors.size(); k++) {
            const size_t next = k + 1 < colors.size() ? k + 1 : 0;
            if (!isBroken(colors[k], colors[next])) continue;
            for (const size_t corner : {k, next}) {
                meshPoints[corners[corner]]->SetFlag(POINT_VC_BOUNDARY, true);
                values[colors[corner]].SetFlag(POINT_VC_BOUNDARY, true);
            }
        }
    }
}

bool CVCChannel::IsVCFrontier(const CGeomInfo* geom, int tolerance, const C3DEdge& edge, int faceA, int faceB) const {
    const std::span<const CVCPoint> values = GetVCPointList()->GetPoints();
    return IsChannelSeam(*geom->GetSrcFaceList(), *GetFaceList(), edge, faceA, faceB, true,
                         [&](int a, int b) { return Differ(values[a].color, values[b].color, tolerance); });
}
