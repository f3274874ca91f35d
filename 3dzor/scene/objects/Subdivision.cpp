/*
 * Each level splits the faces into four and builds new face, point and channel lists beside the
 * old ones, which are read until the level's end and replaced only then. DivideFaces does the
 * splitting for the mesh and its channels alike, and asks its points argument for the successor of
 * a corner, an edge or a face centre. CSmoothPoints answers with positions smoothed from the old
 * mesh, CDividedValues with plain means. Both remember what neighbouring faces share, so that
 * these get the same index and stay connected.
 */
#include "3dzor/scene/objects/Subdivision.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/objects/ObjectKinds.h"

namespace {

using CPosition = C3DTPoint<double>;

/// Makes the new points of a mesh, each when it is first asked for.
class CSmoothPoints {
public:
    CSmoothPoints(C3DObject& mesh, C3DPointList& points)
        : m_geom(&mesh), m_faces(*mesh.GetFaceList()), m_old(*mesh.GetPointList()), m_new(points) {
        // The edge graph has to exist before the border flags are set from it and before m_edges
        // takes its size from it.
        m_faces.InitPointToFaceGraph(&m_geom);
        m_faces.InitEdgeToFaceGraph(&m_geom);
        m_old.SetBorderPointsStatus(m_faces.GetEdgeGraph(), false);
        m_vertices.assign(m_old.GetSize(), -1);
        m_edges.assign(m_faces.GetEdgeGraph().GetCount(), -1);
        m_centres.assign(m_faces.GetSize(), -1);
        m_new.PreAllocate(m_old.GetSize() + int(m_edges.size()));
    }
    ~CSmoothPoints() {
        m_faces.DeleteEdgeToFaceGraph();
        m_faces.DeletePointToFaceGraph();
    }

    int GetVertex(int point, bool isTriangular) {
        int& made = m_vertices[point];
        if (made < 0) {
            const C3DTPoint<float>& old = *m_old.ElementAt(point);
            // A border point keeps its place whichever kind of face asks; the others are computed
            // from the old list, so the order of the faces doesn't matter.
            const bool stays = old.IsFlagSet(POINT_BORDER);
            made = m_new.Add(stays ? old : isTriangular ? SmoothTriangles(point) : SmoothQuadrangles(point));
        }
        return made;
    }

    int GetEdge(int a, int b, bool isTriangular) {
        // Neighbouring faces run along their common edge in opposite directions. Ordering the ends
        // makes (1, 2) and (2, 1) the same edge, and so the same new point.
        const int edge = m_faces.GetEdgeGraph().Find(C3DEdge::Ordered(a, b));
        if (m_edges[edge] >= 0) return m_edges[edge];
        const CPosition ends = GetOld(a) + GetOld(b);
        // This midpoint stays when the edge doesn't lie between exactly two faces. With ends at 0
        // and 8 it is 4; opposite corners at 4 and 12 then move it to 8 * 3/8 + 16/8 = 5.
        const int made = m_edges[edge] = m_new.Add(ToPoint(ends / 2));
        if (isTriangular) {
            int count;
            const int* opposite = m_faces.GetPointsConnectedToEdge(m_helper, a, b, count, true);
            if (count == 2)
                *m_new.ElementAt(made) = ToPoint(ends * (3.0 / 8) + (GetOld(opposite[0]) + GetOld(opposite[1])) / 8);
        } else if (const auto faces = m_faces.GetEdgeGraph().GetFaces(C3DEdge::Ordered(a, b)); faces.size() == 2) {
            // Both centres are fetched first, since making one adds to the list from which the
            // next statement takes elements.
            const int first = GetCentre(faces[0]), second = GetCentre(faces[1]);
            *m_new.ElementAt(made) =
                ToPoint((ends + CPosition(*m_new.ElementAt(first)) + CPosition(*m_new.ElementAt(second))) / 4);
        }
        return made;
    }

