#pragma once

// The names of textures on their way from file to file. `CMaterialMap::GetBitmapPath` does the finding.

#include "platform/core/Text.h"

#include <map>
#include <memory>
#include <set>

class C3DScene;
class CMaterialMap;
class CSceneExportOptions;

/// A path of any system with "/" between its folders.
CString WithSlashes(CString path);
/// The last part of a path of any system.
CString GetPlainName(const CString& path);

/// The relative name under which a file is found from a folder.
CString GetNameFrom(const CString& folder, const CString& path);

/// The texture's place as seen from the folder of the written file, or its name as it was when it isn't found. One
/// that lies among the temporary files is copied to that folder first.
CString GetTextureName(const C3DScene& scene, const CMaterialMap& map, const CString& fileName);

/// For a file that is written from what `source` holds: the names that lead to its pictures from where it lies now, by
/// those in `source`, for all that change. Where the options ask for it, the pictures are copied first.
std::map<CString, CString> GetMovedTextureNames(const C3DScene& scene, const CString& source,
                                                const std::set<CString>& names, CSceneExportOptions& options);

/// By the header of a PNG or Targa file: plug-ins open no pictures.
bool HasAlphaChannel(const CString& path);

struct TextureFolderRemover {
    void operator()(const CString* folder) const;
};
/// The path of a temporary folder for the textures that a file holds within itself. The folder goes with it, unless it
/// is released to the scene as parser data; the parser's `ReleaseParser` then takes it back.
using CTextureFolder = std::unique_ptr<CString, TextureFolderRemover>;
CTextureFolder CreateTextureFolder(const CString& name);
