#pragma once

#include "platform/core/Array.h"

#include <cstddef>
#include <map>
#include <mutex>
#include <optional>
#include <variant>
#include <vector>

/// What a setting holds; nothing at all is a mark, whose presence counts.
using SettingValue = std::variant<std::monostate, uint32_t, CString, std::vector<std::byte>>;

/// Settings in a readable text file. Keys lie one below the other like folders ("Software/Brindlex") and hold named
/// values; letter case does not count. Every change is on disk when its function returns, and is seen by the other
/// processes that use the file. A damaged file is no failure: what can be read counts, and the next change sets the
/// file aside as "….damaged" before it writes a sound one. Functions that return bool report success.
class CSettings {
public:
    explicit CSettings(const CString& path) : m_path(path) {}
    /// The user's own file, under XDG_CONFIG_HOME.
    static CSettings& GetUserSettings();

    bool HasKey(const CString& key);
    bool CreateKey(const CString& key);
    /// With everything below it.
    bool RemoveKey(const CString& key);
    /// The names of the keys right below one.
    CStringArray GetSubKeys(const CString& key);

    std::optional<SettingValue> GetValue(const CString& key, const CString& name);
    bool SetValue(const CString& key, const CString& name, const SettingValue& value);
    /// Several in one change of the file.
    bool SetValues(const CString& key, const std::vector<std::pair<CString, SettingValue>>& values);
    bool RemoveValue(const CString& key, const CString& name);
    CStringArray GetValueNames(const CString& key);

private:
    struct IgnoreCase {
        bool operator()(const CString& a, const CString& b) const { return a.CompareNoCase(b) < 0; }
    };
    using Values = std::map<CString, SettingValue, IgnoreCase>;
    using Keys = std::map<CString, Values, IgnoreCase>;
    struct Stamp { // tells one state of the file from another
        uint64_t file = 0, size = 0;
        int64_t seconds = 0, nanoseconds = 0;
        bool operator==(const Stamp&) const = default;
    };

    Stamp GetStamp() const;
    void Refresh();
    bool ReadLine(std::string_view line, Values*& values);
    bool Save();
    template <class Change> bool Apply(Change change);

    std::mutex m_lock;
    CString m_path;
    Keys m_keys;
    bool m_damaged = false;
    std::optional<Stamp> m_stamp; // of the state last read; none when memory and file differ
};

// The settings of the running program, in sections: a short way into the user's settings.

/// Which program that is; sections lie in the key "Software/<maker>/<program>".
void SetProfileName(const CString& maker, const CString& program);
/// The key of a section.
CString GetProfileKey(const CString& section);

CString GetProfileString(const CString& section, const CString& entry, const CString& defaultText = {});
int GetProfileInt(const CString& section, const CString& entry, int defaultValue);
bool WriteProfileString(const CString& section, const CString& entry, const CString& text);
bool WriteProfileInt(const CString& section, const CString& entry, int value);
/// False when there is no such value; a float must have been written as one.
bool GetProfileBinary(const CString& section, const CString& entry, std::vector<std::byte>& bytes);
bool WriteProfileBinary(const CString& section, const CString& entry, const std::vector<std::byte>& bytes);
bool GetProfileFloat(const CString& section, const CString& entry, float& value);
bool WriteProfileFloat(const CString& section, const CString& entry, float value);
