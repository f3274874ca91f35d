#pragma once

#include "formats/formatpack/iff/IffLayer.h"
#include "platform/core/Numbers.h"

#include <optional>

// What `LxoWriter` is given; each record starts with the values that a new file has. Fields are named after their
// channels where nothing else is said.

/// Files hold radiance, records lumens.
constexpr float kLxoRadiancePerLumen = 0.005586592f;
/// Up to which angle, 40 degrees, surfaces are smooth where a file doesn't say.
constexpr float kLxoSmoothAngle = 0.6981317f;

/// One layer.
struct LXtGeomData : IffLayer {
    uint32_t id = kIffNone; ///< of the item that shows it
    IffVector pivot{};
    uint32_t materialIndex = kIffNone; ///< tag of the polygons that the file gives none
    size_t missingCorners = 0;         ///< dropped when reading, as their points don't exist

    static bool AreFaces(uint32_t type) { return type == "FACE"_4cc || type == "SUBD"_4cc || type == "PSUB"_4cc; }
    static bool AreCurves(uint32_t type) {
        return type == "CURV"_4cc || type == "BEZR"_4cc || type == "HCRV"_4cc || type == "BCRV"_4cc ||
               type == "LINE"_4cc;
    }
};

/// Where an item stands within its parent; it is turned about z, then x, then y.
struct LxoPlace {
    IffVector position{}, rotation{}, scale{1, 1, 1};
    uint32_t parentId = kIffNone;
    bool isHidden = false;   ///< itself, not its children
    bool isRendered = false; ///< in spite of that
};

struct LxoShaderRecord {
    float shadingRate = 1, directMultiplier = 1, indirectMultiplier = 1, indirectSaturation = 1;
    std::string_view indirectType = "ic"; ///< or "none", "mc"
    bool castsShadows = true, receivesShadows = true;
    bool visibleToCamera = true, visibleToIndirect = true, visibleToReflection = true, visibleToRefraction = true;
};

/// An image, or without a file a plain colour.
struct LxoTextureLayerRecord {
    std::string_view effect = "diffColor";
    std::string fileName{};
    IffVector color{};
    std::string_view blend = "normal";
    std::string_view alpha = "ignore"; ///< or "use", "only"
    std::string_view projection =
        "none"; ///< or "uv", "planar", "spherical", "cylindrical", "cubic", "front", "lightprobe"
    std::string_view tileU = "repeat", tileV = "repeat"; ///< or "reset", "mirror", "edge"
    std::string uvMap{};                                 ///< empty for the material's first UV set
    int projectionAxis = 2;
    float wrapU = 1, wrapV = 1;
    IffVector translation{}, rotation{}, scale{1, 1, 1}; ///< turned about y, then z, then x
    bool invert = false, invertRgb = false;
    float opacity = 1, minimum = 0, maximum = 1;
};

struct LxoFurRecord {
    bool enabled = false;
    float distance = 0.005f, length = 0.05f, width = 0.5f, flex = 0.5f, density = 1, display = 0.1f;
    float bumpAmplitude = 0.5f, curls = 0, clumps = 0, clumpSize = 0.05f, taper = 0.9f, yOffset = 0;
    float stripRotation = 0, rootBend = 0, rate = 4, angle = 0.7853982f;
    float positionJitter = 0.5f, scaleJitter = 0.5f, normalJitter = 0.25f, growthJitter = 0.25f;
    int maxSegments = 8, seed = 1234;
    std::string_view furType = "cylinders"; ///< or "strips"
    bool furOnly = false, adaptive = false, autoFade = false, tangentShading = false;
    std::string_view guides = "none"; ///< or "dirlen", "shape", "range", "normal", "clump"
    float guideBlend = 0, guideRange = 0.1f, guideLength = 1;
};

struct LXtMaterial {
    std::string name;
    IffVector diffuseColor{};
    std::string presetPath{}; ///< a file whose shader tree is copied in place of all that follows
    int uvSetCount = 0;       ///< of more than one, each gets a mask of its own for the images that use it

    IffVector specularColor{1, 1, 1}, reflectionColor{1, 1, 1}, transparencyColor{1, 1, 1};
    IffVector subsurfaceColor{0.8f, 0.8f, 0.8f}, luminousColor{1, 1, 1}, exitColor{};
    float diffuseAmount = 0.8f, specularAmount = 0.2f, reflectionAmount = 0, transparencyAmount = 0;
    float subsurfaceAmount = 0, luminosity = 0, coatAmount = 0, dissolve = 0, bump = 1, roughness = 0.4f;
    float anisotropy = 0, specularFresnel = 0, reflectionFresnel = 0, refractionIndex = 1, dispersion = 0;
    float transparencyRoughness = 0, transparencyDistance = 0, subsurfaceDistance = 0.005f, subsurfacePhase = 0.5f;
    float displacement = 0, smoothAngle = kLxoSmoothAngle;
    int reflectionType = 0, reflectionRays = 64, transparencyRays = 64, subsurfaceSamples = 64;
    bool doubleSided = true, physical = false, blursReflections = false, sameSurface = false;
    LxoShaderRecord shader{};
    LxoFurRecord fur{};
    std::vector<LxoTextureLayerRecord> textureLayers{};
};

