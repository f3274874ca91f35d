/*
 * Finds the angle up to which faces shade smoothly into each other, and exchanges such angles for
 * stored normals and back. An angle set on the object wins over one set on its material, and that
 * over the scene's or the preferences'. KeepSmoothness and CompleteNormals turn angles into
 * normals, one pass for each distinct angle; FitSmoothAngles goes the other way and looks for the
 * angles that come nearest to normals already there. Angles are in radians, but that search counts
 * in whole degrees.
 */
#include "3dzor/scene/editing/SmoothNormals.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/channels/NormalContribution.h"
#include "3dzor/mesh/collections/BucketSort.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/math/Geometry.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/settings/3DPreferences.h"
#include "3dzor/scene/tree/Scene.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "zortools/foundation/threads/Parallel.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <map>
#include <numeric>
#include <utility>
#include <vector>

// -1 stands for an angle that is not set. Then the scene's holds, or that of the preferences for
// an object without a scene. `inherited` may be null.
float C3DGeomObject::GetSmoothAngle(bool* inherited) const {
    const bool inherits = m_smoothAngle == -1;
    if (inherited) *inherited = inherits;
    if (!inherits) return m_smoothAngle;
    return GetScene() ? GetScene()->GetSmoothAngle() : C3DPreferences::Get3DPreferences().GetSmoothAngle();
}

_NormalSmoothMode C3DGeomObject::GetSmoothMode(bool* inherited) const {
    const bool inherits = m_smoothMode == NORMAL_SMOOTH_DEFAULT;
    if (inherited) *inherited = inherits;
    if (!inherits) return m_smoothMode;
    return GetScene() ? GetScene()->GetSmoothMode() : C3DPreferences::Get3DPreferences().GetSmoothMode();
}

// An angle from the scene or the preferences does not count. If the object has its own, that
// settles the matter: with 0 the answer is false, whatever its materials say.
bool HasSmoothAngle(const C3DGeomObject& object, const C3DScene& scene) {
    bool isInherited;
    if (const float angle = object.GetSmoothAngle(&isInherited); !isInherited) return angle > 0;
    return std::ranges::any_of(WalkMaterials(scene, object), [&](const C3DMaterial* material) {
        return material->GetSmoothAngle(0, &isInherited) > 0 && !isInherited;
    });
}

float GetSmoothAngle(const C3DGeomObject& object, const C3DMaterial* material) {
    bool isInherited;
    const float angle = object.GetSmoothAngle(&isInherited);
    if (!isInherited || !material) return angle;
    const float ofMaterial = material->GetSmoothAngle(0, &isInherited);
    return isInherited ? angle : ofMaterial;
}

namespace {

std::map<float, size_t> CountFacesByAngle(const C3DGeomObject& object, const C3DScene& scene) {
    std::map<float, size_t> faceCounts;
    if (const auto* used = object.GetMaterialsHashMap())
        for (const auto& [id, faceCount] : *used)
            faceCounts[GetSmoothAngle(object, scene.GetMaterialByID(id))] += size_t(faceCount);
    return faceCounts;
}

}

bool HasSeveralSmoothAngles(const C3DGeomObject& object, const C3DScene& scene) {
    return CountFacesByAngle(object, scene).size() > 1;
}

// With 100 faces of one material and 50 of another at 0.5, and 120 faces at 1.0, the result is
// 0.5, by 150 to 120. A tie goes to the smaller angle, as max_element returns the first. Without
// counted faces the object's angle is the answer.
float GetSmoothAngle(const C3DGeomObject& object, const C3DScene& scene) {
    const std::map<float, size_t> faceCounts = CountFacesByAngle(object, scene);
    const auto most = std::ranges::max_element(faceCounts, {}, &std::pair<const float, size_t>::second);
    return most == faceCounts.end() ? object.GetSmoothAngle() : most->first;
}

