// CDefaultDlg: what the user does to the controls, and the keyboard.

#include "platform/ui/QtText.h"
#include "platform/ui/Section.h"
#include "platform/ui/UpDown.h"
#include "zortools/foundation/text/Decimals.h"
#include "zortools/ui/controls/CustomHotKeyCtrl.h"
#include "zortools/ui/dialogs/DialogParts.h"

#include <QComboBox>
#include <QCoreApplication>
#include <QDateTimeEdit>
#include <QDialog>
#include <QKeyEvent>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QRadioButton>
#include <QRegularExpression>
#include <QSlider>
#include <QTextEdit>
#include <cmath>

namespace {

// Turns what the user does to the controls into a control number and a notify code, from which the
// owner starts a change cycle. `Watch` installs the listener as an event filter and has `Connect`
// tie up the signals; what has no signal, such as the focus, a dropped list or a key, is caught in
// `eventFilter`. `Report` drops whatever comes while the dialog is changing, so values the dialog
// writes itself do not return as input. Keys that the controls leave unused end in `OnDialogKey`.
constexpr int kMostSteppedDecimals = 7;

// Null matches no kind, since `qobject_cast` passes it on; `MoveFocusToOk` relies on this when
// nothing has the focus.
template <class... Kinds> bool Is(const QObject* object) { return (qobject_cast<const Kinds*>(object) || ...); }

/// The number of the text, one step on: whole units for up to one decimal, else in the last decimal but one.
std::optional<QString> Step(QString text, int direction) {
    text.replace(',', '.');
    static const QRegularExpression pattern(R"(^\s*([-+]?\d*)(?:\.(\d*))?)");
    const auto match = pattern.match(text);
    bool scanned = false;
    // Without a point the number stays an integer and loses no digits. A text without a leading
    // number, or a step beyond 64 bits, gives nothing, and `OnStep` then leaves the edit alone.
    if (!text.contains('.')) {
        const qlonglong value = match.captured(1).toLongLong(&scanned);
        qlonglong next;
        if (!scanned || __builtin_add_overflow(value, direction, &next)) return std::nullopt;
        return QString::number(next);
    }
    const double value = match.captured().toDouble(&scanned);
    // "1.25" has two decimals, so the step is 1 / 10 = 0.1 and the result "1.35"; "2.5" has one,
    // so the step is 1 and the result "3.5". The lower limit keeps the exponent from going
    // negative when no digit follows the point.
    const int decimals = std::clamp(static_cast<int>(match.capturedLength(2)), 1, kMostSteppedDecimals);
    if (!scanned) return std::nullopt;
    return QString::number(value + direction / std::pow(10, decimals - 1), 'f', decimals);
}

unsigned ToScrollCode(int action) {
    switch (action) {
    case QSlider::SliderSingleStepSub: return TB_LINEUP;
    case QSlider::SliderSingleStepAdd: return TB_LINEDOWN;
    case QSlider::SliderPageStepSub: return TB_PAGEUP;
    case QSlider::SliderPageStepAdd: return TB_PAGEDOWN;
    case QSlider::SliderToMinimum: return TB_TOP;
    case QSlider::SliderToMaximum: return TB_BOTTOM;
    default: return TB_THUMBTRACK;
    }
}

/// Whether a key is for the frame's shortcuts: no character, nothing that moves or edits, not the clipboard's.
bool IsShortcut(const QKeyEvent& event) {
    const int key = event.key();
    if (key >= Qt::Key_F2 && key <= Qt::Key_F24) return true;
    // Qt numbers the keys without a character from `Key_Escape` up, so this range has letters,
    // digits and signs, but neither Space nor the arrows.
    const bool character = key > Qt::Key_Space && key < Qt::Key_Escape;
    return character && event.modifiers() & Qt::ControlModifier && key != Qt::Key_C && key != Qt::Key_V &&
           key != Qt::Key_X;
}

}

void CDefaultDlg::CListener::Watch(QWidget* control) {
    // A second round of connections would report each change twice.
    if (m_watched.contains(control)) return;
    m_watched.append(control);
    control->installEventFilter(this);
    Connect(control);
}

