/*
 * Reads and changes what an object keeps outside its parameters, above all its placement chunk
 * with position, scale, rotation, visibility and the generator switch. Values there have no keys:
 * they are found by kind and by rank among the values of that kind, so AddObject must write them
 * in the order by which the other functions count. Where a value is missing, getters fall back to
 * a default and setters do nothing. Deformers, indexed tags and indexed chunks are told by fixed
 * lists of ids.
 */
#include "platform/c4d/Object.h"

namespace c4d {
namespace {

// Ranks among the ints of the placement chunk
enum { EDITOR_VISIBILITY, RENDER_VISIBILITY, GENERATOR_OFF, ROTATION_ORDER = 5 };
constexpr int32_t kHeadingPitchBank = 6;

const wchar_t* GetTypeName(int32_t type) {
    switch (type) {
    case TYPE_POLYGON: return L"Polygon";
    case TYPE_INSTANCE: return L"Instance";
    case TYPE_NULL: return L"Null";
    default: return L"";
    }
}

// `rank` counts ints alone, so the vectors and bools between them do not shift it. A placement
// that is absent or ends early gives `missing`.
int32_t GetSetting(const Node& object, size_t rank, int32_t missing) {
    const Token* placement = object.GetChunk().Find(CHUNK_PLACEMENT);
    const Token* value = placement ? placement->FindValue(Token::INT, rank) : nullptr;
    return value ? value->GetInt() : missing;
}

void SetSetting(Node& object, size_t rank, int32_t setting) {
    Token* placement = object.GetChunk().Find(CHUNK_PLACEMENT);
    if (Token* value = placement ? placement->FindValue(Token::INT, rank) : nullptr) *value = Int(setting);
}

}

Node& AddObject(Node& parent, int32_t type, std::wstring_view name, const Placement& placement) {
    Node& object = parent.Append(CHILDREN, type, name);
    // Append took the type as the chunk id, which only a spline keeps; here the others get the id
    // of their class of objects.
    if (type != TYPE_SPLINE)
        object.SetType(type == TYPE_POLYGON ? CHUNK_POINT_OBJECT : CHUNK_OBJECT, type, GetTypeName(type));
    // A top object has no parent node, since `parent` is then the document, and its world matrix
    // is its own.
    const Matrix world = (object.GetParent() ? GetWorldMatrix(parent) : Matrix()) * placement.ToMatrix();
    // The last Int is the sixth and so has the rank of ROTATION_ORDER. The UINT before it is
    // another kind and does not count.
    object.GetChunk().Add(Chunk(CHUNK_PLACEMENT, 9, Value(placement.position), Value(placement.scale),
                                Value(placement.rotation), Int(AS_PARENT), Int(AS_PARENT), Int(0), Bool(false),
                                Value(Vector{1, 1, 1}), Int(0), Value(Vector()), Int(0), Value(world), Bool(false),
                                Bool(false), Int(0, Token::UINT), Int(kHeadingPitchBank)));
    return object;
}

Matrix GetMatrix(const Node& object) {
    const Token* placement = object.GetChunk().Find(CHUNK_PLACEMENT);
    // A third vector implies the first two, so one test covers position, scale and rotation.
    if (!placement || !placement->FindValue(Token::VECTOR, 2)) return {};
    const auto vector = [&](size_t rank) { return placement->GetValue(Token::VECTOR, rank).GetVector(); };
    return Placement{vector(0), vector(1), vector(2)}.ToMatrix();
}

Matrix GetWorldMatrix(const Node& object) {
    Matrix matrix = GetMatrix(object);
    // Ancestors are multiplied on the left: an object in B, itself in A, gets A * B * object.
    for (const Node* parent = object.GetParent(); parent; parent = parent->GetParent())
        matrix = GetMatrix(*parent) * matrix;
    return matrix;
}

bool IsPlacementUnderstood(const Node& object) {
    const Token* placement = object.GetChunk().Find(CHUNK_PLACEMENT);
    return placement && placement->FindValue(Token::VECTOR, 2) && placement->GetValue(Token::UINT).GetInt() == 0 &&
           GetSetting(object, ROTATION_ORDER, kHeadingPitchBank) == kHeadingPitchBank;
}

Visibility GetRenderVisibility(const Node& object) {
    return Visibility(GetSetting(object, RENDER_VISIBILITY, AS_PARENT));
}

void SetVisibility(Node& object, Visibility editor, Visibility render) {
    SetSetting(object, EDITOR_VISIBILITY, editor);
    SetSetting(object, RENDER_VISIBILITY, render);
}

// The file stores the opposite, so 0 or a missing value means on.
bool IsGeneratorOn(const Node& object) { return GetSetting(object, GENERATOR_OFF, 0) == 0; }
void SetGeneratorOn(Node& object, bool on) { SetSetting(object, GENERATOR_OFF, !on); }

bool IsDeformer(int32_t type) {
    constexpr int32_t kDeformers[] = {5108, 5128, 5129, 5131,    5133,    5134,    5145,    5146,
                                      5147, 5148, 5149, 1001003, 1002603, 1008796, 1008982, 1019363};
    return std::ranges::count(kDeformers, type) > 0;
}

void MakePolygonObject(Node& primitive) {
    constexpr int32_t kFirstShapeKey = 1000, kLastShapeKey = 9999; // the others are those of any object
    primitive.SetType(CHUNK_POINT_OBJECT, TYPE_POLYGON, GetTypeName(TYPE_POLYGON));
    primitive.RemoveParameters(kFirstShapeKey, kLastShapeKey);
    SetGeneratorOn(primitive, true);
}

bool IsIndexed(const Node& tag) {
    constexpr int32_t kWithoutArrays[] = {TAG_POINT_SELECTION, TAG_EDGE_SELECTION, TAG_POLYGON_SELECTION,
                                          TAG_VERTEX_COLORS, TAG_JOINT_WEIGHTS};
    const auto hasArray = [](const auto& self, const Token& chunk) -> bool {
        return std::ranges::any_of(chunk.items, [&](const Token& item) {
            // The first byte of an array is its kind, so an array of one byte has no elements.
            return (item.kind == Token::ARRAY && item.bytes.size() > 1) || self(self, item);
        });
    };
    return std::ranges::count(kWithoutArrays, tag.GetType()) > 0 || hasArray(hasArray, tag.GetChunk());
}

void RemoveIndexedChunks(Node& object) {
    constexpr int32_t kIndexedChunks[] = {110117, 110118, 110119, 110128, CHUNK_EDGE_BREAKS, 110133};
    object.GetChunk().items.remove_if([&](const Token& item) {
        return item.kind == Token::CHUNK && std::ranges::count(kIndexedChunks, item.id) > 0;
    });
}

}
