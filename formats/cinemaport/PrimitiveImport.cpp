/*
 * Builds meshes for primitives that a document holds only as parameters. One table ties an object
 * type to its build function and to the keys of its segment counts, and the check, the face
 * estimate and the build all look the object up there. CanBuildPrimitive must have said yes before
 * EstimateFaces or BuildPrimitive is called, as both use the entry without a test. Cones, planes
 * and cylinders are built along y and then turned, while a capsule is given its axis directly.
 */
#include "formats/cinemaport/PrimitiveImport.h"

#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/tree/Primitives.h"
#include "3dzor/scene/tree/SceneNode.h"
#include "formats/cinemaport/Conversions.h"
#include "platform/c4d/Node.h"

namespace cinema {
namespace {

using namespace c4d;

constexpr unsigned kCubeUvChannel = 1, kUvChannel = 0, kMaterial = 0;

// At least 1, so a stored 0 or -5 still gives one segment.
int GetCount(const Node& object, int32_t key) { return std::max(object.Get(key).GetInt(), 1); }
double GetLength(const Node& object, int32_t key) { return object.Get(key).GetReal(); }

/// 0 to 5: +x, -x, +y, -y, +z, -z.
int GetAxis(const Node& object) {
    constexpr int kUp = 2;
    const int axis = object.Has(PRIMITIVE_AXIS) ? object.Get(PRIMITIVE_AXIS).GetInt() : kUp;
    return axis >= 0 && axis < 6 ? axis : kUp;
}

/// Turns a shape that was built along +y to the object's axis.
C3DSceneNode* TurnToAxis(C3DSceneNode* shape, const Node& object, const Matrix& before = {}) {
    // Indexed by GetAxis. After the offset come the images of x, y and z, so the second vector is
    // the axis asked for: in the first entry y goes to +x. All six are rotations without
    // mirroring, which keeps the winding.
    constexpr Matrix kTurns[] = {
        {{}, {0, -1, 0}, {1, 0, 0}, {0, 0, 1}},
        {{}, {0, 1, 0}, {-1, 0, 0}, {0, 0, 1}},
        {},
        {{}, {-1, 0, 0}, {0, -1, 0}, {0, 0, 1}},
        {{}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0}},
        {{}, {1, 0, 0}, {0, 0, -1}, {0, 1, 0}},
    };
    // `before` acts on the points first, then the turn.
    shape->GetGeomObject()->MatrixTransform(ToScene(kTurns[GetAxis(object)] * before));
    return shape;
}

C3DSceneNode* ImportCube(const Node& object) {
    const Vector size = object.Get(CUBE_SIZE).GetVector();
    return CreateCube({}, size.x, size.y, size.z, true, kMaterial, kCubeUvChannel);
}

C3DSceneNode* ImportSphere(const Node& object) {
    const int segments = GetCount(object, SPHERE_SEGMENTS);
    return CreateSphere({}, GetLength(object, SPHERE_RADIUS), segments, segments, true, kMaterial, kUvChannel);
}

C3DSceneNode* ImportCone(const Node& object) {
    const double radius = GetLength(object, CONE_RADIUS), topRadius = GetLength(object, CONE_TOP_RADIUS);
    const double height = GetLength(object, CONE_HEIGHT);
    const unsigned segments = GetCount(object, CONE_SEGMENTS), rows = GetCount(object, CONE_ROWS);
    // A pointed cone starts half its height down, so that it is centred on the origin like the
    // stump below.
    if (topRadius == 0)
        return TurnToAxis(CreateCone({0, -height / 2, 0}, radius, height, segments, rows, true, kMaterial, kUvChannel),
                          object);

    // A cylinder of radius 1 and height 1 has y from -0.5 to 0.5, which the loop uses as the
    // position between the two radii. With radius 100, top radius 50 and height 200, the point (1,
    // 0.5, 0) gets the width 50 and ends at (50, 100, 0).
    C3DSceneNode* stump = CreateCylinder({}, 1, 1, segments, rows, true, true, kMaterial, kUvChannel);
    for (C3DTPoint<float>& p : stump->GetGeomObject()->GetPointList()->GetPoints()) {
        const double width = std::lerp(radius, topRadius, p.y + 0.5);
        p = {p.x * width, p.y * height, p.z * width};
    }
    return TurnToAxis(stump, object);
}

C3DSceneNode* ImportPlane(const Node& object) {
    // x goes to z and z to -x, so what lay along -z ends along +x, while the normal stays at y.
    constexpr Matrix kWidthAlongX{{}, {0, 0, 1}, {0, 1, 0}, {-1, 0, 0}}; // CreatePlane lays it along -z
    return TurnToAxis(CreatePlane({}, {0, 1, 0}, GetLength(object, PLANE_WIDTH), GetLength(object, PLANE_LENGTH),
                                  GetCount(object, PLANE_WIDTH_SEGMENTS), GetCount(object, PLANE_LENGTH_SEGMENTS), true,
                                  kMaterial, kUvChannel),
                      object, kWidthAlongX);
}

C3DSceneNode* ImportCylinder(const Node& object) {
    return TurnToAxis(CreateCylinder({}, GetLength(object, CYLINDER_RADIUS), GetLength(object, CYLINDER_HEIGHT),
                                     GetCount(object, CYLINDER_SEGMENTS), GetCount(object, CYLINDER_ROWS), true, true,
                                     kMaterial, kUvChannel),
                      object);
}

// Halving the axis drops its sign, as +y and -y, 2 and 3, both give 1: a capsule looks the same
// either way round.
C3DSceneNode* ImportCapsule(const Node& object) {
    return CreateCapsule({}, float(GetLength(object, CAPSULE_RADIUS)), float(GetLength(object, CAPSULE_HEIGHT)),
                         GetCount(object, CAPSULE_SEGMENTS), GetCount(object, CAPSULE_RINGS),
                         GetCount(object, CAPSULE_ROWS), GetAxis(object) / 2, C3DFaceList::kNoMaterial);
}

// A key of 0 means that the shape has no such count.
struct CPrimitive {
    int32_t type;
    C3DSceneNode* (*build)(const Node& object);
    int32_t columnsKey = 0, rowsKey = 0, ringsKey = 0;
};

const CPrimitive* FindPrimitive(const Node& object) {
    static constexpr CPrimitive kPrimitives[] = {
        {TYPE_CUBE, ImportCube},
        {TYPE_SPHERE, ImportSphere, SPHERE_SEGMENTS, SPHERE_SEGMENTS},
        {TYPE_CONE, ImportCone, CONE_SEGMENTS, CONE_ROWS},
        {TYPE_PLANE, ImportPlane, PLANE_WIDTH_SEGMENTS, PLANE_LENGTH_SEGMENTS},
        {TYPE_CYLINDER, ImportCylinder, CYLINDER_SEGMENTS, CYLINDER_ROWS},
        {TYPE_CAPSULE, ImportCapsule, CAPSULE_SEGMENTS, CAPSULE_ROWS, CAPSULE_RINGS},
    };
    const auto found = std::ranges::find(kPrimitives, object.GetType(), &CPrimitive::type);
    return found == std::end(kPrimitives) ? nullptr : found;
}

}

