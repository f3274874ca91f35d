// The crash handler starts this program, with the fault and the report on its standard input.

#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/shell/reporter/report/ReportFiles.h"

#ifdef OMBREVAX_WINDOWS
#include "zortools/shell/support/CrashSender.h"
#include "zortools/ui/ZorToolsUi.h"

#include <QApplication>
#endif

#include <csignal>
#include <cstdio>
#include <sys/stat.h>
#include <tuple>
#include <unistd.h>

namespace {

bool ReadInput(CFault& fault, CCrashReport& report) {
    struct stat input {};
    if (fstat(STDIN_FILENO, &input) != 0 || input.st_size <= off_t(sizeof fault)) return false;
    std::vector<std::byte> bytes(size_t(input.st_size) - sizeof fault);
    return pread(STDIN_FILENO, &fault, sizeof fault, 0) == sizeof fault &&
           pread(STDIN_FILENO, bytes.data(), bytes.size(), sizeof fault) == ssize_t(bytes.size()) &&
           report.Unpack(bytes);
}

/// A process inherits the open files of the crashed one, and the signals that its handler blocked.
void DropInheritance() {
    closefrom(STDERR_FILENO + 1);
    sigset_t none;
    sigemptyset(&none);
    sigprocmask(SIG_SETMASK, &none, nullptr);
}

void Offer(const CCrashReport& report, int count, char** arguments) {
#ifdef OMBREVAX_WINDOWS
    const QtMessageHandler usual =
        qInstallMessageHandler([](QtMsgType type, const QMessageLogContext&, const QString&) {
            if (type == QtFatalMsg) _exit(EXIT_SUCCESS); // there is no display
        });
    const QApplication application(count, arguments);
    qInstallMessageHandler(usual);
    QApplication::setQuitOnLastWindowClosed(false);
    const CZorToolsUiScope windows;
    CCrashSender sender(report);
    report.IsFileReport() ? sender.GenerateFilesErrorReport() : sender.GenerateErrorReport();
#endif
}

}

int main(int count, char** arguments) {
    DropInheritance();
    CFault fault;
    CCrashReport report;
    if (!ReadInput(fault, report)) {
        std::fputs("This program is started by another one that has crashed.\n", stderr);
        return EXIT_FAILURE;
    }
    SetTextLanguage(report.language);
    SetInternalProductName(report.product);
    if (!fault.hasPointers) report.flags |= CRASH_NO_POINTERS;

    const bool isWritten = WriteReport(fault, report);
    const CString message = FormatString(isWritten ? TEXT_REPORT_WRITTEN : TEXT_REPORT_NOT_WRITTEN,
                                         fileStripPath(report.program), report.zip);
    std::fputs(ToUtf8(message + L"\n").c_str(), stderr);
    std::ignore = std::freopen("/dev/null", "w", stdout); // lets the crashed process go
    if (isWritten && !std::getenv("OMBREVAX_NO_WINDOWS")) Offer(report, count, arguments);
    return isWritten ? EXIT_SUCCESS : EXIT_FAILURE;
}
