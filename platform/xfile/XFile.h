#pragma once

#include "platform/blocks/BlockWriter.h"
#include "platform/xfile/XMesh.h"

#include <set>

/// Reads a text, binary or packed .x file as one mesh: all its meshes, each moved by its frames. Every index in the
/// result is valid. `leftOut` receives the types of what matters to the model and was skipped or did not fit its mesh.
/// Throws `CBlockError`.
XMesh LoadXMesh(std::string_view file, std::set<std::string>& leftOut);

/// Writes the text form, with the faces sorted by material and texture sets of two floats. The mesh needs a face, every
/// face a material, and every corner a normal if one has.
void SaveXMesh(const XMesh& mesh, const BlockSink& sink);
