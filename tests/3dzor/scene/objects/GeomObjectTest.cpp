/*
 * Checks the operations that rework a mesh: bounding boxes, mirroring, welding, joining,
 * extracting, splitting and triangulating. A mesh consists of points, faces and channels, and
 * channels come in two kinds here: texture channels have face lists of their own, parallel to the
 * mesh's, while weights go by point number. Most tests therefore change the mesh and then check
 * that its channels have followed. The helpers number their values, so that a value tells where it
 * came from after points and faces have been renumbered.
 */
#include "tests/3dzor/scene/TestScenes.h"

#include <gtest/gtest.h>

#include <functional>
#include <numbers>
#include <tuple>

namespace {

using Faces = std::vector<std::vector<int>>;

// A skipped face of a channel comes out as an empty list, so the results keep one entry per face
// and can be compared by position.
Faces GetFaces(const CFaceList& list) {
    Faces faces;
    for (int i = 0; i < list.GetSize(); i++) {
        const auto corners = list.GetCorners(i);
        faces.emplace_back(corners.begin(), corners.end());
    }
    return faces;
}

/// Two triangles side by side, their common edge's points present twice.
CRef<C3DObject> MakeTwoTriangles(float scale = 1) {
    const float s = scale;
    // Points 1 and 3 lie at (s, 0, 0), points 2 and 5 at (0, s, 0). The tests count on this:
    // welding equal points takes 6 down to 4.
    return CRef(MakeMesh({{0, 0, 0}, {s, 0, 0}, {0, s, 0}, {s, 0, 0}, {s, s, 0}, {0, s, 0}}, {{0, 1, 2}, {3, 4, 5}}));
}

/// Texture coordinates: one value for each corner of each face, the given ones.
CUVWChannel* AddTexture(C3DGeomObject& mesh, unsigned id, const Faces& faces, int values) {
    auto* channel = new CUVWChannel(id);
    for (int i = 0; i < values; i++) channel->GetUVWPointList()->Add({float(i), 0, 0});
    // Each face starts with three corners; SetCorners may give it another number, as for the
    // quadrangle in the extraction test.
    channel->GetFaceList()->SetSize(int(faces.size()), 3);
    CFace face;
    // GetFace fails past the last face, which ends the loop. What is set on face reaches the list
    // itself, so nothing is written back.
    for (unsigned i = 0; channel->GetFaceList()->GetFace(i, face); i++)
        if (faces[i].empty())
            face.SetFlag(FACE_SKIPPED, true);
        else
            face.SetCorners(faces[i]);
    mesh.AddChannel(channel);
    return channel;
}

/// A weight for each point: its number.
CWeightChannel* AddWeights(C3DGeomObject& mesh) {
    auto* weights = new CWeightChannel;
    for (int i = 0; i < mesh.GetPointNbr(); i++) weights->GetWeightPointList()->Add(CWeightPoint(float(i)));
    mesh.AddChannel(weights);
    return weights;
}

std::vector<float> GetWeights(const C3DGeomObject& mesh) {
    std::vector<float> weights;
    if (const CChannel* channel = mesh.GetChannels()->GetChannelByIndex(0, CHANNEL_WEIGHT, true))
        for (const CWeightPoint& point : static_cast<const CWeightChannel*>(channel)->GetWeightPointList()->GetPoints())
            weights.push_back(point.weight);
    return weights;
}

CRef<C3DObject> MakeCube(bool withUV = false) {
    C3DSceneNode* node = CreateCube({}, 2, 2, 2, withUV, 0, 5);
    // The reference has to be taken before the node is deleted, or the cube would go with it.
    // Share adds a reference, while CRef around a new object takes over the one it has.
    const CRef<C3DObject> cube = CRef<C3DObject>::Share(ObjectAs<C3DObject>(node->GetBaseObject()));
    delete node;
    return cube;
}

}

