/*
 * Saves, reads and converts pictures through the whole chain of file access and checks what the
 * caller, the user and other programs get to see. Most tests save a small gradient, read it back
 * and compare pixels, attributes or profiles; others build odd files by hand or look at the
 * written bytes. The fixture keeps the outcome of the last call in result and resultText, so these
 * have to be checked before the next read or save. Where questions matter, an object in place of
 * the windows answers them and records them, as long as it lives. Several tests reuse files from
 * earlier steps, and their order counts.
 */
#include "bitmapzor/image/formats/magick/MagickParser.h"
#include "bitmapzor/image/io/ImageOptions.h"
#include "bitmapzor/image/layers/Profiles.h"
#include "bitmapzor/image/magick/MagickBitmap.h"
#include "platform/core/Prompt.h"
#include "tests/bitmapzor/image/io/ImageFileTest.h"
#include "tests/bitmapzor/image/magick/MagickLimits.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/threads/ThreadMarks.h"
#include "zortools/foundation/user/UserInterface.h"

#include <gmock/gmock.h>
#include <lcms2.h>

namespace {

/// Stands in for the windows, and keeps what it was asked.
class CUser : public CUserInterface {
public:
    // The hook keeps the text, then runs onPrompt, and only then gives the answer. A test can thus
    // change files while a question is open. It holds the address of this object, which therefore
    // must not be copied or moved.
    CUser() {
        SetUserInterface(this);
        SetPromptHook(
            [this](const Prompt& prompt) { return messages.push_back(ToUtf8(prompt.text)), onPrompt(), answer; });
    }
    // Takes both registrations back, so that the next test does not call into an object that is
    // gone.
    ~CUser() override {
        SetUserInterface(nullptr);
        SetPromptHook({});
    }
    // Plays a user who opens the options: notes the quality found there, 0 if there is none, and
    // enters chosenQuality if one is set. The second attribute marks it as the user's own choice.
    // The return value, accepts, stands for OK or Cancel.
    bool ShowOptionsDialog(unsigned id, CCustomData& options, CWnd*) override {
        CCustomData attributes;
        options.GetCustomData(kBitmapParameters, attributes);
        offeredQuality = GetUIntOr(attributes, ATTRIBUTE_QUALITY, 0);
        if (chosenQuality > 0) attributes.SetUInt(ATTRIBUTE_QUALITY, chosenQuality);
        if (chosenQuality > 0) attributes.SetBool(ATTRIBUTE_USER_QUALITY, true);
        options.SetCustomData(kBitmapParameters, attributes);
        return dialogs.push_back(id), accepts;
    }
    // Keeps the number of the notice and leaves its texts aside.
    int ShowNotice(unsigned, unsigned id, const CString&, const CString&, const CString&, const CString&) override {
        return notices.push_back(id), 0;
    }
    // An empty chosen acts like a dialog that was closed without a name.
    bool ChooseSaveFile(CFileNameSpec& file, unsigned, CWnd*, unsigned) override {
        return file = chosen, !chosen.IsEmpty();
    }

    bool accepts = true;
    // The first is written by the dialog for the test to check, and the second is set by the test;
    // 0 leaves the options as they came.
    unsigned offeredQuality = 0, chosenQuality = 0;
    int answer = IDYES;
    // Does nothing unless a test sets it, so that the hook may call it without a check.
    std::function<void()> onPrompt = [] {};
    CString chosen;
    // Texts of the questions in the order they were asked. They pile up until a test clears them,
    // so the counts expected later include earlier ones.
    std::vector<std::string> messages;
    std::vector<unsigned> dialogs, notices;
};

}

TEST_F(ImageFileTest, FormatsAreOfferedAsThePolicySays) {
    // Masks out other properties of a format, so the table compares reading and writing alone.
    constexpr unsigned both = FILE_READABLE | FILE_WRITABLE;
    const struct {
        const wchar_t* name;
        unsigned classCode, abilities;
    } cases[] = {{L"a.jpg", "JPEG"_4cc, both},
                 {L"a.tif", "TIFF"_4cc, both},
                 {L"a.tga", "ICB "_4cc, both},
                 {L"a.psd", "PSD "_4cc, FILE_READABLE},
                 {L"a.rgb", "RGB "_4cc, FILE_WRITABLE},
                 {L"a.bmp", "BMP "_4cc, FILE_READABLE},
                 {L"a.picon", "PICO"_4cc, FILE_READABLE},
                 {L"a.bmp3", "BMP3"_4cc, FILE_WRITABLE},
                 {L"a.ico", "ICON"_4cc, both},
                 {L"a.ani", "CURS"_4cc, both},
                 {L"a.msl", 0, 0},
                 {L"a.miff", 0, 0},
                 {L"a.caption", 0, 0},
                 {L"a.tile", 0, 0}};
    // A class of 0 with no abilities means that the name is not offered at all.
    for (const auto& c : cases) {
        EXPECT_EQ(fileGetClass(c.name), c.classCode) << ToUtf8(c.name);
        EXPECT_EQ(fileGetProperties(c.name) & both, c.abilities) << ToUtf8(c.name);
    }
    // Reading and writing of one format may go to different parts of the program, as for icons.
    EXPECT_EQ(fileGetLoader(L"a.ico"), FILE_BY_LIBRARY);
    EXPECT_EQ(fileGetSaver(L"a.ico"), FILE_BY_MAGICK);
}

TEST_F(ImageFileTest, LosslessFormatsGiveThePixelsBackUnderAnyName) {
    const Image image = MakeGradient(20, 17, 99);
    // The last names hold what ImageMagick would read as a frame number, a format prefix, a pipe,
    // a choice of frames or a list of files. They must be taken as plain names.
    for (const char* name : {"a.png", "a.bmp", "a.tif", "a.tga", "a.ppm", "a.pcx", "a.sgi", "a.ico", "a%d.png",
                             "msl:x.png", "|x[0].png", "@é.png"}) {
        ASSERT_TRUE(Save(name, *image)) << name << resultText;
        // Shows that the file lies under just this name, before reading could hide a change made
        // in both directions.
        EXPECT_TRUE(exists(folder.Path() / name)) << name;
        const Image back = Read(name);
        ASSERT_TRUE(back) << name << resultText;
        EXPECT_EQ(GetBytes(back->GetLayer(0)->As<rgbBitmap>().Get()), GetBytes(image->GetLayer(0))) << name;
        // The image remembers the path it was asked for, not a changed spelling of it.
        EXPECT_EQ(back->GetFilename().GetFileName(), folder.File(name));
    }
}

TEST_F(ImageFileTest, TargaRowsLieWhereTheFileSays) {
    constexpr char kFromTheRight = 0x10, kFromTheTop = 0x20;
    // 17 fixed bytes and the origin make the header of 18: no palette, 2 x 2 pixels of 24 bits.
    const auto makeHeader = [](char origin) {
        return Bytes({0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 2, 0, 2, 0, 24}) + origin;
    };
    const std::string red = Bytes({0, 0, 255}), green = Bytes({0, 255, 0}), blue = Bytes({255, 0, 0}),
                      white = Bytes({255, 255, 255});
    // The same picture, red and green above blue and white, stored from each corner. From the
    // lower right it starts with white and blue, and ends with green and red.
    const std::pair<char, std::string> cases[] = {{kFromTheTop, red + green + blue + white},
                                                  {0, blue + white + red + green},
                                                  {kFromTheTop | kFromTheRight, green + red + white + blue},
                                                  {kFromTheRight, white + blue + green + red}};
    for (const auto& [origin, pixels] : cases) {
        const Image image = Decode("a.tga", makeHeader(origin) + pixels);
        ASSERT_TRUE(image) << int(origin) << resultText;
        EXPECT_EQ(GetBytes(image->GetLayer(0)->As<rgbBitmap>().Get()),
                  Bytes({255, 0, 0, 0, 255, 0, 0, 0, 255, 255, 255, 255}))
            << int(origin);
        ASSERT_TRUE(Save("b.tga", *image)) << resultText;
        const std::string written = folder.Read("b.tga");
        // Whatever corner the source used, the saved file starts at the top left.
        EXPECT_EQ(written[17] & (kFromTheTop | kFromTheRight), kFromTheTop);
        // The first byte of the header is the length of a text that lies between it and the
        // pixels.
        EXPECT_EQ(written.substr(18 + uint8_t(written[0]), 12), red + green + blue + white);
    }
}

TEST_F(ImageFileTest, DdsPixelsLieAsTheHeaderSays) {
    constexpr int kAlpha = 1, kColors = 0x40;
    // Builds a header of 128 bytes for two pixels in one row. The description of the pixels starts
    // at byte 76 and ends with the four masks for red, green, blue and alpha.
    const auto makeFile = [](int flags, int bits, std::array<uint32_t, 4> masks, const std::string& pixels) {
        std::string file = "DDS " + Little(124, 4) + Little(0x1007, 4) + Little(1, 4) + Little(2, 4);
        file += std::string(56, '\0') + Little(32, 4) + Little(flags, 4) + std::string(4, '\0') + Little(bits, 4);
        for (const uint32_t mask : masks) file += Little(mask, 4);
        return file + Little(0x1000, 4) + std::string(16, '\0') + pixels;
    };
    // The masks alone say which byte is which colour. In the file with 16 bits, red lies in the
    // lowest five: 31 of 31 becomes 255, and 16 of 31 in green becomes 132.
    const std::string files[] = {
        makeFile(kColors | kAlpha, 32, {0xFF0000, 0xFF00, 0xFF, 0xFF000000}, Bytes({0, 132, 255, 255, 255, 0, 0, 255})),
        makeFile(kColors | kAlpha, 32, {0xFF, 0xFF00, 0xFF0000, 0xFF000000}, Bytes({255, 132, 0, 255, 0, 0, 255, 255})),
        makeFile(kColors | kAlpha, 32, {0xFF000000, 0xFF0000, 0xFF00, 0xFF}, Bytes({255, 0, 132, 255, 255, 255, 0, 0})),
        makeFile(kColors, 24, {0xFF, 0xFF00, 0xFF0000, 0}, Bytes({255, 132, 0, 0, 0, 255})),
        makeFile(kColors, 16, {0x1F, 0x3E0, 0x7C00, 0}, Little(0x1F | 16 << 5, 2) + Little(0x7C00, 2))};
    for (const std::string& file : files) {
        const Image image = Decode("a.dds", file);
        ASSERT_TRUE(image) << &file - files << resultText;
        EXPECT_EQ(GetColor(*image, 0, 0), (rgbPixel{255, 132, 0})) << &file - files;
        EXPECT_EQ(GetColor(*image, 1, 0), (rgbPixel{0, 0, 255})) << &file - files;
        // Some programs don't say that there are a size and pixels.
        EXPECT_TRUE(Decode("plain.dds", std::string(file).replace(8, 4, Little(0, 4)))) << &file - files << resultText;
    }
}

