/*
 * Operates the viewer window as a user does, with keys, wheel, mouse, clipboard and dialogs, and
 * checks the zoom, pixels, files and history that follow. The pictures are generated, and frames
 * differ by their amount of blue, so a frame can be recognised after saving, playing or undoing.
 * Answers to modal windows are queued in order before the command that opens them. Effects that
 * arrive through the event loop are awaited with WaitFor or Settle. Closing a changed picture asks
 * a question, so some tests clear the modified flag at their end.
 */
#include "tests/bitmapzor/viewer/ViewerTest.h"

#include "bitmapzor/dialogs/display/QtImage.h"
#include "bitmapzor/image/io/ImageOptions.h"
#include "bitmapzor/viewer/frame/2DViewerStatusBar.h"
#include "bitmapzor/viewer/frame/VideoWindow.h"
#include "zortools/foundation/user/Notices.h"

#include <QApplication>
#include <QClipboard>
#include <QMenuBar>
#include <QMimeData>
#include <QScopeGuard>
#include <QTest>
#include <csignal>
#include <gmock/gmock.h>
#include <sys/resource.h>

namespace {

namespace Id = ViewerCommand;

class Viewer : public ViewerTest {
protected:
    /// Frame n has n times 40 of blue, and lasts 50 ms.
    void SaveFrames(const std::string& name, int count) {
        // The blue value is a byte, so up to seven frames stay distinct in rising order; the
        // eighth would wrap from 280 to 24. The delay is counted in hundredths of a second, 5 for
        // 50 ms.
        CFrameBitmap frames;
        for (int i = 0; i < count; ++i) {
            frames.AddTailFrame(MakeGradient(64, 48, uint8_t(40 * i)).release());
            frames.GetFrame(i)->GetCustomData().SetUInt(ATTRIBUTE_ANIMATION_DELAY, 5);
        }
        CCustomData size;
        if (name.ends_with(".gif")) size.SetUInt(OPTION_WIDTH, 64), size.SetUInt(OPTION_HEIGHT, 48);
        // A failed ASSERT leaves this helper but not the test that called it, which goes on and
        // fails later.
        ASSERT_TRUE(Save(name, frames, size)) << resultText;
    }
    void PasteTransparent() {
        QImage picture(200, 150, QImage::Format_ARGB32);
        // Alpha runs from 1 to 200, so no pixel is wholly transparent and each colour has to
        // survive. x * y exceeds a byte, and qRgba keeps its low eight bits.
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x) picture.setPixel(x, y, qRgba(x, y, x * y, 1 + x));
        QApplication::clipboard()->setImage(picture);
        PressKey(Qt::Key_V, Qt::ControlModifier);
        ASSERT_TRUE(viewer->GetCurrentLayerBitmap());
        EXPECT_EQ(ToQImage(*viewer->GetCurrentLayerBitmap()), picture);
    }
    /// With the zoom tool, whose press returns only when the button is up again.
    void DragBand(QPoint from, QPoint to) {
        QWidget* view = View().viewport();
        // Queued before the press, because the press runs an event loop of its own in which this
        // timer has to fire. Moving and releasing after the press would never be reached.
        QTimer::singleShot(0, view, [=] {
            MoveMouse(view, to);
            ReleaseMouse(view, to);
        });
        // Sent to the window and not to the widget, so the position has to be converted to the
        // window's coordinates.
        QTest::mousePress(viewer->windowHandle(), Qt::LeftButton, {}, view->mapTo(viewer.get(), from));
        Settle();
    }
    CPoint GetPixelAt(QPoint place) {
        CPoint point = FromQt(place);
        // Converts in place, from a position in the view to a pixel of the picture.
        View().GetCoord(false).ClientToDoc(point);
        return point;
    }
};

