#pragma once

#include "bitmapzor/commands/core/CommandAccess.h"
#include "bitmapzor/commands/core/CommandCodes.h"
#include "bitmapzor/commands/core/CommandID.h"
#include "zortools/foundation/records/CustomData.h"
#include "zortools/ui/drawing/QtGraphics.h"

#include <map>

class CCommandDlg;
class CCommandFrameWnd;
class CCommandMgr;
class CCustomMenu;
class QCursor;
class QImage;

/// Something the user can do. A command lives as long as its frame, which owns it; the frame's manager opens it, hands
/// it the input while it is current, applies it and closes it. A subclass gives a name and an identity, fills
/// `m_access` in its constructor, and overrides the `On...` steps it needs.
class CZorCommand {
public:
    /// The keys of a command's parameters that the framework itself uses.
    static constexpr uint32_t kIdentityKey = "COID"_4cc, kGroupKey = "COGP"_4cc, kShowPanelKey = "SWPD"_4cc;
    /// The id under which a command opens its options panel.
    static constexpr unsigned kPanelDialogId = 1;
    /// Numbers of the texts that replace the usual labels of `CommandOptions` bits.
    using OptionLabels = std::map<unsigned, unsigned>;

    virtual ~CZorCommand() = default;

    // Identity

    /// May hold an "&" and end with "...".
    virtual CString GetName() const = 0;
    virtual CCommandID GetCommandID() const = 0;
    uint32_t GetGroup() const { return GetCommandID().GetGroup(); }
    uint32_t GetModule() const { return GetCommandID().GetModule(); }
    uint32_t GetClass() const { return GetCommandID().GetClass(); }
    uint32_t GetCategory() const { return GetCommandID().GetCategory(); }
    uint32_t GetID() const { return GetCommandID().GetID(); }
    uint32_t GetVersion() const { return GetCommandID().GetVersion(); }

    // Access

    const CCommandAccess& GetAccess() const { return m_access; }
    void SetAccess(const CCommandAccess& access) { m_access = access; }
    const CommandPlacement& GetMenuPosition() const { return m_access.GetMenuPosition(); }
    const CommandPlacement& GetToolbarPosition() const { return m_access.GetToolbarPosition(); }
    bool HasBitmap() const { return m_access.HasBitmap(); }
    bool HasToolbarMenu() const { return m_access.HasToolbarMenu(); }
    bool IsHidden() const { return m_access.IsHidden(); }
    bool IsInMenu() const { return m_access.IsInMenu(); }
    bool IsInToolbar() const { return m_access.IsInToolbar(); }
    /// Draws the picture in that size; null when it has none.
    QImage GetBitmap(const CSize& size) const;
    /// "Ctrl+Z, Alt+Z"
    CString GetKeyAccess() const;
    /// The name, a tab and the shortcuts; the bare name for the menu item of a command with a submenu.
    virtual CString GetMenuName(bool forMenu) const;

    // State

    void SetState(unsigned bits, bool on) { m_state = on ? m_state | bits : m_state & ~bits; }
    /// Whether all of the `CommandState` bits are set.
    bool GetState(unsigned bits) const { return (m_state & bits) == bits; }
    void Enable(bool enable) { SetState(STATE_ENABLED, enable); }
    bool IsEnabled() const { return GetState(STATE_ENABLED); }
    bool IsChecked() const { return GetState(STATE_CHECKED); }
    bool IsKeyShortcutEnabled() const { return GetState(STATE_ENABLED | STATE_SHORTCUT_ENABLED); }
    bool NameCanChange() const { return GetState(STATE_NAME_CHANGES); }
    /// `CommandOptions` bits.
    virtual unsigned GetOptions() const;

    // Parameters last from one use to the next; input and output data belong to one apply.

    /// Refuses a record that another command, or another version of this one, has stamped.
    bool SetParameters(const CCustomData& parameters);
    void GetParameters(CCustomData& parameters) const { parameters = m_parameters; }
    CCustomData& GetCustomData() { return m_parameters; }
    bool AreParametersValid(const CCustomData& parameters) const;
    void SetInputData(const CCustomData& data) { m_inputData = data; }
    void GetOutputData(CCustomData& data) const { data = m_outputData; }
    /// `CommandDataFormat` bits.
    virtual unsigned GetInputDataFormat(unsigned& subFormat) const;
    virtual unsigned GetOutputDataFormat() const { return m_outputFormat; }
    void SetInputDataFormat(unsigned format, unsigned subFormat = 0);
    void SetOutputDataFormat(unsigned format) { m_outputFormat = format; }

