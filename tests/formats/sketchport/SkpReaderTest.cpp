/*
 * Builds small skp models in memory, sends each through a file with ReadModel, and checks the
 * scene that comes back, or the result code and log where something was dropped or refused. The
 * model, result and importLog members are shared state: ReadModel writes the model as it stands at
 * that moment, so a test may go on adding to it between two reads. A plain Square() is 10 wide
 * with its point 1 at (10, 0, 0), which the expected coordinates rest on.
 */
#include "3dzor/mesh/math/Geometry.h"
#include "tests/formats/sketchport/SkpTest.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/threads/ThreadMarks.h"

using testing::HasSubstr;

TEST_F(SkpTest, GroupsAreNamedCollapsedAndPlaced) {
    AddFace(top);
    // Outer holds nothing but Inner, and Inner one face, so the pair collapses into a single node
    // with the inner name.
    AddFace(AddGroup(AddGroup(top, L"Outer", 100, 2), L"Inner", 5));
    // Neither of these groups holds geometry, so neither gets a node in the tree below.
    AddGroup(AddGroup(top, L"Empty"));
    // Full gets a mesh and a curve, which need a node each, so this chain stays nested where Outer
    // and Inner collapsed.
    skp::Entities& full = AddGroup(AddGroup(top), L"Full");
    AddFace(full);
    AddCurve(full, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {1, 1, 1}});
    const skp::Index chair = AddDefinition(L"Chair");
    AddFace(model.definitions[chair].entities);
    // Each of the first three rows gives one coordinate, then come the offset and a common
    // divisor. Point (10, 0, 0) lands at y = 2 * 10 / 2 = 10 and z = 6 / 2 = 3.
    AddInstance(top, chair).transformation = {0, -2, 0, 2, 0, 0, 0, 0, 2, 0, 0, 6, 2};
    AddInstance(top, chair).name = L"Throne";
    model.unit = skp::FEET;

    const CRef<C3DScene> scene = ReadModel();
    ASSERT_TRUE(scene);
    ASSERT_EQ(Tree(*scene), "Chair, Default, Group 2 (Full (Full, Full)), Inner, Throne");
    const std::vector<C3DSceneNode*> nodes = Meshes(*scene);
    // Two instances of one definition must share the geometry object, not hold equal copies. The
    // indices follow the order of the tree above, counting meshes only.
    EXPECT_EQ(nodes[0]->GetGeomObject(), nodes[4]->GetGeomObject());
    EXPECT_EQ(PointInWorld(*nodes[0], 1), C3DTPoint<float>(0, 10, 3));
    // The placements of the collapsed groups are combined: 100 + 2 * (5 + 10) = 130.
    EXPECT_EQ(PointInWorld(*nodes[3], 1), C3DTPoint<float>(130, 0, 0));
    EXPECT_EQ(scene->GetRightNode(nodes[2])->GetGeomObject()->GetPointNbr(), 4);
    EXPECT_EQ(nodes[0]->GetGeomObject()->GetFaceMode(), FACE_MODE_TWO_SIDED);
    // The unit changes to feet but coordinates stay in inches, hence a scale factor of 2.54
    // centimetres.
    EXPECT_EQ(scene->GetUnit(), UNIT_FOOT);
    EXPECT_NEAR(scene->GetScaleFactor(), 2.54, 1e-6);
    EXPECT_EQ(Warnings(importLog), "");
}

