#pragma once

#include "zortools/foundation/tags/EditableText.h"

#include <QTextEdit>

/// An edit for formatted text, in which tags can be replaced.
class CCustomRichEditCtrl : public QTextEdit, public CEditableText {
    Q_OBJECT
public:
    explicit CCustomRichEditCtrl(QWidget* parent = nullptr);

    int GetTextLength() const override;
    CString GetTextRange(int start, int end) const override;
    int FindCharacter(wchar_t character, int start) const override;
    void SetSel(int start, int end) override;
    void ReplaceSel(const CString& text) override;

private:
    QTextCursor GetRange(int start, int end) const;
};

enum RichTextType { RICHTEXT_PLAIN = 1, RICHTEXT_RTF = 2 };

// These move the whole content, and return the length of what they read or wrote.
int GetRtfTxtFromRichEdit(const CCustomRichEditCtrl& edit, CStringA& rtf);
int GetTxtFromRichEdit(const CCustomRichEditCtrl& edit, RichTextType type, CString& text);
int SetRtfTxtToRichEdit(CCustomRichEditCtrl& edit, const CStringA& rtf);
int SetTxtToRichEdit(CCustomRichEditCtrl& edit, RichTextType type, const CString& text);

/// Lets the user choose a text or RTF file and puts it into the edit; false when they cancel or it cannot be read. An
/// empty file leaves the edit as it is, unless `clearIfEmpty`.
bool LoadTxtInRichEdit(QWidget* owner, CCustomRichEditCtrl& edit, bool clearIfEmpty);
/// The same for a file that is known.
bool LoadFileInRichEdit(const CString& path, CCustomRichEditCtrl& edit, bool clearIfEmpty);
