#include "3dzor/scene/editing/ProjectedTextures.h"

#include "3dzor/scene/materials/TextureProjection.h"
#include "3dzor/scene/objects/GeomObject.h"
#include "3dzor/scene/tree/NodeTransforms.h"
#include "3dzor/scene/tree/Scene.h"

bool HasProjectedTexture(const C3DGeomObject& object, const C3DScene& scene) {
    const auto* materials = object.GetMaterialsHashMap(true);
    if (!materials) return false;
    for (const auto& [id, faceCount] : *materials) {
        const C3DMaterial* material = scene.GetMaterialByID(id);
        const CMaterialMap* map = material ? material->GetDiffuseMaps() : nullptr;
        if (map && CTextureProjection::IsGenerated(map->GetProjection())) return true;
    }
    return false;
}

bool PinProjectedTextures(C3DScene& scene) {
    CNodeTransforms transforms(scene.GetTickCount(), true);
    C3DBaseObject* object = nullptr;
    for (C3DNodePos pos = scene.GetFirstNode(OBJECT_ALL); pos;) {
        const C3DSceneNode* node = scene.GetNextNode(object, pos);
        const bool isMoved = transforms.GetNodeTM(node) != C4x4TMatrix<float>();
        if (isMoved && node->GetGeomObject() && HasProjectedTexture(*node->GetGeomObject(), scene))
            return scene.GenerateUVW();
    }
    return false;
}