TEST_F(Viewer, StartsEmptyAndOpensDroppedPictures) {
    QApplication::clipboard()->setImage(ToQImage(*MakeGradient(4, 4)->GetLayer(0)));
    for (const uint32_t id : {Id::kOpen, Id::kPaste, Id::kClose}) EXPECT_TRUE(IsEnabled(id));
    for (const uint32_t id : {Id::kSaveAs, Id::kPrint, Id::kZoom, Id::kCopy}) EXPECT_FALSE(IsEnabled(id));
    EXPECT_FALSE(viewer->RunCommand(Id::kPrint));
    QApplication::clipboard()->setText("no picture");
    EXPECT_FALSE(IsEnabled(Id::kPaste));
    EXPECT_FALSE(viewer->RunCommand(Id::kPaste));

    ASSERT_TRUE(Save("a.png", *MakeGradient(900, 600)) && Save("c.png", *MakeGradient(20, 20, 255)));
    // The middle file is not a picture and is passed over, so two files are counted and the first
    // of them becomes the current one.
    CStringArray files{folder.File("a.png"), folder.Write("b.obj", "v 0 0 0"), folder.File("c.png")};
    viewer->OnDropFiles(files);
    EXPECT_EQ(viewer->GetFileNbr(), 2u);
    EXPECT_EQ(viewer->GetCurrentFileName(), L"a.png");
    EXPECT_EQ(viewer->GetStatusBar()->GetPaneText(0), L"Layer 0 : 900 x 600 pixels\nRGB Channel (24 bits)");

    CModalAnswers answers;
    // Confirms the message about the unreadable file. The picture that was open before must
    // remain.
    answers.Press(IDOK);
    EXPECT_EQ(viewer->OpenFile({folder.Write("bad.png", "junk"), 0}, OPENFILE_ADD | OPENFILE_MAKE_CURRENT),
              viewer->kNoFile);
    EXPECT_EQ(viewer->GetCurrentBitmap()->GetWidth(), 900);
}

TEST_F(Viewer, FitsUntilTheUserZoomsAndKeepsThePointUnderThePointer) {
    // Becomes a chequerboard of single black and white pixels, which shows whether shrinking
    // averages the pixels or merely picks some.
    auto checker = MakeGradient(3000, 2000);
    for (int y = 0; y < 2000; ++y)
        for (int x = 0; x < 3000; ++x)
            std::memset(static_cast<rgbBitmap*>(checker->GetLayer(0))->GetLine(y) + x, (x + y) % 2 * 255, 3);
    Insert(std::move(checker));
    EXPECT_FALSE(View().CanScroll());
    // Fast drawing has to be off before the grab, as the check is about the quality of the
    // finished picture.
    viewer->CancelFastDrawMode();
    const QImage shown = View().viewport()->grab().toImage();
    // Averaging 0 and 255 gives a grey near 127, whereas picked pixels would be black or white.
    // The samples run along a diagonal through the centre.
    for (int x = -100; x < 100; ++x) ASSERT_NEAR(qGray(shown.pixel(shown.rect().center() + QPoint(x, x))), 127, 6);

    TurnWheel(View().viewport(), 1);
    const QPoint pointer(400, 120);
    for (int step = 0; step < 7; ++step) {
        const float zoom = View().GetZoom();
        const CPoint before = GetPixelAt(pointer);
        TurnWheel(View().viewport(), 1, pointer);
        ASSERT_GT(View().GetZoom(), zoom);
        const CSize moved = GetPixelAt(pointer) - before;
        // A pixel of the screen covers 1 / zoom pixels of the picture, so this allows one of each
        // for rounding. At a zoom of 0.5 the limit is 1 + 2 = 3.
        EXPECT_LE(std::max(std::abs(moved.cx), std::abs(moved.cy)), 1 + 1 / zoom) << zoom;
    }
    EXPECT_TRUE(viewer->IsFastDrawMode());
    const float zoom = View().GetZoom();
    viewer->resize(600, 400);
    Settle();
    // The user's zoom is kept when the window changes its size; only a fitted picture follows the
    // window.
    EXPECT_EQ(View().GetZoom(), zoom);

    View().SetZoom(0.999f);
    // The percentage is cut off and not rounded, so 100 % is not shown before it is reached.
    EXPECT_EQ(viewer->GetStatusBar()->GetPaneText(1), L"Zoom 99 %");
    // At 0.05 the picture is 150 x 100 pixels and shows completely, so the next change of size
    // returns to the fit.
    View().SetZoom(0.05f);
    viewer->resize(640, 480);
    Settle();
    EXPECT_GT(View().GetZoom(), 0.1f) << "the fit is back once all of the picture shows";
}

