#pragma once

#include "3dzor/scene/materials/MaterialMap.h"
#include "formats/formatpack/iff/Placement.h"
#include "formats/formatpack/modo/chunks/LxoReader.h"
#include "formats/formatpack/modo/chunks/LxoRecords.h"

#include <optional>

/// What files call the projections, in the order of MapProjection.
inline constexpr std::string_view kLxoProjections[] = {"none",      "uv",    "planar", "cylindrical",
                                                       "spherical", "cubic", "front"};

struct LXtTransform {
    IffVector pivot{}, position{}, rotation{}, scale{1, 1, 1};
    IffAxisOrder rotationOrder = {0, 1, 2};
    bool isIncomplete = false; ///< the file has more than one of a kind
};

/// An item that becomes a node.
struct LXtObjectData {
    enum Visibility { AS_PARENT, ON, OFF, ALL_OFF };

    std::string name;
    uint32_t geometryId = kIffNone; ///< a mesh's own id, or that of the mesh which an instance shows
    uint32_t parentId = kIffNone;
    uint32_t sourceId = kIffNone;
    bool isInstance = false;
    Visibility visible = AS_PARENT; ///< in the program's views
    bool isRendered = false;        ///< even if the views don't show it
    LXtTransform transform;
};

struct LXtTextureLocator {
    MapProjection projectionType = PROJECTION_NONE;
    int projectionAxis = 0;
    float wrapU = 1, wrapV = 1;
    std::string uvMapName;
    LXtTransform transform;
};

/// A mask and what hangs below it.
struct LXtMaterialData {
    std::string tagName;
    IffVector lumiColor{0.2f, 0.2f, 0.2f}, diffColor{0.8f, 0.8f, 0.8f}, specColor{};
    float transparencyAmount = 0, diffuseAmount = 1, specularAmount = 0, radiance = 0, bump = 1;
    float maxSmoothAngle = kLxoSmoothAngle, smoothness = 1;
    std::string imageFile;
    LXtTextureLocator locator;
    int textureCount = 0;                           ///< its image maps, whatever their effect
    bool hasOpacityMap = false, hidesColor = false; ///< the latter by its image

    float GetSmoothAngle() const { return smoothness > 0 ? maxSmoothAngle : 0; }
};

/// What a modo file holds of a polygon scene. Tags, those of polygons too, are indices of `tags`.
struct LxoContents {
    std::map<uint32_t, LXtGeomData> geometry;      ///< by id
    std::map<uint32_t, LXtObjectData> objects;     ///< by id
    std::map<uint32_t, LXtMaterialData> materials; ///< by tag
    std::vector<std::string> tags;
    float smoothAngle = -1;                 ///< of what has no material of its own, if the file says it
    std::set<std::string> skippedItemTypes; ///< of those with geometry
    bool isCut = false;                     ///< ends early, but not within something that is read
};

/// Collects the contents. Items may name others that come later in the file.
class LxoLoader : public LxoReader {
public:
    using LxoReader::LxoReader;

    /// Once; the contents don't depend on the file's bytes.
    LxoResult Load(LxoContents& contents);

private:
    enum ItemKind {
        OTHER,
        MASK,
        MATERIAL,
        CONSTANT,
        IMAGE_MAP,
        LOCATOR,
        VIDEO_STILL,
        OBJECT,
        TRANSLATION,
        ROTATION,
        SCALE
    };

    /// A layer of one colour, over that of the mask's material.
    struct Constant {
        uint32_t mask = kIffNone;
        IffVector color{};
        bool isEnabled = true, givesColor = false;
        float opacity = 1;
    };
    struct ImageMap {
        uint32_t mask = kIffNone;
        std::vector<uint32_t> links;
        bool givesColor = false, givesOpacity = false;
        float opacity = 1;
    };
    /// What it doesn't say, it takes from its source.
    struct TransformItem {
        ItemKind kind;
        uint32_t id;
        uint32_t owner = kIffNone, source = kIffNone;
        std::optional<std::string_view> role{};
        std::optional<IffVector> value{};
        std::optional<IffAxisOrder> order{};
    };

    LxoResult OnChunk(IffChunk& chunk) override;
    void OnItemBegin(std::string_view type, std::string_view name, uint32_t id) override;
    LxoResult OnItemSubChunk(IffChunk& chunk) override;

    void ReadGeometry(uint32_t id, CByteReader& in, LXtGeomData& layer);
    void ReadPolygonTags(CByteReader in, LXtGeomData& layer);
    uint32_t RegisterTag(std::string_view name);

    void OnLink(std::string_view name, uint32_t target);
    void OnChannel(std::string_view name, const LxoValue& value);
    void OnText(std::string_view name, std::string_view text);
    LxoResult ReadVectorChannel(CByteReader& in);

    void ApplyTransforms();
    void ApplyConstants();
    void BindImages();
    void CompleteObjects();

    LxoContents m_contents;
    std::map<std::string, uint32_t, std::less<>> m_tagOfName;
    std::vector<uint32_t> m_tagOfIndex; // of the file's list, for those that were used
    LXtGeomData* m_layer = nullptr;
    uint32_t m_firstPolygon = 0; // of the latest chunk of them

    std::map<uint32_t, LXtMaterialData> m_masks;
    std::map<uint32_t, uint32_t> m_maskOfTag;
    std::map<uint32_t, LXtTextureLocator> m_locators;
    std::map<uint32_t, std::string_view> m_videoStills;
    std::map<uint32_t, uint32_t> m_meshOfInstance;
    std::vector<Constant> m_constants;
    std::vector<ImageMap> m_imageMaps;
    std::vector<TransformItem> m_transforms;

    uint32_t m_renderer = kIffNone; // the material right below it is that of all
    ItemKind m_kind = OTHER;        // of the item being read
    uint32_t m_id = kIffNone;
    LXtMaterialData* m_material = nullptr;
};
