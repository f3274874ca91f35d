#pragma once

#include "formats/formatpack/iff/IffChunks.h"
#include "platform/core/IffWriter.h"

#include <variant>

// The kinds of sub-chunks of an item.

/// A channel that is named by its index in the file's list.
using LxoScalar = std::variant<int, float, std::string_view>;
/// The same with the index of an envelope that moves it.
struct LxoAnimated {
    LxoScalar value;
    uint32_t envelope;
};
/// A channel that carries its name, and needs no place in the list.
struct LxoNamed {
    std::variant<int, float, std::string_view, IffBytes> value;
};
struct LxoText {
    std::string_view text;
};
struct LxoColor {
    IffVector rgb;
};
struct LxoVector {
    IffVector xyz;
};
struct LxoLink {
    uint32_t id;
    uint32_t index = 0;
};
struct LxoGradient {
    uint32_t envelope, flags;
    std::string_view first{}, second{};
};
struct LxoPackage {
    std::string_view bytes;
};
/// The entry's name is the first of its two texts.
struct LxoReference {
    uint32_t number;
    std::string_view second;
};
/// The entry's name is the item's unique one.
struct LxoUnique {};
/// Has no name.
struct LxoLayerLink {
    uint32_t index;
};

/// A row in the table of an item.
struct LxoEntry {
    std::string_view name;
    std::variant<int, float, std::string_view, LxoAnimated, LxoNamed, LxoText, LxoColor, LxoVector, LxoLink,
                 LxoGradient, LxoPackage, LxoReference, LxoUnique, LxoLayerLink>
        value;
    bool isWritten = true;
};
using LxoEntries = std::initializer_list<LxoEntry>;
