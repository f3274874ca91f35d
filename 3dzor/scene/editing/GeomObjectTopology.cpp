/*
 * Changes which points and faces a mesh consists of: it welds points, joins meshes, cuts out
 * faces, splits points at seams, merges coplanar faces and triangulates. A channel either has
 * faces of its own, face i belonging to face i of the mesh, or one value for each mesh point, so
 * channels must be resized and copied in step with the mesh. Welding first works out a target for
 * each point and only then redirects the faces. Joining matches the channels before it appends
 * geometry, and uses the extraction for filtered objects.
 */
#include "3dzor/mesh/Texts.h"
#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/mesh/points/CoordMap.h"
#include "3dzor/mesh/points/EqualPoints.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/tree/Filter.h"
#include "3dzor/scene/tree/Scene.h"
#include "platform/core/Lookup.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/threads/Parallel.h"
#include "zortools/foundation/threads/Progress.h"

#include <bit>
#include <map>
#include <memory>
#include <numbers>
#include <numeric>
#include <set>

namespace {

// Welding

using CPositions = std::span<const C3DTPoint<float>>;

/// Tells now and then how many points are done; true when the user cancelled.
bool IsCancelledAt(uint32_t point, ProcessProgressInfo& progress) {
    // Reports at points 0, 1024, 2048 and so on, so a list of 3000 points leads to three calls.
    if (point % 1024 != 0) return false;
    progress.position = int(point);
    return progressCallCallback(progressPosition | progressAskCancel, progress);
}

/// FindEqualPoints, which the user sees and may cancel.
CUIntArray FindSamePlaces(CPositions points) {
    ProcessProgressInfo progress;
    progress.maximum = int(points.size());
    return FindEqualPoints(points, [&](uint32_t point) { return IsCancelledAt(point, progress); });
}

/// The distance that a share of the smallest extent stands for; flat directions don't count.
double GetAbsoluteDistance(double share, const C3DPointList& points) {
    // In a box of 10 by 4 by 0 only x and y exceed the limit of 1e-5, so a share of 0.01 gives
    // 0.04. Counting the flat direction would make the distance 0 for every planar mesh. If all
    // points lie at one place the result is 0, and Weld3DPoints then compares places exactly.
    C3DTPoint<float> min, max;
    points.GetBoundingBox(min, max);
    const C3DTPoint<float> size = max - min;
    const float largest = std::max({size.x, size.y, size.z});
    float smallest = largest;
    for (const float extent : {size.x, size.y, size.z})
        if (extent > largest * 1e-6f) smallest = std::min(smallest, extent);
    return share * smallest;
}

// Answers what the caller's rules permit for a point's flags. A merge needs both answers:
// MayBeMerged for the point that goes and MayAbsorb for the one that remains. Without rules both
// are true. The initializer_list doesn't own its elements, so an object must not outlive the call
// that the list was passed to.
struct CWeldRules {
    std::initializer_list<CWeldRule> rules;

