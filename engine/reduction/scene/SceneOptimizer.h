#pragma once

#include "engine/reduction/scene/ExtObject.h"
#include "engine/reduction/scene/OmbrevaxProgress.h"
#include "engine/reduction/scene/ProgressWindows.h"
#include "engine/reduction/scene/SceneObjects.h"

#include <functional>
#include <memory>
#include <optional>

enum _SCENEOPTIMIZER_FLAGS : unsigned {
    SCENEOPTIMIZER_HIDDEN_NODES = 0x1,   ///< reduce hidden nodes, too
    SCENEOPTIMIZER_SHOW_SELECTED = 0x2,  ///< mark the faces that are left out
    SCENEOPTIMIZER_PROGRESSIVE = 0x4,    ///< spare small objects until the large ones have come down to their size
    SCENEOPTIMIZER_LEAST_MOVEMENT = 0x8, ///< take faces from where the scene moves least; wins over the one before
    SCENEOPTIMIZER_USER_FLAGS = 0xFFFF,
    SCENEOPTIMIZER_KEEP_ORIGINAL = 0x10000, ///< a reduction that was applied can still be taken back
    SCENEOPTIMIZER_OBJECT_RATIO = 0x20000,  ///< ratios hold for each object as they are, and all levels can be had
    SCENEOPTIMIZER_OWNS_SCENE = 0x1000000,
    SCENEOPTIMIZER_NEW_SCENE = 0x2000000, ///< the scene replaced another one
};

enum _GETSCENE_FLAGS : unsigned {
    GETSCENE_SHOW_ORIGINAL = 0x1,
    GETSCENE_APPLY = 0x4,          ///< what was reduced becomes final, unless originals are kept
    GETSCENE_WORKING = 0x8,        ///< the scene as it is; wins over all others
    GETSCENE_MULTIRES_LIVE = 0x10, ///< the scene whose objects can be set to any level; their meshes must not be edited
    GETSCENE_MULTIRES = 0x20,      ///< the same, fixed at its level
    GETSCENE_COPY = 0x100,         ///< with the last one: fixes a copy, which the caller owns
    GETSCENE_RELEASE_WORKING = 0x200,
};

enum _ModifySceneMode { MODIFYSCENE_BEGIN = 1, MODIFYSCENE_END = 2, MODIFYSCENE_END_UPDATE = 4 };

enum _MultiresolutionInfo {
    MRINFO_MIN_FACES,
    MRINFO_MIN_POINTS,
    MRINFO_MAX_FACES,
    MRINFO_MAX_POINTS,
    MRINFO_CURRENT_FACES,
    MRINFO_CURRENT_POINTS,
};

/// Reduces the meshes of a scene. Settings go to every one of them; questions are answered by the first that has an
/// answer.
///
/// A size is shared out among the objects in one of three ways. With SCENEOPTIMIZER_LEAST_MOVEMENT, as the command line
/// does it, faces go where the scene's surface moves least. Without a flag every object gets the same ratio, and with
/// SCENEOPTIMIZER_PROGRESSIVE small ones get a higher one.
///
/// For one result, call Optimize and then GetScene. For any level at once, as a slider needs it:
///
///     optimizer.SetFlag(SCENEOPTIMIZER_LEAST_MOVEMENT, true);
///     optimizer.SetScene(scene, false);                      // then the settings
///     MergeBefore(optimizer, CReductionSettings(), true);    // or torn seams gape; see ScenePreparation.h
///     C3DScene* levels = optimizer.ComputeLevels();          // slow, and may be cancelled; again after a setting
///     optimizer.SetMultiresolutionRatio(0.3, 0, SIZE_FACES | SIZE_BY_RATIO);   // quick; draw `levels`
///     optimizer.SetMultiresolutionRatio(0, 5000, SIZE_POINTS | SIZE_BY_COUNT);
///     int faces = optimizer.GetPlacedLevelInfo(MRINFO_CURRENT_FACES);
///     CRef<C3DScene> result(optimizer.GetScene(GETSCENE_MULTIRES | GETSCENE_COPY));   // to be saved
///
/// With that flag a level has the very meshes that Optimize gives for the same size, whichever level came before.
class CSceneOptimizer : public CProgressReporter {
public:
    CSceneOptimizer() { SetProgressCallback(DefaultProgressCallback, this); }
    CSceneOptimizer(const CSceneOptimizer&) = delete;
    CSceneOptimizer& operator=(const CSceneOptimizer&) = delete;
    ~CSceneOptimizer() { DeleteScene(); }

    /// Puts engine objects (C3DExtObject) in place of the scene's other polygon meshes and patches. An owned scene is
    /// released with the optimizer or when another takes its place.
    void SetScene(C3DScene& scene, bool owned);
    C3DScene* DetachScene() { return std::exchange(m_scene, nullptr); }
    void DeleteScene();
    bool IsNewScene() const { return IsFlagSet(SCENEOPTIMIZER_NEW_SCENE); }
    bool OptimizerHandleDeletion() const { return IsFlagSet(SCENEOPTIMIZER_OWNS_SCENE); }
    /// See _GETSCENE_FLAGS; null when there is no such scene.
    C3DScene* GetScene(unsigned flags);

