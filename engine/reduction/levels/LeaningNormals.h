#pragma once

#include "engine/reduction/levels/MeshParts.h"

#include <functional>
#include <vector>

/// A reduced mesh keeps the normals of its model. Where a face has turned so far that they would shade it wrongly, as
/// on small box-like parts, its corners get its own normal instead.
class CLeaningNormals {
public:
    /// Whether the normal at a corner of a triangle was near that of its face in the model.
    using CUprightTest = std::function<bool(size_t face, size_t corner)>;

    static bool IsUpright(const CFaceList& mesh, const C3DPointList& points, const CSpecNormalChannel& normals,
                          size_t face, size_t corner);

    /// Does it to a mesh.
    void Replace(const CFaceList& mesh, const C3DPointList& points, CSpecNormalChannel& normals,
                 const CUprightTest& wasUpright);
    /// Takes it back.
    void Restore(CSpecNormalChannel& normals);

private:
    struct CReplaced {
        size_t face, corner;
        int normal;
    };
    std::vector<CReplaced> m_replaced;
    int m_size = 0; ///< of the list before
};
