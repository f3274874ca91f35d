/*
 * Turns a document's objects into a scene tree with one node for each object, whether it is a
 * child or lies in a cache. ImportObjectTree walks the objects, hands down through CAncestry what
 * they inherit, and gives nodes their meshes. Instances are only gathered on the way and resolved
 * afterwards, when each possible target has its node. Where an object has a cache, the cache's
 * contents are imported in place of its own shape. A budget of faces, raised by what the file
 * really stores, limits what primitives and copied or merged instances may cost.
 */
#include "formats/cinemaport/SceneImport.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "formats/cinemaport/MaterialImport.h"
#include "formats/cinemaport/MeshImport.h"
#include "formats/cinemaport/PrimitiveImport.h"
#include "formats/common/MeshBuilding.h"
#include "formats/common/ParserFile.h"
#include "formats/common/SharpEdges.h"
#include "platform/c4d/Object.h"
#include "platform/core/Lookup.h"

#include <numbers>

namespace cinema {
namespace {

// Primitives, and the merged and copied meshes of instances, cost a file next to nothing: together they may have so
// many faces, and more for each object and each stored face.
constexpr double kFreeFaces = 2'500'000, kFacesPerObject = 3000, kFacesPerStoredFace = 50;
// Bounds the recursion of ResolveInstance. An instance further down the chain is reported as
// having no target.
constexpr int kLongestInstanceChain = 200;

/// What an object takes over from those above it.
struct CAncestry {
    // Null at the top of the tree.
    C3DSceneNode* node = nullptr;
    bool inCache = false;
    // Some generator above has a cache with polygons, so input below it is already shown there.
    bool belowGenerator = false;
    bool stopsGenerators = false;
};

/// Whether a generator above would use the object up.
bool CanBeInput(const c4d::Node& object) {
    return object.GetType() == c4d::TYPE_POLYGON || object.GetType() == c4d::TYPE_NULL ||
           c4d::IsPrimitive(object.GetType());
}

bool StopsGenerators(const c4d::Node& object) {
    const c4d::Node* tag = object.FindTag(c4d::TAG_STOP);
    return tag && tag->Get(c4d::STOP_GENERATORS).GetInt();
}

/// Whether a generator's cache shows something. If not, its input is all that the file has of it.
bool HasPolygons(const std::vector<c4d::Node*>& cache) {
    // A polygon object that is itself a generator or input does not count, but its caches and
    // children are still searched.
    return std::ranges::any_of(cache, [](const c4d::Node* object) {
        return (object->GetType() == c4d::TYPE_POLYGON && !object->IsGeneratorOrInput()) ||
               HasPolygons(object->GetList(c4d::DEFORMED_CACHE)) ||
               HasPolygons(object->GetList(c4d::GENERATOR_CACHE)) || HasPolygons(object->GetList(c4d::CHILDREN));
    });
}

std::vector<C3DEdge> GetEdgeBreaks(const c4d::Node& object, const C3DFaceList& faces) {
    std::vector<C3DEdge> edges;
    const c4d::Token* const breaks = object.GetChunk().Find(c4d::CHUNK_EDGE_BREAKS);
    if (!breaks) return edges;
    // Sides are numbered four to a polygon: 14 is side 14 % 4 = 2 of face 14 / 4 = 3. The loop
    // ends at the last face, however far a range reaches.
    for (const c4d::Range& range : GetSelection(*breaks))
        for (int64_t side = range.first; side <= range.last && side / 4 < faces.GetSize(); side++) {
            const std::span<const int> corners = faces.GetCorners(size_t(side / 4));
            // In a triangle the closing edge is side 3, from corner 2 to corner 0. Its side 2
            // shrinks to a single corner, because both ends are held at the last one.
            const size_t last = corners.size() - 1, from = std::min(size_t(side % 4), last);
            edges.emplace_back(corners[from], corners[side % 4 == 3 ? 0 : std::min(from + 1, last)]);
        }
    return edges;
}

/// How smooth a mesh is: without a tag it is flat. Those in a cache may leave the tag to its owner.
void ImportPhong(const c4d::Node& object, C3DGeomObject& mesh, bool inCache) {
    const c4d::Node* tag = object.FindTag(c4d::TAG_PHONG);
    // Climbs until it meets a tag or runs out of parents, so the nearest tag wins.
    for (const c4d::Node* owner = &object; !tag && inCache && (owner = owner->GetParent());)
        tag = owner->FindTag(c4d::TAG_PHONG);
    if (!tag) return mesh.SetSmoothAngle(0);
    const auto angle = float(tag->Get(c4d::PHONG_ANGLE).GetReal());
    const bool isLimited = tag->Get(c4d::PHONG_LIMITED).GetInt() && std::isfinite(angle);
    // Without a usable limit the angle is pi, which leaves no edge too sharp to be smoothed.
    mesh.SetSmoothAngle(isLimited ? angle : std::numbers::pi_v<float>);
    if (!tag->Get(c4d::PHONG_EDGE_BREAKS).GetInt() || mesh.GetChannels()->GetSpecNormalChannel()) return;
    // Breaks name faces by their polygon number, so the face list must still be as it was
    // imported.
    if (std::vector<C3DEdge> breaks = GetEdgeBreaks(object, *mesh.GetFaceList()); !breaks.empty())
        ApplySharpEdges(mesh, breaks, mesh.GetSmoothAngle());
}

class CSceneImport {
public:
    CSceneImport(CinemaDocContext& context, C3DScene& scene, CWarnings& warnings, bool noteSources)
        : m_context(context), m_scene(scene), m_warnings(warnings), m_materials(context, scene, warnings),
          m_hasCaches(context.document->IsSavedWithCaches()), m_noteSources(noteSources) {}

