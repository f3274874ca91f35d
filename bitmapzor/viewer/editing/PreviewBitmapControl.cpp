/*
 * Draws a part of an image and, in its place, what a command makes of that part. Moving, zooming
 * or resizing goes through UpdateBitmap, which marks the result out of date, so painting falls
 * back to the plain pixels at once. The schedule's timer later calls Compute, which runs the
 * command on a copy and asks for another paint. Init must have supplied dialog and command before
 * the preview can start.
 */
#include "bitmapzor/viewer/editing/PreviewBitmapControl.h"

#include "bitmapzor/viewer/editing/BitmapCommand.h"
#include "bitmapzor/viewer/editing/BitmapDlg.h"
#include "platform/ui/Pictures.h"

#include <QIcon>
#include <QMouseEvent>
#include <QPainter>

namespace {

// The timer looks every 500 ms, so after a change at the moment of a tick the preview comes at the
// third tick, about 1500 ms later, since 500 and 1000 are still below 1200.
constexpr int kDelay = 1200, kPeriod = 500; // milliseconds
constexpr unsigned kZoomInPicture = 7012, kZoomOutPicture = 7013, kZoomInCursor = 7132, kZoomOutCursor = 7133;

}

CPreviewBitmapControl::CPreviewBitmapControl(QWidget* parent)
    : QWidget(parent), m_schedule([this] { return Compute(), true; }) {
    // Without tracking, Qt sends move events only while a button is down, and the cursor could not
    // change over the zoom icons.
    setMouseTracking(true);
}

void CPreviewBitmapControl::Init(CBitmapDlg* dialog, CBitmapCommand* command, const Bitmap* image) {
    if (!dialog || !command) return;
    m_dialog = dialog;
    m_command = command;
    m_source = CRef<const Bitmap>::Share(image);
    // Forgetting the shown image makes PlaceSource attach again even when the same bitmap is
    // passed in.
    m_shown = {};
    PlaceSource();
    EnablePreview(true);
}

void CPreviewBitmapControl::PlaceSource() {
    CRef<const Bitmap> shown = m_source;
    if (shown && ShowsWholeImage()) {
        // The reduction works on a copy, so the source keeps its pixels; if resizing fails, the
        // source itself is shown.
        CRef<Bitmap> reduced(m_source->Copy());
        if (reduced->Resize(width(), height(), true)) shown = reduced;
    }
    if (!shown || shown != m_shown) m_original.Attach(shown.Get(), false, false);
    m_shown = shown;
    m_coord.Init(this, {m_original.GetWidth(), m_original.GetHeight()});
    const float zoom = m_coord.GetZoom();
    // Half of what does not fit goes to each side: 400 pixels at zoom 1 in a width of 240 give a
    // scroll position of 80. Scroll takes a distance, hence the subtraction of the present
    // position.
    const CSize centred((int(m_original.GetWidth() * zoom) - width()) / 2,
                        (int(m_original.GetHeight() * zoom) - height()) / 2);
    m_coord.Scroll(centred - m_coord.GetScrollPos());
    UpdateBitmap();
}

void CPreviewBitmapControl::EnablePreview(bool on) {
    if (!on || !m_command) return m_schedule.Stop();
    m_schedule.Start(m_command->GetCustomData(), kDelay, kPeriod);
    // The schedule starts with the command's stored values; the dialog then writes its own over
    // them.
    ParametersModified();
    update();
}

void CPreviewBitmapControl::ParametersModified() {
    if (m_dialog) m_schedule.Modify([this](CCustomData& parameters) { m_dialog->SaveData(parameters); });
}

void CPreviewBitmapControl::UpdateBitmap() {
    InvalidatePreview();
    update();
}

void CPreviewBitmapControl::Compute() {
    if (!m_shown) return;
    CRef<Bitmap> part(m_shown->Copy());
    // The size keys go into a copy, so they never enter the schedule's comparison of parameters.
    CCustomData parameters = m_schedule.GetParameters();
    if (ShowsWholeImage()) {
        parameters.SetInt(kFullWidthKey, m_source->GetWidth());
        parameters.SetInt(kFullHeightKey, m_source->GetHeight());
    } else {
        CRect visible, page;
        m_coord.GetVisDoc(visible);
        m_coord.GetVisClient(page, false);
        // The command gets just the visible pixels, already at their size on screen.
        if (!part->Crop(visible, 0) || !part->FastZoom(page.Width(), page.Height(), false)) return;
    }
    const bool done = m_command->ComputePreview(part, parameters) == COMMAND_DONE;
    m_result.Attach(done ? part.Get() : nullptr, false, false);
    update();
}

void CPreviewBitmapControl::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), palette().button());
    CRect visible, page;
    m_coord.GetVisDoc(visible);
    m_coord.GetVisClient(page, false);
    if (m_schedule.IsOutOfDate() || !m_result.GetWidth())
        m_original.DrawInViewport(&painter, visible, page, m_coord.GetZoom() > 1 ? unsigned(DRAW_FAST) : 0);
    else
        m_result.DrawToFit(&painter, page, DRAW_KEEP_ASPECT | DRAW_CENTER);
    if (ShowsWholeImage()) return;
    LoadPicture(kZoomInPicture).paint(&painter, ToQt(GetZoomInRect()));
    LoadPicture(kZoomOutPicture).paint(&painter, ToQt(GetZoomOutRect()));
}

void CPreviewBitmapControl::resizeEvent(QResizeEvent*) { PlaceSource(); }

void CPreviewBitmapControl::mousePressEvent(QMouseEvent* event) {
    if (ShowsWholeImage() || event->button() != Qt::LeftButton) return;
    const CPoint point = FromQt(event->pos());
    const bool in = GetZoomInRect().PtInRect(point);
    if (!in && !GetZoomOutRect().PtInRect(point))
        m_dragPoint = point;
    else if (m_coord.Zoom(in))
        UpdateBitmap();
}

void CPreviewBitmapControl::mouseMoveEvent(QMouseEvent* event) {
    if (ShowsWholeImage()) return;
    const CPoint point = FromQt(event->pos());
    if (m_dragPoint) {
        // The drag point moves on with each event, so each step counts once: from x = 100 to 90
        // scrolls by 10, and the image follows the pointer.
        if (m_coord.Scroll(*std::exchange(m_dragPoint, point) - point)) UpdateBitmap();
    } else if (const bool in = GetZoomInRect().PtInRect(point); in || GetZoomOutRect().PtInRect(point)) {
        setCursor(QCursor(QPixmap::fromImage(RenderPicture(in ? kZoomInCursor : kZoomOutCursor))));
    } else {
        setCursor(Qt::OpenHandCursor);
    }
}
