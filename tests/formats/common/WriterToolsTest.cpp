/*
 * Builds small scenes from OBJ text or straight in memory, saves them in many formats and checks
 * the warnings in the log or what a second read gives back. Smoothness is judged by counting
 * corners whose normals lean away from their face. CompleteNormals fills in normals that a file
 * does not state, so a check that the file itself holds or lacks them has to come before that
 * call.
 */
#include "formats/common/WriterTools.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "tests/3dzor/scene/TinyScene.h"
#include "tests/formats/FormatTest.h"

using WriterTools = FormatTest;

// The triangle lies flat in the xy plane, yet its third corner has the normal (0, 0.6, 0.8), so
// the normals tell more than the face does. The trimmed log is compared whole, so an extra warning
// fails too.
TEST_F(WriterTools, SaysWhatTheFormatCannotHold) {
    const CRef<C3DScene> scene = Read(folder.Write("model.obj", "v 0 0 0\nv 1 0 0\nv 0 1 0\nvt 0 0\nvn 0 0 1\n"
                                                                "vn 0 0.6 0.8\nf 1/1/1 2/1/1 3/1/2\n"));
    ASSERT_TRUE(scene);
    const std::pair<const char*, const char*> cases[] = {
        {"model.obj", ""},
        {"model.ply", "The format can't hold specified normals"},
        {"model.stl", "The format can't hold texture coordinates, specified normals"},
    };
    for (const auto& [name, warning] : cases) {
        CSceneExportOptions options;
        C3DIo io(CFileNameSpec(folder.File(name), 0), FILE_PARSER_SILENT);
        ASSERT_TRUE(io.Save(false, scene.Get(), &options));
        EXPECT_EQ(ToUtf8(options.GetLogText(IoLogInfo::warning).Trim()), warning);
    }
}

TEST_F(WriterTools, SaysWhatOfTexturesGetsLost) {
    using namespace std::string_literals;
    // The s suffix makes a std::string of the full length; as a plain char pointer the text would
    // end at its first zero byte.
    folder.Write("a.png", "\x89PNG\r\n\x1A\n\0\0\0\x0DIHDR\0\0\0\1\0\0\0\1\x08\6\0\0\0crc."s); // with alpha
    // One material causes the losses in the table below: Kd tints a.png, -clamp on stops it from
    // repeating, and map_Ka adds a texture of the ambient color.
    folder.Write("model.mtl", "newmtl paint\nKd 1 0.5 0\nmap_Kd -clamp on a.png\nmap_Ka b.png\n");
    const CRef<C3DScene> scene =
        Read(folder.Write("model.obj", "mtllib model.mtl\nv 0 0 0\nv 1 0 0\nv 0 1 0\nvt 0 0\nvt 2 0\nusemtl paint\n"
                                       "f 1/1 2/2 3/1\n"));
    ASSERT_TRUE(scene);
    const std::pair<const char*, const char*> cases[] = {
        {"a.skp", "tints of textures"},
        {"a.lwo", "tints of textures"},
        {"a.lxo", "tints of textures"},
        {"a.c4d", "tints of textures"},
        {"a.c4d", "textures of the ambient color"},
        {"a.ma", "tints of textures"},
        {"a.x", "textures that don't repeat"},
        {"a.lwo", "textures that don't repeat"},
        {"a.x", "textures whose alpha is ignored"},
        {"a.wrl", "textures whose alpha is ignored"},
    };
    for (const auto& [name, warning] : cases) {
        CSceneExportOptions options;
        ASSERT_TRUE(C3DIo(CFileNameSpec(folder.File(name), 0), FILE_PARSER_SILENT).Save(false, scene.Get(), &options));
        EXPECT_GE(options.GetLogText(IoLogInfo::warning).Find(CString(FromUtf8(warning))), 0) << name;
    }

    folder.Write("model.mtl", "newmtl paint\nmap_Kd a.png\n"); // no color, so no tint
    CSceneExportOptions options;
    // model.obj is unchanged and still names model.mtl, so reading it again picks up the new
    // material.
    const CRef<C3DScene> untinted = Read(folder.File("model.obj"));
    ASSERT_TRUE(
        C3DIo(CFileNameSpec(folder.File("a.lwo"), 0), FILE_PARSER_SILENT).Save(false, untinted.Get(), &options));
    EXPECT_LT(options.GetLogText(IoLogInfo::warning).Find(L"tints"), 0);
}

