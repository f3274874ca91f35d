#pragma once

#include "3dzor/viewer/render/DrawScene.h"
#include "platform/core/Text.h"

#include <map>

class C3DMaterial;
class C3DScene;

/// Makes what is drawn of scenes. It keeps their pictures, so that each is read once for all levels and copies.
class CDrawSceneMaker {
public:
    /// The valid faces of all meshes that are not hidden; those marked `FACE_LEFT_OUT` are tinted.
    std::shared_ptr<const CDrawScene> Make(C3DScene& scene);

private:
    CDrawScene::Material MakeMaterial(const C3DScene& scene, const C3DMaterial& material);

    std::map<CString, std::shared_ptr<const CDrawTexture>> m_textures; // by the names of their files
};
