#include "engine/reduction/contraction/PairPlacement.h"

#include <algorithm>
#include <cmath>

namespace {

using Double2 [[gnu::vector_size(16)]] = double;
using Float2 [[gnu::vector_size(8)]] = float;
using CVector = TSmallVector<double>;

double Magnitude(double v) { return std::fabs(v); }
Double2 Magnitude(Double2 v) { return v < 0.0 ? -v : v; }
double Rounded(double v) { return float(v); }
Double2 Rounded(Double2 v) { return __builtin_convertvector(__builtin_convertvector(v, Float2), Double2); }

/// The position of least error, rounded to floats. It means something only where the result, the determinant as a
/// share of the terms it is made of, is not negligible: then the planes meet in a point.
template <class Number> Number LeastErrorPosition(const Number* q, Number& x, Number& y, Number& z) {
    const Number i00 = q[4] * q[7] - q[5] * q[5], i01 = q[5] * q[2] - q[7] * q[1], i02 = q[1] * q[5] - q[4] * q[2];
    const Number i11 = q[7] * q[0] - q[2] * q[2], i12 = q[1] * q[2] - q[0] * q[5], i22 = q[0] * q[4] - q[1] * q[1];
    const Number diagonal = q[0] * q[4] * q[7], mixed = 2.0 * (q[1] * q[5] * q[2]);
    const Number minus = q[2] * q[4] * q[2] + q[1] * q[1] * q[7] + q[5] * q[0] * q[5];
    const Number determinant = diagonal + mixed - minus;
    const Number scale = -1.0 / determinant;
    x = Rounded((i00 * q[3] + i01 * q[6] + i02 * q[8]) * scale);
    y = Rounded((i01 * q[3] + i11 * q[6] + i12 * q[8]) * scale);
    z = Rounded((i02 * q[3] + i12 * q[6] + i22 * q[8]) * scale);
    return Magnitude(determinant) / (diagonal + Magnitude(mixed) + minus);
}

constexpr double kSingular = 1e-12;

CSymMatrix Sum(const CWorkPoint& first, const CWorkPoint& second) {
    CSymMatrix sum = first.quadric;
    return sum += second.quadric;
}

/// Where surfaces are flat all errors are rounding errors: there, short edges go first, which spreads the points
/// evenly.
float ToCost(double error, const CWorkPoint& first, const CWorkPoint& second) {
    constexpr float kLengthShare = 1e-7f;
    const float x = first.x - second.x, y = first.y - second.y, z = first.z - second.z;
    return std::max(float(error), 0.0f) + kLengthShare * (x * x + y * y + z * z);
}

CPlacement At(const CWorkPoint& point, CPlacement::EPlace place) { return {0, point.x, point.y, point.z, place}; }

void MoveAlong(CPlacement& placement, const CWorkPoint& first, const CWorkPoint& second, double t) {
    placement.x = float(double(first.x - second.x) * t + second.x);
    placement.y = float(double(first.y - second.y) * t + second.y);
    placement.z = float(double(first.z - second.z) * t + second.z);
    placement.place = CPlacement::OnEdge;
}

/// The position of least error between the two points; false when the error does not change along the edge.
bool PlaceOnEdge(const CSymMatrix& sum, const CWorkPoint& first, const CWorkPoint& second, CPlacement& placement) {
    const double* q = sum.q;
    const CVector edge{double(first.x) - second.x, double(first.y) - second.y, double(first.z) - second.z};
    const CVector bend = sum.Times(edge);
    const double curvature = Dot(edge, bend);
    if (curvature <= 1e-9 * Dot(edge, edge)) return false;
    const double slope = Dot(edge, {q[3], q[6], q[8]}) + bend.x * second.x + bend.y * second.y + bend.z * second.z;
    const double t = -slope / curvature;
    if (t <= 0)
        placement = At(second, CPlacement::AtSecond);
    else if (t >= 1)
        placement = At(first, CPlacement::AtFirst);
    else
        MoveAlong(placement, first, second, t);
    return true;
}

/// The leeway of the point with the larger factor; of equals, only one that they share.
CLeeway GetLeeway(const CWorkPoint& first, const CWorkPoint& second) {
    if (first.GetFactor() != second.GetFactor())
        return (first.GetFactor() > second.GetFactor() ? first : second).GetLeeway();
    if (first.GetFactor() == MOVE_FACTOR_FREE) return CLeeway::Any();
    return first.GetLeeway() == second.GetLeeway() ? first.GetLeeway() : CLeeway::None();
}

/// The position of least error in the plane of a point's leeway; false when there is no single one.
bool PlaceInPlane(const CSymMatrix& sum, const CWorkPoint& point, double& x, double& y, double& z) {
    const double* q = sum.q;
    const auto [u, v] = point.GetLeeway().GetDirections();
    const double uu = Dot(u, sum.Times(u)), uv = Dot(v, sum.Times(u)), vv = Dot(v, sum.Times(v));
    const double determinant = uu * vv - uv * uv;
    if (!(determinant > 1e-9 * (uu + vv) * (uu + vv))) return false;
    const CVector downhill = CVector{-q[3], -q[6], -q[8]} - sum.Times({point.x, point.y, point.z});
    const double alongU = (Dot(u, downhill) * vv - Dot(v, downhill) * uv) / determinant;
    const double alongV = (Dot(v, downhill) * uu - Dot(u, downhill) * uv) / determinant;
    x = Rounded(point.x + alongU * u.x + alongV * v.x);
    y = Rounded(point.y + alongU * u.y + alongV * v.y);
    z = Rounded(point.z + alongU * u.z + alongV * v.z);
    return true;
}

/// The best place on the edge between two points, or at its ends, as far as their factors allow.
CPlacement PlaceOnChord(const CSymMatrix& sum, const CWorkPoint& first, const CWorkPoint& second, bool onPoints) {
    const auto priced = [&](CPlacement at) {
        at.cost = ToCost(QuadricError<double>(sum.q, at.x, at.y, at.z), first, second);
        return at;
    };
    if (first.GetFactor() > second.GetFactor()) return priced(At(first, CPlacement::AtFirst));
    if (first.GetFactor() < second.GetFactor()) return priced(At(second, CPlacement::AtSecond));
    CPlacement between;
    if (!onPoints && PlaceOnEdge(sum, first, second, between)) return priced(between);

    // Of equal costs the middle wins, then the second point.
    const CPlacement atFirst = priced(At(first, CPlacement::AtFirst)),
                     atSecond = priced(At(second, CPlacement::AtSecond));
    const CPlacement& end = atFirst.cost < atSecond.cost ? atFirst : atSecond;
    if (onPoints) return end;
    MoveAlong(between, first, second, 0.5);
    between = priced(between);
    return end.cost < between.cost ? end : between;
}

}

