#include "platform/core/Settings.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sstream>
#include <thread>

namespace {

class SettingsTest : public testing::Test {
protected:
    SettingsTest() {
        std::string name = (std::filesystem::temp_directory_path() / "settings-XXXXXX").native();
        folder = mkdtemp(name.data());
        path = folder / "sub" / "settings.ini";
    }
    ~SettingsTest() override { std::filesystem::remove_all(folder); }

    CString Path() const { return FromUtf8(path.native()); }
    static std::string ReadFile(const std::filesystem::path& file) {
        std::ostringstream text;
        text << std::ifstream(file).rdbuf();
        return text.str();
    }
    void WriteFile(const std::string& text) {
        std::filesystem::create_directories(path.parent_path());
        std::ofstream(path) << text;
    }

    std::filesystem::path folder, path;
};

TEST_F(SettingsTest, KeepsEveryKindOfValueForTheNextProcess) {
    const std::vector<std::pair<CString, SettingValue>> values = {
        {L"number", 4294967295u},
        {L"text", CString(L"C:\\new \"folder\"\n\r[x] = # é\xDCFF")},
        {L"empty", CString()},
        {L"bytes", std::vector{std::byte(0), std::byte(0xAB)}},
        {L"a \"mark\" = \\", std::monostate()},
    };
    CSettings written(Path());
    for (const auto& [name, value] : values) ASSERT_TRUE(written.SetValue(L"Software\\Maker", name, value));
    CSettings read(Path());
    for (const auto& [name, value] : values) EXPECT_EQ(read.GetValue(L"software/maker/", name), value) << ToUtf8(name);
    EXPECT_EQ(read.GetValueNames(L"Software/Maker").size(), values.size());
    EXPECT_FALSE(read.GetValue(L"Software/Maker", L"missing"));
}

TEST_F(SettingsTest, KeysAreFolders) {
    CSettings settings(Path());
    settings.SetValue(L"A/B/C", L"x", 1u);
    settings.SetValue(L"A/BC", L"x", 1u);
    EXPECT_TRUE(settings.CreateKey(L"A/b/D"));
    EXPECT_TRUE(settings.HasKey(L"a"));
    EXPECT_FALSE(settings.HasKey(L"A/B/C/D"));
    EXPECT_EQ(settings.GetSubKeys(L"A"), (CStringArray{L"B", L"BC"}));
    EXPECT_EQ(settings.GetSubKeys(L""), CStringArray{L"A"});
    EXPECT_TRUE(settings.RemoveKey(L"A/B"));
    EXPECT_FALSE(settings.RemoveKey(L"A/B"));
    EXPECT_EQ(settings.GetSubKeys(L"A"), CStringArray{L"BC"});
    EXPECT_TRUE(settings.RemoveValue(L"A/BC", L"X"));
    EXPECT_FALSE(settings.RemoveValue(L"A/BC", L"X"));
}

TEST_F(SettingsTest, SetsADamagedFileAside) {
    const std::string damaged = "[Key]\n\"good\" = 7\n\"bad\" = \"no end\n\x01\x02\n\"odd\" = bytes 0ax";
    WriteFile(damaged);
    CSettings settings(Path());
    EXPECT_EQ(settings.GetValue(L"Key", L"good"), SettingValue(7u));
    EXPECT_FALSE(settings.GetValue(L"Key", L"bad"));
    EXPECT_EQ(ReadFile(path), damaged) << "reading changes nothing";
    EXPECT_TRUE(settings.SetValue(L"Key", L"new", 8u));
    EXPECT_EQ(ReadFile(path.native() + ".damaged"), damaged);
    CSettings again(Path());
    EXPECT_EQ(again.GetValue(L"Key", L"good"), SettingValue(7u));
    EXPECT_EQ(again.GetValue(L"Key", L"new"), SettingValue(8u));
}

TEST_F(SettingsTest, ChangesOfOthersAreNeitherLostNorMissed) {
    constexpr int kProcesses = 4, kValues = 20;
    std::vector<std::thread> threads;
    for (int p = 0; p < kProcesses; p++) {
        threads.emplace_back([&, p] {
            CSettings settings(Path());
            for (uint32_t i = 0; i < kValues; i++)
                settings.SetValue(L"Key", L"v" + CString(wchar_t(L'a' + p), int(i) + 1), i);
        });
    }
    for (auto& thread : threads) thread.join();
    CSettings settings(Path());
    EXPECT_EQ(settings.GetValueNames(L"Key").GetSize(), kProcesses * kValues);
    CSettings(Path()).SetValue(L"Key", L"va", 99u);
    EXPECT_EQ(settings.GetValue(L"Key", L"va"), SettingValue(99u));
}

TEST_F(SettingsTest, ReportsWhatCannotBeSaved) {
    WriteFile("");
    CSettings settings(Path() + L"/settings.ini"); // below a file
    EXPECT_FALSE(settings.SetValue(L"Key", L"x", 1u));
    EXPECT_FALSE(settings.GetValue(L"Key", L"x"));
}

}
