/*
 * Opens a module at its first request, under a lock that also guards the map, and answers later
 * requests from the library that is already open.
 */
#include "bitmapzor/image/io/ImageModule.h"

#include "platform/core/SharedLibrary.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/files/FilePath.h"

#include <map>
#include <mutex>

void* FindInImageModule(const wchar_t* module, const char* function) {
    static std::mutex lock;
    static auto& loaded = *new std::map<CString, CSharedLibrary>; // their objects may outlive ours
    const std::lock_guard guard(lock);
    CSharedLibrary& library = loaded[module];
    // A module that failed to open is tried again at the next call.
    if (!library.IsOpen())
        library.Open(fileStripName(GetLibraryPath()) + L"" OMBREVAX_MODULE_SUBDIR L"/" + module + L".so");
    return library.IsOpen() ? library.Find<void>(function) : nullptr;
}
