#pragma once

#include "3dzor/mesh/math/Point.h"
#include "3dzor/scene/objects/BaseObject.h"
#include "platform/core/Array.h"
#include "zortools/foundation/containers/HashMap.h"

#include <initializer_list>
#include <vector>

class C3DFaceList;
class C3DFilter;
class C3DPointList;
class CChannel;
struct CChannelInfo;
class CDependentChannels;
class CFaceNormalChannel;
class CMaterialMap;
class CPointNormalChannel;
class CUVWChannel;
enum _Channel3DType : uint32_t;
enum _FACE_SORT_MODE : unsigned;
enum _NormalSmoothMode : uint32_t;

/// New channel keys by old ones, after channels were merged or renumbered.
using CChannelRenumbering = CHashMap<CChannelInfo, CChannelInfo>;

enum _faceModeEnum : int {
    FACE_MODE_DEFAULT = 0,
    FACE_MODE_ONE_SIDED = 1,
    FACE_MODE_TWO_SIDED = 2,
};

enum _SUBOBJECT_MODE : int {
    SUBOBJECT_EQUAL = 1,   ///< faces of exactly that many corners
    SUBOBJECT_GREATER = 3, ///< faces of more corners
};

/// Which bounding box is asked for, and for a node which nodes below it count.
enum _BOX_MODE : unsigned {
    BOX_FACES = 0x1,  ///< around the points that valid faces use
    BOX_POINTS = 0x2, ///< around all points
    BOX_SKIP_HIDDEN = 0x4,
    BOX_ONLY_SELECTED = 0x8,
    BOX_FLAG_VALUE = 0x10, ///< takes elements that have the flags asked for rather than those that don't
};

enum _WELD_RULE : unsigned {
    WELD_KEEP_FLAGGED = 0x1, ///< points that have the flags are not merged into others
    WELD_KEEP_OTHERS = 0x2,
    WELD_NOT_INTO_FLAGGED = 0x4, ///< points that have the flags absorb no others
    WELD_NOT_INTO_OTHERS = 0x8,
};

/// Keeps points of some flags out of a weld; a point has them when it has one of `flags`.
struct CWeldRule {
    unsigned flags;
    unsigned rule; ///< _WELD_RULE
};

/// A mesh: points, faces and attribute channels, each held with one reference and exchanged as a whole, and the
/// settings that its display needs.
class C3DGeomObject : public C3DBaseObject {
public:
    C3DPointList* GetPointList() const { return m_points; }
    C3DFaceList* GetFaceList() const { return m_faces; }
    CDependentChannels* GetChannels() const { return m_channels; }
    int GetPointNbr() const;
    int GetFaceNbr() const;

    /// The caller's reference passes to the object; the old part is released, or left to the caller, as asked.
    virtual void SetPointList(C3DPointList* points, bool release = true);
    virtual void SetFaceList(C3DFaceList* faces, bool release = true);
    virtual void SetChannels(CDependentChannels* channels, bool release = true);

    /// The channel passes to the object; returns its index, -1 for null.
    int AddChannel(CChannel* channel);
    CChannel* GetChannelByID(unsigned id, _Channel3DType type) const;
    CChannel* GetChannelByIndex(int index, _Channel3DType type, bool skipExcluded = true) const;

    /// The channels that serve the whole object, -1 when there is none.
    unsigned GetGlobalUVWChannel() const { return m_globalUVW; }
    void SetGlobalUVWChannel(unsigned id);
    unsigned GetGlobalVCChannel(float& factor) const {
        factor = m_vertexColorFactor;
        return m_globalVC;
    }
    void SetGlobalVCChannel(unsigned id, float factor);
    _faceModeEnum GetFaceMode() const { return m_faceMode; }
    void SetFaceMode(_faceModeEnum mode);

    /// Faces whose normals differ by less share one normal at a point, in radians; -1 follows the scene's.
    float GetSmoothAngle(bool* inherited = nullptr) const;
    void SetSmoothAngle(float radians);
    _NormalSmoothMode GetSmoothMode(bool* inherited = nullptr) const;
    void SetSmoothMode(_NormalSmoothMode mode);

    /// The box of the points or of the faces (`_BOX_MODE`; faces win) that have one of `flags` set or, with
    /// `value` false, none; every one for 0. The boxes of everything are kept until the next change.
    bool GetBoundingBox(C3DTPoint<float>& min, C3DTPoint<float>& max, unsigned mode, unsigned flags = 0,
                        bool value = true);
    /// The centre of the box of all points.
    bool GetCG(C3DTPoint<float>& centre) const;

