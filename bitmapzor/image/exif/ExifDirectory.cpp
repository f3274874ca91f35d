/*
 * Finds the Exif header in a segment, checks the TIFF header behind it and hands entries of the
 * directories to a visitor. Linked sub-directories are walked at once by recursion, while
 * following directories are queued and walked later, marked as belonging to the thumbnail. The
 * walk shares one set of visited positions and one budget of bytes, which keep loops and
 * overlapping data from prolonging it. Values are passed as views into the segment, in its own
 * byte order.
 */
#include "bitmapzor/image/exif/ExifDirectory.h"

#include "platform/core/ByteReader.h"

#include <set>
#include <vector>

namespace {

constexpr size_t kEntrySize = 12;
constexpr size_t kUnitSizes[] = {0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8}; // by `ExifType`
constexpr int kDeepestLink = 14;

class CDirectoryWalk {
public:
    CDirectoryWalk(std::span<const std::byte> tiff, std::endian order,
                   const std::function<void(const ExifEntry&)>& visit)
        : m_tiff(tiff), m_order(order), m_visit(visit), m_budget(4 * tiff.size()) {}

    void Run(uint32_t first) {
        ReadDirectory(first, 0, false);
        // Counts by index because ReadDirectory may append to the vector and so invalidate
        // iterators.
        for (size_t i = 0; i < m_following.size(); i++) ReadDirectory(m_following[i], 0, true);
    }

private:
    /// Entries and values may overlap, so that few bytes could otherwise be read many times.
    bool Spend(uint64_t bytes) { return bytes <= m_budget && (m_budget -= bytes, true); }

    void NoteFollowing(uint64_t linkPosition) {
        CByteReader in(m_tiff, m_order);
        in.Seek(linkPosition);
        if (const uint32_t next = in.U32()) m_following.push_back(next);
    }

    void ReadDirectory(uint32_t position, int depth, bool ofThumbnail) {
        // A directory that links back to itself or to an earlier one ends here.
        if (!m_seen.insert(position).second) return;
        CByteReader in(m_tiff, m_order);
        in.Seek(position);
        const unsigned entries = in.U16();
        for (unsigned i = 0; i < entries && in.BytesLeft() >= kEntrySize && Spend(kEntrySize); i++) {
            const auto tag = in.Read<ExifTag>();
            const auto type = in.Read<ExifType>();
            const uint32_t count = in.U32();
            const size_t field = in.Position();
            const uint32_t offset = in.U32();
            // Also keeps the index into kUnitSizes, which ends at Double, within bounds.
            if (type > ExifType::Double) return;

            const uint64_t size = uint64_t(count) * kUnitSizes[size_t(type)];
            // Values of up to 4 bytes sit in the field itself: two of 2 bytes do, while three take
            // 6 bytes and lie at the offset.
            const uint64_t start = size <= 4 ? field : offset;
            // Skips this entry alone. The 64-bit sums cannot wrap, even for the largest count.
            if (start + size > m_tiff.size()) continue;
            if (tag == ExifTag::ExifOffset || tag == ExifTag::InteroperabilityOffset) {
                if (offset >= m_tiff.size() || depth == kDeepestLink) return;
                // The link lies behind the entries: for position 8 and 10 entries, at 8 + 2 + 120
                // = 130.
                NoteFollowing(uint64_t(position) + 2 + entries * kEntrySize);
                ReadDirectory(offset, depth + 1, ofThumbnail);
            } else if (Spend(size)) {
                m_visit({tag, type, count, m_tiff.subspan(start, size), m_order, ofThumbnail});
            }
        }
    }

    std::span<const std::byte> m_tiff;
    std::endian m_order;
    const std::function<void(const ExifEntry&)>& m_visit;
    uint64_t m_budget;
    std::set<uint32_t> m_seen;
    std::vector<uint32_t> m_following;
};

}

bool VisitExifEntries(std::span<const std::byte> segment, const std::function<void(const ExifEntry&)>& visit) {
    // The length is given because the zero bytes would otherwise end the text early.
    constexpr std::string_view kHeader("Exif\0\0", 6);
    const std::string_view text = CByteReader(segment).Text(segment.size());
    const size_t header = text.find(kHeader);
    if (header == text.npos) return false;

    // Offsets count from the byte-order mark, so the span starts there.
    const auto tiff = segment.subspan(header + kHeader.size());
    const std::string_view mark = text.substr(header + kHeader.size(), 2);
    if (tiff.size() < 16 || (mark != "II" && mark != "MM")) return false;
    const std::endian order = mark == "II" ? std::endian::little : std::endian::big;
    CByteReader in(tiff.subspan(mark.size()), order);
    const uint16_t magic = in.U16();
    const uint32_t first = in.U32();
    // Reading 42 in the announced order confirms that order.
    if (magic != 42 || first >= tiff.size()) return false;
    CDirectoryWalk(tiff, order, visit).Run(first);
    return true;
}
