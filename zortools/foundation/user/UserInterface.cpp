#include "zortools/foundation/user/UserInterface.h"

#include "zortools/foundation/threads/ThreadMarks.h"

namespace {

thread_local CUserInterface* t_installed = nullptr;

}

void SetUserInterface(CUserInterface* userInterface) { t_installed = userInterface; }

CUserInterface& GetUserInterface() {
    static CUserInterface withoutWindows;
    return t_installed && !IsSilentThread() ? *t_installed : withoutWindows;
}