    // A rule that names several flags counts as set if the point has one of them. One forbidding
    // rule is enough; the others can't permit the merge again.
    bool Forbids(unsigned pointFlags, unsigned whenSet, unsigned whenClear) const {
        for (const CWeldRule& rule : rules)
            if (rule.rule & (pointFlags & rule.flags ? whenSet : whenClear)) return true;
        return false;
    }
    bool MayBeMerged(unsigned pointFlags) const { return !Forbids(pointFlags, WELD_KEEP_FLAGGED, WELD_KEEP_OTHERS); }
    bool MayAbsorb(unsigned pointFlags) const {
        return !Forbids(pointFlags, WELD_NOT_INTO_FLAGGED, WELD_NOT_INTO_OTHERS);
    }
};

/// Gives up what the rules forbid, of merging each point into the first one at its place: where some must stay, the
/// first of these takes in the others.
void ApplyRules(CUIntArray& merged, CPositions points, const CWeldRules& rules) {
    constexpr uint32_t kNone = 0xFFFFFFFF;
    std::vector<uint32_t> heirs(merged.size(), kNone); // by the first point at a place
    // With points 0, 3 and 7 at one place, `merged` holds 0 for all three. If 3 must stay and may
    // absorb, the first pass makes it the heir and all three get 3; if none must stay, the second
    // pass picks 0. With the passes swapped, 0 would be the heir and 3 would remain beside it.
    for (const bool mustStay : {true, false})
        for (uint32_t i = 0; i < merged.size(); i++)
            if (uint32_t& heir = heirs[merged[i]];
                heir == kNone && rules.MayAbsorb(points[i].flags) && rules.MayBeMerged(points[i].flags) != mustStay)
                heir = i;
    // Each round reads its own entry before overwriting it, so `merged[i]` still names the first
    // point of the place here. A further point that must stay keeps itself, and so do all points
    // at a place without an heir.
    for (uint32_t i = 0; i < merged.size(); i++) {
        const uint32_t heir = heirs[merged[i]];
        merged[i] = heir != kNone && rules.MayBeMerged(points[i].flags) ? heir : i;
    }
}

/// For each point the one that it merges into, the nearest of those that come into question; empty when cancelled.
CUIntArray FindNearPoints(const C3DPointList& points, double distance, const CWeldRules& rules) {
    // Marks a point that nothing has taken yet. None is left in a finished result, for the loops
    // below find each point taken or make it its own target.
    constexpr uint32_t kOpen = 0xFFFFFFFF;
    const CPositions positions = points.GetPoints();
    const std::unique_ptr<CIntCoordMap> grid(points.InitIntCoordMap(distance, true));
    CUIntArray merged(positions.size(), kOpen);
    ProcessProgressInfo progress;
    progress.maximum = points.GetSize();
    // Makes point i remain and offers it to the points nearby. With points at 0, 0.8 and 1.5 on a
    // line and a distance of 1, the first takes the second. The third is still open, becomes a
    // target and, being only 0.7 away, takes the second over.
    const auto absorbNear = [&](uint32_t i) {
        merged[i] = i;
        if (!rules.MayAbsorb(positions[i].flags)) return;
        for (const int near : points.Get3DProximityPoints(int(i), *grid)) {
            if (!rules.MayBeMerged(positions[near].flags)) continue;
            // A point that remains has itself as target, at distance 0, which nothing undercuts.
            // It is therefore not taken later, and no target merges into yet another point.
            const uint32_t present = merged[near];
            if (present == kOpen ||
                Distance(positions[near], positions[i]) < Distance(positions[near], positions[present]))
                merged[near] = i;
        }
    };
    for (const bool mustStay : {true, false}) // those that must stay first, or others beside them would stay, too
        for (uint32_t i = 0; i < merged.size(); i++) {
            if (rules.MayBeMerged(positions[i].flags) == mustStay) continue;
            // Comes after the skip, so each index is asked about in just one of the passes.
            // Weld3DPoints recognizes the cancelled run by the empty array.
            if (IsCancelledAt(i, progress)) return {};
            if (merged[i] == kOpen) absorbNear(i);
        }
    return merged;
}

/// Gives the closed surfaces that touch in a single point one each again, the first of their own. `merged` holds the
/// first point at the place of each, and no two faces share a point.
void PartSurfaces(CUIntArray& merged, const C3DFaceList& faces) {
    // A face's corner at a place. In a closed surface the face beyond an edge runs along it the
    // other way, so the `previous` of one corner is the `next` of its neighbour's corner. The
    // rings below are followed by this.
    struct CPlacedCorner {
        uint32_t next, previous; ///< the places of the neighbours in the face
        uint32_t point;
    };
    const auto forEachCorner = [&](const auto& visit) {
        for (uint32_t face = 0; face < uint32_t(faces.GetSize()); face++) {
            const std::span<const int> corners = faces.GetCorners(face);
            for (size_t i = 0; i < corners.size(); i++)
                visit(uint32_t(corners[i]), merged[uint32_t(corners[(i + 1) % corners.size()])],
                      merged[uint32_t(corners[(i + corners.size() - 1) % corners.size()])]);
        }
    };
    // Sorts the corners by place. Places with 2, 0 and 3 corners are counted as 0 0 2 0 3, summed
    // to 0 0 2 2 5 and moved on by the filling to 0 2 2 5 5. Because of the shift by two slots,
    // `starts[place]` is the beginning and `starts[place + 1]` the end once the filling is over.
    std::vector<uint32_t> starts(merged.size() + 2);
    forEachCorner([&](uint32_t point, uint32_t, uint32_t) { starts[merged[point] + 2]++; });
    std::partial_sum(starts.begin(), starts.end(), starts.begin());
    std::vector<CPlacedCorner> corners(starts.back());
    forEachCorner([&](uint32_t point, uint32_t next, uint32_t previous) {
        corners[starts[merged[point] + 1]++] = {next, previous, point};
    });

    // A ring counts as three faces or more, as at the tip of a tetrahedron, so places with five
    // corners or fewer are left whole.
    constexpr size_t kTwoRings = 6; // faces at least
    constexpr uint32_t kDone = 0xFFFFFFFF;
    // Two tetrahedra that touch with their tips have six corners here. Those of one have as next
    // and previous a b, b c and c a: from the corner with next a the walk goes to next b, then to
    // next c, and is back. The other three corners are still unvisited and get a target of their
    // own.
    const auto partPlace = [&](uint32_t place, std::span<CPlacedCorner> own, std::vector<uint32_t>& previous) {
        std::ranges::sort(own, {}, &CPlacedCorner::next);
        previous.clear();
        for (const CPlacedCorner& corner : own) previous.push_back(corner.previous);
        std::ranges::sort(previous);
        // If both sorted lists agree and have no duplicates, each neighbour is the next of one
        // corner and the previous of one corner, so the corners fall into separate rings. The walk
        // relies on this, since it uses the result of lower_bound unchecked. Otherwise the place
        // stays merged as a whole.
        if (!std::ranges::equal(previous, own, {}, {}, &CPlacedCorner::next) ||
            std::ranges::adjacent_find(previous) != previous.end())
            return; // the faces make no closed rings, or several meet at an edge
        // Setting `point` to kDone ends the walk when it returns to its start. Called for a
        // visited corner it does nothing, so the loop below can simply try them all.
        const auto followRing = [&](CPlacedCorner& first, uint32_t heir) {
            for (CPlacedCorner* corner = &first; corner->point != kDone;
                 corner = &*std::ranges::lower_bound(own, corner->previous, {}, &CPlacedCorner::next))
                merged[std::exchange(corner->point, kDone)] = heir;
        };
        // The ring with the first point at the place keeps that point as its target. It has to go
        // first, or the loop could give it another one of its points.
        followRing(*std::ranges::find(own, place, &CPlacedCorner::point), place);
        for (CPlacedCorner& corner : own) followRing(corner, corner.point);
    };
    // Needs no lock: each place has its own slice of `corners` and writes only the entries of
    // `merged` for points at that place. The neighbours' places were stored before, so no thread
    // reads `merged` here.
    ParallelFor(merged.size(), 4096, [&](size_t begin, size_t end) {
        std::vector<uint32_t> previous;
        for (size_t place = begin; place < end; place++)
            if (const size_t count = starts[place + 1] - starts[place]; count >= kTwoRings)
                partPlace(uint32_t(place), std::span(corners).subspan(starts[place], count), previous);
    });
}

/// Shows a long operation's texts for as long as it runs.
class CProgressScope {
public:
    CProgressScope(unsigned title, unsigned text, int steps) {
        m_progress.title = LoadStringW(title);
        m_progress.text = LoadStringW(text);
        m_progress.maximum = steps;
        progressCallCallback(progressTitle | progressText | progressRange, m_progress);
    }
    // Also runs on early returns, so a cancelled weld ends its display.
    ~CProgressScope() { progressCallCallback(progressEnd, m_progress); }

private:
    ProcessProgressInfo m_progress;
};

// Moving elements between lists

using CChannelKey = std::pair<_Channel3DType, uint32_t>; // with the id

// Channels of different objects with the same type and id get the same key, and CChannelMatch
// treats them as one.
CChannelKey GetKey(const CChannel* channel) { return {channel->GetType(), channel->GetChannelID()}; }

void AppendPoints(CPointList& to, const CPointList& from) {
    const int first = to.GetSize();
    to.AppendDataChunks(&from, true);
    to.SetSize(first + from.GetSize());
    for (int i = 0; i < from.GetSize(); i++) to.CopyPoint(first + i, i, from);
}

// The copied corners count from the start of `from`: with `firstPoint` 8, a face 0 1 2 becomes 8 9
// 10. The caller must take that number before it appends the points.
void AppendFaces(CFaceList& to, const CFaceList& from, int firstPoint) {
    const int first = to.GetSize();
    to.AppendDataChunks(&from, true);
    to.ExpandSize(from);
    for (int i = 0; i < from.GetSize(); i++) {
        to.CopyFace(first + i, i, from);
        for (int& corner : to.GetCorners(first + i)) corner += firstPoint;
    }
}

/// Renumbers the elements that are used, in the order of their first use, and copies them to a list of their own.
class CUsedPoints {
public:
    CUsedPoints(const CPointList& from, CPointList& to) : m_from(from), m_to(to), m_indices(from.GetSize(), -1) {}
    // Returns the new index: corners 7, 2, 7 give 0, 1, 0, and point 7 is copied once. The list
    // grows to 64 entries and then doubles, but not beyond the size of the source, as no more
    // points can be used.
    int operator[](int point) {
        int& index = m_indices[point];
        if (index < 0) {
            index = m_count++;
            if (index == m_to.GetSize()) m_to.SetSize(std::min(std::max(2 * index, 64), m_from.GetSize()));
            m_to.CopyPoint(index, point, m_from);
        }
        return index;
    }
    /// Returns how many were used.
    int Finish() {
        // Cuts off the entries that the doubling made in advance.
        m_to.SetSize(m_count);
        m_to.FreeExtra();
        return m_count;
    }
    const std::vector<int>& GetIndices() const { return m_indices; }

private:
    const CPointList& m_from;
    CPointList& m_to;
    std::vector<int> m_indices;
    int m_count = 0;
};

/// Copies the listed faces, their corners renumbered.
void ExtractFaces(CFaceList& to, const CFaceList& from, const std::vector<int>& faces, CUsedPoints& points) {
    to.SetSize(int(faces.size()), 3);
    for (size_t i = 0; i < faces.size(); i++) {
        to.CopyFace(unsigned(i), faces[i], from, !from.IsValid(faces[i]));
        // The copied face still has its old numbers, so it must be copied before this loop. The
        // lookup also copies a point on its first use.
        for (int& corner : to.GetCorners(i)) corner = points[corner];
    }
    to.FreeExtra();
}

/// A mesh that becomes a part of another.
struct CPart {
    // Keeps the source channels below alive, also when the object is one that Extract made for the
    // filter.
    CRef<C3DGeomObject> object;
    std::vector<std::pair<const CChannel*, CChannel*>> channels; // each with the one that it joins there
};

/// Finds, or makes, the channels of a mesh that those of its parts join. Texture coordinates that serve whole objects
/// are one, and so are channels with the same id. Others of a type join by their rank, if materials can follow them,
/// unless an object has them side by side. The last object names them.
class CChannelMatch {
public:
    CChannelMatch(C3DGeomObject& whole, bool hasMaterials)
        : m_whole(whole), m_hasMaterials(hasMaterials),
          m_global(whole.GetChannelByID(whole.GetGlobalUVWChannel(), CHANNEL_UVW)) {}

