#pragma once

#include "platform/core/Array.h"
#include "platform/core/Text.h"

/// The existing folders that the first directory browser in each of modo's configuration files in a folder remembers.
CStringArray FindModoFolders(const CString& configurationFolder);

/// Those of the user's modo. They are searched at the first call, and from then on come from the preferences.
CStringArray GetModoFolders();
