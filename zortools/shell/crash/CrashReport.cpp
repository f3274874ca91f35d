/*
 * Turns a crash report into one block of bytes and back, so that it can pass between processes,
 * and holds texts for it in two languages. Packing and unpacking walk the same tables of keys and
 * members, so a text field added to a table travels both ways without further code. Flags,
 * language and lists are named by hand in both methods, where their keys must agree.
 */
#include "zortools/shell/crash/CrashReport.h"

#include "zortools/foundation/records/CustomData.h"

namespace {

constexpr TextEntry kTexts[] = {
    {TEXT_FILE_TO_DEBUG, L"File to debug", L"Fichier à examiner"},
    {TEXT_CRASH_DUMP, L"Crash dump", L"Piles d'appels"},
    {TEXT_CRASH_LOG, L"Crash log", L"Journal de l'incident"},
    {TEXT_REPORT_WRITTEN, L"%s has encountered a problem. The report is in %s",
     L"%s a rencontré un problème. Le rapport est dans %s"},
    {TEXT_REPORT_NOT_WRITTEN, L"%s has encountered a problem. The report could not be written to %s",
     L"%s a rencontré un problème. Le rapport n'a pas pu être écrit dans %s"},
};
const CTextTable g_texts(kTexts);

constexpr std::pair<uint32_t, CString CCrashReport::*> kFields[] = {{"PROG"_4cc, &CCrashReport::program},
                                                                    {"PROD"_4cc, &CCrashReport::product},
                                                                    {"MAIL"_4cc, &CCrashReport::mailTo},
                                                                    {"SUBJ"_4cc, &CCrashReport::subject},
                                                                    {"ZIP "_4cc, &CCrashReport::zip}};
// Written only when they hold a value, so that an absent text does not come back as an empty one.
constexpr std::pair<uint32_t, std::optional<CString> CCrashReport::*> kOptionalFields[] = {
    {"EXPR"_4cc, &CCrashReport::expression},
    {"FUNC"_4cc, &CCrashReport::function},
    {"SRCF"_4cc, &CCrashReport::sourceFile}};

}

std::vector<std::byte> CCrashReport::Pack() const {
    CCustomData record;
    record.SetUInt("FLAG"_4cc, flags);
    record.SetBool("FREN"_4cc, language == TextLanguage::French);
    record.SetStringArray("FILS"_4cc, extraFiles);
    // The record takes flat lists of texts, so paths and descriptions alternate: two files give
    // four entries.
    CStringArray written;
    for (const auto& [path, description] : files) written.insert(written.end(), {path, description});
    record.SetStringArray("WRIT"_4cc, written);
    for (const auto& [id, field] : kFields) record.SetString(id, this->*field);
    for (const auto& [id, field] : kOptionalFields)
        if (this->*field) record.SetString(id, *(this->*field));
    return {record.GetData().begin(), record.GetData().end()};
}

// Refuses a record that cannot be read or lacks its flags; nothing else that is missing makes it
// fail. The written files are appended, so the report should come in new.
bool CCrashReport::Unpack(std::span<const std::byte> bytes) {
    CCustomData record;
    if (!record.SetData(bytes) || !record.GetUInt("FLAG"_4cc, flags)) return false;
    bool isFrench = false;
    record.GetBool("FREN"_4cc, isFrench);
    language = isFrench ? TextLanguage::French : TextLanguage::English;
    record.GetStringArray("FILS"_4cc, extraFiles);
    CStringArray written;
    record.GetStringArray("WRIT"_4cc, written);
    // Entries 0 and 1 make the first file, 2 and 3 the second; a last one without a partner is
    // dropped.
    for (size_t i = 0; i + 1 < written.size(); i += 2) files.push_back({written[i], written[i + 1]});
    for (const auto& [id, field] : kFields) record.GetString(id, this->*field);
    for (const auto& [id, field] : kOptionalFields)
        if (CString text; record.GetString(id, text)) this->*field = text;
    return true;
}
