/*
 * Runs a separate program that crashes in a chosen way and examines what it leaves behind. CRun
 * starts it with a folder of its own as data home, keeps its exit status and error output, and
 * unpacks the reports for the tests to read. The tests compare the signal, the reported type and
 * function, and the files in each archive. The last one works inside the test process, installing
 * and removing the handler without a crash.
 */
#include "zortools/shell/crash/CrashHandler.h"
#include "tests/TemporaryFolder.h"
#include "zortools/foundation/filetypes/Zip.h"

#include <gmock/gmock.h>

#include <map>
#include <sys/wait.h>

using namespace testing;
namespace fs = std::filesystem;

namespace {

// The secret is put into the environment of the crashing program, and no file of a report may
// contain it.
constexpr char kSecret[] = "planted-4711-secret", kDump[] = "test-crasher.dmp", kLog[] = "test-crasher.xml";
#ifdef __SANITIZE_ADDRESS__
// AddressSanitizer brings its own heap and its own handling of signals, so some expectations do
// not hold under it.
constexpr bool kHasUsualHeap = false;
#else
constexpr bool kHasUsualHeap = true;
#endif

/// A run of the crashing program without a display.
struct CRun {
    explicit CRun(const std::string& arguments) {
        // With exec the shell is replaced by the program, so the status shows the signal that
        // killed it and not an exit code of the shell. The emptied environment also leaves it
        // without a display.
        const std::string command = "exec env -i SECRET=" + std::string(kSecret) +
                                    " XDG_DATA_HOME=" + home.Path().native() + " " CRASHER " " + arguments + " 2>" +
                                    (home.Path() / "said").native();
        status = std::system(command.c_str());
    }
    int GetSignal() const { return WIFSIGNALED(status) ? WTERMSIG(status) : 0; }
    // Unpacks into a temporary folder and returns the contents by file name, so the files are gone
    // from the disk when the map is used.
    std::map<std::string, std::string> Unzip(const std::string& name) const {
        std::map<std::string, std::string> files;
        const TemporaryFolder out;
        CZip zip;
        zip.Open(FromUtf8((reports / name).native()));
        for (int i = 0; i < zip.GetCount(); i++) zip.ExtractFile(i, out.File(""), true);
        for (const auto& entry : fs::directory_iterator(out.Path()))
            files[entry.path().filename()] = out.Read(entry.path().filename());
        return files;
    }

