#pragma once

#include "3dzor/mesh/collections/DataChunk.h"
#include "3dzor/mesh/math/Point.h"
#include "platform/core/Array.h"
#include "platform/core/Numbers.h"

#include <span>

class CEdgeGraph;
class CFaceList;
class CGeomInfo;

enum _POINTLIST_PROPERTIES : unsigned {
    POINTLIST_CHANGED = 0x1, // since the last UpdateList
};

/// Points or channel values of any one kind, as plain values in one block, with further data of their own. Owners share
/// a list by reference count. What is derived from a list is rebuilt when UpdateList or the change stamp tells of a
/// change; code that writes points in place and wants this says SetFlag(POINTLIST_CHANGED, true).
class CPointList : public CObjectEx, public CInstanciatedObject, public CListWithData {
public:
    int GetSize() const { return m_points.GetSize(); }
    /// Null past the end.
    CPt* ElementAt(int i) { return static_cast<CPt*>(m_points.ElementAt(i)); }
    const CPt* ElementAt(int i) const { return static_cast<const CPt*>(m_points.ElementAt(i)); }
    CPt* operator[](int i) { return ElementAt(i); }
    const CPt* operator[](int i) const { return ElementAt(i); }
    uint32_t GetTypeOfElement() const { return m_points.GetTypeOfElement(); }
    size_t GetSizeOfElement() const { return m_points.GetSizeOfElement(); }

    /// A point's values in the form common to all kinds.
    virtual void To4DPoint(int i, C4DPoint& p) const = 0;
    virtual void From4DPoint(int i, const C4DPoint& p) = 0;

    virtual void SetSize(int size);
    virtual void RemoveAll();
    /// Empties the list and takes storage for `size` points.
    void PreAllocate(int size);
    void FreeExtra();

    /// Takes over the other list's properties and its kinds of data, not its points.
    virtual void Inherit(const CPointList& other);
    virtual CPointList& operator=(const CPointList& other);
    /// Copies a point with its data; false when there is no such point.
    bool CopyPoint(int to, int from) { return CopyPoint(to, from, *this); }
    bool CopyPoint(int to, int from, const CPointList& other);
    /// See CElementArray::Reorder.
    bool Reorder(const uint32_t* order, uint32_t count, bool inverse = false);

    /// Lets every point remember its present index, whatever happens to the list later.
    void SavePointsIndex() { m_data.SaveIndices("POOI"_4cc); }
    /// 0xFFFFFFFF when none was saved.
    uint32_t GetOriginalIndex(uint32_t i) const { return m_data.GetSavedIndex("POOI"_4cc, i); }

    bool IsFlagSet(_POINTLIST_PROPERTIES all) const { return (m_flags & all) == unsigned(all); }
    void SetFlag(_POINTLIST_PROPERTIES bits, bool on);
    /// Drops what was derived from the list when it has changed; true when it had.
    virtual bool UpdateList(const CGeomInfo* info);

    void SetPointsFlags(unsigned bits, bool on);
    /// Points for which "any bit of the mask is set" is `value`.
    int GetNumberOfPoints(unsigned mask, bool value) const;
    /// Points for which "all bits of the mask are set" is `value`.
    int GetNumberOfPoints(_POINT_PROPERTIES mask, bool value) const;

    /// Removes the points that no valid face uses or, without faces, those flagged POINT_REMOVED. `map` receives each
    /// old point's new index, 0xFFFFFFFF for a removed one, and is emptied when nothing was removed. The caller
    /// renumbers the faces.
    bool Clean(const CFaceList* faces, CUIntArray* map);
    /// Flags with POINT_REMOVED the points that no valid face uses; with `keep`, flags set before stay.
    void SetInvalidPoints(const CFaceList& faces, bool keep);
    /// Tells border points from inner ones; with `nearBorder` also the neighbours of border points.
    void SetBorderPointsStatus(const CEdgeGraph& edges, bool nearBorder);

    void Serialize(CArchiveEx& ar) override;

protected:
    /// Takes over the caller's reference to the methods.
    CPointList(CElementMethods* methods, const CPointList* layoutFrom);
    CElementArray m_points;

private:
    CPointList(const CPointList&) = delete;
    /// Calls `body` with the flags of every point.
    template <class Body> void ForAllFlags(Body body);
    void MarkChanged();

    unsigned m_flags = 0;
};

/// The element kinds of point lists: plain values whose bytes in memory are those in streams.
template <class Point, uint32_t type> class CPointMethods : public CElementMethods {
    static_assert(std::is_trivially_copyable_v<Point> && std::is_base_of_v<CPt, Point>);

public:
    size_t GetSizeof() const override { return sizeof(Point); }
    uint32_t GetType() const override { return type; }
    uint32_t GetBaseType() const override { return "PNTS"_4cc; }
    void ConstructElement(void* element) const override { new (element) Point(); }
};

/// A point list of one kind. Point brings To4DPoint(C4DPoint&) and assignment from a C4DPoint, Methods derives from
/// CPointMethods.
template <class Point, class Methods> class CTypedPointList : public CPointList {
public:
    using CPointList::operator=;

    /// All points, for loops.
    std::span<Point> GetPoints() { return m_points.template Elements<Point>(); }
    std::span<const Point> GetPoints() const { return m_points.template Elements<Point>(); }

    /// Null past the end.
    Point* ElementAt(int i) { return static_cast<Point*>(m_points.ElementAt(i)); }
    const Point* ElementAt(int i) const { return static_cast<const Point*>(m_points.ElementAt(i)); }
    Point* operator[](int i) { return ElementAt(i); }
    const Point* operator[](int i) const { return ElementAt(i); }
    Point* GetFirst() { return ElementAt(0); }
    const Point* GetFirst() const { return ElementAt(0); }
    static Point* GetNext(Point* point) { return point + 1; }
    static const Point* GetNext(const Point* point) { return point + 1; }

    /// Returns the new point's index.
    int Add(const Point& point) {
        const Point copy = point; // may stand in this list
        const int i = GetSize();
        SetSize(i + 1);
        GetPoints()[i] = copy;
        return i;
    }

    void To4DPoint(int i, C4DPoint& p) const override { GetPoints()[i].To4DPoint(p); }
    void From4DPoint(int i, const C4DPoint& p) override { GetPoints()[i] = p; }

protected:
    explicit CTypedPointList(const CPointList* layoutFrom) : CPointList(new Methods, layoutFrom) {}
};
