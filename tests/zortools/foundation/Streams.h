#pragma once

#include "zortools/foundation/ArchiveEx.h"

#include <span>
#include <vector>

/// The stream of an object, and back.
template <class T> std::vector<std::byte> Stored(T& object) {
    CMemFile file;
    CArchiveEx archive(&file, CArchive::store);
    object.Serialize(archive);
    archive.Close();
    return {file.GetBytes().begin(), file.GetBytes().end()};
}

template <class T> void Load(T& object, std::span<const std::byte> bytes) {
    CMemFile file(bytes);
    CArchiveEx archive(&file, CArchive::load);
    object.Serialize(archive);
}
