/*
 * Tests the online upgrade from the first question to the started setup, against a
 * CLoopbackService in the same process. The fixture clears the stored records and sets the check
 * page and signing key to its own. The tests then shape the server's pages and poll
 * OnlineCheckUpgrade through Await until its state settles. CloseOnlineUpgrade plays the end of a
 * run, and CCheckRecord and CDownloadRecord show what is kept for the next. The setups are shell
 * scripts signed on the spot, so minisign and openssl have to be installed.
 */
#include "zortools/shell/update/OnlineUpgrade.h"
#include "platform/core/Settings.h"
#include "platform/core/Time.h"
#include "tests/windows/DialogCheck.h"
#include "tests/windows/Driver.h"
#include "tests/zortools/shell/update/LoopbackService.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/threads/CustomThread.h"
#include "zortools/shell/support/Services.h"
#include "zortools/shell/update/DownloadUpgradeDlg.h"
#include "zortools/shell/update/UpgradeRecords.h"
#include "zortools/ui/ZorToolsUi.h"

#include <QLabel>
#include <gmock/gmock.h>

#include <atomic>
#include <sys/resource.h>

using namespace testing;
using Service = CLoopbackService;

namespace {
// Atomic because the priority may be asked for on another thread than the one that runs the test.
std::atomic<int> g_askedPriority = 0;
}

/// Stands in for the system's. At its lowest priority the download would get a hundredth of a busy machine.
extern "C" int setpriority(__priority_which_t, id_t, int priority) noexcept {
    // Keeps the latest value and reports success, while the real priority stays as it was.
    g_askedPriority = priority;
    return 0;
}

namespace {

class OnlineUpgrade : public Test {
protected:
    OnlineUpgrade() {
        Forget();
        Set(kCheckPageSetting, service.GetAddress("/check"));
        // Makes two key pairs without passwords. The public half of "ours" goes into the settings,
        // and "other" signs what has to be refused.
        Run("minisign -G -W -p ours.pub -s ours.key && minisign -G -W -p other.pub -s other.key");
        const std::string key = folder.Read("ours.pub");
        // The first line of a public key file is a comment, so the key is taken from the first
        // line break on.
        Set(kSigningKeySetting, key.substr(key.find('\n')));
    }
    // Runs before the members are destroyed, so the upgrade is closed while its server and folder
    // still exist.
    ~OnlineUpgrade() override { CloseOnlineUpgrade(); }

    static void Set(const wchar_t* name, const std::string& text) {
        CSettings::GetUserSettings().SetValue(kServicesKey, name, CString(FromUtf8(text)));
    }
    static void Forget() {
        // Closing comes first, so that work still under way cannot write the records again after
        // their removal. A file that does not exist is no error to remove.
        CloseOnlineUpgrade();
        std::filesystem::remove(ToUtf8(GetPreferencesFile()));
    }
    void Run(const std::string& command) {
        // The parentheses put the whole chain of commands under one redirection. A failed ASSERT
        // leaves just this method, and the calling test goes on.
        ASSERT_EQ(std::system(("cd " + folder.Path().native() + " && (" + command + ") >/dev/null").c_str()), 0);
    }
    void Offer(const std::string& link) {
        service.pages["/check"] = {"<version>99.11</version>\r\n<name>Ninety-nine</name><link>" + link +
                                   "</link><news>" + service.GetAddress("/news") + "</news>"};
    }
    /// A setup that leaves the file "started".
    void Publish(size_t size, const std::string& key = "ours", const std::string& version = "99.11") {
        // The exit keeps the shell from reading the padding that follows as commands.
        std::string setup = "#!/bin/sh\necho yes >" + (folder.Path() / "started").native() + "\nexit\n";
        // Padding comes in steps of a little over 100 bytes, so the text may pass the wanted size,
        // but by less than the 200 in reserve. Each step begins with its own offset, so a piece
        // put in the wrong place changes the content.
        setup.reserve(size + 200);
        while (setup.size() < size) setup += std::to_string(setup.size()) + std::string(100, ' ');
        folder.Write("setup", setup);
        // The version goes into the trusted comment, which minisign signs along with the file.
        Run("minisign -S -s " + key + ".key -m setup -t 'version " + version + "'");
        // A new page also sets the manner back to sound.
        service.pages["/setup"] = {std::move(setup)};
        service.pages["/setup.minisig"] = {folder.Read("setup.minisig")};
        Offer(service.GetAddress("/setup"));
    }
    // Returns the first state that is neither due nor downloading. If the time runs out, the test
    // fails but still gets the last state seen.
    static _ONLINE_UPGRADE Await() {
        _ONLINE_UPGRADE state;
        EXPECT_TRUE(WaitFor(
            [&] {
                state = OnlineCheckUpgrade(false, false);
                return state != UPGRADE_CHECK_DUE && state != UPGRADE_DOWNLOADING;
            },
            200000));
        return state;
    }
    static void Accept() {
        ASSERT_EQ(Await(), UPGRADE_AVAILABLE);
        // The answer is prepared before the call, because the call waits for the dialog to close.
        CModalAnswers answers;
        answers.Press(IDOK);
        EXPECT_TRUE(DownloadUpgradeDlg(nullptr));
    }
    void QuitHalfway() {
        service.pages["/setup"].manner = Service::stallsHalfway;
        Accept();
        // Waits for 49 and not 50, because half the size, rounded down, can come to just under 50
        // percent.
        ASSERT_TRUE(WaitFor([] { return GetDownloadUpgradePercent() >= 49; }, 200000));
        CloseOnlineUpgrade();
    }

