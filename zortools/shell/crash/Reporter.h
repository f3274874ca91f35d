#pragma once

#include "zortools/shell/crash/CrashReport.h"

// How a report gets from one program to the next.

/// A file in memory that becomes the reporter's standard input. It takes neither memory nor a lock, so a signal handler
/// may use it.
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
    /// Makes this process the program at that path; returns only when that fails.
    void HandOver(const char* path) const;

private:
    void SetReport(std::span<const std::byte> report);

    int m_file;
};

/// The other end: reads the standard input, and takes on the language and the product's name of the program that
/// crashed. False, with a word to the user, when there is no report.
bool ReceiveReport(CFault& fault, CCrashReport& report);
