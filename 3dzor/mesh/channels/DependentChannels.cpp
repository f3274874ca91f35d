/*
 * Keeps the channels of a mesh in one ordered list and runs lookups, bulk edits, copying and
 * storage over it. Indices and ranks come from list order, so removing a channel shifts those
 * behind it. Typed getters first pick a channel by kind and then cast it and its two lists, which
 * relies on kind and class going together. The set holds one reference to each entry, and the
 * pointers it hands out are borrowed.
 */
#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/math/Matrix.h"

#include <algorithm>
#include <numbers>

namespace {

bool IsValid(const CChannel& channel) { return !channel.IsFlagSet(CHANNEL_INVALID); }

/// The channel as its own class, with its lists.
template <class Channel, class Faces, class Points> Channel* Open(CChannel* channel, Faces*& faces, Points*& points) {
    // These casts are unchecked, so the caller must already have selected the channel by kind. A
    // null channel clears both outputs, and a channel that was found may still give a null list.
    faces = channel ? static_cast<Faces*>(channel->GetFaceList()) : nullptr;
    points = channel ? static_cast<Points*>(channel->GetPointList()) : nullptr;
    return static_cast<Channel*>(channel);
}

}

CDependentChannels& CDependentChannels::operator=(const CDependentChannels& other) {
    // Without the self test, assigning a set to itself would replace every channel with a copy and
    // release the originals.
    if (this != &other) CopyChannels(other, kAllTypes, COPY_ID);
    return *this;
}

int CDependentChannels::AddChannel(CChannel* channel) {
    if (!channel) return -1;
    // The reference is adopted, not added, so a caller that wants to keep the channel needs
    // another one.
    m_channels.emplace_back(channel);
    return GetSize() - 1;
}

bool CDependentChannels::RemoveChannel(const CChannel* channel) {
    // Matches by address, not by id. Erasing drops the set's reference, so the pointer may dangle
    // afterwards.
    const auto found = std::ranges::find(m_channels, channel, &CRef<CChannel>::Get);
    if (found == m_channels.end()) return false;
    m_channels.erase(found);
    return true;
}

void CDependentChannels::RemoveChannelByID(uint32_t id, uint32_t typeMask) {
    const auto found = std::ranges::find_if(m_channels, [&](const auto& channel) {
        // The mask matters because the lookup treats id and kind together as the key, so two kinds
        // may share an id.
        return channel->GetChannelID() == id && channel->GetType() & typeMask;
    });
    if (found != m_channels.end()) m_channels.erase(found);
}

void CDependentChannels::RemoveChannelByIndex(int index) {
    // As unsigned, -1 becomes 4294967295, so one comparison rejects both ends of the range.
    if (unsigned(index) < m_channels.size()) m_channels.erase(m_channels.begin() + index);
}

int CDependentChannels::RemoveChannels(uint32_t typeMask, uint32_t flagMask, bool value) {
    return int(std::erase_if(m_channels, [&](const auto& channel) {
        // IsFlagSet needs every bit of the mask. With a mask of 0x6 and `value` false, a channel
        // that has only 0x2 set is removed too.
        return channel->GetType() & typeMask && (flagMask == 0 || channel->IsFlagSet(flagMask) == value);
    }));
}

int CDependentChannels::CopyChannels(const CDependentChannels& other, uint32_t typeMask, uint32_t flags) {
    // Copies are gathered first because `other` may be this very set: clearing early would empty
    // the source, and appending inside the loop would invalidate its iterators.
    std::vector<CRef<CChannel>> copies;
    for (const CRef<CChannel>& channel : other.m_channels) {
        if (!(channel->GetType() & typeMask)) continue;
        if (flags & COPY_VALID_ONLY && !IsValid(*channel)) continue;
        if (flags & COPY_SKIP_DERIVED && (channel->IsFlagSet(CHANNEL_DERIVED) || channel->CanBeRecomputed())) continue;
        // Sharing adds a reference to the same object, so later edits show in both sets and the id
        // stays whatever the flags say. Otherwise the new copy's reference is adopted.
        copies.push_back(flags & COPY_SHARE ? channel : CRef(channel->Copy(flags)));
    }
    if (!(flags & COPY_APPEND)) RemoveAll();
    m_channels.insert(m_channels.end(), copies.begin(), copies.end());
    return int(copies.size());
}

_Channel3DType CDependentChannels::GetChannelType(int index) const {
    return unsigned(index) < m_channels.size() ? m_channels[index]->GetType() : CHANNEL_NONE;
}

