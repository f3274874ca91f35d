// What the user does in the folder tree: its menu, the clipboard, new names, dragging and dropping.

#include "platform/ui/QtText.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/threads/Progress.h"
#include "zortools/foundation/user/MessageBox.h"
#include "zortools/shell/files/FileDragSource.h"
#include "zortools/shell/files/FileDropTarget.h"
#include "zortools/shell/files/ShellContextMenu.h"
#include "zortools/shell/files/ShellOperations.h"
#include "zortools/shell/files/Texts.h"
#include "zortools/shell/tree/ShellTreeCtrl.h"
#include "zortools/shell/tree/SubFolders.h"

#include <QApplication>
#include <QClipboard>
#include <QKeyEvent>
#include <QMenu>

#include <sys/stat.h>

namespace {

// The numbers given to the shell's own menu entries. They share the actions' data with the tree's
// commands, and DoMenu tells the two apart by number alone, so the tree's commands must stay out
// of this range.
constexpr unsigned kFirstShellCommand = 20000, kLastShellCommand = 21000;

// Compares the device numbers of both paths. If either can't be read the answer is no, and CanDrop
// then copies rather than moves by default.
bool IsOnSameVolume(const CString& a, const CString& b) {
    struct stat first, second;
    return stat(ToUtf8(a).c_str(), &first) == 0 && stat(ToUtf8(b).c_str(), &second) == 0 &&
           first.st_dev == second.st_dev;
}

/// Holds back the user's input while it lives, and notes Escape.
class CEscapeWatch : public QObject {
public:
    // The filter sits on the application, so input to all its windows is held back, not just input
    // to the tree.
    CEscapeWatch() { qApp->installEventFilter(this); }
    bool WasPressed() {
        // The filter sees keys when events are processed, so this has to be called again and again
        // during long work. Timers and repaints run here as well. Once Escape was noted, the
        // answer stays yes.
        QCoreApplication::processEvents();
        return m_wasPressed;
    }

private:
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() == QEvent::KeyPress) m_wasPressed |= static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape;
        if (event->type() == QEvent::Close) event->ignore();
        // True swallows the event. Paint and timer events pass, so the window stays alive while
        // the user can neither click nor close it.
        return event->isInputEvent() || event->type() == QEvent::Close;
    }

    bool m_wasPressed = false;
};

}

// The menu

bool CShellTreeCtrl::GetItemContextMenu(HTREEITEM item, CShellContextMenu& commands) const {
    return commands.CreateFromItem(GetItemIDList(item), m_owner);
}

bool CShellTreeCtrl::GetMenu(QMenu& menu, CShellContextMenu& commands, HTREEITEM item) {
    if (GetMode() & TreeNoEdit || !GetItemContextMenu(item, commands)) return false;
    const auto add = [&](unsigned text, unsigned command) {
        menu.addAction(ToQString(LoadStringW(text)))->setData(command);
    };
    if (CanCreateDirectory(GetPath(item))) add(TEXT_NEW_FOLDER, NewFolder);
    menu.addSeparator();
    if (ItemHasChildren(item)) {
        // Selecting sub-folders makes sense just where the tree allows several selected items.
        if (!(GetMode() & TreeSingleSelection)) {
            add(TEXT_SELECT_SUBFOLDERS, SelectSubFolders);
            add(TEXT_SELECT_ALL_SUBFOLDERS, SelectAllSubFolders);
        }
        add(TEXT_EXPAND_ALL, ExpandEverything);
        menu.addSeparator();
    }
    // The shell's entries follow the tree's own, and the menu is good for use if they could be
    // added.
    return commands.FillMenu(menu, -1, kFirstShellCommand, kLastShellCommand, CMF_CANRENAME);
}

void CShellTreeCtrl::ShowRightMenu(HTREEITEM item, unsigned hitFlags) {
    QMenu menu(this);
    CShellContextMenu commands;
    if (!item || !(hitFlags & (TreeHitIcon | TreeHitLabel)) || !GetMenu(menu, commands, item)) return;
    const QPersistentModelIndex place = indexFromItem(item); // its folder may go meanwhile
    const QAction* const chosen = menu.exec(GetMenuPoint(item));
    // The menu runs its own event loop, in which a refresh can delete the item. The persistent
    // index turns invalid then, while the bare item pointer would dangle.
    if (chosen && place.isValid()) DoMenu(item, commands, chosen->data().toUInt());
}

