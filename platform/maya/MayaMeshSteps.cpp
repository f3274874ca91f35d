/*
 * Changes the faces of a mesh in place: deletes, merges, reverses, extrudes or divides them, sets
 * which edges are smooth, and appends another mesh. Steps that keep normals first bring them to
 * one for each corner, because fans change with the edges. Deleting, reversing and extruding then
 * list an old corner for each new one, and the values of corners follow that list. Deleting and
 * extruding end by dropping edges and points that no corner uses, which renumbers the rest.
 * Deleting, extruding and dividing return for each face the index of an old face it comes from.
 */
#include "platform/maya/MayaMeshSteps.h"

#include "platform/core/JoinedSets.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numeric>
#include <unordered_map>
#include <utility>

namespace {

// ReverseFaces tells a missing normal by equality with this, so all three parts of a mark must
// stay unchanged.
constexpr MayaFloat3 kNoNormal{CMayaMesh::kNoNormal, CMayaMesh::kNoNormal, CMayaMesh::kNoNormal};

// The old values are taken out first, so places may repeat, skip or reorder them: of a, b, c the
// places 2, 0, 0 make c, a, a. Each place must lie within the old values.
template <class Value> void Pick(std::vector<Value>& values, const std::vector<uint32_t>& places) {
    const std::vector<Value> old = std::exchange(values, {});
    values.reserve(places.size());
    for (const uint32_t place : places) values.push_back(old[place]);
}

/// Says of each new corner what was said of an old one.
void PickCornerValues(CMayaMesh& mesh, const std::vector<uint32_t>& corners) {
    // Sets need an id for each old corner here, and normals must be none or one for each old
    // corner, so SpreadNormals has to come first.
    for (auto& [index, set] : mesh.uvSets) Pick(set.ids, corners);
    for (auto& [index, set] : mesh.colorSets) Pick(set.ids, corners);
    if (!mesh.normals.empty()) Pick(mesh.normals, corners);
}

/// Removes what is not marked; returns the new index of each element.
template <class Element> std::vector<int> Compact(std::vector<Element>& elements, const std::vector<bool>& isUsed) {
    std::vector<int> places(elements.size(), -1);
    int count = 0;
    // The count never passes i, so copying forwards overwrites nothing that is still to be read.
    // Marks of yes, no, yes give the places 0, -1, 1.
    for (size_t i = 0; i < elements.size(); i++)
        if (isUsed[i]) elements[size_t(count)] = elements[i], places[i] = count++;
    elements.resize(size_t(count));
    return places;
}

void DropUnused(CMayaMesh& mesh) {
    std::vector<bool> edges(mesh.edges.size()), points(mesh.points.size());
    for (size_t corner = 0; corner < mesh.GetCornerCount(); corner++) edges[mesh.GetEdge(corner)] = true;
    // Edges go before points, since a point stays only if a remaining edge names it. An edge run
    // backwards is turned over, renumbered and turned back, so its direction survives.
    const std::vector<int> newEdges = Compact(mesh.edges, edges);
    for (int& edge : mesh.cornerEdges) edge = edge < 0 ? ~newEdges[size_t(~edge)] : newEdges[size_t(edge)];
    for (const CMayaMesh::Edge& edge : mesh.edges) points[size_t(edge.from)] = points[size_t(edge.to)] = true;
    const std::vector<int> newPoints = Compact(mesh.points, points);
    for (CMayaMesh::Edge& edge : mesh.edges)
        edge.from = newPoints[size_t(edge.from)], edge.to = newPoints[size_t(edge.to)];
}

/// Makes the faces anew of some of the old corners.
void RebuildFaces(CMayaMesh& mesh, const std::vector<uint32_t>& corners, std::vector<uint32_t> faceStarts,
                  std::vector<uint32_t> holeStarts) {
    PickCornerValues(mesh, corners);
    Pick(mesh.cornerEdges, corners);
    mesh.faceStarts = std::move(faceStarts);
    mesh.holeStarts = std::move(holeStarts);
    // Has to come last, as it finds the used edges by the new corners.
    DropUnused(mesh);
}

uint32_t GetNextCorner(const CMayaMesh& mesh, size_t face, uint32_t corner) {
    // Runs round the face as one loop and does not look at holeStarts, so it suits faces without
    // holes.
    return corner + 1 < mesh.GetFaceEnd(face) ? corner + 1 : mesh.faceStarts[face];
}

template <size_t width>
void AppendSets(std::map<int, CMayaValueSet<width>>& sets, size_t corners,
                const std::map<int, CMayaValueSet<width>>& added, size_t addedCorners) {
    for (const auto& [index, set] : added) {
        CMayaValueSet<width>& whole = sets[index];
        if (whole.name.empty()) whole.name = set.name;
        // The added values go behind those already there: with 3 of them, id 2 becomes 5, while -1
        // stays as it is. A set that only the added mesh has starts empty and gets -1 for the
        // older corners.
        const int offset = int(whole.values.size());
        whole.values.insert(whole.values.end(), set.values.begin(), set.values.end());
        whole.ids.resize(corners, -1);
        for (const int id : set.ids) whole.ids.push_back(id < 0 ? -1 : id + offset);
    }
    // Sets that the added mesh lacks are still too short, and get -1 for its corners.
    for (auto& [index, set] : sets) set.ids.resize(corners + addedCorners, -1);
}

/// Keys of hash maps.
uint64_t GetKey(int first, int second) { return uint64_t(first) << 32 | uint32_t(second); }

/// The middle of a face's outline, and axes of which the last is its normal.
struct CFaceFrame {
    CFaceFrame(const CMayaMesh& mesh, size_t face) {
        const uint32_t first = mesh.faceStarts[face];
        double outline = 0;
        for (const uint32_t corner : mesh.GetCorners(face)) {
            const MayaVector a = ToVector(mesh.GetPlace(corner));
            const MayaVector b = ToVector(mesh.GetPlace(GetNextCorner(mesh, face, corner)));
            const double length = GetDistance(a, b);
            // Each side counts by its length, so a further point on a straight side does not shift
            // the centre, as it would in a plain mean of the corners.
            centre += (a + b) * (length / 2);
            outline += length;
        }
        // The outline has no length when all corners lie in one place; the first of them is then
        // the centre, and nothing is divided by zero.
        centre = outline > 0 ? centre * (1 / outline) : ToVector(mesh.GetPlace(first));
        constexpr double kUpright = 0.9999;
        const MayaVector z = ToVector(Normalized(mesh.GetArea(first, mesh.GetFaceEnd(face))));
        // The x axis is the world's x laid flat into the face, or the world's z when the normal
        // points almost along x and too little would be left. A normal of (0, 0, 1) gives the axes
        // x, y, z; a normal of (1, 0, 0) gives (0, 0, 1), (0, -1, 0), (1, 0, 0).
        const size_t along = std::abs(z.x) > kUpright ? 2 : 0;
        MayaVector x = z * -z[along];
        x[along] += 1;
        x = ToVector(Normalized(x));
        axes = {x, Cross(z, x), z};
    }

