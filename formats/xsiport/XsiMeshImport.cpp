/*
 * Turns a dotXSI mesh into an object with one face list and channels for normals, colours and
 * texture coordinates. Convert takes the triangle lists, then the strips, then the polygon lists,
 * and notes those with faces in m_lists. Each channel walks m_lists in that same order, so that a
 * face has the same number in the channel as in the object. ForEachFace cuts strips alike for
 * points and for channel indices, which keeps the corners matched too. A converter serves one
 * conversion, since m_lists is only added to.
 */
#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "formats/common/MeshBuilding.h"
#include "formats/xsiport/XsiReadContext.h"

namespace {

using Indices = std::span<const uint32_t>;

/// Calls `body(corners)` for every face of a list, with the entries of `indices` that belong to its corners.
void ForEachFace(const XsiFaceList& list, Indices indices, auto body) {
    // `indices` must hold at least as many entries as the sizes add up to, for the cuts below are
    // not checked.
    for (const uint32_t size : list.sizes) {
        if (list.kind != XsiFaceList::STRIPS) {
            body(indices.first(size));
        } else {
            // A strip of five corners gives 0 1 2, then 2 1 3, then 2 3 4. One with fewer than
            // three gives no triangle, but its entries are still passed over.
            for (size_t k = 0; k + 2 < size; k++) // every second triangle is turned, so that all face one way
                body(std::array{indices[k + k % 2], indices[k + 1 - k % 2], indices[k + 2]});
        }
        indices = indices.subspan(size);
    }
}

/// The array that holds the indices of a channel in a polygon list whose arrays are shifted.
const XsiAttribute* GetShiftedArray(const XsiFaceList& list, _Channel3DType type, size_t rank) {
    const XsiAttribute *normals = list.GetAttribute(XsiMesh::kNormals), *colors = list.GetAttribute(XsiMesh::kColors);
    const auto getSet = [&list](size_t k) { return list.GetAttribute(XsiMesh::GetTextureSetName(k)); };
    // The 1 stands for the normals, which must be there; FindIndices looks for them before it
    // calls this.
    const size_t sets = list.attributes.size() - (colors ? 2 : 1);
    if (type == CHANNEL_VC) return normals;
    if (type == CHANNEL_SPEC_NORMAL) return sets > 0 ? getSet(sets - 1) : colors;
    if (rank >= sets) return nullptr;
    // With colours and two texture sets, the first set's indices are under the colours' name and
    // the second's under the first set's. The colours' are then under the normals' name, and the
    // normals' under the second set's.
    if (colors) return rank == 0 ? colors : getSet(rank - 1);
    return rank + 1 < sets ? getSet(rank + 1) : normals;
}

class CMeshConverter {
public:
    CMeshConverter(const XsiMesh& mesh, CXsiReadContext& context) : m_mesh(mesh), m_context(context) {}

    C3DObject* Convert();

private:
    void AddNormals(C3DObject& object);
    /// Adds a channel for each list of values; `toValue(floats)` makes one value.
    template <class List>
    void AddChannels(C3DObject& object, _Channel3DType type, std::span<const XsiValues> lists, size_t width,
                     uint32_t firstId, auto toValue);
    const XsiAttribute* FindIndices(const XsiFaceList& list, _Channel3DType type, size_t rank,
                                    const std::string& name) const;
    /// False when the channel can't be kept.
    bool SetChannelFaces(CChannel& channel, size_t rank, const std::string& name) const;

