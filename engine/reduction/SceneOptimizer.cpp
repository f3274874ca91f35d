/*
 * Passes settings to the objects of a scene, reduces them to a wanted ratio or count, and makes a
 * second scene of multiresolution objects from them. GetObjects lists each object once with its
 * number of instances, and both settings and reduction work on that list. The multiresolution
 * scene is built on request and kept beside the working one; while it exists, object counts and
 * shown marks refer to it. A positive m_lock holds back information messages and the marking of
 * faces. Progress is written into m_progress first and then announced with Send.
 */
#include "engine/reduction/SceneOptimizer.h"

#include "engine/reduction/MultiresolutionObject.h"
#include "engine/reduction/OmbrevaxObjectCreator.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/threads/Parallel.h"

#include <algorithm>
#include <atomic>
#include <thread>
#include <unordered_map>

// Scenes

void CSceneOptimizer::SetScene(C3DScene& scene, bool owned) {
    // Setting the same scene again changes nothing, not even the flag for its ownership.
    if (&scene == m_scene) return;
    // Looks at m_scene before DeleteScene takes the old scene away. The flag for ownership follows
    // only afterwards, so that it does not change while the old scene is dealt with.
    SetFlag(SCENEOPTIMIZER_NEW_SCENE, m_scene != nullptr || IsNewScene());
    DeleteScene();
    SetFlag(SCENEOPTIMIZER_OWNS_SCENE, owned);
    m_scene = &scene;
    for (const auto& [object, node, instances] : GetObjects()) object->SetOptimizer(*this, node);
}

void CSceneOptimizer::DeleteScene() {
    // The scene is detached in any case, as the initialiser runs before the condition. It is
    // deleted only if OptimizerHandleDeletion says so.
    if (C3DScene* scene = DetachScene(); OptimizerHandleDeletion()) DeleteMe(scene);
}

// A missing node counts as visible.
bool CSceneOptimizer::CanOptimizeNode(const C3DSceneNode* node) const {
    return IsFlagSet(SCENEOPTIMIZER_HIDDEN_NODES) || !node || !node->IsFlagSet(NODE_HIDDEN);
}

// Lists the objects in the order in which the scene first shows them, each with its first node.
// Nodes showing A, B, A give A with 2 instances and B with 1. Hidden nodes are included; callers
// that care ask CanOptimizeNode.
std::vector<CSceneOptimizer::CEntry> CSceneOptimizer::GetObjects() const {
    std::vector<CEntry> objects;
    std::unordered_map<const C3DExtObject*, size_t> known;
    if (!m_scene) return objects;
    for (C3DNodePos position = m_scene->GetFirstNode(OBJECT_GEOMETRY); position;) {
        C3DGeomObject* geom;
        C3DSceneNode* const node = m_scene->GetNextNode(geom, position);
        auto* const object = dynamic_cast<C3DExtObject*>(geom);
        if (!object) continue;
        // The map holds the index the object is about to get, so this must come before the list
        // grows.
        const auto [entry, isNew] = known.try_emplace(object, objects.size());
        if (isNew) objects.push_back({object, node, 0});
        ++objects[entry->second].instances;
    }
    return objects;
}

std::vector<CMultiresolutionObject*> CSceneOptimizer::GetMultiresolutionObjects() const {
    std::vector<CMultiresolutionObject*> objects;
    if (!m_multiresolution) return objects;
    for (C3DNodePos position = m_multiresolution->GetFirstNode(OBJECT_GEOMETRY, WALK_OBJECTS_ONCE); position;) {
        C3DGeomObject* geom;
        m_multiresolution->GetNextNode(geom, position);
        if (auto* object = dynamic_cast<CMultiresolutionObject*>(geom)) objects.push_back(object);
    }
    return objects;
}

