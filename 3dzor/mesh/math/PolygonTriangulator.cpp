/*
 * Splits a polygon into triangles by cutting off one ear, a corner with its two neighbours, after
 * another. Quadrangles take a short cut that only chooses a diagonal. Otherwise SetCorners
 * projects the polygon onto a coordinate plane and links the corners into a ring, and CutEars
 * takes the best ear from a heap, asks FindCornerInEar whether something is in the way, and cuts
 * or postpones it. Ears in the heap are never updated in place: a version number in each corner
 * tells which are out of date.
 */
#include "3dzor/mesh/math/PolygonTriangulator.h"
#include "3dzor/mesh/math/Geometry.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr size_t kGridFrom = 64; // so many corners are worth a grid

/// Twice the area of a triangle, positive when it runs counter-clockwise.
template <class Corner> double Turn(const Corner& a, const Corner& b, const Corner& c) {
    return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

template <class Corner> double Distance2D(const Corner& a, const Corner& b) { return std::hypot(b.x - a.x, b.y - a.y); }

template <class Corner> bool IsSamePlace(const Corner& a, const Corner& b) { return a.x == b.x && a.y == b.y; }

}

// The triangles name positions in `corners`, not points. The returned span refers to a member, so
// the next call overwrites it; fewer than three corners give an empty one.
std::span<const CPolygonTriangulator::Triangle>
CPolygonTriangulator::Triangulate(std::span<const int> corners, std::span<const C3DTPoint<float>> points) {
    m_polygon = corners;
    m_triangles.clear();
    if (corners.size() == 4) {
        SplitQuadrangle(points);
    } else if (corners.size() >= 3) {
        SetCorners(points);
        CutEars();
    }
    return m_triangles;
}

void CPolygonTriangulator::AddTriangle(int a, int b, int c) {
    const int pa = m_polygon[a], pb = m_polygon[b], pc = m_polygon[c];
    // Triangles that use one point twice are dropped, so there can be fewer than the corner count
    // less two.
    if (pa != pb && pb != pc && pc != pa) m_triangles.push_back({a, b, c});
}

void CPolygonTriangulator::SplitQuadrangle(std::span<const C3DTPoint<float>> points) {
    C3DTPoint<double> p[4];
    for (int i = 0; i < 4; i++) p[i] = C3DTPoint<double>(points[m_polygon[i]]);
    // The cross product of the diagonals gives the polygon's direction even when one corner is
    // reflex.
    const auto normal = Cross(p[2] - p[0], p[3] - p[1]);
    const auto area = [&](int a, int b, int c) { return Dot(Cross(p[b] - p[a], p[c] - p[a]), normal); };
    const auto cosine = [&](int i) {
        // i must be 1 to 3, as the previous corner is taken without wrapping round.
        const auto next = p[(i + 1) & 3] - p[i], prev = p[i - 1] - p[i];
        return Dot(next, prev) / std::sqrt(next.LengthSquared() * prev.LengthSquared());
    };

    // Both triangles of a diagonal must face the polygon's way. If both diagonals will do, the sharper corner goes.
    const double worst02 = std::min(area(0, 1, 2), area(0, 2, 3));
    const double worst13 = std::min(area(1, 2, 3), area(1, 3, 0));
    bool cut02 = worst02 >= worst13;
    if (worst02 > 0 && worst13 > 0) cut02 = std::max(cosine(1), cosine(3)) >= cosine(2);
    if (cut02) {
        AddTriangle(1, 2, 0);
        AddTriangle(0, 2, 3);
    } else {
        AddTriangle(2, 3, 1);
        AddTriangle(1, 3, 0);
    }
}

bool CPolygonTriangulator::Ear::operator<(const Ear& other) const {
    // The heap has its largest element on top: the cleanest, then sharpest ear.
    if (level != other.level) return level > other.level;
    if (angle != other.angle) return angle > other.angle;
    // Ties go to the lower corner, so the result does not depend on how the heap is arranged.
    return corner > other.corner;
}

