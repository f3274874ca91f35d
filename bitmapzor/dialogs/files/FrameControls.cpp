#include "bitmapzor/dialogs/files/FrameControls.h"

#include "bitmapzor/commands/docframe/CustomButton.h"
#include "bitmapzor/dialogs/files/Texts.h"
#include "bitmapzor/image/io/ImageOptions.h"
#include "platform/ui/Pictures.h"
#include "zortools/ui/drawing/QtGraphics.h"
#include "zortools/ui/drawing/Screens.h"

#include <QColorDialog>

using namespace FileText;

namespace {

constexpr unsigned kPickerPicture = 5008;
constexpr unsigned kLongestSide = 0xFFFF; // that a GIF or a compressor can state

}

void ColorControls::Build(CDialogBuilder& b) const {
    auto* button = new CCustomButton;
    button->SetFlags(BUTTON_FILL | BUTTON_EDGE);
    b.Add(swatch, button).MinSize(10).Button(picker, {}).Name(kPickColor).Tip(kPickColor);
    static_cast<QPushButton*>(b.Last())->setIcon(LoadPicture(kPickerPicture));
}

void ColorControls::Show(CDefaultDlg& dialog) const {
    dialog.GetDlgItem<CCustomButton>(swatch)->SetBackgroundColor(color);
}

bool ColorControls::OnCommand(CDefaultDlg& dialog, unsigned ctrlId) {
    if (ctrlId == swatch) {
        const QColor chosen = QColorDialog::getColor(ToQColor(color), dialog.GetDialog());
        if (chosen.isValid()) color = ToColorRef(chosen);
        return chosen.isValid();
    }
    if (ctrlId != picker) return true;
    const bool picked = PickColor(dialog.GetDialog(), color, [&](COLORREF& passed) {
        dialog.GetDlgItem<CCustomButton>(swatch)->SetBackgroundColor(passed);
        return true;
    });
    Show(dialog);
    return picked;
}

void FrameSizeControls::Build(CDialogBuilder& b) const {
    b.Row(kWidth).Number(widthEdit, 6).Label(kHeight).Number(heightEdit, 6);
    b.Row().Check(proportionsBox, kKeepProportions);
    b.Row().NewGroup().Radio(resizeRadio, kResizeSource).Radio(resizeRadio + 1, kCropSource);
    background.Build(b.Row(kBackground));
}

void FrameSizeControls::InitData(const CCustomData& options, CSize firstPicture) {
    original = firstPicture;
    if (original.cx > 0 && original.cy > 0) width = unsigned(original.cx), height = unsigned(original.cy);
    options.GetBool(OPTION_KEEP_PROPORTIONS, keepProportions, true);
    options.GetUInt(OPTION_KEEP_SIZE, keepSize);
    options.GetULong(OPTION_BACKGROUND, background.color);
}

void FrameSizeControls::ExchangeData(CDefaultDlg& dialog) {
    dialog.ExchangeUInt(widthEdit, width, MSG_DEFAULT, 1, BOUND_REFUSE, kLongestSide, BOUND_REFUSE);
    dialog.ExchangeUInt(heightEdit, height, MSG_DEFAULT, 1, BOUND_REFUSE, kLongestSide, BOUND_REFUSE);
    dialog.ExchangeBool(proportionsBox, keepProportions);
    dialog.ExchangeGroup(resizeRadio, resizeRadio + 1, keepSize);
    background.Show(dialog);
}

void FrameSizeControls::KeepProportions(unsigned ctrlId) {
    if (!keepProportions || original.cx <= 0 || original.cy <= 0) return;
    if (ctrlId == widthEdit) height = unsigned(float(width) / float(original.cx) * float(original.cy));
    if (ctrlId == heightEdit) width = unsigned(float(height) / float(original.cy) * float(original.cx));
}

void FrameSizeControls::SaveData(CCustomData& options) const {
    options.SetBool(OPTION_KEEP_PROPORTIONS, keepProportions);
    options.SetUInt(OPTION_KEEP_SIZE, keepSize);
    options.SetULong(OPTION_BACKGROUND, background.color);
}
