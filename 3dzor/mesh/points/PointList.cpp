#include "3dzor/mesh/points/PointList.h"

#include "3dzor/mesh/faces/EdgeGraph.h"
#include "3dzor/mesh/faces/FaceList.h"

CPointList::CPointList(CElementMethods* methods, const CPointList* layoutFrom) : m_points(methods) {
    if (layoutFrom) m_data.InitDataChunks(layoutFrom->m_data, 0);
}

template <class Body> void CPointList::ForAllFlags(Body body) {
    const size_t stride = m_points.GetSizeOfElement();
    std::byte* point = static_cast<std::byte*>(m_points.ElementAt(0));
    for (int i = 0; i < GetSize(); i++, point += stride) body(reinterpret_cast<CPt*>(point)->flags);
}

void CPointList::MarkChanged() {
    m_flags |= POINTLIST_CHANGED;
    m_changeStamp++;
}

void CPointList::SetSize(int size) {
    if (size != GetSize()) MarkChanged();
    m_data.SetDataSize(uint32_t(size));
    m_points.SetSize(size);
}

void CPointList::RemoveAll() {
    m_changeStamp++;
    m_flags = 0;
    m_data.RemoveAll();
    m_points.RemoveAll();
}

void CPointList::PreAllocate(int size) {
    RemoveAll();
    m_data.PreAllocate(size);
    m_points.PreAllocate(size);
}

void CPointList::FreeExtra() {
    m_data.FreeExtra();
    m_points.FreeExtra();
}

void CPointList::Inherit(const CPointList& other) {
    m_flags = other.m_flags;
    m_data.InitDataChunks(other.m_data, uint32_t(GetSize()));
}

CPointList& CPointList::operator=(const CPointList& other) {
    if (&other == this) return *this;
    Inherit(other);
    m_points.Copy(other.m_points);
    m_data.CopyData(other.m_data);
    MarkChanged();
    return *this;
}

bool CPointList::CopyPoint(int to, int from, const CPointList& other) {
    if (unsigned(to) >= unsigned(GetSize()) || unsigned(from) >= unsigned(other.GetSize())) return false;
    if (&other == this && to == from) return true;
    if (m_data.GetChunksNbr()) m_data.CopyData(uint32_t(to), uint32_t(from), other.m_data);
    return m_points.Copy(to, from, other.m_points);
}

bool CPointList::Reorder(const uint32_t* order, uint32_t count, bool inverse) {
    m_data.Reorder(order, count, inverse);
    return m_points.Reorder(order, count, inverse);
}

uint32_t CPointList::AddDataChunk(uint32_t id, CElementMethods* methods) {
    return m_data.AddDataChunk(id, methods, CDataChunk::kLayout);
}

void CPointList::AppendDataChunks(const CPointList* other, bool layoutOnly) {
    if (other) m_data.AppendDataChunks(other->m_data, layoutOnly);
}

void CPointList::SetFlag(_POINTLIST_PROPERTIES bits, bool on) {
    m_flags = on ? m_flags | bits : m_flags & ~bits;
    if (on && bits == POINTLIST_CHANGED) m_changeStamp++;
}

bool CPointList::UpdateList(const CGeomInfo*) {
    if (!IsFlagSet(POINTLIST_CHANGED)) return false;
    m_flags &= ~unsigned(POINTLIST_CHANGED);
    return true;
}

void CPointList::SetPointsFlags(unsigned bits, bool on) {
    ForAllFlags([=](unsigned& flags) { flags = on ? flags | bits : flags & ~bits; });
}

int CPointList::GetNumberOfPoints(unsigned mask, bool value) const {
    int count = 0;
    const_cast<CPointList*>(this)->ForAllFlags([&](unsigned flags) { count += ((flags & mask) != 0) == value; });
    return count;
}

int CPointList::GetNumberOfPoints(_POINT_PROPERTIES mask, bool value) const {
    int count = 0;
    const_cast<CPointList*>(this)->ForAllFlags(
        [&](unsigned flags) { count += ((flags & mask) == unsigned(mask)) == value; });
    return count;
}

bool CPointList::Clean(const CFaceList* faces, CUIntArray* map) {
    if (faces) SetInvalidPoints(*faces, false); // a point in use stays, whatever its flag says
    const int size = GetSize(), kept = GetNumberOfPoints(POINT_REMOVED, false);
    if (map) map->assign(kept < size ? size_t(size) : 0, 0xFFFFFFFF);
    if (kept == size) return false;
    if (kept == 0) {
        RemoveAll();
        MarkChanged();
        return true;
    }
    int to = 0;
    for (int from = 0; from < size; from++) {
        if (ElementAt(from)->IsFlagSet(POINT_REMOVED)) continue;
        if (map) (*map)[size_t(from)] = uint32_t(to);
        CopyPoint(to++, from);
    }
    SetSize(kept);
    FreeExtra();
    return true;
}

void CPointList::SetInvalidPoints(const CFaceList& faces, bool keep) {
    std::vector<bool> used(static_cast<size_t>(GetSize()));
    for (size_t i = 0; i < size_t(faces.GetSize()); i++) {
        if (!faces.IsValid(i)) continue;
        for (int point : faces.GetCorners(i))
            if (size_t(point) < used.size()) used[size_t(point)] = true;
    }
    size_t i = 0;
    ForAllFlags([&](unsigned& flags) {
        if (!keep) flags &= ~unsigned(POINT_REMOVED);
        if (!used[i++]) flags |= POINT_REMOVED;
    });
}

void CPointList::SetBorderPointsStatus(const CEdgeGraph& edges, bool nearBorder) {
    SetPointsFlags(POINT_BORDER | POINT_SHARED_EDGE | POINT_NEAR_BORDER, false);
    for (const auto& [edge, faces] : edges) {
        const _POINT_PROPERTIES status = faces.size() == 1 ? POINT_BORDER : POINT_SHARED_EDGE;
        ElementAt(edge.first)->SetFlag(status, true);
        ElementAt(edge.second)->SetFlag(status, true);
    }
    if (!nearBorder) return;
    for (const auto& [edge, faces] : edges) {
        CPt *a = ElementAt(edge.first), *b = ElementAt(edge.second);
        if (a->IsFlagSet(POINT_BORDER) != b->IsFlagSet(POINT_BORDER))
            (a->IsFlagSet(POINT_BORDER) ? b : a)->SetFlag(POINT_NEAR_BORDER, true);
    }
}

void CPointList::Serialize(CArchiveEx& ar) {
    if (ar.IsStoring()) {
        m_data.Store(ar);
        m_points.Serialize(ar);
        return;
    }
    RemoveAll();
    CDataChunk data;
    data.Load(ar);
    m_points.Serialize(ar);
    if (data.GetChunksNbr() && data.GetDataSize() != uint32_t(GetSize())) {
        m_points.RemoveAll();
        throw CArchiveException(CArchiveException::badIndex);
    }
    m_data = std::move(data);
    m_data.SetDataSize(uint32_t(GetSize()));
}
