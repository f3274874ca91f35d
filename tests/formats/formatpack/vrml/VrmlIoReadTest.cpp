/*
 * Checks the reader for VRML 1.0 and ASCII Inventor files, from the grammar up to the finished
 * scene, in the same way: ReadText takes a text, and the test then looks at the scene, the result
 * and the log. In this format a node such as a material, a transformation or a coordinate list
 * changes a state that later shapes use, so the order of the nodes in a text matters and a
 * separator limits how far a change reaches. Further tests cover what a replaced file would lose
 * and the optional trace. The last test also takes a VRML 2.0 text, as both readers share the way
 * they are cancelled.
 */
#include "3dzor/scene/io/FileGaps.h"
#include "tests/formats/formatpack/vrml/VrmlTest.h"
#include "zortools/foundation/threads/ThreadMarks.h"

using testing::HasSubstr;

namespace {

const std::string kHeader = "#VRML V1.0 ascii\n";
const std::string kSquare = kHeader + "Coordinate3 { point [0 0 0, 1 0 0, 1 1 0, 0 1 0] }\n";
// Left open on purpose: a test appends further fields and has to supply the closing brace.
const std::string kFaces = "IndexedFaceSet { coordIndex [0, 1, 2, -1, 2, 3, 0] ";

using Vrml1 = VrmlTest;

}

TEST_F(Vrml1, TakesEveryFormOfItsGrammar) {
    // The first element has to be spelled as a std::string, since the type of a braced list can be
    // deduced only if all its elements agree.
    for (const std::string& text : {
             // Each text gives exactly one shape. The index 010 is octal, so it means the ninth
             // child, the Cube after eight Info nodes; as a decimal 10 it would point past the
             // end. Own declares its fields itself and is passed over with the Sphere in it. Of
             // the LOD only the first child is taken. A comment may end the file without a line
             // break.
             std::string("#VRML V1.0 ascii by somebody\r\nCube{} # no line end"),
             std::string("#Inventor V2.0 ascii\nCube { fields [Any width,] width 5. height .5 depth +1e3 }"),
             kHeader + "Own { fields [SFFloat size, MFString s] size 2.5 s [\"a\\\"}\", b ,] Sphere { } } Cube { }",
             kHeader + "Cone { parts (SIDES | BOTTOM) } FontStyle { style () } PointLight { on 0 on TRUE }",
             kHeader + "Texture2 { image 2 1 3 0xFF0000 0xFFFFFFFF } DrawStyle { linePattern 0x1F } Cube { } NULL",
             kHeader + "Switch { whichChild 010 " + Repeat("Info { } ", 8) + "Cube { } }",
             kHeader + "WWWAnchor { name \"x\" LOD { range [] Cube { } Sphere { } } }",
         }) {
        ASSERT_TRUE(ReadText(text)) << text << GetLog();
        EXPECT_EQ(GetObjects().size(), 1u) << text;
    }
}

