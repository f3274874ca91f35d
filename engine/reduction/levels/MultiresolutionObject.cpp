/*
 * Moves a mesh between its levels of detail by playing a list of contractions forwards or
 * backwards inside the mesh's own lists. Create builds reordered copies of the lists, and either
 * SetOwnRecords or SetTrackInfo then attaches the contractions. SetObjectRatio turns a ratio or
 * count into a target size and steps a CReplay until the present size meets it. The lists, the
 * contents of the records and m_done describe one state together, so they must change together.
 * Normals replaced for a level are put back before a replay and worked out anew after it, because
 * the records know nothing of them.
 */
#include "engine/reduction/levels/MultiresolutionObject.h"

#include "engine/reduction/levels/SizeMode.h"
#include "zortools/foundation/threads/Parallel.h"

#include <algorithm>
#include <bit>

IMPLEMENT_SERIAL(CMultiresolutionObject, C3DObject, 1)

/// Does and undoes contractions in the object's lists. Each record holds what its change took away, so exchanging the
/// two works both ways.
class CMultiresolutionObject::CReplay {
public:
    // Keeps spans and pointers into the object's lists, so a replay must not outlive a change of
    // their size. Channels are gathered in walking order, since the records name them by their
    // place in it.
    explicit CReplay(CMultiresolutionObject& object)
        : m_object(object), m_records(*object.m_records), m_points(object.GetPointList()->GetPoints()),
          m_faces(*object.GetFaceList()), m_flags(m_faces.GetFlags()) {
        const CDependentChannels& channels = *object.GetChannels();
        for (CChannel* const channel : WalkChannels(&channels, CHANNEL_UVW)) m_textures.push_back(channel);
        for (CChannel* const channel : WalkChannels(&channels, CHANNEL_VC)) m_colours.push_back(channel);
        m_normals = channels.GetSpecNormalChannel();
    }

    /// Both take a contraction together with those that belong to it; false when a record does not fit the lists.
    bool DoNext() {
        // The index moves before the exchange is checked, so even a failed step brings callers
        // that loop on m_done or IsAtEnd nearer to their end. Must not be called at the end of the
        // records.
        do
            if (!Exchange(m_object.m_done++, false)) return false;
        while (!IsAtEnd() && m_records.IsTied(m_object.m_done));
        return true;
    }
    bool UndoLast() {
        // After the decrement m_done is the contraction just undone; if that one is tied to its
        // predecessor, the predecessor has to go too. This stops at the same group borders as
        // DoNext. Needs m_done above 0.
        do
            if (!Exchange(--m_object.m_done, true)) return false;
        while (m_object.m_done > 0 && m_records.IsTied(m_object.m_done));
        return true;
    }
    bool IsAtEnd() const { return m_object.m_done == m_records.GetContractionNumber(); }

private:
    bool Exchange(int contraction, bool undo) {
        CTrackEdgeContraction& edge = m_records.GetContraction(contraction);
        // Checked before anything of this contraction is touched, as both numbers index the point
        // list below.
        if (!IsBelow(edge.removed, m_points.size()) || !IsBelow(edge.kept, m_points.size())) return false;
        C3DTPoint<float>& kept = m_points[size_t(edge.kept)];
        std::swap(kept.x, edge.x), std::swap(kept.y, edge.y), std::swap(kept.z, edge.z);
        // Names the point that corners hold now and the one they shall get. If 9 was merged into
        // 4, doing it turns corners from 9 to 4, and undoing turns them from 4 to 9.
        m_removed = undo ? edge.kept : edge.removed;
        m_kept = undo ? edge.removed : edge.kept;
        // No face is named yet, so a channel or normal corner record that comes before any face
        // record is refused.
        m_face = -1;
        CSize& size = m_object.m_current;
        const int step = undo ? 1 : -1;
        size.points += step;
        bool isSound = true;
        // After a record that does not fit, the rest of the contraction is skipped, but the
        // exchanges made before it stay.
        m_records.ForEachRecord(contraction, [&](CTrackInfo& record) {
            if (!isSound) return;
            if (record.GetKind() == CTrackInfo::InvalidFace) {
                // Doing needs a face that is still valid and undoing one that is invalid, so a
                // face cannot be counted twice. The face also becomes the one that the corner
                // records after it refer to.
                isSound =
                    NameFace(static_cast<CTrackInvalidFace&>(record).face) && m_faces.IsValid(size_t(m_face)) != undo;
                if (!isSound) return;
                unsigned& flags = m_flags[size_t(m_face)];
                flags = undo ? flags & ~FACE_INVALID : flags | FACE_INVALID;
                size.faces += step;
                // The code of such a record is the number of further points that go with the face,
                // besides the one merged by the contraction. With a code of 1, doing takes two
                // points off the count in total, and undoing adds both again.
                size.points += step * int(record.GetCode());
            } else
                isSound = ExchangeOther(record);
        });
        return isSound;
    }

