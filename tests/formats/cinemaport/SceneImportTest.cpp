/*
 * Builds small documents node by node, imports them and compares the scene and the warnings with
 * figures worked out by hand. A test hangs objects, tags and materials on the fixture's root and
 * document first, then Import turns what is there into a scene whose nodes are looked up by name.
 * The helpers on top reach below the nodes into their chunks to plant caches and generator marks.
 * World figures are a hundredfold: the mean of a mesh's corners, then its directed area, both with
 * the y and z of the source exchanged.
 */
#include "tests/3dzor/scene/TinyScene.h"
#include "tests/formats/cinemaport/CinemaTest.h"
#include "zortools/foundation/threads/ThreadMarks.h"

using namespace c4d;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

/// Moves the object's last child into one of its caches.
void MoveChildToCache(Node& object, ListKind cache = GENERATOR_CACHE) {
    // The object must have a child already, because the last one is taken; callers add the child
    // meant for the cache last.
    std::list<Token>& children = object.GetChunk().Find(CHUNK_LIST)->items;
    std::list<Token>& placement = object.GetChunk().Find(CHUNK_PLACEMENT)->items;
    // The flags that announce the caches are found by counting from the end of the placement
    // chunk, third for the generator's cache and fourth for the deformed one. The count holds
    // while no cache chunk stands between the flag and the end. A generator's cache already in
    // place shifts the other flag by one, so it has to be taken out for a while when both are
    // wanted.
    const auto announcer = std::prev(placement.end(), cache == GENERATOR_CACHE ? 3 : 4);
    *announcer = Bool(true);
    // The cache goes right behind its flag and wraps a child list of its own; the reference is to
    // that inner list.
    Token& list = placement.insert(std::next(announcer), Chunk(CHUNK_CACHE, 0, Chunk(CHUNK_LIST)))->items.front();
    // Splicing hands over the child's token itself, so it leaves the ordinary children and stands
    // in the cache alone.
    list.items.splice(list.items.end(), children, std::prev(children.end()));
}

// Replaces the whole first value of the head instead of adding a bit, so other flags held there
// are lost.
void MarkAsGenerator(Node& object) { object.GetChunk().Find(CHUNK_HEAD)->items.front() = Int(0x200); }

/// Positive when the faces look outwards.
double GetVolume(const C3DGeomObject& mesh) {
    // Adds up the signed volumes of the tetrahedra between the origin and the triangles of each
    // face, which is cut as a fan from its first corner: corners 0 1 2 3 give 0 1 2 and 0 2 3. For
    // a closed mesh the sum doesn't depend on where the origin lies; a flat mesh that runs through
    // the origin gives zero.
    double volume = 0;
    const auto points = mesh.GetPointList()->GetPoints();
    for (int face = 0; face < mesh.GetFaceNbr(); face++) {
        const auto corners = mesh.GetFaceList()->GetCorners(face);
        for (size_t i = 2; i < corners.size(); i++)
            volume += Dot(points[corners[0]], Cross(points[corners[i - 1]], points[corners[i]])) / 6;
    }
    return volume;
}

}

