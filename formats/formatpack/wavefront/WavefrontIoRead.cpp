#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/Texts.h"
#include "3dzor/scene/editing/FarOrigin.h"
#include "3dzor/scene/io/FileGaps.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/tree/Scene.h"
#include "formats/common/MeshBuilding.h"
#include "formats/common/ParserFile.h"
#include "formats/common/SmoothingGroups.h"
#include "formats/common/Warnings.h"
#include "formats/formatpack/wavefront/WavefrontIo.h"
#include "formats/formatpack/wavefront/WavefrontMaterials.h"
#include "formats/formatpack/wavefront/WavefrontText.h"
#include "zortools/foundation/containers/LargeArray.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/threads/Parallel.h"
#include "zortools/foundation/threads/ThreadMarks.h"

#include <array>
#include <atomic>
#include <climits>
#include <deque>
#include <map>

namespace {

/// What a corner names by numbers, in the order in which it does: "point/texture/normal".
enum ValueKind { POINT, TEXTURE, NORMAL, VALUE_KINDS };
template <class T> using PerKind = std::array<T, VALUE_KINDS>;

/// The faces of one object or group.
struct Mesh {
    CString name;
    size_t faceCount = 0;
    std::vector<uint32_t> sizes;       // corners of the first faces; the others are triangles
    PerKind<bool> isUsed{};            // the kinds of values that corners name
    PerKind<CRef<CFaceList>> faces;    // the same faces with corners that are points, texture coordinates and normals
    std::atomic<int> invalidFaces = 0; // that name texture coordinates or normals which do not exist
    std::vector<uint32_t> groups;      // the smoothing groups of the faces; empty when normals say all that they do
};

/// Faces that follow each other in one mesh and have one material and one smoothing group.
struct Run {
    char statement = 0; // before the first face: 'g', 'o', 's' or, for "usemtl", 'u'; 0 at the start of a block
    std::string name{}; // that the statement gives
    size_t faceCount = 0;
    PerKind<bool> isUsed{};
    Mesh* mesh = nullptr;
    size_t firstFace = 0; // its place in the mesh
    uint32_t material = 0;
    uint32_t smoothingGroup = 0; // 0 for flat faces
};

/// Some whole lines of the text.
struct Block {
    std::string_view text;
    PerKind<size_t> counts{}; // values in the block
    PerKind<size_t> before{}; // values in front of it
    std::deque<Run> runs{};
    size_t faceCount = 0;
    std::vector<uint32_t> sizes{};          // corners of the faces; empty when all are triangles
    std::vector<C3DTPoint<float>> colors{}; // red, green and blue of the points; empty when all are kNoColor
    std::vector<std::string> libraries{};
    std::set<std::string> otherStatements{}; // by their keywords, in lower case
    std::set<std::string> otherGroups{};     // that faces are in beside their first
    double lostDecimals = 0;                 // see GetLostDecimals
    std::string cutNumber{};                 // see CWavefrontText::ReadCoordinate
};

const C3DTPoint<float> kNoColor(-1, -1, -1);

/// What can be seen in a model beside its faces.
const std::map<std::string, CommonText, std::less<>> kOtherElements{
    {"l", TEXT_LINES}, {"p", TEXT_POINTS}, {"curv", TEXT_CURVES}, {"curv2", TEXT_CURVES}, {"surf", TEXT_SURFACES},
};

/// The numbers of a corner, 0 for those that it lacks.
PerKind<int64_t> ReadCorner(CWavefrontText& text) {
    PerKind<int64_t> numbers{};
    for (int64_t& number : numbers) {
        number = text.ReadInteger();
        if (!text.SkipCharacter('/')) break;
    }
    text.SkipWord();
    return numbers;
}

/// Whether the last line says something and has no end, as in a file that is cut short.
bool IsLastLineOpen(std::string_view text) {
    const std::string_view last = text.substr(text.rfind('\n') + 1);
    return std::ranges::any_of(last, [](unsigned char c) { return c > ' '; }) &&
           last != "# End of File"; // as some programs write it
}

/// Whether the statement is a face; then its first corner comes next.
bool IsFace(CWavefrontText& text) { return text.Is("f") && text.NextWord() && text.IsAtInteger(); }

/// Finds out how much of everything a block holds.
class CSurvey {
public:
    explicit CSurvey(Block& block) : m_block(block), m_text(block.text) {
        m_block.runs.emplace_back();
        while (m_text.NextStatement()) {
            if (m_text.Is("v"))
                m_block.counts[POINT]++;
            else if (IsFace(m_text))
                AddFace();
            else if (m_text.Is("vt"))
                m_block.counts[TEXTURE]++;
            else if (m_text.Is("vn"))
                m_block.counts[NORMAL]++;
            else if (m_text.Is("g"))
                AddGroup();
            else if (m_text.Is("o"))
                m_block.runs.push_back({.statement = 'o', .name = m_text.ReadText()});
            else if (m_text.Is("usemtl"))
                m_block.runs.push_back({.statement = 'u', .name = m_text.ReadText()});
            else if (m_text.Is("mtllib"))
                m_block.libraries.push_back(m_text.ReadText());
            else if (m_text.Is("s"))
                m_block.runs.push_back({.statement = 's', .smoothingGroup = ReadGroup()});
            else
                NoteOther();
        }
    }

private:
    /// Faces can be in several groups, but only the first counts.
    void AddGroup() {
        m_block.runs.push_back({.statement = 'g', .name = std::string(m_text.ReadWord())});
        while (m_text.NextWord()) m_block.otherGroups.emplace(m_text.ReadWord());
    }
    uint32_t ReadGroup() { return m_text.NextWord() ? uint32_t(m_text.ReadInteger()) : 0; } // "off" is 0, too
    void NoteOther() {
        std::string keyword(m_text.GetKeyword());
        std::ranges::transform(keyword, keyword.begin(), ToAsciiLower);
        if (kOtherElements.contains(keyword)) m_block.otherStatements.insert(keyword);
    }
    void AddFace() {
        Run& run = m_block.runs.back();
        const PerKind<int64_t> numbers = ReadCorner(m_text);
        for (int kind = 0; kind < VALUE_KINDS; kind++) run.isUsed[kind] |= numbers[kind] != 0;
        uint32_t size = 1;
        for (; m_text.NextWord() && m_text.IsAtInteger(); size++) m_text.SkipWord();
        std::vector<uint32_t>& sizes = m_block.sizes;
        if (size != 3 && sizes.empty()) sizes.assign(m_block.faceCount, 3);
        if (size != 3 || !sizes.empty()) sizes.push_back(size);
        m_block.faceCount++;
        run.faceCount++;
    }

