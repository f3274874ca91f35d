#pragma once

#include "platform/core/Text.h"

#include <utility>

/// A shared library opened at run time; closed with the object.
class CSharedLibrary {
public:
    CSharedLibrary() = default;
    ~CSharedLibrary() { Close(); }
    CSharedLibrary(CSharedLibrary&& other) noexcept : m_handle(std::exchange(other.m_handle, nullptr)) {}
    CSharedLibrary& operator=(CSharedLibrary&& other) noexcept {
        std::swap(m_handle, other.m_handle);
        return *this;
    }

    /// A bare name means the current folder; the system's library folders are never searched. On failure
    /// `error` receives the system's reason. Opening runs the library's initialisers: open nothing that isn't trusted.
    bool Open(const CString& path, CString* error = nullptr);
    void Close();
    /// The same for all objects that have one library open.
    void* GetHandle() const { return m_handle; }
    bool IsOpen() const { return m_handle != nullptr; }

    /// The exported function of that name, null when there is none.
    template <class Function> Function* Find(const char* name) const {
        return reinterpret_cast<Function*>(FindSymbol(name));
    }

private:
    void* FindSymbol(const char* name) const;

    void* m_handle = nullptr;
};
