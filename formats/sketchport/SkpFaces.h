#pragma once

#include "platform/skp/Model.h"

class C3DObject;
class CSkpInheritanceManager;
class CSkpMaterials;

constexpr unsigned kHiddenFace = 0x4; ///< among the flags of a face

/// Counts the faces that lose something on their way into the scene.
struct SkpFaceLosses {
    size_t backColors = 0, mappings = 0;
};

/// One mesh of all faces of the entities, which the caller owns. A face with holes, or one that touches itself, becomes
/// triangles. Equal points and equal texture coordinates are merged.
C3DObject* ConvertFaces(const skp::Model& model, const skp::Entities& entities,
                        const CSkpInheritanceManager& inheritance, CSkpMaterials& materials, SkpFaceLosses& losses);