// An object with several nodes is judged by its first one alone.
int CSceneOptimizer::GetObjectToOptimize() const {
    if (m_multiresolution) return int(GetMultiresolutionObjects().size());
    const std::vector<CEntry> objects = GetObjects();
    return int(std::count_if(objects.begin(), objects.end(),
                             [&](const CEntry& entry) { return CanOptimizeNode(entry.node); }));
}

// The flags are looked at in a fixed order: the working scene wins over the multiresolution scene,
// and without either flag the working scene is returned after its objects have been prepared for
// display.
C3DScene* CSceneOptimizer::GetScene(unsigned flags) {
    if (flags & GETSCENE_WORKING) return m_scene;
    if (flags & (GETSCENE_MULTIRES_LIVE | GETSCENE_MULTIRES)) {
        // Made at the first request and kept, so later calls return the same scene. It must be
        // made before the working scene may be released, since it is built from that.
        if (!m_multiresolution) m_multiresolution = CRef(GetMultiresolutionScene());
        if (flags & GETSCENE_RELEASE_WORKING) DeleteScene();
        if (!m_multiresolution || flags & GETSCENE_MULTIRES_LIVE) return m_multiresolution.Get();
        // Without GETSCENE_COPY the objects of the kept scene itself are frozen below.
        C3DScene* const scene = flags & GETSCENE_COPY ? m_multiresolution->Copy() : m_multiresolution.Get();
        for (C3DNodePos position = scene->GetFirstNode(OBJECT_GEOMETRY, WALK_OBJECTS_ONCE); position;) {
            C3DGeomObject* geom;
            scene->GetNextNode(geom, position);
            if (auto* object = dynamic_cast<CMultiresolutionObject*>(geom)) object->FreezeObject();
        }
        return scene;
    }
    MarkLeftOutFaces();
    for (const auto& [object, node, instances] : GetObjects()) {
        object->PrepareDisplayedObject(!(flags & GETSCENE_SHOW_ORIGINAL));
        if (flags & GETSCENE_APPLY) object->ApplyOptimization();
    }
    return m_scene;
}

// Builds the levels of each object, then copies the scene with a creator that knows which levels
// belong to which object. Returns null if there is no scene, the user cancels or no object has
// levels.
C3DScene* CSceneOptimizer::GetMultiresolutionScene() {
    if (!m_scene) return nullptr;
    BeginMeshes(PROGRESS_OP_MULTIRES);
    CMultiresolutionCreator::CMap made;
    std::vector<CMultiresolutionObject*> objects;
    bool cancelled = false;
    for (const auto& [object, node, instances] : GetObjects()) {
        SetProgressStatus(FormatString(3144, node->GetName()));
        CRef<CMultiresolutionObject> levels(object->GetMultiresolutionObject(cancelled));
        if (cancelled) break;
        if (!levels) continue;
        // The plain pointers stay valid because `made` holds a reference to each of these objects
        // until the end.
        objects.push_back(levels.Get());
        made.emplace(object, std::move(levels));
        NextMesh();
    }
    // Sent before the early return, so that a cancelled run also closes what BeginMeshes has
    // opened.
    Send(PROGRESS_CHANNEL_DIALOG | PROGRESS_END);
    if (cancelled || objects.empty()) return nullptr;

    const auto size = [](const CMultiresolutionObject* object) {
        int faces, points;
        object->GetMaxSize(faces, points);
        return points;
    };
    // The object with the most removable faces is the measure and gets no threshold of its own.
    // The others get theirs from their points in proportion to its points.
    const auto largest = std::max_element(objects.begin(), objects.end(), [](const auto* a, const auto* b) {
        return a->GetRemovableFaceNbr() < b->GetRemovableFaceNbr();
    });
    for (CMultiresolutionObject* object : objects)
        if (object != *largest)
            object->SetProgressiveThreshold(ComputeProgressiveThreshold(size(object), size(*largest)));
    CMultiresolutionCreator creator(made);
    return m_scene->Copy(0, nullptr, &creator);
}

