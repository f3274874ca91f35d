#include "platform/core/UserFolder.h"

#include <cstdlib>
#include <pwd.h>
#include <unistd.h>

CString GetUserFolder(const char* variable, const char* belowHome) {
    const auto named = [](const char* name) { // relative paths there are to be ignored
        const char* folder = std::getenv(name);
        return std::string(folder && *folder == '/' ? folder : "");
    };
    std::string folder = named(variable);
    if (folder.empty()) {
        folder = named("HOME");
        const passwd* user = folder.empty() ? getpwuid(getuid()) : nullptr;
        if (user) folder = user->pw_dir;
        folder = folder + "/" + belowHome;
    }
    return FromUtf8(folder + "/");
}
