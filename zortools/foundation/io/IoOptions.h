#pragma once
#include "platform/core/Array.h"
#include "platform/core/Wnd.h"

/// Outcome of reading or writing a file. Other values stand for an unknown error.
enum IO_FILE_RESULT : int {
    IO_SUCCESS = 1,
    IO_CANNOT_OPEN = -1,
    IO_UNKNOWN_TYPE = -2,
    IO_BAD_FORMAT = -3,
    IO_NO_MEMORY = -4,
    IO_EXCEPTION = -5,
    IO_DISK_FULL = -6,
    IO_ACCESS_REFUSED = -7,
    IO_NOTHING_TO_SAVE = -8,
    IO_WRONG_OPTIONS = -9, ///< the format cannot hold the data with these options
    IO_NO_INFORMATION = -10,
    IO_CANCELLED = -11,
    IO_CUSTOM_TEXT = -12, ///< the text given with it tells
};

/// One entry of the log of an import or export.
struct IoLogInfo {
    enum loglevel : unsigned { information = 1, warning = 2, error = 4 };
    loglevel level = information;
    CString text;
};

/// The log of one import or export; the option records of the formats derive from it.
class CIoOptions {
public:
    explicit CIoOptions(bool loading) : m_loading(loading) {}

    bool IsLoading() const { return m_loading; }
    void AddLogInfo(IoLogInfo::loglevel level, const CString& text) { m_log.push_back({level, text}); }
    /// Adds what `CFileIo::GetIoErrorTxtFromCode` says of the code.
    void AddLogInfo(IoLogInfo::loglevel level, int code, const wchar_t* fileName);
    const CArray<IoLogInfo>& GetLog() const { return m_log; }
    /// Back to the first `entries` ones, for a reader that takes over from one that failed.
    void CutLog(size_t entries) {
        if (entries < m_log.size()) m_log.resize(entries);
    }
    /// The entries whose level is in the mask, one a line.
    CString GetLogText(unsigned levelMask) const;
    /// Shows them to the user; an empty log shows nothing.
    void DisplayLog(unsigned levelMask, CWnd* parent) const;

private:
    bool m_loading;
    CArray<IoLogInfo> m_log;
};
