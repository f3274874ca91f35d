/*
 * Runs the open and save dialogs against a small set of made-up formats. The dialogs are modal and
 * block the caller, so each test first queues what shall be done in them and only then calls the
 * function that opens them. The results are read from the file spec, the settings and the dialog's
 * own widgets. The registered formats, the default extension and the last folder outlive a single
 * dialog, and several tests depend on what an earlier dialog has left behind.
 */
#include "zortools/ui/controls/FileDialogs.h"

#include "platform/core/Settings.h"
#include "platform/ui/QtText.h"
#include "platform/ui/Windows.h"
#include "tests/TemporaryFolder.h"
#include "tests/windows/DialogCheck.h"
#include "tests/windows/Driver.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/ui/controls/CustomFileDialog.h"
#include "zortools/ui/controls/MultipleFilesDialog.h"

#include <QComboBox>
#include <QLineEdit>
#include <QScreen>
#include <fstream>
#include <gmock/gmock.h>

namespace {

constexpr unsigned kAlpha = "TSTA"_4cc, kBeta = "TSTB"_4cc;

class FileDialogs : public testing::Test {
protected:
    void SetUp() override {
        // The formats are registered anew for each test and released after it. Beta alone is not a
        // main format, so dialogs may hide it. The default extension .a2 belongs to Alpha, which
        // still proposes its first one, .a1.
        constexpr unsigned kBoth = FILE_READABLE | FILE_WRITABLE | FILE_AUDIO | FILE_IMAGE;
        fileRegisterFile({L"Alpha", L".a1|.a2", kAlpha, kBoth | FILE_MAIN_FORMAT});
        fileRegisterFile({L"Beta", L".b1", kBeta, kBoth});
        fileRegisterFile({L"Gamma", L".c1", "TSTC"_4cc, kBoth | FILE_MAIN_FORMAT});
        CCustomFileDialog::SetDefaultExtension(FILE_AUDIO, L".a2");
    }
    void TearDown() override { fileReleaseRegisteredFiles(); }
    CString In(const CString& name) const { return CString(FromUtf8(folder.Path().string())) + L"/" + name; }
    static QLineEdit* NameBox(QWidget& dialog) { return dialog.findChild<QLineEdit*>("fileNameEdit"); }
    static void Enter(QWidget& dialog, const QString& name) {
        NameBox(dialog)->setFocus();
        NameBox(dialog)->setText(name);
        PressKey(Qt::Key_Return);
    }

    TemporaryFolder folder;
};

}

TEST_F(FileDialogs, ASavedNameGetsAnExtensionAndATypedOneWins) {
    // An unknown extension such as .v2 is taken as part of the name and gets .a1 added, after
    // which the dialog stays open for a second Return. A known one is kept as typed, in either
    // case, and decides the format.
    const struct {
        const char* typed;
        const wchar_t* saved;
        unsigned format;
        bool confirmed;
    } cases[] = {{"x", L"x.a1", kAlpha, false}, {"x.v2", L"x.v2.a1", kAlpha, true}, {"x.B1", L"x.B1", kBeta, false}};
    for (const auto& c : cases) {
        CModalAnswers answers;
        answers.Then([&](QWidget& dialog) {
            EXPECT_EQ(NameBox(dialog)->text(), "old.a1");
            Enter(dialog, c.typed);
            EXPECT_EQ(dialog.isVisible(), c.confirmed) << c.typed;
            if (dialog.isVisible()) PressKey(Qt::Key_Return);
        });
        CFileNameSpec file(In(L"old.obj"), 0);
        ASSERT_TRUE(fileSaveFile(nullptr, file, FILE_AUDIO));
        EXPECT_EQ(ToUtf8(file.GetFileName()), ToUtf8(In(c.saved)));
        EXPECT_EQ(file.GetClass(), c.format);
    }
    // The format of the last save is remembered, here Beta from "x.B1".
    EXPECT_EQ(GetProfileInt(L"settings", L"lastext", 0), int(kBeta));
}

TEST_F(FileDialogs, AnotherFormatReplacesOnlyAKnownExtension) {
    CModalAnswers answers;
    answers.Then([&](QWidget& dialog) {
        dialog.findChild<QComboBox*>("fileTypeCombo")->setFocus();
        // Moves from Alpha to Beta in the list of types.
        PressKey(Qt::Key_Down);
        EXPECT_EQ(NameBox(dialog)->text(), "old.b1");
        NameBox(dialog)->setText("x.v2");
        PressKey(Qt::Key_Up);
        // .v2 belongs to no format, so the new extension is added and does not replace it.
        EXPECT_EQ(NameBox(dialog)->text(), "x.v2.a1");
        PressKey(Qt::Key_Escape);
    });
    CFileNameSpec file(In(L"old"), 0);
    EXPECT_FALSE(fileSaveFile(nullptr, file, FILE_AUDIO));
    // A cancelled dialog leaves the caller's name as it was, without the extension that was
    // proposed.
    EXPECT_EQ(file.GetFileName(), In(L"old"));
}

// The last used extension wins if its format is listed. Beta is hidden, so with .b1 the format of
// the file's own name is proposed, and if that is hidden too, Jpeg.
TEST_F(FileDialogs, ProposesAListedFormatWhenTheLastOneIsHidden) {
    fileRegisterFile({L"Jpeg", L".jpg", "JPEG"_4cc, FILE_WRITABLE | FILE_IMAGE | FILE_MAIN_FORMAT});
    const struct {
        const wchar_t *last, *name;
        const char* proposed;
    } cases[] = {{L".a1", L"old.c1", "old.a1"}, {L".b1", L"old.c1", "old.c1"}, {L".b1", L"old.b1", "old.jpg"}};
    for (const auto& c : cases) {
        CCustomFileDialog::SetDefaultExtension(FILE_IMAGE, c.last);
        CModalAnswers answers;
        answers.Then([&](QWidget& dialog) {
            EXPECT_EQ(NameBox(dialog)->text(), c.proposed);
            PressKey(Qt::Key_Escape);
        });
        CFileNameSpec file(In(c.name), 0);
        EXPECT_FALSE(fileSaveFile(nullptr, file, FILE_IMAGE));
    }
}

