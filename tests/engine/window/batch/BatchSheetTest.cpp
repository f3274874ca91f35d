/*
 * Drives the batch wizard and its list of messages as a user would, and checks the files, messages
 * and settings that come out. A test fills the options and queues a function or a button for each
 * modal window. It then calls DoBatchOptimization, which returns when these windows are done.
 * Windows that open from within another one need their answer queued before the click that opens
 * them. The record of settings lasts for the whole test, so a second run begins with what the
 * first one stored.
 */
#include "engine/window/batch/BatchSheet.h"
#include "3dzor/scene/io/3DIo.h"
#include "3dzor/scene/io/SceneExportOptions.h"
#include "3dzor/viewer/export/3DExportSheet.h"
#include "engine/window/batch/BatchListDlg.h"
#include "platform/ui/QtText.h"
#include "tests/engine/window/WindowTest.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/ui/dialogs/SearchFileInfo.h"

#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QScreen>
#include <QScrollBar>
#include <QStyledItemDelegate>
#include <QTimer>
#include <bit>
#include <filesystem>
#include <fstream>
#include <semaphore>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

// Reads and writes real models unless a test puts in a load function of its own. These functions
// capture nothing, so what they share with a test goes through userData.
class BatchSheetTest : public WindowTest {
protected:
    BatchSheetTest() {
        // The options just point to the record, which is how choices pass from one run to the next
        // within a test.
        options.settings = &record;
        options.flags = BATCH_MAY_SELECT | BATCH_OWNS_SCENES;
        // Detach hands the reference of the scene over to the batch, which goes with
        // BATCH_OWNS_SCENES above.
        options.load = [](bool, const CString& file, CString& reason, void*) {
            CIoOptions log(true);
            return ReadModel(file, log, reason).Detach();
        };
        // A call with release set writes nothing and reports success. Only the other calls write a
        // file.
        options.save = [](bool release, bool, const CString& file, CSceneExportOptions& options, C3DScene* scene,
                          CString& reason, void*) { return release || WriteModel(file, *scene, options, reason); };
    }

    // Searches the page on show, so a control can be asked for only after the click that leads to
    // its page.
    static QWidget* OnPage(QWidget& wizard, unsigned id) {
        return FindControl(static_cast<QWizard&>(wizard).currentPage(), id);
    }
    // On the last page nextId is negative and the button is Finish, so a test can go through the
    // wizard and start the run with the same call.
    static QAbstractButton* Next(QWidget& window) {
        auto& wizard = static_cast<QWizard&>(window);
        return wizard.button(wizard.nextId() < 0 ? QWizard::FinishButton : QWizard::NextButton);
    }
    /// Waits for the end of the run, and closes its window.
    void ReadList(QWidget& window) {
        // If the run does not end in time, this leaves the function before the window is closed.
        ASSERT_TRUE(WaitFor([&] { return !static_cast<CBatchListDlg&>(window).IsRunning(); }, 120000));
        const auto* list = FindControl<QListWidget>(&window, CBatchListDlg::kMessages);
        // Adds to the lines that are there, so a test with more than one run has to expect them
        // together.
        for (int i = 0; i < list->count(); ++i) lines.push_back(list->item(i)->text().toStdString());
        status = ToUtf8(GetControlText(FindControl(&window, CBatchListDlg::kStatus)));
        const QScrollBar* const bar = list->verticalScrollBar();
        // The newest message must be in view when the run is over.
        EXPECT_EQ(bar->value(), bar->maximum());
        SaveScreenshot(window, "batch-list");
        Click(FindControl(&window, IDCANCEL));
    }

    CCustomData record;
    _BatchOmbrevaxOptions options;
    std::vector<std::string> lines;
    std::string status;
};