    // Frame and manager

    CCommandFrameWnd* GetCommandFrameWnd() const { return m_frame; }
    CCommandMgr* GetCommandMgr() const { return m_manager; }
    void SetCommandMgr(CCommandMgr* manager) { m_manager = manager; }
    bool IsScripting() const;
    /// Calls `OnTimer` every `period` milliseconds until the command closes, or with `keep` until `CloseTimer`.
    void SetTimer(unsigned id, unsigned period, bool keep = false);
    void CloseTimer(unsigned id);
    void CloseAllTimer();
    bool IsTimerEnabled(unsigned id) const;
    int CustomMessage(unsigned message, void* data) { return OnCustomMessage(message, data); }

    // The steps of its life, which the manager calls

    CommandResult InitCommand(CCommandFrameWnd* frame);
    CommandResult OpenCommand(unsigned& flags, void* data);
    /// An exception from `OnApplyCommand` is shown to the user and gives `COMMAND_CANCELLED`.
    CommandResult ApplyCommand();
    CommandResult ValidateCommand(CommandValidation validation);
    /// How a command or its dialog asks the manager to end it.
    CommandResult UserValidateCommand(CommandValidation validation);
    CommandResult CancelCommand();
    CommandResult CloseCommand();
    void GetFocus(bool justOpened, CZorCommand* other, CommandResult result);
    void LooseFocus(bool closing, CZorCommand* other);

    // What a subclass does at these steps

    virtual CommandResult OnInitCommand(CCommandFrameWnd* /*frame*/) { return COMMAND_DONE; }
    /// May change the `CommandOpenFlags`; any result but `COMMAND_DONE` stops the opening.
    virtual CommandResult OnOpenCommand(unsigned& /*flags*/, void* /*data*/) { return COMMAND_DONE; }
    /// `COMMAND_STAYS_OPEN` keeps the timers, and the frame is not told.
    virtual CommandResult OnCloseCommand() { return COMMAND_DONE; }
    /// Any result but `COMMAND_DONE` takes the place of applying.
    virtual CommandResult OnValidateCommand() { return COMMAND_DONE; }
    virtual CommandResult OnCancelCommand() { return COMMAND_CANCELLED; }
    virtual CommandResult OnApplyCommand() { return COMMAND_NOT_IMPLEMENTED; }
    virtual void AskForValidation(CString& question) const;
    /// `other` is the command itself when just opened, else the one that closed above it with `result`.
    virtual void OnGetFocus(bool /*justOpened*/, CZorCommand* /*other*/, CommandResult /*result*/) {}
    /// `other` is the command that covers this one; null when closing.
    virtual void OnLooseFocus(bool /*closing*/, CZorCommand* /*other*/) {}
    virtual int OnCustomMessage(unsigned /*message*/, void* /*data*/) { return 0; }

    // Input: `flags` are `MouseKeyFlags`, points lie in the view, and true says that the event was used.

    /// True when it chose a pointer with `SetViewCursor`. The point is on the screen, but after a button went up in the
    /// view.
    virtual bool SetCursor(const CPoint& /*point*/) { return false; }
    /// False swallows the click of that button which activates the window.
    virtual bool OnMouseActivate(Qt::MouseButton /*button*/) { return true; }
    virtual void OnMouseMove(unsigned /*flags*/, const CPoint& /*point*/) {}
    /// One notch is 120.
    virtual bool OnMouseWheel(unsigned /*flags*/, int /*delta*/, const CPoint& /*point*/) { return false; }
    virtual bool OnLButtonUp(unsigned /*flags*/, const CPoint& /*point*/) { return false; }
    virtual bool OnRButtonUp(unsigned /*flags*/, const CPoint& /*point*/) { return false; }
    virtual bool OnMButtonUp(unsigned /*flags*/, const CPoint& /*point*/) { return false; }
    virtual bool OnLButtonDown(unsigned /*flags*/, const CPoint& /*point*/) { return false; }
    virtual bool OnRButtonDown(unsigned /*flags*/, const CPoint& /*point*/) { return false; }
    virtual bool OnMButtonDown(unsigned /*flags*/, const CPoint& /*point*/) { return false; }
    virtual bool OnLButtonDblClk(unsigned /*flags*/, const CPoint& /*point*/) { return false; }
    virtual bool OnRButtonDblClk(unsigned /*flags*/, const CPoint& /*point*/) { return false; }
    virtual bool OnMButtonDblClk(unsigned /*flags*/, const CPoint& /*point*/) { return false; }
    /// Gets a virtual key. Return validates, Escape cancels, O toggles the options.
    virtual bool OnKey(unsigned key);
    virtual void OnDraw(CDC* /*dc*/) {}
    virtual void OnEraseBkgnd(CDC* /*dc*/) {}
    virtual void OnTimer(unsigned /*id*/) {}

