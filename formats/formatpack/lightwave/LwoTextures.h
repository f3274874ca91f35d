#pragma once

#include "formats/formatpack/lightwave/LwoObject.h"

class C3DMaterial;
class CMaterialMap;

// Between the textures of surfaces and those of materials, each the other's way back.

/// The first image of a material stays its file, later ones only place it anew.
void AddLwoTexture(C3DMaterial& material, const LwoTexture& texture, std::string_view image, unsigned uvChannel);
/// Without its clip and its UV map.
LwoTexture ToLwoTexture(const CMaterialMap& map);
/// A path as clips hold it.
std::string ToLwoPath(CString path);
