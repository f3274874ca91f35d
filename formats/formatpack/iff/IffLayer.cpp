/*
 * Holds the points, polygons and vertex maps of one layer, and reads and writes their chunks.
 * Polygons lie end to end in `corners`, with `starts` marking their bounds, and are grouped into
 * runs of one type, each written as chunks of its own. Map entries refer to values by number, so
 * reading can append without moving anything. Complete has to run after reading and before
 * WriteCornerMap: it drops references to missing points and sorts the entries that are searched
 * there.
 */
#include "formats/formatpack/iff/IffLayer.h"

#include "platform/core/IffWriter.h"
#include "platform/core/Numbers.h"

namespace {

// Indexed by IffMapKind, so the order must be that of the enumeration. It serves for reading and
// writing alike.
constexpr uint32_t kMapTypes[IFF_MAP_KINDS] = {"TXUV"_4cc, "NORM"_4cc, "RGBA"_4cc};
// The low 10 bits of a polygon's first word are the number of corners, the 6 above are flags:
// 0x0803 means 3 corners and flags 2.
constexpr int kCountBits = 10;

bool HasFlagsInCount(uint32_t type) { return type == "CURV"_4cc || type == "BEZR"_4cc; }
bool HasFlagsWord(uint32_t type) { return type == "HCRV"_4cc || type == "BCRV"_4cc; }

/// The first components of a value; the others are passed.
std::array<float, 4> ReadComponents(CByteReader& in, size_t dimension) {
    // The fourth component is 1 unless the file has one, so a colour without alpha is opaque.
    std::array<float, 4> components = {0, 0, 0, 1};
    for (size_t i = 0; i < std::min(dimension, components.size()); i++) components[i] = in.F32();
    if (dimension > components.size()) in.Skip((dimension - components.size()) * sizeof(float));
    return components;
}

}

// Call it after the corners are appended, as it records where they end. Polygons of 3 and 4
// corners make `starts` 0, 3, 7. A change of type opens a new run, even if that type occurred
// before.
void IffLayer::EndPolygon(uint32_t type, uint32_t tag) {
    if (runs.empty() || runs.back().type != type) runs.push_back({type, GetPolygonCount(), GetPolygonCount()});
    runs.back().end++;
    starts.push_back(uint32_t(corners.size()));
    tags.push_back(tag);
}

// The count of a curve has few bits, so a long one is split into pieces that share an end point.
// With a limit of 1023, 2000 points give 0 to 1022 and 1022 to 1999.
void IffLayer::AddCurveThroughPoints(uint32_t tag) {
    for (size_t first = 0, end = 0; end < points.size(); first = end - 1) {
        end = std::min(first + kIffShortPolygon, points.size());
        for (size_t point = first; point < end; point++) corners.push_back(uint32_t(point));
        EndPolygon("CURV"_4cc, tag);
    }
}

IffVertexMap& IffLayer::FindOrAddMap(IffMapKind kind, std::string_view name) {
    const auto [entry, isNew] = m_mapIndex.try_emplace({kind, std::string(name)}, maps.size());
    if (isNew) maps.push_back({kind, std::string(name)});
    return maps[entry->second];
}

uint32_t IffLayer::AddValue(IffMapKind kind, std::span<const float> components) {
    const size_t dimension = kIffMapDimension[kind];
    // Components that are not given become 1, which is the alpha of a colour with three.
    for (size_t i = 0; i < dimension; i++) values[kind].push_back(i < components.size() ? components[i] : 1);
    // The number of the value, not of its first float: with 4 components, the third value ends at
    // 12 floats and is number 2.
    return uint32_t(values[kind].size() / dimension - 1);
}

void IffLayer::ReadPoints(CByteReader& in) {
    const size_t first = points.size();
    // Points are added to those already there. A rest too short for a whole point is ignored.
    points.resize(first + in.BytesLeft() / sizeof(IffVector));
    for (IffVector& point : std::span(points).subspan(first)) point = ReadIffVector(in);
}

