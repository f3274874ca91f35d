/*
 * Drives the crash dialogs, the support wizard and the service pages as a user would, and checks
 * what leaves the program. A desktop entry makes a small script the mail program; it writes the
 * mailto address it is started with into a file, which GetMail and GetField take apart. Modal
 * dialogs block their caller, so CModalAnswers is given the answers before the click that opens
 * them. The tests change the environment and the user's settings, which the fixture sets up anew
 * for each test.
 */
#include "platform/core/Settings.h"
#include "platform/ui/QtText.h"
#include "tests/TemporaryFolder.h"
#include "tests/windows/DialogCheck.h"
#include "tests/windows/Driver.h"
#include "tests/zortools/shell/support/Browser.h"
#include "zortools/foundation/filetypes/Zip.h"
#include "zortools/foundation/user/Notices.h"
#include "zortools/shell/support/CrashDlg.h"
#include "zortools/shell/support/CrashSender.h"
#include "zortools/shell/support/Services.h"
#include "zortools/shell/support/TechnicalSupport.h"
#include "zortools/ui/ZorToolsUi.h"

#include <QAbstractButton>
#include <QFileDialog>
#include <QLineEdit>
#include <QListWidget>
#include <QUrlQuery>
#include <gmock/gmock.h>

using namespace testing;
using Wizard = CTechnicalSupport;

namespace {

/// A desktop whose mail program writes down the address that it is started with.
class Support : public Test {
protected:
    // Expects XDG_DATA_HOME to be set, since the script, its entry and the association are written
    // there.
    Support() {
        const std::filesystem::path data = getenv("XDG_DATA_HOME"), mailer = data / "mailer";
        create_directories(data / "applications");
        std::ofstream(mailer) << "#!/bin/sh\nprintf %s \"$1\" >\"$MAILBOX\"\n";
        permissions(mailer, std::filesystem::perms::owner_all);
        std::ofstream(data / "applications/mailer.desktop")
            << "[Desktop Entry]\nType=Application\nName=Mailer\nMimeType=x-scheme-handler/mailto;\nExec="
            << mailer.native() << " %u\n";
        std::ofstream(data / "mimeapps.list") << "[Default Applications]\nx-scheme-handler/mailto=mailer.desktop\n";
        setenv("MAILBOX", (folder.Path() / "mail").c_str(), 1);
        setenv("XDG_CURRENT_DESKTOP", "X-Generic", 1);
        // The zero keeps a display that is already set.
        setenv("DISPLAY", ":9999", 0);
        unsetenv("MAILER");
        // Settings outlast a test, and an address left by another one would show up as the
        // recipient here.
        CSettings::GetUserSettings().RemoveKey(kServicesKey);

        report.flags = CRASH_EXITS | +CRASH_REPORT;
        report.program = L"/opt/viewer";
        report.files = {{folder.Write("stacks.dmp", "Thread 1" + std::string(2039, '\n')), L"Crash dump"}};
        // The accent and the space have to survive the encoding of the mail address.
        report.zip = folder.File("Débug Report.zip");
        CZip zip;
        zip.Open(report.zip, CZip::CREATE);
        zip.AddNewFile(report.files[0].path, false);
        zip.Close();
    }
    // PATH belongs to the whole process, so a test that took the mail program away must not leave
    // it like that for the next.
    ~Support() override { setenv("PATH", m_path.c_str(), 1); }

    // Programs looked up by name are no longer found, which makes sending fail.
    void RemoveMailProgram() { setenv("PATH", "/nowhere", 1); }
    // The script runs as a process of its own, so the file is awaited first.
    QUrl GetMail() const {
        EXPECT_TRUE(WaitFor([this] { return !folder.Read("mail").empty(); }));
        return QUrl(QString::fromStdString(folder.Read("mail")));
    }
    std::string GetField(const char* name) const {
        return QUrlQuery(GetMail()).queryItemValue(name, QUrl::FullyDecoded).toStdString();
    }