TEST(GeomObject, KeepsItsBoxesUpToDate) {
    const CRef<C3DObject> mesh(MakeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {9, 9, 9}}, {{0, 1, 2}}));
    Position min, max;
    // A failed query shows as (-1, -1, -1), which is no corner of the boxes expected here.
    const auto box = [&](unsigned mode, unsigned flags = 0) {
        return mesh->GetBoundingBox(min, max, mode, flags) ? max : Position(-1, -1, -1);
    };
    EXPECT_EQ(box(BOX_POINTS), Position(9, 9, 9));
    // Point 3 at (9, 9, 9) belongs to no face. Adding BOX_FACES limits the box to points that
    // faces use.
    EXPECT_EQ(box(BOX_FACES | BOX_POINTS), Position(1, 1, 0));
    mesh->GetPointList()->ElementAt(1)->SetFlag(POINT_BORDER, true);
    // A box for flagged points must not replace the one for the whole mesh, which is asked for
    // again in the next line. With no point flagged, as for POINT_3D_CORNER, there is no box.
    EXPECT_EQ(box(BOX_POINTS, POINT_BORDER), Position(1, 0, 0));
    EXPECT_EQ(box(BOX_POINTS), Position(9, 9, 9));
    EXPECT_EQ(box(BOX_POINTS, POINT_3D_CORNER), Position(-1, -1, -1));
    C4x4TMatrix<float> move;
    move.SetTranslation(1, 0, 0);
    mesh->MatrixTransform(move);
    EXPECT_EQ(box(BOX_POINTS), Position(10, 9, 9));
    EXPECT_EQ(box(BOX_FACES), Position(2, 1, 0));
    mesh->GetFaceList()->SetFaceFlag(0, FACE_INVALID, true);
    // Clean drops the invalid face and then has no face left to keep a point for, so even the
    // points of the triangle go.
    mesh->Clean();
    EXPECT_EQ(mesh->GetPointNbr(), 0);
    EXPECT_TRUE(mesh->IsFlagSet(OBJECT_EMPTY));
    EXPECT_EQ(box(BOX_POINTS), Position(-1, -1, -1));

    const CRef<C3DObject> skipped(MakeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}}, {{0, 1, 2}, {1, 3, 2}}));
    // Point 3 is used by the skipped face alone. If Clean removed the point but kept the face, a
    // corner would refer to a point that no longer exists.
    skipped->GetFaceList()->SetFaceFlag(1, FACE_SKIPPED, true);
    skipped->Clean();
    EXPECT_EQ(skipped->GetPointNbr(), 3);
    EXPECT_EQ(GetFaces(*skipped->GetFaceList()), (Faces{{0, 1, 2}})) << "no face stays without its points";
}

TEST(GeomObject, MirroringTurnsFacesOver) {
    const CRef<C3DObject> cube = MakeCube(true);
    const auto outward = [&] {
        const auto normals = cube->GetFaceNormalChannel()->GetNormalVectorList()->GetPoints();
        // The sum of a face's corners points from the origin towards the face, as the cube lies
        // around the origin. Its length does not matter, just the sign of the product with the
        // normal.
        for (int i = 0; i < 6; i++) {
            Position centre;
            for (const int corner : std::as_const(*cube->GetFaceList()).GetCorners(i))
                centre += *cube->GetPointList()->ElementAt(corner);
            if (Dot(centre, normals[i]) <= 0) return false;
        }
        return true;
    };
    const CUVWChannel* channel = static_cast<CUVWChannel*>(cube->GetChannelByIndex(0, CHANNEL_UVW));
    const Faces texture = GetFaces(*channel->GetFaceList());
    EXPECT_TRUE(outward());
    C4x4TMatrix<float> mirror;
    mirror.SetScale(-1, 1, 1);
    cube->MatrixTransform(mirror);
    EXPECT_TRUE(outward());
    // Scaling by -1 turns the corner order inside out, so MatrixTransform has to reverse it to
    // keep the normals outward. The texture's corners are reversed in step, or they would belong
    // to other points.
    EXPECT_NE(GetFaces(*channel->GetFaceList()), texture);
    cube->FlipNormals();
    // Reversing twice restores the first order exactly, including the corner each face starts
    // with.
    EXPECT_EQ(GetFaces(*channel->GetFaceList()), texture);
}