TEST_F(BatchSheetTest, ReducesAFolderBesideItsModelsAndReplacesNone) {
    const std::string before = folder.Read("lighthouse.obj");
    // The file breaks off within its first facet, so it counts as a model but fails when it is
    // read.
    folder.Write("damaged.stl", "solid\nfacet normal 0 0");
    folder.Write("unreadable.max", "");
    options.flags |= BATCH_PROPOSES_FOLDER;
    options.sourceFolder = folder.File("");
    record.SetUInt("MODE"_4cc, CReductionSettings().optimizeMode | OPTIMIZE_FREEZE_INVERT_SELECTION); // of a past run
    CModalAnswers answers;
    answers.Then([](QWidget& wizard) {
        // The lighthouse and the damaged file count. The .max file does not.
        EXPECT_EQ(GetControlText(OnPage(wizard, CSourcesPage::kCount)), L"Models: 2");
        Click(Next(wizard));
        // Types the levels with a blank behind them, as may happen to a user, and returns what the
        // page says it has understood.
        const auto understand = [&](const char* levels) {
            Fill(OnPage(wizard, CLevelsPage::kLevels), QString(levels) + " ");
            return ToUtf8(GetControlText(OnPage(wizard, CLevelsPage::kUnderstood)));
        };
        // An empty field, a letter and a number above 100 must each give the hint and block the
        // way on.
        for (const char* wrong : {"", "50 x", "101"}) {
            EXPECT_THAT(understand(wrong), HasSubstr("from 0 to 100")) << wrong;
            EXPECT_FALSE(Next(wizard)->isEnabled()) << wrong;
        }
        // A comma and a semicolon both separate levels.
        EXPECT_EQ(understand("50,25;10"), "Levels: 3  (50%  ·  25%  ·  10%)");
        // Replaces the three levels, so this is the one that is run and stored, as 0.125.
        EXPECT_EQ(understand("12.5"), "Levels: 1  (12.5%)");
        Click(Next(wizard));
        auto* formats =
            FindControl<QComboBox>(static_cast<QWizard&>(wizard).currentPage(), CDlgFormatSelection::kFormatList);
        int mayaFormats = 0; // of several, only the first would ever be written
        for (int i = 0; i < formats->count(); ++i) mayaFormats += formats->itemText(i).contains("(.ma");
        EXPECT_EQ(mayaFormats, 1);
        formats->showPopup();
        EXPECT_TRUE(formats->view()->isVisible());
        formats->hidePopup();
        Click(OnPage(wizard, CResultsPage::kBeside));
        Click(OnPage(wizard, CResultsPage::kLog));
        Click(Next(wizard));
    });
    answers.Then([&](QWidget& list) { ReadList(list); });
    ASSERT_TRUE(DoBatchOptimization(options));

    EXPECT_THAT(CBatchSettings(record).levels, ElementsAre(0.125));
    EXPECT_EQ(status, "Done. Results saved: 1. Errors: 1.");
    // The messages come in the order of the files, with the damaged one first, and the log is
    // named last.
    EXPECT_THAT(lines, ElementsAre(HasSubstr("damaged.stl: "), HasSubstr("lighthouse-2.obj saved with 1,83"),
                                   HasSubstr("ombrevax.log")));
    EXPECT_THAT(folder.Read("ombrevax.log"), HasSubstr("Error: " + ToUtf8(folder.File("damaged.stl"))));
    EXPECT_EQ(folder.Read("lighthouse.obj"), before);
    // The command line gets nothing but the ratio. Its result is the same only if the inverted
    // selection stored above had no effect on the batch.
    ASSERT_TRUE(folder.RunCommandLine("lighthouse.obj theirs.obj --ratio 0.125"));
    EXPECT_EQ(folder.Compare("lighthouse-2.obj", "theirs.obj"), "");
}

TEST_F(BatchSheetTest, ShowsTheLogWhereNoProgramOpensIt) {
    const std::filesystem::path types = std::filesystem::path(getenv("XDG_DATA_HOME")) / "mime";
    std::filesystem::create_directories(types);
    // Maps names ending in .log to a type that no program claims, with a high weight so that it
    // goes before other rules. The click on the log then has to fall back to a window of the batch
    // itself.
    std::ofstream(types / "globs2") << "99:application/x-opened-by-nobody:*.log\n";
    CBatchSettings settings;
    settings.writesLog = true;
    // The wizard is skipped in this test, so the record is the way to ask for a log.
    record = settings.GetRecord();
    options.flags |= BATCH_WITHOUT_WIZARD;
    options.files = {folder.Write("damaged.stl", "solid\nfacet normal 0 0")};
    // The text shown must begin with the new run, so nothing of this earlier log may stand before
    // it.
    folder.Write("ombrevax.log", "an earlier run\n");
    CModalAnswers answers;
    answers.Then([&](QWidget& list) {
        ASSERT_TRUE(WaitFor([&] { return !static_cast<CBatchListDlg&>(list).IsRunning(); }));
        // Queued before the click below, because the window of the log is modal and the click does
        // not return until it is closed.
        answers.Then([&](QWidget& log) {
            const std::string damaged = ToUtf8(options.files[0]);
            EXPECT_THAT(log.findChild<QPlainTextEdit*>()->toPlainText().toStdString(),
                        AllOf(StartsWith("Batch optimization of "), HasSubstr("damaged.stl"),
                              HasSubstr("\nDone. Results saved: 0. Errors: 1.\n" + damaged + ": ")));
            PressKey(Qt::Key_Escape);
        });
        Click(FindControl(&list, CBatchListDlg::kOpenLog));
        ReadList(list);
    });
    EXPECT_TRUE(DoBatchOptimization(options));
}

