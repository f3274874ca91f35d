#pragma once

#include "platform/core/Text.h"

#include <QEvent>
#include <QWidget>

// A dialog knows its controls by number. The widget that holds them is their host; a panel inside it is the host of
// its own controls, which may have the same numbers.

void SetControlId(QWidget* control, unsigned id);
/// 0 for a widget without number.
unsigned GetControlId(const QWidget* control);

void MarkAsHost(QWidget* widget);
/// Null for a widget that lies in no host.
QWidget* GetHost(const QWidget* control);
/// The numbered controls of a host, in the order of their making.
QList<QWidget*> GetControls(const QWidget* host);
/// Null when the host has no such control.
QWidget* FindControl(const QWidget* host, unsigned id);
template <class T> T* FindControl(const QWidget* host, unsigned id) { return qobject_cast<T*>(FindControl(host, id)); }

/// The text of an edit, label, button, combo box or section. Another widget gives its property "markup" or "text", or
/// else its title.
CString GetControlText(const QWidget* control);
void SetControlText(QWidget* control, const CString& text);

/// What a control reports.
enum NotifyCode : unsigned {
    BN_CLICKED = 0,
    BN_DOUBLECLICKED = 5,
    BN_ARROW = 99, ///< the arrow part of a button
    EN_SETFOCUS = 0x100,
    EN_KILLFOCUS = 0x200,
    EN_CHANGE = 0x300,
    CBN_SELCHANGE = 1,
    CBN_KILLFOCUS = 4,
    CBN_EDITUPDATE = 6,
    CBN_DROPDOWN = 7,
    CBN_CLOSEUP = 8,
    CBN_CHOICE_ADDED = 999,
    CBN_CHOICE_DELETING = 1000,
    LBN_SELCHANGE = 1,
    LBN_KILLFOCUS = 5,
    TB_LINEUP = 0,
    TB_LINEDOWN = 1,
    TB_PAGEUP = 2,
    TB_PAGEDOWN = 3,
    TB_THUMBTRACK = 5,
    TB_TOP = 6,
    TB_BOTTOM = 7,
    TB_ENDTRACK = 8,
    DTN_DATETIMECHANGE = 0xFFFFFD09,
};

/// Tells the control's dialog, at once, what the user did. Dialogs listen to Qt's own controls by themselves; this is
/// for controls of ours.
void NotifyParent(QWidget* control, unsigned code);

/// How `NotifyParent` arrives at the host.
struct CControlEvent : QEvent {
    static Type GetType();
    CControlEvent(QWidget* control, unsigned code) : QEvent(GetType()), control(control), code(code) {}

    QWidget* control;
    unsigned code;
};
