#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

class CFile;

/// One picture of a movie, in rows from the top and without padding.
struct MovieFrame {
    int width = 0, height = 0;
    bool indexed = false; ///< a pixel is one byte into the palette, else red, green and blue
    std::vector<uint8_t> pixels;
    std::array<uint32_t, 256> palette{}; ///< 0xRRGGBB

    size_t GetRowSize() const { return size_t(width) * (indexed ? 1 : 3); }
};

struct MovieCompressor {
    uint32_t handler; ///< its four-character code
    const wchar_t* name;
    int bits; ///< of colour that it keeps of a pixel
};

struct MovieSettings {
    int width = 720, height = 576;
    int rate = 25;        ///< frames a second
    int bits = 24;        ///< or 8, with a palette for each frame
    uint32_t handler = 0; ///< of the compressor; full frames when there is none of that code
    int quality = -1;     ///< 0 to 10000; −1 leaves it to the compressor and the data rate
    int dataRate = 300;   ///< kilobytes a second; 0 sets no limit
    int keyFrames = 15;   ///< their interval
};

class CMovieReader {
public:
    virtual ~CMovieReader() = default;
    virtual int GetFrameNbr() const = 0;
    /// In seconds; above 0.
    virtual double GetFrameDuration() const = 0;
    /// Fastest in ascending order. Fails when the thread is asked to cancel.
    virtual bool ReadFrame(int index, MovieFrame& frame) = 0;
};

class CMovieWriter {
public:
    virtual ~CMovieWriter() = default;
    /// Frames have the movie's size, and are indexed in a movie of 8 bits. Positions ascend; the first one given is the
    /// movie's start.
    virtual bool WriteFrame(const MovieFrame& frame, int position) = 0;
    /// Completes the file.
    virtual bool Finish() = 0;
};

/// AVI movies. Readers and writers borrow their file, and are null when it is no movie or the settings can't be met.
class CMovieLibrary {
public:
    virtual ~CMovieLibrary() = default;
    virtual std::unique_ptr<CMovieReader> OpenReader(CFile& file) const = 0;
    virtual std::unique_ptr<CMovieWriter> CreateWriter(CFile& file, const MovieSettings& settings) const = 0;
    virtual std::span<const MovieCompressor> GetCompressors() const = 0;
};

/// Loads the module at the first call; null when it is not installed.
const CMovieLibrary* GetMovieLibrary();
