/*
 * Holds the scene under construction and makes what goes into it: transformations, nodes,
 * materials, textures and primitive meshes. Fields reach the matrix and primitive functions
 * through a callback that looks them up by name, which lets one function serve several node
 * classes. Most additions are paid through Spend, from an allowance that AllowForFile raises; when
 * it runs out, an exception ends the building. What is left out is either warned of or collected
 * by name until the scene is detached.
 */
#include "formats/formatpack/vrml/building/VrmlScene.h"

#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/tree/Primitives.h"
#include "formats/common/MeshBuilding.h"

#include <cmath>
#include <memory>

namespace {

using Matrix = C4x4TMatrix<float>;

// About what they take in memory
constexpr size_t kNodeBytes = 1500, kMaterialBytes = 1000, kFaceBytes = 40;

// A field that the node lacks gives the identity. With a sign of -1 the result undoes the move
// made with 1.
Matrix MakeMove(std::span<const float> offset, float sign) {
    Matrix matrix;
    if (!offset.empty()) matrix.SetTranslation(sign * offset[0], sign * offset[1], sign * offset[2]);
    return matrix;
}

// The field has the axis first and the angle fourth, while SetRotation wants the angle first.
Matrix MakeTurn(std::span<const float> rotation, float sign) {
    Matrix matrix; // which turns clockwise, and VRML the other way
    if (!rotation.empty()) matrix.SetRotation(-sign * rotation[3], rotation[0], rotation[1], rotation[2]);
    return matrix;
}

enum Part : size_t { SIDES, TOP, BOTTOM };

/// Of a cone or cylinder along y.
Part GetPart(const C3DGeomObject& object, size_t face) {
    // A face is a lid when its corners all have exactly the same height, and the sign of that
    // height tells which. This needs an object centred on the origin: a cylinder of height 2 has
    // its lids at 1 and -1.
    const auto points = object.GetPointList()->GetPoints();
    const std::span corners = object.GetFaceList()->GetCorners(face);
    const float y = points[size_t(corners[0])].y;
    const bool isLid = std::ranges::all_of(corners, [&](int corner) { return points[size_t(corner)].y == y; });
    return !isLid ? SIDES : y > 0 ? TOP : BOTTOM;
}

void RemoveOtherParts(C3DGeomObject& object, const VrmlParts& parts) {
    C3DFaceList& faces = *object.GetFaceList();
    // In the order of Part, whose values are the indices.
    const bool isShown[] = {parts.sides, parts.top, parts.bottom};
    // Faces are only marked here and removed together afterwards, so the numbers hold while the
    // loop runs.
    for (size_t face = 0; face < size_t(faces.GetSize()); face++)
        if (!isShown[GetPart(object, face)]) faces.GetFlags()[face] |= FACE_INVALID;
    const CGeomInfo info(&object);
    faces.Clean(&info);
}

/// Parts that have none of their own get the first material.
void BindToParts(C3DGeomObject& object, const CVrmlNode& node, std::span<const uint32_t> materials) {
    // Indexed by face: the first one, the top, takes the fifth material.
    constexpr size_t kCubeParts[] = {4, 3, 1, 2, 0, 5}; // top, right, back, left, front, bottom, as CreateCube has them
    const std::span<uint32_t> ofFaces = object.GetFaceList()->GetMaterials();
    for (size_t face = 0; face < ofFaces.size(); face++) {
        const size_t part = node.Is("Cube") ? kCubeParts[face] : GetPart(object, face);
        // Moves the cone's bottom from 2 to 1, right behind the sides.
        const size_t place = node.Is("Cone") && part == BOTTOM ? 1 : part; // it has no top
        // A cylinder with two materials has the second on its top; its bottom would need a third
        // and falls back to the first. There must be at least one.
        ofFaces[face] = materials[place < materials.size() ? place : 0];
    }
}

// Class names can come from the file, so their length is limited. Names that agree in the first 80
// characters become one entry in the sets below.
CString GetShownName(const CVrmlNode& node) {
    constexpr size_t kLongestName = 80;
    return FromNarrowText(node.nodeClass->name.substr(0, kLongestName));
}

}