    MayaVector centre;
    std::array<MayaVector, 3> axes;
};

/// Moves faces onto copies of their points and edges, one for each piece of them, and adds faces from the outlines of
/// the pieces to those of the copies.
class CExtrusion {
public:
    CExtrusion(CMayaMesh& mesh, const CMayaExtrusion& extrusion)
        : m_mesh(mesh), m_extrusion(extrusion), m_pointCount(int(mesh.points.size())), m_origins(mesh.GetFaceCount()),
          m_corners(mesh.GetCornerCount()) {
        // Old faces and corners come from themselves. What is added goes behind them, so old faces
        // keep their indices.
        std::iota(m_origins.begin(), m_origins.end(), 0);
        std::iota(m_corners.begin(), m_corners.end(), 0u);
    }

    /// Returns the face that each face comes from.
    std::vector<int> Run(const MayaChoice& faces) {
        FindPieces(faces);
        // All chosen faces have to add their share before a copy is placed, as it is a mean over
        // its piece. Copy i then becomes point m_pointCount + i, and the new edges count on that.
        for (const auto& [piece, face] : m_chosen) CopyPoints(piece, size_t(face));
        for (const Copy& copy : m_copies) m_mesh.points.push_back(ToFloats(copy.sum * (1.0 / copy.count)));
        // By piece and then by face, so that the sides of one piece lie together.
        std::ranges::sort(m_chosen);
        // Sides are found by the old edges of the corners, which MoveToCopies overwrites, so all
        // sides are added before the first face moves.
        for (const auto& [piece, face] : m_chosen) AddSides(piece, size_t(face));
        for (const auto& [piece, face] : m_chosen) MoveToCopies(piece, size_t(face));
        // Comes after the move, so that the sides also take over the marks for missing normals
        // from the corners they copy.
        PickCornerValues(m_mesh, m_corners);
        // The corner count is still the old one here, so the starts must be added before the
        // sides' edges are. With 24 old corners and two sides, the starts are 24 and 28.
        for (size_t start = m_mesh.GetCornerCount(); start < m_corners.size(); start += 4)
            m_mesh.faceStarts.push_back(uint32_t(start));
        m_mesh.cornerEdges.insert(m_mesh.cornerEdges.end(), m_sides.begin(), m_sides.end());

        // Judges just the edges of the sides: the old outline, its copy and the bridges. Edges
        // elsewhere keep their smoothness.
        MayaChoice newEdges(m_mesh.edges.size());
        for (const int side : m_sides) newEdges[size_t(std::max(side, ~side))] = true;
        SmoothEdges(m_mesh, newEdges, m_extrusion.smoothAngle);
        DropUnused(m_mesh);
        return std::move(m_origins);
    }

private:
    struct Copy { // of a point
        int original, count, bridge;
        MayaVector sum;
    };

