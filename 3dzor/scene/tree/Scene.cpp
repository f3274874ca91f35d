/*
 * Keeps the scene's tree and answers questions about it. Lookups, counts, selection queries, time
 * range and keys keep no index: each runs a fresh walk from `SceneWalks.h`, so its cost grows with
 * the number of nodes and its answer follows the latest edit. AddNode and RemoveNode keep each
 * node's pointer to its scene in step with the tree. Settings such as unit, smoothing and file
 * name live in `m_settings` under four-character keys, and unset smoothing falls back to the
 * preferences. Changing a smoothing setting first invalidates the normals that depend on it.
 */
#include "3dzor/scene/tree/Scene.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/settings/3DPreferences.h"
#include "3dzor/scene/tree/ParserSceneInfo.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "zortools/foundation/files/FilePath.h"

#include <algorithm>
#include <numbers>

namespace {

// The same value as `unsigned(-1)`, so callers can compare the returned ids with -1.
constexpr uint32_t kNone = 0xFFFFFFFF;
constexpr double kDegree = std::numbers::pi / 180;

// `top` bounds the walk, so its siblings keep their scene. The raw tree walk is used because nodes
// without an object need the pointer as well.
void SetSceneOfSubtree(C3DSceneNode* top, C3DScene* scene) {
    top->SetScene(scene);
    for (CTreeNode* node = CTree::GetChild(top); node; node = CTree::GetNextNode(node, top))
        static_cast<C3DSceneNode*>(node)->SetScene(scene);
}

/// Over what all nodes show.
int64_t Sum(const C3DScene& scene, int (C3DGeomObject::*count)() const) {
    // 64 bits wide, since the single counts are `int` and their total over many nodes may exceed
    // that.
    int64_t sum = 0;
    for (const auto& [node, object] : WalkNodes(scene, OBJECT_GEOMETRY))
        if (const auto* geom = ObjectAs<C3DGeomObject>(object->GetFinalObject())) sum += (geom->*count)();
    return sum;
}

}

C3DScene::C3DScene() {
    auto* root = new C3DSceneNode;
    SetRoot(root);
    root->SetName(L"Scene");
    root->SetScene(this);
    root->SetObject(new C3DGroup);
}

// Defined here because the header only declares CParserSceneInfo, and releasing `m_parserData`
// needs the whole type.
C3DScene::~C3DScene() = default;

C3DSceneNode* C3DScene::GetChildNode(const C3DSceneNode* node) const {
    return static_cast<C3DSceneNode*>(GetChild(node ? node : GetRoot()));
}
C3DSceneNode* C3DScene::GetRightNode(const C3DSceneNode* node) const {
    return static_cast<C3DSceneNode*>(GetRight(node));
}
C3DSceneNode* C3DScene::GetParent(const C3DSceneNode* node) const {
    return static_cast<C3DSceneNode*>(CTree::GetParent(node));
}

bool C3DScene::IsChildNode(const C3DSceneNode* parent, const C3DSceneNode* node) const {
    return NodeExist(treeBelow, const_cast<C3DSceneNode*>(parent), node) != nullptr;
}

// The node may bring a subtree of its own, so all of it is told about the scene, not just the top.
void C3DScene::AddNode(C3DSceneNode* parent, C3DSceneNode* node) {
    SetSceneOfSubtree(node, this);
    AddChild(parent, node, true);
}

C3DSceneNode* C3DScene::RemoveNode(C3DSceneNode* node, bool del) {
    // Null counts as the root here, too: it empties the whole scene, even when `del` is false.
    if (!node || IsSceneRoot(node)) {
        RemoveAllNodes();
        return nullptr;
    }
    if (del) return static_cast<C3DSceneNode*>(DeleteNode(node));
    // The caller keeps these nodes, so they must not go on pointing to this scene.
    SetSceneOfSubtree(node, nullptr);
    return static_cast<C3DSceneNode*>(CTree::RemoveNode(node));
}

C3DSceneNode* C3DScene::GetNodeByID(uint32_t id) const {
    for (const auto& [node, object] : WalkNodes(*this))
        if (node->GetNodeID() == id) return node;
    return nullptr;
}

