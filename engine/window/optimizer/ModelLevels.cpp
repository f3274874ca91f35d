/*
 * Turns a model and a recipe into levels of detail that can be shown, measured and saved, without
 * changing the model itself. Compute works on copies: it merges if the settings ask for it,
 * applies the settings, and lets m_optimizer prepare the levels. ShowLevel then places one level
 * in the optimizer, and GetLevelSize, GetLevelShare and IsLowestLevel read whichever was placed
 * last, so they must follow it. MakeResult delivers a scene from the computed levels, while
 * MakeVisibleResult reduces a new copy without the hidden objects in an optimizer of the caller's.
 */
#include "engine/window/optimizer/ModelLevels.h"

#include "3dzor/scene/Texts.h"
#include "3dzor/scene/tree/SceneSize.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "engine/reduction/batch/ScenePreparation.h"
#include "engine/reduction/scene/OmbrevaxObjectCreator.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/UserTexts.h"

namespace {

// Ties each keep flag to the channel it spares and to the name shown for it. ListDropped names the
// attributes in this order.
constexpr struct {
    unsigned keep, channel, text;
} kAttributes[] = {{OPTIMIZE_KEEP_UV, CHANNEL_UVW, TEXT_TEXTURE_COORDINATES},
                   {OPTIMIZE_KEEP_VC, CHANNEL_VC, TEXT_VERTEX_COLORS},
                   {OPTIMIZE_KEEP_NORMALS, CHANNEL_SPEC_NORMAL, TEXT_SPECIFIED_NORMALS}};

// The order of this walk is a contract: Freeze pairs the meshes of a copy with those of the model
// by position, and a recipe's left-out objects are such positions too. GetObjects must walk in the
// same way.
std::vector<C3DGeomObject*> GetMeshes(const C3DScene& scene) {
    std::vector<C3DGeomObject*> meshes;
    for (const auto& [node, mesh] : WalkGeometry(scene, OBJECT_POLYGON, WALK_OBJECTS_ONCE)) meshes.push_back(mesh);
    return meshes;
}

// This walk goes by nodes and not by distinct objects, so an object that two nodes share adds its
// points twice.
CModelSize Measure(const C3DScene& scene, bool withHidden) {
    CModelSize size{CountTriangles(scene, withHidden)};
    for (const auto& [node, mesh] : WalkGeometry(scene, OBJECT_POLYGON))
        if (!node->IsFlagSet(NODE_HIDDEN) || withHidden) size.points += mesh->GetPointNbr();
    return size;
}

bool HoldsAll(const CLevel& level, const CModelSize& model) {
    // The ratio is tested first, because a share of the faces has the SIZE_FACES bit set as well.
    // A ratio is full from 1 on; a count is full once it reaches the model's own, such as 1000
    // faces asked of 1000.
    const int64_t all = level.sizeMode & SIZE_BY_RATIO ? 1 : level.sizeMode & SIZE_FACES ? model.faces : model.points;
    return level.size >= double(all);
}

/// The channel types that the scene has and such a mode leaves out. Textures count as their coordinates.
unsigned FindDropped(const C3DScene& scene, unsigned optimizeMode) {
    const std::vector<C3DGeomObject*> meshes = GetMeshes(scene);
    unsigned dropped = 0;
    for (const auto& attribute : kAttributes) {
        const auto hasIt = [&](C3DGeomObject* mesh) {
            return mesh->GetChannels()->GetChannelsNumber(attribute.channel, true) > 0;
        };
        if (!(optimizeMode & attribute.keep) && std::ranges::any_of(meshes, hasIt)) dropped |= attribute.channel;
    }
    // Textures can be there without any stored coordinates, so the materials are asked as well.
    if (!(optimizeMode & OPTIMIZE_KEEP_UV) && HasTextures(scene)) dropped |= CHANNEL_UVW;
    return dropped;
}

void MarkLeftOutFaces(const C3DScene& scene, unsigned mode) {
    for (C3DGeomObject* mesh : GetMeshes(scene))
        if (mesh->GetFaceNbr() > 0) MarkFrozenFaces(*mesh, mode);
}

}

