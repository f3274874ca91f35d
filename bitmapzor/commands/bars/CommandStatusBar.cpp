/*
 * Runs a status bar made of panes: it draws them, keeps the help pane in step with the current
 * command, and changes between two layouts as the pointer or dragged files come and go. The timer
 * leads through `OnHelpTimer`, `UpdateHelp` and `SetHelp` to `SetPaneText`, which repaints only
 * the pane that changed. Mouse and drag events enter by `event` and reach `UpdateOnMouseOverItem`,
 * which picks the layout and the hovered item. `Init` comes first, since it stores the frame,
 * starts the timer and asks for the first layout.
 */
#include "bitmapzor/commands/bars/CommandStatusBar.h"

#include "bitmapzor/commands/frame/CommandFrameWnd.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/ui/controls/CustomToolTip.h"
#include "zortools/ui/drawing/EnhancedText.h"

#include <QApplication>
#include <QDropEvent>
#include <QPainter>

namespace {

constexpr int kHelpPeriod = 500; // milliseconds
// In ticks of the help timer: a held text stays for 6 × 500 ms = 3 seconds, and each text shown in
// turn for 5 seconds.
constexpr int kHoldTicks = 6, kTicksPerText = 10;
constexpr int kPaneIndent = 5, kMargin = 2; // pixels
constexpr unsigned kStates = STATUSBAR_HELP_STATE | STATUSBAR_MOUSE_OVER_STATE;

CString OnOneLine(CString text) {
    text.Replace(L'\n', L' ');
    return text;
}

}

CCommandStatusBar::CCommandStatusBar(unsigned flags) : m_flags(flags) {
    setSizeGripEnabled(false);
    // Without tracking, Qt reports moves only while a button is down, and hovering would go
    // unnoticed.
    setMouseTracking(true);
    m_helpTimer.setInterval(kHelpPeriod);
    connect(&m_helpTimer, &QTimer::timeout, this, &CCommandStatusBar::OnHelpTimer);
    // Texts sent through Qt's own `showMessage` land in the help pane, as `paintEvent` here draws
    // nothing but panes. Clearing the message sends an empty text, which `SetHelp` ignores.
    connect(this, &QStatusBar::messageChanged, this,
            [this](const QString& text) { SetHelp(FromQString(text), false); });
}

bool CCommandStatusBar::Init(CCommandFrameWnd* frame) {
    constexpr int kToolTipDelay = 500;
    m_frame = frame;
    frame->setStatusBar(this);
    m_helpTimer.start();
    if (!OnInit(frame)) return false;
    UpdateHeight();
    setAcceptDrops(IsFlagSet(STATUSBAR_DROP_FILES));
    if (IsFlagSet(STATUSBAR_TOOLTIPS) && !m_toolTip) {
        m_toolTip = new CCustomToolTip(this);
        m_toolTip->SetDelayTime(kToolTipDelay);
    }
    TwoStateSwitch(STATUSBAR_HELP_STATE);
    return true;
}

int CCommandStatusBar::GetStatusBarHeight() const {
    return fontMetrics().height() * (IsFlagSet(STATUSBAR_TWO_LINES) ? 2 : 1);
}

// Four margins, because `GetItemRect` takes one off at the top and bottom and `OnDrawPane` takes
// another; what remains is just the height of the text.
void CCommandStatusBar::UpdateHeight() { setFixedHeight(GetStatusBarHeight() + 4 * kMargin); }

void CCommandStatusBar::SetPanes(std::vector<StatusPane> panes) {
    // Must happen before `m_panes` is replaced, since the texts are looked up in the old list. An
    // id that was not there gets an empty text.
    for (StatusPane& pane : panes)
        if (pane.text.IsEmpty()) pane.text = GetPaneText(CommandToIndex(pane.id));
    m_panes = std::move(panes);
    update();
}

int CCommandStatusBar::CommandToIndex(unsigned id) const {
    const auto found = std::ranges::find(m_panes, id, &StatusPane::id);
    return found == m_panes.end() ? -1 : int(found - m_panes.begin());
}

CString CCommandStatusBar::GetPaneText(int index) const {
    return HasPane(index) ? m_panes[size_t(index)].text : CString();
}

