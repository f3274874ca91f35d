/*
 * Keeps the property nodes that are in force during a VRML 1.0 walk, together with the products of
 * their transformations. Add files a node on the stack of its kind and, for the two kinds of
 * transformation, multiplies the running matrix. GetLevel notes the stack sizes and both matrices,
 * and the two restoring methods cut back to them, so nothing has to be undone node by node.
 */
#include "formats/formatpack/vrml/building/Vrml1State.h"

#include "formats/formatpack/vrml/building/VrmlScene.h"

#include <cstdio>

namespace {

// Indexed by CVrml1State::Stack, so the rows must stand in the order of that enum.
const struct {
    const char* label;
    std::initializer_list<std::string_view> classes;
} kStacks[CVrml1State::STACK_COUNT] = {
    {"DrawStyle", {"DrawStyle"}},
    {"Camera", {"OrthographicCamera", "PerspectiveCamera"}},
    {"Coordinate3", {"Coordinate3"}},
    {"FontStyle", {"FontStyle"}},
    {"Light", {"DirectionalLight", "PointLight", "SpotLight"}},
    {"MaterialBinding", {"MaterialBinding"}},
    {"Material", {"Material"}},
    {"NormalBinding", {"NormalBinding"}},
    {"Normal", {"Normal"}},
    {"ShapeHints", {"ShapeHints"}},
    {"Texture2", {"Texture2"}},
    {"Texture2Transformation", {"Texture2Transform"}},
    {"TextureCoordinate2", {"TextureCoordinate2"}},
    {"TextureCoordinateBinding", {"TextureCoordinateBinding"}},
    {"Transformation", {"MatrixTransform", "Rotation", "Scale", "Transform", "Translation", "TransformSeparator"}},
    {"LightModel", {"LightModel"}},
    {"BaseColor", {"BaseColor"}},
};

}

bool CVrml1State::Add(const CVrmlNode& node) {
    for (size_t stack = 0; stack < STACK_COUNT; stack++) {
        if (!node.IsOneOf(kStacks[stack].classes)) continue;
        m_stacks[stack].push_back(&node);
        const auto get = [&](std::string_view field) { return std::span(node.Get(field).reals); };
        if (stack == TRANSFORM) m_matrix *= GetVrmlMatrix(get);
        if (stack == TEXTURE_TRANSFORM) m_textureMatrix *= GetVrmlTextureMatrix(get, VRML_1);
        return true;
    }
    return false;
}

CVrml1State::Level CVrml1State::GetLevel() const {
    Level level{{}, m_matrix, m_textureMatrix};
    for (size_t stack = 0; stack < STACK_COUNT; stack++) level.sizes[stack] = m_stacks[stack].size();
    return level;
}

// The stacks are cut to their noted sizes: one of 2 that grew to 5 drops its last 3. They must not
// be shorter than the level says, since resize would then fill up with null pointers.
void CVrml1State::Restore(const Level& level) {
    for (size_t stack = 0; stack < STACK_COUNT; stack++) m_stacks[stack].resize(level.sizes[stack]);
    m_matrix = level.matrix;
    m_textureMatrix = level.textureMatrix;
}

// Other properties stay in force, including the texture transformation and its matrix.
void CVrml1State::RestoreTransforms(const Level& level) {
    m_stacks[TRANSFORM].resize(level.sizes[TRANSFORM]);
    m_matrix = level.matrix;
}

void CVrml1State::Print() const {
    std::puts("Traversal state:");
    for (size_t stack = 0; stack < STACK_COUNT; stack++) {
        std::printf("\tStack [%2zu] (%s):\n", stack, kStacks[stack].label);
        if (m_stacks[stack].empty()) std::puts("\t\tNULL");
        for (auto node = m_stacks[stack].rbegin(); node != m_stacks[stack].rend(); ++node) {
            // Only kinds with several classes show the class: a Material prints as "Unknown", a
            // Translation by its name.
            const char* kind = kStacks[stack].classes.size() > 1 ? (*node)->nodeClass->name.c_str() : "Unknown";
            std::printf("\t\tElement of type %s\n", (*node)->Is("TransformSeparator") ? "NoOpTransform" : kind);
        }
    }
}
