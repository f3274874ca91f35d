/*
 * Drives the progress window of a long command from start to stop, and checks that its texts fit.
 * The free functions act on one shared monitor, which disables the frame, shows the progress
 * reported to it and answers whether to go on; stopping it deletes the window and enables the
 * frame again.
 */
#include "bitmapzor/dialogs/progress/MagickCommandMonitor.h"

#include "../../image/pixels/TestBitmaps.h"
#include "bitmapzor/image/magick/MagickProgress.h"
#include "tests/windows/DialogCheck.h"
#include "tests/windows/Driver.h"
#include "zortools/ui/frames/CustomFrameWnd.h"

#include <QLabel>
#include <QProgressBar>

TEST(MagickCommandMonitor, ShowsProgressAndStopsOnEscape) {
    const CLook english(TextLanguage::English, 9);
    CCustomFrameWnd frame;
    Show(frame);
    StartMagickCommandMonitor(L"&Blur", &frame);
    // A monitor is open already, so this start changes nothing: the title below still names Blur,
    // without its &.
    StartMagickCommandMonitor(L"Another", &frame);
    // QPointer turns null when the window is deleted, which the check after the stop relies on.
    const QPointer window = frame.findChild<CMagickCommandMonitorHandler*>();
    const auto status = [&] { return window->findChild<QLabel*>()->text().toStdString(); };
    ASSERT_TRUE(WaitFor([&] { return window->isActiveWindow(); }));
    EXPECT_FALSE(frame.isEnabled());
    EXPECT_EQ(window->windowTitle(), "Computing Blur");
    EXPECT_EQ(status(), "0 % computed (Blur)");

    SetMagickCommandMonitorLayer(2);
    // 49 of 50 makes 98 %, and the name loses its outer space and slash.
    EXPECT_TRUE(ReportMagickProgress(" Blur/Image/", 49, 50));
    EXPECT_EQ(status(), "98 % computed (Blur/Image on layer 2)");
    EXPECT_EQ(window->findChild<QProgressBar*>()->value(), 98);
    SetMagickCommandMonitorIndeterminate(true);
    EXPECT_EQ(window->findChild<QProgressBar*>()->maximum(), 0);

    const auto picture = MakePattern(BITMAP_RGB);
    EXPECT_TRUE(picture->Blur(0, 1));
    PressKey(Qt::Key_Escape);
    // Escape makes commands fail from here on but does not close the window. That takes
    // StopMagickCommandMonitor, after which Blur works again.
    EXPECT_FALSE(picture->Blur(0, 1));
    EXPECT_TRUE(window->isVisible());

    StopMagickCommandMonitor();
    EXPECT_FALSE(window);
    EXPECT_TRUE(frame.isEnabled());
    EXPECT_TRUE(picture->Blur(0, 1));
}

TEST(MagickCommandMonitor, FitsItsTexts) {
    CheckDialog("MagickCommandMonitor", [] {
        auto window = std::make_unique<CMagickCommandMonitorHandler>(L"Blur", nullptr);
        window->SetLayer(12);
        window->SetProgress(37, L"Morphology/Image");
        return window;
    });
}