Matrix GetVrmlMatrix(const GetVrmlReals& get) {
    Matrix matrix;
    if (const auto numbers = get("matrix"); !numbers.empty()) {
        // The numbers come row by row and are stored transposed: the thirteenth, with i = 12, goes
        // to m[0][3]. There must be no more than 16.
        for (size_t i = 0; i < numbers.size(); i++) matrix.m[i % 4][i / 4] = numbers[i];
        return matrix;
    }
    // The two names belong to different node classes; a name that the node lacks changes nothing.
    for (const auto factors : {get("scale"), get("scaleFactor")})
        if (!factors.empty()) matrix.SetScale(factors[0], factors[1], factors[2]);
    const auto center = get("center"), orientation = get("scaleOrientation");
    // The factor on the right acts first: to the centre, into the scale's axes, scale, back out,
    // rotate, away from the centre, translate. With a centre of 1 and a scale of 2 along x, 3
    // becomes 2, then 4, then 5. Missing fields are identities, so a plain Translation or Rotation
    // passes through the same product.
    return MakeMove(get("translation"), 1) * MakeMove(center, 1) * MakeTurn(get("rotation"), 1) *
           MakeTurn(orientation, 1) * matrix * MakeTurn(orientation, -1) * MakeMove(center, -1);
}

Matrix GetVrmlTextureMatrix(const GetVrmlReals& get, VrmlVersion version) {
    // Unlike the function above, this one doesn't look for empty fields: the callback must give
    // two numbers each for translation, centre and scale, and one for the rotation.
    const auto offset = get("translation"), center = get("center");
    Matrix move, fromCenter, toCenter, scale, turn;
    move.SetTranslation(offset[0], offset[1], 0);
    fromCenter.SetTranslation(-center[0], -center[1], 0);
    toCenter.SetTranslation(center[0], center[1], 0);
    turn.SetRotation(-get("rotation")[0], 0, 0, 1);
    // The order matters: with a move of 1, a scale of 2 and no centre or turn, a coordinate of 1
    // becomes 1 * 2 + 1 = 3 in VRML 1.0, but (1 + 1) * 2 = 4 in VRML 97.
    const auto factors = get(version == VRML_1 ? "scaleFactor" : "scale");
    scale.SetScale(factors[0], factors[1], 1);
    // The versions go through them in opposite orders.
    return version == VRML_1 ? move * toCenter * turn * scale * fromCenter
                             : fromCenter * scale * turn * toCenter * move;
}

CVrmlScene::CVrmlScene(CIoOptions& log) : m_scene(C3DScene::Create()), m_warnings(log) {
    m_scene->SetUnit(UNIT_METER);
    m_scene->SetScaleFactor(C3DScene::GetUnitFactor(UNIT_METER));
    m_scene->SetUnitUncertain();
}

// Adds to the 256 MB that a scene starts with, so a file of 1 MB brings the total to 512 MB.
// Lengths of several files add up.
void CVrmlScene::AllowForFile(uint64_t length) { m_allowance += 256 * length; }

// Comparing first keeps the unsigned allowance from wrapping round. A request that is refused
// takes nothing from it.
void CVrmlScene::Spend(size_t bytes) {
    if (bytes > m_allowance) throw CVrmlError{LoadStringW(VRML_TOO_LARGE), true};
    m_allowance -= bytes;
}

void CVrmlScene::LeaveOut(const CVrmlNode& node) {
    Spend(kNodeBytes);
    Warn(VRML_NODES_LEFT_OUT, GetShownName(node));
}

void CVrmlScene::PassOver(const CVrmlNode& node) {
    Spend(kNodeBytes);
    m_passedOver.insert(GetShownName(node));
}

// Makes entries such as "Viewpoint.jump"; being in a set, one is kept however often the field
// occurs.
void CVrmlScene::PassOver(const CVrmlNode& node, std::string_view field) {
    m_passedOver.insert(GetShownName(node) + L'.' + FromNarrowText(field));
}

void CVrmlScene::PassOverName(std::string_view name) {
    Spend(name.size() * sizeof(wchar_t));
    m_otherNames.insert(FromNarrowText(name));
}

// The node is added before it is paid for: it takes the object, which thus has an owner when Spend
// throws.
C3DSceneNode* CVrmlScene::AddNode(C3DSceneNode* parent, C3DBaseObject* object, const CString& name) {
    C3DSceneNode* node = AddNamedNode(*m_scene, parent, object, name);
    Spend(kNodeBytes + name.Str().size() * sizeof(wchar_t));
    return node;
}

