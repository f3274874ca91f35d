/*
 * Drives the folder tree, its base class for late filling and the folder browser with real keys,
 * menus and drops, on folders in a temporary place. Most tests first create files, then call Open,
 * and compare the item texts from Children with the names that List finds on disk. The tree learns
 * of changes on disk by itself and fills or marks items later, so such results are awaited with
 * WaitFor. Replies to questions come from the base fixture's answer, and what was asked is kept in
 * asked.
 */
#include "zortools/shell/tree/ShellTreeCtrl.h"

#include "platform/ui/QtText.h"
#include "tests/windows/DialogCheck.h"
#include "tests/windows/Driver.h"
#include "tests/zortools/shell/ShellTest.h"
#include "zortools/foundation/filetypes/Zip.h"
#include "zortools/shell/files/FileDragSource.h"
#include "zortools/shell/tree/SelectFolderDlg.h"

#include <QApplication>
#include <QClipboard>
#include <QDropEvent>
#include <QLineEdit>
#include <QMenu>
#include <QTimer>
#include <QUrl>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::UnorderedElementsAre;
namespace fs = std::filesystem;

namespace {

// Remembers the folder the tree last announced, which is how a test learns what a selection means
// to the rest of the program.
class CTestTree : public CShellTreeCtrl {
public:
    CString chosen;

private:
    void NotifyDirectoryChange(HTREEITEM, const CString& path, _ChangeDirInfo) override { chosen = path; }
};

class ShellTreeTest : public ShellTest {
protected:
    // Called after the first files exist, because expanding the root reads them. It shows the
    // tree, as keys and drops need a visible one.
    void Open(unsigned options = 0) {
        top = tree.AddRootItem(CShellPidl(folder.File("")), options | SHELLTREE_ROOT);
        tree.resize(400, 400);
        Show(tree);
        tree.Expand(top, true);
    }
    // Opens the levels on the way and selects the deepest one that exists, so a path that leads
    // nowhere still gives an item.
    HTREEITEM Select(const std::string& name) { return tree.ExpandToPath(folder.File(name)); }
    std::vector<std::string> Children(HTREEITEM parent) const {
        std::vector<std::string> texts;
        for (HTREEITEM item = tree.GetChildItem(parent); item; item = tree.GetNextSiblingItem(item))
            texts.push_back(ToUtf8(tree.GetItemText(item)));
        return texts;
    }
    void Rename(const QString& name) {
        // A new folder comes with its editor open already; F2 is for the other cases.
        if (!tree.GetEditControl()) PressKey(Qt::Key_F2);
        ASSERT_TRUE(tree.GetEditControl());
        tree.GetEditControl()->setText(name);
        PressKey(Qt::Key_Return);
        Settle();
        Settle();
    }
    /// What the source is told.
    Qt::DropAction Drop(const QMimeData& data, const std::string& name, Qt::KeyboardModifiers keys = {}) {
        const QPoint at = tree.visualItemRect(tree.FindItemByPath(folder.File(name), false)).center();
        const Qt::DropActions actions = Qt::CopyAction | Qt::MoveAction;
        QDragEnterEvent enter(at, actions, &data, Qt::LeftButton, keys);
        QDropEvent drop(at, actions, &data, Qt::LeftButton, {}); // the keys were let go with the button
        QApplication::sendEvent(tree.viewport(), &enter);
        QApplication::sendEvent(tree.viewport(), &drop);
        return drop.isAccepted() ? drop.dropAction() : Qt::IgnoreAction;
    }
    // Takes the files by way of the clipboard, so the tree gets the same data that a drag source
    // of this program would offer.
    Qt::DropAction Drop(const CStringArray& files, const std::string& name, Qt::KeyboardModifiers keys = {}) {
        CCustomOleDataSource source;
        source.InitFilesDrop(files);
        source.SetClipboard();
        return Drop(*QGuiApplication::clipboard()->mimeData(), name, keys);
    }

    CTestTree tree;
    HTREEITEM top = nullptr;
};

}

