#pragma once

#include "3dzor/mesh/collections/AssociationMap.h"
#include "3dzor/mesh/collections/DataChunk.h"
#include "3dzor/mesh/faces/EdgeGraph.h"
#include "3dzor/mesh/faces/FaceCorners.h"
#include "platform/core/Array.h"
#include "platform/core/Numbers.h"

class CFaceList;
class CFaceTagger;
class CSingleFace;
class CGeomInfo;
struct C4DPoint;

enum _FACE_PROPERTIES : unsigned {
    FACE_INVALID = 0x1,    // degenerate or deleted; goes at the next clean-up
    FACE_SKIPPED = 0x2,    // a channel face without values
    FACE_LEFT_OUT = 0x4,   // for display: not to be reduced
    FACE_SUBDIVIDED = 0x8, // shown smoother by the program that its file is for
    FACE_BORDER = 0x1000,
};

enum _FACELIST_PROPERTIES : unsigned {
    FACELIST_KEPT = 0x100000,    // the one property that streams keep
    FACELIST_CHANGED = 0x400000, // since the last UpdateList
};

enum FLAGRESULT { FLAG_NONE = 0, FLAG_SOME = 1, FLAG_ALL = 2 };

/// How the faces around two points, or the neighbours of two points, are combined.
enum _ConnectionInfoType {
    CONNECTION_EITHER = 1,
    CONNECTION_BOTH = 2,
    CONNECTION_FIRST_ONLY = 3,
    CONNECTION_SECOND_ONLY = 4,
    CONNECTION_ONE_ONLY = 5,
};
/// For CFaceList::GetPointsNeighbourg, in the same type.
constexpr _ConnectionInfoType NEIGHBOURS_BY_EDGE = CONNECTION_BOTH, NEIGHBOURS_BY_FACE = CONNECTION_FIRST_ONLY,
                              NEIGHBOURS_ACROSS_FACE = CONNECTION_SECOND_ONLY;

/// A cursor onto one face of a list: its corners are point indices. It stays good until another face of the list
/// changes its number of corners, or the list its size.
class CFace {
public:
    CFace() = default;

    const CFaceList* GetList() const { return m_list; }
    unsigned GetFaceIndex() const { return m_index; }

    int GetSize() const { return m_count; }
    /// Corner i; the first corner for an index past the end.
    int GetAt(int i) const { return m_corners[unsigned(i) < unsigned(m_count) ? i : 0]; }
    int operator[](int i) const { return GetAt(i); }
    void SetAt(int i, int point) {
        if (unsigned(i) < unsigned(m_count)) m_corners[i] = point;
    }
    int* GetData(int& count) const { return count = m_count, m_corners; }
    std::span<int> GetCorners() const { return {m_corners, size_t(m_count)}; }
    int GetNextIndex(int i) const { return m_corners[i + 1 == m_count ? 0 : i + 1]; }
    int GetPrevIndex(int i) const { return m_corners[i == 0 ? m_count - 1 : i - 1]; }

    /// Existing corners stay, new ones are 0. Up to 2 corners make the face invalid, more make it valid.
    void SetSize(int corners);
    void SetTriangle(int a, int b, int c) { SetCorners(std::initializer_list<int>{a, b, c}); }
    void SetQuadrangle(int a, int b, int c, int d) { SetCorners(std::initializer_list<int>{a, b, c, d}); }
    void SetCorners(std::span<const int> corners);
    /// Returns the new number of corners; two are enough here for a valid face.
    int AddIndex(int point);
    /// Removes the last corner at the point; false when there is none.
    bool RemoveIndex(int point);
    /// Moves the corner at one point to another. 0: nothing changed; 1: moved; when the face had both points the corner
    /// went instead, leaving 5: a face, 2: an invalid one. `position` is the corner's place, -1 when there was none.
    int ReplaceIndex(int from, int to, int& position);
    void RemoveAll() { SetSize(0); }
    void Flip() { std::reverse(m_corners, m_corners + m_count); }

