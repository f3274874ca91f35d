/*
 * Checks what saving a scene as c4d leaves in the file, both when the file is written anew and
 * when the document that was read is updated. Tests build a scene by hand or Import a document,
 * change something, export, and then compare the written nodes, the scene read back or the bare
 * bytes. For an update the scene must come from an Import with IMPORT_KEEP_FOR_UPDATE and be saved
 * with EXPORT_UPDATE. Several tests export the same scene more than once, because saving must
 * change neither the scene nor what was kept for it.
 */
#include "3dzor/scene/editing/TextureTransforms.h"
#include "tests/formats/cinemaport/CinemaTest.h"

#include <set>

using namespace c4d;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Zigzags between y 0 and 1 at z 1. It needs faces + 2 points, because each further triangle
// shares two points with the one before.
C3DObject* MakeStrip(int faces) {
    C3DObject* mesh = MakeMesh({}, {});
    for (int i = 0; i < faces + 2; i++) mesh->GetPointList()->Add({i, i % 2, 1});
    const std::span<int> corners = mesh->GetFaceList()->SetTriangles(faces);
    // Odd triangles run backwards so that all look to the same side: the first three get the
    // corners 0 1 2, 3 2 1 and 2 3 4.
    for (int i = 0; i < 3 * faces; i++) corners[i] = i / 3 + (i / 3 % 2 ? 2 - i % 3 : i % 3);
    return mesh;
}

// Sets the axes x and y and the offset for time 0, where GetWorld looks. The z axis keeps what a
// new matrix holds, so mirroring and shearing have to come from x or y.
void SetMatrix(C3DSceneNode* node, const Position& x, const Position& y, const Position& offset) {
    C4x4TMatrix<float> matrix;
    matrix.SetColumn(0, x), matrix.SetColumn(1, y), matrix.SetColumn(3, offset);
    node->CreateKey<C3DMatrixKey>(0, kMatrixKey).SetMatrix(matrix);
}

// Keeps the order of the nodes, so ElementsAre checks their sequence as well as their types.
std::vector<int32_t> GetTypes(const std::vector<Node*>& nodes) {
    std::vector<int32_t> types;
    for (const Node* node : nodes) types.push_back(node->GetType());
    return types;
}

}

TEST_F(CinemaTest, SavedSceneReadsBackWhereItWas) {
    const CRef<C3DScene> scene(new C3DScene);
    scene->SetUnit(UNIT_METER);
    scene->SetScaleFactor(100);
    C3DObject* strip = MakeStrip(3);
    // These nodes share the one mesh of the first node, which lets the file hold instances instead
    // of copies.
    const auto addStrip = [&](C3DSceneNode* parent, const wchar_t* name) {
        return AddNode(*scene, parent, scene->CreateObjectInstance(strip), name);
    };
    C3DSceneNode* parent = AddNode(*scene, nullptr, strip, L"With children");
    // A quarter turn that also doubles x, so the children below show whether transforms are
    // combined in the right order.
    SetMatrix(parent, {0, 2, 0}, {-1, 0, 0}, {1, 2, 3});
    addStrip(parent, L"Hidden")->SetFlag(NODE_HIDDEN, true);
    // Turning x round gives a negative determinant, the case for which GetWorld corrects the sign
    // of its areas.
    SetMatrix(addStrip(parent, L"Mirrored"), {-1, 0, 0}, {0, 1, 0}, {5, 0, 0});
    C3DSceneNode* camera = AddNode(*scene, nullptr, new C3DCamera, L"Camera");
    SetMatrix(camera, {1, 0, 0}, {0, 1, 0}, {0, 9, 0});
    C3DSceneNode* instance = addStrip(camera, L"Instance");
    SetMatrix(instance, {3, 0, 0}, {0, 1, 0}, {0, 0, 4});
    C3DSceneNode* sheared = addStrip(instance, L"Sheared");
    // The y axis is not perpendicular to x. Position, scale and rotation cannot express that, so
    // the shape must be kept in some other way, and the node below must still land in its place.
    SetMatrix(sheared, {1, 0, 0}, {1, 1, 1}, {1, 1, 1});
    SetMatrix(addStrip(sheared, L"Below sheared"), {1, 0, 0}, {0, 1, 0}, {0, 2, 0});
    AddNode(*scene, nullptr, new C3DLight, L"Light");

    const auto written = Export(*scene);
    EXPECT_THAT(exportWarnings, Not(HasSubstr("not been tried"))); // which is no loss
    const std::vector<Node*>& top = written->GetRoot().GetList(CHILDREN);
    // The camera stays as an empty object because it has a child to place. The light has no
    // children and is left out.
    ASSERT_THAT(GetTypes(top), ElementsAre(TYPE_POLYGON, TYPE_NULL));
    EXPECT_THAT(GetTypes(top[1]->GetList(CHILDREN)), ElementsAre(TYPE_INSTANCE));
    EXPECT_EQ(top[0]->GetList(CHILDREN)[0]->GetChunk().Find(CHUNK_PLACEMENT)->GetValue(Token::INT).GetInt(), HIDDEN);
    EXPECT_EQ(written->GetUnitScale().unit, 2);
    EXPECT_EQ(written->GetUnitScale().scale, 1);
    const auto back = Read(folder.File("out.c4d"));
    EXPECT_EQ(GetWorld(*back), GetWorld(*scene));
    // Hiding belongs to a node and not to the mesh, which this one shares with the hidden node.
    EXPECT_FALSE(Find(*back, L"Instance")->IsFlagSet(NODE_HIDDEN));
}

