#pragma once

#include "platform/maya/MayaHistory.h"

/// A set that an instance of a mesh belongs to, with these faces.
struct CMayaMembership {
    CMayaNode* set;
    std::vector<int> faces;
};

/// Memberships of the whole instance come first, so that those of faces can override them.
std::vector<CMayaMembership> GetMayaSets(CMayaGraph& graph, const CMayaNode& node, const CMayaShape& shape,
                                         size_t instance);
/// What a shading group's surface is connected to; null for other sets, and when there is nothing.
CMayaNode* GetMayaSurfaceShader(CMayaGraph& graph, const CMayaNode& set);

/// The colour of a Lambert shader as a whole, and its parts.
inline constexpr const char* kMayaColorPlugs[] = {"c", "cr", "cg", "cb"};

/// What Lambert shaders and those built on them have in common.
struct CMayaLambert {
    MayaVector color, ambient, transparency;
    std::optional<MayaVector> specular;
    std::optional<double> cosinePower;  ///< of a Phong shader
    std::optional<double> eccentricity; ///< of a Blinn shader
};
std::optional<CMayaLambert> GetMayaLambert(const CMayaNode& shader);

/// The nearest file texture upstream of a shader's colour, or null.
CMayaNode* FindMayaColorTexture(CMayaGraph& graph, const CMayaNode& shader);
/// The index of the mesh's UV set that a texture is linked to; 0, the default set, when it is linked to none.
int GetMayaUVSetOfTexture(CMayaGraph& graph, const CMayaNode& texture, const CMayaNode& mesh);
