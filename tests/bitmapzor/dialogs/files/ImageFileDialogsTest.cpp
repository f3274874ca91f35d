/*
 * Opens the dialogs that ask for options when images are saved or loaded, and checks the outcome
 * in the written files or the stored options. A test queues its answers first and then calls Save,
 * which blocks in the dialogs and uses the answers in the order they were queued. Reading the file
 * back shows whether a choice really got there. Three gradient frames, told apart by their blue
 * value, serve as the pictures.
 */
#include "bitmapzor/commands/BitmapZorUi.h"
#include "bitmapzor/commands/docframe/ImagesCtrl.h"
#include "bitmapzor/dialogs/files/AnimGifDlg.h"
#include "bitmapzor/dialogs/files/AviDlg.h"
#include "bitmapzor/dialogs/files/ImageOptionsDialogs.h"
#include "bitmapzor/image/formats/softimage/ZPicIo.h"
#include "bitmapzor/image/io/ImageOptions.h"
#include "bitmapzor/image/scanner/TwainProtocol.h"
#include "tests/bitmapzor/image/io/ImageFileTest.h"
#include "tests/windows/DialogCheck.h"
#include "tests/windows/Driver.h"
#include "zortools/ui/ZorToolsUi.h"
#include "zortools/ui/controls/CustomStatic.h"

#include <QCheckBox>
#include <thread>

namespace {

class ImageFileDialogs : public ImageFileTest {
protected:
    ImageFileDialogs() {
        InitBitmapZorUi();
        // Three frames of 64 by 32. AddTailFrame takes a plain pointer, so release gives up the
        // ownership first.
        for (const uint8_t blue : {0, 120, 240}) frames.AddTailFrame(MakeGradient(64, 32, blue).release());
    }
    ~ImageFileDialogs() override { CloseBitmapZorUi(); }

    // Members are built before the constructor body and destroyed after the destructor body, so
    // this scope surrounds both InitBitmapZorUi and CloseBitmapZorUi. Being declared first, it
    // also outlives the frames.
    CZorToolsUiScope windows;
    CFrameBitmap frames;
};

std::string GetText(QWidget& dialog, unsigned id) { return ToUtf8(GetControlText(FindControl(&dialog, id))); }

void Step(QWidget& dialog, unsigned id, Qt::Key key, int times = 1) {
    // Keys go to the widget that has the focus, so the control needs it before the first press.
    FindControl(&dialog, id)->setFocus();
    while (times-- > 0) PressKey(key);
}

}

TEST_F(ImageFileDialogs, AllFitInEveryLook) {
    CCustomData options;
    // Gives the source dialog two entries to list, so the test needs no scanner.
    options.SetStringArray(SourceDialog::kNames, {L"Flatbed (usb:1)", L"Camera (usb:2)"});
    frames.GetFrame(0)->GetCustomData().SetUInt(ATTRIBUTE_QUALITY, 92);
    CheckDialog("compression", [&] { return std::make_unique<CCompressOptions>(&frames, &options, nullptr); });
    CheckDialog("jpeg", [&] { return std::make_unique<CJPEGOptions>(&frames, &options, nullptr); });
    CheckDialog("gif", [&] { return std::make_unique<CGIFOptions>(&frames, &options, nullptr); });
    CheckDialog("animated-gif", [&] { return std::make_unique<CAnimGifDlg>(frames, &options, nullptr); });
    CheckDialog("avi", [&] { return std::make_unique<CAviDlg>(&frames, &options, nullptr); });
    CheckDialog("avi-compressor", [&] { return std::make_unique<CAviCompressorDlg>(&options); });
    CheckDialog("indexed", [&] { return std::make_unique<CConvertIndexedDlg>(frames.GetFrame(0), &options, nullptr); });
    CheckDialog("zpic", [&] { return std::make_unique<ZPicLoadOptions>(); });
    CheckDialog("source", [&] { return std::make_unique<CSelectSourceDlg>(&options); });
}