TEST_F(Vrml1, SaysWhatIsWrongAndWhere) {
    // Values are counted from 1, so in "[1,, 3]" it is value 2 that is missing. "-nan" must be
    // refused although common number parsers accept it. The image announces 900 million pixels and
    // brings a single value, which has to be noticed before memory is set aside by its size. The
    // last text nests only two braces deep, but its references build a chain of 1200 groups around
    // the Cube; the Switch keeps the steps in between from being shown.
    const std::pair<std::string, const char*> cases[] = {
        {"", "valid header"},
        {"#Inventor V2.1 binary  \n\1", "\"#Inventor V2.1 binary\""},
        {"\x1F\x8B", "compressed"},
        {kHeader, "nothing but its header"},
        {kHeader + "\nQuadMesh { }", "Unknown class \"QuadMesh\". Occurred at line 3"},
        {kHeader + "Cube { size 1 }", "Unknown field \"size\""},
        {kHeader + "Cube { width 1e }", "value for field \"width\""},
        {kHeader + "Cube { width -nan }", "value for field \"width\""},
        {kHeader + "Cube {", "Expected '}'; got EOF"},
        {kHeader + "Separator { fields [] }", "Expected '{'; got '['"},
        {kHeader + "}", "Extra characters ('}')"},
        {kHeader + "DEF", "end of file after DEF"},
        {kHeader + "DEF a {", "Invalid definition of a"},
        {kHeader + "USE a", "Unknown reference \"a\""},
        {kHeader + "Own { fields [SFNode a] }", "Bad field specifications"},
        {kHeader + "Material { shininess [1, 2 3] }", "got '3' while reading value 2"},
        {kHeader + "Material { shininess [1,, 3] }", "value 2 of field"},
        {kHeader + "PointLight { on 2 }", "2 (must be 0 or 1)"},
        {kHeader + "ShapeHints { faceType 1 }", "enumeration value"},
        {kHeader + "Cone { parts (SIDES TOP) }", "Expected '|' or ')'"},
        {kHeader + "Texture2 { image 30000 30000 4 0 }", "field \"image\""},
        {kHeader + "DEF a Group { USE a }", "\"a\" contains itself"},
        {kHeader + Repeat("Group { ", 5000), "nested"},
        {kHeader + "Switch { DEF a Cube { } " + Repeat("DEF b Group { USE a } DEF a Group { USE b } ", 600) + "} USE a",
         "nested"},
    };
    for (const auto& [text, reason] : cases) {
        EXPECT_FALSE(ReadText(text, "model.iv")) << reason;
        EXPECT_EQ(result, IO_BAD_FORMAT) << reason;
        EXPECT_THAT(GetLog(), HasSubstr(reason));
    }
}

TEST_F(Vrml1, KeepsWholeNodesBeforeAnErrorAndWarns) {
    // An error no longer spoils the file once a whole node came before it. The Group is dropped
    // together with its good Cone because the error lies inside it, and the Sphere after it isn't
    // read.
    ASSERT_TRUE(ReadText(kHeader + "Cube { } Group { Cone { } Oops { } } Sphere { }"));
    EXPECT_EQ(GetObjects().size(), 1u);
    EXPECT_THAT(GetLog(), testing::AllOf(HasSubstr("Only the first part"), HasSubstr("Oops")));
}

TEST_F(Vrml1, RefusesNodesThatMultiplyWithoutEnd) {
    std::string text = kHeader + "DEF a Group { }";
    // The two names take turns, each holding the other's last version twice, so 60 steps unfold to
    // 2^60 groups.
    for (int i = 0; i < 60; i++) text += i % 2 ? " DEF a Group { USE b USE b }" : " DEF b Group { USE a USE a }";
    EXPECT_FALSE(ReadText(text));
    EXPECT_THAT(GetLog(), HasSubstr("unfolds"));
}

TEST_F(Vrml1, SeparatorsBecomeGroupsAndSwitchesChoose) {
    ASSERT_TRUE(ReadText(kHeader +
                         "Switch { DEF 1+b Cube { } } DEF A Separator { Group { USE 1+b } DEF B Separator {"
                         "Switch { whichChild 1 DEF no Cube { } DEF C Cube { } } Switch { whichChild 1 Cube { } }"
                         "Switch { whichChild -3 DEF D Cube { } DEF E Cube { } } } }"));
    // A name can't begin with a digit or hold a '+', so 1+b becomes _1_b. The first Switch shows
    // nothing but still defines its child for the later USE. An index past the last child shows
    // nothing either, while -3 shows all children. Group adds no level of its own, unlike
    // Separator.
    EXPECT_EQ(Outline(*scene), "A(_1_b B(C D E))");
    EXPECT_EQ(scene->GetUnit(), UNIT_METER);
}

