// How a C3DExtObject hands out all its levels: as an object, or as data to be stored.

#include "engine/reduction/levels/MultiresolutionObject.h"
#include "engine/reduction/scene/ExtObject.h"
#include "engine/reduction/scene/SceneOptimizer.h"
#include "zortools/foundation/containers/BitArray.h"

#include <bitset>

namespace {

// Written and read back as raw bytes, so the order and width of these fields belong to the stored
// format. A changed layout needs another kVersion, because SetMultiresolutionData turns down data
// with any other number.
struct CHeader { // of 'HEAD'
    int32_t version;
    uint32_t mode;
    int32_t minFaces, minPoints;
};
constexpr int32_t kVersion = 1;

/// The values of an entry that must have `count` of them and be an order: each number below `count` once.
bool GetOrder(const CCustomData& data, uint32_t id, int count, std::vector<uint32_t>& order) {
    order.resize(size_t(count));
    if (!data.GetBinary(id, order.data(), uint32_t(order.size() * 4))) return false;
    std::vector<bool> isUsed(order.size());
    // With `count` values, none too large and none twice, no number can be missing. For a count of
    // 3, {2, 0, 1} passes, {0, 0, 2} fails at the second 0 and {0, 1, 3} at the 3.
    for (const uint32_t place : order) {
        if (place >= order.size() || isUsed[place]) return false;
        isUsed[place] = true;
    }
    return true;
}

/// Takes out the records of every channel that the mesh lacks, or of which they name a value that isn't there.
void DropUnfitChannels(CTrackContractions& records, const CDependentChannels& channels) {
    static constexpr size_t kNormals = 256, kNoChannel = 257; // behind the numbers of texture channels
    // A channel that the mesh lacks keeps size 0, so any index into it counts as out of range.
    std::array<int, kNoChannel + 1> sizes = {};
    size_t textures = 0;
    for (CChannel* channel : WalkChannels(&channels)) {
        if (channel->GetType() == CHANNEL_SPEC_NORMAL) sizes[kNormals] = channel->GetPointList()->GetSize();
        if (channel->GetType() == CHANNEL_UVW && textures < kFirstColourChannel)
            sizes[textures++] = channel->GetPointList()->GetSize();
    }
    // Maps a record to its slot in `sizes` and the value it names there. Records that concern no
    // channel get kNoChannel, which is never marked as dropped.
    const auto getValue = [](const CTrackInfo& record) -> std::pair<size_t, int32_t> {
        switch (record.GetKind()) {
        case CTrackInfo::UVContraction: {
            const auto& change = static_cast<const CTrackUVContraction&>(record);
            return {change.channel, change.index};
        }
        case CTrackInfo::ChannelFace: {
            const auto& change = static_cast<const CTrackChannelFace&>(record);
            return {change.channel, change.index};
        }
        case CTrackInfo::NormalContraction:
            return {kNormals, static_cast<const CTrackNormalContraction&>(record).index};
        case CTrackInfo::NormalFace: return {kNormals, static_cast<const CTrackNormalFace&>(record).index};
        default: return {kNoChannel, 0};
        }
    };
    // Two passes are needed: one bad index condemns the whole channel, including records that came
    // before it. With 10 values, index 9 is accepted, while 10 or -1 drops the channel.
    std::bitset<kNoChannel + 1> isDropped;
    for (int i = 0; i < records.GetContractionNumber(); ++i)
        records.ForEachRecord(i, [&](const CTrackInfo& record) {
            const auto [channel, index] = getValue(record);
            if (channel != kNoChannel && (index < 0 || index >= sizes[channel])) isDropped.set(channel);
        });
    if (isDropped.any()) records.RemoveIf([&](const CTrackInfo& record) { return isDropped[getValue(record).first]; });
}

/// Splits the faces that were split before the reduction; false when the data belongs to another mesh.
bool SplitFaces(C3DObject& mesh, const CCustomData& data, unsigned channels) {
    if (!data.HasData("TRDA"_4cc)) return true;
    const uint32_t faces = uint32_t(mesh.GetFaceNbr());
    // One bit per face in words of 32, rounded up: 64 faces take 2 words, 70 take 3.
    std::vector<uint32_t> words(faces / 32 + (faces % 32 != 0));
    CBitArray isSplit;
    if (!data.GetBinary("TRDA"_4cc, words.data(), uint32_t(words.size() * 4)) ||
        !isSplit.SetBuffer(std::move(words), faces))
        return false;
    // FACE_REDUCED only serves to select faces for Triangulate here. It is set or cleared on every
    // face, so flags that came with the mesh don't matter, and is cleared again afterwards.
    for (uint32_t f = 0; f < faces; ++f) mesh.GetFaceList()->SetFaceFlags(f, FACE_REDUCED, isSplit[f]);
    mesh.Triangulate(channels, FACE_REDUCED, true);
    mesh.GetFaceList()->SetFacesFlags(FACE_REDUCED, false);
    return true;
}

}

