#pragma once

#include <string>
#include <string_view>

/// Cuts the statements of a text file into words and quoted strings.
class CMayaTokens {
public:
    explicit CMayaTokens(std::string_view text) : m_text(text) {}

    /// Passes what is left of the statement, and moves to the first token of the next; false at the end of the text.
    bool NextStatement();
    /// False at the end of the statement.
    bool Next();
    /// Passes the rest of the statement; false when the text ends before its semicolon.
    bool Finish();

    /// Until the next move. Strings come without quotes and escapes, and joined where "+" stands between them.
    std::string_view Get() const { return m_token; }
    bool IsString() const { return m_isString; }
    bool IsFlag() const { return !m_isString && m_token.size() > 1 && m_token[0] == '-' && m_token[1] > '9'; }
    size_t GetPosition() const { return m_position; }

private:
    void SkipBlanks();
    void ReadString();

    std::string_view m_text, m_token;
    std::string m_string;
    size_t m_position = 0;
    bool m_isString = false;
    bool m_isFinished = true;
};
