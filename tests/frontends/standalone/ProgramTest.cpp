/*
 * Runs the command-line program as a child process and checks its exit status, its texts and the
 * files it leaves. Start forks and launches it in folder, Wait collects the status with both
 * texts, and Run does the two in turn; tests of signals and of simultaneous runs use Start and
 * Wait separately. Both texts go to fixed files in home, so they can be relied on only for a run
 * that had no company. Status 0 means that no model failed, 1 that one did, 2 that the usage was
 * wrong.
 */
#include "tests/TemporaryFolder.h"
#include "tests/support/SourceFolder.h"

#include <gmock/gmock.h>

#include <csignal>
#include <fcntl.h>
#include <regex>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

using testing::AllOf;
using testing::ContainsRegex;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::MatchesRegex;
using testing::Not;

namespace {

/// An open height field of cells × cells × 2 triangles in the xy plane, the points of each row named by its object.
std::string MakeField(int cells, const std::string& name = "field", int firstPoint = 1) {
    // OBJ numbers points from 1 through the whole file, so a second field needs a firstPoint
    // behind the first: 37 after one of 5 cells, which has 6 × 6 points. There are 2 × cells ×
    // cells faces, so 10 cells give 200.
    std::string text = "o " + name + "\n";
    for (int y = 0; y <= cells; ++y)
        for (int x = 0; x <= cells; ++x)
            text += "v " + std::to_string(x) + " " + std::to_string(y) + " " +
                    std::to_string((x * 7 + y * 3) % 5 * 0.1) + "\n";
    for (int y = 0; y < cells; ++y)
        for (int x = 0; x < cells; ++x) {
            // a is the corner at (x, y) and d the one a row further. With 2 cells and firstPoint
            // 1, x = y = 1 gives a = 1 + 1 × 3 + 1 = 5 and d = 8, hence the faces 5 6 8 and 6 9 8,
            // both turning the same way.
            const int a = firstPoint + y * (cells + 1) + x, d = a + cells + 1;
            const auto corner = [](int p) { return " " + std::to_string(p); };
            text +=
                "f" + corner(a) + corner(a + 1) + corner(d) + "\nf" + corner(a + 1) + corner(d + 1) + corner(d) + "\n";
        }
    return text;
}

/// Runs the program in a folder of its own.
class ProgramTest : public testing::Test {
protected:
    struct Result {
        int status; ///< negative: the signal that ended it
        std::string output, errors;
    };

    // Returns to the test at once with the id of the child, which has to be given to Wait. The
    // arguments are taken by value because execv wants pointers to writable text with a null at
    // the end of the list; that list is built before the fork, so the child has little left to do.
    pid_t Start(std::vector<std::string> arguments) {
        arguments.insert(arguments.begin(), PROGRAM);
        std::vector<char*> pointers;
        for (std::string& argument : arguments) pointers.push_back(argument.data());
        pointers.push_back(nullptr);
        const pid_t process = fork();
        if (process != 0) return process;
        // The files are emptied at each start and opened with the rights of the test, before
        // setuid gives them up, so a run as another user can still write its texts.
        const auto redirect = [&](const char* name, int descriptor) {
            dup2(open((home.Path() / name).c_str(), O_CREAT | O_TRUNC | O_WRONLY, 0600), descriptor);
        };
        redirect("output", STDOUT_FILENO);
        redirect("errors", STDERR_FILENO);
        for (const char* name : {"HOME", "XDG_RUNTIME_DIR"}) setenv(name, home.Path().c_str(), 1);
        // Without these variables the language does not depend on who runs the tests, and folders
        // for settings and data follow from HOME.
        for (const char* name : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "LC_ALL", "LC_MESSAGES", "LANG"}) unsetenv(name);
        // The order counts: folder first, then the user, then the program. If a step fails, the
        // child leaves with 127 through _exit, which runs none of the test's clean-up; tests that
        // change the user take 127 as a reason to skip.
        if (chdir(folder.Path().c_str()) == 0 && setuid(user) == 0) execv(PROGRAM, pointers.data());
        _exit(127);
    }
    Result Wait(pid_t process) {
        int status = 0;
        waitpid(process, &status, 0);
        // A signal becomes a negative status, so an end by SIGINT compares equal to -SIGINT and
        // cannot be mixed up with an exit code.
        return {WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status), home.Read("output"), home.Read("errors")};
    }
    Result Run(const std::vector<std::string>& arguments) { return Wait(Start(arguments)); }

    // Lists one level, folders and links included, sorted because the system gives names in no
    // fixed order.
    std::vector<std::string> GetFiles(const std::string& subfolder = "") const {
        std::vector<std::string> names;
        for (const auto& entry : std::filesystem::directory_iterator(folder.Path() / subfolder))
            names.push_back(entry.path().filename());
        std::ranges::sort(names);
        return names;
    }

    TemporaryFolder folder, home;
    uid_t user = getuid(); ///< who runs it
};

TEST_F(ProgramTest, TellsOfEachResultInOneLine) {
    folder.Write("statue.obj", MakeField(10));
    const Result result = Run({"statue.obj", "small.obj", "--ratio", "0.1"});
    EXPECT_EQ(result.status, 0);
    // 10 × 10 × 2 = 200 faces and 11 × 11 = 121 points go in. The pattern must match all of the
    // output, so a second line would fail it.
    EXPECT_THAT(result.output,
                MatchesRegex("statue\\.obj -> small\\.obj: faces 200 -> [12][0-9], points 121 -> [12][0-9], objects 1, "
                             "materials 0, [0-9]+\\.[0-9][0-9] s\n"));
    EXPECT_EQ(result.errors, "");
    EXPECT_THAT(Run({"statue.obj", "same.stl", "--ratio", "1"}).output,
                HasSubstr("faces 200 -> 200, points 121 -> 121"));
    // The .5 must not be taken for an extension: with --format the whole name is kept and .stl
    // added.
    EXPECT_THAT(Run({"statue.obj", "part-1.5", "--format", "stl", "--ratio", "1"}).output,
                HasSubstr(" part-1.5.stl: "));
}

TEST_F(ProgramTest, QuotesNamesThatWouldBreakTheLineOfAResult) {
    // Three ways to show a name: as it is, even with a blank; in single quotes where it holds the
    // arrow of the result line; and in the shell's $'...' form where a line break has to be
    // spelled out as \x0a.
    const std::pair<const char*, const char*> cases[] = {
        {"my car.stl", "my car.stl"}, {"a -> b.stl", "'a -> b.stl'"}, {"a\n'b'\\.stl", "$'a\\x0a\\'b\\'\\\\.stl'"}};
    folder.Write("a.obj", MakeField(1));
    for (const auto& [name, shown] : cases)
        EXPECT_THAT(Run({"a.obj", name, "--ratio", "1"}).output,
                    testing::StartsWith("a.obj -> " + std::string(shown) + ": "));
}

TEST_F(ProgramTest, KeepsTheTextureOfTheExample) {
    for (const char* name : {"lighthouse.obj", "lighthouse.mtl", "lighthouse.png"})
        copy_file(SourceFolder() / "examples" / name, folder.Path() / name);
    EXPECT_THAT(Run({"lighthouse.obj", "light/small.obj", "--faces", "600"}).output,
                AllOf(ContainsRegex("-> (599|600),"), HasSubstr("objects 3, materials 6")));
    EXPECT_THAT(folder.Read("light/small.obj"), HasSubstr("\nvt "));
    // The picture stays where it is, so the library one folder down has to reach it by a relative
    // path. The .ma file gets an absolute path instead, compared in canonical form because the
    // temporary folder may lie behind a link.
    EXPECT_THAT(folder.Read("light/small.mtl"), HasSubstr("map_Kd ../lighthouse.png"));
    EXPECT_EQ(Run({"lighthouse.obj", "light/small.ma", "--ratio", "1"}).status, 0);
    EXPECT_THAT(folder.Read("light/small.ma"), HasSubstr((canonical(folder.Path()) / "lighthouse.png").native()));
    for (const char* ratio : {"0.1", "1"}) {
        EXPECT_EQ(Run({"lighthouse.obj", "plain.obj", "--ratio", ratio, "--textures", "drop"}).status, 0);
        EXPECT_THAT(folder.Read("plain.obj"), Not(HasSubstr("\nvt ")));
        EXPECT_THAT(folder.Read("plain.mtl"), Not(HasSubstr("lighthouse.png")));
    }
}

TEST_F(ProgramTest, SeveralRunsShareTheMayaConverter) {
    folder.Write("field.obj", MakeField(10));
    ASSERT_EQ(Run({"field.obj", "same.stl", "--ratio", "1"}).status, 0);
    EXPECT_FALSE(exists(home.Path() / "ombrevax")) << "other formats need none";
    // Makes the model for the eight runs below, which then use the converter at the same time.
    ASSERT_EQ(Run({"field.obj", "field.ma", "--ratio", "1"}).status, 0);
    std::vector<pid_t> runs;
    for (int i = 0; i < 8; i++) runs.push_back(Start({"field.ma", std::to_string(i) + ".ma", "--ratio", "0.5"}));
    for (const pid_t run : runs) EXPECT_EQ(Wait(run).status, 0) << home.Read("errors");
    EXPECT_THAT(Run({"field.obj", "field.mb", "--ratio", "1"}).errors, HasSubstr("use .ma"));
}

