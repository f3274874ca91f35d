#pragma once

#include "formats/cinemaport/DocContext.h"
#include "platform/core/Text.h"

class C3DMaterial;
class C3DScene;

namespace cinema {

/// Adds a standard material to the document of the file `fileName`, and to the context's materialOfId.
void ExportMaterial(const C3DScene& scene, const C3DMaterial& material, const CString& fileName,
                    CinemaDocContext& context);

}
