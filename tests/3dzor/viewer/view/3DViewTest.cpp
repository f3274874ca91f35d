/*
 * Checks how models look in the view, at three depths. Some tests read an .obj text, render it to
 * a bitmap without a window and reduce the picture to four letters, one for each quarter. Others
 * look at the vertices and placings that CDrawSceneMaker prepares, or at what the renderer sends.
 * The last ones operate C3DViewWidget with mouse and keys and compare pictures of it, each taken
 * after IsUpToDate says that drawing is done.
 */
#include "3dzor/viewer/view/3DView.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/3DZor.h"
#include "3dzor/scene/io/3DIo.h"
#include "3dzor/scene/objects/Patch.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "3dzor/viewer/render/DrawSceneMaker.h"
#include "3dzor/viewer/view/3DViewWidget.h"
#include "bitmapzor/dialogs/display/QtImage.h"
#include "bitmapzor/image/BitmapZor.h"
#include "bitmapzor/image/pixels/Bitmap.h"
#include "tests/TemporaryFolder.h"
#include "tests/windows/Driver.h"

#include <gtest/gtest.h>

#include <set>

namespace {

constexpr int kSide = 100;
// Just the points; the tests append the faces. Points in .obj files count from 1, so those that a
// test adds start at 5.
const std::string kSquare = "v 0 0 0\nv 1 0 0\nv 1 1 0\nv 0 1 0\n";

/// "r", "g", "b" for a strong component, "w" for the background, "k" for what is dark and "-" for grey.
char Classify(QColor color) {
    // A component is strong if it exceeds both others by more than 30. A mixture such as 200, 200,
    // 0 has none and passes for grey, as its red is not below 125.
    const int r = color.red(), g = color.green(), b = color.blue();
    if (color == Qt::white) return 'w';
    if (r > std::max(g, b) + 30) return 'r';
    if (g > std::max(r, b) + 30) return 'g';
    if (b > std::max(r, g) + 30) return 'b';
    return r < 125 ? 'k' : '-';
}

class ViewTest : public testing::Test {
protected:
    ViewTest() {
        InitBitmapZor(0);
        Init3DZor(0);
    }
    ~ViewTest() override {
        Close3DZor(0);
        CloseBitmapZor(0);
    }

    CRef<C3DScene> Read(const std::string& text) {
        // Each call writes the same file anew. Materials have to be in model.mtl before the call,
        // as the reader looks them up while loading.
        folder.Write("model.obj", "mtllib model.mtl\n" + text);
        C3DIo io(CFileNameSpec(folder.File("model.obj"), 0), FILE_PARSER_LOADING | FILE_PARSER_SILENT);
        return CRef(io.Read(false, nullptr));
    }
    /// From the front, on white.
    static QImage Draw(C3DScene& scene, bool edges = false) {
        C3DView view;
        EXPECT_EQ(view.CreateMemoryRendering(kSide, kSide, 32), 1);
        // Only the matrix is taken from these settings, and it has its initial value, which is the
        // view from the front.
        view.SetViewSettings({.fields = GL_VIEW_MATRIX});
        view.SetBackgroundColor(255, 255, 255);
        view.ShowEdges(edges);
        view.SetScene(&scene, true);
        view.UpdateView();
        const CRef<Bitmap> picture(view.CreateBitmapFromScene());
        // If no bitmap comes back, the picture is empty instead of a null pointer being followed.
        return picture ? ToQImage(*picture) : QImage();
    }
    /// What lies at the upper left, upper right, lower left and lower right.
    static std::string Quarters(const QImage& picture) {
        std::string seen;
        // Samples at 20 and 80 of 100 pixels, well away from the middle, where the quarters of a
        // texture meet.
        for (const int y : {kSide / 5, kSide * 4 / 5})
            for (const int x : {kSide / 5, kSide * 4 / 5}) seen += Classify(picture.pixelColor(x, y));
        return seen;
    }

    TemporaryFolder folder;
};

}

