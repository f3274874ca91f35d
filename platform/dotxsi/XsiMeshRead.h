#pragma once

#include "platform/dotxsi/XsiScene.h"

class CBlockReader;

/// Reads SI_Mesh (`isOlder`) or XSI_Mesh from behind its brace, and notes in `leftOut` what it skips of the shape.
XsiMesh ReadXsiMesh(CBlockReader& in, bool isOlder, std::set<std::string>& leftOut);
