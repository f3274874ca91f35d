#pragma once

#include "3dzor/mesh/math/Point.h"

class C3DScene;
class C3DSceneNode;

// Map coordinates such as 5,412,345.68 have more digits than single precision holds. Points of models that lie so far
// out are counted from whole numbers near them, and the transformations of their nodes put them where they belong.

/// Such whole numbers for a model of that box: 0 on each axis near which it lies, and wherever there is little to gain.
C3DTVector<float> ChooseFarOrigin(const C3DTPoint<float>& min, const C3DTPoint<float>& max);
C3DTVector<float> ChooseFarOrigin(const C3DScene& scene);
/// The whole numbers that the scene's points are counted from by now; zeros for a scene that is not far out.
C3DTVector<float> GetFarOrigin(const C3DScene& scene);
/// What the preparation leaves to writers that add it themselves (m_addsFarOrigin): whole numbers, mostly zeros.
C3DTVector<float> GetNodePlace(const C3DSceneNode& node);
/// Moves all that the scene shows, and no point within its mesh.
void MoveScene(C3DScene& scene, const C3DTVector<float>& by);

/// By how much single precision would move a point if all were written where the scene shows them; 0 when that is too
/// little to be seen in a model of that size.
double GetFarRounding(const C3DScene& scene);
/// Whether a difference can be seen between these corners.
bool IsVisibleRounding(double difference, const C3DTPoint<float>& min, const C3DTPoint<float>& max);