void CCommandStatusBar::SetPaneText(int index, const CString& text) {
    // The timer keeps sending the same help, so an unchanged text ends here without a repaint.
    if (!HasPane(index) || text == GetPaneText(index)) return;
    m_panes[size_t(index)].text = text;
    // Gives assistive tools the help as plain text, without the markup.
    if (m_panes[size_t(index)].id == StatusPane::kHelpId) setAccessibleName(ToQString(CleanEnhancedText(text)));
    InvalidatePane(index);
}

void CCommandStatusBar::SetPaneWidth(int index, int width) {
    if (!HasPane(index)) return;
    m_panes[size_t(index)].width = width;
    update();
}

CRect CCommandStatusBar::GetItemRect(int index) const {
    if (!HasPane(index)) return {};
    int spare = width(), stretched = 0;
    // In a bar of 400 with widths 100, stretch, 60, stretch, the spare room is 240 and each
    // stretched pane gets 120, so the third pane spans 220 to 280. If the fixed panes need more
    // than the bar has, stretched ones shrink to zero and `paintEvent` skips them.
    for (const StatusPane& pane : m_panes) pane.width == StatusPane::kStretch ? ++stretched : spare -= pane.width;
    CRect rect(0, kMargin, 0, height() - kMargin);
    for (const StatusPane& pane : std::span(m_panes).first(size_t(index) + 1)) {
        rect.left = rect.right;
        rect.right += pane.width == StatusPane::kStretch ? std::max(spare, 0) / stretched : pane.width;
    }
    return rect;
}

void CCommandStatusBar::InvalidatePane(int index) { update(ToQt(GetItemRect(index))); }

void CCommandStatusBar::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    for (int index = 0; index < GetCount(); ++index) {
        const CRect rect = GetItemRect(index);
        if (rect.IsRectEmpty()) continue;
        // Keeps one pane's font, pen and clipping from reaching the next.
        painter.save();
        painter.setClipRect(ToQt(rect));
        OnDrawPane(&painter, m_panes[size_t(index)], rect);
        painter.restore();
    }
}

void CCommandStatusBar::OnDrawPane(CDC* dc, const StatusPane& pane, const CRect& rect) {
    const QRect inner = ToQt(rect).adjusted(kPaneIndent, kMargin, 0, -kMargin);
    if (pane.id == StatusPane::kHelpId) {
        dc->setClipRect(inner.adjusted(-kPaneIndent, 0, 0, 0)); // or the top of a third line would show
        DrawEnhancedText(dc, pane.text, inner.x(), inner.y(), inner.width(), inner.height(),
                         IsFlagSet(STATUSBAR_TWO_LINES) ? unsigned(TEXT_MULTILINE) : 0);
    } else {
        if (pane.id == StatusPane::kInfoId) dc->setFont(GetBoldFont());
        dc->drawText(inner, Qt::TextSingleLine | Qt::TextExpandTabs, ToQString(pane.text));
    }
    if (!pane.hasBorder) return;
    dc->setPen(palette().color(QPalette::Mid));
    dc->drawLine(rect.left, rect.top, rect.left, rect.bottom);
}

void CCommandStatusBar::SetHelp(const CString& text, bool hold) {
    // Set before the test for an empty text, so even an empty one can hold what is showing.
    if (hold) m_heldTicks = kHoldTicks;
    if (text.IsEmpty()) return;
    CString shown = OnOneLine(text);
    // Replacing breaks by spaces keeps the length, so the position found in `text` is also right
    // in `shown`. On two lines only the first break survives: "a\nb\nc" shows "a" above "b c".
    if (const int firstBreak = text.Find(L'\n'); firstBreak >= 0 && IsFlagSet(STATUSBAR_TWO_LINES))
        shown.SetAt(firstBreak, L'\n');
    SetPaneText(CommandToIndex(StatusPane::kHelpId), shown);
}

void CCommandStatusBar::SetInfo(const CString& text) {
    const int index = CommandToIndex(StatusPane::kInfoId);
    if (index < 0 || text == GetPaneText(index)) return;
    const QFont bold = GetBoldFont();
    SetPaneText(index, text);
    // Measured in the bold font that `OnDrawPane` uses for this pane, with an indent on both
    // sides; an empty text closes the pane.
    SetPaneWidth(index, text.IsEmpty() ? 0 : GetTextLength(this, text, 0, TEXT_RAW, &bold).cx + 2 * kPaneIndent);
}

