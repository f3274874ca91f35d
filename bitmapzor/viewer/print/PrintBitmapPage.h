#pragma once

#include "bitmapzor/viewer/print/PrintPropertyPage.h"

class CLayerBitmap;
class CPrintBitmapHandler;

/// How large an image is printed, and where on the paper.
class CPrintBitmapPage : public CPrintPropertyPage {
    Q_OBJECT

public:
    enum Control : unsigned {
        kOpeningAction = 7082,
        kFullPage = 7083,
        kHeight = 7084,
        kInformation = 7085,
        kPosition = 7086,
        kKeepProportions = 7087,
        kRealSize = 7088,
        kRotatePaper = 7089,
        kWidth = 7090,
        kWidthSpin = 7091,
        kHeightSpin = 7092,
        kDimensions = 7117,
    };

    /// Both are borrowed.
    CPrintBitmapPage(const CLayerBitmap* image, CPrintBitmapHandler* handler);

    void PreInitData(CCustomData& data) override;
    void OnUnitChanged(_UNIT_MODE unit) override;
    void InitData(CCustomData&) override { OnUnitChanged(GetCurrentUnit()); }
    void SaveData(CCustomData& data) override;
    void ExchangeData() override;
    bool VerifyData(unsigned ctrlId, unsigned notifyCode) override;

protected:
    void BuildDialog(CDialogBuilder& b) override;
    void AdjustDocSize();
    void AdjustMargins();
    void DoAutoMode();
    void OnPrintBitmapFullSize();
    void OnPrintBitmapPosition();
    /// False for an image without a resolution.
    bool OnPrintBitmapRealSize(bool checkOnly);
    /// Takes what the page shows from the handler.
    void UpdateBitmapSize();

private:
    /// Per millimetre; 0 where the image does not tell.
    float GetImageResolution(uint32_t attribute) const;
    void SetOrientation(bool portrait);
    void OnSizeEdited(unsigned ctrlId);

    const CLayerBitmap* m_image;
    CPrintBitmapHandler* m_bitmapHandler;
    CFSize m_pixels, m_size;
    bool m_keepsProportions = true;
    unsigned m_openingAction = 0;
};
