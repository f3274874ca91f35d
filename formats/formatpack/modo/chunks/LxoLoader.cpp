/*
 * Turns the chunks and items of a modo file into an LxoContents. Load runs the base class's Parse,
 * which calls back OnChunk for layers and geometry, and OnItemBegin and OnItemSubChunk for items;
 * these store what they read under its id. References between items are resolved after the whole
 * file is read, as an item may name one that comes later. m_kind, m_id and m_material carry the
 * current item from one callback to the next, as m_layer and m_firstPolygon do for geometry.
 * Load's later steps depend on their order, since some copy what others fill in.
 */
#include "formats/formatpack/modo/chunks/LxoLoader.h"

#include "formats/formatpack/iff/SceneTools.h"
#include "platform/core/Numbers.h"
#include "platform/core/Words.h"

namespace {

/// Texts are copied to all items that name theirs.
std::string_view Cut(std::string_view text) {
    // Counted in bytes. RegisterTag cuts a name before it looks it up, so two names that differ
    // only behind this length share one tag.
    constexpr size_t kLongestText = 1023;
    return text.substr(0, kLongestText);
}

/// Files name the axes in the order in which they act.
std::optional<IffAxisOrder> ParseOrder(std::string_view text) {
    // The result is filled from its end: "zxy" becomes {1, 0, 2}. The permutation test turns away
    // letters other than x, y and z as well as repeated ones, so "xxz" gives no order at all and
    // the transform keeps its default.
    if (text.size() != 3) return {};
    IffAxisOrder order;
    for (int i = 0; i < 3; i++) order[2 - i] = ToAsciiLower(text[i]) - 'x';
    return std::ranges::is_permutation(order, IffAxisOrder{0, 1, 2}) ? std::optional(order) : std::nullopt;
}

// The position in kLxoProjections is the enum's value, so "planar", at index 2, becomes
// MapProjection(2). The table and the enum must change together; an unknown text counts as no
// projection.
MapProjection ParseProjection(std::string_view text) {
    const auto found = std::ranges::find(kLxoProjections, text);
    return found == std::end(kLxoProjections) ? PROJECTION_NONE : MapProjection(found - kLxoProjections);
}

}

// Fills the caller's contents only on success; after an error they are as they were.
LxoResult LxoLoader::Load(LxoContents& contents) {
    if (const LxoResult result = Parse(); result != LXO_OK) return result;
    for (auto& [id, layer] : m_contents.geometry) {
        layer.missingCorners = layer.Complete();
        // Polygons that got no tag of their own take the layer's. That index is final only now,
        // because a chunk behind the polygons can still set it.
        std::ranges::replace(layer.tags, kIffNone, layer.materialIndex);
    }
    CompleteObjects();
    // Must run before BindImages, which copies locators together with their transforms into the
    // materials.
    ApplyTransforms();
    ApplyConstants();
    BindImages();
    // Copies the masks, so constants and images have to be in them by now. Only masks that had a
    // "ptag" text are in m_maskOfTag; the others yield no material.
    for (const auto& [tag, mask] : m_maskOfTag) m_contents.materials[tag] = m_masks[mask];
    // A material whose parent is the renderer is stored in m_masks under the renderer's id, as if
    // that were a mask. Without one, smoothAngle stays -1.
    if (const LXtMaterialData* base = FindValue(m_masks, m_renderer)) m_contents.smoothAngle = base->GetSmoothAngle();
    contents = std::move(m_contents);
    return LXO_OK;
}

LxoResult LxoLoader::OnChunk(IffChunk& chunk) {
    m_contents.isCut |= chunk.isCut;
    if (chunk.id == "ITEM"_4cc) return LxoReader::OnChunk(chunk);
    if (chunk.id == "LAYR"_4cc) {
        const LxoLayerRecord record = ReadLayerRecord(chunk.body);
        // A second record with the same id continues the same layer. The pointer stays valid while
        // others are added, since a std::map doesn't move its elements.
        m_layer = &m_contents.geometry[record.referenceId];
        m_layer->id = record.referenceId;
        m_layer->pivot = record.pivot;
        m_firstPolygon = m_layer->GetPolygonCount();
    } else if (chunk.id == "3GRP"_4cc) {
        // Geometry chunks behind this one are passed over until the next LAYR, or they would end
        // up in the layer before it.
        m_layer = nullptr;
        m_contents.skippedItemTypes.insert("triSurf");
    } else if (m_layer) {
        ReadGeometry(chunk.id, chunk.body, *m_layer);
    }
    // A cut chunk is an error only if something was read from its body. One that nobody looked at
    // merely leaves isCut set, and the rest counts as usable.
    return chunk.isCut && chunk.body.Position() > 0 ? LXO_ERR_READ : LXO_OK;
}

