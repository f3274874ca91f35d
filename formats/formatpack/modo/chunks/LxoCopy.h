#pragma once

#include "formats/formatpack/modo/chunks/LxoWriter.h"

/// Copies the chunks of a file byte for byte, into a writer whose file is started. Subclasses take over those that they
/// change; where they let the reader take an item apart, its sub-chunks are copied unless they take these over too.
class LxoCopy : public LxoReader {
public:
    LxoCopy(std::string_view source, LxoWriter& writer) : LxoReader(source), m_writer(writer) {}

    /// The first failure of reading or writing.
    LxoResult Run();

protected:
    LxoResult OnChunk(IffChunk& chunk) override;
    void OnItemBegin(std::string_view type, std::string_view name, uint32_t id) override;
    LxoResult OnItemSubChunk(IffChunk& chunk) override;
    void OnItemEnd() override { m_writer.End(); }

    LxoWriter& m_writer;
};

/// A copy with other geometry in some layers.
class LxoUpdater : public LxoCopy {
public:
    /// What replaced layers had, and their replacements can't.
    struct Losses {
        std::set<uint32_t> polygonTypes, tagTypes, mapTypes;
    };

    /// Starts the writer's file.
    LxoUpdater(std::string_view source, LxoWriter& writer) : LxoCopy(source, writer) { writer.StartCopy(); }

    /// For the layer, or the triangle surface, of the geometry's id. The geometry stays the caller's.
    void AddReplacement(const LXtGeomData& geometry) { m_replacements[geometry.id] = &geometry; }
    /// Lengthens the source's list of tags, which has that many.
    void AddTags(size_t present, std::vector<std::string> tags) {
        m_presentTags = present, m_newTags = std::move(tags);
    }

    /// For a copy that gets a place of its own: it says who wrote it, and names the pictures of its stills anew.
    void SetMoved(std::map<std::string, std::string> stills) { m_isMoved = true, m_stills = std::move(stills); }

    const Losses& GetLosses() const { return m_losses; }

private:
    LxoResult OnChunk(IffChunk& chunk) override;
    LxoResult OnItemSubChunk(IffChunk& chunk) override;
    void WriteVersion(IffChunk& chunk);
    /// False when the layer stays.
    bool StartLayer(uint32_t id);
    void WriteNewTags(std::string_view present);
    /// Whether the chunk is part of a layer's geometry.
    bool NoteLoss(const IffChunk& chunk);

    std::map<uint32_t, const LXtGeomData*> m_replacements;
    const LXtGeomData* m_replacement = nullptr; // of the present layer
    uint16_t m_lastLayerIndex = 0xFFFE;
    size_t m_presentTags = 0;
    std::vector<std::string> m_newTags; // until they are written
    bool m_isMoved = false;
    std::map<std::string, std::string> m_stills;
    Losses m_losses;
};

/// The names of the pictures that a file's stills show.
class LxoStillNames : public LxoReader {
public:
    using LxoReader::LxoReader;
    /// Those that were read before a fault.
    std::set<std::string> Find() { return Parse(), std::move(m_names); }

    static bool IsStill(const IffChunk& item);
    /// Empty for a sub-chunk that holds none.
    static std::string GetName(const IffChunk& subChunk);

private:
    LxoResult OnChunk(IffChunk& chunk) override { return IsStill(chunk) ? LxoReader::OnChunk(chunk) : LXO_OK; }
    LxoResult OnItemSubChunk(IffChunk& chunk) override { return m_names.insert(GetName(chunk)), LXO_OK; }

    std::set<std::string> m_names;
};
