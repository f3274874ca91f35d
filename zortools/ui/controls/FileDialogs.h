#pragma once

#include "zortools/foundation/filetypes/FileExt.h"
#include "zortools/foundation/filetypes/FileNameSpec.h"
#include "zortools/foundation/user/UserInterface.h"

// Modal choices of files. `flags` name the kinds of formats to offer (`FILE_3D`, `FILE_IMAGE`, ...), `fileClass` one
// format or all. A cancel leaves the file as it was.

inline constexpr unsigned FILE_DIALOG_OPEN = 0x1, FILE_DIALOG_SAVE = 0x2;
/// Offers a format whatever its kind, and whether or not it can be read or written.
inline constexpr unsigned FILE_DIALOG_ANY_FORMAT = 0x200;

/// An existing file; `file` gives the name or folder to start with.
bool fileOpenFile(CWnd* owner, CFileNameSpec& file, unsigned flags, unsigned fileClass = kAllFormats);
/// A name with the extension of a format that can be written, and that format.
bool fileSaveFile(CWnd* owner, CFileNameSpec& file, unsigned flags, unsigned fileClass = kAllFormats);
/// Replaces `files` and returns their number.
int fileOpenFiles(CWnd* owner, CStringArray& files, unsigned flags, unsigned fileClass = kAllFormats);
/// An existing file of no registered format; `filters` are Qt's ("Texts (*.txt);;..."). Empty after a cancel.
CString AskForFileToOpen(CWnd* owner, const CString& title, const CString& filters = {});
/// The same for a file to write. `extension`, without its dot, completes a name that has none.
CString AskForFileToSave(CWnd* owner, const CString& title, const CString& filters, const CString& extension,
                         const CString& proposedPath = {});
/// A file that can be run.
bool fileOpenProgram(CWnd* owner, CString& path, const CString& title);
/// A path as it was typed, with the home folder for a "~" at its start.
CString ExpandHome(const CString& path);

/// Appends those of `files` that the user picks, and tells whether `chosen` holds any. All are selected at first,
/// unless `preselected` is among them.
bool fileMultipleFilesDialog(CStringArray& chosen, const CStringArray& files, const CString& preselected);

/// The format's description as lists show it: its "... files" is put in the user's language.
CString GetFormatName(const CFileExt& format);
