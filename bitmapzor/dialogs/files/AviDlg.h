/*
 * Declares two dialogs for movies. The first, built on the picture writers' base, handles frame
 * size, rate and colours, and leaves width, height, proportions and background to its
 * FrameSizeControls member. The second lists compressors by row and holds the quality, data rate
 * and key frame interval that go with the choice.
 */
#pragma once

#include "bitmapzor/dialogs/files/FrameControls.h"
#include "bitmapzor/dialogs/files/IOBmapOptions.h"

/// Size, rate and colours of a movie.
class CAviDlg : public CIOBmapOptions {
    Q_OBJECT
public:
    enum Control : unsigned {
        kPaletteButton = 7019,
        kSwatch = 7036,
        kTrueColorRadio = 7037,
        kPaletteRadio = 7038,
        kHeightEdit = 7039,
        kPicker = 7040,
        kRateEdit = 7041,
        kResizeRadio = 7042,
        kWidthEdit = 7044,
        kProportionsBox = 7065
    };
    using CIOBmapOptions::CIOBmapOptions;

    void ExchangeData() override;
    bool VerifyData(unsigned ctrlId, unsigned notifyCode) override;

private:
    void BuildDialog(CDialogBuilder& b) override;
    void InitData(CCustomData& options, CCustomData& attributes) override;
    void SaveData(CCustomData& options, CCustomData& attributes) override;
    void OnCommand(unsigned ctrlId, unsigned notifyCode) override;

    // The inner braces follow the field order of FrameSizeControls. Its crop radio button takes
    // resizeRadio + 1, here 7042 + 1 = 7043, so no other control of this dialog may use that
    // number.
    FrameSizeControls m_size{kWidthEdit, kHeightEdit, kProportionsBox, kResizeRadio, {kSwatch, kPicker}};
    int m_rate = 0;
    unsigned m_reduceColors = 0;
    CCustomData m_palette; // what its own dialog has set
};

/// Chooses the compressor of a movie, and its settings.
class CAviCompressorDlg : public CZorDialog {
    Q_OBJECT
public:
    enum Control : unsigned { kCompressors = 100, kQualityBox, kQualitySlider, kDataRateEdit, kKeyFramesEdit };
    using CZorDialog::CZorDialog;

    void InitData(CCustomData& options) override;
    void ExchangeData() override;
    void SaveData(CCustomData& options) override;

private:
    void BuildDialog(CDialogBuilder& b) override;

    // Has to stay in the order of the rows of the list.
    std::vector<uint32_t> m_handlers; // by row
    unsigned m_row = 0;
    bool m_hasQuality = false;
    int m_percent = 0, m_dataRate = 0, m_keyFrames = 0;
};
