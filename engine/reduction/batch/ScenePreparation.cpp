/*
 * Readies the working scene of an optimizer for reduction and words the warnings about it.
 * SelectFaces flags points, and the freeze bits of the optimize mode decide whether the flagged
 * points, the others or both must stay, for merging and warnings alike. MergeBefore welds points
 * and merges coplanar faces; ApplySettings hands over the limits and prepares the optimizer.
 * Distances are meant in the scene while meshes have their own units, so both convert them by the
 * stretch that VisitPlaced finds.
 */
#include "engine/reduction/batch/ScenePreparation.h"

#include "3dzor/scene/editing/SmoothNormals.h"
#include "3dzor/scene/io/StoredMeshes.h"
#include "3dzor/scene/objects/MeshCheck.h"
#include "3dzor/scene/tree/SceneSize.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "engine/reduction/Texts.h"
#include "engine/reduction/scene/OpenBorders.h"
#include "engine/reduction/scene/SceneOptimizer.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/threads/Progress.h"

#include <algorithm>
#include <cmath>

namespace {

/// Keeps the points that a mode freezes out of a weld.
CWeldRule GetFreezeRule(unsigned mode) {
    // With neither bit set the rule is zero, which MergeBefore and GetWarnings read as nothing
    // being frozen. With both set, all points are kept.
    return {POINT_SELECTED, (mode & OPTIMIZE_FREEZE_SELECTION ? WELD_KEEP_FLAGGED : 0u) |
                                (mode & OPTIMIZE_FREEZE_INVERT_SELECTION ? WELD_KEEP_OTHERS : 0u)};
}

CElementCount Count(const C3DGeomObject& object) {
    return {size_t(CountTriangles(*object.GetFaceList())), size_t(object.GetPointNbr())};
}

// Has to agree with GetFreezeRule, or the weld would spare other points than the face marks and
// the seam alignment do.
bool IsFrozen(const C3DGeomObject& object, int point, unsigned mode) {
    const C3DPointList& points = *object.GetPointList();
    return mode & (points.GetPoints()[size_t(point)].IsFlagSet(POINT_SELECTED) ? OPTIMIZE_FREEZE_SELECTION
                                                                               : OPTIMIZE_FREEZE_INVERT_SELECTION);
}

/// Calls visit(object, node, stretch) for each object of a class, with the first node that shows it and how far the
/// nodes stretch it at most.
template <class Object, class Visitor> void VisitPlaced(const C3DScene* scene, const Visitor& visit) {
    std::vector<double> stretches;
    CNodeTransforms transforms(0, true);
    const auto objects = FindObjects<Object>(scene, true, [&](size_t index, const C3DSceneNode* node) {
        // An index not met before gets a new entry; further nodes of the same object only raise
        // it.
        if (index == stretches.size()) stretches.push_back(0);
        C3DTVector<float> scale;
        GetMatrixScale(transforms.GetNodeTM(node), scale);
        // The largest axis over all nodes counts: scales of (2, 1, 1) and (1, 3, 1) give 3. Values
        // that are not finite are passed over.
        for (const double length : {scale.x, scale.y, scale.z})
            if (std::isfinite(length)) stretches[index] = std::max(stretches[index], length);
    });
    // Visits start after the whole walk, when the stretch covers all nodes of an object. One that
    // stayed 0 becomes 1, so callers may divide by it.
    for (size_t i = 0; i < objects.size(); ++i)
        visit(*objects[i].object, *objects[i].node, stretches[i] > 0 ? stretches[i] : 1);
}

/// Merges points and faces of one object; true when it has changed.
bool MergeParts(C3DObject& object, double stretch, CSceneOptimizer& optimizer, const CReductionSettings& settings,
                bool isReduced) {
    // First of all, since the seams that are joined below may be sharp edges.
    bool isModified = isReduced && settings.optimizeMode & OPTIMIZE_KEEP_NORMALS &&
                      KeepSmoothness(object, *optimizer.GetScene(GETSCENE_WORKING));
    const double welding = settings.mergesCoplanar ? 0.5 : 1; // of the time
    // Zero still merges points that coincide; a negative distance turns merging off.
    const bool merges = settings.mergeDistance >= 0;
    const auto isFrozen = [&](int point) { return IsFrozen(object, point, settings.optimizeMode); };
    // Seams are aligned only where no merging was asked for, and the weld then follows only if
    // that moved something together.
    if (merges || (isReduced && settings.healsSeams && AlignTornSeams(object, isFrozen))) {
        const CSceneOptimizer::CProgressPart part(optimizer, 0, welding);
        // A distance of 0.1 in the scene is 0.05 in an object stretched by 2. Dividing by the
        // largest stretch keeps the weld within the setting wherever the object is shown. For
        // aligned seams alone, the negative distance becomes 0.
        if (object.Weld3DPoints(std::max(settings.mergeDistance, 0.0f) / stretch, true, CHANNEL_ALL,
                                {GetFreezeRule(settings.optimizeMode)})) {
            isModified = true;
            RemoveDoubledFaces(object);           // shells that lay on one another have become one
            if (merges) ForgetStoredMesh(object); // joined points alone are to be written too
        }
    }
    if (settings.mergesCoplanar && !progressUserCancel()) {
        const CSceneOptimizer::CProgressPart part(optimizer, welding, 1);
        isModified |= object.MergeCoplanarFaces(0, CHANNEL_ALL);
    }
    return isModified;
}

/// The objects whose symmetry cannot be kept as the settings ask, since they have none; empty without any.
CString ListWithoutSymetry(CSceneOptimizer& optimizer) {
    CStringArray names;
    for (const auto& [object, node, instances] : FindObjects<C3DExtObject>(optimizer.GetScene(GETSCENE_WORKING)))
        if (!object->CanKeepSymetry()) names.Add(L'"' + node->GetName() + L'"');
    return Join(names, L", ", kReadableLength);
}

}

