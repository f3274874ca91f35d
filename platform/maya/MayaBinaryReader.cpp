/*
 * Reads Maya's binary format, a tree of big-endian IFF chunks, into the graph by way of
 * `CMayaLoader`. Groups are walked recursively, and a group's type tells which kind of node its
 * creating chunk makes. The node made or selected last receives the values in the chunks after it,
 * until another group begins. Where the data ends too early the walk stops, what was read before
 * stays, and the loader is told.
 */
#include "platform/core/IffChunk.h"
#include "platform/core/Lookup.h"
#include "platform/core/Numbers.h"
#include "platform/maya/MayaFile.h"

namespace {

std::string GetNodeType(std::string_view tag, std::string_view name) {
    // clang-format off
    static const std::unordered_map<std::string_view, std::string_view> kTypes{
        {"XFRM", "transform"}, {"JOIN", "joint"}, {"DMSH", "mesh"}, {"NSRF", "nurbsSurface"}, {"NCRV", "nurbsCurve"},
        {"SHAD", "shadingEngine"}, {"RLAM", "lambert"}, {"RPHO", "phong"}, {"RPHE", "phongE"}, {"RBLN", "blinn"},
        {"RTFT", "file"}, {"RPL2", "place2dTexture"}, {"GPID", "groupId"}, {"GRPP", "groupParts"},
        {"TGEO", "transformGeometry"}, {"PTWK", "polyTweak"}, {"FSCL", "skinCluster"}, {"FBLS", "blendShape"},
        {"FMPT", "tweak"}, {"PCUB", "polyCube"}, {"PMES", "polyPlane"}, {"PSPH", "polySphere"}, {"PCON", "polyCone"},
        {"PCYL", "polyCylinder"}, {"PTOR", "polyTorus"}, {"PPIP", "polyPipe"}, {"DECT", "deleteComponent"},
        {"PSOE", "polySoftEdge"}, {"PCPV", "polyColorPerVertex"}, {"PSMF", "polySmoothFace"},
        {"PEXF", "polyExtrudeFace"},
    };
    // clang-format on
    if (const std::string_view* type = FindValue(kTypes, tag)) return std::string(*type);
    // Steps of a history are named after their type, with a number, unless the user has changed that.
    const bool isStep = name.starts_with("poly") || name.starts_with("makeNurb");
    // With an unlisted tag, "polySplit3" gives "polySplit". Any other name gives the tag itself as
    // type.
    return std::string(isStep ? name.substr(0, name.find_last_not_of("0123456789") + 1) : tag);
}

/// A count of words, and the words.
template <class Element> std::vector<Element> ReadArray(CByteReader& in) {
    const uint32_t words = in.U32();
    // Checked before the vector is sized, so that a wrong count cannot ask for a huge allocation.
    if (!in.CheckCount(words, 4)) return {};
    CByteReader data = in.Sub(size_t(words) * 4);
    // The count is in words, not elements: 12 words make 4 elements of three floats. Words left
    // over at the end fill no element and are passed over with the rest of `data`.
    std::vector<Element> elements(data.Size() / sizeof(Element));
    for (Element& element : elements) {
        if constexpr (std::is_arithmetic_v<Element>)
            element = data.Read<Element>();
        else
            for (auto& part : element) part = data.Read<typename Element::value_type>();
    }
    return elements;
}

std::unique_ptr<CMayaMesh> ReadMesh(CByteReader& in) {
    // The top bit of an edge's first point marks it as hard. In a corner's word the upper three
    // bits are flags, and the 29 below are the edge's index.
    constexpr uint32_t kHard = 1u << 31, kBackwards = 1u << 31, kEndsLoop = 1u << 30, kEndsFace = 1u << 29;
    auto mesh = std::make_unique<CMayaMesh>();
    mesh->points = ReadArray<MayaFloat3>(in);
    for (const auto& [from, to] : ReadArray<std::array<uint32_t, 2>>(in))
        mesh->edges.push_back({int(from & ~kHard), int(to & ~kHard), !(from & kHard)});
    // The flags stand on the last corner of a loop or face, so a start is noted when the next word
    // arrives. Beginning with `kEndsFace` makes the first word open a face. If the third and sixth
    // of six words end faces, the starts are 0 and 3, and none is added after the last word.
    uint32_t before = kEndsFace;
    for (const uint32_t word : ReadArray<uint32_t>(in)) {
        if (before & (kEndsFace | kEndsLoop))
            (before & kEndsFace ? mesh->faceStarts : mesh->holeStarts).push_back(uint32_t(mesh->GetCornerCount()));
        const int edge = int(word & (kEndsFace - 1));
        mesh->cornerEdges.push_back(word & kBackwards ? ~edge : edge);
        before = word;
    }
    if (in.Failed()) mesh->cornerEdges.push_back(INT32_MAX); // an edge that no mesh has: it counts as damaged

    mesh->normals = ReadArray<MayaFloat3>(in);
    // These words are not used, but must be read to reach the sets behind them.
    if (!mesh->normals.empty()) ReadArray<uint32_t>(in);
    const uint32_t sets = in.U32();
    for (uint32_t i = 0; i < sets && !in.Failed(); i++) {
        // The copy of the reader looks ahead without moving `in`. A small big-endian number begins
        // with a zero byte, which a name that is not empty cannot.
        if (CByteReader(in).U8() == 0) in.Skip(4); // a number, where no name begins
        CMayaUVSet set;
        set.name = in.ZeroEnded();
        set.values = ReadArray<std::array<float, 2>>(in);
        set.ids = ReadArray<int>(in);
        // A set that the data breaks off in is left out.
        if (!in.Failed()) mesh->uvSets[int(i)] = std::move(set);
    }
    return mesh;
}

// Each list has a kind, a count and that many pairs of first and last index, 8 bytes a pair. Pairs
// of other kinds are read as well, so that the next list is found.
void ReadComponents(CByteReader& in, CMayaAttribute& attribute) {
    for (uint32_t lists = in.U32(); lists > 0 && !in.Failed(); lists--) {
        const uint32_t kind = in.U32(), count = in.U32();
        if (!in.CheckCount(count, 8)) return;
        for (uint32_t i = 0; i < count; i++) {
            const int first = in.I32(), last = in.I32();
            // A negative start means the whole mesh.
            const MayaRange range = first < 0 ? MayaRange{0, INT32_MAX} : MayaRange{first, last};
            if (kind == "CMDF"_4cc) attribute.faces.push_back(range);
            if (kind == "CMDE"_4cc) attribute.edges.push_back(range);
            if (kind == "CMDV"_4cc) attribute.points.push_back(range);
        }
    }
}

class CBinaryReader {
public:
    CBinaryReader(CMayaLoader& loader, bool isWide) : m_loader(loader), m_isWide(isWide) {}

