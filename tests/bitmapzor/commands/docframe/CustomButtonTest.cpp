/*
 * Grabs the painted button as an image and checks single pixels for the picture, the background
 * and the dimmed look when disabled. It also checks that sizing to the picture keeps the centre,
 * and that text is still painted once the bitmap is null.
 */
#include "bitmapzor/commands/docframe/CustomButton.h"

#include <gtest/gtest.h>

namespace {

TEST(CustomButton, ShowsItsPictureOrColour) {
    QImage picture(100, 50, QImage::Format_RGB32);
    picture.fill(Qt::red);
    QWidget parent;
    CCustomButton button(&parent);
    button.setGeometry(100, 100, 40, 40);
    const auto color = [&](int x, int y) { return button.grab().toImage().pixelColor(x, y); };

    button.SetBitmap(picture, BUTTON_EDGE);
    button.SetBackgroundColor(RGB(0, 0, 255));
    EXPECT_EQ(color(20, 20), Qt::red);
    // A picture of 100 by 50 is at most 40 by 20 in this button, so centred it covers about y = 10
    // to 30, and y = 7 shows the background.
    EXPECT_EQ(color(20, 7), Qt::blue) << "the picture keeps its proportions";
    button.setEnabled(false);
    EXPECT_NEAR(color(20, 20).red(), 25, 2);

    const QPoint centre = button.geometry().center();
    button.SetBitmap(picture, BUTTON_SIZE_TO_IMAGE);
    EXPECT_EQ(button.geometry().center(), centre);
    EXPECT_EQ(button.size(), button.sizeHint());
    EXPECT_GT(button.width(), 100);

    button.SetBitmap(static_cast<const Bitmap*>(nullptr), 0);
    const QImage empty = button.grab().toImage();
    button.setText("<b>Go</b>");
    EXPECT_NE(button.grab().toImage(), empty);
}

}
