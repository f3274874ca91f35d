/*
 * Helpers for tests that load a scene, look into its first mesh and compare what they find with
 * plain values. The static readers go from scene to mesh to channel and return corners, materials
 * or single values, while AddChannel works the other way and builds a channel from plain lists.
 * The save check uses the folder and result that come from the base fixture.
 */
#pragma once

#include "3dzor/scene/tree/SceneWalks.h"
#include "tests/3dzor/scene/TinyScene.h"
#include "tests/formats/FormatTest.h"
#include "tests/support/SourceFolder.h"
#include "zortools/foundation/threads/ThreadMarks.h"

#include <gmock/gmock.h>

/// What the tests of DirectX and dotXSI files share.
class BlockFormatTest : public FormatTest {
protected:
    /// One of the files that the fuzz targets start from.
    static std::string GetSeed(const char* path) {
        std::ifstream in(SourceFolder() / "fuzz/formats" / path, std::ios::binary);
        return {std::istreambuf_iterator<char>(in), {}};
    }
    std::string GetLog(unsigned levels) const { return ToUtf8(importLog.GetLogText(levels)); }

    // The scene must hold at least one geometry node, since the start of the walk is dereferenced
    // without a check.
    static C3DSceneNode* GetFirstMesh(const C3DScene& scene) { return WalkGeometry(scene).begin()->node; }
    static const C3DMaterial* GetMaterial(const C3DScene& scene, size_t face) {
        // The face's entry in the material list is an ID, not an index, so it is looked up in the
        // scene.
        return scene.GetMaterialByID(GetFirstMesh(scene)->GetGeomObject()->GetFaceList()->GetMaterials()[face]);
    }
    static TinyFaces GetCorners(const CChannel& channel) {
        TinyFaces faces;
        const CFaceList& list = *channel.GetFaceList();
        for (size_t i = 0; i < size_t(list.GetSize()); i++)
            faces.emplace_back(list.GetCorners(i).begin(), list.GetCorners(i).end());
        return faces;
    }
    /// A face without corners has no values.
    template <class Channel, class Value>
    static void AddChannel(C3DObject& object, std::vector<Value> values, const TinyFaces& faces) {
        auto* channel = new Channel;
        channel->GetPointList()->SetSize(int(values.size()));
        // Value must be the element type that Channel stores, because the points are written
        // through an untyped pointer as one contiguous array.
        std::ranges::copy(values, static_cast<Value*>(channel->GetPointList()->ElementAt(0)));
        channel->GetFaceList()->SetSize(int(faces.size()), 3);
        CFace face;
        // GetFace ends the loop by failing past the last face. With faces {{0, 1, 2}, {}}, face 0
        // gets flags 0 and face 1 gets FACE_SKIPPED.
        for (unsigned i = 0; channel->GetFaceList()->GetFace(i, face); i++) {
            face.SetCorners(faces[i]);
            face.SetFlags(faces[i].empty() ? FACE_SKIPPED : 0u);
        }
        object.AddChannel(channel);
    }
    // Value must match the channel's element type here too, as the cast is unchecked.
    template <class Value> static Value GetValue(const C3DGeomObject& object, _Channel3DType type, int rank, int i) {
        return *static_cast<const Value*>(object.GetChannelByIndex(rank, type)->GetPointList()->ElementAt(i));
    }

    void ExpectFailedSavesToKeepTheOldFile(const std::string& name) {
        const CRef<C3DScene> scene(C3DScene::Create());
        AddNode(*scene, L"Square", MakeSquare());
        EXPECT_FALSE(Save(*scene, folder.File("no folder/" + name)));
        SetCancelThread(true);
        // The old file is written before Save runs, so the cancelled save has something to
        // destroy.
        EXPECT_FALSE(Save(*scene, folder.Write(name, "old")));
        EXPECT_EQ(result, IO_CANCELLED);
        // Later saves would see the cancel mark if it stayed set. The EXPECT checks above don't
        // return on failure, so this reset is still reached.
        SetCancelThread(false);
        EXPECT_EQ(folder.Read(name), "old");
    }
};
