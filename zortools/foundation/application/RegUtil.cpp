/*
 * Maps a chosen key path onto the process-wide settings returned by
 * `CSettings::GetUserSettings()`. The path in `m_path` is the object's only state: `SetPath`
 * normalises it, `SetRelPath` builds on it, and the other methods address that key or one below
 * it.
 */
#include "zortools/foundation/application/RegUtil.h"

#include "zortools/foundation/text/StringTools.h"

bool CRegUtil::SetPath(const CString& path, bool create) {
    // The new path stays in place even when the result is false.
    m_path = path;
    m_path.Replace(L'\\', L'/');
    m_path.Trim(L'/');
    StringRemoveNoCase(m_path, L"HKEY_CURRENT_USER/", true);
    CSettings& settings = CSettings::GetUserSettings();
    return create ? settings.CreateKey(m_path) : settings.HasKey(m_path);
}

bool CRegUtil::SetRelPath(const CString& path, bool create) {
    CString base = m_path, rest = path;
    rest.Replace(L'\\', L'/');
    // A name of dots alone finds no other character, so the minimum turns `npos` into the length.
    const int dots = static_cast<int>(std::min(rest.Str().find_first_not_of(L'.'), rest.Str().size()));
    if (dots == rest.GetLength() || rest[dots] == L'/') {
        // From "A/B", "../C" has two dots, climbs once and gives "A/C". At the top `ReverseFind`
        // returns -1, and the base becomes empty.
        for (int level = 1; level < dots; level++) base.Truncate(std::max(base.ReverseFind(L'/'), 0));
        rest.Delete(0, dots);
    }
    return SetPath(base + L"/" + rest.TrimLeft(L'/'), create);
}

int CRegUtil::GetSubKeyInt(const CString& subKey, const CString& name, int defaultValue) const {
    // A default of -1 survives the trip through unsigned, since `Get` leaves `value` alone unless
    // it finds a number.
    auto value = static_cast<uint32_t>(defaultValue);
    Get(Below(subKey), name, value);
    return static_cast<int>(value);
}

CString CRegUtil::GetSubKeyString(const CString& subKey, const CString& name, const CString& defaultText) const {
    CString text = defaultText;
    Get(Below(subKey), name, text);
    return text;
}

bool CRegUtil::Set(const CString& key, const CString& name, const SettingValue& value) {
    return CSettings::GetUserSettings().SetValue(key, name, value);
}

bool CRegUtil::DeleteValue(const CString& subKey, const CString& name) {
    return CSettings::GetUserSettings().RemoveValue(Below(subKey), name);
}

bool CRegUtil::DeleteKey(const CString& subKey, bool recursive) {
    CSettings& settings = CSettings::GetUserSettings();
    // An empty name would mean the chosen key itself, so it is refused.
    return !subKey.IsEmpty() && (recursive || settings.GetSubKeys(Below(subKey)).IsEmpty()) &&
           settings.RemoveKey(Below(subKey));
}

CStringArray CRegUtil::GetSubKeyNames() const { return CSettings::GetUserSettings().GetSubKeys(m_path); }

CStringArray CRegUtil::GetValueNames(const CString& subKey) const {
    return CSettings::GetUserSettings().GetValueNames(Below(subKey));
}
