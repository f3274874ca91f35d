#include "platform/blocks/BlockReader.h"
#include "platform/core/Lookup.h"
#include "platform/core/Numbers.h"
#include "platform/dotxsi/XsiFile.h"
#include "platform/dotxsi/XsiMeshRead.h"

#include <numbers>
#include <unordered_map>

namespace {

constexpr size_t kHeaderSize = 16; // "xsi ", version, form, bits of a float

/// What the user would miss.
bool IsWorthTelling(const BlockHead& head) {
    constexpr std::string_view kTypes[] = {"SI_NurbsSurface", "SI_NurbsCurve",   "XSI_SurfaceMesh",
                                           "XSI_CurveList",   "SI_PatchSurface", "SI_Instance",
                                           "SI_EnvelopeList", "SI_FCurve",       "XSI_FCurve"};
    return std::ranges::any_of(kTypes, [&](std::string_view type) { return head.Is(type); });
}

/// What is read elsewhere, or says nothing of the scene.
bool IsWithoutLoss(const BlockHead& head) {
    constexpr std::string_view kTypes[] = {
        "",         "SI_Model", "SI_FileInfo",         "SI_Scene",    "SI_MaterialLibrary", "XSI_ImageLibrary",
        "SI_Angle", "SI_Null",  "SI_CoordinateSystem", "SI_Ambience", "SI_Material",        "SI_GlobalMaterial"};
    return std::ranges::any_of(kTypes, [&](std::string_view type) { return head.Is(type); });
}

using MaterialNumber = std::optional<size_t>;

class CSceneReader {
public:
    explicit CSceneReader(CBlockScanner& scanner) : m_in(scanner) {}

    XsiScene Read();

private:
    /// SI_GlobalMaterial.
    struct ModelMaterial {
        std::string_view name;
        bool isInherited = false;
    };

    void ReadSceneBlock(const BlockHead& head);
    void ReadFileInfo();
    void ReadImageLibrary();
    void ReadMaterial(const BlockHead& head);
    XsiPlainMaterial ReadPlainMaterial();
    XsiShaderMaterial ReadShaderMaterial();
    XsiShader ReadShader();
    XsiModel ReadModel(const BlockHead& head);
    XsiTransform ReadTransform(bool isOlder);

    /// Does what needs the whole file.
    void Complete(XsiModel& model, MaterialNumber inherited, size_t& number);
    MaterialNumber FindMaterial(std::string_view name) const;