C3DBaseObject* C3DScene::GetObjectByID(uint32_t id) const {
    for (const auto& [node, object] : WalkNodes(*this))
        if (object->GetObjectID() == id) return object;
    return nullptr;
}

// Resolved by id at each call instead of being kept as a pointer, so a target that has left the
// scene gives null. Id 0 means no target.
C3DBaseObject* C3DCamera::GetTarget() const {
    return GetScene() && GetTargetID() ? GetScene()->GetObjectByID(GetTargetID()) : nullptr;
}

unsigned C3DScene::GetInstancesByID(const C3DSceneNode* node, uint32_t objectId, CArray<C3DSceneNode*>& nodes,
                                    bool clear) const {
    if (clear) nodes.RemoveAll();
    for (const auto& [instance, object] : WalkNodes(*this, OBJECT_ALL, WALK_SUBTREE, node))
        if (object->GetObjectID() == objectId) nodes.Add(instance);
    // The size of the whole array: with `clear` false, 2 earlier entries and 3 new ones return 5.
    return nodes.GetSize();
}

int C3DScene::GetNodesByMaterial(const C3DSceneNode* node, uint32_t material, CArray<C3DSceneNode*>& nodes,
                                 bool clear) const {
    if (clear) nodes.RemoveAll();
    for (const auto& [user, object] : WalkGeometry(*this, OBJECT_GEOMETRY, WALK_SUBTREE, node)) {
        const auto* materials = object->GetMaterialsHashMap(true);
        if (materials && materials->IsFound(material)) nodes.Add(user);
    }
    return nodes.GetSize();
}

// The face counts in each object's map are ignored. A material on 10 faces of one node and 3 of
// another gets 2, not 13.
int C3DScene::GetMaterials(const C3DSceneNode* node, CHashMap<unsigned, unsigned>& used, bool clear) const {
    if (clear) used.Clear();
    for (const auto& [user, object] : WalkGeometry(*this, OBJECT_GEOMETRY, WALK_SUBTREE, node))
        if (const auto* materials = object->GetMaterialsHashMap(true))
            for (const auto& [id, faces] : *materials) used[id]++;
    return int(used.GetCount());
}

int C3DScene::GetNodeNbr(const C3DSceneNode* node, unsigned kinds) const {
    return int(std::ranges::distance(WalkNodes(*this, kinds, WALK_SUBTREE, node)));
}

int64_t C3DScene::GetFaceNbr() const { return Sum(*this, &C3DGeomObject::GetFaceNbr); }
int64_t C3DScene::GetPointNbr() const { return Sum(*this, &C3DGeomObject::GetPointNbr); }

void C3DScene::Select(C3DSceneNode* node, bool add, bool subtree) {
    // Tested before SelectNone, so a null node leaves the present selection alone.
    if (!node) return;
    if (!add) SelectNone();
    node->SetFlag(NODE_SELECTED, true);
    if (!subtree) return;
    for (CTreeNode* below = GetChild(node); below; below = CTree::GetNextNode(below, node))
        below->SetFlag(NODE_SELECTED, true);
}

// Goes over the tree itself, so nodes without an object, which WalkNodes skips, are flagged as
// well.
void C3DScene::Select(bool on) {
    for (CTreeNode* node = GetChildNode(); node; node = CTree::GetNextNode(node)) node->SetFlag(NODE_SELECTED, on);
}

void C3DScene::Unselect(C3DSceneNode* node) {
    if (node) node->SetFlag(NODE_SELECTED, false);
}

bool C3DScene::IsNodeSelected() const {
    return std::ranges::any_of(WalkNodes(*this), [](const auto& met) { return met.node->IsFlagSet(NODE_SELECTED); });
}

unsigned C3DScene::GetSelectedNodes(CArray<C3DSceneNode*>& nodes) const {
    nodes.RemoveAll();
    for (const auto& [node, object] : WalkNodes(*this))
        if (node->IsFlagSet(NODE_SELECTED)) nodes.Add(node);
    return nodes.GetSize();
}