    /// Leaves the joined channels empty.
    void Run(std::vector<CPart>& parts) {
        // Join needs the neighbours from all parts, since one key may stand for channels of
        // several objects. They are therefore complete before the first match.
        for (const CPart& part : parts) NoteNeighbours(*part.object->GetChannels());
        for (auto part = parts.rbegin(); part != parts.rend(); ++part) Match(*part);
        for (const auto& [key, target] : m_targets) {
            if (target->GetFaceList()) target->GetFaceList()->RemoveAll();
            if (target->GetPointList()) target->GetPointList()->RemoveAll();
        }
    }
    const CChannelRenumbering& GetRenumbering() const { return m_renumbering; }
    /// Else only the materials tell where to look.
    bool HasOneGlobal() const { return m_hasOneGlobal; }

private:
    // Two channels of a type in one object must not join the same target, or its list would get
    // the values of both. Either may be matched first, so the pair is noted both ways.
    void NoteNeighbours(const CDependentChannels& channels) {
        for (int i = 0; i < channels.GetSize(); i++)
            for (int j = 0; j < i; j++)
                if (channels[i]->GetType() == channels[j]->GetType()) {
                    m_neighbours[GetKey(channels[i])].insert(GetKey(channels[j]));
                    m_neighbours[GetKey(channels[j])].insert(GetKey(channels[i]));
                }
    }

