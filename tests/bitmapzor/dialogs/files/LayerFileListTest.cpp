/*
 * Loads pictures through a list of files and checks which entry, frame and layer each call gives
 * back. The fixture adds the list to the folder of ImageFileTest: files are saved there, then
 * listed, and only then loaded by path or by position.
 */
#include "bitmapzor/dialogs/files/LayerFileList.h"

#include "../../image/io/ImageFileTest.h"
#include "bitmapzor/image/io/ImageOptions.h"
#include "tests/windows/Driver.h"

class LayerFileList : public ImageFileTest {
protected:
    CFileNameSpec Path(const std::string& name) { return {folder.File(name), 0}; }

    CLayerFileList list;
};

TEST_F(LayerFileList, KeepsFilesApartAndTheirPicturesLoaded) {
    ASSERT_TRUE(Save("a.png", *MakeGradient(4, 2)) && Save("A.png", *MakeGradient(6, 2)));
    EXPECT_EQ(list.LoadLayerBitmap(Path("a.png"), 0, nullptr), nullptr) << "not listed";
    // The first two names differ only in case and must stay two entries; the third is listed
    // without a file behind it.
    for (const char* name : {"a.png", "A.png", "missing.png"}) list.AddTailFile(Path(name));

    const CLayerBitmap* first = list.LoadLayerBitmap(Path("a.png"), 0, nullptr);
    EXPECT_EQ(first->GetWidth(), 4);
    EXPECT_EQ(list.LoadBitmap(Path("A.png"))->GetWidth(), 6);
    // The same pointer as before shows that the loaded picture is kept, while GetFileBitmap below
    // gives one with a layer of its own.
    EXPECT_EQ(list.LoadBitmap(0), first->GetLayer(0));
    const Image copy(list.GetFileBitmap(0u, 1, 1, 0, nullptr));
    EXPECT_EQ(copy->GetWidth(), 4);
    EXPECT_NE(copy->GetLayer(0), first->GetLayer(0));

    const CModalAnswers noMessage;
    EXPECT_EQ(list.LoadBitmap(2), nullptr);
    EXPECT_FALSE(list.IsInCache(Path("missing.png")));
}

TEST_F(LayerFileList, ReadsTheFrameAndLayerThatAnEntryNames) {
    CFrameBitmap frames;
    for (const uint8_t blue : {0, 100, 200}) frames.AddTailFrame(MakeGradient(4, 2, blue).release());
    CCustomData options;
    options.SetUInt(OPTION_WIDTH, 4);
    options.SetUInt(OPTION_HEIGHT, 2);
    ASSERT_TRUE(Save("pages.gif", frames, options));
    // With -1 for both, the first frame comes, which has blue 0. Frame 2 has blue 200, and layer 5
    // and frame 9 do not exist, so these entries load as null.
    for (const auto& [layer, frame] : {std::pair{-1, -1}, {0, 2}, {5, -1}, {-1, 9}})
        list.InsertFile(list.GetFileNbr(), std::make_unique<LayerFileInfo>(folder.File("pages.gif"), layer, frame));

    EXPECT_EQ(list.LoadBitmap(0)->As<rgbBitmap>()->GetLine(0)->b, 0);
    EXPECT_EQ(list.LoadBitmap(1)->As<rgbBitmap>()->GetLine(0)->b, 200);
    EXPECT_EQ(list.LoadBitmap(2), nullptr);
    EXPECT_EQ(list.LoadBitmap(3), nullptr);
}
