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
    std::string name;
    XColor diffuse{1, 1, 1, 1};
    float power = 0;
    XVector specular{}, emissive{};
    std::string texture{};

    bool operator==(const XMaterial&) const = default;
};

struct XTextureSet {
    size_t width = 0;            ///< floats of each coordinate in the file, up to 4; 0 for a set that isn't there
    std::vector<XVector> values; ///< w is 0 unless the width is 3
};

/// Texture coordinates and colours belong to points.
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
};

/// An object with those below it; a group has a mesh without points.
struct XFrame {
    std::string name;
    XMesh mesh;
    std::vector<XFrame> children;
};

/// What a .x file holds, in its own left-handed space. All points are in the space of the scene.
struct XScene {
    std::vector<XFrame> frames;
    std::vector<XMaterial> materials;
    std::set<std::string> skipped; ///< the types of blocks that say more of the model than is read here
    bool hasPivots = false;        ///< some frames had a space of their own
};
