/*
 * Sends synthetic events to a widget while logging is on, then reads back the file that remains
 * after UnlogEvents. The file counts assume that no event logs lie in the data folder beforehand.
 */
#include "zortools/ui/frames/EventLog.h"

#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/files/StdioFileEx.h"

#include <QCoreApplication>
#include <QKeyEvent>
#include <QResizeEvent>
#include <QWidget>

#include <gtest/gtest.h>

TEST(EventLog, KeepsTheLastEventsButNoKeys) {
    QWidget window;
    window.setWindowTitle("Sample");
    const auto resize = [&] {
        QResizeEvent event({0x20, 0x10}, {});
        QCoreApplication::sendEvent(&window, &event);
    };
    const auto logs = [] { return fileFindFiles(GetCommonApplicationDataPath(), L"eventsLog*.txt"); };

    LogEvents();
    LogEvents();
    for (int i = 0; i < 2001; i++) resize();
    QKeyEvent key(QEvent::KeyPress, Qt::Key_A, Qt::NoModifier, "a");
    QCoreApplication::sendEvent(&window, &key);
    UnlogEvents();
    resize();
    // Two LogEvents calls still make one file.
    ASSERT_EQ(logs().size(), 1u);
    // Of 2001 resizes one line remains, and neither the key nor the late resize adds another.
    // Height 0x10 fills the upper half of lParam and width 0x20 the lower.
    EXPECT_EQ(CStdioFileEx(logs()[0], CFile::modeRead).ReadAll(),
              "Msg 0x0000000e lParam 0x00100020 wParam 0x00000000 Window Sample Class QWidget\n");

    LogEvents();
    UnlogEvents();
    EXPECT_EQ(logs().size(), 2u);
}
