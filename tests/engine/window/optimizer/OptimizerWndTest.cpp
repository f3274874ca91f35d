#include "engine/window/common/SettingsPanel.h"
#include "engine/window/optimizer/LevelPanel.h"
#include "engine/window/optimizer/ModelView.h"
#include "engine/window/optimizer/OmbrevaxSheet.h"
#include "engine/window/optimizer/PartsTree.h"
#include "engine/window/optimizer/SaveResultDlg.h"
#include "platform/ui/QtText.h"
#include "tests/engine/window/WindowTest.h"

#include <QAbstractButton>
#include <QSlider>
#include <QTabWidget>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class OptimizerWndTest : public WindowTest {
protected:
    ~OptimizerWndTest() override { Stop(); }

    void Open(const std::string& name = "lighthouse.obj", unsigned flags = OPTIMIZER_SAVES, QWidget* host = nullptr) {
        Stop();
        info = InitOptimizer(Read(name).Detach(), CFileNameSpec(folder.File(name), 0), host, flags);
        Show(*info->window);
    }
    void Stop() {
        if (info) StopOptimizer(std::exchange(info, nullptr));
    }
    template <class Part> Part* Get() const { return info->window->findChild<Part*>(); }
    template <class Part> QWidget* Get(unsigned id) const { return FindControl(Get<Part>(), id); }
    QWidget* Level(unsigned id) const { return Get<CLevelPanel>(id); }
    QWidget* Apply() const { return Get<COmbrevaxSheet>(IDOK); }
    static std::string TextOf(const QWidget* control) { return ToUtf8(GetControlText(control)); }

    void WaitForPicture() {
        ASSERT_TRUE(WaitFor([&] { return Get<CModelView>()->IsUpToDate(); }, 120000));
    }
    void Compute() {
        Click(Level(CLevelPanel::kCompute));
        ASSERT_TRUE(WaitFor([&] { return Level(CLevelPanel::kSlider)->isVisible(); }, 120000));
        WaitForPicture();
    }
    void Enter(unsigned field, const QString& text) {
        Fill(Level(field), text);
        PressKey(Qt::Key_Return);
        WaitForPicture();
    }

    _OmbrevaxInfo* info = nullptr;
};

TEST_F(OptimizerWndTest, SliderAndFieldsShowTheSameLevel) {
    Open();
    EXPECT_FALSE(Apply()->isEnabled());
    EXPECT_FALSE(Get<CSettingsPanel>(CSettingsPanel::kColours)->isEnabled());
    EXPECT_TRUE(Get<CSettingsPanel>(CSettingsPanel::kTextures)->isEnabled());
    Compute();
    auto* const slider = static_cast<QSlider*>(Level(CLevelPanel::kSlider));

    Enter(CLevelPanel::kShare, "25");
    EXPECT_EQ(slider->value(), 500);
    EXPECT_NEAR(info->optimizer->GetPlacedLevelInfo(MRINFO_CURRENT_FACES), 14672 / 4, 2);
    Enter(CLevelPanel::kPoints, "1,000");
    EXPECT_EQ(TextOf(Level(CLevelPanel::kPoints)), "1,000");
    EXPECT_EQ(info->optimizer->GetPlacedLevelInfo(MRINFO_CURRENT_POINTS), 1000);
    EXPECT_LT(slider->value(), 400);
    Enter(CLevelPanel::kPoints, "few");
    EXPECT_EQ(TextOf(Level(CLevelPanel::kPoints)), "1,000");

    PressKey(Qt::Key_O);
    WaitForPicture();
    EXPECT_THAT(TextOf(Get<CModelView>(CModelView::kCaption)), HasSubstr("Original"));
    Drag(slider, slider->rect().center(), {0, 10});
    WaitForPicture();
    EXPECT_THAT(TextOf(Get<CModelView>(CModelView::kCaption)), HasSubstr("Reduced"));
    EXPECT_THAT(TextOf(Level(CLevelPanel::kLowest)), HasSubstr("As light as"));
}

TEST_F(OptimizerWndTest, AChangedSettingAsksForAnotherComputationAndIsRemembered) {
    Open();
    Compute();
    Enter(CLevelPanel::kFaces, "2000");
    for (const bool isChanged : {true, false, true}) {
        Click(Get<CSettingsPanel>(CSettingsPanel::kLockPoints));
        EXPECT_EQ(Apply()->isEnabled(), !isChanged);
        EXPECT_EQ(Level(CLevelPanel::kCompute)->isVisible(), isChanged);
    }
    EXPECT_THAT(TextOf(Level(CLevelPanel::kMessage)), HasSubstr("compute again"));
    Compute();
    EXPECT_NEAR(info->optimizer->GetPlacedLevelInfo(MRINFO_CURRENT_FACES), 2000, 2);
    EXPECT_TRUE(info->optimizer->GetOptimizeMode() & OPTIMIZE_LOCK_POSITION);

    Open();
    EXPECT_TRUE(info->sheet->GetRecipe().settings.optimizeMode & OPTIMIZE_LOCK_POSITION);
    Click(Get<CSettingsPanel>(CSettingsPanel::kDefaults));
    EXPECT_EQ(info->sheet->GetRecipe(), CLevelRecipe());
}

