#pragma once

#include "engine/reduction/batch/BatchSettings.h"
#include "platform/core/Array.h"

#include <span>
#include <stdexcept>

/// A command that cannot be carried out as it was given.
struct CUsageError : std::runtime_error {
    explicit CUsageError(const CString& text) : std::runtime_error(ToUtf8(text)) {}
};

/// What the user asks for.
struct CCommandLine {
    /// The arguments without the program's name; throws CUsageError. The formats must be registered.
    explicit CCommandLine(std::span<char*> arguments);

    bool wantsHelp = false, wantsVersion = false;
    CStringArray files;
    CBatchSettings settings;
    CString namedResult;   ///< the file that the user gave as the single result
    bool replaces = false; ///< it is replaced without a question
    // Names of objects and materials; each text may be one or, between commas, several.
    CStringArray frozen;  ///< stay as they are
    CStringArray reduced; ///< unless empty, all others stay as they are
};

/// Without blanks around the parts, and without empty ones.
CStringArray SplitAtCommas(const CString& text);

/// One screen on all options, and the formats that are there.
CString GetHelp();
