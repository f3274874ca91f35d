/*
 * Translates between the data chunks of tags and plain vectors of points, polygons, corner values,
 * weights, ranges and segments. In the newer layout a data chunk starts with a count, followed by
 * arrays or pairs of values; readers go through ReadArray or ReadPairs, writers through StartData,
 * which puts the count first. Old arrays without that count are recognised by their token kind and
 * read separately. Textures differ: they lie in the tag's parameters, or in one old chunk, and
 * lengths there are the reciprocals of the tile counts used here.
 */
#include "platform/c4d/Tags.h"

#include <cmath>

namespace c4d {
namespace {

// The first byte of an array. ReadArray goes by the width that it implies, not by whether the
// numbers are whole.
enum ArrayKind : uint8_t { BITS_16 = 2, BITS_32 = 3, FLOATS = 5, DOUBLES = 6 };

enum TextureKey : int32_t {
    OFFSET_X = 1000,
    OFFSET_Y = 1001,
    LENGTH_X = 1002,
    LENGTH_Y = 1003,
    PROJECTION = 1004,
    SIDE = 1005,
    RESTRICTION = 1006,
    TILED = 1007,
    MATERIAL = 1010,
    POSITION = 1011,
    SIZE = 1012,
    ROTATION = 1013,
    REPEATS_U = 1201,
    REPEATS_V = 1202,
};

// A component of 1 is stored as 32000, which fits the 16 bits of the file.
constexpr float kNormalScale = 32000;
constexpr size_t kCorners = 4;

/// The numbers that fill the rest of the reader.
template <class T> std::vector<T> ReadAll(CByteReader in) {
    std::vector<T> values(in.BytesLeft() / sizeof(T));
    for (T& value : values) value = in.Read<T>();
    return values;
}

/// The array of that rank in a tag's data, which holds `perElement` numbers for each element that the data counts.
template <class T> std::optional<std::vector<T>> ReadArray(const Token* data, size_t rank, size_t perElement = 1) {
    // No value means damaged or missing data, while an empty vector means a count of 0, for which
    // the array is not looked at. Otherwise the bytes behind the kind must match exactly: two
    // polygons with 8 floats each need 2 * 8 * 4 = 64.
    const Token* count = data ? data->FindValue(Token::INT) : nullptr;
    if (!count || count->GetInt() < 0) return {};
    if (count->GetInt() == 0) return std::vector<T>();
    CByteReader in = data->GetValue(Token::ARRAY, rank).GetReader();
    const uint8_t kind = in.U8();
    const size_t size = kind == BITS_16 ? 2 : kind == BITS_32 || kind == FLOATS ? 4 : kind == DOUBLES ? 8 : 0;
    if (size != sizeof(T) || in.BytesLeft() != size_t(count->GetInt()) * perElement * size) return {};
    return ReadAll<T>(in);
}

/// The triples of an array of release 11.
std::optional<std::vector<Triple>> ReadOldTriples(const Token& array) {
    // These arrays have neither a kind byte nor a count beside them; the length alone gives the
    // number of triples, 12 bytes each.
    if (array.bytes.size() % sizeof(Triple) != 0) return {};
    CByteReader in = array.GetReader();
    std::vector<Triple> triples(array.bytes.size() / sizeof(Triple));
    for (Triple& triple : triples) triple = {in.F32(), in.F32(), in.F32()};
    return triples;
}

std::optional<std::vector<Polygon>> ReadOldPolygons(const Token& array) {
    CByteReader in = array.GetReader();
    // The first number tells the width of the corners: 1 for 16 bits, else 32. With 24 bytes
    // behind it, short corners make 24 / 8 = 3 polygons, while long ones are refused because 24 is
    // no multiple of 16.
    const bool isShort = in.U32() == 1;
    const size_t size = kCorners * (isShort ? sizeof(uint16_t) : sizeof(uint32_t));
    if (in.BytesLeft() % size != 0) return {};
    std::vector<Polygon> polygons(in.BytesLeft() / size);
    for (Polygon& polygon : polygons)
        for (int32_t& corner : polygon) corner = isShort ? in.U16() : in.I32();
    return polygons;
}

/// `put(array, element)` appends the numbers of one element.
template <class Element, class Put> Token MakeArray(ArrayKind kind, std::span<const Element> elements, const Put& put) {
    // `put` must write numbers of the width that `kind` stands for, or ReadArray will refuse the
    // array.
    Token array{Token::ARRAY};
    array.Put(kind);
    for (const Element& element : elements) put(array, element);
    return array;
}

/// Starts a tag's data anew and returns its chunk, which has only the count so far.
Token& StartData(Node& tag, int32_t version, size_t count) {
    // A polygon selection keeps its data under the shared id where GetSelection looks; other tags
    // use their own type as the id.
    const int32_t id = tag.GetType() == TAG_POLYGON_SELECTION ? int32_t(CHUNK_SELECTION) : tag.GetType();
    Token* data = tag.GetChunk().Find(id);
    if (!data) data = &tag.GetChunk().Add(Chunk(id)).items.back();
    // Assigning to the token in place keeps its position among the tag's chunks and drops all its
    // old items, including those behind the arrays.
    return *data = Chunk(id, version, Int(int32_t(count)));
}

/// The pairs of values behind the count, as far as both go.
std::vector<std::pair<int32_t, int32_t>> ReadPairs(const Token* data) {
    std::vector<std::pair<int32_t, int32_t>> pairs;
    if (!data || data->items.empty()) return pairs;
    auto item = data->items.begin();
    // A count that is too high is cut to the whole pairs present: a count of 3 with five values
    // behind it gives (6 - 1) / 2 = 2 pairs. A negative count gives none.
    pairs.resize(std::min(size_t(std::max(item->GetInt(), 0)), (data->items.size() - 1) / 2));
    for (auto& [first, second] : pairs) {
        first = (++item)->GetInt();
        second = (++item)->GetInt();
    }
    return pairs;
}

// Serves both directions: a length of 0.25 is 4 tiles and 4 tiles are a length of 0.25. Zero stays
// zero instead of becoming infinite.
double Reciprocal(double value) { return value == 0 ? 0 : 1 / value; }

Texture GetOldTexture(const Node& tag, const Token& data) {
    const auto vector = [&](size_t rank) { return data.GetValue(Token::VECTOR, rank).GetVector(); };
    // Values are told apart by rank within their kind. Side and repeats are not read here and keep
    // the defaults of Texture.
    return {.material = tag.Follow(data.GetValue(Token::BLOCK)),
            .restriction = data.GetValue(Token::STRING).GetText(),
            .projection = Projection(data.GetValue(Token::INT).GetInt()),
            .matrix = Placement{vector(0), vector(1), vector(2)}.ToMatrix(),
            .tilesX = Reciprocal(data.GetValue(Token::REAL, 2).GetReal()),
            .tilesY = Reciprocal(data.GetValue(Token::REAL, 3).GetReal()),
            .offsetX = data.GetValue(Token::REAL, 0).GetReal(),
            .offsetY = data.GetValue(Token::REAL, 1).GetReal()};
}

}

std::optional<std::vector<Vector>> GetPoints(const Node& tag) {
    const Token* data = tag.GetChunk().Find(TAG_POINTS);
    std::vector<Vector> points;
    if (const Token* old = data ? data->FindValue(Token::OLD_FLOATS) : nullptr) {
        const auto triples = ReadOldTriples(*old);
        if (!triples) return {};
        for (const auto& [x, y, z] : *triples) points.push_back({x, y, z});
        return points;
    }
    // Each axis has an array of its own, checked against the same count, so the three have equal
    // lengths once all are there.
    const auto x = ReadArray<double>(data, 0), y = ReadArray<double>(data, 1), z = ReadArray<double>(data, 2);
    if (!x || !y || !z) return {};
    points.resize(x->size());
    for (size_t i = 0; i < points.size(); i++) points[i] = {(*x)[i], (*y)[i], (*z)[i]};
    return points;
}

std::optional<std::vector<Polygon>> GetPolygons(const Node& tag) {
    const Token* data = tag.GetChunk().Find(TAG_POLYGONS);
    if (const Token* old = data ? data->FindValue(Token::OLD_INDICES) : nullptr) return ReadOldPolygons(*old);
    std::vector<Polygon> polygons;
    for (size_t corner = 0; corner < kCorners; corner++) {
        const auto indices = ReadArray<int32_t>(data, corner);
        if (!indices) return {};
        // The arrays of all four corners share one count, so only the first round changes the
        // size.
        polygons.resize(indices->size());
        for (size_t i = 0; i < polygons.size(); i++) polygons[i][corner] = (*indices)[i];
    }
    return polygons;
}

std::optional<std::vector<Triple>> GetUvws(const Node& tag) {
    const Token* data = tag.GetChunk().Find(TAG_UVW);
    if (const Token* old = data ? data->FindValue(Token::OLD_FLOATS) : nullptr) return ReadOldTriples(*old);
    // The count is of polygons, with four pairs of u and v each: 2 polygons give 16 floats and 8
    // triples, whose w is 0.
    const auto values = ReadArray<float>(data, 0, 2 * kCorners);
    if (!values) return {};
    std::vector<Triple> uvws(values->size() / 2);
    for (size_t i = 0; i < uvws.size(); i++) uvws[i] = {(*values)[2 * i], (*values)[2 * i + 1], 0};
    return uvws;
}

std::optional<std::vector<Triple>> GetNormals(const Node& tag) {
    const auto values = ReadArray<int16_t>(tag.GetChunk().Find(TAG_NORMALS), 0, 3 * kCorners);
    if (!values) return {};
    std::vector<Triple> normals(values->size() / 3);
    // Twelve numbers a polygon, three for each corner: number 7 is component 1 of normal 2, and
    // 16000 becomes 0.5.
    for (size_t i = 0; i < values->size(); i++) normals[i / 3][i % 3] = (*values)[i] / kNormalScale;
    return normals;
}

std::optional<std::vector<float>> GetWeights(const Node& tag) {
    return ReadArray<float>(tag.GetChunk().Find(TAG_VERTEX_MAP), 0);
}

bool HasColors(const Node& tag) {
    // The type is checked first, so other tags give false whatever chunks they hold.
    const Token* data = tag.GetType() == TAG_VERTEX_COLORS ? tag.GetChunk().Find(TAG_VERTEX_COLORS) : nullptr;
    return data && data->GetValue(Token::INT).GetInt() > 0;
}

void AddPolygons(Node& object, std::span<const Polygon> polygons) {
    Token& data = StartData(object.Append(TAGS, TAG_POLYGONS), 0, polygons.size());
    // One array for each corner rather than one for each polygon, as GetPolygons reads them.
    for (size_t corner = 0; corner < kCorners; corner++)
        data.Add(MakeArray(BITS_32, polygons, [&](Token& array, const Polygon& each) { array.Put(each[corner]); }));
}

void AddPoints(Node& object, std::span<const Vector> points) {
    Token& data = StartData(object.Append(TAGS, TAG_POINTS), 0, points.size());
    for (const auto axis : {&Vector::x, &Vector::y, &Vector::z})
        data.Add(MakeArray(DOUBLES, points, [&](Token& array, const Vector& point) { array.Put(point.*axis); }));
}

void SetUvws(Node& tag, std::span<const Triple> uvws) {
    const auto put = [](Token& array, const Triple& uvw) { array.Put(uvw[0]), array.Put(uvw[1]); };
    // The count is of polygons, so `uvws` must hold four for each. Ten would give a count of 2
    // with 20 floats, and GetUvws would refuse the tag. The floats go under BITS_32, which has the
    // same width.
    StartData(tag, 4, uvws.size() / kCorners).Add(MakeArray(BITS_32, uvws, put), Bool(false), Bool(false));
}

void SetNormals(Node& tag, std::span<const Triple> normals) {
    const auto put = [](Token& array, const Triple& normal) {
        // Normals of other lengths are scaled to 1: (0, 3, 4) has length 5 and is stored as 0,
        // 19200, 25600. A zero, infinite or NaN normal becomes three zeros, since it has no
        // direction to divide out.
        const double length = std::hypot(double(normal[0]), double(normal[1]), double(normal[2]));
        const bool isDirection = length > 0 && std::isfinite(length);
        for (const float value : normal)
            array.Put(int16_t(isDirection ? std::lround(value / length * kNormalScale) : 0));
    };
    StartData(tag, 0, normals.size() / kCorners).Add(MakeArray(BITS_16, normals, put));
}

void SetWeights(Node& tag, std::span<const float> weights) {
    const auto put = [](Token& array, float weight) { array.Put(weight); };
    StartData(tag, 1, weights.size()).Add(MakeArray(FLOATS, weights, put), Int(8));
}

std::vector<Range> GetSelection(const Token& holder) {
    auto pairs = ReadPairs(holder.Find(CHUNK_SELECTION));
    // Sorting by first index lets one pass compare each range with the last one kept. From (3, 6),
    // (-2, 3) and (5, 9) comes first 0 to 3, then 0 to 6, then 0 to 9. Ranges that only touch,
    // such as 0 to 3 and 4 to 6, stay apart.
    std::ranges::sort(pairs);
    std::vector<Range> ranges;
    for (const auto& [first, last] : pairs) {
        // Drops reversed ranges and those wholly below zero; one that begins below zero is cut to
        // start at 0 further down.
        if (last < std::max(first, 0)) continue;
        if (!ranges.empty() && first <= ranges.back().last)
            ranges.back().last = std::max(ranges.back().last, last);
        else
            ranges.push_back({std::max(first, 0), last});
    }
    return ranges;
}

void SetPolygonSelection(Node& tag, std::span<const Range> ranges) {
    Token& data = StartData(tag, 1, ranges.size());
    for (const Range& range : ranges) data.Add(Int(range.first), Int(range.last));
    // This value makes no pair when read back: with n ranges, ReadPairs finds 2n + 1 values behind
    // the count and halves that to n.
    data.Add(Int(0));
}

std::vector<Segment> GetSegments(const Node& tag) {
    std::vector<Segment> segments;
    // The number of points comes unchecked from the file and may be negative or more than the
    // spline has.
    for (const auto& [points, closed] : ReadPairs(tag.GetChunk().Find(TAG_SEGMENTS)))
        segments.push_back({points, closed != 0});
    return segments;
}

void AddSegments(Node& spline, std::span<const Segment> segments) {
    Token& data = StartData(spline.Append(TAGS, TAG_SEGMENTS), 0, segments.size());
    for (const Segment& segment : segments) data.Add(Int(segment.points), Bool(segment.closed));
}

Texture GetTexture(const Node& tag) {
    // The old chunk wins when it is there. Otherwise parameters that the tag lacks read as zero,
    // so a missing length gives 0 tiles.
    if (const Token* old = tag.GetChunk().Find(CHUNK_OLD_TEXTURE)) return GetOldTexture(tag, *old);
    const Placement placement{tag.Get(POSITION).GetVector(), tag.Get(SIZE).GetVector(), tag.Get(ROTATION).GetVector()};
    return {.material = tag.Follow(tag.Get(MATERIAL)),
            .restriction = tag.Get(RESTRICTION).GetText(),
            .side = Side(tag.Get(SIDE).GetInt()),
            .projection = Projection(tag.Get(PROJECTION).GetInt()),
            .matrix = placement.ToMatrix(),
            .tilesX = Reciprocal(tag.Get(LENGTH_X).GetReal()),
            .tilesY = Reciprocal(tag.Get(LENGTH_Y).GetReal()),
            .repeatsU = tag.Get(REPEATS_U).GetReal(),
            .repeatsV = tag.Get(REPEATS_V).GetReal(),
            .offsetX = tag.Get(OFFSET_X).GetReal(),
            .offsetY = tag.Get(OFFSET_Y).GetReal()};
}

Node& AddTexture(Node& object, const Texture& texture) {
    std::optional<Matrix> shear; // a tag has no place for it
    const Placement placement = Placement::Of(texture.matrix, shear);
    Node& tag = object.Append(TAGS, TAG_TEXTURE);
    tag.Set(OFFSET_X, Real(texture.offsetX));
    tag.Set(OFFSET_Y, Real(texture.offsetY));
    tag.Set(LENGTH_X, Real(Reciprocal(texture.tilesX)));
    tag.Set(LENGTH_Y, Real(Reciprocal(texture.tilesY)));
    tag.Set(PROJECTION, Int(texture.projection));
    tag.Set(SIDE, Int(texture.side));
    tag.Set(RESTRICTION, Text(texture.restriction));
    tag.Set(TILED, Int(1));
    // Without a material the key is left out, and GetTexture then gets null from Follow.
    if (texture.material) tag.Set(MATERIAL, texture.material->MakeLink());
    tag.Set(POSITION, Value(placement.position));
    // With a shear only its diagonal is kept, as the size; the rest of it is lost.
    tag.Set(SIZE, Value(shear ? Vector{shear->x.x, shear->y.y, shear->z.z} : placement.scale));
    tag.Set(ROTATION, Value(placement.rotation));
    tag.Set(REPEATS_U, Real(texture.repeatsU));
    tag.Set(REPEATS_V, Real(texture.repeatsV));
    return tag;
}

}
