/*
 * Turns the facets of a file into scene objects whose triangles have three points each of their
 * own. CStlIo::Read tells the binary form from the text form, then lets CBinaryReader make one
 * object or CTextReader one for each solid that has triangles. Both build the mesh with
 * AddTriangles, fill in the points and then, if wanted, call AddNormals, which needs those points.
 * Coordinates that lie far out are counted from a nearer origin, which goes to MoveScene at the
 * end. The readers hold views of the opened file's bytes, so the file has to outlive them.
 */
#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/math/Geometry.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/Texts.h"
#include "3dzor/scene/editing/FarOrigin.h"
#include "3dzor/scene/io/FileGaps.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "formats/common/MeshBuilding.h"
#include "formats/common/ParserFile.h"
#include "formats/formatpack/stl/StlFacets.h"
#include "formats/formatpack/stl/StlIo.h"
#include "platform/core/Words.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/threads/Parallel.h"
#include "zortools/foundation/threads/ThreadMarks.h"

#include <array>
#include <atomic>
#include <climits>
#include <cmath>
#include <cstring>
#include <numeric>
#include <optional>

using namespace stl;

namespace {

// Rounds up, so that value * 31 / 255, as used in saving, doesn't fall below the five bits again:
// 1 becomes 9, and 9 * 31 / 255 is 1.09, while 8 would give 0.97. Higher bits are masked off, so
// callers may pass a shifted value as it is.
uint8_t FromFiveBits(unsigned value) { return static_cast<uint8_t>(((value & 31) * 255 + 30) / 31); }

// Expects red in the lowest bits, so 0x7C00 is pure blue. kHasColor lies above the three colours
// and has no effect here.
CRGBColor GetColor(unsigned bits) { return {FromFiveBits(bits), FromFiveBits(bits >> 5), FromFiveBits(bits >> 10)}; }

/// A node whose mesh consists of that many triangles; the caller fills in the points, three for each.
C3DObject& AddTriangles(C3DScene& scene, const CString& name, size_t count) {
    // Corners are int indices and each triangle takes three, so 3 * count has to fit into an int;
    // the limit is 715827882 triangles.
    if (count > INT_MAX / 3) throw std::length_error("more triangles than a mesh can hold");
    auto* faces = new C3DFaceList;
    const std::span<int> corners = faces->SetTriangles(count);
    // Corner k uses point k, so triangle n owns the points 3n, 3n + 1 and 3n + 2. Callers rely on
    // this order when they fill in the points.
    std::iota(corners.begin(), corners.end(), 0);
    auto* points = new C3DPointList;
    points->SetSize(static_cast<int>(3 * count));
    auto* object = new C3DObject(points, faces, nullptr);
    AddNamedNode(scene, nullptr, object, name);
    return *object;
}

/// Gives each triangle the normal that getNormal(facet) returns, or its own where that is none.
template <class GetNormal> void AddNormals(C3DObject& object, const GetNormal& getNormal) {
    const C3DFaceList& faces = *object.GetFaceList();
    const std::span<const C3DTPoint<float>> points = object.GetPointList()->GetPoints();
    auto* channel = new CSpecNormalChannel;
    const std::span<int> corners = channel->GetFaceList()->SetTriangles(size_t(faces.GetSize()));
    channel->GetNormalVectorList()->SetSize(faces.GetSize());
    const auto normals = channel->GetNormalVectorList()->GetPoints();
    // One test turns down lengths that are zero, infinite, not a number or too small to divide by
    // with full precision. A facet with "normal 0 0 0" therefore gets the normal of its corners.
    const auto isDirection = [](const C3DTVector<float>& vector) {
        return std::isnormal(std::hypot(vector.x, vector.y, vector.z));
    };
    for (size_t facet = 0; facet < normals.size(); facet++) {
        // The channel has one normal for each triangle, and all three corners refer to it, which
        // gives flat shading.
        std::fill_n(&corners[3 * facet], 3, int(facet));
        normals[facet] = getNormal(facet);
        if (!isDirection(normals[facet])) normals[facet] = GetPolygonNormal(faces.GetCorners(facet), points, true);
        if (!isDirection(normals[facet])) normals[facet] = {0, 0, 1}; // without area
    }
    object.AddChannel(channel);
}

void CountFrom(C3DScene& scene, const C3DTVector<float>& origin) {
    for (const auto& [node, object] : WalkGeometry(scene)) {
        for (C3DTPoint<float>& point : object->GetPointList()->GetPoints()) point -= origin;
        object->Invalidate(UPDATE_POINTS);
    }
}

// Reads facets of 50 bytes from a view of the whole file, which must have at least kHeaderSize
// bytes. The constructor settles what the colour bits mean, because GetColorBits, HasColor and
// GetFacetColor depend on it.
class CBinaryReader {
public:
    // The members are initialised in the order of their declaration, and m_count needs the two
    // before it. It is limited to the facets that are there: with 120 bytes after the header and a
    // claim of 5, two are read and IsCutShort is true.
    explicit CBinaryReader(std::span<const std::byte> bytes)
        : m_facets(bytes.subspan(kHeaderSize)), m_claimed(Read<uint32_t>(bytes.data() + kTextSize)),
          m_count(std::min<size_t>(m_claimed, m_facets.size() / kFacetSize)) {
        const std::string_view text(reinterpret_cast<const char*>(bytes.data()), kTextSize);
        // Our own text holds kObjectColor too, followed by 255 for each colour. Without leaving
        // here, a file whose facets are all black, 0x8000, could be taken for one with a white
        // object.
        if (text.starts_with(kOurName)) return;
        // Without a mark, color has wrapped round and means nothing; it is used only after the
        // test for npos. The three colour bytes must lie within the text: a mark at 71 puts them
        // at 77 to 79, one at 72 is too late.
        const size_t mark = text.find(kObjectColor), color = mark + kObjectColor.size();
        m_hasBlueFirst = mark == text.npos;
        if (m_hasBlueFirst || color + 3 > kTextSize) return;
        // Some programs announce a colour for the object, and still mark the facets that have their own.
        unsigned marked = 0;
        // The object's colour counts only if the marked facets all have the same bits, either
        // 0x8000 or 0xFFFF. A single 0x801F, or a mix of those two, shows that facets have colours
        // of their own, and m_objectColor stays empty.
        for (size_t facet = 0; facet < m_count; facet++) {
            const unsigned bits = GetColorBits(facet);
            if (!(bits & kHasColor)) continue;
            if ((bits != kHasColor && bits != 0xFFFF) || (marked && marked != bits)) return;
            marked = bits;
        }
        m_objectColor = CRGBColor(reinterpret_cast<const uint8_t*>(&text[color]), 3);
    }

