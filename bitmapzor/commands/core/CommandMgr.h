#pragma once

#include "bitmapzor/commands/core/Undo.h"
#include "bitmapzor/commands/core/ZorCommand.h"
#include "platform/core/Lookup.h"

#include <chrono>
#include <optional>
#include <set>

class rgbaBitmap;

enum _COMMANDMGR_ACTIVE_MODE : int {
    COMMAND_REMOVED = -1,
    COMMAND_INACTIVE = 0, ///< only code can run it
    COMMAND_ACTIVE = 1,
};

enum CommandKeyMode : int {
    KEY_EXACT = 0,
    KEY_WITH_SHIFT = 1, ///< Shift was added to the command's shortcut, which asks for its dialog
};

enum CommandMgrFlags : unsigned {
    DISABLE_SIMPLE = 0x01,
    DISABLE_INTERACTIVE = 0x02,
    DISABLE_DIALOGS = 0x04,
    MANAGER_CLOSING = 0x100, ///< within `CloseCommands`
    MANAGER_APPLYING = 0x200,
    CLICK_RIGHT = 0x10000, ///< went down over the view and is still held
    CLICK_LEFT = 0x20000,
    CLICK_MIDDLE = 0x40000,
    CLICK_STATIC = 0x80000, ///< the pointer has hardly moved since
};

enum CommandBitmapType : unsigned {
    COMMAND_BITMAP_NORMAL = 1,
    COMMAND_BITMAP_PALE = 2,
    COMMAND_BITMAP_VARIANTS = 0xFF,
    COMMAND_BITMAP_WITH_PALE = 0x100,   ///< both variants are made, and removed, together
    COMMAND_BITMAP_ONLY_NORMAL = 0x600, ///< with one of these bits only the normal variant is removed
    COMMAND_BITMAP_OBJECT = 0x800,
    COMMAND_BITMAP_MENU = 0x1201,
    COMMAND_BITMAP_TOOLBAR = 0x1100, ///< without its variant
};

/// The commands of one frame: which there are, which are open, who gets the input, and what can be undone. It owns no
/// command. Only for the thread that runs the windows.
class CCommandMgr {
public:
    CCommandMgr() = default;
    CCommandMgr(const CCommandMgr&) = delete;
    CCommandMgr& operator=(const CCommandMgr&) = delete;
    virtual ~CCommandMgr();

    // Names of groups and categories, for the whole process; "&" is dropped.

    static void RegisterGroupName(uint32_t code, const CString& name);
    static void RegisterGroupName(uint32_t code, unsigned textId);
    static void RegisterCategoryName(uint32_t code, const CString& name);
    static void RegisterCategoryName(uint32_t code, unsigned textId);
    static CString GetGroupName(uint32_t code);
    static CString GetCategoryName(uint32_t code);

    // The registry (CommandMgr.cpp)

    /// Comes before everything else.
    void Init(CCommandFrameWnd* frame) { m_frame = frame; }
    CCommandFrameWnd* GetCommandWnd() const { return m_frame; }
    /// Borrows the command until `RemoveCommands`. Null is ignored, and so is a command whose id is taken.
    void AddCommand(CZorCommand* command);
    /// Gives the active commands that still lack them window ids, shortcuts, menu items and buttons, and loads the
    /// parameters from `file` in `folder`.
    void InitCommands(const CString& folder, const CString& file);
    /// Saves the parameters, closes the open commands and forgets them all.
    void RemoveCommands();
    /// Failures are silent: the file stays as it was, and commands keep their defaults.
    void SaveParameters() const;
    void LoadParameters();