void LxoLoader::ReadGeometry(uint32_t id, CByteReader& in, LXtGeomData& layer) {
    switch (id) {
    case "PNTS"_4cc:
    case "VRTS"_4cc:
        // Points replace earlier ones instead of adding to them, but an empty chunk leaves those
        // in place.
        if (in.BytesLeft()) layer.points.clear();
        return layer.ReadPoints(in);
    // Tags and per-polygon maps that follow count from the start of this chunk. If the layer
    // already has 10 polygons, their polygon 3 is number 13 of the layer.
    case "POLS"_4cc: m_firstPolygon = layer.GetPolygonCount(); return layer.ReadPolygons(in, IFF_MODO, 0);
    case "TRIS"_4cc:
        // Triangles replace all polygons so far. One entry of starts remains, to which EndPolygon
        // adds, and numbering begins at 0 again.
        layer.corners.clear(), layer.starts.resize(1), layer.tags.clear(), layer.runs.clear();
        m_firstPolygon = 0;
        while (in.BytesLeft() >= 3 * sizeof(uint32_t)) {
            // The braces guarantee that the three reads happen from left to right; as arguments of
            // a plain call their order would be open.
            layer.corners.insert(layer.corners.end(), {in.U32(), in.U32(), in.U32()});
            layer.EndPolygon("FACE"_4cc, kIffNone);
        }
        return;
    case "PTAG"_4cc:
        if (in.U32() == "MATR"_4cc) ReadPolygonTags(in, layer);
        return;
    case "TTGS"_4cc:
        while (in.BytesLeft()) {
            const uint32_t type = in.U32();
            // The name is read whatever the type, as the next entry begins behind it. If several
            // are of type MATR, the last one counts.
            if (const std::string_view name = ReadIffString(in); type == "MATR"_4cc)
                layer.materialIndex = RegisterTag(name);
        }
        return;
    case "VMAP"_4cc: return layer.ReadVertexMap(in, kIffNone);
    case "VMAD"_4cc: return layer.ReadVertexMap(in, m_firstPolygon);
    case "VVEC"_4cc: return layer.ReadVectors(in);
    }
}

/// On a reader of its own, as a last entry that isn't whole is no damage.
void LxoLoader::ReadPolygonTags(CByteReader in, LXtGeomData& layer) {
    const std::vector<std::string_view>& names = GetTagNames();
    // The file's list may have grown since the last call; entries already resolved keep their tag.
    m_tagOfIndex.resize(names.size(), kIffNone);
    while (in.BytesLeft()) {
        const uint32_t polygon = m_firstPolygon + ReadIffIndex(in), index = in.U16();
        if (in.Failed()) return;
        // Names are registered on first use, so those in the file's list that no polygon uses stay
        // out of the contents.
        if (index < names.size() && m_tagOfIndex[index] == kIffNone) m_tagOfIndex[index] = RegisterTag(names[index]);
        const uint32_t tag = index < names.size() ? m_tagOfIndex[index] : RegisterTag("***Undefined***");
        // The first tag met becomes the layer's default, unless a chunk has set one before. Load
        // gives it to the untagged polygons.
        if (layer.materialIndex == kIffNone) layer.materialIndex = tag;
        // The first tag of a polygon wins, and polygon numbers beyond the layer's are ignored.
        if (polygon < layer.GetPolygonCount() && layer.tags[polygon] == kIffNone) layer.tags[polygon] = tag;
    }
}

uint32_t LxoLoader::RegisterTag(std::string_view name) {
    name = Cut(name);
    // A tag's index is its place in m_contents.tags and never changes, so polygons and masks may
    // register the same name in either order and still meet.
    if (const uint32_t* known = FindValue(m_tagOfName, name)) return *known;
    m_contents.tags.emplace_back(name);
    return m_tagOfName[std::string(name)] = uint32_t(m_contents.tags.size() - 1);
}

