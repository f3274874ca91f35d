/*
 * Reduces one object on demand and switches the base class's lists between the initial mesh and
 * the reduced one. The settings go into Prepare(), which splits m_initial into m_triangles and
 * starts m_reduction; Optimize() drives that to a number, looks up the matching level in its log
 * and keeps the mesh made from it in m_result. Edits reach m_initial through the setters, through
 * TakeOverEdit() while there is no result, or between BeginModifyInitialObject() and
 * EndModifyInitialObject(). A changed setting that matters drops both result and preparation,
 * while a cancelled run drops only the preparation.
 */
#include "engine/reduction/scene/ExtObject.h"

#include "3dzor/mesh/faces/GeomInfo.h"
#include "engine/reduction/scene/OpenBorders.h"
#include "engine/reduction/scene/SceneOptimizer.h"
#include "zortools/foundation/containers/BitArray.h"

#include <algorithm>
#include <cmath>
#include <numbers>

IMPLEMENT_SERIAL(C3DExtObject, C3DObject, 1)

namespace {

/// Options of the mode word that belong together: the bit that keeps a feature, and levels of which one is chosen.
struct CModeGroup {
    unsigned keep, levels;
    _Channel3DType channel; ///< without which the feature does not exist
};
constexpr CModeGroup kModeGroups[] = {
    {0, kSelectionModes, CHANNEL_NONE},
    {OPTIMIZE_KEEP_MATERIALS, OPTIMIZE_PROTECT_MATERIALS | OPTIMIZE_EXCLUDE_MATERIALS, CHANNEL_NONE},
    {OPTIMIZE_KEEP_UV, OPTIMIZE_PROTECT_UV | OPTIMIZE_EXCLUDE_UV, CHANNEL_UVW},
    {OPTIMIZE_KEEP_VC, OPTIMIZE_PROTECT_VC | OPTIMIZE_EXCLUDE_VC, CHANNEL_VC},
    {OPTIMIZE_KEEP_NORMALS, OPTIMIZE_PROTECT_NORMALS | OPTIMIZE_EXCLUDE_NORMALS, CHANNEL_SPEC_NORMAL},
    {0, kSymetryModes, CHANNEL_NONE},
    {OPTIMIZE_COMPACT_FACES, 0, CHANNEL_NONE},
    {OPTIMIZE_PREVENT_FLIP, 0, CHANNEL_NONE},
    {OPTIMIZE_AUTO_STOP, 0, CHANNEL_NONE},
    {OPTIMIZE_LOCK_POSITION, 0, CHANNEL_NONE},
};

// In unsigned arithmetic 0 - bits wraps to the two's complement, which shares just the lowest set
// bit with `bits`: 12 (1100) gives 4 (0100), and 0 gives 0. This settles which option wins when
// several exclusive ones are asked for at once.
unsigned LowestBit(unsigned bits) { return bits & (0 - bits); }

CMeshParts GetParts(const C3DGeomObject& object) {
    return {CRef<C3DPointList>::Share(object.GetPointList()), CRef<C3DFaceList>::Share(object.GetFaceList()),
            CRef<CDependentChannels>::Share(object.GetChannels())};
}

}

C3DExtObject::C3DExtObject(C3DPointList* points, C3DFaceList* faces, CDependentChannels* channels)
    : C3DObject(points, faces, channels) {
    m_initial = GetParts(*this);
}

void C3DExtObject::SetFaceList(C3DFaceList* faces, bool release) {
    C3DObject::SetFaceList(faces, release);
    TakeUpMesh();
    m_merged = {};
}

void C3DExtObject::SetPointList(C3DPointList* points, bool release) {
    C3DObject::SetPointList(points, release);
    TakeUpMesh();
}

void C3DExtObject::SetChannels(CDependentChannels* channels, bool release) {
    C3DObject::SetChannels(channels, release);
    TakeUpMesh();
}

void C3DExtObject::SetOptimizer(CSceneOptimizer& optimizer, C3DSceneNode* node) {
    if (GetOptimizer()) return;
    if (m_node) InvalidateOptimization(); // it was prepared for another one's flags
    m_optimizer = optimizer.m_self;
    m_node = node;
}

// Settings

