#include "engine/reduction/workmesh/PointFeatures.h"

#include "3dzor/mesh/math/Point.h"
#include "engine/reduction/workmesh/OptimizeMode.h"
#include "zortools/foundation/threads/Parallel.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <numeric>
#include <span>
#include <utility>

namespace {

enum EFeature : uint8_t {
    Border = 1,        ///< ends an edge with one face
    Inner = 2,         ///< ends an edge with several faces
    Frontier = 4,      ///< between materials
    Seam = 8,          ///< several texture coordinates
    SeamJunction = 16, ///< three or more
    ColourBoundary = 32,
    NormalBreak = 64,
    Fold = 128, ///< a normal break that is in the shape, not only in the shading
};

/// The corners of faces around each point, those of the last face first; corner 4f + i is corner i of face f.
class CPointCorners {
public:
    explicit CPointCorners(const CWorkMesh& mesh)
        : m_first(mesh.points.size() + 1, 0), m_corners(mesh.faces.size() * 3) {
        // Each range of points is filled by one pass over all faces, so the result does not depend on the split.
        const size_t points = mesh.points.size(), grain = std::max<size_t>(points / GetCoreCount() + 1, 4096);
        const auto forEachCorner = [&](size_t begin, size_t end, auto visit) {
            for (uint32_t f = 0; f < mesh.faces.size(); ++f)
                for (uint32_t i = 0; i < 3; ++i)
                    if (const uint32_t point = mesh.faces[f].point[i]; point >= begin && point < end)
                        visit(point, f * 4 + i);
        };
        ParallelFor(points, grain, [&](size_t begin, size_t end) {
            forEachCorner(begin, end, [&](uint32_t point, uint32_t) { ++m_first[point]; });
        });
        uint32_t sum = 0;
        for (uint32_t& first : m_first) first = sum += first; // for now, where the point's corners end
        ParallelFor(points, grain, [&](size_t begin, size_t end) {
            forEachCorner(begin, end, [&](uint32_t point, uint32_t corner) { m_corners[--m_first[point]] = corner; });
        });
    }

    std::span<const uint32_t> operator[](size_t point) const {
        return {m_corners.data() + m_first[point], m_corners.data() + m_first[point + 1]};
    }

private:
    CLargeArray<uint32_t> m_first, m_corners;
};

/// One face at an edge from a point to a neighbour: its corners at both.
struct CSpoke {
    uint32_t neighbour, corner, neighbourCorner;
};

class CPreparation {
public:
    CPreparation(CWorkMesh& mesh, unsigned mode)
        : m_mesh(mesh), m_mode(mode), m_corners(mesh), m_features(mesh.points.size()) {}

    void Run() {
        const auto forEachPoint = [&](auto visit) {
            ParallelFor(m_mesh.points.size(), 4096, [&](size_t begin, size_t end) {
                std::vector<CSpoke> spokes;
                for (size_t point = begin; point < end; ++point) visit(uint32_t(point), spokes);
            });
        };
        for (CWorkChannel& channel : m_mesh.channels) SeparateValues(channel);
        forEachPoint([&](uint32_t point, std::vector<CSpoke>& spokes) {
            if (m_corners[point].empty()) {
                m_mesh.points[point].state |= CWorkPoint::Gone;
                return;
            }
            SumPlanes(point);
            FindFeatures(point, spokes);
            SetFactor(point);
        });
        forEachPoint([&](uint32_t point, std::vector<CSpoke>& spokes) { AddWalls(point, spokes); });
    }

private:
    using CVector = C3DTVector<double>;

    bool Is(unsigned anyOf) const { return (m_mode & anyOf) != 0; }
    bool AreAll(unsigned modes) const { return (m_mode & modes) == modes; }

    CVector Position(uint32_t point) const {
        const CWorkPoint& p = m_mesh.points[point];
        return {p.x, p.y, p.z};
    }
    uint32_t PointAt(uint32_t corner) const { return m_mesh.faces[corner / 4].point[corner % 4]; }
    uint32_t FaceAt(uint32_t corner) const { return m_mesh.faces[corner / 4].index; }
    size_t PlaceAt(uint32_t corner) const { return size_t(FaceAt(corner)) * 3 + corner % 4; }
    uint32_t ValueAt(const CWorkChannel& channel, uint32_t corner) const { return channel.corners[PlaceAt(corner)]; }

