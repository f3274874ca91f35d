#pragma once

#include "bitmapzor/commands/core/CommandMgr.h"
#include "bitmapzor/commands/core/CommandPluginLoader.h"
#include "zortools/ui/frames/CustomFrameWnd.h"

class CCommandMenu;
class CCommandStatusBar;
class CCommandView;
class CCustomToolbar;
class QKeyEvent;

/// The window in which commands live: it runs them from menu, toolbar and keyboard, shows their help, and asks to save
/// before it closes. A derived frame adds its commands in `AddCommands`. It owns them, so its destructor must call
/// `DestroyWindow` while they still exist.
class CCommandFrameWnd : public CCustomFrameWnd {
    Q_OBJECT
public:
    /// Sees the events of the frame's widgets before they do; true consumes one.
    using MessageCallback = bool (*)(CCommandFrameWnd* frame, QWidget* target, QEvent* event, void* data);
    /// For `SetMessageText`: the pointer is on no item.
    static constexpr unsigned kIdleMessage = 0xE001;

    explicit CCommandFrameWnd(QWidget* parent = nullptr);
    ~CCommandFrameWnd() override;

    // Commands

    CCommandMgr& GetCommands() { return m_commands; }
    const CCommandMgr& GetCommands() const { return m_commands; }
    CZorCommand* FindCommand(uint32_t id) const { return m_commands.GetCommandById(id); }
    CZorCommand* FindCommandByWindowID(unsigned id) const { return m_commands.GetWindowsCommand(id); }
    CZorCommand* GetCurrentCommand() const { return m_commands.GetCurrentCommand(); }
    /// The last one with `STATE_REMEMBERED` that a frame of this class ran, also in an earlier run of the program.
    CZorCommand* GetLastCommand() const;
    /// Opens the command with these `CommandOpenFlags`; when that fails, `GetRunCommandResult` tells why.
    virtual bool RunCommand(CZorCommand* command, unsigned flags = 0, void* data = nullptr);
    bool RunCommand(uint32_t id, unsigned flags = 0, void* data = nullptr);
    CommandResult GetRunCommandResult() const { return m_runResult; }
    /// Ends the current command in that way.
    virtual CommandResult ValidateCommand(CommandValidation validation);
    /// `DISABLE_...` bits.
    void DisableCommands(unsigned level) { m_commands.SetDisableCommandsLevel(level); }
    void EnableCommandTimer(bool enable);

    // What the manager and the commands ask of a derived frame, and tell it

    virtual _COMMANDMGR_ACTIVE_MODE IsActiveCommand(CZorCommand* /*command*/, uint32_t /*module*/, uint32_t /*group*/) {
        return COMMAND_ACTIVE;
    }
    /// Where the command's item and button go; null for none.
    virtual CCommandMenu* GetCommandMenu(CZorCommand* /*command*/) { return nullptr; }
    virtual CCustomToolbar* GetCommandToolbar(CZorCommand* /*command*/) { return nullptr; }
    /// True when the frame has set the command's state, which the command then doesn't.
    virtual bool UpdateState(CZorCommand* /*command*/) { return false; }
    /// False forbids it.
    virtual bool OnApplyCommand(CZorCommand* /*command*/) { return true; }
    virtual void OnCancelCommand(CZorCommand* /*command*/) {}
    virtual void OnOpenCommand(CZorCommand* /*command*/) {}
    virtual void OnCloseCommand(CZorCommand* /*command*/) {}

    // The document

    virtual bool SaveEnabled() const { return true; }
    /// Offers to save what is modified. Only `COMMAND_DONE` lets the document go: `COMMAND_CANCELLED` is the user's
    /// refusal, anything else a failure to save.
    virtual CommandResult AskForSave(bool /*saveAs*/, bool /*withoutCancel*/) { return COMMAND_DONE; }
    /// Another document has taken the place of the old one.
    void DocumentChanged();
    void DocumentSaved();
    /// Closes as the user would, from the event loop.
    void PostCloseWindow();

    // The view

    CCommandView* GetViewer() const;
    void SetViewer(CCommandView* view);
    /// Makes the viewer a child of that window, or with null the frame's central widget; false without a viewer.
    bool CreateView(CWnd* parent = nullptr, unsigned id = 0);
    void SetBackgroundColor(COLORREF color);

