/*
 * Edits and queries one face through a cursor whose m_corners and m_count are a view into the
 * list's corner storage. A change of size can move that storage, so the methods that resize bind
 * the cursor again to the span they get back. Other cursors on the same list are not rebound and
 * have to be fetched anew. Point positions and point flags come from the bundle's source point
 * list.
 */
#include "3dzor/mesh/faces/FaceList.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/points/3DPointList.h"

void CFace::SetSize(int corners) {
    if (corners != m_count) Bind(m_list->m_corners.SetCornerCount(m_index, size_t(corners)));
    SetFlag(FACE_INVALID, corners < 3);
}

void CFace::SetCorners(std::span<const int> corners) {
    // May move the block, so `corners` must not be a view into this list when the size changes.
    SetSize(int(corners.size()));
    std::copy(corners.begin(), corners.end(), m_corners);
}

int CFace::AddIndex(int point) {
    Bind(m_list->m_corners.SetCornerCount(m_index, size_t(m_count) + 1));
    m_corners[m_count - 1] = point;
    SetFlag(FACE_INVALID, m_count < 2);
    return m_count;
}

void CFace::RemoveCorner(int position) {
    m_list->m_corners.RemoveCorner(m_index, size_t(position));
    Bind(m_list->m_corners[m_index]);
    // Only ever sets the flag: a face that was already invalid stays so, however many corners
    // remain.
    if (m_count < 3) SetFlag(FACE_INVALID, true);
}

bool CFace::RemoveIndex(int point) {
    // Runs backwards, so of a repeated point the last occurrence goes.
    for (int i = m_count; i-- > 0;) {
        if (m_corners[i] != point) continue;
        RemoveCorner(i);
        return true;
    }
    return false;
}

// Puts `to` in the place of `from`. If the face already has `to`, the corner is removed instead,
// so that no point is doubled; the result is then 5 while at least three corners remain, else 2.
// `position` is where `from` stood, -1 if it was not found, and is left alone when both points are
// equal.
int CFace::ReplaceIndex(int from, int to, int& position) {
    if (from == to) return 0;
    position = IsFacePoint(from);
    if (position < 0) return 0;
    if (IsFacePoint(to) < 0) {
        m_corners[position] = to;
        return 1;
    }
    RemoveCorner(position);
    return m_count > 2 ? 5 : 2;
}

int CFace::IsFacePoint(int point) const {
    const int* corner = std::find(m_corners, m_corners + m_count, point);
    return corner != m_corners + m_count ? int(corner - m_corners) : -1;
}

int CFace::IsFaceEdge(int a, int b, bool oriented) const {
    for (int i = 0; i < m_count; i++) {
        const int start = m_corners[i], end = GetNextIndex(i);
        if ((start == a && end == b) || (!oriented && start == b && end == a)) return i;
    }
    return -1;
}

bool CFace::CompareIndexes(const CFace& other, bool rotation) const {
    if (m_count != other.m_count || m_count == 0) return false;
    const int shift = rotation ? other.IsFacePoint(m_corners[0]) : 0;
    if (shift < 0) return false;
    const int *first = other.m_corners, *middle = first + shift, *last = first + m_count;
    // Compares in two pieces round the wrap. For 7, 8, 9 against 9, 7, 8 the shift is 1: 7, 8
    // match the first two corners and 9 the last. The direction must agree, so 9, 8, 7 does not
    // match.
    return std::equal(middle, last, m_corners) && std::equal(first, middle, m_corners + m_count - shift);
}

void CFace::GetCenter(const CGeomInfo* info, C4DPoint& center) const {
    if (m_count == 0) return;
    const CPointList& points = *info->GetSrcPointList();
    points.To4DPoint(m_corners[0], center);
    for (int i = 1; i < m_count; i++) {
        C4DPoint p;
        points.To4DPoint(m_corners[i], p);
        center += p;
    }
    center /= m_count;
}

FLAGRESULT CFace::IsPointFlagSet(const CGeomInfo* info, unsigned mask, bool state) const {
    if (IsOneFlagSet(FACE_INVALID | FACE_SKIPPED)) return FLAG_NONE;
    const CPointList& points = *info->GetSrcPointList();
    const auto matches = std::count_if(m_corners, m_corners + m_count,
                                       [&](int point) { return points[point]->IsOneFlagSet(mask) == state; });
    // Zero is tested first, so a face without corners gives FLAG_NONE and not FLAG_ALL.
    return matches == 0 ? FLAG_NONE : matches == m_count ? FLAG_ALL : FLAG_SOME;
}

void CFace::SetPointFlag(const CGeomInfo* info, unsigned mask, bool on) const {
    CPointList& points = *info->GetSrcPointList();
    for (int point : GetCorners()) points[point]->SetFlags(mask, on);
}

void* CFace::GetData(unsigned id) const { return m_list->GetData(id, m_index); }

size_t CFace::GetSizeOfData(unsigned id) const { return m_list->GetSizeOfData(id); }

bool CFace::Copy(const CFace& other) {
    const bool copied = m_list->CopyFace(m_index, other.m_index, *other.m_list);
    // GetFace stands before `copied` so that the cursor is fetched again even after a failed copy.
    return m_list->GetFace(m_index, *this) && copied;
}

bool CFace::Copy(unsigned otherFace) {
    const bool copied = m_list->CopyFace(m_index, otherFace);
    return m_list->GetFace(m_index, *this) && copied;
}

void CFace::Inherit(const CFace& other) { m_list->CopyFace(m_index, other.m_index, *other.m_list, true); }