TEST_F(Viewer, ToolsZoomAndMoveAndTheSpaceBarBorrowsOne) {
    Insert(MakeGradient(2000, 2000));
    QWidget* view = View().viewport();
    ASSERT_EQ(viewer->GetCurrentCommand()->GetID(), Id::kZoom);
    PressKey(Qt::Key_Period, Qt::KeypadModifier);
    ASSERT_EQ(View().GetZoom(), 1);
    // The condition clicks again on each try until the zoom is exactly 2, that is, until one click
    // has taken effect.
    EXPECT_TRUE(WaitFor([&] {
        return DragBand({100, 100}, {100, 100}), View().GetZoom() == 2;
    })); // the click that activates is swallowed
    Click(view, QPoint(100, 100), Qt::RightButton);
    EXPECT_EQ(View().GetZoom(), 1);
    // A band of 5 pixels is too small to count as one, and the zoom stays.
    DragBand({100, 100}, {105, 105});
    EXPECT_EQ(View().GetZoom(), 1);
    DragBand({100, 100}, {200, 200});
    // The band of 100 x 100 is enlarged to fill the view. Its height is the tighter side, so a
    // view 500 high would give a zoom of 5.
    EXPECT_NEAR(View().GetZoom(), view->height() / 100., 0.1);

    // Only pressed, not released: the move tool is on loan while the key is down, and the release
    // below gives the zoom tool back. The key M, in contrast, switches for good.
    QTest::keyPress(viewer->windowHandle(), Qt::Key_Space);
    ASSERT_TRUE(WaitFor([&] { return viewer->GetCurrentCommand()->GetID() == Id::kMove; }));
    const CSize before = View().GetCoord(false).GetScrollPos();
    Drag(view, {200, 200}, {170, 160});
    // The picture follows the pointer, so a drag by -30, -40 raises the scroll position by 30, 40.
    EXPECT_EQ(View().GetCoord(false).GetScrollPos() - before, CSize(30, 40));
    QTest::keyRelease(viewer->windowHandle(), Qt::Key_Space);
    EXPECT_TRUE(WaitFor([&] { return viewer->GetCurrentCommand()->GetID() == Id::kZoom; }));

    PressKey(Qt::Key_M);
    EXPECT_EQ(viewer->GetCurrentCommand()->GetID(), Id::kMove);

    PressKey(Qt::Key_Period, Qt::KeypadModifier | Qt::ControlModifier);
    const float locked = View().GetZoom();
    EXPECT_EQ(C2DFrameViewer::GetDefaultSettings(), SETTINGS_ZOOM_LOCKED | SETTINGS_LARGE_BUTTONS);
    // The locked zoom has to outlast a new start of the viewer, so it must come from the saved
    // settings.
    Restart();
    EXPECT_NEAR(View().GetZoom(), locked, 0.001);
}

