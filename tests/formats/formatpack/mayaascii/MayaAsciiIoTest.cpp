/*
 * Saves a small mesh and a line as Maya ASCII and compares the whole file, so a change in spacing
 * or number format fails too.
 */
#include "tests/3dzor/scene/TinyScene.h"
#include "tests/formats/FormatTest.h"

using MayaAsciiIo = FormatTest;

TEST_F(MayaAsciiIo, WritesCommands) {
    const CRef<C3DScene> scene(C3DScene::Create());
    // A node name can't be allowed to end the quoted text or start a command, so other characters
    // become underscores, with one more in front of the digit.
    auto* node =
        AddNode(*scene, L"1\"; quit;", MakeMesh({{0, 0, 0}, {0.0000125, 0, 0}, {1, 1, 0}, {0, 1, 0}}, {{0, 1, 2, 3}}));
    Move(node, 0, 0, 2);
    auto* curve = new C3DCurve;
    curve->SetPointList(new C3DPointList);
    for (const float x : {0, 1}) curve->GetPointList()->Add({x, 0, 0});
    AddNode(*scene, L"Line", curve);
    ASSERT_TRUE(
        C3DIo(CFileNameSpec(folder.File("a.ma"), "MYAS"_4cc), FILE_PARSER_SILENT).Save(false, scene.Get(), nullptr));
    // The shift by 2 is already in the points. In the face a negative number is an edge walked
    // backwards, -1 - edge: the way from point 3 to 0 is edge 1, hence -2.
    EXPECT_EQ(folder.Read("a.ma"), R"(//Maya ASCII 2.0 scene
//Name : a.ma
//Write by Kalmivor.
requires maya "2.0";
currentUnit -l centimeter -a degree -t film;
createNode "mesh" -n "_1___quit_";
	setAttr -k off ".v";
	setAttr -s 4 ".vt";
	setAttr ".vt[0:3 ]" -type "float3"
		0 0 2 
		1.25e-05 0 2 
		1 1 2 
		0 1 2 ;
	setAttr -s 4 ".ed";
	setAttr ".ed[0:3 ]"
		0 1 0 0 3 0 1 2 0 2 3 0 ;
	setAttr -s 1 ".fc";
	setAttr ".fc[0:0 ]" -type "polyFaces"
		f 4 0 2 3 -2 ;
curve -n "Line" -d 1
	-p 0 0 0 
	-p 1 0 0 ;
// End of file a.ma
)");
}
