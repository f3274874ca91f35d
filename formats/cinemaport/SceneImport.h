#pragma once

#include "formats/cinemaport/DocContext.h"
#include "formats/cinemaport/Texts.h"

class C3DScene;

namespace cinema {

/// Fills an empty scene with the document's materials, unit and objects; those without geometry become groups. With
/// `noteSources` nodes name their objects by kSourceObjectKey. Throws CIoCancelled.
void ImportScene(CinemaDocContext& context, C3DScene& scene, CWarnings& warnings, bool noteSources);

}
