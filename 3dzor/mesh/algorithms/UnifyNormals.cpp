/*
 * Gives neighbouring faces the same winding, then turns each group so that it looks outward.
 * TagFaces hands the groups to ProcessGroup, which spreads from a first face over shared edges,
 * and over shared points when no edge leads on. Each further face is turned to fit the one that
 * reached it; IsOutward then judges the group as a whole. Flip reverses the corners in place and
 * records it, so the caller learns which faces ended up reversed. The edge and point graphs must
 * exist during the visit.
 */
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/faces/FaceTagger.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/math/Geometry.h"
#include "3dzor/mesh/points/3DPointList.h"

#include <algorithm>
#include <cmath>

namespace {

/// Turns the faces of each connected group the same way round, then outward.
class CUnifyTagger : public CFaceTagger {
public:
    CUnifyTagger(const CGeomInfo* geom, C3DFaceList& faces, CBitArray& flipped)
        : m_list(faces), m_positions(geom->GetSrc3DPointList()->GetPoints()), m_flipped(flipped),
          m_isDone(faces.GetSize()), m_isSettled(m_positions.size()) {
        geom->GetSrc3DPointList()->GetBoundingBox(m_min, m_max);
    }

    void ProcessGroup(std::span<const unsigned> faces) override {
        for (const unsigned face : faces) {
            // A face that is not done yet starts a new spread, and its winding is the measure for
            // the others. m_reached is a queue with two readers: a face found over a point sends
            // the loop back to edges, and the spread ends when both readers are through.
            if (m_isDone[face]) continue;
            Reach(int(face));
            // Neighbours by an edge first; the others only when these are used up.
            for (size_t byEdge = 0, byPoint = 0; byPoint < m_reached.size();) {
                if (byEdge < m_reached.size())
                    ReachOverEdges(m_reached[byEdge++]);
                else
                    ReachOverPoints(m_reached[byPoint++]);
            }
            m_reached.clear();
        }
        if (!IsOutward(faces))
            for (const unsigned face : faces) Flip(int(face));
    }

private:
    std::span<const int> GetCorners(int face) const { return m_list.GetCorners(face); }
    C3DTVector<float> GetNormal(int face) const { return GetPolygonNormal(GetCorners(face), m_positions, true); }

    // Marking the face on entry keeps it from being queued twice.
    void Reach(int face) {
        m_isDone[face] = true;
        m_reached.push_back(face);
    }
    void Flip(int face) {
        std::ranges::reverse(m_list.GetCorners(face));
        // This is a toggle: a face turned by the spread and again with its whole group counts as
        // not flipped.
        m_flipped.SetAt(unsigned(face), !m_flipped[unsigned(face)]);
    }

    // Two faces agree when they run along their common edge in opposite directions. With 1 2 3
    // done, the neighbour 1 2 4 also runs from 1 to 2, so it becomes 4 2 1.
    void ReachOverEdges(int face) {
        const std::span<const int> corners = GetCorners(face);
        for (size_t i = 0; i < corners.size(); i++) {
            const int from = corners[i], to = corners[i + 1 < corners.size() ? i + 1 : 0];
            if (from == to) continue;
            for (const int other : m_list.GetEdgeGraph().GetFaces(C3DEdge::Ordered(from, to))) {
                if (m_isDone[other]) continue;
                CFace cursor;
                m_list.GetFace(unsigned(other), cursor);
                if (cursor.IsFaceEdge(from, to, true) >= 0) Flip(other); // it should run the other way here
                Reach(other);
            }
        }
    }

    /// Faces that share a point and part of an edge with this one, in nearly the same plane.
    void ReachOverPoints(int face) {
        const std::span<const int> corners = GetCorners(face);
        for (size_t i = 0; i < corners.size(); i++) {
            // All faces at a settled point are done, so the other faces that share it need not
            // look again.
            if (m_isSettled[corners[i]]) continue;
            bool isSettled = true;
            for (const int other : m_list.GetFacesConnectedToPoint(corners[i])) {
                if (m_isDone[other]) continue;
                const double cosine = Dot(GetNormal(face), GetNormal(other));
                // 0.9 allows about 26 degrees between the planes, whichever way the faces look. A
                // face refused here may still be reached from another one, so the point stays
                // open.
                if (std::abs(cosine) < 0.9 || !HaveCommonSide(face, other, corners[i])) {
                    isSettled = false;
                    continue;
                }
                if (cosine < 0) Flip(other);
                Reach(other);
            }
            m_isSettled[corners[i]] = isSettled;
        }
    }