// An untinted material shows its texture as it is, so white is expected where the image exists.
// Where it is missing, the blue of the material has to survive instead.
TEST_F(WriterTools, KeepsWhatTexturesShow) {
    const CRGBColor blue(0, 128, 255), white(255, 255, 255);
    folder.Write("there.png", "");
    for (const char* name : {"a.obj", "a.3ds", "a.wrl", "a.x", "a.xsi", "a.cob", "a.lxo", "a.ma"})
        for (const auto& [texture, color] : {std::pair("there.png", white), {"missing.png", blue}}) {
            SCOPED_TRACE(std::string(name) + " with " + texture);
            const CRef<C3DScene> scene(C3DScene::Create());
            scene->SetFilename(CFileNameSpec(folder.File("scene.lwo"), 0));
            C3DMaterial& material = *scene->CreateNewMaterial();
            material.SetDiffuseColor(0, blue);
            material.SetFlag(MATERIAL_UNTINTED);
            material.AddMaterialMap(FromUtf8(texture), unsigned(-1), MAP_DIFFUSE, PROJECTION_UV)
                ->SetFlag(MAP_NO_TILING_U | MAP_NO_TILING_V);
            C3DObject* square = MakeSquare();
            std::ranges::fill(square->GetFaceList()->GetMaterials(), material.GetMaterialID());
            auto* channel = new CUVWChannel;
            channel->GetUVWPointList()->Add({0.5f, 0.5f, 0});
            channel->GetUVWFaceList()->SetTriangles(2);
            square->AddChannel(channel);
            AddNode(*scene, L"Square", square);
            ASSERT_TRUE(Save(*scene, folder.File(name)));

            const CRef<C3DScene> back = Read(folder.File(name));
            ASSERT_TRUE(back);
            const std::vector<const C3DMaterial*> materials = GetMaterials(*back);
            // GetDiffuseMaps serves as the predicate, with a null pointer as false, so this finds
            // the first material that has a diffuse texture.
            const auto read = std::ranges::find_if(materials, &C3DMaterial::GetDiffuseMaps);
            ASSERT_NE(read, materials.end());
            EXPECT_EQ(GetTint(**read, *back), color);
            // For the five formats outside this list the flags must be gone, so the test also
            // fails when one of them starts to keep them.
            const bool keepsBorders = std::string_view("a.obj a.3ds a.wrl").find(name) != std::string_view::npos;
            EXPECT_EQ((*read)->GetDiffuseMaps()->IsFlagSet(MAP_NO_TILING_U | MAP_NO_TILING_V), keepsBorders);
        }
}

// The two sets differ in u, 0.25 and 0.75, and no material says which one it uses, so the first
// has to win. The log is compared whole, so the loss must be told once and nothing else.
TEST_F(WriterTools, KeepsTheFirstTextureCoordinatesWhenNoMaterialNamesAny) {
    const CRef<C3DScene> scene(C3DScene::Create());
    C3DObject* square = MakeSquare();
    for (const float u : {0.25f, 0.75f}) {
        auto* channel = new CUVWChannel;
        channel->GetUVWPointList()->Add({u, 0.5f, 0});
        channel->GetUVWFaceList()->SetTriangles(2);
        square->AddChannel(channel);
    }
    AddNode(*scene, L"Square", square);
    for (const char* name : {"a.obj", "a.3ds", "a.cob"}) {
        SCOPED_TRACE(name);
        CSceneExportOptions options;
        ASSERT_TRUE(C3DIo(CFileNameSpec(folder.File(name), 0), FILE_PARSER_SILENT).Save(false, scene.Get(), &options));
        EXPECT_EQ(options.GetLogText(IoLogInfo::warning),
                  L"The format can't hold a second set of texture coordinates\n");
        const CRef<C3DScene> back = Read(folder.File(name));
        const C3DGeomObject& object = *back->GetChildNode()->GetGeomObject();
        ASSERT_EQ(object.GetChannels()->GetChannelsNumber(CHANNEL_UVW, true), 1);
        const auto* channel = static_cast<const CUVWChannel*>(object.GetChannelByIndex(0, CHANNEL_UVW));
        EXPECT_EQ(channel->GetUVWPointList()->GetPoints()[0], CUVWPoint(0.25f, 0.5f, 0));
    }
}

