/*
 * Turns a mesh and its channels into the form that a reduction works on, and builds the mesh of a
 * level from the log of contractions. MakeWorkMesh scales the points, takes up triangles and
 * channels and marks what must stay, in steps that build on each other. MakeReducedMesh starts
 * from the original lists again: it follows points and values to their heirs, drops collapsed
 * faces and numbers what is left. Faces and channels of the result are built from one selection of
 * faces, which keeps their indices in step.
 */
#include "engine/reduction/levels/MeshParts.h"

#include "3dzor/mesh/points/PointSymetryMap.h"
#include "3dzor/scene/editing/SmoothNormals.h"
#include "engine/reduction/levels/LeaningNormals.h"
#include "engine/reduction/workmesh/OptimizeMode.h"
#include "engine/reduction/workmesh/PointFeatures.h"
#include "zortools/foundation/threads/Parallel.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

constexpr uint32_t kNone = ~0u;

constexpr size_t kGrain = 1 << 14;

using CValue = CWorkChannel::CValue;

CValue ToValue(const CUVWPoint& p) { return {p.u, p.v, p.w, 0}; }
CValue ToValue(const CVCPoint& p) { return {float(p.color.r), float(p.color.g), float(p.color.b), float(p.color.a)}; }
CValue ToValue(const C3DTVector<float>& p) { return {p.x, p.y, p.z, 0}; }

void SetValue(CUVWPoint& p, const CValue& v) { p.u = v[0], p.v = v[1], p.w = v[2]; }
void SetValue(CVCPoint& p, const CValue& v) { p.color = ToColour(v); }
void SetValue(C3DTVector<float>& p, const CValue& v) { p.x = v[0], p.y = v[1], p.z = v[2]; }

/// Hands the channel's values to the visitor as a span of their own type.
template <class Visitor> void VisitValues(CChannel& channel, Visitor visit) {
    // The type tells which list the cast may assume. For a type not named here the visitor is not
    // called, and GetChannelValues returns an empty list.
    if (channel.GetType() == CHANNEL_UVW) visit(static_cast<CUVWPointList*>(channel.GetPointList())->GetPoints());
    if (channel.GetType() == CHANNEL_VC) visit(static_cast<CVCPointList*>(channel.GetPointList())->GetPoints());
    if (channel.GetType() == CHANNEL_SPEC_NORMAL)
        visit(static_cast<C3DVectorList*>(channel.GetPointList())->GetPoints());
}

/// Working coordinates: about one unit large, so that thresholds fit every model, and near the origin when the model is
/// far from it. Both steps are exact.
void SetFrame(CWorkMesh& work, std::span<const C3DTPoint<float>> points) {
    // Coordinates that are not finite are left out. If an axis has no finite one, its difference
    // is minus infinity and cannot raise the extent above 0.
    C3DTPoint<float> min{INFINITY, INFINITY, INFINITY}, max{-INFINITY, -INFINITY, -INFINITY};
    for (const C3DTPoint<float>& point : points)
        for (int axis = 0; axis < 3; ++axis)
            if (std::isfinite(point[axis])) {
                min[axis] = std::min(min[axis], point[axis]);
                max[axis] = std::max(max[axis], point[axis]);
            }
    double extent = 0;
    for (int axis = 0; axis < 3; ++axis) extent = std::max(extent, double(max[axis]) - min[axis]);
    // A model without any size has no useful scale, so the frame stays as it was.
    if (!(extent > 0)) return;
    // Rounding the exponent brings the extent to between about 0.7 and 1.4. For an extent of 300
    // the logarithm is about 8.2, the scale becomes 1/256 and the model about 1.17 large.
    work.scale = std::exp2(-std::round(std::log2(extent)));
    for (int axis = 0; axis < 3; ++axis) {
        const float centre = float((double(max[axis]) + min[axis]) / 2);
        // Along an axis from 1000 to 1010, with an extent of 10, the centre 1005 becomes the
        // origin; from 0 to 10 the centre 5 is near enough and the origin stays 0.
        work.origin[axis] = std::fabs(centre) > extent ? centre : 0;
    }
}