TEST_F(CinemaTest, MeshesKeepTheirPlaceAndSideWithYAndZExchanged) {
    AddMesh(AddObject(root, TYPE_NULL, L"Group", {{10, 20, 30}, {2, 2, 2}, {}}), L"Mesh");
    AddObject(root, 5102, L"Light");
    // The scale ends up in the unit and factor of the scene, not in its coordinates: the 2 comes
    // back as 200, while the group's 30 stays 30.
    document->SetUnitScale({2, 2});
    const auto scene = Import();
    // The group's z of 30 comes second, as 3000, and its y of 20 third. Its scale doubles the
    // mesh's own middle, so 0.86 and 0.43 add 171 and 86 to 1000 and 2000. The area grows
    // fourfold, from 1.5 to 6, and points along the scene's y, which was z.
    EXPECT_THAT(GetWorld(*scene)["Mesh"], ElementsAre(1171, 3000, 2086, 0, 600, 0));
    // Exchanging two axes mirrors a mesh, so the order of the corners decides whether a face still
    // looks to its former side.
    EXPECT_THAT(GetMesh(*scene, L"Mesh").GetFaceList()->GetCorners(1), ElementsAre(2, 4, 1));
    EXPECT_FALSE(Find(*scene, L"Light"));
    EXPECT_EQ(scene->GetUnit(), UNIT_CENTIMETER);
    EXPECT_EQ(scene->GetScaleFactor(), 200);
    EXPECT_FALSE(C3DIo::CanUpdate("CN4D"_4cc, scene.Get()));
    EXPECT_EQ(GetWarnings(), "");
}

TEST_F(CinemaTest, PrimitivesHaveTheirSizeAxisAndOutside) {
    using Parameters = std::vector<std::pair<int32_t, double>>;
    // Takes the list by value, so the shared cone, capsule and plane stay as they are for the next
    // case.
    const auto with = [](Parameters parameters, int32_t key, double value) {
        return parameters.push_back({key, value}), parameters;
    };
    const Parameters cone{{CONE_RADIUS, 1}, {CONE_HEIGHT, 6}, {CONE_SEGMENTS, 200}};
    const Parameters capsule{{CAPSULE_RADIUS, 1}, {CAPSULE_HEIGHT, 6}, {CAPSULE_SEGMENTS, 200}, {CAPSULE_RINGS, 50}};
    const Parameters plane{{PLANE_WIDTH, 8}, {PLANE_LENGTH, 2}};
    // The volumes follow from the formulas for round bodies. The cut cone has radii 1 and 2 and
    // height 6, so pi * 6 / 3 * (1 + 2 + 4) = 43.98. The height of a capsule includes its caps: a
    // cylinder of length 4 and a sphere of radius 1 give 12.57 + 4.19, about 16.75. The wrong axis
    // 7 is expected to act like no axis at all.
    const struct {
        const wchar_t* name;
        int32_t type;
        Parameters parameters;
        Position corner; // of the box, in the scene's axes
        double volume;
    } cases[] = {
        {L"cube", TYPE_CUBE, {}, {2, 0.5, 1}, 8},
        {L"sphere", TYPE_SPHERE, {{SPHERE_RADIUS, 1}, {SPHERE_SEGMENTS, 100}}, {1, 1, 1}, 4.19},
        {L"cone", TYPE_CONE, cone, {1, 1, 3}, 6.28},
        {L"cone along -x", TYPE_CONE, with(cone, PRIMITIVE_AXIS, 1), {3, 1, 1}, 6.28},
        {L"cut cone", TYPE_CONE, with(cone, CONE_TOP_RADIUS, 2), {2, 2, 3}, 43.98},
        {L"cylinder along z",
         TYPE_CYLINDER,
         {{CYLINDER_RADIUS, 1}, {CYLINDER_HEIGHT, 6}, {CYLINDER_SEGMENTS, 200}, {PRIMITIVE_AXIS, 4}},
         {1, 3, 1},
         18.85},
        {L"capsule along z", TYPE_CAPSULE, with(capsule, PRIMITIVE_AXIS, 4), {1, 3, 1}, 16.75},
        {L"capsule with a wrong axis", TYPE_CAPSULE, with(capsule, PRIMITIVE_AXIS, 7), {1, 1, 3}, 16.75},
        {L"plane", TYPE_PLANE, plane, {4, 1, 0}, 0},
        {L"plane facing -z", TYPE_PLANE, with(plane, PRIMITIVE_AXIS, 5), {4, 0, 1}, 0},
    };
    for (const auto& c : cases) {
        Node& object = AddObject(root, c.type, c.name);
        // The size of a cube is a vector and doesn't fit the list of numbers, so it is set apart,
        // on the other primitives as well. Its half, 2, 1 and 0.5, becomes the corner 2, 0.5, 1.
        object.Set(CUBE_SIZE, Value(Vector{4, 2, 1}));
        for (const auto& [key, value] : c.parameters) object.Set(key, Real(value));
    }
    const auto scene = Import();
    for (const auto& c : cases) {
        SCOPED_TRACE(ToUtf8(c.name));
        C3DGeomObject& mesh = GetMesh(*scene, c.name);
        Position min, max;
        mesh.GetBoundingBox(min, max, BOX_POINTS);
        // Comparing both ends of the box with one corner and its negative also proves that the
        // primitive is centred on its origin.
        EXPECT_LT(Distance(max, c.corner) + Distance(min, -c.corner), 0.01);
        // A mesh turned inside out would give the negative volume. The tolerance leaves room for
        // the facets: 200 segments make the cylinder smaller by about 0.003.
        EXPECT_NEAR(GetVolume(mesh), c.volume, 0.02);
    }
    // Planes have no volume that could tell their side, so the directed area does: 8 by 2 gives
    // 1600 along the scene's z, the former y.
    EXPECT_THAT(GetWorld(*scene)["plane"], ElementsAre(0, 0, 0, 0, 0, 1600));
    EXPECT_THAT(GetWorld(*scene)["plane facing -z"], ElementsAre(0, 0, 0, 0, -1600, 0));
    // The box of a cone is the same whichever way it points. With the tip at -x the base pulls the
    // mean of the corners to the positive side.
    EXPECT_GT(GetWorld(*scene)["cone along -x"][0], 0) << "most corners lie at the base";
}

