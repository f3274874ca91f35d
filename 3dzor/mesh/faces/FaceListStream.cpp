// How face lists are stored.

#include "3dzor/mesh/collections/ElementKinds.h"
#include "3dzor/mesh/faces/FaceList.h"
#include "platform/core/Numbers.h"

namespace {

constexpr uint32_t kRecordBlock = "FCPR"_4cc;

// A face takes two 16-bit counts and 4 bytes per corner: 16 bytes for a triangle, 20 for a quad.
constexpr size_t GetStoredSize(std::span<const int> corners) { return 4 + 4 * corners.size(); }

// Reads what StoreCorners writes after the face count and flags, which Serialize has read by then.
// Values stored twice must agree; a mismatch throws.
CFaceCorners LoadCorners(CArchiveEx& ar, uint32_t faces) {
    const auto check = [](bool good) {
        if (!good) throw CArchiveException(CArchiveException::badIndex);
    };
    CFaceCorners result;
    uint32_t stored;
    ar >> stored;
    check(stored == faces && faces <= uint32_t(INT_MAX));
    if (faces == 0) return result;

    uint64_t bytes, capacity;
    ar >> bytes >> capacity;
    // Each face takes at least 4 bytes. This also keeps the subtraction in the SetSize call from
    // going below zero.
    check(bytes == capacity && bytes / 4 >= faces);
    ar.CheckCount(bytes);
    // bytes / 4 is corners plus faces. A triangle and a quad take 36 bytes, so (9 - 1) / 2 gives 4
    // for an average of 3.5.
    result.SetSize(faces, (bytes / 4 - 1) / faces); // the average, rounded up
    uint64_t left = bytes;
    for (uint32_t i = 0; i < faces; i++) {
        uint16_t count, room;
        ar >> count >> room;
        // Tested before the subtraction below, since left is unsigned and would wrap.
        check(count == room && left >= 4 + 4 * uint64_t(count));
        left -= 4 + 4 * uint64_t(count);
        const std::span<int> corners = result.SetCornerCount(i, count);
        for (int& corner : corners) {
            ar >> corner;
            if (corner == CFaceCorners::kNoCorner) corner = -1;
        }
    }
    check(left == 0);

    uint32_t offsets, split, growBy;
    ar >> offsets >> split >> growBy;
    check(offsets == faces && split <= faces);
    uint64_t expected = 0;
    // The offsets add nothing to the result, but must be read to reach the data behind them. Each
    // has to equal the sizes summed so far: 0 and 16 for a triangle and a quad.
    for (uint32_t i = 0; i < faces; i++) {
        uint64_t offset = 0;
        if (i < split) {
            uint32_t low;
            ar >> low;
            offset = low;
        } else {
            ar >> offset;
        }
        check(offset == expected);
        expected += GetStoredSize(result[i]);
    }
    return result;
}

}

void CFaceList::Serialize(CArchiveEx& ar) {
    const uint32_t stride = m_withMaterials ? 2 : 1; // flags, then the material's id
    if (ar.IsStoring()) {
        const uint32_t faces = uint32_t(GetSize());
        StoreCorners(ar);

        CDataChunk records;
        records.SetDataSize(faces);
        CElementMethods* methods =
            m_withMaterials ? static_cast<CElementMethods*>(new C3DFacePropertyMethods) : new CFacePropertyMethods;
        records.AddDataChunk(kRecordBlock, methods, CDataChunk::kLayout | CDataChunk::kMain);
        uint32_t* record = static_cast<uint32_t*>(records.GetData(kRecordBlock, 0));
        for (uint32_t i = 0; i < faces; i++, record += stride) {
            record[0] = m_flagsOfFaces[i];
            if (m_withMaterials) record[1] = m_materials[i];
        }
        // Flags and materials go out together with the faces' other data; loading takes their
        // block out again by its tag.
        m_data.Store(ar, &records);
        return;
    }

    RemoveAll();
    uint32_t faces, flags;
    ar >> faces >> flags;
    // Corners and data are read into locals first, so a throw leaves the members as RemoveAll left
    // them.
    CFaceCorners corners = LoadCorners(ar, faces);
    CDataChunk data;
    data.Load(ar);
    const auto records = data.DetachDataChunk(kRecordBlock);
    if (!records || data.GetDataSize() != faces || records->GetSizeOfElement() % 4 != 0)
        throw CArchiveException(CArchiveException::badIndex);

    m_corners = std::move(corners);
    m_data = std::move(data);
    m_flags = flags & FACELIST_KEPT;
    // Must precede the loop, which writes the flags and materials by index.
    ResizeFlat(faces);
    const size_t words = records->GetSizeOfElement() / 4;
    const uint32_t* record = static_cast<const uint32_t*>(records->ElementAt(0));
    // The stored element size sets the step, not this list's stride: further words are skipped,
    // and materials that the archive lacks stay as ResizeFlat left them.
    for (uint32_t i = 0; i < faces; i++, record += words) {
        m_flagsOfFaces[i] = record[0];
        if (m_withMaterials && words > 1) m_materials[i] = record[1];
    }
}

void CFaceList::StoreCorners(CArchiveEx& ar) const {
    const uint32_t faces = uint32_t(GetSize());
    uint64_t bytes = 0, split = 0; // faces before the split start below 4 GB
    // Measures before writing, so a face with too many corners throws before this list has put
    // anything into the archive.
    for (uint32_t i = 0; i < faces; i++) {
        if (m_corners[i].size() > 0xFFFF) throw CArchiveException(CArchiveException::badIndex); // no place for more
        // Offsets only grow, so one index parts them: a start of 0xFFFFFFFC still fits 32 bits,
        // 0x100000000 and those after it take 64.
        if (bytes <= 0xFFFFFFFF) split = i + 1;
        bytes += GetStoredSize(m_corners[i]);
    }

    ar << faces << (m_flags & FACELIST_KEPT) << faces;
    if (faces == 0) return;
    ar << bytes << bytes;
    for (uint32_t i = 0; i < faces; i++) {
        const std::span<const int> corners = m_corners[i];
        ar << uint16_t(corners.size()) << uint16_t(corners.size());
        for (int corner : corners) ar << corner;
    }

    ar << faces << uint32_t(split) << uint32_t(0); // no fixed growth
    uint64_t offset = 0;
    for (uint32_t i = 0; i < faces; i++) {
        if (i < split)
            ar << uint32_t(offset);
        else
            ar << offset;
        offset += GetStoredSize(m_corners[i]);
    }
}
