/*
 * Checks that a folder field takes over the folder picked in its browser, and how typed text
 * becomes a full folder path.
 */
#include "engine/window/common/Fields.h"

#include "platform/ui/DialogBuilder.h"
#include "tests/TemporaryFolder.h"
#include "tests/windows/Driver.h"
#include "zortools/shell/tree/SelectFolderDlg.h"

#include <QLineEdit>
#include <gtest/gtest.h>

TEST(FolderField, TakesWhatIsChosenInTheBrowser) {
    constexpr unsigned kField = 100;
    const TemporaryFolder folder;
    QWidget window;
    QLineEdit* const field = AddFolderField(CDialogBuilder(window).Row(), kField);
    Show(window);
    CModalAnswers answers;
    answers.Press(IDCANCEL).Then([&](QWidget& browser) {
        Fill(FindControl(&browser, CSelectFolderDlg::kPath), folder.Path().c_str());
        Click(FindControl(&browser, IDOK));
    });
    // The button has the id after the field's. The first press is answered by cancelling, which
    // leaves the field empty; the second fills in the browser's path and confirms it.
    Click(FindControl(&window, kField + 1));
    EXPECT_EQ(GetFolder(*field), L"");
    Click(FindControl(&window, kField + 1));
    EXPECT_EQ(GetFolder(*field), folder.File(""));
}

TEST(FolderField, CountsFromItsBaseOrTheHomeFolder) {
    const CString home = FromUtf8(std::getenv("HOME"));
    // A tilde means the home folder just when it stands alone or before a slash, so "~out" stays
    // an ordinary name.
    const struct {
        const char* typed;
        CString folder;
    } cases[] = {{"light", L"/models/light/"},
                 {"/light", L"/light/"},
                 {"~", home + L"/"},
                 {"~/out", home + L"/out/"},
                 {"~out", L"/models/~out/"}};
    for (const auto& c : cases) EXPECT_EQ(GetFolder(QLineEdit(c.typed), L"/models/"), c.folder) << c.typed;
}
