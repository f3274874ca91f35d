/*
 * Paints a document area and turns Qt mouse events into calls on the frame's command manager. A
 * button event goes through `Dispatch`, which picks the manager's handler for that button, and the
 * answer decides whether a right click still opens the menu. Press and release share
 * `m_swallowedButtons`, so that a click which merely activated the window or met an open menu
 * stays hidden from the commands as a whole. Without a frame the view paints its background and
 * passes nothing on.
 */
#include "bitmapzor/commands/frame/CommandView.h"

#include "bitmapzor/commands/Texts.h"
#include "bitmapzor/commands/bars/CommandMenu.h"
#include "bitmapzor/commands/frame/CommandFrameWnd.h"
#include "bitmapzor/dialogs/display/QtImage.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/ui/frames/WindowTools.h"

#include <QGuiApplication>
#include <QMouseEvent>
#include <QPainter>

namespace {

// `buttons()` holds what is still down after the event, so the flags of a release lack the button
// that was let go.
unsigned GetMouseKeyFlags(const QSinglePointEvent& event) {
    unsigned flags = 0;
    if (event.buttons() & Qt::LeftButton) flags |= MK_LBUTTON;
    if (event.buttons() & Qt::RightButton) flags |= MK_RBUTTON;
    if (event.buttons() & Qt::MiddleButton) flags |= MK_MBUTTON;
    if (event.modifiers() & Qt::ShiftModifier) flags |= MK_SHIFT;
    if (event.modifiers() & Qt::ControlModifier) flags |= MK_CONTROL;
    return flags;
}

CPoint GetPoint(const QSinglePointEvent& event) { return FromQt(event.position().toPoint()); }

using ButtonHandler = bool (CCommandMgr::*)(unsigned, const CPoint&);

// False means that nobody used the event: the button has no handler, or the handler said so.
// `used` starts as true, so a handler that `RunGuarded` cuts short counts as having used the
// event, and no context menu follows.
bool Dispatch(CCommandFrameWnd& frame, const QMouseEvent& event, ButtonHandler left, ButtonHandler right,
              ButtonHandler middle) {
    const ButtonHandler handler = event.button() == Qt::LeftButton     ? left
                                  : event.button() == Qt::RightButton  ? right
                                  : event.button() == Qt::MiddleButton ? middle
                                                                       : nullptr;
    if (!handler) return false;
    bool used = true;
    RunGuarded([&] { used = (frame.GetCommands().*handler)(GetMouseKeyFlags(event), GetPoint(event)); });
    return used;
}

}

CCommandView::CCommandView(QWidget* parent) : QAbstractScrollArea(parent) {
    setAccessibleName(ToQString(LoadStringW(CommandText::kDocument)));
    setFrameShape(NoFrame);
    setContextMenuPolicy(Qt::PreventContextMenu); // the right button is the commands' first
    // Without tracking, Qt reports moves only while a button is down, and the commands could not
    // set the cursor or follow the pointer. The viewport is a widget of its own and needs it too.
    setMouseTracking(true);
    viewport()->setMouseTracking(true);
}

void CCommandView::SetBackgroundColor(COLORREF color) {
    m_background = color;
    viewport()->update();
}

// Null closes the tool only if this view had started one, so repeated calls with null do nothing.
void CCommandView::SetVolatileCommand(CZorCommand* command) {
    if (!m_frame) return;
    const bool wasRunning = std::exchange(m_runsVolatileCommand, command != nullptr);
    if (command)
        m_frame->RunCommand(command, OPEN_VOLATILE);
    else if (wasRunning)
        m_frame->GetCommands().CloseVolatileCommand();
}

void CCommandView::OnDraw(CDC* dc) {
    if (m_frame) m_frame->GetCommands().OnDraw(dc);
}

void CCommandView::OnEraseBkgnd(CDC* dc) {
    dc->fillRect(viewport()->rect(), ToQColor(m_background));
    if (m_frame) m_frame->GetCommands().OnEraseBkgnd(dc);
}

void CCommandView::paintEvent(QPaintEvent*) {
    QPainter painter(viewport());
    OnEraseBkgnd(&painter);
    OnDraw(&painter);
}

