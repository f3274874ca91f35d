/*
 * Checks CModelLevels against the command-line program: a level computed in this process and one
 * made by a separate run are both written as OBJ and have to be equal. A recipe says how to reduce
 * and what to leave out, Compute turns it into levels, and a level, given as a share or a count,
 * picks the result. The fixture keeps one CModelLevels through several recipes, so traces of an
 * earlier computation would show up as a difference. Further tests look at sizes, dropped channels
 * and the tint of what is left out.
 */
#include "engine/window/optimizer/ModelLevels.h"
#include "3dzor/scene/io/SceneExportOptions.h"
#include "3dzor/scene/tree/SceneSize.h"
#include "engine/reduction/batch/ScenePreparation.h"
#include "tests/engine/window/WindowTest.h"

namespace {

// SIZE_BY_COUNT makes the number of a level a count: {3000, kFaces} asks for 3000 faces, while
// {0.3} alone asks for a share of 30 %.
constexpr unsigned kFaces = SIZE_FACES | SIZE_BY_COUNT, kPoints = SIZE_POINTS | SIZE_BY_COUNT;

class ModelLevelsTest : public WindowTest {
protected:
    /// Looks at the model and at some levels first, as a user does: drawing must leave no trace in the result.
    std::string CompareWithCommandLine(const std::string& model, const CLevelRecipe& recipe, const CLevel& level,
                                       const std::string& options) {
        // Levels that exist are kept even if another model is named, so a test that changes the
        // model has to reset or replace them first. The result is empty for equal files and
        // otherwise tells what went wrong.
        if (!levels) levels.emplace(Read(model));
        maker.Make(levels->ShowModel(recipe));
        if (!levels->Compute(recipe)) return "no levels";
        for (const double share : {0.02, 0.7}) maker.Make(levels->ShowLevel({share}));
        CSceneExportOptions exportOptions(recipe.settings.GetExportFlags());
        CString reason;
        if (!WriteModel(folder.File("ours.obj"), *levels->MakeResult(level), exportOptions, reason))
            return ToUtf8(reason);
        EXPECT_TRUE(folder.RunCommandLine("'" + model + "' theirs.obj 2>&1 " + options));
        return folder.Compare("ours.obj", "theirs.obj");
    }

    size_t Find(const CString& object) const {
        const auto nodes = levels->GetObjects();
        // A name that isn't found gives the number of objects, an index past the end. The levels
        // must exist by then.
        return size_t(std::ranges::find(nodes, object, [](auto* node) { return node->GetName(); }) - nodes.begin());
    }

