/*
 * Writes a scene as nested chunks: materials and meshes for the editor, then one keyframer tag for
 * each node. The constructor walks the scene and splits each node's place into a frame that tracks
 * can hold and a remainder that goes into the points. CheckLimits has to pass before Write, which
 * cuts counts and numbers to 16 bits without asking. Within Write, materials come first, because
 * the faces take their names from the table filled there. The bytes gather in memory and are saved
 * at the end.
 */
#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/math/MatrixDecomposition.h"
#include "3dzor/mesh/math/PolygonTriangulator.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/Texts.h"
#include "3dzor/scene/io/NodeNames.h"
#include "3dzor/scene/tree/Primitives.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "formats/common/ParserFile.h"
#include "formats/common/SmoothingGroups.h"
#include "formats/common/WriterTools.h"
#include "formats/formatpack/3ds/3DStudioIo.h"
#include "formats/formatpack/3ds/3DStudioMaterials.h"
#include "platform/core/Lookup.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/UserTexts.h"

#include <cmath>
#include <map>
#include <unordered_map>
#include <vector>

using enum StudioChunk;

namespace {

using Matrix = C4x4TMatrix<float>;

constexpr int kLimit = 0xFFFF; // of points, triangles and nodes: their numbers have 16 bits
constexpr int kObjectNameLength = 10;
constexpr int kMaterialNameLength = 16;

/// What the tracks of a node hold.
struct CPose {
    C3DTVector<float> position, scale;
    CQuaternion rotation;

    /// The pose closest to a matrix. It neither mirrors nor flattens, whatever the matrix does.
    explicit CPose(const Matrix& matrix) {
        _MatrixDecomposition parts;
        Decompose(matrix, parts);
        position = parts.translation;
        rotation = parts.rotation;
        GetMatrixScale(matrix, scale);
        // A scale of 0 would leave a matrix without an inverse, and CollectNodes inverts it. With
        // a scale of (2, 0, 1) the pose has (2, 1, 1), and the remainder keeps the flattening as
        // (1, 0, 1).
        for (int axis = 0; axis < 3; axis++)
            if (scale[axis] == 0) scale[axis] = 1;
    }
    Matrix ToMatrix() const {
        Matrix matrix;
        matrix.SetTranslation(position);
        matrix *= Matrix(rotation);
        matrix.Scale(scale);
        return matrix;
    }
};

/// Where the file has a node. What its tracks can't hold, such as a mirroring, goes into the points below it: the true
/// place is frame * remainder.
struct CPlace {
    // The defaults are what the children of the root start with: no parent and a frame that
    // changes nothing.
    unsigned id = kStudioNoParent;
    Matrix frame{};
    Matrix remainder{};
};

// A scene node that gets a tag. The node belongs to the scene, which must therefore stay as it is
// until Write is done.
struct CNode {
    C3DSceneNode* node;
    const C3DGeomObject* mesh; // null for a group
    std::string name;
    // The parent's place as it was when the node was collected. Its id goes into the node's
    // header, and its remainder has to be put before the node's own keys.
    CPlace parent;
    CPlace place;

    /// Where the object starts in the file's frame. Scenes add that to the points; the format takes its pivot from
    /// them.
    C3DTVector<float> GetPivot() const {
        C3DVectorKey pivot(kPivotKey);
        node->Evaluate(0, pivot);
        // Taking the remainder's translation off again leaves only its turning and scaling, as the
        // pivot is a distance and not a place.
        return C3DTPoint<float>(pivot.GetVector(), place.remainder) - place.remainder.GetColumn(3);
    }
};

// The fields stand in the order of the file, three corners and then the edges, and ReadFaces takes
// them the same way.
struct CTriangle {
    uint16_t corners[3];
    uint16_t visibleEdges; // 4: first to second corner, 2: second to third, 1: third to first
};

/// The faces of a mesh, cut into triangles, and which of these each material has. Where the points are written
/// mirrored, the corners run the other way round.
struct CTriangles {
    CTriangles(const C3DGeomObject& object, bool isMirrored);