TEST_F(ShellTreeTest, ShowsWhatItsOptionsSayInAReadersOrder) {
    for (const char* name : {"b10/inner", "B9", "b9", ".hidden"}) MakeFolder(name);
    folder.Write("a.txt", "");
    folder.Write("c.zip", "");
    // Numbers in names count as numbers, so b9 stands before b10, and B9 before b9. Archives are
    // sorted among the folders, while plain files follow after them.
    const struct {
        unsigned options;
        std::vector<std::string> texts;
    } cases[] = {
        {0, {"B9", "b9", "b10"}},
        {SHELLTREE_HIDDEN | SHELLTREE_ARCHIVES, {".hidden", "B9", "b9", "b10", "c.zip"}},
        {SHELLTREE_FILES | SHELLTREE_NO_EXTENSIONS, {"B9", "b9", "b10", "a", "c"}},
        {SHELLTREE_FLAT, {}},
    };
    for (const auto& c : cases) {
        // Open adds a root each time, so the one of the previous case has to go first.
        tree.DeleteAllItems();
        Open(c.options);
        EXPECT_EQ(Children(top), c.texts) << c.options;
    }
    tree.DeleteAllItems();
    Open();
    EXPECT_FALSE(tree.ItemHasChildren(Select("b9")));
    EXPECT_EQ(tree.chosen, folder.File("b9/"));
    // The last two parts don't exist, so the selection stops at b10/inner/.
    EXPECT_EQ(tree.GetPath(Select("b10/inner/not/there")), folder.File("b10/inner/"));
}

TEST_F(ShellTreeTest, FollowsTheDiskAndKeepsTheSelection) {
    const std::string odd = kOddName;
    MakeFolder(odd + "/kept");
    MakeFolder("gone/below");
    Open();
    // The second Select decides what stays selected; the first is there to have the items of gone
    // loaded.
    const HTREEITEM gone = tree.GetParentItem(Select("gone/below")), kept = Select(odd + "/kept");
    fs::remove_all(folder.Path() / "gone");
    // Comes right after the removal, before the tree can have heard of it, so the command has to
    // look at the disk and not trust the item.
    EXPECT_FALSE(tree.InvokeCommand(gone, L"delete")) << "it stands for nothing now";
    MakeFolder(odd + "/added");
    // Two children under the odd name are kept and added; one child at the top means that gone has
    // left.
    EXPECT_TRUE(WaitFor([&] { return Children(tree.GetParentItem(kept)).size() == 2 && Children(top).size() == 1; }));
    MakeFolder(odd + "/added/first");
    // The new folder was empty when it was found; its button has to appear once something is
    // inside.
    EXPECT_TRUE(WaitFor([&] { return tree.ItemHasChildren(tree.FindItemByPath(folder.File(odd + "/added"), false)); }));
    tree.Refresh();
    EXPECT_THAT(Children(tree.GetParentItem(kept)), ElementsAre("added", "kept"));
    // The same handle as before, so the refresh updated the items instead of building new ones.
    EXPECT_EQ(tree.GetFirstSelectedItem(), kept);
}

// To learn whether a folder has subfolders takes a look inside, which is put off for items out of
// sight. The first item is seen and loses its button, as it is empty; the last has no image yet.
TEST_F(ShellTreeTest, LargeFoldersGetTheirButtonsWhenTheyAreSeen) {
    for (int i = 0; i < 300; i++) MakeFolder(std::to_string(i));
    Open();
    EXPECT_TRUE(WaitFor([&] { return !tree.ItemHasChildren(tree.GetChildItem(top)); }));
    const HTREEITEM last = tree.GetLastItem(top);
    EXPECT_EQ(tree.GetItemImage(last), -1);
    // Selecting the last item brings it into view, which is what makes the tree look at it.
    Select("299");
    EXPECT_TRUE(WaitFor([&] { return tree.GetItemImage(last) >= 0; }));
}

TEST_F(ShellTreeTest, BrowsesAnArchiveInAnArchiveAndSurvivesALoop) {
    // Packs a file under the given entry name and returns the archive's path, so that one archive
    // can be packed into the next. The file is deleted after the archive is closed, which leaves
    // the archive as the sole place to find it.
    const auto pack = [&](const char* name, const CString& file, const wchar_t* entry) {
        CZip zip;
        zip.Open(folder.File(name), CZip::CREATE);
        zip.AddNewFile(file, entry);
        zip.Close();
        fs::remove(ToUtf8(file));
        return folder.File(name);
    };
    pack("outer.zip", pack("inner.zip", folder.Write("f", "text"), L"deep/model.obj"), L"parts/inner.zip");
    MakeFolder("a");
    fs::create_symlink("..", folder.Path() / "a/loop");
    Open(SHELLTREE_ARCHIVES);
    // Expanding everything has to end although a/loop leads back to the top. It enters neither
    // links nor archives, as the next two checks show.
    EXPECT_TRUE(tree.RecurseExpand(top));
    EXPECT_THAT(Children(tree.FindItemByPath(folder.File("a/loop"), false)), ElementsAre());
    EXPECT_THAT(Children(tree.FindItemByPath(folder.File("outer.zip"), false)), ElementsAre());

    const HTREEITEM inner = Select("outer.zip/parts/inner.zip");
    ASSERT_THAT(Children(inner), ElementsAre("deep"));
    // An archive inside another is unpacked to be read; this is the path of that copy on disk.
    const fs::path copy = ToUtf8(tree.chosen);
    tree.SelectItem(tree.GetChildItem(inner));
    tree.Expand(tree.GetChildItem(inner), true);
    // A refresh while the selection is inside the inner archive must not take away the copy that
    // its items come from.
    tree.Refresh();
    EXPECT_THAT(Children(tree.GetChildItem(inner)), ElementsAre("model.obj"));
    EXPECT_TRUE(exists(copy));
    // With the selection outside the archive, the copy is no longer needed and goes.
    Select("a");
    EXPECT_FALSE(exists(copy));

    tree.SetMode(TreeSingleSelection, false);
    MakeFolder("a/b");
    EXPECT_TRUE(tree.InvokeCommand(top, {}, CShellTreeCtrl::SelectAllSubFolders));
    // These are a and a/b; the loop and outer.zip are not counted as subfolders.
    EXPECT_EQ(tree.GetSelectedItemsNbr(), 2);
}

