#include "3dzor/scene/editing/SmoothNormals.h"

#include "3dzor/mesh/channels/DependentChannels.h"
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

float GetSmoothAngle(const C3DGeomObject& object, const C3DScene& scene) {
    const std::map<float, size_t> faceCounts = CountFacesByAngle(object, scene);
    const auto most = std::ranges::max_element(faceCounts, {}, &std::pair<const float, size_t>::second);
    return most == faceCounts.end() ? object.GetSmoothAngle() : most->first;
}

void CompleteNormals(CSpecNormalChannel& normals, C3DGeomObject& object, const C3DScene& scene) {
    const C3DFaceList& mesh = *object.GetFaceList();
    CNormalFaceList& faces = *normals.GetNormalFaceList();
    if (faces.GetSize() == 0) faces.SetSizeAndFlags(mesh.GetSize(), FACE_SKIPPED);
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
        for (const size_t i : turn) faces.GetFlags()[i] = FACE_SKIPPED;
        normals.GenerateNormals(&geom, CSpecNormalChannel::GENERATE_EMPTY_FACES | CSpecNormalChannel::GENERATE_SHARED,
                                angle, object.GetSmoothMode());
    }
}

namespace {

constexpr uint32_t kOnlyAngle = "ANGL"_4cc; // of a channel of normals

}

bool SaysOnlyAngle(CChannel& channel) { return channel.GetCustomData().HasData(kOnlyAngle); }
void SetSaysOnlyAngle(CChannel& channel) { channel.GetCustomData().SetBool(kOnlyAngle, true); }

void CompleteNormals(C3DGeomObject& object, const C3DScene& scene) {
    const CSpecNormalChannel* const stored = object.GetChannels()->GetSpecNormalChannel();
    const bool isSmooth = HasSmoothAngle(object, scene);
    if (!isSmooth && (!stored || stored->GetPointList()->GetNumberOfPoints(POINT_UNSET, true) == 0)) return;
    object.OwnContent();
    if (!stored) object.AddChannel(new CSpecNormalChannel);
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
    const double cosine = std::cos(angle / 2.0);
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

bool KeepSmoothness(C3DGeomObject& object, const C3DScene& scene) {
    constexpr int kLarge = 200'000; // faces
    if (!HasSmoothAngle(object, scene)) return false;
    const CDependentChannels& channels = *object.GetChannels();
    const bool hasNormals = channels.GetSpecNormalChannel();
    if (!hasNormals && object.GetFaceNbr() > kLarge && !HasSeveralSmoothAngles(object, scene) &&
        HasNoSharpBend(object, GetSmoothAngle(object, scene))) {
        object.SetSmoothAngle(kWidestSmoothAngle);
        return false;
    }
    CompleteNormals(object, scene);
    return true;
}

float FindSmoothAngle(const C3DGeomObject& object) {
    constexpr double kSame = 0.99; // the cosine of eight degrees
    const CSpecNormalChannel& channel = *object.GetChannels()->GetSpecNormalChannel();
    const std::span<const C3DTVector<float>> normals = channel.GetNormalVectorList()->GetPoints();
    const std::span<const C3DTPoint<float>> points = object.GetPointList()->GetPoints();
    const C3DFaceList& mesh = *object.GetFaceList();
    const CNormalFaceList& faces = *channel.GetNormalFaceList();
    struct CSide {
        std::pair<int, int> points, normals;
        int face;
    };
    std::vector<CSide> sides;
    for (size_t face = 0; face < size_t(mesh.GetSize()); face++) {
        if (!mesh.IsValid(face) || !faces.IsValid(face)) continue;
        const std::span<const int> corners = mesh.GetCorners(face), values = faces.GetCorners(face);
        for (size_t i = 0; i < corners.size(); i++) {
            const size_t next = i + 1 < corners.size() ? i + 1 : 0;
            const bool isForward = corners[i] < corners[next];
            const size_t a = isForward ? i : next, b = isForward ? next : i;
            sides.push_back({{corners[a], corners[b]}, {values[a], values[b]}, int(face)});
        }
    }
    std::ranges::sort(sides, {}, [](const CSide& side) { return std::pair(side.points, side.face); });

    constexpr size_t kDegrees = 181;
    std::array<double, kDegrees> smooth{}, sharp{}; // what would be seen if edges of that bend were the other way
    for (size_t i = 1; i < sides.size(); i++) {
        const CSide &a = sides[i - 1], &b = sides[i];
        if (a.points != b.points) continue;
        const auto getNormal = [&](int face) { return GetPolygonNormal(mesh.GetCorners(size_t(face)), points, true); };
        const auto areSame = [&](int x, int y) {
            return x == y || Dot(normals[size_t(x)], normals[size_t(y)]) > kSame;
        };
        const double bend = std::acos(std::clamp<double>(Dot(getNormal(a.face), getNormal(b.face)), -1, 1));
        const bool isSmooth = areSame(a.normals.first, b.normals.first) && areSame(a.normals.second, b.normals.second);
        (isSmooth ? smooth : sharp)[size_t(bend * 180 / std::numbers::pi)] +=
            bend * Distance(points[size_t(a.points.first)], points[size_t(a.points.second)]);
    }
    // Of the angles that do least harm, the one in the middle.
    double harm = std::accumulate(smooth.begin(), smooth.end(), 0.0), least = harm;
    if (harm == 0) return 0;
    size_t first = 0, last = 0;
    for (size_t angle = 1; angle < kDegrees; angle++) {
        harm += sharp[angle - 1] - smooth[angle - 1];
        if (harm < least * (1 - 1e-9)) least = harm, first = angle;
        if (harm <= least * (1 + 1e-9)) last = angle;
    }
    return float(double(first + last) / 2 * std::numbers::pi / 180);
}
