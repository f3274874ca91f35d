#pragma once

#include "3dzor/scene/materials/Materials.h"
#include "3dzor/scene/tree/Filter.h"
#include "3dzor/scene/tree/NodePos.h"
#include "3dzor/scene/tree/SceneNode.h"
#include "zortools/foundation/files/FileStamp.h"
#include "zortools/foundation/filetypes/FileNameSpec.h"
#include "zortools/foundation/records/Tree.h"
#include "zortools/foundation/text/Units.h"

#include <map>
#include <memory>

class CParserSceneInfo;
class CSceneExportOptions;
class CSceneImportOptions;
enum _UP_AXIS_MODE : unsigned;

enum _WALK_FLAGS : unsigned {
    WALK_OBJECTS_ONCE = 0x1, ///< a shared object only at the first node that shows it
    WALK_WITH_START = 0x2,   ///< begins with the given node, not with its first child
    WALK_SUBTREE = 0x4,      ///< ends with the given node's subtree
};

enum _SCENE_COPY_FLAGS : int {
    COPY_NO_HIDDEN = 0x1,
    COPY_NO_CURVES = 0x2,
    COPY_NO_PATCHES = 0x4,
    COPY_NO_POLYGONS = 0x8,
    COPY_NO_GROUPS = 0x10,
    COPY_ONLY_SELECTED = 0x20, ///< everything, when nothing is selected
    COPY_SOURCE_NODES = 0x100, ///< each copy names its source, see `C3DScene::GetSourceNode`
    COPY_NO_CHILDREN = 0x200,
    COPY_FLAT = 0x800, ///< descendants join the node they descend from; groups among them are left out
    COPY_NO_MATERIALS = 0x10000,
    COPY_NO_SETTINGS = 0x20000,
};

/// The 3D document: a tree of nodes under a root that always stays, the materials, and settings. Shared by reference
/// count; used by one thread at a time. Where a node is asked for, null means the root.
class C3DScene : public CInstanciatedObject, public CTree, public C3DAnimatable {
public:
    C3DScene();
    static C3DScene* Create() { return new C3DScene; }

    C3DSceneNode* GetRoot() const { return static_cast<C3DSceneNode*>(CTree::GetRoot()); }
    bool IsSceneRoot(const C3DSceneNode* node) const { return node == GetRoot(); }
    C3DSceneNode* GetChildNode(const C3DSceneNode* node = nullptr) const;
    C3DSceneNode* GetRightNode(const C3DSceneNode* node) const;
    C3DSceneNode* GetParent(const C3DSceneNode* node) const;
    /// 0 for children of the root, -1 for the root itself.
    int GetNodeDepth(const C3DSceneNode* node) const { return GetDepth(node) - 1; }
    /// Whether the tree, or what is below `parent`, shows the node's object.
    bool IsNodeInScene(const C3DSceneNode* node) const { return IsChildNode(nullptr, node); }
    bool IsChildNode(const C3DSceneNode* parent, const C3DSceneNode* node) const;

    /// The node passes to the scene as the parent's last child.
    void AddNode(C3DSceneNode* parent, C3DSceneNode* node);
    /// Unlinks the node with its subtree and deletes them, or leaves them to the caller. Returns the left neighbour or
    /// else the parent. For the root everything below it is deleted.
    C3DSceneNode* RemoveNode(C3DSceneNode* node, bool del = true);
    /// The same within a walk, which goes on behind the removed node; false when it is over.
    bool RemoveNode(C3DSceneNode* node, C3DNodePos& position, bool del = true);
    void RemoveAllNodes() { DeleteAll(); }

    // Walks. `SceneWalks.h` makes ranges of them.

