/*
 * Checks how an object takes its settings: which bits of a mode word replace, add to or lose
 * against the present ones, and how numbers are brought into their range. The setters report
 * whether something has changed, and the tests check this together with the value.
 */
#include "tests/engine/reduction/TestMeshes.h"

#include <gtest/gtest.h>

TEST(Settings, ModeWordsReplaceGroups) {
    const auto object = MakeSheet(2).Make(); // has no channels
    const struct {
        const char* name;
        // In the first row 0x60 names two border levels, 0x20 and 0x40. The lower one wins and
        // replaces 0x10. In the second the word names none, so 0x40 stays and 0x80 joins it.
        int before, word, after;
    } cases[] = {
        {"first border level wins", 0x10, 0x60, 0x20},  {"no border level leaves the old one", 0x40, 0x80, 0xC0},
        {"texture needs a channel", 0x10, 0x410, 0x10}, {"one selection at most", 0x10, 0x13, 0x11},
        {"levels go when unset", 0x190, 0x10, 0x10},    {"one mirror plane", 0x10, 0x300010, 0x100010},
    };
    for (const auto& c : cases) {
        object->SetOptimizeMode(c.before);
        EXPECT_EQ(object->SetOptimizeMode(c.word), c.before != c.after) << c.name;
        EXPECT_EQ(object->GetOptimizeMode(), c.after) << c.name;
    }
    EXPECT_TRUE(object->SetOptimizeMode(OPTIMIZE_PROTECT_BORDERS, false)); // a border level is chosen, never unset
    EXPECT_TRUE(object->SetOptimizeMode(OPTIMIZE_PREVENT_FLIP, true));
    EXPECT_FALSE(object->SetOptimizeMode(OPTIMIZE_KEEP_UV, true));
    // The last row above left 0x100010. The border level turned 0x10 into 0x20, and preventing
    // flips added 0x800000.
    EXPECT_EQ(object->GetOptimizeMode(), 0x900020);
    EXPECT_TRUE(object->SetOptimizeMode(OPTIMIZE_SYMETRY_XZ, false));
    EXPECT_EQ(object->GetOptimizeMode(), 0x800020);
}

TEST(Settings, ValuesStayInRange) {
    CTestMesh mesh = MakeSheet(2);
    // Gives the mesh colours, so that their tolerance can be set at all.
    mesh.colour = [](const CPoint&, int) { return CRGBColor(); };
    const auto object = mesh.Make();
    EXPECT_TRUE(object->SetVCTolerance(300));
    EXPECT_EQ(object->GetVCTolerance(), 255);
    EXPECT_FALSE(object->SetNormalThreshold(2)); // no normals to keep
    EXPECT_EQ(object->GetNormalThreshold(), -1);
    // Zero is raised to a small positive value and 2 is cut to 1, but a negative number passes as
    // it is.
    const double thresholds[][2] = {{0, 0.0001f}, {2, 1}, {-0.5, -0.5}, {0.3, 0.3}};
    for (const auto& [set, get] : thresholds) {
        object->SetProgressiveThreshold(set);
        EXPECT_EQ(object->GetProgressiveThreshold(), get);
    }
    // Nothing changes here, since the material is selected from the start. The next two calls take
    // it out and bring it back.
    EXPECT_FALSE(object->SelectMaterial(5, true));
    EXPECT_TRUE(object->SelectMaterial(5, false));
    EXPECT_TRUE(object->SelectAllMaterials());
}
