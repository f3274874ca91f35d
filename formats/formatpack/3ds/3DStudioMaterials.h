#pragma once

#include "formats/formatpack/3ds/3DStudioChunks.h"

class C3DMaterial;
class C3DScene;
class CIoOptions;

/// Adds the material that a material chunk describes to the scene.
void ReadStudioMaterial(CStudioReader& reader, CByteReader& in, C3DScene& scene);
/// Writes the material chunk, with that name in place of the material's own.
void WriteStudioMaterial(CStudioWriter& out, const C3DScene& scene, const C3DMaterial& material,
                         const std::string& name);
/// Brings the names of textures that are neither found nor in the file's folder to 8 characters and an extension of 3.
void CutStudioTextureNames(C3DScene& scene, const CString& folder, CIoOptions& log);
