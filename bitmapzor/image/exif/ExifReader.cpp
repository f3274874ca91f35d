/*
 * Fills the attributes of an image from Exif data, by two ways that share no state.
 * ReadExifAttributes has the entries of a segment visited, lets Decode turn each wanted one into a
 * tag value, and stores it under the tag's attribute code. SetExifAttributeFromProperty starts
 * from a name and a text instead, and finds the attribute and its kind in the attribute table. The
 * first way relies on the picture's entries being visited before those of the thumbnail.
 */
#include "bitmapzor/image/exif/ExifReader.h"

#include "bitmapzor/image/exif/ExifDirectory.h"
#include "bitmapzor/image/layers/LayerBitmap.h"
#include "platform/core/ByteReader.h"
#include "platform/core/Words.h"

#include <set>
#include <strings.h>

namespace {

CString DecodeAscii(std::string_view bytes) {
    std::string text(bytes.substr(0, bytes.find('\0')));
    // The character is taken as unsigned, since bytes from 0x80 on could otherwise be negative and
    // would count as control characters.
    std::ranges::replace_if(
        text, [](unsigned char c) { return c < ' ' || c == 0x7F; }, ' ');
    return FromNarrowText(text);
}

// The result has 64 bits so that it holds the whole range of both Long and SLong.
int64_t ReadInteger(CByteReader& in, ExifType type) {
    switch (type) {
    case ExifType::SByte: return in.Read<int8_t>();
    case ExifType::Short: return in.U16();
    case ExifType::SShort: return in.I16();
    case ExifType::Long: return in.U32();
    case ExifType::SLong: return in.I32();
    default: return in.U8();
    }
}

float ReadReal(CByteReader& in, ExifType type) {
    if (type == ExifType::Float) return in.F32();
    if (type == ExifType::Double) return float(in.F64());
    const ExifType part = type == ExifType::Rational ? ExifType::Long : ExifType::SLong;
    // The numerator is read in a statement of its own because each read moves the reader on, and
    // C++ does not fix which side of a division is evaluated first. A zero denominator gives
    // infinity or NaN, which the text form shows as unknown.
    const auto numerator = double(ReadInteger(in, part));
    return float(numerator / double(ReadInteger(in, part)));
}

CTagValue Decode(ExifEntry entry) {
    using enum ExifType;
    // These are numbers, though the standard leaves their type undefined.
    const bool isOneByte = entry.tag == ExifTag::FileSource || entry.tag == ExifTag::SceneType;
    if (entry.type == Undefined && (isOneByte || entry.tag == ExifTag::ComponentsConfiguration)) {
        entry.type = Byte;
        // With a longer count the value would become a list instead of a single number.
        if (isOneByte) entry.count = std::min(entry.count, 1u);
    }
    CTagValue value;
    CByteReader in(entry.value, entry.order);
    switch (entry.type) {
    case None:
    case Ascii: value.SetText(DecodeAscii(in.Text(in.Size()))); break;
    case Undefined:
        if (in.Size() > 0) value.SetCustomInfo(entry.value.data(), uint32_t(in.Size()));
        break;
    case Rational:
    case SRational:
    case Float:
    case Double:
        if (entry.count == 1)
            value.SetFloat(ReadReal(in, entry.type));
        else
            while (in.BytesLeft()) value.AddFloat(ReadReal(in, entry.type));
        break;
    default: {
        const bool isSigned = entry.type == SByte || entry.type == SShort || entry.type == SLong;
        for (uint32_t i = 0; i < entry.count; i++) {
            // A count of 1 gives a single value, any higher count a list. Lists of Short are kept
            // as signed numbers, which 65535 still fits; lists of Long are not, as 4294967295
            // would not fit.
            const int64_t number = ReadInteger(in, entry.type);
            if (entry.count == 1)
                isSigned ? value.SetInt(int32_t(number)) : value.SetUInt(uint32_t(number));
            else
                isSigned || entry.type == Short ? value.AddInt(int32_t(number)) : value.AddUInt(uint32_t(number));
        }
    }
    }
    return value;
}

constexpr bool IsBetweenNumbers(char c) { return c == ',' || IsAsciiSpace(c); }

/// Numbers as ImageMagick's properties tell them: "1/250", or "8, 8, 8" for a list.
CTagValue ReadNumbers(std::string_view text, unsigned kind) {
    CTagValue value;
    CWordReader<IsBetweenNumbers> words(text);
    for (std::string_view word = words.NextWord(); !word.empty(); word = words.NextWord()) {
        double number, divisor = 1;
        if (!ParseLeadingNumber(word, number)) continue;
        if (const size_t slash = word.find('/'); slash != word.npos)
            ParseLeadingNumber(word.substr(slash + 1), divisor);
        // A single value ends at the first number found: "1/250" is parsed as 1 with the divisor
        // 250 and gives 0.004. Words that do not start with a number are passed over.
        if (kind == TAGDATA_FLOAT) return value.SetFloat(float(number / divisor)), value;
        kind == TAGDATA_FLOATARRAY ? value.AddFloat(float(number / divisor)) : value.AddUInt(ToInt<uint32_t>(number));
    }
    return value;
}

}

bool ReadExifAttributes(CLayerBitmap& image, const void* segment, uint64_t length) {
    std::set<ExifTag> ofPicture;
    return VisitExifEntries({static_cast<const std::byte*>(segment), length}, [&](const ExifEntry& entry) {
        if (!FindAttribute(ExifAttribute(entry.tag)) || (entry.ofThumbnail && ofPicture.contains(entry.tag))) return;
        // Noted before decoding, so a tag of the picture hides the thumbnail's even when its own
        // value turns out empty.
        if (!entry.ofThumbnail) ofPicture.insert(entry.tag);
        if (const CTagValue value = Decode(entry); !value.IsEmpty())
            image.SetImageAttribute(ExifAttribute(entry.tag), value);
    });
}

bool SetExifAttributeFromProperty(CLayerBitmap* image, const char* name, const char* text) {
    if (!image) return false;
    const auto table = GetAttributeTable();
    const auto row =
        std::find_if(table.rbegin(), table.rend(), [&](const _AttributeInfo& row) { // of twins, the later one
            return (row.flags & ATTRIBUTE_IS_EXIF) && strcasecmp(row.name, name) == 0;
        });
    if (row == table.rend()) return false;
    const unsigned kind = row->GetValueType() & TAGDATA_BASE_MASK;
    CTagValue value;
    // These three kinds are parsed here; any other kind gets the text itself.
    if (kind == TAGDATA_FLOAT || kind == TAGDATA_FLOATARRAY || kind == TAGDATA_UINTARRAY)
        value = ReadNumbers(text, kind);
    else
        value.SetText(FromNarrowText(text));
    image->SetImageAttribute(row->id, value);
    return true;
}
