/*
 * Pairs a file name with a format class, which comes from the registry by extension when the
 * caller chooses none.
 */
#include "zortools/foundation/filetypes/FileNameSpec.h"

#include "zortools/foundation/filetypes/RegisteredFile.h"

CFileNameSpec& CFileNameSpec::operator=(const CString& path) {
    m_fileName = path;
    // The new name must already be stored, since the lookup reads it.
    SetClass(0);
    return *this;
}

void CFileNameSpec::SetClass(unsigned classCode) {
    m_defaultChoice = classCode == 0;
    m_class = classCode ? classCode : fileGetClass(m_fileName);
}

bool CFileNameSpec::IsSameFile(const CFileNameSpec& other) const {
    return m_class == other.m_class && m_fileName == other.m_fileName;
}
