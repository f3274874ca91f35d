#include "bitmapzor/commands/core/CommandPictures.h"

#include "bitmapzor/dialogs/display/QtImage.h"
#include "bitmapzor/image/pixels/Bitmap.h"
#include "platform/ui/Pictures.h"

QImage RenderMaskedPicture(unsigned bitmapId, unsigned maskId, const QSize& size) {
    QImage image = RenderPicture(bitmapId, size);
    if (!maskId || image.isNull()) return image;
    const QImage mask = RenderPicture(maskId, size);
    if (mask.isNull()) return {};
    image.setAlphaChannel(mask.convertToFormat(QImage::Format_Grayscale8));
    return image;
}

QImage MakePale(const QImage& image) {
    constexpr double kSaturationPercent = 30;
    const CRef bitmap(FromQImage(image, BITMAP_RGBA));
    return bitmap && bitmap->Modulate(100, kSaturationPercent, 0) ? ToQImage(*bitmap) : image;
}
