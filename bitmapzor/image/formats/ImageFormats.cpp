/*
 * Links the library's parsers to the registry of file types by one constant table. Registration
 * walks it to add each parser's abilities to formats that the registry already describes; creation
 * walks it again to turn a class code into a parser object. A front end marked for ImageMagick
 * never gets that far: it receives the GIF parser or the general one.
 */
#include "bitmapzor/image/formats/ImageFormats.h"

#include "bitmapzor/image/formats/avi/AviIo.h"
#include "bitmapzor/image/formats/bmp/BmpIo.h"
#include "bitmapzor/image/formats/depth/ZIo.h"
#include "bitmapzor/image/formats/gif/GifIo.h"
#include "bitmapzor/image/formats/hdr/HdrIo.h"
#include "bitmapzor/image/formats/iff/IffIo.h"
#include "bitmapzor/image/formats/rla/RlaIo.h"
#include "bitmapzor/image/formats/softimage/PicIo.h"
#include "bitmapzor/image/formats/softimage/ZPicIo.h"
#include "bitmapzor/image/formats/web/FlashIo.h"
#include "bitmapzor/image/formats/web/HtmlIo.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"

namespace {

template <class Parser> std::unique_ptr<C2DParser> Create(CFileIo& io) { return std::make_unique<Parser>(io); }

// The class code is the key for both functions. Codes may share a parser, as BMP, CURS and ICON
// do; bmpIO asks for the class again when it decodes. An entry without abilities can only be read.
constexpr struct {
    unsigned classCode;
    std::unique_ptr<C2DParser> (*create)(CFileIo&);
    unsigned abilities = FILE_READABLE;
} kFormats[] = {
    {"AVI "_4cc, Create<aviIO>, FILE_READABLE | FILE_WRITABLE | FILE_SAVE_ASKS},
    {"BMP "_4cc, Create<bmpIO>},
    {"CURS"_4cc, Create<bmpIO>},
    {"FLAS"_4cc, Create<FlashIO>},
    {"HDR "_4cc, Create<HDRIo>},
    {"ICON"_4cc, Create<bmpIO>},
    {"IFF "_4cc, Create<iffIO>},
    {"IHTM"_4cc, Create<HtmlIO>},
    {"PIC "_4cc, Create<PicIO>},
    {"RLA "_4cc, Create<rlaIO>},
    {"ZFIL"_4cc, Create<zIO>, FILE_READABLE | FILE_WRITABLE | FILE_WRITABLE_HIDDEN},
    {"ZPIC"_4cc, Create<zPicIO>, FILE_READABLE | FILE_LOAD_ASKS},
};

}

void RegisterImageFormats() {
    for (const auto& own : kFormats) {
        CFileExt format;
        if (!fileGetExtensionInfo(own.classCode, format)) continue;
        // Abilities are added by OR, so those the registry had stay. The saver changes only where
        // the table can write, and a format that is merely read here keeps its own.
        format.m_properties |= own.abilities;
        format.m_loader = FILE_BY_LIBRARY;
        if (own.abilities & FILE_WRITABLE) format.m_saver = FILE_BY_LIBRARY;
        fileRegisterFile(format);
    }
}

std::unique_ptr<C2DParser> CreateImageParser(CFileIo& io) {
    if (io.GetParser() == FILE_BY_MAGICK)
        return io.GetClass() == "GIF "_4cc ? Create<gifIO>(io) : Create<CMagickParser>(io);
    for (const auto& own : kFormats)
        if (own.classCode == io.GetClass()) return own.create(io);
    return nullptr;
}
