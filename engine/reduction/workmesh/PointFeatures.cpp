#include "engine/reduction/workmesh/PointFeatures.h"

#include "engine/reduction/workmesh/LineCourses.h"
#include "engine/reduction/workmesh/OptimizeMode.h"
#include "platform/core/JoinedSets.h"
#include "zortools/foundation/threads/Parallel.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <numeric>
#include <span>
#include <utility>

namespace {

constexpr size_t kGrain = 4096; ///< points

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
        const size_t points = mesh.points.size();
        const size_t grain = points > kGrain ? std::max(points / GetCoreCount() + 1, kGrain) : kGrain;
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

uint32_t NextCorner(uint32_t corner) { return corner % 4 == 2 ? corner - 2 : corner + 1; }
uint32_t PreviousCorner(uint32_t corner) { return corner % 4 == 0 ? corner + 2 : corner - 1; }

/// One face at an edge from a point to a neighbour: its corners at both.
struct CSpoke {
    uint32_t neighbour, corner, neighbourCorner;

    uint32_t GetThirdCorner() const { return (corner / 4) * 4 + 3 - corner % 4 - neighbourCorner % 4; }
    /// Whether the face runs through the edge away from the point.
    bool RunsOut() const { return neighbourCorner == NextCorner(corner); }
};

class CPreparation {
public:
    CPreparation(CWorkMesh& mesh, unsigned mode)
        : m_mesh(mesh), m_mode(mode), m_corners(mesh), m_features(mesh.points.size()), m_isLocked(mesh.points.size()),
          m_tear(mesh.points.size()), m_courses(mesh) {}

    void Run() {
        const auto forEachPoint = [&](auto visit) {
            ParallelFor(m_mesh.points.size(), kGrain, [&](size_t begin, size_t end) {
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
            if (m_features[point] & m_excluded) m_mesh.points[point].state &= ~CWorkPoint::Optimisable;
            m_isLocked[point] = !m_mesh.points[point].Is(CWorkPoint::Optimisable);
        });
        SumTears();
        forEachPoint([&](uint32_t point, std::vector<CSpoke>& spokes) {
            SetFactor(point);
            AddWalls(point, spokes);
        });
        m_mesh.isClosed = m_isClosed;
        m_mesh.isTight = m_isTight;
    }

private:
    using CVector = TSmallVector<double>;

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
        CLargeArray<uint32_t> owners(count, CWorkChannel::kNoValue), copies(m_mesh.points.size() + 1, 0);
        ParallelFor(m_mesh.faces.size(), kGrain, [&](size_t begin, size_t end) {
            for (const CWorkFace& face : std::span(m_mesh.faces).subspan(begin, end - begin))
                for (size_t i = 0; i < 3; ++i) {
                    const uint32_t point = face.point[i], value = channel.corners[size_t(face.index) * 3 + i];
                    if (value >= count) continue;
                    const std::atomic_ref<uint32_t> owner(owners[value]);
                    for (uint32_t known = owner; point < known && !owner.compare_exchange_weak(known, point);) {
                    }
                }
        });
        // Calls visit(point, its uses of values that other points own), for the points that `isWanted`.
        const auto forEachBorrower = [&](auto isWanted, auto visit) {
            ParallelFor(m_mesh.points.size(), kGrain, [&](size_t begin, size_t end) {
                std::vector<std::pair<uint32_t, uint32_t>> uses; // value and corner
                for (uint32_t point = uint32_t(begin); point < end; ++point) {
                    if (!isWanted(point)) continue;
                    uses.clear();
                    for (const uint32_t corner : m_corners[point])
                        if (const uint32_t value = ValueAt(channel, corner); value < count && owners[value] != point)
                            uses.emplace_back(value, corner);
                    if (!std::ranges::is_sorted(uses, {}, &std::pair<uint32_t, uint32_t>::first))
                        std::sort(uses.begin(), uses.end());
                    visit(point, uses);
                }
            });
        };
        const auto isCopied = [](const auto& uses, size_t i) { return i == 0 || uses[i - 1].first != uses[i].first; };
        forEachBorrower([](uint32_t) { return true; },
                        [&](uint32_t point, const auto& uses) {
                            for (size_t i = 0; i < uses.size(); ++i) copies[point] += isCopied(uses, i);
                        });
        uint32_t next = count;
        for (uint32_t& first : copies) next += std::exchange(first, next);

        channel.values.resize(next);
        channel.sources.resize(next);
        channel.heirs.resize(next);
        channel.places.assign(next, {});
        std::iota(channel.sources.begin(), channel.sources.begin() + count, 0);
        std::iota(channel.heirs.begin(), channel.heirs.end(), 0);
        forEachBorrower([&](uint32_t point) { return copies[point] != copies[point + 1]; },
                        [&](uint32_t point, const auto& uses) {
                            uint32_t copy = copies[point];
                            for (size_t i = 0; i < uses.size(); ++i) {
                                const auto [value, corner] = uses[i];
                                if (isCopied(uses, i)) {
                                    channel.sources[copy] = value;
                                    channel.values[copy++] = channel.values[value];
                                }
                                channel.corners[PlaceAt(corner)] = copy - 1;
                            }
                        });
    }

