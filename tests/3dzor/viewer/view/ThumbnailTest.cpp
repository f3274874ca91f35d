/*
 * Checks the pictures that a server window hands to another window on request, and the byte block
 * made from an indexed bitmap. The fixture is itself the asking window: the tests pass it to
 * `Ask`, and the answer lands in `ReceiveBitmap`, which stores it in `picture` for the checks that
 * follow.
 */
#include "3dzor/scene/exchange/DynExClientWindow.h"
#include "3dzor/scene/exchange/DynExServerWindow.h"
#include "3dzor/viewer/3DZorUi.h"
#include "bitmapzor/dialogs/display/QtImage.h"
#include "bitmapzor/image/BitmapZor.h"
#include "bitmapzor/image/palette/IndexedBitmap.h"
#include "tests/3dzor/scene/exchange/Pumping.h"
#include "tests/formats/FormatTest.h"
#include "zortools/foundation/user/PictureHooks.h"

namespace {

struct Thumbnail : FormatTest, CDynExClientWindow {
    Thumbnail() { InitBitmapZor(0), Init3DZorUi(0); }
    ~Thumbnail() override { Close3DZorUi(), CloseBitmapZor(0); }
    void ReceiveBitmap(const CString&, Bitmap* bitmap, bool) override { picture = ToQImage(*bitmap); }

    QImage picture;
};

}

TEST_F(Thumbnail, OtherProgramsGetPicturesOfModelsAndImages) {
    QImage red(80, 40, QImage::Format_RGB32);
    red.fill(Qt::red);
    ASSERT_TRUE(red.save(QString::fromStdString(folder.Path() / "red.bmp")));
    const CString model = folder.Write("a.obj", "v 0 0 0\nv 1 0 0\nv 1 1 0\nv 0 1 0\nf 1 2 3 4\n");
    CDynExServerWindow server;
    ASSERT_TRUE(server.Create(L"client", L"server"));
    const Pumping pumping(server);

    CCustomData request;
    request.SetBool(EXCHANGE_AS_BITMAP, true);
    // Without a size the request is still answered with 1, but no picture arrives.
    EXPECT_EQ(Ask(*this, request, model), 1);
    EXPECT_TRUE(picture.isNull()) << "without a size";
    const int32_t size[] = {30, 30};
    request.SetBinary(EXCHANGE_BITMAP_SIZE, size, sizeof size);
    // The 80 x 40 image must fit into 30 x 30 with its proportions kept, which gives 30 x 15.
    EXPECT_EQ(Ask(*this, request, folder.File("red.bmp")), 1);
    ASSERT_EQ(picture.size(), QSize(30, 15));
    EXPECT_EQ(picture.pixelColor(5, 5), Qt::red);
    EXPECT_EQ(Ask(*this, request, model), 1);
    ASSERT_EQ(picture.size(), QSize(30, 30));
    EXPECT_EQ(picture.pixelColor(0, 0), Qt::white);
    EXPECT_NE(picture.pixelColor(15, 15), Qt::white);
}

TEST_F(Thumbnail, BlocksHaveAWholeColourTableAndMustHoldTheirPixels) {
    const CRef<Bitmap> indexed(new indexedBitmap(5, 2));
    std::vector<std::byte> block = GetPictureHooks()->ToBlock(*indexed);
    // The 1024 bytes are 256 colours of 4 bytes, however few the picture uses. A row of 5 pixels
    // is padded to 8 bytes, and there are 2 rows.
    EXPECT_EQ(block.size(), 44u + 1024 + 2 * 8);
    bool hasAlpha = true;
    EXPECT_TRUE(CRef(GetPictureHooks()->FromBlock(block, hasAlpha)));
    EXPECT_FALSE(hasAlpha);
    // One byte less leaves the last row incomplete, so no bitmap may come back.
    block.pop_back();
    EXPECT_FALSE(GetPictureHooks()->FromBlock(block, hasAlpha));
}
