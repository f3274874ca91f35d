/*
 * Turns the smoothing groups of faces into normals at their corners, and normals back into groups
 * that are bits. On the way in, a mesh whose faces all share a group may get just an angle;
 * otherwise the faces around a point are cut into runs of one group, whose faces share a mean
 * normal unless the surface bends too far. The channel made so is marked, so that writers can tell
 * it from normals that say more. On the way out, normals are numbered by place, faces joined into
 * regions across edges with equal numbers, and regions that clash at a place given different bits.
 */
#include "formats/common/SmoothingGroups.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/math/Geometry.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/mesh/points/EqualPoints.h"
#include "3dzor/scene/editing/SmoothNormals.h"
#include "3dzor/scene/objects/GeomObject.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "formats/common/WriterTools.h"
#include "platform/core/JoinedSets.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>
#include <vector>

namespace {

constexpr uint32_t kOnlyGroups = "GRPS"_4cc; // of a channel of normals

// Serves one mesh and one call of `Make`. It keeps a reference to the faces and a view of the
// groups, so both must outlive it. The members from `m_geom` to `m_weights` are built from one
// another and rely on the order of their declaration.
class CGroupNormals {
public:
    /// The points of the faces are places.
    CGroupNormals(C3DFaceList& faces, C3DPointList& points, std::span<const uint32_t> groups, GroupKind kind)
        : m_faces(faces), m_groups(groups), m_kind(kind), m_geom(&faces, &points),
          m_faceNormals(CFaceNormalChannel::GetNormalsOf(&m_geom)),
          m_weights(&m_geom, m_faceNormals->GetNormalVectorList()->GetPoints()), m_ownNormals(groups.size(), -1) {}

    // The copied corners hold numbers of points at first; `SetNormal` replaces them by numbers of
    // normals, point after point. The caller takes over the returned channel.
    CSpecNormalChannel* Make() {
        CRef<CSpecNormalChannel> channel(new CSpecNormalChannel);
        m_corners = channel->GetNormalFaceList();
        static_cast<CFaceList&>(*m_corners) = m_faces;
        for (size_t face = 0; face < m_groups.size(); face++)
            if (!m_faces.IsValid(face)) m_corners->GetFlags()[face] |= FACE_SKIPPED;
        m_faces.InitPointToFaceGraph(&m_geom);
        std::vector<int> around;
        for (int point = 0; point < m_geom.GetSrcPointList()->GetSize(); point++) {
            const std::span<const int> faces = m_faces.GetFacesConnectedToPoint(point);
            around.assign(faces.begin(), faces.end());
            // Equal groups come to lie side by side, so that the loop can cut runs: faces 4, 5 and
            // 6 with groups 2, 0 and 2 become a run of face 5 and one of faces 4 and 6. The face
            // number breaks ties, which fixes the order of the sums.
            std::ranges::sort(around, {}, [this](int face) { return std::pair(GetGroup(face), face); });
            for (auto first = around.begin(), last = first; first != around.end(); first = last) {
                last = std::ranges::find_if(first, around.end(),
                                            [&](int face) { return GetGroup(face) != GetGroup(*first); });
                AddNormals(point, {first, last}, around);
            }
        }
        m_faces.DeletePointToFaceGraph();
        channel->GetNormalVectorList()->SetSize(int(m_normals.size()));
        std::ranges::copy(m_normals, channel->GetNormalVectorList()->GetPoints().begin());
        return channel.Detach();
    }

private:
    uint32_t GetGroup(int face) const { return m_groups[size_t(face)]; }

