/*
 * Moves the real pointer over an owner window and waits for tool tips to come and go. A tip needs
 * a text with a number and a resting pointer; it leaves when the pointer moves on, and the same
 * number does not bring it back.
 */
#include "zortools/ui/controls/CustomToolTip.h"

#include "tests/windows/Driver.h"

#include <QPushButton>
#include <gtest/gtest.h>

namespace {

struct ToolTip : testing::Test {
    ToolTip() {
        owner.setGeometry(100, 10, 400, 300);
        Show(owner);
    }
    void PointAt(int x, int y) { QCursor::setPos(owner.mapToGlobal(QPoint(x, y))); }
    static bool Appears(const QWidget& tip) {
        return WaitFor([&] { return tip.isVisible(); });
    }
    static bool StaysAway(const QWidget& tip) {
        // Spends the full 500 ms when it succeeds, because absence can only be shown by waiting.
        return !WaitFor([&] { return tip.isVisible(); }, 500);
    }

    QWidget owner;
};

TEST_F(ToolTip, ComesAtRestAndLeavesWithThePointer) {
    CCustomToolTip tip(&owner);
    tip.SetDelayTime(0);
    PointAt(50, 200);
    tip.SetText(1, L"Reduce<br>Press <k>Ctrl+R</k> to keep fewer faces.", true);
    ASSERT_TRUE(Appears(tip));
    EXPECT_LE(tip.geometry().bottom(), QCursor::pos().y());
    SaveScreenshot(tip, "tool-tip");

    PointAt(61, 201);
    EXPECT_TRUE(WaitFor([&] { return !tip.isVisible(); }));
    tip.SetText(1, L"The same number", false);
    EXPECT_TRUE(StaysAway(tip));

    // Only five pixels down in an owner placed at the top of the screen, so the tip has to go
    // below the pointer.
    PointAt(50, 5);
    tip.SetText(2, L"No room above", false);
    ASSERT_TRUE(Appears(tip));
    EXPECT_GT(tip.y(), QCursor::pos().y());
    tip.SetText(3, L"", L"");
    EXPECT_FALSE(tip.isVisible());

    CCustomToolTip::EnableTooltips(false);
    tip.SetText(4, L"Switched off", false);
    EXPECT_TRUE(StaysAway(tip));
    // The switch is shared by all tips, so leaving it off would break the tests that follow.
    CCustomToolTip::EnableTooltips(true);
}

TEST_F(ToolTip, RichTextNeedsItsFlag) {
    CCustomToolTip plain(&owner), rich(&owner, TOOLTIP_RICH_TEXT);
    PointAt(50, 200);
    for (CCustomToolTip* tip : {&plain, &rich}) tip->SetRTFText(1, R"({\rtf1 One\par {\b two}\par three})");
    // Without its flag the tip ignores the RTF text and takes no number from it.
    EXPECT_EQ(plain.GetTextId(), CCustomToolTip::kNoText);
    ASSERT_TRUE(Appears(rich));
    EXPECT_GT(rich.height(), 3 * rich.fontMetrics().height());
    SaveScreenshot(rich, "rich-tool-tip");
}

TEST_F(ToolTip, FindsTheTextsOfControlsAndStaysInsideItsOwner) {
    constexpr unsigned kNumberOfAText = 5174;
    QPushButton button(&owner);
    SetControlId(&button, kNumberOfAText);
    // The button ends at the owner's right edge (360 + 40 = 400), where a tip would otherwise
    // stick out.
    button.setGeometry(360, 100, 40, 40);
    button.show();
    CCustomToolTip tip(&owner, TOOLTIP_WATCH_CONTROLS | TOOLTIP_INSIDE_OWNER);
    tip.SetDelayTime(0);
    PointAt(390, 120);
    ASSERT_TRUE(Appears(tip));
    EXPECT_EQ(tip.GetTextId(), kNumberOfAText);
    EXPECT_LE(tip.geometry().right(), owner.geometry().right() + 5); // the shadow
}

}
