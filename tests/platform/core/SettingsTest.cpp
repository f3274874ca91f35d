/*
 * Checks that settings survive in a file shared by several CSettings objects. Each test gets its
 * own temporary folder, writes through one object and often reads through another on the same
 * path, so that the answer has to come from the file and not from memory. Keys behave like folders
 * whose names ignore case, and a damaged file is copied aside when a value is next written, not
 * when it is read.
 */
#include "platform/core/Settings.h"
#include "tests/TemporaryFolder.h"

#include <gtest/gtest.h>
#include <thread>

namespace {

class SettingsTest : public testing::Test {
protected:
    // Must be declared before path, whose initializer uses it.
    TemporaryFolder folder;
    const CString path = folder.File("sub/settings.ini");
};

TEST_F(SettingsTest, KeepsEveryKindOfValueForTheNextProcess) {
    // Covers quotes, backslashes, line breaks and a lone surrogate, which the file has to keep
    // apart from its own syntax, and a value that holds nothing yet still counts as present.
    const std::vector<std::pair<CString, SettingValue>> values = {
        {L"number", 4294967295u},
        {L"text", CString(L"C:\\new \"folder\"\n\r[x] = # é\xDCFF")},
        {L"empty", CString()},
        {L"bytes", std::vector{std::byte(0), std::byte(0xAB)}},
        {L"a \"mark\" = \\", std::monostate()},
    };
    CSettings written(path);
    for (const auto& [name, value] : values) ASSERT_TRUE(written.SetValue(L"Software\\Maker", name, value));
    CSettings read(path);
    // Case, the kind of slash and a slash at the end make no difference to the key.
    for (const auto& [name, value] : values) EXPECT_EQ(read.GetValue(L"software/maker/", name), value) << ToUtf8(name);
    EXPECT_EQ(read.GetValueNames(L"Software/Maker").size(), values.size());
    EXPECT_FALSE(read.GetValue(L"Software/Maker", L"missing"));
}

TEST_F(SettingsTest, KeysAreFolders) {
    CSettings settings(path);
    settings.SetValue(L"A/B/C", L"x", 1u);
    settings.SetValue(L"A/BC", L"x", 1u);
    EXPECT_TRUE(settings.CreateKey(L"A/b/D"));
    // Never created by itself: A exists because keys below it do.
    EXPECT_TRUE(settings.HasKey(L"a"));
    EXPECT_FALSE(settings.HasKey(L"A/B/C/D"));
    EXPECT_EQ(settings.GetSubKeys(L"A"), (CStringArray{L"B", L"BC"}));
    EXPECT_EQ(settings.GetSubKeys(L""), CStringArray{L"A"});
    EXPECT_TRUE(settings.RemoveKey(L"A/B"));
    EXPECT_FALSE(settings.RemoveKey(L"A/B"));
    EXPECT_TRUE(settings.CreateKey(L"two\nlines"));
    EXPECT_TRUE(CSettings(path).RemoveKey(L"two\nlines")) << "by the name that it was given";
    // Removing A/B took C and D along, but A/BC only shares its first letters and stays.
    EXPECT_EQ(settings.GetSubKeys(L"A"), CStringArray{L"BC"});
    EXPECT_TRUE(settings.RemoveValue(L"A/BC", L"X"));
    EXPECT_FALSE(settings.RemoveValue(L"A/BC", L"X"));
}

TEST_F(SettingsTest, SetsADamagedFileAside) {
    const std::string damaged = "[Key]\n\"good\" = 7\n\"bad\" = \"no end\n\x01\x02\n\"odd\" = bytes 0ax";
    folder.Write("sub/settings.ini", damaged);
    // Occupies the first backup name, so the damaged text has to go to .damaged1.
    folder.Write("sub/settings.ini.damaged", "earlier");
    CSettings settings(path);
    EXPECT_EQ(settings.GetValue(L"Key", L"good"), SettingValue(7u));
    EXPECT_FALSE(settings.GetValue(L"Key", L"bad"));
    EXPECT_EQ(folder.Read("sub/settings.ini"), damaged) << "reading changes nothing";
    EXPECT_TRUE(settings.SetValue(L"Key", L"new", 8u));
    EXPECT_EQ(folder.Read("sub/settings.ini.damaged"), "earlier");
    EXPECT_EQ(folder.Read("sub/settings.ini.damaged1"), damaged);
    CSettings again(path);
    // The readable entry was carried over into the new file along with the new value.
    EXPECT_EQ(again.GetValue(L"Key", L"good"), SettingValue(7u));
    EXPECT_EQ(again.GetValue(L"Key", L"new"), SettingValue(8u));
}

TEST_F(SettingsTest, TakesAFileThatAnEditorSavedForSound) {
    // Comments, blank lines and CRLF endings are no damage, so no backup may appear.
    folder.Write("sub/settings.ini", "# mine\r\n\r\n[Key]\r\n\"x\" = \"a\"\r\n");
    EXPECT_TRUE(CSettings(path).SetValue(L"Key", L"y", 1u));
    EXPECT_EQ(CSettings(path).GetValue(L"Key", L"x"), SettingValue(CString(L"a")));
    EXPECT_FALSE(exists(folder.Path() / "sub/settings.ini.damaged"));
}

TEST_F(SettingsTest, ChangesOfOthersAreNeitherLostNorMissed) {
    constexpr int kProcesses = 4, kValues = 20;
    std::vector<std::thread> threads;
    for (int p = 0; p < kProcesses; p++) {
        // Every thread has its own CSettings, as a separate process would; p is captured by value
        // because the loop goes on changing it.
        threads.emplace_back([&, p] {
            CSettings settings(path);
            for (uint32_t i = 0; i < kValues; i++)
                settings.SetValue(L"Key", L"v" + CString(wchar_t(L'a' + p), int(i) + 1), i);
        });
    }
    for (auto& thread : threads) thread.join();
    CSettings settings(path);
    // The names are v and a letter repeated i + 1 times, from va to v with twenty d, so all 80
    // differ and a lost write lowers the count.
    EXPECT_EQ(settings.GetValueNames(L"Key").GetSize(), kProcesses * kValues);
    // Changes the file behind the back of settings, which has already read it and must notice.
    CSettings(path).SetValue(L"Key", L"va", 99u);
    EXPECT_EQ(settings.GetValue(L"Key", L"va"), SettingValue(99u));
}

TEST_F(SettingsTest, ReportsWhatCannotBeSaved) {
    folder.Write("sub/settings.ini", "");
    CSettings settings(path + L"/settings.ini"); // below a file
    EXPECT_FALSE(settings.SetValue(L"Key", L"x", 1u));
    // The value that could not be saved must not linger in memory either.
    EXPECT_FALSE(settings.GetValue(L"Key", L"x"));
}

}
