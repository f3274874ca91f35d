/*
 * Holds the steps that readers of different formats share when they turn parsed arrays into faces,
 * curves, materials and nodes, together with the measuring of precision lost on the way. A reader
 * can pass its coordinate texts to GetLostDecimals and hand the largest result to
 * WarnOfLostDecimals once the scene has its meshes, because that judges the loss against their
 * size.
 */
#include "formats/common/MeshBuilding.h"

#include "3dzor/mesh/faces/FaceList.h"
#include "3dzor/scene/Texts.h"
#include "3dzor/scene/editing/FarOrigin.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "platform/core/Numbers.h"
#include "zortools/foundation/io/IoOptions.h"
#include "zortools/foundation/text/Decimals.h"

#include <cfloat>
#include <cmath>

// Each round cuts the face's corners off the front of the span, so the sizes must not add up to
// more than `corners` holds. Sizes 3, 0, 4 take corners 0 to 2, none, then 3 to 6, and the middle
// face gets the flags.
void SetFaces(CFaceList& faces, std::span<const uint32_t> sizes, std::span<const int> corners, unsigned flagsOfEmpty) {
    faces.SetCornerCounts(sizes);
    for (size_t face = 0; face < sizes.size(); corners = corners.subspan(sizes[face++])) {
        std::ranges::copy(corners.first(sizes[face]), faces.GetCorners(face).begin());
        if (sizes[face] == 0) faces.GetFlags()[face] |= flagsOfEmpty;
    }
}

C3DCurve* MakeCurve(C3DPointList* points, uint32_t material) {
    auto* curve = new C3DCurve;
    curve->SetPointList(points);
    curve->SetMaterialID(material);
    return curve;
}

C3DMaterial& AddMatteMaterial(C3DScene& scene) {
    C3DMaterial& material = *scene.CreateNewMaterial();
    material.SetSpecularColor(0, {0, 0, 0});
    material.SetSpecularFactor(0, 0);
    return material;
}

C3DSceneNode* AddNamedNode(C3DScene& scene, C3DSceneNode* parent, C3DBaseObject* object, const CString& name) {
    auto* node = new C3DSceneNode;
    node->SetObject(object);
    node->SetName(name);
    scene.AddNode(parent, node);
    return node;
}

double GetLostDecimals(std::string_view number) {
    const char* const end = number.data() + number.size();
    double exact = 0;
    float kept = 0;
    ParseNumber(number.data(), end, exact);
    ParseNumber(number.data(), end, kept);
    const size_t point = std::min(number.find('.'), number.size() - 1);
    // "1234567.891" has three decimals, so its last digit is worth 0.001. Single precision keeps
    // 1234567.875 and loses 0.016, far more than that digit's rounding, so the result is half the
    // step between floats there, 0.0625. Without a point the last digit counts as 1.
    const double lastDigit = std::pow(10.0, -double(number.size() - 1 - point)), lost = std::abs(exact - double(kept));
    constexpr double kRounded = 0.51; // of the last digit, when the text was made from single precision
    return lost > kRounded * lastDigit ? (std::nextafter(std::abs(kept), FLT_MAX) - std::abs(kept)) / 2 : 0;
}

void WarnOfLostDecimals(const C3DScene& scene, double difference, CIoOptions& log) {
    if (difference == 0) return;
    C3DTPoint<float> min, max, ends[2];
    for (const auto& [node, object] : WalkGeometry(scene))
        if (object->GetBoundingBox(ends[0], ends[1], BOX_POINTS) && Distance(ends[0], ends[1]) > Distance(min, max))
            min = ends[0], max = ends[1];
    // Without a mesh of any extent there is nothing to judge the difference by, and no warning is
    // given.
    if (min != max && IsVisibleRounding(difference, min, max))
        log.AddLogInfo(
            IoLogInfo::warning,
            FormatString(TEXT_PARTS_LEFT_OUT, FormatString(TEXT_DECIMALS, FormatDecimals(L"%.3g", difference))));
}

void RefuseCopies() { throw std::length_error(ToUtf8(LoadStringW(TEXT_MULTIPLIES))); }

// Rounds halves up: 0.5 gives 127.5 and so 128.
uint8_t ToColorByte(double part) { return ToInt<uint8_t>(std::round(part * 255)); }