TEST_F(Vrml1, PlacesShapesAsTheStandardSays) {
    // A transformation works on all that comes before it in the file last: the translation by 5
    // after a scale of 2 gives 8 to 12, not 4 to 6. A "~" makes a field ignored, so width and
    // depth keep the default 2 and the scale has no effect. Matrices hold the translation in their
    // last row, so y goes to x as 7 - y. A translation in a Group reaches the Cube after it,
    // whereas both kinds of separator keep their scale to themselves.
    const std::pair<const char*, Numbers> cases[] = {
        {"Cone { height 4 }", {-1, -2, -1, 1, 2, 1}},
        {"Rotation { rotation 0 1 0 1.5707963 } Translation { translation 5 0 0 } Cube { }", {-1, -1, -6, 1, 1, -4}},
        {"Scale { scaleFactor 2 1 1 } Translation { translation 5 0 0 } Cube { }", {8, -1, -1, 12, 1, 1}},
        {"Scale { scaleFactor 2 3 4 ~ } Cube { width ~ height 4 depth 4 ~}", {-1, -2, -1, 1, 2, 1}},
        {"Transform { center 1 0 0 scaleFactor 3 1 1 } Cube { }", {-5, -1, -1, 1, 1, 1}},
        {"Transform { scaleOrientation 0 0 1 1.5707963 scaleFactor 3 1 1 rotation 0 0 0 1 } Cube { }",
         {-1, -3, -1, 1, 3, 1}},
        {"MatrixTransform { matrix 0 2 0 0 -1 0 0 0 0 0 1 0 7 0 0 1 } Cube { }", {6, -2, -1, 8, 2, 1}},
        {"Group { Translation { translation 1 0 0 } } TransformSeparator { Scale { scaleFactor 9 9 9 } }"
         "Separator { Scale { scaleFactor 9 9 9 } } Cube { }",
         {0, -1, -1, 2, 1, 1}},
    };
    for (const auto& [text, box] : cases) {
        ASSERT_TRUE(ReadText(kHeader + text)) << text;
        EXPECT_THAT(GetBox(), IsNear(box)) << text;
    }
}

TEST_F(Vrml1, OpenConesAndCylindersHaveNoLids) {
    const std::pair<const char*, Numbers> cases[] = {
        {"Cone { parts (SIDES | BOTTOM) }", {-1, -1, -1, 1, 1, 1}},
        {"Cone { parts BOTTOM }", {-1, -1, -1, 1, -1, 1}},
        {"Cylinder { parts TOP }", {-1, 1, -1, 1, 1, 1}},
    };
    for (const auto& [text, box] : cases) {
        ASSERT_TRUE(ReadText(kHeader + text)) << text;
        EXPECT_THAT(GetBox(), IsNear(box)) << text;
    }
    ASSERT_TRUE(ReadText(kHeader + "Cylinder { parts (SIDES | TOP) }"));
    const int withTop = GetObject().GetFaceNbr();
    ASSERT_TRUE(ReadText(kHeader + "Cylinder { parts SIDES }"));
    // Top and sides together must have exactly the faces of one lid more than the sides alone.
    EXPECT_EQ(withTop - GetObject().GetFaceNbr(), 16);
}

TEST_F(Vrml1, FacesFollowTheHintsAndNeedTheirPoints) {
    ASSERT_TRUE(ReadText(kSquare + kFaces + "}"));
    EXPECT_EQ(GetFaces(GetObject()), (TinyFaces{{0, 1, 2}, {2, 3, 0}}));
    EXPECT_EQ(GetObject().GetFaceMode(), FACE_MODE_TWO_SIDED);
    EXPECT_EQ(GetLog(), "");

    // The first face names the point 99, which doesn't exist, and the second is empty, so only 1 2
    // 3 remains, though it lacks its closing -1. Point 0 is then unused and dropped, which
    // renumbers the others to 0 1 2, and the clockwise order turns the face to 2 1 0. Giving an
    // order also ends the two-sided display that the first half expects.
    ASSERT_TRUE(ReadText(kSquare + "ShapeHints { vertexOrdering CLOCKWISE creaseAngle 1 } IndexedFaceSet { coordIndex "
                                   "[0, 1, 99, -1, -1, 1, 2, 3] }"));
    EXPECT_EQ(GetFaces(GetObject()), (TinyFaces{{2, 1, 0}}));
    EXPECT_THAT(GetBox(), IsNear({0, 0, 0, 1, 1, 0}));
    EXPECT_EQ(GetObject().GetPointNbr(), 3);
    EXPECT_EQ(GetObject().GetSmoothAngle(), 1);
    EXPECT_EQ(GetObject().GetFaceMode(), FACE_MODE_DEFAULT);
    EXPECT_THAT(GetLog(), HasSubstr("missing points"));
}

