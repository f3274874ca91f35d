/*
 * Keeps two parallel stores in step: the points themselves and the further data that belongs to
 * them by index. Operations that resize, reorder or copy therefore run on both. Changes are told
 * in two ways, by a flag that UpdateList takes back and by a stamp that only counts on, so several
 * users can each compare it with the value they saw last.
 */
#include "3dzor/mesh/points/PointList.h"

CPointList::CPointList(CElementMethods* methods, const CPointList* layoutFrom) : m_points(methods) {
    if (layoutFrom) m_data.InitDataChunks(layoutFrom->m_data, 0);
}

// Steps by the element size known at run time, since the kind of point isn't known here; only the
// CPt base is touched. `body` gets the flags by reference and may write them.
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

// Zeroes POINTLIST_CHANGED with the other flags, so afterwards the stamp alone tells of the
// change.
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
    // Comes last because Inherit has overwritten the flags with the other list's.
    MarkChanged();
    return *this;
}

bool CPointList::CopyPoint(int to, int from, const CPointList& other) {
    // As unsigned, a negative index becomes huge and fails the same test: -1 is 4294967295.
    if (unsigned(to) >= unsigned(GetSize()) || unsigned(from) >= unsigned(other.GetSize())) return false;
    if (&other == this && to == from) return true;
    if (m_data.GetChunksNbr()) m_data.CopyData(uint32_t(to), uint32_t(from), other.m_data);
    return m_points.Copy(to, from, other.m_points);
}

bool CPointList::Reorder(const uint32_t* order, uint32_t count, bool inverse) {
    m_data.Reorder(order, count, inverse);
    return m_points.Reorder(order, count, inverse);
}

void CPointList::SetFlag(_POINTLIST_PROPERTIES bits, bool on) {
    m_flags = on ? m_flags | bits : m_flags & ~bits;
    // Counts on even when the flag was already set, so each announced change gives a new stamp.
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
    // An empty mask shows the difference from the overload above: here every point has "all" of no
    // bits, there none has any. With flags 0x1 and mask 0x3 the other one sees a hit, this one
    // doesn't.
    const_cast<CPointList*>(this)->ForAllFlags(
        [&](unsigned flags) { count += ((flags & mask) == unsigned(mask)) == value; });
    return count;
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
    // The data stands before the points in the stream, so its size can be checked only now. It
    // waits in a local until then, and a mismatch leaves the list empty. Without chunks the stored
    // size doesn't matter and is set below.
    if (data.GetChunksNbr() && data.GetDataSize() != uint32_t(GetSize())) {
        m_points.RemoveAll();
        throw CArchiveException(CArchiveException::badIndex);
    }
    m_data = std::move(data);
    m_data.SetDataSize(uint32_t(GetSize()));
}
