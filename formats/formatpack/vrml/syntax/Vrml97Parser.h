#pragma once

#include "formats/formatpack/vrml/syntax/VrmlNode.h"

#include <functional>

struct CVrml97Document : CVrmlDocument {
    CString folder;
    std::vector<const CVrmlClass*> prototypes; ///< those of the top level, which other files may name
    bool hasScriptedShapes = false;            ///< apart from prototypes
};

/// The prototype that the first usable of an EXTERNPROTO's addresses names, or null.
using FindVrmlPrototype = std::function<const CVrmlClass*(const CVrmlValue& urls)>;

/// Reads a text of VRML97. Nodes and fields that are not built in are passed, but for the names they define; of
/// scripts and routes stays only whether they make shapes. Prototypes stay as they are written. `depth` counts the
/// nesting of all files being read. Throws `CVrmlError`.
void ParseVrml97(CVrmlTokenizer& text, CVrml97Document& document, const FindVrmlPrototype& findPrototype, int& depth);
