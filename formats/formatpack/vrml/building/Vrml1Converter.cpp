/*
 * Builds scene objects from the parsed nodes of a VRML 1.0 document. A first pass over all nodes
 * reports fields whose content will be lost; then a converter walks the tree from its roots.
 * Property nodes go into a state as they are met, and a shape takes its points, hints, binding,
 * material, texture and transform from what is in force at that moment, so the order of visits
 * matters. Separators bring the state back when their children are done. Materials are gathered
 * when a shape needs them, and those that look alike are shared.
 */
#include "formats/formatpack/vrml/building/Vrml1Converter.h"

#include "3dzor/mesh/channels/Channel.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "formats/common/MeshBuilding.h"
#include "formats/formatpack/vrml/building/Vrml1State.h"
#include "formats/formatpack/vrml/building/VrmlMesh.h"
#include "formats/formatpack/vrml/syntax/VrmlClasses.h"

#include <cstdio>
#include <optional>

namespace {

using Nodes = std::span<const CVrmlNode* const>;
using Materials = std::vector<uint32_t>;

/// One of the materials of a Material node; what its lists lack stays as a new material has it.
struct Looks {
    using Color = std::optional<std::array<uint8_t, 3>>;

    Color ambient{}, diffuse{}, specular{};
    std::optional<float> shininess{}, transparency{};
    // Compared by address, which works because GetTextureName returns the same pointer for the
    // same name. Null means no texture.
    const CString* texture;
    unsigned textureFlags = 0;

    // Makes the whole set of looks a key of `m_materials`, so that equal materials are found
    // again.
    auto operator<=>(const Looks&) const = default;
};

/// One for each of the materials: of what reflects no light only its own is seen.
std::span<const float> GetSeenColors(const CVrmlNode& material) {
    const std::span diffuse = material.Get("diffuseColor").reals, emissive = material.Get("emissiveColor").reals;
    // An empty list counts as black too.
    const bool isBlack = std::ranges::all_of(diffuse, [](float value) { return value == 0; });
    // The emissive list is taken only if it is at least as long, or some materials would go
    // missing.
    return isBlack && emissive.size() >= diffuse.size() ? emissive : diffuse;
}

Looks GetLooks(const CVrmlNode& material, size_t index, const CString* texture) {
    const auto getColor = [&](std::string_view field) -> Looks::Color {
        const auto& reals = material.Get(field).reals;
        // An incomplete triple at the end is no colour: seven numbers give the indices 0 and 1.
        if (index >= reals.size() / 3) return {};
        const CRGBColor color = ToColor(&reals[3 * index]);
        return {{color.r, color.g, color.b}};
    };
    const auto getFactor = [&](std::string_view field) {
        const auto& reals = material.Get(field).reals;
        // The lists of one node may differ in length; a factor missing for this index stays unset.
        return index < reals.size() ? std::optional(reals[index]) : std::nullopt;
    };
    Looks looks{getColor("ambientColor"), getColor("diffuseColor"),  getColor("specularColor"),
                getFactor("shininess"),   getFactor("transparency"), texture};
    const Looks::Color black{{0, 0, 0}}, emissive = getColor("emissiveColor");
    // Compared after rounding to bytes, so a nearly black colour counts as black. A missing
    // ambient colour stays missing, while a missing diffuse one is replaced below.
    if (emissive && looks.ambient == black) looks.ambient = emissive;
    if (emissive && (!looks.diffuse || looks.diffuse == black)) looks.diffuse = emissive;
    return looks;
}

// Negative and too large indices both yield `otherwise`, so callers can pass on what a file says
// unchecked.
uint32_t GetMaterial(const Materials& materials, int64_t index, uint32_t otherwise) {
    return index >= 0 && size_t(index) < materials.size() ? materials[size_t(index)] : otherwise;
}

// The -1 for a missing entry makes GetMaterial fall back as well.
int32_t GetIndex(std::span<const int32_t> indices, size_t place) {
    return place < indices.size() ? indices[place] : -1;
}

/// Whether any of the values differs from those that are in force without them.
bool SaysMore(const auto& values, const auto& initial) {
    // The initial value is repeated over a longer list: against an initial {0}, the values {0, 0,
    // 0} say nothing more, but {0, 0, 1} do. An empty list never does.
    for (size_t i = 0; i < values.size(); i++)
        if (initial.empty() || values[i] != initial[i % initial.size()]) return true;
    return false;
}

/// Notes each field that says something which will not be written again.
void PassOverFields(const CVrmlNode& node, CVrmlScene& scene) {
    // Each name has a blank on both sides, and the search below includes them, so "scale" would
    // not be found within "scaleFactor". A name added here needs both blanks.
    constexpr std::string_view kKept =
        " ambientColor bottomRadius center coordIndex creaseAngle depth diffuseColor faceType filename height "
        "image matrix materialIndex normalIndex parts point radius rotation scaleFactor scaleOrientation shininess "
        "specularColor translation textureCoordIndex transparency value width wrapS wrapT ";
    static const std::set<std::string_view> kAsWritten{"PHONG", kVrmlMark}; // light acts on what we write
    // Where the file broke off, a node has no class. Some are told as a whole; an anchor needs something to click on.
    if (!node.nodeClass || !node.nodeClass->isBuiltIn || (node.Is("WWWAnchor") && node.children.empty()) ||
        node.IsOneOf({"AsciiText", "BaseColor", "DirectionalLight", "FontStyle", "LOD", "Normal", "OrthographicCamera",
                      "PerspectiveCamera", "PointLight", "PointSet", "SpotLight", "Switch", "WWWInline"}))
        return;
    for (const auto& [name, field] : node.nodeClass->fields) {
        const CVrmlValue &value = node.Get(field), &initial = field.initial;
        if (kKept.find(' ' + name + ' ') != kKept.npos ||
            (!value.strings.empty() && kAsWritten.contains(value.strings.front())))
            continue;
        // Fields left at their defaults are not worth a word to the user.
        if (SaysMore(value.reals, initial.reals) || SaysMore(value.integers, initial.integers) ||
            SaysMore(value.strings, initial.strings))
            scene.PassOver(node, name);
    }
}

// Walks the tree once, with `m_state` following along; the caches of materials and texture names
// last for the whole document.
class CConverter {
public:
    explicit CConverter(CVrmlScene& scene) : m_scene(scene) {}

