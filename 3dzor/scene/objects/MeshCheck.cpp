#include "3dzor/scene/objects/MeshCheck.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/objects/GeomObject.h"
#include "zortools/foundation/containers/LargeArray.h"
#include "zortools/foundation/threads/Parallel.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <cstring>
#include <memory>

namespace {

constexpr size_t kGrain = 16384;

/// The sum of what `count(begin, end)` finds in each range.
template <class Count> size_t CountParallel(size_t size, const Count& count) {
    std::atomic<size_t> total = 0;
    ParallelFor(size, kGrain, [&](size_t begin, size_t end) { total += count(begin, end); });
    return total;
}

/// All exponent bits set means infinite or not a number.
bool IsFinite(float value) { return (std::bit_cast<uint32_t>(value) & 0x7F800000) != 0x7F800000; }

/// Sets what is not finite among the floats behind the flags of each value to 0.
template <class Point> size_t RepairValues(std::span<Point> points) {
    constexpr size_t kFloats = (sizeof(Point) - sizeof(CPt)) / sizeof(float);
    return CountParallel(points.size(), [&](size_t begin, size_t end) {
        size_t repaired = 0;
        for (Point& point : points.subspan(begin, end - begin)) {
            float values[kFloats];
            std::memcpy(values, reinterpret_cast<std::byte*>(&point) + sizeof(CPt), sizeof values);
            if (std::all_of(values, values + kFloats, IsFinite)) continue;
            for (float& value : values)
                if (!IsFinite(value)) value = 0, repaired++;
            std::memcpy(reinterpret_cast<std::byte*>(&point) + sizeof(CPt), values, sizeof values);
        }
        return repaired;
    });
}

bool HasRepeatedCorner(std::span<const int> corners) {
    if (corners.size() == 3) return corners[0] == corners[1] || corners[1] == corners[2] || corners[2] == corners[0];
    if (corners.size() <= 16) {
        for (auto corner = corners.begin(); corner != corners.end(); ++corner)
            if (std::find(corners.begin(), corner, *corner) != corner) return true;
        return false;
    }
    std::vector<int> sorted(corners.begin(), corners.end());
    std::sort(sorted.begin(), sorted.end());
    return std::adjacent_find(sorted.begin(), sorted.end()) != sorted.end();
}

bool AreBelow(std::span<const int> corners, int end) {
    return std::all_of(corners.begin(), corners.end(), [end](int corner) { return unsigned(corner) < unsigned(end); });
}

/// The first face for which `isBad(face)` holds; the number of faces when there is none.
template <class Test> size_t FindFace(const CFaceList& faces, const Test& isBad) {
    const size_t size = static_cast<size_t>(faces.GetSize());
    std::atomic<size_t> first = size;
    ParallelFor(size, kGrain, [&](size_t begin, size_t end) {
        for (size_t face = begin; face < end; face++) {
            if (!isBad(face)) continue;
            for (size_t found = first; face < found && !first.compare_exchange_weak(found, face);) {
            }
            return;
        }
    });
    return first;
}

void RepairFaces(C3DGeomObject& object, CMeshRepairs& repairs) {
    C3DFaceList& faces = *object.GetFaceList();
    const int points = object.GetPointNbr();
    const size_t size = static_cast<size_t>(faces.GetSize());
    const size_t firstBad = FindFace(faces, [&](size_t face) {
        const auto corners = faces.GetCorners(face);
        return !faces.IsValid(face) || corners.size() < 3 || !AreBelow(corners, points) || HasRepeatedCorner(corners);
    });
    if (firstBad == size) return;
    for (size_t face = firstBad; face < size; face++) {
        const auto corners = faces.GetCorners(face);
        if (corners.size() < 3 || !AreBelow(corners, points)) faces.GetFlags()[face] |= FACE_INVALID;
    }
    object.Clean();
    repairs.faces = size - static_cast<size_t>(object.GetFaceNbr());
    if (repairs.faces > 0) repairs.firstFace = firstBad;
}

/// A channel that has no value for some mesh face says so; one that fits the mesh nowhere goes.
bool RepairChannel(CChannel& channel, const C3DGeomObject& object, CMeshRepairs& repairs) {
    CPointList* values = channel.GetPointList();
    if (!values) return false;
    switch (channel.GetType()) {
    case CHANNEL_UVW: repairs.channelValues += RepairValues(static_cast<CUVWPointList*>(values)->GetPoints()); break;
    case CHANNEL_WEIGHT:
        repairs.channelValues += RepairValues(static_cast<CWeightPointList*>(values)->GetPoints());
        break;
    case CHANNEL_SPEC_NORMAL:
        repairs.channelValues += RepairValues(static_cast<C3DVectorList*>(values)->GetPoints());
        break;
    default: break;
    }

    CFaceList* faces = channel.GetFaceList();
    if (!faces) return values->GetSize() == object.GetPointNbr();
    const C3DFaceList* mesh = object.GetFaceList();
    if (!mesh || faces->GetSize() != mesh->GetSize()) return false;
    const auto isBad = [&](size_t face) {
        const auto corners = faces->GetCorners(face);
        return faces->IsValid(face) &&
               (corners.size() != mesh->GetCorners(face).size() || !AreBelow(corners, values->GetSize()));
    };
    for (size_t face = FindFace(*faces, isBad); face < static_cast<size_t>(faces->GetSize()); face++) {
        if (!isBad(face)) continue;
        CFace cursor;
        faces->GetFace(static_cast<unsigned>(face), cursor);
        cursor.SetSize(0);
        cursor.SetFlags(FACE_SKIPPED);
        repairs.channelFaces++;
    }
    return channel.GetType() != CHANNEL_SPEC_NORMAL || static_cast<CSpecNormalChannel&>(channel).Normalize();
}

/// The places where a face may stand in a hash table, the same for equal faces whatever corner they start from.
class CFaceSlots {
public:
    CFaceSlots(std::span<const int> corners, uint32_t material, size_t points, size_t tableSize)
        : m_mask(tableSize - 1), m_hash(material) {
        const auto lowest = std::min_element(corners.begin(), corners.end());
        m_near = static_cast<size_t>(*lowest) * tableSize / points & ~(kNearSlots - 1);
        for (auto corner = lowest; corner != corners.end(); ++corner) Add(*corner);
        for (auto corner = corners.begin(); corner != lowest; ++corner) Add(*corner);
    }
    /// Neighbouring faces look at the same few places first, so most of the work stays in the processor's cache. Where
    /// these are full the hash spreads the faces, in steps that leave a full stretch of the table at once.
    size_t Next() {
        const size_t probe = m_probe++;
        return (probe < kNearSlots ? m_near + (m_hash + probe) % kNearSlots : m_hash + probe * (m_hash >> 32 | 1)) &
               m_mask;
    }

private:
    static constexpr size_t kNearSlots = 16; // a cache line
    void Add(int corner) {
        m_hash = (m_hash ^ static_cast<uint32_t>(corner)) * 0x9E3779B97F4A7C15;
        m_hash ^= m_hash >> 32;
    }

