/*
 * Opens windows in several looks and lists what is wrong with their layout. CheckInEveryLook()
 * sets up a CLook and calls the test's function, which hands its window to a check; that one shows
 * it, goes through its tabs, takes a screenshot and turns each entry of FindLayoutFaults() into a
 * failure. The other two entry points only differ in how the window comes to be. Application-wide
 * language, font and palette are shared state, which CLook changes and restores.
 */
#include "tests/windows/DialogCheck.h"

#include "platform/core/Prompt.h"
#include "platform/ui/UpDown.h"
#include "platform/ui/Windows.h"
#include "tests/windows/Driver.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QAccessible>
#include <QApplication>
#include <QButtonGroup>
#include <QComboBox>
#include <QDialog>
#include <QLabel>
#include <QLineEdit>
#include <QScrollArea>
#include <QSlider>
#include <QTabBar>
#include <QTabWidget>
#include <QToolBar>
#include <gtest/gtest.h>
#include <set>

namespace {

// Also false for null, which SticksOut() relies on where a parent has no parent itself.
template <class... Kinds> bool IsOneOf(const QWidget* widget) { return (qobject_cast<const Kinds*>(widget) || ...); }

/// A control whose inner widgets are its own affair.
bool IsControl(const QWidget* widget) {
    // Lists and text boxes are scroll areas and count as one control; a plain QScrollArea only
    // holds other widgets, so Collect() goes on inside it.
    return IsOneOf<QAbstractButton, QLineEdit, QComboBox, QAbstractSpinBox, QSlider, QTabBar, CUpDown, QToolBar>(
               widget) ||
           (IsOneOf<QAbstractScrollArea>(widget) && !IsOneOf<QScrollArea>(widget));
}

// Disabled controls are left out, and so are CUpDown and QToolBar: they are checked for size but
// need neither a name nor a stop for Tab.
bool TakesKeys(const QWidget* widget) {
    return widget->isEnabled() && IsControl(widget) && !IsOneOf<CUpDown, QToolBar>(widget);
}

void Collect(const QWidget& parent, QList<QWidget*>& widgets) {
    for (QWidget* child : parent.findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
        // What lies below a hidden widget is skipped with it, so the pages of a tab widget that
        // are not in front need a check of their own.
        if (child->isWindow() || !child->isVisible()) continue;
        if (IsControl(child) || IsOneOf<QLabel>(child)) widgets.append(child);
        if (!IsControl(child)) Collect(*child, widgets);
    }
}

QString GetName(QWidget* widget) {
    const QAccessibleInterface* accessible = QAccessible::queryAccessibleInterface(widget);
    // A combo box must have been given a name: Qt may otherwise answer with the text chosen in it,
    // and a missing label would go unseen.
    if (!widget->accessibleName().isEmpty() || IsOneOf<QComboBox>(widget)) return widget->accessibleName();
    return accessible ? accessible->text(QAccessible::Name) : QString();
}

bool IsCut(const QWidget* widget) {
    const auto* label = qobject_cast<const QLabel*>(widget);
    if (label && label->text().isEmpty()) return false;
    // A wrapped text is cut when its lines at the present width need more height than there is.
    if (label && label->wordWrap()) return label->heightForWidth(label->width()) > label->height();
    const QSize needed = widget->minimumSizeHint();
    // These are only asked to have some size, as they may be smaller than their hint.
    if (IsOneOf<QAbstractScrollArea, CUpDown, QToolBar>(widget)) return widget->size().isEmpty();
    return widget->width() < needed.width() || widget->height() < needed.height();
}

// Climbs to the window, since a widget can fit its parent while that parent sticks out of the next
// one. Inside a QScrollArea the climb ends at the contents, which may be larger than the view.
bool SticksOut(const QWidget* widget) {
    for (; !widget->isWindow(); widget = widget->parentWidget()) {
        const QWidget* parent = widget->parentWidget();
        if (IsOneOf<QScrollArea>(parent->parentWidget())) return false; // it scrolls
        if (!parent->rect().contains(widget->geometry())) return true;
    }
    return false;
}

/// The key that goes to a widget, or to the one that a label stands for.
QKeySequence GetKey(const QWidget* widget) {
    const auto* label = qobject_cast<const QLabel*>(widget);
    const auto* button = qobject_cast<const QAbstractButton*>(widget);
    // An ampersand in a label without a buddy leads nowhere and so takes no key.
    return QKeySequence::mnemonic(label && label->buddy() ? label->text() : button ? button->text() : QString());
}

// Starts from wherever the focus is and ends when a widget comes up again, by which time the first
// one has been met too. `most` ends the loop when the focus never moves on.
QList<QWidget*> GetTabStops(QWidget& window, qsizetype most) {
    QList<QWidget*> stops;
    for (qsizetype i = 0; i < most; i++) {
        PressKey(Qt::Key_Tab);
        if (!stops.isEmpty() && stops.last() == window.focusWidget()) continue; // the next field of a date
        if (stops.contains(window.focusWidget())) break;
        stops.append(window.focusWidget());
    }
    return stops;
}

/// One stop serves a group of radio buttons; the arrow keys do the rest.
bool IsReached(const QWidget* widget, const QList<QWidget*>& stops) {
    const auto* button = qobject_cast<const QAbstractButton*>(widget);
    return std::ranges::any_of(stops, [&](const QWidget* stop) {
        const auto* other = qobject_cast<const QAbstractButton*>(stop);
        // A stop may also lie inside the widget, as with a control that passes the focus to an
        // inner edit.
        return stop == widget || widget->isAncestorOf(stop) ||
               (button && other && button->group() && button->group() == other->group());
    });
}

QPalette MakeDarkPalette() {
    QPalette palette(QColor(58, 58, 60), QColor(45, 45, 47));
    palette.setColor(QPalette::Base, QColor(30, 30, 32));
    // Disabled texts get a grey of their own, to differ from enabled ones.
    for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
        palette.setColor(QPalette::Disabled, role, QColor(130, 130, 130));
    return palette;
}

void Check(QWidget& window, const QString& name) {
    // The picture comes first, because the search for faults moves the focus with Tab.
    SaveScreenshot(window, name);
    for (const QString& fault : FindLayoutFaults(window)) ADD_FAILURE() << (name + ": " + fault).toStdString();
}

}