    /// Whether every face whose flags pass the test is a triangle.
    bool IsTriangular(unsigned flags = 0, bool value = true) const;
    /// The face count of each material; belongs to the face list.
    const CHashMap<unsigned, unsigned>* GetMaterialsHashMap(bool backFaces = true) const;
    bool SortFaces(_FACE_SORT_MODE mode);
    bool ReplaceMaterial(uint32_t oldId, uint32_t newId);
    void FreeExtra();
    /// Gives the object lists and channels of its own where it shares them with another object. Everything that
    /// changes them in place calls this first.
    void OwnContent();
    /// Drops invalid faces, unused points and what the channels keep of them.
    virtual void Clean();

    /// Takes over settings, list properties and channels of those types, but no geometry.
    void Inherit(const C3DGeomObject& source, unsigned channelTypes, unsigned copyFlags);

    // Attribute channels

    /// Makes texture coordinates for the materials whose diffuse texture is projected onto the mesh.
    bool GenerateUVW(const C3DScene* scene);
    /// Merges the texture coordinates of the materials into one channel and returns its id, -1 when there are none.
    unsigned GlobalizeChannels(const C3DScene* scene, bool removeMerged);
    /// Deletes excluded, empty and inconsistent channels, and those of (`keep`: outside) the types.
    void CleanChannels(unsigned types = 0xFFFFFFFF, bool keep = true);
    void ChangeChannelID(const C3DScene* scene, const CChannelRenumbering& renumbering);
    /// The computed normals, up to date; null for curves.
    CPointNormalChannel* GetPointNormalChannel();
    CFaceNormalChannel* GetFaceNormalChannel();
    /// Turns neighbouring faces the same way round.
    bool UnifyNormals();
    bool FlipNormals();

    // Topology

    /// Merges points that lie at most `tolerance` apart, measured in scene units or (`absolute` false) in shares of
    /// the smallest extent; 0 merges equal points only. False when nothing changed or the user cancelled.
    bool Weld3DPoints(double tolerance, bool absolute, unsigned channelTypes,
                      std::initializer_list<CWeldRule> rules = {});
    /// Becomes the sum of the objects, or of the faces that the filter accepts.
    bool Concatenate(C3DScene* scene, const CArray<C3DGeomObject*>& objects, const C3DFilter* filter = nullptr);
    /// A new object of the faces with that many corners; null when there are none.
    C3DObject* SubObject(int corners, _SUBOBJECT_MODE mode) const;
    /// Gives corners that differ in a channel of the types points of their own. `groups` receives the points made
    /// from each old one; with `dryRun` only the flags of points and faces change.
    bool DisconnectBorderFaces(unsigned channelTypes, unsigned pointFlags = 0, unsigned faceFlags = 0,
                               std::vector<std::vector<int>>* groups = nullptr, bool dryRun = false,
                               C3DFaceList* touchedFaces = nullptr);
    bool MergeCoplanarFaces(double angle, unsigned channelTypes);
    bool Triangulate(unsigned channelTypes, unsigned faceFlags = 0, bool value = true);

    void Invalidate(unsigned request, bool on = true) override;
    bool Update(C3DScene* scene, unsigned flags = 0) override;
    void InheritFlags(const C3DBaseObject& source) override;
    bool MatrixTransform(const C4x4TMatrix<float>& matrix) override;
    void Serialize(CArchiveEx& archive) override;

protected:
    explicit C3DGeomObject(_OBJECT_KINDOF kind, C3DPointList* points = nullptr, C3DFaceList* faces = nullptr,
                           CDependentChannels* channels = nullptr);
    ~C3DGeomObject() override;

    bool InternalCopy(C3DBaseObject*& destination, int flags, C3DObjectCreator& creator) const override;

private:
    struct CBox {
        C3DTPoint<float> min, max;
        bool valid = false;
    };

    CBox ComputeBox(unsigned mode, unsigned flags, bool value) const;
    /// The listed faces as a mesh of their own, with their points and channels.
    C3DObject* Extract(const std::vector<int>& faces) const;
    CUVWChannel* CreateUVWChannel(CMaterialMap& map, uint32_t material);

    CBox m_pointBox;
    CBox m_faceBox;
    float m_smoothAngle = -1;
    _NormalSmoothMode m_smoothMode{};
    _faceModeEnum m_faceMode = FACE_MODE_DEFAULT;
    C3DFaceList* m_faces;
    C3DPointList* m_points;
    CDependentChannels* m_channels;
    unsigned m_globalUVW = unsigned(-1);
    unsigned m_globalVC = unsigned(-1);
    float m_vertexColorFactor = 1;
};
