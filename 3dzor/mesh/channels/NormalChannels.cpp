/*
 * Turns mesh geometry into unit normals: one for a face, or smooth ones for the corners that meet
 * at a mesh point. Face normals come first; the smooth ones weigh them, group them by angle point
 * by point, number them within blocks of points in parallel, and are then joined into one list
 * without duplicates. Cleaning just sets CHANNEL_TO_RECOMPUTE, and the next InitNormals clears it
 * and does the work. PrepareSmoothing must run before a lookup by mesh point, and gives both
 * lookups the specified normals.
 */
#include "3dzor/mesh/channels/NormalChannels.h"
#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/channels/NormalContribution.h"
#include "3dzor/mesh/channels/SpecNormalChannel.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/math/Geometry.h"
#include "zortools/foundation/containers/LargeArray.h"
#include "zortools/foundation/threads/Parallel.h"

#include <bit>
#include <cmath>

IMPLEMENT_SERIAL(CNormalFaceList, CFaceList, 1)
IMPLEMENT_SERIAL(CFaceNormalChannel, CChannel, 1)
IMPLEMENT_SERIAL(CPointNormalChannel, CChannel, 1)

namespace {

/// Different vectors, numbered in the order in which they first came.
class CVectorIndices {
public:
    int Add(const C3DTVector<float>& vector) {
        // Keeps the table at most half full, so the search in FindSlot meets an empty slot and
        // ends. The first call makes 64 slots; with 32 vectors stored, the next call doubles them
        // to 128. Growing comes first because it would leave the slot reference below dangling.
        if (m_vectors.size() * 2 >= m_slots.size()) Grow();
        uint32_t& slot = m_slots[FindSlot(vector)];
        if (slot == kEmpty) {
            slot = uint32_t(m_vectors.size());
            m_vectors.push_back(vector);
        }
        return int(slot);
    }
    const CLargeArray<C3DTVector<float>>& GetVectors() const { return m_vectors; }

private:
    static constexpr uint32_t kEmpty = 0xFFFFFFFF;

    size_t FindSlot(const C3DTVector<float>& v) const {
        uint64_t hash = 0;
        for (const float x : {v.x, v.y, v.z}) // adding 0 makes one of both zeros
            hash = (hash ^ std::bit_cast<uint32_t>(x + 0.0f)) * 0x9E3779B97F4A7C15;
        // The mask works as a remainder because the slot count is a power of two: 64, then
        // doubled.
        size_t slot = (hash >> 32) & (m_slots.size() - 1);
        while (m_slots[slot] != kEmpty && !(m_vectors[m_slots[slot]] == v)) slot = (slot + 1) & (m_slots.size() - 1);
        return slot;
    }
    void Grow() {
        m_slots.assign(std::max<size_t>(64, m_slots.size() * 2), kEmpty);
        for (size_t i = 0; i < m_vectors.size(); i++) m_slots[FindSlot(m_vectors[i])] = uint32_t(i);
    }

