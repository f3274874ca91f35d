#include "zortools/ui/controls/FileDialogs.h"

#include "platform/ui/QtText.h"
#include "zortools/ui/controls/CustomFileDialog.h"
#include "zortools/ui/controls/MultipleFilesDialog.h"
#include "zortools/ui/dialogs/MessageWindow.h"

namespace {

bool ChooseFile(CWnd* owner, CFileNameSpec& file, unsigned flags, unsigned fileClass) {
    CCustomFileDialog dialog(owner, flags, fileClass, file.GetFileName());
    if (dialog.DoModal() != IDOK) return false;
    file = CFileNameSpec(FromQString(dialog.selectedFiles().value(0)), dialog.GetFileClass());
    return true;
}

}

bool fileOpenFile(CWnd* owner, CFileNameSpec& file, unsigned flags, unsigned fileClass) {
    return ChooseFile(owner, file, (flags & ~FILE_DIALOG_SAVE) | FILE_DIALOG_OPEN, fileClass);
}

bool fileSaveFile(CWnd* owner, CFileNameSpec& file, unsigned flags, unsigned fileClass) {
    return ChooseFile(owner, file, (flags & ~FILE_DIALOG_OPEN) | FILE_DIALOG_SAVE, fileClass);
}

int fileOpenFiles(CWnd* owner, CStringArray& files, unsigned flags, unsigned fileClass) {
    files.clear();
    CCustomFileDialog dialog(owner, (flags & ~FILE_DIALOG_SAVE) | FILE_DIALOG_OPEN, fileClass);
    dialog.setFileMode(QFileDialog::ExistingFiles);
    if (dialog.DoModal() == IDOK)
        for (const QString& path : dialog.selectedFiles()) files.push_back(FromQString(path));
    return static_cast<int>(files.size());
}

bool fileOpenProgram(CWnd* owner, CString& path, const CString& title) {
    QFileDialog dialog(owner ? owner : GetDialogOwner(), ToQString(title), ToQString(path));
    dialog.setFileMode(QFileDialog::ExistingFile);
    dialog.setFilter(QDir::AllDirs | QDir::Files | QDir::Executable | QDir::NoDotAndDotDot);
    if (dialog.exec() != QDialog::Accepted) return false;
    path = FromQString(dialog.selectedFiles().value(0));
    return true;
}

bool fileMultipleFilesDialog(CStringArray& chosen, const CStringArray& files, const CString& preselected) {
    CMultipleFilesDialog dialog(GetDialogOwner());
    dialog.SetFiles(&chosen, &files, preselected);
    dialog.DoModal();
    return !chosen.empty();
}
