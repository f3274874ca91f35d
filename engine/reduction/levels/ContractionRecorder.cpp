/*
 * Replays the logged contractions on a copy of the mesh's connectivity and writes down for each
 * one the edge, the faces that go, the corners that change and the new channel values. The log is
 * sorted and then played in order, since each step relies on the corner lists and value places
 * that earlier steps left behind. What survives is known only after the last step, so new indices
 * are found at the end, walking the records backwards, and are then written into them. Places in
 * the value lists are not renumbered.
 */
#include "engine/reduction/levels/ContractionRecorder.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <optional>

namespace {

constexpr uint32_t kNone = ~0u;
constexpr int kBetweenQuestions = 3000;           ///< contractions
// Progress runs to 0.6 while recording, to 0.8 while the order is found and to 1 while indices are
// replaced.
constexpr double kRecorded = 0.6, kOrdered = 0.8; ///< of the work, after the first steps

/// Where the values of a working channel, which each belong to one point, lie in the list of the mesh's channel.
class CValuePlaces {
public:
    CValuePlaces(const CWorkChannel& work, CChannel& channel, uint8_t number, ERecordUse use)
        : m_kind(work.kind), m_number(number), m_mayGrow(use == ERecordUse::Live), m_list(GetChannelValues(channel)),
          m_ownSize(m_list.size()), m_users(m_list.size(), 0), m_places(work.sources), m_heirs(m_places.size(), kNone),
          m_corners(work.corners.size()) {
        const CFaceList& faces = *channel.GetFaceList();
        for (size_t f = 0; f < size_t(faces.GetSize()); ++f) {
            const std::span<const int> corners = faces.GetCorners(f);
            for (size_t i = 0; i < 3; ++i) {
                const uint32_t value = work.corners[f * 3 + i];
                m_corners[f * 3 + i] = {value, value != kNone ? m_places[value] : kNone};
                // The exchange gives kNone only when a value is first met, so a value at six
                // corners still counts as one user of its place.
                if (value != kNone && std::exchange(m_heirs[value], value) == kNone) ++m_users[m_places[value]];
            }
            // Polygon corners refer to places directly and each adds a user that is not taken off
            // again. So their place neither falls free nor is overwritten by a triangle's value
            // that shares it.
            for (size_t i = 0; i < corners.size() && corners.size() != 3; ++i) // these keep theirs for good
                if (size_t(corners[i]) < m_ownSize) ++m_users[size_t(corners[i])];
        }
    }

    /// All changes of a contraction are first inherited, then placed; then its corners and values are recorded.
    void Inherit(const CValueChange& change) {
        // A value that goes on as itself loses no user, so its place must not be counted down.
        if (change.from == change.to) return;
        m_heirs[change.from] = change.to;
        // A place falls free with its last user. Place can then use it in the same contraction,
        // which is why inheriting comes first.
        if (--m_users[m_places[change.from]] == 0) m_unused.push_back(m_places[change.from]);
    }

    void Place(const CValueChange& change) {
        uint32_t& place = m_places[change.to];
        if (m_list[place] == change.value) return;
        // The other users still need the old content, so this value has to move. If two values use
        // place 7, one goes to a free place; the other is then alone at 7 and can later be
        // overwritten there.
        if (m_users[place] > 1) {
            if (m_unused.empty()) {
                // The value keeps its old place and content, and nothing is noted as written.
                if (!m_mayGrow) return;
                m_unused.push_back(uint32_t(m_list.size()));
                m_list.emplace_back();
                m_users.push_back(0);
            }
            --m_users[place];
            place = m_unused.back();
            m_unused.pop_back();
            m_users[place] = 1;
        }
        m_list[place] = change.value;
        m_written.push_back(place);
    }

    // Compares what was last recorded for the corner with the present state: its value was merged
    // into another, or its value has moved to another place.
    bool HasChanged(uint32_t corner) const {
        const CCorner& at = m_corners[corner];
        return at.value != kNone && (m_heirs[at.value] != at.value || m_places[at.value] != at.place);
    }