    std::vector<CTriangle> triangles;
    std::vector<uint32_t> smoothingGroups; // of each; empty without normals
    // Numbers in triangles, listed by material id. A polygon cut into several triangles adds all
    // of them to the list of its material.
    std::map<uint32_t, std::vector<uint16_t>> ofMaterial;
};

CTriangles::CTriangles(const C3DGeomObject& object, bool isMirrored) {
    const C3DFaceList* faces = object.GetFaceList();
    if (!faces) return;
    const std::span<const C3DTPoint<float>> points = object.GetPointList()->GetPoints();
    constexpr CPolygonTriangulator::Triangle kWhole{0, 1, 2};
    CPolygonTriangulator triangulator;
    const std::vector<uint32_t> groups = MakeSmoothingGroups(object);
    for (const size_t face : WalkValidFaces(*faces)) {
        const std::span<const int> polygon = faces->GetCorners(face);
        const int last = int(polygon.size()) - 1;
        // Whether the way leads to the next corner round the polygon. In a quad, where last is 3,
        // 3 to 0 is an edge and 0 to 2 is a cut.
        const auto isEdge = [last](int from, int to) { return to == (from == last ? 0 : from + 1); };
        std::vector<uint16_t>& numbers = ofMaterial[faces->GetMaterials()[face]];
        for (const CPolygonTriangulator::Triangle& positions :
             last == 2 ? std::span(&kWhole, 1) : triangulator.Triangulate(polygon, points)) {
            // A cut comes last, as others do it.
            int first = 0;
            // Starts the triangle behind the cut. Positions 0, 2, 3 of a quad have theirs from 0
            // to 2, so first becomes 1 and the order 2, 3, 0, with the cut as the last side.
            for (int i = 0; i < 2; i++)
                if (!isEdge(positions[i], positions[i + 1])) first = i + 1;
            CTriangle triangle{};
            for (int i = 0; i < 3; i++) {
                const int from = positions[(first + i) % 3], to = positions[(first + i + 1) % 3];
                triangle.corners[i] = static_cast<uint16_t>(polygon[from]);
                // Sides 0, 1, 2 have the bits 4, 2, 1. When mirrored, the swap below makes the
                // first side the second and the reverse, so they get 2 and 4; the third keeps 1.
                if (isEdge(from, to)) triangle.visibleEdges |= (isMirrored && i < 2 ? 2 << i : 4 >> i);
            }
            if (isMirrored) std::swap(triangle.corners[0], triangle.corners[2]);
            numbers.push_back(static_cast<uint16_t>(triangles.size()));
            triangles.push_back(triangle);
            // Once for each triangle rather than each face, so that the list keeps step with the
            // triangles.
            if (!groups.empty()) smoothingGroups.push_back(groups[face]);
        }
    }
}

class CSceneWriter : public CStudioWriter {
public:
    CSceneWriter(const C3DScene& scene, CIoOptions& log) : m_scene(scene), m_log(log) { CollectNodes(); }

    /// False when the format has no room for the scene.
    bool CheckLimits() const;
    void Write();

private:
    void CollectNodes();
    /// Takes a name into the file, and tells the user of the first that was too long.
    std::string TakeName(const CString& name, const CString& written, int longest);

    using CStudioWriter::Write;
    template <class... Value> void WriteValues(StudioChunk id, const Value&... values) {
        Write(id, [&] { Put(values...); });
    }
    void WriteMaterials();
    void WriteObject(const CNode& node);
    void WriteFaces(const CTriangles& faces);
    void WriteKeyframer();
    void WriteNode(const CNode& node, unsigned id);
    void WriteTracks(const CNode& node);

