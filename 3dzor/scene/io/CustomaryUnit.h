#pragma once

#include "3dzor/scene/tree/Scene.h"

// Files of some formats have no unit, but all programs take their numbers for the same one. Formats that have a unit
// go by that, so that things have the right size there and come back as large as they were. Others keep the numbers.

void SetCustomaryUnit(C3DScene& scene, _UNIT_MODE unit);
/// Centimetres per coordinate unit, as the source tells them or by custom; 0 if neither does.
double GetCustomaryScaleFactor(const C3DScene& scene);