CPlacement PlacePair(const CWorkPoint& first, const CWorkPoint& second, bool onPoints) {
    const CSymMatrix sum = Sum(first, second);
    if (const CLeeway leeway = GetLeeway(first, second); !onPoints && leeway != CLeeway::None()) {
        double x, y, z;
        if (leeway.IsInPlane() ? PlaceInPlane(sum, first.GetFactor() > second.GetFactor() ? first : second, x, y, z)
                               : LeastErrorPosition(sum.q, x, y, z) >= kSingular)
            return {ToCost(QuadricError<double>(sum.q, x, y, z), first, second), float(x), float(y), float(z),
                    CPlacement::Optimal};
    }
    return PlaceOnChord(sum, first, second, onPoints);
}

float GetError(const CPlacement& placement, const CWorkPoint& first, const CWorkPoint& second) {
    constexpr float kRounding = 1e-12f;
    return placement.cost - ToCost(0, first, second) - kRounding;
}

void ComputePairCosts(const CWorkPoint* points, uint32_t point, const uint32_t* neighbours, size_t count, bool onPoints,
                      float* costs) {
    const CWorkPoint& centre = points[point];
    const bool isFree = centre.GetFactor() == MOVE_FACTOR_FREE && !onPoints;
    for (size_t i = 0; i < count; i += 2) {
        // Two pairs at a time, as long as all points are free and their planes meet in a point.
        const CWorkPoint& one = points[neighbours[i]];
        const CWorkPoint& other = points[neighbours[i + 1 < count ? i + 1 : i]];
        Double2 share = {-1, -1}, cost = {};
        if (isFree && std::min(one.GetFactor(), other.GetFactor()) == MOVE_FACTOR_FREE) {
            Double2 q[10], x, y, z;
            for (int k = 0; k < 10; ++k) q[k] = Double2{one.quadric.q[k], other.quadric.q[k]} + centre.quadric.q[k];
            share = LeastErrorPosition(q, x, y, z);
            cost = QuadricError(q, x, y, z);
        }
        const auto finish = [&](size_t which, const CWorkPoint& neighbour) {
            if (!isFree || neighbour.GetFactor() != MOVE_FACTOR_FREE)
                costs[i + which] = PlacePair(centre, neighbour, onPoints).cost;
            else if (share[which] >= kSingular)
                costs[i + which] = ToCost(cost[which], centre, neighbour);
            else
                costs[i + which] = PlaceOnChord(Sum(centre, neighbour), centre, neighbour, false).cost;
        };
        finish(0, one);
        if (i + 1 < count) finish(1, other);
    }
}
