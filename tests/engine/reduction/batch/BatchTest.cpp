/*
 * Tests batch reduction from the settings to the names and face counts of the results. The fixture
 * plays the host: DoBatchOptimization calls its Load, its Save for each level and once more to
 * release the model, and its ReceiveProgress in between. These only record what they were told,
 * and the tests compare the lists afterwards. A model's name selects its shape or its failure;
 * other names give a flat sheet of 200 faces and 121 points. The last part checks that the
 * settings survive being written to a record and read back.
 */
#include "3dzor/scene/io/SceneExportOptions.h"
#include "3dzor/scene/tree/Scene.h"
#include "engine/reduction/Ombrevax.h"
#include "engine/reduction/batch/BatchSettings.h"
#include "platform/core/SafeFile.h"
#include "tests/TemporaryFolder.h"
#include "tests/engine/reduction/TestMeshes.h"

#include <gmock/gmock.h>

using testing::AnyOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::MatchesRegex;

static bool operator==(const CCustomData& a, const CCustomData& b) { return a.IsEqual(b); } // for tuples

namespace {

/// A host whose models exist in memory only: "missing" cannot be loaded, "full" cannot be saved, and
/// "huge" and "odd" throw.
class BatchTest : public testing::Test {
protected:
    BatchTest() { // the run notes its file
        // Static, so that the folder is made once and lasts as long as the test program; the
        // variable must point to it before the notes start.
        static const TemporaryFolder folder;
        setenv("XDG_DATA_HOME", folder.Path().c_str(), 1);
        StartOptimizedFileNotes();
    }

    bool Run(const CBatchSettings& settings, CStringArray files, unsigned flags = BATCH_WITHOUT_WIZARD) {
        // The options keep a pointer to this record, so it has to live until the run returns.
        CCustomData record = settings.GetRecord();
        _BatchOmbrevaxOptions options;
        options.settings = &record;
        options.flags = flags;
        options.files = std::move(files);
        // The callbacks capture nothing and so can be plain functions; they find their way back to
        // the fixture through this pointer.
        options.userData = this;
        options.load = [](bool, const CString& name, CString& error, void* host) {
            return static_cast<BatchTest*>(host)->Load(name, error);
        };
        options.save = [](bool release, bool, const CString& name, CSceneExportOptions&, C3DScene* scene,
                          CString& error,
                          void* host) { return static_cast<BatchTest*>(host)->Save(release, name, scene, error); };
        options.progress = [](unsigned message, const OmbrevaxProgressInfo& info, void* host) {
            return static_cast<BatchTest*>(host)->ReceiveProgress(message, info);
        };
        return DoBatchOptimization(options);
    }

