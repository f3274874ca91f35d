/*
 * Registers file types in one call and hands out parsers in others, both through Init3DParser().
 * Three of the types share the extension ".word", so the extension alone cannot tell them apart. A
 * CWordParser then accepts a text by the word at its start.
 */
#include "tests/plugin/Plugin.h"

#include "platform/core/Array.h"
#include "zortools/foundation/filetypes/FileExt.h"

#include <cstdlib>

DECLARE_ZORTOOLS_PLUGIN();

namespace {

// The test looks for this to learn that code of the plug-in ran.
const int loaded = setenv("TEST_PLUGIN_LOADED", "1", 1);

/// Reads files that begin with its word.
class CWordParser : public CTestParser {
public:
    CWordParser(CFileIo& io, std::string word) : CTestParser(io), m_word(std::move(word)) {}
    // Compares the beginning only, with regard to case: "firstly" passes for "first", "First" does
    // not.
    bool Read(const std::string& text) override { return text.starts_with(m_word); }

private:
    const std::string m_word;
};

}

extern "C" int Init3DParser(IoPluginMode mode, void* data) {
    constexpr unsigned properties = FILE_3D | FILE_READABLE | FILE_WRITABLE;
    if (mode == IO_PLUGIN_LIST) {
        auto& types = *static_cast<CArray<CFileExt>*>(data);
        types.Add({L"First words", L".word|.one", "WRD1"_4cc, properties, FILE_BY_PLUGIN, FILE_BY_PLUGIN});
        types.Add({L"Second words", L".word", "WRD2"_4cc, properties, FILE_BY_PLUGIN, FILE_BY_PLUGIN});
        types.Add(
            {L"Preferred words", L".word", "WRD0"_4cc, properties | FILE_PREFERRED, FILE_BY_PLUGIN, FILE_BY_PLUGIN});
        // This type is a picture among models and can be read but not written.
        types.Add({L"Pictures", L".pict", "PICT"_4cc, FILE_IMAGE | FILE_READABLE, FILE_BY_PLUGIN, FILE_BY_NOBODY});
        return 1;
    }
    auto& request = *static_cast<IoParserRequest*>(data);
    // For a class other than these two, request.parser stays as the caller left it, though the
    // result is still 1.
    if (request.fileClass == "WRD1"_4cc) request.parser = new CWordParser(*request.io, "first");
    if (request.fileClass == "WRD2"_4cc) request.parser = new CWordParser(*request.io, "second");
    return 1; // the preferred format never gets a parser
}