    size_t m_mask;
    uint64_t m_hash;
    size_t m_near;
    size_t m_probe = 0;
};

/// Whether two faces without repeated corners run through the same ones, from whatever corner they start.
bool AreSameFaces(std::span<const int> a, std::span<const int> b) {
    if (a.size() != b.size()) return false;
    const auto start = std::find(b.begin(), b.end(), a[0]);
    return std::equal(start, b.end(), a.begin()) && std::equal(b.begin(), start, a.begin() + (b.end() - start));
}

}

CMeshRepairs RepairMesh(C3DGeomObject& object) {
    CMeshRepairs repairs;
    if (!object.GetPointList()) object.SetPointList(new C3DPointList); // then no corner is a point
    repairs.coordinates = RepairValues(object.GetPointList()->GetPoints());

    // Channels first: the clean-up of the faces carries them along and must be able to trust them.
    CDependentChannels& channels = *object.GetChannels();
    for (int i = channels.GetSize(); i-- > 0;)
        if (!channels[i]->CanBeRecomputed() && !RepairChannel(*channels[i], object, repairs)) {
            channels.RemoveChannelByIndex(i);
            repairs.channels++;
        }
    if (object.GetFaceList()) RepairFaces(object, repairs);
    if (repairs != CMeshRepairs{}) object.Invalidate(UPDATE_EVERYTHING);
    return repairs;
}

