/*
 * Holds one typed value and moves it between records, text and other types. The type selects the
 * member that keeps the value: its base bits tell which member, the full type how the value is
 * shown. HandleParametersAndConvertToType first applies the parameters one by one, then brings the
 * result to the wanted type through Convert and ConvertText. Members of other types may keep old
 * contents, so nothing should be read without looking at m_type first.
 */
#include "zortools/foundation/tags/TagValue.h"

#include "platform/core/Words.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/FileInfo.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/tags/TagParameters.h"
#include "zortools/foundation/tags/Texts.h"
#include "zortools/foundation/text/Decimals.h"
#include "zortools/foundation/text/Texts.h"

#include <algorithm>
#include <array>

namespace {

constexpr uint32_t kRawBytes = 583; // where the record keeps them
constexpr unsigned kOtherKindText = TEXT_TAG_KIND_OF_FILE;

/// A stored date: year, month, day of the week, day, hour, minute, second, millisecond.
using StoredDate = std::array<uint16_t, 8>;

// A year before 1900 gives a default CTime. The day of the week and the milliseconds are not used:
// 2024, 3, 5, 15, 10, 30, 0, 0 becomes 15 March 2024, 10:30:00.
CTime FromStored(const StoredDate& d) { return d[0] < 1900 ? CTime() : CTime(d[0], d[1], d[3], d[4], d[5], d[6]); }

// The C library counts years from 1900 and months from 0, so 124 and 2 are stored as 2024 and 3.
// The parts are in local time, and milliseconds are always written as 0.
StoredDate ToStored(CTime time) {
    const std::tm t = time.GetLocalTm();
    const auto u16 = [](int value) { return static_cast<uint16_t>(value); };
    return {u16(t.tm_year + 1900), u16(t.tm_mon + 1), u16(t.tm_wday), u16(t.tm_mday),
            u16(t.tm_hour),        u16(t.tm_min),     u16(t.tm_sec),  0};
}

// The same 32 bits differ by type: 0xFFFFFFFF becomes -1 for TAGDATA_INT and 4294967295 for the
// others.
int64_t Widen(uint32_t value, _TAGDATA_INFO type) {
    return type == TAGDATA_INT ? static_cast<int32_t>(value) : static_cast<int64_t>(value);
}

// Every comma counts as a decimal sign, so "1,234" is read as 1.234, not as a thousand and more.
template <class Value> bool ParseStart(const CString& text, Value& value) {
    CString start = text;
    start.Replace(L',', L'.'); // as French shows decimals
    const std::string digits = ToUtf8(start.TrimLeft());
    return ParseLeadingNumber(digits, value);
}

/// A list of 4-byte values in a record.
template <class Value> bool ReadList(const CCustomData& record, uint32_t id, CArray<Value>& values) {
    uint32_t size = 0;
    const void* bytes = record.GetCustomPtr(id, size);
    // Bytes that do not fill a whole value are dropped: 10 bytes give 2 values. An empty list
    // counts as not found, so one written by WriteList does not come back as a list.
    values.resize(size / sizeof(Value));
    if (!values.empty()) std::memcpy(values.data(), bytes, values.size() * sizeof(Value));
    return !values.empty();
}

template <class Value> void WriteList(CCustomData& record, uint32_t id, const CArray<Value>& values) {
    record.SetBinary(id, values.data(), static_cast<uint32_t>(values.size() * sizeof(Value)));
}

// Takes seconds: 3725 gives "01 h 02 mn 05 s" and 75 gives "1:15 mn". The limits themselves belong
// to the smaller unit, so 3600 gives "60:00 mn".
CString DurationText(float duration) {
    const int s = ToInt(duration);
    if (duration > 3600) return FormatString(L"%02d h %02d mn %02d s", s / 3600, s / 60 % 60, s % 60);
    if (duration > 60) return FormatString(L"%d:%02d mn", s / 60, s % 60);
    return FormatDecimals(L"%.2f s", duration);
}

// Takes millimetres: 1500 is shown as 1.50 m and 250 as 25.00 cm, while exactly 10 stays in mm.
CString LengthText(float length) {
    if (length > 1000) return FormatDecimals(L"%.2f m", length / 1000);
    if (length > 10) return FormatDecimals(L"%.2f cm", length / 10);
    return FormatDecimals(L"%.2f mm", length);
}

// The format brings the separator, which therefore also follows the last value: a and b give "a ;
// b ; ". ConvertText skips the empty part this leaves at the end.
template <class Values> CString ListText(const Values& values, const wchar_t* format) {
    CString text;
    for (const auto& value : values) text.AppendFormat(format, value);
    return text;
}

}