    bool IsTriangular() const { return m_count == 3; }
    /// The first corner at the point, -1 when there is none.
    int IsFacePoint(int point) const;
    /// The corner where the edge a, b (or b, a unless `oriented`) starts, -1 when there is none.
    int IsFaceEdge(int a, int b, bool oriented) const;
    /// Whether the corners are the same, with `rotation` from any corner on.
    bool CompareIndexes(const CFace& other, bool rotation) const;
    /// Mean of the corners' values in the source point list; left alone without corners.
    void GetCenter(const CGeomInfo* info, C4DPoint& center) const;

    /// Whether "a bit of the mask is set" is `state` for the corner points of the source point list. FLAG_NONE for an
    /// invalid face.
    FLAGRESULT IsPointFlagSet(const CGeomInfo* info, unsigned mask, bool state) const;
    bool IsOnePointFlagSet(const CGeomInfo* info, unsigned mask, bool state) const {
        return IsPointFlagSet(info, mask, state) != FLAG_NONE;
    }
    void SetPointFlag(const CGeomInfo* info, unsigned mask, bool on) const;

    unsigned GetFlags() const { return *m_flags; }
    void SetFlags(unsigned all) { *m_flags = all; }
    void SetFlags(unsigned bits, bool on) { *m_flags = on ? *m_flags | bits : *m_flags & ~bits; }
    void SetFlag(_FACE_PROPERTIES bits, bool on) { SetFlags(bits, on); }
    bool IsFlagSet(_FACE_PROPERTIES all) const { return (*m_flags & all) == unsigned(all); }
    bool IsOneFlagSet(unsigned any) const { return (*m_flags & any) != 0; }

    void* GetData(unsigned id) const;
    size_t GetSizeOfData(unsigned id) const;
    /// Takes over another face's corners, flags, material and data.
    bool Copy(const CFace& other);
    bool Copy(unsigned otherFace);
    /// The same without the corners.
    void Inherit(const CFace& other);

private:
    friend class CFaceList;
    void Bind(std::span<int> corners) {
        m_corners = corners.data();
        m_count = int(corners.size());
    }
    void RemoveCorner(int position);

protected:
    CFaceList* m_list = nullptr;
    unsigned m_index = 0;

private:
    int m_count = 0;
    int* m_corners = nullptr;
    unsigned* m_flags = nullptr;
};

/// Memory that neighbourhood queries use again and again. A result lasts until the next query with the same helper; its
/// values stand in ascending order, each once.
class CFaceGraphHelper {
    friend class CFaceList;
    const int* GetResult(int& count) const { return count = int(m_result.size()), count ? m_result.data() : nullptr; }
    void MakeUnique();

    std::vector<int> m_result, m_first, m_second;
};

/// Polygons of any number of corners: the faces of a mesh, or those of a channel, whose corners are value indices. A
/// face is valid while it has neither FACE_INVALID nor FACE_SKIPPED. Owners share a list by reference count.
class CFaceList : public CObjectEx, public CInstanciatedObject, public CListWithData {
    DECLARE_SERIAL(CFaceList)
public:
    /// Empty, with the further per-face data of another list.
    explicit CFaceList(const CFaceList* layoutFrom = nullptr, bool withMaterials = false);
    CFaceList(const CFaceList&) = delete;

    int GetSize() const { return int(m_flagsOfFaces.size()); }
    /// False when there is no such face. A cursor from a const list is for reading only.
    bool GetFace(unsigned i, CFace& face);
    bool GetFace(unsigned i, CFace& face) const { return const_cast<CFaceList*>(this)->GetFace(i, face); }
    /// Null and 0 when there is no such face or it has no corners.
    const int* GetIndexes(unsigned i, int& count) const;

