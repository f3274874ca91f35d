/*
 * Remembers a frame's place, maximized and full-screen state in settings named after its class,
 * and switches full screen. `Init` comes first; without a frame, loading, saving and switching do
 * nothing. `LoadWindowState` fits the stored rectangle to the present screens before applying it,
 * and `SaveWindowState` writes it back. Full screen is entered through `SetFullScreen` or by the
 * desktop, which `OnWindowStateChanged` notices; both lead to `AdaptBars`, which sets
 * `m_fullScreen` and exchanges the frame's toolbars for one made for full screen.
 */
#include "zortools/ui/frames/WindowPos.h"

#include "platform/core/Settings.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/ui/drawing/Screens.h"
#include "zortools/ui/frames/CustomFrameWnd.h"

#include <QGuiApplication>
#include <QMenuBar>
#include <QScreen>
#include <QStatusBar>
#include <QStyle>
#include <QToolBar>
#include <QtEndian>

#include <cstring>
#include <optional>

namespace {

constexpr wchar_t kPlacement[] = L"placement", kMaximized[] = L"maximized", kFullScreen[] = L"fullscreen";
constexpr unsigned kEndFullScreenText = 44015;

/// The value "placement".
struct StoredPlacement {
    qint32_le length{44}, flags{0}, showCommand{1}; // shown normally
    qint32_le minimizedX{-1}, minimizedY{-1}, maximizedX{-1}, maximizedY{-1};
    qint32_le left{0}, top{0}, right{0}, bottom{0};
};
// Eleven little-endian fields of four bytes. `ReadPlacement` rejects any other size, so a layout
// of another size would drop the places already stored.
static_assert(sizeof(StoredPlacement) == 44);

CString SectionOf(const QMetaObject& frameClass) { return FromUtf8(frameClass.className()); }

std::optional<CRect> ReadPlacement(const CString& section) {
    constexpr int kFar = 1 << 24;
    std::vector<std::byte> bytes;
    StoredPlacement stored;
    if (!GetProfileBinary(section, kPlacement, bytes) || bytes.size() != sizeof stored) return {};
    std::memcpy(static_cast<void*>(&stored), bytes.data(), sizeof stored);
    const CRect rect(stored.left, stored.top, stored.right, stored.bottom);
    // Coordinates past 16,777,216 either way count as damaged; below that, widths and sums stay
    // well within `int`.
    if (rect.IsRectEmpty() || !CRect(-kFar, -kFar, kFar, kFar).Contains(rect)) return {};
    return rect;
}

void WritePlacement(const CString& section, const CRect& rect) {
    StoredPlacement stored;
    stored.left = rect.left, stored.top = rect.top, stored.right = rect.right, stored.bottom = rect.bottom;
    const auto* bytes = reinterpret_cast<const std::byte*>(&stored);
    WriteProfileBinary(section, kPlacement, {bytes, bytes + sizeof stored});
}

CRect GetDefaultPlacement() {
    const QRect screen = QGuiApplication::primaryScreen()->geometry();
    // The last two are right and bottom: a screen of 1920 by 1080 gives 1152 and 648, a frame of
    // 1052 by 548.
    CRect rect(100, 100, screen.width() * 6 / 10, screen.height() * 6 / 10);
    rect.OffsetRect(screen.x(), screen.y());
    return rect;
}

CRect BringIntoReach(const CRect& rect, int titleHeight) {
    constexpr int kMustShow = 100;
    const CRect screen = GetScreenRect(rect);
    // Less than 100 pixels in reach counts as lost. On a screen from 0 to 1920, a left edge of
    // 1850 lies past 1820, so the frame moves to the top left corner, one title height in.
    const bool lost = rect.bottom < screen.top + kMustShow || rect.top > screen.bottom - kMustShow ||
                      rect.right < screen.left + kMustShow || rect.left > screen.right - kMustShow;
    if (!lost) return rect;
    CRect moved(screen.TopLeft() + CSize(titleHeight, titleHeight), rect.Size());
    moved.IntersectRect(moved, screen); // the monitor that is gone may have been larger
    return moved;
}

/// The same place, unless the frame needs more or the screen has less; then all of it comes onto the screen.
CRect FitInScreen(const CRect& rect, CSize least, int titleHeight) {
    CRect screen = GetScreenRect(rect);
    // `setGeometry` places the contents without the title bar, which needs room above them.
    screen.top += titleHeight;
    const CSize size(std::max(rect.Width(), least.cx), std::max(rect.Height(), least.cy));
    const bool hasRoom = (size.cx < screen.Width() && size.cy < screen.Height()) ||
                         GetVirtualScreenRect().Contains(rect); // which may spread over several screens
    if (hasRoom && size == rect.Size()) return rect;
    // A width of 1600 on a screen of 1280 becomes 1280. The minimum is applied last and so wins
    // over the screen.
    const CSize fitting(std::max(std::min(size.cx, screen.Width()), least.cx),
                        std::max(std::min(size.cy, screen.Height()), least.cy));
    // The outer `max` wins for a frame larger than the screen: its top left corner stays visible.
    return {CPoint(std::max(std::min(rect.left, screen.right - fitting.cx), screen.left),
                   std::max(std::min(rect.top, screen.bottom - fitting.cy), screen.top)),
            fitting};
}

}

