#include "bitmapzor/image/BitmapZor.h"

#include "bitmapzor/image/formats/ImageFormats.h"
#include "bitmapzor/image/formats/magick/MagickParser.h"
#include "zortools/foundation/io/PluginLoader.h"

namespace {

int g_useCount = 0;

}

void InitBitmapZor(unsigned flags) {
    if (g_useCount++ > 0) return;
    RegisterImageFormats();
    CMagickParser::InitMagick();
    if (!(flags & INIT_BITMAPZOR_NO_PLUGINS)) RegisterIOPlugins(FILE_IMAGE);
}

void CloseBitmapZor(unsigned flags) {
    if (g_useCount == 0 || --g_useCount > 0) return;
    CMagickParser::DestroyMagick();
    if (!(flags & INIT_BITMAPZOR_NO_PLUGINS)) FreeIOPlugins(FILE_IMAGE);
}