TEST_F(WriterTools, KeepsUpToWhichAngleAMeshIsSmooth) {
    // In radians, so about 57 degrees. The faces point along (0, 0, 1) and (-0.8, 0, 1), so the
    // cosine between them is 1 / sqrt(1.64) = 0.78, which is 39 degrees.
    constexpr float kAngle = 1; // more than the fold has, which is more than the usual angle
    for (const std::string smooth : {"the object", "its material", "one material of two", "its normals"})
        for (const char* name :
             {"a.obj", "a.3ds", "a.x", "a.xsi", "a.lxo", "a.wrl", "a.c4d", "a.cob", "a.lwo", "a.ma"}) {
            SCOPED_TRACE(name + (", by " + smooth));
            const CRef<C3DScene> scene(C3DScene::Create());
            C3DMaterial& material = *scene->CreateNewMaterial();
            std::vector<C3DTPoint<float>> points{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {2, 0, 0.8f}};
            TinyFaces faces{{0, 1, 2}, {1, 3, 2}};
            const bool hasFlatFold = smooth == "one material of two";
            if (hasFlatFold) {
                // A second fold beside the first, which must stay flat. Its last triangle lies in
                // the plane of its first, so no corner bends there either.
                points.insert(points.end(), {{5, 0, 0}, {6, 0, 0}, {6, 1, 0}, {7, 0, 0.8f}, {5, 1, 0}});
                faces.insert(faces.end(), {{4, 5, 6}, {5, 7, 6}, {4, 6, 8}});
            }
            C3DObject* fold = MakeMesh(points, faces);
            std::ranges::fill(fold->GetFaceList()->GetMaterials(), material.GetMaterialID());
            if (hasFlatFold) {
                C3DMaterial& flat = *scene->CreateNewMaterial();
                flat.SetSmoothAngle(0, 0);
                flat.SetDiffuseColor(0, {255, 0, 0});
                std::ranges::fill(fold->GetFaceList()->GetMaterials().subspan(2), flat.GetMaterialID());
            }
            // The case of the normals also starts with an angle in the material, for
            // CompleteNormals to round the fold by. It is taken back afterwards, so that the
            // normals alone carry the smoothness into the file.
            smooth == "the object" ? fold->SetSmoothAngle(kAngle) : material.SetSmoothAngle(0, kAngle);
            AddNode(*scene, L"Fold", fold);
            if (smooth == "its normals") {
                auto* normals = new CSpecNormalChannel;
                fold->AddChannel(normals);
                CompleteNormals(*normals, *fold, *scene);
                material.SetSmoothAngle(0, -1); // which says nothing
            }
            ASSERT_TRUE(Save(*scene, folder.File(name)));

            const CRef<C3DScene> back = Read(folder.File(name));
            ASSERT_TRUE(back);
            C3DGeomObject* object = nullptr;
            int bent = 0;
            for (C3DNodePos pos = back->GetFirstNode(OBJECT_POLYGON); pos;) {
                back->GetNextNode(object, pos);
                CompleteNormals(*object, *back);
                for (const float cosine : GetLeans(*object)) { // none where it is flat
                    // A normal halfway between the faces leans about 19 degrees from each, a
                    // cosine of 0.94. One that took over the other face's direction would give
                    // 0.78 and fail.
                    EXPECT_GT(cosine, 0.8f);
                    bent += cosine < 0.99f;
                }
            }
            // The triangles share two points, which makes 2 * 2 = 4 rounded corners. The sum runs
            // over the objects read back, since a format may split the mesh by material.
            EXPECT_EQ(bent, 4);
        }
}

namespace {

/// Two triangles that bend by 39 degrees.
C3DObject* MakeFold() { return MakeMesh({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {2, 0, 0.8f}}, {{0, 1, 2}, {1, 3, 2}}); }

}

