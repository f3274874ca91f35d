#include "3dzor/mesh/Texts.h"
#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/math/Geometry.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "zortools/foundation/containers/LargeArray.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/threads/Parallel.h"
#include "zortools/foundation/threads/Progress.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <limits>
#include <numbers>

namespace {

constexpr size_t kGrain = 10000;

/// An edge as seen from one of its faces; it starts at that corner.
struct CSide {
    int face = -1;
    int corner = 0;
    bool operator==(const CSide&) const = default;
};

/// Faces that may become one: connected by edges, alike, in one plane.
struct CPatch {
    int seed;                    // the face whose plane it is
    size_t firstFace, faceCount; // in CPatches::m_faces
    size_t firstSide = 0, sideCount = 0;
    bool isMerged = false;
};

/// A place and what a channel has there.
struct CSample {
    C3DTPoint<double> place;
    C4DPoint value;
};

class CPatches {
public:
    CPatches(const CGeomInfo* geom, const C3DFaceList& faces, double angle);

    void FindNeighbours(const CGeomInfo* geom, const CEdgeGraph& edges);
    bool Grow(ProcessProgressInfo& progress);
    void TraceOutlines(const CGeomInfo* geom);
    int Write(const CGeomInfo* geom) const;

private:
    struct CListPair {
        const CFaceList* from;
        CFaceList* to;
    };

    int GetPoint(const CSide& side) const { return m_list.GetCorners(side.face)[side.corner]; }
    CSide GetNext(const CSide& side) const {
        return {side.face, side.corner + 1 < int(m_list.GetCorners(side.face).size()) ? side.corner + 1 : 0};
    }
    /// The face and corner on the edge's other side, if the patch goes on there.
    CSide GetAcross(const CSide& side) const {
        const CSide across = m_across[m_firstSide[side.face] + side.corner];
        return across.face >= 0 && m_patchOf[across.face] == m_patchOf[side.face] ? across : CSide();
    }
    template <class Body> void ForEachBorderSide(const CPatch& patch, Body body) const;

    void GrowFrom(int seed);
    bool IsThin(int face) const;
    bool LiesInPlaneOf(int face, int other) const;
    bool IsCoplanar(int face, int other) const {
        return Dot(m_normals[face], m_normals[other]) >= m_cosine || LiesInPlaneOf(face, other);
    }
    bool IsSeam(const CGeomInfo* geom, const C3DEdge& edge, int a, int b) const;
    bool IsEven(const CGeomInfo* geom, std::span<const int> faces) const;
    bool TraceOutline(const CPatch& patch);
    bool IsFlat(const CPatch& patch) const;
    size_t MarkTurns(const CPatch& patch);
    void Keep(int point) { std::atomic_ref(m_isKept[point]).store(1, std::memory_order_relaxed); }

    const C3DFaceList& m_list;
    std::span<const C3DTPoint<float>> m_points;
    CRef<CFaceNormalChannel> m_normalChannel;
    std::span<const C3DTVector<float>> m_normals;
    double m_cosine;    // of the largest angle between two neighbours
    bool m_isBounded;   // whether that angle also holds for the patch as a whole
    double m_slope;     // of points seen from the patch's first one
    double m_noise = 0; // how far rounding may have moved a point

