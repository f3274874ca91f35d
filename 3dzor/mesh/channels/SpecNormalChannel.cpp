/*
 * Completes and compares normals imported with a mesh. ComputeNormals sums face contributions into
 * the normals marked as generated, and the methods that fill gaps or mark breaks run it first.
 * CNormalMaker makes normals for corners that lack one and numbers them behind the existing ones,
 * so they can be appended in one go. Normalize settles zero vectors and the faces that have
 * nothing else. Angles are tested by dot product, which takes the normals to have length 1.
 */
#include "3dzor/mesh/channels/SpecNormalChannel.h"
#include "3dzor/mesh/channels/ChannelSeam.h"
#include "3dzor/mesh/faces/GeomInfo.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

IMPLEMENT_SERIAL(CSpecNormalChannel, CChannel, 1)

namespace {

bool IsUnset(const C3DTVector<float>& normal) { return normal.IsFlagSet(POINT_UNSET); }

bool Differ(const C3DTVector<float>& a, const C3DTVector<float>& b, double cosine) {
    // A missing normal differs from a given one, but two missing ones are alike.
    if (IsUnset(a) || IsUnset(b)) return IsUnset(a) != IsUnset(b);
    return Dot(a, b) < cosine;
}

/// Makes normals for the corners that lack them, with indices from `first` on.
class CNormalMaker {
public:
    CNormalMaker(const CGeomInfo* geom, unsigned flags, double angle, int first)
        : m_faces(*geom->GetSrcFaceList()), m_faceNormals(CFaceNormalChannel::GetNormalsOf(geom)),
          m_weights(geom, m_faceNormals->GetNormalVectorList()->GetPoints()), m_cosine(std::cos(angle)),
          m_isFlat(flags & CSpecNormalChannel::GENERATE_FLAT), m_first(first) {
        if (m_isFlat) return;
        m_faces.InitPointToFaceGraph(geom);
        if (flags & CSpecNormalChannel::GENERATE_SHARED) m_shared.assign(geom->GetSrcPointList()->GetSize(), kNone);
    }
    ~CNormalMaker() {
        if (!m_isFlat) m_faces.DeletePointToFaceGraph();
    }

    /// For a corner of a mesh face, which lies at that mesh point. Faces are asked for one after the other.
    int GetNormal(int face, int corner, int point) {
        if (!m_isFlat) return GetSmoothNormal(face, corner, point);
        // The corners of a face share one flat normal as long as they are asked for in a row;
        // coming back to a face later would add a second copy.
        if (std::exchange(m_lastFace, face) != face) m_flatNormal = Add(m_weights.GetFaceNormal(face));
        return m_flatNormal;
    }
    const std::vector<C3DTVector<float>>& GetMade() const { return m_made; }

private:
    int Add(C3DTVector<float> normal) {
        // A copied face normal may bring flags along, and one such as POINT_UNSET would make the
        // new normal look missing.
        normal.SetFlags(0);
        m_made.push_back(normal);
        return m_first + int(m_made.size()) - 1;
    }
    /// The normal, or the face's own if that one comes from behind: it would leave the face dark, as where most of its
    /// neighbours are turned round.
    int OrOwn(int normal, int face) {
        constexpr double kBehind = -0.05; // a right-angled corner of a box part leans by 90 degrees
        const C3DTVector<float>& own = m_weights.GetFaceNormal(face);
        // A lean of 90 degrees gives 0 and keeps the smooth normal; 100 degrees gives -0.17 and
        // swaps it for the face's own.
        return Dot(own, m_made[size_t(normal - m_first)]) < kBehind ? Add(own) : normal;
    }
    int GetSmoothNormal(int face, int corner, int point) {
        constexpr size_t kMany = 1000;
        const int shared = m_shared.empty() ? kNone : m_shared[point];
        if (shared == kOwn) return Add(m_weights.GetFaceNormal(face));
        if (shared != kNone) return OrOwn(shared, face);
        // Starts from the asked corner itself. Neighbours are compared with this face, so two
        // faces at one point can end up with different sums.
        C3DTVector<double> sum = m_weights.GetContribution(face, corner);
        bool isSmooth = true;
        const std::span<const int> around = m_faces.GetFacesConnectedToPoint(point);
        for (const int other : around) {
            if (other == face) continue;
            if (Dot(m_weights.GetFaceNormal(face), m_weights.GetFaceNormal(other)) >= m_cosine)
                sum += m_weights.GetContributionAt(other, point);
            else
                isSmooth = false;
        }
        sum.Normalize();
        const int normal = Add(sum.Length() > 0.5 ? C3DTVector<float>(sum) : m_weights.GetFaceNormal(face));
        // Stored before OrOwn, so one face turned round does not impose its normal on the others.
        // Where the point is not smooth, its corners would each go over all faces around it, 2000
        // faces making 4 million comparisons; past kMany the later ones take their face's normal
        // instead.
        if (!m_shared.empty()) m_shared[point] = isSmooth ? normal : around.size() > kMany ? kOwn : kNone;
        return OrOwn(normal, face);
    }