    // Chosen faces that share an edge are joined through the first of them to use it. Unless faces
    // are kept together, each is a piece of its own, even beside another.
    void FindPieces(const MayaChoice& faces) {
        CJoinedSets pieces(faces.size());
        std::vector<int> firstFaces(m_mesh.edges.size(), -1);
        for (size_t face = 0; face < m_mesh.GetFaceCount(); face++) {
            if (!faces[face]) continue;
            for (const uint32_t corner : m_mesh.GetCorners(face)) {
                int& first = firstFaces[m_mesh.GetEdge(corner)];
                if (first < 0) first = int(face);
                if (m_extrusion.keepsTogether) pieces.Join(first, int(face));
            }
        }
        for (size_t face = 0; face < m_mesh.GetFaceCount(); face++)
            if (faces[face]) m_chosen.emplace_back(pieces.Find(int(face)), int(face));
    }

    /// A copy lies in the middle of where the faces of its piece want it.
    void CopyPoints(int piece, size_t face) {
        const CFaceFrame frame(m_mesh, face);
        for (const uint32_t corner : m_mesh.GetCorners(face)) {
            const int point = m_mesh.GetPoint(corner);
            // The piece is part of the key, so two pieces that touch at a point get a copy each
            // and can move apart.
            const auto [place, isNew] = m_copyOfPoint.try_emplace(GetKey(piece, point), int(m_copies.size()));
            if (isNew) m_copies.push_back({point, 0, -1, {}});
            const MayaVector from = ToVector(m_mesh.GetPlace(corner)) - frame.centre;
            // The offset is split along the face's axes, scaled and shifted there. With a scale of
            // 1 and a shift of 1 along the normal, faces with the normals x and z want a shared
            // point p at p + (1, 0, 0) and p + (0, 0, 1); the mean is p + (0.5, 0, 0.5).
            MayaVector to = frame.centre;
            for (size_t i = 0; i < 3; i++)
                to += frame.axes[i] * (m_extrusion.scale[i] * Dot(from, frame.axes[i]) + m_extrusion.shift[i]);
            Copy& copy = m_copies[size_t(place->second)];
            copy.sum += to;
            copy.count++;
            // The -1 says that the edge has no copy yet; the number beside it counts the piece's
            // corners that run the edge. AddSides needs the counts of the whole piece.
            m_copyOfEdge.try_emplace(GetKey(piece, m_mesh.GetEdge(corner)), -1, 0).first->second.second++;
        }
    }

    void AddSides(int piece, size_t face) {
        for (const uint32_t corner : m_mesh.GetCorners(face)) {
            const int run = m_mesh.cornerEdges[corner];
            auto& [copy, uses] = m_copyOfEdge.at(GetKey(piece, m_mesh.GetEdge(corner)));
            // Taken by value, since adding edges below may move the array.
            const CMayaMesh::Edge old = m_mesh.edges[m_mesh.GetEdge(corner)];
            const int from = m_copyOfPoint.at(GetKey(piece, old.from)), to = m_copyOfPoint.at(GetKey(piece, old.to));
            // Edges within the piece need a copy too, because the moved faces run along it.
            if (copy < 0) {
                copy = int(m_mesh.edges.size());
                m_mesh.edges.push_back({m_pointCount + from, m_pointCount + to, old.isSmooth});
            }
            if (uses != 1) continue; // within the piece
            const int first = GetBridge(run < 0 ? to : from), second = GetBridge(run < 0 ? from : to);
            // The side runs along the old edge, over the second bridge, back along the copy and
            // over the first bridge to its start. It takes the moved face's former direction on
            // the old edge and the opposite one on the copy, so faces that ran opposite ways
            // before still do.
            m_sides.insert(m_sides.end(), {run, second, run < 0 ? copy : ~copy, ~first});
            const uint32_t next = GetNextCorner(m_mesh, face, corner);
            // The two corners at the copies take the values of the old corners they rose from, in
            // the order of the four edges above.
            m_corners.insert(m_corners.end(), {corner, next, next, corner});
            m_origins.push_back(int(face));
        }
    }
    /// The edge from a point to its copy.
    int GetBridge(int index) {
        Copy& copy = m_copies[size_t(index)];
        // Made at the first request and shared by the sides that meet at the point. It leads from
        // the original to the copy, so a side that comes back runs it as ~first.
        if (copy.bridge < 0) {
            copy.bridge = int(m_mesh.edges.size());
            m_mesh.edges.push_back({copy.original, m_pointCount + index, false});
        }
        return copy.bridge;
    }