    CBlockReader m_in;
    XsiScene m_scene;
    bool m_hasRadians = false;
    std::vector<ModelMaterial> m_modelMaterials;                    // parents before their children
    std::unordered_map<std::string_view, size_t> m_materialNumbers; // the first of each name
};

XsiScene CSceneReader::Read() {
    m_in.ForEachChild([&](const BlockHead& head) {
        if (head.Is("SI_Model")) m_scene.models.push_back(ReadModel(head));
        if (head.Is("SI_FileInfo")) ReadFileInfo();
        if (head.Is("SI_Angle")) m_hasRadians = m_in.HasNumber() && m_in.Number() == 1;
        ReadSceneBlock(head);
    });
    for (size_t i = 0; i < m_scene.materials.size(); i++) m_materialNumbers.emplace(m_scene.materials[i].name, i);
    size_t number = 0;
    for (XsiModel& model : m_scene.models) Complete(model, {}, number);
    return std::move(m_scene);
}

/// These may stand in models as well.
void CSceneReader::ReadSceneBlock(const BlockHead& head) {
    if (head.Is("SI_MaterialLibrary")) m_in.ForEachChild([&](const BlockHead& material) { ReadMaterial(material); });
    if (head.Is("XSI_ImageLibrary")) ReadImageLibrary();
    if (IsWorthTelling(head))
        m_scene.leftOut.emplace(head.type);
    else if (!IsWithoutLoss(head))
        m_scene.skipped.emplace(head.type);
    ReadMaterial(head);
}

void CSceneReader::ReadFileInfo() {
    for (int i = 0; i < 3 && m_in.HasString(); i++) m_in.String(); // project, user, date
    if (m_in.HasString()) m_scene.originator = m_in.String();
}

void CSceneReader::ReadImageLibrary() {
    m_in.ForEachChild([&](const BlockHead& head) {
        if (head.Is("XSI_Image") && m_in.HasString()) m_scene.images.emplace(head.name, m_in.String());
    });
}

void CSceneReader::ReadMaterial(const BlockHead& head) {
    XsiMaterial material;
    material.name = head.name;
    if (head.Is("SI_Material"))
        material.plain = ReadPlainMaterial();
    else if (head.Is("XSI_Material"))
        material.network = ReadShaderMaterial(), m_scene.skipped.insert("XSI_Shader");
    else
        return;
    m_scene.materials.push_back(std::move(material));
}

XsiPlainMaterial CSceneReader::ReadPlainMaterial() {
    const auto read = [this](auto& values) {
        for (float& value : values)
            if (m_in.HasNumber()) value = m_in.Float();
    };
    XsiPlainMaterial material;
    std::array<float, 4> emissiveAndShading;
    read(material.diffuse);
    if (m_in.HasNumber()) material.specularDecay = m_in.Float();
    read(material.specular);
    read(emissiveAndShading);
    read(material.ambient);
    m_in.ForEachChild([&](const BlockHead& head) {
        if (!head.Is("SI_Texture2D") || !m_in.HasString() || !material.texture.empty()) return;
        material.texture = m_in.String();
        std::array<float, 8> sizeAndCropping;                   // with the way of mapping
        std::array<float, 8> placement{1, 1, 0, 0, 1, 1, 0, 0}; // repeats, alternation, scale, offset
        const auto plain = placement;
        read(sizeAndCropping);
        read(placement);
        if (placement != plain) m_scene.leftOut.insert("SI_Texture2D.scale");
    });
    return material;
}

XsiShaderMaterial CSceneReader::ReadShaderMaterial() {
    XsiShaderMaterial material;
    if (m_in.HasNumber()) m_in.Word(); // the number of ports
    while (m_in.HasString()) {
        const std::string_view port = m_in.String();
        material.ports.emplace(port, m_in.String());
    }
    m_in.ForEachChild([&](const BlockHead& head) {
        if (head.Is("XSI_Shader")) material.shaders.emplace(head.name, ReadShader());
    });
    return material;
}

XsiShader CSceneReader::ReadShader() {
    XsiShader shader;
    shader.program = m_in.String();
    m_in.HasString() ? void(m_in.String()) : void(m_in.Number()); // the kind of its output
    const uint32_t parameters = m_in.Count(), ports = m_in.Count();
    for (uint32_t i = 0; i < parameters && m_in.HasString(); i++) {
        const std::string_view name = m_in.String();
        m_in.String(); // type
        if (m_in.HasString()) m_in.String();
        while (m_in.HasNumber()) shader.parameters.emplace(name, m_in.Float());
    }
    for (uint32_t i = 0; i < ports && m_in.HasString(); i++) {
        const std::string_view port = m_in.String(), source = m_in.String(), kind = m_in.String();
        if (!source.empty()) (IsSameWord(kind, "IMAGE") ? shader.images : shader.shaders).emplace(port, source);
    }
    return shader;
}

XsiModel CSceneReader::ReadModel(const BlockHead& own) {
    XsiModel model;
    model.name = own.name.starts_with("MDL-") ? own.name.substr(4) : own.name;
    const size_t number = m_modelMaterials.size();
    m_modelMaterials.emplace_back();
    m_in.ForEachChild([&](const BlockHead& head) {
        if (head.Is("SI_Model")) {
            model.children.push_back(ReadModel(head));
        } else if (head.Is("SI_Mesh") || head.Is("XSI_Mesh")) {
            if (model.mesh) m_scene.leftOut.emplace(head.type);
            model.mesh = ReadXsiMesh(m_in, head.Is("SI_Mesh"), m_scene.leftOut);
        } else if (head.Is("SI_Transform")) {
            if (!head.name.starts_with("BASEPOSE")) model.transform = ReadTransform(true);
        } else if (head.Is("XSI_Transform")) {
            if (!model.transform) model.transform = ReadTransform(false);
        } else if (head.Is("SI_Visibility")) {
            model.isVisible = !m_in.HasNumber() || m_in.Number() != 0;
        } else if (head.Is("SI_GlobalMaterial") && m_in.HasString()) {
            m_modelMaterials[number] = {m_in.String(), m_in.HasString() && m_in.String() == "BRANCH"};
        } else {
            ReadSceneBlock(head);
        }
    });
    return model;
}

XsiTransform CSceneReader::ReadTransform(bool isOlder) {
    XsiTransform transform;
    m_in.Read(isOlder ? transform.scale : transform.shift);
    m_in.Read(transform.rotation);
    if (!isOlder) {
        const std::string_view order = m_in.String();
        if (order.size() == 3 && std::ranges::is_permutation(order, transform.order)) transform.order = order;
    }
    m_in.Read(isOlder ? transform.shift : transform.scale);
    return transform;
}

void CSceneReader::Complete(XsiModel& model, MaterialNumber inherited, size_t& number) {
    if (model.transform && !m_hasRadians)
        for (float& angle : model.transform->rotation) angle = static_cast<float>(angle * std::numbers::pi / 180);

    const ModelMaterial& own = m_modelMaterials[number++];
    const MaterialNumber material = own.name.empty() ? inherited : FindMaterial(own.name);
    if (model.mesh)
        for (XsiFaceList& list : model.mesh->faceLists) {
            if (!list.materialName.empty()) list.material = FindMaterial(list.materialName);
            if (!list.material) list.material = material;
            if (!list.material && !list.materialName.empty()) m_scene.leftOut.insert("SI_Material");
        }
    for (XsiModel& child : model.children) Complete(child, own.isInherited ? material : inherited, number);
}

/// The name may begin with that of a library and a dot.
MaterialNumber CSceneReader::FindMaterial(std::string_view name) const {
    const size_t* found = FindValue(m_materialNumbers, name);
    if (!found) found = FindValue(m_materialNumbers, name.substr(name.find('.') + 1));
    return found ? MaterialNumber(*found) : MaterialNumber();
}

}

void CheckXsiHeader(std::string_view file) {
    constexpr int kOldestVersion = 300;
    if (file.size() < kHeaderSize || !file.starts_with("xsi ")) throw CBlockError(BlockFault::NotThisFormat);
    const std::optional<int32_t> version = ParseInt(file.substr(4, 4));
    if (!version) throw CBlockError(BlockFault::NotThisFormat);
    if (*version < kOldestVersion) throw CBlockError(BlockFault::OldVersion);
    if (file.substr(8, 3) != "txt") throw CBlockError(BlockFault::BinaryForm);
}

XsiScene LoadXsiScene(std::string_view file) {
    CTextScanner scanner(file, kHeaderSize);
    return CSceneReader(scanner).Read();
}
