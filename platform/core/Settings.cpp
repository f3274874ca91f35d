#include "platform/core/Settings.h"

#include "platform/core/Lookup.h"
#include "platform/core/Numbers.h"
#include "platform/core/SafeFile.h"
#include "platform/core/UserFolder.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

constexpr std::string_view kEscaped = "\\\"\n\r", kLetters = "\\\"nr";

std::string Quote(const CString& text) {
    std::string quoted = "\"";
    for (const char c : ToUtf8(text)) {
        const size_t escape = kEscaped.find(c);
        if (escape != kEscaped.npos)
            (quoted += '\\') += kLetters[escape];
        else
            quoted += c;
    }
    return quoted += '"';
}

/// Takes a quoted text off the start of the line.
std::optional<CString> Unquote(std::string_view& line) {
    std::string text;
    for (size_t i = 1; line.starts_with('"') && i < line.size(); i++) {
        if (line[i] == '"') {
            line.remove_prefix(i + 1);
            return FromUtf8(text);
        }
        const size_t escape = line[i] == '\\' && i + 1 < line.size() ? kLetters.find(line[++i]) : kLetters.npos;
        text += escape == kLetters.npos ? line[i] : kEscaped[escape];
    }
    return {};
}

std::string ToLine(const SettingValue& value) {
    if (const auto* number = std::get_if<uint32_t>(&value)) return " = " + FormatNumber(*number);
    if (const auto* text = std::get_if<CString>(&value)) return " = " + Quote(*text);
    const auto* bytes = std::get_if<std::vector<std::byte>>(&value);
    if (!bytes) return {};
    std::string line = " = bytes ";
    for (const std::byte byte : *bytes)
        line += {"0123456789abcdef"[uint8_t(byte) >> 4], "0123456789abcdef"[uint8_t(byte) & 15]};
    return line;
}

std::optional<SettingValue> FromLine(std::string_view line) {
    constexpr std::string_view kBytes = " = bytes ";
    if (line.empty()) return std::monostate();
    if (line.starts_with(kBytes)) {
        line.remove_prefix(kBytes.size());
        std::vector<std::byte> bytes(line.size() / 2);
        for (size_t i = 0; i < bytes.size(); i++) {
            uint8_t value = 0;
            const char* digits = line.data() + i * 2;
            if (std::from_chars(digits, digits + 2, value, 16).ptr != digits + 2) return {};
            bytes[i] = std::byte(value);
        }
        return line.size() % 2 ? std::nullopt : std::optional<SettingValue>(bytes);
    }
    if (!line.starts_with(" = ")) return {};
    line.remove_prefix(3);
    uint32_t number = 0;
    const char* end = line.data() + line.size();
    if (!line.empty() && std::from_chars(line.data(), end, number).ptr == end) return number;
    const std::optional<CString> text = Unquote(line);
    return text && line.empty() ? std::optional<SettingValue>(*text) : std::nullopt;
}

/// The one way to write a key: no "/" at its ends, no "\\", nothing that ends a line.
CString ToKey(const CString& key) {
    CString path = key;
    path.Replace(L'\\', L'/');
    path.Replace(L'\n', L' ');
    return path.Trim(L'/');
}

bool IsWithin(const CString& key, const CString& parent) {
    const int length = parent.GetLength();
    return length == 0 ||
           (key.Left(length).CompareNoCase(parent) == 0 && (key.GetLength() == length || key[length] == L'/'));
}

/// Keeps other processes from changing the files of a folder in the meantime.
class CFolderLock {
public:
    explicit CFolderLock(const std::filesystem::path& folder) : m_folder(::open(folder.c_str(), O_RDONLY | O_CLOEXEC)) {
        ::flock(m_folder, LOCK_EX);
    }
    ~CFolderLock() { ::close(m_folder); }

private:
    int m_folder;
};

}

CSettings& CSettings::GetUserSettings() {
    static CSettings settings(GetUserFolder("XDG_CONFIG_HOME", ".config") + L"Brindlex/settings.ini");
    return settings;
}

CSettings::Stamp CSettings::GetStamp() const {
    struct stat info {};
    if (::stat(ToUtf8(m_path).c_str(), &info) != 0) return {};
    return {info.st_ino, static_cast<uint64_t>(info.st_size), info.st_mtim.tv_sec, info.st_mtim.tv_nsec};
}

