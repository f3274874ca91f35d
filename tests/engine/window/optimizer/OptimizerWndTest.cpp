/*
 * Drives the optimizer window as a user would, with clicks and keys, and compares what it shows
 * and saves with the model and with runs of the command-line program. A test opens a model,
 * computes its levels, enters a level and applies it, in that order, since the level fields and
 * the Apply button depend on a computation. Answers to modal dialogs are queued before the click
 * that opens them, because that click doesn't return until they are closed. Settings outlive a
 * window, which some tests rely on when they open a second one.
 */
#include "3dzor/scene/io/3DIo.h"
#include "3dzor/scene/io/SceneExportOptions.h"
#include "3dzor/scene/materials/MaterialMap.h"
#include "3dzor/scene/tree/SceneSize.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "3dzor/viewer/export/3DExportSheet.h"
#include "3dzor/viewer/settings/3DPreferencesDlg.h"
#include "bitmapzor/viewer/frame/2DFrameViewer.h"
#include "engine/reduction/Ombrevax.h"
#include "engine/window/common/NumberField.h"
#include "engine/window/common/SettingsPanel.h"
#include "engine/window/optimizer/LevelPanel.h"
#include "engine/window/optimizer/ModelView.h"
#include "engine/window/optimizer/OmbrevaxSheet.h"
#include "engine/window/optimizer/PartsTree.h"
#include "engine/window/optimizer/SaveResultDlg.h"
#include "platform/ui/QtText.h"
#include "tests/engine/window/WindowTest.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/io/FileIo.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QGuiApplication>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QScreen>
#include <QSlider>
#include <QTabWidget>

#include <bit>
#include <cmath>
#include <numbers>
#include <regex>
#include <sstream>

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

namespace {

class OptimizerWndTest : public WindowTest {
protected:
    // Runs also after a failed assertion has ended a test early, so that no window stays open for
    // the next one.
    ~OptimizerWndTest() override { Stop(); }

    void Open(const std::string& name = "lighthouse.obj", unsigned flags = OPTIMIZER_SAVES, QWidget* host = nullptr) {
        Stop();
        // Detach gives the scene away, so anything a test wants to know of it must be asked
        // before. A scene with nothing in it yields no window, and the next line would then fail.
        info = InitOptimizer(Read(name).Detach(), CFileNameSpec(folder.File(name), 0), host, flags);
        Show(*info->window);
    }
    void Stop() {
        // The member is cleared before the call, so stopping twice, as Open and the destructor may
        // do after a test has stopped the window itself, does nothing the second time.
        if (info) StopOptimizer(std::exchange(info, nullptr));
    }
    // The first child of that type, or null if there is none yet; OpenTextures uses that to see
    // whether a viewer has come up.
    template <class Part> Part* Get() const { return info->window->findChild<Part*>(); }
    template <class Part> QWidget* Get(unsigned id) const { return FindControl(Get<Part>(), id); }
    QWidget* Level(unsigned id) const { return Get<CLevelPanel>(id); }
    QWidget* Apply() const { return Get<COmbrevaxSheet>(IDOK); }
    static std::string TextOf(const QWidget* control) { return ToUtf8(GetControlText(control)); }
    static QWidget* GetExportCheck(QWidget& sheet, unsigned flag) {
        // The checks are numbered by the bit of their flag: a flag of 8 is bit 3 and thus
        // kFirstFlag + 3. The flag must have a single bit, as of several the lowest would be
        // taken.
        return FindControl(sheet.findChild<C3DExportPage*>(),
                           C3DExportPage::kFirstFlag + unsigned(std::countr_zero(flag)));
    }

    /// "world.wrl" hides one of its two objects.
    void WriteWorld() {
        folder.Write("world.wrl", "#VRML V2.0 utf8\nShape { geometry Sphere {} }\n"
                                  "Switch { whichChoice -1 choice [ Shape { geometry Cone {} } ] }\n");
    }
    void WriteRings(const char* name, int count) {
        std::ostringstream rings;
        constexpr int kSide = 12;
        // Every ring is a closed tube of 12 * 12 points and as many quads, which makes 288
        // triangles. Its middle circle has a radius of 1 and the tube one of 0.5. The rings lie 4
        // apart along z, so there is a gap of 3 between them and they don't touch at first.
        for (int ring = 0; ring < count; ++ring) {
            rings << "o ring" << ring << '\n';
            // The remainders join the last row and column to the first, which closes the surface.
            // Ring 1 starts at point 145. The first face of ring 0 is "f 1 13 14 2" and is written
            // right after point 1, ahead of the other points it names.
            const auto corner = [ring](int i, int j) { return (ring * kSide + i % kSide) * kSide + j % kSide + 1; };
            for (int i = 0; i < kSide; ++i)
                for (int j = 0; j < kSide; ++j) {
                    const double around = 2 * std::numbers::pi * i / kSide, across = 2 * std::numbers::pi * j / kSide;
                    const double radius = 1 + std::cos(across) / 2;
                    rings << "v " << radius * std::cos(around) << ' ' << radius * std::sin(around) << ' '
                          << 4 * ring + std::sin(across) / 2 << "\nf " << corner(i, j) << ' ' << corner(i + 1, j) << ' '
                          << corner(i + 1, j + 1) << ' ' << corner(i, j + 1) << '\n';
                }
        }
        folder.Write(name, rings.str());
    }
    void WaitForPicture() {
        // A failed assertion leaves just this function, not the test that called it. The same
        // holds for the helpers below.
        ASSERT_TRUE(WaitFor([&] { return Get<CModelView>()->IsUpToDate(); }, 120000));
    }
    void Compute() {
        Click(Level(CLevelPanel::kCompute));
        // The slider comes into view when the levels are there. The picture follows later and
        // needs a wait of its own.
        ASSERT_TRUE(WaitFor([&] { return Level(CLevelPanel::kSlider)->isVisible(); }, 120000));
        WaitForPicture();
    }
    void Enter(unsigned field, const QString& text) {
        Fill(Level(field), text);
        // The text counts once Return is pressed, which goes to the field that has just been
        // filled. The level fields need a computation first.
        PressKey(Qt::Key_Return);
        WaitForPicture();
    }