TEST_F(SkpTest, MaterialsAndHidingAreInherited) {
    const skp::Index own = AddMaterial(L"Own"), red = AddMaterial(L"Red"), blue = AddMaterial(L"Blue");
    // The flag hides a layer. The first layer is hidden too, which matters only for what lies
    // directly in the model, such as the face that becomes ~Default.
    model.layers = {{L"Layer0", true}, {L"Off", true}, {L"On"}};
    model.firstLayer = 0;
    const skp::Index part = AddDefinition(L"Part");
    AddFace(model.definitions[part].entities); // on the first layer: shown with its component
    AddFace(model.definitions[part].entities, Square(10), own).layer = 1;
    AddFace(top, Square(), own);
    skp::Entities& group = AddGroup(top, L"Blue");
    // The group's placement is the last one only until the AddInstance calls below append their
    // own.
    model.placements.back().material = blue;
    model.placements.back().layer = 2;
    AddInstance(group, part, red);
    AddInstance(group, part);
    AddInstance(group, part, red).layer = 1;

    const CRef<C3DScene> scene = ReadModel();
    ASSERT_TRUE(scene);
    // Shown and hidden faces of one definition become separate meshes. The third instance lies on
    // the hidden layer, which marks its meshes and not the node above them.
    ASSERT_EQ(Tree(*scene), "Blue (Part (Part, ~Part), Part (Part, ~Part), Part (~Part, ~Part)), ~Default");
    std::string colors;
    for (const C3DSceneNode* node : Meshes(*scene)) {
        const C3DFaceList& faces = *node->GetGeomObject()->GetFaceList();
        ASSERT_EQ(faces.GetSize(), 1);
        colors += " " + ToUtf8(scene->GetMaterialByID(faces.GetMaterials()[0])->GetName());
    }
    // The nearest paint wins: a face's own, then that of its instance, then that of the group. The
    // second instance has none, so its unpainted face turns blue.
    EXPECT_EQ(colors, " Red-0 Own-0 Blue-0 Own-0 Red-0 Own-0 Own-0");
}

TEST_F(SkpTest, AFacePaintedOnItsBackAloneIsTurnedRound) {
    const skp::Index brick = AddTexture(L"Brick", L"brick.png", png), red = AddMaterial(L"Red");
    AddFace(top, Square(), skp::kNone, brick);
    AddFace(top, Square(20), skp::kNone, red);
    // The hole goes into the red face, so turning is also checked on a face that is split into
    // triangles.
    AddHole(top, Square(22, 2, 3));
    AddFace(top, Square(40), red, brick);

    const CRef<C3DScene> scene = ReadModel();
    ASSERT_TRUE(scene);
    const C3DGeomObject& object = *Meshes(*scene).at(0)->GetGeomObject();
    const C3DFaceList& faces = *object.GetFaceList();
    const std::span<const C3DTPoint<float>> points = std::as_const(*object.GetPointList()).GetPoints();
    for (int face = 0; face < faces.GetSize(); face++) {
        // The last face alone has paint on both sides, so it keeps its direction and its back
        // material. The others end up with their paint in front and none behind.
        const bool isTurned = face < faces.GetSize() - 1;
        EXPECT_EQ(GetPolygonNormal(faces.GetCorners(face), points, true).z, isTurned ? -1 : 1) << face;
        EXPECT_EQ(faces.GetBackFaceMaterial(face) == C3DFaceList::kNoMaterial, isTurned) << face;
    }
    const C3DMaterial& front = *scene->GetMaterialByID(faces.GetMaterials()[0]);
    const auto& channel =
        static_cast<CUVWChannel&>(*object.GetChannelByID(front.GetDiffuseMaps()->GetChannelID(), CHANNEL_UVW));
    // Corners are looked up separately in the mesh and in the channel, as the two lists index
    // different points. The picture is 20 high and v runs the other way, so y = 10 gives 0.5.
    const int corner = faces.GetCorners(0)[0];
    EXPECT_FLOAT_EQ(channel.GetUVWPointList()->GetPoints()[channel.GetUVWFaceList()->GetCorners(0)[0]].v,
                    1 - points[corner].y / 20);
    EXPECT_EQ(Warnings(importLog), "");

    CSceneExportOptions options;
    ASSERT_TRUE(
        C3DIo(CFileNameSpec(folder.File("model.obj"), 0), FILE_PARSER_SILENT).Save(false, scene.Get(), &options));
    // The face painted on both sides is what the OBJ file cannot hold in full.
    EXPECT_THAT(Warnings(options), HasSubstr("on the backs of faces"));
}

