/*
 * Fills in the preferences dialog like a user, confirms it and compares what C3DPreferences then
 * holds. These preferences are one object for the whole process, so the test notes the usual
 * values first and puts them back at the end. A second test has the dialog checked in its
 * different looks.
 */
#include "3dzor/viewer/settings/3DPreferencesDlg.h"

#include "3dzor/mesh/channels/NormalContribution.h"
#include "3dzor/scene/settings/3DPreferences.h"
#include "tests/TemporaryFolder.h"
#include "tests/windows/DialogCheck.h"
#include "tests/windows/Driver.h"
#include "zortools/shell/tree/SelectFolderDlg.h"

#include <QPlainTextEdit>
#include <gmock/gmock.h>

#include <numbers>

using testing::ElementsAre;

namespace {

TEST(PreferencesDlg, WhatIsChosenCountsFromOK) {
    C3DPreferences& preferences = C3DPreferences::Get3DPreferences();
    const unsigned usualLevel = preferences.GetPatchLevel();
    const float usualAngle = preferences.GetSmoothAngle();
    const _NormalSmoothMode usualMode = preferences.GetSmoothMode();
    const TemporaryFolder folder;
    {
        C3DPreferencesDlg dialog;
        Show(dialog);
        // Each line is a folder. The blank in front goes while the one inside stays, the empty
        // line is dropped, and ~ becomes the home folder.
        dialog.GetDlgItem<QPlainTextEdit>(C3DPreferencesDlg::kTextureFolders)->setPlainText(" /a b/\n\n~/c");
        CModalAnswers answers;
        // Queued before the click, which opens the folder browser and returns only when that is
        // closed.
        answers.Then([&](QWidget& browser) {
            Fill(FindControl(&browser, CSelectFolderDlg::kPath), QString::fromStdString(folder.Path()));
            PressKey(Qt::Key_Return);
        });
        Click(dialog.GetDlgItem(C3DPreferencesDlg::kAddObjectFolder));
        // Far more than a level can be and than 32 bits hold; the preferences end up with 8.
        Fill(dialog.GetDlgItem(C3DPreferencesDlg::kPatchLevel), "12345678901");
        // The dialog takes degrees, the preferences hold radians: 45 becomes pi / 4.
        Fill(dialog.GetDlgItem(C3DPreferencesDlg::kSmoothAngle), "45");
        dialog.GetDlgItem(C3DPreferencesDlg::kSmoothMode)->setFocus();
        // Goes to the last entry, which is NORMAL_SMOOTH_ANGLE.
        PressKey(Qt::Key_End);
        Click(dialog.GetDlgItem(IDOK));
        EXPECT_TRUE(WaitFor([&] { return !dialog.isVisible(); }));
    }
    EXPECT_THAT(preferences.GetTexturePaths(), ElementsAre(L"/a b/", FromUtf8(std::getenv("HOME")) + L"/c"));
    EXPECT_THAT(preferences.GetLWPaths(), ElementsAre(folder.File("")));
    EXPECT_EQ(preferences.GetPatchLevel(), 8u);
    EXPECT_FLOAT_EQ(preferences.GetSmoothAngle(), std::numbers::pi_v<float> / 4);
    EXPECT_EQ(preferences.GetSmoothMode(), NORMAL_SMOOTH_ANGLE);

    // Later tests in this process would otherwise find the folders and values chosen here.
    preferences.SetTexturePaths({});
    preferences.SetLWPaths({});
    preferences.SetPatchLevel(usualLevel);
    preferences.SetSmoothAngle(usualAngle);
    preferences.SetSmoothMode(usualMode);
}

TEST(PreferencesDlg, FitsInEveryLook) {
    CheckDialog("preferences", [] { return std::make_unique<C3DPreferencesDlg>(); });
}

}
