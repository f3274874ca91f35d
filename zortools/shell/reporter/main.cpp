// The crash handler starts this program, with the fault and the report on its standard input. The crashed process waits
// for it, so it loads no library of windows: offering the report is left to the program that it becomes at its end.

#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/shell/crash/Reporter.h"
#include "zortools/shell/reporter/ReportFiles.h"

#include <csignal>
#include <cstdio>
#include <tuple>
#include <unistd.h>

namespace {

/// A process inherits the open files of the crashed one, and the signals that its handler blocked.
void DropInheritance() {
    closefrom(STDERR_FILENO + 1);
    sigset_t none;
    sigemptyset(&none);
    sigprocmask(SIG_SETMASK, &none, nullptr);
}

}

int main() {
    DropInheritance();
    CFault fault;
    CCrashReport report;
    if (!ReceiveReport(fault, report)) return EXIT_FAILURE;
    if (!fault.hasPointers) report.flags |= CRASH_NO_POINTERS;

    const bool isWritten = WriteReport(fault, report);
    const CString message = FormatString(isWritten ? TEXT_REPORT_WRITTEN : TEXT_REPORT_NOT_WRITTEN,
                                         fileStripPath(report.program), report.zip);
    std::fputs(ToUtf8(message + L"\n").c_str(), stderr);
    std::ignore = std::freopen("/dev/null", "w", stdout); // lets the crashed process go
    if (isWritten && !std::getenv("OMBREVAX_NO_WINDOWS")) // a build without windows lacks that program
        CReporterInput(fault, report.Pack()).HandOver(ToUtf8(GetApplicationPath(true) + L"ombrevax-sender").c_str());
    return isWritten ? EXIT_SUCCESS : EXIT_FAILURE;
}
