/*
 * Implements the option dialogs for single pictures, for Softimage depths and for the choice of a
 * scanner. Each one builds its controls, loads fields from its data, exchanges them with the
 * controls and saves them. The quality dialogs share CCompressOptions, whose virtual ShowQuality
 * lets the JPEG dialog add its explanation whenever the number is refreshed. The Softimage dialog
 * keeps its settings outside the options record.
 */
#include "bitmapzor/dialogs/files/ImageOptionsDialogs.h"

#include "bitmapzor/dialogs/files/Texts.h"
#include "bitmapzor/image/formats/softimage/ZPicIo.h"
#include "bitmapzor/image/io/ImageOptions.h"
#include "bitmapzor/image/scanner/TwainProtocol.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/ui/controls/CustomStatic.h"

#include <QComboBox>

using namespace FileText;

void CCompressOptions::BuildQuality(CDialogBuilder& b, unsigned lowText) {
    b.Row().Text(kQuality).Text(L"100", kNumber).Bold();
    b.Row().Text(lowText).Slider(kSlider).Name(kQuality).MinSize(28).Text(kHigh);
}

void CCompressOptions::BuildDialog(CDialogBuilder& b) {
    BuildQuality(b.Title(kCompressionTitle), kLow);
    b.OkCancel();
}

void CCompressOptions::InitData(CCustomData& options, CCustomData& attributes) {
    // A quality among the attributes wins, then the one in the options, then kDefaultQuality. The
    // result tells whether the attributes had one, and SaveData depends on it.
    m_fromImage =
        attributes.GetUInt(ATTRIBUTE_QUALITY, m_quality, GetUIntOr(options, ATTRIBUTE_QUALITY, kDefaultQuality));
    ShowQuality();
}

void CCompressOptions::ShowQuality() { SetText(kNumber, FormatString(L"%d", m_quality)); }

// Refreshes the number only after the base has accepted the change, so a refused value is not
// shown.
bool CCompressOptions::VerifyData(unsigned ctrlId, unsigned notifyCode) {
    if (!CIOBmapOptions::VerifyData(ctrlId, notifyCode)) return false;
    ShowQuality();
    return true;
}

void CCompressOptions::SaveData(CCustomData& options, CCustomData& attributes) {
    attributes.SetUInt(ATTRIBUTE_QUALITY, m_quality);
    attributes.SetBool(ATTRIBUTE_USER_QUALITY, true);
    // A quality that came with the image is kept for this image alone. Otherwise it also goes into
    // the options, where the next InitData finds it as the fallback.
    if (!m_fromImage) options.SetUInt(ATTRIBUTE_QUALITY, m_quality);
}

void CJPEGOptions::BuildDialog(CDialogBuilder& b) {
    BuildQuality(b.Title(kJpegTitle), kWorse);
    b.Row().Add(kExplanation, new CCustomStatic).Grow().MinSize(48, 4);
    b.Row().Check(kProgressiveBox, kProgressiveJpeg).OkCancel();
}

void CJPEGOptions::InitData(CCustomData& options, CCustomData& attributes) {
    // Values other than kNotInterlaced count as progressive, and SaveData writes them back as
    // kProgressive.
    m_progressive = GetUIntOr(attributes, ATTRIBUTE_INTERLACE, kProgressive) != kNotInterlaced;
    // The quality is looked up in the image's own data, not in the nested attributes. Without an
    // image the record is empty, so the quality comes from the options and m_fromImage is false.
    CCustomData ofImage = m_image ? m_image->GetCustomData() : CCustomData();
    CCompressOptions::InitData(options, ofImage);
}

void CJPEGOptions::ShowQuality() {
    CCompressOptions::ShowQuality();
    // The limits belong to the lower level: 81 is best, 80 and 71 are high, 70 and 51 are medium,
    // 50 is low.
    const unsigned level = m_quality > 80   ? kBestQuality
                           : m_quality > 70 ? kHighQuality
                           : m_quality > 50 ? kMediumQuality
                                            : kLowQuality;
    GetDlgItem<CCustomStatic>(kExplanation)
        ->SetWindowText(m_fromImage ? FormatString(kQualityOfFile, m_quality) : LoadStringW(level));
}

void CJPEGOptions::ExchangeData() {
    CCompressOptions::ExchangeData();
    ExchangeBool(kProgressiveBox, m_progressive);
}