template <class T> bool C3DExtObject::Change(T& setting, T value, bool matters) {
    // Tells whether a new result is needed, not whether the value changed. A texture tolerance set
    // while texture coordinates are not kept is stored for later, but returns false and leaves the
    // present result alone.
    if (setting == value) return false;
    setting = value;
    if (matters) ResetOptimization();
    return matters;
}

// Takes a whole mode word. The border mode stays unless a new one is named, and bits outside the
// groups are carried over. Where the mesh lacks a group's channel, the keep bit goes and the
// levels stay as they were.
bool C3DExtObject::SetOptimizeMode(int mode, bool) {
    const unsigned wanted = unsigned(mode), border = LowestBit(wanted & kBorderModes);
    unsigned result = m_features.mode;
    if (border) result = (result & ~kBorderModes) | border;
    for (const CModeGroup& group : kModeGroups) {
        result &= ~group.keep;
        if (group.channel && !HasInitialChannel(group.channel)) continue;
        result = (result & ~group.levels) | (wanted & group.keep) | LowestBit(wanted & group.levels);
    }
    return Change(m_features.mode, result);
}

// Changes a single option. A border mode can only be replaced by another, so `on` has no say
// there. A level takes the place of whichever one its group had, and switching a level off leaves
// the group without one.
bool C3DExtObject::SetOptimizeMode(OPTIMIZE_MODE option, bool on) {
    const unsigned mode = m_features.mode;
    if (option & kBorderModes && option == LowestBit(option))
        return Change(m_features.mode, (mode & ~kBorderModes) | option);
    for (const CModeGroup& group : kModeGroups) {
        const unsigned cleared = option == group.keep ? group.keep : group.levels;
        if (option == 0 || (option & cleared) != unsigned(option)) continue;
        if (group.channel && !HasInitialChannel(group.channel)) {
            m_features.mode &= ~group.keep;
            return false;
        }
        return Change(m_features.mode, (mode & ~cleared) | (on ? unsigned(option) : 0));
    }
    return false;
}

bool C3DExtObject::SetOptimizeExtMode(int bits, bool) {
    if ((m_extendedMode & bits) == bits) return false;
    m_extendedMode |= bits;
    InvalidateOptimization(); // the result stays, but the preparation has more to note
    return true;
}

bool C3DExtObject::SetUVWTolerance(float tolerance) {
    return Change(m_features.textureTolerance, std::clamp(tolerance, 0.0f, 1.0f), IsKept(OPTIMIZE_KEEP_UV));
}
bool C3DExtObject::SetVCTolerance(int tolerance) {
    return Change(m_features.colourTolerance, std::clamp(tolerance, 0, 255), IsKept(OPTIMIZE_KEEP_VC));
}
bool C3DExtObject::SetNormalThreshold(double radians) {
    return Change(m_features.normalThreshold, std::clamp(radians, 0.0, std::numbers::pi / 2),
                  IsKept(OPTIMIZE_KEEP_NORMALS));
}
bool C3DExtObject::SetSymetryTolerance(float tolerance) {
    return Change(m_features.symetryTolerance, std::clamp(tolerance, 0.0f, 1.0f), IsKept(kSymetryModes));
}
bool C3DExtObject::SetConstraintRatio(float highestCost) { return Change(m_constraintRatio, highestCost); }

void C3DExtObject::SetProgressiveThreshold(double threshold) {
    m_progressiveThreshold = threshold == 0 ? double(0.0001f) : std::min(threshold, 1.0);
}

bool C3DExtObject::SelectMaterial(unsigned id, bool select) {
    CHashTable<unsigned>& excluded = m_features.excludedMaterials;
    if (!(select ? excluded.Remove(id) : excluded.Insert(id))) return false;
    ResetOptimization();
    return true;
}

bool C3DExtObject::SelectAllMaterials() {
    if (m_features.excludedMaterials.GetCount() == 0) return false;
    m_features.excludedMaterials.Clear();
    ResetOptimization();
    return true;
}

bool C3DExtObject::HasInitialChannel(_Channel3DType type) const {
    // Once there is a result, the object's own channels may be the reduced ones, which lack what
    // isn't kept. Asking them would make a feature that was switched off impossible to switch on
    // again.
    const CDependentChannels* const channels = m_result.parts.faces ? m_initial.channels.Get() : GetChannels();
    return channels && channels->GetChannelsNumber(type, true) > 0;
}