TEST(GeomObject, ChangesOnlyWhatIsItsOwn) {
    const CRef<C3DObject> cube = MakeCube(true), another = MakeTwoTriangles();
    const auto describe = [](const C3DObject& object) {
        std::vector<float> places;
        for (const Position& p : std::as_const(*object.GetPointList()).GetPoints())
            places.insert(places.end(), {p.x, p.y, p.z});
        const std::span<const uint32_t> materials = std::as_const(*object.GetFaceList()).GetMaterials();
        return std::tuple(places, GetFaces(*object.GetFaceList()), std::vector(materials.begin(), materials.end()));
    };
    const auto before = describe(*cube);
    const std::pair<const char*, std::function<void(C3DObject&)>> changes[] = {
        {"turning", [](C3DObject& twin) { twin.FlipNormals(); }},
        {"materials", [](C3DObject& twin) { twin.ReplaceMaterial(0, 3); }},
        {"scaling",
         [](C3DObject& twin) {
             C4x4TMatrix<float> scale;
             scale.SetScale(2, 2, 2);
             twin.MatrixTransform(scale);
         }},
        {"welding", [](C3DObject& twin) { twin.Weld3DPoints(2, true, CHANNEL_ALL); }},
        {"joining", [&](C3DObject& twin) { twin.Concatenate(nullptr, {another.Get()}); }},
        {"splitting", [](C3DObject& twin) { twin.DisconnectBorderFaces(CHANNEL_UVW, POINT_BORDER); }},
    };
    for (const auto& [name, change] : changes) {
        // The new object takes over one reference to each of the three parts, so each is counted
        // up first. Otherwise twin would release parts that cube still uses.
        cube->GetPointList()->AddRef();
        cube->GetFaceList()->AddRef();
        cube->GetChannels()->AddRef();
        const CRef<C3DObject> twin(new C3DObject(cube->GetPointList(), cube->GetFaceList(), cube->GetChannels()));
        // twin shares its points, faces and channels with cube at this moment. A change has to
        // copy what it alters before writing, or cube would change too.
        change(*twin);
        EXPECT_NE(describe(*twin), before) << name;
        EXPECT_EQ(describe(*cube), before) << name;
        // The cube's table of materials must not follow the twin either, whose material 0 has been
        // replaced by 3 in one of the cases.
        EXPECT_TRUE(cube->GetMaterialsHashMap()->IsFound(0)) << name;
    }
}

TEST(GeomObject, WeldsWhatIsNearEnough) {
    const struct {
        const char* name;
        float scale;
        double tolerance;
        bool absolute;
        std::initializer_list<CWeldRule> rules;
        int points;
        bool keepsFlagged;
    } cases[] = {
        {"equal points", 1, 0, true, {}, 5, true},
        {"equal points of a tiny model", 1e-5f, 0, true, {}, 5, true},
        {"a true distance", 1, 0.02, true, {}, 4, false},
        {"too short a distance", 1, 0.005, true, {}, 5, true},
        {"a share of the size", 1e-5f, 0.02, false, {}, 4, false},
        {"too small a share", 1e-5f, 0.005, false, {}, 5, true},
        {"flagged points stay, and take in earlier ones", 1, 0.02, true, {{POINT_BORDER, 1}}, 4, true},
        {"flagged points stay alone", 1, 0.02, true, {{POINT_BORDER, 1 | 4}}, 5, true},
        {"unflagged points absorb nothing", 1, 0.02, true, {{POINT_BORDER, 8}}, 6, true},
    };
    for (const auto& c : cases) {
        const CRef<C3DObject> mesh = MakeTwoTriangles(c.scale);
        // Points 2 and 5 are now 0.01 apart at scale 1, while points 1 and 3 stay equal. So 0.02
        // joins both pairs and leaves 4 points, and 0.005 joins one and leaves 5. At scale 1e-5
        // the gap shrinks to 1e-7, which is why a relative tolerance of 0.02 is measured against
        // the size of the mesh.
        mesh->GetPointList()->ElementAt(5)->y *= 1.01f; // the other shared point is exactly equal
        // The flag shows which point of a pair survives. Without rules the earlier point 2 stays
        // and the flag is lost; with the rule of value 1, point 5 stays and takes in point 2.
        mesh->GetPointList()->ElementAt(5)->SetFlag(POINT_BORDER, true);
        mesh->Weld3DPoints(c.tolerance, c.absolute, 0xFFFF, c.rules);
        EXPECT_EQ(mesh->GetPointNbr(), c.points) << c.name;
        EXPECT_EQ(mesh->GetFaceNbr(), 2) << c.name;
        EXPECT_EQ(std::ranges::any_of(mesh->GetPointList()->GetPoints(),
                                      [](const auto& point) { return point.IsOneFlagSet(POINT_BORDER); }),
                  c.keepsFlagged)
            << c.name;
    }
    const CRef<C3DCurve> curve(new C3DCurve);
    curve->SetPointList(new C3DPointList);
    for (const float x : {0.0f, 0.0f, 1.0f}) curve->GetPointList()->Add({x, 0, 0});
    // The weights are 0, 1 and 2. Welding removes one of the first two points, so the last point
    // moves to index 1 and must bring its weight 2 along, although no channels are named in the
    // call.
    const CWeightChannel* const weights = AddWeights(*curve);
    EXPECT_TRUE(curve->Weld3DPoints(0, true, 0));
    EXPECT_EQ(curve->GetPointNbr(), 2);
    ASSERT_EQ(weights->GetPointList()->GetSize(), 2);
    EXPECT_EQ(weights->GetWeightPointList()->ElementAt(1)->weight, 2) << "weights stay with their points";
}