CWindowPos::~CWindowPos() { delete m_toolbar; }

void CWindowPos::Init(QWidget* frame, unsigned options) {
    m_frame = frame;
    m_options = options;
}

bool CWindowPos::KeepsState() const { return m_frame && m_frame->isWindow() && !(m_options & WINDOWPOS_NO_STATE); }

void CWindowPos::LoadWindowState() {
    if (!KeepsState()) return;
    m_frameClass = m_frame->metaObject();
    const CString section = SectionOf(*m_frameClass);
    const std::optional<CRect> stored = ReadPlacement(section);
    // A first start, with no stored place, is maximized but not full screen.
    const bool maximized = !stored || GetProfileInt(section, kMaximized, 1);
    const bool fullScreen = stored && GetProfileInt(section, kFullScreen, 1);

    const int titleHeight = m_frame->style()->pixelMetric(QStyle::PM_TitleBarHeight) +
                            m_frame->style()->pixelMetric(QStyle::PM_MdiSubWindowFrameWidth);
    // The frame must be normal while its geometry is set, so that this is the place it returns to
    // from maximized.
    m_frame->setWindowState(Qt::WindowNoState);
    const CRect place = stored ? BringIntoReach(*stored, titleHeight) : GetDefaultPlacement();
    m_frame->setGeometry(ToQt(FitInScreen(place, FromQt(m_frame->minimumSizeHint()), titleHeight)));
    if (maximized) m_frame->setWindowState(Qt::WindowMaximized);
    if (!stored) { // a frame that is never normal would else not be asked about its full screen at the next start
        WritePlacement(section, GetDefaultPlacement());
        SaveWindowState();
    }
    if (fullScreen) SetFullScreen(true);
}

void CWindowPos::SaveWindowState() {
    if (!KeepsState()) return;
    SetFullScreen(GetFrameClass(), m_fullScreen);
    // The geometry is now the screen's; the stored place and maximized flag from before must stay.
    if (m_fullScreen) return;
    SetMaximized(GetFrameClass(), m_frame->isMaximized());
    if (!m_frame->isMaximized() && !m_frame->isMinimized())
        WritePlacement(SectionOf(GetFrameClass()), FromQt(m_frame->geometry()));
}

void CWindowPos::SetFullScreen(bool on) {
    if (!m_frame || on == m_fullScreen) return;
    if (on && m_frame->isVisible()) SaveWindowState(); // the last chance for the normal place
    // Sets `m_fullScreen` before the window state changes, so `OnWindowStateChanged` finds both
    // equal and does not adapt the bars twice.
    AdaptBars(on);
    if (m_frame->isWindow()) m_frame->setWindowState(m_frame->windowState().setFlag(Qt::WindowFullScreen, on));
}

