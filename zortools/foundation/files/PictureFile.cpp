/*
 * Decides whether a path leads to a picture or a movie, first by its extension and then, when that
 * is not on the list, by its first 16 bytes. Links are resolved before either test, and a path
 * that cannot be resolved or is no regular file fails at once. A listed extension settles the
 * matter without the file being opened.
 */
#include "zortools/foundation/files/PictureFile.h"

#include "platform/core/PictureMark.h"
#include "zortools/foundation/files/FilePath.h"

#include <algorithm>
#include <filesystem>
#include <fstream>

namespace {

// What textures are stored in: the picture library also reads documents, fonts and pages.
constexpr std::wstring_view kExtensions[] = {
    L".ani",  L".avi",  L".avs",  L".bmp",  L".cin", L".cr2", L".cur", L".dcx",  L".dds",  L".dib", L".dng",  L".dpx",
    L".exr",  L".fits", L".flv",  L".gif",  L".hdr", L".icb", L".ico", L".iff",  L".j2c",  L".jng", L".jp2",  L".jpc",
    L".jpeg", L".jpg",  L".jpx",  L".m2v",  L".m4v", L".mng", L".mov", L".mp4",  L".mpeg", L".mpg", L".nef",  L".pam",
    L".pbm",  L".pcd",  L".pct",  L".pcx",  L".pfm", L".pgm", L".pic", L".pict", L".png",  L".pnm", L".ppm",  L".psb",
    L".psd",  L".ras",  L".rgb",  L".rgba", L".rla", L".rpf", L".sgi", L".sun",  L".tga",  L".tif", L".tiff", L".vda",
    L".vst",  L".wbmp", L".webp", L".wmv",  L".xcf", L".xpm", L".zor", L".zpic",
};

}

bool fileIsPicture(const CString& path) {
    std::error_code failure;
    const std::filesystem::path real = canonical(std::filesystem::path(ToUtf8(path)), failure);
    if (failure || !is_regular_file(real, failure)) return false;
    // The list is in lower case and the comparison is exact, so ".PNG" has to become ".png" first.
    const CString extension = fileGetExtension(FromUtf8(real.native())).MakeLower();
    if (std::ranges::count(kExtensions, std::wstring_view(extension)) > 0) return true;

    // A file shorter than 16 bytes leaves zeros behind its content, and these are passed on with
    // it.
    char start[16] = {};
    std::ifstream(real, std::ios::binary).read(start, sizeof start);
    const std::wstring_view kind = GetPictureExtension({start, sizeof start});
    return !kind.empty() && kind != L".bmp"; // a text may begin with "BM" too
}
