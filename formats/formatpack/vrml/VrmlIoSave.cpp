/*
 * Writes a scene as VRML 1.0 text. Save opens the file and hands it to a writer, which walks the
 * nodes and puts objects side by side, each in a named Separator with its translation, points,
 * materials and faces. The text gathers in memory and goes to the file in pieces. In this format a
 * property node stays in force for what follows it within its Separator, so the writer remembers
 * the last crease angle, texture and texture coordinates to know when they must be replaced or
 * cancelled. A mesh becomes one face set where possible, and several where textures or smoothing
 * angles need them.
 */
#include "formats/formatpack/vrml/VrmlIo.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/Texts.h"
#include "3dzor/scene/editing/FarOrigin.h"
#include "3dzor/scene/io/NodeNames.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "formats/common/ParserFile.h"
#include "formats/common/TextureFiles.h"
#include "formats/common/Warnings.h"
#include "formats/common/WriterTools.h"
#include "formats/formatpack/vrml/syntax/VrmlClasses.h"
#include "formats/formatpack/vrml/syntax/VrmlTexts.h"
#include "platform/core/Words.h"

namespace {

using Faces = std::span<const uint32_t>;
using Materials = std::vector<const C3DMaterial*>;

// A name equal to one of these would be read as syntax, so MakeDefName appends an underscore:
// "USE" becomes "USE_".
constexpr std::wstring_view kKeywords[] = {L"DEF", L"USE", L"NULL", L"TRUE", L"FALSE"};

/// The name as it may stand behind "DEF".
CString MakeDefName(CString name) {
    // Blanks, control characters and the punctuation of the syntax give way one for one, so "My
    // box.1" becomes "My_box_1". Letters beyond ASCII pass. Two different names can come out
    // alike.
    const auto isForbidden = [](wchar_t c) {
        return c <= L' ' || c == 0x7F || std::wstring_view(L"\"'\\{}+.,#[]()|").find(c) != std::wstring_view::npos;
    };
    std::ranges::replace_if(name.Str(), isForbidden, L'_');
    if (name.IsEmpty()) return LoadStringW(TEXT_OBJECT, L"Object");
    // A digit or minus in front would start a number, so "2nd" becomes "_2nd".
    if (std::wstring_view(L"-0123456789").find(name[0]) != std::wstring_view::npos) return L'_' + name;
    return std::ranges::find(kKeywords, name.Str()) == std::end(kKeywords) ? name : name + L'_';
}

// Only the quote gets a backslash, as it would end the string: a"b becomes "a\"b".
std::string Quote(const CString& text) {
    std::string quoted = "\"";
    for (const char c : ToLineText(text, true)) {
        if (c == '"') quoted += '\\';
        quoted += c;
    }
    return quoted + '"';
}

/// Many readers cut a face of four corners at its first one, even where it is concave.
size_t GetFirstCorner(std::span<const int> corners, std::span<const C3DTPoint<float>> points) {
    if (corners.size() != 4) return 0;
    const auto getSide = [&](size_t i) { return points[size_t(corners[i])] - points[size_t(corners[0])]; };
    const C3DTPoint<float> cut = getSide(2);
    // The normals of the triangles 0-1-2 and 0-2-3 point opposite ways when the cut from corner 0
    // runs outside the face. With corners (0,0), (2,1), (4,0), (2,4) their lengths along z are -4
    // and 16, the product is -64, and the result is 1, so the cut runs from the second corner to
    // the fourth.
    return Dot(Cross(getSide(1), cut), Cross(cut, getSide(3))) < 0;
}

// Serves one save. It keeps references to the file, scene and options, which must outlive it.
class CWriter {
public:
    CWriter(IoFile& file, C3DScene& scene, CSceneExportOptions& options)
        : m_file(file), m_scene(scene), m_options(options), m_warnings(options) {}