    /// For the faces of one group at a point.
    void AddNormals(int point, std::span<const int> faces, std::span<const int> around) {
        const uint32_t group = GetGroup(faces[0]);
        std::vector<int> joined(faces.begin(), faces.end());
        // With bits, faces of other runs count where they share a bit: for a run of group 6, those
        // of 2 and 4 enter the mean and those of 1 don't. Normals are still set for this run
        // alone, as the others have their own turn.
        if (m_kind == GroupKind::Bits) {
            joined.assign(around.begin(), around.end());
            std::erase_if(joined, [&](int face) { return (GetGroup(face) & group) == 0; });
        }
        // Group 0 needs its own test: with bits nothing shares a bit with it, so the list is empty
        // here, not of size 1, and a mean of nothing has no direction.
        if (group == 0 || joined.size() == 1) {
            for (const int face : faces) SetNormal(face, point, GetOwnNormal(face));
            return;
        }
        const C3DTVector<float> mean = GetMean(joined, [](int) { return true; });
        // Two normals within half the widest angle of the mean are no further apart than the whole
        // of it. So one test for each face stands for a test of all pairs, and the run can share
        // one normal.
        const double cosine = std::cos(kWidestSmoothAngle / 2);
        if (std::ranges::all_of(joined, [&](int face) { return IsWithin(face, mean, cosine); })) {
            const int normal = Add(mean);
            for (const int face : faces) SetNormal(face, point, normal);
            return;
        }
        constexpr size_t kMany = 1000;    // there a face is too narrow for its edges to be seen
        // This is the cosine of about 93 degrees, so rounding at a lean of exactly 90 doesn't turn
        // the face flat.
        constexpr double kBehind = -0.05; // a right-angled corner of a box part leans by 90 degrees
        // The surface bends too far for one normal, so each face takes the mean of those joined
        // faces that are near its own direction. That compares each face with all joined ones, up
        // to a million pairs for 1000 faces, which `kMany` keeps from growing further.
        for (const int face : faces) {
            const C3DTVector<float>& own = m_weights.GetFaceNormal(face);
            const auto isNear = [&](int other) { return IsWithin(other, own, std::cos(kWidestSmoothAngle)); };
            const C3DTVector<float> nearMean = joined.size() > kMany ? C3DTVector<float>() : GetMean(joined, isNear);
            // One from behind would leave the face dark, as where most of its neighbours are turned round.
            const bool isFlat = joined.size() > kMany || Dot(nearMean, own) < kBehind;
            SetNormal(face, point, isFlat ? GetOwnNormal(face) : Add(nearMean));
        }
    }

    // A degenerate face passes whatever the normal is, so that a sliver without a usable direction
    // can't split the corner of its neighbours.
    bool IsWithin(int face, const C3DTVector<float>& normal, double cosine) const {
        return m_weights.IsDegenerate(face) || Dot(m_weights.GetFaceNormal(face), normal) >= cosine;
    }
    template <class Test> C3DTVector<float> GetMean(std::span<const int> faces, const Test& counts) const {
        C3DTVector<double> sum;
        for (const int face : faces)
            if (counts(face)) sum += m_weights.GetContribution(face, 0);
        sum.Normalize();
        return C3DTVector<float>(sum);
    }

    int Add(const C3DTVector<float>& normal) {
        m_normals.push_back(normal);
        return int(m_normals.size()) - 1;
    }
    // The number is kept, so a flat face with four corners adds one normal and not four. The
    // reference stays good during `Add`, which grows another vector.
    int GetOwnNormal(int face) {
        int& normal = m_ownNormals[size_t(face)];
        return normal >= 0 ? normal : normal = Add(m_weights.GetFaceNormal(face));
    }
    // All corners are searched, as a face can touch a place more than once after equal points are
    // joined. The index fits both lists because one began as a copy of the other.
    void SetNormal(int face, int point, int normal) {
        const std::span<const int> corners = m_faces.GetCorners(size_t(face));
        for (size_t i = 0; i < corners.size(); i++)
            if (corners[i] == point) m_corners->GetCorners(size_t(face))[i] = normal;
    }

    C3DFaceList& m_faces;
    std::span<const uint32_t> m_groups;
    GroupKind m_kind;
    CGeomInfo m_geom;
    CRef<CFaceNormalChannel> m_faceNormals;
    CFaceNormalContributionInfo m_weights; // by area
    CNormalFaceList* m_corners = nullptr;
    std::vector<C3DTVector<float>> m_normals;
    std::vector<int> m_ownNormals; // of flat faces
};

}