void LxoLoader::OnItemBegin(std::string_view type, std::string_view name, uint32_t id) {
    static const std::map<std::string_view, ItemKind> kKinds = {
        {"mask", MASK},
        {"advancedMaterial", MATERIAL},
        {"constant", CONSTANT},
        {"imageMap", IMAGE_MAP},
        {"txtrLocator", LOCATOR},
        {"videoStill", VIDEO_STILL},
        {"mesh", OBJECT},
        {"triSurf", OBJECT},
        {"meshInst", OBJECT},
        {"group", OBJECT},
        {"groupLocator", OBJECT},
        {"locator", OBJECT},
        {"translation", TRANSLATION},
        {"rotation", ROTATION},
        {"scale", SCALE},
    };
    m_kind = GetValueOr(kKinds, type, OTHER);
    m_id = id;
    // Cleared for each item, so that the channels of a material without a parent link aren't
    // written to the mask of an earlier item.
    m_material = nullptr;
    switch (m_kind) {
    case MASK: {
        // A mask behind its children is known by its tag alone.
        const auto [mask, isNew] = m_masks.try_emplace(id);
        // The item's name serves as the tag until OnText finds a "ptag" that isn't empty. The
        // entry may already exist because a child's link has created it.
        if (isNew) mask->second.tagName = Cut(name);
        m_material = &mask->second;
        break;
    }
    case CONSTANT: m_constants.emplace_back(); break;
    case IMAGE_MAP: m_imageMaps.emplace_back(); break;
    case LOCATOR: m_locators[id] = {}; break;
    case VIDEO_STILL: m_videoStills[id] = {}; break;
    case OBJECT: {
        LXtObjectData& object = m_contents.objects[id] = {};
        object.name = Cut(name);
        object.isInstance = type == "meshInst";
        if (type == "mesh" || type == "triSurf") object.geometryId = id;
        break;
    }
    case TRANSLATION:
    case ROTATION:
    case SCALE: m_transforms.push_back({m_kind, id}); break;
    case MATERIAL: break;
    case OTHER:
        if (type == "replicator") m_contents.skippedItemTypes.emplace(type);
        if (type == "polyRender") m_renderer = id;
    }
}

LxoResult LxoLoader::OnItemSubChunk(IffChunk& chunk) {
    // Kinds that aren't collected are left here, before a value type unknown to ReadValue could
    // make the load fail.
    if (m_kind == OTHER) return LXO_OK;
    CByteReader& in = chunk.body;
    std::string_view name;
    LxoValue value;
    switch (chunk.id) {
    case "LINK"_4cc:
        name = ReadIffString(in);
        OnLink(name, in.U32());
        return LXO_OK;
    case "CHAN"_4cc:
        if (const LxoResult result = ReadChannel(in, name, value); result != LXO_OK) return result;
        // Infinite and NaN values are dropped, which leaves the field's default in place.
        if (std::isfinite(value.real)) OnChannel(name, value);
        return LXO_OK;
    case "CHNS"_4cc:
        name = ReadIffString(in);
        OnText(name, Cut(ReadIffString(in)));
        return LXO_OK;
    case "CHNV"_4cc: return ReadVectorChannel(in);
    default: return LXO_OK;
    }
}

void LxoLoader::OnLink(std::string_view name, uint32_t target) {
    if (m_kind == OBJECT) {
        LXtObjectData& object = m_contents.objects[m_id];
        if (name == "parent") object.parentId = target;
        if (name == "source") object.sourceId = target;
        // Here a mesh names its instance, the reverse of "source". It is kept aside because the
        // instance may not have been read yet; CompleteObjects looks it up.
        if (name == "meshInst" && object.geometryId == m_id) m_meshOfInstance[target] = m_id;
    } else if (m_kind == MATERIAL && name == "parent") {
        // Channels that follow go straight to the parent mask. Those in front of this link have no
        // target and are lost.
        m_material = &m_masks[target];
    } else if (m_kind == CONSTANT) {
        if (name == "parent") m_constants.back().mask = target;
    } else if (m_kind == IMAGE_MAP) {
        // Creates the mask if it comes later in the file, so BindImages finds it by this id.
        if (name == "parent") m_masks.try_emplace(m_imageMaps.back().mask = target);
        // One map can have several such links, to its image and to its locator. BindImages tells
        // them apart by the table in which the id is found.
        if (name == "shadeLoc") m_imageMaps.back().links.push_back(target);
    } else if (m_kind >= TRANSLATION) {
        if (name == "source") m_transforms.back().source = target;
        // An empty link doesn't take away an owner found before.
        if (IsSameWord(name, "xfrmCore") && target != kIffNone) m_transforms.back().owner = target;
    }
}