    void Run();

private:
    /// An object as instances see it.
    struct CTarget {
        // Belongs to the scene.
        C3DSceneNode* node;
        bool isUsedUp = false; ///< hidden only because a generator shows it
        // Set as soon as PrepareTarget starts, whatever comes of it, so that the work and its
        // warnings come once.
        bool isReady = false;
        std::unique_ptr<C3DSceneNode> merged{}; ///< stands for the node and all below it; in no tree
    };

    void ImportObjectTree(const std::vector<c4d::Node*>& objects, const CAncestry& above);
    C3DSceneNode& SetupNode(const c4d::Node& object, const CAncestry& above, bool isKept);
    void ImportObject(const c4d::Node& object, C3DSceneNode& node, bool inCache);
    void SetMesh(C3DSceneNode& node, const c4d::Node& object, CRef<C3DGeomObject> mesh, bool inCache);
    void NoteSource(C3DSceneNode& node, const c4d::Node& object);
    bool Afford(double faces, const c4d::Node& object);

    void ResolveInstance(C3DSceneNode& node, int depth);
    void PrepareTarget(CTarget& target, const c4d::Node& instance, int depth);
    void ShareOrCopyInstance(C3DSceneNode& node, const c4d::Node& instance, const c4d::Node& target,
                             const C3DBaseObject& shown);
    void ImportUnits();

