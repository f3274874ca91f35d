#pragma once

#include "platform/core/Wnd.h"
#include "zortools/shell/files/ShellPidl.h"

#include <functional>

class QMenu;

enum ContextMenuFlags : unsigned { CMF_CANRENAME = 0x10 };

/// What a file manager offers for a file or folder: to open it, also with another program, and the verbs "cut", "copy",
/// "paste", "delete", "rename" and "properties". Renaming is left to whoever shows the name.
class CShellContextMenu {
public:
    /// False without an owner, and for what is not on a disk.
    bool CreateFromItem(const CShellPidl& item, CWnd* owner);
    /// Inserts the commands before the entry at `index`. Each action has its number as its data, and its help as its
    /// status tip.
    bool FillMenu(QMenu& menu, int index, unsigned firstId, unsigned lastId, unsigned flags);

    bool IsMenuCommand(unsigned id) const { return id - m_firstId < m_listed; }
    bool GetHelpText(unsigned id, CString& text) const;
    bool GetVerb(unsigned id, CString& verb) const;
    bool InvokeCommand(unsigned id) const { return IsMenuCommand(id) && Run(m_commands[id - m_firstId]); }
    bool InvokeCommand(const CString& verb) const;

private:
    struct Command {
        CString verb, text, help;
        bool isEnabled;
        std::function<bool()> run;
    };

    static bool Run(const Command& command) { return command.isEnabled && command.run && command.run(); }
    void AddPrograms(const CString& path, bool isFolder);

    std::vector<Command> m_commands;
    unsigned m_firstId = 0, m_listed = 0;
};
