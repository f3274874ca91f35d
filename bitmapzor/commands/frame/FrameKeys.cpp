/*
 * Filters widget events for the frame and turns key presses into commands. `eventFilter` lets each
 * key through once, `PreTranslateMessage` offers it to the callbacks, and `ProcessKeyMsg` gives it
 * to the current command before it looks for a shortcut. Qt asks with `ShortcutOverride` before it
 * sends the key press: the first is merely claimed, the second runs the command. Both use
 * `TakesKeysOf` and `FindShortcut`, so that what is claimed is also what gets run.
 */
#include "bitmapzor/commands/frame/CommandFrameWnd.h"
#include "platform/ui/QtKeys.h"
#include "zortools/ui/frames/WindowTools.h"

#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPlainTextEdit>

// A combo box counts only if one can type in it. Null is no edit field.
bool CCommandFrameWnd::IsEditField(const QWidget* widget) {
    const auto* combo = qobject_cast<const QComboBox*>(widget);
    return qobject_cast<const QLineEdit*>(widget) || qobject_cast<const QAbstractSpinBox*>(widget) ||
           qobject_cast<const QTextEdit*>(widget) || qobject_cast<const QPlainTextEdit*>(widget) ||
           (combo && combo->isEditable());
}

/// A key that the widget with the focus ignores comes again for each of its parents. Panels and dialogs pass copies on
/// to the frame.
bool CCommandFrameWnd::IsFirstDelivery(const QWidget* target, const QEvent* key) {
    const QWidget* focus = QApplication::focusWidget();
    // Away from the focus and from menus, only the frame itself may take a key. The same event
    // climbing up from the focus widget has the address stored below and is refused; a copy made
    // by a panel has another and is accepted.
    if (target != focus && !qobject_cast<const QMenu*>(target))
        return target == this && (!focus || key != m_lastFocusKey);
    m_lastFocusKey = key;
    return true;
}

bool CCommandFrameWnd::eventFilter(QObject* watched, QEvent* event) {
    const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride;
    // Without callbacks, keys are all that matters, and the many other events leave here early.
    if (!watched->isWidgetType() || (!isKey && m_callbacks.empty())) return false;
    auto* target = static_cast<QWidget*>(watched);
    return (!isKey || IsFirstDelivery(target, event)) && FindFrame(target) == this &&
           PreTranslateMessage(target, event);
}

bool CCommandFrameWnd::PreTranslateMessage(QWidget* target, QEvent* event) {
    // Runs over a copy, because a callback may remove itself, as `CancelFullScreen` does.
    for (const auto& [callback, data] : std::vector(m_callbacks))
        if (callback(this, target, event, data)) return true;
    if (event->type() == QEvent::KeyPress) {
        const auto& key = *static_cast<QKeyEvent*>(event);
        // `TakesKeysOf` refuses keys while a menu is open, so help on the highlighted item has to
        // be handled before it.
        if (m_menuIsOpen && key.key() == Qt::Key_F1) return OnCommand(kHelpCommand);
        // Stays true if `RunGuarded` cuts the command short, and the key then goes no further.
        bool used = true;
        RunGuarded([&] { used = ProcessKeyMsg(target, key); });
        return used;
    }

    // A command's shortcut goes before a mnemonic of the menu bar.
    CommandKeyMode mode;
    if (event->type() != QEvent::ShortcutOverride || !TakesKeysOf(target) ||
        !FindShortcut(*static_cast<QKeyEvent*>(event), mode))
        return false;
    // Accepting makes Qt send the key as an ordinary press instead of using it for a shortcut or
    // mnemonic of its own.
    event->accept();
    return true;
}

bool CCommandFrameWnd::TakesKeysOf(const QWidget* target) const {
    return !m_menuIsOpen && isEnabled() && target->window() == window() && !IsEditField(target);
}

/// Null unless it is enabled.
CZorCommand* CCommandFrameWnd::FindShortcut(const QKeyEvent& event, CommandKeyMode& mode) {
    const unsigned key = ToVirtualKey(event), modifiers = KEY_VIRTUAL | ToKeyFlags(event.modifiers());
    CZorCommand* command = m_commands.GetCommandByKey(key, modifiers, mode);
    // Where plus is Shift and "=", Ctrl and plus arrives with Shift. If that finds nothing, the
    // second search drops Shift and finds a shortcut set for Ctrl and the plus key.
    if (!command && event.key() == Qt::Key_Plus) // typed with Shift on many keyboards
        command = m_commands.GetCommandByKey(VK_OEM_PLUS, modifiers & ~KEY_SHIFT, mode);
    m_commands.UpdateState(command);
    return m_commands.IsKeyShortcutEnabled(command) ? command : nullptr;
}

bool CCommandFrameWnd::ProcessKeyMsg(QWidget* target, const QKeyEvent& event) {
    if (event.type() != QEvent::KeyPress || !TakesKeysOf(target)) return false;
    if (const unsigned key = ToVirtualKey(event); key && m_commands.OnKey(key)) return true;
    CommandKeyMode mode;
    CZorCommand* command = FindShortcut(event, mode);
    // The key counts as used even if the command fails to open.
    if (command) RunCommand(command, mode == KEY_WITH_SHIFT ? unsigned(OPEN_WITH_DIALOG) : 0);
    return command;
}

// The index holds until an earlier callback is removed: after the first of three goes, index 2
// becomes 1.
int CCommandFrameWnd::AddMessageCallback(MessageCallback callback, void* data) {
    m_callbacks.push_back({callback, data});
    return int(m_callbacks.size()) - 1;
}

// Compares the function and not its data; of several equal entries the oldest goes.
bool CCommandFrameWnd::RemoveMessageCallback(MessageCallback callback) {
    const auto found = std::ranges::find(m_callbacks, callback, &CommandFrameMessageCallbackInfo::callback);
    if (found == m_callbacks.end()) return false;
    m_callbacks.erase(found);
    return true;
}

// Escape in another window, such as a dialog, is left to that window. If full screen is over
// already, the callback still removes itself but lets the key pass.
bool CCommandFrameWnd::CancelFullScreen(CCommandFrameWnd* frame, QWidget* target, QEvent* event, void*) {
    if (event->type() != QEvent::KeyPress || static_cast<QKeyEvent*>(event)->key() != Qt::Key_Escape ||
        target->window() != frame->window())
        return false;
    frame->RemoveMessageCallback(CancelFullScreen);
    if (!frame->IsFullScreen()) return false; // it has ended in another way
    frame->SetFullScreen(false);
    return true;
}
