#pragma once

#include "zortools/foundation/containers/InstanciatedObject.h"
#include "zortools/foundation/containers/LargeArray.h"

#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>
#include <vector>

// The records of a recorded reduction, as they are stored: little-endian, one after the other. Each begins with its
// kind in the upper and a code in the lower half of a byte. A record that changes something holds the other value,
// which is exchanged with the one in the mesh whenever the contraction is done or undone.

struct CTrackInfo {
    enum EKind : uint8_t {
        EdgeContraction = 1,
        UVContraction,
        NormalContraction,
        InvalidFace,
        Face,
        ChannelFace,
        NormalFace
    };
    /// Codes 2, 3 and 4 of the face records are corners 0, 1 and 2; a face of code 1 keeps its points.
    static constexpr unsigned kNoCorner = 1, kFirstCorner = 2;

    uint8_t header;

    EKind GetKind() const { return EKind(header >> 4); }
    unsigned GetCode() const { return header & 15; }
    void SetCode(unsigned code) { header = uint8_t((header & 0xF0) | (code & 15)); }
};

struct CTrackEdgeContraction : CTrackInfo { ///< its code means nothing
    float x, y, z;                          ///< of the kept point
    int32_t removed, kept;
};
struct CTrackUVContraction : CTrackInfo { ///< a texture coordinate changes
    float u, v, w;
    int32_t index;
    uint8_t channel;
};
struct CTrackNormalContraction : CTrackInfo {
    float x, y, z;
    int32_t index;
};
struct CTrackInvalidFace : CTrackInfo { ///< a face goes; the code tells how many points go with it
    int32_t face;
};
struct CTrackFace : CTrackInfo { ///< a corner moves from the removed to the kept point
    int32_t face;
};
struct CTrackChannelFace : CTrackInfo { ///< a corner of the face named last uses another texture coordinate
    int32_t index;
    uint8_t channel;
};
struct CTrackNormalFace : CTrackInfo {
    int32_t index;
};

/// The channel numbers of texture coordinates count the texture channels; those of colours start here. A colour takes
/// the place of `u` as four bytes. Records of colours are never stored.
constexpr uint8_t kFirstColourChannel = 0x80;

/// Contractions in the order in which they are done.
class CTrackContractions : public CInstanciatedObject {
public:
    /// Appends a record of a kind, with its other fields 0.
    template <class Record> Record& Add(CTrackInfo::EKind kind, unsigned code = 0);

    /// Takes over a stored stream; false, and nothing is left, unless it consists of whole records of known kinds and
    /// begins with a contraction.
    bool SetData(std::span<const std::byte> stream);
    std::span<const std::byte> GetData() const { return m_stream; }

    CRef<CTrackContractions> Copy() const;
    /// Takes out records that are no contractions.
    void RemoveIf(const std::function<bool(const CTrackInfo&)>& isUnwanted);

    /// Ties the last contraction to the one before, so that no level lies between them. Ties are not stored.
    void TieLast();
    bool IsTied(int contraction) const {
        return size_t(contraction) < m_isTied.size() && m_isTied[size_t(contraction)];
    }

    int GetContractionNumber() const { return int(m_contractions.size()); }
    CTrackEdgeContraction& GetContraction(int i) { return At<CTrackEdgeContraction>(m_contractions[size_t(i)]); }
    /// Calls visit(record) for the other records of a contraction, in order.
    template <class Visitor> void ForEachRecord(int contraction, Visitor visit);

private:
    static size_t GetSize(CTrackInfo::EKind kind);
    template <class Record> Record& At(uint64_t offset) { return *reinterpret_cast<Record*>(m_stream.data() + offset); }

    CLargeArray<std::byte> m_stream;
    CLargeArray<uint64_t> m_contractions; ///< their places in the stream
    std::vector<bool> m_isTied;           ///< up to the last one that is
};

static_assert(sizeof(CTrackEdgeContraction) == 24 && sizeof(CTrackUVContraction) == 24);
static_assert(sizeof(CTrackNormalContraction) == 20 && sizeof(CTrackInvalidFace) == 8 && sizeof(CTrackFace) == 8);
static_assert(sizeof(CTrackChannelFace) == 12 && sizeof(CTrackNormalFace) == 8);

/// 0 for an unknown kind.
inline size_t CTrackContractions::GetSize(CTrackInfo::EKind kind) {
    constexpr uint8_t kSizes[16] = {0,
                                    sizeof(CTrackEdgeContraction),
                                    sizeof(CTrackUVContraction),
                                    sizeof(CTrackNormalContraction),
                                    sizeof(CTrackInvalidFace),
                                    sizeof(CTrackFace),
                                    sizeof(CTrackChannelFace),
                                    sizeof(CTrackNormalFace)};
    return kSizes[kind];
}

template <class Record> Record& CTrackContractions::Add(CTrackInfo::EKind kind, unsigned code) {
    const size_t offset = m_stream.size();
    if (kind == CTrackInfo::EdgeContraction) m_contractions.push_back(offset);
    m_stream.resize(offset + sizeof(Record), std::byte(0));
    Record& record = At<Record>(offset);
    record.header = uint8_t(kind << 4 | code);
    return record;
}

template <class Visitor> void CTrackContractions::ForEachRecord(int contraction, Visitor visit) {
    const size_t next = size_t(contraction) + 1;
    const uint64_t end = next < m_contractions.size() ? m_contractions[next] : m_stream.size();
    for (uint64_t at = m_contractions[size_t(contraction)] + sizeof(CTrackEdgeContraction); at < end;) {
        CTrackInfo& record = At<CTrackInfo>(at);
        at += GetSize(record.GetKind());
        visit(record);
    }
}
