#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/tree/Scene.h"
#include "formats/common/ParserFile.h"
#include "formats/formatpack/truespace/TruespaceIo.h"
#include "platform/core/ByteReader.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/threads/ThreadMarks.h"

#include <climits>
#include <map>
#include <numbers>
#include <unordered_map>

namespace {

constexpr std::string_view kMark = "Caligari V00.01";
constexpr size_t kHeaderSize = 32;
constexpr unsigned kTextureChannel = 1; // of all objects, so that all materials find it

struct Chunk {
    CStringA type; // in capitals
    int id = 0;
    int parent = 0;
};

/// What a group or an object says about its node.
struct Place {
    std::string_view name;
    C4x4TMatrix<float> matrix; // from the object to the scene
};

struct Shape {
    Place place;
    std::vector<C3DTPoint<float>> points;
    std::vector<CUVWPoint> textures;
    // Faces, and the corners of all of them
    std::vector<uint32_t> sizes, materials;
    std::vector<int> corners, textureCorners;

    void AddFace(uint32_t size, uint32_t material) {
        sizes.push_back(size);
        materials.push_back(material);
    }
    void AddCorner(int64_t point, int64_t texture) {
        const auto check = [](int64_t i, size_t size) { return i >= 0 && i < int64_t(size) ? static_cast<int>(i) : 0; };
        corners.push_back(check(point, points.size()));
        textureCorners.push_back(check(texture, textures.size()));
    }
};

struct Looks {
    int number = 0;
    char facet = 0; // 'f': flat, 'a': smooth up to an angle, 's': smooth
    int degrees = 0;
    float red = 1, green = 1, blue = 1, opacity = 1, ambient = 0, specular = 0, shininess = 0;
    std::string_view texture;
    C3DTVector<float> offset{0.0f, 0.0f, 0.0f}, repeats{1.0f, 1.0f, 0.0f};
};

/// Makes the scene of what the chunks say, whatever form they have.
class CSceneMaker {
public:
    CSceneMaker(C3DScene& scene, IoFile& file) : m_scene(scene), m_file(file) {}

    void AddGroup(const Chunk& chunk, const Place& place) { AddNode(chunk, place, new C3DGroup); }
    void AddShape(const Chunk& chunk, const Shape& shape);
    void AddMaterial(const Chunk& chunk, const Looks& looks);
    void AddScene(const Chunk& chunk) { m_nodes[chunk.id] = {m_scene.GetRoot(), C4x4TMatrix<float>(), true, 0}; }
    C3DSceneNode* FindNode(int id) const {
        const auto found = m_nodes.find(id);
        return found == m_nodes.end() ? nullptr : found->second.node;
    }
    /// To be called when all materials are known.
    void AssignMaterials();

private:
    struct Node {
        C3DSceneNode* node = nullptr;
        C4x4TMatrix<float> inverse; // of the place in the scene
        bool hasInverse = false;
        int depth = 0;
    };
    void AddNode(const Chunk& chunk, const Place& place, C3DBaseObject* object);

