#pragma once

#include "3dzor/scene/objects/ObjectCreator.h"
#include "3dzor/scene/tree/Scene.h"
#include "platform/maya/MayaShading.h"
#include "zortools/foundation/io/IoOptions.h"

class CFaceList;

enum MAYA_CONVERTER_FLAGS : unsigned {
    MAYA_UV_SETS = 0x1,
    MAYA_COLOR_SETS = 0x2,
    MAYA_NORMALS = 0x4,
    MAYA_SHADING_GROUPS = 0x10,
    MAYA_OBJECT_GROUPS = 0x100, ///< material ids are the object groups of mesh data; wins over shading groups
    MAYA_POINT_SELECTION = 0x1000,
    MAYA_FACE_SELECTION = 0x2000,
    MAYA_INVERT_SELECTION = 0x4000, ///< what is marked is what is not selected
    MAYA_WORLD_SPACE = 0x8000,      ///< the object's points and normals are those in the world, by the current path
    MAYA_WHOLE_FILE = 0x80FF,
};

inline constexpr uint32_t kMayaDagPath = "MYDP"_4cc; ///< in a scene node's data: the path that it was read from
inline constexpr uint32_t kMayaSetName = "MYCN"_4cc; ///< in a channel's data
inline constexpr unsigned kMayaMarkedPoint = 0x1, kMayaMarkedFace = 0x40;

/// Converts between a Maya graph and a scene; one serves one conversion. Steps that return bool report success, and
/// those that the options do not ask for succeed. A graph that was read from a file may throw `CMayaError`.
class CMayaConverter {
public:
    /// The log hears of meshes that cannot be written; what cannot be read is among the graph's losses.
    CMayaConverter(CMayaGraph& graph, unsigned options, CIoOptions& log);
    virtual ~CMayaConverter() = default;

    void SetObjectCreator(C3DObjectCreator* creator, bool owned);
    /// The instance that single meshes are converted as; without one it is their first.
    void SetDagPath(const CMayaPath& path) { m_path = path; }
    void SetOptions(unsigned options) { m_options = options; }
    void SetOptions(unsigned bits, bool on) { m_options = on ? m_options | bits : m_options & ~bits; }
    /// How many points and faces of each object are written; -1 for all.
    void SetLimits(int points, int faces) { m_pointLimit = points, m_faceLimit = faces; }
    C3DScene* GetScene() const { return m_scene.Get(); }
    C3DScene* TakeScene() { return m_scene.Detach(); }

    // Reading

    /// Both make a new scene: of all that is visible, or of what is selected.
    void ReadDag();
    void ReadSelection();
    /// Null when the mesh cannot be computed.
    C3DSceneNode* ReadMeshNode(const CMayaPath& path);
    /// All of the steps below, in their order. Until it triangulates the faces with holes at its end, face i of the
    /// object is face i of the mesh. A mirroring instance gets its faces turned round, so that they still look
    /// outwards.
    bool ReadMesh(CMayaNode& mesh, C3DGeomObject& object);
    bool ReadGeometry(CMayaNode& mesh, C3DGeomObject& object);
    bool ReadSelectionFlags(CMayaNode& mesh, C3DGeomObject& object);
    /// The same for given components.
    void ReadSelectionFlags(const CMayaSelected& components, C3DGeomObject& object) const;
    bool ReadUVSets(CMayaNode& mesh, C3DGeomObject& object);
    bool ReadColorSets(CMayaNode& mesh, C3DGeomObject& object);
    bool ReadNormals(CMayaNode& mesh, C3DGeomObject& object);
    bool ReadMaterials(CMayaNode& mesh, C3DGeomObject& object);

    // Writing. Faces that are invalid or skipped are left out.

    /// Blanks become underscores, and a name that begins with a number gets the prefix.
    static std::string MakeMayaName(const CString& name, const char* prefix);
    /// Groups and meshes, without their transformations.
    void WriteScene(C3DScene& scene);
    /// Replaces the meshes that the scene's nodes were read from, and cuts them off their history.
    void UpdateScene(C3DScene& scene);
    void WriteGroup(const C3DSceneNode& node);
    bool WriteMeshNode(const C3DSceneNode& node);
    /// Null when the object has no face within the limits, or one that uses a point beyond them.
    CMayaNode* CreateMesh(const C3DGeomObject& object, CMayaNode& transform);
    bool UpdateMesh(const C3DGeomObject& object, CMayaNode& mesh);
    /// For a mesh that one of those two has filled from this object.
    void WriteUVSets(const C3DGeomObject& object, CMayaNode& mesh);
    void WriteColorSets(const C3DGeomObject& object, CMayaNode& mesh);
    void WriteNormals(const C3DGeomObject& object, CMayaNode& mesh);
    void WriteSelectionFlags(const C3DGeomObject& object, CMayaNode& mesh);
    void AssignMaterials(const C3DGeomObject& object, CMayaNode& mesh);

