#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

using XsiVector = std::array<float, 3>;

/// Orders names without regard to the case of ASCII letters.
struct XsiNoCase {
    using is_transparent = void;
    bool operator()(std::string_view a, std::string_view b) const;
};
template <class Value> using XsiNamed = std::map<std::string, Value, XsiNoCase>;

/// SI_Material.
struct XsiPlainMaterial {
    std::array<float, 4> diffuse{1, 1, 1, 1};
    float specularDecay = 0;
    XsiVector specular{}, ambient{};
    std::string texture;
};

struct XsiShader {
    std::string program;
    XsiNamed<float> parameters;    ///< those that are numbers
    XsiNamed<std::string> shaders; ///< by port
    XsiNamed<std::string> images;  ///< by port
};

/// XSI_Material: a network of shaders.
struct XsiShaderMaterial {
    XsiNamed<std::string> ports; ///< the shader at each
    std::map<std::string, XsiShader> shaders;

    /// The shader at one of the material's ports or at one of a shader's; null when there is none.
    const XsiShader* GetShader(std::string_view port, const XsiShader* of = nullptr) const;
};

struct XsiMaterial {
    std::string name;
    XsiPlainMaterial plain;
    std::optional<XsiShaderMaterial> network; ///< holds in place of `plain`
};

/// Positions and normals have three floats each, colours four, texture coordinates two.
struct XsiValues {
    std::string name;
    std::vector<float> floats;
};

/// One index for each corner of a face list, into the values of that name. They are not checked.
struct XsiAttribute {
    std::string name;
    std::vector<uint32_t> indices;
};

struct XsiFaceList {
    enum Kind { TRIANGLES, STRIPS, POLYGONS };
    Kind kind = TRIANGLES;
    std::string name;
    std::string materialName;       ///< as the file has it; empty for none
    std::optional<size_t> material; ///< found by reading: that one, or else the one of its model
    std::vector<uint32_t> sizes;    ///< corners of each triangle, strip or polygon
    std::vector<uint32_t> points;   ///< of all corners; valid
    std::vector<XsiAttribute> attributes;

    const XsiAttribute* GetAttribute(std::string_view name) const;
};

/// XSI_Mesh, or the older SI_Mesh. The arrays of that one are named by `kNormals`, `kColors` and `GetTextureSetName`.
struct XsiMesh {
    static constexpr std::string_view kNormals = "NORMAL", kColors = "COLOR";
    static std::string GetTextureSetName(size_t rank) { return "TEX_COORD_UV" + std::to_string(rank); }
    /// Of each kind of values; further ones are left out.
    static constexpr size_t kMostLists = 32;

    bool isOlder = false;
    XsiValues positions;
    std::vector<XsiValues> normals, colors, textureSets;
    std::vector<XsiFaceList> faceLists;
};

/// Scales, turns about the axes in their order, then shifts.
struct XsiTransform {
    XsiVector scale{1, 1, 1}, rotation{}, shift{}; ///< angles in radians
    std::string order = "XYZ";                     ///< always these three letters
};

struct XsiModel {
    std::string name;
    bool isVisible = true;
    std::optional<XsiTransform> transform;
    std::optional<XsiMesh> mesh;
    std::vector<XsiModel> children;
};

/// What a dotXSI file holds of models and their looks. Texts are the file's bytes.
struct XsiScene {
    std::string originator;
    float start = 0, end = 0, frameRate = 30; ///< only written; in frames
    std::vector<XsiMaterial> materials;
    XsiNamed<std::string> images; ///< the file of each
    std::vector<XsiModel> models;
    std::set<std::string> leftOut; ///< types of the shapes and animations that reading skipped
    std::set<std::string> skipped; ///< types of the other blocks that say something of the scene
};