TEST_F(CinemaTest, CachesStandForTheirGeneratorsWhoseInputsAreHidden) {
    *root.GetChunk().Find(CHUNK_RELEASE)->FindValue(Token::BOOL) = Bool(true);
    // The last child, the result, becomes the array's cache, so the two inputs must be added
    // before it. One input carries a tag that stops generators and is expected to stay visible.
    Node& array = AddObject(root, 5150, L"Array", {{5, 0, 0}, {1, 1, 1}, {}});
    AddCube(array, L"Input");
    AddCube(array, L"Stopped").Append(TAGS, TAG_STOP).Set(STOP_GENERATORS, Int(1));
    Node& result = AddObject(array, TYPE_NULL, L"Result");
    // A generator inside a cache that has no cache of its own: it is expected to leave no mesh,
    // unlike the clone beside it, which is replaced by its polygons.
    MarkAsGenerator(AddCube(result, L"Input in the cache"));
    Node& clone = AddCube(result, L"Clone");
    MarkAsGenerator(clone);
    AddMesh(clone, L"Polygons of the clone");
    MoveChildToCache(clone);
    MoveChildToCache(array);
    Node& bent = AddCube(root, L"Bent");
    AddMesh(bent, L"Straight");
    MoveChildToCache(bent);
    AddMesh(bent, L"Deformed");
    // To hold both caches, the first one is copied and taken out, which restores the distances
    // from the end that the helper counts on. After the second is in, the copy goes back to its
    // old place, two entries before the end.
    std::list<Token>& placement = bent.GetChunk().Find(CHUNK_PLACEMENT)->items;
    Token straight = *std::prev(placement.end(), 3);
    placement.erase(std::prev(placement.end(), 3));
    MoveChildToCache(bent, DEFORMED_CACHE);
    placement.insert(std::prev(placement.end(), 2), straight);

    const auto scene = Import(IMPORT_KEEP_FOR_UPDATE);
    // Where an object has both caches the deformed one wins, so the straight mesh is missing here.
    EXPECT_THAT(GetWorld(*scene), ElementsAre(testing::Key("Deformed"), testing::Key("Input"),
                                              testing::Key("Polygons of the clone"), testing::Key("Stopped")));
    // The 5 of the array and the mesh's own 0.86 show that the placement of a generator carries
    // over to what its cache holds.
    EXPECT_EQ(GetWorld(*scene)["Polygons of the clone"][0], 586);
    EXPECT_TRUE(Find(*scene, L"Input")->IsFlagSet(NODE_HIDDEN));
    EXPECT_FALSE(Find(*scene, L"Stopped")->IsFlagSet(NODE_HIDDEN));
    EXPECT_FALSE(Find(*scene, L"Polygons of the clone")->IsFlagSet(NODE_HIDDEN));
    // The import was asked to keep what an update needs, and the answer is still no.
    EXPECT_FALSE(C3DIo::CanUpdate("CN4D"_4cc, scene.Get()));
}