    size_t GetCount() const { return m_count; }
    bool IsCutShort() const { return m_count < m_claimed; }
    bool HasExactLength() const { return m_facets.size() == m_claimed * kFacetSize; }
    /// Anything long enough could be facets. Real ones fill the file exactly, or at least have proper normals.
    bool IsPlausible() const {
        if (HasExactLength()) return true;
        for (size_t facet = 0; facet < std::min<size_t>(m_count, 100); facet++) {
            const auto normal = Read<std::array<float, 3>>(At(facet));
            const double length = std::hypot(normal[0], normal[1], normal[2]);
            // Written as a negation so that a length that is not a number fails as well. Zero is
            // accepted, since facets may leave their normal out.
            if (!(length == 0 || std::abs(length - 1) < 0.01)) return false;
        }
        return m_count > 0;
    }

    // Needs at least one facet, as the colour of the first is read to compare the others with.
    void ReadInto(C3DScene& scene, bool allChannels) const {
        C3DObject& object = AddTriangles(scene, LoadStringW(TEXT_OBJECT), m_count);
        const auto points = object.GetPointList()->GetPoints();
        const unsigned firstColor = GetColorBits(0);
        // Several threads may write this at once, but they only ever set it to false, so their
        // order doesn't matter.
        std::atomic<bool> hasOneColor = true;
        ParallelFor(m_count, kGrain, [&](size_t begin, size_t end) {
            for (size_t facet = begin; facet < end; facet++) {
                float corners[9];
                std::memcpy(corners, At(facet) + kCornersAt, sizeof corners);
                for (size_t i = 0; i < 3; i++)
                    points[3 * facet + i] = {corners[3 * i], corners[3 * i + 1], corners[3 * i + 2]};
                if (GetColorBits(facet) != firstColor) hasOneColor = false;
            }
        });
        // Has to follow the loop above: where a stored normal is unusable, AddNormals works it out
        // from the points.
        if (allChannels)
            AddNormals(object, [&](size_t facet) {
                const auto [x, y, z] = Read<std::array<float, 3>>(At(facet));
                return C3DTVector<float>(x, y, z);
            });
        const bool isColored = firstColor != 0 && HasColor(firstColor); // an object of zeros is not black
        // Facets that differ in their bits need a colour channel whatever the options say. A
        // single colour goes into a material for all faces, unless all channels are wanted.
        if (!hasOneColor || (allChannels && isColored)) {
            ReadColors(object);
        } else if (isColored) {
            C3DMaterial& material = AddMatteMaterial(scene);
            material.SetDiffuseColor(0, GetFacetColor(firstColor));
            std::ranges::fill(object.GetFaceList()->GetMaterials(), material.GetMaterialID());
        }
    }

private:
    // Copies the bytes instead of casting the pointer, because facets of 50 bytes leave many of
    // the floats unaligned.
    template <class T> static T Read(const std::byte* from) {
        T value;
        std::memcpy(&value, from, sizeof value);
        return value;
    }
    const std::byte* At(size_t facet) const { return m_facets.data() + facet * kFacetSize; }
    unsigned GetColorBits(size_t facet) const {
        const unsigned bits = Read<uint16_t>(At(facet) + kColorAt);
        // Swaps red and blue where blue comes first, and keeps kHasColor and green with 0x83E0. So
        // 0xFC00, red in such a file, becomes 0x801F, and the rest of the class can count on red
        // being lowest.
        return m_hasBlueFirst ? (bits & 0x83E0) | (bits & 31) << 10 | (bits >> 10 & 31) : bits;
    }
    // With an object colour, the flag has the opposite sense: marked facets take the colour of the
    // object, and those without the mark hold their own. So all facets count as coloured then.
    bool HasColor(unsigned bits) const { return m_objectColor || bits & kHasColor; }
    CRGBColor GetFacetColor(unsigned bits) const {
        return m_objectColor && bits & kHasColor ? *m_objectColor : GetColor(bits);
    }

