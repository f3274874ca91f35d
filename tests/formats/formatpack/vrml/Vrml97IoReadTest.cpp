/*
 * Feeds short VRML 2.0 texts to the reader and checks the scene, the result code and the log that
 * come out. The helpers at the top build texts and picture headers. A test hands its text to
 * ReadText and then looks at what this left behind: the scene, the result and the log, which the
 * fixture holds and the next ReadText replaces, so checks have to come before another read. Many
 * tests are tables of a text and its outcome, with the text repeated in the failure message. Tests
 * that need textures, inlined files or prototypes first write them into the fixture's folder, as
 * relative names in the text are looked up there.
 */
#include "3dzor/scene/tree/SceneWalks.h"
#include "tests/formats/formatpack/vrml/VrmlTest.h"
#include "tests/support/SourceFolder.h"
#include "zortools/foundation/files/FilePath.h"

using testing::HasSubstr;

namespace {

const std::string kHeader = "#VRML V2.0 utf8\n";
// The blanks at both ends let it be glued between other words. With the default size of 2 the box
// reaches from -1 to 1 on each axis, on which the expected boxes below build.
const std::string kBox = " Shape { geometry Box { } } ";

// Two triangles over a unit square, 0 1 2 and 2 3 0. The point list mixes blanks, single commas
// and a double comma, which all have to count as white space, and the last face lacks its closing
// -1. The given fields land inside the IndexedFaceSet, so they can index its six corners or its
// two faces.
std::string MakeSquare(const std::string& fields) {
    return kHeader +
           "Shape { geometry IndexedFaceSet { coord Coordinate { point [0 0 0 1 0 0, 1 1 0,, 0 1 0] } coordIndex [0 1 "
           "2 -1 2 3 0] " +
           fields + " } }";
}

std::string MakePngHeader(char colorType) {
    // The length 17 is needed because the literal holds zero bytes, at which a plain conversion
    // would stop. Signature and header fields up to the bit depth take 8 + 17 = 25 bytes, so the
    // color type is the byte at offset 25. Nothing follows it: no test decodes the picture.
    return "\x89PNG\r\n\x1A\n" + std::string("\0\0\0\x0DIHDR\0\0\0\x01\0\0\0\x01\x08", 17) + colorType;
}

/// With Exif data before that of the picture.
std::string MakeJpegHeader(char components) {
    // The segment length 0xFFFE counts its own two bytes, hence 0xFFFC bytes of filling. That
    // pushes the frame header with the number of components more than 64 KB into the file, so
    // looking at the first few bytes isn't enough to find it. The 0xFF before the marker is a
    // legal fill byte.
    return "\xFF\xD8\xFF\xE1\xFF\xFE" + std::string(0xFFFC, '\xFF') +
           std::string("\xFF\xFF\xC2\0\x0B\x08\0\x01\0\x01", 10) + components + "\x01\x11";
}

class Vrml97 : public VrmlTest {};

}

