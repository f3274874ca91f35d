#pragma once

#include "bitmapzor/dialogs/files/FrameControls.h"
#include "bitmapzor/dialogs/files/IOBmapOptions.h"
#include "bitmapzor/dialogs/palette/ConvertIndexedDlg.h"

class CImagesCtrl;

/// The settings of an animated GIF. Those of the whole go into the options, those of each image into its attributes.
class CAnimGifDlg : public CIOBmapOptions {
    Q_OBJECT
public:
    enum Control : unsigned {
        kKeyLabel = 64,
        kSwatch = 7020,
        kKeySwatch = 7021,
        kDelayEdit = 7022,
        kDisposalCombo = 7023,
        kHeightEdit = 7024,
        kImages = 7025,
        kLoopsEdit = 7026,
        kProportionsBox = 7027,
        kLzwBox = 7028,
        kPicker = 7029,
        kKeyPicker = 7030,
        kResizeRadio = 7031,
        kTransparentBox = 7033,
        kWidthEdit = 7034
    };

    CAnimGifDlg(CFrameBitmap& frames, CCustomData* options, CWnd* parent) : CIOBmapOptions(&frames, options, parent) {}

    void ExchangeData() override;
    bool VerifyData(unsigned ctrlId, unsigned notifyCode) override;

private:
    struct ImageSettings {
        bool transparent = false;
        uint32_t key = 0; // the transparent colour
        float delay = 1;  // seconds
        unsigned disposal = 2;
    };

    void BuildDialog(CDialogBuilder& b) override;
    void InitData(CCustomData& options, CCustomData& attributes) override;
    void SaveData(CCustomData& options, CCustomData& attributes) override;
    void OnInitDialog() override;
    void OnCommand(unsigned ctrlId, unsigned notifyCode) override;
    void keyPressEvent(QKeyEvent* event) override;
    /// Takes a changed setting to the selected images, or with `load` from the first of them; marks it in bold while
    /// they differ in it.
    template <class T> void Share(T ImageSettings::*setting, unsigned marked, bool changed, bool load);

    CCommonConvertIndexDlg m_palette;
    FrameSizeControls m_size{kWidthEdit, kHeightEdit, kProportionsBox, kResizeRadio, {kSwatch, kPicker}};
    ColorControls m_key{kKeySwatch, kKeyPicker};
    unsigned m_loops = 0;
    bool m_compressed = true;
    ImageSettings m_shown;
    float m_shortestDelay = 0;
    std::vector<ImageSettings> m_settings; // by frame
    CImagesCtrl* m_images = nullptr;
};
