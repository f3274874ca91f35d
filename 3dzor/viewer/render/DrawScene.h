#pragma once

#include "3dzor/mesh/math/Matrix.h"
#include "3dzor/viewer/render/DrawTexture.h"
#include "zortools/foundation/containers/LargeArray.h"

/// A scene as the graphics card wants it. It knows nothing of the scene that it was made from, so another thread may
/// draw it while that one changes.
struct CDrawScene {
    /// One corner of a triangle.
    struct Vertex {
        enum Marks : uint32_t {
            INNER_EDGE = 1, ///< the opposite edge only splits a larger face
            TINTED = 2,
        };

        float position[3];
        uint32_t normalAndMarks; ///< ten bits for each of x, y and z, from the lowest on; then the marks
        float texture[2];
        uint8_t color[4];
    };

    struct Material {
        float diffuse[4] = {0.78f, 0.78f, 0.78f, 1};
        float specular[4] = {0.2f, 0.2f, 0.2f, 1};
        std::shared_ptr<const CDrawTexture> texture;
        C4x4TMatrix<float> textureMatrix = C4x4TMatrix<float>();
    };

    /// Triangles that are drawn in one go.
    struct Batch {
        size_t material, placing;
        bool hasColors;
        size_t firstVertex = 0, vertexCount = 0;
    };

    CLargeArray<Vertex> vertices;
    std::vector<Material> materials;
    /// For each object that several nodes show, their matrices. All others share the first entry, an identity: their
    /// vertices lie in the scene's space, so that thousands of them make few batches.
    std::vector<std::vector<C4x4TMatrix<float>>> placings;
    std::vector<Batch> batches;
    bool isZUp = false;   ///< else y is
    bool isDraft = false; ///< some faces are flat that should be smooth
};
