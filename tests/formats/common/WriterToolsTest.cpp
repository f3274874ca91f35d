#include "tests/formats/FormatTest.h"

using WriterTools = FormatTest;

TEST_F(WriterTools, SaysWhatTheFormatCannotHold) {
    const CRef<C3DScene> scene = Read(folder.Write("model.obj", "v 0 0 0\nv 1 0 0\nv 0 1 0\nvt 0 0\nvn 0 0 1\n"
                                                                "vn 0 0.6 0.8\nf 1/1/1 2/1/1 3/1/2\n"));
    ASSERT_TRUE(scene);
    const std::pair<const char*, const char*> cases[] = {
        {"model.obj", ""},
        {"model.ply", "The format can't hold specified normals"},
        {"model.stl", "The format can't hold texture coordinates, specified normals"},
    };
    for (const auto& [name, warning] : cases) {
        CSceneExportOptions options;
        C3DIo io(CFileNameSpec(folder.File(name), 0), FILE_PARSER_SILENT);
        ASSERT_TRUE(io.Save(false, scene.Get(), &options));
        EXPECT_EQ(ToUtf8(options.GetLogText(IoLogInfo::warning).Trim()), warning);
    }
}
