/*
 * Gathers a scene tree into one skp::Model in memory and saves it at the end. AddParts and
 * AddDefinition go down the tree together and turn nodes into Parts; on the way back up
 * GetDefinition looks for a definition with equal content and writes a new one only if there is
 * none. WriteParts sends objects into a CGeometryInput and stores the placements. Their kinds and
 * names are settled last, in NamePlacements, because a definition can still become a component
 * while nodes are being met.
 */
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
#include "formats/sketchport/Skp.h"
#include "formats/sketchport/SkpInheritanceManager.h"
#include "formats/sketchport/SkpMaterials.h"
#include "formats/sketchport/SkpReader.h"
#include "formats/sketchport/Texts.h"
#include "platform/skp/ModelFile.h"
#include "platform/skp/Picture.h"
#include "zortools/foundation/files/FileSystem.h"

namespace {

// The counterpart of ToMatrix in the reader: nine values by rows, then the shift from the last
// column, then 1 as the divisor.
skp::Transformation GetTransformation(const C4x4TMatrix<float>& m) {
    return {m[0][0], m[0][1], m[0][2], m[1][0], m[1][1], m[1][2], m[2][0],
            m[2][1], m[2][2], m[0][3], m[1][3], m[2][3], 1};
}

skp::Vector Transform(const C3DTPoint<float>& p, const skp::Transformation& t) {
    return {t[0] * p.x + t[1] * p.y + t[2] * p.z + t[9], t[3] * p.x + t[4] * p.y + t[5] * p.z + t[10],
            t[6] * p.x + t[7] * p.y + t[8] * p.z + t[11]};
}

/// The corners of one face, with their normals if it has some, and texture coordinates on the sides that have some.
struct Corners {
    std::vector<skp::Vector> positions, normals;
    std::vector<uint32_t> hiddenEdges; // the marks of the points, if those have some
    std::array<std::vector<skp::UV>, 2> uvs;

