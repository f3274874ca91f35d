/*
 * Helpers and a fixture for tests that write image files, read them back and compare bytes or
 * colors. Free functions build byte strings and a gradient picture, and turn layers back into
 * bytes or colors. The fixture starts the library on a temporary folder. Its reading and saving
 * methods go through a fresh C2DIo and leave the outcome in result and resultText, which the next
 * call overwrites.
 */
#pragma once

#include "bitmapzor/image/BitmapZor.h"
#include "bitmapzor/image/io/2DIo.h"
#include "bitmapzor/image/palette/IndexedBitmap.h"
#include "tests/TemporaryFolder.h"
#include "zortools/foundation/application/Application.h"

#include <gtest/gtest.h>

using Image = std::unique_ptr<CLayerBitmap>;

inline std::string Bytes(std::initializer_list<int> values) { return {values.begin(), values.end()}; }
// Most significant byte first: Big(0x0102, 2) shifts by 8, then by 0, giving 01 02. Size must not
// exceed 4, since a wider shift of a 32-bit value is undefined.
inline std::string Big(uint32_t value, int size) {
    std::string bytes;
    while (size-- > 0) bytes += char(value >> 8 * size);
    return bytes;
}
inline std::string Little(uint32_t value, int size) {
    const std::string bytes = Big(value, size);
    return {bytes.rbegin(), bytes.rend()};
}
inline std::string GetBytes(const Bitmap* bitmap) {
    // A missing layer becomes a text that fails the comparison instead of a crash.
    return bitmap ? std::string(static_cast<const char*>(bitmap->GetLine(0)), bitmap->GetMemorySize()) : "no layer";
}

inline rgbPixel GetColor(const CLayerBitmap& image, int x, int y) {
    return image.GetLayer(0)->As<rgbBitmap>()->GetLine(y)[x];
}

/// Red grows to the right and green downwards.
inline Image MakeGradient(int width, int height, uint8_t blue = 0) {
    auto* colors = new rgbBitmap(width, height);
    // The division is by the width, so 255 is not reached: four columns get 0, 63, 127 and 191.
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++)
            colors->GetLine(y)[x] = {uint8_t(x * 255 / width), uint8_t(y * 255 / height), blue};
    auto image = std::make_unique<CLayerBitmap>();
    image->AddLayer(colors);
    return image;
}

/// The library is running, on a folder and on options of the test's own.
class ImageFileTest : public testing::Test {
protected:
    static constexpr unsigned kQuiet = FILE_PARSER_SILENT | FILE_PARSER_DEFAULT_OPTIONS;

    ImageFileTest() {
        SetUserPreferencesPath(folder.File("preferences/"));
        InitBitmapZor(INIT_BITMAPZOR_NO_PLUGINS);
    }
    ~ImageFileTest() override {
        // The folder is a member, so it is destroyed after this body and still exists while the
        // library closes.
        CloseBitmapZor(INIT_BITMAPZOR_NO_PLUGINS);
        SetUserPreferencesPath({});
    }

    Image ReadPath(const CString& path, int frame = 0, unsigned flags = 0, CSize needed = {-1, -1}) {
        C2DIo io(CFileNameSpec(path, 0), FILE_PARSER_LOADING | kQuiet | flags);
        const bool ready = io.PrepareReading() == IO_BITMAP_READY;
        io.SetNeededBitmapSize(needed.cx, needed.cy);
        Image image(ready ? io.Read(frame) : nullptr);
        // Copied on failure too, because io and its error end with this call.
        result = io.GetIoError();
        resultText = ToUtf8(io.GetIoErrorTxt());
        return image;
    }
    Image Read(const std::string& name, int frame = 0) { return ReadPath(folder.File(name), frame); }
    Image Decode(const std::string& name, const std::string& bytes) { return ReadPath(folder.Write(name, bytes)); }

    // The flags replace kQuiet here, while ReadPath adds to it, so a caller passing its own must
    // repeat kQuiet to keep it.
    bool Save(const std::string& name, CFrameBitmap& frames, const CCustomData& options = {}, unsigned flags = kQuiet) {
        C2DIo io(CFileNameSpec(folder.File(name), 0), flags);
        io.GetCustomData() = options;
        const bool saved = io.PrepareSaving(frames, frames.GetFrameNbr()) == IO_BITMAP_READY && io.Save(frames, 1);
        result = io.GetIoError();
        resultText = ToUtf8(io.GetIoErrorTxt());
        return saved;
    }
    bool Save(const std::string& name, CLayerBitmap& image, unsigned flags = kQuiet) {
        CBorrowedFrame frames(image);
        return Save(name, frames, {}, flags);
    }

    TemporaryFolder folder;
    IO_FILE_RESULT result = IO_SUCCESS;
    std::string resultText;
};
