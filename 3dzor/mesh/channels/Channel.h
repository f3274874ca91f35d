#pragma once

#include "3dzor/mesh/collections/BucketSort.h"
#include "3dzor/mesh/faces/FaceList.h"
#include "3dzor/mesh/points/PointList.h"
#include "zortools/foundation/records/CustomData.h"

#include <cstdint>
#include <span>
#include <vector>

class CGeomInfo;

/// The kinds of channels; single bits, so that they also form masks.
enum _Channel3DType : uint32_t {
    CHANNEL_NONE = 0,
    CHANNEL_UVW = 1,
    CHANNEL_VC = 4,
    CHANNEL_WEIGHT = 8,
    CHANNEL_POINT_NORMAL = 16,
    CHANNEL_FACE_NORMAL = 32,
    CHANNEL_SPEC_NORMAL = 64,
};
constexpr uint32_t CHANNEL_ALL = 0xFFFF;

enum _CHANNEL_PROPERTIES : uint32_t {
    CHANNEL_INVALID = 0x1,            // no longer matches its mesh
    CHANNEL_COMPUTED = 0x2,           // values come from the mesh, or some of them
    CHANNEL_TO_RECOMPUTE = 0x4,       // and are out of date
    CHANNEL_DERIVED = 0x8,            // nothing but computed: face and point normals
    CHANNEL_SKIP_UNSET_VALUES = 0x10, // the connection graph leaves out corners whose value is POINT_UNSET
};

/// One corner at a mesh point: the channel value it uses, and its face.
struct _ChannelConnectionInfo {
    int point;
    int face;

    bool operator==(const _ChannelConnectionInfo&) const = default;
    bool operator<(const _ChannelConnectionInfo& other) const {
        return face != other.face ? face < other.face : point < other.point;
    }
};

/// One attribute of a mesh: a list of values and, for the kinds whose values belong to corners, a face list with one
/// face for each mesh face, whose corners are indices of values. Kinds without a face list hold a value for each mesh
/// point or face.
class CChannel : public CInstanciatedObject, public CObjectEx {
    DECLARE_SERIAL(CChannel)
public:
    /// An id of `kNewID` asks for one that no living channel has.
    static constexpr uint32_t kNewID = 0xFFFFFFFF;

    /// An empty channel of that kind; null for CHANNEL_NONE and masks.
    static CChannel* Create(_Channel3DType type, uint32_t id = kNewID);
    static uint32_t CreateID();

    uint32_t GetChannelID() const { return m_id; }
    void SetChannelID(uint32_t id) { m_id = id; }
    _Channel3DType GetType() const { return m_type; }
    /// The kind's name for users.
    CString GetTypeString() const;

    bool IsFlagSet(uint32_t all) const { return (m_flags & all) == all; }
    bool IsOneFlagSet(uint32_t any) const { return (m_flags & any) != 0; }
    void SetFlag(uint32_t bits, bool on) { m_flags = on ? m_flags | bits : m_flags & ~bits; }
    /// Whether the values belong to the mesh itself, so that they are turned, merged and copied with it.
    bool IsPartOfMesh() const { return !IsOneFlagSet(CHANNEL_INVALID | CHANNEL_DERIVED); }
    CCustomData& GetCustomData() { return m_customData; }

    /// Either may be null.
    CPointList* GetPointList() const { return m_points.Get(); }
    CFaceList* GetFaceList() const { return m_faces.Get(); }
    /// The channel takes over the caller's reference. Its former list is released unless told otherwise.
    void SetPointList(_Channel3DType type, CPointList* list, bool releaseOld = true);
    void SetFaceList(_Channel3DType type, CFaceList* list, bool releaseOld = true);
    void FreeExtra();

    enum CopyFlags : uint32_t { COPY_ID = 0x1, COPY_NO_LISTS = 0x8 };
    CChannel* Copy(uint32_t flags) const;
    /// Takes the other's flags and the properties of its lists, not their contents.
    void Inherit(const CChannel& other);
    /// A new empty channel of the same kind.
    CChannel* Duplicate(bool inherit) const;

    virtual bool SwapCoordinates(unsigned /*code*/) { return false; }
    virtual bool MatrixTransform(const C4x4TMatrix<float>&) { return false; }

    /// Follows the clean-up of the mesh in `geom`, whose removed faces and points are 0xFFFFFFFF in the maps (null when
    /// none were), and drops values that no corner uses. True when something changed.
    virtual bool Clean(const CGeomInfo* geom, const CUIntArray* faceMap, const CUIntArray* pointMap);
    /// Joins equal values that meet at one mesh point. True when something changed.
    bool Weld(const CGeomInfo* geom, double tolerance);
    /// Whether two values of this channel are equal; what the tolerance measures depends on the kind.
    virtual bool Compare(const CPt* /*a*/, const CPt* /*b*/, double /*tolerance*/) const { return false; }
    /// Such a channel is not worth storing.
    virtual bool CanBeRecomputed() const { return false; }

    /// The connection graph: which values are used around each mesh point. Every InitGraph needs its DeleteGraph.
    void InitGraph(const CGeomInfo* geom);
    void DeleteGraph();
    /// The corners at a mesh point that carry a value, in the order of their faces. `corners` receives the number of
    /// all corners of valid mesh faces there, 0 when none carries a value.
    std::span<const _ChannelConnectionInfo> GetConnections(int point, int& corners) const;
    std::span<const _ChannelConnectionInfo> GetConnections(int point) const;
    const _ChannelConnectionInfo* GetChannelPointsConnectedToPoint(int point, int& count, int& corners) const;
    const _ChannelConnectionInfo* GetChannelPointsConnectedToPoint(int point, int& count) const;
    /// The value that a mesh face uses at a mesh point, or null.
    CPt* GetChannelPointIndex(int face, int point) const;

    void Serialize(CArchiveEx& ar) override;

protected:
    CChannel(uint32_t id, _Channel3DType type, CPointList* points, CFaceList* faces, uint32_t flags = 0);
    ~CChannel() override;

private:
    void CreateGraph(const CGeomInfo* geom);
    void FreeGraph();

    uint32_t m_id;
    _Channel3DType m_type;
    uint32_t m_flags;
    CRef<CPointList> m_points;
    CRef<CFaceList> m_faces;
    CCustomData m_customData;

    CBuckets<_ChannelConnectionInfo> m_graph;  // by mesh point
    CLargeArray<uint32_t> m_cornerCounts;      // corners of valid faces at each mesh point
    uint32_t m_meshStamp = 0, m_faceStamp = 0; // of the lists that the graph describes
    int m_graphUsers = 0;
};

/// What channels are found by.
struct CChannelInfo {
    uint32_t id = CChannel::kNewID;
    _Channel3DType type = CHANNEL_NONE;

    CChannelInfo() = default;
    CChannelInfo(uint32_t id, _Channel3DType type) : id(id), type(type) {}
    explicit CChannelInfo(const CChannel* channel) {
        if (channel) *this = {channel->GetChannelID(), channel->GetType()};
    }
    bool operator==(const CChannelInfo&) const = default;
};

inline uint32_t HashKey(const CChannelInfo& info) { return (info.id + info.type) * 16; }
