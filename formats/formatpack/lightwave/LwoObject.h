#pragma once

#include "formats/formatpack/iff/IffLayer.h"

#include <deque>
#include <optional>
#include <set>

// An object file as it is, as far as scenes have a place for it.

enum LwoProjection : uint16_t { LWO_PLANAR, LWO_CYLINDRICAL, LWO_SPHERICAL, LWO_CUBIC, LWO_FRONT, LWO_UV };

struct LwoTexture {
    std::string ordinal;
    bool isImageMap = false;
    bool hidesColor = false; ///< of the surface, rather than being mixed with it
    uint32_t clip = kIffNone;
    uint16_t projection = LWO_PLANAR;
    uint16_t axis = 0;
    std::string uvMap;
    float widthRepeats = 1, heightRepeats = 1;
    IffVector centre{}, size{1, 1, 1};
    IffVector rotation{}; ///< heading, pitch, bank
};

struct LwoSurface {
    std::string name, source;
    IffVector color{0.78431f, 0.78431f, 0.78431f};
    float luminosity = 0, diffuse = 1, specularity = 0, glossiness = 0.4f, transparency = 0;
    float smoothingAngle = 0;
    std::vector<LwoTexture> colorTextures, diffuseTextures; ///< in the order of their ordinals
    int textureCount = 0;                                   ///< of all kinds and channels
    bool hasOpacityTexture = false;
    std::string colorMap;
    float colorMapIntensity = 0;
    std::string others; ///< the chunks of further attributes, as far as they say nothing of the rest of the file
};

/// The tags of its polygons are indices of the object's surfaces.
struct LwoLayer : IffLayer {
    std::string name;
    uint16_t number = 0;
    IffVector pivot{};
    uint32_t parent = kIffNone; ///< a layer's number
    bool isHidden = false;
    size_t missingCorners = 0;             ///< dropped, as their points don't exist
    CLargeArray<uint32_t> smoothingGroups; ///< of the first polygons; the others have 0
};

struct LwoObject {
    std::deque<LwoLayer> layers;
    std::vector<LwoSurface> surfaces;            ///< those of the file, then plain ones for tags without one
    std::map<uint32_t, std::string> stillImages; ///< by the number of their clip
    std::optional<size_t> damagedAt;             ///< where a list ended within an entry, if one did
    std::set<uint32_t> skipped;                  ///< the ids of chunks that say what is kept nowhere
};

/// The form that the bytes claim to have; nothing when they are no chunks at all.
std::optional<uint32_t> GetLwoForm(std::string_view file);

/// Nothing for another form than LWO2 and LWOB, for a damaged file, and when the thread is asked to stop.
std::optional<LwoObject> LoadLwoObject(std::string_view file);

/// A normal for each of the layer's corners, smoothed as surfaces and smoothing groups say. Scenes compute their own,
/// so loading leaves this out.
std::vector<IffVector> ComputeLwoNormals(const LwoObject& object, const LwoLayer& layer);
