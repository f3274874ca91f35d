#include "bitmapzor/commands/core/CommandMgr.h"
#include "bitmapzor/commands/frame/CommandFrameWnd.h"
#include "zortools/ui/frames/WindowTools.h"

#include <QScopeGuard>

namespace {

/// A failure is shown, and counts as a dialog that did not open: its command must not stay on the stack.
bool TryToOpenDialog(CZorCommand& command) {
    bool opened = false;
    RunGuarded([&] { opened = command.OpenDialog(); }, command.GetName());
    return opened;
}

}

CommandResult CCommandMgr::OpenCommand(uint32_t id, unsigned flags, void* data) {
    return StackCommand(id, flags, data);
}

CommandResult CCommandMgr::StackCommand(uint32_t id, unsigned flags, void* data) {
    CZorCommand* command = GetCommandById(id);
    return command ? StackCommand(command, flags, data) : COMMAND_UNKNOWN;
}

CommandResult CCommandMgr::StackCommand(CZorCommand* command, unsigned flags, void* data) {
    return OpenCommand(command, flags | OPEN_STACKED, data);
}

CommandResult CCommandMgr::OpenCommand(CZorCommand* command, unsigned flags, void* data) {
    if (!command) return COMMAND_NONE;
    if (IsCurrentCommandVolatile()) {
        if (flags & OPEN_VOLATILE && command == GetCurrentCommand()) return COMMAND_DONE;
        if (PopCommand(VALIDATION_ASK_YES_NO_CANCEL) == COMMAND_STAYS_OPEN) return COMMAND_STAYS_OPEN;
    }
    if (!(flags & (OPEN_VOLATILE | OPEN_AGAIN)) && command == GetCurrentCommand()) return COMMAND_DONE;
    if (!(flags & (OPEN_VOLATILE | OPEN_STACKED)) && !MakeRoomFor(*command)) return COMMAND_STAYS_OPEN;

    if (const CommandResult refusal = command->OpenCommand(flags, data)) return refusal;
    if (CZorCommand* covered = GetCurrentCommand()) covered->LooseFocus(false, command);
    const size_t level = m_stack.size();
    m_stack.push_back({command, flags});

    // Opened from another command's apply, this one must still be free to close.
    const auto restore = qScopeGuard([this, was = IsFlagSet(MANAGER_APPLYING)] { SetFlag(MANAGER_APPLYING, was); });
    SetFlag(MANAGER_APPLYING, false);
    command->GetFocus(true, command, COMMAND_JUST_OPENED);
    const CommandResult result = RunCommand(command, flags);
    if (result != COMMAND_DONE) CloseStackedCommand(level, command, COMMAND_CANCELLED);
    return result;
}

/// Closes the current command unless the new one opens on top of it; false when it refuses.
bool CCommandMgr::MakeRoomFor(const CZorCommand& command) {
    const CZorCommand* current = GetCurrentCommand();
    if (!current || current->GetState(STATE_STAYS_BELOW)) return true;
    const bool changesDocument = !command.GetState(STATE_VIEW);
    if (m_stack.size() == 1 && current->GetState(STATE_VIEW) && changesDocument) return true;
    if (command.GetState(STATE_CANCELS_CURRENT)) return PopCommand(VALIDATION_CANCEL) != COMMAND_STAYS_OPEN;
    if (command.GetClass() == COMMAND_INTERACTIVE || changesDocument)
        return PopCommand(VALIDATION_ASK_YES_NO_CANCEL) != COMMAND_STAYS_OPEN;
    return true;
}

CommandResult CCommandMgr::RunCommand(CZorCommand* command, unsigned flags) {
    if (!command) return COMMAND_NONE;
    if (flags & OPEN_ONLY) return COMMAND_DONE;
    m_frame->DoCommandUpdate();

    CommandResult result = COMMAND_DONE;
    const uint32_t kind = command->GetClass();
    if (kind == COMMAND_SIMPLE || (flags & OPEN_APPLY && (kind == COMMAND_DIALOG || kind == COMMAND_INTERACTIVE))) {
        const bool isCurrent = command == GetCurrentCommand(); // a replayed command is not
        const size_t level = m_stack.size() - 1;
        result = command->ApplyCommand();
        if (isCurrent) CloseStackedCommand(level, command, result);
    } else if (kind == COMMAND_DIALOG) {
        if (!TryToOpenDialog(*command)) return COMMAND_DIALOG_FAILED;
    } else if (kind == COMMAND_INTERACTIVE) {
        bool panelWasShown = false;
        if (GetOptions(command) & OPTION_DIALOG)
            command->GetCustomData().GetBool(CZorCommand::kShowPanelKey, panelWasShown, true);
        if ((panelWasShown || flags & OPEN_WITH_DIALOG) && command->HasDialog() && !TryToOpenDialog(*command))
            return COMMAND_DIALOG_FAILED;
    }
    m_frame->DoCommandUpdate();
    return result;
}