bool HasTextures(const C3DScene& scene) {
    return std::ranges::any_of(WalkMaterials(scene), [](const C3DMaterial* material) {
        return std::ranges::distance(WalkMaps(*material)) > 0;
    });
}

// The sizes are measured through m_model, as the parameter has been moved from; m_model must
// therefore stay declared before them.
CModelLevels::CModelLevels(CRef<C3DScene> model)
    : m_model(std::move(model)), m_modelSize(Measure(*m_model, true)), m_visibleSize(Measure(*m_model, false)) {
    m_optimizer.SetFlags(SCENEOPTIMIZER_KEEP_ORIGINAL | SCENEOPTIMIZER_OBJECT_RATIO, true);
    // The temporary CRef adds a reference, and Detach hands it to the optimizer, so m_model keeps
    // its own.
    m_optimizer.SetScene(*CRef(m_model).Detach(), true);
}

std::vector<const C3DSceneNode*> CModelLevels::GetObjects() const {
    std::vector<const C3DSceneNode*> nodes;
    for (const auto& [node, mesh] : WalkGeometry(*m_model, OBJECT_POLYGON, WALK_OBJECTS_ONCE)) nodes.push_back(node);
    return nodes;
}

CString CModelLevels::ListDropped() const {
    CStringArray names;
    for (const auto& attribute : kAttributes)
        if (m_dropped & attribute.channel) {
            // If the optimizer holds no coordinates, what gets lost is the textures themselves,
            // and the list says so.
            const bool isProjected = attribute.channel == CHANNEL_UVW && !m_optimizer.ContainUVWInfo();
            names.Add(LoadStringW(isProjected ? TEXT_TEXTURES : attribute.text));
        }
    return Join(names);
}

CRef<C3DScene> CModelLevels::CopyModel() const {
    C3DOmbrevaxObjectCreator creator(OBJECTCREATOR_COPY_POINTS);
    return CRef(m_model->Copy(0, nullptr, &creator));
}

/// Selects in a copy the points that are to stay, and no others.
void CModelLevels::Freeze(C3DScene& copy, const CLevelRecipe& recipe) const {
    // The flags are read from the model and written to the copy. ShowModel freezes the same copy
    // again for each recipe, so the copy's own flags may stem from an earlier one.
    const std::vector<C3DGeomObject*> sources = GetMeshes(*m_model), meshes = GetMeshes(copy);
    std::set<const C3DBaseObject*> leftOut;
    for (size_t i = 0; i < meshes.size(); ++i) {
        if (recipe.leftOut.objects.contains(i)) leftOut.insert(meshes[i]);
        if (meshes[i]->GetPointNbr() == 0) continue;
        const auto* source = sources[i]->GetPointList()->GetPoints().data();
        for (C3DTPoint<float>& point : meshes[i]->GetPointList()->GetPoints()) {
            // Each point is governed by one of two modes, depending on whether it is selected in
            // the model. With OPTIMIZE_FREEZE_INVERT_SELECTION alone, a selected point ends up
            // unselected and all others selected; with neither mode, no point is.
            const unsigned freezing =
                source++->IsFlagSet(POINT_SELECTED) ? OPTIMIZE_FREEZE_SELECTION : OPTIMIZE_FREEZE_INVERT_SELECTION;
            point.SetFlags(POINT_SELECTED, recipe.settings.optimizeMode & freezing);
        }
    }
    SelectFaces(copy, [&](const C3DSceneNode& node, uint32_t material) {
        return leftOut.contains(node.GetBaseObject()) || recipe.leftOut.materials.contains(material);
    });
}

// The copy is made once and marked anew on each call. It belongs to this object, so the reference
// shows the latest recipe only.
C3DScene& CModelLevels::ShowModel(const CLevelRecipe& recipe) {
    if (!m_shownModel) m_shownModel = CopyModel();
    Freeze(*m_shownModel, recipe);
    MarkLeftOutFaces(*m_shownModel, OPTIMIZE_FREEZE_SELECTION);
    return *m_shownModel;
}