    void WriteScene();

private:
    /// Numbers get as many digits as it takes to read the same back.
    template <class... Parts> void Write(const Parts&... parts) { (Append(parts), ...); }
    void Append(std::string_view text) { m_text += text; }
    void Append(std::floating_point auto number) { AppendNumber(m_text, number); }
    void Append(std::integral auto number) { AppendNumber(m_text, number); }
    template <class... Parts> void WriteLine(const Parts&... parts) {
        Write(m_indentation, parts...);
        EndLine();
    }
    // Ends a line and is the one place that checks whether the gathered text is due for the file.
    void EndLine();
    void Flush();
    // Each Open needs its Close, which takes back the tab added here; one Close too many would pop
    // from an empty string.
    template <class... Parts> void Open(const Parts&... parts) {
        WriteLine(parts...);
        m_indentation += '\t';
    }
    void Close(std::string_view comment = {}) {
        m_indentation.pop_back();
        WriteLine("}", comment);
    }
    /// A node of one field.
    void WriteSmallNode(std::string_view className, std::string_view field, std::string_view value);

    // Leaves the Separator open; the caller closes it after the contents.
    void WriteNodeBegin(const std::string& name, bool isDefined);
    void WriteNode(const C3DSceneNode& node, const C3DGeomObject* object);
    void WriteShapeHints(float smoothAngle);
    void WriteCoordinates(const C3DGeomObject& object);
    void WriteCurve(const C3DGeomObject& object);
    void WriteMesh(const C3DGeomObject& object);
    void WriteObjectMaterials(const C3DFaceList& mesh, Faces faces, std::vector<size_t>& positions);
    void WriteMaterials(const Materials& materials, bool hasTexture);
    /// Faces of one material.
    void WriteRun(const C3DGeomObject& object, std::span<uint32_t> faces);
    void WriteTexture(const CMaterialMap* map);
    /// Numbers the values in `m_texturePlaces` as it writes them, and returns them.
    std::vector<int> WriteTextureCoordinates(const CUVWChannel& channel, Faces faces);
    // Null `textureFaces` leaves out textureCoordIndex, and empty `positions` leave out
    // materialIndex. Otherwise `positions` has one entry for each of `faces`, in the same order.
    void WriteFaceSet(const C3DGeomObject& object, Faces faces, const CFaceList* textureFaces,
                      std::span<const size_t> positions);

