// The half of CContractionBlock that decides whether a contraction may be done now.

#include "engine/reduction/contraction/ContractionBlock.h"
#include "engine/reduction/workmesh/SmallVector.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstring>
#include <utility>

namespace {

using Float4 [[gnu::vector_size(16)]] = float;
using Int4 [[gnu::vector_size(16)]] = int;

bool Any(Int4 v) {
    using Long2 [[gnu::vector_size(16)]] = long long;
    const Long2 halves = Long2(v);
    return (halves[0] | halves[1]) != 0;
}
/// The position of a point and what follows it there.
Float4 LoadPosition(const CWorkPoint& point) {
    static_assert(offsetof(CWorkPoint, x) + sizeof(Float4) <= sizeof(CWorkPoint));
    Float4 v;
    std::memcpy(&v, &point, sizeof(v));
    return v;
}
/// The positions of four points side by side.
TSmallVector<Float4> Positions(const CWorkPoint& a, const CWorkPoint& b, const CWorkPoint& c, const CWorkPoint& d) {
    const Float4 one = LoadPosition(a), two = LoadPosition(b), three = LoadPosition(c), four = LoadPosition(d);
    const Float4 front = __builtin_shufflevector(one, two, 0, 4, 1, 5);
    const Float4 back = __builtin_shufflevector(three, four, 0, 4, 1, 5);
    return {__builtin_shufflevector(front, back, 0, 1, 4, 5), __builtin_shufflevector(front, back, 2, 3, 6, 7),
            __builtin_shufflevector(__builtin_shufflevector(one, two, 2, 6, 2, 6),
                                    __builtin_shufflevector(three, four, 2, 6, 2, 6), 0, 1, 4, 5)};
}
float Sum(Float4 v) { return v[0] + v[1] + v[2] + v[3]; }
Float4 Root(Float4 v) { return Float4{std::sqrt(v[0]), std::sqrt(v[1]), std::sqrt(v[2]), std::sqrt(v[3])}; }

/// Lets the volume count like one more plane, which lies at a height above the target, but draws it only straight
/// there.
CPlacement DrawToPlane(CPlacement target, const CSymMatrix& planes, const TSmallVector<double>& plane, double height) {
    constexpr double kWeight = 4; // against the planes of both points
    const double square = Dot(plane, plane), weight = kWeight * planes.CountPlanes();
    const double share = weight * square * height / (Dot(plane, planes.Times(plane)) + weight * square * square);
    target.x += float(share * plane.x), target.y += float(share * plane.y), target.z += float(share * plane.z);
    return target;
}

}

