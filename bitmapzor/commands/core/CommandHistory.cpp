/*
 * Keeps the frame's modified flag in step with the undo history. `m_savedContent` holds the
 * content number at which the document counts as unmodified; it is brought up to date before a
 * step is added or taken, and compared with the history's number afterwards. Looking at a step
 * without taking it changes nothing.
 */
#include "bitmapzor/commands/core/CommandMgr.h"
#include "bitmapzor/commands/frame/CommandFrameWnd.h"

/// Others set and clear the frame's flag too. Before the history moves, the flag tells whether it stands at the saved
/// content.
void CCommandMgr::FollowModifiedFlag() {
    if (!m_frame->GetModifiedFlag())
        m_savedContent = m_history.GetContentNumber();
    else if (m_savedContent == m_history.GetContentNumber())
        m_savedContent.reset(); // changed in a way that no step undoes
}

void CCommandMgr::AddUndoRedo(std::unique_ptr<CUndoAction> undo, std::unique_ptr<CUndoAction> redo) {
    if (IsScripting() || !undo) return;
    FollowModifiedFlag();
    // Asked now, since `undo` is null once it has been moved into the history.
    const bool changesDocument = undo->IsDocumentModified();
    m_history.AddUndo(std::move(undo), std::move(redo));
    if (changesDocument) m_frame->SetModifiedFlag(true);
}

CUndoAction* CCommandMgr::TakeStep(CUndoAction* (CUndoCommand::*next)(bool)) {
    FollowModifiedFlag();
    CUndoAction* step = (m_history.*next)(true);
    // An empty `m_savedContent` differs from every number, so the flag then stays set however far
    // the user goes back.
    if (step && step->IsDocumentModified()) m_frame->SetModifiedFlag(m_savedContent != m_history.GetContentNumber());
    return step;
}

CUndoAction* CCommandMgr::GetUndo(bool take) {
    return take ? TakeStep(&CUndoCommand::GetUndo) : m_history.GetUndo(false);
}

CUndoAction* CCommandMgr::GetRedo(bool take) {
    return take ? TakeStep(&CUndoCommand::GetRedo) : m_history.GetRedo(false);
}

CString CCommandMgr::GetUndoName() {
    const CUndoAction* step = GetUndo(false);
    return step ? step->GetName() : CString();
}

CString CCommandMgr::GetRedoName() {
    const CUndoAction* step = GetRedo(false);
    return step ? step->GetName() : CString();
}

CommandResult CCommandMgr::ReplayCommand(const CCommandUndo& step) {
    CZorCommand* command = GetCommandById(step.GetCommandInfo().GetID());
    if (!command) return COMMAND_NOT_IMPLEMENTED;
    // Applying the command could otherwise record a new step while an old one is being replayed.
    LockUndoRedo();
    command->SetParameters(step.GetData());
    const CommandResult result = RunCommand(command, OPEN_APPLY);
    UnlockUndoRedo();
    return result;
}

void CCommandMgr::OnDocumentChanged() {
    m_history.Clear();
    // The next `FollowModifiedFlag` sets it anew if the frame's flag is clear by then.
    m_savedContent.reset();
}

void CCommandMgr::OnDocumentSaved() { m_savedContent = m_history.GetContentNumber(); }
