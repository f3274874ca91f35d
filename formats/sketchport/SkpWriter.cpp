#include "formats/sketchport/SkpWriter.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/math/Matrix.h"
#include "3dzor/mesh/math/PolygonTriangulator.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/tree/Scene.h"
#include "formats/common/ParserFile.h"
#include "formats/common/TextureFiles.h"
#include "formats/common/WriterTools.h"
#include "formats/sketchport/SkpFaces.h"
#include "formats/sketchport/SkpInheritanceManager.h"
#include "formats/sketchport/SkpMaterials.h"
#include "formats/sketchport/Texts.h"
#include "platform/skp/ModelFile.h"
#include "platform/skp/Picture.h"
#include "zortools/foundation/files/FileSystem.h"

namespace {

skp::Transformation GetTransformation(const C4x4TMatrix<float>& m) {
    return {m[0][0], m[0][1], m[0][2], m[1][0], m[1][1], m[1][2], m[2][0],
            m[2][1], m[2][2], m[0][3], m[1][3], m[2][3], 1};
}

/// The corners of one face, with their texture coordinates on the sides that have some.
struct Corners {
    std::vector<skp::Vector> positions;
    std::array<std::vector<skp::UV>, 2> uvs;

    Corners Pick(const CPolygonTriangulator::Triangle& triangle) const {
        Corners picked;
        for (const int i : triangle) {
            picked.positions.push_back(positions[i]);
            for (const skp::Side side : {skp::FRONT, skp::BACK})
                if (!uvs[side].empty()) picked.uvs[side].push_back(uvs[side][i]);
        }
        return picked;
    }
};

/// False when a corner has no usable point.
bool GetPositions(std::span<const int> corners, std::span<const skp::Vector> points,
                  std::vector<skp::Vector>& positions) {
    positions.clear();
    for (const int corner : corners) {
        if (size_t(corner) >= points.size() || !skp::IsUsable(points[corner])) return false;
        positions.push_back(points[corner]);
    }
    return true;
}

void GetUVs(const CUVWChannel* channel, int face, size_t count, std::vector<skp::UV>& uvs) {
    uvs.clear();
    if (!channel) return;
    const CFaceList& faces = *channel->GetUVWFaceList();
    if (face >= faces.GetSize() || !faces.IsValid(face) || faces.GetCorners(face).size() != count) return;
    const std::span<const CUVWPoint> points = std::as_const(*channel->GetUVWPointList()).GetPoints();
    for (const int corner : faces.GetCorners(face)) {
        if (size_t(corner) >= points.size()) return uvs.clear();
        uvs.push_back({points[corner].u, 1 - points[corner].v});
    }
}

/// The valid faces, by ascending material.
std::vector<int> GetFaceOrder(const CFaceList& faces) {
    std::vector<int> order;
    for (int face = 0; face < faces.GetSize(); face++)
        if (!faces.IsFaceFlagSet(face, FACE_INVALID)) order.push_back(face);
    std::ranges::stable_sort(order, {}, [&](int face) { return faces.GetMaterials()[face]; });
    return order;
}

std::shared_ptr<const std::string> ReadPicture(const CString& path) {
    IoFile file;
    if (path.IsEmpty() || fileGetSize(path) > INT32_MAX || !file.OpenFile(path, true)) return nullptr;
    const std::string_view bytes = file.GetText();
    return skp::CanBeStored(bytes) ? std::make_shared<const std::string>(bytes) : nullptr;
}

}

bool CSkpWriter::SaveModel(const CString& fileName) {
    m_model.layers = {{L"Default"}};
    m_model.firstLayer = 0;
    if (!WriteNodes(m_scene.GetRoot(), m_model.entities, 0)) return false;
    m_warnings.Report();
    SaveBytes(fileName, skp::WriteModel(m_model).value()); // groups make a tree, whose depth is checked
    return true;
}