/// Finds the mean area of the faces, and the movement that would draw all of the surface into its middle.
void MeasureFaces(CWorkMesh& work) {
    double area = 0, squares = 0;
    std::array<double, 3> middle = {};
    const auto position = [&](uint32_t index) {
        const CWorkPoint& point = work.points[index];
        return TSmallVector<double>{point.x, point.y, point.z};
    };
    for (const CWorkFace& face : work.faces) {
        const auto a = position(face.point[0]), b = position(face.point[1]), c = position(face.point[2]);
        const auto normal = Cross(b - a, c - a);
        const TSmallVector<double> sum = {a.x + b.x + c.x, a.y + b.y + c.y, a.z + b.z + c.z};
        const double own = std::sqrt(Dot(normal, normal)) / 2;
        area += own;
        work.largestFace = std::max(work.largestFace, own);
        // The squared distance from the origin, integrated over a triangle, is its area times the
        // summed squares of a, b, c and a + b + c, divided by 12.
        squares += own * (Dot(a, a) + Dot(b, b) + Dot(c, c) + Dot(sum, sum)) / 12;
        // Area times centroid, so that dividing the sums by the whole area would give the centroid
        // of the surface.
        middle[0] += own * sum.x / 3, middle[1] += own * sum.y / 3, middle[2] += own * sum.z / 3;
    }
    const double ofMiddle = middle[0] * middle[0] + middle[1] * middle[1] + middle[2] * middle[2];
    // Without faces or without area the divisions below would have no meaning, so faceArea and
    // spread keep their initial values.
    if (!(area > 0)) return;
    work.faceArea = area / double(work.faces.size());
    // Moves the reference from the origin to the centroid, which takes off the area times the
    // squared distance between them. As middle still contains the area as a factor, its square is
    // divided by the area once.
    work.spread = squares - ofMiddle / area;
}

/// Whether each face has a normal of its own, so that even slight differences are edges to be seen. Triangles of one
/// polygon have the same, and other faces that lie alike, too; that counts only if they `canShare`.
bool IsFaceted(const CWorkChannel& normals, bool canShare) {
    CLargeArray<uint8_t> isUsed(normals.values.size(), 0);
    for (size_t corner = 0; corner < normals.corners.size(); corner += 3) {
        const uint32_t value = normals.corners[corner];
        // A face without values says nothing about the others.
        if (value == kNone) continue;
        // One face with differing corners settles the question. A value met at a second face does
        // so only if sharing is not allowed, because otherwise its mark stays 0.
        if (normals.corners[corner + 1] != value || normals.corners[corner + 2] != value || isUsed[value]) return false;
        isUsed[value] = !canShare;
    }
    return true;
}

CWorkChannel MakeWorkChannel(CChannel& channel, const CFeatureSettings& settings) {
    CWorkChannel work;
    work.id = channel.GetChannelID();
    work.kind = channel.GetType() == CHANNEL_UVW  ? CWorkChannel::Texture
                : channel.GetType() == CHANNEL_VC ? CWorkChannel::Colour
                                                  : CWorkChannel::Normal;
    work.tolerance = work.kind == CWorkChannel::Texture  ? settings.textureTolerance
                     : work.kind == CWorkChannel::Colour ? settings.colourTolerance
                                                         : std::cos(settings.normalThreshold);
    work.values = GetChannelValues(channel);
    const CFaceList& faces = *channel.GetFaceList();
    // Corners are addressed as face * 3 + i over all faces of the channel, so an index means the
    // same corner as in the mesh. Invalid faces, polygons and indices outside the list keep kNone.
    work.corners.assign(size_t(faces.GetSize()) * 3, kNone);
    ParallelFor(size_t(faces.GetSize()), kGrain, [&](size_t begin, size_t end) {
        for (size_t f = begin; f < end; ++f) {
            const std::span<const int> corners = faces.GetCorners(f);
            if (corners.size() != 3 || !faces.IsValid(f)) continue;
            for (size_t i = 0; i < 3; ++i)
                if (size_t(corners[i]) < work.values.size()) work.corners[f * 3 + i] = uint32_t(corners[i]);
        }
    });
    constexpr double kSameNormal = 0.99999; // the cosine of a quarter of a degree: flat walls have rounded normals
    // Coarse polygons keep their shape better if shared normals count only where they stand for edges of the source.
    if (work.kind == CWorkChannel::Normal && IsFaceted(work, SaysOnlyAngle(channel)))
        work.tolerance = std::max<double>(work.tolerance, kSameNormal);
    // If no corner has a value, lowest stays at infinity and highest at minus infinity.
    work.lowest.fill(INFINITY);
    work.highest.fill(-INFINITY);
    for (const uint32_t corner : work.corners) { // there can be values that no face uses
        if (corner == kNone) continue;
        const CValue& value = work.values[corner];
        for (size_t i = 0; i < value.size(); ++i) {
            work.lowest[i] = std::min(work.lowest[i], value[i]);
            work.highest[i] = std::max(work.highest[i], value[i]);
        }
    }
    return work;
}

