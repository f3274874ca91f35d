#include "platform/maya/MayaMeshSteps.h"

#include <cmath>
#include <numeric>
#include <ranges>
#include <unordered_map>
#include <utility>

namespace {

constexpr MayaFloat3 kNoNormal{CMayaMesh::kNoNormal, CMayaMesh::kNoNormal, CMayaMesh::kNoNormal};

int GetEdge(int signedEdge) { return std::max(signedEdge, ~signedEdge); }

/// Calls `change(values)` for every array that holds one value for each corner.
template <class Change> void ForCornerValues(CMayaMesh& mesh, const Change& change) {
    for (auto& [index, set] : mesh.uvSets) change(set.ids);
    for (auto& [index, set] : mesh.colorSets) change(set.ids);
    if (!mesh.normals.empty()) change(mesh.normals);
}

/// Says of each new corner what was said of an old one.
void PickCornerValues(CMayaMesh& mesh, const std::vector<uint32_t>& corners) {
    ForCornerValues(mesh, [&](auto& values) {
        auto old = std::exchange(values, {});
        values.reserve(corners.size());
        for (const uint32_t corner : corners) values.push_back(old[corner]);
    });
}

/// Removes what is not marked; returns the new index of each element.
template <class Element> std::vector<int> Compact(std::vector<Element>& elements, const std::vector<bool>& isUsed) {
    std::vector<int> places(elements.size(), -1);
    int count = 0;
    for (size_t i = 0; i < elements.size(); i++)
        if (isUsed[i]) elements[size_t(count)] = elements[i], places[i] = count++;
    elements.resize(size_t(count));
    return places;
}

void DropUnused(CMayaMesh& mesh) {
    std::vector<bool> edges(mesh.edges.size()), points(mesh.points.size());
    for (const int edge : mesh.cornerEdges) edges[size_t(GetEdge(edge))] = true;
    const std::vector<int> newEdges = Compact(mesh.edges, edges);
    for (int& edge : mesh.cornerEdges) edge = edge < 0 ? ~newEdges[size_t(~edge)] : newEdges[size_t(edge)];
    for (const CMayaMesh::Edge& edge : mesh.edges) points[size_t(edge.from)] = points[size_t(edge.to)] = true;
    const std::vector<int> newPoints = Compact(mesh.points, points);
    for (CMayaMesh::Edge& edge : mesh.edges)
        edge.from = newPoints[size_t(edge.from)], edge.to = newPoints[size_t(edge.to)];
}

uint32_t GetNextCorner(const CMayaMesh& mesh, size_t face, uint32_t corner) {
    return corner + 1 < mesh.GetFaceEnd(face) ? corner + 1 : mesh.faceStarts[face];
}

/// For faces that are joined to pieces: each piece is known by its first face.
int FindLeader(std::vector<int>& leaders, int face) {
    while (leaders[size_t(face)] != face) face = leaders[size_t(face)] = leaders[size_t(leaders[size_t(face)])];
    return face;
}
void JoinLeaders(std::vector<int>& leaders, int face, int other) {
    const int a = FindLeader(leaders, face), b = FindLeader(leaders, other);
    leaders[size_t(std::max(a, b))] = std::min(a, b);
}

template <size_t width>
void AppendSets(std::map<int, CMayaValueSet<width>>& sets, size_t corners,
                const std::map<int, CMayaValueSet<width>>& added, size_t addedCorners) {
    for (const auto& [index, set] : added) {
        CMayaValueSet<width>& whole = sets[index];
        if (whole.name.empty()) whole.name = set.name;
        const int offset = int(whole.values.size());
        whole.values.insert(whole.values.end(), set.values.begin(), set.values.end());
        whole.ids.resize(corners, -1);
        for (const int id : set.ids) whole.ids.push_back(id < 0 ? -1 : id + offset);
    }
    for (auto& [index, set] : sets) set.ids.resize(corners + addedCorners, -1);
}

MayaVector Scaled(const MayaVector& a, double by) { return {a[0] * by, a[1] * by, a[2] * by}; }
void Add(MayaVector& sum, const MayaVector& a) {
    for (size_t i = 0; i < 3; i++) sum[i] += a[i];
}
double Dot(const MayaVector& a, const MayaVector& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }
MayaVector ToVector(const MayaFloat3& p) { return {p[0], p[1], p[2]}; }
MayaFloat3 ToPoint(const MayaVector& v) { return {float(v[0]), float(v[1]), float(v[2])}; }

}