bool C3DExtObject::ContainMaterialFrontier() const {
    if (!m_initial.points || !m_initial.faces) return false;
    const C3DFaceList& faces = *m_initial.faces;
    std::vector<uint32_t> materialAt(size_t(m_initial.points->GetSize()), C3DFaceList::kNoMaterial);
    for (size_t f = 0; f < size_t(faces.GetSize()); ++f) {
        if (!faces.IsValid(f)) continue;
        const uint32_t material = faces.GetMaterials()[f];
        for (const int corner : faces.GetCorners(f)) {
            uint32_t& known = materialAt[size_t(corner)];
            if (known != C3DFaceList::kNoMaterial && known != material) return true;
            known = material;
        }
    }
    return false;
}

// Counts edges whose mirror image is an edge too. An edge and its counterpart on the other side
// add two, and one that is its own image, such as an edge lying in the mirror plane, adds one.
int C3DExtObject::GetSymetricPairsNumber() const {
    if (!IsKept(kSymetryModes) || !m_initial.points || !m_initial.faces || m_initial.points->GetSize() == 0) return 0;
    const CRef<C3DPointSymetryMap> map(
        m_initial.points->InitSymetryMap(m_features.GetMirrorAxis(), m_features.symetryTolerance));
    std::vector<C3DEdge> edges, images;
    for (size_t f = 0; f < size_t(m_initial.faces->GetSize()); ++f) {
        const std::span<const int> corners = m_initial.faces->GetCorners(f);
        for (size_t i = 0; i < corners.size(); ++i)
            edges.push_back(C3DEdge::Ordered(corners[i], corners[(i + 1) % corners.size()]));
    }
    std::ranges::sort(edges);
    edges.erase(std::ranges::unique(edges).begin(), edges.end());
    for (const C3DEdge& edge : edges) {
        const int a = map->GetMirror(edge.first), b = map->GetMirror(edge.second);
        if (a >= 0 && b >= 0) images.push_back(C3DEdge::Ordered(a, b));
    }
    std::ranges::sort(images);
    std::vector<C3DEdge> mirrored;
    std::ranges::set_intersection(edges, images, std::back_inserter(mirrored));
    return int(mirrored.size());
}

int C3DExtObject::GetEdgesNumber() const {
    CEdgeGraph edges;
    if (m_initial.faces) edges.Build(*m_initial.faces);
    return int(edges.GetCount());
}

bool C3DExtObject::CanKeepSymetry() {
    if (!IsKept(kSymetryModes) || !Prepare()) return true;
    const std::vector<uint32_t>& mirror = m_reduction->GetMesh().mirror;
    for (uint32_t p = 0; p < mirror.size(); ++p)
        if (mirror[p] < mirror.size() && mirror[p] != p) return true;
    return false;
}

// Reduction

bool C3DExtObject::CanOptimize() const {
    const CSceneOptimizer* const optimizer = GetOptimizer();
    return !optimizer || optimizer->CanOptimizeNode(m_node);
}

bool C3DExtObject::AskForCancel() const {
    CSceneOptimizer* const optimizer = GetOptimizer();
    return optimizer && optimizer->CheckCancelButton();
}

void C3DExtObject::InvalidateOptimization() {
    m_reduction.reset();
    m_triangles = {};
}

void C3DExtObject::TakeUpMesh() {
    m_initial = GetParts(*this); // all of them, as an edit may have given the object other lists
    ForgetResult();
}

void C3DExtObject::ForgetResult() {
    InvalidateOptimization();
    m_result = {};
    if (std::exchange(m_isMarked, false) && m_initial.faces) m_initial.faces->SetFacesFlags(FACE_LEFT_OUT, false);
}

void C3DExtObject::ResetOptimization() {
    // The initial mesh has to be back in the object before the result is forgotten. Otherwise
    // TakeOverEdit() would meet unknown lists with no result to explain them, and would take the
    // reduced mesh for an edited initial one.
    if (m_result.parts.faces) Show(m_initial);
    ForgetResult();
}