TEST_F(ViewTest, ShowsMaterialsTexturesAndColoursWhereTheyBelong) {
    QImage texture(16, 16, QImage::Format_ARGB32);
    // Red and green above, blue and a hole below, so a texture that is upside down, mirrored or
    // turned gives other letters than "rgbw".
    for (int y = 0; y < 16; y++)
        for (int x = 0; x < 16; x++)
            texture.setPixelColor(x, y, y < 8 ? (x < 8 ? Qt::red : Qt::green) : (x < 8 ? Qt::blue : Qt::transparent));
    ASSERT_TRUE(texture.save((folder.Path() / "picture.png").c_str()));
    // Only "picture" takes its opacity from the file. In "dim" the transparent quarter is drawn as
    // the black it is made of, while the other quarters stay strong in spite of the dark Kd.
    folder.Write("model.mtl",
                 "newmtl red\nKd 1 0 0\nnewmtl picture\nKd 1 1 1\nmap_Kd picture.png\nmap_d picture.png\n"
                 "newmtl lost\nKd 0 1 0\nmap_Kd nowhere.png\nnewmtl dim\nKd 0.1 0.1 0.1\nmap_Kd picture.png\n");
    // The coordinate 0, 0 belongs to the lower left corner, so the picture stands upright on the
    // square.
    const std::string mapped = kSquare + "vt 0 0\nvt 1 0\nvt 1 1\nvt 0 1\n";
    // Points with six numbers carry a colour, here blue below and red above. The concave face runs
    // through 6, 5 and 7 round the upper right quarter, which has to stay background. The last
    // normal points down and away from the viewer's light, so the face turns dark.
    const struct {
        const char* name;
        std::string text;
        const char* quarters;
    } cases[] = {
        {"no material", kSquare + "f 1 2 3 4\n", "----"},
        {"seen from behind", kSquare + "usemtl red\nf 4 3 2 1\n", "rrrr"},
        {"texture with a hole", mapped + "usemtl picture\nf 1/1 2/2 3/3 4/4\n", "rgbw"},
        {"texture of a dark, opaque material", mapped + "usemtl dim\nf 1/1 2/2 3/3 4/4\n", "rgbk"},
        {"missing texture", mapped + "usemtl lost\nf 1/1 2/2 3/3 4/4\n", "gggg"},
        {"vertex colours", "v 0 0 0 0 0 1\nv 1 0 0 0 0 1\nv 1 1 0 1 0 0\nv 0 1 0 1 0 0\nf 1 2 3 4\n", "rrbb"},
        {"concave face", kSquare + "v 0.5 0.5 0\nv 1 0.5 0\nv 0.5 1 0\nf 1 2 6 5 7 4\n", "-w--"},
        {"normals that shun the light", kSquare + "vn -0.5 -1 0.05\nf 1//1 2//1 3//1 4//1\n", "kkkk"},
    };
    for (const auto& c : cases) EXPECT_EQ(Quarters(Draw(*Read(c.text))), c.quarters) << c.name;

    const CRef<C3DScene> painted = Read("v 0 0 0 0 0 1\nv 1 0 0 0 0 1\nv 1 1 0 1 0 0\nv 0 1 0 1 0 0\nf 1 2 3 4\n");
    C3DGeomObject& mesh = *painted->GetChildNode()->GetGeomObject();
    float factor;
    // Keeps the channel and sets its factor to 0, so the colours are still there but have no
    // effect.
    mesh.SetGlobalVCChannel(mesh.GetGlobalVCChannel(factor), 0);
    EXPECT_EQ(Quarters(Draw(*painted)), "----") << "colours that are turned off";

    // This square has no texture coordinates and lies round the origin, because the planar
    // projection derives them from the positions.
    const CRef<C3DScene> projected =
        Read("v -.5 -.5 0\nv .5 -.5 0\nv .5 .5 0\nv -.5 .5 0\nusemtl picture\nf 1 2 3 4\n");
    CMaterialMap& map = *projected->GetMaterialByName(L"picture")->GetDiffuseMaps();
    map.SetProjection(PROJECTION_PLANAR);
    map.SetAxis(MAP_AXIS_Z);
    C3DSceneNode& node = *projected->GetChildNode();
    auto* const patch = new C3DPatch;
    // Share takes a reference and Detach hands it to the patch, so the lists live on when
    // SetObject replaces the mesh that held them. They have to be fetched before that.
    patch->SetPointList(CRef<C3DPointList>::Share(node.GetGeomObject()->GetPointList()).Detach());
    patch->SetFaceList(CRef<C3DFaceList>::Share(node.GetGeomObject()->GetFaceList()).Detach());
    node.SetObject(patch);
    EXPECT_EQ(Quarters(Draw(*projected)), "rgbw") << "a texture that is projected on a patch";
}