    CLargeArray<uint32_t> m_firstSide; // of each face
    CLargeArray<CSide> m_across;       // of each side
    CLargeArray<int> m_patchOf;        // each face's patch, -1 for faces that vanish
    CLargeArray<int> m_faces;
    CLargeArray<CPatch> m_patches;
    CLargeArray<CSide> m_outlines;
    CLargeArray<char> m_isKept; // points that some face will need
};

CPatches::CPatches(const CGeomInfo* geom, const C3DFaceList& faces, double angle)
    : m_list(faces), m_points(geom->GetSrc3DPointList()->GetPoints()),
      m_normalChannel(CFaceNormalChannel::GetNormalsOf(geom)),
      m_normals(m_normalChannel->GetNormalVectorList()->GetPoints()), m_cosine(std::cos(angle) - 1e-6),
      m_isBounded(angle < std::numbers::pi / 2), m_slope(std::sqrt(1 - m_cosine * m_cosine)),
      m_isKept(m_points.size(), 0) {
    for (const C3DTPoint<float>& p : m_points)
        m_noise = std::max({m_noise, std::abs(double(p.x)), std::abs(double(p.y)), std::abs(double(p.z))});
    m_noise *= 2.5e-7;
}

/// How far a value may lie from where the others lead, besides a small share of their range; below 0 for channels of
/// other kinds.
double GetTolerance(_Channel3DType type) {
    switch (type) {
    case CHANNEL_UVW: return 5e-4;         // half a pixel of a large picture, and the rounding of most files
    case CHANNEL_SPEC_NORMAL: return 0.17; // ten degrees
    default: return -1;
    }
}

/// Whether one straight mapping leads from the places to the values, so that those of a polygon's corners tell what
/// lies between. Three samples far apart say which mapping.
bool IsStraight(std::span<const CSample> samples, double tolerance, double share) {
    const CSample& origin = samples[0];
    const auto findLongest = [&](auto getVector) {
        std::pair<double, const CSample*> longest(0, &origin);
        for (const CSample& sample : samples) {
            const C3DTVector<double> vector = getVector(sample);
            if (const double length = Dot(vector, vector); length > longest.first) longest = {length, &sample};
        }
        return longest;
    };
    const auto from = [&](const CSample& sample) { return sample.place - origin.place; };
    const auto [length, far] = findLongest(from);
    if (length == 0) return true;
    const C3DTVector<double> along = from(*far);
    const auto getAside = [&, length = length](const CSample& sample) {
        const C3DTVector<double> way = from(sample);
        return way - along * (Dot(way, along) / length);
    };
    const auto [width, wide] = findLongest(getAside);
    const C3DTVector<double> aside = getAside(*wide);
    const double offset = Dot(from(*wide), along) / length;
    const C4DPoint a = far->value - origin.value, b = wide->value - origin.value;
    double spread = 0;
    for (int i = 0; i < a.count; i++) spread += a.v[i] * a.v[i] + b.v[i] * b.v[i];
    const double most = tolerance + share * std::sqrt(spread);
    for (const CSample& sample : samples) {
        const C3DTVector<double> way = from(sample);
        const double y = width > 0 ? Dot(way, aside) / width : 0, x = Dot(way, along) / length - y * offset;
        double miss = 0;
        for (int i = 0; i < a.count; i++) {
            const double difference = sample.value.v[i] - origin.value.v[i] - x * a.v[i] - y * b.v[i];
            miss += difference * difference;
        }
        if (!(miss <= most * most)) return false;
    }
    return true;
}

/// So thin that rounding of its corners tilts its normal.
bool CPatches::IsThin(int face) const {
    const std::span<const int> corners = m_list.GetCorners(face);
    double longest = 0;
    for (const int corner : corners) longest = std::max(longest, Distance(m_points[corner], m_points[corners[0]]));
    return GetPolygonAreaVector(corners, m_points).Length() < 1000 * m_noise * longest;
}

/// Within rounding, whatever its normal says. A face that is folded back onto the other lies there too, but faces away.
bool CPatches::LiesInPlaneOf(int face, int other) const {
    const C3DTPoint<float>& origin = m_points[m_list.GetCorners(other)[0]];
    const C3DTVector<float>& normal = m_normals[other];
    const bool isInPlane = std::ranges::all_of(m_list.GetCorners(face), [&](int corner) {
        return std::abs(Dot(m_points[corner] - origin, normal)) <= m_noise;
    });
    return isInPlane && (Dot(m_normals[face], normal) > 0 || IsThin(face));
}

bool CPatches::IsSeam(const CGeomInfo* geom, const C3DEdge& edge, int a, int b) const {
    for (const CChannel* channel : WalkChannels(geom->GetSrcChannels())) {
        if (!channel->GetFaceList() || channel->GetFaceList()->GetSize() != m_list.GetSize()) continue;
        switch (channel->GetType()) {
        case CHANNEL_UVW:
            // The least tolerance: any difference counts.
            if (static_cast<const CUVWChannel*>(channel)->IsUVFrontier(geom, std::numeric_limits<float>::min(), edge, a,
                                                                       b))
                return true;
            break;
        case CHANNEL_VC:
            if (static_cast<const CVCChannel*>(channel)->IsVCFrontier(geom, 0, edge, a, b)) return true;
            break;
        case CHANNEL_SPEC_NORMAL:
            if (static_cast<const CSpecNormalChannel*>(channel)->IsNormalFrontier(geom, std::numbers::pi / 18, edge, a,
                                                                                  b))
                return true;
            break;
        default: break;
        }
    }
    return false;
}

/// Whether no value would be lost if the faces were one.
bool CPatches::IsEven(const CGeomInfo* geom, std::span<const int> faces) const {
    constexpr double kUnseen = 2e-3;
    std::vector<CSample> samples;
    for (const CChannel* channel : WalkChannels(geom->GetSrcChannels())) {
        const CFaceList* list = channel->GetFaceList();
        const double tolerance = GetTolerance(channel->GetType());
        if (tolerance < 0 || !list || list->GetSize() != m_list.GetSize()) continue;
        samples.clear();
        samples.reserve(4 * faces.size());
        for (const int face : faces) {
            const std::span<const int> corners = m_list.GetCorners(face), values = list->GetCorners(face);
            for (size_t k = 0; list->IsValid(face) && values.size() == corners.size() && k < corners.size(); k++)
                channel->GetPointList()->To4DPoint(
                    values[k], samples.emplace_back(C3DTPoint<double>(m_points[corners[k]]), C4DPoint()).value);
        }
        if (!samples.empty() && !IsStraight(samples, tolerance, kUnseen + 1 - m_cosine)) return false;
    }
    return true;
}

void CPatches::FindNeighbours(const CGeomInfo* geom, const CEdgeGraph& edges) {
    m_firstSide.resize(m_list.GetSize() + 1, 0);
    for (int i = 0; i < m_list.GetSize(); i++)
        m_firstSide[i + 1] = m_firstSide[i] + uint32_t(m_list.GetCorners(i).size());
    m_across.resize(m_firstSide.back());

    ParallelForEach(m_list.GetSize(), kGrain, [&](int face) {
        if (!m_list.IsValid(face)) return;
        for (int corner = 0; corner < int(m_list.GetCorners(face).size()); corner++) {
            const CSide side = {face, corner};
            const int from = GetPoint(side), to = GetPoint(GetNext(side));
            const C3DEdge edge = C3DEdge::Ordered(from, to);
            const std::span<const int> around = edges.GetFaces(edge);
            if (around.size() != 2 || around[0] == around[1]) continue; // a border, or no plain surface
            const int other = around[around[0] == face];
            if (other < face) continue; // it has asked for both
            if (m_list.GetMaterials()[face] != m_list.GetMaterials()[other]) continue;
            if ((m_list.GetFlags()[face] | m_list.GetFlags()[other]) & FACE_LEFT_OUT) continue;
            if (!IsCoplanar(face, other) && !LiesInPlaneOf(other, face)) continue;
            if (IsSeam(geom, edge, face, other) || !IsEven(geom, std::array{face, other})) continue;
            for (CSide across = {other, 0}; across.corner < int(m_list.GetCorners(other).size()); across.corner++)
                if (GetPoint(across) == to && GetPoint(GetNext(across)) == from) {
                    m_across[m_firstSide[face] + corner] = across;
                    m_across[m_firstSide[other] + across.corner] = side;
                }
        }
    });
}

/// False when the user cancels.
bool CPatches::Grow(ProcessProgressInfo& progress) {
    const int count = m_list.GetSize();
    m_patchOf.assign(count, -1);
    m_faces.reserve(count);
    // Thin faces have no plane to go by, so they only get what the others have left.
    for (const bool isLast : {false, true}) {
        for (int seed = 0; seed < count; seed++) {
            const int percent = isLast ? 100 : int(int64_t(seed) * 100 / count);
            if (percent != progress.position) {
                progress.position = percent;
                if (progressCallCallback(progressPosition | progressAskCancel, progress)) return false;
            }
            if (m_patchOf[seed] >= 0 || m_list.GetFlags()[seed] & FACE_INVALID) continue;
            if (isLast || !m_list.IsValid(seed) || !IsThin(seed)) GrowFrom(seed);
        }
    }
    return true;
}

void CPatches::GrowFrom(int seed) {
    const int patch = int(m_patches.size());
    const size_t first = m_faces.size();
    m_patchOf[seed] = patch;
    m_faces.push_back(seed);
    for (size_t i = first; i < m_faces.size(); i++) {
        const int face = m_faces[i];
        for (uint32_t side = m_firstSide[face]; side < m_firstSide[face + 1]; side++) {
            const int next = m_across[side].face;
            if (next < 0 || m_patchOf[next] >= 0 || (m_isBounded && !IsCoplanar(next, seed))) continue;
            m_patchOf[next] = patch;
            m_faces.push_back(next);
        }
    }
    // In the order of the list, the first face stands for all.
    if (m_faces.size() > first + 1)
        std::iter_swap(m_faces.begin() + first, std::min_element(m_faces.begin() + first, m_faces.end()));
    m_patches.push_back({seed, first, m_faces.size() - first});
}

template <class Body> void CPatches::ForEachBorderSide(const CPatch& patch, Body body) const {
    for (size_t i = patch.firstFace; i < patch.firstFace + patch.faceCount; i++) {
        const int corners = int(m_list.GetCorners(m_faces[i]).size());
        for (CSide side = {m_faces[i], 0}; side.corner < corners; side.corner++)
            if (GetAcross(side).face < 0) body(side);
    }
}

/// Finds which patches become one polygon, and the points that faces keep.
void CPatches::TraceOutlines(const CGeomInfo* geom) {
    ParallelForEach(m_patches.size(), kGrain, [&](size_t i) {
        if (m_patches[i].faceCount > 1) ForEachBorderSide(m_patches[i], [&](CSide) { m_patches[i].sideCount++; });
    });
    size_t sides = 0;
    for (CPatch& patch : m_patches) patch.firstSide = std::exchange(sides, sides + patch.sideCount);
    m_outlines.resize(sides);

    ParallelForEach(m_patches.size(), kGrain, [&](size_t i) {
        CPatch& patch = m_patches[i];
        patch.isMerged = patch.sideCount >= 3 && TraceOutline(patch) && IsFlat(patch) &&
                         IsEven(geom, std::span(&m_faces[patch.firstFace], patch.faceCount)) && MarkTurns(patch) >= 3;
        if (patch.isMerged) return;
        for (size_t face = patch.firstFace; face < patch.firstFace + patch.faceCount; face++)
            if (m_list.IsValid(m_faces[face]))
                for (const int point : m_list.GetCorners(m_faces[face])) Keep(point);
    });
}

/// False when the patch has holes or touches itself at a point.
bool CPatches::TraceOutline(const CPatch& patch) {
    const std::span<CSide> outline(&m_outlines[patch.firstSide], patch.sideCount);
    CSide first;
    ForEachBorderSide(patch, [&](const CSide& side) {
        if (first.face < 0) first = side;
    });

    // At its end, an edge of the border leads through the faces around that point to the next one.
    size_t count = 0;
    CSide side = first;
    do {
        if (count == outline.size()) return false;
        outline[count++] = side;
        side = GetNext(side);
        for (CSide across; (across = GetAcross(side)).face >= 0;) side = GetNext(across);
    } while (side != first);
    if (count < outline.size()) return false;

    std::vector<int> points(count);
    std::ranges::transform(outline, points.begin(), [&](const CSide& s) { return GetPoint(s); });
    std::ranges::sort(points);
    return std::ranges::adjacent_find(points) == points.end();
}

/// Neighbours that bend a little each can add up to a bowl or a spiral: the patch as a whole must be flat.
bool CPatches::IsFlat(const CPatch& patch) const {
    const C3DTVector<float>& normal = m_normals[patch.seed];
    if (!m_isBounded)
        return std::ranges::all_of(std::span(&m_faces[patch.firstFace], patch.faceCount),
                                   [&](int face) { return Dot(m_normals[face], normal) > 0; });
    const C3DTPoint<float>& origin = m_points[GetPoint({patch.seed, 0})];
    return std::ranges::all_of(std::span(&m_outlines[patch.firstSide], patch.sideCount), [&](const CSide& side) {
        const C3DTVector<float> offset = m_points[GetPoint(side)] - origin;
        return std::abs(Dot(offset, normal)) <= m_slope * offset.Length() + m_noise;
    });
}

/// Keeps the points where the outline turns and returns their number.
size_t CPatches::MarkTurns(const CPatch& patch) {
    const auto pointAt = [&](size_t i) { return GetPoint(m_outlines[patch.firstSide + i % patch.sideCount]); };
    const auto isStraight = [&](int from, int point, int to) {
        C3DTVector<double> before = C3DTVector<double>(m_points[point]) - C3DTVector<double>(m_points[from]);
        C3DTVector<double> after = C3DTVector<double>(m_points[to]) - C3DTVector<double>(m_points[point]);
        before.Normalize();
        after.Normalize();
        return float(Dot(before, after)) == 1;
    };
    size_t start = 0;
    while (start < patch.sideCount &&
           isStraight(pointAt(start + patch.sideCount - 1), pointAt(start), pointAt(start + 1)))
        start++;

    // Compared with the last turn, so that a gentle curve keeps enough of its points.
    size_t turns = 0;
    for (size_t i = 0, last = 0; i < patch.sideCount; i++) {
        if (i > 0 && isStraight(pointAt(start + last), pointAt(start + i), pointAt(start + i + 1))) continue;
        Keep(pointAt(start + i));
        last = i;
        turns++;
    }
    return turns;
}

/// Fills the destination lists, patches in the order of their first faces; returns the number of faces.
int CPatches::Write(const CGeomInfo* geom) const {
    std::vector<CListPair> lists = {{&m_list, geom->GetDst3DFaceList()}};
    for (CChannel* to : WalkChannels(geom->GetDstChannels())) {
        const CDependentChannels* sources = geom->GetSrcChannels();
        const CChannel* from = sources ? sources->GetChannelByID(to->GetChannelID(), to->GetType()) : nullptr;
        if (!from) continue;
        if (from->GetPointList() && to->GetPointList()) *to->GetPointList() = *from->GetPointList();
        if (from->GetFaceList() && to->GetFaceList()) lists.push_back({from->GetFaceList(), to->GetFaceList()});
    }

    // Each new face: an old one, which stands for its whole patch when that is merged
    CLargeArray<int> newFaces;
    for (int face = 0; face < m_list.GetSize(); face++) {
        if (m_patchOf[face] < 0) continue;
        const CPatch& patch = m_patches[m_patchOf[face]];
        if (!patch.isMerged || m_faces[patch.firstFace] == face) newFaces.push_back(face);
    }

    CLargeArray<uint32_t> counts(newFaces.size());
    for (const auto& [from, to] : lists) {
        const auto forEachCorner = [&, from = from](int face, auto body) {
            const CPatch& patch = m_patches[m_patchOf[face]];
            if (!patch.isMerged) {
                if (face < from->GetSize()) std::ranges::for_each(from->GetCorners(face), body);
                return true;
            }
            for (size_t i = patch.firstSide; i < patch.firstSide + patch.sideCount; i++) {
                const CSide& side = m_outlines[i];
                if (side.face >= from->GetSize() || !from->IsValid(side.face) ||
                    from->GetCorners(side.face).size() != m_list.GetCorners(side.face).size())
                    return false;
                if (m_isKept[GetPoint(side)]) body(from->GetCorners(side.face)[side.corner]);
            }
            return true;
        };
        ParallelForEach(newFaces.size(), kGrain, [&](size_t i) {
            counts[i] = 0;
            if (!forEachCorner(newFaces[i], [&](int) { counts[i]++; })) counts[i] = 0;
        });
        to->SetCornerCounts(counts);
        ParallelForEach(newFaces.size(), kGrain, [&, from = from, to = to](size_t i) {
            to->CopyFace(unsigned(i), unsigned(newFaces[i]), *from, true);
            const std::span<int> corners = to->GetCorners(i);
            size_t next = 0;
            const bool hasAll = forEachCorner(newFaces[i], [&](int corner) {
                if (next < corners.size()) corners[next++] = corner;
            });
            if (!hasAll) to->SetFaceFlag(unsigned(i), FACE_SKIPPED, true);
        });
    }
    return int(newFaces.size());
}

}