void TakeUpPoints(CWorkMesh& work, std::span<const C3DTPoint<float>> points, unsigned mode) {
    // The conversion below reads the origin and scale that this finds.
    SetFrame(work, points);
    work.points.resize(points.size());
    ParallelFor(points.size(), kGrain, [&](size_t begin, size_t end) {
        for (size_t p = begin; p < end; ++p) {
            CWorkPoint& point = work.points[p];
            point.x = float((points[p].x - work.origin.x) * work.scale);
            point.y = float((points[p].y - work.origin.y) * work.scale);
            point.z = float((points[p].z - work.origin.z) * work.scale);
            // Selected points are frozen by one mode and all others by the other, so with both
            // modes set no point may change.
            const bool isFrozen = mode & (points[p].IsOneFlagSet(POINT_SELECTED) ? OPTIMIZE_FREEZE_SELECTION
                                                                                 : OPTIMIZE_FREEZE_INVERT_SELECTION);
            // This sets the whole state, so it must run before TakeUpFaces takes flags away or
            // adds them.
            point.state = isFrozen ? 0u : uint32_t(CWorkPoint::Optimisable);
        }
    });
}

/// Takes up triangles, and forbids their points to change where a face is excluded, larger, or has no place.
void TakeUpFaces(CWorkMesh& work, const CMeshParts& parts, const CHashTable<unsigned>& excludedMaterials) {
    const std::span<const C3DTPoint<float>> points = parts.points->GetPoints();
    const C3DFaceList& faces = *parts.faces;
    const auto isFinite = [](const C3DTPoint<float>& p) {
        return std::isfinite(p.x) && std::isfinite(p.y) && std::isfinite(p.z);
    };
    // One pass over the points saves the test at each face when all of them are finite.
    const bool areAllFinite = std::ranges::all_of(points, isFinite);
    const bool excludes = excludedMaterials.GetCount() > 0;
    work.faces.reserve(size_t(faces.GetSize()));
    for (uint32_t f = 0; f < uint32_t(faces.GetSize()); ++f) {
        if (!faces.IsValid(f)) continue;
        const std::span<const int> corner = faces.GetCorners(f);
        const bool isExcluded = excludes && excludedMaterials.IsFound(faces.GetMaterials()[f]);
        const bool isUsable = areAllFinite || std::ranges::all_of(corner, [&](int p) { return isFinite(points[p]); });
        // An excluded triangle has its points fixed but is still taken up below, so it counts in
        // MeasureFaces.
        if (isExcluded || !isUsable || corner.size() != 3)
            for (const int p : corner) work.points[p].state &= ~CWorkPoint::Optimisable;
        // A usable triangle that names a point twice is neither taken up nor counted as idle.
        if (!isUsable || corner.size() > 3) {
            for (const int p : corner) work.points[p].state |= CWorkPoint::Abroad;
            // Counts in triangles: a face of four corners adds 2, and an unusable one with fewer
            // than three still adds 1.
            work.idleFaces += std::max<size_t>(corner.size(), 3) - 2;
        } else if (corner.size() == 3 && corner[0] != corner[1] && corner[1] != corner[2] && corner[0] != corner[2])
            work.faces.push_back({{uint32_t(corner[0]), uint32_t(corner[1]), uint32_t(corner[2])}, f});
    }
}

