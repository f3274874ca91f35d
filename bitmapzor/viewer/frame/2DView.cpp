/*
 * Draws the viewer's picture and turns scroll bars, wheel, keys and right clicks into movement,
 * zoom, temporary tools and a menu. The coordinate object holds zoom and scroll position, and
 * SetBitmap starts it afresh with the size of the new picture. Moves by the user pass through
 * OnUserMovedPicture, which ends automatic fitting and switches to rough drawing for a while.
 */
#include "bitmapzor/viewer/frame/2DView.h"

#include "bitmapzor/commands/bars/CommandMenu.h"
#include "bitmapzor/dialogs/display/NTBitmap.h"
#include "bitmapzor/viewer/commands/ViewerCommand.h"
#include "bitmapzor/viewer/frame/2DFrameViewer.h"
#include "platform/core/VirtualKeys.h"
#include "zortools/ui/frames/WindowTools.h"

#include <QApplication>
#include <QScrollBar>
#include <QWheelEvent>
#include <cmath>
#include <tuple>

C2DView::C2DView(QWidget* parent) : CCommandView(parent) {
    constexpr int kKeyPeriod = 200; // milliseconds
    m_coord.Init(this, {});
    for (QScrollBar* bar : {horizontalScrollBar(), verticalScrollBar()})
        connect(bar, &QScrollBar::actionTriggered, this, [this, bar] {
            // Qt emits actionTriggered when the slider position is already new but the value still
            // old, so a difference means that the user's action really moves the picture.
            if (bar->sliderPosition() != bar->value()) OnUserMovedPicture();
        });
    m_keyTimer.callOnTimeout(this, [this] {
        // The keyboard is polled, so Shift or Space held in another window must not change the
        // tool here.
        if (QApplication::activeWindow() == window()) SetFastKeyCommand();
    });
    m_keyTimer.start(kKeyPeriod);
}

C2DView::~C2DView() = default;

C2DFrameViewer* C2DView::Get2DFrame() const { return qobject_cast<C2DFrameViewer*>(GetFrame()); }

void C2DView::SetBitmap(NTBitmap* picture, bool owned) {
    // If the picture already owned is passed again, releasing it first keeps the reset below from
    // deleting it. Passed as not owned, it then belongs to the caller.
    if (picture == m_ownedPicture.get()) std::ignore = m_ownedPicture.release();
    m_ownedPicture.reset(owned ? picture : nullptr);
    m_picture = picture;
    m_coord.Init(this, picture ? CSize(picture->GetWidth(), picture->GetHeight()) : CSize());
}

CZorCoord& C2DView::GetCoord(bool toChange) {
    if (toChange && Get2DFrame()) Get2DFrame()->SetSettingsFlag(SETTINGS_FIT_IN_FORCE, false);
    return m_coord;
}

bool C2DView::GetMouseCoord(CPoint& point) const {
    point = FromQt(viewport()->mapFromGlobal(QCursor::pos()));
    return m_coord.ClientToDoc(point);
}

void C2DView::OnUserMovedPicture() {
    C2DFrameViewer* frame = Get2DFrame();
    if (!frame) return;
    frame->SetSettingsFlag(SETTINGS_FIT_IN_FORCE, false);
    frame->SetFastDrawMode();
    frame->RedrawZoomFactor();
}

bool C2DView::Scroll(const CSize& offset) {
    const bool moved = m_coord.Scroll(offset);
    if (moved) OnUserMovedPicture();
    return moved;
}

bool C2DView::SetZoom(float zoom) {
    const bool changed = GetCoord(true).SetZoom(zoom, false);
    if (changed) OnUserMovedPicture();
    return changed;
}

// Keeps the picture point under the pointer in place. A point 100 from the page's corner at scroll
// position 50 lies at 150; going from zoom 1 to 2 moves it to 300, so the scroll position has to
// become 200.
bool C2DView::ZoomAt(const CPoint& point, bool in) {
    const auto fromCorner = [&] {
        CRect page;
        m_coord.GetVisClient(page, false);
        return point - page.TopLeft() + m_coord.GetScrollPos();
    };
    const CSize before = fromCorner();
    const float formerZoom = GetZoom();
    if (!SetZoom(m_coord.GetDefaultRatio(in))) return false;
    const double factor = double(GetZoom()) / formerZoom;
    // Measured again, since the zoom may have moved both the page's corner and the scroll
    // position.
    m_coord.Scroll(CSize(int(std::lround(before.cx * factor)), int(std::lround(before.cy * factor))) - fromCorner());
    return true;
}

