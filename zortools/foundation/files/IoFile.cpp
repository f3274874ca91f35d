/*
 * Holds the one open file of a reader or writer and settles how its failures are told. Errors on
 * opening and closing end in Fail, which hands on the cause, aborts the file and lets ReportError
 * choose a text. Reads go through CheckRead, which answers a short one with false, or with an
 * exception under STRICT. The direction stored by OpenFile later decides the wording of messages
 * and whether CloseAndDeleteFile has anything to delete.
 */
#include "zortools/foundation/files/IoFile.h"

#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/text/Texts.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/MessageBox.h"

#include <algorithm>
#include <unistd.h>

void ReverseBuffer(void* bytes, size_t count) {
    auto* first = static_cast<char*>(bytes);
    std::reverse(first, first + count);
}

bool IoFile::OpenFile(const CString& path, bool forReading, CFileException* reason) {
    // Path and direction are set before the attempt, because the message about a failed opening
    // needs both.
    m_path = path;
    m_writing = !forReading;
    try {
        uint32_t access = forReading ? CFile::modeRead : CFile::modeCreate | CFile::modeReadWrite;
        if (m_flags & TEXT) access |= CStdioFileEx::typeText;
        CFileException failure(CFileException::none);
        // Thrown so that the handler below treats a reported failure and a thrown one alike.
        if (!m_file.Open(path, access, &failure)) throw failure;
        m_waitCursor.ShowWaitCursor(!(m_flags & QUIET));
        return true;
    } catch (const CFileException& failure) {
        return Fail(failure, reason);
    }
}

bool IoFile::CloseFile(CFileException* reason) {
    m_waitCursor.ShowWaitCursor(false);
    try {
        m_file.Close();
        return true;
    } catch (const CFileException& failure) {
        return Fail(failure, reason);
    }
}

void IoFile::CloseAndDeleteFile() {
    // Asked before Abort closes the file. During writing the path still belongs to the old file,
    // which must not be deleted.
    const bool isOnDisk = m_file.IsOpen() && !m_writing;
    m_waitCursor.ShowWaitCursor(false);
    m_file.Abort();
    if (isOnDisk) ::unlink(ToUtf8(m_path).c_str());
}

CString IoFile::GetFilePath() const { return fileStripName(m_path); }
CString IoFile::GetName() const { return fileStripPath(m_path); }

bool IoFile::Fail(const CFileException& failure, CFileException* reason) {
    if (reason) *reason = failure;
    m_file.Abort();
    ReportError(failure);
    return false;
}

void IoFile::ReportError(const std::exception& failure) const {
    if (m_flags & QUIET) return;
    unsigned textId = m_writing ? TEXT_SAVE_FAILED : TEXT_OPEN_FAILED;
    if (dynamic_cast<const CArchiveException*>(&failure)) textId = TEXT_UNEXPECTED_FORMAT;
    if (const auto* fileFailure = dynamic_cast<const CFileException*>(&failure)) {
        switch (fileFailure->m_cause) {
        case CFileException::fileNotFound: textId = TEXT_FILE_NOT_FOUND; break;
        case CFileException::accessDenied: textId = m_writing ? TEXT_MAY_NOT_WRITE : TEXT_MAY_NOT_READ; break;
        case CFileException::diskFull: textId = TEXT_DISK_IS_FULL; break;
        case CFileException::endOfFile: textId = TEXT_UNEXPECTED_FORMAT; break;
        // Other causes keep the general text chosen above.
        default: break;
        }
    }
    CMessageBox(FormatString(textId, m_path), MB_ICONWARNING);
}

bool IoFile::CheckRead(bool complete) const {
    if (!complete && (m_flags & STRICT)) throw CFileException(CFileException::endOfFile, m_path);
    return complete;
}

size_t IoFile::FileBufferRead(void* bytes, size_t count) {
    const size_t read = m_file.Read(bytes, count);
    // A partly filled block is a success; only getting nothing, though something was wanted,
    // counts as the end.
    CheckRead(read > 0 || count == 0);
    return read;
}

bool IoFile::FileReverseRead(void* values, size_t count, size_t size) {
    if (!FileRead(values, count * size)) return false;
    // Each value is turned by itself: two values of 2 bytes, 01 02 03 04, become 02 01 04 03.
    for (size_t i = 0; i < count; i++) ReverseBuffer(static_cast<char*>(values) + i * size, size);
    return true;
}

void IoFile::FileReverseWrite(const void* values, size_t count, size_t size) {
    // The caller's values are constant, so a copy is turned.
    std::string copy(static_cast<const char*>(values), count * size);
    for (size_t i = 0; i < count; i++) ReverseBuffer(copy.data() + i * size, size);
    m_file.Write(copy.data(), copy.size());
}