// Flags joined to the type are masked off. A date keeps its old contents until the caller sets it,
// and a type without a case here, such as a single number, leaves the value empty.
void CTagValue::InitType(_TAGDATA_INFO type) {
    m_type = static_cast<_TAGDATA_INFO>(type & TAGDATA_TYPE_MASK);
    switch (type & TAGDATA_BASE_MASK) {
    case TAGDATA_TEXT: m_text.Empty(); break;
    case TAGDATA_DATE: break;
    case TAGDATA_CUSTOMDATA: m_customData.RemoveAll(); break;
    case TAGDATA_STRINGARRAY: m_strings.RemoveAll(); break;
    case TAGDATA_UINTARRAY: m_uints.RemoveAll(); break;
    case TAGDATA_FLOATARRAY: m_floats.RemoveAll(); break;
    default: m_type = TAGDATA_EMPTY;
    }
}

void CTagValue::SetCustomInfo(const void* bytes, uint32_t size) {
    // Clears the record before the bytes are read, so they must not point into this value's own
    // custom data.
    InitType(TAGDATA_CUSTOMINFO);
    m_customData.SetBinary(kRawBytes, bytes, size);
}

const void* CTagValue::GetCustomInfo(uint32_t& size) const { return m_customData.GetCustomPtr(kRawBytes, size); }

void CTagValue::AddText(const CString& text) {
    if (m_type & TAGDATA_TEXT)
        m_text += text;
    else
        SetText(text);
}

// The first call on a value of another type drops that value and fixes the list's type. A list
// begun here stays unsigned when AddInt follows: an added -1 is then shown as 4294967295.
void CTagValue::AddUInt(uint32_t value) {
    if (!(m_type & TAGDATA_UINTARRAY)) InitType(TAGDATA_UINTARRAY);
    m_uints.Add(value);
}

void CTagValue::AddInt(int32_t value) {
    if (!(m_type & TAGDATA_UINTARRAY)) InitType(TAGDATA_INTARRAY);
    m_uints.Add(static_cast<uint32_t>(value));
}

void CTagValue::AddFloat(float value) {
    if (!(m_type & TAGDATA_FLOATARRAY)) InitType(TAGDATA_FLOATARRAY);
    m_floats.Add(value);
}

// Types with a common base are read alike into one member. The type is set only at the end, so a
// missing entry leaves an empty value, whatever was held before.
bool CTagValue::GetValueFromData(const CCustomData& record, uint32_t id, _TAGDATA_INFO type) {
    Init();
    type = static_cast<_TAGDATA_INFO>(type & TAGDATA_TYPE_MASK);
    bool found = false;
    switch (type & TAGDATA_BASE_MASK) {
    case TAGDATA_TEXT: found = record.GetString(id, m_text); break;
    case TAGDATA_UINT: {
        uint32_t value;
        found = record.GetUInt(id, value);
        m_integer = Widen(value, type);
        break;
    }
    case TAGDATA_FLOAT: found = record.GetFloat(id, m_number); break;
    case TAGDATA_DATE: {
        StoredDate date;
        found = record.GetBinary(id, date.data(), sizeof date);
        if (found) m_date = FromStored(date);
        break;
    }
    case TAGDATA_CUSTOMDATA:
        // Raw bytes lie directly under the id in the outer record and are wrapped into
        // m_customData here. Other custom data is a nested record.
        if (type == TAGDATA_CUSTOMINFO) {
            uint32_t size = 0;
            const void* bytes = record.GetCustomPtr(id, size);
            if ((found = size > 0)) SetCustomInfo(bytes, size);
        } else {
            found = record.GetCustomData(id, m_customData);
        }
        break;
    case TAGDATA_STRINGARRAY: found = record.GetStringArray(id, m_strings) > 0; break;
    case TAGDATA_UINTARRAY: found = ReadList(record, id, m_uints); break;
    case TAGDATA_FLOATARRAY: found = ReadList(record, id, m_floats); break;
    }
    m_type = found ? type : TAGDATA_EMPTY;
    return found;
}