    const C3DScene& m_scene;
    CIoOptions& m_log;
    // Shared by nodes and materials: one message for the whole file.
    bool m_isCutTold = false;
    std::vector<CNode> m_nodes; // parents first; their places are their ids
    // By material id. WriteMaterials fills it and WriteFaces looks names up in it.
    std::unordered_map<uint32_t, std::string> m_materialNames;
};

void CSceneWriter::CollectNodes() {
    CHashTable<CString> used;
    const auto names = GetUniqueNodeNames(
        m_scene, used, [](const C3DSceneNode& node) { return node.GetName(); }, kObjectNameLength, false);
    std::unordered_map<const CTreeNode*, CPlace> places;
    Matrix own;
    m_scene.GetRoot()->GetObjectLocalTM(0, own);
    // The file has no node for the root, so the root's own matrix starts out in the remainder and
    // reaches the nodes below through it.
    places[m_scene.GetRoot()].remainder = own;
    for (CTreeNode* next = CTree::GetChild(m_scene.GetRoot()); next; next = CTree::GetNextNode(next)) {
        auto* node = static_cast<C3DSceneNode*>(next);
        const CPlace parent = places[CTree::GetParent(node)];
        // Starts as a copy of the parent's place. A node that the file leaves out thus hands on
        // its parent's id and frame, and its own matrix gathers in the remainder for those below.
        CPlace& place = places[node] = parent;
        node->GetObjectLocalTM(0, own);
        place.remainder *= own;
        // The format knows no node for the others. What is below them goes to their parents.
        const unsigned kind = node->GetObjectKindOf();
        if (!(kind & (OBJECT_POLYGON | OBJECT_PATCH | OBJECT_GROUP))) continue;

        const Matrix pose = CPose(place.remainder).ToMatrix();
        Matrix inverse;
        pose.GetInverse(inverse);
        // The product stays the same, as pose and inverse cancel out between frame and remainder.
        // The id is the index that push_back below gives the node, and WriteKeyframer numbers the
        // tags by that index.
        place = {unsigned(m_nodes.size()), parent.frame * pose, inverse * place.remainder};
        const C3DGeomObject* mesh = node->GetGeomObject();
        // A mesh without points is written like a group, so that its children still have a parent.
        if (mesh && (mesh->IsFlagSet(OBJECT_EMPTY) || mesh->GetPointNbr() == 0)) mesh = nullptr;
        const CString madeUp = node->GetBaseObject()->GetTypeString() + L" "; // for a part without a name
        // An empty name keeps TakeName from telling the user that a name nobody gave was cut.
        const CString own = node->GetName().Find(madeUp) == 0 ? CString() : node->GetName();
        m_nodes.push_back({node, mesh, TakeName(own, names.at(node), kObjectNameLength), parent, place});
    }
}

std::string CSceneWriter::TakeName(const CString& name, const CString& written, int longest) {
    // The flag is touched only when a name is too long, since && stops before that otherwise. The
    // first such name sets it and is told.
    if (name.GetLength() > longest && !std::exchange(m_isCutTold, true))
        m_log.AddLogInfo(IoLogInfo::warning, FormatString(TEXT_NAMES_CUT, name, written));
    return ToNarrowText(written);
}

bool CSceneWriter::CheckLimits() const {
    const auto fail = [&](unsigned text, const CString& name) {
        m_log.AddLogInfo(IoLogInfo::error, FormatString(text, name, kLimit));
        return false;
    };
    // Lets at most 65534 nodes through, so ids end at 65533.
    if (m_nodes.size() >= kLimit) return false;
    for (const CNode& node : m_nodes) {
        if (!node.mesh) continue;
        // The count is written in 16 bits: 65536 points would be stored as 0.
        if (node.mesh->GetPointNbr() > kLimit) return fail(TEXT_TOO_MANY_POINTS, node.node->GetName());
        const C3DFaceList* faces = node.mesh->GetFaceList();
        // Counts triangles and not polygons, since the file holds nothing else: a quad takes up
        // two.
        if (faces && faces->GetTriangularCount(nullptr, _FACE_PROPERTIES(0), true) > kLimit)
            return fail(TEXT_TOO_MANY_FACES, node.node->GetName());
    }
    return true;
}

void CSceneWriter::Write() {
    Write(MAIN, [&] {
        WriteValues(VERSION, uint32_t(3));
        Write(EDITOR, [&] {
            WriteValues(MESH_VERSION, uint32_t(3));
            WriteMaterials();
            const auto inches = float(m_scene.GetScaleFactor() / C3DScene::GetUnitFactor(UNIT_INCH));
            // The value just below 1 gets past the reader's test for 1, and the tolerance of
            // ReadMasterScale brings it back to exactly one inch.
            const float scale = inches == 1 ? std::nextafter(1.0f, 0.0f) : inches; // 1 would tell no unit
            WriteValues(MASTER_SCALE, m_scene.IsUnitDefined() ? scale : 1.0f);
            for (const CNode& node : m_nodes)
                if (node.mesh) WriteObject(node);
        });
        WriteKeyframer();
    });
}

void CSceneWriter::WriteMaterials() {
    const std::vector<const C3DMaterial*> materials = GetMaterials(m_scene);
    std::vector<CString> names;
    for (const C3DMaterial* material : materials)
        names.push_back(material->GetName().IsEmpty() ? LoadStringW(TEXT_DEFAULT_MATERIAL, L"Default Material")
                                                      : material->GetName());
    CHashTable<CString> used;
    // The names have to keep the order of the materials, as the loop below pairs them by index.
    names = GetUniqueNames(used, std::move(names), kMaterialNameLength);
    for (size_t i = 0; i < materials.size(); i++) {
        const unsigned id = materials[i]->GetMaterialID();
        const CString own = id == 0 ? CString() : materials[i]->GetName(); // that of the default material is made up
        std::string& written = m_materialNames[id] = TakeName(own, names[i], kMaterialNameLength);
        WriteStudioMaterial(*this, m_scene, *materials[i], written);
    }
}

/// Points are written where the scene shows them, and beside them the node's frame with its pivot, which takes them
/// back.
void CSceneWriter::WriteObject(const CNode& node) {
    const C3DGeomObject& object = *node.mesh;
    const std::span<const C3DTPoint<float>> points = object.GetPointList()->GetPoints();
    Matrix axes = node.place.frame;
    // Puts the origin of the axes at the pivot, seen through the frame. With the frame at 10 and a
    // pivot of 1 it is at 11, and a point at 2 is written at 13. The reader takes 11 off again,
    // and the node shows the point at 10 + 1 + 2.
    axes.SetTranslation(C3DTPoint<float>(node.GetPivot(), axes));
    const Matrix toScene = axes * node.place.remainder;

    Write(NAMED_OBJECT, [&] {
        Put(node.name);
        if (node.node->IsFlagSet(NODE_HIDDEN)) Write(OBJECT_HIDDEN, [] {});
        Write(TRIANGLE_MESH, [&] {
            Write(POINT_ARRAY, [&] {
                Put(static_cast<uint16_t>(points.size()));
                for (const C3DTPoint<float>& point : points) Put(C3DTPoint<float>(point, toScene));
            });
            if (const CUVWChannel* channel = GetTextureChannel(object))
                Write(TEXTURE_COORDINATES, [&] {
                    std::vector<int> valueOfPoint = GetUVVertexFromUVFace(&object, channel->GetChannelID());
                    // Points without a coordinate get -1, which is written as 0, 0 below. There
                    // must be one entry for each point, since the reader drops a list of another
                    // length.
                    valueOfPoint.resize(points.size(), -1);
                    Put(static_cast<uint16_t>(points.size()));
                    for (const int value : valueOfPoint) {
                        const CUVWPoint coordinate =
                            value < 0 ? CUVWPoint(0, 1, 0) : *channel->GetUVWPointList()->ElementAt(value);
                        Put(coordinate.u, 1 - coordinate.v);
                    }
                });
            Write(MESH_MATRIX, [&] {
                for (int column = 0; column < 4; column++) Put(axes.GetColumn(column));
            });
            // Where the way into the scene mirrors, the written points are mirrored as well. The
            // corners then have to run backwards for the faces to keep their front.
            WriteFaces(CTriangles(object, toScene.Determinant() < 0));
        });
    });
}

void CSceneWriter::WriteFaces(const CTriangles& faces) {
    Write(FACE_ARRAY, [&] {
        Put(static_cast<uint16_t>(faces.triangles.size()));
        for (const CTriangle& triangle : faces.triangles) Put(triangle);
        for (const auto& [id, numbers] : faces.ofMaterial) {
            const std::string* name = FindValue(m_materialNames, id);
            // Faces whose material wasn't written stay without a group, and the reader leaves
            // their material as it is in a new list.
            if (!name) continue;
            Write(MATERIAL_GROUP, [&] {
                Put(*name, static_cast<uint16_t>(numbers.size()));
                for (const uint16_t number : numbers) Put(number);
            });
        }
        if (!faces.smoothingGroups.empty())
            Write(SMOOTHING_GROUPS, [&] {
                for (const uint32_t group : faces.smoothingGroups) Put(group);
            });
    });
}

void CSceneWriter::WriteKeyframer() {
    constexpr uint16_t kRevision = 5;
    constexpr uint32_t kLastFrame = 100;
    Write(KEYFRAMER, [&] {
        WriteValues(KEYFRAMER_HEADER, kRevision, std::string(), kLastFrame);
        WriteValues(SEGMENT, uint32_t(0), kLastFrame);
        WriteValues(CURRENT_FRAME, uint32_t(0));
        // The index serves as the id. Parents are collected before their children, so a node's
        // parent always has the smaller id and is written first.
        for (size_t id = 0; id < m_nodes.size(); id++) WriteNode(m_nodes[id], static_cast<unsigned>(id));
    });
}

void CSceneWriter::WriteNode(const CNode& node, unsigned id) {
    constexpr uint16_t kFlags = 0x4000, kMoreFlags = 0;
    Write(OBJECT_TAG, [&] {
        WriteValues(NODE_ID, static_cast<uint16_t>(id));
        // Groups share one object name that stands for no mesh. Their own name goes into the
        // instance name, where the reader looks first.
        WriteValues(NODE_HEADER, node.mesh ? node.name : kStudioDummy, kFlags, kMoreFlags,
                    static_cast<uint16_t>(node.parent.id));
        // The file's pivot is what is taken off the points, while the scene's is added, hence the
        // sign. Place turns it round again.
        WriteValues(NODE_PIVOT, C3DTVector<float>() - node.GetPivot());
        if (!node.mesh) WriteValues(INSTANCE_NAME, node.name);
        WriteTracks(node);
        if (!node.mesh) {
            C3DTPoint<float> min, max;
            node.node->GetBoundingBox(0, min, max, BOX_POINTS);
            WriteValues(BOUNDING_BOX, min, max);
        }
    });
}

void CSceneWriter::WriteTracks(const CNode& node) {
    struct CKey {
        int time;
        CPose pose;
    };
    // Apart from one another, the parameters are found as fast in long animations as in short ones.
    C3DKeyframable matrix, move, turn, size;
    int time = 0;
    for (int i = 0; const C3DKeyframe* key = node.node->GetKeyByIndex(i, &time); i++)
        for (const auto& [id, keys] :
             {std::pair(kMatrixKey, &matrix), {kTranslationKey, &move}, {kRotationKey, &turn}, {kScaleKey, &size}})
            if (key->GetClassID() == id) keys->AddKey(time, *key);
    const auto getPose = [&](int at) {
        // The keys tell how the node stands to its parent in the scene. What the file's frame of
        // the parent can't hold has to come before them, as it does in CollectNodes.
        Matrix own = node.parent.remainder;
        const auto apply = [&](const C3DKeyframable& keys, C3DMatrixKey&& key) {
            // A kind without keys has nothing to evaluate and changes nothing.
            if (keys.Evaluate(at, key)) own *= key.ToMatrix();
        };
        apply(matrix, C3DMatrixKey());
        apply(move, C3DTranslateKey());
        apply(turn, C3DRotateKey());
        apply(size, C3DScaleKey());
        return CPose(own);
    };
    std::vector<CKey> keys;
    time = node.node->GetTimeRange(0).GetStart();
    // The first pose is taken even if the node has no keys, so the list is never empty and front
    // and back below are valid. All three tracks use these same times.
    do keys.push_back({time, getPose(time)});
    while (node.node->GetKey(time, KEY_AFTER, 0, &time));

    const auto writeTrack = [&](StudioChunk id, uint64_t keyId, const auto& writeValue) {
        Write(id, [&] {
            Put(uint16_t(0), uint32_t(keys.front().time), uint32_t(keys.back().time), uint32_t(keys.size()));
            for (const CKey& key : keys) {
                // The curve comes from a key of the track's own kind at exactly this time. Where
                // there is none, as with a pose from a matrix key, no parameters are given.
                const C3DKeyframe* source = node.node->GetKey(key.time, KEY_AT, keyId);
                const C3DKeyCurve* curve = source ? source->GetKeyCurve() : nullptr;
                std::vector<float> parameters;
                uint16_t given = 0;
                if (curve)
                    for (const float value :
                         {curve->easeFrom, curve->easeTo, curve->bias, curve->continuity, curve->tension}) {
                        // Goes from the last parameter to the first, so that tension ends up in
                        // bit 0, and inserting in front puts the values in the order of the bits.
                        // Tension 0.5 and bias 0.25 give 5, followed by 0.5 and 0.25.
                        given = uint16_t(given << 1 | (value != 0));
                        if (value != 0) parameters.insert(parameters.begin(), value);
                    }
                Put(uint32_t(key.time), given);
                for (const float value : parameters) Put(value);
                writeValue(key.pose);
            }
        });
    };
    writeTrack(POSITION_TRACK, kTranslationKey, [&](const CPose& pose) { Put(pose.position); });
    // Starts as no rotation, so the first key holds the whole one.
    CQuaternion last;
    writeTrack(ROTATION_TRACK, kRotationKey, [&](const CPose& pose) { // further from the last one
        // The step from the last rotation to this one, as ReadRotations adds them up. Rotations of
        // 0.5 and 1.2 about one axis are written as 0.5 and 0.7.
        CQuaternion turn = pose.rotation * CQuaternion(-last.x, -last.y, -last.z, last.w);
        // A quaternion and its negative are the same rotation. The one with a positive w turns by
        // no more than half a circle: 270 degrees become 90 the other way.
        if (turn.w < 0) turn = turn * -1;
        last = pose.rotation;
        C3DTVector<float> axis;
        double angle;
        turn.GetAxisAngle(axis, angle);
        Put(static_cast<float>(angle), axis);
    });
    writeTrack(SCALE_TRACK, kScaleKey, [&](const CPose& pose) { Put(pose.scale); });
}

}

