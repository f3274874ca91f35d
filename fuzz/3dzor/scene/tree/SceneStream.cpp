/*
 * Loads the bytes as a serialized scene, copies it, converts the copy to global coordinates and
 * has each geometry object updated, asked for its normals and cleaned. A std::runtime_error while
 * loading counts the input as unread and returns -1.
 */
#include "3dzor/scene/tree/SceneWalks.h"
#include "fuzz/CountReading.h"

/// Reads a scene stream and uses what came in.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    CMemFile file(std::as_bytes(std::span(data, size)));
    CArchiveEx archive(&file, CArchive::load);
    const CRef<C3DScene> scene(new C3DScene);
    try {
        scene->Serialize(archive);
    } catch (const std::runtime_error&) {
        CountReading(false);
        return -1;
    }
    CountReading(true);
    const CRef<C3DScene> copy(scene->Copy());
    if (!copy) return 0;
    copy->ConvertToGlobalCoordinates();
    for (const auto& [node, object] : WalkGeometry(*copy)) {
        object->Update(copy.Get());
        object->GetPointNormalChannel();
        object->Clean();
    }
    return 0;
}
