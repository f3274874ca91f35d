#pragma once

#include "platform/core/ByteReader.h"
#include "platform/core/Numbers.h"

#include <string>
#include <string_view>

/// Walks through the groups of a DXF file, each a code and a value, in the text or the binary form.
class CDxfGroups {
public:
    explicit CDxfGroups(std::string_view file);

    /// False at the end of the file.
    bool Next() { return m_isBinary ? NextBinary() : NextText(); }
    int GetCode() const { return m_code; }
    /// Without blanks around it; empty for a number of the binary form. Stays valid as long as the file.
    std::string_view GetText() const { return m_text; }
    /// False, and the value stays, when the group holds no number.
    bool GetNumber(double& value) const;

private:
    bool NextText();
    bool NextBinary();
    std::string_view ReadLine();

    std::string_view m_file;
    size_t m_at = 0;
    char m_lineEnd;
    bool m_isBinary;
    bool m_hasLongCodes = false;
    CByteReader m_bytes;

    int m_code = 0;
    std::string_view m_text;
    double m_number = 0;
};
