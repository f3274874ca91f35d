#pragma once

#include "platform/core/Text.h"
#include "zortools/foundation/filetypes/FileExt.h"
#include "zortools/foundation/filetypes/FileNameSpec.h"

enum _FILEINFO_TYPE {
    FILEINFO_ANY = 0,       ///< a file or folder, as the name and the disk say
    FILEINFO_FILE = 1,      ///< a file; the disk is not asked
    FILEINFO_DIRECTORY = 2, ///< a folder; the disk is not asked
    FILEINFO_RELATIVE = 4,  ///< as 0, but a relative folder stays relative
};

/// A file name taken apart, with the formats registered for its extension.
class CFileInfo {
public:
    static constexpr unsigned kDirectoryClass = 0x100000;

    CFileInfo() = default;
    explicit CFileInfo(const CFileNameSpec& spec, _FILEINFO_TYPE type = FILEINFO_ANY) { Init(spec, type); }
    void Init(const CFileNameSpec& spec, _FILEINFO_TYPE type = FILEINFO_ANY);

    const CString& GetCompleteName() const { return m_completeName; }
    CString GetName() const { return m_name + m_extension; }
    const CString& GetNameWithoutExt() const { return m_name; }
    const CString& GetExtension() const { return m_extension; }
    /// The folder: absolute when it exists, empty for a bare name.
    const CString& GetPath() const { return m_folder; }
    const CString& GetRoot() const { return m_root; }
    CString GetPathWithoutRoot() const { return m_folder.Mid(m_root.GetLength()); }
    /// The last component of the folder.
    CString GetTopDirectory() const;
    /// The folder above the folder; empty when there is none.
    CString GetParentDirectory() const;
    bool IsDirectory() const { return m_isDirectory; }

    /// The format in turn: the one asked for, else the first registered for the extension.
    unsigned GetClass() const { return m_format.m_class; }
    unsigned GetProperties() const { return m_format.m_properties; }
    unsigned GetKindOf() const { return m_format.GetKindOf(); }
    unsigned GetLoader() const { return m_format.m_loader; }
    unsigned GetSaver() const { return m_format.m_saver; }
    IoPluginEntry GetInitIoCallback() const { return m_format.m_entry; }
    /// How many formats are registered for the extension.
    unsigned GetParserNbr() const;
    bool CanTryAnotherParser() const { return m_canTryAnother; }
    /// Goes on to the extension's next format.
    void TryNextParser();

    /// A desktop entry that stands for another file.
    bool IsShortcut() const;
    /// The file that a shortcut stands for; the name itself when it is none.
    CString ResolveShortcut() const;

    /// True when both names lead to the same file on disk, or are equal.
    bool IsSameFile(const CString& other) const;
    bool IsSameDir(const CString& other) const;

    /// Takes a numbered name apart: returns the value of the last digits in the name without extension, −1 when there
    /// are none, and the name without them, with a "*" in their place if wanted.
    int GetDigitInfo(CString& sequenceName, CString& digits, bool star) const;

private:
    CString m_completeName, m_name, m_folder, m_extension, m_root;
    CFileExt m_format;
    unsigned m_parserIndex = 0;
    bool m_isDirectory = false;
    bool m_canTryAnother = false;
};

/// The name of the folder that a file lies in.
CString fileTopDirectory(const CString& path);
/// Replaces the path by the folder above its folder; false when there is none.
bool fileGetParentDirectory(CString& path);
/// Shortens the name so that it has `maxLength` characters with its extension, but at least 8 without; −1 leaves it.
CString fileCutName(const CString& path, int maxLength);
