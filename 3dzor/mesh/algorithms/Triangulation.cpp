/*
 * Splits polygons with more than three corners into triangles, in the mesh's face list and in
 * those of its channels alike. Triangulate prepares the destination side of the geometry bundle
 * and lets DoTriangulation fill it: this counts the new faces of each polygon, sums the counts
 * into start positions, sizes the lists and copies in parallel. Counting and copying must agree on
 * every face, or the places of neighbours would overlap or stay unfilled. Points and channel
 * values are shared with the source, as only faces change.
 */
#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/math/PolygonTriangulator.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "zortools/foundation/containers/LargeArray.h"
#include "zortools/foundation/threads/Parallel.h"

#include <algorithm>

namespace {

constexpr size_t kGrain = 10000;
using Triangle = CPolygonTriangulator::Triangle;

/// Splits polygons of a bundle's source face list. A triangle follows from its polygon in every list alike: that of the
/// mesh and those of the channels.
class CFaceSplitter {
public:
    // The mesh's pair goes first, because GetFaces takes entry 0 for it. The destination lists
    // must already be set in the bundle; channels that lack a list on either side are left out.
    CFaceSplitter(const CGeomInfo* geom, const C3DFaceList& faces) : m_points(geom->GetSrc3DPointList()->GetPoints()) {
        m_lists.push_back({&faces, geom->GetDst3DFaceList()});
        for (int i = 0; i < geom->GetChannelSize(); i++) {
            CFaceList *from, *to;
            geom->GetChannelFaceList(i, from, to);
            if (from && to) m_lists.push_back({from, to});
        }
    }
    const CFaceList& GetFaces() const { return *m_lists[0].from; }

    /// The triangles of a polygon. Invalid ones may have any corners, so nobody looks at where these are.
    std::span<const Triangle> Split(size_t face) {
        const std::span<const int> corners = GetFaces().GetCorners(face);
        if (GetFaces().IsValid(face)) return m_triangulator.Triangulate(corners, m_points);
        m_fan.clear();
        // A fan around the first corner: 5 corners give (0,1,2), (0,2,3) and (0,3,4).
        for (int i = 2; i < int(corners.size()); i++) m_fan.push_back({0, i - 1, i});
        return m_fan;
    }
    // With distinct corners the count is n - 2 and nothing has to be triangulated. A valid polygon
    // that meets a point twice, such as 4 7 9 7, may give another number, so it is really split.
    // Invalid ones get the n - 2 of their fan.
    size_t CountTriangles(size_t face) {
        const std::span<const int> corners = GetFaces().GetCorners(face);
        m_sorted.assign(corners.begin(), corners.end());
        std::ranges::sort(m_sorted);
        const bool isSimple = std::ranges::adjacent_find(m_sorted) == m_sorted.end();
        return isSimple || !GetFaces().IsValid(face) ? corners.size() - 2 : Split(face).size();
    }