TEST_F(BatchSheetTest, TheListFollowsTheRunAlsoWhenItGetsSmaller) {
    constexpr int kShown = 20, kFiles = 40;
    // Holds the run at the file named "next" until the window has become smaller, so that no
    // message can come in between.
    std::binary_semaphore isSmaller(0);
    options.flags |= BATCH_WITHOUT_WIZARD;
    // Files 0 to 19 give a message each, and the one after them waits in load.
    for (int i = 0; i < kFiles; ++i) options.files.Add(folder.File(i == kShown ? "next" : std::to_string(i)));
    options.userData = &isSmaller;
    options.load = [](bool, const CString& file, CString& reason, void* isSmaller) -> C3DScene* {
        if (file.Right(4) == L"next") static_cast<std::binary_semaphore*>(isSmaller)->acquire();
        reason = L"not there";
        return nullptr;
    };
    CModalAnswers answers;
    answers.Then([&](QWidget& window) {
        const QSize size = window.size();
        // Starts with a large window, so that making it small again leaves lines below its edge.
        window.resize(size * 2);
        const auto* const list = FindControl<QListWidget>(&window, CBatchListDlg::kMessages);
        // With 20 messages the run has reached the waiting file, and the list stands still.
        EXPECT_TRUE(WaitFor([&] { return list->count() >= kShown; }));
        window.resize(size);
        Settle();
        // There must be something to scroll, or the check in ReadList that the list is at its end
        // would hold by itself.
        EXPECT_GT(list->verticalScrollBar()->maximum(), 0);
        // Must come before ReadList, which waits for the end of a run that is still held.
        isSmaller.release();
        ReadList(window);
    });
    DoBatchOptimization(options);
    EXPECT_EQ(lines.size(), size_t(kFiles));
}

TEST_F(BatchSheetTest, LinesOfTheListHaveRoomForTheirLastWords) {
    options.flags |= BATCH_WITHOUT_WIZARD;
    options.files = {folder.File("a"), folder.File("b")};
    // Each file fails with a reason that is long enough to wrap, and where it wraps depends on the
    // width.
    options.load = [](bool, const CString&, CString& reason, void*) -> C3DScene* {
        reason = L"some short words about all that this model has and that no result of it can have";
        return nullptr;
    };
    CModalAnswers answers;
    answers.Then([&](QWidget& window) {
        ASSERT_TRUE(WaitFor([&] { return !static_cast<CBatchListDlg&>(window).IsRunning(); }));
        const auto* const list = FindControl<QListWidget>(&window, CBatchListDlg::kMessages);
        // Widens the window by one pixel at a time for 100 steps, since a last word can be lost at
        // a few widths only.
        for (const int width = window.width(); window.width() < width + 100; window.resize(window.width() + 1, 300)) {
            // The lines have to be laid out anew before their height is measured.
            Settle();
            QStyleOptionViewItem line;
            line.initFrom(list);
            line.features = QStyleOptionViewItem::WrapText;
            line.decorationSize = list->iconSize();
            line.rect = list->visualItemRect(list->item(0));
            line.rect.setWidth(list->viewport()->width() - 2 * list->spacing()); // painted, however wide the line is
            // Asks the style how high the wrapped text is at this width, and the line must be no
            // lower than that.
            EXPECT_GE(line.rect.height(), QStyledItemDelegate().sizeHint(line, list->indexAt({9, 9})).height());
        }
        ReadList(window);
    });
    DoBatchOptimization(options);
}