    void MoveToCopies(int piece, size_t face) {
        for (const uint32_t corner : m_mesh.GetCorners(face)) {
            int& run = m_mesh.cornerEdges[corner];
            const int copy = m_copyOfEdge.at(GetKey(piece, m_mesh.GetEdge(corner))).first;
            // The copy keeps the direction of its original, so the face runs along it with the
            // same sign.
            run = run < 0 ? ~copy : copy;
            // The face may turn as its points move, so its old normals no longer hold; GetNormals
            // computes those that are marked.
            if (!m_mesh.normals.empty()) m_mesh.normals[corner] = kNoNormal;
        }
    }

    CMayaMesh& m_mesh;
    const CMayaExtrusion& m_extrusion;
    const int m_pointCount;                    // without the copies
    std::vector<std::pair<int, int>> m_chosen; // faces with their pieces
    std::vector<Copy> m_copies;
    std::unordered_map<uint64_t, int> m_copyOfPoint;                // by piece and point
    std::unordered_map<uint64_t, std::pair<int, int>> m_copyOfEdge; // with the number of the piece's faces beside it
    std::vector<int> m_sides;                                       // the edges of the new faces' corners
    std::vector<int> m_origins;
    std::vector<uint32_t> m_corners; // those that the values come from
};

/// Divides each chosen face into quadrangles around its middle. When it rounds the mesh, points move as well.
class CDivision {
public:
    CDivision(CMayaMesh& mesh, const MayaChoice& faces, bool isRounding)
        : m_mesh(mesh), m_faces(faces), m_centres(mesh.GetFaceCount()), m_centresBeside(mesh.edges.size()),
          m_usesOfEdge(mesh.edges.size()), m_middles(mesh.edges.size(), -1), m_middleOfFace(mesh.GetFaceCount(), -1),
          m_halves(mesh.edges.size(), -1), m_around(isRounding ? mesh.points.size() : 0) {}

    /// Returns the face that each face comes from.
    std::vector<int> Run() {
        // The order matters: middles need the centres, and they need whole edges, so halving comes
        // after. Faces are then written to new arrays, while the old corners stay readable until
        // the end.
        FindCentres();
        AddPoints();
        HalveEdges();
        for (size_t face = 0; face < m_mesh.GetFaceCount(); face++) {
            if (m_faces[face])
                DivideFace(face);
            else
                KeepFace(face);
        }
        // The sources name old corners, and means over a face read its old corners, so values are
        // divided before the new arrays replace the old.
        DivideValues(m_mesh.uvSets);
        DivideValues(m_mesh.colorSets);
        m_mesh.cornerEdges = std::move(m_cornerEdges);
        m_mesh.faceStarts = std::move(m_faceStarts);
        return std::move(m_origins);
    }

private:
    // Sums rather than means; RoundPoint divides them. One edge without exactly two chosen faces
    // beside it is enough to clear isInner.
    struct Surroundings { // of a point
        MayaVector centres, middles;
        int faces = 0, edges = 0;
        bool isInner = true;
    };
    /// Where the values of a new corner come from: an old one, the middle to the one behind it, or the face's.
    enum Place { kCorner, kMiddle, kCentre };
    struct Source {
        Place place;
        uint32_t corner, next;
        int face;
    };

    MayaVector GetPlace(int point) const { return ToVector(m_mesh.points[size_t(point)]); }
    bool IsRounding() const { return !m_around.empty(); }

    void FindCentres() {
        for (size_t face = 0; face < m_mesh.GetFaceCount(); face++) {
            if (!m_faces[face]) continue;
            const auto corners = m_mesh.GetCorners(face);
            for (const uint32_t corner : corners)
                m_centres[face] += ToVector(m_mesh.GetPlace(corner)) * (1.0 / corners.size());
            // A second pass, because the centre is complete only after the first.
            for (const uint32_t corner : corners) {
                m_usesOfEdge[m_mesh.GetEdge(corner)]++;
                m_centresBeside[m_mesh.GetEdge(corner)] += m_centres[face];
            }
        }
    }

