/*
 * Turns records of cameras, lights, materials and the like into items of the file, each a table of
 * channel names and values for the writer. Most go out in a single WriteItem call. Lights, their
 * materials, the renderer and shaders choose whole groups of channels by their record, so they use
 * BeginItem, then Add as often as needed, then End. Items refer to each other by the ids that the
 * writer returns, so an item has to be written before those that take its id. The functions keep
 * no state between calls.
 */
#include "formats/formatpack/modo/chunks/LxoItems.h"

#include "formats/formatpack/modo/chunks/LxoWriter.h"

// The tables stand as files have them, a few entries to the line.
// clang-format off

void WriteTranslationItem(LxoWriter& out, const LxoLink& owner, const IffVector& position) {
    out.WriteItem("translation", "Translation", {
        {"xfrmCore", owner}, {"type", "core"}, {"pos", LxoVector{position}}, {"blend", 1.f},
    });
}

// The order goes into the file as text beside the three angles, and the angles aren't rearranged
// to suit it. A caller that passes another order must supply angles that belong to it.
void WriteRotationItem(LxoWriter& out, const LxoLink& owner, const IffVector& angles, std::string_view order) {
    out.WriteItem("rotation", "Rotation", {
        {"xfrmCore", owner}, {"blend", 1.f}, {"type", "core"}, {"rot", LxoVector{angles}}, {"order", order},
    });
}

void WriteScaleItem(LxoWriter& out, const LxoLink& owner, const IffVector& factors) {
    out.WriteItem("scale", "Scale", {
        {"xfrmCore", owner}, {"type", "core"}, {"scl", LxoVector{factors}}, {"blend", 1.f},
    });
}

uint32_t WriteLinkedItem(LxoWriter& out, std::string_view type, std::string_view name, uint32_t layer, uint32_t parent,
                         bool isHidden, bool isRendered) {
    // The parent's id goes in twice, as parent and as particle. The flags only decide whether an
    // entry is there: an item that isn't hidden gets no visible entry at all, rather than one that
    // says on.
    return out.WriteItem(type, name, {
        {"", LxoLayerLink{layer}}, {"parent", LxoLink{parent}}, {"particle", LxoLink{parent}},
        {"visible", "off", isHidden}, {"render", "on", isRendered},
    });
}

uint32_t WriteCameraItem(LxoWriter& out, const LxoCameraRecord& c, std::string_view name) {
    return out.WriteItem("camera", name, {
        {"projType", c.projection}, {"focalLen", c.focalLength}, {"focusDist", c.focusDistance},
        {"offsetX", c.offsetX}, {"offsetY", c.offsetY}, {"fStop", c.fStop},
        {"apertureX", c.apertureX}, {"apertureY", c.apertureY}, {"distort", c.distortion},
    });
}

void WriteLightMaterialItem(LxoWriter& out, const LxoLightRecord& l, uint32_t lightId) {
    // The light's id becomes the parent, so the light itself has to be written first.
    out.BeginItem("lightMaterial", "Mat-" + l.name);
    out.Add({{"parent", LxoLink{lightId}}, {"effect", LxoText{}}, {"lightCol", LxoColor{l.color}}});
    // The scattering channels go in under the same flag as the volume channels in WriteLightItem,
    // so that the two items agree.
    if (l.volumetric)
        out.Add({{"scatteringColor", LxoColor{l.scatteringColor}}, {"scattering", l.scattering},
                 {"density", l.scatteringDensity}, {"attenuate", l.attenuation}, {"shift", l.shift}});
    out.End();
}

