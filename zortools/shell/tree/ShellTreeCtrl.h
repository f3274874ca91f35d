#pragma once

#include "platform/core/Wnd.h"
#include "zortools/shell/files/ShellPidl.h"
#include "zortools/shell/tree/FolderWatcher.h"
#include "zortools/shell/tree/WaitingTreeCtrl.h"

class CShellContextMenu;

/// An item's children inherit those of the low byte.
enum ShellTreeFlags : unsigned {
    SHELLTREE_FILES = 0x01,
    SHELLTREE_HIDDEN = 0x02,
    SHELLTREE_FILE_SYSTEM_ONLY = 0x04,
    SHELLTREE_ARCHIVES = 0x08,
    SHELLTREE_FLAT = 0x10, ///< never filled; with the next one it is named by its whole path
    SHELLTREE_PATH_NAMES = 0x20,
    SHELLTREE_NO_EXTENSIONS = 0x40,
    SHELLTREE_INHERITED = 0xFF,
    SHELLTREE_KEEP = 0x100, ///< also when a refresh no longer finds it
    SHELLTREE_NO_ICON = 0x200,
    SHELLTREE_ROOT = 0x400, ///< where `ExpandToPath` may start
    SHELLTREE_LAST = 0x1000,
    SHELLTREE_FIRST = 0x2000,
    SHELLTREE_SORTED = 0x4000,
};

/// The parts of an item that can wait until it is seen, as both do in a very large folder.
enum ShellTreeCallbacks : unsigned { SHELLTREE_LATE_IMAGE = 0x02, SHELLTREE_LATE_CHILDREN = 0x40 };

/// A tree mode, beside those of `TreeMode`.
constexpr int TreeNoFileDrop = 0x40;

/// The folders of the computer, and if asked its files and the insides of zip archives, as a file manager shows and
/// changes them. Items are read when they are opened, and then follow the disk.
class CShellTreeCtrl : public CWaitingTreeCtrl {
    Q_OBJECT
public:
    enum _ChangeDirInfo { FileSystemFolder = 1, InsideArchive = 2, VirtualItem = 4 };
    enum MenuCommand : unsigned { NewFolder = 50000, ExpandEverything, SelectSubFolders, SelectAllSubFolders };
    enum SelectFlags { SelectKnownOnly = 1, SelectQuietly = 2, SelectMore = 4, SelectNothing = 8 };
    struct TVITEMDATA {
        CShellPidl pidl;
        unsigned flags = 0;   ///< `ShellTreeFlags`
        unsigned missing = 0; ///< `ShellTreeCallbacks`
        int watch = -1;
    };

    explicit CShellTreeCtrl(QWidget* parent = nullptr);
    ~CShellTreeCtrl() override;

    // Items

    /// Inserts the root of all, with `ShellTreeFlags`.
    virtual void Init(unsigned options) { AddRootFolderContent({}, options); }
    /// Fills the parent with what the folder holds; without a folder it inserts the root of all.
    void AddRootFolderContent(const CShellPidl& folder, unsigned options, HTREEITEM parent = nullptr);
    HTREEITEM AddRootItem(const CShellPidl& item, unsigned options, HTREEITEM parent = nullptr);
    /// The parent of questions and progress; the tree itself without one.
    void SetShellOwner(CWnd* owner) { m_owner = owner ? owner : this; }
    unsigned GetCallbackMask() const { return m_callbackMask; }
    void SetCallbackMask(unsigned mask) { m_callbackMask = mask & kLateParts; }

    /// Names nothing for an item that isn't ours.
    CShellPidl GetItemIDList(HTREEITEM item) const;
    CString GetPath(HTREEITEM item) const { return GetItemIDList(item).GetPath(); }
    /// All of the `ShellAttributes`.
    bool HasAttributes(HTREEITEM item, unsigned attributes) const { return VerifyDirectory(item, attributes, 0); }
    bool VerifyDirectory(HTREEITEM item, unsigned required, unsigned forbidden) const;

    // Finding; only `ExpandToPath` reads folders

    HTREEITEM FindItemByPIDL(HTREEITEM parent, const CShellPidl& child) const;
    HTREEITEM FindItemByPIDL(const CShellPidl& item) const;
    /// With `partial` the deepest item on the way will do.
    HTREEITEM FindItemByPath(const CString& path, bool partial);
    /// Opens the tree down to as much of the path as exists, and selects that; null when it isn't in the tree.
    HTREEITEM ExpandToPath(const CString& path, bool show = true, bool expandLast = false);
    void SelectPaths(const CStringArray& paths);

    // Following the disk

    /// Reads the filled items of the branch again; null is the whole tree. What is still there keeps its item.
    void Refresh(HTREEITEM item = nullptr);
    /// Filled items are watched by themselves.
    bool AddRefreshNotification(HTREEITEM item);
    /// Takes what the watches saw; true when something was read again.
    bool CheckRefreshNotification(bool refresh);
    void LockRefreshNotification() { ++m_refreshLock; }
    void UnlockRefreshNotification(bool refresh, bool lockDirectoryChanges);
    void LockDirectoryChangeNotification() { ++m_directoryLock; }
    void UnlockDirectoryChangeNotification() { --m_directoryLock; }
    void NotifyDirectoryChange(HTREEITEM item);
    void OnDeviceChange();

    // Commands