    void ReadColors(C3DObject& object) const {
        auto* channel = new CVCChannel;
        const std::span<int> corners = channel->GetVCFaceList()->SetTriangles(m_count);
        const std::span<unsigned> flags = channel->GetVCFaceList()->GetFlags();
        // One entry for each possible pattern of 16 bits, -1 until it is met, so equal facets
        // share a value. The bits 0x801F, 0x801F, 0xFC00 give the values 0, 0, 1.
        std::vector<int> valueOfColor(0x10000, -1);
        for (size_t facet = 0; facet < m_count; facet++) {
            const unsigned bits = GetColorBits(facet);
            // A facet without colour is skipped in the channel, but its corners still get a valid
            // index below.
            if (!HasColor(bits)) flags[facet] |= FACE_SKIPPED;
            int& value = valueOfColor[bits];
            if (value == -1) value = channel->GetVCPointList()->Add(GetFacetColor(bits));
            std::fill_n(&corners[3 * facet], 3, value);
        }
        object.AddChannel(channel);
        object.SetGlobalVCChannel(channel->GetChannelID(), 1);
    }

    std::span<const std::byte> m_facets;
    size_t m_claimed;
    size_t m_count;
    bool m_hasBlueFirst = false;
    std::optional<CRGBColor> m_objectColor; // when given, it is that of the facets with kHasColor
};

/// Walks the words of a text file:
///     solid name
///         facet normal 0 0 1
///             outer loop
///                 vertex 0 0 0
///                 ...
///             endloop
///         endfacet
///     endsolid name
/// Only the words that matter are looked at, so missing normals or other line breaks do no harm. A "#" begins
/// a comment.
class CTextReader {
public:
    explicit CTextReader(std::string_view text, bool withNormals = false, const C3DTVector<float>& origin = {})
        : m_words(text), m_withNormals(withNormals), m_origin(origin) {}

    // The first word alone is not enough, since the free text of a binary file may be "solid" as
    // well; a zero byte among the first 512 gives such a file away.
    static bool IsText(std::string_view text) {
        const std::string_view start = text.substr(0, 512);
        return IsSameWord(Words(text).NextWord(), "solid") && start.find('\0') == start.npos;
    }

    /// Whether the text ended within a facet.
    bool IsCutShort() const { return m_isInFacet; }
    /// The first coordinate that holds more than its number, as "1,5" does; else empty.
    std::string_view GetCutNumber() const { return m_cutNumber; }