// Writes the channels in three steps: the radiance that all types have, those of the type, and
// finally the map and the shadow settings. Channels that several steps could write are held back
// by conditions further down.
uint32_t WriteLightItem(LxoWriter& out, const LxoLightRecord& l) {
    using Light = LxoLightRecord;
    // Indexed by the light's type, so the order has to match the enumeration, and a new type needs
    // a row here as well as a case below. Three kinds of sun share one item type and differ only
    // in their channels.
    constexpr std::string_view kTypes[] = {
        "", "spotLight", "pointLight", "areaLight", "sunLight", "sunLight", "sunLight", "domeLight", "cylinderLight"};
    // Angles are in radians: a full turn is two pi, and a degree is pi / 180.
    constexpr float kFullTurn = 6.2831855f, kDegree = 0.017453292f;
    // A light with exactly one sample is hard. A spot or point light then gets radius 0, whatever
    // its record says, and a sun gets spread 0.
    const bool isSoft = l.samples != 1;
    // Puts the two channels that every volume has before those of the shape. Without a volume it
    // adds nothing, so the cases can call it unconditionally.
    const auto addVolume = [&](LxoEntries shape) {
        if (!l.volumetric) return;
        out.Add({{"volumetrics", 1}, {"vsamples", l.volumeSamples}});
        out.Add(shape);
    };

    const uint32_t id = out.BeginItem(kTypes[l.type], l.name);
    out.Add({{"radiance", l.intensity * kLxoRadiancePerLumen}});
    switch (l.type) {
    case Light::SPOT:
        out.Add({{"cone", l.coneAngle}, {"edge", l.edgeAngle}, {"radius", isSoft ? l.radius : 0}});
        addVolume({{"base", l.volumeBase}, {"height", l.volumeHeight}});
        break;
    case Light::POINT:
        out.Add({{"cone", kFullTurn}, {"edge", 0.f}, {"radius", isSoft ? l.radius : 0}});
        addVolume({{"vrad", l.volumeRadius}});
        break;
    case Light::AREA:
        out.Add({{"cone", kFullTurn}, {"edge", 0.f}, {"width", l.areaWidth}, {"height", l.areaHeight},
                 {"fast", 0}, {"render", 1}, {"visible", l.visible}});
        break;
    case Light::SKY_SUN:
    case Light::PLACED_SUN:
        // The day is stored in two parts: 2 and 345 give 2345. The sum is converted to float
        // explicitly, as a braced entry wouldn't take an int for a float channel. sunPos is set
        // for a placed sun alone.
        out.Add({{"clamp", 0}, {"lon", l.longitude}, {"lat", l.latitude}, {"time", l.time},
                 {"day", float(1000 * l.dayHigh + l.dayLow)}, {"timeZone", l.timeZone}, {"north", l.north},
                 {"haze", l.haze}, {"sunPos", l.type == Light::PLACED_SUN}});
        // Both suns with a place and time also need the spread and the volume of a plain sun.
        [[fallthrough]];
    case Light::SUN:
        // The conditional has type float on both sides, so a hard sun stores 0 as a float and not
        // as an int.
        out.Add({{"spread", isSoft ? kDegree : 0}});
        addVolume({{"radius", l.volumeRadius}, {"height", l.volumeHeight}});
        break;
    case Light::DOME:
        out.Add({{"samples", l.samples}});
        break;
    case Light::CYLINDER:
        out.Add({{"radius", l.radius}, {"length", l.length}, {"fast", 0}, {"samples", l.samples}});
        break;
    }
    out.Add({{"filename", l.mapFile, !l.mapFile.empty()}});
    if (!l.withoutShadowSettings) {
        // The size is the diameter, so a radius of 0.5 gives 1 by 1. Area lights are left out
        // because their case has already written a width and height of their own.
        const bool hasSize = l.samples > 1 && l.mapFile.empty() && l.type != Light::AREA;
        // Dome and cylinder lights have written their samples in the switch, and the comparison
        // keeps them from getting the channel twice. It relies on these two being the last types
        // of the enumeration.
        out.Add({{"shadType", "none"}, {"samples", l.samples, l.type < Light::DOME},
                 {"width", 2 * l.radius, hasSize}, {"height", 2 * l.radius, hasSize}});
    }
    out.End();
    return id;
}

