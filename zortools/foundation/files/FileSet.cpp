#include "zortools/foundation/files/FileSet.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <sys/stat.h>

namespace {

std::string Join(auto... numbers) { return ((std::to_string(numbers) + ':') + ...); }

/// What a file is known by, without a name that costs a look at each folder on the way. Two files that have one of
/// these in common are the same.
std::array<std::string, 3> GetMarks(const CString& path) {
    std::error_code none;
    const std::filesystem::path name = absolute(std::filesystem::path(ToUtf8(path)), none);
    struct stat folder {
    }, file{};
    const bool hasFolder = ::stat(name.parent_path().c_str(), &folder) == 0;
    const std::string place = hasFolder ? Join(folder.st_dev, folder.st_ino) + name.filename().native() : name.native();
    if (::stat(ToUtf8(path).c_str(), &file) != 0) return {place};
    // Some disks without letter case number a file anew for each spelling.
    const std::string anyCase = ToUtf8(CString(FromUtf8(name.lexically_normal().native())).MakeLower());
    return {place, Join(file.st_dev, file.st_ino),
            anyCase + ':' + Join(file.st_size, file.st_mtim.tv_sec, file.st_mtim.tv_nsec)};
}

}

void CFileSet::Add(const CString& path) {
    for (const std::string& mark : GetMarks(path))
        if (!mark.empty()) m_marks.insert(mark);
}

bool CFileSet::Contains(const CString& path) const {
    return std::ranges::any_of(GetMarks(path), [this](const std::string& mark) { return m_marks.contains(mark); });
}
