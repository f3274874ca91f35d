#pragma once

#include <string_view>

/// The bytes of a file in place, without reading them into memory of their own. When another program cuts the file
/// short meanwhile, the lost bytes read as zeros.
class CFileMap {
public:
    CFileMap() = default;
    CFileMap(const CFileMap&) = delete;
    CFileMap& operator=(const CFileMap&) = delete;
    ~CFileMap() { Unmap(); }

    /// False when the file can't be mapped: it must be read then.
    bool Map(int descriptor, size_t length);
    void Unmap();
    std::string_view GetBytes() const { return m_bytes; }

private:
    std::string_view m_bytes;
    int m_slot = -1;
};
