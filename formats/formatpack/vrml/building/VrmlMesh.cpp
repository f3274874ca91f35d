/*
 * Turns the index lists and value arrays of an indexed face set into a mesh object with points,
 * faces and further channels. The constructor picks the usable faces and notes them in m_faces and
 * m_sizes; the channels added later are built for just these, so a face has the same place in all
 * the lists. FillFaces does the common work: it copies the corners, finds the values in use and
 * numbers them anew without gaps. For that it borrows a table from the scene, which it must give
 * back as it found it.
 */
#include "formats/formatpack/vrml/building/VrmlMesh.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "formats/common/MeshBuilding.h"

#include <climits>
#include <numeric>
#include <ranges>

namespace {

constexpr size_t kBytesPerIndex = 8; // about, with the faces and values that come with them

}

CVrmlMesh::CVrmlMesh(CVrmlScene& scene, Indices coordIndex, Reals points, bool isClockwise)
    : m_scene(scene), m_isClockwise(isClockwise), m_object(new C3DObject) {
    // Starts, sizes and face numbers are cast to 32 bits below without further checks.
    if (coordIndex.size() > INT_MAX) throw std::length_error("more faces than a mesh can hold");
    // Paid before memory is reserved, so that too long a list throws first.
    scene.Spend(kBytesPerIndex * coordIndex.size());
    // An end mark closes one face, and the last face may lack its mark: 0 1 2 -1 3 4 5 has one
    // mark and two faces.
    const size_t most = size_t(std::ranges::count(coordIndex, kEndOfIndices)) + 1;
    m_faces.reserve(most);
    m_sizes.reserve(most);
    bool isFaceLost = false;
    // Faces that are left out count too, so the numbers stay those of the file. From 0 1 2 -1 3 4
    // -1 5 6 7 come the faces {0, 0} and {2, 7}, and m_faceCount ends at 3.
    for (size_t start = 0; start < coordIndex.size(); m_faceCount++) {
        const Indices rest = coordIndex.subspan(start);
        const Indices corners(rest.begin(), std::ranges::find(rest, kEndOfIndices));
        if (corners.size() >= 3 && AreVrmlIndicesBelow(corners, points.size() / 3)) {
            m_faces.push_back({uint32_t(m_faceCount), uint32_t(start)});
            m_sizes.push_back(uint32_t(corners.size()));
        } else {
            // An empty face, as between two end marks in a row, takes a number but is no reason to
            // warn.
            isFaceLost |= !corners.empty();
        }
        // Steps over the end mark too. Where the last face has none, this goes one past the end,
        // and the loop stops.
        start += corners.size() + 1;
    }
    if (isFaceLost) scene.Warn(VRML_BAD_INDICES);

    CRef faces(new C3DFaceList);
    CRef pointList(new C3DPointList);
    SetValues(*pointList, FillFaces(*faces, coordIndex, points.size() / 3),
              [&](size_t i) { return C3DTPoint<float>(points[3 * i], points[3 * i + 1], points[3 * i + 2]); });
    m_object->SetPointList(pointList.Detach());
    m_object->SetFaceList(faces.Detach());
}

CLargeArray<int> CVrmlMesh::FillFaces(CFaceList& list, Indices indices, size_t valueCount, bool isPerFace) {
    // Holds for a mesh without faces as well, which becomes a list of no triangles.
    if (std::ranges::all_of(m_sizes, [](uint32_t size) { return size == 3; }))
        list.SetTriangles(m_sizes.size());
    else
        list.SetCornerCounts(m_sizes);

    // Here -1 means that a value has not been met yet, and 0 that it has. Only further down do the
    // places hold new numbers.
    const std::span<int> places = m_scene.GetPlaces(valueCount);
    CLargeArray<int> used;
    for (size_t face = 0; face < m_faces.size(); face++) {
        // A list with one index per face is looked up by the face's number in the file, any other
        // at the place where the face starts in coordIndex.
        const size_t start = isPerFace ? m_faces[face].number : m_faces[face].start;
        const size_t size = isPerFace ? 1 : m_sizes[face];
        // The length is checked first, because subspan must not reach past the end. A face that
        // fails stays in the list with a flag, which keeps the later faces in step with the mesh.
        if (start + size > indices.size() || !AreVrmlIndicesBelow(indices.subspan(start, size), valueCount)) {
            list.GetFlags()[face] |= FACE_SKIPPED;
            continue;
        }
        const std::span<int> corners = list.GetCorners(face);
        for (size_t i = 0; i < corners.size(); i++) {
            // Clockwise faces are read from the back: four corners come from places 3, 2, 1, 0.
            // Channels turn in the same way, so values stay with their points.
            const int value = indices[start + (isPerFace ? 0 : m_isClockwise ? size - 1 - i : i)];
            corners[i] = value;
            // Just the first meeting finds -1, so a value enters the list once however many
            // corners share it.
            if (std::exchange(places[size_t(value)], 0) < 0) used.push_back(value);
        }
    }

    // With all values in use, old and new numbers are the same, and the corners can stay as they
    // are.
    if (used.size() == valueCount) { // each keeps its place
        std::iota(used.begin(), used.end(), 0);
    } else {
        std::ranges::sort(used);
        // If 7, 2 and 5 are used, sorting gives 2, 5, 7; their places become 0, 1, 2, and a corner
        // that held 5 now holds 1.
        for (size_t i = 0; i < used.size(); i++) places[size_t(used[i])] = int(i);
        for (size_t face = 0; face < m_faces.size(); face++)
            if (list.IsValid(face))
                for (int& corner : list.GetCorners(face)) corner = places[size_t(corner)];
    }
    // The next mesh or channel counts on finding -1. Undoing only what was touched keeps the cost
    // independent of the table's size.
    for (const int value : used) places[size_t(value)] = -1;
    return used;
}

