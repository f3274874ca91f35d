#pragma once

#include "platform/core/Wnd.h"

#include <QMenuBar>
#include <QPointer>
#include <QTimer>

class CCustomMenu;
class QLabel;
class QProgressBar;

enum _ONLINE_UPGRADE {
    UPGRADE_UNKNOWN,
    UPGRADE_CHECK_FAILED,
    UPGRADE_CHECK_DUE,
    UPGRADE_NONE,
    UPGRADE_AVAILABLE,
    UPGRADE_DOWNLOADING,
    UPGRADE_DOWNLOADED,
};

/// What a menu bar needs of the online update.
class CUpgradeService {
public:
    virtual ~CUpgradeService() = default;
    /// Asked at every painting of a bar.
    virtual _ONLINE_UPGRADE GetState() = 0;
    virtual int GetDownloadPercent() = 0;
    virtual void ShowDownloadDialog(CWnd* parent) = 0;
    virtual void LaunchSetup() = 0;
};

/// Shows a frame's main menu as that changes, and at its right end a link to the online update.
class CCustomMenuBar : public QMenuBar {
    Q_OBJECT
public:
    explicit CCustomMenuBar(QWidget* parent = nullptr);

    /// Borrowed; may be null.
    void SetMenu(CCustomMenu* menu);
    /// For all bars. Borrowed; without one they show no link.
    static void SetUpgradeService(CUpgradeService* service);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    void UpdateLink();
    void OnLinkClicked();

    QPointer<CCustomMenu> m_menu;
    QWidget* m_corner;
    QLabel* m_link;
    QProgressBar* m_progress;
    QTimer m_downloadTimer;
    _ONLINE_UPGRADE m_state = UPGRADE_UNKNOWN;
};