    Block& m_block;
    CWavefrontText m_text;
};

/// Values of one kind in the order of the file, from which each mesh takes its own.
template <class List> class CValues {
public:
    void SetSize(size_t size) {
        if (size > INT_MAX) throw std::length_error("more points than a mesh can hold");
        m_list = CRef(new List);
        m_list->SetSize(static_cast<int>(size));
    }
    auto GetValues() { return m_list->GetPoints(); }
    List& GetList() { return *m_list; }

    /// A new list of the values that the corners name, in the order of the file; afterwards they name its places. The
    /// only mesh may get the whole list.
    List* Take(CFaceList& faces, bool isOnlyMesh) {
        if (isOnlyMesh && AreAllUsed(faces)) return m_list.Detach();
        m_places.resize(GetValues().size(), kUnused);
        CLargeArray<int> used;
        ForEachCorner(faces, [&](int& corner) {
            if (m_places[corner] != kUnused) return;
            m_places[corner] = 0;
            used.push_back(corner);
        });
        std::sort(used.begin(), used.end());
        auto* own = new List;
        own->SetSize(static_cast<int>(used.size()));
        for (size_t i = 0; i < used.size(); i++) {
            own->GetPoints()[i] = GetValues()[used[i]];
            m_places[used[i]] = static_cast<int>(i);
        }
        ForEachCorner(faces, [&](int& corner) { corner = m_places[corner]; });
        for (const int value : used) m_places[value] = kUnused;
        return own;
    }

private:
    static constexpr int kUnused = -1;

    template <class Body> static void ForEachCorner(CFaceList& faces, const Body& body) {
        for (size_t face = 0; face < static_cast<size_t>(faces.GetSize()); face++)
            for (int& corner : faces.GetCorners(face)) body(corner);
    }
    bool AreAllUsed(const CFaceList& faces) {
        const size_t size = GetValues().size();
        const auto isUsed = std::make_unique<std::atomic<bool>[]>(size);
        ParallelFor(static_cast<size_t>(faces.GetSize()), 1 << 14, [&](size_t begin, size_t end) {
            for (size_t face = begin; face < end; face++)
                for (const int corner : faces.GetCorners(face)) isUsed[corner].store(true, std::memory_order_relaxed);
        });
        return std::count(&isUsed[0], &isUsed[size], true) == static_cast<ptrdiff_t>(size);
    }

    CRef<List> m_list;
    CLargeArray<int> m_places; // of the values in the list being made
};

/// Reads the text twice, all cores side by side. What the first time finds gives every number its place, so that it can
/// go there at once the second time. How the text is cut into blocks changes nothing of the result.
class CReader {
public:
    /// The text must stay until ReadNumbers has returned.
    explicit CReader(std::string_view text) : m_isLastLineOpen(IsLastLineOpen(text)) {
        CutIntoBlocks(text);
        ForEachBlock([](Block& block) { CSurvey{block}; });
        for (Block& block : m_blocks)
            for (int kind = 0; kind < VALUE_KINDS; kind++) {
                block.before[kind] = m_counts[kind];
                m_counts[kind] += block.counts[kind];
            }
    }

