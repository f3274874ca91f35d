#pragma once

#include "zortools/shell/crash/CrashReport.h"

// The crashed program's side of a report. Nothing here takes memory or a lock, so a signal handler may use it.

/// A file in memory that becomes the reporter's standard input.
class CReporterInput {
public:
    CReporterInput(const CFault& fault, std::span<const std::byte> report);
    CReporterInput(const CReporterInput&) = delete;
    ~CReporterInput();

    /// Runs `revise` in a copy of the process, where it can do no more harm; it returns the report anew, or no bytes
    /// for none. When the copy crashes or hangs, the report stays as it was.
    void ReviseInCopy(std::vector<std::byte> (*revise)());
    /// Returns when the reporter has written the report or, `untilClosed`, when the user is done with it.
    void RunReporter(const char* path, bool untilClosed) const;

private:
    void SetReport(std::span<const std::byte> report);

    int m_file;
};
