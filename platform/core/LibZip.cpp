#include "platform/core/LibZip.h"

#include "platform/core/Exceptions.h"

#include <dlfcn.h>

// Loads the library once; a failed load is kept too, so every later lookup throws without another
// try.
void* FindInLibZip(const char* name) {
    static void* const library = dlopen(LIBZIP_FILE, RTLD_NOW | RTLD_LOCAL);
    void* const function = library ? dlsym(library, name) : nullptr;
    if (!function) throw CFileException(CFileException::fileNotFound, L"" LIBZIP_FILE);
    return function;
}
