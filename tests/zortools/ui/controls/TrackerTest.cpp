/*
 * Checks the selection tracker, the conversion between document and window coordinates, and the
 * two combined in a view. CPictureView owns a CZorCoord that learns of every resize, and paints
 * the page with the tracker over it, so tests can compare both rectangles and pixels. Tracking
 * runs an event loop of its own until the button is released, so a drag is queued with DragTo
 * before the call that starts tracking. Coordinate tests that need no window give CZorCoord a size
 * directly.
 */
#include "tests/windows/Driver.h"
#include "zortools/ui/controls/ViewTracker.h"
#include "zortools/ui/controls/ZorCoord.h"
#include "zortools/ui/frames/WindowTools.h"

#include "platform/core/VirtualKeys.h"

#include <QAbstractScrollArea>
#include <QMessageBox>
#include <QPainter>
#include <QScrollBar>
#include <QTest>
#include <QTimer>
#include <QWindow>
#include <gtest/gtest.h>

// GoogleTest finds this through the namespace of CRect, so it can't move into the unnamed
// namespace below.
void PrintTo(const CRect& r, std::ostream* out) { *out << r.left << ' ' << r.top << ' ' << r.right << ' ' << r.bottom; }

namespace {

constexpr unsigned kStyle = TRACKER_DOTTED_LINE | TRACKER_HANDLES_CENTRED;

class CPictureView : public QAbstractScrollArea {
public:
    explicit CPictureView(CSize docSize) {
        setFrameShape(NoFrame);
        resize(400, 300);
        Show(*this);
        coord.Init(this, docSize);
    }

    /// Lets the running drag end at that point.
    void DragTo(QPoint to, Qt::KeyboardModifiers keys = {}, bool escape = false) {
        // Fires once the tracker's loop runs. The arguments are captured by value because DragTo
        // has returned by then.
        QTimer::singleShot(0, this, [=, this] {
            MoveMouse(viewport(), to);
            if (escape) PressKey(Qt::Key_Escape);
            ReleaseMouse(viewport(), to, Qt::LeftButton, keys);
        });
    }