// The pointer must lead to a CString for text types and to a uint32_t for integer types; nothing
// checks this. Null leaves the old value alone, while an unsupported type has already cleared it.
bool CTagValue::GetValueFromVoid(const void* value, _TAGDATA_INFO type) {
    if (!value) return false;
    Init();
    type = static_cast<_TAGDATA_INFO>(type & TAGDATA_TYPE_MASK);
    switch (type & TAGDATA_BASE_MASK) {
    case TAGDATA_TEXT: Set(type, m_text, *static_cast<const CString*>(value)); return true;
    case TAGDATA_UINT: Set(type, m_integer, Widen(*static_cast<const uint32_t*>(value), type)); return true;
    default: return false;
    }
}

// Writes the layouts that GetValueFromData reads. An empty value writes nothing and returns false.
bool CTagValue::SetValueToData(CCustomData& record, uint32_t id) const {
    switch (m_type & TAGDATA_BASE_MASK) {
    case TAGDATA_TEXT: record.SetString(id, m_text); return true;
    case TAGDATA_UINT: record.SetUInt(id, GetUInt()); return true;
    case TAGDATA_FLOAT: record.SetFloat(id, m_number); return true;
    case TAGDATA_DATE: record.SetBinary(id, ToStored(m_date).data(), sizeof(StoredDate)); return true;
    case TAGDATA_CUSTOMDATA:
        // Takes the raw bytes out of their wrapper, so that they are stored directly under the id.
        if (m_type == TAGDATA_CUSTOMINFO) {
            uint32_t size = 0;
            const void* bytes = GetCustomInfo(size);
            record.SetBinary(id, bytes, size);
        } else {
            record.SetCustomData(id, m_customData);
        }
        return true;
    case TAGDATA_STRINGARRAY: record.SetStringArray(id, m_strings); return true;
    case TAGDATA_UINTARRAY: WriteList(record, id, m_uints); return true;
    case TAGDATA_FLOATARRAY: WriteList(record, id, m_floats); return true;
    }
    return false;
}

// Applies one step and returns the resulting type, which the caller must store: the two file dates
// only fill m_date and leave m_type alone. A name that is unknown or meant for another type
// changes nothing.
_TAGDATA_INFO CTagValue::HandleParameters(const CString& name) {
    const _TagParametersList* const parameter = FindTagParameter(name);
    if (!parameter || parameter->appliesTo != m_type) return m_type;
    if (m_type == TAGDATA_DATE) {
        // The letters of the name choose the parts, so "d+h" sets the first two switches and not
        // the third. New date parameters must keep to these letters.
        const auto holds = [&](wchar_t part) { return name.Find(part) >= 0; };
        SetText(GetFileDateString(m_date, holds(L'd'), holds(L'h'), holds(L't')));
    } else if (m_type == TAGDATA_FILENAME) {
        const CString path = m_text;
        // The name "fullpath" has no branch, because it leaves the text as it is. Size and dates
        // ask the file system, and a file that cannot be read for them makes the value empty.
        if (name == L"ext")
            m_text = fileGetExtension(path);
        else if (name == L"name")
            m_text = fileStripPath(path);
        else if (name == L"path")
            m_text = fileStripName(path);
        else if (name == L"shortname")
            m_text = CFileInfo(CFileNameSpec(path, 0)).GetNameWithoutExt();
        else if (name == L"topdir")
            m_text = CFileInfo(CFileNameSpec(path, 0)).GetTopDirectory();
        else if (name == L"root")
            m_text = CFileInfo(CFileNameSpec(path, 0)).GetRoot();
        else if (name == L"size")
            return fileExists(path) ? SetFileSize(fileGetSize(path)), m_type : TAGDATA_EMPTY;
        else if (name == L"createdate")
            return fileGetCreationDate(path, m_date) ? TAGDATA_DATE : TAGDATA_EMPTY;
        else if (name == L"lastwritedate")
            return fileGetLastWriteDate(path, m_date) ? TAGDATA_DATE : TAGDATA_EMPTY;
        else if (name == L"kind") {
            CFileExt type;
            const CString extension = fileGetExtension(path);
            const bool isFormat = fileGetFileExt(extension, type);
            // For an unknown format the text is built from the extension without its dot. Trim
            // removes a blank that an empty extension would leave at either end.
            SetText(isFormat ? type.m_description : FormatString(kOtherKindText, extension.Mid(1)).Trim());
        }
    }
    return m_type;
}