bool CanBuildPrimitive(const Node& object) { return FindPrimitive(object); }

// Counts as doubles, since the product can exceed an int. A missing count is 1: a cylinder of 36
// segments and 4 rows gives 2 * 37 * (4 + 1) = 370.
double EstimateFaces(const Node& object) {
    const CPrimitive& primitive = *FindPrimitive(object);
    const auto count = [&](int32_t key) { return double(key ? GetCount(object, key) : 1); };
    return 2 * (count(primitive.columnsKey) + 1) * (count(primitive.rowsKey) + count(primitive.ringsKey));
}

bool IsRicherThanBuilt(const Node& object) {
    // `plain` is the highest value that still adds nothing: 1 for segments, 0 for fillets.
    const auto isAnySet = [&](std::initializer_list<int32_t> keys, int32_t plain) {
        return std::ranges::any_of(keys, [&](int32_t key) { return object.Get(key).GetInt() > plain; });
    };
    switch (object.GetType()) {
    case TYPE_CUBE:
        return isAnySet({CUBE_SEGMENTS_X, CUBE_SEGMENTS_Y, CUBE_SEGMENTS_Z}, 1) || isAnySet({CUBE_FILLET}, 0);
    case TYPE_CONE: return isAnySet({CONE_TOP_FILLET, CONE_FILLET}, 0);
    default: return false;
    }
}

CRef<C3DGeomObject> BuildPrimitive(const Node& object) {
    // The node is a throwaway wrapper. It is emptied before it dies at the end of the function,
    // while `mesh` carries the geometry out.
    const std::unique_ptr<C3DSceneNode> shape(FindPrimitive(object)->build(object));
    if (!shape) return {};
    CRef<C3DGeomObject> mesh(shape->GetGeomObject());
    shape->SetObject(nullptr, false);
    return mesh;
}

}