TEST_F(ShellTreeTest, CreatesRenamesCutsPastesAndDeletes) {
    const std::string odd = kOddName;
    MakeFolder("New Folder");
    folder.Write("f.obj", "");
    Open(SHELLTREE_FILES | SHELLTREE_NO_EXTENSIONS);
    // New Folder is taken, so the new one becomes New Folder (2), and its name can be edited at
    // once.
    EXPECT_TRUE(tree.InvokeCommand(top, {}, CShellTreeCtrl::NewFolder));
    EXPECT_EQ(tree.chosen, folder.File("New Folder (2)/"));
    // Either name would lead out of the folder, so it is refused with a message and nothing is
    // renamed.
    for (const char* bad : {"..", "../out"}) Rename(bad);
    EXPECT_THAT(asked, ElementsAre(HasSubstr("can't contain"), HasSubstr("can't contain")));
    // The spaces around a name are cut off.
    Rename(" box ");
    EXPECT_EQ(tree.chosen, folder.File("box/"));
    Select("f.obj");
    // The tree hides extensions here, so typing g must keep the hidden one and give g.obj.
    Rename("g");
    EXPECT_THAT(List(), UnorderedElementsAre("New Folder", "box", "g.obj"));

    // Written behind the tree's back: Select has to find it even if the tree hasn't noticed it
    // yet.
    folder.Write(odd + "/x", "");
    Select(odd);
    PressKey(Qt::Key_X, Qt::ControlModifier);
    Select("box");
    PressKey(Qt::Key_V, Qt::ControlModifier);
    // A cut is good for one paste, since its source is no longer where the clipboard says.
    EXPECT_FALSE(tree.CanPasteSelectedItem()) << "what was cut has moved";
    Select("g.obj");
    PressKey(Qt::Key_C, Qt::ControlModifier);
    // A file is selected, so the paste goes into the folder around it, where the name is taken and
    // becomes g (1).obj.
    PressKey(Qt::Key_V, Qt::ControlModifier);
    EXPECT_THAT(List(), UnorderedElementsAre("New Folder", "box/" + odd + "/x", "g.obj", "g (1).obj"));

    Select("box/" + odd);
    PressKey(Qt::Key_Delete);
    EXPECT_THAT(List(Trash()), ElementsAre(odd + "/x"));
    EXPECT_THAT(Children(tree.FindItemByPath(folder.File("box"), false)), ElementsAre());
}

TEST_F(ShellTreeTest, TheMenuHasOurCommandsAboveThoseOfFiles) {
    MakeFolder("a/b/c");
    Open();
    tree.SetMode(TreeSingleSelection, false);
    const HTREEITEM item = Select("a");
    QStringList offered;
    const auto choose = [&](const QString& text) {
        // The menu runs its own event loop and blocks the event sent below, so the choice is
        // queued first and made from inside that loop.
        QTimer::singleShot(0, [&] {
            auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
            ASSERT_TRUE(menu);
            offered.clear();
            for (QAction* action : menu->actions()) {
                offered << action->text().section('\t', 0, 0);
                if (action->text() == text) menu->setActiveAction(action);
            }
            // Escape closes the menu when the text wasn't found; without it the test would hang.
            QKeyEvent enter(QEvent::KeyPress, menu->activeAction() ? Qt::Key_Return : Qt::Key_Escape, {});
            QApplication::sendEvent(menu, &enter);
        });
        QContextMenuEvent request(QContextMenuEvent::Keyboard, {}, {});
        QApplication::sendEvent(tree.viewport(), &request);
    };
    choose("Expand All");
    // The empty text between the first two bars is a separator.
    EXPECT_EQ(offered.mid(0, 5).join('|'), "New Folder||Select Direct Sub-folders|Select All Sub-folders|Expand All");
    EXPECT_THAT(Children(tree.GetChildItem(item)), ElementsAre("c"));
    choose("Propert&ies");
    choose("&Delete");
    // The first text is what Properties shows for the folder, the second the question before
    // deleting.
    EXPECT_THAT(asked, ElementsAre(HasSubstr("/a/\n\n"), HasSubstr("delete")));
    EXPECT_THAT(Children(top), ElementsAre());
    EXPECT_THAT(List(Trash()), ElementsAre("a/b/c"));
}