struct LxoEnvironmentRecord {
    /// A sky needs a sun among the lights, and is black without.
    enum Kind { SKY, IMAGE, COLOR, TWO_COLORS, FOUR_COLORS };

    Kind kind = SKY;
    bool visibleToCamera = true, visibleToIndirect = true, visibleToReflection = true, visibleToRefraction = true;
    float radiance = 0;
    IffVector color{}, zenithColor{}, nadirColor{}, skyColor{}, groundColor{};
    float skyExponent = 0, groundExponent = 0;
    LxoTextureLayerRecord image{"envColor"};
};

struct LxoRenderRecord {
    enum Output { FINAL_COLOR, AMBIENT_OCCLUSION, DEPTH, SHADOW };

    LxoShaderRecord shader;
    LxoEnvironmentRecord environment;
    IffVector ambientColor{1, 1, 1};
    float ambientRadiance = 8.95f;
    int width = 400, height = 400, bucketSize = 40;
    Output outputKind = FINAL_COLOR;
    bool whiteLevel = false; ///< in place of tone mapping
    bool caustics = false, rayShadows = true, globalIllumination = true, irradianceCache = true;
    bool supersampling = true, displacement = true, smoothDisplacement = true, bloom = false;
    bool reflections = true, refractions = true;
    int reflectionDepth = 8, refractionDepth = 8;
    int globalRays = 64, globalLimit = 1, irradianceRays = 256, irradianceValues = 1;
    std::string_view irradianceGradients = "both";  ///< or "none", "rotation", "translation"
    std::string_view antialiasFilter = "gaussian";  ///< or "box", "triangle"
    std::string_view globalCaustics = "refraction"; ///< or "none", "reflection", "both"
    std::string_view globalSubsurface = "none";     ///< or "giaffectsss", "sssaffectgi", "both"
    int antialiasSamples = 8, causticsTotal = 100000, causticsLocal = 32, occlusionRays = 64;
    float gamma = 1.6f, rayThreshold = 0.1f, fineRate = 0.25f, fineThreshold = 0.1f;
    float displacementRate = 1, displacementRatio = 4, edgeMinimum = 0.0001f, globalRange = 0;
    float irradianceRate = 2.5f, irradianceRatio = 6, bloomThreshold = 1, bloomRadius = 0.02f;
    float depthMaximum = 10, occlusionRange = 0;
};

struct LxoCameraRecord {
    std::string_view projection = "persp"; ///< or "ortho", "spherical"
    IffVector position{}, rotation{};
    float focusDistance = 0, focalLength = 0, apertureX = 0, apertureY = 0, offsetX = 0, offsetY = 0;
    float fStop = 0, distortion = 0;
};

struct LxoLightRecord {
    /// The second and third sun light the sky; the third takes its direction from place and time.
    enum Type { SPOT = 1, POINT, AREA, SUN, SKY_SUN, PLACED_SUN, DOME, CYLINDER };

    Type type = POINT;
    std::string name;
    bool visible = false, withoutShadowSettings = false, volumetric = false;
    std::optional<IffVector> translation, rotation;
    IffVector color{}, scatteringColor{};
    float intensity = 0, scatteringDensity = 0, scattering = 0, attenuation = 0, shift = 0;
    int volumeSamples = 0;
    float volumeRadius = 0, volumeBase = 0, volumeHeight = 0;
    float coneAngle = 0, edgeAngle = 0, areaWidth = 0, areaHeight = 0, length = 0;
    float longitude = 0, latitude = 0, time = 0, timeZone = 0, north = 0, haze = 0;
    uint16_t dayLow = 0, dayHigh = 0;      ///< the day of the year, and the year
    float overcastAmount = 0, sunDisc = 0; ///< for the sky
    int samples = 1;                       ///< one gives hard shadows
    float radius = 0;
    std::string mapFile;
};

/// Triangles that can't be edited. Texture coordinates count only with a material.
struct LxoSurfaceRecord {
    std::span<const IffVector> points, normals;
    std::span<const std::array<uint32_t, 3>> triangles;
    std::span<const std::array<float, 2>> uvs{};
    const LXtMaterial* material = nullptr;
};