TEST_F(Viewer, KeysStepTheZoomFitAndSwitchTheListAndTheFullScreen) {
    Insert(MakeGradient(100, 100));
    // The steps follow one another: plus doubles 1 to 2 and minus returns to 1. The fit by key
    // does enlarge, unlike the automatic one, and reckons with 102 for a picture 100 high.
    const struct {
        Qt::Key key;
        float zoom;
    } steps[] = {{Qt::Key_Plus, 2}, {Qt::Key_Minus, 1}, {Qt::Key_0, float(View().viewport()->height()) / 102}};
    for (const auto& step : steps) {
        PressKey(step.key, Qt::KeypadModifier);
        EXPECT_NEAR(View().GetZoom(), step.zoom, 0.1);
    }
    // The key toggles the automatic fit. It is on at first, so the first press turns it off and
    // the second on again.
    for (const bool fits : {false, true}) {
        PressKey(Qt::Key_0, Qt::KeypadModifier | Qt::AltModifier);
        EXPECT_EQ(viewer->IsSettingsFlagSet(SETTINGS_AUTO_FIT), fits);
    }
    EXPECT_EQ(View().GetZoom(), 1) << "the automatic fit does not enlarge";

    const bool listed = viewer->IsFlagSet(FRAME_THUMBNAILS_SHOWN);
    PressKey(Qt::Key_L);
    EXPECT_NE(viewer->IsFlagSet(FRAME_THUMBNAILS_SHOWN), listed);

    CModalAnswers answers;
    // Confirms the notice that appears on entering the full screen.
    answers.Press(NOTICE_OK);
    ASSERT_TRUE(viewer->RunCommand(Id::kFullScreen));
    EXPECT_TRUE(viewer->IsFullScreen());
    Show(*viewer);
    PressKey(Qt::Key_Escape);
    EXPECT_TRUE(WaitFor([&] { return !viewer->IsFullScreen(); }));
    viewer->RunCommand(Id::kClose);
    EXPECT_TRUE(WaitFor([&] { return !viewer->isVisible(); }));
}

TEST_F(Viewer, PastedTransparencySurvivesSavingAndAFullDiskLosesNothing) {
    PasteTransparent();
    const std::string pasted = GetPixels();
    // Emptied so that the comparison below cannot succeed with the image that was pasted.
    QApplication::clipboard()->clear();
    PressKey(Qt::Key_C, Qt::ControlModifier);
    EXPECT_EQ(QApplication::clipboard()->image(), ToQImage(*viewer->GetCurrentLayerBitmap()));
    PressKey(Qt::Key_A, Qt::ControlModifier);
    EXPECT_TRUE(viewer->IsAlphaChannelShown());
    SaveScreenshot(*viewer, "viewer-transparency");
    {
        CModalAnswers answers;
        answers.Then(ChooseFile("pasted.png")).Press(IDOK);
        ASSERT_TRUE(viewer->RunCommand(Id::kSave));
    }
    EXPECT_EQ(viewer->GetCurrentFileName(), L"pasted.png");
    EXPECT_FALSE(viewer->GetModifiedFlag());
    EXPECT_EQ(GetBytes(Read("pasted.png")->GetLayer(0)), pasted);

    const std::string file = folder.Read("pasted.png");
    viewer->GetCurrentLayerBitmap()->Invert(false);
    viewer->SetModifiedFlag(true);
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // A limit of 100 bytes per file plays the full disk. Only the soft limit is lowered; a lowered
    // hard limit could not be raised again without privileges.
    const rlimit small{100, before.rlim_max};
    // Going over the limit raises SIGXFSZ, which would end the program. When it is ignored, the
    // write fails with an error that the viewer can report.
    std::signal(SIGXFSZ, SIG_IGN);
    CModalAnswers answers;
    // The first close is cancelled at the question. The second takes the other three answers: yes
    // to saving, then the two windows that follow.
    answers.Press(IDCANCEL).Press(IDYES).Press(IDOK).Press(IDOK); // the format's options, the failure
    EXPECT_FALSE(viewer->close());
    setrlimit(RLIMIT_FSIZE, &small);
    const bool closed = viewer->close();
    // The old limit is restored before the result is checked, so that a report of a failure can be
    // written.
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_FALSE(closed);
    EXPECT_TRUE(viewer->isVisible() && viewer->GetModifiedFlag());
    EXPECT_EQ(folder.Read("pasted.png"), file);
}

