/*
 * Reads each sample into a fresh skp::Model and compares the outcome, the unit and the numbers of
 * definitions and faces with a table, going on after a mismatch so that one bad sample does not
 * hide the next.
 */
#include "platform/skp/ModelFile.h"

#include <gtest/gtest.h>

#include <fstream>

/// Files written by other programs, from "models" in the folder that OMBREVAX_SAMPLES names. The numbers are another
/// reader's.
TEST(SkpFile, RealFilesHoldWhatAnotherReaderFound) {
    const char* const samples = getenv("OMBREVAX_SAMPLES");
    if (!samples) GTEST_SKIP() << "OMBREVAX_SAMPLES is not set";
    const struct {
        const char* name;
        skp::Unit unit;
        size_t definitions, faces;
    } cases[] = {
        {"face", skp::MILLIMETERS, 0, 1},
        {"case.1-no-logo", skp::INCHES, 0, 331},
        {"ExtrudedCircle", skp::MILLIMETERS, 0, 26},
        {"CessnaBody", skp::METERS, 21, 4537},
        {"ui-textured", skp::MILLIMETERS, 5, 5},
        {"blank_v17", skp::INCHES, 0, 0},
        {"jinyi", skp::INCHES, 4, 24},
        {"capilla_quiroz_v17", skp::METERS, 2, 181},
        {"2020", skp::MILLIMETERS, 1, 63},
        {"LiveComponent", skp::MILLIMETERS, 10, 534},
        {"uv_tile_at", skp::INCHES, 5, 6},
        {"missing_material", skp::INCHES, 1, 1},
        {"SU_File", skp::MILLIMETERS, 0, 32},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // A sample that cannot be opened reaches ReadModel() as an empty string, and binary mode
        // keeps the bytes as they are on disk.
        std::ifstream in(std::string(samples) + "/models/skp/" + c.name + ".skp", std::ios::binary);
        skp::Model model;
        const skp::ReadResult result = skp::ReadModel(std::string{std::istreambuf_iterator<char>(in), {}}, model);
        EXPECT_EQ(result.outcome, skp::ReadResult::DONE) << result.reason;
        // DONE alone is not enough: a reading that ends well may still have counted damaged
        // elements or lost materials, and here both must be zero.
        EXPECT_EQ(result.damagedElements + model.lostMaterials, 0u);
        EXPECT_EQ(model.unit, c.unit);
        EXPECT_EQ(model.definitions.size(), c.definitions);
        EXPECT_EQ(model.faces.size(), c.faces);
    }
}