    C3DScene* Load(const CString& name, CString& error) {
        EXPECT_EQ(GetCurrentOptimizedFile().Right(name.GetLength()), name);
        // Set even for models that load, and Save does likewise: the text may be reported only
        // when the call fails.
        error = L"not there";
        if (name == L"missing") return nullptr;
        if (name == L"huge") throw std::bad_alloc();
        if (name == L"odd") throw std::runtime_error("odd bytes");
        // The fixture holds the reference while the run works with the plain pointer; it is
        // dropped in Save when the run asks for the release.
        scene = CRef(new C3DScene);
        if (name == L"drawn") {
            auto* curve = new C3DSceneNode;
            curve->SetObject(new C3DCurve);
            scene->AddNode(nullptr, curve);
        }
        CTestMesh mesh = MakeSheet(10);
        if (name == L"grate") mesh = MakeGrate(2);
        if (name == L"half flat")
            mesh = MakeSheet(10, [](float x, float y) { return x > 0 ? x * std::sin(5 * y) : 0; });
        // The sheet's 200 faces become 600 points here, or 1200 points and 400 faces for
        // "doubled", which has every face twice.
        if (name == L"torn" || name == L"rounded" || name == L"two-sided" ||
            name == L"doubled") { // each face has points of its own
            CTestMesh torn;
            for (int i = 0; i < (name == L"doubled" ? 2 : 1); ++i)
                for (const auto& face : mesh.faces)
                    for (const int corner : face) torn.points.push_back(mesh.points[size_t(corner)]);
            for (int i = 0; i < int(torn.points.size()); i += 3) torn.faces.push_back({i, i + 1, i + 2});
            // At height 0 a float can hold so small a step, so points at one place are no longer
            // exactly equal.
            if (name == L"rounded")
                for (size_t i = 0; i < torn.points.size(); i += 2) torn.points[i].z -= 1e-8f;
            // Adds the back of each face over the same three points: 400 faces, but still 600
            // points.
            if (name == L"two-sided")
                for (int i = 0; i < int(torn.points.size()); i += 3) torn.faces.push_back({i + 2, i + 1, i});
            mesh = torn;
        }
        auto* node = new C3DSceneNode;
        node->SetObject(mesh.Make().Detach());
        if (name == L"smooth") node->GetGeomObject()->SetSmoothAngle(1);
        if (name == L"hidden") node->SetFlag(NODE_HIDDEN, true);
        scene->AddNode(nullptr, node);
        return scene.Get();
    }
    // Notes each result as its name and face count, such as "a-50.x 50", and the end of a file as
    // "release". A successful load is thus followed by its saves and one release, unless the run
    // is cancelled first.
    bool Save(bool release, const CString& name, C3DScene* result, CString& error) {
        if (release) {
            calls.push_back("release");
            scene = {};
            return true;
        }
        EXPECT_EQ(result, scene.Get());
        hasNormals = result->GetChildNode(nullptr)->GetGeomObject()->GetChannels()->GetSpecNormalChannel();
        // The share reported last before this save, or 0 if there was none.
        doneWhenSaved.push_back(done.empty() ? 0 : done.back());
        error = L"disk full";
        calls.push_back(ToUtf8(name) + " " + std::to_string(result->GetFaceNbr()));
        return name.Find(L"full") < 0;
    }
    bool ReceiveProgress(unsigned message, const OmbrevaxProgressInfo& info) {
        if (message & PROGRESS_CHANNEL_BATCH && info.lineKind == OmbrevaxProgressInfo::LineError)
            errors.push_back(ToUtf8(info.status));
        if (message & PROGRESS_CHANNEL_BATCH && info.lineKind == OmbrevaxProgressInfo::LineWarning)
            warnings.push_back(ToUtf8(info.status));
        if (message & PROGRESS_CHANNEL_BATCH && info.lineKind == OmbrevaxProgressInfo::LineNote)
            notes.push_back(ToUtf8(info.status));
        if (message & PROGRESS_POS) hasProgress = true;
        if (message & (PROGRESS_POS | PROGRESS_MESH_POS)) done.push_back(info.GetShareDone(message));
        // Cancels only after some position was reported, so that the run is stopped in the middle
        // of its work and not before it has begun.
        return message & PROGRESS_CANCEL && hasProgress && cancelsReduction;
    }

