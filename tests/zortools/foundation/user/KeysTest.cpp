/*
 * Checks the translation of keypad characters into virtual keys, and the packing of a key with its
 * modifiers into one hot key number.
 */
#include "zortools/foundation/user/Keys.h"

#include <gtest/gtest.h>

namespace {

TEST(Keys, KeypadCharactersBecomeTheKeysThatArrive) {
    // Shift turns a keypad digit into its navigation key, unless Alt is held too. Keys already
    // marked as virtual pass unchanged.
    const struct {
        unsigned key, flags, expected;
    } cases[] = {
        {'7', KEY_NUMPAD, 0x67},
        {'7', KEY_NUMPAD | KEY_SHIFT, VK_HOME},
        {'1', KEY_NUMPAD | KEY_SHIFT, VK_END},
        {'7', KEY_NUMPAD | KEY_SHIFT | KEY_ALT, 0x67},
        {'7', KEY_NUMPAD | KEY_VIRTUAL, '7'},
        {'-', KEY_NUMPAD, VK_SUBTRACT},
        {'-', 0, '-'},
    };
    for (const auto& c : cases) EXPECT_EQ(CharToVKey(c.key, c.flags), c.expected) << char(c.key) << ' ' << c.flags;
}

TEST(Keys, HotKeysHoldTheirModifiers) {
    EXPECT_EQ(ZorKey2HotKey('A', KEY_VIRTUAL | KEY_SHIFT | KEY_CONTROL), 0x341);
    unsigned key, flags;
    // The low byte is the key, 0x41, and the next one holds the modifiers, 6.
    HotKey2ZorKey(0x641, key, flags);
    EXPECT_EQ(std::pair(key, flags), std::pair(0x41u, 6u));
    uint8_t byte, modifiers;
    HotKey2RegisterKey(0x641, byte, modifiers);
    // Registering uses other bits for the same modifiers, so 6 becomes 3.
    EXPECT_EQ(modifiers, 3);
}

}