    // Compares the two sides that leave the point in one face with the two in the other. 0.995
    // allows about 6 degrees, and the absolute value accepts opposite directions too. `point` must
    // be a corner of both faces.
    bool HaveCommonSide(int a, int b, int point) const {
        C3DTVector<double> sides[2][2];
        for (const int which : {0, 1}) {
            const std::span<const int> corners = GetCorners(which == 0 ? a : b);
            const size_t count = corners.size(), at = size_t(std::ranges::find(corners, point) - corners.begin());
            const C3DTPoint<double> position(m_positions[point]);
            // Adding count keeps the index from going below zero: with 4 corners, the one before
            // corner 0 is 3.
            sides[which][0] = C3DTPoint<double>(m_positions[corners[(at + count - 1) % count]]) - position;
            sides[which][1] = C3DTPoint<double>(m_positions[corners[(at + 1) % count]]) - position;
            for (C3DTVector<double>& side : sides[which]) {
                if (side.Length() <= 1e-15) return false;
                side.Normalize();
            }
        }
        for (const auto& side : sides[0])
            for (const auto& other : sides[1])
                if (std::abs(Dot(side, other)) > 0.995) return true;
        return false;
    }

    /// A closed group encloses a volume, whose sign tells. For any other, asks the face that looks at the nearest side
    /// of the mesh's bounding box. A flat one has no outside: it looks where most of its faces did.
    bool IsOutward(std::span<const unsigned> faces) const {
        const double size = (m_max - m_min).Length();
        C3DTVector<double> area;
        double areas = 0, volume = 0;
        for (const unsigned face : faces) {
            const std::span<const int> corners = GetCorners(int(face));
            if (corners.empty()) continue;
            const C3DTVector<double> own = GetPolygonAreaVector(corners, m_positions);
            area += own;
            areas += own.Length();
            volume += Dot(own, C3DTVector<double>(m_positions[corners[0]]) - C3DTVector<double>(m_min));
        }
        // The area vectors of a closed surface cancel out, which is the first test. For a cube
        // that looks outward, the three faces through m_min add 0 to the volume and the other
        // three a positive amount each, so the sum is positive.
        if (area.Length() <= 1e-6 * areas && std::abs(volume) > 1e-6 * areas * size) return volume > 0;

        // Sides 0 to 2 are the low ends of x, y and z, 3 to 5 the high ends. Each keeps its
        // closest face whose normal lies nearly along the axis; a positive product means that this
        // face looks out of the box.
        double nearest[6], product[6] = {};
        std::ranges::fill(nearest, size);
        for (const unsigned face : faces) {
            C3DFace cursor;
            m_list.GetFace(face, cursor);
            const C3DTVector<float> normal = GetNormal(int(face));
            C3DTPoint<float> center;
            cursor.GetCenter(m_info, center);
            for (int side = 0; side < 6; side++) {
                const int axis = side % 3;
                const double distance = side < 3 ? center[axis] - m_min[axis] : m_max[axis] - center[axis];
                if (distance >= nearest[side] || std::abs(normal[axis]) <= 0.9) continue;
                nearest[side] = distance;
                product[side] = side < 3 ? -normal[axis] : normal[axis];
            }
        }
        int chosen = 0;
        for (int side = 1; side < 6; side++)
            if (nearest[side] < nearest[chosen] && product[side] != 0) chosen = side;
        const int opposite = (chosen + 3) % 6;
        // Equally near to two opposite sides, the group looks out at one and in at the other, so
        // the majority decides: with 3 of 5 faces flipped, 6 <= 5 fails and all are turned, which
        // leaves 2 flipped.
        if (product[chosen] * product[opposite] < 0 && nearest[opposite] - nearest[chosen] <= 1e-6 * size)
            return 2 * std::ranges::count_if(faces, [&](unsigned face) { return m_flipped[face]; }) <=
                   std::ssize(faces);
        // Without any suitable face the product is 0 and the group stays as it is.
        return product[chosen] >= 0;
    }

    C3DFaceList& m_list;
    std::span<const C3DTPoint<float>> m_positions;
    CBitArray& m_flipped;
    C3DTPoint<float> m_min, m_max;
    std::vector<char> m_isDone;
    std::vector<char> m_isSettled; // points all of whose faces are done
    std::vector<int> m_reached;
};

}

bool C3DFaceList::UnifyNormals(CGeomInfo* geom, CBitArray& flipped) {
    flipped.SetSize(uint32_t(GetSize()));
    if (GetSize() == 0) return true;
    CUnifyTagger tagger(geom, *this, flipped);
    InitEdgeToFaceGraph(geom);
    TagFaces(geom, tagger, false);
    DeletePointToFaceGraph(); // which the visit leaves in use
    DeleteEdgeToFaceGraph();
    return true;
}
