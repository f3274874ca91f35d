/*
 * Plays the user: sends mouse and key events to windows and answers modal ones. Events go to the
 * native window and not to the widget, so Qt chooses the receiver as it would for real input.
 * Nearly every action calls Settle() to let layouts, queued events and deletions take effect
 * before the test looks at the result. CModalAnswers works from a timer, since a modal window
 * keeps the test's own code waiting.
 */
#include "tests/windows/Driver.h"

#include "platform/core/Prompt.h"

#include <QApplication>
#include <QCheckBox>
#include <QDir>
#include <QMessageBox>
#include <QRadioButton>
#include <QTest>
#include <QTimer>
#include <QWindow>
#include <gtest/gtest.h>

namespace {

QPoint InWindow(QWidget* widget, Place at) {
    const bool boxed = qobject_cast<QCheckBox*>(widget) || qobject_cast<QRadioButton*>(widget);
    // A check box may be much wider than its text, and a click on the empty part does nothing, so
    // the usual place is near the left edge.
    const QPoint usual = boxed ? QPoint(8, widget->height() / 2) : widget->rect().center();
    return widget->mapTo(widget->window(), at.value_or(usual));
}

void SendMouse(QTest::MouseAction action, QWidget* widget, Place at, Qt::MouseButton button,
               Qt::KeyboardModifiers keys) {
    ASSERT_TRUE(widget && widget->window()->windowHandle()) << "no such widget on screen";
    // Settling may delete the widget, and the event may too, so it is not used after the event.
    const QPointer<QWidget> alive = widget;
    Settle(); // layouts
    ASSERT_TRUE(alive);
    QTest::mouseEvent(action, widget->window()->windowHandle(), button, keys, InWindow(widget, at));
    Settle();
}

QWindow* GetKeyWindow() {
    Settle();
    // An open menu or list takes the keys although it need not be the focus window.
    if (QWidget* popup = QApplication::activePopupWidget()) return popup->windowHandle();
    return WaitFor([] { return QGuiApplication::focusWindow(); }, 5000) ? QGuiApplication::focusWindow() : nullptr;
}

QWidget* FindButton(QWidget& window, unsigned id) {
    using Box = QMessageBox;
    // The index is the Windows number of the button, so the order matters: IDOK is 1 and IDYES is
    // 6.
    constexpr Box::StandardButton kButtons[] = {Box::NoButton, Box::Ok,     Box::Cancel, Box::Abort,
                                                Box::Retry,    Box::Ignore, Box::Yes,    Box::No};
    auto* box = qobject_cast<Box*>(&window);
    return box && id <= IDNO ? box->button(kButtons[id]) : FindControl(&window, id);
}

void Dismiss(QWidget& window) {
    if (auto* dialog = qobject_cast<QDialog*>(&window)) dialog->QDialog::done(IDCANCEL);
}

}

bool WaitFor(const std::function<bool()>& condition, int milliseconds) {
    return QTest::qWaitFor(condition, milliseconds);
}