    void ReadLibraries(CWavefrontMaterials& materials, const CStdioFileEx& file) {
        for (const Block& block : m_blocks)
            for (const std::string& names : block.libraries) materials.ReadLibraries(file.Decode(names));
    }
    /// Gives every run its mesh and its material.
    void PlaceFaces(CWavefrontMaterials& materials, const CStdioFileEx& file);
    bool HasMeshes() const { return m_counts[POINT] > 0 && !m_meshes.empty(); }
    void ReadNumbers();
    void AddTo(C3DScene& scene);
    void NoteLeftOut(C3DScene& scene) const;
    void ReportLosses(CSceneImportOptions& options, const std::set<CString>& missingLibraries) const;
    void ReportDecimals(const C3DScene& scene, CSceneImportOptions& options) const;

private:
    void CutIntoBlocks(std::string_view text);
    template <class Body> void ForEachBlock(const Body& body);
    void CreateLists();
    void CollectGroups();
    void CollectColors();
    CRef<CFaceList> GetColorFaces(const CFaceList& mesh) const;
    void ReadBlock(Block& block);
    void ReadPoint(CWavefrontText& text, Block& block, size_t point);
    void ReadFromOrigin(Block& block);
    void ReadFace(CWavefrontText& text, const Run& run, size_t face, const PerKind<size_t>& read) const;

