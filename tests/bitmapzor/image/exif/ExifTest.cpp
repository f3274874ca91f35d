/*
 * Builds Exif data and Photoshop resources byte by byte, puts them into small JPEG files and
 * checks what is read, shown, carried to other formats and changed by lossless transforms.
 * Directory lays out entries, Segment puts the headers before them, and WithExif and WithResources
 * insert the result into a JPEG. Show reads a segment without a file, and GetText gives one tag as
 * text. Offsets count from the TIFF header of eight bytes, so a part meant for offset n stands at
 * n - 8 in a string of directories.
 */
#include "bitmapzor/image/exif/ExifReader.h"
#include "bitmapzor/image/exif/ExifTags.h"
#include "bitmapzor/image/io/ImageOptions.h"
#include "bitmapzor/image/jpeg/JpegTransform.h"
#include "bitmapzor/image/layers/Profiles.h"
#include "platform/core/TextTable.h"
#include "tests/bitmapzor/image/io/ImageFileTest.h"

namespace {

struct Entry {
    // The types are those of TIFF: 2 text, 3 short, 4 long, 5 rational, 7 raw bytes, 10 signed
    // rational. A rational takes two words, numerator and denominator. The count is written as
    // given, so a case can claim more values than it has.
    int tag, type, count;
    std::vector<uint32_t> words; // one lies in the entry, more behind the directory
};

/// A directory that stands at `start` of the TIFF structure.
std::string Directory(const std::vector<Entry>& entries, uint32_t start = 8, uint32_t next = 0, bool big = true) {
    const auto put = big ? Big : Little;
    std::string table = put(uint32_t(entries.size()), 2), values;
    for (const Entry& e : entries) {
        table += put(e.tag, 2) + put(e.type, 2) + put(e.count, 4);
        if (e.words.size() == 1) {
            // A lone short fills the first two bytes of the field in both byte orders; written as
            // a whole word it would stand in the last two when big-endian.
            table += e.type == 3 && e.count == 1 ? put(e.words[0], 2) + put(0, 2) : put(e.words[0], 4);
            continue;
        }
        // The values begin past 2 bytes of entry count, 12 for each entry and 4 for the link to
        // the next directory. With one entry at 8 that is 8 + 6 + 12 = 26.
        table += put(uint32_t(start + 6 + 12 * entries.size() + values.size()), 4);
        for (const uint32_t word : e.words) values += put(word, 4);
    }
    return table + put(next, 4) + values;
}

std::string Segment(const std::string& directories, bool big = true) {
    // The length 6 is given because a plain literal would end at its first zero byte. The 8 points
    // to the directory right behind this header, which is the default start in Directory.
    return std::string("Exif\0\0", 6) + (big ? "MM" + Big(42, 2) + Big(8, 4) : "II" + Little(42, 2) + Little(8, 4)) +
           directories;
}

std::string WithExif(std::string jpeg, const std::string& directories) {
    const std::string segment = Segment(directories);
    // Byte 20 lies behind the start marker of 2 bytes and a JFIF segment of 18, where another
    // segment may begin. The stored length counts its own two bytes but not the marker.
    return jpeg.insert(20, "\xFF\xE1" + Big(uint32_t(segment.size() + 2), 2) + segment);
}

std::string Resource(int id, const std::string& data) {
    // The two zero bytes after the id are an empty name. Odd data gets a padding byte, which the
    // stored size leaves out.
    return "8BIM" + Big(id, 2) + Big(0, 2) + Big(uint32_t(data.size()), 4) + data + std::string(data.size() % 2, 0);
}

std::string WithResources(std::string jpeg, const std::string& resources) {
    // 16 is the length field itself plus the 14 bytes of the signature with its zero.
    return jpeg.insert(20, "\xFF\xED" + Big(uint32_t(resources.size() + 16), 2) + std::string("Photoshop 3.0\0", 14) +
                               resources);
}

std::string GetText(const CLayerBitmap& image, int tag) {
    CTagValue value;
    return image.GetImageAttribute(ExifAttribute(uint16_t(tag)), value, TAGDATA_TEXT) ? ToUtf8(value.GetText())
                                                                                      : "absent";
}

std::string Show(const std::string& segment, int tag) {
    CLayerBitmap image;
    // A segment that is not accepted at all gives "refused", one that merely lacks the tag gives
    // "absent".
    return ReadExifAttributes(image, segment.data(), segment.size()) ? GetText(image, tag) : "refused";
}

}

