#pragma once

#include "platform/core/Prompt.h"
#include "zortools/ui/controls/FileDialogs.h"

#include <QFileDialog>
#include <map>

class QLineEdit;

/// An open or save dialog over the registered formats. It is the desktop's own for opening, unless it needs the check
/// box that keeps to the common formats of pictures.
class CCustomFileDialog : public QFileDialog {
    Q_OBJECT
public:
    static constexpr unsigned kCommonExtensions = 29; ///< the check box

    /// Without a folder in `fileName`, or with a temporary one, it starts where the last choice was made.
    CCustomFileDialog(CWnd* owner, unsigned flags, unsigned fileClass, const CString& fileName = {});

    /// `IDOK` or `IDCANCEL`.
    int DoModal();
    /// The format to save in; 0 for a file to open.
    unsigned GetFileClass() const { return m_chosenClass; }
    /// Has a save dialog propose a name that no file has.
    void MakeNameUnique(bool unique) { m_makeUnique = unique; }
    /// 0 for an entry that is not one format's.
    unsigned GetCurrentFormatClass() const;
    /// Counted from 1; 0 when the format has no entry.
    unsigned GetIndexFromFormat(unsigned fileClass) const;
    /// Whether the file has the extension of a format on offer; also true for a folder.
    bool IncludeFile(const CString& path) const;
    /// Makes the extension's format the one that the next save dialog for these kinds starts with.
    static void SetDefaultExtension(unsigned flags, const CString& extension);

protected:
    void accept() override;

private:
    bool IsOpening() const { return m_flags & FILE_DIALOG_OPEN; }
    bool Offers(const CFileExt& format) const;
    void InitFilters();
    void ProposeName();
    void OnTypeChange(CString name);
    /// The format that a name's extension stands for, that of the selected entry before others; 0 for none.
    unsigned FindFormat(const CString& name) const;

    unsigned m_flags;
    unsigned m_requestedClass;
    CString m_fileName;
    unsigned m_chosenClass = 0;
    bool m_commonOnly = false;
    bool m_makeUnique = false;
    bool m_startsWithFormat = false;
    std::vector<unsigned> m_classes;               // of the first entries
    std::multimap<CString, unsigned> m_extensions; // also of formats without an entry
    QLineEdit* m_nameBox = nullptr;                // of a save dialog
    CString m_nameBeforeTypeChange;
};
