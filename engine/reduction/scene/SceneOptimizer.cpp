/*
 * Holds a scene whose meshes were replaced by engine objects, passes settings to them and hands
 * out the scene, or its levels, for display or saving. Objects are looked up by walking the scene
 * at each call, so no list has to be kept in step with edits. Setters run through SetAll, which
 * puts a message around the change and then renews the marks of left-out faces; getters take one
 * object's answer, join them or sum them over nodes. While the lock count is above zero, messages
 * and marks are held back. The multiresolution scene is kept beside the working one and can
 * outlast it.
 */
#include "engine/reduction/scene/SceneOptimizer.h"

#include "3dzor/scene/objects/ObjectCreator.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "engine/reduction/Texts.h"
#include "engine/reduction/levels/MultiresolutionObject.h"
#include "engine/reduction/scene/OmbrevaxObjectCreator.h"
#include "platform/core/Lookup.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/threads/Parallel.h"

#include <algorithm>
#include <atomic>
#include <thread>
#include <unordered_map>

// Scenes

void CSceneOptimizer::SetScene(C3DScene& scene, bool owned) {
    // The same scene again changes nothing, not even its ownership: `owned` is not looked at then.
    if (&scene == m_scene) return;
    // Once on, the flag carries over to later scenes. m_scene has to be read here, before
    // DeleteScene empties it.
    SetFlag(SCENEOPTIMIZER_NEW_SCENE, m_scene != nullptr || IsNewScene());
    // The old scene goes by its own ownership flag, so this must come before the flag is set for
    // the new one.
    DeleteScene();
    SetFlag(SCENEOPTIMIZER_OWNS_SCENE, owned);
    m_scene = &scene;
    C3DOmbrevaxObjectCreator creator(OBJECTCREATOR_SHARE_POINTS);
    scene.ConvertToType(nullptr, &creator);
    // Both count nodes, not objects, and skip meshes without faces. One mesh at two visible nodes
    // and a hidden one gives 3 and 2, so HasSingleMesh says no.
    m_meshes = m_shownMeshes = 0;
    const auto count = [&](size_t, const C3DSceneNode* node) {
        if (node->GetGeomObject()->GetFaceNbr() == 0) return;
        ++m_meshes;
        m_shownMeshes += !node->IsFlagSet(NODE_HIDDEN);
    };
    // Passes true whatever the flag for hidden nodes says: their objects get the optimizer as
    // well, and switching the flag later needs no new SetScene.
    for (const CEntry& entry : FindObjects<C3DExtObject>(m_scene, true, count))
        entry.object->SetOptimizer(*this, entry.node);
}

void CSceneOptimizer::DeleteScene() {
    // Detaching happens in either case and comes first: m_scene is already null while an owned
    // scene is deleted, and one that isn't owned is just let go.
    if (C3DScene* scene = DetachScene(); OptimizerHandleDeletion()) DeleteMe(scene);
}

// Without a node the answer is yes, as for a visible one.
bool CSceneOptimizer::CanOptimizeNode(const C3DSceneNode* node) const {
    return IsFlagSet(SCENEOPTIMIZER_HIDDEN_NODES) || !node || !node->IsFlagSet(NODE_HIDDEN);
}

// Lists fully hidden objects even when hidden nodes don't count; these then have 0 instances. A
// caller that must leave them out has to check the entry's node or multiply by the instances.
std::vector<CSceneOptimizer::CEntry> CSceneOptimizer::GetObjects() const {
    return FindObjects<C3DExtObject>(m_scene, IsFlagSet(SCENEOPTIMIZER_HIDDEN_NODES));
}

// Counts objects, not nodes, and those of the multiresolution scene once there is one. An entry's
// node is hidden only if all nodes of its object are, so one visible node is enough to count.
int CSceneOptimizer::GetObjectToOptimize() const {
    if (m_multiresolution) return int(GetLevelObjects().size());
    const std::vector<CEntry> objects = GetObjects();
    return int(std::count_if(objects.begin(), objects.end(),
                             [&](const CEntry& entry) { return CanOptimizeNode(entry.node); }));
}

// The working scene is handed out untouched, and levels take a path of their own. Otherwise each
// object is first switched to its original or its result, and then, if asked for, the reduction is
// applied, to hidden objects as well.
C3DScene* CSceneOptimizer::GetScene(unsigned flags) {
    if (flags & GETSCENE_WORKING) return m_scene;
    if (flags & (GETSCENE_MULTIRES_LIVE | GETSCENE_MULTIRES)) return GetLevelScene(flags);
    MarkLeftOutFaces();
    for (const auto& [object, node, instances] : GetObjects()) {
        object->PrepareDisplayedObject(!(flags & GETSCENE_SHOW_ORIGINAL));
        if (flags & GETSCENE_APPLY) object->ApplyOptimization();
    }
    return m_scene;
}