void CompleteNormals(CSpecNormalChannel& normals, C3DGeomObject& object, const C3DScene& scene) {
    const C3DFaceList& mesh = *object.GetFaceList();
    CNormalFaceList& faces = *normals.GetNormalFaceList();
    if (faces.GetSize() == 0) faces.SetSizeAndFlags(mesh.GetSize(), FACE_SKIPPED);
    // The object's angle is entered even if no face needs it, so GenerateNormals runs at least
    // once.
    std::map<float, std::vector<size_t>> missing{{object.GetSmoothAngle(), {}}}; // by angle
    CFace face;
    for (size_t i = 0; i < size_t(mesh.GetSize()); i++) {
        if (!mesh.IsValid(i) || faces.IsValid(i)) continue;
        missing[GetSmoothAngle(object, scene.GetMaterialByID(mesh.GetMaterials()[i]))].push_back(i);
        faces.GetFace(unsigned(i), face);
        face.SetSize(0);
        face.SetFlags(0); // until it is the turn of its angle
    }
    const CGeomInfo geom(&object);
    for (const auto& [angle, turn] : missing) {
        // Faces of the angles still to come have size 0 and no flags, so FACE_SKIPPED sets this
        // turn's faces apart from them. With an object angle of 0.5 and some faces at 1.0 there
        // are two passes, the smaller angle first.
        for (const size_t i : turn) faces.GetFlags()[i] = FACE_SKIPPED;
        normals.GenerateNormals(&geom, CSpecNormalChannel::GENERATE_EMPTY_FACES | CSpecNormalChannel::GENERATE_SHARED,
                                angle, object.GetSmoothMode());
    }
}

namespace {

constexpr uint32_t kOnlyAngle = "ANGL"_4cc; // of a channel of normals
constexpr uint32_t kGivenUp = "NONO"_4cc;   // of a scene

}

void GiveUpNormals(C3DScene& scene, bool areGivenUp) { scene.GetCustomData().SetBool(kGivenUp, areGivenUp); }
bool HasGivenUpNormals(const C3DScene& scene) {
    bool areGivenUp;
    scene.GetCustomData().GetBool(kGivenUp, areGivenUp);
    return areGivenUp;
}

// The entry's presence counts, not its value. CompleteNormals sets it on a channel that it adds
// itself, whose normals say no more than the angles they were made from.
bool SaysOnlyAngle(CChannel& channel) { return channel.GetCustomData().HasData(kOnlyAngle); }
void SetSaysOnlyAngle(CChannel& channel) { channel.GetCustomData().SetBool(kOnlyAngle, true); }

void CompleteNormals(C3DGeomObject& object, const C3DScene& scene) {
    const CSpecNormalChannel* const stored = object.GetChannels()->GetSpecNormalChannel();
    const bool isSmooth = HasSmoothAngle(object, scene);
    // Without an angle of its own the object needs work only if stored normals have unset points;
    // those are filled at the end, and the others stay.
    if (!isSmooth && (!stored || stored->GetPointList()->GetNumberOfPoints(POINT_UNSET, true) == 0)) return;
    object.OwnContent();
    if (!stored) object.AddChannel(new CSpecNormalChannel);
    // Fetched anew, because OwnContent may have replaced the channels. From there on `stored` only
    // tells whether the object had normals before.
    CSpecNormalChannel& normals = *object.GetChannels()->GetSpecNormalChannel();
    if (!stored) SetSaysOnlyAngle(normals);
    if (isSmooth) return CompleteNormals(normals, object, scene);
    const CGeomInfo geom(&object);
    normals.GenerateNormals(&geom, CSpecNormalChannel::GENERATE_IF_UNSET | CSpecNormalChannel::GENERATE_SHARED,
                            object.GetSmoothAngle(), object.GetSmoothMode());
}

namespace {

/// Whether no two faces at a point bend further than the angle, as far as that is seen from their mean.
bool HasNoSharpBend(C3DGeomObject& object, float angle) {
    const std::span<const C3DTVector<float>> normals =
        object.GetFaceNormalChannel()->GetNormalVectorList()->GetPoints();
    const C3DFaceList& faces = *object.GetFaceList();
    CLargeArray<C3DTVector<float>> means(size_t(object.GetPointNbr()), C3DTVector<float>());
    for (size_t face = 0; face < normals.size(); face++)
        for (const int point : faces.GetCorners(face)) means[size_t(point)] += normals[face];
    // Two faces that are each within half the angle of the mean cannot bend further than the
    // whole. Faces 60° apart lie 30° off their mean: they pass at 60° and fail at 50°. The test
    // errs towards sharp: if two faces in one plane meet a third at 50°, the mean is about 16°
    // from the two and 34° from the third, which fails at 60°.
    const double cosine = std::cos(angle / 2.0);
    // The threads only ever set this to false, so their order does not matter, and the others can
    // stop early.
    std::atomic<bool> isSmooth = true;
    ParallelFor(normals.size(), 20000, [&](size_t begin, size_t end) {
        for (size_t face = begin; face < end && isSmooth; face++)
            for (const int point : faces.GetCorners(face))
                if (const C3DTVector<float>& mean = means[size_t(point)];
                    Dot(normals[face], mean) < cosine * mean.Length())
                    isSmooth = false;
    });
    return isSmooth;
}

}