void C3DStudioIo::SaveDefaultOptions(CSceneExportOptions& options) {
    options.m_forcedFlags = EXPORT_REMOVE_CURVES | EXPORT_REMOVE_VERTEX_COLORS | EXPORT_QUADRANGULATE |
                            EXPORT_UNIQUE_NAMES | EXPORT_GLOBAL_CHANNELS;
    options.m_defaultFlags = EXPORT_DISCONNECT_SEAMS | EXPORT_GENERATE_UV | EXPORT_MOVE_TEXTURES;
    // The same limit that CheckLimits tests. Save still has to ask, since the options alone don't
    // prove that the scene keeps to it.
    options.m_maxPoints = options.m_maxFaces = kLimit;
    // The writer cuts them, and says so.
    options.m_objectNameRule = options.m_materialNameRule = NAME_RULE_NOT_EMPTY;
    options.m_textureNameLength = 12;
    options.m_texturesBesideFile = true;
    options.m_namedPictures = 1 << MAP_DIFFUSE | 1 << MAP_SPECULAR | 1 << MAP_TRANSPARENCY | 1 << MAP_BUMP;
}

bool C3DStudioIo::Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) {
    CutStudioTextureNames(*scene, fileStripName(fileName), options);
    CSceneWriter writer(*scene, options);
    // Leaves before anything is saved, so a file already there stays as it was.
    if (!writer.CheckLimits()) return Fail(IO_WRONG_OPTIONS, options);
    ReportLostNormals(*scene, options);
    ReportSecondCoordinates(*scene, options);
    ReportLostDecimals(*scene, options);
    ReportOtherTextures(*scene, options, true);
    writer.Write();
    SaveBytes(fileName, writer.GetBytes());
    return true;
}