void CPolygonTriangulator::SetCorners(std::span<const C3DTPoint<float>> points) {
    // Leaving out the axis closest to the normal keeps the coordinates exact.
    const C3DTVector<float> normal = GetPolygonNormal(m_polygon, points, true);
    int z = std::abs(normal.x) > std::abs(normal.y) ? 0 : 1;
    if (std::abs(normal.z) >= std::abs(normal[z])) z = 2;
    int x = (z + 1) % 3, y = (z + 2) % 3;
    // A normal that points down the dropped axis would make the projected polygon run clockwise;
    // exchanging the axes keeps a positive Turn meaning convex.
    if (normal[z] < 0) std::swap(x, y);
    // Projection shrinks areas by this component of the unit normal. With 0.8 the stretch is 1.25,
    // which Classify uses to get the true angle.
    m_stretch = 1 / std::abs(double(normal[z]));

    const int count = int(m_polygon.size());
    m_corners.resize(count);
    double largest = 0;
    for (int i = 0; i < count; i++) {
        const C3DTPoint<float>& p = points[m_polygon[i]];
        m_corners[i] = {p[x], p[y], p[z], i > 0 ? i - 1 : count - 1, i + 1 < count ? i + 1 : 0, CONVEX};
        largest = std::max({largest, std::abs(double(p.x)), std::abs(double(p.y)), std::abs(double(p.z))});
    }
    // Relative to the largest coordinate rather than the polygon's size, because the rounding of a
    // float grows with its distance from the origin.
    m_tolerance = largest * 2.5e-7;
    BuildGrid();
}

void CPolygonTriangulator::BuildGrid() {
    // Aims at about one corner per cell: 64 corners give 8 x 8 cells. A size of 0 means no grid.
    m_gridSize = m_corners.size() < kGridFrom ? 0 : int(std::sqrt(double(m_corners.size())));
    if (m_gridSize == 0) return;
    const auto [left, right] = std::ranges::minmax(m_corners, {}, &Corner::x);
    const auto [bottom, top] = std::ranges::minmax(m_corners, {}, &Corner::y);
    m_gridX = left.x;
    m_gridY = bottom.y;
    // The lower limit avoids dividing by zero when all corners share one x or y.
    m_cellWidth = std::max((right.x - left.x) / m_gridSize, 1e-30);
    m_cellHeight = std::max((top.y - bottom.y) / m_gridSize, 1e-30);

    // The corners of each cell stand together.
    const auto cellOf = [&](const Corner& corner) { return GetRow(corner.y) * m_gridSize + GetColumn(corner.x); };
    // A counting sort: counts, then running sums, then filling from the back, which moves each sum
    // down to its cell's start. Counts 2, 0, 3 become 2, 2, 5, 5 and end as 0, 2, 2, 5. The extra
    // last entry closes the last cell.
    m_cellStarts.assign(m_gridSize * m_gridSize + 1, 0);
    m_cellCorners.resize(m_corners.size());
    for (const Corner& corner : m_corners) m_cellStarts[cellOf(corner)]++;
    for (size_t i = 1; i < m_cellStarts.size(); i++) m_cellStarts[i] += m_cellStarts[i - 1];
    for (size_t i = m_corners.size(); i-- > 0;) m_cellCorners[--m_cellStarts[cellOf(m_corners[i])]] = int(i);
}

int CPolygonTriangulator::GetRow(double y) const {
    // The topmost corner would fall just past the last row; clamping also takes in places outside
    // the grid.
    return std::clamp(int((y - m_gridY) / m_cellHeight), 0, m_gridSize - 1);
}

int CPolygonTriangulator::GetColumn(double x) const {
    return std::clamp(int((x - m_gridX) / m_cellWidth), 0, m_gridSize - 1);
}

