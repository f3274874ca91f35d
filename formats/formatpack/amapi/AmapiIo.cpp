/*
 * Reads Amapi files into a scene. After the file's first word, the reader goes through the outer
 * blocks and turns each shape block into nodes; groups and nested shapes call the shape reader
 * again. All of them move the one position in m_in, so each must leave it where its caller can go
 * on. A shape's blocks are gathered first and become a node only when the shape ends, because
 * name, colour and geometry may come in any order.
 */
#include "formats/formatpack/amapi/AmapiIo.h"

#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/Texts.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/tree/Scene.h"
#include "formats/common/MeshBuilding.h"
#include "formats/common/ParserFile.h"
#include "platform/core/ByteReader.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/threads/ThreadMarks.h"

#include <optional>

namespace {

/// A shape is a list of blocks: "blok", a kind, a size, and that many bytes. A block of size 0 ends it.
struct Shape {
    std::optional<CRGBColor> color;
    CString name;
    bool isCurve = false;
    bool isHidden = false;
    std::vector<C3DTPoint<float>> points;
    // The sizes add up to the number of corners, also after damaged geometry, as a size is stored
    // only when its corners are there to be read.
    std::vector<uint32_t> sizes; // of the faces
    std::vector<int> corners;    // of all faces
    C3DSceneNode* group = nullptr;
};

class CReader {
public:
    CReader(C3DScene& scene, IoFile& file, CSceneImportOptions& options)
        : m_scene(scene), m_file(file), m_options(options), m_text(file.GetText()), m_in(m_text, std::endian::big) {}

    /// False when this is no such file.
    bool Read();

private:
    // Tells ReadGroup whether a block of size 0 closed the shape or something else did.
    enum class End { MARKED, OPEN };

    /// Adds the shape below the parent.
    End ReadShape(C3DSceneNode* parent, int depth);
    void ReadName(CByteReader block, Shape& shape) const;
    static bool ReadGeometry(CByteReader& block, Shape& shape);
    void ReadGroup(C3DSceneNode* parent, Shape& shape, int depth);
    void GoToEndOfFileMark();
    void AddShape(C3DSceneNode* parent, const Shape& shape);
    C3DSceneNode* AddNode(C3DSceneNode* parent, const CString& name, C3DBaseObject* object);

