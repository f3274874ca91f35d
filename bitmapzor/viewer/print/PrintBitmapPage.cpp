/*
 * Lets the user set the size and position of a printed image. The handler holds the size that
 * counts, in millimetres; m_size is a copy in the unit on display. An edit goes from the dialog to
 * m_size and on to the handler, and UpdateBitmapSize then reads it back, so that the fields and
 * the information line show what will be printed. The buttons change the handler directly and rely
 * on the same way back.
 */
#include "bitmapzor/viewer/print/PrintBitmapPage.h"

#include "bitmapzor/image/layers/LayerBitmap.h"
#include "bitmapzor/viewer/Texts.h"
#include "bitmapzor/viewer/print/PrintBitmapHandler.h"
#include "bitmapzor/viewer/print/PrintSetupSheet.h"
#include "platform/ui/DialogBuilder.h"
#include "zortools/foundation/tags/TagValue.h"
#include "zortools/foundation/text/UserTexts.h"

namespace {

namespace Text = ViewerText;

constexpr uint32_t kPositionKey = "POSI"_4cc, kProportionsKey = "CONS"_4cc, kActionKey = "AUTM"_4cc;
/// The bits of the action on opening.
constexpr unsigned kOrients = 0x1, kPrefersRealSize = 0x2;

// 11.81 dots per millimetre give 300 per inch.
int ToDotsPerInch(float perMillimetre) { return NearestInt(perMillimetre * kMillimetresPerInch); }

}

CPrintBitmapPage::CPrintBitmapPage(const CLayerBitmap* image, CPrintBitmapHandler* handler)
    : CPrintPropertyPage(handler), m_image(image), m_bitmapHandler(handler) {}

void CPrintBitmapPage::BuildDialog(CDialogBuilder& b) {
    b.Title(Text::kImageSettings);
    b.Section(kDimensions, Text::kDimensions);
    b.Row(Text::kPrintWidth)
        .Number(kWidth)
        .Spin(kWidthSpin)
        .Label(Text::kPrintHeight)
        .Number(kHeight)
        .Spin(kHeightSpin);
    b.Row().Check(kKeepProportions, Text::kKeepProportions);
    b.Row().Button(kFullPage, Text::kFullPage).Button(kRotatePaper, Text::kRotatePaper);
    b.Row().Button(kRealSize, Text::kRealSize);
    b.Section(0, Text::kOnOpening).Row().Combo(kOpeningAction, Text::kOpeningActions);
    b.Section(0, Text::kImagePosition).Row().Add(kPosition, new CPositionButton);
    b.Section(0, Text::kPrintInformation).Row().Text({}, kInformation);
}

void CPrintBitmapPage::PreInitData(CCustomData& data) {
    uint32_t position;
    data.GetUInt(kPositionKey, position, CPrintBitmapHandler::kCentred);
    m_bitmapHandler->SetBitmapPosition(int(position));
    data.GetBool(kProportionsKey, m_keepsProportions, true);
    data.GetUInt(kActionKey, m_openingAction, kOrients);
    // At least 1, because sizes are divided by these numbers later on.
    m_pixels = CSize(std::max(m_image->GetWidth(), 1), std::max(m_image->GetHeight(), 1));
    // Comes last, as it uses the action, the proportions and the pixels set above.
    DoAutoMode();
}

void CPrintBitmapPage::SaveData(CCustomData& data) {
    data.SetUInt(kPositionKey, uint32_t(m_bitmapHandler->GetBitmapPosition()));
    data.SetBool(kProportionsKey, m_keepsProportions);
    data.SetUInt(kActionKey, m_openingAction);
}

void CPrintBitmapPage::ExchangeData() {
    ExchangeLength(kWidth, m_size.cx);
    ExchangeLength(kHeight, m_size.cy);
    ExchangeBool(kKeepProportions, m_keepsProportions);
    ExchangeUInt(kOpeningAction, m_openingAction);
}

void CPrintBitmapPage::OnUnitChanged(_UNIT_MODE) {
    ShowUnit(kDimensions, Text::kDimensions);
    // Reads the size from the handler again in the new unit, so changing units to and fro does not
    // pile up rounding errors.
    UpdateBitmapSize();
    SetDataToDialog();
}

void CPrintBitmapPage::DoAutoMode() {
    // The paper is turned first, because the full size depends on it. An image of 4000 x 3000 gets
    // landscape, and so does a square one.
    if (m_openingAction & kOrients) SetOrientation(m_pixels.cx < m_pixels.cy);
    // The real size fails for an image without a resolution, and the full size takes its place.
    if (!(m_openingAction & kPrefersRealSize) || !OnPrintBitmapRealSize(false)) OnPrintBitmapFullSize();
}

void CPrintBitmapPage::SetOrientation(bool portrait) {
    m_handler->SetOrientation(portrait);
    GetSheet().PaperSizeChange();
}

void CPrintBitmapPage::OnPrintBitmapFullSize() {
    // The picture is about to fill the printable paper, so wider margins would cut it off.
    AdjustMargins();
    AdjustDocSize();
}

void CPrintBitmapPage::AdjustMargins() {
    m_handler->SetMargins(UNIT_MILLIMETER, m_handler->GetPrintableMargins(UNIT_MILLIMETER));
    GetSheet().MarginsChanged();
}

