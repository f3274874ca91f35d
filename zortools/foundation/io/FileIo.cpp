/*
 * Ties one file name to the format registered for it, to the stored options of that format and to
 * the outcome of the last operation. The name yields a class and a plug-in entry, InitParser turns
 * the entry into a parser that m_parser owns, and SetIoError and ReportIoError carry the outcome
 * to a log and to the user. The loading flag decides between reader and writer, so name and flags
 * have to stand before InitParser is called.
 */
#include "zortools/foundation/io/FileIo.h"

#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/io/FileParser.h"
#include "zortools/foundation/text/Texts.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/MessageBox.h"
#include "zortools/foundation/user/UserInterface.h"

#include <algorithm>

namespace {

struct SequenceFile {
    int number;
    CString path;
};

/// The files of a folder that belong to one numbered sequence (such as "img*" with ".png"), in the order of numbers.
std::vector<SequenceFile> FindSequence(const CString& folder, const CString& sequence, const CString& extension) {
    std::vector<SequenceFile> files;
    for (const CString& path : fileFindFiles(folder, sequence + L"*")) {
        const CFileInfo info(CFileNameSpec(path, 0), FILEINFO_FILE);
        CString name, digits;
        const int number = info.GetDigitInfo(name, digits, true);
        // The search brings whatever begins like the sequence, longer names included; only an
        // equal name part and an equal extension, both without regard to case, make a file a
        // member.
        if (!name.CompareNoCase(sequence) && !info.GetExtension().CompareNoCase(extension))
            files.push_back({number, path});
    }
    // Stable, so files with the same number stay in the order of the search and FindMatchingFile
    // takes the first of them.
    std::ranges::stable_sort(files, {}, &SequenceFile::number);
    return files;
}

}

IoShowDialog CFileParser::MustShowDialog() const {
    const unsigned asks = m_io.IsLoading() ? FILE_LOAD_ASKS : FILE_SAVE_ASKS;
    return m_io.GetProperties() & asks ? IO_DIALOG_REQUIRED : IO_NO_DIALOG;
}

CFileIo::CFileIo(const CFileNameSpec& file, unsigned flags, CWnd* parent) : m_flags(flags), m_parent(parent) {
    SetNewFileName(file);
}
CFileIo::CFileIo(unsigned classCode, unsigned flags, CWnd* parent)
    : CFileIo(CFileNameSpec(fileGetMainExtension(classCode), classCode), flags, parent) {}
// Defined here because destroying m_parser needs the complete CFileParser, which the header only
// declares.
CFileIo::~CFileIo() = default;

void CFileIo::SetNewFileName(const CFileNameSpec& file) { m_file.Init(file, FILEINFO_ANY); }

CFileParser* CFileIo::InitParser() {
    // Comes before anything that can fail, so that a failure leaves m_parser null and no parser of
    // an earlier format stays behind.
    CloseParser();
    const IoPluginEntry entry = m_file.GetInitIoCallback();
    // GetParser depends on the direction: a format that its plug-in reads may be written by the
    // library, and then the entry is not asked.
    if (GetParser() == FILE_BY_PLUGIN && entry) {
        IoParserRequest request{this, GetClass()};
        if (entry(IO_PLUGIN_CREATE, &request) && request.parser) {
            m_parser.reset(request.parser);
            // The result is ignored: a format without stored options is no failure.
            LoadIoParameters(IsLoading(), m_parameters, GetClass());
            return request.parser;
        }
    }
    SetIoError(IO_UNKNOWN_TYPE);
    return nullptr;
}

void CFileIo::CloseParser() { m_parser.reset(); }

CString CFileIo::GetPreferencesFilePath() {
    return GetUserPreferencesPath(false) + GetInternalProductName() + L"io.prefs";
}

bool CFileIo::LoadIoParameters(bool loading, CCustomData& data, unsigned classCode) const {
    return IsFlagSet(FILE_PARSER_DEFAULT_OPTIONS) || data.LoadFromPrefs(GetPreferencesFilePath(), classCode, loading);
}

bool CFileIo::SaveIoParameters(bool loading, CCustomData& data, unsigned classCode) const {
    if (IsFlagSet(FILE_PARSER_DEFAULT_OPTIONS)) return true;
    // The class is also written into the record itself, so saving changes the caller's data.
    data.SetUInt("IOCL"_4cc, classCode);
    return data.SaveToPrefs(GetPreferencesFilePath(), classCode, loading);
}

void CFileIo::SetIoError(IO_FILE_RESULT code, CIoOptions* log, IoLogInfo::loglevel level) {
    // GetIoErrorTxt prefers the text to the code, so a text left from an earlier error would hide
    // this one.
    m_errorText.Empty();
    m_result = code;
    if (log) log->AddLogInfo(level, code, GetCompleteName());
}

