#pragma once

#include <algorithm>
#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <type_traits>

/// Wide text holds one code point a character. UTF-8 is spoken at the system's edge: a byte that is no valid UTF-8
/// becomes U+DC80 to U+DCFF and turns back into the same byte, so that every file name survives the round trip.
std::string ToUtf8(std::wstring_view text);
std::wstring FromUtf8(std::string_view text);
bool IsValidUtf8(std::string_view text);

/// UTF-16 code units, for streams that store wide text.
std::u16string ToUtf16(std::wstring_view text);
std::wstring FromUtf16(std::u16string_view text);

/// Windows-1252; characters that it lacks become `missing`.
std::string ToCodePage1252(std::wstring_view text, char missing = '?');
std::wstring FromCodePage1252(std::string_view text);

/// Letter case by the Unicode tables, whatever the process's locale.
wchar_t ToLower(wchar_t c);
wchar_t ToUpper(wchar_t c);

/// One argument of a formatted text. Only what a text can show converts to it.
class CFormatArgument {
public:
    template <std::signed_integral T> CFormatArgument(T value) : m_kind(Kind::Signed), m_signed(value) {}
    template <std::unsigned_integral T> CFormatArgument(T value) : m_kind(Kind::Unsigned), m_unsigned(value) {}
    template <std::floating_point T>
    CFormatArgument(T value) : m_kind(Kind::Real), m_real(static_cast<double>(value)) {}
    template <class T>
    requires std::is_enum_v<T> CFormatArgument(T value)
        : m_kind(Kind::Signed), m_signed(static_cast<long long>(value)) {}
    CFormatArgument(std::wstring_view text) : m_kind(Kind::Text), m_text(text) {}
    CFormatArgument(const wchar_t* text) : CFormatArgument(std::wstring_view(text ? text : L"")) {}
    CFormatArgument(std::string_view text) : m_kind(Kind::Text), m_text(FromUtf8(text)) {}
    CFormatArgument(const char* text) : CFormatArgument(std::string_view(text ? text : "")) {}

    /// The argument as the conversion `type` (d, u, x, f, s, ...) shows it; a conversion that does not fit the
    /// argument's kind shows the argument plainly.
    std::wstring Show(wchar_t type, int precision) const;
    bool IsNumber() const { return m_kind != Kind::Text; }

private:
    enum class Kind { Signed, Unsigned, Real, Text };
    Kind m_kind;
    union {
        long long m_signed = 0;
        unsigned long long m_unsigned;
        double m_real;
    };
    std::wstring m_text;
};

/// Fills a "%s", "%d", "%.2f" text. A conversion without an argument shows nothing; extra arguments are ignored.
std::wstring FormatWithArguments(std::wstring_view format, std::initializer_list<CFormatArgument> arguments);

