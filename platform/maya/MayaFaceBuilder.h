#pragma once

#include "platform/maya/MayaMesh.h"

#include <unordered_map>

/// Adds faces to a mesh by their points, and the edges that they share.
class CMayaFaceBuilder {
public:
    explicit CMayaFaceBuilder(CMayaMesh& mesh) : m_mesh(mesh) {}

    /// Faces of one side meet in smooth edges, faces of different sides in hard ones.
    void AddFace(const std::vector<int>& points, int side);

private:
    CMayaMesh& m_mesh;
    std::unordered_map<uint64_t, std::pair<int, int>> m_openEdges; // by their points: the edge and its face's side
};