    /// The first node below `node` of one of the kinds. The root, and nodes without an object, are never met.
    C3DNodePos GetFirstNode(unsigned kinds, unsigned flags = 0, const C3DSceneNode* node = nullptr,
                            const C3DSceneNode* limit = nullptr) const;
    C3DNodePos GetFirstNode(const C3DSceneNode* node, unsigned flags = 0, const C3DSceneNode* limit = nullptr) const {
        return GetFirstNode(OBJECT_ALL, flags, node, limit);
    }
    /// Returns the current node with its object and moves on.
    C3DSceneNode* GetNextNode(C3DBaseObject*& object, C3DNodePos& position) const;
    /// For walks over geometry alone.
    C3DSceneNode* GetNextNode(C3DGeomObject*& object, C3DNodePos& position) const;

    C3DSceneNode* GetNodeByID(uint32_t id) const;
    C3DBaseObject* GetObjectByID(uint32_t id) const;
    unsigned GetInstancesByID(const C3DSceneNode* node, uint32_t objectId, CArray<C3DSceneNode*>& nodes,
                              bool clear = true) const;
    int GetNodesByMaterial(const C3DSceneNode* node, uint32_t material, CArray<C3DSceneNode*>& nodes,
                           bool clear = true) const;
    /// Counts for each material the nodes below `node` that use it; returns how many materials there are.
    int GetMaterials(const C3DSceneNode* node, CHashMap<unsigned, unsigned>& used, bool clear = true) const;
    int GetNodeNbr(const C3DSceneNode* node = nullptr, unsigned kinds = OBJECT_ALL) const;
    /// Sums over all nodes, shared objects counted at each.
    int64_t GetFaceNbr() const;
    int64_t GetPointNbr() const;

    void Select(C3DSceneNode* node, bool add, bool subtree);
    void SelectAll() { Select(true); }
    void SelectNone() { Select(false); }
    void Unselect(C3DSceneNode* node);
    bool IsNodeSelected() const;
    unsigned GetSelectedNodes(CArray<C3DSceneNode*>& nodes) const;

    // Materials

    CMaterials& GetMaterialTable() { return m_materials; }
    const CMaterials& GetMaterialTable() const { return m_materials; }
    C3DMaterial* CreateNewMaterial(unsigned id = unsigned(-1)) { return m_materials.CreateNewMaterial(id); }
    C3DMaterial* GetMaterialByID(unsigned id) const { return m_materials.FindByID(id); }
    C3DMaterial* GetMaterialByName(const CString& name) const { return m_materials.FindByName(name); }
    C3DMaterial* FindMaterial(const C3DMaterial& probe, bool byName) const { return m_materials.Find(probe, byName); }
    /// -1 when there is none.
    unsigned GetMaterialID(const CString& name) const;
    unsigned FindMaterialID(const C3DMaterial& probe, bool byName) const;
    int GetMaterialNumber() const { return m_materials.GetCount(); }
    /// Positions end at `CMaterials::kEnd`.
    unsigned GetFirstMaterial() const { return m_materials.GetFirst(); }
    C3DMaterial* GetNextMaterial(unsigned& position) const;

    // Settings

    CCustomData& GetCustomData() { return m_settings; }
    const CCustomData& GetCustomData() const { return m_settings; }

    int GetTickCount() const { return m_time; }
    /// Clamped to the scene's time range; false when the time stays.
    bool SetCurrentTime(int time);
    CTimeRange GetTimeRange() const override;
    const C3DKeyframe* GetConstKey(int t, unsigned query, uint64_t id, int* time = nullptr) const override;

    _UNIT_MODE GetUnit() const;
    void SetUnit(_UNIT_MODE unit) { m_settings.SetUInt("SCUT"_4cc, unit); }
    CString GetUnitText(bool abbreviation) const { return ::GetUnitText(GetUnit(), abbreviation); }
    /// Centimetres per coordinate unit.
    double GetScaleFactor() const;
    void SetScaleFactor(double factor);
    bool IsUnitDefined() const { return m_settings.HasData("SCLF"_4cc); }
    /// Whether the source itself tells how large things are. The unit that a format is said to have, or that programs
    /// take its numbers for, serves for what needs one, and changes no numbers for what has none.
    bool IsUnitCertain() const { return IsUnitDefined() && !m_settings.HasData("SCUU"_4cc); }
    void SetUnitUncertain() { m_settings.SetBool("SCUU"_4cc, true); }
    /// Centimetres per unit.
    static double GetUnitFactor(_UNIT_MODE unit);
    /// A length in coordinates as a length in the scene's unit.
    double ConvertToUnit(double length) const { return length * GetScaleFactor() / GetUnitFactor(GetUnit()); }

