#pragma once

#include "bitmapzor/image/io/2DParser.h"
#include "bitmapzor/image/movie/Movie.h"
#include "platform/core/SafeFile.h"

/// Reads single frames of AVI movies, and writes images as a new one.
class aviIO : public C2DParser {
public:
    using C2DParser::C2DParser;
    using C2DParser::Save;
    ~aviIO() override { CloseMovieFile(); }

    IoBitmapResult PrepareReading(const CString& path) override;
    CLayerBitmap* Read(const CString& path, int frame) override;
    /// Of the movie being read.
    int GetFrameNbr() const { return m_reader ? m_reader->GetFrameNbr() : 0; }

    /// The movie's dialog, then the choice of a compressor.
    bool SaveOptionsDialog(CFrameBitmap* frames, int count) override;
    BitmapExport CheckBitmap(CLayerBitmap&, int&, int&) override { return EXPORT_UNCHANGED; }
    uint32_t GetStorableLayers() const override { return BITMAP_PICTURE_TYPES; }
    IoBitmapResult PrepareSaving(const CString& path, CFrameBitmap& frames, int count) override;
    /// May be called again with further frames; the movie is closed when it has the announced number.
    bool Save(const CString& path, CFrameBitmap& frames, int index) override;
    /// The frame as it goes into the movie, RGB or indexed; null when the options allow none.
    CRef<Bitmap> PrepareBitmap(const CLayerBitmap& frame) const;

    /// A movie that has frames replaces the old file now; false when that fails.
    bool CloseMovieFile();

private:
    MovieSettings GetSettings() const;
    bool ChooseCompressor();

    CFile m_source;
    std::unique_ptr<CMovieReader> m_reader;
    CSafeFile m_target;
    std::unique_ptr<CMovieWriter> m_writer;
    int m_written = 0;
};