TEST_F(ShellTreeTest, AnimationsAreDrawnOnTheirItemAndGoWithIt) {
    MakeFolder("slow");
    Open();
    const HTREEITEM item = Select("slow");
    Settle();
    // Grabs just the rectangle of the item, so nothing drawn elsewhere can make a difference.
    const auto look = [&] { return tree.viewport()->grab(tree.visualItemRect(item)).toImage(); };
    const QImage plain = look();
    tree.PreAnimation(item);
    QImage before = look();
    EXPECT_NE(before, plain);
    // A turn of the wheel, a progress of 3 out of 4, and a progress without a known total each
    // have to change the picture. The exchange hands out the picture before the step and stores
    // the new one for the next round.
    for (const auto& [turnsWheel, total] : {std::pair{true, 0}, {false, 4}, {false, 0}}) {
        tree.DoAnimation(turnsWheel, total, 3);
        EXPECT_NE(std::exchange(before, look()), look()) << turnsWheel << total;
    }
    tree.PostAnimation();
    EXPECT_EQ(look(), plain);
    tree.PreAnimation(item);
    // The item goes while its animation is running; the next step must not touch it any more.
    tree.DeleteItem(item);
    tree.DoAnimation(true, 0, 0);
}

TEST(WaitingTree, FillsOnceUnlessItFailedOrWantsToAgain) {
    // Names each child by the number of the filling that made it, so a text tells how often
    // PopulateItem has succeeded. The using line makes PopulateRoot callable from the test.
    struct CTree : CWaitingTreeCtrl {
        using CWaitingTreeCtrl::PopulateRoot;
        bool PopulateItem(HTREEITEM item) override {
            if (!fails) ShowButton(InsertItem(FromUtf8(std::to_string(++fills)), item), true);
            return !fails;
        }
        bool WantsRefresh(HTREEITEM) override { return forgets; }
        bool fails = false, forgets = false;
        int fills = 0;
    } tree;
    tree.PopulateRoot();
    const HTREEITEM item = tree.GetRootItem();
    const auto reopen = [&] {
        tree.Expand(item, false);
        tree.Expand(item, true);
        // An empty text stands for anything but exactly one child. A refill that kept the old
        // child would give two, and so fail the test.
        return item->childCount() == 1 ? tree.GetItemText(tree.GetChildItem(item)) : CString();
    };
    // A failed filling leaves the item closed but with its button, so the user can try again.
    tree.fails = true;
    EXPECT_EQ(reopen(), L"");
    EXPECT_TRUE(!tree.IsItemExpanded(item) && tree.ItemHasChildren(item));
    tree.fails = false;
    // The first success made the root's own item, so this one is number 2. Opening again doesn't
    // fill it anew.
    EXPECT_EQ(reopen(), L"2");
    EXPECT_EQ(reopen(), L"2");
    // Only marks or refills this item's children, after which they are number 3; with WantsRefresh
    // true, opening alone is enough and gives 4.
    tree.RefreshSubItems(item);
    EXPECT_EQ(reopen(), L"3");
    tree.forgets = true;
    EXPECT_EQ(reopen(), L"4");
}