    /// Reduces every object as far as it goes and makes the multiresolution scene of that, in place of an earlier one
    /// and at full detail. The optimizer owns it. The working scene shows its originals afterwards. Null when there is
    /// nothing to reduce or the user cancelled.
    C3DScene* ComputeLevels();
    /// A new scene with all levels of every object, for the caller; null when there are none or the user cancelled.
    C3DScene* GetMultiresolutionScene();
    /// The multiresolution scene, which the optimizer owns, from what C3DExtObject::GetMultiresolutionData gave for the
    /// objects: a host keeps the bytes of each in its custom data, as binary data under the key 'MRDT'. Null without a
    /// scene. Objects that carry none stay as they are.
    C3DScene* GetMultiresolutionSceneFromMRData();
    bool HasMultiresolutionScene() const { return bool(m_multiresolution); }
    void CleanMultiresolutionScene();

    void SetFlags(unsigned bits, bool on) { m_flags = on ? m_flags | bits : m_flags & ~bits; }
    void SetFlag(_SCENEOPTIMIZER_FLAGS bit, bool on) { SetFlags(bit, on); }
    bool IsFlagSet(unsigned all) const { return (m_flags & all) == all; }
    /// The user's options, to be kept between runs. Loading sets options but clears none.
    unsigned SaveFlags() const { return m_flags & SCENEOPTIMIZER_USER_FLAGS; }
    void LoadFlags(unsigned saved) { m_flags |= saved & SCENEOPTIMIZER_USER_FLAGS; }
    bool CanOptimizeNode(const C3DSceneNode* node) const;
    /// Whether the scene, when it was set, had one mesh once and no other, apart from hidden ones that don't count.
    bool HasSingleMesh() const { return (IsFlagSet(SCENEOPTIMIZER_HIDDEN_NODES) ? m_meshes : m_shownMeshes) == 1; }

    // Settings; see C3DExtObject. True when an object changed.

    bool SetOptimizeMode(int mode, bool = true);
    bool SetOptimizeExtMode(int mode, bool = true);
    /// For one object, or for all when it is null.
    bool SetOptimizeMode(C3DExtObject* object, OPTIMIZE_MODE option, bool on);
    bool SelectMaterial(C3DExtObject* object, unsigned materialId, bool select);
    bool SetConstraintRatio(float highestCost);
    bool SetNormalThreshold(double radians);
    bool SetSymetryTolerance(float tolerance);
    bool SetUVWTolerance(float tolerance);
    bool SetVCTolerance(int tolerance);
    /// What any object has set.
    int GetOptimizeMode() const;
    float GetConstraintRatio() const; ///< -1 without objects
    double GetNormalThreshold() const;
    float GetSymetryTolerance() const;
    float GetUVWTolerance() const;
    int GetVCTolerance() const;
    bool ContainMaterialFrontier() const;
    bool ContainNormalInfo() const;
    bool ContainUVWInfo() const;
    bool ContainVCInfo() const;

    /// Between these two, settings change without messages. The last unlock shares out the progressive thresholds.
    void LockInitialization() { ++m_lock; }
    void UnlockInitialization();
    /// Between its begin and end the scene shows its originals, which may be edited. An edit of a result is lost with
    /// the next one, unless the result was applied.
    void ModifyScene(_ModifySceneMode mode);
    void ShowSelectedFaces(bool show);

    // Reduction

    /// Prepares all objects side by side, which else happens to each when it is first needed and cannot be cancelled
    /// then. False when the user cancelled.
    bool Prepare();
    /// Reduces all objects to a share of what may go, or to a number of faces or points (_SIZE_MODE). The number is
    /// what each object is left with; with SIZE_OF_SCENE or SCENEOPTIMIZER_LEAST_MOVEMENT it is the scene's total, in
    /// which objects count at each node that shows them. Returns how many are gone: fewer than asked for when
    /// something has to stay. After a cancel the scene is as it was.
    int Optimize(double size, bool& cancelled, unsigned sizeMode);
    /// The ratio of the last reduction that wasn't cancelled.
    double GetOptimisationRatio() const { return m_ratio; }
    /// Sets the level of the multiresolution scene; `count` counts when the mode says so. Takes the time of the
    /// contractions between the two levels. Levels made of stored data know no movement and follow the other rules.
    /// Unless the count is the scene's total, as for Optimize, objects in their order get what those before have left
    /// of it; but without the progressive flag all except the last two follow the ratio, as does the only one among
    /// several nodes.
    bool SetMultiresolutionRatio(double ratio, int count, unsigned sizeMode);
    /// Sums over the multiresolution objects, or what the one made from `object` answers.
    int GetMultiresolutionInfo(_MultiresolutionInfo what, const C3DExtObject* object = nullptr) const;
    /// The same with objects counted at each node that shows them, as sizes are meant where the scene moves least.
    int GetPlacedLevelInfo(_MultiresolutionInfo what) const;
    int GetObjectToOptimize() const;