    C3DScene& m_scene;
    IoFile& m_file;
    std::unordered_map<int, Node> m_nodes;               // by chunk
    std::map<std::pair<int, int>, uint32_t> m_materials; // by the object's chunk and the number there
    std::vector<std::pair<int, C3DFaceList*>> m_meshes;  // by chunk
};

void CSceneMaker::AddNode(const Chunk& chunk, const Place& place, C3DBaseObject* object) {
    auto* node = new C3DSceneNode;
    node->SetName(m_file.GetTextFile().Decode(place.name));
    node->SetObject(object);
    // Nothing moves when a node hangs below the scene instead of its parent. Below one that squeezes everything flat,
    // no matrix could hold its place, and the time it takes to find places grows with the depth.
    constexpr int kDeepest = 100;
    const auto found = chunk.parent ? m_nodes.find(chunk.parent) : m_nodes.end();
    const bool hasParent = found != m_nodes.end() && found->second.hasInverse && found->second.depth < kDeepest;
    const Node parent = hasParent ? found->second : Node();
    node->AddKey(0, C3DMatrixKey(parent.inverse * place.matrix));
    m_scene.AddNode(parent.node, node);
    Node& entry = m_nodes[chunk.id];
    entry.node = node;
    entry.hasInverse = place.matrix.GetInverse(entry.inverse);
    entry.depth = parent.depth + 1;
}

void CSceneMaker::AddShape(const Chunk& chunk, const Shape& shape) {
    if (shape.points.empty()) return;
    auto* points = new C3DPointList;
    points->SetSize(static_cast<int>(shape.points.size()));
    std::ranges::copy(shape.points, points->GetPoints().begin());
    if (shape.sizes.empty()) {
        auto* curve = new C3DCurve;
        curve->SetPointList(points);
        return AddNode(chunk, shape.place, curve);
    }

    // Seen from outside, the corners run the other way round.
    const auto setFaces = [&shape](CFaceList& faces, const std::vector<int>& corners) {
        faces.SetCornerCounts(shape.sizes);
        auto corner = corners.begin();
        for (size_t face = 0; face < shape.sizes.size(); face++) {
            const std::span<int> to = faces.GetCorners(face);
            std::copy_n(corner, to.size(), to.rbegin());
            corner += static_cast<ptrdiff_t>(to.size());
        }
    };
    auto* faces = new C3DFaceList;
    auto* object = new C3DObject(points, faces, nullptr);
    setFaces(*faces, shape.corners);
    std::ranges::copy(shape.materials, faces->GetMaterials().begin());
    if (!shape.textures.empty() && shape.textures != std::vector<CUVWPoint>(1)) { // (0, 0) alone stands for none
        auto* channel = new CUVWChannel(kTextureChannel);
        channel->GetUVWPointList()->SetSize(static_cast<int>(shape.textures.size()));
        std::ranges::copy(shape.textures, channel->GetUVWPointList()->GetPoints().begin());
        setFaces(*channel->GetUVWFaceList(), shape.textureCorners);
        object->AddChannel(channel);
        object->SetGlobalUVWChannel(kTextureChannel);
    }
    m_meshes.emplace_back(chunk.id, faces);
    AddNode(chunk, shape.place, object);
}

void CSceneMaker::AddMaterial(const Chunk& chunk, const Looks& looks) {
    const auto toByte = [](float value) { return ToInt<uint8_t>(std::round(value * 255)); };
    C3DMaterial material;
    material.SetName(FormatString(L"Mat %d", looks.number));
    if (looks.facet == 'f') material.SetSmoothAngle(0, 0);
    if (looks.facet == 'a' || looks.facet == 's')
        material.SetSmoothAngle(0, static_cast<float>(looks.degrees * std::numbers::pi / 180));
    material.SetDiffuseColor(0, CRGBColor{toByte(looks.red), toByte(looks.green), toByte(looks.blue)});
    material.SetTransparencyFactor(0, 1 - looks.opacity);
    material.SetAmbientFactor(0, looks.ambient);
    const uint8_t specular = toByte(looks.specular);
    material.SetSpecularColor(0, CRGBColor{specular, specular, specular});
    material.SetSpecularFactor(0, looks.shininess);
    if (CMaterialMap* map = material.AddMaterialMap(m_file.GetTextFile().Decode(looks.texture), kTextureChannel,
                                                    MAP_DIFFUSE, PROJECTION_UV)) {
        if (looks.repeats.x != 1 || looks.repeats.y != 1) map->SetScale(0, looks.repeats);
        if (looks.offset.x != 0 || looks.offset.y != 0) map->SetTranslation(0, looks.offset);
    }
    C3DMaterial* known = m_scene.FindMaterial(material, true);
    if (!known) {
        known = m_scene.CreateNewMaterial();
        *known = material;
    }
    m_materials[{chunk.parent, looks.number}] = known->GetMaterialID();
}

void CSceneMaker::AssignMaterials() {
    for (const auto& [chunk, faces] : m_meshes)
        for (uint32_t& material : faces->GetMaterials()) {
            const auto found = m_materials.find({chunk, static_cast<int>(material)});
            material = found == m_materials.end() ? 0 : found->second;
        }
}

class CBinaryReader {
public:
    CBinaryReader(std::string_view file, CSceneMaker& maker, CSceneImportOptions& options)
        : m_file(file.substr(kHeaderSize)), m_maker(maker), m_options(options) {}

    /// False when the file ends too early, or the user cancelled.
    bool Read();

private:
    void ReadChunk(const Chunk& chunk, CByteReader& in);
    static std::string_view ReadText(CByteReader& in) { return in.Text(in.U16()); }
    static Place ReadPlace(CByteReader& in);
    static Shape ReadShape(CByteReader& in);
    static void ReadFaces(CByteReader& in, Shape& shape);
    static Looks ReadLooks(CByteReader& in);
    void ReadChannel(C3DSceneNode& node, CByteReader& in) const;

