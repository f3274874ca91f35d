/*
 * Turns a mesh node into a polygon object: points and faces first, then selection flags, UV,
 * colour and normal channels and materials. Evaluate works out a mesh once and keeps the result in
 * m_evaluated, from which the readers of geometry and channels start. FillFaces lays out the faces
 * of the object and of its channels by the same outlines, so their faces and corners match by
 * index. ReadGeometry has to run first, since it makes the lists that the selection flags are set
 * on.
 */
#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "formats/common/MeshBuilding.h"
#include "mayaconverter/conversion/MayaConverter.h"
#include "mayaconverter/conversion/MayaTexts.h"

// A failure is kept as an empty entry, so a mesh that can't be evaluated gives null again without
// a second try. The pointer leads into the map and holds until the entry is erased, as UpdateMesh
// does, or the map is cleared at the end of BuildScene.
const CMayaConverter::Readable* CMayaConverter::Evaluate(const CMayaNode& mesh) {
    const auto [place, isNew] = m_evaluated.try_emplace(&mesh);
    if (isNew) {
        if (std::optional<CMayaShape> shape = EvaluateMayaMesh(m_graph, mesh)) {
            CMayaOutlines outlines = shape->mesh.GetOutlines(m_graph.budget);
            place->second = Readable{std::move(*shape), std::move(outlines)};
        }
    }
    return place->second ? &*place->second : nullptr;
}

bool CMayaConverter::ReadMesh(CMayaNode& mesh, C3DGeomObject& object) {
    const Readable* const readable = Evaluate(mesh);
    if (!readable) return false;
    // A mesh that is already evaluated costs nothing in Evaluate, yet each of its instances copies
    // all its data into an object, so every reading is charged by weight.
    m_graph.budget.Spend(readable->shape.mesh.GetWeight());
    if (!ReadGeometry(mesh, object)) return true; // an empty mesh gives an empty object
    // The results of these readers are not looked at: a channel that can't be read is left out and
    // does not fail the mesh.
    ReadSelectionFlags(mesh, object);
    ReadUVSets(mesh, object);
    ReadColorSets(mesh, object);
    ReadNormals(mesh, object);
    ReadMaterials(mesh, object);
    if (!readable->outlines.facesWithHoles.empty()) {
        constexpr unsigned kToBeCut = 0x8000;
        for (const uint32_t face : readable->outlines.facesWithHoles)
            object.GetFaceList()->SetFaceFlags(face, kToBeCut, true);
        // This waits until the channels are in the object, because CHANNEL_ALL can only take in
        // those that are already there. The flag is then cleared on all faces at once, as the
        // indexes in facesWithHoles may no longer hold after the cut.
        object.Triangulate(CHANNEL_ALL, kToBeCut);
        object.GetFaceList()->SetFacesFlags(kToBeCut, false);
    }
    return true;
}

// Asks valueOf for the corners in the order of the outlines and sets one face per outline. One
// negative value empties the whole face: with sizes 4 and 3 and a -1 in the second face, the
// values shrink back to 4 and the sizes become 4 and 0. The face itself stays, so face indexes
// remain the same in all lists. The mesh must have been evaluated with success before, since the
// result is used here without a test.
void CMayaConverter::FillFaces(CMayaNode& mesh, CFaceList& faces, const std::function<int(uint32_t)>& valueOf) {
    const CMayaOutlines& outlines = Evaluate(mesh)->outlines;
    const bool isMirrored = GetMatrix(mesh).GetDeterminant() < 0;
    std::vector<uint32_t> sizes = outlines.sizes;
    std::vector<int> values;
    values.reserve(outlines.corners.size());
    auto corner = outlines.corners.begin();
    for (uint32_t& size : sizes) {
        const auto first = std::ssize(values);
        for (uint32_t i = 0; i < size; i++) values.push_back(valueOf(*corner++));
        // A negative determinant mirrors the points, which would turn the faces inside out; the
        // reversed order makes up for it. The values are looked up before they are reversed, so
        // each stays with its corner.
        if (isMirrored) std::reverse(values.begin() + first, values.end());
        if (std::any_of(values.begin() + first, values.end(), [](int value) { return value < 0; })) {
            values.resize(size_t(first));
            size = 0;
        }
    }
    SetFaces(faces, sizes, values, FACE_SKIPPED);
}