// Even rounds state the angle on the object, odd ones on two materials, and i / 2 picks the
// format: round 7 saves a.lxo with materials. Formats with 0 lose the smoothness along with the
// normals.
TEST_F(WriterTools, LeavesOutNormalsThatTellAnAngle) {
    const std::pair<const char*, int> cases[] = {
        // and how many corners are smooth by other means
        {"a.obj", 0}, {"a.x", 0}, {"a.xsi", 0}, {"a.lxo", 4}, {"a.c4d", 4}, {"a.3ds", 4}, {"a.lwo", 4},
    };
    for (size_t i = 0; i < 2 * std::size(cases); i++) {
        const auto& [name, smoothCorners] = cases[i / 2];
        SCOPED_TRACE(name);
        const CRef<C3DScene> scene(C3DScene::Create());
        C3DObject* fold = MakeFold();
        if (i % 2 == 0) fold->SetSmoothAngle(1);
        for (size_t face = 0; face < 2 && i % 2 == 1; face++) { // each with an angle of its own
            C3DMaterial& material = *scene->CreateNewMaterial();
            // Both angles exceed the 0.67 radians of the fold, so its edge is smooth whichever
            // face is asked.
            material.SetSmoothAngle(0, face == 0 ? 0.9f : 1);
            fold->GetFaceList()->GetMaterials()[face] = material.GetMaterialID();
        }
        AddNode(*scene, L"Fold", fold);
        CSceneExportOptions options(EXPORT_REMOVE_NORMALS);
        ASSERT_TRUE(C3DIo(CFileNameSpec(folder.File(name), 0), FILE_PARSER_SILENT).Save(false, scene.Get(), &options));
        const CRef<C3DScene> back = Read(folder.File(name));
        ASSERT_TRUE(back);
        C3DGeomObject& object = *WalkGeometry(*back).begin()->object;
        // This has to come before CompleteNormals, which would add the very normals whose absence
        // is checked.
        EXPECT_TRUE(GetLeans(object).empty());
        CompleteNormals(object, *back);
        EXPECT_EQ(CountBent(object), smoothCorners);
    }
}

// The third fold states no angle and stays sharp, so the joined mesh has smooth and sharp edges of
// the same bend. A single angle cannot tell them apart, so the file has to hold normals.
TEST_F(WriterTools, JoinsObjectsWithoutChangingHowSmoothTheyAre) {
    for (const char* name : {"a.obj", "a.x", "a.xsi", "a.lxo", "a.c4d", "a.3ds", "a.ma"}) {
        SCOPED_TRACE(name);
        const CRef<C3DScene> scene(C3DScene::Create());
        C3DObject* smooth = MakeFold();
        smooth->SetSmoothAngle(1);
        AddNode(*scene, L"Smooth", smooth);
        // A fold is 2 wide, so steps of 3 keep points of different folds from meeting in the
        // joined mesh.
        Move(AddNode(*scene, L"Shown again", smooth->Copy(COPY_INSTANCE)), 3, 0, 0);
        Move(AddNode(*scene, L"Unsaid", MakeFold()), 6, 0, 0);
        CSceneExportOptions options(EXPORT_CONCATENATE);
        ASSERT_TRUE(C3DIo(CFileNameSpec(folder.File(name), 0), FILE_PARSER_SILENT).Save(false, scene.Get(), &options));
        EXPECT_EQ(ToUtf8(options.GetLogText(IoLogInfo::warning)), "");
        const CRef<C3DScene> back = Read(folder.File(name));
        ASSERT_TRUE(back);
        ASSERT_EQ(back->GetNodeNbr(nullptr, OBJECT_POLYGON), 1);
        const std::vector<float> leans = GetLeans(*WalkGeometry(*back).begin()->object);
        // Three folds of two triangles have 3 * 2 * 3 = 18 corners. CompleteNormals is not called
        // here, so the normals must come from reading the file.
        ASSERT_EQ(leans.size(), 18u);
        EXPECT_GT(std::ranges::min(leans), 0.8f);
        EXPECT_EQ(std::ranges::count_if(leans, [](float cosine) { return cosine < 0.99f; }), 8);
    }
}

TEST_F(WriterTools, JoinsObjectsUnderAnAngleThatFitsThem) {
    for (const char* name : {"a.lwo", "a.cob", "a.wrl"}) { // which hold no normals
        SCOPED_TRACE(name);
        const CRef<C3DScene> scene(C3DScene::Create());
        for (const float x : {0.0f, 3.0f}) {
            C3DObject* smooth = MakeFold();
            smooth->SetSmoothAngle(1);
            Move(AddNode(*scene, L"Smooth", smooth), x, 0, 0);
        }
        CSceneExportOptions options(EXPORT_CONCATENATE);
        ASSERT_TRUE(C3DIo(CFileNameSpec(folder.File(name), 0), FILE_PARSER_SILENT).Save(false, scene.Get(), &options));
        const CRef<C3DScene> back = Read(folder.File(name));
        ASSERT_TRUE(back);
        C3DGeomObject& object = *WalkGeometry(*back).begin()->object;
        CompleteNormals(object, *back);
        // These normals follow from the angle that was read back, and 2 folds * 4 corners = 8
        // shows that it still exceeds the bend.
        EXPECT_EQ(CountBent(object), 8);
    }
}

