#pragma once

#include "3dzor/scene/objects/ObjectKinds.h"
#include "engine/reduction/levels/ContractionRecorder.h"
#include "engine/reduction/levels/LeaningNormals.h"
#include "engine/reduction/levels/SceneShares.h"

#include <optional>

enum _MULTIRESOBJECT_PROPERTIES : unsigned {
    MULTIRES_PROGRESSIVE = 0x1, ///< a ratio is that of the scene, and is mapped by the progressive threshold
};

/// A mesh with all levels of its reduction, to be set to any of them at once. Its lists hold everything; the faces that
/// are not part of the present level are invalid, and the points beyond it unused. It needs neither the optimizer nor
/// the object that it came from, and may outlive both.
///
/// The other levels are made by putting recorded points, corners and values in place of the present ones. So an edit of
/// the mesh, such as moving its points, spoils them all: move the node, or edit a frozen copy.
class CMultiresolutionObject : public C3DObject {
    DECLARE_SERIAL(CMultiresolutionObject)
public:
    CMultiresolutionObject() = default;

    /// Sets up an object of the mesh that `work` was made of, in a new order. It has one level until it gets records.
    static CMultiresolutionObject* Create(const CMeshParts& mesh, const CWorkMesh& work, const CLevelOrder& order);
    /// Gives the object the records of what was done to its mesh, which is there in full; false when they do not fit
    /// it.
    bool SetTrackInfo(CRef<CTrackContractions> records);
    /// The same for records that were just made together with the order, and need no check.
    void SetOwnRecords(CRef<CTrackContractions> records, const CLevelOrder& order, CMovementCurve curve);
    /// Null for an object that was made of stored data, or is frozen.
    const CMovementCurve* GetMovementCurve() const { return m_curve ? &*m_curve : nullptr; }
    const CTrackContractions& GetTrackInfo() const { return *m_records; }

    /// Sets the level and returns the count reached, of faces or points as `sizeMode` (_SIZE_MODE) says. For a count it
    /// is the largest level that is not above it, or the smallest one there is. A ratio is a share of what may go, and
    /// ends at the first level that reaches or passes it, from whichever side it comes.
    int SetObjectRatio(double ratio, int count, unsigned sizeMode);
    float GetCurrentRatio() const;
    bool IsReduced() const { return m_done > 0; }
    /// Whether no edge was open before the reduction.
    bool WasClosed() const { return m_wasClosed; }
    void GetMinSize(int& faces, int& points) const { faces = m_min.faces, points = m_min.points; }
    void GetMaxSize(int& faces, int& points) const { faces = m_max.faces, points = m_max.points; }
    void GetCurrentSize(int& faces, int& points) const { faces = m_current.faces, points = m_current.points; }
    int GetRemovableFaceNbr() const { return m_max.faces - m_min.faces; }
    int GetRemovablePtNbr() const { return m_max.points - m_min.points; }

    /// Below which share of the scene this object starts to shrink, if it is one of several.
    void SetProgressiveThreshold(double threshold) {
        m_progressiveThreshold = threshold == 0 ? double(0.0001f) : std::min(threshold, 1.0);
    }
    double GetProgressiveThreshold() const { return m_progressiveThreshold; }
    void SetMultiResFlag(_MULTIRESOBJECT_PROPERTIES flag, bool on) {
        m_properties = on ? m_properties | flag : m_properties & ~flag;
    }
    bool IsMultiResFlagSet(_MULTIRESOBJECT_PROPERTIES flag) const { return (m_properties & flag) == flag; }

    /// Remembers the object that this one was made of.
    void SetSource(const C3DBaseObject& object) { m_source = object.GetObjectID(); }
    uint32_t GetSourceID() const { return m_source; }
    bool IsMadeOf(const C3DBaseObject& object) const { return m_source == object.GetObjectID(); }

    /// Turns the present level into an ordinary mesh.
    void FreezeObject();
    /// Marks the faces that are left out of the reduction.
    void ShowSelectedFaces(bool show);

protected:
    ~CMultiresolutionObject() override = default;
    friend struct RuntimeClassOf<CMultiresolutionObject>;
    /// A copy of another class gets the present level alone.
    bool InternalCopy(C3DBaseObject*& destination, int flags, C3DObjectCreator& creator) const override;

private:
    struct CSize {
        int faces = 0, points = 0;
    };
    class CReplay;
    void NoteUprightCorners();
    /// For the normals of the present level, which its contractions do not know.
    void ReplaceLeaningNormals();
    void RestoreLeaningNormals();

    CRef<CTrackContractions> m_records{new CTrackContractions};
    std::optional<CMovementCurve> m_curve;
    CLargeArray<uint8_t> m_uprightCorners; ///< three bits for each face, of its corners in the full mesh
    CLeaningNormals m_leaningNormals;
    int m_done = 0; ///< contractions that the present level has behind it
    CSize m_min, m_max, m_current;
    double m_progressiveThreshold = 1;
    bool m_wasClosed = false;
    unsigned m_properties = 0;
    uint32_t m_source = 0;
};
