/*
 * Turns desktop entries into CShortcut objects and back. Init reads the "[Desktop Entry]" group
 * line by line and undoes the entry's own escapes first, then those of the URL or the command;
 * CreateShortcut applies the same layers in the reverse order. The helpers for this come in pairs,
 * so a change to Escape or ToUrl has to be matched in Unescape or FromUrl. ReadShortcuts runs Init
 * over a folder and can delete entries whose target is gone.
 */
#include "zortools/foundation/files/Shortcut.h"

#include "platform/core/Numbers.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/files/IoFile.h"
#include "zortools/foundation/text/Texts.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/Keys.h"

#include <charconv>
#include <cstring>
#include <filesystem>

namespace {

constexpr std::string_view kFileUrl = "file://";
constexpr std::string_view kHotKeyEntry = "X-Brindlex-HotKey";

/// Puts a backslash before each of the characters; a line end becomes "\n".
std::string Escape(std::string_view text, std::string_view characters) {
    std::string escaped;
    for (const char c : text) {
        if (characters.find(c) != characters.npos) escaped += '\\';
        escaped += c == '\n' ? 'n' : c;
    }
    return escaped;
}

// Turns "\s", "\n", "\t" and "\r" into white space; a backslash before another character yields
// just that character. A lone backslash at the very end stays.
std::string Unescape(std::string_view text) {
    std::string plain;
    for (size_t i = 0; i < text.size(); i++) {
        if (text[i] != '\\' || i + 1 == text.size()) {
            plain += text[i];
            continue;
        }
        constexpr std::string_view kLetters = "sntr", kMeanings = " \n\t\r";
        const size_t letter = kLetters.find(text[++i]);
        plain += letter == kLetters.npos ? text[i] : kMeanings[letter];
    }
    return plain;
}

std::string ToUrl(std::string_view path) {
    std::string url(kFileUrl);
    for (const char c : path) {
        // The zero byte is excluded first, because strchr would find it at the end of its string
        // and let it pass as plain.
        const bool plain =
            (c >= '0' && c <= '9') || ((c | 0x20) >= 'a' && (c | 0x20) <= 'z') || (c && std::strchr("/-._~", c));
        if (plain)
            url += c;
        else
            (url += '%') += {"0123456789ABCDEF"[uint8_t(c) >> 4], "0123456789ABCDEF"[c & 15]};
    }
    return url;
}

std::string FromUrl(std::string_view url) {
    if (!url.starts_with(kFileUrl)) return {};
    url.remove_prefix(std::min(url.find('/', kFileUrl.size()), url.size())); // the host is this one
    std::string path;
    for (size_t i = 0; i < url.size(); i++) {
        uint8_t code = 0;
        const char* digits = url.data() + i + 1;
        // A "%" without two hexadecimal digits behind it is kept as it stands.
        const bool encoded =
            url[i] == '%' && i + 2 < url.size() && std::from_chars(digits, digits + 2, code, 16).ptr == digits + 2;
        path += encoded ? static_cast<char>(code) : url[i];
        if (encoded) i += 2;
    }
    return path;
}

/// Takes the program off a command line, which keeps the arguments.
std::string TakeProgram(std::string& command) {
    const bool quoted = command.starts_with('"');
    // Starts behind the opening quote, if there is one. The loop steps over a backslash together
    // with the next character, so an escaped quote does not end the program.
    size_t end = quoted;
    while (end < command.size() && command[end] != (quoted ? '"' : ' ')) end += command[end] == '\\' ? 2 : 1;
    // A backslash as the last character makes the loop step one past the end.
    end = std::min(end, command.size());
    std::string program = Unescape(std::string_view(command).substr(quoted, end - quoted));
    // Undoes the doubling by QuoteDesktopArgument. Stepping past the sign that is kept makes
    // "%%%%" end as "%%", not as "%".
    for (size_t i = 0; (i = program.find("%%", i)) != program.npos; i++) program.erase(i, 1);
    command.erase(0, std::min(command.find_first_not_of(' ', end + quoted), command.size()));
    return program;
}

}

std::string QuoteDesktopArgument(std::string_view argument) {
    std::string quoted = "\"";
    // An Exec line reads "%" as the start of a field code such as "%f", so a literal one is
    // doubled.
    for (const char c : Escape(argument, "\"`$\\")) quoted.append(c == '%' ? 2 : 1, c);
    return quoted + '"';
}

