/*
 * Offers a Qt text document as plain text with character positions, and moves its whole content to
 * and from strings and files. Positions are those of the document, and ranges are clamped to it in
 * GetRange, which reading and selecting share. Loading a file ends in SetTxtToRichEdit, which
 * either parses RTF or sets plain text.
 */
#include "zortools/ui/controls/richedit/CustomRichEditCtrl.h"

#include "platform/core/Exceptions.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/StdioFileEx.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/ui/controls/FileDialogs.h"
#include "zortools/ui/controls/richedit/Rtf.h"

CCustomRichEditCtrl::CCustomRichEditCtrl(QWidget* parent) : QTextEdit(parent) {
    setTabChangesFocus(true);
    document()->setIndentWidth(double(kBulletIndent) / kTwipsPerPixel);
}

// Qt counts the closing paragraph separator too, so an empty document has 1 character and the
// length is 0.
int CCustomRichEditCtrl::GetTextLength() const { return document()->characterCount() - 1; }

// The anchor is at `start` and the cursor at `end`. For a text of 10 characters, a range from 4 to
// 99 becomes 4 to 10.
QTextCursor CCustomRichEditCtrl::GetRange(int start, int end) const {
    QTextCursor cursor(document());
    cursor.setPosition(std::clamp(start, 0, GetTextLength()));
    cursor.setPosition(std::clamp(end, 0, GetTextLength()), QTextCursor::KeepAnchor);
    return cursor;
}

CString CCustomRichEditCtrl::GetTextRange(int start, int end) const {
    // Qt returns its own separators for paragraph and line ends. Each is replaced by a single
    // character, so offsets in the result still match document positions.
    QString text = GetRange(start, end).selectedText();
    return FromQString(text.replace(QChar::ParagraphSeparator, '\n').replace(QChar::LineSeparator, '\n'));
}

int CCustomRichEditCtrl::FindCharacter(wchar_t character, int start) const {
    const QTextCursor found =
        document()->find(ToQString(CString(character)), start, QTextDocument::FindCaseSensitively);
    return found.isNull() ? -1 : found.selectionStart();
}

void CCustomRichEditCtrl::SetSel(int start, int end) { setTextCursor(GetRange(start, end)); }

void CCustomRichEditCtrl::ReplaceSel(const CString& text) { textCursor().insertText(ToQString(text)); }

int GetRtfTxtFromRichEdit(const CCustomRichEditCtrl& edit, CStringA& rtf) {
    rtf = WriteRtf(*edit.document());
    return rtf.GetLength();
}

int GetTxtFromRichEdit(const CCustomRichEditCtrl& edit, RichTextType type, CString& text) {
    // Each RTF byte becomes a character by code page 1252; SetTxtToRichEdit converts back the same
    // way.
    if (type == RICHTEXT_RTF)
        text = FromCodePage1252(WriteRtf(*edit.document()));
    else
        text = edit.GetTextRange(0, edit.GetTextLength());
    return text.GetLength();
}

int SetRtfTxtToRichEdit(CCustomRichEditCtrl& edit, const CStringA& rtf) {
    ReadRtf(rtf, *edit.document());
    edit.moveCursor(QTextCursor::Start);
    return rtf.GetLength();
}

int SetTxtToRichEdit(CCustomRichEditCtrl& edit, RichTextType type, const CString& text) {
    if (type == RICHTEXT_RTF) return SetRtfTxtToRichEdit(edit, ToCodePage1252(text));
    edit.setPlainText(ToQString(text));
    return text.GetLength();
}

bool LoadTxtInRichEdit(QWidget* owner, CCustomRichEditCtrl& edit, bool clearIfEmpty) {
    constexpr unsigned kRtfFilesText = 5285, kImportText = 5288, kTextFilesText = 5327;
    const CString path = AskForFileToOpen(owner, LoadStringW(kImportText),
                                          ExtractString(kRtfFilesText, 0) + L";;" + ExtractString(kTextFilesText, 0));
    return !path.IsEmpty() && LoadFileInRichEdit(path, edit, clearIfEmpty);
}

bool LoadFileInRichEdit(const CString& path, CCustomRichEditCtrl& edit, bool clearIfEmpty) {
    CString text;
    try {
        CStdioFileEx file(path, CFile::modeRead | CStdioFileEx::typeText);
        // Every line gets a line feed, including the last, even if the file does not end in one.
        for (CString line; file.ReadString(line);) text += line + L'\n';
    } catch (const CFileException&) {
        // The edit is still untouched here, because it is filled only after the whole file has
        // been read.
        return false;
    }
    // The extension alone decides, in any case of letters; the content is not examined.
    const bool isRtf = fileGetExtension(path).CompareNoCase(L".rtf") == 0;
    if (!text.IsEmpty() || clearIfEmpty) SetTxtToRichEdit(edit, isRtf ? RICHTEXT_RTF : RICHTEXT_PLAIN, text);
    return true;
}