    // Declared first, so that it stands before the service begins to listen and outlasts it.
    CZorToolsUiScope ui;
    TemporaryFolder folder;
    Service service;
};

TEST_F(OnlineUpgrade, WithoutSettingsNothingIsAskedOrOpened) {
    // Takes away the check page and key that the fixture has set, so the calls below have nothing
    // to work with.
    CSettings::GetUserSettings().RemoveKey(kServicesKey);
    EXPECT_EQ(OnlineCheckUpgrade(false, true), UPGRADE_NONE);
    EXPECT_EQ(CCustomThread::GetRunningThreadCount(), 0u);
    EXPECT_FALSE(WWWCheckUpgrade() || WWWTechnicalSupport() || LaunchDowloadedUpgrade() || DownloadUpgradeDlg(nullptr));
}

TEST_F(OnlineUpgrade, ReadsTheAnswers) {
    // Listens without TLS to show, at the end, that a redirect to plain http was not followed.
    QTcpServer plain;
    plain.listen(QHostAddress::LocalHost);
    service.pages["/moved"] = {"<version>10.05</version>"};
    // A version counts in hundredths: 9.11 becomes 911 and 10.05 becomes 1005. A bare 0 is a valid
    // answer with nothing to offer. The cut answer is 120 bytes long and 60 of them arrive, with
    // the whole 21-byte version element among them, yet it fails because it is shorter than
    // promised.
    const struct {
        Service::CPage page;
        _ONLINE_UPGRADE state;
        uint32_t version;
    } cases[] = {
        {{"0\r\n"}, UPGRADE_NONE, 0},
        {{"<version>9.11</version>"}, UPGRADE_AVAILABLE, 911},
        {{"<version>ten</version>"}, UPGRADE_CHECK_FAILED, 0},
        {{"</version>11<version>"}, UPGRADE_CHECK_FAILED, 0},
        {{""}, UPGRADE_CHECK_FAILED, 0},
        {{"<version>11</version>" + std::string(99, ' '), Service::cutsHalfway}, UPGRADE_CHECK_FAILED, 0},
        {{service.GetAddress("/moved"), Service::redirects}, UPGRADE_AVAILABLE, 1005},
        {{service.GetAddress("/missing"), Service::redirects}, UPGRADE_CHECK_FAILED, 0},
        {{"http://127.0.0.1:" + std::to_string(plain.serverPort()), Service::redirects}, UPGRADE_CHECK_FAILED, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.page.body);
        Forget();
        service.pages["/check"] = c.page;
        EXPECT_EQ(Await(), c.state);
        CCheckRecord record;
        record.Load();
        EXPECT_EQ(record.version, c.version);
        // A failed check leaves no time of an answer in the record.
        EXPECT_EQ(record.lastAnswer.has_value(), c.state != UPGRADE_CHECK_FAILED);
    }
    EXPECT_FALSE(plain.hasPendingConnections());
    // The space at the end of the pattern is the one before the protocol, so nothing may follow
    // check2=1.
    EXPECT_THAT(service.requests.at(0),
                ContainsRegex("^GET /check\\?product=0&intversion=[0-9]+\\.[0-9]{2}&version=[0-9.]+&check2=1 "));
}

TEST_F(OnlineUpgrade, TellsNothingToAnUntrustedServer) {
    service.SetTrusted(false);
    EXPECT_EQ(Await(), UPGRADE_CHECK_FAILED);
    // The handshake fails before the request is sent, so the query with the product and version
    // stays unsent.
    EXPECT_THAT(service.requests, IsEmpty());
}

TEST_F(OnlineUpgrade, AsksAgainAfterElevenDaysAndNeverWaitsForTheServer) {
    service.pages["/check"].manner = Service::silent;
    // Eleven days are 264 hours: an answer 263 hours old still holds, and one of 264 is due. The
    // -1000 puts the last answer in the future, as after a clock was set back, and that is not due
    // either.
    for (const auto& [hours, state] : {std::pair{263, UPGRADE_NONE}, {-1000, UPGRADE_NONE}, {264, UPGRADE_CHECK_DUE}}) {
        Forget();
        CCheckRecord{CTime::GetCurrentTime().GetTime() - 3600 * hours}.Save();
        EXPECT_EQ(OnlineCheckUpgrade(false, false), state) << hours;
    }
    ASSERT_TRUE(WaitFor([this] { return !service.requests.empty(); }));
    // The server has the request and keeps silent, and the call still returns with the check open.
    EXPECT_EQ(OnlineCheckUpgrade(false, false), UPGRADE_CHECK_DUE);
}

TEST_F(OnlineUpgrade, ResumesInTheNextRunAndLaunches) {
    // In the second round the server answers the range request with the whole file, so the
    // download has to begin again from byte 0.
    for (const auto& [manner, size] : {std::pair{Service::sound, 50 << 20}, {Service::ignoresRanges, 1 << 20}}) {
        Forget();
        Publish(size_t(size));
        QuitHalfway();
        CDownloadRecord record;
        record.Load();
        // The count is the offset at which the next run resumes, so it has to match what is on
        // disk.
        EXPECT_EQ(record.byteCount, fileGetSize(record.file));
        EXPECT_EQ(std::filesystem::status(ToUtf8(fileStripName(record.file))).permissions(),
                  std::filesystem::perms(0700));

        service.pages["/setup"].manner = manner;
        ASSERT_EQ(Await(), UPGRADE_DOWNLOADED);
        EXPECT_THAT(service.requests.back(), HasSubstr("bytes=" + std::to_string(record.byteCount) + '-'));
        // Another end of run, now after the download: the next run finds the setup complete.
        CloseOnlineUpgrade();
        ASSERT_EQ(Await(), UPGRADE_DOWNLOADED);
        EXPECT_TRUE(LaunchDowloadedUpgrade());
        EXPECT_TRUE(WaitFor([this] { return folder.Read("started") == "yes\n"; }));
        // Otherwise the file from the first round would satisfy the wait in the second.
        std::filesystem::remove(folder.Path() / "started");
    }
    EXPECT_EQ(g_askedPriority, 19);
}

TEST_F(OnlineUpgrade, StartsNothingThatIsNotOurNewerSetup) {
    const auto claimNewer = [this] {
        Publish(1000, "ours", "09.11");
        std::string& signature = service.pages["/setup.minisig"].body;
        // Both texts have 10 characters, so the comment now claims 99.11 under a signature made
        // for 09.11.
        signature.replace(signature.find("version 09"), 10, "version 99");
    };
    // A setup that arrives whole counts as downloaded whatever its signature, which is judged at
    // the launch. One that cannot be fetched fails earlier. The changed byte 900 lies in the
    // padding, so the script would still run and just the signature tells.
    const struct {
        const char* name;
        // Runs between publishing a good setup and accepting it. The case without a key has to
        // stay last, because nothing in the loop sets the key again.
        std::function<void()> spoil;
        _ONLINE_UPGRADE state;
    } cases[] = {
        {"changed byte", [this] { service.pages["/setup"].body[900]++; }, UPGRADE_DOWNLOADED},
        {"wrong key", [this] { Publish(1000, "other"); }, UPGRADE_DOWNLOADED},
        {"older version", [this] { Publish(1000, "ours", "9.11"); }, UPGRADE_DOWNLOADED},
        {"changed comment", claimNewer, UPGRADE_DOWNLOADED},
        {"missing", [this] { service.pages.erase("/setup"); }, UPGRADE_CHECK_FAILED},
        {"unsigned", [this] { service.pages.erase("/setup.minisig"); }, UPGRADE_CHECK_FAILED},
        {"cut", [this] { service.pages["/setup"].manner = Service::cutsHalfway; }, UPGRADE_CHECK_FAILED},
        {"plain", [this] { Offer("http" + service.GetAddress("/setup").substr(5)); }, UPGRADE_CHECK_FAILED},
        {"no key", [] { Set(kSigningKeySetting, ""); }, UPGRADE_DOWNLOADED},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Forget();
        Publish(1000);
        c.spoil();
        Accept();
        EXPECT_EQ(Await(), c.state);
        EXPECT_FALSE(LaunchDowloadedUpgrade());
        CDownloadRecord record;
        record.Load();
        // A refused setup is not left on disk.
        EXPECT_FALSE(fileExists(record.file));
    }
}

TEST_F(OnlineUpgrade, TheMenuBarLeadsToTheNews) {
    Publish(1000);
    service.pages["/news"] = {"<h1>Faster</h1>"};
    InitOnlineUpgrade();
    CCustomMenuBar bar;
    bar.resize(900, 30);
    Show(bar);
    auto* const link = bar.findChild<QLabel*>();
    ASSERT_TRUE(WaitFor([&] { return link->isVisible() && link->text().contains("Available"); }));
    CModalAnswers answers;
    // Runs while the dialog is open, since Click below waits for it to close. The title comes from
    // the name in the offer, and Cancel leaves the offer standing.
    answers.Then([](QWidget& dialog) {
        EXPECT_EQ(dialog.windowTitle(), "Update to Ninety-nine");
        EXPECT_TRUE(WaitFor([&] { return dialog.findChild<CNewsBrowser*>()->toPlainText() == "Faster"; }));
        Click(FindControl(&dialog, IDCANCEL));
    });
    Click(link);
    EXPECT_EQ(OnlineCheckUpgrade(false, false), UPGRADE_AVAILABLE);
}

TEST_F(OnlineUpgrade, TheCommandAsksAtOnce) {
    // An answer from this moment makes no check due, so the offer of 10.01 comes from the record
    // without a request. The command below has to ask all the same.
    CCheckRecord{CTime::GetCurrentTime().GetTime(), true, 1001}.Save();
    CDownloadRecord().Save();
    EXPECT_EQ(OnlineCheckUpgrade(false, false), UPGRADE_AVAILABLE);
    service.pages["/check"].manner = Service::silent;
    CModalAnswers answers;
    answers.Then([this](QWidget& waiting) {
        // The window is closed once the request has arrived; the silent server would keep it
        // waiting.
        EXPECT_TRUE(WaitFor([this] { return !service.requests.empty(); }));
        waiting.close();
    });
    RunUpgradeCommand(nullptr);
    EXPECT_THAT(service.requests, SizeIs(1));
}

TEST_F(OnlineUpgrade, TheCommandTakesTheNextStepOrTellsWhyNot) {
    CModalAnswers answers;
    // Without an answer no waiting window is expected, and the button goes to the first window
    // that opens.
    const auto ask = [&](std::optional<Service::CPage> answer, unsigned button) {
        if (answer) { // held back until the window that waits for it is seen
            service.pages["/check"] = *answer;
            service.SetPaused(true);
            answers.Then([this](QWidget&) { service.SetPaused(false); });
        }
        answers.Press(button);
        RunUpgradeCommand(nullptr);
    };
    ask({{"down"}}, IDOK);
    ask({{"0"}}, IDOK);
    Publish(1000, "other");
    // Here the button accepts the download, which gives no message. That is why four calls leave
    // three messages.
    ask(service.pages["/check"], IDOK);
    ASSERT_EQ(Await(), UPGRADE_DOWNLOADED);
    ask({}, IDOK);
    const auto& told = answers.GetMessages();
    ASSERT_EQ(told.size(), 3);
    EXPECT_TRUE(told[0].contains("no answer") && told[1].contains("latest") && told[2].contains("not started"));
    EXPECT_EQ(folder.Read("started"), "");
}

TEST_F(OnlineUpgrade, TheDialogFitsItsTexts) {
    CheckDialog("update", [] { return std::make_unique<CDownloadUpgradeDlg>(L"Ombrevax 11", L""); });
}

}
