/*
 * Feeds each file in the sample folders of the fuzz targets to the reader of its format, as raw
 * bytes and through the same FuzzReader call. There is no expectation on the outcome: the test
 * passes if each call returns.
 */
#include "fuzz/formats/ReaderFuzz.h"
#include "tests/support/SourceFolder.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>

/// What the fuzz targets start from, and what they once found.
TEST(FuzzSamples, EveryReaderCopes) {
    // Pairs a sample folder below "fuzz/formats" with the class ID that selects its reader.
    const struct {
        const char* folder;
        unsigned fileClass;
    } formats[] = {
        {"cinemaport/samples/CinemaPort", "CN4D"_4cc},
        {"directxport/samples/DirectXIo", "DRTX"_4cc},
        {"xsiport/samples/XsiPort", "XSI "_4cc},
        {"formatpack/3ds/samples/3DStudioIo", "3DST"_4cc},
        {"formatpack/amapi/samples/AmapiIo", "AMAP"_4cc},
        {"formatpack/dxf/samples/DxfIo", "DXF4"_4cc},
        {"formatpack/kmz/samples/KmzIo", "KMZI"_4cc},
        {"formatpack/lightwave/samples/LightwaveIo", "LIGT"_4cc},
        {"formatpack/lightwave/samples/LightwaveSceneIo", "LIGS"_4cc},
        {"formatpack/modo/samples/LxoIo", "LXOI"_4cc},
        {"formatpack/stl/samples/StlIo", "STL "_4cc},
        {"formatpack/truespace/samples/TruespaceIo", "TRUE"_4cc},
        {"formatpack/vrml/samples/Vrml97Io", "VR97"_4cc},
        {"formatpack/vrml/samples/VrmlIo", "VRML"_4cc},
        {"formatpack/wavefront/samples/WavefrontIo", "WAVF"_4cc},
        {"sketchport/samples/Skp", "SKET"_4cc},
    };
    for (const auto& format : formats) {
        // A folder that does not exist makes the iterator throw and so fails the test; a renamed
        // folder has to be renamed in the table as well.
        for (const auto& entry : std::filesystem::directory_iterator(SourceFolder() / "fuzz/formats" / format.folder)) {
            SCOPED_TRACE(entry.path());
            // Binary mode keeps line ends and control characters as they are, so the reader gets
            // the exact bytes.
            std::ifstream in(entry.path(), std::ios::binary);
            const std::string bytes{std::istreambuf_iterator<char>(in), {}};
            FuzzReader(format.fileClass, reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size());
        }
    }
}
