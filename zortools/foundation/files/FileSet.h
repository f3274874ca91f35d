#pragma once

#include "platform/core/Text.h"

#include <map>
#include <string>

/// Files on disk, each known by whatever name leads to it: through links and mounts, or in another letter case where
/// the disk ignores that. A free name counts, too; its file has to be added once more when it is there.
class CFileSet {
public:
    void Add(const CString& path);
    bool Contains(const CString& path) const;

private:
    std::map<std::string, CString> m_marks; ///< with the names that had them
};
