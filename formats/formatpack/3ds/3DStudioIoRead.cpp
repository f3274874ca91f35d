/*
 * Turns the chunks of a 3D Studio file into a scene. One pass over the chunks deals with the unit,
 * materials and lines at once and sets objects and keyframers aside, because faces look up
 * materials by name and nodes look up meshes by name. Meshes then wait in m_meshes with nodes of
 * their own until the tags of the keyframer claim them: the first claim takes the node, later ones
 * get an instance. Meshes that no tag claims join the scene last. A mesh's points start in scene
 * coordinates and may move into its node's, so smoothing groups are applied after all tags are
 * placed.
 */
#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/Texts.h"
#include "3dzor/scene/io/FileGaps.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/tree/Scene.h"
#include "formats/common/MeshBuilding.h"
#include "formats/common/ParserFile.h"
#include "formats/common/SmoothingGroups.h"
#include "formats/formatpack/3ds/3DStudioIo.h"
#include "formats/formatpack/3ds/3DStudioMaterials.h"
#include "platform/core/Lookup.h"
#include "zortools/foundation/text/UserTexts.h"

#include <memory>
#include <set>
#include <unordered_map>
#include <vector>

using enum StudioChunk;

namespace {

using Matrix = C4x4TMatrix<float>;

// No index into m_tags: a vector can't have an element with this number.
constexpr size_t kNone = size_t(-1);

/// The object of a triangle mesh. The points stand where the scene shows them, until a node of the keyframer does.
struct CMesh {
    std::unique_ptr<C3DSceneNode> node; // until it is in the scene
    // Stays valid when the node moves on into the scene. Later tags copy it for their instances,
    // and Read needs it for the smoothing groups.
    C3DBaseObject* object = nullptr;    // the node's
    Matrix axes{};                      // the object's own coordinate system in the scene
    std::vector<uint32_t> groups{};     // the smoothing groups of each face, as bits
};

// A key of any track, with its time beside it. The tracks of a tag share one list of these until
// Place hands the keys to the node.
struct CKey {
    int time;
    std::unique_ptr<C3DKeyframe> key;
};

/// A node of the keyframer.
struct CTag {
    bool isShown = false; // cameras and lights are only there for their ids
    std::string object{};
    CString name{};
    unsigned id = 0;
    unsigned parentId = kStudioNoParent;
    // An index into m_tags, unlike parentId. It stays kNone when no tag has the parent's id, and
    // PlaceTags can set it only after all tags are read.
    size_t parent = kNone;
    C3DTVector<float> pivot{};
    std::vector<CKey> keys{}; // sorted by time
    bool isVisited = false;
    bool HasParent() const { return parentId != kStudioNoParent; }

    C3DSceneNode* node = nullptr; // once it is in the scene
    Matrix frame{};               // and its place there at the start
};

// Keeps what must outlast a single chunk. Meshes are found by index rather than by pointer, since
// m_meshes still grows while objects are read.
class CSceneReader : public CStudioReader {
public:
    CSceneReader(C3DScene& scene, CSceneImportOptions& options) : m_scene(scene), m_options(options) {}

    // Looks at the id of the first chunk alone. The reader comes by value, so the caller's still
    // stands at the start for Read.
    static bool CanRead(CByteReader in) {
        const auto id = in.Read<StudioChunk>();
        return id == MAIN || id == EDITOR || id == PROJECT;
    }
    void Read(CByteReader in);

private:
    void ReadMasterScale(float inches);
    void ReadShapes(CByteReader& in);
    void ReadShape(CByteReader& in, const C3DTPoint<float>& origin);
    void TellOfOthers(std::vector<CByteReader> objects);
    void ReadObject(CByteReader& in);
    void ReadMesh(CByteReader& in, const std::string& name);
    CRef<C3DPointList> ReadPoints(CByteReader& in);
    CRef<C3DFaceList> ReadFaces(CByteReader& in, std::vector<uint32_t>& groups);
    CRef<CUVWChannel> ReadTextureCoordinates(CByteReader& in);
    void ReadKeyframer(CByteReader& in);
    void ReadTag(CByteReader& in, unsigned number);

    void PlaceTags();
    void Place(CTag& tag);
    void MoveToNode(CMesh& mesh, CTag& tag, const CTag* parent);

