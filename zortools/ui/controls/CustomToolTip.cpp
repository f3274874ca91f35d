/*
 * Shows a text beside the pointer once it has rested, and removes it when the pointer moves on.
 * The setters store the content under an id, Announce marks it as pending and starts a timer, and
 * FollowPointer decides at each tick whether to show, keep or remove the window. If controls are
 * to be watched, a second timer looks up the text of the control under the pointer. DrawContent
 * both measures and paints, so that the window's size matches what is drawn in it.
 */
#include "zortools/ui/controls/CustomToolTip.h"

#include "platform/core/Settings.h"
#include "platform/core/TextTable.h"
#include "platform/ui/Controls.h"
#include "zortools/ui/controls/richedit/Rtf.h"
#include "zortools/ui/drawing/EnhancedText.h"
#include "zortools/ui/drawing/Screens.h"
#include "zortools/ui/frames/CustomFrameWnd.h"
#include "zortools/ui/frames/WindowTools.h"

#include <QAbstractTextDocumentLayout>
#include <QApplication>
#include <QPainter>
#include <QTextDocument>
#include <QToolTip>
#include <QtMath>

using namespace std::chrono_literals;

namespace {

constexpr wchar_t kSection[] = L"setting", kShowTooltips[] = L"showTooltips";
constexpr int kPadding = 4, kTitleGap = 8, kCornerRadius = 2;

CCustomToolTip::Callback globalCallback = nullptr;

/// Under X11 a see-through window may turn out black; where it would not, the desktop adds a shadow of its own.
int GetShadowDepth() { return QGuiApplication::platformName() == "xcb" ? 0 : 5; }

// Compares squares and so needs no root: an offset of (6, 8) gives 100 and is near, (8, 8) gives
// 128 and is not.
bool IsNear(const QPoint& a, const QPoint& b) { return QPoint::dotProduct(a - b, a - b) <= 10 * 10; }

QRect GetScreenArea(const QWidget& widget) { return {widget.mapToGlobal(QPoint()), widget.size()}; }

void DrawShadow(QPainter& painter, const QRect& box) {
    const int depth = GetShadowDepth();
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(0, 0, 0, 16));
    // Each layer is one pixel smaller on every side than the one before, and the faint fills add
    // up. The shadow is thus darkest inside and fades outwards; at depth 0 nothing is drawn.
    for (int i = 0; i < depth; i++)
        painter.drawRoundedRect(box.translated(depth, depth).adjusted(i, i, -i, -i), depth, depth);
}

}

CCustomToolTip::CCustomToolTip(CWnd* owner, unsigned flags) : QWidget(owner, Qt::ToolTip) {
    setAttribute(Qt::WA_ShowWithoutActivating);
    setAttribute(Qt::WA_TranslucentBackground, GetShadowDepth() > 0);
    m_pointerTimer.callOnTimeout(this, &CCustomToolTip::FollowPointer);
    m_watchTimer.callOnTimeout(this, &CCustomToolTip::WatchControls);
    Create(owner, flags);
}

bool CCustomToolTip::Create(CWnd* owner, unsigned flags) {
    // Without an owner no timer ever starts, as Announce then keeps nothing pending either. The
    // timer handlers can therefore use parentWidget() without a test.
    if (!owner) return false;
    setParent(owner, Qt::ToolTip);
    m_flags = flags;
    if (flags & TOOLTIP_WATCH_CONTROLS) m_watchTimer.start(500ms);
    if ((flags & TOOLTIP_RICH_TEXT) && !m_richText) m_richText = new QTextDocument(this);
    return true;
}

void CCustomToolTip::SetText(unsigned id, CString title, CString body) {
    // Callers can repeat the same id without restarting the wait. It also means that another text
    // under that id is ignored until Hide has reset the id.
    if (id == m_id) return;
    if (globalCallback) globalCallback(id, title, body);
    m_id = id;
    m_title = title;
    m_body = body;
    Announce(!title.IsEmpty() || !body.IsEmpty());
}