CChannel* CDependentChannels::GetChannelByID(uint32_t id, _Channel3DType type) const {
    // The type is compared for equality, so a mask of several kinds finds nothing. The first match
    // wins, even if it is invalid.
    for (const CRef<CChannel>& channel : m_channels)
        if (channel->GetChannelID() == id && (type == CHANNEL_NONE || channel->GetType() == type)) return channel.Get();
    return nullptr;
}

CChannel* CDependentChannels::GetChannelByID(uint32_t id, CFaceList*& faces, CPointList*& points,
                                             _Channel3DType type) const {
    return Open<CChannel>(GetChannelByID(id, type), faces, points);
}

CChannel* CDependentChannels::GetChannelByIndex(int index, CFaceList*& faces, CPointList*& points,
                                                _Channel3DType mask) const {
    // The index counts all channels, invalid ones included, unlike the ranks of the overload
    // below.
    const bool isFound = unsigned(index) < m_channels.size() && (mask == 0 || GetChannelType(index) & mask);
    return Open<CChannel>(isFound ? GetAt(index) : nullptr, faces, points);
}

CChannel* CDependentChannels::GetChannelByIndex(int rank, uint32_t typeMask, bool validOnly) const {
    // Without a mask `validOnly` is ignored, so a walk over all channels also meets invalid ones.
    if (typeMask == 0) return unsigned(rank) < m_channels.size() ? GetAt(rank) : nullptr;
    // The rank drops only on channels that pass the earlier tests. For kinds UVW, VC, UVW and rank
    // 1 of UVW, the first lowers it to 0, VC leaves it alone and the third is returned.
    for (const CRef<CChannel>& channel : m_channels)
        if (channel->GetType() & typeMask && (!validOnly || IsValid(*channel)) && rank-- == 0) return channel.Get();
    return nullptr;
}

int CDependentChannels::GetChannelIndex(uint32_t id, _Channel3DType type, bool validOnly) const {
    // Validity is tested on the first match alone; a later valid channel with the same id is not
    // considered.
    const CChannel* wanted = GetChannelByID(id, type);
    if (!wanted || (validOnly && !IsValid(*wanted))) return -1;
    int rank = 0;
    for (const CRef<CChannel>& channel : m_channels) {
        if (channel.Get() == wanted) break;
        // Counts by the found channel's own type, so the result fits GetChannelByIndex with that
        // type and the same `validOnly`, even when the id was looked up with type 0.
        if (channel->GetType() == wanted->GetType() && (!validOnly || IsValid(*channel))) rank++;
    }
    return rank;
}

int CDependentChannels::GetChannels(uint32_t typeMask, CUIntArray& indices, bool validOnly) const {
    indices.RemoveAll();
    // Collects positions in the set for GetAt, not ranks within the mask.
    for (int i = 0; i < GetSize(); i++)
        if (GetAt(i)->GetType() & typeMask && (!validOnly || IsValid(*GetAt(i)))) indices.Add(i);
    return indices.GetSize();
}

int CDependentChannels::GetChannelsNumber(uint32_t typeMask, bool validOnly) const {
    CUIntArray indices;
    return GetChannels(typeMask, indices, validOnly);
}

CUVWChannel* CDependentChannels::GetUVWChannelByID(uint32_t id, CUVWFaceList*& faces, CUVWPointList*& points) const {
    return Open<CUVWChannel>(GetChannelByID(id, CHANNEL_UVW), faces, points);
}

CVCChannel* CDependentChannels::GetVCChannelByID(uint32_t id, CVCFaceList*& faces, CVCPointList*& points) const {
    return Open<CVCChannel>(GetChannelByID(id, CHANNEL_VC), faces, points);
}

CUVWChannel* CDependentChannels::GetUVWChannelByIndex(int rank, CUVWFaceList*& faces, CUVWPointList*& points) const {
    return Open<CUVWChannel>(GetChannelByIndex(rank, CHANNEL_UVW, true), faces, points);
}

CVCChannel* CDependentChannels::GetVCChannelByIndex(int rank, CVCFaceList*& faces, CVCPointList*& points) const {
    return Open<CVCChannel>(GetChannelByIndex(rank, CHANNEL_VC, true), faces, points);
}

CSpecNormalChannel* CDependentChannels::GetSpecNormalChannel() const {
    return static_cast<CSpecNormalChannel*>(GetChannelByIndex(0, CHANNEL_SPEC_NORMAL, true));
}

CSpecNormalChannel* CDependentChannels::GetSpecNormalChannel(CNormalFaceList*& faces, C3DVectorList*& normals) const {
    return Open<CSpecNormalChannel>(GetSpecNormalChannel(), faces, normals);
}

CFaceNormalChannel* CDependentChannels::GetFaceNormalChannel() {
    CChannel* channel = GetChannelByIndex(0, CHANNEL_FACE_NORMAL, true);
    // An invalid channel is passed over, and a fresh one is appended behind it. The set takes the
    // new object's reference, so the caller must not release the result.
    if (!channel) AddChannel(channel = new CFaceNormalChannel);
    return static_cast<CFaceNormalChannel*>(channel);
}

