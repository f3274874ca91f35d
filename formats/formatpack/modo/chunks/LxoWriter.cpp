/*
 * Turns records into the chunks and items of a modo file and keeps the numbers that tie them
 * together. Tags and channels are numbered from sorted maps, so the lists in `StartFile` and the
 * later references agree. Geometry goes out as a layer record, its points and polygons, and then
 * the item that shows them; the record names that item's id before it is taken, so the order of
 * calls within these methods matters. Materials and the sky sun are only remembered here, for the
 * shader tree that is written at the end.
 */
#include "formats/formatpack/modo/chunks/LxoWriter.h"

#include "formats/formatpack/modo/chunks/LxoChannels.h"
#include "formats/formatpack/modo/chunks/LxoItems.h"

#include <cstdio>

namespace {

constexpr uint16_t kLayerFlags = 5;
constexpr uint32_t kWireColor = 0xC8C8C8FF;

// A view of the same memory, so it lives no longer than the vectors. It relies on an IffVector
// being three floats without padding: two points give six floats.
std::span<const float> Flatten(std::span<const IffVector> vectors) {
    return {reinterpret_cast<const float*>(vectors.data()), 3 * vectors.size()};
}

}

/// Writes one entry, by the type of its value.
class LxoWriter::CEntryWriter {
public:
    CEntryWriter(LxoWriter& out, std::string_view name) : m_out(out), m_name(name) {}

    void operator()(const LxoScalar& value) { (*this)(LxoAnimated{value, 0}); }
    void operator()(const LxoAnimated& channel) {
        // Index 0 stands for a missing name, which works because the constructor numbers from 1.
        // On failure the entry is left out and the item goes on, but the status is set.
        const uint32_t index = GetValueOr(m_out.m_channels, m_name, 0);
        if (index == 0) {
            std::fprintf(stderr, "Error: Channel <%s> not defined.\n", std::string(m_name).c_str());
            return m_out.Fail(LXO_ERR_VALUE_TYPE);
        }
        m_out.BeginSub("CHAN"_4cc);
        // The type is the position of the value's alternative counted from 1, so a float gives 2,
        // and 0x12 with an envelope. The flag announces the envelope's index, which has to come
        // before the value.
        m_out.Put(IffIndex{index}, uint16_t(GetType(channel.value) | (channel.envelope ? LXO_WITH_ENVELOPE : 0)));
        if (channel.envelope) m_out.Put(IffIndex{channel.envelope});
        std::visit([&](const auto& value) { m_out.Put(value); }, channel.value);
        m_out.End();
    }
    // Spells out the channel's name in place of an index, so the name needn't be in the channel
    // list. Only raw data has its size put in front.
    void operator()(const LxoNamed& channel) {
        m_out.BeginSub("CHNL"_4cc);
        m_out.Put(m_name, GetType(channel.value));
        if (const auto* data = std::get_if<IffBytes>(&channel.value)) m_out.Put(m_out.ToShort(data->bytes.size()));
        std::visit([&](const auto& value) { m_out.Put(value); }, channel.value);
        m_out.End();
    }
    void operator()(const LxoText& value) { m_out.SubChunk("CHNS"_4cc, m_name, value.text); }
    void operator()(const LxoColor& value) { WriteComponents("R", "G", "B", value.rgb); }
    void operator()(const LxoVector& value) { WriteComponents("X", "Y", "Z", value.xyz); }
    void operator()(const LxoLink& link) { m_out.SubChunk("LINK"_4cc, m_name, link.id, link.index); }
    void operator()(const LxoGradient& gradient) {
        m_out.BeginSub("GRAD"_4cc);
        m_out.Put(m_name, IffIndex{gradient.envelope}, gradient.flags);
        if (!gradient.first.empty() || !gradient.second.empty()) m_out.Put(gradient.first, gradient.second);
        m_out.End();
    }
    void operator()(const LxoPackage& package) {
        m_out.SubChunk("PAKG"_4cc, m_name, uint32_t(package.bytes.size()), IffBytes{package.bytes});
    }
    void operator()(const LxoReference& value) { m_out.SubChunk("XREF"_4cc, value.number, m_name, value.second); }
    void operator()(LxoUnique) { m_out.SubChunk("UNIQ"_4cc, m_name); }
    void operator()(LxoLayerLink layer) { m_out.SubChunk("LAYR"_4cc, layer.index, uint32_t(kLayerFlags), kWireColor); }

private:
    /// The alternatives of a value stand in the order of LxoValueType.
    static uint16_t GetType(const auto& value) { return uint16_t(LXO_INTEGER + value.index()); }