    CinemaDocContext& m_context;
    C3DScene& m_scene;
    CWarnings& m_warnings;
    CMaterialImport m_materials;
    const bool m_hasCaches, m_noteSources;
    // Grows with each object and each stored face, and shrinks in Afford.
    double m_facesLeft = kFreeFaces;
    // SetupNode enters every object here, those in caches too. The references that ResolveInstance
    // holds stay valid, as nothing is added by then.
    std::unordered_map<const c4d::Node*, CTarget> m_targetOfObject;
    std::vector<C3DSceneNode*> m_instances, m_switchedOff;
    std::unordered_map<const C3DSceneNode*, const c4d::Node*> m_instanceOfNode; // until it is resolved
};

void CSceneImport::Run() {
    const c4d::Node& root = m_context.document->GetRoot();
    for (c4d::Node* material : root.GetList(c4d::MATERIALS)) {
        ThrowIfCancelled();
        m_materials.ImportMaterial(*material);
    }
    ImportObjectTree(root.GetList(c4d::CHILDREN), {});
    // SetupNode copies a hidden parent's flag to children without a setting of their own, so a
    // flag set during the walk would have spread to them.
    for (C3DSceneNode* node : m_switchedOff) node->SetFlag(NODE_HIDDEN, true); // only now: their children stay
    // Needs the final flags from above, since an instance of a hidden target is hidden too.
    for (C3DSceneNode* node : m_instances) ResolveInstance(*node, 0);
    // Comes after the instances, whose flags have only just been settled. UpdateScene and
    // IsSceneStored compare with these values to find changes.
    for (const auto& [node, object] : WalkNodes(m_scene, OBJECT_GEOMETRY))
        if (bool* wasHidden = FindValue(m_context.sourceObjects, node->GetCustomData().GetPtr(kSourceObjectKey)))
            *wasHidden = node->IsFlagSet(NODE_HIDDEN);
    ImportUnits();
}

void CSceneImport::ImportObjectTree(const std::vector<c4d::Node*>& objects, const CAncestry& above) {
    for (const c4d::Node* object : objects) {
        ThrowIfCancelled();
        m_facesLeft += kFacesPerObject;
        CAncestry below = above;
        below.stopsGenerators |= StopsGenerators(*object);
        // The object's own stop tag already counts for itself, while all else comes from `above`.
        below.node = &SetupNode(*object, above, below.stopsGenerators);

        const auto& deformed = object->GetList(c4d::DEFORMED_CACHE);
        // The deformed cache wins, as it holds the later shape.
        const auto& cache = deformed.empty() ? object->GetList(c4d::GENERATOR_CACHE) : deformed;
        // With an empty cache the flag stays off, so the generator's input remains visible instead
        // of vanishing along with the result.
        if (!above.inCache && !CanBeInput(*object) && IsGeneratorOn(*object))
            below.belowGenerator |= HasPolygons(cache);
        // The contents of the cache hang below the object's own node and so move with it. An
        // object inside a cache that is a generator or input and has no cache itself is not shown
        // at all.
        if (!cache.empty())
            ImportObjectTree(cache, {below.node, true, below.belowGenerator, below.stopsGenerators});
        else if (!above.inCache || !object->IsGeneratorOrInput())
            ImportObject(*object, *below.node, above.inCache);
        ImportObjectTree(object->GetList(c4d::CHILDREN), below);
    }
}

C3DSceneNode& CSceneImport::SetupNode(const c4d::Node& object, const CAncestry& above, bool isKept) {
    C3DSceneNode* node = AddNamedNode(m_scene, above.node, new C3DGroup, object.GetName());
    CTarget& target = m_targetOfObject.emplace(&object, CTarget{node}).first->second;

    const CMatrix matrix = ToScene(GetMatrix(object));
    // A matrix with infinite or undefined numbers is reported and replaced by the identity, so
    // that it cannot spoil the places of all nodes below.
    if (!IsFinite(matrix) || !IsPlacementUnderstood(object)) m_warnings.List(TEXT_MISPLACED, GetLabel(object));
    node->CreateKey<C3DMatrixKey>(0, kMatrixKey).SetMatrix(IsFinite(matrix) ? matrix : CMatrix());

    // Input is hidden when the file has caches and a generator above shows it, unless a stop tag
    // keeps it. Objects in a cache are results and therefore exempt.
    const bool isUsedUp = m_hasCaches && CanBeInput(object) && above.belowGenerator && !above.inCache && !isKept;
    const bool byDefault = isUsedUp || (above.node && above.node->IsFlagSet(NODE_HIDDEN));
    const c4d::Visibility visibility = GetRenderVisibility(object);
    // An object that is hidden by its own setting does not count as used up, so its instances are
    // hidden as well.
    target.isUsedUp = isUsedUp && visibility != c4d::HIDDEN;
    // The object's own setting goes first: VISIBLE shows it even below a hidden parent. Only
    // without one does the default decide.
    node->SetFlag(NODE_HIDDEN, visibility == c4d::HIDDEN || (visibility != c4d::VISIBLE && byDefault));
    if (c4d::IsPrimitive(object.GetType()) && !IsGeneratorOn(object)) m_switchedOff.push_back(node);
    return *node;
}

void CSceneImport::ImportObject(const c4d::Node& object, C3DSceneNode& node, bool inCache) {
    const int32_t type = object.GetType();
    if (type == c4d::TYPE_POLYGON) {
        CRef<C3DObject> mesh = ImportPolygonObject(object, m_context, m_warnings);
        // Stored faces add to the budget, so a file that is large in itself may also have large
        // instances.
        m_facesLeft += kFacesPerStoredFace * mesh->GetFaceNbr();
        SetMesh(node, object, std::move(mesh), inCache);
    } else if (type == c4d::TYPE_SPLINE) {
        node.SetObject(ImportSpline(object, m_warnings).Detach());
        NoteSource(node, object);
    } else if (type == c4d::TYPE_INSTANCE) {
        // The target may come later in the walk, so the link is followed only when all nodes
        // exist.
        m_instances.push_back(&node);
        m_instanceOfNode[&node] = &object;
    } else if (CanBuildPrimitive(object)) {
        // The estimate comes first, so that nothing huge is ever built. A sphere of 2000 segments
        // counts as 2 * 2001 * 2001 = 8,008,002 faces, which is too much for a file with few
        // objects. The node then stays without a mesh.
        if (Afford(EstimateFaces(object), object)) SetMesh(node, object, BuildPrimitive(object), inCache);
    } else if (type != c4d::TYPE_NULL && IsGeneratorOn(object)) {
        if (c4d::IsDeformer(type)) {
            // In a file with caches the deformed shape lies with the object that was deformed, so
            // there is nothing to report.
            if (!m_hasCaches) m_warnings.List(TEXT_DEFORMERS, GetLabel(object));
        } else if (c4d::IsPrimitive(type) || object.IsGeneratorOrInput()) {
            m_warnings.List(TEXT_NO_CACHE, GetLabel(object));
        }
    }
}

void CSceneImport::SetMesh(C3DSceneNode& node, const c4d::Node& object, CRef<C3DGeomObject> mesh, bool inCache) {
    // Happens for a capsule without height, whose node stays an empty group.
    if (!mesh) return;
    ImportPhong(object, *mesh, inCache);
    mesh->SetFaceMode(m_materials.ApplyTextureTags(object, *mesh) ? FACE_MODE_TWO_SIDED : FACE_MODE_ONE_SIDED);
    // Must follow ImportPhong, whose edge breaks go by the numbers of the faces.
    if (mesh->GetFaceList()->GetNumberOfFaces(FACE_INVALID, true) > 0) mesh->Clean();
    mesh->FlipNormals(); // the exchange of y and z, which follows, mirrors
    node.SetObject(mesh.Detach());
    NoteSource(node, object);
}

void CSceneImport::NoteSource(C3DSceneNode& node, const c4d::Node& object) {
    if (!m_noteSources) return;
    node.GetCustomData().SetPtr(kSourceObjectKey, &object);
    // The value is filled in at the end of Run. The key is the object's address, so the document
    // must outlive any use of it.
    m_context.sourceObjects.emplace(&object, false);
}

bool CSceneImport::Afford(double faces, const c4d::Node& object) {
    // A refusal costs nothing, so smaller shapes that come later may still fit.
    if (faces > m_facesLeft) {
        m_warnings.List(TEXT_TOO_LARGE, GetLabel(object));
        return false;
    }
    m_facesLeft -= faces;
    return true;
}

void CSceneImport::ResolveInstance(C3DSceneNode& node, int depth) {
    const auto entry = m_instanceOfNode.extract(&node); // so that a chain which leads back here ends
    if (!entry) return;
    ThrowIfCancelled();
    const c4d::Node& instance = *entry.mapped();
    // The map holds the objects of the tree only, so a link to anything else ends in the warning
    // below.
    const auto found = m_targetOfObject.find(instance.Follow(instance.Get(c4d::INSTANCE_LINK)));
    if (found == m_targetOfObject.end() || depth > kLongestInstanceChain)
        return m_warnings.List(TEXT_NO_TARGET, GetLabel(instance));
    CTarget& target = found->second;
    // Also resolves the target if it is an instance itself, so that its mesh is there to be shown.
    if (!target.isReady) PrepareTarget(target, instance, depth);

    const C3DSceneNode& shown = target.merged ? *target.merged : *target.node;
    if (shown.IsGeomObject()) ShareOrCopyInstance(node, instance, *found->first, *shown.GetBaseObject());
    // An object that only a generator has used up is hidden in its own place, but its instances
    // still show.
    const bool isTargetHidden = shown.IsFlagSet(NODE_HIDDEN) && !target.isUsedUp;
    node.SetFlag(NODE_HIDDEN, isTargetHidden || GetRenderVisibility(instance) == c4d::HIDDEN);
}

void CSceneImport::PrepareTarget(CTarget& target, const c4d::Node& instance, int depth) {
    // Set before the walk: if an instance below the target links back to it, the target's node is
    // then used as it stands, and no second merge begins.
    target.isReady = true;
    double size = 0;
    for (const auto& [node, object] : WalkNodes(m_scene, OBJECT_ALL, WALK_WITH_START | WALK_SUBTREE, target.node)) {
        // Instances in the subtree must have their meshes before it is measured and merged.
        ResolveInstance(*node, depth + 1);
        if (const C3DGeomObject* mesh = node->GetGeomObject())
            size += std::max(mesh->GetFaceNbr(), mesh->GetPointNbr());
    }
    // A target without children needs no merging and costs nothing, as its own mesh can be shared.
    // One that is too large is shown without its children.
    if (!m_scene.GetChildNode(target.node) || !Afford(size, instance)) return;

    if (m_scene.GetFirstNode(OBJECT_CURVE, WALK_SUBTREE, target.node))
        m_warnings.List(TEXT_SPLINES_NOT_SHOWN, target.node->GetName());

    CMatrix toWorld, toTarget;
    target.node->GetNodeTM(0, toWorld);
    // A target scaled to nothing has no inverse, so its parts cannot be brought back into its own
    // space.
    if (!toWorld.GetInverse(toTarget)) return m_warnings.List(TEXT_NO_TARGET, GetLabel(instance));
    target.merged.reset(m_scene.Concatenate(target.node, {}, nullptr, false, nullptr, true));
    if (!target.merged) return;
    target.merged->SetScene(&m_scene);
    // Puts the parts into the target's own space, so that the instance's matrix alone decides
    // where they appear.
    target.merged->ConvertToGlobalCoordinates(toTarget);
}

void CSceneImport::ShareOrCopyInstance(C3DSceneNode& node, const c4d::Node& instance, const c4d::Node& target,
                                       const C3DBaseObject& shown) {
    const auto* mesh = ObjectAs<C3DObject>(&shown);
    NoteSource(node, instance);
    // The mesh is shared unless the instance brings a texture and the target has none. Materials
    // are set on the mesh itself, so a shared one would change the target's look too.
    if (!mesh || !instance.FindTag(c4d::TAG_TEXTURE) || target.FindTag(c4d::TAG_TEXTURE))
        return node.SetObject(m_scene.CreateObjectInstance(&shown));
    if (!Afford(std::max(mesh->GetFaceNbr(), mesh->GetPointNbr()), instance)) return;
    node.SetObject(mesh->Copy());
    if (m_materials.ApplyTextureTags(instance, *node.GetGeomObject()))
        node.GetGeomObject()->SetFaceMode(FACE_MODE_TWO_SIDED);
}

void CSceneImport::ImportUnits() {
    const auto [scale, unit] = m_context.document->GetUnitScale();
    // The unit's factor goes into the scale, since the scene is then set to centimetres whatever
    // the document used.
    const double factor = scale * C3DScene::GetUnitFactor(ToSceneUnit(unit));
    // A scale that is zero, negative or not finite becomes 1.
    m_scene.SetScaleFactor(factor > 0 && std::isfinite(factor) ? factor : 1);
    m_scene.SetUnit(UNIT_CENTIMETER);
}

}

void ImportScene(CinemaDocContext& context, C3DScene& scene, CWarnings& warnings, bool noteSources) {
    CSceneImport(context, scene, warnings, noteSources).Run();
}

}
