/*
 * Checks that command pictures are kept in memory and in a file between runs. Closing the cache
 * ends a run, and the next request for a picture starts another. Two commands share one id:
 * `painted` can draw a missing picture, while `bare` cannot, so a picture for `bare` proves that
 * the cache held it.
 */
#include "tests/bitmapzor/commands/TestFrame.h"
#include "zortools/foundation/application/Application.h"

namespace {

constexpr unsigned kNormal = COMMAND_BITMAP_TOOLBAR | COMMAND_BITMAP_NORMAL,
                   kPale = COMMAND_BITMAP_TOOLBAR | COMMAND_BITMAP_PALE;

struct BitmapCache : testing::Test {
    BitmapCache() {
        CCommandMgr::ResetBitmapCache(1);
        painted.m_access.SetBitmap(kTestPicture);
    }
    ~BitmapCache() override { CCommandMgr::CloseBitmapCache(); }

    const QImage* Make(int side, unsigned type = kNormal) {
        return CCommandMgr::GetBitmap(&painted, {side, side}, 0, type);
    }
    /// A command of the same id that cannot draw gets only what is kept.
    const QImage* Kept(int side, unsigned type = kNormal) {
        return CCommandMgr::GetBitmap(&bare, {side, side}, 0, type);
    }
    void ChangeFile(const std::function<void(CCustomData&)>& change) {
        // Closing first writes the pictures to the file; the changed record is then read by the
        // next request.
        CCommandMgr::CloseBitmapCache();
        const CString path = GetCommonPreferencesPath(true) + GetInternalProductName() + L".cache.prefs";
        CCustomData record;
        ASSERT_TRUE(record.LoadFromPrefs(path, "BMAP"_4cc, "CAC1"_4cc));
        change(record);
        record.SaveToPrefs(path, "BMAP"_4cc, "CAC1"_4cc);
    }

    std::string log;
    CTestCommand painted{log, "Blur", COMMAND_SIMPLE, 0}, bare{log, "Blur", COMMAND_SIMPLE, 0};
};

}

TEST_F(BitmapCache, PicturesOutliveRunsThatAddOthers) {
    // These are copies because the cache owns the pictures and is closed below. Making the normal
    // picture also stores the pale one.
    const QImage normal = *Make(20), pale = *Kept(20, kPale);
    EXPECT_EQ(normal.pixelColor(10, 10), QColor(0xe0, 0x20, 0x20));
    EXPECT_LT(pale.pixelColor(10, 10).saturation(), normal.pixelColor(10, 10).saturation() * 2 / 3);
    EXPECT_EQ(pale.pixelColor(0, 0).alpha(), 0);
    CCommandMgr::CloseBitmapCache();
    // This run adds a size without asking for 20, which must survive the rewriting of the file.
    Make(32);
    CCommandMgr::CloseBitmapCache();
    ASSERT_TRUE(Kept(20) && Kept(32));
    EXPECT_EQ(*Kept(20), normal.convertToFormat(Kept(20)->format()));

    // A type without a look removes the normal and the pale picture of this size, but no other
    // size.
    CCommandMgr::RemoveBitmapFromCache(&painted, {20, 20}, 0, COMMAND_BITMAP_TOOLBAR);
    EXPECT_TRUE(!Kept(20) && !Kept(20, kPale) && Kept(32));
    // A number other than the last one empties the cache; the same number again keeps it.
    CCommandMgr::ResetBitmapCache(2);
    EXPECT_FALSE(Kept(32));
    Make(32);
    CCommandMgr::ResetBitmapCache(2);
    EXPECT_TRUE(Kept(32));
}

TEST_F(BitmapCache, ADamagedEntryIsSkippedAndAnotherBuildsFileIgnored) {
    Make(20);
    ChangeFile([](CCustomData& record) {
        CCustomData entry;
        record.GetCustomData(0, entry);
        // Only the first entry, the normal picture, gets an impossible height. The pale one must
        // still load.
        entry.SetLong("HEIG"_4cc, INT32_MAX);
        record.SetCustomData(0, entry);
    });
    EXPECT_TRUE(!Kept(20) && Kept(20, kPale));
    // A different stamp makes the whole file void, including entries that are intact.
    ChangeFile([](CCustomData& record) { record.SetString("STP1"_4cc, L"Jul  1 2015"); });
    EXPECT_FALSE(Kept(20, kPale));
}
