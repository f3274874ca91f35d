#pragma once

class CMaterialMap;
struct CMayaNode;

// A place2dTexture repeats a texture, moves it and turns it about its middle.

void ReadTexturePlacement(const CMayaNode& placement, CMaterialMap& map);
/// False for a texture that lies askew, for which there is no attribute.
bool CanPlaceTexture(const CMaterialMap& map);
void WriteTexturePlacement(const CMaterialMap& map, CMayaNode& placement);