/// Whoever edited the initial mesh in place gave it lists of its own.
void C3DExtObject::TakeOverEdit() {
    // Compares pointers, not contents, so a change written into the shared lists goes unseen here.
    // While a result exists, other lists than the initial ones are normal, and nothing is taken
    // over.
    const bool isInitial = m_initial.points.Get() == GetPointList() && m_initial.faces.Get() == GetFaceList() &&
                           m_initial.channels.Get() == GetChannels();
    if (isInitial || m_result.parts.faces) return;
    TakeUpMesh();
    m_merged = {};
}

// Makes m_reduction ready or reuses it; false if there is no mesh, the object may not be reduced
// or isCancelled says so. The counts of removable elements are set at the end of a preparation, so
// code that reads them calls this first.
bool C3DExtObject::Prepare(const std::function<bool()>& isCancelled) {
    const auto giveUp = [&] {
        if (!isCancelled || !isCancelled()) return false;
        InvalidateOptimization();
        return true;
    };
    TakeOverEdit();
    if (!m_initial.points || !m_initial.faces || m_initial.faces->GetSize() == 0 || !CanOptimize()) {
        InvalidateOptimization();
        return false;
    }
    if (IsRecorded() && !m_isCleaned) InvalidateOptimization(); // it was prepared without records in mind
    if (m_reduction) return true;
    m_isCleaned = IsRecorded();
    if (m_isCleaned) CleanInitialMesh();
    if (giveUp()) return false;
    m_triangles = m_initial;
    CWorkMesh work = m_initial.faces->IsTriangular() ? MakeWorkMesh(m_triangles, m_features) : SplitLargeFaces();
    if (giveUp()) return false;
    BeginReduction(std::move(work));
    return true;
}

void C3DExtObject::BeginReduction(CWorkMesh work) {
    m_removableFaces = int(work.faces.size());
    m_removablePoints = m_allPoints = 0;
    for (const CWorkPoint& point : work.points) {
        m_removablePoints += point.Is(CWorkPoint::Optimisable) && !point.Is(CWorkPoint::Gone);
        m_allPoints += point.Is(CWorkPoint::Abroad) || !point.Is(CWorkPoint::Gone);
    }
    CContractionRules rules;
    rules.lockPosition = IsKept(OPTIMIZE_LOCK_POSITION);
    rules.compactFaces = IsKept(OPTIMIZE_COMPACT_FACES);
    rules.preventFlip = IsKept(OPTIMIZE_PREVENT_FLIP);
    rules.autoStop = IsKept(OPTIMIZE_AUTO_STOP);
    rules.manyFaces = work.faces.size() / 5;
    const CSceneOptimizer* const optimizer = GetOptimizer();
    if (work.isTight && (!optimizer || optimizer->HasSingleMesh())) { // it may be meant for printing
        // A tetrahedron, with four faces, is the smallest closed solid. Faces that can't change
        // stay and count towards the four: with none of them the limit is 4, with 2 it is 2, and
        // with 3 or more it is still 1.
        constexpr size_t kFewestOfSolid = 4;
        rules.leastFaces = kFewestOfSolid - std::min(work.idleFaces, kFewestOfSolid - 1);
    }
    // -1 stands for no limit. Lengths in the work mesh are those of the model times `scale`, and
    // the limit is converted like a squared length: with a scale of 0.5, a ratio of 8 becomes 2.
    if (m_constraintRatio != -1) rules.highestError = float(m_constraintRatio * work.scale * work.scale);
    m_reduction = std::make_unique<CMeshReduction>(std::move(work), rules);
}

