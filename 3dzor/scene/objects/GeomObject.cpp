/*
 * Holds a mesh as reference-counted lists and channels that several objects may share, and keeps
 * what is derived from them in step. Code that edits in place calls `OwnContent` first, then
 * builds a `CGeomInfo` if it needs one, because that takes the list pointers of the moment.
 * Changes go through `Invalidate`, which marks the lists, removes derived channels and sets the
 * base class's INVALID bits. Boxes are recomputed when asked for, generated texture coordinates in
 * `Update`. Points and faces may be null, but the channel set is replaced by an empty one rather
 * than left null.
 */
#include "3dzor/scene/objects/GeomObject.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/math/Matrix.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/objects/ObjectCreator.h"

#include <numbers>

namespace {

/// The list, or a copy of it when others hold it too.
template <class List> List* Own(List* list) {
    // A count of 1 means that this object is the only holder, so the list can be changed as it is.
    if (!list || list->GetRefCount() == 1) return list;
    auto* own = new List;
    *own = *list;
    // Gives up only this object's reference; the other holders keep the old list. The caller must
    // store the returned pointer in place of its own.
    list->Delete();
    return own;
}

}

C3DGeomObject::C3DGeomObject(_OBJECT_KINDOF kind, C3DPointList* points, C3DFaceList* faces,
                             CDependentChannels* channels)
    : C3DBaseObject(kind), m_faces(faces), m_points(points),
      m_channels(channels ? channels : CDependentChannels::Create()) {}

C3DGeomObject::~C3DGeomObject() {
    DeleteMe(m_points);
    DeleteMe(m_faces);
    DeleteMe(m_channels);
}

int C3DGeomObject::GetPointNbr() const { return m_points ? m_points->GetSize() : 0; }
int C3DGeomObject::GetFaceNbr() const { return m_faces ? m_faces->GetSize() : 0; }

void C3DGeomObject::SetPointList(C3DPointList* points, bool release) {
    // Setting the same list again must not release it. It also marks nothing, so whoever edits a
    // list in place has to call `Invalidate` itself.
    if (points == m_points) return;
    if (release) DeleteMe(m_points);
    m_points = points;
    // Comes after the assignment so that the changed flag lands on the new list.
    Invalidate(UPDATE_POINTS);
}

void C3DGeomObject::SetFaceList(C3DFaceList* faces, bool release) {
    if (faces == m_faces) return;
    if (release) DeleteMe(m_faces);
    m_faces = faces;
    Invalidate(UPDATE_FACES);
}

void C3DGeomObject::SetChannels(CDependentChannels* channels, bool release) {
    if (channels == m_channels) return;
    if (release) DeleteMe(m_channels);
    m_channels = channels ? channels : CDependentChannels::Create();
    // Only the display is marked. Going through `Invalidate` with `UPDATE_CHANNELS` would strip
    // the derived channels from the set just handed in.
    SetInvalidateFlag(INVALID_DISPLAY, true);
}

void C3DGeomObject::OwnContent() {
    m_points = Own(m_points);
    m_faces = Own(m_faces);
    // Accepts null, since a channel may lack a point or face list.
    const auto isShared = [](const CInstanciatedObject* part) { return part && part->GetRefCount() > 1; };
    bool isAnyShared = isShared(m_channels);
    for (const CChannel* channel : WalkChannels(m_channels)) { // its lists may serve another one alone
        isAnyShared |= isShared(channel) || isShared(channel->GetPointList()) || isShared(channel->GetFaceList());
    }
    // One shared part is enough to have the whole set copied; with none shared, the set and the
    // pointers into it stay as they are.
    if (!isAnyShared) return;
    auto* own = CDependentChannels::Create();
    *own = *m_channels;
    DeleteMe(m_channels);
    m_channels = own;
}

int C3DGeomObject::AddChannel(CChannel* channel) { return channel ? m_channels->AddChannel(channel) : -1; }

