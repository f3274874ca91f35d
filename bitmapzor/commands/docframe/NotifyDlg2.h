#pragma once

#include "zortools/ui/dialogs/NotifyDlg.h"

/// A notice with the picture that goes with its flags: a hand, an exclamation mark or a question mark.
class CNotifyDlg2 : public CNotifyDlg {
    Q_OBJECT
public:
    using CNotifyDlg::CNotifyDlg;

    static int ShowDialog(unsigned flags, unsigned notifyId, const CString& title, const CString& text,
                          const CString& okText = {}, const CString& cancelText = {});

protected:
    QWidget* CreateIcon() override;
    void OnInitDialog() override;
};