std::vector<int> DeleteFaces(CMayaMesh& mesh, const MayaChoice& faces) {
    mesh.SpreadNormals();
    std::vector<int> origins, edges;
    std::vector<uint32_t> corners, loops, faceStarts, holeStarts;
    for (size_t face = 0; face < mesh.GetFaceCount(); face++) {
        if (faces[face]) continue;
        mesh.GetLoops(face, loops);
        for (size_t i = 0; i + 1 < loops.size(); i++)
            (i == 0 ? faceStarts : holeStarts).push_back(uint32_t(corners.size()) + loops[i] - loops[0]);
        for (uint32_t corner = loops.front(); corner < loops.back(); corner++) {
            corners.push_back(corner);
            edges.push_back(mesh.cornerEdges[corner]);
        }
        origins.push_back(int(face));
    }
    PickCornerValues(mesh, corners);
    mesh.cornerEdges = std::move(edges);
    mesh.faceStarts = std::move(faceStarts);
    mesh.holeStarts = std::move(holeStarts);
    DropUnused(mesh);
    return origins;
}

std::vector<int> DeleteEdges(CMayaMesh& mesh, const MayaChoice& edges) {
    constexpr uint32_t kNone = UINT32_MAX;
    mesh.SpreadNormals();
    // The other use of the edge at each corner, when it goes away.
    std::vector<uint32_t> others(mesh.GetCornerCount(), kNone), next(mesh.GetCornerCount());
    std::vector<int> usesOfEdge(mesh.edges.size()), faceOfCorner(mesh.GetCornerCount());
    for (const int run : mesh.cornerEdges) usesOfEdge[size_t(GetEdge(run))]++;
    std::vector<uint32_t> firstUses(mesh.edges.size(), kNone);
    for (size_t face = 0; face < mesh.GetFaceCount(); face++) {
        for (uint32_t corner = mesh.faceStarts[face]; corner < mesh.GetFaceEnd(face); corner++) {
            next[corner] = GetNextCorner(mesh, face, corner);
            faceOfCorner[corner] = int(face);
            const size_t edge = size_t(GetEdge(mesh.cornerEdges[corner]));
            if (!edges[edge] || usesOfEdge[edge] != 2) continue;
            const uint32_t first = std::exchange(firstUses[edge], corner);
            if (first != kNone && mesh.cornerEdges[first] == ~mesh.cornerEdges[corner])
                others[first] = corner, others[corner] = first;
        }
    }
    std::vector<int> leaders(mesh.GetFaceCount());
    std::iota(leaders.begin(), leaders.end(), 0);
    for (uint32_t corner = 0; corner < others.size(); corner++)
        if (others[corner] != kNone) JoinLeaders(leaders, faceOfCorner[corner], faceOfCorner[others[corner]]);

    std::vector<std::vector<std::vector<uint32_t>>> loops(mesh.GetFaceCount()); // of the joined faces
    std::vector<bool> isDone(others.size());
    for (uint32_t start = 0; start < others.size(); start++) {
        if (isDone[start] || others[start] != kNone) continue;
        std::vector<uint32_t>& loop = loops[size_t(FindLeader(leaders, faceOfCorner[start]))].emplace_back();
        for (uint32_t corner = start; !isDone[corner];) {
            isDone[corner] = true;
            loop.push_back(corner);
            corner = next[corner];
            while (others[corner] != kNone) corner = next[others[corner]];
        }
    }

    std::vector<int> origins, cornerEdges;
    std::vector<uint32_t> corners, faceStarts, holeStarts;
    for (size_t face = 0; face < loops.size(); face++) {
        const auto getArea = [&](const std::vector<uint32_t>& loop) {
            MayaVector area{};
            for (size_t i = 0; i < loop.size(); i++) {
                const MayaFloat3 &a = mesh.points[size_t(mesh.GetPoint(loop[i]))],
                                 &b = mesh.points[size_t(mesh.GetPoint(loop[(i + 1) % loop.size()]))];
                for (size_t k = 0; k < 3; k++)
                    area[k] += double(a[(k + 1) % 3]) * b[(k + 2) % 3] - double(a[(k + 2) % 3]) * b[(k + 1) % 3];
            }
            return Dot(area, area);
        };
        if (loops[face].size() > 1) std::ranges::stable_sort(loops[face], std::greater(), getArea); // holes come behind
        for (const std::vector<uint32_t>& loop : loops[face]) {
            const bool isOutline = &loop == &loops[face].front();
            (isOutline ? faceStarts : holeStarts).push_back(uint32_t(corners.size()));
            if (isOutline) origins.push_back(int(face));
            for (const uint32_t corner : loop) {
                corners.push_back(corner);
                cornerEdges.push_back(mesh.cornerEdges[corner]);
            }
        }
    }
    PickCornerValues(mesh, corners);
    mesh.cornerEdges = std::move(cornerEdges);
    mesh.faceStarts = std::move(faceStarts);
    mesh.holeStarts = std::move(holeStarts);
    DropUnused(mesh);
    return origins;
}