// One infinite or undefined number is enough to drop the whole matrix; the node then gets no key.
void CVrmlScene::SetMatrix(C3DSceneNode& node, const Matrix& matrix) {
    const auto isFinite = [](const auto& row) {
        return std::ranges::all_of(row, [](float number) { return std::isfinite(number); });
    };
    if (std::ranges::all_of(matrix.m, isFinite))
        node.AddKey(0, C3DMatrixKey(matrix));
    else
        Warn(VRML_BAD_MATRIX);
}

C3DMaterial& CVrmlScene::AddMaterial(std::string_view name) {
    Spend(kMaterialBytes + name.size() * sizeof(wchar_t));
    C3DMaterial& material = AddMatteMaterial(*m_scene);
    material.SetName(FromNarrowText(name));
    return material;
}

CMaterialMap* CVrmlScene::AddTexture(C3DMaterial& material, const CString& file, unsigned channel) {
    Spend(file.Str().size() * sizeof(wchar_t));
    return material.AddMaterialMap(file, channel, MAP_DIFFUSE, PROJECTION_UV);
}

C3DBaseObject* CVrmlScene::CreatePrimitive(const CVrmlNode& node, const GetVrmlReals& get, const VrmlParts& parts,
                                           std::span<const uint32_t> materials) {
    // The list must not be empty. Its first material goes on the whole mesh, and BindToParts may
    // replace it face by face.
    const uint32_t material = materials.front();
    constexpr int kSegments = 16;
    constexpr float kSmoothAngle = 0.8f; // joins the segments, but not the sides and the lids
    // A class declared in a file may bear the name of a primitive without having its fields.
    if (!node.nodeClass->isBuiltIn) return nullptr;
    const C3DTPoint<float> origin(0, 0, 0);
    // Owns the node that comes with the mesh, so it is freed on return and also when Spend throws.
    std::unique_ptr<C3DSceneNode> made;
    if (node.Is("Box")) {
        const auto size = get("size");
        made.reset(CreateCube(origin, size[0], size[1], size[2], false, material, 0));
    } else if (node.Is("Cube")) {
        made.reset(CreateCube(origin, get("width")[0], get("height")[0], get("depth")[0], false, material, 0));
    } else if (node.Is("Sphere")) {
        made.reset(CreateSphere(origin, get("radius")[0], kSegments, kSegments, false, material, 0));
    } else if (node.Is("Cylinder")) {
        made.reset(CreateCylinder(origin, get("radius")[0], get("height")[0], kSegments, 1, true, false, material, 0));
    } else if (node.Is("Cone")) {
        const float height = get("height")[0];
        // A cone is built up from its base, which therefore goes half the height below the origin:
        // a height of 2 reaches from -1 to 1.
        made.reset(CreateCone({0, -height / 2, 0}, get("bottomRadius")[0], height, kSegments, 1, false, material, 0));
    } else {
        return nullptr;
    }
    Spend(kFaceBytes * size_t(made->GetGeomObject()->GetFaceNbr()));
    // Has to come before parts are removed, because the table for cubes relies on the original
    // face numbers.
    if (materials.size() > 1 && !node.Is("Sphere")) BindToParts(*made->GetGeomObject(), node, materials);
    if (!parts.sides || !parts.top || !parts.bottom) RemoveOtherParts(*made->GetGeomObject(), parts);
    if (material != 0 && m_scene->GetMaterialByID(material)->GetDiffuseMaps()) Warn(VRML_TEXTURED_PRIMITIVE);
    made->GetGeomObject()->SetSmoothAngle(kSmoothAngle);
    // This reference is the caller's. Without it the mesh would go when `made` releases its node.
    made->GetBaseObject()->AddRef();
    return made->GetBaseObject();
}

// The table only grows, and new places start at -1; the old ones are -1 because borrowers restore
// them. A later call that enlarges the table can move it, so a span must not be kept across calls.
std::span<int> CVrmlScene::GetPlaces(size_t count) {
    if (m_places.size() < count) m_places.resize(count, -1);
    return {m_places.data(), count};
}