TEST(GeomObject, ConcatenatesMeshesWithTheirChannels) {
    const CRef<C3DScene> scene(new C3DScene);
    C3DMaterial* material = scene->CreateNewMaterial();
    material->AddMaterialMap(L"a.png", 11, MAP_DIFFUSE, PROJECTION_UV);
    const CRef<C3DObject> first = MakeTwoTriangles(), second = MakeTwoTriangles();
    AddTexture(*first, 11, {{0, 1, 2}, {}}, 3);
    AddTexture(*second, 12, {{}, {0, 1, 2}}, 3);
    first->GetFaceList()->GetMaterials()[1] = material->GetMaterialID();
    first->SetGlobalUVWChannel(11);
    AddWeights(*first);
    const CRef<C3DCurve> curve(new C3DCurve);
    curve->SetPointList(new C3DPointList);

    const CRef<C3DObject> sum(new C3DObject(new C3DPointList, new C3DFaceList, nullptr));
    // The null entry and the empty curve add nothing. The corners of the second mesh are raised by
    // the 6 points before it, its texture corners by the 3 values before them.
    ASSERT_TRUE(sum->Concatenate(scene.Get(), {first.Get(), curve.Get(), nullptr, second.Get()}));
    EXPECT_EQ(GetFaces(*sum->GetFaceList()), (Faces{{0, 1, 2}, {3, 4, 5}, {6, 7, 8}, {9, 10, 11}}));
    ASSERT_EQ(sum->GetChannels()->GetSize(), 2);
    // The second mesh has no weights. Its six points get 0, as the channel needs a value for each
    // point of the sum.
    EXPECT_EQ(GetWeights(*sum), (std::vector<float>{0, 1, 2, 3, 4, 5, 0, 0, 0, 0, 0, 0}));
    const CChannel& texture = *sum->GetChannelByIndex(0, CHANNEL_UVW, true);
    EXPECT_EQ(GetFaces(*texture.GetFaceList()), (Faces{{0, 1, 2}, {}, {}, {3, 4, 5}}));
    // Everybody follows the channel's new id.
    EXPECT_EQ(texture.GetChannelID(), 12u);
    // Channels 11 and 12 have become one with id 12. The global channel of the first mesh and the
    // map of its material were set to 11, and would find no coordinates if they kept that number.
    EXPECT_EQ(sum->GetGlobalUVWChannel(), 12u);
    EXPECT_EQ(material->GetDiffuseMaps()->GetChannelID(), 12u);

    const C3DFilterByMaterial filter(material->GetMaterialID());
    // The result replaces what sum held before. Face 1 of the first mesh is the one with this
    // material; its corners 3, 4, 5 are renumbered from 0, so point 1 is the former point 4 at (1,
    // 1, 0).
    ASSERT_TRUE(sum->Concatenate(nullptr, {first.Get(), second.Get()}, &filter));
    EXPECT_EQ(GetFaces(*sum->GetFaceList()), (Faces{{0, 1, 2}}));
    EXPECT_EQ(*sum->GetPointList()->ElementAt(1), Position(1, 1, 0));
    EXPECT_FALSE(sum->Concatenate(nullptr, {curve.Get()}));
}

