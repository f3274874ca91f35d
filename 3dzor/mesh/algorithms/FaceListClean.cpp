// Removal of degenerate and invalid faces, and of what only they used.

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/FaceList.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/points/3DPointList.h"

namespace {

/// The corners that remain of a polygon without repeated points and without spikes (a, b, a), as positions.
void GetProperCorners(std::span<const int> corners, std::vector<size_t>& kept) {
    // Works as a stack of positions: a corner equal to the top is skipped, and one equal to the
    // entry below the top removes the top. With points 1, 2, 3, 2, 4 the second 2 pops the 3 and
    // isn't pushed itself, which leaves 1, 2, 4.
    kept.clear();
    for (size_t i = 0; i < corners.size(); i++) {
        if (!kept.empty() && corners[kept.back()] == corners[i]) continue;
        if (kept.size() > 1 && corners[kept[kept.size() - 2]] == corners[i])
            kept.pop_back(); // its tip
        else
            kept.push_back(i);
    }
    // The same across the end.
    size_t first = 0, last = kept.size();
    const auto at = [&](size_t i) { return corners[kept[i]]; };
    // Each round cuts a last corner that repeats the first, a spike whose tip is last (1, 2, 3, 1,
    // 4 becomes 1, 2, 3) or one whose tip is first (1, 2, 3, 4, 2 becomes 2, 3, 4). It goes on
    // because a cut can bring the next match together.
    while (last - first > 1) {
        if (at(first) == at(last - 1))
            last--;
        else if (last - first > 2 && at(first) == at(last - 2))
            last -= 2;
        else if (last - first > 2 && at(first + 1) == at(last - 1))
            first++, last--;
        else
            break;
    }
    // The tail goes first, since erasing the front would shift the position that last stands for.
    kept.erase(kept.begin() + ptrdiff_t(last), kept.end());
    kept.erase(kept.begin(), kept.begin() + ptrdiff_t(first));
}

// Spares sound faces the call of GetProperCorners. Corners one or two places apart are compared,
// also across the end; a point that comes back further away is accepted.
bool IsProper(std::span<const int> corners) {
    const size_t count = corners.size();
    if (count < 3) return false;
    if (count == 3) return corners[0] != corners[1] && corners[1] != corners[2] && corners[2] != corners[0];
    for (size_t i = 0; i < count; i++)
        if (corners[i] == corners[(i + 1) % count] || corners[i] == corners[(i + 2) % count]) return false;
    return true;
}

}

void CFaceList::CleanPointsIndex(const CGeomInfo* info) {
    std::vector<CFaceList*> followers;
    for (const CChannel* channel : WalkChannels(info->GetSrcChannels()))
        if (CFaceList* faces = channel->GetFaceList(); faces && !channel->IsFlagSet(CHANNEL_DERIVED))
            followers.push_back(faces);

    std::vector<size_t> kept;
    const auto keep = [&kept](CFaceCorners& corners, size_t face) {
        // Positions in kept ascend, so kept[i] is never below i and no corner is overwritten
        // before it is read.
        for (size_t i = 0; i < kept.size(); i++) corners[face][i] = corners[face][kept[i]];
        corners.SetCornerCount(face, kept.size());
    };
    for (unsigned i = 0; i < m_flagsOfFaces.size(); i++) {
        if (!IsValid(i) || IsProper(m_corners[i])) continue;
        // Taken before the corners shrink: the positions in kept fit a channel's face only if it
        // had as many corners as this one.
        const size_t count = m_corners[i].size();
        GetProperCorners(m_corners[i], kept);
        // Too few corners for a polygon: the face is only marked here, so that indices stay the
        // same during the loop, and Clean takes it out.
        if (kept.size() < 3) {
            m_flagsOfFaces[i] |= FACE_INVALID;
            for (CFaceList* faces : followers) faces->SetFaceFlags(i, FACE_INVALID | FACE_SKIPPED, true);
            continue;
        }
        keep(m_corners, i);
        for (CFaceList* faces : followers)
            if (i < faces->m_flagsOfFaces.size() && faces->IsValid(i) && faces->m_corners[i].size() == count)
                keep(faces->m_corners, i);
    }
}

bool CFaceList::Clean(const CGeomInfo* info, bool cleanPoints, CUIntArray* faceMap) {
    if (cleanPoints) CleanPointsIndex(info);
    const uint32_t size = uint32_t(GetSize()), valid = uint32_t(GetNumberOfFaces(FACE_INVALID, false));
    // An empty map means that no face moved. Otherwise it has an entry per old face, and
    // 0xFFFFFFFF stays for those removed: valid, invalid, valid gives 0, 0xFFFFFFFF, 1.
    if (faceMap) faceMap->assign(valid < size ? size : 0, 0xFFFFFFFF);
    if (valid == size) return false;
    if (valid == 0) {
        RemoveAll();
        return true;
    }

    uint32_t to = 0;
    for (uint32_t from = 0; from < size; from++) {
        if (m_flagsOfFaces[from] & FACE_INVALID) continue;
        if (faceMap) (*faceMap)[from] = to;
        if (to != from) {
            m_corners.Move(to, from);
            CopyProperties(to, from, *this);
        }
        to++;
    }
    m_corners.SetSize(valid);
    ResizeFlat(valid);
    m_data.SetDataSize(valid);
    // Of 100 faces, 74 left free the memory, 75 don't.
    if (valid < size - size / 4) FreeExtra(); // less is not worth moving everything
    MarkChanged();
    return true;
}

bool CFaceList::Clean(const CGeomInfo* info) {
    CUIntArray faceMap, pointMap;
    // Faces go before points, so that points used by removed faces alone count as unused in the
    // next step.
    bool changed = Clean(info, true, &faceMap);
    if (CPointList* points = info->GetSrcPointList(); points && points->Clean(this, &pointMap)) {
        UpdateIndex(&pointMap, true);
        points->SetFlag(POINTLIST_CHANGED, true);
        changed = true;
    }
    if (changed) SetFlag(FACELIST_CHANGED, true);
    // Runs even when nothing changed above; the maps are then empty.
    if (CDependentChannels* channels = info->GetSrcChannels())
        changed |= channels->CleanChannels(info, &faceMap, &pointMap) != 0;
    return changed;
}

// Without faces, the flags already set decide which points go. The map follows the same rules as
// that of the faces.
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

// Marks points that no valid face uses as removed. With keep, points in use retain the flag they
// have; without it, theirs is cleared.
void CPointList::SetInvalidPoints(const CFaceList& faces, bool keep) {
    std::vector<bool> used(static_cast<size_t>(GetSize()));
    for (size_t i = 0; i < size_t(faces.GetSize()); i++) {
        if (!faces.IsValid(i)) continue;
        // A negative index becomes a huge one in the cast, so this skips it too.
        for (int point : faces.GetCorners(i))
            if (size_t(point) < used.size()) used[size_t(point)] = true;
    }
    for (size_t i = 0; i < used.size(); i++)
        if (!keep || !used[i]) ElementAt(int(i))->SetFlag(POINT_REMOVED, !used[i]);
}