TEST_F(Vrml97, PlacesShapesAsTheStandardSays) {
    // Boxes are the three minima, then the three maxima. In the fourth case the inner box spans x
    // 4 to 6, scaling makes that 8 to 12, and the quarter turn about z moves it to y. With center
    // 1 and factor 3 the edge at -1 goes to 1 + 3 * -2 = -5; the scale orientation makes the y
    // factor act along x. An LOD gives its first level, a Switch all its choices, and a prototype
    // its first node only, so the spheres of radius 9 must not show. The nested Moved ends up at 3
    // 0 4, as its own "by" replaces the default 0 2 0.
    const std::pair<std::string, Numbers> cases[] = {
        {"Shape { geometry Cone { height 4 } }", {-1, -2, -1, 1, 2, 1}},
        {"Shape { geometry Box { size 2 4 6 } }", {-1, -2, -3, 1, 2, 3}},
        {"PROTO Lid [ field SFBool open FALSE ] { Shape { geometry Cylinder { side IS open bottom FALSE } } } Lid { }",
         {-1, 1, -1, 1, 1, 1}},
        {"Transform { rotation 0 0 1 1.5707963 scale 2 1 1 children Transform { translation 5 0 0 children" + kBox +
             "} }",
         {-1, 8, -1, 1, 12, 1}},
        {"Transform { center 1 0 0 scale 1 3 1 scaleOrientation 0 0 1 1.5707963 rotation 0 0 0 1 children" + kBox + "}",
         {-5, -1, -1, 1, 1, 1}},
        {"LOD { level [" + kBox + "Shape { geometry Sphere { radius 9 } } ] }", {-1, -1, -1, 1, 1, 1}},
        {"Switch { choice [" + kBox + "Switch { choice Transform { translation 5 0 0 children" + kBox + "} } ] }",
         {-1, -1, -1, 6, 1, 1}},
        {"PROTO Moved [ field SFVec3f by 0 2 0 field MFNode what [" + kBox +
             "] eventIn SFRotation turn ] {"
             "  PROTO Inner [ field SFVec3f by 9 9 9 field MFNode what [] ] { Transform { translation IS by children "
             "IS what } }"
             "  Transform { rotation IS turn children Inner { by IS by what IS what } } Shape { geometry Sphere { "
             "radius 9 } } }"
             "Moved { } Moved { by 3 0 0 what Moved { by 0 0 4 } }",
         {-1, -1, -1, 4, 3, 5}},
    };
    for (const auto& [text, box] : cases) {
        ASSERT_TRUE(ReadText(kHeader + text)) << text << GetLog();
        EXPECT_THAT(GetBox(), IsNear(box)) << text;
        // An empty log matters as much as the box: none of these constructs may count as left out.
        EXPECT_EQ(GetLog(), "") << text;
    }
}

TEST_F(Vrml97, NamesGroupsAndCountsThoseWithoutAName) {
    ASSERT_TRUE(ReadText(kHeader +
                         "DEF a-b:c Group { children [ Anchor { children Shape { geometry Box { } appearance "
                         "Appearance { material Material { } } } }"
                         "Switch { choice [" +
                         kBox + "DEF z" + kBox + "] } Group { } ] }"));
    // Characters like '-' and ':' turn into '_' in names. The shape in the nameless Anchor takes
    // the name of the nearest group that has one, which is why a_b_c appears twice.
    EXPECT_EQ(Outline(*scene), "a_b_c(t2(a_b_c) t5 z)");
}

TEST_F(Vrml97, NumbersTheGroupsOfEachFileAnewAndInTheirOrder) {
    // The second run finds counters that were left running from the first: they would give numbers
    // above t2 and "Polygonal object 1". The groups get even numbers, up to t10 for five, while
    // the objects count from 1 to 5. Only both ends of the outline are compared.
    for (int run = 0; run < 2; run++) {
        ASSERT_TRUE(ReadText(kHeader + Repeat("Group { children" + kBox + "}", 5)));
        EXPECT_TRUE(Outline(*scene).starts_with("t2(Polygonal object 1) t4(")) << Outline(*scene);
        EXPECT_TRUE(Outline(*scene).ends_with(") t8(Polygonal object 4) t10(Polygonal object 5)")) << Outline(*scene);
    }
}

TEST_F(Vrml97, HidesWhatASwitchDoesNotShow) {
    // The outer switch gets its 1 through the prototype's field and picks b, and within b the
    // inner one picks d. That hides a and c, and e as well, since a Switch without whichChoice
    // shows nothing.
    ASSERT_TRUE(ReadText(kHeader +
                         "PROTO Choice [ field SFInt32 which 0 ] { Switch { whichChoice IS which choice [ DEF a" +
                         kBox + "DEF b Group { children Switch { whichChoice 1 choice [ DEF c" + kBox + "DEF d" + kBox +
                         "] } } ] } } Choice { which 1 } Switch { choice DEF e" + kBox + "}"));
    std::string shown;
    for (const auto& [node, object] : WalkGeometry(*scene))
        if (!node->IsFlagSet(NODE_HIDDEN)) shown += ToUtf8(node->GetName());
    EXPECT_EQ(shown, "d");
    // Hidden shapes are still imported: a, c, d and e are all there, and only the flag tells them
    // apart.
    EXPECT_EQ(GetObjects().size(), 4u);
}

