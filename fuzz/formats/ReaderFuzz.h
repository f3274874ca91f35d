#pragma once

#include "3dzor/scene/3DZor.h"
#include "3dzor/scene/io/3DIo.h"
#include "3dzor/scene/objects/MeshCheck.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "platform/core/SafeFile.h"
#include "zortools/foundation/application/Application.h"

#include <cstdlib>
#include <iostream>
#include <sys/mman.h>
#include <unistd.h>

/// Tells at the end of a run how many inputs became scenes: where none did, the reader itself has seen no test.
struct CFuzzCount {
    ~CFuzzCount() { std::cerr << scenes << " of " << inputs << " inputs became scenes\n"; }
    uint64_t inputs = 0, scenes = 0;
};

/// Reads the bytes as a file of that format, through the front end as every program does. Whatever they are, a scene
/// that comes out is sound.
inline int FuzzReader(unsigned fileClass, const uint8_t* data, size_t size) {
    static const int file = [] {
        SetUserPreferencesPath(L"/nonexistent/");
        Init3DZor(0);
        return memfd_create("model", 0);
    }();
    static CFuzzCount count;
    count.inputs++;
    if (ftruncate(file, 0) != 0 || pwrite(file, data, size, 0) != ssize_t(size)) std::abort();
    const std::string name = "/proc/self/fd/" + std::to_string(file);
    if (::access(FollowLinks(name).c_str(), R_OK) != 0) std::abort(); // a reader would find nothing there
    const CString path = FromUtf8(name);
    C3DIo io(CFileNameSpec(path, fileClass), FILE_PARSER_LOADING | FILE_PARSER_SILENT);
    const CRef<C3DScene> scene(io.Read(false, nullptr));
    if (!scene) return 0;
    count.scenes++;
    for (const auto& [node, object] : WalkGeometry(*scene))
        if (RepairMesh(*object) != CMeshRepairs{}) std::abort();
    return 0;
}
