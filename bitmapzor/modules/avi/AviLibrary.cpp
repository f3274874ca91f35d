/*
 * Offers the AVI reader, the writer and the list of compressors as one CMovieLibrary, handed out
 * by a function with C linkage.
 */
#include "bitmapzor/modules/avi/AviReader.h"
#include "bitmapzor/modules/avi/AviWriter.h"
#include "bitmapzor/modules/avi/Libav.h"

namespace {

class CAviLibrary : public CMovieLibrary {
public:
    // This level holds for the whole library, not just for this object.
    CAviLibrary() { av_log_set_level(AV_LOG_QUIET); }

    std::unique_ptr<CMovieReader> OpenReader(CFile& file) const override { return OpenAviReader(file); }
    std::unique_ptr<CMovieWriter> CreateWriter(CFile& file, const MovieSettings& settings) const override {
        return CreateAviWriter(file, settings);
    }
    std::span<const MovieCompressor> GetCompressors() const override { return GetAviCompressors(); }
};

}

extern "C" const CMovieLibrary* GetAviLibrary() {
    static const CAviLibrary library;
    // The object is static: callers must not delete it.
    return &library;
}