    void Match(CPart& part) {
        const C3DGeomObject& object = *part.object;
        const CChannel* const ownGlobal = object.GetChannelByID(object.GetGlobalUVWChannel(), CHANNEL_UVW);
        // The global channel goes before the object's others, so none of them can take its target
        // by rank. If it ends up elsewhere than the global channel so far, HasOneGlobal turns
        // false and stays so.
        if (ownGlobal && ownGlobal->IsPartOfMesh()) {
            FindTarget(*ownGlobal, true);
            CChannel* const target = m_targets[GetKey(ownGlobal)];
            m_hasOneGlobal &= !m_global || m_global == target;
            m_global = target;
        }
        for (const CChannel* source : WalkChannels(object.GetChannels())) {
            // Of channels with the same type and id, only the one that GetChannelByID finds is
            // used, as the key can't tell them apart.
            if (!source->IsPartOfMesh() || object.GetChannelByID(source->GetChannelID(), source->GetType()) != source)
                continue;
            FindTarget(*source, false);
            part.channels.emplace_back(source, m_targets[GetKey(source)]);
        }
    }

    // Leaves an entry for the source in `m_targets`. Say the mesh has no channels, the last object
    // has UVW channels 5 and 6, an earlier one 1 and 2, and none is global. With materials, 5 and
    // 6 are made new, 1 joins 5, and 2 joins 6 because its neighbour has 5. Without materials, 1
    // and 2 get channels of their own.
    void FindTarget(const CChannel& source, bool isGlobal) {
        if (m_targets.contains(GetKey(&source)) || (isGlobal && Join(source, m_global)) ||
            Join(source, m_whole.GetChannelByID(source.GetChannelID(), source.GetType())))
            return;
        if (m_hasMaterials || source.GetType() != CHANNEL_UVW)
            for (CChannel* target : WalkChannels(m_whole.GetChannels(), source.GetType()))
                if (Join(source, target)) return;
        CChannel* const target = source.Copy(CChannel::COPY_ID | CChannel::COPY_NO_LISTS);
        // The id is in use if Join refused its channel because of a neighbour. The test must
        // precede AddChannel, or it would find the new channel itself.
        if (m_whole.GetChannelByID(source.GetChannelID(), source.GetType())) target->SetChannelID(CChannel::CreateID());
        m_whole.AddChannel(target);
        Join(source, target);
    }