    // Menu and help

    virtual CCommandMenu* GetMenu() const;
    bool IsMenuOpen() const override { return m_menuIsOpen; }
    /// The one item that stands for the command in menus and toolbars; null when it has no window id.
    CMenuItem* GetCommandItem(CZorCommand* command);
    void DeleteCommandItems();
    /// The help topic of an item or button: its command's id, or else its own. 0 stands for the highlighted menu item.
    unsigned GetCommandHelpContext(unsigned windowId) const;

    /// Whether somebody listens to `HelpRequested`. Commands that ask for help are offered if that holds at `Create`.
    bool HasHelp() const;
    virtual void GetIdleMessage(CString& /*text*/) const {}
    virtual void UpdateStatusBar(HelpInfo kind);
    /// With `hold` it stays for three seconds.
    void SetHelp(const CString& text, bool hold);
    void SetHelp(unsigned textId, bool hold);
    /// Tells of that item in the status bar, until `kIdleMessage` is given.
    void SetMessageText(unsigned windowId) { SetHelp(GetMessageString(windowId), false); }

    // Keys and other events

    /// Offers a key that was pressed in `target` to the current command, then to the shortcuts; true when it was used.
    /// Keys in edit fields and in other windows are left alone.
    bool ProcessKeyMsg(QWidget* target, const QKeyEvent& event);
    static bool IsEditField(const QWidget* widget);
    /// Returns its index. `data` is borrowed.
    int AddMessageCallback(MessageCallback callback, void* data = nullptr);
    bool RemoveMessageCallback(MessageCallback callback);
    /// A callback that ends full screen on Escape, and then removes itself.
    static bool CancelFullScreen(CCommandFrameWnd* frame, QWidget* target, QEvent* event, void* data);
    QWidget* InitFullscreenToolbar(const CPoint& point) override;

Q_SIGNALS:
    /// The user asks for help on a command, by its id; 0 for the frame.
    void HelpRequested(unsigned topic);

protected:
    /// Adds the commands to the manager, and ends with `InitCommands`.
    virtual void AddCommands() {}
    /// Adds the plug-ins' commands of that group, and makes all usable.
    virtual void InitCommands(uint32_t group);
    virtual void LoadPlugins(uint32_t group);
    virtual bool RestoreLastCommand();
    virtual CString GetMessageString(unsigned windowId);

    bool OnCreate() override;
    void OnDestroy() override;
    void OnFirstDisplay() override;
    CCustomMenu* CreateMainMenu() override;
    bool OnCommand(unsigned id) override;
    void OnUpdateCommand(CMenuItem& item) override;
    void OnEnterMenuLoop() override;
    void OnInitMenuPopup(CCustomMenu* popup) override;
    void OnExitMenuLoop() override;

    bool eventFilter(QObject* watched, QEvent* event) override;
    void changeEvent(QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

    /// The id of the command that the toolbar in full screen offers; 0 for no toolbar.
    uint32_t m_fullScreenCommand = 0;

private:
    struct CommandFrameMessageCallbackInfo {
        MessageCallback callback;
        void* data;
    };

    QStatusBar* FindStatusBar() const;
    CCommandStatusBar* FindCommandStatusBar() const;
    QIcon MakeMenuIcon(const CZorCommand& command) const;
    void OnItemHovered(const QAction* item);
    bool IsFirstDelivery(const QWidget* target, const QEvent* key);
    bool TakesKeysOf(const QWidget* target) const;
    CZorCommand* FindShortcut(const QKeyEvent& event, CommandKeyMode& mode);
    bool PreTranslateMessage(QWidget* target, QEvent* event);

    CCommandPluginLoader m_plugins;
    CCommandMgr m_commands;
    std::map<CZorCommand*, CMenuItem*> m_items;
    std::vector<CommandFrameMessageCallbackInfo> m_callbacks;
    QPointer<QWidget> m_viewer;
    const QEvent* m_lastFocusKey = nullptr; // only compared
    QTimer m_commandTimer;
    QMetaObject::Connection m_idleUpdate;
    QColor m_iconBackground;
    CommandResult m_runResult = COMMAND_DONE;
    bool m_menuIsOpen = false, m_isAskingToClose = false;
};
