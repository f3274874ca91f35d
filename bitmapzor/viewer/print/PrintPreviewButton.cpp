/*
 * Paints the handler's current preview page into the viewport and turns mouse and wheel into
 * scrolling and zooming. The view is described by the zoom factor and the two scroll bars, from
 * which GetPageRect works out where the page lies, both for painting and for zooming. A change of
 * zoom must be followed by UpdateScrollBars, which adapts the ranges and asks for a repaint.
 */
#include "bitmapzor/viewer/print/PrintPreviewButton.h"

#include "bitmapzor/viewer/print/PrintGenericHandler.h"

#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>

namespace {

constexpr int kInset = 2; // pixels around the page

}

CPrintPreviewButton::CPrintPreviewButton(CPrintGenericHandler* handler) : m_handler(handler) {}

QSize CPrintPreviewButton::GetPageSize() const {
    const CFSize paper = m_handler->GetPaperSize(UNIT_MILLIMETER);
    // Measures the viewport as if there were no scroll bars, so that their coming and going does
    // not alter the fit.
    const QSize room = maximumViewportSize() - 2 * QSize(kInset, kInset);
    // A4 in a room of 400 by 600 becomes 400 by 566, and at zoom 2 it is 800 by 1131. The lower
    // bound of one pixel keeps the page from becoming empty.
    return (QSizeF(paper.cx, paper.cy).scaled(room, Qt::KeepAspectRatio) * m_zoom).toSize().expandedTo({1, 1});
}

QRect CPrintPreviewButton::GetPageRect() const {
    const QSize page = GetPageSize(), free = viewport()->size() - page;
    // A small page is centred. For a page wider than the viewport the free width is negative, so
    // it starts at the inset and the scroll bar shifts it.
    return {QPoint(std::max(free.width() / 2, kInset) - horizontalScrollBar()->value(),
                   std::max(free.height() / 2, kInset) - verticalScrollBar()->value()),
            page};
}

void CPrintPreviewButton::UpdateScrollBars() {
    const QSize room = viewport()->size();
    const QSize excess = m_zoom > 1 ? GetPageSize() + 2 * QSize(kInset, kInset) - room : QSize(0, 0);
    horizontalScrollBar()->setRange(0, std::max(excess.width(), 0));
    horizontalScrollBar()->setPageStep(room.width());
    verticalScrollBar()->setRange(0, std::max(excess.height(), 0));
    verticalScrollBar()->setPageStep(room.height());
    viewport()->setCursor(m_zoom > 1 ? Qt::OpenHandCursor : Qt::ArrowCursor);
    viewport()->update();
}

void CPrintPreviewButton::Zoom(bool in, const QPoint& point) {
    // From 4 one more step in gives 8, and from 1/16 one more step out gives 1/32; there it stops.
    if (in ? m_zoom > 4 : m_zoom < 0.05) return;
    const QRect page = GetPageRect();
    const QPoint onPage(std::clamp(point.x() - page.left(), 0, page.width()),
                        std::clamp(point.y() - page.top(), 0, page.height()));
    const double factor = in ? 2 : 0.5;
    m_zoom *= factor;
    UpdateScrollBars();
    // Brings the chosen point to about the middle of the viewport. The ranges must be updated
    // first, because a scroll bar cuts a value down to its range.
    const QPoint scroll = onPage * factor - viewport()->rect().center();
    horizontalScrollBar()->setValue(scroll.x());
    verticalScrollBar()->setValue(scroll.y());
}

void CPrintPreviewButton::ZoomToFit() {
    m_zoom = 1;
    UpdateScrollBars();
}

void CPrintPreviewButton::paintEvent(QPaintEvent*) {
    QPainter painter(viewport());
    painter.fillRect(viewport()->rect(), QColor(128, 128, 128));
    if (m_handler->IsPrinting() || m_handler->IsFlagSet(PRINT_BLANK_PREVIEW)) return;
    unsigned flags = PAGE_FOR_PREVIEW | PAGE_ALL_DECORATIONS;
    if (m_handler->IsFlagSet(PRINT_HIDE_CLIPPED)) flags &= ~PAGE_MARK_CLIPPED;
    if (m_handler->IsFlagSet(PRINT_HIDE_UNPRINTED)) flags &= ~PAGE_MARK_UNPRINTED;
    // The painter lives only during this call, so the handler must release it again before the
    // end.
    m_handler->SetPreviewDC(&painter, FromQt(viewport()->rect()), FromQt(GetPageRect()), {}, true);
    m_handler->Print(m_handler->GetPreviewDC(), m_handler->GetPreviewPageNbr(), flags, nullptr);
    m_handler->ReleasePreviewDC();
}

void CPrintPreviewButton::mousePressEvent(QMouseEvent* event) { m_dragPoint = event->pos(); }

void CPrintPreviewButton::mouseMoveEvent(QMouseEvent* event) {
    if (!(event->buttons() & Qt::LeftButton)) return;
    // The distance since the last event: 10 pixels to the right lower the scroll value by 10, and
    // the page follows the mouse.
    const QPoint moved = event->pos() - std::exchange(m_dragPoint, event->pos());
    horizontalScrollBar()->setValue(horizontalScrollBar()->value() - moved.x());
    verticalScrollBar()->setValue(verticalScrollBar()->value() - moved.y());
}

void CPrintPreviewButton::wheelEvent(QWheelEvent* event) {
    if (const int delta = event->angleDelta().y()) Zoom(delta > 0, event->position().toPoint());
}
