/*
 * Checks the loading, ordering, refusal and release of parser plugins with real library files.
 * Tests copy a built plugin, whole or altered, into a temporary plugin folder and register what is
 * found there. Extensions then lead to parser classes, which CTestIo tries in turn on a text.
 * Registered formats and the plugin folder are state of the process, so the fixture sets them anew
 * before each test.
 */
#include "zortools/foundation/io/PluginLoader.h"
#include "tests/TemporaryFolder.h"
#include "tests/plugin/Plugin.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"

#include "platform/core/Prompt.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

/// Reads a file as the front ends do: each parser of its extension in turn.
class CTestIo : public CFileIo {
public:
    explicit CTestIo(const CString& file)
        : CFileIo(CFileNameSpec(file, 0), FILE_PARSER_LOADING | FILE_PARSER_DEFAULT_OPTIONS) {}
    // Notes each class before trying it. A missing parser sets no error here, so the one left by
    // InitParser can still be read; a parser that refuses the text leaves IO_BAD_FORMAT. Ends once
    // a parser accepts or none is left.
    bool Read(const std::string& text) {
        for (;; TryNextParser()) {
            tried.push_back(GetClass());
            auto* parser = dynamic_cast<CTestParser*>(InitParser());
            if (parser && parser->Read(text)) return true;
            if (parser) SetIoError(IO_BAD_FORMAT);
            if (!CanTryAnotherParser()) return false;
        }
    }
    std::vector<unsigned> tried;
};

class PluginLoader : public testing::Test {
protected:
    PluginLoader() {
        // Cleared so that Ran tells about this test and not an earlier one.
        unsetenv("TEST_PLUGIN_LOADED");
        fileReleaseRegisteredFiles();
        SetPluginsDirectory(m_folder.File("plugins/"));
        SetPromptHook([this](const Prompt& prompt) {
            m_messages.push_back(ToUtf8(prompt.caption + L": " + prompt.text));
            return IDOK;
        });
    }
    // The hook holds this and must not outlive it.
    ~PluginLoader() override { SetPromptHook({}); }

    static std::string Plugin() {
        std::ifstream in(TEST_PLUGIN, std::ios::binary);
        return {std::istreambuf_iterator<char>(in), {}};
    }
    static bool Ran() { return getenv("TEST_PLUGIN_LOADED"); }

    TemporaryFolder m_folder;
    std::vector<std::string> m_messages;
};

}

TEST_F(PluginLoader, OffersAFileToEveryParserOfItsExtensionInOrder) {
    m_folder.Write("plugins/words.so", Plugin());
    RegisterIOPlugins(FILE_3D);
    EXPECT_EQ(fileGetClass(L"a.ONE"), "WRD1"_4cc);
    EXPECT_EQ(fileGetClass(L"a.pict"), 0u) << "not of the kind asked for";

    CTestIo io(L"text.word");
    // The third parser is the one that accepts this text, so the two before it are tried and
    // refuse it first.
    EXPECT_TRUE(io.Read("second thoughts"));
    EXPECT_THAT(io.tried, ElementsAre("WRD0"_4cc, "WRD1"_4cc, "WRD2"_4cc));

    CTestIo unreadable(L"text.word");
    EXPECT_FALSE(unreadable.Read("third"));
    EXPECT_EQ(unreadable.GetIoErrorTxt(), L"Bad file format");

    CTestIo unknown(L"text.nothing");
    EXPECT_FALSE(unknown.Read("first"));
    EXPECT_EQ(unknown.GetIoErrorTxt(), L"Unknown file type");
    EXPECT_THAT(m_messages, IsEmpty());
}

