/*
 * Checks the tag registry and the menu built from it. MakeTags registers one tag with a callback
 * and two without; a scan then walks a text, copies what is no tag and stops at each registered
 * tag, for which GetDataFromTag fetches the value. Other tests ask about a tag by its text,
 * parameters included, and look up entries in the tree that BuildTagMenu returns.
 */
#include "zortools/foundation/tags/Tags.h"

#include "platform/core/TextTable.h"
#include "zortools/foundation/tags/TagMenu.h"

#include <gtest/gtest.h>
#include <thread>

namespace {

int GiveFileName(const CTagInfo&, CTagValue& value, _TAGDATA_INFO) {
    value.SetFilename(L"/photos/cat.jpg");
    return 1;
}

// The double slash splits a class name into menu levels. Both numbers are used for class 2 below,
// and the tests find its tags under Image, so the name given first counts.
constexpr TextEntry kClassNames[] = {{990001, L"Image//Exif"}, {990002, L"Other//Exif"}};

CTags MakeTags() {
    CTags tags;
    tags.InsertTag(L"<File>", TAGDATA_FILENAME, 1, 1, "File", CTagInfo::kNoClassName, GiveFileName);
    tags.InsertTag(L"<taken>", TAGDATA_DATE, 2, 2, "taken", 990001);
    tags.InsertTag(L"<tone>", uint32_t(TAGDATA_UINT) | TAGFLAG_NOCOMPARE, 2, 3, "Tone", 990002);
    return tags;
}

// Descends one menu level per label and returns null as soon as one is missing. The result points
// into the menu, so it must not be used once that menu is replaced.
const TagMenuEntry* Find(const std::vector<TagMenuEntry>& menu, std::initializer_list<const wchar_t*> path) {
    const TagMenuEntry* entry = nullptr;
    for (const wchar_t* label : path) {
        const auto& level = entry ? entry->entries : menu;
        const auto found = std::ranges::find(level, CString(label), &TagMenuEntry::label);
        if (found == level.end()) return nullptr;
        entry = &*found;
    }
    return entry;
}

TEST(Tags, ReplacesWhatIsRegistered) {
    // Case and blanks before the parameters do not matter, but a blank right after the opening
    // bracket makes it plain text. Unknown and unclosed tags are copied as they stand, and
    // <taken>, which has no callback, leaves nothing.
    const std::pair<const wchar_t*, const wchar_t*> cases[] = {
        {L"<FILE>", L"/photos/cat.jpg"},
        {L"a <b <file ( shortname )> c", L"a <b cat c"},
        {L"x <other> < file > y", L"x <other> < file > y"},
        {L"<taken><file(ext)> <file", L".jpg <file"},
    };
    CTags tags = MakeTags();
    for (const auto& [text, expected] : cases) {
        CString out;
        tags.StartScan(text);
        // Scan appends the plain text before a tag to out, so the value must be added before the
        // next call. The last call returns false but still appends the rest of the text.
        for (CTagInfo info; tags.Scan(out, info);)
            if (CTagValue value; tags.GetDataFromTag(info, value, TAGDATA_TEXT)) out += value.GetText();
        EXPECT_EQ(out, expected);
    }
}

TEST(Tags, EachThreadHasItsOwnScan) {
    CTags tags = MakeTags();
    CString out;
    CTagInfo info;
    tags.StartScan(L"mine");
    std::thread([&] {
        EXPECT_FALSE(tags.Scan(out, info));
        tags.StartScan(L"<file>");
    }).join();
    EXPECT_FALSE(tags.Scan(out, info));
    EXPECT_EQ(out, L"mine");
}

TEST(Tags, AnswersForTheLastParameter) {
    CTags tags = MakeTags();
    // The creation date is a date, but its format parameter d turns it into text.
    EXPECT_EQ(tags.GetTagDataType(L"<file(createdate(d))>"), TAGDATA_TEXT);
    EXPECT_EQ(tags.GetTagFriendlyName(L"<file(createdate(d))>"), L"Date (format: 01/09/2003)");
    EXPECT_EQ(tags.GetTagFriendlyName(L"<file(name(foo))>"), L"File");
    EXPECT_TRUE(tags.CanCompareTag(L"<file(name)>"));
    EXPECT_FALSE(tags.CanCompareTag(L"<file(kind)>") || tags.CanCompareTag(L"<tone>") || tags.CanCompareTag(L"<no>"));
    tags.RemoveTagByClass(2);
    EXPECT_EQ(tags.GetTagName(2, 3), L"");
    tags.RemoveTag(L"<file>");
    EXPECT_EQ(tags.GetFirstTag(), CTags::kNoTag);
}

TEST(TagMenu, OffersClassesAndParameters) {
    // The table makes the class names known by their numbers, so it has to exist while the menus
    // are built.
    const CTextTable names(kClassNames);
    const CTags tags = MakeTags();
    auto menu = BuildTagMenu(tags, TAGMENU_NO_CRITERIA | TAGMENU_ALL_TAGS, nullptr, nullptr);
    EXPECT_EQ(menu.at(0).label, L"No criteria");
    EXPECT_EQ(menu.at(2).tag, L"<allwritabletags>");
    EXPECT_EQ(Find(menu, {L"File", L"Creation date", L"Time (format: 10:00)"})->tag, L"<file(createdate(h))>");
    const auto& exif = Find(menu, {L"Image", L"Exif"})->entries;
    EXPECT_EQ(exif.at(0).entries.size(), 5u);
    EXPECT_EQ(exif.at(1).tag, L"<tone>");

    menu = BuildTagMenu(tags, TAGMENU_COMPARABLE_ONLY, nullptr, nullptr);
    EXPECT_EQ(Find(menu, {L"File", L"Creation date"})->tag, L"<file(createdate)>");
    EXPECT_FALSE(Find(menu, {L"File", L"Kind of file (jpg file)"}) || Find(menu, {L"Image", L"Exif", L"Tone"}));

    // The fourth argument limits the menu by data type and the third by class. The file tag is
    // itself a file name, so its creation date is not offered among the dates.
    CHashTable<unsigned> dates, second;
    dates.Insert(TAGDATA_DATE);
    second.Insert(2);
    menu = BuildTagMenu(tags, 0, nullptr, &dates);
    EXPECT_FALSE(Find(menu, {L"File", L"Creation date"}));
    EXPECT_TRUE(Find(menu, {L"Image", L"Exif", L"taken"}));
    EXPECT_FALSE(Find(BuildTagMenu(tags, 0, &second, nullptr), {L"File"}));
}

}
