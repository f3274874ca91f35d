/*
 * Builds scenes for tests and turns scenes into text that can be compared. MakeFullScene puts
 * objects, materials and keys into one scene, with values that the description below reads back.
 * CSceneDescription first numbers the objects and materials, then writes nodes and materials using
 * these numbers, so that ids given at run time don't matter. LoadScene reads stored bytes into a
 * new scene, which a test can then describe and compare with the first.
 */
#pragma once

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/objects/Patch.h"
#include "3dzor/scene/tree/Primitives.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "tests/zortools/foundation/Streams.h"

#include <initializer_list>
#include <map>
#include <span>
#include <string>
#include <vector>

using Position = C3DTPoint<float>;

inline C3DObject* MakeMesh(std::initializer_list<Position> points, const std::vector<std::vector<int>>& faces) {
    auto* mesh = new C3DObject(new C3DPointList, new C3DFaceList, nullptr);
    for (const Position& point : points) mesh->GetPointList()->Add(point);
    // The faces are created with three corners each, and SetCorners then gives each one its own
    // list, which may be longer.
    mesh->GetFaceList()->SetSize(int(faces.size()), 3);
    CFace face;
    // GetFace points `face` at the list's own face, so what is set through it ends up in the mesh.
    // It returns false behind the last face, which ends the loop.
    for (unsigned i = 0; mesh->GetFaceList()->GetFace(i, face); i++) face.SetCorners(faces[i]);
    return mesh;
}

// With a null parent the node goes directly below the root. The pointer returned lets the caller
// add flags and keys; the node itself belongs to the scene.
inline C3DSceneNode* AddNode(C3DScene& scene, C3DSceneNode* parent, C3DBaseObject* object, const wchar_t* name) {
    auto* node = new C3DSceneNode;
    node->SetName(name);
    node->SetObject(object);
    scene.AddNode(parent, node);
    return node;
}

