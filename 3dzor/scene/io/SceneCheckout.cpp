/*
 * Puts a freshly read scene in order. CheckoutImport turns the axes, then has CheckoutNode repair,
 * clean and name the objects one after another and sort the tree, and finally moves, joins or maps
 * the meshes as the flags ask and names the materials. What had to be mended goes into the log of
 * the options. A cancelled check leaves by the exception CIoCancelled, with the scene as far as it
 * had come.
 */
#include "3dzor/mesh/channels/Channel.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/Texts.h"
#include "3dzor/scene/editing/ProjectedTextures.h"
#include "3dzor/scene/io/3DParser.h"
#include "3dzor/scene/io/SceneImportOptions.h"
#include "3dzor/scene/objects/MeshCheck.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/threads/Progress.h"
#include "zortools/foundation/threads/ThreadMarks.h"

#include <cfloat>
#include <map>

namespace {

/// Repairs what came in broken, and says what that was.
void RepairObject(C3DGeomObject& object, const CString& name, CSceneImportOptions& options) {
    const CMeshRepairs repairs = RepairMesh(object);
    // Says nothing for a count of 0, so an intact mesh adds no entry to the log.
    const auto report = [&](unsigned text, size_t count) {
        if (count > 0) options.AddLogInfo(IoLogInfo::warning, FormatString(text, name, count));
    };
    report(TEXT_REPAIRED_COORDINATES, repairs.coordinates);
    if (repairs.faces > 0)
        options.AddLogInfo(IoLogInfo::warning,
                           FormatString(TEXT_REPAIRED_FACES, name, repairs.faces, repairs.firstFace));
    report(TEXT_INVALID_VALUES, repairs.channelFaces + repairs.channelValues);
    report(TEXT_REPAIRED_CHANNELS, repairs.channels);
}

/// Whether the mesh is hardly coarser than the steps between the numbers where it lies, so that edges have shrunk to
/// one step or none. Some faces stand for all.
bool IsTooFineForItsPlace(const C3DGeomObject& object) {
    constexpr size_t kSamples = 1000;
    constexpr double kFar = 1000;       // nearer than this, short edges are the file's own
    constexpr double kCoarseEdge = 100; // in steps
    const C3DFaceList* faces = object.GetFaceList();
    if (!faces || !object.GetPointList()) return false;
    const std::span<const C3DTPoint<float>> points = object.GetPointList()->GetPoints();
    const auto getDistance = [](const auto& p) { return std::max({std::abs(p.x), std::abs(p.y), std::abs(p.z)}); };
    // If all points lie within 1000 of the origin on each axis, the test ends before a face is
    // looked at.
    if (std::ranges::none_of(points, [&](const auto& p) { return getDistance(p) >= kFar; })) return false;
    const size_t count = size_t(faces->GetSize());
    double lengths = 0, steps = 0;
    bool hasShrunk = false;
    // At most 1000 faces are measured: 2500 of them give a step of 3, which makes 834.
    for (size_t face = 0; face < count; face += count / kSamples + 1) {
        if (!faces->IsValid(face)) continue;
        const std::span<const int> corners = faces->GetCorners(face);
        for (size_t i = 0; i < corners.size(); i++) {
            const C3DTPoint<float>&a = points[size_t(corners[i])],
                  &b = points[size_t(corners[(i + 1) % corners.size()])];
            const double distance = getDistance(a);
            // FLT_EPSILON times the distance is about one step between floats there: some 0.012 at
            // 100,000.
            const double length = Distance(a, b), step = distance * FLT_EPSILON;
            hasShrunk = hasShrunk || (distance >= kFar && length <= step);
            lengths += length;
            steps += step;
        }
    }
    // One shrunken edge isn't enough; the average edge must also be shorter than 100 steps, at
    // 100,000 about 1.2.
    return hasShrunk && lengths < kCoarseEdge * steps;
}

void TreatObject(C3DGeomObject& object, const CString& name, CSceneImportOptions& options) {
    const unsigned flags = options.m_flags;
    object.SortFaces(FACE_SORT_MATERIAL);
    if (flags & IMPORT_WELD) {
        // Welding can make small faces collapse, and the difference of the counts tells how many
        // went.
        const int faces = object.GetFaceNbr();
        object.Weld3DPoints(0, true, CHANNEL_ALL);
        if (const int lost = faces - object.GetFaceNbr())
            options.AddLogInfo(IoLogInfo::information, FormatString(TEXT_CLEANED_FACES, name, lost));
    }
    if (const size_t doubled = RemoveDoubledFaces(object))
        options.AddLogInfo(IoLogInfo::warning, FormatString(TEXT_REPAIRED_DOUBLES, name, doubled));
    // Merging goes before triangulating, or it would join the triangles again.
    if (flags & IMPORT_MERGE_COPLANAR) object.MergeCoplanarFaces(0, CHANNEL_ALL);
    if (flags & IMPORT_UNIFY_NORMALS) object.UnifyNormals();
    if (flags & IMPORT_TRIANGULATE) object.Triangulate(CHANNEL_ALL);
    object.FreeExtra();
    AddMissingLists(object); // last, since the steps above take points without faces
}

/// Without regard to case, and with more digits behind fewer: "part 10" follows "part 9".
bool ComesBefore(const CString& first, const CString& second) {
    constexpr std::wstring_view kDigits = L"0123456789";
    const std::wstring_view a = first.Str(), b = second.Str();
    const auto isSame = [](wchar_t x, wchar_t y) { return x == y || ToLower(x) == ToLower(y); };
    // Counts the characters that both names share at the start. "part 1" and "part 12" share six,
    // after which 0 and 1 digits follow.
    const auto same = size_t(std::ranges::mismatch(a, b, isSame).in1 - a.begin());
    const auto countDigits = [&](std::wstring_view name) {
        return std::min(name.find_first_not_of(kDigits, same), name.size()) - same;
    };
    const size_t digitsOfA = countDigits(a), digitsOfB = countDigits(b);
    // Digits count as a number if both names go on with them or the shared part ends in one. So
    // "part 1", with no digit left, comes before "part 12" with one, while "part 9" and "part a"
    // are compared as text.
    const bool isInNumber = (digitsOfA > 0 && digitsOfB > 0) || (same > 0 && kDigits.find(a[same - 1]) != kDigits.npos);
    return isInNumber && digitsOfA != digitsOfB ? digitsOfA < digitsOfB : first.CompareNoCase(second) < 0;
}

/// Hands on what merging reports, and cancels it with the thread that reads.
class CMergingProgress {
public:
    CMergingProgress() : m_callback(progressGetCallback(m_userData)), m_pushed(Receive, this) {}

private:
    static bool Receive(uint32_t message, const ProcessProgressInfo& info, void* merging) {
        const auto& outer = *static_cast<const CMergingProgress*>(merging);
        // The outer callback is asked first and its yes stands; otherwise the thread's own mark
        // answers, but only a message that asks about cancelling.
        return (outer.m_callback && outer.m_callback(message, info, outer.m_userData)) ||
               (message & progressAskCancel && ShouldCancelThread());
    }