/// Splits the faces with more than three corners, but for those that have no part in the reduction.
CWorkMesh C3DExtObject::SplitLargeFaces() {
    // The first split takes in all faces, to learn from its work mesh which points may change. If
    // a face with more than three corners turns out to have no part, a second split leaves it
    // whole.
    m_triangles = GetSplitFaces(*m_initial.faces, _FACE_PROPERTIES(0));
    CWorkMesh work = MakeWorkMesh(m_triangles, m_features);
    const C3DFaceList& faces = *m_initial.faces;
    bool isAllSplit = true;
    CBitArray isReduced;
    isReduced.SetSize(uint32_t(faces.GetSize()));
    for (uint32_t f = 0; f < uint32_t(faces.GetSize()); ++f) {
        const std::span<const int> corners = faces.GetCorners(f);
        isReduced.SetAt(f, faces.IsValid(f) && work.MayChange(corners));
        isAllSplit = isAllSplit && (isReduced[f] || corners.size() <= 3);
    }
    if (!isAllSplit) {
        const CRef<C3DFaceList> marked(new C3DFaceList);
        *marked = faces;
        for (uint32_t f = 0; f < uint32_t(faces.GetSize()); ++f) marked->SetFaceFlags(f, FACE_REDUCED, isReduced[f]);
        m_triangles = GetSplitFaces(*marked, _FACE_PROPERTIES(FACE_REDUCED));
        m_triangles.faces->SetFacesFlags(FACE_REDUCED, false);
        work = MakeWorkMesh(m_triangles, m_features);
    }
    if (m_extendedMode & OPTIMIZE_EXT_KEEP_ORDER)
        GetCustomData().SetBinary("TRDA"_4cc, isReduced.GetBuffer().data(),
                                  uint32_t(isReduced.GetBuffer().size_bytes()));
    return work;
}

CMeshParts C3DExtObject::GetSplitFaces(C3DFaceList& faces, _FACE_PROPERTIES selection) const {
    CGeomInfo geom(&faces, m_initial.points.Get());
    geom.SetChannels(m_initial.channels.Get(), nullptr, 0);
    faces.Triangulate(&geom, m_features.GetKeptChannels(), selection, true);
    // The split faces use the initial points, so corner indices mean the same in both face lists;
    // ShowSelectedFaces() relies on that.
    return {m_initial.points, CRef(geom.GetDst3DFaceList(true)), CRef(geom.GetDstChannels(true))};
}

/// The records that levels are replayed from leave no room for invalid faces and unused points.
void C3DExtObject::CleanInitialMesh() {
    const bool showedResult = PrepareDisplayedObject(false);
    m_initial = {}; // so that the lists need not be copied
    Clean();
    m_initial = GetParts(*this);
    PrepareDisplayedObject(showedResult);
}

bool C3DExtObject::IsRecorded() const {
    const CSceneOptimizer* const optimizer = GetOptimizer();
    return !optimizer || optimizer->IsFlagSet(SCENEOPTIMIZER_OBJECT_RATIO);
}

int C3DExtObject::GetElementNumber(bool points) {
    if (!Prepare()) return 0;
    return points ? m_allPoints : m_removableFaces + int(m_reduction->GetMesh().idleFaces);
}

double C3DExtObject::GetShareSize(double ratio, bool points) {
    // GetElementNumber() comes first, as it prepares the counts below. The ratio refers to the
    // mesh before merging: with 1000 faces there, 200 merged and 800 removable, a ratio of 0.5
    // leaves 1200 - 0.5 * 1000 = 700. At 0.9 the merging has already gone further than asked, and
    // all 1000 stay.
    const double all = GetElementNumber(points), merged = double(m_merged.Get(points));
    return std::min(all, all + merged - (1 - ratio) * ((points ? m_removablePoints : m_removableFaces) + merged));
}

size_t C3DExtObject::GetNumberToRemove(double size, unsigned sizeMode) {
    const bool countsPoints = sizeMode & SIZE_POINTS;
    if (!(sizeMode & SIZE_BY_RATIO)) return CountToRemove(size_t(GetElementNumber(countsPoints)), size, sizeMode);
    const size_t removable = size_t(countsPoints ? m_removablePoints : m_removableFaces);
    const size_t merged = m_merged.Get(countsPoints);
    // What was merged counts as already removed. Raising the number to at least `merged` keeps the
    // unsigned difference from wrapping: with 200 merged, 500 to remove become 300, and 100 become
    // 0. For a size of 0 the number stays far above what there is.
    return std::max(CountToRemove(removable + merged, size, sizeMode), merged) - merged;
}

// Lengthens the log without making a result. True also when the object can't be prepared, as there
// is nothing to wait for; false means that the reduction was stopped, and then it is lost.
bool C3DExtObject::OptimizeAhead(double size, unsigned sizeMode, const CMeshReduction::CProgress& goOn) {
    if (!Prepare() || m_reduction->Reduce(GetNumberToRemove(size, sizeMode), sizeMode & SIZE_POINTS, goOn)) return true;
    InvalidateOptimization();
    return false;
}