TEST_F(Vrml97, PassesWhatItDoesNotKnowButKeepsItsNames) {
    // Skipping must follow the grammar, not count braces: there are braces inside strings, and one
    // string ends in an escaped backslash just before its quote. S refers to itself inside its own
    // definition, which is fine for a Script. C is defined in a PointSet that gives no shape, yet
    // the face set can still use its points.
    ASSERT_TRUE(ReadText(kHeader + R"(DEF S Script { field SFNode me USE S field MFInt32 a [0x1F -2] url "}\\" }
        Shape { geometry PointSet { coord DEF C Coordinate { point [0 0 0 1 0 0 0 1 0] } } } Odd { } Odd { }
        Shape { extra [ 1e3 TRUE "{" Odd { } ] geometry IndexedFaceSet { solid FALSE coord USE C coordIndex [0 1 2] } }
        Viewpoint { } ROUTE S.a TO S . b)"))
        << GetLog();
    EXPECT_EQ(scene->GetFaceNbr(), 1);
    // One message for each kind, not for each node: Odd occurs three times. Script, Viewpoint and
    // ROUTE pass without a message.
    EXPECT_EQ(importLog.GetLog().size(), 2u);
    EXPECT_THAT(GetLog(), testing::AllOf(HasSubstr("PointSet nodes"), HasSubstr("Odd nodes")));
}

TEST_F(Vrml97, ItsOwnErrorReachesTheUser) {
    std::string doubling = "PROTO a [] { Group { } }";
    // Each new "a" holds the former "a" twice, so 60 short lines stand for 2^60 groups. Only a
    // limit on the unfolded size stops this, as neither the text nor its nesting is large.
    doubling += Repeat("PROTO a [] { Group { children [ a { } a { } ] } }", 60) + "a { }";
    // Names defined inside a prototype aren't visible outside, so "USE a" fails after P. The line
    // number counts the header as 1 and the blank line as 2. ReadText calls its file model.wrl, so
    // a text that inlines this name leads back to itself. In the case with 600 repeats each group
    // holds the one before: 1201 levels in the end, though no braces are nested in the text.
    const std::pair<std::string, const char*> cases[] = {
        {"\nGroup { children [", "Expected ']'; got EOF. Occurred at line 3"},
        {"Transform { scale 1 2 }", "field \"scale\""},
        {"Transform { scale 1 2 3 4 }", "Expected '}'; got '4'"},
        {"PROTO P [] { DEF a Group { } } USE a", "Unknown reference"},
        {"PROTO P [ field SFFloat f 1 ] { Transform { scale IS f } }", "field \"scale\""},
        {"Transform { scale IS f }", "Unknown field \"f\""},
        {"DEF a Group { children USE a }", "\"a\" contains itself"},
        {"PROTO P [] { Group { children P { } } }", "\"P\" contains itself"},
        {"Inline { url \"model.wrl\" }", "\"model.wrl\" contains itself"},
        {"EXTERNPROTO P [] \"model.wrl\"", "\"model.wrl\" contains itself"},
        {Repeat("Odd { a ", 5000), "nested"},
        {"DEF a Group { }" + Repeat("DEF b Group { children USE a } DEF a Group { children USE b }", 600), "unfolds"},
        {doubling, "unfolds"},
    };
    for (const auto& [text, reason] : cases) {
        EXPECT_FALSE(ReadText(kHeader + text)) << reason;
        EXPECT_EQ(result, IO_BAD_FORMAT) << reason;
        EXPECT_THAT(GetLog(), HasSubstr(reason));
    }
    // Correct grammar, but no shape in it: that is a result of its own and not a bad format.
    EXPECT_FALSE(ReadText(kHeader + "PointLight { }"));
    EXPECT_EQ(result, IO_NO_INFORMATION);
}

