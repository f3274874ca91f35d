#pragma once

#include "formats/formatpack/vrml/syntax/VrmlNode.h"

/// Reads the value of a field that holds no nodes. Throws `CVrmlError`, which tells the field's name.
CVrmlValue ReadVrmlValue(CVrmlTokenizer& text, const CVrmlField& field, std::string_view name);

/// Nodes by the names that they are given.
using CVrmlReferences = std::map<std::string, const CVrmlNode*>;
/// The node that is meant behind "USE".
const CVrmlNode* ReadVrmlReference(CVrmlTokenizer& text, const CVrmlReferences& known);