void Settle() {
    for (int round = 0; round < 3; round++) { // what is queued may queue more
        QCoreApplication::processEvents();
        // processEvents() can leave objects given to deleteLater() alive, so their deletion is
        // sent for explicitly.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
}

void Show(QWidget& window) {
    window.show();
    EXPECT_TRUE(QTest::qWaitForWindowExposed(&window, 30000));
    window.activateWindow();
    // Keys go to the focus window, so a test may only type once this window is active.
    EXPECT_TRUE(WaitFor([&] { return QApplication::activeWindow() == window.window(); }));
    Settle();
}

void Click(QWidget* widget, Place at, Qt::MouseButton button, Qt::KeyboardModifiers keys) {
    SendMouse(QTest::MouseClick, widget, at, button, keys);
}

void DoubleClick(QWidget* widget, Place at) { SendMouse(QTest::MouseDClick, widget, at, Qt::LeftButton, {}); }

void PressMouse(QWidget* widget, Place at, Qt::MouseButton button, Qt::KeyboardModifiers keys) {
    SendMouse(QTest::MousePress, widget, at, button, keys);
}

void MoveMouse(QWidget* widget, Place at) { SendMouse(QTest::MouseMove, widget, at, Qt::NoButton, {}); }

void ReleaseMouse(QWidget* widget, Place at, Qt::MouseButton button, Qt::KeyboardModifiers keys) {
    SendMouse(QTest::MouseRelease, widget, at, button, keys);
}

void Drag(QWidget* widget, QPoint from, QPoint to, Qt::KeyboardModifiers keys) {
    constexpr int kSteps = 4;
    QWidget* window = widget->window(); // the widget may move with the pointer
    const QPoint start = widget->mapTo(window, from);
    PressMouse(window, start, Qt::LeftButton, keys);
    // Multiplying before dividing makes the last step land on the goal: a drag by 40 moves to 10,
    // 20, 30 and 40.
    for (int step = 1; step <= kSteps; step++)
        SendMouse(QTest::MouseMove, window, start + (to - from) * step / kSteps, Qt::NoButton, keys);
    ReleaseMouse(window, start + to - from, Qt::LeftButton, keys);
}

void TurnWheel(QWidget* widget, int notches, Place at, Qt::KeyboardModifiers keys) {
    const QPoint place = InWindow(widget, at);
    // One notch is 120 units of Qt's angle; a positive number turns the wheel away from the user.
    QWheelEvent event(place, widget->window()->mapToGlobal(place), {}, {0, notches * 120}, Qt::NoButton, keys,
                      Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(widget->window()->windowHandle(), &event);
    Settle();
}

void PressKey(Qt::Key key, Qt::KeyboardModifiers keys) {
    QWindow* window = GetKeyWindow();
    ASSERT_TRUE(window) << "no window has the focus";
    QTest::keyClick(window, key, keys);
    Settle();
}

void TypeText(const QString& text) {
    for (const QChar c : text) {
        // Asked for again at each character, as the one before may have moved the focus or opened
        // a popup.
        QWindow* window = GetKeyWindow();
        ASSERT_TRUE(window) << "no window has the focus";
        // Qt's codes for letters are those of the capitals, so "a" is sent as Key_A with the text
        // "a".
        QTest::sendKeyEvent(QTest::Click, window, Qt::Key(c.toUpper().unicode()), QString(c), {});
    }
    Settle();
}

void Fill(QWidget* edit, const QString& text) {
    ASSERT_TRUE(edit);
    edit->setFocus();
    PressKey(Qt::Key_A, Qt::ControlModifier);
    // Typing replaces the selected text, but typing nothing would leave it there, hence Delete.
    text.isEmpty() ? PressKey(Qt::Key_Delete) : TypeText(text);
}

CModalAnswers::CModalAnswers() { Look(); }

// Each answer has to be used up by then, so this object must outlive the call that opens the
// windows.
CModalAnswers::~CModalAnswers() { EXPECT_TRUE(m_answers.empty()) << "a modal window never came"; }

CModalAnswers& CModalAnswers::Then(Answer answer) {
    m_answers.push_back(std::move(answer));
    return *this;
}

// A missing button fails the test and closes the dialog, or the call that opened it would not
// return.
CModalAnswers& CModalAnswers::Press(unsigned id) {
    return Then([id](QWidget& window) {
        QWidget* button = FindButton(window, id);
        if (button) return Click(button);
        ADD_FAILURE() << "no button " << id;
        Dismiss(window);
    });
}

void CModalAnswers::Look() {
    QTimer::singleShot(2, this, &CModalAnswers::Look); // a new timer, as an answer may open the next window
    // A window that was hidden and is shown again counts as new and takes the next answer.
    m_answered.removeIf([](const QWidget* window) { return !window || !window->isVisible(); });
    QWidget* window = QApplication::activeModalWidget();
    if (!window || m_answered.contains(window)) return;
    if (window->inherits("CTopInfoWnd") || window->inherits("CSearchFileInfo")) return; // they ask nothing
    // Activation takes time, so the answer waits for a later round, when clicks and keys will
    // reach the window.
    if (QApplication::activeWindow() != window) return window->activateWindow();
    // Noted before the answer runs: the answer processes events, in which Look() runs again and
    // would answer the same window twice.
    m_answered.append(window);
    auto* box = qobject_cast<QMessageBox*>(window);
    if (box) m_messages.append(box->text());
    if (m_answers.empty()) {
        ADD_FAILURE() << "an unexpected " << window->metaObject()->className() << ": "
                      << (box ? box->text() : window->windowTitle()).toStdString();
        return Dismiss(*window);
    }
    // Taken off the list first, so that a window opened by this answer gets the next one.
    const Answer answer = std::move(m_answers.front());
    m_answers.pop_front();
    const QPointer<QWidget> alive = window;
    answer(*window);
    if (alive && testing::Test::HasFailure()) Dismiss(*window); // or the test would wait for ever
}

// Does nothing unless the variable names a folder, which is made if need be.
void SaveScreenshot(QWidget& window, const QString& name) {
    const QString folder = qEnvironmentVariable("OMBREVAX_SCREENSHOTS");
    if (folder.isEmpty()) return;
    Settle();
    QDir().mkpath(folder);
    EXPECT_TRUE(window.grab().save(folder + "/" + name + ".png"));
}