// There may be no more groups than faces. Without any groups the first line returns as well, since
// 0 equals 0, and so `groups[0]` can be read further down.
void ApplySmoothingGroups(C3DGeomObject& object, std::span<const uint32_t> groups, GroupKind kind) {
    if (std::ranges::count(groups, 0u) == std::ssize(groups)) return; // nothing said
    // Flags and joined points go into a copy, so the object's own faces stay as they are.
    const CRef<C3DFaceList> faces(new C3DFaceList);
    *faces = *object.GetFaceList();
    // The cast makes a negative corner a huge number, so one comparison checks both ends.
    const auto isPoint = [&](int corner) { return unsigned(corner) < unsigned(object.GetPointNbr()); };
    for (size_t face = 0; face < groups.size(); face++)
        if (!std::ranges::all_of(faces->GetCorners(face), isPoint)) faces->GetFlags()[face] |= FACE_INVALID;
    bool isTorn = false;
    if (kind == GroupKind::Bits) {
        const CUIntArray places = FindEqualPoints(object.GetPointList()->GetPoints());
        isTorn = faces->UpdateIndex(&places, true);
    }
    uint32_t common = groups[0];
    // What remains is a group that all faces share, or 0. Bits 6 and 3 leave 2; numbers 6 and 3
    // leave 0, though they have a bit in common, and once at 0 it stays there.
    for (const uint32_t group : groups) common = kind == GroupKind::Bits || group == common ? common & group : 0;
    if (common != 0 && !isTorn) return object.SetSmoothAngle(kWidestSmoothAngle);
    AddGroupNormals(object, CGroupNormals(*faces, *object.GetPointList(), groups, kind).Make());
}

void AddGroupNormals(C3DGeomObject& object, CSpecNormalChannel* normals) {
    normals->GetCustomData().SetBool(kOnlyGroups, true);
    object.AddChannel(normals);
}

// The presence of the entry is the answer; its value isn't read.
bool SaysOnlyGroups(CChannel& channel) { return channel.GetCustomData().HasData(kOnlyGroups); }

void ReportLostNormals(const C3DScene& scene, CSceneExportOptions& options) {
    for (const auto& [node, object] : WalkGeometry(scene))
        if (CChannel* const normals = object->GetChannels()->GetSpecNormalChannel();
            normals && !SaysOnlyGroups(*normals))
            ReportLostChannels(*object, CHANNEL_SPEC_NORMAL, options);
}

namespace {

/// The normals at each place, numbered through the mesh.
class CPlacedNormals {
public:
    explicit CPlacedNormals(const C3DGeomObject& object)
        : m_places(FindEqualPoints(object.GetPointList()->GetPoints())), m_ofPlace(m_places.size()) {}

    // Numbers are never shared between places, so a number stands for a place as well as a
    // direction. The first known normal that is close enough wins, not the closest. Beyond `kMost`
    // the search is dropped and each normal gets a new number, which keeps a point with thousands
    // of faces from costing the square of them.
    int GetNumber(int point, const C3DTVector<float>& normal) {
        constexpr double kSame = 0.999; // the cosine of two degrees and a half
        constexpr size_t kMost = 100;   // so many are all different
        std::vector<CNormal>& known = m_ofPlace[m_places[size_t(point)]];
        const auto found = known.size() > kMost ? known.end() : std::ranges::find_if(known, [&](const CNormal& other) {
            return Dot(other.normal, normal) >= kSame;
        });
        if (found != known.end()) return found->number;
        known.push_back({normal, m_count});
        return m_count++;
    }
    int GetCount() const { return m_count; }
    uint32_t GetPlace(int point) const { return m_places[size_t(point)]; }

private:
    struct CNormal {
        C3DTVector<float> normal;
        int number;
    };
    CUIntArray m_places;
    std::vector<std::vector<CNormal>> m_ofPlace;
    int m_count = 0;
};

/// Joins faces across smooth edges.
CJoinedSets FindSmoothRegions(std::span<const std::vector<int>> normals) {
    CJoinedSets regions(normals.size());
    std::map<std::pair<int, int>, int> faceOfEdge; // by its two normals
    for (int face = 0; face < int(normals.size()); face++) {
        const std::vector<int>& own = normals[size_t(face)];
        for (size_t i = 0; i < own.size(); i++) {
            // The pair is sorted because neighbours usually run along their edge in opposite
            // directions. Normals 0, 1, 2 and 2, 1, 3 meet in the edge (1, 2) and are joined; were
            // the edge sharp, the second face would have other numbers there and find nothing. A
            // new edge joins the face with itself, which changes nothing.
            const auto edge = faceOfEdge.try_emplace(std::minmax(own[i], own[(i + 1) % own.size()]), face).first;
            regions.Join(face, edge->second);
        }
    }
    return regions;
}

}

