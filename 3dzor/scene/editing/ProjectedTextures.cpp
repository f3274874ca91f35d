/*
 * Keeps generated textures in place on meshes that their nodes move. The node matrices are
 * collected for each map and turned into placements; if one of these isn't possible, the scene
 * generates texture coordinates instead. The maps are changed only once all placements are known,
 * so that fallback finds them untouched.
 */
#include "3dzor/scene/editing/ProjectedTextures.h"

#include "3dzor/scene/materials/TextureProjection.h"
#include "3dzor/scene/objects/GeomObject.h"
#include "3dzor/scene/tree/NodeTransforms.h"
#include "3dzor/scene/tree/SceneWalks.h"

#include <cmath>
#include <map>

namespace {

using Matrix = C4x4TMatrix<float>;

/// Replaces the move of the points by the placement that keeps the texture on them. False when that is more than a
/// scale, a rotation and an offset, which is all that files can say.
bool MakePlacement(const CMaterialMap& map, Matrix& move) {
    constexpr double kRoundingOfCosine = 1e-6;
    Matrix back, placement;
    if (map.GetProjection() == PROJECTION_CUBIC || !move.GetInverse(back)) return false;
    map.GetMatrix(0, placement);
    const C3DTVector<float> offset = placement.GetColumn(3), shift = move.GetColumn(3);
    for (Matrix* matrix : {&move, &back, &placement}) matrix->SetTranslation(0, 0, 0);
    // A point x moves to Mx + s. With the new offset Mo - s added it is M(x + o), and `back` in
    // the new matrix undoes M.
    const C3DTPoint<float> turned(offset, move);
    move = placement * back;
    for (int axis = 0; axis < 3; axis++) {
        const C3DTVector<float> one = move.GetColumn(axis), next = move.GetColumn((axis + 1) % 3);
        // Negated so that NaN fails, too.
        if (!(std::abs(Dot(one, next)) <= kRoundingOfCosine * one.Length() * next.Length())) return false;
    }
    move.SetTranslation(turned - shift);
    return true;
}

}

// Looks at the diffuse map alone, while PinProjectedTextures then handles all generated maps of
// the object's materials.
bool HasProjectedTexture(const C3DGeomObject& object, const C3DScene& scene) {
    for (const C3DMaterial* material : WalkMaterials(scene, object)) {
        const CMaterialMap* map = material->GetDiffuseMaps();
        if (map && CTextureProjection::IsGenerated(map->GetProjection())) return true;
    }
    return false;
}

bool PinProjectedTextures(C3DScene& scene, bool canMove) {
    // A map has room for one placement, so nodes with different matrices that share it rule the
    // move out.
    std::map<CMaterialMap*, Matrix> moves;
    bool isMoved = false;
    CNodeTransforms transforms(scene.GetTickCount(), true);
    for (const auto& [node, object] : WalkNodes(scene)) {
        const Matrix matrix = transforms.GetNodeTM(node);
        if (!node->GetGeomObject() || !HasProjectedTexture(*node->GetGeomObject(), scene)) continue;
        isMoved |= matrix != Matrix();
        for (const C3DMaterial* material : WalkMaterials(scene, *node->GetGeomObject()))
            for (CMaterialMap* map : WalkMaps(*material))
                if (CTextureProjection::IsGenerated(map->GetProjection()))
                    canMove &= moves.emplace(map, matrix).first->second == matrix;
    }
    if (!isMoved) return false;
    for (auto& [map, matrix] : moves) canMove = canMove && MakePlacement(*map, matrix);
    if (!canMove) return scene.GenerateUVW();
    for (const auto& [map, placement] : moves) {
        // Read before the keys are deleted, and set again afterwards.
        C3DTVector<float> tile;
        map->GetTile(0, tile);
        map->DeleteAllKeys();
        map->SetTile(0, tile);
        map->SetMatrix(0, placement);
    }
    return false;
}
