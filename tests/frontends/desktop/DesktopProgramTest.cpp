// Works the real program on an X server, by keyboard and mouse; what it has come to is read from its windows' titles.

#include "tests/support/ModelFolder.h"

#include <gmock/gmock.h>

#include <csignal>
#include <fstream>
#include <sys/stat.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

using testing::HasSubstr;
using namespace std::chrono_literals;

namespace {

// Returns what the shell command prints, up to the end of its output, so it blocks as long as the
// command keeps that open. The exit status is dropped; callers judge by the text or by what they
// see next.
std::string Ask(const std::string& command) {
    const std::unique_ptr<FILE, int (*)(FILE*)> pipe(popen(command.c_str(), "r"), pclose);
    std::string answer;
    for (int c; (c = std::fgetc(pipe.get())) != EOF;) answer += char(c);
    return answer;
}

// Holds at most one running program. process is its id while it runs and 0 otherwise; whoever
// waits for the program has to clear it, as the code here does with std::exchange, or the
// destructor would kill an id that the system may have given to another process.
class DesktopProgram : public testing::Test {
protected:
    ~DesktopProgram() override {
        if (process <= 0) return;
        kill(process, SIGKILL);
        waitpid(process, nullptr, 0);
    }

    void Start(const std::string& arguments) {
        // exec keeps the process id from fork for the program itself, so signals and exit status
        // are its own and not those of a shell. The shell still splits and expands the arguments,
        // so a pattern such as lighthouse.* works.
        const std::string command =
            "cd " + folder.Path().native() + " && HOME=" + home.Path().native() + " TMPDIR=" + home.Path().native() +
            " exec env -u XDG_CONFIG_HOME -u XDG_DATA_HOME QT_QPA_PLATFORM=xcb " PROGRAM " " + arguments;
        if ((process = fork()) != 0) return;
        execl("/bin/sh", "sh", "-c", command.c_str(), nullptr);
        _exit(127);
    }
    /// Waits until the title of the window that has the keyboard matches.
    testing::AssertionResult Sees(const std::string& pattern) {
        std::string title;
        // Looks every 20 ms for up to 90 s, since windows appear in their own time. The pattern
        // must cover the whole title; the added line break is the one that xdotool prints.
        for (const auto end = std::chrono::steady_clock::now() + 90s; std::chrono::steady_clock::now() < end;) {
            title = Ask("xdotool getwindowfocus getwindowname 2>/dev/null");
            if (testing::Value(title, testing::MatchesRegex(pattern + "\n"))) return testing::AssertionSuccess();
            std::this_thread::sleep_for(20ms);
        }
        return testing::AssertionFailure() << "the title is " << title;
    }
    void Press(const std::string& keys) { Ask("xdotool key " + keys); }
    void Enter(const std::string& text) { Ask("xdotool type '" + text + "' && xdotool key Return"); }
    // Works only from the launcher, whose title is the bare name. A raw status of 0 means a normal
    // exit with code 0: no signal and no error.
    void Quit() {
        ASSERT_TRUE(Sees("Ombrevax"));
        Press("ctrl+q");
        int status = -1;
        waitpid(std::exchange(process, 0), &status, 0);
        EXPECT_EQ(status, 0);
    }

