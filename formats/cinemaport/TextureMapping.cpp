/*
 * Translates between a document's texture tag and the maps of a scene's material, in both
 * directions. On the way in, CMapping::Of turns a tag into a projection, a matrix and tile counts,
 * which ApplyTo then writes into the maps. On the way out, ExportMapping builds a tag from the
 * leading map alone, so CanTagProject and FitsTextureTag exist to tell beforehand whether one tag
 * can express what the maps do. The matrix helpers are built as inverses of each other: a change
 * to one direction needs the matching change in the other.
 */
#include "formats/cinemaport/TextureMapping.h"

#include "3dzor/scene/editing/TextureTransforms.h"
#include "3dzor/scene/materials/Material.h"
#include "3dzor/scene/tree/SceneWalks.h"

#include <algorithm>

namespace cinema {
namespace {

// Slack for counts that should be whole: 1.004 repeats pass for exactly one, and 0.004 tiles for
// none.
constexpr double kTolerance = 0.005;
// Projected maps get this channel whatever channel the caller of CMapping::Of names.
constexpr unsigned kProjectedUvChannel = 2;

/// By the numbers of c4d::Projection.
constexpr MapProjection kProjections[] = {PROJECTION_SPHERICAL, PROJECTION_CYLINDRICAL, PROJECTION_PLANAR,
                                          PROJECTION_CUBIC,     PROJECTION_FRONTAL,     PROJECTION_PLANAR,
                                          PROJECTION_UV,        PROJECTION_SPHERICAL,   PROJECTION_PLANAR};

// The cast to size_t makes a negative number huge, so one comparison rejects numbers on both sides
// of the table.
MapProjection ToSceneProjection(c4d::Projection projection) {
    return size_t(projection) < std::size(kProjections) ? kProjections[projection] : PROJECTION_NONE;
}

// Takes the first match, so projections that share a scene counterpart do not come back as they
// were: 5 and 8 are both planar and return as 2, and 7 is spherical and returns as 0. What the
// table lacks, such as PROJECTION_NONE, becomes UVW.
c4d::Projection ToDocumentProjection(MapProjection projection) {
    const auto* const found = std::ranges::find(kProjections, projection);
    return found == std::end(kProjections) ? c4d::UVW : c4d::Projection(found - kProjections);
}

bool IsRound(MapProjection projection) {
    return projection == PROJECTION_CYLINDRICAL || projection == PROJECTION_SPHERICAL;
}

/// A tag rolls pictures around its y axis and lays them flat across its z axis.
MapAxis GetTagAxis(MapProjection projection) { return IsRound(projection) ? MAP_AXIS_Y : MAP_AXIS_Z; }

/// Turns the space of a map that projects along `axis` to that of a tag.
c4d::Matrix GetTurnToTag(MapProjection projection, MapAxis axis) {
    // Indexed by the map's axis; the empty entry stands where that axis is already the tag's own,
    // y for round projections and z for flat ones. For a cylinder along x, the first entry sends
    // (1, 0, 0) to (0, 1, 0).
    constexpr c4d::Matrix kRound[] = {
        {{}, {0, 1, 0}, {0, 0, -1}, {-1, 0, 0}}, {}, {{}, {1, 0, 0}, {0, 0, -1}, {0, 1, 0}}};
    constexpr c4d::Matrix kFlat[] = {
        {{}, {0, 0, -1}, {0, 1, 0}, {1, 0, 0}}, {{}, {1, 0, 0}, {0, 0, -1}, {0, 1, 0}}, {}};
    constexpr c4d::Matrix kQuarterTurn{{}, {0, 0, -1}, {0, 1, 0}, {1, 0, 0}}; // from one seam to the other
    // An axis outside the three known ones would otherwise index past the tables.
    const int rank = std::clamp<int>(axis, MAP_AXIS_X, MAP_AXIS_Z);
    if (projection == PROJECTION_PLANAR) return kFlat[rank];
    if (!IsRound(projection)) return {};
    // The quarter turn stands on the left, so it acts after the axis has been brought to y, and
    // about that y.
    return projection == PROJECTION_SPHERICAL ? kQuarterTurn * kRound[rank] : kRound[rank];
}

/// Without the offset.
c4d::Matrix Transpose(const c4d::Matrix& m) {
    return {{}, {m.x.x, m.y.x, m.z.x}, {m.x.y, m.y.y, m.z.y}, {m.x.z, m.y.z, m.z.z}};
}

/// A tag's axes reach half way across the picture, and a map shrinks them to half a unit: turns the axes of either into
/// those of the other, but for the order of rows and columns. An axis without length stays.
c4d::Matrix InvertAxes(c4d::Matrix matrix) {
    // Dividing by twice the squared length both inverts and halves: an axis (100, 0, 0) becomes
    // (0.005, 0, 0), so a point 100 away along it lands at 0.5. A second pass gives 100 again,
    // which is why import and export can share this. It inverts the whole matrix only when the
    // axes are at right angles.
    for (c4d::Vector* axis : {&matrix.x, &matrix.y, &matrix.z})
        if (const double square = axis->x * axis->x + axis->y * axis->y + axis->z * axis->z; square > 0)
            *axis = *axis * (1 / (2 * square));
    return matrix;
}

/// A map moves points before it turns them, by the last column.
CMatrix GetProjectedMatrix(const c4d::Texture& texture, MapProjection projection) {
    // The turn is a pure rotation, so its transpose undoes it.
    const c4d::Matrix turn = Transpose(GetTurnToTag(projection, GetTagAxis(projection)));
    c4d::Matrix matrix = turn * Transpose(InvertAxes(texture.matrix));
    matrix.offset = texture.matrix.offset * -1;
    return ToScene(matrix);
}

// Undoes GetProjectedMatrix step by step: it puts the turn back, swaps rows and columns, then
// inverts the axes. The offset is set last because Transpose drops it.
c4d::Matrix GetTagMatrix(const CMaterialMap& map) {
    CMatrix matrix;
    map.GetMatrix(0, matrix);
    const c4d::Matrix ofMap = ToDocument(matrix);
    c4d::Matrix ofTag = InvertAxes(Transpose(GetTurnToTag(map.GetProjection(), map.GetAxis()) * ofMap));
    ofTag.offset = ofMap.offset * -1;
    return ofTag;
}

}

CMapping CMapping::Of(const c4d::Texture& texture, unsigned uvChannel) {
    // NaN fails the comparison and so gives 0 too.
    const auto tiles = [](double count) { return std::abs(count) > kTolerance ? ToFinite(count) : 0; };
    CMapping mapping{.projection = ToSceneProjection(texture.projection),
                     .onceU = std::abs(texture.repeatsU - 1) <= kTolerance,
                     .onceV = std::abs(texture.repeatsV - 1) <= kTolerance};
    if (mapping.projection == PROJECTION_UV) {
        mapping.uvChannel = uvChannel;
        // A count of 0 would squeeze the whole picture to nothing and could not be divided out
        // again on export, so it counts as 1.
        const double x = texture.tilesX ? texture.tilesX : 1, y = texture.tilesY ? texture.tilesY : 1;
        mapping.matrix.SetScale(x, y, 1);
        // Makes u' = x * (u - offset). With 2 tiles and an offset of 0.25 the shift is -0.5, so u
        // = 0.25 goes to 0 and u = 0.75 to 1.
        mapping.matrix.SetTranslation(-texture.offsetX * x, -texture.offsetY * y, 0);
    } else {
        mapping.uvChannel = kProjectedUvChannel;
        mapping.tile = {tiles(texture.tilesX), tiles(texture.tilesY), 0};
        mapping.matrix = GetProjectedMatrix(texture, mapping.projection);
    }
    // Infinite or NaN numbers in a tag end here, and the picture then lies on without any
    // transformation.
    if (!IsFinite(mapping.matrix)) mapping.matrix.SetIdentity();
    return mapping;
}

void CMapping::ApplyTo(C3DMaterial& material) const {
    for (CMaterialMap* map : WalkMaps(material)) {
        // A projection is given to diffuse maps only; the other maps keep what they had.
        if (projection != PROJECTION_UV && map->GetType() != MAP_DIFFUSE) continue;
        map->DeleteAllKeys();
        map->SetFlag(MAP_NO_TILING_U, onceU);
        map->SetFlag(MAP_NO_TILING_V, onceV);
        map->SetProjection(projection);
        map->SetChannelID(uvChannel);
        if (projection != PROJECTION_UV) {
            map->SetAxis(GetTagAxis(projection));
            map->SetTile(0, tile);
            map->SetMatrix(0, matrix);
        } else if (matrix != CMatrix()) {
            map->SetScale(0, {matrix[0][0], matrix[1][1], 1});
            map->SetTranslation(0, matrix.GetColumn(3));
        }
    }
}

const CMaterialMap* GetLeadingMap(const C3DMaterial& material) { return *WalkMaps(material).begin(); }

// Tests the cosine between each pair of rows, since these rows become the tag's axes and
// InvertAxes handles them one by one. Rows (1, 0, 0) and (0.1, 1, 0) give about 0.1 and are
// refused. The bound is scaled by both lengths, so the size of the map does not matter, and a row
// of length 0 passes.
bool CanTagProject(const C3DMaterial& material) {
    constexpr double kRoundingOfCosine = 1e-5;
    const CMaterialMap* map = GetLeadingMap(material);
    if (!map || map->GetProjection() == PROJECTION_UV) return true;
    CMatrix matrix;
    map->GetMatrix(0, matrix);
    const auto getAxis = [&](int row) { return C3DTVector<float>(matrix[row][0], matrix[row][1], matrix[row][2]); };
    for (int row = 0; row < 3; row++) {
        const C3DTVector<float> one = getAxis(row), next = getAxis((row + 1) % 3);
        if (std::abs(Dot(one, next)) > kRoundingOfCosine * one.Length() * next.Length()) return false;
    }
    return true;
}

bool FitsTextureTag(const C3DMaterial& material) {
    const CMaterialMap* leading = GetLeadingMap(material);
    if (!leading) return true;
    // Both scales must differ from 0 because ExportMapping divides by them, and the maps are
    // compared exactly, without tolerance.
    const CMatrix matrix = GetTextureMatrix(*leading, 0);
    return matrix[0][1] == 0 && matrix[1][0] == 0 && matrix[0][0] != 0 && matrix[1][1] != 0 &&
           std::ranges::all_of(WalkMaps(material),
                               [&](const auto* map) { return GetTextureMatrix(*map, 0) == matrix; });
}

c4d::Texture ExportMapping(const C3DMaterial& material) {
    const CMaterialMap* map = GetLeadingMap(material);
    if (!map) return {};
    // A flag becomes 1 repeat or 0, and CMapping::Of takes just the 1 for a picture laid on once.
    c4d::Texture texture{.projection = ToDocumentProjection(map->GetProjection()),
                         .repeatsU = double(map->IsFlagSet(MAP_NO_TILING_U)),
                         .repeatsV = double(map->IsFlagSet(MAP_NO_TILING_V))};
    if (texture.projection == c4d::UVW) {
        const CMatrix matrix = GetTextureMatrix(*map, 0);
        texture.tilesX = matrix[0][0], texture.tilesY = matrix[1][1];
        // Reverses the shift made in CMapping::Of: -0.5 with 2 tiles gives 0.25 again. The tile
        // counts must be set first.
        texture.offsetX = -matrix[0][3] / texture.tilesX;
        texture.offsetY = -matrix[1][3] / texture.tilesY;
        return texture;
    }
    texture.matrix = GetTagMatrix(*map);
    C3DTVector<float> tile;
    map->GetTile(0, tile);
    texture.tilesX = tile.x, texture.tilesY = tile.y;
    return texture;
}

}