TEST_F(ImageFileDialogs, AJpegQualityIsRememberedOnlyWhenTheUserChoseIt) {
    const auto explanation = [](QWidget& dialog) {
        return ToUtf8(FindControl<CCustomStatic>(&dialog, CJPEGOptions::kExplanation)->GetWindowText());
    };
    CModalAnswers answers;
    // First save: the frame brings its own quality of 92, and OK is pressed without a change.
    answers.Then([&](QWidget& dialog) {
        EXPECT_TRUE(explanation(dialog).starts_with("<b>92 quality ratio"));
        Click(FindControl(&dialog, IDOK));
    });
    answers.Then([&](QWidget& dialog) {
        // The next frame has no quality of its own. Seeing 75 here proves that the 92 of the first
        // frame was not kept as the user's choice.
        EXPECT_EQ(GetText(dialog, CJPEGOptions::kNumber), "75");
        // Five steps to the left lead from 75 to 70, and this time the value is the user's own.
        Step(dialog, CJPEGOptions::kSlider, Qt::Key_Left, 5);
        EXPECT_TRUE(explanation(dialog).starts_with("<b>Medium"));
        Click(FindControl(&dialog, CJPEGOptions::kProgressiveBox));
        Click(FindControl(&dialog, IDOK));
    });
    answers.Then([&](QWidget& dialog) {
        // The third dialog starts with the 70 chosen before. Cancelling it makes Save fail and
        // must leave the frame without a quality attribute.
        EXPECT_EQ(GetText(dialog, CJPEGOptions::kNumber), "70");
        Click(FindControl(&dialog, IDCANCEL));
    });
    frames.GetFrame(0)->GetCustomData().SetUInt(ATTRIBUTE_QUALITY, 92);
    EXPECT_TRUE(Save("a.jpg", *frames.GetFrame(0), 0));
    EXPECT_TRUE(Save("b.jpg", *frames.GetFrame(1), 0));
    EXPECT_FALSE(Save("c.jpg", *frames.GetFrame(2), 0));

    // The marker that starts a progressive JPEG frame. It cannot turn up by chance in the coded
    // picture data, where a byte of FF is followed by a zero. The first file has it by default,
    // the second lost it through the click on the box.
    const std::string progressiveFrame = "\xFF\xC2";
    EXPECT_NE(folder.Read("a.jpg").find(progressiveFrame), std::string::npos);
    EXPECT_EQ(folder.Read("b.jpg").find(progressiveFrame), std::string::npos);
    EXPECT_EQ(GetUIntOr(Read("b.jpg")->GetCustomData(), ATTRIBUTE_QUALITY, 0), 70u);
    EXPECT_FALSE(frames.GetFrame(2)->HasImageAttribute(ATTRIBUTE_QUALITY));
}

TEST_F(ImageFileDialogs, TheBoxesOfASingleGifTurnItsAttributesOver) {
    CCustomData options, attributes;
    // Starts with interlacing off and transparency on, so that one click on each box has to
    // reverse both. The compression is not given and must still be filled in.
    attributes.SetUInt(ATTRIBUTE_INTERLACE, kNotInterlaced);
    attributes.SetUInt(ATTRIBUTE_ALPHA, kGifTransparent);
    options.SetCustomData(kBitmapParameters, attributes);
    CModalAnswers answers;
    answers.Then([](QWidget& dialog) {
        for (const unsigned id : {CGIFOptions::kProgressiveBox, CGIFOptions::kTransparentBox})
            Click(FindControl(&dialog, id));
        Click(FindControl(&dialog, IDOK));
    });
    ASSERT_EQ(CGIFOptions(&frames, &options, nullptr).DoModal(), IDOK);
    // The dialog writes its result into the options, so the local copy is out of date until it is
    // fetched again.
    options.GetCustomData(kBitmapParameters, attributes);
    EXPECT_EQ(GetUIntOr(attributes, ATTRIBUTE_INTERLACE, 0), kProgressive);
    EXPECT_EQ(GetUIntOr(attributes, ATTRIBUTE_ALPHA, 0), kGifOpaque);
    EXPECT_EQ(GetUIntOr(attributes, ATTRIBUTE_COMPRESS, 0), kCompressedByLzw);
}

