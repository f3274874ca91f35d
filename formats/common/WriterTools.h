#pragma once

#include "platform/core/Text.h"
#include "zortools/foundation/graphics/RGBColor.h"

#include <string>
#include <vector>

class C3DGeomObject;
class C3DScene;
class CMaterialMap;
class CSceneExportOptions;

/// One colour for each point of the mesh, that of the first corner there; white where no corner has one. Empty for a
/// mesh without colours.
std::vector<CRGBColor> GetPointColors(const C3DGeomObject& object);

/// Tells the user which attributes of the mesh get lost, of those that the format can't hold (a mask of channel types).
void ReportLostChannels(const C3DGeomObject& object, unsigned types, CSceneExportOptions& options);

/// The texture's place as seen from the folder of the written file, or its name as it was when it isn't found. One
/// that lies among the temporary files is copied to that folder first.
CString GetTextureName(const C3DScene& scene, const CMaterialMap& map, const CString& fileName);

/// A name as UTF-8 that stays in its line of a text file, whatever the name holds.
std::string ToLineText(const CString& name);