TEST_F(ProgramTest, RefusesWrongUsage) {
    folder.Write("a.obj", MakeField(2));
    create_directory(folder.Path() / "old");
    create_directory_symlink("old", folder.Path() / "my link");
    const std::string model = "a.obj";
    // Each entry has to end with status 2, nothing on the output and a single line of complaint
    // that contains the given words. The first column serves to tell which case failed.
    const struct {
        const char* name;
        std::vector<std::string> arguments;
        const char* complaint;
    } cases[] = {
        {"nothing", {}, "name a model"},
        {"no result", {model, "--ratio", "0.5"}, "name a model"},
        {"an empty name", {"", "--to", "out", "--ratio", "0.5"}, "name a model"},
        {"no size", {model, "b.obj"}, "--ratio 0.1"},
        {"unknown option", {model, "b.obj", "--rato", "0.5"}, "--rato"},
        {"value missing", {model, "b.obj", "--ratio"}, "--ratio needs a value"},
        {"an option as value", {model, "--to", "--even", "--ratio", "0.5"}, "--to needs a value"},
        {"names missing", {model, "b.obj", "--ratio", "0.5", "--only", ""}, "--only needs a value"},
        {"only a comma", {model, "b.obj", "--ratio", "0.5", "--freeze", ","}, "--freeze needs a value"},
        {"ratio in percent", {model, "b.obj", "--ratio", "50%"}, "\"50%\"; it takes shares from 0 to 1"},
        {"decimal comma", {model, "b.obj", "--ratio", "0,1"}, "with a decimal point, such as 0.1"},
        {"decimal comma without a 0", {model, "b.obj", "--ratio", ",1"}, "with a decimal point, such as 0.1"},
        {"bad one among several", {model, "b.obj", "--faces", "100,many"}, "many"},
        {"levels with a blank", {model, "b.obj", "--ratio", "0.5", "0.1"}, "be \"0.5 0.1\"; it takes shares"},
        {"a blank for thousands", {"--faces=5", "000", model, "b.obj"}, "be \"5 000\"; it takes whole numbers"},
        {"a distance with a blank", {model, "b.obj", "--max-error", "1", "000"}, "be \"1 000\"; it takes a number"},
        {"a blank in a list", {model, "b.obj", "--ratio", "0.5,", "0.1"}, "a blank cuts the list of --ratio"},
        {"a blank before a comma", {model, "b.obj", "--only", "a", ",b"}, "a blank cuts the list of --only"},
        {"a long dash",
         {model, "b.obj", "\u2014ratio=1"},
         "long dash or a blank, as text from web pages may; type --r"},
        {"a blank that parts nothing",
         {model, "b.obj", "--ratio\u00A01"},
         "as text from web pages may; type --ratio\n"},
        {"thousands", {model, "b.obj", "--faces", "12,500"}, "such as 12500"},
        {"thousands with a point", {model, "b.obj", "--points", "1.000"}, "such as 12500"},
        {"part of a face", {model, "b.obj", "--faces", "12.5"}, "such as 12500"},
        {"two sizes", {model, "b.obj", "--ratio", "0.5", "--faces", "100"}, "--ratio and --faces both say"},
        {"unknown choice", {model, "b.obj", "--ratio", "1", "--borders", "maybe"}, "protect, fix, free"},
        {"distance", {model, "b.obj", "--ratio", "1", "--merge-points", "0,1"}, "a decimal point, or \"no\""},
        {"angle", {model, "b.obj", "--ratio", "1", "--normal-tolerance", "100"}, "a number from 0 to 90"},
        {"format that nobody writes", {model, "b.txt", "--ratio", "1"}, ".txt"},
        {"two folders", {model, "--to", "out", "--beside", "light", "--ratio", "1"}, "--to and --beside both say"},
        {"a file as folder", {model, "--to", "b.3ds", "--ratio", "1"}, "\"b.3ds\"; it takes a folder"},
        {"a file as format", {model, "--to", "out", "--ratio", "1", "--format", model}, "\"a.obj\" cannot be written"},
        {"no format", {model, "b", "--ratio", "1"}, "b names no format"},
        {"a folder of models behind several", {model, model, "old", "--ratio", "1"}, "write --to old\n"},
        {"a new folder", {model, "new/", "--ratio", "1"}, "write --to new/\n"},
        {"a link to a folder", {model, "my link", "--ratio", "1"}, "write --to 'my link'\n"},
        {"several without a folder", {model, model, "b.obj", "--ratio", "1"}, "--to"},
        {"two models and a format", {model, "b.stl", "--format", "3ds", "--ratio", "1"}, "b.stl contradicts --format"},
    };
    for (const auto& [name, arguments, complaint] : cases) {
        const Result result = Run(arguments);
        EXPECT_EQ(result.status, 2) << name;
        EXPECT_EQ(result.output, "") << name;
        EXPECT_THAT(result.errors, AllOf(HasSubstr(complaint), MatchesRegex("ombrevax: [^\n]*\n"))) << name;
    }
    // The three entries made above are all there is, so no refused command left a file or a folder
    // behind, not even new/ or out.
    EXPECT_THAT(GetFiles(), ElementsAre("a.obj", "my link", "old"));
}