    bool GetItemContextMenu(HTREEITEM item, CShellContextMenu& commands) const;
    /// Runs the verb, or without one the command of the item's menu.
    bool InvokeCommand(HTREEITEM item, const CString& verb, unsigned command = 0);
    static bool CanCreateDirectory(const CString& path);
    /// Makes a new folder in that one and selects it.
    bool CreateDirectoryW(CString path, bool edit, bool silent);
    /// Opens all below the item but archives and links; false when Escape stopped it.
    bool RecurseExpand(HTREEITEM item);
    virtual bool CanCopySelectedItem();
    virtual bool CanCutSelectedItem();
    virtual bool CanPasteSelectedItem();
    virtual bool CanRenameSelectedItem() { return UserCanRenameItem(GetCaretItem()); }
    /// True, with the folder, when the point takes a drop.
    bool OnDrag(const QPoint& point, CString& folder);

    // Two signs of life for whoever fills an item slowly: a bar beside its text, and a wheel on its icon.

    virtual void PreAnimation(HTREEITEM item) { m_animation = {item}; }
    /// Turns the wheel, or else moves the bar, which without a total creeps towards its end.
    virtual void DoAnimation(bool iconStep, int total, int position);
    virtual void PostAnimation();

protected:
    virtual bool CanDisplay(const CShellEntry& entry, unsigned options);
    virtual void OnSetItemText(const TVITEMDATA& /*data*/, CString& /*text*/) {}
    /// `SelectFlags` for several paths.
    virtual int OnSelectPaths(const CStringArray& /*paths*/) { return 0; }
    /// The user has chosen that place.
    virtual void NotifyDirectoryChange(HTREEITEM /*item*/, const CString& /*path*/, _ChangeDirInfo /*kind*/) {}
    /// Each action has its command as its data.
    virtual bool GetMenu(QMenu& menu, CShellContextMenu& commands, HTREEITEM item);
    virtual bool DoMenu(HTREEITEM item, CShellContextMenu& commands, unsigned command);
    virtual bool UserPasteItem(HTREEITEM item) { return InvokeCommand(item, L"paste"); }

    bool PopulateItem(HTREEITEM item) override;
    void OnDeleteItem(HTREEITEM item) override;
    int GetItemIcon(HTREEITEM item, bool expanded) override;
    int GetSelectedItemIcon(HTREEITEM item, bool) override { return GetItemIcon(item, true); }
    int GetOverlayIcon(HTREEITEM item, bool expanded) override;
    void SelectionChange(HTREEITEM item, bool) override { NotifyDirectoryChange(item); }
    bool UserCanRenameItem(HTREEITEM item) override { return HasAttributes(item, SHELL_CAN_RENAME); }
    bool UserRenameItem(HTREEITEM item, CString& newText) override;
    bool UserCanDeleteItem(HTREEITEM item) override {
        return HasAttributes(item, SHELL_FILE_SYSTEM | SHELL_CAN_DELETE);
    }
    bool UserDeleteItem(HTREEITEM item) override { return InvokeCommand(item, L"delete"); }
    bool OnCopy() override { return CanCopySelectedItem() && InvokeOnCaret(L"copy"); }
    bool OnCut() override { return CanCutSelectedItem() && InvokeOnCaret(L"cut"); }
    bool OnPaste() override { return CanPasteSelectedItem() && InvokeOnCaret(L"paste"); }
    void ShowRightMenu(HTREEITEM item, unsigned hitFlags) override;
    TreeDragDropMode UserCanDragItem(HTREEITEM item) override;
    bool DoDrag(HTREEITEM item, const QPoint& point) override;
    HTREEITEM DropIsValid(HTREEITEM dragged, HTREEITEM target) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    class CShellTreeFileDropTarget;
    class CPause;
    struct Animation {
        HTREEITEM item = nullptr;
        int frame = 0;
        double share = 0;
    };
    static constexpr unsigned kLateParts = SHELLTREE_LATE_IMAGE | SHELLTREE_LATE_CHILDREN;

    TVITEMDATA* GetData(HTREEITEM item) const { return item ? static_cast<TVITEMDATA*>(GetItemData(item)) : nullptr; }
    HTREEITEM InsertSubItem(HTREEITEM parent, const CShellPidl& pidl, unsigned flags, TreePlace place, unsigned late);
    void FillItem(HTREEITEM item, unsigned parts);
    void FillSeenItems();
    bool EnumFolderItems(HTREEITEM parent, const CShellPidl& folder, unsigned flags);
    HTREEITEM WalkTo(const CShellPidl& target, bool expand);
    void RefreshFolder(HTREEITEM item);
    void RemoveRefreshNotification(HTREEITEM item);
    CString ExtractInnerArchive(const CShellPidl& archive);
    void RemoveTemporaryFolders();
    void RegisterDropTarget();
    bool InvokeOnCaret(const CString& verb);
    void Rename(const CString& oldPath, const CString& name);
    void SetCutItem(HTREEITEM item);
    void ShowGhosted(HTREEITEM item);
    void DrawAnimation(QPainter& painter) const;

    CWnd* m_owner = this;
    unsigned m_callbackMask = 0;
    std::map<CString, int> m_images; // by the name of the icon
    HTREEITEM m_cutItem = nullptr;
    std::vector<HTREEITEM> m_roots;
    std::set<std::pair<int, HTREEITEM>> m_watched; // with their watches
    CFolderWatcher m_watcher;
    QTimer m_refreshTimer;
    bool m_hasMountChanged = false;
    int m_refreshLock = 0, m_directoryLock = 0;
    CStringArray m_temporaryFolders;
    Animation m_animation;
};

/// No item goes while this lives, whatever windows open meanwhile; at its end the tree catches up with the disk.
class CShellTreeCtrl::CPause {
public:
    explicit CPause(CShellTreeCtrl& tree) : m_tree(tree) { tree.LockRefreshNotification(); }
    ~CPause() { m_tree.UnlockRefreshNotification(true, true); }

private:
    CShellTreeCtrl& m_tree;
};