    // Refuses a null target and one that a neighbour has joined. A neighbour without a match
    // yields null, which can't equal the target because that is tested for null first.
    bool Join(const CChannel& source, CChannel* target) {
        const auto isTaken = [&](const CChannelKey& neighbour) {
            return GetValueOr(m_targets, neighbour, nullptr) == target;
        };
        if (const auto* neighbours = FindValue(m_neighbours, GetKey(&source));
            !target || (neighbours && std::ranges::any_of(*neighbours, isTaken)))
            return false;
        m_targets[GetKey(&source)] = target;
        m_renumbering.Insert(CChannelInfo(&source), CChannelInfo(target));
        return true;
    }

    C3DGeomObject& m_whole;
    const bool m_hasMaterials;
    CChannel* m_global;
    bool m_hasOneGlobal = true;
    std::map<CChannelKey, std::set<CChannelKey>> m_neighbours; // those that an object has side by side
    std::map<CChannelKey, CChannel*> m_targets;
    CChannelRenumbering m_renumbering;
};

/// Gives a mesh with points the part's geometry and values, and the other channels room for as much.
void AppendPart(C3DGeomObject& whole, const CPart& part) {
    const C3DGeomObject& object = *part.object;
    // The first part with a global channel decides. The id is still that of the source;
    // Concatenate calls ChangeChannelID after the last part.
    if (whole.GetGlobalUVWChannel() == CChannel::kNewID && object.GetGlobalUVWChannel() != CChannel::kNewID)
        whole.SetGlobalUVWChannel(object.GetGlobalUVWChannel());
    float factor;
    if (whole.GetGlobalVCChannel(factor) == CChannel::kNewID)
        if (const unsigned id = object.GetGlobalVCChannel(factor); id != CChannel::kNewID)
            whole.SetGlobalVCChannel(id, factor);

    // Must be read before the points are appended: it is the offset of the part's corners and the
    // start of its values in channels without faces.
    const int firstPoint = whole.GetPointNbr();
    if (whole.GetFaceList() && object.GetFaceList())
        AppendFaces(*whole.GetFaceList(), *object.GetFaceList(), firstPoint);
    AppendPoints(*whole.GetPointList(), *object.GetPointList());
    for (const auto& [source, target] : part.channels) {
        CPointList& values = *target->GetPointList();
        // The corners are shifted by the number of values so far, so the faces have to be appended
        // before the values.
        const CFaceList* sourceFaces = source->GetFaceList();
        if (!target->GetFaceList())
            values.SetSize(firstPoint); // one value for each point of the mesh
        else if (sourceFaces)
            AppendFaces(*target->GetFaceList(), *sourceFaces, values.GetSize());
        AppendPoints(values, *source->GetPointList());
    }
    // Fills up the channels that this part lacks. With parts of 8, 5 and 4 points, a channel
    // without faces that the second part doesn't have grows to 13 here, and the values of the
    // third start in the right place. Faces are filled up as invalid ones for the same reason.
    for (const CChannel* channel : WalkChannels(whole.GetChannels())) {
        if (CFaceList* faces = channel->GetFaceList()) {
            if (faces->GetSize() < whole.GetFaceNbr())
                faces->SetSizeAndFlags(whole.GetFaceNbr(), FACE_INVALID | FACE_SKIPPED);
        } else if (channel->GetPointList() && channel->IsPartOfMesh()) {
            channel->GetPointList()->SetSize(whole.GetPointNbr());
        }
    }
}

// Splitting seams

/// Flags the mesh points where channels of the types break, and returns those flags. `channels` receives all channels
/// whose values must agree at a point.
unsigned MarkSeams(const CGeomInfo& geom, unsigned channelTypes, std::vector<const CChannel*>& channels) {
    // POINT_SMOOTH_SPLIT isn't cleared, because the case for point normals below uses it as it
    // stands on the points.
    geom.GetSrcPointList()->SetPointsFlags(POINT_UV_SEAM | POINT_VC_BOUNDARY | POINT_NORMAL_BREAK, false);
    unsigned seams = 0;
    for (CChannel* channel : WalkChannels(geom.GetSrcChannels())) {
        // A channel without faces has one value for each point and can't break there.
        if (channel->IsOneFlagSet(CHANNEL_INVALID | CHANNEL_TO_RECOMPUTE) || !channel->GetFaceList()) continue;
        // Weights are compared whatever `channelTypes` says. They flag no seam, but where a point
        // is split anyway, corners with different weights get different points.
        if (channel->GetType() != CHANNEL_WEIGHT && !(channel->GetType() & channelTypes)) continue;
        channels.push_back(channel);
        switch (channel->GetType()) {
        case CHANNEL_UVW:
            static_cast<CUVWChannel*>(channel)->InitShareUVFlag(&geom, 0, false);
            seams |= POINT_UV_SEAM;
            break;
        case CHANNEL_VC:
            static_cast<CVCChannel*>(channel)->InitVCFrontierFlag(&geom, 0, false);
            seams |= POINT_VC_BOUNDARY;
            break;
        case CHANNEL_SPEC_NORMAL:
            static_cast<CSpecNormalChannel*>(channel)->InitNormalBreakFlag(&geom, std::numbers::pi / 18, false,
                                                                           NORMAL_SMOOTH_AREA);
            seams |= POINT_NORMAL_BREAK;
            break;
        case CHANNEL_POINT_NORMAL: seams |= POINT_SMOOTH_SPLIT; break;
        default: break;
        }
    }
    return seams;
}

/// What the channels have at a corner of a face, as bits that can be compared.
void GetValuesAt(int face, int corner, const std::vector<const CChannel*>& channels, std::vector<uint64_t>& values) {
    values.clear();
    for (const CChannel* channel : channels) {
        const auto corners = channel->GetFaceList()->GetCorners(face);
        C4DPoint value(4);
        // A face or corner that the channel lacks adds the value as constructed, so the entries of
        // the channels after it keep their positions.
        if (channel->GetFaceList()->IsValid(face) && size_t(corner) < corners.size())
            channel->GetPointList()->To4DPoint(corners[corner], value);
        // Adding 0.0 turns -0.0 into 0.0, so that the two get the same bits. Comparing bits also
        // gives NaN a fixed order, which the keys of a std::map need.
        for (const double v : value.v) values.push_back(std::bit_cast<uint64_t>(v + 0.0));
    }
}

}

