#pragma once

#include "platform/core/Numbers.h"
#include "zortools/ui/dialogs/CustomPropertyPage.h"
#include "zortools/ui/dialogs/CustomPropertySheet.h"

class C3DParser;
class CSceneExportOptions;

/// An entry in the options' record: flags that are shown as set and locked, but stay in the options as they were.
inline constexpr uint32_t kImposedExportFlags = "IMPF"_4cc;

/// What is done to a scene before it is written. What the format needs is shown, but cannot be changed.
class C3DExportPage : public CCustomPropertyPage {
    Q_OBJECT
public:
    /// The check box of an export flag is `kFirstFlag` plus the number of its bit.
    enum Control : unsigned { kFaces = 100, kTextureFolder, kReport, kFirstFlag };

    /// The boxes of `lockedFlags` are disabled, too, and ticked only if the format needs them.
    C3DExportPage(const CSceneExportOptions& options, unsigned lockedFlags, bool offersReport, bool showsReport);
    void InitPageFromData(CCustomData&) override {}
    void WriteTo(CSceneExportOptions& options) const;
    bool ShowsReport() const { return m_showsReport; }

protected:
    void BuildDialog(CDialogBuilder& b) override;
    void ExchangeData() override;

private:
    const unsigned m_forcedFlags, m_lockedFlags;
    unsigned m_flags;
    const bool m_areTexturesBeside, m_offersReport;
    CString m_textureFolder;
    bool m_showsReport;
};

/// The options of a save in a 3D format. They are borrowed, and changed at OK.
class C3DExportSheet : public CCustomPropertySheet {
    Q_OBJECT
public:
    C3DExportSheet(C3DParser* parser, CSceneExportOptions* options, uint16_t preferenceFlags, const CString& extension,
                   CWnd* parent);

    /// `FILE_PARSER_SHOW_LOG` when the user wants the conversion report, else 0.
    uint16_t GetPreferenceFlags() const;

protected:
    bool OnApplyOrOK(bool isOK) override;

private:
    CSceneExportOptions& m_options;
    C3DExportPage m_page;
};
