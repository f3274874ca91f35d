#pragma once

#include "bitmapzor/commands/core/CommandID.h"
#include "zortools/foundation/records/CustomData.h"

#include <deque>
#include <memory>

class CZorCommand;

enum UndoActionFlags : unsigned {
    UNDO_STEP = 0x1,
    REDO_STEP = 0x2,
    UNDO_KEEPS_DOCUMENT = 0x10, ///< the step does not count as a change
};

/// One reversible step. Whoever takes it out of the history knows by its type how to replay it.
class CUndoAction {
public:
    /// `command` is borrowed and may be null; its name stands in for an empty one.
    CUndoAction(uint32_t type, CZorCommand* command, const CString& name, unsigned flags);
    virtual ~CUndoAction() = default;

    uint32_t GetType() const { return m_type; }
    CZorCommand* GetCommand() const { return m_command; }
    unsigned GetFlags() const { return m_flags; }
    const CString& GetName() const { return m_name; }
    const CCommandID& GetCommandInfo() const { return m_identity; }
    bool IsDocumentModified() const { return !(m_flags & UNDO_KEEPS_DOCUMENT); }

private:
    CZorCommand* m_command;
    uint32_t m_type;
    unsigned m_flags;
    CString m_name;
    CCommandID m_identity;
};

/// The step that applies a command again, with the parameters that it has now.
class CCommandUndo : public CUndoAction {
public:
    static constexpr uint32_t kType = "COUN"_4cc;

    CCommandUndo(CZorCommand* command, const CString& name, unsigned flags);
    static std::unique_ptr<CCommandUndo> CreateUndoCommand(CZorCommand* command, const CString& name = {},
                                                           unsigned flags = 0);
    static std::unique_ptr<CCommandUndo> CreateRedoCommand(CZorCommand* command, const CString& name = {},
                                                           unsigned flags = 0);

    const CCustomData& GetData() const { return m_data; }

private:
    CCustomData m_data;
};

/// A document's history: its last states, the steps between them, and a cursor on the state that it is in.
class CUndoCommand {
public:
    static constexpr int kMaxSteps = 10;

    /// Records a change from the current state to a new one and forgets the states ahead; nothing while locked.
    void AddUndo(std::unique_ptr<CUndoAction> undo, std::unique_ptr<CUndoAction> redo);
    /// The step that leads back or forward, which stays the history's; with `move` the cursor follows it.
    CUndoAction* GetUndo(bool move);
    CUndoAction* GetRedo(bool move);
    /// Forgets one state and its steps; the cursor keeps its number while that is in the list.
    void ClearUndo(int index);
    void Clear();
    /// The two steps that lead into the state `offset` away from the cursor; null where there is none.
    void GetInitialDocumentUndoRedo(int offset, CUndoAction*& undo, CUndoAction*& redo) const;

    /// The number of states.
    int GetSize() const { return int(m_states.size()); }
    /// Names what the document holds at the cursor: equal numbers mean equal content, and none is ever used again.
    uint64_t GetContentNumber() const { return m_content; }

    void Lock() { ++m_locks; }
    void Unlock() { --m_locks; }
    bool CanStore() const { return m_locks == 0; }

private:
    struct UndoRedoCommand {
        std::unique_ptr<CUndoAction> undo; // to the state before
        std::unique_ptr<CUndoAction> redo; // to the state after
        uint64_t content;
    };

    CUndoAction* Follow(CUndoAction* step, int distance);

    std::deque<UndoRedoCommand> m_states;
    int m_cursor = -1;
    int m_locks = 0;
    uint64_t m_content = 0, m_lastContent = 0;
};