    bool m_isLastLineOpen;
    std::vector<Block> m_blocks;
    PerKind<size_t> m_counts{};
    std::deque<Mesh> m_meshes;
    CValues<C3DPointList> m_points;
    C3DTVector<float> m_origin; // that the points are counted from
    CValues<CUVWPointList> m_textures;
    CValues<C3DVectorList> m_normals;
    CValues<CVCPointList> m_colors;
    std::vector<char> m_isColored;  // by point
    std::set<CString> m_otherNames; // than those of the meshes, perhaps
};

void CReader::CutIntoBlocks(std::string_view text) {
    constexpr size_t kSize = 1 << 20;
    while (!text.empty()) {
        CWavefrontText rest(text.substr(std::min(kSize, text.size())));
        rest.SkipStatement();
        m_blocks.push_back({.text = text.substr(0, text.size() - rest.GetLengthLeft())});
        text.remove_prefix(m_blocks.back().text.size());
    }
}

template <class Body> void CReader::ForEachBlock(const Body& body) {
    const unsigned long thread = GetCurrentThreadId();
    ParallelFor(m_blocks.size(), 1, [&](size_t begin, size_t end) {
        for (size_t block = begin; block < end && !ShouldCancelThread(thread); block++) body(m_blocks[block]);
    });
}

void CReader::PlaceFaces(CWavefrontMaterials& materials, const CStdioFileEx& file) {
    const CString kNoGroup = L"default";
    std::map<std::pair<CString, CString>, Mesh*> meshes; // by object and group
    CString object, group = kNoGroup;
    Mesh* mesh = nullptr;
    uint32_t material = 0, smoothingGroup = 0;
    for (Block& block : m_blocks) {
        for (const std::string& other : block.otherGroups) m_otherNames.insert(file.Decode(other));
        size_t blockFace = 0;
        for (Run& run : block.runs) {
            if (run.statement == 'u') {
                material = materials.GetID(file.Decode(run.name));
            } else if (run.statement == 's') {
                smoothingGroup = run.smoothingGroup;
            } else if (run.statement != 0) {
                group = file.Decode(run.name);
                if (run.statement == 'o') object = std::exchange(group, kNoGroup);
                mesh = nullptr;
            }
            if (run.faceCount == 0) continue;
            if (!mesh) {
                Mesh*& known = meshes[{object, group}];
                if (!known) known = &m_meshes.emplace_back();
                mesh = known;
                mesh->name = group == kNoGroup && !object.IsEmpty() ? object : group;
                m_otherNames.insert(object);
            }
            run.mesh = mesh;
            run.material = material;
            run.smoothingGroup = smoothingGroup;
            run.firstFace = mesh->faceCount;
            mesh->faceCount += run.faceCount;
            for (int kind = 0; kind < VALUE_KINDS; kind++) mesh->isUsed[kind] |= run.isUsed[kind];
            if (!block.sizes.empty()) {
                mesh->sizes.resize(run.firstFace, 3);
                const auto first = block.sizes.begin() + static_cast<ptrdiff_t>(blockFace);
                mesh->sizes.insert(mesh->sizes.end(), first, first + static_cast<ptrdiff_t>(run.faceCount));
            }
            blockFace += run.faceCount;
        }
    }
}

void CReader::CreateLists() {
    m_points.SetSize(m_counts[POINT]);
    m_textures.SetSize(m_counts[TEXTURE]);
    m_normals.SetSize(m_counts[NORMAL]);
    for (Mesh& mesh : m_meshes) {
        if (mesh.faceCount > INT_MAX / 3) throw std::length_error("more faces than a mesh can hold");
        mesh.faces[POINT] = CRef<CFaceList>(new C3DFaceList);
        if (mesh.isUsed[TEXTURE] && m_counts[TEXTURE] > 0) mesh.faces[TEXTURE] = CRef<CFaceList>(new CUVWFaceList);
        if (mesh.isUsed[NORMAL] && m_counts[NORMAL] > 0) mesh.faces[NORMAL] = CRef<CFaceList>(new CNormalFaceList);
        if (!mesh.sizes.empty()) mesh.sizes.resize(mesh.faceCount, 3);
        for (const CRef<CFaceList>& faces : mesh.faces) {
            if (!faces) continue;
            if (mesh.sizes.empty())
                faces->SetTriangles(mesh.faceCount);
            else
                faces->SetCornerCounts(mesh.sizes);
        }
        mesh.sizes = {};
    }
}

void CReader::CollectGroups() {
    for (const Block& block : m_blocks)
        for (const Run& run : block.runs) {
            if (run.smoothingGroup == 0 || !run.mesh || run.mesh->isUsed[NORMAL]) continue;
            run.mesh->groups.resize(run.mesh->faceCount);
            std::fill_n(run.mesh->groups.begin() + ptrdiff_t(run.firstFace), run.faceCount, run.smoothingGroup);
        }
}

void CReader::ReadNumbers() {
    CreateLists();
    ForEachBlock([this](Block& block) { ReadBlock(block); });
    C3DTPoint<float> min, max;
    m_points.GetList().GetBoundingBox(min, max);
    m_origin = ChooseFarOrigin(min, max);
    if (m_origin != C3DTVector<float>()) ForEachBlock([this](Block& block) { ReadFromOrigin(block); });
}

/// Reads the points once more, now that it is known where they lie.
void CReader::ReadFromOrigin(Block& block) {
    block.lostDecimals = 0;
    size_t point = block.before[POINT];
    CWavefrontText text(block.text);
    while (text.NextStatement()) {
        if (!text.Is("v")) continue;
        C3DTPoint<float>& value = m_points.GetValues()[point++];
        for (int axis = 0; axis < 3; axis++) {
            double coordinate = 0;
            text.ReadNumber(coordinate);
            value[axis] = float(coordinate - double(m_origin[axis]));
        }
    }
}

void CReader::ReadBlock(Block& block) {
    PerKind<size_t> read = block.before;
    auto run = block.runs.begin();
    size_t runFace = 0;
    CWavefrontText text(block.text);
    while (text.NextStatement()) {
        if (text.Is("v")) {
            ReadPoint(text, block, read[POINT]++);
        } else if (IsFace(text)) {
            while (runFace == run->faceCount) ++run, runFace = 0;
            ReadFace(text, *run, run->firstFace + runFace++, read);
        } else if (text.Is("vt")) {
            CUVWPoint& value = m_textures.GetValues()[read[TEXTURE]++];
            text.ReadNumber(value.u);
            if (text.ReadNumber(value.v)) value.v = 1 - value.v; // up in the file, down in the scene
        } else if (text.Is("vn")) {
            C3DTVector<float>& value = m_normals.GetValues()[read[NORMAL]++];
            for (float* coordinate : {&value.x, &value.y, &value.z}) text.ReadNumber(*coordinate);
        }
    }
}

void CReader::ReadPoint(CWavefrontText& text, Block& block, size_t point) {
    C3DTPoint<float>& value = m_points.GetValues()[point];
    for (float* coordinate : {&value.x, &value.y, &value.z})
        text.ReadCoordinate(*coordinate, block.lostDecimals, block.cutNumber);
    // One more number would be a weight, which polygons don't need; three or four are a colour.
    C3DTPoint<float> color;
    if (!text.ReadNumber(color.x) || !text.ReadNumber(color.y) || !text.ReadNumber(color.z)) return;
    block.colors.resize(block.counts[POINT], kNoColor);
    block.colors[point - block.before[POINT]] = color;
}

void CReader::ReadFace(CWavefrontText& text, const Run& run, size_t face, const PerKind<size_t>& read) const {
    const PerKind<CRef<CFaceList>>& lists = run.mesh->faces;
    PerKind<std::span<int>> corners;
    for (int kind = 0; kind < VALUE_KINDS; kind++)
        if (lists[kind]) corners[kind] = lists[kind]->GetCorners(face);
    PerKind<bool> isIncomplete{};
    bool isInvalid = false;
    for (size_t i = 0; i < corners[POINT].size(); i++) {
        text.NextWord();
        const PerKind<int64_t> numbers = ReadCorner(text);
        for (int kind = 0; kind < VALUE_KINDS; kind++) {
            // Numbers start at 1; negative ones count back from the last value that was read.
            const int64_t number = numbers[kind];
            const uint64_t place = static_cast<uint64_t>(number) + (number < 0 ? read[kind] : uint64_t(-1));
            const bool exists = place < m_counts[kind];
            isInvalid |= kind != POINT && number != 0 && !exists;
            if (corners[kind].empty()) continue;
            corners[kind][i] = exists ? static_cast<int>(place) : 0;
            isIncomplete[kind] |= !exists;
        }
    }
    static_cast<C3DFaceList&>(*lists[POINT]).GetMaterials()[face] = run.material;
    for (int kind = 0; kind < VALUE_KINDS; kind++)
        if (isIncomplete[kind]) lists[kind]->GetFlags()[face] |= kind == POINT ? FACE_INVALID : FACE_SKIPPED;
    if (isInvalid) run.mesh->invalidFaces++;
}

void CReader::ReportLosses(CSceneImportOptions& options, const std::set<CString>& missingLibraries) const {
    CWarnings warnings(options);
    for (const Mesh& mesh : m_meshes)
        if (mesh.invalidFaces > 0) warnings.Add(TEXT_INVALID_VALUES, mesh.name, int(mesh.invalidFaces));
    for (const Block& block : m_blocks)
        for (const std::string& keyword : block.otherStatements)
            warnings.List(TEXT_PARTS_LEFT_OUT, LoadStringW(kOtherElements.at(keyword)));
    for (const CString& library : missingLibraries)
        warnings.Add(TEXT_PARTS_LEFT_OUT, FormatString(TEXT_MISSING_LIBRARY, library));
    warnings.Report();
    if (m_isLastLineOpen && m_counts[POINT] > 0) warnings.Add(TEXT_MAY_BE_CUT);
    const auto cut = std::ranges::find_if(m_blocks, [](const Block& block) { return !block.cutNumber.empty(); });
    if (cut != m_blocks.end()) warnings.AddFailure(TEXT_NUMBERS_CUT, FromUtf8(cut->cutNumber));
}

void CReader::CollectColors() {
    float highest = 0;
    for (const Block& block : m_blocks)
        for (const C3DTPoint<float>& color : block.colors) highest = std::max({highest, color.x, color.y, color.z});
    const float scale = highest > 1 ? 1 : 255; // some programs write bytes
    const auto toByte = [scale](float value) -> uint8_t {
        return value < 0 ? 255 : ToInt<uint8_t>(std::round(value * scale));
    };
    m_colors.SetSize(m_counts[POINT]);
    m_isColored.resize(m_counts[POINT]);
    for (const Block& block : m_blocks)
        for (size_t i = 0; i < block.counts[POINT]; i++) {
            const C3DTPoint<float> color = block.colors.empty() ? kNoColor : block.colors[i];
            m_colors.GetValues()[block.before[POINT] + i] =
                CRGBColor{toByte(color.x), toByte(color.y), toByte(color.z)};
            m_isColored[block.before[POINT] + i] = color.x >= 0;
        }
}

/// A face that has no coloured point shows its material. Null for files without colours.
CRef<CFaceList> CReader::GetColorFaces(const CFaceList& mesh) const {
    if (m_isColored.empty()) return {};
    CRef<CFaceList> faces(new CVCFaceList);
    *faces = mesh;
    for (size_t face = 0; face < size_t(mesh.GetSize()); face++)
        if (std::ranges::none_of(mesh.GetCorners(face), [this](int point) { return m_isColored[size_t(point)]; }))
            faces->GetFlags()[face] |= FACE_SKIPPED;
    return faces;
}

bool HasValues(const CRef<CFaceList>& faces) {
    return faces && std::ranges::any_of(faces->GetFlags(), [](unsigned flags) { return !(flags & FACE_SKIPPED); });
}

/// Adds a channel whose corners still name values by their places in the file.
template <class Values>
void AddChannel(C3DObject& object, CChannel* channel, CFaceList* faces, Values& values, bool isOnlyMesh) {
    channel->SetFaceList(channel->GetType(), faces);
    channel->SetPointList(channel->GetType(), values.Take(*faces, isOnlyMesh));
    object.AddChannel(channel);
}

void CReader::AddTo(C3DScene& scene) {
    if (std::ranges::any_of(m_blocks, [](const Block& block) { return !block.colors.empty(); })) CollectColors();
    CollectGroups();
    const bool isOnlyMesh = m_meshes.size() == 1;
    for (Mesh& mesh : m_meshes) {
        auto* object = new C3DObject;
        AddNamedNode(scene, nullptr, object, mesh.name);

        if (CRef<CFaceList> faces = GetColorFaces(*mesh.faces[POINT]); HasValues(faces)) {
            auto* channel = new CVCChannel;
            AddChannel(*object, channel, faces.Detach(), m_colors, isOnlyMesh);
            object->SetGlobalVCChannel(channel->GetChannelID(), 1);
        }
        if (HasValues(mesh.faces[TEXTURE])) {
            AddChannel(*object, new CUVWChannel(kWavefrontTextureChannel), mesh.faces[TEXTURE].Detach(), m_textures,
                       isOnlyMesh);
            object->SetGlobalUVWChannel(kWavefrontTextureChannel);
        }
        if (HasValues(mesh.faces[NORMAL]))
            AddChannel(*object, new CSpecNormalChannel, mesh.faces[NORMAL].Detach(), m_normals, isOnlyMesh);
        object->SetPointList(m_points.Take(*mesh.faces[POINT], isOnlyMesh));
        object->SetFaceList(static_cast<C3DFaceList*>(mesh.faces[POINT].Detach()));
        ApplySmoothingGroups(*object, mesh.groups, GroupKind::Numbers);
    }
    MoveScene(scene, m_origin);
}

void CReader::NoteLeftOut(C3DScene& scene) const {
    ::NoteLeftOut(scene, {});
    NoteNamesLeftOut(scene, m_otherNames);
}

void CReader::ReportDecimals(const C3DScene& scene, CSceneImportOptions& options) const {
    double lost = 0;
    for (const Block& block : m_blocks) lost = std::max(lost, block.lostDecimals);
    WarnOfLostDecimals(scene, lost, options);
}

}