    void WriteComponents(const char* a, const char* b, const char* c, const IffVector& v) {
        m_out.SubChunk("CHNV"_4cc, m_name, uint16_t(LXO_FLOAT), uint16_t(v.size()), a, v[0], b, v[1], c, v[2]);
    }

    LxoWriter& m_out;
    std::string_view m_name;
};

LxoWriter::LxoWriter() : LxoWriter(kLxoChannels) {}

// Numbers are given after all names are in, as sorting decides them: "size" and "color" become 2
// and 1. A name given twice counts once.
LxoWriter::LxoWriter(std::span<const std::string_view> channels) {
    for (const std::string_view name : channels) m_channels.emplace(name, 0);
    uint32_t count = 0;
    for (auto& [name, index] : m_channels) index = ++count;
}

// Later failures don't replace the first, and LXO_OK has no effect, so results can be passed in
// unchecked.
void LxoWriter::Fail(LxoResult result) {
    if (m_status == LXO_OK) m_status = result;
}

// A material whose name is taken is ignored and the earlier record returned. The reference stays
// valid as more are added.
LXtMaterial& LxoWriter::KeepMaterial(const LXtMaterial& material) {
    return m_materials.try_emplace(material.name, material).first->second;
}

// The tag has to be known when `StartFile` writes the list. `KeepMaterial` alone adds none, so
// materials that first turn up with a curve or surface get a place in the shader tree but no tag
// number.
LXtMaterial& LxoWriter::AddMaterial(const LXtMaterial& material) {
    AddTag(material.name);
    return KeepMaterial(material);
}

// Leaves the FORM chunk open, as everything that follows belongs inside it.
void LxoWriter::StartCopy() {
    Begin("FORM"_4cc);
    Put("LXOB"_4cc);
}

void LxoWriter::StartFile(std::string_view comment) {
    constexpr uint32_t kMajorVersion = 2, kMinorVersion = 1;
    StartCopy();
    Chunk("VRSN"_4cc, kMajorVersion, kMinorVersion, comment);

    Begin("TAGS"_4cc);
    Put("default");
    uint32_t count = 0;
    // Tags get their numbers only here, from 1 because "default" holds 0: "Wood" and "Glass"
    // become 2 and 1. One added later keeps 0 and so reads as "default".
    for (auto& [name, index] : m_tags) Put(name), index = ++count;
    End();

    Begin("CHNM"_4cc);
    // The extra name fills place 0 and is included in the count, so that each channel stands at
    // the index the constructor gave it.
    Put(uint32_t(m_channels.size() + 1), "unknown");
    for (const auto& [name, index] : m_channels) Put(name);
    End();
}

// Indices follow the copied list from 0 instead of being sorted anew, since the file's entries
// refer to its places. The first name thus gets 0, which a CHAN entry takes for undefined. Of a
// repeated name the first place counts.
void LxoWriter::SetChannelNames(std::span<const std::string_view> names) {
    m_channels.clear();
    for (uint32_t index = 0; index < names.size(); index++) m_channels.emplace(names[index], index);
}

// An unknown name is reported on stderr but leaves the status alone, so the file goes on with
// "default".
uint32_t LxoWriter::GetTagIndex(std::string_view name) const {
    if (const uint32_t* tag = FindValue(m_tags, name)) return *tag;
    std::fprintf(stderr, "Error: tag <%s> not defined.\n", std::string(name).c_str());
    return 0;
}

// Useful only after `StartFile`, as all tags have number 0 before it. Null also for a tag without
// a kept material.
const LXtMaterial* LxoWriter::GetMaterialByTagIndex(uint32_t index) const {
    const auto tag = std::ranges::find(m_tags, index, &ByName<uint32_t>::value_type::second);
    return tag == m_tags.end() ? nullptr : FindValue(m_materials, tag->first);
}

