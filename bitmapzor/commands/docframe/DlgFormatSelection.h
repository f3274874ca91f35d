#pragma once

#include "platform/core/Wnd.h"
#include "zortools/foundation/records/CustomData.h"

class CDefaultDlg;
class CDialogBuilder;

enum FORMAT_CONVERT_MODE : unsigned { FORMAT_KEEP_IF_POSSIBLE = 0, FORMAT_ALWAYS_CONVERT = 1 };

/// What is listed; for `GetFormat`, which default applies.
enum FORMAT_SELECTION_TYPE : unsigned {
    FORMATS_IMAGE = 0x01,
    FORMATS_3D = 0x02,
    FORMATS_WEB = 0x04, ///< GIF, JPEG and PNG
    FORMATS_ALL = 0xFF,
    FORMATS_WITH_MODE = 0x100,
    FORMATS_WITH_PROPERTIES = 0x200,
    FORMATS_FOR_LOADING = 0x400,
    FORMATS_FOR_SAVING = 0x800,
    FORMATS_NO_COMMON_BOX = 0x1000,
};

/// The part of a dialog in which the user picks a file format and its options. The dialog calls each of `BuildDialog`,
/// `InitData`, `ExchangeData`, `VerifyData` and `SaveData` from its own.
class CDlgFormatSelection {
public:
    enum Control : unsigned { kFormatList = 24, kKeepFormat, kAlwaysConvert, kProperties, kCommonOnly };

    virtual ~CDlgFormatSelection() = default;
    /// `flags` are FORMAT_SELECTION_TYPE bits.
    void Init(CDefaultDlg* host, unsigned flags);

    /// For a dialog that does not lay the controls out itself.
    void BuildDialog(CDialogBuilder& builder);
    void InitData(const CCustomData& settings);
    void SaveData(CCustomData& settings) const;
    void ExchangeData();
    /// After the dialog has read its controls.
    void VerifyData(unsigned controlId, unsigned code);
    /// Queues the removal of the radio buttons unless they are wanted.
    void UpdateDialog();
    void InitFileFormatsList();

    // The choices as they stand in a record
    static unsigned GetFormat(const CCustomData& settings, FORMAT_SELECTION_TYPE type);
    static void SetFormat(CCustomData& settings, unsigned format);
    static FORMAT_CONVERT_MODE GetMode(const CCustomData& settings);
    static void SetMode(CCustomData& settings, FORMAT_CONVERT_MODE mode);
    static CCustomData GetFormatProperties(bool loading, unsigned format, const CCustomData& settings);
    static void SetFormatProperties(bool loading, unsigned format, CCustomData& settings,
                                    const CCustomData& properties);

    /// The options dialog of an image format; true when the user confirms.
    static bool ShowBitmapFormatProperty(bool loading, unsigned format, CCustomData& properties, CWnd* parent);

protected:
    /// Edits a copy of the chosen format's options, and keeps it in `m_properties` when the user confirms.
    virtual void ShowFormatProperty(bool loading, CCustomData& properties);
    /// Its place in the list, or 0.
    int FindFormat(unsigned format) const;

    CDefaultDlg* m_host = nullptr;
    unsigned m_format = 0;
    CCustomData m_properties; ///< a record for each format, under its class

private:
    bool Has(unsigned flags) const { return (m_flags & flags) == flags; }
    bool IsOfWantedKind(unsigned kind) const;
    void InitControls();

    unsigned m_flags = FORMATS_ALL;
    int m_index = 0;
    bool m_commonOnly = true;
    unsigned m_mode = FORMAT_KEEP_IF_POSSIBLE;
};