bool C3DGeomObject::Weld3DPoints(double tolerance, bool absolute, unsigned channelTypes,
                                 std::initializer_list<CWeldRule> rules) {
    if (!m_points || m_points->GetSize() == 0) return false;
    OwnContent();
    const CProgressScope progress(TEXT_MERGING, TEXT_MERGING_POINTS, m_points->GetSize());
    const double distance = absolute ? tolerance : GetAbsoluteDistance(tolerance, *m_points);
    // The search by distance obeys the rules as it goes. The exact one, for a distance of 0 or
    // less, doesn't get them, so ApplyRules follows.
    CUIntArray merged =
        distance > 0 ? FindNearPoints(*m_points, distance, {rules}) : FindSamePlaces(m_points->GetPoints());
    if (merged.IsEmpty()) return false;
    if (distance <= 0 && rules.size() > 0) ApplyRules(merged, m_points->GetPoints(), {rules});
    // Equal counts stand for a point of its own at each corner, as PartSurfaces needs it: a cube
    // of 12 separate triangles has 36 of both. With rules that step is left out, since ApplyRules
    // may have replaced the first point at a place by a later one.
    const bool isSoup = m_faces && m_faces->GetCornerCount() == merged.size(); // as STL files have it
    if (distance <= 0 && rules.size() == 0 && isSoup) PartSurfaces(merged, *m_faces);

    bool changed = false;
    if (m_faces) {
        changed = m_faces->UpdateIndex(&merged, true);
    } else {
        // There are no corners to redirect, so merged points are flagged and left to Clean.
        const auto points = m_points->GetPoints();
        for (uint32_t i = 0; i < merged.size(); i++) {
            if (merged[i] == i) continue;
            points[i].SetFlag(POINT_REMOVED, true);
            changed = true;
        }
    }
    if (changed) Clean();
    const CGeomInfo geom(this);
    // Runs even if no points merged, and a change in the channels alone also makes the result
    // true.
    changed |= m_channels->Weld(&geom, 0, channelTypes);
    CleanChannels();
    if (changed) Invalidate(UPDATE_POINTS | UPDATE_FACES);
    return changed;
}

// Collects and counts the parts before it changes anything, so a false result leaves this object
// as it was. Curves join only curves, and other kinds only each other.
bool C3DGeomObject::Concatenate(C3DScene* scene, const CArray<C3DGeomObject*>& objects, const C3DFilter* filter) {
    std::vector<CPart> parts;
    int points = 0, faces = 0;
    size_t corners = 0;
    for (C3DGeomObject* object : objects) {
        if (!object || object == this || object->IsFlagSet(OBJECT_EMPTY) || !object->m_points) continue;
        if ((object->GetKindOf() == OBJECT_CURVE) != (GetKindOf() == OBJECT_CURVE)) continue;
        CRef<C3DGeomObject> part = CRef<C3DGeomObject>::Share(object);
        if (filter && object->m_faces) {
            std::vector<int> accepted;
            C3DFace face;
            for (int i = 0; object->m_faces->GetFace(i, face); i++)
                if (filter->ProcessFace(object, &face)) accepted.push_back(i);
            // An object whose faces are all accepted is shared instead of copied. If the filter
            // refuses all of them, the extracted part has no corners and the next test drops it.
            if (int(accepted.size()) < object->GetFaceNbr()) part = CRef<C3DGeomObject>(object->Extract(accepted));
        }
        if (part->m_faces && part->m_faces->GetCornerCount() == 0) continue;
        if (part->m_faces) corners += part->m_faces->GetCornerCount();
        faces += part->GetFaceNbr();
        points += part->GetPointNbr();
        parts.push_back({std::move(part), {}});
    }
    if (points == 0 || (faces == 0 && GetKindOf() != OBJECT_CURVE)) return false;

    OwnContent();
    // Without a scene there are no materials to tell about new ids, so UVW channels don't join by
    // rank.
    CChannelMatch match(*this, scene != nullptr);
    match.Run(parts);
    if (!m_points) SetPointList(new C3DPointList);
    m_points->PreAllocate(points);
    if (m_faces) m_faces->PreAllocate(faces, int(corners));
    for (const CPart& part : parts) AppendPart(*this, part);
    Invalidate(UPDATE_POINTS | UPDATE_FACES);
    Clean();
    // Follows the appending, as AppendPart may have set global ids that come from the sources.
    ChangeChannelID(scene, match.GetRenumbering());
    if (!match.HasOneGlobal()) SetGlobalUVWChannel(CChannel::kNewID);
    return true;
}

