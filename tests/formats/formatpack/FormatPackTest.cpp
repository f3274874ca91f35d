#include "3dzor/scene/3DZor.h"
#include "tests/TemporaryFolder.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/io/PluginLoader.h"

#include <gtest/gtest.h>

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
