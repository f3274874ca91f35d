/*
 * Thins out a block of a triangle mesh by merging points that share an edge, cheapest first. Load
 * renumbers the block's points, works out the edge costs and fills a heap. Contract takes the best
 * edge from it, has it judged, merges the two points and costs the edges around the kept one anew.
 * Each step goes into a log, and Store writes what is left back to the mesh. GatherFaces leaves
 * its result in m_moving and m_collapsing, which judging and merging read, so its last run must
 * have been for the pair at hand.
 */
#include "engine/reduction/ContractionBlock.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <functional>
#include <utility>

namespace {

constexpr uint32_t kNone = ~0u;

// Edges and queue entries are numbers that sort by what is to be contracted first.
// An edge: verdict 2 bits, cost 32, priced 1, neighbour 29. A queue entry: verdict 2, cost 32, age 3, point 27.
constexpr unsigned kVerdictShift = 62, kCostShift = 30, kAgeShift = 27;
constexpr uint64_t kPriced = 1ull << (kCostShift - 1); ///< the cost contains what a broken feature costs
constexpr uint64_t kNeighbour = kPriced - 1, kPoint = (1ull << kAgeShift) - 1;

constexpr uint64_t kStruckOff = ~0ull;

// Maps a float to an unsigned number with the same order: a positive one gets its top bit set, a
// negative one has all its bits inverted. 1.0f (0x3F800000) becomes 0xBF800000, 0.0f becomes
// 0x80000000 and -1.0f (0xBF800000) becomes 0x407FFFFF.
uint32_t ToSortable(float value) {
    const uint32_t bits = std::bit_cast<uint32_t>(value);
    return bits >> 31 ? ~bits : bits | 1u << 31;
}

uint64_t MakeEdge(uint64_t verdict, float cost, uint64_t neighbour) {
    return verdict << kVerdictShift | uint64_t(ToSortable(cost)) << kCostShift | neighbour;
}

// A face owns four slots, its three corners and then its own index, so stepping must skip the
// fourth: after corner 6 comes 4, and before 4 comes 6.
uint32_t NextCorner(uint32_t corner) { return (corner & 3) == 2 ? corner - 2 : corner + 1; }
uint32_t PreviousCorner(uint32_t corner) { return (corner & 3) == 0 ? corner + 2 : corner - 1; }

using Float4 [[gnu::vector_size(16)]] = float;
using Int4 [[gnu::vector_size(16)]] = int;

bool Any(Int4 v) { return (v[0] | v[1] | v[2] | v[3]) != 0; }
float Sum(Float4 v) { return v[0] + v[1] + v[2] + v[3]; }
Float4 Root(Float4 v) { return Float4{std::sqrt(v[0]), std::sqrt(v[1]), std::sqrt(v[2]), std::sqrt(v[3])}; }

template <class Number> struct TVector { // of floats, or of four floats for four vectors side by side
    Number x, y, z;
};
template <class N> TVector<N> operator-(const TVector<N>& a, const TVector<N>& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
template <class N> N Dot(const TVector<N>& a, const TVector<N>& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
template <class N> TVector<N> Cross(const TVector<N>& a, const TVector<N>& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
TVector<float> Position(const CWorkPoint& p) { return {p.x, p.y, p.z}; }

}

// Numbers the points in the order in which the faces first name them and chains each point's
// corners from firstCorner through m_links. `places` maps mesh indices to these numbers and needs
// an entry for every index in the faces.
void CContractionBlock::Load(std::span<const CWorkFace> faces, CLargeArray<uint32_t>& places, float costLimit) {
    m_points.clear();
    m_nodes.clear();
    m_edges.clear();
    m_queue.clear();
    m_mirror.clear();
    m_clock = m_look = 0;
    m_facesLeft = faces.size();
    m_highestCost = -INFINITY;
    m_corners.resize(faces.size() * 4);
    m_links.resize(faces.size() * 4);
    m_nodes.reserve(faces.size() * 9 / 16); // a closed surface has half as many points as faces
    m_points.reserve(faces.size() * 9 / 16);
    for (uint32_t f = 0; f < faces.size(); ++f) {
        for (uint32_t corner = f * 4; corner < f * 4 + 3; ++corner) {
            const uint32_t index = faces[f].point[corner & 3];
            uint32_t& place = places[index];
            // `places` is not cleared between blocks. An entry counts only if it lies within
            // m_nodes and the node there has this very index, which tells leftovers of an earlier
            // block apart.
            if (place >= m_nodes.size() || m_nodes[place].index != index) {
                place = uint32_t(m_nodes.size());
                m_nodes.push_back({.queued = 0,
                                   .firstCorner = kNone,
                                   .edges = 0,
                                   .edgeCount = 0,
                                   .room = 0,
                                   .changed = 0,
                                   .index = index});
                m_points.push_back(m_mesh.points[index]);
            }
            m_corners[corner] = place;
            m_links[corner] = m_nodes[place].firstCorner;
            m_nodes[place].firstCorner = corner;
        }
        m_corners[f * 4 + 3] = faces[f].index;
    }
    m_seen.assign(m_nodes.size(), 0);

    if (!m_mesh.mirror.empty()) LoadMirrorImages(places);

    // Each edge is taken care of by the first of its points, until a contraction keeps the other one.
    m_end = costLimit < kNoLimit ? MakeEdge(Good, costLimit, 0) : kStruckOff;
    for (uint32_t p = 0; p < m_nodes.size(); ++p) {
        CollectNeighbours(p);
        std::erase_if(m_neighbours, [&](uint32_t neighbour) { return neighbour < p; });
        TakeCareOfEdges(p);
        Enqueue(p);
    }
}

// A point whose image exists but lies outside this block gets held, since a contraction here could
// not be repeated on the other side. This has to run after all points have their numbers and
// before edges are collected, because TakeCareOfEdges leaves out held points.
void CContractionBlock::LoadMirrorImages(const CLargeArray<uint32_t>& places) {
    m_mirror.assign(m_nodes.size(), kNone);
    for (uint32_t p = 0; p < m_nodes.size(); ++p) {
        const uint32_t image = m_mesh.mirror[m_nodes[p].index];
        if (image == kNone || m_mesh.points[image].Is(CWorkPoint::Gone)) continue;
        const uint32_t place = places[image];
        if (place < m_nodes.size() && m_nodes[place].index == image)
            m_mirror[p] = place;
        else
            m_points[p].state |= CWorkPoint::Held;
    }
    for (uint32_t p = 0; p < m_nodes.size(); ++p)
        if (m_mirror[p] != kNone && m_points[p].Is(CWorkPoint::Held)) m_points[m_mirror[p]].state |= CWorkPoint::Held;
}

// Packs the surviving faces at the front of `faces` and returns their number; entries behind them
// keep their old contents. The faces are read from m_corners, so writing over `faces` loses
// nothing.
size_t CContractionBlock::Store(std::span<CWorkFace> faces) const {
    for (size_t p = 0; p < m_nodes.size(); ++p) m_mesh.points[m_nodes[p].index] = m_points[p];
    for (size_t p = 0; p < m_mirror.size(); ++p)
        if (m_mirror[p] != kNone) m_mesh.mirror[m_nodes[p].index] = m_nodes[m_mirror[p]].index;
    size_t left = 0;
    for (size_t corner = 0; corner < m_corners.size(); corner += 4) {
        if (m_corners[corner] == kNone) continue;
        const auto index = [&](size_t i) { return m_nodes[m_corners[corner + i]].index; };
        faces[left++] = {{index(0), index(1), index(2)}, m_corners[corner + 3]};
    }
    return left;
}

CContractionStep CContractionBlock::TakeLog() {
    CContractionStep log = m_log; // which takes no more than it needs
    m_log.Clear();
    return log;
}

// Both limits are measured against the log, so steps logged since the last TakeLog count too. A
// step may overshoot them, because a mirrored pair and points left without faces add entries of
// their own.
void CContractionBlock::Contract(size_t facesToRemove, size_t pointsToRemove) {
    while (m_log.facesRemoved < facesToRemove && m_log.contractions.size() < pointsToRemove) {
        const uint32_t point = TakeFirst();
        if (point == kNone) break;
        // ContractPair may enlarge m_edges, so this reference must not be used after it.
        uint64_t& edge = m_edges[m_nodes[point].edges];
        const uint32_t neighbour = edge & kNeighbour;
        CPlacement target = PlacePair(m_points[point], m_points[neighbour], m_rules.lockPosition);
        if (target.cost > m_rules.highestCost) break;

        const uint32_t standing = m_points[point].GetStanding(), other = m_points[neighbour].GetStanding();
        // The point of higher standing stays. Between equals the place decides: the neighbour is
        // the second point given to PlacePair, so AtSecond keeps the neighbour and any other place
        // keeps `point`.
        const bool keepsPoint = standing != other ? standing > other : target.place != CPlacement::AtSecond;
        const CPair pair = keepsPoint ? CPair{neighbour, point} : CPair{point, neighbour};
        CPair image;
        const EMirror mirror = FindMirrorImage(pair, image);
        if (mirror == EMirror::Itself) MirroredCoordinate(target) = m_mesh.mirrorPlane;

        if (!IsAllowed(pair, mirror, image, target, edge)) {
            constexpr size_t kMany = 1000;
            if (m_moving.size() > kMany) PutOffEdges(point, edge);
            Enqueue(point);
            continue;
        }
        m_highestCost = std::max(m_highestCost, target.cost);
        ContractPair(pair, target, false);
        if (mirror == EMirror::Itself) m_points[pair.kept].SetFactor(MOVE_FACTOR_PLANE);
        if (mirror == EMirror::Image) {
            // Reflects the place: with the plane at 1, a coordinate of 4 becomes 1 - 4 + 1 = -2.
            MirroredCoordinate(target) = m_mesh.mirrorPlane - MirroredCoordinate(target) + m_mesh.mirrorPlane;
            GatherFaces(image);
            ContractPair(image, target, true);
        }
    }
}

/// Decides on a contraction and leaves its faces gathered. One that is not allowed now has its edge changed: put off
/// until better ones are done, or struck off until its surroundings change.
bool CContractionBlock::IsAllowed(const CPair& pair, EMirror mirror, const CPair& image, const CPlacement& target,
                                  uint64_t& edge) {
    // An edge without a counterpart beyond the plane is treated like a feature that cannot follow:
    // it has to be priced before it may break the symmetry.
    bool followed = mirror != EMirror::Missing;
    // The image goes first so that the lists hold the faces of `pair` on return. That is also why
    // Contract gathers the image's faces again before merging them.
    if (mirror == EMirror::Image) {
        GatherFaces(image);
        followed = CanFeaturesFollow(image);
    }
    GatherFaces(pair);
    followed = followed && CanFeaturesFollow(pair);
    if (m_collapsing.size() >= m_facesLeft) { // something of the mesh has to stay
        edge = kStruckOff;
        return false;
    }
    if (!followed && !(edge & kPriced)) {
        // Borders, frontiers, seams and symmetry give way only where holding them would bend the surface by as much as
        // the edge is long.
        const auto side = Position(m_points[pair.removed]) - Position(m_points[pair.kept]);
        // A cost of 0.5 on an edge of length 2 becomes 0.5 + 4 = 4.5. The priced bit lets the edge
        // pass this test when it reaches the front again.
        edge = MakeEdge(EVerdict(edge >> kVerdictShift), target.cost + Dot(side, side), edge & kNeighbour) | kPriced;
        return false;
    }
    // An edge whose verdict has changed is sorted in again under the new one. If it comes up once
    // more with the same verdict, whatever sorted ahead of it in the queue has been dealt with,
    // and it is either struck off under autoStop or contracted after all.
    const EVerdict verdict = JudgeFaces(target), known = EVerdict(edge >> kVerdictShift);
    if (verdict == Good) return true;
    if (verdict != known)
        edge = edge << 2 >> 2 | uint64_t(verdict) << kVerdictShift;
    else if (m_rules.autoStop)
        edge = kStruckOff;
    else
        return true; // nothing better is left
    return false;
}

/// Gives all edges of a point the verdict on one of them: judging each takes too long where thousands of faces meet.
void CContractionBlock::PutOffEdges(uint32_t point, uint64_t judged) {
    const uint64_t verdict = judged >> kVerdictShift << kVerdictShift;
    const CNode& node = m_nodes[point];
    for (uint64_t& edge : std::span(m_edges).subspan(node.edges, node.edgeCount))
        edge = judged == kStruckOff ? kStruckOff : std::max(edge, verdict | edge << 2 >> 2);
}

/// Takes the point with the cheapest edge from the queue; that edge comes first among its edges.
uint32_t CContractionBlock::TakeFirst() {
    // Outdated entries are not searched for in the heap. They are passed over on top, where the
    // node's `queued` no longer equals them.
    while (!m_queue.empty()) {
        std::pop_heap(m_queue.begin(), m_queue.end(), std::greater<>());
        const uint64_t entry = m_queue.back();
        m_queue.pop_back();
        const uint32_t point = entry & kPoint;
        const CNode& node = m_nodes[point];
        if (node.queued != entry) continue; // another one came later
        // If the neighbour changed later than this point, the edge is now in the neighbour's care
        // or, with `changed` at kNone, leads to a point that is gone. Enqueue then drops it and
        // queues the next one.
        if (m_nodes[m_edges[node.edges] & kNeighbour].changed <= node.changed) return point;
        Enqueue(point);
    }
    return kNone;
}

/// The distinct points that share a face with this one, of those it may be contracted with.
void CContractionBlock::CollectNeighbours(uint32_t point) {
    m_neighbours.clear();
    // A new stamp empties the set without clearing m_seen. The point is stamped itself so that it
    // does not become its own neighbour. RemoveLonelyPoints relies on the stamps of the latest
    // call.
    m_seen[point] = ++m_look;
    const auto add = [&](uint32_t neighbour) {
        if (m_seen[neighbour] == m_look) return;
        m_seen[neighbour] = m_look;
        m_neighbours.push_back(neighbour);
    };
    for (uint32_t corner = m_nodes[point].firstCorner; corner != kNone; corner = m_links[corner]) {
        if (m_corners[corner] != point) continue;
        add(m_corners[NextCorner(corner)]);
        add(m_corners[PreviousCorner(corner)]);
    }
}

/// Makes a point the one that knows the costs of the edges to its neighbours collected before.
void CContractionBlock::TakeCareOfEdges(uint32_t point) {
    const uint32_t state = m_points[point].state;
    if (state & CWorkPoint::Held) m_neighbours.clear();
    std::erase_if(m_neighbours, [&](uint32_t neighbour) {
        const uint32_t other = m_points[neighbour].state;
        return other & CWorkPoint::Held || !((state | other) & CWorkPoint::Optimisable);
    });
    const uint32_t count = uint32_t(m_neighbours.size());
    if (m_costs.size() < count) m_costs.resize(count);
    ComputePairCosts(m_points.data(), point, m_neighbours.data(), count, m_rules.lockPosition, m_costs.data());

    CNode& node = m_nodes[point];
    // A point keeps its stretch of m_edges while its edges fit. Otherwise it gets a new one at the
    // end with a quarter to spare, 8 edges giving room for 10, and the old stretch lies idle until
    // Load clears them all.
    if (count > node.room) {
        node.edges = uint32_t(m_edges.size());
        node.room = count + count / 4;
        m_edges.resize(m_edges.size() + node.room);
    }
    node.edgeCount = count;
    // Fresh edges carry neither a price nor an earlier verdict, so edges struck off before get
    // another chance in their changed surroundings.
    for (uint32_t i = 0; i < count; ++i) m_edges[node.edges + i] = MakeEdge(Good, m_costs[i], m_neighbours[i]);
}

/// Queues a point by the first of the edges it takes care of, which it puts in front.
void CContractionBlock::Enqueue(uint32_t point) {
    CNode& node = m_nodes[point];
    uint64_t* const edges = m_edges.data() + node.edges;
    node.queued = 0;
    while (node.edgeCount) {
        uint64_t* const first = std::min_element(edges, edges + node.edgeCount);
        if (*first == kStruckOff || m_nodes[*first & kNeighbour].changed > node.changed) { // or the other point has it
            *first = edges[--node.edgeCount];
            continue;
        }
        std::swap(*first, edges[0]);
        // Age and point replace the neighbour and the priced bit in the low 30 bits. Among equal
        // verdicts and costs the lower age goes first, so age 0 at point 9 comes before age 1 at
        // point 2.
        const uint64_t age = m_points[point].state >> CWorkPoint::AgeShift;
        const uint64_t entry = edges[0] >> kCostShift << kCostShift | age << kAgeShift | point;
        // Beyond the cost limit the point stays out of the heap until a contraction gives it new
        // edges.
        if (entry >= m_end) return;
        node.queued = entry;
        m_queue.push_back(entry);
        std::push_heap(m_queue.begin(), m_queue.end(), std::greater<>());
        return;
    }
}

void CContractionBlock::GatherFaces(const CPair& pair) {
    m_moving.clear();
    m_collapsing.clear();
    for (uint32_t corner = m_nodes[pair.removed].firstCorner; corner != kNone; corner = m_links[corner]) {
        if (m_corners[corner] != pair.removed) continue; // the face is gone
        const uint32_t next = m_corners[NextCorner(corner)], previous = m_corners[PreviousCorner(corner)];
        if (next == pair.kept)
            m_collapsing.push_back({corner, NextCorner(corner)});
        else if (previous == pair.kept)
            m_collapsing.push_back({corner, PreviousCorner(corner)});
        else
            m_moving.push_back({corner, next, previous});
    }
    // The removed point's faces come first in m_moving and m_changing counts them: their corners
    // switch to the kept point, while the faces after them already have it.
    m_changing = m_moving.size();
    for (uint32_t corner = m_nodes[pair.kept].firstCorner; corner != kNone; corner = m_links[corner]) {
        if (m_corners[corner] != pair.kept) continue;
        const uint32_t next = m_corners[NextCorner(corner)], previous = m_corners[PreviousCorner(corner)];
        if (next != pair.removed && previous != pair.removed) m_moving.push_back({corner, next, previous});
    }
}

/// Whether the contraction runs along every frontier, seam and border that meets at the removed point, so that the
/// faces on each side find their material and texture at the kept point.
bool CContractionBlock::CanFeaturesFollow(const CPair& pair) const {
    const CWorkPoint& removed = m_points[pair.removed];
    if (removed.GetRank() < RANK_LINE) return true;
    // Contracting along the border takes away one face. With two, the edge runs through the inside
    // and the outline would be pulled off its course.
    if (removed.Is(CWorkPoint::Border) && m_collapsing.size() != 1) return false;
    for (size_t i = 0; i < m_changing; ++i) {
        const uint32_t corner = m_moving[i].corner;
        if (!m_mesh.materials.empty() &&
            std::none_of(m_collapsing.begin(), m_collapsing.end(), [&](const CCollapsingFace& face) {
                return m_mesh.materials[FaceOf(face.removedCorner)] == m_mesh.materials[FaceOf(corner)];
            }))
            return false;
        for (const CWorkChannel& channel : m_mesh.channels) {
            if (channel.kind != CWorkChannel::Texture) continue;
            uint32_t destination = kNone;
            for (const CCollapsingFace& face : m_collapsing) {
                if (!channel.AreAlike(ValueAt(channel, face.removedCorner), ValueAt(channel, corner))) continue;
                const uint32_t value = ValueAt(channel, face.keptCorner);
                if (destination != kNone && !channel.AreAlike(destination, value)) return false;
                destination = value;
            }
            if (destination == kNone) return false;
        }
    }
    return true;
}

// Compares the moving faces before and after, four at a time. Flipped is returned at once and so
// wins over Thin. Without moving faces both sums are 0 and the verdict is Good.
CContractionBlock::EVerdict CContractionBlock::JudgeFaces(const CPlacement& target) const {
    if (!m_rules.compactFaces && !m_rules.preventFlip) return Good;
    // Shape is the normal's length times this factor over the sum of the squared sides. An
    // equilateral triangle of side 1 has a normal of length 0.866, and 0.866 * 3.4641 / 3 is 1.
    constexpr float kShapeFactor = 3.4641016f; // gives an equilateral triangle the shape 1
    constexpr float kFlat = 1e-6f;             // shape of a face whose normal says nothing
    const TVector<Float4> to = {Float4{} + target.x, Float4{} + target.y, Float4{} + target.z};
    Float4 before = {}, after = {};
    bool thin = false;
    const size_t count = m_moving.size();
    for (size_t i = 0; i < count; i += 4) {
        // Past the end the last face is repeated: of 6 faces the second round loads 4, 5, 5, 5,
        // and `used` masks the last two. `thin` needs no mask, because a repeated face only gives
        // the same answer again.
        const auto load = [&](auto pointOf) {
            const CWorkPoint& a = m_points[pointOf(m_moving[i])];
            const CWorkPoint& b = m_points[pointOf(m_moving[std::min(i + 1, count - 1)])];
            const CWorkPoint& c = m_points[pointOf(m_moving[std::min(i + 2, count - 1)])];
            const CWorkPoint& d = m_points[pointOf(m_moving[std::min(i + 3, count - 1)])];
            return TVector<Float4>{{a.x, b.x, c.x, d.x}, {a.y, b.y, c.y, d.y}, {a.z, b.z, c.z, d.z}};
        };
        const auto from = load([&](const CMovingFace& face) { return m_corners[face.corner]; });
        const auto next = load([](const CMovingFace& face) { return face.next; });
        const auto previous = load([](const CMovingFace& face) { return face.previous; });

        const auto base = previous - next, oldSide = from - next, newSide = to - next;
        const auto oldOther = from - previous, newOther = to - previous;
        const auto oldNormal = Cross(base, oldSide), newNormal = Cross(base, newSide);
        const Float4 oldShape = Root(Dot(oldNormal, oldNormal)) * kShapeFactor /
                                (Dot(base, base) + Dot(oldSide, oldSide) + Dot(oldOther, oldOther));
        const Float4 newShape = Root(Dot(newNormal, newNormal)) * kShapeFactor /
                                (Dot(base, base) + Dot(newSide, newSide) + Dot(newOther, newOther));
        const Int4 used = Int4{0, 1, 2, 3} < int(count - i);

        if (m_rules.preventFlip) {
            // The negated comparison also catches the 0 / 0 of a face whose corners all coincide.
            const Int4 flat = used & ~(oldShape >= kFlat);
            if (Any(used & ~flat & (Dot(oldNormal, newNormal) <= 0.0f))) return Flipped;
            if (Any(flat))
                for (size_t k = 0; k < 4; ++k)
                    if (flat[k] && IsTurnedOver(i + k, target)) return Flipped;
        }
        // One face that drops below a fifth of its shape is enough, as from 0.9 to 0.15; otherwise
        // the sum has to drop below half.
        thin |= Any((oldShape > 0.0f) & (newShape < oldShape * 0.2f));
        before += used ? oldShape : Float4{};
        after += used ? newShape : Float4{};
    }
    return m_rules.compactFaces && (thin || Sum(after) < 0.5f * Sum(before)) ? Thin : Good;
}

/// For a face without area: judged by the normal of the next one.
bool CContractionBlock::IsTurnedOver(size_t movingFace, const CPlacement& target) const {
    const CMovingFace& face = m_moving[movingFace];
    const CMovingFace& other = m_moving[(movingFace + 1) % m_moving.size()];
    const auto normal = [&](const CMovingFace& of, const TVector<float>& corner) {
        const auto next = Position(m_points[of.next]);
        return Cross(Position(m_points[of.previous]) - next, corner - next);
    };
    const auto otherNormal = normal(other, Position(m_points[m_corners[other.corner]]));
    return Dot(otherNormal, normal(face, {target.x, target.y, target.z})) < 0;
}

/// Looks for the same edge on the other side of the mirror plane.
CContractionBlock::EMirror CContractionBlock::FindMirrorImage(const CPair& pair, CPair& image) const {
    if (m_mirror.empty()) return EMirror::None;
    image = {m_mirror[pair.removed], m_mirror[pair.kept]};
    if (image.removed == pair.kept) return EMirror::Itself;
    // The contraction then goes ahead alone: there is no second pair, or the removed point is its
    // own image.
    if (image.removed == kNone || image.kept == kNone || image.removed == pair.removed) return EMirror::None;
    if (!m_points[image.removed].Is(CWorkPoint::Optimisable)) return EMirror::None;
    for (uint32_t corner = m_nodes[image.removed].firstCorner; corner != kNone; corner = m_links[corner])
        if (m_corners[corner] == image.removed &&
            (m_corners[NextCorner(corner)] == image.kept || m_corners[PreviousCorner(corner)] == image.kept))
            return EMirror::Image;
    return EMirror::Missing;
}

/// Merges two points whose faces have been gathered.
void CContractionBlock::ContractPair(const CPair& pair, const CPlacement& target, bool follows) {
    CWorkPoint &kept = m_points[pair.kept], &removed = m_points[pair.removed];
    CNode &keptNode = m_nodes[pair.kept], &removedNode = m_nodes[pair.removed];
    // Has to come first: it reads the old positions and corners, and ChangeValues takes the
    // present length of m_log.contractions as the number of the entry added below.
    if (!m_mesh.channels.empty()) MoveValues(pair, target);

    const bool moved = kept.x != target.x || kept.y != target.y || kept.z != target.z;
    // The upper half of a key is the highest cost so far, the lower half a running number. A
    // follower repeats its leader's number, so both sort together: with 5 entries logged, a pair
    // and its image both get 5.
    const uint64_t inLog = follows ? uint32_t(m_log.order.back()) : m_log.order.size();
    m_log.order.push_back(uint64_t(ToSortable(m_highestCost)) << 32 | inLog);
    m_log.contractions.push_back({removedNode.index, keptNode.index, target.x, target.y, target.z, moved, follows,
                                  uint32_t(m_collapsing.size())});
    m_log.facesRemoved += m_collapsing.size();
    m_facesLeft -= m_collapsing.size();

    kept.x = target.x, kept.y = target.y, kept.z = target.z;
    // The quadric of a Coplanar point is left out of the sum: such a kept point takes over the
    // removed one's quadric and loses the mark, and such a removed point adds nothing.
    if (kept.Is(CWorkPoint::Coplanar) && !removed.Is(CWorkPoint::Coplanar)) {
        kept.quadric = removed.quadric;
        kept.state &= ~CWorkPoint::Coplanar;
    } else if (!kept.Is(CWorkPoint::Coplanar) && !removed.Is(CWorkPoint::Coplanar))
        kept.quadric += removed.quadric;
    kept.state += 1u << CWorkPoint::AgeShift;
    removed.state |= CWorkPoint::Gone;

    m_opposite.clear();
    for (const CCollapsingFace& face : m_collapsing) {
        uint32_t* const corners = &m_corners[face.keptCorner & ~3u];
        // The corners' positions in a face add up to 3, so 0 and 2 leave 1 as the one opposite the
        // edge. It must be read before the corners are wiped.
        m_opposite.push_back(corners[3 - (face.keptCorner & 3) - (face.removedCorner & 3)]);
        corners[0] = corners[1] = corners[2] = kNone;
    }
    // The new chain is built from the moving faces alone, so corners of dead faces drop out of it.
    keptNode.firstCorner = kNone;
    for (const CMovingFace& face : m_moving) {
        m_corners[face.corner] = pair.kept;
        m_links[face.corner] = keptNode.firstCorner;
        keptNode.firstCorner = face.corner;
    }
    // The newest clock value hands all edges of the kept point to it, as older copies at its
    // neighbours fail the test in Enqueue. kNone, later than any clock value, does the same for
    // edges to the removed point.
    keptNode.changed = ++m_clock;
    removedNode.changed = kNone;
    removedNode.queued = 0;
    if (!m_mirror.empty()) {
        const uint32_t image = m_mirror[pair.removed];
        // If the two points were each other's image, the kept one becomes its own; otherwise the
        // image is left without a partner.
        if (image != kNone) m_mirror[image] = image == pair.kept ? image : kNone;
        m_mirror[pair.removed] = kNone;
    }

    // The order matters: RemoveLonelyPoints needs the stamps set here, and TakeCareOfEdges filters
    // the neighbours collected here.
    CollectNeighbours(pair.kept);
    RemoveLonelyPoints(pair);
    TakeCareOfEdges(pair.kept);
    Enqueue(pair.kept);
}

/// Notes which points lost their last face: one opposite the contracted edge, or the kept point itself.
void CContractionBlock::RemoveLonelyPoints(const CPair& pair) {
    if (m_moving.empty()) m_opposite.push_back(pair.kept);
    for (const uint32_t point : m_opposite) {
        CWorkPoint& lonely = m_points[point];
        // A stamped point still shares a face with the kept one. The kept point is always stamped,
        // so for it the stamp proves nothing and its corners are searched.
        if ((m_seen[point] == m_look && point != pair.kept) || lonely.Is(CWorkPoint::Held | CWorkPoint::Gone)) continue;
        bool hasFace = false;
        for (uint32_t corner = m_nodes[point].firstCorner; corner != kNone && !hasFace; corner = m_links[corner])
            hasFace = m_corners[corner] == point;
        if (hasFace) continue;
        lonely.state |= CWorkPoint::Gone;
        m_nodes[point].changed = kNone;
        m_nodes[point].queued = 0;
        const uint32_t index = m_nodes[point].index;
        // Repeating the last key ties the entry to its contraction. It names one index twice and
        // removes no face, yet counts towards pointsToRemove.
        m_log.order.push_back(m_log.order.back());
        m_log.contractions.push_back({index, index, lonely.x, lonely.y, lonely.z, false, true, 0});
    }
}

/// Notes where a position lies in the plane of a face: its corners' weights there, which are negative outside the face.
void CContractionBlock::LocateInFace(uint32_t corner, const CPlacement& target) {
    const auto origin = Position(m_points[m_corners[corner]]);
    const auto a = Position(m_points[m_corners[NextCorner(corner)]]) - origin;
    const auto b = Position(m_points[m_corners[PreviousCorner(corner)]]) - origin;
    const auto offset = TVector<float>{target.x, target.y, target.z} - origin;
    const float aa = Dot(a, a), ab = Dot(a, b), bb = Dot(b, b), oa = Dot(offset, a), ob = Dot(offset, b);
    const float area = aa * bb - ab * ab;
    // `area` is the square of twice the face's area. Measuring it against the sides makes the test
    // independent of scale, and the negation also turns away values that are not numbers.
    if (!(area > 1e-8f * aa * bb)) return;
    // With a = (2, 0), b = (0, 2) and offset = (1, 0.5), `area` is 16, next is 2 * 4 / 16 = 0.5,
    // previous is 1 * 4 / 16 = 0.25 and own is 0.25. The smallest weight is the fit.
    const float next = (oa * bb - ob * ab) / area, previous = (ob * aa - oa * ab) / area, own = 1 - next - previous;
    m_located.push_back({corner, std::min({own, next, previous}), {own, next, previous}});
}

/// The corners that move from the removed to the kept point take up the values there; and where the kept point moves,
/// all values there become those that the faces had at its new place.
void CContractionBlock::MoveValues(const CPair& pair, const CPlacement& target) {
    const CWorkPoint& kept = m_points[pair.kept];
    m_located.clear();
    // If the kept point stays where it is, m_located remains empty and ChangeValues leaves the
    // heirs' values as they are.
    if (kept.x != target.x || kept.y != target.y || kept.z != target.z) {
        for (const CCollapsingFace& face : m_collapsing) LocateInFace(face.removedCorner, target);
        for (const CMovingFace& face : m_moving) LocateInFace(face.corner, target);
        // The better a face holds the place, the sooner it is asked.
        std::sort(m_located.begin(), m_located.end(), [](const CLocated& a, const CLocated& b) {
            return a.fit != b.fit ? a.fit > b.fit : a.corner < b.corner;
        });
    }
    for (uint32_t c = 0; c < m_mesh.channels.size(); ++c) {
        FindHeirs(m_mesh.channels[c]);
        ChangeValues(c);
    }
}

/// Lists the values at the two points with those that take their place.
void CContractionBlock::FindHeirs(CWorkChannel& channel) {
    m_heirs.clear();
    // These faces go first because AddHeir keeps the first heir a value gets: here the value at
    // the removed corner passes to the one at the kept corner of the same face.
    for (const CCollapsingFace& face : m_collapsing) {
        const uint32_t value = ValueAt(channel, face.removedCorner), heir = ValueAt(channel, face.keptCorner);
        if (channel.kind != CWorkChannel::Normal || channel.AreAlike(value, heir)) // creases stay
            AddHeir(channel, value, heir);
    }
    // A value not listed yet joins the heir of an alike one only in a face of the removed point.
    // Failing that, and in faces of the kept point, it becomes its own heir.
    for (size_t i = 0; i < m_moving.size(); ++i) {
        const uint32_t value = ValueAt(channel, m_moving[i].corner);
        if (FindHeir(channel, value)) continue;
        constexpr size_t kMany = 64; // where more values meet, comparing all would take too long
        const auto end =
            i < m_changing ? m_heirs.begin() + ptrdiff_t(std::min(m_heirs.size(), kMany)) : m_heirs.begin();
        const auto alike = std::find_if(m_heirs.begin(), end,
                                        [&](const CHeir& other) { return channel.AreAlike(other.value, value); });
        AddHeir(channel, value, alike != end ? alike->heir : value);
    }
}

void CContractionBlock::AddHeir(CWorkChannel& channel, uint32_t value, uint32_t heir) {
    if (value == kNone || heir == kNone || FindHeir(channel, value)) return;
    const uint32_t place = uint32_t(m_heirs.size());
    // `places` may hold numbers from earlier contractions, so each is checked against m_heirs
    // before use. `first` is the earliest entry with the same heir: after 7 to 3 at place 0, 9 to
    // 3 gets 0 as well.
    uint32_t& first = channel.places[heir].asHeir;
    if (first >= place || m_heirs[first].heir != heir) first = place;
    channel.places[value].asValue = place;
    m_heirs.push_back({value, heir, first});
}

const CContractionBlock::CHeir* CContractionBlock::FindHeir(const CWorkChannel& channel, uint32_t value) const {
    if (value == kNone) return nullptr;
    const uint32_t place = channel.places[value].asValue;
    return place < m_heirs.size() && m_heirs[place].value == value ? &m_heirs[place] : nullptr;
}

void CContractionBlock::ChangeValues(uint32_t index) {
    CWorkChannel& channel = m_mesh.channels[index];
    const uint32_t contraction = uint32_t(m_log.contractions.size());
    const size_t begin = m_log.values.size();
    size_t open = 0;
    for (const CHeir& heir : m_heirs) {
        // Only the first entry of each heir is its own `first`, so this counts the different
        // heirs, and the search below can end once each has been read.
        open += &m_heirs[heir.first] == &heir;
        m_log.values.push_back({contraction, index, heir.value, heir.heir, channel.values[heir.heir]});
    }

    // All are read before any is changed.
    for (const CLocated& face : m_located) {
        if (open == 0) break;
        const CHeir* const own = FindHeir(channel, ValueAt(channel, face.corner));
        // m_located is sorted by fit, so the first face found for an heir is the best one and
        // later ones are passed over.
        if (!own || std::exchange(m_heirs[own->first].isRead, true)) continue;
        uint32_t values[] = {face.corner, NextCorner(face.corner), PreviousCorner(face.corner)};
        for (uint32_t& value : values) value = ValueAt(channel, value);
        for (uint32_t& value : values) value = value != kNone ? value : values[0];
        m_log.values[begin + own->first].value = channel.Mix(values, face.weights);
        --open;
    }
    for (size_t i = 0; i < m_heirs.size(); ++i) {
        const CHeir& heir = m_heirs[i];
        // `first` never lies behind its entry, so its value is final here and all entries with one
        // heir end up with the same result.
        m_log.values[begin + i].value = m_log.values[begin + heir.first].value;
        channel.heirs[heir.value] = heir.heir;
        channel.values[heir.heir] = m_log.values[begin + i].value;
    }
}
