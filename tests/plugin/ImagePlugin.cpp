// A format of pictures in a plug-in: one row of greys, a byte each.

#include "bitmapzor/image/formats/ByteParser.h"
#include "bitmapzor/image/layers/LayerBitmap.h"
#include "bitmapzor/image/pixels/TypedBitmaps.h"
#include "platform/core/Array.h"
#include "zortools/foundation/files/IoFile.h"
#include "zortools/foundation/filetypes/FileExt.h"
#include "zortools/foundation/filetypes/PluginInterface.h"

#include <cstring>

DECLARE_ZORTOOLS_PLUGIN();

namespace {

class CRowParser : public CByteParser {
public:
    using CByteParser::CByteParser;

    // Tells through convertTo that one grey layer is needed, and by the result whether the image
    // has it already or must be converted first.
    BitmapExport CheckBitmap(CLayerBitmap& image, int& convertTo, int&) override {
        convertTo = LAYERS_NEED_ONE | BITMAP_G8;
        return image.HasNeededLayers(uint32_t(convertTo)) ? EXPORT_UNCHANGED : EXPORT_CONVERTED;
    }
    // Needs the grey layer in frame 0 that CheckBitmap() asks for. Only the first row is written,
    // without a header: a picture 5 wide gives 5 bytes.
    bool Save(const CString& path, CFrameBitmap& frames, int) override {
        const Bitmap* greys = frames.GetFrame(0)->GetLayerByType(BITMAP_G8);
        return WriteFile(path, [=](IoFile& file) { file.FileWrite(greys->GetLine(0), size_t(greys->GetWidth())); });
    }

protected:
    bool Decode(std::span<const std::byte> file, CLayerBitmap& image) override {
        // The file's size is the picture's width, so an empty file would make a layer without
        // pixels.
        if (file.empty()) return false;
        std::memcpy(AddNewLayer<g8Bitmap>(image, int(file.size()), 1).GetLine(0), file.data(), file.size());
        return true;
    }
};

}

// The mode decides what `data` points to: the list of file types to extend, or a request that
// waits for its parser.
extern "C" int InitBitmapParser(IoPluginMode mode, void* data) {
    if (mode == IO_PLUGIN_LIST) {
        static_cast<CArray<CFileExt>*>(data)->Add({L"Rows of greys", L".row", "GROW"_4cc,
                                                   FILE_IMAGE | FILE_READABLE | FILE_WRITABLE, FILE_BY_PLUGIN,
                                                   FILE_BY_PLUGIN});
    } else {
        auto& request = *static_cast<IoParserRequest*>(data);
        // Nothing here deletes the parser; it is left to whoever made the request.
        request.parser = new CRowParser(*request.io);
    }
    return 1;
}