    void RecordCorner(uint32_t corner, CTrackContractions& records) {
        CCorner& at = m_corners[corner];
        if (at.value == kNone) return;
        // This follows one step only, so it relies on a corner being recorded in each contraction
        // that merges its value.
        at.value = m_heirs[at.value];
        // If the new value lies at the same place, the index stays right and no record is needed;
        // the corner has still taken over the value above.
        if (std::exchange(at.place, m_places[at.value]) == m_places[at.value]) return;
        const unsigned code = CTrackInfo::kFirstCorner + corner % 3;
        if (m_kind == CWorkChannel::Normal) {
            records.Add<CTrackNormalFace>(CTrackInfo::NormalFace, code).index = int32_t(at.place);
            return;
        }
        auto& record = records.Add<CTrackChannelFace>(CTrackInfo::ChannelFace, code);
        record.index = int32_t(at.place);
        record.channel = m_number;
    }

    // Runs after all changes of a contraction are placed, so the records hold the final content of
    // each place. Clearing the list keeps them from being repeated in the next contraction.
    void RecordValues(CTrackContractions& records) {
        for (const uint32_t place : m_written) {
            const CWorkChannel::CValue& value = m_list[place];
            if (m_kind == CWorkChannel::Normal) {
                auto& record = records.Add<CTrackNormalContraction>(CTrackInfo::NormalContraction);
                record.x = value[0], record.y = value[1], record.z = value[2];
                record.index = int32_t(place);
                continue;
            }
            auto& record = records.Add<CTrackUVContraction>(CTrackInfo::UVContraction);
            if (m_kind == CWorkChannel::Colour)
                record.u = std::bit_cast<float>(ToColour(value));
            else
                record.u = value[0], record.v = value[1], record.w = value[2];
            record.index = int32_t(place);
            record.channel = m_number;
        }
        m_written.clear();
    }

    CWorkChannel::EKind GetKind() const { return m_kind; }
    uint32_t CountAdded() const { return uint32_t(m_list.size() - m_ownSize); }

private:
    struct CCorner {
        uint32_t value, place;
    };

    CWorkChannel::EKind m_kind;
    uint8_t m_number;
    bool m_mayGrow;
    CLargeArray<CWorkChannel::CValue> m_list;
    size_t m_ownSize;
    CLargeArray<uint32_t> m_users;           ///< of each place
    CLargeArray<uint32_t> m_places, m_heirs; ///< of each value
    CLargeArray<CCorner> m_corners;
    std::vector<uint32_t> m_unused, m_written; ///< places
};

/// Goes through the contractions once more, now with all that they change in the lists.
class CRecorder {
public:
    // Members are initialised in the order of their declaration, and the sizes of m_corners,
    // m_links and m_first are taken from members declared before them.
    CRecorder(const CMeshParts& mesh, const CWorkMesh& work, ERecordUse use)
        : m_mesh(mesh), m_work(work), m_records(new CTrackContractions), m_points(work.points.size()),
          m_isGone(size_t(mesh.faces->GetSize())), m_corners(m_isGone.size() * 3, kNone), m_links(m_corners.size()),
          m_first(m_points.size(), kNone), m_channels(work.channels.size()) {
        std::copy_n(mesh.points->GetPoints().begin(), m_points.size(), m_points.begin());
        for (uint32_t f = 0; f < m_isGone.size(); ++f) {
            const std::span<const int> corners = mesh.faces->GetCorners(f);
            for (uint32_t i = 0; i < 3 && corners.size() == 3; ++i) MoveCorner(f * 3 + i, uint32_t(corners[i]));
        }
        uint8_t textures = 0, colours = kFirstColourChannel;
        for (size_t c = 0; c < work.channels.size(); ++c) {
            const CWorkChannel& channel = work.channels[c];
            const bool isColour = channel.kind == CWorkChannel::Colour;
            // The channel stays empty in m_channels, and Record passes over its changes.
            if (isColour && use == ERecordUse::Stored) continue;
            // Textures count from 0 and colours from kFirstColourChannel. The number of a normal
            // channel is not written to its records.
            const uint8_t number = isColour ? colours++ : channel.kind == CWorkChannel::Texture ? textures++ : 0;
            // m_channels has its full size from the start, so the pointers kept here stay valid.
            m_inOrder.push_back(&m_channels[c].emplace(
                channel, *mesh.channels->GetChannelByID(channel.id, channel.GetType()), number, use));
        }
        std::ranges::stable_sort(m_inOrder, {}, &CValuePlaces::GetKind);
    }

