/*
 * Replays the logged contractions on a copy of the mesh's corners, points and channel values, and
 * writes down each change as a track record. The records first carry the old indices, because the
 * new order is known only when all contractions have been seen. Finish then numbers what is left,
 * goes back through the contractions to number what they removed, and translates the records. So
 * Record must run for the contractions in their order, and Finish once after the last of them.
 */
#include "engine/reduction/ContractionRecorder.h"

#include <algorithm>
#include <bit>
#include <numeric>

namespace {

constexpr uint32_t kNone = ~0u;

/// Goes through the contractions once more, now with all that they change in the lists.
class CRecorder {
public:
    // m_corners, m_links and m_first take their sizes from members declared before them, so the
    // order of the declarations below matters.
    CRecorder(const CMeshParts& mesh, const CWorkMesh& work)
        : m_mesh(mesh), m_work(work), m_records(new CTrackContractions), m_points(work.points.size()),
          m_isGone(size_t(mesh.faces->GetSize())), m_corners(m_isGone.size() * 3, kNone), m_links(m_corners.size()),
          m_first(m_points.size(), kNone) {
        // The mesh must have at least as many points as the work mesh, with the same indices.
        std::copy_n(std::as_const(*mesh.points).GetPoints().begin(), m_points.size(), m_points.begin());
        for (uint32_t f = 0; f < m_isGone.size(); ++f) {
            const std::span<const int> corners = std::as_const(*mesh.faces).GetCorners(f);
            // Only triangles are tracked. The corners of other faces stay kNone and are in no
            // list, so no contraction touches them.
            for (uint32_t i = 0; i < 3 && corners.size() == 3; ++i) MoveCorner(f * 3 + i, uint32_t(corners[i]));
        }
        int textures = 0, colours = 0;
        for (const CWorkChannel& channel : work.channels) {
            const bool isColour = channel.kind == CWorkChannel::Colour,
                       isTexture = channel.kind == CWorkChannel::Texture;
            // One state for each work channel, in the same order, so that the channel index of a
            // value change fits both lists. Colours and textures are counted separately, and
            // colour numbers start at kFirstColourChannel.
            m_channels.push_back({uint8_t(isColour    ? kFirstColourChannel + colours++
                                          : isTexture ? textures++
                                                      : 0),
                                  {},
                                  {}});
            CState& state = m_channels.back();
            // A value that is its own heir is still in use; Record points a replaced one to its
            // successor.
            state.heirs.resize(channel.values.size());
            std::iota(state.heirs.begin(), state.heirs.end(), 0);
            state.values =
                GetChannelValues(*mesh.channels->GetChannelByID(channel.id, channel.GetType()), channel.sources);
        }
    }

    void Record(const CContraction& contraction, std::span<const CValueChange> changes) {
        const uint32_t removed = contraction.removed, kept = contraction.kept;
        if (removed == kept) return; // this point goes with its last face
        if (contraction.moved) m_points[kept] = m_work.ToModel(contraction.x, contraction.y, contraction.z);
        auto& edge = m_records->Add<CTrackEdgeContraction>(CTrackInfo::EdgeContraction, contraction.follows);
        // The kept point's position is written even if it has not moved, from the copy that holds
        // all earlier moves.
        edge.x = m_points[kept].x, edge.y = m_points[kept].y, edge.z = m_points[kept].z;
        edge.removed = int32_t(removed), edge.kept = int32_t(kept);

        m_moving.clear();
        // Corners to be moved are only collected here, since MoveCorner overwrites the very link
        // by which this walk goes on.
        for (uint32_t corner = m_first[removed]; corner != kNone; corner = m_links[corner]) {
            const uint32_t face = corner / 3, *const corners = &m_corners[face * 3];
            // Faces that are gone stay in the lists of their points and are passed over here.
            if (m_isGone[face]) continue;
            if (std::find(corners, corners + 3, kept) == corners + 3) {
                m_moving.push_back(corner);
                continue;
            }
            // A face with both points of the edge collapses. Its corners keep the points it had at
            // this moment, which Finish needs.
            m_isGone[face] = true;
            m_records->Add<CTrackInvalidFace>(CTrackInfo::InvalidFace).face = int32_t(face);
        }
        for (const uint32_t corner : m_moving) {
            m_records->Add<CTrackFace>(CTrackInfo::Face, CTrackInfo::kFirstCorner + corner % 3).face =
                int32_t(corner / 3);
            // Must come before the heirs change below: once `from` has an heir, the search for a
            // corner's present value would run past it and find no match.
            for (const CValueChange& change : changes) RecordCornerValue(corner, change);
            MoveCorner(corner, kept);
        }
        for (const CValueChange& change : changes) {
            m_channels[change.channel].heirs[change.from] = change.to;
            RecordValue(change);
        }
    }