    bool ExchangeOther(CTrackInfo& record) {
        // For a code below kFirstCorner this wraps to a huge number, which the comparisons with
        // the corner count then refuse.
        const size_t corner = record.GetCode() - CTrackInfo::kFirstCorner;
        switch (record.GetKind()) {
        case CTrackInfo::Face: {
            if (!NameFace(static_cast<CTrackFace&>(record).face)) return false;
            // Such a record changes no corner itself; it just names the face for the channel and
            // normal records that follow.
            if (record.GetCode() < CTrackInfo::kFirstCorner) return true;
            const std::span<int> corners = m_faces.GetCorners(size_t(m_face));
            // The corner must hold the point that is being replaced; anything else means that the
            // records belong to another mesh or another state of it.
            if (corner >= corners.size() || corners[corner] != m_removed) return false;
            corners[corner] = m_kept;
            return true;
        }
        case CTrackInfo::ChannelFace: {
            auto& change = static_cast<CTrackChannelFace&>(record);
            CChannel* const channel = GetChannel(change.channel);
            return !channel || ExchangeCorner(*channel, corner, change.index);
        }
        case CTrackInfo::NormalFace:
            // Without normals the record is passed over rather than refused, so the object can
            // still change its level.
            return !m_normals || ExchangeCorner(*m_normals, corner, static_cast<CTrackNormalFace&>(record).index);
        case CTrackInfo::UVContraction: {
            auto& change = static_cast<CTrackUVContraction&>(record);
            CChannel* const channel = GetChannel(change.channel);
            if (!channel) return true;
            if (!IsBelow(change.index, size_t(channel->GetPointList()->GetSize()))) return false;
            if (channel->GetType() == CHANNEL_VC) {
                CRGBColor& colour =
                    static_cast<CVCPointList*>(channel->GetPointList())->GetPoints()[size_t(change.index)].color;
                // A colour travels as the raw bits of u, so u is no usable number here and must be
                // moved without arithmetic or conversion.
                change.u = std::bit_cast<float>(std::exchange(colour, std::bit_cast<CRGBColor>(change.u)));
                return true;
            }
            CUVWPoint& value = static_cast<CUVWPointList*>(channel->GetPointList())->GetPoints()[size_t(change.index)];
            std::swap(value.u, change.u), std::swap(value.v, change.v), std::swap(value.w, change.w);
            return true;
        }
        case CTrackInfo::NormalContraction: {
            auto& change = static_cast<CTrackNormalContraction&>(record);
            if (!m_normals) return true;
            if (!IsBelow(change.index, size_t(m_normals->GetPointList()->GetSize()))) return false;
            C3DTVector<float>& normal = m_normals->GetNormalVectorList()->GetPoints()[size_t(change.index)];
            std::swap(normal.x, change.x), std::swap(normal.y, change.y), std::swap(normal.z, change.z);
            return true;
        }
        default: return false;
        }
    }

    // Uses the face named last, so channel faces must be numbered like those of the mesh. If the
    // corner holds 7 and the record 12, they are 12 and 7 afterwards, and the next exchange brings
    // 7 back.
    bool ExchangeCorner(CChannel& channel, size_t corner, int32_t& index) const {
        if (m_face < 0 || m_face >= channel.GetFaceList()->GetSize()) return false;
        const std::span<int> corners = channel.GetFaceList()->GetCorners(size_t(m_face));
        if (corner >= corners.size() || !IsBelow(index, size_t(channel.GetPointList()->GetSize()))) return false;
        std::swap(corners[corner], index);
        return true;
    }

    bool NameFace(int face) {
        m_face = face;
        return IsBelow(face, size_t(m_faces.GetSize()));
    }
    static bool IsBelow(int index, size_t size) { return index >= 0 && size_t(index) < size; }

    /// Null for one that the object lacks: its records are passed over.
    CChannel* GetChannel(uint8_t number) const {
        // Texture channels count from 0 and colour channels from kFirstColourChannel, so
        // kFirstColourChannel + 1 is the second colour channel.
        if (number >= kFirstColourChannel)
            return IsBelow(number - kFirstColourChannel, m_colours.size()) ? m_colours[number - kFirstColourChannel]
                                                                           : nullptr;
        return number < m_textures.size() ? m_textures[number] : nullptr;
    }

    CMultiresolutionObject& m_object;
    CTrackContractions& m_records;
    const std::span<C3DTPoint<float>> m_points;
    C3DFaceList& m_faces;
    const std::span<unsigned> m_flags;
    std::vector<CChannel*> m_textures, m_colours;
    CSpecNormalChannel* m_normals;
    int m_removed = 0, m_kept = 0, m_face = -1;
};