bool CMayaConverter::ReadGeometry(CMayaNode& mesh, C3DGeomObject& object) {
    const Readable* const readable = Evaluate(mesh);
    if (!readable || readable->shape.mesh.GetFaceCount() == 0) return false;
    const CMayaMesh& source = readable->shape.mesh;
    // The matrix goes into the points themselves, so the scene node needs no transformation of its
    // own.
    const CMayaMatrix matrix = GetMatrix(mesh);
    object.SetPointList(m_creator->GetNewPointList());
    SetValues(*object.GetPointList(), source.points, [&](const MayaFloat3& point) {
        const auto [x, y, z] = matrix.Apply(point);
        return C3DTPoint<float>(x, y, z);
    });
    object.SetFaceList(m_creator->GetNewFaceList());
    FillFaces(mesh, *object.GetFaceList(), [&](uint32_t corner) { return source.GetPoint(corner); });
    return true;
}

// Compares whole paths and not just the end nodes, so a selection on one instance of a mesh does
// not mark the others. Points and faces are each read only if their own option is set.
bool CMayaConverter::ReadSelectionFlags(CMayaNode& mesh, C3DGeomObject& object) {
    for (const CMayaSelected& item : m_graph.selection) {
        CMayaPath path = item.path;
        path.ExtendToShape();
        if (path.nodes == GetPath(mesh).nodes &&
            IsSet(item.kind == CMayaSelected::points ? MAYA_POINT_SELECTION : MAYA_FACE_SELECTION))
            ReadSelectionFlags(item, object);
    }
    return true;
}

void CMayaConverter::ReadSelectionFlags(const CMayaSelected& components, C3DGeomObject& object) const {
    const bool isInverted = IsSet(MAYA_INVERT_SELECTION);
    if (C3DPointList* points = object.GetPointList(); points && components.kind == CMayaSelected::points) {
        // Inverted, everything is marked first and the listed components are unmarked: of 5 points
        // with the indices 1 and 3, the points 0, 2 and 4 stay marked. Indices outside the list
        // are passed over, here and for faces.
        if (isInverted) points->SetPointsFlags(kMayaMarkedPoint, true);
        for (const int index : components.indices)
            if (index >= 0 && index < points->GetSize()) (*points)[index]->SetFlags(kMayaMarkedPoint, !isInverted);
    }
    if (C3DFaceList* faces = object.GetFaceList(); faces && components.kind == CMayaSelected::faces) {
        if (isInverted) faces->SetFacesFlags(kMayaMarkedFace, true);
        for (const int index : components.indices)
            if (index >= 0 && index < faces->GetSize())
                faces->SetFaceFlags(unsigned(index), kMayaMarkedFace, !isInverted);
    }
}

bool CMayaConverter::ReadUVSets(CMayaNode& mesh, C3DGeomObject& object) {
    if (!IsSet(MAYA_UV_SETS)) return true;
    const Readable* const readable = Evaluate(mesh);
    if (!readable) return false;
    for (const auto& [index, set] : readable->shape.mesh.uvSets) {
        if (set.values.empty()) continue;
        // Sets of one name have one id, so that meshes can share materials.
        const unsigned id = m_channelOfSetName.try_emplace(set.name, CChannel::CreateID()).first->second;
        // A second set of the same name in one object can't have the shared id again and gets a
        // new one. That is why m_channelOfUVSet takes the id from the channel and not from the
        // name.
        auto* const channel = new CUVWChannel(object.GetChannelByID(id, CHANNEL_UVW) ? CChannel::kNewID : id);
        object.AddChannel(channel);
        m_channelOfUVSet[index] = channel->GetChannelID();
        channel->GetCustomData().SetString(kMayaSetName, FromNarrowText(set.name));
        // The v axis of the scene runs the other way, so a v of 0.25 becomes 0.75.
        SetValues(*channel->GetUVWPointList(), set.values,
                  [](const auto& uv) { return CUVWPoint(uv[0], 1 - uv[1], 0); });
        FillFaces(mesh, *channel->GetFaceList(), [&ids = set.ids](uint32_t corner) { return ids[corner]; });
    }
    return true;
}

