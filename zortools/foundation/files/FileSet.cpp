#include "zortools/foundation/files/FileSet.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <sys/stat.h>

namespace {

/// A file that has one of these marks in common with another is the same.
std::array<std::string, 3> GetMarks(const CString& path) {
    std::error_code none;
    const std::filesystem::path name(ToUtf8(path)), real = weakly_canonical(absolute(name, none), none);
    const std::string text = real.empty() ? name.native() : real.native();
    struct stat file {};
    if (::stat(text.c_str(), &file) != 0) return {text};
    const auto join = [](auto... numbers) { return ((std::to_string(numbers) + ':') + ...); };
    // Some disks without letter case number a file anew for each spelling.
    return {text, join(file.st_dev, file.st_ino),
            ToUtf8(CString(FromUtf8(text)).MakeLower()) + ':' +
                join(file.st_size, file.st_mtim.tv_sec, file.st_mtim.tv_nsec)};
}

}

void CFileSet::Add(const CString& path) {
    for (const std::string& mark : GetMarks(path))
        if (!mark.empty()) m_marks.insert(mark);
}

bool CFileSet::Contains(const CString& path) const {
    return std::ranges::any_of(GetMarks(path), [this](const std::string& mark) { return m_marks.contains(mark); });
}