// Restores a multiresolution scene from data stored with the objects, without reducing anything.
// It replaces the one kept here.
C3DScene* CSceneOptimizer::GetMultiresolutionSceneFromMRData() {
    if (!m_scene) return nullptr;
    C3DObjectCreator creator;
    m_multiresolution = CRef(m_scene->Copy(COPY_SOURCE_NODES, nullptr, &creator));
    if (!m_multiresolution) return nullptr;
    for (C3DNodePos position = m_multiresolution->GetFirstNode(OBJECT_POLYGON); position;) {
        C3DBaseObject* object;
        C3DSceneNode* const node = m_multiresolution->GetNextNode(object, position);
        uint32_t size;
        const void* data = object->GetCustomData().GetCustomPtr("MRDT"_4cc, size);
        const C3DSceneNode* const source = C3DScene::GetSourceNode(node);
        // A node without such data, or whose data gives no levels, keeps its plain copied object.
        if (!data || !source) continue;
        const std::span bytes(static_cast<const std::byte*>(data), size);
        CRef<CMultiresolutionObject> levels(
            C3DExtObject::SetMultiresolutionData(*ObjectAs<C3DObject>(object), bytes, 0));
        if (!levels) continue;
        if (const C3DBaseObject* original = source->GetBaseObject()) levels->SetSource(*original);
        // Detach hands the reference over to the node, so `levels` does not release it here.
        node->SetObject(levels.Detach());
    }
    return m_multiresolution.Get();
}

// Settings

template <class Setter>
bool CSceneOptimizer::SetAll(C3DExtObject* only, Setter set, _PROGRESS_OPERATION operation, unsigned text) {
    // The common frame of all setters: it announces the work, changes one object or, for a null
    // `only`, all of them, and marks the faces again.
    m_progress.operation = operation;
    ShowInformation(true, int(text));
    // Answers are joined with |= and not ||, which would leave out the remaining objects after the
    // first change.
    bool changed = false;
    if (only)
        changed = set(*only);
    else
        for (const auto& [object, node, instances] : GetObjects()) changed |= set(*object);
    MarkLeftOutFaces();
    ShowInformation(false);
    return changed;
}

bool CSceneOptimizer::SetOptimizeMode(int mode, bool) {
    return SetAll(
        nullptr, [&](C3DExtObject& object) { return object.SetOptimizeMode(mode); }, PROGRESS_OP_SETTINGS, 3141);
}
bool CSceneOptimizer::SetOptimizeExtMode(int mode, bool) {
    return SetAll(
        nullptr, [&](C3DExtObject& object) { return object.SetOptimizeExtMode(mode); }, PROGRESS_OP_SETTINGS, 3141);
}
// A null object stands for all objects of the scene, as in SelectMaterial.
bool CSceneOptimizer::SetOptimizeMode(C3DExtObject* object, OPTIMIZE_MODE option, bool on) {
    return SetAll(
        object, [&](C3DExtObject& each) { return each.SetOptimizeMode(option, on); }, PROGRESS_OP_SETTINGS, 3141);
}
bool CSceneOptimizer::SelectMaterial(C3DExtObject* object, unsigned materialId, bool select) {
    return SetAll(
        object, [&](C3DExtObject& each) { return each.SelectMaterial(materialId, select); }, PROGRESS_OP_MATERIALS,
        3169);
}
bool CSceneOptimizer::SetConstraintRatio(float highestCost) {
    return SetAll(
        nullptr, [&](C3DExtObject& object) { return object.SetConstraintRatio(highestCost); }, PROGRESS_OP_SETTINGS,
        3141);
}
bool CSceneOptimizer::SetNormalThreshold(double radians) {
    return SetAll(
        nullptr, [&](C3DExtObject& object) { return object.SetNormalThreshold(radians); }, PROGRESS_OP_SETTINGS, 3141);
}
bool CSceneOptimizer::SetSymetryTolerance(float tolerance) {
    return SetAll(
        nullptr, [&](C3DExtObject& object) { return object.SetSymetryTolerance(tolerance); }, PROGRESS_OP_SETTINGS,
        3141);
}
bool CSceneOptimizer::SetUVWTolerance(float tolerance) {
    return SetAll(
        nullptr, [&](C3DExtObject& object) { return object.SetUVWTolerance(tolerance); }, PROGRESS_OP_SETTINGS, 3141);
}
bool CSceneOptimizer::SetVCTolerance(int tolerance) {
    return SetAll(
        nullptr, [&](C3DExtObject& object) { return object.SetVCTolerance(tolerance); }, PROGRESS_OP_SETTINGS, 3141);
}

