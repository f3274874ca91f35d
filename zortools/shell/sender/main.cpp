// The reporter becomes this program, with the written report on its standard input.

#include "platform/ui/Display.h"
#include "zortools/shell/crash/Reporter.h"
#include "zortools/shell/support/CrashSender.h"
#include "zortools/ui/ZorToolsUi.h"

#include <QApplication>

#include <cstdlib>

int main(int count, char** arguments) {
    CFault fault;
    CCrashReport report;
    if (!ReceiveReport(fault, report)) return EXIT_FAILURE;
    // Without a display the user has the reporter's word of where the zip lies.
    const auto application = ConnectToDisplay(count, arguments, [] { return EXIT_SUCCESS; });
    QApplication::setQuitOnLastWindowClosed(false);
    const CZorToolsUiScope windows;
    CCrashSender sender(report);
    report.IsFileReport() ? sender.GenerateFilesErrorReport() : sender.GenerateErrorReport();
    return EXIT_SUCCESS;
}