    CLargeArray<C3DTVector<float>> m_vectors;
    CLargeArray<uint32_t> m_slots;
};

/// Moves the first open face and those within the angle of it into the group and returns their normal. Degenerate faces
/// go with any group.
C3DTVector<float> TakeSmoothGroup(std::vector<int>& open, std::vector<int>& group,
                                  const CFaceNormalContributionInfo& weights, double cosine, int point) {
    // The seed decides the group: faces are compared with it, not with one another. With an angle
    // of 30 degrees and faces at 0, 20 and 40 degrees, seed 0 takes 20 and leaves 40 for a second
    // group, while seed 20 would take all three. The open list must not be empty.
    const auto seed = std::ranges::find_if_not(open, [&](int face) { return weights.IsDegenerate(face); });
    const C3DTVector<float>& reference = weights.GetFaceNormal(seed != open.end() ? *seed : open[0]);
    C3DTVector<double> sum;
    group.clear();
    std::erase_if(open, [&](int face) {
        if (!weights.IsDegenerate(face)) {
            const C3DTVector<float>& normal = weights.GetFaceNormal(face);
            // The seed is known by its address and joins without the test: at angle 0 the cosine
            // is 1, and rounding can put its dot product with itself just below that. Left behind,
            // it would keep the loop in InitNormals from ending.
            if (&normal != &reference && Dot(normal, reference) < cosine) return false;
            sum += weights.GetContributionAt(face, point);
        }
        group.push_back(face);
        return true;
    });
    // Normals that cancel out give no direction; such a sum fails the length test and the seed's
    // normal stands in. So does a group of degenerate faces alone, where nothing was added.
    sum.Normalize();
    return sum.LengthSquared() > 0.5 ? C3DTVector<float>(sum) : reference;
}

/// Every normal face looks like its mesh face.
void TakeShape(CNormalFaceList& faces, const CFaceList& meshFaces) {
    CLargeArray<uint32_t> counts(meshFaces.GetSize(), 0);
    for (size_t i = 0; i < counts.size(); i++)
        if (meshFaces.IsValid(i)) counts[i] = uint32_t(meshFaces.GetCorners(i).size());
    faces.SetCornerCounts(counts);
    for (size_t i = 0; i < counts.size(); i++)
        if (!meshFaces.IsValid(i)) faces.GetFlags()[i] = FACE_SKIPPED;
}

constexpr size_t kBlock = 8192; // mesh points that number their normals apart from the others

/// Brings equal normals of all blocks together.
void JoinBlocks(std::span<const CVectorIndices> blocks, const CFaceList& meshFaces, CPointNormalChannel& channel) {
    // Blocks are joined in order by one thread, so the numbering does not depend on how the
    // threads shared the work.
    CVectorIndices all;
    std::vector<std::vector<int>> newIndex;
    for (const CVectorIndices& block : blocks) {
        std::vector<int>& indices = newIndex.emplace_back();
        for (const C3DTVector<float>& normal : block.GetVectors()) indices.push_back(all.Add(normal));
    }
    ParallelForEach(meshFaces.GetSize(), 20000, [&](size_t face) {
        if (!meshFaces.IsValid(face)) return;
        const std::span<const int> corners = meshFaces.GetCorners(face);
        const std::span<int> normals = channel.GetNormalFaceList()->GetCorners(face);
        // The corner's mesh point tells which block numbered its normal: point 10000 lies in block
        // 1, as 10000 / 8192 is 1. The local number is overwritten in place, so this must run once
        // per face.
        for (size_t i = 0; i < corners.size(); i++) normals[i] = newIndex[corners[i] / kBlock][normals[i]];
    });
    channel.GetNormalVectorList()->SetSize(int(all.GetVectors().size()));
    std::ranges::copy(all.GetVectors(), channel.GetNormalVectorList()->GetPoints().begin());
}

}

CRef<CFaceNormalChannel> CFaceNormalChannel::GetNormalsOf(const CGeomInfo* geom) {
    CDependentChannels* channels = geom->GetSrcChannels();
    // Callers must hold the reference for as long as they use the vectors: without channels in the
    // bundle nothing else owns the new channel. It starts out flagged for recomputing, so
    // InitNormals fills it.
    CRef<CFaceNormalChannel> normals =
        channels ? CRef<CFaceNormalChannel>::Share(channels->GetFaceNormalChannel()) : CRef(new CFaceNormalChannel);
    normals->InitNormals(geom);
    return normals;
}

CFaceNormalChannel::CFaceNormalChannel(uint32_t id)
    : CNormalChannel(id, CHANNEL_FACE_NORMAL, new C3DVectorList, nullptr,
                     CHANNEL_COMPUTED | CHANNEL_TO_RECOMPUTE | CHANNEL_DERIVED) {}

void CFaceNormalChannel::InitNormals(const CGeomInfo* geom) {
    const CFaceList* faces = geom->GetSrcFaceList();
    if (!faces || faces->GetSize() == 0) return;
    // A differing count reveals added or removed faces even without a call to Clean; moved points
    // show through the flags alone.
    if (!IsOneFlagSet(CHANNEL_INVALID | CHANNEL_TO_RECOMPUTE) && GetPointList()->GetSize() == faces->GetSize()) return;
    SetFlag(CHANNEL_TO_RECOMPUTE, false);
    GetNormalVectorList()->SetSize(faces->GetSize());
    const std::span<C3DTVector<float>> normals = GetNormalVectorList()->GetPoints();
    const std::span<const C3DTPoint<float>> points = geom->GetSrc3DPointList()->GetPoints();
    ParallelForEach(normals.size(), 20000, [&](size_t i) {
        if (faces->IsValid(i)) normals[i] = GetPolygonNormal(faces->GetCorners(i), points, true);
    });
}

bool CFaceNormalChannel::Clean(const CGeomInfo*, const CUIntArray*, const CUIntArray*) {
    SetFlag(CHANNEL_TO_RECOMPUTE, true);
    return false;
}

CPointNormalChannel::CPointNormalChannel(uint32_t id)
    : CNormalChannel(id, CHANNEL_POINT_NORMAL, new C3DVectorList, new CNormalFaceList,
                     CHANNEL_COMPUTED | CHANNEL_TO_RECOMPUTE | CHANNEL_DERIVED) {}

