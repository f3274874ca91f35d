/*
 * Checks the thumbnail list against real picture files and against a worker that only records the
 * order of its jobs. Files or layers are handed to the control, thumbnails are made in the
 * background, and Finish waits until none is pending before a test looks at them. The tests cover
 * content, changes during the work, the order of jobs, the choice of frames and the selection
 * notices.
 */
#include "bitmapzor/commands/docframe/ImagesCtrl.h"

#include "bitmapzor/dialogs/display/NTBitmap.h"
#include "bitmapzor/image/BitmapZor.h"
#include "bitmapzor/image/layers/FrameBitmap.h"
#include "bitmapzor/image/pixels/TypedBitmaps.h"
#include "platform/ui/QtText.h"
#include "tests/TemporaryFolder.h"
#include "tests/windows/Driver.h"

#include <QAbstractItemView>
#include <gtest/gtest.h>

namespace {

const CSize kSize(60, 60);

CFileNameSpec WritePicture(const TemporaryFolder& folder, const std::string& name, const QColor& color) {
    QImage picture(120, 80, QImage::Format_RGB32);
    picture.fill(color);
    EXPECT_TRUE(picture.save(ToQString(folder.File(name))));
    return {folder.File(name), 0};
}

/// Notes the order of its jobs, and reads nothing.
struct CListingWorker : CThreadImagesCtrlInfo {
    std::unique_ptr<NTBitmap> MakeThumbnail(const ThumbnailJob& job) override {
        paths.push_back(job.path);
        // Null counts as a failed thumbnail, which still ends the job.
        return nullptr;
    }
    std::vector<CString> paths;
};

struct COpenCtrl : CImagesCtrl {
    using CImagesCtrl::CImagesCtrl;
    using CImagesCtrl::InsertLayer;
    bool Finish() {
        return WaitFor([&] { return !HasPendingThumbnails(); });
    }
    void ListNumbers(int count) {
        CArray<CFileNameSpec> files;
        for (int i = 0; i < count; ++i) files.Add({std::to_wstring(i), 0});
        SetFlag(IMAGES_ITEM_PER_FILE, true);
        SetFileList(&files, kSize);
    }
};

TEST(ImagesCtrl, ShowsWhatIsInTheFiles) {
    InitBitmapZor();
    const TemporaryFolder folder;
    // Two names that differ only in case but have different colours would show up a mix-up of
    // their thumbnails.
    const CArray<CFileNameSpec> files = {WritePicture(folder, "a.png", Qt::red),
                                         WritePicture(folder, "A.png", Qt::blue),
                                         {folder.Write("broken.png", "no"), 0},
                                         WritePicture(folder, "c.png", Qt::red)};
    COpenCtrl list;
    list.SetFlags(IMAGES_ITEM_PER_FILE | IMAGES_GROUPS);
    list.SetFileList(&files, kSize);
    ASSERT_TRUE(list.Finish());
    const auto color = [&](unsigned index) { return list.GetThumbnail(index)->GetHandle().pixelColor(30, 20); };
    ASSERT_TRUE(list.GetThumbnail(0) && list.GetThumbnail(1));
    // Fitting 120 by 80 into 60 by 60 halves it to 60 by 40, whose centre is the pixel read by
    // color.
    EXPECT_EQ(list.GetThumbnail(0)->GetHandle().size(), QSize(60, 40));
    EXPECT_EQ(color(0), Qt::red);
    EXPECT_EQ(color(1), Qt::blue);
    // The broken file keeps its place without a thumbnail, so c.png remains at index 3.
    EXPECT_FALSE(list.GetThumbnail(2));

    // The file is written again under its old name before the call, so the list must drop the red
    // thumbnail it already has.
    list.InvalidateFile(WritePicture(folder, "c.png", Qt::green), nullptr);
    ASSERT_TRUE(list.Finish());
    EXPECT_EQ(color(3), Qt::green);
    list.resize(300, 450);
    Show(list);
    SaveScreenshot(list, "thumbnail-groups");
}

TEST(ImagesCtrl, SurvivesChangesWhileItWorks) {
    InitBitmapZor();
    const TemporaryFolder folder;
    CArray<CFileNameSpec> files;
    for (int i = 0; i < 40; ++i) files.Add(WritePicture(folder, std::to_string(i) + ".jpg", QColor(6 * i, 0, 0)));
    for (const bool closeEarly : {true, false}) {
        COpenCtrl list;
        list.SetFlags(IMAGES_ITEM_PER_FILE);
        list.SetFileList(&files, kSize);
        for (size_t i = 0; i < 20; ++i) {
            Settle();
            EXPECT_TRUE(list.RemoveFile(files[i]));
            // Asks for a new thumbnail of the very file that the next step removes, so that jobs
            // lose their item while they wait or run.
            list.InvalidateFile(files[i + 1], nullptr);
        }
        Settle();
        // Destroys the list while thumbnails may still be pending, which its destructor has to
        // cope with.
        if (closeEarly) continue;
        ASSERT_TRUE(list.Finish());
        // The first 20 files are gone, so item i is file 20 + i: item 0 has a red of 120, item 19
        // one of 234. The tolerance allows for JPEG losses.
        for (unsigned i = 0; i < 20; ++i)
            EXPECT_NEAR(qRed(list.GetThumbnail(i)->GetHandle().pixel(9, 9)), 6 * (20 + i), 2);
    }
}

TEST(ImagesCtrl, StartsInViewAndOnlyWhenItMay) {
    // The list owns the worker, and this pointer serves only to read the paths while the list
    // exists.
    auto* const worker = new CListingWorker;
    COpenCtrl list{std::unique_ptr<CListingWorker>(worker)};
    list.SetFlags(IMAGES_ONLY_WHILE_VISIBLE);
    list.ListNumbers(100);
    Settle();
    {
        // No job may start while this object exists, even though the list becomes visible and
        // scrolls. Work begins after the closing brace.
        const CImagesCtrl::CPause pause(&list);
        list.resize(110, 200);
        Show(list);
        list.GetView()->scrollTo(list.GetView()->model()->index(50, 0), QAbstractItemView::PositionAtTop);
        Settle();
        EXPECT_TRUE(worker->paths.empty());
    }
    ASSERT_TRUE(list.Finish());
    ASSERT_EQ(worker->paths.size(), 100u) << "a failure is not tried again";
    // Item 50 is at the top of the view and comes first, and 49 comes last, which fits a round
    // from 50 to 99 and then from 0 to 49.
    EXPECT_EQ(worker->paths.front(), L"50");
    EXPECT_EQ(worker->paths.back(), L"49");
}

TEST(ImagesCtrl, ListsThirtyFramesAtMost) {
    CLayerBitmap image;
    image.AddLayer(new rgbBitmap(8, 8));
    image.AddLayer(new g8Bitmap(8, 8));
    image.SetFileFrameInfo(0, 100);
    // Of 100 frames 30 are listed. Without a chosen frame they are spread evenly: item 1 is 100 /
    // 30 = 3 and item 29 is 2900 / 30 = 96. Otherwise they lie around the chosen one and stay
    // within the file: 5 gives 0 to 29, 50 gives 35 to 64, and 95 gives 70 to 99. With no flags
    // both layers of each frame are listed, which makes 60 items.
    const struct {
        unsigned flags, frame;
        int count;
        const wchar_t *second, *last;
    } cases[] = {
        {IMAGES_ITEM_PER_FRAME, kDefaultPart, 30, L"a.gif - Image 3", L"a.gif - Image 96"},
        {IMAGES_FIRST_LAYER, 5, 30, L"a.gif - Image 1", L"a.gif - Image 29"},
        {IMAGES_FIRST_LAYER_IF_ANIMATED | IMAGES_GROUPS, 95, 30, L"Image 71", L"Image 99"},
        {0, 50, 60, L"a.gif - Image 35", L"a.gif - Image 64"},
        {IMAGES_ITEM_PER_FILE, kDefaultPart, 1, L"", L"a.gif"},
    };
    for (const auto& c : cases) {
        COpenCtrl list(std::make_unique<CListingWorker>());
        list.SetFlags(c.flags);
        list.InsertLayer(L"/a.gif", &image, CImagesCtrl::kNoItem, c.frame);
        EXPECT_EQ(list.GetItemCount(), c.count);
        EXPECT_EQ(list.GetItemText(1), c.second);
        EXPECT_EQ(list.GetItemText(c.count - 1), c.last);
        // The worker makes no thumbnails, so item 0 has one only where the list begins with frame
        // 0, whose pixels are in the image. The ranges around 50 and 95 begin later.
        EXPECT_EQ(list.GetThumbnail(0) != nullptr, c.frame == kDefaultPart || c.frame == 5) << "frame 0 is at hand";
    }
}

TEST(ImagesCtrl, TellsOnceOfABurstOfSelections) {
    COpenCtrl list(std::make_unique<CListingWorker>());
    list.ListNumbers(5);
    std::string notices;
    QObject::connect(&list, &CImagesCtrl::ImagesCtrlNotify, [&](int notice) { notices += char('0' + notice); });
    list.SelectFile(L"1", true);
    list.RemoveFile(L"1");
    for (const int item : {0, 2, 3}) list.SetItemSelected(item, true);
    ASSERT_TRUE(WaitFor([&] { return notices.size() > 1; }));
    // Five calls that change the selection or the files lead to just two notices.
    EXPECT_EQ(notices, "21");
    list.SetFlag(IMAGES_SINGLE_SELECTION, true);
    list.SelectItems(ListUnselectAll);
    list.SelectItems(ListSelectAll);
    // With single selection on, selecting everything must not leave one item selected.
    EXPECT_EQ(list.GetSelectedItem(), CImagesCtrl::kNoItem);
}

}