TEST_F(CinemaTest, InputsStayVisibleWhereNothingElseShowsThem) {
    *root.GetChunk().Find(CHUNK_RELEASE)->FindValue(Token::BOOL) = Bool(true);
    constexpr int32_t kCloner = 1018544, kSubdivision = 1007455;
    AddCube(AddObject(root, kCloner, L"Without cache"), L"Cloned");
    Node& emptyCache = AddObject(root, kCloner, L"With an empty cache");
    AddCube(emptyCache, L"Not cloned");
    // This object without polygons becomes the cache below. A cache that shows nothing must not
    // hide the input.
    AddObject(emptyCache, TYPE_NULL, L"");
    MoveChildToCache(emptyCache);
    AddCube(AddObject(root, 5102, L"Light"), L"Below a light");
    // The cache of the outermost generator stands for inputs at any depth, here a cube below
    // another generator that has no cache.
    Node& subdivision = AddObject(root, kSubdivision, L"With polygons");
    Node& smoothed = AddCube(AddObject(subdivision, kCloner, L"Inner"), L"Smoothed");
    AddMesh(subdivision, L"Smooth");
    MoveChildToCache(subdivision);
    // The original is hidden as an input, but an instance of it elsewhere has to show.
    AddInstance(L"Instance", smoothed);

    const auto scene = Import();
    for (const wchar_t* name : {L"Cloned", L"Not cloned", L"Below a light", L"Smooth", L"Instance"})
        EXPECT_FALSE(Find(*scene, name)->IsFlagSet(NODE_HIDDEN)) << ToUtf8(name);
    EXPECT_TRUE(Find(*scene, L"Smoothed")->IsFlagSet(NODE_HIDDEN));
}

TEST_F(CinemaTest, VisibilityIsInheritedButASwitchIsNot) {
    Node& hidden = AddObject(root, TYPE_NULL, L"Hidden");
    // The last argument is the one that the expectations follow: the mesh set to hidden and then
    // visible counts as shown, even below a hidden parent.
    SetVisibility(hidden, VISIBLE, HIDDEN);
    AddMesh(hidden, L"As parent");
    SetVisibility(AddMesh(hidden, L"Shown"), HIDDEN, VISIBLE);
    Node& off = AddCube(root, L"Off");
    // Switching a generator off takes away its own shape and leaves its children visible, unlike
    // the visibility above.
    SetGeneratorOn(off, false);
    SetVisibility(AddInstance(L"Hidden instance", AddMesh(off, L"Below off")), HIDDEN, HIDDEN);
    // Links to the first child of the hidden group, the mesh that has no visibility of its own.
    AddInstance(L"Instance of off", *hidden.GetList(CHILDREN)[0]);
    const auto scene = Import();
    for (const wchar_t* name : {L"Hidden", L"As parent", L"Off", L"Hidden instance", L"Instance of off"})
        EXPECT_TRUE(Find(*scene, name)->IsFlagSet(NODE_HIDDEN)) << ToUtf8(name);
    for (const wchar_t* name : {L"Shown", L"Below off"})
        EXPECT_FALSE(Find(*scene, name)->IsFlagSet(NODE_HIDDEN)) << ToUtf8(name);
}

