#pragma once

/// The numbers under which keys are stored and compared. Letters and digits are their capital's character: 'A', '7'.
enum VirtualKey : unsigned {
    VK_LBUTTON = 0x01,
    VK_RBUTTON = 0x02,
    VK_MBUTTON = 0x04,
    VK_BACK = 0x08,
    VK_TAB = 0x09,
    VK_CLEAR = 0x0C,
    VK_RETURN = 0x0D,
    VK_SHIFT = 0x10,
    VK_CONTROL = 0x11,
    VK_MENU = 0x12, ///< Alt
    VK_PAUSE = 0x13,
    VK_CAPITAL = 0x14,
    VK_ESCAPE = 0x1B,
    VK_SPACE = 0x20,
    VK_PRIOR = 0x21, ///< Page up
    VK_NEXT = 0x22,  ///< Page down
    VK_END = 0x23,
    VK_HOME = 0x24,
    VK_LEFT = 0x25,
    VK_UP = 0x26,
    VK_RIGHT = 0x27,
    VK_DOWN = 0x28,
    VK_SNAPSHOT = 0x2C,
    VK_INSERT = 0x2D,
    VK_DELETE = 0x2E,
    VK_APPS = 0x5D,    ///< the context menu's key
    VK_NUMPAD0 = 0x60, ///< the other digits follow
    VK_NUMPAD5 = 0x65,
    VK_NUMPAD9 = 0x69,
    VK_MULTIPLY = 0x6A,
    VK_ADD = 0x6B,
    VK_SUBTRACT = 0x6D,
    VK_DECIMAL = 0x6E,
    VK_DIVIDE = 0x6F,
    VK_F1 = 0x70,
    VK_F2,
    VK_F3,
    VK_F4,
    VK_F5,
    VK_F6,
    VK_F7,
    VK_F8,
    VK_F9,
    VK_F10,
    VK_F11,
    VK_F12,
    VK_F24 = 0x87,
    VK_NUMLOCK = 0x90,
    VK_SCROLL = 0x91,
    VK_OEM_PLUS = 0xBB,
    VK_OEM_COMMA = 0xBC,
    VK_OEM_MINUS = 0xBD,
    VK_OEM_PERIOD = 0xBE,
};

/// What goes with a key: the modifiers held, and how its number is meant.
enum KeyModifiers : unsigned {
    KEY_SHIFT = 1,
    KEY_CONTROL = 2,
    KEY_ALT = 4,
    KEY_MODIFIERS = KEY_SHIFT | KEY_CONTROL | KEY_ALT,
    KEY_NUMPAD = 0x100,  ///< a character of the numeric keypad
    KEY_VIRTUAL = 0x200, ///< a `VirtualKey` already, no character
};