    /// The unit normal of a face, and twice its area; 0 for one that has none.
    double GetNormal(uint32_t face, CVector& normal) const {
        const uint32_t* point = m_mesh.faces[face].point;
        const CVector a = Position(point[0]), b = Position(point[1]), c = Position(point[2]);
        const CVector ab = b - a, ac = c - a;
        normal = Cross(ab, ac);
        const double length = std::sqrt(Dot(normal, normal));
        if (length <= 1e-7 * (Dot(ab, ab) + Dot(ac, ac))) return 0;
        normal = normal * (1 / length);
        return length;
    }

    /// By which a plane's normal is longer, so that large faces count by their area: a plate must not bend to spare the
    /// many small faces of its holes. Small ones count alike, which keeps thin parts.
    double GetLength(double doubleArea) const { return std::sqrt(std::max(doubleArea / (2 * m_mesh.faceArea), 1.0)); }

    static void AddPlane(CSymMatrix& quadric, const CVector& normal, const CVector& through) {
        quadric.AddPlane(normal.x, normal.y, normal.z, -Dot(normal, through));
    }

    void SumPlanes(uint32_t index) {
        constexpr double kSameDirection = 1.7453292519943294e-6; // radians
        const auto areParallel = [](const CVector& a, const CVector& b) {
            return Dot(a - b, a - b) <= kSameDirection * kSameDirection;
        };
        const CVector position = Position(index);
        CSymMatrix sum{};
        CVector normal, first{};
        size_t faces = 0;
        bool flat = true;
        for (const uint32_t corner : m_corners[index]) {
            const double area = GetNormal(corner / 4, normal);
            if (area == 0) continue;
            AddPlane(sum, normal * GetLength(area), position);
            if (faces++ == 0)
                first = normal;
            else
                flat = flat && areParallel(first, normal);
        }
        m_mesh.points[index].quadric = sum;
        if (faces > 1 && flat) m_mesh.points[index].state |= CWorkPoint::Coplanar;
    }