TEST_F(ProgramTest, HelpHasALineForEachOption) {
    const std::string code = folder.Read(SourceFolder() / "frontends/standalone/CommandLine.cpp");
    // Takes the option names out of the program's own table, so a new option without a line of
    // help fails here. The pattern wants a quoted name with a leading dash, followed by true or
    // false.
    const std::regex option(R"re(\{L"(-[^"]+)", (true|false))re");
    const std::sregex_iterator options(code.begin(), code.end(), option), end;
    // Guards against an empty check: if the table changed its form and the pattern found nothing,
    // the loop below would have nothing to compare and pass.
    ASSERT_GT(std::distance(options, end), 30);
    for (const char* language : {"-us", "-fr"}) {
        const Result result = Run({language, "--help"});
        EXPECT_EQ(result.status, 0);
        EXPECT_THAT(result.output, AllOf(HasSubstr(" obj "), HasSubstr(" stl "), Not(HasSubstr("wrl wrl "))));
        for (auto found = options; found != end; ++found)
            EXPECT_THAT(result.output, ContainsRegex("\n  (-[-a-z]+, )?" + found->str(1) + "[ ,]")) << language;
    }
}

TEST_F(ProgramTest, WritesEachFileAtEachLevelWhateverFails) {
    folder.Write("a.obj", MakeField(10));
    folder.Write("broken.obj", "no model at all");
    folder.Write("sub/a.obj", MakeField(8));
    const std::vector<std::string> command{"--ratio", "0.5,0.25", "--to",       "lods",        "--format",
                                           "stl",     "a.obj",    "broken.obj", "missing.obj", "sub/a.obj"};
    const Result result = Run(command);
    EXPECT_EQ(result.status, 1);
    // The second model called a gets -2 behind the level, and the two that fail leave nothing.
    EXPECT_THAT(GetFiles("lods"), ElementsAre("a-0.25-2.stl", "a-0.25.stl", "a-0.5-2.stl", "a-0.5.stl"));
    EXPECT_THAT(
        result.output,
        MatchesRegex(
            "a.obj -> lods/a-0.5.stl: faces 200 -> (99|100),.*\na.obj -> lods/a-0.25.stl: faces 200 -> (49|50),.*\n"
            "sub/a.obj -> lods/a-0.5-2.stl: faces 128 -> .*\nsub/a.obj -> lods/a-0.25-2.stl: .*\n"));
    EXPECT_THAT(result.errors,
                MatchesRegex("ombrevax: failed: broken.obj: [^\n]*\nombrevax: failed: missing.obj: No such file or "
                             "directory\nombrevax: 2 of 4 models failed\n"));
    folder.Write("a.obj", "broken, too");
    // Now a.obj fails as well, but sub/a.obj keeps the -2 it had: names are given out by what was
    // asked for, not by what succeeds, so a repeated run writes the same files.
    EXPECT_THAT(Run(command).output, testing::StartsWith("sub/a.obj -> lods/a-0.5-2.stl: ")) << "as before";
}

TEST_F(ProgramTest, ReplacesNoSourceByAResultNobodyNamed) {
    folder.Write("a.obj", MakeField(4));
    const std::string before = folder.Read("a.obj");
    // The folder for results is that of the source, where the plain name of the result would be
    // the source's own.
    EXPECT_EQ(Run({"a.obj", "--to", ".", "--ratio", "0.5"}).status, 0);
    EXPECT_EQ(folder.Read("a.obj"), before);
    folder.Write("b-0.5.obj", before);
    EXPECT_EQ(Run({"b-0.5.obj", "b.obj", "--ratio", "0.5,0.2"}).status, 0);
    EXPECT_EQ(folder.Read("b-0.5.obj"), before);
    const std::string artists = "# by hand\n" + before;
    for (const char* name : {"a-0.5.obj", "c-0.5.obj"}) folder.Write(name, artists);
    // Three ways to arrive at the same folder. c.obj makes the levels c-0.5 and c-0.2, the others
    // a-0.5 and a-0.2, and in each case a file by hand already stands at the first.
    for (const std::vector<std::string>& target :
         {std::vector<std::string>{"c.obj"}, {"--to", "."}, {"--beside", "."}}) {
        std::vector<std::string> arguments = {"a.obj", "--ratio", "0.5,0.2"};
        arguments.insert(arguments.end(), target.begin(), target.end());
        EXPECT_EQ(Run(arguments).status, 0);
        for (const char* name : {"a-0.5.obj", "c-0.5.obj"}) EXPECT_EQ(folder.Read(name), artists) << target[0];
    }
    // a-0.5.obj is taken, so all levels of the model move to -2, even though a-0.2.obj is free;
    // otherwise one set would be spread over two numbers.
    EXPECT_TRUE(exists(folder.Path() / "a-0.2-2.obj")) << "a model's levels have one number";
    EXPECT_FALSE(exists(folder.Path() / "a-0.2.obj"));
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(Run({"a.obj", "--to", ".", "--format", "3ds", "--ratio", "0.5,0.2"}).status, 0);
    EXPECT_TRUE(exists(folder.Path() / "a-0.5-2.3ds")) << "the format cannot tell whose the first one is";
    EXPECT_EQ(Run({"a.obj", "a.obj", "--ratio", "0.5"}).status, 0); // named: the user wants it so
    EXPECT_NE(folder.Read("a.obj"), before);
}

TEST_F(ProgramTest, ReplacesNoLibraryOfASource) {
    const std::string library = "newmtl red\nKd 1 0 0\nnewmtl unused\n";
    folder.Write("car.mtl", library);
    folder.Write("car_high.obj", "mtllib car.mtl\nusemtl red\n" + MakeField(2));
    folder.Write("other/car.obj", MakeField(2));
    // car.obj would by rule come with car.mtl, which is the library of car_high.obj. The new
    // library has to step aside to car.obj.mtl, whichever source comes first and whether or not
    // the target was named.
    const std::vector<std::string> commands[] = {{"car_high.obj", "car.obj", "--ratio", "1"},
                                                 {"car_high.obj", "other/car.obj", "--to", ".", "--ratio", "1"},
                                                 {"other/car.obj", "car_high.obj", "--to", ".", "--ratio", "1"}};
    for (const auto& command : commands) {
        EXPECT_EQ(Run(command).status, 0);
        EXPECT_EQ(folder.Read("car.mtl"), library);
        EXPECT_THAT(folder.Read("car.obj"), HasSubstr("mtllib car.obj.mtl\n"));
    }
    Run({"car_high.obj", "light.obj", "--ratio", "1"});
    Run({"car_high.obj", "light.obj", "--ratio", "1"});
    EXPECT_THAT(folder.Read("light.obj"), HasSubstr("mtllib light.mtl\n")) << "a result's own library is replaced";
    Run({"other/car.obj", "car.obj", "--ratio", "1"});
    EXPECT_EQ(folder.Read("car.mtl"), library) << "nor one of a model that this run knows nothing of";
    // The renamed model still names light.mtl inside, so that library has to stay although the
    // program wrote it itself.
    rename(folder.Path() / "light.obj", folder.Path() / "hero.obj");
    Run({"other/car.obj", "light.obj", "--ratio", "1"});
    EXPECT_THAT(folder.Read("light.obj"), HasSubstr("mtllib light.obj.mtl\n")) << "hero.obj uses light.mtl";
}

TEST_F(ProgramTest, ReplacesNoModelOfOthersBesideItsSource) {
    folder.Write("car.stl", "solid\nfacet normal 0 0 1\nouter loop\nvertex 0 0 0\nvertex 1 0 0\nvertex 0 1 0\n"
                            "endloop\nendfacet\nendsolid\n");
    const std::string artists = "# by hand\n" + MakeField(1);
    folder.Write("car.obj", artists);
    folder.Write("lods/car.obj", artists);
    const auto runInto = [&](const char* target) {
        const Result result = Run({"car.stl", "--to", target, "--format", "obj", "--ratio", "1"});
        EXPECT_EQ(result.status, 0);
        return result.errors;
    };
    // Beside its source the result gives way to the file by hand and becomes car-2.obj, without a
    // word. In the folder lods such a file is replaced, but the first run tells of it.
    EXPECT_EQ(runInto("."), "");
    EXPECT_EQ(folder.Read("car.obj"), artists);
    EXPECT_EQ(runInto("lods"), "ombrevax: lods/car.obj has replaced a model that another program had made.\n");
    EXPECT_NE(folder.Read("lods/car.obj"), artists) << "a folder of results is replaced";
    EXPECT_EQ(runInto("lods"), "") << "which is ours now";
    // A .ply of its own making is recognised, so the second run replaces the first and no
    // car-2.ply appears. With .3ds, in the test of sources above, it is not recognised and a
    // number is added.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(Run({"car.stl", "--to", ".", "--format", "ply", "--ratio", "1"}).status, 0);
    EXPECT_THAT(GetFiles(), ElementsAre("car-2.mtl", "car-2.obj", "car.obj", "car.ply", "car.stl", "lods"));

    // The user named the target, so the program does not pick another name, and without -y it does
    // not replace the file either. With no terminal to ask at, it fails.
    const Result unasked = Run({"car.stl", "car.obj", "--ratio", "1"});
    EXPECT_EQ(unasked.status, 1);
    EXPECT_THAT(unasked.errors, HasSubstr("-y replaces it"));
    EXPECT_EQ(folder.Read("car.obj"), artists);
    EXPECT_THAT(Run({"cra.stl", "car.obj", "--ratio", "1"}).errors, HasSubstr("cra.stl: No such file"));
    EXPECT_EQ(Run({"car.stl", "car.OBJ", "--format", "obj", "--ratio", "1"}).status, 0);
    EXPECT_EQ(folder.Read("car.obj"), artists) << "which is another file";
    // script gives the program a terminal, so that it asks, and with -e hands on its exit status.
    // The answer comes through the pipe with a line break behind it.
    const auto runAtTerminal = [&](const std::string& answer, const std::string& options) {
        const std::string command = "cd '" + folder.Path().native() + "' && printf '" + answer + "\\n' | HOME='" +
                                    home.Path().native() + "' script -qec '" PROGRAM + " car.stl car.obj --ratio 1 " +
                                    options + "' /dev/null > /dev/null";
        return std::system(command.c_str());
    };
    EXPECT_NE(runAtTerminal("n", ""), 0);
    EXPECT_EQ(folder.Read("car.obj"), artists);
    EXPECT_EQ(runAtTerminal("n", "-y"), 0);
    EXPECT_NE(folder.Read("car.obj"), artists);
    folder.Write("car.obj", artists);
    EXPECT_EQ(runAtTerminal("y", ""), 0);
    EXPECT_NE(folder.Read("car.obj"), artists);
}

TEST_F(ProgramTest, TellsOnceOfReplacedModelsThatMayBeOthers) {
    folder.Write("car.obj", MakeField(1));
    folder.Write("van.obj", MakeField(1));
    for (const std::string format : {"3ds", "dxf", "lwo", "x", "skp", "c4d", "cob"}) {
        const std::string car = "lods/car." + format, van = "lods/van." + format;
        folder.Write(car, "by hand");
        const auto run = [&] {
            return Run({"car.obj", "van.obj", "--to", "lods", "--format", format, "--ratio", "1"}).errors;
        };
        const std::string warning = "ombrevax: Results have replaced models whose format does not tell if another "
                                    "program had made them: " +
                                    car;
        // Only car stood there before the first run. The second also finds the van that the first
        // one wrote, and as these formats do not show who made a file, it has to be named too.
        EXPECT_EQ(run(), warning + "\n");
        EXPECT_EQ(run(), warning + ", " + van + "\n");
        EXPECT_EQ(Run({"car.obj", car, "--ratio", "1", "-y"}).errors, "") << "the user has named it";
    }
    std::vector<std::string> command{"--to", "lods", "--format", "3ds", "--ratio", "1"};
    for (int i = 0; i < 20; ++i) {
        const std::string name = "a model with a long name " + std::to_string(i);
        folder.Write(name + ".obj", MakeField(1));
        folder.Write("lods/" + name + ".3ds", "by hand");
        command.push_back(name + ".obj");
    }
    // With 20 long names the list might be cut short; the last one at its end shows that it is
    // not.
    EXPECT_THAT(Run(command).errors, HasSubstr("name 19.3ds\n")) << "each is named";
}

TEST_F(ProgramTest, RunsSideBySideKeepTheirResults) {
    std::vector<pid_t> runs;
    std::vector<std::ofstream> models;
    for (const std::string name : {"1/a.obj", "2/a.obj", "3/a.obj", "4/a.obj"}) {
        create_directory((folder.Path() / name).parent_path());
        ASSERT_EQ(mkfifo((folder.Path() / name).c_str(), 0600), 0);
        runs.push_back(Start({name, "--to", "out", "--ratio", "0.5,0.2"}));
        models.emplace_back(folder.Path() / name); // waits until the program reads, so that all run at once
    }
    for (std::ofstream& model : models) {
        model << MakeField(60);
        model.close();
    }
    for (const pid_t run : runs) EXPECT_EQ(Wait(run).status, 0);
    // Four sources of the same name compete for out/a-0.5.obj and out/a-0.2.obj. Each run has to
    // end up with a number of its own for both levels; the superset leaves room for other files
    // such as libraries.
    EXPECT_THAT(GetFiles("out"), testing::IsSupersetOf({"a-0.5-2.obj", "a-0.5-3.obj", "a-0.5-4.obj", "a-0.5.obj",
                                                        "a-0.2-2.obj", "a-0.2-3.obj", "a-0.2-4.obj", "a-0.2.obj"}));
}

TEST_F(ProgramTest, RunsOverTheSameModelsGiveTheFilesOfOne) {
    for (const std::string name : {"a", "b", "sub/a"}) {
        folder.Write("models/" + name + ".png", "\x89PNG" + std::string(100'000, name[0]));
        // For sub/a, rfind gives 3 and the rest is a; for a it gives npos, and npos + 1 wraps to
        // 0, so the whole name stays.
        folder.Write("models/" + name + ".mtl", "newmtl m\nmap_Kd " + name.substr(name.rfind('/') + 1) + ".png\n");
        folder.Write("models/" + name + ".obj",
                     "mtllib " + name.substr(name.rfind('/') + 1) + ".mtl\nusemtl m\n" + MakeField(20));
    }
    // Whether the runs collide depends on timing, so five rounds are made. Their sources are the
    // same, so unlike in the test above no numbered files may appear: each run writes what the
    // others write.
    for (int i = 0; i < 5; ++i) {
        std::vector<pid_t> runs;
        for (int run = 0; run < 3; ++run)
            runs.push_back(Start({"models", "--to", "out", "--ratio", "0.5,0.2", "--copy-textures"}));
        for (const pid_t run : runs) EXPECT_EQ(Wait(run).status, 0);
        EXPECT_THAT(GetFiles("out"), ElementsAre("a-0.2.mtl", "a-0.2.obj", "a-0.5.mtl", "a-0.5.obj", "a.png",
                                                 "b-0.2.mtl", "b-0.2.obj", "b-0.5.mtl", "b-0.5.obj", "b.png", "sub"));
        EXPECT_THAT(GetFiles("out/sub"), ElementsAre("a-0.2.mtl", "a-0.2.obj", "a-0.5.mtl", "a-0.5.obj", "a.png"));
        std::filesystem::remove_all(folder.Path() / "out");
    }
}

TEST_F(ProgramTest, KnowsASourceThroughASecondMount) {
    if (std::system("unshare -m true 2> /dev/null") != 0) GTEST_SKIP() << "mounts need more rights";
    const std::string model = MakeField(2);
    folder.Write("models/a.obj", model);
    create_directory(folder.Path() / "again");
    // again becomes a second path to models, so again/a.obj is the source itself though its path
    // differs. The mount lives in the namespace of the command and is gone afterwards, so the
    // results are looked up in models.
    const std::string command = "cd '" + folder.Path().native() + "' && HOME='" + home.Path().native() +
                                "' unshare -m sh -c 'mount --bind models again && exec " PROGRAM
                                " models/a.obj --to again --ratio 0.5' > /dev/null";
    EXPECT_EQ(std::system(command.c_str()), 0);
    EXPECT_EQ(folder.Read("models/a.obj"), model);
    EXPECT_TRUE(exists(folder.Path() / "models/a-2.obj"));
}

TEST_F(ProgramTest, NamesTheFolderWhereNoConverterCanBeReached) {
    if (std::system("unshare -m true 2> /dev/null") != 0) GTEST_SKIP() << "mounts need more rights";
    folder.Write("a.ma", "//Maya ASCII 2011 scene\n");
    create_directory(home.Path() / "ombrevax");
    permissions(home.Path() / "ombrevax", std::filesystem::perms::owner_all);
    const std::string at = "'" + home.Path().native() + "'";
    // A folder has to be a mount of its own before it can be remounted read-only, hence the bind
    // onto itself. The errors go to folder, since home takes no writing by then.
    const std::string command = "cd '" + folder.Path().native() + "' && XDG_RUNTIME_DIR=" + at + " HOME=" + at +
                                " unshare -m sh -c 'mount --bind \"$HOME\" \"$HOME\" && mount -o remount,ro,bind "
                                "\"$HOME\" && exec " PROGRAM " a.ma b.obj --ratio 1' 2> errors";
    EXPECT_NE(std::system(command.c_str()), 0);
    EXPECT_THAT(folder.Read("errors"), HasSubstr(home.Path().native() + "/ombrevax, which has to"));
}

TEST_F(ProgramTest, TakesTheModelsOfAFolder) {
    // The search has to come up with a.obj and deep/er/a.obj alone: the hidden folder .trash, both
    // links and the pipe are passed over. Following loop would lead back into models, and opening
    // the pipe would wait for a writer that never comes.
    for (const char* name : {"models/a.obj", "models/deep/er/a.obj", "models/.trash/a.obj"})
        folder.Write(name, MakeField(2));
    create_directory_symlink("..", folder.Path() / "models/loop");
    create_symlink("a.obj", folder.Path() / "models/link.obj");
    ASSERT_EQ(mkfifo((folder.Path() / "models/pipe.obj").c_str(), 0600), 0); // which nobody ever writes to
    const auto run = [&](const std::vector<std::string>& options) {
        std::vector<std::string> arguments = {"models", "./models/a.obj", "--ratio", "1"}; // one model is named twice
        arguments.insert(arguments.end(), options.begin(), options.end());
        const Result result = Run(arguments);
        EXPECT_EQ(result.status, 0) << result.errors;
        return result.output;
    };
    const struct {
        const char *option, *target, *first, *second;
    } cases[] = {{"--to", "light", "light/a.obj", "light/deep/er/a.obj"},
                 {"--to", "models/light", "models/light/a.obj", "models/light/deep/er/a.obj"},
                 {"--beside", "light", "models/light/a.obj", "models/deep/er/light/a.obj"}};
    for (const auto& [option, target, first, second] : cases) {
        // --to models/light and --beside light put results inside the tree that is searched; a
        // second run that took them for sources would print more than the two lines.
        for (int i = 0; i < 2; ++i) // no result is a source of the second run
            EXPECT_THAT(run({option, target}),
                        MatchesRegex(std::string("models/a.obj -> ") + first + ": [^\n]*\nmodels/deep/er/a.obj -> " +
                                     second + ": [^\n]*\n"));
        std::filesystem::remove_all(folder.Path() / "models/light");
    }
    create_directory(folder.Path() / "none");
    EXPECT_THAT(Run({"none", "--to", "light", "--ratio", "1"}).errors, HasSubstr("none: there is no model"));
}

TEST_F(ProgramTest, AsksForAFormatBeforeItReadsWhatItCannotWrite) {
    // The contents are no scenes, so an attempt to read them would give another error; the
    // complaint about the format shows that none was made. It comes once for each model, not for
    // each level.
    for (const char* name : {"models/a.lws", "models/b.a3d"}) folder.Write(name, "no scene");
    const std::string advice = " can be read but not written; choose a format, as in --format obj\n";
    EXPECT_EQ(Run({"models", "--to", "out", "--ratio", "0.5,0.1"}).errors,
              "ombrevax: failed: models/a.lws: files of the kind \".lws\"" + advice +
                  "ombrevax: failed: models/b.a3d: files of the kind \".a3d\"" + advice +
                  "ombrevax: 2 of 2 models failed\n");
}

TEST_F(ProgramTest, WritesTheClosestFormatForThoseItCanOnlyRead) {
    const std::string world =
        "#VRML V2.0 utf8\nShape { geometry IndexedFaceSet { coord Coordinate { point [ 0 0 0, 1 0 "
        "0, 0 1 0 ] } coordIndex [ 0 1 2 ] } }\n";
    // Every kind here maps to .wrl, also the double ending .wrl.gz. c.wrl97 and c.wrl then want
    // the same name, so one of them becomes c-2.wrl.
    for (const char* name : {"models/a.vrml", "models/b.wrl.gz", "models/c.wrl97", "models/c.wrl"})
        folder.Write(name, world);
    folder.Write("models/d.mb", "FOR4 but no scene");
    const Result result = Run({"models", "--to", "out", "--ratio", "1"});
    EXPECT_THAT(result.errors, AllOf(HasSubstr("failed: models/d.mb: "), Not(HasSubstr("--format"))));
    EXPECT_THAT(GetFiles("out"), ElementsAre("a.wrl", "b.wrl", "c-2.wrl", "c.wrl"));
}

TEST_F(ProgramTest, TellsOfFoldersThatItCannotRead) {
    if (user == 0) user = 4001; // root may read everything
    for (const char* name : {"models/a.obj", "models/closed/a.obj"}) folder.Write(name, MakeField(1));
    // Another user has to get into both temporary folders, to read the models, to write results
    // and to keep files under HOME.
    for (const auto& path : {folder.Path(), home.Path()}) permissions(path, std::filesystem::perms::all);
    permissions(folder.Path() / "models/closed", std::filesystem::perms::none);
    // These runs happen before the first check, and the rights are given back before the test can
    // leave through GTEST_SKIP; a closed folder might not be removable at the end.
    const Result result = Run({"models", "--to", "out", "--ratio", "1"});
    const Result alone = Run({"models/closed", "--to", "out", "--ratio", "1"});
    // With a.obj out of the way, models holds nothing but the closed folder, so the failure stands
    // alone with no summary line behind it.
    rename(folder.Path() / "models/a.obj", folder.Path() / "a.obj");
    const Result around = Run({"models", "--to", "out", "--ratio", "1"});
    rename(folder.Path() / "a.obj", folder.Path() / "models/a.obj");
    permissions(folder.Path() / "models/closed", std::filesystem::perms::all);
    if (result.status == 127) GTEST_SKIP() << "others may not run the program from here";
    EXPECT_EQ(result.status, 1);
    EXPECT_THAT(GetFiles("out"), ElementsAre("a.mtl", "a.obj"));
    const std::string failure = "ombrevax: failed: models/closed/: Permission denied\n";
    EXPECT_EQ(result.errors, failure + "ombrevax: folders that failed: 1\n");
    EXPECT_EQ(alone.errors, failure);
    EXPECT_EQ(around.errors, failure);

    // One that may only be listed.
    using enum std::filesystem::perms;
    folder.Write("b.obj", MakeField(1));
    // The right to read a folder without the right to enter it gives the names but not the files,
    // so a.obj is found and then fails. b.obj must still be done.
    permissions(folder.Path() / "models", owner_read | group_read | others_read);
    const Result listed = Run({"models", "b.obj", "--to", "again", "--ratio", "1"});
    permissions(folder.Path() / "models", all);
    EXPECT_THAT(listed.errors, AllOf(HasSubstr("failed: models/a.obj: Permission denied\n"),
                                     HasSubstr("failed: models/closed/: Permission denied\n")));
    EXPECT_TRUE(exists(folder.Path() / "again/b.obj"));
}

TEST_F(ProgramTest, SaysWhyAFileOfOthersStaysClosed) {
    if (user == 0) user = 4001; // root may read everything
    for (const auto& path : {folder.Path(), home.Path()}) permissions(path, std::filesystem::perms::all);
    folder.Write("m.mtl", "newmtl a\nmap_Kd wood.png\n");
    folder.Write("m.obj", "mtllib m.mtl\nusemtl a\n" + MakeField(1));
    for (const char* name : {"wood.png", "theirs.obj"}) {
        folder.Write(name, "by hand");
        permissions(folder.Path() / name, std::filesystem::perms::none);
    }
    const Result copy = Run({"m.obj", "--to", "out", "--ratio", "1", "--copy-textures"});
    if (copy.status == 127) GTEST_SKIP() << "others may not run the program from here";
    EXPECT_EQ(copy.errors, "ombrevax: out/m.obj: Can't move texture wood.png\n");
    EXPECT_EQ(Run({"m.obj", "theirs.obj", "--ratio", "1"}).errors, "ombrevax: failed: theirs.obj: Permission denied\n")
        << "-y would not help";
}

TEST_F(ProgramTest, LeavesADrawingThatHasNothingToReduce) {
    const std::string line = "0\nLINE\n8\n0\n10\n0\n20\n0\n11\n1\n21\n1\n",
                      face = "0\n3DFACE\n8\n0\n10\n0\n20\n0\n11\n1\n21\n0\n12\n1\n22\n1\n13\n1\n23\n1\n";
    const struct {
        std::string shape, option, value, reason;
    } cases[] = {{line, "--ratio", "0.5", "plan.dxf has no face that could be reduced"},
                 {face, "--faces", "500", "plan.dxf is already as light as asked for"}};
    for (const auto& [shape, option, value, reason] : cases) {
        const std::string drawing =
            "0\nSECTION\n2\nENTITIES\n" + shape + "0\nCIRCLE\n8\n0\n10\n0\n20\n0\n40\n1\n0\nENDSEC\n0\nEOF\n";
        folder.Write("plan.dxf", drawing);
        // Source and target are one file. As there is nothing to reduce, it has to keep its bytes,
        // circle included, and the run still counts as a success.
        const Result result = Run({"plan.dxf", "plan.dxf", option, value});
        EXPECT_EQ(result.status, 0);
        EXPECT_THAT(result.errors, HasSubstr(reason));
        EXPECT_EQ(folder.Read("plan.dxf"), drawing);
    }
}

TEST_F(ProgramTest, SaysWhenMergingLeavesNoFace) {
    folder.Write("a.obj", MakeField(1));
    // 9 is more than the distance between any two of the four points, so they all become one and
    // no triangle is left. That counts as a failure and must not leave an empty model.
    const Result result = Run({"a.obj", "b.obj", "--ratio", "1", "--merge-points", "9"});
    EXPECT_EQ(result.status, 1);
    EXPECT_THAT(result.errors, HasSubstr("failed: a.obj: joining its points has left no face"));
    EXPECT_FALSE(exists(folder.Path() / "b.obj"));
}

TEST_F(ProgramTest, ShowsNothingThatItsModelHides) {
    const std::string start = "#VRML V2.0 utf8\nShape { geometry Box {} }\n";
    // -1 shows no child of the Switch, so sphere and cone are hidden and the box with its 12
    // triangles remains. Without the box, just the first line of start is kept, up to and
    // including its line break.
    const auto write = [&](const std::string& choice, bool hasBox = true) {
        folder.Write("world.wrl", (hasBox ? start : start.substr(0, start.find('\n') + 1)) + "Switch { whichChoice " +
                                      choice +
                                      " choice [ Shape { geometry Sphere {} } Shape { geometry Cone {} } ] }\n");
    };
    const auto convert = [&](std::vector<std::string> arguments) {
        arguments.insert(arguments.begin(), "world.wrl");
        return Run(arguments);
    };
    write("-1");
    const std::string counts = ": faces ([0-9]+) -> ", warning = "world.wrl: Hidden objects left out: 2\\. ";
    // Results in these formats leave the hidden objects out and say so. The 3ds, lwo and skp files
    // below keep them, so there the count is not 12 and no word is needed.
    for (const std::string format : {"obj", "x", "stl", "ply", "wrl"}) {
        const Result result = convert({"small." + format, "--ratio", "1"});
        EXPECT_THAT(result.output, ContainsRegex(counts + "12,")) << format;
        EXPECT_THAT(result.errors, ContainsRegex(warning)) << format;
        EXPECT_THAT(result.errors, Not(HasSubstr("visible now"))) << format;
    }
    EXPECT_THAT(convert({"small.obj", "--faces", "8"}).output, ContainsRegex(counts + "8,")) << "none go to the hidden";
    for (const std::string format : {"3ds", "lwo", "skp"}) {
        const Result result = convert({"small." + format, "--ratio", "1"});
        EXPECT_THAT(result.output, Not(ContainsRegex(counts + "12,"))) << format;
        EXPECT_THAT(result.errors, Not(HasSubstr("idden"))) << format;
    }
    // True when no face is lost and the user is told that hidden objects show now.
    const auto keepsAll = [](const Result& result) {
        std::smatch faces;
        return std::regex_search(result.output, faces, std::regex("faces ([0-9]+) -> ([0-9]+),")) &&
               faces[1] == faces[2] && result.errors.find("visible now") != std::string::npos;
    };
    EXPECT_TRUE(keepsAll(convert({"world.wrl", "--ratio", "1"}))) << "they would be lost for good";
    write("-1", false);
    EXPECT_TRUE(keepsAll(convert({"small.obj", "--ratio", "1"}))) << "nothing would be left";
}

TEST_F(ProgramTest, CopiesThePicturesThatAResultNames) {
    std::string library = "newmtl a\n";
    for (const std::string name : {"map_Kd", "map_Ka", "map_Ks", "map_Bump", "map_Pr"}) {
        folder.Write("from/" + name + ".png", "\x89PNG " + name);
        library += name + " " + name + ".png\n";
    }
    folder.Write("from/m.mtl", library);
    folder.Write("from/m.obj", "mtllib m.mtl\nusemtl a\nv 0 0 0\nv 1 0 0\nv 0 1 0\nvt 0 0\nf 1/1 2/1 3/1\n");
    // Each format brings just the pictures that its files refer to: all five for obj, three for
    // 3ds, one for lwo. For skp, dxf and stl the result has to be the only file in its folder.
    const struct {
        std::string format;
        std::vector<std::string> files;
    } cases[] = {
        {"obj", {"m.mtl", "m.obj", "map_Bump.png", "map_Ka.png", "map_Kd.png", "map_Ks.png", "map_Pr.png"}},
        {"3ds", {"m.3ds", "map_Bump.png", "map_Kd.png", "map_Ks.png"}},
        {"lwo", {"m.lwo", "map_Kd.png"}},
        {"skp", {"m.skp"}},
        {"dxf", {"m.dxf"}},
        {"stl", {"m.stl"}},
    };
    for (const auto& [format, files] : cases) {
        EXPECT_EQ(Run({"from/m.obj", format + "/m." + format, "--ratio", "1", "--copy-textures"}).status, 0) << format;
        EXPECT_EQ(GetFiles(format), files);
    }
    EXPECT_THAT(folder.Read("obj/m.mtl"), AllOf(HasSubstr("map_Kd map_Kd.png\n"), HasSubstr("map_Pr map_Pr.png\n")));
}

TEST_F(ProgramTest, KeepsLibrariesApartAndWithinReach) {
    for (const char* colour : {"1 0 0", "0 1 0"}) {
        const std::string number(1, colour[0]);
        folder.Write(number + "/m.mtl", "newmtl paint\nKd " + std::string(colour) + "\n");
        // car.obj and car.OBJ are different results but would share car.mtl; the second has to
        // take car.OBJ.mtl, or one car would get the other's colour.
        folder.Write(number + "/car." + (number == "1" ? "obj" : "OBJ"), "mtllib m.mtl\nusemtl paint\n" + MakeField(1));
    }
    EXPECT_EQ(Run({"1/car.obj", "0/car.OBJ", "--to", "out", "--ratio", "1"}).status, 0);
    EXPECT_THAT(folder.Read("out/car.mtl"), HasSubstr("Kd 1."));
    EXPECT_THAT(folder.Read("out/car.OBJ"), HasSubstr("mtllib car.OBJ.mtl\n"));
    EXPECT_THAT(folder.Read("out/car.OBJ.mtl"), HasSubstr("Kd 0."));

    // A blank in front is taken for the separator in an mtllib line and a line break would end it,
    // so a library named after such a result might not be found again. Reading the result back
    // shows that the material survived.
    for (const char* name : {" car.obj", "two\nlines.obj"}) {
        EXPECT_EQ(Run({"1/car.obj", name, "--ratio", "1"}).status, 0);
        EXPECT_THAT(Run({name, "plain.obj", "--ratio", "1"}).output, HasSubstr("materials 1")) << name;
        EXPECT_THAT(folder.Read("plain.mtl"), HasSubstr("Kd 1.")) << name;
    }

    // What the model names lies around the real file.
    folder.Write("1/maps/wood.png", "wood");
    folder.Write("1/m.mtl", "newmtl paint\nKd 1 0 0\nmap_Kd maps/wood.png\n");
    create_symlink("1/car.obj", folder.Path() / "link.obj");
    // The result goes through the link into 1/car.obj and the link stays. The library therefore
    // belongs beside the real file, as car.mtl, and the picture's path is counted from there.
    EXPECT_EQ(Run({"link.obj", "link.obj", "--ratio", "1"}).status, 0);
    EXPECT_TRUE(is_symlink(folder.Path() / "link.obj"));
    EXPECT_FALSE(exists(folder.Path() / "link.mtl"));
    EXPECT_THAT(folder.Read("1/car.obj"), HasSubstr("mtllib car.mtl\n"));
    EXPECT_THAT(folder.Read("1/car.mtl"), HasSubstr("map_Kd maps/wood.png\n"));
    create_symlink("1/new.obj", folder.Path() / "new link.obj"); // its file is still to come
    EXPECT_EQ(Run({"link.obj", "new link.obj", "--ratio", "1"}).status, 0);
    EXPECT_THAT(folder.Read("1/new.obj"), HasSubstr("mtllib new.mtl\n"));
    EXPECT_THAT(folder.Read("1/new.mtl"), HasSubstr("map_Kd maps/wood.png\n"));

    // Or around the link.
    folder.Write("2/van.obj", "mtllib m.mtl\nusemtl paint\n" + MakeField(1));
    folder.Write("2/m.mtl", "newmtl paint\nmap_Kd oak.png\n");
    // oak.png lies beside the link and not beside 2/van.obj, so the search has to try both
    // folders.
    folder.Write("oak.png", "\x89PNG\r\n\x1A\n");
    create_symlink("2/van.obj", folder.Path() / "van.obj");
    EXPECT_THAT(Run({"van.obj", "new.obj", "--ratio", "1"}).errors, Not(HasSubstr("oak.png")));

    // Unless each file is a link.
    folder.Write("store/a.obj", "mtllib m.mtl\nusemtl paint\n" + MakeField(1));
    // A file name that begins with a blank can be told from the separator only behind ./, so the
    // result has to keep that prefix.
    folder.Write("store/b/m.mtl", "newmtl paint\nKd 1 0 0\nmap_Kd  ./ wood.png\n");
    folder.Write("store/c/wood.png", "wood");
    create_directory(folder.Path() / "links");
    create_symlink("../store/a.obj", folder.Path() / "links/car.obj");
    // Model, library and picture stand side by side only as links; the real files lie in three
    // folders. The search therefore has to start from the links.
    create_symlink("../store/b/m.mtl", folder.Path() / "links/m.mtl");
    create_symlink("../store/c/wood.png", folder.Path() / "links/ wood.png");
    EXPECT_EQ(Run({"links/car.obj", "links/new.obj", "--ratio", "1"}).status, 0);
    EXPECT_THAT(folder.Read("links/new.mtl"), AllOf(HasSubstr("Kd 1."), HasSubstr("map_Kd ./ wood.png\n")));
}

TEST_F(ProgramTest, KeepsWhatLibrariesSayOrTellsTheLoss) {
    folder.Write("rough.png", "a picture");
    folder.Write("car.mtl",
                 "newmtl car paint\nKd 1 0 0\nKe\t0.1 0.2\t0.3\nillum 2\nmap_Kd -s 2 2 1 a.png\nbump -bm 0.5 b.png\n"
                 "map_Pr -clamp on rough.png\nnorm n.png\n");
    folder.Write("car.obj", "mtllib car.mtl\nusemtl car paint\n" + MakeField(2));
    const std::string missing = "ombrevax: car.obj: Pictures of textures that were not found: 2, such as a.png\n";
    EXPECT_EQ(Run({"car.obj", "--to", "new", "--ratio", "1"}).errors, missing);
    EXPECT_THAT(folder.Read("new/car.obj"), HasSubstr("usemtl car paint\n"));
    // The library comes back in a uniform spelling: bump becomes map_Bump, tabs become blanks, and
    // rough.png, which exists, gets ../ because the result lies one folder down. Names of pictures
    // that were not found stay as they were.
    EXPECT_THAT(folder.Read("new/car.mtl"),
                AllOf(HasSubstr("newmtl car paint\n"),
                      HasSubstr("map_Kd -s 2 2 1 a.png\nmap_Bump -bm 0.5 b.png\nKe 0.1 0.2 0.3\nillum 2\n"
                                "map_Pr -clamp on ../rough.png\nnorm n.png\n")));
    // The warning has to name Ke and the bump strength, which are lost, but not the scale of the
    // texture.
    EXPECT_THAT(Run({"car.obj", "car.3ds", "--ratio", "1"}).errors,
                AllOf(MatchesRegex(missing + "[^\n]*\n"), HasSubstr("Ke"), HasSubstr("-bm 0.5"),
                      Not(HasSubstr("-s 2 2 1")), Not(HasSubstr("car paint"))));
    for (const std::string format : {"cob", "lwo", "lxo", "ma", "skp", "wrl", "x", "xsi"})
        EXPECT_THAT(Run({"car.obj", "car." + format, "--ratio", "1"}).errors, HasSubstr("one colour image")) << format;

    folder.Write("van.obj", "mtllib car.mtl colours.mtl # of all\nusemtl a\n" + MakeField(2));
    EXPECT_THAT(Run({"van.obj", "--to", "new", "--ratio", "1"}).errors,
                HasSubstr("left out: the materials of colours.mtl, which is missing"));
    EXPECT_THAT(Run({"van.obj", "van.obj", "--ratio", "1"}).errors,
                HasSubstr("Not in the new file: the materials of colours.mtl, which is missing"));
    EXPECT_EQ(Run({"van.obj", "van.obj", "--ratio", "1"}).errors, "") << "which has lost nothing more";
}

TEST_F(ProgramTest, WarnsOnceOfEachLoss) {
    const std::string points = "v 0 0 0\nv 1 0 0\nv 1 1 0\nv 0 1 0\nv 2 2 0\nvn 0 0 1\n";
    // Edge 1-3 belongs to a and b, edge 2-3 to a and c. Reducing one side of such an edge can open
    // a crack, hence the advice on borders.
    const std::string neighbours = points + "g a\nf 1 2 3\ng b\nf 1 3 4\ng c\nf 2 5 3\n";
    // At 5000000 a float moves in steps of 0.5, so the 0.1 between the first two points needs a
    // double. No warning is expected all the same.
    const std::string far = "v 5000000 0 0\nv 5000000.1 0 0\nv 5000001 1 0\nv 5000000 1 0\nf 1 2 3\nf 1 3 4\n";
    const struct {
        const char* name;
        std::string model;
        const char *borders, *warning;
    } cases[] = {
        {"shared edges", neighbours, "protect", "--borders fix"},
        {"shared edges that are fixed", neighbours, "fix", nullptr},
        {"a shared point", points + "g a\nf 1 2 3\ng b\nf 3 5 4\n", "protect", nullptr},
        {"far and fine", far, "protect", nullptr},
        {"decimal commas", "v 0 0 0\nv 1,5 0 0\nv 0 1,25 0\nf 1 2 3\n", "protect", "such as 1,5 were"},
        {"commas between", "v 0, 0, 0\nv 1.5, 0, 0\nv 0, 1, 0\nf 1 2 3\n", "protect", nullptr},
        {"far but coarse", "v 5000000 0 0\nv 5001000 0 0\nv 5000000 1000 0\nf 1 2 3\n", "protect", nullptr},
    };
    for (const auto& [name, model, borders, warning] : cases) {
        folder.Write("a.obj", model);
        // 100000 faces leave the model whole and 1 reduces it, so there are two levels, while the
        // warning may come just once.
        const Result result = Run({"a.obj", "b.obj", "--faces", "100000,1", "--borders", borders});
        EXPECT_EQ(result.status, 0) << name;
        EXPECT_THAT(result.errors, MatchesRegex(warning ? "[^\n]*" + std::string(warning) + "[^\n]*\n" : "")) << name;
    }
    EXPECT_THAT(GetFiles(), testing::Contains("b-100000.obj"));
    folder.Write("a.obj", neighbours);
    EXPECT_EQ(Run({"a.obj", "b.obj", "--faces", "100000"}).errors, ""); // nothing goes, so nothing cracks
}

/// Whatever a model names, brings along or finds at its target: a run writes its own files and copies pictures.
TEST_F(ProgramTest, TouchesOnlyItsResults) {
    const std::string secret = "machine example.org password 1234", picture = "\x89PNG wood";
    for (const char* name : {"secret/key", "secret/\x1B[2J.login", "victim"}) folder.Write(name, secret);
    folder.Write("pack/wood.png", picture);
    folder.Write("pack/bumps", picture);
    create_symlink("../secret/key", folder.Path() / "pack/photo.png");
    ASSERT_EQ(mkfifo((folder.Path() / "pack/pipe.png").c_str(), 0600), 0);
    std::string library, model = "mtllib m.mtl\nv 0 0 0\nv 1 0 0\nv 0 1 0\nvt 0 0\n";
    // Each texture goes into a material and a face of its own, so that none can be dropped as
    // unused. They lead out of the folder directly or through a link, or into a pipe that nobody
    // fills; wood.png alone is a real picture within it.
    for (const char* texture : {"../secret/key", "../secret/\x1B[2J.login", "photo.png", "pipe.png", "wood.png"}) {
        library += "newmtl " + std::string(texture) + "\nmap_Kd " + texture + "\nmap_Bump bumps\n";
        model += "usemtl " + std::string(texture) + "\nf 1/1 2/1 3/1\n";
    }
    folder.Write("pack/m.mtl", library);
    folder.Write("pack/m.obj", model);

    for (const std::string format :
         {"3ds", "c4d", "cob", "dxf", "lwo", "lxo", "ma", "obj", "ply", "skp", "stl", "wrl", "x", "xsi"}) {
        const std::string target = "to " + format;
        create_directory(folder.Path() / target);
        // The first names that the run would pick are links to victim. Writing through one would
        // change that file, so the run has to move on to m-2, m-2.obj.mtl or wood1.png.
        for (const std::string& name : {"m." + format, std::string("m-2.mtl"), std::string("wood.png")})
            create_symlink("../victim", folder.Path() / target / name);
        const Result result = Run({"pack/m.obj", "--to", target, "--format", format, "--ratio", "1"});
        EXPECT_EQ(result.status, 0) << format << result.errors;
        EXPECT_EQ(folder.Read("victim"), secret) << format;
        for (const std::string& name : GetFiles(target)) {
            if (is_symlink(folder.Path() / target / name)) continue;
            EXPECT_THAT(folder.Read(target + "/" + name), Not(HasSubstr(secret))) << format << name;
            EXPECT_THAT(name, MatchesRegex(format == "3ds"   ? "m-2.3ds|wood1.png|bumps"
                                           : format == "obj" ? "m-2.obj|m-2.obj.mtl"
                                                             : "m-2." + format));
        }
        if (format == "3ds") {
            EXPECT_EQ(folder.Read(target + "/wood1.png"), picture);
            EXPECT_EQ(folder.Read(target + "/bumps"), picture);
            // The 3ds run copies pictures, so here the refusals show. The escape byte in a name is
            // printed as ?, so that a file name cannot steer the terminal.
            EXPECT_THAT(result.errors,
                        AllOf(HasSubstr("secret/key is no picture"), HasSubstr("photo.png is no picture"),
                              HasSubstr("?[2J.login is no"), Not(HasSubstr("\x1B"))));
        }
    }
}

TEST_F(ProgramTest, ReplacesNoFileThatASourceIncludes) {
    const std::string part =
        "#VRML V2.0 utf8\nShape { geometry IndexedFaceSet { coord Coordinate { point [ 0 0 0, 1 0 0, "
        "0 1 0 ] } coordIndex [ 0 1 2 ] } }\n";
    folder.Write("part.wrl", part);
    folder.Write("scenes/part.wrl", "#VRML V2.0 utf8\nInline { url \"../part.wrl\" }\n");
    // The result would be ./part.wrl, the very file that the source draws in. Replacing it would
    // destroy a part of the scene.
    EXPECT_EQ(Run({"scenes/part.wrl", "--to", ".", "--ratio", "1"}).status, 0);
    EXPECT_EQ(folder.Read("part.wrl"), part);
    EXPECT_TRUE(exists(folder.Path() / "part-2.wrl"));

    // What stands among the models may be one of them, whatever its name; with --format the user did not name it.
    folder.Write("part-2.wrl", part);
    for (const std::vector<std::string>& names :
         {std::vector<std::string>{"part.wrl", "--to", "."}, {"scenes/part.wrl", "part", "--format", "wrl"}}) {
        std::vector<std::string> arguments = names;
        arguments.insert(arguments.end(), {"--ratio", "1"});
        EXPECT_EQ(Run(arguments).status, 0);
        EXPECT_EQ(folder.Read("part.wrl"), part) << names[0];
        EXPECT_EQ(folder.Read("part-2.wrl"), part) << names[0];
    }

    // Neither one that a later source of the run includes.
    EXPECT_EQ(Run({"part.wrl", "part.ma", "--ratio", "1"}).status, 0);
    const std::string included = folder.Read("part.ma");
    folder.Write("scenes/whole.ma", "file -r -ns \"P\" -rfn \"PRN\" -typ \"mayaAscii\" \"../part.ma\";\n");
    // part.wrl is converted first and would become part.ma, which whole.ma needs later. So what
    // all sources include has to be known before the first result gets its name.
    EXPECT_EQ(Run({"part.wrl", "scenes/whole.ma", "--format", "ma", "--to", ".", "--ratio", "1"}).status, 0);
    EXPECT_EQ(folder.Read("part.ma"), included);
    EXPECT_TRUE(exists(folder.Path() / "part-2.ma"));
    EXPECT_TRUE(exists(folder.Path() / "whole.ma"));
}

TEST_F(ProgramTest, FailsWhenASideFileCannotBeWritten) {
    // 251 letters and an ending of four make 255, the longest name that common Linux file systems
    // take. As the .mtl of that name is somebody else's, the library needs .obj.mtl, which is 4
    // too long.
    const std::string longName(251, 'x');
    folder.Write(longName + ".mtl", "newmtl of somebody\n");
    folder.Write("m.mtl", "newmtl a\nmap_Kd small.png\nmap_Bump wood.png\n");
    folder.Write("m.obj", "mtllib m.mtl\nusemtl a\nv 0 0 0\nv 1 0 0\nv 0 1 0\nvt 0 0\nf 1/1 2/1 3/1\n");
    folder.Write("small.png", "copied first");
    folder.Write("wood.png", std::string(100'000, 'w'));
    const std::vector<std::string> before = GetFiles();
    const Result library = Run({"m.obj", longName + ".obj", "--ratio", "1"});
    EXPECT_EQ(library.status, 1);
    EXPECT_THAT(library.errors, HasSubstr("File name too long"));

    // The child inherits the limit of 50000 bytes, which wood.png exceeds. It also inherits the
    // ignored SIGXFSZ, so its write fails with an error instead of the signal ending it. Just the
    // soft limit goes down, so the test may raise it again.
    rlimit limit{};
    getrlimit(RLIMIT_FSIZE, &limit);
    const rlimit small{50'000, limit.rlim_max};
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    const Result texture = Run({"m.obj", "new/m.3ds", "--ratio", "1"});
    setrlimit(RLIMIT_FSIZE, &limit);
    std::signal(SIGXFSZ, SIG_DFL);
    EXPECT_EQ(texture.status, 1);
    EXPECT_THAT(texture.errors, HasSubstr("new/wood.png: File too large"));
    // small.png fits within the limit and may already have been copied; it has to go again along
    // with the result.
    EXPECT_THAT(GetFiles("new"), ElementsAre());
    remove(folder.Path() / "new");
    EXPECT_EQ(GetFiles(), before);
}

TEST_F(ProgramTest, RunsSideBySideKeepTheirTextures) {
    std::vector<pid_t> runs;
    for (int i = 0; i < 6; i++) {
        const std::string name = std::to_string(i);
        folder.Write(name + "/wood.png", "wood " + name);
        folder.Write(name + "/m.mtl", "newmtl a\nmap_Kd wood.png\n");
        folder.Write(name + "/m.obj", "mtllib m.mtl\nusemtl a\nv 0 0 0\nv 1 0 0\nv 0 1 0\nvt 0 0\nf 1/1 2/1 3/1\n");
    }
    for (int i = 0; i < 6; i++)
        runs.push_back(Start({std::to_string(i) + "/m.obj", "out/" + std::to_string(i) + ".3ds", "--ratio", "1"}));
    for (const pid_t run : runs) EXPECT_EQ(Wait(run).status, 0);
    for (int i = 0; i < 6; i++) {
        const std::string result = folder.Read("out/" + std::to_string(i) + ".3ds");
        // The file stores the name with a zero byte behind it; c_str() cuts off the rest of the
        // file there.
        const std::string texture = result.substr(result.find("wood")).c_str();
        // Six pictures of one name but different content meet in out, so each result must refer to
        // the copy with its own content.
        EXPECT_EQ(folder.Read("out/" + texture), "wood " + std::to_string(i)) << texture;
    }
}

TEST_F(ProgramTest, FindsTexturesFromWhereTheyAreNamed) {
    folder.Write("model/maps/t.png", "a picture");
    folder.Write("model/maps/m.mtl", "newmtl a\nmap_Kd t.png\n");
    folder.Write("model/m.obj", "mtllib maps/m.mtl\nusemtl a\n" + MakeField(1));
    create_directories(folder.Path() / "far/away");
    // From link/, the system resolves .. against far/away and not against the folder that holds
    // the link, so a path worked out from the target as it is spelled would miss the picture.
    create_directory_symlink("far/away", folder.Path() / "link");
    for (const char* target : {"new/", "link/"}) {
        EXPECT_EQ(Run({"model/m.obj", "--to", target, "--ratio", "1"}).status, 0);
        const std::string library = folder.Read(target + std::string("m.mtl"));
        const size_t name = library.find("map_Kd ") + 7;
        EXPECT_TRUE(exists(folder.Path() / target / library.substr(name, library.find('\n', name) - name))) << library;
    }
}

TEST_F(ProgramTest, KeepsTheTabInAPicturesName) {
    folder.Write("a\tb.png", "a picture");
    // Elsewhere on such lines a tab separates words; within the name of the picture it has to
    // survive into each of the formats below.
    folder.Write("m.mtl", "newmtl a\nmap_Kd a\tb.png\n");
    folder.Write("m.obj", "mtllib m.mtl\nusemtl a\nv 0 0 0\nv 1 0 0\nv 0 1 0\nvt 0 1\nf 1/1 2/1 3/1\n");
    for (const char* target : {"r.obj", "r.wrl", "r.x", "r.xsi", "r.ply"}) {
        EXPECT_EQ(Run({"m.obj", target, "--ratio", "1"}).status, 0);
        const std::string name = target == std::string("r.obj") ? "r.mtl" : target;
        EXPECT_THAT(folder.Read(name), HasSubstr("a\tb.png")) << target;
    }
}

TEST_F(ProgramTest, TheLastOptionCounts) {
    folder.Write("a.obj", MakeField(5));
    // Merging within 2 would join neighbours, which are about 1 apart; 36 = 6 × 6 points show that
    // the later "no" has replaced it.
    EXPECT_THAT(Run({"a.obj", "b.obj", "--ratio", "1", "--merge-points", "2", "--merge-points", "no"}).output,
                HasSubstr("points 36 -> 36,"));
}

TEST_F(ProgramTest, ReportsATargetThatCannotBeWritten) {
    // 182 × 182 × 2 = 66248 faces, just over the limit of 65535 that the .3ds case below has to
    // complain of.
    folder.Write("a.obj", MakeField(182));
    create_symlink("/dev/full", folder.Path() / "full.stl");
    create_directory(folder.Path() / "folder.stl");
    const struct {
        const char* target;
        const char* reason;
    } cases[] = {
        {"full.stl", "No space left"}, {"a.obj/b.stl", "a.obj/b.stl: "}, {"b.3ds", "65535 faces). Reduce it further"}};
    for (const auto& [target, reason] : cases) {
        const Result result = Run({"a.obj", target, "--ratio", "1"});
        EXPECT_EQ(result.status, 1) << target;
        EXPECT_EQ(result.output, "") << target;
        EXPECT_THAT(result.errors, AllOf(HasSubstr(reason), MatchesRegex("ombrevax: [^\n]*\n"))) << target;
    }
}

TEST_F(ProgramTest, LeavesAloneWhatIsFrozen) {
    // The first field has 36 points, so the hill starts at 37. Both lie at the same places, which
    // is why the runs below warn of a shared open edge.
    folder.Write("two.obj", MakeField(5, "tower") + MakeField(5, "hill", 37));
    const auto countFaces = [&](const std::string& object) {
        const std::string text = folder.Read("small.obj");
        // The faces counted are those between the heading of one object and that of the other. If
        // the object is the last, end is npos, and the loop stops as soon as find returns npos as
        // well.
        const size_t start = text.find(" " + object + "\n"),
                     end = text.find(object == "hill" ? " tower\n" : " hill\n", start);
        int count = 0;
        for (size_t at = start; (at = text.find("\nf ", at)) < end; ++at) ++count;
        return count;
    };
    const std::vector<std::string> cases[] = {{"--freeze", "tower"},
                                              {"--only", "hill"},
                                              {"--freeze", "tower", "--merge-flat"},
                                              {"--freeze", "tower", "--merge-points", "0.5"}};
    for (const auto& options : cases) { // as light as can be: little is left of the hill
        std::vector<std::string> command = {"two.obj", "small.obj", "--ratio", "0"};
        command.insert(command.end(), options.begin(), options.end());
        EXPECT_THAT(Run(command).errors, MatchesRegex("[^\n]*share an open edge[^\n]*\n"))
            << testing::PrintToString(options);
        EXPECT_EQ(countFaces("tower"), 50) << testing::PrintToString(options);
        EXPECT_LT(countFaces("hill"), 10) << testing::PrintToString(options);
    }
    EXPECT_THAT(Run({"two.obj", "small.obj", "--ratio", "0", "--freeze", "tower", "--freeze", "hill"}).errors,
                HasSubstr("two.obj: Everything is frozen"));
    EXPECT_EQ(countFaces("tower") + countFaces("hill"), 100);
    folder.Write("comma.obj", MakeField(5, "chair, left") + MakeField(5, "hill", 37));
    // A comma may part names or belong to one: "chair, left" is a single object, the second value
    // is a list of two.
    for (const char* frozen : {"chair, left", "hill,Default material"})
        EXPECT_EQ(Run({"comma.obj", "small.obj", "--ratio", "0", std::string("--freeze=") + frozen}).status, 0)
            << frozen;
    folder.Write("small.obj", "old");
    // -y would allow the replacement, but an unknown name has to stop the run before it writes.
    // Case counts, so Tower is not tower.
    const Result mistyped = Run({"two.obj", "small.obj", "--ratio", "0", "--freeze", "hill, Tower", "-y"});
    EXPECT_EQ(mistyped.status, 1);
    EXPECT_THAT(mistyped.errors, HasSubstr("called \"Tower\"; there are \"Default material\", \"hill\", \"tower\""));
    EXPECT_EQ(folder.Read("small.obj"), "old");
}

TEST_F(ProgramTest, FreezesMaterialsByTheNamesThatUsersKnow) {
    folder.Write("field.obj", "usemtl Glass\n" + MakeField(5));
    for (const char* model : {"field.ma", "field.skp"}) { // whose readers call it "GlassSG" and "Glass-0"
        ASSERT_EQ(Run({"field.obj", model, "--ratio", "1"}).status, 0) << model;
        // All faces have the material, so with it frozen even ratio 0 takes none of the 50.
        EXPECT_THAT(Run({model, "small.obj", "--ratio", "0", "--freeze", "Glass"}).output, HasSubstr("faces 50 -> 50,"))
            << model;
    }
}

TEST_F(ProgramTest, OnlyTheProgressiveRuleLeavesMoreThanTheShare) {
    // 800 + 32 = 832 faces, half of which is 416. The second field numbers its points from 21 × 21
    // + 1 = 442.
    folder.Write("two.obj", MakeField(20) + MakeField(4, "small", 21 * 21 + 1));
    const std::vector<std::string> command = {"two.obj", "out.obj", "--ratio", "0.5"};
    EXPECT_THAT(Run(command).output, ContainsRegex("832 -> 41[56],"));
    const auto runWith = [&](const char* option) {
        std::vector<std::string> longer = command;
        longer.push_back(option);
        return Run(longer);
    };
    EXPECT_THAT(runWith("--even").output, ContainsRegex("832 -> 41[456],"));
    const Result spared = runWith("--progressive");
    // 432 is 400, half of the large field, plus the 32 of the small one, which stays whole.
    EXPECT_THAT(spared.output, ContainsRegex("832 -> 43[12],"));
    EXPECT_THAT(spared.errors, HasSubstr("in place of 416, since small objects are spared"));
}

TEST_F(ProgramTest, CancelLeavesNoHalfWrittenFile) {
    folder.Write("result.stl", "old");
    const std::string pipe = (folder.Path() / "model.obj").native();
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    const pid_t process = Start({"model.obj", "result.stl", "--ratio", "0.5", "-y"});
    std::ofstream model(pipe); // waits until the program reads
    // The program has opened the model when the signal comes and gets all of it afterwards, so it
    // would have what it needs to finish; it must not.
    kill(process, SIGINT);
    model << MakeField(50);
    model.close();
    // The program has to end by the signal itself, not with an exit code, so that a calling shell
    // can see the interruption. The list of files shows that no temporary one remains.
    EXPECT_EQ(Wait(process).status, -SIGINT);
    EXPECT_EQ(folder.Read("result.stl"), "old");
    EXPECT_THAT(GetFiles(), ElementsAre("model.obj", "result.stl"));
}

TEST_F(ProgramTest, CancelEndsAlsoWorkThatDoesNotAnswer) {
    const std::string pipe = (folder.Path() / "model.obj").native();
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    const pid_t process = Start({"model.obj", "result.stl", "--ratio", "0.5"});
    // As long as model is open, a read of the pipe brings neither data nor an end. The cancel has
    // to work without the reading getting any further.
    const std::ofstream model(pipe); // nothing comes, and nothing ends
    kill(process, SIGINT);
    EXPECT_EQ(Wait(process).status, -SIGINT);
}

TEST_F(ProgramTest, ASecondCancelEndsItAtOnce) {
    const std::string pipe = (folder.Path() / "model.obj").native();
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    const pid_t process = Start({"model.obj", "result.stl", "--ratio", "0.5"});
    const std::ofstream model(pipe); // nothing comes, and nothing ends
    siginfo_t end = {};
    // Signals of one kind can merge while they are pending, so they are sent anew every 20 ms
    // until the process is over. WNOWAIT leaves it to be collected, so that Wait below still gets
    // its status.
    while (end.si_pid == 0 && kill(process, SIGINT) == 0) {
        usleep(20000);
        ASSERT_EQ(waitid(P_PID, id_t(process), &end, WEXITED | WNOHANG | WNOWAIT), 0);
    }
    EXPECT_EQ(Wait(process).status, -SIGINT);
}

TEST_F(ProgramTest, IgnoresWhatItWasStartedToIgnore) {
    const std::string pipe = (folder.Path() / "model.obj").native();
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    // An ignored signal stays ignored through fork and exec, so the child starts with SIGHUP off;
    // a handler of its own would undo that. The test takes its former setting back after the
    // start.
    const auto former = std::signal(SIGHUP, SIG_IGN); // as nohup does
    const pid_t process = Start({"model.obj", "result.stl", "--ratio", "0.5"});
    std::signal(SIGHUP, former);
    std::ofstream model(pipe);
    kill(process, SIGHUP);
    model << MakeField(50);
    model.close();
    EXPECT_EQ(Wait(process).status, 0);
}

}
