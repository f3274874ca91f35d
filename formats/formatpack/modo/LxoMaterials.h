#pragma once

#include "formats/formatpack/modo/chunks/LxoLoader.h"

class C3DMaterial;
class C3DScene;

// Between the materials of files and those of scenes, each the other's way back.

void SetFromLxoMaterial(C3DMaterial& material, const LXtMaterialData& source, unsigned uvChannel);
/// What a file calls a picture, as a path.
CString GetLxoPicturePath(std::string_view name);
/// Without its name and its UV map; the image is named as seen from the file to be written.
LXtMaterial ToLxoMaterial(const C3DMaterial& material, const C3DScene& scene, const CString& fileName);
