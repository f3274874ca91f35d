#pragma once

#include "platform/core/Array.h"
#include "zortools/foundation/containers/HashTable.h"

#include <climits>
#include <initializer_list>

/// Text that is always in lower case: the key of maps that ignore case.
class CExLCString : public CString {
public:
    CExLCString() = default;
    CExLCString(const CString& text) : CString(text) { MakeLower(); }
};
template <> struct std::hash<CExLCString> : std::hash<CString> {};

CString LowerCaseString(const CString& text);
/// Lower case but for the first character.
void CapitalizeText(CString& text);

/// Negative, 0 or positive.
int StringCompare(const CString& a, const CString& b, bool exact);
/// Positions are −1 when nothing is found.
int StringFind(const CString& text, const CString& part, bool exact);
/// With `atStart`, only a text that begins with the part counts.
int StringFindNoCase(const CString& text, const CString& part, bool atStart = false);
/// Removes what `StringFindNoCase` finds.
bool StringRemoveNoCase(CString& text, const CString& part, bool atStart = false);
int FindInStringArray(const CStringArray& array, const CString& text, bool exact);
void CopyStringArray(CStringArray& to, const CStringArray& from, bool replace = true, bool lower = false);

enum _CompareStringsEnum {
    COMPARE_NOCASE = 1,
    COMPARE_EXACT = 2,
    COMPARE_COLLATE_NOCASE = 3, ///< in the order of the user's language
    COMPARE_COLLATE = 4,
    COMPARE_FILE_NUMBERS = 5, ///< "img9.png" before "img10.png"
};
void SortStringArray(CStringArray& array, _CompareStringsEnum mode);

/// The value of the text's last digits, −1 when there are none. `sequenceName` is the text without them, with a "*" in
/// their place if wanted.
int FindLastNumber(const CString& text, CString& sequenceName, CString& digits, bool star);

/// The base, or else the base with "-0", "-1" and so on (without "-" if wanted), whichever is not yet used; it is added
/// to the used names. A positive `maxLength` cuts the base so that the whole fits.
CString GetUniqueName(CHashTable<CString>& used, const CString& base, int maxLength = 0, bool noDash = false);
/// The same for many. All that can keep their name do, so that no "Box" becomes the "Box1" that comes later.
std::vector<CString> GetUniqueNames(CHashTable<CString>& used, std::vector<CString> names, int maxLength = 0,
                                    bool noDash = false);

/// As many letters of a list as somebody would read.
constexpr int kReadableLength = 300;
/// The texts with the separator between them, but for empty ones. What is longer than `longest` ends with "...".
template <class Texts = std::initializer_list<CString>>
CString Join(Texts&& texts, const CString& separator = L", ", int longest = INT_MAX) {
    CString joined;
    for (const CString& text : texts) {
        if (joined.GetLength() > longest) break;
        if (!joined.IsEmpty() && !text.IsEmpty()) joined += separator;
        joined += text;
    }
    return joined.GetLength() > longest ? joined.Left(longest) + L"..." : joined;
}

/// The parts between any of the separators, but for empty ones.
CStringArray Split(const CString& text, const CString& separators);

/// Without the "&" that mark a menu's keys.
CString CleanText(const CString& text);
/// Without its "<...>" tags.
CString CleanEnhancedText(const CString& text);

/// Makes a text unreadable at a glance, and readable again. This keeps no secret.
CString CText(const CString& text);
CString DText(const CString& text);
