/*
 * Cuts a text into words, names, strings and numbers, moving `m_at` forward as they are taken. The
 * version decides which characters make a word, how strings are written and whether a leading zero
 * means octal. Words are views into the text, while names and strings are copies.
 */
#include "formats/formatpack/vrml/syntax/VrmlTokenizer.h"

void CVrmlTokenizer::SkipToEndOfComment() {
    m_at = std::find_if(m_at, m_end, [](char c) { return c == '\n' || c == '\r'; });
    m_endsInComment = m_at == m_end;
    // Steps back onto the last character of the comment, so the line end itself is still ahead.
    m_at--;
}

void CVrmlTokenizer::Expect(char c) {
    if (IsAtEnd()) Fail(VRML_EXPECTED_GOT_END, std::string_view(&c, 1));
    if (!Take(c)) Fail(VRML_EXPECTED, std::string_view(&c, 1), ShowNextCharacter());
}

CString CVrmlTokenizer::ShowNextCharacter() {
    if (IsAtEnd()) return L"EOF";
    // Other bytes are shown in hex, a tab as \x09.
    return *m_at > ' ' && *m_at <= '~' ? CString(wchar_t(*m_at)) : FormatString(L"\\x%02X", uint8_t(*m_at));
}

bool CVrmlTokenizer::IsWordCharacter(char c) const {
    if (IsAsciiDigit(c) || c == '_' || IsAsciiLetter(c)) return true;
    // The cast lets bytes from 0x80 up, as in UTF-8, count as part of a word. "a-b" is one word
    // here, but in VRML 1.0 the word ends at "a".
    return m_version == VRML_97 && uint8_t(c) > ' ' &&
           std::string_view("\"#',.[\\]{}\x7F").find(c) == std::string::npos;
}

const char* CVrmlTokenizer::FindEndOfWord() const {
    return std::find_if_not(m_at, m_end, [this](char c) { return IsWordCharacter(c); });
}

std::string_view CVrmlTokenizer::PeekWord() {
    // Digits and signs start numbers. Without this test "-1" would be a word in VRML97.
    if (IsAtEnd() || IsAsciiDigit(*m_at) || *m_at == '+' || *m_at == '-') return {};
    return {m_at, FindEndOfWord()};
}

std::string_view CVrmlTokenizer::ReadWord() {
    const std::string_view word = PeekWord();
    m_at += word.size();
    return word;
}

bool CVrmlTokenizer::TakeWord(std::string_view word) {
    // Compares the whole word, so "TRUE" is not taken from "TRUE1".
    if (PeekWord() != word) return false;
    m_at += word.size();
    return true;
}

std::string CVrmlTokenizer::ReadName(std::string_view keyword) {
    if (IsAtEnd()) Fail(VRML_END_AFTER, keyword);
    std::string name;
    if (m_version == VRML_1) {
        // VRML 1.0 names follow the rules of its strings: quoted, or up to the next blank.
        ReadString(name);
    } else {
        name.assign(m_at, FindEndOfWord());
        m_at += name.size();
    }
    if (name.empty()) Fail(VRML_NO_NAME_AFTER, keyword);
    return name;
}

bool CVrmlTokenizer::ReadString(std::string& text) {
    text.clear();
    if (!Take('"')) {
        if (m_version == VRML_97) return false;
        text.assign(m_at, std::find_if(m_at, m_end, IsAsciiSpace));
        m_at += text.size();
        return !text.empty();
    }
    for (; m_at != m_end && *m_at != '"'; m_at++) {
        const char next = m_at + 1 == m_end ? '\0' : m_at[1];
        // An escaped quote is known to both versions, an escaped backslash only to VRML97. In VRML
        // 1.0 two backslashes stay two.
        if (*m_at == '\\' && (next == '"' || (next == '\\' && m_version == VRML_97))) m_at++;
        text += *m_at;
    }
    // Passes the closing quote, if there is one. Otherwise the string has run to the end of the
    // text.
    m_at += m_at != m_end;
    return true;
}

// `digits` is where the number's digits begin. "0x1F" gives 31, and "010" gives 8 in VRML 1.0 but
// 10 in VRML97.
bool CVrmlTokenizer::ReadUnusualDigits(const char* digits, uint64_t& size) {
    const bool isHex = m_at == digits + 1 && m_at != m_end && ToAsciiLower(*m_at) == 'x';
    const int base = isHex ? 16 : *digits == '0' && m_version == VRML_1 ? 8 : 10;
    const auto [end, error] = std::from_chars(isHex ? m_at + 1 : digits, m_end, size, base);
    if (error == std::errc::invalid_argument) return false;
    // Larger numbers are capped, so 0xFFFFFFFF becomes 2147483647. `from_chars` leaves `size`
    // untouched when even 64 bits are too few.
    if (error == std::errc::result_out_of_range || size > INT32_MAX) size = INT32_MAX;
    // Octal digits end before an 8 or 9, and the place must not move back.
    m_at = std::max(m_at, end);
    return true;
}

CString CVrmlTokenizer::AddLine(const CString& text) const {
    // Counts from the beginning each time, which is affordable only for an error.
    return FormatString(VRML_READ_ERROR, text, 1 + std::count(m_begin, m_at, '\n'));
}
