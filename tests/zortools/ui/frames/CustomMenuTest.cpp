/*
 * Checks how menus are built, searched and tidied, and how choices from menus, toolbars and popups
 * reach their owner. Outline turns a menu tree into one line of text, so a whole structure can be
 * compared at once. CTestFrame logs menu entry, commands and menu exit in order, which reveals
 * missing or doubled commands. Popups block until they close, so their key presses are scheduled
 * with a timer before they open. The last test follows the update link in the menu bar through the
 * stages of a download.
 */
#include "platform/ui/QtText.h"
#include "tests/windows/Driver.h"
#include "tests/zortools/ui/frames/TestFrame.h"
#include "zortools/ui/dialogs/ZorDialog.h"
#include "zortools/ui/frames/CustomMenuBar.h"

#include <QApplication>
#include <QDir>
#include <QLabel>
#include <gtest/gtest.h>

namespace {

/// "a|-|b(c)": items, a separator, a popup.
std::string Outline(const QMenu& menu) {
    // Texts are kept raw, with their "&" signs, and popups are followed recursively, so an empty
    // one shows as "void()".
    std::string text;
    for (const QAction* item : menu.actions()) {
        text += (text.empty() ? "" : "|") + (item->isSeparator() ? "-" : item->text().toStdString());
        if (item->menu()) text += '(' + Outline(*item->menu()) + ')';
    }
    return text;
}

void Append(CCustomMenu& menu, const std::string& items) {
    // The character code doubles as the command id, so tests can look up an item by its letter.
    for (const char c : items) menu.AppendMenuW(c == '-' ? MF_SEPARATOR : MF_STRING, c, CString(wchar_t(c)));
}

TEST(CustomMenu, IsBuiltSearchedAndTidied) {
    constexpr int kYes = 5325, kNo = 5305; // "True" and "False"
    CCustomMenu menu;
    Append(menu, "-a--C-");
    // Sorting ignores case: "b" goes between "a" and "C" and stays behind the separators.
    menu.SortInsertMenu(MF_STRING, 'b', L"b");
    ASSERT_TRUE(AddPopupMenu(&menu, kYes, 2, POPUP_INSERT | POPUP_BEFORE_SEPARATOR));
    // Creates the missing inner popup on the way, so the path leads to "False" inside "True".
    CCustomMenu* inner = FindPopup(&menu, true, {kYes, kNo});
    Append(*inner, "x--a");
    menu.InsertODPopupMenu(L"void")->InsertODPopupMenu(L"void");
    EXPECT_EQ(Outline(menu), "-|a|True(False(x|-|-|a))|-|-|b|C|-|void(void())");
    // A complemented number is a position instead of an id: ~2 is the third item and ~0 the first
    // one inside it. Position 1 holds "a", which is no popup, so the search below fails.
    EXPECT_EQ(FindPopup(&menu, false, {~2, ~0}), inner);
    EXPECT_FALSE(FindPopup(&menu, false, {~1}));

    unsigned position;
    // With false the search stays on the top level, where "x" does not occur, and the position is
    // set to a value that means none.
    EXPECT_FALSE(menu.FindMenuOption('x', position, false));
    EXPECT_EQ(position, kNoMenuPosition);
    // By command, the insertion also finds its place in nested popups: "w" lands before the "x" of
    // the inner one. The change to 'a' likewise reaches both items with that id.
    EXPECT_TRUE(menu.InsertMenuW('x', MF_BYCOMMAND, 'w', L"w"));
    EXPECT_TRUE(menu.ModifyODMenu('a', L"&&&A"));
    // Has to run before the separators are tidied: once "void" is gone, the separator in front of
    // it is the last item and can be dropped too.
    menu.DeleteEmptyPopup();
    menu.RemoveDuplicatedSeparator();
    EXPECT_EQ(Outline(menu), "&&&A|True(False(w|x|-|&&&A))|-|b|C");
    // The low word is position 3 in the inner popup, and the high word 2 is MNC_EXECUTE. In "&&&A"
    // the first pair is a literal "&", so the shortcut is A.
    EXPECT_EQ(CCustomMenu::FindKeyboardShortcut('a', inner), 0x20003u);
}

TEST(CustomMenu, CommandsReachTheFrameOnceAndChangesAreUndone) {
    CTestFrame frame;
    const std::string before = Outline(*frame.file);
    QPointer<CCustomMenu> source;
    // Changes the menu just as it opens. The QPointer turns null when the added menu is deleted,
    // which shows that the frame took ownership.
    frame.onPopup = [&](CCustomMenu* popup) {
        if (popup != frame.file) return;
        source = new CCustomMenu;
        source->InsertODPopupMenu(L"&Layers")->AppendMenuW(MF_STRING, 7, L"&First");
        frame.RemoveDynamicEntry(popup, CTestFrame::kOpen);
        frame.AddDynamicMenu(0, popup, source, true);
    };
    Show(frame);
    PressKey(Qt::Key_F, Qt::AltModifier);
    ASSERT_TRUE(WaitFor([&] { return frame.file->isVisible(); }));
    EXPECT_EQ(Outline(*frame.file), "&Layers(&First)|&Grid");
    EXPECT_TRUE(frame.file->GetItem(1)->isChecked());
    PressKey(Qt::Key_L);
    PressKey(Qt::Key_F);
    // The clean-up happens after the choice, so events are processed until the source menu is
    // gone. Only then is the original outline back.
    EXPECT_TRUE(WaitFor([&] { return Settle(), !source; }));
    EXPECT_EQ(frame.log, "enter 7 exit ");
    EXPECT_EQ(Outline(*frame.file), before);

    frame.log.clear();
    Click(frame.toolbar->widgetForAction(frame.file->GetItem(1)));
    EXPECT_EQ(frame.log, "101 ");
    // A click toggles a checkable action in Qt, so the check mark must have been set again from
    // the frame's state.
    EXPECT_TRUE(frame.file->GetItem(1)->isChecked());
    EXPECT_EQ(frame.GetHelpContext(
                  FromQt(frame.toolbar->widgetForAction(frame.file->GetItem(1))->mapTo(&frame, QPoint(3, 3)))),
              0x50000u + CTestFrame::kGrid);
}

TEST(CustomMenu, ContextMenuSendsOrAnswers) {
    // Without flags the command goes to the frame and the answer is just 1. TPM_RETURNCMD returns
    // the id instead and sends nothing. Escape gives 0.
    const struct {
        unsigned flags;
        Qt::Key key;
        unsigned answer;
        const char* log;
    } cases[] = {
        {0, Qt::Key_G, 1, "enter 101 exit "},
        {TPM_RETURNCMD | TPM_NONOTIFY, Qt::Key_G, 101, "enter exit "},
        {0, Qt::Key_Escape, 0, "enter exit "},
    };
    CTestFrame frame;
    Show(frame);
    for (const auto& c : cases) {
        CCustomMenu menu;
        menu.AppendMenuW(MF_STRING, CTestFrame::kGrid, L"&Grid");
        frame.log.clear();
        QTimer::singleShot(0, [&] { PressKey(c.key); });
        EXPECT_EQ(menu.TrackPopupMenu({200, 200}, frame.toolbar, c.flags), c.answer);
        Settle();
        EXPECT_EQ(frame.log, c.log);
        // With TPM_NONOTIFY the frame is not asked about the item, so it never gets its check
        // mark.
        EXPECT_EQ(menu.GetItem(0)->isChecked(), !(c.flags & TPM_NONOTIFY));
    }
}

TEST(CustomMenu, ContextMenuOfADialogSendsToThat) {
    struct : CZorDialog {
        void BuildDialog(CDialogBuilder& b) override { b.Row().Edit(1).OkCancel(); }
        void OnCommand(unsigned id, unsigned) override { commands.push_back(id); }
        std::vector<unsigned> commands;
    } dialog;
    Show(dialog);
    CCustomMenu menu;
    menu.AppendMenuW(MF_STRING, 7, L"&Grid");
    QTimer::singleShot(0, [] { PressKey(Qt::Key_G); });
    // The owner passed in is an edit, but the command has to arrive at the dialog around it, and
    // only once.
    EXPECT_EQ(menu.TrackPopupMenu({200, 200}, dialog.GetDlgItem(1)), 1u);
    EXPECT_EQ(std::ranges::count(dialog.commands, 7u), 1);
}

TEST(CustomMenu, ListsRecentFiles) {
    CTestFrame frame;
    CCustomMenu popup;
    popup.AppendMenuW(MF_STRING, CTestFrame::kRecent, L"None");
    CStringArray files;
    files.push_back(FromQString(QDir::currentPath() + "/R&D.obj"));
    files.resize(12, L"/elsewhere/a.stl");
    // The second call must replace the entries of the first one, not add to them.
    for (int twice = 0; twice < 2; twice++) frame.UpdateRecentFileMenu(files, 10, &popup, CTestFrame::kRecent);
    ASSERT_EQ(popup.GetMenuItemCount(), 10u);
    // A file in the current folder is listed by name alone, with its "&" doubled so that it is
    // shown. The tenth entry gets the digit 0.
    EXPECT_EQ(popup.GetItem(0)->text(), "&1 R&&D.obj");
    EXPECT_EQ(popup.GetItem(9)->text(), "&0 /elsewhere/a.stl");
    EXPECT_EQ(popup.GetMenuItemID(9), CTestFrame::kRecent + 9);
    // An empty list brings the placeholder back, disabled.
    frame.UpdateRecentFileMenu({}, 10, &popup, CTestFrame::kRecent);
    EXPECT_EQ(Outline(popup), "None");
    EXPECT_FALSE(popup.GetItem(0)->isEnabled());
}

TEST(CustomMenuBar, LinkFollowsTheUpdate) {
    // Registers itself while it lives. It is declared before the frame and so outlives it, which
    // keeps the menu bar from calling a destroyed service.
    struct Service : CUpgradeService {
        Service() { CCustomMenuBar::SetUpgradeService(this); }
        ~Service() override { CCustomMenuBar::SetUpgradeService(nullptr); }
        _ONLINE_UPGRADE GetState() override { return state; }
        int GetDownloadPercent() override { return 40; }
        void ShowDownloadDialog(CWnd*) override { state = UPGRADE_DOWNLOADING; }
        void LaunchSetup() override { launches++; }
        _ONLINE_UPGRADE state = UPGRADE_AVAILABLE;
        int launches = 0;
    } service;
    CTestFrame frame;
    Show(frame);
    frame.showNormal();
    frame.resize(800, 200);
    auto* link = frame.menuBar()->findChild<QLabel*>();
    // The link follows the service with a delay, so this waits until the text is there and fully
    // fits.
    const auto shows = [&](const char* text) {
        return WaitFor([&] {
            return link->isVisible() && link->text().contains(text) && link->width() >= link->sizeHint().width();
        });
    };
    ASSERT_TRUE(shows("Upgrade Available!"));
    Click(link);
    ASSERT_TRUE(shows("(40 %)"));
    SaveScreenshot(frame, "update-link");
    // A click during the download must not start the setup; the count of one launch further down
    // confirms it.
    Click(link);
    service.state = UPGRADE_DOWNLOADED;
    ASSERT_TRUE(shows("Setup Update"));
    Click(link);
    EXPECT_EQ(service.launches, 1);
    // At 800 pixels the link is still shown, and one pixel less hides it.
    frame.resize(799, 200);
    EXPECT_TRUE(WaitFor([&] { return !link->isVisible(); }));
}

}