TEST_F(Vrml1, MaterialsAreBoundAndShared) {
    const std::string materials =
        kSquare +
        "TransformSeparator { DEF M Material { diffuseColor [1 0 0, 0 1 0] ambientColor 0 0 0 emissiveColor 0 0 1 } }";
    const struct {
        const char* binding;
        std::array<int, 2> reds; // of the faces that start at the points 0 and 2
    } cases[] = {
        {"DEFAULT", {255, 255}}, {"PER_PART", {255, 0}}, {"PER_FACE_INDEXED", {0, 255}}, {"PER_VERTEX", {255, 255}}};
    for (const auto& [binding, reds] : cases) {
        ASSERT_TRUE(
            ReadText(materials + "MaterialBinding { value " + binding + " }" + kFaces + "materialIndex [1, 0] }"));
        for (const size_t face : {0, 1})
            EXPECT_EQ(GetMaterial(face).GetDiffuseColor().r, reds[GetFaces(GetObject())[face][0] / 2]) << binding;
    }

    // The first two cubes share M, so three cubes need two materials. M has a black ambient color
    // and blue emission, and the blue is what arrives as ambient.
    ASSERT_TRUE(ReadText(materials + "Cube { } Cube { } Material { diffuseColor 1 0 0 ambientColor 0 0 1 } Cube { }"));
    EXPECT_EQ(scene->GetMaterialNumber(), 2);
    EXPECT_EQ(GetMaterial().GetName(), L"M");
    EXPECT_EQ(GetMaterial().GetAmbientColor(), CRGBColor(0, 0, 255));
    EXPECT_EQ(GetMaterial().GetDiffuseFactor(), 1);
}

TEST_F(Vrml1, PartsOfPrimitivesHaveTheirOwnMaterials) {
    using Vector = C3DTVector<float>;
    const Vector front(0, 0, 1), right(1, 0, 0), up(0, 1, 0);
    const struct {
        const char *binding, *shape;
        std::vector<std::pair<Vector, int>> reds; // of the faces that lie farthest in a direction
    } cases[] = {
        {"PER_PART",
         "Cube { }",
         {{front, 51}, {front * -1, 102}, {right * -1, 153}, {right, 204}, {up, 255}, {up * -1, 0}}},
        {"PER_FACE_INDEXED", "Cube { }", {{right, 204}}},
        {"OVERALL", "Cube { }", {{right, 51}}},
        {"PER_PART_INDEXED", "Cylinder { }", {{right, 51}, {up, 102}, {up * -1, 153}}},
        {"PER_PART", "Cylinder { parts (SIDES | BOTTOM) }", {{right, 51}, {up * -1, 153}}},
        {"PER_PART", "Cone { }", {{up, 51}, {up * -1, 102}}},
        {"PER_FACE", "Cone { }", {{up, 51}, {up * -1, 51}}},
        {"PER_PART", "Sphere { }", {{up, 51}, {up * -1, 51}}},
    };
    for (const auto& [binding, shape, reds] : cases) {
        ASSERT_TRUE(ReadText(kHeader +
                             "Material { diffuseColor [0.2 0 0, 0.4 0 0, 0.6 0 0, 0.8 0 0, 1 0 0, 0 0 0] } "
                             "MaterialBinding { value " +
                             binding + " } " + shape));
        const auto points = GetObject().GetPointList()->GetPoints();
        const TinyFaces faces = GetFaces(GetObject());
        for (const auto& [direction, red] : reds) {
            // The mean distance of a face's corners along the direction. A mean is used because
            // the corners of a side also touch the edge of the lid: by its farthest corner alone a
            // side would tie with the lid.
            const auto getPlace = [&](const std::vector<int>& corners) {
                float place = 0;
                for (const int corner : corners)
                    place += Dot(direction, points[size_t(corner)]) / float(corners.size());
                return place;
            };
            const size_t farthest = size_t(std::ranges::max_element(faces, {}, getPlace) - faces.begin());
            EXPECT_EQ(GetMaterial(farthest).GetDiffuseColor().r, red) << binding << shape;
        }
    }
}