/// Reads the file again when it is another than the one last read.
void CSettings::Refresh() {
    const Stamp stamp = GetStamp();
    if (stamp == m_stamp) return;
    m_stamp = stamp;
    m_keys.clear();
    m_damaged = false;
    if (stamp == Stamp()) return; // no file yet

    std::string text;
    try {
        CFile file(m_path, CFile::modeRead);
        text.resize(file.GetLength());
        text.resize(file.Read(text.data(), text.size()));
    } catch (const CFileException&) {
        m_damaged = true;
        return;
    }
    Values* values = nullptr;
    for (size_t start = 0, end; start < text.size(); start = end + 1) {
        end = std::min(text.find('\n', start), text.size());
        if (!ReadLine(std::string_view(text).substr(start, end - start), values)) m_damaged = true;
    }
    if (m_damaged) std::fprintf(stderr, "%s: some settings are damaged\n", ToUtf8(m_path).c_str());
}

/// `[key]`, `"name"`, `"name" = 12`, `"name" = "text"` or `"name" = bytes 0aff`.
bool CSettings::ReadLine(std::string_view line, Values*& values) {
    if (line.ends_with('\r')) line.remove_suffix(1);
    if (line.empty() || line.starts_with('#')) return true;
    if (line.starts_with('[') && line.ends_with(']')) {
        values = &m_keys[FromUtf8(line.substr(1, line.size() - 2))];
        return true;
    }
    const std::optional<CString> name = Unquote(line);
    const std::optional<SettingValue> value = name ? FromLine(line) : std::nullopt;
    if (!values || !value) return false;
    values->insert_or_assign(*name, *value);
    return true;
}

bool CSettings::Save() {
    namespace fs = std::filesystem;
    std::string text = "# Settings of the user\n";
    for (const auto& [key, values] : m_keys) {
        text += "\n[" + ToUtf8(key) + "]\n";
        for (const auto& [name, value] : values) text += Quote(name) + ToLine(value) + '\n';
    }
    std::error_code failure;
    const fs::path path = ToUtf8(m_path);
    if (m_damaged) {
        fs::path aside = path.native() + ".damaged";
        for (int n = 1; fs::exists(aside, failure); n++) aside = path.native() + ".damaged" + std::to_string(n);
        fs::rename(path, aside, failure);
        if (failure) return false;
    }
    try {
        CSafeFile file(m_path);
        file.Write(text.data(), text.size());
        file.Commit();
        m_damaged = false;
        m_stamp = GetStamp();
        return true;
    } catch (const CFileException&) {
        return false;
    }
}

/// Changes the newest state of the file; `change` tells whether there is something to write.
template <class Change> bool CSettings::Apply(Change change) {
    const std::lock_guard guard(m_lock);
    const std::filesystem::path folder = std::filesystem::path(ToUtf8(m_path)).parent_path();
    std::error_code failure;
    std::filesystem::create_directories(folder, failure);
    const CFolderLock lock(folder);
    Refresh();
    if (!change()) return false;
    m_stamp.reset();
    return Save();
}

bool CSettings::HasKey(const CString& key) {
    const std::lock_guard guard(m_lock);
    Refresh();
    return std::ranges::any_of(m_keys, [&](const auto& entry) { return IsWithin(entry.first, ToKey(key)); });
}

bool CSettings::CreateKey(const CString& key) {
    return HasKey(key) || Apply([&] { return m_keys.try_emplace(ToKey(key)).second; });
}

bool CSettings::RemoveKey(const CString& key) {
    return Apply([&] {
        return std::erase_if(m_keys, [&](const auto& entry) { return IsWithin(entry.first, ToKey(key)); }) > 0;
    });
}

CStringArray CSettings::GetSubKeys(const CString& key) {
    const std::lock_guard guard(m_lock);
    Refresh();
    CStringArray names;
    const int start = key.IsEmpty() ? 0 : ToKey(key).GetLength() + 1;
    for (const auto& [path, values] : m_keys) {
        if (!IsWithin(path, ToKey(key)) || path.GetLength() <= start) continue;
        const int end = path.Find(L'/', start);
        const CString name = path.Mid(start, (end < 0 ? path.GetLength() : end) - start);
        if (std::ranges::none_of(names, [&](const CString& other) { return other.CompareNoCase(name) == 0; }))
            names.Add(name);
    }
    return names;
}

