#pragma once

#include "platform/core/Array.h"
#include "platform/core/TextTable.h"

#include <cstddef>
#include <optional>

// What a program hands to the reporter, and that to the sender: a `CFault` as it lies in memory, then a packed
// `CCrashReport`.

enum _HandlerCrashMode : unsigned { CRASH_REPORT = 1, CRASH_FILE_REPORT = 2 };

/// Beside a mode.
enum CrashFlags : unsigned {
    CRASH_MODE_MASK = 0xFF,
    CRASH_EXITS = 0x100,       ///< the dialog's second button reads "Exit", not "Continue"
    CRASH_NO_POINTERS = 0x200, ///< the handler adds it when no instruction is to blame
    CRASH_NO_CALLBACK = 0x400,
};

/// The log names them. The handler itself raises those of terminate, new and the signals of faults.
enum CrashType : int32_t {
    CR_STRUCTURED_EXCEPTION,
    CR_CPP_TERMINATE_CALL,
    CR_CPP_UNEXPECTED_CALL,
    CR_CPP_PURE_CALL,
    CR_CPP_NEW_OPERATOR_ERROR,
    CR_UNKNOWN,
    CR_INVALID_PARAMETER,
    CR_SIGABRT,
    CR_SIGFPE,
    CR_SIGILL,
    CR_SIGINT,
    CR_SIGSEGV,
    CR_SIGTERM,
    CR_SIGBUS,
};

struct CFault {
    int32_t process = 0, thread = 0;
    CrashType type = CR_UNKNOWN;
    uint32_t code = 0, subcode = 0, line = 0;
    uint64_t address = 0; ///< of the instruction
    bool hasPointers = false;
};

struct CReportFile {
    CString path, description;
};

struct CCrashReport {
    unsigned flags = 0;
    TextLanguage language = TextLanguage::English;
    CString program; ///< its file
    CString product;
    CString mailTo, subject;
    CStringArray extraFiles;
    std::optional<CString> expression, function, sourceFile; ///< of an invalid parameter

    // Once it is written:
    CString zip;
    std::vector<CReportFile> files;

    bool IsFileReport() const { return (flags & CRASH_MODE_MASK) != CRASH_REPORT; }
    std::vector<std::byte> Pack() const;
    bool Unpack(std::span<const std::byte> bytes);
};

enum CrashText : unsigned {
    TEXT_FILE_TO_DEBUG = 5176,
    TEXT_CRASH_DUMP = 5178,
    TEXT_CRASH_LOG = 5181,
    TEXT_REPORT_WRITTEN = 5800,
    TEXT_REPORT_NOT_WRITTEN,
};
