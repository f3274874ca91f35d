#pragma once

#include "3dzor/scene/objects/ObjectKinds.h"
#include "formats/formatpack/vrml/building/VrmlScene.h"

class CFaceList;

/// Ends a face or a line in a list of indices.
constexpr int32_t kEndOfIndices = -1;

inline bool AreVrmlIndicesBelow(std::span<const int32_t> indices, size_t count) {
    return std::ranges::all_of(indices, [count](int32_t index) { return index >= 0 && size_t(index) < count; });
}

/// The mesh of an IndexedFaceSet in the making. It takes only the points and values that its faces use, in time that
/// doesn't depend on how many others there are. Faces with a missing point, or fewer than three, are left out.
class CVrmlMesh {
public:
    using Indices = std::span<const int32_t>;
    using Reals = std::span<const float>;

    CVrmlMesh(CVrmlScene& scene, Indices coordIndex, Reals points, bool isClockwise);

    bool IsEmpty() const { return m_faces.empty(); }
    C3DObject& GetObject() { return *m_object; }
    C3DObject* Detach() { return m_object.Detach(); }

    /// Asks for each face by its number in the file.
    void SetMaterials(const std::function<uint32_t(size_t face)>& getMaterial);

    // The indices of these lie side by side with those of the points. A face for which they don't fit has no values.

    /// They point up in files, and go through the file's own transformation first. False when no face has any.
    bool AddTextureCoordinates(Indices indices, Reals values, unsigned channel,
                               const C4x4TMatrix<float>& transform = C4x4TMatrix<float>());
    /// As a texture lies when the file gives none: along the two longest sides of the mesh.
    void AddDefaultTextureCoordinates(unsigned channel, const C4x4TMatrix<float>& transform = C4x4TMatrix<float>());
    void AddNormals(Indices indices, Reals values);
    /// With `isPerFace` there is one index for each face; without indices, then, one colour.
    void AddColors(Indices indices, Reals values, bool isPerFace);

private:
    struct Face {
        uint32_t number; // in the file
        uint32_t start;  // of its indices
    };

    /// Gives the list the mesh's faces, and returns the values that they use, ascending; corners name places in that.
    CLargeArray<int> FillFaces(CFaceList& list, Indices indices, size_t valueCount, bool isPerFace = false);
    /// False, and nothing is added, when no face has values.
    template <class List, class MakeValue>
    bool AddChannel(CRef<CChannel> channel, const char* className, Indices indices, size_t valueCount, bool isPerFace,
                    const MakeValue& makeValue);

    CVrmlScene& m_scene;
    bool m_isClockwise;
    size_t m_faceCount = 0; // as the file counts
    CLargeArray<Face> m_faces;
    CLargeArray<uint32_t> m_sizes; // of these faces
    CRef<C3DObject> m_object;
};
