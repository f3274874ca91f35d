/*
 * Copies a stream of records of varying size and notes where each edge contraction begins, or
 * refuses the stream as a whole.
 */
#include "engine/reduction/TrackContractions.h"

bool CTrackContractions::SetData(std::span<const std::byte> stream) {
    m_stream.assign(stream.begin(), stream.end());
    m_contractions.clear();
    for (size_t at = 0; at < m_stream.size();) {
        const CTrackInfo& record = At<CTrackInfo>(at);
        const size_t size = GetSize(record.GetKind());
        if (record.GetKind() == CTrackInfo::EdgeContraction) m_contractions.push_back(at);
        // The first record must be a contraction. A size of zero would keep the loop from ever
        // moving on.
        if (size == 0 || size > m_stream.size() - at || m_contractions.empty()) {
            m_stream.clear();
            m_contractions.clear();
            return false;
        }
        at += size;
    }
    return true;
}
