#include "bitmapzor/commands/core/Undo.h"

#include "bitmapzor/commands/core/ZorCommand.h"

CUndoAction::CUndoAction(uint32_t type, CZorCommand* command, const CString& name, unsigned flags)
    : m_command(command), m_type(type), m_flags(flags), m_name(name) {
    if (!command) return;
    m_identity = command->GetCommandID();
    if (name.IsEmpty()) m_name = command->GetName();
}

CCommandUndo::CCommandUndo(CZorCommand* command, const CString& name, unsigned flags)
    : CUndoAction(kType, command, name, flags) {
    if (command) command->GetParameters(m_data);
}

std::unique_ptr<CCommandUndo> CCommandUndo::CreateUndoCommand(CZorCommand* command, const CString& name,
                                                              unsigned flags) {
    return std::make_unique<CCommandUndo>(command, name, flags | UNDO_STEP);
}

std::unique_ptr<CCommandUndo> CCommandUndo::CreateRedoCommand(CZorCommand* command, const CString& name,
                                                              unsigned flags) {
    return std::make_unique<CCommandUndo>(command, name, flags | REDO_STEP);
}

void CUndoCommand::AddUndo(std::unique_ptr<CUndoAction> undo, std::unique_ptr<CUndoAction> redo) {
    if (!CanStore()) return;
    m_states.resize(size_t(m_cursor + 1));
    if (m_states.empty()) m_states.push_back({nullptr, nullptr, m_content});
    m_states.back().redo = std::move(redo);

    if (!undo || undo->IsDocumentModified()) m_content = ++m_lastContent;
    m_states.push_back({std::move(undo), nullptr, m_content});
    if (GetSize() > kMaxSteps + 1) m_states.pop_front();
    m_states.front().undo.reset(); // leads nowhere, and may hold a whole picture
    m_cursor = GetSize() - 1;
}

CUndoAction* CUndoCommand::Follow(CUndoAction* step, int distance) {
    if (!step) return nullptr; // the document cannot get there
    m_cursor += distance;
    m_content = m_states[size_t(m_cursor)].content;
    return step;
}

CUndoAction* CUndoCommand::GetUndo(bool move) {
    return m_cursor < 1 ? nullptr : Follow(m_states[size_t(m_cursor)].undo.get(), move ? -1 : 0);
}

CUndoAction* CUndoCommand::GetRedo(bool move) {
    return m_cursor + 1 >= GetSize() ? nullptr : Follow(m_states[size_t(m_cursor)].redo.get(), move ? 1 : 0);
}

void CUndoCommand::ClearUndo(int index) {
    if (index < 0 || index >= GetSize()) return;
    m_states.erase(m_states.begin() + index);
    m_cursor = std::min(m_cursor, GetSize() - 1);
}

void CUndoCommand::Clear() {
    m_states.clear();
    m_cursor = -1;
}

void CUndoCommand::GetInitialDocumentUndoRedo(int offset, CUndoAction*& undo, CUndoAction*& redo) const {
    const auto after = size_t(m_cursor + offset + 1), before = size_t(m_cursor + offset - 1);
    undo = after < m_states.size() ? m_states[after].undo.get() : nullptr;
    redo = before < m_states.size() ? m_states[before].redo.get() : nullptr;
}
