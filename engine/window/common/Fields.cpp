/*
 * Supplies small parts that several windows share: a list of writable 3D formats, an edit for a
 * folder with its browse button, and helpers for colours and fonts. A typed path goes through
 * GetPath, which expands the home folder, and then through GetFolder or the browser, which make it
 * absolute against a base.
 */
#include "engine/window/common/Fields.h"

#include "engine/reduction/batch/ModelFiles.h"
#include "engine/window/common/Texts.h"
#include "platform/ui/DialogBuilder.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/shell/tree/SelectFolderDlg.h"
#include "zortools/ui/controls/FileDialogs.h"

#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

CFormatCombo::CFormatCombo() {
    for (const CFileExt& format : fileGetRegisteredFiles(FILE_3D | FILE_WRITABLE)) {
        const CString extension = fileGetMainExtension(format.GetClass());
        // A format is listed only if its main extension leads back to it, so that an extension
        // kept as item data stands for one format.
        if (CanWriteModel(extension) && fileFindParser(extension, FILE_3D | FILE_WRITABLE) == format.GetClass())
            addItem(ToQString(GetFormatName(format) + L" (" + extension + L")"), ToQString(extension));
    }
}

CString CFormatCombo::GetExtension() const { return FromQString(currentData().toString()); }

bool CFormatCombo::SetFormatOf(const CString& name) {
    const unsigned format = fileFindParser(name, FILE_3D | FILE_WRITABLE);
    const int index = format ? findData(ToQString(fileGetMainExtension(format))) : -1;
    if (index >= 0) setCurrentIndex(index);
    // The choice moves as soon as the format is listed, yet the answer is still false if this very
    // name cannot be written.
    return index >= 0 && CanWriteModel(name);
}

QLineEdit* AddFolderField(CDialogBuilder& builder, unsigned id, std::function<CString()> getBase) {
    QLineEdit* field;
    builder.Edit(id).As(field);
    builder.Button(id + 1, TEXT_BROWSE, [field, getBase = std::move(getBase)] {
        CSelectFolderDlg browser(field->window());
        const CString base = getBase ? getBase() : fileGetCurrentDirectory();
        // The browser opens at what the field holds now, counted from the base asked for at the
        // click, not at the time the row was built.
        browser.SetFolder(fileMakeAbsolutePath(base, GetPath(*field)));
        if (browser.DoModal() != IDOK) return;
        const QString folder = ToQString(browser.GetFolder());
        field->setText(folder);
        // setText does not emit textEdited, so it is emitted by hand; listeners then treat a
        // chosen folder as a typed one.
        Q_EMIT field->textEdited(folder);
    });
    return field;
}

CString GetPath(const QLineEdit& field) { return ExpandHome(FromQString(field.text())); }

CString GetFolder(const QLineEdit& field, const CString& base) {
    if (field.text().isEmpty()) return {};
    // With "light" in the field and "/models" as base, the result is "/models/light/".
    CString folder = fileMakeAbsolutePath(base.IsEmpty() ? fileGetCurrentDirectory() : base, GetPath(field));
    fileSlashTerminate(folder);
    return folder;
}

QString Text(const UiText& text) { return ToQString(text); }

QColor Fade(QColor color, float opacity) {
    color.setAlphaF(opacity);
    return color;
}

void Highlight(QPushButton& button) {
    QPalette palette = button.palette();
    // Both groups take the active colours, so the button looks the same when its window loses the
    // focus. The disabled group keeps its own look.
    for (const QPalette::ColorGroup group : {QPalette::Active, QPalette::Inactive}) {
        palette.setColor(group, QPalette::Button, palette.color(QPalette::Active, QPalette::Highlight).darker(130));
        palette.setColor(group, QPalette::ButtonText, palette.color(QPalette::Active, QPalette::HighlightedText));
    }
    button.setPalette(palette);
    ScaleFont(button, 1, true);
}

void Mute(QLabel& label) {
    QPalette palette = label.palette();
    palette.setColor(label.foregroundRole(), Fade(palette.color(QPalette::Active, QPalette::WindowText), 0.68f));
    label.setPalette(palette);
}

void ScaleFont(QWidget& widget, double factor, bool bold) {
    QFont font = widget.font();
    // QFontInfo gives the size in points even for a font set in pixels, for which pointSizeF of
    // the font itself is -1.
    font.setPointSizeF(QFontInfo(font).pointSizeF() * factor);
    font.setBold(bold);
    widget.setFont(font);
}
