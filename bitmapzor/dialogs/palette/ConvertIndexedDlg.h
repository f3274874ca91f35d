#pragma once

#include "zortools/ui/dialogs/ZorDialog.h"

class CLayerBitmap;

/// How a picture is to get a palette: the mode, the number of colours and dithering. A dialog embeds one, lets it add
/// its rows, and hands on its own calls of the same names.
class CCommonConvertIndexDlg {
public:
    enum Control : unsigned {
        kBitsPerPixel = 7045,
        kInformation = 7048,
        kColorCount = 7051,
        kNoDithering = 7058,
        kDithering = 7059,
        kMode = 7067
    };

    static void BuildRows(CDialogBuilder& b);
    /// Once the controls exist. The image is borrowed, and may be null.
    void Init(CDefaultDlg* dialog, const CLayerBitmap* image, bool macroMode);
    void InitData(CCustomData& options);
    void SaveData(CCustomData& options) const;
    void ExchangeData();
    bool VerifyData(unsigned ctrlId, unsigned notifyCode);

private:
    void UpdateBitPerPixel();

    CDefaultDlg* m_dialog = nullptr;
    unsigned m_mode = 0, m_colorCount = 256, m_dithering = 0;
};

/// These settings alone; edits the record in place.
class CConvertIndexedDlg : public CZorDialog {
    Q_OBJECT
public:
    CConvertIndexedDlg(const CLayerBitmap* image, CCustomData* options, CWnd* parent)
        : CZorDialog(options, parent), m_image(image) {}

    void InitData(CCustomData& options) override;
    void SaveData(CCustomData& options) override { m_settings.SaveData(options); }
    void ExchangeData() override { m_settings.ExchangeData(); }
    bool VerifyData(unsigned ctrlId, unsigned notifyCode) override { return m_settings.VerifyData(ctrlId, notifyCode); }

private:
    void BuildDialog(CDialogBuilder& b) override;

    const CLayerBitmap* m_image;
    CCommonConvertIndexDlg m_settings;
};
