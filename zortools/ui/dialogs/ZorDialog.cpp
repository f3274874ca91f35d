/*
 * Joins a Qt dialog to the start-up and shut-down of `CDefaultDlg`, for modal, modeless and panel
 * use. Each way in goes through `StartUp`, and each end through `done`, which shuts down before Qt
 * hides the window and calls `OnDestroy` last.
 */
#include "zortools/ui/dialogs/ZorDialog.h"

#include "platform/ui/Windows.h"

#include <QKeyEvent>
#include <QScrollArea>
#include <QScrollBar>

CZorDialog::CZorDialog(CCustomData* data, CWnd* parent) : QDialog(parent) { SetDialog(this, data); }

int CZorDialog::DoModal() {
    SetFlags(DLG_MODAL, true);
    StartUp();
    const int answer = IsCreated() ? RunModal(*this) : result(); // its start-up may have ended it
    return answer == Rejected ? IDCANCEL : answer;               // the application ends
}

bool CZorDialog::Create() {
    StartUp();
    if (IsCreated()) show();
    return IsCreated();
}

bool CZorDialog::CreatePanel(CWnd* parent) {
    setParent(parent, Qt::Widget);
    return Create();
}

QScrollArea* CZorDialog::CreateScrollingPanel(CWnd* parent) {
    auto* area = new QScrollArea(parent);
    area->setFrameShape(QFrame::NoFrame);
    area->setFocusPolicy(Qt::NoFocus);
    area->setWidgetResizable(true);
    SetFlags(DLG_FILL_PARENT, true);
    setAttribute(Qt::WA_Hover);
    CreatePanel(area->viewport());
    area->setWidget(this);
    // The bar's width is added so that it doesn't cover the controls when it appears.
    area->setMinimumWidth(minimumSizeHint().width() + area->verticalScrollBar()->sizeHint().width());
    return area;
}

void CZorDialog::setVisible(bool visible) {
    if (visible) StartUp();
    // `QDialog` adds the handling of a window of its own, which a panel inside another window must
    // not get.
    isWindow() ? QDialog::setVisible(visible) : QWidget::setVisible(visible);
}

void CZorDialog::done(int result) {
    const bool created = IsCreated();
    ShutDown();
    // Slots that run on Qt's `finished` signal may delete the dialog, so members are touched
    // afterwards only if it still lives.
    const QPointer<CZorDialog> alive = this;
    QDialog::done(result);
    if (alive && created) OnDestroy();
}

void CZorDialog::keyPressEvent(QKeyEvent* event) {
    const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    // A panel handles Enter only if it has an OK button. Escape goes on to the surrounding window,
    // since `QDialog` would reject just the panel.
    if (isWindow() || (enter && GetDlgItem(IDOK)))
        QDialog::keyPressEvent(event);
    else
        event->ignore(); // for the window around the panel
}