TEST(GeomObject, ConcatenatedFacesFindTheirTextureCoordinates) {
    for (const bool materialsFollow : {true, false}) {
        const CRef<C3DScene> scene(new C3DScene);
        std::array<C3DMaterial*, 2> materials{scene->CreateNewMaterial(), scene->CreateNewMaterial()};
        for (unsigned i = 0; i < 2; i++) materials[i]->AddMaterialMap(L"a.png", i + 1, MAP_DIFFUSE, PROJECTION_UV);
        const CRef<C3DObject> parts[] = {MakeTwoTriangles(), MakeTwoTriangles(), MakeTwoTriangles()};
        // The first part has both channels, with valid coordinates for the same faces, and the
        // others have one each. Whichever channels are joined, a face must still find its own
        // coordinates through its material.
        const std::vector<unsigned> channels[] = {{1, 2}, {1}, {2}};
        for (size_t i = 0; i < 3; i++)
            for (const unsigned channel : channels[i]) {
                AddTexture(*parts[i], channel, {{0, 1, 2}, {0, 1, 2}}, 3);
                // Material 1 goes to face 0 and material 2 to face 1, each in parts that have its
                // channel. In the sum, faces 3 and 4 keep the material they were made with.
                parts[i]->GetFaceList()->GetMaterials()[channel - 1] = materials[channel - 1]->GetMaterialID();
            }
        const CRef<C3DObject> sum(new C3DObject(new C3DPointList, new C3DFaceList, nullptr));
        // Without a scene the materials cannot be told of a new channel number, so the sum has to
        // keep numbers that their maps already use.
        ASSERT_TRUE(sum->Concatenate(materialsFollow ? scene.Get() : nullptr,
                                     {parts[0].Get(), parts[1].Get(), parts[2].Get()}));
        for (size_t face = 0; face < 6; face++) {
            const C3DMaterial* material = scene->GetMaterialByID(sum->GetFaceList()->GetMaterials()[face]);
            const CMaterialMap* map = material ? material->GetDiffuseMaps() : nullptr;
            // A face whose material has no map needs no coordinates.
            if (!map) continue;
            const CChannel* channel = sum->GetChannelByID(map->GetChannelID(), CHANNEL_UVW);
            EXPECT_TRUE(channel && channel->GetFaceList()->IsValid(face)) << face;
        }
        if (!materialsFollow) {
            EXPECT_EQ(materials[0]->GetDiffuseMaps()->GetChannelID(), 1u);
        }
    }
}

TEST(GeomObject, ExtractsFacesByTheirCorners) {
    // The faces have 3, 4, 3 and 5 corners, so each query below picks a different set of them.
    const CRef<C3DObject> mesh(MakeMesh({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {2, 0, 0}, {2, 1, 0}},
                                        {{0, 1, 3}, {1, 4, 5, 2}, {1, 2, 3}, {0, 1, 4, 5, 3}}));
    AddTexture(*mesh, 3, {{}, {3, 2, 1, 0}, {}, {}}, 4);
    AddWeights(*mesh);
    const CRef<C3DObject> quads(mesh->SubObject(4, SUBOBJECT_EQUAL)), larger(mesh->SubObject(4, SUBOBJECT_GREATER)),
        triangles(mesh->SubObject(3, SUBOBJECT_EQUAL));
    EXPECT_EQ(GetFaces(*quads->GetFaceList()), (Faces{{0, 1, 2, 3}}));
    EXPECT_EQ(*quads->GetPointList()->ElementAt(1), Position(2, 0, 0));
    // Values are taken over in the order in which corners use them. The quadrangle's texture
    // corners are 3, 2, 1, 0, so the former value 3 comes first; likewise its points 1, 4, 5, 2
    // become 0, 1, 2, 3.
    EXPECT_EQ(static_cast<CUVWChannel*>(quads->GetChannels()->GetAt(0))->GetUVWPointList()->ElementAt(0)->u, 3);
    EXPECT_EQ(GetWeights(*quads), (std::vector<float>{1, 4, 5, 2}));
    EXPECT_EQ(larger->GetPointNbr(), 5);
    EXPECT_EQ(triangles->GetFaceNbr(), 2);
    // The channel left is that of the weights. The texture belonged to the quadrangle alone and is
    // not carried along empty.
    EXPECT_EQ(triangles->GetChannels()->GetSize(), 1) << "no face there has a texture";
    // There is no object without faces: null comes back when no face fits, and also for a mode
    // that is not known.
    EXPECT_EQ(mesh->SubObject(6, SUBOBJECT_EQUAL), nullptr);
    EXPECT_EQ(mesh->SubObject(3, _SUBOBJECT_MODE(2)), nullptr);
}

