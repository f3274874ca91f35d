/*
 * Turns the numbers of a NURBS surface into a polygon mesh. A CSurface is first filled from the
 * node, which checks the numbers and stores the points multiplied by their weights; then it picks
 * the parameters along u and v at which to cut, evaluates the surface where they cross and joins
 * these places into faces. Both halves work from the same two Directions, whose knots must have
 * passed the checks in Read before anything is evaluated. Places that coincide at a seam or a pole
 * become one mesh point but keep their own UVs.
 */
#include "platform/maya/MayaSurfaces.h"

#include "platform/core/Numbers.h"
#include "platform/maya/MayaFaceBuilder.h"
#include "platform/maya/MayaMeshSteps.h"

#include <cmath>
#include <numbers>

namespace {

// Sizes the weight arrays in GetWeights and GetPoint. Read turns down a higher degree, which would
// write past their end.
constexpr int kHighestDegree = 15;

/// Along u or v.
struct Direction {
    /// The knot behind which a parameter of the surface lies, and before another one.
    size_t FindSpan(double t) const {
        // The surface exists only between these two knots; with 6 knots and degree 3 they are
        // knots[2] and knots[3].
        const auto first = knots.begin() + degree - 1, last = knots.end() - degree;
        // At the end of the range no later knot bounds t, so the search goes for the first knot
        // equal to the end, which yields the last span that isn't empty. With knots 0 0 0 1 1 1
        // and degree 3, both t = 0.5 and t = 1 give 2. t must not lie before the first knot.
        const auto next = t < *last ? std::upper_bound(first, last, t) : std::lower_bound(first, last, *last);
        return size_t(next - knots.begin()) - 1;
    }
    /// How much each of the `degree` + 1 points from the returned one on weighs at a parameter.
    size_t GetWeights(double t, std::array<double, kHighestDegree + 1>& weights) const {
        const size_t span = FindSpan(t);
        // The usual B-spline recurrence, done in place: a round raises the degree by one and
        // splits each weight between its own slot and the next. With degree 1 and knots 0 1, t =
        // 0.25 turns {1} into {0.75, 0.25}.
        weights = {1};
        for (int order = 1; order <= degree; order++) {
            double carried = 0;
            for (int i = 0; i < order; i++) {
                const double low = knots[span + 1 + i - order], high = knots[span + 1 + i];
                const double share = high > low ? weights[i] / (high - low) : 0;
                weights[i] = carried + (high - t) * share;
                carried = (t - low) * share;
            }
            weights[order] = carried;
        }
        // Can't fall below 0, since the span is at least degree - 1.
        return span + 1 - degree;
    }

    int degree;
    // knots.size() - degree + 1, so 6 knots of degree 3 go with 4 points.
    size_t points;
    std::vector<double> knots; ///< without the first and the last of the usual ones
    std::vector<double> steps; ///< parameters at which the surface is cut
};

// Adds up the area vector of each face times the way from the mesh's centre to the face, which has
// the sign of the enclosed volume. Measuring from the centre matters for a tube with open ends,
// whose sum would otherwise depend on where it stands.
bool LooksInwards(const CMayaMesh& mesh) {
    MayaVector centre;
    for (const MayaFloat3& point : mesh.points)
        for (size_t axis = 0; axis < 3; axis++) centre[axis] += point[axis] / double(mesh.points.size());
    double volume = 0;
    for (size_t face = 0; face < mesh.GetFaceCount(); face++) {
        const MayaVector area = mesh.GetArea(mesh.faceStarts[face], mesh.GetFaceEnd(face));
        const MayaFloat3& point = mesh.GetPlace(mesh.faceStarts[face]);
        for (size_t axis = 0; axis < 3; axis++) volume += area[axis] * (point[axis] - centre[axis]);
    }
    return volume < 0;
}

// Read must have returned true before MakeMesh is called, and each may run only once on an object,
// as both append to what is stored.
class CSurface {
public:
    explicit CSurface(CMayaGraph& graph) : m_budget(graph.budget) {}