    /// Gives every point values of its own, since they will change with it. Of the points that share a value the first
    /// keeps it; the others get copies, which follow all values in the order of the points.
    void SeparateValues(CWorkChannel& channel) const {
        const uint32_t count = uint32_t(channel.values.size());
        const auto forEachPoint = [&](auto visit) {
            ParallelFor(m_mesh.points.size(), 4096, [&](size_t begin, size_t end) {
                std::vector<std::pair<uint32_t, uint32_t>> uses; // value and corner
                for (size_t point = begin; point < end; ++point) {
                    uses.clear();
                    for (const uint32_t corner : m_corners[point])
                        if (const uint32_t value = ValueAt(channel, corner); value < count)
                            uses.emplace_back(value, corner);
                    std::sort(uses.begin(), uses.end());
                    visit(uint32_t(point), uses);
                }
            });
        };
        CLargeArray<uint32_t> owners(count, CWorkChannel::kNoValue), copies(m_mesh.points.size(), 0);
        forEachPoint([&](uint32_t point, const auto& uses) {
            for (const auto& [value, corner] : uses) {
                const std::atomic_ref<uint32_t> owner(owners[value]);
                for (uint32_t known = owner; point < known && !owner.compare_exchange_weak(known, point);) {
                }
            }
        });
        const auto isCopied = [&](uint32_t point, const auto& uses, size_t i) {
            return owners[uses[i].first] != point && (i == 0 || uses[i - 1].first != uses[i].first);
        };
        forEachPoint([&](uint32_t point, const auto& uses) {
            for (size_t i = 0; i < uses.size(); ++i) copies[point] += isCopied(point, uses, i);
        });
        uint32_t next = count;
        for (uint32_t& first : copies) next += std::exchange(first, next);

        channel.values.resize(next);
        channel.sources.resize(next);
        channel.heirs.resize(next);
        channel.places.resize(next);
        std::iota(channel.sources.begin(), channel.sources.begin() + count, 0);
        std::iota(channel.heirs.begin(), channel.heirs.end(), 0);
        forEachPoint([&](uint32_t point, const auto& uses) {
            uint32_t copy = copies[point];
            for (size_t i = 0; i < uses.size(); ++i) {
                const auto [value, corner] = uses[i];
                if (owners[value] == point) continue;
                if (isCopied(point, uses, i)) {
                    channel.sources[copy] = value;
                    channel.values[copy++] = channel.values[value];
                }
                channel.corners[PlaceAt(corner)] = copy - 1;
            }
        });
    }

    /// The unit normal of a face; false for one without area.
    bool GetNormal(uint32_t face, CVector& normal) const {
        const uint32_t* point = m_mesh.faces[face].point;
        const CVector a = Position(point[0]), b = Position(point[1]), c = Position(point[2]);
        const CVector ab = b - a, ac = c - a;
        normal = Cross(ab, ac);
        const double length = normal.Length();
        if (length <= 1e-7 * (ab.LengthSquared() + ac.LengthSquared())) return false;
        normal /= length;
        return true;
    }

    static void AddPlane(CWorkPoint& point, const CVector& normal, const CVector& through) {
        point.quadric.AddPlane(normal.x, normal.y, normal.z, -Dot(normal, through));
    }

    void SumPlanes(uint32_t index) {
        constexpr double kSameDirection = 1.7453292519943294e-6; // radians
        CWorkPoint& point = m_mesh.points[index];
        point.quadric.Init();
        const CVector position = Position(index);
        CVector normal, first;
        size_t faces = 0;
        bool flat = true;
        for (const uint32_t corner : m_corners[index]) {
            if (!GetNormal(corner / 4, normal)) continue;
            AddPlane(point, normal, position);
            if (faces++ == 0)
                first = normal;
            else
                flat = flat && Dot(first, normal) > 0 &&
                       Cross(first, normal).LengthSquared() <= kSameDirection * kSameDirection;
        }
        if (faces > 1 && flat) point.state |= CWorkPoint::Coplanar;
    }

    /// Lists the edges around a point, those to the same neighbour together.
    void CollectSpokes(uint32_t point, std::vector<CSpoke>& spokes) const {
        spokes.clear();
        for (const uint32_t corner : m_corners[point]) {
            const uint32_t next = corner % 4 == 2 ? corner - 2 : corner + 1,
                           previous = corner % 4 == 0 ? corner + 2 : corner - 1;
            spokes.push_back({PointAt(next), corner, next});
            spokes.push_back({PointAt(previous), corner, previous});
        }
        std::sort(spokes.begin(), spokes.end(), [](const CSpoke& a, const CSpoke& b) {
            return a.neighbour != b.neighbour ? a.neighbour < b.neighbour : a.corner < b.corner;
        });
    }
    template <class Visitor> static void ForEachEdge(std::span<const CSpoke> spokes, Visitor visit) {
        for (size_t begin = 0, end; begin < spokes.size(); begin = end) {
            for (end = begin + 1; end < spokes.size() && spokes[end].neighbour == spokes[begin].neighbour;) ++end;
            visit(spokes.subspan(begin, end - begin));
        }
    }