void FindMirrorImages(CWorkMesh& work, C3DPointList& points, const CFeatureSettings& settings) {
    work.mirrorAxis = settings.GetMirrorAxis();
    const CRef<C3DPointSymetryMap> map(points.InitSymetryMap(settings.GetMirrorAxis(), settings.symetryTolerance));
    // Working points have the same indices as those of the mesh, so the mirror images found there
    // hold here too.
    work.mirror.resize(work.points.size());
    for (size_t p = 0; p < work.mirror.size(); ++p) work.mirror[p] = uint32_t(map->GetMirror(int(p)));
    const float centre = points.GetCenterOfBoudingBox()[work.mirrorAxis];
    // The plane goes through the middle of the bounding box and is put into working coordinates: a
    // centre at 4 with origin 0 and scale 1/8 gives 0.5.
    work.mirrorPlane = float((centre - work.origin[work.mirrorAxis]) * work.scale);
}

/// Faces of which no point may change need not be looked at again.
void PutIdleFacesAside(CWorkMesh& work) {
    // The predicate also marks the points of each face it drops. As in TakeUpFaces, Abroad then
    // tells that a point belongs to a face that work.faces does not hold.
    work.idleFaces += std::erase_if(work.faces, [&](const CWorkFace& face) {
        if (std::ranges::any_of(face.point, [&](uint32_t p) { return work.points[p].Is(CWorkPoint::Optimisable); }))
            return false;
        for (const uint32_t p : face.point) work.points[p].state |= CWorkPoint::Abroad;
        return true;
    });
}

}

CRGBColor ToColour(const CValue& value) {
    // Rounds to the nearest level, so 127.6 becomes 128. The parts must lie within 0 to 255, since
    // the cast keeps only the low eight bits.
    const auto level = [](float part) { return uint8_t(std::lround(part)); };
    return {level(value[0]), level(value[1]), level(value[2]), level(value[3])};
}

CLargeArray<CValue> GetChannelValues(CChannel& channel) {
    // Entry i of the result is entry i of the channel's list, whether a face uses it or not, so
    // indices from the face list can be used directly.
    CLargeArray<CValue> result;
    VisitValues(channel, [&](const auto values) {
        result.resize(values.size());
        for (size_t i = 0; i < values.size(); ++i) result[i] = ToValue(values[i]);
    });
    return result;
}

unsigned CFeatureSettings::GetKeptChannels() const {
    // The result is a mask of channel types, against which MakeWorkMesh tests the type of each
    // channel.
    return (mode & OPTIMIZE_KEEP_UV ? CHANNEL_UVW : 0u) | (mode & OPTIMIZE_KEEP_VC ? CHANNEL_VC : 0u) |
           (mode & OPTIMIZE_KEEP_NORMALS ? CHANNEL_SPEC_NORMAL : 0u);
}

_AXIS_INFO CFeatureSettings::GetMirrorAxis() const {
    // The axis is the one across the plane: mirroring at the XY plane changes z. XY goes before XZ
    // if both are set, and with neither it is X.
    return mode & OPTIMIZE_SYMETRY_XY ? AXIS_Z : mode & OPTIMIZE_SYMETRY_XZ ? AXIS_Y : AXIS_X;
}

