/*
 * Logs the events of the program's widgets to a text file. `LogEvents` picks an unused file name
 * and creates the single `CEventLog`, which filters the application object and so sees events
 * before their receivers do; the filter returns false, so they still arrive. `UnlogEvents` deletes
 * the object, which also ends the filtering and clears `g_log`, so a new log can start.
 */
#include "zortools/ui/frames/EventLog.h"

#include "platform/core/File.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/text/UserTexts.h"

#include <QCoreApplication>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QMoveEvent>
#include <QPointer>
#include <QResizeEvent>
#include <QWidget>

#include <string>
#include <utility>

namespace {

// Through 16 bits first, or a negative low half would overwrite the high one: -1 and 2 give
// 0x0002ffff.
uint32_t Pack(int low, int high) { return uint32_t(uint16_t(high)) << 16 | uint16_t(low); }

/// A place or a size, and the mouse buttons held.
std::pair<uint32_t, uint32_t> GetParameters(const QEvent& event) {
    if (const auto* mouse = dynamic_cast<const QMouseEvent*>(&event))
        return {Pack(mouse->pos().x(), mouse->pos().y()), mouse->buttons().toInt()};
    if (const auto* move = dynamic_cast<const QMoveEvent*>(&event)) return {Pack(move->pos().x(), move->pos().y()), 0};
    if (const auto* resize = dynamic_cast<const QResizeEvent*>(&event))
        return {Pack(resize->size().width(), resize->size().height()), 0};
    return {};
}

class CEventLog : public QObject {
public:
    /// Throws `CFileException`.
    explicit CEventLog(const CString& path) : QObject(qApp), m_file(path, CFile::modeCreate | CFile::modeWrite) {
        qApp->installEventFilter(this);
    }

private:
    bool eventFilter(QObject* receiver, QEvent* event) override {
        // The cast to `QWidget` below relies on this test, as the application's filter also sees
        // objects that are not widgets.
        if (!receiver->isWidgetType() || dynamic_cast<const QKeyEvent*>(event)) return false;
        const auto [place, buttons] = GetParameters(*event);
        Write(ToUtf8(FormatString(L"Msg 0x%08x lParam 0x%08x wParam 0x%08x Window %.100s Class %.49s\n", event->type(),
                                  place, buttons, FromQString(static_cast<QWidget*>(receiver)->windowTitle()),
                                  receiver->metaObject()->className())));
        return false;
    }

    void Write(const std::string& line) {
        constexpr int kMostLines = 2000;
        try {
            if (m_lines++ == kMostLines) {
                m_lines = 1;
                m_file.SetLength(0);
                m_file.SeekToBegin();
            }
            m_file.Write(line.data(), line.size());
        } catch (const CFileException&) { // a full disk is no reason to disturb the windows
        }
    }

    CFile m_file;
    int m_lines = 0;
};

// Turns null when the application object deletes the log as its child.
QPointer<CEventLog> g_log;

}

void LogEvents() {
    if (g_log) return;
    const CString folder = GetCommonApplicationDataPath();
    CString path;
    // The empty path starts the loop; with eventsLog1.txt there, the next try is eventsLog2.txt.
    for (int n = 1; path.IsEmpty() || fileExists(path); n++) path = FormatString(L"%seventsLog%d.txt", folder, n);
    try {
        g_log = new CEventLog(path);
    } catch (const CFileException&) {
    }
}

void UnlogEvents() { delete g_log; }