void CCustomToolTip::Split(unsigned id, const CString& text, bool boldTitle) {
    const CString lineBreak = L"<br>";
    // Only the first break counts. In "Name<br>Details" it is at 4, so the title is "Name" and the
    // body starts at 4 + 4 = 8. Without a break the whole text is the body.
    const int at = text.Find(lineBreak);
    const CString title = text.Left(at);
    SetText(id, boldTitle && at > 0 ? L"<b>" + title + L"</b>" : title,
            at < 0 ? text : text.Mid(at + lineBreak.GetLength()));
}

void CCustomToolTip::SetText(unsigned textId, bool boldTitle) {
    if (const wchar_t* text = textId ? FindText(textId) : nullptr) Split(textId, text, boldTitle);
}

void CCustomToolTip::SetRTFText(unsigned id, const CStringA& rtf) {
    if (id == m_id || !m_richText) return;
    m_id = id;
    // DrawContent turns to the rich text only if both of these are empty.
    m_title = m_body = CString();
    ReadRtf(rtf, *m_richText);
    Announce(!m_richText->isEmpty());
}

void CCustomToolTip::Announce(bool hasContent) {
    // A tip that is already visible stays up here when new content is pending; FollowPointer
    // exchanges it at its next tick.
    m_pending = hasContent && parentWidget();
    if (!m_pending) return RemoveTooltip();
    m_restPoint = QCursor::pos();
    m_resting.start();
    m_pointerTimer.start(200ms);
}

void CCustomToolTip::Hide() {
    // Forgetting the id lets the same text be announced again. RemoveTooltip keeps the id, so a
    // tip that has gone away doesn't return for a repeated call.
    m_id = kNoText;
    m_pending = false;
    RemoveTooltip();
}

void CCustomToolTip::RemoveTooltip() { hide(); }

void CCustomToolTip::SetGlobalCallback(Callback callback) { globalCallback = callback; }
bool CCustomToolTip::IsTooltipsEnabled() { return GetProfileInt(kSection, kShowTooltips, 1); }
void CCustomToolTip::EnableTooltips(bool enable) { WriteProfileInt(kSection, kShowTooltips, enable); }

void CCustomToolTip::WatchControls() {
    if (!parentWidget()->isVisible()) return;
    // Climbs from the widget under the pointer to the nearest one with an id, so that an inner
    // part of a control brings up the control's text. The owner itself and anything outside it
    // count as no control.
    QWidget* control = GetCursorWnd(false);
    if (!parentWidget()->isAncestorOf(control)) control = nullptr;
    while (control && control != parentWidget() && !GetControlId(control)) control = control->parentWidget();
    if (control == parentWidget()) control = nullptr;
    // Without this the tip would be hidden and announced anew at every tick.
    if (control == m_watchedControl) return;

    m_watchedControl = control;
    Hide(); // a control without a text must not inherit its neighbour's
    if (control) SetText(GetControlId(control), false);
}

bool CCustomToolTip::IsOwnerInFront() const {
    const CCustomFrameWnd* frame = CCustomFrameWnd::FindFrame(parentWidget());
    return !(frame && frame->IsMenuOpen()) && parentWidget()->isVisible() && parentWidget()->isActiveWindow();
}