/// The first answer that isn't `unset`; `missing` when there is none.
template <class T, class Getter> T CSceneOptimizer::GetFirst(Getter get, T unset, T missing) const {
    for (const auto& [object, node, instances] : GetObjects())
        if (const T value = get(*object); value != unset) return value;
    return missing;
}

// A bit is set as soon as one object has it: modes 1 and 4 give 5.
int CSceneOptimizer::GetOptimizeMode() const {
    int mode = 0;
    for (const auto& [object, node, instances] : GetObjects()) mode |= object->GetOptimizeMode();
    return mode;
}
// The first object speaks for the scene, as the setter gives all objects the same value. Without
// objects the answer is -1.
float CSceneOptimizer::GetConstraintRatio() const {
    const std::vector<CEntry> objects = GetObjects();
    return objects.empty() ? -1 : objects[0].object->GetConstraintRatio();
}
float CSceneOptimizer::GetSymetryTolerance() const {
    const std::vector<CEntry> objects = GetObjects();
    return objects.empty() ? 0 : objects[0].object->GetSymetryTolerance();
}
// Objects that answer -1 are passed over, and 0 is returned if none has a threshold. The
// tolerances below work alike.
double CSceneOptimizer::GetNormalThreshold() const {
    return GetFirst([](const C3DExtObject& object) { return object.GetNormalThreshold(); }, -1.0, 0.0);
}
float CSceneOptimizer::GetUVWTolerance() const {
    return GetFirst([](const C3DExtObject& object) { return object.GetUVWTolerance(); }, -1.0f, 0.0f);
}
int CSceneOptimizer::GetVCTolerance() const {
    return GetFirst([](const C3DExtObject& object) { return object.GetVCTolerance(); }, -1, 0);
}
// With false as the unset value, GetFirst stops at the first object that says yes, so this asks
// whether there is at least one.
bool CSceneOptimizer::ContainMaterialFrontier() const {
    return GetFirst([](const C3DExtObject& object) { return object.ContainMaterialFrontier(); }, false, false);
}
bool CSceneOptimizer::ContainNormalInfo() const {
    return GetFirst([](const C3DExtObject& object) { return object.ContainNormalInfo(); }, false, false);
}
bool CSceneOptimizer::ContainUVWInfo() const {
    return GetFirst([](const C3DExtObject& object) { return object.ContainUVWInfo(); }, false, false);
}
bool CSceneOptimizer::ContainVCInfo() const {
    return GetFirst([](const C3DExtObject& object) { return object.ContainVCInfo(); }, false, false);
}

// Locks may be nested: the messages and marks below have an effect only when the count is back at
// 0, so it goes down first.
void CSceneOptimizer::UnlockInitialization() {
    --m_lock;
    m_progress.operation = PROGRESS_OP_SETTINGS;
    ShowInformation(true, 3141);
    MarkLeftOutFaces();
    ShowInformation(false);
    if (!IsProgressiveRatioEnabled()) return;
    const std::vector<CEntry> objects = GetObjects();
    std::vector<int> points;
    for (const auto& [object, node, instances] : objects) points.push_back(object->GetInitialRemovablePointsNumber());
    // Points 40, 900, 300 make the second object the measure, and the others get thresholds from
    // 40 and 900 and from 300 and 900. Of equal objects the first is the measure. Without objects
    // the iterator is the end, but the loop that reads it does not run.
    const auto largest = std::max_element(points.begin(), points.end());
    for (size_t i = 0; i < objects.size(); ++i)
        if (points.begin() + ptrdiff_t(i) != largest)
            objects[i].object->SetProgressiveThreshold(ComputeProgressiveThreshold(points[i], *largest));
}