TEST_F(BatchSheetTest, AsksBeforeItReplacesFiles) {
    const std::string mesh = "v 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n";
    options.files = {folder.Write("a.obj", mesh), folder.Write("b.obj", mesh)};
    // This is where the result of a.obj goes once the format is .stl, so one of the two results
    // meets a file.
    folder.Write("optimized/a.stl", "mine");
    options.flags |= BATCH_WITHOUT_LIST;
    CBatchSettings settings;
    settings.extension = L".stl";
    // The format comes from the record, as the wizard below does not choose it.
    record = settings.GetRecord();
    CModalAnswers answers;
    answers.Then([&](QWidget& wizard) {
        Click(Next(wizard));
        Click(Next(wizard));
        Click(OnPage(wizard, CResultsPage::kIntoFolder));
        Click(Next(wizard));
        // After a No the wizard must still be there, so that another folder can be chosen.
        EXPECT_TRUE(wizard.isVisible());
        PressKey(Qt::Key_Escape);
    });
    // Answers the question that comes up during the last click above, while the function of the
    // wizard is still running.
    answers.Press(IDNO);
    EXPECT_FALSE(DoBatchOptimization(options));
    // The question counts and names the one file that would be replaced. The result of b.obj is
    // new and is not part of it.
    EXPECT_THAT(answers.GetMessages().first().toStdString(),
                testing::AllOf(HasSubstr(": 1\n"), HasSubstr("/optimized/a.stl\n")));
    EXPECT_EQ(folder.Read("optimized/a.stl"), "mine");

    options.userData = &lines;
    // Collects the warnings alone. Replacing a file after a Yes must not give one, so the list
    // stays empty.
    options.progress = [](unsigned, const OmbrevaxProgressInfo& info, void* warnings) {
        if (info.lineKind == OmbrevaxProgressInfo::LineWarning)
            static_cast<std::vector<std::string>*>(warnings)->push_back(ToUtf8(info.status));
        return false;
    };
    answers.Then([](QWidget& wizard) {
        Click(Next(wizard));
        Click(Next(wizard));
        Click(OnPage(wizard, CResultsPage::kIntoFolder));
        Click(Next(wizard));
    });
    answers.Press(IDYES);
    EXPECT_TRUE(DoBatchOptimization(options));
    EXPECT_NE(folder.Read("optimized/a.stl"), "mine");
    EXPECT_THAT(lines, ElementsAre()) << "the user has just agreed";
}

TEST_F(BatchSheetTest, AProposedFolderFollowsTheSourcesAndAChosenOneStays) {
    const struct {
        const char *source, *typed, *results;
    } runs[] = {{"first/a.obj", nullptr, "first/optimized/"},
                {"second/a.obj", nullptr, "second/optimized/"},
                {"second/a.obj", "mine", "mine/"},
                {"first/a.obj", nullptr, "mine/"}};
    options.flags |= BATCH_WITHOUT_LIST;
    // The order of the runs matters, as they share the record. The first two show the proposal
    // moving with the source, the third chooses a folder, and the fourth must keep it although its
    // source is in another place.
    for (const auto& run : runs) {
        options.files = {folder.Write(run.source, "v 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n")};
        CModalAnswers answers;
        answers.Then([&](QWidget& wizard) {
            Click(Next(wizard));
            Click(Next(wizard));
            if (run.typed) Fill(OnPage(wizard, CResultsPage::kFolder), ToQString(folder.File(run.typed)));
            Click(Next(wizard));
        });
        // In the last run mine/a.obj is there from the run before, so the question about replacing
        // it comes up. Queued for the other runs, the answer would be left without a window.
        if (folder.Has(std::string(run.results) + "a.obj")) answers.Press(IDYES);
        ASSERT_TRUE(DoBatchOptimization(options));
        EXPECT_TRUE(folder.Has(std::string(run.results) + "a.obj"));
    }
}