    CRef<C3DScene> scene;
    std::vector<std::string> calls, errors, warnings, notes;
    std::vector<double> done, doneWhenSaved;
    bool hasProgress = false, cancelsReduction = false, hasNormals = false;
};

TEST_F(BatchTest, ReducesEveryFileToEveryLevel) {
    CBatchSettings settings;
    settings.levels = {1, 50, 100};
    settings.sizeMode = SIZE_FACES | SIZE_BY_COUNT;
    settings.extension = L".x";
    // The first three failures happen while loading, so they leave neither results nor a release.
    // "full" fails in each save, yet its other levels are still tried, and the run as a whole
    // counts as done.
    EXPECT_TRUE(Run(settings, {L"a", L"missing", L"huge", L"odd", L"full"}));
    const auto isNear = [](const std::string& call, int faces) { // most steps take two faces
        return AnyOf(call + " " + std::to_string(faces), call + " " + std::to_string(faces - 1));
    };
    EXPECT_THAT(calls, ElementsAre("a-1.x 1", isNear("a-50.x", 50), isNear("a-100.x", 100), "release", "full-1.x 1",
                                   isNear("full-50.x", 50), isNear("full-100.x", 100), "release"));
    EXPECT_THAT(errors,
                ElementsAre("missing: not there", HasSubstr("huge: "), "odd: odd bytes", "full -> full-1.x: disk full",
                            "full -> full-50.x: disk full", "full -> full-100.x: disk full"));
    // Load has seen the file's name there during the run.
    EXPECT_EQ(GetCurrentOptimizedFile(), L"");
}

TEST_F(BatchTest, NumbersAreThoseOfHiddenObjectsToo) {
    for (const unsigned counted : {SIZE_FACES, SIZE_POINTS}) {
        CBatchSettings settings;
        settings.levels = {50};
        settings.sizeMode = counted | SIZE_BY_COUNT;
        Run(settings, {L"whole", L"hidden"});
    }
    // Two runs of two files, each with one save and one release: the saves are at 0, 2, 4 and 6.
    ASSERT_EQ(calls.size(), 8u);
    const auto getFaces = [&](size_t call) { return calls[call].substr(calls[call].rfind(' ')); };
    EXPECT_EQ(getFaces(2), getFaces(0));
    EXPECT_EQ(getFaces(6), getFaces(4));
}

TEST_F(BatchTest, JoinsTornSeamsBeforeAReduction) {
    CBatchSettings settings;
    settings.levels = {50};
    settings.sizeMode = SIZE_POINTS | SIZE_BY_COUNT; // 600 points with the seams torn, 121 without
    Run(settings, {L"whole", L"torn", L"rounded", L"two-sided"});
    settings.healsSeams = false;
    // Its result is call 8, after the four saves and four releases of the first run.
    Run(settings, {L"torn"});
    ASSERT_EQ(calls.size(), 10u);
    const auto getFaces = [&](size_t call) { return std::stoi(calls[call].substr(calls[call].find(' '))); };
    EXPECT_EQ(getFaces(2), getFaces(0));
    EXPECT_NEAR(getFaces(4), getFaces(0), 1); // no longer quite flat
    // Fronts and backs share their points once the seams are joined, so the same 50 points carry
    // about twice as many faces.
    EXPECT_NEAR(getFaces(6), 2 * getFaces(0), 10);
    // With the seams left torn, 50 points are enough for just 16 separate triangles.
    EXPECT_LT(getFaces(8), getFaces(0) - 10);
}

TEST_F(BatchTest, ALevelThatHoldsAllIsOnlyConverted) {
    CBatchSettings settings;
    // In both orders, as the level 1 must give all 400 faces even when a reduced result was made
    // before it.
    for (const std::vector<double>& levels : {std::vector<double>{1, 0.5}, {0.5, 1}}) {
        calls.clear();
        settings.levels = levels;
        Run(settings, {L"doubled"}); // of whose faces a reduction drops half at once
        EXPECT_THAT(calls, testing::Contains(testing::EndsWith("-1 400")));
        EXPECT_THAT(calls, testing::Contains(testing::EndsWith("-0.5 200")));
    }
}

TEST_F(BatchTest, TurnsAnglesIntoNormalsBeforeAReduction) {
    // Normals are expected only when there is a reduction and they are to be kept: not when the
    // setting is off, and not at level 1, where nothing is reduced.
    for (const auto& [level, keeps] : {std::pair(0.5, true), {0.5, false}, {1.0, true}}) {
        CBatchSettings settings;
        settings.levels = {level};
        if (!keeps) settings.optimizeMode &= ~unsigned(OPTIMIZE_KEEP_NORMALS);
        Run(settings, {L"smooth"});
        EXPECT_EQ(hasNormals, level < 1 && keeps);
    }
}

TEST_F(BatchTest, AShareIsOneOfTheModelThatWasRead) {
    const auto reduce = [&](const CString& name, CBatchSettings settings) {
        calls.clear();
        Run(settings, {name});
        // Takes the number after the last space, since "half flat" has one in its name.
        return std::stoi(calls.at(0).substr(calls[0].rfind(' ')));
    };
    CBatchSettings settings;
    settings.levels = {0.3};
    // The share counts from the 400 faces read: 0.3 of them is 120, while 0.3 of the 200 left
    // without the doubles would be 60.
    EXPECT_NEAR(reduce(L"doubled", settings), 120, 1); // of 400, half of which lie on the others
    settings.levels = {0.5};
    settings.mergesCoplanar = true;
    // Merging the flat half takes faces away first, but half of the original 200 is still 100.
    EXPECT_NEAR(reduce(L"half flat", settings), 100, 1);
    settings.movesLeast = false;
    EXPECT_NEAR(reduce(L"half flat", settings), 100, 1);
    EXPECT_THAT(warnings, ElementsAre());
}

TEST_F(BatchTest, SaysWhenProtectionLeavesMoreThanAskedFor) {
    CBatchSettings settings;
    settings.levels = {0.5};
    Run(settings, {L"free"});
    EXPECT_THAT(warnings, ElementsAre());
    // With the selection inverted and empty, every face is frozen. A share then leaves nothing to
    // reduce, whereas a count of 100, as below, is missed by the 200 faces that stay.
    settings.optimizeMode |= OPTIMIZE_FREEZE_INVERT_SELECTION; // and nothing is selected
    Run(settings, {L"frozen"});
    EXPECT_THAT(warnings, ElementsAre("frozen: Everything is frozen, so nothing is reduced."))
        << "a share is that of the faces that may go";
    warnings.clear();
    settings.levels = {100};
    settings.sizeMode = SIZE_FACES | SIZE_BY_COUNT;
    Run(settings, {L"frozen"});
    EXPECT_THAT(warnings, ElementsAre(HasSubstr("frozen"), HasSubstr(": 200 faces are left in place of 100: the set")));
    warnings.clear();
    settings.optimizeMode &= ~unsigned(kSelectionModes);
    // Allows only steps without any error, which the wavy half of the sheet soon runs out of.
    settings.highestCost = 0;
    settings.levels = {50};
    Run(settings, {L"half flat"});
    EXPECT_THAT(warnings, ElementsAre(HasSubstr(" in place of 50: the error limit or")));
}

TEST_F(BatchTest, SaysWhenThereIsNoSymmetryToKeep) {
    CBatchSettings settings;
    settings.levels = {0.5, 0.1};
    settings.optimizeMode |= OPTIMIZE_SYMETRY_XY; // a flat sheet is its own image
    Run(settings, {L"flat"});
    // One warning for the file, although it is reduced to two levels.
    EXPECT_THAT(warnings, ElementsAre(HasSubstr("flat: No symmetry was found")));
    // The sheet has 110 edges along each direction and 100 diagonals, 320 in all.
    EXPECT_THAT(notes, ElementsAre("flat: Symmetric edges: 320 of 320"));
    warnings.clear();
    settings.optimizeMode = (settings.optimizeMode & ~kSymetryModes) | OPTIMIZE_SYMETRY_YZ;
    Run(settings, {L"flat"});
    EXPECT_THAT(warnings, ElementsAre());
}

TEST_F(BatchTest, SaysWhereAClosedSurfaceHasComeToTouchItself) {
    CBatchSettings settings;
    settings.levels = {0.5, 0.01};
    Run(settings, {L"grate", L"flat"});
    // Nothing is said of the grate at 0.5, nor of the sheet, which is open.
    EXPECT_THAT(warnings, ElementsAre(MatchesRegex("grate-0.01.*: The surface touches itself at [0-9]+ edges")));
}

TEST_F(BatchTest, OneNameForSeveralFilesReplacesNoSource) {
    const TemporaryFolder folder;
    // The second file would get just this name, so its result has to move on to "part-3".
    folder.Write("part-2", "a source");
    CBatchSettings settings;
    settings.name = L"part";
    settings.folder = FromUtf8(folder.Path().native()); // without "/" at its end
    Run(settings, {L"a", folder.File("part-2")});
    const std::string start = folder.Path().native() + "/part";
    EXPECT_THAT(calls, ElementsAre(start + " 200", "release", start + "-3 200", "release"));
}

TEST_F(BatchTest, RunsOverOneModelShareNamesOnlyWhereTheyReplaceFiles) {
    const TemporaryFolder folder;
    const struct {
        const char *extension, *subfolder, *claimed, *result;
    } cases[] = {{"", "", "a-2", "a-3"}, {".3ds", "", "a.3ds", "a-2.3ds"}, {"", "light/", "light/a", "light/a"}};
    // All claims are for the same source. Beside it, the claimed name is passed over for the next
    // number; in the folder "light" the claimed name is used again.
    for (const auto& [extension, subfolder, claimed, result] : cases) {
        CNameClaims other(std::chrono::system_clock::now()); // of a run at another level
        // From the second round on the folder exists already, which is no error.
        create_directory(folder.Path() / "light");
        ASSERT_TRUE(other.Take(folder.File(claimed), folder.File("a")));
        CBatchSettings settings;
        settings.extension = FromUtf8(extension);
        settings.folder = folder.File(subfolder);
        calls.clear();
        Run(settings, {folder.File("a")});
        EXPECT_THAT(calls, ElementsAre(folder.Path().native() + "/" + result + " 200", "release"));
    }
}

TEST_F(BatchTest, CurvesAreLeftBesideWhatIsReduced) {
    CBatchSettings settings;
    settings.levels = {0.5};
    Run(settings, {L"drawn"});
    // The curve adds no faces: half of the sheet's 200 is 100, or 99 when the last step takes two.
    EXPECT_THAT(calls, ElementsAre(MatchesRegex("drawn-2 (99|100)"), "release"));
}

TEST_F(BatchTest, CancelEndsTheWholeRun) {
    cancelsReduction = true;
    CBatchSettings settings;
    settings.levels = {0.5, 0.1};
    EXPECT_TRUE(Run(settings, {L"a", L"b"}));
    // Only the first file was loaded; it is released without a save, and the second is not begun.
    EXPECT_THAT(calls, ElementsAre("release"));
    EXPECT_TRUE(errors.empty());
}

TEST_F(BatchTest, MergingShowsItsProgressAndCanBeCancelled) {
    CBatchSettings settings;
    settings.levels = {1};
    // Smaller than the 0.2 between neighbouring points, so nothing is joined and all 200 faces
    // stay, but the step still runs and reports.
    settings.mergeDistance = 0.01f;
    EXPECT_TRUE(Run(settings, {L"a"}));
    EXPECT_TRUE(hasProgress);
    EXPECT_THAT(calls, ElementsAre("a-2 200", "release"));
    calls.clear();
    // Left true by the run above, it would let the next one be cancelled before it reports any
    // position.
    hasProgress = false;
    cancelsReduction = true;
    EXPECT_TRUE(Run(settings, {L"a", L"b"}));
    EXPECT_THAT(calls, ElementsAre("release"));
}

TEST_F(BatchTest, ItsProgressIsFullOnlyAtTheEnd) {
    CBatchSettings settings;
    settings.levels = {0.5, 0.1};
    settings.mergeDistance = 0.01f;
    settings.mergesCoplanar = true;
    Run(settings, {L"half flat"});
    // Shares may repeat but not fall, across healing, merging and both levels.
    EXPECT_TRUE(std::ranges::is_sorted(done)) << testing::PrintToString(done);
    ASSERT_EQ(doneWhenSaved.size(), 2u);
    // The first of two results must leave room for the second; only with the last is the share 1.
    EXPECT_LT(doneWhenSaved[0], 0.8);
    EXPECT_DOUBLE_EQ(doneWhenSaved[1], 1);
}

TEST_F(BatchTest, AsksBeforeItRunsUnlessToldOtherwise) {
    EXPECT_FALSE(Run({}, {L"a"}, 0));
    EXPECT_TRUE(calls.empty());
}

/// All fields: this compiles only if it names each.
auto GetFields(CBatchSettings& settings) {
    // A structured binding needs all its fields in one class, so each base is bound by itself. A
    // field added to either breaks the build here until it is named.
    auto& [mode, texture, colour, normal, symmetry, cost, hidden, least, small, heals, distance, coplanar, flags] =
        static_cast<CReductionSettings&>(settings);
    auto& [levels, size, source, subfolders, name, replaces, folder, beside, tree, extension, other, formats, suffix,
           log] = static_cast<CResultSettings&>(settings);
    // A tuple of references: changing an element changes the settings, which must outlive it.
    return std::tie(mode, texture, colour, normal, symmetry, cost, hidden, least, small, heals, distance, coplanar,
                    flags, levels, size, source, subfolders, name, replaces, folder, beside, tree, extension, other,
                    formats, suffix, log);
}

void Change(bool& value) { value = !value; }
void Change(CString& value) { value += L"x"; }
void Change(std::vector<double>& value) { value.push_back(0.5); }
void Change(CCustomData& value) { value.SetBool("TEST"_4cc, true); }
// For the remaining fields, such as numbers; the overloads above are preferred where their type
// fits exactly.
void Change(auto& value) { value += 2; }

TEST(BatchSettings, SurviveTheirRecord) {
    CBatchSettings settings;
    // Every field is moved off its default first, since one that the record leaves out would
    // otherwise come back looking right.
    std::apply([](auto&... field) { (Change(field), ...); }, GetFields(settings));
    CBatchSettings copy(settings.GetRecord()), unsaid{CCustomData()}, usual;
    EXPECT_TRUE(GetFields(copy) == GetFields(settings)) << "VisitSettings has forgotten one";
    // An empty record must give the defaults, so that fields it does not mention keep their usual
    // values.
    EXPECT_TRUE(GetFields(unsaid) == GetFields(usual));
}

}