void ReverseFaces(CMayaMesh& mesh, const MayaChoice& faces) {
    mesh.SpreadNormals();
    std::vector<uint32_t> corners(mesh.GetCornerCount()), loops;
    std::iota(corners.begin(), corners.end(), 0u);
    const std::vector<int> edges = mesh.cornerEdges;
    for (size_t face = 0; face < mesh.GetFaceCount(); face++) {
        if (!faces[face]) continue;
        mesh.GetLoops(face, loops);
        for (size_t loop = 1; loop < loops.size(); loop++) {
            const uint32_t first = loops[loop - 1], size = loops[loop] - first;
            for (uint32_t i = 0; i < size; i++) {
                corners[first + i] = first + (size - i) % size;
                mesh.cornerEdges[first + i] = ~edges[first + size - 1 - i];
            }
        }
        if (mesh.normals.empty()) continue;
        for (uint32_t corner = loops.front(); corner < loops.back(); corner++)
            if (mesh.normals[corner] != kNoNormal)
                for (float& along : mesh.normals[corner]) along = -along;
    }
    PickCornerValues(mesh, corners);
}

void SmoothEdges(CMayaMesh& mesh, const MayaChoice& edges, double angle) {
    constexpr double kRounding = 1e-5;
    mesh.SpreadNormals();
    const double leastCosine = std::cos(angle) - kRounding;
    std::vector<int> firstFaces(mesh.edges.size(), -1);
    std::vector<MayaFloat3> normals;
    std::vector<uint32_t> loops;
    for (size_t face = 0; face < mesh.GetFaceCount(); face++) {
        mesh.GetLoops(face, loops);
        normals.push_back(Normalized(mesh.GetArea(loops[0], loops[1])));
        for (uint32_t corner = loops.front(); corner < loops.back(); corner++) {
            const size_t edge = size_t(GetEdge(mesh.cornerEdges[corner]));
            if (!edges[edge]) continue;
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
    const size_t corners = mesh.GetCornerCount(), addedCorners = added.GetCornerCount();
    const int points = int(mesh.points.size()), edges = int(mesh.edges.size());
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
    for (const int edge : added.cornerEdges) mesh.cornerEdges.push_back(edge < 0 ? edge - edges : edge + edges);
    for (const uint32_t start : added.faceStarts) mesh.faceStarts.push_back(start + uint32_t(corners));
    for (const uint32_t start : added.holeStarts) mesh.holeStarts.push_back(start + uint32_t(corners));
}

std::vector<int> ExtrudeFaces(CMayaMesh& mesh, const MayaChoice& faces, const CMayaExtrusion& extrusion) {
    mesh.SpreadNormals();
    const size_t faceCount = mesh.GetFaceCount(), edgeCount = mesh.edges.size();

    std::vector<int> pieces(faceCount), firstFaces(edgeCount, -1);
    std::iota(pieces.begin(), pieces.end(), 0);
    std::vector<std::pair<int, int>> chosen; // by piece
    for (size_t face = 0; face < faceCount; face++) {
        if (!faces[face]) continue;
        for (uint32_t corner = mesh.faceStarts[face]; corner < mesh.GetFaceEnd(face); corner++) {
            int& first = firstFaces[size_t(GetEdge(mesh.cornerEdges[corner]))];
            if (first < 0) first = int(face);
            if (extrusion.keepsTogether) JoinLeaders(pieces, first, int(face));
        }
    }

    struct Copy {
        int original, count, bridge;
        MayaVector sum;
    };
    std::vector<Copy> copies; // of points, one for each piece
    std::unordered_map<uint64_t, int> copyOfPoint;
    std::unordered_map<uint64_t, std::pair<int, int>> copyOfEdge; // with the number of the piece's faces beside it
    const auto getKey = [](int piece, int index) { return uint64_t(piece) << 32 | uint32_t(index); };
    for (size_t face = 0; face < faceCount; face++) {
        if (!faces[face]) continue;
        const int piece = FindLeader(pieces, int(face));
        chosen.emplace_back(piece, int(face));
        const uint32_t first = mesh.faceStarts[face], end = mesh.GetFaceEnd(face);
        MayaVector centre{};
        double outline = 0;
        for (uint32_t corner = first; corner < end; corner++) {
            const MayaVector a = ToVector(mesh.points[size_t(mesh.GetPoint(corner))]);
            const MayaVector b = ToVector(mesh.points[size_t(mesh.GetPoint(GetNextCorner(mesh, face, corner)))]);
            const double length = std::hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);
            Add(centre, Scaled({a[0] + b[0], a[1] + b[1], a[2] + b[2]}, length / 2));
            outline += length;
        }
        centre = outline > 0 ? Scaled(centre, 1 / outline) : ToVector(mesh.points[size_t(mesh.GetPoint(first))]);
        const MayaVector z = ToVector(Normalized(mesh.GetArea(first, end)));
        constexpr double kUpright = 0.9999;
        const size_t along = std::abs(z[0]) > kUpright ? 2 : 0;
        MayaVector x = Scaled(z, -z[along]);
        x[along] += 1;
        x = ToVector(Normalized(x));
        const MayaVector axes[] = {
            x, {z[1] * x[2] - z[2] * x[1], z[2] * x[0] - z[0] * x[2], z[0] * x[1] - z[1] * x[0]}, z};
        for (uint32_t corner = first; corner < end; corner++) {
            const int point = mesh.GetPoint(corner);
            const auto [place, isNew] = copyOfPoint.try_emplace(getKey(piece, point), int(copies.size()));
            if (isNew) copies.push_back({point, 0, -1, {}});
            MayaVector from = ToVector(mesh.points[size_t(point)]), to = centre;
            Add(from, Scaled(centre, -1));
            for (size_t i = 0; i < 3; i++)
                Add(to, Scaled(axes[i], extrusion.scale[i] * Dot(from, axes[i]) + extrusion.shift[i]));
            Copy& copy = copies[size_t(place->second)];
            Add(copy.sum, to);
            copy.count++;
            copyOfEdge.try_emplace(getKey(piece, GetEdge(mesh.cornerEdges[corner])), -1, 0).first->second.second++;
        }
    }
    const int pointCount = int(mesh.points.size());
    for (const Copy& copy : copies) mesh.points.push_back(ToPoint(Scaled(copy.sum, 1.0 / copy.count)));
    const auto getCopy = [&](int piece, int point) { return copyOfPoint.at(getKey(piece, point)); };

    std::vector<int> origins(faceCount);
    std::iota(origins.begin(), origins.end(), 0);
    std::vector<uint32_t> corners(mesh.GetCornerCount());
    std::iota(corners.begin(), corners.end(), 0u);
    std::vector<int> sides; // the edges of their corners
    std::ranges::sort(chosen);
    for (const auto& [piece, face] : chosen) {
        for (uint32_t corner = mesh.faceStarts[size_t(face)]; corner < mesh.GetFaceEnd(size_t(face)); corner++) {
            const int run = mesh.cornerEdges[corner], edge = GetEdge(run);
            auto& [copy, uses] = copyOfEdge.at(getKey(piece, edge));
            const CMayaMesh::Edge old = mesh.edges[size_t(edge)];
            const int from = getCopy(piece, old.from), to = getCopy(piece, old.to);
            if (copy < 0) {
                copy = int(mesh.edges.size());
                mesh.edges.push_back({pointCount + from, pointCount + to, old.isSmooth});
            }
            if (uses == 1) {
                const auto getBridge = [&](int index) {
                    Copy& end = copies[size_t(index)];
                    if (end.bridge < 0) {
                        end.bridge = int(mesh.edges.size());
                        mesh.edges.push_back({end.original, pointCount + index, false});
                    }
                    return end.bridge;
                };
                const int first = getBridge(run < 0 ? to : from), second = getBridge(run < 0 ? from : to);
                sides.insert(sides.end(), {run, second, run < 0 ? copy : ~copy, ~first});
                const uint32_t next = GetNextCorner(mesh, size_t(face), corner);
                corners.insert(corners.end(), {corner, next, next, corner});
                origins.push_back(face);
            }
        }
    }
    for (const auto& [piece, face] : chosen) {
        for (uint32_t corner = mesh.faceStarts[size_t(face)]; corner < mesh.GetFaceEnd(size_t(face)); corner++) {
            int& run = mesh.cornerEdges[corner];
            const int copy = copyOfEdge.at(getKey(piece, GetEdge(run))).first;
            run = run < 0 ? ~copy : copy;
            if (!mesh.normals.empty()) mesh.normals[corner] = kNoNormal;
        }
    }
    PickCornerValues(mesh, corners);
    for (size_t start = mesh.GetCornerCount(); start < corners.size(); start += 4)
        mesh.faceStarts.push_back(uint32_t(start));
    mesh.cornerEdges.insert(mesh.cornerEdges.end(), sides.begin(), sides.end());

    MayaChoice newEdges(mesh.edges.size());
    for (const int side : sides) newEdges[size_t(GetEdge(side))] = true;
    SmoothEdges(mesh, newEdges, extrusion.smoothAngle);
    DropUnused(mesh);
    return origins;
}

std::vector<int> DivideFaces(CMayaMesh& mesh, const MayaChoice& faces, bool isRounding) {
    const size_t pointCount = mesh.points.size(), edgeCount = mesh.edges.size(), faceCount = mesh.GetFaceCount();
    const auto getPlace = [&](int point) { return ToVector(mesh.points[size_t(point)]); };
    mesh.normals.clear();

    // Points behind the old ones: one in the middle of each edge, then one in each face.
    std::vector<MayaVector> centres(faceCount), centresBeside(edgeCount);
    std::vector<int> usesOfEdge(edgeCount), middles(edgeCount, -1), middleOfFace(faceCount, -1);
    for (size_t face = 0; face < faceCount; face++) {
        if (!faces[face]) continue;
        const uint32_t first = mesh.faceStarts[face], end = mesh.GetFaceEnd(face);
        for (uint32_t corner = first; corner < end; corner++)
            Add(centres[face], Scaled(getPlace(mesh.GetPoint(corner)), 1.0 / (end - first)));
        for (uint32_t corner = first; corner < end; corner++) {
            const size_t edge = size_t(GetEdge(mesh.cornerEdges[corner]));
            usesOfEdge[edge]++;
            Add(centresBeside[edge], centres[face]);
        }
    }
    struct Surroundings {
        MayaVector centres, middles;
        int faces = 0, edges = 0;
        bool isInner = true;
    };
    std::vector<Surroundings> around(isRounding ? pointCount : 0);
    std::vector<MayaFloat3> added;
    for (size_t i = 0; i < edgeCount; i++) {
        const CMayaMesh::Edge& edge = mesh.edges[i];
        MayaVector middle = getPlace(edge.from);
        Add(middle, getPlace(edge.to));
        middle = Scaled(middle, 0.5);
        for (const int end : {edge.from, edge.to}) {
            if (!isRounding) break;
            Surroundings& point = around[size_t(end)];
            Add(point.middles, middle);
            point.edges++;
            point.isInner = point.isInner && usesOfEdge[i] == 2;
        }
        if (usesOfEdge[i] == 0) continue;
        if (isRounding && usesOfEdge[i] == 2) {
            Add(middle, Scaled(centresBeside[i], 0.5));
            middle = Scaled(middle, 0.5);
        }
        middles[i] = int(pointCount + added.size());
        added.push_back(ToPoint(middle));
    }
    for (size_t face = 0; face < faceCount; face++) {
        if (!faces[face]) continue;
        middleOfFace[face] = int(pointCount + added.size());
        added.push_back(ToPoint(centres[face]));
        for (uint32_t corner = mesh.faceStarts[face]; isRounding && corner < mesh.GetFaceEnd(face); corner++) {
            Surroundings& point = around[size_t(mesh.GetPoint(corner))];
            Add(point.centres, centres[face]);
            point.faces++;
        }
    }
    for (size_t i = 0; i < around.size(); i++) {
        const Surroundings& point = around[i];
        const double n = point.edges;
        if (!point.isInner || point.edges < 3 || point.edges != point.faces) continue;
        MayaVector place = Scaled(getPlace(int(i)), (n - 3) / n);
        Add(place, Scaled(point.centres, 1 / (n * n)));
        Add(place, Scaled(point.middles, 2 / (n * n)));
        mesh.points[i] = ToPoint(place);
    }
    mesh.points.insert(mesh.points.end(), added.begin(), added.end());

    // An edge i that is divided becomes its first half, and halves[i] the second.
    std::vector<int> halves(edgeCount, -1);
    for (size_t i = 0; i < edgeCount; i++) {
        if (middles[i] < 0) continue;
        halves[i] = int(mesh.edges.size());
        mesh.edges.push_back({middles[i], mesh.edges[i].to, mesh.edges[i].isSmooth});
        mesh.edges[i].to = middles[i];
    }
    const auto getHalf = [&](int run, bool isFirst) {
        const int half = halves[size_t(GetEdge(run))];
        return run >= 0 ? (isFirst ? run : half) : (isFirst ? ~half : run);
    };

    // Where the values of the new corners come from: an old corner, the middle to the one behind it, or the face's.
    enum Place { kCorner, kMiddle, kCentre };
    struct Source {
        Place place;
        uint32_t corner, next;
        int face;
    };
    std::vector<Source> sources;
    std::vector<int> origins, cornerEdges;
    std::vector<uint32_t> faceStarts;
    const auto beginFace = [&](size_t face) {
        faceStarts.push_back(uint32_t(cornerEdges.size()));
        origins.push_back(int(face));
    };
    const auto addCorner = [&](int edge, Place place, uint32_t corner, size_t face) {
        cornerEdges.push_back(edge);
        sources.push_back({place, corner, GetNextCorner(mesh, face, corner), int(face)});
    };
    for (size_t face = 0; face < faceCount; face++) {
        const uint32_t first = mesh.faceStarts[face], end = mesh.GetFaceEnd(face), size = end - first;
        if (!faces[face]) { // it gets the middles that its neighbours need
            beginFace(face);
            for (uint32_t corner = first; corner < end; corner++) {
                const int run = mesh.cornerEdges[corner];
                const bool isDivided = middles[size_t(GetEdge(run))] >= 0;
                addCorner(isDivided ? getHalf(run, true) : run, kCorner, corner, face);
                if (isDivided) addCorner(getHalf(run, false), kMiddle, corner, face);
            }
            continue;
        }
        const int spokes = int(mesh.edges.size()); // from the middle of the edge at each corner to that of the face
        for (uint32_t corner = first; corner < end; corner++)
            mesh.edges.push_back({middles[size_t(GetEdge(mesh.cornerEdges[corner]))], middleOfFace[face], true});
        for (uint32_t i = 1; i <= size; i++) {
            const uint32_t corner = first + i % size, before = first + (i - 1) % size;
            beginFace(face);
            addCorner(getHalf(mesh.cornerEdges[corner], true), kCorner, corner, face);
            addCorner(spokes + int(corner - first), kMiddle, corner, face);
            addCorner(~(spokes + int(before - first)), kCentre, corner, face);
            addCorner(getHalf(mesh.cornerEdges[before], false), kMiddle, before, face);
        }
    }

    constexpr int kUnknown = -2;
    const auto divideValues = [&](auto& sets) {
        for (auto& [index, set] : sets) {
            std::unordered_map<uint64_t, int> middleValues;
            std::vector<int> ids, centreValues(faceCount, kUnknown);
            const auto addMean = [&](const auto& corners) {
                typename std::remove_reference_t<decltype(set.values)>::value_type mean{};
                for (const uint32_t corner : corners) {
                    if (set.ids[corner] < 0) return -1;
                    for (size_t i = 0; i < mean.size(); i++)
                        mean[i] += set.values[size_t(set.ids[corner])][i] / float(corners.size());
                }
                set.values.push_back(mean);
                return int(set.values.size()) - 1;
            };
            for (const Source& source : sources) {
                const int a = set.ids[source.corner], b = set.ids[source.next];
                if (source.place == kCorner) {
                    ids.push_back(a);
                } else if (source.place == kMiddle) {
                    const uint64_t key = uint64_t(std::min(a, b)) << 32 | uint32_t(std::max(a, b));
                    const auto [place, isNew] = middleValues.try_emplace(key, -1);
                    if (isNew && a >= 0 && b >= 0) place->second = addMean(std::array{source.corner, source.next});
                    ids.push_back(a < 0 || b < 0 ? -1 : place->second);
                } else {
                    int& centre = centreValues[size_t(source.face)];
                    if (centre == kUnknown) {
                        const uint32_t first = mesh.faceStarts[size_t(source.face)];
                        centre = addMean(std::views::iota(first, mesh.GetFaceEnd(size_t(source.face))));
                    }
                    ids.push_back(centre);
                }
            }
            set.ids = std::move(ids);
        }
    };
    divideValues(mesh.uvSets);
    divideValues(mesh.colorSets);
    mesh.cornerEdges = std::move(cornerEdges);
    mesh.faceStarts = std::move(faceStarts);
    return origins;
}
