/*
 * Captures key presses as one hot key and shows its name, instead of letting the user edit the
 * line. event asks Takes which keys to capture, SetHotKey chooses between the new value and the
 * last one that had a key, and Show stores the choice and writes its text.
 */
#include "zortools/ui/controls/CustomHotKeyCtrl.h"

#include "platform/ui/Controls.h"
#include "platform/ui/QtKeys.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/Keys.h"

#include <QGuiApplication>
#include <QKeyEvent>

namespace {

constexpr uint16_t kKeyBits = 0xFF;

}

CCustomHotKeyCtrl::CCustomHotKeyCtrl(QWidget* parent) : QLineEdit(parent) {
    setContextMenuPolicy(Qt::NoContextMenu);
    setAcceptDrops(false);
    setAttribute(Qt::WA_InputMethodEnabled, false);
    connect(this, &QLineEdit::textEdited, this, [this] { Show(m_hotKey); }); // pasted by the middle button
}

void CCustomHotKeyCtrl::SetHotKey(uint16_t hotKey) {
    const bool held = ToKeyFlags(QGuiApplication::keyboardModifiers());
    if (hotKey & kKeyBits) m_lastValid = hotKey;
    // A value with a key has just become m_lastValid, so either branch shows it. The choice
    // matters only for modifiers alone.
    Show(hotKey && held ? hotKey : m_lastValid);
}

void CCustomHotKeyCtrl::Show(uint16_t hotKey) {
    unsigned key, modifiers;
    HotKey2ZorKey(m_hotKey = hotKey, key, modifiers);
    setText(hotKey ? ToQString(Key2String(key, modifiers)) : QString());
}

bool CCustomHotKeyCtrl::Takes(unsigned virtualKey) const {
    switch (virtualKey) {
    case VK_RETURN: return m_validKeys & HOTKEY_RETURN;
    case VK_SPACE: return m_validKeys & HOTKEY_SPACE;
    case VK_ESCAPE: return m_validKeys & HOTKEY_ESCAPE;
    case VK_TAB: return m_validKeys & HOTKEY_TAB;
    case 0:
    case VK_SHIFT:
    case VK_CONTROL:
    case VK_MENU:
    case VK_F12: return false;
    default: return true;
    }
}

bool CCustomHotKeyCtrl::event(QEvent* event) {
    // Qt sends ShortcutOverride ahead of the key press. Accepting it keeps the key from triggering
    // a shortcut; the value is stored only at the press itself.
    if (event->type() != QEvent::KeyPress && event->type() != QEvent::ShortcutOverride) return QLineEdit::event(event);
    const auto& press = *static_cast<QKeyEvent*>(event);
    const unsigned key = ToVirtualKey(press);
    if (!Takes(key)) {
        if (key == VK_TAB) return QLineEdit::event(event); // moves the focus
        // Refused Return and Escape stay unaccepted so that the dialog can have them; other
        // refused keys, such as F12, end here.
        event->setAccepted(key != VK_RETURN && key != VK_ESCAPE);
        return true;
    }
    event->accept();
    if (event->type() == QEvent::KeyPress) {
        SetHotKey(ZorKey2HotKey(key, ToKeyFlags(press.modifiers())));
        NotifyParent(this, EN_CHANGE);
    }
    return true;
}