TEST_F(BatchSheetTest, AFolderGivesTheModelsBelowItAndItsChoicesAreRemembered) {
    const std::string mesh = "v 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n";
    folder.Write("models/a.obj", mesh);
    folder.Write("models/parts/b.obj", mesh);
    // Looks like a result of an earlier run. If it were searched as a source, its own result would
    // land in optimized/optimized, which the last line rules out.
    folder.Write("models/optimized/earlier.obj", mesh);
    options.flags |= BATCH_PROPOSES_FOLDER | BATCH_WITHOUT_LIST;
    options.sourceFolder = folder.File("models");
    const struct {
        std::vector<CResultsPage::Control> clicks;
        const char* typed;
        CResultsPage::Control remembered;
        std::vector<std::string> results;
    } runs[] = {
        {{}, nullptr, CResultsPage::kIntoFolder, {"optimized/a.obj", "optimized/parts/b.obj"}},
        {{CResultsPage::kTree}, nullptr, CResultsPage::kIntoFolder, {"optimized/b.obj"}},
        {{CResultsPage::kIntoEach}, "light", CResultsPage::kIntoEach, {"light/a.obj", "parts/light/b.obj"}},
        {{CResultsPage::kBeside}, nullptr, CResultsPage::kBeside, {"a-2.obj", "parts/b-2.obj"}},
    };
    for (const auto& run : runs) {
        CModalAnswers answers;
        answers.Then([&](QWidget& wizard) {
            EXPECT_THAT(ToUtf8(GetControlText(OnPage(wizard, CSourcesPage::kCount))), testing::StartsWith("Models: "));
            Click(Next(wizard));
            Click(Next(wizard));
            for (const unsigned id : run.clicks) Click(OnPage(wizard, id));
            if (run.typed) Fill(OnPage(wizard, CResultsPage::kEach), run.typed);
            SaveScreenshot(wizard, "batch-tree");
            // Applies to the second run, which writes into the folder of the first and finds a.obj
            // there. The later runs write elsewhere.
            if (folder.Has("models/optimized/a.obj") && run.remembered == CResultsPage::kIntoFolder)
                answers.Press(IDYES);
            Click(Next(wizard));
        });
        ASSERT_TRUE(DoBatchOptimization(options));
        for (const std::string& result : run.results) EXPECT_TRUE(folder.Has("models/" + result)) << result;

        // Opens the wizard once more just to see which choice it proposes. Escape ends it before
        // anything is written.
        answers.Then([&](QWidget& wizard) {
            Click(Next(wizard));
            Click(Next(wizard));
            EXPECT_TRUE(OnPage(wizard, run.remembered)->property("checked").toBool()) << run.remembered;
            PressKey(Qt::Key_Escape);
        });
        EXPECT_FALSE(DoBatchOptimization(options));
    }
    EXPECT_FALSE(folder.Has("models/optimized/optimized")) << "a result was taken for a model";
}

TEST_F(BatchSheetTest, FilesOfSeveralFoldersHaveTheirResultsInOneOrBesideEach) {
    const std::string mesh = "v 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n";
    options.flags |= BATCH_WITHOUT_LIST;
    options.files = {folder.Write("first/a.obj", mesh), folder.Write("second/b.obj", mesh)};
    // A bare name stands for a folder beside each model, a full path for one folder for them all.
    // The label of the choice must say which it is.
    const std::pair<CString, const char*> runs[] = {{L"light", "&Into this folder, beside each model:"},
                                                    {folder.File("all"), "&Into this folder:"}};
    for (const auto& [typed, choice] : runs) {
        CModalAnswers answers;
        answers.Then([&](QWidget& wizard) {
            // Goes over to a folder, of which none is named, and back to the files, which must
            // still be there for the run.
            Click(OnPage(wizard, CSourcesPage::kDirectory));
            EXPECT_FALSE(Next(wizard)->isEnabled()); // none is named yet
            Click(OnPage(wizard, CSourcesPage::kSelection));
            Click(Next(wizard));
            Click(Next(wizard));
            Fill(OnPage(wizard, CResultsPage::kFolder), ToQString(typed));
            EXPECT_EQ(ToUtf8(GetControlText(OnPage(wizard, CResultsPage::kIntoFolder))), choice);
            // With a bare name both choices would lead to the same places, so the second is
            // hidden.
            EXPECT_EQ(OnPage(wizard, CResultsPage::kIntoEach)->isVisible(), typed != L"light") << "the same twice";
            EXPECT_FALSE(OnPage(wizard, CResultsPage::kTree)->isEnabled()) << "there are no sub-folders";
            EXPECT_FALSE(OnPage(wizard, CResultsPage::kTree)->property("checked").toBool());
            SaveScreenshot(wizard, typed == L"light" ? "batch-beside" : "batch-folders");
            Click(Next(wizard));
        });
        ASSERT_TRUE(DoBatchOptimization(options));
        // The box is shown without its tick, since files have no tree. This must not be stored as
        // if the user had turned it off.
        EXPECT_TRUE(CBatchSettings(record).recreatesTree) << "the choice for folders stays";
    }
    for (const char* result : {"first/light/a.obj", "second/light/b.obj", "all/a.obj", "all/b.obj"})
        EXPECT_TRUE(folder.Has(result)) << result;
}