    /// Whether each neighbour of the point follows it in one face and precedes it in another.
    bool IsSurrounded(uint32_t point) const {
        const auto corners = m_corners[point];
        if (corners.size() > 16) return false;
        for (const uint32_t corner : corners) {
            const uint32_t next = PointAt(corner % 4 == 2 ? corner - 2 : corner + 1);
            int followed = 0, preceded = 0;
            for (const uint32_t other : corners) {
                followed += PointAt(other % 4 == 2 ? other - 2 : other + 1) == next;
                preceded += PointAt(other % 4 == 0 ? other + 2 : other - 1) == next;
            }
            if (followed != 1 || preceded != 1) return false;
        }
        return true;
    }

    void FindFeatures(uint32_t index, std::vector<CSpoke>& spokes) {
        CWorkPoint& point = m_mesh.points[index];
        uint8_t& features = m_features[index];
        if (m_mesh.materials.empty() && m_mesh.channels.empty() && IsSurrounded(index)) {
            features = Inner;
            return;
        }
        const auto corners = m_corners[index];
        for (const CWorkChannel& channel : m_mesh.channels) FindValueFeatures(channel, corners, features);

        CollectSpokes(index, spokes);
        int lines = 0; // borders, frontiers and seams that start here
        ForEachEdge(spokes, [&](std::span<const CSpoke> edge) {
            features |= edge.size() == 1 ? Border : Inner;
            if (edge.size() == 1 ? Is(OPTIMIZE_PROTECT_BORDERS) : IsFrontierOrSeam(edge)) ++lines;
            if ((features & (NormalBreak | Fold)) == NormalBreak && IsFold(edge)) features |= Fold;
        });
        if (!m_mesh.materials.empty())
            for (const uint32_t corner : corners)
                if (m_mesh.materials[FaceAt(corner)] != m_mesh.materials[FaceAt(corners[0])]) features |= Frontier;
        point.state |= lines == 2                                  ? RANK_LINE
                       : lines > 0                                 ? RANK_CORNER
                       : features & (ColourBoundary | NormalBreak) ? RANK_MARKED
                                                                   : RANK_PLAIN;
        if (features & Border && Is(OPTIMIZE_PROTECT_BORDERS)) point.state |= CWorkPoint::Border;
    }

    /// Whether the faces meet at a clear angle, or are facets: shaded by their own normals, which differ.
    bool IsFold(std::span<const CSpoke> edge) const {
        constexpr double kClearAngle = 0.866, kOwnNormal = 0.9999; // the cosines of 30 degrees, and of less than one
        CVector one, other;
        if (edge.size() < 2 || !GetNormal(edge[0].corner / 4, one) || !GetNormal(edge[1].corner / 4, other))
            return false;
        if (Dot(one, other) < kClearAngle) return true;
        const CWorkChannel& normals = *std::ranges::find(m_mesh.channels, CWorkChannel::Normal, &CWorkChannel::kind);
        const uint32_t a = ValueAt(normals, edge[0].corner), b = ValueAt(normals, edge[1].corner);
        const auto isOwn = [&](uint32_t value, const CVector& own) {
            if (value == CWorkChannel::kNoValue) return false;
            const CWorkChannel::CValue& v = normals.values[value];
            return Dot(own, CVector(v[0], v[1], v[2])) > kOwnNormal;
        };
        return isOwn(a, one) && isOwn(b, other) && normals.values[a] != normals.values[b];
    }

    bool IsFrontierOrSeam(std::span<const CSpoke> edge) const {
        const CSpoke& first = edge[0];
        for (const CSpoke& other : edge.subspan(1)) {
            if (!m_mesh.materials.empty() &&
                m_mesh.materials[FaceAt(first.corner)] != m_mesh.materials[FaceAt(other.corner)])
                return true;
            for (const CWorkChannel& channel : m_mesh.channels)
                if (channel.kind == CWorkChannel::Texture &&
                    (!channel.AreAlike(ValueAt(channel, first.corner), ValueAt(channel, other.corner)) ||
                     !channel.AreAlike(ValueAt(channel, first.neighbourCorner),
                                       ValueAt(channel, other.neighbourCorner))))
                    return true;
        }
        return false;
    }

    void FindValueFeatures(const CWorkChannel& channel, std::span<const uint32_t> corners, uint8_t& features) const {
        uint32_t first = CWorkChannel::kNoValue, second = first;
        for (const uint32_t corner : corners) {
            const uint32_t value = ValueAt(channel, corner);
            if (corner == corners[0])
                first = second = value;
            else if (!channel.AreAlike(first, value)) {
                if (channel.kind == CWorkChannel::Texture)
                    features |= second == first || channel.AreAlike(second, value) ? Seam : Seam | SeamJunction;
                else
                    features |= channel.kind == CWorkChannel::Colour ? ColourBoundary : NormalBreak;
                second = value;
            }
            if (channel.kind != CWorkChannel::Colour) continue;
            for (uint32_t i = 0; i < 3; ++i) // a colour that changes within a face ends at its points, too
                if (!channel.AreAlike(value, ValueAt(channel, corner / 4 * 4 + i))) features |= ColourBoundary;
        }
    }

