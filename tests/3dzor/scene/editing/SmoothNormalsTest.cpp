/*
 * Checks the exchange between smoothing angles and stored normals in both directions.
 * KeepSmoothness and CompleteNormals make normals from the angle of a mesh or its materials, and
 * FitSmoothAngles finds an angle that explains the normals. The meshes are built with known bends
 * between their faces, so it is clear which edges a given angle smooths. Smoothing angles are in
 * radians, while bends and expected limits are in degrees.
 */
#include "3dzor/scene/editing/SmoothNormals.h"
#include "3dzor/scene/io/StoredMeshes.h"
#include "tests/3dzor/scene/TinyScene.h"

#include <gtest/gtest.h>

namespace {

/// A sheet of two squares for each step of `bends`, in degrees, that it turns by.
C3DObject* MakeBentSheet(const std::vector<float>& bends) {
    // Starts with one edge and adds two points for each bend, so neighbouring faces share the
    // points between them. For {0, 30} the lower points are (0, 0, 0), (1, 0, 0) and about (1.87,
    // 0, 0.5).
    std::vector<C3DTPoint<float>> points{{0, 0, 0}, {0, 1, 0}};
    TinyFaces faces;
    float direction = 0;
    for (const float bend : bends) {
        // Bends add up to a direction: {0, 30, 80} runs at 0, 30 and 110 degrees. The first bend
        // only turns the whole sheet, since no face lies before it.
        direction += bend * std::numbers::pi_v<float> / 180;
        const int first = int(points.size()) - 2;
        for (const int side : {0, 1}) {
            const C3DTPoint<float> before = points[size_t(first + side)];
            points.push_back(before + C3DTPoint<float>(std::cos(direction), 0, std::sin(direction)));
        }
        faces.push_back({first, first + 2, first + 3, first + 1});
    }
    return MakeMesh(points, faces);
}

}

TEST(SmoothNormals, StandForTheAngleOfTheirSource) {
    const CRef<C3DScene> scene(C3DScene::Create());
    C3DObject &smooth = *MakeBentSheet({0, 30, 80}), &unsaid = *MakeBentSheet({0, 30});
    // One radian is about 57 degrees, so the edge of 30 is smooth and that of 80 sharp. The other
    // sheet says no angle and must get no normals.
    smooth.SetSmoothAngle(1);
    AddNode(*scene, L"Smooth", &smooth);
    AddNode(*scene, L"Unsaid", &unsaid);
    // The meshes are noted before the normals are made, so that the check below can tell whether
    // adding normals took the mark away.
    NoteStoredMeshes(*scene, 0);
    EXPECT_TRUE(KeepSmoothness(smooth, *scene));
    EXPECT_FALSE(KeepSmoothness(unsaid, *scene));
    EXPECT_EQ(CountBent(smooth), 4);
    EXPECT_TRUE(GetLeans(unsaid).empty());
    EXPECT_TRUE(IsStoredMesh(smooth)) << "its file holds as much";
    EXPECT_TRUE(SaysOnlyAngle(*smooth.GetChannels()->GetSpecNormalChannel()));
}