TEST_F(BatchSheetTest, AFolderIsSearchedWhenItsPathIsTyped) {
    folder.Write("models/parts/a.obj", "v 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n");
    CModalAnswers answers;
    answers.Then([&](QWidget& wizard) {
        const auto count = [&] { return ToUtf8(GetControlText(OnPage(wizard, CSourcesPage::kCount))); };
        Fill(OnPage(wizard, CSourcesPage::kFolder), ToQString(folder.File("models")));
        // Typing alone starts no search. It begins when the field is left with Tab.
        EXPECT_EQ(count(), "");
        PressKey(Qt::Key_Tab);
        EXPECT_EQ(count(), "Models: 1");
        // The only model lies in the folder parts, so without sub-folders none is found and there
        // is nothing to go on with.
        Click(OnPage(wizard, CSourcesPage::kSubfolders));
        EXPECT_EQ(count(), "Models: 0");
        EXPECT_FALSE(Next(wizard)->isEnabled());
        Fill(OnPage(wizard, CSourcesPage::kFolder), ToQString(folder.File("models/parts")));
        // Return has to search the new path and go on to the next page at once, without Tab before
        // it.
        PressKey(Qt::Key_Return);
        EXPECT_TRUE(OnPage(wizard, CLevelsPage::kLevels));
        PressKey(Qt::Key_Escape);
    });
    EXPECT_FALSE(DoBatchOptimization(options));
}

TEST_F(BatchSheetTest, ALongSearchShowsWhereItIsAndCanBeCancelled) {
    for (int i = 0; i < 100; ++i) create_directories(folder.Path() / "models" / std::to_string(i));
    // Naming the same folder 3000 times with its 100 sub-folders makes about 300000 folders to
    // look into, so the search lasts long enough to show its window.
    for (int i = 0; i < 3000; ++i) options.files.Add(folder.File("models"));
    options.files.Add(folder.File("lighthouse.obj"));
    // The window of the search is not one of the queued answers. The timer looks for it every 10
    // milliseconds and presses Cancel when it is visible.
    QTimer timer;
    timer.callOnTimeout([&] {
        for (QWidget* window : QApplication::topLevelWidgets()) {
            if (!window->inherits("CSearchFileInfo") || !window->isVisible()) continue;
            EXPECT_THAT(ToUtf8(GetControlText(FindControl(window, CSearchFileInfo::kText))), HasSubstr("Searching /"));
            Click(FindControl(window, IDCANCEL));
        }
    });
    timer.start(10);
    CModalAnswers answers;
    answers.Then([&](QWidget& wizard) {
        // After a cancel the page shows no number at all, rather than that of the models found so
        // far, and does not let the user go on.
        EXPECT_EQ(GetControlText(OnPage(wizard, CSourcesPage::kCount)), L"");
        EXPECT_FALSE(Next(wizard)->isEnabled());
        PressKey(Qt::Key_Escape);
    });
    EXPECT_FALSE(DoBatchOptimization(options));
}

TEST_F(BatchSheetTest, ACancelledWizardChangesNothingAndAnUnwritableFormatIsNotKept) {
    options.flags |= BATCH_WITH_ALBUM;
    options.sourceFolder = folder.File("");
    // A format that can be read but not written, so the example must name another one.
    options.albumFiles = {L"scene.mb"};
    CModalAnswers answers;
    answers.Then([](QWidget& wizard) {
        Click(Next(wizard));
        Click(Next(wizard));
        EXPECT_THAT(ToUtf8(GetControlText(OnPage(wizard, CResultsPage::kExample))), HasSubstr("scene.obj"));
        PressKey(Qt::Key_Escape);
    });
    EXPECT_FALSE(DoBatchOptimization(options));
    // Not even the defaults may be stored when the wizard is left with Escape.
    EXPECT_FALSE(record.HasData());
}