    // Dialogs

    virtual bool HasDialog() { return false; }
    /// Makes a `CCommandDlg` with `new` and returns what its `OpenDialog` does.
    virtual bool OnOpenDialog() { return false; }
    virtual void OnCloseDialog(unsigned /*id*/) {}
    virtual bool OnValidateDialog(unsigned /*id*/) { return true; }
    virtual bool OnCancelDialog(unsigned /*id*/) { return true; }
    /// After each accepted change in a dialog.
    virtual void OnUpdateFromDialog(unsigned /*id*/) {}

    bool OpenDialog() { return OnOpenDialog(); }
    bool CancelDialog(unsigned id) { return OnCancelDialog(id); }
    /// `mode` holds `CommandDialogMode` bits. A dialog that had this id is closed.
    void AddDialog(CCommandDlg* dialog, unsigned id, unsigned mode);
    /// Tells dialog and command that it has closed; the dialog deletes itself.
    void RemoveDialog(CCommandDlg* dialog);
    void DialogClosed(unsigned id);
    CCommandDlg* GetDialog(unsigned id) const;
    std::vector<CCommandDlg*> GetDialogs() const;
    /// All bits set when it is not registered.
    unsigned GetDialogID(const CCommandDlg* dialog) const;
    unsigned GetDialogMode(unsigned id) const;
    bool ValidateDialog(DialogValidation validation, unsigned id);
    bool ValidateDialogs(DialogValidation validation);
    /// What OK and Cancel do: they end the dialog or the whole command, as the dialog's mode says.
    bool UserValidateDialog(DialogValidation validation, unsigned id);
    /// Enables the dialogs' OK buttons when `options` holds `OPTION_RETURN` and their values are valid.
    void UpdateOK(unsigned options);

    // Menus of its own

    /// The arrow of the toolbar button was clicked; `point` is where the menu goes on the screen.
    virtual bool OnToolbarMenu(const CPoint& /*point*/) { return false; }
    /// Supplies the submenu of a command with `STATE_POPUP_MENU`, whose item stands at `position` in `menu`. Its
    /// items take their ids from the manager's `GetFreePopupCmdId`.
    virtual CCustomMenu* OnPopupMenu(CCustomMenu* /*menu*/, unsigned /*position*/) { return nullptr; }
    /// `STATE_ENABLED` and `STATE_CHECKED` of such an item.
    virtual unsigned GetPopupCmdState(unsigned /*id*/) { return STATE_ENABLED; }
    virtual bool DoPopupCmd(unsigned /*id*/) { return false; }

    // Help, in the text markup

    CString GetHelp(HelpInfo kind) const;
    /// True when it supplied the text, usually through `GetCommandHelp`.
    virtual bool OnGetHelp(HelpInfo /*kind*/, CString& /*text*/) const { return false; }
    /// The usual text of that kind; `textId` names a description. False for a kind that has none.
    bool GetCommandHelp(HelpInfo kind, CString& text, unsigned textId = 0, const OptionLabels* labels = nullptr) const;

protected:
    /// Sets `STATE_ENABLED` and `STATE_CHECKED` before the command is shown or its shortcut used.
    virtual void UpdateState() {}
    void SetViewCursor(const QCursor& cursor);

    CCommandAccess m_access;
    CCustomData m_parameters;
    CCustomData m_inputData;
    CCustomData m_outputData;

private:
    friend class CCommandMgr;
    struct CommandDialogInfo {
        CCommandDlg* dialog;
        unsigned mode;
    };

    void StampParameters();
    CommandResult CancelWithDialogs();
    bool HasDialogWithMode(unsigned mode) const;
    template <class Visit> void ForEachDialog(Visit visit);
    CString GetKeysHelp(const OptionLabels* labels) const;

    unsigned m_inputFormat = 0, m_inputSubFormat = 0, m_outputFormat = 0;
    unsigned m_state = STATE_ENABLED | STATE_SHORTCUT_ENABLED;
    CCommandFrameWnd* m_frame = nullptr;
    CCommandMgr* m_manager = nullptr;
    std::map<unsigned, CommandDialogInfo> m_dialogs;
};

/// Orders commands by name, without regard to "&" and letter case: negative, 0 or positive.
int CompareCommandNames(const CZorCommand& a, const CZorCommand& b);