bool CShortcut::Init(const CString& shortcutFile) {
    *this = {};
    IoFile file;
    if (fileGetExtension(shortcutFile).CompareNoCase(L".desktop") != 0 || !file.OpenFile(shortcutFile, true))
        return false;
    // Filled apart from this object, so that an entry refused at the end leaves the object empty.
    CShortcut found;
    std::string_view line;
    bool inEntry = false;
    while (file.GetTextFile().ReadLine(line)) {
        // Other groups of the file may have an Exec or a Name of their own, which must not be
        // taken for the entry's.
        if (line.starts_with('[')) inEntry = line == "[Desktop Entry]";
        const size_t sign = line.find('=');
        if (!inEntry || sign == line.npos) continue;
        const std::string_view key = line.substr(0, line.find_last_not_of(' ', sign - 1) + 1);
        std::string value = Unescape(line.substr(std::min(line.find_first_not_of(' ', sign + 1), line.size())));
        if (key == "URL") {
            found.m_linkPath = FromUtf8(FromUrl(value));
        } else if (key == "Exec") {
            // TakeProgram also cuts the program off `value`, so the arguments have to be read
            // after it.
            found.m_linkPath = FromUtf8(TakeProgram(value));
            found.m_arguments = FromUtf8(value);
        } else if (key == "Path") {
            found.m_workingDirectory = FromUtf8(value);
        } else if (key == "Comment") {
            found.m_description = FromUtf8(value);
        } else if (key == kHotKeyEntry) {
            found.m_hotKey = static_cast<uint16_t>(ParseInt(value).value_or(0));
        }
    }
    if (fileIsPathRelative(found.m_linkPath)) return false;
    *this = found;
    m_path = shortcutFile;
    return true;
}

bool CShortcut::CreateShortcut(const CString& shortcutFile, const CString& target, const CString& arguments,
                               const CString& workingDirectory, const CString& description, uint16_t hotKey) {
    // Init refuses a relative target, so the path is completed before it is written.
    const std::string path = ToUtf8(fileMakeAbsolutePath(fileGetCurrentDirectory(), target));
    const CString name = fileStripPathAndExtension(shortcutFile);
    std::string text = "[Desktop Entry]\n";
    const auto add = [&](std::string_view key, std::string_view value) {
        if (!value.empty()) text.append(key).append("=").append(Escape(value, "\\\n")) += '\n';
    };
    add("Name", ToUtf8(name));
    add("Comment", ToUtf8(description.IsEmpty() ? fileStripPath(target) : description));
    if (hotKey) add(kHotKeyEntry, FormatNumber(hotKey));
    if (fileIsExecutable(target)) {
        add("Type", "Application");
        // The program is escaped twice, here as an argument and in `add` as a value: "$" becomes
        // "\$" and then "\\$". The arguments are taken as a finished command line and get only the
        // second escape.
        add("Exec", QuoteDesktopArgument(path) + (arguments.IsEmpty() ? "" : " ") + ToUtf8(arguments));
        add("Path", ToUtf8(workingDirectory));
    } else {
        add("Type", "Link");
        add("URL", ToUrl(path));
    }
    IoFile file;
    if (!file.OpenFile(shortcutFile, false)) return false;
    file.FileWrite(text.data(), text.size());
    // The result is that of closing the file, not of the write before it.
    return file.CloseFile();
}

CString CShortcut::GetLinkHotKeyString(uint16_t hotKey) {
    unsigned key, modifiers;
    HotKey2ZorKey(hotKey, key, modifiers);
    return hotKey ? Key2String(key, modifiers) : LoadStringW(TEXT_NO_HOT_KEY);
}

CString CShortcut::GetLinkName() const { return fileStripPathAndExtension(m_linkPath); }

bool CShortcut::TargetExists() const { return fileExists(m_linkPath); }

int CShortcutsArray::ReadShortcuts(const CString& folder, bool removeDeadLinks) {
    for (const CString& path : fileFindFiles(folder, L"*.desktop")) {
        CShortcut shortcut;
        if (!shortcut.Init(path)) continue;
        std::error_code ignored;
        // An entry that Init refused never gets here, so only readable entries with a missing
        // target are deleted.
        if (removeDeadLinks && !shortcut.TargetExists())
            std::filesystem::remove(ToUtf8(path), ignored);
        else
            Add(shortcut);
    }
    return GetSize();
}
