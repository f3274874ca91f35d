#pragma once

#include "platform/core/Text.h"

/// A folder that the environment names for the user's files, such as `GetUserFolder("XDG_CONFIG_HOME", ".config")`;
/// without the variable it lies below the home folder. It ends with "/" and may not exist yet.
CString GetUserFolder(const char* variable, const char* belowHome);