    CByteReader m_file;
    CSceneMaker& m_maker;
    CSceneImportOptions& m_options;
};

bool CBinaryReader::Read() {
    while (!ShouldCancelThread()) {
        Chunk chunk;
        chunk.type = m_file.Text(4);
        chunk.type.MakeUpper();
        m_file.Skip(4); // version
        chunk.id = m_file.I32();
        chunk.parent = m_file.I32();
        CByteReader content = m_file.Sub(m_file.U32());
        if (m_file.Failed()) return false;
        if (chunk.type == "END ") return true;
        ReadChunk(chunk, content);
        if (content.Failed()) m_options.AddLogInfo(IoLogInfo::warning, FormatString(9160, content.Reason()));
    }
    return false;
}

void CBinaryReader::ReadChunk(const Chunk& chunk, CByteReader& in) {
    if (chunk.type == "GROU") {
        const Place place = ReadPlace(in);
        if (!in.Failed()) m_maker.AddGroup(chunk, place);
    } else if (chunk.type == "POLH") {
        const Shape shape = ReadShape(in);
        if (!in.Failed() || !shape.sizes.empty()) m_maker.AddShape(chunk, shape);
    } else if (chunk.type == "MAT1") {
        const Looks looks = ReadLooks(in);
        if (!in.Failed()) m_maker.AddMaterial(chunk, looks);
    } else if (chunk.type == "SCEN") {
        m_maker.AddScene(chunk);
    } else if (C3DSceneNode* node = m_maker.FindNode(chunk.parent)) {
        constexpr unsigned kHidden = 8;
        if (chunk.type == "HIDN") node->SetFlag(NODE_HIDDEN, in.U16() & kHidden);
        if (chunk.type == "CHAN") ReadChannel(*node, in);
    }
}

Place CBinaryReader::ReadPlace(CByteReader& in) {
    Place place;
    in.Skip(2);
    place.name = ReadText(in);
    in.Skip(12 * sizeof(float)); // axes of its own
    for (int row = 0; row < 3; row++)
        for (float& value : place.matrix.m[row]) value = in.F32();
    return place;
}

Shape CBinaryReader::ReadShape(CByteReader& in) {
    Shape shape;
    shape.place = ReadPlace(in);
    const uint32_t points = in.U32();
    if (!in.CheckCount(points, 3 * sizeof(float))) return shape;
    shape.points.resize(points);
    for (C3DTPoint<float>& point : shape.points)
        for (float* value : {&point.x, &point.y, &point.z}) *value = in.F32();
    const uint32_t textures = in.U32();
    if (!in.CheckCount(textures, 2 * sizeof(float))) return shape;
    shape.textures.resize(textures);
    for (CUVWPoint& texture : shape.textures) {
        texture.u = in.F32();
        texture.v = 0 - in.F32(); // up in the file, down in the scene
    }
    ReadFaces(in, shape);
    return shape;
}

void CBinaryReader::ReadFaces(CByteReader& in, Shape& shape) {
    constexpr size_t kCornerSize = 8;
    const uint32_t faces = in.U32();
    for (uint32_t i = 0; i < faces; i++) {
        constexpr unsigned kHole = 8;
        const bool isHole = in.U8() & kHole;
        const uint16_t size = in.U16();
        const uint16_t material = isHole ? 0 : in.U16();
        if (in.Failed() || !in.CheckCount(size, kCornerSize)) return;
        if (isHole) {
            in.Skip(size * kCornerSize);
            continue;
        }
        shape.AddFace(size, material);
        for (int corner = 0; corner < size; corner++) {
            const int32_t point = in.I32();
            shape.AddCorner(point, in.I32());
        }
    }
}

Looks CBinaryReader::ReadLooks(CByteReader& in) {
    Looks looks;
    looks.number = in.U16();
    in.U8(); // shader
    looks.facet = static_cast<char>(in.U8());
    looks.degrees = in.U8();
    for (float* value :
         {&looks.red, &looks.green, &looks.blue, &looks.opacity, &looks.ambient, &looks.specular, &looks.shininess})
        *value = in.F32();
    in.F32(); // refraction
    while (in.BytesLeft() > 2) {
        const std::string_view kind = in.Text(2);
        if (kind != "t:" && kind != "e:" && kind != "b:") break;
        in.U8();
        const std::string_view picture = ReadText(in);
        if (kind == "e:") continue;
        const float values[4] = {in.F32(), in.F32(), in.F32(), in.F32()};
        if (kind == "b:") continue;
        looks.texture = picture;
        looks.offset = {values[0], values[1], 0.0f};
        looks.repeats = {values[2], values[3], 0.0f};
    }
    return looks;
}

void CBinaryReader::ReadChannel(C3DSceneNode& node, CByteReader& in) const {
    CStringA scope = ReadText(in), kind = ReadText(in);
    in.I16();
    const int keys = in.I16();
    if (in.Failed() || keys == 0 || scope.CompareNoCase("global") != 0) return;

    // The first key is the pose; more would be an animation.
    const int time = ToInt(in.F32());
    in.F32();
    C3DTCBCurve curve;
    for (float* value : {&curve.tension, &curve.continuity, &curve.bias}) *value = in.F32();
    C3DTVector<float> vector;
    if (kind.CompareNoCase("rotate") == 0) {
        const float w = in.F32(), x = in.F32(), y = in.F32(), z = in.F32();
        if (in.Failed()) return;
        auto& key = node.CreateKey<C3DRotateKey>(time, kRotationKey);
        key.SetQuaternion(x == 0 && y == 0 && z == 0 ? CQuaternion() : CQuaternion(x, y, z, -w));
        key.SetKeyCurve(curve);
    } else if (kind.CompareNoCase("move") == 0) {
        for (float* value : {&vector.x, &vector.y, &vector.z}) *value = in.F32();
        if (in.Failed()) return;
        auto& key = node.CreateKey<C3DVectorKey>(time, kTranslationKey);
        key.SetVector({vector.x, -vector.y, -vector.z});
        key.SetKeyCurve(curve);
    } else if (kind.CompareNoCase("scale") == 0) {
        for (float* value : {&vector.x, &vector.y, &vector.z}) {
            *value = in.F32();
            in.Skip(16);
        }
        if (in.Failed()) return;
        auto& key = node.CreateKey<C3DVectorKey>(time, kScaleKey);
        key.SetVector(vector);
        key.SetKeyCurve(curve);
    }
}

/// The same chunks as lines of words:
///     PolH V0.06 Id 17 Parent 0 Size 00092450
///     Name Box,1
///     Transform
///     1 0 0 0
///     ...
///     Faces 1368
///     Face verts 3 flags 0 mat 1
///     <0,0> <1,0> <2,0>
class CTextReader {
public:
    CTextReader(std::string_view file, CSceneMaker& maker) : m_text(file.substr(kHeaderSize)), m_maker(maker) {}

