#pragma once

#include "zortools/foundation/containers/ArchiveEx.h"

#include <initializer_list>
#include <span>
#include <stdexcept>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

/// Little-endian numbers and texts as they stand in a stream.
inline std::vector<std::byte> Bytes(std::initializer_list<std::variant<uint16_t, uint32_t, std::string_view>> parts) {
    std::vector<std::byte> bytes;
    const auto add = [&](std::span<const std::byte> raw) { bytes.insert(bytes.end(), raw.begin(), raw.end()); };
    for (const auto& part : parts) {
        if (const auto* text = std::get_if<std::string_view>(&part))
            add(std::as_bytes(std::span(*text)));
        else if (const auto* word = std::get_if<uint16_t>(&part))
            add(std::as_bytes(std::span(word, 1)));
        else
            add(std::as_bytes(std::span(&std::get<uint32_t>(part), 1)));
    }
    return bytes;
}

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
