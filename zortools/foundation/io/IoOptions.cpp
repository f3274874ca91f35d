/*
 * Puts result codes into words for the log and joins the log's entries into one text for the user.
 */
#include "zortools/foundation/io/IoOptions.h"

#include "zortools/foundation/io/FileIo.h"
#include "zortools/foundation/user/UserInterface.h"

void CIoOptions::AddLogInfo(IoLogInfo::loglevel level, int code, const wchar_t* fileName) {
    AddLogInfo(level, CFileIo::GetIoErrorTxtFromCode(m_loading, code, fileName));
}

CString CIoOptions::GetLogText(unsigned levelMask) const {
    CString text;
    // The levels are single bits: a mask of 6 takes warnings (2) and errors (4).
    for (const IoLogInfo& entry : m_log)
        if (entry.level & levelMask) text += entry.text + L"\n";
    return text;
}

void CIoOptions::DisplayLog(unsigned levelMask, CWnd* parent) const {
    if (const CString text = GetLogText(levelMask); !text.IsEmpty()) GetUserInterface().ShowLog(text, parent);
}