TEST_F(CinemaTest, InstancesShareMergeOrCopy) {
    Node& group = AddObject(root, TYPE_NULL, L"Group", {{100, 0, 0}, {1, 1, 1}, {1, 0, 0}});
    Node& mesh = AddMesh(group, L"Mesh");
    AddMesh(group, L"Other", {{0, 2, 0}, {1, 1, 1}, {}});
    // An instance of an instance; both must end at the very mesh object of the original, not at an
    // equal copy.
    AddInstance(L"Of instance", AddInstance(L"Shared", mesh));
    AddInstance(L"Merged", group, {{0, 0, 7}, {1, 1, 1}, {}});
    AddInstance(L"Merged again", group);
    // A texture of its own forces a copy, as the materials are kept in the faces; the original
    // must keep material 0.
    AddTexture(AddInstance(L"Painted", mesh), {&AddMaterial(*document, L"Paint")});
    Node& circle = AddInstance(L"Circle", mesh);
    // The circle closes in a second step because a link needs a node that exists: the first
    // instance is made with the mesh as its target and then turned to the one that points back to
    // it.
    circle.Set(INSTANCE_LINK, AddInstance(L"Back", circle).MakeLink());
    const auto scene = Import();
    EXPECT_EQ(&GetMesh(*scene, L"Shared"), &GetMesh(*scene, L"Mesh"));
    EXPECT_EQ(&GetMesh(*scene, L"Of instance"), &GetMesh(*scene, L"Mesh"));
    EXPECT_EQ(&GetMesh(*scene, L"Merged"), &GetMesh(*scene, L"Merged again"));
    // The group's own place and rotation don't count, just those of the instance: its z of 7 gives
    // 700. The second mesh lies 2 higher, which lifts the common mean by 1, from 43 to 143. Two
    // areas of 1.5 make 300.
    EXPECT_THAT(GetWorld(*scene)["Merged"], ElementsAre(86, 700, 143, 0, 300, 0));
    EXPECT_EQ(GetMesh(*scene, L"Painted").GetFaceList()->GetMaterials()[0], scene->GetMaterialID(L"Paint"));
    EXPECT_EQ(GetMesh(*scene, L"Mesh").GetFaceList()->GetMaterials()[0], 0u);
    EXPECT_FALSE(Find(*scene, L"Circle"));
}