// Goes through `OnDraw` but not `OnEraseBkgnd`, so what commands add to the background on screen
// is absent here. An empty size gives a null reference.
CRef<rgbBitmap> CCommandView::DrawInBitmap(const CSize& size) {
    QImage image(ToQt(size), QImage::Format_RGB32);
    if (image.isNull()) return {};
    image.fill(ToQColor(m_background));
    QPainter painter(&image);
    OnDraw(&painter);
    // The painter must let go of the image before its pixels are read.
    painter.end();
    return CRef(static_cast<rgbBitmap*>(FromQImage(image, BITMAP_RGB)));
}

bool CCommandView::event(QEvent* event) {
    if (event->type() == QEvent::WindowActivate) m_sinceActivation.start();
    return QAbstractScrollArea::event(event);
}

/// Desktops activate a window first and deliver the click that did it right after.
bool CCommandView::IsActivatingClick() {
    constexpr int kDeliveryMilliseconds = 100;
    // A press 40 ms after the activation counts as the click that caused it, one after 150 ms
    // doesn't.
    const bool justActivated = m_sinceActivation.isValid() && !m_sinceActivation.hasExpired(kDeliveryMilliseconds);
    // The activation is used up by the first press, or a quick second click would be taken for an
    // activating one too.
    m_sinceActivation.invalidate();
    return justActivated || !isActiveWindow();
}

void CCommandView::mousePressEvent(QMouseEvent* event) {
    if (!m_frame) return;
    // With a menu open the activation isn't even looked at. Otherwise an activating click is
    // swallowed unless `OnMouseActivate` lets it through.
    const bool swallowed =
        m_frame->IsMenuOpen() || (IsActivatingClick() && !m_frame->GetCommands().OnMouseActivate(event->button()));
    // Kept for each button, so that the release that belongs to a swallowed press is swallowed as
    // well.
    m_swallowedButtons.setFlag(event->button(), swallowed);
    if (!swallowed)
        Dispatch(*m_frame, *event, &CCommandMgr::OnLButtonDown, &CCommandMgr::OnRButtonDown,
                 &CCommandMgr::OnMButtonDown);
}

void CCommandView::mouseReleaseEvent(QMouseEvent* event) {
    const bool swallowed = m_swallowedButtons & event->button();
    // Cleared before the early return, or a later release of this button would be lost.
    m_swallowedButtons.setFlag(event->button(), false);
    if (!m_frame || swallowed) return;
    const bool used =
        Dispatch(*m_frame, *event, &CCommandMgr::OnLButtonUp, &CCommandMgr::OnRButtonUp, &CCommandMgr::OnMButtonUp);
    if (!used && event->button() == Qt::RightButton && m_frame->GetCommands().IsStaticClick())
        ShowContextMenu(event->globalPosition().toPoint());
}

// Qt sends this in place of the second press, and a normal release follows it.
void CCommandView::mouseDoubleClickEvent(QMouseEvent* event) {
    if (!m_frame) return;
    Dispatch(*m_frame, *event, &CCommandMgr::OnLButtonDblClk, &CCommandMgr::OnRButtonDblClk,
             &CCommandMgr::OnMButtonDblClk);
}

void CCommandView::mouseMoveEvent(QMouseEvent* event) {
    if (!m_frame) return;
    CCommandMgr& commands = m_frame->GetCommands();
    const bool showsWaitCursor = QGuiApplication::overrideCursor();
    // An override cursor hides the widget's own, so the commands aren't asked while one is set.
    // When none of them sets a cursor, the one left by an earlier move is removed.
    if (!showsWaitCursor && !commands.SetCursor(FromQt(event->globalPosition().toPoint()))) viewport()->unsetCursor();
    commands.OnMouseMove(GetMouseKeyFlags(*event), GetPoint(*event));
}

void CCommandView::wheelEvent(QWheelEvent* event) {
    if (m_frame)
        m_frame->GetCommands().OnMouseWheel(GetMouseKeyFlags(*event), event->angleDelta().y(), GetPoint(*event));
    // The scroll area gets the event in either case, whatever the commands did with it.
    QAbstractScrollArea::wheelEvent(event);
}

// Needs a frame, which the caller has checked. The popup offers the submenus of the main menu;
// plain entries of the menu bar are left out.
void CCommandView::ShowContextMenu(const QPoint& screenPoint) {
    const CCommandMenu* mainMenu = m_frame->GetMenu();
    if (!mainMenu) return;
    CCommandMenu popup;
    for (QAction* item : mainMenu->actions())
        if (item->menu()) popup.addAction(item); // borrowed
    if (!popup.isEmpty()) popup.TrackPopupMenu(FromQt(screenPoint), m_frame);
}
