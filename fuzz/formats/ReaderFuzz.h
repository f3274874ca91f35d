#pragma once

#include "3dzor/scene/3DZor.h"
#include "3dzor/scene/io/3DIo.h"
#include "3dzor/scene/objects/MeshCheck.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "fuzz/CountReading.h"
#include "platform/core/SafeFile.h"
#include "zortools/foundation/application/Application.h"

#include <cstdlib>
#include <sys/mman.h>
#include <unistd.h>

/// Registers the formats.
inline void InitReaders() {
    setenv("TMPDIR", "/dev/shm", 0); // for the targets that need a folder
    SetUserPreferencesPath(L"/nonexistent/");
    Init3DZor(0);
}

/// Reads a file of that format through the front end, as every program does. A scene that comes out is sound.
inline int FuzzFile(unsigned fileClass, const CString& path) {
    C3DIo io(CFileNameSpec(path, fileClass), FILE_PARSER_LOADING | FILE_PARSER_SILENT);
    const CRef<C3DScene> scene(io.Read(false, nullptr));
    if (!CountReading(bool(scene))) return -1;
    for (const auto& [node, object] : WalkGeometry(*scene))
        if (RepairMesh(*object) != CMeshRepairs{}) std::abort();
    return 0;
}

/// Reads the bytes as a file of that format.
inline int FuzzReader(unsigned fileClass, const uint8_t* data, size_t size) {
    static const int file = (InitReaders(), memfd_create("model", 0));
    if (ftruncate(file, 0) != 0 || pwrite(file, data, size, 0) != ssize_t(size)) std::abort();
    const std::string name = "/proc/self/fd/" + std::to_string(file);
    if (::access(FollowLinks(name).c_str(), R_OK) != 0) std::abort(); // a reader would find nothing there
    return FuzzFile(fileClass, FromUtf8(name));
}
