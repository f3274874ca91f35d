/*
 * Edits metadata as strings of bytes, so that it no longer contradicts a changed picture. The
 * three functions are independent: one unlinks and clears the Exif thumbnail, one filters
 * Photoshop blocks, and one only finds the orientation digit.
 */
#include "bitmapzor/image/exif/Thumbnails.h"

#include "platform/core/ByteReader.h"

void RemoveExifThumbnail(std::string& segment) {
    constexpr std::string_view kHeader("Exif\0\0", 6);
    constexpr uint16_t kDataOffset = 513, kDataSize = 514;
    constexpr size_t kEntrySize = 12;
    const size_t header = segment.find(kHeader);
    if (header == segment.npos) return;
    const std::string_view tiff = std::string_view(segment).substr(header + kHeader.size());
    CByteReader in(tiff, tiff.starts_with("MM") ? std::endian::big : std::endian::little);
    in.Seek(4);
    // Bytes 4 to 7 hold the offset of the first directory. Behind its entries comes the link to
    // the next one, the thumbnail's; 0 means there is none.
    in.Seek(in.U32());
    in.Skip(in.U16() * kEntrySize);
    const size_t link = in.Position();
    const uint32_t directory = in.U32();
    if (in.Failed() || directory == 0) return;

    uint32_t offset = 0, size = 0;
    in.Seek(directory);
    for (unsigned entries = in.U16(); entries > 0 && in.BytesLeft(); entries--) {
        const uint16_t tag = in.U16();
        // Passes over the type and the count, 2 and 4 bytes.
        in.Skip(6);
        const uint32_t value = in.U32();
        if (tag == kDataOffset) offset = value;
        if (tag == kDataSize) size = value;
    }
    const size_t start = segment.size() - tiff.size(), end = size_t(offset) + size;
    // Data at the very end can be cut off. Elsewhere they are overwritten with zeros of the same
    // length, as offsets to what follows must stay valid.
    const bool isLast = end == tiff.size();
    segment.replace(start + link, sizeof directory, sizeof directory, '\0');
    if (offset <= directory || end > tiff.size()) return; // which no sound file has
    segment.replace(start + offset, size, isLast ? 0 : size, '\0');
}

void RemovePhotoshopResources(std::string& resources, std::initializer_list<PhotoshopResource> which) {
    std::string kept;
    CByteReader in(resources, std::endian::big);
    while (in.BytesLeft()) {
        const size_t start = in.Position();
        const bool isKnown = in.Text(4) == "8BIM";
        const auto id = in.Read<PhotoshopResource>();
        // The length byte and the name together take an even number of bytes: a name of 4 skips 5,
        // an empty one skips 1.
        in.Skip(in.U8() | 1u); // the name, padded
        const uint32_t size = in.U32();
        in.Skip(size);
        // The last block may lack its padding byte.
        in.Skip(std::min<size_t>(size % 2, in.BytesLeft()));
        if (in.Failed() || !isKnown) { // nobody finds any behind this
            kept.append(resources, start);
            break;
        }
        if (std::ranges::find(which, id) == which.end()) kept.append(resources, start, in.Position() - start);
    }
    resources = std::move(kept);
}

size_t FindXmpOrientation(std::string_view xmp) {
    constexpr std::string_view kName = "tiff:Orientation";
    const size_t name = xmp.find(kName);
    if (name == xmp.npos) return name;
    // Passes over what stands between name and digit, in an attribute (="6") as well as in an
    // element (>6<).
    const size_t value = xmp.find_first_not_of("=\"'> \t\r\n", name + kName.size());
    return value != xmp.npos && xmp[value] >= '1' && xmp[value] <= '8' ? value : xmp.npos;
}
