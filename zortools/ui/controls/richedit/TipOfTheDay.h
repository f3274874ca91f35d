#pragma once

#include "zortools/ui/controls/richedit/CustomRichEditCtrl.h"

#include <QDialog>

class QCheckBox;

// A program's tips are one RTF document in which the word "endtip" follows each tip. It is found by its number:
//
//     <RCC><qresource prefix="/TXT"><file alias="100">tips.rtf</file></qresource></RCC>

void ShowTipOfTheDay(unsigned tipsId);
/// Not when the user has had enough of them, nor when another program has started this one.
void ShowTipAtStartup(unsigned tipsId);

/// Shows the tip after the one that was shown last. Close remembers it; Escape does not.
class CCustomTipDlg : public QDialog {
    Q_OBJECT
public:
    enum Control : unsigned { kNextTip = 5045, kDontShow = 5072, kTipView = 5079 };

    CCustomTipDlg(unsigned tipsId, QWidget* parent);
    void accept() override;

private:
    void ShowNextTip();

    QTextDocument m_document;
    std::vector<QTextCursor> m_tips;
    int m_current;
    CCustomRichEditCtrl* m_view;
    QCheckBox* m_dontShow = nullptr;
};
