/*
 * Checks what the file formats have in common: how long their plugins stay registered, and that a
 * cancelled save leaves the old file alone.
 */
#include "tests/3dzor/scene/TinyScene.h"
#include "tests/formats/FormatTest.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/io/PluginLoader.h"
#include "zortools/foundation/threads/ThreadMarks.h"

#include <gtest/gtest.h>

// Calls of Init3DZor are counted, so the first of two closes changes nothing. A close with
// INIT_3DZOR_NO_PLUGINS keeps the formats, which FreeIOPlugins then has to remove.
TEST(FormatPack, GoesWithTheLastCloseUnlessItShallStay) {
    const TemporaryFolder folder;
    SetUserPreferencesPath(folder.File(""));
    const auto isThere = [] { return fileFindParser(L".obj", FILE_READABLE) != 0; };
    Init3DZor(0);
    Init3DZor(0);
    Close3DZor(0);
    EXPECT_TRUE(isThere());
    Close3DZor(0);
    EXPECT_FALSE(isThere());

    Init3DZor(0);
    Close3DZor(INIT_3DZOR_NO_PLUGINS);
    EXPECT_TRUE(isThere());
    FreeIOPlugins(FILE_3D);
}

using EveryWriter = FormatTest;

TEST_F(EveryWriter, LeavesTheOldFileAfterACancel) {
    const CRef<C3DScene> scene(C3DScene::Create());
    AddNode(*scene, L"Square", MakeSquare());
    // Set before saving, and reset below even after a failed EXPECT.
    SetCancelThread(true);
    for (const char* name : {"a.obj", "a.stl", "a.3ds", "a.dxf", "a.cob", "a.lwo", "a.lxo", "a.wrl", "a.ply", "a.ma"}) {
        EXPECT_FALSE(Save(*scene, folder.Write(name, "old"))) << name;
        EXPECT_EQ(result, IO_CANCELLED) << name;
        EXPECT_EQ(folder.Read(name), "old") << name;
    }
    SetCancelThread(false);
}