// Makes the levels when first needed, then hands out the live scene, the same scene fixed in
// place, or a fixed copy. Live wins over the others, so GETSCENE_COPY has no effect beside it.
C3DScene* CSceneOptimizer::GetLevelScene(unsigned flags) {
    if (!m_multiresolution) m_multiresolution = CRef(GetMultiresolutionScene());
    std::unordered_map<uint32_t, CRef<C3DExtObject>> sources; // which may be released before they are asked
    // These references keep the source objects alive past DeleteScene below, for RestoreFaces is
    // still called on them. If an ID turns up twice, its first object stays.
    if (flags & GETSCENE_MULTIRES)
        for (const CEntry& entry : GetObjects())
            sources.try_emplace(entry.object->GetObjectID(), CRef<C3DExtObject>::Share(entry.object));
    // Not earlier: the levels are made from the working scene, and the sources are taken from it.
    if (flags & GETSCENE_RELEASE_WORKING) DeleteScene();
    if (!m_multiresolution || flags & GETSCENE_MULTIRES_LIVE) return m_multiresolution.Get();
    const bool copies = flags & GETSCENE_COPY;
    // Fixing in place changes the very objects that the shares were worked out for, so these are
    // dropped; a copy leaves them valid.
    if (!copies) m_shares.reset();
    C3DObjectCreator creator;
    C3DScene* const scene = copies ? m_multiresolution->Copy(0, nullptr, &creator) : m_multiresolution.Get();
    for (const CLevelEntry& entry : GetLevelObjects()) {
        const auto* const source = FindValue(sources, entry.object->GetSourceID());
        // The entries come from the optimizer's own level scene. For a copy, the counterpart is
        // looked up by object ID; else the object itself is fixed.
        C3DBaseObject* const fixed =
            copies ? creator.GetCopyOf(entry.object->GetObjectID(), scene) : static_cast<C3DBaseObject*>(entry.object);
        // Has to come before the freezing below. Objects whose source wasn't found go without it.
        if (source && fixed) (*source)->RestoreFaces(*entry.object, *ObjectAs<C3DGeomObject>(fixed));
    }
    // Each object is frozen once, however many nodes show it.
    for (const auto& [node, geom] : WalkGeometry(*scene, OBJECT_GEOMETRY, WALK_OBJECTS_ONCE))
        if (auto* object = dynamic_cast<CMultiresolutionObject*>(geom)) object->FreezeObject();
    return scene;
}

// Settings

/// Tells every object, or `only` one; true when something changed.
template <class Setter> bool CSceneOptimizer::SetAll(Setter set, C3DExtObject* only, bool isOfMaterials) {
    m_progress.operation = isOfMaterials ? PROGRESS_OP_MATERIALS : PROGRESS_OP_SETTINGS;
    ShowInformation(true, isOfMaterials ? TEXT_UPDATING_MATERIALS : TEXT_INITIALIZING);
    // The `|=` below calls the setter on every object, where `||` would stop at the first one that
    // changed.
    bool changed = false;
    if (only)
        changed = set(*only);
    else
        for (const auto& [object, node, instances] : GetObjects()) changed |= set(*object);
    MarkLeftOutFaces();
    ShowInformation(false);
    return changed;
}

template <class T> bool CSceneOptimizer::SetAll(bool (C3DExtObject::*set)(T), T value) {
    return SetAll([&](C3DExtObject& object) { return (object.*set)(value); });
}

bool CSceneOptimizer::SetOptimizeMode(int mode, bool) {
    return SetAll([&](C3DExtObject& object) { return object.SetOptimizeMode(mode); });
}
bool CSceneOptimizer::SetOptimizeExtMode(int mode, bool) {
    return SetAll([&](C3DExtObject& object) { return object.SetOptimizeExtMode(mode); });
}
bool CSceneOptimizer::SetOptimizeMode(C3DExtObject* object, OPTIMIZE_MODE option, bool on) {
    return SetAll([&](C3DExtObject& each) { return each.SetOptimizeMode(option, on); }, object);
}
bool CSceneOptimizer::SelectMaterial(C3DExtObject* object, unsigned materialId, bool select) {
    return SetAll([&](C3DExtObject& each) { return each.SelectMaterial(materialId, select); }, object, true);
}
bool CSceneOptimizer::SetConstraintRatio(float highestCost) {
    return SetAll(&C3DExtObject::SetConstraintRatio, highestCost);
}
bool CSceneOptimizer::SetNormalThreshold(double radians) { return SetAll(&C3DExtObject::SetNormalThreshold, radians); }
bool CSceneOptimizer::SetSymetryTolerance(float tolerance) {
    return SetAll(&C3DExtObject::SetSymetryTolerance, tolerance);
}
bool CSceneOptimizer::SetUVWTolerance(float tolerance) { return SetAll(&C3DExtObject::SetUVWTolerance, tolerance); }
bool CSceneOptimizer::SetVCTolerance(int tolerance) { return SetAll(&C3DExtObject::SetVCTolerance, tolerance); }

