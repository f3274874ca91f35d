/*
 * Reports the version from two constants, and a build stamp taken from the last write time of the
 * library's file.
 */
#include "zortools/foundation/application/Version.h"

#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/text/UserTexts.h"

void GetProductVersionNumbers(int& major, int& minor) {
    major = OMBREVAX_MAJOR;
    minor = OMBREVAX_MINOR;
}

CString GetProductVersionText() { return FormatString(L"%d.%02d", OMBREVAX_MAJOR, OMBREVAX_MINOR); }

/// The time of the library's file, the same in every zone and language.
void GetBuildTime(CString& date, CString& time, const CString& library) {
    CTime built;
    fileGetLastWriteDate(library, built);
    // The time is split up in UTC, so the local zone has no influence.
    const std::time_t seconds = built.GetTime();
    std::tm at{};
    gmtime_r(&seconds, &at);
    // March has `tm_mon` 2, so three letters from offset 6 are taken.
    const CString month = CString(L"JanFebMarAprMayJunJulAugSepOctNovDec").Mid(3 * at.tm_mon, 3);
    date = FormatString(L"%s %2d %d", month, at.tm_mday, 1900 + at.tm_year);
    time = FormatString(L"%02d:%02d:%02d", at.tm_hour, at.tm_min, at.tm_sec);
}
