/*
 * Reads the chunks of a LightWave object file into layers, surfaces and image clips, and computes
 * corner normals on request. LoadLwoObject checks the form, then passes each chunk to one CLoader,
 * through ReadChunk for LWO2 or ReadOldChunk for LWOB. The loader remembers where the latest
 * points, polygons and tags began, because later chunks count from there, so chunks must be taken
 * in file order. Complete comes last and turns the polygons' tag indices into surface indices.
 * ComputeLwoNormals relies on those surface indices and is meant for an object that has been
 * through Complete.
 */
#include "formats/formatpack/lightwave/LwoObject.h"

#include "3dzor/mesh/math/Point.h"
#include "formats/formatpack/lightwave/LwoSurfaces.h"
#include "platform/core/Numbers.h"
#include "zortools/foundation/threads/ThreadMarks.h"

#include <unordered_map>

namespace {

class CLoader {
public:
    // One layer exists from the start, so GetLayer has something to return for LWOB files, which
    // get no layer header here, and for chunks ahead of the first header.
    explicit CLoader(LwoObject& object) : m_object(object) { object.layers.emplace_back(); }

    /// False when the chunk is damaged.
    bool ReadChunk(IffChunk& chunk);
    bool ReadOldChunk(IffChunk& chunk);
    bool Complete();

private:
    LwoLayer& GetLayer() { return m_object.layers.back(); }
    void ReadLayerHeader(CByteReader& in);
    void ReadPoints(CByteReader& in);
    void ReadTags(CByteReader& in);
    void ReadPolygonTags(CByteReader& in);
    /// Polygons in a map of corners count from the latest list of them or, where their points don't fit that, from the
    /// layer's first.
    uint32_t GetFirstPolygonOf(CByteReader map);
    void ReadOldPolygons(CByteReader& in);
    /// For lists that are of use as far as they are whole.
    bool Tolerate(const CByteReader& in);