QStringList FindLayoutFaults(QWidget& window) {
    Settle();
    QList<QWidget*> widgets;
    Collect(window, widgets);
    QStringList faults;
    const auto report = [&](QWidget* widget, const char* fault) {
        faults << QString("%1 %2 \"%3\" %4")
                      .arg(widget->metaObject()->className(), QString::number(GetControlId(widget)), GetName(widget),
                           fault);
    };
    std::set<QKeySequence> keys;
    for (QWidget* widget : widgets) {
        // The first widget keeps the key and the later one is reported: with "&Width" before
        // "&Wide", that is the second.
        if (const QKeySequence key = GetKey(widget); !key.isEmpty() && !keys.insert(key).second)
            report(widget, "has the key of another");
        if (IsCut(widget) || SticksOut(widget)) report(widget, "is cut or squeezed");
        if (TakesKeys(widget) && GetName(widget).isEmpty()) report(widget, "has no name");
    }
    // Four presses for each widget leave room for dates, which keep the focus for several of them.
    const QList<QWidget*> stops = GetTabStops(window, widgets.size() * 4);
    for (QWidget* widget : widgets)
        if (TakesKeys(widget) && !IsReached(widget, stops)) report(widget, "is out of Tab's reach");
    return faults;
}

// The members take the old state before the body changes anything, and the destructor puts it
// back. Looks that overlap must therefore end in the reverse order of their making.
CLook::CLook(TextLanguage language, int points, bool dark)
    : m_font(QApplication::font()), m_palette(QApplication::palette()) {
    SetTextLanguage(language);
    InstallQtTranslations();
    QFont font = m_font;
    font.setPointSize(points);
    QApplication::setFont(font);
    if (dark) QApplication::setPalette(MakeDarkPalette());
}

CLook::~CLook() {
    SetTextLanguage(m_language);
    InstallQtTranslations();
    QApplication::setFont(m_font);
    QApplication::setPalette(m_palette);
}

void CheckInEveryLook(const QString& name, const std::function<void(const WindowCheck&)>& run) {
    for (const TextLanguage language : {TextLanguage::English, TextLanguage::French}) {
        for (const int points : {9, 12}) {
            const bool french = language == TextLanguage::French;
            // Only French at 12 points is dark. The look lasts until `run` returns, so `run` has
            // to make its window itself.
            const CLook look(language, points, french && points == 12);
            const QString fullName = name + (french ? "-fr-" : "-en-") + QString::number(points);
            // Without this flag, a `run` that never opens its window would pass unnoticed.
            bool checked = false;
            run([&](QWidget& window) {
                checked = true;
                Show(window);
                auto* tabs = window.findChild<QTabWidget*>();
                if (!tabs) Check(window, fullName);
                // Each page gets its own check and picture, such as "name-en-9-0"; without tabs
                // the loop does nothing.
                for (int i = 0; tabs && i < tabs->count(); i++) {
                    tabs->setCurrentIndex(i);
                    Check(window, fullName + "-" + QString::number(i));
                }
            });
            EXPECT_TRUE(checked) << fullName.toStdString() << " never opened";
        }
    }
}

void CheckDialog(const QString& name, const std::function<std::unique_ptr<QWidget>()>& make) {
    // The window lives until the check has returned, and each look gets a new one.
    CheckInEveryLook(name, [&](const WindowCheck& check) { check(*make()); });
}

void CheckModalDialog(const QString& name, const std::function<void()>& run) {
    CheckInEveryLook(name, [&](const WindowCheck& check) {
        // The answer has to be waiting before run(), which does not return while the modal window
        // is open.
        CModalAnswers answers;
        answers.Then([&](QWidget& window) {
            check(window);
            auto* dialog = qobject_cast<QDialog*>(&window);
            if (dialog) dialog->reject();
            Settle();
            // Calling QDialog's own done() passes by any override, so run() gets to return.
            if (dialog && dialog->isVisible()) dialog->QDialog::done(IDCANCEL); // one that cannot be cancelled
        });
        run();
    });
}