TEST_F(CinemaTest, TextureTagsPaintSelectionsSidesAndChildren) {
    Node &wood = AddMaterial(*document, L"Wood"), &red = AddMaterial(*document, L"Red");
    AddBitmapShader(wood, SHADER_COLOR, L"wood.png");
    AddBitmapShader(wood, SHADER_ALPHA, L"mask.png");
    SetChannelOn(red, COLOR, true);
    // Beyond the range of a colour on purpose: the 2 is cut to 255.
    red.Set(MATERIAL_COLOR, Value(Vector{2, 0, 0}));
    red.Set(MATERIAL_TRANSPARENCY, Real(1)); // its channel is off
    Node& parent = AddObject(root, TYPE_NULL, L"Parent");
    AddTexture(parent, {.material = &wood, .side = FRONT, .tilesX = 5});
    Node& mesh = AddMesh(parent, L"Mesh");
    // The range reaches far past the last face and must be cut to the faces there are.
    AddPolygonSelection(mesh, L"Top", std::vector<Range>{{1, INT32_MAX}});
    AddTexture(mesh, {&red, L"Top", FRONT});
    // A selection that the mesh doesn't have leaves the tag valid for the whole mesh, so face 0
    // gets this material on its back.
    AddTexture(mesh, {&red, L"Missing", BACK});
    for (const auto& [name, tiles] : {std::pair(L"A", 2.0), {L"B", 3.0}, {L"C", 2.0}})
        AddTexture(AddMesh(root, name), {.material = &wood,
                                         .projection = FLAT,
                                         .matrix = Placement{{}, {5, 0, 5}, {}}.ToMatrix(),
                                         .tilesX = tiles});

    const auto scene = Import();
    const auto materialOf = [&](const wchar_t* name, int face = 0) {
        return scene->GetMaterialByID(GetMesh(*scene, name).GetFaceList()->GetMaterials()[face]);
    };
    EXPECT_EQ(materialOf(L"Mesh")->GetDiffuseMaps()->GetProjection(), PROJECTION_UV);
    EXPECT_EQ(materialOf(L"Mesh")->GetDiffuseMaps()->GetAlphaFileName(), L"mask.png");
    EXPECT_EQ(materialOf(L"Mesh", 1)->GetDiffuseColor(), CRGBColor(255, 0, 0));
    EXPECT_EQ(materialOf(L"Mesh", 1)->GetTransparencyFactor(), 0);
    EXPECT_EQ(GetMesh(*scene, L"Mesh").GetFaceList()->GetBackFaceMaterial(0), scene->GetMaterialID(L"Red"));
    EXPECT_TRUE(GetMesh(*scene, L"Mesh").GetFaceList()->IsFaceFlagsSet(0, 0x10));
    EXPECT_FALSE(GetMesh(*scene, L"A").GetFaceList()->IsFaceFlagsSet(0, 0x10));
    EXPECT_EQ(GetMesh(*scene, L"Mesh").GetFaceMode(), FACE_MODE_ONE_SIDED);
    EXPECT_EQ(GetMesh(*scene, L"A").GetFaceMode(), FACE_MODE_TWO_SIDED);
    // Wood splits by the way it is laid on: once for the inherited tag, once for A and C with
    // equal tiles, once for B. Red is the fourth.
    EXPECT_EQ(scene->GetMaterialNumber(), 4);
    EXPECT_EQ(materialOf(L"A"), materialOf(L"C"));
    EXPECT_EQ(materialOf(L"B")->GetName(), L"Wood0");
    C4x4TMatrix<float> matrix;
    materialOf(L"A")->GetDiffuseMaps()->GetMatrix(0, matrix);
    EXPECT_FLOAT_EQ(matrix[0][0], 0.1f) << "an axis without length spoils no other";
}

TEST_F(CinemaTest, TagsBecomeChannelsWhenTheyFit) {
    Node& object = AddMesh(root, L"Mesh");
    // Lists of eight corners and of five weights fit this mesh, those of four don't. That leaves
    // three sets of coordinates, one of normals and one of weights, the 5 channels expected below.
    for (const size_t corners : {8, 8, 8, 4}) AddUvws(object, L"", std::vector<Triple>(corners, {0.25f, 0.5f, 0}));
    AddNormals(object, L"", std::vector<Triple>(8, {0, 0, 1}));
    AddNormals(object, L"", std::vector<Triple>(4));
    AddWeights(object, L"", std::vector<float>(4));
    AddWeights(object, L"", std::vector<float>{0, 0, 0, 0, 0.5f});
    // The limit isn't switched on, so the angle of 1 is ignored and the mesh is smooth up to pi.
    object.Append(TAGS, TAG_PHONG).Set(PHONG_ANGLE, Real(1));
    const auto scene = Import();
    C3DGeomObject& mesh = GetMesh(*scene, L"Mesh");
    EXPECT_EQ(mesh.GetChannels()->GetChannelsNumber(CHANNEL_UVW | CHANNEL_SPEC_NORMAL | CHANNEL_WEIGHT, true), 5);
    // Equal coordinates are merged, so eight corners share a single point.
    for (const unsigned id : {5, 6, 1})
        EXPECT_EQ(mesh.GetChannelByID(id, CHANNEL_UVW)->GetPointList()->GetSize(), 1) << id;
    const auto normals = mesh.GetChannels()->GetSpecNormalChannel()->GetNormalVectorList()->GetPoints();
    EXPECT_THAT(normals, ElementsAre(Position(), Position(0, 1, 0)));
    EXPECT_TRUE(normals[0].IsFlagSet(POINT_UNSET));
    EXPECT_EQ(static_cast<CWeightChannel*>(mesh.GetChannelByID(1, CHANNEL_WEIGHT))
                  ->GetWeightPointList()
                  ->GetPoints()[4]
                  .weight,
              0.5f);
    EXPECT_FLOAT_EQ(mesh.GetSmoothAngle(), float(M_PI));
    EXPECT_THAT(GetWarnings(), HasSubstr("don't fit the mesh were left out of: Mesh"));
}

