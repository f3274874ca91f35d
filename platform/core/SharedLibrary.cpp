#include "platform/core/SharedLibrary.h"

#include <dlfcn.h>

bool CSharedLibrary::Open(const CString& path, CString* error) {
    Close();
    std::string name = ToUtf8(path);
    if (name.find('/') == std::string::npos) name.insert(0, "./"); // a bare name would search the system's folders
    m_handle = dlopen(name.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!m_handle && error) *error = FromUtf8(dlerror());
    return m_handle != nullptr;
}

void CSharedLibrary::Close() {
    if (m_handle) dlclose(std::exchange(m_handle, nullptr));
}

void* CSharedLibrary::FindSymbol(const char* name) const { return m_handle ? dlsym(m_handle, name) : nullptr; }
