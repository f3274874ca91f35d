#pragma once

/// The function that one of the library's own modules exports; the module is loaded now and stays. Null when it, or a
/// library that it needs, is not installed. Modules keep libraries that are slow to load out of the start-up.
void* FindInImageModule(const wchar_t* module, const char* function);
