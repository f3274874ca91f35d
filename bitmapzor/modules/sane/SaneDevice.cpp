/*
 * Scans pages from a SANE device into bitmaps held in memory. Scan starts the device once per
 * frame, ReadFrame collects the raw bytes, and AddFrame merges them into a page of tightly packed
 * rows, top row first, until the device marks its last frame. PackDib then adds the header and
 * turns the rows over. Scan never cancels, even on failure: the caller has to call Stop when a run
 * of pages ends.
 */
#include "bitmapzor/modules/sane/SaneDevice.h"

#include "bitmapzor/image/dib/DibHeader.h"
#include "zortools/foundation/threads/ThreadMarks.h"

#include <cmath>
#include <cstring>
#include <sane/saneopts.h>

namespace {

/// Devices name their paper sources freely.
bool NamesFeeder(const char* source) { return strcasestr(source, "feeder") || strcasestr(source, "adf"); }

/// One sample of a row as a byte.
uint8_t GetSample(const uint8_t* row, size_t index, const SANE_Parameters& frame) {
    // The index counts samples, not pixels, so colour rows have three per pixel.
    if (frame.depth == 8) return row[index];
    if (frame.depth == 16) {
        uint16_t sample;
        // Samples of 16 bits come in the machine's byte order; the high byte is kept, so 0xABCD
        // becomes 0xAB.
        std::memcpy(&sample, row + 2 * index, sizeof sample);
        return uint8_t(sample >> 8);
    }
    const size_t samples = frame.format == SANE_FRAME_RGB ? 3 : 1; // the channels alternate byte by byte
    const size_t x = index / samples;
    // In colour, index 29 is pixel 9, channel 2: byte 9 / 8 * 3 + 2 = 5, mask 0x80 >> 1 = 0x40.
    const bool set = row[x / 8 * samples + index % samples] & (0x80 >> x % 8);
    return set == (frame.format == SANE_FRAME_GRAY) ? 0 : 255; // in line art a set bit is ink
}

/// Puts a frame into a page of blue, green and red, or of grey. Some devices scan the three colours one after another.
bool AddFrame(const std::vector<uint8_t>& bytes, const SANE_Parameters& frame, std::vector<uint8_t>& page,
              TW_IMAGEINFO& info) {
    const size_t samples = frame.format == SANE_FRAME_RGB ? 3 : 1;
    // Lines must be long enough for the samples read below: 10 colour pixels of 1 bit need (10 +
    // 7) / 8 * 3 = 6 bytes. Padding beyond that is allowed.
    if (frame.format > SANE_FRAME_BLUE || (frame.depth != 1 && frame.depth != 8 && frame.depth != 16) ||
        frame.pixels_per_line <= 0 ||
        int64_t(frame.bytes_per_line) < (int64_t(frame.pixels_per_line) * frame.depth + 7) / 8 * int64_t(samples))
        return false;
    // Counted from the bytes received, since a device may not know the height in advance. An
    // incomplete last line is dropped.
    const int rows = int(bytes.size() / frame.bytes_per_line);
    const int channels = frame.format == SANE_FRAME_GRAY ? 1 : 3;
    // The first frame fixes the size and channels of the page; later ones must have the same width
    // and channels.
    if (page.empty()) {
        info = {
            .width = frame.pixels_per_line, .height = rows, .samplesPerPixel = channels, .bitsPerPixel = 8 * channels};
        page.resize(size_t(info.width) * rows * channels);
    }
    if (rows == 0 || frame.pixels_per_line != info.width || channels != info.samplesPerPixel) return false;

    // Red, green and blue frames give 0, 1 and 2. As the page stores blue first, a separate green
    // frame goes to out[3 - 1 - 1 - 0] = out[1], and the red sample of a colour frame to out[2].
    const size_t first = frame.format >= SANE_FRAME_RED ? frame.format - SANE_FRAME_RED : 0;
    for (size_t y = 0; y < size_t(std::min(rows, info.height)); y++) {
        const uint8_t* row = &bytes[y * frame.bytes_per_line];
        uint8_t* out = &page[y * info.width * channels];
        for (size_t x = 0; x < size_t(info.width); x++, out += channels)
            for (size_t s = 0; s < samples; s++) out[channels - 1 - first - s] = GetSample(row, x * samples + s, frame);
    }
    return true;
}

TwainImage PackDib(const std::vector<uint8_t>& page, const TW_IMAGEINFO& info) {
    constexpr double kMetresPerInch = 0.0254;
    DibHeader header{.width = info.width, .height = info.height, .bitCount = uint16_t(info.bitsPerPixel)};
    const size_t rowSize = size_t(info.width) * info.samplesPerPixel, stride = header.GetRowSize();
    header.sizeImage = uint32_t(stride * info.height);
    // 300 dots per inch become 300 / 0.0254, rounded to 11811 per metre.
    header.xPelsPerMeter = header.yPelsPerMeter = int32_t(std::lround(info.xResolution / kMetresPerInch));
    header.clrUsed = header.GetColorCount();

    const size_t headerSize = sizeof header + header.clrUsed * sizeof(uint32_t);
    TwainImage dib(headerSize + stride * info.height);
    std::memcpy(dib.data(), &header, sizeof header);
    // Blue, green and red of each entry get the same level, which makes a ramp of greys.
    for (uint32_t grey = 0; grey < header.clrUsed; grey++)
        std::memset(&dib[sizeof header + grey * sizeof(uint32_t)], int(grey), 3);
    // The bitmap stores its bottom row first, each padded to the stride.
    for (size_t y = 0; y < size_t(info.height); y++)
        std::memcpy(&dib[headerSize + (info.height - 1 - y) * stride], &page[y * rowSize], rowSize);
    return dib;
}

}

