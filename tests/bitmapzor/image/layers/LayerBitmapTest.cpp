/*
 * Tests documents made of several layers, the frames that hold such documents, and the attributes
 * attached to them. MakeDocument supplies small 6 by 4 documents with one patterned layer for each
 * type asked for, in that order. The layer tests change one document step by step, so the expected
 * counts and positions depend on the calls before them. The attribute tests store values as text
 * or dates, then read them back as typed data, as a sorted list and as tags.
 */
#include "../pixels/TestBitmaps.h"
#include "bitmapzor/image/layers/FrameBitmap.h"
#include "bitmapzor/image/magick/MagickProgress.h"
#include "platform/core/TextTable.h"
#include "zortools/foundation/tags/Tags.h"

#include <set>

namespace {

CLayerBitmap MakeDocument(std::initializer_list<BitmapType> types) {
    CLayerBitmap document;
    // Detach gives up the reference held by the temporary, so that the document can take it over.
    for (const BitmapType type : types) document.AddLayer(MakePattern(type, 6, 4).Detach());
    return document;
}

CTagValue Text(const CString& text) {
    CTagValue value;
    value.SetText(text);
    return value;
}

}

TEST(LayerBitmap, KeepsLayersOfOneSizeAndOneReferenceToEach) {
    CLayerBitmap document = MakeDocument({BITMAP_ALPHA, BITMAP_RGB, BITMAP_Z});
    // The sides are swapped, 4 by 6 against 6 by 4, so the layer is refused with -1. The document
    // does not take over a refused layer, and the CRef frees it.
    EXPECT_EQ(document.AddLayer(CRef(new g8Bitmap(4, 6)).Get()), -1);
    // The result is the new number of layers, 4, and not the position 1. The order is now alpha,
    // g8, RGB, Z.
    EXPECT_EQ(document.InsertLayer(new g8Bitmap(6, 4), 1), 4);
    // 24 pixels, with 1 byte for alpha, 1 for g8, 3 for RGB and 4 for the depth.
    EXPECT_EQ(document.GetMemorySize(), 24u * 9);

    // A second reference keeps the first alpha layer alive after the document replaces it, so its
    // count can still be read.
    const auto alpha = CRef<Bitmap>::Share(document.GetLayer(0));
    // With a last argument of false an existing layer of the type is kept; with true it is
    // replaced in place, and the count of 1 shows that the document let go of the old one.
    EXPECT_TRUE(document.CreateLayer(BITMAP_ALPHA, true, false));
    EXPECT_EQ(document.GetLayer(0), alpha.Get());
    EXPECT_TRUE(document.CreateLayer(BITMAP_ALPHA, true, true));
    EXPECT_EQ(alpha->GetRefCount(), 1);
    EXPECT_EQ(document.GetLayerType(0), BITMAP_ALPHA);
    // Two types in one call are refused, and the four layers stay.
    EXPECT_FALSE(document.CreateLayer(BitmapType(BITMAP_RGB | BITMAP_Z), true, true));
    EXPECT_EQ(document.GetLayersNumber(BITMAP_ALL_TYPES), 4);

    const std::unique_ptr<CLayerBitmap> pictures(document.Copy(BITMAP_PICTURE_TYPES));
    EXPECT_EQ(pictures->GetLayersNumber(BITMAP_ALL_TYPES), 2);
    // The copy holds g8 and RGB, so its layer 0 matches the document's layer 1. Different pointers
    // show that the bitmap itself was copied.
    EXPECT_NE(pictures->GetLayer(0), document.GetLayer(1));
    EXPECT_EQ(document.RemoveLayersByType(BITMAP_Z | BITMAP_G8), 2);
    // The detached layer belongs to the caller, hence the CRef around it.
    EXPECT_EQ(CRef(document.DetachStandardLayer(false))->GetType(), BITMAP_RGB);
    EXPECT_EQ(document.GetWidth(), 0);
}