TEST_F(SkpTest, PolygonsAndTrianglesShowAnInheritedTextureAlike) {
    skp::Entities& group = AddGroup(top);
    model.placements.back().material = AddTexture(L"Brick", L"brick.png", png);
    AddFace(group, Square(20));
    AddFace(group);
    // The hole forces this face into triangles, while the one before stays a polygon.
    AddHole(group, Square(2, 2, 3));
    AddFace(group, Square(40)).mappings = 0;
    model.mappings.push_back({skp::Mapping{skp::Mapping::POSITIONED, {}}, {}}); // gives no coordinates in front

    const CRef<C3DScene> scene = ReadModel();
    ASSERT_TRUE(scene);
    const C3DGeomObject& object = *Meshes(*scene).at(0)->GetGeomObject();
    const C3DFaceList& faces = *object.GetFaceList();
    // One polygon, eight triangles and one polygon: the outline and hole have 8 corners, and
    // joining the hole adds 2 more, so 10 - 2 = 8 triangles.
    ASSERT_EQ(faces.GetSize(), 1 + 8 + 1);
    for (const unsigned id : {1, 2}) {
        const auto* channel = static_cast<CUVWChannel*>(object.GetChannelByID(id, CHANNEL_UVW));
        ASSERT_TRUE(channel);
        // Channel 1 serves the fronts and channel 2 the backs. Face 9 has the mapping without
        // coordinates in front, so only its back is valid.
        EXPECT_EQ(channel->GetUVWFaceList()->IsValid(9), id == 2);
        for (int face = 0; face < 9; face++) {
            const unsigned material = id == 1 ? faces.GetMaterials()[face] : faces.GetBackFaceMaterial(face);
            EXPECT_EQ(scene->GetMaterialByID(material)->GetDiffuseMaps()->GetChannelID(), id);
            for (size_t i = 0; i < faces.GetCorners(face).size(); i++) {
                const C3DTPoint<float> point = object.GetPointList()->GetPoints()[faces.GetCorners(face)[i]];
                const CUVWPoint uv =
                    channel->GetUVWPointList()->GetPoints()[channel->GetUVWFaceList()->GetCorners(face)[i]];
                // The picture covers 5 by 20 inches, so x = 20 gives u = 4 and y = 10 gives v =
                // 0.5.
                EXPECT_FLOAT_EQ(uv.u, point.x / 5);
                EXPECT_FLOAT_EQ(uv.v, 1 - point.y / 20);
            }
        }
    }
    EXPECT_THAT(Warnings(importLog), HasSubstr("no valid position: 1"));
}

TEST_F(SkpTest, TexturesLieInAFolderThatGoesWithTheScene) {
    // Only the last part of a stored path is used, so no name leads out of the folder, and the
    // number keeps the two brick pictures apart. The extension follows the content where it is
    // recognised, so JPEG data stored as photo.bmp gets .jpg.
    const struct {
        const wchar_t *stored, *material, *file;
        std::string picture;
    } cases[] = {
        {L"C:\\maps\\brick.png", L"A-1", L"brick-1.png", png},
        {L"../../brick.png", L"B-2", L"brick-2.png", png + "2"},
        {L"..\\photo.bmp", L"C-3", L"photo-3.jpg", jpeg},
        {L"nameless", L"D-4", L"nameless-4.jpg", "unknown"},
    };
    for (const auto& c : cases)
        AddFace(top, Square(20.0 * double(&c - cases)), AddTexture({c.material, 1}, c.stored, c.picture));
    model.materials[1].type = skp::MATERIAL_TINTED_TEXTURE;
    model.materials[1].opacity = 0.25;

    CRef<C3DScene> scene = ReadModel();
    ASSERT_TRUE(scene);
    const C3DMaterial &plain = *scene->GetMaterialByName(L"A-1"), &tinted = *scene->GetMaterialByName(L"B-2");
    EXPECT_TRUE(plain.IsFlagSet(MATERIAL_UNTINTED));
    EXPECT_FALSE(tinted.IsFlagSet(MATERIAL_UNTINTED));
    // Opacity and transparency are complements: 1 - 0.25 = 0.75.
    EXPECT_EQ(tinted.GetTransparencyFactor(), 0.75f);
    EXPECT_EQ(tinted.GetDiffuseColor(), CRGBColor(9, 8, 7));
    EXPECT_TRUE(plain.GetDiffuseMaps()->IsFlagSet(MAP_IGNORE_ALPHA));
    const CString textures = fileStripName(plain.GetDiffuseMaps()->GetFileName());
    for (const auto& c : cases) {
        const CString path = scene->GetMaterialByName(c.material)->GetDiffuseMaps()->GetBitmapPath(scene.Get());
        EXPECT_EQ(ToUtf8(path), ToUtf8(textures + c.file));
        EXPECT_EQ(folder.Read(ToUtf8(path)), c.picture);
    }

    // A result that only names its textures must not name those in the folder.
    ASSERT_TRUE(Save(*scene, folder.File("model.obj")));
    // Releasing the last reference deletes the texture folder, so the checks after it prove that
    // the saved result has its own copy of the pictures.
    scene = {};
    EXPECT_FALSE(fileExists(textures));
    EXPECT_THAT(folder.Read("model.mtl"), HasSubstr("map_Kd brick-1.png"));
    EXPECT_EQ(folder.Read("brick-1.png"), png);
}

