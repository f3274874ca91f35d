// What needs a real pointer and a window manager: see tests/OnDesktop.sh.

#include "tests/windows/Driver.h"
#include "tests/zortools/ui/frames/TestFrame.h"
#include "zortools/ui/controls/ZorTracker.h"

#include <QApplication>
#include <QDrag>
#include <QMimeData>
#include <QMouseEvent>
#include <QProcess>
#include <gtest/gtest.h>

namespace {

// The test's callback runs inside the press handler, so a nested tracking or drag loop can start
// there. Set onPress before the first press, since calling an empty std::function throws.
class CPressable : public QWidget {
public:
    std::function<void(const QPoint&)> onPress;

private:
    void mousePressEvent(QMouseEvent* event) override { onPress(event->pos()); }
};

struct Desktop : testing::Test {
    void SetUp() override {
        // A skip raised in SetUp also keeps the test body from running, so no pointer input is
        // sent on other platforms.
        if (QGuiApplication::platformName() != "xcb") GTEST_SKIP() << "needs a desktop";
        CTestFrame::Forget();
        frame.setCentralWidget(view = new CPressable);
        Show(frame);
        ASSERT_TRUE(WaitFor([&] { return frame.isMaximized() && frame.x() == 0; }));
    }

    static void Do(const QString& input) { ASSERT_EQ(QProcess::execute("xdotool", input.split(' ')), 0); }
    static void PointAt(const QWidget& widget, QPoint at) {
        // Widget coordinates are logical, while xdotool counts device pixels. At a ratio of 2, the
        // global point (220, 130) becomes (440, 260).
        at = widget.mapToGlobal(at) * widget.devicePixelRatio();
        Do(QString("mousemove %1 %2").arg(at.x()).arg(at.y()));
    }

    CTestFrame frame;
    CPressable* view = nullptr;
};

TEST_F(Desktop, RubberBandFollowsThePointer) {
    CZorTracker tracker({}, TRACKER_DOTTED_LINE);
    view->onPress = [&](const QPoint& at) {
        // The move and the release are sent before tracking starts, because this handler cannot
        // send them while TrackRubberBand is running.
        PointAt(*view, {20, 30});
        Do("mouseup 1");
        tracker.TrackRubberBand(view, FromQt(at), true);
    };
    PointAt(*view, {200, 100});
    Do("mousedown 1");
    EXPECT_TRUE(WaitFor([&] { return !tracker.GetRect().IsRectNull(); }));
    // The rectangle runs from the press to the release and is not normalized, so left (200) may
    // exceed right (20).
    EXPECT_EQ(tracker.GetRect(), CRect(200, 100, 20, 30));
}

TEST_F(Desktop, DroppedFileIsNeverMoved) {
    CPressable source;
    source.setGeometry(300, 300, 100, 100);
    Show(source);
    Qt::DropAction done = Qt::IgnoreAction;
    source.onPress = [&](const QPoint&) {
        auto* drag = new QDrag(&source);
        drag->setMimeData(new QMimeData);
        drag->mimeData()->setUrls({QUrl::fromLocalFile("/models/a.obj")});
        // The whole path and the release are sent ahead, since exec returns only when the drag has
        // ended.
        for (const int x : {200, 150, 100}) PointAt(*view, {x, 100});
        Do("mouseup 1");
        done = drag->exec(Qt::CopyAction | Qt::MoveAction, Qt::MoveAction);
    };
    PointAt(source, {50, 50});
    Do("mousedown 1");
    ASSERT_TRUE(WaitFor([&] { return !frame.dropped.empty(); }));
    EXPECT_EQ(frame.dropped[0], L"/models/a.obj");
    // The source offers both actions and proposes a move, so a copy here shows that the frame
    // chose it.
    EXPECT_EQ(done, Qt::CopyAction);
}

TEST_F(Desktop, FrameStaysOnTopWhenAsked) {
    QWidget other;
    other.setGeometry(300, 300, 100, 100);
    Show(other);
    const auto isOnTop = [&](const QWidget& window) {
        return WaitFor([&] { return QApplication::topLevelAt(other.geometry().center()) == &window; });
    };
    ASSERT_TRUE(isOnTop(other));
    frame.SetFlag(FRAME_STAY_ON_TOP, true);
    other.raise();
    EXPECT_TRUE(isOnTop(frame));
}

TEST_F(Desktop, MenuLoopEndsAfterKeys) {
    Do("key alt+f g");
    // Grid has id 101, one after kOpen. The log also fixes the order: the command arrives before
    // the end of the menu loop is reported.
    EXPECT_TRUE(WaitFor([&] { return frame.log == "enter 101 exit "; })) << frame.log;
}

}
