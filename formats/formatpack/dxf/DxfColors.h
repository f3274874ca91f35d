#pragma once

#include "zortools/foundation/graphics/RGBColor.h"

/// Marks a number whose low 24 bits are red, green and blue; others count the colours of the drawing program.
constexpr unsigned kDxfTrueColor = 0x1000000;

CRGBColor GetDxfColor(unsigned number);
/// The nearest of the counted colours.
unsigned FindDxfColor(const CRGBColor& color);
