/*
 * Reads nested blocks in one pass, without building a tree. The scanner cuts the text into tokens;
 * the reader keeps one token of lookahead, which tells whether a number, a string or the end of a
 * block comes next, and tracks how many blocks are open. `ForEachChild` enters a child, lets the
 * body take values, and leaves it past whatever was not read. Each fault ends the reading with an
 * exception that gives the scanner's position, which already lies behind the lookahead.
 */
#include "platform/blocks/BlockReader.h"

#include <cfloat>
#include <cmath>
#include <utility>

namespace {

bool IsSeparator(char c) { return static_cast<unsigned char>(c) <= ' ' || c == ',' || c == ';'; }
bool EndsWord(char c) { return IsSeparator(c) || c == '{' || c == '}' || c == '"'; }
bool BeginsNumber(char c) { return IsAsciiDigit(c) || c == '-' || c == '+' || c == '.'; }

// Empty when the text is not wholly a number: "1.5x" stops before the "x" and is refused.
template <class Real> std::optional<Real> ToReal(std::string_view text) {
    Real value = 0;
    const char *first = text.data(), *last = first + text.size(), *end = ParseNumber(first, last, value);
    if (end == first) return {};
    if (end == last) return value;
    if (*end == '#') return Real(NAN); // "-1.#IND00" and its kin
    return {};
}

}

void CTextScanner::SkipToToken() {
    const auto skipPast = [this](std::string_view ends) {
        // Without a further line end, `find_first_of` gives `npos`; the minimum turns that into
        // the last index and the + 1 into the end of the text. With 10 bytes this is 9 + 1 = 10.
        m_at = std::min(m_text.find_first_of(ends, m_at), m_text.size() - 1) + 1;
    };
    while (m_at < m_text.size()) {
        const char c = m_text[m_at];
        if (IsSeparator(c))
            m_at++;
        else if (c == '#' || (c == '/' && m_text.substr(m_at, 2) == "//"))
            skipPast("\r\n");
        else if (c == '<')
            skipPast(">\r\n");
        else
            return;
    }
}

// A word ends only at a separator, brace or quote, so "#" starts a comment between tokens but
// stays part of "-1.#IND00".
BlockToken CTextScanner::Scan() {
    SkipToToken();
    if (m_at == m_text.size()) return {};
    const size_t start = m_at++;
    const char first = m_text[start];
    if (first == '{') return {BlockToken::OPEN};
    if (first == '}') return {BlockToken::CLOSE};
    if (first == '"') {
        const size_t end = m_text.find('"', m_at);
        if (end == m_text.npos) throw CBlockError(BlockFault::EndsEarly);
        m_at = end + 1;
        return {BlockToken::STRING, m_text.substr(start + 1, end - start - 1)};
    }
    while (m_at < m_text.size() && !EndsWord(m_text[m_at])) m_at++;
    const std::string_view word = m_text.substr(start, m_at - start);
    // Judged by the first character only; a malformed number such as "-x" is refused later by
    // `ToReal`.
    const bool isNumber = BeginsNumber(first) || word == "nan" || word == "inf";
    return {isNumber ? BlockToken::NUMBER : BlockToken::WORD, word};
}

// The end of the file is a fault only when a token is demanded there, so a file may end right
// after its last brace.
BlockToken CBlockReader::Take() {
    if (m_next.kind == BlockToken::END) Fail(BlockFault::EndsEarly);
    return std::exchange(m_next, m_scanner.Scan());
}

// Passes over unread values up to the next head: in "3; Mesh Left Arm {" the 3 is dropped, the
// type is "Mesh" and the name "Left Arm". A closing brace ends the search but is not taken, for
// `Leave` must still count it.
std::optional<BlockHead> CBlockReader::Enter() {
    BlockHead head;
    const auto addToName = [&head](std::string_view word) { head.name.append(head.name.empty() ? "" : " ") += word; };
    for (;;) {
        if (m_depth == 0 ? m_next.kind == BlockToken::END : m_next.kind == BlockToken::CLOSE) return {};
        const BlockToken token = Take();
        if (token.kind == BlockToken::OPEN) break;
        if (!head.type.empty())
            addToName(token.text);
        else if (token.kind == BlockToken::WORD)
            head.type = token.text;
    }
    // A body that calls `ForEachChild` again recurses, so this also bounds the stack.
    if (++m_depth > kDeepest) Fail(BlockFault::TooDeep);
    // A reference has its name behind the brace; "{ Arm 01 }" gives "Arm 01".
    if (head.type.empty())
        while (m_next.kind == BlockToken::WORD || HasNumber()) addToName(Take().text);
    return head;
}

// Starts with the one block that was entered and counts the unread ones inside it, without
// recursion.
void CBlockReader::Leave() {
    for (size_t open = 1; open > 0;) {
        const BlockToken::Kind kind = Take().kind;
        if (kind == BlockToken::OPEN) open++;
        if (kind == BlockToken::CLOSE) open--;
    }
    m_depth--;
}

double CBlockReader::Number() {
    const BlockToken token = Take();
    if (token.kind != BlockToken::NUMBER) Fail(BlockFault::BadValue);
    // An empty text marks a number that the scanner has already decoded.
    const std::optional<double> value = token.text.empty() ? token.number : ToReal<double>(token.text);
    if (!value) Fail(BlockFault::BadValue);
    return *value;
}

float CBlockReader::Float() {
    if (!HasNumber() || m_next.text.empty()) {
        const double value = Number();
        // The comparison is also false for NaN. Values beyond the range of a float become NaN,
        // since casting them would be undefined.
        return std::abs(value) <= FLT_MAX ? static_cast<float>(value) : NAN;
    }
    const std::optional<float> value = ToReal<float>(Take().text); // by way of a double it would be rounded twice
    if (!value) Fail(BlockFault::BadValue);
    return *value;
}

uint32_t CBlockReader::Word() {
    const double value = Number();
    // Written as a negation so that NaN fails too.
    if (!(value >= INT32_MIN && value <= UINT32_MAX) || value != std::trunc(value)) Fail(BlockFault::BadValue);
    // By way of 64 signed bits, because casting a negative double straight to an unsigned type is
    // undefined; -1 becomes 4294967295.
    return static_cast<uint32_t>(static_cast<int64_t>(value));
}

std::string_view CBlockReader::String() {
    const BlockToken token = Take();
    if (token.kind != BlockToken::STRING) Fail(BlockFault::BadValue);
    return token.text;
}

// Checks a count against the bytes that are left, before anyone allocates for it. With 11 bytes
// left, at most 11 / 2 + 1 = 6 values follow, so things of 3 values each can number 2. Negative
// counts have wrapped above `INT32_MAX` and fail. `valuesEach` must not be 0.
uint32_t CBlockReader::Count(size_t valuesEach) {
    const uint32_t count = Word();
    // One value has been scanned already.
    if (count > INT32_MAX || count > (m_scanner.MostValuesLeft() + 1) / valuesEach) Fail(BlockFault::BadCount);
    return count;
}

std::vector<float> CBlockReader::Floats(size_t count) {
    // Must come before the vector is made, or a false count could demand any amount of memory.
    if (count > m_scanner.MostValuesLeft() + 1) Fail(BlockFault::BadCount);
    std::vector<float> values(count);
    for (float& value : values) value = Float();
    return values;
}