    // A null `group` stands for the top of the scene.
    void VisitAll(Nodes nodes, C3DSceneNode* group) {
        for (const CVrmlNode* node : nodes) Visit(*node, group);
    }

private:
    void Visit(const CVrmlNode& node, C3DSceneNode* group);
    void VisitSeparator(const CVrmlNode& node, C3DSceneNode* group);
    /// Not a part of Visit, or each nested node would need its stack.
    [[gnu::noinline]] void ConvertShape(const CVrmlNode& shape, C3DSceneNode* group);
    void ConvertIndexedFaceSet(const CVrmlNode& shape, C3DSceneNode* group);
    void ConvertIndexedLineSet(const CVrmlNode& shape, C3DSceneNode* group);
    void BindMaterials(CVrmlMesh& mesh, const CVrmlNode& shape);
    /// Gives corners the colours of the Material in force, and faces a white one. False when all colours are the same.
    bool BindColors(CVrmlMesh& mesh, const CVrmlNode& shape, bool isIndexed);
    void AddTextureCoordinates(CVrmlMesh& mesh, const CVrmlNode& shape);
    /// Without a name it is called after the nearest separator that has one.
    void AddShape(C3DSceneNode* group, C3DBaseObject* object, std::string_view name);

    /// Of the Material and Texture2 in force; at least the first `count`, if there are so many.
    const Materials& CollectMaterials(size_t count = SIZE_MAX);
    /// Null for none; the same for the same name.
    const CString* GetTextureName();
    uint32_t AddMaterial(Looks looks, std::string_view name);

    // Empty both without a node and with a node that lists no points; who must tell these apart
    // asks the state itself.
    std::span<const float> GetPoints(CVrml1State::Stack stack) const {
        const CVrmlNode* node = m_state.GetTop(stack);
        return node ? std::span(node->Get("point").reals) : std::span<const float>();
    }
    /// Empty without such a node.
    std::string_view GetString(CVrml1State::Stack stack, std::string_view field) const {
        const CVrmlNode* node = m_state.GetTop(stack);
        // The field must hold at least one string, as front() is called without a check.
        return node ? node->Get(field).strings.front() : std::string_view();
    }