TEST_F(CinemaTest, MaterialsBecomeSelections) {
    const CRef<C3DScene> scene(new C3DScene);
    scene->CreateNewMaterial(3)->AddMaterialMap(L"./tex\\wood.jpg", 1, MAP_DIFFUSE, PROJECTION_UV);
    // In a PNG the byte at offset 25 is the colour type, and 6 means colours with alpha. Four
    // bytes and 21 spaces come before it here, which is enough for the alpha channel expected
    // below.
    const CString png = folder.Write("pictures/leaf.png", "\x89PNG" + std::string(21, ' ') + "\x06");
    scene->CreateNewMaterial(5)->AddMaterialMap(png, 1, MAP_DIFFUSE, PROJECTION_UV);
    C3DObject* strip = MakeStrip(8);
    const unsigned none = C3DFaceList::kNoMaterial;
    // Material 3 covers the faces 0, 1 and 7, which makes the ranges 0 to 1 and 7 to 7; material 5
    // covers 3 to 5. The faces 2 and 6 have no material and must turn up in no selection.
    std::ranges::copy(std::vector<unsigned>{3, 3, none, 5, 5, 5, none, 3},
                      strip->GetFaceList()->GetMaterials().begin());
    AddNode(*scene, nullptr, strip, L"Strip");

    const auto written = Export(*scene);
    const std::vector<Node*>& tags = written->GetRoot().GetList(CHILDREN)[0]->GetList(TAGS);
    // Each selection comes right before the texture that it restricts, and the texture refers to
    // it by name.
    ASSERT_THAT(GetTypes(tags), ElementsAre(TAG_PHONG, TAG_POLYGON_SELECTION, TAG_TEXTURE, TAG_POLYGON_SELECTION,
                                            TAG_TEXTURE, TAG_POLYGONS, TAG_POINTS));
    EXPECT_THAT(GetSelection(*tags[1]), ElementsAre(Range{0, 1}, Range{7, 7}));
    EXPECT_THAT(GetSelection(*tags[3]), ElementsAre(Range{3, 5}));
    EXPECT_EQ(tags[3]->GetName(), L"PolySel.1");
    EXPECT_EQ(GetTexture(*tags[4]).restriction, L"PolySel.1");
    const Node &wood = *GetTexture(*tags[2]).material, &leaf = *GetTexture(*tags[4]).material;
    // Only the leaf exists on disk, and it is named relative to the folder of the written file.
    // The wood is expected under its full path, with the mixed separators made uniform.
    EXPECT_EQ(CString(GetBitmapFile(wood, SHADER_COLOR)), folder.File("tex/wood.jpg"));
    EXPECT_FALSE(IsChannelOn(wood, ALPHA));
    EXPECT_EQ(GetBitmapFile(leaf, SHADER_ALPHA), L"pictures/leaf.png");
    EXPECT_TRUE(IsChannelOn(leaf, ALPHA));
}

TEST_F(CinemaTest, CornerValuesAndMappingsSurviveReadingAndSaving) {
    Node& wood = AddMaterial(*document, L"Wood");
    AddBitmapShader(wood, SHADER_COLOR, L"wood.png");
    Node& mesh = AddMesh(root, L"Mesh");
    // Two polygons of four corners take eight triples, and the last belongs to the corner that the
    // triangle does not have. The others differ, so a swapped corner would show. Among the normals
    // below, the fourth is zero although its corner exists, and must come back as zero too.
    const std::vector<Triple> uvws{{0, 1, 0}, {2, 3, 0}, {4, 5, 0}, {6, 7, 0}, {8, 9, 0}, {1, 2, 0}, {3, 4, 0}, {}};
    const std::vector<Triple> normals{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {}, {0, -1, 0}, {0, 0, -1}, {-1, 0, 0}, {}};
    const std::vector<float> weights{0, 0.25f, 0.5f, 0.75f, 1};
    AddUvws(mesh, L"", uvws);
    AddNormals(mesh, L"", normals);
    AddWeights(mesh, L"Wind", weights);
    // The scales 4, 5 and 6 differ, so axes that were mixed up on the way would show in the
    // matrix.
    const Texture sphere{&wood, L"", BOTH_SIDES, SPHERICAL, Placement{{1, 2, 3}, {4, 5, 6}, {0.1, 0.2, 0.3}}.ToMatrix(),
                         2,     4,   1,          0};
    AddTexture(mesh, sphere);

    const auto written = Export(*Import());
    const Node& object = *written->GetRoot().GetList(CHILDREN)[0];
    EXPECT_EQ(GetPolygons(*object.FindTag(TAG_POLYGONS)), GetPolygons(*mesh.FindTag(TAG_POLYGONS)));
    EXPECT_EQ(GetUvws(*object.FindTag(TAG_UVW)), uvws);
    EXPECT_EQ(GetNormals(*object.FindTag(TAG_NORMALS)), normals);
    EXPECT_EQ(GetWeights(*object.FindTag(TAG_VERTEX_MAP)), weights);
    EXPECT_EQ(object.FindTag(TAG_VERTEX_MAP)->GetName(), L"Wind");
    const Texture back = GetTexture(*object.FindTag(TAG_TEXTURE));
    EXPECT_EQ(std::tuple(back.projection, back.tilesX, back.tilesY, back.repeatsU, back.repeatsV),
              std::tuple(SPHERICAL, 2, 4, 1, 0));
    // The matrix is compared column by column within a tolerance, while the values of the corners
    // and points above must come back exactly.
    for (const auto column : {&Matrix::offset, &Matrix::x, &Matrix::y, &Matrix::z}) {
        const Vector difference = back.matrix.*column + sphere.matrix.*column * -1;
        EXPECT_LT(std::hypot(difference.x, difference.y, difference.z), 1e-4);
    }
}