/// A copy to be worked on, and the settings that spare what the recipe leaves out.
CRef<C3DScene> CModelLevels::CopyModel(const CLevelRecipe& recipe, CReductionSettings& settings) const {
    CRef<C3DScene> copy = CopyModel();
    settings = recipe.settings;
    if (recipe.leftOut != CLeftOut()) {
        Freeze(*copy, recipe);
        // Freeze has already worked the user's selection mode into the flags, so selected now
        // means frozen. Keeping an inverted mode here would turn that round and free the very
        // points that are to stay. If nothing is left out, flags and mode stay as the user set
        // them.
        settings.optimizeMode = (settings.optimizeMode & ~kSelectionModes) | OPTIMIZE_FREEZE_SELECTION;
    }
    return copy;
}

/// False when the user cancelled.
bool CModelLevels::MakeMergedModel(const CLevelRecipe& recipe) {
    // The old result goes first, so that neither a cancelled run nor settings without merging
    // leave a stale model behind.
    m_mergedModel = {};
    if (!recipe.settings.MergesBefore()) return true;
    CReductionSettings settings;
    const CRef<C3DScene> copy = CopyModel(recipe, settings);
    m_optimizer.SetScene(*CRef(copy).Detach(), true);
    if (!MergeBefore(m_optimizer, settings, false)) return false;
    MarkLeftOutFaces(*copy, settings.optimizeMode);
    m_mergedModel = copy;
    return true;
}

// Old levels are dropped before anything else. With merging, the progress runs from 0 to 0.15 for
// the merged model, to 0.3 for the merging before the levels, and to 1 for the rest; without it,
// the last part takes everything. False can mean that a step was broken off or that no face can be
// removed.
bool CModelLevels::Compute(const CLevelRecipe& recipe) {
    m_optimizer.CleanMultiresolutionScene();
    m_optimizer.SetFlag(SCENEOPTIMIZER_SHOW_SELECTED, false);
    const double merging = recipe.settings.MergesBefore() ? 0.15 : 0; // of the time, and once more for the levels
    {
        const CSceneOptimizer::CProgressPart part(m_optimizer, 0, merging);
        if (!MakeMergedModel(recipe)) return false;
    }
    // Measured after the merging, since a full level means the merged model where there is one.
    m_fullSize = Measure(m_mergedModel ? *m_mergedModel : *m_model, recipe.settings.hiddenNodes);
    m_dropped = FindDropped(*m_model, recipe.settings.optimizeMode);
    CReductionSettings settings;
    m_optimizer.SetScene(*CopyModel(recipe, settings).Detach(), true);
    {
        const CSceneOptimizer::CProgressPart part(m_optimizer, merging, 2 * merging);
        if (!MergeBefore(m_optimizer, settings, true)) return false;
    }
    const CSceneOptimizer::CProgressPart part(m_optimizer, 2 * merging, 1);
    if (!ApplySettings(m_optimizer, settings)) return false;
    m_warnings = ::GetWarnings(m_optimizer, settings);
    const int removable = m_optimizer.GetInitialRemovableFacesNumber(), merged = m_optimizer.GetMergedFacesNumber();
    m_facesOfShare = removable + merged;
    // Faces lost by merging count as part of the whole. With 900 removable and 100 merged faces, a
    // share is measured against 1000, and the heaviest computed level stands at 0.9.
    m_highestShare = 1 - double(merged) / m_facesOfShare;
    if (removable == 0 || !m_optimizer.ComputeLevels()) return false;
    m_optimizer.ShowSelectedFaces(true);
    return true;
}