    /// Behind the old ones: one in the middle of each edge, then one in each face.
    void AddPoints() {
        const size_t pointCount = m_mesh.points.size();
        std::vector<MayaFloat3> added;
        for (size_t edge = 0; edge < m_mesh.edges.size(); edge++) {
            // Called for undivided edges as well: it also enters the edge at both end points,
            // which RoundPoint needs to know of to leave the points around the chosen area in
            // place.
            const MayaVector middle = FindMiddle(edge);
            if (m_usesOfEdge[edge] == 0) continue;
            m_middles[edge] = int(pointCount + added.size());
            added.push_back(ToFloats(middle));
        }
        for (size_t face = 0; face < m_mesh.GetFaceCount(); face++) {
            if (!m_faces[face]) continue;
            m_middleOfFace[face] = int(pointCount + added.size());
            added.push_back(ToFloats(m_centres[face]));
            if (!IsRounding()) continue;
            for (const uint32_t corner : m_mesh.GetCorners(face)) {
                Surroundings& point = m_around[size_t(m_mesh.GetPoint(corner))];
                point.centres += m_centres[face];
                point.faces++;
            }
        }
        // Points move only now, since each middle was found from the old places of both ends.
        for (size_t point = 0; point < m_around.size(); point++) RoundPoint(point);
        m_mesh.points.insert(m_mesh.points.end(), added.begin(), added.end());
    }
    MayaVector FindMiddle(size_t i) {
        const CMayaMesh::Edge& edge = m_mesh.edges[i];
        const MayaVector middle = (GetPlace(edge.from) + GetPlace(edge.to)) * 0.5;
        if (!IsRounding()) return middle;
        for (const int end : {edge.from, edge.to}) {
            Surroundings& point = m_around[size_t(end)];
            point.middles += middle;
            point.edges++;
            point.isInner = point.isInner && m_usesOfEdge[i] == 2;
        }
        // An edge between two chosen faces gets the mean of its two ends and the two centres. If
        // its middle is at height 0 and both centres are at -1, the sum is -2 and the new point
        // lies at -0.5. Other edges are halved exactly.
        return m_usesOfEdge[i] == 2 ? (middle + m_centresBeside[i] * 0.5) * 0.5 : middle;
    }
    void RoundPoint(size_t i) {
        const Surroundings& point = m_around[i];
        const double n = point.edges;
        // Points at the border of the chosen area stay where they are. Below three edges the first
        // weight would turn negative.
        if (!point.isInner || point.edges < 3 || point.edges != point.faces) return;
        // The Catmull-Clark rule; its weights (n - 3) / n, 1 / n and 2 / n add up to 1. At the
        // corner (1, 1, 1) of a cube from -1 to 1, n is 3, the centres add up to (1, 1, 1) and the
        // middles to (2, 2, 2), which gives 1/9 + 4/9 = 5/9 on each axis.
        m_mesh.points[i] =
            ToFloats(GetPlace(int(i)) * ((n - 3) / n) + point.centres * (1 / (n * n)) + point.middles * (2 / (n * n)));
    }

    /// An edge i that is divided becomes its first half, and m_halves[i] the second.
    void HalveEdges() {
        // The bound is the old number of edges, so the halves added on the way are not halved
        // again.
        for (size_t i = 0; i < m_halves.size(); i++) {
            if (m_middles[i] < 0) continue;
            m_halves[i] = int(m_mesh.edges.size());
            // The second half needs the old end, so it is added before the first one is cut short.
            m_mesh.edges.push_back({m_middles[i], m_mesh.edges[i].to, m_mesh.edges[i].isSmooth});
            m_mesh.edges[i].to = m_middles[i];
        }
    }
    int GetHalf(int run, bool isFirst) const {
        const int half = m_halves[size_t(std::max(run, ~run))];
        // With edge 5 and its second half 12, a forward run is 5 and then 12. Backwards it starts
        // at the far end: ~12 and then ~5.
        return run >= 0 ? (isFirst ? run : half) : (isFirst ? ~half : run);
    }

