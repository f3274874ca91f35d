/*
 * Tells which meshes and materials of a scene are still as their file holds them. After reading,
 * NoteStoredMeshes leaves a digest in each polygon mesh, a number in each node that shows
 * something, and lists of names and materials in the scene, all as custom data. The other
 * functions compare the present scene with these notes: a digest is computed anew, a number leads
 * back to a name. A mesh digest is a sum over faces, so it can be made in parallel and doesn't
 * depend on their order.
 */
#include "3dzor/scene/io/StoredMeshes.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/editing/SmoothNormals.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "platform/core/Lookup.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/threads/Parallel.h"

#include <atomic>
#include <bit>
#include <cstring>
#include <map>

namespace {

constexpr uint32_t kDigestKey = "MSDG"_4cc;
constexpr uint32_t kNodeKey = "MSND"_4cc;      // of a node: its place among these names
constexpr uint32_t kNodeNamesKey = "MSNN"_4cc; // of a scene, hidden ones last
constexpr uint32_t kVisibleKey = "MSNV"_4cc;   // how many are not hidden
constexpr uint32_t kMaterialsKey = "MSMT"_4cc; // of a scene

// Kept as raw bytes in the scene's custom data; GetChangedMaterials gets the count from their
// size, so writer and reader must agree on the layout.
struct CStoredMaterial {
    uint64_t id, digest;
};

/// The sum over all faces, which is the same in any order.
struct CDigest {
    // `points` takes no part in the comparison of meshes, as joined points are no change; it
    // serves CountJoinedPoints.
    uint64_t sum = 0, points = 0;
    double smoothAngle = 0; // -1: the mesh says none
};

// The rotation makes the order of values matter. The shift brings upper bits down, since a
// multiplication carries changes upward only.
uint64_t Mix(uint64_t hash, uint64_t value) {
    hash = (std::rotl(hash, 5) ^ value) * 0x9E3779B97F4A7C15;
    return hash ^ hash >> 32;
}

uint64_t MixVector(uint64_t hash, C3DTPoint<float> vector, int swap) {
    vector.SwapCoordinates(unsigned(swap));
    for (int axis = 0; axis < 3; axis++) hash = Mix(hash, std::bit_cast<uint32_t>(vector[axis] + 0.0f)); // no -0
    return hash;
}

/// The values of one channel.
class CChannelValues {
public:
    CChannelValues(const CChannel& channel, int swap)
        : m_type(channel.GetType()), m_swap(swap), m_faces(channel.GetFaceList()), m_values(*channel.GetPointList()) {}

