/*
 * Reads LightWave scene files that place the layers of two small object files, and checks the
 * tree, the motion and the warnings. The constructor writes the objects into the test's folder
 * first, because the scenes refer to them by path. Channel builds the text of one motion curve,
 * and GetPlace tells where a node takes the point 1,0,0 at a frame. Places are printed times 100.
 */
#include "3dzor/scene/settings/3DPreferences.h"
#include "tests/formats/formatpack/iff/IffTest.h"
#include "zortools/foundation/text/UserTexts.h"

using namespace iff;
using testing::AllOf;
using testing::HasSubstr;

namespace {

class LightwaveScene : public iff::Test {
protected:
    LightwaveScene() {
        const auto layer = [](unsigned number, const char* name, unsigned parent) {
            return Chunk("LAYR", U2s({number, 0}) + F4({0, 0, 0}) + S0(name) + U2(parent)) + kPoints +
                   Chunk("POLS", "FACE" + U2s({3, 1, 2, 3}));
        };
        const std::string tags = Chunk("TAGS", S0("Steel"));
        folder.Write("Objects/Robot.lwo", Form("LWO2", tags + layer(0, "Body", 0xFFFF) + layer(1, "Head", 0)));
        folder.Write("Library/Parts/Bolt.lwo", Form("LWO2", layer(0, "", 0xFFFF)));
    }

    // A key is a value and a time in seconds, followed by the kind of curve and the tension, here
    // 0.5.
    static std::string Channel(int number, std::initializer_list<const char*> keys) {
        std::string text = "Channel " + std::to_string(number) + "\n{ Envelope\n 1\n";
        for (const char* key : keys) text += "  Key " + std::string(key) + " 0 0.5 0 0 0 0 0\n";
        return text + "  Behaviors 1 1\n}\n";
    }
    static std::string GetPlace(const C3DSceneNode* node, int frame) {
        C4x4TMatrix<float> matrix;
        node->GetNodeTM(frame, matrix);
        const C3DTPoint<float> point({1, 0, 0}, matrix);
        return InWords({point.x, point.y, point.z});
    }
};

}

TEST_F(LightwaveScene, ItemsGoBelowTheirParents) {
    // The cases vary version, line ends, case and slashes. Layers count from 1, so LoadObjectLayer
    // 2 is Head. Without numbers of their own, objects count from 10000000 in the order of
    // loading: in the third case 10000001 is Rig, which comes after its child. Idle and the light
    // carry no mesh and vanish, two objects that name each other as parent are parted, and what
    // stands inside a plug-in block isn't loaded.
    const std::pair<const char*, const char*> cases[] = {
        {"LWSC\n5\nLoadObjectLayer 1 10000000 objects/robot.LWO", "Body (Robot)"},
        {"LWSC\r2\rLoadObject X:Objects\\Robot.lwo\rShowObject 7 1\r",
         "Robot.lwo(Body (Robot)(Body (Robot) Head (Robot)(Head (Robot))))"},
        {"LWSC 3\r\nLoadObjectLayer 2 Objects/Robot.lwo\r\nParentItem 10000001\r\nAddNullObject Rig\r\nAddNullObject "
         "Idle",
         "rig(Head (Robot))"},
        {"LWSC 4\nAddNullObject 10000007 Rig\nAddBone 40010007\nBoneName Neck\nParentItem 10000007\n"
         "LoadObjectLayer 2 10000001 Objects/Robot.lwo\nParentItem 40010007\nAddLight 20000000\nParentItem 10000007",
         "rig(neck(Head (Robot)))"},
        {"LWSC 4\nLoadObjectLayer 1 10000000 Objects/Robot.lwo\nParentItem 10000001\n"
         "LoadObjectLayer 1 10000001 Objects/Robot.lwo\nParentItem 10000000",
         "Body (Robot)(Body (Robot))"},
        {"LWSC 3\nEndPlugin\nPlugin X\nLoadObject Objects/Robot.lwo\nEndPlugin\nLoadObject Parts/Bolt.lwo", "Bolt"},
    };
    // Bolt.lwo is found through this path alone. The preferences are shared by the whole program,
    // so they are emptied again at the end.
    C3DPreferences::Get3DPreferences().SetLWPaths({L"../Library"});
    for (const auto& [text, outline] : cases) {
        const auto scene = ReadPlain("Scenes/a.lws", text);
        ASSERT_TRUE(scene) << text;
        EXPECT_EQ(Outline(*scene), outline);
        EXPECT_EQ(GetWarnings(), "");
    }
    C3DPreferences::Get3DPreferences().SetLWPaths({});
}

