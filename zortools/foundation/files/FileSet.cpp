#include "zortools/foundation/files/FileSet.h"

#include "platform/core/Lookup.h"

#include <array>
#include <filesystem>
#include <sys/stat.h>

namespace {

std::string Join(auto... numbers) { return ((std::to_string(numbers) + ':') + ...); }

/// What a file is known by, without a name that costs a look at each folder on the way: its place, and where it is
/// there, its number and its looks. Two files that have one of these in common are the same.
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
        if (!mark.empty()) m_marks.insert_or_assign(mark, path);
}

bool CFileSet::Contains(const CString& path) const {
    const std::array<std::string, 3> marks = GetMarks(path);
    const CString* const named = FindValue(m_marks, marks[1]);
    // A file that has been replaced leaves its number to a new one.
    return m_marks.contains(marks[0]) || m_marks.contains(marks[2]) || (named && GetMarks(*named)[1] == marks[1]);
}