    // The path is captured by value because the answer runs later, when the dialog opens. It types
    // into the name field of Qt's own file dialog.
    static CModalAnswers::Answer ChooseFile(const CString& path) {
        return [path](QWidget& dialog) {
            dialog.findChild<QLineEdit*>("fileNameEdit")->setText(ToQString(path));
            static_cast<QDialog&>(dialog).accept();
        };
    }
    static QWidget* Control(Wizard& wizard, unsigned id) { return FindControl(wizard.currentPage(), id); }
    static void Choose(Wizard& wizard, unsigned id, int row) {
        FindControl<QListWidget>(wizard.currentPage(), id)->setCurrentRow(row);
    }
    // Returns the page that is shown after the click. A page that refuses to be left therefore
    // gives its own number again.
    static int Go(Wizard& wizard, QWizard::WizardButton button = QWizard::NextButton) {
        Settle();
        Click(wizard.button(button));
        return wizard.currentId();
    }
    /// Up to the last page.
    void ReportBug(Wizard& wizard, const CString& file) {
        Show(wizard);
        EXPECT_EQ(Go(wizard), Wizard::kBegin);
        Choose(wizard, Wizard::kKind, 0);
        Go(wizard);
        Choose(wizard, Wizard::kImportance, 3);
        EXPECT_EQ(Go(wizard), Wizard::kBug1);
        Choose(wizard, Wizard::kFrequency, 1);
        Go(wizard);
        EXPECT_EQ(Go(wizard), Wizard::kBug2);
        // Holds what could be mistaken on the way: & separates fields of an address, $(id) is a
        // command to a shell, and the backslash and n in C:\new must not turn into a line break.
        SetControlText(Control(wizard, Wizard::kBugDescription), L"Été & $(id)\nC:\\new\\cube");
        Go(wizard);
        ASSERT_EQ(Go(wizard), Wizard::kBug4);
        CModalAnswers answers;
        // Must be in place before the click on Browse, which doesn't return until the file dialog
        // is closed.
        answers.Then(ChooseFile(file));
        Click(Control(wizard, Wizard::kBrowse));
        Show(wizard);
        ASSERT_EQ(Go(wizard), Wizard::kEnd);
    }

