/*
 * Saves scenes as skp files and reads those back, either into model to inspect what was written or
 * into a new scene to compare trees and positions. Many tests start from a model instead: they
 * fill it, turn it into a scene with ReadModel, empty it with model = {} and call Write, so that
 * whatever model holds afterwards came from the written file. Indices and references taken before
 * that reset no longer describe the model, which is why names, lines and materials to compare are
 * copied first.
 */
#include "tests/formats/sketchport/SkpTest.h"
#include "tests/zortools/foundation/Streams.h"

using testing::HasSubstr;

namespace {

class SkpWriterTest : public SkpTest {
protected:
    C3DSceneNode* AddNode(const wchar_t* name, C3DBaseObject* object, C3DSceneNode* parent = nullptr, double x = 0) {
        auto* node = new C3DSceneNode;
        node->SetName(name);
        node->SetObject(object);
        C4x4TMatrix<float> matrix;
        matrix.SetTranslation(x, 0, 0);
        // The matrix is relative to the parent, so offsets add up along a chain of nodes.
        node->AddKey(0, C3DMatrixKey(matrix));
        scene->AddNode(parent, node);
        return node;
    }
    // The side is 1 here, not the 10 of the model maker's squares; y moves the points themselves
    // and leaves the node's matrix alone.
    C3DObject* MakeSquare(float y = 0) {
        auto* object = new C3DObject;
        object->Init(4, 1, 4);
        std::ranges::copy(std::array<C3DTPoint<float>, 4>{{{0, y, 0}, {1, y, 0}, {1, y + 1, 0}, {0, y + 1, 0}}},
                          object->GetPointList()->GetPoints().begin());
        CFace face;
        // The face is a handle onto the list, so setting its corners changes the object without
        // putting it back.
        object->GetFaceList()->GetFace(0, face);
        face.SetQuadrangle(0, 1, 2, 3);
        return object;
    }
    /// Into "out.skp", and from there into `model`.
    bool Write() {
        C3DIo io(CFileNameSpec(folder.File("out.skp"), 0), FILE_PARSER_SILENT);
        return io.Save(false, scene.Get(), &options) &&
               skp::ReadModel(folder.Read("out.skp"), model).outcome == skp::ReadResult::DONE;
    }

    /// The edges of `model` that are drawn.
    auto GetLines() const {
        // Ordering the two ends makes an edge equal to its reverse, and the set merges edges with
        // the same ends. Layers are not looked at, so an edge hidden only by its layer still
        // counts.
        std::set<std::pair<skp::Vector, skp::Vector>> lines;
        for (const skp::Edge& edge : model.edges)
            if (!edge.smooth && !edge.hidden)
                lines.insert(std::minmax(model.vertices[edge.start], model.vertices[edge.end]));
        return lines;
    }

    CRef<C3DScene> scene{C3DScene::Create()};
    // Without this flag hidden nodes would not be exported, and several tests expect them back.
    CSceneExportOptions options{EXPORT_HIDDEN_OBJECTS};
};

}

TEST_F(SkpWriterTest, OnlyFacesOfTheModelItselfStandInNoGroup) {
    // Even an offset of 0.004 needs a placement, so this square has to become a group despite its
    // name.
    AddNode(L"Default", MakeSquare(), nullptr, 0.004);
    // This is the one square that can lie loose in the model: it is shown, not moved, and has the
    // name the reader gives to loose faces.
    AddNode(L"Default", MakeSquare(9));
    AddNode(L"Plain", MakeSquare(7));
    AddNode(L"Hidden", MakeSquare(5))->SetFlag(NODE_HIDDEN, true);
    AddNode(L"Moved", MakeSquare(), nullptr, 0.01)->SetFlag(NODE_HIDDEN, true);
    auto* dot = new C3DCurve;
    dot->SetPointList(new C3DPointList);
    dot->GetPointList()->SetSize(1);
    // The camera and the one-point curve are not written, but their offsets must still reach the
    // child: 3 + 4 + 5 = 12.
    AddNode(L"Child", MakeSquare(), AddNode(L"Dot", dot, AddNode(L"Camera", new C3DCamera, nullptr, 3), 4), 5);
    ASSERT_TRUE(Write());

    EXPECT_EQ(top.faces.size(), 1u);
    EXPECT_EQ(model.layers.at(model.firstLayer).name, L"Default");
    EXPECT_THAT(Warnings(options), HasSubstr("lights left out: 1"));

    const CRef<C3DScene> back = Read(folder.File("out.skp"));
    ASSERT_EQ(Tree(*back), "Child, Default, Default, ~Hidden, ~Moved, Plain");
    EXPECT_EQ(PointInWorld(*Meshes(*back)[0], 0).x, 12);
    EXPECT_EQ(PointInWorld(*Meshes(*back)[2], 0).x, 0.004f);
}