// The short form ends after the switch for global illumination. In the long one, a bucket size of
// 0 leaves both bucket channels out, a ray threshold below 0.001 is raised to it, and reflections
// or refractions that are off are written as depth 0 instead of being left out.
uint32_t WriteRendererItem(LxoWriter& out, const LxoRenderRecord& r, const LxoLink& locator, bool shortForm) {
    const uint32_t id = out.BeginItem("polyRender", "");
    out.Add({{"shadeLoc", locator}, {"resX", r.width}, {"resY", r.height}, {"polyRender001", LxoUnique{}},
             {"globEnable", r.globalIllumination}});
    // The text for aa, such as s8 for 8 samples, is a temporary that lasts until this Add call
    // returns. The entry only views it, so the table can't be kept for later.
    if (!shortForm)
        out.Add({
            {"ambColor", LxoColor{r.ambientColor}}, {"ambRad", r.ambientRadiance},
            {"fineRate", r.fineRate}, {"fineThresh", r.fineThreshold},
            {"bucketX", r.bucketSize, r.bucketSize != 0}, {"bucketY", r.bucketSize, r.bucketSize != 0},
            {"rayThresh", std::max(r.rayThreshold, 0.001f)}, {"rayShadow", r.rayShadows},
            {"reflDepth", r.reflections ? r.reflectionDepth : 0}, {"refrDepth", r.refractions ? r.refractionDepth : 0},
            {"globSuper", r.supersampling}, {"globRange", r.globalRange},
            {"globRays", r.globalRays}, {"globLimit", r.globalLimit},
            {"irrRays", r.irradianceRays}, {"irrVals", r.irradianceValues}, {"irrCache", r.irradianceCache},
            {"irrRate", r.irradianceRate}, {"irrRatio", r.irradianceRatio}, {"irrGrads", r.irradianceGradients},
            {"aaFilter", r.antialiasFilter}, {"globCaus", r.globalCaustics}, {"globSubs", r.globalSubsurface},
            {"aa", "s" + std::to_string(r.antialiasSamples)},
            {"dispEnable", r.displacement}, {"dispRate", r.displacementRate}, {"dispRatio", r.displacementRatio},
            {"edgeMin", r.edgeMinimum}, {"dispSmooth", r.smoothDisplacement},
            {"causEnable", 1, r.caustics}, {"causTotal", r.causticsTotal, r.caustics},
            {"causLocal", r.causticsLocal, r.caustics},
        });
    out.End();
    return id;
}

void WriteOutputItem(LxoWriter& out, const LxoRenderRecord& r, const LxoLink& parent, std::string_view name,
                     std::string_view effect) {
    // Occlusion and depth channels belong to their own kind of output, and bloom to the final
    // color even if the record asks for it elsewhere. The white level and the tone amount exclude
    // each other, so exactly one of them is written.
    const bool isOcclusion = r.outputKind == LxoRenderRecord::AMBIENT_OCCLUSION;
    const bool blooms = r.outputKind == LxoRenderRecord::FINAL_COLOR && r.bloom;
    out.WriteItem("renderOutput", name, {
        {"parent", parent}, {"enable", 1}, {"gamma", r.gamma}, {"clamp", 0}, {"effect", LxoText{effect}},
        {"occlRays", r.occlusionRays, isOcclusion}, {"occlRange", r.occlusionRange, isOcclusion},
        {"depthMax", r.depthMaximum, r.outputKind == LxoRenderRecord::DEPTH},
        {"white", kLxoRadiancePerLumen, r.whiteLevel}, {"toneAmt", 1.f, !r.whiteLevel},
        {"bloom", 1, blooms}, {"bloomThr", r.bloomThreshold, blooms}, {"bloomRad", r.bloomRadius, blooms},
    });
}

void WriteSceneItem(LxoWriter& out) {
    // The type of each literal matters, since an entry holds either an int or a float: timeSys is
    // an int, the times and fps are floats.
    out.WriteItem("scene", "", {
        {"time", 0.f}, {"sceneS", 0.f}, {"sceneE", 5.f}, {"currentS", 0.f}, {"currentE", 0.f},
        {"timeSys", 0}, {"fps", 24.f}, {"drawSize", 1.f},
    });
}

void WriteShaderItem(LxoWriter& out, std::string_view name, const LxoLink& parent, const LxoShaderRecord* s) {
    out.BeginItem("defaultShader", name);
    // The parent stands outside the condition, so a shader without a record is still linked to it.
    out.Add({{"parent", parent}});
    if (s)
        out.Add({
            {"enable", 1}, {"opacity", 1.f}, {"blend", "normal"}, {"invert", 0}, {"effect", LxoText{"fullShade"}},
            {"shadeRate", s->shadingRate}, {"dirMult", s->directMultiplier}, {"indMult", s->indirectMultiplier},
            {"indSat", s->indirectSaturation}, {"indType", s->indirectType},
            {"shadCast", s->castsShadows}, {"shadRecv", s->receivesShadows},
            {"visInd", s->visibleToIndirect}, {"visCam", s->visibleToCamera},
            {"visRefl", s->visibleToReflection}, {"visRefr", s->visibleToRefraction},
        });
    out.End();
}

