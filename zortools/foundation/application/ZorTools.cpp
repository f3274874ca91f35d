/*
 * Counts users atomically, so one closing thread alone sees the count reach zero.
 */
#include "zortools/foundation/application/ZorTools.h"

#include "zortools/foundation/filetypes/RegisteredFile.h"

#include <atomic>

namespace {
std::atomic<int> users;
}

void InitZorTools() { users++; }

void CloseZorTools() {
    if (--users == 0) fileReleaseRegisteredFiles();
}