// The list's materials run parallel to m_faces, but the callback gets the number in the file,
// which differs once an earlier face has been left out.
void CVrmlMesh::SetMaterials(const std::function<uint32_t(size_t face)>& getMaterial) {
    std::ranges::transform(m_faces, m_object->GetFaceList()->GetMaterials().begin(),
                           [&](const Face& face) { return getMaterial(face.number); });
}

template <class List, class MakeValue>
bool CVrmlMesh::AddChannel(CRef<CChannel> channel, const char* className, Indices indices, size_t valueCount,
                           bool isPerFace, const MakeValue& makeValue) {
    // A node without values adds nothing and causes no warning.
    if (valueCount == 0) return false;
    m_scene.Spend(kBytesPerIndex * m_object->GetFaceList()->GetCornerCount());
    CFaceList& faces = *channel->GetFaceList();
    const CLargeArray<int> used = FillFaces(faces, indices, valueCount, isPerFace);
    if (faces.GetNumberOfFaces(FACE_SKIPPED, true) > 0) m_scene.Warn(VRML_VALUES_LEFT_OUT, className);
    // No face could take its values. The channel has not been handed over yet, so the object stays
    // as it was.
    if (used.empty()) return false;
    SetValues(static_cast<List&>(*channel->GetPointList()), used, makeValue);
    m_object->AddChannel(channel.Detach());
    return true;
}

bool CVrmlMesh::AddTextureCoordinates(Indices indices, Reals values, unsigned channel,
                                      const C4x4TMatrix<float>& transform) {
    return AddChannel<CUVWPointList>(
        CRef(new CUVWChannel(channel)), "TextureCoordinate", indices, values.size() / 2, false, [&](size_t i) {
            // The transformation works on coordinates that point up, so the flip has to come after
            // it: without a transformation, a height of 0.25 becomes 0.75.
            const C3DTPoint<float> value(C3DTPoint<float>(values[2 * i], values[2 * i + 1], 0), transform);
            return CUVWPoint(value.x, 1 - value.y, 0);
        });
}

// Lays one coordinate on each point and reuses the corners of the mesh. The mesh must have points,
// since minmax needs at least one.
void CVrmlMesh::AddDefaultTextureCoordinates(unsigned channel, const C4x4TMatrix<float>& transform) {
    const C3DFaceList& mesh = *m_object->GetFaceList();
    const std::span points = m_object->GetPointList()->GetPoints();
    m_scene.Spend(kBytesPerIndex * mesh.GetCornerCount());
    std::array<std::pair<float, int>, 3> sides; // with their axes
    C3DTPoint<float> min;
    for (int axis = 0; axis < 3; axis++) {
        const auto [first, last] =
            std::ranges::minmax(points | std::views::transform([&](auto& p) { return p[axis]; }));
        min[axis] = first;
        sides[size_t(axis)] = {last - first, axis};
    }
    // Being stable, it keeps x before y before z among equal sides. Sides of 4, 1 and 2 give x,
    // then z: u runs from 0 to 1 and v, before the flip, from 0 to 0.5.
    std::ranges::stable_sort(sides, std::greater(), &std::pair<float, int>::first);
    // Both directions are divided by the same length, which keeps the proportions. The 1 avoids a
    // division by zero when all points coincide.
    const float longest = sides[0].first > 0 ? sides[0].first : 1;

    CRef uvs(new CUVWChannel(channel));
    uvs->GetFaceList()->SetCornerCounts(m_sizes);
    for (size_t face = 0; face < m_sizes.size(); face++)
        std::ranges::copy(mesh.GetCorners(face), uvs->GetFaceList()->GetCorners(face).begin());
    SetValues(*uvs->GetUVWPointList(), points, [&](const C3DTPoint<float>& point) {
        const auto along = [&](int axis) { return (point[axis] - min[axis]) / longest; };
        const C3DTPoint<float> value(C3DTPoint<float>(along(sides[0].second), along(sides[1].second), 0), transform);
        return CUVWPoint(value.x, 1 - value.y, 0);
    });
    m_object->AddChannel(uvs.Detach());
}

// Vectors are taken as they stand; for clockwise faces only the order of the corners is turned.
void CVrmlMesh::AddNormals(Indices indices, Reals values) {
    AddChannel<C3DVectorList>(CRef(new CSpecNormalChannel), "Normal", indices, values.size() / 3, false, [&](size_t i) {
        return C3DTVector<float>(values[3 * i], values[3 * i + 1], values[3 * i + 2]);
    });
}

void CVrmlMesh::AddColors(Indices indices, Reals values, bool isPerFace) {
    constexpr unsigned kChannel = 0;
    const size_t count = values.size() / 3;
    // Must live until AddChannel is done, as `indices` may become a view of it.
    std::vector<int32_t> inOrder;
    // Colours without indices go to the faces in file order, so their count must match
    // m_faceCount, with the faces left out. If it doesn't, the list stays empty, FillFaces skips
    // the faces and no channel is added.
    if (isPerFace && indices.empty() && count == m_faceCount) {
        inOrder.resize(count);
        std::iota(inOrder.begin(), inOrder.end(), 0);
        indices = inOrder;
    }
    const auto makeColor = [&](size_t i) {
        CVCPoint point;
        point.color = ToColor(&values[3 * i]);
        return point;
    };
    if (AddChannel<CVCPointList>(CRef(new CVCChannel(kChannel)), "Color", indices, count, isPerFace, makeColor))
        m_object->SetGlobalVCChannel(kChannel, 1);
}
