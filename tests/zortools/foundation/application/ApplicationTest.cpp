/*
 * Checks how the program names its folders, notices a new build, takes other paths and counts its
 * users. The fixture points the XDG data and config folders into a temporary home and sets a
 * product name, so that paths can be compared exactly. Application path, common path and
 * registered classes lie outside that home, so a test that changes them sets them back before it
 * ends.
 */
#include "zortools/foundation/application/Application.h"

#include "platform/core/Settings.h"
#include "tests/TemporaryFolder.h"
#include "zortools/foundation/application/ZorTools.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/records/CustomData.h"

#include <gmock/gmock.h>

namespace {

/// A user with an empty home.
class Application : public testing::Test {
protected:
    // The home exists by now: members are constructed before this body runs.
    Application() {
        setenv("XDG_DATA_HOME", (m_home.Path() / "data").c_str(), 1);
        setenv("XDG_CONFIG_HOME", (m_home.Path() / "config").c_str(), 1);
        SetInternalProductName(L"Product");
    }
    // The product name outlives the fixture, so it is cleared for the next test.
    ~Application() override { SetInternalProductName({}); }
    TemporaryFolder m_home;
};

}

TEST_F(Application, NamesItsFolders) {
    EXPECT_EQ(GetApplicationName(true), L"test-zortools-foundation");
    EXPECT_TRUE(fileDirectoryExists(GetApplicationPath(true)));
    const CString data = m_home.File("data/Brindlex/Product/");
    EXPECT_EQ(GetUserPreferencesPath(false), data + L"Preferences/");
    // Has to stay ahead of GetUserApplicationDataPath(), which creates the folder.
    EXPECT_FALSE(fileExists(data)) << "a question makes no folders";
    EXPECT_EQ(GetUserApplicationDataPath(), data);
    EXPECT_TRUE(fileDirectoryExists(data));
    EXPECT_EQ(GetPreferencesFile(), data + L"Preferences/Product.prefs");
    // Without a product name the application's own name takes its place.
    SetInternalProductName({});
    EXPECT_EQ(GetInternalProductName(), L"test-zortools-foundation");
}

TEST_F(Application, KeepsSettingsWhenANewBuildStarts) {
    WriteProfileString(L"settings", L"curdir", L"/models");
    int major = 10, minor = 2;
    // Nothing is recorded yet, so major becomes -1; the call also records this build, which makes
    // the next one return false.
    EXPECT_TRUE(IsFirstLaunch(&major, &minor));
    EXPECT_EQ(major, -1);
    EXPECT_FALSE(IsFirstLaunch());

    // A different date alone counts as another build. The first call stored the 10 and 2 that it
    // was given, so these come back as the former version.
    WriteProfileString(L"settings", L"currentVersionDate", L"an older build");
    EXPECT_TRUE(IsFirstLaunch(&major, &minor));
    EXPECT_EQ(major, 10);
    EXPECT_EQ(minor, 2);
    EXPECT_EQ(GetProfileString(L"settings", L"curdir"), L"/models");
    // The shape of __DATE__ and __TIME__: a day below ten is padded with a space, hence the space
    // in the first digit's set.
    EXPECT_THAT(ToUtf8(GetProfileString(L"settings", L"currentVersionDate") + L" " +
                       GetProfileString(L"settings", L"currentVersionTime")),
                testing::MatchesRegex("[A-Z][a-z]{2} [ 123][0-9] [0-9]{4} [0-9]{2}:[0-9]{2}:[0-9]{2}"));
}

TEST_F(Application, RemembersABuildInThePreferencesFile) {
    WriteProfileString(L"settings", L"curdir", L"/models");
    int major = 10, minor = 2;
    // The second flag wipes the settings, which is why curdir reads empty below.
    EXPECT_TRUE(IsFirstLaunch(&major, &minor, FIRST_LAUNCH_PREFERENCES_FILE | FIRST_LAUNCH_DELETE_SETTINGS));
    EXPECT_FALSE(IsFirstLaunch(nullptr, nullptr, FIRST_LAUNCH_PREFERENCES_FILE));
    EXPECT_EQ(GetProfileString(L"settings", L"curdir"), L"");
    CCustomData record;
    ASSERT_TRUE(record.LoadFromPrefs(GetPreferencesFile(), "SE64"_4cc, "1STL"_4cc));
    EXPECT_TRUE(record.GetInt("VERN"_4cc, minor) && minor == 2);
    EXPECT_TRUE(IsFirstLaunch()) << "the settings know nothing of it";
}

TEST_F(Application, TakesOtherFolders) {
    const CString own = GetApplicationPath(true), user = GetUserPreferencesPath(false);
    // A folder that does not exist leaves the path as it was.
    SetApplicationPath(m_home.File("missing"));
    EXPECT_EQ(GetApplicationPath(true), own);
    SetApplicationPath(m_home.File(""));
    EXPECT_EQ(GetApplicationPath(false), m_home.File("test-zortools-foundation"));
    SetApplicationPath(own);

    SetCommonPreferencesPath(m_home.File("common"));
    EXPECT_EQ(GetCommonPreferencesPath(false), m_home.File("common/"));
    EXPECT_EQ(GetUserPreferencesPath(false), user);
    SetCommonPreferencesPath({});
}

TEST_F(Application, ClosesWithItsLastUser) {
    InitZorTools();
    InitZorTools();
    fileRegisterFile({L"Test files", L".test", "TEST"_4cc, FILE_3D | FILE_READABLE});
    // Two starts need two closes: after the first the class is still registered, after the second
    // the lookup gives 0.
    CloseZorTools();
    EXPECT_EQ(fileGetClass(L"a.test"), "TEST"_4cc);
    CloseZorTools();
    EXPECT_EQ(fileGetClass(L"a.test"), 0u);
}
