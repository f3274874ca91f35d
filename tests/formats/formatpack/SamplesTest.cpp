/*
 * Runs the fuzz entry point over the sample files of seven formats, one folder per format; nothing
 * is compared, so the test passes as long as no sample crashes or throws.
 */
#include "fuzz/formats/formatpack/ReaderFuzz.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>

/// What the fuzz targets start from, and what they once found.
TEST(Samples, EveryReaderCopes) {
    const struct {
        const char* folder;
        unsigned fileClass;
    } formats[] = {
        {"AmapiIo", "AMAP"_4cc},    {"DxfIo", "DXF4"_4cc},       {"KmzIo", "KMZI"_4cc},       {"StlIo", "STL "_4cc},
        {"3DStudioIo", "3DST"_4cc}, {"TruespaceIo", "TRUE"_4cc}, {"WavefrontIo", "WAVF"_4cc},
    };
    for (const auto& format : formats) {
        // TEST_DATA must be a string literal, as it joins the next one; lexically_normal then
        // folds the dots without touching the disk.
        const std::filesystem::path samples = TEST_DATA "/../../../../fuzz/formats/formatpack/samples";
        for (const auto& entry : std::filesystem::directory_iterator(samples.lexically_normal() / format.folder)) {
            SCOPED_TRACE(entry.path());
            std::ifstream in(entry.path(), std::ios::binary);
            const std::string bytes{std::istreambuf_iterator<char>(in), {}};
            FuzzReader(format.fileClass, reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size());
        }
    }
}