    /// For objects without their own: the largest angle between faces that share a normal, in radians, and the
    /// weighting. Unset ones come from the preferences, which -1 and 0 stand for.
    float GetSmoothAngle() const;
    void SetSmoothAngle(float radians, bool toPreferences = false);
    _NormalSmoothMode GetSmoothMode() const;
    void SetSmoothMode(_NormalSmoothMode mode, bool toPreferences = false);

    /// The file that the scene came from or was last written to.
    CFileNameSpec GetFilename() const;
    void SetFilename(const CFileNameSpec& file);
    /// Names another file, from where the textures are found as before.
    void MoveToFile(const CFileNameSpec& file);
    /// The format whose axes the scene has: that of the file it came from, whatever it was written to since.
    unsigned GetAxesFormat() const;
    /// Its folder, with the separator at the end.
    CString GetFilepath() const;
    /// The files that were read along with the scene's own, such as material libraries. No save replaces them.
    const CStringArray& GetCompanionFiles() const { return m_companionFiles; }
    void AddCompanionFile(const CString& path) { m_companionFiles.Add(path); }
    /// Notes which state of their file the scene and its copies know. C3DIo does so when it reads or replaces it.
    void NoteFile(const CFileStamp& file);
    /// Whether another program has written the file since, so that it holds work that the scene does not know.
    bool HasFileChanged() const { return m_file && m_file->IsOutdated(); }

    // Copies and conversions. Without a factory objects keep their kinds.

    /// Adds the other scene's nodes and materials. A scene without nodes takes its settings, too. One that has some
    /// keeps its own, such as unit and file name; the newcomers are scaled to its unit if both know theirs, and find
    /// their textures as before. With `COPY_NO_SETTINGS` nothing is adapted.
    bool AddScene(int flags, const C3DScene* source, C3DObjectCreator* creator = nullptr);
    /// A new scene of what is below `node`; null when nothing was copied.
    C3DScene* Copy(int flags = 0, const C3DSceneNode* node = nullptr, C3DObjectCreator* creator = nullptr) const;
    void CopyChilds(C3DScene* destination, C3DSceneNode* parent, const C3DSceneNode* node, int flags,
                    C3DObjectCreator* creator = nullptr) const;
    /// The node with its subtree.
    C3DSceneNode* CopyNode(C3DScene* destination, C3DSceneNode* parent, const C3DSceneNode* node, int flags,
                           C3DObjectCreator* creator = nullptr) const;
    C3DSceneNode* CopySingleNode(C3DScene* destination, C3DSceneNode* parent, const C3DSceneNode* node, int flags,
                                 C3DObjectCreator* creator = nullptr) const;
    /// The node that a copy made with `COPY_SOURCE_NODES` came from, while its scene lives.
    static C3DSceneNode* GetSourceNode(const C3DSceneNode* copy);
    void CopyMaterials(const C3DScene& source, unsigned flags, const CHashMap<unsigned, unsigned>* filter = nullptr) {
        m_materials.CopyMaterials(source.m_materials, flags, filter);
    }
    /// Takes the other's settings and shares its parser data.
    void Inherit(const C3DScene* source, unsigned flags = 0);
    /// Gives the destination the materials it lacks, with textures that it finds unless `COPY_NO_SETTINGS` is set.
    void InheritNode(C3DScene* destination, const C3DSceneNode* node, unsigned flags) const;
    /// Makes the node the first child of another.
    void Move(C3DScene* destination, C3DSceneNode* newParent, C3DSceneNode* node, unsigned flags);
    C3DBaseObject* CreateObjectInstance(const C3DBaseObject* object) const;

