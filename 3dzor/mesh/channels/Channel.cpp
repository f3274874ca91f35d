/*
 * Keeps values that a mesh has beside its positions, such as texture coordinates, colours, weights
 * and normals: a list of values and, where corners have their own, a face list parallel to the
 * mesh's whose corners index them. Clean follows removals in the mesh, Weld joins equal values,
 * and Serialize stores and loads. A connection graph leads from a mesh point to the values of its
 * corners; InitGraph and DeleteGraph must enclose its use, as in Weld. IDs come from one counter
 * that the channels share under a lock.
 */
#include "3dzor/mesh/channels/Channel.h"
#include "3dzor/mesh/Texts.h"
#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "zortools/foundation/text/UserTexts.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <mutex>
#include <tuple>

IMPLEMENT_ABSTRACT(CChannel, CObject)

namespace {

constexpr uint32_t kFirstID = 10000;

// Guards nextID and livingChannels. When the last channel is destroyed, numbering starts over at
// kFirstID.
std::mutex idLock;
uint32_t nextID = kFirstID;
unsigned livingChannels = 0;

constexpr uint32_t kRemoved = 0xFFFFFFFF; // in maps from old to new indices

// With releaseOld false the reference to the old list is given up without a release, so the caller
// has to look after it. Setting the same list again does nothing.
template <class List> void Replace(CRef<List>& member, List* list, bool releaseOld) {
    if (list == member.Get()) return;
    CRef<List> old = std::exchange(member, CRef<List>(list));
    if (!releaseOld) (void)old.Detach();
}

/// Which values of a list have become one with another.
class CMergedValues {
public:
    explicit CMergedValues(size_t values) : m_mergedInto(values, kRemoved) {}

    // Follows the chain to the value that is still itself: after merging 7 into 4 and 4 into 2, 7
    // gives 2.
    int Find(int value) const {
        while (m_mergedInto[value] != kRemoved) value = int(m_mergedInto[value]);
        return value;
    }
    // Both must be different results of Find, or a link would be lost or the chain closed to a
    // ring that Find never leaves.
    void Merge(int value, int into) { m_mergedInto[value] = uint32_t(into); }
    /// For each value the one that it has become, kRemoved where it is still itself.
    const CLargeArray<uint32_t>& Finish() {
        for (size_t i = 0; i < m_mergedInto.size(); i++)
            if (m_mergedInto[i] != kRemoved) m_mergedInto[i] = uint32_t(Find(int(i)));
        return m_mergedInto;
    }

private:
    CLargeArray<uint32_t> m_mergedInto;
};

}

uint32_t CChannel::CreateID() {
    const std::lock_guard lock(idLock);
    return nextID++;
}

CChannel* CChannel::Create(_Channel3DType type, uint32_t id) {
    switch (type) {
    case CHANNEL_UVW: return new CUVWChannel(id);
    case CHANNEL_VC: return new CVCChannel(id);
    case CHANNEL_WEIGHT: return new CWeightChannel(id);
    case CHANNEL_POINT_NORMAL: return new CPointNormalChannel(id);
    case CHANNEL_FACE_NORMAL: return new CFaceNormalChannel(id);
    case CHANNEL_SPEC_NORMAL: return new CSpecNormalChannel(id);
    default: return nullptr;
    }
}

CChannel::CChannel(uint32_t id, _Channel3DType type, CPointList* points, CFaceList* faces, uint32_t flags)
    : m_id(id == kNewID ? CreateID() : id), m_type(type), m_flags(flags), m_points(points), m_faces(faces) {
    // CreateID has given the lock back by now, which it must, because one thread cannot lock a
    // std::mutex twice.
    const std::lock_guard lock(idLock);
    livingChannels++;
}

CChannel::~CChannel() {
    const std::lock_guard lock(idLock);
    if (--livingChannels == 0) nextID = kFirstID;
}

CString CChannel::GetTypeString() const {
    switch (m_type) {
    case CHANNEL_UVW: return LoadStringW(TEXT_TEXTURE_COORDINATES, L"UV");
    case CHANNEL_VC: return LoadStringW(TEXT_VERTEX_COLORS, L"VC");
    case CHANNEL_WEIGHT: return LoadStringW(TEXT_WEIGHT, L"Weight");
    case CHANNEL_POINT_NORMAL: return LoadStringW(TEXT_POINT_NORMALS, L"Points");
    case CHANNEL_FACE_NORMAL: return LoadStringW(TEXT_FACE_NORMALS, L"Faces");
    case CHANNEL_SPEC_NORMAL: return LoadStringW(TEXT_SPECIFIED_NORMALS, L"Normals");
    default: return {};
    }
}