int C3DFaceList::MergeCoplanarFaces(const CGeomInfo* geom, double angle) {
    struct CProgressScope {
        ProcessProgressInfo info;
        ~CProgressScope() { progressCallCallback(progressEnd, info); }
    } progress{
        {LoadStringW(TEXT_MERGING, L"Merging..."), LoadStringW(TEXT_MERGING_COPLANAR, L"Merging coplanar  faces")}};
    progressCallCallback(progressTitle | progressPosition | progressRange | progressText, progress.info);

    C3DFaceList& merged = *geom->GetDst3DFaceList();
    CPatches patches(geom, *this, angle);
    InitEdgeToFaceGraph(geom);
    geom->GetSrcPointList()->SetBorderPointsStatus(GetEdgeGraph(), false);
    patches.FindNeighbours(geom, GetEdgeGraph());
    DeleteEdgeToFaceGraph();
    if (!patches.Grow(progress.info)) {
        merged.RemoveAll();
        return -1;
    }
    patches.TraceOutlines(geom);
    const int count = patches.Write(geom);

    // With as many faces as before, callers keep the old ones: their points must stay.
    if (count == GetSize()) return count;
    CGeomInfo result(&merged, geom->GetSrcPointList());
    result.SetChannels(geom->GetDstChannels(), nullptr, 0);
    merged.Clean(&result);
    return merged.GetSize();
}