// Determines the kind of a corner from its present neighbours and returns a new ear for it.
// Raising the version invalidates every earlier ear of that corner. For neighbours at (1, 0) and
// (0, 1) of a corner at the origin, the turn is 1 and `along` 0: convex, with an angle of 90
// degrees in a level polygon.
CPolygonTriangulator::Ear CPolygonTriangulator::Classify(int index) {
    Corner& corner = m_corners[index];
    const Corner &next = m_corners[corner.next], &prev = m_corners[corner.prev];
    const double turn = Turn(corner, next, prev);
    const double along = (next.x - corner.x) * (prev.x - corner.x) + (next.y - corner.y) * (prev.y - corner.y);
    const double trueAlong = along + (next.z - corner.z) * (prev.z - corner.z);

    Ear ear = {CLEAN, std::atan2(turn * m_stretch, trueAlong), index, ++corner.version};
    // The turn divided by the length of a side is the distance of one neighbour from the line
    // through the other. Within the tolerance the sides count as parallel, and the sign of `along`
    // tells a straight run from one that doubles back.
    if (std::abs(turn) <= m_tolerance * std::max(Distance2D(corner, next), Distance2D(corner, prev))) {
        corner.kind = along < 0 ? STRAIGHT : SPIKE;
        ear.angle = 0;
    } else {
        corner.kind = turn > 0 ? CONVEX : REFLEX;
    }
    if (corner.kind >= STRAIGHT) {
        ear.level = NOT_CONVEX;
        // These ears are ranked by area instead of angle, so the one that changes the outline
        // least goes first.
        ear.angle = std::abs(turn);
    }
    return ear;
}

void CPolygonTriangulator::PushEar(const Ear& ear) {
    m_ears.push_back(ear);
    std::push_heap(m_ears.begin(), m_ears.end());
}

/// Lets the ears try again that this corner was in the way of.
void CPolygonTriangulator::WakeEars(int corner) {
    // The list is detached before its ears are pushed. Outdated ears may be among them; the
    // version check drops those later.
    for (int i = std::exchange(m_corners[corner].waiting, -1); i >= 0; i = m_waiting[i].next) PushEar(m_waiting[i].ear);
}

void CPolygonTriangulator::CutEars() {
    m_waiting.clear();
    m_ears.clear();
    for (size_t i = 0; i < m_corners.size(); i++) m_ears.push_back(Classify(int(i)));
    std::make_heap(m_ears.begin(), m_ears.end());

    // Each corner still in the ring always has an ear of its current version in the heap, so the
    // heap cannot run dry. Blocked ears rise a level each time and from FILLED on are cut
    // untested, so the loop ends.
    for (size_t left = m_corners.size(); left > 2;) {
        std::pop_heap(m_ears.begin(), m_ears.end());
        Ear ear = m_ears.back();
        m_ears.pop_back();
        Corner& tip = m_corners[ear.corner];
        if (ear.version != tip.version) continue; // its neighbours have changed since

        // The last three corners form the final triangle and need no test, nor do tips that are
        // not convex.
        if (left > 3 && tip.kind == CONVEX && ear.level < FILLED) {
            const int found = FindCornerInEar(ear.corner, ear.level == CLEAN ? m_tolerance : -m_tolerance);
            if (found >= 0) {
                if (ear.level == CLEAN) {
                    // The copy that waits keeps the level CLEAN. If the blocking corner goes away,
                    // the ear comes back ahead of its postponed self, which stays in the heap
                    // meanwhile.
                    m_waiting.push_back({ear, m_corners[found].waiting});
                    m_corners[found].waiting = int(m_waiting.size()) - 1;
                }
                ear.level = Level(ear.level + 1);
                PushEar(ear);
                continue;
            }
        }

        AddTriangle(ear.corner, tip.next, tip.prev);
        left--;
        // Outdates any other ears of this tip still in the heap or waiting.
        tip.version++;
        tip.isLeft = false;
        // Takes the tip out of the ring: cutting 2 from 0 to 4 gives the triangle (2, 3, 1) and
        // links 1 with 3. The tip's own links stay readable for the steps below.
        m_corners[tip.prev].next = tip.next;
        m_corners[tip.next].prev = tip.prev;
        WakeEars(ear.corner);
        // Both neighbours have new angles. One whose kind no longer blocks ears releases those
        // waiting for it, so Classify has to run first.
        for (const int neighbour : {tip.prev, tip.next}) {
            PushEar(Classify(neighbour));
            if (m_corners[neighbour].kind < STRAIGHT) WakeEars(neighbour);
        }
    }
}