    /// The features of which a level is chosen, for those that have to be kept first.
    uint8_t GetFeatures(unsigned borders, unsigned materials, unsigned textures, unsigned colours,
                        unsigned normals) const {
        uint8_t features = 0;
        if (Is(borders)) features |= Border;
        if (AreAll(OPTIMIZE_KEEP_MATERIALS | materials)) features |= Frontier;
        if (AreAll(OPTIMIZE_KEEP_UV | textures)) features |= Seam;
        if (AreAll(OPTIMIZE_KEEP_VC | colours)) features |= ColourBoundary;
        if (AreAll(OPTIMIZE_KEEP_NORMALS | normals)) features |= NormalBreak;
        return features;
    }
    uint8_t GetProtectedFeatures() const {
        return GetFeatures(OPTIMIZE_PROTECT_BORDERS, OPTIMIZE_PROTECT_MATERIALS, OPTIMIZE_PROTECT_UV,
                           OPTIMIZE_PROTECT_VC, OPTIMIZE_PROTECT_NORMALS);
    }
    uint8_t GetKeptFeatures() const { return GetFeatures(OPTIMIZE_PROTECT_BORDERS, 0, 0, 0, 0); }
    uint8_t GetExcludedFeatures() const {
        const uint8_t features = GetFeatures(OPTIMIZE_EXCLUDE_BORDERS, OPTIMIZE_EXCLUDE_MATERIALS, OPTIMIZE_EXCLUDE_UV,
                                             OPTIMIZE_EXCLUDE_VC, OPTIMIZE_EXCLUDE_NORMALS);
        return AreAll(OPTIMIZE_KEEP_UV | OPTIMIZE_PROTECT_UV) ? features | SeamJunction
                                                              : features; // that cannot be protected
    }

    void SetFactor(uint32_t index) {
        CWorkPoint& point = m_mesh.points[index];
        const uint8_t features = m_features[index];
        if (features & GetExcludedFeatures()) point.state &= ~CWorkPoint::Optimisable;
        uint8_t guarded = features & GetKeptFeatures();
        // Where the surface itself folds, its planes hold a break on course and leave the point room to fit them.
        if (features & Fold) guarded &= ~NormalBreak | GetProtectedFeatures();
        uint32_t factor = MOVE_FACTOR_FREE;
        if (guarded) factor = MOVE_FACTOR_LOW;
        if (guarded & (Frontier | Seam) || (guarded & Border && !(features & Inner))) factor = MOVE_FACTOR_HIGH;
        if (guarded & Border && guarded != Border)
            factor = MOVE_FACTOR_HIGH; // a line that ends must not slide along it
        if (!m_mesh.mirror.empty() && m_mesh.mirror[index] == index) factor = MOVE_FACTOR_PLANE;
        if (!point.Is(CWorkPoint::Optimisable)) factor = MOVE_FACTOR_LOCKED;
        point.SetFactor(factor);
    }

    /// Stands a wall on every edge of a feature, so that leaving it sideways costs like leaving a face.
    void AddWalls(uint32_t index, std::vector<CSpoke>& spokes) {
        const uint8_t guarded = GetProtectedFeatures(), kept = GetKeptFeatures();
        if (!(m_features[index] & kept)) return;
        CWorkPoint& point = m_mesh.points[index];
        CollectSpokes(index, spokes);
        ForEachEdge(spokes, [&](std::span<const CSpoke> edge) {
            const uint32_t neighbour = edge[0].neighbour;
            const uint8_t shared = m_features[index] & m_features[neighbour] & kept;
            if (!shared || !((point.state | m_mesh.points[neighbour].state) & CWorkPoint::Optimisable)) return;
            CVector normal;
            const CVector position = Position(index);
            if (!GetNormal(edge[0].corner / 4, normal)) return;
            CVector wall = Cross(Position(neighbour) - position, normal);
            wall.Normalize();
            wall *= GetWallHeight(shared, guarded);
            AddPlane(point, wall, position);
            point.state &= ~CWorkPoint::Coplanar;
        });
    }

    /// Borders and frontiers are lines that one sees; where a texture seam is only kept, the texture follows it.
    static double GetWallHeight(uint8_t features, uint8_t guarded) {
        return features & (Border | Frontier) ? 4 : features & guarded ? 1 : 0.3;
    }

    CWorkMesh& m_mesh;
    const unsigned m_mode;
    const CPointCorners m_corners;
    std::vector<uint8_t> m_features;
};

}

void PreparePoints(CWorkMesh& mesh, unsigned mode) { CPreparation(mesh, mode).Run(); }