    // Remembered, because the edges of neighbouring faces ask for this centre as well as the face
    // itself.
    int GetCentre(int face) {
        if (m_centres[face] < 0) {
            const auto corners = m_faces.GetCorners(face);
            m_centres[face] = m_new.Add(ToPoint(Sum(corners) / double(corners.size())));
        }
        return m_centres[face];
    }

private:
    CPosition GetOld(int point) const { return CPosition(*m_old.ElementAt(point)); }
    static C3DTPoint<float> ToPoint(const CPosition& position) { return C3DTPoint<float>(position); }
    CPosition Sum(std::span<const int> points) const {
        CPosition sum;
        for (const int point : points) sum += GetOld(point);
        return sum;
    }
    /// Sums neighbours; the helper's memory serves the next query.
    CPosition SumNeighbours(int point, _ConnectionInfoType kind, int& count) {
        const int* neighbours = m_faces.GetPointsNeighbourg(m_helper, point, count, kind);
        return Sum({neighbours, size_t(count)});
    }

    C3DTPoint<float> SmoothTriangles(int point) {
        int count;
        const CPosition sum = SumNeighbours(point, NEIGHBOURS_BY_EDGE, count);
        // The weights add up to 1. Six neighbours get 1/16 each and leave 5/8 to the point; three
        // get 3/16 each and leave 7/16.
        const double weight = count == 3 ? 3.0 / 16 : 3.0 / (8 * count);
        return ToPoint(GetOld(point) * (1 - count * weight) + sum * weight);
    }

    C3DTPoint<float> SmoothQuadrangles(int point) {
        int count, acrossCount;
        const CPosition sum = SumNeighbours(point, NEIGHBOURS_BY_EDGE, count);
        const CPosition across = SumNeighbours(point, NEIGHBOURS_ACROSS_FACE, acrossCount);
        // An inner point has as many edges as faces around it. With different counts the weights
        // below would not add up to 1, so the point stays.
        if (count != acrossCount) return *m_old.ElementAt(point);
        // For four neighbours the point keeps 9/16, the edge neighbours share 3/8 and the points
        // across the faces 1/16.
        const double n = count;
        return ToPoint(GetOld(point) * (1 - 1.75 / n) + sum * (1.5 / (n * n)) + across * (0.25 / (n * n)));
    }

    const CGeomInfo m_geom;
    C3DFaceList& m_faces;
    C3DPointList& m_old;
    C3DPointList& m_new;
    CFaceGraphHelper m_helper;
    std::vector<int> m_vertices, m_edges, m_centres; // new points by old points, edges and faces; -1 for none yet
};

/// The same for a channel, whose values are only divided.
class CDividedValues {
public:
    CDividedValues(const CChannel& channel, CPointList& values)
        : m_faces(*channel.GetFaceList()), m_old(*channel.GetPointList()), m_new(values),
          m_vertices(m_old.GetSize(), -1) {}

    int GetVertex(int value, bool) {
        int& made = m_vertices[value];
        if (made < 0) {
            made = Grow();
            m_new.CopyPoint(made, value, m_old);
        }
        return made;
    }
    // Edges are known by their value indices here, not by the mesh's edges. Where a seam gives one
    // mesh edge the values 3 and 4 on one side and 9 and 10 on the other, each side gets a mean of
    // its own.
    int GetEdge(int a, int b, bool) {
        const C3DEdge edge = C3DEdge::Ordered(a, b);
        if (const int* present = m_edges.Find(edge)) return *present;
        const int ends[] = {a, b};
        const int made = AddMean(ends);
        m_edges.Insert(edge, made);
        return made;
    }
    // Needs no memory: DivideFaces asks once per face, and GetEdge of this class uses no centres.
    int GetCentre(int face) { return AddMean(m_faces.GetCorners(face)); }

private:
    int Grow() {
        const int made = m_new.GetSize();
        m_new.SetSize(made + 1);
        return made;
    }
    int AddMean(std::span<const int> values) {
        C4DPoint sum, value;
        for (const int i : values) {
            m_old.To4DPoint(i, value);
            // The first value is assigned, not added, so that the sum takes over its count of
            // components.
            if (sum.count == 0)
                sum = value;
            else
                sum += value;
        }
        const int made = Grow();
        m_new.From4DPoint(made, sum / double(values.size()));
        return made;
    }

