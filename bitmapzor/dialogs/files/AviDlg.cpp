/*
 * Holds two dialogs for writing an AVI movie: one for its size, frame rate and colours, the other
 * for the compressor. Each takes its values from the options into members, exchanges these with
 * the controls and writes them back in SaveData. The compressor dialog remembers a row of its list
 * and translates it to a handler through m_handlers, which BuildDialog fills and which the later
 * steps need.
 */
#include "bitmapzor/dialogs/files/AviDlg.h"

#include "bitmapzor/dialogs/files/Texts.h"
#include "bitmapzor/dialogs/palette/ConvertIndexedDlg.h"
#include "bitmapzor/image/io/ImageOptions.h"
#include "bitmapzor/image/layers/LayerBitmap.h"
#include "bitmapzor/image/movie/Movie.h"

using namespace FileText;

void CAviDlg::BuildDialog(CDialogBuilder& b) {
    b.Title(kAviTitle).Section(30, kImageFormat);
    b.Row().Radio(kTrueColorRadio, kTrueColor).Radio(kPaletteRadio, kEightBits).Button(kPaletteButton, kSettings);
    b.Section(31, kOptions).Row(kRate).Number(kRateEdit, 6);
    m_size.Build(b.Section(32, kMovieSize));
    b.OkCancel();
}

void CAviDlg::InitData(CCustomData& options, CCustomData&) {
    m_size.InitData(options, m_image ? CSize(m_image->GetWidth(), m_image->GetHeight()) : CSize());
    options.GetInt(OPTION_RATE, m_rate, MovieSettings().rate);
    options.GetUInt(OPTION_REDUCE_COLORS, m_reduceColors);
    // The colour settings are edited in a collection of their own. The nested dialog changes
    // m_palette, and the options receive the result in SaveData.
    m_palette.CopyID(options, {OPTION_COLOR_COUNT, OPTION_PALETTE_MODE, OPTION_DITHER});
}

void CAviDlg::ExchangeData() {
    m_size.ExchangeData(*this);
    ExchangeInt(kRateEdit, m_rate, MSG_DEFAULT, 1, BOUND_REFUSE, 1000, BOUND_REFUSE);
    ExchangeGroup(kTrueColorRadio, kPaletteRadio, m_reduceColors);
    // The group counts its radio buttons from 0, so 1 is the palette.
    EnableControl(kPaletteButton, m_reduceColors == 1);
}

bool CAviDlg::VerifyData(unsigned ctrlId, unsigned) {
    // The members must hold what was typed before it is checked and before KeepProportions uses
    // it. The adjusted size then goes back to the controls.
    GetDataFromDialog();
    if (!AreParamsValid()) return false;
    m_size.KeepProportions(ctrlId);
    SetDataToDialog();
    return true;
}

void CAviDlg::OnCommand(unsigned ctrlId, unsigned notifyCode) {
    if (notifyCode == BN_CLICKED) {
        if (ctrlId == kPaletteButton) CConvertIndexedDlg(m_image, &m_palette, this).DoModal();
        // A false from the background controls ends the command before the base class sees it.
        if (!m_size.background.OnCommand(*this, ctrlId)) return;
    }
    CIOBmapOptions::OnCommand(ctrlId, notifyCode);
}

void CAviDlg::SaveData(CCustomData& options, CCustomData&) {
    m_size.SaveData(options);
    options.SetInt(OPTION_WIDTH, int(m_size.width));
    options.SetInt(OPTION_HEIGHT, int(m_size.height));
    options.SetInt(OPTION_RATE, m_rate);
    options.SetUInt(OPTION_REDUCE_COLORS, m_reduceColors);
    options.CopyID(m_palette, {OPTION_COLOR_COUNT, OPTION_PALETTE_MODE, OPTION_DITHER});
}

void CAviCompressorDlg::BuildDialog(CDialogBuilder& b) {
    CString names = UiText(kFullFrames);
    // Row 0 stands for full frames, with handler 0. Each compressor adds one name and one handler,
    // so the two lists must grow together: two compressors make three rows. Without a movie
    // library row 0 is the only one.
    m_handlers = {0};
    if (const CMovieLibrary* library = GetMovieLibrary())
        for (const MovieCompressor& compressor : library->GetCompressors()) {
            names += L'|' + CString(compressor.name);
            m_handlers.push_back(compressor.handler);
        }
    b.Title(kChooseCompressor).Row(kCompressor).Combo(kCompressors, names);
    b.Row().Check(kQualityBox, kSetQuality).Slider(kQualitySlider).Name(kQuality);
    b.Row(kDataRate).Number(kDataRateEdit);
    b.Row(kKeyFrames).Number(kKeyFramesEdit).OkCancel();
}

void CAviCompressorDlg::InitData(CCustomData& options) {
    MovieSettings settings;
    options.GetULong(OPTION_COMPRESSOR, settings.handler);
    options.GetLong(OPTION_COMPRESSOR_QUALITY, settings.quality, settings.quality);
    options.GetLong(OPTION_DATA_RATE, m_dataRate, settings.dataRate);
    options.GetLong(OPTION_KEY_FRAMES, m_keyFrames, settings.keyFrames);
    // A handler that is not in the list gives an index equal to the size, and the remainder turns
    // that into row 0: with three entries, 3 % 3 = 0. The list is never empty here because
    // BuildDialog puts in the first entry.
    m_row = unsigned(std::ranges::find(m_handlers, settings.handler) - m_handlers.begin()) % m_handlers.size();
    m_hasQuality = settings.quality >= 0;
    // The options hold hundredths of a percent, so 7500 shows as 75. A negative quality means that
    // none is set, and the slider then starts at the default.
    m_percent = m_hasQuality ? settings.quality / 100 : int(kDefaultQuality);
}

void CAviCompressorDlg::ExchangeData() {
    ExchangeUInt(kCompressors, m_row);
    ExchangeBool(kQualityBox, m_hasQuality);
    ExchangeInt(kQualitySlider, m_percent);
    ExchangeInt(kDataRateEdit, m_dataRate, MSG_DEFAULT, 0, BOUND_REFUSE);
    ExchangeInt(kKeyFramesEdit, m_keyFrames, MSG_DEFAULT, 1, BOUND_REFUSE);
    const bool compresses = m_row > 0;
    // Full frames need no settings. With a compressor, quality and data rate exclude each other:
    // ticking the box enables the slider and disables the data rate.
    EnableControls(compresses, {kQualityBox, kKeyFramesEdit});
    EnableControl(kQualitySlider, compresses && m_hasQuality);
    EnableControl(kDataRateEdit, compresses && !m_hasQuality);
}

void CAviCompressorDlg::SaveData(CCustomData& options) {
    options.SetULong(OPTION_COMPRESSOR, m_handlers[m_row]);
    // The reverse of InitData: 75 is stored as 7500, and an unticked box as -1, which is read back
    // as no quality. The data rate and key frames below are stored even while their fields are
    // disabled.
    options.SetLong(OPTION_COMPRESSOR_QUALITY, m_hasQuality ? m_percent * 100 : -1);
    options.SetLong(OPTION_DATA_RATE, m_dataRate);
    options.SetLong(OPTION_KEY_FRAMES, m_keyFrames);
}