// Steps run from the outermost name inwards: "(createdate(d+h))" turns a file name into a date,
// then into text. In "(size(ext))" the second step does not apply to a size and is passed over. A
// wanted type of 0 keeps whatever type comes out.
bool CTagValue::HandleParametersAndConvertToType(_TAGDATA_INFO wanted, const CString& parameters) {
    for (const CString& name : SplitTagParameters(parameters)) {
        m_type = HandleParameters(name);
        if (!FindTagParameter(name)) break; // where the table, which tells the tag's type, stops too
    }
    wanted = static_cast<_TAGDATA_INFO>(wanted & TAGDATA_TYPE_MASK);
    if (IsEmpty()) return false;
    if (wanted && !Convert(wanted)) return false;
    // Set here because Convert mostly fills only the member. After a failed conversion the old
    // type stays.
    if (wanted) m_type = wanted;
    return true;
}

/// Brings the value into the place where the wanted type keeps it.
bool CTagValue::Convert(_TAGDATA_INFO wanted) {
    // Both types use the same member, so only the way of showing it changes, as from a duration to
    // a plain float.
    if (((wanted ^ m_type) & TAGDATA_BASE_MASK) == 0) return true;
    if (m_type == TAGDATA_TEXT) return ConvertText(wanted);
    if (wanted == TAGDATA_TEXT) {
        m_text = AsText();
        // AsText has no text for a nested record and would return whatever m_text holds.
        return m_type != TAGDATA_CUSTOMDATA;
    }
    const bool fromList = m_type & TAGDATA_UINTARRAY;
    // A list turned into a single integer gives its first element; the rest is dropped.
    if (fromList && !m_uints.empty() && (wanted == TAGDATA_UINT || wanted == TAGDATA_INT)) {
        m_integer = Widen(m_uints[0], wanted);
        return true;
    }
    // From here on only exactly these two types convert. A duration, though kept as a float, does
    // not become an integer.
    if (m_type != TAGDATA_UINT && m_type != TAGDATA_FLOAT) return false;
    if (wanted == TAGDATA_FLOATARRAY) {
        m_floats = {m_type == TAGDATA_FLOAT ? m_number : static_cast<float>(m_integer)};
        return true;
    }
    // Must come before the next line, which takes its value from m_integer.
    if (m_type == TAGDATA_FLOAT) m_integer = ToInt<int64_t>(m_number);
    if (wanted == TAGDATA_UINTARRAY) m_uints = {GetUInt()};
    return wanted == TAGDATA_UINTARRAY || wanted == TAGDATA_UINT || wanted == TAGDATA_BOOL;
}

