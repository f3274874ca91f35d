/*
 * Checks that a scene noted with NoteStoredMeshes can later tell which of its meshes, materials
 * and objects have changed. Both tests take the same path: build a sheet, note it, copy the scene,
 * change the copy, swap its axes, then ask. The note has to come before the copy, because the copy
 * is what gets asked. Each table pairs a change with the expected answer, and its first row, which
 * changes nothing, shows that copying and swapping alone do not count.
 */
#include "3dzor/scene/io/StoredMeshes.h"

#include "3dzor/mesh/math/AxisSwap.h"
#include "3dzor/scene/editing/SmoothNormals.h"
#include "tests/3dzor/scene/TestScenes.h"

#include <functional>
#include <gtest/gtest.h>

namespace {

/// Two quadrangles with points of their own at the edge where they meet, normals and texture coordinates.
CRef<C3DScene> MakeSheet() {
    CRef<C3DScene> scene(new C3DScene);
    C3DObject* mesh = MakeMesh({{0, 0, 0}, {1, 0, 0}, {1, 1, 2}, {0, 1, 2}, {1, 0, 0}, {2, 0, 0}, {2, 1, 2}, {1, 1, 2}},
                               {{0, 1, 2, 3}, {4, 5, 6, 7}});
    auto* uvs = new CUVWChannel(1);
    auto* normals = new CSpecNormalChannel;
    // The channels take over the mesh's corner lists, so point 5, texture value 5 and normal 5
    // meet at one corner. As u and the normal's y both grow with the index, corners that were
    // mixed up would show.
    for (CFaceList* faces : {uvs->GetFaceList(), normals->GetFaceList()}) *faces = *mesh->GetFaceList();
    for (int i = 0; i < 8; i++) {
        uvs->GetUVWPointList()->Add({0.1f * i, 1, 0});
        normals->GetNormalVectorList()->Add({0, i, 1});
    }
    // The order matters: the cases below reach the texture coordinates as channel 0 and the
    // normals as channel 1.
    mesh->AddChannel(uvs);
    mesh->AddChannel(normals);
    AddNode(*scene, nullptr, mesh, L"Sheet");
    return scene;
}

}

TEST(StoredMeshes, OnlyWhatFacesShowCounts) {
    const struct {
        const char* name;
        std::function<void(C3DGeomObject&)> change;
        bool isStored;
    } cases[] = {
        {"nothing", [](C3DGeomObject&) {}, true},
        {"points joined along a seam",
         [](C3DGeomObject& mesh) {
             // Points 1 and 4 both lie at (1, 0, 0), points 2 and 7 at (1, 1, 2), so a tolerance
             // of 0 leaves 8 - 2 = 6. The faces get other point numbers but show the same
             // positions, hence the mesh still counts as stored.
             mesh.Weld3DPoints(0, true, 0);
             EXPECT_EQ(mesh.GetPointNbr(), 6);
         },
         true},
        {"another first corner",
         [](C3DGeomObject& mesh) {
             // Corners 0, 1, 2, 3 become 1, 2, 3, 0 in the mesh and in both channels. Turning just
             // one list would pair points with the wrong texture coordinates or normals, a change
             // that shows.
             for (CFaceList* list :
                  {static_cast<CFaceList*>(mesh.GetFaceList()), mesh.GetChannels()->GetAt(0)->GetFaceList(),
                   mesh.GetChannels()->GetAt(1)->GetFaceList()})
                 std::ranges::rotate(list->GetCorners(0), list->GetCorners(0).begin() + 1);
         },
         true},
        {"faces turned over", [](C3DGeomObject& mesh) { mesh.FlipNormals(); }, false},
        {"triangles", [](C3DGeomObject& mesh) { mesh.Triangulate(CHANNEL_ALL); }, false},
        {"a face less", [](C3DGeomObject& mesh) { mesh.GetFaceList()->SetFaceFlag(0, FACE_INVALID, true); }, false},
        {"a point moved", [](C3DGeomObject& mesh) { mesh.GetPointList()->GetPoints()[0].x = 0.01f; }, false},
        {"a texture coordinate moved",
         [](C3DGeomObject& mesh) {
             static_cast<CUVWChannel*>(mesh.GetChannels()->GetAt(0))->GetUVWPointList()->GetPoints()[0].v = 0;
         },
         false},
        {"no normals", [](C3DGeomObject& mesh) { mesh.GetChannels()->RemoveChannelByIndex(1); }, false},
        {"another material", [](C3DGeomObject& mesh) { mesh.GetFaceList()->GetMaterials()[1] = 7; }, false},
        {"a change that faces do not show", ForgetStoredMesh, false},
    };
    for (const auto& c : cases) {
        const CRef<C3DScene> scene = MakeSheet();
        // The note is told of the swap that is applied below, because the mesh is asked about
        // after its axes have been exchanged.
        NoteStoredMeshes(*scene, SWAP_YZ);
        const CRef<C3DScene> copy(scene->Copy());
        C3DGeomObject& mesh = *copy->GetChildNode(nullptr)->GetGeomObject();
        c.change(mesh);
        copy->SwapCoordinates(SWAP_YZ); // as for the parser
        EXPECT_EQ(IsStoredMesh(mesh), c.isStored) << c.name;
    }
}

