#pragma once

#include "platform/core/Numbers.h"
#include "platform/core/Text.h"

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <unordered_map>

class C3DScene;
class CSceneExportOptions;

constexpr unsigned kWavefrontClass = "WAVF"_4cc;

/// The texture coordinates that materials refer to.
constexpr unsigned kWavefrontTextureChannel = 1;

/// The materials of an OBJ file that is being read into a scene.
class CWavefrontMaterials {
public:
    CWavefrontMaterials(C3DScene& scene, const CString& folder) : m_scene(scene), m_folder(folder) {}

    /// Reads the MTL files that a "mtllib" statement names, as far as they are there.
    void ReadLibraries(const CString& names);
    /// The id of the material that a "usemtl" statement names. One without a description is made too, so that its faces
    /// stay apart from others.
    uint32_t GetID(const CString& name);
    /// One that is there and could not be opened; empty if there is none.
    const CString& GetUnreadLibrary() const { return m_unreadLibrary; }
    /// As the file names them.
    const std::set<CString>& GetMissingLibraries() const { return m_missingLibraries; }

private:
    /// False when there is none of that name.
    bool ReadLibrary(const CString& name);

    C3DScene& m_scene;
    CString m_folder;
    std::map<CString, bool> m_namedLibraries; // whether each is there
    std::set<CString> m_missingLibraries;
    std::set<CString> m_readLibraries; // by their paths
    CString m_unreadLibrary;
    std::unordered_map<CString, uint32_t> m_ids;
};

/// The scene's materials as the text of a library beside that file.
std::string MakeWavefrontLibrary(const C3DScene& scene, const CString& fileName);
/// The name of the library with that text for a new OBJ file: "car.mtl" for "car.obj", or "car.obj.mtl" and so on where
/// that name is somebody else's.
CString GetWavefrontLibraryName(const CString& fileName, const C3DScene& scene, const CSceneExportOptions& options,
                                std::string_view text);
/// Whether that text is there already, so that nothing needs to be written.
bool IsWavefrontLibrary(const CString& path, std::string_view text);
