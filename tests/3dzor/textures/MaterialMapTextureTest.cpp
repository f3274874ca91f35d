/*
 * Checks which pixels a material map delivers for picture files of several kinds, where its alpha
 * comes from and when it looks for a file again. Pictures are written into the fixture's folder
 * first and then fetched through CMaterialMap::GetBitmap.
 */
#include "3dzor/scene/materials/MaterialMap.h"
#include "3dzor/scene/tree/Scene.h"
#include "tests/bitmapzor/image/io/ImageFileTest.h"

namespace {

class TextureTest : public ImageFileTest {
protected:
    /// Writes a picture of two pixels.
    CString Write(const std::string& name, BitmapType type, const std::string& pixels) {
        CLayerBitmap image;
        image.AddLayer(Bitmap::CreateBitmap(type, 2, 1));
        // The bytes go into the only line as they are, so there must be no more than two pixels
        // take: 2 for grey, 6 for RGB, 8 for RGBA.
        pixels.copy(static_cast<char*>(image.GetLayer(0)->GetLine(0)), pixels.size());
        EXPECT_TRUE(Save(name, image));
        return folder.File(name);
    }
};

}

TEST_F(TextureTest, PicturesBecomeRgbOrRgbaWithOpaqueAt255) {
    const CString rgb = Write("rgb.tga", BITMAP_RGB, Bytes({1, 2, 3, 4, 5, 6})),
                  grey = Write("grey.png", BITMAP_G8, Bytes({10, 200}));
    const CString rgba = Write("rgba.tga", BITMAP_RGBA, Bytes({1, 2, 3, 0, 4, 5, 6, 55})),
                  ga = Write("ga.png", BITMAP_GA, Bytes({10, 0, 200, 55}));
    // Alpha is turned round on the way: 0 in the file becomes 255 and 55 becomes 200. A separate
    // file gives its own alpha if it has one, else its grey, so 10 becomes 245. If that file is
    // missing, the picture stays RGB.
    const struct {
        CString file, alpha;
        std::string pixels;
    } cases[] = {
        {rgb, {}, Bytes({1, 2, 3, 4, 5, 6})},
        {grey, {}, Bytes({10, 10, 10, 200, 200, 200})},
        {rgba, {}, Bytes({1, 2, 3, 255, 4, 5, 6, 200})},
        {ga, {}, Bytes({10, 10, 10, 255, 200, 200, 200, 200})},
        {rgb, grey, Bytes({1, 2, 3, 245, 4, 5, 6, 55})},
        {rgb, rgba, Bytes({1, 2, 3, 255, 4, 5, 6, 200})},
        {rgb, folder.File("missing.png"), Bytes({1, 2, 3, 4, 5, 6})},
    };
    for (const auto& c : cases) {
        CMaterialMap map(c.file, 0, MAP_DIFFUSE, PROJECTION_UV);
        map.SetAlphaFileName(c.alpha);
        EXPECT_EQ(GetBytes(map.GetBitmap(nullptr)), c.pixels) << ToUtf8(c.file + L" " + c.alpha);
        EXPECT_EQ(map.HasAlpha(nullptr), c.pixels.size() == 8);
    }
}

TEST_F(TextureTest, AMapTriesOnceForEachName) {
    CMaterialMap map(folder.File("late.png"), 0, MAP_DIFFUSE, PROJECTION_UV);
    EXPECT_FALSE(map.GetBitmap(nullptr));
    Write("late.png", BITMAP_G8, "ab");
    // The file exists by now, but the map remembers its failure; a copy of the map tries anew.
    EXPECT_FALSE(map.GetBitmap(nullptr));
    EXPECT_TRUE(CMaterialMap(map).GetBitmap(nullptr));

    const CRef<C3DScene> scene(new C3DScene);
    scene->SetFilename(CFileNameSpec(folder.File("model.obj"), 0));
    // The folder does not exist here, so the file is found by its bare name beside the model,
    // whatever the case of its letters. The map then takes over the path it found.
    map.SetFileName(L"C:\\maps\\LATE.PNG");
    const Bitmap* picture = map.GetBitmap(scene.Get());
    EXPECT_TRUE(picture);
    EXPECT_EQ(map.GetFileName(), folder.File("late.png"));
    map.SetFileName(folder.File("late.png"));
    remove(folder.Path() / "late.png");
    // Setting the name it already has keeps the loaded picture, even with the file gone.
    EXPECT_EQ(map.GetBitmap(nullptr), picture);

    map.SetFileName(folder.Write("a.svg", R"(<svg xmlns="http://www.w3.org/2000/svg" width="4" height="4"/>)"));
    // Shows that the file itself can be read, so the map refuses it for its format.
    EXPECT_TRUE(Read("a.svg")) << resultText;
    EXPECT_FALSE(map.GetBitmap(nullptr));
}