bool CMayaConverter::ReadColorSets(CMayaNode& mesh, C3DGeomObject& object) {
    if (!IsSet(MAYA_COLOR_SETS)) return true;
    const Readable* const readable = Evaluate(mesh);
    if (!readable) return false;
    const CMayaMesh& source = readable->shape.mesh;
    for (const auto& [index, set] : source.colorSets) {
        if (set.values.empty()) continue;
        auto* const channel = new CVCChannel;
        object.AddChannel(channel);
        object.SetGlobalVCChannel(channel->GetChannelID(), 1);
        channel->GetCustomData().SetString(kMayaSetName, FromNarrowText(set.name));
        CVCPointList& colors = *channel->GetVCPointList();
        // Each painted corner gets a colour of its own in the channel, even where corners share a
        // value in the set. A corner with a negative id or with a component of -1 counts as
        // unpainted and keeps -1.
        std::vector<int> ids(source.GetCornerCount(), -1);
        for (size_t corner = 0; corner < ids.size(); corner++) {
            if (set.ids[corner] < 0) continue;
            const auto [r, g, b, a] = set.values[size_t(set.ids[corner])];
            if (r != -1 && g != -1 && b != -1 && a != -1) ids[corner] = colors.Add(CRGBColor(r, g, b, a, 255.f));
        }
        // The other corners of a face that is painted in part get a white that counts as no value.
        const int white = colors.GetSize();
        // A face with the ids 5, -1, 6 gets white in the middle, while a face of nothing but -1 is
        // left alone and emptied by FillFaces.
        for (size_t face = 0; face < source.GetFaceCount(); face++) {
            const std::span corners(ids.data() + source.faceStarts[face], ids.data() + source.GetFaceEnd(face));
            if (std::ranges::max(corners) < 0 || std::ranges::min(corners) >= 0) continue;
            std::ranges::replace(corners, -1, white);
            // The size equals the index of white only until white is added, so it is added once,
            // and only if a face needs it.
            if (colors.GetSize() == white) colors[colors.Add(CRGBColor(255, 255, 255))]->SetFlag(POINT_UNSET, true);
        }
        FillFaces(mesh, *channel->GetFaceList(), [&](uint32_t corner) { return ids[corner]; });
    }
    return true;
}

bool CMayaConverter::ReadNormals(CMayaNode& mesh, C3DGeomObject& object) {
    if (!IsSet(MAYA_NORMALS)) return true;
    const Readable* const readable = Evaluate(mesh);
    if (!readable || readable->shape.mesh.GetFaceCount() == 0) return false;
    const CMayaNormals normals = readable->shape.mesh.GetNormals();
    // Under an uneven scale normals do not turn the way points do, so they have a matrix of their
    // own. It can change their length, which is why they are normalized afterwards.
    const CMayaMatrix matrix = GetMatrix(mesh).ForNormals();
    CRef<CSpecNormalChannel> channel(new CSpecNormalChannel);
    SetValues(*channel->GetNormalVectorList(), normals.values, [&](const MayaFloat3& n) {
        const auto [x, y, z] = Normalized(matrix.Apply(n));
        return C3DTVector<float>(x, y, z);
    });
    FillFaces(mesh, *channel->GetFaceList(), [&](uint32_t corner) { return normals.ids[corner]; });
    // The object takes the channel over only if Normalize returns true. Otherwise the reference
    // releases it, and the object simply has no stored normals.
    if (channel->Normalize()) object.AddChannel(channel.Detach());
    return true;
}