// BEGIN must be paired with one of the two ends. Only the end with an update marks the faces
// again.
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
    // The last UnlockInitialization makes up for what is skipped here.
    if (m_lock > 0) return;
    for (const auto& [object, node, instances] : GetObjects())
        object->ShowSelectedFaces(IsFlagSet(SCENEOPTIMIZER_SHOW_SELECTED));
}

// Prepares the objects on several threads. After a cancel it returns false, and some objects may
// be left unprepared.
bool CSceneOptimizer::Prepare() {
    const std::vector<CEntry> objects = GetObjects();
    std::atomic<bool> isCancelled = false;
    const std::thread::id caller = std::this_thread::get_id();
    const auto ask = [&] {
        // Workers call this too, but only the calling thread looks at the cancel button. The
        // others learn of a cancel through the atomic flag.
        if (!isCancelled && std::this_thread::get_id() == caller && CheckCancelButton()) isCancelled = true;
        return isCancelled.load();
    };
    ParallelFor(objects.size(), 1, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end && !isCancelled; ++i) objects[i].object->Prepare(ask);
    });
    if (!isCancelled) MarkLeftOutFaces();
    return !isCancelled;
}

// The marks go to the multiresolution objects if there are any to show, else to the working ones.
// The flag is stored first because MarkLeftOutFaces reads it.
void CSceneOptimizer::ShowSelectedFaces(bool show) {
    if (IsFlagSet(SCENEOPTIMIZER_SHOW_SELECTED) == show) return;
    SetFlag(SCENEOPTIMIZER_SHOW_SELECTED, show);
    if (m_multiresolution)
        for (CMultiresolutionObject* object : GetMultiresolutionObjects()) object->ShowSelectedFaces(show);
    else
        MarkLeftOutFaces();
}

// Reduction

namespace {

int GetRemovable(C3DExtObject& object, bool points) {
    return points ? object.GetInitialRemovablePointsNumber() : object.GetInitialRemovableFacesNumber();
}

constexpr double kRounding = 1e-3; ///< of sums of shares

}