    static constexpr int kNone = -1, kOwn = -2; // the second one where so many narrow faces meet that no edge is seen

    CFaceList& m_faces;
    // Must stay declared before m_weights, which is built from its vectors and keeps a view of
    // them.
    const CRef<CFaceNormalChannel> m_faceNormals;
    const CFaceNormalContributionInfo m_weights;
    const double m_cosine;
    const bool m_isFlat;
    const int m_first;
    std::vector<int> m_shared; // normals of mesh points
    int m_lastFace = -1, m_flatNormal = -1;
    std::vector<C3DTVector<float>> m_made;
};

}

CSpecNormalChannel::CSpecNormalChannel(uint32_t id)
    : CNormalChannel(id, CHANNEL_SPEC_NORMAL, new C3DVectorList, new CNormalFaceList,
                     CHANNEL_COMPUTED | CHANNEL_TO_RECOMPUTE | CHANNEL_SKIP_UNSET_VALUES) {}

bool CSpecNormalChannel::Compare(const CPt* a, const CPt* b, double tolerance) const {
    const auto &first = *static_cast<const C3DTVector<float>*>(a), &second = *static_cast<const C3DTVector<float>*>(b);
    if (tolerance == 0) return first == second;
    // A tolerance of 0.1 allows 18 degrees. The address test keeps a vector from differing from
    // itself through rounding.
    return a == b || !Differ(first, second, std::cos(tolerance * std::numbers::pi));
}

void CSpecNormalChannel::ComputeNormals(const CGeomInfo* geom, _NormalSmoothMode) {
    if (!IsOneFlagSet(CHANNEL_INVALID | CHANNEL_TO_RECOMPUTE)) return;
    SetFlag(CHANNEL_TO_RECOMPUTE, false);
    const std::span<C3DTVector<float>> normals = GetNormalVectorList()->GetPoints();
    const auto isGenerated = [&](int normal) { return normals[normal].IsFlagSet(POINT_GENERATED); };
    // Leaves before the costly face normals and areas when there is nothing to sum.
    if (std::ranges::none_of(normals, [](const auto& normal) { return normal.IsFlagSet(POINT_GENERATED); })) return;

    const CRef<CFaceNormalChannel> faceNormals = CFaceNormalChannel::GetNormalsOf(geom);
    const CFaceNormalContributionInfo weights(geom, faceNormals->GetNormalVectorList()->GetPoints());
    const CFaceList &meshFaces = *geom->GetSrcFaceList(), &faces = *GetNormalFaceList();
    std::vector<C3DTVector<double>> sums(normals.size());
    for (int i = 0; i < std::min(meshFaces.GetSize(), faces.GetSize()); i++) {
        if (!meshFaces.IsValid(i) || !faces.IsValid(i)) continue;
        const std::span<const int> corners = faces.GetCorners(i);
        // Corner j of a normal face belongs to corner j of the mesh face. A normal used by several
        // corners gathers the contributions of them all.
        for (int j = 0; j < int(std::min(corners.size(), meshFaces.GetCorners(i).size())); j++)
            if (isGenerated(corners[j])) sums[corners[j]] += weights.GetContribution(i, j);
    }
    for (size_t i = 0; i < normals.size(); i++) {
        if (!isGenerated(int(i))) continue;
        sums[i].Normalize();
        // POINT_GENERATED must survive, or the next recomputation would pass this normal over.
        const unsigned flags = normals[i].GetFlags();
        normals[i] = C3DTVector<float>(sums[i]);
        normals[i].SetFlags(flags);
    }
}

