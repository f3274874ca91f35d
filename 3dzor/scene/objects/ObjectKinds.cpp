/*
 * Sizes the lists of new polygon meshes, carries the material of curves through copies and
 * streams, and keeps the parameters of cameras in the user data under four-character keys. A new
 * camera writes its defaults through the same setters that callers use, and the getters read these
 * entries back.
 */
#include "3dzor/scene/objects/ObjectKinds.h"

#include "3dzor/mesh/channels/UVWChannel.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"

#include <vector>

IMPLEMENT_SERIAL(C3DObject, C3DBaseObject, 1)
IMPLEMENT_SERIAL(C3DCurve, C3DBaseObject, 1)
IMPLEMENT_SERIAL(C3DGroup, C3DBaseObject, 1)
IMPLEMENT_SERIAL(C3DDummy, C3DBaseObject, 1)
IMPLEMENT_SERIAL(C3DCamera, C3DBaseObject, 1)
IMPLEMENT_SERIAL(C3DLight, C3DBaseObject, 1)

bool C3DObject::Init(int points, int faces, int pointsPerFace, bool withTextureCoordinates, int texturePoints,
                     unsigned channelId) {
    // One corner count per face: 2 faces of 4 points give {4, 4}. The mesh and its texture channel
    // get the same counts, so that their faces match corner by corner.
    const std::vector<uint32_t> corners(faces, pointsPerFace);
    auto* faceList = new C3DFaceList;
    faceList->SetCornerCounts(corners);
    SetFaceList(faceList);
    auto* pointList = new C3DPointList;
    pointList->SetSize(points);
    SetPointList(pointList);
    // Asking for coordinates with texturePoints 0 adds no channel, and the result is still true.
    if (withTextureCoordinates && texturePoints > 0) {
        auto* channel = new CUVWChannel(channelId);
        channel->GetPointList()->SetSize(texturePoints);
        channel->GetFaceList()->SetCornerCounts(corners);
        AddChannel(channel);
    }
    Invalidate(UPDATE_POINTS | UPDATE_FACES | UPDATE_CHANNELS);
    return true;
}

void C3DCurve::InheritFlags(const C3DBaseObject& source) {
    C3DGeomObject::InheritFlags(source);
    if (const C3DCurve* curve = source) m_materialId = curve->m_materialId;
}

void C3DCurve::Serialize(CArchiveEx& archive) {
    // The base part comes first in both directions; reading must keep the order of writing.
    C3DGeomObject::Serialize(archive);
    if (archive.IsStoring())
        archive << m_materialId;
    else
        archive >> m_materialId;
}

C3DCamera::C3DCamera() : C3DBaseObject(OBJECT_CAMERA) {
    SetProjection(0);
    SetFov(0, 0);
    SetNearFarClip(0.001, 1000);
    SetFocusDistance(0);
}

double C3DCamera::Get(uint32_t key, double missing) const {
    double value;
    GetCustomData().GetDouble(key, value, missing);
    return value;
}

int C3DCamera::GetProjection() const {
    int projection;
    GetCustomData().GetInt("capj"_4cc, projection);
    return projection;
}

uint32_t C3DCamera::GetTargetID() const {
    uint32_t id;
    GetCustomData().GetUInt("catg"_4cc, id);
    return id;
}

void C3DCamera::SetTarget(const C3DBaseObject* target) {
    // Only the id is stored, so the camera holds no reference to its target. Clearing the target
    // removes the entry instead of storing 0.
    if (target)
        GetCustomData().SetUInt("catg"_4cc, target->GetObjectID());
    else
        GetCustomData().RemoveCustom("catg"_4cc);
}