CPointNormalChannel* CDependentChannels::GetPointNormalChannel() {
    CChannel* channel = GetChannelByIndex(0, CHANNEL_POINT_NORMAL, true);
    if (!channel) AddChannel(channel = new CPointNormalChannel);
    return static_cast<CPointNormalChannel*>(channel);
}

int CDependentChannels::CleanChannels(const CGeomInfo* geom, const CUIntArray* faceMap, const CUIntArray* pointMap) {
    int changed = 0;
    // Each true counts as 1. Invalid channels are cleaned as well.
    for (const CRef<CChannel>& channel : m_channels) changed += channel->Clean(geom, faceMap, pointMap);
    return changed;
}

bool CDependentChannels::Weld(const CGeomInfo* geom, double tolerance, uint32_t typeMask) {
    bool changed = false;
    // `|=` still calls Weld after an earlier channel has changed; a short-circuiting `||` would
    // skip the rest.
    for (const CRef<CChannel>& channel : m_channels)
        if (channel->GetType() & typeMask) changed |= channel->Weld(geom, tolerance);
    return changed;
}

bool CDependentChannels::MatrixTransform(const C4x4TMatrix<float>& matrix, uint32_t typeMask) {
    // A matrix equal to the default one returns before any channel is touched.
    if (matrix == C4x4TMatrix<float>()) return false;
    bool changed = false;
    for (const CRef<CChannel>& channel : m_channels)
        if (channel->GetType() & typeMask) changed |= channel->MatrixTransform(matrix);
    return changed;
}

bool CDependentChannels::SwapCoordinates(unsigned code, uint32_t typeMask) {
    bool changed = false;
    for (const CRef<CChannel>& channel : m_channels)
        if (channel->GetType() & typeMask) changed |= channel->SwapCoordinates(code);
    return changed;
}

void CDependentChannels::SetFlag(uint32_t typeMask, uint32_t bits, bool on) {
    for (const CRef<CChannel>& channel : m_channels)
        if (channel->GetType() & typeMask) channel->SetFlag(bits, on);
}

bool CDependentChannels::InitBreakFlags(const CGeomInfo* geom) {
    CPointList* points = geom->GetSrcPointList();
    if (!points) return false;
    // Cleared once, ahead of the loop, since clearing per channel would wipe the marks of earlier
    // ones.
    points->SetPointsFlags(POINT_UV_SEAM | POINT_UV_SEAM_MULTIPLE | POINT_VC_BOUNDARY | POINT_NORMAL_BREAK, false);
    bool anyChannel = false;
    // The kind test comes before each cast. The limit for normals, pi / 18 radians, equals 10
    // degrees.
    for (const CRef<CChannel>& channel : m_channels) {
        if (!IsValid(*channel)) continue;
        if (channel->GetType() == CHANNEL_UVW)
            static_cast<CUVWChannel&>(*channel).InitShareUVFlag(geom, 0, false);
        else if (channel->GetType() == CHANNEL_VC)
            static_cast<CVCChannel&>(*channel).InitVCFrontierFlag(geom, 0, false);
        else if (channel->GetType() == CHANNEL_SPEC_NORMAL)
            static_cast<CSpecNormalChannel&>(*channel).InitNormalBreakFlag(geom, std::numbers::pi / 18, false);
        else
            continue;
        // Reached only for the three kinds handled above, so true means that a channel was
        // examined, not that a point was marked.
        anyChannel = true;
    }
    return anyChannel;
}

void CDependentChannels::Serialize(CArchiveEx& ar) {
    if (ar.IsStoring()) {
        // The count must use the same test as the loop below, or loading would read too many or
        // too few channels.
        ar.WriteCount(
            std::ranges::count_if(m_channels, [](const auto& channel) { return !channel->CanBeRecomputed(); }));
        for (const CRef<CChannel>& channel : m_channels) {
            if (channel->CanBeRecomputed()) continue;
            // The class goes first because loading has to create the object before it can read its
            // contents.
            ar.WriteClass(channel->GetRuntimeClass());
            channel->Serialize(ar);
        }
        return;
    }
    RemoveAll();
    const uint64_t count = ar.ReadCount();
    ar.CheckCount(count, 2);
    for (uint64_t i = 0; i < count; i++) {
        // Added before its contents are read, so the set already owns the channel if reading
        // throws.
        AddChannel(static_cast<CChannel*>(ar.ReadClass(RUNTIME_CLASS(CChannel))->CreateObject()));
        m_channels.back()->Serialize(ar);
    }
}