CMovementCurve C3DExtObject::GetMovementCurve() {
    return Prepare() ? MakeCurve(m_reduction->GetLog().GetEnd(), m_reduction->IsFinished()) : CMovementCurve();
}

CMovementCurve C3DExtObject::MakeCurve(const CContractionLog::CLevel& level, bool isComplete) {
    CMovementCurve curve;
    curve.all = {size_t(GetElementNumber(false)) + m_merged.faces, size_t(m_allPoints) + m_merged.points};
    curve.removable = {size_t(m_removableFaces) + m_merged.faces, size_t(m_removablePoints) + m_merged.points};
    curve.merged = m_merged;
    curve.isComplete = isComplete;
    curve.SetStages(m_reduction->GetLog(), level, m_reduction->GetMesh());
    return curve;
}

int C3DExtObject::Optimize(double size, bool& cancelled, unsigned sizeMode) {
    cancelled = false;
    if (!CanOptimize()) ResetOptimization(); // it may have been reduced before it was left out
    if (!Prepare([&] { return cancelled = AskForCancel(); })) return 0;
    const bool countsPoints = sizeMode & SIZE_POINTS;
    const size_t toRemove = GetNumberToRemove(size, sizeMode);
    if (!Reduce(toRemove, countsPoints)) {
        cancelled = true;
        return 0;
    }
    // The log may already reach beyond the number, from an earlier call or from OptimizeAhead(),
    // so the level is looked up instead of taken from its end. That also lets a finer level come
    // back without starting over.
    const CContractionLog::CLevel level = m_reduction->GetLog().FindLevel(toRemove, countsPoints);
    SetResult({MakeResult(level), level});
    return countsPoints ? GetRemovedPointsNumber() : GetRemovedFacesNumber();
}

/// False when the user cancelled: then the reduction is lost, and the result of the last one stays.
bool C3DExtObject::Reduce(size_t toRemove, bool countsPoints) {
    const size_t expected = std::min(toRemove, size_t(countsPoints ? m_removablePoints : m_removableFaces));
    CSceneOptimizer* const optimizer = GetOptimizer();
    const auto report = [&](size_t removed) {
        if (!optimizer) return true;
        optimizer->SetProgressPos(unsigned(std::min(removed, expected)));
        return !optimizer->CheckCancelButton();
    };
    if (optimizer && expected > 0) optimizer->SetProgressRange(0, unsigned(expected));
    if (m_reduction->Reduce(toRemove, countsPoints, report) && report(expected)) return true;
    InvalidateOptimization();
    return false;
}

CMeshParts C3DExtObject::MakeResult(const CContractionLog::CLevel& level) const {
    if (level.contractions > 0)
        return MakeReducedMesh(m_triangles, m_reduction->GetMesh(), m_reduction->GetLog(), level);
    // The mesh is as it was, but has the same channels as at every other level.
    constexpr unsigned kStored = CHANNEL_UVW | CHANNEL_VC | CHANNEL_WEIGHT | CHANNEL_SPEC_NORMAL;
    const unsigned kept = m_features.GetKeptChannels();
    // Empty parts mean that the initial mesh serves as it is. Only if it has a stored channel that
    // isn't kept is a result needed here, and that one shares points and faces with m_initial and
    // has just its channels new.
    if (!HasInitialChannel(_Channel3DType(kStored & ~kept))) return {};
    CMeshParts parts{m_initial.points, m_initial.faces, CRef(CDependentChannels::Create())};
    parts.channels->CopyChannels(*m_initial.channels, kept,
                                 CDependentChannels::COPY_ID | CDependentChannels::COPY_VALID_ONLY);
    return parts;
}

void C3DExtObject::SetResult(const CResult& result) {
    m_result = result;
    ShowChosen(true);
}