    int GetNumber() const { return int(m_commands.size()); }
    CZorCommand* GetCommand(int index) const { return m_commands.at(size_t(index)); }
    CZorCommand* GetCommandById(uint32_t id) const { return GetValueOr(m_byId, id, nullptr); }
    /// By the name that it had when it was added.
    CZorCommand* GetCommandByName(const CString& name) const { return GetValueOr(m_byName, name, nullptr); }
    /// Window ids name menu items and buttons; no two frames share one, and 0 is none.
    CZorCommand* GetWindowsCommand(unsigned windowId) const { return GetValueOr(m_byWindowId, windowId, nullptr); }
    unsigned GetWindowsId(const CZorCommand* command) const;
    /// The window id of what a relative placement refers to.
    unsigned GetReferenceId(const CommandPlacement& placement) const;
    CZorCommand* GetCommandByKey(unsigned key, unsigned modifiers, CommandKeyMode& mode) const;
    /// By the names of group, category and command.
    std::vector<CZorCommand*> GetSortedCommands() const;

    bool IsEnabled(const CZorCommand* command) const;
    bool IsKeyShortcutEnabled(const CZorCommand* command) const;
    bool IsChecked(const CZorCommand* command) const { return command && command->IsChecked(); }
    /// Asks the frame, and unless that knows the command's state, the command.
    void UpdateState(CZorCommand* command);

    /// `DISABLE_...` bits.
    void SetDisableCommandsLevel(unsigned level) { m_flags = (m_flags & ~kLevelMask) | (level & kLevelMask); }
    unsigned GetDisableCommandsLevel() const { return m_flags & kLevelMask; }
    void SetFlag(unsigned bits, bool on) { m_flags = on ? m_flags | bits : m_flags & ~bits; }
    bool IsFlagSet(unsigned bits) const { return (m_flags & bits) == bits; }
    bool IsOneFlagSet(unsigned bits) const { return m_flags & bits; }

    // The stack of open commands (CommandStack.cpp); `flags` are `CommandOpenFlags`.

    /// Closes or covers the current command, as the states of both say, then opens and runs this one. `data` goes to
    /// its `OnOpenCommand`.
    CommandResult OpenCommand(CZorCommand* command, unsigned flags = 0, void* data = nullptr);
    /// These three leave the current command open below.
    CommandResult OpenCommand(uint32_t id, unsigned flags = 0, void* data = nullptr);
    CommandResult StackCommand(uint32_t id, unsigned flags = 0, void* data = nullptr);
    CommandResult StackCommand(CZorCommand* command, unsigned flags = 0, void* data = nullptr);
    /// Applies the command or opens its dialog, as its class says. The current command closes once it is applied.
    CommandResult RunCommand(CZorCommand* command, unsigned flags);
    /// Asks the current command without closing it.
    CommandResult ValidateCommand(CommandValidation validation);
    /// Refused from within the command's apply.
    CommandResult CloseCurrentCommand(CommandValidation validation);
    void CloseVolatileCommand();
    /// Closes from the top down until one refuses; `keepOne` spares the lowest.
    CommandResult CloseCommands(CommandValidation validation, bool keepOne);

    CZorCommand* GetCurrentCommand() const { return m_stack.empty() ? nullptr : m_stack.back().command; }
    /// The current command, or the one below if that is volatile.
    CZorCommand* GetCurrentTool() const;
    /// 0 is the lowest, −1 the one below the current; null outside the stack.
    CZorCommand* GetStackedCommand(int index) const;
    int GetStackedCommandNbr() const { return int(m_stack.size()); }
    bool IsCurrentCommandVolatile() const { return !m_stack.empty() && m_stack.back().flags & OPEN_VOLATILE; }
    bool IsInModalState() const { return !m_stack.empty() && GetCurrentCommand()->GetState(STATE_MODAL); }
    bool CommandsChangeDocument() const;
    /// Those of the command's `CommandOptions` that hold at its place on the stack.
    unsigned GetOptions(const CZorCommand* command) const;

    /// Modes nest: `SCRIPT_NONE` ends the last one set.
    void SetScriptMode(CommandScriptMode mode);
    CommandScriptMode GetScriptMode() const { return m_scriptModes.empty() ? SCRIPT_NONE : m_scriptModes.back(); }
    bool IsScripting() const { return !m_scriptModes.empty(); }

    // Input for the current command, unless its modal dialog is open (CommandInput.cpp). Arguments and results are
    // those of `CZorCommand`.