TEST_F(SkpWriterTest, ComponentsAndCopiedGroupsStayWhatTheyWere) {
    const skp::Index leg = AddDefinition(L"Leg"), chair = AddDefinition(L"Chair"), table = AddDefinition(L"Table");
    AddFace(model.definitions[leg].entities);
    AddCurve(model.definitions[leg].entities, {{0, 0, 5}, {1, 0, 5}, {1, 1, 5}});
    // Element 9 is the x offset, so the chair has legs at 0 and 20.
    for (const double x : {0, 20}) AddInstance(model.definitions[chair].entities, leg).transformation[9] = x;
    AddFace(model.definitions[chair].entities, Square(40));
    AddFace(model.definitions[table].entities, Square(60));
    // A hidden face beside a shown one splits the table into two meshes, which must come back as
    // one component.
    AddFace(model.definitions[table].entities, Square(70)).hidden = true;
    AddInstance(top, chair);
    AddInstance(top, chair).name = L"Throne";
    AddInstance(top, chair).hidden = true;
    AddInstance(top, table);
    // The red paint reaches the leg's unpainted face through the placement, so the scene has a
    // different mesh here than in the other legs.
    AddInstance(top, leg, AddMaterial(L"Red"));
    AddFace(AddGroup(top, L"One"));
    // A second placement of the same definition, of kind GROUP, is a copied group.
    AddInstance(top, model.placements.back().definition).kind = skp::Placement::GROUP;

    std::string first;
    // The second round starts from what the first one wrote, so names or definitions that grow
    // with each trip would show.
    for (int i = 0; i < 2; i++) {
        scene = ReadModel();
        const std::string tree = Tree(*scene);
        model = {};
        ASSERT_TRUE(Write());
        EXPECT_EQ(Tree(*Read(folder.File("out.skp"))), tree);
        std::string found;
        // Each entry is the kind (0 for a component, 1 for a group), the definition's name, "="
        // and the placement's own name if it has one, and "~" if hidden.
        for (const skp::Placement& placement : model.placements)
            found += " " + std::to_string(placement.kind) + ToUtf8(model.definitions[placement.definition].name) +
                     (placement.name.empty() ? "" : "=" + ToUtf8(placement.name)) + std::string(placement.hidden, '~');
        EXPECT_EQ(found, " 0Leg 0Leg 0Chair 0Chair~ 1Group=Group 1 0Leg#1=Leg 1Group=One 0Table 0Chair=Throne");
        // One face each for the leg, the chair, the red leg and the copied group, and two for the
        // table, make 6.
        EXPECT_EQ(model.faces.size(), 6u) << "the red leg is one of its own";
        if (i == 0) first = folder.Read("out.skp");
    }
    EXPECT_TRUE(folder.Read("out.skp") == first) << "the same model gives the same bytes";
}

