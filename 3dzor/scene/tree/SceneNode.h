#pragma once

#include "3dzor/scene/animation/Keyframable.h"
#include "3dzor/scene/objects/BaseObject.h"
#include "zortools/foundation/records/Tree.h"

class C3DScene;

enum _SCENE_NODE_FLAGS : unsigned {
    NODE_HIDDEN = 0x1,
    NODE_SELECTED = 0x2,
};

/// Bits of node copies besides those of `C3DBaseObject::Copy`.
enum _NODE_COPY_FLAGS : int {
    COPY_NODE_WITHOUT_OBJECT = 0x100,
};

/// A node of the scene's tree: carries one object, which other nodes may show too, and places it by its keys.
class C3DSceneNode : public CTreeNode, public C3DKeyframable {
    DECLARE_SERIAL(C3DSceneNode)
public:
    C3DSceneNode();
    ~C3DSceneNode() override;
    static C3DSceneNode* Create() { return new C3DSceneNode; }

    /// The caller's reference to the object passes to the node.
    void SetObject(C3DBaseObject* object, bool releaseOld = true);
    C3DBaseObject* GetBaseObject(int /*time*/ = 0) const { return m_object; }
    C3DGeomObject* GetGeomObject(int /*time*/ = 0) const { return ObjectAs<C3DGeomObject>(m_object); }
    /// What to draw or write for the object.
    C3DBaseObject* GetFinalObject(int /*time*/ = 0) const { return m_object ? m_object->GetFinalObject() : nullptr; }
    bool IsGeomObject() const { return m_object && m_object->IsGeomObject(); }
    unsigned GetObjectKindOf() const { return m_object ? unsigned(m_object->GetKindOf()) : 0; }

    C3DScene* GetScene() const { return m_scene; }
    void SetScene(C3DScene* scene);

    const CString& GetName() const { return m_name; }
    void SetName(const CString& name) { m_name = name; }
    CString GetDisplayName() const override { return m_name; }
    /// Copies keep it; nodes read from a stream get new ones.
    uint32_t GetNodeID() const { return m_id; }

    bool IsFlagSet(unsigned flags) const { return (GetFlags() & flags) == flags; }
    bool IsOneFlagSet(unsigned flags) const { return GetFlags() & flags; }

    bool IsInvalidate(unsigned flags) const { return (m_invalid & flags) == flags; }
    void Invalidate(unsigned request, bool on = true);

    /// The node's own keys: the object is scaled, then turned, then moved, then transformed by the matrix key.
    void GetObjectLocalTM(int time, C4x4TMatrix<float>& matrix) const;
    /// From the object to the scene: the keys of the node and of its ancestors, and the node's pivot.
    void GetNodeTM(int time, C4x4TMatrix<float>& matrix, bool withRoot = true) const;
    /// From the object to the parent's object.
    void GetNodeLocalTM(int time, C4x4TMatrix<float>& matrix) const;

    /// The box of the node and its subtree in the scene. `flags` selects points or faces as in
    /// `C3DGeomObject::GetBoundingBox`. False, and zeros, without geometry.
    bool GetBoundingBox(int time, C3DTPoint<float>& min, C3DTPoint<float>& max, unsigned mode,
                        unsigned flags = 0) const;
    /// The mean of the centres of the node's and its subtree's objects.
    bool GetCG(int time, C3DTPoint<float>& centre) const;

    /// Bakes the matrix, or the node's own keys, into the object and deletes the keys; false for an identity.
    bool ConvertToGlobalCoordinates(const C4x4TMatrix<float>& matrix);
    bool ConvertToGlobalCoordinates(int time);
    /// Moves the origin to a place given relative to the box of the points, which stay where they are in the scene.
    void CenterPivotOnCG(const C3DTVector<float>& relative, const C3DTVector<float>& offset);
    /// Exchange and mirror axes by a swap code (`GetXYZSwap`).
    bool SwapTransformations(unsigned swap);
    bool SwapPoints(unsigned swap);
    /// Gives the node a copy of its own of an object that others show too.
    bool DeleteInstanciation();

    C3DSceneNode* Copy(int flags, C3DObjectCreator* creator) const;
    CTreeNode* Copy(unsigned flags) const override { return Copy(int(flags), nullptr); }
    /// A copy of the node and its subtree, below `parent` in the node's scene.
    C3DSceneNode* CopyBranch(C3DSceneNode* parent, int flags, C3DObjectCreator* creator) const;
    /// Takes everything but the object.
    void Inherit(const C3DSceneNode* source);

    /// Nodes are equal when they show the same object.
    bool operator==(const CTreeNode& other) const override;
    void Serialize(CArchiveEx& archive) override;
    /// Both are passed on to the object.
    void PreSerialize(CArchiveEx& archive, bool isFirst);
    void PostSerialize(CArchiveEx& archive, bool isLast);

private:
    C3DScene* m_scene = nullptr; // not owned
    C3DBaseObject* m_object = nullptr;
    uint32_t m_id;
    unsigned m_invalid = 0;
    CString m_name;
};
