/*
 * Turns a scene into the text of a Wavefront OBJ file and of the material library that it names.
 * The save call prepares the library first and then hands one object after another to a writer,
 * which puts down points, normals, texture coordinates and at last the faces that refer to them by
 * number. These numbers run on from object to object, so the lines must come out in exactly the
 * order in which they were counted. Lines are made on all cores in separate buffers and written in
 * sequence afterwards.
 */
#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/Texts.h"
#include "3dzor/scene/editing/FarOrigin.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "formats/common/ParserFile.h"
#include "formats/common/WriterTools.h"
#include "formats/formatpack/wavefront/WavefrontIo.h"
#include "formats/formatpack/wavefront/WavefrontMaterials.h"
#include "platform/core/WriterName.h"
#include "zortools/foundation/containers/LargeArray.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/threads/Parallel.h"

#include <charconv>
#include <optional>
#include <vector>

namespace {

/// Lines in the making. Each core writes its own, so they share no cache line.
class alignas(64) CLines {
public:
    // Room for the longest shortest-form double, such as -2.2250738585072014e-308. Floats and
    // 32-bit integers take less, which leaves space for the blanks and slashes between them.
    static constexpr size_t kLongestNumber = 24;

    // Keeps the storage, so a buffer soon stops growing when it is used again.
    void Clear() { m_length = 0; }
    std::string_view GetText() const { return {m_text.data(), m_length}; }

    /// The parts of a line are added without further checks.
    void MakeRoom(size_t length) {
        // Doubling what is needed keeps the number of copies small when thousands of lines are
        // added one by one.
        if (m_text.size() < m_length + length) m_text.resize(2 * (m_length + length));
    }
    CLines& operator<<(char c) {
        // Writes past the end of the vector unless MakeRoom has been called for the whole line.
        m_text[m_length++] = c;
        return *this;
    }
    /// Writes as many digits as it takes to read the same number back.
    template <class Number>
    requires std::is_arithmetic_v<Number> CLines& operator<<(Number number) {
        char* const start = m_text.data();
        m_length = size_t(std::to_chars(start + m_length, start + m_text.size(), number).ptr - start);
        return *this;
    }
    /// The same for a coordinate that is counted from an origin.
    void AddCoordinate(float coordinate, float origin) {
        // With an origin the sum must not be formed as a float: near 1,000,000 floats are 0.0625
        // apart, so finer digits of the coordinate would vanish.
        if (origin == 0) return void(*this << coordinate);
        char* const start = m_text.data();
        m_length = size_t(WriteFarCoordinate(start + m_length, start + m_text.size(), coordinate, origin) - start);
    }

private:
    std::vector<char> m_text;
    size_t m_length = 0;
};

/// A channel of a mesh as the file has it: its values are numbered, but for those that no face uses.
class CWrittenChannel {
public:
    /// Writes nothing.
    CWrittenChannel() = default;
    /// Numbers the values from `next` on, which moves behind them.
    CWrittenChannel(const CChannel& channel, uint32_t& next)
        : m_faces(channel.GetFaceList()), m_numbers(size_t(channel.GetPointList()->GetSize()), kUnused) {
        // First pass: marks what the corners of valid faces name. The marks are replaced by real
        // numbers in the second pass.
        for (const size_t face : WalkValidFaces(*m_faces))
            for (const int value : m_faces->GetCorners(face)) m_numbers[value] = kUsed;
        // Numbers follow the order of the list. If values 0, 2 and 4 of five are used, 2 is unset
        // and `next` is 7, the result is 7, 0, 0, 0, 8 and `next` becomes 9.
        for (size_t i = 0; i < m_numbers.size(); i++)
            if (m_numbers[i] && !channel.GetPointList()->ElementAt(int(i))->IsFlagSet(POINT_UNSET))
                m_numbers[i] = next++;
            else
                m_numbers[i] = kUnused;
    }

