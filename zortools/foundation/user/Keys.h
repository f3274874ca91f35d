#pragma once

#include "platform/core/VirtualKeys.h"

#include <cstdint>

// A key is a character or a virtual key, with `KeyModifiers`. A hot key is both in one number: the virtual key in the
// low byte, Shift, Control and Alt above it.

/// The virtual key that arrives when the key is pressed: with Shift alone, the keypad's digits are its arrows.
uint16_t CharToVKey(unsigned key, unsigned flags);

constexpr uint16_t ZorKey2HotKey(unsigned key, unsigned flags) { return (flags & KEY_MODIFIERS) << 8 | (key & 0xFF); }
constexpr void HotKey2ZorKey(uint16_t hotKey, unsigned& key, unsigned& flags) {
    key = hotKey & 0xFF;
    flags = hotKey >> 8 & KEY_MODIFIERS;
}
/// For a key of the whole desktop, whose modifiers count the other way round: 1 Alt, 2 Control, 4 Shift.
void HotKey2RegisterKey(uint16_t hotKey, uint8_t& key, uint8_t& modifiers);