    /// Makes the shaders that the object's materials still lack; false without a scene.
    bool WriteMaterials(const C3DGeomObject& object);
    /// A Phong shader with its shading group.
    CMayaNode& CreateShader(const CString& name);
    CMayaNode* FindShadingGroup(const CMayaNode& shader) const;
    CMayaNode* CreateFileTexture(const CMaterialMap* map);
    CMayaNode& CreatePlace2dTexture(CMayaNode& texture);
    /// Returns the chooser between them.
    CMayaNode& LinkUVSetToTexture(CMayaNode& texture, CMayaNode& mesh, int uvSet);
    void AssignInstanceToSet(CMayaNode& set, CMayaNode& mesh, size_t instance);
    /// `faces` ascend.
    void AssignFacesToSet(CMayaNode& set, CMayaNode& mesh, size_t instance, const std::vector<int>& faces);

private:
    struct Readable {
        CMayaShape shape;
        CMayaOutlines outlines;
    };
    struct WrittenCorner {
        int face, place; // in the object
    };
    /// The groups of faces that an instance of a mesh had before more are added.
    struct CFaceGroups {
        CFaceGroups(const CMayaNode& mesh, size_t instance);

        std::string array;
        size_t end = 0;
        std::map<const CMayaNode*, std::string> bySet;
        std::map<std::vector<MayaRange>, std::string> byFaces;
    };

    bool IsSet(unsigned options) const { return m_options & options; }
    CMayaPath GetPath(CMayaNode& mesh);
    /// From the mesh to the object's coordinates.
    CMayaMatrix GetMatrix(CMayaNode& mesh);

    static bool IsNodeReadable(const CMayaNode& node);
    void BuildScene(const std::vector<CMayaPath>& paths);
    C3DSceneNode* ReadTransform(const CMayaPath& path);
    C3DSceneNode* MakeNode(C3DBaseObject* object, const CMayaPath& path);
    C3DSceneNode* FindParentNode(CMayaPath path) const;
    /// Null when the mesh cannot be computed.
    const Readable* Evaluate(const CMayaNode& mesh);
    /// Gives each face `valueOf(corner of the mesh)` for its corners. With a negative one it is a face without values.
    void FillFaces(CMayaNode& mesh, CFaceList& faces, const std::function<int(uint32_t)>& valueOf);
    C3DMaterial* ReadMaterial(const CMayaNode& set, const CMayaNode& mesh);

    CMayaNode& CreateTransform(const C3DSceneNode& node, const char* prefix);
    std::vector<int> GetWrittenFaces(const C3DGeomObject& object) const;
    std::vector<WrittenCorner> GetWrittenCorners(const C3DGeomObject& object, bool isMirrored) const;
    std::optional<CMayaMesh> MakeGeometry(const C3DGeomObject& object, const CMayaMatrix& toMesh) const;
    /// The channel's value at each corner of the mesh: -1 for none, `ifUnset` for one that is marked as unset.
    std::vector<int> GetValueIds(const C3DGeomObject& object, CMayaNode& mesh, const CChannel& channel,
                                 int ifUnset = -1);
    void WriteAttributes(const C3DGeomObject& object, CMayaNode& mesh);
    void AssignFacesToSet(CMayaNode& set, CMayaNode& mesh, CFaceGroups& groups, const std::vector<int>& faces);
    void LinkTexture(const C3DGeomObject& object, CMayaNode& mesh, unsigned material);

    CMayaGraph& m_graph;
    CIoOptions& m_log;
    unsigned m_options;
    std::unique_ptr<C3DObjectCreator> m_ownCreator = std::make_unique<C3DObjectCreator>();
    C3DObjectCreator* m_creator = m_ownCreator.get();
    CMayaPath m_path;
    CRef<C3DScene> m_scene;
    int m_pointLimit = -1, m_faceLimit = -1;

    std::map<const CMayaNode*, std::optional<Readable>> m_evaluated;
    std::map<std::vector<CMayaNode*>, C3DSceneNode*> m_groups; // by their paths
    std::map<int, unsigned> m_channelOfUVSet;                  // of the present mesh
    std::map<std::string, unsigned> m_channelOfSetName;
    std::map<std::pair<const CMayaNode*, unsigned>, C3DMaterial*> m_materials; // by shading group and channel
    std::map<unsigned, CMayaNode*> m_shadingGroups, m_textures;                // by material
    std::map<const C3DSceneNode*, CMayaNode*> m_transforms;
};
