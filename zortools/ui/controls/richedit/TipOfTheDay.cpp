/*
 * Shows one tip at a time from an RTF resource in a modal dialog. The constructor reads the
 * resource into m_document, marks each tip with a cursor in m_tips and shows the one after the
 * stored index. The button moves on to the next, and accept stores the index and the check box in
 * the settings. The cursors point into m_document, so its text must stay as it is while they are
 * used.
 */
#include "zortools/ui/controls/richedit/TipOfTheDay.h"

#include "platform/core/Settings.h"
#include "platform/ui/DialogBuilder.h"
#include "platform/ui/Windows.h"
#include "zortools/ui/controls/richedit/Rtf.h"

#include <QApplication>
#include <QCheckBox>
#include <QFile>
#include <QPushButton>
#include <QRegularExpression>
#include <QTextDocumentFragment>

namespace {

// ShowTipDlg holds 1 when the tips are to stay away at startup.
constexpr wchar_t kSection[] = L"Tip", kDontShowEntry[] = L"ShowTipDlg", kCurrentEntry[] = L"CurrentTip";
enum Text : unsigned { kTitleText = 60110, kDontShowText, kNextText, kCloseText };

}

void ShowTipOfTheDay(unsigned tipsId) {
    CCustomTipDlg dialog(tipsId, QApplication::activeWindow());
    RunModal(dialog);
}

void ShowTipAtStartup(unsigned tipsId) {
    if (!qApp || GetProfileInt(kSection, kDontShowEntry, 0)) return;
    // Matches -Embedding or /automation in any case. The search starts at 1 to pass over the
    // program's own name.
    const QRegularExpression embedded("^[-/]+(embedding|automation)$", QRegularExpression::CaseInsensitiveOption);
    if (QApplication::arguments().indexOf(embedded, 1) < 0) ShowTipOfTheDay(tipsId);
}

CCustomTipDlg::CCustomTipDlg(unsigned tipsId, QWidget* parent)
    : QDialog(parent), m_current(GetProfileInt(kSection, kCurrentEntry, -1)), m_view(new CCustomRichEditCtrl) {
    QPushButton *next = nullptr, *close = nullptr;
    CDialogBuilder b(*this);
    b.Title(kTitleText);
    b.Row().Add(kTipView, m_view).Name(kTitleText).Grow().Tall().MinSize(60, 14);
    b.Row().Check(kDontShow, kDontShowText).As(m_dontShow);
    b.BottomButton(kNextTip, kNextText).As(next).Ok(kCloseText).As(close);
    connect(next, &QPushButton::clicked, this, &CCustomTipDlg::ShowNextTip);
    connect(close, &QPushButton::clicked, this, &CCustomTipDlg::accept);
    m_view->setTextInteractionFlags(Qt::NoTextInteraction);
    m_dontShow->setChecked(GetProfileInt(kSection, kDontShowEntry, 0));

    if (QFile file(":/TXT/" + QString::number(tipsId)); file.open(QFile::ReadOnly))
        ReadRtf(file.readAll().toStdString(), m_document);
    int start = 0;
    // Text after the last marker is no tip, and if the resource cannot be opened there are none.
    for (QTextCursor marker; !(marker = m_document.find("endtip", start)).isNull(); start = marker.selectionEnd()) {
        QTextCursor& tip = m_tips.emplace_back(&m_document);
        // Passes over the paragraph end behind the previous marker, which would otherwise put an
        // empty line before the tip.
        tip.setPosition(start + (m_document.characterAt(start) == QChar::ParagraphSeparator));
        tip.setPosition(marker.selectionStart(), QTextCursor::KeepAnchor);
    }
    ShowNextTip();
}

void CCustomTipDlg::ShowNextTip() {
    const int count = int(m_tips.size());
    // With 3 tips, -1 gives 0, 0 gives 1 and 2 gives 0 again. A stored index past the end also
    // starts over at 0.
    m_current = count == 0 ? -1 : m_current >= 0 && m_current < count - 1 ? m_current + 1 : 0;
    if (m_current < 0) return;
    const QTextCursor& tip = m_tips[size_t(m_current)];
    m_view->clear();
    m_view->textCursor().insertFragment(tip.selection());
    // Inserting leaves the cursor at the end, where a long tip would show its last lines.
    m_view->moveCursor(QTextCursor::Start);
}

void CCustomTipDlg::accept() {
    WriteProfileInt(kSection, kDontShowEntry, m_dontShow->isChecked());
    WriteProfileInt(kSection, kCurrentEntry, m_current);
    QDialog::accept();
}
