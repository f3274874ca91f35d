#pragma once

#include "formats/common/TextureFiles.h"
#include "platform/skp/Model.h"

#include <map>

class C3DMaterial;
class C3DScene;
class CWarnings;

/// The id of the channel with the texture coordinates of that side.
constexpr unsigned GetUVChannelID(skp::Side side) { return side == skp::FRONT ? 1 : 2; }

/// The names in the file of a material and of its texture, from which the reader made those in the scene. Whatever has
/// another name there keeps that.
CString GetNameInFile(const C3DMaterial& material, const CString& nameInScene);

/// How the texture takes on the colour, which only models of this format say; nothing when it isn't tinted that way.
std::optional<uint32_t> GetTinting(const C3DMaterial& material);

/// Makes a material of the scene for each material of the model, and for each side that shows a textured one. Writes
/// the textures into a temporary folder.
class CSkpMaterials {
public:
    CSkpMaterials(const skp::Model& model, C3DScene& scene, const CString& fileName, CWarnings& warnings)
        : m_model(model), m_scene(scene), m_fileName(fileName), m_warnings(warnings) {}

    /// 0 for `kNone`.
    unsigned GetMaterialID(skp::Index material, skp::Side side);
    /// Null when no texture was written.
    CTextureFolder TakeFolder() { return std::move(m_folder); }

private:
    void AddTextureMap(const skp::Material& source, C3DMaterial& material, skp::Side side, size_t textureId);
    CString WriteTexture(const skp::Material& source, size_t textureId);

    struct Picture {
        CString path;
        bool mayUseAlpha = false;
    };

    const skp::Model& m_model;
    C3DScene& m_scene;
    CString m_fileName;
    CWarnings& m_warnings;
    std::map<std::pair<skp::Index, skp::Side>, unsigned> m_materials;
    std::map<skp::Index, size_t> m_textureIds; // by material, from 1 on
    std::map<const std::string*, Picture> m_pictures;
    CTextureFolder m_folder;
};
