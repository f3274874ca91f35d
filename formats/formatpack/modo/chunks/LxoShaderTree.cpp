/*
 * Writes the shader tree of a modo file below one renderer item: outputs, scene, environment,
 * default shader and materials. `WriteRenderSetup` makes the renderer the parent and restarts the
 * child index, and `TakeShaderPlace` then hands out places in the order of the calls. The tree
 * draws on what was gathered before, namely the kept materials with their UV set counts and the
 * latest sky sun, so surfaces and lights have to be written first.
 */
#include "formats/formatpack/modo/chunks/LxoItems.h"
#include "formats/formatpack/modo/chunks/LxoPreset.h"
#include "formats/formatpack/modo/chunks/LxoWriter.h"

void LxoWriter::WriteRenderSetup(const LxoRenderRecord& settings, uint32_t shadingLocator, bool shortForm) {
    m_shaderParentId = WriteRendererItem(*this, settings, {shadingLocator}, shortForm);
    m_shaderChildIndex = 0;
    const auto writeOutput = [&](std::string_view name, std::string_view effect) {
        WriteOutputItem(*this, settings, TakeShaderPlace(), name, effect);
    };
    switch (settings.outputKind) {
    case LxoRenderRecord::FINAL_COLOR: writeOutput("renderOutFinal", "shade.color"); break;
    case LxoRenderRecord::AMBIENT_OCCLUSION: writeOutput("", "occl.ambient"); break;
    case LxoRenderRecord::DEPTH: writeOutput("renderOutDepth", "depth"); break;
    case LxoRenderRecord::SHADOW: writeOutput("", "shadow"); break;
    }
    if (settings.outputKind != LxoRenderRecord::DEPTH) writeOutput("renderOutAlpha", "shade.alpha");
    WriteSceneItem(*this);
    WriteEnvironment(settings.environment);
    WriteShaderItem(*this, "DefaultShader", TakeShaderPlace(), &settings.shader);
    // The map is sorted, so materials take their places by name and not in the order they were
    // added. `Fail` changes nothing when a preset gives LXO_OK.
    for (const auto& [name, material] : m_materials) {
        if (material.presetPath.empty())
            WriteMaterial(material);
        else
            Fail(WriteMaterialFromPreset(*this, material));
    }
}

void LxoWriter::WriteEnvironment(const LxoEnvironmentRecord& environment) {
    LxoLink place{WriteEnvironmentItem(*this, environment)};
    switch (environment.kind) {
    case LxoEnvironmentRecord::SKY:
        if (m_sunLightId == 0) return WriteConstantItem(*this, place, {}, "envColor");
        // An overcast amount of 0.3 gives two skies, one with 0.3 at index 0 and one with 0.7 at
        // index 1. At 0 or 1 a single sky is written, at index 0.
        if (m_overcastAmount > 0) {
            WriteSkyItem(*this, place, m_sunLightId, m_sunDisc, true, m_overcastAmount);
            place.index++;
        }
        if (m_overcastAmount < 1) WriteSkyItem(*this, place, m_sunLightId, m_sunDisc, false, 1 - m_overcastAmount);
        return;
    case LxoEnvironmentRecord::IMAGE: {
        const uint32_t videoStill = AddVideoStill(environment.image.fileName);
        const uint32_t locator = WriteLocatorItem(*this, environment.image, {}, true);
        return WriteImageMapItem(*this, environment.image, place, locator, videoStill);
    }
    case LxoEnvironmentRecord::COLOR: return WriteConstantItem(*this, place, environment.color, "envColor");
    case LxoEnvironmentRecord::TWO_COLORS:
    case LxoEnvironmentRecord::FOUR_COLORS: return WriteGradientItem(*this, place, environment);
    }
}

void LxoWriter::WriteMaterial(const LXtMaterial& material) {
    const uint32_t mask = WriteMaskItem(*this, TakeShaderPlace(), material.name, "Material");
    uint32_t children = 0;
    const auto nextChild = [&] { return LxoLink{mask, children++}; };
    WriteMaterialItem(*this, nextChild(), material);
    if (material.fur.enabled) WriteFurItem(*this, nextChild(), material.fur, material.name);

    // UV images of a material with several UV sets wait here, so they land behind its other layers
    // wherever they stood in the list.
    std::vector<const LxoTextureLayerRecord*> ofEachSet;
    for (const LxoTextureLayerRecord& layer : material.textureLayers) {
        if (layer.fileName.empty()) {
            WriteConstantItem(*this, nextChild(), layer.color, layer.effect);
            continue;
        }
        // Puts the still ahead of the masks and locators that follow; `WriteImageLayer` asks again
        // and gets the same id.
        AddVideoStill(layer.fileName);
        if (layer.projection == "uv" && material.uvSetCount > 1)
            ofEachSet.push_back(&layer);
        else
            WriteImageLayer(layer, nextChild(), layer.uvMap.empty() ? UvSetName(material.name, 1) : layer.uvMap);
    }
    // Three sets and two waiting images give three masks with two image layers each. The name of
    // the set takes the place of the layer's own `uvMap`.
    for (int set = 1; set <= material.uvSetCount && !ofEachSet.empty(); set++) {
        const std::string name = UvSetName(material.name, set);
        const uint32_t part = WriteMaskItem(*this, nextChild(), name, "Part");
        for (uint32_t i = 0; i < ofEachSet.size(); i++) WriteImageLayer(*ofEachSet[i], {part, i}, name);
    }
    WriteShaderItem(*this, "MatShader", nextChild(), &material.shader);
}

void LxoWriter::WriteImageLayer(const LxoTextureLayerRecord& layer, const LxoLink& parent, std::string_view uvMap) {
    const uint32_t locator = WriteLocatorItem(*this, layer, uvMap, false);
    WriteImageMapItem(*this, layer, parent, locator, AddVideoStill(layer.fileName));
    WriteTranslationItem(*this, {locator}, layer.translation);
    WriteRotationItem(*this, {locator}, layer.rotation);
    WriteScaleItem(*this, {locator}, layer.scale);
}

uint32_t LxoWriter::AddVideoStill(const std::string& path) {
    uint32_t& id = m_videoStills[path];
    // Ids start at 1, so 0 marks a path just inserted. The reference stays valid while the item is
    // written, as map entries don't move.
    if (id == 0) id = WriteVideoStillItem(*this, path);
    return id;
}