TEST(StoredMeshes, ChangesOfMaterialsAndObjectsAreNamed) {
    struct CParts {
        C3DScene& scene;
        C3DSceneNode& node;
        C3DMaterial& material;
        CMaterialMap& map;
    };
    const struct {
        const char* name;
        std::function<void(const CParts&)> change;
        // A row that leaves these out expects no change. They are compared with list sizes below,
        // so true stands for exactly one entry and false for none.
        bool isOfMaterial = false, isOfObject = false;
    } cases[] = {
        {"nothing", [](const CParts&) {}},
        {"a folder of pictures", [](const CParts& of) { of.map.SetFileName(L"C:\\maps\\Wood.png"); }},
        {"a mark for the viewer", [](const CParts& of) { of.material.SetFlag(MATERIAL_COLOR_CHANGED); }},
        {"smooth angle", [](const CParts& of) { of.material.SetSmoothAngle(0, 0.5f); }, true},
        {"bumps", [](const CParts& of) { of.material.SetBumpFactor(0, 0.5f); }, true},
        {"light of its own", [](const CParts& of) { of.material.SetFlag(MATERIAL_GLOWS); }, true},
        {"projection", [](const CParts& of) { of.map.SetProjection(PROJECTION_PLANAR); }, true},
        {"tiles",
         [](const CParts& of) {
             of.map.SetScale(0, {2, 3, 1});
         },
         true},
        {"no tiling", [](const CParts& of) { of.map.SetFlag(MAP_NO_TILING_U); }, true},
        {"alpha", [](const CParts& of) { of.map.SetAlphaFileName(L"holes.png"); }, true},
        {"a new one", [](const CParts& of) { of.scene.CreateNewMaterial(); }, true},
        {"name", [](const CParts& of) { of.node.SetName(L"Other"); }, false, true},
        {"hidden", [](const CParts& of) { of.node.SetFlag(NODE_HIDDEN, true); }, false, true},
        {"angle of the mesh", [](const CParts& of) { of.node.GetGeomObject()->SetSmoothAngle(0.5f); }, false, true},
        {"a wider angle, as a run gives it",
         [](const CParts& of) { of.node.GetGeomObject()->SetSmoothAngle(kWidestSmoothAngle); }},
        {"a copy",
         [](const CParts& of) {
             // The new node shares the first one's base object and name. One entry is expected for
             // the pair, not two.
             AddNode(of.scene, nullptr, of.scene.CreateObjectInstance(of.node.GetBaseObject()), L"Sheet");
         },
         false, true},
        {"a mesh of another file", [](const CParts& of) { AddNode(of.scene, nullptr, MakeMesh({{}}, {{0}}), L"New"); }},
    };
    for (const auto& c : cases) {
        const CRef<C3DScene> source = MakeSheet();
        // Material 3 has to exist before the note is taken: one added later counts as a change
        // itself. Its map is needed too, since the cases get a reference to it.
        source->CreateNewMaterial(3)->AddMaterialMap(L"wood.png", 1, MAP_DIFFUSE, PROJECTION_CUBIC);
        // No swap is noted here although one follows; names, flags, angles and materials have to
        // come through it unchanged.
        NoteStoredMeshes(*source, 0);
        const CRef<C3DScene> scene(source->Copy());
        C3DMaterial& material = *scene->GetMaterialByID(3);
        c.change({*scene, *scene->GetChildNode(nullptr), material, *material.GetDiffuseMaps()});
        scene->SwapCoordinates(SWAP_YZ); // as for the parser
        EXPECT_EQ(GetChangedMaterials(*scene).GetSize(), c.isOfMaterial) << c.name;
        EXPECT_EQ(GetChangedObjects(*scene).GetSize(), c.isOfObject) << c.name;
    }
}