/// Gathers the faces of a contraction and decides on it. If it may not be done now, its edge is put off until better
/// ones are done, or struck off until its surroundings change.
bool CContractionBlock::Admit(CPair& pair, EMirror mirror, CPair& image, CEdge& edge) {
    bool followed = mirror != EMirror::Missing, pinches = false;
    if (mirror == EMirror::Image) {
        GatherFaces(image);
        followed = CanFeaturesFollow(image);
        pinches = Pinches(image);
    }
    GatherFaces(pair);
    if (mirror != EMirror::Itself) KeepVolume(pair);
    // Planes see no movement along them: a rod would lose its tip for nothing. So changing the surface's area has its
    // price, too, which forbids nothing.
    EVerdict verdict = JudgeFaces(pair);
    constexpr float kSpikeFactor = 3;
    const float least = std::min((MakesSpike(pair) ? kSpikeFactor : 1) * pair.areaChange, m_rules.GetHighestCost());
    if (edge.GetCost() < least) {
        edge.SetCost(least);
        return false;
    }
    pair.costAmongObjects = std::max(pair.target.cost, least / pair.sizeFactor);
    pair.target.cost = std::max(pair.target.cost, least);

    followed = followed && CanFeaturesFollow(pair);
    pinches = pinches || Pinches(pair);
    // A pinch may halve a solid, and so few points in pairs would lie in one plane.
    const bool mayFlatten = m_rules.leastFaces > 1 && (pinches || mirror == EMirror::Image);
    const size_t leastFaces = (mayFlatten ? 2 : 1) * m_rules.leastFaces;
    const size_t needed = CountGoingFaces(pair, mirror == EMirror::Image ? &image : nullptr) + leastFaces;
    if (needed > m_facesLeft || (needed == m_facesLeft && leastFaces > 1 && LeavesFlatPyramid(pair))) {
        edge = CEdge::StruckOff(); // something of the mesh has to stay
        return false;
    }

    const CEdge before = edge;
    const float square = GetSquaredLength(pair);
    // Borders, frontiers, seams and symmetry give way only where holding them would bend the surface by as much as the
    // edge is long.
    if (!followed && !edge.Has(CEdge::BrokenFeature)) edge.Add(CEdge::BrokenFeature, square);
    // A thin face does less harm than the loss of what stands out, so it has a price, which forbids nothing.
    if (verdict == EVerdict::Thin && !m_rules.autoStop) {
        constexpr float kShare = 0.1f;
        const float room = std::max(m_rules.GetHighestCost() - edge.GetCost(), 0.0f);
        if (!edge.Has(CEdge::ThinFace)) edge.Add(CEdge::ThinFace, std::min(kShare * square, room));
        verdict = EVerdict::Good;
    }
    if (edge != before) return false;
    if (pinches && PutOffPinch(edge, pair)) return false;

    if (verdict != EVerdict::Good && verdict != edge.GetVerdict()) { // something better may be left
        edge.SetVerdict(verdict);
        return false;
    }
    if (verdict != EVerdict::Good && m_rules.autoStop) {
        edge = CEdge::StruckOff();
        return false;
    }
    pair.movement = GetMovement(pair, pinches, !followed || verdict == EVerdict::Flipped);
    // The last four faces of a part may become two, and a pair may pinch only together with its image.
    pair.pinches = pinches || pair.moving.size() == 2 || mirror == EMirror::Image;
    return true;
}

/// Of the whole mesh, with those of the mirror image, if there is one.
size_t CContractionBlock::CountGoingFaces(const CPair& pair, const CPair* image) const {
    size_t going = pair.collapsing.size();
    if (!image) return going;
    going += image->collapsing.size();
    if (image->kept != pair.kept) return going;
    const auto liesBetween = [&](const CMovingFace& face) { // the removed points, which become one, too
        return face.next == image->removed || face.previous == image->removed;
    };
    return going + size_t(std::ranges::count_if(std::span(pair.moving).first(pair.changing), liesBetween));
}

/// Whether the moving faces become three sides of a pyramid that has no height.
bool CContractionBlock::LeavesFlatPyramid(const CPair& pair) const {
    if (pair.moving.size() != 3) return false;
    const auto getEdge = [&](size_t i) {
        const CWorkPoint& end = m_points[pair.moving[i].next];
        return TSmallVector<double>{end.x - pair.target.x, end.y - pair.target.y, end.z - pair.target.z};
    };
    const auto a = getEdge(0), b = getEdge(1), c = getEdge(2);
    constexpr double kFlat = 1e-5;
    return std::abs(Dot(Cross(a, b), c)) <= kFlat * std::sqrt(Dot(a, a) * Dot(b, b) * Dot(c, c));
}

/// Whether two corners of a border become one while the surface goes on behind them: a long arm would lose its width.
bool CContractionBlock::MakesSpike(const CPair& pair) const {
    const auto isCorner = [&](uint32_t point) { return m_points[point].GetFactor() == MOVE_FACTOR_CORNER; };
    if (!isCorner(pair.removed) || !isCorner(pair.kept) || pair.collapsing.size() != 1) return false;
    return CountFaces(m_corners[pair.collapsing[0].GetThirdCorner()], 3) > 2; // a quad on its own has no more
}