void CChannel::SetPointList(_Channel3DType, CPointList* list, bool releaseOld) { Replace(m_points, list, releaseOld); }

void CChannel::SetFaceList(_Channel3DType, CFaceList* list, bool releaseOld) { Replace(m_faces, list, releaseOld); }

void CChannel::FreeExtra() {
    if (m_points) m_points->FreeExtra();
    if (m_faces) m_faces->FreeExtra();
}

CChannel* CChannel::Copy(uint32_t flags) const {
    // Duplicate provides the face list that the assignment below writes into. Without COPY_ID the
    // copy keeps the ID of its own creation.
    CChannel* copy = Duplicate(true);
    copy->m_customData = m_customData;
    if (flags & COPY_ID) copy->m_id = m_id;
    if (flags & COPY_NO_LISTS) return copy;
    if (m_faces) *copy->m_faces = *m_faces;
    if (m_points) *copy->m_points = *m_points;
    return copy;
}

CChannel* CChannel::Duplicate(bool inherit) const {
    CChannel* channel = Create(m_type);
    if (m_faces && !channel->m_faces) channel->m_faces = CRef<CFaceList>(new CWeightFaceList); // weights of corners
    if (inherit) channel->Inherit(*this);
    return channel;
}

void CChannel::Inherit(const CChannel& other) {
    m_flags = other.m_flags;
    if (m_flags & CHANNEL_COMPUTED) m_flags |= CHANNEL_TO_RECOMPUTE;
    if (m_faces && other.m_faces) m_faces->Inherit(*other.m_faces);
    if (m_points && other.m_points) m_points->Inherit(*other.m_points);
}

// The order matters: faces go first, then the values that no corner uses any more, and then the
// corners get the new indices. A channel whose face count differs from the mesh's afterwards is
// marked CHANNEL_INVALID.
bool CChannel::Clean(const CGeomInfo* geom, const CUIntArray* faceMap, const CUIntArray* pointMap) {
    bool changed = false;
    if (m_faces) {
        // Faces that the mesh has removed go; faces that are invalid here alone stay, without values.
        const std::span<unsigned> flags = m_faces->GetFlags();
        const bool followMesh = faceMap && faceMap->size() == flags.size();
        // FACE_SKIPPED remembers that a face was invalid here, while FACE_INVALID is set anew from
        // the mesh's map. An invalid face whose map entry is 3 stays as a skipped one; with
        // kRemoved it goes. Without a map of the right length no face goes.
        for (size_t i = 0; i < flags.size(); i++) {
            if (flags[i] & FACE_INVALID) flags[i] |= FACE_SKIPPED;
            const bool removed = followMesh && (*faceMap)[i] == kRemoved;
            flags[i] = removed ? flags[i] | FACE_INVALID : flags[i] & ~FACE_INVALID;
        }
        changed = m_faces->Clean(geom, false, nullptr);
    }
    if (m_points) m_points->SetPointsFlags(POINT_REMOVED, false); // corners or mesh points alone decide what goes
    if (m_points && m_faces) {
        CUIntArray map;
        if (m_points->Clean(m_faces.Get(), &map)) {
            m_faces->UpdateIndex(&map, true);
            CFace face;
            for (unsigned i = 0; m_faces->GetFace(i, face); i++) {
                if (m_faces->IsValid(i) || face.GetSize() == 0) continue;
                // The flags are put back after SetSize, so emptying the face cannot change its
                // state.
                const unsigned flags = face.GetFlags();
                face.SetSize(0); // its corners name values that are gone
                face.SetFlags(flags);
            }
            changed = true;
        }
    } else if (m_points) {
        // Without faces the values belong to the mesh points directly, so the mesh's point map
        // decides, provided that its length fits.
        if (pointMap && pointMap->GetSize() == m_points->GetSize())
            for (int i = 0; i < m_points->GetSize(); i++)
                if ((*pointMap)[i] == kRemoved) m_points->ElementAt(i)->SetFlag(POINT_REMOVED, true);
        changed |= m_points->Clean(nullptr, nullptr);
    }

    const CFaceList* meshFaces = geom->GetSrcFaceList();
    if (meshFaces && m_faces && meshFaces->GetSize() != m_faces->GetSize()) {
        m_flags |= CHANNEL_INVALID;
        return false;
    }
    if (changed && m_flags & CHANNEL_COMPUTED) m_flags |= CHANNEL_TO_RECOMPUTE;
    return changed;
}