    /// False when the chunks end too early; the whole ones have been read then.
    bool ReadChunks(CByteReader& in, std::string_view groupType, int depth);

private:
    void ReadChunk(uint32_t tag, CByteReader& in, std::string_view groupType);
    void ReadValue(uint32_t tag, CByteReader& in);

    CMayaLoader& m_loader;
    bool m_isWide;
    // Null at the start of a group and after selecting an unknown node; values are then ignored.
    CMayaNode* m_current = nullptr;
};

bool CBinaryReader::ReadChunks(CByteReader& in, std::string_view groupType, int depth) {
    constexpr int kDeepest = 16;
    // In files that begin with FOR8, chunks are filled up to multiples of 8 bytes, otherwise 4.
    const size_t alignment = m_isWide ? 8 : 4;
    while (in.BytesLeft() > 0) {
        IffChunk chunk = m_isWide ? IffChunk::ReadWide(in, IFF_UNPADDED) : IffChunk::Read(in, IFF_UNPADDED);
        // Nesting that goes too deep is treated like a file that was cut short, which also bounds
        // the recursion.
        if (in.Failed() || depth > kDeepest) return false;
        const uint32_t tag = chunk.id;
        if (tag == "FOR4"_4cc || tag == "FOR8"_4cc || tag == "LIS4"_4cc || tag == "LIS8"_4cc) {
            const std::string_view type = chunk.body.Text(4);
            if (depth == 0 && type != "Maya") throw CMayaError(CMayaError::damaged);
            if (type == "FREF") m_loader.GetGraph().NoteLoss(MayaLoss::reference, "?");
            m_current = nullptr;
            // The contents are read before `isCut` is tested, so the whole chunks inside a broken
            // group still count.
            if (!ReadChunks(chunk.body, type, depth + 1) || chunk.isCut) return false;
            // Whatever follows the outermost group is ignored.
            if (depth == 0) break;
        } else {
            if (chunk.isCut) return false;
            ReadChunk(tag, chunk.body, groupType);
            // The negated size is unsigned, so the remainder is the padding: a body of 10 bytes
            // gets 2 with an alignment of 4, and 6 with 8. The last chunk may lack it.
            in.Skip(std::min<size_t>(-chunk.body.Size() % alignment, in.BytesLeft())); // groups have no padding
        }
    }
    return true;
}

void CBinaryReader::ReadChunk(uint32_t tag, CByteReader& in, std::string_view groupType) {
    switch (tag) {
    case "CREA"_4cc: {
        constexpr uint8_t kNoParent = 0x80;
        const uint8_t flags = in.U8();
        // The parent's name is read only if the flag allows it, and after the node's own name, as
        // the two lie in that order.
        const std::string_view name = in.ZeroEnded(), parent = flags & kNoParent ? "" : in.ZeroEnded();
        m_current = &m_loader.CreateNode(GetNodeType(groupType, name), name, parent);
        break;
    }
    case "SLCT"_4cc: m_current = m_loader.Find(in.Text(in.Size())).GetNode(); break;
    case "PRNT"_4cc:
    case "CWFL"_4cc: {
        // Both chunks have a byte of flags and two names: child and parent, or source and target
        // plug. The flag matters for connections only.
        constexpr uint8_t kAppend = 0x1;
        const uint8_t flags = in.U8();
        const std::string_view first = in.ZeroEnded(), second = in.ZeroEnded();
        if (tag == "PRNT"_4cc)
            m_loader.AddParent(first, second, false);
        else
            m_loader.Connect(first, second, flags & kAppend);
        break;
    }
    case "FREF"_4cc: m_loader.GetGraph().NoteLoss(MayaLoss::reference, std::string(in.ZeroEnded())); break;
    default:
        if (m_current) ReadValue(tag, in);
    }
}

void CBinaryReader::ReadValue(uint32_t tag, CByteReader& in) {
    // Takes the attribute's name and the byte after it off the chunk, so it must run before the
    // value is read, and just once.
    const auto store = [&]() -> CMayaAttribute& {
        const std::string plug = m_loader.GetPlug({}, in.ZeroEnded());
        in.Skip(1);
        return m_current->Store(plug);
    };
    switch (tag) {
    case "DBLE"_4cc:
    case "DBL2"_4cc:
    case "DBL3"_4cc:
    case "CMPD"_4cc:
    case "MATR"_4cc:
        // The number of values follows from the size: 24 bytes left are three doubles.
        for (auto& numbers = store().runs.back().numbers; in.BytesLeft() >= 8;) numbers.push_back(in.F64());
        break;
    case "FLT2"_4cc:
    case "FLT3"_4cc:
        for (auto& numbers = store().runs.back().numbers; in.BytesLeft() >= 4;) numbers.push_back(in.F32());
        break;
    case "STR "_4cc: {
        CMayaAttribute& attribute = store();
        attribute.text = in.ZeroEnded();
        break;
    }
    case "CMP#"_4cc: ReadComponents(in, store()); break;
    case "MESH"_4cc:
        // Called to get past the name and to record the attribute; the geometry goes to the node's
        // mesh.
        store();
        m_current->mesh = ReadMesh(in);
        break;
    }
}

}

void ReadMayaBinary(std::string_view bytes, CMayaLoader& loader) {
    CByteReader in(bytes, std::endian::big);
    if (!CBinaryReader(loader, bytes.starts_with("FOR8")).ReadChunks(in, {}, 0)) loader.NoteCutShort();
}
