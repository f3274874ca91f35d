/*
 * Walks through the chunks of a binary file and passes what they describe to a CSceneMaker. Each
 * chunk has a header with its type, id, parent and size, and its content gets a CByteReader of its
 * own, so a damaged or unknown chunk doesn't put the next one out of step. Groups, shapes and
 * materials are read into plain structures and handed over after a check for failure. Hidden flags
 * and keys go straight to the node of the parent, which the maker must know by then.
 */
#include "3dzor/scene/Texts.h"
#include "3dzor/scene/tree/SceneNode.h"
#include "formats/common/Warnings.h"
#include "formats/formatpack/truespace/TruespaceSceneMaker.h"
#include "platform/core/ByteReader.h"
#include "zortools/foundation/threads/ThreadMarks.h"

namespace truespace {
namespace {

class CBinaryReader {
public:
    CBinaryReader(std::string_view file, CSceneMaker& maker, CIoOptions& log)
        : m_file(file), m_maker(maker), m_warnings(log) {}

    bool Read();

private:
    void ReadChunk(const Chunk& chunk, CByteReader& in);
    static std::string_view ReadText(CByteReader& in) { return in.Text(in.U16()); }
    static Place ReadPlace(CByteReader& in);
    static Shape ReadShape(CByteReader& in);
    static void ReadFaces(CByteReader& in, Shape& shape);
    static Looks ReadLooks(CByteReader& in);
    /// Returns the number of its keys.
    int ReadChannel(C3DSceneNode& node, CByteReader& in) const;