void CCustomToolTip::FollowPointer() {
    // The timer runs only while there is something to show or to remove; Announce starts it again.
    if (!isVisible() && (!m_pending || !IsTooltipsEnabled())) return m_pointerTimer.stop();
    // Leaves m_pending alone, so a text that is still waiting can appear once the owner is in
    // front again.
    if (!IsOwnerInFront()) return RemoveTooltip();

    const QPoint pointer = QCursor::pos();
    // Small movements still count as resting; a larger one starts the wait anew from the new
    // place.
    if (!IsNear(pointer, m_restPoint)) {
        m_restPoint = pointer;
        m_resting.start();
    }
    // The watch timer is slower than this one, so the pointer may have left the watched control
    // without its having noticed yet.
    const bool onControl = !(m_flags & TOOLTIP_WATCH_CONTROLS) || IsDescendant(m_watchedControl, GetCursorWnd(false));
    if (!m_pending) {
        // The window includes the shadow at its right and bottom, which isn't part of the box. The
        // tip goes when the pointer enters the box or gets more than 10 pixels away from where it
        // was shown.
        const QRect box = geometry().adjusted(0, 0, -GetShadowDepth(), -GetShadowDepth());
        if (box.contains(pointer) || !IsNear(pointer, m_shownAt)) RemoveTooltip();
    } else if (isVisible() || (onControl && m_resting.elapsed() >= m_delay)) {
        // A visible tip gives way to the next text at once, while a first one waits for m_delay.
        // If the pointer has left the owner by then, the text is dropped.
        m_pending = false;
        if (GetScreenArea(*parentWidget()).contains(pointer)) ShowAt(pointer);
    }
}

void CCustomToolTip::ShowAt(const QPoint& pointer) {
    constexpr int kAbovePointer = 5, kBelowPointer = 16, kScreenTop = 30, kScreenSide = 3;
    const CSize size = GetSize();
    const CRect screen = GetScreenRectFromMouse(FromQt(pointer));
    int x = pointer.x(), y = pointer.y() - size.cy - kAbovePointer;
    bool mustBeAbove = false;
    if (m_flags & TOOLTIP_INSIDE_OWNER) {
        const CRect owner = FromQt(GetScreenArea(*parentWidget()));
        x = std::min(x, owner.right - size.cx - 1);
        // Set when the tip would run over the owner's bottom if placed below, while there is room
        // for it above.
        mustBeAbove = pointer.y() + size.cy > owner.bottom && y > owner.top;
    }
    // On a screen starting at 0, a tip 40 high goes to 455 for a pointer at 500. For a pointer at
    // 60 it would be at 15, which is less than 30, so it goes below, to 76.
    if (y < screen.top + kScreenTop && !mustBeAbove) y = pointer.y() + kBelowPointer;
    // A tip 200 wide that would cross a right edge at 1920 is moved to 1717.
    x = x + size.cx < screen.right ? std::max(x, screen.left + kScreenSide) : screen.right - size.cx - kScreenSide;

    m_shownAt = pointer;
    setGeometry(x, y, size.cx + GetShadowDepth(), size.cy + GetShadowDepth());
    show();
    raise();
    update();
}

int CCustomToolTip::GetTooltipWidth() {
    constexpr int kMargins = 12;
    if ((m_flags & TOOLTIP_INSIDE_OWNER) && parentWidget()->width() < m_width - kMargins)
        m_width = std::max(parentWidget()->width() - kMargins, 1);
    return m_width;
}

CSize CCustomToolTip::GetSize() { return DrawContent(nullptr) + CSize(2 * kPadding + 1, 2 * kPadding + 1); }

// With a null dc nothing is drawn and only the size is worked out.
CSize CCustomToolTip::DrawContent(CDC* dc) {
    const int wrap = GetTooltipWidth();
    if (m_title.IsEmpty() && m_body.IsEmpty() && m_richText) {
        m_richText->setDocumentMargin(0);
        m_richText->setTextWidth(wrap);
        if (dc) {
            QAbstractTextDocumentLayout::PaintContext context;
            // The document's layout takes its text colour from this palette and not from the
            // painter's pen, so the pen's colour is handed over.
            context.palette.setColor(QPalette::Text, dc->pen().color());
            dc->translate(kPadding, kPadding);
            m_richText->documentLayout()->draw(dc, context);
        }
        return {wrap, qCeil(m_richText->size().height())};
    }
    const CSize title = DrawEnhancedText(dc, m_title, kPadding, kPadding, wrap, -1, TEXT_BREAK_WORDS);
    const bool hasBoth = !m_title.IsEmpty() && !m_body.IsEmpty();
    // With a title 16 high and a body of 32, the body starts 24 below the title's top and the
    // total is 56. The separator lies in the middle of the gap, at 4 + 16 + 4 = 24 in the window.
    const int bodyTop = title.cy + (hasBoth ? kTitleGap : 0);
    const CSize body = DrawEnhancedText(dc, m_body, kPadding, kPadding + bodyTop, wrap, -1, TEXT_BREAK_WORDS);
    const CSize all(std::max(title.cx, body.cx), bodyTop + body.cy);
    if (dc && hasBoth) OnDrawSeparator(dc, kPadding, kPadding + all.cx, kPadding + title.cy + kTitleGap / 2);
    return all;
}