// With 4 corners, SUBOBJECT_EQUAL picks the quads and SUBOBJECT_GREATER the faces with five or
// more. Invalid faces are not picked, and without a match the result is null.
C3DObject* C3DGeomObject::SubObject(int corners, _SUBOBJECT_MODE mode) const {
    if (!m_faces || !m_points || (mode != SUBOBJECT_EQUAL && mode != SUBOBJECT_GREATER)) return nullptr;
    std::vector<int> faces;
    for (int i = 0; i < m_faces->GetSize(); i++) {
        const int count = int(m_faces->GetCorners(i).size());
        if (m_faces->IsValid(i) && (mode == SUBOBJECT_EQUAL ? count == corners : count > corners)) faces.push_back(i);
    }
    if (faces.empty()) return nullptr;
    C3DObject* part = Extract(faces);
    part->CleanChannels();
    return part;
}

// Face k of the new object is `faces[k]`, in the mesh as in its channels, and points that none of
// these faces use are left out. The caller has to take over the object.
C3DObject* C3DGeomObject::Extract(const std::vector<int>& faces) const {
    auto* part = new C3DObject(new C3DPointList(m_points), new C3DFaceList(m_faces), nullptr);
    part->SetScene(GetScene());
    part->InheritFlags(*this);
    CUsedPoints points(*m_points, *part->GetPointList());
    ExtractFaces(*part->GetFaceList(), *m_faces, faces, points);
    const int pointCount = points.Finish();
    for (const CChannel* source : WalkChannels(m_channels)) {
        if (!source->IsPartOfMesh() || !source->GetPointList()) continue;
        CRef<CChannel> channel(source->Copy(CChannel::COPY_ID | CChannel::COPY_NO_LISTS));
        CPointList& values = *channel->GetPointList();
        if (source->GetFaceList()) {
            // Values are numbered independently of the mesh points, so each such channel needs a
            // renumbering of its own.
            CUsedPoints usedValues(*source->GetPointList(), values);
            ExtractFaces(*channel->GetFaceList(), *source->GetFaceList(), faces, usedValues);
            usedValues.Finish();
        } else {
            values.SetSize(pointCount);
            // Values follow their points: if point 7 became 0, value 7 goes to 0. Points with
            // index -1 are unused, and their values are dropped.
            for (size_t j = 0; j < points.GetIndices().size(); j++)
                if (points.GetIndices()[j] >= 0)
                    values.CopyPoint(points.GetIndices()[j], int(j), *source->GetPointList());
        }
        part->AddChannel(channel.Detach());
    }
    return part;
}

