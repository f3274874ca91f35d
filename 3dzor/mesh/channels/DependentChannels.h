#pragma once

#include "3dzor/mesh/channels/NormalChannels.h"
#include "3dzor/mesh/channels/SpecNormalChannel.h"
#include "3dzor/mesh/channels/UVWChannel.h"
#include "3dzor/mesh/channels/VCChannel.h"
#include "3dzor/mesh/channels/WeightChannel.h"
#include "zortools/foundation/containers/Walk.h"

/// The channels of one mesh, each held with one reference. A type mask picks the kinds whose bit it has; a valid
/// channel is one without CHANNEL_INVALID. Lookups that find nothing return null, 0 or -1.
class CDependentChannels : public CInstanciatedObject {
public:
    static constexpr uint32_t kAllTypes = 0x7F;

    static CDependentChannels* Create() { return new CDependentChannels; }
    CDependentChannels() = default;
    CDependentChannels(const CDependentChannels&) = delete;
    /// Becomes a set of copies with the same ids.
    CDependentChannels& operator=(const CDependentChannels& other);

    int GetSize() const { return int(m_channels.size()); }
    CChannel* GetAt(int index) const { return m_channels[index].Get(); }
    CChannel* operator[](int index) const { return GetAt(index); }

    /// Takes over the caller's reference and returns the index.
    int AddChannel(CChannel* channel);
    void RemoveAll() { m_channels.clear(); }
    bool RemoveChannel(const CChannel* channel);
    /// The first one with that id.
    void RemoveChannelByID(uint32_t id, uint32_t typeMask);
    void RemoveChannelByIndex(int index);
    /// All of the mask whose flags are all set (or not all set) as `value` says; a flag mask of 0 lets every one go.
    int RemoveChannels(uint32_t typeMask, uint32_t flagMask, bool value);

    enum CopyFlags : uint32_t {
        COPY_ID = CChannel::COPY_ID,
        COPY_VALID_ONLY = 0x2,
        COPY_APPEND = 0x4, // to the channels already here
        COPY_NO_LISTS = CChannel::COPY_NO_LISTS,
        COPY_SKIP_DERIVED = 0x10,
        COPY_SHARE = 0x20, // the same channels rather than copies
    };
    int CopyChannels(const CDependentChannels& other, uint32_t typeMask, uint32_t flags);

    _Channel3DType GetChannelType(int index) const;
    /// Type 0 stands for any.
    CChannel* GetChannelByID(uint32_t id, _Channel3DType type) const;
    CChannel* GetChannelByID(uint32_t id, CFaceList*& faces, CPointList*& points, _Channel3DType type) const;
    /// The channel at an index, if the mask is 0 or covers it.
    CChannel* GetChannelByIndex(int index, CFaceList*& faces, CPointList*& points, _Channel3DType mask) const;
    /// The channel of that rank among those of the mask; mask 0 makes the rank an index.
    CChannel* GetChannelByIndex(int rank, uint32_t typeMask, bool validOnly) const;
    /// The channel's rank among those of its type.
    int GetChannelIndex(uint32_t id, _Channel3DType type, bool validOnly) const;
    int GetChannels(uint32_t typeMask, CUIntArray& indices, bool validOnly) const;
    int GetChannelsNumber(uint32_t typeMask, bool validOnly) const;

    CUVWChannel* GetUVWChannelByID(uint32_t id, CUVWFaceList*& faces, CUVWPointList*& points) const;
    CVCChannel* GetVCChannelByID(uint32_t id, CVCFaceList*& faces, CVCPointList*& points) const;
    CUVWChannel* GetUVWChannelByIndex(int rank, CUVWFaceList*& faces, CUVWPointList*& points) const;
    CVCChannel* GetVCChannelByIndex(int rank, CVCFaceList*& faces, CVCPointList*& points) const;
    CSpecNormalChannel* GetSpecNormalChannel() const;
    CSpecNormalChannel* GetSpecNormalChannel(CNormalFaceList*& faces, C3DVectorList*& normals) const;
    /// These two are made when missing; their values are computed on use.
    CFaceNormalChannel* GetFaceNormalChannel();
    CPointNormalChannel* GetPointNormalChannel();

    /// Cleans every channel after its mesh (see CChannel::Clean); returns how many changed.
    int CleanChannels(const CGeomInfo* geom, const CUIntArray* faceMap, const CUIntArray* pointMap);
    bool Weld(const CGeomInfo* geom, double tolerance, uint32_t typeMask);
    bool MatrixTransform(const C4x4TMatrix<float>& matrix, uint32_t typeMask);
    bool SwapCoordinates(unsigned code, uint32_t typeMask);
    void SetFlag(uint32_t typeMask, uint32_t bits, bool on);
    /// Makes channels compute their values anew.
    void Invalidate(uint32_t typeMask) { SetFlag(typeMask, CHANNEL_TO_RECOMPUTE, true); }
    /// Marks the mesh points on texture seams, colour boundaries and normal breaks of any valid channel. False when
    /// there is none.
    bool InitBreakFlags(const CGeomInfo* geom);

    /// Stores the channels that cannot be computed from the mesh.
    virtual void Serialize(CArchiveEx& ar);

private:
    ~CDependentChannels() override = default;

    std::vector<CRef<CChannel>> m_channels;
};

/// All channels of the set, which may be null, or the valid ones of the types. The loop's body may add some.
inline auto WalkChannels(const CDependentChannels* channels, uint32_t types = 0) {
    return CWalk([channels, types, rank = 0]() mutable {
        return channels ? channels->GetChannelByIndex(rank++, types, true) : nullptr;
    });
}