    LwoObject& m_object;
    // The texts must stay valid until Complete has made surface names of them.
    std::vector<std::string_view> m_tags;
    bool m_hasLayerHeader = false;
    // Indices count from the start of the latest chunk of their kind.
    uint32_t m_firstPoint = 0, m_firstPolygon = 0, m_firstTag = 0;
};

bool CLoader::ReadChunk(IffChunk& chunk) {
    CByteReader& in = chunk.body;
    switch (chunk.id) {
    case "LAYR"_4cc: ReadLayerHeader(in); break;
    case "PNTS"_4cc: ReadPoints(in); break;
    case "TAGS"_4cc: ReadTags(in); break;
    case "PTAG"_4cc: ReadPolygonTags(in); break;
    case "SURF"_4cc: ReadLwoSurface(in, m_object); break;
    case "CLIP"_4cc: ReadLwoClip(in, m_object); break;
    case "ENVL"_4cc: m_object.skipped.insert(chunk.id); break;
    case "POLS"_4cc:
        // Taken before the new polygons are added, so it is the index of the first of them.
        m_firstPolygon = GetLayer().GetPolygonCount();
        GetLayer().ReadPolygons(in, IFF_LIGHTWAVE, m_firstPoint);
        return Tolerate(in);
    case "VMAP"_4cc: GetLayer().ReadVertexMap(in, kIffNone); return Tolerate(in);
    // The reader is passed by value to look ahead, so ReadVertexMap still starts at the beginning
    // of the chunk.
    case "VMAD"_4cc: GetLayer().ReadVertexMap(in, GetFirstPolygonOf(in)); return Tolerate(in);
    }
    // Chunks with other ids are not read at all, so they pass as undamaged.
    return !in.Failed();
}

bool CLoader::ReadOldChunk(IffChunk& chunk) {
    CByteReader& in = chunk.body;
    switch (chunk.id) {
    case "PNTS"_4cc: ReadPoints(in); break;
    case "SRFS"_4cc: ReadTags(in); break;
    case "SURF"_4cc: ReadLwobSurface(in, m_object); break;
    case "POLS"_4cc: ReadOldPolygons(in); return Tolerate(in);
    }
    return !in.Failed();
}

bool CLoader::Tolerate(const CByteReader& in) {
    // Keeps the first damaged place; later ones don't replace it. What was read before it stays in
    // the layer.
    if (in.Failed() && !m_object.damagedAt) m_object.damagedAt = in.FailedAt();
    return true;
}

void CLoader::ReadLayerHeader(CByteReader& in) {
    // The first header describes the layer that the constructor made, and only later ones add a
    // layer. Points and polygons then count from 0 again, but m_firstTag stays, as tags belong to
    // the whole object.
    if (std::exchange(m_hasLayerHeader, true)) {
        m_object.layers.emplace_back();
        m_firstPoint = m_firstPolygon = 0;
    }
    LwoLayer& layer = GetLayer();
    layer.number = in.U16();
    layer.isHidden = in.U16() & 1;
    layer.pivot = ReadIffVector(in);
    layer.name = ReadIffString(in);
    // The parent may be absent from the chunk, and then stays kIffNone.
    if (in.BytesLeft() >= sizeof(uint16_t)) layer.parent = in.U16();
}

void CLoader::ReadPoints(CByteReader& in) {
    // With 100 points present, the next chunk starts at 100, and a polygon's point 3 then means
    // point 103.
    m_firstPoint = uint32_t(GetLayer().points.size());
    GetLayer().ReadPoints(in);
}

void CLoader::ReadTags(CByteReader& in) {
    m_firstTag = uint32_t(m_tags.size());
    while (in.BytesLeft()) m_tags.push_back(ReadIffString(in));
}

void CLoader::ReadPolygonTags(CByteReader& in) {
    const uint32_t type = in.U32();
    if (type == "PART"_4cc || type == "SMGP"_4cc) m_object.skipped.insert(type);
    if (type != "SURF"_4cc && type != "SMGP"_4cc) return;
    CLargeArray<uint32_t>& tags = type == "SURF"_4cc ? GetLayer().tags : GetLayer().smoothingGroups;
    // Polygons that the chunk doesn't mention get 0, which for surfaces is the first tag.
    tags.resize(GetLayer().GetPolygonCount(), 0);
    while (in.BytesLeft()) {
        // The polygon's index comes first in the data, and the two initializers run in that order.
        // With m_firstPolygon 10 and m_firstTag 2, the pair 3, 1 sets tags[13] to 3. Polygons
        // beyond the end are ignored.
        const uint32_t polygon = m_firstPolygon + ReadIffIndex(in), tag = m_firstTag + ReadIffIndex(in);
        if (polygon < tags.size()) tags[polygon] = tag;
    }
}

uint32_t CLoader::GetFirstPolygonOf(CByteReader map) {
    // Both ways of counting agree here, so there is nothing to test.
    if (m_firstPolygon == 0) return 0;
    map.U32();
    const size_t dimension = map.U16();
    ReadIffString(map);
    while (map.BytesLeft()) {
        const uint32_t point = ReadIffIndex(map), polygon = m_firstPolygon + ReadIffIndex(map);
        map.Skip(dimension * sizeof(float));
        if (map.Failed()) break;
        // One entry that doesn't fit decides for the whole map. With 14 polygons, the latest from
        // 10 on, an entry for polygon 5 would mean 15, so the map counts from 0.
        if (polygon >= GetLayer().GetPolygonCount()) return 0;
        const auto corners = GetLayer().GetCorners(polygon);
        if (std::ranges::find(corners, point) == corners.end()) return 0;
    }
    return m_firstPolygon;
}

void CLoader::ReadOldPolygons(CByteReader& in) {
    LwoLayer& layer = GetLayer();
    while (in.BytesLeft()) {
        // The test for failure ends the loop early when a large count meets a short chunk.
        for (int count = in.U16(); count > 0 && !in.Failed(); count--) layer.corners.push_back(m_firstPoint + in.U16());
        const int surface = in.I16();
        if (surface < 0) in.U16(); // so many details follow, which are polygons as the others
        // Drops the corners of the unfinished polygon; starts.back() is where the last whole one
        // ended.
        if (in.Failed()) return layer.corners.resize(layer.starts.back());
        // Surface numbers count from 1 and their sign only announces details, so 3 and -3 both
        // give tag 2. The lower bound turns 0 into tag 0.
        layer.EndPolygon("FACE"_4cc, uint32_t(std::max(std::abs(surface) - 1, 0)));
    }
}

bool CLoader::Complete() {
    std::unordered_map<std::string, uint32_t> surfaceOfName;
    // Of surfaces with the same name, emplace keeps the first. Nameless ones can't be found by a
    // tag.
    for (uint32_t i = 0; i < m_object.surfaces.size(); i++)
        if (!m_object.surfaces[i].name.empty()) surfaceOfName.emplace(m_object.surfaces[i].name, i);
    std::vector<uint32_t> surfaceOfTag(m_tags.size(), kIffNone);
    const auto findOrAddSurface = [&](std::string_view name) {
        // The size before adding is the index that a new surface gets. With surfaces Red and Blue,
        // the tag Blue gives 1, and an unknown Glass is added as 2.
        const auto [entry, isNew] = surfaceOfName.emplace(name, uint32_t(m_object.surfaces.size()));
        if (isNew) m_object.surfaces.emplace_back().name = name;
        return entry->second;
    };
    for (LwoLayer& layer : m_object.layers) {
        layer.missingCorners = layer.Complete();
        // Without tag names there is nothing to look up, so the polygons end up without a surface.
        if (m_tags.empty()) {
            std::ranges::fill(layer.tags, kIffNone);
            continue;
        }
        // Overwrites tag indices with surface indices in place, so a second pass would misread
        // them. A tag beyond the list makes the whole file count as damaged.
        for (uint32_t& tag : layer.tags) {
            if (tag == kIffNone) tag = 0;
            if (tag >= m_tags.size()) return false;
            if (surfaceOfTag[tag] == kIffNone) surfaceOfTag[tag] = findOrAddSurface(m_tags[tag]);
            tag = surfaceOfTag[tag];
        }
    }
    return true;
}

}