// The mesh and a node added later change the scene; the rest of the document has to come through
// the update with its order, links, tags and unknown chunks.
TEST_F(CinemaTest, UpdateChangesMeshesInPlaceAndNothingElse) {
    Node& group = AddObject(root, TYPE_NULL, L"Group", {{0, 5, 0}, {1, 1, 1}, {0.5, 0, 0}});
    Node& cube = AddCube(group, L"Cube", {{3, 0, 0}, {1, 1, 1}, {}});
    AddObject(cube, 5102, L"Light");
    Node& mesh = AddMesh(group, L"Mesh");
    AddInstance(L"An instance", mesh); // comes first in the scene
    AddInstance(L"Of the cube", cube);
    // Of these three tags only the first outlives the change of the mesh; the point selection and
    // the joint weights are removed with a warning.
    for (const int32_t type : {5637, int32_t(TAG_POINT_SELECTION), int32_t(TAG_JOINT_WEIGHTS)}) mesh.Append(TAGS, type);
    AddTexture(mesh, {&root.Append(MATERIALS, 5705, L"Of a plug-in")});
    AddTexture(cube, {&AddMaterial(*document, L"Paint")});
    AddTexture(cube, {.material = &AddMaterial(*document, L"Lining"), .side = BACK});
    mesh.GetChunk().Add(Chunk(110133), Chunk(777));
    AddPoints(AddObject(root, TYPE_SPLINE, L"Spline"), std::vector<Vector>(2));

    const auto scene = Import(IMPORT_KEEP_FOR_UPDATE);
    ASSERT_TRUE(C3DIo::CanUpdate("CN4D"_4cc, scene.Get()));
    // Splits the quadrangle, so the polygons and their numbers no longer match those in the file.
    GetMesh(*scene, L"Mesh").Triangulate(0xFFFF);
    // The new node has no counterpart in the document that was kept. Its custom data points to
    // something that is no document node, and even so it must only be reported as not written.
    AddNode(*scene, nullptr, MakeStrip(1), L"Stranger")->GetCustomData().SetPtr("pc4d"_4cc, &folder);
    auto expected = GetWorld(*scene);
    expected.erase("Stranger");
    // The third round repeats the first, to show that global coordinates in between changed
    // neither the scene nor the kept document.
    for (const unsigned flags : {0u, unsigned(EXPORT_GLOBAL_COORDINATES), 0u}) { // none leaves a trace
        const auto written = Export(*scene, EXPORT_UPDATE | flags);
        const std::vector<Node*>& top = written->GetRoot().GetList(CHILDREN);
        ASSERT_THAT(GetTypes(top), ElementsAre(TYPE_NULL, TYPE_INSTANCE, TYPE_INSTANCE, TYPE_SPLINE));
        const std::vector<Node*>& meshes = top[0]->GetList(CHILDREN);
        // With global coordinates the cube is written as polygons. Its child, its texture and the
        // link of the instance to it must survive that change of type.
        ASSERT_THAT(GetTypes(meshes), ElementsAre(flags ? TYPE_POLYGON : TYPE_CUBE, TYPE_POLYGON));
        EXPECT_THAT(GetTypes(meshes[0]->GetList(CHILDREN)), ElementsAre(5102));
        EXPECT_EQ(top[2]->Follow(top[2]->Get(INSTANCE_LINK)), meshes[0]);
        EXPECT_EQ(GetTexture(*meshes[0]->FindTag(TAG_TEXTURE)).material->GetName(), L"Paint");
        EXPECT_THAT(GetTypes(meshes[1]->GetList(TAGS)),
                    ElementsAre(5637, TAG_TEXTURE, TAG_PHONG, TAG_POLYGONS, TAG_POINTS));
        EXPECT_FALSE(meshes[1]->GetChunk().Find(110133));
        EXPECT_TRUE(meshes[1]->GetChunk().Find(777));
        EXPECT_EQ(GetWorld(*Read(folder.File("out.c4d"))), expected);
        // The name has to end the line, so nothing but the stranger may be listed.
        EXPECT_THAT(exportWarnings, testing::ContainsRegex("are not written: Stranger(\n|\r|$)"));
        EXPECT_THAT(exportWarnings, HasSubstr("were removed from: Mesh"));
        EXPECT_EQ(exportWarnings.find("became polygons: Cube") != std::string::npos, flags != 0);
    }
}

