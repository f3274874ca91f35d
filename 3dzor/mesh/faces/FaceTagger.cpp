/*
 * Splits a mesh into groups of connected faces and tests whether given faces hang together. Both
 * searches first build a graph from points or edges to faces, then grow a list of reached faces
 * while walking it, so it serves as queue and result at once. In TagFaces the tagger decides which
 * neighbours join; AreFacesConnected accepts those in the given set.
 */
#include "3dzor/mesh/faces/FaceTagger.h"

#include "3dzor/mesh/faces/FaceList.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "zortools/foundation/containers/HashTable.h"

#include <iterator>

unsigned CFaceList::TagFaces(CGeomInfo* info, CFaceTagger& tagger, bool byEdges) {
    if (!info) return 0;
    tagger.m_info = info;
    tagger.m_points = info->GetSrcPointList();
    tagger.m_faces = info->GetSrcFaceList();
    // The graphs are built after this call, so they show what the tagger changes in it. A refusal
    // also skips EndProcess.
    if (!tagger.InitProcess(info)) return 0;
    if (byEdges)
        InitEdgeToFaceGraph(info);
    else
        InitPointToFaceGraph(info);

    std::vector<bool> placed(m_flagsOfFaces.size()); // faces that have a group
    // Edges or points whose faces all have one: a hub of many faces is walked around only once.
    std::vector<bool> exhausted(byEdges ? m_edgeGraph.GetCount() : size_t(m_pointGraph.GetSize()));
    std::vector<unsigned> group;
    std::vector<int> candidates;
    unsigned groups = 0;
    for (unsigned seed = 0; seed < placed.size(); seed++) {
        if (placed[seed] || !IsValid(seed)) continue;
        group.assign(1, seed);
        placed[seed] = true;
        tagger.BeginNewGroup(groups, seed);
        for (size_t at = 0; at < group.size(); at++) {
            const unsigned face = group[at];
            for (size_t i = 0; i < m_corners[face].size(); i++) { // looked up anew: the tagger may edit faces
                const std::span<const int> corners = m_corners[face];
                const int point = corners[i];
                // The last corner pairs with the first: corners 5, 8, 9 give the edges 5-8, 8-9
                // and 9-5.
                const C3DEdge edge = C3DEdge::Ordered(point, corners[i + 1 < corners.size() ? i + 1 : 0]);
                const size_t place = size_t(byEdges ? m_edgeGraph.Find(edge) : point);
                // A corner of -1 turns into the largest size_t when walking by points, and is
                // skipped here.
                if (place >= exhausted.size() || exhausted[place]) continue;
                const auto faces = byEdges ? m_edgeGraph.GetFaces(edge) : GetFacesConnectedToPoint(point);
                candidates.clear();
                std::copy_if(faces.begin(), faces.end(), std::back_inserter(candidates),
                             [&](int other) { return !placed[size_t(other)]; });
                bool all = true;
                if (!candidates.empty()) {
                    all = byEdges ? tagger.BelongToGroup(face, edge, candidates)
                                  : tagger.BelongToGroup(face, unsigned(point), candidates);
                    // After a refusal the place stays open: another face of this group, or a later
                    // group, may ask about the same neighbours again.
                    if (!all) continue;
                }
                for (int other : candidates) {
                    if (other == -1) {
                        all = false;
                    } else if (!placed[size_t(other)]) {
                        // Marked on joining, not when its turn comes, so that a face listed twice
                        // among the candidates enters the group once.
                        placed[size_t(other)] = true;
                        group.push_back(unsigned(other));
                    }
                }
                exhausted[place] = all;
            }
        }
        tagger.ProcessGroup(group);
        groups++;
    }
    tagger.EndProcess(groups);
    return groups;
}

// Faces connect through shared points, and only by way of faces in the set. With faces 2 and 5
// sharing point 7, that point removes both from missing and the answer is true. An empty set
// counts as connected.
bool CFaceList::AreFacesConnected(const CGeomInfo* info, std::span<const int> faces) {
    InitPointToFaceGraph(info);
    if (faces.empty()) return true;
    CHashTable<int> missing, points;
    for (int face : faces) missing.Insert(face);
    std::vector<int> reached = {faces[0]}; // itself still missing: an invalid face connects nothing
    for (size_t at = 0; at < reached.size(); at++) {
        if (unsigned(reached[at]) >= m_flagsOfFaces.size()) continue;
        for (int point : m_corners[size_t(reached[at])]) {
            if (!points.Insert(point)) continue;
            for (int neighbour : GetFacesConnectedToPoint(point))
                if (missing.Remove(neighbour)) reached.push_back(neighbour);
        }
    }
    return missing.IsEmpty();
}