    /// The value at a corner of a face, which lies at a mesh point, joins the corner's hash.
    uint64_t MixCorner(uint64_t hash, size_t face, size_t corner, int point) const {
        if (m_faces && (face >= size_t(m_faces->GetSize()) || !m_faces->IsValid(face))) return hash;
        // Without a face list the mesh point itself is the index, wrapped as a list of one.
        const std::span<const int> corners = m_faces ? m_faces->GetCorners(face) : std::span<const int>(&point, 1);
        // The remainder lets a short list serve a whole face: with one index, corners 0, 1 and 2
        // all read that value.
        const CPt* value = corners.empty() ? nullptr : m_values.ElementAt(corners[corner % corners.size()]);
        if (!value || value->flags & (POINT_UNSET | POINT_GENERATED)) return hash;
        if (m_type == CHANNEL_SPEC_NORMAL)
            return MixVector(hash, static_cast<const C3DTVector<float>&>(*value), m_swap);
        const char* bytes = reinterpret_cast<const char*>(value);
        // Starts behind the CPt base, whose flags are no value. The rest of an element must be
        // whole 4-byte words, as the loop reads a full word each time.
        for (size_t at = sizeof(CPt); at < m_values.GetSizeOfElement(); at += sizeof(uint32_t)) {
            uint32_t word;
            std::memcpy(&word, bytes + at, sizeof word);
            hash = Mix(hash, word);
        }
        return hash;
    }

private:
    _Channel3DType m_type;
    int m_swap;
    const CFaceList* m_faces; // null when each mesh point has a value
    const CPointList& m_values;
};

/// -1 if it says none.
float GetOwnSmoothAngle(const C3DGeomObject& object) {
    bool isInherited;
    const float angle = object.GetSmoothAngle(&isInherited);
    return isInherited ? -1 : angle;
}

CDigest GetDigest(const C3DGeomObject& object, int swap) {
    constexpr size_t kGrain = 20'000;
    const C3DFaceList& faces = *object.GetFaceList();
    const std::span<const C3DTPoint<float>> points = object.GetPointList()->GetPoints();
    const std::span<const uint32_t> materials = faces.GetMaterials();
    std::vector<CChannelValues> channels;
    for (int i = 0; i < object.GetChannels()->GetSize(); i++)
        if (CChannel& channel = *object.GetChannels()->GetAt(i);
            channel.IsPartOfMesh() && channel.GetPointList() && !SaysOnlyAngle(channel))
            channels.emplace_back(channel, swap);

    // Unsigned sums wrap round and come out the same in any order, so the threads may finish as
    // they like. Each range adds its `part` once, to touch the shared sum rarely.
    std::atomic<uint64_t> sum = 0;
    ParallelFor(size_t(faces.GetSize()), kGrain, [&](size_t begin, size_t end) {
        uint64_t part = 0;
        for (size_t face = begin; face < end; face++) {
            if (!faces.IsValid(face)) continue;
            const std::span<const int> corners = faces.GetCorners(face);
            uint64_t all = 0, first = 0, last = 0; // each corner with the one before it: a face has no first corner
            for (size_t i = 0; i < corners.size(); i++) {
                uint64_t hash = MixVector(0, points[size_t(corners[i])], swap);
                for (const CChannelValues& channel : channels) hash = channel.MixCorner(hash, face, i, corners[i]);
                // Corner hashes a, b, c give Mix(a, b) + Mix(b, c) + Mix(c, a), the last one added
                // after the loop. Starting at b yields the same sum, while a face turned over
                // pairs them differently.
                if (i == 0)
                    first = hash;
                else
                    all += Mix(last, hash);
                last = hash;
            }
            // Mixed once more per face, so that faces can't trade corner pairs unnoticed, and the
            // material counts.
            part += Mix(all + Mix(last, first), materials[face]);
        }
        sum += part;
    });
    return {sum, uint64_t(object.GetPointNbr()), GetOwnSmoothAngle(object)};
}

bool GetStoredDigest(const C3DGeomObject& object, CDigest& digest) {
    return object.GetCustomData().GetBinary(kDigestKey, &digest, sizeof digest);
}

bool HasMesh(const C3DGeomObject& object) {
    return object.GetKindOf() == OBJECT_POLYGON && object.GetPointList() && object.GetFaceList();
}

/// Calls body(node) for each node that shows a mesh or a curve.
template <class Body> void ForEachNodeWithMesh(const C3DScene& scene, Body body) {
    for (const auto& [node, object] : WalkGeometry(scene))
        if (object->GetPointNbr() > 0 && (!HasMesh(*object) || object->GetFaceNbr() > 0)) body(*node);
}

/// What a material shows, but for the folders of its textures.
uint64_t GetDigest(const C3DMaterial& material) {
    uint64_t hash = 0;
    const auto mixText = [&](const CString& text) {
        for (const wchar_t c : text.Str()) hash = Mix(hash, uint64_t(c));
        // The end mark keeps "ab", "c" apart from "a", "bc".
        hash = Mix(hash, 0);
    };
    mixText(material.GetName());
    for (const CMaterialMap* map : WalkMaps(material)) {
        for (CString name : {map->GetFileName(), map->GetAlphaFileName()}) {
            name.Replace(L'\\', L'/');
            mixText(fileStripPath(name).MakeLower()); // the folder differs when the scene has been saved elsewhere
        }
        hash = Mix(Mix(hash, uint64_t(map->GetProjection())), uint64_t(map->GetAxis()));
        for (const unsigned flag : {MAP_NO_TILING_U, MAP_NO_TILING_V, MAP_IGNORE_ALPHA})
            hash = Mix(hash, map->IsFlagSet(flag));
        C3DTVector<float> rotation, translation, scale, tile; // which stay when the scene is turned
        map->GetHPBRotation(0, rotation);
        map->GetTranslation(0, translation);
        map->GetScale(0, scale);
        map->GetTile(0, tile);
        for (const C3DTVector<float>& part : {rotation, translation, scale, tile}) hash = MixVector(hash, part, 0);
    }
    // These flags change by saving alone, see C3DMaterial::Serialize, and must not make a material
    // look changed.
    hash = Mix(hash, material.GetFlags() & ~MATERIAL_CHANGES);
    for (const CRGBColor& color : {material.GetDiffuseColor(), material.GetAmbientColor(), material.GetSpecularColor()})
        hash = Mix(hash, std::bit_cast<uint32_t>(color));
    // An inherited angle comes from the preferences; -1 in its place keeps a change there from
    // marking materials as changed.
    bool inheritsAngle;
    const float smoothAngle = material.GetSmoothAngle(0, &inheritsAngle);
    for (const float factor :
         {material.GetDiffuseFactor(), material.GetAmbientFactor(), material.GetSpecularFactor(),
          material.GetTransparencyFactor(), material.GetBumpFactor(), inheritsAngle ? -1 : smoothAngle})
        hash = Mix(hash, std::bit_cast<uint32_t>(factor));
    return hash;
}

}