/// Every kind of object, one of them shown twice, nested and moved; two materials, textures, keys with curves.
inline CRef<C3DScene> MakeFullScene() {
    CRef<C3DScene> scene(new C3DScene);
    scene->SetUnit(UNIT_METER);
    scene->SetScaleFactor(100);
    scene->SetSmoothAngle(0.5f);
    scene->SetFilename(CFileNameSpec(L"/scenes/full.obj", "WAVF"_4cc));

    C3DMaterial* wood = scene->CreateNewMaterial();
    wood->SetName(L"Wood");
    wood->SetDiffuseColor(0, {200, 100, 50, 255});
    // A description reads the colour at the times 0 and 5, the second of which lies between these
    // two keys.
    wood->SetDiffuseColor(10, {0, 100, 50, 255});
    wood->SetTransparencyFactor(0, 0.25f);
    // The cube below is created with the same 77, which ties this texture to it.
    CMaterialMap* texture = wood->AddMaterialMap(L"wood.png", 77, MAP_DIFFUSE, PROJECTION_UV);
    texture->SetAlphaFileName(L"mask.png");
    texture->SetFlag(MAP_IGNORE_ALPHA);
    texture->SetScale(0, {2.0f, 3.0f, 1.0f});
    C3DMaterial* steel = scene->CreateNewMaterial();
    steel->SetName(L"Steel");
    CMaterialMap* bumps = steel->AddMaterialMap(L"bumps.png", unsigned(-1), MAP_BUMP, PROJECTION_PLANAR);
    bumps->SetTranslation(0, {1.0f, 0.0f, 0.0f});
    // Neither this exchange nor the translation has a line of its own in a description. Both show
    // in the matrix that AddMaterial writes for the map.
    bumps->SwapCoordinates(0x24);

    C3DSceneNode* group = AddNode(*scene, nullptr, new C3DGroup, L"Group");
    // The keys of the group also move the cube, the curve and the camera below it, so their
    // positions in the world differ from those stored in them.
    group->CreateKey<C3DVectorKey>(0, kTranslationKey).SetVector({10.0f, 0.0f, 0.0f});
    group->CreateKey<C3DRotateKey>(0, kRotationKey).SetRotation(0.5, {0.0f, 0.0f, 1.0f});

    C3DSceneNode* cube = CreateCube({1.0f, 0.0f, 0.0f}, 2, 2, 2, true, wood->GetMaterialID(), 77);
    scene->AddNode(group, cube);
    // The cube was made with wood throughout. With steel on the first face, one mesh names two
    // materials, and a mix-up of material ids becomes visible.
    cube->GetGeomObject()->GetFaceList()->GetMaterials()[0] = steel->GetMaterialID();
    cube->CreateKey<C3DVectorKey>(0, kScaleKey).SetVector({1.0f, 2.0f, 3.0f});
    cube->CreateKey<C3DVectorKey>(0, kPivotKey).SetVector({0.0f, 0.5f, 0.0f});
    C3DTCBCurve curve;
    curve.tension = 0.5f;
    // Time and class are those of the scale key set above, so the curve goes to that key.
    cube->CreateKey(0, kScaleKey)->SetKeyCurve(curve);
    // The description looks for this number at objects and for the "NOTE" text at nodes, so both
    // kinds of custom data are covered.
    cube->GetBaseObject()->GetCustomData().SetInt("OWNR"_4cc, 5);

    // The instance puts the same object below a second node. Both nodes then show the same number
    // in a description, where a copied cube would get a number of its own.
    C3DSceneNode* instance = AddNode(*scene, nullptr, scene->CreateObjectInstance(cube->GetBaseObject()), L"Instance");
    instance->SetFlag(NODE_HIDDEN, true);
    instance->GetCustomData().SetString("NOTE"_4cc, L"shares the cube");

    auto* curveObject = new C3DCurve;
    curveObject->SetPointList(new C3DPointList);
    for (const Position& point : {Position(0, 0, 0), Position(1, 2, 3)}) curveObject->GetPointList()->Add(point);
    curveObject->SetMaterialID(steel->GetMaterialID());
    AddNode(*scene, group, curveObject, L"Curve");

    auto* patch = new C3DPatch;
    patch->SetPointList(new C3DPointList);
    patch->SetFaceList(new C3DFaceList);
    // The plane only lends its points and faces. It has to be copied by value into lists that the
    // patch already has, since the plane's own lists go with it.
    C3DSceneNode* plane = CreatePlane({}, {0.0f, 0.0f, 1.0f}, 2, 2, 2, 2, false, steel->GetMaterialID(), 0);
    *patch->GetPointList() = *plane->GetGeomObject()->GetPointList();
    *patch->GetFaceList() = *plane->GetGeomObject()->GetFaceList();
    // The plane never joined the scene, so nobody else would delete it.
    delete plane;
    AddNode(*scene, nullptr, patch, L"Patch");

    AddNode(*scene, nullptr, new C3DDummy, L"Dummy");
    AddNode(*scene, nullptr, new C3DLight, L"Light")->SetFlag(NODE_SELECTED, true);
    auto* camera = new C3DCamera;
    camera->SetFov(0.8, 0.6);
    // The target is an object that the scene shows too, so a description can give its number.
    camera->SetTarget(cube->GetBaseObject());
    AddNode(*scene, group, camera, L"Camera")
        ->CreateKey<C3DVectorKey>(0, kTranslationKey)
        .SetVector({0.0f, 0.0f, 5.0f});
    return scene;
}