TEST_F(SkpWriterTest, ObjectsInSeveralPlacesBecomeComponents) {
    C3DObject* wheel = MakeSquare();
    AddNode(L"Left", wheel);
    AddNode(L"Right", scene->CreateObjectInstance(wheel), nullptr, 5);
    AddNode(L"Body", MakeSquare(9));
    ASSERT_TRUE(Write());
    ASSERT_EQ(model.definitions.size(), 2u);
    // Three nodes give only two faces, since the wheel is stored once and placed twice.
    EXPECT_EQ(model.faces.size(), 2u);
    EXPECT_EQ(model.definitions[0].kind, skp::Placement::INSTANCE);
    EXPECT_EQ(model.definitions[1].kind, skp::Placement::GROUP);
    EXPECT_EQ(Tree(*Read(folder.File("out.skp"))), "Body, Left, Right");
}

TEST_F(SkpWriterTest, LengthsBecomeInchesAndBentFacesTriangles) {
    C3DObject* bent = MakeSquare();
    // Lifting one corner takes the square out of its plane, so it must be split: 2 triangles with
    // 4 outer edges and a shared diagonal, 5 in all.
    bent->GetPointList()->GetPoints()[2].z = 0.5f;
    AddNode(L"Bent", bent);
    C3DObject* thin = MakeSquare();
    // All four points lie on one line, so the face has no area and adds neither faces nor edges to
    // the counts.
    for (int i = 0; i < 4; i++) thin->GetPointList()->GetPoints()[i] = C3DTPoint<float>(i, 0, 0);
    AddNode(L"Thin", thin);
    scene->SetUnit(UNIT_FOOT);
    // A unit of 30.48 centimetres is 30.48 / 2.54 = 12 inches, so the corner at x = 1 is read back
    // at 12.
    scene->SetScaleFactor(30.48);
    ASSERT_TRUE(Write());
    EXPECT_EQ(model.unit, skp::FEET);
    EXPECT_EQ(model.faces.size(), 2u);
    EXPECT_EQ(model.edges.size(), 5u);
    EXPECT_THAT(Warnings(options), HasSubstr("without length left out: 1"));
    EXPECT_FLOAT_EQ(PointInWorld(*Meshes(*Read(folder.File("out.skp"))).at(0), 0).x, 12);
}

TEST_F(SkpWriterTest, TexturesOfBothSidesAndCurvesSurvive) {
    const skp::Index front = AddTexture(L"Front", L"f.png", png), back = AddTexture(L"Back", L"b.jpg", jpeg);
    const skp::Index other = AddTexture(L"Other", L"o.bmp", "BM picture");
    model.materials[front].opacity = 0.5;
    AddFace(AddGroup(top, L"One", 1), Square(), front, back);
    AddFace(AddGroup(top, L"Two", 2), Square(), front, other);
    // The first point is repeated at the end to close the ring, and must come back repeated and in
    // the same order.
    const std::vector<skp::Vector> ring = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 0, 0}};
    AddCurve(top, ring);
    AddCurve(top, {{5, 0, 0}, {6, 0, 0}}, true);
    scene = ReadModel();
    const std::string tree = Tree(*scene);
    model = {};
    ASSERT_TRUE(Write());
    EXPECT_EQ(Tree(*Read(folder.File("out.skp"))), tree);
    EXPECT_EQ(model.definitions.size(), 2u);

    const skp::Face &one = model.faces.at(0), &two = model.faces.at(1);
    const skp::Material& material = model.materials.at(one.material);
    EXPECT_EQ(material.opacity, 0.5);
    EXPECT_EQ(*material.texture.value().picture, png);
    EXPECT_EQ(*model.materials.at(one.backMaterial).texture.value().picture, jpeg);
    // The groups differ only in their back paint, so the front material must be written once and
    // shared.
    EXPECT_EQ(two.material, one.material);
    // The BMP picture is not written, but the material stays, without a texture.
    EXPECT_FALSE(model.materials.at(two.backMaterial).texture);
    EXPECT_THAT(Warnings(options), HasSubstr("o-3.bmp is left out"));
    for (const skp::Side side : {skp::FRONT, skp::BACK}) {
        // With a picture of 5 by 20 inches, (10, 10) gives u = 10 / 5 = 2 and v = 10 / 20 = 0.5.
        // Here v is not flipped as it is in the scene.
        const skp::UV uv = skp::CUVHelper(model, one, side, *material.texture).GetUV({10, 10, 0}).value();
        EXPECT_NEAR(uv.u, 2, 1e-6);
        EXPECT_NEAR(uv.v, 0.5, 1e-6);
    }
    const std::vector<std::vector<skp::Index>> curves = skp::GetCurves(model, top.edges);
    std::vector<skp::Vector> points;
    for (const skp::Index vertex : curves.at(0)) points.push_back(model.vertices[vertex]);
    EXPECT_EQ(points, ring);
}

