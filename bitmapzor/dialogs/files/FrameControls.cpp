/*
 * Edits the common frame size of an animation or a movie for the dialog that owns the struct.
 * InitData takes the size from the first picture and the rest from the options, ExchangeData moves
 * values between fields and controls, and SaveData stores the rest again.
 */
#include "bitmapzor/dialogs/files/FrameControls.h"

#include "bitmapzor/dialogs/files/Texts.h"
#include "bitmapzor/image/io/ImageOptions.h"

using namespace FileText;

namespace {

constexpr unsigned kLongestSide = 0xFFFF; // that a GIF or a compressor can state

}

void FrameSizeControls::Build(CDialogBuilder& b) const {
    b.Row(kWidth).Number(widthEdit, 6).Label(kHeight).Number(heightEdit, 6);
    b.Row().Check(proportionsBox, kKeepProportions);
    b.Row().NewGroup().Radio(resizeRadio, kResizeSource).Radio(resizeRadio + 1, kCropSource);
    background.Build(b.Row(kBackground));
}

void FrameSizeControls::InitData(const CCustomData& options, CSize firstPicture) {
    original = firstPicture;
    // An empty picture leaves the size as it was, 720 by 576 at first.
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

// Reads the fields, not the controls, so the edited side must have been exchanged before. The cast
// drops the fraction: for a 300 by 200 original, a width of 100 gives 100 / 300 * 200 = 66.7, and
// so a height of 66.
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