size_t RemoveDoubledFaces(C3DGeomObject& object) {
    C3DFaceList* faces = object.GetFaceList();
    if (!faces || faces->GetSize() < 2) return 0;
    const size_t size = static_cast<size_t>(faces->GetSize());
    const auto materials = faces->GetMaterials();
    const auto getMaterial = [&](size_t face) { return materials.empty() ? 0 : materials[face]; };

    // An open hash table of faces (index + 1) that all cores fill at once. Of equal faces the first one ends up in it,
    // in whatever order they came.
    const size_t tableSize = std::bit_ceil(2 * size);
    CLargeArray<std::atomic<uint32_t>> table(tableSize);
    std::atomic<size_t> doubled = 0;
    const auto enter = [&](size_t face) {
        const auto corners = faces->GetCorners(face);
        const uint32_t mine = static_cast<uint32_t>(face) + 1;
        CFaceSlots slots(corners, getMaterial(face), static_cast<size_t>(object.GetPointNbr()), tableSize);
        while (true) {
            std::atomic<uint32_t>& slot = table[slots.Next()];
            uint32_t other = slot.load(std::memory_order_acquire);
            if (other == 0 && slot.compare_exchange_strong(other, mine)) return;
            if (getMaterial(other - 1) != getMaterial(face) || !AreSameFaces(corners, faces->GetCorners(other - 1)))
                continue;
            while (mine < other && !slot.compare_exchange_weak(other, mine)) {
            }
            std::atomic_ref(faces->GetFlags()[std::max(mine, other) - 1]).fetch_or(FACE_INVALID);
            doubled++;
            return;
        }
    };
    ParallelForEach(size, kGrain, [&](size_t face) {
        if (faces->IsValid(face)) enter(face);
    });
    if (doubled > 0) object.Clean();
    return doubled;
}

void AddMissingLists(C3DGeomObject& object) {
    const bool hasPoints = object.GetPointList();
    if (!hasPoints) object.SetPointList(new C3DPointList);
    // Without points no face is valid, nor any value for its corners.
    if (!(hasPoints && object.GetFaceList()) && object.GetKindOf() != OBJECT_CURVE) object.SetFaceList(new C3DFaceList);
    if (!hasPoints) object.CleanChannels();
}

bool NeedsCleaning(const C3DGeomObject& object) {
    const C3DPointList* points = object.GetPointList();
    const C3DFaceList* faces = object.GetFaceList();
    if (!points || object.IsFlagSet(OBJECT_EMPTY)) return false;
    const size_t size = static_cast<size_t>(points->GetSize());
    if (!faces) return points->GetNumberOfPoints(POINT_REMOVED, true) > 0;

    const auto used = std::make_unique<std::atomic<bool>[]>(size);
    const size_t bad = FindFace(*faces, [&](size_t face) {
        const auto corners = faces->GetCorners(face);
        if (!faces->IsValid(face) || HasRepeatedCorner(corners)) return true;
        for (const int corner : corners) used[static_cast<size_t>(corner)].store(true, std::memory_order_relaxed);
        return false;
    });
    if (bad < static_cast<size_t>(faces->GetSize())) return true;
    return CountParallel(size, [&](size_t begin, size_t end) {
               return static_cast<size_t>(std::count(&used[begin], &used[end], false));
           }) > 0;
}