bool CShellTreeCtrl::DoMenu(HTREEITEM item, CShellContextMenu& commands, unsigned command) {
    switch (command) {
    case NewFolder: return CreateDirectoryW(GetPath(item), true, false);
    case ExpandEverything: return RecurseExpand(item);
    case SelectSubFolders:
    case SelectAllSubFolders: {
        CStringArray folders;
        // The paths are read from the disk and not from the tree, so branches that were never
        // opened are found too. They are all gathered before SelectPaths starts to change the
        // tree.
        VisitSubFolders(GetPath(item), command == SelectAllSubFolders, [&](const CString& folder) {
            folders.Add(folder);
            return true;
        });
        SelectPaths(folders);
        return true;
    }
    }
    CString verb;
    // What is left is a command of the shell. Delete, rename and paste take the tree's own way,
    // with its checks; cut and copy go through InvokeCommand, which also marks the cut item; the
    // rest goes straight to the shell.
    if (!commands.GetVerb(command, verb)) return false;
    if (verb == L"delete") return UserCanDeleteItem(item) && UserDeleteItem(item);
    if (verb == L"rename") return UserCanRenameItem(item) && EditItem(item);
    if (verb == L"paste") return UserPasteItem(item);
    return verb == L"cut" || verb == L"copy" ? InvokeCommand(item, verb) : commands.InvokeCommand(command);
}

bool CShellTreeCtrl::InvokeCommand(HTREEITEM item, const CString& verb, unsigned command) {
    CShellContextMenu commands;
    // Without a verb the command is a number, which means something only in a filled menu. So the
    // menu is built, though not shown, and DoMenu looks the number up.
    if (QMenu menu; verb.IsEmpty()) return GetMenu(menu, commands, item) && DoMenu(item, commands, command);
    const auto is = [&](const wchar_t* name) { return verb.CompareNoCase(name) == 0; };
    const CString path = GetPath(item);
    {
        const CPopValue lock(m_refreshLock); // the timer catches up later: the caller may hold other items
        if (!GetItemContextMenu(item, commands) || !commands.InvokeCommand(verb)) return false;
        // Cut ghosts the new item. Copy and paste pass null, which gives an item that was cut
        // before its usual look back.
        if (is(L"cut") || is(L"copy") || is(L"paste")) SetCutItem(is(L"cut") ? item : nullptr);
        if (is(L"paste")) RefreshFolder(item);
        if (is(L"delete")) DeleteItem(item);
    }
    // After the lock is gone, since ExpandToPath first takes in changes that were held back. It
    // goes by the path noted above, as items may be replaced by then.
    if (is(L"paste")) ExpandToPath(path);
    return true;
}

void CShellTreeCtrl::SetCutItem(HTREEITEM item) {
    // The member is changed before the old item is redrawn, because ShowGhosted compares with
    // m_cutItem. In the other order the old item would stay grey.
    if (const HTREEITEM before = std::exchange(m_cutItem, item)) ShowGhosted(before);
    if (item) ShowGhosted(item);
}

bool CShellTreeCtrl::RecurseExpand(HTREEITEM top) {
    const CPause pause(*this);
    CEscapeWatch escape;
    for (HTREEITEM item = top; IsInBranch(item, top);) {
        // Links inside the branch are not opened, as one that leads to a folder above it would
        // make the walk endless. The item the user asked for is opened even if it is a link.
        const bool opens = item == top || VerifyDirectory(item, SHELL_FOLDER, SHELL_LINK);
        if (opens && ItemHasChildren(item)) Expand(item, true);
        if (escape.WasPressed()) return false;
        // Goes on to the children if the item was opened and past its branch if not. The loop ends
        // with the first item outside the branch of `top`; after Escape, what is open stays open.
        item = GetNextItem(item, opens);
    }
    return true;
}

// The clipboard; a label that is being edited sees to its own text

bool CShellTreeCtrl::CanCopySelectedItem() { return GetEditControl() || HasAttributes(GetCaretItem(), SHELL_CAN_COPY); }

bool CShellTreeCtrl::CanCutSelectedItem() {
    return GetEditControl() || HasAttributes(GetCaretItem(), SHELL_CAN_COPY | SHELL_CAN_DELETE);
}