    /// "degrees, forms, whether there are weights, then counts and numbers: knots along u, along v, points".
    bool Read(const CMayaNode& node);
    CMayaMesh MakeMesh();

private:
    MayaVector GetPoint(double u, double v);
    void FindSteps(size_t direction);

    CMayaBudget& m_budget;
    Direction m_directions[2];
    std::vector<std::array<double, 4>> m_points; // times their weight, which comes last
    double m_size = 0;
};

bool CSurface::Read(const CMayaNode& node) {
    const CMayaAttribute* const stored = node.Find("cc");
    if (!stored || stored->runs.empty()) return false;
    std::span<const double> numbers = stored->runs.back().numbers;
    // Hands out fewer numbers than asked for when they run out, so the size has to be checked
    // afterwards.
    const auto take = [&](size_t count) {
        const auto taken = numbers.first(std::min(count, numbers.size()));
        numbers = numbers.subspan(taken.size());
        return taken;
    };
    const auto takeCount = [&] {
        const auto count = take(1);
        // Written so that NaN gives 0 too. So does a count above the numbers that are left, and
        // the checks below turn a 0 down.
        return count.empty() || !(count[0] > 0) || count[0] > double(numbers.size()) ? 0 : size_t(count[0]);
    };
    const auto head = take(5);
    if (head.size() < 5) return false;
    for (size_t i = 0; i < 2; i++) {
        Direction& along = m_directions[i];
        along.degree = ToInt(head[i]);
        const auto knots = take(takeCount());
        along.knots.assign(knots.begin(), knots.end());
        // The order counts: the degree is checked before the size is measured by it, and the size
        // before knots are indexed. The last test asks for a range of some length, by which
        // MakeMesh divides for the UVs.
        if (along.degree < 1 || along.degree > kHighestDegree || knots.size() < 2 * size_t(along.degree) ||
            !std::ranges::is_sorted(knots) || !std::isfinite(knots.front()) || !std::isfinite(knots.back()) ||
            !(knots[along.degree - 1] < knots[knots.size() - along.degree]))
            return false;
        along.points = knots.size() - along.degree + 1;
    }
    const bool isRational = head[4] != 0;
    const size_t width = isRational ? 4 : 3, count = takeCount();
    // Dividing the numbers that are left, instead of multiplying the count, can't overflow.
    if (count != m_directions[0].points * m_directions[1].points || numbers.size() / width < count) return false;
    MayaVector low{INFINITY, INFINITY, INFINITY}, high{-INFINITY, -INFINITY, -INFINITY};
    for (size_t i = 0; i < count; i++) {
        const auto point = take(width);
        const double weight = isRational ? point[3] : 1;
        // GetPoint divides by a sum of these weights, so 0, negative ones and NaN are turned down.
        if (!(weight > 0)) return false;
        m_points.push_back({0, 0, 0, weight});
        for (size_t axis = 0; axis < 3; axis++) {
            const double place = point[axis] * node.lengthUnit;
            if (!std::isfinite(place)) return false;
            m_points.back()[axis] = place * weight;
            low[axis] = std::min(low[axis], place), high[axis] = std::max(high[axis], place);
        }
    }
    // The diagonal of the box around the control points, against which the tolerances are
    // measured.
    m_size = GetDistance(high, low);
    return true;
}

// Sums the control points that bear on the place, with v running fastest in m_points, and divides
// by the summed weight at the end, because the stored points are already multiplied by theirs. The
// budget is charged a quarter of the points used: 4 when both degrees are 3.
MayaVector CSurface::GetPoint(double u, double v) {
    std::array<double, kHighestDegree + 1> ofU, ofV;
    const size_t firstU = m_directions[0].GetWeights(u, ofU), firstV = m_directions[1].GetWeights(v, ofV);
    std::array<double, 4> sum{};
    for (int i = 0; i <= m_directions[0].degree; i++)
        for (int j = 0; j <= m_directions[1].degree; j++)
            for (size_t axis = 0; axis < 4; axis++)
                sum[axis] += ofU[i] * ofV[j] * m_points[(firstU + i) * m_directions[1].points + firstV + j][axis];
    m_budget.Spend(uint64_t(m_directions[0].degree + 1) * uint64_t(m_directions[1].degree + 1) / 4);
    return {sum[0] / sum[3], sum[1] / sum[3], sum[2] / sum[3]};
}

/// Cuts each span so often that the polygons keep close to the surface.
void CSurface::FindSteps(size_t direction) {
    constexpr int kLeast = 3, kMost = 24;
    constexpr double kFractionalTolerance = 0.01; // of the surface's size
    constexpr double kChordHeight = 0.1, kShortestEdge = 0.001;
    Direction &along = m_directions[direction], &across = m_directions[1 - direction];
    const auto get = [&](double t, double other) { return direction == 0 ? GetPoint(t, other) : GetPoint(other, t); };
    // Tests a piece at the knots of the other direction. Its middle may lie off the middle of the
    // chord by at most 1% of the surface's size and 10% of the chord. Chords of up to 0.001 pass
    // whatever their height, so tiny pieces aren't cut further.
    const auto isClose = [&](double from, double to) {
        for (size_t knot = size_t(across.degree) - 1; knot + across.degree <= across.knots.size(); knot++) {
            const double other = across.knots[knot];
            const MayaVector a = get(from, other), b = get(to, other), middle = get((from + to) / 2, other);
            const double chord = GetDistance(a, b);
            const double height = GetDistance(middle, (a + b) * 0.5);
            if (chord > kShortestEdge && (height > kFractionalTolerance * m_size || height > kChordHeight * chord))
                return false;
        }
        return true;
    };
    for (size_t knot = size_t(along.degree) - 1; knot + along.degree < along.knots.size(); knot++) {
        const double first = along.knots[knot], length = along.knots[knot + 1] - first;
        if (length <= 0) continue;
        // Doubles from 3 over 6 and 12 to 24 until the pieces are close; 24 is taken untested.
        // With degree 1 the surface runs straight between knots, so one piece will do.
        int count = along.degree == 1 ? 1 : kLeast;
        const auto isCloseEverywhere = [&] {
            for (int i = 0; i < count; i++)
                if (!isClose(first + length * i / count, first + length * (i + 1) / count)) return false;
            return true;
        };
        while (along.degree > 1 && count < kMost && !isCloseEverywhere()) count *= 2;
        // Only the start of a piece is stored, because its end is the start of the next. Three
        // pieces from 0 to 1 give 0, 1/3 and 2/3; the end of the range is added after the loop.
        for (int i = 0; i < count; i++) along.steps.push_back(first + length * i / count);
    }
    along.steps.push_back(along.knots[along.knots.size() - along.degree]);
}

CMayaMesh CSurface::MakeMesh() {
    for (const size_t direction : {0, 1}) FindSteps(direction);
    const std::vector<double>&us = m_directions[0].steps, &vs = m_directions[1].steps;
    const size_t rows = us.size(), columns = vs.size();
    m_budget.Spend(rows * columns * 4);

    CMayaMesh mesh;
    CMayaUVSet uvs{"map1", {}, {}};
    std::vector<MayaFloat3> places;
    for (const double u : us) {
        for (const double v : vs) {
            places.push_back(ToFloats(GetPoint(u, v)));
            uvs.values.push_back({float((u - us[0]) / (us.back() - us[0])), float((v - vs[0]) / (vs.back() - vs[0]))});
        }
    }
    // Where the surface closes, and where a side shrinks to a pole, points are shared.
    const auto isSame = [&](size_t a, size_t b) {
        constexpr double kSame = 1e-5;
        return std::hypot(places[a][0] - places[b][0], places[a][1] - places[b][1], places[a][2] - places[b][2]) <=
               kSame * m_size;
    };
    // The place that stands in for this one, or itself. The calls below link a place only to
    // itself or to an earlier one, so getPoint comes to an end. On a torus the last corner leads
    // to the end of the first row, and from there to place 0.
    std::vector<size_t> shared(places.size());
    for (size_t i = 0; i < shared.size(); i++) shared[i] = i;
    // Links a whole row or column, or nothing at all when one pair lies apart.
    const auto share = [&](size_t count, const auto& from, const auto& to) {
        for (size_t i = 0; i < count; i++)
            if (!isSame(from(i), to(i))) return false;
        for (size_t i = 0; i < count; i++) shared[from(i)] = to(i);
        return true;
    };
    const auto at = [&](size_t row, size_t column) { return row * columns + column; };
    const bool closesAlongV = share(
        rows, [&](size_t i) { return at(i, columns - 1); }, [&](size_t i) { return at(i, 0); });
    const bool closesAlongU = share(
        columns, [&](size_t i) { return at(rows - 1, i); }, [&](size_t i) { return at(0, i); });
    // A side whose places all coincide with its first one becomes a single point, like the tip of
    // a cone.
    for (const size_t column : {size_t(0), columns - 1})
        share(
            rows, [&](size_t i) { return at(i, column); }, [&](size_t) { return at(0, column); });
    for (const size_t row : {size_t(0), rows - 1})
        share(
            columns, [&](size_t i) { return at(row, i); }, [&](size_t) { return at(row, 0); });
    std::vector<int> numbers(places.size(), -1);
    const auto getPoint = [&](size_t place) {
        while (shared[place] != place) place = shared[place];
        if (numbers[place] < 0) {
            numbers[place] = int(mesh.points.size());
            mesh.points.push_back(places[place]);
        }
        return numbers[place];
    };

    CMayaFaceBuilder faces(mesh);
    for (size_t row = 0; row + 1 < rows; row++) {
        for (size_t column = 0; column + 1 < columns; column++) {
            std::vector<int> points, ids;
            for (const size_t place :
                 {at(row, column), at(row + 1, column), at(row + 1, column + 1), at(row, column + 1)}) {
                const int point = getPoint(place);
                // Corners that share a point are dropped, so a quad at a pole becomes a triangle;
                // the first of the equal corners lends its UV.
                if (std::ranges::find(points, point) != points.end()) continue;
                points.push_back(point);
                // The id is the place before sharing, so at a seam the last column keeps its UV of
                // 1 instead of running back to 0.
                ids.push_back(int(place));
            }
            if (points.size() < 3) continue;
            faces.AddFace(points, 0);
            uvs.ids.insert(uvs.ids.end(), ids.begin(), ids.end());
        }
    }
    mesh.uvSets[0] = std::move(uvs);
    constexpr double kCrease = std::numbers::pi / 4;
    // Comes after the last face, since the choice needs one entry for each edge.
    SmoothEdges(mesh, MayaChoice(mesh.edges.size(), true), kCrease);
    // An open sheet has no inside, so only a surface that closes along u or v is tested. Which way
    // its faces come out depends on how u and v run.
    if ((closesAlongU || closesAlongV) && LooksInwards(mesh)) ReverseFaces(mesh, MayaChoice(mesh.GetFaceCount(), true));
    return mesh;
}

}

std::optional<CMayaMesh> MakeMayaSurface(CMayaGraph& graph, const CMayaNode& node) {
    CSurface surface(graph);
    if (!surface.Read(node)) return std::nullopt;
    // The cut is only noted as a loss; the surface is made whole.
    if (node.GetText("cc") == kMayaTrimmed) graph.NoteLoss(MayaLoss::trim, node.name);
    return surface.MakeMesh();
}