/// The first answer that isn't `unset`; `missing` when there is none.
template <class T, class Getter> T CSceneOptimizer::GetFirst(Getter get, T unset, T missing) const {
    // Passes over objects that answer `unset`: normal thresholds of -1, 0.3 and 0.5 give 0.3. With
    // false for both values, as the Contain questions have it, the result is true as soon as one
    // object says yes.
    for (const auto& [object, node, instances] : GetObjects())
        if (const T value = std::invoke(get, *object); value != unset) return value;
    return missing;
}

int CSceneOptimizer::GetOptimizeMode() const {
    int mode = 0;
    // The bits of all objects are joined, so a set bit need not hold for each of them.
    for (const auto& [object, node, instances] : GetObjects()) mode |= object->GetOptimizeMode();
    return mode;
}
// Takes the first object's answer as it is, where GetFirst would go on past an unset one.
float CSceneOptimizer::GetConstraintRatio() const {
    const std::vector<CEntry> objects = GetObjects();
    return objects.empty() ? -1 : objects[0].object->GetConstraintRatio();
}
float CSceneOptimizer::GetSymetryTolerance() const {
    const std::vector<CEntry> objects = GetObjects();
    return objects.empty() ? 0 : objects[0].object->GetSymetryTolerance();
}
double CSceneOptimizer::GetNormalThreshold() const { return GetFirst(&C3DExtObject::GetNormalThreshold, -1.0, 0.0); }
float CSceneOptimizer::GetUVWTolerance() const { return GetFirst(&C3DExtObject::GetUVWTolerance, -1.0f, 0.0f); }
int CSceneOptimizer::GetVCTolerance() const { return GetFirst(&C3DExtObject::GetVCTolerance, -1, 0); }
bool CSceneOptimizer::ContainMaterialFrontier() const {
    return GetFirst(&C3DExtObject::ContainMaterialFrontier, false, false);
}
bool CSceneOptimizer::ContainNormalInfo() const { return GetFirst(&C3DExtObject::ContainNormalInfo, false, false); }
bool CSceneOptimizer::ContainUVWInfo() const { return GetFirst(&C3DExtObject::ContainUVWInfo, false, false); }
bool CSceneOptimizer::ContainVCInfo() const { return GetFirst(&C3DExtObject::ContainVCInfo, false, false); }

void CSceneOptimizer::UnlockInitialization() {
    // Goes down first, because ShowInformation and MarkLeftOutFaces do nothing while the count is
    // above zero.
    --m_lock;
    m_progress.operation = PROGRESS_OP_SETTINGS;
    ShowInformation(true, TEXT_INITIALIZING);
    MarkLeftOutFaces();
    ShowInformation(false);
    if (!IsProgressiveRatioEnabled()) return;
    const std::vector<CEntry> objects = GetObjects();
    std::vector<int> points;
    for (const auto& [object, node, instances] : objects) points.push_back(object->GetInitialRemovablePointsNumber());
    // Without objects this is the end iterator, which the loop below then doesn't dereference.
    const auto largest = std::max_element(points.begin(), points.end());
    // The largest object keeps the threshold it has; the others get 1.5 times their points over
    // its points, at most 1. Beside 6000 points, 1000 give 0.25 and 5000 give 1. Of several
    // equally large ones, the first is left out.
    for (size_t i = 0; i < objects.size(); ++i)
        if (points.begin() + ptrdiff_t(i) != largest)
            objects[i].object->SetProgressiveThreshold(ComputeProgressiveThreshold(points[i], *largest));
}

// Both ways to end close the edit; they differ in what the objects are told and in that the marks
// are renewed after an update.
void CSceneOptimizer::ModifyScene(_ModifySceneMode mode) {
    for (const auto& [object, node, instances] : GetObjects()) {
        if (mode == MODIFYSCENE_BEGIN) object->BeginModifyInitialObject();
        if (mode == MODIFYSCENE_END || mode == MODIFYSCENE_END_UPDATE)
            object->EndModifyInitialObject(mode == MODIFYSCENE_END_UPDATE);
    }
    if (mode == MODIFYSCENE_END_UPDATE) MarkLeftOutFaces();
}