bool CShellTreeCtrl::CanPasteSelectedItem() {
    CStringArray files;
    Qt::DropAction effect;
    // While a label is edited the answer is yes, whatever the clipboard holds. Otherwise the tree
    // must be editable, the caret on a file system item, and at least one file on the clipboard.
    return GetEditControl() || (!(GetMode() & TreeNoEdit) && HasAttributes(GetCaretItem(), SHELL_FILE_SYSTEM) &&
                                GetFilesFromHDrop(QGuiApplication::clipboard()->mimeData(), files, effect) > 0);
}

bool CShellTreeCtrl::InvokeOnCaret(const CString& verb) {
    // False leaves the command to the label's edit field, so that Delete or Paste there changes
    // text and not folders.
    if (GetEditControl()) return false;
    // The command works on the caret item alone, so a larger selection is first cut down to it to
    // show the user what is affected.
    if (GetSelectedItemsNbr() > 1) SelectItem(GetCaretItem());
    return InvokeCommand(GetCaretItem(), verb);
}

// Names

bool CShellTreeCtrl::UserRenameItem(HTREEITEM item, CString& newText) {
    CString name = CString(newText).Trim();
    if (name.IsEmpty()) return false;
    const CString oldPath = GetItemIDList(item).GetKey(), extension = fileGetExtension(GetPath(item));
    // The label was shown without its extension, so it is put back: for "report.txt", typing
    // "notes" gives "notes.txt". Typing "notes.TXT" adds nothing, as case doesn't count.
    if (GetData(item)->flags & SHELLTREE_NO_EXTENSIONS && fileGetExtension(name).CompareNoCase(extension) != 0)
        name += extension;
    // Later, when the edit has closed: a question would take its focus, and the item will go.
    QMetaObject::invokeMethod(
        this, [=, this] { Rename(oldPath, name); }, Qt::QueuedConnection);
    return false; // the tree shows what the disk says
}

void CShellTreeCtrl::Rename(const CString& oldPath, const CString& name) {
    // A slash or a dot name would lead to another folder instead of naming this one.
    if (name.Find(L'/') >= 0 || name == L"." || name == L"..") return void(CMessageBox(TEXT_BAD_NAME, MB_ICONWARNING));
    // Keeps all up to the last slash: "/a/old" with the name "new" gives "/a/" and then "/a/new".
    // The old path must have no final slash, or the new name would land inside the old folder.
    const CString newPath = oldPath.Left(oldPath.ReverseFind(L'/') + 1) + name;
    // The pause lives as long as this if statement, so it is over before ExpandToPath looks for
    // the new name.
    if (const CPause pause(*this); !ShellRenameFiles(oldPath, newPath, 0, m_owner)) return;
    ExpandToPath(newPath);
}

bool CShellTreeCtrl::CanCreateDirectory(const CString& path) { return fileDirectoryExists(path); }

bool CShellTreeCtrl::CreateDirectoryW(CString path, bool edit, bool silent) {
    fileSlashTerminate(path);
    const CString plain = path + LoadStringW(TEXT_NEW_FOLDER);
    CString folder = plain;
    // Tries the plain name, then " (2)", " (3)" and so on until nothing of that name exists. If
    // the plain name and " (2)" are taken, " (3)" is made.
    for (int number = 2; CShellPidl(folder).IsValid(); number++) folder = plain + FormatString(L" (%d)", number);
    if (!fileCreateDirectory(folder, false)) {
        if (!silent) CMessageBox(FormatString(TEXT_CANNOT_CREATE, folder), MB_OK | MB_ICONWARNING);
        return false;
    }
    RefreshFolder(FindItemByPath(path, false)); // a watch doesn't see all that happens on a network
    const HTREEITEM item = ExpandToPath(folder);
    if (edit) EditItem(item);
    return true;
}

// Dragging

TreeDragDropMode CShellTreeCtrl::UserCanDragItem(HTREEITEM item) {
    return HasAttributes(item, SHELL_FILE_SYSTEM | SHELL_CAN_MOVE | SHELL_CAN_COPY) ? TreeDragByOwner : TreeNoDrag;
}