    const CFaceList& m_faces;
    const CPointList& m_old;
    CPointList& m_new;
    std::vector<int> m_vertices;
    CHashMap<C3DEdge, int> m_edges;
};

/// Gives each face four successors. Those of a face without valid corners have none.
template <class Points> void DivideFaces(const CFaceList& from, CFaceList& to, int size, Points& points) {
    const bool isTriangular = size == 3;
    to.SetSize(from.GetSize() * 4, size);
    for (int i = 0; i < from.GetSize(); i++) {
        // The successors of face i are 4 * i to 4 * i + 3, even if it is skipped below. The
        // numbering of channel faces thus keeps matching that of the mesh.
        for (int j = 0; j < 4; j++) to.CopyFace(4 * i + j, i, from, true);
        const auto corners = from.GetCorners(i);
        if (!from.IsValid(i) || int(corners.size()) != size) continue;
        const int centre = isTriangular ? -1 : points.GetCentre(i);
        int vertices[4], edges[4];
        for (int j = 0; j < size; j++) vertices[j] = points.GetVertex(corners[j], isTriangular);
        // Edge j runs from corner j to the next one, the last edge back to corner 0.
        for (int j = 0; j < size; j++) edges[j] = points.GetEdge(corners[j], corners[(j + 1) % size], isTriangular);
        CFace face;
        for (int j = 0; j < size; j++) {
            to.GetFace(4 * i + j, face);
            // Successor j keeps corner j and the direction of the old face: for a triangle's
            // corner 0 it is vertex 0, edge 0, edge 2.
            const int before = edges[(j + size - 1) % size];
            if (isTriangular)
                face.SetTriangle(vertices[j], edges[j], before);
            else
                face.SetQuadrangle(vertices[j], edges[j], centre, before);
        }
        if (!isTriangular) continue;
        // The fourth triangle is the middle one, between the three edge points.
        to.GetFace(4 * i + 3, face);
        face.SetTriangle(edges[0], edges[1], edges[2]);
    }
}

}

void Subdivide(C3DObject& mesh, int levels) {
    for (int level = 0; level < levels && mesh.GetFaceNbr() > 0; level++) {
        // The first face decides for the whole level; DivideFaces leaves out faces with another
        // number of corners.
        const int size = int(mesh.GetFaceList()->GetCorners(0).size());
        auto* faces = new C3DFaceList(mesh.GetFaceList());
        auto* points = new C3DPointList(mesh.GetPointList());
        {
            // The block ends the life of this object, whose destructor still needs the old face
            // list to delete the graphs from, before SetFaceList replaces that list.
            CSmoothPoints smooth(mesh, *points);
            DivideFaces(*mesh.GetFaceList(), *faces, size, smooth);
        }
        points->FreeExtra();
        auto* channels = CDependentChannels::Create();
        for (const CChannel* channel : WalkChannels(mesh.GetChannels())) {
            // Channels that are skipped here are missing from the new set, and so from the divided
            // mesh.
            if (!channel->GetFaceList() || channel->IsFlagSet(CHANNEL_DERIVED)) continue;
            CChannel* divided = channel->Copy(CChannel::COPY_ID | CChannel::COPY_NO_LISTS);
            CDividedValues values(*channel, *divided->GetPointList());
            DivideFaces(*channel->GetFaceList(), *divided->GetFaceList(), size, values);
            divided->FreeExtra();
            channels->AddChannel(divided);
        }
        mesh.SetChannels(channels);
        mesh.SetFaceList(faces);
        mesh.SetPointList(points);
    }
}
