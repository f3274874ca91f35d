#include "zortools/foundation/text/StringTools.h"

#include "platform/core/Numbers.h"

#include <algorithm>
#include <locale.h>
#include <wchar.h>

namespace {

/// Compares in the order of the user's language.
int Collate(const CString& a, const CString& b) {
    static const locale_t locale = newlocale(LC_ALL_MASK, "", nullptr);
    return locale ? wcscoll_l(a, b, locale) : a.Compare(b);
}

/// Moves each character by an offset that depends on its place.
CString Shift(const CString& text, int sign) {
    CString shifted = text;
    for (int i = 0; i < text.GetLength(); i++) shifted.SetAt(i, text[i] + sign * (1 + i % 5));
    return shifted;
}

}

CString LowerCaseString(const CString& text) { return CString(text).MakeLower(); }

void CapitalizeText(CString& text) {
    text.MakeLower();
    if (!text.IsEmpty()) text.SetAt(0, ToUpper(text[0]));
}

int StringCompare(const CString& a, const CString& b, bool exact) { return exact ? a.Compare(b) : a.CompareNoCase(b); }

int StringFind(const CString& text, const CString& part, bool exact) {
    return exact ? text.Find(part) : LowerCaseString(text).Find(LowerCaseString(part));
}

int StringFindNoCase(const CString& text, const CString& part, bool atStart) {
    const int position = StringFind(text, part, false);
    return atStart && position > 0 ? -1 : position;
}

bool StringRemoveNoCase(CString& text, const CString& part, bool atStart) {
    const int position = StringFindNoCase(text, part, atStart);
    if (position >= 0) text.Delete(position, part.GetLength());
    return position >= 0;
}

int FindInStringArray(const CStringArray& array, const CString& text, bool exact) {
    const auto found =
        std::ranges::find_if(array, [&](const CString& s) { return StringCompare(s, text, exact) == 0; });
    return found == array.end() ? -1 : static_cast<int>(found - array.begin());
}

void CopyStringArray(CStringArray& to, const CStringArray& from, bool replace, bool lower) {
    if (replace) to.RemoveAll();
    for (const CString& text : from) to.Add(lower ? LowerCaseString(text) : text);
}

void SortStringArray(CStringArray& array, _CompareStringsEnum mode) {
    const auto sort = [&](auto compare) {
        std::ranges::stable_sort(array, [&](const CString& a, const CString& b) { return compare(a, b) < 0; });
    };
    switch (mode) {
    case COMPARE_NOCASE: return sort([](const CString& a, const CString& b) { return a.CompareNoCase(b); });
    case COMPARE_EXACT: return sort([](const CString& a, const CString& b) { return a.Compare(b); });
    case COMPARE_COLLATE: return sort(Collate);
    case COMPARE_COLLATE_NOCASE:
        return sort([](const CString& a, const CString& b) { return Collate(LowerCaseString(a), LowerCaseString(b)); });
    case COMPARE_FILE_NUMBERS: {
        // The names without a number come first: between the others they would have no consistent place.
        const auto number = [](const CString& name) {
            CString sequence, digits;
            const CString file = name.Mid(name.ReverseFind(L'/') + 1);
            const int dot = file.ReverseFind(L'.');
            return FindLastNumber(dot < 0 ? file : file.Left(dot), sequence, digits, false);
        };
        return sort([&](const CString& a, const CString& b) {
            const int first = number(a), second = number(b);
            return first != second ? (first < second ? -1 : 1) : a.CompareNoCase(b);
        });
    }
    }
}

int FindLastNumber(const CString& text, CString& sequenceName, CString& digits, bool star) {
    constexpr std::wstring_view kDigits = L"0123456789";
    const std::wstring& name = text.Str();
    sequenceName = text;
    digits.Empty();
    const size_t last = name.find_last_of(kDigits);
    if (last == name.npos) return -1;
    const size_t first = name.find_last_not_of(kDigits, last) + 1;
    digits = name.substr(first, last + 1 - first);
    sequenceName = name.substr(0, first) + (star ? L"*" : L"") + name.substr(last + 1);
    return ParseInt(ToUtf8(digits)).value_or(-1);
}

CString GetUniqueName(CHashTable<CString>& used, const CString& base, int maxLength, bool noDash) {
    const auto candidate = [&](int n) {
        std::string suffix(noDash ? 0 : 1, '-');
        AppendNumber(suffix, n);
        const int room = std::max(maxLength - static_cast<int>(suffix.size()), 0);
        std::wstring name(base.Str(), 0, maxLength < 1 ? std::wstring::npos : static_cast<size_t>(room));
        return CString(name.append(suffix.begin(), suffix.end()));
    };
    CString name = maxLength < 1 ? base : base.Left(maxLength);
    if (name.IsEmpty() || used.IsFound(name)) {
        constexpr int kTriedInTurn = 16;
        int last = 0; // the lowest number that may be free
        while (last < kTriedInTurn && used.IsFound(candidate(last))) last++;
        if (last == kTriedInTurn) {
            // Thousands of equal names: their numbers have hardly a gap, so the end of them is searched by halves.
            int taken = last - 1, step = kTriedInTurn;
            for (last = taken + step; used.IsFound(candidate(last)); last += step *= 2) taken = last;
            while (last - taken > 1) (used.IsFound(candidate((taken + last) / 2)) ? taken : last) = (taken + last) / 2;
        }
        name = candidate(last);
    }
    used.Insert(name);
    return name;
}

std::vector<CString> GetUniqueNames(CHashTable<CString>& used, std::vector<CString> names, int maxLength, bool noDash) {
    std::vector<CString*> others;
    for (CString& name : names) {
        const bool fits = !name.IsEmpty() && (maxLength < 1 || name.GetLength() <= maxLength);
        if (!fits || !used.Insert(name)) others.push_back(&name);
    }
    for (CString* name : others) *name = GetUniqueName(used, *name, maxLength, noDash);
    return names;
}

CStringArray Split(const CString& text, const CString& separators) {
    CStringArray parts;
    for (int at = 0; at >= 0;)
        if (CString part = text.Tokenize(separators, at); !part.IsEmpty()) parts.Add(std::move(part));
    return parts;
}

CString CleanText(const CString& text) {
    CString clean = text;
    clean.Remove(L'&');
    return clean;
}

CString CleanEnhancedText(const CString& text) {
    CString clean;
    int start = 0;
    for (int open, close; (open = text.Find(L'<', start)) >= 0 && (close = text.Find(L'>', open)) >= 0;
         start = close + 1)
        clean += text.Mid(start, open - start);
    return clean + text.Mid(start);
}

CString CText(const CString& text) { return Shift(text, 1); }
CString DText(const CString& text) { return Shift(text, -1); }
