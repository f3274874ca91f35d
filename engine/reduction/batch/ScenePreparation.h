#pragma once

#include "engine/reduction/batch/BatchSettings.h"

class C3DGeomObject;
class C3DScene;

// The steps from a scene that was read to one that is ready to be reduced, in their order. The command line, the batch
// run and the optimizer window all take them, and so come to the same meshes.

/// Selects the points of the chosen faces, for OPTIMIZE_FREEZE_SELECTION.
void SelectFaces(C3DScene& scene, const std::function<bool(const C3DSceneNode& node, uint32_t material)>& isChosen);

/// Marks the faces of which the mode freezes every point (FACE_LEFT_OUT), and no others; false when these are all.
bool MarkFrozenFaces(C3DGeomObject& object, unsigned mode);

/// Merges points and faces in the optimizer's scene as the settings ask. Torn seams are joined only in a scene that
/// will be reduced. What goes here counts in the share that a reduction leaves, also when it is called again for the
/// next level. False when the user cancelled.
bool MergeBefore(CSceneOptimizer& optimizer, const CReductionSettings& settings, bool isReduced);

/// Hands the settings to the optimizer and has it prepare its objects. False when the user cancelled.
bool ApplySettings(CSceneOptimizer& optimizer, const CReductionSettings& settings);

/// What the user should know before the prepared objects are reduced, in whole sentences: all of them are frozen, two
/// share an open edge where they may crack, or some have no symmetry that could be kept. They may name options of the
/// command line.
CStringArray GetWarnings(CSceneOptimizer& optimizer, const CReductionSettings& settings, bool namesOptions = false);

/// What the user should know of the last result, or of the level at hand: that closed surfaces have come to touch
/// themselves. Empty if they have not, or if the file holds several objects apart: it matters only to those who print.
CString GetWarningOfResult(const CSceneOptimizer& optimizer, bool isJoined = true);
