#include "platform/ui/QtKeys.h"

#include <QKeyEvent>
#include <gtest/gtest.h>

namespace {

TEST(QtKeys, EveryKnownKeyComesBack) {
    for (unsigned key = 1; key < 256; key++) {
        const QKeyCombination qt = ToQtKey(key, KEY_CONTROL | KEY_ALT);
        EXPECT_EQ(ToVirtualKey(qt), qt.key() == Qt::Key_unknown ? 0 : key);
        EXPECT_EQ(ToKeyFlags(qt.keyboardModifiers()), KEY_CONTROL | KEY_ALT);
    }
}

TEST(QtKeys, EventsNameTheKeyAndNotItsCharacter) {
    const struct {
        const char* name;
        Qt::Key key;
        Qt::KeyboardModifiers modifiers;
        unsigned scanCode, expected;
    } cases[] = {
        {"arrow", Qt::Key_Down, {}, 116, VK_DOWN},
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
