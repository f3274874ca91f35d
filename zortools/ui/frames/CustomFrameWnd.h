#pragma once

#include "zortools/ui/frames/CustomMenu.h"
#include "zortools/ui/frames/Taskbar.h"
#include "zortools/ui/frames/WindowPos.h"

#include <QMainWindow>
#include <QPointer>
#include <QTimer>

class CCustomMenuBar;
class QMimeData;

/// How far a frame has come.
enum CustomFrameFlag : unsigned {
    FRAME_TOOLBARS_READY = 0x1,
    FRAME_DISPLAYED = 0x2,
    FRAME_OWNS_MENU = 0x4,
    FRAME_DESTROYED = 0x10,
};

/// Derived frames give the other bits their meanings.
enum CustomFrameMode : unsigned {
    FRAME_NO_DROP = 0x1,
    FRAME_MODIFIED = 0x2,
    FRAME_STAY_ON_TOP = 0x4,       ///< while the program is the active one
    FRAME_PERSISTENT = 0xFFFF0000, ///< the bits that are remembered
    FRAME_DEFAULT_SETTINGS = 0x10000,
};

/// The document of a frame's active view, as far as the frame cares.
class CViewDocument {
public:
    virtual ~CViewDocument() = default;
    virtual bool IsModified() const = 0;
    virtual void SetModifiedFlag(bool modified) = 0;
};

/// The base of main windows: a main menu, commands by number, remembered place and settings, full screen, dropped
/// files. Construct it, call `Create`, then `show`. A derived class needs `Q_OBJECT`: its name is its section in the
/// settings.
class CCustomFrameWnd : public QMainWindow {
    Q_OBJECT
public:
    static constexpr unsigned kHelpCommand = 0xE146;
    static constexpr unsigned kRepaintViewMessage = 1;

    /// Always a window of its own; `setWindowFlags(Qt::Widget)` makes it a part of its parent.
    explicit CCustomFrameWnd(QWidget* parent = nullptr);
    /// Stores what `DestroyWindow` would, but cannot call a derived `OnDestroy`.
    ~CCustomFrameWnd() override;

    bool Create();
    /// Ends the frame without asking: `OnDestroy`, once, and then it closes. So does a close event that gets here.
    void DestroyWindow();
    void setVisible(bool visible) override;
    virtual CString GetClassNameW() const;

    /// The nearest frame at or above the object.
    static CCustomFrameWnd* FindFrame(const QObject* object);
    /// The oldest frame that lives.
    static CCustomFrameWnd* GetMainFrame();
    /// The paths of the files among what is dragged.
    static CStringArray GetLocalFiles(const QMimeData& data);

    bool IsFlagSet(unsigned mode) const { return (m_mode & mode) == mode; }
    void SetFlag(unsigned mode, bool set);
    bool IsCreationFlagSet(unsigned flag) const { return (m_creation & flag) == flag; }
    void SetCreationFlag(unsigned flag, bool set) { m_creation = set ? m_creation | flag : m_creation & ~flag; }

    bool IsFullScreen() const { return m_placement.IsFullScreen(); }
    void SetFullScreen(bool on) { m_placement.SetFullScreen(on); }
    /// A frame inside another takes that along.
    void ToggleFullScreen();
    bool WasFullScreen() const { return m_placement.WasFullScreen(); }
    bool WasMaximized() const { return m_placement.WasMaximized(); }
    void ShowToolbars(bool show, bool keepMenuAndStatusBars) { m_placement.ShowToolbars(show, keepMenuAndStatusBars); }
    /// A bar to show during full screen, near that point of the frame; the frame deletes it afterwards.
    virtual QWidget* InitFullscreenToolbar(const CPoint& /*point*/) { return nullptr; }

    /// Disables the frame and the windows that belong to it, but for those whose property `kNeverModal` is true. Calls
    /// nest: each unlocking enables what its locking disabled.
    void LockModalState();
    void UnlockModalState();
    virtual void BeginModalState() { LockModalState(); }
    virtual void EndModalState() { UnlockModalState(); }
    bool IsInModalState() const { return false; }
    static constexpr char kNeverModal[] = "neverModal";

    QWidget* GetActiveView() const { return m_activeView; }
    /// Both are borrowed; the document only counts while the view lives.
    void SetActiveView(QWidget* view, CViewDocument* document = nullptr);
    CViewDocument* GetActiveDocument() const { return m_activeView ? m_activeDocument : nullptr; }
    bool GetModifiedFlag();
    void SetModifiedFlag(bool modified);