/// Counts no further than it needs to: there can be thousands.
size_t CContractionBlock::CountFaces(uint32_t point, size_t atMost) const {
    size_t faces = 0;
    for (uint32_t corner = m_nodes[point].firstCorner; corner != kNone && faces < atMost; corner = m_links[corner])
        faces += m_corners[corner] == point;
    return faces;
}

/// Makes an edge that pinches dearer, unless holding out costs clearly more than giving in. A few such edges can wait
/// for ever, since they keep only a few faces; where they crowd, the rest of the mesh would have to pay for them. While
/// the mesh still has many faces to give, each waits at least until others cost several times as much. A closed mesh
/// may be meant for printing, which a pinch spoils, so it holds out longer. However often an edge is judged anew, it
/// counts once.
bool CContractionBlock::PutOffPinch(CEdge& edge, const CPair& pair) {
    const float crowd = m_mesh.isClosed ? 0.1f : 0.015f; // of the faces that are left
    constexpr float kFirstFactor = 5, kAboveAllOthers = 1e6f;
    CWorkPoint& removed = m_points[pair.removed];
    const bool isFirst = !edge.Has(CEdge::Pinch) && m_facesLeft + m_facesElsewhere > m_rules.manyFaces;
    const bool isCounted = (removed.state | m_points[pair.kept].state) & CWorkPoint::Pinching;
    if (!isFirst && float(m_waitingPinches + !isCounted) > crowd * float(m_facesLeft)) return false;
    const float cost = isFirst ? kFirstFactor * edge.GetCost() : 2 * std::max(edge.GetCost(), m_highestCost);
    if (cost > kAboveAllOthers) return false;
    if (edge.Has(CEdge::Pinch) && cost <= edge.GetCost()) return false; // all are free: it would wait for ever
    edge.Add(CEdge::Pinch, cost - edge.GetCost());
    if (!isCounted) {
        removed.state |= CWorkPoint::Pinching;
        ++m_waitingPinches;
    }
    return true;
}

float CContractionBlock::GetSquaredLength(const CPair& pair) const {
    const auto side = Position(m_points[pair.removed]) - Position(m_points[pair.kept]);
    return Dot(side, side);
}

/// The area of the gathered faces times the mean squared distance that the contraction costs. Planes do not tell of all
/// harms, which other objects of a scene should be asked to spare this one.
float CContractionBlock::GetMovement(const CPair& pair, bool pinches, bool isSpoilt) const {
    constexpr float kPinchFactor = 16, kPinchShare = 0.05f;
    const CWorkPoint &kept = m_points[pair.kept], &removed = m_points[pair.removed];
    float cost = pair.costAmongObjects;
    if (pinches) cost = kPinchFactor * cost + kPinchShare * GetSquaredLength(pair);
    if (isSpoilt) cost += GetSquaredLength(pair);
    return pair.area * cost / std::max(float(kept.quadric.CountPlanes() + removed.quadric.CountPlanes()), 1.0f);
}

/// Lets all edges of a point wait for as long as one of them: judging each takes too long where thousands of faces
/// meet.
void CContractionBlock::PutOffEdges(uint32_t point, CEdge judged) {
    const CNode& node = m_nodes[point];
    for (CEdge& edge : std::span(m_edges).subspan(node.edges, node.edgeCount)) {
        if (edge < judged) edge = judged.WithNeighbour(edge.GetNeighbour());
    }
}

