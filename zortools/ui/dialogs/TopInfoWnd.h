#pragma once

#include "zortools/ui/dialogs/ZorDialog.h"

#include <QPointer>
#include <QTimer>

class CFocusKeeper;

/// The window of an operation that runs on the windows' own thread. It shows only when the operation lasts, and never
/// in a silent thread; while it shows, its parent takes no input. The parent does not own it.
class CTopInfoWnd : public CZorDialog {
    Q_OBJECT
public:
    explicit CTopInfoWnd(bool showAtOnce = false);
    ~CTopInfoWnd() override;

    /// Without a parent it belongs to the window in front.
    virtual bool Create(CWnd* parent);
    /// Shows or hides it now, in place of the delayed showing.
    void ShowWindow(bool show);
    /// Lets windows paint, and this one take input. Until it shows, all input waits.
    void PumpMessages();
    void setVisible(bool visible) override;

protected:
    /// Before `Create`: the window's place is kept under this key in the preferences file; with 0 it is centred.
    void SetSettingsKey(uint32_t key) { m_settingsKey = key; }
    void OnDestroy() override;

private:
    void OnDelayOver();

    bool m_showAtOnce;
    bool m_mayShow = false;
    uint32_t m_settingsKey = 0;
    QTimer m_delay;
    QPointer<QWidget> m_parent;
    QPointer<QWidget> m_modalAtStart;
    std::unique_ptr<CFocusKeeper> m_focus;
};