CWorkMesh MakeWorkMesh(const CMeshParts& parts, const CFeatureSettings& settings) {
    CWorkMesh work;
    // The order matters: TakeUpFaces alters states set here, FindMirrorImages needs the points and
    // their frame, and MeasureFaces must still see the triangles that PutIdleFacesAside removes.
    TakeUpPoints(work, parts.points->GetPoints(), settings.mode);
    TakeUpFaces(work, parts, settings.excludedMaterials);
    const std::span<const uint32_t> materials = parts.faces->GetMaterials();
    // If no two neighbouring faces differ, the mesh has a single material and the list stays
    // empty.
    if (settings.mode & OPTIMIZE_KEEP_MATERIALS &&
        std::ranges::adjacent_find(materials, std::not_equal_to()) != materials.end())
        work.materials.assign(materials.begin(), materials.end());
    // A channel must have as many faces as the mesh, since both are addressed by the same face
    // index.
    for (CChannel* const channel : WalkChannels(parts.channels.Get()))
        if (channel->GetType() & settings.GetKeptChannels() && !channel->IsFlagSet(CHANNEL_INVALID) &&
            channel->GetFaceList() && channel->GetPointList() &&
            channel->GetFaceList()->GetSize() == parts.faces->GetSize())
            work.channels.push_back(MakeWorkChannel(*channel, settings));
    if (settings.mode & kSymetryModes) FindMirrorImages(work, *parts.points, settings);
    MeasureFaces(work);
    PreparePoints(work, settings.mode);
    PutIdleFacesAside(work);
    return work;
}

namespace {

/// What each point and channel value has become at a level.
struct CLevelMap {
    CLevelMap(const CWorkMesh& work, const CContractionLog& log, const CContractionLog::CLevel& level)
        : points(work.points.size()), channels(work.channels.size()) {
        // Everything starts as its own heir, and what is never merged stays so.
        std::iota(points.begin(), points.end(), 0);
        for (size_t c = 0; c < channels.size(); ++c) {
            channels[c].heirs.resize(work.channels[c].values.size());
            std::iota(channels[c].heirs.begin(), channels[c].heirs.end(), 0);
            channels[c].changes.assign(work.channels[c].values.size(), nullptr);
        }
        // From the last contraction back, what a point was merged into already has its final place.
        log.ForEachBackwards(level, [&](const CContraction& contraction, std::span<const CValueChange> changes) {
            // If 5 was merged into 3 and later 3 into 8, this sets 3 to 8 first and then 5 to the
            // entry of 3, which is 8. Going forwards, 5 would be left at 3.
            points[contraction.removed] = points[contraction.kept];
            for (const CValueChange& change : changes) {
                CChannel& channel = channels[change.channel];
                channel.heirs[change.from] = channel.heirs[change.to];
                // On the way back the first change met is the last one made, so earlier ones must
                // not replace it. The pointer leads into the log, which has to stay unchanged
                // while the map is in use.
                if (!channel.changes[change.to]) channel.changes[change.to] = &change;
            }
        });
    }

    struct CChannel {
        CLargeArray<uint32_t> heirs;
        CLargeArray<const CValueChange*> changes; ///< the last one of each value, null where there was none
    };
    CLargeArray<uint32_t> points;
    std::vector<CChannel> channels;
};

/// Gives new numbers, in order, to whatever is marked with anything but kNone; returns how many there are.
uint32_t Renumber(CLargeArray<uint32_t>& marks) {
    // Marks of 0, kNone, 0 become 0, kNone, 1, and the result is 2.
    uint32_t next = 0;
    for (uint32_t& mark : marks)
        if (mark != kNone) mark = next++;
    return next;
}

class CReducedMesh {
public:
    // The mesh, the working mesh and the log are held by reference and must outlive this object;
    // the map of heirs is complete before Make runs.
    CReducedMesh(const CMeshParts& original, const CWorkMesh& work, const CContractionLog& log,
                 const CContractionLog::CLevel& level)
        : m_original(original), m_work(work), m_log(log), m_level(level), m_map(work, log, level) {}

