/*
 * Checks a stored stream of records once while noting where the contractions start; later copying
 * and thinning go by that check. m_contractions must hold the offsets of the contractions in
 * m_stream, so code that moves records rewrites it too.
 */
#include "engine/reduction/levels/TrackContractions.h"

#include <cstring>

bool CTrackContractions::SetData(std::span<const std::byte> stream) {
    m_stream.assign(stream.begin(), stream.end());
    m_contractions.clear();
    m_isTied.clear();
    for (size_t at = 0; at < m_stream.size();) {
        const CTrackInfo& record = At<CTrackInfo>(at);
        const size_t size = GetSize(record.GetKind());
        if (record.GetKind() == CTrackInfo::EdgeContraction) m_contractions.push_back(at);
        // The place of a contraction is noted before this test, so a stream that begins with
        // another record fails on an empty m_contractions.
        if (size == 0 || size > m_stream.size() - at || m_contractions.empty()) {
            m_stream.clear();
            m_contractions.clear();
            return false;
        }
        at += size;
    }
    return true;
}

CRef<CTrackContractions> CTrackContractions::Copy() const {
    CRef<CTrackContractions> copy(new CTrackContractions);
    copy->m_stream = m_stream;
    copy->m_contractions = m_contractions;
    copy->m_isTied = m_isTied;
    return copy;
}

void CTrackContractions::RemoveIf(const std::function<bool(const CTrackInfo&)>& isUnwanted) {
    size_t end = 0, contraction = 0;
    for (size_t at = 0, size; at < m_stream.size(); at += size) {
        const CTrackInfo& record = At<CTrackInfo>(at);
        size = GetSize(record.GetKind());
        if (record.GetKind() == CTrackInfo::EdgeContraction)
            m_contractions[contraction++] = end;
        else if (isUnwanted(record))
            continue;
        // With a gap of 8 bytes below it, a record of 24 overlaps its new place, which memcpy
        // would forbid.
        std::memmove(&m_stream[end], &m_stream[at], size);
        end += size;
    }
    m_stream.resize(end);
}

void CTrackContractions::TieLast() {
    m_isTied.resize(m_contractions.size());
    m_isTied.back() = true;
}
