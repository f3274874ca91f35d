#pragma once

#include "bitmapzor/dialogs/files/IOBmapOptions.h"

// The dialogs of files that hold one picture.

/// The quality of a compressing format. One that came with the image does not become the format's default.
class CCompressOptions : public CIOBmapOptions {
    Q_OBJECT
public:
    enum Control : unsigned { kSlider = 7126, kNumber = 7127 };
    using CIOBmapOptions::CIOBmapOptions;

    void ExchangeData() override { ExchangeUInt(kSlider, m_quality); }
    bool VerifyData(unsigned ctrlId, unsigned notifyCode) override;

protected:
    void BuildDialog(CDialogBuilder& b) override;
    void BuildQuality(CDialogBuilder& b, unsigned lowText);
    void InitData(CCustomData& options, CCustomData& attributes) override;
    void SaveData(CCustomData& options, CCustomData& attributes) override;
    virtual void ShowQuality();

    unsigned m_quality = 0;
    bool m_fromImage = false;
};

/// The same for JPEG, with an explanation. Moving the slider makes the quality the user's own.
class CJPEGOptions : public CCompressOptions {
    Q_OBJECT
public:
    enum Control : unsigned { kExplanation = 41, kProgressiveBox = 7125 };
    using CCompressOptions::CCompressOptions;

    void ExchangeData() override;
    bool VerifyData(unsigned ctrlId, unsigned notifyCode) override;

private:
    void BuildDialog(CDialogBuilder& b) override;
    void InitData(CCustomData& options, CCustomData& attributes) override;
    void SaveData(CCustomData& options, CCustomData& attributes) override;
    void ShowQuality() override;

    bool m_progressive = true;
};

class CGIFOptions : public CIOBmapOptions {
    Q_OBJECT
public:
    enum Control : unsigned { kTransparentBox = 7035, kLzwBox = 7066, kProgressiveBox = 7124 };
    using CIOBmapOptions::CIOBmapOptions;

    void ExchangeData() override;

private:
    void BuildDialog(CDialogBuilder& b) override;
    void InitData(CCustomData& options, CCustomData& attributes) override;
    void SaveData(CCustomData& options, CCustomData& attributes) override;

    bool m_progressive = true, m_transparent = true;
};

/// Edits the user's settings for Softimage depths; it ends only with OK.
class ZPicLoadOptions : public CZorDialog {
    Q_OBJECT
public:
    enum Control : unsigned { kConvertBox = 7056, kDeleteBox = 7057, kLittleEndianBox = 7128 };
    using CZorDialog::CZorDialog;

    void InitData(CCustomData&) override;
    void ExchangeData() override;
    void SaveData(CCustomData&) override;

private:
    void BuildDialog(CDialogBuilder& b) override;

    bool m_convert = false, m_delete = false, m_littleEndian = false;
};

/// Chooses a scanner or camera; see `SourceDialog`.
class CSelectSourceDlg : public CZorDialog {
    Q_OBJECT
public:
    enum Control : unsigned { kSources = 100 };
    using CZorDialog::CZorDialog;

    void InitData(CCustomData& options) override;
    void ExchangeData() override { ExchangeUInt(kSources, m_choice); }
    void SaveData(CCustomData& options) override;

private:
    void BuildDialog(CDialogBuilder& b) override;

    unsigned m_choice = 0;
};
