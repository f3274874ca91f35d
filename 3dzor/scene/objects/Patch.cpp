/*
 * Keeps a patch together with the polygon mesh built from it. The mesh is made on demand by
 * GetFinalObject or SetLevel, kept in m_subdivided with its level in m_level, and dropped as soon
 * as the patch's own data change. Copies of a patch get their own copy of the built mesh.
 */
#include "3dzor/scene/objects/Patch.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/objects/ObjectCreator.h"
#include "3dzor/scene/objects/Subdivision.h"
#include "3dzor/scene/settings/3DPreferences.h"

#include <algorithm>

IMPLEMENT_SERIAL(C3DPatch, C3DBaseObject, 1)

C3DPatch::~C3DPatch() { ReleasePatch(); }

void C3DPatch::ReleasePatch() {
    DeleteMe(m_subdivided);
    m_subdivided = nullptr;
    m_level = -1;
}

void C3DPatch::SetLevel(int level) {
    if (std::min(level, kHighestLevel) != m_level) Build(level);
}

void C3DPatch::Build(int level) {
    ReleasePatch();
    // Set after ReleasePatch, which resets the level to -1.
    m_level = std::min(level, kHighestLevel);
    m_subdivided = m_level == 0 ? GetSourceObject() : Subdivide(m_level);
    Invalidate(INVALID_DISPLAY);
}

C3DBaseObject* C3DPatch::GetFinalObject(bool detach) {
    // The limit is applied while the level is unsigned: 0xFFFFFFFF ends at kHighestLevel, where an
    // earlier cast to int would give -1.
    if (!m_subdivided)
        Build(int(std::min(C3DPreferences::Get3DPreferences().GetPatchLevel(), unsigned(kHighestLevel))));
    m_subdivided->SetScene(GetScene());
    // Detaching hands the mesh to the caller, and the next call builds a new one. Otherwise the
    // patch still owns it, and the pointer lasts until the next ReleasePatch.
    return detach ? std::exchange(m_subdivided, nullptr) : m_subdivided;
}

C3DObject* C3DPatch::GetSourceObject() const {
    // With the default factory the copy would be another patch; this one makes it a polygon mesh.
    C3DMeshObjectCreator creator;
    return ObjectAs<C3DObject>(Copy(0, &creator));
}

C3DObject* C3DPatch::Subdivide(int level) const {
    CArray<C3DGeomObject*> parts{SubObject(3, SUBOBJECT_EQUAL), SubObject(4, SUBOBJECT_EQUAL),
                                 SubObject(4, SUBOBJECT_GREATER)};
    // Only the first two parts, triangles and quads, are refined; faces with more corners join the
    // result as they are.
    for (int i = 0; i < 2; i++)
        if (parts[i]) ::Subdivide(*ObjectAs<C3DObject>(parts[i]), level);
    auto* mesh = new C3DObject(new C3DPointList, new C3DFaceList, nullptr);
    mesh->Inherit(*this, CHANNEL_ALL,
                  CDependentChannels::COPY_ID | CDependentChannels::COPY_VALID_ONLY |
                      CDependentChannels::COPY_NO_LISTS | CDependentChannels::COPY_SKIP_DERIVED);
    mesh->Concatenate(GetScene(), parts);
    for (C3DGeomObject* part : parts) DeleteMe(part);
    return mesh;
}

int C3DPatch::EstimateLevel(const C3DObject* object, unsigned level) {
    const C3DFaceList* faces = object->GetFaceList();
    if (!faces) return 0;
    if (level == 0) return faces->GetSize();
    uint64_t count = 0;
    for (int i = 0; i < faces->GetSize(); i++) {
        const size_t corners = faces->GetCorners(i).size();
        count += !faces->IsFaceFlagSet(i, FACE_INVALID) && (corners == 3 || corners == 4);
    }
    // Saturates: the estimate warns of sizes that can't be.
    constexpr uint64_t kMost = 0x7FFFFFFF;
    // Each level makes four faces of one: 6 quads at level 2 give 6 << 4 = 96. From level 16 on a
    // single face already exceeds kMost, and larger shifts would overflow.
    return int(level < 16 ? std::min(count << 2 * level, kMost) : count ? kMost : 0);
}

void C3DPatch::Invalidate(unsigned request, bool on) {
    if (request & UPDATE_EVERYTHING) ReleasePatch();
    C3DGeomObject::Invalidate(request, on);
}

bool C3DPatch::InternalCopy(C3DBaseObject*& destination, int flags, C3DObjectCreator& creator) const {
    if (!C3DGeomObject::InternalCopy(destination, flags, creator)) return false;
    // The destination is no patch when the factory makes meshes, as in GetSourceObject. Were it
    // this patch, ReleasePatch would delete the mesh about to be copied.
    if (auto* patch = ObjectAs<C3DPatch>(destination); patch && patch != this && m_subdivided) {
        patch->ReleasePatch();
        patch->m_level = m_level;
        patch->m_subdivided = m_subdivided->Copy();
    }
    return true;
}
