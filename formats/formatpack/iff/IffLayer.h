#pragma once

#include "formats/formatpack/iff/IffChunks.h"
#include "platform/core/Lookup.h"
#include "zortools/foundation/containers/LargeArray.h"

#include <map>
#include <set>

class CIffWriter;

/// The two families of files differ in how a polygon tells its number of corners.
enum IffDialect { IFF_LIGHTWAVE, IFF_MODO };

/// The most corners of a polygon whose count shares its word with flags.
constexpr size_t kIffShortPolygon = 1023;

enum IffMapKind { IFF_MAP_UV, IFF_MAP_NORMAL, IFF_MAP_COLOR, IFF_MAP_KINDS };
constexpr size_t kIffMapDimension[IFF_MAP_KINDS] = {2, 3, 4};

/// All values of one kind and name. Where several entries name the same place, the first counts.
struct IffVertexMap {
    struct Entry {
        uint32_t polygon, point;
        uint32_t value; ///< among the layer's values of the kind
    };
    IffMapKind kind;
    std::string name;
    CLargeArray<Entry> perPoint{};   ///< for every corner at the point
    CLargeArray<Entry> perPolygon{}; ///< for the point's corner in one polygon, which goes before the former
};

/// Polygons of one type that follow one another.
struct IffPolygonRun {
    uint32_t type;
    uint32_t first, end;
    std::vector<uint32_t> flags{}; ///< of each polygon, for modo's curves; else empty
};

/// The geometry of one layer in flat arrays, with corners and values as files have them.
struct IffLayer {
    CLargeArray<IffVector> points;
    CLargeArray<uint32_t> corners;
    CLargeArray<uint32_t> starts{0}; ///< of each polygon's corners, and the end of the last
    CLargeArray<uint32_t> tags;      ///< the material tag of each polygon, or kIffNone
    std::vector<IffPolygonRun> runs;
    std::vector<IffVertexMap> maps;
    std::array<CLargeArray<float>, IFF_MAP_KINDS> values;
    std::set<uint32_t> otherMapTypes; ///< of maps with entries that were passed over

    uint32_t GetPolygonCount() const { return uint32_t(tags.size()); }
    std::span<const uint32_t> GetCorners(size_t polygon) const {
        return {corners.data() + starts[polygon], corners.data() + starts[polygon + 1]};
    }
    std::span<const float> GetValue(IffMapKind kind, size_t value) const {
        return {values[kind].data() + value * kIffMapDimension[kind], kIffMapDimension[kind]};
    }
    const IffVertexMap* FindMap(IffMapKind kind, std::string_view name) const {
        const size_t* index = FindValue(m_mapIndex, std::pair(kind, std::string(name)));
        return index ? &maps[*index] : nullptr;
    }

    /// Makes a polygon of the corners that were added since the last one.
    void EndPolygon(uint32_t type, uint32_t tag);
    /// Curves that files can hold, one behind the other, through all points.
    void AddCurveThroughPoints(uint32_t tag);
    /// Good until the next map is added.
    IffVertexMap& FindOrAddMap(IffMapKind kind, std::string_view name);
    /// Takes as many components as the kind has; a colour without alpha is opaque.
    uint32_t AddValue(IffMapKind kind, std::span<const float> components);

    // Bodies of chunks, which add to the layer. Of one that ends within an entry the whole entries count, and the
    // reader has failed.
    void ReadPoints(CByteReader& in);
    void ReadPolygons(CByteReader& in, IffDialect dialect, uint32_t firstPoint);
    /// `firstPolygon` is kIffNone for a map of points.
    void ReadVertexMap(CByteReader& in, uint32_t firstPolygon);
    /// One value for each point.
    void ReadVectors(CByteReader& in);
    /// After the last chunk: drops the corners and entries of points that don't exist and puts entries in the order of
    /// their polygons. Returns the number of dropped corners.
    size_t Complete();

    // Whole chunks. Polygons count from the start of their run.
    void WritePolygons(CIffWriter& out, const IffPolygonRun& run) const;
    void WriteTags(CIffWriter& out, uint32_t tagType, const IffPolygonRun& run) const;
    /// What the map has for these polygons; nothing when it has none.
    void WriteCornerMap(CIffWriter& out, const IffVertexMap& map, const IffPolygonRun& run) const;

private:
    /// Null, with a note in `otherMapTypes`, for a type without use and for too few components.
    IffVertexMap* GetMapFor(uint32_t type, size_t dimension, std::string_view name);

    std::map<std::pair<IffMapKind, std::string>, size_t> m_mapIndex;
};