TEST_F(ImageFileTest, BlackIsWhatTheFileMeansByIt) {
    // The palette starts at byte 16 of the 128 in the header. The pixels 0xF0 need the 0xC1 in
    // front, a run of one, since bytes from 0xC0 on would themselves be taken for a count.
    const auto makePcx = [](const std::string& palette) { // a row of 8 pixels, the first of which are 1
        return Bytes({10, 5, 1, 1}) + Little(0, 4) + Little(7, 2) + Little(0, 2) + std::string(4, '\0') + palette +
               std::string(48 - palette.size(), '\0') + Bytes({0, 1}) + Little(2, 2) + std::string(60, '\0') +
               Bytes({0xC1, 0xF0, 0});
    };
    // The row lies at byte 8, filled up to 8 bytes, so that the directory can start at 16. It has
    // nine entries, and a tenth if there is alpha.
    const auto makeTiff = [](int bits, int alpha, const std::string& row) { // 0 is white
        const int samples = 1 + alpha;
        std::string file = "MM" + Big(42, 2) + Big(16, 4) + row + std::string(8 - row.size(), '\0') + Big(9 + alpha, 2);
        // Adds an entry of two-byte values. Two of them still fit into its 4 bytes, which the bits
        // of grey and alpha need; a single one is followed by zeros.
        const auto add = [&](int tag, int count, int value) {
            file += Big(tag, 2) + Big(3, 2) + Big(count, 4) + Big(value, 2) + Big(count > 1 ? value : 0, 2);
        };
        add(256, 1, 2), add(257, 1, 1), add(258, samples, bits), add(259, 1, 1), add(262, 1, 0), add(273, 1, 8);
        add(277, 1, samples), add(278, 1, 1), add(279, 1, int(row.size()));
        if (alpha) add(338, 1, 2);
        return file + Big(0, 4);
    };
    const rgbPixel black{0, 0, 0}, white{255, 255, 255}, red{255, 0, 0}, blue{0, 0, 255};
    // Each case gives the colours of the first and the last pixel. Without a palette, set bits of
    // a PCX are white; with one, the palette decides, even if it holds black and white in turned
    // order. In the TIFF files 0 is white, so set bits are black.
    const std::tuple<std::string, std::string, rgbPixel, rgbPixel> cases[] = {
        {"none.pcx", makePcx(""), white, black},
        {"usual.pcx", makePcx(Bytes({0, 0, 0, 255, 255, 255})), white, black},
        {"turned.pcx", makePcx(Bytes({255, 255, 255, 0, 0, 0})), black, white},
        {"colors.pcx", makePcx(Bytes({255, 0, 0, 0, 0, 255})), blue, red},
        {"1.tif", makeTiff(1, 0, Bytes({0x80})), black, white},
        {"4.tif", makeTiff(4, 0, Bytes({0xF0})), black, white},
        {"8.tif", makeTiff(8, 0, Bytes({0xFF, 0})), black, white},
        {"alpha.tif", makeTiff(8, 1, Bytes({0xFF, 0xFF, 0, 0xFF})), black, white}};
    for (const auto& [name, file, first, last] : cases) {
        const Image image = Decode(name, file);
        ASSERT_TRUE(image) << name << resultText;
        EXPECT_EQ(GetColor(*image, 0, 0), first) << name;
        EXPECT_EQ(GetColor(*image, image->GetWidth() - 1, 0), last) << name;
    }
    const std::string page = makePcx("");
    // A DCX holds whole PCX pages: a mark, the offset of the page, which is 12, and a 0 to end the
    // list.
    const Image fax = Decode("a.dcx", Little(0x3ADE68B1, 4) + Little(12, 4) + Little(0, 4) + page);
    ASSERT_TRUE(fax) << resultText;
    EXPECT_EQ(GetColor(*fax, 0, 0), white);
}

TEST_F(ImageFileTest, BlackAndWhiteStayWhatTheyAreInPcxFiles) {
    const CRef colors(new rgbBitmap(16, 1));
    std::fill_n(colors->GetLine(0), 8, rgbPixel{255, 255, 255});
    // Expected in the file however the source orders its colours: black first, and the eight white
    // pixels as set bits. 0xFF again needs a run of one.
    const std::string palette = Bytes({0, 0, 0, 255, 255, 255}), row = Bytes({0xC1, 0xFF, 0});
    for (const bool isTurned : {false, true}) {
        CLayerBitmap image;
        const CRef indexed(new indexedBitmap(16, 1));
        // Three entries serve both orders: from the first on they are black and white, and from
        // the second on white and black.
        const rgbPixel lut[] = {{0, 0, 0}, {255, 255, 255}, {0, 0, 0}};
        indexed->SetLut(lut + isTurned, 2);
        // The index is turned together with the palette, so the left half stays white in both
        // rounds.
        for (int x = 0; x < 16; x++) indexed->GetLine(0)[x].index = (x < 8) != isTurned;
        image.AddLayer(CRef(indexed).Detach());
        for (const char* name : {"a.pcx", "a.dcx"}) {
            ASSERT_TRUE(Save(name, image)) << name << resultText;
            // A PCX begins with 10. Otherwise the page lies in a DCX after the mark and a table of
            // 1024 offsets: 4 + 4096 = 4100.
            const std::string file = folder.Read(name), page = file.substr(file[0] == 10 ? 0 : 4100);
            EXPECT_EQ(page.substr(16, 6), palette) << name << isTurned;
            EXPECT_EQ(page.substr(128, 3), row) << name << isTurned;
            EXPECT_EQ(GetBytes(Read(name)->GetLayer(0)->As<rgbBitmap>().Get()), GetBytes(colors.Get())) << name;
        }
    }
}

TEST_F(ImageFileTest, ADibMayHaveTheHeaderOfABmp) {
    const Image image = MakeGradient(5, 3);
    for (const char* name : {"a.dib", "a.bmp"}) {
        ASSERT_TRUE(Save(name, *image)) << name << resultText;
        // Reads both under the ending .dib, with the 14 bytes of a BMP's file header in front and
        // without them.
        const Image back = Decode("b.dib", folder.Read(name));
        ASSERT_TRUE(back) << name << resultText;
        EXPECT_EQ(GetBytes(back->GetLayer(0)->As<rgbBitmap>().Get()), GetBytes(image->GetLayer(0))) << name;
    }
}

TEST_F(ImageFileTest, ProfilesFollowWhatWasDoneToThePicture) {
    std::string colors(132, '\0'); // the header of a profile, and no tags
    // The profile speaks of CMYK colours, while the picture is RGB, so it does not fit and has to
    // be left out on saving.
    colors.replace(0, 4, Big(132, 4)).replace(16, 8, "CMYKLab ").replace(36, 4, "acsp");
    // A directory with one entry, the orientation, set to 6, which asks viewers to turn the
    // picture.
    const std::string turned = "Exif" + Bytes({0, 0}) + "MM" + Big(42, 2) + Big(8, 4) + Big(1, 2) + Big(274, 2) +
                               Big(3, 2) + Big(1, 4) + Big(6, 2) + Big(0, 2) + Big(0, 4);
    const Image image = MakeGradient(8, 8);
    SetProfiles(*image, {{"icc", colors}, {"exif", turned}});
    ASSERT_TRUE(image->Reverse(true, false));
    ASSERT_TRUE(Save("a.jpg", *image)) << resultText;
    const std::string written = folder.Read("a.jpg");
    EXPECT_EQ(written.find("CMYKLab"), std::string::npos);
    // Tag, type and count find the entry in the written file without knowing where it lies.
    const size_t orientation = written.find(Big(274, 2) + Big(3, 2) + Big(1, 4));
    ASSERT_NE(orientation, std::string::npos);
    // The entry's value starts at 8 with two bytes, of which 9 is the low one. It must be 1,
    // upright; an old 6 would make viewers turn the picture once more.
    EXPECT_EQ(written[orientation + 9], 1);
}

TEST_F(ImageFileTest, FilesWithLinearValuesKeepThem) {
    const Image colors = MakeGradient(20, 17, 99);
    CLayerBitmap grays;
    grays.AddLayer(colors->GetLayer(0)->CopyAsType(BITMAP_G8));
    for (CLayerBitmap* image : {colors.get(), &grays}) {
        // A gamma of 1 means that the values are linear. Without it, a reader or writer could
        // convert them as if they were for the screen.
        image->GetCustomData().SetFloat(ATTRIBUTE_GAMMA, 1);
        for (const char* name : {"a.png", "a.dpx", "a.exr"}) {
            if (!fileGetClass(folder.File(name))) continue; // EXR is a package of its own
            ASSERT_TRUE(Save(name, *image)) << name << resultText;
            const Image back = Read(name);
            ASSERT_TRUE(back) << name << resultText;
            // The pixels are compared directly, so a conversion in one direction alone would show
            // up as a clear difference.
            EXPECT_LT(CompareBitmap(back->GetLayer(0), image->GetLayer(0)), 1) << name;
        }
    }
}