unsigned C3DScene::GetMaterialID(const CString& name) const {
    const C3DMaterial* material = GetMaterialByName(name);
    return material ? material->GetMaterialID() : kNone;
}

unsigned C3DScene::FindMaterialID(const C3DMaterial& probe, bool byName) const {
    const C3DMaterial* material = FindMaterial(probe, byName);
    return material ? material->GetMaterialID() : kNone;
}

C3DMaterial* C3DScene::GetNextMaterial(unsigned& position) const {
    unsigned id;
    C3DMaterial* material;
    m_materials.GetNext(position, id, material);
    return material;
}

// The comparison is with the adjusted time. With a range ending at 4800 and the time already
// there, asking for 6000 stores 4800 again and returns false.
bool C3DScene::SetCurrentTime(int time) {
    time = GetTimeRange().AdjustTime(time);
    return std::exchange(m_time, time) != time;
}

CTimeRange C3DScene::GetTimeRange() const {
    CTimeRange range;
    for (const auto& [node, object] : WalkNodes(*this)) range |= node->GetTimeRange();
    return range;
}

// Asks each node for its own best key and keeps the best of those. For KEY_BEFORE at 100, nodes
// that answer 40, 90 and 60 give 90; for KEY_AFTER the earliest wins. `time` receives -1 when no
// node has a key.
const C3DKeyframe* C3DScene::GetConstKey(int t, unsigned query, uint64_t id, int* time) const {
    const C3DKeyframe* best = nullptr;
    int bestTime = -1;
    for (const auto& [node, object] : WalkNodes(*this)) {
        int keyTime;
        const C3DKeyframe* key = node->GetConstKey(t, query, id, &keyTime);
        if (!key) continue;
        const bool isExact = query & KEY_AT && keyTime == t;
        // `!best` accepts the first key whatever its time, so the initial -1 never competes with a
        // real one.
        if (isExact || !best || (query & KEY_BEFORE && keyTime > bestTime) ||
            (query & KEY_AFTER && keyTime < bestTime)) {
            best = key;
            bestTime = keyTime;
        }
        // No other node can beat a key at exactly `t`, so the walk ends.
        if (isExact) break;
    }
    if (time) *time = bestTime;
    return best;
}

_UNIT_MODE C3DScene::GetUnit() const {
    uint32_t unit;
    m_settings.GetUInt("SCUT"_4cc, unit);
    return _UNIT_MODE(unit);
}

double C3DScene::GetScaleFactor() const {
    double factor;
    m_settings.GetDouble("SCLF"_4cc, factor, 1);
    return factor;
}

void C3DScene::SetScaleFactor(double factor) {
    // Zero is ignored, as it would turn every length in ConvertToUnit into 0. Storing a factor
    // also makes IsUnitDefined true.
    if (factor != 0) m_settings.SetDouble("SCLF"_4cc, factor);
}

double C3DScene::GetUnitFactor(_UNIT_MODE unit) {
    // Indexed by `_UNIT_MODE`, so the order must match that enum; values past the end give 1. At
    // scale factor 1, a length of 10 in the unit with 2.54 converts to about 3.94.
    static constexpr double kCentimetres[] = {1, 1e-7, 1e-4, 0.1, 1, 100, 100000, 2.54, 30.48, 91.44, 160934.4};
    return unit < std::size(kCentimetres) ? kCentimetres[unit] : 1;
}

float C3DScene::GetSmoothAngle() const {
    float degrees;
    // Stored in degrees but handed out in radians; the preferences already hold radians.
    return m_settings.GetFloat("SMAN"_4cc, degrees) ? float(degrees * kDegree)
                                                    : C3DPreferences::Get3DPreferences().GetSmoothAngle();
}

