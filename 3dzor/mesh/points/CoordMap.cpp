/*
 * Sorts points into a hashed grid of cubic cells, so that a search near a place looks only at the
 * cells around it. The grid keeps cells and point numbers, not coordinates, so searches are handed
 * the points again. The list methods use it to collect near points and to pair points with their
 * mirror images.
 */
#include "3dzor/mesh/points/CoordMap.h"

#include "3dzor/mesh/collections/BucketSort.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/mesh/points/PointSymetryMap.h"

#include <bit>
#include <deque>
#include <numbers>

CIntCoordMap::CIntCoordMap(std::span<const C3DTPoint<float>> points, double distance)
    : m_distance(distance), m_blocks(points.size() / 64 + 1) {
    struct CEntry {
        IntCoord cell;
        int point;
        // Compares by cell, then by point, so the points of a cell lie together in rising order;
        // GetPointsInCell searches on that.
        auto operator<=>(const CEntry&) const = default;
    };
    // There are more buckets than points: 1000 points give 1000 / 64 + 1 = 16 blocks, or 1024
    // buckets.
    auto entries = SortIntoBuckets<CEntry>(points.size(), 64 * m_blocks, [&](size_t i, auto put) {
        const IntCoord cell = GetCell(C3DTPoint<double>(points[i]));
        put(GetBucket(cell), CEntry{cell, int(i)});
    });
    m_cells.resize(points.size());
    m_points.resize(points.size());
    for (size_t i = 0; i < points.size(); i++) {
        m_cells[i] = entries.values[i].cell;
        m_points[i] = entries.values[i].point;
    }
    m_firstOfBucket = std::move(entries.first);
}

IntCoord CIntCoordMap::GetCell(const C3DTPoint<double>& place) const {
    const auto getIndex = [this](double offset) {
        constexpr int kFar = 1 << 30;
        // Cells are twice the distance wide, so a reach of one distance either way touches at most
        // two along an axis.
        const double cells = offset / (2 * m_distance), size = std::abs(cells);
        if (size < kFar) return int(std::floor(cells));
        // Out there the steps between coordinates are wider than cells, so the cells follow those steps.
        const int index = kFar + (std::bit_cast<int>(float(size)) - std::bit_cast<int>(float(kFar)));
        return cells < 0 ? -index : index;
    };
    return {getIndex(place.x), getIndex(place.y), getIndex(place.z)};
}

size_t CIntCoordMap::GetBucket(const IntCoord& cell) const {
    // Blocks of 4 x 4 x 4 cells are scattered; the cells of one stay side by side, since they are asked for together.
    constexpr uint64_t kMix = 0x9E3779B97F4A7C15;
    uint64_t hash = uint32_t(cell.x >> 2) * kMix;
    hash = (hash ^ hash >> 32 ^ uint32_t(cell.y >> 2)) * kMix;
    hash = (hash ^ hash >> 32 ^ uint32_t(cell.z >> 2)) * kMix;
    // The upper half of the hash is scaled to a block below m_blocks. Cell (5, 2, -1) is number 1
    // + 8 + 48 = 57 in its block. Shift and mask agree below zero too, where -4 to -1 form one
    // block.
    return size_t((hash >> 32) * m_blocks >> 32) * 64 + size_t((cell.x & 3) | (cell.y & 3) << 2 | (cell.z & 3) << 4);
}

std::span<const int> CIntCoordMap::GetPointsInCell(const IntCoord& cell) const {
    const size_t bucket = GetBucket(cell);
    const auto begin = m_cells.begin() + m_firstOfBucket[bucket], end = m_cells.begin() + m_firstOfBucket[bucket + 1];
    // Different cells can share a bucket, so the wanted one is picked out; the span is empty when
    // no point lies there.
    const auto [first, last] = std::equal_range(begin, end, cell);
    return {m_points.data() + (first - m_cells.begin()), size_t(last - first)};
}

// Axes no longer than 1e-6 are left out: a box of 10 x 4 x 0 with factor 0.001 gives 0.004. If all
// are flat, the result is 0.001 whatever the factor.
double CIntCoordMap::GetAbsoluteDistance(double factor, const C3DTPoint<float>& min, const C3DTPoint<float>& max) {
    double smallest = 0;
    for (int axis = 0; axis < 3; axis++) {
        const double extent = double(max[axis]) - min[axis];
        if (extent > 1e-6 && (smallest == 0 || extent < smallest)) smallest = extent;
    }
    return smallest > 0 ? smallest * factor : 0.001;
}