TEST_F(LightwaveScene, HiddenItemsHideTheirMeshes) {
    for (const char* item : {"LoadObject Objects/Robot.lwo", "LoadObjectLayer 1 Objects/Robot.lwo"}) {
        const auto scene = ReadPlain("a.lws", std::string("LWSC 2\n") + item + "\nShowObject 0 7\n");
        ASSERT_TRUE(scene) << item;
        EXPECT_TRUE(FindNode(*scene, L"Body (Robot)")->IsFlagSet(NODE_HIDDEN)) << item;
    }
}

TEST_F(LightwaveScene, EachChannelKeepsItsCourse) {
    // Channels 0 to 2 move, 3 to 5 turn and 6 to 8 scale. Channel 2 follows AddCamera and belongs
    // to the camera, so its 9 must not reach the object.
    const auto scene = ReadPlain(
        "a.lws",
        "LWSC 5\nFramesPerSecond 30\nLoadObjectLayer 1 10000000 Objects/Robot.lwo\nObjectMotion\nNumChannels 9\n" +
            Channel(0, {"0 0", "4 2"}) + Channel(1, {"1 0", "3 0.999"}) + Channel(3, {"1.5707963 0"}) +
            Channel(4, {"0 1"}) + Channel(6, {"2 1"}) + "AddCamera 30000000\n" + Channel(2, {"9 0"}));
    ASSERT_TRUE(scene);
    const C3DSceneNode* node = FindNode(*scene, L"Body (Robot)");
    // A heading of a quarter turn takes x to -z.
    EXPECT_EQ(GetPlace(node, 0), "0,100,-200");
    // The time 0.999 is frame 29.97 and is cut to 29, so y has already arrived at 3 there. The x
    // curve runs from 0 to 4 in 60 frames and stands at 4 * 29 / 60 = 1.93.
    EXPECT_EQ(GetPlace(node, 29), "193,300,-200");
    EXPECT_EQ(GetPlace(node, 60), "400,300,-200");
    EXPECT_EQ(node->GetKey(29, KEY_AT, kTranslationKey)->GetKeyCurve()->tension, 0.5f);
    EXPECT_TRUE(scene->GetMaterialByName(L"Steel"));
    EXPECT_EQ(scene->GetCompanionFiles(), C3DIo::GetCompanionFiles(folder.File("a.lws")));
    EXPECT_EQ(scene->GetCompanionFiles().size(), 1u);
}

TEST_F(LightwaveScene, TellsWhatItLeavesOut) {
    // Gone.lwo can't be loaded, yet it keeps its number 1 and its motion. The layer below it
    // therefore moves by 5, and the point 1,0,0 arrives at 6,0,0.
    const auto scene =
        ReadPlain("a.lws", "LWSC 2\nLoadObject a.lws\nLoadObject Gone.lwo\n" + Channel(0, {"5 0"}) +
                               "LoadObjectLayer 3 Objects/Robot.lwo\nLoadObjectLayer 1 Objects/Robot.lwo\n"
                               "ParentItem 1\nPivotPosition 0 1 0\nObjectMotion (unnamed)\n9\n");
    ASSERT_TRUE(scene);
    EXPECT_EQ(GetPlace(FindNode(*scene, L"Body (Robot)"), 0), "600,0,0");
    EXPECT_THAT(GetWarnings(), AllOf(HasSubstr("a.lws can't be read"), HasSubstr("Gone.lwo was not found"),
                                     HasSubstr("layer 3"), HasSubstr("pivot of Body"), HasSubstr("old scenes")));
}

TEST_F(LightwaveScene, CopesWithALongChainOfParents) {
    // Each object names the next one as its parent, and the last names one that doesn't exist.
    // Code that calls itself once per level could run out of stack at this depth.
    std::string text = "LWSC 4\n";
    for (int i = 0; i < 20000; i++) {
        const std::string id = ToUtf8(FormatString(L"%x", 0x10000000 + i)),
                          next = ToUtf8(FormatString(L"%x", 0x10000001 + i));
        text += "LoadObjectLayer 1 " + id + " Objects/Robot.lwo\nParentItem " + next + "\n";
    }
    const auto scene = Read(folder.Write("a.lws", text));
    ASSERT_TRUE(scene);
    EXPECT_EQ(scene->GetFaceNbr(), 20000);
}
