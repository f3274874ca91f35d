/*
 * Makes a widget a dialog page that works on the sheet's record, or on its own record while it has
 * no sheet, and passes Cancel on to the sheet.
 */
#include "zortools/ui/dialogs/CustomPropertyPage.h"

#include "zortools/ui/dialogs/CustomPropertySheet.h"

CCustomPropertyPage::CCustomPropertyPage() { SetDialog(this, nullptr); }

void CCustomPropertyPage::SetPropertySheet(CCustomPropertySheet* sheet) {
    m_sheet = sheet;
    SetDialog(this, sheet ? &sheet->GetData() : nullptr);
}

void CCustomPropertyPage::OnSetActive() { DialogChange(0, false, 0); }

// Validates without saving.
bool CCustomPropertyPage::OnKillActive() { return ValidateDialog(false); }

void CCustomPropertyPage::OnCommand(unsigned ctrlId, unsigned notifyCode) {
    if (ctrlId == IDCANCEL && m_sheet)
        m_sheet->reject();
    else
        CDefaultDlg::OnCommand(ctrlId, notifyCode);
}
