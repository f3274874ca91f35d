#pragma once

#include <zip.h>

/// A function of libzip, as in LIBZIP(zip_open)(path, 0, nullptr). The library is loaded with the first call: with the
/// cryptographic library that it brings, it would be a fifth of the time that every start takes.
#define LIBZIP(function)                                                                                               \
    [] {                                                                                                               \
        static const auto found = reinterpret_cast<decltype(&function)>(FindInLibZip(#function));                      \
        return found;                                                                                                  \
    }()

/// Throws a CFileException where the library is not installed.
void* FindInLibZip(const char* name);