TEST_F(OptimizerWndTest, AStoppedComputationLeavesNoLevelsAndCanBeRepeated) {
    Open();
    static_cast<QAbstractButton*>(Level(CLevelPanel::kCompute))->click(); // so that its end cannot come between
    EXPECT_EQ(info->window->GetTaskbarList().GetState(), CTaskbarProgress::State::Normal);
    static_cast<QAbstractButton*>(Level(CLevelPanel::kStop))->click();
    EXPECT_EQ(info->window->GetTaskbarList().GetState(), CTaskbarProgress::State::None);
    ASSERT_TRUE(WaitFor([&] { return Level(CLevelPanel::kCompute)->isVisible(); }));
    EXPECT_FALSE(Apply()->isEnabled());
    Compute();
    Enter(CLevelPanel::kShare, "10");
    EXPECT_NEAR(info->optimizer->GetPlacedLevelInfo(MRINFO_CURRENT_FACES), 1467, 2);

    Click(Get<CSettingsPanel>(CSettingsPanel::kAutoStop));
    static_cast<QAbstractButton*>(Level(CLevelPanel::kCompute))->click();
    info->window->close();
    EXPECT_EQ(GetOptimizerResult(info), nullptr);
}

TEST_F(OptimizerWndTest, AFailedSaveLeavesTheResultAndReplacingIsAsked) {
    create_symlink("/dev/full", folder.Path() / "full.obj");
    const std::string before = folder.Read("lighthouse.obj");
    ASSERT_TRUE(folder.RunCommandLine("lighthouse.obj theirs.obj --faces 2000"));
    Open();
    Compute();
    Fill(Level(CLevelPanel::kFaces), "2000"); // without Return
    CModalAnswers answers;
    const auto saveAs = [](const char* name) {
        return [name](QWidget& dialog) {
            Fill(FindControl(&dialog, CSaveResultDlg::kName), name);
            Click(FindControl(&dialog, IDOK));
        };
    };
    answers.Then(saveAs("full")).Press(IDYES).Press(IDOK);
    PressKey(Qt::Key_S, Qt::ControlModifier);
    EXPECT_THAT(answers.GetMessages().last().toStdString(), HasSubstr("No space left"));
    ASSERT_TRUE(info->window->isVisible());

    answers.Then([&](QWidget& dialog) {
        saveAs("lighthouse.obj")(dialog);
        Click(FindControl(&dialog, IDCANCEL));
    });
    answers.Press(IDNO);
    Click(Apply());
    EXPECT_EQ(folder.Read("lighthouse.obj"), before);

    answers.Then([](QWidget& dialog) {
        Click(FindControl(&dialog, CSaveResultDlg::kReplace));
        Click(FindControl(&dialog, IDOK));
    });
    Click(Apply());
    EXPECT_FALSE(info->window->isVisible());
    EXPECT_EQ(folder.Compare("lighthouse.obj", "theirs.obj"), "");
}

TEST_F(OptimizerWndTest, AFormatThatCannotBeWrittenAsksForAnother) {
    CheckDialog("save", [&] { return std::make_unique<CSaveResultDlg>(folder.File("old.a3d"), L"-5", nullptr); });
    CSaveResultDlg dialog(folder.File("old.a3d"), L"-5", nullptr);
    Show(dialog);
    EXPECT_FALSE(dialog.IsControlEnabled(CSaveResultDlg::kReplace));
    EXPECT_EQ(dialog.GetFile(), folder.File("old-5.obj"));
    Fill(dialog.GetDlgItem(CSaveResultDlg::kName), "new.stl");
    EXPECT_EQ(dialog.GetFile(), folder.File("new.stl"));
}

TEST_F(OptimizerWndTest, AHostIsHiddenMeanwhileAndGetsTheLevelThatWasApplied) {
    QWidget host, shownTool(&host, Qt::Tool), hiddenTool(&host, Qt::Tool);
    host.show();
    shownTool.show();
    const CRef<C3DScene> empty(new C3DScene);
    EXPECT_EQ(InitOptimizer(empty.Get(), {}, &host, 0), nullptr);
    EXPECT_TRUE(host.isVisible());

    Open("lighthouse.obj", 0, &host);
    EXPECT_FALSE(host.isVisible() || shownTool.isVisible());
    EXPECT_EQ(GetProfileString(L"settings", L"CurrentOptimizedFile"), folder.File("lighthouse.obj"));
    QTimer::singleShot(0, [&] {
        Compute();
        Click(Apply());
    });
    StartOptimizer(info, 0.5f);
    EXPECT_TRUE(info->flags & OPTIMIZER_OWNS_SCENE);
    const C3DScene* const result = GetOptimizerResult(info);
    ASSERT_NE(result, nullptr);
    EXPECT_NEAR(result->GetFaceNbr(), 14672 / 2, 2);
    EXPECT_EQ(info->optimizer->GetScene(GETSCENE_WORKING), nullptr);
    Stop();
    EXPECT_TRUE(host.isVisible() && shownTool.isVisible() && !hiddenTool.isVisible());
    EXPECT_EQ(GetProfileString(L"settings", L"CurrentOptimizedFile"), L"");
    EXPECT_NE(OmbrevaxResourceHandle(), nullptr);
}

TEST_F(OptimizerWndTest, FitsInEveryLook) {
    CheckInEveryLook("optimizer", [&](const WindowCheck& check) {
        Open();
        info->window->showNormal();
        info->window->resize(1360, 860);
        info->window->SetRemarks(L"A texture is missing.");
        CPartsTree* const tree = Get<CPartsTree>();
        tree->UserCheckItem(tree->GetChildItem(tree->GetRootItem()), TreeUnchecked);
        Compute();
        Enter(CLevelPanel::kShare, "10");
        check(*info->window);
    });
}

}
