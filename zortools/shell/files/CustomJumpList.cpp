/*
 * Collects shortcuts in memory and writes them as actions into the user's copy of the program's
 * desktop entry. Adding one checks, quotes and orders it; the commit reads the entry, drops the
 * actions of an earlier commit, which it knows by their prefix, and appends the collected ones.
 * These stay in memory, so a later commit writes them again beside the new ones.
 */
#include "zortools/shell/files/CustomJumpList.h"

#include "platform/core/SafeFile.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/files/Shortcut.h"
#include "zortools/shell/files/Gio.h"

#include <QGuiApplication>
#include <QStandardPaths>

#include <algorithm>

namespace {

constexpr std::string_view kOurAction = "jump-", kActionGroup = "Desktop Action ";

/// Takes our actions out of the entry and returns the others as its key lists them.
std::string RemoveOurActions(GKeyFile& entry) {
    std::string others;
    const GioPtr<char*> actions(
        g_key_file_get_string_list(&entry, G_KEY_FILE_DESKTOP_GROUP, "Actions", nullptr, nullptr));
    // From "new;jump-1;jump-2;" both jump groups are removed and "new;" is returned. Without the
    // key the list is null and the loop is skipped.
    for (char** action = actions.get(); action && *action; action++)
        if (std::string_view(*action).starts_with(kOurAction))
            g_key_file_remove_group(&entry, (std::string(kActionGroup) + *action).c_str(), nullptr);
        else
            others += std::string(*action) + ';';
    return others;
}

}

CCustomJumpList::~CCustomJumpList() {
    if (m_isChanged) CommitList();
}

bool CCustomJumpList::AddDestination(const CString& category, const CString& target, const CString& arguments,
                                     const CString& title, const CString& icon) {
    if (target.IsEmpty() || title.IsEmpty()) return false;
    Link link{category, QuoteDesktopArgument(ToUtf8(target)), ToUtf8(title), ToUtf8(icon)};
    char** words = nullptr;
    if (!arguments.IsEmpty() && !g_shell_parse_argv(ToUtf8(arguments).c_str(), nullptr, &words, nullptr)) return false;
    // The words were split by a shell's rules and are quoted anew for the entry. `owner` takes the
    // array before `words` moves on, so the whole of it is freed.
    for (const GioPtr<char*> owner(words); words && *words; words++) link.command += ' ' + QuoteDesktopArgument(*words);
    if (!g_utf8_validate((link.command + link.title + link.icon).c_str(), -1, nullptr)) return false; // as entries are

    // `base()` gives the place behind the category's last link: a new A in A, A, B goes to index
    // 2. For a new category it would be the front, hence the check.
    const auto last = std::ranges::find(m_links.rbegin(), m_links.rend(), category, &Link::category);
    m_links.insert(last == m_links.rend() ? m_links.end() : last.base(), link);
    return m_isChanged = true;
}

bool CCustomJumpList::CommitList() try {
    const QString name = QGuiApplication::desktopFileName() + ".desktop";
    // The installed entry comes after the user's copy, and may be newer.
    const QStringList found = QStandardPaths::locateAll(QStandardPaths::ApplicationsLocation, name);
    const GioPtr<GKeyFile> entry(g_key_file_new());
    // Without a second find the first one serves, whichever it is. Translations must be kept, or
    // writing the entry back would lose those of other languages.
    if (found.isEmpty() ||
        !g_key_file_load_from_file(entry.get(), ToUtf8(FromQString(found.value(1, found[0]))).c_str(),
                                   G_KEY_FILE_KEEP_TRANSLATIONS, nullptr))
        return false;

    std::string actions = RemoveOurActions(*entry);
    for (int number = 0; const Link& link : m_links) {
        const std::string action = std::string(kOurAction) + std::to_string(++number);
        const std::string group = std::string(kActionGroup) + action;
        actions += action + ';';
        g_key_file_set_string(entry.get(), group.c_str(), "Name", link.title.c_str());
        g_key_file_set_string(entry.get(), group.c_str(), "Exec", link.command.c_str());
        if (!link.icon.empty()) g_key_file_set_string(entry.get(), group.c_str(), "Icon", link.icon.c_str());
    }
    g_key_file_set_value(entry.get(), G_KEY_FILE_DESKTOP_GROUP, "Actions", actions.c_str());

    const CString folder = FromQString(QStandardPaths::writableLocation(QStandardPaths::ApplicationsLocation) + '/');
    fileCreateDirectory(folder, true);
    const std::string text = TakeText(g_key_file_to_data(entry.get(), nullptr, nullptr));
    CSafeFile file(folder + FromQString(name));
    file.Write(text.data(), text.size());
    file.Commit();
    // Still set when writing throws, so the destructor tries again.
    m_isChanged = false;
    return true;
} catch (const CFileException&) {
    return false;
}