TEST_F(ShellTreeTest, ADropDoesWhatItShowsAndTellsWhatHappened) {
    const std::string odd = kOddName;
    const CString one = folder.Write("a/" + odd, "1"), two = folder.Write("b/two", "2");
    MakeFolder("c");
    MakeFolder("d");
    Open();
    EXPECT_EQ(Drop({one}, "b", Qt::ControlModifier), Qt::CopyAction);
    // Files from a single folder are moved by default, as the drop on d below shows; from several
    // they are copied.
    EXPECT_EQ(Drop({one, two}, "c"), Qt::CopyAction) << "from two folders";
    answer = IDNO;
    // The drop before left a file of this name in c, so replacing it is asked for and refused. The
    // source has to hear that nothing happened, or it might delete its file.
    EXPECT_EQ(Drop({one}, "c"), Qt::IgnoreAction);
    EXPECT_EQ(Drop({one}, "d"), Qt::MoveAction);
    EXPECT_THAT(List(), UnorderedElementsAre("a", "b/" + odd, "b/two", "c/" + odd, "c/two", "d/" + odd));

    QMimeData attachments;
    // The name is the sender's and tries to climb two folders up; its last part alone is used, so
    // the file ends up in a.
    attachments.setData("application/octet-stream;name=\"../../out.obj\"", "v");
    // Offered without any bytes: no file is made for it, and the other one still counts as copied.
    attachments.setData("application/octet-stream;name=\"undelivered\"", {});
    EXPECT_EQ(Drop(attachments, "a"), Qt::CopyAction);
    EXPECT_THAT(List(folder.Path() / "a"), ElementsAre("out.obj"));
    QMimeData partlyRemote;
    partlyRemote.setUrls({QUrl::fromLocalFile(ToQString(two)), QUrl("sftp://host/three")});
    EXPECT_EQ(Drop(partlyRemote, "d"), Qt::CopyAction) << "the source would delete what was skipped";
    // The first address names a file on another machine, the second has a zero byte after the
    // name. Dropping the host or cutting at the zero would hit the local file two.
    for (const QString& url : {"file://elsewhere" + ToQString(two), "file://" + ToQString(two) + "%00x"}) {
        partlyRemote.setUrls({QUrl(url)});
        EXPECT_EQ(Drop(partlyRemote, "a"), Qt::IgnoreAction) << "a namesake here is not meant";
    }
    tree.SetMode(TreeNoFileDrop);
    EXPECT_EQ(Drop({two}, "a"), Qt::IgnoreAction);
}

// Text and tree follow each other in both directions, and the folders collected at the end depend
// on all the steps before.
TEST_F(ShellTest, TheBrowserFollowsTextAndTreeAndCollectsFolders) {
    for (int i = 0; i < 40; i++) MakeFolder("many/" + std::to_string(i));
    fs::create_symlink("..", folder.Path() / "many/loop");
    CSelectFolderDlg dialog(nullptr, SELECTFOLDER_SUBFOLDERS);
    dialog.SetFolder(folder.File(""));
    Show(dialog);
    auto* const tree = dialog.GetDlgItem<CShellTreeCtrl>(dialog.kTree);
    EXPECT_EQ(tree->GetPath(tree->GetFirstSelectedItem()), folder.File(""));
    Fill(dialog.GetDlgItem(dialog.kPath), ToQString(folder.File("many/1/not/")));
    EXPECT_EQ(tree->GetPath(tree->GetFirstSelectedItem()), folder.File("many/1/"));
    // The tree goes as far as the path exists, but what was typed stays, so the user can go on
    // typing.
    EXPECT_EQ(dialog.GetText(dialog.kPath), folder.File("many/1/not/"));

    Click(dialog.GetDlgItem(dialog.kNewFolder));
    TypeText("made");
    PressKey(Qt::Key_Return);
    EXPECT_TRUE(WaitFor([&] { return dialog.GetText(dialog.kPath) == folder.File("many/1/made/"); }));
    // Return ended the editing of the name and didn't press the dialog's default button as well.
    ASSERT_TRUE(dialog.isVisible());

    Fill(dialog.GetDlgItem(dialog.kPath), ToQString(folder.File("many")));
    Click(dialog.GetDlgItem(dialog.kSubFolders));
    Click(dialog.GetDlgItem(IDOK));
    CStringArray folders;
    // The 40 folders, many/1/made and many itself make 42; the loop is left out. The chosen folder
    // comes last, after those below it.
    ASSERT_EQ(dialog.GetFolders(folders), 42);
    EXPECT_EQ(folders.back(), folder.File("many/"));
    // Collecting so many folders asks first, each time it is called; No gives none.
    answer = IDNO;
    EXPECT_EQ(dialog.GetFolders(folders), 0);
    EXPECT_EQ(asked.size(), 2u);
}

TEST_F(ShellTest, TheBrowserFitsEveryLook) {
    for (const char* name : {"models/cars", "models/houses", "textures"}) MakeFolder(name);
    // Passes a way to build the dialog with a folder already chosen, so the check sees a tree and
    // a path with content.
    CheckDialog("folder-browser", [&] {
        auto dialog = std::make_unique<CSelectFolderDlg>(nullptr, SELECTFOLDER_RELATIVE | SELECTFOLDER_SUBFOLDERS);
        dialog->SetFolder(folder.File("models/cars/"));
        return dialog;
    });
}