std::optional<SettingValue> CSettings::GetValue(const CString& key, const CString& name) {
    const std::lock_guard guard(m_lock);
    Refresh();
    const Values* const values = FindValue(m_keys, ToKey(key));
    const SettingValue* const value = values ? FindValue(*values, name) : nullptr;
    return value ? std::optional(*value) : std::nullopt;
}

bool CSettings::SetValue(const CString& key, const CString& name, const SettingValue& value) {
    return SetValues(key, {{name, value}});
}

bool CSettings::SetValues(const CString& key, const std::vector<std::pair<CString, SettingValue>>& values) {
    const auto isStored = [&](const auto& entry) { return GetValue(key, entry.first) == entry.second; };
    if (std::ranges::all_of(values, isStored)) return true;
    return Apply([&] {
        for (const auto& [name, value] : values) m_keys[ToKey(key)].insert_or_assign(name, value);
        return true;
    });
}

bool CSettings::RemoveValue(const CString& key, const CString& name) {
    return Apply([&] {
        Values* const values = FindValue(m_keys, ToKey(key));
        return values && values->erase(name) > 0;
    });
}

CStringArray CSettings::GetValueNames(const CString& key) {
    const std::lock_guard guard(m_lock);
    Refresh();
    CStringArray names;
    if (const Values* values = FindValue(m_keys, ToKey(key)))
        for (const auto& [name, value] : *values) names.Add(name);
    return names;
}

// --- The program's own settings

namespace {

CString programKey = L"Software/Brindlex/Ombrevax";

}

void SetProfileName(const CString& maker, const CString& program) {
    programKey = L"Software/" + maker + L"/" + program;
}

CString GetProfileKey(const CString& section) { return programKey + L"/" + section; }

namespace {

template <class T> std::optional<T> GetProfileValue(const CString& section, const CString& entry) {
    const auto value = CSettings::GetUserSettings().GetValue(GetProfileKey(section), entry);
    const T* wanted = value ? std::get_if<T>(&*value) : nullptr;
    return wanted ? std::optional(*wanted) : std::nullopt;
}

bool WriteProfileValue(const CString& section, const CString& entry, const SettingValue& value) {
    return CSettings::GetUserSettings().SetValue(GetProfileKey(section), entry, value);
}

}

CString GetProfileString(const CString& section, const CString& entry, const CString& defaultText) {
    return GetProfileValue<CString>(section, entry).value_or(defaultText);
}

int GetProfileInt(const CString& section, const CString& entry, int defaultValue) {
    return static_cast<int>(GetProfileValue<uint32_t>(section, entry).value_or(static_cast<uint32_t>(defaultValue)));
}

bool GetProfileBinary(const CString& section, const CString& entry, std::vector<std::byte>& bytes) {
    const auto value = GetProfileValue<std::vector<std::byte>>(section, entry);
    if (value) bytes = *value;
    return value.has_value();
}

bool GetProfileFloat(const CString& section, const CString& entry, float& value) {
    std::vector<std::byte> bytes;
    if (!GetProfileBinary(section, entry, bytes) || bytes.size() != sizeof value) return false;
    std::memcpy(&value, bytes.data(), sizeof value);
    return true;
}

bool WriteProfileString(const CString& section, const CString& entry, const CString& text) {
    return WriteProfileValue(section, entry, text);
}

bool WriteProfileInt(const CString& section, const CString& entry, int value) {
    return WriteProfileValue(section, entry, static_cast<uint32_t>(value));
}

bool WriteProfileBinary(const CString& section, const CString& entry, const std::vector<std::byte>& bytes) {
    return WriteProfileValue(section, entry, bytes);
}

bool WriteProfileFloat(const CString& section, const CString& entry, float value) {
    const auto* bytes = reinterpret_cast<const std::byte*>(&value);
    return WriteProfileBinary(section, entry, {bytes, bytes + sizeof value});
}