bool CShellTreeCtrl::DoDrag(HTREEITEM item, const QPoint&) {
    // Taken before the drag, since a move may delete the item.
    const CString path = GetPath(item);
    CCustomOleDataSource().DoFilesDrop({path}, this, Qt::CopyAction | Qt::MoveAction | Qt::LinkAction);
    EndDrag();
    Refresh();
    // If the dragged folder was moved away, its item and the selection went with it. ExpandToPath
    // then falls back to the nearest folder above that still exists.
    if (!GetFirstSelectedItem()) ExpandToPath(path, false);
    return true;
}

HTREEITEM CShellTreeCtrl::DropIsValid(HTREEITEM dragged, HTREEITEM target) {
    // A target has to be a folder of the file system that isn't read-only. The base class has its
    // say after that, and null refuses the drop.
    const bool isFolder = VerifyDirectory(target, SHELL_FILE_SYSTEM | SHELL_FOLDER, SHELL_READ_ONLY);
    return isFolder && target != dragged ? CWaitingTreeCtrl::DropIsValid(dragged, target) : nullptr;
}

bool CShellTreeCtrl::OnDrag(const QPoint& point, CString& folder) {
    // This settles the drop target under the pointer, so it has to come before the target's path
    // is read. The path is handed out even when the drop isn't valid.
    const bool isValid = CCustomTree::OnDrag(point);
    folder = GetPath(GetDropTarget());
    return isValid;
}

class CShellTreeCtrl::CShellTreeFileDropTarget : public CFileDropTarget {
public:
    // The tree is the parent and deletes this object, so the reference to it can't outlive the
    // tree.
    explicit CShellTreeFileDropTarget(CShellTreeCtrl& tree) : m_tree(tree) { setParent(&tree); }

private:
    bool BeginDrag(CWnd*, const QPoint& point) override {
        if (m_tree.GetMode() & TreeNoFileDrop) return false;
        // A drag that began in this tree already has its drag item. One from elsewhere has to be
        // announced to the tree first.
        if (!m_tree.GetDragItem()) m_tree.BeginExternalDrag(point);
        return true;
    }

    bool CanDrop(CWnd*, unsigned dragFlags, Qt::DropAction& effect, const QPoint& point) override {
        if (!m_tree.OnDrag(point, m_folder)) return false;
        // Between volumes, or with several source folders, copying is the default and Control
        // makes it a move. Otherwise the effect stays as it came in.
        if (dragFlags & DRAG_SEVERAL_FOLDERS || !IsOnSameVolume(GetSourceFolder(), m_folder))
            effect = IsControlDown() ? Qt::MoveAction : Qt::CopyAction;
        return true;
    }

    bool DropFiles(CWnd*, const CStringArray& files, Qt::DropAction effect, const QPoint&) override {
        // Noted before EndDrag, after which the tree no longer knows the dragged item.
        const CShellPidl dragged = m_tree.GetItemIDList(m_tree.GetDragItem());
        m_tree.EndDrag(); // it scrolls no further under a question
        // The pause covers the file operation and ends before the refresh below, which has to see
        // the new contents.
        if (const CPause pause(m_tree); !DoFileDrop(files, m_folder, effect)) return false;
        m_tree.RefreshFolder(m_tree.FindItemByPath(m_folder, false));
        if (dragged.IsValid() && effect == Qt::MoveAction) {
            // Follows a folder of this tree to its new place: "b" moved to "/c/" is looked for as
            // "/c/b". If it isn't there, perhaps because it got another name, the target folder is
            // shown.
            const CString moved = m_folder + dragged.GetDisplayName();
            m_tree.ExpandToPath(fileDirectoryExists(moved) ? moved : m_folder);
        }
        return true;
    }

    bool DropCFile(CWnd*, CFile& contents, const CString& name, const QPoint&) override {
        return CopyFileW(contents, m_folder, name, true);
    }

    void EndDrag(CWnd*) override {
        if (m_tree.GetDragItem())
            m_tree.CCustomTree::OnDrag({-1, -1}); // our own drag may come back
        else
            m_tree.EndDrag();
    }

    CShellTreeCtrl& m_tree;
    // Set by CanDrop as the pointer moves and used by both drops, which therefore go where the
    // last check was made.
    CString m_folder; // under the pointer
};

void CShellTreeCtrl::RegisterDropTarget() { (new CShellTreeFileDropTarget(*this))->Register(viewport()); }