TEST_F(CinemaTest, UpdateLeavesWhatNobodyChanged) {
    Node& hidden = AddObject(root, TYPE_NULL, L"Hidden");
    SetVisibility(hidden, HIDDEN, HIDDEN);
    Node& mesh = AddMesh(hidden, L"");
    AddUvws(mesh, L"UVW", std::vector<Triple>(8, {0.25f, 0.5f, 0}));
    for (const wchar_t* name : {L"Red", L"Blue"}) {
        // The comparison yields 1 for "Red" and 0 for "Blue", so red gets the range 1 to 1, the
        // triangle, and blue 0 to 0, the quadrangle.
        AddPolygonSelection(mesh, name, std::vector<Range>{{*name == L'R', *name == L'R'}});
        AddTexture(mesh, {&AddMaterial(*document, name), name});
    }
    AddCube(root, L"Cube").Set(CUBE_SEGMENTS_Y, Int(324));
    Node& torn = AddObject(root, TYPE_POLYGON, L"Other");
    AddPolygons(torn, std::vector<Polygon>{{0, 1, 2, 3}, {4, 5, 6, 6}});
    // The points 4 and 6 lie exactly on 1 and 2, so the two polygons touch without sharing points.
    AddPoints(torn, std::vector<Vector>{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {1, 0, 0}, {2, 0, 0}, {1, 1, 0}});
    const auto scene = Import(IMPORT_KEEP_FOR_UPDATE);
    const int64_t pointsRead = scene->GetPointNbr();
    // Joins the seven points to five without moving a face. Such a change must not count as one,
    // and the file has to keep its own points.
    GetMesh(*scene, L"Other").Weld3DPoints(0, true, CHANNEL_ALL);
    EXPECT_LT(scene->GetPointNbr(), pointsRead);
    Export(*scene, EXPORT_UPDATE);
    // Compares with == inside EXPECT_TRUE so that a failure does not print whole binary files.
    EXPECT_TRUE(folder.Read("out.c4d") == folder.Read("in.c4d"));
    EXPECT_EQ(exportWarnings, "");
    EXPECT_EQ(writtenPoints, pointsRead); // the file still has those that were joined

    GetMesh(*scene, L"Other").Triangulate(CHANNEL_ALL);
    auto written = Export(*scene, EXPORT_UPDATE);
    const std::vector<Node*>& top = written->GetRoot().GetList(CHILDREN);
    ASSERT_THAT(GetTypes(top), ElementsAre(TYPE_NULL, TYPE_CUBE, TYPE_POLYGON));
    // The mesh is hidden only through its parent, so rewriting the file must not mark the mesh
    // itself.
    EXPECT_EQ(GetRenderVisibility(*top[0]->GetList(CHILDREN)[0]), AS_PARENT);
    // The quadrangle became two triangles, which makes three polygons with the one that was there.
    EXPECT_EQ(GetPolygons(*top[2]->FindTag(TAG_POLYGONS))->size(), 3u);

    // The type of a cube cannot hold triangles of its own, so this change turns it into a polygon
    // object and costs it its segments.
    GetMesh(*scene, L"Cube").Triangulate(CHANNEL_ALL);
    written = Export(*scene, EXPORT_UPDATE);
    EXPECT_EQ(written->GetRoot().GetList(CHILDREN)[1]->GetType(), TYPE_POLYGON);
    EXPECT_THAT(exportWarnings, HasSubstr("without their subdivision or rounded edges: Cube"));
}

TEST_F(CinemaTest, ChangesOfTheSceneAreNotLost) {
    Node& mesh = AddMesh(root, L"Mesh");
    AddTexture(mesh, {&AddMaterial(*document, L"Paint")});
    mesh.Append(TAGS, TAG_PHONG).Set(PHONG_ANGLE, Real(1));
    AddInstance(L"Instance", mesh);
    AddPoints(AddObject(root, TYPE_SPLINE, L"Spline"), std::vector<Vector>(2));
    AddObject(root, 5102, L"Light");
    // The same changes must arrive whether the document is updated or written anew. Only the light
    // tells the two ways apart: the update keeps it as the fourth object, the new file does not
    // have it.
    for (const unsigned update : {unsigned(EXPORT_UPDATE), 0u}) {
        SCOPED_TRACE(update);
        auto scene = Import(IMPORT_KEEP_FOR_UPDATE);
        for (const wchar_t* name : {L"Mesh", L"Instance", L"Spline"})
            Find(*scene, name)->SetName(CString(L"New ") + name);
        Find(*scene, L"New Spline")->SetFlag(NODE_HIDDEN, true);
        GetMesh(*scene, L"New Mesh").SetSmoothAngle(2);
        EXPECT_EQ(Export(*scene, update)->GetRoot().GetList(CHILDREN).size(), update ? 4u : 3u) << "with the light";
        auto back = Read(folder.File("out.c4d"));
        for (const wchar_t* name : {L"New Mesh", L"New Instance", L"New Spline"}) ASSERT_TRUE(Find(*back, name));
        EXPECT_TRUE(Find(*back, L"New Spline")->IsFlagSet(NODE_HIDDEN));
        EXPECT_FLOAT_EQ(GetMesh(*back, L"New Mesh").GetSmoothAngle(), 2);

        // Reads again so that the bump factor is the only change.
        scene = Import(IMPORT_KEEP_FOR_UPDATE);
        scene->GetMaterialByName(L"Paint")->SetBumpFactor(0, 0.5f);
        // A changed material makes even the requested update write a new file, which is why the
        // light is missing and three objects are left in both rounds.
        EXPECT_EQ(Export(*scene, update)->GetRoot().GetList(CHILDREN).size(), 3u) << "no update gives materials";
        EXPECT_EQ(Read(folder.File("out.c4d"))->GetMaterialByName(L"Paint")->GetBumpFactor(), 0.5f);
    }
}