CMultiresolutionObject* C3DExtObject::GetMultiresolutionObject(bool& cancelled) {
    return MakeLevels(ERecordUse::Live, cancelled).Detach();
}

CRef<CMultiresolutionObject> C3DExtObject::MakeLevels(ERecordUse use, bool& cancelled) {
    cancelled = false;
    // The answer sticks: once it was yes, the user isn't asked again and all later checks see it.
    const auto isCancelled = [&] { return cancelled = cancelled || AskForCancel(); };
    CSceneOptimizer* const optimizer = GetOptimizer();
    constexpr unsigned kSteps = 1000;
    if (optimizer) optimizer->SetProgressRange(0, kSteps);
    const auto report = [&](double done) {
        if (optimizer) optimizer->SetProgressPos(unsigned(kSteps * done));
        return isCancelled();
    };
    if (!IsRecorded() || !Prepare(isCancelled)) return {};
    // The lowest level is that of the last reduction, which is done again if it was invalidated since.
    const size_t removed = m_result.level.facesRemoved;
    // The callback says whether to go on, hence the negation. A reduction stopped halfway matches
    // no level, so it is thrown away.
    if (!m_reduction->Reduce(removed, false, [&](size_t) { return !isCancelled(); })) {
        InvalidateOptimization();
        return {};
    }
    const CContractionLog::CLevel lowest = m_reduction->GetLog().FindLevel(removed, false);
    CMovementCurve curve = MakeCurve(lowest, true);
    if (isCancelled()) return {};
    CLevelOrder order;
    // Fills `order`, which Create, SetOwnRecords and the custom data below depend on, so this has
    // to come first. `report` can cancel it midway, which is why the records are not used before
    // the next check.
    const CRef<CTrackContractions> records =
        RecordContractions(m_triangles, m_reduction->GetMesh(), m_reduction->GetLog(), lowest, use, report, order);
    if (isCancelled()) return {};
    CRef<CMultiresolutionObject> levels(CMultiresolutionObject::Create(m_triangles, m_reduction->GetMesh(), order));
    if (isCancelled()) return {};
    levels->SetOwnRecords(records, order, std::move(curve));
    levels->InheritFlags(*this);
    levels->SetSource(*this);
    // The orders wait in the object's own custom data until GetMultiresolutionData moves them out.
    if (m_extendedMode & OPTIMIZE_EXT_KEEP_ORDER) {
        GetCustomData().SetBinary("PORD"_4cc, order.points.data(), uint32_t(order.points.size() * 4));
        GetCustomData().SetBinary("FORD"_4cc, order.faces.data(), uint32_t(order.faces.size() * 4));
    }
    // Must stay last, since everything above reads the reduction, its log or its result.
    InvalidateOptimization();
    return levels;
}

void C3DExtObject::RestoreFaces(const CMultiresolutionObject& levels, C3DGeomObject& shown) const {
    if (levels.IsReduced() || !levels.GetMovementCurve() || m_initial.faces->IsTriangular()) return;
    C3DTPoint<float> min, max, levelsMin, levelsMax;
    m_initial.points->GetBoundingBox(min, max);
    levels.GetPointList()->GetBoundingBox(levelsMin, levelsMax);
    // Point count and bounding box tell whether the levels were made of this mesh, without
    // comparing point by point.
    if (m_initial.points->GetSize() != levels.GetPointNbr() || min != levelsMin || max != levelsMax) return;
    // The default level has nothing removed. A result without faces stands for the initial mesh
    // itself.
    const CMeshParts kept = MakeResult({}), &mesh = kept.faces ? kept : m_initial;
    // The temporary CRef adds a reference and Detach passes it on, so this object keeps its own.
    shown.SetPointList(CRef(mesh.points).Detach());
    shown.SetFaceList(CRef(mesh.faces).Detach());
    CDependentChannels* channels = CDependentChannels::Create();
    channels->CopyChannels(*mesh.channels, m_features.GetKeptChannels(),
                           CDependentChannels::COPY_ID | CDependentChannels::COPY_VALID_ONLY);
    shown.SetChannels(channels);
    shown.OwnContent();
}

