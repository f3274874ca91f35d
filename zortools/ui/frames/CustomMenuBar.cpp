#include "zortools/ui/frames/CustomMenuBar.h"

#include "zortools/foundation/text/UserTexts.h"
#include "zortools/ui/drawing/EnhancedText.h"
#include "zortools/ui/frames/CustomFrameWnd.h"

#include <QActionEvent>
#include <QHBoxLayout>
#include <QLabel>
#include <QProgressBar>

using namespace std::chrono_literals;

namespace {

constexpr unsigned kDownloadingText = 5202, kAvailableText = 5342, kSetupText = 5343;
constexpr int kNarrowestWithLink = 800;

CUpgradeService* upgradeService = nullptr;

}

CCustomMenuBar::CCustomMenuBar(QWidget* parent)
    : QMenuBar(parent), m_corner(new QWidget), m_link(new QLabel), m_progress(new QProgressBar) {
    setContextMenuPolicy(Qt::PreventContextMenu);
    m_link->setTextFormat(Qt::RichText);
    m_link->installEventFilter(this);
    m_progress->setTextVisible(false);
    m_progress->setFixedSize(fontMetrics().height() * 3, fontMetrics().height() / 2);

    auto* row = new QHBoxLayout(m_corner);
    row->setContentsMargins(0, fontMetrics().descent(), fontMetrics().height(), 0);
    row->addWidget(m_link);
    row->addWidget(m_progress);
    setCornerWidget(m_corner);
    m_corner->hide();

    m_downloadTimer.setSingleShot(true);
    m_downloadTimer.callOnTimeout(this, &CCustomMenuBar::UpdateLink);
}

void CCustomMenuBar::SetMenu(CCustomMenu* menu) {
    if (m_menu) m_menu->removeEventFilter(this);
    clear();
    m_menu = menu;
    if (!menu) return;
    addActions(menu->actions());
    menu->installEventFilter(this);
}

void CCustomMenuBar::SetUpgradeService(CUpgradeService* service) { upgradeService = service; }

bool CCustomMenuBar::eventFilter(QObject* watched, QEvent* event) {
    // The type first: a menu that is being destroyed still gets other events, and is no `CCustomMenu` by then.
    if ((event->type() == QEvent::ActionAdded || event->type() == QEvent::ActionRemoved) && watched == m_menu) {
        const auto* change = static_cast<QActionEvent*>(event);
        if (event->type() == QEvent::ActionAdded)
            insertAction(change->before(), change->action());
        else
            removeAction(change->action());
    } else if (watched == m_link && (event->type() == QEvent::Enter || event->type() == QEvent::Leave)) {
        UpdateLink();
    } else if (watched == m_link && event->type() == QEvent::MouseButtonPress) {
        if (static_cast<QMouseEvent*>(event)->button() == Qt::LeftButton) OnLinkClicked();
        return true;
    }
    return QMenuBar::eventFilter(watched, event);
}

void CCustomMenuBar::paintEvent(QPaintEvent* event) {
    QMenuBar::paintEvent(event);
    if (upgradeService || m_corner->isVisible())
        QMetaObject::invokeMethod(this, &CCustomMenuBar::UpdateLink, Qt::QueuedConnection);
}

void CCustomMenuBar::focusInEvent(QFocusEvent* event) {
    if (CCustomFrameWnd* frame = CCustomFrameWnd::FindFrame(this)) frame->EnterMenuLoop();
    QMenuBar::focusInEvent(event);
}

void CCustomMenuBar::focusOutEvent(QFocusEvent* event) {
    QMenuBar::focusOutEvent(event);
    if (CCustomFrameWnd* frame = CCustomFrameWnd::FindFrame(this)) frame->OnMenuClosing();
}

void CCustomMenuBar::UpdateLink() {
    m_state = upgradeService ? upgradeService->GetState() : UPGRADE_UNKNOWN;
    const bool shown = m_state >= UPGRADE_AVAILABLE && width() >= kNarrowestWithLink;
    const QSize before = m_corner->isHidden() ? QSize() : m_corner->sizeHint();
    if (shown) {
        const bool downloading = m_state == UPGRADE_DOWNLOADING;
        const int percent = downloading ? upgradeService->GetDownloadPercent() : 0;
        CString text = downloading ? FormatString(kDownloadingText, percent)
                                   : LoadStringW(m_state == UPGRADE_AVAILABLE ? kAvailableText : kSetupText);
        if (!downloading && m_link->underMouse()) text = L"<a>" + text + L"</a>";
        m_link->setText(EnhancedTextToHtml(L"<i>" + text + L"</i>", palette().color(QPalette::WindowText)));
        m_link->setCursor(downloading ? Qt::ArrowCursor : Qt::PointingHandCursor);
        m_progress->setVisible(downloading);
        m_progress->setValue(percent);
        if (downloading && !m_downloadTimer.isActive()) m_downloadTimer.start(500ms);
    }
    m_corner->setVisible(shown);
    if (shown && m_corner->sizeHint() != before) setCornerWidget(m_corner); // the bar measures its corner only then
}

void CCustomMenuBar::OnLinkClicked() {
    if (!upgradeService) return;
    if (m_state == UPGRADE_AVAILABLE) upgradeService->ShowDownloadDialog(window());
    if (m_state == UPGRADE_DOWNLOADED) upgradeService->LaunchSetup();
    update();
}
