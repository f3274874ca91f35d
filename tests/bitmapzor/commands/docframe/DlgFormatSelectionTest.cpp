/*
 * Checks a format chooser inside a small host dialog, with two formats registered for each test
 * and removed afterwards. Settings travel from a CCustomData through InitData into the controls
 * and come back through SaveData when the dialog is accepted. One test works the controls by click
 * and key, the other passes stored formats through a chooser without a dialog.
 */
#include "bitmapzor/commands/docframe/DlgFormatSelection.h"

#include "tests/windows/DialogCheck.h"
#include "tests/windows/Driver.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/ui/dialogs/ZorDialog.h"

#include <QComboBox>
#include <gtest/gtest.h>

namespace {

using Chooser = CDlgFormatSelection;
constexpr unsigned kCommon = "TSTA"_4cc, kRare = "TSTB"_4cc, kEverything = FORMATS_WITH_MODE | FORMATS_WITH_PROPERTIES;

struct CCountingChooser : Chooser {
    // Opens no dialog but adds one to the number under key 1 and stores it for the current format,
    // so a test can read how often the properties were asked for.
    void ShowFormatProperty(bool, CCustomData& properties) override {
        int times;
        properties.GetInt(1, times);
        properties.SetInt(1, times + 1);
        m_properties.SetCustomData(m_format, properties);
    }
};

struct CHost : CZorDialog {
    CHost(CCustomData* data, unsigned flags) : CZorDialog(data) { chooser.Init(this, flags); }
    void BuildDialog(CDialogBuilder& b) override {
        chooser.BuildDialog(b.Title(L"Format"));
        b.OkCancel();
    }
    void InitData(CCustomData& data) override { chooser.InitData(data); }
    void SaveData(CCustomData& data) override { chooser.SaveData(data); }
    void ExchangeData() override { chooser.ExchangeData(); }
    bool VerifyData(unsigned id, unsigned code) override {
        const bool valid = CZorDialog::VerifyData(id, code);
        // The chooser is told even if the base class finds the data invalid, but only the answer
        // of the base class is returned.
        chooser.VerifyData(id, code);
        return valid;
    }
    unsigned Shown() const { return GetDlgItem<QComboBox>(Chooser::kFormatList)->currentData().toUInt(); }
    CCountingChooser chooser;
};

struct FormatChooser : testing::Test {
    FormatChooser() {
        constexpr unsigned both = FILE_3D | FILE_READABLE | FILE_WRITABLE;
        fileRegisterFile({L"0 common", L".tsa|.ta", kCommon, both | FILE_MAIN_FORMAT});
        // Without FILE_MAIN_FORMAT this format disappears under kCommonOnly, and FILE_LOAD_OPTIONS
        // gives it properties when loading.
        fileRegisterFile({L"1 rare", L".tsb", kRare, both | FILE_LOAD_OPTIONS});
    }
    ~FormatChooser() override {
        for (const wchar_t* name : {L"x.tsa", L"x.tsb"}) fileUnregisterFile(name, FILE_READABLE | FILE_WRITABLE);
    }
    CCustomData settings;
};

TEST_F(FormatChooser, KeepsTheChoicesOfItsOwnDirection) {
    Chooser::SetFormat(settings, kRare);
    settings.SetBool("FSCE"_4cc, false);
    CHost saving(&settings, FORMATS_3D | FORMATS_FOR_SAVING | kEverything);
    Show(saving);
    EXPECT_EQ(saving.Shown(), kRare);
    EXPECT_TRUE(saving.IsControlEnabled(Chooser::kProperties));
    Click(saving.GetDlgItem(Chooser::kCommonOnly));
    EXPECT_EQ(saving.Shown(), kCommon);
    // The registered ".tsa|.ta" is shown as a list in brackets, 12 characters with the leading
    // space.
    EXPECT_EQ(ToUtf8(saving.GetText(Chooser::kFormatList).Right(12)), " (.tsa, .ta)");
    // Rejecting drops the switch to the common format, so the next dialog starts with the rare one
    // again.
    saving.reject();

    CHost loading(&settings, FORMATS_3D | FORMATS_FOR_LOADING | kEverything);
    Show(loading);
    // The properties are opened twice, and the second time has to start from what the first stored
    // for the count to reach 2.
    for (const unsigned id : {Chooser::kProperties, Chooser::kAlwaysConvert, Chooser::kProperties})
        Click(loading.GetDlgItem(id));
    loading.GetDlgItem(Chooser::kFormatList)->setFocus();
    // One step up from "1 rare" is "0 common", which has no load options.
    PressKey(Qt::Key_Up);
    EXPECT_FALSE(loading.IsControlEnabled(Chooser::kProperties)) << "it has options only for saving";
    loading.accept();
    int times;
    // The count remains with the rare format although the common one was current on accepting.
    Chooser::GetFormatProperties(true, kRare, settings).GetInt(1, times);
    EXPECT_EQ(times, 2);
    EXPECT_EQ(Chooser::GetMode(settings), FORMAT_ALWAYS_CONVERT);
    EXPECT_EQ(Chooser::GetFormat(settings, FORMATS_3D), kCommon);
    CheckDialog("format-chooser", [] { return std::make_unique<CHost>(nullptr, FORMATS_3D | kEverything); });
}

TEST_F(FormatChooser, ReplacesAFormatOfAnotherKind) {
    const unsigned cases[][3] = {{FORMATS_IMAGE, kRare, "JPEG"_4cc},
                                 {FORMATS_3D, "JPEG"_4cc, "LIGT"_4cc},
                                 {FORMATS_3D, kRare, kRare},
                                 {FORMATS_ALL, 7, 7}};
    // A stored format that does not fit the flags is replaced: kRare among images becomes JPEG,
    // and JPEG among 3D formats becomes LIGT. One that fits is kept, and FORMATS_ALL keeps even 7,
    // which is not registered here.
    for (const auto& [flags, stored, read] : cases) {
        Chooser chooser;
        chooser.Init(nullptr, flags);
        Chooser::SetFormat(settings, stored);
        chooser.InitData(settings);
        chooser.SaveData(settings);
        EXPECT_EQ(Chooser::GetFormat(settings, FORMATS_ALL), read);
    }
}

}