bool CSkpWriter::WriteNodes(const C3DSceneNode* parent, skp::Entities& entities, int depth) {
    for (const C3DSceneNode* node = m_scene.GetChildNode(parent); node; node = m_scene.GetRightNode(node)) {
        ThrowIfCancelled();
        if (node->GetBaseObject() && node->GetBaseObject()->IsFlagSet(OBJECT_EMPTY)) continue;
        if (node->GetObjectKindOf() & (OBJECT_CAMERA | OBJECT_LIGHT)) m_warnings.Count(TEXT_OBJECTS_NOT_WRITTEN);
        const C3DGeomObject* object = node->GetGeomObject();
        C4x4TMatrix<float> matrix;
        node->GetNodeLocalTM(0, matrix);
        // The first faces that are called like what stands around them are its own; so the reader names them. Other
        // objects would grow together without a group for each.
        const bool isOwn = node->GetName() == (parent == m_scene.GetRoot() ? kNameOfModel : parent->GetName()) &&
                           (node->GetObjectKindOf() == OBJECT_CURVE || entities.faces.empty());
        if (isOwn && node->GetObjectKindOf() != OBJECT_GROUP && !m_scene.GetChildNode(node) && matrix.IsIdentity() &&
            !node->IsFlagSet(NODE_HIDDEN)) {
            // What little the matrix does is done to the points.
            if (object) WriteObject(*object, matrix, entities);
            continue;
        }
        skp::Entities* group = CreateGroup(*node, matrix, entities, depth);
        if (!group) return false;
        if (object) WriteObject(*object, C4x4TMatrix<float>(), *group);
        if (!WriteNodes(node, *group, depth + 1)) return false;
    }
    return true;
}

skp::Entities* CSkpWriter::CreateGroup(const C3DSceneNode& node, const C4x4TMatrix<float>& matrix,
                                       skp::Entities& entities, int depth) {
    const skp::Transformation transformation = GetTransformation(matrix);
    if (depth < skp::kDeepestNesting && std::ranges::all_of(transformation, [](double v) { return skp::IsUsable(v); }))
        return &skp::AddGroup(m_model, entities, node.GetName().Str(), transformation, node.IsFlagSet(NODE_HIDDEN));
    m_log.AddLogInfo(IoLogInfo::error, FormatString(TEXT_GROUP_NOT_WRITTEN, node.GetName(), skp::kDeepestNesting));
    return nullptr;
}

void CSkpWriter::WriteObject(const C3DGeomObject& object, const C4x4TMatrix<float>& matrix, skp::Entities& entities) {
    if (!object.GetPointList()) return;
    std::vector<skp::Vector> points;
    for (const C3DTPoint<float>& point : std::as_const(*object.GetPointList()).GetPoints()) {
        const C3DTPoint<float> placed(point, matrix);
        points.push_back({placed.x, placed.y, placed.z});
    }
    skp::CGeometryInput input(m_model, entities);
    m_paints.clear();
    if (object.GetKindOf() == OBJECT_CURVE) {
        std::erase_if(points, [](const skp::Vector& point) { return !skp::IsUsable(point); });
        if (!input.AddCurve(points)) m_warnings.Count(TEXT_SHAPES_NOT_WRITTEN);
    } else if (object.GetFaceList()) {
        WriteFaces(object, points, input);
    }
    ReportLostChannels(object);
}

/// Texture coordinates are stored only as the way in which a texture lies on its faces.
void CSkpWriter::ReportLostChannels(const C3DGeomObject& object) {
    for (int i = 0; const CChannel* channel = object.GetChannelByIndex(i, CHANNEL_UVW); i++)
        if (std::ranges::none_of(m_paints, [&](const auto& paint) { return paint.second.channel == channel; }))
            m_warnings.Count(TEXT_UV_SETS_NOT_WRITTEN);
}

