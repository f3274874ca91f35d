/*
 * Checks that a splash appears only when enabled and at most once, that it leaves on a key or by
 * itself, and that the about window blocks until a click or its time ends it.
 */
#include "zortools/ui/controls/SplashWnd.h"

#include "tests/windows/Driver.h"

#include <QApplication>
#include <QLineEdit>
#include <QTimer>
#include <gtest/gtest.h>

namespace {

constexpr unsigned kPicture = 990003;

QWidgetList Splashes() {
    QWidgetList shown = QApplication::topLevelWidgets();
    shown.removeIf([](QWidget* window) { return !window->isVisible() || !qobject_cast<CSplashWnd*>(window); });
    return shown;
}

TEST(SplashWnd, ShowsOneUntilDismissed) {
    QWidget main;
    Show(main);
    CSplashWnd::ShowSplashScreen(kPicture, false);
    CSplashWnd::EnableSplashScreen(true);
    // Neither this call, with another picture number, nor the one made before enabling may open a
    // window.
    CSplashWnd::ShowSplashScreen(1, false);
    EXPECT_TRUE(Splashes().empty());
    CSplashWnd::ShowSplashScreen(kPicture, false);
    CSplashWnd::ShowSplashScreen(kPicture, false);
    ASSERT_EQ(Splashes().size(), 1);
    const QImage picture = Splashes()[0]->grab().toImage();
    EXPECT_EQ(picture.size(), QSize(120, 60));
    EXPECT_EQ(picture.pixelColor(119, 30), Qt::black);
    PressKey(Qt::Key_A);
    EXPECT_TRUE(Splashes().empty());
    QLineEdit field(&main);
    field.show();
    field.setFocus();
    CSplashWnd::ShowSplashScreen(kPicture, true);
    // Brings the main window forward again, so that the key goes to its field while the splash is
    // up.
    Show(main);
    PressKey(Qt::Key_B);
    EXPECT_TRUE(Splashes().empty());
    EXPECT_EQ(field.text(), "b") << "a splash that goes by itself takes no input";
    CSplashWnd::ShowSplashScreen(kPicture, true);
    EXPECT_EQ(Splashes().size(), 1);
    EXPECT_TRUE(WaitFor([] { return Splashes().empty(); }));
}

TEST(AboutWnd, ReturnsAfterAClickOrItsTime) {
    CAboutWnd about(-1, -1);
    QTimer::singleShot(0, [&] {
        SaveScreenshot(about, "about");
        Click(&about);
    });
    // Show blocks, so the click that ends it is queued beforehand; the later Show(10) has none and
    // must return by itself.
    about.Show(0);
    EXPECT_EQ(about.size(), QSize(200, 100));
    about.ChangeBitmap(kPicture);
    about.Show(10);
    EXPECT_EQ(about.size(), QSize(120, 60));
    EXPECT_FALSE(about.isVisible());
}

}