    void BeginFace(size_t face) {
        m_faceStarts.push_back(uint32_t(m_cornerEdges.size()));
        m_origins.push_back(int(face));
    }
    void AddCorner(int edge, Place place, uint32_t corner, size_t face) {
        m_cornerEdges.push_back(edge);
        m_sources.push_back({place, corner, GetNextCorner(m_mesh, face, corner), int(face)});
    }
    /// It gets the middles that its neighbours need.
    void KeepFace(size_t face) {
        BeginFace(face);
        for (const uint32_t corner : m_mesh.GetCorners(face)) {
            const int run = m_mesh.cornerEdges[corner];
            // A divided neighbour has split the edge, so this face must run both halves, with one
            // more corner between them. Otherwise it would stop at the middle and leave a gap in
            // its loop.
            const bool isDivided = m_middles[m_mesh.GetEdge(corner)] >= 0;
            AddCorner(isDivided ? GetHalf(run, true) : run, kCorner, corner, face);
            if (isDivided) AddCorner(GetHalf(run, false), kMiddle, corner, face);
        }
    }
    void DivideFace(size_t face) {
        const uint32_t first = m_mesh.faceStarts[face], end = m_mesh.GetFaceEnd(face), size = end - first;
        // The spokes take consecutive indices, so the one of a corner is found by its offset in
        // the face. They have to be added before the loop below uses them.
        const int spokes = int(m_mesh.edges.size()); // from the middle of the edge at each corner to that of the face
        for (uint32_t corner = first; corner < end; corner++)
            m_mesh.edges.push_back({m_middles[m_mesh.GetEdge(corner)], m_middleOfFace[face], true});
        for (uint32_t i = 1; i <= size; i++) {
            // The first quadrangle lies at the second corner and the last at the first: for four
            // corners the order is 1, 2, 3, 0.
            const uint32_t corner = first + i % size, before = first + (i - 1) % size;
            BeginFace(face);
            // From the corner to the middle of its edge, to the middle of the face, to the middle
            // of the edge before and back. The spoke of the edge before is run outwards, hence the
            // ~.
            AddCorner(GetHalf(m_mesh.cornerEdges[corner], true), kCorner, corner, face);
            AddCorner(spokes + int(corner - first), kMiddle, corner, face);
            AddCorner(~(spokes + int(before - first)), kCentre, corner, face);
            AddCorner(GetHalf(m_mesh.cornerEdges[before], false), kMiddle, before, face);
        }
    }

    template <size_t width> void DivideValues(std::map<int, CMayaValueSet<width>>& sets) const {
        for (auto& [index, set] : sets) DivideValues(set);
    }
    template <size_t width> void DivideValues(CMayaValueSet<width>& set) const {
        // Differs from -1, which is a settled answer: a face with a corner that has no value.
        // Without the difference that face would be tried again for each quadrangle.
        constexpr int kUnknown = -2;
        std::unordered_map<uint64_t, int> middleValues;
        std::vector<int> ids, centreValues(m_centres.size(), kUnknown);
        for (const Source& source : m_sources) {
            const int a = set.ids[source.corner], b = set.ids[source.next];
            if (source.place == kCorner) {
                ids.push_back(a);
            } else if (source.place == kMiddle) {
                // The smaller id comes first, so two faces that run an edge opposite ways share
                // one new value. Where a seam gives them different ids, each side gets its own.
                const auto [place, isNew] = middleValues.try_emplace(GetKey(std::min(a, b), std::max(a, b)), -1);
                if (isNew) place->second = AddMean(set, std::array{source.corner, source.next});
                ids.push_back(place->second);
            } else {
                int& centre = centreValues[size_t(source.face)];
                if (centre == kUnknown) centre = AddMean(set, m_mesh.GetCorners(size_t(source.face)));
                ids.push_back(centre);
            }
        }
        // Replaced only now, as the means above read the ids of the old corners.
        set.ids = std::move(ids);
    }
    /// Returns its index, -1 when a corner has no value.
    template <size_t width, class Corners> static int AddMean(CMayaValueSet<width>& set, const Corners& corners) {
        std::array<float, width> mean{};
        for (const uint32_t corner : corners) {
            // Leaves before a value is stored, so a mean is never taken over some of the corners
            // alone.
            if (set.ids[corner] < 0) return -1;
            for (size_t i = 0; i < width; i++)
                mean[i] += set.values[size_t(set.ids[corner])][i] / float(corners.size());
        }
        set.values.push_back(mean);
        return int(set.values.size()) - 1;
    }

    CMayaMesh& m_mesh;
    const MayaChoice& m_faces;
    std::vector<MayaVector> m_centres, m_centresBeside; // of the faces, and their sums at the edges
    std::vector<int> m_usesOfEdge, m_middles, m_middleOfFace, m_halves;
    std::vector<Surroundings> m_around; // empty unless the mesh is rounded
    std::vector<Source> m_sources;
    std::vector<int> m_origins, m_cornerEdges;
    std::vector<uint32_t> m_faceStarts;
};

}

std::vector<int> DeleteFaces(CMayaMesh& mesh, const MayaChoice& faces) {
    mesh.SpreadNormals();
    std::vector<int> origins;
    std::vector<uint32_t> corners, loops, faceStarts, holeStarts;
    for (size_t face = 0; face < mesh.GetFaceCount(); face++) {
        if (faces[face]) continue;
        mesh.GetLoops(face, loops);
        // The last entry is the face's end and starts no loop. If 4 corners are kept so far, loops
        // of 8, 12, 15 start a face at 4 and a hole at 8. This must come before the corners are
        // copied, since their count is the offset.
        for (size_t i = 0; i + 1 < loops.size(); i++)
            (i == 0 ? faceStarts : holeStarts).push_back(uint32_t(corners.size()) + loops[i] - loops[0]);
        std::ranges::copy(mesh.GetCorners(face), std::back_inserter(corners));
        origins.push_back(int(face));
    }
    RebuildFaces(mesh, corners, std::move(faceStarts), std::move(holeStarts));
    return origins;
}

