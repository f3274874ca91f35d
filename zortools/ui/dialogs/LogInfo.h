#pragma once

#include "zortools/ui/dialogs/ZorDialog.h"

/// Shows the log of an import or export.
class CLogInfo : public CZorDialog {
    Q_OBJECT
public:
    CLogInfo(const CString& text, CWnd* parent) : CZorDialog(nullptr, parent), m_text(text) {}
    void reject() override { accept(); }

protected:
    void BuildDialog(CDialogBuilder& b) override;

private:
    CString m_text;
};