CChannel* C3DGeomObject::GetChannelByID(unsigned id, _Channel3DType type) const {
    return m_channels->GetChannelByID(id, type);
}

CChannel* C3DGeomObject::GetChannelByIndex(int index, _Channel3DType type, bool skipExcluded) const {
    return m_channels->GetChannelByIndex(index, type, skipExcluded);
}

void C3DGeomObject::SetGlobalUVWChannel(unsigned id) {
    m_globalUVW = id;
    SetInvalidateFlag(INVALID_DISPLAY, true);
}

void C3DGeomObject::SetGlobalVCChannel(unsigned id, float factor) {
    m_globalVC = id;
    m_vertexColorFactor = factor;
    SetInvalidateFlag(INVALID_DISPLAY, true);
}

void C3DGeomObject::SetFaceMode(_faceModeEnum mode) {
    m_faceMode = mode;
    SetInvalidateFlag(INVALID_DISPLAY, true);
}

void C3DGeomObject::SetSmoothAngle(float radians) {
    // -1 stands for the scene's angle and must escape the clamp, which would make it 0. Other
    // values end up between 0 and pi: 4 becomes about 3.1416 and -0.5 becomes 0.
    if (radians != -1) radians = std::clamp(radians, 0.0f, std::numbers::pi_v<float>);
    if (radians == m_smoothAngle) return;
    m_smoothAngle = radians;
    // Point normals depend on the angle, so those made with the old one are removed.
    m_channels->RemoveChannels(CHANNEL_POINT_NORMAL, 0, true);
}

void C3DGeomObject::SetSmoothMode(_NormalSmoothMode mode) {
    if (mode == m_smoothMode) return;
    m_smoothMode = mode;
    m_channels->RemoveChannels(CHANNEL_POINT_NORMAL, 0, true);
}

C3DGeomObject::CBox C3DGeomObject::ComputeBox(unsigned mode, unsigned flags, bool value) const {
    CBox box;
    // Without a face list a request for faces falls through to the points, so an object that has
    // only points still gets a box. With a face list but no points the box stays invalid.
    if (mode & BOX_FACES && m_faces) {
        const CGeomInfo geom(m_faces, m_points);
        box.valid = m_points && m_faces->GetBoundingBox(&geom, box.min, box.max, flags, value);
    } else if (m_points && m_points->GetSize() > 0) {
        if (mode & BOX_FACES) flags = 0; // those of faces mean nothing to points
        // A selection that no point meets gives an invalid box, so the points are counted before
        // the box is taken.
        box.valid = flags == 0 || m_points->GetNumberOfPoints(flags, value) > 0;
        if (box.valid) m_points->GetBoundingBox(box.min, box.max, flags, value);
    }
    return box;
}

bool C3DGeomObject::GetBoundingBox(C3DTPoint<float>& min, C3DTPoint<float>& max, unsigned mode, unsigned flags,
                                   bool value) {
    // Here `min` and `max` stay untouched; further down they are written even when the result is
    // false.
    if (IsFlagSet(OBJECT_EMPTY) || !(mode & (BOX_FACES | BOX_POINTS))) return false;
    CBox selected;
    const CBox* box = &selected;
    // Only boxes of everything are kept. A selection is computed on each call, because element
    // flags can change without an `Invalidate`.
    if (flags != 0) {
        selected = ComputeBox(mode, flags, value);
    } else {
        const unsigned invalid = mode & BOX_FACES ? INVALID_FACE_BOX : INVALID_POINT_BOX;
        CBox& kept = mode & BOX_FACES ? m_faceBox : m_pointBox;
        if (IsInvalidate(invalid)) {
            kept = ComputeBox(mode, 0, true);
            // Clears this one bit, so the other box and the display keep their marks. An invalid
            // box is kept as well and is not computed again until the next change.
            SetInvalidateFlag(invalid, false);
        }
        box = &kept;
    }
    min = box->min;
    max = box->max;
    return box->valid;
}