uint32_t WriteEnvironmentItem(LxoWriter& out, const LxoEnvironmentRecord& e) {
    // A radiance of 0 or less is left out, while the visibility flags are written whether set or
    // not.
    return out.WriteItem("environment", "", {
        {"radiance", e.radiance, e.radiance > 0}, {"visCam", e.visibleToCamera}, {"visInd", e.visibleToIndirect},
        {"visRefl", e.visibleToReflection}, {"visRefr", e.visibleToRefraction},
    });
}

// The sun's id is linked as shadeLoc, so that light comes first. One flag picks the name, the type
// and whether the two fixed colors are there, which keeps the three consistent.
void WriteSkyItem(LxoWriter& out, const LxoLink& parent, uint32_t sun, float disc, bool overcast, float opacity) {
    out.WriteItem("envMaterial", overcast ? "Overcast Environment" : "Clear Sky Environment", {
        {"parent", parent}, {"effect", LxoText{"envColor"}}, {"shadeLoc", LxoLink{sun}},
        {"opacity", opacity}, {"normalize", 0}, {"disc", disc},
        {"zenColor", LxoColor{{0.9096104f, 0.8997682f, 1}}, overcast},
        {"nadColor", LxoColor{{0.30320346f, 0.29992273f, 0.33333334f}}, overcast},
        {"type", overcast ? "overcast" : "physical"},
    });
}

void WriteGradientItem(LxoWriter& out, const LxoLink& parent, const LxoEnvironmentRecord& e) {
    // Both kinds have zenith and nadir colors. Only four colors add sky and ground, each with its
    // exponent.
    const bool hasFour = e.kind == LxoEnvironmentRecord::FOUR_COLORS;
    out.WriteItem("envMaterial", "Gradient", {
        {"parent", parent}, {"effect", LxoText{"envColor"}},
        {"zenColor", LxoColor{e.zenithColor}}, {"nadColor", LxoColor{e.nadirColor}},
        {"type", hasFour ? "grad4" : "grad2"},
        {"skyColor", LxoColor{e.skyColor}, hasFour}, {"skyExp", e.skyExponent, hasFour},
        {"gndColor", LxoColor{e.groundColor}, hasFour}, {"gndExp", e.groundExponent, hasFour},
    });
}

uint32_t WriteMaskItem(LxoWriter& out, const LxoLink& parent, std::string_view tag, std::string_view tagType) {
    // The tag serves twice, as the item's name and as the ptag that the mask selects by.
    return out.WriteItem("mask", tag, {
        {"parent", parent}, {"ptag", LxoText{tag}}, {"ptyp", LxoText{tagType}}, {"effect", LxoText{}},
    });
}

void WriteMaterialItem(LxoWriter& out, const LxoLink& parent, const LXtMaterial& m) {
    // physical, reflBlur and sameSurf are written only when they are set. The other channels are
    // there even at 0. Luminosity is scaled by the same constant as a light's intensity, so both
    // end up in one unit.
    out.WriteItem("advancedMaterial", m.name, {
        {"parent", parent}, {"dblSided", m.doubleSided}, {"physical", 1, m.physical},
        {"diffAmt", m.diffuseAmount}, {"diffCol", LxoColor{m.diffuseColor}}, {"bump", m.bump},
        {"specAmt", m.specularAmount}, {"specFres", m.specularFresnel}, {"rough", m.roughness},
        {"specCol", LxoColor{m.specularColor}},
        {"reflAmt", m.reflectionAmount}, {"reflFres", m.reflectionFresnel}, {"reflRays", m.reflectionRays},
        {"coatAmt", m.coatAmount}, {"reflType", m.reflectionType}, {"reflCol", LxoColor{m.reflectionColor}},
        {"aniso", m.anisotropy}, {"reflBlur", 1, m.blursReflections},
        {"tranAmt", m.transparencyAmount}, {"refIndex", m.refractionIndex}, {"tranCol", LxoColor{m.transparencyColor}},
        {"tranRays", m.transparencyRays}, {"tranRough", m.transparencyRoughness}, {"tranDist", m.transparencyDistance},
        {"subsAmt", m.subsurfaceAmount}, {"subsDist", m.subsurfaceDistance}, {"disperse", m.dispersion},
        {"subsCol", LxoColor{m.subsurfaceColor}}, {"subsSmps", m.subsurfaceSamples}, {"subsPhase", m.subsurfacePhase},
        {"sameSurf", 1, m.sameSurface},
        {"radiance", m.luminosity * kLxoRadiancePerLumen}, {"lumiCol", LxoColor{m.luminousColor}},
        {"exitCol", LxoColor{m.exitColor}}, {"dissolve", m.dissolve}, {"displace", m.displacement},
        {"smAngle", m.smoothAngle},
    });
}

