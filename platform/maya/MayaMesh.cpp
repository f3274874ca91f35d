/*
 * Derives from the compact form of a mesh, whose corners name edges run either way, what its users
 * need: normals, single outlines and transformed points. Computed normals take three steps: the
 * next corner of each corner, the fans that smooth edges join, and one mean for each fan. Stored
 * normals come per fan or per corner, and their count alone tells which. Complete has to succeed
 * first, since the lookups of edges and points are unchecked.
 */
#include "platform/maya/MayaMesh.h"

#include "platform/core/JoinedSets.h"
#include "platform/core/PolygonOutline.h"

#include <cmath>
#include <numeric>
#include <utility>

namespace {

// Looks at the first part alone, so a missing normal must carry the mark there. Half the mark is
// far above any part of a unit normal.
bool IsSet(const MayaFloat3& normal) { return std::abs(normal[0]) < CMayaMesh::kNoNormal / 2; }

/// The corner that follows each one in its loop.
std::vector<uint32_t> GetNextCorners(const CMayaMesh& mesh) {
    std::vector<uint32_t> next(mesh.GetCornerCount()), limits;
    std::iota(next.begin(), next.end(), 1u);
    // For loops that begin at 0 and 4 and end at 7, next holds 1 to 7 so far; next[3] now becomes
    // 0 and next[6] becomes 4. An empty loop is passed over, as it has no last corner to turn
    // back.
    for (size_t face = 0; face < mesh.GetFaceCount(); face++) {
        mesh.GetLoops(face, limits);
        for (size_t i = 1; i < limits.size(); i++)
            if (limits[i] > limits[i - 1]) next[limits[i] - 1] = limits[i - 1];
    }
    return next;
}

/// Numbers the fans in the order in which the corners first meet them; returns their count.
size_t FindFans(const CMayaMesh& mesh, const std::vector<uint32_t>& next, std::vector<int>& fans) {
    CJoinedSets joined(next.size());
    // Two faces may run an edge the same way or opposite ways, so both ends of one use are tried
    // against both ends of the other, and equal points decide.
    const auto join = [&](uint32_t a, uint32_t b) {
        if (mesh.GetPoint(a) == mesh.GetPoint(b)) joined.Join(int(a), int(b));
    };
    std::vector<int> firstUse(mesh.edges.size(), -1);
    for (uint32_t corner = 0; corner < next.size(); corner++) {
        const int edge = mesh.GetEdge(corner);
        if (!mesh.edges[edge].isSmooth) continue;
        if (firstUse[edge] < 0) {
            firstUse[edge] = int(corner);
            continue;
        }
        for (const uint32_t other : {uint32_t(firstUse[edge]), next[firstUse[edge]]})
            join(corner, other), join(next[corner], other);
    }
    return joined.CountSets(fans);
}

/// Each face counts by its angle at the point.
std::vector<MayaFloat3> ComputeFanNormals(const CMayaMesh& mesh, const std::vector<uint32_t>& next,
                                          const std::vector<int>& fans, size_t count) {
    const auto getPlace = [&](uint32_t corner) { return ToVector(mesh.GetPlace(corner)); };
    std::vector<MayaVector> sums(count);
    for (size_t face = 0; face < mesh.GetFaceCount(); face++) {
        const uint32_t first = mesh.faceStarts[face], end = mesh.GetFaceEnd(face);
        uint32_t last = first; // of the outline, as holes have no say
        while (last + 1 < end && next[last] > last) last++;
        const MayaFloat3 normal = Normalized(mesh.GetArea(first, last + 1));
        for (uint32_t before = first; before < end; before++) {
            const uint32_t corner = next[before];
            const MayaFloat3 a = Normalized(getPlace(before) - getPlace(corner));
            const MayaFloat3 b = Normalized(getPlace(next[corner]) - getPlace(corner));
            // The upper bound keeps the angle at 0.0014 or more, so a corner whose two sides point
            // the same way still gives its fan a direction.
            const double angle = std::acos(std::clamp(a[0] * b[0] + a[1] * b[1] + a[2] * b[2], -1.f, 0.999999f));
            sums[fans[corner]] += ToVector(normal) * angle;
        }
    }
    std::vector<MayaFloat3> normals(count);
    std::ranges::transform(sums, normals.begin(), [](const MayaVector& sum) { return Normalized(sum); });
    return normals;
}

}

void CMayaMesh::GetLoops(size_t face, std::vector<uint32_t>& limits) const {
    const uint32_t end = GetFaceEnd(face);
    limits.assign(1, faceStarts[face]);
    // A face without corners ends where it starts; start + 1 then keeps the second search from
    // stopping before the first, which would turn the range round.
    limits.insert(limits.end(), std::ranges::upper_bound(holeStarts, faceStarts[face]),
                  std::ranges::lower_bound(holeStarts, std::max(end, faceStarts[face] + 1)));
    limits.push_back(end);
}

uint64_t CMayaMesh::GetWeight() const {
    uint64_t weight = points.size() + edges.size() / 2 + faceStarts.size() / 2 + cornerEdges.size();
    for (const auto& [index, set] : uvSets) weight += 20 + set.values.size() / 2 + set.ids.size() / 4;
    for (const auto& [index, set] : colorSets) weight += 20 + set.values.size() + set.ids.size() / 2;
    return weight;
}

