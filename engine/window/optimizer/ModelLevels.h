#pragma once

#include "engine/reduction/batch/BatchSettings.h"
#include "engine/reduction/scene/SceneOptimizer.h"

#include <set>

/// The parts of a model that stay as they are.
struct CLeftOut {
    std::set<size_t> objects; ///< by their places among `CModelLevels::GetObjects`
    std::set<uint32_t> materials;

    bool operator==(const CLeftOut&) const = default;
};

/// All that decides which levels a model has.
struct CLevelRecipe {
    CReductionSettings settings;
    CLeftOut leftOut;

    bool operator==(const CLevelRecipe&) const = default;
};

/// A level, as the user asks for it.
struct CLevel {
    double size = 1;
    unsigned sizeMode = SIZE_FACES | SIZE_BY_RATIO;
};

/// See `CountTriangles`.
struct CModelSize {
    int64_t faces = 0, points = 0;
};

/// Also those without coordinates, which may be projected.
bool HasTextures(const C3DScene& scene);

/// A model and, once they are computed, all its levels; each of them is what a batch run makes of the same settings.
/// The model itself is never changed: all work is done on copies.
class CModelLevels {
public:
    /// The scene consists of engine objects.
    explicit CModelLevels(CRef<C3DScene> model);

    const C3DScene& GetModel() const { return *m_model; }
    const CModelSize& GetModelSize(bool withHidden = true) const { return withHidden ? m_modelSize : m_visibleSize; }
    /// The nodes that first show each of its meshes.
    std::vector<const C3DSceneNode*> GetObjects() const;
    CSceneOptimizer& GetOptimizer() { return m_optimizer; }

    /// The model to be drawn, with the faces marked that the recipe leaves out. May be called during `Compute`.
    C3DScene& ShowModel(const CLevelRecipe& recipe);

    /// Takes long; the optimizer's callback is told how long and may cancel. False then, or when nothing can go.
    bool Compute(const CLevelRecipe& recipe);
    /// What the user should know of the levels, in whole sentences.
    const CStringArray& GetWarnings() const { return m_warnings; }

    /// The edges whose mirror image is an edge, too. Takes a while, and may be called during `Compute`.
    int CountSymetricEdges(const CLevelRecipe& recipe) const;

    // With levels:

    /// Whether that level leaves the model as large as it is.
    bool IsFull(const CLevel& level) const;
    /// The scene to be drawn at that level, with the faces marked that are left out.
    C3DScene& ShowLevel(const CLevel& level);
    /// Of the level that was last shown.
    CModelSize GetLevelSize() const;
    /// The share of the level that was last shown as this one: what was asked for, unless there is no such level.
    double GetLevelShare(const CLevel& level) const;
    bool IsLowestLevel() const;
    /// What the full level is where the settings merge points or faces, with the same marks; else null, and it is the
    /// model.
    C3DScene* GetMergedModel() const { return m_mergedModel.Get(); }
    const CModelSize& GetFullSize() const { return m_fullSize; }
    /// The channel types that the model has and its levels lack; the full one is still to lose them.
    unsigned GetDropped() const { return m_dropped; }
    /// These in words for the user.
    CString ListDropped() const;
    /// A new scene to be saved.
    CRef<C3DScene> MakeResult(const CLevel& level);
    /// The same of the model without its hidden objects, which needs a reduction of its own and no levels. For a share
    /// it has as many faces as the level shows. The optimizer is a new one and has to outlive the result.
    CRef<C3DScene> MakeVisibleResult(CLevelRecipe recipe, CLevel level, CSceneOptimizer& optimizer);

private:
    CRef<C3DScene> CopyModel() const;
    CRef<C3DScene> CopyModel(const CLevelRecipe& recipe, CReductionSettings& settings) const;
    bool MakeMergedModel(const CLevelRecipe& recipe);
    void Freeze(C3DScene& copy, const CLevelRecipe& recipe) const;

    CRef<C3DScene> m_model, m_shownModel, m_mergedModel;
    CModelSize m_modelSize, m_visibleSize, m_fullSize;
    unsigned m_dropped = 0;
    CSceneOptimizer m_optimizer;
    int m_facesOfShare = 0;
    double m_highestShare = 1; // what merging has left of the model before its reduction
    CStringArray m_warnings;
};
