/*
 * Moves the two records of the updater to and from the preferences file, where they share an owner
 * and differ by key. Load and Save mirror each other tag by tag, so a tag changed on one side
 * alone loses its value. Versions are kept as whole hundredths, which makes them comparable as
 * plain numbers.
 */
#include "zortools/shell/update/UpgradeRecords.h"

#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/application/Version.h"
#include "zortools/foundation/records/CustomData.h"

#include <charconv>
#include <cmath>
#include <unistd.h>

namespace {

constexpr uint32_t kOwner = "SE64"_4cc, kCheck = "CHKU"_4cc, kDownload = "DWUP"_4cc;

void Store(const CCustomData& record, uint32_t key) { record.SaveToPrefs(GetPreferencesFile(), kOwner, key); }

}

void CCheckRecord::Load() {
    CCustomData record;
    record.LoadFromPrefs(GetPreferencesFile(), kOwner, kCheck);
    // A plain integer takes the bytes first, so lastAnswer stays empty in a new record when no
    // time was stored.
    if (int64_t seconds; record.GetBinary("LSTU"_4cc, &seconds, sizeof seconds)) lastAnswer = seconds;
    record.GetBool("UGST"_4cc, isOffered);
    record.GetUInt("OVER"_4cc, version);
    CString date, time, ourDate, ourTime;
    record.GetString("CPDA"_4cc, date);
    record.GetString("CPTI"_4cc, time);
    GetBuildTime(ourDate, ourTime);
    // Another build has another date or time, so after an update the old offer is dropped, while
    // the time of the last answer is kept.
    isOffered = isOffered && date == ourDate && time == ourTime;
}

void CCheckRecord::Save() const {
    CCustomData record;
    if (lastAnswer) record.SetBinary("LSTU"_4cc, &*lastAnswer, sizeof *lastAnswer);
    record.SetBool("UGST"_4cc, isOffered);
    record.SetUInt("OVER"_4cc, version);
    CString date, time;
    GetBuildTime(date, time);
    record.SetString("CPDA"_4cc, date);
    record.SetString("CPTI"_4cc, time);
    Store(record, kCheck);
}

bool CDownloadRecord::Load() {
    CCustomData record;
    const bool isStored = record.LoadFromPrefs(GetPreferencesFile(), kOwner, kDownload);
    record.GetString("DOWN"_4cc, link);
    record.GetString("NEWS"_4cc, news);
    record.GetString("NAME"_4cc, name);
    record.GetUInt("VERS"_4cc, version);
    record.GetString("FILE"_4cc, file);
    record.GetBool("FINI"_4cc, isComplete);
    record.GetUInt("BYTE"_4cc, byteCount);
    return isStored;
}

void CDownloadRecord::Save() const {
    CCustomData record;
    record.SetString("DOWN"_4cc, link);
    record.SetString("NEWS"_4cc, news);
    record.SetString("NAME"_4cc, name);
    record.SetUInt("VERS"_4cc, version);
    record.SetString("FILE"_4cc, file);
    record.SetBool("FINI"_4cc, isComplete);
    record.SetUInt("BYTE"_4cc, byteCount);
    Store(record, kDownload);
}

// Changes only the files and the fields in memory, so the caller must save afterwards. The link,
// name and version stay, and the same release can be fetched again.
void CDownloadRecord::Discard() {
    // With an empty name the signature's path would be just ".minisig" in the working directory.
    if (!file.IsEmpty())
        for (const CString& path : {file, GetSignatureFile()}) unlink(ToUtf8(path).c_str());
    file.Empty();
    isComplete = false;
    byteCount = 0;
}

uint32_t ReadVersion(std::string_view text) {
    // A text of blanks only gives npos, which is cut to its length; nothing is left to parse, and
    // the result is 0.
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    double number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    // Rounding is needed because 1.15 * 100 comes out just below 115 in binary. The limits also
    // turn away "inf" and "nan", and keep the product within 32 bits.
    return number > 0 && number < 1e6 ? uint32_t(std::lround(number * 100)) : 0;
}
