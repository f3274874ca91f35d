#pragma once

#include "3dzor/mesh/math/Point.h"

#include <array>
#include <cstdint>
#include <span>
#include <vector>

/// Splits polygons into triangles by cutting off their sharpest ears. Any polygon is covered whole: convex or not, with
/// straight corners, repeated points and bridges to holes; one that crosses itself follows its outline. Keep one for
/// many polygons, it reuses its memory.
class CPolygonTriangulator {
public:
    using Triangle = std::array<int, 3>; // positions of corners in the polygon, in its direction

    /// `corners` are indices of points. There are two triangles less than corners, and one less again for each that
    /// would use a point twice. The result stays until the next call.
    std::span<const Triangle> Triangulate(std::span<const int> corners, std::span<const C3DTPoint<float>> points);

private:
    enum Kind : uint8_t {
        CONVEX,
        SPIKE, // the outline turns back on itself or stands still
        STRAIGHT,
        REFLEX,
    };
    struct Corner {
        double x, y, z; // seen against the polygon's normal; z runs along the axis closest to it
        int prev, next; // the corners left on both sides
        Kind kind;
        bool isLeft = true;
        unsigned version = 0; // counts the changes of its neighbours
        int waiting = -1;     // first of the ears that could not be cut because of this corner
    };
    // How clean an ear is. While there is a clean one it is cut; the others keep polygons going that touch or cross
    // themselves.
    enum Level { CLEAN, TOUCHED, FILLED, NOT_CONVEX };
    struct Ear {
        Level level;
        double angle;
        int corner;
        unsigned version;
        bool operator<(const Ear& other) const;
    };
    struct WaitingEar {
        Ear ear;
        int next;
    };

    void SplitQuadrangle(std::span<const C3DTPoint<float>> points);
    void SetCorners(std::span<const C3DTPoint<float>> points);
    void BuildGrid();
    void CutEars();
    void AddTriangle(int a, int b, int c);

    Ear Classify(int corner);
    void PushEar(const Ear& ear);
    void WakeEars(int corner);
    int FindCornerInEar(int tip, double margin) const;
    bool IsInEar(const Corner& corner, const Corner& tip, double margin) const;
    int GetRow(double y) const;
    int GetColumn(double x) const;

    std::span<const int> m_polygon;
    std::vector<Triangle> m_triangles;
    std::vector<Corner> m_corners;
    std::vector<Ear> m_ears; // a heap, the next one to cut on top
    std::vector<WaitingEar> m_waiting;
    double m_stretch;   // from areas as seen to true ones
    double m_tolerance; // how far rounding may have moved a corner

    int m_gridSize; // cells along each side; 0 for small polygons
    double m_gridX, m_gridY, m_cellWidth, m_cellHeight;
    std::vector<int> m_cellStarts, m_cellCorners;
};
