/*
 * Builds meshes, curves and channels from a layer's polygons. A list of polygons is gathered
 * first, and its order becomes that of the faces in the mesh and in its channels. Map values pass
 * through a table with one place for each corner of the layer: one step enters them for chosen
 * polygons, so that several maps can fill it in turn, and a later step makes a channel of it.
 * Faces of meshes and channels are both written backwards, which keeps values at their points.
 */
#include "formats/formatpack/iff/LayerToMesh.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "formats/common/MeshBuilding.h"

#include <ranges>

namespace {

template <class Indices> C3DPointList* MakePoints(const IffLayer& layer, const Indices& indices, IffDialect dialect) {
    return MakePointList(indices, [&](size_t index) {
        const auto& [x, y, z] = layer.points[index];
        // Subtracting from 0 mirrors z without making a negative zero: 2 becomes -2, and 0 stays
        // 0.
        return C3DTPoint<float>(x, y, dialect == IFF_MODO ? 0 - z : z);
    });
}

template <class List, class Convert>
void SetMapValues(List& list, const IffLayer& layer, IffMapKind kind, std::span<const uint32_t> values,
                  Convert convert) {
    SetValues(list, values, [&](uint32_t value) { return convert(layer.GetValue(kind, value).data()); });
}

}

void CLayerToMesh::CNumbering::Restart(size_t indices) {
    // Resets only the entries that were met, not the whole table, so it has to come before `m_met`
    // is cleared. The table never shrinks, and whatever wasn't met is kIffNone already.
    for (const uint32_t index : m_met) m_numbers[index] = kIffNone;
    m_met.clear();
    if (m_numbers.size() < indices) m_numbers.resize(indices, kIffNone);
    m_met.reserve(indices);
}

void CLayerToMesh::AddFacesOf(const IffPolygonRun& run, CLargeArray<uint32_t>& polygons) const {
    // Reserves for the first run only; for later ones the array grows by itself. Runs have to come
    // in ascending order, as UseMap relies on an ascending list.
    if (polygons.empty()) polygons.reserve(run.end - run.first);
    for (uint32_t polygon = run.first; polygon < run.end; polygon++)
        if (m_layer.GetCorners(polygon).size() >= 3) polygons.push_back(polygon);
}

void CLayerToMesh::SetMesh(C3DGeomObject& object, std::span<const uint32_t> polygons) {
    const bool allPoints = m_dialect == IFF_MODO;
    CLargeArray<uint32_t> counts(polygons.size());
    for (size_t face = 0; face < polygons.size(); face++)
        counts[face] = uint32_t(m_layer.GetCorners(polygons[face]).size());
    auto* faces = new C3DFaceList;
    object.SetFaceList(faces);
    faces->SetCornerCounts(counts);
    if (!allPoints) m_numbering.Restart(m_layer.points.size());
    // A first LightWave polygon with the points 7, 3, 9 numbers them 0, 1, 2, and its face gets 2,
    // 1, 0. For modo the face gets 9, 3, 7, since layer indices stay valid when all points are
    // taken.
    for (size_t face = 0; face < polygons.size(); face++) {
        auto corner = faces->GetCorners(face).rbegin();
        for (const uint32_t point : m_layer.GetCorners(polygons[face]))
            *corner++ = allPoints ? int(point) : m_numbering(point);
    }
    // For LightWave this has to follow the loop above, which is what fills the numbering.
    object.SetPointList(allPoints
                            ? MakePoints(m_layer, std::views::iota(0u, uint32_t(m_layer.points.size())), m_dialect)
                            : MakePoints(m_layer, m_numbering.GetIndices(), m_dialect));
}

C3DCurve* CLayerToMesh::MakeCurve(uint32_t polygon) const {
    // The corners keep the file's order here. Without the :: the member would hide the function of
    // the same name.
    return ::MakeCurve(MakePoints(m_layer, m_layer.GetCorners(polygon), m_dialect));
}