    IoFile& m_file;
    C3DScene& m_scene;
    CSceneExportOptions& m_options;
    CWarnings m_warnings;
    std::string m_text; // not yet in the file
    std::string m_indentation;
    // Filled by WriteScene before the first WriteNode, whose lookup throws for a node that is not
    // in it.
    std::unordered_map<const C3DSceneNode*, CString> m_names;
    // For each value of a texture channel, its place in the TextureCoordinate2 node just written.
    // It grows to the largest channel met and does not shrink.
    std::vector<int> m_texturePlaces;                          // -1 between runs
    std::map<const CMaterialMap*, std::string> m_textureNames; // each takes a search on the disk
    // What the runs before have left in force
    bool m_hasTexture = false, m_hasTextureCoordinates = false;
    // The creaseAngle of the last ShapeHints; WriteMesh compares with it to avoid repeating the
    // node.
    float m_smoothAngle = 0;
};

void CWriter::EndLine() {
    constexpr size_t kPiece = 1 << 18;
    m_text += '\n';
    if (m_text.size() >= kPiece) Flush();
}

void CWriter::Flush() {
    // Cancelling is looked for once a piece, before it is written, so a long save can stop between
    // pieces.
    ThrowIfCancelled();
    m_file.FileWrite(m_text.data(), m_text.size());
    m_text.clear();
}

void CWriter::WriteSmallNode(std::string_view className, std::string_view field, std::string_view value) {
    Open(className, " {");
    WriteLine(field, " ", value);
    Close();
}

void CWriter::WriteScene() {
    ReportOtherTextures(m_scene, m_options);
    ReportIgnoredAlpha(m_scene, m_options);
    // Readers know the format by this header, which must be the very first text of the file;
    // nothing is indented yet.
    WriteLine("#VRML V1.0 ascii");
    WriteNodeBegin("Scene", false);
    // On loading, PassOverFields knows this mark and does not report the Info node as something
    // lost.
    WriteSmallNode("Info", "string", '"' + std::string(kVrmlMark) + '"');
    CHashTable<CString> used;
    m_names = GetUniqueNodeNames(
        m_scene, used, [](const C3DSceneNode& node) { return MakeDefName(node.GetName()); }, 0, true);
    // The tree is flattened: WriteNode does not descend, and groups and empty objects get no node
    // at all.
    for (const auto& [node, object] : WalkNodes(m_scene)) {
        if (!object->IsFlagSet(OBJECT_EMPTY) && object->GetKindOf() != OBJECT_GROUP)
            WriteNode(*node, node->GetGeomObject());
    }
    Close(" # scene end");
    // The last piece is usually too short for EndLine to have sent it.
    Flush();
}

void CWriter::WriteNodeBegin(const std::string& name, bool isDefined) {
    Open(isDefined ? "DEF " + name + ' ' : "", "Separator { # ", name, " beginning");
    // The anchor carries the name and is closed without children. No Quote is needed, as
    // MakeDefName has already replaced quotes and backslashes.
    WriteSmallNode("WWWAnchor", "name", '"' + name + '"');
}

// An object without points, or with neither a curve nor faces, still gets its Separator and
// translation. Only a translation is written, so any rotation or scale must already be in the
// points.
void CWriter::WriteNode(const C3DSceneNode& node, const C3DGeomObject* object) {
    WriteNodeBegin(ToUtf8(m_names.at(&node)), true);
    if (const C3DTVector<float> place = GetNodePlace(node); place != C3DTVector<float>()) {
        Open("Translation {");
        WriteLine("translation ", place.x, " ", place.y, " ", place.z);
        Close();
    }
    if (object && object->GetPointList()) {
        if (object->GetKindOf() == OBJECT_CURVE)
            WriteCurve(*object);
        else if (object->GetFaceList())
            WriteMesh(*object);
    }
    // Here stands the name as the scene has it, not the DEF name. The comment ends with the line,
    // so the name goes through ToLineText first.
    Close(" # " + ToLineText(node.GetName()) + " end");
}

// Records the angle along with writing it, so that `m_smoothAngle` keeps matching what is in force
// in the file.
void CWriter::WriteShapeHints(float smoothAngle) {
    m_smoothAngle = smoothAngle;
    Open("ShapeHints {");
    WriteLine("creaseAngle ", smoothAngle);
    // With unknown ordering readers cannot tell front from back and show both sides; our own
    // converter makes such faces two-sided as well.
    WriteLine("vertexOrdering UNKNOWN_ORDERING");
    WriteLine("faceType UNKNOWN_FACE_TYPE"); // may be concave
    Close();
}

// All points are written in their order, even those that no face uses, so the corner indices of
// the mesh can go out unchanged.
void CWriter::WriteCoordinates(const C3DGeomObject& object) {
    Open("Coordinate3 {");
    WriteLine("point [");
    for (const C3DTPoint<float>& point : object.GetPointList()->GetPoints())
        WriteLine(point.x, " ", point.y, " ", point.z, ",");
    WriteLine("]");
    Close();
}

// One line through all points in order: three points give "0, 1, 2, -1,".
void CWriter::WriteCurve(const C3DGeomObject& object) {
    WriteCoordinates(object);
    Open("IndexedLineSet {");
    WriteLine("coordIndex [");
    Write(m_indentation);
    for (int point = 0; point < object.GetPointNbr(); point++) Write(point, ", ");
    Write("-1,\n");
    WriteLine("]");
    Close();
}

// Writes the points once and then the faces in one of three ways: a single face set with a
// material index for each face, a face set for each smoothing angle, or a face set or two for each
// material when textures are to be kept.
void CWriter::WriteMesh(const C3DGeomObject& object) {
    WriteShapeHints(GetSmoothAngle(object, m_scene));
    WriteCoordinates(object);
    const C3DFaceList& mesh = *object.GetFaceList();
    const auto materialOf = [&](uint32_t face) { return mesh.GetMaterials()[face]; };
    const auto angleOf = [&](uint32_t face) {
        return GetSmoothAngle(object, m_scene.GetMaterialByID(materialOf(face)));
    };
    std::vector<uint32_t> faces;
    // Faces that are not valid drop out here; from now on `faces` holds the mesh's indices of the
    // rest.
    for (uint32_t face = 0; face < uint32_t(mesh.GetSize()); face++)
        if (mesh.IsValid(face)) faces.push_back(face);
    // Sorts the faces by key and hands on each stretch of equal keys. Being stable, the sort keeps
    // the mesh's order within a run: materials 5, 2, 5, 2 give the runs {1, 3} and {0, 2}.
    const auto writeRuns = [&](const auto& keyOf, const auto& write) {
        std::ranges::stable_sort(faces, {}, keyOf);
        for (std::span rest = faces; !rest.empty();) {
            const std::span run(rest.begin(), std::ranges::upper_bound(rest, keyOf(rest.front()), {}, keyOf));
            // The first face can speak for its run, since faces with the same material or the same
            // angle share the angle.
            const float angle = angleOf(run.front());
            if (angle != m_smoothAngle) WriteShapeHints(angle);
            write(run);
            rest = rest.subspan(run.size());
        }
    };

    // Only textures need a face set for each material, which readers take for an object of its own.
    const bool hasCoordinates = object.GetChannels()->GetChannelsNumber(CHANNEL_UVW, true) > 0;
    bool hasTextures = false;
    if (const auto* materials = object.GetMaterialsHashMap(false))
        for (const auto& [id, count] : *materials)
            hasTextures |= GetMaterialOrDefault(m_scene, id)->GetDiffuseMaps() != nullptr;
    if (!hasCoordinates || !hasTextures) {
        // Texture coordinates serve nothing without a texture, so they are dropped with a warning.
        if (hasCoordinates) m_warnings.Add(VRML_UV_NOT_WRITTEN);
        const auto writeFaces = [&](Faces run) {
            std::vector<size_t> positions;
            WriteObjectMaterials(mesh, run, positions);
            WriteFaceSet(object, run, nullptr, positions);
        };
        if (!HasSeveralSmoothAngles(object, m_scene)) return writeFaces(faces);
        // Face sets with an angle each would tear a mesh.
        std::vector<float> angles(size_t(object.GetPointNbr()), -1);
        // `angles` holds the angle of the last face seen at each point, -1 before the first. If
        // point 7 has 0.5 from one face and then gets 1.2 from another, the mesh hangs together
        // across two angles, and the search ends.
        const bool isWhole = std::ranges::any_of(faces, [&](uint32_t face) {
            return std::ranges::any_of(mesh.GetCorners(face), [&](int point) {
                const float before = std::exchange(angles[size_t(point)], angleOf(face));
                return before >= 0 && before != angles[size_t(point)];
            });
        });
        // No point is shared between faces of different angles, so the mesh can be split without
        // opening a seam.
        if (!isWhole) return writeRuns(angleOf, writeFaces);
        // The mesh stays in one piece under the angle written at the start, and the differences
        // between its materials are noted as a loss.
        m_options.m_losses.Note(ELoss::OfMaterials, TEXT_SMOOTH_ANGLES);
        return writeFaces(faces);
    }
    // The Separator of the object before has ended, and with it the texture and coordinates it had
    // in force.
    m_hasTexture = m_hasTextureCoordinates = false;
    writeRuns(materialOf, [&](std::span<uint32_t> run) { WriteRun(object, run); });
}

/// `positions` receives each face's place among the materials, unless there is only one.
void CWriter::WriteObjectMaterials(const C3DFaceList& mesh, Faces faces, std::vector<size_t>& positions) {
    Materials materials;
    // Materials are numbered in the order they are first met: ids 7, 3, 7 give the positions 0, 1,
    // 0 and the list 7, 3.
    std::map<uint32_t, size_t> positionOfId;
    for (const uint32_t face : faces) {
        const auto [entry, isNew] = positionOfId.try_emplace(mesh.GetMaterials()[face], materials.size());
        if (isNew) materials.push_back(GetMaterialOrDefault(m_scene, entry->first));
        positions.push_back(entry->second);
    }
    // Must agree with the binding that WriteMaterials chooses: with OVERALL a face set has no use
    // for indices.
    if (materials.size() < 2) positions = {};
    if (std::ranges::any_of(materials, &C3DMaterial::GetDiffuseMaps)) m_warnings.Add(VRML_TEXTURE_NOT_WRITTEN);
    WriteMaterials(materials, false);
}

void CWriter::WriteMaterials(const Materials& materials, bool hasTexture) {
    WriteSmallNode("MaterialBinding", "value", materials.size() > 1 ? "PER_FACE_INDEXED" : "OVERALL");
    // Happens for a mesh without valid faces; the code below needs a first material.
    if (materials.empty()) return;
    const auto writeColors = [&](std::string_view field, auto getColor) {
        WriteLine(field, " [");
        for (const C3DMaterial* material : materials) {
            // Channels from 0 to 255 become fractions, 51 being 0.2.
            const CRGBColor color = getColor(*material);
            WriteLine(color.r / 255.0f, " ", color.g / 255.0f, " ", color.b / 255.0f, ",");
        }
        WriteLine("]");
    };
    const auto writeFactors = [&](std::string_view field, auto getFactor) {
        WriteLine(field, " [");
        for (const C3DMaterial* material : materials) WriteLine((material->*getFactor)(0), ",");
        WriteLine("]");
    };
    const CString& name = materials.front()->GetName();
    // A material that has no name, or has the id 0, gets no DEF, since no name in the scene
    // belongs to it.
    const bool isMadeUp = name.IsEmpty() || materials.front()->GetMaterialID() == 0;
    const bool hasOneName = std::ranges::all_of(materials, [&](auto* each) { return each->GetName() == name; });
    // One node holds all the materials but can bear one name only, so differing names are lost.
    if (!hasOneName) m_options.m_losses.Note(ELoss::OfMaterials, TEXT_MATERIAL_NAMES);
    Open(hasOneName && !isMadeUp ? "DEF " + ToUtf8(MakeDefName(name)) + ' ' : "", "Material {");
    writeColors("diffuseColor", [&](const C3DMaterial& material) {
        return hasTexture ? GetTint(material, m_scene) : GetSeenColor(material);
    });
    writeColors("ambientColor", [](const C3DMaterial& material) { return material.GetAmbientColor(); });
    writeColors("specularColor", [](const C3DMaterial& material) { return material.GetSpecularColor(); });
    writeFactors("transparency", &C3DMaterial::GetTransparencyFactor);
    writeFactors("shininess", &C3DMaterial::GetSpecularFactor);
    Close();
}

// Needs at least one face, all of the same material. It reorders `faces` in place, which writeRuns
// allows because it goes on behind the run.
void CWriter::WriteRun(const C3DGeomObject& object, std::span<uint32_t> faces) {
    const C3DFaceList& mesh = *object.GetFaceList();
    const C3DMaterial* material = GetMaterialOrDefault(m_scene, mesh.GetMaterials()[faces.front()]);
    const CMaterialMap* map = material->GetDiffuseMaps();
    WriteTexture(map);
    WriteMaterials({material}, true);

    const CChannel* channel = GetTextureChannel(object, map);
    // WriteMesh comes here only when the object has a UVW channel, so the first one can stand in.
    if (!channel) channel = object.GetChannelByIndex(0, CHANNEL_UVW);
    const CFaceList& textureFaces = *channel->GetFaceList();
    // The channel may have fewer faces than the mesh, so the size is checked before the face is
    // looked up.
    const auto hasValues = [&](uint32_t face) {
        return int(face) < textureFaces.GetSize() && textureFaces.IsValid(face);
    };
    if (!map && std::ranges::any_of(faces, hasValues)) m_warnings.Add(VRML_UV_NOT_WRITTEN);

    // A face set has texture coordinates for all its corners or for none.
    const Faces plain = map ? Faces(std::ranges::stable_partition(faces, hasValues)) : faces;
    // The partition moves faces with values to the front and returns the tail. Of the faces 4, 5,
    // 6, 7 with values for 5 and 7 the order becomes 5, 7, 4, 6, and `plain` is 4, 6. Without a
    // map all are plain.
    if (const Faces textured = faces.first(faces.size() - plain.size()); !textured.empty()) {
        const std::vector<int> values = WriteTextureCoordinates(static_cast<const CUVWChannel&>(*channel), textured);
        WriteFaceSet(object, textured, &textureFaces, {});
        // Only the places used are cleared, which spares a pass over the whole channel for each
        // run. It must wait until WriteFaceSet has read them.
        for (const int value : values) m_texturePlaces[size_t(value)] = -1;
        m_hasTextureCoordinates = true;
    }
    if (plain.empty()) return;
    // Without such a node the texture would be laid over the whole object.
    if (std::exchange(m_hasTextureCoordinates, false) || map) WriteSmallNode("TextureCoordinate2", "point", "[ ]");
    WriteFaceSet(object, plain, nullptr, {});
}

void CWriter::WriteTexture(const CMaterialMap* map) {
    // Without a map there is something to write only if an earlier run left a texture in force; an
    // empty Texture2 then replaces it.
    if (!std::exchange(m_hasTexture, map != nullptr) && !map) return;
    const auto [name, isNew] = m_textureNames.try_emplace(map);
    if (isNew) name->second = Quote(map ? GetTextureName(m_scene, *map, m_options.m_fileName) : CString());
    Open("Texture2 {");
    WriteLine("filename ", name->second);
    // Repeating is the default of the format, so only clamping needs a word.
    if (map && map->IsFlagSet(MAP_NO_TILING_U)) WriteLine("wrapS CLAMP");
    if (map && map->IsFlagSet(MAP_NO_TILING_V)) WriteLine("wrapT CLAMP");
    Close();
}

// Writes just the values these faces use, each once, in order of first use: corners 9, 4, 9 give
// two points, with 9 at place 0 and 4 at place 1.
std::vector<int> CWriter::WriteTextureCoordinates(const CUVWChannel& channel, Faces faces) {
    const auto values = channel.GetUVWPointList()->GetPoints();
    if (m_texturePlaces.size() < values.size()) m_texturePlaces.resize(values.size(), -1);
    std::vector<int> written;
    Open("TextureCoordinate2 {");
    WriteLine("point [");
    for (const uint32_t face : faces)
        for (const size_t value : channel.GetFaceList()->GetCorners(face)) {
            if (m_texturePlaces[value] >= 0) continue;
            m_texturePlaces[value] = int(written.size());
            written.push_back(int(value));
            // The image is counted from its lower edge in VRML, so v is turned over: 0.25 becomes
            // 0.75.
            WriteLine(values[value].u, " ", 1 - values[value].v, ",");
        }
    WriteLine("]");
    Close();
    return written;
}

void CWriter::WriteFaceSet(const C3DGeomObject& object, Faces faces, const CFaceList* textureFaces,
                           std::span<const size_t> positions) {
    const C3DFaceList& mesh = *object.GetFaceList();
    const auto points = object.GetPointList()->GetPoints();
    const auto writeIndices = [&](std::string_view field, const CFaceList& list, const auto& getIndex) {
        WriteLine(field, " [");
        for (const uint32_t face : faces) {
            Write(m_indentation);
            const std::span<const int> corners = list.GetCorners(face);
            // Taken from the mesh for both lists; if the texture indices began at another corner
            // than the points, the texture would be turned on the face. Starting at 1, corners 10,
            // 11, 12, 13 are written as 11, 12, 13, 10.
            const size_t first = GetFirstCorner(mesh.GetCorners(face), points);
            for (size_t i = 0; i < corners.size(); i++) Write(getIndex(corners[(first + i) % corners.size()]), ", ");
            Write("-1,");
            EndLine();
        }
        WriteLine("]");
    };
    Open("IndexedFaceSet {");
    writeIndices("coordIndex", mesh, std::identity());
    if (textureFaces)
        writeIndices("textureCoordIndex", *textureFaces, [&](int value) { return m_texturePlaces[size_t(value)]; });
    if (!positions.empty()) {
        // Ten positions make lines of four, four and two.
        constexpr size_t kInALine = 4;
        WriteLine("materialIndex [");
        for (size_t first = 0; first < positions.size(); first += kInALine) {
            Write(m_indentation);
            for (size_t i = first; i < std::min(first + kInALine, positions.size()); i++) Write(positions[i], ", ");
            EndLine();
        }
        WriteLine("]");
    }
    Close();
}

}

void CVrmlBaseIo::SaveDefaultOptions(CSceneExportOptions& options) {
    // Few programs heed the metres that the format is said to have, so only a unit of the source changes numbers.
    if (!GetScene() || GetScene()->IsUnitCertain()) options.m_unit = UNIT_METER;
    // These match what the writer can express: it puts out points, faces, materials and a
    // translation, but no patches, vertex colours, normals or other transforms.
    options.m_forcedFlags = EXPORT_GLOBAL_COORDINATES | EXPORT_GLOBAL_CHANNELS | EXPORT_SUBDIVIDE_PATCHES |
                            EXPORT_REMOVE_VERTEX_COLORS | EXPORT_REMOVE_NORMALS;
    options.m_defaultFlags = EXPORT_GENERATE_UV;
    options.m_addsFarOrigin = options.m_cannotHide = true;
}

// `scene` must not be null.
bool CVrmlIo::Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) {
    CParserFile file(fileName, CParserFile::WRITE);
    CWriter(file, *scene, options).WriteScene();
    // Reached only if nothing was thrown, and after WriteScene has flushed its last piece.
    file.Finish();
    return true;
}
