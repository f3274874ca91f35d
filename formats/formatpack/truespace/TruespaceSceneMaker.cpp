/*
 * Builds the scene from the chunks that the readers hand over one by one. Nodes are remembered by
 * chunk id together with the inverse of their place, so that later chunks can hang below them; a
 * parent that is not known yet counts as none. Faces carry the material numbers of the file until
 * AssignMaterials, called after the last chunk, exchanges them for ids of the scene.
 */
#include "formats/formatpack/truespace/TruespaceSceneMaker.h"

#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/scene/Texts.h"
#include "3dzor/scene/io/FileGaps.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/tree/Scene.h"
#include "formats/common/MeshBuilding.h"
#include "platform/core/Numbers.h"
#include "zortools/foundation/files/IoFile.h"
#include "zortools/foundation/text/UserTexts.h"

#include <algorithm>
#include <numbers>

namespace truespace {

constexpr unsigned kTextureChannel = 1; // of all objects, so that all materials find it

// Registers the root under the chunk's id, so objects that name the scene chunk as their parent
// land at the top level.
void CSceneMaker::AddScene(const Chunk& chunk) {
    m_nodes[chunk.id] = {m_scene.GetRoot(), C4x4TMatrix<float>(), true, 0};
}

void CSceneMaker::AddGroup(const Chunk& chunk, const Place& place) { AddNode(chunk, place, new C3DGroup); }

void CSceneMaker::AddNode(const Chunk& chunk, const Place& place, C3DBaseObject* object) {
    // Nothing moves when a node hangs below the scene instead of its parent. Below one that squeezes everything flat,
    // no matrix could hold its place, and the time it takes to find places grows with the depth.
    constexpr int kDeepest = 100;
    const auto found = chunk.parent ? m_nodes.find(chunk.parent) : m_nodes.end();
    const bool hasParent = found != m_nodes.end() && found->second.hasInverse && found->second.depth < kDeepest;
    // The default Node stands for no parent: its null node puts the object below the scene, and
    // its depth is 0.
    const Node parent = hasParent ? found->second : Node();
    C3DSceneNode* node = AddNamedNode(m_scene, parent.node, object, m_file.GetTextFile().Decode(place.name));
    // The file places objects in the scene, but the key is relative to the parent. With the parent
    // moved to x = 10 and the child to x = 12, the key holds 2.
    node->AddKey(0, C3DMatrixKey(parent.inverse * place.matrix));
    Node& entry = m_nodes[chunk.id];
    entry.node = node;
    entry.hasInverse = place.matrix.GetInverse(entry.inverse);
    // A node at depth 100 takes no children; those that name it go below the scene and count from
    // 1 again.
    entry.depth = parent.depth + 1;
}

// A shape without points gets no node, so its children go below the scene as well. Points without
// faces become a curve.
void CSceneMaker::AddShape(const Chunk& chunk, const Shape& shape) {
    if (shape.points.empty()) return;
    C3DPointList* points = MakePointList(shape.points);
    if (shape.sizes.empty()) return AddNode(chunk, shape.place, MakeCurve(points));

    // Used for points and texture coordinates alike: both lists need the same sizes and the same
    // flip, or their corners would no longer match.
    const auto setFaces = [&shape](CFaceList& faces, const std::vector<int>& corners) {
        SetFaces(faces, shape.sizes, corners);
        faces.FlipNormals(); // seen from outside, the corners run the other way round
    };
    auto* faces = new C3DFaceList;
    auto* object = new C3DObject(points, faces, nullptr);
    setFaces(*faces, shape.corners);
    std::ranges::copy(shape.materials, faces->GetMaterials().begin());
    // The point compared has v = 1 because v was already turned round on reading.
    if (!shape.textures.empty() && shape.textures != std::vector{CUVWPoint(0, 1, 0)}) { // (0, 0) alone stands for none
        auto* channel = new CUVWChannel(kTextureChannel);
        SetValues(*channel->GetUVWPointList(), shape.textures);
        setFaces(*channel->GetUVWFaceList(), shape.textureCorners);
        object->AddChannel(channel);
        object->SetGlobalUVWChannel(kTextureChannel);
    }
    m_meshes.emplace_back(chunk.id, faces);
    AddNode(chunk, shape.place, object);
}

void CSceneMaker::AddMaterial(const Chunk& chunk, const Looks& looks) {
    C3DMaterial material;
    material.SetName(FormatString(L"Mat %d", looks.number));
    if (looks.facet == 'f') material.SetSmoothAngle(0, 0);
    if (looks.facet == 'a' || looks.facet == 's')
        material.SetSmoothAngle(0, static_cast<float>(looks.degrees * std::numbers::pi / 180));
    material.SetDiffuseColor(0, CRGBColor{ToColorByte(looks.red), ToColorByte(looks.green), ToColorByte(looks.blue)});
    material.SetTransparencyFactor(0, 1 - looks.opacity);
    material.SetAmbientFactor(0, looks.ambient);
    const uint8_t specular = ToColorByte(looks.specular);
    material.SetSpecularColor(0, CRGBColor{specular, specular, specular});
    material.SetSpecularFactor(0, looks.shininess);
    if (CMaterialMap* map = material.AddMaterialMap(m_file.GetTextFile().Decode(looks.texture), kTextureChannel,
                                                    MAP_DIFFUSE, PROJECTION_UV)) {
        if (looks.repeats.x != 1 || looks.repeats.y != 1) map->SetScale(0, looks.repeats);
        // With v turned round, 1 - ((1 - v) * repeats + offset) equals v * repeats + (1 - repeats
        // - offset). Two repeats and an offset of 0.25 thus give -1.25.
        const float down = 1 - looks.repeats.y - looks.offset.y; // v points up in the file
        if (looks.offset.x != 0 || down != 0) map->SetTranslation(0, {looks.offset.x, down, 0});
    }
    std::string key(looks.texture); // objects that look alike share a material
    const auto add = [&key](auto... values) { (AppendNumber(key += ' ', values), ...); };
    const CRGBColor diffuse = material.GetDiffuseColor();
    // Colours enter as bytes, so those that round to the same byte count as equal. The number is
    // part of the key because the name is made from it.
    add(looks.number, int(looks.facet), looks.degrees, int(diffuse.r), int(diffuse.g), int(diffuse.b), int(specular));
    add(looks.opacity, looks.ambient, looks.shininess, looks.offset.x, looks.offset.y, looks.repeats.x,
        looks.repeats.y);
    const auto [known, isNew] = m_knownMaterials.try_emplace(key);
    if (isNew) {
        known->second = m_scene.CreateNewMaterial();
        *known->second = material;
    }
    // The parent of a material's chunk is the object that uses it, and numbers count within that
    // object.
    m_materials[{chunk.parent, looks.number}] = known->second->GetMaterialID();
}

void CSceneMaker::PassOver(const Chunk& chunk) {
    constexpr struct {
        const char* type;
        unsigned text; // 0: of no matter
    } kTypes[] = {
        {"BITM", 0},
        {"OLAY", 0},
        {"OBRQ", 0},
        {"PHAN", 0},
        {"END ", 0},
        {"UNIT", TEXT_UNIT},
        {"SHBX", TEXT_SHADERS},
        {"CHAN", TEXT_ANIMATIONS},
        {"LGHT", TEXT_LIGHTS},
        {"CAME", TEXT_LIGHTS},
    };
    // A type missing from the table is noted by its own four letters. The set keeps one entry per
    // text, so many lights are noted once.
    const auto* known = std::ranges::find_if(kTypes, [&](const auto& entry) { return chunk.type == entry.type; });
    if (known == std::end(kTypes))
        m_leftOut.insert(FromNarrowText(chunk.type.Str()));
    else if (known->text)
        m_leftOut.insert(LoadStringW(known->text));
}

// Must run just once: a second call would take the ids it stored for numbers of the file. Numbers
// without a material become 0.
void CSceneMaker::AssignMaterials() {
    NoteLeftOut(m_scene, m_leftOut);
    for (const auto& [chunk, faces] : m_meshes)
        for (uint32_t& material : faces->GetMaterials())
            material = GetValueOr(m_materials, std::pair(chunk, static_cast<int>(material)), 0);
}

}