    // Flat access for loops; the face must exist.
    std::span<const int> GetCorners(size_t face) const { return m_corners[face]; }
    std::span<int> GetCorners(size_t face) { return m_corners[face]; }
    bool IsValid(size_t face) const { return (m_flagsOfFaces[face] & (FACE_INVALID | FACE_SKIPPED)) == 0; }
    std::span<unsigned> GetFlags() { return m_flagsOfFaces; }
    std::span<const unsigned> GetFlags() const { return m_flagsOfFaces; }
    /// One material id for each face, empty for lists without materials.
    std::span<uint32_t> GetMaterials() { return m_materials; }
    std::span<const uint32_t> GetMaterials() const { return m_materials; }
    bool HasMaterials() const { return m_withMaterials; }
    /// The corners of all faces, three places each, kNoCorner where a face has fewer; empty when a face has had more
    /// than three since the last FreeExtra.
    std::span<const int> GetTriangles() const { return m_corners.GetTriangles(); }
    bool IsTriangular() const { return m_corners.IsTriangular(); }
    size_t GetCornerCount() const { return m_corners.GetCornerCount(); }
    /// Whether the corners of all valid faces are among the first `points` points. To be asked of loaded lists.
    bool AreCornersBelow(int points) const;

    /// New faces have no corners; `room` is how many each of them will probably get.
    void SetSize(int faces, int room);
    /// Starts over with as many faces as the other list has, without corners, and room for as many.
    void SetSize(const CFaceList& other);
    /// Starts over with faces of these corner counts; all corners are 0, to be written through GetCorners, from several
    /// threads if need be.
    void SetCornerCounts(std::span<const uint32_t> counts);
    /// The same for triangles: returns the places of all corners.
    std::span<int> SetTriangles(size_t faces);
    /// As the SetSize forms, with flags for the new faces.
    void SetSizeAndFlags(const CFaceList& other, unsigned flags);
    void SetSizeAndFlags(int faces, unsigned flags);
    /// Appends as many faces as the other list has, without corners.
    void ExpandSize(const CFaceList& other) { ExpandSizeAndFlags(other, 0); }
    void ExpandSizeAndFlags(const CFaceList& other, unsigned flags);
    /// Resizes every face, as CFace::SetSize.
    void SetFacesSize(unsigned corners);
    void PreAllocate(int faces, int corners);
    virtual void RemoveAll();
    void FreeExtra();

    /// Takes over the other list's kinds of further data, not its faces.
    virtual void Inherit(const CFaceList& other);
    virtual CFaceList& operator=(const CFaceList& other);
    /// Copies a face's flags, material and data and, unless `dataOnly`, its corners.
    bool CopyFace(unsigned to, const CFace& from, bool dataOnly = false);
    bool CopyFace(unsigned to, unsigned from, const CFaceList& other, bool dataOnly = false);
    bool CopyFace(unsigned to, unsigned from, bool dataOnly = false) { return CopyFace(to, from, *this, dataOnly); }
    /// A face that does not exist leaves an empty one.
    void CopyTo(unsigned i, CSingleFace& face) const;
    void CopyFrom(unsigned i, const CSingleFace& face);
    /// See CElementArray::Reorder.
    bool ReorderFaces(const uint32_t* order, uint32_t count, bool inverse = false);