    /// The viewer of the first material that has some.
    C2DFrameViewer* OpenTextures() {
        info->window->findChild<QTabWidget*>()->setCurrentIndex(1);
        CPartsTree& tree = *Get<CPartsTree>();
        HTREEITEM textured = tree.GetChildItem(tree.GetRootItem());
        // Return on a material without textures opens nothing, so the materials are tried in turn
        // until a viewer exists. If none has any, the result is null.
        for (; textured && !Get<C2DFrameViewer>(); textured = tree.GetNextSiblingItem(textured)) {
            tree.SelectItem(textured);
            tree.setFocus();
            PressKey(Qt::Key_Return);
        }
        return Get<C2DFrameViewer>();
    }

    // Null while no window is open.
    _OmbrevaxInfo* info = nullptr;
};

TEST_F(OptimizerWndTest, SliderAndFieldsShowTheSameLevel) {
    Open();
    // There is nothing to apply before a computation. The model has textures but no colours, so
    // the setting for colours is out of reach.
    EXPECT_FALSE(Apply()->isEnabled());
    EXPECT_FALSE(Get<CSettingsPanel>(CSettingsPanel::kColours)->isEnabled());
    EXPECT_TRUE(Get<CSettingsPanel>(CSettingsPanel::kTextures)->isEnabled());
    Compute();
    auto* const slider = static_cast<QSlider*>(Level(CLevelPanel::kSlider));

    Enter(CLevelPanel::kShare, "25");
    // The slider runs to 1000 and shows the square root of the share, which gives small levels
    // more room: a share of 0.25 is 1000 * 0.5 = 500.
    EXPECT_EQ(slider->value(), 500);
    // The model has 14672 triangles, so a quarter is 3668.
    EXPECT_NEAR(info->optimizer->GetPlacedLevelInfo(MRINFO_CURRENT_FACES), 14672 / 4, 2);
    Enter(CLevelPanel::kPoints, "1,000");
    EXPECT_EQ(TextOf(Level(CLevelPanel::kPoints)), "1,000");
    EXPECT_EQ(info->optimizer->GetPlacedLevelInfo(MRINFO_CURRENT_POINTS), 1000);
    EXPECT_LT(slider->value(), 400);
    // Text that isn't a number is dropped, and the field goes back to the level in force.
    Enter(CLevelPanel::kPoints, "few");
    EXPECT_EQ(TextOf(Level(CLevelPanel::kPoints)), "1,000");

    PressKey(Qt::Key_O);
    WaitForPicture();
    EXPECT_THAT(TextOf(Get<CModelView>(CModelView::kCaption)), HasSubstr("Original"));
    // Moving the slider while the original is shown brings the reduced model back. The drag leads
    // to the lowest level there is.
    Drag(slider, slider->rect().center(), {0, 10});
    WaitForPicture();
    EXPECT_THAT(TextOf(Get<CModelView>(CModelView::kCaption)), HasSubstr("Reduced"));
    EXPECT_THAT(TextOf(Level(CLevelPanel::kLowest)), HasSubstr("As light as"));
    const double share = ToQString(GetControlText(Level(CLevelPanel::kShare))).toDouble() / 100;
    EXPECT_GT(share, 0);
    // The slider has to rest where that lowest level is, not where the mouse let go of it, and so
    // agree with the share in the field.
    EXPECT_NEAR(slider->value(), 1000 * std::sqrt(share), 2) << "there is no level below";
}

TEST_F(OptimizerWndTest, MarksWhatIsLeftOutOnlyWhileItIsChosen) {
    Open();
    const auto countMarks = [this] {
        WaitForPicture();
        const QImage picture = Get<CModelView>()->grab().toImage();
        int count = 0;
        // A pixel counts as marked if its blue is over 1.3 times its red. The model may have such
        // pixels of its own, hence the comparison with a count taken before anything is left out.
        for (int y = picture.height() / 4; y < picture.height(); ++y) // below the buttons
            for (int x = 0; x < picture.width(); ++x)
                count += picture.pixelColor(x, y).blue() > 1.3 * picture.pixelColor(x, y).red();
        return count;
    };
    const int without = countMarks();
    info->window->findChild<QTabWidget*>()->setCurrentIndex(1);
    CPartsTree* const tree = Get<CPartsTree>();
    tree->SelectItem(tree->GetChildItem(tree->GetRootItem()));
    tree->setFocus();
    // Space unticks the first part in the tree, which leaves it out.
    PressKey(Qt::Key_Space);
    EXPECT_GT(countMarks(), without + 100);
    Compute();
    EXPECT_NEAR(countMarks(), without, 10);
    Enter(CLevelPanel::kShare, "50");
    // Going back to the original after a computation doesn't bring the marks back either.
    PressKey(Qt::Key_O);
    EXPECT_NEAR(countMarks(), without, 10);
}

TEST_F(OptimizerWndTest, OffersWhatActsOnTheModel) {
    folder.Write("quad.obj", "v 0 0 0\nv 1 0 0\nv 1 1 0\nv 0 1 0\nf 1 2 3 4\n");
    // First a bare quad, for which these settings would change nothing, then one with a smoothing
    // angle, a texture and a hidden copy, which gives each of them something to act on. The window
    // isn't shown, as whether a control is enabled doesn't depend on that.
    for (const bool acts : {false, true}) {
        CRef<C3DScene> scene = Read("quad.obj");
        if (acts) {
            C3DGeomObject* const quad = WalkGeometry(*scene).begin()->object;
            quad->SetSmoothAngle(1); // normals are made of it
            scene->CreateNewMaterial(3)->AddMaterialMap(L"a.png", unsigned(-1), MAP_DIFFUSE, PROJECTION_PLANAR);
            auto* const hidden = new C3DSceneNode;
            // The hidden node shares the geometry of the visible one.
            hidden->SetObject(quad->Copy(COPY_INSTANCE));
            hidden->SetFlag(NODE_HIDDEN, true);
            scene->AddNode(nullptr, hidden);
        }
        Stop();
        info = InitOptimizer(scene.Detach(), CFileNameSpec(folder.File("quad.obj"), 0), nullptr, OPTIMIZER_SAVES);
        for (const unsigned id : {CSettingsPanel::kTextures, CSettingsPanel::kNormals, CSettingsPanel::kNormalTolerance,
                                  CSettingsPanel::kHiddenObjects})
            EXPECT_EQ(Get<CSettingsPanel>(id)->isEnabled(), acts) << id;
        EXPECT_FALSE(Get<CSettingsPanel>(CSettingsPanel::kTextureTolerance)->isEnabled()); // there are no seams
    }
}

TEST_F(OptimizerWndTest, HiddenObjectsThatAreLeftOutAreNotCounted) {
    CRef<C3DScene> scene = Read("lighthouse.obj");
    WalkNodes(*scene, OBJECT_POLYGON).begin()->node->SetFlag(NODE_HIDDEN, true);
    // Counted without the hidden object, and before the scene is given away.
    const std::string shown = ToUtf8(FromQString(FormatNumber(double(CountTriangles(*scene, false)))));
    info = InitOptimizer(scene.Detach(), CFileNameSpec(folder.File("lighthouse.obj"), 0), nullptr, OPTIMIZER_SAVES);
    Show(*info->window);
    // click() reaches the button even where its section is folded and a mouse could not.
    static_cast<QAbstractButton*>(Get<CSettingsPanel>(CSettingsPanel::kHiddenObjects))->click();
    for (const bool isComputed : {false, true}) {
        if (isComputed) Compute();
        WaitForPicture();
        EXPECT_EQ(TextOf(Level(CLevelPanel::kFaces)), shown);
        EXPECT_THAT(TextOf(Get<CModelView>(CModelView::kCaption)), HasSubstr(shown));
    }
}

TEST_F(OptimizerWndTest, AFormatThatCannotHideObjectsGetsTheVisibleOnesWithTheFacesThatWereSeen) {
    WriteWorld();
    // Half of the whole model, with the hidden cone, is made first and the visible triangles in it
    // are counted. That is what the user sees at 50 %, so the run to compare with is asked for
    // this number and not for a ratio.
    ASSERT_TRUE(folder.RunCommandLine("world.wrl seen.c4d --ratio 0.5"));
    const std::string seen = std::to_string(CountTriangles(*Read("seen.c4d"), false));
    const std::tuple<unsigned, const char*, std::string> levels[] = {{CLevelPanel::kShare, "50", "--faces " + seen},
                                                                     {CLevelPanel::kFaces, "70", "--faces 70"},
                                                                     {CLevelPanel::kShare, "100", "--ratio 1"}};
    for (const auto& [field, value, options] : levels) {
        // With -y the run replaces the file of the previous round without asking.
        ASSERT_TRUE(folder.RunCommandLine("world.wrl theirs.obj -y 2>log " + options));
        Open("world.wrl");
        Compute();
        Enter(field, value);
        CModalAnswers answers;
        answers.Then([](QWidget& dialog) {
            Fill(FindControl(&dialog, CSaveResultDlg::kName), "ours.obj");
            Click(FindControl(&dialog, IDOK));
        });
        // From the second round on the file exists, so a question about replacing it comes before
        // the message on hidden objects.
        if (folder.Has("ours.obj")) answers.Press(IDYES);
        answers.Press(IDOK);
        Click(Apply());
        EXPECT_EQ(folder.Compare("ours.obj", "theirs.obj"), "") << options;
        EXPECT_THAT(answers.GetMessages().last().toStdString(), HasSubstr("Hidden objects left out: 1."));
    }
}

TEST_F(OptimizerWndTest, TheFullLevelIsShownWithoutWhatTheSettingsDrop) {
    Open();
    Get<CSettingsPanel>(CSettingsPanel::kTextures)->setFocus();
    // End chooses the last entry of the list, which drops the textures.
    PressKey(Qt::Key_End);
    const auto showsStripes = [this] {
        WaitForPicture();
        const QImage picture = Get<CModelView>()->grab().toImage();
        int count = 0;
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x)
                count += picture.pixelColor(x, y).red() > 2 * picture.pixelColor(x, y).green();
        return count > 100;
    };
    EXPECT_TRUE(showsStripes());
    // The full level has to lose its texture both as the model itself and after flat faces were
    // merged, while the original still shows it.
    for (const bool isMerged : {false, true}) {
        if (isMerged) static_cast<QAbstractButton*>(Get<CSettingsPanel>(CSettingsPanel::kMergeFlat))->click();
        Compute();
        EXPECT_FALSE(showsStripes());
        PressKey(Qt::Key_O);
        EXPECT_TRUE(showsStripes());
    }
}

