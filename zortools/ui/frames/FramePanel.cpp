/*
 * Builds a tool panel from a main window whose menu place holds a caption. The caption knows
 * buttons by index: it asks the panel for their number, images and texts, and reports clicks back
 * to `OnPushButton`, all virtual so that derived panels can decide. `Create` must follow
 * construction, since virtual calls from the base constructor would not reach the derived class.
 * Button states live in the caption's `m_states` and so survive when `UpdateButtons` replaces the
 * buttons.
 */
#include "zortools/ui/frames/FramePanel.h"

#include "platform/ui/Controls.h"
#include "platform/ui/Pictures.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/ui/controls/CustomToolTip.h"
#include "zortools/ui/frames/VisualManager.h"
#include "zortools/ui/frames/WindowTools.h"

#include <QEvent>
#include <QHBoxLayout>
#include <QPainter>
#include <QToolBar>
#include <QToolButton>

namespace {

constexpr unsigned kClosePicture = 5001, kCloseText = 5174;
constexpr int kButtonGap = 2, kNameMargin = 5, kTipDelay = 500;

}

CNamedWindow::CNamedWindow(CFramePanel* owner) : QWidget(owner), m_owner(owner), m_toolTip(new CCustomToolTip(this)) {
    m_toolTip->SetDelayTime(kTipDelay);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, kButtonGap, 0);
    row->setSpacing(kButtonGap);
    row->addStretch();
}

// Leaves room for the name without buttons too: a font 16 high gives at least 24.
QSize CNamedWindow::sizeHint() const { return QWidget::sizeHint().expandedTo({0, fontMetrics().height() * 3 / 2}); }

void CNamedWindow::UpdateButtons() {
    for (QToolButton* button : std::exchange(m_buttons, {})) { // one of them may be the caller
        button->hide();
        button->deleteLater();
    }
    // Counting down puts button 0 at the far right: three buttons stand as 2, 1, 0.
    for (int i = m_owner->GetButtonNbr() - 1; i >= 0; i--) {
        const QIcon image = m_owner->LoadButtonBitmap(i);
        if (image.isNull()) continue;
        auto* button = m_buttons[i] = new QToolButton(this);
        button->setIcon(image);
        button->setAccessibleName(ToQString(CleanEnhancedText(m_owner->LoadButtonText(i))));
        button->installEventFilter(this);
        connect(button, &QToolButton::clicked, this, [this, i] {
            // The click has toggled a checkable button; its look goes back to `m_states`, which a
            // click alone does not change.
            ShowState(i);
            m_owner->OnPushButton(i);
        });
        layout()->addWidget(button);
        ShowState(i);
    }
    update();
}

void CNamedWindow::SetButtonState(int button, unsigned state, bool set) {
    m_states[button] = set ? m_states[button] | state : m_states[button] & ~state;
    ShowState(button);
}

void CNamedWindow::ShowState(int index) {
    QToolButton* button = GetButton(index);
    if (!button) return;
    // Comes first, because Qt ignores `setChecked` on a button that is not checkable.
    button->setCheckable(m_states[index] & BUTTON_PRESSED);
    button->setChecked(m_states[index] & BUTTON_PRESSED);
    button->setAutoRaise(!(m_states[index] & BUTTON_HOT));
}

void CNamedWindow::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    CCustomVisualManager::FillReBarPane(&painter, *this, FromQt(rect()));
    // The highest index stands leftmost. With that button at x 180 the name gets 170 pixels from x
    // 5, leaving 5 before the button.
    const int end = m_buttons.isEmpty() ? width() : m_buttons.last()->x();
    const QRect room(kNameMargin, 0, end - 2 * kNameMargin, height());
    QFont bold = font();
    bold.setBold(true);
    painter.setFont(bold);
    painter.setPen(palette().color(QPalette::ButtonText));
    painter.drawText(room, Qt::AlignVCenter | Qt::TextSingleLine,
                     painter.fontMetrics().elidedText(accessibleName(), Qt::ElideRight, room.width()));
}

void CNamedWindow::mouseDoubleClickEvent(QMouseEvent*) { m_owner->OnPushButton(CFramePanel::kCaptionDoubleClick); }

bool CNamedWindow::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::Leave) m_toolTip->Hide();
    if (event->type() != QEvent::Enter) return false;
    // A replaced button awaiting deletion is no longer in the map and yields -1, so it gets no
    // tip.
    if (const int index = m_buttons.key(static_cast<QToolButton*>(watched), -1); index >= 0)
        m_toolTip->SetText(index, m_owner->LoadButtonText(index), false);
    return false;
}

CFramePanel::CFramePanel(QWidget* parent) : QMainWindow(parent), m_caption(new CNamedWindow(this)) {
    // `QMainWindow` makes itself a separate window even with a parent; this embeds it.
    if (parent) setWindowFlags(Qt::Widget);
    setMenuWidget(m_caption);
    setContextMenuPolicy(Qt::NoContextMenu); // Qt's own hides toolbars
}

CFramePanel::~CFramePanel() {
    // Detaches the control, which the base destructor would otherwise delete as a child.
    if (!m_deleteControl) takeCentralWidget();
}

bool CFramePanel::Create() {
    if (!InitControl(kControlId, m_deleteControl)) return false;
    if (GetControl()) SetControlId(GetControl(), kControlId);
    m_caption->UpdateButtons();
    return true;
}

void CFramePanel::AddToolbar(QToolBar* bar) {
    // A bar that `RemoveToolbar` hid still has its area and just needs showing again.
    if (bar->parentWidget() != this || toolBarArea(bar) == Qt::NoToolBarArea) addToolBar(bar);
    bar->setMovable(false);
    bar->show();
}

void CFramePanel::RemoveToolbar(QToolBar* bar) { bar->hide(); }

void CFramePanel::SetName(const CString& name) {
    m_caption->setAccessibleName(ToQString(name));
    m_caption->update();
}

void CFramePanel::InvalidateButton(int button) {
    // An index that had no image has no button here; it takes `UpdateButtons` to add one.
    if (QToolButton* shown = m_caption->GetButton(button)) shown->setIcon(LoadButtonBitmap(button));
}

bool CFramePanel::UpdateWindowsPosition() {
    if (isVisible()) m_caption->UpdateButtons();
    return isVisible();
}

unsigned CFramePanel::GetHelpContext() const { return GetControlHelpContext(this); }

QIcon CFramePanel::LoadButtonBitmap(int) { return LoadPicture(kClosePicture); }
CString CFramePanel::LoadButtonText(int) { return LoadStringW(kCloseText); }

void CFramePanel::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    OnDraw(&painter);
}