/// Whether the contraction makes the surface touch itself: it closes a tube or hole to an edge, lays two faces on one
/// another, or joins two borders in a point.
bool CContractionBlock::Pinches(const CPair& pair) {
    const uint32_t atRemoved = ++m_look, opposite = ++m_look;
    const std::span<const CMovingFace> changing(pair.moving.data(), pair.changing);
    const std::span<const CMovingFace> staying = std::span(pair.moving).subspan(pair.changing);
    uint32_t removedEnds = 0, keptEnds = 0; // in a closed ring of faces each neighbour comes twice, which leaves 0
    for (const CMovingFace& face : changing) {
        m_seen[face.next] = m_seen[face.previous] = atRemoved;
        removedEnds ^= face.next ^ face.previous;
    }
    for (const CCollapsingFace& face : pair.collapsing) {
        const uint32_t third = m_corners[face.GetThirdCorner()];
        m_seen[third] = opposite;
        removedEnds ^= third ^ pair.kept;
        keptEnds ^= third ^ pair.removed;
    }
    const auto joinsOpposites = [&](const CMovingFace& face) {
        return m_seen[face.next] == opposite && m_seen[face.previous] == opposite;
    };
    if (IsHub(pair.kept)) {
        if (removedEnds != 0 && GetHub(pair.kept).isOnBorder && pair.collapsing.size() == 2) return true;
        return std::ranges::any_of(changing, [&](const CMovingFace& face) {
            return (m_seen[face.next] == atRemoved && AreJoined(pair.kept, face.next)) ||
                   (m_seen[face.previous] == atRemoved && AreJoined(pair.kept, face.previous));
        });
    }
    for (const CMovingFace& face : staying) {
        if (m_seen[face.next] == atRemoved || m_seen[face.previous] == atRemoved) return true;
        if (joinsOpposites(face) && std::ranges::any_of(changing, joinsOpposites))
            return pair.moving.size() > 2; // the last four faces of a part may become two
        keptEnds ^= face.next ^ face.previous;
    }
    return removedEnds != 0 && keptEnds != 0 && pair.collapsing.size() == 2;
}

/// Whether a point shares a face with a hub. Of two hubs only the latest faces are looked at.
bool CContractionBlock::AreJoined(uint32_t hub, uint32_t point) const {
    const uint32_t from = IsHub(point) ? hub : point, to = IsHub(point) ? point : hub;
    size_t looks = 1000;
    for (uint32_t corner = m_nodes[from].firstCorner; corner != kNone && looks-- > 0; corner = m_links[corner])
        if (m_corners[corner] == from &&
            (m_corners[NextCorner(corner)] == to || m_corners[PreviousCorner(corner)] == to))
            return true;
    return false;
}

