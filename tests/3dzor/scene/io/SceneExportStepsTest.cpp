/*
 * Runs the steps of an export one flag at a time over a rich scene and checks that the scene
 * itself stays unchanged. The test first gives a cube normals, colors and a back face material,
 * then takes a description of the scene as text. After each InitExport, with and without further
 * steps and a change of axes, the description must be the same.
 */
#include "3dzor/scene/io/SceneExportOptions.h"
#include "tests/3dzor/scene/TestScenes.h"
#include "tests/TemporaryFolder.h"
#include "zortools/foundation/files/FileSystem.h"

#include <gtest/gtest.h>

TEST(SceneExportSteps, LeaveTheCallersSceneAsItIs) {
    const CRef<C3DScene> scene = MakeFullScene();
    C3DGeomObject* cube = nullptr;
    C3DNodePos pos = scene->GetFirstNode(OBJECT_POLYGON);
    scene->GetNextNode(cube, pos);
    auto* normals = new CSpecNormalChannel; // smooth at the corners, so that none lies along an axis
    normals->GetNormalFaceList()->SetSize(*cube->GetFaceList());
    static_cast<CFaceList&>(*normals->GetNormalFaceList()) = *cube->GetFaceList();
    for (const Position& point : cube->GetPointList()->GetPoints()) {
        Position normal(point.x - 1, point.y * 2, point.z * 3);
        normal.Normalize();
        normals->GetNormalVectorList()->Add(normal);
    }
    cube->AddChannel(normals);
    auto* colors = new CVCChannel;
    static_cast<CFaceList&>(*colors->GetFaceList()) = *cube->GetFaceList();
    colors->GetPointList()->SetSize(cube->GetPointNbr());
    cube->AddChannel(colors);
    cube->GetFaceList()->SetBackFaceMaterial(1, 5);
    // Otherwise EXPORT_TRIANGULATE would find nothing to do, and the test would prove nothing
    // about it.
    ASSERT_FALSE(cube->IsTriangular());
    const TemporaryFolder folder;
    folder.Write("pictures/wood.png", "\x89PNG\r\n\x1A\n");
    scene->AddTexturePath(folder.File("pictures"));
    const std::string before = CSceneDescription::Of(*scene);

    // Shifts through the single flags below EXPORT_IN_PLACE, which itself must be a single bit for
    // the loop to end there.
    for (unsigned flag = 1; flag != EXPORT_IN_PLACE; flag <<= 1) {
        // Each step alone, and followed by those that change points, values and faces where they stand.
        for (const unsigned others : {0u, unsigned(EXPORT_TRIANGULATE | EXPORT_HIDDEN_OBJECTS)})
            for (const int swap : {0, 0x24}) {
                CSceneExportOptions options(flag | others);
                options.m_swap = swap;
                options.m_upAxis = swap ? UP_AXIS_Z : UP_AXIS_KEEP;
                options.m_unit = UNIT_INCH;
                options.m_fileName = folder.File("model.obj");
                options.m_textureFolder = L"Textures";
                scene->InitExport(options);
                // Stops at the first difference, since a changed scene would fail all the later
                // rounds as well.
                ASSERT_EQ(CSceneDescription::Of(*scene), before) << std::hex << flag << ' ' << others << ' ' << swap;
                ASSERT_EQ(cube->GetFaceList()->GetBackFaceMaterial(1), 5u) << std::hex << flag;
            }
    }
    // The relative texture folder was resolved beside the model's file, and the picture was found
    // through the scene's texture path.
    EXPECT_TRUE(fileExists(folder.File("Textures/wood.png")));
}