    /// Resizes the destination lists for faces that take the places `starts[i]` up to `starts[i + 1]`.
    void SetSizes(std::span<const uint32_t> starts, auto isSplit) {
        // The corner count of each new face, refilled for every list. With starts 0, 1, 4 the
        // second polygon fills places 1 to 3, so no two steps write the same place.
        CLargeArray<uint32_t> counts(starts.back());
        for (const CListPair& list : m_lists) {
            ParallelForEach(starts.size() - 1, kGrain, [&](size_t i) {
                const size_t corners = !isSplit(i) ? GetCorners(list, i).size() : HasAllCorners(list, i) ? 3 : 0;
                std::fill(counts.begin() + starts[i], counts.begin() + starts[i + 1], uint32_t(corners));
            });
            list.to->SetCornerCounts(counts);
        }
    }
    void Copy(size_t face, uint32_t position) const {
        for (const CListPair& list : m_lists) {
            const std::span<const int> corners = GetCorners(list, face);
            std::ranges::copy(corners, SetSize(*list.to, position, corners.size()).begin());
            list.to->CopyFace(position, unsigned(face), *list.from, true);
        }
    }
    void CopyTriangles(size_t face, std::span<const Triangle> triangles, uint32_t position) const {
        for (const CListPair& list : m_lists) {
            const std::span<const int> corners = GetCorners(list, face);
            // A channel face that does not match the polygon yields empty, skipped faces rather
            // than none, so that face indices stay equal in all lists.
            const bool hasAll = HasAllCorners(list, face);
            for (size_t i = 0; i < triangles.size(); i++) {
                const uint32_t to = uint32_t(position + i);
                const std::span<int> newCorners = SetSize(*list.to, to, hasAll ? 3 : 0);
                list.to->CopyFace(to, unsigned(face), *list.from, true);
                if (!hasAll) list.to->SetFaceFlag(to, FACE_SKIPPED, true);
                // Triangles name positions among the corners, not points: (0,2,3) makes 10 12 13
                // from the mesh corners 10 11 12 13, and 3 5 6 from the channel corners 3 4 5 6.
                for (size_t j = 0; j < newCorners.size(); j++) newCorners[j] = corners[triangles[i][j]];
            }
        }
    }
    void Trim(int faces) const {
        for (const CListPair& list : m_lists) list.to->SetSize(faces, 3);
    }

private:
    struct CListPair {
        const CFaceList* from;
        CFaceList* to;
    };

    static std::span<const int> GetCorners(const CListPair& list, size_t face) {
        return face < list.from->GetFlags().size() ? list.from->GetCorners(face) : std::span<const int>();
    }
    // Triangles are made for the mesh's corners, so a channel face with fewer would be read past
    // its end.
    bool HasAllCorners(const CListPair& list, size_t face) const {
        if (list.from == &GetFaces()) return true;
        return face < list.from->GetFlags().size() && list.from->IsValid(face) &&
               list.from->GetCorners(face).size() == GetFaces().GetCorners(face).size();
    }
    static std::span<int> SetSize(CFaceList& list, uint32_t face, size_t corners) {
        // After SetSizes the sizes agree and nothing is resized, so parallel copies write only
        // into their own faces. C3DFace::Triangulate works without SetSizes and may need the
        // change.
        if (list.GetCorners(face).size() != corners) {
            CFace cursor;
            list.GetFace(face, cursor);
            cursor.SetSize(int(corners));
        }
        return list.GetCorners(face);
    }

    std::span<const C3DTPoint<float>> m_points;
    std::vector<CListPair> m_lists;
    // Working storage of Split and CountTriangles, so two threads must not share one splitter.
    // Copies of a splitter still write to the same lists.
    CPolygonTriangulator m_triangulator;
    std::vector<Triangle> m_fan;
    std::vector<int> m_sorted;
};

}

// Writes the new faces from `position` on and returns how many there are. A negative position
// first cuts the destination lists to just this result; otherwise they must have room already.
// `face` must be the index of this very face.
int C3DFace::Triangulate(const CGeomInfo* geom, int face, int position) const {
    CFaceSplitter splitter(geom, static_cast<const C3DFaceList&>(*m_list));
    const bool isWhole = GetSize() <= 3;
    const std::span<const Triangle> triangles = isWhole ? std::span<const Triangle>() : splitter.Split(face);
    const int count = isWhole ? 1 : int(triangles.size());
    if (position < 0) splitter.Trim(count);
    if (isWhole)
        splitter.Copy(face, uint32_t(std::max(position, 0)));
    else
        splitter.CopyTriangles(face, triangles, uint32_t(std::max(position, 0)));
    return count;
}

// Assumes n - 2 triangles per polygon, from which DoTriangulation may differ where corners repeat.
// Sizes 3, 5, 4, all selected, give 1 + 3 + 2 = 6 and TRIANGULAR_SOME. TRIANGULAR_ALL means that
// no selected face needs splitting, though larger unselected ones may remain; an empty list gives
// TRIANGULAR_NONE.
int C3DFaceList::GetTriangularCount(_TriangularInfo* info, _FACE_PROPERTIES mask, bool state) const {
    int count = 0, split = 0;
    for (int i = 0; i < GetSize(); i++) {
        const int corners = int(GetCorners(i).size());
        const bool isSplit = corners > 3 && IsFaceFlagSet(i, mask) == state;
        count += isSplit ? corners - 2 : 1;
        split += isSplit;
    }
    if (info) *info = split == GetSize() ? TRIANGULAR_NONE : split > 0 ? TRIANGULAR_SOME : TRIANGULAR_ALL;
    return count;
}