TEST_F(OptimizerWndTest, AChangedSettingAsksForAnotherComputationAndIsRemembered) {
    Open();
    Compute();
    Enter(CLevelPanel::kFaces, "2000");
    // On, off and on again. Switching back to what was computed makes the levels valid again
    // without another computation, so Apply is enabled in the second round.
    for (const bool isChanged : {true, false, true}) {
        Click(Get<CSettingsPanel>(CSettingsPanel::kLockPoints));
        EXPECT_EQ(Apply()->isEnabled(), !isChanged);
        EXPECT_EQ(Level(CLevelPanel::kCompute)->isVisible(), isChanged);
    }
    EXPECT_THAT(TextOf(Level(CLevelPanel::kMessage)), HasSubstr("compute again"));
    Compute();
    // The level entered before the change is still the one chosen after computing again.
    EXPECT_NEAR(info->optimizer->GetPlacedLevelInfo(MRINFO_CURRENT_FACES), 2000, 2);
    EXPECT_TRUE(info->optimizer->GetOptimizeMode() & OPTIMIZE_LOCK_POSITION);

    // Not so a distance, which is meant for this model; and a section that holds a change comes up open.
    EXPECT_FALSE(Get<CSettingsPanel>(CSettingsPanel::kMergeFlat)->isVisible());
    for (const unsigned id : {CSettingsPanel::kMergesPoints, CSettingsPanel::kLimitsError, CSettingsPanel::kMergeFlat})
        static_cast<QAbstractButton*>(Get<CSettingsPanel>(id))->click();
    // Ticking alone gives a distance of 0, which differs from the -1 that a new window starts
    // with.
    EXPECT_EQ(info->sheet->GetRecipe().settings.mergeDistance, 0);
    // Opening closes the first window, so what is found now comes from the remembered settings:
    // the mode is kept, the two limits are not.
    Open();
    EXPECT_TRUE(info->sheet->GetRecipe().settings.optimizeMode & OPTIMIZE_LOCK_POSITION);
    EXPECT_EQ(info->sheet->GetRecipe().settings.mergeDistance, -1);
    EXPECT_EQ(info->sheet->GetRecipe().settings.highestCost, -1);
    EXPECT_TRUE(Get<CSettingsPanel>(CSettingsPanel::kMergeFlat)->isVisible());
    EXPECT_FALSE(Get<CSettingsPanel>(CSettingsPanel::kLimitsError)->isVisible());
    Click(Get<CSettingsPanel>(CSettingsPanel::kDefaults));
    EXPECT_EQ(info->sheet->GetRecipe(), CLevelRecipe());
}

