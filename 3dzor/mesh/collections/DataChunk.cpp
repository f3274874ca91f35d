/*
 * Keeps parallel arrays of extra data, one element per point or face, in step with the list that
 * owns them. Every operation that resizes or reorders goes through all the blocks, so that each
 * array is as long as m_dataSize and one index fits them all. Ids are unique within a set, which
 * adding, appending and loading each see to. Operations that carry blocks over to another set look
 * at kLayout: a block without it is not created there. Store and Load must agree on the order of
 * the fields.
 */
#include "3dzor/mesh/collections/DataChunk.h"

#include "3dzor/mesh/collections/ElementKinds.h"

#include <algorithm>
#include <numeric>

namespace {

constexpr uint32_t kNoGrowthStep = 0xFFFFFFFF;

}

CElementArray* CDataChunk::Find(uint32_t id) const {
    const auto block = std::find_if(m_blocks.begin(), m_blocks.end(), [id](const CBlock& b) { return b.id == id; });
    return block != m_blocks.end() ? block->array.get() : nullptr;
}

uint32_t CDataChunk::AddDataChunk(uint32_t id, CElementMethods* methods, uint32_t flags) {
    auto array = std::make_unique<CElementArray>(methods);
    // The new array gets its full size before the old block goes, so a failed allocation leaves
    // the old one in place.
    array->SetSize(int(m_dataSize));
    RemoveDataChunk(id);
    m_blocks.push_back({id, flags, std::move(array)});
    return GetChunksNbr();
}

void CDataChunk::SaveIndices(uint32_t id) {
    AddDataChunk(id, new COriginalIndexMethods, kLayout);
    const auto indices = Find(id)->Elements<uint32_t>();
    // The numbers travel with their elements through Reorder, so GetSavedIndex(id, i) then tells
    // where element i stood. Elements created later hold 0xFFFFFFFF, the same answer as for a
    // missing block.
    std::iota(indices.begin(), indices.end(), 0u);
}

uint32_t CDataChunk::GetSavedIndex(uint32_t id, uint32_t i) const {
    const void* index = GetData(id, i);
    return index ? *static_cast<const uint32_t*>(index) : 0xFFFFFFFF;
}

std::unique_ptr<CElementArray> CDataChunk::DetachDataChunk(uint32_t id) {
    std::unique_ptr<CElementArray> array;
    std::erase_if(m_blocks, [&](CBlock& block) {
        if (block.id != id) return false;
        array = std::move(block.array);
        return true;
    });
    return array;
}

size_t CDataChunk::GetSizeOfDataChunk(uint32_t id) const {
    const CElementArray* array = Find(id);
    return array ? array->GetSizeOfElement() : 0;
}

void* CDataChunk::GetData(uint32_t id, uint32_t i) {
    CElementArray* array = Find(id);
    return array && i < m_dataSize ? array->ElementAt(int(i)) : nullptr;
}

void CDataChunk::SetDataSize(uint32_t size) {
    m_dataSize = size;
    for (CBlock& block : m_blocks) block.array->SetSize(int(size));
}

void CDataChunk::PreAllocate(int size) {
    m_dataSize = 0;
    for (CBlock& block : m_blocks) block.array->PreAllocate(size);
}

void CDataChunk::FreeExtra() {
    for (CBlock& block : m_blocks) block.array->FreeExtra();
}

void CDataChunk::InitDataChunks(const CDataChunk& other, uint32_t size) {
    // Given itself, the set must not delete the blocks it is about to read; it only changes size.
    if (&other != this) {
        DeleteAll();
        for (const CBlock& block : other.m_blocks)
            if (block.flags & kLayout) m_blocks.push_back({block.id, block.flags, block.array->Duplicate(false)});
    }
    SetDataSize(size);
}

void CDataChunk::AppendDataChunks(const CDataChunk& other, bool layoutOnly) {
    for (const CBlock& block : other.m_blocks) {
        // Blocks already here keep their data, so appending a set to itself adds nothing.
        if (!(block.flags & kLayout) || HasDataChunk(block.id)) continue;
        m_blocks.push_back({block.id, block.flags, block.array->Duplicate(!layoutOnly)});
        // The other set may have another size: 10 elements appended to a set of 12 leave the last
        // two new.
        m_blocks.back().array->SetSize(int(m_dataSize));
    }
}

uint32_t CDataChunk::CopyData(const CDataChunk& other) {
    if (&other == this) return GetChunksNbr();
    SetDataSize(other.m_dataSize);
    // Blocks that the other set lacks go first; those in both are then overwritten, and missing
    // ones are added only if they are layout blocks. The result can therefore have fewer blocks
    // than the other set.
    std::erase_if(m_blocks, [&](const CBlock& block) { return !other.HasDataChunk(block.id); });
    for (const CBlock& block : other.m_blocks) {
        if (CElementArray* array = Find(block.id))
            array->Copy(*block.array);
        else if (block.flags & kLayout)
            m_blocks.push_back({block.id, block.flags, block.array->Duplicate(true)});
    }
    return GetChunksNbr();
}

uint32_t CDataChunk::CopyData(uint32_t to, uint32_t from, const CDataChunk& other) {
    if (to >= m_dataSize || from >= other.m_dataSize) return 0;
    uint32_t copied = 0;
    for (const CBlock& block : other.m_blocks) {
        CElementArray* array = Find(block.id);
        if (array && array->Copy(int(to), int(from), *block.array)) copied++;
    }
    return copied;
}

bool CDataChunk::Reorder(const uint32_t* order, uint32_t count, bool inverse) {
    bool done = true;
    // &= does not stop at a failure, so the remaining blocks are still reordered.
    for (CBlock& block : m_blocks) done &= block.array->Reorder(order, count, inverse);
    return done;
}

void CDataChunk::Store(CArchiveEx& ar, const CDataChunk* more) const {
    // One size is written for both sets and Load checks every block against it, so `more` must
    // have the same size. It must not share an id with this set either, as Load rejects
    // duplicates.
    ar << GetChunksNbr() + (more ? more->GetChunksNbr() : 0) << m_dataSize << kNoGrowthStep;
    const auto storeBlocks = [&ar](const CDataChunk& chunk) {
        for (const CBlock& block : chunk.m_blocks) {
            ar << block.id << block.flags << uint32_t(0); // the array has no class of its own
            block.array->Serialize(ar);
        }
    };
    if (more) storeBlocks(*more);
    storeBlocks(*this);
}

void CDataChunk::Load(CArchiveEx& ar) {
    // Everything is read into a separate set first, so an exception leaves this one as it was.
    CDataChunk loaded;
    uint32_t blocks, growthStep;
    ar >> blocks >> loaded.m_dataSize >> growthStep;
    // Each block starts with three 32-bit words, 12 bytes, which bounds how many there can be.
    ar.CheckCount(blocks, 12);
    for (uint32_t i = 0; i < blocks; i++) {
        uint32_t id, flags, hasClass;
        ar >> id >> flags >> hasClass;
        if (hasClass) ar.ReadClass(RUNTIME_CLASS(CElementArray)); // its contents are those of any array
        auto array = std::make_unique<CElementArray>();
        array->Serialize(ar);
        if (uint32_t(array->GetSize()) != loaded.m_dataSize || loaded.HasDataChunk(id))
            throw CArchiveException(CArchiveException::badIndex);
        // Only the low eight flag bits are kept, kLayout and kMain among them: 0x101 becomes 0x01.
        loaded.m_blocks.push_back({id, flags & 0xFF, std::move(array)});
    }
    *this = std::move(loaded);
}