void CWindowPos::OnWindowStateChanged() {
    if (m_frame && m_frame->isWindow() && m_frame->isFullScreen() != m_fullScreen) AdaptBars(!m_fullScreen);
}

void CWindowPos::AdaptBars(bool fullScreen) {
    m_fullScreen = fullScreen;
    if (fullScreen) {
        // Hides the bars before the new toolbar exists, so that one is not caught.
        ShowToolbars(false, true);
        m_toolbar = CreateToolbar();
        return;
    }
    if (m_toolbar) { // its own button may have brought us here
        m_toolbar->hide();
        std::exchange(m_toolbar, nullptr)->deleteLater();
    }
    for (QWidget* bar : std::exchange(m_hiddenBars, {}))
        if (bar) bar->show();
}

QWidget* CWindowPos::CreateToolbar() {
    if (!(m_options & WINDOWPOS_OWN_TOOLBAR)) {
        auto* frame = qobject_cast<CCustomFrameWnd*>(m_frame);
        const CRect screen = GetScreenRect(FromQt(m_frame->window()->geometry()));
        return frame ? frame->InitFullscreenToolbar({screen.Width() - 100, 50}) : nullptr;
    }
    // In no layout, it floats over the contents, hence its own background and `raise`.
    auto* toolbar = new QToolBar(m_frame);
    toolbar->addAction(ToQString(LoadStringW(kEndFullScreenText)), toolbar, [this] { SetFullScreen(false); });
    toolbar->setAutoFillBackground(true);
    toolbar->setGeometry({QPoint(100, 100), toolbar->sizeHint()});
    toolbar->show();
    toolbar->raise();
    return toolbar;
}

void CWindowPos::ShowToolbars(bool show, bool keepMenuAndStatusBars) {
    if (!m_frame || (m_options & WINDOWPOS_KEEP_BARS)) return;
    for (QWidget* child : m_frame->findChildren<QWidget*>()) {
        const bool menuOrStatus = qobject_cast<QMenuBar*>(child) || qobject_cast<QStatusBar*>(child);
        // Passes over menu and status bars on request, and over whatever else is not a toolbar.
        if (menuOrStatus ? keepMenuAndStatusBars : !qobject_cast<QToolBar*>(child)) continue;
        if (child == m_toolbar || child->window() != m_frame->window()) continue;
        // Bars that were hidden already are not recorded, so leaving full screen does not bring
        // them up. `isHidden` is false for a bar that merely waits for its frame to be shown, so a
        // frame that loads into full screen still remembers its bars.
        if (show)
            m_hiddenBars.removeAll(child);
        else if (!child->isHidden())
            m_hiddenBars.append(child);
        child->setVisible(show);
    }
}

bool CWindowPos::WasFullScreen() const { return m_frame && WasFullScreen(GetFrameClass()); }
bool CWindowPos::WasMaximized() const { return m_frame && WasMaximized(GetFrameClass()); }

bool CWindowPos::WasFullScreen(const QMetaObject& frameClass) {
    // Without a stored value the answer is no, whereas `LoadWindowState` takes a missing flag
    // beside a stored place as yes.
    return GetProfileInt(SectionOf(frameClass), kFullScreen, 0);
}

bool CWindowPos::WasMaximized(const QMetaObject& frameClass) {
    return GetProfileInt(SectionOf(frameClass), kMaximized, 0);
}

void CWindowPos::SetFullScreen(const QMetaObject& frameClass, bool on) {
    WriteProfileInt(SectionOf(frameClass), kFullScreen, on);
}

void CWindowPos::SetMaximized(const QMetaObject& frameClass, bool on) {
    WriteProfileInt(SectionOf(frameClass), kMaximized, on);
}