TEST_F(CinemaTest, ChangedMeshKeepsTheTagsThatStillHold) {
    Node& mesh = AddMesh(root, L"Fabric");
    const Token morph{.kind = Token::ARRAY, .bytes = std::string(9, '\3')};
    // This tag, with an array in its chunk, is gone after the change of the mesh, while the next
    // one, with a single number, stays.
    mesh.Append(TAGS, 1024237).GetChunk().Add(Chunk(1024240, 5, Int(2), morph));
    mesh.Append(TAGS, 1030659).GetChunk().Add(Chunk(777, 0, Int(5)));
    AddUvws(mesh, L"My UVW",
            std::vector<Triple>{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {1, 0, 0}, {2, 0, 0}, {1, 1, 0}, {}});
    Node &wood = AddMaterial(*document, L"Wood"), &red = AddMaterial(*document, L"Red");
    AddBitmapShader(wood, SHADER_COLOR, L"wood.png");
    AddTexture(mesh, {.material = &wood, .tilesX = 2, .tilesY = 4, .offsetX = 0.25});
    AddPolygonSelection(mesh, L"Triangle", std::vector<Range>{{1, 1}});
    AddTexture(mesh, {&red, L"Triangle"});
    // No texture refers to this selection, so it is absent from the tags expected below, unlike
    // "Triangle".
    AddPolygonSelection(mesh, L"Unused", std::vector<Range>{{0, 0}});
    AddWeights(mesh, L"Wind", std::vector<float>{0, 0.25f, 0.5f, 0.75f, 1});

    const auto scene = Import(IMPORT_KEEP_FOR_UPDATE);
    GetMesh(*scene, L"Fabric").Triangulate(CHANNEL_ALL);
    // The second round must give the same, so the first export may not use up or alter the kept
    // tags.
    for (const char* const round : {"first", "second"}) {
        SCOPED_TRACE(round);
        const auto written = Export(*scene, EXPORT_UPDATE);
        const Node& object = *written->GetRoot().GetList(CHILDREN)[0];
        const std::vector<Node*>& tags = object.GetList(TAGS);
        ASSERT_THAT(GetTypes(tags), ElementsAre(1030659, TAG_UVW, TAG_TEXTURE, TAG_POLYGON_SELECTION, TAG_TEXTURE,
                                                TAG_VERTEX_MAP, TAG_PHONG, TAG_POLYGONS, TAG_POINTS));
        EXPECT_EQ(tags[1]->GetName(), L"My UVW");
        // Three triangles with four triples each, where the original two polygons had eight.
        EXPECT_EQ(GetUvws(*tags[1])->size(), 12u);
        const Texture texture = GetTexture(*tags[2]);
        EXPECT_EQ(std::tuple(texture.tilesX, texture.tilesY, texture.offsetX), std::tuple(2, 4, 0.25));
        const auto triangle = GetSelection(*tags[3]);
        ASSERT_EQ(triangle.size(), 1u);
        EXPECT_EQ(triangle[0].first, triangle[0].last);
        // Splitting the quadrangle may renumber the triangle, so it is not looked up by number. It
        // is recognised by its second corner, the only point with x 2.
        const Polygon polygon = GetPolygons(*object.FindTag(TAG_POLYGONS))->at(triangle[0].first);
        EXPECT_EQ(GetPoints(*object.FindTag(TAG_POINTS))->at(polygon[1]).x, 2) << "the corner of the red triangle";
        EXPECT_EQ(tags[5]->GetName(), L"Wind");
        EXPECT_EQ(GetWeights(*tags[5])->size(), 5u);
        EXPECT_THAT(exportWarnings, HasSubstr("were removed from: Fabric"));
    }
}

// Covers three cases: a mesh that nobody touched keeps its edge breaks, a changed one trades them
// for normals, and a changed angle goes into the phong tag.
TEST_F(CinemaTest, ChangedMeshStaysAsSmooth) {
    AddFold(root, L"Same", 1);
    AddFold(root, L"Changed", 1);
    AddMesh(root, L"Angle").Append(TAGS, TAG_PHONG).Set(PHONG_ANGLE, Real(1));
    const auto scene = Import(IMPORT_KEEP_FOR_UPDATE);
    for (const wchar_t* name : {L"Changed", L"Angle"}) GetMesh(*scene, name).Triangulate(CHANNEL_ALL);
    GetMesh(*scene, L"Angle").SetSmoothAngle(2);
    const auto written = Export(*scene, EXPORT_UPDATE);
    const std::vector<Node*>& meshes = written->GetRoot().GetList(CHILDREN);
    EXPECT_TRUE(meshes[0]->GetChunk().Find(CHUNK_EDGE_BREAKS));
    EXPECT_FALSE(meshes[0]->FindTag(TAG_NORMALS));
    EXPECT_FALSE(meshes[1]->GetChunk().Find(CHUNK_EDGE_BREAKS)) << "which are those of other polygons";
    // Edge numbers count along the old polygons and mean nothing for the new ones, so normals have
    // to carry the hard edge instead.
    EXPECT_TRUE(meshes[1]->FindTag(TAG_NORMALS));
    EXPECT_FLOAT_EQ(float(meshes[2]->FindTag(TAG_PHONG)->Get(PHONG_ANGLE).GetReal()), 2);
    EXPECT_TRUE(meshes[2]->FindTag(TAG_PHONG)->Get(PHONG_LIMITED).GetInt());
}