    C3DScene& m_scene;
    CSceneImportOptions& m_options;
    std::vector<CMesh> m_meshes;
    std::unordered_map<std::string, size_t> m_meshByName;
    std::vector<CTag> m_tags;
    // A set, so a kind of loss is noted once however many chunks or tags cause it.
    std::set<CString> m_leftOut;
};

void CSceneReader::Read(CByteReader in) {
    // Groups of chunks can stand in one another in many ways. Their headers are passed, and so all that matters follows
    // in one row. Faces name materials and nodes name objects, wherever in the file those are.
    std::vector<CByteReader> objects, keyframers;
    in.Skip(sizeof(StudioChunk));
    CByteReader chunks = ReadBody(in);
    while (chunks.BytesLeft() >= kStudioHeaderSize) {
        const auto id = chunks.Read<StudioChunk>();
        if (id == MAIN || id == EDITOR || id == PROJECT) {
            // Passes the length but not the body, so the chunks inside come next in this same
            // loop. MAIN holding EDITOR holding NAMED_OBJECT is met as three headers in a row.
            chunks.U32();
            continue;
        }
        CByteReader body = ReadBody(chunks);
        switch (id) {
        case MASTER_SCALE: ReadMasterScale(ReadFinite(body)); break;
        case MATERIAL: ReadStudioMaterial(*this, body, m_scene); break;
        case NAMED_OBJECT: objects.push_back(body); break;
        case SHAPES: ReadShapes(body); break;
        case KEYFRAMER: keyframers.push_back(body); break;
        case USE_PICTURE:
        case USE_COLOR:
        case USE_GRADIENT:
        case USE_FOG:
        case USE_LAYERED_FOG:
        case USE_DISTANCE_CUE: m_leftOut.insert(LoadStringW(TEXT_SURROUNDINGS)); break;
        default: break;
        }
    }
    // The readers are passed by value. Their copies run to the end of the objects here, while
    // those in this vector still stand at the names that ReadObject starts with.
    TellOfOthers(objects);
    for (CByteReader& object : objects) {
        ThrowIfCancelled();
        ReadObject(object);
    }
    for (CByteReader& keyframer : keyframers) ReadKeyframer(keyframer);
    PlaceTags();
    for (const CMesh& mesh : m_meshes) // not before the points have their places
        if (!mesh.groups.empty())
            ApplySmoothingGroups(*ObjectAs<C3DGeomObject>(mesh.object), mesh.groups, GroupKind::Bits);
    // A node still held here was claimed by no tag. MoveToNode never ran for it, so its points are
    // in scene coordinates and it needs no key to stand in the right place.
    for (CMesh& mesh : m_meshes)
        if (mesh.node) m_scene.AddNode(nullptr, mesh.node.release());
    NoteLeftOut(m_scene, m_leftOut);
}

void CSceneReader::ReadMasterScale(float inches) {
    // Written as a negated comparison so that it turns away NaN too, along with zero and negative
    // values.
    if (!(inches >= 1e-6f) || inches == 1) return; // what programs write that know no unit
    double centimetres = inches * C3DScene::GetUnitFactor(UNIT_INCH);
    _UNIT_MODE unit = UNIT_INCH;
    for (unsigned code = UNIT_MICROMETER; code <= UNIT_MILE; code++) {
        const double factor = C3DScene::GetUnitFactor(_UNIT_MODE(code));
        // Programs round the scale, so a unit within 0.05 % counts as meant and its exact factor
        // replaces the value. For 0.3937 inches, 0.3937 * 2.54 = 0.999998 becomes 1 centimetre.
        // Without a match the unit stays inches and the scale factor keeps the odd number.
        if (std::abs(centimetres / factor - 1) < 0.0005) centimetres = factor, unit = _UNIT_MODE(code);
    }
    m_scene.SetScaleFactor(centimetres);
    m_scene.SetUnit(unit);
}

// --- Lines

void CSceneReader::ReadShapes(CByteReader& in) {
    C3DTPoint<float> origin;
    ForChunks(in, [&](StudioChunk id, CByteReader& value) {
        // The origin is taken off the polygons that follow it, since both are handled in the order
        // they come.
        if (id == SHAPE_ORIGIN) {
            const float x = ReadFinite(value);
            origin = {x, ReadFinite(value), 0};
        }
        if (id == SHAPE_POLYGON) ReadShape(value, origin);
    });
}

void CSceneReader::ReadShape(CByteReader& in, const C3DTPoint<float>& origin) {
    constexpr size_t kPointSize = 38; // x, y, how the line bends there, flags
    const size_t count = ReadCount(in, kPointSize);
    if (count == 0) return;
    CRef<C3DPointList> points(new C3DPointList);
    // One more than the count leaves room for the copy of the first point that closes the line.
    points->PreAllocate(int(count) + 1);
    bool isClosed = false;
    for (size_t i = 0; i < count; i++) {
        CByteReader point = in.Sub(kPointSize);
        // Read in a declaration of their own: the order in which a call's arguments are evaluated
        // isn't fixed, and x and y could change places.
        const float x = ReadFinite(point), y = ReadFinite(point);
        points->Add(C3DTPoint<float>(x, y, 0) - origin);
        // The flags are the last two of the 38 bytes, at offset 36. What lies between them and y,
        // the bend, is passed over. Bit 0 at any point closes the whole line.
        point.Seek(kPointSize - sizeof(uint16_t));
        isClosed |= point.U16() & 1;
    }
    if (isClosed) points->Add(*points->GetFirst());
    AddNamedNode(m_scene, nullptr, MakeCurve(points.Detach()), {});
}

/// Of the objects that are no meshes.
void CSceneReader::TellOfOthers(std::vector<CByteReader> objects) {
    bool hasLights = false;
    for (CByteReader& object : objects) {
        // The name stands before the chunks of an object and has to be passed to reach them.
        object.ZeroEnded();
        ForChunks(object, [&](StudioChunk id, CByteReader&) { hasLights |= id == LIGHT || id == CAMERA; });
    }
    if (hasLights)
        m_options.AddLogInfo(IoLogInfo::warning, FormatString(TEXT_PARTS_LEFT_OUT, LoadStringW(TEXT_LIGHTS)));
}

// --- Meshes

void CSceneReader::ReadObject(CByteReader& in) {
    const std::string name(in.ZeroEnded());
    // The hidden mark can come before or after the mesh. It is therefore applied at the end, to
    // the meshes this object has added from here on, whose nodes no tag has claimed yet.
    const size_t first = m_meshes.size();
    bool isHidden = false;
    ForChunks(in, [&](StudioChunk id, CByteReader& value) {
        if (id == TRIANGLE_MESH) ReadMesh(value, name);
        isHidden |= id == OBJECT_HIDDEN;
    });
    for (size_t i = first; i < m_meshes.size(); i++) m_meshes[i].node->SetFlag(NODE_HIDDEN, isHidden);
}

std::vector<uint32_t> ReadGroups(CByteReader& in) {
    // As many whole groups as the chunk has room for: 14 bytes give 3, and the last 2 bytes are
    // ignored.
    std::vector<uint32_t> groups(in.BytesLeft() / sizeof(uint32_t));
    for (uint32_t& group : groups) group = in.U32();
    return groups;
}

void CSceneReader::ReadMesh(CByteReader& in, const std::string& name) {
    CMesh mesh;
    CRef<C3DPointList> points;
    CRef<C3DFaceList> faces;
    CRef<CUVWChannel> coordinates;
    std::vector<uint32_t> groups;
    // The parts can come in any order, so they are gathered first and joined below, once it is
    // known which of them are there.
    ForChunks(in, [&](StudioChunk id, CByteReader& value) {
        switch (id) {
        case POINT_ARRAY: points = ReadPoints(value); break;
        case FACE_ARRAY: faces = ReadFaces(value, groups); break;
        case SMOOTHING_GROUPS: groups = ReadGroups(value); break; // some programs write them here
        case TEXTURE_COORDINATES: coordinates = ReadTextureCoordinates(value); break;
        case MESH_MATRIX:
            // Three axes, then the origin in column 3. Without this chunk the axes stay the
            // identity, which IsPivotFromMiddle takes as a sign that the file knows none.
            for (int column = 0; column < 4; column++) mesh.axes.SetColumn(column, ReadVector(value));
            break;
        default: break;
        }
    });

    mesh.node = std::make_unique<C3DSceneNode>();
    mesh.node->SetName(FromNarrowText(name));
    if (points && faces) {
        // The corners of a face index points and coordinates alike, so a list of another length
        // can't be matched to the points and is dropped with a warning.
        if (coordinates && coordinates->GetUVWPointList()->GetSize() != points->GetSize()) {
            m_options.AddLogInfo(IoLogInfo::warning, FormatString(TEXT_WRONG_UV_COUNT, mesh.node->GetName()));
            coordinates = {};
        }
        // Taken before Detach empties the reference. The object owns the list from then on, and
        // the code below still needs its triangles and their number.
        const C3DFaceList& corners = *faces;
        // Faces without a group get 0 and surplus groups go. An empty list stays empty, which
        // tells Read to apply none.
        if (!groups.empty()) groups.resize(size_t(corners.GetSize()));
        // Groups are kept only together with faces. Read relies on that when it uses the object as
        // a mesh without asking whether it is one.
        mesh.groups = std::move(groups);
        auto* object = new C3DObject(points.Detach(), faces.Detach(), nullptr);
        mesh.node->SetObject(object);
        if (coordinates) { // one for each point
            // A triangle of points 4, 7, 9 takes coordinates 4, 7, 9.
            std::ranges::copy(corners.GetTriangles(),
                              coordinates->GetUVWFaceList()->SetTriangles(size_t(corners.GetSize())).begin());
            const unsigned id = coordinates->GetChannelID();
            object->AddChannel(coordinates.Detach());
            object->SetGlobalUVWChannel(id);
        }
    } else if (points && !IsDamaged()) { // else the faces may be what is missing
        mesh.node->SetObject(MakeCurve(points.Detach()));
    } else {
        mesh.node->SetObject(new C3DGroup);
    }
    mesh.object = mesh.node->GetBaseObject();
    // Of several meshes with one name the last is found by tags. The earlier ones stay in m_meshes
    // and join the scene at the end of Read.
    m_meshByName[name] = m_meshes.size();
    m_meshes.push_back(std::move(mesh));
}

CRef<C3DPointList> CSceneReader::ReadPoints(CByteReader& in) {
    const size_t count = ReadCount(in, 3 * sizeof(float));
    // An empty reference tells ReadMesh that there are no points, just as if the chunk weren't
    // there.
    if (count == 0) return {};
    CRef<C3DPointList> points(new C3DPointList);
    points->SetSize(int(count));
    for (C3DTPoint<float>& point : points->GetPoints()) point.x = in.F32(), point.y = in.F32(), point.z = in.F32();
    return points;
}

CRef<C3DFaceList> CSceneReader::ReadFaces(CByteReader& in, std::vector<uint32_t>& groups) {
    const size_t count = ReadCount(in, 4 * sizeof(uint16_t));
    if (count == 0) return {};
    CRef<C3DFaceList> faces(new C3DFaceList);
    // Three corners for each triangle in one flat row: those of triangle i start at 3 * i.
    const std::span<int> corners = faces->SetTriangles(count);
    for (size_t i = 0; i < corners.size(); i += 3) {
        for (size_t corner = 0; corner < 3; corner++) corners[i + corner] = in.U16();
        in.U16(); // which edges are drawn
    }
    const std::span<uint32_t> materials = faces->GetMaterials();
    // The materials and smoothing groups are chunks inside this one, right behind the last
    // triangle. All triangles must be read before the reader stands at them.
    ForChunks(in, [&](StudioChunk id, CByteReader& group) {
        if (id == SMOOTHING_GROUPS) groups = ReadGroups(group);
        if (id != MATERIAL_GROUP) return;
        const C3DMaterial* material = m_scene.GetMaterialByName(FromNarrowText(group.ZeroEnded()));
        for (size_t left = ReadCount(group, sizeof(uint16_t)); left > 0; left--) {
            const size_t face = group.U16();
            // A number past the last triangle would write beyond the materials, so it is passed
            // over. A face named in two groups keeps the later one, and an unknown material name
            // gives 0.
            if (face < count) materials[face] = material ? material->GetMaterialID() : 0;
        }
    });
    return faces;
}

CRef<CUVWChannel> CSceneReader::ReadTextureCoordinates(CByteReader& in) {
    const size_t count = ReadCount(in, 2 * sizeof(float));
    if (count == 0) return {};
    CRef<CUVWChannel> channel(new CUVWChannel);
    channel->GetUVWPointList()->SetSize(int(count));
    const auto readCoordinate = [&] {
        const float value = ReadFinite(in);
        // Anything beyond 1e10 counts as 0. For v that makes 1 in the scene, because the loop
        // below turns v over: 0.25 in the file becomes 0.75.
        return std::abs(value) <= 1e10f ? value : 0;
    };
    for (CUVWPoint& point : channel->GetUVWPointList()->GetPoints())
        point.u = readCoordinate(), point.v = 1 - readCoordinate();
    return channel;
}

// --- Nodes

void CSceneReader::ReadKeyframer(CByteReader& in) {
    unsigned number = 0; // in place of an id
    ForChunks(in, [&](StudioChunk id, CByteReader& tag) {
        if (id >= OBJECT_TAG && id <= SPOTLIGHT_TAG) ReadTag(tag, number++);
        // Has to follow ReadTag, whose header chunk may have set isShown. The tag stays in the
        // list so that children find its id, but it gets no node, and they are placed without a
        // parent.
        if (id >= CAMERA_TAG && id <= SPOTLIGHT_TAG) m_tags.back().isShown = false;
    });
}

/// Appends a track's keys, whose values readValue(in) returns.
template <class ReadValue> void ReadTrack(CByteReader& in, std::vector<CKey>& keys, const ReadValue& readValue) {
    in.Skip(sizeof(uint16_t) + 2 * sizeof(uint32_t)); // flags, first and last frame
    for (uint32_t left = in.U32(); left > 0; left--) {
        const uint32_t frame = in.U32();
        const uint16_t given = in.U16();
        C3DTCBCurve curve{0, 0, 0, 0, 0};
        unsigned bit = 1;
        // A bit is set for each value that follows, lowest first. With 5, two floats come, tension
        // and bias, and the other three stay 0.
        for (float* value : {&curve.tension, &curve.continuity, &curve.bias, &curve.easeTo, &curve.easeFrom}) {
            if (given & bit) *value = ReadFinite(in);
            bit <<= 1;
        }
        std::unique_ptr<C3DKeyframe> key = readValue(in);
        // The count comes from the file and can exceed the data. Stopping here drops the
        // incomplete key and ends the loop early.
        if (in.Failed()) return;
        if (given) key->SetKeyCurve(curve);
        // Frames have 32 bits without a sign. The cap keeps large ones from turning negative as an
        // int.
        keys.push_back({int(std::min<uint32_t>(frame, INT_MAX)), std::move(key)});
    }
}

/// Each key turns further from where the one before has left the node.
void ReadRotations(CByteReader& in, std::vector<CKey>& keys) {
    // Keys of other tracks may be in the list already. If no angle differs from 0, only those
    // added from here on are dropped.
    const size_t first = keys.size();
    CQuaternion rotation;
    bool isTurned = false;
    ReadTrack(in, keys, [&](CByteReader&) {
        const float angle = ReadFinite(in);
        // Adds the step to the sum so far, since a scene key holds the whole rotation. Steps of
        // 0.5 and 0.5 about one axis give keys of 0.5 and 1.
        rotation.Rotate(ReadVector(in), angle);
        isTurned |= angle != 0;
        auto key = std::make_unique<C3DRotateKey>();
        key->SetQuaternion(rotation);
        return key;
    });
    if (!isTurned) keys.resize(first);
}

void CSceneReader::ReadTag(CByteReader& in, unsigned number) {
    CTag& tag = m_tags.emplace_back();
    tag.id = number;
    ForChunks(in, [&](StudioChunk id, CByteReader& value) {
        switch (id) {
        case NODE_ID: tag.id = value.U16(); break;
        case NODE_HEADER:
            tag.object = value.ZeroEnded();
            value.U32(); // flags
            tag.parentId = value.U16();
            // A tag with this object name keeps its id for its children but gets no node. The same
            // holds for a tag without a header, as isShown starts out false.
            tag.isShown = tag.object != "$_$_$_$";
            break;
        case INSTANCE_NAME: tag.name = FromNarrowText(value.ZeroEnded()); break;
        case NODE_PIVOT: tag.pivot = ReadVector(value); break;
        case POSITION_TRACK:
            ReadTrack(value, tag.keys,
                      [](CByteReader& key) { return std::make_unique<C3DTranslateKey>(ReadVector(key)); });
            break;
        case ROTATION_TRACK: ReadRotations(value, tag.keys); break;
        case MORPH_TRACK:
        case HIDE_TRACK: m_leftOut.insert(LoadStringW(TEXT_ANIMATIONS)); break;
        case SCALE_TRACK:
            ReadTrack(value, tag.keys, [](CByteReader& key) { return std::make_unique<C3DScaleKey>(ReadVector(key)); });
            break;
        default: break;
        }
    });
    // Joins the tracks into one order of time, in which keys of equal time keep the order of their
    // tracks. MoveToNode compares the first and last times to see whether anything is animated.
    std::ranges::stable_sort(tag.keys, {}, &CKey::time);
}

/// Adds the nodes of the keyframer to the scene, each after its parent, which can stand anywhere in the file.
void CSceneReader::PlaceTags() {
    std::unordered_map<unsigned, size_t> tagById;
    for (size_t i = 0; i < m_tags.size(); i++) tagById[m_tags[i].id] = i;
    for (CTag& tag : m_tags)
        if (tag.HasParent()) tag.parent = GetValueOr(tagById, tag.parentId, kNone);

    std::vector<CTag*> path;
    for (size_t first = 0; first < m_tags.size(); first++) {
        // Climbs to the topmost ancestor not yet visited, then places the path backwards. If A is
        // below B and B below C, starting at A places C, B, A. Marking tags on the way up also
        // ends a circle: if A and B are each other's parent, B is placed first without a parent,
        // then A below it.
        for (size_t i = first; i != kNone && !m_tags[i].isVisited; i = m_tags[i].parent) {
            m_tags[i].isVisited = true;
            path.push_back(&m_tags[i]);
        }
        for (; !path.empty(); path.pop_back()) Place(*path.back());
    }
}

void CSceneReader::Place(CTag& tag) {
    if (!tag.isShown) return;
    const CTag* parent = tag.parent != kNone && m_tags[tag.parent].node ? &m_tags[tag.parent] : nullptr;
    const size_t* found = FindValue(m_meshByName, tag.object);
    CMesh* mesh = found ? &m_meshes[*found] : nullptr; // else it holds other nodes
    // The first tag takes the mesh's own node, which carries the hidden flag. An empty pointer
    // there tells later tags to make an instance, and Read that the mesh is in the scene.
    const bool isFirst = mesh && mesh->node;
    std::unique_ptr<C3DSceneNode> node = isFirst ? std::move(mesh->node) : std::make_unique<C3DSceneNode>();
    if (mesh && !isFirst) m_leftOut.insert(LoadStringW(TEXT_INSTANCES));
    if (!isFirst) node->SetObject(mesh ? mesh->object->Copy(COPY_INSTANCE) : new C3DGroup);
    node->SetName(tag.name.IsEmpty() ? FromNarrowText(tag.object) : tag.name);

    // Only the keys themselves move. Their times stay in tag.keys, where MoveToNode still looks at
    // them.
    for (CKey& key : tag.keys) node->AddKey(key.time, std::move(key.key));
    Matrix local;
    node->GetObjectLocalTM(0, local);
    tag.frame = parent ? parent->frame * local : local;
    tag.node = node.get();
    // Runs once for a mesh, so later tags copy an object whose points have already moved. It must
    // precede the pivot key below, since it can delete all keys of the node and clear the pivot.
    if (isFirst) MoveToNode(*mesh, tag, parent);
    if (!(tag.pivot == C3DTVector<float>())) node->AddKey(0, C3DVectorKey(kPivotKey, -tag.pivot));
    m_scene.AddNode(parent ? parent->node : nullptr, node.release());
}

/// Whether the pivot counts from the middle of the points, as the first versions of the format have it. Those know no
/// axes of an object. The keyframer starts with what the editor shows.
bool IsPivotFromMiddle(const C3DPointList& points, const CMesh& mesh, const CTag& tag) {
    if (!(mesh.axes == Matrix()) || tag.pivot == C3DTVector<float>()) return false;
    C3DTPoint<float> min, max;
    points.GetBoundingBox(min, max);
    const C3DTPoint<float> middle = (min + max) * 0.5;
    const auto isMiddle = [&](const C3DTPoint<float>& point) {
        // Takes the pivot off the point, applies the frame, and asks whether it lands on the
        // middle, give or take a thousandth of the box's diagonal.
        return Distance(C3DTPoint<float>(point - tag.pivot, tag.frame), middle) <= 1e-3 * Distance(min, max);
    };
    // With the middle at x = 10, the frame at 13 and a pivot of 3, the origin lands on 0 - 3 + 13
    // = 10, the middle, while the middle itself would land on 20. So the pivot counts from the
    // middle. If both land there, the usual reading does as well.
    return isMiddle({0, 0, 0}) && !isMiddle(middle);
}

/// Takes the points from the scene's coordinates into those of the first node that shows them.
void CSceneReader::MoveToNode(CMesh& mesh, CTag& tag, const CTag* parent) {
    auto* object = ObjectAs<C3DGeomObject>(mesh.object);
    if (!object) return;
    Matrix toObject, mirror;
    mirror.SetScale(-1, 1, 1);
    const bool hasAxes = mesh.axes.GetInverse(toObject);
    // Without keys the tag gives no place. If it names a parent that has no node, its keys count
    // from something the scene lacks. A frame with determinant 0 would flatten the mesh.
    const bool isPlaced = !tag.keys.empty() && tag.HasParent() == (parent != nullptr) && tag.frame.Determinant() != 0;
    if (hasAxes && isPlaced) {
        if (IsPivotFromMiddle(*object->GetPointList(), mesh, tag)) {
            // Undoes the frame and the pivot together, so that the node shows the points where
            // they were. With the frame at 13 and a pivot of 3, a point at 10 goes to 10 - 13 + 3
            // = 0.
            Matrix pivot;
            pivot.SetTranslation(-tag.pivot);
            (tag.frame * pivot).GetInverse(toObject);
        } else if (mesh.axes.Determinant() < 0) {
            // The inverse of mirrored axes mirrors as well. A second mirroring cancels that, so
            // the move doesn't turn the mesh inside out.
            toObject = mirror * toObject;
        }
    } else {
        // The keyframer doesn't tell where the node is, or only as seen from a camera: it stays where the editor has
        // it.
        if (!tag.keys.empty() && tag.keys.front().time != tag.keys.back().time)
            m_leftOut.insert(LoadStringW(TEXT_ANIMATIONS));
        tag.node->DeleteAllKeys();
        // Place then adds no pivot key, and the frame below is the one that child tags build on.
        tag.pivot = C3DTVector<float>();
        tag.frame = hasAxes ? mesh.axes : Matrix();
        Matrix toParent;
        if (parent) parent->frame.GetInverse(toParent);
        // Relative to the parent's frame, as keys are. A node already in its place gets no key.
        if (const Matrix place = toParent * tag.frame; !(place == Matrix())) tag.node->AddKey(0, C3DMatrixKey(place));
    }
    if (toObject == Matrix()) return;
    for (C3DTPoint<float>& point : object->GetPointList()->GetPoints()) point.MatrixTransform(toObject);
}

}

C3DScene* C3DStudioIo::Read(const CString& fileName, CSceneImportOptions& options) {
    CParserFile file(fileName, CParserFile::READ);
    const CByteReader bytes(file.GetBytes());
    if (!CSceneReader::CanRead(bytes)) return Fail(IO_BAD_FORMAT, options);
    CRef<C3DScene> scene(C3DScene::Create());
    CSceneReader reader(*scene, options);
    reader.Read(bytes);
    ThrowIfCancelled();
    if (reader.IsDamaged()) {
        // A damaged file still gives a scene if any points were read, with a message that tells
        // how many faces there are. Without points it fails, and the reference lets go of the
        // scene.
        if (scene->GetPointNbr() == 0) return Fail(IO_BAD_FORMAT, options);
        options.AddLogInfo(IoLogInfo::error, FormatString(TEXT_CUT_SHORT, scene->GetFaceNbr()));
    }
    return scene.Detach();
}
