#pragma once

#include "platform/core/Settings.h"

/// A key of the user's settings, named like "HKEY_CURRENT_USER/Software/Maker", and its values. Keys of the current
/// user need no root. Functions that return bool report success.
class CRegUtil {
public:
    /// The key "Software/Test/<name>" until a path is set.
    explicit CRegUtil(const CString& appName = {}) : m_path(L"Software/Test/" + appName) {}

    /// Chooses the key; false when it does not exist and `create` is false.
    bool SetPath(const CString& path, bool create);
    /// Chooses a key from the present one: "name", "./name", "../name", one level up for each dot after the first.
    bool SetRelPath(const CString& path, bool create);

    bool GetKeyInt(const CString& name, uint32_t& value) const { return Get(m_path, name, value); }
    bool GetKeyBin(const CString& name, std::vector<std::byte>& value) const { return Get(m_path, name, value); }
    /// Empty when there is no such text.
    CString GetKeyString(const CString& name) const { return GetSubKeyString({}, name); }
    bool WriteKeyInt(const CString& name, uint32_t value) { return Set(m_path, name, value); }
    bool WriteKeyBin(const CString& name, const std::vector<std::byte>& value) { return Set(m_path, name, value); }
    bool WriteKeyString(const CString& name, const CString& value) { return Set(m_path, name, value); }
    /// A value that only marks its presence.
    bool WriteRegNoneKey(const CString& name) { return Set(m_path, name, std::monostate()); }

    int GetSubKeyInt(const CString& subKey, const CString& name, int defaultValue) const;
    CString GetSubKeyString(const CString& subKey, const CString& name, const CString& defaultText = {}) const;
    bool WriteSubKeyInt(const CString& subKey, const CString& name, uint32_t value) {
        return Set(Below(subKey), name, value);
    }
    bool WriteSubKeyString(const CString& subKey, const CString& name, const CString& value) {
        return Set(Below(subKey), name, value);
    }

    bool DeleteValue(const CString& subKey, const CString& name);
    /// Without `recursive` only a key without keys below it goes.
    bool DeleteKey(const CString& subKey, bool recursive);

    CStringArray GetSubKeyNames() const;
    CStringArray GetValueNames(const CString& subKey = {}) const;

private:
    CString Below(const CString& subKey) const { return subKey.IsEmpty() ? m_path : m_path + L"/" + subKey; }
    static bool Set(const CString& key, const CString& name, const SettingValue& value);
    template <class T> static bool Get(const CString& key, const CString& name, T& value) {
        const auto found = CSettings::GetUserSettings().GetValue(key, name);
        const T* wanted = found ? std::get_if<T>(&*found) : nullptr;
        if (wanted) value = *wanted;
        return wanted != nullptr;
    }

    CString m_path;
};
