#pragma once

#include "platform/ui/UiText.h"

#include <QComboBox>

#include <functional>

class CDialogBuilder;
class QLabel;
class QLineEdit;
class QPushButton;

/// The 3D formats that can be written.
class CFormatCombo : public QComboBox {
    Q_OBJECT
public:
    CFormatCombo();

    CString GetExtension() const;
    /// Chooses the format of a file name or extension, if it is listed. False when no such file can be written.
    bool SetFormatOf(const CString& name);
};

/// Adds to the open row an edit for a folder and a button that lets the user choose one, with the next number.
/// `getBase` names the folder that a relative one counts from, if not the current one.
QLineEdit* AddFolderField(CDialogBuilder& builder, unsigned id, std::function<CString()> getBase = {});
/// What such an edit holds, with the home folder for a "~" at its start.
CString GetPath(const QLineEdit& field);
/// That as a full path with "/" at its end; empty for an empty one.
CString GetFolder(const QLineEdit& field, const CString& base = {});

QString Text(const UiText& text);
QColor Fade(QColor color, float opacity);
/// Gives the button that leads on the colours of a selection.
void Highlight(QPushButton& button);
/// Makes a label recede behind those around it.
void Mute(QLabel& label);
void ScaleFont(QWidget& widget, double factor, bool bold = false);