CommandResult CCommandMgr::ValidateCommand(CommandValidation validation) {
    if (validation == VALIDATION_CLOSE) return COMMAND_CANCELLED;
    return m_stack.empty() ? COMMAND_DONE : GetCurrentCommand()->ValidateCommand(validation);
}

CommandResult CCommandMgr::PopCommand(CommandValidation validation) {
    if (m_stack.empty()) return COMMAND_DONE;
    CZorCommand* command = GetCurrentCommand();
    const size_t level = m_stack.size() - 1;
    const CommandResult result = ValidateCommand(validation);
    if (result != COMMAND_STAYS_OPEN) CloseStackedCommand(level, command, result);
    return result;
}

/// A command's callbacks may open and close others, so it is closed only if it still stands at its level.
void CCommandMgr::CloseStackedCommand(size_t level, CZorCommand* command, CommandResult result) {
    const auto isOpen = [&] { return level < m_stack.size() && m_stack[level].command == command; };
    if (!isOpen()) return;
    command->LooseFocus(true, nullptr);
    command->CloseCommand();
    if (!isOpen()) return;
    m_stack.erase(m_stack.begin() + ptrdiff_t(level));
    if (level > 0 && level == m_stack.size()) GetCurrentCommand()->GetFocus(false, command, result);
    m_frame->DoCommandUpdate();
}

void CCommandMgr::CloseVolatileCommand() {
    if (IsCurrentCommandVolatile()) PopCommand(VALIDATION_CLOSE);
}

CommandResult CCommandMgr::CloseCurrentCommand(CommandValidation validation) {
    if (IsFlagSet(MANAGER_APPLYING)) return COMMAND_STAYS_OPEN;
    CloseVolatileCommand();
    return PopCommand(validation);
}

CommandResult CCommandMgr::CloseCommands(CommandValidation validation, bool keepOne) {
    const auto restore = qScopeGuard([this, was = IsFlagSet(MANAGER_CLOSING)] { SetFlag(MANAGER_CLOSING, was); });
    SetFlag(MANAGER_CLOSING, true);
    while (GetStackedCommandNbr() > (keepOne ? 1 : 0)) {
        if (IsFlagSet(MANAGER_APPLYING)) return COMMAND_STAYS_OPEN;
        if (PopCommand(IsCurrentCommandVolatile() ? VALIDATION_CLOSE : validation) == COMMAND_STAYS_OPEN)
            return COMMAND_STAYS_OPEN;
    }
    return COMMAND_DONE;
}

CZorCommand* CCommandMgr::GetCurrentTool() const {
    return IsCurrentCommandVolatile() ? GetStackedCommand(-1) : GetCurrentCommand();
}

CZorCommand* CCommandMgr::GetStackedCommand(int index) const {
    if (index < 0) index += GetStackedCommandNbr() - 1;
    return index >= 0 && index < GetStackedCommandNbr() ? m_stack[size_t(index)].command : nullptr;
}

bool CCommandMgr::CommandsChangeDocument() const {
    return std::ranges::any_of(m_stack, [](const auto& open) { return !open.command->GetState(STATE_VIEW); });
}

unsigned CCommandMgr::GetOptions(const CZorCommand* command) const {
    constexpr unsigned kOptionsOfClosedCommands = 0xFFFF0000;
    if (!command || m_stack.empty()) return 0;
    const unsigned options = command->GetOptions();
    if (command != GetCurrentCommand()) return options & kOptionsOfClosedCommands;
    const bool isLoneViewTool = m_stack.size() == 1 && command->GetState(STATE_VIEW);
    return IsCurrentCommandVolatile() || isLoneViewTool ? options & ~OPTION_ESCAPE : options;
}

void CCommandMgr::SetScriptMode(CommandScriptMode mode) {
    if (mode != SCRIPT_NONE)
        m_scriptModes.push_back(mode);
    else if (!m_scriptModes.empty())
        m_scriptModes.pop_back();
}