    CVrmlScene& m_scene;
    CVrml1State m_state;
    // By the Material and Texture2 nodes in force, either of which may be null. A list may be
    // incomplete, as CollectMaterials fills it only as far as asked.
    std::map<std::pair<const CVrmlNode*, const CVrmlNode*>, Materials> m_materialsOfNodes;
    std::map<Looks, uint32_t> m_materials;
    // A set leaves its elements where they are when it grows, so the pointers given out stay
    // valid.
    std::set<CString> m_textureNames;
    const unsigned m_channel = CChannel::CreateID(); // of all texture coordinates, as meshes share materials
    // It is enough that the variable exists; its value is not looked at.
    const bool m_isTraced = getenv("OMBREVAX_VRML_TRACE") != nullptr;
    int m_depth = 0;
};

void CConverter::Visit(const CVrmlNode& node, C3DSceneNode* group) {
    constexpr int32_t kAllChildren = -3;
    const CVrmlLevel level(m_depth);
    // Children are pointers, and a node may be reached more than once, so visits are counted
    // rather than nodes.
    m_scene.SpendVisit();
    if (!node.nodeClass->isBuiltIn || node.Is("WWWInline")) {
        m_scene.LeaveOut(node);
    } else if (node.IsOneOf({"Separator", "TransformSeparator", "WWWAnchor"})) {
        VisitSeparator(node, group);
    } else if (node.IsOneOf({"Group", "LOD", "Switch"})) {
        // Of the levels of detail the first is taken. A Switch names its child, with -3 for all of
        // them; a negative number other than that, or one beyond the last child, shows nothing.
        const int32_t which = node.Is("Group") ? kAllChildren : node.Is("LOD") ? 0 : node.Get("whichChild").integers[0];
        // Nothing is restored afterwards: unlike with a Separator, what the children of a Group
        // put in force goes on for its later siblings.
        if (which == kAllChildren) VisitAll(node.children, group);
        if (which >= 0 && size_t(which) < node.children.size()) Visit(*node.children[size_t(which)], group);
        // Told whenever one choice was made among several: with whichChild 1 and three children,
        // two stay unseen.
        if (which != kAllChildren && node.children.size() > 1) m_scene.PassOver(node);
    } else if (m_state.Add(node)) {
        // Add has already put the node in force, and its result tells that it was a property. What
        // it turns down, Info aside, is taken for a shape.
        if (node.IsOneOf({"BaseColor", "Normal"})) m_scene.LeaveOut(node);
        if (node.IsOneOf({"DirectionalLight", "PointLight", "SpotLight", "OrthographicCamera", "PerspectiveCamera"}))
            m_scene.PassOver(node);
    } else if (!node.Is("Info")) {
        ConvertShape(node, group);
    }
}

void CConverter::VisitSeparator(const CVrmlNode& node, C3DSceneNode* group) {
    const bool isForTransforms = m_state.Add(node);
    // Taken before the children are visited, so that what they put in force ends with them.
    const CVrml1State::Level before = m_state.GetLevel();
    m_scene.PassOverName(node.name);
    // Only a Separator becomes a group in the scene; the children of the other kinds join the
    // group around them.
    if (node.Is("Separator")) group = m_scene.AddNode(group, new C3DGroup, FromNarrowText(node.name));
    VisitAll(node.children, group);
    // After a node that Add accepted, only transforms go back, and materials or points set inside
    // it remain in force.
    isForTransforms ? m_state.RestoreTransforms(before) : m_state.Restore(before);
}

void CConverter::ConvertShape(const CVrmlNode& shape, C3DSceneNode* group) {
    if (shape.Is("IndexedFaceSet")) {
        ConvertIndexedFaceSet(shape, group);
    } else if (shape.Is("IndexedLineSet")) {
        ConvertIndexedLineSet(shape, group);
    } else if (shape.IsOneOf({"AsciiText", "PointSet"})) {
        m_scene.LeaveOut(shape);
    } else {
        const auto get = [&](std::string_view field) { return std::span(shape.Get(field).reals); };
        const std::vector<std::string>& parts = shape.Get("parts").strings;
        // Only cones and cylinders can leave out parts; for other shapes all are shown.
        const auto isShown = [&](std::string_view part) {
            return !shape.IsOneOf({"Cone", "Cylinder"}) || std::ranges::count(parts, part) ||
                   std::ranges::count(parts, "ALL");
        };
        const std::string_view binding = GetString(CVrml1State::MATERIAL_BINDING, "value");
        // The parts of a cube are its faces, so both bindings mean the same there.
        const bool isPerPart = binding.starts_with("PER_PART") || (shape.Is("Cube") && binding.starts_with("PER_FACE"));
        const Materials& all = CollectMaterials();
        const uint32_t first = GetMaterial(all, 0, 0);
        // Without a binding by part, or without materials, the primitive gets a single id, which
        // is 0 when the list is empty. The span points to the local `first` and lasts only for the
        // call below.
        const std::span materials = isPerPart && !all.empty() ? std::span(all) : std::span(&first, 1);
        AddShape(group,
                 m_scene.CreatePrimitive(shape, get, {isShown("SIDES"), isShown("TOP"), isShown("BOTTOM")}, materials),
                 shape.name);
    }
    if (!m_isTraced) return;
    const std::string rule(62, '-');
    std::puts(rule.c_str());
    m_state.Print();
    std::puts(rule.c_str());
}

void CConverter::AddShape(C3DSceneNode* group, C3DBaseObject* object, std::string_view name) {
    const C3DSceneNode* named = group;
    // Climbs through unnamed groups until one has a name or the top is passed. Each step is
    // counted, since many shapes deep in the tree would make this costly.
    for (; name.empty() && named && named->GetName().IsEmpty(); named = m_scene.Get().GetParent(named))
        m_scene.SpendVisit();
    // Groups get no matrix in VisitSeparator, so the whole transform in force goes to the node of
    // the shape.
    m_scene.SetMatrix(*m_scene.AddNode(group, object, name.empty() && named ? named->GetName() : FromNarrowText(name)),
                      m_state.GetMatrix());
}

void CConverter::ConvertIndexedFaceSet(const CVrmlNode& shape, C3DSceneNode* group) {
    const std::string_view ordering = GetString(CVrml1State::SHAPE_HINTS, "vertexOrdering");
    CVrmlMesh mesh(m_scene, shape.Get("coordIndex").integers, GetPoints(CVrml1State::COORDINATES),
                   ordering == "CLOCKWISE");
    if (mesh.IsEmpty()) return;
    // Both "CLOCKWISE" and "COUNTERCLOCKWISE" end this way. Unknown ordering, or no hints at all,
    // leaves the front side open, so both sides are shown.
    mesh.GetObject().SetFaceMode(ordering.ends_with("CLOCKWISE") ? FACE_MODE_DEFAULT : FACE_MODE_TWO_SIDED);
    constexpr float kUsualAngle = 0.5f; // without the node the same as with an empty one
    const CVrmlNode* hints = m_state.GetTop(CVrml1State::SHAPE_HINTS);
    mesh.GetObject().SetSmoothAngle(hints ? hints->Get("creaseAngle").reals[0] : kUsualAngle);
    // Must come before the texture coordinates, which go through the materials of the mesh to set
    // their channel.
    BindMaterials(mesh, shape);
    AddTextureCoordinates(mesh, shape);
    // Detach hands the object over to the scene; until then it belongs to `mesh`.
    AddShape(group, mesh.Detach(), shape.name);
}

void CConverter::BindMaterials(CVrmlMesh& mesh, const CVrmlNode& shape) {
    const std::string_view binding = GetString(CVrml1State::MATERIAL_BINDING, "value");
    const bool isPerFace = binding.starts_with("PER_FACE") || binding.starts_with("PER_PART");
    const bool isIndexed = binding.ends_with("_INDEXED");
    // When the colours turn out to be all the same, no vertex colours are needed, and the first
    // material below does for all faces.
    if (binding.starts_with("PER_VERTEX") && BindColors(mesh, shape, isIndexed)) return;
    // One material is enough for the whole mesh, so a long list is not converted in vain.
    const Materials& materials = CollectMaterials(isPerFace ? SIZE_MAX : 1);
    const uint32_t first = GetMaterial(materials, 0, 0);
    const std::span indices = shape.Get("materialIndex").integers;
    mesh.SetMaterials([&](size_t face) {
        // With the indices 2, 0 and three materials, face 0 gets the third and face 1 the first;
        // face 2 has no index and falls back to the first.
        return isPerFace ? GetMaterial(materials, isIndexed ? GetIndex(indices, face) : int64_t(face), first) : first;
    });
}

bool CConverter::BindColors(CVrmlMesh& mesh, const CVrmlNode& shape, bool isIndexed) {
    const CVrmlNode* material = m_state.GetTop(CVrml1State::MATERIAL);
    if (!material) return false;
    const std::span<const float> colors = GetSeenColors(*material);
    // Compares the list with itself shifted by one colour, which holds only if all colours are
    // equal. The minimum keeps the start within a list of fewer than three numbers; an empty list
    // counts as equal.
    if (std::equal(colors.begin() + std::min<ptrdiff_t>(3, colors.end() - colors.begin()), colors.end(),
                   colors.begin()))
        return false;
    Looks looks = GetLooks(*material, 0, GetTextureName());
    // The vertices bring the colour, so the material under them must not tint it. Its other looks
    // come from the first entry of the node.
    looks.diffuse = {{255, 255, 255}};
    const uint32_t white = AddMaterial(looks, material->name);
    mesh.SetMaterials([white](size_t) { return white; });

    const CVrmlMesh::Indices points = shape.Get("coordIndex").integers;
    const CVrmlMesh::Indices own = shape.Get("materialIndex").integers;
    std::vector<int32_t> inOrder;
    if (!isIndexed) {
        m_scene.Spend(points.size() * sizeof(int32_t));
        // Without indices each corner takes the next colour, and the ends of faces are kept: 4, 7,
        // 2, -1, 7, 2, 5, -1 becomes 0, 1, 2, -1, 3, 4, 5, -1.
        for (int32_t next = 0; const int32_t point : points) inOrder.push_back(point == kEndOfIndices ? point : next++);
    }
    // The shape's own indices count only if they match the corners one to one; otherwise the
    // colours follow the points.
    mesh.AddColors(!isIndexed                    ? CVrmlMesh::Indices(inOrder)
                   : own.size() == points.size() ? own
                                                 : points,
                   colors, false);
    return true;
}

void CConverter::AddTextureCoordinates(CVrmlMesh& mesh, const CVrmlNode& shape) {
    const std::span values = GetPoints(CVrml1State::TEXTURE_COORDINATES);
    const std::span indices = shape.Get("textureCoordIndex").integers;
    if (!m_state.GetTop(CVrml1State::TEXTURE_COORDINATES)) {
        // Without coordinates of its own a shape needs default ones only if there is a texture to
        // lay on it.
        if (!GetTextureName()) return;
        mesh.AddDefaultTextureCoordinates(m_channel, m_state.GetTextureMatrix());
    } else {
        // A node without points says that no texture coordinates are wanted; our own writer
        // cancels earlier ones this way.
        if (values.empty()) return;
        // Corners and texture indices are paired by place, so lists of different length cannot be
        // matched.
        if (indices.size() != shape.Get("coordIndex").integers.size())
            return m_scene.Warn(VRML_VALUES_LEFT_OUT, "TextureCoordinate");
        if (!mesh.AddTextureCoordinates(indices, values, m_channel, m_state.GetTextureMatrix())) return;
    }
    mesh.GetObject().SetGlobalUVWChannel(m_channel);
    // A texture is created with a new channel id and must be pointed at the one the coordinates
    // use. Id 0 is skipped, as it stands for no material of the document.
    for (const auto& [id, faceCount] : *mesh.GetObject().GetMaterialsHashMap())
        if (CMaterialMap* map = id == 0 ? nullptr : m_scene.Get().GetMaterialByID(id)->GetDiffuseMaps())
            map->SetChannelID(m_channel);
}

void CConverter::ConvertIndexedLineSet(const CVrmlNode& shape, C3DSceneNode* group) {
    const std::span points = GetPoints(CVrml1State::COORDINATES);
    if (points.empty()) return m_scene.Warn(VRML_BAD_INDICES);
    const Materials& materials = CollectMaterials();
    std::span rest = shape.Get("coordIndex").integers;
    m_scene.Spend(rest.size() * sizeof(C3DTPoint<float>));
    // Carried from line to line: with a materialIndex of just 1, the first line gets the second
    // material and all later ones keep it.
    uint32_t material = 0;
    for (size_t line = 0; !rest.empty(); line++) {
        const std::span indices(rest.begin(), std::ranges::find(rest, kEndOfIndices));
        // The last line may lack its end mark, and then there is nothing behind it to skip: three
        // indices left give min(4, 3).
        rest = rest.subspan(std::min(indices.size() + 1, rest.size()));
        material = GetMaterial(materials, GetIndex(shape.Get("materialIndex").integers, line), material);
        if (!AreVrmlIndicesBelow(indices, points.size() / 3)) {
            m_scene.Warn(VRML_BAD_INDICES);
            // Only this line is dropped; `rest` and `material` have already moved on for the next.
            continue;
        }
        const auto getPoint = [&](size_t i) {
            return C3DTPoint<float>(points[3 * i], points[3 * i + 1], points[3 * i + 2]);
        };
        // The empty name makes AddShape look for that of a separator.
        AddShape(group, MakeCurve(MakePointList(indices, getPoint), material), {});
    }
}

// Extends the list by what is still missing. Asked for one and later for all of four colours, it
// adds the first and then the other three.
const Materials& CConverter::CollectMaterials(size_t count) {
    const CVrmlNode* node = m_state.GetTop(CVrml1State::MATERIAL);
    Materials& materials = m_materialsOfNodes[{node, m_state.GetTop(CVrml1State::TEXTURE)}];
    // There are as many materials as seen colours, so asking for SIZE_MAX means all. Without a
    // Material node there can be one at most.
    count = std::min(count, node ? GetSeenColors(*node).size() / 3 : 1);
    if (materials.size() >= count) return materials;
    const CString* texture = GetTextureName();
    // With neither a Material nor a texture the list stays empty, and callers end up with the id
    // 0.
    if (!node && texture) materials.push_back(AddMaterial({.texture = texture}, {})); // to carry it
    for (size_t i = materials.size(); node && i < count; i++)
        materials.push_back(AddMaterial(GetLooks(*node, i, texture), node->name));
    return materials;
}

const CString* CConverter::GetTextureName() {
    const CVrmlNode* texture = m_state.GetTop(CVrml1State::TEXTURE);
    const std::string_view name = GetString(CVrml1State::TEXTURE, "filename");
    m_scene.Spend(name.size());
    if (!name.empty()) return &*m_textureNames.insert(FromNarrowText(name)).first;
    // A width above zero means that the image is given in the node itself; it is reported and not
    // loaded.
    if (texture && texture->Get("image").integers[0] > 0) m_scene.Warn(VRML_EMBEDDED_IMAGE);
    return nullptr;
}

uint32_t CConverter::AddMaterial(Looks looks, std::string_view name) {
    m_scene.SpendVisit();
    // Set before the lookup, so that the same texture clamped and repeated makes two materials.
    if (looks.texture && GetString(CVrml1State::TEXTURE, "wrapS") == "CLAMP") looks.textureFlags |= MAP_NO_TILING_U;
    if (looks.texture && GetString(CVrml1State::TEXTURE, "wrapT") == "CLAMP") looks.textureFlags |= MAP_NO_TILING_V;
    // Enters a preliminary id for new looks; the last line puts in the real one.
    const auto [entry, isNew] = m_materials.try_emplace(looks);
    if (!isNew) {
        // The material found keeps its own name, so this one is reported as passed over.
        m_scene.PassOverName(name);
        return entry->second;
    }
    C3DMaterial& material = m_scene.AddMaterial(name);
    material.SetAmbientFactor(0, 0.2f);
    if (looks.ambient) material.SetAmbientColor(0, {looks.ambient->data(), 3});
    if (looks.diffuse) material.SetDiffuseColor(0, {looks.diffuse->data(), 3});
    if (looks.specular) material.SetSpecularColor(0, {looks.specular->data(), 3});
    if (looks.shininess) material.SetSpecularFactor(0, *looks.shininess);
    if (looks.transparency) material.SetTransparencyFactor(0, *looks.transparency);
    if (looks.texture) m_scene.AddTexture(material, *looks.texture, CChannel::kNewID)->SetFlag(looks.textureFlags);
    return entry->second = material.GetMaterialID();
}

}

void ConvertVrml1(const CVrmlDocument& document, CVrmlScene& scene) {
    // Goes by nodes, not by visits: each is checked once, even if it is used in several places or
    // not reached from the roots.
    for (const CVrmlNode& node : document.nodes) PassOverFields(node, scene);
    CConverter(scene).VisitAll(document.roots, nullptr);
}
