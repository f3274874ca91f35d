#include "zortools/foundation/user/UserInterface.h"

#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/threads/ThreadMarks.h"
#include "zortools/foundation/user/MessageBox.h"

namespace {

thread_local CUserInterface* t_installed = nullptr;

}

void CUserInterface::ShowNotice(unsigned, unsigned, const CString& title, const CString& text) {
    WarningBox(title, CleanEnhancedText(text));
}

void SetUserInterface(CUserInterface* userInterface) { t_installed = userInterface; }

CUserInterface& GetUserInterface() {
    static CUserInterface withoutWindows;
    return t_installed && !IsSilentThread() ? *t_installed : withoutWindows;
}
