/*
 * Makes a split button of Qt's tool button: a press on the arrow or the Down key only notifies the
 * parent, and other input keeps Qt's handling. The button looks pressed until the parent's handler
 * returns.
 */
#include "zortools/ui/controls/CustomArrowButton.h"

#include "platform/ui/Controls.h"
#include "platform/ui/QtText.h"

#include <QKeyEvent>
#include <QPointer>
#include <QStyleOptionToolButton>

CCustomArrowButton::CCustomArrowButton(const UiText& text, QWidget* parent) : QToolButton(parent) {
    setText(ToQString(text));
    setPopupMode(MenuButtonPopup);
    setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    setFocusPolicy(Qt::StrongFocus);
}

void CCustomArrowButton::OnShowMenu() {
    // A menu run by the handler still lets events through, so a second press can arrive meanwhile;
    // it is dropped.
    if (m_active) return;
    // The handler may delete this button, and then no member may be touched after the
    // notification.
    const QPointer<CCustomArrowButton> alive = this;
    setDown(m_active = true);
    NotifyParent(this, BN_ARROW);
    if (alive) setDown(m_active = false);
}

void CCustomArrowButton::mousePressEvent(QMouseEvent* event) {
    QStyleOptionToolButton option;
    initStyleOption(&option);
    const QRect arrow = style()->subControlRect(QStyle::CC_ToolButton, &option, QStyle::SC_ToolButtonMenu, this);
    if (event->button() == Qt::LeftButton && arrow.contains(event->pos()))
        OnShowMenu();
    else
        QToolButton::mousePressEvent(event);
}

void CCustomArrowButton::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Down)
        OnShowMenu();
    else
        QToolButton::keyPressEvent(event);
}
