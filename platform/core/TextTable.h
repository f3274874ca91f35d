#pragma once

#include "platform/core/Text.h"

#include <span>

enum class TextLanguage { English, French };

/// A text shown to the user. Without a French text the English one stands in.
struct TextEntry {
    unsigned id;
    const wchar_t* english;
    const wchar_t* french = nullptr;
};

/// The numbered texts of one library, in ascending order. They are found while the object lives, so each library
/// keeps one static object.
class CTextTable {
public:
    explicit CTextTable(std::span<const TextEntry> entries);
    ~CTextTable();
    CTextTable(const CTextTable&) = delete;
    CTextTable& operator=(const CTextTable&) = delete;

private:
    std::span<const TextEntry> m_entries;
};

/// The text of a number in the language in use; null when no table has it.
const wchar_t* FindText(unsigned id);

/// At start the language follows the environment (LC_ALL, LC_MESSAGES, LANG).
void SetTextLanguage(TextLanguage language);
TextLanguage GetTextLanguage();