bool CJPEGOptions::VerifyData(unsigned ctrlId, unsigned notifyCode) {
    // Has to come before the base call, which ends in ShowQuality: that reads the flag to choose
    // between the text about the file's quality and the one for the level.
    if (ctrlId == kSlider) m_fromImage = false;
    return CCompressOptions::VerifyData(ctrlId, notifyCode);
}

void CJPEGOptions::SaveData(CCustomData& options, CCustomData& attributes) {
    CCompressOptions::SaveData(options, attributes);
    attributes.SetUInt(ATTRIBUTE_INTERLACE, m_progressive ? kProgressive : kNotInterlaced);
}

void CGIFOptions::BuildDialog(CDialogBuilder& b) {
    b.Title(kGifTitle).Row().Check(kLzwBox, kLzw).Disabled();
    b.Row().Check(kProgressiveBox, kProgressiveGif);
    b.Row().Check(kTransparentBox, kAlphaTransparency).OkCancel();
}

void CGIFOptions::InitData(CCustomData&, CCustomData& attributes) {
    m_progressive = GetUIntOr(attributes, ATTRIBUTE_INTERLACE, kProgressive) != kNotInterlaced;
    m_transparent = GetUIntOr(attributes, ATTRIBUTE_ALPHA, kGifTransparent) != kGifOpaque;
}

void CGIFOptions::ExchangeData() {
    bool compressed = true; // always
    // The box is disabled and only shows a tick; SaveData writes kCompressedByLzw without asking
    // it.
    ExchangeBool(kLzwBox, compressed);
    ExchangeBool(kProgressiveBox, m_progressive);
    ExchangeBool(kTransparentBox, m_transparent);
}

void CGIFOptions::SaveData(CCustomData&, CCustomData& attributes) {
    attributes.SetUInt(ATTRIBUTE_COMPRESS, kCompressedByLzw);
    attributes.SetUInt(ATTRIBUTE_INTERLACE, m_progressive ? kProgressive : kNotInterlaced);
    attributes.SetUInt(ATTRIBUTE_ALPHA, m_transparent ? kGifTransparent : kGifOpaque);
}

void ZPicLoadOptions::BuildDialog(CDialogBuilder& b) {
    SetFlags(DLG_NO_CANCEL, true);
    b.Title(kZPicTitle).Row().Check(kConvertBox, kConvertZPic);
    b.Row().Indent().Check(kDeleteBox, kDeleteZPic);
    b.Row().Check(kLittleEndianBox, kLittleEndianZPic).Ok();
}

void ZPicLoadOptions::InitData(CCustomData&) {
    // The record passed in is ignored, as these settings belong to the user and not to one file.
    // SaveData joins the same three bits again.
    const unsigned options = LoadZPicOptions();
    m_convert = options & ZPIC_CONVERT;
    m_delete = options & ZPIC_DELETE;
    m_littleEndian = options & ZPIC_LITTLE_ENDIAN;
}

void ZPicLoadOptions::ExchangeData() {
    ExchangeBool(kConvertBox, m_convert);
    ExchangeBool(kDeleteBox, m_delete);
    ExchangeBool(kLittleEndianBox, m_littleEndian);
}

void ZPicLoadOptions::SaveData(CCustomData&) {
    StoreZPicOptions((m_convert ? ZPIC_CONVERT : 0u) | (m_delete ? ZPIC_DELETE : 0u) |
                     (m_littleEndian ? ZPIC_LITTLE_ENDIAN : 0u));
}

void CSelectSourceDlg::BuildDialog(CDialogBuilder& b) {
    b.Title(kSourceTitle).Row(kSource).Combo(kSources);
    CStringArray names;
    // The names must be in the record before the dialog is built. Their order counts, since the
    // choice is exchanged as a number and not as a name.
    GetCustomData()->GetStringArray(SourceDialog::kNames, names);
    for (const CString& name : names) static_cast<QComboBox*>(b.Last())->addItem(ToQString(name));
    b.OkCancel();
}

void CSelectSourceDlg::InitData(CCustomData& options) { options.GetUInt(SourceDialog::kChoice, m_choice); }
void CSelectSourceDlg::SaveData(CCustomData& options) { options.SetUInt(SourceDialog::kChoice, m_choice); }
