/*
 * Feeds key events with their X11 scan codes to ToVirtualKey() and compares the result with the
 * Windows key code.
 */
#include "platform/ui/QtKeys.h"

#include <QKeyEvent>
#include <gtest/gtest.h>

namespace {

TEST(QtKeys, EventsNameTheKeyAndNotItsCharacter) {
    // The character can mislead: Qt::Key_Minus and VK_INSERT are both 0x2D, and Shift turns the
    // key 1 into an exclamation mark. Scan code 10 still tells that it is '1', as 19 tells '0' on
    // a French keyboard.
    const struct {
        const char* name;
        Qt::Key key;
        Qt::KeyboardModifiers modifiers;
        unsigned scanCode, expected;
    } cases[] = {
        {"arrow", Qt::Key_Down, {}, 116, VK_DOWN},
        {"letter", Qt::Key_Z, Qt::ControlModifier, 52, 'Z'},
        {"last function key", Qt::Key_F24, {}, 202, VK_F24},
        {"keypad operator", Qt::Key_Asterisk, Qt::KeypadModifier, 63, VK_MULTIPLY},
        {"no key of ours", Qt::Key_Cancel, {}, 231, 0},
        {"keypad digit", Qt::Key_7, Qt::KeypadModifier, 79, 0x67},
        {"keypad arrow", Qt::Key_End, Qt::KeypadModifier, 87, VK_END},
        {"minus is not Insert", Qt::Key_Minus, {}, 20, VK_OEM_MINUS},
        {"shifted digit", Qt::Key_Exclam, Qt::ShiftModifier, 10, '1'},
        {"French zero", Qt::Key_Agrave, {}, 19, '0'},
    };
    for (const auto& c : cases)
        EXPECT_EQ(ToVirtualKey(QKeyEvent(QEvent::KeyPress, c.key, c.modifiers, c.scanCode, 0, 0)), c.expected)
            << c.name;
}

}