TEST_F(ViewTest, FacesWithoutNormalsAreSmoothBesideOthersThatHaveSome) {
    // The first triangle names normals, the second does not. Its own must then be computed, not
    // left at zero.
    const CRef<C3DScene> scene = Read(kSquare + "vn 0 0 1\nf 1//1 2//1 3//1\nf 1 3 4\n");
    const auto drawn = CDrawSceneMaker().Make(*scene);
    ASSERT_EQ(drawn->vertices.size(), 6u);
    // The shift drops the two upper bits, which are marks; the rest is the normal.
    for (const CDrawScene::Vertex& vertex : drawn->vertices) EXPECT_NE(vertex.normalAndMarks << 2, 0u);
}

TEST_F(ViewTest, FacesWithoutColoursHaveThatOfTheirMaterial) {
    folder.Write("model.mtl", "newmtl red\nKd 1 0 0\n");
    const CRef<C3DScene> scene =
        Read("v 0 0 0 0 0 1\nv 1 0 0 0 0 1\nv 1 1 0 0 0 1\nv 0 1 0 0 0 1\nusemtl red\nf 1 2 3\nf 1 3 4\n");
    // Empties the second face in the colour channel alone. The mesh keeps both faces, but one of
    // them has no colours now.
    CFace face;
    scene->GetChildNode()->GetGeomObject()->GetChannelByIndex(0, CHANNEL_VC)->GetFaceList()->GetFace(1, face);
    face.SetSize(0);
    face.SetFlags(FACE_SKIPPED);
    const auto drawn = CDrawSceneMaker().Make(*scene);
    ASSERT_EQ(drawn->vertices.size(), 6u);
    // Each triangle has three vertices of its own, so 0 belongs to the first and 3 to the second.
    // The first shows its blue, the second the red of the material.
    EXPECT_EQ(CRGBColor(drawn->vertices[0].color, 4), CRGBColor(0, 0, 255));
    EXPECT_EQ(CRGBColor(drawn->vertices[3].color, 4), CRGBColor(255, 0, 0));

    // Where no face of a mesh has colours, these would darken the material's.
    const CRef<C3DScene> plain = Read("v 0 0 0\nv 1 0 0\nv 1 1 0\nusemtl red\nf 1 2 3\n");
    // White leaves the material's colour as it is when the two are multiplied.
    EXPECT_EQ(CRGBColor(CDrawSceneMaker().Make(*plain)->vertices[0].color, 4), CRGBColor(255, 255, 255));
}

TEST_F(ViewTest, MapCoordinatesKeepTheirDecimals) {
    // Near 4500000 neighbouring floats are 0.5 apart, so steps of 0.1 would vanish if these
    // positions were simply turned into floats.
    const CRef<C3DScene> scene = Read("v 4500000.1 5400000 0\nv 4500000.2 5400000 0\nv 4500000 5400000.1 0\nf 1 2 3\n");
    const auto drawn = CDrawSceneMaker().Make(*scene);
    ASSERT_EQ(drawn->vertices.size(), 3u);
    EXPECT_NEAR(drawn->vertices[1].position[0] - drawn->vertices[0].position[0], 0.1, 1e-6);
    EXPECT_NEAR(drawn->vertices[2].position[1] - drawn->vertices[0].position[1], 0.1, 1e-6);
}

