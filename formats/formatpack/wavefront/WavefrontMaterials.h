#pragma once

#include "platform/core/Numbers.h"
#include "platform/core/Text.h"

#include <cstdint>
#include <set>
#include <unordered_map>

class C3DScene;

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

private:
    bool ReadLibrary(const CString& name);

    C3DScene& m_scene;
    CString m_folder;
    std::set<CString> m_namedLibraries;
    std::set<CString> m_readLibraries; // by their paths
    std::unordered_map<CString, uint32_t> m_ids;
};

/// Writes the scene's materials as an MTL file. Throws when that fails.
void WriteWavefrontMaterials(const C3DScene& scene, const CString& fileName);