C3DScene* CWavefrontIo::Read(const CString& fileName, CSceneImportOptions& options) {
    CParserFile file(fileName, CParserFile::READ, IoFile::TEXT);
    CRef<C3DScene> scene(C3DScene::Create());
    CWavefrontMaterials materials(*scene, fileStripName(fileName));
    std::string converted;
    CReader reader(ToLines(file.GetText(), converted));
    reader.ReadLibraries(materials, file.GetTextFile());
    reader.PlaceFaces(materials, file.GetTextFile());
    if (!reader.HasMeshes()) {
        reader.ReportLosses(options, {}); // which may tell why
        ThrowIfCancelled();
        return Fail(IO_NO_INFORMATION, options);
    }
    reader.ReadNumbers();
    file.CloseFile();
    ThrowIfCancelled();
    if (const CString& library = materials.GetUnreadLibrary(); !library.IsEmpty())
        options.AddLogInfo(IoLogInfo::error, FormatString(TEXT_LIBRARY_NOT_READ, library));
    reader.ReportLosses(options, materials.GetMissingLibraries());
    reader.AddTo(*scene);
    reader.NoteLeftOut(*scene);
    reader.ReportDecimals(*scene, options);
    return scene.Detach();
}

CStringArray CWavefrontIo::GetCompanionFiles(const CString& fileName) {
    CParserFile file(fileName, CParserFile::READ, IoFile::TEXT);
    const CRef<C3DScene> scene(C3DScene::Create());
    CWavefrontMaterials materials(*scene, fileStripName(fileName));
    std::string converted;
    CReader(ToLines(file.GetText(), converted)).ReadLibraries(materials, file.GetTextFile());
    return scene->GetCompanionFiles();
}
