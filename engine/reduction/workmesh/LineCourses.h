#pragma once

#include "engine/reduction/workmesh/WorkMesh.h"

/// Which way the seams, frontiers, colour boundaries and normal breaks of a mesh run from point to point.
class CLineCourses {
public:
    explicit CLineCourses(const CWorkMesh& mesh)
        : m_mesh(mesh), m_courses(mesh.materials.empty() && mesh.channels.empty() ? 0 : mesh.points.size()) {}

    /// Notes an edge that a line takes from a point. Different points may be told side by side.
    void Add(uint32_t point, uint32_t neighbour) {
        CCourse& course = m_courses[point];
        course.neighbours[course.edges++ % 2] = neighbour;
    }
    /// For a point on a line, once all edges are known. There is none on a straight line, nor where plane
    /// ones end, meet or turn a corner.
    CLeeway FindLeeway(uint32_t point) const;

private:
    struct CCourse {
        uint32_t edges = 0, neighbours[2] = {};

        bool RunsThrough() const { return edges == 2; }
        uint32_t GetOther(uint32_t neighbour) const { return neighbours[neighbours[0] == neighbour]; }
    };
    CLeeway FindLeewayTowards(uint32_t point, uint32_t neighbour) const;

    const CWorkMesh& m_mesh;
    std::vector<CCourse> m_courses; ///< of each point
};