    /// False when the file ends too early, or the user cancelled.
    bool Read();

private:
    static constexpr const char* kBetweenWords = " \t\r\n,<>";

    bool FindChunk(Chunk& chunk);
    std::string_view NextWord();
    std::string_view RestOfLine();
    float ReadFloat();
    int ReadInt() { return ToInt(ReadFloat()); }
    /// A number of things that take two characters each at least.
    int ReadCount() { return static_cast<int>(std::clamp<int64_t>(ReadInt(), 0, int64_t(m_end - m_at) / 2)); }

    void ReadPlaceWord(std::string_view word, Place& place);
    Place ReadPlace();
    Shape ReadShape();
    Looks ReadLooks();

    std::string_view m_text;
    size_t m_at = 0;
    size_t m_end = 0; // of the chunk
    CSceneMaker& m_maker;
};

bool CTextReader::Read() {
    Chunk chunk;
    while (!ShouldCancelThread() && FindChunk(chunk)) {
        if (chunk.type == "END ") return true;
        if (chunk.type == "GROU") m_maker.AddGroup(chunk, ReadPlace());
        if (chunk.type == "POLH") m_maker.AddShape(chunk, ReadShape());
        if (chunk.type == "MAT1") m_maker.AddMaterial(chunk, ReadLooks());
        if (chunk.type == "SCEN") m_maker.AddScene(chunk);
    }
    return false;
}

/// The sizes in the file are of no use once somebody has changed its line ends, so chunks end where the next begins.
bool CTextReader::FindChunk(Chunk& chunk) {
    const auto isHeader = [this](size_t line) {
        const std::string_view text = m_text.substr(line, 80);
        return text.substr(4, 2) == " V" && text.substr(0, text.find('\n')).find(" Parent ") != text.npos;
    };
    const auto findHeader = [&](size_t line) {
        while (line + 6 < m_text.size() && !isHeader(line)) line = std::min(m_text.find('\n', line), m_text.size()) + 1;
        return std::min(line, m_text.size());
    };
    m_at = findHeader(m_end);
    if (m_at + 6 >= m_text.size()) return false;
    m_end = findHeader(std::min(m_text.find('\n', m_at), m_text.size() - 1) + 1);
    chunk.type = m_text.substr(m_at, 4);
    chunk.type.MakeUpper();
    m_at += 5;
    NextWord(); // version
    NextWord(); // "Id"
    chunk.id = ReadInt();
    NextWord(); // "Parent"
    chunk.parent = ReadInt();
    RestOfLine();
    return true;
}

std::string_view CTextReader::NextWord() {
    m_at = std::min(m_text.find_first_not_of(kBetweenWords, m_at), m_end);
    const size_t start = m_at;
    m_at = std::min(m_text.find_first_of(kBetweenWords, m_at), m_end);
    return m_text.substr(start, m_at - start);
}

std::string_view CTextReader::RestOfLine() {
    const size_t start = std::min(m_text.find_first_not_of(' ', m_at), m_end);
    m_at = std::min(m_text.find_first_of("\r\n", start), m_end);
    return m_text.substr(start, m_at - start);
}

float CTextReader::ReadFloat() {
    const std::string_view word = NextWord();
    float value = 0;
    ParseNumber(word.data(), word.data() + word.size(), value);
    return value;
}

void CTextReader::ReadPlaceWord(std::string_view word, Place& place) {
    if (word == "Name") {
        const std::string_view name = RestOfLine();
        place.name = name.substr(0, name.rfind(',')); // a number follows
    } else if (word == "Transform") {
        for (auto& row : place.matrix.m)
            for (float& value : row) value = ReadFloat();
    }
}

Place CTextReader::ReadPlace() {
    Place place;
    for (std::string_view word; !(word = NextWord()).empty();) ReadPlaceWord(word, place);
    return place;
}

Shape CTextReader::ReadShape() {
    Shape shape;
    for (std::string_view word; !(word = NextWord()).empty();) {
        ReadPlaceWord(word, shape.place);
        if (word == "World") {
            NextWord();
            shape.points.resize(static_cast<size_t>(ReadCount()));
            for (C3DTPoint<float>& point : shape.points)
                for (float* value : {&point.x, &point.y, &point.z}) *value = ReadFloat();
        } else if (word == "Texture") {
            NextWord();
            shape.textures.resize(static_cast<size_t>(ReadCount()));
            for (CUVWPoint& texture : shape.textures) {
                texture.u = ReadFloat();
                texture.v = 0 - ReadFloat();
            }
        } else if (word == "Face") {
            NextWord(); // "verts"
            const int size = ReadCount();
            NextWord(); // "flags"
            ReadInt();
            NextWord(); // "mat"
            shape.AddFace(static_cast<uint32_t>(size), static_cast<uint32_t>(ReadInt()));
            for (int i = 0; i < size; i++) {
                const int point = ReadInt();
                shape.AddCorner(point, ReadInt());
            }
        }
    }
    return shape;
}

Looks CTextReader::ReadLooks() {
    Looks looks;
    for (std::string_view word; !(word = NextWord()).empty();) {
        if (word == "mat#") {
            looks.number = ReadInt();
        } else if (word == "facet:") {
            const std::string_view facet = NextWord(); // "auto32"
            const size_t digits = std::min(facet.find_first_of("0123456789"), facet.size());
            looks.facet = facet.empty() ? '\0' : facet[0];
            ParseNumber(facet.data() + digits, facet.data() + facet.size(), looks.degrees);
        } else if (word == "rgb") {
            for (float* value : {&looks.red, &looks.green, &looks.blue}) *value = ReadFloat();
        } else if (word == "alpha") {
            looks.opacity = ReadFloat();
        } else if (word == "ka") {
            looks.ambient = ReadFloat();
        } else if (word == "ks") {
            looks.specular = ReadFloat();
        } else if (word == "exp") {
            looks.shininess = ReadFloat();
        } else if (word == "texture:") {
            looks.texture = RestOfLine();
        } else if (word == "offset") {
            for (float* value : {&looks.offset.x, &looks.offset.y}) *value = ReadFloat();
        } else if (word == "repeats") {
            for (float* value : {&looks.repeats.x, &looks.repeats.y}) *value = ReadFloat();
        } else if (word == "bump:") {
            break; // has its own offset
        }
    }
    return looks;
}

}

C3DScene* CTruespaceIo::Read(const CString& fileName, CSceneImportOptions& options) {
    CParserFile file(fileName, CParserFile::READ);
    const std::string_view text = file.GetText();
    if (text.size() < kHeaderSize || !text.starts_with(kMark)) return Fail(IO_BAD_FORMAT, options);
    CRef<C3DScene> scene(C3DScene::Create());
    CSceneMaker maker(*scene, file);
    const std::string_view form = text.substr(kMark.size(), 3);
    const bool isComplete = form == "BLH"    ? CBinaryReader(text, maker, options).Read()
                            : form[0] == 'A' ? CTextReader(text, maker).Read()
                                             : false;
    if (!isComplete) return Fail(ShouldCancelThread() ? IO_CANCELLED : IO_BAD_FORMAT, options);
    maker.AssignMaterials();
    return scene.Detach();
}
