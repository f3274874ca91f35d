#pragma once

#include <QPointer>
#include <QWidget>

class QDialog;

/// Brings the layouts in a widget up to date after controls were hidden or shown, the innermost first.
void ActivateLayouts(QWidget& widget);

/// Gives a window the height that its content asks for, also where texts wrap. One that is on screen keeps its width
/// unless it needs more.
void FitToContents(QWidget& window);

/// An area for what may be taller than the screen.
QWidget* MakeScrollArea(QWidget* contents);

/// Makes Qt's own buttons and dialogs speak the language of our texts; to be called again when that changes.
void InstallQtTranslations();

/// Notes the active window and the focus, and hands both back at its end: not every desktop does that when a modal
/// window goes.
class CFocusKeeper {
public:
    CFocusKeeper();
    ~CFocusKeeper();
    CFocusKeeper(const CFocusKeeper&) = delete;
    CFocusKeeper& operator=(const CFocusKeeper&) = delete;

private:
    QPointer<QWidget> m_active;
    QPointer<QWidget> m_focus;
};

/// `QDialog::exec` that keeps the focus, and shows no wait cursor for an operation that now waits for the user.
int RunModal(QDialog& dialog);