bool CChannel::Weld(const CGeomInfo* geom, double tolerance) {
    if (!m_points || !m_faces || !geom->GetSrcPointList() || IsOneFlagSet(CHANNEL_INVALID | CHANNEL_DERIVED))
        return false;
    // The test is negated so that NaN fails it too and becomes 0, which means exact comparison.
    if (!(tolerance >= 0 && tolerance <= 1)) tolerance = 0;

    CMergedValues merged(m_points->GetSize());
    // The last mesh point at which each value was met. It keeps a value that several faces use
    // there from being listed twice, with no clearing between points.
    CLargeArray<int> lastSeenAt(m_points->GetSize(), -1);
    std::vector<int> values; // that meet at one mesh point
    InitGraph(geom);
    for (int point = 0; point < int(m_cornerCounts.size()); point++) {
        values.clear();
        for (const auto& connection : GetConnections(point)) {
            // The graph still names values from before the merges, so each is followed to the one
            // it has become.
            const int value = merged.Find(connection.point);
            if (std::exchange(lastSeenAt[value], point) == point) continue;
            if (!m_points->ElementAt(value)->IsOneFlagSet(POINT_REMOVED | POINT_UNSET)) values.push_back(value);
        }
        if (values.size() < 2) continue;

        if (tolerance == 0) {
            // Sorting brings equal values together, however many faces meet here. Bits have an order even when a file
            // holds no numbers; adding 0 makes one of both zeros.
            const auto key = [&](int value) {
                C4DPoint p;
                m_points->To4DPoint(value, p);
                const auto bits = [&](int i) { return std::bit_cast<uint64_t>(p.v[i] + 0.0); };
                // The index as the last key puts the lowest of equal values first, and that one is
                // kept.
                return std::tuple(bits(0), bits(1), bits(2), bits(3), value);
            };
            std::ranges::sort(values, {}, key);
            // Each value is compared with the last kept one: sorted as A A A B B, the first A
            // takes in two values and the first B one.
            for (size_t i = 1, kept = 0; i < values.size(); i++) {
                if (Compare(m_points->ElementAt(values[kept]), m_points->ElementAt(values[i]), 0))
                    merged.Merge(values[i], values[kept]);
                else
                    kept = i;
            }
        } else {
            // Each kept value takes in the later ones that match it directly. If a matches b and b
            // matches c, but a does not match c, then c stays.
            for (size_t kept = 0; kept < values.size(); kept++) {
                const CPt* value = m_points->ElementAt(values[kept]);
                const auto others = std::remove_if(values.begin() + kept + 1, values.end(), [&](int other) {
                    const bool isEqual = Compare(value, m_points->ElementAt(other), tolerance);
                    if (isEqual) merged.Merge(other, values[kept]);
                    return isEqual;
                });
                values.erase(others, values.end());
            }
        }
    }
    DeleteGraph();

    const CLargeArray<uint32_t>& newIndex = merged.Finish();
    if (!m_faces->UpdateIndex(newIndex.data(), uint32_t(newIndex.size()), true)) return false;
    // Removes the values that no corner names any more; without maps no face goes.
    Clean(geom, nullptr, nullptr);
    return true;
}

// Calls are counted, and each needs a DeleteGraph. A new stamp on either face list forces a
// rebuild even while the graph has other users, so spans from GetConnections must be fetched again
// after this call.
void CChannel::InitGraph(const CGeomInfo* geom) {
    const CFaceList* meshFaces = geom->GetSrcFaceList();
    const bool isStale = m_faces && meshFaces &&
                         (meshFaces->GetChangedStamp() != m_meshStamp || m_faces->GetChangedStamp() != m_faceStamp);
    if (m_graphUsers == 0 || m_cornerCounts.empty() || isStale) CreateGraph(geom);
    m_graphUsers++;
}

void CChannel::DeleteGraph() {
    if (--m_graphUsers == 0) FreeGraph();
}

void CChannel::FreeGraph() {
    m_graph = {};
    m_cornerCounts = {};
}

