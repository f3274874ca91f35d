#pragma once

#include "3dzor/mesh/math/Matrix.h"
#include "formats/formatpack/vrml/syntax/VrmlNode.h"

#include <array>

/// The property nodes that are in force while a VRML 1.0 file is walked: a stack of each kind.
class CVrml1State {
public:
    enum Stack {
        DRAW_STYLE,
        CAMERA,
        COORDINATES,
        FONT_STYLE,
        LIGHT,
        MATERIAL_BINDING,
        MATERIAL,
        NORMAL_BINDING,
        NORMAL,
        SHAPE_HINTS,
        TEXTURE,
        TEXTURE_TRANSFORM,
        TEXTURE_COORDINATES,
        TEXTURE_BINDING,
        TRANSFORM,
        LIGHT_MODEL,
        BASE_COLOR,
        STACK_COUNT
    };
    /// What a separator goes back to.
    struct Level {
        std::array<size_t, STACK_COUNT> sizes;
        C4x4TMatrix<float> matrix, textureMatrix;
    };

    /// False when the node is no property. A TransformSeparator is one, which changes nothing.
    bool Add(const CVrmlNode& node);
    Level GetLevel() const;
    void Restore(const Level& level);
    void RestoreTransforms(const Level& level);

    /// Null for an empty stack.
    const CVrmlNode* GetTop(Stack stack) const { return m_stacks[stack].empty() ? nullptr : m_stacks[stack].back(); }
    /// All transformations in force.
    const C4x4TMatrix<float>& GetMatrix() const { return m_matrix; }
    const C4x4TMatrix<float>& GetTextureMatrix() const { return m_textureMatrix; }
    /// To standard output.
    void Print() const;

private:
    std::array<std::vector<const CVrmlNode*>, STACK_COUNT> m_stacks;
    C4x4TMatrix<float> m_matrix, m_textureMatrix;
};
