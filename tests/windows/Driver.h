#pragma once

#include "platform/ui/Controls.h"

#include <QPointer>
#include <QWidget>
#include <deque>
#include <functional>
#include <optional>

// Works windows as a user does. Input goes to the window and not to the widget, so that the focus, modal windows and
// what lies under the pointer count.

/// Runs the event loop until the condition holds; false when it still does not after that long.
[[nodiscard]] bool WaitFor(const std::function<bool()>& condition, int milliseconds = 30000);
/// Delivers what is queued, deferred deletions included.
void Settle();
/// Shows the window and waits until it is the active one.
void Show(QWidget& window);

/// Places are in the widget's coordinates; without one it is the middle, or the box of a check or radio button.
using Place = std::optional<QPoint>;
void Click(QWidget* widget, Place at = {}, Qt::MouseButton button = Qt::LeftButton, Qt::KeyboardModifiers keys = {});
void DoubleClick(QWidget* widget, Place at = {});
void PressMouse(QWidget* widget, Place at = {}, Qt::MouseButton button = Qt::LeftButton,
                Qt::KeyboardModifiers keys = {});
void MoveMouse(QWidget* widget, Place at = {});
void ReleaseMouse(QWidget* widget, Place at = {}, Qt::MouseButton button = Qt::LeftButton,
                  Qt::KeyboardModifiers keys = {});
/// Presses the left button, moves in some steps and lets go.
void Drag(QWidget* widget, QPoint from, QPoint to, Qt::KeyboardModifiers keys = {});
/// Positive notches turn away from the user.
void TurnWheel(QWidget* widget, int notches, Place at = {}, Qt::KeyboardModifiers keys = {});

/// Keys go to the window that has the focus.
void PressKey(Qt::Key key, Qt::KeyboardModifiers keys = {});
void TypeText(const QString& text);
/// Gives an edit the focus and types over what it holds.
void Fill(QWidget* edit, const QString& text);

/// Answers modal windows while it lives: each one that opens gets the next answer. One that comes unasked is closed
/// and fails the test, as does an answer that is left over.
///
///     CModalAnswers answers;
///     answers.Then([](QWidget& dialog) { Fill(FindControl(&dialog, kWidth), "x"); Click(FindControl(&dialog, IDOK));
///     ... })
///         .Press(IDOK); // the warning that this opens
class CModalAnswers : public QObject {
public:
    using Answer = std::function<void(QWidget& window)>;

    CModalAnswers();
    ~CModalAnswers() override;

    CModalAnswers& Then(Answer answer);
    /// Clicks the button of that number; those of a message box are `IDOK`, `IDYES` and so on.
    CModalAnswers& Press(unsigned id);
    /// The texts of the message boxes so far.
    const QStringList& GetMessages() const { return m_messages; }

private:
    void Look();

    std::deque<Answer> m_answers;
    QList<QPointer<QWidget>> m_answered; // and still open
    QStringList m_messages;
};

/// Writes "<name>.png" into the folder that OMBREVAX_SCREENSHOTS names; nothing without it.
void SaveScreenshot(QWidget& window, const QString& name);
