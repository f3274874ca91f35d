/*
 * Holds the table of tag parameters and takes nested parameter lists apart. The table says which
 * value type each parameter accepts and yields; the menu builder reads it to offer choices, and
 * CTagValue to check a step before converting.
 */
#include "zortools/foundation/tags/TagParameters.h"

#include "zortools/foundation/tags/TagValue.h"
#include "zortools/foundation/tags/Texts.h"

namespace {

// File name rows that yield a file name need this flag: their result takes the same parameters
// again, so the menu's recursion would never end.
constexpr uint32_t Final(_TAGDATA_INFO type) { return uint32_t(type) | TAGFLAG_FINAL; }
constexpr uint32_t kFileDate = uint32_t(TAGDATA_DATE) | TAGFLAG_NOEXPANDWRITABLE;

// Names must be unique across all types, since the lookup goes by name alone. A result type must
// agree with what CTagValue::HandleParameters produces for that name.
constexpr _TagParametersList kParameters[] = {
    {L"fullpath", TAGDATA_FILENAME, Final(TAGDATA_FILENAME), TEXT_TAG_FULL_PATH, TEXT_TAG_FULL_PATH_EXAMPLE},
    {L"ext", TAGDATA_FILENAME, Final(TAGDATA_FILENAME), TEXT_TAG_EXTENSION, TEXT_TAG_EXTENSION_EXAMPLE},
    {L"kind", TAGDATA_FILENAME, Final(TAGDATA_TEXT) | TAGFLAG_NOCOMPARE, TEXT_TAG_KIND, TEXT_TAG_KIND_EXAMPLE},
    {L"path", TAGDATA_FILENAME, Final(TAGDATA_FILENAME), TEXT_TAG_PATH, TEXT_TAG_PATH_EXAMPLE},
    {L"size", TAGDATA_FILENAME, Final(TAGDATA_FILESIZE), TEXT_TAG_SIZE},
    {L"shortname", TAGDATA_FILENAME, Final(TAGDATA_FILENAME), TEXT_TAG_PLAIN_NAME, TEXT_TAG_PLAIN_NAME_EXAMPLE},
    {L"name", TAGDATA_FILENAME, Final(TAGDATA_FILENAME), TEXT_TAG_FILE_NAME, TEXT_TAG_FILE_NAME_EXAMPLE},
    {L"topdir", TAGDATA_FILENAME, Final(TAGDATA_FILENAME), TEXT_TAG_DIRECTORY, TEXT_TAG_DIRECTORY_EXAMPLE},
    {L"root", TAGDATA_FILENAME, Final(TAGDATA_FILENAME), TEXT_TAG_ROOT, TEXT_TAG_ROOT_EXAMPLE},
    {L"createdate", TAGDATA_FILENAME, kFileDate, TEXT_TAG_CREATION_DATE},
    {L"lastwritedate", TAGDATA_FILENAME, kFileDate, TEXT_TAG_MODIFIED_DATE},
    {L"d", TAGDATA_DATE, Final(TAGDATA_TEXT), TEXT_TAG_DATE_FORMAT},
    {L"h", TAGDATA_DATE, Final(TAGDATA_TEXT), TEXT_TAG_TIME_FORMAT},
    {L"d+h", TAGDATA_DATE, Final(TAGDATA_TEXT), TEXT_TAG_DATE_TIME_FORMAT},
    {L"d+t", TAGDATA_DATE, Final(TAGDATA_TEXT), TEXT_TAG_LONG_DATE_FORMAT},
    {L"d+h+t", TAGDATA_DATE, Final(TAGDATA_TEXT), TEXT_TAG_LONG_DATE_TIME_FORMAT},
};

}

std::span<const _TagParametersList> GetTagParameters() { return kParameters; }

const _TagParametersList* FindTagParameter(const CString& name) {
    for (const _TagParametersList& parameter : kParameters)
        if (name == parameter.name) return &parameter;
    return nullptr;
}

// Each opening parenthesis is paired with the last closing one still unused, so "(a(b)" gives only
// a. Text before the first parenthesis is skipped: "<x(a)>" gives a.
std::vector<CString> SplitTagParameters(std::wstring_view text) {
    std::vector<CString> names;
    size_t left = text.find(L'('), right = text.rfind(L')');
    while (left != text.npos && right != text.npos && left < right) {
        const size_t next = text.find(L'(', left + 1);
        names.push_back(text.substr(left + 1, std::min(next, right) - left - 1));
        left = next;
        right = text.rfind(L')', right - 1);
    }
    return names;
}
