/*
 * Checks that the 3D preferences survive a save in the expected layout, refuse values out of range
 * and fall back to common view settings. The fixture points the user preferences at a temporary
 * folder and puts the shared object back in order after each test. One test saves and reads the
 * file through a separate CCustomData, the other stays in memory.
 */
#include "3dzor/scene/settings/3DPreferences.h"
#include "platform/core/Numbers.h"
#include "tests/TemporaryFolder.h"
#include "zortools/foundation/application/Application.h"

#include <gtest/gtest.h>

#include <cstring>

namespace {

/// The process has one object, which other tests use too.
class Preferences3D : public testing::Test {
protected:
    // Members are initialised before this body runs, so the old angle and mode are already noted
    // when a test starts to change them.
    Preferences3D() { SetUserPreferencesPath(folder.File("")); }
    ~Preferences3D() override {
        preferences.SetSmoothAngle(angle);
        preferences.SetSmoothMode(mode);
        preferences.SetTexturePaths({});
        for (const unsigned key : {0u, kFront}) preferences.RemoveDefaultGLViewSettings(key);
    }

    static constexpr unsigned kFront = "FRNT"_4cc;
    TemporaryFolder folder;
    C3DPreferences& preferences = C3DPreferences::Get3DPreferences();
    const float angle = preferences.GetSmoothAngle();
    const _NormalSmoothMode mode = preferences.GetSmoothMode();
};

}

TEST_F(Preferences3D, AreStoredUnderTheKeysThatOthersRead) {
    preferences.SetSmoothAngle(0.25f);
    // The angle is in radians, and 3.2 exceeds pi, so the call is refused and 0.25 remains. Mode 0
    // below is refused likewise, and 4 remains.
    preferences.SetSmoothAngle(3.2f); // more than half a turn
    preferences.SetSmoothMode(_NormalSmoothMode(4));
    preferences.SetSmoothMode(_NormalSmoothMode(0));
    CStringArray folders;
    folders.Add(L"/textures/");
    preferences.SetTexturePaths(folders);
    _GlViewSettings view;
    view.viewMode = 0x14;
    view.pointOfView = _GlViewSettings::kFromMatrix;
    view.matrix.SetTranslation(1, 2, 3);
    preferences.SetDefaultGLViewSettings(view, kFront);
    ASSERT_TRUE(preferences.Save());

    // Reading into a fresh object makes sure that the values come from the file and not from the
    // preferences in memory.
    CCustomData stored;
    ASSERT_TRUE(stored.LoadFromPrefs(folder.File("3dprefs.prefs"), "3DVW"_4cc, "PREF"_4cc));
    float storedAngle;
    uint32_t storedMode;
    CStringArray storedFolders;
    EXPECT_TRUE(stored.GetFloat("SMAG"_4cc, storedAngle));
    EXPECT_EQ(storedAngle, 0.25f);
    EXPECT_TRUE(stored.GetUInt("SMMD"_4cc, storedMode));
    EXPECT_EQ(storedMode, 4u);
    EXPECT_EQ(stored.GetStringArray("TXTP"_4cc, storedFolders), 1);

    CCustomData views;
    // Word 1 holds the view mode and word 2 the point of view. Sixteen matrix words follow from
    // word 3, and the remaining 57 must be zero.
    uint32_t record[76], expected[76] = {1, 0x14, 7};
    ASSERT_TRUE(stored.GetCustomData("GLSG"_4cc, views));
    ASSERT_TRUE(views.GetBinary(kFront, record, sizeof record));
    // The translation (1, 2, 3) is stored at the end of the first three groups of four.
    const float matrix[] = {1, 0, 0, 1, 0, 1, 0, 2, 0, 0, 1, 3, 0, 0, 0, 1};
    std::memcpy(expected + 3, matrix, sizeof matrix);
    EXPECT_EQ(std::memcmp(record, expected, sizeof record), 0);
}

TEST_F(Preferences3D, ViewsWithoutSettingsGetTheCommonOnes) {
    _GlViewSettings view;
    EXPECT_FALSE(preferences.GetDefaultGLViewSettings(view, kFront));
    EXPECT_EQ(view.pointOfView, 5u);
    view.pointOfView = 2;
    preferences.SetDefaultGLViewSettings(view);
    // Cleared so that the 2 expected below can't be a leftover from the assignment above.
    view = {};
    EXPECT_TRUE(preferences.GetDefaultGLViewSettings(view, kFront));
    EXPECT_EQ(view.pointOfView, 2u);
    EXPECT_EQ(view.fields, GL_VIEW_MODE | GL_VIEW_POINT_OF_VIEW);
    // Falling back to the common settings must not create an entry for the view itself.
    EXPECT_FALSE(preferences.HasDefaultGLViewSettings(kFront));
    EXPECT_TRUE(preferences.HasDefaultGLViewSettings());
}