TEST(SmoothNormals, AreSparedWhereALargeMeshHasNoSharpBend) {
    for (const float bend : {1.0f, 90.0f}) {
        const CRef<C3DScene> scene(C3DScene::Create());
        // The steps add up to 210 degrees, yet neighbours differ by a thousandth. Only the bend at
        // a single edge may decide, not how far the sheet turns as a whole.
        std::vector<float> bends(210'000, 0.001f);
        bends[1000] = bend;
        C3DObject& sheet = *MakeBentSheet(bends);
        sheet.SetSmoothAngle(0.5f);
        AddNode(*scene, L"Sheet", &sheet);
        // The limit of 0.5 is about 29 degrees. A bend of 90 exceeds it and needs normals; with 1
        // degree nothing is sharp, so the widest angle looks the same and replaces them.
        EXPECT_EQ(KeepSmoothness(sheet, *scene), bend == 90);
        EXPECT_EQ(sheet.GetSmoothAngle(), bend == 90 ? 0.5f : kWidestSmoothAngle);
    }
}

// All 100000 faces meet at the tip. Comparing each with each other one there would take about five
// billion steps.
TEST(SmoothNormals, TakeNoTimeWhereManyFacesMeet) {
    constexpr int kFaces = 100'000;
    std::vector<C3DTPoint<float>> points{{0, 0, 9}};
    TinyFaces faces;
    for (int i = 0; i < kFaces; i++) {
        const double angle = 2 * std::numbers::pi * i / kFaces;
        points.emplace_back(std::cos(angle), std::sin(angle), 0);
        faces.push_back({0, 1 + i, 1 + (i + 1) % kFaces});
    }
    const CRef<C3DScene> scene(C3DScene::Create());
    C3DObject& spike = *MakeMesh(points, faces);
    spike.SetSmoothAngle(0.5f);
    AddNode(*scene, L"Spike", &spike);
    CompleteNormals(spike, *scene);
    EXPECT_GT(std::ranges::min(GetLeans(spike)), 0.8f);
}

TEST(SmoothNormals, GiveBackAnAngle) {
    const std::tuple<const char*, float, int, int> cases[] = {
        // and the degrees it lies between
        {"flat", 0, 0, 0},
        {"some edges smooth", 1, 30, 80},
        {"all smooth", 2, 80, 180},
    };
    // Only the bends of 30, 80 and 20 degrees matter, so any angle between two of them gives the
    // same normals. One radian smooths 20 and 30 but not 80, and the result may be anything from
    // 30 to 80.
    for (const auto& [name, angle, lowest, highest] : cases) {
        const CRef<C3DScene> scene(C3DScene::Create());
        C3DObject& sheet = *MakeBentSheet({0, 30, 80, 20});
        AddNode(*scene, L"Sheet", &sheet);
        sheet.SetSmoothAngle(angle);
        auto* normals = new CSpecNormalChannel;
        sheet.AddChannel(normals);
        CompleteNormals(*normals, sheet, *scene);
        // Takes the angle away, so that the normals are the only source left for it.
        sheet.SetSmoothAngle(-1);
        FitSmoothAngles(*scene);
        const double found = sheet.GetSmoothAngle() * 180 / std::numbers::pi;
        EXPECT_GE(found, lowest) << name;
        EXPECT_LE(found, highest) << name;
    }
}

TEST(SmoothNormals, GiveBackAnAngleWhereEachFaceHasItsOwn) {
    constexpr int kFaces = 12; // of a pointed hat, which bend by 21, 41, 60 and more degrees from one another
    std::vector<C3DTPoint<float>> points{{0, 0, 1}};
    TinyFaces faces;
    for (int i = 0; i < kFaces; i++) {
        const double turn = 2 * std::numbers::pi * i / kFaces;
        points.emplace_back(std::cos(turn), std::sin(turn), 0);
        faces.push_back({0, 1 + i, 1 + (i + 1) % kFaces});
    }
    const CRef<C3DScene> scene(C3DScene::Create());
    C3DObject& hat = *MakeMesh(points, faces);
    AddNode(*scene, L"Hat", &hat);
    // 0.8 is about 46 degrees, so at the tip each face is smoothed with two neighbours on either
    // side, up to 41 degrees away, but not with the third at 60. Each face thus gets a different
    // normal there.
    hat.SetSmoothAngle(0.8f);
    CompleteNormals(hat, *scene);
    FitSmoothAngles(*scene);
    EXPECT_EQ(hat.GetSmoothAngle(), 0.8f) << "what its source said";
    // Neither no angle nor 0.5, about 29 degrees, agrees with the normals. The fitted one has to
    // lie between the bends of 41 and 60, hence 50 give or take 9.
    for (const float said : {-1.0f, 0.5f}) {
        hat.SetSmoothAngle(said);
        FitSmoothAngles(*scene);
        EXPECT_NEAR(hat.GetSmoothAngle() * 180 / std::numbers::pi, 50, 9) << said;
    }
}

TEST(SmoothNormals, GiveBackTheAnglesOfMaterialsThatMeshesShare) {
    const CRef<C3DScene> scene(C3DScene::Create());
    C3DMaterial *smooth = scene->CreateNewMaterial(), *flat = scene->CreateNewMaterial();
    smooth->SetSmoothAngle(0, 1);
    flat->SetSmoothAngle(0, 0.1f);
    for (const wchar_t* name : {L"Sheet", L"Other sheet"}) {
        C3DObject* sheet = MakeBentSheet({30, 80, 0, 30, 80});
        const std::span<unsigned> materials = sheet->GetFaceList()->GetMaterials();
        std::ranges::fill(materials, smooth->GetMaterialID());
        // Overwrites the later half, so each sheet has faces of both materials.
        std::ranges::fill(materials.last(materials.size() / 2), flat->GetMaterialID());
        AddNode(*scene, name, sheet);
        CompleteNormals(*sheet, *scene);
    }
    smooth->SetSmoothAngle(0, 3); // as if the reduction had bent the edges further
    flat->SetSmoothAngle(0, 2);
    FitSmoothAngles(*scene);
    // The normals were made with 57 and 6 degrees. The first smooths bends of 30 but not 80, the
    // second neither, so the results lie between 30 and 80 and between 0 and 30.
    EXPECT_NEAR(smooth->GetSmoothAngle() * 180 / std::numbers::pi, 55, 25);
    EXPECT_NEAR(flat->GetSmoothAngle() * 180 / std::numbers::pi, 15, 15);
}
