/*
 * Drives C3DIo through reading and saving with parsers whose behaviour each test supplies. The
 * fixture registers two formats for one extension; C3DIo has CreateTestParser make a CTestParser,
 * which passes the call on to the functions in that format's entry of g_formats. A test fills the
 * entries first, then runs a reader or writer and checks the scene, the error code, the log and
 * the options. Since both formats claim the same file, the tests can also see when the second is
 * asked after the first.
 */
#include "3dzor/scene/io/3DIo.h"
#include "platform/core/Exceptions.h"
#include "tests/3dzor/scene/TinyScene.h"
#include "tests/TemporaryFolder.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/threads/Progress.h"
#include "zortools/foundation/threads/ThreadMarks.h"

#include <gtest/gtest.h>

#include <map>

namespace {

constexpr unsigned kSilentRead = FILE_PARSER_LOADING | FILE_PARSER_SILENT;

/// What the parser of a format does in a test.
struct Format {
    // An empty std::function throws std::bad_function_call when called, so a test sets read or
    // save for each format that will be asked. Only prepare may stay empty.
    std::function<C3DScene*(CFileIo&, CSceneImportOptions&)> read;
    std::function<bool(CFileIo&, C3DScene*, CSceneExportOptions&)> save;
    unsigned forcedImport = 0, defaultImport = 0;
    std::function<void(CSceneExportOptions&)> prepare;
    std::vector<void*> released; // parser data
};
// The references in the fixture and in the parsers stay valid because a std::map doesn't move its
// elements when others are added.
std::map<unsigned, Format> g_formats;

class CTestParser : public C3DParser {
public:
    CTestParser(CFileIo& io, Format& format) : C3DParser(io), m_format(format) {}

    void LoadDefaultOptions(CSceneImportOptions& options) override {
        options.m_forcedFlags = m_format.forcedImport;
        options.m_defaultFlags = m_format.defaultImport;
    }
    C3DScene* Read(const CString&, CSceneImportOptions& options) override { return m_format.read(GetIoMgr(), options); }
    void SaveDefaultOptions(CSceneExportOptions& options) override {
        if (m_format.prepare) m_format.prepare(options);
    }
    bool Save(const CString&, C3DScene* scene, CSceneExportOptions& options) override {
        return m_format.save(GetIoMgr(), scene, options);
    }

    bool ReleaseParser(bool, void* data) override {
        m_format.released.push_back(data);
        return true;
    }

private:
    // A reference, so a parser follows what the test puts into the format after registering it.
    Format& m_format;
};

int CreateTestParser(IoPluginMode, void* data) {
    auto& request = *static_cast<IoParserRequest*>(data);
    // The new parser is handed over in the request. A file class without an entry makes at()
    // throw.
    request.parser = new CTestParser(*request.io, g_formats.at(request.fileClass));
    return 1;
}

// The caller takes over the returned scene, through a CRef or by returning it from a read
// function.
C3DScene* MakeScene(C3DBaseObject* object) {
    C3DScene* scene = C3DScene::Create();
    AddNode(*scene, L"Thing", object);
    return scene;
}

std::string LogText(const CIoOptions& options) { return ToUtf8(options.GetLogText(255)); }

/// Two formats share the extension ".tst"; the first is asked first.
class C3DIoTest : public testing::Test {
protected:
    C3DIoTest() {
        // Options that a test stores land in its own temporary folder and not in the user's
        // preferences.
        SetUserPreferencesPath(folder.File(""));
        for (const unsigned fileClass : {kFirst, kSecond}) {
            // Empties what an earlier test left. The entry itself stays in place, so the
            // references first and second, bound before this body runs, remain good.
            g_formats[fileClass] = {};
            // The order of the loop is the order in which the formats are asked.
            Register(fileClass, FILE_READABLE | FILE_WRITABLE);
        }
        file = folder.Write("model.tst", "content");
    }
    // The registrations are global and would otherwise add up from test to test.
    ~C3DIoTest() override { fileReleaseRegisteredFiles(); }

    static void Register(unsigned fileClass, unsigned ability) {
        CFileExt type{L"Test files",  L".tst",        fileClass,       FILE_3D | ability,
                      FILE_BY_PLUGIN, FILE_BY_PLUGIN, CreateTestParser};
        fileRegisterFile(type);
    }

    static constexpr unsigned kFirst = "TST1"_4cc, kSecond = "TST2"_4cc;
    Format& first = g_formats[kFirst];
    Format& second = g_formats[kSecond];
    TemporaryFolder folder;
    CString file;
};

}

