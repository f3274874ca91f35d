#pragma once
#include "platform/core/Text.h"

/// A file name together with the format chosen for it.
class CFileNameSpec {
public:
    CFileNameSpec() = default;
    /// Class 0 stands for the first format registered for the name's extension.
    CFileNameSpec(const CString& path, unsigned classCode) : m_fileName(path) { SetClass(classCode); }
    CFileNameSpec(const wchar_t* path, unsigned classCode) : CFileNameSpec(CString(path), classCode) {}
    CFileNameSpec& operator=(const CString& path);

    void SetClass(unsigned classCode);
    const CString& GetFileName() const { return m_fileName; }
    operator const CString&() const { return m_fileName; }
    operator const wchar_t*() const { return m_fileName; }
    unsigned GetClass() const { return m_class; }
    /// True when the format follows from the extension, so that others registered for it may be tried too.
    bool IsDefaultParserChoice() const { return m_defaultChoice; }
    /// Same format and same path; the disk is not asked.
    bool IsSameFile(const CFileNameSpec& other) const;

private:
    CString m_fileName;
    unsigned m_class = 0;
    bool m_defaultChoice = true;
};