    ModelFolder folder;
    TemporaryFolder home;
    pid_t process = 0;
};

TEST_F(DesktopProgram, SavesWhatTheCommandLineMakesAlsoAfterAFullDisk) {
    // Writing to /dev/full fails for lack of space, which makes the first save fail on demand.
    create_symlink("/dev/full", folder.Path() / "full.obj");
    Start("-us");
    ASSERT_TRUE(Sees("Ombrevax"));
    Press("Return");
    ASSERT_TRUE(Sees("Open.*"));
    Enter("lighthouse.obj");
    ASSERT_TRUE(Sees("lighthouse.obj - Ombrevax"));
    Press("Return");
    ASSERT_TRUE(Sees(".*100%.*"));

    // The drag uses fixed screen positions, so the screen has to be more than 1128 pixels high.
    Ask("xdotool mousemove 600 1128 mousedown 1 mousemove 300 1128 mouseup 1");
    ASSERT_TRUE(Sees(".*\\([0-9](\\.[0-9]+)?%.*"));
    Press("End Prior Next Next Next Next Next");
    ASSERT_TRUE(Sees(".*25%.*"));
    Press("alt+f");
    Enter("7336");
    ASSERT_TRUE(Sees(".*\\((50|49.99)%.*"));

    Press("alt+o Down space"); // the first material, "rock"
    ASSERT_TRUE(Sees("lighthouse.obj - Ombrevax"));
    Press("alt+c");
    ASSERT_TRUE(Sees(".*%.*"));

    Press("alt+a");
    ASSERT_TRUE(Sees("Save the Result"));
    Enter("full");
    ASSERT_TRUE(Sees("Ombrevax")); // whether to replace it
    Press("alt+y");
    ASSERT_TRUE(Sees("The Result Was Not Saved"));
    Press("Return");
    ASSERT_TRUE(Sees("lighthouse.obj .*%.*"));
    Press("ctrl+s");
    ASSERT_TRUE(Sees("Save the Result"));
    Enter("ours");
    Quit();

    // The same reduction by command line: 7336 faces with the material rock left alone, as chosen
    // in the window.
    ASSERT_TRUE(folder.RunCommandLine("lighthouse.obj theirs.obj --faces 7336 --freeze rock"));
    EXPECT_EQ(folder.Compare("ours.obj", "theirs.obj"), "");
}

TEST_F(DesktopProgram, OpensAnotherModelWhileACancelledReadingStillRuns) {
    const std::string pipe = folder.Path() / "slow.obj"; // read once something is written into it
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    Start("-us slow.obj");
    ASSERT_TRUE(Sees("Ombrevax"));
    Press("Escape ctrl+o");
    ASSERT_TRUE(Sees("Open.*"));
    Enter("lighthouse.obj");
    ASSERT_TRUE(Sees("lighthouse.obj - Ombrevax"));
    // Opening the pipe lets the abandoned reading go on, and closing it at the end of the
    // statement gives it an end of file. Without a writer that reading would stay blocked.
    std::ofstream(pipe) << "v 0 0 0\n";
    Press("alt+F4");
    Quit();
}

TEST_F(DesktopProgram, ReducesABatchWithADamagedFileToTwoLevels) {
    folder.Write("damaged.3ds", "MM\xFF\xFF");
    ASSERT_TRUE(folder.RunCommandLine("lighthouse.obj small.obj --ratio 0.3"));
    Start("-fr lighthouse.obj damaged.3ds small.obj");
    ASSERT_TRUE(Sees("Optimisation par lots"));
    Press("Return alt+g ctrl+a");
    Enter("40 10");
    Press("Return");
    // Two readable models at two levels each make 4 results; the damaged file is the 1 error.
    ASSERT_TRUE(Sees(".*Termin.*4.*Erreurs.*1."));
    Press("Return");
    Quit();

    ASSERT_TRUE(folder.RunCommandLine("lighthouse.obj small.obj --to theirs --ratio 0.4,0.1"));
    for (const std::string name : {"lighthouse-0.4.obj", "lighthouse-0.1.obj", "small-0.4.obj", "small-0.1.obj"})
        EXPECT_EQ(folder.Read("optimise/" + name), folder.Read("theirs/" + name)) << name;
    EXPECT_THAT(folder.Read("optimise/ombrevax.log"), HasSubstr("damaged.3ds"));
}

TEST_F(DesktopProgram, OpensAModelThatComesWithItsMaterialsAndPicture) {
    Start("-us lighthouse.*");
    ASSERT_TRUE(Sees("lighthouse.obj - Ombrevax"));
    Press("alt+F4");
    Quit();
}

TEST_F(DesktopProgram, AFileThatFailsLeavesTheLauncher) {
    folder.Write("damaged.3ds", "MM\xFF\xFF");
    Start("-us damaged.3ds");
    ASSERT_TRUE(Sees("The Model Was Not Opened"));
    Press("Return");
    Quit();
}

TEST_F(DesktopProgram, OffersTheModelOfARunThatCrashedOrWasKilled) {
    // With 0 the connection to the display is closed and the program has to end by itself;
    // WTERMSIG of a normal exit is 0, so the same check covers it.
    const auto endWith = [this](int signal) {
        Start("-us lighthouse.obj");
        ASSERT_TRUE(Sees("lighthouse.obj - Ombrevax"));
        const std::string others = std::filesystem::path(PROGRAM).replace_filename("ombrevax").native();
        Ask("cd " + folder.Path().native() + " && HOME=" + home.Path().native() + " env -u XDG_DATA_HOME " + others +
            " lighthouse.obj other.obj --ratio 1"); // has no part in the window's report
        if (signal == 0)
            Ask("xdotool getwindowfocus windowkill"); // closes the connection to the display
        else
            kill(process, signal);
        int status = 0;
        waitpid(std::exchange(process, 0), &status, 0);
        EXPECT_EQ(WTERMSIG(status), signal);
    };
    const auto declineReport = [this](const std::string& zip) {
        ASSERT_TRUE(Sees("ombrevax-desktop"));
        EXPECT_THAT(home.Read(".local/share/Brindlex/Ombrevax/" + zip), HasSubstr("lighthouse.obj"));
        Press("Escape");
    };
    endWith(SIGTERM); // no crash: the next start opens its model without a word
    endWith(0);
    endWith(SIGSEGV);
    // After SIGSEGV the report shows up without a new start. SIGKILL cannot be handled, so there
    // it takes the next start to offer one, under a numbered name since the first report is still
    // there.
    declineReport("DebugFileReport.zip");
    endWith(SIGKILL);
    Start("-us");
    declineReport("DebugFileReport1.zip");

    ASSERT_TRUE(Sees("Ombrevax"));
    Press("alt+h t");
    ASSERT_TRUE(Sees("Technical Support"));
    Press("Escape");
    Quit();
}

TEST_F(DesktopProgram, LeavesNoPicturesFromWithinAModelWhenItIsEnded) {
    ASSERT_TRUE(folder.RunCommandLine("lighthouse.obj a.skp --ratio 1"));
    // TMPDIR is the home folder, so unpacked pictures lie there. Once their folder is gone, the
    // shell passes the pattern on unexpanded and find complains, which is the text expected at the
    // end.
    const std::string find = "find " + home.Path().native() + "/ombrevax-* -type f 2>&1";
    for (const char* command : {"kill $(xdotool getwindowfocus getwindowpid)", "xdotool getwindowfocus windowkill"}) {
        Start("-us a.skp");
        ASSERT_TRUE(Sees("a.skp - Ombrevax"));
        EXPECT_THAT(Ask(find), HasSubstr(".png"));
        Ask(command);
        waitpid(std::exchange(process, 0), nullptr, 0);
        EXPECT_THAT(Ask(find), HasSubstr("No such file")) << command;
    }
}

TEST_F(DesktopProgram, NamesTheCommandLineWhereThereIsNoDisplay) {
    for (const char* display : {"", "DISPLAY=:9999 "})
        EXPECT_THAT(Ask(std::string("env -u DISPLAY -u WAYLAND_DISPLAY -u QT_QPA_PLATFORM ") + display +
                        PROGRAM " -us 2>&1; echo $?"),
                    testing::MatchesRegex("[^\n]*\"ombrevax\"[^\n]*\n1\n"));
}

}
