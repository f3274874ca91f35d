/*
 * Packs small texts into .kmz archives, has them read as scenes and checks what comes out.
 * CModelIo is registered for .dae while a KmzIo lives, so the archive reader hands it the models
 * and the text of an entry shows up as a node name. The tests call MakeArchive, then Read, and
 * look at the scene, at result or at importLog.
 */
#include "tests/3dzor/scene/TinyScene.h"
#include "tests/formats/FormatTest.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/files/IoFile.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/filetypes/Zip.h"

namespace {

/// Stands for the plug-in that reads the models: the file's text becomes the name of a square.
class CModelIo : public C3DParser {
public:
    using C3DParser::C3DParser;
    C3DScene* Read(const CString& fileName, CSceneImportOptions&) override {
        IoFile file;
        file.OpenFile(fileName, true);
        C3DScene* scene = C3DScene::Create();
        AddNode(*scene, FromUtf8(file.GetText()).c_str(), MakeSquare());
        return scene;
    }
};

int CreateModelIo(IoPluginMode mode, void* data) {
    auto& request = *static_cast<IoParserRequest*>(data);
    if (mode == IO_PLUGIN_CREATE) request.parser = new CModelIo(*request.io);
    return 1;
}

class KmzIo : public FormatTest {
protected:
    KmzIo() { Register(FILE_BY_PLUGIN); }
    // The registration outlives the fixture, so it has to be taken back here or later tests would
    // meet this reader.
    ~KmzIo() override { Register(FILE_BY_NOBODY); }
    static void Register(unsigned loader) {
        const bool isRead = loader != FILE_BY_NOBODY;
        fileRegisterFile({L"Models", L".dae", "TDAE"_4cc, FILE_3D | (isRead ? unsigned(FILE_READABLE) : 0u), loader,
                          FILE_BY_NOBODY, isRead ? CreateModelIo : nullptr});
    }

    CString MakeArchive(std::initializer_list<std::pair<const wchar_t*, const char*>> files) {
        const CString path = folder.File("model.kmz");
        CZip zip;
        zip.Open(path, CZip::CREATE);
        int number = 0;
        // The files on disk are called 0, 1 and so on, so an entry name such as ../outside.dae is
        // never used as a path in the folder.
        for (const auto& [name, text] : files) zip.AddNewFile(folder.Write(std::to_string(number++), text), name);
        zip.Close();
        return path;
    }
};

}

TEST_F(KmzIo, ReadsModelsAndFindsTheirTextures) {
    // The first and third href differ in case, slashes and a leading space, yet both mean
    // Models/a.dae, which must appear once. The missing gone.dae is skipped without failing the
    // rest.
    CRef<C3DScene> scene = Read(MakeArchive({
        {L"doc.kml", "<kml><Href> Models\\A.dae</Href><href>models/b&amp;b.dae\n</href><href>models/A.dae</href>"
                     "<href>gone.dae</href><Alias><targetHref>pictures/new.jpg</targetHref>"
                     "<sourceHref>../old.jpg</sourceHref></Alias></kml>"},
        {L"Models/a.dae", "First"},
        {L"Models/b&b.dae", "Second"},
        {L"Models/wood.jpg", "wood"},
        {L"pictures/new.jpg", "new"},
    }));
    ASSERT_TRUE(scene);
    EXPECT_EQ(Outline(*scene), "First Second");
    CStringArray folders;
    ASSERT_EQ(scene->GetTexturePaths(folders, false), 2);
    EXPECT_TRUE(fileExists(folders[0] + L"wood.jpg"));
    // The alias maps ../old.jpg to pictures/new.jpg, so the picture must be found under its old
    // name.
    EXPECT_TRUE(fileExists(folders[1] + L"old.jpg"));
    scene = {};
    EXPECT_FALSE(fileExists(folders[1])) << "goes with the scene";
}

TEST_F(KmzIo, StaysWithinTheArchive) {
    const CString outside = folder.Write("outside.dae", "Secret");
    const std::string document = "<href>" + ToUtf8(outside) + "</href><href>../outside.dae</href>";
    // The archive has an entry with the very name ../outside.dae, and it still must neither be
    // read nor be unpacked over the file outside.
    EXPECT_FALSE(Read(MakeArchive({{L"doc.kml", document.c_str()}, {L"../outside.dae", "Evil"}})));
    EXPECT_EQ(result, IO_CANNOT_OPEN);
    EXPECT_EQ(folder.Read("outside.dae"), "Secret");
}

TEST_F(KmzIo, SaysWhyThereIsNoModel) {
    const CString noDocument = MakeArchive({{L"a.dae", "A"}});
    EXPECT_FALSE(Read(noDocument));
    EXPECT_EQ(result, IO_BAD_FORMAT);
    EXPECT_FALSE(Read(MakeArchive({{L"doc.kml", "<href>a.png</href>"}})));
    EXPECT_EQ(result, IO_NO_INFORMATION);
    // This has to come last: without a reader for .dae even a good archive fails, and the log then
    // names the model.
    Register(FILE_BY_NOBODY);
    EXPECT_FALSE(Read(MakeArchive({{L"doc.kml", "<href>a.dae</href>"}, {L"a.dae", "A"}})));
    EXPECT_EQ(result, IO_CUSTOM_TEXT);
    EXPECT_NE(importLog.GetLogText(IoLogInfo::error).Find(L"a.dae: "), -1);
}