    bool IsProgressiveRatioEnabled() const {
        return IsFlagSet(SCENEOPTIMIZER_PROGRESSIVE) && GetObjectToOptimize() >= 2;
    }
    static double ComputeProgressiveThreshold(int points, int largest) {
        return std::min(1.0, double(float(points) * 1.5f) / largest);
    }
    double GetObjectRatioFromGlobalRatio(double ratio, double threshold) const {
        return GetObjectRatioFromGlobalRatio(IsProgressiveRatioEnabled(), ratio, threshold);
    }
    static double GetObjectRatioFromGlobalRatio(bool progressive, double ratio, double threshold) {
        return GetRatioOfObject(progressive, ratio, threshold);
    }

    // Sums over all nodes, objects shown by several counted at each.
    int GetInitialRemovableElementNumber(bool faces) const;
    int GetRemovedElementNumber(bool faces) const;
    int GetInitialRemovableFacesNumber() const { return GetInitialRemovableElementNumber(true); }
    int GetInitialRemovablePointsNumber() const { return GetInitialRemovableElementNumber(false); }
    int GetRemovedFacesNumber() const { return GetRemovedElementNumber(true); }
    int GetRemovedPointsNumber() const { return GetRemovedElementNumber(false); }
    int GetSymetricPairsNumber() const;
    int GetEdgesNumber() const;       ///< before the reduction
    int GetMergedFacesNumber() const; ///< that went before the reduction, see C3DExtObject::SetMerged
    /// At how many edges more than before the last result touches itself, or the level at hand, in closed meshes.
    size_t CountNewTouchingEdges() const;

    // Progress

    /// The callback at first: where the program has windows, it shows an information box and a progress dialog.
    static bool DefaultProgressCallback(unsigned message, const OmbrevaxProgressInfo& info, void* optimizer);
    /// The parent of these.
    void SetOptimizerWnd(CWnd* window) { m_windows.parent = window; }
    CWnd* GetOptimizerWnd() const { return m_windows.parent; }
    /// Opens the information box, with a numbered text or the one it had, or closes it; not while settings are locked.
    void ShowInformation(bool show, int textId = -1);

private:
    C3DScene* GetLevelScene(unsigned flags);
    void BeginMeshes(_PROGRESS_OPERATION operation);
    void NextMesh();
    void MarkLeftOutFaces();

    using CEntry = TSceneEntry<C3DExtObject>;
    using CLevelEntry = TSceneEntry<CMultiresolutionObject>;
    std::vector<CEntry> GetObjects() const;
    std::vector<CLevelEntry> GetLevelObjects() const;

    // These are false when the user cancelled.
    static constexpr double kAsItIs = -1; ///< in place of an object's ratio
    bool OptimizeByMovement(const std::vector<CEntry>& objects, double size, unsigned sizeMode);
    bool OptimizeByRule(std::vector<CEntry> objects, double size, unsigned sizeMode);
    bool OptimizeAhead(const std::vector<CEntry>& objects, const std::vector<double>& ratios, unsigned sizeMode);
    bool OptimizeEach(const std::vector<CEntry>& objects, bool countsPoints,
                      const std::function<void(size_t, bool&)>& optimize);

    /// The ratio for the whole scene that leaves as many faces or points as asked for.
    static double FindRatio(double size, const std::function<double(double ratio)>& getSize);
    bool FindShares();
    void SetLevelByMovement(const std::vector<CLevelEntry>& objects, double size, unsigned sizeMode);
    void SetLevelByRule(const std::vector<CLevelEntry>& objects, double ratio, int count, unsigned sizeMode);

    template <class Setter> bool SetAll(Setter set, C3DExtObject* only = nullptr, bool isOfMaterials = false);
    template <class T> bool SetAll(bool (C3DExtObject::*set)(T), T value);
    template <class T, class Getter> T GetFirst(Getter get, T unset, T missing) const;
    template <class Getter> int Sum(Getter get) const;

    friend class C3DExtObject;
    const std::shared_ptr<CSceneOptimizer> m_self{this, [](CSceneOptimizer*) {}}; ///< tells objects that it still lives
    unsigned m_flags = 0;
    CProgressWindows m_windows;
    C3DScene* m_scene = nullptr;         ///< owned as the flag says
    int m_meshes = 0, m_shownMeshes = 0; ///< nodes with one when the scene was set
    CRef<C3DScene> m_multiresolution;
    std::optional<CSceneShares> m_shares; ///< among its objects
    double m_ratio = 1;
    int m_lock = 0;
};
