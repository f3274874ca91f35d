#pragma once

#include "formats/formatpack/modo/chunks/LxoReader.h"

class LxoWriter;
struct LXtMaterial;

/// Copies the shader tree in the material's preset file below the writer's renderer, with new ids, and with tags and UV
/// maps named after the material. A preset that projects by UV is copied once for each of several UV sets.
LxoResult WriteMaterialFromPreset(LxoWriter& writer, const LXtMaterial& material);