void CSpecNormalChannel::GenerateNormals(const CGeomInfo* geom, unsigned flags, double angle, _NormalSmoothMode mode) {
    ComputeNormals(geom, mode);
    CNormalFaceList& faces = *GetNormalFaceList();
    C3DVectorList& normals = *GetNormalVectorList();
    const int unset = normals.GetNumberOfPoints(POINT_UNSET, true);
    const bool fillFaces =
        (flags & GENERATE_EMPTY_FACES) && faces.GetNumberOfFaces(unsigned(FACE_INVALID | FACE_SKIPPED), true) > 0;
    // GENERATE_IF_UNSET holds back the other flag: with both set and no normal unset nothing is
    // filled, even if faces are empty. GENERATE_EMPTY_FACES alone goes on if there is an empty
    // face or an unset normal.
    if (!(flags & (GENERATE_EMPTY_FACES | GENERATE_IF_UNSET)) ||
        (unset == 0 && (flags & GENERATE_IF_UNSET || !fillFaces)))
        return;

    const CFaceList& meshFaces = *geom->GetSrcFaceList();
    const int old = normals.GetSize();
    CNormalMaker maker(geom, flags, angle, old);
    for (int i = 0; i < std::min(meshFaces.GetSize(), faces.GetSize()); i++) {
        CFace face;
        faces.GetFace(i, face);
        if (!meshFaces.IsValid(i)) {
            face.SetSize(0);
            face.SetFlags(FACE_INVALID, false);
            face.SetFlags(FACE_SKIPPED, true);
            continue;
        }
        const std::span<const int> points = meshFaces.GetCorners(i);
        const bool fillAll = !faces.IsValid(i);
        if (fillAll) {
            if (!(flags & GENERATE_EMPTY_FACES)) continue;
            face.SetSize(int(points.size()));
            face.SetFlags(FACE_INVALID | FACE_SKIPPED, false);
        }
        // fillAll is tested first, as the corners of a face just resized hold no indices to read.
        // Unset normals of other faces are replaced under either flag.
        for (int j = 0; j < std::min(face.GetSize(), int(points.size())); j++)
            if (fillAll || (face[j] < old && IsUnset(*normals[face[j]])))
                face.SetAt(j, maker.GetNormal(i, j, points[j]));
    }
    // Appended after the loop, which still reads the old normals. Nothing else may be added in
    // between, or the maker's indices would no longer fit.
    normals.SetSize(old + int(maker.GetMade().size()));
    std::ranges::copy(maker.GetMade(), normals.GetPoints().begin() + old);
    faces.SetFlag(FACELIST_CHANGED, true);
    FreeExtra();
    // Corners that used unset normals now refer to new ones, leaving the old entries without those
    // users.
    if (unset > 0) Clean(geom, nullptr, nullptr);
}

void CSpecNormalChannel::InitNormalBreakFlag(const CGeomInfo* geom, double angle, bool clearMesh,
                                             _NormalSmoothMode mode) {
    ComputeNormals(geom, mode);
    const std::span<const C3DTVector<float>> normals = GetNormalVectorList()->GetPoints();
    MarkBreaks(*this, geom, POINT_NORMAL_BREAK, clearMesh, false,
               [&, cosine = std::cos(angle)](int a, int b) { return Differ(normals[a], normals[b], cosine); });
}

bool CSpecNormalChannel::IsNormalFrontier(const CGeomInfo* geom, double angle, const C3DEdge& edge, int faceA,
                                          int faceB) const {
    const CFaceList& faces = *GetFaceList();
    // Compares the normals as they stand, since this const method cannot call ComputeNormals;
    // faces without normals form no frontier.
    if (faces.IsFaceFlagSet(faceA, FACE_INVALID) || faces.IsFaceFlagSet(faceB, FACE_INVALID)) return false;
    const std::span<const C3DTVector<float>> normals = GetNormalVectorList()->GetPoints();
    return IsChannelSeam(
        *geom->GetSrcFaceList(), faces, edge, faceA, faceB, true,
        [&, cosine = std::cos(angle)](int a, int b) { return Differ(normals[a], normals[b], cosine); });
}

bool CSpecNormalChannel::Normalize() {
    const std::span<C3DTVector<float>> normals = GetNormalVectorList()->GetPoints();
    bool anyUnset = false;
    for (C3DTVector<float>& normal : normals) {
        if (normal.Length() > 1e-15) {
            const unsigned flags = normal.GetFlags();
            normal /= normal.Length();
            normal.SetFlags(flags);
        } else {
            normal.SetFlag(POINT_UNSET, true);
            anyUnset = true;
        }
    }
    if (!anyUnset) return true;

    CNormalFaceList& faces = *GetNormalFaceList();
    bool anyEmptied = false;
    for (int i = 0; i < faces.GetSize(); i++) {
        if (!faces.IsValid(i)) continue;
        // One set normal is enough to keep a face: unset, unset, set stays whole. A face with no
        // corners passes the test too and is marked as skipped.
        if (!std::ranges::all_of(faces.GetCorners(i), [&](int normal) { return IsUnset(normals[normal]); })) continue;
        CFace face;
        faces.GetFace(i, face);
        face.SetSize(0);
        face.SetFlags(FACE_INVALID | FACE_SKIPPED, true);
        anyEmptied = true;
    }
    if (!anyEmptied) return true;
    faces.SetFlag(FACELIST_CHANGED, true);
    faces.FreeExtra();
    // The channel stays usable while at least one face is not skipped.
    if (faces.GetNumberOfFaces(FACE_SKIPPED, true) < faces.GetSize()) return true;
    SetFlag(CHANNEL_INVALID, true);
    return false;
}
