#pragma once

#include "formats/formatpack/lightwave/LwoObject.h"

// The bodies of chunks that tell how an object looks. Each adds to the object, and fails the reader when it is damaged.

void ReadLwoSurface(CByteReader& in, LwoObject& object);
/// A surface of the old form, which names its images itself.
void ReadLwobSurface(CByteReader& in, LwoObject& object);
void ReadLwoClip(CByteReader& in, LwoObject& object);