std::optional<uint32_t> GetLwoForm(std::string_view file) {
    CByteReader in(file, std::endian::big);
    const uint32_t id = in.U32();
    in.U32(); // size
    const uint32_t form = in.U32();
    return id == "FORM"_4cc && !in.Failed() ? std::optional(form) : std::nullopt;
}

std::optional<LwoObject> LoadLwoObject(std::string_view file) {
    const std::optional<uint32_t> form = GetLwoForm(file);
    // An empty optional differs from both forms, so this also turns away data without a FORM
    // header.
    if (form != "LWO2"_4cc && form != "LWOB"_4cc) return {};
    CByteReader in(file, std::endian::big);
    in.U32();
    // The stored size leaves out the id and the size itself, 4 bytes each: a size of 100 ends at
    // 108. Bytes behind that are not read.
    const size_t end = size_t(in.U32()) + 2 * sizeof(uint32_t);
    in.U32();

    LwoObject object;
    CLoader loader(object);
    while (in.Position() < end) {
        IffChunk chunk = IffChunk::Read(in, IFF_PADDED);
        if (in.Failed() || chunk.isCut || ShouldCancelThread()) return {};
        // Readers that expect a header would fail on an empty body and so reject the file.
        if (chunk.body.Size() == 0) continue;
        if (!(form == "LWO2"_4cc ? loader.ReadChunk(chunk) : loader.ReadOldChunk(chunk))) return {};
    }
    if (!loader.Complete()) return {};
    return object;
}

std::vector<IffVector> ComputeLwoNormals(const LwoObject& object, const LwoLayer& layer) {
    const auto getPoint = [&](uint32_t i) {
        return C3DTPoint<float>(layer.points[i][0], layer.points[i][1], layer.points[i][2]);
    };
    // Polygons without an entry share group 0 and can be smoothed with each other.
    const auto getGroup = [&](uint32_t i) { return i < layer.smoothingGroups.size() ? layer.smoothingGroups[i] : 0; };

    std::vector<C3DTVector<float>> flat(layer.GetPolygonCount());
    std::vector<std::vector<uint32_t>> polygonsOfPoint(layer.points.size());
    for (uint32_t polygon = 0; polygon < flat.size(); polygon++) {
        const std::span<const uint32_t> corners = layer.GetCorners(polygon);
        for (const uint32_t point : corners) polygonsOfPoint[point].push_back(polygon);
        if (corners.size() < 3) continue;
        const C3DTPoint<float> first = getPoint(corners[0]);
        // Uses the first, second and last corner only. Normalizing gives large and small polygons
        // the same weight in the sums below.
        flat[polygon] = Cross(getPoint(corners[1]) - first, getPoint(corners.back()) - first);
        flat[polygon].Normalize();
    }

    std::vector<IffVector> normals;
    for (uint32_t polygon = 0; polygon < flat.size(); polygon++) {
        const float angle = layer.tags[polygon] == kIffNone ? 0 : object.surfaces[layer.tags[polygon]].smoothingAngle;
        for (const uint32_t point : layer.GetCorners(polygon)) {
            // Neighbours are compared with this polygon, not with each other. The angle is in
            // radians: at a limit of 1, faces that meet at a right angle, about 1.57, keep a hard
            // edge. Without the clamp, rounding could push the product of parallel normals above
            // 1, and acos would give NaN and leave that neighbour out.
            C3DTVector<float> sum = flat[polygon];
            for (const uint32_t other : polygonsOfPoint[point])
                if (angle > 0 && other != polygon && getGroup(other) == getGroup(polygon) &&
                    std::acos(std::clamp(Dot(flat[polygon], flat[other]), -1.0, 1.0)) <= angle)
                    sum += flat[other];
            sum.Normalize();
            // One normal per corner, polygon by polygon, in the order of the layer's corners.
            normals.push_back({sum.x, sum.y, sum.z});
        }
    }
    return normals;
}
