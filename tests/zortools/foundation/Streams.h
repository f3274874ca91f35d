#pragma once

#include "zortools/foundation/ArchiveEx.h"

#include <span>
#include <stdexcept>
#include <utility>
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

/// Loads the stream with each of its bytes changed, which may fail and must return.
template <class T> void LoadDamaged(std::vector<std::byte> bytes) {
    for (std::byte& byte : bytes) {
        const std::byte sound = std::exchange(byte, byte ^ std::byte(0xFF));
        try {
            T object;
            Load(object, bytes);
        } catch (const std::runtime_error&) {
        }
        byte = sound;
    }
}
