/*
 * Passes mouse, keys, drawing and timer ticks on to the open commands. Mouse events go through
 * `GetReachableCommand`, which gives none while a modal dialog of the current command is open. The
 * click flags and the three stored positions are shared by the handlers, and they are updated
 * around each call so that a command can ask about the click from within its handler. Timers
 * belong to a command and an id, and all run off one timer of the frame.
 */
#include "bitmapzor/commands/core/CommandMgr.h"
#include "bitmapzor/commands/frame/CommandFrameWnd.h"

#include <bit>
#include <cmath>

constexpr CCommandMgr::MouseButton CCommandMgr::kLeft{CLICK_LEFT, &CZorCommand::OnLButtonDown,
                                                      &CZorCommand::OnLButtonUp, &CZorCommand::OnLButtonDblClk};
constexpr CCommandMgr::MouseButton CCommandMgr::kRight{CLICK_RIGHT, &CZorCommand::OnRButtonDown,
                                                       &CZorCommand::OnRButtonUp, &CZorCommand::OnRButtonDblClk};
constexpr CCommandMgr::MouseButton CCommandMgr::kMiddle{CLICK_MIDDLE, &CZorCommand::OnMButtonDown,
                                                        &CZorCommand::OnMButtonUp, &CZorCommand::OnMButtonDblClk};

bool CCommandMgr::OnButtonDown(const MouseButton& button, unsigned flags, const CPoint& point) {
    CZorCommand* command = GetReachableCommand();
    if (!command) return false;
    // Set before the handler runs, which can then already rely on `IsClick` and `GetClickPos`.
    SetFlag(button.flag | CLICK_STATIC, true);
    m_clickPosition = m_pointer = point;
    return (command->*button.down)(flags, point);
}

bool CCommandMgr::OnButtonUp(const MouseButton& button, unsigned flags, const CPoint& point) {
    CZorCommand* command = GetReachableCommand();
    m_pointer = point;
    const bool handled = command && (command->*button.up)(flags, point);
    // Cleared only after the handler, so that during the release `GetClickDistance` still measures
    // from where the button went down. It is cleared without a reachable command too, or the
    // button would seem held.
    SetFlag(button.flag, false);
    if (command) SetCursor(point);
    return handled;
}

bool CCommandMgr::OnDoubleClick(const MouseButton& button, unsigned flags, const CPoint& point) {
    CZorCommand* command = GetReachableCommand();
    if (!command) return false;
    // No button counts as held during or after a double click, so moving the mouse next is not
    // taken for a drag.
    SetFlag(kButtons, false);
    return (command->*button.doubleClick)(flags, point);
}

void CCommandMgr::OnMouseMove(unsigned flags, const CPoint& point) {
    constexpr float kStaticClickRadius = 5;
    // A button may have been released elsewhere.
    if (!(flags & MK_LBUTTON)) SetFlag(CLICK_LEFT, false);
    if (!(flags & MK_RBUTTON)) SetFlag(CLICK_RIGHT, false);
    if (!(flags & MK_MBUTTON)) SetFlag(CLICK_MIDDLE, false);

    m_pointer = point;
    if (CZorCommand* command = GetReachableCommand()) {
        // A move by (3, 4) is 5 pixels and still static; (4, 4) is about 5.7 and ends it. Coming
        // back doesn't restore the flag, only the next press does.
        if (float distance; GetClickDistance(distance) && distance > kStaticClickRadius) SetFlag(CLICK_STATIC, false);
        command->OnMouseMove(flags, point);
    }
    // Last, so that `OnMouseMove` can compare its point with the previous one.
    m_previousPosition = point;
}

bool CCommandMgr::GetClickDistance(float& distance) const {
    const CSize way = m_pointer - m_clickPosition;
    distance = IsClick() ? std::hypot(float(way.cx), float(way.cy)) : 0;
    return IsClick();
}

// Left alone gives `CLICK_LEFT`; left and right together give 0.
unsigned CCommandMgr::IsSingleClick() const { return std::has_single_bit(m_flags & kButtons) ? m_flags & kButtons : 0; }

bool CCommandMgr::OnMouseWheel(unsigned flags, int delta, const CPoint& point) {
    CZorCommand* command = GetReachableCommand();
    return command && command->OnMouseWheel(flags, delta, point);
}

bool CCommandMgr::OnMouseActivate(Qt::MouseButton button) {
    return m_stack.empty() || GetCurrentCommand()->OnMouseActivate(button);
}

bool CCommandMgr::SetCursor(const CPoint& point) {
    CZorCommand* command = GetReachableCommand();
    return command && command->SetCursor(point);
}

bool CCommandMgr::OnKey(unsigned key) {
    if (IsCurrentCommandVolatile() && GetCurrentCommand()->OnKey(key)) return true;
    CZorCommand* tool = GetCurrentTool();
    return tool && !tool->GetState(STATE_MODAL) && tool->OnKey(key);
}

void CCommandMgr::OnDraw(CDC* dc) {
    for (size_t level = 0; level < m_stack.size(); ++level) m_stack[level].command->OnDraw(dc);
}

void CCommandMgr::OnEraseBkgnd(CDC* dc) {
    for (size_t level = 0; level < m_stack.size(); ++level) m_stack[level].command->OnEraseBkgnd(dc);
}

namespace {

// Generic, because the timer's type is private to the manager. It captures copies, so the result
// may outlive the arguments.
auto IsTimer(const CZorCommand* command, unsigned id) {
    return [=](const auto& timer) { return timer.command == command && timer.id == id; };
}

}

void CCommandMgr::AddTimer(CZorCommand* command, unsigned id, unsigned period, bool keep) {
    if (!command) return;
    // A command has at most one timer per id; adding it again starts its period afresh.
    std::erase_if(m_timers, IsTimer(command, id));
    m_timers.push_back({command, id, std::chrono::milliseconds(period), std::chrono::steady_clock::now(), keep});
    m_frame->EnableCommandTimer(true);
}

void CCommandMgr::RemoveTimer(const CZorCommand* command, unsigned id) {
    std::erase_if(m_timers, IsTimer(command, id));
    m_frame->EnableCommandTimer(!m_timers.empty());
}

void CCommandMgr::RemoveAllTimers(const CZorCommand* command) {
    std::erase_if(m_timers, [&](const auto& timer) { return !command || (timer.command == command && !timer.keep); });
    m_frame->EnableCommandTimer(!m_timers.empty());
}

bool CCommandMgr::IsTimerEnabled(const CZorCommand* command, unsigned id) const {
    return std::ranges::any_of(m_timers, IsTimer(command, id));
}

void CCommandMgr::OnTimer() {
    const auto now = std::chrono::steady_clock::now();
    // A timer that was called or restarted in this pass is not due again, even with a period of 0,
    // so the loop ends. Missed periods are not made up: with a period of 100 ms, a delay of 350 ms
    // brings one call.
    const auto isDue = [&](const TimerCommandInfo& timer) { return now - timer.lastCall > timer.period; };
    for (;;) { // each call may change the list
        const auto due = std::ranges::find_if(m_timers, isDue);
        if (due == m_timers.end()) return;
        // Noted before the call, after which `due` may no longer be valid.
        due->lastCall = now;
        due->command->OnTimer(due->id);
    }
}
