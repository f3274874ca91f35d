/*
 * Operates the viewer as a user would, with typing, clicks, drags and keys, and compares pixels,
 * the shown picture and the undo state. CFillCommand stands in for a real command: it fills its
 * layer with one level and records what it was given, so a test can tell how often a preview ran
 * and on which part. CFillTool is the same command as a tool, and the blur plugin serves where a
 * true edit is needed. Previews come with a delay, so tests wait for them before they compare, and
 * answers to modal windows are prepared before the click that opens them.
 */
#include "bitmapzor/commands/docframe/CustomButton.h"
#include "bitmapzor/dialogs/display/NTBitmap.h"
#include "bitmapzor/dialogs/display/QtImage.h"
#include "bitmapzor/viewer/editing/2DParamDlg.h"
#include "bitmapzor/viewer/editing/PreviewBitmapControl.h"
#include "tests/bitmapzor/viewer/ViewerTest.h"

#include <QColorDialog>
#include <QGuiApplication>
#include <QSlider>
#include <QTimer>
#include <cstring>

namespace {

constexpr uint32_t kBlur = "BLUR"_4cc;

/// Fills the layer with 'PAR1' in place, and offers every part of the dialog.
class CFillCommand : public CBitmapCommand {
public:
    CString GetName() const override { return L"&Fill..."; }
    CCommandID GetCommandID() const override {
        return {"BITM"_4cc, "TEST"_4cc, COMMAND_DIALOG, "COLO"_4cc, "FILL"_4cc};
    }
    bool OnOpenDialog(CLayerBitmap* image) override {
        constexpr unsigned kWidthText = 7326, kColorsText = 7240, kOtherText = 7343;
        // The pointer is kept so that the tests can reach the controls.
        dialog = new C2DParamDlg(this, image);
        // Number 1 belongs to 'PAR1' and the field kEdit, number 3 to kEdit + 2. The 9 is the
        // starting value and so the level of the first preview.
        dialog->InitParamInfo(1, PARAM_INTEGER | PARAM_DEGREES, 0, 255, 9, kWidthText);
        // With two decimals the slider counts in hundredths: 0.37 stands at 37.
        dialog->InitParamInfo(3, PARAM_DECIMAL | PARAM_PERCENT, 0, 1, 0.5, kOtherText, 2);
        dialog->InitCheck(2, true, kOtherText);
        dialog->InitColor(1, RGB(200, 100, 0), kColorsText);
        dialog->EnablePreview(!IsScripting(), 200);
        return dialog->OpenDialog(0, 0);
    }
    CommandResult OnApplyCommand(CLayerBitmap* input, CLayerBitmap*&) override {
        int level;
        m_parameters.GetInt("PAR1"_4cc, level);
        // Tests that look at the previews insert a picture 1000 wide. An input of that width is
        // then the viewer's preview, and another width comes from the control in the dialog.
        if (IsPreviewing() && input->GetWidth() != 1000) {
            // Taken before the layer is overwritten, so the part still shows the gradient.
            part = ToQImage(*input->GetLayer(0));
            m_parameters.GetInt(CPreviewBitmapControl::kFullWidthKey, fullWidth);
        }
        // The input layer itself becomes the result, so the output argument stays unused. Every
        // byte gets the level, any alpha included.
        std::memset(input->GetLayer(0)->GetLine(0), level, input->GetLayer(0)->GetMemorySize());
        if (IsPreviewing()) (input->GetWidth() == 1000 ? inViewer : inControl).push_back(level);
        // A failure is reported after the pixels have changed.
        return fails ? COMMAND_FAILED : COMMAND_DONE;
    }
    bool HasInput() const { return m_inputData.HasData(); }

