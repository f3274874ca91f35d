/*
 * Compares vertex colours and finds where they change over the mesh. InitVCFrontierFlag and
 * IsVCFrontier give the shared seam functions a test on two indices into the colour list, and that
 * test, like Compare with a tolerance, comes down to Differ. As Differ leaves alpha out, a
 * difference in alpha alone does not count as a change there, even at tolerance 0.
 */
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
    // Reads four components whatever the point was filled with; each wraps at 256, so 300.7
    // becomes 300 and then 44.
    for (int i = 0; i < 4; i++) (*this)[i] = uint8_t(ToInt(p.v[i]));
    return *this;
}

CVCChannel::CVCChannel(uint32_t id) : CChannel(id, CHANNEL_VC, new CVCPointList, new CVCFaceList) {}

bool CVCChannel::Compare(const CPt* a, const CPt* b, double tolerance) const {
    const auto &first = *static_cast<const CVCPoint*>(a), &second = *static_cast<const CVCPoint*>(b);
    // Truncation turns small fractions into an exact comparison: 0.01 gives 2 levels, but 0.003
    // gives 0.765, thus 0, and then alpha counts too.
    const int levels = ToInt(tolerance * 255);
    return levels == 0 ? first == second : !Differ(first.color, second.color, levels);
}

void CVCChannel::InitVCFrontierFlag(const CGeomInfo* geom, int tolerance, bool clearMesh) {
    const std::span<const CVCPoint> values = GetVCPointList()->GetPoints();
    MarkBreaks(*this, geom, POINT_VC_BOUNDARY, clearMesh, true,
               [&](int a, int b) { return Differ(values[a].color, values[b].color, tolerance); });
}

bool CVCChannel::IsVCFrontier(const CGeomInfo* geom, int tolerance, const C3DEdge& edge, int faceA, int faceB) const {
    const std::span<const CVCPoint> values = GetVCPointList()->GetPoints();
    return IsChannelSeam(*geom->GetSrcFaceList(), *GetFaceList(), edge, faceA, faceB, true,
                         [&](int a, int b) { return Differ(values[a].color, values[b].color, tolerance); });
}