TEST_F(ImageFileTest, TiffFilesOfEverySizeAreWritten) {
    // With 16 rows of one byte a pixel these are 65,504, 65,520, 65,536 and 65,552 bytes, so the
    // limit is met from both sides and exactly.
    for (const int width : {4094, 4095, 4096, 4097}) { // around 65,536 bytes
        CFrameBitmap pages;
        for (int i = 0; i < 2; i++) {
            auto page = std::make_unique<CLayerBitmap>();
            page->AddLayer(MakeGradient(width, 16)->GetLayer(0)->CopyAsType(BITMAP_G8));
            pages.AddTailFrame(page.release());
        }
        for (const char* name : {"a.tif", "a.ptif", "a.tiff64"}) {
            ASSERT_TRUE(Save(name, *pages.GetFrame(0))) << name << width << resultText;
            EXPECT_EQ(GetBytes(Read(name)->GetLayer(0)), GetBytes(pages.GetFrame(0)->GetLayer(0))) << name << width;
        }
        ASSERT_TRUE(Save("pages.tif", pages)) << width << resultText;
        // The second page shows that the first one's size did not spoil the offset of what
        // follows.
        EXPECT_EQ(GetBytes(Read("pages.tif", 1)->GetLayer(0)), GetBytes(pages.GetFrame(1)->GetLayer(0))) << width;
    }
}

TEST_F(ImageFileTest, WritersWithFaultsGiveSoundFiles) {
    ASSERT_TRUE(Save("a.jpg", *MakeGradient(64, 48, 99)));
    // Comes from a JPEG and so may carry its compression along, which the writers below must not
    // apply again.
    const Image photo = Read("a.jpg");
    for (const char* name : {"a.tif", "a.mng"}) {
        ASSERT_TRUE(Save(name, *photo)) << name << resultText;
        EXPECT_EQ(GetBytes(Read(name)->GetLayer(0)->As<rgbBitmap>().Get()),
                  GetBytes(photo->GetLayer(0)->As<rgbBitmap>().Get()))
            << name << " is compressed as a JPEG once more";
    }
    ASSERT_TRUE(photo && Save("a.yuv", *photo)) << resultText;
    // One byte of brightness for each pixel, and two colour planes with a quarter as many: 3072 +
    // 768 + 768.
    EXPECT_EQ(folder.Read("a.yuv").size(), 64u * 48 * 3 / 2);
    ASSERT_TRUE(Save("a.k", *photo)) << resultText; // the black ink alone
    EXPECT_EQ(folder.Read("a.k").size(), 64u * 48);

    std::string files[2];
    for (const uint32_t quality : {92, 95}) { // the last digit of a JPEG's means a filter in a PNG
        photo->GetCustomData().SetUInt(ATTRIBUTE_QUALITY, quality);
        ASSERT_TRUE(Save("a.png", *photo)) << resultText;
        // Index 0 is for the quality 92 and 1 for 95.
        files[quality == 95] = folder.Read("a.png");
    }
    // The quality came with the photo and must not change how a PNG is packed.
    EXPECT_TRUE(files[0] == files[1]);

    // Marker, length and text make 9 bytes. Writers that fill up to an even length are tried with
    // this.
    SetProfiles(*photo, {{"iptc", "\x1C\x02\x78" + Big(4, 2) + "text"}}); // of odd length
    ASSERT_TRUE(photo->CreateLayer(BITMAP_ALPHA, true, false));
    // Hides the whole first row of 64 pixels; 255 is fully transparent.
    std::memset(photo->GetLayer(1)->GetLine(0), 255, 64);
    for (const char* name : {"a.pct", "a.palm"}) {
        ASSERT_TRUE(Save(name, *photo)) << name << resultText;
        const Image back = Read(name);
        ASSERT_TRUE(back) << name << resultText;
        EXPECT_LT(CompareBitmap(back->GetLayer(0), photo->GetLayer(0)), 8) << name;
    }
}

TEST_F(ImageFileTest, SavingAgainChangesNothing) {
    // The second round saves what the first one read, so a change made on each saving would add
    // up. Gives null if a step fails.
    const auto saveTwice = [&](const char* name, Image image) {
        for (int i = 0; i < 2 && image; i++) image = Save(name, *image) ? Read(name) : nullptr;
        return image;
    };
    // A comment ends up with one line break at its end, however many it had, and inside each
    // character of a Windows line break becomes a space. From then on it stays the same.
    const std::pair<const char*, const char*> comments[] = {
        {"one", "one\n"}, {"one\n\n", "one\n"}, {"one\r\nand two\n", "one  and two\n"}};
    for (const auto& [comment, kept] : comments) {
        Image image = MakeGradient(8, 8);
        image->GetCustomData().SetString(ATTRIBUTE_COMMENT, FromUtf8(comment));
        image = saveTwice("a.pam", std::move(image));
        ASSERT_TRUE(image) << comment << resultText;
        CString text;
        image->GetCustomData().GetString(ATTRIBUTE_COMMENT, text);
        EXPECT_EQ(ToUtf8(text), kept);
    }
    // With the 5 bytes before the text these are 9 to 13 and 105 bytes, so each remainder of a
    // division by four occurs. Filling bytes must not become part of the caption.
    for (const size_t length : {4, 5, 6, 7, 8, 100}) {
        const std::string caption = "\x1C\x02\x78" + Big(uint32_t(length), 2) + std::string(length, 't');
        Image image = MakeGradient(8, 8);
        SetProfiles(*image, {{"iptc", caption}});
        image = saveTwice("a.tif", std::move(image));
        ASSERT_TRUE(image) << length << resultText;
        // Just one profile with the same bytes: neither a second copy nor filling came along.
        EXPECT_THAT(GetProfiles(*image), testing::ElementsAre(testing::Field(&ImageProfile::bytes, caption)));
    }
    auto image = std::make_unique<CLayerBitmap>();
    auto* greys = new rgbaBitmap(16, 16);
    // All 256 greys are different, and the black one is transparent, so the palette of the XPM is
    // full.
    for (int i = 0; i < 256; i++)
        greys->GetPixels()[size_t(i)] = {uint8_t(i), uint8_t(i), uint8_t(i), uint8_t(i ? 0 : 255)};
    image->AddLayer(greys);
    const std::string before = GetBytes(greys);
    image = saveTwice("a.xpm", std::move(image));
    ASSERT_TRUE(image) << resultText;
    EXPECT_EQ(GetBytes(image->GetLayer(0)->As<rgbaBitmap>().Get()), before);
}

TEST_F(ImageFileTest, TransparencyStaysInEveryKindOfPicture) {
    const CRef colors(new rgbaBitmap(8, 4));
    // The first nine pixels are transparent, which is one row of 8 and one pixel more, so a mask
    // with rows in the wrong order would not match.
    for (int i = 0; i < 32; i++)
        colors->GetPixels()[size_t(i)] = {uint8_t(i % 4 * 80), 90, 20, uint8_t(i < 9 ? 255 : 0)};
    const std::string mask = std::string(9, '\xFF') + std::string(23, '\0');
    for (const BitmapType type : {BITMAP_RGBA, BITMAP_GA, BITMAP_INDEXED, BITMAP_G8}) {
        CLayerBitmap image;
        image.AddLayer(colors->CopyAsType(type));
        // Types without alpha of their own get it as a second layer, and the writers have to treat
        // both forms alike.
        if (!image.GetLayer(0)->HasAlpha()) image.AddLayer(colors->CopyAsType(BITMAP_ALPHA));
        for (const char* name : {"a.gif", "a.png", "a.png8", "a.mng", "a.tif", "a.tga", "a.ico"}) {
            ASSERT_TRUE(Save(name, image)) << name << resultText;
            const Image back = Read(name);
            // The last format read decides which form the transparency takes, so it is asked of
            // the image and not of a layer.
            ASSERT_TRUE(back && back->GetTransparency()) << name << ' ' << type;
            EXPECT_EQ(GetBytes(back->GetTransparency()->As<alphaBitmap>().Get()), mask) << name << ' ' << type;
        }
    }
}

TEST_F(ImageFileTest, PalettesAndInksComeBackFromFormatsWithFaultyWriters) {
    const Image black = MakeGradient(20, 17), colors = MakeGradient(4, 4, 200);
    // Each format is paired with the type of layer that it is meant to store: a palette, single
    // bits or inks.
    const std::tuple<const char*, CLayerBitmap*, BitmapType> cases[] = {{"a.dib", colors.get(), BITMAP_INDEXED},
                                                                        {"a.viff", black.get(), BITMAP_MONOCHROME},
                                                                        {"a.dpx", colors.get(), BITMAP_CMYK}};
    for (const auto& [name, source, type] : cases) {
        CLayerBitmap image;
        image.AddLayer(source->GetLayer(0)->CopyAsType(type));
        ASSERT_TRUE(Save(name, image)) << name << resultText;
        const Image back = Read(name);
        ASSERT_TRUE(back) << name << resultText;
        EXPECT_LT(CompareBitmap(back->GetLayer(0), image.GetLayer(0)), 1) << name;
    }
}

