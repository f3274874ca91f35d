/*
 * Translates keypad characters into virtual keys and repacks the modifier bits of a hot key.
 */
#include "zortools/foundation/user/Keys.h"

uint16_t CharToVKey(unsigned key, unsigned flags) {
    // Indexed by the digit: keypad 7 with Shift alone gives VK_HOME, but without Shift it gives
    // VK_NUMPAD0 + 7.
    static constexpr VirtualKey kShiftedDigits[] = {VK_INSERT,  VK_END,   VK_DOWN, VK_NEXT, VK_LEFT,
                                                    VK_NUMPAD5, VK_RIGHT, VK_HOME, VK_UP,   VK_PRIOR};
    // Virtual keys and characters from outside the keypad pass unchanged.
    if ((flags & KEY_VIRTUAL) || !(flags & KEY_NUMPAD)) return key;
    if (key >= '0' && key <= '9')
        return (flags & KEY_MODIFIERS) == KEY_SHIFT ? kShiftedDigits[key - '0'] : VK_NUMPAD0 + (key - '0');
    switch (key) {
    case '+': return VK_ADD;
    case '-': return VK_SUBTRACT;
    case '.': return VK_DECIMAL;
    default: return key;
    }
}

void HotKey2RegisterKey(uint16_t hotKey, uint8_t& key, uint8_t& modifiers) {
    const unsigned flags = hotKey >> 8;
    key = hotKey & 0xFF;
    modifiers = (flags & KEY_ALT ? 1 : 0) | (flags & KEY_CONTROL ? 2 : 0) | (flags & KEY_SHIFT ? 4 : 0);
}