// Gives each distinct set of values at a seam point a point of its own. The result is true as soon
// as a seam point has several faces, even if their values agree. A dry run still sets the flags
// and fills `groups` with the numbers that new points would get, but leaves corners and list sizes
// alone.
bool C3DGeomObject::DisconnectBorderFaces(unsigned channelTypes, unsigned pointFlags, unsigned faceFlags,
                                          std::vector<std::vector<int>>* groups, bool dryRun,
                                          C3DFaceList* touchedFaces) {
    if (!m_points || !m_faces || IsFlagSet(OBJECT_EMPTY)) return false;
    OwnContent();
    const CGeomInfo geom(this);
    std::vector<const CChannel*> channels;
    const unsigned seams = MarkSeams(geom, channelTypes, channels);
    if (groups) groups->clear();
    if (touchedFaces) {
        touchedFaces->RemoveAll();
        touchedFaces->SetSizeAndFlags(*m_faces, FACE_INVALID);
    }

    // The graph describes the faces before the split. Only old points are looked up in it, so
    // writing new numbers into corners doesn't disturb the loop; afterwards it no longer fits and
    // is deleted.
    m_faces->InitPointToFaceGraph(&geom);
    const int oldPoints = m_points->GetSize();
    int newPoints = oldPoints;
    std::vector<int> origins; // of the new points
    bool hasSeam = false;
    std::map<std::vector<uint64_t>, int> pointOfValues;
    std::vector<uint64_t> values;
    CFace face;
    for (int point = 0; point < oldPoints && seams; point++) {
        const std::span<const int> faces = m_faces->GetFacesConnectedToPoint(point);
        if (!m_points->ElementAt(point)->IsOneFlagSet(seams) || faces.empty()) continue;
        hasSeam |= faces.size() > 1;
        m_points->ElementAt(point)->SetFlags(pointFlags, true);
        m_faces->SetFaceFlags(faces[0], faceFlags, true);
        if (groups) groups->push_back({point});
        pointOfValues.clear();
        for (const int i : faces) {
            m_faces->GetFace(i, face);
            const int corner = face.IsFacePoint(point);
            GetValuesAt(i, corner, channels, values);
            // The values of the first face keep the point. If point 5 of 100 has faces with A, A,
            // B and C, A stays at 5, B gets 100 and C 101, and `origins` receives 5 twice.
            const auto [found, isNew] = pointOfValues.try_emplace(values, pointOfValues.empty() ? point : newPoints);
            if (found->second == point) continue;
            if (isNew) {
                newPoints++;
                origins.push_back(point);
                if (groups) groups->back().push_back(found->second);
            }
            m_faces->SetFaceFlags(i, faceFlags, true);
            if (dryRun) continue;
            // A face may touch several seam points. It is saved only at its first change and
            // before ReplaceIndex, so the copy has the original corners.
            if (touchedFaces && touchedFaces->IsFaceFlagSet(i, FACE_INVALID)) {
                touchedFaces->CopyFace(i, face);
                touchedFaces->SetFaceFlag(i, FACE_INVALID, false);
            }
            int position;
            face.ReplaceIndex(point, found->second, position);
        }
    }
    m_faces->DeletePointToFaceGraph();
    if (!hasSeam) return false;
    if (dryRun) return true;

    // The corners already use the new numbers, so the list must grow before anything follows them.
    // New point oldPoints + i is a copy of `origins[i]`.
    const auto appendCopies = [&](CPointList& list) {
        list.SetSize(newPoints);
        for (size_t i = 0; i < origins.size(); i++) list.CopyPoint(oldPoints + int(i), origins[i]);
    };
    appendCopies(*m_points);
    for (const CChannel* channel : WalkChannels(m_channels)) { // those with a value for each point of the mesh
        // Channels with faces need no copies, as their corners still refer to the same values.
        if (!channel->GetFaceList() && channel->IsPartOfMesh() && channel->GetPointList()->GetSize() == oldPoints)
            appendCopies(*channel->GetPointList());
    }
    Invalidate(UPDATE_POINTS | UPDATE_FACES);
    return true;
}

bool C3DGeomObject::MergeCoplanarFaces(double angle, unsigned channelTypes) {
    if (!m_faces || !m_points) return false;
    OwnContent();
    CRef<CDependentChannels> source(CDependentChannels::Create());
    // The merge reads the shared channels in `source` and writes to the empty ones in `merged`.
    // SetChannels later replaces the whole set, so types that `channelTypes` leaves out are
    // missing from the result.
    source->CopyChannels(*m_channels, channelTypes,
                         CDependentChannels::COPY_SHARE | CDependentChannels::COPY_SKIP_DERIVED);
    CRef<CDependentChannels> merged(CDependentChannels::Create());
    merged->CopyChannels(*source, channelTypes, CDependentChannels::COPY_ID | CDependentChannels::COPY_NO_LISTS);
    CGeomInfo geom(this);
    geom.SetFaceList(m_faces, new C3DFaceList(m_faces), CGeomInfo::OWN_DESTINATION);
    geom.SetChannels(source.Get(), merged.Get(), 0);
    const int count = m_faces->MergeCoplanarFaces(&geom, angle);
    // A negative count or an unchanged number of faces keeps the present lists; the new ones are
    // taken over only after this line.
    if (count < 0 || count == m_faces->GetSize()) return false;
    SetFaceList(geom.GetDst3DFaceList(true));
    SetChannels(merged.Detach());
    return true;
}

bool C3DGeomObject::Triangulate(unsigned channelTypes, unsigned faceFlags, bool value) {
    if (GetKindOf() == OBJECT_CURVE || IsFlagSet(OBJECT_EMPTY) || !m_faces || !m_points) return false;
    CGeomInfo geom(this);
    m_faces->Triangulate(&geom, channelTypes, _FACE_PROPERTIES(faceFlags), value);
    // The list itself as destination means that there is nothing to replace.
    if (geom.GetDst3DFaceList() == m_faces) return false;
    SetFaceList(geom.GetDst3DFaceList(true));
    SetChannels(geom.GetDstChannels(true));
    CleanChannels();
    return true;
}