TEST_F(CinemaTest, OnlyMeshesWithAPhongTagAreSmooth) {
    const auto limit = [](Node& object) {
        Node& tag = object.Append(TAGS, TAG_PHONG);
        tag.Set(PHONG_LIMITED, Int(1));
        tag.Set(PHONG_ANGLE, Real(1));
    };
    limit(AddMesh(root, L"Mesh"));
    limit(AddCube(root, L"Cube"));
    AddMesh(root, L"Flat mesh");
    AddCube(root, L"Flat cube");
    const auto scene = Import();
    for (const wchar_t* name : {L"Mesh", L"Cube"}) EXPECT_EQ(GetMesh(*scene, name).GetSmoothAngle(), 1);
    for (const wchar_t* name : {L"Flat mesh", L"Flat cube"}) EXPECT_EQ(GetMesh(*scene, name).GetSmoothAngle(), 0);
}

TEST_F(CinemaTest, EdgeBreaksAreSharp) {
    // Edges count four to a polygon, even for a triangle: 1 belongs to polygon 0, 5 and 7 to
    // polygon 1, and 8 would need a third. The quadrangle and the triangle have 4 + 3 = 7 corners;
    // none of them gets a normal where no valid break is in use.
    const struct {
        const wchar_t* name;
        int32_t edge;
        bool areUsed;
        double angle;
        size_t normals;
        int bent;
    } cases[] = {
        {L"Of the quadrangle", 1, true, 3, 7, 0}, {L"Of the triangle", 7, true, 3, 7, 0},
        {L"Another edge", 5, true, 3, 7, 4},      {L"Beyond the angle", 5, true, 0.2, 7, 0},
        {L"Of no polygon", 8, true, 3, 0, 0},     {L"Not used", 1, false, 3, 0, 0},
        {L"With normals", 1, true, 3, 7, 3},
    };
    for (const auto& c : cases) {
        Node& mesh = AddFold(root, c.name, c.edge);
        Node& phong = *mesh.FindTag(TAG_PHONG);
        phong.Set(PHONG_EDGE_BREAKS, Int(c.areUsed));
        phong.Set(PHONG_LIMITED, Int(1));
        phong.Set(PHONG_ANGLE, Real(c.angle));
        // The expected 3 doubles as the mark of the last case. Another row with that number would
        // get normals too.
        if (c.bent == 3) AddNormals(mesh, L"", std::vector<Triple>(8, {0, 0, 1}));
    }
    const auto scene = Import();
    for (const auto& c : cases) {
        EXPECT_EQ(GetLeans(GetMesh(*scene, c.name)).size(), c.normals) << ToUtf8(c.name);
        EXPECT_EQ(CountBent(GetMesh(*scene, c.name)), c.bent) << ToUtf8(c.name);
    }
}