TEST_F(BatchSheetTest, TheChosenFormatAndItsOptionsShapeTheResultsOfThisRunAndTheNext) {
    options.flags |= BATCH_WITHOUT_LIST;
    // The models use just one of the two materials, so the spare one shows whether the option to
    // keep materials was at work.
    folder.Write("all.mtl", "newmtl used\nKd 1 0 0\nnewmtl spare\nKd 0 1 0\n");
    // The three runs build on each other. The first chooses to convert everything, the second also
    // changes an option of the format, and the third touches nothing and must still do both.
    for (const std::string name : {"converted", "changed", "remembered"}) {
        options.files = {
            folder.Write(name + "-plain.stl", "solid\nfacet normal 0 0 1\nouter loop\nvertex 0 0 0\n"
                                              "vertex 1 0 0\nvertex 0 1 0\nendloop\nendfacet\nendsolid\n"),
            folder.Write(name + ".obj", "mtllib all.mtl\nv 0 0 0\nv 1 0 0\nv 0 1 0\nusemtl used\nf 1 2 3\n")};
        CModalAnswers answers;
        answers.Then([&](QWidget& wizard) {
            Click(Next(wizard));
            Click(Next(wizard));
            if (name == "converted") {
                // Before the choice is made, the .stl model would keep its format.
                EXPECT_THAT(ToUtf8(GetControlText(OnPage(wizard, CResultsPage::kExample))), HasSubstr("plain.stl"));
                Click(OnPage(wizard, CDlgFormatSelection::kAlwaysConvert));
            } else if (name == "changed") {
                answers.Then([](QWidget& sheet) {
                    const auto box = [&](unsigned flag) {
                        // The boxes are numbered by the position of their bit: a flag of 8 has
                        // three zeros below its bit and belongs to kFirstFlag + 3.
                        return FindControl(sheet.findChild<C3DExportPage*>(),
                                           C3DExportPage::kFirstFlag + std::countr_zero(flag));
                    };
                    EXPECT_FALSE(box(EXPORT_REMOVE_UV)->isEnabled()); // a record does not keep it
                    EXPECT_FALSE(FindControl(sheet.findChild<C3DExportPage*>(), C3DExportPage::kReport));
                    Click(box(EXPORT_KEEP_MATERIALS));
                    PressKey(Qt::Key_Return);
                });
                Click(OnPage(wizard, CDlgFormatSelection::kProperties));
            }
            Click(Next(wizard));
        });
        ASSERT_TRUE(DoBatchOptimization(options));
        EXPECT_TRUE(folder.Has("optimized/" + name + "-plain.obj"));
        const std::string materials = folder.Read("optimized/" + name + ".mtl");
        EXPECT_THAT(materials, HasSubstr("used"));
        // The spare material is missing in the first run and present in the other two, the last of
        // which relies on the record.
        EXPECT_EQ(materials.find("spare") != std::string::npos, name != "converted") << name;
    }
}

TEST_F(BatchSheetTest, AcceptedOptionsOfAFormatAreItsProposal) {
    options.flags |= BATCH_WITHOUT_LIST;
    options.files = {folder.Write("a.obj", "v 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n")};
    std::vector<unsigned> formats;
    std::vector<std::string> withoutHidden;
    CModalAnswers answers;
    answers.Then([&](QWidget& wizard) {
        Click(Next(wizard));
        Click(Next(wizard));
        auto* list = static_cast<QComboBox*>(OnPage(wizard, CDlgFormatSelection::kFormatList));
        // Goes through the formats of the list and accepts the options of each unchanged, so that
        // what is stored can be compared with what the format proposes.
        for (int i = 0; i < list->count(); ++i) {
            list->setCurrentIndex(i);
            formats.push_back(list->currentData().toUInt());
            // Queued anew for each format, as each click on the properties opens a sheet of its
            // own.
            answers.Then([&](QWidget& sheet) {
                const QWidget* const box =
                    FindControl(sheet.findChild<C3DExportPage*>(),
                                C3DExportPage::kFirstFlag + std::countr_zero(unsigned(EXPORT_HIDDEN_OBJECTS)));
                EXPECT_FALSE(box->isEnabled()); // the batch's own setting asks for them, where they can be hidden
                // An empty box that cannot be changed marks a format that does not take hidden
                // objects. These formats are compared with a fixed list below.
                if (!box->property("checked").toBool())
                    withoutHidden.push_back(ToUtf8(fileGetMainExtension(formats.back())));
                PressKey(Qt::Key_Return);
            });
            Click(OnPage(wizard, CDlgFormatSelection::kProperties));
        }
        Click(Next(wizard));
    });
    ASSERT_TRUE(DoBatchOptimization(options));
    EXPECT_THAT(formats, testing::Contains(fileFindParser(L".3ds", FILE_3D)));
    EXPECT_THAT(withoutHidden, testing::UnorderedElementsAre(".obj", ".ply", ".stl", ".wrl", ".x"));
    for (const unsigned format : formats) {
        CCustomData stored;
        EXPECT_TRUE(CBatchSettings(record).formatOptions.GetCustomData(format, stored));
        CSceneExportOptions accepted, proposed;
        accepted.InitFromData(stored);
        // Opens the format without any window and asks for its own defaults, to compare them with
        // the stored ones.
        C3DIo io(format, FILE_PARSER_SILENT | FILE_PARSER_DEFAULT_OPTIONS);
        ASSERT_TRUE(io.PrepareSaving());
        io.GetParser()->SaveDefaultOptions(proposed);
        EXPECT_FALSE(accepted.m_flags & EXPORT_HIDDEN_OBJECTS); // the tick is not the user's
        // Each default flag must be among the accepted ones, which may have more: defaults of 5
        // are found in 7, but not in 3.
        EXPECT_EQ(accepted.m_flags & proposed.m_defaultFlags, proposed.m_defaultFlags)
            << ToUtf8(fileGetMainExtension(format));
    }
}

