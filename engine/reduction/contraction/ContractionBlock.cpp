/*
 * Reduces a set of faces by contracting the cheapest edge again and again. Load copies the points
 * and builds corner lists, edge lists and a queue in which a point waits with its cheapest edge.
 * Contract takes the first point, has the pair checked, merges it and renews the edges around it.
 * Outdated edges are not searched for: the `changed` numbers reveal them when they come up. Load
 * has to come first, and the mesh gets the changed points only from Store. TakeLog hands out the
 * steps so far and starts the counts that limit Contract anew.
 */
#include "engine/reduction/contraction/ContractionBlock.h"

#include "engine/reduction/Texts.h"
#include "zortools/foundation/text/UserTexts.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <utility>

// Keeps a reference to the mesh, which has to outlive the block, but a copy of the rules.
CContractionBlock::CContractionBlock(CWorkMesh& mesh, const CContractionRules& rules) : m_mesh(mesh), m_rules(rules) {
    constexpr size_t kAroundAnEdge = 16; // growing to that step by step would be much of the work on a small mesh
    m_neighbours.reserve(kAroundAnEdge);
    // Resized, not reserved, since TakeCareOfEdges has the costs written through a plain pointer.
    m_costs.resize(kAroundAnEdge);
    m_opposite.reserve(2);
}

void CContractionBlock::Load(std::span<const CWorkFace> faces, CLargeArray<uint32_t>& places, float costLimit) {
    m_points.clear();
    m_nodes.clear();
    m_edges.clear();
    m_mirror.clear();
    m_clock = m_look = 0;
    m_facesLeft = faces.size();
    m_facesElsewhere = m_mesh.faces.size() - faces.size();
    m_highestCost = 0;
    m_waitingPinches = 0;
    m_corners.resize(faces.size() * 4);
    m_links.resize(faces.size() * 4);
    // A closed surface has half as many points as faces, and three edges for each.
    const size_t points = m_facesElsewhere > 0 ? faces.size() * 9 / 16 : std::min(m_mesh.points.size(), faces.size());
    // 1600 faces of a part give room for 900 points, an eighth more than the 800 of a closed
    // surface, and for 4500 edges.
    m_nodes.reserve(points);
    m_points.reserve(points);
    m_edges.reserve(points * 5);
    for (uint32_t f = 0; f < faces.size(); ++f) {
        for (uint32_t corner = f * 4; corner < f * 4 + 3; ++corner) {
            const uint32_t index = faces[f].point[corner & 3];
            uint32_t& place = places[index];
            // An entry in `places` may be left over from another load, so it counts only if the
            // node there has the same index. That is why the array need not be cleared in between.
            if (place >= m_nodes.size() || m_nodes[place].index != index) {
                place = uint32_t(m_nodes.size());
                m_nodes.push_back(
                    {.firstCorner = kNone, .edges = 0, .edgeCount = 0, .room = 0, .changed = 0, .index = index});
                m_points.push_back(m_mesh.points[index]);
                // The count of waiting pinches starts at 0, and ContractPair subtracts one for
                // each flag it meets, so no flag may come in from the mesh.
                m_points.back().state &= ~CWorkPoint::Pinching;
            }
            m_corners[corner] = place;
            // The corner goes to the front of its point's list, which ends with kNone.
            m_links[corner] = m_nodes[place].firstCorner;
            m_nodes[place].firstCorner = corner;
        }
        m_corners[f * 4 + 3] = faces[f].index;
    }
    // Has to come before the first edge is made, as an edge holds its neighbour's place in this
    // block.
    if (m_nodes.size() > CEdge::kMostPoints) throw std::runtime_error(ToUtf8(LoadStringW(TEXT_TOO_MANY_AT_ONCE)));
    m_seen.assign(m_nodes.size(), 0);

    if (!m_mesh.mirror.empty()) LoadMirrorImages(places);
    FindHubs();

    // Each edge is taken care of by the first of its points, until a contraction keeps the other one.
    m_end = costLimit < kNoLimit ? CEdge(costLimit, 0) : CEdge::StruckOff();
    m_queue.Reset(m_nodes.size());
    // A point collects only neighbours with higher places, so an edge is listed once. Hubs are let
    // through whatever their place, because they list no edges themselves. With points 3 and 7,
    // the edge stands at 3; if 3 is a hub, it stands at 7.
    for (uint32_t p = 0; p < m_nodes.size(); ++p) {
        if (IsHub(p)) continue;
        CollectNeighbours(p, p);
        TakeCareOfEdges(p);
        m_queue.Place(p, FindFirstEdge(p));
    }
    m_queue.Build();
}

