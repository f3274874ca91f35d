#pragma once

#include "platform/blocks/BlockWriter.h"
#include "platform/xfile/XMesh.h"

#include <set>

/// Reads a text, binary or packed .x file: its meshes, each moved by its frames, and the frames that hold any. Every
/// index in the result is valid. `leftOut` receives the types of what matters to the model and was skipped or did not
/// fit its mesh. Throws `CBlockError`.
XScene LoadXScene(std::string_view file, std::set<std::string>& leftOut);

/// Writes the text form, with the faces sorted by material and texture sets of two floats. Names are identifiers, and
/// those of materials differ. Meshes need a face, every face a material, and every corner a normal if one has.
void SaveXScene(const XScene& scene, const BlockSink& sink);