/// A corner that would be cut off from the rest, or would touch the cut, if the ear were cut; -1 if none. Corners
/// within the margin outside the ear count too, or only those deeper inside it when the margin is negative.
int CPolygonTriangulator::FindCornerInEar(int index, double margin) const {
    const Corner& tip = m_corners[index];
    if (m_gridSize == 0) {
        for (int i = m_corners[tip.next].next; i != tip.prev; i = m_corners[i].next)
            if (IsInEar(m_corners[i], tip, margin)) return i;
        return -1;
    }

    // Go through the rows of cells that the ear crosses, and in each from its left to its right side.
    const Corner* ends[] = {&tip, &m_corners[tip.next], &m_corners[tip.prev]};
    const auto [bottom, top] = std::minmax({ends[0]->y, ends[1]->y, ends[2]->y});
    for (int row = GetRow(bottom - m_tolerance); row <= GetRow(top + m_tolerance); row++) {
        const double low = std::max(m_gridY + row * m_cellHeight - m_tolerance, bottom);
        const double high = std::min(m_gridY + (row + 1) * m_cellHeight + m_tolerance, top);
        double left = 1e300, right = -1e300;
        for (int side = 0; side < 3; side++) {
            const Corner *a = ends[side], *b = ends[(side + 1) % 3];
            if (a->y > b->y) std::swap(a, b);
            if (a->y > high || b->y < low) continue;
            // Clips the side to the row's band and widens the x range by its ends. A side from (0,
            // 0) to (4, 8) in the band from 2 to 4 has slope 0.5 and covers x from 1 to 2. A level
            // side counts with its full width.
            const double slope = b->y > a->y ? (b->x - a->x) / (b->y - a->y) : 0;
            const double x0 = a->y >= low ? a->x : a->x + (low - a->y) * slope;
            const double x1 = b->y <= high ? b->x : a->x + (high - a->y) * slope;
            left = std::min({left, x0, x1});
            right = std::max({right, x0, x1});
        }
        const int* cells = &m_cellStarts[row * m_gridSize];
        // The cells of a row follow one another, so a single run of corners covers all columns
        // from left to right.
        const int last = cells[GetColumn(right + m_tolerance) + 1];
        for (int i = cells[GetColumn(left - m_tolerance)]; i < last; i++)
            if (IsInEar(m_corners[m_cellCorners[i]], tip, margin)) return m_cellCorners[i];
    }
    return -1;
}

bool CPolygonTriangulator::IsInEar(const Corner& corner, const Corner& tip, double margin) const {
    // The grid is not rebuilt after a cut, so corners already gone are skipped here.
    if (!corner.isLeft || corner.kind < STRAIGHT) return false; // where a convex corner lies, others lie deeper
    const Corner &next = m_corners[tip.next], &prev = m_corners[tip.prev];
    if (&corner == &tip || &corner == &next || &corner == &prev) return false;
    if (IsSamePlace(corner, next) || IsSamePlace(corner, prev)) return false;
    if (IsSamePlace(corner, tip)) {
        // Another part of the outline touches the tip: does it run into the ear?
        const auto isInside = [&](const Corner& end) { return Turn(tip, next, end) > 0 && Turn(tip, end, prev) > 0; };
        return isInside(m_corners[corner.next]) || isInside(m_corners[corner.prev]);
    }
    // A turn divided by the side's length is the distance from that side. With margin 0.001 and
    // length 2 a turn of -0.002 still counts as inside; a negative margin demands that much depth
    // instead.
    return Turn(tip, next, corner) >= -margin * Distance2D(tip, next) &&
           Turn(next, prev, corner) >= -margin * Distance2D(next, prev) &&
           Turn(prev, tip, corner) >= -margin * Distance2D(prev, tip);
}
