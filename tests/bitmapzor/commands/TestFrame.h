#pragma once

#include "bitmapzor/commands/bars/CommandMenu.h"
#include "bitmapzor/commands/bars/CustomToolbar.h"
#include "bitmapzor/commands/frame/CommandFrameWnd.h"
#include "bitmapzor/commands/frame/CommandView.h"
#include "platform/core/Prompt.h"
#include "tests/windows/Driver.h"

#include <gmock/gmock.h>

/// A red disc.
constexpr unsigned kTestPicture = 999101;

/// A command that notes what happens to it in its frame's log, and whose every answer a test can set.
class CTestCommand : public CZorCommand {
public:
    CTestCommand(std::string& log, const std::string& name, uint32_t commandClass, unsigned state);

    using CZorCommand::m_access;
    using CZorCommand::m_inputData;
    CCommandID identity;
    CString name;
    std::optional<unsigned> options;
    std::map<HelpInfo, CString> help;
    std::function<CommandResult()> apply = [] { return COMMAND_DONE; };
    std::function<bool()> openDialog;
    std::function<void()> updateState = [] {};
    std::function<void(unsigned)> timer = [](unsigned) {};
    bool usesInput = false;
    int applied = 0;

    CString GetName() const override { return name; }
    CCommandID GetCommandID() const override { return identity; }
    unsigned GetOptions() const override { return options.value_or(CZorCommand::GetOptions()); }
    bool OnGetHelp(HelpInfo kind, CString& text) const override;
    CommandResult OnOpenCommand(unsigned&, void*) override { return Note("open"), COMMAND_DONE; }
    CommandResult OnCloseCommand() override { return Note("close"), COMMAND_DONE; }
    CommandResult OnCancelCommand() override { return Note("cancel"), COMMAND_CANCELLED; }
    CommandResult OnApplyCommand() override { return Note("apply"), ++applied, apply(); }
    void OnGetFocus(bool, CZorCommand*, CommandResult result) override { Note("focus" + std::to_string(result)); }
    void OnLooseFocus(bool, CZorCommand*) override { Note("blur"); }
    bool HasDialog() override { return bool(openDialog); }
    bool OnOpenDialog() override { return openDialog && openDialog(); }
    void OnUpdateFromDialog(unsigned) override { Note("change"); }
    void OnTimer(unsigned id) override { timer(id); }
    bool OnKey(unsigned key) override { return Note("key"), usesInput || CZorCommand::OnKey(key); }
    bool OnLButtonDown(unsigned, const CPoint&) override { return Note("down"), usesInput; }
    bool OnRButtonUp(unsigned, const CPoint&) override { return usesInput; }
    bool OnMButtonDblClk(unsigned, const CPoint&) override { return Note("middle twice"), usesInput; }
    bool OnMouseWheel(unsigned, int delta, const CPoint&) override { return Note(std::to_string(delta)), usesInput; }
    void OnDraw(CDC*) override { Note("draw"); }

protected:
    void UpdateState() override { updateState(); }
    void Note(const std::string& what) { m_log += ToUtf8(name) + "." + what + " "; }

private:
    std::string& m_log;
};

/// A frame with one menu, one toolbar and a view. Commands are added first; `Start` makes them usable.
class CTestFrame : public CCommandFrameWnd {
    Q_OBJECT
public:
    /// Forgets what earlier frames have stored, unless it is to `remember`.
    explicit CTestFrame(bool remember = false);
    ~CTestFrame() override;

    /// The name's first four letters are the id.
    template <class Command = CTestCommand>
    Command& Add(const std::string& name, uint32_t commandClass = COMMAND_SIMPLE, unsigned state = 0) {
        auto command = std::make_unique<Command>(log, name, commandClass, state);
        return static_cast<Command&>(*m_commands.emplace_back(std::move(command)));
    }
    CCommandMgr& Start();
    /// The names of the open commands, the lowest first.
    std::string GetStack();
    std::string TakeLog() { return std::exchange(log, {}); }

    std::string log;
    CCommandMenu* menu = nullptr;
    CCustomToolbar* toolbar = nullptr;
    std::map<uint32_t, _COMMANDMGR_ACTIVE_MODE> modes;
    std::function<CommandResult()> askForSave = [] { return COMMAND_DONE; };
    bool allowsApply = true;

    CommandResult AskForSave(bool, bool) override { return askForSave(); }
    bool OnApplyCommand(CZorCommand*) override { return allowsApply; }
    void GetIdleMessage(CString& text) const override { text = L"Ready"; }
    CCommandMenu* GetCommandMenu(CZorCommand*) override { return menu; }
    CCustomToolbar* GetCommandToolbar(CZorCommand*) override { return toolbar; }
    _COMMANDMGR_ACTIVE_MODE IsActiveCommand(CZorCommand* command, uint32_t, uint32_t) override;

protected:
    void AddCommands() override;

private:
    std::vector<std::unique_ptr<CTestCommand>> m_commands;
};

/// The texts of a menu's items or a toolbar's buttons without their keys; "|" stands for a separator.
std::string ListItems(const QWidget& bar);