// Only sets flags, so the choices of several calls add up. The flags are on points, so a
// neighbouring face whose corners all belong to chosen faces counts as selected, too.
void SelectFaces(C3DScene& scene, const std::function<bool(const C3DSceneNode&, uint32_t)>& isChosen) {
    for (const auto& [node, object] : WalkGeometry(scene, OBJECT_POLYGON)) {
        if (object->GetFaceNbr() == 0) continue;
        const std::span<C3DTPoint<float>> points = object->GetPointList()->GetPoints();
        const C3DFaceList& faces = *object->GetFaceList();
        const std::span<const uint32_t> materials = faces.GetMaterials();
        bool selects = false;
        for (size_t face = 0; face < materials.size(); ++face) {
            // The answer is kept for a run of faces with one material: materials 3, 3, 5, 3 lead
            // to three questions.
            if (face == 0 || materials[face] != materials[face - 1]) selects = isChosen(*node, materials[face]);
            if (!selects) continue;
            for (const int corner : faces.GetCorners(face)) points[size_t(corner)].SetFlags(POINT_SELECTED, true);
        }
    }
}

// A face is left out when all its corners are frozen; one free corner is enough to keep it in.
// False means that nothing is left to merge, which is also the answer for an object without faces.
bool MarkFrozenFaces(C3DGeomObject& object, unsigned mode) {
    const auto isFrozen = [&](int point) { return IsFrozen(object, point, mode); };
    C3DFaceList& faces = *object.GetFaceList();
    bool areAllFrozen = true;
    for (uint32_t face = 0; face < uint32_t(faces.GetSize()); ++face) {
        const bool isKept = std::ranges::all_of(faces.GetCorners(face), isFrozen);
        // Written for kept and free faces alike, so that no mark from before survives.
        faces.SetFaceFlags(face, FACE_LEFT_OUT, isKept);
        areAllFrozen = areAllFrozen && isKept;
    }
    return !areAllFrozen;
}

bool MergeBefore(CSceneOptimizer& optimizer, const CReductionSettings& settings, bool isReduced) {
    const bool isFreezing = GetFreezeRule(settings.optimizeMode).rule;
    const C3DScene* const scene = optimizer.GetScene(GETSCENE_WORKING);
    optimizer.ModifyScene(MODIFYSCENE_BEGIN);
    const CSceneOptimizer::CRelay relay(optimizer);
    optimizer.SetProgressMeshRange(1);
    double allPoints = 0, pointsDone = 0;
    // Progress goes by points: objects of 100 and 300 take the parts from 0 to 0.25 and from 0.25
    // to 1. Objects that are skipped below count as well, so the parts still end at 1.
    for (const auto& entry : FindObjects<C3DObject>(scene)) allPoints += entry.object->GetPointNbr();
    bool isModified = false;
    std::vector<std::pair<C3DExtObject*, CElementCount>> merged;
    VisitPlaced<C3DObject>(scene, [&](C3DObject& object, const C3DSceneNode& node, double stretch) {
        const double begin = pointsDone / allPoints;
        pointsDone += object.GetPointNbr();
        // A cancel skips the remaining objects instead of leaving the function, so the
        // modification begun above still gets its end.
        if (progressUserCancel() || object.GetFaceNbr() == 0 || (node.IsFlagSet(NODE_HIDDEN) && !settings.hiddenNodes))
            return;
        // Null for other kinds of objects, which are merged but keep no record of it.
        auto* const reduced = dynamic_cast<C3DExtObject*>(&object);
        const CElementCount before = Count(object), earlier = reduced ? reduced->GetMerged() : CElementCount();
        const CSceneOptimizer::CProgressPart part(optimizer, begin, pointsDone / allPoints);
        if (!isFreezing || MarkFrozenFaces(object, settings.optimizeMode))
            isModified |= MergeParts(object, stretch, optimizer, settings, isReduced);
        // Also needed where all faces were frozen and nothing was merged, since MarkFrozenFaces
        // has flagged them by then.
        if (isFreezing) object.GetFaceList()->SetFacesFlags(FACE_LEFT_OUT, false);
        const CElementCount left = Count(object); // later, the last result may be shown again
        if (reduced)
            merged.push_back(
                {reduced, {earlier.faces + before.faces - left.faces, earlier.points + before.points - left.points}});
    });
    optimizer.ModifyScene(isModified ? MODIFYSCENE_END_UPDATE : MODIFYSCENE_END);
    // Adds to what earlier calls merged: with 10 faces from before, and 500 now cut to 450, the
    // object records 60.
    for (const auto& [object, size] : merged) object->SetMerged(size);
    // Tells of a cancel, not of changes; what was merged until then stays in the scene.
    return !progressUserCancel();
}

