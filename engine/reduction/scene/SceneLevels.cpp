// How a CSceneOptimizer makes the scene of all levels, and sets it to one of them.

#include "3dzor/scene/tree/SceneWalks.h"
#include "engine/reduction/Texts.h"
#include "engine/reduction/levels/MultiresolutionObject.h"
#include "engine/reduction/scene/OmbrevaxObjectCreator.h"
#include "engine/reduction/scene/OpenBorders.h"
#include "engine/reduction/scene/SceneOptimizer.h"
#include "zortools/foundation/text/UserTexts.h"

#include <algorithm>

namespace {

// Fetches just the pair of sizes that is asked for and picks faces or points from it. A value
// other than these six gives 0.
int GetInfo(const CMultiresolutionObject& levels, _MultiresolutionInfo what) {
    int faces = 0, points = 0;
    if (what == MRINFO_MIN_FACES || what == MRINFO_MIN_POINTS) levels.GetMinSize(faces, points);
    if (what == MRINFO_MAX_FACES || what == MRINFO_MAX_POINTS) levels.GetMaxSize(faces, points);
    if (what == MRINFO_CURRENT_FACES || what == MRINFO_CURRENT_POINTS) levels.GetCurrentSize(faces, points);
    return what == MRINFO_MIN_FACES || what == MRINFO_MAX_FACES || what == MRINFO_CURRENT_FACES ? faces : points;
}

/// The object at full detail, which itself stays at its level.
CRef<CMultiresolutionObject> MakeFullCopy(const CMultiresolutionObject& levels) {
    struct CCreator : C3DObjectCreator {
        C3DObject* GetNewPolygonalObject() override { return new CMultiresolutionObject; }
    } creator;
    // The creator makes the copy a CMultiresolutionObject; with another class the cast would give
    // null and the next line would fail.
    CRef<CMultiresolutionObject> copy(dynamic_cast<CMultiresolutionObject*>(levels.Copy(0, &creator)));
    copy->SetObjectRatio(1, 0, SIZE_FACES | SIZE_BY_RATIO);
    return copy;
}

}

// Reduces the objects at ratio 0 first, then builds the scene of levels from them, and finally
// resets them whether or not the user cancelled. The result is null after a cancel.
C3DScene* CSceneOptimizer::ComputeLevels() {
    CleanMultiresolutionScene();
    SetFlag(SCENEOPTIMIZER_OBJECT_RATIO, true);
    constexpr double kReducing = 0.6; // of the time; the rest goes into recording
    bool cancelled;
    {
        // The braces end this part before the next begins. Otherwise the second would be nested in
        // the first and, of the range 0 to 1, cover 0.36 to 0.6 instead of 0.6 to 1.
        const CProgressPart part(*this, 0, kReducing);
        Optimize(0, cancelled, SIZE_FACES | SIZE_BY_RATIO);
    }
    const CProgressPart part(*this, kReducing, 1);
    C3DScene* const levels = cancelled ? nullptr : GetScene(GETSCENE_MULTIRES_LIVE);
    for (const CEntry& entry : GetObjects()) entry.object->ResetOptimization();
    MarkLeftOutFaces();
    // A false result is no failure here: m_shares stays empty, and setting a ratio falls back to
    // the rule.
    if (levels) FindShares();
    return levels;
}

void CSceneOptimizer::CleanMultiresolutionScene() {
    // The shares are matched by index with the objects of this scene, so both have to go together.
    m_multiresolution = {};
    m_shares.reset();
}

std::vector<CSceneOptimizer::CLevelEntry> CSceneOptimizer::GetLevelObjects() const {
    return FindObjects<CMultiresolutionObject>(m_multiresolution.Get(), IsFlagSet(SCENEOPTIMIZER_HIDDEN_NODES));
}

