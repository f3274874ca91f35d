#pragma once

#include <array>
#include <cstdint>
#include <set>
#include <string>
#include <vector>

using XVector = std::array<float, 3>;
using XColor = std::array<float, 4>; ///< red, green, blue and alpha, from 0 to 1

/// The format knows no ambient colour.
struct XMaterial {
    XColor diffuse{1, 1, 1, 1};
    float power = 0;
    XVector specular{}, emissive{};
    std::string texture;
};

struct XTextureSet {
    size_t width = 0;            ///< floats of each coordinate in the file, up to 4; 0 for a set that isn't there
    std::vector<XVector> values; ///< w is 0 unless the width is 3
};

/// What a .x file holds, in its own left-handed space. Texture coordinates and colours belong to points.
struct XMesh {
    static constexpr size_t kMostTextureSets = 8;
    static constexpr uint32_t kNoMaterial = UINT32_MAX;

    std::vector<XVector> points, normals;
    std::vector<XTextureSet> textureSets;
    std::vector<XColor> colors;       ///< empty, or one for each point
    std::vector<uint32_t> sizes;      ///< corners of each face
    std::vector<int> corners;         ///< of all faces
    std::vector<int> normalCorners;   ///< empty, or the normal of each corner, -1 for none
    std::vector<uint32_t> attributes; ///< the material of each face
    std::vector<XMaterial> materials;

    std::set<std::string> skipped; ///< the types of blocks that say more of the model than is read here
    size_t joinedParts = 0;        ///< meshes in the file, each counted where it is shown
    bool hasNames = false;         ///< of frames, meshes or materials
};
