#pragma once

#include "platform/core/Text.h"

#include <array>
#include <cstdint>

/// The state of a file at one moment, to notice later that another program has saved or replaced it.
class CFileStamp {
public:
    /// Made before the file is read, so that a change during the reading counts.
    explicit CFileStamp(const CString& path);

    const CString& GetPath() const { return m_path; }
    /// False also when there is no file any more: then nothing can be lost.
    bool IsOutdated() const;

private:
    using CState = std::array<int64_t, 5>;
    static CState GetState(const CString& path);

    CString m_path;
    CState m_state;
};
