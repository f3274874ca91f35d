/*
 * Shows messages through ShowPrompt unless the calling thread is silent, in which case a question
 * gets its default answer and a warning is dropped. The overloads that take numbers load the texts
 * and forward, so the silence check stays in two places.
 */
#include "zortools/foundation/user/MessageBox.h"

#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/threads/ThreadMarks.h"

#include <cstring>

int CMessageBox(const CString& text, unsigned type) {
    return IsSilentThread() ? GetDefaultAnswer(type) : ShowPrompt({{}, text, type});
}

int CMessageBox(unsigned textId, unsigned type) { return CMessageBox(LoadStringW(textId), type); }

void WarningBox(const CString& caption, const CString& text) {
    const CString program = FromUtf8(program_invocation_short_name);
    if (!IsSilentThread()) ShowPrompt({caption.IsEmpty() ? program : caption, text, MB_OK | MB_ICONWARNING});
}

void WarningBox(unsigned captionId, unsigned textId) { WarningBox(LoadStringW(captionId), LoadStringW(textId)); }

void ShowLastError(int systemError) { CMessageBox(FromUtf8(std::strerror(systemError)), MB_OK); }
