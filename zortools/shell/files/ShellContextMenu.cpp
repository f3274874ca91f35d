/*
 * Collects the commands for one file or folder, shows them in a Qt menu and runs the chosen one.
 * CreateFromItem fills m_commands, with the programs first and the verbs after them, and each
 * command carries the function that does its work. FillMenu then gives out numbers and keeps
 * m_firstId and m_listed, from which a number is turned back into an index. So looking up or
 * running by number needs FillMenu first, while running by verb works straight after
 * CreateFromItem.
 */
#include "zortools/shell/files/ShellContextMenu.h"

#include "platform/ui/QtText.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/MessageBox.h"
#include "zortools/shell/files/FileDragSource.h"
#include "zortools/shell/files/Gio.h"
#include "zortools/shell/files/ShellOperations.h"
#include "zortools/shell/files/Texts.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMenu>

namespace {

constexpr wchar_t kOpenWith[] = L"openwith";

// The one-element list lives on the stack, so there is nothing to free; `file` has to outlive the
// call.
bool Launch(GAppInfo& program, const CString& path) {
    const GioPtr<GFile> file = ToGFile(path);
    GList files = {file.get(), nullptr, nullptr};
    return g_app_info_launch(&program, &files, nullptr, nullptr);
}

// Cutting moves nothing yet. The effect travels with the files, and Paste reads it to choose
// between copying and moving.
bool PutOnClipboard(const CString& path, Qt::DropAction effect) {
    CCustomOleDataSource source;
    source.InitFilesDrop({path});
    source.InitPrefDropEffect(effect);
    source.SetClipboard();
    return true;
}

bool Paste(const CString& folder, CWnd* owner) {
    CStringArray files;
    Qt::DropAction effect;
    GetFilesFromHDrop(QGuiApplication::clipboard()->mimeData(), files, effect);
    // The clipboard is read again at this point, as it may have changed since the menu was made.
    // Without files ShellCopyFiles returns false, and the clipboard stays.
    if (!ShellCopyFiles(files, folder, effect == Qt::MoveAction ? SHELL_MOVE : 0, owner)) return false;
    if (effect == Qt::MoveAction) QGuiApplication::clipboard()->clear(); // it names what is no longer there
    return true;
}

bool ShowProperties(const CShellPidl& item) {
    const CString path = item.GetPath();
    CString text = path + L"\n\n" + item.GetTypeName();
    // GetPath ends a folder on the disk with a slash, so folders get no size line.
    if (!fileIsSlashTerminated(path)) text += L"\n" + GetFileSizeString(int64_t(fileGetSize(path)));
    if (CTime time; fileGetLastWriteDate(path, time)) text += L"\n" + GetFileDateString(time, true, true, true);
    CMessageBox(text, MB_OK | MB_ICONINFORMATION);
    return true;
}

}

bool CShellContextMenu::CreateFromItem(const CShellPidl& item, CWnd* owner) {
    if (!owner) return false;
    *this = {};
    const unsigned attributes = item.GetAttributes();
    const auto has = [&](unsigned all) { return (attributes & all) == all; };
    // Stops for the root, for entries of an archive and for what has vanished from the disk, as
    // GetAttributes gives none of these the flag. The earlier commands are gone by then.
    if (!has(SHELL_FILE_SYSTEM)) return false;
    const CString path = item.GetPath();
    const auto add = [&](const wchar_t* verb, unsigned text, bool isEnabled, std::function<bool()> run) {
        m_commands.push_back({verb, ExtractString(text, 0), ExtractString(text, 1), isEnabled, std::move(run)});
    };
    CStringArray pasted;
    Qt::DropAction effect;
    GetFilesFromHDrop(QGuiApplication::clipboard()->mimeData(), pasted, effect);

    AddPrograms(path, has(SHELL_FOLDER));
    // The functions run long after this call has returned, so they hold copies of the path and the
    // item. The owner is held as a pointer and has to live as long as the commands.
    add(L"cut", TEXT_CUT, has(SHELL_CAN_COPY | SHELL_CAN_DELETE), [=] { return PutOnClipboard(path, Qt::MoveAction); });
    add(L"copy", TEXT_COPY, has(SHELL_CAN_COPY), [=] { return PutOnClipboard(path, Qt::CopyAction); });
    add(L"paste", TEXT_PASTE, !pasted.empty(), [=] { return Paste(fileStripName(path), owner); });
    add(L"delete", TEXT_DELETE, has(SHELL_CAN_DELETE), [=] { return ShellDeleteFiles({path}, 0, owner); });
    // With an empty function Run returns false, so whoever shows the menu must recognise this
    // verb, for instance through GetVerb.
    add(L"rename", TEXT_RENAME, has(SHELL_CAN_RENAME), {});
    add(L"properties", TEXT_PROPERTIES, true, [=] { return ShowProperties(item); });
    return true;
}