void CContractionBlock::LoadMirrorImages(const CLargeArray<uint32_t>& places) {
    m_mirror.assign(m_nodes.size(), kNone);
    for (uint32_t p = 0; p < m_nodes.size(); ++p) {
        if (m_points[p].Is(CWorkPoint::Held)) continue; // its image may be another block's business
        const uint32_t image = m_mesh.mirror[m_nodes[p].index];
        if (image == kNone || m_mesh.points[image].Is(CWorkPoint::Gone)) continue;
        const uint32_t place = places[image];
        // An image that is elsewhere or held, but Optimisable, could still move on its own, so
        // this point is held as well. If the image is locked, the point stays free and has no
        // entry in m_mirror.
        if (place < m_nodes.size() && m_nodes[place].index == image && !m_mesh.points[image].Is(CWorkPoint::Held))
            m_mirror[p] = place;
        else if (m_mesh.points[image].Is(CWorkPoint::Optimisable)) // or there is nothing to wait for
            m_points[p].state |= CWorkPoint::Held;
    }
}

/// In a part of a mesh, some of a hub's faces lie elsewhere, which holds it anyway. With symmetry, a hub has no edges
/// at all until nothing else can go.
void CContractionBlock::FindHubs() {
    constexpr uint32_t kFacesAtHub = 1000;
    m_hubs.clear();
    if (m_facesElsewhere > 0 || m_facesLeft <= kFacesAtHub) return;
    std::vector<uint32_t> faces(m_nodes.size());
    for (uint32_t corner = 0; corner < m_corners.size(); ++corner) {
        if ((corner & 3) == 3) continue; // the face's index
        const uint32_t point = m_corners[corner];
        // Comparing with == adds a point once, however many faces follow. The entry copies the
        // point before it is locked below, so that Release can give it back its freedom.
        if (++faces[point] == kFacesAtHub && !m_points[point].Is(CWorkPoint::Held))
            m_hubs.push_back({point, false, m_points[point]});
    }
    for (CHub& hub : m_hubs) {
        CWorkPoint& point = m_points[hub.point];
        m_nodes[hub.point].edges = kNone;
        m_nodes[hub.point].room = uint32_t(&hub - m_hubs.data());
        if (!m_mirror.empty()) {
            point.state |= CWorkPoint::Held;
            continue;
        }
        uint32_t ends = 0; // each neighbour comes twice, unless a border ends there
        // Around a closed ring a, b, c the faces give a^b, b^c and c^a, together 0. Without the
        // last face a^c is left, which is not 0.
        for (uint32_t corner = m_nodes[hub.point].firstCorner; corner != kNone; corner = m_links[corner])
            ends ^= m_corners[NextCorner(corner)] ^ m_corners[PreviousCorner(corner)];
        hub.isOnBorder = ends != 0;
        // The hub itself may no longer move, but TakeCareOfEdges still accepts an edge of which
        // one point is Optimisable, so neighbours can go on merging into it.
        point.state &= ~CWorkPoint::Optimisable;
        point.SetFactor(MOVE_FACTOR_LOCKED);
        point.SetLeeway(CLeeway::None());
        point.quadric.Init(); // what has gone to it before is no part of the next one's price
    }
}

void CContractionBlock::Release(const CHub& hub) {
    m_points[hub.point] = hub.released;
    // With edges no longer kNone, IsHub is false from here on. A room of 0 makes RenewEdges fetch
    // a new range in m_edges, and the new `changed` number outdates the edges that the neighbours
    // had to this point.
    m_nodes[hub.point].edges = m_nodes[hub.point].room = 0;
    RenewEdges(hub.point);
}