bool C3DGeomObject::GetCG(C3DTPoint<float>& centre) const {
    // Being const, this computes the box afresh instead of using the kept one. Corners (0,0,0) and
    // (4,2,0) give (2,1,0), however the points are spread between them.
    const CBox box = ComputeBox(BOX_POINTS, 0, true);
    if (box.valid) centre = (box.min + box.max) / 2;
    return box.valid;
}

bool C3DGeomObject::IsTriangular(unsigned flags, bool value) const {
    if (GetKindOf() == OBJECT_CURVE || IsFlagSet(OBJECT_EMPTY) || !m_faces) return false;
    _TriangularInfo info;
    m_faces->GetTriangularCount(&info, _FACE_PROPERTIES(flags), value);
    return info == TRIANGULAR_ALL;
}

const CHashMap<unsigned, unsigned>* C3DGeomObject::GetMaterialsHashMap(bool backFaces) const {
    if (!m_faces) return nullptr;
    const CGeomInfo geom(m_faces, m_points);
    return m_faces->GetMaterialsHashMap(&geom, backFaces);
}

bool C3DGeomObject::SortFaces(_FACE_SORT_MODE mode) {
    // Tested before `OwnContent`, so a mesh whose materials are already in ascending order goes on
    // sharing its lists.
    if (!m_faces || IsFlagSet(OBJECT_EMPTY) || std::ranges::is_sorted(m_faces->GetMaterials())) return false;
    OwnContent();
    const CGeomInfo geom(this);
    return m_faces->Sort(&geom, mode);
}

bool C3DGeomObject::ReplaceMaterial(uint32_t oldId, uint32_t newId) {
    if (oldId == newId || !m_faces) return false;
    OwnContent();
    if (!m_faces->ReplaceMaterial(oldId, newId)) return false;
    // Sets the marks directly instead of through `Invalidate`: derived channels stay, since
    // neither points nor corners moved, while generated coordinates are due again because they
    // depend on the materials.
    SetInvalidateFlag(UPDATE_EVERYTHING, true);
    return true;
}

void C3DGeomObject::FreeExtra() {
    if (m_points) m_points->FreeExtra();
    if (m_faces) m_faces->FreeExtra();
    for (CChannel* channel : WalkChannels(m_channels)) channel->FreeExtra();
}

void C3DGeomObject::Clean() {
    if (!m_points || IsFlagSet(OBJECT_EMPTY)) return;
    OwnContent();
    // Must follow `OwnContent`, or it would point to the lists that were just given up.
    const CGeomInfo geom(this);
    bool changed;
    if (m_faces) {
        // Faces that are passed over must not stay behind without their points.
        for (unsigned& flags : m_faces->GetFlags())
            if (flags & FACE_SKIPPED) flags |= FACE_INVALID;
        changed = m_faces->Clean(&geom);
    } else {
        // Without faces the points are cleaned alone, and the map they fill lets the channels
        // follow the same renumbering.
        CUIntArray map;
        changed = m_points->Clean(nullptr, &map);
        if (changed) m_channels->CleanChannels(&geom, nullptr, &map);
    }
    if (changed) {
        // Also clears the flag when something is left. Later geometry operations rely on it to
        // pass over the object.
        SetFlag(OBJECT_EMPTY, GetFaceNbr() == 0 && GetPointNbr() == 0);
        Invalidate(UPDATE_POINTS | UPDATE_FACES);
    }
    FreeExtra();
}

void C3DGeomObject::Invalidate(unsigned request, bool on) {
    // Clearing marks touches neither lists nor channels. Setting them for place or look alone
    // keeps the derived channels, which depend on the mesh only.
    if (on) {
        if (request & UPDATE_POINTS && m_points) m_points->SetFlag(POINTLIST_CHANGED, true);
        if (request & UPDATE_FACES && m_faces) m_faces->SetFlag(FACELIST_CHANGED, true);
        if (request & (UPDATE_POINTS | UPDATE_FACES | UPDATE_CHANNELS))
            m_channels->RemoveChannels(CHANNEL_ALL, CHANNEL_DERIVED, true);
    }
    C3DBaseObject::Invalidate(request, on);
}