TEST_F(C3DIoTest, AFileGoesThroughReadCheckPrepareAndWrite) {
    first.read = [](CFileIo&, CSceneImportOptions&) {
        // The points are numbered 0 to 3, so the second face refers to a corner 9 that doesn't
        // exist. Reading drops it and keeps the quad.
        return MakeScene(MakeMesh({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, {{0, 1, 2, 3}, {0, 1, 9}}));
    };
    CSceneImportOptions import;
    C3DIo reader(CFileNameSpec(file, 0), kSilentRead);
    const CRef<C3DScene> scene(reader.Read(false, &import));
    ASSERT_TRUE(scene);
    EXPECT_EQ(reader.GetIoError(), IO_SUCCESS);
    EXPECT_EQ(scene->GetFilename().GetFileName(), file);
    EXPECT_EQ(scene->GetFaceNbr(), 1) << "the face with a missing corner is gone";
    EXPECT_NE(LogText(import).find("Thing: 1 faces"), std::string::npos) << LogText(import);

    int written = 0;
    // The format forces triangles although the caller didn't ask for them: the one quad reaches
    // the parser as two faces, while the caller's scene keeps its one.
    first.prepare = [](CSceneExportOptions& options) { options.m_forcedFlags = EXPORT_TRIANGULATE; };
    first.save = [&](CFileIo&, C3DScene* prepared, CSceneExportOptions& options) {
        written = int(prepared->GetFaceNbr());
        return true;
    };
    const CString target = folder.File("copy.tst");
    CSceneExportOptions output;
    C3DIo writer(CFileNameSpec(target, 0), FILE_PARSER_SILENT);
    EXPECT_TRUE(writer.Save(false, scene.Get(), &output));
    EXPECT_EQ(written, 2);
    EXPECT_EQ(scene->GetFaceNbr(), 1) << "the writer's triangles are its own";
    // A successful save gives the scene the name of the file it was saved to.
    EXPECT_EQ(scene->GetFilename().GetFileName(), target);
    EXPECT_EQ(output.m_exportCopy, nullptr);
    EXPECT_NE(LogText(output).find("Triangulating object Thing"), std::string::npos) << LogText(output);
}

TEST_F(C3DIoTest, TheNextReaderTakesOver) {
    const struct {
        const char* name;
        std::function<C3DScene*(CFileIo&, CSceneImportOptions&)> read;
    } failures[] = {
        {"null", [](CFileIo&, CSceneImportOptions&) { return nullptr; }},
        {"code",
         [](CFileIo& io, CSceneImportOptions& options) {
             io.SetIoError(IO_BAD_FORMAT, &options);
             return nullptr;
         }},
        {"exception", [](CFileIo&, CSceneImportOptions&) -> C3DScene* { throw std::runtime_error("broken"); }},
        {"nothing to show", [](CFileIo&, CSceneImportOptions&) { return MakeScene(new C3DCamera); }},
    };
    for (const auto& failure : failures) {
        first.read = failure.read;
        // Must be taken back when the first reader fails, so that the second sees just the
        // caller's own flag.
        first.forcedImport = IMPORT_TRIANGULATE;
        second.read = [](CFileIo&, CSceneImportOptions& options) {
            EXPECT_EQ(options.m_flags, IMPORT_UNIFY_NORMALS) << "the first reader's wishes are gone";
            return MakeScene(MakeSquare());
        };
        CSceneImportOptions options(IMPORT_UNIFY_NORMALS);
        C3DIo io(CFileNameSpec(file, 0), kSilentRead);
        const CRef<C3DScene> scene(io.Read(false, &options));
        EXPECT_TRUE(scene) << failure.name;
        EXPECT_EQ(io.GetIoError(), IO_SUCCESS) << failure.name;
        // What the failed reader logged is dropped as well once another reader succeeds.
        EXPECT_EQ(LogText(options), "") << failure.name;
    }
}

TEST_F(C3DIoTest, EachFailedReadHasItsCode) {
    using Read = std::function<C3DScene*(CFileIo&, CSceneImportOptions&)>;
    // Makes a read function that throws a copy of the given value, whatever its type. An int
    // serves to reach the handling of things that aren't exceptions.
    const auto throws = [](auto error) -> Read {
        return [=](CFileIo&, CSceneImportOptions&) -> C3DScene* { throw error; };
    };
    const struct {
        const char* name;
        Read read;
        int code;
    } cases[] = {
        {"null without a code", [](CFileIo&, CSceneImportOptions&) { return nullptr; }, 0},
        {"damaged", throws(CArchiveException(CArchiveException::endOfFile)), IO_BAD_FORMAT},
        {"memory", throws(std::bad_alloc()), IO_NO_MEMORY},
        {"forbidden", throws(CFileException(CFileException::accessDenied)), IO_ACCESS_REFUSED},
        {"anything else", throws(std::logic_error("?")), IO_EXCEPTION},
        {"what is no exception", throws(0), IO_EXCEPTION},
        {"only a camera", [](CFileIo&, CSceneImportOptions&) { return MakeScene(new C3DCamera); }, IO_NO_INFORMATION},
        {"only bad faces",
         [](CFileIo&, CSceneImportOptions&) {
             // With a single point, corners 1 and 2 are missing. The only face is dropped and
             // nothing remains to show.
             return MakeScene(MakeMesh({{0, 0, 0}}, {{0, 1, 2}}));
         },
         IO_NO_INFORMATION},
    };
    for (const auto& c : cases) {
        // Both formats fail in the same way, so neither can take over from the other.
        first.read = second.read = c.read;
        CSceneImportOptions options;
        C3DIo io(CFileNameSpec(file, 0), kSilentRead);
        EXPECT_EQ(io.Read(false, &options), nullptr) << c.name;
        EXPECT_EQ(int(io.GetIoError()), c.code) << c.name;
        // Holds for the first case too: even where the code stays 0, the log says something.
        EXPECT_FALSE(options.GetLog().empty()) << c.name;
    }

    // Registers the formats anew with one ability each. second.read still holds the last case,
    // which would end in IO_NO_INFORMATION, so IO_BAD_FORMAT shows that it had no influence.
    fileReleaseRegisteredFiles();
    Register(kFirst, FILE_READABLE);
    Register(kSecond, FILE_WRITABLE);
    first.read = throws(CArchiveException(CArchiveException::endOfFile));
    C3DIo damaged(CFileNameSpec(file, 0), kSilentRead);
    EXPECT_EQ(damaged.Read(false, nullptr), nullptr);
    EXPECT_EQ(damaged.GetIoError(), IO_BAD_FORMAT) << "a format that is only written has no say";

    C3DIo missing(CFileNameSpec(folder.File("none.tst"), 0), kSilentRead);
    EXPECT_EQ(missing.Read(false, nullptr), nullptr);
    EXPECT_EQ(missing.GetIoError(), IO_CANNOT_OPEN);
    // The file exists, but no format is registered for its extension. That is told apart from a
    // file that is missing.
    C3DIo unknown(CFileNameSpec(folder.Write("model.what", "?"), 0), kSilentRead);
    EXPECT_EQ(unknown.Read(false, nullptr), nullptr);
    EXPECT_EQ(unknown.GetIoError(), IO_UNKNOWN_TYPE);
}

TEST_F(C3DIoTest, ACancelledReadIsNotTriedInAnotherWay) {
    first.read = [](CFileIo& io, CSceneImportOptions& options) {
        io.SetIoError(IO_CANCELLED, &options);
        return nullptr;
    };
    // Would succeed if it were asked, so the null result proves that the cancellation ended the
    // search.
    second.read = [](CFileIo&, CSceneImportOptions&) { return MakeScene(MakeSquare()); };
    C3DIo io(CFileNameSpec(file, 0), kSilentRead);
    EXPECT_EQ(io.Read(false, nullptr), nullptr);
    EXPECT_EQ(io.GetIoError(), IO_CANCELLED);
}

TEST_F(C3DIoTest, MergingAfterAReadIsSeenAndCanBeCancelled) {
    // Gives C3DIo merging to do after the parser has returned; the read function below reports no
    // progress of its own.
    first.forcedImport = IMPORT_WELD;
    struct CWatch {
        int positions = 0;
        bool cancels = false;
    } watch;
    const CPushedProgress progress(
        [](uint32_t message, const ProcessProgressInfo&, void* data) {
            auto& [positions, cancels] = *static_cast<CWatch*>(data);
            positions += (message & progressPosition) != 0;
            return cancels;
        },
        &watch);
    for (const auto& [isWatchCancelling, isThreadCancelled] : {std::pair{false, false}, {true, false}, {false, true}}) {
        watch = {0, isWatchCancelling};
        first.read = [&](CFileIo&, CSceneImportOptions&) {
            // Set within the read function, so the cancellation is first there when the parser is
            // done and the merging is still to come.
            SetCancelThread(isThreadCancelled);
            return MakeScene(MakeMesh({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}, {{0, 1, 2}}));
        };
        C3DIo reader(CFileNameSpec(file, 0), kSilentRead);
        const CRef<C3DScene> scene(reader.Read(false, nullptr));
        // The mark belongs to the thread and would also cancel the next round.
        SetCancelThread(false);
        EXPECT_GT(watch.positions, 0);
        EXPECT_EQ(bool(scene), !isWatchCancelling && !isThreadCancelled);
        EXPECT_EQ(reader.GetIoError(), scene ? IO_SUCCESS : IO_CANCELLED);
    }
}

TEST_F(C3DIoTest, EachFailedSaveHasItsCodeAndLeavesTheScene) {
    // Runs a save that must fail, and checks that it left no trace: no copy in the options, no
    // file name on the scene, and still the two triangles of MakeSquare.
    const auto save = [&](C3DScene& scene, std::string& log) {
        CSceneExportOptions options;
        C3DIo io(CFileNameSpec(file, 0), FILE_PARSER_SILENT);
        EXPECT_FALSE(io.Save(false, &scene, &options));
        EXPECT_EQ(options.m_exportCopy, nullptr);
        EXPECT_TRUE(scene.GetFilename().GetFileName().IsEmpty());
        EXPECT_EQ(scene.GetFaceNbr(), 2);
        log = LogText(options);
        return int(io.GetIoError());
    };
    const CRef<C3DScene> scene(MakeScene(MakeSquare()));
    std::string log;

    first.save = [](CFileIo&, C3DScene*, CSceneExportOptions&) { return false; };
    // A parser that returns false without setting a code leaves the code at 0.
    EXPECT_EQ(save(*scene, log), 0);
    first.save = [](CFileIo&, C3DScene*, CSceneExportOptions&) -> bool {
        throw CFileException(CFileException::diskFull);
    };
    EXPECT_EQ(save(*scene, log), IO_DISK_FULL);
    // Two triangles exceed a limit of one. The save function that throws for a full disk is still
    // set, so the different code shows that the limit is checked before it is called.
    first.prepare = [](CSceneExportOptions& options) { options.m_maxFaces = 1; };
    EXPECT_EQ(save(*scene, log), IO_WRONG_OPTIONS);
    EXPECT_NE(log.find("limited to 1 faces"), std::string::npos) << log;
    // Replaces the function above and with it the limit. Without polygons the scene is empty,
    // which is told by a code of its own.
    first.prepare = [](CSceneExportOptions& options) { options.m_forcedFlags = EXPORT_REMOVE_POLYGONS; };
    EXPECT_EQ(save(*scene, log), IO_NOTHING_TO_SAVE);
    EXPECT_NE(log.find("Removing object Thing"), std::string::npos) << log;

    C3DIo withoutScene(CFileNameSpec(file, 0), FILE_PARSER_SILENT);
    EXPECT_FALSE(withoutScene.Save(false, nullptr, nullptr));
    EXPECT_EQ(withoutScene.GetIoError(), IO_NOTHING_TO_SAVE);
}

TEST_F(C3DIoTest, OnlyAFormatThatIsWrittenIsAskedToWrite) {
    fileUnregisterFile(file, FILE_WRITABLE); // of the first format
    second.save = [](CFileIo&, C3DScene*, CSceneExportOptions&) { return true; };
    const CRef<C3DScene> scene(MakeScene(MakeSquare()));
    // The save function of the first format is empty and would throw, so success means that the
    // second was asked directly.
    EXPECT_TRUE(C3DIo(CFileNameSpec(file, 0), FILE_PARSER_SILENT).Save(false, scene.Get(), nullptr));
    // A file class in the name is a choice, where 0 lets C3DIo go by the extension.
    C3DIo choice(CFileNameSpec(file, kFirst), FILE_PARSER_SILENT);
    EXPECT_FALSE(choice.Save(false, scene.Get(), nullptr)) << "a format that was chosen is not replaced";
    EXPECT_EQ(choice.GetIoError(), IO_UNKNOWN_TYPE);
}

TEST_F(C3DIoTest, ProposedOptionsYieldToStoredOnes) {
    first.forcedImport = IMPORT_WELD;
    first.defaultImport = IMPORT_TRIANGULATE;
    unsigned flags = 0;
    first.read = [&](CFileIo&, CSceneImportOptions& options) {
        flags = options.m_flags;
        return MakeScene(MakeSquare());
    };
    const auto read = [&](bool withDialog) {
        C3DIo io(CFileNameSpec(file, 0), FILE_PARSER_LOADING);
        DeleteMe(io.Read(withDialog, nullptr));
        return flags;
    };
    // Nothing is stored yet, so the parser's default flags join its forced ones.
    EXPECT_EQ(read(false), IMPORT_WELD | IMPORT_TRIANGULATE);

    CSceneImportOptions chosen(IMPORT_UNIFY_NORMALS | IMPORT_WELD);
    // From here on stored options exist for the first format, and the parser's defaults no longer
    // apply: IMPORT_TRIANGULATE is missing from both results below. The stored
    // IMPORT_UNIFY_NORMALS counts only when the dialog is asked for, and the forced IMPORT_WELD in
    // both cases.
    C3DIo(CFileNameSpec(file, 0), FILE_PARSER_LOADING).SaveIoParameters(true, chosen.SaveToData(), kFirst);
    EXPECT_EQ(read(false), IMPORT_WELD) << "without its dialog a format reads as its parser wants";
    EXPECT_EQ(read(true), IMPORT_WELD | IMPORT_UNIFY_NORMALS);
}

TEST_F(C3DIoTest, OptionsServeOneFileAfterAnother) {
    std::vector<unsigned> seen;
    first.forcedImport = IMPORT_TRIANGULATE;
    first.read = second.read = [&](CFileIo&, CSceneImportOptions& options) {
        seen.push_back(options.m_flags);
        options.AddLogInfo(IoLogInfo::warning, L"lost");
        return MakeScene(MakeSquare());
    };
    CSceneImportOptions import(IMPORT_UNIFY_NORMALS);
    CRef<C3DScene> scene;
    for (const unsigned format : {kFirst, kSecond})
        scene = CRef(C3DIo(CFileNameSpec(file, format), kSilentRead).Read(false, &import));
    // The flag that the first format forces must not stay in the shared options when the second
    // one reads.
    EXPECT_EQ(seen, (std::vector<unsigned>{IMPORT_UNIFY_NORMALS | IMPORT_TRIANGULATE, IMPORT_UNIFY_NORMALS}));
    // Both reads add a line, but the log starts empty each time and holds just the last.
    EXPECT_EQ(LogText(import), "lost\n");

    first.prepare = [](CSceneExportOptions& options) {
        options.m_forcedFlags = EXPORT_REMOVE_UV;
        options.m_swap = 0x44;
        // The square has two faces, so this limit lets it pass. It is there to see whether it
        // reaches the second format.
        options.m_maxFaces = 3;
    };
    first.save = [](CFileIo&, C3DScene*, CSceneExportOptions& options) {
        options.AddLogInfo(IoLogInfo::warning, L"lost");
        return true;
    };
    second.save = [](CFileIo&, C3DScene*, CSceneExportOptions& options) {
        // The second format has no prepare function, so it must find the caller's flags and the
        // initial values of the other options.
        EXPECT_EQ(options.m_flags, EXPORT_HIDDEN_OBJECTS);
        EXPECT_EQ(options.m_swap, 0);
        EXPECT_EQ(options.m_maxFaces, -1);
        return true;
    };
    CSceneExportOptions output(EXPORT_HIDDEN_OBJECTS);
    for (const unsigned format : {kFirst, kSecond})
        EXPECT_TRUE(C3DIo(CFileNameSpec(file, format), FILE_PARSER_SILENT).Save(false, scene.Get(), &output));
    // The warning came from the first writer; the second logged none.
    EXPECT_EQ(LogText(output).find("lost"), std::string::npos);
}

TEST_F(C3DIoTest, ParserDataGoesBackToItsParserWithTheLastScene) {
    int data = 0;
    unsigned parserClass = 0;
    CRef<C3DScene> scene(MakeScene(MakeSquare()));
    // The pointer is only compared here. ReleaseParser of the test parser notes it and frees
    // nothing, so a local variable will do.
    scene->SetParserData(true, kFirst, &data);
    CRef<C3DScene> copy(scene->Copy());
    // The copy shares the data, so the end of the first scene must not release it yet. The parser
    // gets it back once, when the copy goes too.
    scene = {};
    EXPECT_EQ(copy->GetParserData(parserClass), &data);
    EXPECT_EQ(parserClass, kFirst);
    EXPECT_TRUE(first.released.empty());
    copy = {};
    EXPECT_EQ(first.released, std::vector<void*>{&data});

    scene = CRef(MakeScene(MakeSquare()));
    scene->SetParserData(true, kFirst, &data);
    // The second argument detaches the data from the scene. The caller now owns it, and the
    // scene's end adds nothing to the one release above.
    EXPECT_EQ(scene->GetParserData(parserClass, true), &data);
    scene = {};
    EXPECT_EQ(first.released.size(), 1u) << "whoever detached the data has it";
}
