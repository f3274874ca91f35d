/*
 * Lets the user choose between replacing the source and writing a copy, and composes the path from
 * name, folder and format. Name and format follow each other: a typed extension selects the
 * format, and a picked format rewrites the extension in the name. OK passes through a check of the
 * composed path before the dialog may close. `GetFile` serves both that check and the caller, so
 * the path that was confirmed is the one that is returned.
 */
#include "engine/window/optimizer/SaveResultDlg.h"

#include "engine/reduction/batch/ModelFiles.h"
#include "engine/reduction/batch/ResultNames.h"
#include "engine/window/common/Fields.h"
#include "engine/window/optimizer/Texts.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/MessageBox.h"

#include <QAbstractButton>
#include <QLineEdit>

namespace {

constexpr wchar_t kUsualFormat[] = L".obj";

}

// The source is made absolute at once, so a later change of the current directory does not affect
// the paths derived from it.
CSaveResultDlg::CSaveResultDlg(const CString& source, const CString& suffix, bool canUpdate, CWnd* parent)
    : CZorDialog(nullptr, parent), m_source(fileMakeAbsolutePath(fileGetCurrentDirectory(), source)), m_suffix(suffix),
      m_canUpdate(canUpdate) {
    SetFlags(DLG_ENTER_IN_EDIT, true);
}

void CSaveResultDlg::BuildDialog(CDialogBuilder& b) {
    m_format = new CFormatCombo;
    m_format->SetFormatOf(kUsualFormat);
    m_format->SetFormatOf(GetResultExtension({}, m_source)); // the closest one
    // The source's own format is tried last so that it takes precedence over the two before it.
    // The result also decides whether replacing the source is offered.
    const bool isWritable = m_format->SetFormatOf(m_source);
    m_chosenFormat = m_format->GetExtension();
    CString shownName = fileStripPath(m_source);
    // A single ampersand in a button's text marks a shortcut key, so "a&b.obj" has to be passed as
    // "a&&b.obj".
    shownName.Replace(L"&", L"&&");

    b.Title(TEXT_SAVE_TITLE);
    if (!isWritable) b.Row().Paragraph(FormatString(TEXT_NOT_WRITABLE, fileGetExtension(m_source)));
    b.Row().Radio(kCopy, TEXT_SAVE_COPY);
    b.Row(TEXT_NAME).Indent().Edit(kName).MinSize(60).As(m_name);
    b.Row(TEXT_FORMAT).Indent().Add(kFormat, m_format).Grow();
    m_folder = AddFolderField(b.Row(TEXT_FOLDER).Indent(), kFolder, [this] { return fileStripName(m_source); });
    b.Row()
        .Radio(kReplace, FormatString(m_canUpdate ? TEXT_SAVE_UPDATE : TEXT_SAVE_REPLACE, shownName))
        .Disabled(!isWritable);
    b.Space().Row().Check(kShowOptions, TEXT_SHOW_OPTIONS);
    b.Ok(TEXT_SAVE).Cancel();

    GetDlgItem<QAbstractButton>(kCopy)->setChecked(true);
    m_name->setText(ToQString(GetProposedName()));
    m_folder->setText(ToQString(fileStripName(m_source)));
    // `activated` comes only from the user's choice, so the calls of `SetFormatOf` in `OnCommand`
    // do not lead back here. A name without a writable extension is left alone, as `GetFile`
    // appends one.
    connect(m_format, &QComboBox::activated, this, [this] { // in place of the one that was typed
        m_chosenFormat = m_format->GetExtension();
        if (const CString name = GetText(kName, true); CanWriteModel(name))
            SetText(kName, fileStripPathAndExtension(name) + m_chosenFormat);
    });
}

void CSaveResultDlg::SetSuffix(const CString& suffix) {
    // The comparison must come before `m_suffix` changes, since the proposed name is made from it.
    // For chair.obj, "chair_50" becomes "chair_25" with the new suffix "_25", but "seat" stays.
    const bool isProposed = GetText(kName) == GetProposedName();
    m_suffix = suffix;
    if (isProposed) SetText(kName, GetProposedName());
}

CString CSaveResultDlg::GetProposedName() const { return fileStripPathAndExtension(m_source) + m_suffix; }

void CSaveResultDlg::OnInitDialog() {
    CZorDialog::OnInitDialog();
    m_name->selectAll();
    m_name->setFocus();
}

void CSaveResultDlg::OnCommand(unsigned ctrlId, unsigned notifyCode) {
    if (ctrlId == IDOK && !Confirm()) return;
    if (ctrlId == kName && notifyCode == EN_CHANGE) {
        // The chosen format is restored first, then the typed name may override it. Deleting a
        // typed extension thus brings back the user's earlier choice.
        m_format->SetFormatOf(m_chosenFormat);
        m_format->SetFormatOf(GetText(kName, true));
    }
    EnableControls(IsChecked(kCopy), {kName, kFormat, kFolder, kBrowse});
    CZorDialog::OnCommand(ctrlId, notifyCode);
}

bool CSaveResultDlg::Confirm() {
    if (IsChecked(kReplace)) return true;
    const CString name = GetText(kName, true);
    // A slash would let the name lead out of the folder that the folder field shows.
    if (name.IsEmpty() || name.Find(L'/') >= 0 || m_folder->text().isEmpty()) {
        CMessageBox(TEXT_NEEDS_NAME, MB_ICONWARNING);
        return false;
    }
    const CString file = GetFile();
    if (fileDirectoryExists(file)) {
        CMessageBox(FormatString(TEXT_IS_FOLDER, fileStripPath(file)), MB_ICONWARNING);
        return false;
    }
    // The user is asked only when the file exists.
    return !fileExists(file) || fileAskForReplace(file);
}

CString CSaveResultDlg::GetFile() const {
    if (IsChecked(kReplace)) return m_source;
    const CString name = GetText(kName, true), extension = m_format->GetExtension();
    // Comparing parsers keeps any extension of the selected format as typed. With .obj selected,
    // "chair.obj" stays, while "chair_0.5" becomes "chair_0.5.obj", because its ending is no model
    // format.
    const bool hasExtension =
        CanWriteModel(name) && fileFindParser(name, FILE_WRITABLE) == fileFindParser(extension, FILE_WRITABLE);
    return GetFolder(*m_folder, fileStripName(m_source)) + name + (hasExtension ? CString() : extension);
}

bool CSaveResultDlg::WantsOptions() const { return IsChecked(kShowOptions); }

bool CSaveResultDlg::IsChecked(Control id) const { return GetDlgItem<QAbstractButton>(id)->isChecked(); }