void CCustomToolTip::paintEvent(QPaintEvent*) {
    const QRect box = rect().adjusted(0, 0, -GetShadowDepth(), -GetShadowDepth());
    COLORREF textColor = ToColorRef(QToolTip::palette().color(QPalette::ToolTipText));
    if (m_params.fillColor != CLR_NONE)
        textColor = qGray(ToQColor(m_params.fillColor).rgb()) < 128 ? RGB(255, 255, 255) : RGB(0, 0, 0);
    COLORREF borderColor = m_params.borderColor == CLR_NONE ? textColor : m_params.borderColor;

    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    DrawShadow(painter, box);
    // Gets both colours by reference, so it must run before the border and the pen use them. The
    // order also puts the shadow at the bottom and the text on top.
    OnFillBackground(&painter, FromQt(box), textColor, borderColor);
    OnDrawBorder(&painter, FromQt(box), borderColor);
    painter.setPen(ToQColor(textColor));
    DrawContent(&painter);
}

void CCustomToolTip::OnFillBackground(CDC* dc, const CRect& rect, COLORREF&, COLORREF&) {
    QBrush brush = QToolTip::palette().toolTipBase();
    if (m_params.fillColor != CLR_NONE) brush = ToQColor(m_params.fillColor);
    if (m_params.fillColor != CLR_NONE && m_params.gradientColor != CLR_NONE) {
        // The line runs through the middle of a unit square laid over the shape. At 90 degrees it
        // goes from (0.5, 0) to (0.5, 1), with gradientColor at the top and fillColor at the
        // bottom.
        const double angle = qDegreesToRadians(m_params.gradientAngle == -1 ? 90 : m_params.gradientAngle);
        const QPointF middle(0.5, 0.5), half(std::cos(angle) / 2, std::sin(angle) / 2);
        QLinearGradient gradient(middle - half, middle + half);
        gradient.setCoordinateMode(QGradient::ObjectMode);
        gradient.setStops({{0, ToQColor(m_params.gradientColor)}, {1, ToQColor(m_params.fillColor)}});
        brush = gradient;
    }
    // Where the window isn't see-through the fill keeps square corners, as the window's own
    // background would otherwise show outside the curve.
    const int radius = m_params.roundedCorners && GetShadowDepth() ? kCornerRadius : 0;
    dc->setPen(Qt::NoPen);
    dc->setBrush(brush);
    dc->drawRoundedRect(ToQt(rect), radius, radius);
}

void CCustomToolTip::OnDrawBorder(CDC* dc, const CRect& rect, COLORREF color) {
    const int radius = m_params.roundedCorners ? kCornerRadius : 0;
    dc->setPen(ToQColor(color));
    dc->setBrush(Qt::NoBrush);
    // The half pixel puts the thin line on the middle of the pixels; on their edges, antialiasing
    // would smear it over two rows. The separator is shifted for the same reason.
    dc->drawRoundedRect(QRectF(ToQt(rect)).adjusted(0.5, 0.5, -0.5, -0.5), radius, radius);
}

void CCustomToolTip::OnDrawSeparator(CDC* dc, int x1, int x2, int y) {
    if (m_params.drawSeparator) dc->drawLine(QLineF(x1, y + 0.5, x2, y + 0.5));
}
