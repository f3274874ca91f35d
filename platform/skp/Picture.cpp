#include "platform/skp/Picture.h"

#include "platform/core/ByteReader.h"
#include "platform/core/PictureMark.h"

namespace skp {

bool MayUseAlpha(std::string_view picture) {
    const std::wstring_view extension = GetPictureExtension(picture);
    if (extension != L".png") return extension != L".jpg";
    constexpr size_t kSignatureSize = 8, kChecksumSize = 4, kColorTypePlace = 9;
    constexpr char kWithAlpha = 4;
    CByteReader in(picture, std::endian::big);
    for (in.Skip(kSignatureSize); in.BytesLeft() > 0; in.Skip(kChecksumSize)) {
        const uint32_t size = in.U32();
        const std::string_view type = in.Text(4), content = in.Text(size);
        if (type == "tRNS") return true;
        if (type == "IHDR" && content.size() > kColorTypePlace && content[kColorTypePlace] & kWithAlpha) return true;
    }
    return false;
}

bool CanBeStored(std::string_view picture) {
    const std::wstring_view extension = GetPictureExtension(picture);
    return extension == L".png" || extension == L".jpg";
}

}
