#pragma once

#include "formats/formatpack/modo/chunks/LxoEntry.h"
#include "formats/formatpack/modo/chunks/LxoReader.h"
#include "formats/formatpack/modo/chunks/LxoRecords.h"

/// Puts a modo file together in memory, and numbers its items, layers, tags and channels. For a new file: add the
/// materials, `StartFile`, write the items with parents first, `WriteScene`, and `Finish`.
///
/// Points are mirrored in z as they are written. The first failure is kept, and leaves the file of no use.
class LxoWriter : public CIffWriter {
public:
    /// With the channels that the items of a new file use.
    LxoWriter();
    explicit LxoWriter(std::span<const std::string_view> channels);

    LxoResult GetStatus() const { return m_status == LXO_OK && HasOverflowed() ? LXO_ERR_WRITE : m_status; }

    // Before the file is started
    void AddTag(std::string_view name) { m_tags.emplace(name, 0); }
    void AddSolidColorTag(uint32_t rgba) { AddTag(GetSolidColorName(rgba)); }
    /// Returns the kept record, which is an earlier one when the name is taken. It may change until `WriteScene`.
    LXtMaterial& AddMaterial(const LXtMaterial& material);

    void StartFile(std::string_view comment);
    /// The header alone, for a file that takes its lists from another.
    void StartCopy();
    /// Learns the channels of a list that was copied.
    void SetChannelNames(std::span<const std::string_view> names);

    /// 0, the tag "default", for a name that was not added.
    uint32_t GetTagIndex(std::string_view name) const;
    const LXtMaterial* GetMaterialByTagIndex(uint32_t index) const;
    static std::string UvSetName(std::string_view material, int number);

    // Items with geometry; each returns the id that its children name.
    uint32_t WriteMesh(std::string_view name, const LXtGeomData& geometry, const LxoPlace& place);
    uint32_t WriteGroup(std::string_view name, const LxoPlace& place);
    /// Without a place the item has neither transforms nor a parent.
    uint32_t WriteCurveLayer(std::span<const IffVector> points, float radius, std::string_view tag,
                             const LxoPlace* place = nullptr);
    uint32_t WriteMaterialCurve(std::span<const IffVector> points, float radius, const LXtMaterial& material,
                                const LxoPlace* place = nullptr);
    uint32_t WriteColorCurve(std::span<const IffVector> points, float radius, uint32_t rgba,
                             const LxoPlace* place = nullptr);
    /// A curve of its own between each two points.
    void WriteMaterialSegments(std::span<const IffVector> points, float radius, const LXtMaterial& material);
    void WriteColorSegments(std::span<const IffVector> points, float radius, uint32_t rgba);
    /// Shows the prototype at each point, turned by nine numbers.
    uint32_t WriteReplicator(uint32_t prototypeId, std::span<const IffVector> points,
                             std::span<const float> transforms);
    uint32_t WriteTriangleSurface(const LxoSurfaceRecord& surface, const LxoLink& parent = {0});
    uint32_t WriteCamera(const LxoCameraRecord& camera, std::string_view name);
    uint32_t WriteLight(const LxoLightRecord& light);

    /// The renderer with its outputs, the environment, and all materials below it.
    void WriteRenderSetup(const LxoRenderRecord& settings, uint32_t shadingLocator, bool shortForm);
    void WriteScene() { WriteRenderSetup({}, kIffNone, true); }

    // Chunks
    void WriteLayerRecord(const LxoLayerRecord& record);
    void WritePoints(std::span<const IffVector> points);
    /// All but the layer's record. Vertex maps belong to its first run of polygons; of normals and colours only the
    /// first is written, and of all only the values of corners.
    void WriteGeometry(const LXtGeomData& geometry);
    /// An index of 0 takes a new one, which is returned.
    uint32_t WriteEnvelope(uint32_t type, uint32_t index, std::string_view subChunks = {});

    // Items entry by entry
    uint32_t GetItemCount() const { return m_itemCount; }
    uint32_t TakeItemId() { return ++m_itemCount; }
    uint32_t TakeEnvelopeIndex() { return ++m_envelopeCount; }
    /// The next place below the renderer.
    LxoLink TakeShaderPlace() { return {m_shaderParentId, m_shaderChildIndex++}; }
    /// An id of 0 takes the next, which is returned. `End` closes the item.
    uint32_t BeginItem(std::string_view type, std::string_view name, uint32_t id = 0);
    void Add(LxoEntries entries);
    uint32_t WriteItem(std::string_view type, std::string_view name, LxoEntries entries);

private:
    class CEntryWriter;

    static std::string GetSolidColorName(uint32_t rgba);
    static LXtMaterial MakeSolidColor(uint32_t rgba);
    void Fail(LxoResult result);
    uint16_t TakeLayerIndex() { return ToShort(++m_layerCount); }
    LXtMaterial& KeepMaterial(const LXtMaterial& material);
    void WritePlace(uint32_t owner, const LxoPlace& place);

    // The shader tree
    void WriteEnvironment(const LxoEnvironmentRecord& environment);
    void WriteMaterial(const LXtMaterial& material);
    void WriteImageLayer(const LxoTextureLayerRecord& layer, const LxoLink& parent, std::string_view uvMap);
    uint32_t AddVideoStill(const std::string& path);

    template <class Value> using ByName = std::map<std::string, Value, std::less<>>;
    LxoResult m_status = LXO_OK;
    ByName<uint32_t> m_channels, m_tags, m_videoStills;
    ByName<LXtMaterial> m_materials;
    uint32_t m_itemCount = 0, m_layerCount = 0, m_envelopeCount = 0;
    uint32_t m_shaderParentId = 0, m_shaderChildIndex = 0;
    uint32_t m_sunLightId = 0;
    float m_overcastAmount = 0, m_sunDisc = 0;
};