// Returns how many faces or points were removed, counted for each instance, and 0 after a cancel.
// A count is first turned into one ratio for the scene; then each object gets its share, and what
// one misses is passed on to the next.
int CSceneOptimizer::Optimize(double size, bool& cancelled, unsigned sizeMode) {
    BeginMeshes(PROGRESS_OP_OPTIMIZE);
    if ((cancelled = !Prepare())) {
        m_ratio = 1;
        Send(PROGRESS_CHANNEL_DIALOG | PROGRESS_END);
        return 0;
    }
    // A size of 0 or less is no count and is used as a ratio as it stands.
    const bool countsPoints = sizeMode & SIZE_POINTS, isCount = !(sizeMode & SIZE_BY_RATIO) && size > 0;
    std::vector<CEntry> objects = GetObjects();
    // Ascending, so that the largest comes last and settles the remainder. The product is taken in
    // 64 bits, since faces times instances may exceed an int.
    if (isCount) // the larger an object, the better it makes up for others
        std::ranges::stable_sort(objects, {}, [&](const CEntry& entry) {
            return int64_t(entry.object->GetElementNumber(countsPoints)) * entry.instances;
        });
    const bool isProgressive = IsProgressiveRatioEnabled() && !IsFlagSet(SCENEOPTIMIZER_OBJECT_RATIO);
    const double ratio = isCount ? FindRatio(objects, size, countsPoints, isProgressive) : size;
    const unsigned ratioMode = (sizeMode & ~SIZE_BY_COUNT) | SIZE_BY_RATIO;
    const auto getShare = [&](const C3DExtObject& object) {
        return GetObjectRatioFromGlobalRatio(isProgressive, ratio, object.GetProgressiveThreshold());
    };
    // Only work done ahead. The loop below still calls Optimize for each object, small ones
    // included, and there the results are counted.
    cancelled = !OptimizeSmallObjects(objects, getShare, ratioMode);

    std::vector<C3DExtObject::CResult> before;
    int total = 0;
    double over = 0; // what the objects so far have too many
    for (const auto& [object, node, instances] : objects) {
        if (cancelled) break;
        CString status = FormatString(3159, node->GetName());
        if (object != objects.front().object) status += L"\n" + FormatString(countsPoints ? 3157 : 3136, total);
        SetProgressStatus(status);
        // Kept in the order of `objects`, and taken before the object is touched, so that a cancel
        // in the middle of it can be undone as well.
        before.push_back(object->GetResult());
        const int all = object->GetElementNumber(countsPoints);
        if (isCount) {
            // The part that cannot be removed always stays: with 1000 faces, 800 of them
            // removable, and a share of 0.25, this is 1000 - 800 * 0.75 = 400.
            const double share = all - GetRemovable(*object, countsPoints) * (1 - getShare(*object));
            const bool isLast = object == objects.back().object; // others take no more than half of it on themselves
            // If earlier objects left 30 too many and this one has 2 instances, it aims at 400 -
            // 15 = 385. Were it 900 too many, it would stop at 200, and only the last object may
            // go on down to 1.
            const double wanted = std::max(share - over / instances, isLast ? 1 : share / 2);
            // The small addition turns 384.9999 into 385.0009, so an error of rounding does not
            // cost a whole element.
            object->Optimize(std::max(wanted + kRounding, 1.0), cancelled, sizeMode);
            // Together with the line that adds what is really left, this carries the difference
            // on: 390 left instead of 400, twice, turns 30 too many into 10.
            over -= share * instances;
        } else
            object->Optimize(getShare(*object), cancelled, ratioMode);
        const int removed = countsPoints ? object->GetRemovedPointsNumber() : object->GetRemovedFacesNumber();
        total += removed * instances;
        over += double(all - removed) * instances;
        NextMesh();
    }
    if (cancelled) {
        // `before` ends with the object at which the cancel came, so those not reached are not
        // touched.
        for (size_t i = 0; i < before.size(); ++i) objects[i].object->SetResult(before[i]);
        total = 0;
    }
    // A cancelled run counts as unreduced.
    m_ratio = cancelled ? 1 : ratio;
    Send(PROGRESS_CHANNEL_DIALOG | PROGRESS_END);
    return total;
}

/// Reduces small objects side by side, so that little is left to be done for each; large ones use all cores alone.
/// False when the user cancelled.
bool CSceneOptimizer::OptimizeSmallObjects(const std::vector<CEntry>& objects,
                                           const std::function<double(const C3DExtObject&)>& getShare,
                                           unsigned sizeMode) {
    // Compared with faces even when points are counted.
    constexpr int kLarge = 50000; // faces
    std::atomic<bool> isCancelled = false;
    const std::thread::id caller = std::this_thread::get_id();
    if (objects.size() > 1)
        ParallelFor(objects.size(), 1, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end && !isCancelled; ++i) {
                C3DExtObject& object = *objects[i].object;
                if (object.GetElementNumber(false) < kLarge)
                    object.OptimizeAhead(getShare(object), sizeMode, isCancelled);
                // Only the calling thread asks, after each object it has looked at; the others see
                // the flag before they take their next one.
                if (std::this_thread::get_id() == caller && CheckCancelButton()) isCancelled = true;
            }
        });
    return !isCancelled;
}