TEST_F(OptimizerWndTest, AStoppedComputationLeavesNoLevelsAndCanBeRepeated) {
    Open();
    static_cast<QAbstractButton*>(Level(CLevelPanel::kCompute))->click(); // so that its end cannot come between
    EXPECT_EQ(info->window->GetTaskbarList().GetState(), CTaskbarProgress::State::Normal);
    static_cast<QAbstractButton*>(Level(CLevelPanel::kStop))->click();
    EXPECT_EQ(info->window->GetTaskbarList().GetState(), CTaskbarProgress::State::None);
    // Stopping is a request. The computation ends some time later, and then the button to compute
    // comes back.
    ASSERT_TRUE(WaitFor([&] { return Level(CLevelPanel::kCompute)->isVisible(); }));
    EXPECT_FALSE(Apply()->isEnabled());
    Compute();
    Enter(CLevelPanel::kShare, "10");
    // A tenth of 14672 triangles.
    EXPECT_NEAR(info->optimizer->GetPlacedLevelInfo(MRINFO_CURRENT_FACES), 1467, 2);

    Click(Get<CSettingsPanel>(CSettingsPanel::kAutoStop));
    static_cast<QAbstractButton*>(Level(CLevelPanel::kCompute))->click();
    // Closing in the middle of a computation must end it and leave no result. The info stays valid
    // until StopOptimizer, so it can still be asked.
    info->window->close();
    EXPECT_EQ(GetOptimizerResult(info), nullptr);
}

TEST_F(OptimizerWndTest, AFailedSaveLeavesTheResultAndReplacingIsAsked) {
    // On Linux, writing to /dev/full fails for want of space, which stands in for a full disk. The
    // link has the ending that the dialog adds to "full", so it is found as an existing file.
    create_symlink("/dev/full", folder.Path() / "full.obj");
    const std::string before = folder.Read("lighthouse.obj");
    // Made while the source is still whole, since the last step of the test replaces it.
    ASSERT_TRUE(folder.RunCommandLine("lighthouse.obj theirs.obj --faces 2000"));
    Open();
    Compute();
    // The number must be taken over by saving, although Return was not pressed; the comparison at
    // the end would show a different level.
    Fill(Level(CLevelPanel::kFaces), "2000"); // without Return
    CModalAnswers answers;
    const auto saveAs = [](const char* name) {
        return [name](QWidget& dialog) {
            Fill(FindControl(&dialog, CSaveResultDlg::kName), name);
            Click(FindControl(&dialog, IDOK));
        };
    };
    // The name, then the question whether to replace the file, then the message that writing
    // failed.
    answers.Then(saveAs("full")).Press(IDYES).Press(IDOK);
    PressKey(Qt::Key_S, Qt::ControlModifier);
    EXPECT_THAT(answers.GetMessages().last().toStdString(), HasSubstr("No space left"));
    ASSERT_TRUE(info->window->isVisible());

    // The click on OK inside saveAs returns when the question has been answered with No. The
    // dialog is still open then, and this handler cancels it.
    answers.Then([&](QWidget& dialog) {
        saveAs("lighthouse.obj")(dialog);
        Click(FindControl(&dialog, IDCANCEL));
    });
    answers.Press(IDNO);
    Click(Apply());
    EXPECT_EQ(folder.Read("lighthouse.obj"), before);

    // Choosing to replace the model is consent enough: no question about the existing file is
    // expected, and the window closes after saving.
    answers.Then([](QWidget& dialog) {
        Click(FindControl(&dialog, CSaveResultDlg::kReplace));
        Click(FindControl(&dialog, IDOK));
    });
    Click(Apply());
    EXPECT_FALSE(info->window->isVisible());
    EXPECT_EQ(folder.Compare("lighthouse.obj", "theirs.obj"), "");
}

TEST_F(OptimizerWndTest, TheProposedNameHasTheShareThatIsShown) {
    Open();
    Compute();
    CModalAnswers answers;
    for (const char* share : {"12.5", "0.8", "100"}) {
        Enter(CLevelPanel::kShare, share);
        // The name comes without an ending. Cancelling keeps the window open for the next share.
        answers.Then([&](QWidget& dialog) {
            EXPECT_EQ(TextOf(FindControl(&dialog, CSaveResultDlg::kName)), std::string("lighthouse-") + share);
            Click(FindControl(&dialog, IDCANCEL));
        });
        Click(Apply());
    }
}