    // The order of the steps matters: collapsing faces are marked first, then values change, then
    // staying corners are recorded while the moving ones are not yet in the list of the kept
    // point, and the values themselves come last.
    void Record(const CContraction& contraction, std::span<const CValueChange> changes) {
        const uint32_t removed = contraction.removed, kept = contraction.kept;
        if (removed == kept) return; // this point goes with its last face
        if (contraction.moved) m_points[kept] = m_work.ToModel(contraction.x, contraction.y, contraction.z);
        auto& edge = m_records->Add<CTrackEdgeContraction>(CTrackInfo::EdgeContraction);
        // The position is recorded even if this contraction does not move the point; m_points then
        // holds where earlier ones left it.
        edge.x = m_points[kept].x, edge.y = m_points[kept].y, edge.z = m_points[kept].z;
        edge.removed = int32_t(removed), edge.kept = int32_t(kept);
        if (contraction.follows) m_records->TieLast();

        m_moving.clear();
        // MoveCorner overwrites the links that this walk follows, so the corners to be moved are
        // only collected here.
        for (uint32_t corner = m_first[removed]; corner != kNone; corner = m_links[corner]) {
            const uint32_t face = corner / 3, *const corners = &m_corners[face * 3];
            if (m_isGone[face]) continue;
            // A triangle with both points collapses: when 9 merges into 4, the triangle 4, 9, 2
            // would become 4, 4, 2.
            if (std::find(corners, corners + 3, kept) == corners + 3) {
                m_moving.push_back(corner);
                continue;
            }
            m_isGone[face] = true;
            m_records->Add<CTrackInvalidFace>(CTrackInfo::InvalidFace).face = int32_t(face);
        }
        for (const CValueChange& change : changes)
            if (auto& channel = m_channels[change.channel]) channel->Inherit(change);
        for (const CValueChange& change : changes)
            if (auto& channel = m_channels[change.channel]) channel->Place(change);

        // Without changed values the staying corners have nothing to record, which saves the walk
        // through their list.
        if (!changes.empty()) RecordStayingCorners(kept);
        for (const uint32_t corner : m_moving) {
            RecordCorner(corner, CTrackInfo::kFirstCorner + corner % 3);
            MoveCorner(corner, kept);
        }
        for (CValuePlaces* channel : m_inOrder) channel->RecordValues(*m_records);
    }

    /// Puts the records in the terms of the order that it finds; null when stopped.
    CRef<CTrackContractions> Finish(CLevelOrder& order, const CRecordProgress& isCancelled) {
        // FindOrder still reads the old indices in the records, so they are replaced only once the
        // order is complete.
        const bool isDone = FindOrder(order, isCancelled) && Renumber(order, isCancelled);
        return isDone ? m_records : CRef<CTrackContractions>();
    }

private:
    // These are false when stopped.
    bool FindOrder(CLevelOrder& order, const CRecordProgress& isCancelled) {
        const int count = m_records->GetContractionNumber();
        for (const auto& channel : m_channels) order.addedValues.push_back(channel ? channel->CountAdded() : 0);
        order.points.assign(m_points.size(), kNone);
        order.faces.assign(m_isGone.size(), kNone);
        uint32_t nextPoint = 0;
        const auto placePoint = [&](uint32_t point) {
            if (order.points[point] != kNone) return false;
            order.points[point] = nextPoint++;
            return true;
        };
        // Remaining faces are numbered as they come in the mesh, and a point counts only at the
        // first face that has it. Two triangles with a common edge give faces 0 and 1 and points 0
        // to 3.
        for (uint32_t f = 0; f < m_isGone.size(); ++f) {
            if (m_isGone[f]) continue;
            order.faces[f] = uint32_t(order.minFaces++);
            const std::span<const int> corners = m_mesh.faces->GetCorners(f);
            for (uint32_t i = 0; i < corners.size(); ++i)
                order.minPoints += placePoint(corners.size() == 3 ? m_corners[f * 3 + i] : uint32_t(corners[i]));
        }
        uint32_t nextFace = uint32_t(order.minFaces);
        std::vector<CTrackInvalidFace*> gone;
        // Going backwards gives the highest indices to what is removed first. If 10 faces remain
        // and the last contraction removes A and then B, B gets 10 and A gets 11, so playing the
        // records always takes faces off the end.
        for (int i = count; i-- > 0;) {
            if (i % kBetweenQuestions == 1 && isCancelled(std::lerp(kOrdered, kRecorded, double(i) / count)))
                return false;
            // The merged point is numbered before the faces are looked at, so it does not enter
            // their counts.
            placePoint(uint32_t(m_records->GetContraction(i).removed));
            gone.clear();
            m_records->ForEachRecord(i, [&](CTrackInfo& record) {
                if (record.GetKind() == CTrackInfo::InvalidFace)
                    gone.push_back(static_cast<CTrackInvalidFace*>(&record));
            });
            for (auto record = gone.rbegin(); record != gone.rend(); ++record) {
                const uint32_t face = uint32_t((*record)->face);
                order.faces[face] = nextFace++;
                unsigned points = 0;
                // Points that are new here lose their last face with this one without being
                // merged. Their number becomes the code of the record.
                for (uint32_t corner = face * 3; corner < face * 3 + 3; ++corner)
                    points += placePoint(m_corners[corner]);
                (*record)->SetCode(points);
            }
        }
        return true;
    }

