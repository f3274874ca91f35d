/*
 * Measures, rescales and flattens weights that belong either to mesh points or to corners of
 * faces. A missing face list is what tells the two cases apart, and GetWeightPointOnlyList relies
 * on it. Normalize takes its range from GetLimits and rewrites the weights in place.
 */
#include "3dzor/mesh/channels/WeightChannel.h"
#include "3dzor/mesh/faces/GeomInfo.h"

#include <algorithm>
#include <cmath>

IMPLEMENT_SERIAL(CWeightPointMethods, CElementMethods, 1)
IMPLEMENT_SERIAL(CWeightPointList, CObject, 1)
IMPLEMENT_SERIAL(CWeightFaceList, CFaceList, 1)
IMPLEMENT_SERIAL(CWeightChannel, CChannel, 1)

CWeightChannel::CWeightChannel(uint32_t id, bool perPoint)
    : CChannel(id, CHANNEL_WEIGHT, new CWeightPointList, perPoint ? nullptr : new CWeightFaceList) {}

bool CWeightChannel::Compare(const CPt* a, const CPt* b, double tolerance) const {
    return std::abs(static_cast<const CWeightPoint*>(a)->weight - static_cast<const CWeightPoint*>(b)->weight) <=
           tolerance;
}

void CWeightChannel::GetLimits(float& min, float& max) const {
    min = max = 0;
    const std::span<const CWeightPoint> weights = GetWeightPointList()->GetPoints();
    // minmax must not be given an empty range.
    if (weights.empty()) return;
    const auto [least, most] = std::ranges::minmax(weights, {}, &CWeightPoint::weight);
    min = least.weight;
    max = most.weight;
}

void CWeightChannel::Normalize(bool invert) {
    float min, max;
    GetLimits(min, max);
    double range = double(max) - min;
    // Equal weights would divide by zero; with a range of 1 they all become 0, or 1 when inverted.
    if (range < 1e-15) range = 1;
    for (CWeightPoint& point : GetWeightPointList()->GetPoints()) {
        // Weights 2, 3 and 6 become 0, 0.25 and 1, or inverted 1, 0.75 and 0.
        const double share = (double(point.weight) - min) / range;
        point.weight = float(invert ? 1 - share : share);
    }
}

CWeightPointList* CWeightChannel::GetWeightPointOnlyList(const CGeomInfo* geom) {
    if (!GetFaceList()) {
        // The extra reference lets the caller release the result the same way in both cases.
        GetWeightPointList()->AddRef();
        return GetWeightPointList();
    }

    const std::span<const CWeightPoint> weights = GetWeightPointList()->GetPoints();
    auto* means = new CWeightPointList;
    means->SetSize(geom->GetSrcPointList()->GetSize());
    InitGraph(geom);
    for (int point = 0; point < means->GetSize(); point++) {
        const auto connections = GetConnections(point);
        double sum = 0;
        for (const auto& connection : connections) sum += weights[connection.point].weight;
        // Corners with weights 1, 2 and 6 give 3. A point without connections keeps the weight it
        // was created with.
        if (!connections.empty()) means->GetPoints()[point].weight = float(sum / double(connections.size()));
    }
    DeleteGraph();
    return means;
}