TEST_F(ImageFileDialogs, TransparencyStaysUntilTheUserGivesItUp) {
    for (CLayerBitmap* frame : frames) {
        frame->CreateLayer(BITMAP_ALPHA, true, false);
        // Makes the upper 16 of the 32 rows transparent, 64 * 16 = 1024 pixels. One call across
        // several rows relies on the mask having one byte per pixel and no gap between its lines.
        std::memset(frame->GetLayer(1)->GetLine(0), 255, 64 * 16);
    }
    const auto save = [&](const char* source, bool animated, bool giveUp) {
        CFrameBitmap read;
        // The number of frames decides which dialog Save opens: one leads to the options of a
        // single GIF, two to those of an animation.
        for (int i = 0; i < (animated ? 2 : 1); i++) read.AddTailFrame(Read(source).release());
        const unsigned box = animated ? unsigned(CAnimGifDlg::kTransparentBox) : CGIFOptions::kTransparentBox;
        CModalAnswers answers;
        answers.Then([&](QWidget& dialog) {
            EXPECT_TRUE(FindControl<QCheckBox>(&dialog, box)->isChecked());
            if (giveUp) Click(FindControl(&dialog, box));
            Click(FindControl(&dialog, IDOK));
        });
        // A single image brings up one more question after its options, so a second answer has to
        // be waiting.
        if (!animated) answers.Press(IDYES); // to the conversion
        EXPECT_TRUE(Save("a.gif", read, {}, 0)) << resultText;
        const Image back = Read("a.gif", animated ? 1 : 0);
        // A file without transparency gives an empty mask, and the count below is then 0, as
        // expected when the user gave it up.
        const std::string mask = back->GetTransparency() ? GetBytes(back->GetTransparency()) : "";
        return std::ranges::count(mask, '\xFF');
    };
    for (const char* source : {"a.png", "a.ico"}) { // one of ImageMagick's formats, and one of ours
        ASSERT_TRUE(Save(source, *frames.GetFrame(0)));
        for (const bool animated : {false, true}) {
            EXPECT_EQ(save(source, animated, false), 64 * 16) << source << animated;
            EXPECT_EQ(save(source, animated, true), 0) << source << animated;
        }
    }
}

TEST_F(ImageFileDialogs, AnAnimationGetsTheSettingsOfItsImages) {
    // The delay is counted in hundredths of a second, so 7 appears in the dialog as 0.07.
    frames.GetFrame(0)->GetCustomData().SetUInt(ATTRIBUTE_ANIMATION_DELAY, 7);
    CModalAnswers answers;
    answers.Then([&](QWidget& dialog) {
        QWidget* delay = FindControl(&dialog, CAnimGifDlg::kDelayEdit);
        EXPECT_EQ(GetText(dialog, CAnimGifDlg::kDelayEdit), "0.07");
        EXPECT_TRUE(delay->font().bold());
        EXPECT_FALSE(FindControl(&dialog, CAnimGifDlg::kKeySwatch)->isEnabled());

        // Takes the first image out of the selection, so the new delay goes to the other two. When
        // the file is read back, image 0 still has 7 and image 2 has 29.
        FindControl<CImagesCtrl>(&dialog, CAnimGifDlg::kImages)->SelectIndex(0, false);
        Fill(delay, "0.29");
        EXPECT_FALSE(delay->font().bold());
        // In the edit field Ctrl+A would select the text. With the focus on a box it selects the
        // images again, and the delay of the first one returns.
        FindControl(&dialog, CAnimGifDlg::kLzwBox)->setFocus();
        PressKey(Qt::Key_A, Qt::ControlModifier);
        EXPECT_EQ(GetText(dialog, CAnimGifDlg::kDelayEdit), "0.07");

        // Just the width is typed; the height follows in proportion, from 64 by 32 to 32 by 16.
        Fill(FindControl(&dialog, CAnimGifDlg::kWidthEdit), "32");
        Fill(FindControl(&dialog, CAnimGifDlg::kLoopsEdit), "3");
        Step(dialog, CCommonConvertIndexDlg::kBitsPerPixel, Qt::Key_Up, 4);
        EXPECT_EQ(GetText(dialog, CCommonConvertIndexDlg::kColorCount), "16");
        Click(FindControl(&dialog, IDOK));
    });
    ASSERT_TRUE(Save("a.gif", frames, {}, 0)) << resultText;
    // One image that was left out of the delay change and one that took part. Size, colours and
    // loops must reach both.
    for (const int index : {0, 2}) {
        const Image image = Read("a.gif", index);
        ASSERT_TRUE(image);
        EXPECT_EQ(CSize(image->GetWidth(), image->GetHeight()), CSize(32, 16));
        EXPECT_LE(indexedBitmap::GetColorNbr(image->GetLayer(0), true), 16);
        EXPECT_EQ(GetUIntOr(image->GetCustomData(), ATTRIBUTE_ANIMATION_DELAY, 0), index == 0 ? 7u : 29u);
        EXPECT_EQ(GetUIntOr(image->GetCustomData(), ATTRIBUTE_ANIMATION_ITERATION, 0), 3u);
    }
}