/// Whether the contraction runs along every frontier, seam and border that meets at the removed point, so that the
/// faces on each side find their material and texture at the kept point.
bool CContractionBlock::CanFeaturesFollow(const CPair& pair) const {
    const CWorkPoint& removed = m_points[pair.removed];
    if (removed.GetRank() < RANK_LINE) return true;
    if (removed.Is(CWorkPoint::Border) && pair.collapsing.size() != 1) return false;
    for (size_t i = 0; i < pair.changing; ++i) {
        const uint32_t corner = pair.moving[i].corner;
        if (!m_mesh.materials.empty() &&
            std::none_of(pair.collapsing.begin(), pair.collapsing.end(), [&](const CCollapsingFace& face) {
                return m_mesh.materials[FaceOf(face.removedCorner)] == m_mesh.materials[FaceOf(corner)];
            }))
            return false;
        for (const CWorkChannel& channel : m_mesh.channels) {
            if (channel.kind != CWorkChannel::Texture) continue;
            uint32_t destination = kNone;
            for (const CCollapsingFace& face : pair.collapsing) {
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

/// Moves a free target so that the surface holds about as much as before: where planes alone place it, all that is
/// round shrinks with every contraction. Thin parts have no volume to keep, as their faces look in opposite directions.
void CContractionBlock::KeepVolume(CPair& pair) const {
    const CWorkPoint &kept = m_points[pair.kept], &removed = m_points[pair.removed];
    CPlacement& target = pair.target;
    if (m_rules.lockPosition || std::max(kept.GetFactor(), removed.GetFactor()) != MOVE_FACTOR_FREE) return;
    if (GetError(target, kept, removed) <= 0) return;

    const CWorkPoint* const points = m_points.data();
    const auto position = [](const CWorkPoint& point) {
        return Float4(Int4(LoadPosition(point)) & Int4{-1, -1, -1, 0});
    };
    const auto turn = [](Float4 v) { return __builtin_shufflevector(v, v, 1, 2, 0, 3); };
    // These sums lie as the products do that make up a normal: a turn puts their coordinates in order.
    Float4 normals = {}, squares = {}, volumes = {};
    const auto addFaces = [&](Float4 own, const auto& faces, auto getOthers, auto& orient) {
        const Float4 way = turn(turn(own - Float4{target.x, target.y, target.z, 0}));
        for (const auto& face : faces) {
            const auto [next, previous] = getOthers(face);
            const Float4 one = position(points[next]) - own, other = position(points[previous]) - own;
            const Float4 normal = orient(one * turn(other) - turn(one) * other);
            normals += normal;
            squares += normal * normal;
            volumes += normal * way;
        }
    };
    const auto getMoving = [](const CMovingFace& face) { return std::pair(face.next, face.previous); };
    const auto getCollapsing = [&](const CCollapsingFace& face) {
        return std::pair(m_corners[NextCorner(face.removedCorner)], m_corners[PreviousCorner(face.removedCorner)]);
    };
    const std::span<const CMovingFace> moving = pair.moving, changing = moving.first(pair.changing);
    const auto addAll = [&](auto orient) {
        addFaces(position(removed), changing, getMoving, orient);
        addFaces(position(kept), moving.subspan(pair.changing), getMoving, orient);
        addFaces(position(removed), pair.collapsing, getCollapsing, orient);
    };
    addAll([](Float4 normal) { return normal; });
    // Where each face is there twice, turned round, both sides cancel out, so all are taken for the front.
    constexpr float kNothing = 1e-10f;
    const auto isBackOfFirst = [&](const CMovingFace& face) {
        return face.next == changing[0].previous && face.previous == changing[0].next;
    };
    if (Sum(normals * normals) <= kNothing * Sum(squares) && std::ranges::any_of(changing, isBackOfFirst)) {
        normals = squares = volumes = Float4{};
        addAll([front = Float4{}](Float4 normal) mutable {
            if (Sum(front * front) == 0) front = normal;
            return Sum(normal * front) < 0 ? -normal : normal;
        });
    }
    normals = turn(normals), squares = turn(squares), volumes = turn(volumes);
    const float area = std::sqrt(float(pair.moving.size() + pair.collapsing.size()) * Sum(squares)); // or a little more
    if (!(area > 0)) return;

    CSymMatrix planes = kept.quadric;
    planes += removed.quadric;
    const CPlacement moved =
        DrawToPlane(target, planes, {normals[0] / area, normals[1] / area, normals[2] / area}, Sum(volumes) / area);
    if (QuadricError<double>(planes.q, moved.x, moved.y, moved.z) <= m_rules.highestError) target = moved;
}

EVerdict CContractionBlock::JudgeFaces(CPair& pair) const {
    constexpr float kShapeFactor = 3.4641016f; // gives an equilateral triangle the shape 1
    constexpr float kFlat = 1e-6f;             // shape of a face whose normal says nothing
    constexpr Int4 kLanes = {0, 1, 2, 3};
    const auto spread = [](const auto& p) {
        return TSmallVector<Float4>{Float4{} + p.x, Float4{} + p.y, Float4{} + p.z};
    };
    const auto to = spread(pair.target), removed = spread(m_points[pair.removed]), kept = spread(m_points[pair.kept]);
    Float4 before = {}, after = {}, area = {}, growth = {};
    Int4 thin = {}, turned = {};
    bool flipped = false;
    const size_t count = pair.moving.size();
    for (size_t i = 0; i < count; i += 4) {
        const CMovingFace &a = pair.moving[i], &b = pair.moving[std::min(i + 1, count - 1)],
                          &c = pair.moving[std::min(i + 2, count - 1)], &d = pair.moving[std::min(i + 3, count - 1)];
        const auto next = Positions(m_points[a.next], m_points[b.next], m_points[c.next], m_points[d.next]);
        const auto previous =
            Positions(m_points[a.previous], m_points[b.previous], m_points[c.previous], m_points[d.previous]);
        const Int4 changing = kLanes < int(pair.changing) - int(i);
        const TSmallVector<Float4> from = {changing ? removed.x : kept.x, changing ? removed.y : kept.y,
                                           changing ? removed.z : kept.z};

        const auto base = previous - next, oldSide = from - next, newSide = to - next;
        const auto oldOther = from - previous, newOther = to - previous;
        const auto oldNormal = Cross(base, oldSide), newNormal = Cross(base, newSide);
        const Float4 oldArea = Root(Dot(oldNormal, oldNormal)), newArea = Root(Dot(newNormal, newNormal));
        const Float4 oldShape =
            oldArea * kShapeFactor / (Dot(base, base) + Dot(oldSide, oldSide) + Dot(oldOther, oldOther));
        const Float4 newShape =
            newArea * kShapeFactor / (Dot(base, base) + Dot(newSide, newSide) + Dot(newOther, newOther));
        const Int4 used = kLanes < int(count - i);

        if (m_rules.preventFlip) {
            const Int4 flat = used & ~(oldShape >= kFlat);
            turned |= used & ~flat & (Dot(oldNormal, newNormal) <= 0.0f);
            if (Any(flat))
                for (size_t k = 0; k < 4; ++k) flipped = flipped || (flat[k] && IsTurnedOver(pair, i + k));
        }
        thin |= (oldShape > 0.0f) & (newShape < oldShape * 0.2f);
        before += used ? oldShape : Float4{};
        after += used ? newShape : Float4{};
        area += used ? oldArea : Float4{};
        growth += used ? newArea - oldArea : Float4{};
    }
    float going = 0;
    for (const CCollapsingFace& face : pair.collapsing) going += GetArea(face.keptCorner);
    pair.area = Sum(area) + going;
    // The last face of a part leaves all of its place empty: other parts should rather lose detail. The last but one
    // costs as much, or leaves and other cards would all be cut in half before any goes.
    constexpr float kLastFace = 50;
    const bool isEnd = IsEndOfPart(pair);
    pair.areaChange = isEnd ? kLastFace * going : std::abs(Sum(growth) - going);
    // The planes of large faces count for more, so this must, too, or they would be lost to spare small ones. And so
    // must the end of a part, or small ones, such as patches of colour on a card, would be the cheapest of all.
    const double face = isEnd ? m_mesh.largestFace : pair.area / double(2 * (count + pair.collapsing.size()));
    const double size = face / m_mesh.faceArea;
    pair.sizeFactor = float(std::sqrt(std::max(1.0, size))); // 1 also where no face has an area
    pair.areaChange *= pair.sizeFactor;
    if (flipped || Any(turned)) return EVerdict::Flipped;
    return m_rules.compactFaces && (Any(thin) || Sum(after) < 0.5f * Sum(before)) ? EVerdict::Thin : EVerdict::Good;
}

/// Whether at most one face of a connected part would be left.
bool CContractionBlock::IsEndOfPart(const CPair& pair) const {
    if (IsHub(pair.kept)) return false;
    if (pair.moving.size() != 1) return pair.moving.empty();
    const CMovingFace& left = pair.moving[0];
    const size_t own = 2 + pair.collapsing.size(); // corners at its other two points, if there is nothing else
    return CountFaces(left.next, own) + CountFaces(left.previous, own) <= own;
}

/// For a face without area: judged by the normal of the next one.
bool CContractionBlock::IsTurnedOver(const CPair& pair, size_t movingFace) const {
    const CMovingFace& face = pair.moving[movingFace];
    const CMovingFace& other = pair.moving[(movingFace + 1) % pair.moving.size()];
    const auto normal = [&](const CMovingFace& of, const TSmallVector<float>& corner) {
        const auto next = Position(m_points[of.next]);
        return Cross(Position(m_points[of.previous]) - next, corner - next);
    };
    const auto otherNormal = normal(other, Position(m_points[m_corners[other.corner]]));
    return Dot(otherNormal, normal(face, {pair.target.x, pair.target.y, pair.target.z})) < 0;
}