    explicit operator bool() const { return m_faces; }
    bool IsWritten(size_t value) const { return m_numbers[value] != kUnused; }
    /// Whether all corners of the face have values.
    bool HasFace(size_t face) const {
        // One corner without a value is enough to make the whole face go without this channel;
        // otherwise that corner would be written with the number 0, which names nothing.
        return m_faces && m_faces->IsValid(face) &&
               std::ranges::all_of(m_faces->GetCorners(face), [this](int value) { return IsWritten(value); });
    }
    // Only for faces that HasFace accepts: a default channel has no face list to look into.
    uint32_t GetNumber(size_t face, size_t corner) const { return m_numbers[m_faces->GetCorners(face)[corner]]; }

private:
    // 0 can stand for "no number" because numbers in the file start at 1.
    static constexpr uint32_t kUnused = 0, kUsed = 1;

    const CFaceList* m_faces = nullptr;
    CLargeArray<uint32_t> m_numbers;
};

// Holds what lasts from one object to the next, the running numbers and the smoothing state, so a
// single writer must serve the whole file.
class CWriter {
public:
    CWriter(IoFile& file, C3DScene& scene)
        : m_file(file), m_scene(scene), m_hasColors(HasPointColors(scene)), m_pieces(4 * GetCoreCount()) {}

    void WriteText(std::string_view text) { m_file.FileWrite(text.data(), text.size()); }
    void WriteObject(const C3DSceneNode& node, C3DGeomObject& object);

private:
    /// Calls addLine(lines, i) for each i below `count`, on all cores, and writes the lines in their order.
    template <class AddLine> void WriteLines(size_t count, const AddLine& addLine);
    void WritePoints(const C3DSceneNode& node, C3DGeomObject& object);
    CWrittenChannel WriteNormals(C3DGeomObject& object);
    CWrittenChannel WriteTextures(C3DGeomObject& object);