    bool Renumber(const CLevelOrder& order, const CRecordProgress& isCancelled) {
        const int count = m_records->GetContractionNumber();
        for (int i = 0; i < count; ++i) {
            if (i % kBetweenQuestions == 1 && isCancelled(std::lerp(kOrdered, 1, double(i) / count))) return false;
            CTrackEdgeContraction& edge = m_records->GetContraction(i);
            edge.removed = int32_t(order.points[size_t(edge.removed)]);
            edge.kept = int32_t(order.points[size_t(edge.kept)]);
            m_records->ForEachRecord(i, [&](CTrackInfo& record) {
                // Records of channel corners and values hold places in the value lists, which keep
                // their order.
                if (record.GetKind() != CTrackInfo::InvalidFace && record.GetKind() != CTrackInfo::Face) return;
                int32_t& face = static_cast<CTrackFace&>(record).face; // both kinds look the same
                face = int32_t(order.faces[size_t(face)]);
            });
        }
        return true;
    }

    // Puts the corner at the head of the point's list. It is not taken out of the list it was in,
    // which belongs to a removed point and is not walked again.
    void MoveCorner(uint32_t corner, uint32_t point) {
        m_corners[corner] = point;
        m_links[corner] = std::exchange(m_first[point], corner);
    }

    // The channel records are given no face index, so they must directly follow the record of
    // their face.
    void RecordCorner(uint32_t corner, unsigned code) {
        m_records->Add<CTrackFace>(CTrackInfo::Face, code).face = int32_t(corner / 3);
        for (CValuePlaces* channel : m_inOrder) channel->RecordCorner(corner, *m_records);
    }

    /// Those at the kept point whose values have changed; takes the faces that are gone out of its list on the way.
    void RecordStayingCorners(uint32_t kept) {
        // The pointer leads to the entry that names the corner, be it the head or a link, so the
        // first corner can be cut out like the others.
        for (uint32_t* link = &m_first[kept]; *link != kNone;) {
            const uint32_t corner = *link;
            if (m_isGone[corner / 3]) {
                *link = m_links[corner];
                continue;
            }
            if (std::ranges::any_of(m_inOrder, [&](const CValuePlaces* of) { return of->HasChanged(corner); }))
                RecordCorner(corner, CTrackInfo::kNoCorner);
            link = &m_links[corner];
        }
    }

    const CMeshParts& m_mesh;
    const CWorkMesh& m_work;
    const CRef<CTrackContractions> m_records;
    CLargeArray<C3DTPoint<float>> m_points;
    std::vector<bool> m_isGone;                          ///< of each face
    CLargeArray<uint32_t> m_corners;                     ///< three for each triangle
    CLargeArray<uint32_t> m_links;                       ///< for each corner, the next one at the same point
    CLargeArray<uint32_t> m_first;                       ///< corner at each point
    std::vector<std::optional<CValuePlaces>> m_channels; ///< as in the working mesh
    std::vector<CValuePlaces*> m_inOrder;                ///< of their records
    std::vector<uint32_t> m_moving;
};

}

CRef<CTrackContractions> RecordContractions(const CMeshParts& mesh, const CWorkMesh& work, CContractionLog& log,
                                            const CContractionLog::CLevel& level, ERecordUse use,
                                            const CRecordProgress& isCancelled, CLevelOrder& order) {
    log.Sort();
    CRecorder recorder(mesh, work, use);
    size_t count = 0;
    bool isStopped = false;
    log.ForEach(level, [&](const CContraction& contraction, std::span<const CValueChange> changes) {
        // The callback cannot end the loop, so after a stop the flag lets the remaining
        // contractions pass without work or further questions.
        isStopped = isStopped || (++count % kBetweenQuestions == 0 &&
                                  isCancelled(kRecorded * double(count) / double(level.contractions)));
        if (!isStopped) recorder.Record(contraction, changes);
    });
    return isStopped ? CRef<CTrackContractions>() : recorder.Finish(order, isCancelled);
}
