#include "zortools/foundation/tags/TagParameters.h"

#include "zortools/foundation/tags/TagValue.h"

namespace {

constexpr uint32_t Final(_TAGDATA_INFO type) { return uint32_t(type) | TAGFLAG_FINAL; }
constexpr uint32_t kFileDate = uint32_t(TAGDATA_DATE) | TAGFLAG_NOEXPANDWRITABLE;

constexpr _TagParametersList kParameters[] = {
    {L"fullpath", TAGDATA_FILENAME, Final(TAGDATA_FILENAME), 5309, 5310},
    {L"ext", TAGDATA_FILENAME, Final(TAGDATA_FILENAME), 5307, 5308},
    {L"kind", TAGDATA_FILENAME, Final(TAGDATA_TEXT) | TAGFLAG_NOCOMPARE, 5311, 5312},
    {L"path", TAGDATA_FILENAME, Final(TAGDATA_FILENAME), 5316, 5317},
    {L"size", TAGDATA_FILENAME, Final(TAGDATA_FILESIZE), 5322},
    {L"shortname", TAGDATA_FILENAME, Final(TAGDATA_FILENAME), 5320, 5321},
    {L"name", TAGDATA_FILENAME, Final(TAGDATA_FILENAME), 5314, 5315},
    {L"topdir", TAGDATA_FILENAME, Final(TAGDATA_FILENAME), 5323, 5324},
    {L"root", TAGDATA_FILENAME, Final(TAGDATA_FILENAME), 5318, 5319},
    {L"createdate", TAGDATA_FILENAME, kFileDate, 5306},
    {L"lastwritedate", TAGDATA_FILENAME, kFileDate, 5313},
    {L"d", TAGDATA_DATE, Final(TAGDATA_TEXT), 5300},
    {L"h", TAGDATA_DATE, Final(TAGDATA_TEXT), 5301},
    {L"d+h", TAGDATA_DATE, Final(TAGDATA_TEXT), 5299},
    {L"d+t", TAGDATA_DATE, Final(TAGDATA_TEXT), 5302},
    {L"d+h+t", TAGDATA_DATE, Final(TAGDATA_TEXT), 5303},
};

}

std::span<const _TagParametersList> GetTagParameters() { return kParameters; }

const _TagParametersList* FindTagParameter(const CString& name) {
    for (const _TagParametersList& parameter : kParameters)
        if (name == parameter.name) return &parameter;
    return nullptr;
}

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