    bool IsFaceFlagSet(unsigned i, _FACE_PROPERTIES all) const { return IsFaceFlagsSet(i, all); }
    bool IsFaceFlagsSet(unsigned i, unsigned all) const {
        return i < m_flagsOfFaces.size() && (m_flagsOfFaces[i] & all) == all;
    }
    bool IsFaceOneFlagSet(unsigned i, unsigned any) const {
        return i < m_flagsOfFaces.size() && (m_flagsOfFaces[i] & any) != 0;
    }
    void SetFaceFlag(unsigned i, _FACE_PROPERTIES bits, bool on) { SetFaceFlags(i, bits, on); }
    void SetFaceFlags(unsigned i, unsigned bits, bool on) { SetFacesFlags(i, i + 1, bits, on); }
    /// Of the faces first .. last - 1.
    void SetFacesFlags(unsigned first, unsigned last, unsigned bits, bool on);
    void SetFacesFlags(unsigned bits, bool on) { SetFacesFlags(0, unsigned(GetSize()), bits, on); }
    /// Faces for which "any bit of the mask is set" is `state`.
    int GetNumberOfFaces(unsigned mask, bool state) const;
    /// Faces for which "all bits of the mask are set" is `state`.
    int GetNumberOfFaces(_FACE_PROPERTIES mask, bool state) const;
    /// Sets `bits` on every face whose fellow in the other list has all of `test`, and clears them on the others unless
    /// `keep`. False when the lists differ in size.
    bool InheritFlags(const CFaceList& other, _FACE_PROPERTIES test, _FACE_PROPERTIES bits, bool keep);
    /// Turns every valid face over.
    void FlipNormals();
    /// Renumbers corners through a map from old to new points; corners beyond it or mapped to 0xFFFFFFFF stay. With
    /// `validOnly`, other faces are left alone. True when a corner changed.
    bool UpdateIndex(const uint32_t* map, uint32_t count, bool validOnly);
    bool UpdateIndex(const CUIntArray* map, bool validOnly) {
        return map && UpdateIndex(map->data(), uint32_t(map->size()), validOnly);
    }

    /// Lets every face remember its present index, whatever happens to the list later.
    void SaveFacesIndex() { m_data.SaveIndices("FAOI"_4cc); }
    /// 0xFFFFFFFF when none was saved.
    uint32_t GetOriginalIndex(uint32_t i) const { return m_data.GetSavedIndex("FAOI"_4cc, i); }

    void SetFlag(_FACELIST_PROPERTIES bits, bool on);
    bool IsFlagSet(_FACELIST_PROPERTIES all) const { return (m_flags & all) == unsigned(all); }
    /// Drops what was derived from the list when it has changed; true when it had. Changes of single faces don't mark
    /// the list: whoever makes them does, with SetFlag(FACELIST_CHANGED, true).
    virtual bool UpdateList(const CGeomInfo* info);

    // Connectivity. Each Init goes with a Delete, the last of which frees the graph; between them the queries answer,
    // without a graph they find nothing. The graphs hold valid faces as they were when built.

    /// For as many points as the bundle's source point list has.
    void InitPointToFaceGraph(const CGeomInfo* info);
    void DeletePointToFaceGraph();
    void InitEdgeToFaceGraph(const CGeomInfo* info);
    void DeleteEdgeToFaceGraph();
    const CEdgeGraph& GetEdgeGraph() const { return m_edgeGraph; }

    /// The faces that use a point, ascending.
    const int* GetFacesConnectedToPoint(int point, int& count) const;
    std::span<const int> GetFacesConnectedToPoint(int point) const {
        return m_pointGraphUsers && unsigned(point) < unsigned(m_pointGraph.GetSize()) ? m_pointGraph[size_t(point)]
                                                                                       : std::span<const int>();
    }
    /// The faces on an edge given with its smaller point first.
    const int* GetFacesConnectedToEdge(const C3DEdge& edge, int& count) const;
    /// Whether no other face uses a corner of this one.
    bool IsIsolatedFace(int face) const;
    /// Whether two points are neighbours on some face or, unless it is -1, on that face.
    bool DoesEdgeExists(const C3DEdge& edge, int face = -1) const;
    bool IsPointNeighbourg(int a, int b) const { return DoesEdgeExists({a, b}); }