    // The triangle holds places among the corners, not numbers of points: {0, 2, 3} takes the
    // first, third and fourth corner. An empty list stays empty, so a missing channel still counts
    // as missing.
    Corners Pick(const CPolygonTriangulator::Triangle& triangle) const {
        Corners picked;
        for (const int i : triangle) {
            picked.positions.push_back(positions[i]);
            if (!normals.empty()) picked.normals.push_back(normals[i]);
            if (!hiddenEdges.empty()) picked.hiddenEdges.push_back(hiddenEdges[i]);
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

/// What a channel holds for the corners of a face; nothing where one is missing.
template <class Point, class Value, class Convert>
void GetValues(const CFaceList& faces, std::span<const Point> points, int face, size_t count,
               std::vector<Value>& values, const Convert& convert) {
    // The face list of a channel may be shorter than that of the mesh or disagree about the
    // corners; the face then gets no values. Values are appended, so the callers empty the list
    // first.
    if (face >= faces.GetSize() || !faces.IsValid(face) || faces.GetCorners(face).size() != count) return;
    for (const int corner : faces.GetCorners(face)) {
        if (size_t(corner) >= points.size()) return values.clear();
        values.push_back(convert(points[corner]));
    }
}

void GetUVs(const CUVWChannel* channel, int face, size_t count, std::vector<skp::UV>& uvs) {
    uvs.clear();
    if (channel)
        GetValues(*channel->GetUVWFaceList(), std::as_const(*channel->GetUVWPointList()).GetPoints(), face, count, uvs,
                  [](const CUVWPoint& point) {
                      // Here v is measured from the opposite edge, so 0.25 becomes 0.75.
                      return skp::UV{point.u, 1 - point.v};
                  });
}

void GetNormals(const CSpecNormalChannel* channel, int face, size_t count, std::vector<skp::Vector>& normals) {
    normals.clear();
    if (channel)
        GetValues(*channel->GetNormalFaceList(), std::as_const(*channel->GetNormalVectorList()).GetPoints(), face,
                  count, normals, [](const C3DTVector<float>& v) {
                      return skp::Vector{v.x, v.y, v.z};
                  });
}

/// The valid faces, by ascending material.
std::vector<int> GetFaceOrder(const CFaceList& faces) {
    std::vector<int> order;
    for (int face = 0; face < faces.GetSize(); face++)
        if (!faces.IsFaceFlagSet(face, FACE_INVALID)) order.push_back(face);
    // The sort is stable, so faces of one material keep their order: the materials 5, 2, 5, 2 give
    // the faces 1, 3, 0, 2.
    std::ranges::stable_sort(order, {}, [&](int face) { return faces.GetMaterials()[face]; });
    return order;
}

// Null when the picture can't be had, which GetTexture remembers. The bytes are copied because the
// view must not outlive file, which ends with this function.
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
    // The place of a unit in kShownUnits is taken as its value in skp::Unit, so both must keep the
    // same order. A unit that isn't listed leaves the default of the model.
    const auto* const unit = std::ranges::find(kShownUnits, m_scene.GetUnit());
    if (unit != std::end(kShownUnits)) m_model.unit = skp::Unit(unit - kShownUnits);
    Parts parts;
    // This walk already writes the definitions into m_model; only the content of the root is left
    // for WriteParts. Nothing is saved before SaveBytes.
    if (!AddParts(m_scene.GetRoot(), parts, 0)) return false;
    WriteParts(parts, m_model.entities);
    NamePlacements();
    m_warnings.Report();
    SaveBytes(fileName, skp::WriteModel(m_model).value()); // groups make a tree, whose depth is checked
    return true;
}

bool CSkpWriter::AddParts(const C3DSceneNode* parent, Parts& parts, int depth) {
    for (const C3DSceneNode* node = m_scene.GetChildNode(parent); node; node = m_scene.GetRightNode(node)) {
        ThrowIfCancelled();
        if (node->GetBaseObject() && node->GetBaseObject()->IsFlagSet(OBJECT_EMPTY)) continue;
        // These are only counted and the node goes on, since its children may hold shapes.
        if (node->GetObjectKindOf() & (OBJECT_CAMERA | OBJECT_LIGHT)) m_warnings.Count(TEXT_OBJECTS_NOT_WRITTEN);
        C4x4TMatrix<float> matrix;
        node->GetNodeLocalTM(0, matrix);
        Part part{node->GetGeomObject(), skp::kNone, {}, node->IsFlagSet(NODE_HIDDEN), GetTransformation(matrix)};
        // The first faces that are called like what stands around them are its own, and so are the first hidden ones;
        // so the reader names them. Other objects would grow together without a group for each.
        const auto isAlike = [&](const Part& other) {
            return other.object && other.object->GetKindOf() != OBJECT_CURVE && other.hidden == part.hidden;
        };
        // Under a node Wheel, one shown and one hidden mesh called Wheel become direct parts; a
        // second shown one gets a definition of its own. A mesh of the parent itself counts too,
        // as AddDefinition puts it into parts first.
        if (node->GetName() == (parent == m_scene.GetRoot() ? kNameOfModel : parent->GetName()) &&
            node->GetObjectKindOf() != OBJECT_GROUP && !m_scene.GetChildNode(node) && matrix.IsIdentity() &&
            (node->GetObjectKindOf() == OBJECT_CURVE || std::ranges::none_of(parts, isAlike))) {
            if (part.object) parts.push_back(std::move(part)); // what little the matrix does is done to the points
        } else if (!AddDefinition(*node, std::move(part), parts, depth)) {
            return false;
        }
    }
    return true;
}

bool CSkpWriter::AddDefinition(const C3DSceneNode& node, Part&& placement, Parts& parts, int depth) {
    if (depth >= skp::kDeepestNesting ||
        !std::ranges::all_of(placement.transformation, [](double v) { return skp::IsUsable(v); })) {
        m_log.AddLogInfo(IoLogInfo::error, FormatString(TEXT_GROUP_NOT_WRITTEN, node.GetName(), skp::kDeepestNesting));
        return false;
    }
    Parts content;
    if (placement.object) content.push_back({.object = placement.object, .hidden = placement.hidden});
    if (!AddParts(&node, content, depth + 1)) return false;
    // The definition itself is shown, since of two copies only one may be hidden.
    if (!content.empty())
        placement.hidden = std::ranges::all_of(content, &Part::hidden) || (placement.hidden && !placement.object);
    // A hidden node with a mesh and a shown child is itself shown, and only its mesh keeps the
    // mark. If all of its content is hidden, the placement takes over the mark and the content
    // loses it, so that the definition equals that of a shown copy.
    if (placement.hidden)
        for (Part& part : content) part.hidden = false;
    // What is called like its surroundings stands elsewhere among the nodes of each copy.
    std::ranges::stable_partition(content, [](const Part& part) { return part.object != nullptr; });
    // A null object is how WriteParts tells a placement, so this waits until the mesh has gone
    // into content.
    placement.object = nullptr;
    placement.name = node.GetName().Str();
    placement.definition = GetDefinition(node, std::move(content));
    parts.push_back(std::move(placement));
    return true;
}

/// The one with that content, which is written when it is met first.
skp::Index CSkpWriter::GetDefinition(const C3DSceneNode& node, Parts&& parts) {
    CString component;
    const bool isFromModel = node.GetCustomData().GetString(kComponentName, component);
    // Children are settled before their parents, so equal subtrees already carry equal definition
    // numbers, and comparing one level of parts is enough. Objects are compared by address, not by
    // their points. The parts are moved into the key, so only entry may be read afterwards.
    const auto [entry, isNew] =
        m_definitions.try_emplace({component.Str(), std::move(parts)}, skp::Index(m_model.definitions.size()));
    if (isNew) {
        // Take three nodes that share a mesh and don't come from a model: the first makes a
        // definition of kind GROUP, the second turns it into INSTANCE, and the third changes
        // nothing. A copy that does come from a model never causes that change.
        const bool isComponent = !component.IsEmpty();
        skp::Definition& definition = m_model.definitions.emplace_back();
        definition.name = isComponent ? component.Str() : isFromModel ? L"Group" : node.GetName().Str();
        definition.kind = isComponent ? skp::Placement::INSTANCE : skp::Placement::GROUP;
        WriteParts(entry->first.second, definition.entities);
    } else if (!isFromModel && !entry->first.second.empty()) {
        // A change to one copy reaches all, as it does where the scene comes from.
        m_model.definitions[entry->second].kind = skp::Placement::INSTANCE;
    }
    return entry->second;
}

void CSkpWriter::WriteParts(const Parts& parts, skp::Entities& entities) {
    skp::CGeometryInput input(m_model, entities);
    for (const Part& part : parts) {
        if (part.object) {
            WriteObject(part, input);
        } else {
            entities.placements.push_back(skp::Index(m_model.placements.size()));
            m_model.placements.push_back(
                {{.hidden = part.hidden}, {}, part.definition, part.transformation, part.name});
        }
    }
}

/// When it is known which definitions are components: an instance has a name only where it isn't called like that.
void CSkpWriter::NamePlacements() {
    std::map<std::wstring, const skp::Definition*> owners; // others of that name get a number
    // Of two definitions called Chair, the first owns the name, and its instances called Chair
    // lose theirs. An instance Chair of the second keeps its name, since that definition will be
    // called otherwise. Groups keep their names in either case.
    for (const skp::Definition& definition : m_model.definitions) owners.try_emplace(definition.name, &definition);
    for (skp::Placement& placement : m_model.placements) {
        const skp::Definition& definition = m_model.definitions[placement.definition];
        placement.kind = definition.kind;
        if (placement.kind == skp::Placement::INSTANCE && placement.name == definition.name &&
            owners[definition.name] == &definition)
            placement.name.clear();
    }
}

void CSkpWriter::WriteObject(const Part& part, skp::CGeometryInput& input) {
    const C3DGeomObject& object = *part.object;
    if (!object.GetPointList()) return;
    std::vector<skp::Vector> points;
    for (const C3DTPoint<float>& point : object.GetPointList()->GetPoints())
        points.push_back(Transform(point, part.transformation));
    // Paints hold channels of one object, so they go before the next one. A curve fills none, and
    // ReportLostChannels then counts all its texture coordinates.
    m_paints.clear();
    if (object.GetKindOf() == OBJECT_CURVE) {
        // A curve just skips its unusable points. For faces they have to stay, since corners are
        // numbers into this list; GetPositions turns down the faces that use them.
        std::erase_if(points, [](const skp::Vector& point) { return !skp::IsUsable(point); });
        if (!input.AddCurve(points, part.hidden)) m_warnings.Count(TEXT_SHAPES_NOT_WRITTEN);
    } else if (object.GetFaceList()) {
        WriteFaces(object, points, part.hidden, input);
    }
    ReportLostChannels(object);
}

/// Texture coordinates are stored only as the way in which a texture lies on its faces.
void CSkpWriter::ReportLostChannels(const C3DGeomObject& object) {
    for (const CChannel* channel : WalkChannels(object.GetChannels(), CHANNEL_UVW))
        if (std::ranges::none_of(m_paints, [&](const auto& paint) { return paint.second.channel == channel; }))
            m_warnings.Count(TEXT_UV_SETS_NOT_WRITTEN);
}

void CSkpWriter::WriteFaces(const C3DGeomObject& object, std::span<const skp::Vector> points, bool hidden,
                            skp::CGeometryInput& input) {
    using Input = skp::CGeometryInput;
    const C3DFaceList& faces = *object.GetFaceList();
    const CSpecNormalChannel* const normals = object.GetChannels()->GetSpecNormalChannel();
    const CDataChunk& pointData = object.GetPointList()->GetDataChunks();
    CPolygonTriangulator triangulator;
    Corners corners;
    for (const int face : GetFaceOrder(faces)) {
        ThrowIfCancelled();
        const std::span<const int> indices = faces.GetCorners(face);
        if (!GetPositions(indices, points, corners.positions)) {
            m_warnings.Count(TEXT_SHAPES_NOT_WRITTEN);
            continue;
        }
        // Both references lie in m_paints, a map whose entries stay in place when the second call
        // adds another.
        const Paint& front = GetSUMaterial(faces.GetMaterials()[face], object);
        const Paint& back = GetSUMaterial(faces.GetBackFaceMaterial(face), object);
        GetNormals(normals, face, indices.size(), corners.normals);
        corners.hiddenEdges.clear();
        for (const int point : indices)
            if (const void* mark = pointData.GetData(kHiddenEdges, uint32_t(point)))
                corners.hiddenEdges.push_back(*static_cast<const uint32_t*>(mark));
        GetUVs(front.channel, face, indices.size(), corners.uvs[skp::FRONT]);
        GetUVs(back.channel, face, indices.size(), corners.uvs[skp::BACK]);

        // One written part is enough for the face to count as written, but one unmapped part marks
        // the whole face. If a square is split and one triangle is refused while the other is
        // added unmapped, only the mapping is warned about, and once.
        bool isWritten = false, isMapped = true;
        const auto add = [&](const Corners& part) {
            const Input::Result result = input.AddFace(
                part.positions, {{{front.material, part.uvs[skp::FRONT]}, {back.material, part.uvs[skp::BACK]}}},
                hidden, part.normals, part.hiddenEdges);
            isWritten |= result == Input::ADDED || result == Input::ADDED_UNMAPPED;
            isMapped &= result != Input::ADDED_UNMAPPED;
            return result;
        };
        if (add(corners) == Input::MUST_BE_SPLIT)
            for (const auto& triangle : triangulator.Triangulate(indices, object.GetPointList()->GetPoints()))
                add(corners.Pick(triangle));
        if (!isWritten) m_warnings.Count(TEXT_SHAPES_NOT_WRITTEN);
        if (!isMapped) m_warnings.Count(TEXT_UVS_NOT_WRITTEN);
    }
}

const CSkpWriter::Paint& CSkpWriter::GetSUMaterial(unsigned id, const C3DGeomObject& object) {
    const auto [entry, isNew] = m_paints.try_emplace(id);
    Paint& paint = entry->second;
    // The source also stays null for an id met before in this object, so the stored paint is
    // returned at once. An id that the scene doesn't know keeps the default paint, without
    // material or channel.
    const C3DMaterial* source = isNew && id != 0 ? m_scene.GetMaterialByID(id) : nullptr; // 0: a face without one
    if (!source) return paint;
    // The material is made once for the whole model, while its channel is looked up for each
    // object, to which it belongs.
    const auto [material, isFirstUse] = m_materials.try_emplace(id, skp::kNone);
    if (isFirstUse) material->second = AddMaterial(MakeMaterial(*source));
    paint.material = material->second;
    if (m_model.materials[paint.material].texture) paint.channel = GetTextureChannel(object, source->GetDiffuseMaps());
    return paint;
}

/// Once, where the reader made one for each side.
skp::Index CSkpWriter::AddMaterial(skp::Material&& material) {
    // A new name gets the place that the material is about to take, so nothing may be added in
    // between. A different material of a known name is added too, but later ones are still
    // compared with the first.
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
    // The type follows what could be read: without its picture, a textured material stays a plain
    // colour.
    if (material.texture) {
        const std::optional<uint32_t> tinting = GetTinting(source);
        material.type = tinting ? skp::MATERIAL_TINTED_TEXTURE : skp::MATERIAL_TEXTURE;
        material.tinting = tinting.value_or(0);
    }
    return material;
}

std::optional<skp::Texture> CSkpWriter::GetTexture(const C3DMaterial& material, const CMaterialMap& map) {
    const CString& name = map.GetFileName();
    // Failures are kept as null, so a missing picture is looked for only once, though each
    // material that uses it gets to the warning below. The bytes are shared by file name, while
    // the name stored with them is worked out for each material.
    const auto [entry, isNew] = m_pictures.try_emplace(name.Str());
    if (isNew) entry->second = ReadPicture(map.GetBitmapPath(&m_scene));
    if (entry->second) return skp::Texture{entry->second, GetNameInFile(material, GetPlainName(name)).Str()};
    m_warnings.Add(TEXT_TEXTURE_NOT_WRITTEN, name);
    return {};
}