TEST_F(SkpWriterTest, BothSidesOfFacesKeepTheirPaint) {
    const skp::Index none = skp::kNone, red = AddMaterial(L"Red"), blue = AddMaterial(L"Blue");
    const std::array<skp::Index, 2> paints[] = {{none, none}, {red, none}, {red, red}, {red, blue}, {none, blue}};
    for (const auto& [front, back] : paints)
        AddFace(AddGroup(top, L"Part", double(top.placements.size())), Square(), front, back);
    scene = ReadModel();
    // Unpainted sides must not add a material to the scene.
    EXPECT_EQ(scene->GetMaterialNumber(), 2);
    model = {};
    ASSERT_TRUE(Write());
    const auto getName = [&](skp::Index material) {
        return material == none ? "-" : ToUtf8(model.materials[material].name);
    };
    std::string found;
    for (const skp::Placement& placement : model.placements) {
        const skp::Face& face = model.faces[model.definitions[placement.definition].entities.faces.at(0)];
        found += " " + getName(face.material) + "/" + getName(face.backMaterial);
    }
    // Paint on the back alone is moved to the front by the reader, so the fifth part comes back as
    // Blue/- and not -/Blue.
    EXPECT_EQ(found, " -/- Red/- Red/Red Red/Blue Blue/-") << "the last is turned round";
}

TEST_F(SkpWriterTest, OnlyCreasesAndJointsShowLines) {
    skp::CGeometryInput input(model, top);
    // Boards are strips 10 deep along y, so neighbours meet in an edge across the strip at one x.
    const auto addBoard = [&](skp::Vector from, skp::Vector to) {
        const skp::Vector across{0, 10, 0};
        input.AddFace(std::vector{from, to, to + across, from + across}, {}, false);
    };
    // A joint, a smooth bend, a crease, and three boards that meet smoothly.
    addBoard({0, 0, 0}, {10, 0, 0});
    addBoard({10, 0, 0}, {20, 0, 0});
    addBoard({20, 0, 0}, {30, 0, 5});
    addBoard({30, 0, 5}, {40, 0, 0});
    addBoard({40, 0, 0}, {50, 0, 0});
    addBoard({40, 0, 0}, {50, 0, 5});
    // A slight crease, and a rounded wall in two rows, of which one part shows its other side.
    addBoard({200, 0, 0}, {210, 0, 0});
    addBoard({210, 0, 0}, {220, 0, 0.125});
    for (const double y : {0, 10}) {
        addBoard({300, y, 0}, {310, y, 0});
        // Swapping the ends reverses the corners, so the second row's sloping part faces the other
        // way while its edges stay where they were.
        y > 0 ? addBoard({320, y, 5}, {310, y, 0}) : addBoard({310, y, 0}, {320, y, 5});
    }
    // Two pairs of triangles in one plane, of which only one is painted alike.
    for (const double x : {60, 80}) {
        const skp::Index paint = AddMaterial(L"Red"), other = x == 60 ? paint : AddMaterial(L"Blue");
        input.AddFace(std::vector<skp::Vector>{{x, 0, 0}, {x + 10, 0, 0}, {x, 10, 0}}, {{{paint}, {}}}, false);
        input.AddFace(std::vector<skp::Vector>{{x + 10, 0, 0}, {x + 10, 10, 0}, {x, 10, 0}}, {{{other}, {}}}, false);
    }
    AddFace(top, Square(100));
    AddHole(top, Square(102, 2, 3));
    for (skp::Edge& edge : model.edges) {
        const skp::Vector &start = model.vertices[edge.start], &end = model.vertices[edge.end];
        // Softens the bend at 20, the meeting of three boards at 40 and the bend of the wall at
        // 310.
        edge.smooth |= start.x == end.x && (start.x == 20 || start.x == 40 || start.x == 310);
        // Softens the seam between the two rows of the wall as well.
        edge.smooth |= start.y == end.y && start.y == 10 && start.x >= 300;
    }
    const auto lines = GetLines();
    // The boards have 6 * 2 long edges and 5 of their 7 cross edges. The slight crease gives 7,
    // the wall 12 - 4 = 8, the pair painted alike 4 without its diagonal, the other pair 5, and
    // the square with its hole 8.
    EXPECT_EQ(lines.size(), 6u * 2 + 5 + 7 + 8 + 4 + 5 + 8);

    scene = ReadModel();
    model = {};
    ASSERT_TRUE(Write());
    EXPECT_EQ(GetLines(), lines);
    EXPECT_EQ(Warnings(options), "");
}