void CCommandStatusBar::LockCommandText() {
    ++m_textLocks;
    m_helpTimer.stop();
}

void CCommandStatusBar::UnlockCommandText() {
    // Locks nest, so only the last unlock starts the timer again; one without a lock does nothing.
    if (m_textLocks == 0 || --m_textLocks > 0) return;
    m_ticks = 0; // or one line would go on showing the locked text until its turn is over
    UpdateHelp(nullptr);
    m_helpTimer.start();
}

void CCommandStatusBar::OnHelpTimer() {
    if (m_heldTicks > 0)
        --m_heldTicks;
    else
        UpdateHelp(nullptr);
}

CString CCommandStatusBar::GetIdleMessage() const {
    CString text;
    m_frame->GetIdleMessage(text);
    return text;
}

void CCommandStatusBar::UpdateHelp(CZorCommand* command) {
    // There is no active window while another application is in front; the help then stays as it
    // is.
    const QWidget* active = QApplication::activeWindow();
    while (active && active != window()) active = active->parentWidget(); // a dialog of the frame counts
    if (!m_frame || !m_frame->isEnabled() || !active) return;

    if (!command) command = m_frame->GetCurrentCommand();
    // The idle message is held, so the next six ticks only count down and the seventh asks for it
    // again.
    if (!command)
        SetHelp(GetIdleMessage(), true);
    else if (IsFlagSet(STATUSBAR_TWO_LINES))
        ShowTwoLineHelp(*command);
    else
        ShowNextHelp(*command);
}

void CCommandStatusBar::UpdateHelp(HelpInfo kind) {
    const CZorCommand* command = m_frame ? m_frame->GetCurrentCommand() : nullptr;
    if (!command) return;
    if (kind == HELP_INFO)
        SetInfo(command->GetHelp(HELP_INFO));
    else
        SetHelp(command->GetHelp(HELP_INFO), false);
}

void CCommandStatusBar::ShowTwoLineHelp(const CZorCommand& command) {
    SetInfo(command.GetHelp(HELP_INFO));
    const CString details = OnOneLine(command.GetHelp(HELP_DETAILS)), keys = OnOneLine(command.GetHelp(HELP_KEYS));
    CString text;
    // The name and key stand in for whichever text is missing. With details and keys, the lines
    // are the details, then the keys and the idle help. With details alone there would be three
    // lines, but `SetHelp` joins the last two.
    if (details.IsEmpty() || keys.IsEmpty())
        text = FormatString(L"<b>%s</b> - <b>%s</b>\n", CleanText(command.GetName()), command.GetKeyAccess());
    if (!details.IsEmpty()) text += L"<i>" + details + L"</i>\n";
    text += keys + L' ' + m_idleHelp;
    if (details.IsEmpty() && keys.IsEmpty())
        text += (m_idleHelp.IsEmpty() ? L"" : L". ") + command.GetHelp(HELP_DESCRIPTION);
    SetHelp(text, false);
}

/// One line shows its texts in turn.
void CCommandStatusBar::ShowNextHelp(const CZorCommand& command) {
    // The first of every ten ticks changes the text; setting `m_ticks` to 0 makes the next call do
    // so at once.
    if (m_ticks++ % kTicksPerText != 0) return;
    const CString texts[] = {command.GetHelp(HELP_DETAILS), command.GetHelp(HELP_KEYS),
                             command.GetHelp(HELP_DESCRIPTION), GetIdleMessage()};
    for (size_t tries = 0; tries < std::size(texts); ++tries) {
        // The phase moves on before it is used, so the first round begins with the keys at index 1
        // and comes to the details last. Empty texts are passed over.
        m_helpPhase = (m_helpPhase + 1) % int(std::size(texts));
        if (!texts[m_helpPhase].IsEmpty()) return SetHelp(texts[m_helpPhase], false);
    }
    // Nothing to show: the next tick tries again instead of waiting for ten.
    m_ticks = 0;
}