// Surfaces and the shader tree both build the name here, which is how a mask finds its surface.
// Numbers start at 1: "Wood_uv1".
std::string LxoWriter::UvSetName(std::string_view material, int number) {
    return std::string(material) + "_uv" + std::to_string(number);
}

// The shift drops alpha: 0xFF800040 gives "_SolidColor 0xff8000". Colours that differ only in
// alpha therefore share one tag.
std::string LxoWriter::GetSolidColorName(uint32_t rgba) {
    char name[32];
    std::snprintf(name, sizeof name, "_SolidColor 0x%06x", rgba >> 8);
    return name;
}

// Red is in the top byte and alpha in the lowest. For 0xFF800040 the colour is 1, 0.502, 0 and
// alpha 64 / 255 = 0.251, which gives a diffuse amount of 0.251 and a transparency of 0.749.
LXtMaterial LxoWriter::MakeSolidColor(uint32_t rgba) {
    const auto component = [rgba](int shift) { return float(rgba >> shift & 0xFF) / 255; };
    LXtMaterial material{GetSolidColorName(rgba), {component(24), component(16), component(8)}};
    material.transparencyColor = material.diffuseColor;
    material.diffuseAmount = component(0);
    material.specularAmount = 0;
    material.transparencyAmount = 1 - component(0);
    return material;
}

// An id that is passed in is used as it is and doesn't advance the counter. The chunk stays open
// for `Add`.
uint32_t LxoWriter::BeginItem(std::string_view type, std::string_view name, uint32_t id) {
    if (id == 0) id = TakeItemId();
    Begin("ITEM"_4cc);
    Put(type, name, id);
    return id;
}

void LxoWriter::Add(LxoEntries entries) {
    for (const LxoEntry& entry : entries)
        if (entry.isWritten) std::visit(CEntryWriter(*this, entry.name), entry.value);
}

uint32_t LxoWriter::WriteItem(std::string_view type, std::string_view name, LxoEntries entries) {
    const uint32_t id = BeginItem(type, name);
    Add(entries);
    End();
    return id;
}

void LxoWriter::WriteLayerRecord(const LxoLayerRecord& record) {
    // The types of the values matter as much as their order: the plain zeros go in as int, the
    // named ones as uint16_t.
    constexpr uint16_t kNoParent = 0xFFFF, kSplineLevel = 16, kZero = 0;
    constexpr float kSubdivisionLevel = 2, kCurveAngle = 0.08726646f;
    Chunk("LAYR"_4cc, record.index, kLayerFlags, record.pivot, record.name, kNoParent, kSubdivisionLevel, kCurveAngle,
          IffVector{}, 0, 0, 0, 0, 0, 0, record.referenceId, kSplineLevel, kZero, kZero, kZero);
}

void LxoWriter::WritePoints(std::span<const IffVector> points) {
    Begin("PNTS"_4cc);
    for (const auto& [x, y, z] : points) Put(x, y, -z);
    End();
}

// Each run's maps and tags follow its own polygons, before the next run starts.
void LxoWriter::WriteGeometry(const LXtGeomData& geometry) {
    WritePoints(geometry.points);
    for (const IffPolygonRun& run : geometry.runs) {
        geometry.WritePolygons(*this, run);
        for (const IffMapKind kind : {IFF_MAP_NORMAL, IFF_MAP_COLOR})
            if (const auto map = std::ranges::find(geometry.maps, kind, &IffVertexMap::kind);
                map != geometry.maps.end())
                geometry.WriteCornerMap(*this, *map, run);
        geometry.WriteTags(*this, "MATR"_4cc, run);
        for (const IffVertexMap& map : geometry.maps)
            if (map.kind == IFF_MAP_UV) geometry.WriteCornerMap(*this, map, run);
    }
}

uint32_t LxoWriter::WriteEnvelope(uint32_t type, uint32_t index, std::string_view subChunks) {
    if (index == 0) index = TakeEnvelopeIndex();
    Chunk("ENVL"_4cc, IffIndex{index}, type, IffBytes{subChunks});
    return index;
}