TEST_F(FileDialogs, ListsTheFormatsAndRemembersTheCheckBox) {
    EXPECT_EQ(CCustomFileDialog(nullptr, FILE_DIALOG_OPEN | FILE_AUDIO, kAlpha).nameFilters(),
              QStringList("A1 - Alpha (*.a1, *.a2) (*.a1 *.a2 *.A1 *.A2)"));
    CCustomFileDialog dialog(nullptr, FILE_DIALOG_OPEN | FILE_IMAGE, kAllFormats);
    Show(dialog);
    SaveScreenshot(dialog, "open-picture");
    EXPECT_TRUE(dialog.selectedNameFilter().startsWith("All kind of files (."));
    // Index 0 means that Beta has no entry of its own, yet the last filter but one still covers
    // its files.
    EXPECT_EQ(dialog.GetIndexFromFormat(kBeta), 0u);
    EXPECT_TRUE(dialog.nameFilters().at(dialog.nameFilters().size() - 2).contains("*.b1"));
    // Switching the box off lists Beta too, and the choice is stored in the settings.
    Click(FindControl(&dialog, CCustomFileDialog::kCommonExtensions));
    EXPECT_NE(dialog.GetIndexFromFormat(kBeta), 0u);
    EXPECT_EQ(GetProfileInt(L"settings", L"fileselector", 1), 0);
}

TEST_F(FileDialogs, OpensALongSelectionInTheLastFolder) {
    // Two names of over 200 characters each make the typed selection longer than 400.
    const std::string names[] = {std::string(200, 'a') + ".a1", std::string(200, 'b') + ".b1"};
    for (const std::string& name : names) std::ofstream(folder.Path() / name).put('x');
    CModalAnswers answers;
    answers.Then([&](QWidget& dialog) { Enter(dialog, names[1].c_str()); });
    answers.Then([&](QWidget& dialog) { Enter(dialog, ('"' + names[0] + "\" \"" + names[1] + '"').c_str()); });
    // The empty name leaves just the folder, which this first dialog makes the last one. The
    // second call gets no folder, so its bare names can only be found there.
    CFileNameSpec file(In(L""), 0);
    ASSERT_TRUE(fileOpenFile(nullptr, file, FILE_AUDIO));
    EXPECT_EQ(file.GetClass(), kBeta);
    CStringArray files = {L"stale"};
    ASSERT_EQ(fileOpenFiles(nullptr, files, FILE_AUDIO), 2);
    // With two files returned, the second is b only if the stale entry was removed first.
    EXPECT_EQ(files[1], file.GetFileName());
}

TEST_F(FileDialogs, ATemporaryFolderIsNeitherProposedNorRemembered) {
    const CString temporary = fileCreateTmpName(L"wood.a1");
    CModalAnswers answers;
    // Each round saves under a typed name and then accepts the proposal for a temporary file. Even
    // after the round that saves into the temporary folder itself, the proposal must be wood.a1 in
    // the test's own folder.
    for (const CString& typed : {In(L"first.a1"), temporary, In(L"last.a1")}) {
        answers.Then([&](QWidget& dialog) { Enter(dialog, ToQString(typed)); });
        CFileNameSpec file(temporary, 0);
        ASSERT_TRUE(fileSaveFile(nullptr, file, FILE_AUDIO));
        EXPECT_EQ(file.GetFileName(), typed);
        answers.Then([](QWidget& dialog) { PressKey(Qt::Key_Return); });
        file = CFileNameSpec(temporary, 0);
        ASSERT_TRUE(fileSaveFile(nullptr, file, FILE_AUDIO));
        EXPECT_EQ(ToUtf8(file.GetFileName()), ToUtf8(In(L"wood.a1")));
    }
}

/// In a large font, Qt asks for more than a small screen has.
TEST_F(FileDialogs, FitOnTheScreen) {
    QFileDialog dialog;
    dialog.resize(9999, 9999);
    CModalAnswers answers;
    answers.Then([](QWidget& shown) {
        const QSize screen = shown.screen()->availableSize();
        // Holds only if neither width nor height is larger than the screen.
        EXPECT_EQ(shown.size().boundedTo(screen), shown.size());
        PressKey(Qt::Key_Escape);
    });
    RunModal(dialog);
}

TEST(MultipleFiles, AppendsWhatIsSelected) {
    const CStringArray files = {L"a", L"b", L"c"};
    CStringArray chosen;
    CheckModalDialog("select-files", [&] { EXPECT_FALSE(fileMultipleFilesDialog(chosen, files, L"b")); });
    CModalAnswers answers;
    answers.Press(IDOK).Press(IDOK).Then([](QWidget& dialog) {
        Click(FindControl(&dialog, CMultipleFilesDialog::kUnselectAll));
        Click(FindControl(&dialog, IDOK));
    });
    // Each pass adds to the same array. "b" adds b; "B" matches no entry, as case counts, so all
    // three are selected and added; in the last pass everything is unselected and nothing is
    // added.
    for (const wchar_t* preselected : {L"b", L"B", L"a"})
        EXPECT_TRUE(fileMultipleFilesDialog(chosen, files, preselected));
    EXPECT_EQ(chosen, (CStringArray{L"b", L"a", L"b", L"c"}));
}
