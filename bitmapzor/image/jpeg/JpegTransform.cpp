/*
 * Turns, crops or grays a JPEG file without decoding it to pixels, and resets orientation marks.
 * `JpegTransform` loads the file, lets `Transform` build the new one in memory and has `Replace`
 * write it, so a refused transform leaves the file as it was. After the library has done its part,
 * comments, orientation and thumbnails are put right in the result, all by way of `ListSegments`.
 * `JHead` uses the same loading, resetting and replacing for a list of files.
 */
#include "bitmapzor/image/jpeg/JpegTransform.h"

#include "bitmapzor/image/exif/ExifDirectory.h"
#include "bitmapzor/image/exif/Thumbnails.h"
#include "platform/core/ByteReader.h"
#include "platform/core/SafeFile.h"

#include <memory>
#include <optional>
#include <ranges>
#include <turbojpeg.h>

namespace {

using Bytes = std::vector<std::byte>;

enum Marker : uint8_t {
    kStartOfImage = 0xD8,
    kStartOfScan = 0xDA,
    kApp0 = 0xE0,
    kExif = 0xE1,
    kPhotoshop = 0xED,
    kApp15 = 0xEF,
    kComment = 0xFE
};

struct Segment {
    Marker marker;
    size_t start, size; // with marker and length
};

/// The segments before the first scan; none when the bytes are no JPEG.
std::vector<Segment> ListSegments(std::span<const std::byte> file) {
    std::vector<Segment> segments;
    CByteReader in(file, std::endian::big);
    if (in.U8() != 0xFF || in.U8() != kStartOfImage) return segments;
    while (in.U8() == 0xFF) {
        uint8_t marker;
        do marker = in.U8();
        while (marker == 0xFF);
        // Any number of FF bytes may precede a marker; the segment starts at the last of them, 2
        // bytes back. The position must be taken before the length is read. That length counts its
        // own 2 bytes but not the marker, hence `length + 2` below.
        const size_t start = in.Position() - 2, length = in.U16();
        // A segment cut short by the end of the file ends the list and is left out, so the ranges
        // listed lie inside the file.
        if (marker == kStartOfScan || length < 2 || !in.Skip(length - 2)) break;
        segments.push_back({Marker(marker), start, length + 2});
    }
    return segments;
}

/// Whether it changed a byte.
bool ResetOrientation(Bytes& file) {
    bool changed = false;
    const auto reset = [&](const ExifEntry& entry) {
        if (entry.tag != ExifTag::Orientation || entry.count != 1) return;
        if (entry.type == ExifType::Ascii || entry.type == ExifType::Float || entry.value.empty() ||
            entry.value.size() > 4)
            return;
        // The value is a view into `file`, so its distance from the start is an index there.
        // Orientation 6 as a big-endian short is 00 06, with the digit in the last byte;
        // little-endian it is 06 00, with the digit in the first.
        const size_t lowest = entry.order == std::endian::big ? entry.value.size() - 1 : 0;
        std::byte& orientation = file[entry.value.data() - file.data() + lowest];
        // 1 is upright already, and numbers above 8 have no meaning, so both are left alone.
        if (orientation < std::byte(2) || orientation > std::byte(8)) return;
        orientation = std::byte(1);
        changed = true;
    };
    // The edits replace single bytes and never change a length, so the list stays right during the
    // loop.
    for (const Segment& segment : ListSegments(file)) {
        if (segment.marker != kExif && segment.marker != kPhotoshop) continue;
        const auto bytes = std::span(file).subspan(segment.start, segment.size);
        if (segment.marker == kExif) VisitExifEntries(bytes, reset);
        const size_t digit = FindXmpOrientation(CByteReader(bytes).Text(bytes.size()));
        if (digit == std::string_view::npos || bytes[digit] == std::byte('1')) continue;
        // XMP writes the orientation as text, so the character is replaced, not a number.
        bytes[digit] = std::byte('1');
        changed = true;
    }
    return changed;
}

void RemoveThumbnails(Bytes& file) {
    constexpr std::string_view kPhotoshopHeader("Photoshop 3.0\0", 14);
    constexpr size_t kLengthAt = 2, kDataAt = 4;
    const std::vector<Segment> segments = ListSegments(file);
    // Asked before the loop changes anything; it decides whether the copy in the Photoshop segment
    // can go.
    const bool hasExif = VisitExifEntries(file, [](const ExifEntry&) {});
    for (const Segment& segment : std::views::reverse(segments)) { // so that the others keep their places
        const auto segmentBytes = std::span(file).subspan(segment.start, segment.size);
        std::string data(CByteReader(segmentBytes.subspan(kDataAt)).Text(segment.size - kDataAt));
        if (segment.marker == kExif) {
            RemoveExifThumbnail(data);
        } else if (segment.marker == kPhotoshop && data.starts_with(kPhotoshopHeader)) {
            std::string resources = data.substr(kPhotoshopHeader.size());
            RemovePhotoshopResources(resources, {PHOTOSHOP_OLD_THUMBNAIL, PHOTOSHOP_THUMBNAIL});
            if (hasExif) RemovePhotoshopResources(resources, {PHOTOSHOP_EXIF}); // a copy
            data.replace(kPhotoshopHeader.size(), data.npos, resources);
        }
        // The stored length leaves out the 2 bytes of the marker: 100 bytes of data give 100 + 4 -
        // 2 = 102. The data are written back over their old place, so they must not have grown;
        // what remains of the old segment behind them is then erased.
        const size_t length = data.size() + kDataAt - kLengthAt;
        segmentBytes[kLengthAt] = std::byte(length >> 8);
        segmentBytes[kLengthAt + 1] = std::byte(length & 0xFF);
        const auto end = std::ranges::copy(std::as_bytes(std::span(data)), segmentBytes.begin() + kDataAt).out;
        const auto kept = file.begin() + (end - segmentBytes.begin()) + ptrdiff_t(segment.start);
        file.erase(kept, file.begin() + ptrdiff_t(segment.start + segment.size));
    }
}

void CopyComments(const Bytes& from, Bytes& to) {
    Bytes comments;
    for (const Segment& segment : ListSegments(from))
        if (segment.marker == kComment)
            comments.insert(comments.end(), &from[segment.start], from.data() + segment.start + segment.size);
    // Without an application segment the comments go right behind the start marker, which takes 2
    // bytes; otherwise behind the last such segment.
    size_t place = 2; // behind the segments that say what kind of JPEG it is
    for (const Segment& segment : ListSegments(to))
        if (segment.marker >= kApp0 && segment.marker <= kApp15) place = segment.start + segment.size;
    to.insert(to.begin() + ptrdiff_t(place), comments.begin(), comments.end());
}

// Operations do not combine: with several flags set, the first in the table wins.
TJXOP ChooseOperation(unsigned flags) {
    constexpr std::pair<unsigned, TJXOP> kOperations[] = {
        {JPEG_FLIP_HORIZONTAL, TJXOP_HFLIP}, {JPEG_FLIP_VERTICAL, TJXOP_VFLIP}, {JPEG_ROTATE_270, TJXOP_ROT270},
        {JPEG_ROTATE_180, TJXOP_ROT180},     {JPEG_ROTATE_90, TJXOP_ROT90},     {JPEG_TRANSPOSE, TJXOP_TRANSPOSE},
        {JPEG_TRANSVERSE, TJXOP_TRANSVERSE}};
    for (const auto& [flag, operation] : kOperations)
        if (flags & flag) return operation;
    return TJXOP_NONE;
}

/// The crop from the border of a block on; nothing when it is not inside the transformed picture.
std::optional<tjregion> AlignCrop(const CRect& crop, CSize picture, int sampling, int operation) {
    // The crop is given in the transformed picture, so for operations that swap the sides, block
    // and picture are swapped too.
    CSize block(tjMCUWidth[sampling], tjMCUHeight[sampling]);
    if (operation == TJXOP_ROT90 || operation == TJXOP_ROT270 || operation == TJXOP_TRANSPOSE ||
        operation == TJXOP_TRANSVERSE) {
        std::swap(block.cx, block.cy);
        std::swap(picture.cx, picture.cy);
    }
    if (crop.IsRectEmpty() || !CRect(CPoint(), picture).Contains(crop)) return std::nullopt;
    // A crop has to start at a block. With blocks of 16, a left edge of 20 moves to 16 and a right
    // edge of 100 stays, so the result is 84 wide instead of 80.
    const int x = crop.left - crop.left % block.cx, y = crop.top - crop.top % block.cy;
    return tjregion{x, y, crop.right - x, crop.bottom - y};
}

std::optional<Bytes> Transform(const Bytes& source, unsigned flags, const CRect& crop) {
    const std::unique_ptr<void, decltype(&tjDestroy)> codec(tjInitTransform(), tjDestroy);
    const auto* bytes = reinterpret_cast<const unsigned char*>(source.data());
    int width = 0, height = 0, sampling = 0, colorspace = 0;
    if (!codec || source.empty() ||
        tjDecompressHeader3(codec.get(), bytes, source.size(), &width, &height, &sampling, &colorspace) != 0)
        return std::nullopt;
    // 1000 bytes can hold 8000 blocks at most, or 512,000 pixels. A damaged header that claims
    // more is refused before the transform; 64 bits keep the product from overflowing.
    if (uint64_t(width) * uint64_t(height) / 64 > source.size() * 8)
        return std::nullopt; // a block takes a bit at least

    const bool copyAll = (flags & (JPEG_COPY_NONE | JPEG_COPY_COMMENTS | JPEG_COPY_ALL)) == JPEG_COPY_ALL;
    tjtransform transform{};
    transform.op = ChooseOperation(flags);
    transform.options = (copyAll ? 0 : TJXOPT_COPYNONE) | (flags & JPEG_PROGRESSIVE ? TJXOPT_PROGRESSIVE : 0) |
                        (flags & JPEG_GRAY ? TJXOPT_GRAY : 0) | (flags & JPEG_TRIM ? TJXOPT_TRIM : 0);
    if (flags & JPEG_CROP) {
        // A gray result has no subsampled colours, so its blocks are 8 by 8 and the crop may start
        // closer to the wish.
        const auto region = AlignCrop(crop, {width, height}, flags & JPEG_GRAY ? TJSAMP_GRAY : sampling, transform.op);
        if (!region) return std::nullopt;
        transform.options |= TJXOPT_CROP;
        transform.r = *region;
    }
    unsigned char* made = nullptr;
    unsigned long size = 0;
    // `made` is null so that the library allocates the buffer. Warnings count as failures, so a
    // damaged picture is refused rather than saved with its faults.
    const int status = tjTransform(codec.get(), bytes, source.size(), 1, &made, &size, &transform,
                                   TJFLAG_STOPONWARNING | TJFLAG_LIMITSCANS);
    // Takes the buffer before the status is looked at, so that it is freed on failure too.
    const std::unique_ptr<unsigned char, decltype(&tjFree)> owner(made, tjFree);
    if (status != 0) return std::nullopt;

    Bytes result(reinterpret_cast<std::byte*>(made), reinterpret_cast<std::byte*>(made) + size);
    // The library's option drops comments with everything else, so they are brought back here,
    // also when no copying flag is given.
    if (!copyAll && !(flags & JPEG_COPY_NONE)) CopyComments(source, result);
    // The pixels are turned now; a viewer that obeyed the old mark would turn them again.
    if (transform.op != TJXOP_NONE) ResetOrientation(result);
    // A preview would still show the picture as it was. A mere change to progressive leaves the
    // pixels alone, and so the thumbnails.
    if (transform.op != TJXOP_NONE || flags & (JPEG_CROP | JPEG_GRAY)) RemoveThumbnails(result);
    return result;
}

std::optional<Bytes> Load(const CString& path) try {
    CFile file(path, CFile::modeRead);
    Bytes bytes(file.GetLength());
    bytes.resize(file.Read(bytes.data(), bytes.size()));
    return bytes;
} catch (const std::exception&) {
    return std::nullopt;
}

JpegTransformResult Replace(const CString& path, const Bytes& bytes) try {
    CSafeFile file;
    if (!file.Create(path)) return JpegTransformCannotCreateTemp;
    file.Write(bytes.data(), bytes.size());
    // Comes last, so a write that throws never gets as far as replacing the file.
    file.Commit();
    return JpegTransformDone;
} catch (const CFileException&) {
    return JpegTransformCannotReplace;
}

}

JpegTransformResult JpegTransform(const CString& path, unsigned flags, const CRect& crop) {
    const auto source = Load(path);
    if (!source) return JpegTransformCannotOpen;
    const auto result = Transform(*source, flags, crop);
    return result ? Replace(path, *result) : JpegTransformRefused;
}

bool JHead(const CStringArray& arguments) {
    bool resetOrientation = false, processed = arguments.empty();
    auto argument = arguments.begin();
    for (; argument != arguments.end() && argument->Left(1) == L"-"; ++argument) {
        // An unknown option ends the call before any file is touched.
        if (*argument != L"-norot") return false;
        resetOrientation = true;
    }
    for (; argument != arguments.end(); ++argument) {
        auto file = Load(*argument);
        if (!file || ListSegments(*file).empty()) continue;
        // Without `-norot` a JPEG needs no change and counts as processed, as does one with
        // nothing to reset. `|=` evaluates its right side even when an earlier file has succeeded,
        // so the later ones are handled too.
        processed |= !resetOrientation || !ResetOrientation(*file) || Replace(*argument, *file) == JpegTransformDone;
    }
    return processed;
}
