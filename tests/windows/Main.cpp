/*
 * Entry point of the window tests: the environment, the text language and the message filter are
 * settled first, because QApplication reads its platform while it is constructed, and then
 * GoogleTest runs on the living application.
 */
#include "platform/core/TextTable.h"
#include "tests/TemporaryFolder.h"

#include <QApplication>
#include <gtest/gtest.h>

/// Tests of windows run without a display, in English, and on settings of their own.
int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    const TemporaryFolder home;
    for (const char* name : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_RUNTIME_DIR"})
        setenv(name, home.Path().c_str(), 1);
    const char* platform = getenv("OMBREVAX_TEST_PLATFORM");
    setenv("QT_QPA_PLATFORM", platform ? platform : "offscreen", 1);
    SetTextLanguage(TextLanguage::English);
    // Static, because a handler without captures can reach only variables of static storage.
    static const QtMessageHandler report =
        qInstallMessageHandler([](QtMsgType type, const QMessageLogContext& context, const QString& text) {
            if (!text.startsWith("This plugin does not support")) report(type, context, text);
        });
    QApplication application(argc, argv);
    return RUN_ALL_TESTS();
}