void CSkpWriter::WriteFaces(const C3DGeomObject& object, std::span<const skp::Vector> points,
                            skp::CGeometryInput& input) {
    using Input = skp::CGeometryInput;
    const C3DFaceList& faces = *object.GetFaceList();
    CPolygonTriangulator triangulator;
    Corners corners;
    for (const int face : GetFaceOrder(faces)) {
        ThrowIfCancelled();
        const std::span<const int> indices = faces.GetCorners(face);
        if (!GetPositions(indices, points, corners.positions)) {
            m_warnings.Count(TEXT_SHAPES_NOT_WRITTEN);
            continue;
        }
        const Paint& front = GetSUMaterial(faces.GetMaterials()[face], object);
        const Paint& back = GetSUMaterial(faces.GetBackFaceMaterial(face), object);
        GetUVs(front.channel, face, indices.size(), corners.uvs[skp::FRONT]);
        GetUVs(back.channel, face, indices.size(), corners.uvs[skp::BACK]);

        bool isWritten = false, isMapped = true;
        const auto add = [&](const Corners& part) {
            const Input::Result result = input.AddFace(
                part.positions, {{{front.material, part.uvs[skp::FRONT]}, {back.material, part.uvs[skp::BACK]}}},
                faces.IsFaceFlagsSet(face, kHiddenFace));
            isWritten |= result == Input::ADDED || result == Input::ADDED_UNMAPPED;
            isMapped &= result != Input::ADDED_UNMAPPED;
            return result;
        };
        if (add(corners) == Input::MUST_BE_SPLIT)
            for (const auto& triangle :
                 triangulator.Triangulate(indices, std::as_const(*object.GetPointList()).GetPoints()))
                add(corners.Pick(triangle));
        if (!isWritten) m_warnings.Count(TEXT_SHAPES_NOT_WRITTEN);
        if (!isMapped) m_warnings.Count(TEXT_UVS_NOT_WRITTEN);
    }
}

const CSkpWriter::Paint& CSkpWriter::GetSUMaterial(unsigned id, const C3DGeomObject& object) {
    const auto [entry, isNew] = m_paints.try_emplace(id);
    Paint& paint = entry->second;
    const C3DMaterial* source = isNew && id != C3DFaceList::kNoMaterial ? m_scene.GetMaterialByID(id) : nullptr;
    if (!source) return paint;
    const auto [material, isFirstUse] = m_materials.try_emplace(id, skp::kNone);
    if (isFirstUse) material->second = AddMaterial(MakeMaterial(*source));
    paint.material = material->second;
    if (m_model.materials[paint.material].texture) paint.channel = GetTextureChannel(object, source->GetDiffuseMaps());
    return paint;
}

/// Once, where the reader made one for each side.
skp::Index CSkpWriter::AddMaterial(skp::Material&& material) {
    const auto [known, isNew] = m_materialOfName.try_emplace(material.name, skp::Index(m_model.materials.size()));
    if (!isNew && m_model.materials[known->second] == material) return known->second;
    m_model.materials.push_back(std::move(material));
    return skp::Index(m_model.materials.size() - 1);
}

skp::Material CSkpWriter::MakeMaterial(const C3DMaterial& source) {
    const CRGBColor color = GetSeenColor(source);
    skp::Material material{GetNameInFile(source, source.GetName()).Str(),
                           {color.r, color.g, color.b, color.a},
                           skp::MATERIAL_COLOR,
                           1 - source.GetTransparencyFactor()};
    if (const CMaterialMap* map = source.GetDiffuseMaps()) material.texture = GetTexture(source, *map);
    if (material.texture) material.type = skp::MATERIAL_TEXTURE;
    return material;
}

std::optional<skp::Texture> CSkpWriter::GetTexture(const C3DMaterial& material, const CMaterialMap& map) {
    const CString& name = map.GetFileName();
    const auto [entry, isNew] = m_pictures.try_emplace(name.Str());
    if (isNew) entry->second = ReadPicture(map.GetBitmapPath(&m_scene));
    if (entry->second) return skp::Texture{entry->second, GetNameInFile(material, GetPlainName(name)).Str()};
    m_warnings.Add(TEXT_TEXTURE_NOT_WRITTEN, name);
    return {};
}