void LxoWriter::WritePlace(uint32_t owner, const LxoPlace& place) {
    WriteTranslationItem(*this, {owner}, place.position);
    WriteRotationItem(*this, {owner}, place.rotation, "zxy");
    WriteScaleItem(*this, {owner}, place.scale);
}

uint32_t LxoWriter::WriteMesh(std::string_view name, const LXtGeomData& geometry, const LxoPlace& place) {
    // The record names the item before it exists: after 7 items it says 8. Nothing may take an id
    // between here and the item below.
    WriteLayerRecord({TakeLayerIndex(), m_itemCount + 1, name, geometry.pivot});
    WriteGeometry(geometry);
    const uint32_t id = WriteLinkedItem(*this, "mesh", name, 0, place.parentId, place.isHidden, place.isRendered);
    WritePlace(id, place);
    return id;
}

uint32_t LxoWriter::WriteGroup(std::string_view name, const LxoPlace& place) {
    const uint32_t id =
        WriteLinkedItem(*this, "groupLocator", name, 0, place.parentId, place.isHidden, place.isRendered);
    WritePlace(id, place);
    return id;
}

uint32_t LxoWriter::WriteCurveLayer(std::span<const IffVector> points, float radius, std::string_view tag,
                                    const LxoPlace* place) {
    // The points become a layer of their own, with the same name as the item. `m_layerCount` still
    // holds that layer's index when the item links to it.
    LXtGeomData geometry;
    geometry.points.assign(points.begin(), points.end());
    geometry.AddCurveThroughPoints(GetTagIndex(tag));
    const std::string name = "Curve " + std::to_string(m_itemCount + 1);
    WriteLayerRecord({TakeLayerIndex(), m_itemCount + 1, name});
    WriteGeometry(geometry);
    const uint32_t parent = place ? place->parentId : kIffNone;
    const uint32_t id = WriteItem("mesh", name,
                                  {{"", LxoLayerLink{m_layerCount}},
                                   {"curves", 1},
                                   {"radius", radius},
                                   {"parent", LxoLink{parent}, parent != kIffNone},
                                   {"visible", "off", place && place->isHidden},
                                   {"render", "on", place && place->isRendered}});
    if (place) WritePlace(id, *place);
    return id;
}

uint32_t LxoWriter::WriteMaterialCurve(std::span<const IffVector> points, float radius, const LXtMaterial& material,
                                       const LxoPlace* place) {
    // The curve refers to the material by its tag, which has to be added before the file is
    // started; otherwise it falls back to "default".
    return WriteCurveLayer(points, radius, KeepMaterial(material).name, place);
}

uint32_t LxoWriter::WriteColorCurve(std::span<const IffVector> points, float radius, uint32_t rgba,
                                    const LxoPlace* place) {
    return WriteMaterialCurve(points, radius, MakeSolidColor(rgba), place);
}

void LxoWriter::WriteMaterialSegments(std::span<const IffVector> points, float radius, const LXtMaterial& material) {
    KeepMaterial(material);
    // Four points give three curves, each with its own layer and item. Adding to `i` instead of
    // subtracting from the size keeps an empty span from wrapping around; with fewer than two
    // points nothing is written.
    for (size_t i = 0; i + 1 < points.size(); i++) WriteCurveLayer(points.subspan(i, 2), radius, material.name);
}

void LxoWriter::WriteColorSegments(std::span<const IffVector> points, float radius, uint32_t rgba) {
    WriteMaterialSegments(points, radius, MakeSolidColor(rgba));
}

