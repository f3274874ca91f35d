#pragma once

#include "zortools/foundation/containers/ElementArray.h"

#include <memory>
#include <vector>

/// Further data of a point or face list: blocks with one element for each point or face, found by a four-character id.
/// The owning list repeats here what it does to its own elements.
class CDataChunk {
public:
    /// Flags of a block.
    enum : uint32_t {
        kLayout = 0x1, // goes along when a list takes over another's layout or contents
        kMain = 0x2,   // stored with the property records of a face list
    };

    /// Adds a block, taking over the caller's reference to the methods; a block of that id starts over. Returns the
    /// number of blocks.
    uint32_t AddDataChunk(uint32_t id, CElementMethods* methods, uint32_t flags);
    /// Adds a layout block in which every element holds its present index, whatever happens to it later.
    void SaveIndices(uint32_t id);
    /// 0xFFFFFFFF when none was saved.
    uint32_t GetSavedIndex(uint32_t id, uint32_t i) const;
    bool RemoveDataChunk(uint32_t id) { return DetachDataChunk(id) != nullptr; }
    /// Takes a block out of the set; null when there is none.
    std::unique_ptr<CElementArray> DetachDataChunk(uint32_t id);
    bool HasDataChunk(uint32_t id) const { return Find(id) != nullptr; }
    uint32_t GetChunksNbr() const { return uint32_t(m_blocks.size()); }
    size_t GetSizeOfDataChunk(uint32_t id) const;

    /// Elements of every block.
    uint32_t GetDataSize() const { return m_dataSize; }
    /// Null when there is no such block or element.
    void* GetData(uint32_t id, uint32_t i);
    const void* GetData(uint32_t id, uint32_t i) const { return const_cast<CDataChunk*>(this)->GetData(id, i); }
    /// The whole block, null when there is none. Its size must stay.
    CElementArray* GetDataChunk(uint32_t id) const { return Find(id); }

    void SetDataSize(uint32_t size);
    /// Empties the blocks and takes storage for `size` elements in each.
    void PreAllocate(int size);
    void FreeExtra();
    /// Empties the blocks.
    void RemoveAll() { SetDataSize(0); }
    /// Removes the blocks.
    void DeleteAll() { *this = {}; }

    /// Takes over the other set's layout, with `size` new elements in each block.
    void InitDataChunks(const CDataChunk& other, uint32_t size);
    /// Adds the layout blocks that are missing here, with their data unless `layoutOnly`.
    void AppendDataChunks(const CDataChunk& other, bool layoutOnly);
    /// Becomes a copy of the other set; blocks that both have keep their element kind. Returns the number of blocks.
    uint32_t CopyData(const CDataChunk& other);
    /// Copies one element of each block that both sets have; returns how many.
    uint32_t CopyData(uint32_t to, uint32_t from, const CDataChunk& other);
    /// See CElementArray::Reorder.
    bool Reorder(const uint32_t* order, uint32_t count, bool inverse);

    /// Throws CArchiveException when the blocks don't fit together.
    void Load(CArchiveEx& ar);
    /// Stores the blocks, with those of another set of the same size.
    void Store(CArchiveEx& ar, const CDataChunk* more = nullptr) const;

private:
    struct CBlock {
        uint32_t id;
        uint32_t flags;
        std::unique_ptr<CElementArray> array;
    };
    CElementArray* Find(uint32_t id) const;

    std::vector<CBlock> m_blocks; // a handful at most
    uint32_t m_dataSize = 0;
};

/// What lists of points and of faces have in common: further data of their elements, and a count of their changes.
class CListWithData {
public:
    uint32_t AddDataChunk(uint32_t id, CElementMethods* methods) {
        return m_data.AddDataChunk(id, methods, CDataChunk::kLayout);
    }
    void AppendDataChunks(const CListWithData* other, bool layoutOnly) {
        if (other) m_data.AppendDataChunks(other->m_data, layoutOnly);
    }
    bool RemoveDataChunk(uint32_t id) { return m_data.RemoveDataChunk(id); }
    uint32_t GetDataChunkNbr() const { return m_data.GetChunksNbr(); }
    const CDataChunk& GetDataChunks() const { return m_data; }
    void* GetData(uint32_t id, uint32_t i) { return m_data.GetData(id, i); }
    const void* GetData(uint32_t id, uint32_t i) const { return m_data.GetData(id, i); }
    size_t GetSizeOfData(uint32_t id) const { return m_data.GetSizeOfDataChunk(id); }
    uint32_t GetChangedStamp() const { return m_changeStamp; }

protected:
    CDataChunk m_data;
    uint32_t m_changeStamp = 0;
};