// Single values fail when their text cannot be read. Lists succeed even when no part could be
// used, and are then empty.
bool CTagValue::ConvertText(_TAGDATA_INFO wanted) {
    const unsigned base = wanted & TAGDATA_BASE_MASK;
    if (base == TAGDATA_UINT) return ParseStart(m_text, m_integer);
    if (base == TAGDATA_FLOAT) return ParseStart(m_text, m_number);
    if (base == TAGDATA_DATE) return ConvertText2Time(m_text, m_date);
    if (wanted == TAGDATA_CUSTOMINFO) {
        const std::string bytes = ToUtf8(m_text);
        SetCustomInfo(bytes.data(), static_cast<uint32_t>(bytes.size()));
        return true;
    }
    if (!(base & (TAGDATA_STRINGARRAY | TAGDATA_UINTARRAY | TAGDATA_FLOATARRAY))) return false;

    m_strings.clear();
    m_uints.clear();
    m_floats.clear();
    // The blanks belong to the separator, so "1;2" is one part. With "1 ; x ; 3" and an integer
    // list, x cannot be read and is skipped, which leaves 1 and 3.
    constexpr std::wstring_view separator = L" ; ";
    const std::wstring& text = m_text.Str();
    for (size_t at = 0, end; at < text.size(); at = end + separator.size()) {
        end = std::min(text.find(separator, at), text.size());
        CString part = text.substr(at, end - at);
        if (part.Trim().IsEmpty()) continue;
        int64_t integer;
        float number;
        if (base == TAGDATA_STRINGARRAY)
            m_strings.Add(part);
        else if (base == TAGDATA_UINTARRAY && ParseStart(part, integer))
            m_uints.Add(static_cast<uint32_t>(integer));
        else if (base == TAGDATA_FLOATARRAY && ParseStart(part, number))
            m_floats.Add(number);
    }
    return true;
}

// Goes by the full type, since types that share a member differ in how they are shown.
CString CTagValue::AsText() const {
    switch (m_type) {
    case TAGDATA_UINT: return FormatString(L"%u", GetUInt());
    case TAGDATA_INT: return FormatString(L"%d", GetInt());
    case TAGDATA_BOOL: return GetBool() ? LoadStringW(TEXT_TRUE) : LoadStringW(TEXT_FALSE);
    case TAGDATA_FILESIZE: return GetFileSizeString(m_integer);
    case TAGDATA_COLOR:
        // Red is in the lowest byte: 0x0080FF gives 255, 128, 0.
        return FormatString(TEXT_RGB, GetColor() & 0xFF, GetColor() >> 8 & 0xFF, GetColor() >> 16 & 0xFF);
    case TAGDATA_FLOAT: return FormatDecimals(L"%.3f", m_number);
    case TAGDATA_DURATION: return DurationText(m_number);
    case TAGDATA_LENGTH: return LengthText(m_number);
    case TAGDATA_RESOLUTION: return FormatDecimals(L"%f dpi", m_number);
    case TAGDATA_DATE: return GetFileDateString(m_date, true, true, false);
    case TAGDATA_STRINGARRAY: return ListText(m_strings, L"%s ; ");
    case TAGDATA_UINTARRAY: return ListText(m_uints, L"%u; ");
    // The list is stored unsigned; the copy turns 0xFFFFFFFF back into -1 before it is formatted.
    case TAGDATA_INTARRAY: return ListText(std::vector<int32_t>(m_uints.begin(), m_uints.end()), L"%d; ");
    case TAGDATA_FLOATARRAY: return ShowDecimals(ListText(m_floats, L"%f; "));
    case TAGDATA_CUSTOMINFO: {
        uint32_t size = 0;
        const auto* bytes = static_cast<const unsigned char*>(GetCustomInfo(size));
        CString text;
        // Gives one character for each byte, with a blank for all outside visible ASCII. Text that
        // ConvertText stored as UTF-8 thus loses its accents: "é" comes back as two blanks.
        for (uint32_t i = 0; i < size; i++) text += bytes[i] > ' ' && bytes[i] < 0x7F ? wchar_t(bytes[i]) : L' ';
        return text;
    }
    default: return m_text;
    }
}
