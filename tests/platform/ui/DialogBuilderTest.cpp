/*
 * Builds one dialog with many kinds of rows and tries its layout, keyboard use and radio groups on
 * screen. MakeDialog() serves two tests, and CheckDialog() calls it once for each look, so that
 * language and font are in force while the controls are made. The last test turns to
 * FindLayoutFaults() itself and gives it a dialog with three known faults.
 */
#include "platform/ui/DialogBuilder.h"

#include "platform/ui/Windows.h"
#include "tests/windows/DialogCheck.h"
#include "tests/windows/Driver.h"

#include <QAbstractButton>
#include <QDialog>
#include <QLineEdit>
#include <gmock/gmock.h>

namespace {

// Starting at 10 leaves 1 to 9 to the standard Windows buttons, such as IDOK and IDCANCEL.
enum { kName = 10, kSize, kWidth, kFilter, kLeft, kRight, kUp, kDown, kMore, kNote, kList, kAmount, kDate, kKeep };

std::unique_ptr<QWidget> MakeDialog() {
    auto dialog = std::make_unique<QDialog>();
    CDialogBuilder b(*dialog);
    b.Row(L"&Name:").Edit(kName);
    b.Section(kSize, L"Size");
    b.Row(L"&Width of the picture:").Number(kWidth).Spin().Text(L"pixels");
    b.Row(L"Filter:").Combo(kFilter, L"Box|Triangle");
    b.Row().Check(kKeep, L"Keep the date");
    b.Row(L"Date:").Indent().Date(kDate);
    b.Row().Radio(kLeft, L"Left");
    b.Row().Radio(kRight, L"Right");
    // Without the new group these two would join Left and Right, and the later click on Right
    // would clear Up.
    b.NewGroup().Row().Radio(kUp, L"Up").Radio(kDown, L"Down");
    b.Section(kMore, L"More").Foldable(true);
    b.Columns().Row().List(kList, 3);
    b.NextColumn().Row(L"Amount:").Slider(kAmount);
    b.Row().Paragraph(L"A text that is long enough to need several lines in a dialog of this width.", kNote);
    b.EndColumns().OkCancel();
    FitToContents(*dialog);
    return dialog;
}

}

TEST(DialogBuilder, FitsInEveryLook) { CheckDialog("builder", MakeDialog); }

TEST(DialogBuilder, LinesFieldsUpAndWorksByKeyboard) {
    const auto dialog = MakeDialog();
    Show(*dialog);
    const auto control = [&](unsigned id) { return FindControl(dialog.get(), id); };
    // Global positions are compared because the fields need not share a parent; the indented date
    // has to line up as well.
    for (const unsigned id : {kWidth, kFilter, kDate})
        EXPECT_EQ(control(id)->mapToGlobal(QPoint()).x(), control(kName)->mapToGlobal(QPoint()).x()) << id;

    // Alt+W comes from the ampersand in the label, which must pass the focus on to its field.
    PressKey(Qt::Key_W, Qt::AltModifier);
    TypeText("12");
    EXPECT_EQ(GetControlText(control(kWidth)), L"12");
    EXPECT_EQ(control(kWidth)->accessibleName(), "Width of the picture");
    PressKey(Qt::Key_Tab);
    EXPECT_TRUE(control(kFilter)->hasFocus());

    for (const unsigned id : {kLeft, kUp, kRight}) Click(control(id));
    for (const unsigned id : {kLeft, kRight, kUp, kDown})
        EXPECT_EQ(FindControl<QAbstractButton>(dialog.get(), id)->isChecked(), id == kRight || id == kUp) << id;
}

// Both levels use kName, for a check box outside and an edit inside. A search from outside must
// find the check box, and must not find kWidth, which exists only in the panel.
TEST(DialogBuilder, APanelKeepsItsNumbersToItself) {
    QWidget outer;
    auto* panel = new QWidget;
    CDialogBuilder(*panel).Edit(kName).Edit(kWidth);
    CDialogBuilder(outer).Add(kMore, panel).Check(kName, L"Name");
    EXPECT_TRUE(FindControl<QAbstractButton>(&outer, kName));
    EXPECT_TRUE(FindControl<QLineEdit>(panel, kName));
    EXPECT_FALSE(FindControl(&outer, kWidth));
}

TEST(DialogCheck, FindsEachKindOfFault) {
    QDialog dialog;
    CDialogBuilder b(dialog);
    b.Row().Edit(kName);
    b.Row().Text(L"A text without room", kNote).Last()->setFixedWidth(20);
    b.Row().Check(kKeep, L"Keep").Last()->setFocusPolicy(Qt::ClickFocus);
    Show(dialog);
    using testing::EndsWith;
    std::vector<std::string> faults;
    for (const QString& fault : FindLayoutFaults(dialog)) faults.push_back(fault.toStdString());
    // The order is fixed: names and sizes are judged in a first pass over the widgets, Tab's reach
    // in a second.
    EXPECT_THAT(faults, testing::ElementsAre(EndsWith("no name"), EndsWith("squeezed"), EndsWith("reach")));
}
