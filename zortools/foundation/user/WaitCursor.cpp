/*
 * Pairs each begin of the wait cursor with one end on the same interface, even if the thread has
 * turned silent in between.
 */
#include "zortools/foundation/user/WaitCursor.h"

#include "zortools/foundation/user/UserInterface.h"

#include <utility>

void CExWaitCursor::ShowWaitCursor(bool show) {
    if (show && !m_shownBy) (m_shownBy = &GetUserInterface())->BeginWaitCursor();
    if (!show && m_shownBy) std::exchange(m_shownBy, nullptr)->EndWaitCursor();
}