TEST_F(OptimizerWndTest, AFormatThatCannotBeWrittenAsksForAnother) {
    // Sources in a format that isn't written get a close relative. Both endings of "a.wrl.gz" are
    // taken off before the suffix is added.
    for (const auto& [source, result] : {std::pair("a.mb", "a-5.ma"), {"a.vrml", "a-5.wrl"}, {"a.wrl.gz", "a-5.wrl"}}) {
        CSaveResultDlg closest(folder.File(source), L"-5", false, nullptr);
        Show(closest);
        EXPECT_EQ(closest.GetFile(), folder.File(result));
    }
    CheckDialog("save",
                [&] { return std::make_unique<CSaveResultDlg>(folder.File("old.a3d"), L"-5", false, nullptr); });
    // No relative is known for this ending, so OBJ is proposed, and the model can't be replaced.
    CSaveResultDlg dialog(folder.File("old.a3d"), L"-5", false, nullptr);
    Show(dialog);
    EXPECT_FALSE(dialog.IsControlEnabled(CSaveResultDlg::kReplace));
    EXPECT_EQ(dialog.GetFile(), folder.File("old-5.obj"));
    // As long as no name has been typed, a new suffix goes into the proposed one.
    dialog.SetSuffix(L"-6");
    EXPECT_EQ(dialog.GetFile(), folder.File("old-6.obj"));
    // A relative folder counts from that of the model.
    Fill(dialog.GetDlgItem(CSaveResultDlg::kFolder), "light");
    EXPECT_EQ(dialog.GetFile(), folder.File("light/old-6.obj"));
    Fill(dialog.GetDlgItem(CSaveResultDlg::kFolder), ToQString(folder.File("")));
    Fill(dialog.GetDlgItem(CSaveResultDlg::kName), "new.stl");
    EXPECT_EQ(dialog.GetFile(), folder.File("new.stl"));
    Fill(dialog.GetDlgItem(CSaveResultDlg::kName), "new.st"); // its end is gone, and its format with it
    EXPECT_EQ(dialog.GetFile(), folder.File("new.st.obj"));
    // A folder of that name can't be replaced by a file, so OK has to refuse and leave the dialog
    // open for another name.
    create_directory(folder.Path() / "new.st.obj");
    CModalAnswers answers;
    answers.Press(IDOK);
    Click(dialog.GetDlgItem(IDOK));
    EXPECT_THAT(answers.GetMessages().last().toStdString(), HasSubstr("is a folder"));
    EXPECT_TRUE(dialog.isVisible());
    Fill(dialog.GetDlgItem(CSaveResultDlg::kName), "new.stl");
    dialog.GetDlgItem(CSaveResultDlg::kFormat)->setFocus();
    // Home chooses the first format in the list, whose ending then takes the place of the typed
    // one.
    PressKey(Qt::Key_Home);
    EXPECT_THAT(ToUtf8(dialog.GetFile()), AllOf(HasSubstr("/new."), Not(HasSubstr(".stl"))));
    // A typed name is no longer touched by the suffix.
    dialog.SetSuffix(L"-7");
    EXPECT_THAT(ToUtf8(dialog.GetFile()), HasSubstr("/new."));
    EXPECT_LT(dialog.GetDlgItem<QComboBox>(CSaveResultDlg::kFormat)->findData(".max"), 0);

    for (const auto& [source, result] : {std::pair{"scene.mb", "scene-5.ma"}, {"scene.wrl.gz", "scene-5.wrl"}}) {
        CSaveResultDlg other(folder.File(source), L"-5", false, nullptr);
        Show(other);
        EXPECT_FALSE(other.IsControlEnabled(CSaveResultDlg::kReplace));
        EXPECT_EQ(other.GetFile(), folder.File(result));
    }
}

TEST_F(OptimizerWndTest, ReplacingAModelKeepsWhatElseItsFileHolds) {
    using namespace std::string_literals;
    // A chunk has a name of four letters, a length of four bytes with the highest first, here 2,
    // and then its content. The s makes a std::string of the whole literal; otherwise it would end
    // at the first zero byte.
    const std::string unknownChunk = "MINE\0\0\0\2ab"s; // stands for lights, cameras and shaders
    // A fifth of the model is about 2934 triangles, so the levels of 2000 and 1000 asked for below
    // are both real reductions.
    ASSERT_TRUE(folder.RunCommandLine("lighthouse.obj a.lxo --ratio 0.2"));
    folder.Write("a.lxo", folder.Read("a.lxo") + unknownChunk);
    ASSERT_TRUE(folder.RunCommandLine("a.lxo other.lxo --faces 2000"));
    EXPECT_THAT(folder.Read("other.lxo"), EndsWith(unknownChunk));
    // Here the file is read and replaced by the same run, after the case of another target.
    ASSERT_TRUE(folder.RunCommandLine("a.lxo a.lxo --faces 2000"));
    EXPECT_NEAR(Read("a.lxo")->GetFaceNbr(), 2000, 2);

    Open("a.lxo");
    Compute();
    Enter(CLevelPanel::kFaces, "1000");
    CModalAnswers answers;
    answers.Then([](QWidget& dialog) {
        EXPECT_THAT(TextOf(FindControl(&dialog, CSaveResultDlg::kReplace)), HasSubstr("keep the rest"));
        Click(FindControl(&dialog, CSaveResultDlg::kReplace));
        Click(FindControl(&dialog, CSaveResultDlg::kShowOptions));
        Click(FindControl(&dialog, IDOK));
    });
    answers.Then([](QWidget& sheet) {
        // Joining all objects into one isn't offered when the rest of the file is kept.
        EXPECT_FALSE(GetExportCheck(sheet, EXPORT_CONCATENATE)->isEnabled());
        Click(FindControl(&sheet, IDOK));
    });
    Click(Apply());
    EXPECT_THAT(folder.Read("a.lxo"), EndsWith(unknownChunk));
    EXPECT_NEAR(Read("a.lxo")->GetFaceNbr(), 1000, 2);
}

TEST_F(OptimizerWndTest, ReplacingAModelFirstTellsWhatThatCosts) {
    ASSERT_TRUE(folder.RunCommandLine("lighthouse.obj a.x --ratio 0.1"));
    // Something that a reduced model can't carry over, which makes replacing the file a loss.
    folder.Write("a.x", folder.Read("a.x") + "\nAnimationSet Walk { }\n");
    const std::string before = folder.Read("a.x");
    Open("a.x");
    // The remark is given by hand, as the fixture reads the model itself. The warning before
    // replacing has to repeat it.
    info->window->SetRemarks(L"Left out: AnimationSet");
    Compute();
    Enter(CLevelPanel::kShare, "50");
    CModalAnswers answers;
    const auto replace = [](QWidget& dialog) {
        Click(FindControl(&dialog, CSaveResultDlg::kReplace));
        Click(FindControl(&dialog, IDOK));
    };
    // Declining the warning leads to a new dialog with the choice, which needs an answer of its
    // own. By then the file must be untouched.
    answers.Then(replace).Press(IDNO).Then([&](QWidget& dialog) { // back to the choice
        EXPECT_EQ(folder.Read("a.x"), before);
        replace(dialog);
    });
    answers.Press(IDYES);
    Click(Apply());
    EXPECT_THAT(answers.GetMessages().first().toStdString(), HasSubstr("AnimationSet"));
    EXPECT_NE(folder.Read("a.x"), before);
}