void IffLayer::ReadPolygons(CByteReader& in, IffDialect dialect, uint32_t firstPoint) {
    const uint32_t type = in.U32();
    const bool flagsInCount = dialect == IFF_LIGHTWAVE || HasFlagsInCount(type);
    const bool flagsWord = dialect == IFF_MODO && HasFlagsWord(type);
    if (corners.empty()) { // room for triangles of small indices; what stays unused is never touched
        // An index takes at least 2 bytes, and a triangle 8 with its count.
        corners.reserve(in.BytesLeft() / 2);
        starts.reserve(in.BytesLeft() / 8 + 1);
        tags.reserve(in.BytesLeft() / 8);
    }
    while (in.BytesLeft()) {
        const uint32_t word = in.U16(), count = flagsInCount ? word & kIffShortPolygon : word;
        const uint32_t flags = flagsWord ? in.U32() : word >> kCountBits;
        for (uint32_t i = 0; i < count && !in.Failed(); i++) corners.push_back(ReadIffIndex(in) + firstPoint);
        // Drops the corners of a polygon that was cut off; `starts` and `tags` do not have it yet,
        // so the polygons before it stay intact.
        if (in.Failed()) return corners.resize(starts.back());
        EndPolygon(type, kIffNone);
        // Kept just for types that have flags, one for each polygon of the run, so that
        // WritePolygons can find them by position.
        if (dialect == IFF_MODO && (flagsInCount || flagsWord)) runs.back().flags.push_back(flags);
    }
}

IffVertexMap* IffLayer::GetMapFor(uint32_t type, size_t dimension, std::string_view name) {
    if (type == "RGB "_4cc && dimension >= 3) return &FindOrAddMap(IFF_MAP_COLOR, name);
    for (const IffMapKind kind : {IFF_MAP_UV, IFF_MAP_NORMAL, IFF_MAP_COLOR})
        if (type == kMapTypes[kind] && dimension >= kIffMapDimension[kind]) return &FindOrAddMap(kind, name);
    // Remembered for types that are not supported and for known ones with too few components.
    otherMapTypes.insert(type);
    return nullptr;
}

void IffLayer::ReadVertexMap(CByteReader& in, uint32_t firstPolygon) {
    const uint32_t type = in.U32();
    // "RGB " uses three components even if the file has more, and AddValue then fills in the
    // alpha.
    const size_t dimension = in.U16(), used = type == "RGB "_4cc ? 3 : 4;
    const std::string_view name = ReadIffString(in);
    IffVertexMap* map = in.BytesLeft() ? GetMapFor(type, dimension, name) : nullptr;
    if (!map) return;
    // A firstPolygon of kIffNone marks a map by points; otherwise each entry also names a polygon,
    // counted from firstPolygon.
    auto& entries = firstPolygon == kIffNone ? map->perPoint : map->perPolygon;
    const size_t most = in.BytesLeft() / (sizeof(uint16_t) + dimension * sizeof(float));
    if (entries.empty()) entries.reserve(most);
    if (values[map->kind].empty()) values[map->kind].reserve(most * kIffMapDimension[map->kind]);
    while (in.BytesLeft()) {
        const uint32_t point = ReadIffIndex(in);
        const uint32_t polygon = firstPolygon == kIffNone ? kIffNone : firstPolygon + ReadIffIndex(in);
        const std::array<float, 4> components = ReadComponents(in, dimension);
        if (!in.Failed()) entries.push_back({polygon, point, AddValue(map->kind, std::span(components).first(used))});
    }
}

void IffLayer::ReadVectors(CByteReader& in) {
    const uint32_t type = in.U32();
    const size_t dimension = in.U32();
    const std::string_view name = ReadIffString(in);
    IffVertexMap* map = in.BytesLeft() ? GetMapFor(type, dimension, name) : nullptr;
    // Values stand here without indices, one for each point in order. GetMapFor accepts no
    // dimension below that of the map, so each round consumes bytes.
    for (uint32_t point = 0; map && in.BytesLeft() >= dimension * sizeof(float); point++)
        map->perPoint.push_back({kIffNone, point, AddValue(map->kind, ReadComponents(in, dimension))});
}