TEST_F(SkpWriterTest, HiddenEdgesShowNoLinesAgain) {
    // A box without a bottom, whose top is painted in two colours.
    skp::CGeometryInput input(model, top);
    for (const double x : {0, 5}) {
        const skp::Index paint = AddMaterial(x == 0 ? L"Red" : L"Blue");
        input.AddFace(std::vector<skp::Vector>{{x, 0, 10}, {x + 5, 0, 10}, {x + 5, 10, 10}, {x, 10, 10}},
                      {{{paint}, {}}}, false);
    }
    const std::array<skp::Vector, 5> ground{{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {0, 0, 0}}};
    const skp::Vector up{0, 0, 10};
    // The fifth ground point repeats the first, so i + 1 needs no wrapping for the last wall.
    for (size_t i = 0; i < 4; i++)
        input.AddFace(std::vector{ground[i], ground[i + 1], ground[i + 1] + up, ground[i] + up}, {}, false);
    // Hidden: where the colours meet, by a layer; one wall but for its upper edge; and the border of the next one.
    model.layers = {{L"Layer0"}, {L"Off", true}};
    model.firstLayer = 0;
    std::set<std::pair<skp::Vector, skp::Vector>> lines = GetLines();
    // The top has 7 edges including the joint, and the walls add 4 upright and 4 on the ground.
    // The walls at y = 0 and y = 10 add an upper edge of full length each, as the top's edge is in
    // two halves there.
    EXPECT_EQ(lines.size(), 17u);
    for (skp::Edge& edge : model.edges) {
        const auto& [start, end] = std::minmax(model.vertices[edge.start], model.vertices[edge.end]);
        const bool isJoint = start.x == 5 && end.x == 5, isOnGround = start.z == 0 || end.z == 0;
        edge.layer = isJoint ? 1 : 0;
        // The wall at x = 10 loses both uprights and its ground edge. At y = 10 only the ground
        // edge goes, as end.z == 0 rules out uprights, whose upper end comes second.
        edge.hidden = isOnGround && ((start.x == 10 && end.x == 10) || (start.y == 10 && end.y == 10 && end.z == 0));
        // The ends are ordered as in GetLines, or erase would not find the pair.
        if (isJoint || edge.hidden) lines.erase({start, end});
    }
    // One joint, three edges of the wall and one ground edge make 5.
    EXPECT_EQ(lines.size(), 17u - 5);

    scene = ReadModel();
    const std::vector<std::byte> stream = Stored(*scene);
    const std::string_view text(reinterpret_cast<const char*>(stream.data()), stream.size());
    EXPECT_THAT(text, HasSubstr("CMaxFaceMethods")) << "which earlier versions know";
    scene = CRef(new C3DScene);
    // Loading into a new scene shows that the hidden edges survive in the stored form and not just
    // in memory.
    Load(*scene, stream);
    for (const char* const mesh : {"polygons", "triangles"}) {
        model = {};
        ASSERT_TRUE(Write());
        EXPECT_EQ(GetLines(), lines) << mesh;
        // Runs after the first check, so the second pass writes the same mesh as triangles, whose
        // new diagonals must not show as lines.
        Meshes(*scene).at(0)->GetGeomObject()->Triangulate(CHANNEL_ALL);
    }
}