/// Text with the customary member functions. `CString` is wide; `CStringA` holds bytes (UTF-8 unless said otherwise).
template <class Char> class CStringT {
public:
    using View = std::basic_string_view<Char>;
    using Storage = std::basic_string<Char>;

    CStringT() = default;
    CStringT(const Char* text) : m_text(text ? text : Storage()) {}
    CStringT(const Char* text, int length) : m_text(text, static_cast<size_t>(std::max(length, 0))) {}
    CStringT(View text) : m_text(text) {}
    CStringT(Storage text) : m_text(std::move(text)) {}
    explicit CStringT(Char c, int count = 1) : m_text(static_cast<size_t>(std::max(count, 0)), c) {}

    int GetLength() const { return static_cast<int>(m_text.size()); }
    bool IsEmpty() const { return m_text.empty(); }
    void Empty() { m_text.clear(); }
    Char GetAt(int i) const { return m_text[static_cast<size_t>(i)]; }
    void SetAt(int i, Char c) { m_text[static_cast<size_t>(i)] = c; }
    Char operator[](int i) const { return GetAt(i); }
    const Char* GetString() const { return m_text.c_str(); }
    operator const Char*() const { return m_text.c_str(); }
    operator View() const { return m_text; }
    const Storage& Str() const { return m_text; }
    Storage& Str() { return m_text; }

    CStringT Left(int count) const { return Mid(0, count); }
    CStringT Right(int count) const { return Mid(GetLength() - std::clamp(count, 0, GetLength())); }
    CStringT Mid(int first) const { return Mid(first, GetLength()); }
    CStringT Mid(int first, int count) const {
        first = std::clamp(first, 0, GetLength());
        return View(m_text).substr(static_cast<size_t>(first), static_cast<size_t>(std::max(count, 0)));
    }

    int Find(Char c, int start = 0) const { return Position(m_text.find(c, Start(start))); }
    int Find(const Char* text, int start = 0) const { return Position(m_text.find(text, Start(start))); }
    int ReverseFind(Char c) const { return Position(m_text.rfind(c)); }

    int Compare(View other) const { return Sign(View(m_text).compare(other)); }
    int CompareNoCase(View other) const;

    CStringT& MakeLower();
    CStringT& MakeUpper();
    CStringT& Trim() { return TrimRight().TrimLeft(); }
    CStringT& TrimLeft() { return TrimLeft(Blanks()); }
    CStringT& TrimRight() { return TrimRight(Blanks()); }
    CStringT& Trim(View characters) { return TrimRight(characters).TrimLeft(characters); }
    CStringT& TrimLeft(View characters) {
        m_text.erase(0, std::min(m_text.find_first_not_of(characters), m_text.size()));
        return *this;
    }
    CStringT& TrimRight(View characters) {
        m_text.erase(m_text.find_last_not_of(characters) + 1);
        return *this;
    }
    CStringT& Trim(Char c) { return Trim(View(&c, 1)); }
    CStringT& TrimLeft(Char c) { return TrimLeft(View(&c, 1)); }
    CStringT& TrimRight(Char c) { return TrimRight(View(&c, 1)); }

    int Replace(Char from, Char to);
    int Replace(View from, View to);
    int Remove(Char c) { return static_cast<int>(std::erase(m_text, c)); }
    int Insert(int at, View text) {
        m_text.insert(Start(at), text);
        return GetLength();
    }
    int Insert(int at, Char c) { return Insert(at, View(&c, 1)); }
    int Delete(int at, int count = 1) {
        if (count > 0 && at >= 0 && at < GetLength()) m_text.erase(static_cast<size_t>(at), static_cast<size_t>(count));
        return GetLength();
    }
    void Truncate(int length) {
        if (length < GetLength()) m_text.resize(Start(length));
    }
    void Append(View text) { m_text += text; }

    /// The next part between any of the separators, from `start` on, which moves behind it; −1 there when no more
    /// part exists.
    CStringT Tokenize(View separators, int& start) const;

    template <class... Arguments> void Format(View format, const Arguments&... arguments) {
        m_text = Formatted(format, {CFormatArgument(ForFormat(arguments))...});
    }
    template <class... Arguments> void AppendFormat(View format, const Arguments&... arguments) {
        m_text += Formatted(format, {CFormatArgument(ForFormat(arguments))...});
    }

    CStringT& operator+=(View text) {
        m_text += text;
        return *this;
    }
    CStringT& operator+=(const CStringT& text) { return *this += View(text); }
    CStringT& operator+=(const Char* text) { return *this += View(text ? text : Storage()); }
    CStringT& operator+=(Char c) {
        m_text += c;
        return *this;
    }
    friend CStringT operator+(CStringT a, const CStringT& b) { return a += View(b); }
    friend CStringT operator+(CStringT a, const Char* b) { return a += b; }
    friend CStringT operator+(const Char* a, const CStringT& b) { return CStringT(a) += View(b); }
    friend CStringT operator+(CStringT a, Char b) { return a += b; }
    friend CStringT operator+(Char a, const CStringT& b) { return CStringT(a) += View(b); }

    friend bool operator==(const CStringT& a, const CStringT& b) { return a.m_text == b.m_text; }
    friend bool operator==(const CStringT& a, const Char* b) { return a.m_text == b; }
    friend auto operator<=>(const CStringT& a, const CStringT& b) { return a.m_text <=> b.m_text; }
    /// Without this one, std::ranges::sort takes texts for pointers and sorts them by their places in memory.
    friend bool operator<(const CStringT& a, const CStringT& b) { return a.m_text < b.m_text; }
    friend auto operator<=>(const CStringT& a, const Char* b) { return View(a.m_text) <=> View(b); }

private:
    static constexpr Char kBlanks[] = {' ', '\t', '\n', '\r', '\v', '\f', 0};
    static View Blanks() { return kBlanks; }
    static int Position(size_t at) { return at == Storage::npos ? -1 : static_cast<int>(at); }
    static int Sign(int order) { return (order > 0) - (order < 0); }
    size_t Start(int at) const { return static_cast<size_t>(std::clamp(at, 0, GetLength())); }

    template <class T> static const T& ForFormat(const T& value) { return value; }
    template <class C> static std::basic_string_view<C> ForFormat(const CStringT<C>& text) { return text; }
    static Storage Formatted(View format, std::initializer_list<CFormatArgument> arguments);

    Storage m_text;
};

using CStringW = CStringT<wchar_t>;
using CStringA = CStringT<char>;
using CString = CStringW;

extern template class CStringT<wchar_t>;
extern template class CStringT<char>;

/// For bytes that don't state their encoding, such as the names in most model files: UTF-8 where they can be that, else
/// Windows-1252.
CString FromNarrowText(std::string_view bytes);
/// The way back: Windows-1252 where that is read as the same text, else UTF-8.
std::string ToNarrowText(std::wstring_view text);

template <class Char> struct std::hash<CStringT<Char>> {
    size_t operator()(const CStringT<Char>& text) const noexcept {
        return std::hash<std::basic_string_view<Char>>()(text);
    }
};