    IoFile& m_file;
    C3DScene& m_scene;
    bool m_hasColors;
    bool m_isSmooth = false; // by the last "s"
    std::vector<CLines> m_pieces;
    // Numbers go on through the whole file.
    uint32_t m_nextPoint = 1, m_nextTexture = 1, m_nextNormal = 1;
};

// Works in rounds: each fills up to m_pieces.size() buffers of 4096 lines side by side, then
// writes them in order, so that memory stays bounded. With 8 cores a round has 32 pieces, or
// 131072 lines. As addLine runs on several threads at once, it may change nothing but the lines it
// is given; it may also add none.
template <class AddLine> void CWriter::WriteLines(size_t count, const AddLine& addLine) {
    constexpr size_t kPiece = 1 << 12;
    for (size_t first = 0; first < count; first += kPiece * m_pieces.size()) {
        // Rounded up: 10000 lines make 9999 / 4096 + 1 = 3 pieces, the last with 1808 lines. A
        // count of 0 never gets here, so the subtraction can't wrap.
        const size_t pieces = std::min((count - first - 1) / kPiece + 1, m_pieces.size());
        ParallelFor(pieces, 1, [&](size_t begin, size_t end) {
            for (size_t piece = begin; piece < end; piece++) {
                m_pieces[piece].Clear();
                const size_t start = first + piece * kPiece;
                for (size_t i = start; i < std::min(start + kPiece, count); i++) addLine(m_pieces[piece], i);
            }
        });
        for (size_t piece = 0; piece < pieces; piece++) WriteText(m_pieces[piece].GetText());
    }
}

// Writes every point, even those that no face uses. That is why a face can find its points by
// adding an offset, without a table like that of CWrittenChannel.
void CWriter::WritePoints(const C3DSceneNode& node, C3DGeomObject& object) {
    const C3DTVector<float> place = GetNodePlace(node);
    std::vector<CRGBColor> colors;
    if (m_hasColors) colors = GetPointColors(object, m_scene);
    const std::span<const C3DTPoint<float>> points = object.GetPointList()->GetPoints();
    WriteText("\n# Coordinates\n");
    WriteLines(points.size(), [&](CLines& lines, size_t i) {
        lines.MakeRoom(6 * CLines::kLongestNumber);
        lines << 'v';
        for (int axis = 0; axis < 3; axis++) (lines << ' ').AddCoordinate(points[i][axis], place[axis]);
        // Colours follow the coordinates as fractions, so the byte 51 becomes 0.2 and 255 becomes
        // 1.
        if (!colors.empty())
            for (const uint8_t part : {colors[i].r, colors[i].g, colors[i].b}) lines << ' ' << float(part) / 255;
        lines << '\n';
    });
    m_nextPoint += uint32_t(points.size());
}

CWrittenChannel CWriter::WriteNormals(C3DGeomObject& object) {
    // Comes before the channel is fetched, since completing the normals may change what the object
    // has.
    if (!HasGivenUpNormals(m_scene)) CompleteNormals(object, m_scene);
    const CSpecNormalChannel* const channel = object.GetChannels()->GetSpecNormalChannel();
    if (!channel) return {};
    const std::span<const C3DTVector<float>> normals = channel->GetNormalVectorList()->GetPoints();
    CWrittenChannel written(*channel, m_nextNormal);
    WriteText("\n# Normals\n");
    WriteLines(normals.size(), [&](CLines& lines, size_t i) {
        // The same test that gave out the numbers decides which lines exist. If the two differed,
        // all later faces would name the wrong normals.
        if (!written.IsWritten(i)) return;
        lines.MakeRoom(4 * CLines::kLongestNumber);
        lines << 'v' << 'n' << ' ' << normals[i].x << ' ' << normals[i].y << ' ' << normals[i].z << '\n';
    });
    return written;
}

CWrittenChannel CWriter::WriteTextures(C3DGeomObject& object) {
    WriteText("\n# UV Coordinates\n");
    const CDependentChannels& channels = *object.GetChannels();
    // Each material may have a channel of its own, but a corner has one texture coordinate here.
    if (channels.GetChannelsNumber(CHANNEL_UVW, true) > 1) object.GlobalizeChannels(&m_scene, false);
    // Looked up after the channels have been merged, as a pointer from before might not be the one
    // that counts now.
    const CUVWChannel* channel = GetTextureChannel(object);
    if (!channel) return {};
    const auto values = channel->GetUVWPointList()->GetPoints();
    CWrittenChannel written(*channel, m_nextTexture);
    WriteLines(values.size(), [&](CLines& lines, size_t i) {
        if (!written.IsWritten(i)) return;
        lines.MakeRoom(3 * CLines::kLongestNumber);
        // The file counts upwards, the scene downwards. Rounding to seven decimals hides the noise
        // of the subtraction: a v of 0.9f gives 0.100000024, which is written as 0.1.
        const double up = 1 - double(values[i].v); // in the file
        lines << 'v' << 't' << ' ' << values[i].u << ' ' << float(std::round(up * 1e7) / 1e7) << '\n';
    });
    return written;
}

void CWriter::WriteObject(const C3DSceneNode& node, C3DGeomObject& object) {
    const CString& name = node.GetName();
    // The loop over the materials below needs faces of one material next to each other, in
    // ascending order.
    object.SortFaces(FACE_SORT_MATERIAL);
    // Must be taken before WritePoints, which moves m_nextPoint behind the points of this object.
    const uint32_t firstPoint = m_nextPoint;
    WritePoints(node, object);
    const CWrittenChannel normals = WriteNormals(object), textures = WriteTextures(object);

    WriteText("\n# Faces\n");
    WriteText("o " + ToLineText(name) + '\n');
    // Some programs take faces for flat without it, whatever their normals say.
    if (normals || m_isSmooth) WriteText(normals ? "s 1\n" : "s off\n");
    // Smoothing stays in force until the next "s". So "s off" is written only for an object
    // without normals that follows one with them, while flat objects in a row write nothing.
    m_isSmooth = bool(normals);
    const C3DFaceList& faces = *object.GetFaceList();
    const std::span<const uint32_t> materials = faces.GetMaterials();
    for (auto first = materials.begin(), last = first; first != materials.end(); first = last) {
        // Finds the end of the faces with this material: for 0, 0, 2, 2, 2 the first round covers
        // faces 0 and 1, the second faces 2 to 4.
        last = std::upper_bound(first, materials.end(), *first);
        const C3DMaterial* material = GetMaterialOrDefault(m_scene, *first);
        if (first != materials.begin()) WriteText("\n");
        // Repeated for each material with the same name, so that CReader::PlaceFaces finds the
        // same object and group again and puts all parts into one mesh.
        WriteText("g " + ToLineText(name) + '\n');
        if (material) WriteText("usemtl " + ToLineText(material->GetName()) + '\n');
        const size_t firstFace = size_t(first - materials.begin());
        WriteLines(size_t(last - first), [&](CLines& lines, size_t i) {
            const size_t face = firstFace + i;
            if (!faces.IsValid(face)) return;
            const std::span<const int> corners = faces.GetCorners(face);
            const bool hasTexture = textures.HasFace(face), hasNormal = normals.HasFace(face);
            // A corner takes at most three numbers of ten digits, two slashes and a blank, 33
            // characters of the 72 reserved; the extra number covers the "f" and the line end.
            lines.MakeRoom((3 * corners.size() + 1) * CLines::kLongestNumber);
            lines << 'f' << ' ';
            // With a first point of 101, corner 4, texture 7 and normal 9 this gives "105/7/9".
            // Without the texture it is "105//9", without the normal "105/7", and with neither
            // just "105".
            for (size_t corner = 0; corner < corners.size(); corner++) {
                lines << firstPoint + uint32_t(corners[corner]);
                if (hasTexture || hasNormal) lines << '/';
                if (hasTexture) lines << textures.GetNumber(face, corner);
                if (hasNormal) lines << '/' << normals.GetNumber(face, corner);
                lines << ' ';
            }
            lines << '\n';
        });
    }
    WriteText("\n");
}

}