TEST_F(SkpWriterTest, MaterialsAndPicturesKeepTheirNamesAndTints) {
    const skp::Index glass = AddTexture(L"Glass", L"f.png", png);
    model.materials[glass].type = skp::MATERIAL_TINTED_TEXTURE;
    model.materials[glass].tinting = 1;
    // A copy, since the model is emptied in the loop.
    const skp::Material stored = model.materials[glass];
    AddFace(AddGroup(top, L"One", 1), Square(), glass, glass);
    for (int i = 0; i < 2; i++) {
        scene = ReadModel();
        // Each side has its own texture channel, so one material becomes two in the scene, and the
        // writer has to join them again.
        EXPECT_EQ(scene->GetMaterialNumber(), 2);
        model = {};
        ASSERT_TRUE(Write());
        ASSERT_EQ(model.materials.size(), 1u) << "the same on both sides";
        EXPECT_EQ(model.materials[0].name, L"Glass");
        // The reader numbers picture files, as in brick-1.png, so the writer must take the number
        // off again or it would pile up with each round.
        EXPECT_EQ(model.materials[0].texture.value().fileName, L"f.png");
        EXPECT_EQ(model.materials[0].type, stored.type);
        EXPECT_EQ(model.materials[0].tinting, stored.tinting);
        EXPECT_EQ(model.materials[0].color, stored.color);
        EXPECT_EQ(Warnings(options), "");
    }
}

TEST_F(SkpWriterTest, TellsOfTextureCoordinatesThatNoTextureUses) {
    AddFace(top, Square(), AddTexture(L"Front", L"f.png", png), AddTexture(L"Back", L"b.png", png));
    scene = ReadModel();
    model = {};
    ASSERT_TRUE(Write());
    EXPECT_EQ(Warnings(options), "");

    C3DGeomObject& mesh = *Meshes(*scene).at(0)->GetGeomObject();
    // No material names channel 7, so a copy of valid coordinates under that number is something
    // the file has no place for.
    auto* second = new CUVWChannel(7);
    *second->GetFaceList() = *mesh.GetChannelByIndex(0, CHANNEL_UVW)->GetFaceList();
    *second->GetPointList() = *mesh.GetChannelByIndex(0, CHANNEL_UVW)->GetPointList();
    mesh.AddChannel(second);
    model = {};
    ASSERT_TRUE(Write());
    EXPECT_THAT(Warnings(options), HasSubstr("no written texture uses left out: 1"));
}

TEST_F(SkpWriterTest, AGroupThatCannotBeWrittenFailsTheSave) {
    C3DSceneNode* node = nullptr;
    // Every node has an object and an offset of its own, so none can be left out of the nesting.
    // This depth is the last that works.
    for (int depth = 0; depth < skp::kDeepestNesting; depth++) node = AddNode(L"Deep", MakeSquare(), node, 1);
    ASSERT_TRUE(Write());
    const std::string old = folder.Read("out.skp");
    AddNode(L"Deeper", MakeSquare(), node, 1);
    EXPECT_FALSE(Save(*scene, folder.File("out.skp")));
    // The failed save must leave the earlier file at the same path byte for byte as it was.
    EXPECT_TRUE(folder.Read("out.skp") == old);
}
