#pragma once
#include "zortools/foundation/io/FileIo.h"

/// Base of every format's reader and writer. The front end that it is constructed on owns it.
class CFileParser {
public:
    explicit CFileParser(CFileIo& io) : m_io(io) {}
    virtual ~CFileParser() = default;
    CFileParser(const CFileParser&) = delete;
    CFileParser& operator=(const CFileParser&) = delete;

    CFileIo& GetIoMgr() const { return m_io; }
    CWnd* GetParent() const { return m_io.GetParent(); }
    bool IsSilentMode() const { return m_io.IsSilentMode(); }
    bool IsFlagSet(unsigned flags) const { return m_io.IsFlagSet(flags); }
    /// `IO_DIALOG_REQUIRED` when the format asks for its options in this direction, else `IO_NO_DIALOG`.
    IoShowDialog MustShowDialog() const;

private:
    CFileIo& m_io;
};
