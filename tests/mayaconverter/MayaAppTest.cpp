/*
 * Drives Maya reads and saves through the separate converter process and checks how that process
 * is started, reused, crashed, ended and replaced. The tests find it under the connection class
 * kMayaClientClass, take its process id from there and send it signals to force a crash or a stall
 * at a chosen moment. The converter inherits environment, limits and ignored signals when it
 * starts, so these are set before the first read or save. Waiting times and the program's path are
 * shared by the process, so a test sets those it depends on.
 */
#include "mayaconverter/application/MayaApp.h"

#include "3dzor/scene/exchange/MayaProcess.h"
#include "3dzor/scene/settings/3DPreferences.h"
#include "platform/core/Settings.h"
#include "tests/formats/FormatTest.h"
#include "zortools/foundation/filetypes/Zip.h"
#include "zortools/foundation/user/UserInterface.h"

#include <gmock/gmock.h>

#include <csignal>
#include <future>
#include <sys/resource.h>
#include <sys/stat.h>

using namespace std::chrono_literals;

namespace {

class MayaProgram : public FormatTest {
protected:
    static int FindConverter() { return CExchangeConnection::ToClass(kMayaClientClass).GetPeerProcess(); }
    static void CrashConverter() {
        const int converter = FindConverter();
        // An id of 0 must not reach kill, which would then signal the whole process group of the
        // tests.
        ASSERT_GT(converter, 0);
        kill(converter, SIGSEGV);
    }
    static CString GetProgram() {
        bool ok = false;
        return C3DPreferences::Get3DPreferences().GetMayaPath(ok, true);
    }

    // The polyCube gives the mesh its faces through history, and the curve is there to cause the
    // warning about left out curves.
    const CString cube = folder.Write("cube.ma", R"(createNode mesh -n "m"; createNode polyCube -n "c";
        connectAttr "c.out" "m.i"; curve -n "line";)");
};

}

TEST_F(MayaProgram, OneServesAllReadsAndLeavesNothingBehind) {
    EXPECT_EQ(FindConverter(), 0);
    ASSERT_TRUE(Read(cube));
    const int first = FindConverter();
    // The converter is already running, so a French message in the log shows that a change of
    // language reaches it without a restart.
    SetTextLanguage(TextLanguage::French);
    EXPECT_FALSE(Read(folder.Write("empty.ma", "")));
    SetTextLanguage(TextLanguage::English);
    EXPECT_EQ(result, IO_BAD_FORMAT);
    EXPECT_THAT(ToUtf8(importLog.GetLogText(IoLogInfo::error)), testing::HasSubstr("aucun maillage"));
    EXPECT_EQ(FindConverter(), first);
    // A second copy started by hand has to give way to the running one and say so by its exit
    // code. The quotes keep a path with spaces together in the shell.
    EXPECT_EQ(WEXITSTATUS(std::system(("'" + ToUtf8(GetProgram()) + "'").c_str())), kMayaConverterRuns);

    kill(first, SIGKILL); // its socket stays
    ASSERT_TRUE(Read(cube));
    EXPECT_THAT(ToUtf8(importLog.GetLogText(IoLogInfo::warning)), testing::HasSubstr("Curves are left out: line."));
    const int second = FindConverter();
    GetMayaWaits().quit = 60s;
    QuitOwnMayaConverters();
    // Signal 0 only asks whether the process exists. An ended child that nobody has waited for
    // would still be found.
    EXPECT_NE(kill(second, 0), 0) << "ended and reaped";
}

TEST_F(MayaProgram, AReportOfACrashCarriesTheFileBeingRead) {
    setenv("XDG_DATA_HOME", folder.Path().c_str(), 1);
    setenv("OMBREVAX_NO_WINDOWS", "1", 1);
    ASSERT_TRUE(Read(cube));
    // The read is over by now, so the entry naming the file in progress is written by hand before
    // the crash.
    CSettings(folder.File("Brindlex/settings.ini"))
        .SetValue(L"Software/Brindlex/Maya2Brindlex/settings", L"readfile", cube);
    CrashConverter();
    for (const auto end = std::chrono::steady_clock::now() + 60s; FindConverter(); std::this_thread::sleep_for(10ms))
        ASSERT_LT(std::chrono::steady_clock::now(), end);
    CZip zip;
    zip.Open(folder.File("Brindlex/Maya2Brindlex/DebugFileReport.zip"));
    EXPECT_GE(zip.FindFile(L"cube.ma"), 0);
}

