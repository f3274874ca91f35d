#pragma once

#include "platform/c4d/Node.h"

/// The data of tags. Readers give nothing for a tag whose counts and arrays disagree; whether it fits its object, and
/// whether indices are in range, is for the caller to check. Writers add a tag behind the object's others.
namespace c4d {

/// A triangle has its last corner twice.
using Polygon = std::array<int32_t, 4>;
constexpr size_t CountCorners(const Polygon& polygon) { return polygon[2] == polygon[3] ? 3 : 4; }

using Triple = std::array<float, 3>;

std::optional<std::vector<Vector>> GetPoints(const Node& tag);
std::optional<std::vector<Polygon>> GetPolygons(const Node& tag);
/// Four for each polygon. v runs downwards.
std::optional<std::vector<Triple>> GetUvws(const Node& tag);
std::optional<std::vector<Triple>> GetNormals(const Node& tag);
/// One for each point.
std::optional<std::vector<float>> GetWeights(const Node& tag);
/// Whether the tag gives points colours.
bool HasColors(const Node& tag);

/// Polygons and then points are an object's last tags.
void AddPolygons(Node& object, std::span<const Polygon> polygons);
void AddPoints(Node& object, std::span<const Vector> points);

// Data for a tag that is already there, in place of what it has; its name and all else stay.
/// Files have no place for w.
void SetUvws(Node& tag, std::span<const Triple> uvws);
void SetNormals(Node& tag, std::span<const Triple> normals);
void SetWeights(Node& tag, std::span<const float> weights);

struct Range {
    int32_t first, last;
    bool operator==(const Range&) const = default;
};
/// What the chunk of a tag or another one selects: ascending, apart from one another and without negative indices.
std::vector<Range> GetSelection(const Token& holder);
inline std::vector<Range> GetSelection(const Node& tag) { return GetSelection(tag.GetChunk()); }
void SetPolygonSelection(Node& tag, std::span<const Range> ranges);

struct Segment {
    int32_t points;
    bool closed;
};
std::vector<Segment> GetSegments(const Node& tag);
void AddSegments(Node& spline, std::span<const Segment> segments);

enum Projection : int32_t { SPHERICAL, CYLINDRICAL, FLAT, CUBIC, FRONTAL, SPATIAL, UVW, SHRINK_WRAP, CAMERA };
enum Side : int32_t { BOTH_SIDES, FRONT, BACK };

/// A texture tag: lays a material on an object and on those below it.
struct Texture {
    Node* material = nullptr;
    std::wstring restriction{}; ///< name of a polygon selection
    Side side = BOTH_SIDES;
    Projection projection = UVW;
    Matrix matrix = Placement{{}, {100, 100, 100}, {}}.ToMatrix(); ///< its axes reach half way across the picture
    double tilesX = 1, tilesY = 1;
    double repeatsU = 0, repeatsV = 0; ///< how often the picture is shown; 0: without end
    double offsetX = 0, offsetY = 0;   ///< where the first one starts
};
Texture GetTexture(const Node& tag);
Node& AddTexture(Node& object, const Texture& texture);

}