void LxoLoader::OnChannel(std::string_view name, const LxoValue& value) {
    if (m_kind == MATERIAL && m_material) {
        if (name == "tranAmt") m_material->transparencyAmount = value.real;
        if (name == "diffAmt") m_material->diffuseAmount = value.real;
        if (name == "specAmt") m_material->specularAmount = value.real;
        if (name == "bump" && value.real >= 0) m_material->bump = value.real; // -666: out of use
        if (name == "radiance") m_material->radiance = value.real;
        if (name == "smAngle") m_material->maxSmoothAngle = value.real;
        if (name == "smooth") m_material->smoothness = value.real;
    } else if (m_kind == CONSTANT) {
        if (name == "enable") m_constants.back().isEnabled = value.integer != 0;
        if (name == "opacity") m_constants.back().opacity = std::clamp(value.real, 0.0f, 1.0f);
    } else if (m_kind == IMAGE_MAP) {
        if (name == "opacity") m_imageMaps.back().opacity = value.real;
    } else if (m_kind == LOCATOR) {
        LXtTextureLocator& locator = m_locators[m_id];
        if (name == "projType") locator.projectionType = ParseProjection(value.text);
        if (name == "projAxis") locator.projectionAxis = value.integer;
        if (name == "wrapU") locator.wrapU = value.real;
        if (name == "wrapV") locator.wrapV = value.real;
    } else if (m_kind == OBJECT && name == "visible") {
        m_contents.objects[m_id].visible = IsSameWord(value.text, "off")      ? LXtObjectData::OFF
                                           : IsSameWord(value.text, "allOff") ? LXtObjectData::ALL_OFF
                                           : IsSameWord(value.text, "on")     ? LXtObjectData::ON
                                                                              : LXtObjectData::AS_PARENT;
    } else if (m_kind == OBJECT && name == "render") {
        m_contents.objects[m_id].isRendered = IsSameWord(value.text, "on");
    } else if (m_kind == TRANSLATION && name == "type") {
        m_transforms.back().role = value.text;
    } else if (m_kind == ROTATION && name == "order") {
        m_transforms.back().order = ParseOrder(value.text);
    }
}

void LxoLoader::OnText(std::string_view name, std::string_view text) {
    if (m_kind == CONSTANT && name == "effect") {
        m_constants.back().givesColor = text == "diffColor";
    } else if (m_kind == IMAGE_MAP && name == "effect") {
        m_imageMaps.back().givesColor = text == "diffColor" || text == "lumiColor";
        m_imageMaps.back().givesOpacity =
            text == "tranAmount" || text == "tranColor" || text == "stencil" || text == "dissolve";
    } else if (m_kind == VIDEO_STILL && name == "filename") {
        m_videoStills[m_id] = text;
    } else if (m_kind == LOCATOR && name == "uvMap") {
        m_locators[m_id].uvMapName = text;
    } else if (m_kind == MASK && name == "ptag") {
        if (!text.empty()) m_material->tagName = text;
        // An empty "ptag" falls back on the item's name: a mask called "Steel" then applies to the
        // tag "Steel". If two masks share a tag, the later one takes it.
        if (!m_material->tagName.empty()) m_maskOfTag[RegisterTag(m_material->tagName)] = m_id;
    }
}

LxoResult LxoLoader::ReadVectorChannel(CByteReader& in) {
    const std::string_view name = ReadIffString(in);
    const unsigned type = in.U16(), count = in.U16();
    IffVector* vector = nullptr;
    if (m_kind >= TRANSLATION) {
        const float neutral = m_kind == SCALE ? 1 : 0;
        // Starts from the neutral value, so components that are absent or not finite change
        // nothing. The channel's name isn't looked at, as the item's kind says what the vector is.
        vector = &m_transforms.back().value.emplace(IffVector{neutral, neutral, neutral});
    } else if (m_kind == MATERIAL && m_material) {
        if (name == "lumiCol") vector = &m_material->lumiColor;
        if (name == "diffCol") vector = &m_material->diffColor;
        if (name == "specCol") vector = &m_material->specColor;
    } else if (m_kind == CONSTANT && name == "color") {
        vector = &m_constants.back().color;
    }
    // An unwanted vector stays null and its components unread, which doesn't matter because the
    // sub-chunk has a body of its own.
    for (size_t i = 0; vector && i < std::min<size_t>(count, vector->size()); i++) {
        ReadIffString(in); // the component's name
        LxoValue value;
        if (const LxoResult result = ReadValue(in, type, value); result != LXO_OK) return result;
        if (std::isfinite(value.real)) (*vector)[i] = value.real;
    }
    return LXO_OK;
}