TEST_F(Vrml97, ReadsLocalFilesThatItNames) {
    std::filesystem::create_directory(ToUtf8(folder.File("parts")));
    const CString picture = folder.Write("parts/a.png", "");
    folder.Write("parts/Box.wrl",
                 kHeader +
                     "Shape { geometry Box { } appearance Appearance { texture ImageTexture { url \"a.png\" } } }");
    // Asks for "box.wrl" while the file is "Box.wrl", so the lookup has to get by with a different
    // case. A comes first in the file to show that "#B" picks the prototype by name.
    folder.Write("parts/kinds.wrl", kHeader + "PROTO A [] { Group { } } PROTO B [ field SFVec3f t 0 0 0 ] { Transform "
                                              "{ translation IS t children Inline { url \"box.wrl\" } } }");
    folder.Write("bad.wrl", kHeader + "Group {");
    ASSERT_TRUE(
        ReadText(kHeader + R"(EXTERNPROTO Mine [ field SFVec3f t ] [ "none.wrl" "parts/kinds.wrl#B" ] Mine { t 5 0 0 }
        Inline { url "parts/Box.wrl" } Inline { url "http://example.org/parts/Box.wrl" } Inline { url "bad.wrl" })"));
    // Mine moves its box to x 4 to 6 and the plain Inline stays at -1 to 1. The unreachable
    // address and the broken file cost only a warning each.
    EXPECT_THAT(GetBox(), IsNear({-1, -1, -1, 6, 1, 1}));
    EXPECT_EQ(GetObjects().size(), 2u);
    // The url "a.png" counts from the folder of Box.wrl that names it, not from that of the main
    // file.
    EXPECT_EQ(GetMaterial().GetDiffuseMaps()->GetBitmapPath(scene.Get()), picture);
    EXPECT_THAT(GetLog(), testing::AllOf(HasSubstr("example.org/parts/Box.wrl is not found"),
                                         HasSubstr("bad.wrl can't be read")));
    EXPECT_EQ(C3DIo::GetCompanionFiles(folder.File("model.wrl")).GetSize(), 3);

    const std::filesystem::path before = std::filesystem::current_path();
    // Reads the same file again through a relative path, from the folder above. The picture's path
    // may then be spelled differently, so files are compared and not strings. The working
    // directory belongs to the whole process and has to be put back for the tests that follow.
    current_path(folder.Path().parent_path());
    scene = Read(FromUtf8((folder.Path().filename() / "model.wrl").native()));
    EXPECT_TRUE(fileIsSameFile(GetMaterial().GetDiffuseMaps()->GetBitmapPath(scene.Get()), picture));
    current_path(before);
}

TEST_F(Vrml97, InflatesAndTellsOfDamage) {
    std::ifstream in(SourceFolder() / "fuzz/formats/formatpack/vrml/samples/Vrml97Io/compressed", std::ios::binary);
    const std::string packed{std::istreambuf_iterator<char>(in), {}};
    ASSERT_TRUE(ReadText(packed));
    const int64_t faces = scene->GetFaceNbr();
    // Gzip data may consist of several members in a row, and a reader that stops after the first
    // would find only half the faces.
    ASSERT_TRUE(ReadText(packed + packed));
    EXPECT_EQ(scene->GetFaceNbr(), 2 * faces);
    // A gzip member ends with eight bytes of checksum and size, so the cut leaves the packed text
    // whole and is noticed only by checking the end.
    EXPECT_FALSE(ReadText(packed.substr(0, packed.size() - 3)));
    EXPECT_THAT(GetLog(), HasSubstr("compressed data is damaged"));

    std::ifstream older(SourceFolder() / "fuzz/formats/formatpack/vrml/samples/VrmlIo/compressed", std::ios::binary);
    ASSERT_TRUE(ReadText({std::istreambuf_iterator<char>(older), {}}, "model.wrl.gz")) << GetLog();
    EXPECT_EQ(scene->GetFaceNbr(), 6);
}

TEST_F(Vrml97, StopsInflatingAFileThatHasNoEnd) {
    // One block of fixed codes: a blank, and then "258 more of the same" in 13 bits, again and again.
    std::string packed("\x1F\x8B\x08\0\0\0\0\0\0\x03", 10);
    int bitCount = 0;
    // Deflate fills each byte from its lowest bit. The shift binds weaker than %, so a bit goes to
    // place bitCount % 8, and a new byte is begun whenever that is 0.
    const auto addBits = [&](std::string_view bits) {
        for (const char bit : bits) {
            if (bitCount % 8 == 0) packed += '\0';
            packed.back() |= char((bit - '0') << bitCount++ % 8);
        }
    };
    // 1 marks the last block, 10 the fixed codes with the low bit first, and 01010000 is the
    // blank.
    addBits("11001010000");
    // 400000 * 13 bits are 650000 bytes, which would inflate to about 103 million. The block has
    // no end code either.
    for (int i = 0; i < 400000; i++) addBits("1100010100000");
    EXPECT_FALSE(ReadText(packed));
    EXPECT_THAT(GetLog(), HasSubstr("far more than its size"));
}

TEST_F(Vrml97, ALastFaceWithoutEndKeepsItsValuesWhenTurned) {
    ASSERT_TRUE(
        ReadText(MakeSquare("ccw FALSE creaseAngle 1 texCoord TextureCoordinate { point [0 0, 1 0, 0.25 0.75, 0 1] }"
                            "normal Normal { vector [0 0 1, 0 1 0] } normalIndex [0 0 0 -1 1 0 0]")));
    // Turning a face reverses its corners, and everything stored by corner has to go along. The
    // second face 2 3 0 becomes 0 3 2, so its texture points are 0 0, 0 1 and 0.25 0.75, with v
    // stored as 1 - v. Its normal indices 1 0 0 become 0 0 1, which puts the normal 0 1 0 at the
    // last corner.
    EXPECT_EQ(GetFaces(GetObject()), (TinyFaces{{2, 1, 0}, {0, 3, 2}}));
    EXPECT_EQ(GetUVs(GetObject(), 1), (Numbers{0, 1, 0, 0, 0.25, 0.25}));
    const CSpecNormalChannel* normals = GetObject().GetChannels()->GetSpecNormalChannel();
    ASSERT_TRUE(normals);
    EXPECT_EQ(normals->GetNormalVectorList()->ElementAt(normals->GetFaceList()->GetCorners(1)[2])->y, 1);
    EXPECT_EQ(GetObject().GetSmoothAngle(), 1);
}

TEST_F(Vrml97, ColorsGoByVertexOrByFace) {
    const std::string two = "color Color { color [1 0 0, 0 0 0] } ",
                      three = "color Color { color [1 0 0, 0 0 0, 0.2 0 0] } ";
    const struct {
        std::string fields;
        std::vector<int> reds;
        bool warns;
    } cases[] = {
        {two + "colorIndex [0 1 1 -1 1 0 0]", {255, 0, 0, 0, 255, 255}, false},
        {two + "colorIndex [0 1 1 -1 1]", {255, 0, 0}, true},
        {three, {255, 0, 51}, true},
        {two + "colorPerVertex FALSE", {255, 255, 255, 0, 0, 0}, false},
        {three + "colorPerVertex FALSE colorIndex [2 0]", {51, 51, 51, 255, 255, 255}, false},
        {three + "colorPerVertex FALSE", {}, true},
        {"normal Normal { vector [0 0 1, 0 0 1] } normalPerVertex FALSE", {}, true},
    };
    for (const auto& [fields, reds, warns] : cases) {
        ASSERT_TRUE(ReadText(MakeSquare(fields))) << fields;
        EXPECT_EQ(GetReds(), reds) << fields;
        EXPECT_EQ(!GetLog().empty(), warns) << fields;
    }
}

TEST_F(Vrml97, ShapesAreCalledAfterTheirTransform) {
    ASSERT_TRUE(ReadText(kHeader + "DEF Wheel Transform { children [ DEF Mesh Group { children" + kBox +
                         "} DEF Hub Transform { children DEF Inner" + kBox + "} ] } DEF Road Group { children" + kBox +
                         "} " + kBox));
    std::vector<std::string> names;
    for (const auto& [node, object] : WalkNodes(*scene, OBJECT_GEOMETRY)) names.push_back(ToUtf8(node->GetName()));
    // The nearest Transform wins over the names of groups and shapes below it, so neither Mesh nor
    // Inner shows up. Road is used because no Transform lies above that box, and the last box has
    // no name to take.
    EXPECT_THAT(names, testing::UnorderedElementsAre("Wheel", "Hub", "Road", testing::StartsWith("Polygonal object")));
}

TEST_F(Vrml97, ShowsTheColorOfWhatOnlyGlows) {
    ASSERT_TRUE(ReadText(kHeader + "Shape { geometry Box { } appearance Appearance { material Material { "
                                   "diffuseColor 0 0 0 emissiveColor 1 0 0 } } }"));
    EXPECT_EQ(GetMaterial().GetDiffuseColor(), CRGBColor(255, 0, 0));
}

TEST_F(Vrml97, ATextureWithoutCoordinatesLiesOverTheLongestSides) {
    ASSERT_TRUE(ReadText(kHeader + R"(Shape { appearance Appearance { texture ImageTexture { url "a.png" } }
        geometry IndexedFaceSet { coord Coordinate { point [0 5 1, 0 5 5, 0 7 5] } coordIndex [0 1 2] } })"));
    // The points extend 4 along z, 2 along y and 0 along x, so u runs along z and v along y. Both
    // are divided by the longer side to keep the picture's proportions: y = 7 gives 2 / 4 = 0.5.
    EXPECT_EQ(GetUVs(GetObject(), 0), (Numbers{0, 1, 1, 1, 1, 0.5}));
}

TEST_F(Vrml97, TakesTheFirstPictureThatIsThere) {
    const std::string there = ToUtf8(folder.Write("b.png", ""));
    const std::pair<std::string, std::string> cases[] = {
        {R"("http://example.org/a.png" "b.png" "c.png")", "b.png"},
        {R"("none.png" "c.png")", "none.png"},
        {R"("none.png" "file://)" + there + '"', there},
    };
    for (const auto& [urls, chosen] : cases) {
        ASSERT_TRUE(ReadText(kHeader + "Shape { geometry Box { } appearance Appearance { texture ImageTexture { url [" +
                             urls + "] } } }"));
        EXPECT_EQ(ToUtf8(GetMaterial().GetDiffuseMaps()->GetFileName()), chosen);
    }
}

TEST_F(Vrml97, OnlyGreyPicturesShowOtherColorsToo) {
    const std::string material = "material Material { } ";
    const struct {
        std::string picture, material;
        bool isTinted, hasVertexColors;
    } cases[] = {
        {MakePngHeader(0), material, true, true},    {MakePngHeader(4), material, true, true},
        {MakePngHeader(2), material, false, false},  {MakePngHeader(3), material, false, false},
        {MakePngHeader(6), material, false, false},  {MakeJpegHeader(1), material, true, true},
        {MakeJpegHeader(3), material, false, false}, {"GIF89a" + std::string(30, ' '), material, false, false},
        {MakePngHeader(0), "", false, true},         {MakePngHeader(2), "", false, false},
        {"", "material Material { } ", false, true}, // missing
    };
    for (const auto& [picture, material, isTinted, hasVertexColors] : cases) {
        if (picture.empty())
            std::filesystem::remove(ToUtf8(folder.File("a.png")));
        else
            folder.Write("a.png", picture);
        std::string text = MakeSquare("color Color { color [1 0 0, 0 0 0, 0 0 0, 0 0 0] }");
        // The appearance must go into the Shape, before the first "geometry", and not into the
        // face set that MakeSquare opens.
        text.insert(text.find("geometry"),
                    "appearance Appearance { " + material + "texture ImageTexture { url \"a.png\" } } ");
        ASSERT_TRUE(ReadText(text));
        EXPECT_EQ(GetMaterial().IsFlagSet(MATERIAL_UNTINTED), !isTinted) << picture << material;
        EXPECT_EQ(!GetReds().empty(), hasVertexColors) << picture << material;
    }
}

TEST_F(Vrml97, TellsOfShapesThatScriptsMake) {
    const std::string script = "DEF S Script { eventOut MFNode made url \"javascript:\" } ";
    // A warning is due only where a script can bring shapes into the scene: through the children
    // of a group, or the points of a Coordinate that a shape uses. Moving a group, texture points,
    // or an interpolator as the source don't count. A route inside a prototype matters once the
    // prototype is used, and an output may reach the script through IS.
    const std::pair<std::string, bool> cases[] = {
        {script + "DEF G Group { } ROUTE S.made TO G.addChildren", true},
        {script + "DEF G Transform { children" + kBox + "} ROUTE S.made TO G.set_translation", false},
        {script + "Shape { geometry IndexedFaceSet { coord DEF C Coordinate { } } } ROUTE S.made TO C.set_point", true},
        {script + "DEF C Coordinate { point [0 0 0, 1 0 0, 1 1 0] } ROUTE S.made TO C.set_point", false},
        {script + "DEF T TextureCoordinate { } ROUTE S.made TO T.point", false},
        {"DEF I CoordinateInterpolator { } DEF C Coordinate { } ROUTE I.value_changed TO C.point", false},
        {"PROTO P [] { DEF G Group { } " + script + "ROUTE S.made TO G.children }", false},
        {"PROTO P [] { DEF G Group { } " + script + "ROUTE S.made TO G.children } P { }", true},
        {"PROTO P [ eventOut MFNode out ] { Script { eventOut MFNode made IS out } } DEF S P { } DEF G Group { }"
         "ROUTE S.out TO G.children",
         true},
        {"DEF G Group { } Script { directOutput TRUE field SFNode g USE G url \"javascript: function initialize() { "
         "Browser.createVrmlFromURL(new MFString('a.wrl'), g, 'addChildren'); }\" }",
         true},
    };
    for (const auto& [text, isTold] : cases) {
        // The extra box keeps texts without a shape from failing as having no information.
        ASSERT_TRUE(ReadText(kHeader + kBox + text)) << text << GetLog();
        EXPECT_EQ(GetLog().find("Shapes that scripts make") != std::string::npos, isTold) << text;
    }
}

TEST_F(Vrml97, AppearanceBecomesAMaterial) {
    ASSERT_TRUE(ReadText(kHeader + R"(Shape { geometry Box { } appearance Appearance {
        material DEF Red Material { diffuseColor 1 0 0 transparency 0.5 }
        texture ImageTexture { url [ "asset:a.png" "b" ] repeatT FALSE }
        textureTransform TextureTransform {
            center 0.5 0.5 rotation 1.5707963 scale 3 4 translation 0.25 0.125 } } })"));
    EXPECT_EQ(GetMaterial().GetName(), L"Red");
    EXPECT_EQ(GetMaterial().GetDiffuseColor(), CRGBColor(255, 0, 0));
    EXPECT_EQ(GetMaterial().GetTransparencyFactor(), 0.5f);
    EXPECT_EQ(GetMaterial().GetSpecularFactor(), 0.2f);
    const CMaterialMap& map = *GetMaterial().GetDiffuseMaps();
    EXPECT_THAT(ToUtf8(map.GetFileName()), testing::AnyOf("a.png", "./a.png"));
    EXPECT_TRUE(map.IsFlagSet(MAP_NO_TILING_V) && !map.IsFlagSet(MAP_NO_TILING_U));
    C4x4TMatrix<float> matrix;
    map.GetMatrix(0, matrix);
    const C3DTPoint<float> origin(C3DTPoint<float>(0, 1, 0), matrix); // v points down
    const C3DTPoint<float> right(C3DTPoint<float>(1, 1, 0), matrix);
    // The corner 0 0 moves to 0.25 0.125, and relative to the center, which is added first, to
    // 0.75 0.625. The turn makes that -0.625 0.75, the scale -1.875 3, and taking the center off
    // again -2.375 2.5. As v points down, 1 - 2.5 = -1.5 is expected.
    EXPECT_NEAR(Distance(origin, C3DTPoint<float>(-2.375f, -1.5f, 0)), 0, 1e-5) << "moved, turned, then scaled";
    EXPECT_NEAR(Distance(right, C3DTPoint<float>(-2.375f, -5.5f, 0)), 0, 1e-5);
}