TEST(LayerBitmap, ChoosesAndJoinsWhatIsShown) {
    EXPECT_EQ(MakeDocument({BITMAP_CMYK, BITMAP_G8, BITMAP_INDEXED}).GetStandardLayer(false)->GetType(),
              BITMAP_INDEXED);
    CLayerBitmap channels = MakeDocument({BITMAP_ALPHA, BITMAP_Z});
    // With false, alpha and depth do not count as a picture, and nothing is removed when none is
    // found. With true the alpha may stand in, and the depth layer goes.
    EXPECT_EQ(channels.KeepStandardLayer(false), nullptr);
    EXPECT_EQ(channels.GetSize(), 2);
    EXPECT_EQ(channels.KeepStandardLayer(true)->GetType(), BITMAP_ALPHA);
    EXPECT_EQ(channels.GetSize(), 1);

    EXPECT_FALSE(MakeDocument({BITMAP_G8}).MakeRGBALayer(false));
    CLayerBitmap masked = MakeDocument({BITMAP_G8, BITMAP_ALPHA});
    // The pattern has alpha 3 at this pixel. GetSeen joins it to the gray layer for display, while
    // the alpha layer itself comes back as it is.
    EXPECT_EQ(ColorAt(*masked.GetSeen(*masked.GetLayer(0)), 3, 0).a, 3);
    EXPECT_EQ(masked.GetSeen(*masked.GetLayer(1)).Get(), masked.GetLayer(1));
    EXPECT_TRUE(masked.MakeRGBALayer(false));
    EXPECT_EQ(ColorAt(*masked.GetStandardLayer(false), 3, 0).a, 3);
    EXPECT_TRUE(masked.MakeRGBALayer(true));
    // True inverts the alpha: 255 - 3 = 252.
    EXPECT_EQ(ColorAt(*masked.GetStandardLayer(false), 3, 0).a, 252);

    const uint32_t types = BITMAP_G8 | BITMAP_Z | BITMAP_UV;
    // The gray layer is still there after the joins, so of the three types just Z and UV are
    // missing.
    EXPECT_EQ(masked.MissingLayerNbr(LAYERS_NEED_ALL | types), 2);
    EXPECT_EQ(CLayerBitmap::NeededLayerNbr(LAYERS_NEED_ALL | types), 3);
    EXPECT_TRUE(masked.HasNeededLayers(LAYERS_NEED_ONE | types));
    EXPECT_FALSE(masked.HasNeededLayers(LAYERS_NEED_ONE | BITMAP_Z));
    // Without a LAYERS_NEED flag the missing depth layer is no obstacle.
    EXPECT_TRUE(masked.HasNeededLayers(BITMAP_Z));
}

TEST(LayerBitmap, TurnsAndCropsAllLayersOrNone) {
    CLayerBitmap document = MakeDocument({BITMAP_RGB, BITMAP_Z, BITMAP_INDEXED, BITMAP_MAGICK});
    // Left and right, and top and bottom, are swapped, and 9 lies below the picture. Put in order
    // and cut to the height of 4, it spans x 2 to 5 and y 1 to 4, which is 3 by 3.
    CRect rect(5, 9, 2, 1);
    EXPECT_FALSE(document.IsInBitmap(rect));
    const std::unique_ptr<CLayerBitmap> part(document.Crop(BITMAP_ALL_TYPES, rect));
    for (const Bitmap* layer : *part) EXPECT_EQ(SizeOf(*layer), CSize(3, 3));
    EXPECT_EQ(document.Crop(BITMAP_UV, rect), nullptr);

    document.SetImageAttribute(ATTRIBUTE_ORIENTATION, Text(L"6"));
    {
        int reportsLeft = 8; // into the second layer
        // The counter lets seven reports pass and stops at the eighth. The scope ends with the
        // block, so the later Rotate runs undisturbed.
        const CMagickHandlerScope stop(
            [](const char*, int64_t, uint64_t, void* left) { return --*static_cast<int*>(left) > 0; }, &reportsLeft);
        EXPECT_FALSE(document.Rotate(90, 0, false, false));
    }
    // A quarter turn would give 4 by 6, so this size shows that no layer was left turned, not even
    // one finished before the stop.
    for (const Bitmap* layer : document) EXPECT_EQ(SizeOf(*layer), CSize(6, 4));
    EXPECT_TRUE(document.HasImageAttribute(ATTRIBUTE_ORIENTATION));

    EXPECT_TRUE(document.Rotate(30, 0, false, false));
    EXPECT_GT(document.GetHeight(), 4);
    for (const Bitmap* layer : document) EXPECT_EQ(SizeOf(*layer), SizeOf(*document[0]));
    // The orientation describes the picture before the turn, so it goes when the turn succeeds and
    // stays when it fails.
    EXPECT_FALSE(document.HasImageAttribute(ATTRIBUTE_ORIENTATION));
}

TEST(FrameBitmap, OwnsItsFrames) {
    auto* first = new CLayerBitmap(MakeDocument({BITMAP_RGB}));
    CFrameBitmap frames(first), copies;
    frames.AddHeapFrame(new CLayerBitmap);
    EXPECT_EQ(frames.GetFrameIndex(first), 1);
    // Frames count from 1, and the bitmap without layers added above does not become frame 2. Past
    // the end gives null, but a negative number throws.
    EXPECT_EQ(frames.GetFrame(2), nullptr);
    EXPECT_THROW(frames.GetFrame(-1), std::invalid_argument);

    frames.GetCustomData().SetBool(1, true);
    copies.Copy(frames);
    frames.RemoveFrame(1, true);
    // The source frame is already removed here, so the copy must have its own. The custom data is
    // not copied along.
    EXPECT_EQ(copies.GetFrame(1)->GetWidth(), 6);
    EXPECT_FALSE(copies.GetCustomData().HasData());
}

