/*
 * Reads the service settings and builds from them the addresses that are opened in the browser. An
 * empty page setting stays empty through WithQuery() and reaches GotoURL() as such.
 */
#include "zortools/shell/support/Services.h"

#include "platform/core/Settings.h"
#include "zortools/foundation/application/Version.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/ui/controls/CustomStatic.h"

namespace {

template <class T> T GetSetting(const wchar_t* name) {
    const auto value = CSettings::GetUserSettings().GetValue(kServicesKey, name);
    // A value that is missing or of another type counts as unset and gives an empty text or 0.
    const T* const wanted = value ? std::get_if<T>(&*value) : nullptr;
    return wanted ? *wanted : T();
}

CString WithQuery(const CString& page, const CString& query) {
    // A page "p" becomes "p?product=4", and "p?x=1" becomes "p?x=1&product=4".
    return page.IsEmpty() ? page : page + (page.Find(L'?') < 0 ? L'?' : L'&') + query;
}

}

CString GetServiceSetting(const wchar_t* name) { return GetSetting<CString>(name).Trim(); }

unsigned GetProductNumber() { return GetSetting<uint32_t>(kProductNumberSetting); }

CString BuildCheckUpgradeURL() {
    int major, minor;
    GetProductVersionNumbers(major, minor);
    // The minor number takes two digits: 7 and 3 give intversion=7.03.
    return WithQuery(GetServiceSetting(kCheckPageSetting),
                     FormatString(L"product=%u&intversion=%d.%02d&version=%s", GetProductNumber(), major, minor,
                                  GetProductVersionText()));
}

bool WWWCheckUpgrade() { return CCustomStatic::GotoURL(BuildCheckUpgradeURL()); }

bool WWWTechnicalSupport() {
    return CCustomStatic::GotoURL(
        WithQuery(GetServiceSetting(kSupportPageSetting),
                  FormatString(L"product=%u&version=%s", GetProductNumber(), GetProductVersionText())));
}

bool ConnectBrindlex(const CString& address) {
    const unsigned number = GetProductNumber();
    // Number 0 stands for no product, so no productid is added then.
    if (number) return CCustomStatic::GotoURL(WithQuery(address, FormatString(L"productid=%u", number)));
    return CCustomStatic::GotoURL(address.Find(L'?') < 0 ? address : address + L'&');
}
