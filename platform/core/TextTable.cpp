#include "platform/core/TextTable.h"

#include <algorithm>
#include <atomic>
#include <cassert>
#include <cstdio>
#include <cstdlib>
#include <cwchar>
#include <mutex>
#include <shared_mutex>
#include <string_view>
#include <vector>

namespace {

struct Tables {
    std::shared_mutex lock;
    std::vector<std::span<const TextEntry>> entries;
};

// Lives as long as the process: tables come and go while other static objects do.
Tables& GetTables() {
    static Tables& tables = *new Tables;
    return tables;
}

TextLanguage GetEnvironmentLanguage() {
    for (const char* name : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        const char* value = std::getenv(name);
        if (value && *value)
            return std::string_view(value).starts_with("fr") ? TextLanguage::French : TextLanguage::English;
    }
    return TextLanguage::English;
}

std::atomic<TextLanguage>& CurrentLanguage() {
    static std::atomic<TextLanguage> language = GetEnvironmentLanguage();
    return language;
}

/// Whether no other table gives one of these numbers to another text.
[[maybe_unused]] bool AreNumbersFree(std::span<const TextEntry> entries, const Tables& tables) {
    for (const auto& others : tables.entries)
        for (const TextEntry& entry : entries) {
            const auto other = std::ranges::lower_bound(others, entry.id, {}, &TextEntry::id);
            if (other == others.end() || other->id != entry.id || std::wcscmp(other->english, entry.english) == 0)
                continue;
            std::fprintf(stderr, "Text %u is both \"%ls\" and \"%ls\"\n", entry.id, entry.english, other->english);
            return false;
        }
    return true;
}

}

CTextTable::CTextTable(std::span<const TextEntry> entries) : m_entries(entries) {
    assert(std::ranges::is_sorted(entries, {}, &TextEntry::id));
    Tables& tables = GetTables();
    const std::unique_lock lock(tables.lock);
    assert(AreNumbersFree(entries, tables));
    tables.entries.push_back(entries);
}

CTextTable::~CTextTable() {
    Tables& tables = GetTables();
    const std::unique_lock lock(tables.lock);
    std::erase_if(tables.entries, [&](const auto& entries) { return entries.data() == m_entries.data(); });
}

const wchar_t* FindText(unsigned id) {
    Tables& tables = GetTables();
    const std::shared_lock lock(tables.lock);
    for (const auto& entries : tables.entries) {
        const auto entry = std::ranges::lower_bound(entries, id, {}, &TextEntry::id);
        if (entry == entries.end() || entry->id != id) continue;
        return entry->french && GetTextLanguage() == TextLanguage::French ? entry->french : entry->english;
    }
    return nullptr;
}

void SetTextLanguage(TextLanguage language) { CurrentLanguage() = language; }

TextLanguage GetTextLanguage() { return CurrentLanguage(); }
