/*
 * Reads the input as a scene file in a folder that also holds an object file, so that a scene
 * naming "a.lwo" can find it. The object is saved once; "scene.lws" is written anew for each
 * input.
 */
#include "fuzz/formats/ReaderFuzz.h"
#include "tests/3dzor/scene/TinyScene.h"
#include "tests/TemporaryFolder.h"

namespace {

/// The folder of the scene, with the object "a.lwo", which has two layers.
struct CStage : TemporaryFolder {
    CStage() {
        const CRef<C3DScene> object(C3DScene::Create());
        AddNode(*object, L"Square", MakeSquare());
        AddNode(*object, L"Triangle", MakeMesh({{0, 0, 1}, {1, 0, 1}, {0, 1, 1}}, {{0, 1, 2}}));
        C3DIo io(CFileNameSpec(File("a.lwo"), "LIGT"_4cc), FILE_PARSER_SILENT);
        if (!io.Save(false, object.Get(), nullptr)) std::abort();
    }
};

}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    // The formats have to be registered before the stage is built, because its constructor saves
    // through C3DIo.
    static const CStage folder = (InitReaders(), CStage());
    return FuzzFile("LIGS"_4cc, folder.Write("scene.lws", {reinterpret_cast<const char*>(data), size}));
}
