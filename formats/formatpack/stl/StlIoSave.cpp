/*
 * Writes one mesh of triangles as a binary file: 80 bytes of text, the number of facets, then 50
 * bytes for each. The options ask for a scene prepared as a single triangulated object in global
 * coordinates, and Save relies on that. It first reports what facets can't hold. CFacetWriter
 * chooses its faces when it is made, so the number written ahead agrees with the facets that
 * WriteTo stores in blocks, several threads at a time.
 */
#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/math/Geometry.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "formats/common/ParserFile.h"
#include "formats/common/WriterTools.h"
#include "formats/formatpack/stl/StlFacets.h"
#include "formats/formatpack/stl/StlIo.h"
#include "zortools/foundation/threads/Parallel.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <vector>

using namespace stl;

namespace {

// Takes colours from 0 to 255 and puts red lowest, as GetColor in the reader expects: 255, 0, 0
// gives 0x801F. Black gives 0x8000, which still differs from 0, no colour.
unsigned GetBits(double red, double green, double blue) {
    const auto five = [](double value) { return ToInt<unsigned>(value * 31 / 255); };
    return kHasColor | five(blue) << 10 | five(green) << 5 | five(red);
}

/// Whether the corners of a face differ, which no facet holds.
template <class Differ> bool HasMixedFaces(const CFaceList& faces, const Differ& differ) {
    for (size_t face = 0; face < size_t(faces.GetSize()); face++) {
        // Comparing neighbours is enough: if no corner differs from the next, all are the same.
        const std::span<const int> corners = faces.GetCorners(face);
        if (faces.IsValid(face) && std::ranges::adjacent_find(corners, differ) != corners.end()) return true;
    }
    return false;
}

/// The types of the channels that facets hold in part at most.
unsigned GetLostChannels(const C3DGeomObject& object) {
    unsigned lost = CHANNEL_UVW;
    const CChannel* normals = object.GetChannels()->GetSpecNormalChannel();
    // Compares the indices of the normals, not their vectors. A face whose corners share one
    // normal is not counted as a loss.
    if (normals && HasMixedFaces(*normals->GetFaceList(), std::not_equal_to())) lost |= CHANNEL_SPEC_NORMAL;
    float factor;
    CVCFaceList* faces = nullptr;
    CVCPointList* colors = nullptr;
    object.GetChannels()->GetVCChannelByID(object.GetGlobalVCChannel(factor), faces, colors);
    // Compares the colours themselves, as different indices may stand for the same colour. It is
    // called only when faces is set, since it needs colors too.
    const auto differ = [&](int a, int b) { return colors->GetPoints()[a].color != colors->GetPoints()[b].color; };
    if (faces && HasMixedFaces(*faces, differ)) lost |= CHANNEL_VC;
    return lost;
}

/// Of a coordinate unit. Files say nothing of theirs, and whoever prints them takes it for a millimetre.
double GetMillimetres(const C3DScene& scene) {
    // If the unit is certain and ten times a millimetre, this is 10, and a coordinate of 2.5 is
    // written as 25. An uncertain unit leaves the numbers as they are.
    return scene.IsUnitCertain() ? scene.GetScaleFactor() / C3DScene::GetUnitFactor(UNIT_MILLIMETER) : 1;
}

/// Writes the facets of a mesh of triangles.
class CFacetWriter {
public:
    // Keeps references to the scene and the mesh, so both must outlive the writer and stay
    // unchanged until WriteTo is done.
    CFacetWriter(const C3DScene& scene, const C3DGeomObject& object)
        : m_scene(scene), m_faces(*object.GetFaceList()), m_points(object.GetPointList()->GetPoints()),
          m_scale(GetMillimetres(scene)) {
        float factor;
        object.GetChannels()->GetVCChannelByID(object.GetGlobalVCChannel(factor), m_colorFaces, m_colors);
        // Faces that are invalid or have other than three corners are left out here, once for both
        // GetCount and WriteTo.
        for (int face = 0; face < m_faces.GetSize(); face++)
            if (m_faces.IsValid(face) && m_faces.GetCorners(face).size() == 3) m_written.push_back(face);
    }

    uint32_t GetCount() const { return static_cast<uint32_t>(m_written.size()); }

