/*
 * Copies a plugin library into a temporary folder and checks that its commands arrive, first
 * through a started frame, then through a loader called directly. The fixture clears both
 * environment variables when a test ends, because they belong to the process and would otherwise
 * reach later tests.
 */
#include "tests/TemporaryFolder.h"
#include "tests/bitmapzor/commands/TestFrame.h"

namespace {

struct CommandPlugins : testing::Test {
    CommandPlugins() { std::filesystem::copy_file(TEST_COMMAND_PLUGIN, folder.Path() / "pack.so"); }
    ~CommandPlugins() override {
        unsetenv("OMBREVAX_PLUGINS");
        unsetenv("TEST_COMMAND_PLUGIN_REFUSES");
    }
    int Load(uint32_t group) { return loader.LoadPlugins(folder.File(""), group, nullptr); }

    TemporaryFolder folder;
    CCommandPluginLoader loader;
};

}

TEST_F(CommandPlugins, AFrameGetsTheCommandsOfItsGroup) {
    setenv("OMBREVAX_PLUGINS", folder.Path().c_str(), 1);
    CTestFrame frame;
    frame.Start();
    EXPECT_EQ(ListItems(*frame.menu), "align &Blend");
    EXPECT_TRUE(frame.RunCommand("ALGN"_4cc));
}

TEST_F(CommandPlugins, OnlyAPluginThatRefusesIsNotAskedAgain) {
    EXPECT_EQ(loader.LoadPlugins(folder.File("missing/"), 0, nullptr), 0);
    EXPECT_EQ(Load("NONE"_4cc), 0);
    ASSERT_EQ(Load(0), 1);
    EXPECT_EQ(loader.GetCommandNbr(0), 3);
    EXPECT_EQ(loader.GetSortedCommand().front()->GetName(), L"align");
    loader.ReleasePlugins();

    setenv("TEST_COMMAND_PLUGIN_REFUSES", "1", 1);
    EXPECT_EQ(Load(0), 0);
    unsetenv("TEST_COMMAND_PLUGIN_REFUSES");
    // The variable is gone, yet the result is still 0: this loader remembers the refusal, whereas
    // the empty results at the top did not prevent a later load.
    EXPECT_EQ(Load(0), 0);
}