TEST_F(OptimizerWndTest, ReplacingAModelAlsoTellsWhatTheSettingsLeaveOut) {
    Open();
    QWidget* const textures = Get<CSettingsPanel>(CSettingsPanel::kTextures);
    textures->setFocus();
    PressKey(Qt::Key_End);
    CRef<C3DScene> scene = Read("lighthouse.obj");
    WalkNodes(*scene, OBJECT_POLYGON).begin()->node->SetFlag(NODE_HIDDEN, true);
    // The first window served to set the textures to be dropped. The second takes that over from
    // the remembered settings and gets a model with a hidden object.
    Stop();
    info = InitOptimizer(scene.Detach(), CFileNameSpec(folder.File("lighthouse.obj"), 0), nullptr, OPTIMIZER_SAVES);
    Show(*info->window);
    static_cast<QAbstractButton*>(Get<CSettingsPanel>(CSettingsPanel::kHiddenObjects))->click();
    Compute();
    CModalAnswers answers;
    answers.Then([](QWidget& dialog) {
        Click(FindControl(&dialog, CSaveResultDlg::kReplace));
        Click(FindControl(&dialog, IDOK));
    });
    // No to the warning, then Cancel in the choice that returns.
    answers.Press(IDNO).Press(IDCANCEL);
    Click(Apply());
    // Both losses are named. Colours are not, although dropping them could be reported in the same
    // way, because this model has none.
    EXPECT_THAT(answers.GetMessages().first().toStdString(),
                AllOf(HasSubstr("hidden objects"), HasSubstr("texture coordinates"), Not(HasSubstr("colors"))));
}

TEST_F(OptimizerWndTest, SavingTellsLikeARunWhereAClosedSurfaceHasComeToTouchItself) {
    WriteRings("ring.obj", 1);
    ASSERT_TRUE(folder.RunCommandLine("ring.obj theirs.obj --ratio 0.05 2>log"));
    std::smatch told;
    // The match points into this string, so it must have a name and live as long as the match is
    // used.
    const std::string log = folder.Read("log");
    ASSERT_TRUE(std::regex_search(log, told, std::regex("touches itself at [0-9]+ edges"))) << log;

    Open("ring.obj");
    Compute();
    Enter(CLevelPanel::kShare, "5");
    CModalAnswers answers;
    answers.Then([](QWidget& dialog) {
        Click(FindControl(&dialog, CSaveResultDlg::kReplace));
        Click(FindControl(&dialog, IDOK));
    });
    // Replacing is declined after the warning, and then a copy is saved. That needs no question,
    // but the same finding is told afterwards.
    answers.Press(IDNO).Then([](QWidget& dialog) {
        Click(FindControl(&dialog, CSaveResultDlg::kCopy));
        Click(FindControl(&dialog, IDOK));
    });
    answers.Press(IDOK);
    Click(Apply());
    EXPECT_TRUE(folder.Has("ring-5.obj"));
    ASSERT_EQ(answers.GetMessages().size(), 2);
    // Question and message have to give the number of edges that the run gave, in the same words.
    for (const QString& message : answers.GetMessages()) EXPECT_THAT(message.toStdString(), HasSubstr(told.str()));
}

TEST_F(OptimizerWndTest, TouchingSurfacesAreToldWhereAllIsOneMesh) {
    WriteRings("rings.obj", 2);
    const struct {
        const char* result;
        bool hidesOne, joins, isTold;
    } cases[] = {
        {"a.obj", false, false, false},
        {"a.stl", false, false, true},
        {"b.obj", true, false, true},
        {"c.obj", false, true, true},
    };
    for (const auto& [result, hidesOne, joins, isTold] : cases) {
        Stop();
        CRef<C3DScene> scene = Read("rings.obj");
        WalkNodes(*scene, OBJECT_POLYGON).begin()->node->SetFlag(NODE_HIDDEN, hidesOne);
        info = InitOptimizer(scene.Detach(), CFileNameSpec(folder.File("rings.obj"), 0), nullptr, OPTIMIZER_SAVES);
        Show(*info->window);
        Compute();
        Enter(CLevelPanel::kShare, "5");
        CModalAnswers answers;
        answers.Then([&](QWidget& dialog) {
            Fill(FindControl(&dialog, CSaveResultDlg::kName), result);
            if (joins) Click(FindControl(&dialog, CSaveResultDlg::kShowOptions));
            Click(FindControl(&dialog, IDOK));
        });
        // The sheet with the options comes after the dialog for the name, so its answer is queued
        // second.
        if (joins)
            answers.Then([](QWidget& sheet) {
                static_cast<QAbstractButton*>(GetExportCheck(sheet, EXPORT_CONCATENATE))->click();
                Click(FindControl(&sheet, IDOK));
            });
        // Queued just where a message is expected, since an answer that nobody asks for would be
        // left over.
        if (isTold) answers.Press(IDOK);
        Click(Apply());
        EXPECT_TRUE(folder.Has(result));
        const auto isToldIn = [](const std::string& text) { return text.find("touches itself") != text.npos; };
        EXPECT_EQ(isToldIn(answers.GetMessages().join(' ').toStdString()), isTold) << result;
        if (hidesOne || joins) continue; // no run can be asked for that
        ASSERT_TRUE(folder.RunCommandLine("rings.obj run-" + std::string(result) + " --ratio 0.05 2>log"));
        EXPECT_EQ(isToldIn(folder.Read("log")), isTold) << result;
    }
}

TEST_F(OptimizerWndTest, AnOpenModelFollowsThePreferences) {
    create_directory(folder.Path() / "pictures");
    // The model still names the picture, but it is no longer beside it.
    rename(folder.Path() / "lighthouse.png", folder.Path() / "pictures/lighthouse.png");
    Open();
    info->window->SetRemarks(C3DIo::TellMissingPictures(info->sheet->GetLevels().GetModel()));
    QWidget* const remarks = Get<CModelView>(CModelView::kRemarks);
    EXPECT_TRUE(remarks->isVisible());
    const auto setFolders = [this](const QString& folders) {
        CModalAnswers answers;
        answers.Then([&](QWidget& dialog) {
            auto* const list = FindControl<QPlainTextEdit>(&dialog, C3DPreferencesDlg::kTextureFolders);
            list->setPlainText(folders);
            Click(FindControl(&dialog, IDOK));
        });
        // The menu entry is found by its text and triggered directly. The dialog it opens is modal
        // and ends before the loop goes on.
        for (QAction* action : info->window->findChildren<QAction*>())
            if (action->text().contains("Preferences")) action->trigger();
        Settle();
    };
    setFolders(ToQString(folder.File("pictures")));
    EXPECT_FALSE(remarks->isVisible());
    // Without the folder the picture is missing again, so the remark has to come back as well as
    // go.
    setFolders({});
    EXPECT_TRUE(remarks->isVisible());
}