TEST(Exif, ValuesAreShownWithUnitsAndNames) {
    // APEX values are powers of two: shutter speed 12 is 1/2^12 = 1/4096 s, and aperture 6 is
    // 2^(6/2) = F-8. Words with text or several bytes, such as 0x41090941, read the same from both
    // ends, so one expected text holds for both byte orders.
    const std::pair<Entry, const char*> cases[] = {
        {{37380, 10, 1, {uint32_t(-1), 3}}, "-0.333 APEX"},
        {{33434, 5, 1, {1, 250}}, "1/250 s (0.004 s)"},
        {{33434, 5, 1, {30, 1}}, "30.000 s"},
        {{33434, 5, 1, {2, 3}}, "0.667 s"},
        {{33434, 5, 1, {1, 0}}, "Unknown"},
        {{37377, 10, 1, {12, 1}}, "1/4096 s (12.00 APEX)"},
        {{37378, 5, 1, {6, 1}}, "F-8.0 (6.00 APEX)"},
        {{318, 5, 2, {1, 4, 1, 2}}, "0.25 0.50"},
        {{34855, 3, 1, {400}}, "400 ISO"},
        {{37382, 5, 1, {5, 2}}, "2.50 m"},
        {{37382, 5, 1, {1, 4}}, "25.00 cm"},
        {{37382, 5, 1, {UINT32_MAX, 1}}, "Infinity"},
        {{37382, 5, 1, {0, 1}}, "Unknown"},
        {{37385, 3, 1, {0x19}}, "Flash fired (Auto modeRed-eye reduction deactivated)"},
        {{37385, 3, 1, {0x20}}, "Flash did not fire (No flash function)"},
        {{41495, 3, 1, {7}}, "Trilinear sensor"},
        {{41495, 3, 1, {8}}, "Color sequential linear sensor"},
        {{274, 3, 1, {6}}, "Right/Top"},
        {{274, 3, 1, {0}}, "Top/Left"},
        {{259, 3, 1, {5}}, "5"},
        {{41728, 7, 1, {0x03000003}}, "Digital camera"},
        {{37121, 7, 4, {0x01020201}}, "YCbCbY"},
        {{271, 2, 4, {0x41090941}}, "A  A"},
        {{282, 5, 0x20000001, {0}}, "absent"}, // count times size wraps around
        {{274, 13, 1, {1}}, "absent"},
    };
    for (const bool big : {true, false})
        for (const auto& [entry, text] : cases)
            EXPECT_EQ(Show(Segment(Directory({entry}, 8, 0, big), big), entry.tag), text);
    SetTextLanguage(TextLanguage::French);
    EXPECT_EQ(Show(Segment(Directory({{37378, 5, 1, {6, 1}}})), 37378), "F-8,0 (6,00 APEX)");
    EXPECT_EQ(Show(Segment(Directory({{37382, 5, 1, {5, 2}}})), 37382), "2,50 m");
    // The language is shared state, so it is put back before later checks expect decimal points.
    SetTextLanguage(TextLanguage::English);

    const std::string sound = Segment(Directory({{274, 3, 1, {3}}}));
    // A wrong header in front is skipped and the real one behind it is found. Without its first
    // byte there is none to find. At 24 bytes the data ends inside the first entry, just before
    // its value, so the segment is accepted but the tag is missing.
    EXPECT_EQ(Show(std::string("Exif\0\1", 6) + sound, 274), "Bottom/Right");
    EXPECT_EQ(Show(sound.substr(1), 274), "refused");
    EXPECT_EQ(Show(sound.substr(0, 24), 274), "absent");
}

