#include "zortools/foundation/application/Application.h"

#include "platform/core/Settings.h"
#include "tests/TemporaryFolder.h"
#include "zortools/foundation/application/ZorTools.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/records/CustomData.h"

#include <gtest/gtest.h>

namespace {

/// A user with an empty home.
class Application : public testing::Test {
protected:
    Application() {
        setenv("XDG_DATA_HOME", (m_home.Path() / "data").c_str(), 1);
        setenv("XDG_CONFIG_HOME", (m_home.Path() / "config").c_str(), 1);
        SetInternalProductName(L"Product");
    }
    ~Application() override { SetInternalProductName({}); }
    TemporaryFolder m_home;
};

}

TEST_F(Application, NamesItsFolders) {
    EXPECT_EQ(GetApplicationName(true), L"test-zortools-foundation");
    EXPECT_TRUE(fileDirectoryExists(GetApplicationPath(true)));
    const CString data = m_home.File("data/Brindlex/Product/");
    EXPECT_EQ(GetUserPreferencesPath(false), data + L"Preferences/");
    EXPECT_FALSE(fileExists(data)) << "a question makes no folders";
    EXPECT_EQ(GetUserApplicationDataPath(), data);
    EXPECT_TRUE(fileDirectoryExists(data));
    EXPECT_EQ(GetPreferencesFile(), data + L"Preferences/Product.prefs");
    SetInternalProductName({});
    EXPECT_EQ(GetInternalProductName(), L"test-zortools-foundation");
}

TEST_F(Application, KeepsSettingsWhenANewBuildStarts) {
    WriteProfileString(L"settings", L"curdir", L"/models");
    int major = 10, minor = 2;
    EXPECT_TRUE(IsFirstLaunch(&major, &minor));
    EXPECT_EQ(major, -1);
    EXPECT_FALSE(IsFirstLaunch());

    WriteProfileString(L"settings", L"currentVersionDate", L"an older build");
    EXPECT_TRUE(IsFirstLaunch(&major, &minor));
    EXPECT_EQ(major, 10);
    EXPECT_EQ(minor, 2);
    EXPECT_EQ(GetProfileString(L"settings", L"curdir"), L"/models");
}

TEST_F(Application, ClosesWithItsLastUser) {
    InitZorTools();
    InitZorTools();
    fileRegisterFile({L"Test files", L".test", "TEST"_4cc, FILE_3D | FILE_READABLE});
    CloseZorTools();
    EXPECT_EQ(fileGetClass(L"a.test"), "TEST"_4cc);
    CloseZorTools();
    EXPECT_EQ(fileGetClass(L"a.test"), 0u);
}