CMultiresolutionObject* CMultiresolutionObject::Create(const CMeshParts& mesh, const CWorkMesh& work,
                                                       const CLevelOrder& order) {
    CRef<CMultiresolutionObject> object(new CMultiresolutionObject);
    auto* points = new C3DPointList(mesh.points.Get());
    *points = *mesh.points;
    // Points and the corners that refer to them must go through the same map, or faces would end
    // up on wrong points.
    points->Reorder(order.points.data(), uint32_t(order.points.size()), true);
    object->SetPointList(points);
    auto* faces = new C3DFaceList(mesh.faces.Get());
    *faces = *mesh.faces;
    faces->UpdateIndex(order.points.data(), uint32_t(order.points.size()), false);
    faces->ReorderFaces(order.faces.data(), uint32_t(order.faces.size()), true);
    object->SetFaceList(faces);
    int triangles = 0;
    for (size_t f = 0; f < size_t(faces->GetSize()); ++f) {
        const std::span<const int> corners = mesh.faces->GetCorners(f);
        // The loop runs over the faces in their old order, and order.faces[f] is the new place of
        // face f. The corners come from the unsorted mesh, whose point numbers the working mesh
        // shares.
        faces->SetFaceFlags(order.faces[f], FACE_REDUCED, work.MayChange(corners));
        // Sizes count triangles, not list entries: a triangle adds 1, a quad 2, a face of five
        // corners 3, and a face with fewer than three corners still 1.
        triangles += std::max(int(corners.size()) - 2, 1);
    }
    for (size_t c = 0; c < work.channels.size(); ++c) {
        const CWorkChannel& channel = work.channels[c];
        CChannel* const copy = mesh.channels->GetChannelByID(channel.id, channel.GetType())->Copy(CChannel::COPY_ID);
        CPointList& values = *copy->GetPointList();
        // Makes room at the end for values that the contractions need beyond those of the mesh, so
        // that record indices up there pass the range checks of the replay.
        if (c < order.addedValues.size()) values.SetSize(values.GetSize() + int(order.addedValues[c]));
        // The same face order as in the mesh, because a replay uses one face number for both
        // lists.
        copy->GetFaceList()->ReorderFaces(order.faces.data(), uint32_t(order.faces.size()), true);
        object->AddChannel(copy);
    }
    object->m_max = object->m_min = object->m_current = {triangles, points->GetSize()};
    object->m_wasClosed = work.isTight;
    // Has to run while the lists still show the full mesh, and after the channels were added, as
    // it reads the normals.
    object->NoteUprightCorners();
    return object.Detach();
}

void CMultiresolutionObject::NoteUprightCorners() {
    const CSpecNormalChannel* const normals = GetChannels()->GetSpecNormalChannel();
    if (!normals) return;
    const C3DFaceList& faces = *GetFaceList();
    m_uprightCorners.assign(size_t(faces.GetSize()), 0);
    // Each face writes its own byte, so the parts can run side by side. Corners 0 and 2 upright
    // give 1 + 4 = 5; faces that are no triangles or have no valid normals stay 0.
    ParallelFor(m_uprightCorners.size(), 1 << 14, [&](size_t begin, size_t end) {
        for (size_t face = begin; face < end; ++face) {
            if (faces.GetCorners(face).size() != 3 || !normals->GetNormalFaceList()->IsValid(face)) continue;
            for (size_t corner = 0; corner < 3; ++corner)
                if (CLeaningNormals::IsUpright(faces, *GetPointList(), *normals, face, corner))
                    m_uprightCorners[face] |= uint8_t(1 << corner);
        }
    });
}

void CMultiresolutionObject::ReplaceLeaningNormals() {
    CSpecNormalChannel* const normals = GetChannels()->GetSpecNormalChannel();
    // With nothing contracted the mesh has its own normals, and without the noted corners there is
    // nothing to compare with.
    if (!normals || m_done == 0 || m_uprightCorners.empty()) return;
    m_leaningNormals.Replace(*GetFaceList(), *GetPointList(), *normals, [this](size_t face, size_t corner) {
        return (m_uprightCorners[face] & 1 << corner) != 0;
    });
}

void CMultiresolutionObject::RestoreLeaningNormals() {
    if (CSpecNormalChannel* const normals = GetChannels()->GetSpecNormalChannel()) m_leaningNormals.Restore(*normals);
}

void CMultiresolutionObject::SetOwnRecords(CRef<CTrackContractions> records, const CLevelOrder& order,
                                           CMovementCurve curve) {
    m_records = std::move(records);
    // The list size counts a larger face once while m_max counts its triangles, so the faces that
    // go are subtracted from m_max. With 9 triangles and a quad, m_max is 11; if 4 of the 10 faces
    // remain, 6 go and the minimum is 5.
    m_min = {m_max.faces - (GetFaceList()->GetSize() - order.minFaces), order.minPoints};
    m_curve = std::move(curve);
}

