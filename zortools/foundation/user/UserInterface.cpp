/*
 * Supplies what the interface does where there are no windows, and picks the interface for the
 * calling thread. Each thread has its own installed pointer; without one, or when silent, it gets
 * a shared static object that shows notices and logs as plain prompts and hands out progress and
 * info windows that do nothing.
 */
#include "zortools/foundation/user/UserInterface.h"

#include "zortools/foundation/text/Markup.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/threads/ThreadMarks.h"
#include "zortools/foundation/user/MessageBox.h"
#include "zortools/foundation/user/Notices.h"

namespace {

thread_local CUserInterface* t_installed = nullptr;

CString RemoveTags(CString text) {
    text.Replace(L"<br>", L"\n");
    return UnescapeMarkup(CleanEnhancedText(text));
}

}

int CUserInterface::ShowNotice(unsigned flags, unsigned noticeId, const CString& title, const CString& text,
                               const CString&, const CString&) {
    return AnswerNotice(flags, noticeId, [&](NoticeAnswer&) {
        ShowPrompt({title, RemoveTags(text)});
        // False keeps AnswerNotice from storing anything, as the prompt's button is not passed on.
        return false;
    });
}

void CUserInterface::ShowLog(const CString& text, CWnd*) { CMessageBox(text); }

std::unique_ptr<CProgressWindow> CUserInterface::OpenProgress(unsigned, CWnd*, const CString&, const CString&) {
    return std::make_unique<CProgressWindow>();
}

std::unique_ptr<CInfoWindow> CUserInterface::OpenInfoBox(CWnd*, const CString&) {
    return std::make_unique<CInfoWindow>();
}

void SetUserInterface(CUserInterface* userInterface) { t_installed = userInterface; }

CUserInterface& GetUserInterface() {
    static CUserInterface withoutWindows;
    return t_installed && !IsSilentThread() ? *t_installed : withoutWindows;
}
