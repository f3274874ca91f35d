#pragma once

#include "3dzor/viewer/render/DrawScene.h"
#include "platform/core/Text.h"

#include <map>
#include <optional>

class C3DMaterial;
class C3DScene;

/// Makes what is drawn of scenes. It keeps their pictures, so that each is read once for all levels and copies.
class CDrawSceneMaker {
public:
    /// The valid faces of all meshes, of hidden ones only when asked for; those marked `FACE_LEFT_OUT` are tinted. A
    /// draft leaves meshes without normals flat, as smoothing them takes longer than all the rest. Channels of the
    /// types in `dropped` count as missing, and without `CHANNEL_UVW` there are no textures.
    std::shared_ptr<const CDrawScene> Make(C3DScene& scene, bool asDraft = false, unsigned dropped = 0);
    void ShowHidden(bool show) { m_showsHidden = show; }

private:
    struct CSpare;

    std::shared_ptr<CDrawScene> NewScene();
    CDrawScene::Material MakeMaterial(const C3DScene& scene, const C3DMaterial& material, bool isTextured);

    bool m_showsHidden = false;
    std::optional<C3DTVector<float>> m_origin; // that vertices are counted from, by the first scene
    std::map<CString, std::shared_ptr<const CDrawTexture>> m_textures; // by the names of their files
    std::shared_ptr<CSpare> m_spare;
};
