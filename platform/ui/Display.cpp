/*
 * Constructs QApplication under a temporary message handler that drops Qt's messages and, on a
 * fatal one, exits with the callback's status.
 */
#include "platform/ui/Display.h"

#include <QApplication>

#include <unistd.h>

std::unique_ptr<QApplication> ConnectToDisplay(int& count, char** arguments, int (*giveUp)()) {
    // Static, because a handler without captures cannot hold the pointer itself.
    static int (*onFailure)();
    onFailure = giveUp;
    const QtMessageHandler usual =
        qInstallMessageHandler([](QtMsgType type, const QMessageLogContext&, const QString&) {
            if (type == QtFatalMsg) _exit(onFailure());
        });
    auto application = std::make_unique<QApplication>(count, arguments);
    qInstallMessageHandler(usual);
    return application;
}
