/*
 * Keeps a view as a target, a distance and two angles, and derives the axes, the eye and both
 * matrices from them on demand. Fit sets the target, the distance and the extent of the scene for
 * the current direction, so the direction should be set first. Pan and Zoom then change the target
 * and the distance, while the extent limits zooming and places the near and far planes.
 */
#include "3dzor/viewer/render/ViewCamera.h"

#include "3dzor/viewer/render/DrawScene.h"

#include <algorithm>
#include <cfloat>
#include <numbers>

namespace {

constexpr double kSlope = 0.27; // half the view's height at a distance of 1: it opens by 30 degrees

// Starts with min above max, so the length is below 0 until a value is added; Fit tells an empty
// scene by that.
struct CRange {
    double min = DBL_MAX, max = -DBL_MAX;

    void Add(double value) { min = std::min(min, value), max = std::max(max, value); }
    double GetMiddle() const { return (min + max) / 2; }
    double GetLength() const { return max - min; }
};

/// Visits the vertices in the scene's space; of very many instances only some.
template <class Body> void ForEachVertex(const CDrawScene& scene, Body body) {
    constexpr size_t kMostForInstances = 1 << 20;
    for (const CDrawScene::Batch& batch : scene.batches) {
        const auto& matrices = scene.placings[batch.placing];
        // One placing gives a step of 1 and so every vertex. 3000 vertices placed 1000 times give
        // 1 + 2997000 / 1048576 = 3, so every third is visited.
        const size_t step = 1 + batch.vertexCount * (matrices.size() - 1) / kMostForInstances;
        for (const C4x4TMatrix<float>& matrix : matrices)
            for (size_t i = 0; i < batch.vertexCount; i += step) {
                const float* const position = scene.vertices[batch.firstVertex + i].position;
                body(CViewCamera::Point({position[0], position[1], position[2]}, matrix));
            }
    }
}

}

void CViewCamera::Fit(const CDrawScene& scene, double aspect) {
    constexpr double kFilled = 0.86; // of the view, so that there is room to turn
    // Must come before the axes are taken, as ToScene depends on it.
    m_isZUp = scene.isZUp;
    const Point axes[] = {GetRight(), GetUp(), GetBack()};
    const double slopes[] = {kFilled * kSlope * aspect, kFilled * kSlope};
    // Across and upwards, the sides of the view that touch the scene: where they cross the plane of depth 0.
    CRange box[3], low[2], high[2];
    ForEachVertex(scene, [&](const Point& point) {
        const double depth = Dot(point, axes[2]);
        box[2].Add(depth);
        for (int i = 0; i < 2; i++) {
            const double aside = Dot(point, axes[i]);
            box[i].Add(aside);
            low[i].Add(aside - slopes[i] * depth);
            high[i].Add(aside + slopes[i] * depth);
        }
    });
    if (box[2].GetLength() < 0) return;

    m_radius = std::hypot(box[0].GetLength(), box[1].GetLength(), box[2].GetLength()) / 2;
    // A single point has no extent, and a radius of 0 would leave zooming no range.
    if (m_radius == 0) m_radius = 1;
    m_target = m_middle = axes[2] * box[2].GetMiddle();
    m_distance = m_radius;
    for (int i = 0; i < 2; i++) {
        m_middle += axes[i] * box[i].GetMiddle();
        m_target += axes[i] * ((low[i].min + high[i].max) / 2);
        // An eye at depth e sees slope * (e - depth) to each side, so e is half the gap between
        // the outermost sides, divided by the slope. Points 1 above and 1 below the middle at
        // depth 0 give 2 / (2 * 0.2322), about 4.31. The distance counts from the target, hence
        // the subtraction.
        m_distance = std::max(m_distance, (high[i].max - low[i].min) / (2 * slopes[i]) - box[2].GetMiddle());
    }
}

void CViewCamera::SetDirection(double heading, double elevation) {
    m_heading = heading;
    m_elevation = std::clamp(elevation, -std::numbers::pi / 2, std::numbers::pi / 2);
}

void CViewCamera::SetDirection(const C4x4TMatrix<float>& rotation) {
    const float* const back = rotation[2];
    // The heading comes from the first row, (cos, 0, −sin), which still defines it when the view
    // looks straight down and the third row has no level part.
    SetDirection(std::atan2(-rotation[0][2], rotation[0][0]), std::atan2(back[1], std::hypot(back[0], back[2])));
}

void CViewCamera::Pan(double right, double up) {
    m_target -= (GetRight() * right + GetUp() * up) * (2 * kSlope * m_distance);
}

void CViewCamera::Zoom(double factor, double right, double up) {
    // Pan scales with the distance, so the two calls don't cancel out. At distance 4, with right
    // at 0.5 and a factor of 2, the target moves 1.08 to the right and then 0.54 back.
    Pan(-right, -up);
    m_distance = std::clamp(m_distance / factor, m_radius / 1000, m_radius * 100);
    Pan(right, up);
}

C4x4TMatrix<float> CViewCamera::GetViewMatrix() const {
    C4x4TMatrix<float> matrix;
    int row = 0;
    for (const Point& axis : {GetRight(), GetUp(), GetBack()}) {
        for (int column = 0; column < 3; column++) matrix[row][column] = float(axis[column]);
        matrix[row++][3] = float(-Dot(axis, GetEye()));
    }
    return matrix;
}

C4x4TMatrix<float> CViewCamera::GetProjection(double aspect) const {
    const double middle = Dot(GetEye() - m_middle, GetBack()), reach = 1.1 * m_radius;
    // The near plane stays in front of the eye even when that is inside the scene, and the far one
    // is at least twice as far, so the divisions below never meet a zero.
    const double nearest = std::max(middle - reach, m_distance / 100), farthest = std::max(middle + reach, 2 * nearest);
    C4x4TMatrix<float> matrix(false);
    matrix.SetScale(1 / (kSlope * aspect), 1 / kSlope, (nearest + farthest) / (nearest - farthest));
    matrix[2][3] = float(2 * nearest * farthest / (nearest - farthest));
    matrix[3][2] = -1;
    return matrix;
}

CViewCamera::Point CViewCamera::GetRight() const { return ToScene({std::cos(m_heading), 0, -std::sin(m_heading)}); }

CViewCamera::Point CViewCamera::GetBack() const {
    return ToScene({std::sin(m_heading) * std::cos(m_elevation), std::sin(m_elevation),
                    std::cos(m_heading) * std::cos(m_elevation)});
}
