#pragma once

#include "platform/core/WriterName.h"

#include <cstddef>
#include <string_view>

namespace stl {

// A binary file: 80 bytes of free text, the number of facets, then the facets.
constexpr size_t kTextSize = 80;
constexpr size_t kHeaderSize = 84;

// A facet, little-endian: three floats of the normal, three for each corner, 16 bits of colour.
constexpr size_t kFacetSize = 50;
constexpr size_t kCornersAt = 12;
constexpr size_t kColorAt = 48;

// Colours have 5 bits for each of red, green and blue, from the lowest bit on, and this one says that there is a
// colour.
constexpr unsigned kHasColor = 0x8000;

// Programs that have blue first announce no colours in the free text. Older files of ours don't do so either. Others
// mean by kHasColor that a facet has the colour which the text gives to the whole object.
constexpr std::string_view kOurName = "Created by " WRITER_NAME;
constexpr std::string_view kObjectColor = "COLOR="; // then red, green, blue and opacity
// Some programs take red for blue unless both stand there.
constexpr std::string_view kColorMark =
    " COLOR=\xFF\xFF\xFF\xFF,MATERIAL=\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF";

constexpr size_t kGrain = 8192; // facets for one core at a time

}