void WriteFurItem(LxoWriter& out, const LxoLink& parent, const LxoFurRecord& f, const std::string& material) {
    // A material named Hide gives an item named Hide_Fur.
    out.WriteItem("furMaterial", material + "_Fur", {
        {"parent", parent}, {"dist", f.distance}, {"length", f.length}, {"width", f.width}, {"flex", f.flex},
        {"growthJitter", f.growthJitter}, {"posJitter", f.positionJitter}, {"sclJitter", f.scaleJitter},
        {"nrmJitter", f.normalJitter}, {"maxSegment", f.maxSegments}, {"bumpAmp", f.bumpAmplitude},
        {"density", f.density}, {"display", f.display}, {"curls", f.curls}, {"clumps", f.clumps},
        {"clumpSize", f.clumpSize}, {"taper", f.taper}, {"type", f.furType}, {"adaptive", f.adaptive},
        {"furOnly", f.furOnly}, {"guides", f.guides}, {"tanShade", f.tangentShading},
        {"guideRange", f.guideRange}, {"guideLength", f.guideLength}, {"rootBend", f.rootBend},
        {"stripRot", f.stripRotation}, {"yOffset", f.yOffset}, {"rate", f.rate}, {"angle", f.angle},
        {"guideBlend", f.guideBlend}, {"seed", f.seed}, {"autoFade", f.autoFade},
    });
}

void WriteConstantItem(LxoWriter& out, const LxoLink& parent, const IffVector& color, std::string_view effect) {
    out.WriteItem("constant", "", {
        {"parent", parent}, {"color", LxoColor{color}}, {"effect", LxoText{effect}}, {"blend", "normal"},
        {"opacity", 1.f},
    });
}

uint32_t WriteLocatorItem(LxoWriter& out, const LxoTextureLayerRecord& t, std::string_view uvMap, bool shortForm) {
    return out.WriteItem("txtrLocator", "", {
        {"projType", t.projection}, {"tileU", t.tileU}, {"tileV", t.tileV},
        {"projAxis", t.projectionAxis, !shortForm}, {"wrapU", t.wrapU, !shortForm}, {"wrapV", t.wrapV, !shortForm},
        {"uvMap", LxoText{uvMap}, !uvMap.empty()},
    });
}

void WriteImageMapItem(LxoWriter& out, const LxoTextureLayerRecord& t, const LxoLink& parent, uint32_t locator,
                       uint32_t videoStill) {
    // The channel shadeLoc occurs twice on purpose, first for the locator and then for the
    // picture, so neither may be merged away. One flag inverts red, green and blue together.
    out.WriteItem("imageMap", "", {
        {"parent", parent}, {"shadeLoc", LxoLink{locator}}, {"shadeLoc", LxoLink{videoStill}},
        {"effect", LxoText{t.effect}}, {"opacity", t.opacity}, {"invert", t.invert}, {"blend", t.blend},
        {"min", t.minimum}, {"max", t.maximum}, {"alpha", t.alpha},
        {"redInv", 1, t.invertRgb}, {"greenInv", 1, t.invertRgb}, {"blueInv", 1, t.invertRgb},
    });
}

// clang-format on

uint32_t WriteVideoStillItem(LxoWriter& out, std::string_view path) {
    constexpr size_t kLongestFormat = 9;
    const size_t dot = path.rfind('.');
    // Without a dot, npos + 1 wraps to 0 and this takes the start of the path, which does no harm
    // since the entry is then left out. Otherwise wood.png gives png, and longer endings are cut
    // to nine characters.
    std::string format(path.substr(dot + 1, kLongestFormat));
    // Only a to z change, whatever the locale, so png becomes PNG and other bytes stay.
    for (char& letter : format)
        if (letter >= 'a' && letter <= 'z') letter -= 'a' - 'A';
    return out.WriteItem("videoStill", "",
                         {{"filename", LxoText{path}}, {"format", LxoText{format}, dot != path.npos}});
}