TEST(ImageAttributes, AreStoredInTheTypeOfTheirRow) {
    std::set<uint32_t> codes;
    for (const _AttributeInfo& row : GetAttributeTable())
        EXPECT_TRUE(codes.insert(row.id).second && !row.GetLabel().IsEmpty()) << row.name;

    CLayerBitmap picture;
    EXPECT_FALSE(picture.SetImageAttribute("????"_4cc, Text(L"85")));
    EXPECT_TRUE(picture.SetImageAttribute(ATTRIBUTE_QUALITY, Text(L"85")));
    uint32_t quality;
    // The row decides which of the two integer types holds the value, so either will do; the text
    // 85 must have become a number.
    EXPECT_TRUE(picture.GetCustomData().GetUInt("QUAL"_4cc, quality) ||
                picture.GetCustomData().GetULong("QUAL"_4cc, quality));
    EXPECT_EQ(quality, 85u);

    EXPECT_EQ(picture.GetFileFrameNbr(), 1u);
    // A frame count of 0 reads back as 1, as does a count never set.
    picture.SetFileFrameInfo(3, 0);
    picture.SetFilename({L"/pictures/A.png", "PNG "_4cc});
    const CLayerBitmap copy(&picture, true);
    EXPECT_EQ(copy.GetFileCurrentFrame(), 3u);
    EXPECT_EQ(copy.GetFileFrameNbr(), 1u);
    EXPECT_EQ(copy.GetFilename().GetFileName(), L"/pictures/A.png");
    EXPECT_EQ(copy.GetFilename().GetClass(), "PNG "_4cc);

    CTime date;
    EXPECT_FALSE(picture.GetImageDate(date));
    for (const uint16_t tag : {0x9004, 0x9003}) { // digitised, then taken
        CTagValue value;
        value.SetDate(CTime(tag));
        picture.SetImageAttribute(ExifAttribute(tag), value);
        // In the second round both dates are present, and the date taken must win over the date
        // digitised.
        EXPECT_TRUE(picture.GetImageDate(date) && date == CTime(tag));
    }
}

TEST(ImageAttributes, AreListedByGroupThenLabel) {
    SetTextLanguage(TextLanguage::English);
    CLayerBitmap picture;
    picture.SetImageAttribute(ATTRIBUTE_COMMENT, Text(L"hidden"));
    // Set out of order on purpose. Neither the comment nor tag 1 may appear in the list below,
    // which leaves four entries.
    for (const uint16_t tag : {285, 271, 272, 315, 1}) picture.SetImageAttribute(ExifAttribute(tag), Text(L"x"));

    CString list, label, text;
    uint32_t code;
    // The returned position is fed back in to get the next entry, until -1 ends the list.
    for (int at = 0; (at = CLayerBitmap::GetNextImageAttribute(picture.GetCustomData(), at, code, label, text)) != -1;)
        list += label + L"=" + text + L";";
    EXPECT_EQ(list.Str(), L"Artist=x;Equipment model=x;Manufacturer=x;PageName=x;");
}

TEST(ImageAttributes, ServeAsTags) {
    SetTextLanguage(TextLanguage::English);
    CTags tags;
    CLayerBitmap::InitTags(tags);
    EXPECT_FALSE(tags.IsTagValid(L"<bmapImageWidth>") || tags.IsTagValid(L"<bmapQuality>")) << "hidden";
    EXPECT_EQ(tags.GetTagFriendlyName(L"<bmapPageName>"), L"PageName");

    CTagInfo make;
    ASSERT_TRUE(tags.GetTagInfo(L"<bmapMake>", make));
    EXPECT_EQ(make.GetTagFriendlyName(), L"Manufacturer");
    EXPECT_EQ(make.GetClassNameW(), L"Images//Camera && shooting conditions");

    CCustomData record;
    CLayerBitmap::SetImageAttribute(record, ExifAttribute(271), Text(L"Acme"));
    CTagValue value;
    // The tag number alone is not enough: the same number under another class code must be
    // refused.
    EXPECT_FALSE(CLayerBitmap::GetDataFromTag(record, {"FILE"_4cc, make.GetTagID()}, value, TAGDATA_TEXT));
    EXPECT_TRUE(CLayerBitmap::GetDataFromTag(record, make, value, TAGDATA_TEXT));
    EXPECT_EQ(value.GetText(), L"Acme");
}
