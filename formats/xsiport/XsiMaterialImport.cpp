/*
 * Turns a material of the source into one of the scene when it is first asked for, and keeps its
 * id under the source's number for later calls. A plain material gives its colours, opacity and
 * texture directly. For one with a shader network, FollowShaders walks from the network's ports,
 * sets the colours it meets and returns the texture. Either way the texture becomes a diffuse map
 * on the channel that the meshes use for their first texture set.
 */
#include "3dzor/scene/tree/Scene.h"
#include "formats/common/BlockFormats.h"
#include "formats/common/MeshBuilding.h"
#include "formats/xsiport/XsiReadContext.h"
#include "zortools/foundation/files/StdioFileEx.h"

#include <cmath>

namespace {

CRGBColor ToColor(const XsiVector& rgb) { return {rgb[0], rgb[1], rgb[2], 255.f}; }

// Not a number means that the file gave no exponent, so the material keeps its factor. The export
// multiplies by the same kFullShininess.
void SetShininess(C3DMaterial& material, float exponent) {
    if (!std::isnan(exponent)) material.SetSpecularFactor(0, exponent / kFullShininess);
}

void SetColors(C3DMaterial& material, const XsiPlainMaterial& from) {
    material.SetAmbientColor(0, ToColor(from.ambient));
    material.SetDiffuseColor(0, {from.diffuse[0], from.diffuse[1], from.diffuse[2], 255.f});
    SetOpacity(material, from.diffuse[3]);
    material.SetSpecularColor(0, ToColor(from.specular));
    SetShininess(material, from.specularDecay);
}

/// The alpha of a shader's colours says nothing of opacity: the default shader has 0 there.
void SetColors(C3DMaterial& material, const XsiShader& shader, std::string_view shininess) {
    // A part that the shader lacks keeps the material's present value: with "diffuse.red" alone,
    // only red changes.
    const auto read = [&shader](const std::string& name, CRGBColor color) {
        constexpr const char* kParts[] = {".red", ".green", ".blue"};
        for (int i = 0; i < 3; i++)
            if (const auto found = shader.parameters.find(name + kParts[i]); found != shader.parameters.end())
                color[i] = CRGBColor::ToByte(found->second * 255);
        color.a = 255;
        return color;
    };
    material.SetAmbientColor(0, read("ambient", material.GetAmbientColor()));
    material.SetDiffuseColor(0, read("diffuse", material.GetDiffuseColor()));
    material.SetSpecularColor(0, read("specular", material.GetSpecularColor()));
    if (const auto found = shader.parameters.find(shininess); found != shader.parameters.end())
        SetShininess(material, found->second);
}

/// The file of the image at a shader's port; empty when there is none.
std::string_view GetImageFile(const XsiScene& source, const XsiShader* shader, std::string_view port) {
    if (!shader) return {};
    const auto name = shader->images.find(port);
    if (name == shader->images.end()) return {};
    const auto image = source.images.find(name->second);
    // A name that is not among the images is itself taken for the file.
    return image == source.images.end() ? name->second : image->second;
}

/// Sets the colours and returns the texture.
std::string_view FollowShaders(C3DMaterial& material, const XsiShaderMaterial& network, const XsiScene& source) {
    const XsiShader* surface = network.GetShader("surface");
    // A surface shader wins over the realtime chain: its colours stay, and the chain is walked
    // only if neither its diffuse nor its ambient port leads to an image.
    if (surface) {
        SetColors(material, *surface, "shiny");
        for (const char* port : {"diffuse", "ambient"})
            if (const auto file = GetImageFile(source, network.GetShader(port, surface), "tex"); !file.empty())
                return file;
    }
    std::string_view texture;
    const XsiShader* shader = network.GetShader("realtime");
    // A chain without repeats has no more links than the network has shaders, so this bound cuts
    // off nothing but repeats.
    for (size_t left = network.shaders.size(); shader && left > 0; left--) { // the chain may be a ring
        // The first texture on the chain is kept, while a later shader's colours replace those set
        // before.
        if (shader->program == "Softimage.OGLT2D.1" && texture.empty())
            texture = GetImageFile(source, shader, "Texture_1");
        if (shader->program == "Softimage.OGLShade.1" && !surface) SetColors(material, *shader, "Shininess");
        shader = network.GetShader("previous", shader);
    }
    return texture;
}

}

uint32_t CXsiReadContext::GetMaterialID(size_t number) {
    if (const auto found = materialIds.find(number); found != materialIds.end()) return found->second;
    const XsiMaterial& from = source.materials[number];
    C3DMaterial& material = AddMatteMaterial(scene);
    material.SetName(file.Decode(from.name));
    material.SetVertexColor(0, kColorChannel, 1);
    std::string_view texture = from.plain.texture;
    if (from.network)
        texture = FollowShaders(material, *from.network, source);
    else
        SetColors(material, from.plain);
    constexpr size_t kLongestPath = 4096; // any number of materials may name one image
    CMaterialMap* const map = material.AddMaterialMap(file.Decode(texture.substr(0, kLongestPath)), kTextureChannel,
                                                      MAP_DIFFUSE, PROJECTION_UV);
    // Without a shader at the surface's transparency port, the alpha of the image is not to count
    // as opacity. Plain materials leave the flag as it is.
    if (const XsiShader* surface = from.network ? from.network->GetShader("surface") : nullptr; map && surface)
        map->SetFlag(MAP_IGNORE_ALPHA, !from.network->GetShader("transparency", surface));
    return materialIds[number] = material.GetMaterialID();
}