TEST_F(ViewTest, PlacesInstancesAndTintsWhatIsLeftOut) {
    const CRef<C3DScene> scene = Read(kSquare + "f 1 2 3 4\n");
    C3DSceneNode* const first = WalkNodes(*scene, OBJECT_POLYGON).begin()->node;
    // COPY_INSTANCE gives a node that shares the mesh of the first one, 0 one with a mesh of its
    // own. The offset puts the square into one cell of a grid of two by two.
    const auto addCopy = [&](int flags, float x, float y) {
        C3DSceneNode* const node = C3DSceneNode::Create();
        node->SetObject(first->GetBaseObject()->Copy(flags));
        node->CreateKey<C3DTranslateKey>(0, kTranslationKey).SetVector({x, y, 0});
        scene->AddNode(nullptr, node);
        return node;
    };
    addCopy(COPY_INSTANCE, 1, 1);
    // The flag is kept in the face list, so this node needs its own mesh; with an instance the
    // first square would be tinted as well.
    addCopy(0, 1, 0)->GetGeomObject()->GetFaceList()->SetFacesFlags(FACE_LEFT_OUT, true);
    // The first square lies at the lower left, the instance at the upper right and the one left
    // out, in blue, at the lower right.
    EXPECT_EQ(Quarters(Draw(*scene)), "w--b");
    first->SetFlag(NODE_HIDDEN, true);
    // The new node is visible although it copies the object of a hidden one, since NODE_HIDDEN
    // belongs to the node.
    addCopy(0, 0, 1);
    EXPECT_EQ(Quarters(Draw(*scene)), "--wb");

    CDrawSceneMaker maker;
    // Of the three visible nodes only the instance counts as a placing; the two with meshes of
    // their own do not.
    EXPECT_EQ(maker.Make(*scene)->placings.size(), 1u);
    maker.ShowHidden(true);
    EXPECT_EQ(maker.Make(*scene)->placings.size(), 2u) << "the hidden node and its copy";
}

TEST_F(ViewTest, DrawsTheEdgesOfFacesButNotOfTheirTriangles) {
    const auto countDark = [&](const char* faces) {
        const QImage picture = Draw(*Read(kSquare + faces), true);
        int count = 0;
        // Goes along the middle row from 20 to 79 and counts the pixels that are clearly darker
        // than the first. The diagonal from point 1 to point 3 crosses this row; as an edge
        // between two faces it must show, inside a single face it must not.
        for (int x = kSide / 5; x < kSide * 4 / 5; x++)
            count += picture.pixelColor(x, kSide / 2).red() < picture.pixelColor(kSide / 5, kSide / 2).red() - 30;
        return count;
    };
    EXPECT_EQ(countDark("f 1 2 3 4\n"), 0);
    EXPECT_GT(countDark("f 1 2 3\nf 1 3 4\n"), 0);
}

TEST_F(ViewTest, AModelStandsAsItsFormatHasIt) {
    // An L in the plane of x and z. With z up it faces the viewer and leaves the upper right
    // quarter empty.
    const CRef<C3DScene> scene = Read("v 0 0 0\nv 1 0 0\nv 1 0 0.5\nv 0.5 0 0.5\nv 0.5 0 1\nv 0 0 1\nf 1 2 3 4 5 6\n");
    EXPECT_EQ(Quarters(Draw(*scene)), "wwww") << "with y up it lies flat";
    // Nothing is read again: the ending of the name alone decides which axis points up.
    scene->SetFilename({L"model.3ds", 0});
    EXPECT_EQ(Quarters(Draw(*scene)), "-w--");
}

TEST_F(ViewTest, TurningSendsNoMeshAgain) {
    const std::unique_ptr<CRenderer> renderer = CRenderer::Create();
    ASSERT_TRUE(renderer);
    CViewFrame frame;
    frame.scene = CDrawSceneMaker().Make(*Read(kSquare + "f 1 2 3 4\n"));
    frame.size = {kSide, kSide};
    const QImage first = renderer->Draw(frame);
    frame.camera.Turn(0.5, 0);
    // Makes sure that a second picture was really drawn, without which the count of bytes would
    // prove nothing.
    EXPECT_NE(renderer->Draw(frame), first);
    // The square is two triangles with six vertices. Sending them for both pictures would give
    // twice as many bytes.
    EXPECT_EQ(renderer->GetSentBytes(), 6 * sizeof(CDrawScene::Vertex));
}

