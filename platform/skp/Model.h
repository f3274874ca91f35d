#pragma once

#include "platform/skp/Vector.h"

#include <array>
#include <cstdint>
#include <deque>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

/// SketchUp models, and the files that hold them. Nothing here is shared between two models, so any number of threads
/// may each work on their own.
namespace skp {

/// Links are places in the arrays of the `Model`.
using Index = uint32_t;
constexpr Index kNone = UINT32_MAX;

/// How many definitions may stand inside one another.
constexpr int kDeepestNesting = 250;

using Color = std::array<uint8_t, 4>; ///< red, green, blue, alpha

struct Texture {
    std::shared_ptr<const std::string> picture; ///< the bytes of a file; null when they are missing
    std::wstring fileName;                      ///< may be a path of another machine: never to be opened
    double width = 1, height = 1;               ///< of one tile, in inches

    bool operator==(const Texture&) const = default;
};

enum MaterialType : uint32_t { MATERIAL_COLOR, MATERIAL_TEXTURE, MATERIAL_TINTED_TEXTURE };

struct Material {
    std::wstring name;
    Color color{255, 255, 255, 255};
    MaterialType type = MATERIAL_COLOR;
    double opacity = 1;
    std::optional<Texture> texture{};
    uint32_t tinting = 0; ///< for a tinted texture: the way in which it takes on the colour

    bool operator==(const Material&) const = default;
};

struct Layer {
    std::wstring name;
    bool hidden = false;
};

/// What everything that is drawn has.
struct Element {
    Index material = kNone; ///< none: it inherits one
    Index layer = kNone;    ///< none: the first layer, or that of the placement around it
    bool hidden = false;
    bool smooth = false; ///< of an edge: it is no crease, and shows no line
};

struct Edge : Element {
    Index start = kNone, end = kNone; ///< vertices
    Index curve = kNone;              ///< a number that the edges of one curve share
};

/// An edge as part of a loop.
struct EdgeUse {
    Index edge = kNone;
    bool reversed = false;
};

/// By rows. Vectors are rows too, and stand on its left.
using Matrix3 = std::array<Vector, 3>;

/// How a texture lies on one side of a face.
struct Mapping {
    enum Flags : uint32_t { POSITIONED = 1, PROJECTED = 2 };
    uint32_t flags = 0;
    Matrix3 matrix{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}}; ///< from the texture, in inches, to the face's plane
    Vector direction{};                                ///< of the projection
};

enum Side { FRONT, BACK };

struct Face : Element {
    Index backMaterial = kNone;
    Index mappings = kNone;
    Vector normal{};                    ///< of the front
    std::vector<EdgeUse> corners{};     ///< the outline, counter-clockwise seen from the front, then the holes
    std::vector<uint32_t> holeStarts{}; ///< where among the corners

    Index GetMaterial(Side side) const { return side == FRONT ? material : backMaterial; }
};

/// Three rows of the linear part, the translation, and a divisor of all.
using Transformation = std::array<double, 13>;

/// Shows a definition somewhere.
struct Placement : Element {
    enum Kind : uint32_t { INSTANCE, GROUP, IMAGE };
    Kind kind = INSTANCE;
    Index definition = kNone;
    Transformation transformation{1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 1};
    std::wstring name{};
};

/// The content of the model or of a definition. No edge, face or placement stands in two lists.
struct Entities {
    std::vector<Index> edges, faces, placements;
    size_t annotations = 0; ///< texts, dimensions, guides and sections, of which only the number is kept
};

struct Definition : Element {
    std::wstring name{};
    Placement::Kind kind = Placement::INSTANCE;
    Entities entities{};
};

/// In which lengths are shown; they are inches whatever it says.
enum Unit : int { INCHES, FEET, MILLIMETERS, CENTIMETERS, METERS };

struct Model {
    Entities entities;
    std::deque<Definition> definitions; ///< they stay in place when more are added
    std::vector<Placement> placements;
    std::vector<Face> faces;
    std::vector<Edge> edges;
    std::vector<Vector> vertices;
    std::vector<std::array<Mapping, 2>> mappings; ///< by `Side`
    std::vector<Material> materials;
    std::vector<Layer> layers;
    Index firstLayer = kNone;
    std::optional<Unit> unit;
    size_t lostMaterials = 0; ///< of which the file holds no more than the name

    /// The vertex at which the loop enters the edge, and that at which it leaves it.
    Index GetStart(const EdgeUse& use) const { return use.reversed ? edges[use.edge].end : edges[use.edge].start; }
    Index GetEnd(const EdgeUse& use) const { return GetStart({use.edge, !use.reversed}); }
    /// By itself or by its layer. What is `placed` by a group or component and lies on the first layer, shows wherever
    /// the placement does.
    bool IsHidden(const Element& element, bool placed) const;
};

/// The edges that none of the faces uses. A round face's rim is stored as a curve, too, but goes with its face.
std::vector<Index> GetFreeEdges(const Model& model, const Entities& entities);

/// The curves among these edges, each as its vertices from head to tail; a closed one repeats its first. One whose
/// edges don't hang together comes in several pieces.
std::vector<std::vector<Index>> GetCurves(const Model& model, std::span<const Index> freeEdges);

/// How many of them belong to no curve.
size_t CountLooseEdges(const Model& model, std::span<const Index> freeEdges);

/// All definitions, each behind those that it places. Nothing when one contains itself or the nesting is too deep.
std::optional<std::vector<Index>> OrderDefinitions(const Model& model);

}