TEST_F(SkpTest, WhatIsLeftOutIsTold) {
    const skp::Index picture = AddDefinition(L"Picture");
    AddFace(model.definitions[picture].entities);
    // An image placement brings in no geometry, so the face in its definition does not count.
    AddInstance(top, picture).kind = skp::Placement::IMAGE;
    AddCurve(top, {{0, 0, 5}, {1, 0, 5}});
    // Without its curve the edge is a loose line, so the model has nothing left to read.
    model.edges.back().curve = skp::kNone;
    EXPECT_FALSE(ReadModel());
    EXPECT_EQ(result, IO_NO_INFORMATION);

    AddFace(top, Square(), AddMaterial(L"Front"), AddMaterial(L"Back"));
    AddFace(top, Square(20));
    // One coordinate that is not a number drops the whole second face, which leaves the count at
    // 1.
    model.vertices.back().x = NAN;
    const CRef<C3DScene> scene = ReadModel();
    ASSERT_TRUE(scene);
    EXPECT_EQ(scene->GetFaceNbr(), 1);
    for (const char* text : {"in the model left out: 1", "no curve left out: 3", "materials left out: 3"})
        EXPECT_THAT(Warnings(importLog), HasSubstr(text));

    // A file cut short is a format error, unlike the intact but empty model above.
    EXPECT_FALSE(Read(folder.Write("cut.skp", folder.Read("model.skp").substr(0, 3000))));
    EXPECT_EQ(result, IO_BAD_FORMAT);
}

TEST_F(SkpTest, AFaceWhoseHolesWouldTakeTooLongIsLeftOut) {
    AddFace(top, Square(0, 0, 1000));
    // This makes 220 * 220 = 48400 unit holes with gaps of 1 between them. The last ends at 1 +
    // 219 * 2 + 1 = 440, well inside the outline of 1000.
    for (int i = 0; i < 220 * 220; i++) AddHole(top, Square(1 + i % 220 * 2, 1 + i / 220 * 2, 1));
    AddFace(top, Square(-20));
    const CRef<C3DScene> scene = ReadModel();
    ASSERT_TRUE(scene);
    // Only the costly face is given up; the plain square beside it is still read.
    EXPECT_EQ(scene->GetFaceNbr(), 1);
    EXPECT_THAT(Warnings(importLog), HasSubstr("too many holes left out: 1"));
}

TEST_F(SkpTest, ACancelledReadOrSaveLeavesNothing) {
    AddFace(top);
    const CRef<C3DScene> scene = ReadModel();
    SetCancelThread(true);
    EXPECT_FALSE(ReadModel());
    EXPECT_EQ(result, IO_CANCELLED);
    EXPECT_FALSE(Save(*scene, folder.Write("old.skp", "old")));
    // The mark outlives the calls above, so it must be cleared here. The checks before it are
    // EXPECT, not ASSERT, so a failure cannot skip this.
    SetCancelThread(false);
    EXPECT_EQ(folder.Read("old.skp"), "old");
}

TEST_F(SkpTest, RefusesComponentsThatMultiplyWithoutEnd) {
    AddFace(model.definitions[AddDefinition(L"Leaf")].entities);
    // Leaf is definition 0 and each Pair places the one before it twice, so definition 40 stands
    // for 2^40 leaves, over a million million, from only 41 definitions.
    for (skp::Index level = 0; level < 40; level++) {
        skp::Entities& pair = model.definitions[AddDefinition(L"Pair")].entities;
        AddInstance(pair, level);
        AddInstance(pair, level);
    }
    AddInstance(top, 40);
    EXPECT_FALSE(ReadModel());
    // This is logged as an error and not as a warning, since the whole read is refused.
    EXPECT_THAT(ToUtf8(importLog.GetLogText(IoLogInfo::error)), HasSubstr("out of all proportion"));
}