void NoteStoredMeshes(C3DScene& scene, int swap) {
    for (const auto& [node, object] : WalkGeometry(scene, OBJECT_POLYGON, WALK_OBJECTS_ONCE)) {
        if (!HasMesh(*object)) continue;
        // Taken as if the scene were turned back already, since IsStoredMesh compares without a
        // swap after the parser has done that.
        const CDigest digest = GetDigest(*object, swap);
        object->GetCustomData().SetBinary(kDigestKey, &digest, sizeof digest);
    }

    CStringArray names;
    // Visible nodes get the lower numbers. With A, a hidden B and C, the names are A, C, B and the
    // visible count is 2, so a number from 2 on says that the node was hidden.
    for (const bool isHidden : {false, true}) {
        ForEachNodeWithMesh(scene, [&](C3DSceneNode& node) {
            if (node.IsFlagSet(NODE_HIDDEN) != isHidden) return;
            node.GetCustomData().SetUInt(kNodeKey, unsigned(names.GetSize()));
            names.Add(node.GetName());
        });
        if (!isHidden) scene.GetCustomData().SetUInt(kVisibleKey, unsigned(names.GetSize()));
    }
    scene.GetCustomData().SetStringArray(kNodeNamesKey, names);
    std::vector<CStoredMaterial> materials;
    for (const C3DMaterial* material : WalkMaterials(scene))
        materials.push_back({material->GetMaterialID(), GetDigest(*material)});
    scene.GetCustomData().SetBinary(kMaterialsKey, materials.data(), uint32_t(materials.size() * sizeof materials[0]));
}

CStringArray GetRemovedObjects(const C3DScene& scene, bool withHidden) {
    CStringArray names, removed;
    scene.GetCustomData().GetStringArray(kNodeNamesKey, names);
    std::vector<bool> isThere(size_t(names.GetSize()));
    ForEachNodeWithMesh(scene, [&](const C3DSceneNode& node) {
        uint32_t number = 0;
        if (node.GetCustomData().GetUInt(kNodeKey, number) && number < isThere.size()) isThere[number] = true;
    });
    uint32_t visible = 0;
    scene.GetCustomData().GetUInt(kVisibleKey, visible);
    // In the example of NoteStoredMeshes, names 0 and 1 are checked without hidden objects and 0
    // to 2 with them. A node without a number is new and has marked nothing.
    for (size_t i = 0; i < (withHidden ? isThere.size() : visible); i++)
        if (!isThere[i]) removed.Add(names[int(i)]);
    return removed;
}