// A relative name holds only for the folder of its file, so saving elsewhere must rewrite it, even
// for pictures that the scene itself does not know.
TEST_F(CinemaTest, CopiesFindThePicturesOfTheirSource) {
    const std::string png = "\x89PNG" + std::string(22, ' ');
    const CString whole = folder.Write("elsewhere/whole.png", png);
    folder.Write("tex/wood.png", png);
    folder.Write("leaf.png", png);
    Node &paint = AddMaterial(*document, L"Paint"), &light = AddObject(root, 5102, L"Light");
    AddBitmapShader(paint, SHADER_COLOR, L"wood.png");   // in the folder that goes by itself
    AddBitmapShader(paint, SHADER_BUMP, L".\\leaf.png"); // of which the scene does not know
    AddBitmapShader(paint, SHADER_SPECULAR, whole.Str());
    AddBitmapShader(paint, SHADER_ALPHA, L"missing.png");
    AddBitmapShader(light, SHADER_COLOR, L"leaf.png");
    AddTexture(AddMesh(root, L"Mesh"), {&paint});

    const auto scene = Import(IMPORT_KEEP_FOR_UPDATE);
    const unsigned copying = EXPORT_MOVE_TEXTURES;
    const struct {
        // The names come in the order of the checks below: colour, bump, specular and alpha of the
        // material, then the colour of the light. From "a/b" the pictures lie two folders up,
        // hence "../../tex/wood.png"; a full path stays as it is, and so does the name of a
        // picture that is not found. With EXPORT_MOVE_TEXTURES bare file names remain. Beside the
        // source nothing is rewritten, not even the backslash.
        const char* file;
        unsigned flags;
        std::vector<std::wstring> names;
    } cases[] = {
        {"a/b/out.c4d", 0, {L"../../tex/wood.png", L"../../leaf.png", whole.Str(), L"missing.png", L"../../leaf.png"}},
        {"c/out.c4d", 0, {L"../tex/wood.png", L"../leaf.png", whole.Str(), L"missing.png", L"../leaf.png"}},
        {"d/out.c4d", copying, {L"wood.png", L"leaf.png", L"whole.png", L"missing.png", L"leaf.png"}},
        {"out.c4d", 0, {L"wood.png", L".\\leaf.png", whole.Str(), L"missing.png", L"leaf.png"}},
    };
    for (const auto& [file, flags, names] : cases) {
        SCOPED_TRACE(file);
        const CString path = folder.Write(file, "");
        CSceneExportOptions options(EXPORT_UPDATE | flags);
        // Saves directly, because Export writes to "out.c4d" in the top folder only.
        ASSERT_TRUE(C3DIo(CFileNameSpec(path, 0), FILE_PARSER_SILENT).Save(false, scene.Get(), &options));
        EXPECT_EQ(options.GetLogText(IoLogInfo::warning), L"");
        size_t faultAt;
        const auto written = Document::Load(folder.Read(file), faultAt);
        const Node &copy = *written->GetRoot().GetList(MATERIALS)[0], &lamp = *written->GetRoot().GetList(CHILDREN)[0];
        EXPECT_EQ(lamp.GetName(), L"Light");
        EXPECT_THAT(names, ElementsAre(GetBitmapFile(copy, SHADER_COLOR), GetBitmapFile(copy, SHADER_BUMP),
                                       GetBitmapFile(copy, SHADER_SPECULAR), GetBitmapFile(copy, SHADER_ALPHA),
                                       GetBitmapFile(lamp, SHADER_COLOR)));
    }
}

TEST_F(CinemaTest, WhatCannotBeUpdatedStaysWholeUntilObjectsGo) {
    *root.GetChunk().Find(CHUNK_RELEASE)->FindValue(Token::BOOL) = Bool(true); // the meshes have copies elsewhere in it
    SetVisibility(AddMesh(root, L"Hidden"), HIDDEN, HIDDEN);
    for (const wchar_t* name : {L"Kept", L"Removed"}) AddMesh(root, name);
    const auto scene = Import(IMPORT_KEEP_FOR_UPDATE);
    ASSERT_FALSE(C3DIo::CanUpdate("CN4D"_4cc, scene.Get()));
    const std::string original = folder.Read("in.c4d");
    const auto save = [&] { // without hidden objects, which then only stay in the file
        CSceneExportOptions options;
        return C3DIo(CFileNameSpec(folder.File("in.c4d"), 0), FILE_PARSER_SILENT).Save(false, scene.Get(), &options);
    };
    // Nothing was changed, so saving over the source must leave its bytes alone, including the
    // hidden mesh that these options would not write.
    EXPECT_TRUE(save());
    EXPECT_TRUE(folder.Read("in.c4d") == original);
    scene->RemoveNode(Find(*scene, L"Removed"));
    EXPECT_TRUE(save());
    // With an object removed the file has to be written anew. That drops the removed mesh and also
    // the hidden one, which the options leave out.
    EXPECT_THAT(GetWorld(*Read(folder.File("in.c4d"))), ElementsAre(testing::Key("Kept")));
}

TEST_F(CinemaTest, OnlyTheOriginalOfADamagedFileIsNotReplaced) {
    Node& mesh = AddObject(root, TYPE_POLYGON, L"Mesh");
    // The second polygon refers to point 99 of a mesh with three points. Reading still has to give
    // a scene, but one that does not hold all of the file.
    AddPolygons(mesh, std::vector<Polygon>{{0, 1, 2, 2}, {0, 1, 99, 99}});
    AddPoints(mesh, std::vector<Vector>{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}});
    const CRef<C3DScene> scene = Import(IMPORT_KEEP_FOR_UPDATE);
    ASSERT_TRUE(scene);
    for (int i = 0; i < 2; i++) Export(*scene); // a copy, and that again
    // Copies may be written and replaced at will, but saving over the damaged source must fail, as
    // that would lose what could not be read.
    EXPECT_FALSE(Save(*scene, folder.File("in.c4d")));
}

TEST_F(CinemaTest, FileThatAnotherProgramSavedIsNotUpdated) {
    AddMesh(root, L"Mesh");
    const auto scene = Import(IMPORT_KEEP_FOR_UPDATE);
    AddMesh(root, L"New work");
    const std::string saved = document->Save();
    // The file now holds an object that the scene never saw. An update from the kept document
    // would drop it, so saving must fail, leave the bytes as they are and log an error.
    const CString path = folder.Write("in.c4d", saved);
    CSceneExportOptions options(EXPORT_UPDATE);
    EXPECT_FALSE(C3DIo(CFileNameSpec(path, 0), FILE_PARSER_SILENT).Save(false, scene.Get(), &options));
    EXPECT_TRUE(folder.Read("in.c4d") == saved);
    EXPECT_THAT(ToUtf8(options.GetLogText(IoLogInfo::error)), HasSubstr("Another program"));
}

