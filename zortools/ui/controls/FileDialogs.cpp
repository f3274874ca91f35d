/*
 * Wraps the modal file dialogs in plain functions that return a path, a success flag or a count.
 * Choices among the registered formats go through CCustomFileDialog, which also reports the format
 * chosen; the others use a QFileDialog and AskForPath, where an empty string means that nothing
 * was chosen. Two helpers prepare text: one expands a typed "~", the other translates a format's
 * description.
 */
#include "zortools/ui/controls/FileDialogs.h"

#include "platform/ui/QtText.h"
#include "platform/ui/Windows.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/ui/controls/CustomFileDialog.h"
#include "zortools/ui/controls/MultipleFilesDialog.h"
#include "zortools/ui/dialogs/MessageWindow.h"
#include "zortools/ui/dialogs/Texts.h"

namespace {

bool ChooseFile(CWnd* owner, CFileNameSpec& file, unsigned flags, unsigned fileClass) {
    CCustomFileDialog dialog(owner, flags, fileClass, file.GetFileName());
    if (dialog.DoModal() != IDOK) return false;
    // Assigned only after OK, so a cancel leaves the caller's name and format alone.
    file = CFileNameSpec(FromQString(dialog.selectedFiles().value(0)), dialog.GetFileClass());
    return true;
}

/// Empty after a cancel.
CString AskForPath(QFileDialog& dialog) {
    return RunModal(dialog) == QDialog::Accepted ? FromQString(dialog.selectedFiles().value(0)) : CString();
}

}

bool fileOpenFile(CWnd* owner, CFileNameSpec& file, unsigned flags, unsigned fileClass) {
    // Exactly one of the two direction bits gets through, whatever the caller passed; fileSaveFile
    // does the reverse.
    return ChooseFile(owner, file, (flags & ~FILE_DIALOG_SAVE) | FILE_DIALOG_OPEN, fileClass);
}

bool fileSaveFile(CWnd* owner, CFileNameSpec& file, unsigned flags, unsigned fileClass) {
    return ChooseFile(owner, file, (flags & ~FILE_DIALOG_OPEN) | FILE_DIALOG_SAVE, fileClass);
}

int fileOpenFiles(CWnd* owner, CStringArray& files, unsigned flags, unsigned fileClass) {
    // Emptied before the dialog opens, so a cancel returns 0 and the earlier entries are gone.
    files.clear();
    CCustomFileDialog dialog(owner, (flags & ~FILE_DIALOG_SAVE) | FILE_DIALOG_OPEN, fileClass);
    dialog.setFileMode(QFileDialog::ExistingFiles);
    if (dialog.DoModal() == IDOK)
        for (const QString& path : dialog.selectedFiles()) files.push_back(FromQString(path));
    return static_cast<int>(files.size());
}

CString AskForFileToOpen(CWnd* owner, const CString& title, const CString& filters) {
    QFileDialog dialog(owner ? owner : GetDialogOwner(), ToQString(title), {}, ToQString(filters));
    dialog.setFileMode(QFileDialog::ExistingFile);
    return AskForPath(dialog);
}

CString AskForFileToSave(CWnd* owner, const CString& title, const CString& filters, const CString& extension,
                         const CString& proposedPath) {
    QFileDialog dialog(owner ? owner : GetDialogOwner(), ToQString(title), ToQString(proposedPath), ToQString(filters));
    dialog.setOption(QFileDialog::DontUseNativeDialog); // the desktop's would ask about the name without its extension
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    // With the extension "txt", a typed "report" comes back as "report.txt".
    dialog.setDefaultSuffix(ToQString(extension));
    return AskForPath(dialog);
}

bool fileOpenProgram(CWnd* owner, CString& path, const CString& title) {
    QFileDialog dialog(owner ? owner : GetDialogOwner(), ToQString(title), ToQString(path));
    dialog.setFileMode(QFileDialog::ExistingFile);
    // Executable limits the files to those that can be run, while AllDirs keeps the folders listed
    // for moving around.
    dialog.setFilter(QDir::AllDirs | QDir::Files | QDir::Executable | QDir::NoDotAndDotDot);
    const CString chosen = AskForPath(dialog);
    if (!chosen.IsEmpty()) path = chosen;
    return !chosen.IsEmpty();
}

CString ExpandHome(const CString& path) {
    // "~" alone and "~/a" are expanded, the latter to the home folder plus "/a"; "~name/a" stays
    // as it is.
    const bool isAtHome = path == L"~" || path.Left(2) == L"~/";
    return isAtHome ? FromQString(QDir::homePath()) + path.Mid(1) : path;
}

bool fileMultipleFilesDialog(CStringArray& chosen, const CStringArray& files, const CString& preselected) {
    CMultipleFilesDialog dialog(GetDialogOwner());
    dialog.SetFiles(&chosen, &files, preselected);
    dialog.DoModal();
    // The answer comes from the array and not from the dialog's result, so entries that the caller
    // had put there count too.
    return !chosen.empty();
}

CString GetFormatName(const CFileExt& format) {
    const CString description = format.GetDescription(), files = L" files";
    const int at = description.Find(files);
    if (at < 0) return description;
    // "STL files (binary)" is split at 3: "STL" goes into the translated text, and " (binary)",
    // from position 9, follows unchanged. A description without " files" was returned as it is
    // above.
    return FormatString(kFormatFilesText, description.Left(at)) + description.Mid(at + files.GetLength());
}