bool CMultiresolutionObject::SetTrackInfo(CRef<CTrackContractions> records) {
    m_records = std::move(records);
    m_done = 0;
    CReplay replay(*this);
    // Plays everything once to check each record against the lists and to learn the smallest size,
    // then goes back to the full mesh. So the lists must be at full detail on entry; on false they
    // stay where the replay stopped.
    while (!replay.IsAtEnd())
        if (!replay.DoNext()) return false;
    m_min = m_current;
    while (m_done > 0)
        if (!replay.UndoLast()) return false;
    return m_min.faces >= 0 && m_min.points >= 0;
}

int CMultiresolutionObject::SetObjectRatio(double ratio, int count, unsigned sizeMode) {
    const bool countsPoints = sizeMode & SIZE_POINTS;
    const auto size = [&](const CSize& of) { return countsPoints ? of.points : of.faces; };
    if (!(sizeMode & SIZE_BY_COUNT)) {
        ratio = GetRatioOfObject(IsMultiResFlagSet(MULTIRES_PROGRESSIVE), ratio, m_progressiveThreshold);
        // The ratio is a share of the removable part: between 200 and 1000 faces, 0.25 gives 200 +
        // 200 = 400.
        count = size(m_min) + int(double(size(m_max) - size(m_min)) * std::clamp(ratio, 0.0, 1.0));
    }
    if (size(m_current) == count || !m_records) return size(m_current);

    // Must come before the replay, or its exchanges would carry replaced normals into the records.
    RestoreLeaningNormals();
    CReplay replay(*this);
    const bool goesUp = size(m_current) < count;
    while (m_done > 0 && size(m_current) < count) replay.UndoLast();
    // Going up can overshoot. With levels of 96 and 98 faces and a wish for 97, starting from 96,
    // the loop above ends at 98; a count then steps back to 96, while a ratio or SIZE_NO_SNAP
    // stays at 98.
    if (!goesUp || (sizeMode & SIZE_BY_COUNT && !(sizeMode & SIZE_NO_SNAP)))
        while (size(m_current) > count && !replay.IsAtEnd()) replay.DoNext();
    ReplaceLeaningNormals();
    Invalidate(UPDATE_POINTS | UPDATE_FACES);
    return size(m_current);
}

float CMultiresolutionObject::GetCurrentRatio() const {
    // Where nothing can be removed the ratio is 1, which also avoids a division by zero.
    return GetRemovableFaceNbr() > 0 ? float(m_current.faces - m_min.faces) / float(GetRemovableFaceNbr()) : 1;
}

void CMultiresolutionObject::FreezeObject() {
    GetFaceList()->SetFacesFlags(FACE_REDUCED, false);
    Clean();
    m_uprightCorners = {};
    // Dropped without restoring, so the normals replaced for this level become the mesh's own.
    m_leaningNormals = {};
    // From here there are no records, which SetObjectRatio checks before it makes a replay.
    m_records = {};
    m_curve = {};
    m_done = 0;
    m_min = m_max = m_current;
}

void CMultiresolutionObject::ShowSelectedFaces(bool show) {
    // Faces without FACE_REDUCED get the mark; hiding clears it from every face, whatever set it.
    for (unsigned& flags : GetFaceList()->GetFlags())
        flags = show && !(flags & FACE_REDUCED) ? flags | FACE_LEFT_OUT : flags & ~FACE_LEFT_OUT;
}

bool CMultiresolutionObject::InternalCopy(C3DBaseObject*& destination, int flags, C3DObjectCreator& creator) const {
    if (!C3DObject::InternalCopy(destination, flags, creator)) return false;
    auto* const levels = dynamic_cast<CMultiresolutionObject*>(destination);
    if (!levels) {
        ObjectAs<C3DGeomObject>(destination)->Clean();
        return true;
    }
    // A replay writes into the records, so each object needs its own: with shared ones, a level
    // change in one would spoil the other.
    if (m_records) levels->m_records = m_records->Copy();
    levels->m_curve = m_curve;
    levels->m_uprightCorners = m_uprightCorners;
    levels->m_leaningNormals = m_leaningNormals;
    // Has to match the copied lists and records, which are in the state after this many
    // contractions.
    levels->m_done = m_done;
    levels->m_min = m_min, levels->m_max = m_max, levels->m_current = m_current;
    levels->m_progressiveThreshold = m_progressiveThreshold;
    levels->m_wasClosed = m_wasClosed;
    levels->m_properties = m_properties;
    levels->m_source = m_source;
    return true;
}
