/*
 * Splits the text into tokens, one for each call of Next. Words are views into the text, while
 * strings are put together in m_string. m_isFinished ties the calls together: Next sets it at a
 * semicolon and then gives nothing more until NextStatement clears it, so a loop over Next stays
 * within one statement.
 */
#include "platform/maya/MayaTokens.h"

#include <algorithm>

namespace {

// The cast keeps bytes above 127 from turning negative and so passing for blanks.
bool IsBlank(char c) { return static_cast<unsigned char>(c) <= ' ' || c == '(' || c == ')'; }

}

void CMayaTokens::SkipBlanks() {
    const auto skipTo = [&](std::string_view end) {
        // The search starts behind the two opening characters, so the opening star can't also
        // close the comment. Without an end, the minimum leads to the end of the text.
        m_position = std::min(m_text.find(end, m_position + 2), m_text.size() - end.size()) + end.size();
    };
    while (m_position < m_text.size()) {
        const char c = m_text[m_position];
        if (IsBlank(c))
            m_position++;
        else if (c == '/' && m_text.substr(m_position, 2) == "//")
            skipTo("\n");
        else if (c == '/' && m_text.substr(m_position, 2) == "/*")
            skipTo("*/");
        else
            break;
    }
}

void CMayaTokens::ReadString() {
    m_string.clear();
    do {
        for (m_position++; m_position < m_text.size() && m_text[m_position] != '"'; m_position++) {
            char c = m_text[m_position];
            if (c == '\\' && m_position + 1 < m_text.size()) {
                c = m_text[++m_position];
                // Other escaped characters, such as quotes and backslashes, stand for themselves.
                c = c == 'n' ? '\n' : c == 't' ? '\t' : c == 'r' ? '\r' : c;
            }
            m_string += c;
        }
        m_position = std::min(m_position + 1, m_text.size());
        SkipBlanks();
        if (m_text.substr(m_position, 1) != "+") break;
        m_position++;
        SkipBlanks();
    } while (m_text.substr(m_position, 1) == "\"");
    m_token = m_string;
}

bool CMayaTokens::Next() {
    if (m_isFinished) return false;
    SkipBlanks();
    // Leaves m_isFinished false, which tells Finish that the semicolon is missing.
    if (m_position == m_text.size()) return false;
    if (m_text[m_position] == ';') {
        m_position++;
        m_isFinished = true;
        return false;
    }
    m_isString = m_text[m_position] == '"';
    if (m_isString) return ReadString(), true;
    const size_t first = m_position;
    while (m_position < m_text.size() && !IsBlank(m_text[m_position]) && m_text[m_position] != ';' &&
           m_text[m_position] != '"')
        m_position++;
    m_token = m_text.substr(first, m_position - first);
    return true;
}

bool CMayaTokens::Finish() {
    while (Next()) {
    }
    return m_isFinished;
}

bool CMayaTokens::NextStatement() {
    // m_isFinished starts out true, so the first call passes nothing. Empty statements are
    // skipped.
    while (Finish()) {
        m_isFinished = false;
        if (Next()) return true;
    }
    return false;
}
