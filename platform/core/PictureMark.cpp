/*
 * Compares a picture's first bytes with known marks and returns the extension of the first that
 * fits.
 */
#include "platform/core/PictureMark.h"

#include <utility>

std::wstring_view GetPictureExtension(std::string_view picture) {
    using namespace std::literals;
    // Marks containing nulls need `sv`: as a plain literal the last would be empty and match every
    // picture.
    constexpr std::pair<std::string_view, std::wstring_view> kMarks[] = {
        {"\x89PNG", L".png"}, {"\xFF\xD8", L".jpg"}, {"BM", L".bmp"},           {"II*\0"sv, L".tif"},
        {"MM\0*"sv, L".tif"}, {"GIF8", L".gif"},     {"8BPS", L".psd"},         {"DDS ", L".dds"},
        {"v/1\x01", L".exr"}, {"#?RAD", L".hdr"},    {"\0\0\0\fjP"sv, L".jp2"},
    };
    for (const auto& [mark, extension] : kMarks)
        if (picture.starts_with(mark)) return extension;
    return {};
}
