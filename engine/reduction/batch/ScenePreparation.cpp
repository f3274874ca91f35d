#include "engine/reduction/batch/ScenePreparation.h"

#include "engine/reduction/scene/SceneOptimizer.h"

void SelectFaces(C3DScene& scene, const std::function<bool(const C3DSceneNode&, uint32_t)>& isChosen) {
    for (C3DNodePos position = scene.GetFirstNode(OBJECT_POLYGON); position;) {
        C3DGeomObject* object;
        const C3DSceneNode& node = *scene.GetNextNode(object, position);
        if (object->GetFaceNbr() == 0) continue;
        const std::span<C3DTPoint<float>> points = object->GetPointList()->GetPoints();
        const C3DFaceList& faces = *object->GetFaceList();
        const std::span<const uint32_t> materials = faces.GetMaterials();
        bool selects = false;
        for (size_t face = 0; face < materials.size(); ++face) {
            if (face == 0 || materials[face] != materials[face - 1]) selects = isChosen(node, materials[face]);
            if (!selects) continue;
            for (const int corner : faces.GetCorners(face)) points[size_t(corner)].SetFlags(POINT_SELECTED, true);
        }
    }
}

void MergeBefore(CSceneOptimizer& optimizer, const CReductionSettings& settings, bool isReduced) {
    const C3DScene& scene = *optimizer.GetScene(GETSCENE_WORKING);
    if (isReduced && settings.healsSeams && settings.mergeDistance < 0) optimizer.JoinTornSeams();
    optimizer.ModifyScene(MODIFYSCENE_BEGIN);
    bool isModified = false;
    for (C3DNodePos position = scene.GetFirstNode(OBJECT_POLYGON, WALK_OBJECTS_ONCE); position;) {
        C3DGeomObject* object;
        scene.GetNextNode(object, position);
        if (settings.mergeDistance >= 0) isModified |= object->Weld3DPoints(settings.mergeDistance, true, CHANNEL_ALL);
        if (settings.mergesCoplanar) isModified |= object->MergeCoplanarFaces(0, CHANNEL_ALL);
    }
    optimizer.ModifyScene(isModified ? MODIFYSCENE_END_UPDATE : MODIFYSCENE_END);
}

bool ApplySettings(CSceneOptimizer& optimizer, const CReductionSettings& settings) {
    optimizer.SetFlags(SCENEOPTIMIZER_USER_FLAGS, false);
    optimizer.LoadFlags(settings.GetOptimizerFlags());
    optimizer.LockInitialization();
    optimizer.SetOptimizeMode(int(settings.optimizeMode));
    if (settings.textureTolerance >= 0) optimizer.SetUVWTolerance(settings.textureTolerance);
    if (settings.colourTolerance >= 0) optimizer.SetVCTolerance(settings.colourTolerance);
    if (settings.normalThreshold >= 0) optimizer.SetNormalThreshold(settings.normalThreshold);
    if (settings.symetryTolerance >= 0) optimizer.SetSymetryTolerance(settings.symetryTolerance);
    if (settings.highestCost >= 0) optimizer.SetConstraintRatio(settings.highestCost);
    const bool isPrepared = optimizer.Prepare();
    if (!isPrepared) optimizer.SetFlag(SCENEOPTIMIZER_PROGRESSIVE, false); // or unlocking would prepare the rest
    optimizer.UnlockInitialization();
    return isPrepared;
}
