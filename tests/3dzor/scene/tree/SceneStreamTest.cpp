/*
 * Checks the binary stream of scenes from three sides: a stored scene must load back the same, the
 * stored bytes must equal records spelled out by hand, and damaged bytes must be refused with an
 * exception instead of breaking the program. The layout tests build what they expect with Bytes,
 * Text and Class and compare it with StoredText. The damage test takes sound bytes, finds places
 * in them with Behind and overwrites them there. Other tests load a stream beside the scene it
 * came from, where ids of objects and materials could clash.
 */
#include "tests/3dzor/scene/TestScenes.h"

#include "3dzor/scene/tree/ParserSceneInfo.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>

namespace {

// What the records consist of, written by hand

template <class... Parts> std::string Bytes(const Parts&... parts) {
    // Numbers go in with the size of their own type and in the byte order of the machine, all else
    // as characters. So the type of each literal counts: 0u adds four bytes, uint16_t(0) two, 0.5f
    // four and 0.25 eight.
    std::string bytes;
    const auto add = [&](const auto& part) {
        if constexpr (std::is_arithmetic_v<std::remove_cvref_t<decltype(part)>>)
            bytes.append(reinterpret_cast<const char*>(&part), sizeof part);
        else
            bytes += part;
    };
    (add(parts), ...);
    return bytes;
}
std::string Text(std::u16string_view text) {
    // The length has one byte, so a text must not exceed 255 characters. On a little-endian
    // machine u"A" gives FF FE FF 01 41 00.
    std::string bytes = Bytes(uint8_t(0xFF), uint16_t(0xFFFE), uint8_t(text.size()));
    for (const char16_t c : text) bytes += Bytes(uint16_t(c));
    return bytes;
}
std::string Class(std::string_view name, uint16_t schema) {
    // This long form introduces a class in a stream. Later objects of the class have a short
    // number in its place, see 0x8002 below.
    return Bytes(uint16_t(0xFFFF), schema, uint16_t(name.size()), name);
}
const std::string kNoData = Bytes("CUS5"_4cc, 0u);

template <class T> std::string StoredText(T& object) {
    // As a string the result can also be a part for Bytes, so that an expectation may contain the
    // stored form of a smaller object, as that for meshes does.
    const auto bytes = Stored(object);
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// The place need not be aligned, hence memcpy. Nothing checks the range: at + 4 must not exceed
// the size.
void Overwrite(std::vector<std::byte>& bytes, size_t at, uint32_t value) { std::memcpy(&bytes[at], &value, 4); }

/// The place behind the first occurrence of a class's name.
size_t Behind(const std::vector<std::byte>& bytes, std::string_view text) {
    // The text has to be there: for a missing one npos + size wraps round to size - 1, a place
    // near the start that means nothing.
    const auto* first = reinterpret_cast<const char*>(bytes.data());
    return std::string_view(first, bytes.size()).find(text) + text.size();
}

// Writes over the name where it stands. Nothing behind it moves, and the length stored in front of
// it stays as it was.
void ReplaceText(std::vector<std::byte>& bytes, std::string_view text, std::string_view other) {
    std::memcpy(&bytes[Behind(bytes, text) - text.size()], other.data(), other.size());
}

}

TEST(SceneStream, BringsEverythingBack) {
    const CRef<C3DScene> scene = MakeFullScene();
    // The root gets a key too, so that its own record is checked and not just those of the nodes
    // below it.
    scene->GetRoot()->CreateKey<C3DVectorKey>(0, kScaleKey).SetVector({2.0f, 2.0f, 2.0f});
    CMaterialMap& wood = *scene->GetMaterialByName(L"Wood")->GetDiffuseMaps(); // but for what maps don't store
    // A loaded map comes without these two, so they are reset first; otherwise the descriptions
    // would differ.
    wood.SetFlag(MAP_IGNORE_ALPHA, false);
    wood.SetAlphaFileName({});
    // Taken before storing, so that it can also show that storing leaves the scene itself
    // unchanged.
    const std::string before = CSceneDescription::Of(*scene);
    const CRef<C3DScene> loaded = LoadScene(Stored(*scene));
    EXPECT_EQ(CSceneDescription::Of(*loaded), before);
    EXPECT_EQ(CSceneDescription::Of(*scene), before);
    EXPECT_EQ(CSceneDescription::Of(*loaded, true), CSceneDescription::Of(*scene, true));
    // What is made from now on gets ids of its own.
    EXPECT_EQ(loaded->GetObjectByID(CRef(new C3DGroup)->GetObjectID()), nullptr);
    EXPECT_EQ(loaded->GetMaterialByID(C3DMaterial().GetMaterialID()), nullptr);
}

TEST(SceneStream, HasTheLayoutOthersRead) {
    const CRef<C3DScene> scene(new C3DScene);
    int data = 0;
    scene->SetParserData(true, "WAVF"_4cc, &data);
    C3DSceneNode* node = AddNode(*scene, nullptr, new C3DDummy, L"A");
    node->SetFlag(NODE_HIDDEN, true);
    // The second node shows the same object, which makes the stream hold both forms of an object's
    // record.
    AddNode(*scene, node, scene->CreateObjectInstance(node->GetBaseObject()), L"B");
    const uint32_t id = node->GetBaseObject()->GetObjectID();
    // The number behind a node's user data tells how its object follows: 0 with class and
    // contents, 1 with just the id of an object that came before. 0x8002 names C3DSceneNode again,
    // as the second class of this stream after CTree.
    EXPECT_EQ(StoredText(*scene),
              Bytes(1u, 1u, uint64_t(0), "WAVF"_4cc, uint8_t(1), kNoData, uint16_t(0), // parser data; no materials
                    Class("CTree", 2), 4u, 1u,                                         // the root, nodes follow
                    3u, Class("C3DSceneNode", 2), 0u, 1u, 0u, Text(u"A"), kNoData,     // no keys, hidden
                    0u, Class("C3DDummy", 1), 0u, id, kNoData, 1u,                     // the object in full
                    3u, uint16_t(0x8002), 0u, 0u, 0u, Text(u"B"), kNoData, 1u, id, 2u, // and by its id
                    0u, 0u, 0u));
    unsigned parserClass;
    scene->GetParserData(parserClass, true); // nobody's to release
}

TEST(SceneStream, KeysHaveTheLayoutOthersRead) {
    // Writes nothing but its keys, so that the expected bytes are free of what a node would add.
    struct CKeys : C3DKeyframable {
        void Serialize(CArchiveEx& archive) { SerializeKeys(archive); }
    } keys;
    const auto id = [](uint32_t valueClass) { return KeyId(valueClass, "NAME"_4cc); };
    const auto start = [&](int time, uint32_t valueClass) { // the time, the id twice, no user data
        return Bytes(time, id(valueClass), id(valueClass), kNoData);
    };
    // The keys are added in the order of their times, 0 to 7, so time and index agree.
    // GetKeyByIndex(7) below relies on that to reach the matrix key.
    keys.AddKey(0, C3DTypeKey<int>(id(" INT"_4cc), -2));
    keys.AddKey(1, C3DTypeKey<unsigned>(id("UINT"_4cc), 2));
    keys.AddKey(2, C3DTypeKey<float>(id("FLOA"_4cc), 0.5f));
    keys.AddKey(3, C3DTypeKey<double>(id("DOUB"_4cc), 0.25));
    keys.AddKey(4, C3DTypeKey<CRGBColor>(id("COLO"_4cc), {1, 2, 3, 4}));
    keys.AddKey(5, C3DVectorKey(id("VECT"_4cc), {1.0f, 2.0f, 3.0f}));
    keys.CreateKey<C3DRotateKey>(6, id("ROTA"_4cc)).SetRotation(0.5, {0.0f, 0.0f, 1.0f});
    C4x4TMatrix<float> matrix;
    // Matrices are written row by row with the translation in the last column, so 7, 8 and 9
    // appear as the fourth, eighth and twelfth number.
    matrix.SetTranslation(7, 8, 9);
    keys.CreateKey<C3DMatrixKey>(7, id("MATR"_4cc)).SetMatrix(matrix);
    // Just the matrix key gets a curve. Its record has "TCB " and five floats where the others
    // have 0u; the tension comes first, the rest are the values of a new curve.
    C3DTCBCurve curve;
    curve.tension = 0.5f;
    keys.GetKeyByIndex(7)->SetKeyCurve(curve);
    // Starts with the number of keys. Each record is the common start, the curve and the value.
    // The angle of the rotation is a double and takes eight bytes, while its axis consists of
    // floats.
    EXPECT_EQ(StoredText(keys),
              Bytes(8u, start(0, " INT"_4cc), 0u, -2, start(1, "UINT"_4cc), 0u, 2u, start(2, "FLOA"_4cc), 0u, 0.5f,
                    start(3, "DOUB"_4cc), 0u, 0.25, start(4, "COLO"_4cc), 0u, "\1\2\3\4", start(5, "VECT"_4cc), 0u, 0u,
                    1.0f, 2.0f, 3.0f, start(6, "ROTA"_4cc), 0u, 0.5, 0u, 0.0f, 0.0f, 1.0f, start(7, "MATR"_4cc),
                    "TCB "_4cc, 0.5f, 0.0f, 0.0f, 25.0f, 25.0f, 1.0f, 0.0f, 0.0f, 7.0f, 0.0f, 1.0f, 0.0f, 8.0f, 0.0f,
                    0.0f, 1.0f, 9.0f, 0.0f, 0.0f, 0.0f, 1.0f));
}

TEST(SceneStream, MaterialsHaveTheLayoutOthersRead) {
    CMaterials table;
    // The 5 comes back as the last number of the record, and the 7 given to the map below stands
    // behind the map's name and settings.
    C3DMaterial* material = table.CreateNewMaterial(5);
    material->SetName(L"Wood");
    // Storing takes MATERIAL_NAME_CHANGED away, so the check of the flags at the end has to come
    // after StoredText.
    material->SetFlags(MATERIAL_UNTINTED | MATERIAL_NAME_CHANGED, true);
    material->AddMaterialMap(L"a.png", 7, MAP_SPECULAR, PROJECTION_PLANAR)->SetAxis(MAP_AXIS_Z);
    // They are set all the same, because the comparison could not notice them in the stream if
    // they had their usual values.
    material->GetSpecularMaps()->SetFlag(MAP_NO_TILING_U); // these two are not stored
    material->GetSpecularMaps()->SetAlphaFileName(L"mask.png");
    EXPECT_EQ(StoredText(table),
              Bytes(uint16_t(1), Class("C3DMaterial", 1), 0u, 0x102u, Text(u"Wood"), 0u, 0u, // no keys, first maps
                    1u, 0u, Text(u"a.png"), 3u, 2u, 2u, 0u, 7u, 0u, 0u, -1, 5u));
    EXPECT_EQ(material->GetFlags(), unsigned(MATERIAL_UNTINTED)) << "changes are told once";
}

TEST(SceneStream, MeshesHaveTheLayoutOthersRead) {
    const CRef<C3DObject> mesh(MakeMesh({{1, 2, 3}}, {}));
    mesh->SetFaceMode(FACE_MODE_TWO_SIDED);
    mesh->SetSmoothAngle(0.5f);
    mesh->SetSmoothMode(_NormalSmoothMode(3));
    mesh->SetGlobalUVWChannel(8);
    mesh->SetGlobalVCChannel(9, 0.25f);
    // Lists and channels stand for themselves here; what is fixed is the frame round them. A list
    // that exists has 1u and its class in front, a missing one is a mere 0u, as in the curve
    // below. The last six numbers are smooth angle, face mode, smooth mode, the two global
    // channels and the factor of the colours.
    EXPECT_EQ(StoredText(*mesh),
              Bytes(0u, mesh->GetObjectID(), kNoData, 1u, Class("C3DFaceList", 1), StoredText(*mesh->GetFaceList()), 1u,
                    Class("C3DPointList", 1), StoredText(*mesh->GetPointList()), StoredText(*mesh->GetChannels()), 0.5f,
                    2u, 3u, 8u, 9u, 0.25f));
    const CRef<C3DCurve> curve(new C3DCurve);
    curve->SetMaterialID(6);
    // Shows the values of an object on which nothing was set: angle -1, both modes 0, no global
    // channels (-1) and factor 1. The curve adds its material at the end.
    EXPECT_EQ(StoredText(*curve), Bytes(0u, curve->GetObjectID(), kNoData, 0u, 0u, StoredText(*curve->GetChannels()),
                                        -1.0f, 0u, 0u, -1, -1, 1.0f, 6u));
}

TEST(SceneStream, KeepsObjectsApartThatHaveOneId) {
    const CRef<C3DScene> scene(new C3DScene);
    AddNode(*scene, nullptr, new C3DLight, L"Light");
    const auto bytes = Stored(*scene);
    const CRef<C3DScene> first = LoadScene(bytes), second = LoadScene(bytes);
    C3DSceneNode* moved = second->GetChildNode();
    // The node goes into the other scene next, so its removal must not delete it.
    second->RemoveNode(moved, false);
    first->AddNode(nullptr, moved);
    // Only this second round decides: if the two lights were taken for one object when written,
    // the second node would come back as an instance of the first.
    const CRef<C3DScene> both = LoadScene(Stored(*first));
    C3DSceneNode* light = both->GetChildNode();
    EXPECT_FALSE(light->GetBaseObject()->IsInstanciated());
    EXPECT_NE(light->GetBaseObject()->GetObjectID(), both->GetRightNode(light)->GetBaseObject()->GetObjectID());
}

TEST(SceneStream, WhatWasReadMeetsAnotherProcess) {
    const auto paint = [](C3DScene& scene, const wchar_t* name) {
        C3DMaterial* const material = scene.CreateNewMaterial();
        material->SetName(name);
        return material->GetMaterialID();
    };
    const CRef<C3DScene> sent(new C3DScene);
    // Two faces on the same three points. The first gets a material in front, the second one at
    // its back, and what is left unset shows that defaults survive.
    const CRef<C3DObject> mesh(MakeMesh({{}, {1.0f, 0.0f, 0.0f}, {0.0f, 1.0f, 0.0f}}, {{0, 1, 2}, {0, 1, 2}}));
    auto* const curve = new C3DCurve;
    auto* const camera = new C3DCamera;
    const unsigned first = paint(*sent, L"First"), second = paint(*sent, L"Second");
    mesh->GetFaceList()->GetMaterials()[0] = first;
    mesh->GetFaceList()->SetBackFaceMaterial(1, second);
    curve->SetMaterialID(second);
    // The target is the mesh itself while the node shows an instance of it. The last check wants
    // the camera to look at the object of the loaded mesh's node.
    camera->SetTarget(mesh.Get());
    AddNode(*sent, nullptr, mesh->Copy(COPY_INSTANCE), L"Mesh");
    AddNode(*sent, nullptr, curve, L"Curve");
    AddNode(*sent, nullptr, camera, L"Camera");

    // The sender's scene stands for what has the same ids here.
    const CRef<C3DScene> loaded = LoadScene(Stored(*sent));
    EXPECT_EQ(sent->GetObjectByID(loaded->GetChildNode()->GetBaseObject()->GetObjectID()), nullptr);
    // Renamed after storing, so the stream still says "First". A face that kept the old id in the
    // joined scene would now be found with the name "Other".
    sent->GetMaterialByID(first)->SetName(L"Other");
    ASSERT_TRUE(sent->AddScene(0, loaded.Get()));
    const C3DSceneNode* node = sent->GetChildNode();
    // Three steps to the right pass the sender's own mesh, curve and camera and end at the loaded
    // mesh; its curve and camera follow it.
    for (int i = 0; i < 3; i++) node = sent->GetRightNode(node);
    const auto nameOf = [&](unsigned id) { return ToUtf8(sent->GetMaterialByID(id)->GetName()); };
    const C3DFaceList& faces = *node->GetGeomObject()->GetFaceList();
    EXPECT_EQ(nameOf(faces.GetMaterials()[0]), "First");
    EXPECT_EQ(faces.GetMaterials()[1], 0u) << "the default material stays what it is";
    EXPECT_EQ(faces.GetBackFaceMaterial(0), C3DFaceList::kNoMaterial);
    EXPECT_EQ(nameOf(faces.GetBackFaceMaterial(1)), "Second");
    const C3DSceneNode* const copiedCurve = sent->GetRightNode(node);
    EXPECT_EQ(nameOf(ObjectAs<C3DCurve>(copiedCurve->GetBaseObject())->GetMaterialID()), "Second");
    EXPECT_EQ(ObjectAs<C3DCamera>(sent->GetRightNode(copiedCurve)->GetBaseObject())->GetTarget(),
              node->GetBaseObject());
}

TEST(SceneStream, RefusesDamage) {
    const CRef<C3DScene> scene = MakeFullScene();
    const auto sound = Stored(*scene);
    // Catches std::runtime_error alone. A different exception leaves the lambda and fails the
    // test, since damage has to be reported in this one way.
    const auto load = [](std::span<const std::byte> bytes) {
        try {
            LoadScene(bytes);
            return true;
        } catch (const std::runtime_error&) {
            return false;
        }
    };
    ASSERT_TRUE(load(sound));
    // Tries each shorter length from 0 to size - 1, so the stream is cut inside each field once.
    for (size_t length = 0; length < sound.size(); length++)
        ASSERT_FALSE(load(std::span(sound).first(length))) << "cut to " << length;

    // Behind the class name come the number of keys and the time of the first key, four bytes
    // each, and then that key's id. So + 0 hits the number, and + 12 a place four bytes into the
    // id.
    const size_t firstNode = Behind(sound, "C3DSceneNode");
    const struct {
        const char* name;
        std::function<void(std::vector<std::byte>&)> damage;
    } cases[] = {
        {"unknown version", [](auto& bytes) { Overwrite(bytes, 0, 2); }},
        {"unknown object class", [](auto& bytes) { ReplaceText(bytes, "C3DGroup", "C3DSloop"); }},
        {"material in place of an object", [](auto& bytes) { ReplaceText(bytes, "C3DCamera", "C3DMaterial"); }},
        {"more keys than bytes", [=](auto& bytes) { Overwrite(bytes, firstNode, 0x10000000); }},
        {"unknown key class", [=](auto& bytes) { Overwrite(bytes, firstNode + 12, "NONE"_4cc); }},
        {"instance of a missing object",
         [&](auto& bytes) {
             // The second node that shows the cube names it by its id.
             const uint32_t reference[] = {1,
                                           scene->GetChildNode(scene->GetChildNode())->GetBaseObject()->GetObjectID()};
             // The record of an instance is a 1 followed by the id, so both are searched as eight
             // bytes. The + 4 below skips the 1 and changes the id alone.
             const auto* first = reinterpret_cast<const std::byte*>(reference);
             const auto found = std::search(bytes.begin(), bytes.end(), first, first + sizeof reference);
             // ASSERT leaves only this lambda. The bytes then stay sound, load, and make the check
             // in the loop fail as well.
             ASSERT_NE(found, bytes.end());
             Overwrite(bytes, size_t(found - bytes.begin()) + 4, 0x12345678);
         }},
    };
    for (const auto& c : cases) {
        auto damaged = sound;
        c.damage(damaged);
        EXPECT_FALSE(load(damaged)) << c.name;
    }

    // Any other change may pass as long as nothing breaks, also when the scene is used.
    for (size_t i = 0; i < sound.size(); i++) {
        // Flips the lowest bit, the highest bit or all of them: 0x02 becomes 0x03, 0x82 or 0xFD.
        for (const int change : {0x01, 0x80, 0xFF}) {
            auto damaged = sound;
            damaged[i] ^= std::byte(change);
            try {
                const CRef<C3DScene> loaded = LoadScene(damaged);
                // Converting and describing go through the loaded scene, so a wrong reference or
                // index that passed the loading would show here.
                loaded->ConvertToGlobalCoordinates();
                CSceneDescription::Of(*loaded);
            } catch (const std::runtime_error&) {
            }
        }
    }
}

TEST(SceneStream, ACopyKeepsTheAxesOfItsProjectedTextures) {
    const CRef<C3DScene> scene(new C3DScene);
    AddNode(*scene, nullptr, new C3DDummy, L"any");
    CMaterialMap& map = *scene->CreateNewMaterial()->AddMaterialMap(L"wood.png", 0, MAP_DIFFUSE, PROJECTION_PLANAR);
    // Moves the axes away from their usual places. The check against the identity makes sure of
    // this, as two untouched matrices would be equal anyway.
    map.SwapCoordinates(1);
    const CRef<C3DScene> loaded = LoadScene(Stored(*CRef(scene->Copy())));
    C4x4TMatrix<float> before, after;
    map.GetMatrix(0, before);
    (*WalkMaterials(*loaded).begin())->GetDiffuseMaps()->GetMatrix(0, after);
    EXPECT_FALSE(before.IsIdentity());
    EXPECT_EQ(after, before);
}

TEST(SceneStream, ObjectsAreToldBeforeAndAfterTheyAreWritten) {
    // Stores no data and notes each call as one character: a bracket for the first announcement
    // and the last farewell, a parenthesis for the others, a dot for the writing.
    struct CListener : C3DObject {
        explicit CListener(std::string& calls) : calls(calls) {}
        void PreSerialize(CArchiveEx&, bool isFirst) override { calls += isFirst ? "[" : "("; }
        void Serialize(CArchiveEx&) override { calls += "."; }
        void PostSerialize(CArchiveEx&, bool isLast) override { calls += isLast ? "]" : ")"; }
        std::string& calls;
    };
    std::string calls;
    const CRef<C3DScene> scene(new C3DScene);
    AddNode(*scene, AddNode(*scene, nullptr, new CListener(calls), L"parent"), new CListener(calls), L"child");
    Stored(*scene);
    // Both objects are announced before the first is written, and the farewells wait until both
    // are written.
    EXPECT_EQ(calls, "[(..)]");
}
