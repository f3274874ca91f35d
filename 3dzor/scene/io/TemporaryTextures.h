#pragma once

#include "platform/core/Array.h"
#include "platform/core/Text.h"

class C3DScene;
class CSceneExportOptions;

/// Where a texture is still found when the program has ended. One that a reader unpacked among the temporary files is
/// copied into the folder for that, where it replaces no other file; a failed copy throws `CFileException`.
CString GetLastingTexturePath(const CString& texture, const CString& folder);

/// Copies the scene's textures to where the options say, see C3DScene::MoveTextures; throws when that can't be done.
void CopyTextures(C3DScene& scene, CSceneExportOptions& options);

/// What this thread copies for a file goes again with the file, unless that was written.
class CTextureCopies {
public:
    CTextureCopies();
    ~CTextureCopies();
    CTextureCopies(const CTextureCopies&) = delete;
    CTextureCopies& operator=(const CTextureCopies&) = delete;

    void Add(const CString& path) { m_paths.Add(path); }
    void Keep() { m_paths.RemoveAll(); }

private:
    CTextureCopies* const m_outer;
    CStringArray m_paths;
};