TEST_F(ImageFileTest, CineonPixelsStayInTheirPlaceBehindDataOfOthers) {
    ASSERT_TRUE(Save("plain.cin", *MakeGradient(20, 17, 99))) << resultText;
    // The first number in the header is where the pixels start, and the one at 16 is the length of
    // the data that others may put before them.
    constexpr size_t kPlaceAt = 4, kLengthAt = 16, kHeaderSize = 2048;
    const std::string data(3000, 'u');
    // Puts 3000 foreign bytes behind the header and moves the start of the pixels to 5048. The
    // numbers are replaced by as many bytes, so the place to insert at stays right.
    const Image image = Decode("user.cin", folder.Read("plain.cin")
                                               .replace(kPlaceAt, 4, Big(uint32_t(kHeaderSize + data.size()), 4))
                                               .replace(kLengthAt, 4, Big(uint32_t(data.size()), 4))
                                               .insert(kHeaderSize, data));
    ASSERT_TRUE(image && Save("saved.cin", *image)) << resultText;
    const Image plain = Read("plain.cin"), saved = Read("saved.cin");
    ASSERT_TRUE(plain && saved) << resultText;
    EXPECT_EQ(GetBytes(image->GetLayer(0)), GetBytes(plain->GetLayer(0)));
    // Saved again, the header must agree with where the pixels now lie, whether the foreign data
    // was kept or not.
    EXPECT_LT(CompareBitmap(saved->GetLayer(0), plain->GetLayer(0)), 1);
}

/// Linear in an EXR, and multiplied by their alpha; in a PSD on white or not; in a TGA perhaps without a use for it.
TEST_F(ImageFileTest, ColoursAndAlphaAreTakenAsTheFormatMeansThem) {
    CLayerBitmap image;
    auto* colors = new rgbaBitmap(2, 1);
    // An alpha of 0 is opaque, and 127 leaves 128 of 255 visible.
    colors->GetLine(0)[0] = {188, 188, 10, 0};
    colors->GetLine(0)[1] = {188, 188, 10, 127};
    image.AddLayer(colors);
    ASSERT_TRUE(Save("a.exr", image)) << resultText;
    Magick::Image stored(ToUtf8(folder.File("a.exr")));
    // Read by ImageMagick directly, to see what lies in the file: 188 on the screen is 0.503 in
    // linear light, and times 128 / 255 it is 0.252.
    EXPECT_NEAR(stored.getConstPixels(0, 0, 2, 1)[0].red / 65535., 0.503, 0.002);
    EXPECT_NEAR(stored.getConstPixels(0, 0, 2, 1)[1].red / 65535., 0.252, 0.002);
    // Reading has to divide by the alpha and go back to screen values, so the second pixel is 188
    // again.
    EXPECT_LT(CompareBitmap(Read("a.exr")->GetLayer(0), colors), 1);

    float gamma = 0;
    ASSERT_TRUE(Save("a.dpx", image)); // whose colours are the screen's, though ImageMagick calls them linear
    Read("a.dpx")->GetCustomData().GetFloat(ATTRIBUTE_GAMMA, gamma);
    // 0.4545 is 1 / 2.2, the gamma of colours meant for the screen.
    EXPECT_NEAR(gamma, 0.4545, 0.001);

    // The 0xFFFF is a layer count of -1: one layer, and the sign says that the fourth plane of the
    // merged picture is its alpha.
    const auto makePsd = [](const std::string& planes) {
        const std::string layers =
            Big(0xFFFF, 2) + std::string(18, '\0') + "8BIMnorm" + std::string(8, '\0') + Big(0, 2); // with alpha
        return "8BPS" + Big(1, 2) + std::string(6, '\0') + Big(4, 2) + Big(1, 4) + Big(2, 4) + Big(8, 2) + Big(3, 2) +
               std::string(8, '\0') + Big(uint32_t(layers.size()) + 8, 4) + Big(uint32_t(layers.size()), 4) + layers +
               Big(0, 4) + Big(0, 2) + planes;
    };
    // The planes are red, green, blue and alpha, with two pixels each. On white, 188 at 128 of 255
    // is stored as 188 * 128 / 255 + 127 = 221, and 10 as 132. Both files must give the same
    // colours.
    for (const auto& [name, planes] : {std::pair("plain", Bytes({188, 188, 188, 188, 10, 10, 255, 128})),
                                       {"on white", Bytes({188, 221, 188, 221, 10, 132, 255, 128})}}) {
        const Image back = Decode("a.psd", makePsd(planes));
        ASSERT_TRUE(back) << name << resultText;
        EXPECT_LT(CompareBitmap(back->GetLayer(0), colors), 1) << name;
    }

    // 32 bits a pixel, but the last header byte, 32, sets the order of rows and leaves the number
    // of alpha bits at 0. The fourth byte then means nothing.
    const Image opaque =
        Decode("a.tga", Bytes({0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 1, 0, 32, 32}) + Bytes({30, 20, 10, 0}));
    ASSERT_TRUE(opaque) << resultText;
    EXPECT_FALSE(opaque->GetTransparency());
    EXPECT_EQ(GetColor(*opaque, 0, 0), (rgbPixel{10, 20, 30}));
}