size_t C3DExtObject::CountNewTouchingEdges() const {
    if (!m_reduction || !m_reduction->GetMesh().isTight || m_result.level.contractions == 0) return 0;
    // Faces that can't change take no part in a reduction, which may touch them unseen.
    const bool isPinched = m_reduction->GetLog().HasPinched() || m_reduction->GetMesh().idleFaces > 0;
    const size_t touching = CountTouchingEdges(*m_result.parts.points, *m_result.parts.faces, isPinched);
    if (touching == 0) return 0;
    // Only what the reduction added counts: 5 touching edges now and 2 before give 3. It may also
    // have removed some, and the minimum keeps 2 now and 5 before at 0 instead of wrapping.
    return touching - std::min(touching, CountTouchingEdges(*m_triangles.points, *m_triangles.faces));
}

int C3DExtObject::GetInitialRemovableFacesNumber() { return Prepare() ? m_removableFaces : 0; }
int C3DExtObject::GetInitialRemovablePointsNumber() { return Prepare() ? m_removablePoints : 0; }

void C3DExtObject::ApplyOptimization() {
    InvalidateOptimization();
    const CSceneOptimizer* const optimizer = GetOptimizer();
    if (optimizer && optimizer->IsFlagSet(SCENEOPTIMIZER_KEEP_ORIGINAL)) return;
    // The result becomes the new starting point, which must happen before SetResult({}) empties
    // it; that call then shows m_initial, now the reduced mesh. With no mesh in the result,
    // m_initial stays as it was.
    if (m_result.parts.faces) m_initial = m_result.parts;
    m_merged = {};
    SetResult({});
}

// Display

void C3DExtObject::Show(const CMeshParts& parts) {
    // These have to be the base class's setters: the overrides here would take the shown mesh for
    // a new initial one and forget the result. Detaching a copy of the reference leaves `parts`
    // with its own.
    if (parts.points.Get() != GetPointList()) C3DObject::SetPointList(CRef(parts.points).Detach());
    if (parts.faces.Get() != GetFaceList()) C3DObject::SetFaceList(CRef(parts.faces).Detach());
    if (parts.channels.Get() != GetChannels()) C3DObject::SetChannels(CRef(parts.channels).Detach());
}

void C3DExtObject::ShowChosen(bool showOptimized) {
    Show(showOptimized && m_modifyCount == 0 && m_result.parts.faces ? m_result.parts : m_initial);
}

bool C3DExtObject::PrepareDisplayedObject(bool showOptimized) {
    TakeOverEdit();
    // Tells callers what to switch back to. The channels are compared because a result at level 0
    // shares its points and faces with the initial mesh and differs in the channels alone.
    const bool wasOptimized = m_result.parts.faces && GetChannels() == m_result.parts.channels.Get();
    ShowChosen(showOptimized);
    return wasOptimized;
}

void C3DExtObject::BeginModifyInitialObject() {
    // An edit still waiting must be taken over first, or showing m_initial would throw its lists
    // away. Calls may nest: while m_modifyCount is above 0, ShowChosen() shows the initial mesh
    // whatever it is asked for.
    TakeOverEdit();
    ++m_modifyCount;
    Show(m_initial);
}

void C3DExtObject::EndModifyInitialObject(bool modified) {
    if (--m_modifyCount > 0) return;
    if (modified) { // the edit may have given the object lists of its own
        TakeUpMesh();
        m_merged = {};
    }
    ShowChosen(true);
}

void C3DExtObject::ShowSelectedFaces(bool show) {
    if (show == m_isMarked || !Prepare()) return;
    m_isMarked = show;
    for (C3DFaceList* faces : {m_initial.faces.Get(), m_triangles.faces.Get()})
        for (uint32_t f = 0; f < uint32_t(faces->GetSize()); ++f) {
            const bool isReduced = m_reduction->GetMesh().MayChange(faces->GetCorners(f));
            faces->SetFaceFlags(f, FACE_LEFT_OUT, show && !isReduced);
        }
    if (m_result.level.contractions == 0) return;
    // The old result leaves the display before its parts are replaced, as PrepareDisplayedObject()
    // recognises it by its channels.
    const bool showedResult = PrepareDisplayedObject(false);
    // A contraction takes one point, so the level's number of contractions serves as a number of
    // points: 120 contractions are 120 points.
    m_reduction->Reduce(m_result.level.contractions, true, [](size_t) { return true; }); // if it was invalidated
    m_result.parts = MakeResult(m_result.level);
    PrepareDisplayedObject(showedResult);
}