void CFileIo::SetIoError(const CString& text, CIoOptions* log, IoLogInfo::loglevel level) {
    m_errorText = text;
    // This code has no wording in GetIoErrorTxtFromCode, so an empty text ends up as the unknown
    // error.
    m_result = IO_CUSTOM_TEXT;
    if (log) log->AddLogInfo(level, text);
}

CString CFileIo::GetIoErrorTxt() const {
    return m_errorText.IsEmpty() ? GetIoErrorTxtFromCode(IsLoading(), m_result, GetCompleteName()) : m_errorText;
}

CString CFileIo::GetIoErrorTxtFromCode(bool loading, int code, const wchar_t* fileName) {
    switch (code) {
    case IO_SUCCESS: return LoadStringW(loading ? TEXT_FILE_LOADED : TEXT_FILE_SAVED);
    case IO_CANNOT_OPEN: return FormatString(TEXT_CANNOT_OPEN_FILE, fileStripPath(fileName, false));
    case IO_UNKNOWN_TYPE: return LoadStringW(TEXT_UNKNOWN_TYPE);
    case IO_BAD_FORMAT: return LoadStringW(TEXT_BAD_FORMAT);
    case IO_NO_MEMORY: return LoadStringW(TEXT_NO_MEMORY);
    case IO_DISK_FULL: return LoadStringW(TEXT_DISK_FULL);
    case IO_ACCESS_REFUSED: return LoadStringW(TEXT_ACCESS_REFUSED);
    case IO_NOTHING_TO_SAVE: return LoadStringW(TEXT_NOTHING_TO_SAVE);
    case IO_WRONG_OPTIONS: return LoadStringW(TEXT_WRONG_OPTIONS);
    case IO_NO_INFORMATION: return LoadStringW(TEXT_NO_INFORMATION);
    case IO_CANCELLED: return LoadStringW(TEXT_CANCELED);
    default: return LoadStringW(TEXT_UNKNOWN_ERROR);
    }
}

void CFileIo::ReportIoError(const CIoOptions* log, unsigned levelMask) {
    if (IsSilentMode()) return;
    // The log is shown even after a success, since it may hold warnings; the single warning needs
    // a failure.
    if (log && IsFlagSet(FILE_PARSER_SHOW_LOG))
        log->DisplayLog(levelMask, m_parent);
    else if (m_result != IO_SUCCESS)
        WarningBox(FormatString(TEXT_FILE_ACCESS_FAILED, GetName()), GetIoErrorTxt());
}

void CFileIo::ReportIoError(const CString& text) {
    // Kept in silent mode too, for GetIoErrorTxt.
    m_errorText = text;
    if (!IsSilentMode()) WarningBox(FormatString(TEXT_FILE_ACCESS_FAILED, GetName()), text);
}

IoShowDialog CFileIo::HasDialog(unsigned classCode, bool loading) {
    const unsigned properties = fileGetProperties(classCode);
    if (properties & (loading ? FILE_LOAD_ASKS : FILE_SAVE_ASKS)) return IO_DIALOG_REQUIRED;
    return properties & (loading ? FILE_LOAD_OPTIONS : FILE_SAVE_OPTIONS) ? IO_DIALOG_AVAILABLE : IO_NO_DIALOG;
}

bool CFileIo::FileDialogBox(unsigned kinds) {
    // A copy, so that cancelling leaves the present name and format as they were.
    CFileNameSpec file(GetCompleteName(), 0);
    CUserInterface& user = GetUserInterface();
    if (!(IsLoading() ? user.ChooseOpenFile(file, kinds, m_parent) : user.ChooseSaveFile(file, kinds, m_parent)))
        return false;
    SetNewFileName(file);
    return true;
}

bool CFileIo::SelectFilesFromList(CStringArray& chosen, const CStringArray& files) {
    return GetUserInterface().ChooseAmongFiles(chosen, files, GetCompleteName());
}

bool CFileIo::FindMatchingFile(CString& found, const CString& pattern, int number) {
    // Without a star the number plays no part, and the name is handed back even when the file does
    // not exist.
    if (pattern.Find(L'*') < 0) {
        found = pattern;
        return fileExists(pattern);
    }
    const auto files =
        FindSequence(fileStripName(pattern), fileStripPathAndExtension(pattern), fileGetExtension(pattern));
    const auto match = std::ranges::find(files, number, &SequenceFile::number);
    found = match == files.end() ? CString() : match->path;
    return match != files.end();
}

bool CFileIo::GetFileList(CStringArray& out, const std::function<bool(const CString&)>& accept, bool namesOnly) const {
    CString sequence, digits;
    m_file.GetDigitInfo(sequence, digits, true);
    out.RemoveAll();
    for (const SequenceFile& file : FindSequence(GetPath(), sequence, GetExtension())) {
        const CString name = namesOnly ? fileStripPath(file.path) : file.path;
        // The filter sees the name in the form that is returned: bare with namesOnly, else with
        // its folder.
        if (!accept || accept(name)) out.Add(name);
    }
    return !out.IsEmpty();
}