    /// Faces around two points.
    const int* GetFacesConnectedToPoints(CFaceGraphHelper& helper, int a, int b, _ConnectionInfoType type,
                                         int& count) const;
    /// Faces that share an edge with a face (CONNECTION_BOTH) or a point (CONNECTION_EITHER), itself included.
    const int* GetFacesNeighbourg(CFaceGraphHelper& helper, int face, _ConnectionInfoType type, int& count) const;
    /// Neighbours by edge of two points.
    const int* GetPointsConnectedToPoints(CFaceGraphHelper& helper, int a, int b, _ConnectionInfoType type,
                                          int& count) const;
    /// Neighbours of a point: by edge, all points of its faces, or those across its faces.
    const int* GetPointsNeighbourg(CFaceGraphHelper& helper, int point, int& count, _ConnectionInfoType type) const;
    /// All corners of the faces that use both points; nothing when these have no third one.
    const int* GetPointsConnectedToEdge(CFaceGraphHelper& helper, int a, int b, int& count, bool excludeEnds) const;
    enum OppositeEdges : int {
        OPPOSITE_AT_FIRST = 0x1,    // the edges that start at a
        OPPOSITE_AT_SECOND = 0x2,   // those that start at b
        OPPOSITE_OTHERS_ONLY = 0x4, // without the triangles themselves
    };
    /// For the triangles on the edge a, b: the faces on their other edges. Returns the number of edges in `out`.
    int GetFacesByOppositeEdges(CFaceGraphHelper& helper, int a, int b, int sides,
                                CAssociationMap<C3DEdge, int>& out) const;
    /// The edges that exactly one of the given faces has, with that face.
    void GetEdgesOnBorder(CAssociationMap<C3DEdge, int>& out, std::span<const int> faces) const;
    /// Flags the faces that are alone on an edge; needs the edge graph.
    void SetBorderFacesStatus();

    /// Point a has become point b: b's faces are now those of both. Returns their number.
    int GraphMergePointConnectivity(int a, int b);
    /// The face is about to go: its points forget it. Returns how many points lost their last face; with `flagRemoved`
    /// those get POINT_REMOVED.
    int GraphRemoveFaceReference(const CGeomInfo* info, int face, bool flagRemoved);

    /// Visits the groups of valid faces connected by edges or by points; see CFaceTagger. Returns their number. The
    /// graph it uses stays in use.
    unsigned TagFaces(CGeomInfo* info, CFaceTagger& tagger, bool byEdges);
    /// Whether the faces hang together by their points. Takes a use of the point-to-face graph that it keeps.
    bool AreFacesConnected(const CGeomInfo* info, std::span<const int> faces);

    /// Removes the invalid faces, after repairing or invalidating degenerate ones (with their fellows in the bundle's
    /// source channels) when `cleanPoints`. `faceMap` receives each old face's new index, 0xFFFFFFFF for a removed one,
    /// and is emptied when nothing was removed.
    bool Clean(const CGeomInfo* info, bool cleanPoints, CUIntArray* faceMap);
    /// The same for a whole mesh: faces, then points that no face uses, then the channels.
    bool Clean(const CGeomInfo* info);

    void Serialize(CArchiveEx& ar) override;

protected:
    ~CFaceList() override = default;

private:
    friend class CFace;
    void MarkChanged();
    void ResizeFlat(size_t faces);
    void FreeGraphs();
    void CreatePointToFaceGraph(const CGeomInfo* info);
    void CleanPointsIndex(const CGeomInfo* info);
    void CopyProperties(unsigned to, unsigned from, const CFaceList& other);
    void StoreCorners(CArchiveEx& ar) const;

    CFaceCorners m_corners;
    CLargeArray<unsigned> m_flagsOfFaces;
    CLargeArray<uint32_t> m_materials;
    bool m_withMaterials;

    CSimpleCollection<int> m_pointGraph;
    CEdgeGraph m_edgeGraph;
    int m_pointGraphUsers = 0, m_edgeGraphUsers = 0;
    std::vector<int> m_mergedFaces; // memory of GraphMergePointConnectivity
    unsigned m_flags = 0;
};