TEST_F(Vrml1, ColorsOfCornersLeaveFacesTheirTexture) {
    const struct {
        const char *binding, *colors, *indices;
        std::vector<int> reds;
    } cases[] = {
        {"PER_VERTEX", "1 0 0, 0 0 0, 0 0 0, 0 0 0, 0 0 0, 1 0 0", "", {255, 0, 0, 0, 0, 255}},
        {"PER_VERTEX_INDEXED", "1 0 0, 0 0 0, 0 0 0, 0 0 0", "", {255, 0, 0, 0, 0, 255}},
        {"PER_VERTEX_INDEXED", "1 0 0, 0 0 0", "materialIndex [1, 1, 0, -1, 0, 0, 1]", {0, 0, 255, 255, 255, 0}},
        {"PER_VERTEX_INDEXED", "1 1 1, 1 1 1, 1 1 1, 1 1 1", "", {}},
    };
    for (const auto& [binding, colors, indices, reds] : cases) {
        ASSERT_TRUE(ReadText(kSquare + "Texture2 { filename a.png } Material { diffuseColor [" + colors +
                             "] } MaterialBinding { value " + binding + " }" + kFaces + indices + " }"));
        EXPECT_EQ(GetReds(), reds) << binding << colors;
        EXPECT_TRUE(GetMaterial().GetDiffuseMaps());
        EXPECT_EQ(GetMaterial().GetDiffuseColor(), CRGBColor(255, 255, 255)) << "or it would tint the texture";
        // Colors by corner must not split the faces into one material for each color.
        EXPECT_EQ(scene->GetMaterialNumber(), 1);
        EXPECT_EQ(GetLog().find("left out"), std::string::npos);
    }
}

TEST_F(Vrml1, ATextureWithoutCoordinatesLiesOverTheLongestSides) {
    const std::string upright =
        kHeader + "Texture2 { filename a.png } Coordinate3 { point [0 5 1, 0 5 5, 0 7 5, 0 7 1] }";
    ASSERT_TRUE(ReadText(upright + kFaces + "}"));
    // The sides are 4 along z and 2 along y, so the third point 0 7 5 gets u = 4 / 4 and v = 1 - 2
    // / 4.
    EXPECT_EQ(GetUVs(GetObject(), 0), (Numbers{0, 1, 1, 1, 1, 0.5}));
    EXPECT_EQ(GetMaterial().GetDiffuseMaps()->GetChannelID(), GetObject().GetGlobalUVWChannel());
    // An empty coordinate list isn't the same as none at all: it switches the automatic placing
    // off.
    ASSERT_TRUE(ReadText(upright + "TextureCoordinate2 { point [ ] }" + kFaces + "}"));
    EXPECT_EQ(GetUVs(GetObject(), 0), Numbers{});
}

