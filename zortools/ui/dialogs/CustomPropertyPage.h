#pragma once

#include "zortools/ui/dialogs/DefaultDlg.h"

class CCustomPropertySheet;

/// A page of a sheet, bound to the sheet's record. The title that `BuildDialog` gives it stands on its tab. It starts
/// up when it is first shown.
class CCustomPropertyPage : public QWidget, public CDefaultDlg {
    Q_OBJECT
public:
    CCustomPropertyPage();

    virtual void SetPropertySheet(CCustomPropertySheet* sheet);
    CCustomPropertySheet* GetPropertySheet() const { return m_sheet; }
    /// Reads the page's fields when the sheet opens, so that a page that is never shown saves what it was given.
    virtual void InitPageFromData(CCustomData& data) = 0;

    /// The page has come to the front.
    virtual void OnSetActive();
    /// The page is about to be left; false keeps it in front, as an invalid value does.
    virtual bool OnKillActive();

protected:
    void OnCommand(unsigned ctrlId, unsigned notifyCode) override;
    void InitDialogPosition() override {}
    void SaveDialogPosition() override {}

private:
    friend class CCustomPropertySheet;
    CCustomPropertySheet* m_sheet = nullptr;
};