int C3DFaceList::DoTriangulation(const CGeomInfo* geom, _FACE_PROPERTIES mask, bool state) {
    const auto isSplit = [&](size_t i) {
        return GetCorners(i).size() > 3 && IsFaceFlagSet(unsigned(i), mask) == state;
    };
    CFaceSplitter shared(geom, *this);

    CLargeArray<uint32_t> starts(GetSize() + 1, 0); // of the new faces that each face becomes
    ParallelFor(GetSize(), kGrain, [&](size_t begin, size_t end) {
        CFaceSplitter splitter = shared;
        for (size_t i = begin; i < end; i++) starts[i + 1] = isSplit(i) ? uint32_t(splitter.CountTriangles(i)) : 1;
    });
    // Until here starts[i + 1] is the count of face i; the sum makes positions of the counts.
    // Sizes 3, 5, 4 go from 0 1 3 2 to 0 1 4 6, and the last entry is the total.
    for (int i = 0; i < GetSize(); i++) starts[i + 1] += starts[i];

    shared.SetSizes(starts, isSplit);
    ParallelFor(GetSize(), kGrain, [&](size_t begin, size_t end) {
        CFaceSplitter splitter = shared;
        for (size_t i = begin; i < end; i++) {
            if (isSplit(i))
                splitter.CopyTriangles(i, splitter.Split(i), starts[i]);
            else
                splitter.Copy(i, starts[i]);
        }
    });
    return int(starts.back());
}

int C3DFaceList::Triangulate(CGeomInfo* geom, unsigned channelTypes, _FACE_PROPERTIES mask, bool state) {
    if (CPointList* points = geom->GetSrcPointList()) {
        points->AddRef();
        geom->SetPointList(points, points, CGeomInfo::OWN_DESTINATION);
    }
    CDependentChannels* channels = geom->GetSrcChannels();
    _TriangularInfo info;
    GetTriangularCount(&info, mask, state);
    if (info == TRIANGULAR_ALL) {
        AddRef();
        geom->SetFaceList(this, this, CGeomInfo::OWN_DESTINATION);
        if (channels) {
            channels->AddRef();
            geom->SetChannels(channels, channels, CGeomInfo::OWN_DESTINATION);
        }
        return GetSize();
    }

    if (C3DFaceList* faces = geom->GetDst3DFaceList())
        faces->Inherit(*this);
    else
        geom->SetFaceList(this, new C3DFaceList(this), CGeomInfo::OWN_DESTINATION);
    // The new source collection holds just the chosen channels and the destination is copied from
    // it, so that the loop at the end can pair both by index. Both must be in place before
    // DoTriangulation, whose splitter gathers the channel lists.
    if (channels) {
        auto* from = new CDependentChannels;
        from->CopyChannels(*channels, channelTypes,
                           CDependentChannels::COPY_SHARE | CDependentChannels::COPY_SKIP_DERIVED);
        CDependentChannels* to = geom->GetDstChannels();
        const unsigned own = to ? CGeomInfo::OWN_SOURCE : CGeomInfo::OWN_SOURCE | CGeomInfo::OWN_DESTINATION;
        if (!to) to = new CDependentChannels;
        to->CopyChannels(*from, channelTypes, CDependentChannels::COPY_ID | CDependentChannels::COPY_NO_LISTS);
        geom->SetChannels(from, to, own);
    }
    const int count = DoTriangulation(geom, mask, state);

    // Only faces have changed, so the channels share their values.
    for (int i = 0; i < geom->GetChannelSize(); i++) {
        CPointList* values = geom->GetSrcChannels()->GetAt(i)->GetPointList();
        if (values) values->AddRef();
        CChannel* channel = geom->GetDstChannels()->GetAt(i);
        channel->SetPointList(channel->GetType(), values);
    }
    return count;
}