void CDefaultDlg::CListener::Connect(QWidget* control) {
    const auto report = [this, control](unsigned code) { return [this, control, code] { Report(control, code); }; };
    // This test has to come first, because a hot-key field also passes for a line edit.
    if (Is<CCustomHotKeyCtrl>(control)) return; // it reports by itself
    if (auto* edit = qobject_cast<QLineEdit*>(control)) {
        connect(edit, &QLineEdit::textChanged, this, report(EN_CHANGE));
        // The arrows are found through their buddy, so they must exist by the time their edit is
        // watched.
        for (CUpDown* arrows : edit->parentWidget()->findChildren<CUpDown*>())
            if (arrows->GetBuddy() == edit)
                connect(arrows, &CUpDown::Stepped, this, [this, edit](int direction) { OnStep(edit, direction); });
    } else if (auto* lines = qobject_cast<QPlainTextEdit*>(control)) {
        connect(lines, &QPlainTextEdit::textChanged, this, report(EN_CHANGE));
    } else if (auto* rich = qobject_cast<QTextEdit*>(control)) {
        connect(rich, &QTextEdit::textChanged, this, report(EN_CHANGE));
    } else if (auto* button = qobject_cast<QAbstractButton*>(control)) {
        connect(button, &QAbstractButton::clicked, this, report(BN_CLICKED));
    } else if (auto* combo = qobject_cast<QComboBox*>(control)) {
        // `activated` is sent for the user's choice and not for `setCurrentIndex`.
        connect(combo, &QComboBox::activated, this, report(CBN_SELCHANGE));
        if (combo->lineEdit()) connect(combo->lineEdit(), &QLineEdit::textEdited, this, report(CBN_EDITUPDATE));
        combo->view()->window()->installEventFilter(this);
    } else if (auto* list = qobject_cast<QListWidget*>(control)) {
        connect(list, &QListWidget::itemSelectionChanged, this, report(LBN_SELCHANGE));
    } else if (auto* slider = qobject_cast<QSlider*>(control)) {
        connect(slider, &QSlider::actionTriggered, this, [this, slider](int action) {
            // The position is already the new one. At the end of the range a further step leaves
            // both equal, and nothing is reported.
            if (slider->value() == slider->sliderPosition()) return;
            slider->setValue(slider->sliderPosition()); // the signal comes before the value follows
            Report(slider, ToScrollCode(action));
        });
        connect(slider, &QSlider::sliderReleased, this, report(TB_ENDTRACK));
    } else if (auto* date = qobject_cast<QDateTimeEdit*>(control)) {
        connect(date, &QDateTimeEdit::dateTimeChanged, this, report(DTN_DATETIMECHANGE));
    }
}

void CDefaultDlg::CListener::Report(const QWidget* control, unsigned code) {
    const unsigned id = GetControlId(control);
    // `VerifyData` takes the number 0 for the start-up, so a control without a number must not
    // report.
    if (id && !m_owner.IsChanging()) m_owner.Report(id, code);
}

void CDefaultDlg::CListener::OnStep(QWidget* edit, int direction) {
    const unsigned id = GetControlId(edit);
    const std::optional<QString> text = Step(ToQString(m_owner.GetText(id)), direction);
    if (!text) return;
    // `SetText` keeps the edit's own signal from being heard, so the cycle is started by hand.
    // With `fromControl` false the edit is rewritten even while it has the focus, so a step past a
    // bound can show the clamped number.
    m_owner.SetText(id, ShowDecimals(FromQString(*text)));
    m_owner.DialogChange(id, false, EN_CHANGE);
}

void CDefaultDlg::CListener::OnFocus(QWidget* control, const QFocusEvent& event) {
    // A context menu or a dropped list just borrows the focus; the user has not left the control.
    if (m_owner.IsChanging() || event.reason() == Qt::PopupFocusReason) return;
    const unsigned id = GetControlId(control);
    const bool edit = Is<QLineEdit, QPlainTextEdit, QTextEdit>(control);
    if (Is<CCustomHotKeyCtrl>(control)) {
        m_owner.OnFocusChanged(id, event.gotFocus());
    } else if (event.gotFocus()) {
        if (!edit || control->property("readOnly").toBool()) return;
        m_owner.OnFocusChanged(id, true);
        auto* line = qobject_cast<QLineEdit*>(control);
        // After a return from another window, selecting a half-typed text would let the next key
        // replace it.
        const bool resumed = line && line->isModified() && event.reason() == Qt::ActiveWindowFocusReason;
        if (line && !resumed) // once the click has placed the caret
            QMetaObject::invokeMethod(
                line,
                [line] {
                    if (line->hasFocus()) line->selectAll();
                },
                Qt::QueuedConnection);
    } else if (edit || Is<QComboBox, QListWidget>(control)) {
        // The focus has already moved on, so `IsTypingIn` is false and the cycle can write the
        // checked value into the edit.
        m_owner.OnFocusChanged(id, false);
        Report(control, edit ? EN_KILLFOCUS : Is<QComboBox>(control) ? CBN_KILLFOCUS : LBN_KILLFOCUS);
    }
}