/// The ratio for the whole scene that leaves as many faces or points as asked for.
double CSceneOptimizer::FindRatio(const std::vector<CEntry>& objects, double size, bool countsPoints,
                                  bool isProgressive) {
    // The size of the scene at a ratio, all instances included. The search below relies on its
    // growing with the ratio.
    const auto getSize = [&](double ratio) {
        double sum = 0;
        for (const auto& [object, node, instances] : objects) {
            const double share = GetObjectRatioFromGlobalRatio(isProgressive, ratio, object->GetProgressiveThreshold());
            sum += (object->GetElementNumber(countsPoints) - GetRemovable(*object, countsPoints) * (1 - share)) *
                   instances;
        }
        return sum;
    };
    // Halving the range 40 times makes it about 1e-12 wide, far finer than one element.
    double low = 1e-9, high = 1; // 0 would ask for as little as possible
    for (int i = 0; i < 40; ++i) {
        // If an object's share equals the ratio, 1000 faces with 800 removable and a wish for 400
        // go like this: 0.5 gives 600, too many, so 0.5 becomes the upper end, and the search
        // closes in on 0.25.
        const double middle = (low + high) / 2;
        (getSize(middle) > size ? high : low) = middle;
    }
    // The lower end is the side that does not exceed the wish. A wish below the smallest possible
    // size ends near 1e-9, and one at or above the full size gives 1.
    return size >= getSize(1) ? 1 : low;
}

// Sets the levels of the multiresolution objects and returns false if there is no such scene. With
// SIZE_BY_COUNT, `count` is the size of the whole scene.
bool CSceneOptimizer::SetMultiresolutionRatio(double ratio, int count, unsigned sizeMode) {
    if (!m_multiresolution) return false;
    const std::vector<CMultiresolutionObject*> objects = GetMultiresolutionObjects();
    const bool countsPoints = sizeMode & SIZE_POINTS;
    if (sizeMode & SIZE_BY_COUNT) { // as a share for all but the last object, which gets what is left
        const int min = GetMultiresolutionInfo(countsPoints ? MRINFO_MIN_POINTS : MRINFO_MIN_FACES);
        const int max = GetMultiresolutionInfo(countsPoints ? MRINFO_MAX_POINTS : MRINFO_MAX_FACES);
        // Between 200 and 1000 faces, a count of 400 gives 200 / 800 = 0.25. Counts outside the
        // range are clamped, and a scene without any range gets 1, which also avoids a division by
        // zero.
        ratio = max > min ? std::clamp(double(count - min) / (max - min), 0.0, 1.0) : 1;
    }
    for (CMultiresolutionObject* object : objects) {
        const bool isLast = object == objects.back();
        // The count goes down by what each call returns. If 400 are wanted and the first objects
        // return 130 and 120, the last is asked for 150.
        count -= object->SetObjectRatio(ratio, count, isLast ? sizeMode : (sizeMode & ~SIZE_BY_COUNT) | SIZE_BY_RATIO);
    }
    return true;
}

// Adds up one figure over all multiresolution objects, or takes it from the first one made of
// `object`. The result is 0 if there is none.
int CSceneOptimizer::GetMultiresolutionInfo(_MultiresolutionInfo what, const C3DExtObject* object) const {
    int sum = 0;
    for (const CMultiresolutionObject* levels : GetMultiresolutionObjects()) {
        if (object && !levels->IsMadeOf(*object)) continue;
        int faces = 0, points = 0;
        if (what == MRINFO_MIN_FACES || what == MRINFO_MIN_POINTS) levels->GetMinSize(faces, points);
        if (what == MRINFO_MAX_FACES || what == MRINFO_MAX_POINTS) levels->GetMaxSize(faces, points);
        if (what == MRINFO_CURRENT_FACES || what == MRINFO_CURRENT_POINTS) levels->GetCurrentSize(faces, points);
        sum += what == MRINFO_MIN_FACES || what == MRINFO_MAX_FACES || what == MRINFO_CURRENT_FACES ? faces : points;
        if (object) break;
    }
    return sum;
}