TEST(Exif, ThePictureWinsOverItsThumbnailAndLinksMayLoop) {
    // The first directory links to itself at 8 and to the one at 200, and the thumbnail's
    // directory at 100 follows it. The one at 200 links to itself and names 8 as the next, so a
    // reader that does not notice repeats would never end.
    std::string directories =
        Directory({{282, 5, 1, {2835, 100}}, {296, 3, 1, {3}}, {34665, 4, 1, {8}}, {34665, 4, 1, {200}}}, 8, 100);
    directories.resize(92);
    directories += Directory({{259, 3, 1, {6}}, {282, 5, 1, {300, 1}}, {296, 3, 1, {2}}}, 100);
    directories.resize(192);
    const std::string segment = Segment(directories + Directory({{40965, 4, 1, {200}}, {41987, 3, 1, {1}}}, 200, 8));
    CLayerBitmap image;
    ASSERT_TRUE(ReadExifAttributes(image, segment.data(), segment.size()));
    // 2835 / 100 per cm comes from the picture, not from the thumbnail's 300 per inch. The
    // compression, which only the thumbnail's directory has, is still taken.
    EXPECT_EQ(GetText(image, 282), "28.35 pixel per cm");
    EXPECT_EQ(GetText(image, 259), "JPEG compression");
    EXPECT_EQ(GetText(image, 41987), "Manual white balance");
    EXPECT_EQ(GetText(image, 34665), "absent");
    CTagValue resolution;
    ASSERT_TRUE(image.GetImageAttribute(ExifAttribute(ExifTag::XResolution), resolution, TAGDATA_RESOLUTION));
    // 28.35 per cm * 2.54 = 72.009 per inch.
    EXPECT_NEAR(resolution.GetResolution(), 72, 0.01);

    // Names are matched whatever their case, and decimals, fractions and lists are taken as
    // values. A name that is not found, such as Quality, gives false.
    EXPECT_TRUE(SetExifAttributeFromProperty(&image, "flashENERGY", "1.5"));
    EXPECT_EQ(GetText(image, 41483), "1.50 BPCS");
    EXPECT_TRUE(SetExifAttributeFromProperty(&image, "ExposureTime", "1/250"));
    EXPECT_EQ(GetText(image, 33434), "1/250 s (0.004 s)");
    EXPECT_TRUE(SetExifAttributeFromProperty(&image, "WhitePoint", "1/4, 1/2"));
    EXPECT_EQ(GetText(image, 318), "0.25 0.50");
    EXPECT_TRUE(SetExifAttributeFromProperty(&image, "SubjectArea", "8, 9"));
    EXPECT_EQ(GetText(image, 37396), "8 9");
    EXPECT_FALSE(SetExifAttributeFromProperty(&image, "Quality", "1"));
}

TEST_F(ImageFileTest, PhotographsKeepTheirDataAsPng) {
    ASSERT_TRUE(Save("plain.jpg", *MakeGradient(8, 8)));
    const Image photo =
        Decode("photo.jpg", WithExif(folder.Read("plain.jpg"), Directory({{274, 3, 1, {6}}, {33434, 5, 1, {1, 250}}})));
    ASSERT_TRUE(photo && Save("a.png", *photo)) << resultText;
    const Image png = Read("a.png");
    // This JPEG is made from the picture read back from the PNG, so its Exif data can only have
    // come through the PNG.
    ASSERT_TRUE(png && Save("b.jpg", *png)) << resultText;
    for (const char* name : {"a.png", "b.jpg"}) {
        EXPECT_EQ(GetText(*Read(name), 33434), "1/250 s (0.004 s)") << name;
        EXPECT_EQ(GetText(*Read(name), 274), "Right/Top") << name;
    }
}

TEST_F(ImageFileTest, ChangedPhotographsHaveNoOldThumbnails) {
    // Offsets of the thumbnail's directory and of its nine bytes. The resizing below fills the
    // gaps with zeros, so that each part lands where the links point.
    constexpr uint32_t kThumbnail = 60, kData = 120;
    std::string exif = Directory({{271, 2, 4, {0x61626300}}}, 8, kThumbnail);
    exif.resize(kThumbnail - 8);
    exif += Directory({{513, 4, 1, {kData}}, {514, 4, 1, {9}}}, kThumbnail);
    exif.resize(kData - 8);
    ASSERT_TRUE(Save("plain.jpg", *MakeGradient(16, 16)));
    exif += "old thumb";
    // The old thumbnail now stands in three places: the Exif segment, resource 1036, and the copy
    // of the Exif data in resource 1058, which goes without the six bytes of "Exif" and zeros.
    const std::string photo = WithResources(WithExif(folder.Read("plain.jpg"), exif),
                                            Resource(1036, "old thumb") + Resource(1035, "http://a.b") +
                                                Resource(1058, Segment(exif).substr(6)));
    const Image image = Decode("photo.jpg", photo);
    ASSERT_TRUE(image && Save("saved.jpg", *image) && Save("saved.png", *image)) << resultText;
    for (const auto& [name, flags] :
         {std::pair("turned.jpg", JPEG_COPY_ALL | JPEG_ROTATE_90), {"same.jpg", JPEG_COPY_ALL | JPEG_PROGRESSIVE}})
        ASSERT_EQ(JpegTransform(folder.Write(name, photo), flags), JpegTransformDone);
    for (const char* name : {"saved.jpg", "saved.png", "turned.jpg", "same.jpg"}) {
        const std::string file = folder.Read(name);
        // The search covers the whole file, so a copy left in any of the three places would be
        // found. Only same.jpg may have it: there the picture is not turned, and its thumbnail
        // still fits.
        EXPECT_EQ(file.find("old thumb") != file.npos, name == std::string("same.jpg")) << name;
        EXPECT_EQ(GetText(*Read(name), 271), "abc") << name;
        EXPECT_TRUE(file.find("http://a.b") != file.npos || name == std::string("saved.png")) << name;
    }
}