    void* m_userData;
    ProcessProgressCallback m_callback;
    // Declared last: Receive reads the two members above, so they must be set before it is pushed
    // and outlive it.
    CPushedProgress m_pushed;
};

}

void C3DScene::CheckoutNode(CSceneImportOptions& options) {
    std::map<unsigned, int> countOfKind;
    bool isTooFar = false;
    const CMergingProgress progress;
    // An object shown by several nodes comes once, so it isn't welded or reported twice.
    for (const auto& [node, object] : WalkNodes(*this, OBJECT_ALL, WALK_OBJECTS_ONCE)) {
        // Named objects count too: a nameless third object of its kind gets the number 3.
        const int count = ++countOfKind[object->GetKindOf()];
        if (node->GetName().IsEmpty()) node->SetName(FormatString(L"%s %d", object->GetTypeString(), count));
        auto* mesh = ObjectAs<C3DGeomObject>(object);
        if (!mesh) continue;
        RepairObject(*mesh, node->GetName(), options);
        if (!isTooFar && IsTooFineForItsPlace(*mesh)) {
            isTooFar = true;
            options.AddLogInfo(IoLogInfo::warning, FormatString(TEXT_TOO_FAR_OUT, node->GetName()));
        }
        TreatObject(*mesh, node->GetName(), options);
        if (progressUserCancel()) throw CIoCancelled();
    }
    // After the loop, since the names it makes up decide the order.
    Sort(GetRoot(), [](const CTreeNode* a, const CTreeNode* b) {
        return ComesBefore(static_cast<const C3DSceneNode*>(a)->GetName(),
                           static_cast<const C3DSceneNode*>(b)->GetName());
    });
}

void C3DScene::CheckoutImport(CSceneImportOptions& options) {
    const unsigned flags = options.m_flags;
    if (flags & IMPORT_NO_CHECK) return;
    if (flags & IMPORT_CLEAN_GROUPS) CleanGroups(true);
    OrientScene(options.m_upAxis, true);
    SwapCoordinates(options.m_swap);
    CheckoutNode(options);
    // Before the points move or meshes join, while each object still has the place that its
    // projection refers to.
    if (flags & (IMPORT_GLOBAL_COORDINATES | IMPORT_CONCATENATE | IMPORT_CONCATENATE_BY_MATERIAL))
        PinProjectedTextures(*this);
    if (flags & IMPORT_GLOBAL_COORDINATES) ConvertToGlobalCoordinates();
    // One mesh of all wins if both kinds of joining are asked for.
    if (flags & IMPORT_CONCATENATE)
        Concatenate(nullptr, fileStripPath(GetFilename().GetFileName()), nullptr, true, nullptr, false);
    else if (flags & IMPORT_CONCATENATE_BY_MATERIAL)
        ConcatenateByMaterials(nullptr, true, nullptr);
    if (flags & IMPORT_GENERATE_UV) GenerateUVW();

    int number = 0;
    for (C3DMaterial* material : WalkMaterials(*this)) {
        number++;
        if (material->GetName().IsEmpty())
            material->SetName(FormatString(L"%s %d", LoadStringW(TEXT_MATERIAL), number));
    }
}
