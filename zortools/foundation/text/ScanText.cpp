/*
 * Walks the pattern and the text side by side and stops at the first mismatch, keeping the fields
 * read so far. ReadField picks the way to read from the target's type, not from the pattern's
 * letter, and signals failure by not advancing.
 */
#include "zortools/foundation/text/ScanText.h"

#include "platform/core/Words.h"

#include <algorithm>

namespace {

/// Returns the place behind the field, `first` when there is none.
const char* ReadField(const char* first, const char* last, const ScanField& field) {
    if (CString* const* word = std::get_if<CString*>(&field)) {
        const char* end = std::find_if(first, last, IsAsciiSpace);
        **word = FromUtf8({first, end});
        return end;
    }
    return std::visit(
        [&](auto* target) {
            // Words were handled above; this branch only lets the visitor compile for them.
            if constexpr (std::is_same_v<decltype(target), CString*>)
                return first;
            else
                return ParseNumber(first, last, *target);
        },
        field);
}

}

ScanResult ScanText(std::string_view text, std::string_view format, std::initializer_list<ScanField> fields) {
    ScanResult result;
    const char* const end = text.data() + text.size();
    const char* at = text.data();
    auto field = fields.begin();
    for (size_t i = 0; i < format.size(); i++) {
        const bool isField = format[i] == '%' && !format.substr(i).starts_with("%%");
        if (isField || IsAsciiSpace(format[i])) at = std::find_if_not(at, end, IsAsciiSpace);
        if (IsAsciiSpace(format[i])) continue;
        if (at == end) {
            // With "%d:%d", an empty text gives −1 and "10" gives 1.
            if (result.fields == 0) result.fields = -1;
            break;
        }
        if (!isField) {
            if (*at != format[i]) break;
            at++;
            i += format[i] == '%';
            continue;
        }
        if (field == fields.end()) break;
        const char* next = ReadField(at, end, *field++);
        if (next == at) break;
        at = next;
        result.fields++;
        // Width and size are skipped, not applied: in "%I64d" this lands on the "d", and the loop
        // steps past it.
        i = std::min(format.find_first_not_of("0123456789lhI", i + 1), format.size()); // the conversion's letter
    }
    result.consumed = static_cast<size_t>(at - text.data());
    // A text shorter than 16 bytes therefore always sets this, even when everything matched.
    result.reachedEnd = end - at < 16; // a number cut there leaves its exponent's start, for example
    return result;
}
