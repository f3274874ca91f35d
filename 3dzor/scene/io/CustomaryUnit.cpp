/*
 * Keeps a customary unit in the scene's custom data, which GetCustomaryScaleFactor falls back on
 * only if the scene defines no unit.
 */
#include "3dzor/scene/io/CustomaryUnit.h"

namespace {

constexpr uint32_t kCustomaryUnit = "SCCU"_4cc;

}

void SetCustomaryUnit(C3DScene& scene, _UNIT_MODE unit) { scene.GetCustomData().SetUInt(kCustomaryUnit, unit); }

double GetCustomaryScaleFactor(const C3DScene& scene) {
    uint32_t unit;
    if (scene.IsUnitDefined()) return scene.GetScaleFactor();
    return scene.GetCustomData().GetUInt(kCustomaryUnit, unit) ? C3DScene::GetUnitFactor(_UNIT_MODE(unit)) : 0;
}
