/*
 * Turns the text of one field into a `CVrmlValue`, and finds the node behind a USE. The kind of
 * the field's type decides which reader runs and which list of the value it fills. Types that may
 * be lists pass through `ReadEach`, which repeats the reader of a single value up to the closing
 * bracket. Any failure throws, so a half-read value never reaches the caller.
 */
#include "formats/formatpack/vrml/syntax/VrmlFields.h"

#include "3dzor/scene/io/3DParser.h"

namespace {

// Keeps references to its arguments and gives its value away at the end, so an object serves for
// one `Read` within one call.
class CValueReader {
public:
    CValueReader(CVrmlTokenizer& text, const CVrmlField& field, std::string_view name)
        : m_text(text), m_field(field), m_name(name) {}

    CVrmlValue Read();

private:
    // Appends, so lists are flat: two values of SFVec3f become six reals. On failure the numbers
    // read so far stay in the list, which does no harm since `ReadEach` then throws.
    template <class Number> bool ReadNumbers(CLargeArray<Number>& numbers, int count) {
        for (Number number; count > 0; count--) {
            if (!m_text.ReadNumber(number)) return false;
            numbers.push_back(number);
        }
        return true;
    }
    /// One value or, for a list, any number of them in brackets.
    template <class ReadOne> void ReadEach(const ReadOne& readOne);
    bool ReadBool();
    void AddName(std::string_view name, VrmlText unknown);
    void ReadBitMask();
    bool ReadImage();

    // The line in the message is that of the present place in the text, so this has to be called
    // before anything more is read.
    template <class... Arguments> [[noreturn]] void Fail(VrmlText reason, const Arguments&... arguments) const {
        throw CVrmlError{
            m_text.AddLine(FormatString(reason, arguments...) + L". " + FormatString(VRML_BAD_FIELD, m_name))};
    }

    CVrmlTokenizer& m_text;
    const CVrmlField& m_field;
    std::string_view m_name;
    CVrmlValue m_value;
};

// A list type without a bracket takes exactly one value, and "[]" gives an empty list without a
// call of `readOne`.
template <class ReadOne> void CValueReader::ReadEach(const ReadOne& readOne) {
    constexpr size_t kValuesBetweenPolls = 1 << 16;
    if (!m_field.type->IsList() || !m_text.Take('[')) {
        if (!readOne()) m_text.Fail(VRML_BAD_FIELD, m_name);
        return;
    }
    for (size_t count = 1; !m_text.Take(']'); count++) {
        // After a good value the text must go on, for the closing bracket is still due.
        if (!readOne() || m_text.IsAtEnd()) Fail(VRML_BAD_LIST_VALUE, count);
        // VRML 1.0 wants a comma between values and allows one before the bracket: in "[1, 2,]"
        // the comma after 2 is taken here and the bracket by the loop. "[1 2]" fails after value
        // 1. VRML97 treats commas as blanks.
        if (m_text.GetVersion() == VRML_1 && !m_text.Take(',') && !m_text.IsAt(']'))
            Fail(VRML_BAD_LIST_SEPARATOR, m_text.ShowNextCharacter(), count);
        if (count % kValuesBetweenPolls == 0) ThrowIfCancelled();
    }
}

// The number is tried first, because `ReadWord` gives nothing where a digit stands.
bool CValueReader::ReadBool() {
    if (int32_t number; m_text.ReadNumber(number)) {
        if (number != 0 && number != 1) Fail(VRML_BAD_BOOL_NUMBER, number);
        return number;
    }
    const std::string_view word = m_text.ReadWord();
    if (word != "TRUE" && word != "FALSE") Fail(VRML_BAD_BOOL_WORD, word);
    return word == "TRUE";
}

void CValueReader::AddName(std::string_view name, VrmlText unknown) {
    const bool isKnown = m_field.names.empty() || m_field.names.find(' ' + std::string(name) + ' ') != name.npos;
    // The empty name needs its own test, since a field without a list of names accepts any other.
    if (name.empty() || !isKnown) Fail(unknown, name);
    m_value.strings.emplace_back(name);
}

// Takes a single name or several as in "(SIDES | TOP)". The names are kept as strings and not
// joined to bits.
void CValueReader::ReadBitMask() {
    if (!m_text.Take('(')) return AddName(m_text.ReadWord(), VRML_UNKNOWN_BIT);
    do {
        // An empty place is passed, so "()" gives no names. A wrong character also reads as an
        // empty word, but is then caught as a bad separator below.
        if (const std::string_view name = m_text.ReadWord(); !name.empty()) AddName(name, VRML_UNKNOWN_BIT);
    } while (m_text.Take('|'));
    if (m_text.IsAtEnd()) Fail(VRML_OPEN_MASK);
    if (!m_text.Take(')')) Fail(VRML_BAD_MASK_SEPARATOR, m_text.ShowNextCharacter());
}

/// Scenes have no place for the pixels, so they are only passed.
bool CValueReader::ReadImage() {
    // The minimum may only be taken after a successful read, as it is undefined for an empty
    // range.
    if (!ReadNumbers(m_value.integers, 3) || std::ranges::min(m_value.integers) < 0) return false;
    // One number stands for each pixel, however many components it has. The product needs 64 bits:
    // 65536 by 65536 would overflow 32.
    for (int64_t left = int64_t(m_value.integers[0]) * m_value.integers[1]; left > 0; left--)
        if (int32_t pixel; !m_text.ReadNumber(pixel)) return false;
    return true;
}

CVrmlValue CValueReader::Read() {
    const int numbers = m_field.type->numbers;
    switch (m_field.type->kind) {
    case CVrmlType::REAL: ReadEach([&] { return ReadNumbers(m_value.reals, numbers); }); break;
    case CVrmlType::INTEGER: ReadEach([&] { return ReadNumbers(m_value.integers, 1); }); break;
    case CVrmlType::UNSIGNED:
        // The sign is refused beforehand because the numbers go into a signed list, where -1 would
        // pass.
        ReadEach([&] { return !m_text.IsAt('+') && !m_text.IsAt('-') && ReadNumbers(m_value.integers, 1); });
        break;
    case CVrmlType::STRING: ReadEach([&] { return m_text.ReadString(m_value.strings.emplace_back()); }); break;
    case CVrmlType::IMAGE: ReadEach([&] { return ReadImage(); }); break;
    case CVrmlType::BOOL: m_value.integers.push_back(ReadBool()); break;
    case CVrmlType::ENUM: AddName(m_text.ReadWord(), VRML_UNKNOWN_ENUM); break;
    case CVrmlType::BIT_MASK: ReadBitMask(); break;
    // Nodes are left unread in the text, and the value stays empty.
    case CVrmlType::NODE: break;
    }
    // A member is not moved by a plain return, which would copy long lists.
    return std::move(m_value);
}

}

CVrmlValue ReadVrmlValue(CVrmlTokenizer& text, const CVrmlField& field, std::string_view name) {
    return CValueReader(text, field, name).Read();
}

const CVrmlNode* ReadVrmlReference(CVrmlTokenizer& text, const CVrmlReferences& known) {
    const std::string name = text.ReadName("USE");
    const CVrmlNode* found = GetValueOr(known, name, nullptr);
    if (!found) text.Fail(VRML_UNKNOWN_REFERENCE, FromNarrowText(name));
    // A node that is still being read would contain itself, as in "DEF A Group { children USE A
    // }", and a walk through the scene would not end.
    if (!found->isComplete) text.Fail(VRML_CYCLE, FromNarrowText(name));
    return found;
}