TEST_F(Viewer, AMaskIsSeenAndCopiedAndTheFileOfAnotherProgramStays) {
    const Image masked = MakeGradient(64, 48);
    masked->AddLayer(new alphaBitmap(64, 48));
    // Fills 24 of the 48 lines in one go, which relies on lines of 64 bytes that follow each other
    // without a gap. In the copy the upper half is then transparent and the lower opaque.
    std::memset(masked->GetLayer(1)->GetLine(0), 255, 64 * 24);
    Open("masked.gif", masked);
    // The transparency is in a layer of its own and not in the picture's pixels; copying has to
    // join the two.
    ASSERT_FALSE(viewer->GetCurrentLayerBitmap()->HasAlpha());
    PressKey(Qt::Key_A, Qt::ControlModifier);
    EXPECT_TRUE(viewer->IsAlphaChannelShown());
    SaveScreenshot(*viewer, "viewer-mask");
    PressKey(Qt::Key_C, Qt::ControlModifier);
    const QImage copied = QApplication::clipboard()->image();
    EXPECT_EQ(qAlpha(copied.pixel(5, 5)), 0);
    EXPECT_EQ(qAlpha(copied.pixel(5, 40)), 255);

    // Replaces the file behind the viewer's back. Saving must notice this and ask, and the answer
    // no leaves the new content as it is.
    folder.Write("masked.gif", "theirs");
    auto* inverted = new CLayerBitmap(*viewer->GetCurrentBitmap()); // as commands hand over their results
    inverted->GetLayer(0)->Invert(false);
    viewer->SetCurrentBitmap(inverted, 0);
    viewer->SetModifiedFlag(true);
    CModalAnswers answers;
    answers.Press(IDOK).Press(IDNO); // the format's options, the question
    EXPECT_FALSE(viewer->RunCommand(Id::kSave));
    EXPECT_TRUE(viewer->GetModifiedFlag());
    EXPECT_EQ(folder.Read("masked.gif"), "theirs");
    viewer->SetModifiedFlag(false);
}

TEST_F(Viewer, SaveAsksForAnotherNameRatherThanDropPages) {
    for (const char* name : {"pages.tif", "sizes.ico"}) {
        SaveFrames(name, 3);
        const std::string file = folder.Read(name);
        Open(name);
        viewer->SetModifiedFlag(true);
        CModalAnswers answers;
        // Saving one changed page over the file would lose the other two, so a dialog for another
        // name opens instead. Dismissing it makes the command fail and leaves the file as it was.
        answers.Then([](QWidget& dialog) { dynamic_cast<QFileDialog&>(dialog).reject(); });
        EXPECT_FALSE(viewer->RunCommand(Id::kSave)) << name;
        EXPECT_EQ(viewer->GetRunCommandResult(), COMMAND_FAILED);
        EXPECT_EQ(folder.Read(name), file);
        viewer->SetModifiedFlag(false);
    }
}

