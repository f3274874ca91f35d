#pragma once

#include "platform/blocks/BlockWriter.h"
#include "platform/dotxsi/XsiScene.h"

/// Throws `CBlockError` unless the header is that of a text file of version 3.0 or later.
void CheckXsiHeader(std::string_view file);

/// Reads a file that has such a header. Throws `CBlockError`.
XsiScene LoadXsiScene(std::string_view file);

/// Models that lie no deeper than this can be read.
constexpr int kDeepestXsiModel = 200;

/// Writes version 5.0, with every mesh as XSI_Mesh and the plain form of every material. Names must be single words.
/// Models get the neutral transformation: their points are to be given in the scene's space.
void SaveXsiScene(const XsiScene& scene, const BlockSink& sink);
