#pragma once

#include "platform/core/Text.h"

#include <filesystem>
#include <fstream>
#include <iterator>
#include <stdlib.h>

/// A folder of its own for a test, gone with it. Names are UTF-8.
class TemporaryFolder {
public:
    TemporaryFolder() {
        std::string name = (std::filesystem::temp_directory_path() / "test-XXXXXX").string();
        m_path = mkdtemp(name.data());
    }
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;
    ~TemporaryFolder() { std::filesystem::remove_all(m_path); }

    const std::filesystem::path& Path() const { return m_path; }
    CString File(const std::string& name) const { return FromUtf8((m_path / name).native()); }
    /// Makes the file, with the folders that it needs, and returns its path.
    CString Write(const std::string& name, const std::string& bytes) const {
        create_directories((m_path / name).parent_path());
        std::ofstream(m_path / name, std::ios::binary) << bytes;
        return File(name);
    }
    std::string Read(const std::string& name) const {
        std::ifstream in(m_path / name, std::ios::binary);
        return {std::istreambuf_iterator<char>(in), {}};
    }

private:
    std::filesystem::path m_path;
};