void C3DScene::SetSmoothAngle(float radians, bool toPreferences) {
    // Takes the preference's present value. If the scene has no angle of its own, the next test
    // finds no change and stores nothing, so the scene goes on following the preferences.
    if (radians == -1) radians = C3DPreferences::Get3DPreferences().GetSmoothAngle();
    // Written as a negated range so that NaN is refused, too. The extra 0.01 degree admits 180
    // degrees as a float, which rounds to slightly more than pi.
    if (!(radians >= 0 && radians <= 180.01 * kDegree) || radians == GetSmoothAngle()) return;
    for (const auto& [node, object] : WalkGeometry(*this)) {
        bool inherited;
        object->GetSmoothAngle(&inherited);
        // Objects with an angle of their own keep their normals, since the scene's angle does not
        // affect them.
        if (inherited) object->GetChannels()->Invalidate(CHANNEL_POINT_NORMAL);
    }
    m_settings.SetFloat("SMAN"_4cc, float(radians / kDegree));
    if (toPreferences) C3DPreferences::Get3DPreferences().SetSmoothAngle(radians);
}

_NormalSmoothMode C3DScene::GetSmoothMode() const {
    uint32_t mode;
    return m_settings.GetUInt("SMMO"_4cc, mode) ? _NormalSmoothMode(mode)
                                                : C3DPreferences::Get3DPreferences().GetSmoothMode();
}

void C3DScene::SetSmoothMode(_NormalSmoothMode mode, bool toPreferences) {
    if (mode == NORMAL_SMOOTH_DEFAULT) mode = C3DPreferences::Get3DPreferences().GetSmoothMode();
    if (mode == GetSmoothMode()) return;
    for (const auto& [node, object] : WalkGeometry(*this)) {
        bool inherited;
        object->GetSmoothMode(&inherited);
        // Unlike a new angle, a new weighting also outdates the CHANNEL_SPEC_NORMAL data.
        if (inherited) object->GetChannels()->Invalidate(CHANNEL_POINT_NORMAL | CHANNEL_SPEC_NORMAL);
    }
    m_settings.SetUInt("SMMO"_4cc, mode);
    if (toPreferences) C3DPreferences::Get3DPreferences().SetSmoothMode(mode);
}

CFileNameSpec C3DScene::GetFilename() const {
    CString name;
    uint32_t classCode;
    m_settings.GetString("SNFL"_4cc, name);
    m_settings.GetUInt("SNFC"_4cc, classCode);
    return {name, classCode};
}

void C3DScene::SetFilename(const CFileNameSpec& file) {
    // An empty name removes both entries, so no class code stays behind without its file.
    if (file.GetFileName().IsEmpty()) {
        m_settings.RemoveCustom("SNFL"_4cc);
        m_settings.RemoveCustom("SNFC"_4cc);
        return;
    }
    m_settings.SetString("SNFL"_4cc, file.GetFileName());
    m_settings.SetUInt("SNFC"_4cc, file.GetClass());
}

unsigned C3DScene::GetAxesFormat() const {
    uint32_t format;
    // SetFilename does not touch SNAX, so once set it outlasts a change of file name; without it
    // the file's class decides.
    return m_settings.GetUInt("SNAX"_4cc, format) ? format : GetFilename().GetClass();
}

CString C3DScene::GetFilepath() const { return fileStripName(GetFilename().GetFileName()); }

void C3DScene::SetParserData(bool loading, unsigned parserClass, void* data) {
    // Null data is ignored and does not clear what is there; GetParserData with `detach` does
    // that.
    if (data) m_parserData = CRef(new CParserSceneInfo(loading, parserClass, data));
}

void* C3DScene::GetParserData(unsigned& parserClass, bool detach) {
    parserClass = m_parserData ? m_parserData->m_parserClass : 0;
    void* data = m_parserData ? m_parserData->m_data : nullptr;
    if (detach && m_parserData) {
        // Other scenes may share this info object through Inherit, so it is emptied before the
        // reference is dropped; they then find no data either.
        m_parserData->m_data = nullptr;
        m_parserData->m_parserClass = 0;
        m_parserData = {};
    }
    return data;
}

void C3DScene::NoteFile(const CFileStamp& file) {
    // For the same path the shared stamp is overwritten, so copies of the scene learn the new
    // state, too. Another path gets a stamp of its own, and the copies keep the old one.
    if (m_file && fileIsSameFile(file.GetPath(), m_file->GetPath()))
        *m_file = file;
    else
        m_file = std::make_shared<CFileStamp>(file);
}