// Both lists are walked once, side by side, so `perPolygon` has to be in the order that
// IffLayer::Complete gives it. Corners of other polygons keep what earlier calls entered; those of
// the given polygons are overwritten, with kIffNone where this map has nothing.
void CLayerToMesh::UseMap(const IffVertexMap& map, std::span<const uint32_t> polygons) {
    CLargeArray<uint32_t>& valueOfCorner = m_valueOfCorner[map.kind];
    valueOfCorner.resize(m_layer.corners.size(), kIffNone);
    m_valueOfPoint.resize(m_layer.points.size(), kIffNone);
    m_valueInPolygon.resize(m_layer.points.size(), kIffNone);

    const auto enter = [](CLargeArray<uint32_t>& table, const IffVertexMap::Entry& entry) {
        if (table[entry.point] == kIffNone) table[entry.point] = entry.value;
    };
    for (const IffVertexMap::Entry& entry : map.perPoint) enter(m_valueOfPoint, entry);
    auto next = map.perPolygon.begin();
    for (const uint32_t polygon : polygons) {
        while (next != map.perPolygon.end() && next->polygon < polygon) ++next;
        auto first = next;
        for (; next != map.perPolygon.end() && next->polygon == polygon; ++next) enter(m_valueInPolygon, *next);
        for (uint32_t corner = m_layer.starts[polygon]; corner < m_layer.starts[polygon + 1]; corner++) {
            const uint32_t point = m_layer.corners[corner], own = m_valueInPolygon[point];
            // If point 5 has value 2 in general and value 8 in polygon 3, its corner there gets 8
            // and its corners in other polygons get 2.
            valueOfCorner[corner] = own != kIffNone ? own : m_valueOfPoint[point];
        }
        // Clears just the places that this polygon filled; otherwise the next polygon at the same
        // point would take over its values.
        for (; first != next; ++first) m_valueInPolygon[first->point] = kIffNone;
    }
    for (const IffVertexMap::Entry& entry : map.perPoint) m_valueOfPoint[entry.point] = kIffNone;
}

CChannel* CLayerToMesh::MakeChannel(IffMapKind kind, uint32_t id, std::span<const uint32_t> polygons) {
    if (m_valueOfCorner[kind].empty()) return nullptr;
    const auto getValues = [&](uint32_t polygon) {
        return std::span(m_valueOfCorner[kind]).subspan(m_layer.starts[polygon], m_layer.GetCorners(polygon).size());
    };
    CLargeArray<uint32_t> counts(polygons.size());
    for (size_t face = 0; face < polygons.size(); face++) {
        const std::span<const uint32_t> values = getValues(polygons[face]);
        // One corner without a value costs the whole face its values: 4, 4, kIffNone, 7 gives a
        // count of 0, and the face is marked as skipped below.
        counts[face] = std::ranges::find(values, kIffNone) == values.end() ? uint32_t(values.size()) : 0;
    }
    // This also holds for an empty list of polygons.
    if (std::ranges::all_of(counts, [](uint32_t count) { return count == 0; })) return nullptr;

    constexpr _Channel3DType kTypes[IFF_MAP_KINDS] = {CHANNEL_UVW, CHANNEL_SPEC_NORMAL, CHANNEL_VC};
    CRef<CChannel> channel(CChannel::Create(kTypes[kind], id));
    CFaceList& faces = *channel->GetFaceList();
    faces.SetCornerCounts(counts);
    // The array holds single floats, so 12 of them are 6 UV values. Corners with the same value
    // index will share one point of the channel.
    m_numbering.Restart(m_layer.values[kind].size() / kIffMapDimension[kind]);
    for (size_t face = 0; face < polygons.size(); face++) {
        faces.GetFlags()[face] = counts[face] ? 0 : unsigned(FACE_SKIPPED);
        if (counts[face] == 0) continue;
        auto corner = faces.GetCorners(face).rbegin();
        for (const uint32_t value : getValues(polygons[face])) *corner++ = m_numbering(value);
    }

    CPointList& list = *channel->GetPointList();
    const std::span<const uint32_t> used = m_numbering.GetIndices();
    // The list is cast to the type that belongs to the channel type chosen above, so both choices
    // have to change together. A v of 0.25 becomes 0.75.
    if (kind == IFF_MAP_UV)
        SetMapValues(static_cast<CUVWPointList&>(list), m_layer, kind, used,
                     [](const float* v) { return CUVWPoint(v[0], 1 - v[1], 0); });
    else if (kind == IFF_MAP_NORMAL)
        SetMapValues(static_cast<C3DVectorList&>(list), m_layer, kind, used,
                     [](const float* v) { return C3DTVector<float>(v[0], v[1], v[2]); });
    else
        SetMapValues(static_cast<CVCPointList&>(list), m_layer, kind, used,
                     [](const float* v) { return CVCPoint(CRGBColor(v[0], v[1], v[2], v[3], 255.f)); });
    return channel.Detach();
}