TEST(GeomObject, SplitsPointsWhereValuesDiffer) {
    const CRef<C3DObject> cube = MakeCube();
    // 24 values for 24 corners: where three faces meet, their values all differ, so no point can
    // stay shared.
    AddTexture(*cube, 1,
               {{0, 1, 2, 3}, {4, 5, 6, 7}, {8, 9, 10, 11}, {12, 13, 14, 15}, {16, 17, 18, 19}, {20, 21, 22, 23}}, 24);
    const CWeightChannel* const weights = AddWeights(*cube);
    const Faces before = GetFaces(*cube->GetFaceList());
    std::vector<std::vector<int>> groups;
    // With the last argument true the call just reports that points would be split. Faces are left
    // as they are, which the next check confirms.
    EXPECT_TRUE(cube->DisconnectBorderFaces(CHANNEL_UVW, 0, 0, &groups, true));
    EXPECT_EQ(GetFaces(*cube->GetFaceList()), before);
    EXPECT_TRUE(cube->DisconnectBorderFaces(CHANNEL_UVW, POINT_BORDER, 0, &groups));
    // Each of the 8 points becomes three, one for each face that meets there: 8 * 3 = 24.
    EXPECT_EQ(cube->GetPointNbr(), 24);
    ASSERT_EQ(groups.size(), 8u);
    for (const auto& group : groups) {
        EXPECT_EQ(group.size(), 3u);
        for (const int point : group) {
            EXPECT_EQ(*cube->GetPointList()->ElementAt(point), *cube->GetPointList()->ElementAt(group[0]));
            // The first entry of a group is the original point, and the weights were equal to the
            // point numbers. So the copies must have the number of that first point as their
            // weight.
            EXPECT_EQ(weights->GetWeightPointList()->ElementAt(point)->weight, float(group[0]));
        }
    }
    EXPECT_FALSE(cube->DisconnectBorderFaces(CHANNEL_UVW)); // nothing left
}

TEST(GeomObject, TriangulatesAndMergesBack) {
    const CRef<C3DObject> cube = MakeCube(true);
    EXPECT_FALSE(cube->IsTriangular());
    EXPECT_TRUE(cube->Triangulate(CHANNEL_UVW));
    EXPECT_TRUE(cube->IsTriangular());
    EXPECT_EQ(cube->GetFaceNbr(), 12);
    // Each of the 6 squares gives two triangles. The texture's face list has to be cut in step, as
    // its faces are matched with the mesh's by index.
    EXPECT_EQ(cube->GetChannels()->GetAt(0)->GetFaceList()->GetSize(), 12);
    // False means that nothing had to be done, not that the call failed; the same goes for the
    // second merge below.
    EXPECT_FALSE(cube->Triangulate(CHANNEL_UVW));
    EXPECT_TRUE(cube->MergeCoplanarFaces(0.01, 0));
    EXPECT_EQ(cube->GetFaceNbr(), 6);
    // The triangles of each side are one square again, but the texture channel does not survive
    // this merge, which was given 0 as its second argument.
    EXPECT_EQ(cube->GetChannels()->GetSize(), 0);
    EXPECT_FALSE(cube->MergeCoplanarFaces(0.01, 0));
}
