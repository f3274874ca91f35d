#pragma once

class C3DBaseObject;
class C3DFaceList;
class C3DGeomObject;
class C3DPointList;
class C3DScene;
class C3DSceneNode;
class C3DVectorList;
class CDependentChannels;
class CFaceList;
class CNormalFaceList;
class CPointList;
class CUVWFaceList;
class CUVWPointList;
class CVCFaceList;
class CVCPointList;
class CWeightFaceList;
class CWeightPointList;
enum _NormalSmoothMode : unsigned;

/// What a mesh algorithm works on: the lists it reads (source), the lists it writes (destination) and where they come
/// from. A view: it releases at its end only the lists it was told to own. Getters with `detach` hand that reference to
/// the caller. The typed getters don't check: the caller knows what kind of list the bundle holds.
class CGeomInfo {
public:
    CGeomInfo() = default;
    /// The object's lists are the source; none for objects without geometry.
    explicit CGeomInfo(C3DBaseObject* object, C3DSceneNode* node = nullptr);
    CGeomInfo(C3DSceneNode* node, C3DBaseObject* object) : CGeomInfo(object, node) {}
    CGeomInfo(CFaceList* faces, CPointList* points) : m_srcPoints(points), m_srcFaces(faces) {}
    CGeomInfo(const CGeomInfo&) = delete;
    CGeomInfo& operator=(const CGeomInfo&) = delete;
    ~CGeomInfo();

    /// For `own` below: which of the two references the bundle takes over.
    enum : unsigned { OWN_SOURCE = 1, OWN_DESTINATION = 2 };
    void SetPointList(CPointList* src, CPointList* dst, unsigned own);
    void SetFaceList(CFaceList* src, CFaceList* dst, unsigned own);
    void SetChannels(CDependentChannels* src, CDependentChannels* dst, unsigned own);

    void SetScene(C3DScene* scene) { m_scene = scene; }
    C3DScene* GetScene() const { return m_scene; }
    C3DSceneNode* GetNode() const { return m_node; }
    C3DBaseObject* GetBaseObject() const { return m_object; }
    /// Null when the object has no geometry.
    C3DGeomObject* GetGeomObject() const;
    /// How its faces weigh in normals: by their area without an object.
    _NormalSmoothMode GetSmoothMode() const;

    CPointList* GetSrcPointList(bool detach = false) const { return Take<CPointList>(m_srcPoints, detach); }
    C3DPointList* GetSrc3DPointList(bool detach = false) const;
    C3DVectorList* GetSrcNormalPointList(bool detach = false) const;
    CUVWPointList* GetSrcUVWPointList(bool detach = false) const;
    CVCPointList* GetSrcVCPointList(bool detach = false) const;
    CWeightPointList* GetSrcWeightPointList(bool detach = false) const;
    CFaceList* GetSrcFaceList(bool detach = false) const { return Take<CFaceList>(m_srcFaces, detach); }
    C3DFaceList* GetSrc3DFaceList(bool detach = false) const;
    CNormalFaceList* GetSrcNormalFaceList(bool detach = false) const;
    CUVWFaceList* GetSrcUVWFaceList(bool detach = false) const;
    CVCFaceList* GetSrcVCFaceList(bool detach = false) const;
    CWeightFaceList* GetSrcWeightFaceList(bool detach = false) const;
    C3DPointList* GetDst3DPointList(bool detach = false) const;
    C3DFaceList* GetDst3DFaceList(bool detach = false) const;
    CDependentChannels* GetSrcChannels(bool detach = false) const {
        return Take<CDependentChannels>(m_srcChannels, detach);
    }
    CDependentChannels* GetDstChannels(bool detach = false) const {
        return Take<CDependentChannels>(m_dstChannels, detach);
    }

    /// Channels of the source set.
    int GetChannelSize() const;
    /// The lists of channel i in both sets; throws std::out_of_range when one has no such channel.
    void GetChannelFaceList(int i, CFaceList*& src, CFaceList*& dst) const;
    void GetChannelPointList(int i, CPointList*& src, CPointList*& dst) const;

private:
    template <class Wanted, class List> static Wanted* Take(List*& slot, bool detach) {
        auto* list = static_cast<Wanted*>(slot);
        if (detach) slot = nullptr;
        return list;
    }
    void CheckChannel(int i) const;

    unsigned m_ownedPoints = 0, m_ownedFaces = 0, m_ownedChannels = 0; // OWN_ bits
    C3DScene* m_scene = nullptr;
    C3DSceneNode* m_node = nullptr;
    C3DBaseObject* m_object = nullptr;
    // Detaching is no change to what an algorithm sees, so it works on a const bundle.
    mutable CPointList *m_srcPoints = nullptr, *m_dstPoints = nullptr;
    mutable CFaceList *m_srcFaces = nullptr, *m_dstFaces = nullptr;
    mutable CDependentChannels *m_srcChannels = nullptr, *m_dstChannels = nullptr;
};
