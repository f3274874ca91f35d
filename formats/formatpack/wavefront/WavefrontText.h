#pragma once

#include "formats/common/MeshBuilding.h"
#include "platform/core/Digits.h"
#include "platform/core/Words.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstring>
#include <string>
#include <string_view>

/// The text with lines that end in "\n". One with "\r" alone, as old Macs wrote it, is converted into `copy`.
inline std::string_view ToLines(std::string_view text, std::string& copy) {
    if (text.find('\n') != text.npos) return text;
    copy = text;
    std::replace(copy.begin(), copy.end(), '\r', '\n');
    return copy;
}

/// Walks through the text of an OBJ or MTL file. A statement is a keyword and its arguments, in one line or, where that
/// ends in "\", in several.
class CWavefrontText {
public:
    explicit CWavefrontText(std::string_view text) : m_at(text.data()), m_end(text.data() + text.size()) {}

    /// Goes to the next statement, wherever the present one was left; false at the end of the text.
    bool NextStatement() {
        if (!m_keyword.empty()) SkipStatement();
        while (SkipBlanks()) {
            if (*m_at == '\n')
                m_at++;
            else if (*m_at == '#')
                CutLine();
            else if (m_keyword = ReadWord(); !m_keyword.empty())
                return true;
        }
        return false;
    }
    /// Whether the statement has that keyword, in any letter case.
    bool Is(std::string_view keyword) const { return IsSameWord(keyword, m_keyword); }
    std::string_view GetKeyword() const { return m_keyword; }
    void SkipStatement() {
        if (m_at == m_end || *m_at != '\n')
            while (CutLine().ends_with('\\')) {
            }
        m_keyword = {};
    }
    size_t GetLengthLeft() const { return static_cast<size_t>(m_end - m_at); }

    // The arguments, from left to right

    /// Goes to the next word; false when the statement has no more.
    bool NextWord() {
        if (m_end - m_at > 1 && *m_at == ' ' && !IsBlank(m_at[1]) && m_at[1] != '\\') { // as it nearly always is
            m_at++;
            return true;
        }
        return FindWord();
    }
    void SkipWord() {
        const char* at = m_at; // which, unlike a member, can stay in a register
        while (at != m_end && !IsBlank(*at) && !IsLineJoint(at)) at++;
        m_at = at;
    }
    /// Empty when there is none.
    std::string_view ReadWord() {
        NextWord();
        const char* const start = m_at;
        SkipWord();
        return {start, m_at};
    }
    /// Reads what the next word begins with. When that is no number the value stays.
    template <class Number> bool ReadNumber(Number& value) {
        if (!NextWord()) return false;
        const char* const start = m_at;
        m_at = ParseNumber(start, m_end, value);
        const bool isNumber = m_at != start;
        SkipWord();
        return isNumber;
    }
    /// The same for a coordinate. Far from the origin, `lost` grows to what single precision takes from it; `cut`
    /// becomes the first word that holds more than its number, as "1,5" does.
    bool ReadCoordinate(float& value, double& lost, std::string& cut) {
        constexpr float kFar = 1 << 14, kHalfStep = FLT_EPSILON / 4; // at least, between numbers
        if (!NextWord()) return false;
        const char* const start = m_at;
        const char* const end = m_at = ParseNumber(start, m_end, value);
        SkipWord();
        if (m_at - end > 1 && cut.empty()) cut.assign(start, m_at); // one character only separates
        if (const float distance = std::abs(value); distance >= kFar && distance * kHalfStep > lost)
            lost = std::max(lost, GetLostDecimals({start, m_at}));
        return end != start;
    }
    /// All words that are left, as one text.
    std::string ReadText() {
        NextWord();
        std::string text(CutLine());
        while (text.ends_with('\\')) {
            text.back() = ' ';
            text += CutLine();
        }
        text.erase(std::find_if_not(text.rbegin(), text.rend(), IsBlank).base(), text.end());
        m_keyword = {};
        return text;
    }

    // Within a word

    bool IsAtInteger() const { return m_at != m_end && (IsAsciiDigit(*m_at) || *m_at == '-' || *m_at == '+'); }
    /// 0 when there is none.
    int64_t ReadInteger() {
        const bool isNegative = SkipCharacter('-');
        if (!isNegative) SkipCharacter('+');
        uint64_t value = 0;
        m_at = ParseDigits(m_at, m_end, value);
        return static_cast<int64_t>(isNegative ? 0 - value : value);
    }
    bool SkipCharacter(char c) {
        if (m_at == m_end || *m_at != c) return false;
        m_at++;
        return true;
    }

private:
    static bool IsBlank(char c) { return static_cast<unsigned char>(c) <= ' '; }

    /// Whether here is the "\" that joins the next line to this one.
    bool IsLineJoint(const char* at) const {
        if (*at != '\\') return false;
        const char* next = at + 1;
        while (next != m_end && *next == '\r') next++;
        return next == m_end || *next == '\n';
    }
    bool FindWord() {
        while (SkipBlanks() && IsLineJoint(m_at)) CutLine();
        return m_at != m_end && *m_at != '\n';
    }
    /// Blanks within the line; false at the end of the text.
    bool SkipBlanks() {
        while (m_at != m_end && IsBlank(*m_at) && *m_at != '\n') m_at++;
        return m_at != m_end;
    }
    /// The rest of the line, without its end.
    std::string_view CutLine() {
        const void* const found = std::memchr(m_at, '\n', GetLengthLeft());
        const char* const end = found ? static_cast<const char*>(found) : m_end;
        std::string_view line(m_at, end);
        m_at = found ? end + 1 : end;
        while (line.ends_with('\r')) line.remove_suffix(1);
        return line;
    }

    const char* m_at;
    const char* m_end;
    std::string_view m_keyword;
};
