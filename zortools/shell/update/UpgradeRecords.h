#pragma once

#include "platform/core/Text.h"

#include <optional>

// What the preferences file remembers of updates. Versions count hundredths.

struct CCheckRecord {
    std::optional<int64_t> lastAnswer; ///< seconds since 1970
    bool isOffered = false;            ///< an offer holds only for the build that got it
    uint32_t version = 0;

    void Load();
    void Save() const;
};

struct CDownloadRecord {
    CString link, news, name;
    uint32_t version = 0;
    CString file;
    bool isComplete = false;
    uint32_t byteCount = 0;

    /// False when none is stored.
    bool Load();
    void Save() const;

    CString GetSignatureFile() const { return file + L".minisig"; }
    /// Deletes what was downloaded.
    void Discard();
};

/// "9.11" gives 911; 0 for what is no version.
uint32_t ReadVersion(std::string_view text);