    /// Lists the edges to those neighbours of a point that are wanted; those to the same one together, by their
    /// corners.
    template <class Test> void CollectSpokes(uint32_t point, std::vector<CSpoke>& spokes, Test isWanted) const {
        spokes.clear();
        for (const uint32_t corner : m_corners[point])
            for (const uint32_t other : {NextCorner(corner), PreviousCorner(corner)})
                if (isWanted(PointAt(other))) spokes.push_back({PointAt(other), corner, other});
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

    /// Calls visit(the spokes of an edge) for each edge at a point. False, without a call, unless the point is an
    /// ordinary one: it has few faces, of which no two run through an edge in the same direction.
    template <class Visitor> bool ForEachEdgeOfFan(std::span<const uint32_t> corners, Visitor visit) const {
        constexpr size_t kFew = 16;
        const size_t count = corners.size();
        if (count > kFew) return false;
        uint32_t next[kFew], previous[kFew + 1], partner[kFew], followed = 0;
        for (size_t i = 0; i < count; ++i) {
            next[i] = PointAt(NextCorner(corners[i]));
            previous[i] = PointAt(PreviousCorner(corners[i]));
        }
        for (size_t i = 0; i < count; ++i) {
            previous[count] = next[i]; // ends the search
            for (partner[i] = 0; previous[partner[i]] != next[i];) ++partner[i];
            if (followed >> partner[i] & 1) return false;
            followed |= 1u << partner[i];
        }
        for (size_t i = 0; i < count; ++i)
            if (!(followed >> i & 1) && std::find(previous, previous + i, previous[i]) != previous + i) return false;
        for (size_t i = 0; i < count; ++i) {
            const bool isOpen = partner[i] == count;
            const uint32_t other = corners[isOpen ? i : partner[i]];
            const CSpoke edge[] = {{next[i], corners[i], NextCorner(corners[i])},
                                   {next[i], other, PreviousCorner(other)}};
            visit(std::span(edge, isOpen ? 1 : 2));
            if (followed >> i & 1) continue;
            const CSpoke last{previous[i], corners[i], PreviousCorner(corners[i])};
            visit(std::span(&last, 1));
        }
        return true;
    }

    void FindFeatures(uint32_t index, std::vector<CSpoke>& spokes) {
        CWorkPoint& point = m_mesh.points[index];
        uint8_t features = 0;
        const auto corners = m_corners[index];
        for (const CWorkChannel& channel : m_mesh.channels) FindValueFeatures(channel, corners, features);

        int lines = 0;        // borders, frontiers and seams that start here
        bool isSmooth = true; // alike on both sides of every edge
        uint32_t borders = 0, borderNeighbours[2] = {};
        const auto look = [&](std::span<const CSpoke> edge) {
            features |= edge.size() == 1 ? Border : Inner;
            if (edge.size() != 2 && m_isClosed) m_isClosed = false;
            if (edge.size() == 1) {
                if (m_isTight) m_isTight = false;
                borderNeighbours[borders++ % 2] = edge[0].neighbour;
                lines += Is(OPTIMIZE_PROTECT_BORDERS);
                return;
            }
            const bool isLine = m_hasInnerLines && IsFrontierOrSeam(edge);
            if (!isLine && IsTextureMirrored(edge)) AddWall(point, edge, kLooseHeight);
            lines += isLine;
            m_tear[index] += isLine ? 1 : -1;
            const bool partsShadings = features & (ColourBoundary | NormalBreak) && PartsShadings(edge);
            isSmooth = isSmooth && !partsShadings;
            if (isLine || partsShadings) m_courses.Add(index, edge[0].neighbour);
            if ((features & (NormalBreak | Fold)) == NormalBreak && IsFold(edge)) features |= Fold;
        };
        const bool isFlat = IsFlat(point.quadric);
        const auto forEachEdge = [&](auto visit) {
            if (ForEachEdgeOfFan(corners, visit)) return;
            CollectSpokes(index, spokes, [](uint32_t) { return true; });
            ForEachEdge(spokes, visit);
        };
        forEachEdge(look);
        if (isFlat && !(features & (Border | Seam)) && IsTextureTip(corners))
            forEachEdge([&](std::span<const CSpoke> edge) { AddWall(point, edge, kLooseHeight); });
        if (!m_mesh.materials.empty())
            for (const uint32_t corner : corners)
                if (m_mesh.materials[FaceAt(corner)] != m_mesh.materials[FaceAt(corners[0])]) features |= Frontier;
        // What no edge parts differs only between the two sides of a sheet.
        if (lines == 0) features &= ~(Frontier | Seam);
        if (isSmooth) features &= ~NormalBreak;
        point.state |= lines == 2                                  ? RANK_LINE
                       : lines > 0                                 ? RANK_CORNER
                       : features & (ColourBoundary | NormalBreak) ? RANK_MARKED
                                                                   : RANK_PLAIN;
        if (features & Border && Is(OPTIMIZE_PROTECT_BORDERS)) {
            point.state |= CWorkPoint::Border;
            if (borders == 2 && IsSharpTurn(index, borderNeighbours)) point.SetFactor(MOVE_FACTOR_CORNER);
        }
        m_features[index] = features;
    }

    bool IsSharpTurn(uint32_t point, const uint32_t (&neighbours)[2]) const {
        constexpr double kSharp = -0.4999; // the cosine of 120 degrees between the edges, with room for rounding
        const CVector one = Position(neighbours[0]) - Position(point),
                      other = Position(neighbours[1]) - Position(point);
        return Dot(one, other) >= kSharp * std::sqrt(Dot(one, one) * Dot(other, other));
    }

    /// Whether the faces meet at a clear angle, or are facets: each shaded by a normal near its own, and nearer to that
    /// than to the other's.
    bool IsFold(std::span<const CSpoke> edge) const {
        constexpr double kClearAngle = 0.866, kOwnNormal = 0.95; // the cosines of 30 degrees, and of 18
        CVector one, other;
        if (edge.size() < 2 || !GetNormal(edge[0].corner / 4, one) || !GetNormal(edge[1].corner / 4, other))
            return false;
        if (Dot(one, other) < kClearAngle) return true;
        const CWorkChannel& normals = *std::ranges::find(m_mesh.channels, CWorkChannel::Normal, &CWorkChannel::kind);
        const uint32_t a = ValueAt(normals, edge[0].corner), b = ValueAt(normals, edge[1].corner);
        const auto isOwn = [&](uint32_t value, const CVector& own, const CVector& neighbour) {
            if (value == CWorkChannel::kNoValue) return false;
            const CWorkChannel::CValue& v = normals.values[value];
            const CVector normal{v[0], v[1], v[2]};
            return Dot(own, normal) > std::max(kOwnNormal, Dot(neighbour, normal));
        };
        return isOwn(a, one, other) && isOwn(b, other, one);
    }

    bool IsBent(std::span<const CSpoke> edge) const {
        constexpr double kFlat = 0.9999; // the cosine of a degree
        CVector one, other;
        return edge.size() == 2 && GetNormal(edge[0].corner / 4, one) && GetNormal(edge[1].corner / 4, other) &&
               Dot(one, other) < kFlat;
    }

    /// Whether an edge parts faces that are not alike: one has no partner among the others that is, and runs through
    /// the edge the other way. So a sheet whose two sides differ has lines only where one of its sides has them.
    template <class Test> static bool Parts(std::span<const CSpoke> edge, Test areAlike) {
        constexpr size_t kTwoPairs = 4, kMany = 16;
        const auto isLikeFirst = [&](const CSpoke& face) { return areAlike(edge[0], face); };
        if (std::ranges::all_of(edge.subspan(1), isLikeFirst)) return false;
        if (edge.size() < kTwoPairs || edge.size() > kMany) return true;
        return !std::ranges::all_of(edge, [&](const CSpoke& face) {
            return std::ranges::any_of(
                edge, [&](const CSpoke& other) { return other.RunsOut() != face.RunsOut() && areAlike(face, other); });
        });
    }
    bool PartsMaterials(std::span<const CSpoke> edge) const {
        return !m_mesh.materials.empty() && Parts(edge, [&](const CSpoke& a, const CSpoke& b) {
            return m_mesh.materials[FaceAt(a.corner)] == m_mesh.materials[FaceAt(b.corner)];
        });
    }
    bool PartsValues(std::span<const CSpoke> edge, const CWorkChannel& channel) const {
        return Parts(edge, [&](const CSpoke& a, const CSpoke& b) {
            return channel.AreAlike(ValueAt(channel, a.corner), ValueAt(channel, b.corner)) &&
                   channel.AreAlike(ValueAt(channel, a.neighbourCorner), ValueAt(channel, b.neighbourCorner));
        });
    }
    bool IsFrontierOrSeam(std::span<const CSpoke> edge) const {
        return PartsMaterials(edge) || std::ranges::any_of(m_mesh.channels, [&](const CWorkChannel& channel) {
                   return channel.kind == CWorkChannel::Texture && PartsValues(edge, channel);
               });
    }

    /// From one place of a texture to another.
    static CVector GetWay(const CWorkChannel& channel, uint32_t from, uint32_t to) {
        const CWorkChannel::CValue &start = channel.values[from], &end = channel.values[to];
        return {double(end[0]) - start[0], double(end[1]) - start[1], 0};
    }

    /// Whether the texture folds back at an inner edge, so that both faces show the same piece of the picture.
    bool IsTextureMirrored(std::span<const CSpoke> edge) const {
        constexpr double kSame = 0.01; // as a share of the distance from the point
        return std::ranges::any_of(m_mesh.channels, [&](const CWorkChannel& channel) {
            if (channel.kind != CWorkChannel::Texture) return false;
            const uint32_t start = ValueAt(channel, edge[0].corner);
            const uint32_t one = ValueAt(channel, edge[0].GetThirdCorner()),
                           other = ValueAt(channel, edge[1].GetThirdCorner());
            if (std::max({start, one, other}) == CWorkChannel::kNoValue) return false;
            const CVector a = GetWay(channel, start, one), b = GetWay(channel, start, other), apart = a - b;
            if (!(Dot(apart, apart) <= kSame * kSame * Dot(a, a))) return false; // as nearly everywhere
            const uint32_t end = ValueAt(channel, edge[0].neighbourCorner);
            if (end == CWorkChannel::kNoValue) return false;
            const CVector along = GetWay(channel, start, end);
            return Cross(along, a).z * Cross(along, b).z > 0;
        });
    }

    static bool IsFlat(const CSymMatrix& planes) {
        constexpr double kLittle = 1e-5;
        const double* q = planes.q;
        const double outside = q[0] * q[4] - q[1] * q[1] + q[0] * q[7] - q[2] * q[2] + q[4] * q[7] - q[5] * q[5];
        return outside <= kLittle * planes.CountPlanes() * planes.CountPlanes();
    }

    /// Whether the picture ends at an inner point, as in the middle of a lid, so that none of its neighbours could show
    /// what it shows.
    bool IsTextureTip(std::span<const uint32_t> corners) const {
        return std::ranges::any_of(m_mesh.channels, [&](const CWorkChannel& channel) {
            if (channel.kind != CWorkChannel::Texture) return false;
            const auto from = [&](uint32_t corner) {
                const uint32_t start = ValueAt(channel, corner), end = ValueAt(channel, NextCorner(corner));
                if (std::max(start, end) == CWorkChannel::kNoValue) return CVector{};
                return GetWay(channel, start, end);
            };
            const CVector first = from(corners[0]);
            return std::ranges::all_of(corners, [&](uint32_t corner) { return Dot(first, from(corner)) > 0; });
        });
    }

    /// Whether the two sides of an edge differ in colour or normal where it starts.
    bool PartsShadings(std::span<const CSpoke> edge) const {
        return std::ranges::any_of(m_mesh.channels, [&](const CWorkChannel& channel) {
            return channel.kind != CWorkChannel::Texture && Parts(edge, [&](const CSpoke& a, const CSpoke& b) {
                       return channel.AreAlike(ValueAt(channel, a.corner), ValueAt(channel, b.corner));
                   });
        });
    }

    /// The features that run along an edge. Across a strip one face wide none does, though both its ends have some.
    uint8_t GetLines(std::span<const CSpoke> edge) const {
        if (edge.size() == 1) return Border;
        uint8_t lines = PartsMaterials(edge) ? Frontier : 0;
        for (const CWorkChannel& channel : m_mesh.channels) {
            const auto changesBeside = [&](const CSpoke& face) {
                const uint32_t start = ValueAt(channel, face.corner);
                return channel.AreAlike(start, ValueAt(channel, face.neighbourCorner)) &&
                       !channel.AreAlike(start, ValueAt(channel, face.GetThirdCorner()));
            };
            const bool isColour = channel.kind == CWorkChannel::Colour;
            if (PartsValues(edge, channel) || (isColour && std::ranges::any_of(edge, changesBeside)))
                lines |= isColour ? ColourBoundary : channel.kind == CWorkChannel::Texture ? Seam : NormalBreak;
        }
        return lines;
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
    uint8_t GetExcludedFeatures() const {
        const uint8_t features = GetFeatures(OPTIMIZE_EXCLUDE_BORDERS, OPTIMIZE_EXCLUDE_MATERIALS, OPTIMIZE_EXCLUDE_UV,
                                             OPTIMIZE_EXCLUDE_VC, OPTIMIZE_EXCLUDE_NORMALS);
        return AreAll(OPTIMIZE_KEEP_UV | OPTIMIZE_PROTECT_UV) ? features | SeamJunction
                                                              : features; // that cannot be protected
    }

    /// Sums up how torn the texture is in each connected part. Where most edges are seams, nearly every face has a
    /// piece for itself, and lines that hold their course would hold all points.
    void SumTears() {
        if (std::ranges::none_of(m_tear, [](int tear) { return tear > 0; })) return;
        CJoinedSets parts(m_tear.size());
        for (const CWorkFace& face : m_mesh.faces)
            for (const uint32_t point : face.point) parts.Join(int(point), int(face.point[0]));
        const auto find = [&](size_t point) { return size_t(parts.Find(int(point))); };
        for (size_t point = 0; point < m_tear.size(); ++point)
            if (find(point) != point) m_tear[find(point)] += m_tear[point];
        for (size_t point = 0; point < m_tear.size(); ++point) m_tear[point] = m_tear[find(point)];
    }

    void SetFactor(uint32_t index) {
        CWorkPoint& point = m_mesh.points[index];
        const uint8_t features = m_features[index];
        uint8_t guarded = features & m_kept;
        // Where the surface itself folds, its planes hold a break on course and leave the point room to fit them.
        if (features & Fold) guarded &= ~NormalBreak | m_protected;
        if (m_tear[index] > 0) guarded &= ~Seam | m_protected;
        uint32_t factor = MOVE_FACTOR_FREE;
        if (guarded) factor = MOVE_FACTOR_LOW;
        if (guarded & (Frontier | Seam) || (guarded & Border && !(features & Inner))) factor = MOVE_FACTOR_HIGH;
        if (guarded & Border && guarded != Border) factor = MOVE_FACTOR_END; // nor must the line slide along it
        factor = std::max(factor, point.GetFactor());                        // which corners already have
        if (!m_mesh.mirror.empty() && m_mesh.mirror[index] == index) factor = MOVE_FACTOR_PLANE;
        if (!point.Is(CWorkPoint::Optimisable)) factor = MOVE_FACTOR_LOCKED;
        point.SetFactor(factor);
        if (guarded && factor <= MOVE_FACTOR_HIGH && !(guarded & (m_protected | Border | Frontier)))
            point.SetLeeway(m_courses.FindLeeway(index));
    }

    /// Stands a wall on every edge of a feature, so that leaving it sideways costs like leaving a face.
    void AddWalls(uint32_t index, std::vector<CSpoke>& spokes) {
        const uint8_t kept = m_features[index] & m_kept;
        if (!kept) return;
        CWorkPoint& point = m_mesh.points[index];
        CollectSpokes(index, spokes, [&](uint32_t other) { return m_features[other] & kept; });
        ForEachEdge(spokes, [&](std::span<const CSpoke> edge) {
            const uint8_t lines = GetLines(edge) & kept;
            if (m_isLocked[index] && m_isLocked[edge[0].neighbour]) return;
            if (lines)
                AddWall(point, edge, GetWallHeight(lines, index));
            else if (kept & m_features[edge[0].neighbour] & Border && IsBent(edge))
                AddWall(point, edge, kBentHeight);
        });
    }

    void AddWall(CWorkPoint& point, std::span<const CSpoke> edge, double height) const {
        CVector normal;
        const double area = GetNormal(edge[0].corner / 4, normal);
        if (area == 0) return;
        const CVector position{point.x, point.y, point.z};
        const CVector wall = Cross(Position(edge[0].neighbour) - position, normal);
        AddPlane(point.quadric, wall * (height * GetLength(area) / std::sqrt(Dot(wall, wall))), position);
        point.state &= ~CWorkPoint::Coplanar;
    }

    /// Borders and frontiers are lines that one sees, and a corner of the border must not swallow the end of any line.
    /// Where only the shading changes, walls need be high only for the points that have nothing else to hold them.
    double GetWallHeight(uint8_t features, uint32_t index) const {
        const CWorkPoint& point = m_mesh.points[index];
        if (features & m_protected & Frontier) return 8; // higher ones would cost the rest its shape
        if (features & (Border | Frontier) || point.GetFactor() == MOVE_FACTOR_END) return 4;
        if (features & m_protected) return 1;
        if (features == Seam && m_tear[index] > 0) return kLooseHeight;
        if (features & Seam || point.GetLeeway() != CLeeway::None()) return kSeamHeight;
        return features == ColourBoundary ? 0.1 : 0.3; // there can be one at every point
    }

    static constexpr double kSeamHeight = 0.8;
    /// Across a strip that bends, where few faces tell of the bend.
    static constexpr double kBentHeight = 0.3;
    /// Holds a fold or a torn texture while points are to spare, but doesn't take the last ones from the shape.
    static constexpr double kLooseHeight = 0.25;

    CWorkMesh& m_mesh;
    const unsigned m_mode;
    const CPointCorners m_corners;
    /// Whether there can be frontiers or seams.
    const bool m_hasInnerLines = !m_mesh.materials.empty() ||
                                 std::ranges::count(m_mesh.channels, CWorkChannel::Texture, &CWorkChannel::kind) > 0;
    const uint8_t m_kept = GetFeatures(OPTIMIZE_PROTECT_BORDERS, 0, 0, 0, 0);
    const uint8_t m_protected = GetFeatures(OPTIMIZE_PROTECT_BORDERS, OPTIMIZE_PROTECT_MATERIALS, OPTIMIZE_PROTECT_UV,
                                            OPTIMIZE_PROTECT_VC, OPTIMIZE_PROTECT_NORMALS);
    const uint8_t m_excluded = GetExcludedFeatures();
    std::vector<uint8_t> m_features, m_isLocked;
    std::vector<int> m_tear; ///< at each point, then in its part, how many more inner edges are lines than not
    std::atomic<bool> m_isClosed = true; ///< until an edge is found that has not two faces
    std::atomic<bool> m_isTight = true;  ///< until one is found that has a single face
    CLineCourses m_courses;
};

}

void PreparePoints(CWorkMesh& mesh, unsigned mode) { CPreparation(mesh, mode).Run(); }
