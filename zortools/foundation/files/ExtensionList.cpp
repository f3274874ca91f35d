/*
 * Turns a typed list into wildcard patterns, as a string and as a set, and matches names against
 * such a set. Each word is cut out of the lower-cased text, completed to a pattern and kept unless
 * the set holds it already. The set thus both filters repeats and carries the result on to the
 * matching.
 */
#include "zortools/foundation/files/ExtensionList.h"

#include "zortools/foundation/files/FilePath.h"

namespace {

// A word with a dot further in, such as "a.bmp", stays as it is.
void CompleteExtension(CString& word) {
    if (word[0] == L'.')
        word = L"*" + word;
    else if (word.Find(L'.') < 0)
        word = L"*." + word;
}

void CompletePattern(CString& word) {
    // Quotes ask for the name as written, so they go and no stars are added.
    if (word[0] == L'"' || word[word.GetLength() - 1] == L'"') {
        word.Remove(L'"');
    } else if (word.Find(L'?') < 0) {
        if (word[0] != L'*') word = L"*" + word;
        if (word[word.GetLength() - 1] != L'*') word += L'*';
    }
}

}

CString fileCleanExtensionList(const CString& list, bool asExtensions, CHashTable<CString>* set) {
    constexpr std::wstring_view separators = L" \t\r\n,;";
    CHashTable<CString> own;
    CHashTable<CString>& seen = set ? *set : own;
    CString lower = list;
    const std::wstring_view text = lower.MakeLower();
    CString clean;
    for (size_t at = 0, end; (at = text.find_first_not_of(separators, at)) != text.npos; at = end) {
        end = std::min(text.find_first_of(separators, at), text.size());
        // A quoted word runs to its closing quote, so "my cat" keeps its blank; without a closing
        // quote it ends at the next separator.
        if (!asExtensions && text[at] == L'"')
            if (const size_t quote = text.find(L'"', at + 1); quote != text.npos) end = std::max(end, quote + 1);
        CString word = text.substr(at, end - at);
        asExtensions ? CompleteExtension(word) : CompletePattern(word);
        // A pair of quotes alone leaves an empty word. Words that the caller's set held before are
        // missing from the returned list too.
        if (word.IsEmpty() || !seen.Insert(word)) continue;
        if (!clean.IsEmpty()) clean += L' ';
        clean += word;
    }
    return clean;
}

int fileGetHashFromExtensionList(CString& list, CHashTable<CString>& set, bool asExtensions) {
    // Words left from an earlier call would count as repeats and be missing from the new list.
    set.Free();
    list = fileCleanExtensionList(list, asExtensions, &set);
    return static_cast<int>(set.GetCount());
}

// An empty set matches no name.
bool fileMatchWilcards(std::wstring_view name, const CHashTable<CString>& patterns) {
    for (const auto& [pattern] : patterns)
        if (fileMatchWilcards(name, pattern)) return true;
    return false;
}
