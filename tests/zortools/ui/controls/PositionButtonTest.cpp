/*
 * Clicks and steps through the cells of the position button and compares the flags, first in its
 * initial grid and then in one of two columns and one row.
 */
#include "zortools/ui/controls/PositionButton.h"

#include "tests/windows/Driver.h"

#include <gtest/gtest.h>

TEST(PositionButton, PicksCellsByPointerAndKeys) {
    CPositionButton button;
    button.setFixedSize(62, 62);
    Show(button);
    EXPECT_EQ(button.GetPosition(), 18);
    Click(&button, QPoint(2, 2));
    EXPECT_EQ(button.GetPosition(), POSITION_LEFT | POSITION_TOP);
    Click(&button, QPoint(61, 30));
    EXPECT_EQ(button.GetPosition(), CPositionButton::XYToPositionFlag(2, 1));
    // Already in the last column, so Right changes nothing and only Down moves.
    PressKey(Qt::Key_Right);
    PressKey(Qt::Key_Down);
    EXPECT_EQ(button.GetPosition(), POSITION_RIGHT | POSITION_BOTTOM);

    button.SetGrid(2, 1);
    button.SetPosition(1, 1);
    EXPECT_EQ(button.GetPosition(), POSITION_RIGHT | POSITION_TOP);
    PressKey(Qt::Key_Left);
    EXPECT_EQ(button.GetPosition(), POSITION_LEFT | POSITION_TOP);
}