// Makes the level objects of the meshes one by one, then copies the scene once with a creator that
// puts them in place of their sources.
C3DScene* CSceneOptimizer::GetMultiresolutionScene() {
    if (!m_scene) return nullptr;
    BeginMeshes(PROGRESS_OP_MULTIRES);
    CMultiresolutionCreator::CMap made;
    std::vector<CMultiresolutionObject*> objects;
    bool cancelled = false;
    for (const auto& [object, node, instances] : GetObjects()) {
        SetProgressStatus(FormatString(TEXT_INITIALIZING_MESH, node->GetName()));
        CRef<CMultiresolutionObject> levels(object->GetMultiresolutionObject(cancelled));
        // Leaves the loop instead of returning, so that the end message below is still sent.
        if (cancelled) break;
        // An object without levels is missing from the map, and the creator leaves it to the
        // ordinary copy.
        if (!levels) continue;
        // The plain pointers stay valid because the map holds the references until the function
        // returns.
        objects.push_back(levels.Get());
        made.emplace(object, std::move(levels));
        NextMesh();
    }
    Send(PROGRESS_CHANNEL_DIALOG | PROGRESS_END);
    // The check for an empty list must come before the search for the largest, whose result is
    // dereferenced.
    if (cancelled || objects.empty()) return nullptr;

    const auto* const largest = *std::ranges::max_element(objects, {}, &CMultiresolutionObject::GetRemovableFaceNbr);
    const int most = GetInfo(*largest, MRINFO_MAX_POINTS);
    for (CMultiresolutionObject* object : objects) {
        // The object with the most removable faces is the measure for the others, so its own
        // threshold is left alone.
        if (object != largest)
            object->SetProgressiveThreshold(ComputeProgressiveThreshold(GetInfo(*object, MRINFO_MAX_POINTS), most));
        object->SetMultiResFlag(MULTIRES_PROGRESSIVE, IsFlagSet(SCENEOPTIMIZER_PROGRESSIVE) && objects.size() > 1);
    }
    CMultiresolutionCreator creator(made);
    return m_scene->Copy(0, nullptr, &creator);
}

// Rebuilds the levels from data stored with the objects, without reducing anything. Nodes whose
// data is missing or unreadable keep the plain copied mesh.
C3DScene* CSceneOptimizer::GetMultiresolutionSceneFromMRData() {
    if (!m_scene) return nullptr;
    C3DObjectCreator creator;
    CleanMultiresolutionScene();
    // The copy has to remember its source nodes, as the loop below looks up the original object
    // through them.
    m_multiresolution = CRef(m_scene->Copy(COPY_SOURCE_NODES, nullptr, &creator));
    if (!m_multiresolution) return nullptr;
    for (const auto& [node, object] : WalkNodes(*m_multiresolution, OBJECT_POLYGON)) {
        uint32_t size;
        const void* data = object->GetCustomData().GetCustomPtr("MRDT"_4cc, size);
        const C3DSceneNode* const source = C3DScene::GetSourceNode(node);
        if (!data || !source) continue;
        const std::span bytes(static_cast<const std::byte*>(data), size);
        CRef<CMultiresolutionObject> levels(
            C3DExtObject::SetMultiresolutionData(*ObjectAs<C3DObject>(object), bytes, 0));
        if (!levels) continue;
        if (const C3DBaseObject* original = source->GetBaseObject()) levels->SetSource(*original);
        // Comes last, since the bytes read above belong to the custom data of the object that is
        // replaced here.
        node->SetObject(levels.Detach());
    }
    return m_multiresolution.Get();
}

bool CSceneOptimizer::SetMultiresolutionRatio(double ratio, int count, unsigned sizeMode) {
    if (!m_multiresolution) return false;
    const std::vector<CLevelEntry> objects = GetLevelObjects();
    if (m_shares && m_shares->GetMembers().size() != objects.size()) m_shares.reset(); // the scene was edited
    if (IsFlagSet(SCENEOPTIMIZER_LEAST_MOVEMENT)) sizeMode |= SIZE_OF_SCENE;
    // Sharing by movement needs a curve from each object; if one has none, the rule sets the
    // levels of the whole scene.
    if (IsFlagSet(SCENEOPTIMIZER_LEAST_MOVEMENT) && FindShares())
        SetLevelByMovement(objects, sizeMode & SIZE_BY_COUNT ? count : ratio, sizeMode);
    else
        SetLevelByRule(objects, ratio, count, sizeMode);
    return true;
}

/// Fills m_shares; false when an object does not know how its surface moves.
bool CSceneOptimizer::FindShares() {
    if (m_shares) return true;
    const std::vector<CLevelEntry> objects = GetLevelObjects();
    // Members and objects are paired by index, so both searches must use the same scene and the
    // same setting for hidden nodes.
    std::vector<CSceneMember> members =
        FindMembers<CMultiresolutionObject>(m_multiresolution.Get(), IsFlagSet(SCENEOPTIMIZER_HIDDEN_NODES));
    for (size_t i = 0; i < objects.size(); ++i) {
        const CMovementCurve* const curve = objects[i].object->GetMovementCurve();
        if (!curve) return false;
        members[i].curve = *curve;
    }
    // Reached only with all curves in place, so m_shares is never half filled.
    m_shares.emplace(std::move(members));
    return true;
}