    CZorToolsUiScope ui;
    TemporaryFolder folder;
    CCrashReport report;

private:
    // Read before the constructor's body runs, and so before a test can change PATH.
    std::string m_path = getenv("PATH");
};

TEST_F(Support, ACrashReportReachesTheMailProgram) {
    CModalAnswers answers;
    // The later answers are used up inside the first. Its first OK is refused for an address
    // without a dot after the @ and opens the message that Press closes; the link then opens the
    // content window, which Escape closes; the second OK sends.
    answers
        .Then([](QWidget& dialog) {
            EXPECT_EQ(GetControlText(FindControl(&dialog, IDCANCEL)), L"&Exit");
            Fill(FindControl(&dialog, CCrashDlg::kAddress), "first.name@host");
            SetControlText(FindControl(&dialog, CCrashDlg::kDescription), L"Déjà vu\nagain");
            Click(FindControl(&dialog, IDOK));
            Fill(FindControl(&dialog, CCrashDlg::kAddress), "me@host.example");
            // The point has to lie on the words of the link, not just inside the control.
            Click(FindControl(&dialog, CCrashDlg::kContentLink), QPoint(20, 8));
            Click(FindControl(&dialog, IDOK));
        })
        .Press(IDOK)
        .Then([](QWidget& content) {
            EXPECT_EQ(GetControlText(FindControl(&content, CCrashInfoDlg::kPreview)).Left(8), L"Thread 1");
            PressKey(Qt::Key_Escape);
        });
    ASSERT_TRUE(CCrashSender(report).GenerateErrorReport());
    EXPECT_EQ(answers.GetMessages(), QStringList{"Please enter a valid email address"});
    // No mail address is set, so the recipient is left for the user to fill in.
    EXPECT_EQ(GetMail().path(), "");
    EXPECT_THAT(GetField("subject"), MatchesRegex("viewer crash report version [0-9.]+"));
    // Line breaks in the body of a mail address are written as a carriage return and a line feed,
    // whatever was typed.
    EXPECT_THAT(GetField("body"),
                AllOf(StartsWith("Déjà vu\r\nagain\r\n"), HasSubstr("me@host.example"), HasSubstr(ToUtf8(report.zip))));
    EXPECT_EQ(GetField("attach"), ToUtf8(report.zip));
    // The mail program gets just the path of the zip, so the file has to stay after sending.
    EXPECT_NE(folder.Read("Débug Report.zip"), "");
}

// The way out when mailing fails: the user is asked where to save, the name kept gets its .zip,
// and the temporary zip goes. What was typed is added as Description.txt.
TEST_F(Support, WithoutAMailProgramZipAndWordsRemain) {
    RemoveMailProgram();
    CModalAnswers answers;
    answers
        .Then([](QWidget& dialog) {
            Fill(FindControl(&dialog, CCrashDlg::kDescription), "my words");
            Click(FindControl(&dialog, IDOK));
        })
        .Then(ChooseFile(folder.File("kept")))
        .Press(NOTICE_OK);
    EXPECT_FALSE(CCrashSender(report).GenerateFilesErrorReport());
    EXPECT_EQ(folder.Read("Débug Report.zip"), "");
    CZip zip;
    zip.Open(folder.File("kept.zip"));
    EXPECT_GE(zip.FindFile(L"stacks.dmp"), 0);
    zip.ExtractFile(zip.FindFile(L"Description.txt"), folder.File(""), false);
    EXPECT_EQ(folder.Read("Description.txt"), "my words\n");
}

TEST_F(Support, ASaveThatFailsOrChoosesTheZipItselfKeepsIt) {
    // Each write to /dev/full fails for lack of space, though opening it works.
    create_symlink("/dev/full", folder.Path() / "full.zip");
    CModalAnswers answers;
    // The first answer agrees to replace the file that exists, the second closes the message about
    // the failure.
    answers.Then(ChooseFile(folder.File("full.zip"))).Press(IDYES).Press(IDOK);
    EXPECT_EQ(CCrashSender(report).SaveReport(), 0);
    // Copying the zip onto itself could empty it, and removing it afterwards would lose the
    // report; here it counts as saved and stays.
    answers.Then(ChooseFile(report.zip)).Press(IDYES);
    EXPECT_EQ(CCrashSender(report).SaveReport(), 1);
    EXPECT_NE(folder.Read("Débug Report.zip"), "");
}

TEST_F(Support, ABugReportIsMailedAndOutlivesAFailure) {
    CSettings::GetUserSettings().SetValue(kServicesKey, kMailAddressSetting, CString(L"help@makers.example"));
    const CString model = folder.Write("modèle 1.obj", "v");
    Wizard wizard;
    ReportBug(wizard, model);
    {
        // The first Finish fails, shows one message and stays on the last page. The second is
        // pressed in the same wizard without typing anything again, so what was entered must have
        // lasted.
        const std::string path = getenv("PATH");
        RemoveMailProgram();
        CModalAnswers answers;
        answers.Press(IDOK);
        EXPECT_EQ(Go(wizard, QWizard::FinishButton), Wizard::kEnd);
        setenv("PATH", path.c_str(), 1);
    }
    Go(wizard, QWizard::FinishButton);
    EXPECT_FALSE(wizard.isVisible());
    EXPECT_EQ(GetMail().path(), "help@makers.example");
    EXPECT_THAT(GetField("subject"), MatchesRegex("[0-9]{2}/[0-9]{2}/[0-9]{2} - Bug report"));
    // Row 3 of the importance and row 1 of the frequency come out as words, and 42 dashes
    // underline the heading.
    EXPECT_THAT(GetField("body"), HasSubstr("Bug information\r\n" + std::string(42, '-') +
                                            "\r\nMajor (software crash, OS crash...)\r\nFrequent\r\n\r\n"
                                            "Été & $(id)\r\nC:\\new\\cube\r\n\r\n" +
                                            ToUtf8(model) + "\r\n"));
    EXPECT_EQ(GetField("attach"), ToUtf8(model));
}

TEST_F(Support, ARequestCarriesNoFileOfABugReport) {
    Wizard wizard;
    ReportBug(wizard, folder.Write("private.obj", "v"));
    // Five steps back lead from the last page over the four bug pages to the first, where another
    // kind can be chosen while the file is still entered.
    for (int i = 0; i < 5; i++) Go(wizard, QWizard::BackButton);
    Choose(wizard, Wizard::kKind, 1);
    ASSERT_EQ(Go(wizard), Wizard::kInfo1);
    Choose(wizard, Wizard::kInformationKind, 1);
    Go(wizard);
    Fill(Control(wizard, Wizard::kRequest), "How much?");
    Go(wizard);
    EXPECT_EQ(Go(wizard, QWizard::BackButton), Wizard::kInfo2);
    Go(wizard);
    Go(wizard, QWizard::FinishButton);
    EXPECT_THAT(GetField("body"), EndsWith("Commercial information\r\n\r\nHow much?\r\n"));
    EXPECT_THAT(folder.Read("mail"), Not(HasSubstr("private")));
}

TEST_F(Support, PagesOpenWithTheProductsNumber) {
    CBrowser browser;
    CSettings& settings = CSettings::GetUserSettings();
    settings.SetValue(kServicesKey, kSupportPageSetting, CString(L"https://makers.example/help"));
    // This page has a query already, so the product's number must be joined to it with & instead
    // of a second question mark.
    settings.SetValue(kServicesKey, kCheckPageSetting, CString(L"https://makers.example/check?site=1"));
    settings.SetValue(kServicesKey, kProductNumberSetting, uint32_t(7));
    RemoveMailProgram();
    ShowTechnicalSupport(nullptr);
    WWWCheckUpgrade();
    ConnectBrindlex(L"https://makers.example/shop");
    EXPECT_THAT(browser.opened,
                ElementsAre(ContainsRegex("/help\\?product=7&version=[0-9.]+$"),
                            ContainsRegex("/check\\?site=1&product=7&intversion=[0-9.]+&version=[0-9.]+$"),
                            "https://makers.example/shop?productid=7"));
}

TEST_F(Support, WindowsFitTheirTexts) {
    CheckDialog("crash", [this] { return std::make_unique<CCrashDlg>(report); });
    CheckDialog("crash-content", [this] { return std::make_unique<CCrashInfoDlg>(report.files); });
    // Counts on the page numbers following one another from kBegin to kEnd. A wizard started at a
    // page shows it without the input that the pages before would demand.
    for (int page = Wizard::kBegin; page <= Wizard::kEnd; page++)
        CheckDialog("support" + QString::number(page), [page] {
            auto wizard = std::make_unique<Wizard>();
            wizard->setStartId(page);
            return wizard;
        });
}

}