    CMeshParts Make() {
        CMeshParts parts;
        // Comes first, because all lists are built from m_faces and m_newPoints.
        SelectFaces();
        parts.faces = MakeFaces();
        parts.points = MakePoints();
        parts.channels = CRef(CDependentChannels::Create());
        for (size_t c = 0; c < m_work.channels.size(); ++c) parts.channels->AddChannel(MakeChannel(c));
        if (CSpecNormalChannel* const normals = parts.channels->GetSpecNormalChannel()) {
            const CSpecNormalChannel& before = *m_original.channels->GetSpecNormalChannel();
            // m_faces leads from a new face to the original one, and corners keep their order, so
            // the test looks at the same corner in the model. The object is temporary, so these
            // replacements stay for good.
            CLeaningNormals().Replace(*parts.faces, *parts.points, *normals, [&](size_t face, size_t corner) {
                return CLeaningNormals::IsUpright(*m_original.faces, *m_original.points, before, m_faces[face], corner);
            });
        }
        return parts;
    }

private:
    void SelectFaces() {
        const C3DFaceList& faces = *m_original.faces;
        m_newPoints.assign(m_work.points.size(), kNone);
        for (uint32_t f = 0; f < uint32_t(faces.GetSize()); ++f) {
            const std::span<const int> corners = faces.GetCorners(f);
            if (!faces.IsValid(f) || corners.size() < 3) continue;
            if (corners.size() == 3) {
                // A triangle is gone once two of its corners lead to the same point. Polygons skip
                // this test, as TakeUpFaces fixes their points.
                const uint32_t a = MapPoint(corners[0]), b = MapPoint(corners[1]), c = MapPoint(corners[2]);
                if (a == b || b == c || a == c) continue;
            }
            m_faces.push_back(f);
            // Any mark but kNone will do until Renumber puts in the indices. A point that no
            // remaining face uses keeps kNone and is left out.
            for (const int corner : corners) m_newPoints[MapPoint(corner)] = 0;
        }
        m_pointCount = Renumber(m_newPoints);
    }

    CRef<C3DFaceList> MakeFaces() const {
        const C3DFaceList& from = *m_original.faces;
        CRef<C3DFaceList> to(new C3DFaceList(&from));
        CopyShape(from, *to);
        for (size_t i = 0; i < m_faces.size(); ++i) {
            const std::span<const int> corners = from.GetCorners(m_faces[i]);
            std::transform(corners.begin(), corners.end(), to->GetCorners(i).begin(),
                           [&](int corner) { return int(m_newPoints[MapPoint(corner)]); });
            to->GetMaterials()[i] = from.GetMaterials()[m_faces[i]];
        }
        if (from.GetDataChunkNbr() > 0)
            for (size_t i = 0; i < m_faces.size(); ++i) to->CopyFace(unsigned(i), m_faces[i], from, true);
        return to;
    }

    /// Gives a list as many faces as are left, with the corner counts and flags that they have in the other list.
    void CopyShape(const CFaceList& from, CFaceList& to) const {
        std::vector<uint32_t> counts(m_faces.size());
        for (size_t i = 0; i < counts.size(); ++i) counts[i] = uint32_t(from.GetCorners(m_faces[i]).size());
        // This gives the list its size, so it must come before flags, corners or materials are
        // written.
        to.SetCornerCounts(counts);
        for (size_t i = 0; i < m_faces.size(); ++i) to.GetFlags()[i] = from.GetFlags()[m_faces[i]];
    }

    CRef<C3DPointList> MakePoints() const {
        const C3DPointList& from = *m_original.points;
        CRef<C3DPointList> to(new C3DPointList(&from));
        to->SetSize(int(m_pointCount));
        const std::span<C3DTPoint<float>> points = to->GetPoints();
        for (size_t p = 0; p < m_newPoints.size(); ++p) {
            if (m_newPoints[p] == kNone) continue;
            if (from.GetDataChunkNbr() > 0) to->CopyPoint(int(m_newPoints[p]), int(p), from);
            points[m_newPoints[p]] = from.GetPoints()[p];
        }
        // Going forwards lets the last move of a point win. Points that were merged later have no
        // new index, so their moves are passed over.
        m_log.ForEach(m_level, [&](const CContraction& contraction, std::span<const CValueChange>) {
            const uint32_t point = m_newPoints[contraction.kept];
            if (point == kNone || !contraction.moved) return;
            const C3DTPoint<float> place = m_work.ToModel(contraction.x, contraction.y, contraction.z);
            // Only the coordinates are replaced, which leaves the flags copied from the original
            // point.
            points[point].x = place.x, points[point].y = place.y, points[point].z = place.z;
        });
        return to;
    }