/// Where the Photoshop resources have copies of the profiles, ImageMagick goes by these.
TEST_F(ImageFileTest, PhotoshopResourcesTellNothingOld) {
    std::string colors(132, '\0'); // the header of a profile, and no tags
    // A profile starts with its own size, here 128 bytes of header plus 4 for a tag count of zero,
    // and has the signature acsp at byte 36.
    colors.replace(0, 4, Big(132, 4)).replace(16, 8, "CMYKLab ").replace(36, 4, "acsp");
    // Exif and XMP both claim orientation 6, and the resolution is 300 as a fixed-point number
    // with 16 bits behind the point. The changes to the picture below make all of this outdated.
    const std::string exif = Segment(Directory({{271, 2, 4, {0x61626300}}, {274, 3, 1, {6}}})).substr(6),
                      xmp =
                          R"(<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf)"
                          R"(-syntax-ns#"><rdf:Description rdf:about="" xmlns:tiff="http://ns.adobe.com/tiff/1.0/">)"
                          "<tiff:Orientation>6</tiff:Orientation></rdf:Description></rdf:RDF></x:xmpmeta>",
                      resolution = Big(300, 2) + Big(0, 2) + Big(1, 2) + Big(1, 2);
    ASSERT_TRUE(Save("plain.jpg", *MakeGradient(16, 16)));
    // The two ones after the name mean part 1 of 1.
    const std::string profile = std::string("ICC_PROFILE\0\1\1", 14) + colors;
    const std::string photo =
        WithResources(folder.Read("plain.jpg").insert(20, "\xFF\xE2" + Big(uint32_t(profile.size() + 2), 2) + profile),
                      Resource(1005, resolution + resolution) + Resource(1028, "\x1C\x02\x78" + Big(4, 2) + "text") +
                          Resource(1039, colors) + Resource(1058, exif) + Resource(1060, xmp));
    const Image image = Decode("photo.jpg", photo);
    ASSERT_TRUE(image) << resultText;
    EXPECT_EQ(GetText(*image, 271), "abc");
    EXPECT_TRUE(std::ranges::any_of(GetProfiles(*image), [&](const ImageProfile& p) { return p.bytes == colors; }));
    // From here on the old orientation and the old 300 per inch are wrong, while the caption
    // "text" stays right and must survive each format.
    ASSERT_TRUE(image->Reverse(true, false));
    for (const uint32_t code : {ATTRIBUTE_RES_X, ATTRIBUTE_RES_Y}) image->GetCustomData().SetFloat(code, 100);
    for (const char* name : {"a.jpg", "a.tif", "a.gif", "a.png"}) {
        ASSERT_TRUE(Save(name, *image)) << name << resultText;
        const Image back = Read(name);
        ASSERT_TRUE(back) << name << resultText;
        std::string profiles;
        for (const ImageProfile& profile : GetProfiles(*back)) profiles += profile.bytes;
        EXPECT_EQ(profiles.find("CMYKLab"), profiles.npos) << name;
        EXPECT_EQ(profiles.find("Orientation>6"), profiles.npos) << name;
        EXPECT_NE(profiles.find("text"), profiles.npos) << name;
        // 0 stands for no orientation and 1 for upright; anything above would have the picture
        // turned once more when shown.
        EXPECT_LE(GetUIntOr(back->GetCustomData(), ATTRIBUTE_ORIENTATION, 0), 1u) << name;
        float x = 0;
        back->GetCustomData().GetFloat(ATTRIBUTE_RES_X, x);
        EXPECT_NEAR(x, 100, 0.02) << name;
    }
    EXPECT_NE(folder.Read("a.jpg").find(Segment("").substr(0, 8)), std::string::npos)
        << "other programs need the header";

    // A turn must correct the copies in the resources too, or a reader that goes by them would
    // turn the picture again.
    ASSERT_EQ(JpegTransform(folder.Write("turned.jpg", photo), JPEG_COPY_ALL | JPEG_ROTATE_90), JpegTransformDone);
    EXPECT_LE(GetUIntOr(Read("turned.jpg")->GetCustomData(), ATTRIBUTE_ORIENTATION, 0), 1u);
}

