/*
 * Lets the user choose the palette mode, the number of colours and dithering for a conversion to
 * indexed colour. CCommonConvertIndexDlg keeps the three settings, which travel from the options
 * record into its members, between members and controls, and back to the record. The list of
 * depths has no member of its own: it is another view of the colour count, and VerifyData keeps
 * the two in step. Init has to run before the other instance methods that touch controls, since it
 * sets the dialog pointer they use.
 */
#include "bitmapzor/dialogs/palette/ConvertIndexedDlg.h"

#include "bitmapzor/image/io/ImageOptions.h"
#include "bitmapzor/image/layers/LayerBitmap.h"
#include "bitmapzor/image/palette/IndexedBitmap.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/ui/controls/CustomComboBox.h"

#include <bit>

namespace {

enum Text : unsigned {
    kCountRefused = 7230,
    kColorsOfImage = 7241,
    kManyColors = 7335,
    kMacroMode = 7365,
    kTitle = 7590,
    kModeLabel,
    kModes,
    kDepthLabel,
    kDepths,
    kCountLabel,
    kNoDitheringText,
    kDitheringText
};

constexpr TextEntry kTexts[] = {
    {kCountRefused, L"Colors number must be between 2 and 256",
     L"Le nombre de couleurs doit être compris entre 2 et 256"},
    {kColorsOfImage, L"The image has %d colors", L"L'image a %d couleurs"},
    {kManyColors, L"One of the layer has more than 256 colors", L"L'un des calques a plus de 256 couleurs"},
    {kMacroMode, L"Macro command mode", L"Mode macro-commande"},
    {kTitle, L"Indexed Color", L"Couleurs indexées"},
    {kModeLabel, L"Palette", L"Palette"},
    {kModes, L"Exact palette, adaptive palette otherwise|Exact palette, no conversion otherwise|Adaptive palette",
     L"Palette exacte, sinon adaptative|Palette exacte, sinon pas de conversion|Palette adaptative"},
    {kDepthLabel, L"Color depth", L"Profondeur"},
    {kDepths,
     L"1 bit / pixel|2 bits / pixel|3 bits / pixel|4 bits / pixel|5 bits / pixel|6 bits / pixel|7 bits / pixel|8 bits "
     L"/ pixel|Other",
     L"1 bit / pixel|2 bits / pixel|3 bits / pixel|4 bits / pixel|5 bits / pixel|6 bits / pixel|7 bits / pixel|8 bits "
     L"/ pixel|Autre"},
    {kCountLabel, L"Colors", L"Couleurs"},
    {kNoDitheringText, L"No dithering", L"Sans tramage"},
    {kDitheringText, L"Dithering", L"Tramage"},
};
const CTextTable table(kTexts);

// Position, from 0, of "no conversion otherwise" among the entries of kModes. The order of those
// entries is thus part of the stored options and must be the same in both languages.
constexpr unsigned kExactOnly = 1;
constexpr int kOtherDepth = 8; // the last row

/// Of the layer that has most; −1 for more than 256.
int CountColors(const CLayerBitmap& image) {
    int most = 0;
    for (const Bitmap* layer : image) {
        const int count = indexedBitmap::GetColorNbr(layer, true);
        // One layer with too many colours settles the answer, so the remaining layers are not
        // counted.
        if (count < 0) return count;
        most = std::max(most, count);
    }
    return most;
}

}

void CCommonConvertIndexDlg::BuildRows(CDialogBuilder& b) {
    auto* modes = new CCustomComboBox;
    modes->addItems(ToQString(UiText(kModes)).split('|'));
    b.Row(kModeLabel).Add(kMode, modes);
    b.Row(kDepthLabel).Combo(kBitsPerPixel, kDepths).Label(kCountLabel).Number(kColorCount, 4);
    b.Row().NewGroup().Radio(kNoDithering, kNoDitheringText).Radio(kDithering, kDitheringText);
}

