#pragma once

#include <QLineEdit>

/// Keys that a dialog would use itself.
enum HotKeyValidKeys : unsigned { HOTKEY_RETURN = 0x1, HOTKEY_SPACE = 0x2, HOTKEY_ESCAPE = 0x4, HOTKEY_TAB = 0x8 };

/// A field that takes a key with its modifiers (see `ZorKey2HotKey`) and reports `EN_CHANGE`. It refuses F12, and once
/// it has a key it is never empty again.
class CCustomHotKeyCtrl : public QLineEdit {
    Q_OBJECT
public:
    explicit CCustomHotKeyCtrl(QWidget* parent = nullptr);

    uint16_t GetHotKey() const { return m_hotKey; }
    /// A value without a key brings the last key back, unless it has modifiers while some are held.
    void SetHotKey(uint16_t hotKey);
    /// Space and Escape at first.
    void SetValidKeys(unsigned validKeys) { m_validKeys = validKeys; }

protected:
    bool event(QEvent* event) override;

private:
    bool Takes(unsigned virtualKey) const;
    void Show(uint16_t hotKey);

    uint16_t m_hotKey = 0;
    uint16_t m_lastValid = 0;
    unsigned m_validKeys = HOTKEY_SPACE | HOTKEY_ESCAPE;
};
