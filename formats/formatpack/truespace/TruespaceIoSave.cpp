/*
 * Writes a scene as binary trueSpace chunks. CWriter gathers the content of one chunk in
 * m_content, and WriteChunk puts it into the file behind a header with its size, so a chunk's
 * content must be complete before that call. Nodes go first, and their chunk numbers stay in
 * m_chunks for their children to name as parent. The materials met in the faces are queued in
 * m_materials and written after all nodes, followed by the end chunk.
 */
#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/Texts.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "formats/common/ParserFile.h"
#include "formats/common/TextureFiles.h"
#include "formats/common/WriterTools.h"
#include "formats/formatpack/truespace/TruespaceChunks.h"
#include "formats/formatpack/truespace/TruespaceIo.h"
#include "platform/core/Lookup.h"
#include "zortools/foundation/text/UserTexts.h"

#include <algorithm>
#include <numbers>
#include <stdexcept>
#include <unordered_map>

namespace {

class CWriter {
public:
    CWriter(IoFile& file, const C3DScene& scene) : m_file(file), m_scene(scene) {}

    void Write();

private:
    /// The material of an object's faces, numbered within the object.
    struct Material {
        int objectChunk;
        uint32_t id;
        uint16_t number;
        uint8_t smoothDegrees;
    };

    // Copies the bytes as they lie in memory, so the type of the argument sets the width in the
    // file: Add(1) appends an int, Add(uint8_t(0)) a single byte. Changing a type or a cast
    // changes the layout.
    template <class T> void Add(T value) { m_content.append(reinterpret_cast<const char*>(&value), sizeof value); }
    void Add(std::initializer_list<float> values) {
        for (const float value : values) Add(value);
    }
    void AddText(const CString& text);
    /// Writes what was added; returns the chunk's number.
    int WriteChunk(std::string_view type, int parent, int16_t major, int16_t minor);

    void AddPlace(const C3DSceneNode& node);
    void AddMesh(const C3DGeomObject& object, int chunk);
    void AddMaterial(const C3DMaterial& material, const Material& use);