// Walks the nodes and not the list of GetObjects, so an object counts once for each instance: 500
// faces shown by two nodes add 1000.
template <class Getter> int CSceneOptimizer::Sum(Getter get) const {
    int sum = 0;
    if (!m_scene) return sum;
    for (C3DNodePos position = m_scene->GetFirstNode(OBJECT_GEOMETRY); position;) {
        C3DGeomObject* geom;
        m_scene->GetNextNode(geom, position);
        if (auto* object = dynamic_cast<C3DExtObject*>(geom)) sum += get(*object);
    }
    return sum;
}

int CSceneOptimizer::GetInitialRemovableElementNumber(bool faces) const {
    return Sum([&](C3DExtObject& object) {
        return faces ? object.GetInitialRemovableFacesNumber() : object.GetInitialRemovablePointsNumber();
    });
}
int CSceneOptimizer::GetRemovedElementNumber(bool faces) const {
    return Sum(
        [&](C3DExtObject& object) { return faces ? object.GetRemovedFacesNumber() : object.GetRemovedPointsNumber(); });
}
int CSceneOptimizer::GetSymetricPairsNumber() const {
    return Sum([](C3DExtObject& object) { return object.GetSymetricPairsNumber(); });
}

// Progress

void CSceneOptimizer::BeginMeshes(_PROGRESS_OPERATION operation) {
    m_progress.operation = operation;
    Send(PROGRESS_CHANNEL_DIALOG | PROGRESS_BEGIN);
    // Counting walks the whole scene, so it is done only if somebody listens.
    SetProgressMeshRange(m_callback ? unsigned(GetObjectToOptimize()) : 0);
}

void CSceneOptimizer::NextMesh() { SetMeshPos(unsigned(m_progress.meshIndex + 1)); }

// Calls come in pairs, one to show and one to hide. A text of -1 shows without changing the
// status, and hiding ignores the text.
void CSceneOptimizer::ShowInformation(bool show, int textId) {
    if (!m_callback || m_lock > 0) return;
    const bool hasText = show && textId != -1;
    if (hasText) m_progress.status = LoadStringW(unsigned(textId));
    Send(PROGRESS_CHANNEL_INFO | (show ? PROGRESS_BEGIN : PROGRESS_END) | (hasText ? PROGRESS_STATUS : 0u));
}

// Starts again at mesh 0, from where NextMesh counts on.
void CSceneOptimizer::SetProgressMeshRange(unsigned count) {
    m_progress.meshIndex = 0;
    m_progress.meshCount = int(count);
    Send(PROGRESS_CHANNEL_DIALOG | PROGRESS_MESH_RANGE);
}

void CSceneOptimizer::SetMeshPos(unsigned index) {
    m_progress.meshIndex = int(index);
    Send(PROGRESS_CHANNEL_DIALOG | PROGRESS_MESH_POS);
}

// The position keeps its old value until SetProgressPos is called.
void CSceneOptimizer::SetProgressRange(unsigned min, unsigned max) {
    m_progress.rangeMin = int(min);
    m_progress.rangeMax = int(max);
    Send(PROGRESS_CHANNEL_DIALOG | PROGRESS_RANGE);
}

void CSceneOptimizer::SetProgressPos(unsigned position) {
    m_progress.rangePos = int(position);
    Send(PROGRESS_CHANNEL_DIALOG | PROGRESS_POS);
}

// Overwrites the same status text that ShowInformation uses.
void CSceneOptimizer::SetProgressStatus(const CString& status) {
    m_progress.status = status;
    Send(PROGRESS_CHANNEL_DIALOG | PROGRESS_STATUS);
}