TEST_F(MayaProgram, AReportOfACrashCarriesTheSceneBeingWritten) {
    for (const char* own : {"XDG_DATA_HOME", "TMPDIR"}) setenv(own, folder.Path().c_str(), 1);
    setenv("OMBREVAX_NO_WINDOWS", "1", 1);
    std::string strip = "v 0 0 0\nv 1 0 0\n"; // more than a pipe holds
    // Each round adds a point and a triangle of the last three points, so the final point carries
    // the 19999 looked for below.
    for (int i = 0; i < 20000; i++)
        strip += "v " + std::to_string(i % 2) + " 1 " + std::to_string(i) + "\nf -3 -2 -1\n";
    const CRef<C3DScene> scene = Read(folder.Write("strip.obj", strip));
    const std::filesystem::path pipe = folder.Path() / "pipe.ma";
    mkfifo(pipe.c_str(), 0600);
    // An fstream opens for reading and writing, so this does not wait for a writer as opening a
    // pipe just for reading would.
    std::fstream reader(pipe);
    auto saved = std::async(std::launch::async, [&] { return Save(*scene, folder.File("pipe.ma")); });
    // Returns once a first byte has come, so the converter is in the middle of writing; the full
    // pipe then holds it there.
    reader.get();
    remove(pipe); // the request is tried once more
    CrashConverter();
    saved.wait();
    unsetenv("TMPDIR");
    CZip zip;
    zip.Open(folder.File("Brindlex/Maya2Brindlex/DebugFileReport.zip"));
    ASSERT_TRUE(zip.ExtractFile(zip.FindFile(L"MayaExchange.obj"), folder.File(""), false));
    EXPECT_THAT(folder.Read("MayaExchange.obj"), testing::HasSubstr("19999"));
}

TEST_F(MayaProgram, NeitherAFullDiskNorHalfASceneCostsTheOldFile) {
    std::string strip = "v 0 0 0\nv 1 0 0\n";
    for (int i = 0; i < 5000; i++) strip += "v " + std::to_string(i % 2) + " 1 " + std::to_string(i) + "\nf -3 -2 -1\n";
    const CRef<C3DScene> scene = Read(folder.Write("strip.obj", strip));
    // The text ends inside a string, which makes it a file that can be read only in part.
    const std::string cut = folder.Read("cube.ma") + "\nsetAttr \"t";
    const CString path = folder.Write("old.ma", cut);
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit small{20000, before.rlim_max};
    // By default this signal ends a process that exceeds the limit. Ignored, it leaves a failed
    // write that can be reported as a full disk.
    const auto former = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small); // also for the converter, which is started now
    EXPECT_FALSE(Save(*scene, path));
    EXPECT_EQ(result, IO_DISK_FULL);
    EXPECT_EQ(folder.Read("old.ma"), cut);
    setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, former);

    const CRef<C3DScene> half = Read(path);
    ASSERT_TRUE(half);
    EXPECT_FALSE(Save(*half, path));
    EXPECT_EQ(folder.Read("old.ma"), cut);
}

TEST_F(MayaProgram, LeavesNothingOfAProgramThatHasGone) {
    const CRef<C3DScene> scene = Read(cube);
    ASSERT_TRUE(scene);
    CCustomData record;
    record.SetString(EXCHANGE_PATH, folder.Write("result.ma", "old"));
    record.SetString(EXCHANGE_FILLED, folder.Write("half", ""));
    CMemFile request;
    ASSERT_TRUE(
        StorePayload(request, [&](CArchiveEx& archive) { record.Serialize(archive), scene->Serialize(archive); }));
    const int converter = FindConverter();
    CExchangeConnection gone = CExchangeConnection::ToClass(kMayaClientClass);
    kill(converter, SIGSTOP); // or it may be quicker than the end of its client
    EXPECT_TRUE(gone.Send(EXCHANGE_SCENE, request.GetBytes()));
    gone.Close();
    kill(converter, SIGCONT);
    // This read is served after the abandoned request, so once it returns, the files below show
    // what became of that request.
    EXPECT_TRUE(Read(cube)) << "comes after it";
    EXPECT_EQ(folder.Read("result.ma"), "old");
    EXPECT_FALSE(exists(folder.Path() / "half"));
}