/// Objects lose their marks with each change, and the flag may have been set without a word to them.
void CSceneOptimizer::MarkLeftOutFaces() {
    // UnlockInitialization calls this again once it has lowered the count, so changes made under
    // the lock get their marks then.
    if (m_lock > 0) return;
    for (const auto& [object, node, instances] : GetObjects())
        object->ShowSelectedFaces(IsFlagSet(SCENEOPTIMIZER_SHOW_SELECTED));
}

bool CSceneOptimizer::Prepare() {
    const std::vector<CEntry> objects = GetObjects();
    std::atomic<bool> isCancelled = false;
    const std::thread::id caller = std::this_thread::get_id();
    // Objects may call this from other threads. The calling thread alone asks the cancel button;
    // the others read the flag it sets, hence the atomic.
    const auto ask = [&] {
        if (!isCancelled && std::this_thread::get_id() == caller && CheckCancelButton()) isCancelled = true;
        return isCancelled.load();
    };
    ParallelFor(objects.size(), 1, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end && !isCancelled; ++i) objects[i].object->Prepare(ask);
    });
    if (!isCancelled) MarkLeftOutFaces();
    return !isCancelled;
}

void CSceneOptimizer::ShowSelectedFaces(bool show) {
    if (IsFlagSet(SCENEOPTIMIZER_SHOW_SELECTED) == show) return;
    // Set before the branch, since MarkLeftOutFaces reads it. Where there are levels, the working
    // objects hear of it at their next MarkLeftOutFaces.
    SetFlag(SCENEOPTIMIZER_SHOW_SELECTED, show);
    if (m_multiresolution)
        for (const auto& entry : GetLevelObjects()) entry.object->ShowSelectedFaces(show);
    else
        MarkLeftOutFaces();
}

// Counts

template <class Getter> int CSceneOptimizer::Sum(Getter get) const {
    int sum = 0;
    if (!m_scene) return sum;
    // Walks nodes instead of GetObjects: an object with 100 edges at three visible nodes adds 300,
    // and hidden nodes that don't count add nothing.
    for (const auto& [node, geom] : WalkGeometry(*m_scene))
        if (auto* object = dynamic_cast<C3DExtObject*>(geom); object && CanOptimizeNode(node))
            sum += std::invoke(get, *object);
    return sum;
}

int CSceneOptimizer::GetInitialRemovableElementNumber(bool faces) const {
    return Sum(faces ? &C3DExtObject::GetInitialRemovableFacesNumber : &C3DExtObject::GetInitialRemovablePointsNumber);
}
int CSceneOptimizer::GetRemovedElementNumber(bool faces) const {
    return Sum(faces ? &C3DExtObject::GetRemovedFacesNumber : &C3DExtObject::GetRemovedPointsNumber);
}
int CSceneOptimizer::GetSymetricPairsNumber() const { return Sum(&C3DExtObject::GetSymetricPairsNumber); }
int CSceneOptimizer::GetEdgesNumber() const { return Sum(&C3DExtObject::GetEdgesNumber); }
int CSceneOptimizer::GetMergedFacesNumber() const {
    return Sum([](C3DExtObject& object) { return int(object.GetMerged().faces); });
}

// Progress

bool CSceneOptimizer::DefaultProgressCallback(unsigned message, const OmbrevaxProgressInfo& info, void* data) {
    auto* const optimizer = static_cast<CSceneOptimizer*>(data);
    if (!optimizer) return false;
    if (message & PROGRESS_CHANNEL_INFO) optimizer->m_windows.ShowInformation(message, info);
    // Answers with what the dialog returns, and false for messages meant for the information box
    // alone. The last argument can be true just for an opening message, when there are two objects
    // or more.
    return message & PROGRESS_CHANNEL_DIALOG &&
           optimizer->m_windows.ShowProgress(message, info,
                                             message & PROGRESS_BEGIN && optimizer->GetObjectToOptimize() >= 2);
}

void CSceneOptimizer::BeginMeshes(_PROGRESS_OPERATION operation) {
    m_progress.operation = operation;
    Send(PROGRESS_CHANNEL_DIALOG | PROGRESS_BEGIN);
    // Counting walks the scene, which is spared when no callback listens.
    SetProgressMeshRange(m_callback ? unsigned(GetObjectToOptimize()) : 0);
}

void CSceneOptimizer::NextMesh() { SetMeshPos(unsigned(m_progress.meshIndex + 1)); }

void CSceneOptimizer::ShowInformation(bool show, int textId) {
    if (!m_callback || m_lock > 0) return;
    // With -1, or when closing, the status text stays as it was and is not announced as new.
    const bool hasText = show && textId != -1;
    if (hasText) m_progress.status = LoadStringW(unsigned(textId));
    Send(PROGRESS_CHANNEL_INFO | (show ? PROGRESS_BEGIN : PROGRESS_END) | (hasText ? PROGRESS_STATUS : 0u));
}
