#pragma once

#include "platform/skp/Model.h"

class C3DObject;
class CSkpInheritanceManager;
class CSkpMaterials;
class CWarnings;

constexpr unsigned kHiddenFace = 0x4; ///< among the flags of a face

/// One mesh of all faces of the entities, which the caller owns. A face with holes, or one that touches itself, becomes
/// triangles. Equal points and equal texture coordinates are merged. Joining the holes of a face takes as many steps
/// as it has holes times corners; they are taken from `stepsLeft`, and a face that needs more is left out.
C3DObject* ConvertFaces(const skp::Model& model, const skp::Entities& entities,
                        const CSkpInheritanceManager& inheritance, CSkpMaterials& materials, CWarnings& warnings,
                        size_t& stepsLeft);