CStringArray GetChangedObjects(const C3DScene& scene) {
    CStringArray names, changed;
    scene.GetCustomData().GetStringArray(kNodeNamesKey, names);
    uint32_t visible = 0;
    scene.GetCustomData().GetUInt(kVisibleKey, visible);
    std::vector<bool> isThere(size_t(names.GetSize()));
    ForEachNodeWithMesh(scene, [&](const C3DSceneNode& node) {
        uint32_t number = 0;
        const C3DGeomObject& object = *node.GetGeomObject();
        const bool isOfFile = node.GetCustomData().GetUInt(kNodeKey, number) && number < isThere.size();
        // The first node with a number counts as the file's own, and another with that number as
        // its copy. A node without a number is a copy when its object has a digest, for then the
        // object was read but the node was not.
        const bool isCopy = isOfFile ? isThere[number] : object.GetCustomData().HasData(kDigestKey);
        if (isCopy ||
            (isOfFile && (node.GetName() != names[int(number)] || node.IsFlagSet(NODE_HIDDEN) != (number >= visible) ||
                          !HasStoredSmoothAngle(object))))
            changed.Add(node.GetName());
        if (isOfFile) isThere[number] = true;
    });
    return changed;
}

CStringArray GetChangedMaterials(const C3DScene& scene, bool withUnused) {
    std::vector<CStoredMaterial> stored(scene.GetCustomData().GetDataSize(kMaterialsKey) / sizeof(CStoredMaterial));
    scene.GetCustomData().GetBinary(kMaterialsKey, stored.data(), uint32_t(stored.size() * sizeof stored[0]));
    std::map<uint64_t, uint64_t> digests;
    for (const auto& [id, digest] : stored) digests[id] = digest;
    CHashMap<unsigned, unsigned> used;
    scene.GetMaterials(nullptr, used);
    for (const auto& [node, curve] : WalkGeometry(scene, OBJECT_CURVE))
        used[ObjectAs<C3DCurve>(curve)->GetMaterialID()]++;
    CStringArray changed;
    for (const C3DMaterial* material : WalkMaterials(scene)) {
        const unsigned id = material->GetMaterialID();
        const uint64_t* digest = FindValue(digests, id);
        // A material that the file knows is judged by its digest alone; a new one counts if
        // something shows it or if unused ones are wanted, too.
        if (id != 0 && (digest ? *digest != GetDigest(*material) : withUnused || used.IsFound(id))) // 0 is no file's
            changed.Add(material->GetName());
    }
    return changed;
}

bool IsStoredMesh(const C3DGeomObject& object) {
    CDigest stored;
    // The cheap tests come first, as computing the digest goes over the whole mesh.
    return HasMesh(object) && GetStoredDigest(object, stored) && stored.sum == GetDigest(object, 0).sum;
}

bool HasStoredSmoothAngle(const C3DGeomObject& object) {
    CDigest stored;
    const float angle = GetOwnSmoothAngle(object);
    // Without a note there is nothing to contradict, so the answer is yes. The angle went from
    // float to double when stored, and the cast back is exact.
    return !GetStoredDigest(object, stored) || angle == float(stored.smoothAngle) ||
           angle == kWidestSmoothAngle; // a run gives it to meshes that look no different then
}

int64_t CountJoinedPoints(const C3DScene& scene) {
    int64_t joined = 0;
    for (const auto& [node, object] : WalkGeometry(scene, OBJECT_POLYGON)) {
        CDigest stored;
        // A mesh with 24 points in the file and 8 now adds 16.
        if (IsStoredMesh(*object) && HasStoredSmoothAngle(*object) && GetStoredDigest(*object, stored))
            joined += int64_t(stored.points) - object->GetPointNbr();
    }
    return joined;
}

// IsStoredMesh then says no, while HasStoredSmoothAngle, with nothing to compare, says yes.
void ForgetStoredMesh(C3DGeomObject& object) { object.GetCustomData().RemoveCustom(kDigestKey); }
