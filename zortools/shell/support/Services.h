#pragma once

#include "platform/core/Text.h"

// How the makers are reached. These are settings of the user in the key `kServicesKey`, and empty unless they are set:
// then nothing connects, nothing is launched, and mail opens without a recipient.

inline constexpr wchar_t kServicesKey[] = L"Software/Brindlex/Services";
inline constexpr wchar_t kCheckPageSetting[] = L"checkPage", kSupportPageSetting[] = L"supportPage",
                         kMailAddressSetting[] = L"mailAddress",
                         kSigningKeySetting[] = L"signingKey", ///< the second line of a minisign public key
    kProductNumberSetting[] = L"productNumber";

CString GetServiceSetting(const wchar_t* name);
/// Names the product to these services; 0 for none.
unsigned GetProductNumber();
/// The check page with product and version; empty without one.
CString BuildCheckUpgradeURL();

// These open a page in the browser; false when there is none to open.

bool WWWCheckUpgrade();
bool WWWTechnicalSupport();
bool ConnectBrindlex(const CString& address);