    CByteReader m_file;
    CSceneMaker& m_maker;
    CWarnings m_warnings;
};

// True only when the "END " chunk is reached; a file that breaks off or a cancelled thread gives
// false. What was handed to the maker before that stays there.
bool CBinaryReader::Read() {
    m_file.Skip(kHeaderSize);
    while (!ShouldCancelThread()) {
        Chunk chunk;
        chunk.type = m_file.Text(4);
        chunk.type.MakeUpper();
        m_file.Skip(4); // version
        chunk.id = m_file.I32();
        chunk.parent = m_file.I32();
        CByteReader content = m_file.Sub(m_file.U32());
        // Checked before the type is used, as a header that runs past the end of the file can't be
        // relied on. Damage within the content is milder: it gives a warning, and reading goes on
        // with the next chunk.
        if (m_file.Failed()) return false;
        if (chunk.type == "END ") return true;
        ReadChunk(chunk, content);
        if (content.Failed()) m_warnings.AddFailure(TEXT_DAMAGED_PART, content.FailedAt());
    }
    return false;
}

void CBinaryReader::ReadChunk(const Chunk& chunk, CByteReader& in) {
    if (chunk.type == "GROU") {
        const Place place = ReadPlace(in);
        if (!in.Failed()) m_maker.AddGroup(chunk, place);
    } else if (chunk.type == "POLH") {
        const Shape shape = ReadShape(in);
        // A shape that broke off among its faces is still used with those read so far, whereas a
        // damaged group or material is dropped whole.
        if (!in.Failed() || !shape.sizes.empty()) m_maker.AddShape(chunk, shape);
    } else if (chunk.type == "MAT1") {
        const Looks looks = ReadLooks(in);
        if (!in.Failed()) m_maker.AddMaterial(chunk, looks);
    } else if (chunk.type == "SCEN") {
        m_maker.AddScene(chunk);
    } else if (chunk.type == "HIDN" || chunk.type == "CHAN") {
        C3DSceneNode* const node = m_maker.FindNode(chunk.parent);
        if (!node) return;
        if (chunk.type == "HIDN") node->SetFlag(NODE_HIDDEN, in.U16() & kHidden);
        // The first key has been applied to the node by then; the chunk is passed over as well
        // because its further keys are not read.
        if (chunk.type == "CHAN" && ReadChannel(*node, in) > 1) m_maker.PassOver(chunk);
    } else {
        m_maker.PassOver(chunk);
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
    // The count is checked against the content before memory is set aside for it, so a damaged
    // number can't ask for a huge array. 1000 points need 12000 bytes.
    if (!in.CheckCount(points, 3 * sizeof(float))) return shape;
    shape.points.resize(points);
    for (C3DTPoint<float>& point : shape.points)
        for (float* value : {&point.x, &point.y, &point.z}) *value = in.F32();
    const uint32_t textures = in.U32();
    if (!in.CheckCount(textures, 2 * sizeof(float))) return shape;
    shape.textures.resize(textures);
    for (CUVWPoint& texture : shape.textures) {
        texture.u = in.F32();
        texture.v = 1 - in.F32(); // up in the file, down in the scene
    }
    ReadFaces(in, shape);
    return shape;
}

void CBinaryReader::ReadFaces(CByteReader& in, Shape& shape) {
    constexpr size_t kCornerSize = 8;
    const uint32_t faces = in.U32();
    // Faces differ in size, so their number can't be checked ahead; the loop ends at the first one
    // that fails.
    for (uint32_t i = 0; i < faces; i++) {
        constexpr unsigned kHole = 8;
        const bool isHole = in.U8() & kHole;
        const uint16_t size = in.U16();
        // A hole has no material number in the file. Reading one for it would shift everything
        // after it by two bytes.
        const uint16_t material = isHole ? 0 : in.U16();
        if (in.Failed() || !in.CheckCount(size, kCornerSize)) return;
        if (isHole) {
            // Holes are left out of the shape, but their corners, two numbers of four bytes each,
            // must be stepped over to reach the next face.
            in.Skip(size * kCornerSize);
            continue;
        }
        shape.AddFace(size, material);
        for (int corner = 0; corner < size; corner++) {
            // Read in a statement of its own because C++ doesn't fix the order in which arguments
            // are evaluated; with both reads in the call, point and texture could change places.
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
    // The order of this list is the order in the file.
    for (float* value :
         {&looks.red, &looks.green, &looks.blue, &looks.opacity, &looks.ambient, &looks.specular, &looks.shininess})
        *value = in.F32();
    in.F32(); // refraction
    // Further entries follow until the content ends or an unknown kind turns up, whose length
    // can't be told. If there are several "t:" entries, the last one counts.
    while (in.BytesLeft() > 2) {
        const std::string_view kind = in.Text(2);
        if (kind != "t:" && kind != "e:" && kind != "b:") break;
        in.U8();
        const std::string_view picture = ReadText(in);
        if (kind == "e:") continue;
        // Braces guarantee reading from left to right. The numbers of "b:" are read though not
        // used, so that the next entry starts in the right place; "e:" has none.
        const float values[4] = {in.F32(), in.F32(), in.F32(), in.F32()};
        if (kind == "b:") continue;
        looks.texture = picture;
        looks.offset = {values[0], values[1], 0.0f};
        looks.repeats = {values[2], values[3], 0.0f};
    }
    return looks;
}

int CBinaryReader::ReadChannel(C3DSceneNode& node, CByteReader& in) const {
    CStringA scope = ReadText(in), kind = ReadText(in);
    in.I16();
    const int keys = in.I16();
    // Channels of another scope than "global" and those without keys leave the node as it is.
    if (in.Failed() || keys == 0 || scope.CompareNoCase("global") != 0) return 0;

    // The first key is the pose; more would be an animation.
    const int time = ToInt(in.F32());
    in.F32();
    C3DTCBCurve curve;
    for (float* value : {&curve.tension, &curve.continuity, &curve.bias}) *value = in.F32();
    C3DTVector<float> vector;
    if (kind.CompareNoCase("rotate") == 0) {
        const float w = in.F32(), x = in.F32(), y = in.F32(), z = in.F32();
        // Tested before the key is created, here and for the other kinds, so a key that broke off
        // doesn't reach the node.
        if (in.Failed()) return 0;
        auto& key = node.CreateKey<C3DRotateKey>(time, kRotationKey);
        // The file has w first. Negating w alone reverses the turn, since (x, y, z, -w) is the
        // same rotation as (-x, -y, -z, w). Without an axis there is no turn to take over, and the
        // default is used.
        key.SetQuaternion(x == 0 && y == 0 && z == 0 ? CQuaternion() : CQuaternion(x, y, z, -w));
        key.SetKeyCurve(curve);
    } else if (kind.CompareNoCase("move") == 0) {
        for (float* value : {&vector.x, &vector.y, &vector.z}) *value = in.F32();
        if (in.Failed()) return 0;
        auto& key = node.CreateKey<C3DVectorKey>(time, kTranslationKey);
        // Two axes change sign on the way to the scene: 1, 2, 3 becomes 1, -2, -3.
        key.SetVector({vector.x, -vector.y, -vector.z});
        key.SetKeyCurve(curve);
    } else if (kind.CompareNoCase("scale") == 0) {
        for (float* value : {&vector.x, &vector.y, &vector.z}) {
            *value = in.F32();
            // Each factor is followed by 16 bytes that aren't used, so the three lie 20 bytes
            // apart.
            in.Skip(16);
        }
        if (in.Failed()) return 0;
        auto& key = node.CreateKey<C3DVectorKey>(time, kScaleKey);
        key.SetVector(vector);
        key.SetKeyCurve(curve);
    }
    return keys;
}

}

bool ReadBinaryChunks(std::string_view file, CSceneMaker& maker, CIoOptions& log) {
    return CBinaryReader(file, maker, log).Read();
}

}