bool C3DGeomObject::Update(C3DScene* scene, unsigned flags) {
    if (IsInvalidate(INVALID_GENERATED_UV)) {
        GenerateUVW(scene);
        // Cleared after the generation, so a mark that it sets on the way goes too. The result is
        // ignored: a failed attempt is not repeated until the next change.
        SetInvalidateFlag(INVALID_GENERATED_UV, false);
    }
    return C3DBaseObject::Update(scene, flags);
}

bool C3DGeomObject::MatrixTransform(const C4x4TMatrix<float>& matrix) {
    if (matrix == C4x4TMatrix<float>()) return false;
    // Comes before `Invalidate`, which already removes channels in place and would otherwise take
    // them from a set that another object shares.
    OwnContent();
    Invalidate(UPDATE_POINTS); // derived channels go first
    if (m_points) m_points->MatrixTransform(matrix);
    m_channels->MatrixTransform(matrix, CHANNEL_ALL);
    // A negative determinant means a mirroring, which reverses the way round of the faces. Scaling
    // by (-1,1,1) gives -1 and flips; (-1,-1,1) gives 1, a half turn, and does not.
    if (matrix.Determinant() < 0) FlipNormals();
    return true;
}

bool C3DGeomObject::InternalCopy(C3DBaseObject*& destination, int flags, C3DObjectCreator& creator) const {
    // The factory may clear this to get an object without geometry; a destination that came from
    // the caller is always filled.
    bool copyContent = true;
    if (!destination) destination = creator.GetNewObjectFrom(this, copyContent);
    if (!destination) return false;
    if (copyContent) {
        C3DGeomObject* target = *destination;
        const bool isCurve = GetKindOf() == OBJECT_CURVE;
        // Polygons and patches can be copied into each other, but a curve only into a curve.
        if (!target || isCurve != (target->GetKindOf() == OBJECT_CURVE)) return false;
        if (m_points) {
            if (!target->m_points) target->SetPointList(creator.GetNewPointList());
            *target->m_points = *m_points;
        }
        if (m_faces) {
            if (!target->m_faces) target->SetFaceList(creator.GetNewFaceList());
            *target->m_faces = *m_faces;
        }
        target->m_channels->CopyChannels(*m_channels, CHANNEL_ALL,
                                         CDependentChannels::COPY_ID | CDependentChannels::COPY_SKIP_DERIVED);
    }
    // The destination exists by now, so the base step makes no second one and only sets scene,
    // flags and settings.
    if (!C3DBaseObject::InternalCopy(destination, flags, creator)) return false;
    // Derived channels were not copied, and this marks generated coordinates to be made anew for
    // the copy.
    if (copyContent) destination->Invalidate(UPDATE_CHANNELS);
    return true;
}

void C3DGeomObject::InheritFlags(const C3DBaseObject& source) {
    C3DBaseObject::InheritFlags(source);
    // The conversion gives null for a source that is not geometry; then only the base part is
    // inherited.
    const C3DGeomObject* geom = source;
    if (!geom) return;
    m_smoothAngle = geom->m_smoothAngle;
    m_smoothMode = geom->m_smoothMode;
    m_faceMode = geom->m_faceMode;
    m_globalUVW = geom->m_globalUVW;
    m_globalVC = geom->m_globalVC;
    m_vertexColorFactor = geom->m_vertexColorFactor;
}

void C3DGeomObject::Inherit(const C3DGeomObject& source, unsigned channelTypes, unsigned copyFlags) {
    if (m_points && source.m_points) m_points->Inherit(*source.m_points);
    if (m_faces && source.m_faces) m_faces->Inherit(*source.m_faces);
    m_channels->CopyChannels(*source.m_channels, channelTypes, copyFlags);
    InheritFlags(source);
}