    // Declared before the tracker, so it is destroyed after it.
    CZorCoord coord;
    std::unique_ptr<CViewTracker> tracker;

private:
    void resizeEvent(QResizeEvent*) override { coord.ClientSizeChange(FromQt(viewport()->size())); }
    void paintEvent(QPaintEvent*) override {
        QPainter painter(viewport());
        coord.EraseBackground(&painter, 0, ERASE_CHECKERS | ERASE_FRAME);
        CRect page;
        coord.GetVisClient(page, false);
        painter.fillRect(ToQt(page), Qt::yellow);
        if (tracker) tracker->Draw(&painter);
    }
};

TEST(Tracker, OffersHandlesWhereThereIsRoom) {
    // A side of 20 leaves room for the four corner handles only; the rectangle below, with sides
    // of 40, gets all eight.
    EXPECT_EQ(CZorTracker({0, 0, 20, 20}, kStyle).GetHandleMask(), 0x0Fu);
    // The edges are given in reverse, so the corner seen at the top left is the rectangle's own
    // bottom right. HitTest names the latter and NormalizeHit turns it into what the user sees.
    CZorTracker tracker({140, 140, 100, 100}, kStyle);
    EXPECT_EQ(tracker.GetHandleMask(), 0xFFu);
    EXPECT_EQ(tracker.GetTrueRect(), CRect(95, 95, 145, 145));
    EXPECT_EQ(tracker.HitTest({100, 100}), HIT_BOTTOM_RIGHT);
    EXPECT_EQ(tracker.NormalizeHit(HIT_BOTTOM_RIGHT), HIT_TOP_LEFT);
    EXPECT_EQ(tracker.HitTest({120, 100}), HIT_BOTTOM);
    EXPECT_EQ(tracker.HitTest({120, 120}), HIT_MIDDLE);
    // This point lies within the true rectangle, which reaches 5 beyond the edges, but between two
    // handles.
    EXPECT_EQ(tracker.HitTest({110, 96}), HIT_NOTHING);
}

TEST(Tracker, FollowsTheMouse) {
    const CRect start(100, 100, 200, 150);
    // A side follows one axis only, so the y of 10 is ignored. In the ratio case the width grows
    // to 140, the height becomes half of it, 70, and the top moves to 150 - 70 = 80. Shift keeps
    // only the larger of the two movements, here 20 down. Escape restores the start and makes
    // Track return false.
    const struct {
        const char* name;
        CPoint from;
        QPoint to;
        CRect expected;
        float ratio = 0;
        Qt::KeyboardModifiers keys = {};
        bool escape = false;
    } cases[] = {
        {"move", {150, 120}, {160, 140}, {110, 120, 210, 170}},
        {"side", {200, 125}, {230, 10}, {100, 100, 230, 150}},
        {"minimum", {200, 125}, {20, 125}, {100, 100, 110, 150}},
        {"ratio", {100, 100}, {60, 100}, {60, 80, 200, 150}, 0.5f},
        {"Shift", {150, 120}, {160, 140}, {100, 120, 200, 170}, 0, Qt::ShiftModifier},
        {"Escape", {150, 120}, {170, 140}, start, 0, {}, true},
    };
    CPictureView view({1, 1});
    for (const auto& c : cases) {
        CZorTracker tracker(start, kStyle);
        tracker.SetMinSize({10, 10});
        tracker.SetConstraint(c.ratio != 0, c.ratio);
        std::string events;
        // The callback can't capture, so the log travels through the void pointer. Each event adds
        // one character, which makes the order of events comparable as a string.
        tracker.SetCallback(
            [](_TRACKER_EVENT e, const CRect&, void* log) { *static_cast<std::string*>(log) += char('0' + e); },
            &events);
        view.DragTo(c.to, c.keys, c.escape);
        EXPECT_EQ(tracker.Track(&view, c.from, false), !c.escape) << c.name;
        EXPECT_EQ(tracker.GetRect(), c.expected) << c.name;
        EXPECT_TRUE(events.starts_with("2156") && events.ends_with("4")) << c.name << ' ' << events;
        // However the drag ends, no rubber band and no mouse grab may remain.
        EXPECT_FALSE(view.findChild<QRubberBand*>() || QWidget::mouseGrabber()) << c.name;
    }
}

TEST(Tracker, KeysStopAtTheBounds) {
    CPictureView view({1, 1});
    const CRect bounds(9, 0, 100, 100);
    CZorTracker tracker({10, 10, 30, 30}, kStyle);
    QTest::keyPress(view.windowHandle(), Qt::Key_Left, Qt::ShiftModifier);
    EXPECT_TRUE(IsKeyDown(VK_LEFT, KEY_SHIFT) && !IsKeyDown(VK_LEFT, KEY_ALT));
    // With Shift only the left edge moves, from 10 to the bound at 9. Later presses change nothing
    // but still count as handled.
    for (int i = 0; i < 3; i++) EXPECT_TRUE(tracker.OnKey(VK_LEFT, &bounds));
    EXPECT_EQ(tracker.GetRect(), CRect(9, 10, 30, 30));
    QTest::keyRelease(view.windowHandle(), Qt::Key_Left, Qt::ShiftModifier);
    EXPECT_FALSE(IsKeyDown(VK_LEFT));
    PressKey(Qt::Key_A);
    // Without Shift the arrows move the whole rectangle: left is blocked by the bound, down shifts
    // top and bottom by one.
    for (const unsigned key : {VK_LEFT, VK_DOWN}) tracker.OnKey(key, &bounds);
    EXPECT_EQ(tracker.GetRect(), CRect(9, 11, 30, 31));
    EXPECT_FALSE(tracker.OnKey('A', &bounds));
}

TEST(Coordinates, ZoomStepsThroughThePresets) {
    // A zoom of 100 behaves as 32 and 0 as 1/32. Snapping takes the nearest preset: 0.58 is closer
    // to 0.5 than to 2/3, and 2.5, halfway between 2 and 3, goes down.
    const struct {
        float from, in, out, snapped;
    } cases[] = {{1, 2, 2.f / 3, 1},    {2.f / 3, 1, 0.5f, 2.f / 3},       {100, 32, 24, 32},
                 {0.9f, 1, 2.f / 3, 1}, {0, 1.f / 16, 1.f / 32, 1.f / 32}, {0.58f, 2.f / 3, 0.5f, 0.5f},
                 {2.5f, 3, 2, 3}};
    for (const auto& c : cases) {
        CZorCoord coord;
        coord.SetZoom(c.from, false);
        EXPECT_EQ(coord.GetDefaultRatio(true), c.in) << c.from;
        EXPECT_EQ(coord.GetDefaultRatio(false), c.out) << c.from;
        coord.SetZoom(c.from, true);
        EXPECT_EQ(coord.GetZoom(), c.snapped) << c.from;
    }
}

TEST(Coordinates, SmallDocumentLiesInTheMiddle) {
    CZorCoord coord(nullptr, {200, 150});
    coord.ClientSizeChange({1000, 700});
    // There is room for more, but with these arguments fitting doesn't enlarge beyond 1.
    coord.AutoFit(true, false);
    EXPECT_EQ(coord.GetZoom(), 1);
    coord.SetZoom(4, false);
    CRect rect;
    EXPECT_FALSE(coord.GetVisClient(rect, false));
    // At zoom 4 the page takes 800 by 600 of 1000 by 700, which leaves margins of 100 and 50.
    EXPECT_EQ(rect, CRect(100, 50, 900, 650));
    coord.GetVisDoc(rect);
    EXPECT_EQ(rect, CRect(0, 0, 200, 150));
    EXPECT_FALSE(coord.Scroll({5, 5}));

    // One document point covers four pixels. 97 is 3 pixels before the page, less than a point,
    // and still counts as inside; 96 is a full point away, so the call fails and clamps x to 0.
    CPoint near(97, 58), far(96, 58), origin;
    EXPECT_TRUE(coord.ClientToDoc(near));
    EXPECT_FALSE(coord.ClientToDoc(far));
    EXPECT_EQ(far, CPoint(0, 2));
    EXPECT_TRUE(coord.DocToPage(origin));
    // A point maps to the middle of its four pixels, hence 2 beyond the corner.
    EXPECT_EQ(origin, CPoint(102, 52));
    // Rounds outwards and clips: 3/4 goes down to 0, 5/4 up to 2, and the bottom stops at the
    // document's 150.
    coord.ClientToDoc(rect = {103, 53, 105, 2000}, true, true, true);
    EXPECT_EQ(rect, CRect(0, 0, 2, 150));
    coord.AutoFit(true, true);
    // The height is the tighter side, 700/150 against 1000/200, and fitting leaves two percent
    // free.
    EXPECT_FLOAT_EQ(coord.GetZoom(), 0.98f * 700 / 150);
}

TEST(Coordinates, ThinDocumentsShowAndCanBeSelected) {
    for (const CSize size : {CSize(4096, 1), CSize(1, 4096), CSize(20, 20)}) {
        CZorCoord coord(nullptr, size);
        coord.ClientSizeChange({400, 300});
        coord.SetZoom(CZorCoord::kMinZoom, false);
        CRect client, page, whole(CPoint(), size);
        coord.GetVisClient(client, false);
        coord.GetVisPage(page);
        // A side shorter than 32 would shrink to zero pixels, so each side keeps at least one.
        EXPECT_EQ(client.Size(), CSize(std::max(size.cx / 32, 1), std::max(size.cy / 32, 1)));
        EXPECT_EQ(page, client);
        coord.DocToPage(whole);
        EXPECT_EQ(whole, client);
    }
}

TEST(Coordinates, DrivesTheScrollBars) {
    CPictureView view({2000, 1000});
    for (const CRect wanted : {CRect(500, 300, 701, 499), CRect(100, 100, 1100, 150), CRect(1900, 0, 2000, 900)}) {
        view.coord.AutoFit(false, true);
        EXPECT_TRUE(view.coord.IsDocFitInView());
        EXPECT_EQ(view.viewport()->size(), view.size());

        view.coord.SetVisDoc(wanted);
        // Lets pending events run, as scroll bars that appear change the viewport's size.
        Settle();
        CRect shown = wanted;
        view.coord.DocToPage(shown);
        CRect client = FromQt(view.viewport()->rect());
        EXPECT_TRUE(shown.Width() >= client.Width() - 2 || shown.Height() >= client.Height() - 2);
        // Allows one pixel of rounding on each side.
        client.InflateRect(1, 1);
        EXPECT_TRUE(client.Contains(shown)) << testing::PrintToString(shown);
    }
    view.coord.SetZoomAndCenter(2, {1000, 500}, false, false);
    view.coord.Zoom(true);
    view.horizontalScrollBar()->setValue(view.horizontalScrollBar()->value() + 30);
    CPoint middle = view.coord.ClientCenter();
    view.coord.ClientToDoc(middle);
    // Zoom(true) steps from 2 to 3, so 30 pixels of scrolling move the middle by 10 document
    // points.
    EXPECT_NEAR(middle.x, 1010, 1);
    EXPECT_NEAR(middle.y, 500, 1);
}

TEST(ViewTracker, StaysInTheDocumentAndShadesTheRest) {
    CPictureView view({100, 50});
    view.coord.SetZoom(3, false); // the page is (50, 75, 350, 225)
    view.DragTo({80, 105});
    view.tracker.reset(view.coord.InitTracker(CPoint(171, 166), 0, 1, RGB(0, 0, 0), 128, kStyle, 0));
    ASSERT_TRUE(view.tracker);
    // The drag ran from the lower right to the upper left, yet the result is in order: (80 - 50) /
    // 3 = 10 and (171 - 50) / 3 = 40, rounded down.
    EXPECT_EQ(view.tracker->GetDocRect(), CRect(10, 10, 40, 30));
    const QImage picture = view.grab().toImage();
    EXPECT_EQ(picture.pixelColor(120, 130), Qt::yellow);
    // Outside the selection, black at 128 of 255 lies over the yellow and halves its red.
    EXPECT_NEAR(picture.pixelColor(300, 130).red(), 127, 1);
    SaveScreenshot(view, "view-tracker");

    view.DragTo({399, 130});
    view.tracker->Track({120, 130});
    // The mouse moved 279 pixels, or 93 points, but the rectangle is 30 wide and stops at the
    // right edge of 100.
    EXPECT_EQ(view.tracker->GetDocRect(), CRect(70, 10, 100, 30));
    view.tracker->OnKey(VK_UP, nullptr);
    // The right edge would be 101 in a document 100 wide; the call fails and changes nothing.
    EXPECT_FALSE(view.tracker->SetDocRect({90, 0, 101, 5}));
    EXPECT_EQ(view.tracker->GetDocRect(), CRect(70, 9, 100, 29));

    view.tracker->SetConstraint(1, 1);
    EXPECT_TRUE(view.tracker->SetDocRect({80, 0, 90, 10}));
    view.DragTo({399, 290});
    view.tracker->Track({320, 105});
    // The drag takes the lower right corner. The width stops at 20 at the document's edge, and the
    // 1:1 constraint holds the height to 20 although there is room below.
    EXPECT_EQ(view.tracker->GetDocRect(), CRect(80, 0, 100, 20));

    // Both ends of this drag lie outside the page, so there is nothing to select and no tracker
    // results.
    view.DragTo({20, 20});
    EXPECT_FALSE(view.coord.InitTracker(CPoint(5, 5), 0, 1, 0, 0, kStyle, 0));
}

TEST(Tracker, GivesUpMouseAndKeyboardForAMessageBox) {
    CPictureView view({1000, 1000});
    CModalAnswers answers;
    // A grab still held by the tracker would keep clicks and keys from reaching the box.
    answers.Then([](QWidget& box) {
        EXPECT_FALSE(QWidget::mouseGrabber());
        EXPECT_FALSE(QWidget::keyboardGrabber());
        box.close();
    });
    QTimer::singleShot(0, &view, [&] { QMessageBox::warning(&view, "Picture", "This picture is damaged."); });
    CZorTracker tracker({}, kStyle);
    tracker.TrackRubberBand(view.viewport(), {10, 10}, true);
    EXPECT_FALSE(tracker.IsTracking());
}

}