// Returns how many corners were dropped. Polygons keep their numbers even if they lose corners, so
// tags, runs and map entries still match.
size_t IffLayer::Complete() {
    const auto isMissing = [count = points.size()](uint32_t point) { return point >= count; };
    for (IffVertexMap& map : maps) {
        for (auto* entries : {&map.perPoint, &map.perPolygon})
            std::erase_if(*entries, [&](const IffVertexMap::Entry& entry) { return isMissing(entry.point); });
        // WriteCornerMap searches by polygon. The stable sort keeps entries of one polygon in the
        // order of the file.
        if (!std::ranges::is_sorted(map.perPolygon, {}, &IffVertexMap::Entry::polygon))
            std::ranges::stable_sort(map.perPolygon, {}, &IffVertexMap::Entry::polygon);
    }
    const size_t missing = size_t(std::ranges::count_if(corners, isMissing));
    if (missing == 0) return 0;
    // Closes the gaps in place, as `to` never overtakes `from`. With 3 points, corners 0, 1, 2, 9,
    // 1, 2 and starts 0, 3, 6 become 0, 1, 2, 1, 2 and 0, 3, 5.
    uint32_t from = 0, to = 0;
    for (uint32_t& end : std::span(starts).subspan(1)) {
        for (; from < end; from++)
            if (!isMissing(corners[from])) corners[to++] = corners[from];
        end = to;
    }
    corners.resize(to);
    return missing;
}

void IffLayer::WritePolygons(CIffWriter& out, const IffPolygonRun& run) const {
    out.Begin("POLS"_4cc);
    out.Put(run.type);
    for (uint32_t polygon = run.first; polygon < run.end; polygon++) {
        const uint32_t flags = run.flags.empty() ? 0 : run.flags[polygon - run.first];
        const size_t count = GetCorners(polygon).size();
        // The reverse of ReadPolygons: 4 corners with flags 1 give 4 | 1 << 10 = 1028.
        out.Put(out.ToShort(HasFlagsInCount(run.type) ? count | flags << kCountBits : count, 0x10000));
        if (HasFlagsWord(run.type)) out.Put(flags);
        for (const uint32_t point : GetCorners(polygon)) out.Put(IffIndex{point});
    }
    out.End();
}

void IffLayer::WriteTags(CIffWriter& out, uint32_t tagType, const IffPolygonRun& run) const {
    out.Begin("PTAG"_4cc);
    // Polygons count from the start of the run, as each run has its own chunk: 12 in a run that
    // begins at 10 is written as 2.
    out.Put(tagType);
    // Some readers take a tag's number for an index, whose larger values are longer.
    for (uint32_t polygon = run.first; polygon < run.end; polygon++)
        if (tags[polygon] != kIffNone) out.Put(IffIndex{polygon - run.first}, out.ToShort(tags[polygon], 0xFF00));
    out.End();
}

void IffLayer::WriteCornerMap(CIffWriter& out, const IffVertexMap& map, const IffPolygonRun& run) const {
    const auto find = [&](uint32_t polygon) {
        // Needs perPolygon in the order that Complete establishes.
        return std::ranges::lower_bound(map.perPolygon, polygon, {}, &IffVertexMap::Entry::polygon);
    };
    const std::ranges::subrange entries(find(run.first), find(run.end));
    // A run without entries gets no chunk at all.
    if (entries.empty()) return;
    out.Begin("VMAD"_4cc);
    out.Put(kMapTypes[map.kind], uint16_t(kIffMapDimension[map.kind]), map.name);
    for (const auto& [polygon, point, value] : entries)
        out.Put(IffIndex{point}, IffIndex{polygon - run.first}, GetValue(map.kind, value));
    out.End();
}