TEST_F(ViewTest, TheWindowMergesChangesAndFollowsTheMouse) {
    const auto drawn = CDrawSceneMaker().Make(*Read(kSquare + "f 1 2 3 4\n"));
    C3DViewWidget view;
    Show(view);
    std::vector<int> asked;
    // The view is given a function that makes the scene, not the scene. Of five requests in a row
    // only the last is carried out, and asked notes which ones were.
    for (int i = 0; i < 5; i++) view.ShowScene([&, i] { return asked.push_back(i), drawn; });
    const auto look = [&] {
        EXPECT_TRUE(WaitFor([&] { return view.IsUpToDate(); }));
        return view.grab().toImage();
    };
    const QImage fitted = look();
    // Can be checked only after look has waited, as ShowScene does not call the function at once.
    EXPECT_EQ(asked, std::vector{4});

    TurnWheel(&view, -3);
    EXPECT_NE(look(), fitted);
    Drag(&view, {100, 100}, {200, 150}, Qt::ShiftModifier);
    view.Fit();
    // Fit resets zoom and position but keeps the direction, so after it only a turn can still be
    // seen. The drag without Shift below does turn.
    EXPECT_EQ(look(), fitted) << "neither zooming nor panning turns";
    Drag(&view, {100, 100}, {200, 150});
    view.Fit();
    EXPECT_NE(look(), fitted);
}

TEST_F(ViewTest, AModelWithoutFacesSaysSo) {
    C3DViewWidget view;
    Show(view);
    const auto look = [&](const std::shared_ptr<const CDrawScene>& drawn) {
        view.ShowScene([drawn] { return drawn; });
        EXPECT_TRUE(WaitFor([&] { return view.IsUpToDate(); }));
        return view.grab().toImage();
    };
    const auto square = CDrawSceneMaker().Make(*Read(kSquare + "f 1 2 3 4\n"));
    const QImage text = look(std::make_shared<CDrawScene>());
    std::set<QRgb> colors; // along a line, which is plain where there is only a background
    for (int x = 0; x < text.width(); ++x) colors.insert(text.pixel(x, text.height() / 2));
    EXPECT_GT(colors.size(), 1u);
    // Comes after a scene without faces, so there was nothing to fit before. If the view had kept
    // that state, the Fit below would change the picture.
    const QImage fitted = look(square);
    view.Fit();
    EXPECT_EQ(look(square), fitted) << "the first faces are to be fitted";
}

TEST_F(ViewTest, OppositeKeysUndoEachOtherAndOnlyPlainArrowsTurn) {
    const auto drawn = CDrawSceneMaker().Make(*Read(kSquare + "f 1 2 3 4\n"));
    C3DViewWidget view;
    Show(view);
    // Keys go to the widget that has the focus.
    view.setFocus();
    view.ShowScene([&] { return drawn; });
    const auto look = [&] {
        EXPECT_TRUE(WaitFor([&] { return view.IsUpToDate(); }));
        return view.grab().toImage();
    };
    const QImage fitted = look();
    // In each row the second key takes back the first. The last column tells whether the pair
    // turns the model, which Fit does not undo.
    const struct {
        Qt::Key forth, back;
        Qt::KeyboardModifier modifier;
        bool turns;
    } cases[] = {{Qt::Key_Plus, Qt::Key_Minus, Qt::NoModifier, false},
                 {Qt::Key_Left, Qt::Key_Right, Qt::ShiftModifier, false},
                 {Qt::Key_Up, Qt::Key_Down, Qt::ShiftModifier, false},
                 {Qt::Key_Left, Qt::Key_Right, Qt::NoModifier, true},
                 {Qt::Key_Up, Qt::Key_Down, Qt::NoModifier, true}};
    for (const auto& [forth, back, modifier, turns] : cases) {
        SCOPED_TRACE(testing::Message() << "key " << int(forth) << ", modifier " << int(modifier));
        PressKey(forth, modifier);
        EXPECT_NE(look(), fitted);
        if (!turns) {
            PressKey(back, modifier);
            EXPECT_EQ(look(), fitted);
            // Pressed once more, so that Fit has something to take back.
            PressKey(forth, modifier);
        }
        view.Fit();
        // After Fit a difference may remain only if the key turned the model.
        EXPECT_EQ(look() != fitted, turns);
        if (turns) PressKey(back, modifier);
        view.Fit();
        // Each case ends with the first picture, which the next one starts from.
        EXPECT_EQ(look(), fitted);
    }
}
