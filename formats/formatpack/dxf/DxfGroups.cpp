/*
 * Splits a DXF file, as text or binary, into groups of a code and a value. Text has the code and
 * the value on a line each, while in binary the code decides how many bytes follow and of what
 * type. Both leave their result in m_code and m_text, and binary numbers in m_number, so GetNumber
 * serves either form.
 */
#include "formats/formatpack/dxf/DxfGroups.h"

#include "platform/core/Words.h"

#include <cstring>

namespace {

// The length is given because the mark ends in a zero byte, where a plain C string would stop.
constexpr std::string_view kBinaryMark("AutoCAD Binary DXF\r\n\x1A\0", 22);

std::string_view Trim(std::string_view text) {
    constexpr const char* kBlanks = " \t\r";
    const size_t first = text.find_first_not_of(kBlanks);
    return first == text.npos ? std::string_view() : text.substr(first, text.find_last_not_of(kBlanks) + 1 - first);
}

}

// Lines may end in "\r\n", "\n" or "\r" alone; Trim takes off the "\r" that the first of these
// leaves.
CDxfGroups::CDxfGroups(std::string_view file)
    : m_file(file), m_lineEnd(file.find('\n') == file.npos ? '\r' : '\n'), m_isBinary(file.starts_with(kBinaryMark)),
      m_bytes(file) {
    if (!m_isBinary) return;
    // The first group has code 0 and a text; codes have one byte up to release 12, then two.
    m_hasLongCodes = file.size() > kBinaryMark.size() + 1 && file[kBinaryMark.size() + 1] == 0;
    m_bytes.Skip(kBinaryMark.size());
}

bool CDxfGroups::GetNumber(double& value) const {
    if (m_text.empty()) {
        if (m_isBinary) value = m_number;
        return m_isBinary;
    }
    return ParseLeadingNumber(m_text, value);
}

std::string_view CDxfGroups::ReadLine() {
    const std::string_view rest = m_file.substr(m_at);
    const std::string_view line = rest.substr(0, rest.find(m_lineEnd));
    // The last line may lack its end, and m_at must not pass the size of the file, or substr would
    // throw.
    m_at += std::min(line.size() + 1, rest.size());
    return Trim(line);
}

bool CDxfGroups::NextText() {
    while (m_at < m_file.size()) {
        const std::string_view code = ReadLine();
        // A stray line is passed over alone, so that pairs are found again behind it.
        if (!ParseLeadingNumber(code, m_code)) continue;
        m_text = ReadLine();
        return true;
    }
    return false;
}

bool CDxfGroups::NextBinary() {
    m_code = m_hasLongCodes ? m_bytes.I16() : m_bytes.U8();
    // Among codes of one byte, 255 announces a larger code in the two bytes after it.
    if (!m_hasLongCodes && m_code == 255) m_code = m_bytes.I16();
    m_text = {};
    const auto isIn = [this](int first, int last) { return m_code >= first && m_code <= last; };
    if (isIn(10, 59) || isIn(110, 149) || isIn(210, 239) || isIn(460, 469) || isIn(1010, 1059))
        m_number = m_bytes.F64();
    else if (isIn(60, 79) || isIn(170, 179) || isIn(270, 289) || isIn(370, 389) || isIn(400, 409) || isIn(1060, 1070))
        m_number = m_bytes.I16();
    else if (isIn(90, 99) || isIn(420, 429) || isIn(440, 459) || m_code == 1071)
        m_number = m_bytes.I32();
    else if (isIn(160, 169))
        m_number = static_cast<double>(m_bytes.Read<int64_t>());
    else if (isIn(290, 299))
        m_number = m_bytes.U8();
    else if (isIn(310, 319) || m_code == 1004)
        m_bytes.Skip(m_bytes.U8());
    else
        m_text = Trim(m_bytes.ZeroEnded());
    // Also false when the file ends within a group, so half a value is never handed on.
    return !m_bytes.Failed();
}