CSaneDevice::~CSaneDevice() {
    if (m_handle) sane_close(m_handle);
}

int CSaneDevice::FindOption(std::string_view name) const {
    // Option 0 holds the number of options, so the search starts at 1 and 0 is free to mean "not
    // found". Inactive options are passed over.
    for (int i = 1; const SANE_Option_Descriptor* option = sane_get_option_descriptor(m_handle, i); i++)
        if (option->name && option->name == name && SANE_OPTION_IS_ACTIVE(option->cap)) return i;
    return 0;
}

float CSaneDevice::GetResolution() const {
    const int index = FindOption(SANE_NAME_SCAN_RESOLUTION);
    const SANE_Option_Descriptor* option = sane_get_option_descriptor(m_handle, index);
    SANE_Word value = 0;
    // The value is read into a single word, so an option of another size is refused. A result of 0
    // means that the resolution is unknown.
    if (!index || option->size != sizeof value) return 0;
    sane_control_option(m_handle, index, SANE_ACTION_GET_VALUE, &value, nullptr);
    // Fixed-point values have 16 fractional bits: 19660800 is 300.
    return float(option->type == SANE_TYPE_FIXED ? SANE_UNFIX(value) : value);
}

bool CSaneDevice::IsFeederEnabled() const {
    const int index = FindOption(SANE_NAME_SCAN_SOURCE);
    if (!index) return false;
    std::string source(sane_get_option_descriptor(m_handle, index)->size, '\0');
    sane_control_option(m_handle, index, SANE_ACTION_GET_VALUE, source.data(), nullptr);
    return NamesFeeder(source.c_str());
}

bool CSaneDevice::EnableFeeder(bool on) {
    // Also covers switching the feeder off on a device that has no choice of source.
    if (IsFeederEnabled() == on) return true;
    const int index = FindOption(SANE_NAME_SCAN_SOURCE);
    const SANE_Option_Descriptor* option = sane_get_option_descriptor(m_handle, index);
    if (!index || option->constraint_type != SANE_CONSTRAINT_STRING_LIST) return false;
    // Takes the first fitting name: of "Flatbed", "ADF Front" and "ADF Duplex", on selects "ADF
    // Front" and off "Flatbed".
    for (const SANE_String_Const* choice = option->constraint.string_list; *choice; choice++) {
        if (NamesFeeder(*choice) != on) continue;
        std::string source = *choice;
        // The device may write the value it settled on back into the buffer, which therefore needs
        // the option's full size.
        source.resize(option->size);
        return sane_control_option(m_handle, index, SANE_ACTION_SET_VALUE, source.data(), nullptr) == SANE_STATUS_GOOD;
    }
    return false;
}

SANE_Status CSaneDevice::ReadFrame(std::vector<uint8_t>& bytes) {
    std::vector<uint8_t> block(1 << 16);
    while (!ShouldCancelThread()) {
        SANE_Int length = 0;
        const SANE_Status status = sane_read(m_handle, block.data(), SANE_Int(block.size()), &length);
        // The end of the data is how a frame normally finishes, so it counts as success.
        if (status != SANE_STATUS_GOOD) return status == SANE_STATUS_EOF ? SANE_STATUS_GOOD : status;
        bytes.insert(bytes.end(), block.begin(), block.begin() + length);
    }
    return SANE_STATUS_CANCELLED;
}

SANE_Status CSaneDevice::Scan(TwainImage& image, TW_IMAGEINFO& info) {
    const float resolution = GetResolution();
    std::vector<uint8_t> page;
    SANE_Parameters frame{};
    // Runs once for grey or interleaved colour, and three times for a device that sends red, green
    // and blue separately.
    while (!frame.last_frame) {
        std::vector<uint8_t> bytes;
        SANE_Status status = sane_start(m_handle);
        if (status == SANE_STATUS_GOOD) status = sane_get_parameters(m_handle, &frame);
        if (status == SANE_STATUS_GOOD) status = ReadFrame(bytes);
        if (status != SANE_STATUS_GOOD) return status;
        if (!AddFrame(bytes, frame, page, info)) return SANE_STATUS_IO_ERROR;
    }
    // Stored last, because AddFrame overwrites the whole record on the first frame.
    info.xResolution = info.yResolution = resolution;
    image = PackDib(page, info);
    return SANE_STATUS_GOOD;
}
