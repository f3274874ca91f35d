/*
 * Gives the folder that SOURCE_FOLDER names at compile time.
 */
#include "tests/support/SourceFolder.h"

std::filesystem::path SourceFolder() { return SOURCE_FOLDER; }