// Such a format has to split a point whose faces disagree on its texture coordinate. The triangles
// then share no points, and the rounding across the fold must survive that.
TEST_F(WriterTools, KeepsASurfaceSmoothAlongTheSeamsOfItsTexture) {
    for (const char* name : {"a.3ds", "a.x"}) { // whose points have one texture coordinate each
        const CRef<C3DScene> scene(C3DScene::Create());
        C3DObject* fold = MakeFold();
        auto* coordinates = new CUVWChannel;
        coordinates->GetUVWPointList()->SetSize(6);
        // Gives the six corners a coordinate each, so the triangles disagree even at shared
        // points. The third corner, for example, becomes 2, and point 2 gets u = 2 / 6.
        for (int i = 0; int& corner : coordinates->GetUVWFaceList()->SetTriangles(2)) {
            coordinates->GetUVWPointList()->GetPoints()[size_t(i)].u = float(i) / 6;
            corner = i++;
        }
        fold->AddChannel(coordinates);
        fold->SetGlobalUVWChannel(coordinates->GetChannelID());
        fold->SetSmoothAngle(1);
        AddNode(*scene, L"Fold", fold);
        ASSERT_TRUE(Save(*scene, folder.File(name)));
        const CRef<C3DScene> back = Read(folder.File(name));
        const C3DGeomObject& object = *back->GetChildNode()->GetGeomObject();
        // Of the fold's 4 points the two shared ones are needed twice: 4 + 2 = 6.
        EXPECT_EQ(object.GetPointNbr(), 6) << name;
        EXPECT_EQ(CountBent(object), 4) << name;
    }
}

// The square is flat and states no highlight. Saving what was read back as OBJ turns it into text,
// where normals or highlights that the round trip made up can be searched for.
TEST_F(WriterTools, MakesUpNeitherSmoothnessNorHighlights) {
    for (const char* name : {"a.stl", "a.dxf", "a.skp", "a.wrl", "a.c4d", "a.cob", "a.lwo", "a.lxo"}) {
        SCOPED_TRACE(name);
        const CRef<C3DScene> scene(C3DScene::Create());
        C3DObject* square = MakeSquare();
        square->SetSmoothAngle(0);
        AddNode(*scene, L"Square", square);
        ASSERT_TRUE(Save(*scene, folder.File(name)));
        const CRef<C3DScene> back = Read(folder.File(name));
        ASSERT_TRUE(back);
        ASSERT_TRUE(Save(*back, folder.File("back.obj")));
        const bool hasNormals = folder.Read("back.obj").find("vn ") != std::string::npos;
        EXPECT_EQ(hasNormals, std::string_view(name) == "a.stl"); // which always has them
        EXPECT_NE(folder.Read("back.mtl").find("Ks 0.000000 0.000000 0.000000"), std::string::npos);
    }
}

TEST_F(WriterTools, KeepsNamesOfMaterialsOrSaysThatTheyGetLost) {
    const std::tuple<const char*, bool, bool> cases[] = {
        {"a.wrl", false, false}, {"a.wrl", true, true}, {"a.cob", false, true}}; // file, several materials, warning
    for (const auto& [name, hasSeveral, isWarned] : cases) {
        SCOPED_TRACE(name);
        const CRef<C3DScene> scene(C3DScene::Create());
        C3DObject* square = MakeSquare();
        // The first round gives Tiles to both faces. The second creates Grout but hands it face 1
        // just when the case wants several, so otherwise Grout stays in the scene unused.
        for (const size_t face : {0, 1}) {
            C3DMaterial& material = *scene->CreateNewMaterial();
            material.SetName(face ? L"Grout" : L"Tiles");
            if (face == 0 || hasSeveral)
                std::ranges::fill(square->GetFaceList()->GetMaterials().subspan(face), material.GetMaterialID());
        }
        AddNode(*scene, L"Square", square);
        CSceneExportOptions options;
        ASSERT_TRUE(C3DIo(CFileNameSpec(folder.File(name), 0), FILE_PARSER_SILENT).Save(false, scene.Get(), &options));
        EXPECT_EQ(ToUtf8(options.GetLogText(IoLogInfo::warning).Trim()),
                  isWarned ? "The format can't hold details of the materials (names)" : "");
        if (isWarned) continue;
        const CRef<C3DScene> back = Read(folder.File(name));
        unsigned pos = back->GetFirstMaterial();
        EXPECT_EQ(back->GetNextMaterial(pos)->GetName(), L"Tiles");
    }
}