bool CCommandStatusBar::TwoStateSwitch(unsigned state, LockStateMode mode) {
    // Unlocking comes first, or the test for the lock below would refuse the switch.
    if (mode == STATE_UNLOCK_AND_SWITCH) LockTwoStateMode(false);
    // Until the first switch neither state bit may be set; the help state is then taken whatever
    // was asked for.
    state = m_flags & kStates ? state & kStates : STATUSBAR_HELP_STATE;
    if (IsFlagSet(STATUSBAR_STATE_LOCKED) || state == (m_flags & kStates)) return false;
    // The flags change before the layout is asked for, so a subclass that reads them there sees
    // the new state.
    m_flags = (m_flags & ~kStates) | state;
    if (state & STATUSBAR_MOUSE_OVER_STATE)
        SetOnMouseOverBar();
    else
        SetHelpBar();
    update();
    if (mode == STATE_SWITCH_AND_LOCK) LockTwoStateMode(true);
    return true;
}

void CCommandStatusBar::UpdateOnMouseOverItem(const CPoint& point) {
    if (!rect().contains(ToQt(point))) {
        // The item is left before the layout changes, so the subclass hears of it while its panes
        // are still in place.
        SetHoveredItem(-1);
        TwoStateSwitch(STATUSBAR_HELP_STATE);
        return;
    }
    // Switching may lay out other panes, so it must come before the search for the pane under the
    // point.
    TwoStateSwitch(STATUSBAR_MOUSE_OVER_STATE);
    if (!IsFlagSet(STATUSBAR_WAS_HOVERED)) {
        SetFlag(STATUSBAR_WAS_HOVERED, true);
        OnFirstTimeMouseOver();
    }
    int pane = 0;
    while (HasPane(pane) && !GetItemRect(pane).PtInRect(point)) ++pane;
    SetHoveredItem(HasPane(pane) ? GetSubItemID(pane, point) : -1);
}

void CCommandStatusBar::SetHoveredItem(int item) {
    if (item == m_hoveredItem) return;
    // The old item is left before the new one is entered. `m_hoveredItem` changes last, so during
    // both calls `GetOnMouseOverItem` still names the old item.
    if (m_hoveredItem >= 0) OnMouseOverItemChanged(m_hoveredItem, false);
    if (item >= 0) {
        if (CString title, text; m_toolTip && GetTooltipText(item, title, text))
            m_toolTip->SetText(unsigned(item), title, text);
        OnMouseOverItemChanged(item, true);
    }
    m_hoveredItem = item;
}

void CCommandStatusBar::OnDragEvent(QDropEvent& event) {
    const CPoint point = FromQt(event.position().toPoint());
    UpdateOnMouseOverItem(point);
    const CStringArray files = CCustomFrameWnd::GetLocalFiles(*event.mimeData());

    Qt::DropAction effect = event.proposedAction();
    // Only local files over an item count. A drop is carried out while entering and moving merely
    // ask; either may change `effect`, which is then handed back to the drag's source.
    const bool taken = !files.empty() && m_hoveredItem >= 0 &&
                       (event.type() == QEvent::Drop ? OnDropFiles(m_hoveredItem, files, effect, point)
                                                     : CanDropFiles(m_hoveredItem, effect, point));
    event.setDropAction(effect);
    event.setAccepted(taken || event.type() == QEvent::DragEnter); // refusing that would end the moves
}

bool CCommandStatusBar::event(QEvent* event) {
    // The cast holds for mouse events only, so the other cases must not call this.
    const auto getPoint = [&] { return FromQt(static_cast<QMouseEvent*>(event)->position().toPoint()); };
    switch (event->type()) {
    case QEvent::FontChange: UpdateHeight(); break;
    case QEvent::MouseMove: UpdateOnMouseOverItem(getPoint()); break;
    case QEvent::MouseButtonPress: return true; // to get its release
    case QEvent::MouseButtonRelease:
        if (static_cast<QMouseEvent*>(event)->button() != Qt::LeftButton) break;
        UpdateOnMouseOverItem(getPoint());
        // As the press was accepted, the release arrives even when the pointer has left the bar;
        // the item is then −1, which an override must expect.
        if (OnItemClick(m_hoveredItem, getPoint())) return true;
        break;
    case QEvent::Leave:
    // This point is outside any bar, so the hovered item is left and the help layout returns.
    case QEvent::DragLeave: UpdateOnMouseOverItem({-1, -1}); break;
    case QEvent::DragEnter:
    case QEvent::DragMove:
    case QEvent::Drop: OnDragEvent(*static_cast<QDropEvent*>(event)); return true;
    default: break;
    }
    return QStatusBar::event(event);
}