TEST_F(CinemaTest, TexturesLieAsTheyDid) {
    // Gives for each corner its position and its place in the picture, in thousandths. A multiset
    // leaves out the order, which may differ after reading, but still counts corners that
    // coincide.
    const auto getCoordinates = [](C3DScene& scene) {
        scene.GenerateUVW();
        std::multiset<std::tuple<long, long, long, long, long>> corners; // x, y, z and the place in the picture
        C3DGeomObject& mesh = *static_cast<C3DSceneNode*>(scene.GetChildNode())->GetGeomObject();
        for (int face = 0; face < mesh.GetFaceNbr(); face++) {
            const CMaterialMap& map =
                *scene.GetMaterialByID(mesh.GetFaceList()->GetMaterials()[face])->GetDiffuseMaps();
            const CChannel* channel = mesh.GetChannelByID(map.GetChannelID(), CHANNEL_UVW);
            // An empty set differs from the 15 corners demanded below, so missing coordinates
            // cannot pass as equal.
            if (!channel) return decltype(corners)();
            for (size_t i = 0; i < mesh.GetFaceList()->GetCorners(face).size(); i++) {
                const auto round = [](double value) { return std::lround(1000 * value); };
                const Position& p = *mesh.GetPointList()->ElementAt(mesh.GetFaceList()->GetCorners(face)[i]);
                const auto& uv = *static_cast<const CUVWPoint*>(
                    channel->GetPointList()->ElementAt(std::as_const(*channel->GetFaceList()).GetCorners(face)[i]));
                // The transform of the map is applied to the coordinates, so it does not matter
                // whether the file keeps it apart or has it worked into them.
                const Position place(Position(uv.u, uv.v, 0), GetTextureMatrix(map, 0));
                // Whole tiles do not matter in a repeated picture. The remainder keeps its sign in
                // C++, so 1000 is added: -0.25 becomes -250 and then 750, the same as 0.75.
                const auto inPicture = [&](double value) { return (round(value) % 1000 + 1000) % 1000; };
                corners.emplace(round(p.x), round(p.y), round(p.z), inPicture(place.x), inPicture(place.y));
            }
        }
        return corners;
    };
    const struct {
        const char* name;
        MapProjection projection;
        MapAxis axis = MAP_AXIS_X;
        unsigned channel = 7;
        C3DTVector<float> scale{1, 1, 1}, offset{};
        float angle = 0;
    } cases[] = {
        {"plain", PROJECTION_UV},
        {"the second set", PROJECTION_UV, MAP_AXIS_X, 8},
        {"tiled and moved", PROJECTION_UV, MAP_AXIS_X, 7, {2, 3, 1}, {0.25f, 0.5f, 0}},
        {"turned", PROJECTION_UV, MAP_AXIS_X, 7, {2, 3, 1}, {0.25f, 0.5f, 0}, 0.5f},
        {"flat along x", PROJECTION_PLANAR, MAP_AXIS_X, 7, {0.2f, 0.3f, 0.4f}, {1, 2, 3}},
        {"flat along y", PROJECTION_PLANAR, MAP_AXIS_Y, 7, {0.2f, 0.3f, 0.4f}, {1, 2, 3}},
        {"around x", PROJECTION_CYLINDRICAL, MAP_AXIS_X, 7, {0.2f, 0.2f, 0.2f}},
        {"around z", PROJECTION_CYLINDRICAL, MAP_AXIS_Z, 7, {0.2f, 0.2f, 0.2f}},
        {"around x, turned and stretched", PROJECTION_CYLINDRICAL, MAP_AXIS_X, 7, {0.2f, 0.3f, 0.4f}, {1, 2, 3}, 0.5f},
        {"around y, turned", PROJECTION_SPHERICAL, MAP_AXIS_Y, 7, {0.2f, 0.2f, 0.2f}, {}, 0.5f},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const CRef<C3DScene> scene(new C3DScene);
        C3DMaterial& material = *scene->CreateNewMaterial(3);
        CMaterialMap& map = *material.AddMaterialMap(L"a.png", c.channel, MAP_DIFFUSE, c.projection);
        map.SetAxis(c.axis);
        // Only values other than the defaults are set, so the plain case runs without any
        // transform on the map.
        if (c.scale != Position(1, 1, 1)) map.SetScale(0, c.scale);
        if (c.offset != Position()) map.SetTranslation(0, c.offset);
        if (c.angle) map.SetRotation(0, CQuaternion({0, 0, 1}, c.angle));
        C3DObject* strip = MakeStrip(5);
        std::ranges::fill(strip->GetFaceList()->GetMaterials(), 3u);
        for (const unsigned id : {7, 8}) {
            auto* channel = new CUVWChannel(id);
            *static_cast<CFaceList*>(channel->GetFaceList()) = *strip->GetFaceList();
            // The strip of five triangles has seven points, and the channel gets as many, so the
            // face list copied from the mesh fits it. Point 3, for example, gets u 0.3.
            for (int i = 0; i < 7; i++) channel->GetUVWPointList()->Add({0.1f * i, id - 7 + 0.01f * i * i, 0});
            strip->AddChannel(channel);
        }
        AddNode(*scene, nullptr, strip, L"Strip");
        ASSERT_TRUE(Save(*scene, folder.File("out.c4d")));
        // Taken after saving, because getCoordinates generates coordinates in the scene, and the
        // file must be made from the projections as they were set.
        const auto expected = getCoordinates(*scene);
        // Five triangles with three corners each. Without this check two empty results would count
        // as equal.
        EXPECT_EQ(expected.size(), 15u);
        EXPECT_EQ(getCoordinates(*Read(folder.File("out.c4d"))), expected);
    }
}

