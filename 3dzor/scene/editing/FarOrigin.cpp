/*
 * Finds whole-number origins for models far from zero and measures what writing them in single
 * precision would cost. `ChooseFarOrigin` proposes an origin from the bounding box alone, while
 * `GetFarOrigin` reports the one in use, read from the translation of the first geometry node.
 * `GetFarRounding` asks for that first and does no further work when it is zero.
 */
#include "3dzor/scene/editing/FarOrigin.h"

#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/tree/NodeTransforms.h"
#include "3dzor/scene/tree/SceneWalks.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float kFar = 1 << 14; // nearer than this, single precision holds three decimals

}

C3DTVector<float> ChooseFarOrigin(const C3DTPoint<float>& min, const C3DTPoint<float>& max) {
    constexpr float kFarthest = 1e12f;
    constexpr double kGain = 4; // times its own size: the least distance at which the model gains two bits
    C3DTVector<float> origin;
    for (int axis = 0; axis < 3; axis++) {
        // Halving before adding keeps huge corners from overflowing.
        const float center = std::round(min[axis] / 2 + max[axis] / 2);
        if (std::abs(center) >= kFar && std::abs(center) <= kFarthest) origin[axis] = center;
    }
    const double distance = std::max({std::abs(origin.x), std::abs(origin.y), std::abs(origin.z)});
    // A box from (5412300, 0, 0) to (5412500, 100, 10) has its centre at x = 5412400 and a
    // diagonal of about 224. As 5412400 exceeds 4 * 224, the origin is (5412400, 0, 0).
    return distance > kGain * Distance(min, max) ? origin : C3DTVector<float>();
}

C3DTVector<float> ChooseFarOrigin(const C3DScene& scene) {
    C3DTPoint<float> min, max;
    scene.GetRoot()->GetBoundingBox(0, min, max, BOX_POINTS);
    return ChooseFarOrigin(min, max);
}

C3DTVector<float> GetFarOrigin(const C3DScene& scene) {
    C3DTVector<float> origin = ChooseFarOrigin(scene);
    if (origin == C3DTVector<float>()) return origin;
    // The first geometry node speaks for all. If its translation is small on an axis, that axis
    // has no origin in use yet and gives 0.
    const C3DTVector<float> place = GetNodePlace(*(*WalkGeometry(scene).begin()).node);
    for (int axis = 0; axis < 3; axis++)
        if (origin[axis] != 0) origin[axis] = std::abs(place[axis]) >= kFar ? std::round(place[axis]) : 0;
    return origin;
}

C3DTVector<float> GetNodePlace(const C3DSceneNode& node) {
    C4x4TMatrix<float> matrix;
    node.GetNodeTM(0, matrix);
    return matrix.GetColumn(3);
}

void MoveScene(C3DScene& scene, const C3DTVector<float>& by) {
    if (by == C3DTVector<float>()) return;
    C4x4TMatrix<float> move;
    move.SetTranslation(by);
    scene.Transform(move);
}

double GetFarRounding(const C3DScene& scene) {
    C3DTPoint<float> min, max;
    if (GetFarOrigin(scene) == C3DTVector<float>()) return 0;
    double largest = 0;
    CNodeTransforms transforms(0, true);
    for (const auto& [node, object] : WalkGeometry(scene)) {
        const C4x4TMatrix<float> matrix = transforms.GetNodeTM(node);
        if (!object->GetPointList()) continue;
        for (const C3DTPoint<float>& point : object->GetPointList()->GetPoints()) {
            C3DTPoint<double> exact(point);
            exact.MatrixTransform(matrix);
            // At 5412345.68 floats lie 0.5 apart, so the coordinate becomes 5412345.5 and the
            // difference is 0.18.
            for (int axis = 0; axis < 3; axis++)
                largest = std::max(largest, std::abs(exact[axis] - double(float(exact[axis]))));
        }
    }
    scene.GetRoot()->GetBoundingBox(0, min, max, BOX_POINTS);
    return IsVisibleRounding(largest, min, max) ? largest : 0;
}

bool IsVisibleRounding(double difference, const C3DTPoint<float>& min, const C3DTPoint<float>& max) {
    constexpr double kVisible = 1e-6; // of the model's size; near the origin single precision takes less
    return difference > kVisible * Distance(min, max);
}