TEST_F(Viewer, SaveAsTakesTheOtherFramesAlongWhereTheFormatCan) {
    // Inverts the current frame first, which makes it distinguishable from the copy in the old
    // file. The queued answers depend on the format: TIFF and ICO show no options, and PNG has one
    // more question, about the images it cannot hold.
    const auto saveAs = [&](const std::string& name) {
        viewer->GetCurrentLayerBitmap()->Invert(false);
        viewer->SetModifiedFlag(true);
        CModalAnswers answers;
        answers.Then(ChooseFile(name));
        if (!name.ends_with("tif") && !name.ends_with("ico")) answers.Press(IDOK); // the format's options
        if (name.ends_with("png")) answers.Press(IDYES);
        EXPECT_TRUE(viewer->RunCommand(Id::kSaveAs)) << name << answers.GetMessages().join("").toStdString();
        return answers.GetMessages();
    };
    for (const std::string format : {"gif", "tif", "ico"}) {
        SaveFrames("old." + format, 3);
        Open("old." + format);
        saveAs("new." + format);
        for (int i = 0; i < 3; i++) {
            const Image frame = Read("new." + format, i);
            ASSERT_TRUE(frame && frame->GetFileFrameNbr() == 3u) << format << i;
            // Frame 0 was inverted from 0 to 255 of blue, and frames 1 and 2 keep their 40 and 80.
            // The tolerance covers the loss of colours in a format with a palette.
            EXPECT_NEAR(GetColor(*frame, 0, 0).b, i == 0 ? 255 : 40 * i, 8) << format << i;
        }
    }
    EXPECT_THAT(saveAs("one.png").join("").toStdString(), testing::HasSubstr("other images of its file: 2"));
}

TEST_F(Viewer, AnImageThatACommandMadeIsStillOnePageOfItsFile) {
    SaveFrames("pages.tif", 3);
    const std::string file = folder.Read("pages.tif");
    Open("pages.tif");
    // The new bitmap comes without a name or frames. The viewer has to pass on those of the old
    // one, or saving would replace three pages by this one.
    viewer->SetCurrentBitmap(MakeGradient(10, 10).release(), 0);
    viewer->SetModifiedFlag(true);
    EXPECT_EQ(viewer->GetCurrentBitmap()->GetFilename().GetFileName(), folder.File("pages.tif"));
    ASSERT_EQ(viewer->GetCurrentFrameNbr(), 3u);
    CModalAnswers answers;
    // Yes to saving leads to the dialog for another name, as with the save command. Dismissing it
    // must also stop the closing.
    answers.Press(IDYES).Then([](QWidget& dialog) { dynamic_cast<QFileDialog&>(dialog).reject(); });
    EXPECT_FALSE(viewer->close());
    EXPECT_EQ(folder.Read("pages.tif"), file);
}

TEST_F(Viewer, ChangesThatAreLeftWithTheirFrameLeaveTheHistory) {
    SaveFrames("loop.gif", 3);
    Open("loop.gif");
    // Converted to one format, so that the comparison is about colours and not about how the layer
    // is stored.
    const auto colors = [&] { return ToQImage(*viewer->GetCurrentLayerBitmap()).convertedTo(QImage::Format_RGB32); };
    const QImage sharp = colors();
    ASSERT_TRUE(viewer->RunCommand("BLUR"_4cc, OPEN_APPLY));
    CModalAnswers answers;
    // Declines to save the blurred picture when the other frame is loaded, which gives up the
    // change.
    answers.Press(IDNO);
    ASSERT_TRUE(viewer->LoadCurrentBitmap(folder.File("loop.gif"), 0, 1));
    viewer->CloseVideo();
    // A single step back leads from frame 1 to frame 0. It must be the sharp one, so the blur has
    // to be gone from the history, with nothing left to undo.
    viewer->RunCommand(Id::kUndo);
    EXPECT_EQ(colors(), sharp);
    EXPECT_FALSE(IsEnabled(Id::kUndo) || viewer->GetModifiedFlag());
}