void CPrintBitmapPage::AdjustDocSize() {
    // For 4000 x 3000 pixels and 200 x 280 mm of room, the scales are 0.05 and 0.093. The smaller
    // one gives 200 x 150 mm; without fixed proportions the picture fills all the room.
    const CFSize room = m_handler->GetPrintablePaperSize(UNIT_MILLIMETER), scale = room / m_pixels;
    m_bitmapHandler->SetBitmapPrintSize(UNIT_MILLIMETER,
                                        m_keepsProportions ? m_pixels * std::min(scale.cx, scale.cy) : room);
}

// Dots per millimetre, or 0 if the image has no usable value.
float CPrintBitmapPage::GetImageResolution(uint32_t attribute) const {
    CTagValue dots;
    if (!m_image->GetImageAttribute(attribute, dots, TAGDATA_RESOLUTION) || !(dots.GetResolution() > 0)) return 0;
    return dots.GetResolution() / kMillimetresPerInch; // per inch, whichever unit the file had
}

// Returns whether the image has a horizontal resolution; with `checkOnly` it changes nothing. 3000
// pixels at 300 dots per inch come to 254 mm. A missing vertical resolution is taken to equal the
// horizontal one.
bool CPrintBitmapPage::OnPrintBitmapRealSize(bool checkOnly) {
    const float across = GetImageResolution(ATTRIBUTE_RES_X), down = GetImageResolution(ATTRIBUTE_RES_Y);
    if (across > 0 && !checkOnly)
        m_bitmapHandler->SetBitmapPrintSize(UNIT_MILLIMETER, m_pixels / CFSize(across, down > 0 ? down : across));
    return across > 0;
}

void CPrintBitmapPage::OnPrintBitmapPosition() {
    m_bitmapHandler->SetBitmapPosition(GetDlgItem<CPositionButton>(kPosition)->GetPosition());
}

void CPrintBitmapPage::OnSizeEdited(unsigned ctrlId) {
    // The side just typed leads. When the proportions are switched on, the longer side of the
    // image keeps its length.
    const bool heightLeads = ctrlId == kHeight || (ctrlId == kKeepProportions && m_pixels.cx < m_pixels.cy);
    // At 4000 x 3000 pixels, a typed width of 100 gives 0.025 per pixel and so a height of 75, in
    // whichever unit is shown.
    if (m_keepsProportions) m_size = m_pixels * (heightLeads ? m_size.cy / m_pixels.cy : m_size.cx / m_pixels.cx);
    m_bitmapHandler->SetBitmapPrintSize(GetCurrentUnit(), m_size);
}

void CPrintBitmapPage::UpdateBitmapSize() {
    m_size = m_bitmapHandler->GetBitmapPrintSize(GetCurrentUnit());
    GetDlgItem<CPositionButton>(kPosition)->SetPosition(m_bitmapHandler->GetBitmapPosition());
    const CFSize printed = m_bitmapHandler->GetBitmapPrintSize(UNIT_MILLIMETER),
                 printer = m_handler->GetPrinterResolution(UNIT_MILLIMETER);
    const float own = GetImageResolution(ATTRIBUTE_RES_X);
    // The denser direction counts if the picture is distorted. 4000 pixels on 200 mm are 20 per
    // millimetre, shown as 508 per inch. A side of zero length is left out of the division.
    const float onPaper =
        std::max(printed.cx > 0 ? m_pixels.cx / printed.cx : 0, printed.cy > 0 ? m_pixels.cy / printed.cy : 0);
    SetText(kInformation, FormatString(Text::kPrintInfo, m_image->GetWidth(), m_image->GetHeight(),
                                       own > 0 ? FormatString(L"%d", ToDotsPerInch(own)) : LoadStringW(Text::kUnknown),
                                       ToDotsPerInch(onPaper), ToDotsPerInch(std::max(printer.cx, printer.cy))));
}

bool CPrintBitmapPage::VerifyData(unsigned ctrlId, unsigned notifyCode) {
    // Fills the members first, so that the cases below work with the new values: a newly chosen
    // opening action is carried out at once.
    GetDataFromDialog();
    if (!AreParamsValid()) return false;
    switch (ctrlId) {
    // The button for the real size appears only if the image has a resolution.
    case 0: ShowControls(OnPrintBitmapRealSize(true), {kRealSize}); break;
    case kOpeningAction:
        if (notifyCode == CBN_SELCHANGE) DoAutoMode();
        break;
    case kPosition: OnPrintBitmapPosition(); break;
    case kFullPage: OnPrintBitmapFullSize(); break;
    case kRealSize: OnPrintBitmapRealSize(false); break;
    case kRotatePaper: SetOrientation(!m_handler->GetOrientation()); break;
    case kWidth:
    case kHeight:
        // Moving the focus changes no number, so the other side must not be worked out again.
        if (notifyCode != EN_SETFOCUS && notifyCode != EN_KILLFOCUS) OnSizeEdited(ctrlId);
        break;
    case kKeepProportions: OnSizeEdited(ctrlId); break;
    }
    // Has to follow the switch, whose cases may have changed the handler, and to precede
    // SetDataToDialog, which shows m_size.
    UpdateBitmapSize();
    GetSheet().UpdatePreview();
    SetDataToDialog();
    if (m_size.cx > 0 && m_size.cy > 0) return true;
    // If both sides are zero, the width is reported.
    InvalidParams(m_size.cx > 0 ? kHeight : kWidth);
    return false;
}