    void WriteTo(IoFile& file) const {
        // Limits the buffer to 262144 facets, about 13 MB, however large the mesh is. 300000
        // facets are written as 262144 and then 37856.
        constexpr size_t kBlock = 1 << 18;
        std::vector<std::byte> block(std::min(kBlock, m_written.size()) * kFacetSize);
        for (size_t first = 0; first < m_written.size(); first += kBlock) {
            const size_t count = std::min(kBlock, m_written.size() - first);
            // Each facet has its own 50 bytes in the block, so the threads don't get in each
            // other's way. The block is written only when all are done, which keeps the facets in
            // order.
            ParallelFor(count, kGrain, [&](size_t begin, size_t end) {
                for (size_t i = begin; i < end; i++) Store(m_written[first + i], &block[i * kFacetSize]);
            });
            file.FileWrite(block.data(), count * kFacetSize);
        }
    }

private:
    void Store(unsigned face, std::byte* facet) const {
        const std::span<const int> corners = m_faces.GetCorners(face);
        // Worked out from the corners, not taken from a normal channel. The unscaled points will
        // do, since the same scale on all axes doesn't change a direction.
        const C3DTVector<float> normal = GetPolygonNormal(corners, m_points, true);
        float values[12] = {normal.x, normal.y, normal.z};
        for (size_t i = 0; i < 3; i++) {
            const C3DTPoint<float>& point = m_points[corners[i]];
            // The first three values are the normal, so the z of the last corner goes to 3 * 2 + 3
            // + 2 = 11, the end of the array. The twelve floats fill 48 bytes, up to kColorAt.
            for (int axis = 0; axis < 3; axis++) values[3 * i + 3 + axis] = static_cast<float>(point[axis] * m_scale);
        }
        const uint16_t color = static_cast<uint16_t>(GetColorBits(face));
        std::memcpy(facet, values, sizeof values);
        std::memcpy(facet + kColorAt, &color, sizeof color);
    }

    /// The mean of the corners' colours, or else the colour of the material.
    unsigned GetColorBits(unsigned face) const {
        // A face that is not valid in the colour channel falls back to its material, and without a
        // material it gets 0, which lacks kHasColor.
        if (m_colorFaces && m_colorFaces->IsValid(face)) {
            double red = 0, green = 0, blue = 0;
            for (const int corner : m_colorFaces->GetCorners(face)) {
                const CRGBColor& color = m_colors->GetPoints()[corner].color;
                red += color.r / 3.0, green += color.g / 3.0, blue += color.b / 3.0;
            }
            return GetBits(red, green, blue);
        }
        const C3DMaterial* material = m_scene.GetMaterialByID(m_faces.GetMaterials()[face]);
        if (!material) return 0;
        const CRGBColor color = GetSeenColor(*material);
        return GetBits(color.r, color.g, color.b);
    }

    const C3DScene& m_scene;
    const C3DFaceList& m_faces;
    std::span<const C3DTPoint<float>> m_points;
    double m_scale;
    CVCFaceList* m_colorFaces = nullptr;
    CVCPointList* m_colors = nullptr;
    std::vector<unsigned> m_written;
};

}

void CStlIo::SaveDefaultOptions(CSceneExportOptions& options) {
    // The writer depends on these: Save takes a single object, CFacetWriter passes over faces that
    // aren't triangles, and the file has no place for a transformation.
    options.m_forcedFlags = EXPORT_REMOVE_GROUPS | EXPORT_REMOVE_CURVES | EXPORT_TRIANGULATE | EXPORT_CONCATENATE |
                            EXPORT_SUBDIVIDE_PATCHES | EXPORT_GLOBAL_CHANNELS | EXPORT_GLOBAL_COORDINATES;
    options.m_namedPictures = 0;
}

bool CStlIo::Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) {
    CParserFile file(fileName, CParserFile::WRITE);
    const auto [node, object] = *WalkGeometry(*scene, OBJECT_POLYGON).begin(); // the preparation made one of all
    ReportLostChannels(*object, GetLostChannels(*object), options);
    ReportLostMaterials(*scene, options);
    const CFacetWriter facets(*scene, *object);
    // The name has to come first, because the reader knows our files by how the text starts. The
    // text is then cut or filled up with zero bytes to exactly 80, so that the number of facets
    // lands where readers look for it.
    std::string text(kOurName);
    (text += kColorMark).resize(kTextSize);
    file.FileWrite(text.data(), text.size());
    file.WriteUInt(facets.GetCount());
    facets.WriteTo(file);
    file.Finish();
    return true;
}