TEST_F(Viewer, PlaysAnAnimationInOrderAndUndoesItsSteps) {
    SaveFrames("loop.gif", 4);
    Open("loop.gif");
    std::vector<unsigned> shown;
    viewer->onLayerChanged = [&] {
        shown.push_back(viewer->GetCurrentFrame());
        EXPECT_NEAR(GetColor(*viewer->GetCurrentBitmap(), 0, 0).b, 40 * shown.back(), 8);
        // Closing is queued and not done at once, since this callback is called by the player,
        // which would otherwise be closed in the middle of its own step.
        if (shown.size() == 6)
            QMetaObject::invokeMethod(
                viewer.get(), [&] { viewer->CloseVideo(); }, Qt::QueuedConnection);
    };
    QElapsedTimer clock;
    clock.start();
    PressKey(Qt::Key_Space, Qt::ControlModifier);
    EXPECT_TRUE(IsEnabled(Id::kZoomIn));
    EXPECT_FALSE(IsEnabled(Id::kOpen));
    ASSERT_TRUE(WaitFor([&] { return !viewer->IsPlayingVideo(); }));
    EXPECT_GE(clock.elapsed(), 6 * 50);
    // Playing starts from frame 0, which already shows, so 1 comes first; after 3 it goes round to
    // 0. Six frames of 50 ms take at least 300 ms.
    EXPECT_EQ(shown, (std::vector<unsigned>{1, 2, 3, 0, 1, 2}));
    viewer->RunCommand(Id::kUndo);
    // Each frame shown is a step in the history, so undoing goes from frame 2 back to 1.
    EXPECT_EQ(viewer->GetCurrentFrame(), 1u);
    EXPECT_FALSE(viewer->IsPlayingVideo() || viewer->GetModifiedFlag());

    // Cuts the file short. Playing must end by itself at the damaged place and leave the picture
    // that was shown.
    std::filesystem::resize_file(folder.Path() / "loop.gif", 900);
    const std::string pixels = GetPixels();
    viewer->RunCommand(Id::kPlayVideo);
    EXPECT_TRUE(WaitFor([&] { return !viewer->IsPlayingVideo(); }));
    EXPECT_EQ(GetPixels(), pixels);
}

TEST_F(Viewer, PlaysAMovieToItsEndUnlessItIsStopped) {
    SaveFrames("movie.avi", 6);
    Open("movie.avi");
    ASSERT_TRUE(viewer->OpenVideo(viewer->GetCurrentBitmap()));
    auto* video = viewer->findChild<CVideoWindow*>();
    // Holds the movie so that it cannot reach its end and close while the window is examined.
    video->Stop();
    EXPECT_FALSE(IsEnabled(Id::kZoomIn));
    MoveMouse(video);
    SaveScreenshot(*viewer, "viewer-movie");
    // The pointer disappears after it has rested over the movie for a while.
    EXPECT_TRUE(WaitFor([&] { return video->cursor().shape() == Qt::BlankCursor; }));
    QElapsedTimer clock;
    clock.start();
    video->PlayFrom(1);
    EXPECT_EQ(video->GetPosition(), 1);
    EXPECT_TRUE(WaitFor([&] { return !viewer->IsPlayingVideo(); }));
    // From position 1 of 6 there are five frames left, so at 40 ms each the movie may not end
    // before 200 ms.
    EXPECT_GE(clock.elapsed(), 5 * 40);
}

TEST_F(Viewer, HelpIsOfferedOnlyToAListenerAndHelpOnAsksForTheNextClick) {
    const qsizetype menusWithoutHelp = viewer->menuBar()->actions().size();
    int asked = 0;
    viewer.reset();
    viewer = std::make_unique<CTestViewer>();
    // Connected before Create, which builds the menus: the help menu is added only if somebody
    // listens by then.
    QObject::connect(viewer.get(), &C2DFrameViewer::HelpRequested, [&] { ++asked; });
    ASSERT_TRUE(viewer->Create());
    Show(*viewer);
    EXPECT_EQ(viewer->menuBar()->actions().size(), menusWithoutHelp + 1);

    Insert(MakeGradient(20, 20));
    PressKey(Qt::Key_F1);
    EXPECT_TRUE(WaitFor([&] { return asked == 1; }));
    viewer->RunCommand(Id::kHelpOn);
    Click(View().viewport());
    EXPECT_EQ(asked, 2);
    // With the zoom tool this click would have doubled the zoom, so it was used up by the question
    // for help.
    EXPECT_EQ(View().GetZoom(), 1);
}

}