void CSceneOptimizer::SetLevelByMovement(const std::vector<CLevelEntry>& objects, double size, unsigned sizeMode) {
    const bool countsPoints = sizeMode & SIZE_POINTS;
    const std::vector<CSceneShares::CShare> shares =
        m_shares->Share(CSceneShares::GetNumberToRemove(m_shares->GetMembers(), size, sizeMode), countsPoints);
    for (size_t i = 0; i < objects.size(); ++i) {
        // The share says how much to remove, but the object is told how much to keep: 1000 faces
        // with 250 removed give a count of 750.
        const size_t all = m_shares->GetMembers()[i].curve.all.Get(countsPoints);
        objects[i].object->SetObjectRatio(0, int(all - shares[i].removed),
                                          (countsPoints ? SIZE_POINTS : SIZE_FACES) | SIZE_BY_COUNT);
    }
}

void CSceneOptimizer::SetLevelByRule(const std::vector<CLevelEntry>& objects, double ratio, int count,
                                     unsigned sizeMode) {
    const bool countsPoints = sizeMode & SIZE_POINTS;
    const bool isProgressive = IsFlagSet(SCENEOPTIMIZER_PROGRESSIVE) && objects.size() > 1;
    // So many objects come first and follow the ratio; each of the others gets what is left of the count.
    size_t byRatio = 0;
    const bool isTotal = sizeMode & SIZE_BY_COUNT && sizeMode & SIZE_OF_SCENE;
    if (isTotal) {
        byRatio = objects.size() - 1;
        // Looks for the ratio at which the expected sizes add up to the count. An object with
        // sizes from 10 to 110, an object ratio of 0.5 and two instances adds 2 * (10 + 100 * 0.5)
        // = 120.
        ratio = FindRatio(count, [&](double tried) {
            double sum = 0;
            for (const auto& [object, node, instances] : objects) {
                const int min = GetInfo(*object, countsPoints ? MRINFO_MIN_POINTS : MRINFO_MIN_FACES);
                const int max = GetInfo(*object, countsPoints ? MRINFO_MAX_POINTS : MRINFO_MAX_FACES);
                sum += instances * (min + (max - min) * GetObjectRatioFromGlobalRatio(
                                                            isProgressive, tried, object->GetProgressiveThreshold()));
            }
            return sum;
        });
    } else if (sizeMode & SIZE_BY_COUNT && !isProgressive && m_multiresolution->GetNodeNbr() > 1) {
        byRatio = objects.size() > 1 ? objects.size() - 2 : 1;
    }
    for (size_t i = 0; i < objects.size(); ++i) {
        // At least 1, because the count is divided by it.
        const int shown = isTotal ? std::max(objects[i].instances, 1) : 1;
        objects[i].object->SetMultiResFlag(MULTIRES_PROGRESSIVE, isProgressive);
        // What an object really got is taken off, once for each instance. From a count of 1000, an
        // object with two instances that ends at 150 leaves 700; a last one with three instances
        // is then asked for 700 / 3 = 233. Differences from the ratio thus end up in the last
        // object.
        count -=
            shown * objects[i].object->SetObjectRatio(ratio, count / shown, i < byRatio ? AsRatio(sizeMode) : sizeMode);
    }
}

// With an object given, the answer is for the levels made of it, or 0 if there are none. Otherwise
// it is a sum in which instances do not count.
int CSceneOptimizer::GetMultiresolutionInfo(_MultiresolutionInfo what, const C3DExtObject* object) const {
    int sum = 0;
    for (const CLevelEntry& entry : GetLevelObjects()) {
        if (object && entry.object->IsMadeOf(*object)) return GetInfo(*entry.object, what);
        sum += GetInfo(*entry.object, what);
    }
    return object ? 0 : sum;
}

size_t CSceneOptimizer::CountNewTouchingEdges() const {
    size_t touching = 0;
    for (const CEntry& entry : GetObjects())
        touching += size_t(entry.instances) * entry.object->CountNewTouchingEdges();
    const auto count = [](const C3DGeomObject& object) {
        return CountTouchingEdges(*object.GetPointList(), *object.GetFaceList());
    };
    for (const CLevelEntry& entry : GetLevelObjects()) {
        const CMultiresolutionObject& object = *entry.object;
        // Objects that were not closed or are not reduced count as 0, which also spares them the
        // full copy below.
        const size_t atLevel = object.WasClosed() && object.IsReduced() ? count(object) : 0;
        if (atLevel == 0) continue;
        // Edges that touch at full detail already are not new. With 7 at this level, 2 at full
        // detail and three instances, 15 are added; the minimum keeps the unsigned difference from
        // wrapping when full detail has more.
        touching += size_t(entry.instances) * (atLevel - std::min(atLevel, count(*MakeFullCopy(object))));
    }
    return touching;
}

// Counts an object as often as it is placed: 200 faces with three instances give 600.
int CSceneOptimizer::GetPlacedLevelInfo(_MultiresolutionInfo what) const {
    int sum = 0;
    for (const CLevelEntry& entry : GetLevelObjects()) sum += GetInfo(*entry.object, what) * entry.instances;
    return sum;
}