    bool OnLButtonDown(unsigned flags, const CPoint& point) { return OnButtonDown(kLeft, flags, point); }
    bool OnRButtonDown(unsigned flags, const CPoint& point) { return OnButtonDown(kRight, flags, point); }
    bool OnMButtonDown(unsigned flags, const CPoint& point) { return OnButtonDown(kMiddle, flags, point); }
    bool OnLButtonUp(unsigned flags, const CPoint& point) { return OnButtonUp(kLeft, flags, point); }
    bool OnRButtonUp(unsigned flags, const CPoint& point) { return OnButtonUp(kRight, flags, point); }
    bool OnMButtonUp(unsigned flags, const CPoint& point) { return OnButtonUp(kMiddle, flags, point); }
    bool OnLButtonDblClk(unsigned flags, const CPoint& point) { return OnDoubleClick(kLeft, flags, point); }
    bool OnRButtonDblClk(unsigned flags, const CPoint& point) { return OnDoubleClick(kRight, flags, point); }
    bool OnMButtonDblClk(unsigned flags, const CPoint& point) { return OnDoubleClick(kMiddle, flags, point); }
    void OnMouseMove(unsigned flags, const CPoint& point);
    bool OnMouseWheel(unsigned flags, int delta, const CPoint& point);
    bool OnMouseActivate(Qt::MouseButton button);
    bool SetCursor(const CPoint& point);
    /// A key that a volatile command doesn't use goes to the tool below.
    bool OnKey(unsigned key);
    /// Every open command draws, the lowest first.
    void OnDraw(CDC* dc);
    void OnEraseBkgnd(CDC* dc);

    bool IsClick() const { return IsOneFlagSet(kButtons); }
    /// The `CLICK_...` bit of the only button held, else 0.
    unsigned IsSingleClick() const;
    bool IsDualClick() const { return IsFlagSet(CLICK_LEFT | CLICK_RIGHT); }
    /// Still true after the release.
    bool IsStaticClick() const { return IsFlagSet(CLICK_STATIC); }
    /// How many pixels the pointer is from where the button went down; false and 0 when none is held.
    bool GetClickDistance(float& distance) const;
    CPoint GetClickPos() const { return m_clickPosition; }
    CPoint GetPrevMousePos() const { return m_previousPosition; }

    /// Starts or restarts a timer; see `CZorCommand::SetTimer`.
    void AddTimer(CZorCommand* command, unsigned id, unsigned period, bool keep);
    void RemoveTimer(const CZorCommand* command, unsigned id);
    /// But for those to keep; with null, every timer of every command.
    void RemoveAllTimers(const CZorCommand* command);
    bool IsTimerEnabled(const CZorCommand* command, unsigned id) const;
    /// Calls the timers that are due.
    void OnTimer();

    // Undo (CommandHistory.cpp). The frame counts as modified unless the history stands at what was loaded or saved.

    /// Records a change; `redo` may be null. Under a script mode the steps are dropped.
    void AddUndoRedo(std::unique_ptr<CUndoAction> undo, std::unique_ptr<CUndoAction> redo);
    /// Ask before building steps.
    bool CanStoreUndoRedo() const { return m_history.CanStore(); }
    /// In pairs, around replays and previews.
    void LockUndoRedo() { m_history.Lock(); }
    void UnlockUndoRedo() { m_history.Unlock(); }
    /// The next step, null when there is none. With `take` the caller is going to replay it.
    CUndoAction* GetUndo(bool take);
    CUndoAction* GetRedo(bool take);
    CString GetUndoName();
    CString GetRedoName();
    /// Applies the step's command with the step's parameters, and records nothing.
    CommandResult ReplayCommand(const CCommandUndo& step);
    void OnDocumentChanged();
    void OnDocumentSaved();

    // Menus that commands fill while they are open (CommandPopups.cpp)