    C3DScene& m_scene;
    IoFile& m_file;
    CSceneImportOptions& m_options;
    // Must stand before m_in, which is built on it.
    std::string_view m_text;
    CByteReader m_in;
    // Counts groups too, and gives the number for shapes whose name is empty.
    int m_nextNode = 1;
};

// Only the first word decides about the format. A file that breaks off later still gives the
// shapes read so far.
bool CReader::Read() {
    if (m_in.U32() != "AMAP"_4cc) return false;
    m_in.U32();
    while (!ShouldCancelThread() && m_in.BytesLeft() > 0 && m_in.U32() == "BLOK"_4cc) {
        const uint32_t kind = m_in.U32(), size = m_in.U32();
        // A size beyond the end of the file is cut to what is left.
        const size_t end = m_in.Position() + std::min<size_t>(size, m_in.BytesLeft());
        if (kind == "SHAP"_4cc) ReadShape(nullptr, 0);
        // A shape may go on behind its block.
        if (m_text.substr(m_in.Position(), 4) != "BLOK") m_in.Seek(std::max(end, m_in.Position()));
    }
    return true;
}

CReader::End CReader::ReadShape(C3DSceneNode* parent, int depth) {
    constexpr int kDeepest = 100;
    Shape shape;
    End result = End::OPEN;
    // The mark, the kind and the size take 4 bytes each.
    while (!ShouldCancelThread() && m_in.BytesLeft() >= 12) {
        const uint32_t mark = m_in.U32();
        if (mark != "blok"_4cc) {
            // Any other word ends the shape too, but this one begins what follows it.
            if (mark == "BLOK"_4cc) m_in.Seek(m_in.Position() - sizeof mark);
            break;
        }
        const uint32_t kind = m_in.U32(), size = m_in.U32();
        if (size == 0) {
            result = End::MARKED;
            break;
        }
        const size_t content = m_in.Position(), end = content + std::min<size_t>(size, m_in.BytesLeft());
        // Sub also moves m_in past the block, so unknown kinds are skipped without more ado, and
        // groups and nested shapes must first go back to the content.
        CByteReader block = m_in.Sub(end - content);
        if (kind == "colr"_4cc) {
            const uint8_t red = block.U8(), green = block.U8(), blue = block.U8();
            shape.color = CRGBColor{red, green, blue};
        } else if (kind == "name"_4cc) {
            ReadName(block, shape);
        } else if (kind == "geom"_4cc) {
            if (!ReadGeometry(block, shape))
                m_options.AddLogInfo(IoLogInfo::warning, FormatString(TEXT_DAMAGED_PART, block.FailedAt()));
        } else if (kind == "grup"_4cc && depth < kDeepest) {
            m_in.Seek(content);
            ReadGroup(parent, shape, depth);
        } else if (kind == "ctrl"_4cc && depth < kDeepest) {
            m_in.Seek(content);
            // The nested shape gets the same parent as this one, not this shape itself.
            ReadShape(parent, depth + 1);
            m_in.Seek(std::max(end, m_in.Position()));
            // The next round reads the mark as a word other than blok, which ends this shape.
            GoToEndOfFileMark();
        }
    }
    AddShape(parent, shape);
    return result;
}

void CReader::ReadName(CByteReader block, Shape& shape) const {
    // The name takes 20 bytes at most and ends at the first zero, if there is one.
    const std::string_view text = block.Text(std::min<size_t>(block.BytesLeft(), 20));
    shape.name = m_file.GetTextFile().Decode(text.substr(0, text.find('\0')));
    if (shape.name.IsEmpty()) shape.name = FormatString(L"%s %d", LoadStringW(TEXT_OBJECT), m_nextNode);
}

bool CReader::ReadGeometry(CByteReader& in, Shape& shape) {
    constexpr unsigned kIsOpen = 1, kIsHidden = 8;
    const unsigned flags = in.U8();
    shape.isCurve = in.U8() != 0;
    // The byte is on the left of the ||, so it is read whatever the flags say and the counts
    // behind it stay in place.
    shape.isHidden = in.U8() == 0 || flags & kIsHidden;
    const uint32_t points = in.U32(), items = in.U32(), faces = in.U32(), numbers = in.U32();
    in.Skip(4 * sizeof(uint32_t) + 4);

    shape.points.clear();
    shape.sizes.clear();
    shape.corners.clear();
    // Checked before memory is reserved, so a damaged count cannot ask for more than the block
    // could fill. Each point takes 16 bytes, of which the last 4 are passed over.
    if (!in.CheckCount(points, 4 * sizeof(float))) return false;
    shape.points.reserve(points + 1);
    for (uint32_t i = 0; i < points; i++) {
        const float x = in.F32(), y = in.F32(), z = in.F32();
        in.F32();
        shape.points.push_back({x, y, z});
    }
    // A closed curve repeats its first point at the end, so 4 points become 5. The reserve above
    // already has room for it.
    if (shape.isCurve && !(flags & kIsOpen) && points > 0) shape.points.push_back(C3DTPoint<float>(shape.points[0]));

    if (!in.CheckCount(items, 8) || !in.Skip(items * size_t(8))) return false;
    if (!in.CheckCount(numbers, sizeof(uint32_t))) return false;
    for (uint32_t face = 0; face < faces; face++) {
        const uint32_t size = in.U32();
        if (in.Failed() || !in.CheckCount(size, sizeof(uint32_t))) return false;
        shape.sizes.push_back(size);
        for (uint32_t i = 0; i < size; i++) shape.corners.push_back(in.I32());
    }
    return true;
}

// Children are read from m_in itself and not from a block of their own, so the group ends where
// its last child does.
void CReader::ReadGroup(C3DSceneNode* parent, Shape& shape, int depth) {
    const uint32_t children = m_in.U32();
    shape.group = AddNode(parent, CString(), new C3DGroup);
    for (uint32_t i = 0; i < children; i++) {
        const size_t start = m_in.Position();
        // The count comes from the file and may be far too high. A child that moves nothing, as at
        // the end of the file or before an outer block, ends the loop.
        if (ReadShape(shape.group, depth + 1) == End::MARKED || m_in.Position() == start) break;
    }
}

void CReader::GoToEndOfFileMark() { m_in.Seek(std::min(m_text.find("eof ", m_in.Position()), m_text.size())); }

void CReader::AddShape(C3DSceneNode* parent, const Shape& shape) {
    // Without points only a group can be named. With points the name goes to the object, which is
    // added beside the group.
    if (shape.points.empty()) {
        if (shape.group && !shape.name.IsEmpty()) shape.group->SetName(shape.name);
        return;
    }
    // Loose points that are neither a curve nor have faces give no node.
    if (shape.sizes.empty() && !shape.isCurve) return;
    uint32_t material = 0;
    if (shape.color) {
        C3DMaterial& colored = AddMatteMaterial(m_scene);
        colored.SetDiffuseColor(0, *shape.color);
        material = colored.GetMaterialID();
    }
    C3DPointList* points = MakePointList(shape.points);
    C3DBaseObject* object;
    // Faces come first: a shape marked as a curve still becomes a mesh if it has any.
    if (shape.sizes.empty()) {
        object = MakeCurve(points, material);
    } else {
        auto* faces = new C3DFaceList;
        SetFaces(*faces, shape.sizes, shape.corners);
        std::ranges::fill(faces->GetMaterials(), material);
        object = new C3DObject(points, faces, nullptr);
    }
    AddNode(parent, shape.name, object)->SetFlag(NODE_HIDDEN, shape.isHidden);
}

C3DSceneNode* CReader::AddNode(C3DSceneNode* parent, const CString& name, C3DBaseObject* object) {
    m_nextNode++;
    return AddNamedNode(m_scene, parent, object, name);
}

}

C3DScene* CAmapiIo::Read(const CString& fileName, CSceneImportOptions& options) {
    CParserFile file(fileName, CParserFile::READ);
    CRef<C3DScene> scene(C3DScene::Create());
    if (!CReader(*scene, file, options).Read()) return Fail(IO_BAD_FORMAT, options);
    // When cancelled, the loops just stop and Read still returns true, so without this a partial
    // scene would count as complete.
    ThrowIfCancelled();
    return scene.Detach();
}