TEST_F(BatchSheetTest, CancelEndsTheRunAndLeavesItsList) {
    options.flags |= BATCH_WITHOUT_WIZARD;
    options.files = {L"slow.obj", folder.File("lighthouse.obj")};
    // Stays in the first file until the run is cancelled, so Escape cannot come too late. The
    // check of the name also proves that the second file is not read any more.
    options.load = [](bool, const CString& file, CString&, void*) -> C3DScene* {
        EXPECT_EQ(file, L"slow.obj");
        while (!ShouldCancelThread()) std::this_thread::yield();
        return nullptr;
    };
    CModalAnswers answers;
    answers.Then([&](QWidget& list) {
        // The first Escape ends the run but not the window, so ReadList can still take the
        // messages from it.
        PressKey(Qt::Key_Escape);
        ReadList(list);
    });
    // A cancelled run still counts as one that took place, unlike a cancelled wizard.
    EXPECT_TRUE(DoBatchOptimization(options));
    EXPECT_EQ(status, "Cancelled. Results saved: 0.");
}

TEST_F(BatchSheetTest, ListsTheMessagesOfThousandsOfFiles) {
    constexpr int kFiles = 5000;
    options.flags |= BATCH_WITHOUT_WIZARD;
    // None of these files exists, but the load function below answers for them, so only the list
    // has work to do.
    for (int i = 0; i < kFiles; ++i) options.files.Add(FromUtf8(std::to_string(i) + ".obj"));
    options.load = [](bool, const CString&, CString& reason, void*) -> C3DScene* {
        reason = L"cannot be read";
        return nullptr;
    };
    CModalAnswers answers;
    answers.Then([&](QWidget& list) { ReadList(list); });
    EXPECT_TRUE(DoBatchOptimization(options));
    ASSERT_EQ(lines.size(), kFiles);
    // The last file has the number 5000 - 1, so its message must also be the last one.
    EXPECT_EQ(lines.back(), "4999.obj: cannot be read");
}

TEST_F(BatchSheetTest, FitsInEveryLook) {
    options.files = {folder.File("lighthouse.obj")};
    // Looks at one page at a time. For each look the wizard is opened anew, moved forward to that
    // page, checked and closed without a run.
    for (int page = 0; page < 3; ++page)
        CheckInEveryLook("batch-" + QString::number(page), [&](const WindowCheck& check) {
            CModalAnswers answers;
            answers.Then([&](QWidget& wizard) {
                for (int i = 0; i < page; ++i) Click(Next(wizard));
                check(wizard);
                wizard.close();
            });
            DoBatchOptimization(options);
        });
}

TEST_F(BatchSheetTest, FitsOnASmallScreenWithALargeFont) {
    const QSize screen = QGuiApplication::primaryScreen()->availableSize();
    // The size grows with the screen, by 12 for each 800 pixels of width: 1600 pixels give 24. The
    // look has to stay alive until the windows are closed.
    const CLook look(TextLanguage::French, 12 * screen.width() / 800);
    options.files = {folder.Write("damaged.stl", "solid\nfacet normal 0 0")};
    // boundedTo takes the smaller width and the smaller height, so the size stays the same only if
    // neither is larger than the screen.
    const auto fits = [&](const QWidget& window) { return window.size().boundedTo(screen) == window.size(); };
    CModalAnswers answers;
    answers.Then([&](QWidget& wizard) {
        EXPECT_TRUE(fits(wizard));
        // Queued before the last click below, which ends the wizard and brings up the list.
        answers.Then([&](QWidget& list) {
            EXPECT_TRUE(fits(list));
            ReadList(list);
        });
        for (int page = 0; page < 3; ++page) Click(Next(wizard));
    });
    EXPECT_TRUE(DoBatchOptimization(options));
}

}