TEST_F(Vrml1, TexturesFindTheirCoordinates) {
    const std::string textured =
        kSquare + "Texture2 { filename a.png } TextureCoordinate2 { point [0 0, 0.25 0.75] }" + kFaces;
    // The index 7 has no point, which costs the second face its coordinates but leaves those of
    // the first.
    ASSERT_TRUE(ReadText(textured + "textureCoordIndex [1, 0, 1, -1, 0, 0, 7] }"));
    EXPECT_EQ(GetUVs(GetObject(), 0), (Numbers{0.25, 0.25, 0, 1, 0.25, 0.25}));
    EXPECT_EQ(GetUVs(GetObject(), 1), Numbers{});
    ASSERT_TRUE(GetMaterial().GetDiffuseMaps());
    EXPECT_EQ(GetMaterial().GetDiffuseMaps()->GetChannelID(), GetObject().GetGlobalUVWChannel());

    // The second works before the first, as with shapes, and the one in the separator not at all.
    ASSERT_TRUE(ReadText(kHeader +
                         "Separator { Texture2Transform { rotation 1 } } Texture2Transform { translation 1 0 }"
                         "Texture2Transform { center 0.5 0 scaleFactor 2 1 rotation 1.5707963 }" +
                         textured.substr(kHeader.size()) + "textureCoordIndex [1, 0, 1, -1, 0, 0, 7] }"));
    // For 0.25 0.75: taking off the center gives -0.25 0.75, the scale -0.5 0.75, the turn -0.75
    // -0.5, and adding the center -0.25 -0.5. Only then does the earlier translation make it 0.75
    // -0.5, and v is stored as 1 + 0.5 = 1.5.
    EXPECT_THAT(GetUVs(*GetObjects().back(), 0), IsNear({0.75, 1.5, 1.5, 2, 0.75, 1.5}));

    ASSERT_TRUE(ReadText(textured + "textureCoordIndex [1, 0, 1, -1] }"));
    // With no indices for the second face the list doesn't fit the faces, and it is dropped as a
    // whole, with a warning.
    EXPECT_EQ(GetUVs(GetObject(), 0), Numbers{});
    EXPECT_THAT(GetLog(), HasSubstr("TextureCoordinate"));
}

TEST_F(Vrml1, EachLineIsACurve) {
    ASSERT_TRUE(ReadText(
        kSquare + "Material { } IndexedLineSet { coordIndex [0, 1, 2, -1, 0, 9, -1, 3, 0] materialIndex [-1, 0] }"));
    const auto curves = GetObjects();
    ASSERT_EQ(curves.size(), 2u);
    EXPECT_EQ(curves[0]->GetPointNbr(), 3);
    EXPECT_EQ(static_cast<C3DCurve*>(curves[0])->GetMaterialID(), 0u);
    // The Material has no fields, so this is the default grey: 0.8 * 255 = 204.
    EXPECT_EQ(scene->GetMaterialByID(static_cast<C3DCurve*>(curves[1])->GetMaterialID())->GetDiffuseColor(),
              CRGBColor(204, 204, 204));
}

TEST_F(Vrml1, WarnsOnceOfEachKindLeftOut) {
    ASSERT_TRUE(
        ReadText(kHeader + "Cube { } " + Repeat("PointSet { } AsciiText { } WWWInline { } Own { fields [] } ", 2)));
    // Four kinds, each there twice, give four messages.
    EXPECT_EQ(importLog.GetLog().size(), 4u) << GetLog();
}

TEST_F(Vrml1, ShowsTheColorOfWhatOnlyGlows) {
    // Black may be given once or as a list, and an empty list also counts as no color. In each
    // case the first emissive color is taken.
    for (const char* diffuse : {"0 0 0", "[0 0 0, 0 0 0]", "[ ]"}) {
        ASSERT_TRUE(
            ReadText(kHeader + "Material { diffuseColor " + diffuse + " emissiveColor [1 0 0, 0 1 0] } Cube { }"));
        EXPECT_EQ(GetMaterial().GetDiffuseColor(), CRGBColor(255, 0, 0)) << diffuse;
    }
}

