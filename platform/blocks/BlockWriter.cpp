/*
 * Gathers lines and hands them to the sink in pieces of at least 64 KiB, cut only at line ends;
 * the caller must call `Finish` after the last line to deliver the rest.
 */
#include "platform/blocks/BlockWriter.h"

#include <cmath>

void CBlockWriter::EndLine() {
    constexpr size_t kPiece = 1 << 16;
    m_text += '\n';
    if (m_text.size() >= kPiece) Finish();
}

void CBlockWriter::Finish() {
    m_sink(m_text);
    m_text.clear();
}

void CBlockWriter::Append(Quoted quoted) {
    m_text += '"';
    for (const char c : quoted.text) m_text += c == '"' || (static_cast<unsigned char>(c) < ' ' && c != '\t') ? '_' : c;
    m_text += '"';
}

void CBlockWriter::Append(float value) {
    if (!std::isfinite(value) || value == 0) value = 0; // also for the negative zero
    // Without exponents numbers grow long: `FLT_MAX` has 39 digits, and 1e-45 takes 47 characters.
    char digits[64];
    const std::string_view text(digits,
                                std::to_chars(digits, digits + sizeof digits, value, std::chars_format::fixed).ptr);
    m_text += text;
    if (text.find('.') == text.npos) m_text += ".0";
}