    /// Lets the commands in a menu that is about to show supply their submenus.
    void OnInitMenuPopup(CCustomMenu* menu);
    /// Frees the ids of their items.
    void OnExitMenuPopup();
    /// An id for an item that this command answers, until the menu has closed.
    unsigned GetFreePopupCmdId(CZorCommand* command);
    bool IsPopupCmd(unsigned id) const { return GetValueOr(m_byPopupId, id, nullptr); }
    unsigned GetPopupCmdState(unsigned id) const;
    bool DoPopupCmd(unsigned id) { return IsPopupCmd(id) && m_byPopupId.at(id)->DoPopupCmd(id); }
    /// Opens the drop-down menu of the command's button.
    void ShowToolbarMenu(CZorCommand* command);

    // The commands' pictures, kept for the whole process and from one run to the next (BitmapCache.cpp)

    /// The picture in that many pixels, made when it is missing; null when the command has none. `type` is a variant
    /// with other `CommandBitmapType` bits. It stays the cache's, until it is removed.
    static const QImage* GetBitmap(const CZorCommand* command, const CSize& size, COLORREF background, unsigned type);
    /// The same as an object of the image library.
    static const rgbaBitmap* GetBitmapObject(const CZorCommand* command, const CSize& size, COLORREF background,
                                             unsigned type);
    static void RemoveBitmapFromCache(const CZorCommand* command, const CSize& size, COLORREF background,
                                      unsigned type);
    /// Forgets all pictures and deletes their file, unless the last call had this stamp too.
    static void ResetBitmapCache(uint64_t stamp);
    /// Writes the file if pictures were made, and frees them.
    static void CloseBitmapCache();

private:
    static constexpr unsigned kLevelMask = 0xFF;
    static constexpr unsigned kButtons = CLICK_LEFT | CLICK_RIGHT | CLICK_MIDDLE;
    using MouseHandler = bool (CZorCommand::*)(unsigned, const CPoint&);

    struct MouseButton {
        unsigned flag;
        MouseHandler down, up, doubleClick;
    };
    static const MouseButton kLeft, kRight, kMiddle;

    struct CommandStackInfo {
        CZorCommand* command;
        unsigned flags;
    };
    struct TimerCommandInfo {
        CZorCommand* command;
        unsigned id;
        std::chrono::milliseconds period;
        std::chrono::steady_clock::time_point lastCall;
        bool keep;
    };

    /// The lowest window id from `start` on that no frame of the process uses.
    static unsigned GetGlobalCommandID(unsigned start);
    static void RemoveGlobalCommandID(unsigned id);

    bool MakeRoomFor(const CZorCommand& command);
    CommandResult PopCommand(CommandValidation validation);
    void CloseStackedCommand(size_t level, CZorCommand* command, CommandResult result);

    CZorCommand* GetReachableCommand() const { return IsInModalState() ? nullptr : GetCurrentCommand(); }
    bool OnButtonDown(const MouseButton& button, unsigned flags, const CPoint& point);
    bool OnButtonUp(const MouseButton& button, unsigned flags, const CPoint& point);
    bool OnDoubleClick(const MouseButton& button, unsigned flags, const CPoint& point);

    void FollowModifiedFlag();
    CUndoAction* TakeStep(CUndoAction* (CUndoCommand::*next)(bool));

    void AddPopupCmdID(CCustomMenu* menu, CZorCommand* command);

    CCommandFrameWnd* m_frame = nullptr;
    unsigned m_flags = 0;
    CString m_parametersPath;

    std::vector<CZorCommand*> m_commands;
    std::map<CString, CZorCommand*> m_byName;
    std::map<uint32_t, CZorCommand*> m_byId;
    std::map<unsigned, CZorCommand*> m_byWindowId;
    std::map<KeyAccess, CZorCommand*> m_byKey;

    std::vector<CommandStackInfo> m_stack;
    std::vector<CommandScriptMode> m_scriptModes;

    CPoint m_clickPosition, m_pointer, m_previousPosition;
    std::vector<TimerCommandInfo> m_timers;

    CUndoCommand m_history;
    std::optional<uint64_t> m_savedContent; // none when no step leads back to it

    std::map<CZorCommand*, CCustomMenu*> m_popupMenus;
    std::map<unsigned, CZorCommand*> m_byPopupId;
    std::set<unsigned> m_lentPopupIds;
};
