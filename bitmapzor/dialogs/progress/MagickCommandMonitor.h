#pragma once

#include "platform/core/Text.h"
#include "platform/core/Wnd.h"

#include <QDialog>

class Bitmap;
class QLabel;
class QProgressBar;

// The window that shows how far a command on pictures is, and in which Escape stops it. There is at most one; these
// functions belong to the thread of the windows, and all but the first do nothing without it.

/// Opens it over the parent, whose frame is locked meanwhile, and makes it the thread's progress handler. Ignored while
/// it is open.
void StartMagickCommandMonitor(const CString& commandName, CWnd* parent);
void StopMagickCommandMonitor();
/// Names the layer that is being computed; -1 names none.
void SetMagickCommandMonitorLayer(int layer, const Bitmap* bitmap = nullptr);
/// A moving bar instead of a percentage.
void SetMagickCommandMonitorIndeterminate(bool on);
/// The handler. It lets the windows work, and answers false once the user has cancelled.
bool MagickCommandMonitorProgress(const char* text, int64_t offset, uint64_t span, void* clientData);

class CMagickCommandMonitorHandler : public QDialog {
    Q_OBJECT

public:
    enum Control { kProgressBar = 7129, kStatusLine = 7130 };

    CMagickCommandMonitorHandler(const CString& commandName, CWnd* parent);

    void SetLayer(int layer) { m_layer = layer; }
    void SetIndeterminate(bool on);
    void SetProgress(int percent, const CString& step);
    /// Delivers the waiting events; true once the user has cancelled.
    bool PumpMessages();
    /// Notes the wish, and leaves the window open.
    void reject() override { m_cancelled = true; }

private:
    QLabel* m_status = nullptr;
    QProgressBar* m_bar = nullptr;
    int m_layer = -1;
    bool m_cancelled = false;
};