    const XsiMesh& m_mesh;
    CXsiReadContext& m_context;
    std::vector<const XsiFaceList*> m_lists; // those with faces, in the order of the object's
};

C3DObject* CMeshConverter::Convert() {
    std::vector<uint32_t> sizes;
    // One pass for each kind fixes the order of the faces. All that follows relies on m_lists for
    // it.
    for (const auto kind : {XsiFaceList::TRIANGLES, XsiFaceList::STRIPS, XsiFaceList::POLYGONS})
        for (const XsiFaceList& list : m_mesh.faceLists) {
            if (list.kind != kind) continue;
            const size_t before = sizes.size();
            // Counts faces as they will be made, so a strip of five corners adds three sizes of 3.
            ForEachFace(list, list.points, [&](Indices corners) { sizes.push_back(uint32_t(corners.size())); });
            if (sizes.size() > before) m_lists.push_back(&list);
        }
    const std::vector<float>& floats = m_mesh.positions.floats;
    // Null tells the caller that there is nothing to show; ConvertModel then makes a group
    // instead.
    if (sizes.empty() || floats.empty()) return nullptr;

    auto* points = new C3DPointList;
    auto* faces = new C3DFaceList;
    CRef<C3DObject> object(new C3DObject(points, faces, nullptr));
    points->SetSize(static_cast<int>(floats.size() / 3));
    // Takes three floats at a time, so their count must be a multiple of three.
    for (size_t i = 0; i < floats.size(); i += 3)
        points->GetPoints()[i / 3] = {floats[i], floats[i + 1], floats[i + 2]};
    faces->SetCornerCounts(sizes);
    size_t face = 0;
    for (const XsiFaceList* list : m_lists) {
        const size_t first = face;
        // Walks the lists just as the counting did, so each face finds room for exactly its
        // corners.
        ForEachFace(*list, list->points,
                    [&](Indices corners) { std::ranges::copy(corners, faces->GetCorners(face++).begin()); });
        // Faces of a list without a material keep what the new face list gave them.
        if (list->material)
            std::ranges::fill(faces->GetMaterials().subspan(first, face - first),
                              m_context.GetMaterialID(*list->material));
    }

    AddNormals(*object);
    AddChannels<CVCPointList>(*object, CHANNEL_VC, m_mesh.colors, 4, CXsiReadContext::kColorChannel,
                              [](const float* c) { return CRGBColor(c[0], c[1], c[2], c[3], 255.f); });
    AddChannels<CUVWPointList>(*object, CHANNEL_UVW, m_mesh.textureSets, 2, CXsiReadContext::kTextureChannel,
                               [](const float* uv) { return CUVWPoint(uv[0], 1 - uv[1], 0); });
    return object.Detach();
}

void CMeshConverter::AddNormals(C3DObject& object) {
    if (m_mesh.normals.empty()) return;
    // Only the first list of normals is used.
    AddChannels<C3DVectorList>(object, CHANNEL_SPEC_NORMAL, std::span(m_mesh.normals).first(1), 3, CChannel::kNewID,
                               [](const float* n) { return C3DTVector<float>(n[0], n[1], n[2]); });
    // A zero vector stands for no normal.
    if (CSpecNormalChannel* normals = object.GetChannels()->GetSpecNormalChannel(); normals && !normals->Normalize())
        object.GetChannels()->RemoveChannel(normals);
}

template <class List>
void CMeshConverter::AddChannels(C3DObject& object, _Channel3DType type, std::span<const XsiValues> lists, size_t width,
                                 uint32_t id, auto toValue) {
    for (size_t rank = 0; rank < lists.size(); rank++) {
        const auto& [name, floats] = lists[rank];
        // A list without values is passed over without a note in leftOut.
        if (floats.empty()) continue;
        CRef<CChannel> channel(CChannel::Create(type, id));
        auto& values = static_cast<List&>(*channel->GetPointList());
        values.SetSize(static_cast<int>(floats.size() / width));
        for (size_t i = 0; i < floats.size(); i += width) values.GetPoints()[i / width] = toValue(&floats[i]);
        // `rank` is the number of the list in the file, even if earlier ones were dropped, since
        // GetShiftedArray counts by it.
        if (!SetChannelFaces(*channel, rank, name)) {
            m_context.source.leftOut.insert(name);
            continue;
        }
        object.AddChannel(channel.Detach());
        // The fixed id goes to the first channel that is kept. If texture set 0 is dropped, set 1
        // gets it, and the materials still find a texture channel.
        id = CChannel::kNewID;
    }
}

const XsiAttribute* CMeshConverter::FindIndices(const XsiFaceList& list, _Channel3DType type, size_t rank,
                                                const std::string& name) const {
    // Only polygon lists of the older form are shifted, and only if they have normals; other lists
    // go by the name of the values.
    const bool isShifted = m_mesh.isOlder && m_context.hasShiftedArrays && list.kind == XsiFaceList::POLYGONS &&
                           list.GetAttribute(XsiMesh::kNormals);
    return isShifted ? GetShiftedArray(list, type, rank) : list.GetAttribute(name);
}

bool CMeshConverter::SetChannelFaces(CChannel& channel, size_t rank, const std::string& name) const {
    // An index equal to the count is already out of range: with 8 values, 7 is the last that is
    // allowed.
    const auto isMissing = [count = uint32_t(channel.GetPointList()->GetSize())](uint32_t i) { return i >= count; };
    std::vector<uint32_t> sizes;
    std::vector<int> corners;
    for (const XsiFaceList* list : m_lists) {
        const XsiAttribute* attribute = FindIndices(*list, channel.GetType(), rank, name);
        // One index out of range drops the whole channel. A list that lacks the attribute drops it
        // only in a mesh of the older form; in the newer form its faces merely stay without
        // values.
        if (attribute ? std::ranges::any_of(attribute->indices, isMissing) : m_mesh.isOlder) return false;
        // Without an attribute the points are walked just to count the faces. Each gets size 0,
        // which holds its place so that later faces keep their numbers.
        ForEachFace(*list, attribute ? attribute->indices : list->points, [&](Indices face) {
            sizes.push_back(attribute ? uint32_t(face.size()) : 0);
            if (attribute) corners.insert(corners.end(), face.begin(), face.end());
        });
    }
    SetFaces(*channel.GetFaceList(), sizes, corners, FACE_INVALID | FACE_SKIPPED);
    return true;
}

}

C3DObject* CXsiReadContext::ConvertMesh(const XsiMesh& mesh) { return CMeshConverter(mesh, *this).Convert(); }
