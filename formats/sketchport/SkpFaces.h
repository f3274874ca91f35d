#pragma once

#include "platform/core/Numbers.h"
#include "platform/skp/Model.h"

class C3DObject;
class CSkpInheritanceManager;
class CSkpMaterials;
class CWarnings;

/// Of the points of a mesh: bits by which they are the ends of hidden edges; both ends of each have one in common.
/// Meshes keep no more of an edge than its points, and so does a reduction.
constexpr uint32_t kHiddenEdges = "HDED"_4cc;

/// One mesh of the faces, which the caller owns. A face with holes, or one that touches itself, becomes triangles. One
/// that is painted on its back alone is turned round, since most formats know no backs. Equal points and equal texture
/// coordinates are merged. Joining the holes of a face takes as many steps as it has holes times corners; they are
/// taken from `stepsLeft`, and a face that needs more is left out.
C3DObject* ConvertFaces(const skp::Model& model, std::span<const skp::Index> faces,
                        const CSkpInheritanceManager& inheritance, CSkpMaterials& materials, CWarnings& warnings,
                        size_t& stepsLeft);
