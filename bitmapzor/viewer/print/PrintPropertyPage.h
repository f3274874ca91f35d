#pragma once

#include "bitmapzor/viewer/print/PrintGenericHandler.h"
#include "zortools/ui/dialogs/CustomPropertyPage.h"

class CGenericPrintSetupSheet;

/// A page of the print set-up sheet. What the user edits goes to the handler at once.
class CPrintPropertyPage : public CCustomPropertyPage {
    Q_OBJECT

public:
    /// The handler is borrowed.
    explicit CPrintPropertyPage(CPrintGenericHandler* handler) : m_handler(handler) {}

    /// Gives the handler its settings from the record, whether or not the page will be shown.
    virtual void PreInitData(CCustomData& /*data*/) {}
    // For pages that have been shown
    virtual void OnUnitChanged(_UNIT_MODE /*unit*/) {}
    virtual void OnPageNumberChange(int /*pageCount*/) {}
    virtual void OnPaperSizeChange(CFSize /*millimetres*/) {}

    void InitPageFromData(CCustomData& data) final { PreInitData(data); }
    _UNIT_MODE GetCurrentUnit() const { return m_handler->GetCurrentUnit(); }
    static CString GetUnitText(_UNIT_MODE unit, bool abbreviation) { return ::GetUnitText(unit, abbreviation); }

protected:
    void OnInitDialog() override;
    CGenericPrintSetupSheet& GetSheet() const;
    /// Puts the current unit into the caption of a section.
    void ShowUnit(unsigned sectionId, unsigned formatId);
    /// A length in the current unit.
    void ExchangeLength(unsigned id, float& value);

    CPrintGenericHandler* m_handler;
};