void CWavefrontIo::SaveDefaultOptions(CSceneExportOptions& options) {
    // The format has no node transforms, so points must be in global coordinates before they are
    // written.
    options.m_forcedFlags =
        EXPORT_REMOVE_GROUPS | EXPORT_REMOVE_CURVES | EXPORT_UNIQUE_NAMES | EXPORT_GLOBAL_COORDINATES;
    options.m_defaultFlags = EXPORT_GENERATE_UV;
    // CSurvey takes only the first word behind "g" as the name: "Left arm" would come back as
    // "Left", with "arm" as a further group.
    options.m_objectNameRule = options.m_materialNameRule = NAME_RULE_NO_SPACES | NAME_RULE_NOT_EMPTY;
    options.m_extrasFormat = kWavefrontClass;
    options.m_namedPictures = ~1u;
    options.m_addsFarOrigin = options.m_cannotHide = true;
}

bool CWavefrontIo::Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) {
    // A corner can name just one texture coordinate, so materials that need several channels lose
    // something.
    if (!std::ranges::all_of(GetMaterials(*scene), HasOneTextureChannel))
        options.m_losses.Note(ELoss::OfMaterials, TEXT_OTHER_PLACES);
    ReportSecondCoordinates(*scene, options);
    CParserFile file(fileName, CParserFile::WRITE);
    const std::string materials = MakeWavefrontLibrary(*scene, fileName);
    const CString library = GetWavefrontLibraryName(fileName, *scene, options, materials);
    // Stays empty only if the library already holds this very text and can't be written; the model
    // then refers to the existing file.
    std::optional<CParserFile> libraryFile;
    // Even if it is there already, or another process could replace it before the model has its place.
    if (!IsWavefrontLibrary(library, materials) || fileCheckAccess(library, ACCESS_WRITE))
        libraryFile.emplace(library, CParserFile::WRITE);
    CWriter writer(file, *scene);
    writer.WriteText("# \n# Wavefront OBJ generated by " WRITER_NAME " for 3D Users\n# \n");
    // Without its folder, so that model and library can be moved together.
    writer.WriteText("\nmtllib " + ToLineText(fileStripPath(library)) + '\n');
    for (const auto& [node, object] : WalkGeometry(*scene, OBJECT_POLYGON | OBJECT_PATCH))
        if (!object->IsFlagSet(OBJECT_EMPTY)) writer.WriteObject(*node, *object);

    // Both are whole on the disk before one replaces an old file.
    if (libraryFile) {
        libraryFile->FileWrite(materials.data(), materials.size());
        libraryFile->Flush();
    }
    file.Finish();
    if (libraryFile) libraryFile->FinishAnyway();
    return true;
}