    IoFile& m_file;
    const C3DScene& m_scene;
    std::string m_content;
    // Starts at 1, as the number 0 stands for no parent.
    int m_nextChunk = 1;
    int16_t m_nextName = 1;
    std::unordered_map<const C3DSceneNode*, int> m_chunks;
    std::vector<Material> m_materials;
};

// The number given to the chunk is the value of m_nextChunk before the call, which lets Write pass
// it to AddMesh in advance. Clearing the content makes the next chunk start empty. Types must fill
// four characters, hence the blank in "END ".
int CWriter::WriteChunk(std::string_view type, int parent, int16_t major, int16_t minor) {
    m_file.FileWrite(type.data(), type.size());
    m_file.WriteShort(major);
    m_file.WriteShort(minor);
    m_file.WriteInt(m_nextChunk);
    m_file.WriteInt(parent);
    m_file.WriteUInt(static_cast<uint32_t>(m_content.size()));
    m_file.FileWrite(m_content.data(), m_content.size());
    m_content.clear();
    return m_nextChunk++;
}

// The length goes in front as two bytes, so longer text is cut to 65535 bytes to keep count and
// content in step.
void CWriter::AddText(const CString& text) {
    std::string bytes = ToNarrowText(text);
    bytes.resize(std::min<size_t>(bytes.size(), UINT16_MAX));
    Add(static_cast<uint16_t>(bytes.size()));
    m_content += bytes;
}

void CWriter::AddPlace(const C3DSceneNode& node) {
    Add(m_nextName++);
    AddText(node.GetName());
    Add({0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 1}); // centre and axes of its own
    C4x4TMatrix<float> matrix;
    node.GetNodeTM(m_scene.GetTickCount(), matrix);
    // Three rows of four values; the fourth row is not written.
    for (int row = 0; row < 3; row++)
        for (const float value : matrix.m[row]) Add(value);
}

void CWriter::AddMesh(const C3DGeomObject& object, int chunk) {
    Add(object.GetPointNbr());
    for (const C3DTPoint<float>& point : object.GetPointList()->GetPoints()) Add({point.x, point.y, point.z});

    const CUVWChannel* const channel = GetTextureChannel(object);
    const CFaceList* const textureFaces = channel ? channel->GetFaceList() : nullptr;
    const CUVWPointList* const textures = channel ? channel->GetUVWPointList() : nullptr;
    if (textures && textures->GetSize() > 0) {
        Add(textures->GetSize());
        // For example, v = 0.25 is written as 0.75; the text reader undoes this with the same
        // subtraction.
        for (const CUVWPoint& texture : textures->GetPoints())
            Add({texture.u, 1 - texture.v}); // down in the scene, up in the file
    } else {
        Add(1); // every corner names one; other programs read no object without
        Add({0, 0});
    }

    const C3DFaceList& faces = *object.GetFaceList();
    // The count must come from the same walk as the loop below, or a reader would expect faces
    // that were skipped as invalid.
    Add(static_cast<int>(std::ranges::distance(WalkValidFaces(faces))));
    std::unordered_map<uint32_t, uint16_t> numbers;
    for (const size_t face : WalkValidFaces(faces)) {
        const uint32_t material = faces.GetMaterials()[face];
        // Numbers run from 1 in the order in which the faces first use a material: faces with the
        // ids 7, 7, 3 get 1, 1, 2.
        const auto [number, isNew] = numbers.try_emplace(material, static_cast<uint16_t>(numbers.size() + 1));
        if (isNew) {
            // From radians to degrees. An angle that comes out as 59.999 is still written as 60,
            // thanks to the 0.01 below.
            const double degrees = GetSmoothAngle(object, m_scene.GetMaterialByID(material)) * 180 / std::numbers::pi;
            // Rounded up, 89.5 would smooth right angles; the rest keeps whole degrees.
            const auto whole = ToInt<uint8_t>(std::floor(degrees + 0.01));
            m_materials.push_back({chunk, material, number->second, whole});
        }
        const std::span<const int> corners = faces.GetCorners(face);
        const bool hasTexture = textureFaces && textureFaces->IsValid(face);
        // Both counts take two bytes in the file. The 65536th material would be cast to the number
        // 0, but this stops the export before that number is added to the content.
        if (corners.size() > UINT16_MAX || numbers.size() > UINT16_MAX)
            throw std::length_error("more corners in a face, or materials in a mesh, than the format can count");
        Add(uint8_t(0));
        Add(static_cast<uint16_t>(corners.size()));
        Add(number->second);
        // Seen from outside, the corners run the other way round.
        for (size_t i = corners.size(); i-- > 0;) {
            Add(corners[i]);
            // Index 0 is valid even without a texture, as at least one coordinate was written
            // above. Points and coordinates run through the same i, so that they stay paired.
            Add(hasTexture ? textureFaces->GetCorners(face)[i] : 0);
        }
    }
}

void CWriter::AddMaterial(const C3DMaterial& material, const Material& use) {
    Add(use.number);
    Add('p'); // Phong shading
    Add('a'); // smooth up to the angle
    Add(use.smoothDegrees);
    // The file has one specular value instead of a colour, so the brightest channel is taken: (0,
    // 51, 102) gives 0.4.
    const CRGBColor diffuse = GetTint(material, m_scene), specular = material.GetSpecularColor();
    Add({diffuse.r / 255.0f, diffuse.g / 255.0f, diffuse.b / 255.0f, 1 - material.GetTransparencyFactor(),
         material.GetAmbientFactor(), std::max({specular.r, specular.g, specular.b}) / 255.0f,
         material.GetSpecularFactor(), 1});
    if (const CMaterialMap* map = material.GetDiffuseMaps()) {
        m_content += "t:";
        Add(uint8_t(2));
        AddText(GetTextureName(m_scene, *map, m_file.GetFileName()));
        Add({0, 0, 1, 1}); // offset and repeats; the coordinates have taken them in
    }
}

void CWriter::Write() {
    // The length is given because the literal contains zeros; without it the view would end at the
    // first one.
    const std::string_view header("Caligari V00.01BLH\0\0\0\0\0\0\0\0\0\0\0\0\0\n", 32);
    m_file.FileWrite(header.data(), header.size());
    for (const auto& [node, object] : WalkNodes(m_scene)) {
        if (object->IsFlagSet(OBJECT_EMPTY) || !(object->GetKindOf() & (OBJECT_GROUP | OBJECT_POLYGON | OBJECT_PATCH)))
            continue;
        // A parent that got no chunk, such as one skipped above, gives 0, so its children are
        // written without a parent.
        const int parentChunk = GetValueOr(m_chunks, m_scene.GetParent(node), 0);
        AddPlace(*node);
        if (const auto* mesh = ObjectAs<C3DGeomObject>(object)) {
            // No chunk is written between here and the next line, so m_nextChunk is already the
            // number this mesh will get.
            AddMesh(*mesh, m_nextChunk);
            m_chunks[node] = WriteChunk("PolH", parentChunk, 0, 4);
        } else {
            m_chunks[node] = WriteChunk("Grou", parentChunk, 0, 1);
        }
        if (node->IsFlagSet(NODE_HIDDEN)) {
            Add(truespace::kHidden);
            WriteChunk("Hidn", m_chunks[node], 0, 1);
        }
    }
    for (const Material& use : m_materials) {
        const C3DMaterial* material = m_scene.GetMaterialByID(use.id);
        // The faces keep the number of a missing material; on reading, AssignMaterials turns a
        // number without a material into 0.
        if (!material) continue;
        AddMaterial(*material, use);
        WriteChunk("Mat1", use.objectChunk, 0, 6);
    }
    WriteChunk("END ", 0, 1, 0);
}

}

void CTruespaceIo::SaveDefaultOptions(CSceneExportOptions& options) {
    // AddMesh writes just points, texture coordinates and faces with their materials, so curves,
    // vertex colours and normals are removed beforehand.
    options.m_forcedFlags = EXPORT_REMOVE_CURVES | EXPORT_REMOVE_VERTEX_COLORS | EXPORT_REMOVE_NORMALS |
                            EXPORT_SUBDIVIDE_PATCHES | EXPORT_GLOBAL_CHANNELS;
    options.m_defaultFlags = EXPORT_GENERATE_UV;
}

bool CTruespaceIo::Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) {
    ReportLostTextures(*scene, options);
    ReportIgnoredAlpha(*scene, options);
    ReportSecondCoordinates(*scene, options);
    // Decides whether a name would be lost: "Oak" counts, while "Mat 3", an empty name and the
    // material with id 0 do not.
    const auto hasOwnName = [](const C3DMaterial* material) { // the reader makes names of numbers
        return material->GetMaterialID() != 0 && !material->GetName().IsEmpty() &&
               material->GetName().Find(L"Mat ") != 0;
    };
    if (std::ranges::any_of(GetMaterials(*scene), hasOwnName))
        options.m_losses.Note(ELoss::OfMaterials, TEXT_MATERIAL_NAMES);
    CParserFile file(fileName, CParserFile::WRITE);
    CWriter(file, *scene).Write();
    file.Finish();
    return true;
}
