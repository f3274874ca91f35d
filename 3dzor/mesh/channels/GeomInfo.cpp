// The members that know more than points and faces.

#include "3dzor/mesh/faces/GeomInfo.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"

#include <stdexcept>

namespace {

// Each set bit causes one DeleteMe call, so an object given as both source and destination with
// both bits gets two.
void Release(const CInstanciatedObject* source, const CInstanciatedObject* destination, unsigned owned) {
    if (owned & CGeomInfo::OWN_SOURCE) DeleteMe(source);
    if (owned & CGeomInfo::OWN_DESTINATION) DeleteMe(destination);
}

}

CGeomInfo::~CGeomInfo() {
    // Each pair has its own ownership bits; pointers whose bit is not set are left to their owner.
    Release(m_srcPoints, m_dstPoints, m_ownedPoints);
    Release(m_srcFaces, m_dstFaces, m_ownedFaces);
    Release(m_srcChannels, m_dstChannels, m_ownedChannels);
}

void CGeomInfo::SetPointList(CPointList* src, CPointList* dst, unsigned own) {
    m_srcPoints = src, m_dstPoints = dst;
    // Bits are added and none is cleared here, so passing 0 does not withdraw ownership given by
    // an earlier call.
    m_ownedPoints |= own;
}

void CGeomInfo::SetFaceList(CFaceList* src, CFaceList* dst, unsigned own) {
    m_srcFaces = src, m_dstFaces = dst;
    m_ownedFaces |= own;
}

void CGeomInfo::SetChannels(CDependentChannels* src, CDependentChannels* dst, unsigned own) {
    m_srcChannels = src, m_dstChannels = dst;
    m_ownedChannels |= own;
}

// These five getters read the same pointer and differ in the type they return, so the caller must
// know which kind of list was set.
C3DPointList* CGeomInfo::GetSrc3DPointList(bool detach) const { return Take<C3DPointList>(m_srcPoints, detach); }
C3DVectorList* CGeomInfo::GetSrcNormalPointList(bool detach) const { return Take<C3DVectorList>(m_srcPoints, detach); }
CUVWPointList* CGeomInfo::GetSrcUVWPointList(bool detach) const { return Take<CUVWPointList>(m_srcPoints, detach); }
CVCPointList* CGeomInfo::GetSrcVCPointList(bool detach) const { return Take<CVCPointList>(m_srcPoints, detach); }
CWeightPointList* CGeomInfo::GetSrcWeightPointList(bool detach) const {
    return Take<CWeightPointList>(m_srcPoints, detach);
}
// The same holds for the source faces: one pointer, five views.
C3DFaceList* CGeomInfo::GetSrc3DFaceList(bool detach) const { return Take<C3DFaceList>(m_srcFaces, detach); }
CNormalFaceList* CGeomInfo::GetSrcNormalFaceList(bool detach) const {
    return Take<CNormalFaceList>(m_srcFaces, detach);
}
CUVWFaceList* CGeomInfo::GetSrcUVWFaceList(bool detach) const { return Take<CUVWFaceList>(m_srcFaces, detach); }
CVCFaceList* CGeomInfo::GetSrcVCFaceList(bool detach) const { return Take<CVCFaceList>(m_srcFaces, detach); }
CWeightFaceList* CGeomInfo::GetSrcWeightFaceList(bool detach) const {
    return Take<CWeightFaceList>(m_srcFaces, detach);
}
C3DPointList* CGeomInfo::GetDst3DPointList(bool detach) const { return Take<C3DPointList>(m_dstPoints, detach); }
C3DFaceList* CGeomInfo::GetDst3DFaceList(bool detach) const { return Take<C3DFaceList>(m_dstFaces, detach); }

// Counts the source set alone; the destination may differ in size.
int CGeomInfo::GetChannelSize() const { return m_srcChannels ? m_srcChannels->GetSize() : 0; }

void CGeomInfo::CheckChannel(int i) const {
    // Both sets must exist and contain the index. With 3 source and 2 destination channels, index
    // 2 throws. The unsigned comparison also rejects negative indices.
    for (const CDependentChannels* channels : {m_srcChannels, m_dstChannels})
        if (!channels || unsigned(i) >= unsigned(channels->GetSize())) throw std::out_of_range("no such channel");
}

void CGeomInfo::GetChannelFaceList(int i, CFaceList*& src, CFaceList*& dst) const {
    // Checked first, so the outputs stay untouched on a throw and the sets can be used below
    // without null tests.
    CheckChannel(i);
    // Channels are paired by position alone, so both sets must keep the same order.
    src = m_srcChannels->GetAt(i)->GetFaceList();
    dst = m_dstChannels->GetAt(i)->GetFaceList();
}

void CGeomInfo::GetChannelPointList(int i, CPointList*& src, CPointList*& dst) const {
    CheckChannel(i);
    // Either output may still be null, as a channel need not have a point list.
    src = m_srcChannels->GetAt(i)->GetPointList();
    dst = m_dstChannels->GetAt(i)->GetPointList();
}