TEST_F(CinemaTest, WhatIsLeftOutIsNamed) {
    MarkAsGenerator(AddObject(root, 5116, L"Extrusion"));
    EXPECT_FALSE(Import());
    EXPECT_THAT(GetWarnings(), HasSubstr("save with caches): Extrusion"));

    Node& broken = AddObject(root, TYPE_POLYGON, L"Broken");
    // With three points, the 3 and the -1 point nowhere and two polygons drop out. The one in the
    // middle repeats its last corner, which makes it a triangle, the single face of the scene.
    AddPolygons(broken, std::vector<Polygon>{{0, 1, 3, 3}, {0, 1, 2, 2}, {-1, 1, 2, 2}});
    AddPoints(broken, std::vector<Vector>{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}});
    AddObject(broken, 5128, L"Bend");
    AddObject(root, TYPE_SPLINE, L"Empty").Set(SPLINE_CLOSED, Int(1));
    Node& ring = AddObject(root, TYPE_SPLINE, L"Ring");
    ring.Set(SPLINE_CLOSED, Int(1));
    AddPoints(ring, std::vector<Vector>{{1, 2, 3}, {4, 5, 6}});
    AddObject(root, TYPE_SPHERE, L"Huge").Set(SPHERE_SEGMENTS, Int(INT32_MAX));
    AddObject(root, TYPE_INSTANCE, L"Orphan");
    AddObject(root, TYPE_NULL, L"Nowhere", {{NAN, 0, 0}, {1, 1, 1}, {}});
    const auto addColors = [&](const wchar_t* name, int count) {
        Node& tag = AddObject(root, TYPE_POLYGON, name).Append(TAGS, TAG_VERTEX_COLORS);
        tag.GetChunk().Add(Chunk(TAG_VERTEX_COLORS, 1, Int(count)));
    };
    addColors(L"Painted", 3);
    addColors(L"Unpainted", 0);
    const auto scene = Import();
    EXPECT_EQ(scene->GetFaceNbr(), 1);
    EXPECT_EQ(GetMesh(*scene, L"Empty").GetPointNbr(), 0);
    // A closed spline repeats its first point at the end; the empty one above has none to repeat.
    EXPECT_THAT(GetMesh(*scene, L"Ring").GetPointList()->GetPoints(),
                ElementsAre(Position(1, 3, 2), Position(4, 6, 5), Position(1, 3, 2)));
    // The search minds capitals, so "Painted" can't be found inside "Unpainted".
    for (const char* name : {"Extrusion", "Broken", "Bend", "Huge", "Orphan", "Nowhere", "vertex colors", "Painted"})
        EXPECT_THAT(GetWarnings(), HasSubstr(name));
    EXPECT_THAT(GetWarnings(), testing::Not(HasSubstr("Unpainted")));
}

TEST_F(CinemaTest, InstancesThatDoubleOneAnotherEnd) {
    Node* level = &AddMesh(root, L"Seed");
    // Two instances of the level before double the faces each time, up to 2^60 seeds. The
    // remainder is taken before the shift, so the offsets run from 1 to 524288 and start again,
    // and the shift stays within an int.
    for (int i = 0; i < 60; i++) {
        Node& next = AddObject(root, TYPE_NULL, L"Level");
        for (const double y : {0.0, 1.0 * (1 << i % 20)})
            AddObject(next, TYPE_INSTANCE, L"Half", {{0, y, 0}, {1, 1, 1}, {}}).Set(INSTANCE_LINK, level->MakeLink());
        level = &next;
    }
    EXPECT_TRUE(Import());
    EXPECT_THAT(GetWarnings(), HasSubstr("too many faces"));
}

TEST_F(CinemaTest, DamageAndCancellingAreFailures) {
    AddMesh(root, L"Mesh");
    EXPECT_FALSE(Read(folder.Write("cut.c4d", document->Save().substr(0, 500))));
    EXPECT_EQ(result, IO_CANNOT_OPEN);
    EXPECT_THAT(GetWarnings(), HasSubstr("cut short"));
    SetCancelThread(true);
    EXPECT_FALSE(Import());
    // The switch outlives the import, so it is turned back before the result is checked.
    SetCancelThread(false);
    EXPECT_EQ(result, IO_CANCELLED);
}
