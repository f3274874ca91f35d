/*
 * Lays out a dialog for numbers, check boxes and colours, then takes out the parts whose bits in
 * `m_parts` are not set. Kinds, titles and units are read while the dialog is built, so the set-up
 * calls have to come before that. The members hold the values between the other steps: `InitData`
 * fills them from a record, `ExchangeData` matches them with the controls and `SaveData` writes
 * them back. A change to a slider or number field goes through `VerifyData`, which brings the two
 * into line.
 */
#include "bitmapzor/viewer/editing/2DParamDlg.h"

#include "bitmapzor/commands/core/ZorCommand.h"
#include "bitmapzor/viewer/Texts.h"
#include "bitmapzor/viewer/editing/PreviewBitmapControl.h"
#include "platform/ui/DialogBuilder.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/UserTexts.h"

#include <QSlider>
#include <algorithm>
#include <cmath>

namespace {

constexpr uint32_t kParamKeys[] = {"PAR1"_4cc, "PAR2"_4cc, "PAR3"_4cc, "PAR4"_4cc};
constexpr uint32_t kCheckKeys[] = {"CHK1"_4cc, "CHK2"_4cc}, kColorKeys[] = {"COL1"_4cc, "COL2"_4cc};

}

// A slider has only whole positions, so a decimal number is scaled by its decimals: 2.5 with one
// decimal becomes 25. Negative decimals give coarser steps: with -1, 250 becomes 25. Integers just
// lose their fraction.
int C2DParamDlg::Parameter::ToSteps(double number) const {
    if (!IsDecimal()) return int(number);
    return int(number * std::pow(10., decimals) * (1 + 1e-6)); // 0.37 as a float is a little less than 37 hundredths
}

// The index must be 1 to 4. Zero wraps round to a huge number, so `at` throws for it as for 5,
// before a bit is set. Index 3 sets 0x2 << 2, which is 0x8.
void C2DParamDlg::InitParamInfo(unsigned index, unsigned kind, double min, double max, double value, unsigned titleId,
                                int decimals) {
    m_params.at(index - 1) = {kind, decimals, min, max, value, titleId};
    m_parts |= PARTS_PARAM1 << (index - 1);
}

void C2DParamDlg::InitCheck(unsigned index, bool value, unsigned textId) {
    m_checks.at(index - 1) = {value, textId};
    m_parts |= PARTS_CHECK1 << (index - 1);
}

// Sets only the colour and the text, because `controls` already holds the control ids given in the
// header.
void C2DParamDlg::InitColor(unsigned index, COLORREF value, unsigned textId) {
    m_colors.at(index - 1).controls.color = value;
    m_colors.at(index - 1).textId = textId;
    m_parts |= PARTS_COLOR1 << (index - 1);
}

// Before the dialog is created only the bits change, and `InitData` applies them later through
// `InitControls`.
void C2DParamDlg::EnableControls(unsigned usedParts) {
    m_parts = usedParts;
    if (IsCreated()) InitControls();
}

// Builds the controls for every part, used or not. `InitControls` takes out the unused ones
// afterwards.
void C2DParamDlg::BuildDialog(CDialogBuilder& b) {
    CString name = CleanText(GetCommand()->GetName());
    name.Replace(L"...", L"");
    b.Title(FormatString(ViewerText::kSettingsOf, name));
    b.Row().Add(kPreview, new CPreviewBitmapControl).Name(ViewerText::kPreview).Grow().Tall();
    for (unsigned i = 0; i < kParams; ++i) {
        CString unit;
        UpdateValue(m_params[i].kind, unit);
        b.Row(m_params[i].titleId, kTitle + i).Slider(kSlider + i).MinSize(20);
        b.Number(kEdit + i, 6).Name(m_params[i].titleId).Text(unit, kUnit + i).MinSize(4);
    }
    for (unsigned i = 0; i < kChecks; ++i) b.Row().Check(kCheck + i, m_checks[i].textId);
    b.Row();
    for (unsigned i = 0; i < kColors; ++i) m_colors[i].controls.Build(b.Label(m_colors[i].textId, kColorText + i));
    b.OkCancel();
}

// For a used number this only sets the slider's range; the position comes later from
// `SetSliderPos`.
void C2DParamDlg::InitControls() {
    for (unsigned i = 0; i < kParams; ++i)
        Uses(PARTS_PARAM1, i) ? InitSlider(i) : ModifyControl(kSlider + i, MODIFY_REMOVE);
    if (m_parts & PARTS_NO_PREVIEW) ModifyControl(kPreview, MODIFY_REMOVE);
    for (unsigned i = 0; i < kChecks; ++i)
        if (!Uses(PARTS_CHECK1, i)) ModifyControl(kCheck + i, MODIFY_REMOVE);
    // Both colours stand in one row, so an unused one is only hidden while the other may still be
    // needed. The removal below waits until neither is used.
    for (unsigned i = 0; i < kColors; ++i) {
        if (Uses(PARTS_COLOR1, i)) continue;
        for (const unsigned first : {kColorText, kColorButton, kColorPicker}) ModifyControl(first + i, MODIFY_HIDE);
    }
    if (!Uses(PARTS_COLOR1, 0) && !Uses(PARTS_COLOR1, 1)) ModifyControl(kColorButton, MODIFY_REMOVE);
    DoControlModification();
}

// The first match wins, in the order percent, degrees, pixels. A kind without any of these bits
// gets an empty text.
void C2DParamDlg::UpdateValue(unsigned kind, CString& unit) {
    unit = kind & PARAM_PERCENT ? L"%" : kind & PARAM_DEGREES ? L"°" : kind & PARAM_PIXELS ? L"Pix" : L"";
}

