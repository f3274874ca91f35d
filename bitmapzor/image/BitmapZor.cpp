/*
 * Brings up formats, ImageMagick, picture hooks and plugins, in that order; closing withdraws the
 * hooks before it ends ImageMagick.
 */
#include "bitmapzor/image/BitmapZor.h"

#include "bitmapzor/image/formats/ImageFormats.h"
#include "bitmapzor/image/formats/magick/MagickParser.h"
#include "bitmapzor/image/io/ExchangePictures.h"
#include "zortools/foundation/io/PluginLoader.h"
#include "zortools/foundation/user/PictureHooks.h"

namespace {

int g_useCount = 0;

}

void InitBitmapZor(unsigned flags) {
    if (g_useCount++ > 0) return;
    RegisterImageFormats();
    CMagickParser::InitMagick();
    SetPictureHooks(&GetExchangePictures());
    if (!(flags & INIT_BITMAPZOR_NO_PLUGINS)) RegisterIOPlugins(FILE_IMAGE);
}

void CloseBitmapZor(unsigned flags) {
    // A surplus close finds 0 and returns, so the unsigned-looking count cannot drop below zero
    // and spoil the next start.
    if (g_useCount == 0 || --g_useCount > 0) return;
    SetPictureHooks(nullptr);
    CMagickParser::DestroyMagick();
    if (!(flags & INIT_BITMAPZOR_NO_PLUGINS)) FreeIOPlugins(FILE_IMAGE);
}
