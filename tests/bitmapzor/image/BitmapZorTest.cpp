/*
 * Checks that a plugin found in the folder of OMBREVAX_PLUGINS serves its format for as long as
 * one InitBitmapZor is not yet matched by a CloseBitmapZor.
 */
#include "bitmapzor/image/BitmapZor.h"

#include "tests/bitmapzor/image/io/ImageFileTest.h"

#include <cstdlib>
#include <filesystem>

TEST_F(ImageFileTest, APluginReadsAndWritesItsFormatUntilTheLastClose) {
    const CString path = folder.Write("a.row", "ABC");
    std::filesystem::copy(TEST_IMAGE_PLUGIN, folder.Path());
    setenv("OMBREVAX_PLUGINS", folder.Path().c_str(), 1);
    CloseBitmapZor(INIT_BITMAPZOR_NO_PLUGINS);
    InitBitmapZor();
    InitBitmapZor();
    // Two inits and one close leave one use open, so the plugin must still read and write below.
    CloseBitmapZor();
    unsetenv("OMBREVAX_PLUGINS");

    const Image image = ReadPath(path);
    EXPECT_EQ(image ? GetBytes(image->GetLayer(0)) : resultText, "ABC");
    EXPECT_TRUE(Save("b.row", *MakeGradient(2, 1))) << resultText;
    EXPECT_EQ(folder.Read("b.row"), Bytes({0, 38}));

    CloseBitmapZor();
    InitBitmapZor(INIT_BITMAPZOR_NO_PLUGINS);
    EXPECT_FALSE(ReadPath(path));
    EXPECT_EQ(result, IO_UNKNOWN_TYPE);
}