TEST_F(PluginLoader, RunsNothingOfAPluginForAnotherRelease) {
    std::string plugin = Plugin();
    const std::string release = ZORTOOLS_PLUGIN_MARK ZORTOOLS_RELEASE;
    // Three characters replace three others, so the library keeps its size and layout. The release
    // has to be found without running the plugin, which Ran checks below.
    plugin.replace(plugin.find(release) + release.size() - 3, 3, "4.2");
    m_folder.Write("plugins/old.so", plugin);
    RegisterIOPlugins(FILE_3D);
    RegisterIOPlugins(FILE_3D);
    EXPECT_THAT(m_messages, ElementsAre(AllOf(HasSubstr("release 4.2.\n"), HasSubstr("release 5.0.")))) << "told once";
    EXPECT_FALSE(Ran());
    EXPECT_EQ(fileGetClass(L"a.word"), 0u);
}

TEST_F(PluginLoader, SkipsWhatIsBrokenAndGoesOn) {
    const std::string plugin = Plugin();
    m_folder.Write("plugins/a-cut.so", plugin.substr(0, plugin.size() / 2));
    // Written out of order, while the messages come sorted by name; words.so follows the broken
    // ones and must still load.
    m_folder.Write("plugins/c-cut.so", plugin.substr(0, plugin.size() - 100));
    m_folder.Write("plugins/b-text.so", "no library at all");
    m_folder.Write("plugins/words.so", plugin);
    RegisterIOPlugins(FILE_3D);
    EXPECT_EQ(fileGetClass(L"a.word"), "WRD0"_4cc);
    EXPECT_THAT(m_messages, ElementsAre(HasSubstr("a-cut.so"), HasSubstr("b-text.so"), HasSubstr("c-cut.so")));
    _DllInfo info;
    EXPECT_FALSE(LoadPlugin(m_folder.File("plugins/words.so"), L"InitBitmapParser", info));
}

TEST_F(PluginLoader, ReleasesAPluginWithItsLastLoad) {
    m_folder.Write("plugins/words.so", Plugin());
    RegisterIOPlugins(FILE_3D);
    // Two registrations need two releases: the first one for FILE_3D leaves the parsers usable,
    // and the one for FILE_IMAGE does not count against them.
    RegisterIOPlugins(FILE_3D);
    FreeIOPlugins(FILE_IMAGE);
    FreeIOPlugins(FILE_3D);
    EXPECT_TRUE(CTestIo(L"text.word").Read("first"));
    FreeIOPlugins(FILE_3D);
    EXPECT_EQ(fileGetClass(L"a.word"), 0u) << "no format points into code that is gone";

    const CString path = m_folder.File("plugins/words.so");
    _DllInfo info;
    ASSERT_TRUE(LoadPlugin(path, L"Init3DParser", info));
    // Released with true, the path is refused afterwards, with no entry and no message.
    FreePlugin(info.module, L"Init3DParser", true);
    EXPECT_FALSE(LoadPlugin(path, L"Init3DParser", info));
    EXPECT_EQ(info.entry, nullptr);
    EXPECT_THAT(m_messages, IsEmpty());
}

TEST_F(PluginLoader, FindsItsFolder) {
    // A folder not called plugins is replaced by its sibling of that name; one so called, in any
    // case, is kept.
    SetPluginsDirectory(L"/opt/tool/program");
    EXPECT_EQ(GetPluginsDirectory(), L"/opt/tool/plugins/");
    SetPluginsDirectory(L"/opt/Plugins/");
    EXPECT_EQ(GetPluginsDirectory(), L"/opt/Plugins/");
}

// The last one: the filter stays for the life of the process.
TEST_F(PluginLoader, RegistersOnlyWantedClasses) {
    m_folder.Write("plugins/words.so", Plugin());
    EXPECT_EQ(FilterPlugins("WRD2"_4cc), 1);
    RegisterIOPlugins(FILE_3D);
    // WRD0 would come first for this extension and WRD1 would serve "one"; the filter leaves both
    // out.
    EXPECT_EQ(fileGetClass(L"a.word"), "WRD2"_4cc);
    EXPECT_EQ(fileGetClass(L"a.one"), 0u);
}