std::vector<int> DeleteEdges(CMayaMesh& mesh, const MayaChoice& edges) {
    constexpr uint32_t kNone = UINT32_MAX;
    mesh.SpreadNormals();
    // The other use of the edge at each corner, when it goes away.
    std::vector<uint32_t> others(mesh.GetCornerCount(), kNone), next(mesh.GetCornerCount());
    std::vector<int> usesOfEdge(mesh.edges.size()), faceOfCorner(mesh.GetCornerCount());
    for (size_t corner = 0; corner < mesh.GetCornerCount(); corner++) usesOfEdge[mesh.GetEdge(corner)]++;
    std::vector<uint32_t> firstUses(mesh.edges.size(), kNone);
    for (size_t face = 0; face < mesh.GetFaceCount(); face++) {
        for (const uint32_t corner : mesh.GetCorners(face)) {
            next[corner] = GetNextCorner(mesh, face, corner);
            faceOfCorner[corner] = int(face);
            const int edge = mesh.GetEdge(corner);
            // An edge goes away only when exactly two corners use it and run it opposite ways. Any
            // other chosen edge stays, as there is no matching use through which the outline could
            // go on.
            if (!edges[edge] || usesOfEdge[edge] != 2) continue;
            const uint32_t first = std::exchange(firstUses[edge], corner);
            if (first != kNone && mesh.cornerEdges[first] == ~mesh.cornerEdges[corner])
                others[first] = corner, others[corner] = first;
        }
    }
    // Both uses may lie in one face; it then just loses the edge, and its outline may fall apart
    // into several loops.
    CJoinedSets joined(mesh.GetFaceCount());
    for (uint32_t corner = 0; corner < others.size(); corner++)
        if (others[corner] != kNone) joined.Join(faceOfCorner[corner], faceOfCorner[others[corner]]);

    std::vector<std::vector<std::vector<uint32_t>>> loops(mesh.GetFaceCount()); // of the joined faces
    std::vector<bool> isDone(others.size());
    for (uint32_t start = 0; start < others.size(); start++) {
        // Walks begin at edges that stay. A face whose edges all go away therefore gets no loop
        // and vanishes.
        if (isDone[start] || others[start] != kNone) continue;
        std::vector<uint32_t>& loop = loops[size_t(joined.Find(faceOfCorner[start]))].emplace_back();
        for (uint32_t corner = start; !isDone[corner];) {
            isDone[corner] = true;
            loop.push_back(corner);
            // Where an edge goes away, the walk crosses to its other use and takes the corner
            // after that. If quadrangles 0 to 3 and 4 to 7 share the edge at corners 1 and 7, the
            // loop is 0, 4, 5, 6, 2, 3.
            corner = next[corner];
            while (others[corner] != kNone) corner = next[others[corner]];
        }
    }

    std::vector<int> origins;
    std::vector<uint32_t> corners, faceStarts, holeStarts;
    for (size_t face = 0; face < loops.size(); face++) {
        // The squared length of twice the loop's area. Only the order matters, so no root is
        // taken, and the largest loop becomes the outline.
        const auto getArea = [&](const std::vector<uint32_t>& loop) {
            MayaVector area;
            for (size_t i = 0; i < loop.size(); i++)
                area += Cross(ToVector(mesh.GetPlace(loop[i])), ToVector(mesh.GetPlace(loop[(i + 1) % loop.size()])));
            return Dot(area, area);
        };
        if (loops[face].size() > 1) std::ranges::stable_sort(loops[face], std::greater(), getArea); // holes come behind
        for (const std::vector<uint32_t>& loop : loops[face]) {
            const bool isOutline = &loop == &loops[face].front();
            (isOutline ? faceStarts : holeStarts).push_back(uint32_t(corners.size()));
            // This is the face that stands for the joined set, so a merged face names just one of
            // those it was made from.
            if (isOutline) origins.push_back(int(face));
            corners.insert(corners.end(), loop.begin(), loop.end());
        }
    }
    RebuildFaces(mesh, corners, std::move(faceStarts), std::move(holeStarts));
    return origins;
}