bool CDefaultDlg::CListener::eventFilter(QObject* watched, QEvent* event) {
    auto* widget = static_cast<QWidget*>(watched);
    const QEvent::Type type = event->type();
    if (!m_owner.IsCreated()) return false;
    // `postEvent` takes ownership of the stored press. `release` also empties the pointer, so a
    // key release that travels on from a control to the dialog does not send it twice.
    if (type == QEvent::KeyRelease && m_relayed)
        QCoreApplication::postEvent(m_owner.m_dialog->window(), m_relayed.release());
    if (type == QEvent::FocusOut) m_relayed.reset(); // the release goes elsewhere

    if (widget == m_owner.m_dialog) {
        if (type == QEvent::KeyPress) return OnDialogKey(*static_cast<QKeyEvent*>(event));
        if (type != CControlEvent::GetType()) return m_owner.OnPanelEvent(*event);
        const auto& report = *static_cast<CControlEvent*>(event);
        if (Is<CSection>(report.control)) m_owner.Refit();
        Report(report.control, report.code);
        return true;
    }
    if (widget->isWindow()) { // the list of a combo box; it closes before the choice is told
        const unsigned id = GetControlId(widget->parentWidget());
        if (type == QEvent::Show) Report(widget->parentWidget(), CBN_DROPDOWN);
        // The posted work keeps the number, not the pointer, and looks the combo box up when it
        // runs.
        if (type == QEvent::Hide) m_owner.Post([this, id] { Report(m_owner.GetDlgItem(id), CBN_CLOSEUP); });
    } else if (type == QEvent::FocusIn || type == QEvent::FocusOut) {
        OnFocus(widget, *static_cast<QFocusEvent*>(event));
    } else if (type == QEvent::MouseButtonDblClick && Is<QRadioButton>(widget) && widget->isEnabled()) {
        // An event filter sees clicks on a disabled button too, hence the test for an enabled one.
        Report(widget, BN_DOUBLECLICKED);
    } else if (type == QEvent::KeyRelease && Is<QSlider>(widget)) {
        const auto& key = *static_cast<QKeyEvent*>(event);
        // `sliderReleased` covers the mouse only. The keys from Home to Page Down include the
        // arrows, and the releases that auto-repeat produces are not the end of the movement.
        if (!key.isAutoRepeat() && key.key() >= Qt::Key_Home && key.key() <= Qt::Key_PageDown)
            Report(widget, TB_ENDTRACK);
    }
    return false;
}

bool CDefaultDlg::CListener::OnDialogKey(QKeyEvent& event) {
    // True uses the key up. False lets it go on, and a `QDialog` then takes Escape as Cancel and
    // Enter as a press of the default button.
    event.accept();
    switch (event.key()) {
    case Qt::Key_Escape: return IsPanelOfFrame() || m_owner.IsFlagSet(DLG_NO_CANCEL);
    case Qt::Key_Return:
    case Qt::Key_Enter: return !m_owner.IsFlagSet(DLG_ENTER_IN_EDIT) && MoveFocusToOk();
    case Qt::Key_F1: m_owner.OnHelp(); return false;
    default: // the frame gets a shortcut once, at its release
        m_relayed.reset(IsPanelOfFrame() && IsShortcut(event) ? event.clone() : nullptr);
        return m_relayed != nullptr;
    }
}

/// Leaving the edit has its value checked before a second Enter presses OK.
bool CDefaultDlg::CListener::MoveFocusToOk() {
    QWidget* dialog = m_owner.m_dialog;
    const QWidget* focus = dialog->focusWidget();
    const auto* combo = qobject_cast<const QComboBox*>(focus);
    // Elsewhere Enter keeps its usual effect, which is how the second Enter gets through once the
    // focus is on OK.
    if (!(combo ? combo->isEditable() : Is<QLineEdit>(focus)) || Is<CCustomHotKeyCtrl>(focus)) return false;
    QWidget* ok = FindControl(dialog, IDOK);
    // A page can have its OK button in the window around it.
    if (!ok && !dialog->isWindow()) ok = FindControl(dialog->window(), IDOK);
    if (ok && ok->isEnabled())
        ok->setFocus();
    else if (ok || dialog->parentWidget())
        dialog->setFocus();
    return true;
}

bool CDefaultDlg::CListener::IsPanelOfFrame() const {
    return !m_owner.m_dialog->isWindow() && !Is<QDialog>(m_owner.m_dialog->window());
}