TEST_F(ImageFileTest, JpegFilesAreTurnedAndCroppedWithoutLoss) {
    ASSERT_TRUE(Save("plain.jpg", *MakeGradient(64, 32)));
    // The comment goes in front of the Exif segment. Its length 4 is two bytes for itself and two
    // for the text.
    const std::string photo =
        WithExif(folder.Read("plain.jpg"), Directory({{274, 3, 1, {6}}})).insert(20, "\xFF\xFE" + Big(4, 2) + "hi");
    // Without JPEG_CROP the rectangle is ignored. Given both a flip and a turn, only the flip is
    // done, as the unturned size shows. A crop starts at a block boundary: 19 and 17 go back to
    // 16, while the right and bottom edges stay, which makes 40 - 16 = 24 by 30 - 16 = 14.
    const struct {
        unsigned flags;
        CRect crop;
        CSize size;
        CPoint corner; // of the source, that comes to the top left
        const char* orientation;
        bool hasComment;
    } cases[] = {
        {0, {0, 0, 8, 8}, {64, 32}, {0, 0}, "absent", true},
        {JPEG_COPY_ALL | JPEG_PROGRESSIVE, {}, {64, 32}, {0, 0}, "Right/Top", true},
        {JPEG_COPY_ALL | JPEG_ROTATE_90, {}, {32, 64}, {0, 31}, "Top/Left", true},
        {JPEG_COPY_NONE | JPEG_FLIP_HORIZONTAL | JPEG_ROTATE_90, {}, {64, 32}, {63, 0}, "absent", false},
        {JPEG_CROP, {19, 17, 40, 30}, {24, 14}, {16, 16}, "absent", true},
    };
    const Image source = Decode("photo.jpg", photo);
    ASSERT_TRUE(source);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.flags);
        ASSERT_EQ(JpegTransform(folder.Write("a.jpg", photo), c.flags, c.crop), JpegTransformDone);
        const Image image = Read("a.jpg");
        ASSERT_TRUE(image);
        EXPECT_EQ(CSize(image->GetWidth(), image->GetHeight()), c.size);
        // The colours of the gradient tell which source pixel has come to the corner; 4 leaves
        // room for small differences in decoding.
        EXPECT_NEAR(GetColor(*image, 0, 0).r, GetColor(*source, c.corner.x, c.corner.y).r, 4);
        EXPECT_NEAR(GetColor(*image, 0, 0).g, GetColor(*source, c.corner.x, c.corner.y).g, 4);
        EXPECT_EQ(GetText(*image, 274), c.orientation);
        EXPECT_EQ(image->HasImageAttribute(ATTRIBUTE_COMMENT), c.hasComment);
    }

    // Data without its last 40 bytes is refused and the file stays as it was. The crop after it
    // reaches to 65 in a picture 64 wide and is refused as well, whereas a missing file has a
    // result of its own.
    const std::string cut = photo.substr(0, photo.size() - 40);
    EXPECT_EQ(JpegTransform(folder.Write("cut.jpg", cut), JPEG_ROTATE_90), JpegTransformRefused);
    EXPECT_TRUE(folder.Read("cut.jpg") == cut);
    EXPECT_EQ(JpegTransform(folder.File("photo.jpg"), JPEG_CROP, {0, 0, 65, 8}), JpegTransformRefused);
    EXPECT_EQ(JpegTransform(folder.File("missing.jpg"), 0), JpegTransformCannotOpen);

    // Options without a file count as a failure. With one, -norot resets the orientation tag from
    // Right/Top to Top/Left.
    EXPECT_FALSE(JHead({L"-norot"}));
    EXPECT_TRUE(JHead({L"-norot", folder.File("photo.jpg")}));
    EXPECT_EQ(GetText(*Read("photo.jpg"), 274), "Top/Left");
}