    /// Finds the order of everything and puts the records in its terms.
    CRef<CTrackContractions> Finish(CLevelOrder& order) {
        order.points.assign(m_points.size(), kNone);
        order.faces.assign(m_isGone.size(), kNone);
        uint32_t nextPoint = 0;
        // Gives a point the next free number, and tells whether it was without one.
        const auto placePoint = [&](uint32_t point) {
            if (order.points[point] != kNone) return false;
            order.points[point] = nextPoint++;
            return true;
        };
        for (uint32_t f = 0; f < m_isGone.size(); ++f) {
            if (m_isGone[f]) continue;
            order.faces[f] = uint32_t(order.minFaces++);
            const std::span<const int> corners = std::as_const(*m_mesh.faces).GetCorners(f);
            // Faces that are no triangles have no entries in m_corners, so their points come from
            // the mesh itself.
            for (uint32_t i = 0; i < corners.size(); ++i)
                order.minPoints += placePoint(corners.size() == 3 ? m_corners[f * 3 + i] : uint32_t(corners[i]));
        }
        uint32_t nextFace = uint32_t(order.minFaces);
        std::vector<CTrackInvalidFace*> gone;
        // Going backwards lets every level use the first numbers without gaps. If contraction 0
        // removes faces 3 and 7 of ten, and contraction 1 removes face 5, the seven others get 0
        // to 6, face 5 gets 7, face 7 gets 8 and face 3 gets 9.
        for (int i = m_records->GetContractionNumber(); i-- > 0;) {
            placePoint(uint32_t(m_records->GetContraction(i).removed));
            gone.clear();
            m_records->ForEachRecord(i, [&](CTrackInfo& record) {
                if (record.GetKind() == CTrackInfo::InvalidFace)
                    gone.push_back(static_cast<CTrackInvalidFace*>(&record));
            });
            for (auto record = gone.rbegin(); record != gone.rend(); ++record) {
                const uint32_t face = uint32_t((*record)->face);
                order.faces[face] = nextFace++;
                // Counts the points that first get a number with this face. The removed point has
                // one already, so the code is 0, 1 or 2.
                unsigned points = 0;
                for (uint32_t corner = face * 3; corner < face * 3 + 3; ++corner)
                    points += placePoint(m_corners[corner]);
                (*record)->SetCode(points);
            }
        }
        // Translation waits for this second pass because a record may name points or faces that
        // were still without a number in the first. Value indices stay as they are.
        for (int i = 0; i < m_records->GetContractionNumber(); ++i) {
            CTrackEdgeContraction& edge = m_records->GetContraction(i);
            edge.removed = int32_t(order.points[size_t(edge.removed)]);
            edge.kept = int32_t(order.points[size_t(edge.kept)]);
            m_records->ForEachRecord(i, [&](CTrackInfo& record) {
                if (record.GetKind() != CTrackInfo::InvalidFace && record.GetKind() != CTrackInfo::Face) return;
                int32_t& face = static_cast<CTrackFace&>(record).face; // both kinds look the same
                face = int32_t(order.faces[size_t(face)]);
            });
        }
        return m_records;
    }

private:
    struct CState { ///< of a channel
        uint8_t number;
        CLargeArray<uint32_t> heirs;
        CLargeArray<CWorkChannel::CValue> values;
    };