bool CMayaMesh::Complete(CMayaBudget& budget) {
    const auto complete = [&](auto& sets) {
        for (auto& [index, set] : sets) {
            budget.Spend(cornerEdges.size() / 4);
            set.ids.resize(cornerEdges.size(), -1);
            // As size_t a negative id is huge, so one comparison catches ids below zero and ids
            // past the last value.
            std::ranges::replace_if(
                set.ids, [&, size = set.values.size()](int id) { return size_t(id) >= size; }, -1);
        }
    };
    complete(uvSets);
    complete(colorSets);
    const auto isPoint = [&](int point) { return size_t(point) < points.size(); };
    return std::ranges::all_of(edges, [&](const Edge& edge) { return isPoint(edge.from) && isPoint(edge.to); }) &&
           std::ranges::all_of(cornerEdges, [&](int edge) { return size_t(std::max(edge, ~edge)) < edges.size(); });
}

CMayaNormals CMayaMesh::GetNormals() const {
    const std::vector<uint32_t> next = GetNextCorners(*this);
    std::vector<int> fans;
    const size_t fanCount = FindFans(*this, next, fans);
    std::vector<MayaFloat3> ofFans = ComputeFanNormals(*this, next, fans, fanCount);
    // With one normal for each fan, those that are set replace the computed ones. If there are as
    // many fans as corners, fan i is corner i, and the code below gives the same normals.
    if (normals.size() == fanCount)
        for (size_t fan = 0; fan < fanCount; fan++)
            if (IsSet(normals[fan])) ofFans[fan] = normals[fan];
    if (normals.size() != next.size()) return {{}, std::move(ofFans), std::move(fans)};

    // Corners at one point share what is equal. The search is short, however many of them a hostile file makes.
    constexpr int kLongestSearch = 32;
    CMayaNormals result;
    // Chains of value ids: latest holds the newest at each point, earlier the one before each
    // value at its point. When the search gives up after 32 values, the normal is stored once
    // more, which costs space but keeps the result right.
    std::vector<int> latest(points.size(), -1), earlier;
    for (size_t corner = 0; corner < next.size(); corner++) {
        const MayaFloat3& normal = IsSet(normals[corner]) ? normals[corner] : ofFans[fans[corner]];
        int& head = latest[GetPoint(corner)];
        int id = head;
        for (int steps = 0; id >= 0 && result.values[id] != normal;) id = ++steps < kLongestSearch ? earlier[id] : -1;
        if (id < 0) {
            earlier.push_back(head);
            id = head = int(result.values.size());
            result.values.push_back(normal);
        }
        result.ids.push_back(id);
    }
    return result;
}

CMayaOutlines CMayaMesh::GetOutlines(CMayaBudget& budget) const {
    CMayaOutlines outlines;
    outlines.corners.reserve(GetCornerCount());
    std::vector<uint32_t> limits;
    for (size_t face = 0; face < GetFaceCount(); face++) {
        const size_t before = outlines.corners.size();
        GetLoops(face, limits);
        const uint32_t first = limits.front(), end = limits.back();
        if (limits.size() == 2) {
            for (uint32_t corner = first; corner < end; corner++) outlines.corners.push_back(corner);
        } else {
            std::vector<MayaFloat3> places;
            for (uint32_t corner = first; corner < end; corner++) places.push_back(GetPlace(corner));
            std::vector<uint32_t> holes(limits.begin() + 1, limits.end() - 1);
            // JoinHoles gets the places of this face alone, so a hole at corner 14 of a face from
            // 10 starts at 4. Its answers are shifted back below.
            for (uint32_t& start : holes) start -= first;
            budget.Spend(places.size() * holes.size() / 4);
            for (const uint32_t place : JoinHoles(places, holes)) outlines.corners.push_back(first + place);
            outlines.facesWithHoles.push_back(uint32_t(face));
        }
        outlines.sizes.push_back(uint32_t(outlines.corners.size() - before));
    }
    return outlines;
}

void CMayaMesh::Transform(const CMayaMatrix& matrix) {
    for (MayaFloat3& point : points) point = matrix.Apply(point);
    const CMayaMatrix forNormals = matrix.ForNormals();
    // A transformed mark could no longer be told from a normal, so missing ones are left as they
    // are.
    for (MayaFloat3& normal : normals)
        if (IsSet(normal)) normal = Normalized(forNormals.Apply(normal));
}

void CMayaMesh::SpreadNormals() {
    if (normals.empty() || normals.size() == GetCornerCount()) return;
    std::vector<int> fans;
    const size_t fanCount = FindFans(*this, GetNextCorners(*this), fans);
    // Emptied before the check, so a count that fits neither corners nor fans leaves no normals at
    // all.
    const std::vector<MayaFloat3> ofFans = std::exchange(normals, {});
    if (ofFans.size() != fanCount) return;
    for (const int fan : fans) normals.push_back(ofFans[fan]);
}

MayaVector CMayaMesh::GetArea(uint32_t firstCorner, uint32_t endCorner) const {
    // Adds up triangles between the first corner and each later side. A unit square gives 0, 1 and
    // 1, so the length is 2; fewer than three corners give zero.
    MayaVector area, a;
    for (uint32_t corner = firstCorner + 1; corner < endCorner; corner++) {
        const MayaVector b = ToVector(GetPlace(corner)) - ToVector(GetPlace(firstCorner));
        area += Cross(a, b);
        a = b;
    }
    return area;
}
