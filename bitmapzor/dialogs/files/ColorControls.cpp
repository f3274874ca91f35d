/*
 * Lets the user change one colour in two ways, through Qt's colour dialog or by picking on the
 * screen, and shows it as the background of a swatch button. The field `color` holds the accepted
 * value, and Show copies it to the swatch.
 */
#include "bitmapzor/dialogs/files/ColorControls.h"

#include "bitmapzor/commands/docframe/CustomButton.h"
#include "bitmapzor/dialogs/files/Texts.h"
#include "platform/ui/DialogBuilder.h"
#include "platform/ui/Pictures.h"
#include "zortools/ui/dialogs/DefaultDlg.h"
#include "zortools/ui/drawing/QtGraphics.h"
#include "zortools/ui/drawing/Screens.h"

#include <QColorDialog>
#include <QIcon>

void ColorControls::Build(CDialogBuilder& b) const {
    constexpr unsigned kPickerPicture = 5008;
    auto* button = new CCustomButton;
    button->SetFlags(BUTTON_FILL | BUTTON_EDGE);
    b.Add(swatch, button).MinSize(10).Button(picker, {}).Name(FileText::kPickColor).Tip(FileText::kPickColor);
    static_cast<QPushButton*>(b.Last())->setIcon(LoadPicture(kPickerPicture));
}

void ColorControls::Show(CDefaultDlg& dialog) const {
    dialog.GetDlgItem<CCustomButton>(swatch)->SetBackgroundColor(color);
}

bool ColorControls::OnCommand(CDefaultDlg& dialog, unsigned ctrlId) {
    if (ctrlId == swatch) {
        const QColor chosen = QColorDialog::getColor(ToQColor(color), dialog.GetDialog());
        // Cancelling gives an invalid QColor, and the old colour stays. The swatch is not
        // repainted here, so the caller has to call Show.
        if (chosen.isValid()) color = ToColorRef(chosen);
        return chosen.isValid();
    }
    if (ctrlId != picker) return true;
    const bool picked = PickColor(dialog.GetDialog(), color, [&](COLORREF& passed) {
        dialog.GetDlgItem<CCustomButton>(swatch)->SetBackgroundColor(passed);
        return true;
    });
    // Colours that passed under the pointer were painted on the swatch only as a preview; this
    // puts `color` back in their place, also after a cancelled pick.
    Show(dialog);
    return picked;
}