void C2DParamDlg::InitSlider(unsigned i) {
    const Parameter& p = m_params[i];
    GetDlgItem<QSlider>(kSlider + i)->setRange(p.ToSteps(p.min), p.ToSteps(p.max));
}

// Undoes `ToSteps`: position 37 with two decimals gives 0.37. `sliderPosition` follows the handle
// even during a drag for which `value` would not change yet.
double C2DParamDlg::GetSliderPos(unsigned i) const {
    if (!Uses(PARTS_PARAM1, i)) return 0;
    const int position = GetDlgItem<QSlider>(kSlider + i)->sliderPosition();
    return m_params[i].IsDecimal() ? position / std::pow(10., m_params[i].decimals) : position;
}

// Qt clamps the position to the slider's range, so `InitSlider` has to run first. The number in
// `m_params` is not clamped with it.
void C2DParamDlg::SetSliderPos(unsigned i) {
    GetDlgItem<QSlider>(kSlider + i)->setValue(m_params[i].ToSteps(m_params[i].value));
}

// The kind decides whether the entry is read as a float or an int, and `SaveParamData` must write
// the same type. If reading fails the earlier value stays, and the slider is set in either case.
void C2DParamDlg::InitParamData(unsigned i, const CCustomData& data) {
    Parameter& p = m_params[i];
    if (float number; p.IsDecimal() && data.GetFloat(kParamKeys[i], number)) p.value = number;
    if (int number; !p.IsDecimal() && data.GetInt(kParamKeys[i], number)) p.value = number;
    SetSliderPos(i);
}

void C2DParamDlg::SaveParamData(unsigned i, CCustomData& data) const {
    const Parameter& p = m_params[i];
    p.IsDecimal() ? data.SetFloat(kParamKeys[i], float(p.value)) : data.SetInt(kParamKeys[i], int(p.value));
}

void C2DParamDlg::InitData(CCustomData& data) {
    for (unsigned i = 0; i < kChecks; ++i)
        if (Uses(PARTS_CHECK1, i)) data.GetBool(kCheckKeys[i], m_checks[i].value, m_checks[i].value);
    for (unsigned i = 0; i < kColors; ++i)
        if (Uses(PARTS_COLOR1, i)) data.GetULong(kColorKeys[i], m_colors[i].controls.color, m_colors[i].controls.color);
    // Sets the slider ranges, which must be in place before `InitParamData` sets positions.
    InitControls();
    for (unsigned i = 0; i < kParams; ++i)
        if (Uses(PARTS_PARAM1, i)) InitParamData(i, data);
}

// Writes the members, not what the controls show, so the controls must have been read before.
// Entries of unused parts are left as they are in the record.
void C2DParamDlg::SaveData(CCustomData& data) {
    for (unsigned i = 0; i < kParams; ++i)
        if (Uses(PARTS_PARAM1, i)) SaveParamData(i, data);
    for (unsigned i = 0; i < kChecks; ++i)
        if (Uses(PARTS_CHECK1, i)) data.SetBool(kCheckKeys[i], m_checks[i].value);
    for (unsigned i = 0; i < kColors; ++i)
        if (Uses(PARTS_COLOR1, i)) data.SetULong(kColorKeys[i], m_colors[i].controls.color);
}

void C2DParamDlg::ExchangeData() {
    for (unsigned i = 0; i < kParams; ++i) {
        if (!Uses(PARTS_PARAM1, i)) continue;
        // The number is kept as a double but exchanged as a float or an int, so it passes through
        // a local variable and is written back. Numbers outside the minimum and maximum are
        // refused, not clamped.
        if (Parameter& p = m_params[i]; p.IsDecimal()) {
            auto value = float(p.value);
            ExchangeFloat(kEdit + i, value, unsigned(std::max(p.decimals, 0)), MSG_DEFAULT, float(p.min), BOUND_REFUSE,
                          float(p.max), BOUND_REFUSE);
            p.value = value;
        } else {
            auto value = int(p.value);
            ExchangeInt(kEdit + i, value, MSG_DEFAULT, int(p.min), BOUND_REFUSE, int(p.max), BOUND_REFUSE);
            p.value = value;
        }
    }
    for (unsigned i = 0; i < kChecks; ++i) ExchangeBool(kCheck + i, m_checks[i].value);
    for (const ColorChoice& choice : m_colors) choice.controls.Show(*this);
}

// Reading the dialog first takes the number field's text, which is out of date when the slider was
// moved. The slider's position therefore replaces the value afterwards, and the last step writes
// it to the field.
bool C2DParamDlg::VerifyData(unsigned ctrlId, unsigned) {
    GetDataFromDialog();
    if (!AreParamsValid()) return false;
    // The subtraction is unsigned, so ids below the first one wrap round to huge numbers and one
    // comparison checks both ends. Id 7069 gives 9 here and fails, but 1 on the next line, which
    // is the second slider.
    if (const unsigned i = ctrlId - kEdit; i < kParams) SetSliderPos(i);
    if (const unsigned i = ctrlId - kSlider; i < kParams) m_params[i].value = GetSliderPos(i);
    SetDataToDialog();
    return true;
}

// A change of colour is reported under the swatch's id, whichever of the two controls was clicked.
// Other notifications of these controls end here and do not reach the base class.
void C2DParamDlg::OnCommand(unsigned ctrlId, unsigned notifyCode) {
    for (ColorChoice& choice : m_colors) {
        ColorControls& controls = choice.controls;
        if (ctrlId != controls.swatch && ctrlId != controls.picker) continue;
        if (notifyCode == BN_CLICKED && controls.OnCommand(*this, ctrlId))
            DialogChange(controls.swatch, true, notifyCode);
        return;
    }
    CBitmapDlg::OnCommand(ctrlId, notifyCode);
}
