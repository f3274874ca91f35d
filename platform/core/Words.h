#pragma once

#include "platform/core/Numbers.h"

#include <algorithm>
#include <array>
#include <string_view>

// What the readers of text files share. Only ASCII counts, whatever the process's locale.

constexpr bool IsAsciiDigit(char c) { return static_cast<unsigned char>(c - '0') < 10; }
constexpr char ToAsciiLower(char c) { return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c; }
constexpr bool IsAsciiLetter(char c) { return ToAsciiLower(c) >= 'a' && ToAsciiLower(c) <= 'z'; }
/// Blanks, tabs, and the ends of lines and pages.
constexpr bool IsAsciiSpace(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

/// Whether two words are the same but for their case.
constexpr bool IsSameWord(std::string_view a, std::string_view b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](char x, char y) { return x == y || ToAsciiLower(x) == ToAsciiLower(y); });
}

/// Reads the number that the word begins with. When there is none the value stays.
template <class Number> bool ParseLeadingNumber(std::string_view word, Number& value) {
    return ParseNumber(word.data(), word.data() + word.size(), value) != word.data();
}

/// Cuts a text without quotes or brackets into the words between its separators. A comment, in a text that has a mark
/// for them, separates too and goes to the end of its line. Words stay valid as long as the text.
template <bool (&IsSeparator)(char) = IsAsciiSpace, char... kCommentMark> class CWordReader {
public:
    explicit CWordReader(std::string_view text = {}) : m_at(text.data()), m_end(text.data() + text.size()) {}

    /// Empty at the end of the text.
    std::string_view NextWord() {
        const char* start = m_at; // a member would be stored at each step, as characters may alias it
        while (start != m_end && EndsWord(*start)) start = BeginsComment(*start) ? FindEndOfLine(start) : start + 1;
        const char* end = start;
        while (end != m_end && !EndsWord(*end)) end++;
        m_at = end;
        return {start, end};
    }
    /// With the blanks around it, and without the line's end.
    std::string_view RestOfLine() {
        const char* const start = m_at;
        m_at = FindEndOfLine(start);
        return {start, m_at};
    }
    /// Passes the next word, whether it begins with a number or not.
    template <class Number> bool ReadNumber(Number& value) { return ParseLeadingNumber(NextWord(), value); }
    size_t GetLengthLeft() const { return size_t(m_end - m_at); }

private:
    static constexpr bool BeginsComment([[maybe_unused]] char c) { return ((c == kCommentMark) || ...); }
    static bool EndsWord(char c) {
        static constexpr auto kEnds = [] {
            std::array<bool, 256> ends{};
            for (size_t i = 0; i < ends.size(); i++) ends[i] = IsSeparator(char(i)) || BeginsComment(char(i));
            return ends;
        }();
        return kEnds[static_cast<unsigned char>(c)];
    }
    const char* FindEndOfLine(const char* at) const {
        return std::find_if(at, m_end, [](char c) { return c == '\n' || c == '\r'; });
    }

    const char* m_at;
    const char* m_end;
};