void CPointNormalChannel::InitNormals(const CGeomInfo* geom, float angle) {
    CFaceList* meshFaces = geom->GetSrcFaceList();
    C3DPointList* meshPoints = geom->GetSrc3DPointList();
    if (!meshFaces || !meshPoints || meshFaces->GetSize() == 0 || meshPoints->GetSize() == 0) return;
    // The angle is compared exactly, so the slightest change computes everything anew. The initial
    // m_angle does not matter, as a new channel is flagged for recomputing.
    if (angle == m_angle && !IsOneFlagSet(CHANNEL_INVALID | CHANNEL_TO_RECOMPUTE) &&
        GetFaceList()->GetSize() == meshFaces->GetSize())
        return;
    m_angle = angle;
    SetFlag(CHANNEL_TO_RECOMPUTE, false);

    const CFaceList& readFaces = *meshFaces;
    CNormalFaceList& faces = *GetNormalFaceList();
    // The corners must exist before the threads start, as these write into them without resizing
    // anything.
    TakeShape(faces, readFaces);

    meshPoints->SetPointsFlags(POINT_SMOOTH_SPLIT, false);
    meshFaces->InitPointToFaceGraph(geom);
    const CRef<CFaceNormalChannel> faceNormals = CFaceNormalChannel::GetNormalsOf(geom);
    const CFaceNormalContributionInfo weights(geom, faceNormals->GetNormalVectorList()->GetPoints());
    // Unit normals lie within the angle when their dot product reaches this cosine: at 60 degrees
    // it is 0.5, so normals 45 degrees apart (0.71) join and those 70 degrees apart (0.34) do not.
    const double cosine = std::cos(double(angle));

    const size_t points = meshPoints->GetSize();
    std::vector<CVectorIndices> blocks((points - 1) / kBlock + 1);
    // Whole blocks are handed out, so no two threads share a CVectorIndices and no lock is needed.
    // Faces are shared, but a corner belongs to one point and thus to one thread.
    ParallelFor(blocks.size(), 1, [&](size_t begin, size_t end) {
        std::vector<int> open, group;
        for (size_t point = begin * kBlock; point < std::min(points, end * kBlock); point++) {
            const std::span<const int> around = meshFaces->GetFacesConnectedToPoint(int(point));
            open.assign(around.begin(), around.end());
            while (!open.empty()) {
                const C3DTVector<float> normal = TakeSmoothGroup(open, group, weights, cosine, int(point));
                if (!open.empty()) (*meshPoints)[int(point)]->SetFlag(POINT_SMOOTH_SPLIT, true);
                const int index = blocks[point / kBlock].Add(normal);
                for (const int face : group) {
                    const std::span<const int> corners = readFaces.GetCorners(face);
                    // A face may use the point at several corners; all of them get the index,
                    // which counts within the block until JoinBlocks.
                    for (size_t i = 0; i < corners.size(); i++)
                        if (corners[i] == int(point)) faces.GetCorners(face)[i] = index;
                }
            }
        }
    });
    meshFaces->DeletePointToFaceGraph();
    JoinBlocks(blocks, readFaces, *this);
    FreeExtra();
}

void CPointNormalChannel::PrepareSmoothing(const CGeomInfo* geom, CSpecNormalChannel* specified) {
    m_specifiedFaces = specified ? specified->GetNormalFaceList() : nullptr;
    m_specifiedNormals = specified ? specified->GetNormalVectorList() : nullptr;
    m_meshFaces = geom->GetSrcFaceList();
    if (specified) specified->ComputeNormals(geom);
}

C3DTVector<float>* CPointNormalChannel::GetSmoothNormalByCorner(int face, int corner, unsigned* kind) const {
    if (m_specifiedFaces && face < m_specifiedFaces->GetSize() && m_specifiedFaces->IsValid(face)) {
        const std::span<const int> corners = m_specifiedFaces->GetCorners(face);
        // A face with fewer normals than corners uses its first one for the rest: with 3 normals,
        // corner 3 takes that of corner 0.
        C3DTVector<float>* normal =
            corners.empty() ? nullptr : (*m_specifiedNormals)[corners[size_t(corner) < corners.size() ? corner : 0]];
        // An unset normal falls through to the smoothed one below.
        if (normal && !normal->IsFlagSet(POINT_UNSET)) {
            if (kind) *kind = normal->IsFlagSet(POINT_GENERATED) ? GENERATED : SPECIFIED;
            return normal;
        }
    }
    if (kind) *kind = SMOOTHED;
    CFace normals;
    GetFaceList()->GetFace(face, normals);
    return normals.GetSize() > 0 ? (*GetNormalVectorList())[normals[corner]] : nullptr;
}

C3DTVector<float>* CPointNormalChannel::GetSmoothNormalByIndex(int face, int point, unsigned* kind) const {
    CFace meshFace;
    const int corner = m_meshFaces->GetFace(face, meshFace) ? meshFace.IsFacePoint(point) : -1;
    if (corner >= 0) return GetSmoothNormalByCorner(face, corner, kind);
    if (kind) *kind = NONE;
    return nullptr;
}

bool CPointNormalChannel::Clean(const CGeomInfo*, const CUIntArray*, const CUIntArray*) {
    SetFlag(CHANNEL_TO_RECOMPUTE, true);
    return false;
}
