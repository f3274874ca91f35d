#pragma once

#include "3dzor/mesh/collections/Edge.h"

#include <span>

class CFaceList;
class CGeomInfo;
class CPointList;

/// Visitor of the groups of connected faces that CFaceList::TagFaces finds.
class CFaceTagger {
public:
    virtual ~CFaceTagger() = default;

    /// False stops before anything is done.
    virtual bool InitProcess(CGeomInfo*) { return true; }
    virtual void EndProcess(unsigned /*groups*/) {}
    virtual void BeginNewGroup(unsigned /*group*/, unsigned /*firstFace*/) {}
    /// Whether neighbours of a face across a point, or across an edge, join its group. The candidates are in no group
    /// yet; false rejects all of them, and one set to -1 is rejected alone.
    virtual bool BelongToGroup(unsigned /*face*/, unsigned /*point*/, std::span<int> /*candidates*/) { return true; }
    virtual bool BelongToGroup(unsigned /*face*/, const C3DEdge&, std::span<int> /*candidates*/) { return true; }
    /// A finished group, its faces in the order in which they were reached.
    virtual void ProcessGroup(std::span<const unsigned> faces) = 0;

protected:
    friend class CFaceList;
    CGeomInfo* m_info = nullptr;
    CPointList* m_points = nullptr;
    CFaceList* m_faces = nullptr; // the list being visited
};
