/*
 * Draws a picture of 16 by 8 at twice its size under two palettes and checks a pixel of ink and
 * one of colour.
 */
#include "platform/ui/Pictures.h"

#include "tests/windows/DialogCheck.h"

#include <gtest/gtest.h>

TEST(Pictures, InkFollowsThePaletteAndColoursStay) {
    const QIcon icon = LoadPicture(999001);
    EXPECT_EQ(GetPictureSize(999001), QSize(16, 8));
    EXPECT_LT(icon.pixmap(32, 16).toImage().pixelColor(4, 8).lightness(), 60);
    // The icon was loaded before this look, so its ink has to be chosen when it is drawn.
    const CLook dark(TextLanguage::English, 9, true);
    const QImage image = icon.pixmap(32, 16).toImage();
    EXPECT_GT(image.pixelColor(4, 8).lightness(), 200);
    EXPECT_EQ(image.pixelColor(28, 8), QColor(0xe0, 0x80, 0x20));
    EXPECT_TRUE(LoadPicture(999002).isNull());
    EXPECT_TRUE(RenderPicture(999002).isNull());
}