    // Puts the corner at the head of the point's list. It does not take it out of its former list,
    // so that one must not be walked afterwards.
    void MoveCorner(uint32_t corner, uint32_t point) {
        m_corners[corner] = point;
        m_links[corner] = std::exchange(m_first[point], corner);
    }

    void RecordCornerValue(uint32_t corner, const CValueChange& change) {
        const CState& channel = m_channels[change.channel];
        // The work mesh knows only the first value of a corner. Following the heirs leads to the
        // present one: if 4 was replaced by 7 and 7 by 9, a corner that began with 4 now has 9.
        uint32_t value = m_work.channels[change.channel].corners[corner];
        while (value != kNone && channel.heirs[value] != value) value = channel.heirs[value];
        // With `from` equal to `to` only the value itself changes, which RecordValue handles; the
        // corner keeps its index.
        if (value != change.from || change.from == change.to) return;
        if (m_work.channels[change.channel].kind == CWorkChannel::Normal) {
            m_records->Add<CTrackNormalFace>(CTrackInfo::NormalFace, CTrackInfo::kFirstCorner + corner % 3).index =
                int32_t(change.to);
            return;
        }
        auto& record =
            m_records->Add<CTrackChannelFace>(CTrackInfo::ChannelFace, CTrackInfo::kFirstCorner + corner % 3);
        record.index = int32_t(change.to);
        record.channel = channel.number;
    }

    void RecordValue(const CValueChange& change) {
        CState& channel = m_channels[change.channel];
        const CWorkChannel::CValue& value = change.value;
        // Stores the new value in any case, but records it only if it differs from the one before.
        if (std::exchange(channel.values[change.to], value) == value) return;
        if (m_work.channels[change.channel].kind == CWorkChannel::Normal) {
            auto& record = m_records->Add<CTrackNormalContraction>(CTrackInfo::NormalContraction);
            record.x = value[0], record.y = value[1], record.z = value[2];
            record.index = int32_t(change.to);
            return;
        }
        auto& record = m_records->Add<CTrackUVContraction>(CTrackInfo::UVContraction);
        record.u = value[0], record.v = value[1], record.w = value[2];
        if (channel.number >= kFirstColourChannel) {
            // The packed colour travels as the bits of a float, so it must be read back as bits
            // and not as a number.
            record.u = std::bit_cast<float>(ToColour(value));
            record.v = record.w = 0;
        }
        record.index = int32_t(change.to);
        record.channel = channel.number;
    }

    // Both are references and must outlive the recorder.
    const CMeshParts& m_mesh;
    const CWorkMesh& m_work;
    const CRef<CTrackContractions> m_records;
    CLargeArray<C3DTPoint<float>> m_points;
    std::vector<bool> m_isGone;      ///< of each face
    CLargeArray<uint32_t> m_corners; ///< three for each triangle
    CLargeArray<uint32_t> m_links;   ///< for each corner, the next one at the same point
    CLargeArray<uint32_t> m_first;   ///< corner at each point
    std::vector<CState> m_channels;
    std::vector<uint32_t> m_moving;
};

}

CRef<CTrackContractions> RecordContractions(const CMeshParts& mesh, const CWorkMesh& work, CContractionLog& log,
                                            const CContractionLog::CLevel& level, CLevelOrder& order) {
    // FindLevel may have left steps unsorted that it could skip as a whole, but replaying needs
    // each of them in its final order.
    log.Sort();
    CRecorder recorder(mesh, work);
    log.ForEach(level, [&](const CContraction& contraction, std::span<const CValueChange> changes) {
        recorder.Record(contraction, changes);
    });
    return recorder.Finish(order);
}