void C2DView::OnSize() {
    m_coord.ClientSizeChange(FromQt(viewport()->size()));
    C2DFrameViewer* frame = Get2DFrame();
    if (!frame) return;
    // While the frame is being resized, a picture that fits entirely takes up automatic fitting
    // again.
    if (frame->IsSettingsFlagSet(SETTINGS_SIZING) && !CanScroll()) frame->SetSettingsFlag(SETTINGS_FIT_IN_FORCE, true);
    // IsSettingsFlagSet wants both bits, so a user who has zoomed or scrolled keeps that zoom.
    if (frame->IsSettingsFlagSet(SETTINGS_AUTO_FIT | SETTINGS_FIT_IN_FORCE))
        frame->AutoZoom(frame->IsSettingsFlagSet(SETTINGS_FIT_ENLARGES));
    frame->AdjustVideoSize();
}

void C2DView::OnDraw(CDC* dc) {
    if (const C2DFrameViewer* frame = Get2DFrame(); frame && m_picture) {
        CRect visible, page;
        m_coord.GetVisDoc(visible);
        m_coord.GetVisPage(page);
        // Takes the scroll position off, which turns page coordinates into those of the viewport.
        page.OffsetRect(-m_coord.GetScrollPos());
        unsigned flags = frame->IsAlphaChannelShown() ? DRAW_BLEND | DRAW_CHECKERBOARD : 0;
        if (frame->IsFastDrawMode() || GetZoom() > 1) flags |= DRAW_FAST;
        m_picture->DrawInViewport(dc, visible, page, flags);
    }
    CCommandView::OnDraw(dc);
}

void C2DView::SetFastKeyCommand() {
    C2DFrameViewer* frame = Get2DFrame();
    if (!frame || frame->IsPlayingVideo() || frame->IsMenuOpen() || frame->GetCommands().IsFlagSet(MANAGER_APPLYING))
        return;
    CZorCommand* tool = nullptr;
    // Shift goes before Space. With neither down the tool stays null, and that is what is compared
    // and passed on.
    if (IsKeyDown(VK_SHIFT) && !frame->IsSettingsFlagSet(SETTINGS_NO_SHIFT_ZOOM))
        tool = frame->FindCommand(ViewerCommand::kZoom);
    else if (IsKeyDown(VK_SPACE))
        tool = frame->FindCommand(ViewerCommand::kMove);
    if (tool != frame->GetCurrentCommand()) SetVolatileCommand(tool);
}

void C2DView::wheelEvent(QWheelEvent* event) {
    OnMouseWheel(FromQt(event->position().toPoint()), event->angleDelta().y());
}

bool C2DView::OnMouseWheel(const CPoint& point, int delta) {
    m_wheelRest += delta;
    // Small deltas add up until they make a step of 120: three of 50 zoom once at 150. The sum
    // then returns to 0, so the surplus 30 is dropped, and one large delta still gives a single
    // step.
    if (std::abs(m_wheelRest) >= QWheelEvent::DefaultDeltasPerStep) ZoomAt(point, std::exchange(m_wheelRest, 0) > 0);
    return true;
}

void C2DView::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() != Qt::RightButton || !GetFrame()) return CCommandView::mouseReleaseEvent(event);
    // The commands hear of the released button before the menu opens.
    GetFrame()->GetCommands().OnRButtonUp(0, FromQt(event->pos()));
    DisplayMenu();
}

void C2DView::DisplayMenu() {
    // The menu bar object is owned here and freed on return; what pops up is the submenu of its
    // first entry.
    const std::unique_ptr<CCommandMenu> menu(GetMenu());
    if (!menu || menu->isEmpty()) return;
    if (auto* popup = qobject_cast<CCustomMenu*>(menu->actions().front()->menu()))
        popup->TrackPopupMenu(FromQt(QCursor::pos()), GetFrame());
}