    // A solid is added when the next one begins or the text ends, not at "endsolid", so a missing
    // "endsolid" loses nothing. That is why AddSolid comes before the new name is read: it still
    // needs the old one.
    void ReadInto(C3DScene& scene, const CStdioFileEx& file) {
        CString name;
        while (true) {
            const std::string_view word = m_words.NextWord();
            if (word.empty() || IsSameWord(word, "solid")) AddSolid(scene, name);
            if (word.empty()) return;
            if (IsSameWord(word, "solid")) {
                const std::string_view line = m_words.RestOfLine();
                // RestOfLine is cut at "#" by hand, so "solid part # left" is named "part" once
                // AddSolid has trimmed it.
                name = file.Decode(line.substr(0, line.find('#')));
            } else if (IsSameWord(word, "endsolid")) {
                // The name is passed over unread, as it might contain a word such as "vertex" or
                // "facet".
                m_words.RestOfLine();
            } else if (IsSameWord(word, "facet")) {
                // Starts afresh, so corners of a facet that never reached "endloop" are dropped,
                // and a facet without a normal doesn't inherit the previous one.
                m_isInFacet = true;
                m_loop.clear();
                m_normal = C3DTVector<float>();
            } else if (IsSameWord(word, "vertex")) {
                m_loop.push_back(ReadCorner());
            } else if (m_withNormals && IsSameWord(word, "normal")) {
                m_normal = ReadVector();
            } else if (IsSameWord(word, "endloop") && !AddLoop()) {
                // The solid being read is not added then. CStlIo::Read throws soon after, so the
                // partial scene isn't returned.
                return;
            }
        }
    }

private:
    using Words = CWordReader<IsAsciiSpace, '#'>;

    C3DTPoint<float> ReadVector() {
        float values[3] = {};
        for (float& value : values) m_words.ReadNumber(value);
        return {values[0], values[1], values[2]};
    }

    C3DTPoint<float> ReadCorner() {
        C3DTPoint<float> corner;
        for (int axis = 0; axis < 3; axis++) {
            // Takes a whole word for each axis, so a malformed number can't shift the ones after
            // it. In "1,5 2 3" the first word leaves two characters after the 1 and is noted as
            // cut; in "1, 2, 3" one comma is left, which is accepted.
            const std::string_view word = m_words.NextWord();
            const char* const end = word.data() + word.size();
            const ptrdiff_t rest = end - ParseNumber(word.data(), end, corner[axis]);
            // Subtracts in double before rounding to float. Near 1000000 floats are 0.0625 apart,
            // so 1000000.123 would become 1000000.125, but counted from 1000000 it keeps its
            // 0.123.
            if (double exact = 0; m_origin[axis] != 0) {
                ParseNumber(word.data(), end, exact);
                corner[axis] = float(exact - double(m_origin[axis]));
            }
            if (rest > 1 && m_cutNumber.empty()) m_cutNumber = word; // one character only separates
        }
        return corner;
    }

    /// False when the user cancelled.
    bool AddLoop() {
        // Splits the loop into a fan around its first corner: four corners give 0 1 2 and 0 2 3.
        // Fewer than three give no triangle.
        for (size_t i = 2; i < m_loop.size(); i++)
            m_corners.insert(m_corners.end(), {m_loop[0], m_loop[i - 1], m_loop[i]});
        // Gives the facet's normal to the triangles just added, so that m_normals keeps one entry
        // for every three corners.
        if (m_withNormals) m_normals.resize(m_corners.size() / 3, m_normal);
        m_loop.clear();
        m_isInFacet = false;
        // If the corners grow by three at a time, their number is a multiple of 4096 once in
        // 12288, so the thread is asked after every 4096 triangles.
        return m_corners.size() % 4096 != 0 || !ShouldCancelThread();
    }

    void AddSolid(C3DScene& scene, CString name) {
        if (m_corners.empty()) return;
        if (name.Trim().IsEmpty()) name = LoadStringW(TEXT_OBJECT);
        C3DObject& object = AddTriangles(scene, name, m_corners.size() / 3);
        std::ranges::copy(m_corners, object.GetPointList()->GetPoints().begin());
        if (m_withNormals) AddNormals(object, [&](size_t facet) { return m_normals[facet]; });
        // Both lists are emptied only after AddNormals has used them, and together, or the next
        // solid would get normals of this one.
        m_normals.clear();
        m_corners.clear();
    }