void LxoLoader::CompleteObjects() {
    for (auto& [id, object] : m_contents.objects) {
        // What a mesh says of its instance goes before the instance's own "source". This must
        // precede the lookup below, which takes geometry and name from there.
        if (const uint32_t* mesh = FindValue(m_meshOfInstance, id); mesh && object.isInstance) object.sourceId = *mesh;
        const LXtObjectData* source = FindValue(m_contents.objects, object.sourceId);
        if (!source) continue;
        if (object.isInstance) object.geometryId = source->geometryId;
        if (object.name.empty()) object.name = source->name;
    }
}

void LxoLoader::ApplyTransforms() {
    std::map<uint32_t, uint32_t> indexOfId;
    for (uint32_t i = 0; i < m_transforms.size(); i++) indexOfId[m_transforms[i].id] = i;
    std::vector<uint32_t> sources;
    for (const TransformItem& item : m_transforms) {
        const uint32_t* source = FindValue(indexOfId, item.source);
        // A source of another kind is ignored, as a rotation's numbers would be meaningless for a
        // scale.
        sources.push_back(source && m_transforms[*source].kind == item.kind ? *source : kIffNone);
    }
    // With sources first, values pass down whole chains: if C takes from B and B from A, B has A's
    // value by the time C is filled.
    for (const uint32_t i : OrderParentsFirst(sources)) {
        if (sources[i] == kIffNone) continue;
        TransformItem &item = m_transforms[i], &source = m_transforms[sources[i]];
        if (!item.role) item.role = source.role;
        if (!item.value) item.value = source.value;
        if (!item.order) item.order = source.order;
    }

    for (const TransformItem& item : m_transforms) {
        LXtObjectData* object = FindValue(m_contents.objects, item.owner);
        LXtTextureLocator* locator = FindValue(m_locators, item.owner);
        const IffVector neutral = item.kind == SCALE ? IffVector{1, 1, 1} : IffVector{};
        // Neutral transforms are skipped, so they neither overwrite a real one nor make the result
        // incomplete.
        if ((!object && !locator) || item.value.value_or(neutral) == neutral) continue;
        LXtTransform& transform = object ? object->transform : locator->transform;
        const std::string_view role = item.role.value_or("core");
        if (role != "core" && role != "piv") {
            transform.isIncomplete |= !role.starts_with("piv"); // those only undo the pivot
            continue;
        }
        IffVector& value = item.kind == SCALE      ? transform.scale
                           : item.kind == ROTATION ? transform.rotation
                           : role == "piv"         ? transform.pivot
                                                   : transform.position;
        // There is room for one transform of each kind. Two translations {1, 0, 0} and {0, 2, 0}
        // leave the position {0, 2, 0} and mark it incomplete.
        transform.isIncomplete |= value != neutral;
        value = *item.value;
        if (item.order) transform.rotationOrder = *item.order;
    }
}

// Blends each constant over the result of those before it, in file order. With opacity 0.25, a
// component of 1 over 0.8 gives 0.25 + 0.75 * 0.8 = 0.85.
void LxoLoader::ApplyConstants() {
    for (const Constant& constant : m_constants) {
        LXtMaterialData* material = FindValue(m_masks, constant.mask);
        if (!material || !constant.isEnabled || !constant.givesColor) continue;
        for (size_t i = 0; i < constant.color.size(); i++)
            material->diffColor[i] =
                constant.opacity * constant.color[i] + (1 - constant.opacity) * material->diffColor[i];
    }
}

void LxoLoader::BindImages() {
    for (const ImageMap& map : m_imageMaps) {
        if (map.mask == kIffNone) continue;
        LXtMaterialData& material = m_masks[map.mask];
        material.textureCount++;
        material.hasOpacityMap |= map.givesOpacity;
        // Maps with another effect only count and report opacity; their file and locator aren't
        // taken.
        if (!map.givesColor) continue;
        // The last colour map in the file decides this, and also the file and the locator if its
        // links lead to any.
        material.hidesColor = map.opacity == 1;
        for (const uint32_t link : map.links) {
            if (const std::string_view* file = FindValue(m_videoStills, link)) material.imageFile = *file;
            if (const LXtTextureLocator* locator = FindValue(m_locators, link)) material.locator = *locator;
        }
    }
}
