#include "bitmapzor/image/io/ImageModule.h"

#include "platform/core/SharedLibrary.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/files/FilePath.h"

void* FindInImageModule(const wchar_t* module, const char* function) {
    CSharedLibrary library;
    if (!library.Open(fileStripName(GetLibraryPath()) + L"" OMBREVAX_MODULE_SUBDIR L"/" + module + L".so")) return nullptr;
    void* found = library.Find<void>(function);
    library.Release();
    return found;
}
