#pragma once
#include "zortools/foundation/filetypes/FileInfo.h"
#include "zortools/foundation/io/IoOptions.h"
#include "zortools/foundation/records/CustomData.h"
#include <functional>
#include <memory>

class CFileParser;

enum FILE_PARSER_FLAGS : unsigned {
    FILE_PARSER_LOADING = 0x1,         ///< reads the file; clear: writes it
    FILE_PARSER_SILENT = 0x2,          ///< results are recorded, never shown
    FILE_PARSER_SHOW_DIALOG = 0x4,     ///< the options dialog is wanted whatever the format says
    FILE_PARSER_DEFAULT_OPTIONS = 0x8, ///< stored options are neither read nor written
    FILE_PARSER_FAST_PREVIEW = 0x10,   ///< a smaller or rougher picture will do
    FILE_PARSER_PLAYING = 0x20,        ///< frame after frame will be read, each as it looks in its animation
    FILE_PARSER_SHOW_LOG = 0x1000,     ///< the whole log is shown in place of a single warning
};

enum IoShowDialog { IO_NO_DIALOG = 0, IO_DIALOG_AVAILABLE = 1, IO_DIALOG_REQUIRED = 2 };

/// Reads or writes one file through the parser of its format. Front ends for a kind of document derive from it and add
/// the operations of their parsers.
class CFileIo {
public:
    CFileIo(const CFileNameSpec& file, unsigned flags, CWnd* parent = nullptr);
    /// For the operations that need a format but no file.
    CFileIo(unsigned classCode, unsigned flags, CWnd* parent = nullptr);
    virtual ~CFileIo();
    CFileIo(const CFileIo&) = delete;
    CFileIo& operator=(const CFileIo&) = delete;

    /// The stored options of the file's format, as read when the parser was chosen.
    CCustomData& GetCustomData() { return m_parameters; }
    const CCustomData& GetCustomData() const { return m_parameters; }
    unsigned GetAlternativeClass() const { return m_alternativeClass; }
    void SetAlternativeClass(unsigned classCode) { m_alternativeClass = classCode; }
    CWnd* GetParent() const { return m_parent; }

    // The file
    const CFileInfo& GetFileInfo() const { return m_file; }
    void SetNewFileName(const CFileNameSpec& file);
    const CString& GetCompleteName() const { return m_file.GetCompleteName(); }
    const CString& GetPath() const { return m_file.GetPath(); }
    CString GetName() const { return m_file.GetName(); }
    const CString& GetNameWithoutExt() const { return m_file.GetNameWithoutExt(); }
    const CString& GetExtension() const { return m_file.GetExtension(); }
    unsigned GetClass() const { return m_file.GetClass(); }
    unsigned GetKindOf() const { return m_file.GetKindOf(); }
    unsigned GetProperties() const { return m_file.GetProperties(); }
    /// The code of who reads (or writes) the format: `FILE_BY_PLUGIN`, `FILE_BY_LIBRARY` or `FILE_BY_NOBODY`.
    unsigned GetParser() const { return IsLoading() ? m_file.GetLoader() : m_file.GetSaver(); }

    // Other formats registered for the same extension
    bool IsMultiParserExtension() const { return m_file.GetParserNbr() > 1; }
    bool CanTryAnotherParser() const { return m_file.CanTryAnotherParser(); }
    void TryNextParser() { m_file.TryNextParser(); }

    // Flags
    unsigned GetFlags() const { return m_flags; }
    bool IsFlagSet(unsigned flags) const { return (m_flags & flags) == flags; }
    void SetFlag(FILE_PARSER_FLAGS flags, bool on) { m_flags = on ? m_flags | flags : m_flags & ~flags; }
    bool IsLoading() const { return IsFlagSet(FILE_PARSER_LOADING); }
    bool IsSilentMode() const { return IsFlagSet(FILE_PARSER_SILENT); }
    void SetSilentMode(bool on) { SetFlag(FILE_PARSER_SILENT, on); }
    unsigned GetPreferencesFlags() const { return m_flags & 0xFFFF; }
    void SetPreferencesFlags(unsigned flags) { m_flags = (m_flags & ~0xFFFFu) | flags; }

    // The options kept for each format and direction
    bool LoadIoParameters(bool loading, CCustomData& data, unsigned classCode) const;
    bool SaveIoParameters(bool loading, CCustomData& data, unsigned classCode) const;
    static CString GetPreferencesFilePath();

    // The result. With a log, the entry says the same.
    void SetIoError(IO_FILE_RESULT code, CIoOptions* log = nullptr, IoLogInfo::loglevel level = IoLogInfo::error);
    void SetIoError(const CString& text, CIoOptions* log = nullptr, IoLogInfo::loglevel level = IoLogInfo::error);
    IO_FILE_RESULT GetIoError() const { return m_result; }
    CString GetIoErrorTxt() const;
    static CString GetIoErrorTxtFromCode(bool loading, int code, const wchar_t* fileName);
    /// Tells the user of a failure, unless silent: the log's entries of these levels, or one warning.
    void ReportIoError(const CIoOptions* log, unsigned levelMask);
    void ReportIoError(const CString& text);

    static IoShowDialog HasDialog(unsigned classCode, bool loading);
    /// Lets the user choose the file to open or save among the formats of these kinds; false when they cancel.
    bool FileDialogBox(unsigned kinds);
    /// Appends those of `files` that the user picks; this file is selected at first.
    bool SelectFilesFromList(CStringArray& chosen, const CStringArray& files);

    /// The file of a numbered sequence (pattern "img*.png") that has this number; without a "*" the file itself.
    static bool FindMatchingFile(CString& found, const CString& pattern, int number);
    /// The files of the numbered sequence that this file belongs to, in the order of their numbers.
    bool GetFileList(CStringArray& out, const std::function<bool(const CString& file)>& accept, bool namesOnly) const;

protected:
    /// Asks the plug-in of the file's format for a parser and loads the format's options. Without one the result is
    /// `IO_UNKNOWN_TYPE`; a derived front end may then set `m_parser` to one of its own.
    virtual CFileParser* InitParser();
    virtual void CloseParser();

    std::unique_ptr<CFileParser> m_parser;

private:
    unsigned m_alternativeClass = 0;
    CCustomData m_parameters;
    CFileInfo m_file;
    unsigned m_flags;
    IO_FILE_RESULT m_result = IO_SUCCESS;
    CString m_errorText;
    CWnd* m_parent;
};