std::vector<uint32_t> MakeSmoothingGroups(const C3DGeomObject& object) {
    const CSpecNormalChannel* const channel = object.GetChannels()->GetSpecNormalChannel();
    const C3DFaceList* const mesh = object.GetFaceList();
    if (!channel || !mesh) return {};
    const CNormalFaceList& faces = *channel->GetNormalFaceList();
    const std::span<const C3DTVector<float>> values = channel->GetNormalVectorList()->GetPoints();
    const std::span<const C3DTPoint<float>> points = object.GetPointList()->GetPoints();
    CPlacedNormals numbers(object);
    std::vector<std::vector<int>> normals(size_t(mesh->GetSize())); // by face and corner
    for (size_t face = 0; face < normals.size(); face++) {
        // Such a face keeps an empty list. It joins no region and meets no taken group, so it ends
        // up with group 1.
        if (!mesh->IsValid(face)) continue;
        const std::span<const int> corners = mesh->GetCorners(face);
        // A face without normals is flat. It needs groups, too, as some programs smooth whatever has none.
        const bool isFlat = !faces.IsValid(face);
        const C3DTVector<float> own = isFlat ? GetPolygonNormal(corners, points, true) : C3DTVector<float>();
        for (size_t i = 0; i < corners.size(); i++)
            normals[face].push_back(
                numbers.GetNumber(corners[i], isFlat ? own : values[size_t(faces.GetCorners(face)[i])]));
    }

    CJoinedSets regions = FindSmoothRegions(normals);
    std::vector<std::vector<int>> facesOfRegion(normals.size());
    for (int face = 0; face < int(normals.size()); face++) facesOfRegion[size_t(regions.Find(face))].push_back(face);
    // Flat faces come last: around the tip of a cone they may take all groups.
    std::ranges::stable_partition(
        facesOfRegion, [&](const auto& region) { return region.empty() || faces.IsValid(size_t(region.front())); });

    // The groups that are taken by each normal, and at each place by one of its normals and by several.
    std::vector<uint32_t> ofNormal(size_t(numbers.GetCount())), once(size_t(object.GetPointNbr())), often(once.size());
    std::vector<uint32_t> groups(normals.size());
    for (const std::vector<int>& region : facesOfRegion) {
        const auto forEachCorner = [&](const auto& visit) {
            for (const int face : region)
                for (size_t i = 0; i < normals[size_t(face)].size(); i++)
                    visit(numbers.GetPlace(mesh->GetCorners(size_t(face))[i]),
                          ofNormal[size_t(normals[size_t(face)][i])]);
        };
        uint32_t taken = 0;
        // A group is out of reach if another normal at the place has it: either several have it,
        // or one has it that isn't this one. A group that this normal alone has there may be used
        // again, since both regions are smooth together at that point.
        forEachCorner([&](uint32_t place, uint32_t own) { taken |= often[place] | (once[place] & ~own); });
        // Adding 1 carries through the lowest set bits: 0111 gives 1000, and 1011 gives 0100. With
        // all 32 bits set the sum wraps to 0 and so does the group.
        const uint32_t group = ~taken & (taken + 1); // the lowest one that is free; none when all are taken
        forEachCorner([&](uint32_t place, uint32_t& own) {
            // Faces of a region share normals, so the same one comes by repeatedly. Counted twice,
            // it would look like two normals and block the group for itself.
            if (own & group) return;
            // This must come before the group enters `once`, or the first normal to take it would
            // already count as several.
            often[place] |= once[place] & group;
            once[place] |= group;
            own |= group;
        });
        for (const int face : region) groups[size_t(face)] = group;
    }
    return groups;
}