    CChannel* MakeChannel(size_t index) const {
        const CWorkChannel& work = m_work.channels[index];
        const CLevelMap::CChannel& map = m_map.channels[index];
        CChannel& from = *m_original.channels->GetChannelByID(work.id, work.GetType());
        const CFaceList& fromFaces = *from.GetFaceList();
        CRef<CChannel> to(from.Copy(CChannel::COPY_ID | CChannel::COPY_NO_LISTS));
        CFaceList& toFaces = *to->GetFaceList();
        CopyShape(fromFaces, toFaces);

        // Corners that shared a value go on sharing it, unless it has changed at their point.
        std::vector<uint32_t> sources;
        std::vector<const CValueChange*> changes;
        // The first list has a place for each original entry, the second for each working value
        // that has changed. Places are given out when first needed, so entries without a face are
        // not carried over.
        CLargeArray<uint32_t> sharedPlaces(size_t(from.GetPointList()->GetSize()), kNone),
            ownPlaces(work.values.size(), kNone);
        // Gives a new place on first use and the same one afterwards. The two lists grow together,
        // so entry i of each describes new place i.
        const auto add = [&](uint32_t& place, uint32_t source, const CValueChange* change) {
            if (place == kNone) {
                place = uint32_t(sources.size());
                sources.push_back(source);
                changes.push_back(change);
            }
            return int(place);
        };
        VisitValues(from, [&](const auto values) {
            for (size_t i = 0; i < m_faces.size(); ++i) {
                if (!fromFaces.IsValid(m_faces[i])) continue; // has no values
                const std::span<int> corners = toFaces.GetCorners(i);
                for (size_t k = 0; k < corners.size(); ++k) {
                    // work.corners has only three entries per face, so the fourth corner of a
                    // polygon would read those of the next face.
                    uint32_t value = corners.size() == 3 ? work.corners[size_t(m_faces[i]) * 3 + k] : kNone;
                    if (value == kNone) { // not reduced
                        const uint32_t source = uint32_t(fromFaces.GetCorners(m_faces[i])[k]);
                        corners[k] = add(sharedPlaces[source], source, nullptr);
                        continue;
                    }
                    // From here on the heir counts: a corner whose value was merged takes the
                    // source and the last change of what it was merged into.
                    value = map.heirs[value];
                    const uint32_t source = work.sources[value];
                    const CValueChange* const change = map.changes[value];
                    // Of two corners that share an original entry, one with a changed value gets a
                    // place of its own while the other keeps the shared one. A value that has
                    // changed back to the original returns to the shared place.
                    const bool hasChanged = change && change->value != ToValue(values[source]);
                    corners[k] =
                        hasChanged ? add(ownPlaces[value], source, change) : add(sharedPlaces[source], source, nullptr);
                }
            }
        });
        to->GetPointList()->SetSize(int(sources.size()));
        // Entries are copied whole first, because SetValue afterwards replaces only the parts that
        // make up the value.
        for (size_t i = 0; i < sources.size(); ++i)
            to->GetPointList()->CopyPoint(int(i), int(sources[i]), *from.GetPointList());
        VisitValues(*to, [&](auto values) {
            for (size_t i = 0; i < values.size(); ++i)
                if (changes[i]) SetValue(values[i], changes[i]->value);
        });
        // Gives the reference up to the caller; Make hands it on to AddChannel.
        return to.Detach();
    }

    uint32_t MapPoint(int point) const { return m_map.points[size_t(point)]; }

    const CMeshParts& m_original;
    const CWorkMesh& m_work;
    const CContractionLog& m_log;
    const CContractionLog::CLevel m_level;
    const CLevelMap m_map;
    CLargeArray<uint32_t> m_faces;     ///< those that are left
    CLargeArray<uint32_t> m_newPoints; ///< the new index of each point that is left, else kNone
    uint32_t m_pointCount = 0;
};

}

CMeshParts MakeReducedMesh(const CMeshParts& original, const CWorkMesh& work, const CContractionLog& log,
                           const CContractionLog::CLevel& level) {
    return CReducedMesh(original, work, log, level).Make();
}
