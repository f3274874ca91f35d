/*
 * Opens the notice dialog and judges it from inside: an answer queued in CModalAnswers runs while
 * the modal call blocks, looks at the controls and clicks OK so that the call can return. One test
 * calls ShowDialog itself, the other gets its notice through GetUserInterface, between
 * InitBitmapZorUi and CloseBitmapZorUi.
 */
#include "bitmapzor/commands/docframe/NotifyDlg2.h"

#include "bitmapzor/commands/BitmapZorUi.h"
#include "bitmapzor/commands/docframe/CustomButton.h"
#include "platform/ui/Pictures.h"
#include "tests/windows/Driver.h"
#include "zortools/foundation/user/UserInterface.h"
#include "zortools/ui/ZorToolsUi.h"

#include <gtest/gtest.h>

namespace {

TEST(NotifyDlg2, ShowsThePictureOfItsKind) {
    // Flags with the picture expected for them. Question and error together give 7006, not the
    // 7007 of a plain question, and 0 means that the icon stays hidden.
    const unsigned cases[][2] = {
        {NOTICE_QUESTION, 7007}, {NOTICE_QUESTION | NOTICE_ERROR, 7006}, {NOTICE_WARNING, 7008}, {0, 0}};
    for (const auto& [flags, picture] : cases) {
        CModalAnswers answers;
        answers.Then([&](QWidget& dialog) {
            const auto* const icon = FindControl<CCustomButton>(&dialog, CNotifyDlg::kIcon);
            EXPECT_EQ(icon->isVisible(), picture != 0);
            EXPECT_EQ(icon->GetBitmap()->GetHandle(), RenderPicture(picture));
            SaveScreenshot(dialog, "notice-" + QString::number(picture));
            Click(FindControl(&dialog, NOTICE_OK));
        });
        EXPECT_EQ(CNotifyDlg2::ShowDialog(flags, 1, L"Title", L"Text"), NOTICE_OK);
    }
}

TEST(NotifyDlg2, ShowsTheNoticesOfCodeWithoutWindows) {
    const CZorToolsUiScope windows;
    InitBitmapZorUi(BITMAPZORUI_NO_COMMANDS);
    CModalAnswers answers;
    answers.Then([](QWidget& dialog) {
        EXPECT_TRUE(FindControl(&dialog, CNotifyDlg::kIcon)->isVisible());
        Click(FindControl(&dialog, NOTICE_OK));
    });
    GetUserInterface().ShowNotice(NOTICE_ERROR, 2, L"Title", L"Text");
    CloseBitmapZorUi(BITMAPZORUI_NO_COMMANDS);
}

}