void CCommonConvertIndexDlg::Init(CDefaultDlg* dialog, const CLayerBitmap* image, bool macroMode) {
    m_dialog = dialog;
    // Macro mode and a missing image count as 0 colours, which is not negative, so the exact mode
    // stays available below.
    const int colors = image && !macroMode ? CountColors(*image) : 0;
    dialog->SetText(kInformation, macroMode ? LoadStringW(kMacroMode)
                                  : !image  ? CString()
                                            : FormatString(colors < 0 ? kManyColors : kColorsOfImage, colors));
    dialog->GetDlgItem<CCustomComboBox>(kMode)->EnableItem(kExactOnly, colors >= 0);
}

void CCommonConvertIndexDlg::InitData(CCustomData& options) {
    options.GetUInt(OPTION_COLOR_COUNT, m_colorCount, 256);
    options.GetUInt(OPTION_PALETTE_MODE, m_mode);
    options.GetUInt(OPTION_DITHER, m_dithering);
    // Falls back on the first mode, which also tries the exact palette but can resort to an
    // adaptive one.
    if (m_mode == kExactOnly) m_mode = 0; // it suited another picture
    UpdateBitPerPixel();
}

void CCommonConvertIndexDlg::SaveData(CCustomData& options) const {
    options.SetUInt(OPTION_COLOR_COUNT, m_colorCount);
    options.SetUInt(OPTION_PALETTE_MODE, m_mode);
    options.SetUInt(OPTION_DITHER, m_dithering);
}

void CCommonConvertIndexDlg::ExchangeData() {
    m_dialog->ExchangeUInt(kColorCount, m_colorCount, kCountRefused, 2, BOUND_REFUSE, 256, BOUND_REFUSE);
    m_dialog->ExchangeUInt(kMode, m_mode);
    m_dialog->ExchangeGroup(kNoDithering, kDithering, m_dithering);
}

void CCommonConvertIndexDlg::UpdateBitPerPixel() {
    // Row n stands for n + 1 bits. A count of 16 has four trailing zero bits and selects row 3, "4
    // bits / pixel"; 100 is no power of two and selects "Other".
    const bool listed = std::has_single_bit(m_colorCount) && m_colorCount >= 2 && m_colorCount <= 256;
    m_dialog->GetDlgItem<QComboBox>(kBitsPerPixel)
        ->setCurrentIndex(listed ? std::countr_zero(m_colorCount) - 1 : kOtherDepth);
}

bool CCommonConvertIndexDlg::VerifyData(unsigned ctrlId, unsigned) {
    m_dialog->GetDataFromDialog();
    // Done before the check of the values, so that the controls follow the mode even while the
    // count is out of range.
    m_dialog->EnableControls(m_mode != kExactOnly, {kBitsPerPixel, kColorCount, kNoDithering, kDithering});
    if (!m_dialog->AreParamsValid()) return false;
    const int row = m_dialog->GetDlgItem<QComboBox>(kBitsPerPixel)->currentIndex();
    // Row 3 gives 2 << 3 = 16 colours and row 7 gives 256. "Other" leaves the count as it was
    // typed.
    if (ctrlId == kBitsPerPixel && row >= 0 && row < kOtherDepth) m_colorCount = 2u << row;
    // The reverse direction: a typed count moves the list to its row, or to "Other".
    if (ctrlId == kColorCount) UpdateBitPerPixel();
    // Shows a count that was just derived from the depth.
    m_dialog->SetDataToDialog();
    return true;
}

void CConvertIndexedDlg::BuildDialog(CDialogBuilder& b) {
    b.Title(kTitle).Row().Paragraph({}, CCommonConvertIndexDlg::kInformation);
    CCommonConvertIndexDlg::BuildRows(b);
    b.OkCancel();
}

void CConvertIndexedDlg::InitData(CCustomData& options) {
    // Must come first: InitData ends by selecting a row of the depth list through the dialog that
    // Init stores.
    m_settings.Init(this, m_image, false);
    m_settings.InitData(options);
}
