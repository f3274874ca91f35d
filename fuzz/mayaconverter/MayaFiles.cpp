#include "mayaconverter/conversion/MayaFiles.h"

#include "3dzor/scene/objects/MeshCheck.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "fuzz/CountReading.h"
#include "zortools/foundation/application/Application.h"

#include <sys/mman.h>
#include <unistd.h>

/// Text and binary files, without the bridge in between. A scene that comes out is sound, and can update its file.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const int file = (SetUserPreferencesPath(L"/nonexistent/"), memfd_create("scene", 0));
    if (ftruncate(file, 0) != 0 || pwrite(file, data, size, 0) != ssize_t(size)) std::abort();
    const CString path = FromUtf8("/proc/self/fd/" + std::to_string(file));
    CIoOptions log(true);
    const CRef<C3DScene> scene(ReadMayaFile(path, log));
    if (!CountReading(bool(scene))) return -1;
    for (const auto& [node, object] : WalkGeometry(*scene))
        if (RepairMesh(*object) != CMeshRepairs{}) std::abort();
    UpdateMayaFile(L"/dev/null", path, *scene, log);
    return 0;
}