    bool fails = false;
    C2DParamDlg* dialog = nullptr;
    std::vector<int> inViewer, inControl;
    // What the control gave it last
    QImage part;
    int fullWidth = 0;
};

/// The same as a tool, which shows its dialog when it is asked.
class CFillTool : public CFillCommand {
public:
    CCommandID GetCommandID() const override {
        return {"BITM"_4cc, "TEST"_4cc, COMMAND_INTERACTIVE, "MODI"_4cc, "TOOL"_4cc};
    }
    unsigned GetOptions() const override { return OPTION_DIALOG | OPTION_RETURN | OPTION_ESCAPE; }
};

struct FillCommandHolder {
    CFillCommand fill;
    CFillTool tool;
};

// Bases are built in this order and destroyed in reverse. The viewer gets pointers to the
// commands, so their holder must come first to outlive it.
class Editing : protected FillCommandHolder, public ViewerTest {
protected:
    Editing() {
        viewer->GetCommands().AddCommand(&fill);
        viewer->GetCommands().AddCommand(&tool);
        viewer->GetCommands().InitCommands(folder.File(""), L"commands.prefs");
    }
    // The picture on the screen, previews included, whereas GetPixels lets the tests see whether
    // the document itself changed.
    QImage GetShown() const { return View().GetBitmap()->GetHandle(); }
};

TEST_F(Editing, QuickChangesGiveOnePreviewAndCancelLeavesNoTrace) {
    Insert(MakeGradient(1000, 800));
    const std::string pixels = GetPixels();
    const QImage shown = GetShown();
    viewer->RunCommand(&fill);
    ASSERT_TRUE(WaitFor([&] { return fill.inControl.size() == 1; }));
    // The three changes follow one another without a return to the event loop, so no preview can
    // start in between and only 30 is computed.
    for (const char* level : {"10", "20", "30"}) {
        fill.dialog->SetText(C2DParamDlg::kEdit, CString(FromUtf8(level)));
        fill.dialog->DialogChange(C2DParamDlg::kEdit, true, EN_CHANGE);
    }
    ASSERT_TRUE(WaitFor([&] { return fill.inControl.size() == 2; }));
    // 9 is the preview on opening. 10 and 20 must not appear.
    EXPECT_EQ(fill.inViewer, (std::vector{9, 30}));
    EXPECT_EQ(fill.inControl, (std::vector{9, 30}));
    EXPECT_EQ(GetShown().pixel(5, 5), qRgb(30, 30, 30));

    Fill(fill.dialog->GetDlgItem(C2DParamDlg::kEdit + 2), "0.37");
    auto* slider = fill.dialog->GetDlgItem<QSlider>(C2DParamDlg::kSlider + 2);
    EXPECT_EQ(slider->value(), 37);
    slider->setFocus();
    slider->triggerAction(QSlider::SliderSingleStepAdd);
    Settle();
    EXPECT_EQ(fill.dialog->GetText(C2DParamDlg::kEdit + 2), L"0.38");

    Click(fill.dialog->GetDlgItem(IDCANCEL));
    // Cancelling restores the screen, and neither the document nor the stored parameters of the
    // command have changed.
    EXPECT_EQ(GetShown(), shown);
    EXPECT_EQ(GetPixels(), pixels);
    EXPECT_FALSE(viewer->GetModifiedFlag() || fill.GetCustomData().HasData("PAR1"_4cc));
}

TEST_F(Editing, ThePreviewControlComputesThePartThatIsDraggedAndZoomedToOrTheWholeImage) {
    Insert(MakeGradient(1000, 800));
    viewer->RunCommand(&fill);
    auto* control = fill.dialog->GetDlgItem<CPreviewBitmapControl>(C2DParamDlg::kPreview);
    const auto nextPart = [&] {
        // The old part is dropped first, since otherwise the wait would end at once with what the
        // control gave before.
        fill.part = {};
        return WaitFor([&] { return !fill.part.isNull(); });
    };
    // Red rises from 0 to 255 over 1000 pixels, so it tells the position: 153 * 1000 / 255 = 600.
    // One level is about 4 pixels, which explains the tolerance of 8.
    const auto imageX = [&](int x) { return qRed(fill.part.pixel(x, 0)) * 1000. / 255; }; // by the gradient
    // Dragging the picture 100 pixels to the left brings the centre from 500 to 600.
    Drag(control, {150, 50}, {50, 50});
    ASSERT_TRUE(nextPart());
    const int width = fill.part.width();
    EXPECT_NEAR(imageX(width / 2), 600, 8);
    Click(control, ToQt(control->GetZoomInRect().CenterPoint()));
    ASSERT_TRUE(nextPart());
    EXPECT_NEAR(imageX(width / 2), 600, 8);
    // After zooming in, the part covers half as many image pixels as it is wide, and its centre
    // has stayed.
    EXPECT_NEAR(imageX(width - 1) - imageX(0), width / 2., 8);

    control->SetFlag(PREVIEW_WHOLE_IMAGE, true);
    // The control is set up again after the flag was changed, so that it computes a new part.
    control->Init(fill.dialog, &fill, viewer->GetCurrentLayerBitmap());
    ASSERT_TRUE(nextPart());
    EXPECT_NEAR(imageX(fill.part.width() - 1) - imageX(0), 1000, 20);
    // The part is now the whole image scaled down, so its own width no longer tells the size of
    // the original. The parameter does.
    EXPECT_EQ(fill.fullWidth, 1000);
}

TEST_F(Editing, AColourIsChosenInItsDialogOrPickedOnTheScreen) {
    Insert(MakeGradient(1, 1, 77));
    viewer->RunCommand(&fill);
    Show(*fill.dialog);
    auto* swatch = fill.dialog->GetDlgItem<CCustomButton>(C2DParamDlg::kColorButton);
    EXPECT_EQ(swatch->GetBackgroundColor(), RGB(200, 100, 0));
    // The second round picks red but rejects it, so the swatch must still have the colour of the
    // first.
    for (const int result : {QDialog::Accepted, QDialog::Rejected}) {
        CModalAnswers answers;
        answers.Then([&](QWidget& window) {
            auto& chooser = dynamic_cast<QColorDialog&>(window);
            chooser.setCurrentColor(result ? QColor(1, 2, 3) : QColor(Qt::red));
            // QColorDialog makes done protected, while it is public in QDialog.
            static_cast<QDialog&>(chooser).done(result);
        });
        Click(swatch);
        EXPECT_EQ(swatch->GetBackgroundColor(), RGB(1, 2, 3));
    }

    Show(*fill.dialog);
    // The click on the picker below has to be answered while picking is under way. The timer looks
    // for the override cursor, which shows that picking has begun, and then clicks once.
    QTimer clickWhilePicking;
    clickWhilePicking.callOnTimeout([&] {
        if (!QGuiApplication::overrideCursor()) return;
        clickWhilePicking.stop();
        Click(fill.dialog->GetDlgItem(C2DParamDlg::kPreview), QPoint(2, 2));
    });
    clickWhilePicking.start(10);
    // Read before picking begins, at the same point that the timer will click.
    const QColor ground = fill.dialog->GetDlgItem(C2DParamDlg::kPreview)->grab().toImage().pixelColor(2, 2);
    Click(fill.dialog->GetDlgItem(C2DParamDlg::kColorPicker));
    Click(fill.dialog->GetDlgItem(IDOK));
    uint32_t color;
    // The colour reaches the stored parameters only through OK. Number 1 in InitColor becomes
    // 'COL1'.
    ASSERT_TRUE(fill.GetCustomData().GetULong("COL1"_4cc, color));
    EXPECT_EQ(color, ToColorRef(ground));
}

TEST_F(Editing, OptionsOpensTheDialogOfAToolThatHasOne) {
    Insert(MakeGradient(30, 20));
    EXPECT_FALSE(IsEnabled(ViewerCommand::kOptions));
    ASSERT_TRUE(viewer->RunCommand(&tool));
    // Running a tool only selects it. The dialog is made when Options is chosen, which is disabled
    // as long as no such tool is current.
    ASSERT_FALSE(tool.dialog);
    EXPECT_TRUE(IsEnabled(ViewerCommand::kOptions));
    EXPECT_EQ(viewer->FindCommand(ViewerCommand::kOptions)->GetName(), L"Fill... Settings Dialog");
    ASSERT_TRUE(viewer->RunCommand(ViewerCommand::kOptions));
    EXPECT_TRUE(tool.dialog && tool.dialog->isVisible());
    EXPECT_EQ(viewer->GetCurrentCommand(), &tool);
}

TEST_F(Editing, AReadyPictureStandsInForTheLayerWithItsOwnTransparency) {
    Insert(MakeGradient(30, 20));
    const QImage shown = GetShown();
    NTBitmap ready;
    ready.Create(30, 20, 32);
    viewer->SetPreviewNTBitmap(&ready, false);
    EXPECT_EQ(View().GetBitmap(), &ready);
    // The ready picture brings its own transparency, so alpha is shown but cannot be switched.
    EXPECT_TRUE(viewer->IsAlphaChannelShown() && !viewer->CanShowAlphaChannel());
    // The viewer holds a pointer to the local picture, so it has to let go before that goes out of
    // scope.
    viewer->SetPreviewNTBitmap(nullptr, false);
    EXPECT_EQ(GetShown(), shown);
}

TEST_F(Editing, TheBlurPluginIsUndoneAndRedoneExactlyAndClosingAsks) {
    Open("a.png", MakeGradient(300, 200));
    const std::string sharp = GetPixels();
    const QImage shown = GetShown();
    const CRef expected(viewer->GetCurrentLayerBitmap()->Copy());
    // The blur is worked out directly on a copy, with the 7 that is typed into the dialog below.
    expected->Blur(0, 7);
    ASSERT_TRUE(viewer->RunCommand(kBlur));
    CCommandDlg* dialog = viewer->FindCommand(kBlur)->GetDialog(0);
    Fill(dialog->GetDlgItem(C2DParamDlg::kEdit), "7");
    ASSERT_TRUE(WaitFor([&] { return GetShown() == ToQImage(*expected); }));
    // A preview changes the screen but is neither a modification nor a step to undo.
    EXPECT_FALSE(viewer->GetModifiedFlag() || IsEnabled(ViewerCommand::kUndo));
    Click(dialog->GetDlgItem(IDOK));
    EXPECT_EQ(GetPixels(), GetBytes(expected.Get()));
    EXPECT_EQ(viewer->FindCommand(ViewerCommand::kUndo)->GetMenuName(true), L"&Undo Blur...\tCtrl+Z");

    Show(*viewer);
    // The second round shows that undoing and redoing do not wear the picture down.
    for (int round = 0; round < 2; ++round) {
        PressKey(Qt::Key_Z, Qt::ControlModifier);
        EXPECT_EQ(GetPixels(), sharp);
        EXPECT_EQ(GetShown(), shown);
        EXPECT_FALSE(viewer->GetModifiedFlag());
        PressKey(Qt::Key_Y, Qt::ControlModifier);
        EXPECT_EQ(GetPixels(), GetBytes(expected.Get()));
    }
    // The last step was a redo, so the document is modified and closing asks. After No, the file
    // must still have the sharp pixels.
    CModalAnswers answers;
    answers.Press(IDNO);
    EXPECT_TRUE(viewer->close());
    EXPECT_EQ(GetBytes(Read("a.png")->GetLayer(0)), sharp);
}

TEST_F(Editing, TenOfTwelveChangesUndoAndNoOtherFileDropsThemUnasked) {
    ASSERT_TRUE(Save("b.png", *MakeGradient(8, 8)));
    Open("a.png", MakeGradient(30, 20));
    std::vector<std::string> states;
    for (int change = 0; change < 12; ++change) {
        // states[n] is the picture before change n, counted from 0.
        states.push_back(GetPixels());
        ASSERT_TRUE(viewer->RunCommand(kBlur, OPEN_APPLY));
    }
    for (int step = 0; step < 12; ++step)
        if (IsEnabled(ViewerCommand::kUndo)) viewer->RunCommand(ViewerCommand::kUndo);
    // Ten steps are kept. Undoing them from the state after 12 changes leads back to the one
    // before change 2, and the two further attempts find Undo disabled.
    EXPECT_EQ(GetPixels(), states[2]);

    CModalAnswers answers;
    // One Cancel is for the dropped file and one for Open. After both, the picture and its
    // modified flag must be as before.
    answers.Press(IDCANCEL).Press(IDCANCEL);
    CStringArray dropped{folder.File("b.png")};
    viewer->OnDropFiles(dropped);
    EXPECT_FALSE(viewer->RunCommand(ViewerCommand::kOpen));
    EXPECT_EQ(GetPixels(), states[2]);
    EXPECT_TRUE(viewer->GetModifiedFlag());
}

TEST_F(Editing, AFailureIsTold) {
    Insert(MakeGradient(30, 20));
    viewer->RunCommand(&fill);
    fill.fails = true;
    CModalAnswers answers;
    // The message box would block the click on OK, so its answer is prepared first.
    answers.Press(IDOK);
    Click(fill.dialog->GetDlgItem(IDOK));
    EXPECT_TRUE(answers.GetMessages().join("").contains("Cannot apply Fill"));
}

TEST_F(Editing, CodeRunsACommandOrOnlyItsDialogWithoutTouchingTheViewer) {
    Insert(MakeGradient(30, 20));
    const std::string pixels = GetPixels();
    CCustomData parameters;
    CModalAnswers answers;
    answers.Then([](QWidget& dialog) {
        Fill(FindControl(&dialog, C2DParamDlg::kEdit), "77");
        Click(FindControl(&dialog, IDOK));
    });
    ASSERT_TRUE(ShowBitmapCommandDialog(&viewer->GetCommands(), fill.GetID(), parameters));
    // Showing only the dialog must not leave an input behind in the command.
    EXPECT_FALSE(fill.HasInput());

    const Image other = MakeGradient(8, 8);
    // The command works in place, so the image that comes back is the one passed in.
    EXPECT_EQ(ApplyBitmapCommand(&viewer->GetCommands(), fill.GetID(), other.get(), parameters), other.get());
    EXPECT_EQ(GetColor(*other, 3, 3).g, 77);
    // The level 77 lives in the caller's parameters only. The command's own settings and the
    // viewer's picture stay untouched.
    EXPECT_FALSE(fill.GetCustomData().HasData("PAR1"_4cc));
    EXPECT_EQ(GetPixels(), pixels);
    // Answers the message that an unknown command brings up.
    answers.Press(IDOK);
    EXPECT_FALSE(ApplyBitmapCommand(&viewer->GetCommands(), "NONE"_4cc, other.get(), {}));
}

TEST_F(Editing, ChoosingALayerIsAStepThatChangesNothing) {
    Image image = MakeGradient(30, 20);
    image->CreateLayer(BITMAP_ALPHA, false, false);
    Insert(std::move(image));
    ASSERT_TRUE(viewer->LoadCurrentBitmap(L"made", 1, 0));
    // The choice of layer can be undone but does not count as a modification, so it alone would
    // not make closing ask.
    EXPECT_FALSE(viewer->GetModifiedFlag());
    viewer->RunCommand(ViewerCommand::kUndo);
    EXPECT_EQ(viewer->GetCurrentLayer(), 0u);
    EXPECT_FALSE(IsEnabled(ViewerCommand::kUndo));
}

TEST_F(Editing, TheDialogFitsItsTexts) {
    Insert(MakeGradient(400, 300));
    CheckInEveryLook("parameters", [&](const WindowCheck& check) {
        viewer->RunCommand(&fill);
        check(*fill.dialog);
        // Cancelling closes the dialog, so the next look starts with a fresh one.
        viewer->ValidateCommand(VALIDATION_CANCEL);
    });
}

}