bool ApplySettings(CSceneOptimizer& optimizer, const CReductionSettings& settings) {
    // Flags of earlier settings would otherwise mix with the new ones.
    optimizer.SetFlags(SCENEOPTIMIZER_USER_FLAGS, false);
    optimizer.LoadFlags(settings.GetOptimizerFlags());
    optimizer.LockInitialization();
    optimizer.SetOptimizeMode(int(settings.optimizeMode));
    // Here and below, a negative value leaves the optimizer's own limit as it is.
    if (settings.textureTolerance >= 0) optimizer.SetUVWTolerance(settings.textureTolerance);
    if (settings.colourTolerance >= 0) optimizer.SetVCTolerance(settings.colourTolerance);
    if (settings.normalThreshold >= 0) optimizer.SetNormalThreshold(settings.normalThreshold);
    if (settings.symetryTolerance >= 0) optimizer.SetSymetryTolerance(settings.symetryTolerance);
    // Being a square, it is divided by the square of the stretch: 4 in the scene becomes 1 in an
    // object stretched by 2.
    if (settings.highestCost >= 0) // the square of a distance in the scene
        VisitPlaced<C3DExtObject>(optimizer.GetScene(GETSCENE_WORKING),
                                  [&](C3DExtObject& object, const C3DSceneNode&, double stretch) {
                                      object.SetConstraintRatio(float(settings.highestCost / (stretch * stretch)));
                                  });
    const bool isPrepared = optimizer.Prepare();
    if (!isPrepared) optimizer.SetFlag(SCENEOPTIMIZER_PROGRESSIVE, false); // or unlocking would prepare the rest
    optimizer.UnlockInitialization();
    return isPrepared;
}

CStringArray GetWarnings(CSceneOptimizer& optimizer, const CReductionSettings& settings, bool namesOptions) {
    CStringArray warnings;
    const C3DScene* const scene = optimizer.GetScene(GETSCENE_WORKING);
    const auto isFrozen = [&](const C3DGeomObject& object, int point) {
        return IsFrozen(object, point, settings.optimizeMode);
    };
    // No removable faces are worth this warning only if the scene has faces and something is
    // frozen; otherwise there is another cause.
    if (scene && scene->GetFaceNbr() > 0 && GetFreezeRule(settings.optimizeMode).rule &&
        optimizer.GetInitialRemovableFacesNumber() == 0)
        warnings.Add(LoadStringW(TEXT_ALL_FROZEN));
    // The search is skipped when borders are excluded from the reduction anyway.
    if (scene && !(settings.optimizeMode & OPTIMIZE_EXCLUDE_BORDERS))
        if (const auto nodes = FindSharedBorder(*scene, settings.hiddenNodes, isFrozen))
            warnings.Add(FormatString(namesOptions ? TEXT_SHARED_BORDER_OPTION : TEXT_SHARED_BORDER,
                                      nodes->first->GetName(), nodes->second->GetName()));
    if (const CString names = ListWithoutSymetry(optimizer); !names.IsEmpty())
        warnings.Add(FormatString(namesOptions ? TEXT_NO_SYMMETRY_OPTION : TEXT_NO_SYMMETRY, names));
    return warnings;
}

CString GetWarningOfResult(const CSceneOptimizer& optimizer, bool isJoined) {
    // Touching edges are counted only where the result is a single mesh or will be joined into
    // one; for separate objects the warning stays empty.
    const size_t touching = isJoined || optimizer.HasSingleMesh() ? optimizer.CountNewTouchingEdges() : 0;
    return touching > 0 ? FormatString(TEXT_TOUCHES_ITSELF, touching) : CString();
}
