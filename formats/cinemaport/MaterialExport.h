#pragma once

#include "formats/cinemaport/DocContext.h"
#include "platform/core/Text.h"

class C3DMaterial;
class C3DScene;
class CSceneExportOptions;

namespace cinema {

/// Adds a standard material to the document of the file `fileName`, and to the context's materialOfId.
void ExportMaterial(const C3DScene& scene, const C3DMaterial& material, const CString& fileName,
                    CinemaDocContext& context);

/// Lets the pictures that a copy of the document names be found from where that is written; false when none is renamed.
bool MoveTextureNames(const C3DScene& scene, CinemaDocContext& copy, CSceneExportOptions& options);

}