// Returns true if the object now carries normals, and false if its angle is enough.
bool KeepSmoothness(C3DGeomObject& object, const C3DScene& scene) {
    constexpr int kLarge = 200'000; // faces
    if (!HasSmoothAngle(object, scene)) return false;
    const CDependentChannels& channels = *object.GetChannels();
    const bool hasNormals = channels.GetSpecNormalChannel();
    // Spares a large mesh the normals: if nothing bends beyond its one angle, the widest angle
    // smooths the same edges. The costly look at the faces comes last. A mesh of exactly 200,000
    // faces still gets normals.
    if (!hasNormals && object.GetFaceNbr() > kLarge && !HasSeveralSmoothAngles(object, scene) &&
        HasNoSharpBend(object, GetSmoothAngle(object, scene))) {
        object.SetSmoothAngle(kWidestSmoothAngle);
        return false;
    }
    CompleteNormals(object, scene);
    return true;
}

namespace {

/// How much surface each whole degree would shade otherwise than its normals do, and how far off. That is the sum of
/// all numbers up to the degree's.
using CHarmByAngle = std::array<double, 181>;

/// Adds the harm for the faces of each material, or of all to `ofMaterials[kNoMaterial]`.
void AddHarmByAngle(C3DGeomObject& object, bool isDivided, std::map<uint32_t, CHarmByAngle>& ofMaterials) {
    constexpr size_t kMany = 200; // faces at a point, which take long and say little
    const CGeomInfo geom(&object);
    CSpecNormalChannel& channel = *object.GetChannels()->GetSpecNormalChannel();
    channel.ComputeNormals(&geom);
    const std::span<const C3DTVector<float>> wanted = channel.GetNormalVectorList()->GetPoints();
    const CNormalFaceList& faces = *channel.GetNormalFaceList();
    const CRef<CFaceNormalChannel> flat = CFaceNormalChannel::GetNormalsOf(&geom);
    const CFaceNormalContributionInfo weights(&geom, flat->GetNormalVectorList()->GetPoints());
    const std::span<const C3DTPoint<float>> points = object.GetPointList()->GetPoints();
    const C3DFaceList& mesh = *object.GetFaceList();
    // The faces at point p are the entries of `values` from first[p] up to, but not including,
    // first[p + 1].
    const auto facesAt = SortIntoBuckets<int>(size_t(mesh.GetSize()), points.size(), [&](size_t face, auto put) {
        if (!mesh.IsValid(face)) return;
        for (const int corner : mesh.GetCorners(face)) put(size_t(corner), int(face));
    });

    std::vector<std::pair<size_t, int>> others;
    for (int face = 0; face < mesh.GetSize(); face++) {
        if (!mesh.IsValid(face) || !faces.IsValid(face) || weights.IsDegenerate(face)) continue;
        const std::span<const int> corners = mesh.GetCorners(face);
        const double area = GetPolygonAreaVector(corners, points).Length();
        CHarmByAngle& harm = ofMaterials[isDivided ? mesh.GetMaterials()[face] : C3DFaceList::kNoMaterial];
        for (size_t i = 0; i < corners.size(); i++) {
            const auto* const around = &facesAt.first[size_t(corners[i])];
            if (around[1] - around[0] > kMany) continue;
            others.clear();
            for (const int other : std::span(facesAt.values).subspan(around[0], around[1] - around[0])) {
                if (other == face) continue;
                const double cosine = Dot(weights.GetFaceNormal(face), weights.GetFaceNormal(other));
                // Rounding can push the cosine of two parallel faces just above 1, where acos
                // gives no number; hence the clamp.
                const double bend = std::acos(std::clamp(cosine, -1.0, 1.0)) * 180 / std::numbers::pi;
                // Rounded up, because a bend of 30.2° is not smoothed at 30° but is at 31°.
                others.emplace_back(size_t(std::ceil(bend)), other);
            }
            std::ranges::sort(others);
            // The corner's normal is the mean of all that bend no further, so the others join it one after the other.
            C3DTVector<double> mean = weights.GetContribution(face, int(i));
            const C3DTVector<double> normal(wanted[size_t(faces.GetCorners(face)[i])]);
            double before = 0;
            // The first round handles degree 0 even if no face joins there, so the face's own
            // normal alone is weighed too.
            for (size_t next = 0, degree = 0;; degree = others[next].first) {
                for (; next < others.size() && others[next].first == degree; next++)
                    mean += weights.GetContributionAt(others[next].second, corners[i]);
                const double off = std::atan2(Cross(mean, normal).Length(), Dot(mean, normal));
                // Stores the change, not the value. If the mean is 0.3 off at first and 0.1 once a
                // face joins at 40°, harm[0] gets 0.3 and harm[40] gets -0.2, times the area. The
                // sums are then 0.3 up to 39° and 0.1 from 40° on.
                harm[degree] += (off - std::exchange(before, off)) * area;
                if (next == others.size()) break;
            }
        }
    }
}

/// The angle that does least harm; the source's own, if it said one that does about as well.
float GetBestAngle(CHarmByAngle harm, float own, bool isSaid) {
    // Turns the changes into the harm at each degree. `harm` is a copy, so the caller's numbers
    // stay as they are.
    std::partial_sum(harm.begin(), harm.end(), harm.begin());
    const auto [least, greatest] = std::ranges::minmax(harm);
    const double degrees = own * 180 / std::numbers::pi;
    // The source's angle may do up to a hundredth of the greatest harm more than the best one and
    // is still kept.
    if (isSaid && degrees >= 0 && degrees < harm.size() && harm[size_t(degrees)] <= least + greatest / 100) return own;
    // Of the angles that do least harm, the one in the middle.
    const auto isLeast = [&](double each) { return each <= least + greatest / 10'000; };
    const auto first = std::ranges::find_if(harm, isLeast), end = std::find_if_not(first, harm.end(), isLeast);
    // If no smoothing does as well as the best angle, it is chosen. This is also the result when
    // no harm was counted at all, unless the source's angle was kept above.
    if (first == harm.begin()) return 0;
    // If the degrees from 30 to 60 do least harm, `first` is at 30 and `end` at 61, and (30 + 61 -
    // 1) / 2 gives 45°.
    return float(double(first - harm.begin() + end - harm.begin() - 1) / 2 * std::numbers::pi / 180);
}

}

// A mesh with several angles has none of its own, so its materials must carry the result. They are
// set after the last mesh has added its harm. Other meshes with normals get an angle on
// themselves, which wins over their materials, so the later change does not reach them.
void FitSmoothAngles(C3DScene& scene) {
    std::map<uint32_t, CHarmByAngle> ofMaterials; // which meshes may share
    for (const auto& [node, object] : WalkGeometry(scene, OBJECT_GEOMETRY, WALK_OBJECTS_ONCE)) {
        if (!object->GetChannels()->GetSpecNormalChannel()) continue;
        if (HasSeveralSmoothAngles(*object, scene)) {
            AddHarmByAngle(*object, true, ofMaterials);
            continue;
        }
        std::map<uint32_t, CHarmByAngle> ofAll;
        AddHarmByAngle(*object, false, ofAll);
        object->SetSmoothAngle(GetBestAngle(ofAll[C3DFaceList::kNoMaterial], GetSmoothAngle(*object, scene),
                                            HasSmoothAngle(*object, scene)));
    }
    for (const auto& [id, harm] : ofMaterials)
        if (C3DMaterial* material = scene.GetMaterialByID(id)) {
            bool isInherited;
            const float own = material->GetSmoothAngle(0, &isInherited);
            material->SetSmoothAngle(0, GetBestAngle(harm, own, !isInherited));
        }
}
