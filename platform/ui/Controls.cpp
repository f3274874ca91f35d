/*
 * Keeps the control numbers and the host mark as dynamic properties on the widgets themselves, so
 * no table has to follow their lives. Lookups walk down from a host and do not enter nested hosts,
 * while a notification climbs from the control to its nearest host and is handled there before the
 * call returns.
 */
#include "platform/ui/Controls.h"

#include "platform/ui/QtText.h"
#include "platform/ui/Section.h"

#include <QComboBox>
#include <QCoreApplication>
#include <QVariant>

namespace {

constexpr char kControlId[] = "controlId";
constexpr char kIsHost[] = "isHost";

bool IsHost(const QWidget* widget) { return widget->property(kIsHost).isValid(); }

/// Visits the widgets of a host until `found` is true for one, and returns that.
template <class Visit> QWidget* Search(const QWidget* parent, const Visit& found) {
    // A nested host is tested but not entered, so a panel can have a number in the outer host
    // while its own controls stay apart. Child windows are left out altogether.
    for (QObject* object : parent->children()) {
        auto* child = qobject_cast<QWidget*>(object);
        if (!child || child->isWindow()) continue;
        if (found(child)) return child;
        if (QWidget* inner = IsHost(child) ? nullptr : Search(child, found)) return inner;
    }
    return nullptr;
}

const char* GetTextProperty(const QWidget* control) {
    // The order decides for a class with several of these. Only declared properties count, not
    // those added at run time.
    for (const char* name : {"markup", "plainText", "text"})
        if (control->metaObject()->indexOfProperty(name) >= 0) return name;
    return qobject_cast<const QComboBox*>(control) ? "currentText" : "windowTitle";
}

}

void SetControlId(QWidget* control, unsigned id) { control->setProperty(kControlId, id); }

unsigned GetControlId(const QWidget* control) { return control ? control->property(kControlId).toUInt() : 0; }

void MarkAsHost(QWidget* widget) { widget->setProperty(kIsHost, true); }

QWidget* GetHost(const QWidget* control) {
    // Starts above the control, so a panel that is a host itself reports to the host around it.
    QWidget* host = control->parentWidget();
    while (host && !IsHost(host)) host = host->parentWidget();
    return host;
}

QList<QWidget*> GetControls(const QWidget* host) {
    QList<QWidget*> controls;
    Search(host, [&](QWidget* widget) {
        if (GetControlId(widget)) controls.append(widget);
        // Never stops the walk, so it reaches all controls.
        return false;
    });
    return controls;
}

QWidget* FindControl(const QWidget* host, unsigned id) {
    return host && id ? Search(host, [id](QWidget* widget) { return GetControlId(widget) == id; }) : nullptr;
}

CString GetControlText(const QWidget* control) {
    if (auto* section = qobject_cast<const CSection*>(control)) return section->GetCaption();
    return FromQString(control->property(GetTextProperty(control)).toString());
}

void SetControlText(QWidget* control, const CString& text) {
    if (auto* section = qobject_cast<CSection*>(control))
        section->SetCaption(text);
    else
        control->setProperty(GetTextProperty(control), ToQString(text));
}

void NotifyParent(QWidget* control, unsigned code) {
    CControlEvent event(control, code);
    if (QWidget* host = GetHost(control)) QCoreApplication::sendEvent(host, &event);
}

QEvent::Type CControlEvent::GetType() {
    // Registered once and kept, since each registration gives a new number.
    static const auto type = static_cast<Type>(registerEventType());
    return type;
}