    /// Puts the factory's objects in place of those below `node`; returns how many nodes changed.
    int ConvertToType(C3DSceneNode* node, C3DObjectCreator* creator);
    /// Bakes the transformations of all nodes below `node`, and the root's own, into their objects and deletes the
    /// keys. Nothing moves in the scene: cameras, lights and dummies, which have no points, keep one key for their
    /// place, unless other nodes are below them.
    void ConvertToGlobalCoordinates(C3DSceneNode* node = nullptr);
    /// Gives the child the parent's transformation on top of its own, so that it can leave the parent.
    void MergeMatrixKeyframes(const C3DSceneNode* parent, C3DSceneNode* child);
    void DeleteAllKeys();
    /// Gives each node below `node` an object of its own; returns how many got one.
    int DeleteInstanciation(C3DSceneNode* node = nullptr);

    // Import check-out and export preparation

    void CheckoutImport(CSceneImportOptions& options);
    C3DScene* InitExport(CSceneExportOptions& options);
    static bool InitExport(CSceneExportOptions& options, C3DScene* scene);
    static void ReleaseExport(CSceneExportOptions& options);
    void SetParserData(bool loading, unsigned parserClass, void* data);
    void* GetParserData(unsigned& parserClass, bool detach = false);

    // Editing

    C3DSceneNode* Concatenate(C3DSceneNode* node, const CString& name, C3DGeomObject* target, bool consume,
                              C3DFilter* filter, bool includeNode);
    int ConcatenateByMaterials(C3DSceneNode* node, bool deleteAll, C3DFilterByMaterial* filter);
    bool DeleteNodes(C3DSceneNode* node, const C3DFilter* filter);
    void CleanGroups(bool deleteEmpty);
    void RemoveGroups();
    bool MakeGroupForChilds(C3DSceneNode* node);
    void Clean();
    /// Moves or turns all that the scene shows, by the transformations of its nodes.
    void Transform(const C4x4TMatrix<float>& matrix);
    bool OrientScene(_UP_AXIS_MODE mode, bool import);
    bool SwapCoordinates(int swap);
    void SetPatchLevel(unsigned level);
    bool DisconnectBorderFaces(unsigned channelTypes, unsigned pointFlags, unsigned faceFlags);
    bool GenerateUVW();

    // Texture folders and files

    bool AddTexturePath(const CString& folder);
    bool GetTexturePath(int index, CString& folder) const;
    int GetTexturePaths(CStringArray& folders, bool clear) const;
    int GetLinkedFiles(CStringArray& files) const;
    /// Copies the textures to the folder, or beside the file, and names the copies by their whole paths. False when
    /// there can be no such folder; throws `CFileException` when a copy could not be written.
    bool MoveTextures(const CString& fileName, const CString& textureFolder, CSceneExportOptions* options);

    /// Throws for a damaged stream; the scene holds a part of it then. What is read has ids of its own, not those that
    /// it was written with.
    void Serialize(CArchiveEx& archive) override;

protected:
    ~C3DScene() override;

private:
    void Select(bool on);
    void CheckoutNode(CSceneImportOptions& options);
    /// Names textures that the other scene finds by their whole paths, unless this one finds the same files.
    void KeepTextures(const C3DMaterial& material, const C3DScene& source) const;
    bool MoveTextureFile(const CString& source, const CString& folder, CString& destination,
                         CSceneExportOptions* options, std::map<CString, int>& numbers);

    CRef<CParserSceneInfo> m_parserData;
    std::shared_ptr<CFileStamp> m_file; // shared with copies; null when there is none
    CCustomData m_settings;
    CStringArray m_companionFiles;
    CMaterials m_materials;
    int m_time = 0;
};
