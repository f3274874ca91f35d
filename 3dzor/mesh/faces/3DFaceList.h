#pragma once

#include "3dzor/mesh/faces/3DFace.h"
#include "3dzor/mesh/faces/FaceList.h"
#include "zortools/foundation/containers/BitArray.h"
#include "zortools/foundation/containers/HashMap.h"

#include <vector>

enum _FACE_SORT_MODE : unsigned {
    FACE_SORT_NONE = 0,
    FACE_SORT_MATERIAL = 1,
    FACE_SORT_MATERIAL_ID = 2, // the same order
};

/// What triangulation would do.
enum _TriangularInfo : unsigned {
    TRIANGULAR_ALL = 0,  // nothing to split
    TRIANGULAR_SOME = 1, // some faces would be split
    TRIANGULAR_NONE = 2, // every face would be
};

/// The polygons of a mesh, each with flags and a material. Several operations work on selected faces: those for which
/// "all bits of `mask` are set" is `state`, so mask 0 with true selects every face.
class C3DFaceList : public CFaceList {
    DECLARE_SERIAL(C3DFaceList)
public:
    static constexpr unsigned kNoMaterial = 0xFFFFFFFF;
    using CMaterialCounts = CHashMap<unsigned, unsigned>;

    /// Empty, with the per-face data of another list when one is given.
    explicit C3DFaceList(const C3DFaceList* layoutFrom = nullptr) : CFaceList(layoutFrom, true) {}
    static C3DFaceList* Create(const C3DFaceList* layoutFrom = nullptr) { return new C3DFaceList(layoutFrom); }

    C3DFaceList& operator=(const CFaceList& other) override;
    void RemoveAll() override;
    bool UpdateList(const CGeomInfo* geom) override;

    /// How many valid faces use each material, on their back sides too when asked and the list has such materials. The
    /// map stays the list's; SetMaterialID and SetBackFaceMaterial do not update it (see DeleteMaterialsHashMap).
    CMaterialCounts* GetMaterialsHashMap(const CGeomInfo* geom, bool backFaces = false);
    void DeleteMaterialsHashMap();
    /// True when some face used the old material.
    bool ReplaceMaterial(unsigned oldID, unsigned newID);

    bool HasBackFaceMaterials() const;
    /// kNoMaterial for a face without one.
    unsigned GetBackFaceMaterial(unsigned face) const;
    void SetBackFaceMaterial(unsigned face, unsigned material);
    bool RemoveBackFaceMaterials();

    /// The faces in their new order; `changed` tells whether it differs from the present one.
    std::vector<unsigned> Sort(_FACE_SORT_MODE mode, bool& changed) const;
    /// Sorts the faces and those of the bundle's source channels; false when they were in order.
    bool Sort(const CGeomInfo* geom, _FACE_SORT_MODE mode);

    /// The box around all valid faces for which "some bit of `mask` is set" is `state`; mask 0 takes all. False without
    /// such a face.
    bool GetBoundingBox(const CGeomInfo* geom, C3DTPoint<float>& min, C3DTPoint<float>& max, unsigned mask = 0,
                        bool state = true) const;
    /// Turns a valid face over, with its corners in the source channels.
    void Flip(const CGeomInfo* geom, int face);

    /// Makes one polygon of every connected patch of faces with one material that lies in one plane within the angle
    /// (radians) and is not divided by a seam of texture, colour or normals. Patches with holes stay as they are. The
    /// result goes to the destination lists of the bundle, and points that no face uses any more leave the source point
    /// list. Returns the number of faces, or -1 when the user cancelled.
    int MergeCoplanarFaces(const CGeomInfo* geom, double angle);

    /// The number of faces after splitting the selected ones into triangles.
    int GetTriangularCount(_TriangularInfo* info, _FACE_PROPERTIES mask, bool state) const;
    /// Splits the selected faces into triangles, in new destination lists of the bundle, with the source channels of
    /// the type mask. When there is nothing to split, the source lists become the destination too. Returns the number
    /// of faces.
    int Triangulate(CGeomInfo* geom, unsigned channelTypes, _FACE_PROPERTIES mask, bool state);

    /// Turns faces over so that neighbours agree and every connected group faces outward. `flipped` receives a bit for
    /// each face that was; the channels are left to the caller.
    bool UnifyNormals(CGeomInfo* geom, CBitArray& flipped);

private:
    int DoTriangulation(const CGeomInfo* geom, _FACE_PROPERTIES mask, bool state);
    void CountMaterials(std::span<const uint32_t> materials);

    CMaterialCounts m_materials;
    enum { STALE, FRONT, FRONT_AND_BACK } m_materialsState = STALE;
};