/// Everything in a scene that a copy must keep, as text: objects and materials are known by the order in which they
/// first appear, and positions can be given as they are in the scene.
class CSceneDescription {
public:
    // The constructor writes the whole text, so the description itself is only needed for the
    // length of this call.
    static std::string Of(const C3DScene& scene, bool inWorld = false) {
        return CSceneDescription(scene, inWorld).m_text;
    }

private:
    CSceneDescription(const C3DScene& scene, bool inWorld) : m_inWorld(inWorld) {
        // With `inWorld`, the scene's settings and the nodes' depths, keys and object numbers are
        // left out. What remains, such as names, flags and world positions, can be compared even
        // if the transforms are spread differently over the nodes.
        if (!inWorld)
            Add("scene", scene.GetUnit(), scene.GetScaleFactor(), scene.GetSmoothAngle(),
                ToUtf8(scene.GetFilename().GetFileName()));
        // All ids must be numbered before the first node is written, since a camera may aim at an
        // object that comes later in the tree.
        std::vector<const C3DSceneNode*> nodes;
        for (CTreeNode* node = scene.GetChildNode(); node; node = CTree::GetNextNode(node))
            nodes.push_back(static_cast<C3DSceneNode*>(node));
        // An id that is already known keeps its first number. In the full scene the group gets 0
        // and the cube 1, and the second node with the cube adds nothing.
        for (const C3DSceneNode* node : nodes)
            if (const C3DBaseObject* object = node->GetBaseObject())
                m_objects.try_emplace(object->GetObjectID(), int(m_objects.size()));
        for (const C3DMaterial* material : WalkMaterials(scene))
            m_materials.try_emplace(material->GetMaterialID(), int(m_materials.size()));
        for (const C3DSceneNode* node : nodes) AddNode(scene, *node);
        for (const C3DMaterial* material : WalkMaterials(scene)) AddMaterial(*material);
    }

    // The unary plus turns a byte into an int, so that it is written as a number and not as a
    // character. Colours and points call this again for each component, and the comma operators
    // keep these in order.
    template <class T> void AddPart(const T& part) {
        if constexpr (std::is_arithmetic_v<T>)
            AppendNumber(m_text, +part);
        else if constexpr (std::is_enum_v<T>)
            AppendNumber(m_text, unsigned(part));
        else if constexpr (std::is_same_v<T, CRGBColor>)
            ((AddPart(+part.r), AddPart(+part.g)), AddPart(+part.b)), AddPart(+part.a);
        else if constexpr (std::is_same_v<T, Position>)
            (AddPart(Round(part.x)), AddPart(Round(part.y))), AddPart(Round(part.z));
        else
            m_text += part;
        m_text += ' ';
    }
    // The fold runs from left to right, so the parts stand in the line as they were passed.
    template <class... Parts> void Add(const Parts&... parts) { (AddPart(parts), ...), m_text += '\n'; }
    // Rounds to thousandths, so small differences from calculating a position another way don't
    // count. Adding 0.0f turns a negative zero into a plain one: -0.0004 rounds to -0 and would
    // otherwise read differently from 0.
    static float Round(float value) { return std::round(value * 1000) / 1000 + 0.0f; }

    void AddKeys(const C3DKeyframable& keys) {
        for (int i = 0; i < keys.GetKeyNbr(); i++) {
            int time;
            const C3DKeyframe* key = keys.GetKeyByIndex(i, &time);
            // A key without a curve gets -1 in place of the tension.
            Add(" key", time, key->GetClassID(), key->GetKeyCurve() ? key->GetKeyCurve()->tension : -1);
            // Keys that aren't matrix keys by class are covered by the line above alone. For the
            // others the matrix is written, which shows their value whatever form they store it
            // in.
            if (const auto* matrix = dynamic_cast<const C3DMatrixKey*>(key))
                for (int column = 0; column < 4; column++) Add("  ", matrix->ToMatrix().GetColumn(column));
        }
    }

    void AddNode(const C3DScene& scene, const C3DSceneNode& node) {
        CString note;
        node.GetCustomData().GetString("NOTE"_4cc, note);
        Add("node", ToUtf8(node.GetName()), node.GetFlags(), ToUtf8(note));
        if (!m_inWorld) Add(" depth", scene.GetNodeDepth(&node)), AddKeys(node);
        const C3DBaseObject* object = node.GetBaseObject();
        // A node may be without an object. Everything below needs one, so the node's text ends
        // here.
        if (!object) return Add(" nothing");
        int owner;
        object->GetCustomData().GetInt("OWNR"_4cc, owner);
        Add(" object", object->GetKindOf(), owner);
        // The constructor numbered the objects of all nodes, so this lookup finds an entry and
        // doesn't add one.
        if (!m_inWorld) Add(" number", m_objects[object->GetObjectID()], object->GetInstanceCount());
        if (const auto* camera = ObjectAs<C3DCamera>(object))
            Add(" camera", camera->GetFovx(), camera->GetFovy(), camera->GetFarClip(),
                camera->GetTarget() && !m_inWorld ? m_objects[camera->GetTarget()->GetObjectID()] : -1);
        if (const auto* curve = ObjectAs<C3DCurve>(object)) Add(" material", GetNumber(curve->GetMaterialID()));
        if (const auto* geom = ObjectAs<C3DGeomObject>(object)) AddGeometry(node, *geom);
        // These objects have no points that could show where they are, so the columns of the
        // node's matrix stand in for them: the axes and the position.
        if (object->GetKindOf() & (OBJECT_CAMERA | OBJECT_LIGHT | OBJECT_DUMMY) && m_inWorld) {
            C4x4TMatrix<float> matrix;
            node.GetNodeTM(0, matrix);
            for (int column = 0; column < 4; column++) Add(" place", Position(matrix.GetColumn(column)));
        }
    }