TEST_F(OptimizerWndTest, LettersGoToTheListThatHasTheFocus) {
    Open();
    auto* const edges = static_cast<QAbstractButton*>(Get<CModelView>(CModelView::kEdges));
    QWidget* const borders = Get<CSettingsPanel>(CSettingsPanel::kBorders);
    borders->setFocus();
    // In a list the letter chooses the entry that begins with it, while in the view it switches
    // the edges on. The same key must not do both.
    PressKey(Qt::Key_E);
    EXPECT_FALSE(edges->isChecked());
    EXPECT_EQ(TextOf(borders), "Exclude Borders");
    Get<CModelView>()->setFocus();
    PressKey(Qt::Key_E);
    EXPECT_TRUE(edges->isChecked());
}

TEST_F(OptimizerWndTest, TheKeyOfATabLeadsIntoItsPageAlsoWhenThatIsInFront) {
    Open();
    const std::pair<Qt::Key, QWidget*> tabs[] = {{Qt::Key_O, Get<CPartsTree>()},
                                                 {Qt::Key_E, Get<CSettingsPanel>(CSettingsPanel::kBorders)}};
    for (const auto& [key, control] : tabs)
        for (int i = 0; i < 2; ++i) {
            Get<CModelView>()->setFocus();
            PressKey(key, Qt::AltModifier);
            EXPECT_TRUE(control->hasFocus()) << i;
        }
}

TEST_F(OptimizerWndTest, TheFormatsOptionsCountAndCanBeCancelledWithoutAWarning) {
    Open();
    Compute();
    CModalAnswers answers;
    answers.Then([](QWidget& dialog) {
        Click(FindControl(&dialog, CSaveResultDlg::kShowOptions));
        Click(FindControl(&dialog, IDOK));
    });
    // This cancels the sheet with the options: nothing is written, no message appears and the
    // window stays.
    answers.Press(IDCANCEL);
    Click(Apply());
    ASSERT_TRUE(info->window->isVisible());
    EXPECT_FALSE(folder.Has("lighthouse-100.obj"));

    // The first dialog is just confirmed. That the sheet follows shows that the wish for options
    // was remembered after cancelling.
    answers.Press(IDOK).Then([](QWidget& sheet) {
        Click(GetExportCheck(sheet, EXPORT_REMOVE_UV));
        Click(FindControl(sheet.findChild<C3DExportPage*>(), C3DExportPage::kReport));
        Click(FindControl(&sheet, IDOK));
    });
    answers.Then([](QWidget& report) {
        // The report's class is checked by name, through Qt's own type information.
        EXPECT_TRUE(report.inherits("CLogInfo"));
        report.close();
    });
    Click(Apply());
    EXPECT_TRUE(answers.GetMessages().isEmpty());
    // There are faces but no texture coordinates, so the option set in the sheet reached the file.
    EXPECT_THAT(folder.Read("lighthouse-100.obj"), AllOf(HasSubstr("\nf "), Not(HasSubstr("\nvt "))));
}

TEST_F(OptimizerWndTest, TheChoiceForAFormatIsRemembered) {
    std::filesystem::remove(ToUtf8(CFileIo::GetPreferencesFilePath())); // another test may have asked for reports
    Open();
    Compute();
    CModalAnswers answers;
    // Saves under a name and flips one option, after checking that it stands where the last save
    // left it. withHidden says whether the option for hidden objects is enabled and ticked.
    const auto saveAs = [&](const char* name, bool isTicked, bool withHidden = true) {
        answers.Then([name](QWidget& dialog) {
            Fill(FindControl(&dialog, CSaveResultDlg::kName), name);
            Click(FindControl(&dialog, CSaveResultDlg::kShowOptions));
            Click(FindControl(&dialog, IDOK));
        });
        answers.Then([=](QWidget& sheet) {
            auto* const check = static_cast<QAbstractButton*>(GetExportCheck(sheet, EXPORT_KEEP_MATERIALS));
            EXPECT_EQ(check->isChecked(), isTicked);
            // Read as a property because the function returns a plain QWidget.
            EXPECT_EQ(GetExportCheck(sheet, EXPORT_HIDDEN_OBJECTS)->property("checked").toBool(), withHidden);
            EXPECT_EQ(GetExportCheck(sheet, EXPORT_HIDDEN_OBJECTS)->isEnabled(), withHidden);
            check->click();
            Click(FindControl(&sheet, IDOK));
        });
        if (!withHidden) answers.Press(IDOK); // told that they are left out
        Click(Apply());
    };
    saveAs("first.obj", false);
    Open();
    Compute();
    // A new window finds the tick set by the first save and takes it away again, so the third save
    // expects none.
    saveAs("second.obj", true);
    WriteWorld();
    Open("world.wrl");
    Compute();
    // This model has a hidden object, and OBJ can't hide any, so the option is off and disabled.
    saveAs("third.obj", false, false);
}

TEST_F(OptimizerWndTest, AMaterialOpensItsTexturesAndAChangedOneIsNotLost) {
    Open();
    C2DFrameViewer* const viewer = OpenTextures();
    ASSERT_TRUE(viewer);
    EXPECT_EQ(viewer->GetCurrentFilePath().GetFileName(), folder.File("lighthouse.png"));

    // The flag alone makes closing ask. Cancel must keep the window, and No closes it without
    // saving the picture.
    viewer->SetModifiedFlag(true);
    CModalAnswers answers;
    answers.Press(IDCANCEL);
    info->window->close();
    EXPECT_TRUE(info->window->isVisible());
    answers.Press(IDNO);
    info->window->close();
    EXPECT_FALSE(info->window->isVisible());
}