void CShellContextMenu::AddPrograms(const CString& path, bool isFolder) {
    // Takes over the reference to the program. It is shared because std::function needs a function
    // object that can be copied.
    const auto add = [&](const wchar_t* verb, const CString& text, GAppInfo* taken) {
        const std::shared_ptr<GAppInfo> program = GioPtr<GAppInfo>(taken);
        const CString help = FormatString(TEXT_OPEN_HELP, CString(FromUtf8(g_app_info_get_display_name(taken))));
        m_commands.push_back({verb, text, help, true, [=] { return Launch(*program, path); }});
    };
    const std::string type = GuessContentType(path, isFolder);
    if (GAppInfo* const usual = g_app_info_get_default_for_type(type.c_str(), false))
        add(L"open", LoadStringW(TEXT_OPEN), usual);
    GList* const all = g_app_info_get_all_for_type(type.c_str());
    for (const GList* each = all; each; each = each->next) {
        CString name = FromUtf8(g_app_info_get_display_name(G_APP_INFO(each->data)));
        // Qt takes a single ampersand for the mark of a shortcut key, so "R&D" has to become
        // "R&&D" to be shown as it is.
        name.Replace(L"&", L"&&");
        add(kOpenWith, name, G_APP_INFO(each->data));
    }
    // The commands own the programs by now, so the list goes without its elements.
    g_list_free(all);
}

bool CShellContextMenu::FillMenu(QMenu& menu, int index, unsigned firstId, unsigned lastId, unsigned flags) {
    // Both ends of the range count: nine commands fit into 100 to 108, since 8 <= 8, but not into
    // 100 to 107. The check for emptiness comes first, or size() - 1 would wrap. When they don't
    // fit, none is listed.
    const bool fits = !m_commands.empty() && lastId >= firstId && m_commands.size() - 1 <= lastId - firstId;
    m_firstId = firstId;
    m_listed = fits ? unsigned(m_commands.size()) : 0;
    // Null for an index past the end, which makes Qt append.
    QAction* const before = menu.actions().value(index);
    QMenu* programs = nullptr;
    for (unsigned i = 0; i < m_listed; i++) {
        const Command& command = m_commands[i];
        // A command that is left out still uses up its number, so that number minus m_firstId
        // stays the index in m_commands.
        if (command.verb == L"rename" && !(flags & CMF_CANRENAME)) continue;
        if (command.verb == L"cut" || command.verb == L"delete" || command.verb == L"properties")
            menu.insertSeparator(before);
        auto* const action = new QAction(ToQString(command.text), &menu);
        action->setData(firstId + i);
        action->setStatusTip(ToQString(command.help));
        action->setEnabled(command.isEnabled);
        if (command.verb != kOpenWith) {
            menu.insertAction(before, action);
            continue;
        }
        // The submenu is made for the first such program, so without programs there is no empty
        // one.
        if (!programs) menu.insertMenu(before, programs = new QMenu(ToQString(LoadStringW(TEXT_OPEN_WITH)), &menu));
        programs->addAction(action);
    }
    return fits;
}

bool CShellContextMenu::GetHelpText(unsigned id, CString& text) const {
    // A number below m_firstId wraps to a huge one and fails the same check; the text then stays
    // as it was.
    if (IsMenuCommand(id)) text = m_commands[id - m_firstId].help;
    return IsMenuCommand(id);
}

bool CShellContextMenu::GetVerb(unsigned id, CString& verb) const {
    if (IsMenuCommand(id)) verb = m_commands[id - m_firstId].verb;
    return IsMenuCommand(id);
}

bool CShellContextMenu::InvokeCommand(const CString& verb) const {
    // The first match wins. Since the other programs share one verb, "openwith" starts the first
    // of them; the rest can be told apart by number alone.
    for (const Command& command : m_commands)
        if (command.verb.CompareNoCase(verb) == 0) return Run(command);
    return false;
}
