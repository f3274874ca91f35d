#pragma once

// How readers turn the flat arrays of a file into the lists and nodes of a scene.

#include "3dzor/mesh/points/3DPointList.h"
#include "platform/core/Text.h"

#include <algorithm>
#include <climits>
#include <cstdint>
#include <functional>
#include <ranges>
#include <span>
#include <stdexcept>

class C3DBaseObject;
class C3DCurve;
class C3DMaterial;
class C3DScene;
class C3DSceneNode;
class CFaceList;
class CIoOptions;

/// Makes a list of points, vectors, texture coordinates or colours hold convert(value) for each of the values.
template <class List, std::ranges::sized_range Values, class Convert = std::identity>
void SetValues(List& list, const Values& values, Convert convert = {}) {
    if (std::ranges::size(values) > size_t(INT_MAX)) throw std::length_error("more points than a mesh can hold");
    list.SetSize(int(std::ranges::size(values)));
    auto point = list.GetPoints().begin();
    for (const auto& value : values) *point++ = convert(value);
}

/// The caller owns the list.
template <class Values, class Convert = std::identity>
C3DPointList* MakePointList(const Values& values, Convert convert = {}) {
    CRef<C3DPointList> list(new C3DPointList);
    SetValues(*list, values, convert);
    return list.Detach();
}

/// Makes the list hold faces of these sizes, whose corners follow one another in `corners`. In a channel, a face of
/// size 0 has no values, which `flagsOfEmpty` then says.
void SetFaces(CFaceList& faces, std::span<const uint32_t> sizes, std::span<const int> corners,
              unsigned flagsOfEmpty = 0);

/// Takes over the points; the caller owns the curve.
C3DCurve* MakeCurve(C3DPointList* points, uint32_t material = 0);

/// A new material without highlights, which those of scenes have by themselves: for all that files say nothing about.
C3DMaterial& AddMatteMaterial(C3DScene& scene);

/// The exponent by which files give the sharpness of highlights, for a specular factor of 1.
constexpr float kFullShininess = 1000;

/// The node takes the object and becomes the parent's last child.
C3DSceneNode* AddNamedNode(C3DScene& scene, C3DSceneNode* parent, C3DBaseObject* object, const CString& name);

/// What single precision takes from a coordinate that a text file gives; 0 where the text itself was rounded as much.
double GetLostDecimals(std::string_view number);
/// Tells the largest such difference, unless it is too small to be seen in the scene's largest mesh.
void WarnOfLostDecimals(const C3DScene& scene, double difference, CIoOptions& log);

/// Ends the reading of a file that makes far more of itself than any honest one, by showing parts in parts.
[[noreturn]] void RefuseCopies();

/// The nearest byte for a part of a colour that runs from 0 to 1.
uint8_t ToColorByte(double part);