TEST_F(ImageFileDialogs, AMovieOfEightBitsAsksAgainForACompressorThatHasNoPalette) {
    // Returns an answer that picks a compressor with one key press. The key is copied, because the
    // answer runs after this call has ended.
    const auto choose = [](Qt::Key key) {
        return [key](QWidget& dialog) {
            Step(dialog, CAviCompressorDlg::kCompressors, key);
            Click(FindControl(&dialog, IDOK));
        };
    };
    CModalAnswers answers;
    answers.Then([&](QWidget& dialog) {
        EXPECT_FALSE(FindControl(&dialog, CAviDlg::kPaletteButton)->isEnabled());
        Click(FindControl(&dialog, CAviDlg::kPaletteRadio));
        EXPECT_TRUE(FindControl(&dialog, CAviDlg::kPaletteButton)->isEnabled());
        // Here the height is typed and the width follows: 16 of 32 rows make 32 of 64 columns.
        Fill(FindControl(&dialog, CAviDlg::kHeightEdit), "16");
        Click(FindControl(&dialog, IDOK));
    });
    // The order matters: the first compressor chosen leads to a question, Yes opens the choice
    // again, and the second choice goes back up the list. With one answer too few, the save would
    // be left waiting in a dialog.
    answers.Then(choose(Qt::Key_Down)).Press(IDYES).Then(choose(Qt::Key_Up));
    ASSERT_TRUE(Save("a.avi", frames, {}, 0)) << resultText;
    const Image image = Read("a.avi", 2);
    ASSERT_TRUE(image);
    EXPECT_EQ(image->GetLayerType(0), BITMAP_INDEXED);
    EXPECT_EQ(CSize(image->GetWidth(), image->GetHeight()), CSize(32, 16));
}

TEST_F(ImageFileDialogs, TheDepthOptionsEndOnlyWithOk) {
    CModalAnswers answers;
    answers.Then([&](QWidget& dialog) {
        Click(FindControl(&dialog, ZPicLoadOptions::kConvertBox));
        PressKey(Qt::Key_Escape);
        // Lets pending events run first, so that a close that comes late would be noticed too.
        Settle();
        EXPECT_TRUE(dialog.isVisible());
        Click(FindControl(&dialog, IDOK));
    });
    C2DIo io("ZPIC"_4cc, FILE_PARSER_LOADING);
    zPicIO(io).LoadOptionsDialog(nullptr);
    // The test clicked just the convert box, so the byte order flag comes from the state in which
    // the dialog opened.
    EXPECT_EQ(LoadZPicOptions(), ZPIC_CONVERT | ZPIC_LITTLE_ENDIAN);
}

TEST_F(ImageFileDialogs, PagesAreDrawnOnAnyThreadWithTheirLocalPictures) {
    ASSERT_TRUE(Save("blue.png", *frames.GetFrame(2)));
    // The second picture names a device that never ends: reading it to the end would hang the
    // test. The table is high enough to reach the bottom of the page.
    const CString path = folder.Write(
        "a.html",
        "<img src='blue.png'><img src='/dev/zero'><script>alert(1)</script><h1>Café</h1>"
        "<table bgcolor='#ff0000' width='100%'><tr><td><br><br><br><br><br><br><br><br><br></td></tr></table>");
    Image page;
    // The temporary thread is joined in the same statement, so page is complete before the main
    // thread looks at it.
    std::jthread([&] { page = ReadPath(path, 0, 0, {300, 160}); }).join();
    ASSERT_TRUE(page) << resultText;
    EXPECT_EQ(CSize(page->GetWidth(), page->GetHeight()), CSize(300, 160));
    EXPECT_EQ(GetColor(*page, 0, 0), (rgbPixel{255, 255, 255}));
    // Blue of 240 is the mark of the third frame, which proves that the picture beside the page
    // was loaded and drawn.
    EXPECT_EQ(GetColor(*page, 30, 20).b, 240);
    // The last row of the page is red because the table runs on to the lower edge, where the page
    // is cut at 160.
    EXPECT_EQ(GetColor(*page, 150, 159), (rgbPixel{255, 0, 0}));
}