TEST_F(CinemaTest, OnlyLightOfItsOwnMakesAMaterialGlow) {
    const CRef<C3DScene> scene(new C3DScene);
    C3DObject* strip = MakeStrip(2);
    for (const unsigned id : {3, 5}) {
        C3DMaterial& material = *scene->CreateNewMaterial(id);
        material.SetAmbientColor(0, {255, 128, 0, 255});
        material.SetAmbientFactor(0, 0.5f);
        material.SetFlag(MATERIAL_GLOWS, id == 5);
        // Gives the first face material 3 and the second material 5. Both have the same ambient
        // colour and factor, so only the flag can decide which one glows.
        strip->GetFaceList()->GetMaterials()[id == 5] = id;
    }
    AddNode(*scene, nullptr, strip, L"Strip");
    const auto written = Export(*scene);
    const std::vector<Node*>& materials = written->GetRoot().GetList(MATERIALS);
    EXPECT_FALSE(IsChannelOn(*materials[0], LUMINANCE));
    EXPECT_TRUE(IsChannelOn(*materials[1], LUMINANCE));
    // The strength is the ambient factor that was set above.
    EXPECT_EQ(materials[1]->Get(MATERIAL_LUMINANCE_STRENGTH).GetReal(), 0.5);
}

TEST_F(CinemaTest, TreeTooDeepToReadBackLeavesTheOldFile) {
    const CRef<C3DScene> scene(new C3DScene);
    C3DSceneNode* node = nullptr;
    // With the mesh at level 491 the tree can still be saved and loaded; one level more, added
    // below, must make saving fail.
    for (int i = 0; i < 490; i++) node = AddNode(*scene, node, new C3DGroup, L"Group");
    node = AddNode(*scene, node, MakeStrip(1), L"Deep");
    ASSERT_TRUE(Export(*scene));
    const std::string old = folder.Read("out.c4d");
    AddNode(*scene, node, MakeStrip(1), L"Deeper");
    EXPECT_FALSE(Save(*scene, folder.File("out.c4d")));
    // The failure has to show before the old file is touched.
    EXPECT_TRUE(folder.Read("out.c4d") == old);
}

TEST_F(CinemaTest, RealFileReadsBackAfterSaveAndUpdate) {
    const char* const samples = getenv("OMBREVAX_SAMPLES");
    if (!samples) GTEST_SKIP() << "OMBREVAX_SAMPLES is not set";
    std::ifstream in(std::string(samples) + "/models/c4d/icon.c4d", std::ios::binary);
    size_t faultAt;
    // From here on root refers to the document that was replaced, so this test reaches the nodes
    // only through Import and Export.
    document = Document::Load(std::string(std::istreambuf_iterator<char>(in), {}), faultAt);
    const auto expectBox = [](const C3DScene& read) {
        // Converts a copy, because the scene itself is exported afterwards and must keep its own
        // placements.
        const CRef<C3DScene> placed(read.Copy());
        placed->ConvertToGlobalCoordinates();
        Position min, max;
        Find(*placed, L"Null")->GetBoundingBox(0, min, max, BOX_POINTS);
        // The distances at both corners of the box are added, so together they may be off by less
        // than 0.02.
        EXPECT_LT(Distance(min, Position(-71.44, -996.54, -2.47)) + Distance(max, Position(224.73, -829.92, 396.85)),
                  0.02);
    };
    for (const bool isKept : {false, true}) { // the document, with all that scenes have no place for
        const auto scene = Import(isKept ? unsigned(IMPORT_KEEP_FOR_UPDATE) : 0);
        expectBox(*scene);
        // Both rounds ask for an update, but only the scene that was kept for one brings back all
        // ten top objects; the other is written with the four that a scene can hold.
        EXPECT_EQ(Export(*scene, EXPORT_UPDATE)->GetRoot().GetList(CHILDREN).size(), isKept ? 10u : 4u);
        expectBox(*Read(folder.File("out.c4d")));
    }
}

TEST_F(CinemaTest, SplinesBecomeOneOpenLine) {
    Node& spline = AddObject(root, TYPE_SPLINE, L"Ring");
    spline.Set(SPLINE_CLOSED, Int(1));
    // The segments take two points and one point. They are joined in order, and as the spline is
    // closed, its first point is repeated at the end.
    AddSegments(spline, std::vector<Segment>{{2, false}, {1, false}});
    AddPoints(spline, std::vector<Vector>{{0, 0, 0}, {1, 2, 3}, {4, 0, 0}});
    const auto scene = Import();
    ASSERT_TRUE(scene);
    EXPECT_THAT(GetWarnings(), HasSubstr("joined into one line: Ring"));

    const auto written = Export(*scene);
    const Node& line = *written->GetRoot().GetList(CHILDREN).at(0);
    ASSERT_EQ(line.GetType(), TYPE_SPLINE);
    EXPECT_EQ(GetPoints(*line.FindTag(TAG_POINTS)), (std::vector<Vector>{{0, 0, 0}, {1, 2, 3}, {4, 0, 0}, {0, 0, 0}}));
    const std::vector<Segment> segments = GetSegments(*line.FindTag(TAG_SEGMENTS));
    ASSERT_EQ(segments.size(), 1u);
    // Three points and the repeated first one. The segment is open, since the repeated point
    // already closes the ring.
    EXPECT_EQ(segments[0].points, 4);
    EXPECT_FALSE(segments[0].closed);
}