    void AddGeometry(const C3DSceneNode& node, const C3DGeomObject& geom) {
        // A new matrix changes nothing, so without `inWorld` the points come out as they are
        // stored.
        C4x4TMatrix<float> matrix;
        if (m_inWorld) node.GetNodeTM(0, matrix);
        for (int i = 0; i < geom.GetPointNbr(); i++)
            Add(" point", Position(*geom.GetPointList()->ElementAt(i), matrix));
        // A curve is described here too and may have points without faces.
        if (geom.GetFaceList()) AddFaces(*geom.GetFaceList());
        for (const CChannel* channel : WalkChannels(geom.GetChannels())) {
            Add(" channel", channel->GetType(), channel->GetChannelID());
            C4DPoint value;
            for (int j = 0; j < channel->GetPointList()->GetSize(); j++) {
                // Going through a 4D point lets channels of different value types share this loop.
                // The values are written as stored, also when the points are given in the world.
                channel->GetPointList()->To4DPoint(j, value);
                Add("  value", value.v[0], value.v[1], value.v[2]);
            }
            if (channel->GetFaceList()) AddFaces(*channel->GetFaceList());
        }
    }

    void AddFaces(const CFaceList& faces) {
        for (int i = 0; i < faces.GetSize(); i++) {
            // The materials may only be read if the list has any. Without them each face gets 0.
            Add(" face", faces.GetFlags()[i], faces.HasMaterials() ? GetNumber(faces.GetMaterials()[i]) : 0);
            for (const int corner : faces.GetCorners(i)) AddPart(corner);
        }
        // Add has already ended the face's line, so its corners stand at the start of the next
        // one, before the next face. This break ends the corners of the last face.
        m_text += '\n';
    }

    void AddMaterial(const C3DMaterial& material) {
        // The colour is read at two times, so that a key after the first can have an effect on the
        // text.
        Add("material", GetNumber(material.GetMaterialID()), ToUtf8(material.GetName()), material.GetDiffuseColor(0),
            material.GetDiffuseColor(5), material.GetTransparencyFactor());
        for (const CMaterialMap* map : WalkMaps(material)) {
            Add(" map", map->GetType(), map->GetProjection(), map->GetChannelID(), map->IsFlagSet(MAP_IGNORE_ALPHA),
                ToUtf8(map->GetFileName()), ToUtf8(map->GetAlphaFileName()));
            C4x4TMatrix<float> matrix;
            map->GetMatrix(0, matrix);
            for (int column = 0; column < 4; column++) Add("  ", matrix.GetColumn(column));
        }
    }

    // An id that isn't a material of the scene gives -1, so a lost reference shows in the text.
    // The search, unlike the brackets used for objects, doesn't add an entry.
    int GetNumber(uint32_t material) const {
        const auto found = m_materials.find(material);
        return found == m_materials.end() ? -1 : found->second;
    }

    bool m_inWorld;
    std::string m_text;
    // From the ids given at run time to numbers counted from 0. Both are filled in the constructor
    // before any line that uses them.
    std::map<uint32_t, int> m_objects, m_materials;
};

// An exception from loading goes on to the caller, and the reference then lets go of the half-read
// scene.
inline CRef<C3DScene> LoadScene(std::span<const std::byte> bytes) {
    CRef<C3DScene> scene(new C3DScene);
    Load(*scene, bytes);
    return scene;
}
