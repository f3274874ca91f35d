#pragma once

#include "3dzor/scene/3DZor.h"
#include "3dzor/scene/io/3DIo.h"
#include "3dzor/scene/objects/MeshCheck.h"
#include "3dzor/scene/tree/Scene.h"
#include "zortools/foundation/application/Application.h"

#include <cstdlib>
#include <sys/mman.h>
#include <unistd.h>

/// Reads the bytes as a file of that format, through the front end as every program does. Whatever they are, a scene
/// that comes out is sound.
inline int FuzzReader(unsigned fileClass, const uint8_t* data, size_t size) {
    static const int file = [] {
        SetUserPreferencesPath(L"/nonexistent/");
        Init3DZor(0);
        return memfd_create("model", 0);
    }();
    if (ftruncate(file, 0) != 0 || pwrite(file, data, size, 0) != ssize_t(size)) std::abort();
    const CString path = FromUtf8("/proc/self/fd/" + std::to_string(file));
    C3DIo io(CFileNameSpec(path, fileClass), FILE_PARSER_LOADING | FILE_PARSER_SILENT);
    const CRef<C3DScene> scene(io.Read(false, nullptr));
    if (!scene) return 0;
    C3DGeomObject* object = nullptr;
    for (C3DNodePos pos = scene->GetFirstNode(OBJECT_GEOMETRY); pos;) {
        scene->GetNextNode(object, pos);
        if (RepairMesh(*object) != CMeshRepairs{}) std::abort();
    }
    return 0;
}
