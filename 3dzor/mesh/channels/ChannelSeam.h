#pragma once

#include "3dzor/mesh/channels/Channel.h"
#include "3dzor/mesh/collections/Edge.h"
#include "3dzor/mesh/faces/FaceList.h"
#include "3dzor/mesh/faces/GeomInfo.h"

#include <algorithm>

/// Whether a channel breaks at an edge between two mesh faces: when only one of them has values, when the edge is not
/// on both, or when `differ(value, value)` finds different values at an end of it. With `withinFaces`, values may not
/// differ along the edge and the two sides next to it either.
template <class Differ>
bool IsChannelSeam(const CFaceList& meshFaces, const CFaceList& channelFaces, const C3DEdge& edge, int faceA, int faceB,
                   bool withinFaces, Differ differ) {
    const bool hasA = channelFaces.IsValid(faceA), hasB = channelFaces.IsValid(faceB);
    if (!hasA || !hasB) return hasA != hasB;

    struct CSide {
        std::span<const int> values;
        int first = -1, second = -1; // corners at the edge's ends

        CSide(std::span<const int> corners, std::span<const int> values, const C3DEdge& edge) : values(values) {
            if (corners.size() != values.size()) return;
            for (int i = int(corners.size()); i-- > 0;) {
                if (corners[i] == edge.first) first = i;
                if (corners[i] == edge.second) second = i;
            }
        }
        bool IsFound() const { return first >= 0 && second >= 0; }
    };
    const CSide a(meshFaces.GetCorners(faceA), channelFaces.GetCorners(faceA), edge);
    const CSide b(meshFaces.GetCorners(faceB), channelFaces.GetCorners(faceB), edge);
    if (!a.IsFound() || !b.IsFound()) return true;

    const auto isBroken = [&](int x, int y) { return x != y && differ(x, y); };
    if (isBroken(a.values[a.first], b.values[b.first]) || isBroken(a.values[a.second], b.values[b.second])) return true;
    if (!withinFaces) return false;
    for (const CSide* side : {&a, &b}) {
        const int count = int(side->values.size());
        for (const int step : {count - 1, 0, 1})
            if (isBroken(side->values[(side->first + step) % count], side->values[(side->second + step) % count]))
                return true;
    }
    return false;
}

/// Sets `flag` on the mesh points where `differ(value, value)` finds different values, or where only some corners have
/// one, and on the values used there; other values lose it. `clearMesh` first clears it on the mesh points. Where
/// values differ along an edge of a face, both its ends are marked or, without `marksBothEnds`, one.
template <class Differ>
void MarkBreaks(CChannel& channel, const CGeomInfo* geom, _POINT_PROPERTIES flag, bool clearMesh, bool marksBothEnds,
                Differ differ) {
    const auto isBroken = [&](int a, int b) { return a != b && differ(a, b); };
    CPointList &meshPoints = *geom->GetSrcPointList(), &values = *channel.GetPointList();
    values.SetPointsFlags(flag, false);
    if (clearMesh) meshPoints.SetPointsFlags(flag, false);
    channel.InitGraph(geom);
    for (int point = 0; point < meshPoints.GetSize(); point++) {
        int corners;
        const auto connections = channel.GetConnections(point, corners);
        const auto differsFromFirst = [&](const auto& other) { return isBroken(connections[0].point, other.point); };
        if (int(connections.size()) == corners && std::ranges::none_of(connections, differsFromFirst)) continue;
        meshPoints[point]->SetFlag(flag, true);
        for (const auto& connection : connections) values[connection.point]->SetFlag(flag, true);
    }
    channel.DeleteGraph();

    const auto mark = [&](int point, int value) {
        meshPoints[point]->SetFlag(flag, true);
        values[value]->SetFlag(flag, true);
    };
    const CFaceList &meshFaces = *geom->GetSrcFaceList(), &faces = *channel.GetFaceList();
    for (int i = 0; i < std::min(meshFaces.GetSize(), faces.GetSize()); i++) {
        if (!meshFaces.IsValid(i) || !faces.IsValid(i)) continue;
        const std::span<const int> points = meshFaces.GetCorners(i), corners = faces.GetCorners(i);
        if (points.size() != corners.size()) continue;
        for (size_t k = 0; k < corners.size(); k++) {
            const size_t next = k + 1 < corners.size() ? k + 1 : 0;
            if (!isBroken(corners[k], corners[next])) continue;
            const bool isNextMarked = meshPoints[points[next]]->IsFlagSet(flag);
            if (marksBothEnds || isNextMarked) mark(points[next], corners[next]);
            if (marksBothEnds || !isNextMarked) mark(points[k], corners[k]);
        }
    }
}