bool C3DExtObject::GetMultiresolutionData(CCustomData& data) {
    bool cancelled;
    // The cancel flag needs no look of its own, as a cancel yields null.
    const CRef<CMultiresolutionObject> levels = MakeLevels(ERecordUse::Stored, cancelled);
    if (!levels || levels->GetTrackInfo().GetContractionNumber() == 0) return false;
    CHeader header{kVersion, m_features.mode, 0, 0};
    levels->GetMinSize(header.minFaces, header.minPoints);
    const std::span<const std::byte> records = levels->GetTrackInfo().GetData();
    // Emptied only after the checks, so a return of false leaves the caller's data as it was.
    data.RemoveAll();
    data.SetBinary("HEAD"_4cc, &header, sizeof(header));
    data.SetBinary("TRCK"_4cc, records.data(), uint32_t(records.size()));
    data.CopyID(GetCustomData(), {"PORD"_4cc, "FORD"_4cc, "TRDA"_4cc});
    // The entries have been copied and are now taken from the object, so they don't linger there.
    for (const uint32_t id : {"PORD"_4cc, "FORD"_4cc, "TRDA"_4cc}) GetCustomData().RemoveCustom(id);
    return true;
}

CMultiresolutionObject* C3DExtObject::SetMultiresolutionData(const C3DObject& mesh, std::span<const std::byte> block,
                                                             unsigned modeMask) {
    CCustomData data;
    CHeader header;
    uint32_t size;
    if (!mesh.GetPointList() || !mesh.GetFaceList() || !data.SetData(block)) return nullptr;
    if (!data.GetBinary("HEAD"_4cc, &header, sizeof(header)) || header.version != kVersion) return nullptr;
    const void* const stream = data.GetCustomPtr("TRCK"_4cc, size);
    CRef<CTrackContractions> records(new CTrackContractions);
    if (!stream || !records->SetData({static_cast<const std::byte*>(stream), size})) return nullptr;

    // Cleaning and splitting happen on a temporary copy, so the caller's mesh stays untouched. The
    // CRef frees it on every return.
    CRef<C3DExtObject> object(new C3DExtObject);
    object->InheritFlags(mesh);
    object->Show({CRef(new C3DPointList), CRef(new C3DFaceList), CRef(CDependentChannels::Create())});
    CFeatureSettings settings;
    // Mode 0b0110 with mask 0b0011 leaves 0b0010; mask 0 leaves the mode whole.
    settings.mode = modeMask ? header.mode & modeMask : header.mode;
    *object->GetPointList() = *mesh.GetPointList();
    *object->GetFaceList() = *mesh.GetFaceList();
    object->GetChannels()->CopyChannels(*mesh.GetChannels(), settings.GetKeptChannels(),
                                        CDependentChannels::COPY_ID | CDependentChannels::COPY_VALID_ONLY |
                                            CDependentChannels::COPY_SKIP_DERIVED);
    object->Clean();
    CLevelOrder order;
    // Splitting has to come first, because FORD counts the faces after it: a mesh of one quad that
    // was split needs an order of 2.
    if (!SplitFaces(*object, data, settings.GetKeptChannels()) ||
        !GetOrder(data, "PORD"_4cc, object->GetPointNbr(), order.points) ||
        !GetOrder(data, "FORD"_4cc, object->GetFaceNbr(), order.faces))
        return nullptr;
    // Fills m_initial, from which the levels are made below.
    object->TakeUpMesh();
    const CMeshParts& parts = object->m_initial;
    CRef<CMultiresolutionObject> levels(CMultiresolutionObject::Create(parts, MakeWorkMesh(parts, settings), order));
    levels->InheritFlags(mesh);
    // Checked against the channels of the levels, which hold just what the masked mode keeps.
    // Records of a channel that was masked out are removed here, before SetTrackInfo gets to judge
    // the rest.
    DropUnfitChannels(*records, *levels->GetChannels());
    return levels->SetTrackInfo(records) ? levels.Detach() : nullptr;
}
