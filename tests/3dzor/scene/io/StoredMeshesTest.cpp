#include "3dzor/scene/io/StoredMeshes.h"

#include "3dzor/mesh/math/AxisSwap.h"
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
    for (CFaceList* faces : {uvs->GetFaceList(), normals->GetFaceList()}) *faces = *mesh->GetFaceList();
    for (int i = 0; i < 8; i++) {
        uvs->GetUVWPointList()->Add({0.1f * i, 1, 0});
        normals->GetNormalVectorList()->Add({0, i, 1});
    }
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
             mesh.Weld3DPoints(0, true, 0);
             EXPECT_EQ(mesh.GetPointNbr(), 6);
         },
         true},
        {"another first corner",
         [](C3DGeomObject& mesh) {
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
        NoteStoredMeshes(*scene, SWAP_YZ);
        const CRef<C3DScene> copy(scene->Copy());
        C3DGeomObject& mesh = *copy->GetChildNode(nullptr)->GetGeomObject();
        c.change(mesh);
        copy->SwapCoordinates(SWAP_YZ); // as for the parser
        EXPECT_EQ(IsStoredMesh(mesh), c.isStored) << c.name;
    }
}