    CCustomMenu* GetMenu() const { return m_menu; }
    void ReplaceMenu(CCustomMenu* menu, bool owned);
    /// Until the menus close, shows the first popup of `source` at that position.
    void AddDynamicMenu(unsigned position, CCustomMenu* menu, CCustomMenu* source, bool deleteSource);
    /// Until the menus close, takes the command out of the menu's own items.
    void RemoveDynamicEntry(CCustomMenu* menu, unsigned id);
    /// Lists the files at the popup's top as the commands from `firstId` on, in the place of up to `capacity` such
    /// items. Without files, the item `firstId` shows the text it first had, disabled.
    void UpdateRecentFileMenu(const CStringArray& files, unsigned capacity, CCustomMenu* popup, unsigned firstId);
    virtual bool IsMenuOpen() const { return false; }
    virtual bool OpenPopup(unsigned /*id*/, const CPoint& /*point*/, bool /*alignRight*/) { return false; }

    /// Hands the command to `OnCommand`; ignored while another frame is the active one, unless it asks for help.
    bool SendCommand(unsigned id);
    /// Refreshes the items of the toolbars now, and emits `CommandsUpdated`; nothing while the frame is hidden.
    void DoCommandUpdate();
    /// Calls `OnRegisterMsg` from the event loop.
    void PostDifferMessage(unsigned code, intptr_t parameter = 0);
    /// The help topic of the tool at a point of the frame, or else that of the frame; 0 for none.
    unsigned GetHelpContext(const CPoint& point) const;

    CTaskbarProgress& GetTaskbarList() { return m_taskbar; }

Q_SIGNALS:
    void CommandsUpdated();
    /// The user has moved the bar of a splitter in the frame.
    void SplitterSizeChanged();

protected:
    /// Loads the settings, and makes menu and toolbars; false makes `Create` fail.
    virtual bool OnCreate();
    virtual void OnDestroy();
    virtual CCustomMenu* CreateMainMenu() { return new CCustomMenu; }
    virtual bool InitMenu(CCustomMenu* /*menu*/) { return true; }
    virtual void ReleaseMenu();
    /// `before` is the bar that the new ones follow; null from `OnCreate`.
    virtual bool InitToolbars(QToolBar* /*before*/) { return true; }
    /// The frame has just become visible, at its remembered place.
    virtual void OnFirstDisplay() {}
    /// Shortcuts come as their targets.
    virtual void OnDropFiles(CStringArray& /*files*/) {}

    /// True when the command was handled.
    virtual bool OnCommand(unsigned /*id*/) { return false; }
    /// Sets an item's state before it shows.
    virtual void OnUpdateCommand(CMenuItem& /*item*/) {}
    virtual void OnEnterMenuLoop() {}
    /// A popup is about to show: updates its items, unless that is locked.
    virtual void OnInitMenuPopup(CCustomMenu* popup);
    /// All menus have closed and the chosen command has begun: undoes the dynamic changes.
    virtual void OnExitMenuLoop();
    virtual void OnRegisterMsg(unsigned code, intptr_t parameter);

    void UpdateModifiedFlag(bool toDocument);

    bool event(QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    friend class CCustomMenu;
    friend class CCustomMenuBar;
    friend class CMenuItem;

    struct MenuChange {
        QPointer<CCustomMenu> menu;
        QPointer<QAction> item;
        unsigned removedAt;           // `kNoMenuPosition` for an insertion
        QPointer<CCustomMenu> source; // to delete
    };

    /// The frame whose menus are open, or else the object's.
    static CCustomFrameWnd* FindMenuFrame(const QObject* object);
    void EnterMenuLoop();
    void ExitMenuLoop();
    void OnMenuOpening(CCustomMenu* popup);
    void OnMenuClosing();
    void UpdateItems(const QWidget& holder);
    void UpdateStayOnTop();
    CCustomFrameWnd* GetEnclosingFrame() const { return isWindow() ? nullptr : FindFrame(parentWidget()); }

    CWindowPos m_placement;
    QTimer m_saveTimer;
    CString m_section; // empty until the frame is created
    unsigned m_creation = 0, m_mode = 0;
    bool m_parentWasFullScreen = false;
    CCustomMenuBar* m_menuBar = nullptr;
    QPointer<CCustomMenu> m_menu;
    QList<MenuChange> m_menuChanges;
    CString m_noRecentFileText;
    QList<QList<QPointer<QWidget>>> m_disabledWindows; // by modal depth
    QPointer<QWidget> m_activeView;
    CViewDocument* m_activeDocument = nullptr;
    CTaskbarProgress m_taskbar;
};