    // This must stay before reports, whose initial value is made from it.
    TemporaryFolder home;
    fs::path reports = home.Path() / "Brindlex/test-crasher";
    int status;
};

TEST(CrashHandler, NamesTheFaultingFunctionAndDiesByTheSignal) {
    // Signal 0 stands for a program that was not killed: running out of memory is reported without
    // ending in a signal.
    const struct {
        std::string end;
        int signal;
        std::string type, function;
    } cases[] = {
        {"null", SIGSEGV, "SIGSEGV", "WriteToNull"},
        {"overflow", SIGSEGV, "SIGSEGV", "RecurseForEver"},
        {"heap", SIGABRT, "SIGABRT", "DamageHeap"},
        {"exception", SIGABRT, "CPP_TERMINATE_CALL", "ThrowUncaught"},
        {"bus", SIGBUS, "SIGBUS", "ReadBehindFile"},
        {"twice", SIGSEGV, "SIGSEGV", "WriteToNull"},
        {"memory", 0, "CPP_NEW_OPERATOR_ERROR", "operator new"},
    };
    for (const auto& c : cases) {
        if (!kHasUsualHeap && (c.end == "heap" || c.end == "memory")) continue;
        SCOPED_TRACE(c.end);
        const CRun run(c.end);
        EXPECT_EQ(run.GetSignal(), c.signal);
        EXPECT_THAT(run.home.Read("said"), HasSubstr(run.reports / "DebugReport.zip"));
        auto files = run.Unzip("DebugReport.zip");
        // The function may stand in any frame of the trace, since frames of the handler or the C
        // library can come before it.
        EXPECT_THAT(files[kDump], ContainsRegex("#[0-9]+ 0x[0-9a-f]+ " + c.function));
        EXPECT_THAT(files[kLog], AllOf(HasSubstr("ExceptionType=\"" + c.type + '"'), HasSubstr("libzortoolscrash.so")));
        EXPECT_THAT(files, AllOf(SizeIs(2), Each(Pair(_, Not(HasSubstr(kSecret))))));
        // One crash makes one report, also where the program ends with "twice".
        EXPECT_FALSE(exists(run.reports / "DebugReport1.zip"));
        // A report holds the state of the user's program, so its owner alone may read it.
        for (const char* name : {"DebugReport.zip", kDump, kLog})
            EXPECT_EQ(status(run.reports / name).permissions(), fs::perms(0600)) << name;
    }
}

TEST(CrashHandler, MakesNoReportUnasked) {
    for (const auto& [end, signal] :
         {std::pair{"interrupt", SIGINT}, {"declined", SIGSEGV}, {"uninstalled", SIGSEGV}}) {
        const CRun run(end);
        // AddressSanitizer may end the program with an exit code in place of the signal; that no
        // report appears is checked in either case.
        if (kHasUsualHeap) {
            EXPECT_EQ(run.GetSignal(), signal) << end;
        }
        EXPECT_FALSE(exists(run.reports)) << end;
    }
}

TEST(CrashHandler, CarriesTheCallbacksFilesThatAMailCanHold) {
    const TemporaryFolder models;
    // The limit is 10 << 20 = 10485760 bytes: a file one byte below it is carried, and one of
    // exactly that size is left out.
    models.Write("fits.obj", std::string((10 << 20) - 1, 'v'));
    models.Write("large.obj", std::string(10 << 20, 'v'));
    models.Write("other/fits.obj", "v 1 2 3");
    const std::string folder = models.Path();
    // The shell expands the pattern to fits.obj and large.obj. The missing file is skipped, and
    // the second fits.obj gets a number in its name so that it does not replace the first.
    const CRun run("null " + folder + "/*.obj " + folder + "/missing.obj " + folder + "/other/fits.obj");
    EXPECT_THAT(run.Unzip("DebugFileReport.zip"),
                ElementsAre(Pair("fits (2).obj", "v 1 2 3"), Key("fits.obj"), Key(kDump), Key(kLog)));
}

TEST(CrashHandler, AModelStaysOutOfLaterReports) {
    const TemporaryFolder models;
    const CRun run("asked " + ToUtf8(models.Write("private.obj", "v 1 2 3")));
    // Reports made on request do not end the program, so one run can write all three.
    EXPECT_EQ(run.status, 0);
    EXPECT_EQ(run.Unzip("DebugFileReport.zip")["private.obj"], "v 1 2 3");
    EXPECT_THAT(run.Unzip("DebugReport.zip"),
                ElementsAre(Key(kDump),
                            Pair(kLog, HasSubstr("ExceptionCode=\"0xc0000005\" ExceptionDescription=\""
                                                 "EXCEPTION_ACCESS_VIOLATION\" ExceptionAddress=\"0x123456789a\""))));
    // The exception given for the report before must not show up in this one, which gets a
    // numbered name because DebugReport.zip exists.
    EXPECT_THAT(run.Unzip("DebugReport1.zip")[kLog], Not(HasSubstr("ExceptionCode")));
}

TEST(CrashHandler, ASecondInstallChangesTheFirstHandler) {
    const std::terminate_handler before = std::get_terminate();
    CrashInstall(nullptr, nullptr, nullptr, CCrashHandler::kCrashFlags);
    CCrashHandler* const first = CrashGetHandler();
    CrashInstall(nullptr, L"a@b.c", nullptr, CRASH_FILE_REPORT);
    // The second call keeps the object, so pointers to it stay valid, and replaces its mode and
    // flags.
    EXPECT_EQ(CrashGetHandler(), first);
    EXPECT_EQ(first->GetMode(), CRASH_FILE_REPORT);
    EXPECT_EQ(first->GetFlags(), 0u);
    EXPECT_EQ(first->SetThreadCPPExceptionHandlers(), 0);
    CrashUninstall();
    EXPECT_EQ(CrashGetHandler(), nullptr);
    // Uninstalling also has to put back the terminate handler that was there before the first
    // install.
    EXPECT_EQ(std::get_terminate(), before);
}

}