    Words m_words;
    bool m_withNormals;
    C3DTVector<float> m_origin; // that the corners are counted from
    bool m_isInFacet = false;
    std::string_view m_cutNumber;
    C3DTVector<float> m_normal;               // of the facet
    std::vector<C3DTVector<float>> m_normals; // of the solid
    std::vector<C3DTPoint<float>> m_loop;
    std::vector<C3DTPoint<float>> m_corners; // of the solid, three for each triangle
};

}

// The readers give neighbouring triangles separate points, so joining them is left to this weld.
void CStlIo::LoadDefaultOptions(CSceneImportOptions& options) { options.m_forcedFlags = IMPORT_WELD; }

C3DScene* CStlIo::Read(const CString& fileName, CSceneImportOptions& options) {
    std::optional<CParserFile> opened(std::in_place, fileName, CParserFile::READ, IoFile::TEXT);
    // Bytes that look like a byte order mark may just be the start of binary data. If no text
    // follows them, the file is opened again without IoFile::TEXT; emplace closes the first one
    // before it opens the second.
    const bool hasMark = opened->FileGetPosition() > 0 || opened->GetTextFile().IsFileUnicodeText();
    // A binary file may begin with any bytes.
    if (hasMark && !CTextReader::IsText(opened->GetText())) opened.emplace(fileName, CParserFile::READ);
    CParserFile& file = *opened;
    const std::span<const std::byte> bytes = file.GetBytes();
    const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    // This doesn't decide alone: a file of 684 bytes that begins with "solid" is still read as
    // binary if its count is 12, because 84 + 12 * 50 is exactly its length.
    const bool isText = CTextReader::IsText(text);
    C3DTVector<float> origin;
    const bool allChannels = !(options.m_flags & IMPORT_NO_REDUNDANT_CHANNELS);
    CRef<C3DScene> scene(C3DScene::Create());
    bool isCutShort = false;
    // The free text of a binary file may begin with "solid" too.
    if (bytes.size() >= kHeaderSize && (!isText || CBinaryReader(bytes).HasExactLength())) {
        const CBinaryReader binary(bytes);
        if (!binary.IsPlausible()) return Fail(IO_BAD_FORMAT, options);
        if (binary.GetCount() > 0) binary.ReadInto(*scene, allChannels);
        origin = ChooseFarOrigin(*scene);
        // No point has decimals that are lost so far out, but those that a reduction moves will get some.
        if (origin != C3DTVector<float>()) CountFrom(*scene, origin);
        isCutShort = binary.IsCutShort();
    } else {
        if (!isText) return Fail(IO_BAD_FORMAT, options);
        CTextReader reader(text, allChannels);
        reader.ReadInto(*scene, file.GetTextFile());
        origin = ChooseFarOrigin(*scene);
        // Text may have more digits than the floats of the first pass kept, so it is read again
        // into a new scene, with the origin taken off each number before rounding.
        if (origin != C3DTVector<float>()) {
            scene = CRef(C3DScene::Create());
            CTextReader(text, allChannels, origin).ReadInto(*scene, file.GetTextFile());
        }
        isCutShort = reader.IsCutShort();
        if (const std::string_view number = reader.GetCutNumber(); !number.empty())
            options.AddLogInfo(IoLogInfo::error, FormatString(TEXT_NUMBERS_CUT, FromUtf8(number)));
    }
    // Comes before the checks below, since a cancelled text may have left no node and would be
    // reported as a file without information.
    ThrowIfCancelled();
    // The facets read so far are kept, and the message says how many faces there are.
    if (isCutShort) options.AddLogInfo(IoLogInfo::error, FormatString(TEXT_CUT_SHORT, scene->GetFaceNbr()));
    if (scene->GetNodeNbr() == 0) return Fail(IO_NO_INFORMATION, options);
    scene->SetScaleFactor(C3DScene::GetUnitFactor(UNIT_MILLIMETER)); // for which all programs take the numbers
    scene->SetUnitUncertain();
    // The points were counted from this origin, so the scene has to be moved by it to lie where
    // the file has it.
    MoveScene(*scene, origin);
    NoteLeftOut(*scene, {});
    return scene.Detach();
}