double CIntCoordMap::GetMaxDistance(double factor, const C3DTPoint<float>& min, const C3DTPoint<float>& max) {
    return 2 * std::numbers::sqrt3 * GetAbsoluteDistance(factor, min, max);
}

CIntCoordMap* C3DPointList::InitIntCoordMap(double tolerance, bool absolute) const {
    if (GetSize() == 0) return nullptr;
    C3DTPoint<float> min, max;
    GetBoundingBox(min, max);
    double distance = tolerance;
    if (tolerance == 0)
        distance = CIntCoordMap::GetAbsoluteDistance(0.001, min, max);
    else if (!absolute)
        distance = CIntCoordMap::GetAbsoluteDistance(tolerance, min, max);
    return new CIntCoordMap(GetPoints(), distance);
}

std::vector<int> C3DPointList::Get3DProximityPoints(int i, const CIntCoordMap& map) const {
    std::vector<int> near;
    const auto points = GetPoints();
    map.ForAllNear(points[size_t(i)], points, [&](int point, double) {
        if (point != i) near.push_back(point);
    });
    return near;
}

CSimpleCollection<int> C3DPointList::Get3DProximityPoints(const CIntCoordMap& map) const {
    const auto points = GetPoints();
    std::vector<uint32_t> counts(points.size());
    constexpr size_t kGrain = 1 << 10;
    // The first pass counts and the second writes, so each list has its exact place before it is
    // filled and needs no lock. Both passes must accept the same points.
    ParallelForEach(points.size(), kGrain, [&](size_t i) {
        map.ForAllNear(points[i], points, [&](int p, double) { counts[i] += size_t(p) != i; });
    });
    CSimpleCollection<int> near;
    near.SetSizes(counts);
    ParallelForEach(points.size(), kGrain, [&](size_t i) {
        int* next = near[i].data();
        map.ForAllNear(points[i], points, [&](int p, double) {
            if (size_t(p) != i) *next++ = p;
        });
    });
    return near;
}

C3DPointSymetryMap* C3DPointList::InitSymetryMap(_AXIS_INFO axis, double tolerance) const {
    if (GetSize() == 0) return nullptr;
    const std::span<const C3DTPoint<float>> points = GetPoints();
    C3DTPoint<float> min, max;
    GetBoundingBox(min, max);
    const double extent = double(max[axis]) - min[axis], middle = (double(max[axis]) + min[axis]) / 2;
    const double size = Distance(min, max);
    double farthest = 0; // from the origin, by which numbers are rounded: in text files often to six digits
    for (int i = 0; i < 3; i++) farthest = std::max({farthest, std::abs(double(min[i])), std::abs(double(max[i]))});
    const double rounding = std::clamp(5e-6 * farthest, 1e-7 * size, 1e-4 * size);
    const double radius = std::max(tolerance * extent / 20, size > 0 ? rounding : 1e-7);
    // A wide radius spans a share of all points, so a mirror image is looked for close by first.
    std::deque<CIntCoordMap> maps;
    const double spacing = size / std::sqrt(double(points.size()));
    // The finest grid ends up in front: a radius of 0.08 with a spacing of 0.03 gives 0.04, then
    // 0.08. A hit ends the search, since what only a wider grid finds lies farther away.
    for (double reach = radius; maps.empty() || reach > spacing; reach /= 2) maps.emplace_front(points, reach);
    const double onPlane = 1e-5 * extent;

    auto* mirrors = new C3DPointSymetryMap(points.size());
    for (int i = 0; i < GetSize(); i++) {
        if (mirrors->GetMirror(i) >= 0) continue;
        const double side = middle - points[size_t(i)][axis];
        C3DTPoint<float> image = points[size_t(i)];
        image[axis] = float(middle + side);
        int best = -1;
        double bestDistance = 0;
        const auto consider = [&](int j, double distance) {
            if (mirrors->GetMirror(j) >= 0) return;
            // Points close to the middle plane pass from either side, so one may become its own
            // mirror.
            if (side * (middle - points[size_t(j)][axis]) > onPlane * onPlane) return; // on the same side as i
            // Equal distances go to the lower number, whatever order the cells come in.
            if (best >= 0 && (distance > bestDistance || (distance == bestDistance && j > best))) return;
            best = j;
            bestDistance = distance;
        };
        for (auto map = maps.begin(); map != maps.end() && best < 0; ++map) map->ForAllNear(image, points, consider);
        if (best >= 0) mirrors->Insert(i, best);
    }
    return mirrors;
}