// Each failing read has to leave one result that tells why, and the user hears of it at most once,
// even if several parsers were tried.
TEST_F(ImageFileTest, ReadingFailsWithOneReason) {
    EXPECT_FALSE(Read("missing.png"));
    EXPECT_EQ(result, IO_CANNOT_OPEN);
    EXPECT_FALSE(Decode("a.unheard", "x"));
    EXPECT_EQ(result, IO_UNKNOWN_TYPE);
    EXPECT_FALSE(Decode("empty.png", ""));
    EXPECT_EQ(result, IO_BAD_FORMAT);
    ASSERT_TRUE(Save("whole.png", *MakeGradient(64, 64)));
    // The first 150 bytes still hold a sound header, so the failure comes from the missing rows.
    EXPECT_FALSE(Decode("cut.png", folder.Read("whole.png").substr(0, 150)));
    EXPECT_EQ(result, IO_BAD_FORMAT);
    // The content is a drawing whatever the name says. It is refused with a text of its own, not
    // as a damaged PNG.
    EXPECT_FALSE(Decode("drawing.png",
                        R"(<?xml version="1.0"?><svg xmlns="http://www.w3.org/2000/svg" width="4" height="4"/>)"));
    EXPECT_EQ(result, IO_CUSTOM_TEXT);
    EXPECT_FALSE(Decode("new.xcf", "gimp xcf v011" + std::string(1, '\0') + Big(8, 4) + Big(8, 4) + Big(0, 4)));
    EXPECT_THAT(resultText, testing::HasSubstr("GIMP"));

    CUser user; // both parsers of the extension fail
    C2DIo io(CFileNameSpec(folder.Write("bad.bmp", "BMnonsense"), 0), FILE_PARSER_LOADING);
    ASSERT_EQ(io.PrepareReading(), IO_BITMAP_READY);
    EXPECT_FALSE(io.Read(0));
    // Two failed attempts, but a single message.
    EXPECT_EQ(user.messages.size(), 1u);

    EXPECT_EQ(C2DIo(CFileNameSpec(folder.Write("a.swf", "FWS"), 0), FILE_PARSER_LOADING).PrepareReading(),
              IO_BITMAP_FAILED);
    // An SWF gets a notice in place of a message, so the count of messages stays at 1.
    EXPECT_EQ(user.notices, std::vector{7003u});
    EXPECT_EQ(user.messages.size(), 1u);

    ASSERT_TRUE(Save("a.png", *MakeGradient(64, 64)));
    SetCancelThread(true);
    EXPECT_FALSE(Read("a.png"));
    // Must be taken back at once, since the mark stays with the thread and would cancel later
    // reads, too.
    SetCancelThread(false);
    EXPECT_EQ(result, IO_CANCELLED);
}

TEST_F(ImageFileTest, TheNextParserTakesOverWithTheNeededSize) {
    ASSERT_TRUE(Save("a.jpg", *MakeGradient(640, 480)));
    // A JPEG under the name of a BMP: the first parser for this ending gives up, and the one that
    // goes by the content reads it.
    const Image image = ReadPath(folder.Write("photo.bmp", folder.Read("a.jpg")));
    ASSERT_TRUE(image);
    // The class names the parser that succeeded in the end.
    EXPECT_EQ(image->GetFilename().GetClass(), "BMPM"_4cc);

    // The size passed here has to reach the parser that does the work: 640 x 480 comes out at a
    // quarter, 160 wide, and still in ImageMagick's own type of layer.
    const Image preview = ReadPath(folder.File("a.jpg"), 0, FILE_PARSER_FAST_PREVIEW, {160, 120});
    ASSERT_TRUE(preview);
    EXPECT_EQ(preview->GetLayerType(0), BITMAP_MAGICK);
    EXPECT_EQ(preview->GetWidth(), 160);
}

TEST_F(ImageFileTest, PicturesNeededSmallShowWhole) {
    for (const char* name : {"a.dib", "a.fax", "a.j2c", "a.jbig", "a.jp2", "a.pcd"}) {
        ASSERT_TRUE(Save(name, *MakeGradient(640, 480))) << name << resultText;
        const Image whole = Read(name);
        ASSERT_TRUE(whole) << name << resultText;
        // One side is smaller than the picture and one larger. For these formats neither may lead
        // to a reduced or cropped picture, so the pixels equal those of a plain read.
        for (const int side : {150, 2048}) {
            const Image small = ReadPath(folder.File(name), 0, 0, {side, side});
            ASSERT_TRUE(small) << name << side << resultText;
            EXPECT_TRUE(GetBytes(small->GetLayer(0)) == GetBytes(whole->GetLayer(0))) << name << side;
        }
    }
}

TEST_F(ImageFileTest, FramesGoIntoOneFileOrIntoNumberedOnes) {
    CFrameBitmap frames;
    // The blue value marks the frame, so that a mix-up shows below.
    for (const uint8_t blue : {10, 20, 30}) frames.AddTailFrame(MakeGradient(8, 8, blue).release());
    // A BMP holds one picture, so three files are written. The 12 at the end of the name gives way
    // to 0001, 0002 and 0003.
    ASSERT_TRUE(Save("shot12.bmp", frames));
    ASSERT_TRUE(Save("pages.tif", frames));
    for (int i = 0; i < 3; i++) {
        const Image single = Read("shot000" + std::to_string(i + 1) + ".bmp"), page = Read("pages.tif", i);
        ASSERT_TRUE(single && page) << i;
        EXPECT_EQ(GetColor(*single, 0, 0).b, 10 * (i + 1));
        EXPECT_EQ(GetColor(*page, 0, 0).b, 10 * (i + 1));
        EXPECT_EQ(page->GetFileCurrentFrame(), unsigned(i));
        EXPECT_EQ(page->GetFileFrameNbr(), 3u);
    }
    EXPECT_FALSE(Read("pages.tif", 5));
    // A frame beyond the end gives no image, but the file itself is sound, so the result is not an
    // error.
    EXPECT_EQ(result, IO_SUCCESS);

    // ImageMagick says that these hold several.
    for (const char* extension : {"sgi", "ipl", "fax"}) {
        ASSERT_TRUE(Save(std::string("page1.") + extension, frames)) << extension << resultText;
        EXPECT_TRUE(Read(std::string("page0001.") + extension) && Read(std::string("page0003.") + extension));
    }
    CFrameBitmap pages; // whose resolution makes another kind of MNG
    // Pages read from the TIFF bring its attributes along, which new gradients lack.
    for (int i = 0; i < 3; i++) pages.AddTailFrame(Read("pages.tif", i).release());
    ASSERT_TRUE(Save("pages.mng", pages)) << resultText;
    const Image last = Read("pages.mng", 2);
    EXPECT_TRUE(last && GetColor(*last, 0, 0).b == 30);
}

TEST_F(ImageFileTest, OneOfManyPicturesNeedsNoRoomForTheOthers) {
    constexpr int kCount = 12, kSide = 200;
    CFrameBitmap frames;
    for (int i = 0; i < kCount; i++) frames.AddTailFrame(MakeGradient(kSide, kSide, uint8_t(20 * i)).release());
    ASSERT_TRUE(Save("pages.tif", frames));
    ASSERT_TRUE(Save("pages.ppm", frames));
    // The section of layers in a PSD: the count, then a record for each layer, and after all
    // records the pixels of all channels.
    std::string layers = Big(kCount, 2);
    for (int i = 0; i < kCount; i++) {
        layers += std::string(8, '\0') + Big(kSide, 4) + Big(kSide, 4) + Big(3, 2);
        // The length of a channel includes the two bytes in front of its pixels that tell the
        // compression, here 0 for none.
        for (int channel = 0; channel < 3; channel++) layers += Big(uint32_t(channel), 2) + Big(kSide * kSide + 2, 4);
        // The first of the four bytes after the name is the opacity, 255. Then come 12 more bytes,
        // announced by their length.
        layers += "8BIMnorm" + Big(0xFF000000, 4) + Big(12, 4) + std::string(12, '\0');
    }
    for (int i = 0; i < 3 * kCount; i++) layers += Big(0, 2) + std::string(kSide * kSide, '\x40');
    // The merged picture is 0x50 throughout and the layers are 0x40, so the blue value tells which
    // of them was read.
    folder.Write("layers.psd", "8BPS" + Big(1, 2) + std::string(6, '\0') + Big(3, 2) + Big(kSide, 4) + Big(kSide, 4) +
                                   Big(8, 2) + Big(3, 2) + std::string(8, '\0') + Big(uint32_t(layers.size()) + 8, 4) +
                                   Big(uint32_t(layers.size()), 4) + layers + Big(0, 4) + Big(0, 2) +
                                   std::string(kSide * kSide * 3, '\x50'));

    // For playing, the same object is asked for many frames, so it may keep what it has decoded.
    const auto openToPlay = [&](const char* file) {
        auto io = std::make_unique<C2DIo>(CFileNameSpec(folder.File(file), 0),
                                          FILE_PARSER_LOADING | FILE_PARSER_PLAYING | kQuiet);
        EXPECT_EQ(io->PrepareReading(), IO_BITMAP_READY);
        return io;
    };
    for (const char* file : {"pages.ppm", "layers.psd"}) {
        const auto io = openToPlay(file);
        EXPECT_TRUE(Image(io->Read(0)));
        const std::string whole = folder.Read(file);
        // Empties the file after the first frame. The last one can then come from memory alone.
        folder.Write(file, ""); // nothing is decoded twice
        EXPECT_TRUE(Image(io->Read(kCount - 1))) << file;
        // The later steps read these files again, so their content has to be put back.
        folder.Write(file, whole);
    }

    // 200 * 200 * 10 * 4 = 1,600,000. The limit holds to the end of the test, since the object
    // lives that long, and each read below has to manage with it.
    const CMagickLimits limits(kSide * kSide * 10 * 4);
    // The first and the last page of the TIFF are tried, since a reader that decodes from the
    // start could still manage the first.
    for (const auto& [file, frame] : {std::pair("pages.tif", 0), {"pages.tif", 11}, {"pages.ppm", 0}}) {
        const Image image = Read(file, frame);
        ASSERT_TRUE(image) << file << resultText;
        EXPECT_EQ(GetColor(*image, 0, 0).b, 20 * frame);
        EXPECT_EQ(image->GetFileFrameNbr(), unsigned(kCount));
    }
    EXPECT_TRUE(Image(openToPlay("layers.psd")->Read(0)));
    const Image merged = Read("layers.psd");
    ASSERT_TRUE(merged) << resultText;
    EXPECT_EQ(GetColor(*merged, 0, 0).b, 0x50);
    // The merged picture counts as a frame of its own, in front of the twelve layers.
    EXPECT_EQ(merged->GetFileFrameNbr(), unsigned(kCount) + 1);
    // A single layer does not fit under the limit, and the text names the file where it can be
    // raised.
    EXPECT_FALSE(Read("layers.psd", 2));
    EXPECT_THAT(resultText, testing::HasSubstr("policy.xml"));
    // Leaves almost nothing, so that filters and writers fail as well. The merged picture was read
    // before and stays usable.
    const CMagickLimits none(1);
    EXPECT_FALSE(merged->GetLayer(0)->MedianFilter(1));
    EXPECT_FALSE(Save("a.png", *merged));
    EXPECT_THAT(resultText, testing::HasSubstr("policy.xml"));
}

TEST_F(ImageFileTest, SavingAsksAndLeavesImageAndOldFileAlone) {
    CUser user;
    const Image image = MakeGradient(300, 300);
    // Flags of 0 leave the dialogs and questions on, unlike the quiet saving used in most tests.
    ASSERT_TRUE(Save("a.gif", *image, 0));
    EXPECT_EQ(user.dialogs, std::vector<unsigned>{DIALOG_GIF});
    EXPECT_EQ(user.messages.size(), 1u); // the conversion
    // The conversion to a palette is made on a copy; the caller's image still has its one layer.
    EXPECT_EQ(image->GetSize(), 1);

    folder.Write("old.gif", "old");
    user.answer = IDNO;
    EXPECT_FALSE(Save("old.gif", *image, 0));
    EXPECT_EQ(result, IO_CANCELLED);
    // The user refuses to replace the old file, and after that no question about the conversion
    // follows.
    EXPECT_EQ(user.messages.size(), 2u); // the question alone
    user.accepts = false;
    EXPECT_FALSE(Save("old.gif", *image, 0));
    EXPECT_EQ(folder.Read("old.gif"), "old");

    folder.Write("old.png", "old");
    {
        // In a block of its own, so that the limit is gone before the next saving. Writing fails
        // here after it was begun, and the old file must still be whole.
        const CMagickLimits none(1);
        EXPECT_FALSE(Save("old.png", *image));
    }
    EXPECT_EQ(folder.Read("old.png"), "old");
    EXPECT_FALSE(Save("nowhere/a.png", *image));
    EXPECT_EQ(result, IO_CANNOT_OPEN);
    EXPECT_FALSE(Save("a.zor", *image)); // no depths
    // A movie needs options from a dialog, which silent saving may not show.
    EXPECT_FALSE(Save("a.avi", *image, FILE_PARSER_SILENT));
    EXPECT_EQ(result, IO_WRONG_OPTIONS);

    user.accepts = true;
    user.chosen = folder.File("chosen.bmp");
    C2DIo unnamed("PNG "_4cc, 0);
    // The picture starts without a name and as a PNG. The name that the user picks decides the
    // format, so a BMP is written.
    ASSERT_TRUE(unnamed.PrepareSaving(*image, 1) == IO_BITMAP_READY && unnamed.Save(*image, 0));
    EXPECT_EQ(folder.Read("chosen.bmp").substr(0, 2), "BM");
}

/// What is written without a question comes back.
TEST_F(ImageFileTest, TheUserHearsWhatAFormatLosesAndMayStop) {
    CLayerBitmap image;
    auto* colors = new rgbaBitmap(32, 32);
    // Four colours, with the first 300 of 1024 pixels fully transparent and the rest opaque, so
    // there is no half transparency to lose.
    for (int i = 0; i < 1024; i++)
        colors->GetPixels()[size_t(i)] = {uint8_t(i % 4 * 80), 90, 20, uint8_t(i < 300 ? 255 : 0)};
    image.AddLayer(colors);
    CUser user;
    for (const char* name :
         {"a.avs", "a.bmp", "a.cin", "a.dib", "a.dpx", "a.fits", "a.gif87", "a.hrz", "a.ico", "a.jp2", "a.jpg",
          "a.mtv", "a.pam", "a.pct", "a.pcx", "a.png", "a.ppm",  "a.sgi",   "a.tga", "a.tif", "a.viff"}) {
        user.messages.clear();
        ASSERT_TRUE(Save(name, image, FILE_PARSER_DEFAULT_OPTIONS)) << name << resultText;
        const Image back = Read(name);
        ASSERT_TRUE(back) << name << resultText;
        const bool isTold = !user.messages.empty() && user.messages[0].find("- Transparency\n") != std::string::npos;
        // Works in both directions: a loss must be announced, and what is announced must be lost.
        // The expectation follows from the file read back and needs no list of formats.
        EXPECT_EQ(isTold, !back->GetTransparency()) << name;
    }
    // Place of the number of bits in the header of a DIB, which has no file header in front.
    constexpr size_t kBitsAt = 14;
    EXPECT_EQ(folder.Read("a.dib")[kBitsAt], 24) << "other programs see no alpha there";

    folder.Write("old.jpg", "old");
    user.answer = IDNO;
    EXPECT_FALSE(Save("old.jpg", image, FILE_PARSER_DEFAULT_OPTIONS));
    EXPECT_EQ(folder.Read("old.jpg"), "old");

    user.answer = IDYES;
    user.messages.clear();
    // The picture still has an alpha channel, but nothing in it is transparent. Nothing is lost,
    // so nothing is asked.
    std::ranges::fill(colors->GetPixels(), rgbaPixel{9, 9, 9, 0});
    EXPECT_TRUE(Save("opaque.jpg", image, FILE_PARSER_DEFAULT_OPTIONS) && user.messages.empty());
    // One grey value of 16 bits each. 7, 7 is 7 * 257 and equals an 8-bit 7 exactly, while 7, 9
    // lies between two such values.
    const Image shallow = Decode("a.pgm", "P5 1 1 65535\n" + Bytes({7, 7})),
                deep = Decode("b.pgm", "P5 1 1 65535\n" + Bytes({7, 9}));
    ASSERT_TRUE(shallow && deep) << resultText;
    EXPECT_TRUE(Save("a.png", *shallow, FILE_PARSER_DEFAULT_OPTIONS) && user.messages.empty());
    // Here the lower bits are lost, which is worth one question.
    EXPECT_TRUE(Save("a.png", *deep, FILE_PARSER_DEFAULT_OPTIONS) && user.messages.size() == 1);
    CLayerBitmap inks;
    inks.AddLayer(colors->CopyAsType(BITMAP_CMYK));
    ASSERT_TRUE(Save("inks.tif", inks));
    // Reading turned the inks into screen colours, and saving over the same file would lose them
    // for good.
    EXPECT_TRUE(Save("inks.tif", *Read("inks.tif"), FILE_PARSER_DEFAULT_OPTIONS));
    EXPECT_THAT(user.messages.back(), testing::HasSubstr("printing inks"));
    user.messages.clear();
    image.CreateLayer(BITMAP_Z, true, false);
    // The first of three images in its file, so two others are missing from a PNG.
    image.SetFileFrameInfo(1, 3);
    EXPECT_TRUE(Save("b.png", image, FILE_PARSER_DEFAULT_OPTIONS));
    EXPECT_THAT(user.messages, testing::ElementsAre(testing::AllOf(testing::HasSubstr("Z-Buffer"),
                                                                   testing::HasSubstr("other images of its file: 2"))));
}

TEST_F(ImageFileTest, TheUserHearsOfColoursSizeAndOrientationOnce) {
    CLayerBitmap image;
    image.AddLayer(MakeGradient(30, 20)->GetLayer(0)->CopyAsType(BITMAP_RGBA));
    // A single half transparent pixel has to be enough to be noticed.
    static_cast<rgbaBitmap*>(image.GetLayer(0))->GetPixels()[0].a = 100;
    image.GetCustomData().SetUInt(ATTRIBUTE_ORIENTATION, 6);
    const char *colors = "- Colors that", *half = "- Half transparency", *turn = "- Its orientation";
    // Parts of the text that must appear for each format. They need not be all that it says, but
    // an empty list means that no question comes.
    const std::pair<const char*, std::vector<std::string>> cases[] = {{"a.pgm", {colors, turn}},
                                                                      {"a.pbm", {colors}},
                                                                      {"a.otb", {colors}},
                                                                      {"a.xpm", {half, colors}},
                                                                      {"a.png8", {half, colors}},
                                                                      {"a.png24", {half, turn}},
                                                                      {"a.png", {turn}},
                                                                      {"a.gif", {half, colors}},
                                                                      {"a.hrz", {"size", "256 x 240"}},
                                                                      {"a.pcd", {"768 x 512", turn}},
                                                                      {"a.tif", {}},
                                                                      {"a.jpg", {"- Transparency"}}};
    CUser user;
    for (const auto& [name, losses] : cases) {
        user.messages.clear();
        ASSERT_TRUE(Save(name, image, FILE_PARSER_DEFAULT_OPTIONS)) << name << resultText;
        EXPECT_EQ(user.messages.empty(), losses.empty()) << name;
        for (const std::string& loss : losses) EXPECT_THAT(user.messages[0], testing::HasSubstr(loss)) << name;
        const Image back = Read(name);
        ASSERT_TRUE(back) << name << resultText;
        const bool isTold = !user.messages.empty() && user.messages[0].find(turn) != std::string::npos;
        // 6 is the orientation set above; a file that gives it back must not be said to lose it.
        EXPECT_EQ(isTold, GetUIntOr(back->GetCustomData(), ATTRIBUTE_ORIENTATION, 0) != 6) << name;
        user.messages.clear();
        // What the format cannot hold is gone after the first round, so saving the same picture
        // again has no loss to tell.
        ASSERT_TRUE(Save(name, *back, FILE_PARSER_DEFAULT_OPTIONS)) << name << resultText;
        EXPECT_THAT(user.messages, testing::IsEmpty()) << name;
    }
}

TEST_F(ImageFileTest, LargePicturesBecomeIconsWithTheUsersLeave) {
    CUser user;
    ASSERT_TRUE(Save("a.ico", *MakeGradient(600, 300, 99), FILE_PARSER_DEFAULT_OPTIONS)) << resultText;
    // 600 x 300 is made to fit into the 256 pixels that an icon may have at most, and keeps its
    // shape: 256 x 128.
    EXPECT_THAT(user.messages, testing::ElementsAre(testing::HasSubstr("256 x 128 pixels")));
    const Image icon = Read("a.ico");
    ASSERT_TRUE(icon) << resultText;
    EXPECT_EQ(CSize(icon->GetWidth(), icon->GetHeight()), CSize(256, 128));
    // Red rises from left to right, so the middle is near 128. A picture that was cropped and not
    // scaled would miss this.
    EXPECT_NEAR(GetColor(*icon, 128, 64).r, 128, 3);
}

/// What is written without a question comes back here, too.
TEST_F(ImageFileTest, TheUserHearsWhichDataOfAPhotoAFormatLoses) {
    // One entry, the maker of the camera, with a text of 4 bytes including its final 0. The other
    // four zeros say that no further directory follows.
    const std::string make = "Exif" + Bytes({0, 0}) + "MM" + Big(42, 2) + Big(8, 4) + Big(1, 2) + Big(271, 2) +
                             Big(2, 2) + Big(4, 4) + "abc" + std::string(5, '\0');
    std::string colors(132, '\0');
    for (int i = 0; i < 100; i++) colors += char(i * i); // PNG readers refuse what could be stored too briefly
    // The first four bytes must give the true length, 232, so they are set after the data was
    // added.
    colors.replace(0, 4, Big(uint32_t(colors.size()), 4))
        .replace(8, 4, Big(0x02100000, 4))
        .replace(12, 12, "mntrRGB XYZ ");
    // The mark that each ICC profile carries at byte 36, and at 68 the white of D50.
    colors.replace(36, 4, "acsp").replace(68, 12, Big(0xF6D6, 4) + Big(0x10000, 4) + Big(0xD32D, 4));
    const std::string caption = "\x1C\x02\x78" + Big(4, 2) + "text";
    const Image photo = MakeGradient(32, 32, 99);
    SetProfiles(*photo, {{"exif", make}, {"iptc", caption}, {"icc", colors}});
    photo->GetCustomData().SetString(ATTRIBUTE_COMMENT, L"hello");
    // The same text as in the Exif data, as a reader would have left it after loading such a
    // photo.
    photo->GetCustomData().SetString(ExifAttribute(271), L"abc");

    CUser user;
    for (const char* name : {"a.avs",  "a.bmp", "a.cin", "a.dcx", "a.dib", "a.dpx",    "a.exr",  "a.fits",  "a.gif",
                             "a.hrz",  "a.ico", "a.jng", "a.jp2", "a.jpg", "a.mng",    "a.mtv",  "a.palm",  "a.pam",
                             "a.pbm",  "a.pnm", "a.pct", "a.pcx", "a.pgm", "a.png",    "a.png8", "a.png24", "a.ppm",
                             "a.ptif", "a.ras", "a.sgi", "a.tga", "a.tif", "a.tiff64", "a.viff", "a.xpm"}) {
        if (!fileGetClass(folder.File(name))) continue; // some are packages of their own
        user.messages.clear();
        ASSERT_TRUE(Save(name, *photo, FILE_PARSER_DEFAULT_OPTIONS)) << name << resultText;
        const Image back = Read(name);
        ASSERT_TRUE(back) << name << resultText;
        // Looks for a part of the bytes and not for all, since writers may pack the data anew.
        const auto keeps = [&](const char* profile, const std::string& part) {
            return std::ranges::any_of(GetProfiles(*back), [&](const ImageProfile& p) {
                return p.name == profile && p.bytes.find(part) != p.bytes.npos;
            });
        };
        // The losses come in a single message, so the first one has all of them.
        const std::string told = user.messages.empty() ? "" : user.messages[0];
        const auto isTold = [&](const char* loss) { return told.find(loss) != told.npos; };
        // Again both directions at once: told if, and only if, the data is missing from the file
        // read back. A format added to the list needs no further change.
        EXPECT_EQ(isTold("- What the camera"), !keeps("exif", "abc")) << name;
        EXPECT_EQ(isTold("- Its author"), !keeps("iptc", "text")) << name;
        EXPECT_EQ(isTold("- Its color profile"), !keeps("icc", "acsp")) << name;
        EXPECT_EQ(isTold("- Its comment"), !back->HasImageAttribute(ATTRIBUTE_COMMENT)) << name;
    }

    const Image drawing = MakeGradient(8, 8); // with what programs write into every file
    // The caption holds just the number of its version, the XMP data just the program, and the
    // color profile cannot be used. None of it is worth a question.
    SetProfiles(*drawing,
                {{"iptc", Bytes({0x1C, 2, 0, 0, 2, 0, 4})}, {"xmp", "<xmp:CreatorTool>"}, {"icc", "sRGB, damaged"}});
    user.messages.clear();
    EXPECT_TRUE(Save("a.tga", *drawing, FILE_PARSER_DEFAULT_OPTIONS)) << resultText;
    EXPECT_THAT(user.messages, testing::IsEmpty());
}

TEST_F(ImageFileTest, ColorProfilesCountByTheirColorsNotTheirName) {
    // The first call has no buffer and only gives the size; the second one fills the string.
    const auto save = [](cmsHPROFILE profile) {
        cmsUInt32Number size = 0;
        cmsSaveProfileToMem(profile, nullptr, &size);
        std::string bytes(size, '\0');
        cmsSaveProfileToMem(profile, bytes.data(), &size);
        return bytes;
    };
    const std::unique_ptr<void, decltype(&cmsCloseProfile)> profile(cmsCreate_sRGBProfile(), cmsCloseProfile);
    // The curve is a copy, since what cmsReadTag returns still belongs to the profile.
    const std::unique_ptr<cmsToneCurve, decltype(&cmsFreeToneCurve)> line(cmsBuildGamma(nullptr, 1), cmsFreeToneCurve),
        curve(cmsDupToneCurve(static_cast<cmsToneCurve*>(cmsReadTag(profile.get(), cmsSigRedTRCTag))),
              cmsFreeToneCurve);
    const std::unique_ptr<void, decltype(&cmsCloseProfile)> gray(cmsCreateGrayProfile(cmsD50_xyY(), curve.get()),
                                                                 cmsCloseProfile);
    // Taken before the curves are replaced, as the same profile is changed right after this.
    const std::string usual = save(profile.get()), usualGray = save(gray.get());
    for (const cmsTagSignature tag : {cmsSigRedTRCTag, cmsSigGreenTRCTag, cmsSigBlueTRCTag})
        ASSERT_TRUE(cmsWriteTag(profile.get(), tag, line.get()));
    const std::string linear = save(profile.get()); // its name is still that of sRGB

    const Image image = MakeGradient(16, 16);
    // Makes all pixels grey, so that a profile for greys fits the picture, too.
    for (rgbPixel& pixel : static_cast<rgbBitmap*>(image->GetLayer(0))->GetPixels())
        pixel = {pixel.r, pixel.r, pixel.r};
    // The plain sRGB profile and its grey counterpart change nothing that a TGA would show, so
    // leaving them out is no loss. The linear one gives other colours.
    for (const auto& [bytes, isLoss] : {std::pair(usual, false), {usualGray, false}, {linear, true}}) {
        SetProfiles(*image, {{"icc", bytes}});
        // A new one in each round, so that the messages are counted from 0.
        CUser user;
        ASSERT_TRUE(Save("a.tga", *image, FILE_PARSER_DEFAULT_OPTIONS)) << resultText;
        EXPECT_EQ(user.messages.size(), size_t(isLoss));
    }
    // The image still carries the linear profile of the last round. A PNG may store grey pixels
    // more briefly, but then the RGB profile would no longer fit.
    ASSERT_TRUE(Save("grays.png", *image)) << resultText;
    const Image back = Read("grays.png");
    ASSERT_TRUE(back) << resultText;
    EXPECT_EQ(GetBytes(back->GetLayer(0)), GetBytes(image->GetLayer(0)));
    EXPECT_THAT(GetProfiles(*back), testing::ElementsAre(testing::Field(&ImageProfile::bytes, linear)));
}

TEST_F(ImageFileTest, WhatAnotherProgramSavedMeanwhileIsReplacedOnlyWithLeave) {
    ASSERT_TRUE(Save("a.bmp", *MakeGradient(8, 8)));
    const Image image = Read("a.bmp");
    CLayerBitmap changed;
    changed.AddLayer(image->GetLayer(0)->CopyAsType(BITMAP_RGBA));
    static_cast<rgbaBitmap*>(changed.GetLayer(0))->GetPixels()[0].a = 100;
    // Makes the edited picture count as the one read from a.bmp, with the state that the file had
    // then.
    changed.TakeFileOf(*image);
    const auto saveElsewhere = [&] { folder.Write("a.bmp", "theirs"); };
    // Has to come after the reading, or the foreign content would be the known one.
    saveElsewhere();

    CUser user;
    user.answer = IDNO;
    EXPECT_FALSE(Save("a.bmp", changed, FILE_PARSER_DEFAULT_OPTIONS));
    EXPECT_EQ(result, IO_CANCELLED);
    EXPECT_EQ(folder.Read("a.bmp"), "theirs");
    ASSERT_EQ(user.messages.size(), 1u);
    // The alpha of the picture is no loss in a BMP, so the one message is about the changed file.
    EXPECT_THAT(user.messages[0], testing::HasSubstr("Another program has changed a.bmp"));
    user.answer = IDYES;
    // The messages are not cleared between these steps, so an unchanged count means that no
    // question came.
    EXPECT_TRUE(Save("b.bmp", changed, FILE_PARSER_DEFAULT_OPTIONS) && user.messages.size() == 1) << "a new file";
    EXPECT_TRUE(Save("a.bmp", *image, FILE_PARSER_DEFAULT_OPTIONS) && user.messages.size() == 2);
    // The step before wrote the file, so its present state is known again and no question is
    // needed.
    EXPECT_TRUE(Save("a.bmp", *image, FILE_PARSER_DEFAULT_OPTIONS) && user.messages.size() == 2) << "its own file";

    ASSERT_TRUE(Save("a.jpg", changed));
    // The file is compared with its known state once more after the question. Although the answer
    // is yes, it belonged to what was shown before, and the new foreign content stays.
    user.onPrompt = [&] { folder.Write("a.jpg", "theirs"); }; // while the loss of transparency is asked about
    EXPECT_FALSE(Save("a.jpg", changed, FILE_PARSER_DEFAULT_OPTIONS));
    EXPECT_EQ(folder.Read("a.jpg"), "theirs");
}

TEST_F(ImageFileTest, AttributesSurviveTheirFileAndReachNoOther) {
    CUser user;
    Image image = MakeGradient(16, 16);
    CCustomData& attributes = image->GetCustomData();
    // Holds a letter outside ASCII and a %w, which ImageMagick would replace by the width if it
    // took the text for a format.
    attributes.SetString(ATTRIBUTE_COMMENT, L"privé 100%w");
    attributes.SetUInt(ATTRIBUTE_RES_UNIT, 2);
    attributes.SetFloat(ATTRIBUTE_RES_X, 508);
    attributes.SetFloat(ATTRIBUTE_RES_Y, 254);
    attributes.SetUInt(ATTRIBUTE_QUALITY, 60);
    // Each file is saved from the image that the one before gave back, so an attribute has to
    // survive the whole chain. The BMP comes last because it cannot hold the comment.
    for (const char* name : {"a.jpg", "b.jpg", "c.png", "d.tif", "e.bmp"}) {
        ASSERT_TRUE(Save(name, *image, 0)) << name;
        image = Read(name);
        ASSERT_TRUE(image) << name;
        CString comment;
        float x, y;
        image->GetCustomData().GetString(ATTRIBUTE_COMMENT, comment);
        image->GetCustomData().GetFloat(ATTRIBUTE_RES_X, x);
        image->GetCustomData().GetFloat(ATTRIBUTE_RES_Y, y);
        EXPECT_EQ(ToUtf8(comment), name == std::string("e.bmp") ? "" : "privé 100%w") << name;
        // A BMP and a PNG store dots per metre in whole numbers, so the value may come back
        // slightly changed.
        EXPECT_NEAR(x, 508, 0.1) << name;
        EXPECT_NEAR(y, 254, 0.1) << name;
    }
    // The quality went from a.jpg through the image into b.jpg, though no one chose it there.
    EXPECT_EQ(GetUIntOr(Read("b.jpg")->GetCustomData(), ATTRIBUTE_QUALITY, 0), 60u);
    ASSERT_TRUE(Save("other.tif", *MakeGradient(4, 4), 0));
    // A new picture after many others must not inherit their comment.
    EXPECT_FALSE(Read("other.tif")->HasImageAttribute(ATTRIBUTE_COMMENT));
}

TEST_F(ImageFileTest, PicturesPassThroughMemoryAndOptionsAreTold) {
    C2DIo io("JPEG"_4cc, kQuiet);
    CMagickParser parser(io);
    const Image image = MakeGradient(9, 5);
    const auto bytes = parser.SaveToMemory(image->GetLayer(0), "png");
    const CRef<Bitmap> back(parser.LoadFromMemory(bytes.data(), bytes.size(), "png"));
    ASSERT_TRUE(back);
    EXPECT_EQ(GetBytes(back->As<rgbBitmap>().Get()), GetBytes(image->GetLayer(0)));
    EXPECT_FALSE(parser.SaveToMemory(back.Get(), "jpg").empty());
    // Formats that the policy refuses for files are refused in memory as well, and give no bytes.
    EXPECT_TRUE(parser.SaveToMemory(*image, "msl").empty());
    EXPECT_FALSE(parser.LoadFromMemory(bytes.data(), bytes.size(), "text"));

    // With no parameters given, the text shows the defaults of the format.
    EXPECT_EQ(ToUtf8(C2DIo::GetParametersInfo({}, "JPEG"_4cc, false)), "Quality: 75\nProgressive: Yes\n");
    EXPECT_EQ(ToUtf8(C2DIo::GetParametersInfo({}, "GIF "_4cc, false)),
              "Compression: Yes\nProgressive: Yes\nAlpha: Yes\n");
    // For a format without any, there is a line that says so and not an empty text.
    EXPECT_EQ(ToUtf8(C2DIo::GetParametersInfo({}, "HDR "_4cc, true)), "No parameters\n");
}

TEST_F(ImageFileTest, AJpegsQualityIsNoneForJpeg2000) {
    const Image source = MakeGradient(64, 48, 99);
    // Low enough to do visible harm if a JPEG 2000 took it over.
    source->GetCustomData().SetUInt(ATTRIBUTE_QUALITY, 20);
    ASSERT_TRUE(Save("a.jpg", *source)) << resultText;
    // Compares with the photo as it was read, so the loss of the JPEG itself does not count.
    const auto getLoss = [&](unsigned flags) {
        const Image photo = Read("a.jpg");
        EXPECT_TRUE(Save("a.jp2", *photo, flags)) << resultText;
        return CompareBitmap(Read("a.jp2")->GetLayer(0), photo->GetLayer(0));
    };
    EXPECT_LT(getLoss(kQuiet), 1);
    CUser user;
    EXPECT_LT(getLoss(0), 1);
    // The dialog did not offer the 20 of the JPEG, which means something else for this format.
    EXPECT_EQ(user.offeredQuality, 0u);
    user.chosenQuality = 20;
    // The same number entered by the user does count, and the loss shows that it reached the
    // writer.
    EXPECT_GT(getLoss(0), 1);
}

TEST_F(ImageFileTest, ResolutionsStayTheSameInWholeNumbers) {
    const Image image = MakeGradient(8, 8);
    CCustomData& attributes = image->GetCustomData();
    attributes.SetUInt(ATTRIBUTE_RES_UNIT, 2); // as in a PNG
    // These data name a unit but no resolution, so they must not disturb the one from the
    // attributes.
    SetProfiles(*image,
                {{"xmp", R"(<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf)"
                         R"(-syntax-ns#"><rdf:Description rdf:about="" xmlns:tiff="http://ns.adobe.com/tiff/1.0/">)"
                         "<tiff:ResolutionUnit>2</tiff:ResolutionUnit></rdf:Description></rdf:RDF></x:xmpmeta>"}});
    // What 96 and 300 dots per inch become after a PNG has stored them as 3780 and 11811 per
    // metre.
    for (const auto& [read, stored] : {std::pair(96.012, 96), std::pair(299.9994, 300)}) {
        for (const char* name : {"a.jpg", "a.tif", "a.png"}) {
            // Set anew for each format, so that every round starts from the uneven value.
            for (const uint32_t code : {ATTRIBUTE_RES_X, ATTRIBUTE_RES_Y}) attributes.SetFloat(code, float(read));
            float x = 0;
            ASSERT_TRUE(Save(name, *image)) << name << resultText;
            Read(name)->GetCustomData().GetFloat(ATTRIBUTE_RES_X, x);
            EXPECT_NEAR(x, stored, 0.02) << name;
        }
    }
}

TEST_F(ImageFileTest, TextsOfPngFilesAreReadInEveryForm) {
    ASSERT_TRUE(Save("a.png", *MakeGradient(8, 8)));
    // The packed text is a zlib stream with one unpacked block: its length 7 in bytes, the same
    // number inverted, the text, and a checksum.
    const std::string file = folder.Read("a.png"),
                      packed = Bytes({0x78, 1, 1, 7, 0, 0xF8, 0xFF}) + "Häuser" + Bytes({0x0E, 0x2E, 0x03, 0x6F});
    // The length counts the text alone, without name and checksum. The checksum must fit the text,
    // so both have to be changed together.
    const auto makeChunk = [](const std::string& text, uint32_t checksum) {
        return Big(uint32_t(text.size()), 4) + "iTXt" + text + Big(checksum, 4);
    };
    // After the keyword come its end, a mark for packing and the method, then the language and the
    // translated keyword, each with a 0 at its end. The first chunk has a language, the second is
    // packed.
    const std::string chunks = makeChunk("Comment" + Bytes({0, 0, 0}) + "fr" + Bytes({0, 0}) + "été", 0x6B727B30) +
                               makeChunk("Title" + Bytes({0, 1, 0, 0, 0}) + packed, 0xD7869323);
    // 8 bytes of signature and 25 of the header chunk, which has to stay the first one.
    constexpr size_t kAfterHeader = 33;
    const Image image = Decode("texts.png", std::string(file).insert(kAfterHeader, chunks));
    ASSERT_TRUE(image) << resultText;
    CString comment, title;
    image->GetCustomData().GetString(ATTRIBUTE_COMMENT, comment);
    // The title goes to the attribute that a TIFF or Exif name of the document would have, tag
    // 269.
    image->GetCustomData().GetString(ExifAttribute(269), title);
    EXPECT_EQ(ToUtf8(comment), "été");
    EXPECT_EQ(ToUtf8(title), "Häuser");
}

/// ImageMagick runs with a policy for PDF of the test's own.
class PdfTest : public ImageFileTest {
protected:
    // Gives the variable its old value, or removes it if there was none, so that later tests find
    // the environment unchanged.
    ~PdfTest() override { m_configuration ? setenv(kVariable, m_configuration->c_str(), 1) : unsetenv(kVariable); }

    /// The last word has the policy in the user's folder; one in MAGICK_CONFIGURE_PATH yields to the system's.
    void SetRights(const std::string& rights) {
        // Policies are read when the library starts. It is closed first, and started again after
        // the file and the variable are in place.
        CloseBitmapZor(INIT_BITMAPZOR_NO_PLUGINS);
        create_directories(folder.Path() / "ImageMagick");
        folder.Write("ImageMagick/policy.xml",
                     R"(<policymap><policy domain="coder" pattern="PDF" rights=")" + rights + R"("/></policymap>)");
        setenv(kVariable, folder.Path().c_str(), 1);
        InitBitmapZor(INIT_BITMAPZOR_NO_PLUGINS);
    }

private:
    static constexpr const char* kVariable = "XDG_CONFIG_HOME";
    // Read while the test object is built, before SetRights can change it. It is a copy, since the
    // pointer from getenv may not outlast a setenv.
    const std::optional<std::string> m_configuration =
        getenv(kVariable) ? std::optional<std::string>(getenv(kVariable)) : std::nullopt;
};

TEST_F(PdfTest, ARefusalHoldsForOtherNamesAndIsExplainedOnce) {
    SetRights("none");
    CUser user;
    // An .ai file goes through the same reader as a PDF, so the refusal has to reach it under this
    // name, too.
    for (const char* name : {"a.pdf", "a.ai"}) {
        EXPECT_FALSE(Decode(name, "%PDF-1.4\n"));
        EXPECT_NE(resultText.find("policy"), std::string::npos) << resultText;
        EXPECT_FALSE(Save(name, *MakeGradient(4, 4), 0));
    }
    // Two refused readings and two refused savings, yet one notice.
    EXPECT_EQ(user.notices, std::vector{3500u});
}

TEST_F(PdfTest, PagesAreReadAtTheNeededSize) {
    // ImageMagick leaves the reading of PDF pages to Ghostscript, so without it there is nothing
    // to test.
    if (std::system("gs --version >/dev/null 2>&1") != 0) GTEST_SKIP() << "Ghostscript is not installed";
    SetRights("read|write");
    CFrameBitmap pages;
    for (const uint8_t blue : {20, 120, 220}) pages.AddTailFrame(MakeGradient(144, 72, blue).release()); // in points
    ASSERT_TRUE(Save("a.pdf", pages)) << resultText;
    for (int i = 0; i < 3; i++) {
        const Image page = Read("a.pdf", i);
        ASSERT_TRUE(page) << i << resultText;
        // 144 points are 2 inches, read at 150 dots per inch.
        EXPECT_EQ(page->GetWidth(), 2 * 150);
        EXPECT_EQ(page->GetFileCurrentFrame(), unsigned(i));
        // The blue values 20, 120 and 220 tell the pages apart, with some tolerance for the
        // conversion.
        EXPECT_NEAR(GetColor(*page, 100, 50).b, 20 + 100 * i, 4);
    }
    EXPECT_FALSE(Read("a.pdf", 3));
    const Image small = ReadPath(folder.File("a.pdf"), 0, 0, {425, 550});
    ASSERT_TRUE(small);
    // 258 pixels over 2 inches are 129 dots per inch: the wanted size lowers the 150 used
    // otherwise.
    EXPECT_EQ(small->GetWidth(), 2 * 129);
}
