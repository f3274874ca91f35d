/*
 * Starts a private session bus with a monitor on it and checks that the progress set on
 * CTaskbarProgress goes out as signals that a dock can read.
 */
#include "zortools/ui/frames/Taskbar.h"

#include "tests/windows/Driver.h"

#include <QGuiApplication>
#include <QProcess>
#include <gtest/gtest.h>

TEST(Taskbar, TellsTheDockOverTheDesktopsBus) {
    QProcess bus, monitor;
    bus.start("dbus-daemon", {"--session", "--nofork", "--print-address"});
    ASSERT_TRUE(bus.waitForStarted() && WaitFor([&] { return bus.canReadLine(); }));
    // The daemon prints its address as its first line; both the monitor and the button connect
    // through this variable.
    qputenv("DBUS_SESSION_BUS_ADDRESS", bus.readLine().trimmed());
    monitor.start("dbus-monitor", {"interface=com.canonical.Unity.LauncherEntry"});
    QByteArray heard;
    const auto hears = [&](const char* words) {
        // Output arrives in pieces, so it is gathered, and its line breaks and indents shrink to
        // single spaces.
        return WaitFor([&] { return (heard += monitor.readAll()).simplified().contains(words); });
    };
    ASSERT_TRUE(hears("NameLost")); // it listens from now on

    QGuiApplication::setDesktopFileName("sample");
    CTaskbarProgress button;
    // 1 of 4 is sent as 0.25.
    button.Request(TASKBAR_VALUE, 1, 1, 4);
    EXPECT_TRUE(hears(R"("application://sample.desktop" array [ dict entry( string "progress" variant double 0.25 ))"))
        << heard.data();
    button.Request(TASKBAR_REMOVE, 1, 0, 0);
    EXPECT_TRUE(hears(R"("progress-visible" variant boolean false)"));
    for (QProcess* process : {&monitor, &bus}) {
        process->terminate();
        process->waitForFinished();
    }
}
