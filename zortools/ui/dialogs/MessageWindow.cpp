/*
 * Turns a prompt with Win32 type bits into a Qt message box, and the button pressed into an answer
 * number. Separate bits of the type choose the buttons and the icon. `kButtons` links both sides,
 * as its index is the answer: it gives the default button and is searched for the result.
 */
#include "zortools/ui/dialogs/MessageWindow.h"

#include "platform/ui/QtText.h"
#include "platform/ui/Windows.h"

#include <QApplication>
#include <QMainWindow>
#include <QMessageBox>

namespace {

using Box = QMessageBox;

/// By answer.
constexpr Box::StandardButton kButtons[] = {Box::NoButton, Box::Ok,     Box::Cancel, Box::Abort,
                                            Box::Retry,    Box::Ignore, Box::Yes,    Box::No};

Box::StandardButtons GetButtons(unsigned type) {
    switch (type & MB_TYPEMASK) {
    case MB_OKCANCEL: return Box::Ok | Box::Cancel;
    case MB_ABORTRETRYIGNORE: return Box::Abort | Box::Retry | Box::Ignore;
    case MB_YESNOCANCEL: return Box::Yes | Box::No | Box::Cancel;
    case MB_YESNO: return Box::Yes | Box::No;
    case MB_RETRYCANCEL: return Box::Retry | Box::Cancel;
    default: return Box::Ok;
    }
}

Box::Icon GetIcon(unsigned type) {
    // Together the two flags cover the bits of all four icons: 0x30 | 0x40 is 0x70, while error is
    // 0x10 and question 0x20.
    switch (type & (MB_ICONWARNING | MB_ICONINFORMATION)) {
    case MB_ICONERROR: return Box::Critical;
    case MB_ICONQUESTION: return Box::Question;
    case MB_ICONWARNING: return Box::Warning;
    case MB_ICONINFORMATION: return Box::Information;
    default: return Box::NoIcon;
    }
}

}

CWnd* GetDialogOwner() {
    if (QWidget* modal = QApplication::activeModalWidget()) return modal;
    if (QWidget* active = QApplication::activeWindow()) return active;
    for (QWidget* window : QApplication::topLevelWidgets())
        if (window->isVisible() && qobject_cast<QMainWindow*>(window)) return window;
    return nullptr;
}

int ShowMessageWindow(const Prompt& prompt, CWnd* parent) {
    const CFocusKeeper focus;
    // The parent may be destroyed, and the box with it, while the modal loop runs; the pointer is
    // then null.
    const QPointer<Box> box = new Box(GetIcon(prompt.type), ToQString(prompt.caption), {}, GetButtons(prompt.type),
                                      parent ? parent->window() : GetDialogOwner());
    box->setTextFormat(Qt::PlainText);
    box->setText(ToQString(prompt.text));
    box->setDefaultButton(kButtons[GetDefaultAnswer(prompt.type)]);
    // Skips `NoButton`, so 0 is never an answer. `Yes` is found at index 6, which is `IDYES`; no
    // match counts as cancel.
    const auto* chosen = std::ranges::find(kButtons + 1, std::end(kButtons), RunModal(*box));
    if (box && box->parentWidget()) box->parentWidget()->activateWindow(); // it may not have been active yet
    delete box;
    return chosen == std::end(kButtons) ? IDCANCEL : static_cast<int>(chosen - kButtons);
}
