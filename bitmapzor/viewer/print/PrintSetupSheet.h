#pragma once

#include "bitmapzor/viewer/print/PrintGenericHandler.h"
#include "zortools/ui/dialogs/CustomPropertySheet.h"

class CCustomButton;
class CPrintPageSetup;
class CPrintPreviewButton;
class CPrintPropertyPage;
class QBoxLayout;
class QComboBox;
class QLineEdit;

/// Prepares a print job: the caller's pages, the printer's page, and beside them a preview. After `IDOK` the caller
/// calls `DoPrint`. OK and Apply remember the settings.
class CGenericPrintSetupSheet : public CCustomPropertySheet {
    Q_OBJECT

public:
    enum Control : unsigned {
        kPreview = 53271,
        kZoomIn,
        kZoomOut,
        kZoomFit,
        kShowClipped,
        kPageLabel,
        kPageEdit,
        kPageSpin,
        kUnit
    };

    /// `flags` are `_PRINT_PAGE_FLAGS`; the handler is borrowed. Without a parent it is the main frame's.
    CGenericPrintSetupSheet(unsigned flags, CPrintGenericHandler* handler, CWnd* parent);
    ~CGenericPrintSetupSheet() override;

    /// With `PRINT_OWN_SETUP_PAGE`: which of the caller's pages is the printer's.
    void SetSetupPage(CPrintPageSetup* page) { m_setupPage = page; }
    int DoModal() override;
    _PRINT_RESULT DoPrint(bool quiet) { return m_handler->DoPrint(parentWidget(), quiet); }

    /// These use the handler's record, whichever they are given.
    void InitPagesFromData(CCustomData&) override;
    bool SaveDataFromPages(CCustomData&) override {
        return CCustomPropertySheet::SaveDataFromPages(m_handler->GetCustomData());
    }

    // What pages tell it
    void PaperSizeChange();
    void PageNumberChange();
    void MarginsChanged();
    void UpdatePreview();
    /// Shows the page whose number is typed, or the nearest that is printed.
    void OnUserChangePage();

    _UNIT_MODE GetCurrentUnit() const { return m_handler->GetCurrentUnit(); }
    void SetCurrentUnit(_UNIT_MODE unit);
    bool IsFlagSet(unsigned flags) const { return m_handler->IsFlagSet(flags); }
    /// Whether the preview marks in red what will not be printed.
    void SetClipMode(bool show);
    void LoadPrefs();
    void SavePrefs();

protected:
    void OnInitDialog() override;
    void CreateCustomButtons() override;
    bool OnApplyOrOK(bool isOK) override;

private:
    QBoxLayout* CreatePreviewControls();
    std::vector<CPrintPropertyPage*> GetStartedPages() const;
    void GetPreviewRange(int& first, int& last) const;
    void StepPage(int direction);
    void TellPages();

    CPrintGenericHandler* m_handler;
    std::unique_ptr<CPrintPageSetup> m_ownSetupPage;
    CPrintPageSetup* m_setupPage = nullptr;
    int m_pageCount = 0;
    bool m_showsClipped = false;
    // Null without a preview
    CPrintPreviewButton* m_preview = nullptr;
    CCustomButton* m_clipButton = nullptr;
    QLineEdit* m_pageEdit = nullptr;
    QComboBox* m_unitCombo = nullptr;
};
