/*
 * Maps Qt's keys and modifiers to virtual keys and flags by searching tables of ranges. A key
 * event is first judged by its place on the keyboard, to recognise the row of digits; otherwise
 * its key combination decides, and there the keypad's table comes before the general one.
 */
#include "platform/ui/QtKeys.h"

#include <QKeyEvent>

namespace {

/// `count` keys that follow one another in both numberings.
struct KeyRange {
    unsigned virtualKey;
    Qt::Key qtKey;
    unsigned count = 1;
};

// Searched only under the keypad modifier, because Qt gives these keys the same codes as the
// digits and signs of the main block.
constexpr KeyRange kKeypad[] = {
    {VK_NUMPAD0, Qt::Key_0, 10},  {VK_MULTIPLY, Qt::Key_Asterisk}, {VK_ADD, Qt::Key_Plus},
    {VK_SUBTRACT, Qt::Key_Minus}, {VK_DECIMAL, Qt::Key_Period},    {VK_DECIMAL, Qt::Key_Comma},
    {VK_DIVIDE, Qt::Key_Slash},
};

constexpr KeyRange kKeys[] = {
    {'A', Qt::Key_A, 26},
    {'0', Qt::Key_0, 10},
    {VK_F1, Qt::Key_F1, 24},
    {VK_BACK, Qt::Key_Backspace},
    {VK_TAB, Qt::Key_Tab},
    {VK_TAB, Qt::Key_Backtab},
    {VK_CLEAR, Qt::Key_Clear},
    {VK_RETURN, Qt::Key_Return},
    {VK_RETURN, Qt::Key_Enter},
    {VK_SHIFT, Qt::Key_Shift},
    {VK_CONTROL, Qt::Key_Control},
    {VK_MENU, Qt::Key_Alt},
    {VK_PAUSE, Qt::Key_Pause},
    {VK_CAPITAL, Qt::Key_CapsLock},
    {VK_ESCAPE, Qt::Key_Escape},
    {VK_SPACE, Qt::Key_Space},
    {VK_PRIOR, Qt::Key_PageUp},
    {VK_NEXT, Qt::Key_PageDown},
    {VK_END, Qt::Key_End},
    {VK_HOME, Qt::Key_Home},
    {VK_LEFT, Qt::Key_Left, 4},
    {VK_SNAPSHOT, Qt::Key_Print},
    {VK_INSERT, Qt::Key_Insert},
    {VK_DELETE, Qt::Key_Delete},
    {VK_APPS, Qt::Key_Menu},
    {VK_NUMLOCK, Qt::Key_NumLock},
    {VK_SCROLL, Qt::Key_ScrollLock},
    {VK_OEM_PLUS, Qt::Key_Plus},
    {VK_OEM_PLUS, Qt::Key_Equal},
    {VK_OEM_COMMA, Qt::Key_Comma},
    {VK_OEM_MINUS, Qt::Key_Minus},
    {VK_OEM_PERIOD, Qt::Key_Period},
    {0xBA, Qt::Key_Semicolon},
    {0xBF, Qt::Key_Slash},
    {0xC0, Qt::Key_QuoteLeft},
    {0xDB, Qt::Key_BracketLeft, 3},
    {0xDE, Qt::Key_Apostrophe},
};

unsigned FindVirtualKey(const auto& ranges, Qt::Key key) {
    // A key below the range wraps to a huge unsigned step, so one comparison checks both ends.
    // Key_C is 2 steps from Key_A and gives 'C'.
    for (const KeyRange& range : ranges)
        if (const unsigned step = key - range.qtKey; step < range.count) return range.virtualKey + step;
    return 0;
}

}

unsigned ToVirtualKey(QKeyCombination key) {
    const unsigned onKeypad = key.keyboardModifiers() & Qt::KeypadModifier ? FindVirtualKey(kKeypad, key.key()) : 0;
    return onKeypad ? onKeypad : FindVirtualKey(kKeys, key.key());
}

unsigned ToVirtualKey(const QKeyEvent& event) {
    constexpr unsigned kScanCodeOfOne = 10; // under X11 and Wayland; the row ends with 0
    // Scan code 10 gives place 0 and the digit 1, code 19 gives place 9 and the digit 0. Smaller
    // codes wrap and fail the test for the row.
    const unsigned place = event.nativeScanCode() - kScanCodeOfOne;
    // A letter that the layout puts on this row keeps its own key.
    const bool isPunctuation = event.key() < Qt::Key_Escape && !(event.key() >= Qt::Key_A && event.key() <= Qt::Key_Z);
    if (place < 10 && isPunctuation) return '0' + (place + 1) % 10;
    return ToVirtualKey(event.keyCombination());
}

unsigned ToKeyFlags(Qt::KeyboardModifiers modifiers) {
    unsigned flags = 0;
    if (modifiers & Qt::ShiftModifier) flags |= KEY_SHIFT;
    if (modifiers & Qt::ControlModifier) flags |= KEY_CONTROL;
    if (modifiers & Qt::AltModifier) flags |= KEY_ALT;
    return flags;
}