uint32_t LxoWriter::WriteReplicator(uint32_t prototypeId, std::span<const IffVector> points,
                                    std::span<const float> transforms) {
    constexpr uint16_t kDimension = 9;
    // Two ids are foreseen, the replicator's and that of the mesh with the points, which becomes
    // its child. After 7 items they are 8 and 9, so the two items at the end have to keep their
    // order and nothing may take an id before them.
    const uint32_t id = m_itemCount + 1;
    const std::string ids = std::to_string(prototypeId) + " -> " + std::to_string(id), name = "ReplicatorMesh " + ids;
    WriteLayerRecord({TakeLayerIndex(), id + 1, name});
    WritePoints(points);
    Begin("VMAP"_4cc);
    Put("XFRM"_4cc, kDimension, "Transform");
    // The number of entries comes from the transforms, not from the points: 20 floats give two,
    // and the last two floats are dropped.
    for (size_t point = 0; point < transforms.size() / kDimension; point++)
        Put(IffIndex{point}, transforms.subspan(point * kDimension, kDimension));
    End();
    WriteItem("replicator", "Replicate " + ids, {{"particle", LxoLink{prototypeId}}});
    WriteLinkedItem(*this, "mesh", name, m_layerCount, id);
    return id;
}

uint32_t LxoWriter::WriteTriangleSurface(const LxoSurfaceRecord& surface, const LxoLink& parent) {
    constexpr int kSurfaces = 1, kVectorLists = 2, kTagLists = 1;
    // The id that `WriteItem` takes at the end; the group chunk needs it now, so no other item may
    // be written in between.
    const uint32_t id = m_itemCount + 1;
    Chunk("3GRP"_4cc, kSurfaces, id, 0);
    Chunk("3SRF"_4cc, uint32_t(surface.points.size()), uint32_t(surface.triangles.size()), kVectorLists, kTagLists, 0);
    Chunk("VRTS"_4cc, Flatten(surface.points));
    Chunk("VVEC"_4cc, "NORM"_4cc, 3, "Params", Flatten(surface.normals));
    Begin("TRIS"_4cc);
    for (const auto& [a, b, c] : surface.triangles) Put(a, b, c);
    End();
    if (surface.material) {
        LXtMaterial& material = KeepMaterial(*surface.material);
        if (!surface.uvs.empty()) {
            // Each surface with texture coordinates gets a UV set of its own, so a second one with
            // "Wood" uses "Wood_uv2". Counting on the kept record, not on the caller's, tells
            // `WriteMaterial` how many masks to write.
            const std::string uvSet = UvSetName(material.name, ++material.uvSetCount);
            Chunk("TTGS"_4cc, "PART"_4cc, uvSet);
            Begin("VVEC"_4cc);
            Put("TXUV"_4cc, 2, uvSet);
            for (const auto& uv : surface.uvs) Put(uv);
            End();
        }
        Chunk("TTGS"_4cc, "MATR"_4cc, material.name);
    }
    // A parent id of 0 means none here, whereas curves use kIffNone for that.
    return WriteItem("triSurf", "StaticMesh " + std::to_string(id),
                     {{"", LxoLayerLink{m_layerCount}}, {"parent", parent, parent.id != 0}});
}

uint32_t LxoWriter::WriteCamera(const LxoCameraRecord& camera, std::string_view name) {
    const uint32_t id = WriteCameraItem(*this, camera, name);
    WriteRotationItem(*this, {id, 0}, camera.rotation);
    WriteTranslationItem(*this, {id, 1}, camera.position);
    return id;
}

uint32_t LxoWriter::WriteLight(const LxoLightRecord& light) {
    // The material item comes first but refers to the light, hence the 2: after 7 items it takes 8
    // and the light 9.
    WriteLightMaterialItem(*this, light, m_itemCount + 2);
    const uint32_t id = WriteLightItem(*this, light);
    if (light.rotation) WriteRotationItem(*this, {id, 0}, *light.rotation);
    // The index is 1 behind a rotation and 0 without one, so the transforms are numbered without a
    // gap.
    if (light.translation) WriteTranslationItem(*this, {id, light.rotation.has_value()}, *light.translation);
    // Remembered for the sky in `WriteEnvironment`, so the light has to come before the render
    // setup. The last such sun wins; a plain SUN doesn't count.
    if (light.type == LxoLightRecord::SKY_SUN || light.type == LxoLightRecord::PLACED_SUN) {
        m_sunLightId = id;
        m_overcastAmount = light.overcastAmount;
        m_sunDisc = light.sunDisc;
    }
    return id;
}