TEST_F(Vrml1, KnowsWhatAReplacedFileLoses) {
    using Parts = std::set<CString>;
    ASSERT_TRUE(ReadText(kHeader + R"(DEF Wheel Separator { Info { string "By Ann" } ShapeHints { faceType CONVEX }
        Material { emissiveColor 0 0 0 } Texture2 { wrapS CLAMP model DECAL } Cone { parts SIDES } WWWAnchor { name "a.wrl" Cube { } } })"));
    // Lists only what the scene can't hold. The convex hint, the black emission, the clamping and
    // the open cone are absent from it, as saving the scene again keeps their effect.
    EXPECT_EQ(CFileGaps::Of(*scene).parts, (Parts{L"Info.string", L"Texture2.model", L"WWWAnchor.name"}));
    ASSERT_TRUE(Save(*scene, folder.File("copy.wrl")));
    scene = Read(folder.File("copy.wrl"));
    // The copy was written from the scene, so it holds nothing that a further save could lose.
    EXPECT_EQ(CFileGaps::Of(*scene).parts, Parts());
    // Names get lost without any node being left out: here through a separator that holds just
    // another one, and through a material that no shape uses.
    for (const char* nodes : {"DEF Car Separator { DEF Wheel Separator { Cube { } } }",
                              "DEF Tiles Material { } Cube { } DEF Grout Material { } Cube { }"}) {
        ASSERT_TRUE(ReadText(kHeader + nodes));
        EXPECT_EQ(CFileGaps::Of(*scene).parts, Parts{L"names of objects and materials"}) << nodes;
    }
}

TEST_F(Vrml1, TracesOnlyWhenAsked) {
    const auto trace = [&] {
        testing::internal::CaptureStdout();
        ReadText(kHeader + "Material { } PointLight { } TransformSeparator { Scale { } } Cube { }");
        return testing::internal::GetCapturedStdout();
    };
    // Runs before the variable is set and must print nothing. As the next call does print, the
    // setting has to be looked up at each read and not kept from the first.
    EXPECT_EQ(trace(), "");
    setenv("OMBREVAX_VRML_TRACE", "1", 1);
    const std::string text = trace();
    // The environment belongs to the whole process, so the variable is removed before the checks,
    // and later tests stay quiet even if one of these fails.
    unsetenv("OMBREVAX_VRML_TRACE");
    EXPECT_THAT(
        text,
        HasSubstr(
            "\tStack [ 4] (Light):\n\t\tElement of type PointLight\n\tStack [ 5] (MaterialBinding):\n\t\tNULL\n"));
    EXPECT_THAT(text, HasSubstr("(Transformation):\n\t\tElement of type NoOpTransform\n\tStack [15]"));
}

TEST_F(VrmlTest, BothReadersStopWhenAskedAndTellAFileThatDoesNotOpen) {
    // Set before reading starts, so each reader has to notice it by itself even with a tiny text.
    // It must be taken back below, or the following reads would be cancelled too.
    SetCancelThread(true);
    for (const char* text : {"#VRML V1.0 ascii\nCube { }", "#VRML V2.0 utf8\nShape { }"}) {
        EXPECT_FALSE(ReadText(text));
        EXPECT_EQ(result, IO_CANCELLED) << text;
    }
    SetCancelThread(false);
    C3DIo io(CFileNameSpec(folder.Write("gone.iv", ""), 0), FILE_PARSER_LOADING | FILE_PARSER_SILENT);
    ASSERT_TRUE(io.PrepareReading());
    // The file goes away between preparing and reading, which makes the opening in Read fail and
    // not an earlier check.
    std::filesystem::remove(ToUtf8(folder.File("gone.iv")));
    EXPECT_FALSE(io.Read(false, nullptr));
    EXPECT_EQ(io.GetIoError(), IO_CANNOT_OPEN);
}