void CChannel::CreateGraph(const CGeomInfo* geom) {
    FreeGraph();
    const CFaceList* meshFaces = geom->GetSrcFaceList();
    const CPointList* meshPoints = geom->GetSrcPointList();
    if (!m_faces || !meshFaces || !meshPoints || meshFaces->GetSize() == 0) return;
    m_meshStamp = meshFaces->GetChangedStamp();
    m_faceStamp = m_faces->GetChangedStamp();

    const CFaceList& faces = *m_faces;
    const bool skipUnset = IsFlagSet(CHANNEL_SKIP_UNSET_VALUES);
    const auto hasValue = [&](int value) {
        const CPt* point = m_points->ElementAt(value);
        return point && !(skipUnset && point->IsFlagSet(POINT_UNSET));
    };
    // The entries of a mesh point must come in rising order of face, since GetChannelPointIndex
    // does a binary search on them.
    m_graph = SortIntoBuckets<_ChannelConnectionInfo>(
        std::min(meshFaces->GetSize(), faces.GetSize()), meshPoints->GetSize(), [&](size_t face, auto put) {
            if (!meshFaces->IsValid(face) || !faces.IsValid(face)) return;
            const std::span<const int> corners = meshFaces->GetCorners(face), values = faces.GetCorners(face);
            for (size_t i = 0; i < std::min(corners.size(), values.size()); i++)
                if (hasValue(values[i])) put(corners[i], _ChannelConnectionInfo{values[i], int(face)});
        });

    // Counts the corners of valid mesh faces with or without a value: 6 corners but 4 connections
    // tell that two corners have none here.
    m_cornerCounts.assign(meshPoints->GetSize(), 0);
    // Faces that share a point may run on different threads, hence the atomic addition. Relaxed
    // order is enough, as only the sums matter.
    ParallelForEach(meshFaces->GetSize(), 1 << 14, [&](size_t face) {
        if (meshFaces->IsValid(face))
            for (const int point : meshFaces->GetCorners(face))
                std::atomic_ref(m_cornerCounts[point]).fetch_add(1, std::memory_order_relaxed);
    });
}

std::span<const _ChannelConnectionInfo> CChannel::GetConnections(int point) const {
    // The cast makes negative points large, so one test covers both ends as well as a graph that
    // is not built.
    if (unsigned(point) >= m_cornerCounts.size()) return {};
    // With first = 0 3 3 5, point 1 has no entries and point 2 has the entries 3 and 4.
    const uint32_t first = m_graph.first[point];
    return {m_graph.values.data() + first, m_graph.first[point + 1] - first};
}

std::span<const _ChannelConnectionInfo> CChannel::GetConnections(int point, int& corners) const {
    const auto connections = GetConnections(point);
    // Gives 0 where there are no connections, even if the mesh has corners at this point.
    corners = connections.empty() ? 0 : int(m_cornerCounts[point]);
    return connections;
}

const _ChannelConnectionInfo* CChannel::GetChannelPointsConnectedToPoint(int point, int& count, int& corners) const {
    const auto connections = GetConnections(point, corners);
    count = int(connections.size());
    return count ? connections.data() : nullptr;
}

const _ChannelConnectionInfo* CChannel::GetChannelPointsConnectedToPoint(int point, int& count) const {
    int corners;
    return GetChannelPointsConnectedToPoint(point, count, corners);
}

CPt* CChannel::GetChannelPointIndex(int face, int point) const {
    const auto connections = GetConnections(point);
    // Finds the first entry of the face; if it meets the point twice, the later entry is not
    // looked at.
    const auto found = std::ranges::lower_bound(connections, face, {}, &_ChannelConnectionInfo::face);
    return found != connections.end() && found->face == face ? m_points->ElementAt(found->point) : nullptr;
}

// Reading follows the order of storing and needs an object that was already created with the
// stored type.
void CChannel::Serialize(CArchiveEx& ar) {
    if (ar.IsStoring()) {
        ar << uint32_t(m_type) << m_flags << m_id;
        ar << uint32_t(m_faces ? 1 : 0);
        if (m_faces) m_faces->Serialize(ar);
        ar << uint32_t(m_points ? 1 : 0);
        if (m_points) m_points->Serialize(ar);
        m_customData.Serialize(ar);
        return;
    }

    uint32_t type, hasFaces, hasPoints;
    ar >> type >> m_flags >> m_id >> hasFaces;
    if (type != m_type) throw CArchiveException(CArchiveException::badClass);
    if (hasFaces) {
        // A weight channel may have been created without a face list, but stored weights of
        // corners need one.
        if (!m_faces && m_type == CHANNEL_WEIGHT) m_faces = CRef<CFaceList>(new CWeightFaceList);
        if (!m_faces) throw CArchiveException(CArchiveException::badClass);
        m_faces->Serialize(ar);
    }
    ar >> hasPoints;
    if (hasPoints) m_points->Serialize(ar);
    m_customData.Serialize(ar);
    // Refuses corners that name values beyond the end of the list.
    if (m_faces && !m_faces->AreCornersBelow(m_points->GetSize())) throw CArchiveException(CArchiveException::badIndex);
    if (m_flags & CHANNEL_COMPUTED) m_flags |= CHANNEL_TO_RECOMPUTE;

    const std::lock_guard lock(idLock);
    // Keeps new IDs above loaded ones: loading 10007 while nextID is 10000 makes it 10008, and a
    // lower ID changes nothing.
    if (m_id >= nextID && m_id != kNewID) nextID = m_id + 1;
}
