#pragma once

#include "formats/formatpack/vrml/syntax/VrmlNode.h"

/// Reads a text of VRML 1.0 or Open Inventor 2. Throws `CVrmlError`; the document's roots are then the nodes that were
/// whole before it.
void ParseVrml1(CVrmlTokenizer& text, CVrmlDocument& document);
