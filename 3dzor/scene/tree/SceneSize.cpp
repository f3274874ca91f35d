/*
 * Measures a scene by walking its nodes, counting triangles in their final objects' face lists or
 * looking for an object with points.
 */
#include "3dzor/scene/tree/SceneSize.h"

#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/scene/tree/SceneWalks.h"

#include <algorithm>

int64_t CountTriangles(const C3DFaceList& faces) {
    int64_t sum = faces.GetSize();
    // A face of n corners adds n - 3 to the one already counted: a triangle, a quad and a pentagon
    // make 3 + 0 + 1 + 2 = 6.
    for (size_t face = 0; face < size_t(faces.GetSize()) && !faces.IsTriangular(); ++face)
        sum += std::max<int64_t>(std::ssize(faces.GetCorners(face)), 3) - 3;
    return sum;
}

int64_t CountTriangles(const C3DScene& scene, bool withHidden) {
    int64_t sum = 0;
    for (const auto& [node, object] : WalkNodes(scene, OBJECT_GEOMETRY)) {
        if (node->IsFlagSet(NODE_HIDDEN) && !withHidden) continue;
        const auto* const mesh = ObjectAs<C3DGeomObject>(object->GetFinalObject());
        const C3DFaceList* const faces = mesh ? mesh->GetFaceList() : nullptr;
        if (faces) sum += CountTriangles(*faces);
    }
    return sum;
}

bool HasGeometry(const C3DScene& scene) {
    return std::ranges::any_of(WalkGeometry(scene), [](const auto& met) { return met.object->GetPointNbr() > 0; });
}
