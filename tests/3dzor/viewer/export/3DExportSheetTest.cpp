/*
 * Runs exports through C3DIo and operates the dialogs that come up on the way. The dialogs are
 * modal, so their answers are queued in CModalAnswers before the call that opens them, in the
 * order of their appearance. What counts in the end is the written file, or that there is none.
 */
#include "3dzor/viewer/export/3DExportSheet.h"
#include "3dzor/scene/3DZor.h"
#include "3dzor/scene/io/3DIo.h"
#include "3dzor/scene/tree/Scene.h"
#include "3dzor/viewer/3DZorUi.h"
#include "tests/TemporaryFolder.h"
#include "tests/windows/DialogCheck.h"
#include "tests/windows/Driver.h"
#include "zortools/ui/ZorToolsUi.h"

#include <QComboBox>
#include <gmock/gmock.h>

namespace {

class ExportSheetTest : public testing::Test {
protected:
    // The scope in windows is a member, so it is set up before this body runs and goes only after
    // the destructor has closed both modules.
    ExportSheetTest() {
        Init3DZor(0);
        Init3DZorUi();
    }
    ~ExportSheetTest() override {
        Close3DZorUi();
        Close3DZor(0);
    }

    bool Save(const std::string& name) {
        // A single face with four corners, so that a file written as triangles can be told from
        // one written as is.
        const CString source = folder.Write("quad.obj", "v 0 0 0\nv 1 0 0\nv 1 1 0\nv 0 1 0\nf 1 2 3 4\n");
        const CRef<C3DScene> scene(C3DIo({source, 0}, FILE_PARSER_LOADING).Read(false, nullptr));
        return C3DIo({folder.File(name), 0}, 0).Save(true, scene.Get(), nullptr);
    }
    static QWidget* OnPage(QWidget& sheet, unsigned id) { return FindControl(sheet.findChild<C3DExportPage*>(), id); }

    CZorToolsUiScope windows;
    TemporaryFolder folder;
};

TEST_F(ExportSheetTest, ChoicesReachTheFileAndAreRememberedWithTheReport) {
    CModalAnswers answers;
    const auto closeReport = [](QWidget& report) {
        EXPECT_TRUE(report.inherits("CLogInfo"));
        report.close();
    };
    answers.Then([](QWidget& sheet) {
        EXPECT_EQ(sheet.windowTitle(), ".obj Saving Settings");
        OnPage(sheet, C3DExportPage::kFaces)->setFocus();
        // One step down in the list of face choices; the files below show that this means
        // triangles.
        PressKey(Qt::Key_Down);
        Click(OnPage(sheet, C3DExportPage::kReport));
        Click(FindControl(&sheet, IDOK));
    });
    // The first save ends with its report. For the second the sheet is merely confirmed, so
    // triangles and report can only come from what was remembered.
    answers.Then(closeReport).Press(IDOK).Then(closeReport);
    for (const char* name : {"first.obj", "second.obj"}) {
        ASSERT_TRUE(Save(name));
        // Wants two lines of three corners each, which the line "f 1 2 3 4" would not match.
        EXPECT_THAT(folder.Read(name), testing::ContainsRegex("f . . .\\s+f . . .")) << name;
    }

    answers.Then([](QWidget& sheet) {
        EXPECT_FALSE(OnPage(sheet, C3DExportPage::kFaces)->isEnabled()); // the format holds only triangles
        Click(FindControl(&sheet, IDCANCEL));
    });
    answers.Press(IDOK);
    EXPECT_FALSE(Save("third.stl"));
    EXPECT_FALSE(exists(folder.Path() / "third.stl"));
}

TEST_F(ExportSheetTest, FitsInEveryLook) {
    CSceneExportOptions options;
    CheckDialog("export", [&] { return std::make_unique<C3DExportSheet>(nullptr, &options, 0, L".obj", nullptr); });
}

TEST(MissingXsiPlugin, IsToldOnceAndNeverInSilence) {
    const CZorToolsUiScope windows;
    CModalAnswers answers;
    // No answer is queued yet, so a notice would find nobody to close it.
    EXPECT_FALSE(C3DIo({L"a.xsi", 0}, FILE_PARSER_SILENT).PrepareSaving());
    answers.Then([](QWidget& notice) { PressKey(Qt::Key_Return); });
    // One answer for two calls: the notice may come up only the first time.
    for (int i = 0; i < 2; ++i) EXPECT_FALSE(C3DIo({L"a.xsi", 0}, 0).PrepareSaving());
}

}