// Takes the lists as they are at this moment. An object that is not geometry leaves them at their
// defaults.
CGeomInfo::CGeomInfo(C3DBaseObject* object, C3DSceneNode* node) : m_node(node), m_object(object) {
    if (object) m_scene = object->GetScene();
    const auto* geom = ObjectAs<C3DGeomObject>(object);
    if (!geom) return;
    m_srcPoints = geom->GetPointList();
    m_srcFaces = geom->GetFaceList();
    m_srcChannels = geom->GetChannels();
}

C3DGeomObject* CGeomInfo::GetGeomObject() const { return ObjectAs<C3DGeomObject>(m_object); }

_NormalSmoothMode CGeomInfo::GetSmoothMode() const {
    // Without a mesh behind the info the mode falls back to weighting by area.
    return GetGeomObject() ? GetGeomObject()->GetSmoothMode() : NORMAL_SMOOTH_AREA;
}

namespace {

/// A list after the word that tells whether there is one.
void StoreList(CArchiveEx& archive, CObjectEx* list, const CRuntimeClass* listClass) {
    archive << uint32_t(list != nullptr);
    if (!list) return;
    archive.WriteClass(listClass);
    list->Serialize(archive);
}

template <class List> List* LoadList(CArchiveEx& archive, const CRuntimeClass* listClass) {
    uint32_t exists;
    archive >> exists;
    if (!exists) return nullptr;
    archive.ReadClass(listClass);
    // The holder keeps the new list until `Detach`, so that it is released if reading throws.
    CRef<List> list(new List);
    list->Serialize(archive);
    return list.Detach();
}

void Check(bool isSound) {
    if (!isSound) throw CArchiveException(CArchiveException::badIndex);
}

}

void C3DGeomObject::Serialize(CArchiveEx& archive) {
    C3DBaseObject::Serialize(archive);
    if (archive.IsStoring()) {
        StoreList(archive, m_faces, RUNTIME_CLASS(C3DFaceList));
        StoreList(archive, m_points, RUNTIME_CLASS(C3DPointList));
        m_channels->Serialize(archive);
        archive << m_smoothAngle << int(m_faceMode) << int(m_smoothMode) << m_globalUVW << m_globalVC
                << m_vertexColorFactor;
        return;
    }
    SetFaceList(LoadList<C3DFaceList>(archive, RUNTIME_CLASS(C3DFaceList)));
    SetPointList(LoadList<C3DPointList>(archive, RUNTIME_CLASS(C3DPointList)));
    // Has to wait for both lists, since faces are read before the points that their corners index.
    // A corner is valid from 0 to the point count less one.
    Check(!m_faces || m_faces->AreCornersBelow(GetPointNbr()));
    m_channels->Serialize(archive);
    // Runs backwards because removing a channel shifts those behind it.
    for (int i = m_channels->GetSize() - 1; i >= 0; i--) {
        const CChannel& channel = *m_channels->GetAt(i);
        const CFaceList* faces = channel.GetFaceList();
        const int values = channel.GetPointList() ? channel.GetPointList()->GetSize() : 0;
        // Corners beyond the channel's own values make the whole load fail, whereas a channel of
        // the wrong size is merely dropped below.
        Check(!faces || faces->AreCornersBelow(values));
        // One that has lost its mesh serves nobody.
        if (faces ? faces->GetSize() != GetFaceNbr() : values != GetPointNbr()) m_channels->RemoveChannelByIndex(i);
    }
    int faceMode, smoothMode;
    // Same order as in storing; the enums travel as int and are cast back.
    archive >> m_smoothAngle >> faceMode >> smoothMode >> m_globalUVW >> m_globalVC >> m_vertexColorFactor;
    m_faceMode = _faceModeEnum(faceMode);
    m_smoothMode = _NormalSmoothMode(smoothMode);
}
