#pragma once

#include "formats/formatpack/iff/IffLayer.h"

class C3DCurve;
class C3DGeomObject;
class CChannel;

/// Makes objects of a completed layer's polygons. Each call costs in proportion to the polygons and entries that it is
/// given, however large the layer is. Lists of polygons are ascending.
///
/// Files list corners clockwise and count v upwards; what is made here has both the other way.
class CLayerToMesh {
public:
    /// LightWave's meshes get the points that they use, in the order of use; modo's get all, mirrored in z.
    CLayerToMesh(const IffLayer& layer, IffDialect dialect) : m_layer(layer), m_dialect(dialect) {}

    /// Appends those of the run that have at least three corners.
    void AddFacesOf(const IffPolygonRun& run, CLargeArray<uint32_t>& polygons) const;
    /// Gives the object points and faces; materials are left to the caller.
    void SetMesh(C3DGeomObject& object, std::span<const uint32_t> polygons);
    C3DCurve* MakeCurve(uint32_t polygon) const;

    /// From now on the corners of these polygons have the map's values.
    void UseMap(const IffVertexMap& map, std::span<const uint32_t> polygons);
    /// A channel of the values in use, for the mesh of these polygons; null when none has a value at each corner.
    CChannel* MakeChannel(IffMapKind kind, uint32_t id, std::span<const uint32_t> polygons);

private:
    /// Gives numbers from 0 on to indices as they are met.
    class CNumbering {
    public:
        void Restart(size_t indices);
        int operator()(uint32_t index) {
            if (m_numbers[index] == kIffNone) {
                m_numbers[index] = uint32_t(m_met.size());
                m_met.push_back(index);
            }
            return int(m_numbers[index]);
        }
        std::span<const uint32_t> GetIndices() const { return m_met; }

    private:
        CLargeArray<uint32_t> m_numbers, m_met;
    };

    const IffLayer& m_layer;
    IffDialect m_dialect;
    CNumbering m_numbering;
    std::array<CLargeArray<uint32_t>, IFF_MAP_KINDS> m_valueOfCorner;
    CLargeArray<uint32_t> m_valueOfPoint, m_valueInPolygon; // all kIffNone between calls
};