// Uses an optimizer of its own, so the computed levels stay as they are. The result is 0 if the
// merging does not finish, and a negative tolerance leaves the optimizer's own in force.
int CModelLevels::CountSymetricEdges(const CLevelRecipe& recipe) const {
    CReductionSettings settings;
    CSceneOptimizer optimizer;
    optimizer.SetScene(*CopyModel(recipe, settings).Detach(), true);
    if (!MergeBefore(optimizer, settings, true)) return 0;
    optimizer.LoadFlags(settings.GetOptimizerFlags());
    optimizer.LockInitialization(); // the mirror images need no preparation
    optimizer.SetOptimizeMode(int(settings.optimizeMode));
    if (settings.symetryTolerance >= 0) optimizer.SetSymetryTolerance(settings.symetryTolerance);
    return optimizer.GetSymetricPairsNumber();
}

bool CModelLevels::IsFull(const CLevel& level) const { return HoldsAll(level, m_fullSize); }

C3DScene& CModelLevels::ShowLevel(const CLevel& level) {
    // The size is passed both as a ratio and as a whole number, and the mode tells which one
    // counts: for 0.25 the whole number is a meaningless 0.
    m_optimizer.SetMultiresolutionRatio(level.size, int(level.size), level.sizeMode | SIZE_OF_SCENE);
    return *m_optimizer.GetScene(GETSCENE_MULTIRES_LIVE);
}

CModelSize CModelLevels::GetLevelSize() const {
    return {m_optimizer.GetPlacedLevelInfo(MRINFO_CURRENT_FACES),
            m_optimizer.GetPlacedLevelInfo(MRINFO_CURRENT_POINTS)};
}

// Say the highest share is 0.9 and 1000 faces make up the whole. An asked ratio of 0.95 is
// reported as 0.9. For a count, or at the lowest level, where less may have been asked than can be
// reached, the share comes from the faces removed: 300 gone give 0.9 - 0.3 = 0.6.
double CModelLevels::GetLevelShare(const CLevel& level) const {
    if (IsFull(level)) return 1;
    if (level.sizeMode & SIZE_BY_RATIO && !IsLowestLevel()) return std::min(level.size, m_highestShare);
    const int64_t removed = m_optimizer.GetPlacedLevelInfo(MRINFO_MAX_FACES) - GetLevelSize().faces;
    return m_highestShare - double(removed) / m_facesOfShare;
}

bool CModelLevels::IsLowestLevel() const {
    return GetLevelSize().faces == m_optimizer.GetPlacedLevelInfo(MRINFO_MIN_FACES);
}

// This also moves the live level to the one asked for.
CRef<C3DScene> CModelLevels::MakeResult(const CLevel& level) {
    ShowLevel(level);
    if (!IsFull(level)) return CRef(m_optimizer.GetScene(GETSCENE_MULTIRES | GETSCENE_COPY));

    // A model that is not reduced keeps its polygons and seams.
    C3DOmbrevaxObjectCreator plain(OBJECTCREATOR_PLAIN);
    return CRef((m_mergedModel ? m_mergedModel : m_model)->Copy(0, nullptr, &plain));
}

CRef<C3DScene> CModelLevels::MakeVisibleResult(CLevelRecipe recipe, CLevel level, CSceneOptimizer& optimizer) {
    // Hidden objects may have lost more than their share, or less; what the user has seen counts.
    if (level.sizeMode & SIZE_BY_RATIO && !IsFull(level))
        level = {double(CountTriangles(*MakeResult(level), false)), SIZE_FACES | SIZE_BY_COUNT};
    recipe.settings.hiddenNodes = false;
    CReductionSettings settings;
    CRef<C3DScene> result = CopyModel(recipe, settings);
    optimizer.SetProgressCallback(nullptr, nullptr);
    // Passing false leaves the ownership with result, which is returned, unlike the copies that
    // are detached elsewhere.
    optimizer.SetScene(*result, false);
    // The hidden objects take no part here, so the level is held against the visible size. A full
    // level is still merged if the settings say so, but not reduced.
    const bool isReduced = !HoldsAll(level, m_visibleSize);
    MergeBefore(optimizer, settings, isReduced);
    if (isReduced) {
        ApplySettings(optimizer, settings);
        bool isCancelled = false;
        optimizer.Optimize(level.size, isCancelled, level.sizeMode | SIZE_OF_SCENE);
    }
    optimizer.GetScene(0);
    return result;
}