TEST_F(MayaProgram, QuitsWhenIdle) {
    // Runs in a child process, where the result of Run becomes the exit code.
    EXPECT_EXIT(std::_Exit(CMayaApp(20ms).Run(L"\"/no/such folder\"")), testing::ExitedWithCode(0), "");
}

TEST_F(MayaProgram, ServesWhoeverReachedItBeforeTheQuit) {
    CExchangeConnection early = StartMayaConverter(GetProgram());
    CExchangeConnection quitting = CExchangeConnection::ToClass(kMayaClientClass);
    ASSERT_TRUE(SendInfoToWnd(nullptr, &quitting, EXCHANGE_QUIT, {}));
    // New connections no longer find the converter, yet the one made before the quit still gets
    // its answer below.
    EXPECT_EQ(FindConverter(), 0);
    CExchangeReply reply;
    EXPECT_TRUE(SendInfoToWnd(nullptr, &early, 99, {}, &reply));
    EXPECT_EQ(reply.result, 1);
}

TEST_F(MayaProgram, IsStartedAgainWhenItWentJustAfterItWasFound) {
    CExchangeListener leaving;
    ASSERT_EQ(leaving.Start(kMayaClientClass), CExchangeListener::listening);
    auto read = std::async(std::launch::async, [&] { return Read(cube); });
    std::vector<CExchangeConnection> found;
    while (found.empty()) found = leaving.Accept();
    // The test has played the converter so far. It stops listening before dropping the connection,
    // or the next attempt could reach this listener again instead of starting a real converter.
    leaving.Stop();
    found.clear();
    EXPECT_TRUE(read.get());
}

TEST_F(MayaProgram, AStoredPathIsTriedAndAChangeOfItEndsTheConverter) {
    C3DPreferences& preferences = C3DPreferences::Get3DPreferences();
    const CString usual = GetProgram();
    GetMayaWaits().quit = GetMayaWaits().start = 60s;
    ASSERT_TRUE(Read(cube));
    preferences.SetMayaPath(usual, true, false);
    EXPECT_NE(FindConverter(), 0);
    preferences.SetMayaPath(L"/bin/false", true, false);
    EXPECT_EQ(FindConverter(), 0);
    GetMayaWaits().start = 1h; // one that ends at once is not waited for
    EXPECT_FALSE(Read(cube));
    EXPECT_EQ(result, IO_CANNOT_OPEN);
    // A scene file is no program, so the stored path is passed over and the usual one is found.
    preferences.SetMayaPath(cube, true, false); // cannot be run
    EXPECT_EQ(GetProgram(), usual);
}

TEST_F(MayaProgram, TheUserIsAskedForItUntilThatHasFailedOnce) {
    struct User : CUserInterface {
        int ShowNotice(unsigned, unsigned id, const CString&, const CString&, const CString&, const CString&) override {
            return shown.push_back(id), 0;
        }
        bool ChooseProgram(CString& path, const CString&, CWnd*) override {
            // An empty choice stands for a user who cancels.
            if (!choice.IsEmpty()) path = choice;
            return !choice.IsEmpty();
        }
        CString choice;
        std::vector<unsigned> shown;
    } user;
    user.choice = GetProgram();
    GetMayaWaits().quit = GetMayaWaits().start = 60s;
    SetUserInterface(&user);
    const auto readWithBrokenConverter = [&] {
        C3DPreferences::Get3DPreferences().SetMayaPath(L"/bin/false", true, false);
        C3DIo io(CFileNameSpec(cube, 0), FILE_PARSER_LOADING);
        CSceneImportOptions options;
        return bool(CRef<C3DScene>(io.Read(false, &options)));
    };
    EXPECT_TRUE(readWithBrokenConverter());
    EXPECT_EQ(GetProgram(), user.choice);
    user.choice.Empty();
    EXPECT_FALSE(readWithBrokenConverter());
    EXPECT_FALSE(readWithBrokenConverter());
    EXPECT_THAT(user.shown, testing::ElementsAre(2006u, 2006u, 2005u));
    // The user is a local object, so the pointer to it must be withdrawn before the test returns.
    SetUserInterface(nullptr);
    C3DPreferences::Get3DPreferences().SetMayaPath({}, true, true);
}