TEST_F(OptimizerWndTest, AChangedTextureFromWithinAModelOutlivesItAndGoesIntoTheResult) {
    ASSERT_TRUE(folder.RunCommandLine("lighthouse.obj a.skp --ratio 0.1"));
    Open("a.skp");
    Compute();
    C2DFrameViewer* const viewer = OpenTextures();
    ASSERT_TRUE(viewer);
    // The picture comes from inside the model file and was put into a temporary one, so a change
    // saved there would be lost with it.
    ASSERT_TRUE(fileIsTemporary(viewer->GetCurrentFilePath().GetFileName()));
    // Inverted so that its content differs from the original and can be recognised in the result.
    viewer->GetCurrentLayerBitmap()->Invert(false);
    viewer->SetModifiedFlag(true);
    CModalAnswers answers;
    // The changed texture is asked about first, with Yes and a file of its own, and the name for
    // the model comes after. The result can therefore use the new picture.
    answers.Press(IDYES).Then([this](QWidget& dialog) { // closing asks
        dialog.findChild<QLineEdit*>("fileNameEdit")->setText(ToQString(folder.File("mine.png")));
        static_cast<QDialog&>(dialog).accept();
    });
    answers.Then([](QWidget& dialog) {
        Fill(FindControl(&dialog, CSaveResultDlg::kName), "result.obj");
        Click(FindControl(&dialog, IDOK));
    });
    Click(Apply());
    // The window is closed before looking, so what is found doesn't depend on its temporary files.
    Stop();
    ASSERT_TRUE(folder.Has("mine.png"));
    CRef<C3DScene> result = Read("result.obj");
    std::vector<std::string> textures;
    // Pictures are compared by content, so the name under which the result refers to one doesn't
    // matter.
    for (const C3DMaterial* material : WalkMaterials(*result))
        if (const CMaterialMap* map = material->GetDiffuseMaps())
            textures.push_back(folder.Read(ToUtf8(fileStripPath(map->GetBitmapPath(result.Get())))));
    EXPECT_THAT(textures, testing::Contains(folder.Read("mine.png")));
}

TEST_F(OptimizerWndTest, ShowsHowFarASymmetryGoesAndWarnsOfWhatHasNone) {
    Open();
    QWidget* const edges = Get<CSettingsPanel>(CSettingsPanel::kSymetricEdges);
    QWidget* const below = Get<CSettingsPanel>(CSettingsPanel::kLockPoints);
    const auto getPlace = [below] { return below->mapToGlobal(QPoint()).y(); };
    const int place = getPlace();
    EXPECT_FALSE(edges->isVisible());
    Get<CSettingsPanel>(CSettingsPanel::kSymmetry)->setFocus();
    PressKey(Qt::Key_Down);
    // The edges are counted in the background, so the line appears some time after the choice.
    ASSERT_TRUE(WaitFor([&] { return edges->isVisible(); }));
    Settle();
    const int placeWithEdges = getPlace();
    EXPECT_GT(placeWithEdges, place);
    // An empty value hides no line: the controls below must not jump up and down whenever the
    // count is renewed.
    info->sheet->ShowSymetricEdges({}); // as while they are counted again
    Settle();
    EXPECT_EQ(getPlace(), placeWithEdges);
    info->sheet->ShowSymetricEdges(7664);
    EXPECT_EQ(TextOf(edges), "Symmetric edges: 7664");
    EXPECT_FALSE(Get<CModelView>(CModelView::kRemarks)->isVisible());
    Compute();
    // One object lacks the symmetry, and the warning names it. Before the computation there was no
    // remark.
    ASSERT_EQ(info->sheet->GetLevels().GetWarnings().GetSize(), 1);
    EXPECT_THAT(ToUtf8(info->sheet->GetLevels().GetWarnings()[0]), HasSubstr("\"island\""));
    EXPECT_TRUE(Get<CModelView>(CModelView::kRemarks)->isVisible());
}

TEST_F(OptimizerWndTest, AHostIsHiddenMeanwhileAndGetsTheLevelThatWasApplied) {
    QWidget host, shownTool(&host, Qt::Tool), hiddenTool(&host, Qt::Tool);
    host.show();
    shownTool.show();
    const CRef<C3DScene> empty(new C3DScene);
    // A scene without geometry gives no optimizer, and then the host must not be hidden.
    EXPECT_EQ(InitOptimizer(empty.Get(), {}, &host, 0), nullptr);
    EXPECT_TRUE(host.isVisible());

    StartOptimizedFileNotes();
    Open("lighthouse.obj", 0, &host);
    EXPECT_FALSE(host.isVisible() || shownTool.isVisible());
    EXPECT_EQ(GetCurrentOptimizedFile(), folder.File("lighthouse.obj"));
    // StartOptimizer doesn't return until the window is done, so the clicks are put in the event
    // queue beforehand and run inside that call.
    QTimer::singleShot(0, [&] {
        Compute();
        Click(Apply());
    });
    StartOptimizer(info, 0.5f);
    EXPECT_TRUE(info->flags & OPTIMIZER_OWNS_SCENE);
    const C3DScene* const result = GetOptimizerResult(info);
    ASSERT_NE(result, nullptr);
    // The level is the 0.5 passed at the start, as nothing else was entered: 7336 of 14672
    // triangles.
    EXPECT_NEAR(result->GetFaceNbr(), 14672 / 2, 2);
    EXPECT_EQ(info->optimizer->GetScene(GETSCENE_WORKING), nullptr);
    Stop();
    // What was visible comes back. The tool that was hidden before must stay so, which means that
    // the state of each is kept and not all are simply shown.
    EXPECT_TRUE(host.isVisible() && shownTool.isVisible() && !hiddenTool.isVisible());
    EXPECT_EQ(GetCurrentOptimizedFile(), L"");
    EXPECT_NE(OmbrevaxResourceHandle(), nullptr);
}

TEST_F(OptimizerWndTest, FitsInEveryLook) {
    CheckInEveryLook("optimizer", [&](const WindowCheck& check) {
        Open();
        info->window->showNormal();
        info->window->resize(1360, 860);
        // A remark and a part that is left out are added so that they take their room in the
        // picture as well.
        info->window->SetRemarks(L"A texture is missing.");
        CPartsTree* const tree = Get<CPartsTree>();
        tree->UserCheckItem(tree->GetChildItem(tree->GetRootItem()), TreeUnchecked);
        Compute();
        Enter(CLevelPanel::kShare, "10");
        check(*info->window);
    });
}

/// The last, as the window's size is remembered.
TEST_F(OptimizerWndTest, FitsOnASmallScreenWithALargeFont) {
    const int screen = QGuiApplication::primaryScreen()->availableGeometry().width();
    for (const TextLanguage language : {TextLanguage::English, TextLanguage::French}) {
        // The font grows with the screen: 12 at a width of 800, 24 at 1600. Multiplying first
        // keeps the division of whole numbers from losing the fraction too early.
        const CLook look(language, 12 * screen / 800);
        Open();
        info->window->showNormal();
        info->window->resize(screen, 600);
        Compute();
        // A window can't be made narrower than its contents allow, so a greater width here would
        // mean that some text no longer fits.
        EXPECT_EQ(info->window->width(), screen);
        SaveScreenshot(*info->window, language == TextLanguage::French ? "optimizer-small-fr" : "optimizer-small-en");
    }
}

}
