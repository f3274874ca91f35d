#pragma once

#include "formats/formatpack/vrml/syntax/VrmlTexts.h"
#include "platform/core/Words.h"
#include "zortools/foundation/text/UserTexts.h"

enum VrmlVersion : unsigned { VRML_1 = 1, VRML_97 = 2 };

/// Walks through a text in memory. Every read first passes blanks and comments, the header line among them; in VRML97
/// commas are blanks.
class CVrmlTokenizer {
public:
    CVrmlTokenizer(std::string_view text, VrmlVersion version)
        : m_begin(text.data()), m_at(m_begin), m_end(m_begin + text.size()), m_version(version) {}

    VrmlVersion GetVersion() const { return m_version; }
    bool EndsInComment() const { return m_endsInComment; }

    bool IsAtEnd() {
        for (; m_at != m_end; m_at++) {
            if (*m_at == '#')
                SkipToEndOfComment();
            else if (!IsAsciiSpace(*m_at) && (*m_at != ',' || m_version == VRML_1))
                return false;
        }
        return true;
    }
    bool IsAt(char c) { return !IsAtEnd() && *m_at == c; }
    /// Reads the character if it is the next one.
    bool Take(char c) {
        if (!IsAt(c)) return false;
        m_at++;
        return true;
    }
    /// The same, but it fails at any other.
    void Expect(char c);
    /// For messages.
    CString ShowNextCharacter();

    /// Empty when no word begins here.
    std::string_view PeekWord();
    std::string_view ReadWord();
    bool TakeWord(std::string_view word);
    /// The name behind `keyword`, which may hold more than a word may; fails without one.
    std::string ReadName(std::string_view keyword);
    /// In quotes; in VRML 1.0 also without, up to the next blank.
    bool ReadString(std::string& text);

    bool ReadNumber(float& value) {
        if (IsAtEnd()) return false;
        const char* const digits = m_at + (*m_at == '-' || *m_at == '+');
        if (digits == m_end || (!IsAsciiDigit(*digits) && *digits != '.')) return false;
        const char* const start = m_at;
        m_at = ParseNumber(start, m_end, value);
        return m_at != start && (m_at == m_end || ToAsciiLower(*m_at) != 'e' || m_version == VRML_97);
    }
    /// Hexadecimal behind "0x" and, in VRML 1.0, octal behind "0". A number out of range becomes the nearest one.
    bool ReadNumber(int32_t& value) {
        if (IsAtEnd()) return false;
        const bool isNegative = *m_at == '-';
        const char* const digits = m_at + (isNegative || *m_at == '+');
        if (digits == m_end || !IsAsciiDigit(*digits)) return false;
        uint64_t size = 0;
        for (m_at = digits; m_at != m_end && IsAsciiDigit(*m_at); m_at++) size = size * 10 + uint64_t(*m_at - '0');
        if ((*digits == '0' || m_at - digits > 9) && !ReadUnusualDigits(digits, size)) return false;
        value = int32_t(isNegative ? -int64_t(size) : int64_t(size));
        return true;
    }

    /// The text with the number of the line that has been reached.
    CString AddLine(const CString& text) const;
    template <class... Arguments> [[noreturn]] void Fail(VrmlText text, const Arguments&... arguments) const {
        throw CVrmlError{AddLine(FormatString(text, arguments...))};
    }

private:
    bool IsWordCharacter(char c) const;
    const char* FindEndOfWord() const;
    /// To its last character.
    void SkipToEndOfComment();
    bool ReadUnusualDigits(const char* digits, uint64_t& size);

    const char* m_begin;
    const char* m_at;
    const char* m_end;
    VrmlVersion m_version;
    bool m_endsInComment = false;
};