/// False if there are none.
bool CContractionBlock::ReleaseHubs() {
    // Contract may have released a hub already, whose entry stays in the list, hence the check
    // with IsHub. As the list is emptied here, the next call returns false, which ends the loop in
    // Contract.
    const std::vector<CHub> hubs = std::exchange(m_hubs, {});
    for (const CHub& hub : hubs)
        if (IsHub(hub.point) && !m_points[hub.point].Is(CWorkPoint::Gone)) Release(hub);
    return !hubs.empty();
}

// Gone points are written back, too, with their state. Faces move up over those that are gone: of
// three with the second one gone, the third lands in place 1 and 2 is returned. Writing never
// overtakes the faces counted, so the span needs no more room than was loaded.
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

// m_highestCost is not reset, so that the costs noted in later steps never fall below those handed
// out before.
CContractionStep CContractionBlock::TakeLog() {
    CContractionStep log = m_log; // which takes no more than it needs
    m_log.Clear();
    return log;
}

void CContractionBlock::Contract(size_t facesToRemove, size_t pointsToRemove) {
    CPair pair, image;
    // Both limits count from the last TakeLog and are looked at only between contractions. With 99
    // of 100 faces gone, a pair and its mirror image that take two faces each end at 103.
    while (m_log.facesRemoved < facesToRemove && m_log.contractions.size() < pointsToRemove) {
        const uint32_t point = FindFirst();
        // Hubs are freed only when no other edge is left within the limits; then the search starts
        // again with their edges.
        if (point == kNone || m_edges[m_nodes[point].edges].GetCost() > m_rules.GetHighestCost()) {
            if (ReleaseHubs()) continue;
            m_queue.Reset(0);
            break;
        }
        // A reference into m_edges, which RenewEdges may reallocate. It must not be used after
        // Release or ContractPair.
        CEdge& edge = m_edges[m_nodes[point].edges];
        const uint32_t neighbour = edge.GetNeighbour();
        pair.target = PlacePair(m_points[point], m_points[neighbour], m_rules.lockPosition);
        if (GetError(pair.target, m_points[point], m_points[neighbour]) > m_rules.highestError) {
            // A struck off edge falls out of the list in FindFirstEdge. It is judged again only
            // when RenewEdges collects the edges of one of its points anew.
            edge = CEdge::StruckOff();
            Enqueue(point);
            continue;
        }

        // The point of higher standing survives. If both are equal, it is the one the target lies
        // at, or the first when the target lies at neither.
        const uint32_t standing = m_points[point].GetStanding(), other = m_points[neighbour].GetStanding();
        const bool keepsPoint = standing != other ? standing > other : pair.target.place != CPlacement::AtSecond;
        pair.removed = keepsPoint ? neighbour : point, pair.kept = keepsPoint ? point : neighbour;
        if (IsHub(pair.kept)) {
            constexpr size_t kFew = 20;
            DropGoneFaces(pair.kept);
            // A hub with fewer than 20 faces left becomes an ordinary point. The waiting point
            // needs no Enqueue here: its edge to the former hub is outdated now, which FindFirst
            // notices.
            if (CountFaces(pair.kept, kFew) < kFew) {
                Release(GetHub(pair.kept));
                continue;
            }
        }
        const EMirror mirror = FindMirrorImage(pair, image);
        // An edge across the mirror plane shrinks to a point on it, or the two halves would no
        // longer match.
        if (mirror == EMirror::Itself) MirroredCoordinate(pair.target) = m_mesh.mirrorPlane;

        // A refusal has changed the edge's cost or struck it off, so the point has to be queued
        // anew with whatever is cheapest now.
        if (!Admit(pair, mirror, image, edge)) {
            constexpr size_t kMany = 300;
            if (pair.moving.size() > kMany) PutOffEdges(point, edge);
            Enqueue(point);
            continue;
        }
        m_highestCost = std::max(m_highestCost, pair.target.cost);
        ContractPair(pair, false);
        if (mirror == EMirror::Itself) {
            m_points[pair.kept].SetFactor(MOVE_FACTOR_PLANE);
            m_points[pair.kept].SetLeeway(CLeeway::None());
        }
        if (mirror == EMirror::Image) {
            image.target = pair.target;
            // Twice the plane less the coordinate: with the plane at 2, a target at 5 gives 2 - 5
            // + 2 = -1.
            MirroredCoordinate(image.target) =
                m_mesh.mirrorPlane - MirroredCoordinate(pair.target) + m_mesh.mirrorPlane;
            if (const CWorkPoint& kept = m_points[image.kept]; !kept.Is(CWorkPoint::Optimisable))
                image.target.x = kept.x, image.target.y = kept.y, image.target.z = kept.z; // only nearly mirrored
            image.movement = pair.movement;
            // The faces gathered in Admit may be out of date, since the first contraction can have
            // changed or removed some of them.
            GatherFaces(image);
            ContractPair(image, true);
        }
    }
}

