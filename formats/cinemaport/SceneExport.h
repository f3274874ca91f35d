#pragma once

#include "formats/cinemaport/DocContext.h"
#include "formats/cinemaport/Texts.h"

class C3DScene;

namespace cinema {

/// Fills the context's new document, which is to become the file `fileName`, with a scene that is prepared for export.
/// False when its tree is deeper than files may be.
bool ExportScene(const C3DScene& scene, const CString& fileName, CinemaDocContext& context, CWarnings& warnings);

/// Whether the document still holds just what the scene shows.
bool IsSceneStored(const C3DScene& scene, const CinemaDocContext& context);

/// In a copy of the context that the scene was read with: gives the polygon objects and primitives that the scene's
/// meshes came from their present shape, name and visibility, and leaves those alone that have not changed; false when
/// all are so. Meshes that came from none of the document's objects are named in a warning.
bool UpdateScene(const C3DScene& scene, CinemaDocContext& context, CWarnings& warnings);

}