    std::optional<CModelLevels> levels;
    CDrawSceneMaker maker;
};

TEST_F(ModelLevelsTest, AreWhatTheCommandLineMakesWhateverWasComputedBefore) {
    using Change = std::function<void(CLevelRecipe&)>;
    const auto modes = [](unsigned off, unsigned on, unsigned exportFlags = 0) -> Change {
        return [=](CLevelRecipe& recipe) {
            // Bits are cleared before others are set, so a mode in both masks ends up set; that is
            // how one border mode takes the place of the others. The export flags are replaced as
            // a whole, by 0 if none are given.
            recipe.settings.optimizeMode = (recipe.settings.optimizeMode & ~off) | on;
            recipe.settings.exportFlags = exportFlags;
        };
    };
    // The order counts. The first case must not call Find, as the levels come into being during
    // its comparison; the last must merge points, as the checks after the loop look at the merged
    // model it leaves behind. An error of 0.5 corresponds to a cost of 0.25, its square.
    const std::tuple<std::string, CLevel, Change> cases[] = {
        {"--ratio 0.3 --merge-points 0.05", {0.3}, [](auto& r) { r.settings.mergeDistance = 0.05f; }},
        {"--faces 3000 --freeze tower", {3000, kFaces}, [&](auto& r) { r.leftOut.objects = {Find(L"tower")}; }},
        {"--faces 9000 --freeze tower", {9000, kFaces}, [&](auto& r) { r.leftOut.objects = {Find(L"tower")}; }},
        {"--ratio 0.2 --freeze rock",
         {0.2},
         [&](auto& r) { r.leftOut.materials = {levels->GetModel().GetMaterialID(L"rock")}; }},
        {"--ratio 0.1", {0.1}, modes(0, 0)},
        {"--points 900 --lock-points", {900, kPoints}, modes(0, OPTIMIZE_LOCK_POSITION)},
        {"--ratio 0.05 --textures drop --normals drop",
         {0.05},
         modes(OPTIMIZE_KEEP_UV | OPTIMIZE_KEEP_NORMALS, 0, EXPORT_REMOVE_UV | EXPORT_REMOVE_NORMALS)},
        {"--ratio 0.2 --symmetry x --borders fix",
         {0.2},
         modes(kBorderModes, OPTIMIZE_EXCLUDE_BORDERS | OPTIMIZE_SYMETRY_YZ)},
        {"--ratio 0 --max-error 0.5", {0}, [](auto& r) { r.settings.highestCost = 0.25f; }},
        {"--ratio 0.4 --merge-flat", {0.4}, [](auto& r) { r.settings.mergesCoplanar = true; }},
        {"--ratio 1", {1}, modes(0, 0)},
        {"--ratio 1 --merge-points 0.05", {1}, [](auto& r) { r.settings.mergeDistance = 0.05f; }},
    };
    for (const auto& [options, level, change] : cases) {
        CLevelRecipe recipe;
        change(recipe);
        EXPECT_EQ(CompareWithCommandLine("lighthouse.obj", recipe, level, options), "") << options;
    }
    ASSERT_TRUE(levels->GetMergedModel()); // which is then shown in place of the original
    EXPECT_LT(levels->GetFullSize().faces, levels->GetModelSize().faces);
    EXPECT_EQ(levels->GetFullSize().faces, CountTriangles(*levels->MakeResult({1})));
}

TEST_F(ModelLevelsTest, CountTheTrianglesOfPolygonsThatAreLeftOut) {
    std::string model = "o quads\n";
    constexpr int kSide = 20;
    for (const char* object : {"", "o triangles\n"}) {
        model += object;
        // Squares modulo 7 give heights of 0, 0.1, 0.2 and 0.4, so the grid isn't flat.
        for (int i = 0; i < kSide * kSide; ++i)
            model += "v " + std::to_string(i % kSide) + " " + std::to_string(i * i % 7 * 0.1) + " " +
                     std::to_string(i / kSide) + "\n";
        // Point i is the first corner of a cell. The last point of a row has no neighbour and is
        // skipped, which leaves 19 * 19 = 361 cells. The first cell is "f 1 2 22 21" as a quad; in
        // the second object, whose points start at 401, it is "f 401 402 422" and "f 401 422 421".
        for (int i = 1; i <= kSide * (kSide - 1); ++i) {
            if (i % kSide == 0) continue;
            const auto corner = [&](int at) { return " " + std::to_string(at + (*object ? kSide * kSide : 0)); };
            const std::string first = "f" + corner(i) + corner(i + 1) + corner(i + kSide + 1);
            model += first + (*object ? "\nf" + corner(i) + corner(i + kSide + 1) : "") + corner(i + kSide) + "\n";
        }
    }
    folder.Write("both.obj", model);
    levels.emplace(Read("both.obj"));
    // Either object counts as 722 triangles, however its cells are written.
    EXPECT_EQ(levels->GetModelSize().faces, 4 * 361);
    CLevelRecipe recipe;
    recipe.leftOut.objects = {Find(L"quads")};
    // The 722 triangles of the frozen quads are part of the 1000, so about 278 remain for the
    // other object.
    EXPECT_EQ(CompareWithCommandLine("both.obj", recipe, {1000, kFaces}, "--faces 1000 --freeze quads"), "");
    EXPECT_NEAR(levels->GetLevelSize().faces, 1000, 1);
    EXPECT_EQ(levels->GetLevelSize().faces, CountTriangles(*levels->MakeResult({1000, kFaces})));
    EXPECT_EQ(CompareWithCommandLine("both.obj", recipe, {9999, kFaces}, "--faces 9999 --freeze quads"), "");
}

TEST_F(ModelLevelsTest, AreWhatTheCommandLineMakesOfOtherKindsOfMeshes) {
    std::string quads;
    constexpr int kSide = 20;
    for (int i = 0; i < kSide * kSide; ++i)
        quads += "v " + std::to_string(i % kSide) + " " + std::to_string(i * i % 7 * 0.1) + " " +
                 std::to_string(i / kSide) + "\n";
    for (int i = 1; i <= kSide * (kSide - 1); ++i)
        if (i % kSide != 0)
            quads += "f " + std::to_string(i) + " " + std::to_string(i + 1) + " " + std::to_string(i + kSide + 1) +
                     " " + std::to_string(i + kSide) + "\n";
    folder.Write("quads.obj", quads);
    // A ratio of 1 is used to convert the models. In STL each triangle lists its own three points,
    // so which of them belong together has to be found again.
    ASSERT_TRUE(folder.RunCommandLine("quads.obj model.stl --ratio 1 2>&1"));
    ASSERT_TRUE(folder.RunCommandLine("lighthouse.obj torn.3ds --ratio 1 2>&1"));
    ASSERT_TRUE(folder.RunCommandLine("lighthouse.obj smooth.wrl --ratio 1 2>&1")); // which says so by an angle
    for (const char* model : {"quads.obj", "model.stl", "torn.3ds", "smooth.wrl"}) {
        // Without this the comparison would go on with the levels of the previous model.
        levels.reset();
        EXPECT_EQ(CompareWithCommandLine(model, {}, {0.25}, "--ratio 0.25"), "") << model;
        EXPECT_EQ(CompareWithCommandLine(model, {}, {1}, "--ratio 1"), "") << model;
    }
}

TEST_F(ModelLevelsTest, TellThatTexturesGoThatNeedNoCoordinates) {
    folder.Write("a.mtl", "newmtl wood\nmap_Kd wood.png\n");
    // There are no "vt" lines: the material has a picture, but the faces have no coordinates for
    // it.
    folder.Write("a.obj", "mtllib a.mtl\nusemtl wood\nv 0 0 0\nv 1 0 0\nv 1 1 0\nv 0 1 0\nv 0.5 0.5 0\n"
                          "f 1 2 5\nf 2 3 5\nf 3 4 5\nf 4 1 5\n");
    levels.emplace(Read("a.obj"));
    CLevelRecipe recipe;
    ASSERT_TRUE(levels->Compute(recipe));
    EXPECT_EQ(levels->GetDropped(), 0u);
    recipe.settings.optimizeMode &= ~OPTIMIZE_KEEP_UV;
    ASSERT_TRUE(levels->Compute(recipe));
    EXPECT_EQ(levels->GetDropped(), CHANNEL_UVW); // so they aren't drawn
    EXPECT_EQ(ToUtf8(levels->ListDropped()), "textures");
}

TEST_F(ModelLevelsTest, TintWhatIsLeftOutBeforeAndAfterComputing) {
    const auto countTinted = [&](C3DScene& scene) {
        const auto drawn = maker.Make(scene);
        // The marks are the top two bits. A drawn triangle has three vertices of its own, so a
        // third of the tinted vertices is the number of tinted triangles.
        return std::ranges::count_if(drawn->vertices,
                                     [](const CDrawScene::Vertex& vertex) {
                                         return vertex.normalAndMarks >> 30 & CDrawScene::Vertex::TINTED;
                                     }) /
               3;
    };
    levels.emplace(Read("lighthouse.obj"));
    const auto* const tower = ObjectAs<C3DGeomObject>(levels->GetObjects()[Find(L"tower")]->GetBaseObject());
    CLevelRecipe recipe;
    recipe.leftOut.objects = {Find(L"tower")};
    EXPECT_EQ(countTinted(levels->ShowModel(recipe)), tower->GetFaceNbr());
    ASSERT_TRUE(levels->Compute(recipe));
    EXPECT_EQ(countTinted(levels->ShowLevel({0.1})), tower->GetFaceNbr());
    const double faces = double(levels->GetLevelSize().faces);
    // The way back from a number of faces to a share has to end at the 0.1 asked for, but for the
    // rounding to whole faces.
    EXPECT_NEAR(levels->GetLevelShare({faces, SIZE_FACES | SIZE_BY_COUNT}), 0.1, 0.001);
    EXPECT_EQ(levels->GetLevelSize().faces, levels->MakeResult({0.1})->GetFaceNbr());
    // The tint follows the recipe passed here, not the one computed last.
    EXPECT_EQ(countTinted(levels->ShowModel({})), 0);

    // With these three left out Compute fails, so its result has to be looked at before a level is
    // asked for.
    recipe.leftOut.objects = {0, 1, 2};
    EXPECT_FALSE(levels->Compute(recipe));
}

TEST_F(ModelLevelsTest, FreezeTheSelectionOfAHostTogetherWithWhatIsLeftOut) {
    const CRef<C3DScene> scene = Read("lighthouse.obj");
    // The selection is in this scene and not in the file that the command line reads, so the
    // levels are made from the scene before the first comparison could read the file.
    SelectFaces(*scene, [](const C3DSceneNode& node, uint32_t) { return node.GetName() == L"island"; });
    levels.emplace(scene);
    CLevelRecipe recipe;
    recipe.leftOut.objects = {Find(L"cottage")};
    EXPECT_EQ(CompareWithCommandLine("lighthouse.obj", recipe, {0.1}, "--ratio 0.1 --freeze cottage"), "");
    // Until now the selection had no effect. With this mode the island is frozen in addition to
    // the cottage, which leaves the tower.
    recipe.settings.optimizeMode |= OPTIMIZE_FREEZE_SELECTION;
    EXPECT_EQ(CompareWithCommandLine("lighthouse.obj", recipe, {0.1}, "--ratio 0.1 --only tower"), "");
    // Toggling these bits reverses the part of the selection: now the tower is kept because it
    // isn't selected, and the cottage still because it is left out.
    recipe.settings.optimizeMode ^= kSelectionModes;
    EXPECT_EQ(CompareWithCommandLine("lighthouse.obj", recipe, {0.1}, "--ratio 0.1 --only island"), "");
}

}