/// The point with the cheapest edge, which comes first among its edges; kNone when no point waits.
uint32_t CContractionBlock::FindFirst() {
    while (m_queue.GetFirst().Waits()) {
        const uint32_t point = m_queue.GetFirst().GetPoint();
        const CNode& node = m_nodes[point];
        // The neighbour was renewed later than this point, say 7 against 4, so it lists the edge
        // itself and the copy here is void. Enqueue drops it and finds the next one.
        if (m_nodes[m_edges[node.edges].GetNeighbour()].changed <= node.changed) return point;
        Enqueue(point);
    }
    return kNone;
}

/// The distinct points from `first` on that share a face with this one, and all hubs that do.
void CContractionBlock::CollectNeighbours(uint32_t point, uint32_t first) {
    m_neighbours.clear();
    // A new number for each search makes all older marks in m_seen void without clearing them.
    m_seen[point] = ++m_look;
    const auto add = [&](uint32_t neighbour) {
        if ((neighbour < first && !IsHub(neighbour)) || m_seen[neighbour] == m_look) return;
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
    // Edges with a held point are left out, and so are those between two points that are both
    // locked.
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
    // A list that outgrows its room moves to the end of m_edges with a quarter to spare: 8 edges
    // get room for 10. The old range lies idle until the next Load.
    if (count > node.room) {
        node.edges = uint32_t(m_edges.size());
        node.room = count + count / 4;
        m_edges.resize(m_edges.size() + node.room);
    }
    node.edgeCount = count;
    for (uint32_t i = 0; i < count; ++i) m_edges[node.edges + i] = CEdge(m_costs[i], m_neighbours[i]);
}

/// Makes a point the one that knows all its edges, at what they cost now.
void CContractionBlock::RenewEdges(uint32_t point) {
    // The new number is higher than that of any point still there, so the copies of these edges at
    // the neighbours become void. It has to be set before Enqueue, which compares it.
    m_nodes[point].changed = ++m_clock;
    CollectNeighbours(point, 0);
    TakeCareOfEdges(point);
    Enqueue(point);
}

/// Puts the first of the edges a point takes care of in front, and returns what the point waits with.
CQueueEntry CContractionBlock::FindFirstEdge(uint32_t point) {
    CNode& node = m_nodes[point];
    CEdge* const edges = m_edges.data() + node.edges;
    while (node.edgeCount) {
        CEdge first = edges[0];
        for (uint32_t i = 1; i < node.edgeCount; ++i) CEdge::Sort(first, edges[i]);
        edges[0] = first;
        if (first != CEdge::StruckOff() && m_nodes[first.GetNeighbour()].changed <= node.changed)
            return first < m_end ? CQueueEntry(first, m_points[point].GetAge(), point) : CQueueEntry();
        // Reached with an outdated edge, or with one struck off. The last edge fills the gap, and
        // the search for the cheapest starts over.
        edges[0] = edges[--node.edgeCount]; // the other point has it
    }
    return {};
}

void CContractionBlock::GatherFaces(CPair& pair) const {
    pair.moving.clear();
    pair.collapsing.clear();
    const auto gather = [&](uint32_t point, uint32_t other) {
        for (uint32_t corner = m_nodes[point].firstCorner; corner != kNone; corner = m_links[corner]) {
            // Corners of collapsed faces stay linked and hold kNone, so a walk passes over them to
            // those behind.
            if (m_corners[corner] != point) continue; // the face is gone
            const CMovingFace face = {corner, m_corners[NextCorner(corner)], m_corners[PreviousCorner(corner)]};
            if (face.next != other && face.previous != other)
                pair.moving.push_back(face);
            else if (point == pair.removed)
                pair.collapsing.push_back({corner, face.next == other ? NextCorner(corner) : PreviousCorner(corner)});
        }
    };
    // The removed point goes first, so that `changing` divides the list into its faces and those
    // of the kept point. A face with both points is met from both sides but noted only here.
    gather(pair.removed, pair.kept);
    pair.changing = pair.moving.size();
    if (!IsHub(pair.kept)) gather(pair.kept, pair.removed);
}

/// Looks for the same edge on the other side of the mirror plane. What is locked there on its own stays as it is.
CContractionBlock::EMirror CContractionBlock::FindMirrorImage(const CPair& pair, CPair& image) const {
    if (m_mirror.empty()) return EMirror::None;
    image.removed = m_mirror[pair.removed], image.kept = m_mirror[pair.kept];
    const auto isLocked = [&](uint32_t point) { return !m_points[point].Is(CWorkPoint::Optimisable); };
    // The two points are images of one another. They can meet on the plane only if the kept one
    // may move.
    if (image.removed == pair.kept) return isLocked(pair.kept) ? EMirror::None : EMirror::Itself;
    // Without an image for both points, or with the removed point on the plane as its own image,
    // the pair is contracted alone.
    if (image.removed == kNone || image.kept == kNone || image.removed == pair.removed) return EMirror::None;
    if (isLocked(image.removed) || (isLocked(image.kept) && !isLocked(pair.kept))) return EMirror::None;
    for (uint32_t corner = m_nodes[image.removed].firstCorner; corner != kNone; corner = m_links[corner])
        if (m_corners[corner] == image.removed &&
            (m_corners[NextCorner(corner)] == image.kept || m_corners[PreviousCorner(corner)] == image.kept))
            return EMirror::Image;
    // Both images exist, but no face joins them. Admit treats this like a border or seam that
    // cannot follow: it makes the edge dearer and does not forbid it.
    return EMirror::Missing;
}

/// Merges two points whose faces have been gathered.
void CContractionBlock::ContractPair(CPair& pair, bool follows) {
    const CPlacement& target = pair.target;
    CWorkPoint &kept = m_points[pair.kept], &removed = m_points[pair.removed];
    CNode &keptNode = m_nodes[pair.kept], &removedNode = m_nodes[pair.removed];
    // Comes first, while both points still have their old positions and the corners still tell
    // which face belongs to which point.
    if (!m_mesh.channels.empty()) MoveValues(pair);

    const bool moved = kept.x != target.x || kept.y != target.y || kept.z != target.z;
    // The upper half of an entry is the cost, the lower half the number of the contraction that
    // leads. A follower repeats its leader's number: if that is 5, so is the follower's, and the
    // two stay together when sorted.
    const uint64_t inLog = follows ? uint32_t(m_log.order.back()) : m_log.order.size();
    m_log.order.push_back(uint64_t(ToSortable(m_highestCost)) << 32 | inLog);
    m_log.contractions.push_back({removedNode.index, keptNode.index, target.x, target.y, target.z, pair.movement, moved,
                                  follows, uint32_t(pair.collapsing.size())});
    m_log.facesRemoved += pair.collapsing.size();
    m_log.pinches |= pair.pinches;
    m_facesLeft -= pair.collapsing.size();

    kept.x = target.x, kept.y = target.y, kept.z = target.z;
    const bool isAtHub = IsHub(pair.kept);
    // A hub collects the planes in `released`, so that its own quadric stays empty and does not
    // raise the price of the next edge.
    CWorkPoint& heir = isAtHub ? GetHub(pair.kept).released : kept;
    if (heir.Is(CWorkPoint::Coplanar) && !removed.Is(CWorkPoint::Coplanar)) {
        heir.quadric = removed.quadric;
        heir.state &= ~CWorkPoint::Coplanar;
    } else if (!heir.Is(CWorkPoint::Coplanar) && !removed.Is(CWorkPoint::Coplanar))
        heir.quadric += removed.quadric;
    kept.GrowOlder();
    for (CWorkPoint* const point : {&kept, &removed}) { // which have other surroundings now
        m_waitingPinches -= point->Is(CWorkPoint::Pinching);
        point->state &= ~CWorkPoint::Pinching;
    }
    removed.state |= CWorkPoint::Gone;

    m_opposite.clear();
    for (const CCollapsingFace& face : pair.collapsing) {
        // Clears the three points from the start of the face, for corner 9 from 8 on. The third
        // point has to be read after this line but before they are cleared.
        uint32_t* const corners = &m_corners[face.keptCorner & ~3u];
        m_opposite.push_back(m_corners[face.GetThirdCorner()]);
        corners[0] = corners[1] = corners[2] = kNone;
    }
    // The list is built anew from the moving faces, which leaves the collapsed ones out. For a hub
    // only the faces that change were gathered, so they are put in front of its list.
    if (!isAtHub) keptNode.firstCorner = kNone;
    for (const CMovingFace& face : pair.moving) {
        m_corners[face.corner] = pair.kept;
        m_links[face.corner] = keptNode.firstCorner;
        keptNode.firstCorner = face.corner;
    }
    // The highest number there is: every edge to this point is outdated from now on.
    removedNode.changed = kNone;
    m_queue.Change(pair.removed, {});
    if (!m_mirror.empty()) {
        const uint32_t image = m_mirror[pair.removed];
        // If the pair were images of one another, the kept point becomes its own image. Otherwise
        // the image of the removed point loses its partner.
        if (image != kNone) m_mirror[image] = image == pair.kept ? image : kNone;
        m_mirror[pair.removed] = kNone;
    }

    if (isAtHub) {
        // Before the neighbours are added, so that points found lonely are not renewed. The hub
        // lists no edges, so each point around the changed faces has to renew its own; sorting and
        // unique keep one from being renewed twice.
        RemoveLonelyPoints(pair);
        for (const CMovingFace& face : pair.moving) m_opposite.insert(m_opposite.end(), {face.next, face.previous});
        std::ranges::sort(m_opposite);
        m_opposite.erase(std::ranges::unique(m_opposite).begin(), m_opposite.end());
        for (const uint32_t point : m_opposite)
            if (!IsHub(point) && !m_points[point].Is(CWorkPoint::Gone)) RenewEdges(point);
        return;
    }
    RenewEdges(pair.kept);
    // After RenewEdges, which would otherwise give a kept point without faces a valid `changed`
    // number again.
    RemoveLonelyPoints(pair);
}

/// Takes the faces that are gone from the front of a point's list, for good: a hub loses thousands.
void CContractionBlock::DropGoneFaces(uint32_t point) {
    uint32_t& first = m_nodes[point].firstCorner;
    while (first != kNone && m_corners[first] != point) first = m_links[first];
}

/// Notes which points lost their last face: one opposite the contracted edge, or the kept point itself.
void CContractionBlock::RemoveLonelyPoints(const CPair& pair) {
    if (pair.moving.empty()) m_opposite.push_back(pair.kept);
    for (const uint32_t point : m_opposite) {
        CWorkPoint& lonely = m_points[point];
        if (lonely.Is(CWorkPoint::Abroad | CWorkPoint::Gone)) continue;
        // Faces in other blocks may still use a held point, and the list here does not show them.
        if (lonely.Is(CWorkPoint::Held) && m_facesElsewhere > 0) continue;
        DropGoneFaces(point);
        if (m_nodes[point].firstCorner != kNone) continue;
        lonely.state |= CWorkPoint::Gone;
        m_nodes[point].changed = kNone;
        m_queue.Change(point, {});
        const uint32_t index = m_nodes[point].index;
        // Repeats the last entry, so that the point goes together with the contraction that left
        // it alone. It is logged as merged with itself and without faces, yet it counts towards
        // the limit on points in Contract.
        m_log.order.push_back(m_log.order.back());
        m_log.contractions.push_back({index, index, lonely.x, lonely.y, lonely.z, 0, false, true, 0});
    }
}