void ReverseFaces(CMayaMesh& mesh, const MayaChoice& faces) {
    mesh.SpreadNormals();
    std::vector<uint32_t> corners(mesh.GetCornerCount()), loops;
    std::iota(corners.begin(), corners.end(), 0u);
    // A copy to read from, as the loop overwrites the edges that later corners still need.
    const std::vector<int> edges = mesh.cornerEdges;
    for (size_t face = 0; face < mesh.GetFaceCount(); face++) {
        if (!faces[face]) continue;
        mesh.GetLoops(face, loops);
        for (size_t loop = 1; loop < loops.size(); loop++) {
            const uint32_t first = loops[loop - 1], size = loops[loop] - first;
            for (uint32_t i = 0; i < size; i++) {
                // Each loop keeps its first corner, so faceStarts and holeStarts stay valid: 0, 1,
                // 2, 3 becomes 0, 3, 2, 1. The edge after a corner is now the one that led to it,
                // run backwards, so corner 0 gets ~edges[3].
                corners[first + i] = first + (size - i) % size;
                mesh.cornerEdges[first + i] = ~edges[first + size - 1 - i];
            }
        }
        if (mesh.normals.empty()) continue;
        // Marks are passed over, because a negated one would no longer equal kNoNormal.
        for (uint32_t corner = loops.front(); corner < loops.back(); corner++)
            if (mesh.normals[corner] != kNoNormal)
                for (float& along : mesh.normals[corner]) along = -along;
    }
    PickCornerValues(mesh, corners);
}

void SmoothEdges(CMayaMesh& mesh, const MayaChoice& edges, double angle) {
    constexpr double kRounding = 1e-5;
    // Comes before the first edge changes, because normals stored for each fan fit only the fans
    // of the old smoothness.
    mesh.SpreadNormals();
    // The angle is in radians. The margin lets faces that meet at just this angle count as smooth:
    // for a right angle the cosines are about 0 on both sides, and rounding must not decide.
    const double leastCosine = std::cos(angle) - kRounding;
    std::vector<int> firstFaces(mesh.edges.size(), -1);
    std::vector<MayaFloat3> normals;
    std::vector<uint32_t> loops;
    for (size_t face = 0; face < mesh.GetFaceCount(); face++) {
        mesh.GetLoops(face, loops);
        normals.push_back(Normalized(mesh.GetArea(loops[0], loops[1])));
        for (uint32_t corner = loops.front(); corner < loops.back(); corner++) {
            const int edge = mesh.GetEdge(corner);
            if (!edges[edge]) continue;
            // An edge with a single face keeps its state. With more than two, each later face is
            // compared with the first, and the last one decides.
            if (int& first = firstFaces[edge]; first < 0)
                first = int(face);
            else
                mesh.edges[edge].isSmooth =
                    Dot(ToVector(normals[size_t(first)]), ToVector(normals[face])) >= leastCosine;
        }
    }
}

void AppendMesh(CMayaMesh& mesh, CMayaMesh added) {
    mesh.SpreadNormals();
    added.SpreadNormals();
    // Counted before anything is appended, since these are the offsets of all that is added.
    const size_t corners = mesh.GetCornerCount(), addedCorners = added.GetCornerCount();
    const int points = int(mesh.points.size()), edges = int(mesh.edges.size());
    // If just one mesh has normals, the corners of the other get marks, so that there is again one
    // for each corner and GetNormals computes the rest. If neither has, none are made.
    if (!mesh.normals.empty() || !added.normals.empty()) {
        mesh.normals.resize(corners, kNoNormal);
        added.normals.resize(addedCorners, kNoNormal);
        mesh.normals.insert(mesh.normals.end(), added.normals.begin(), added.normals.end());
    }
    AppendSets(mesh.uvSets, corners, added.uvSets, addedCorners);
    AppendSets(mesh.colorSets, corners, added.colorSets, addedCorners);
    mesh.points.insert(mesh.points.end(), added.points.begin(), added.points.end());
    for (const CMayaMesh::Edge& edge : added.edges)
        mesh.edges.push_back({edge.from + points, edge.to + points, edge.isSmooth});
    // Subtracting keeps the direction: with 12 edges in the mesh, edge 3 run backwards is -4 and
    // becomes -16, which is ~15.
    for (const int edge : added.cornerEdges) mesh.cornerEdges.push_back(edge < 0 ? edge - edges : edge + edges);
    for (const uint32_t start : added.faceStarts) mesh.faceStarts.push_back(start + uint32_t(corners));
    for (const uint32_t start : added.holeStarts) mesh.holeStarts.push_back(start + uint32_t(corners));
}

std::vector<int> ExtrudeFaces(CMayaMesh& mesh, const MayaChoice& faces, const CMayaExtrusion& extrusion) {
    // The extrusion picks normals by corner, so they must be spread before its constructor counts
    // the corners.
    mesh.SpreadNormals();
    return CExtrusion(mesh, extrusion).Run(faces);
}

std::vector<int> DivideFaces(CMayaMesh& mesh, const MayaChoice& faces, bool isRounding) {
    // The division makes new corners and carries no normals over, so the old ones would not fit;
    // GetNormals computes them from the new faces.
    mesh.normals.clear();
    return CDivision(mesh, faces, isRounding).Run();
}
