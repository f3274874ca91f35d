/*
 * Stores elements of a run-time kind in one block from `realloc`, with the methods object
 * constructing, copying and destructing those that are objects. Size changes go through `SetSize`,
 * which obtains storage from `SetCapacity` and then constructs or destructs the difference.
 * Insertions append at the end and rotate the new elements into place. Growth, removal and
 * reordering move elements as raw bytes, so an object must not depend on its own address.
 */
#include "zortools/foundation/containers/ElementArray.h"

#include "zortools/foundation/threads/Parallel.h"

#include <algorithm>
#include <cassert>
#include <limits>
#include <new>
#include <utility>

#include <sys/mman.h>

namespace {

/// The first touch of each page is what costs most in a big block.
void AdviseLargePages(void* block, size_t size) {
    // Smaller blocks are left alone. `madvise` needs a page-aligned start, so a block 16 bytes
    // into a page skips 4080 bytes. The result is ignored because the advice affects speed only.
    constexpr size_t kPage = 4096, kLarge = size_t(4) << 20;
    if (size < kLarge) return;
    const size_t head = (kPage - reinterpret_cast<uintptr_t>(block) % kPage) % kPage;
    ::madvise(static_cast<std::byte*>(block) + head, size - head, MADV_HUGEPAGE);
}

}

IMPLEMENT_ABSTRACT(CElementMethods, CObjectEx)
IMPLEMENT_SERIAL(CElementArray, CObjectEx, 1)

void CElementArray::SetMethods(CElementMethods* methods) {
    // This comes first because destructing the old elements still needs the old methods and flag.
    RemoveAll();
    m_methods = CRef(methods);
    m_elementSize = methods ? methods->GetSizeof() : 0;
    m_holdsObjects = methods && methods->IsObject();
    m_growBy = 0;
}

void CElementArray::SetSize(int size, bool growOnly, int growBy) {
    if (growBy > 0) m_growBy = growBy;
    if (size > m_size) {
        if (size > m_capacity) {
            // Storage at least doubles: capacity 100 with step 10 becomes 200, capacity 10 with
            // step 50 becomes 60. A larger request is met exactly, and 64 bits keep the sum from
            // overflowing.
            const int64_t grown = int64_t(m_capacity) + std::max(m_growBy, m_capacity);
            SetCapacity(int(std::clamp<int64_t>(grown, size, std::numeric_limits<int>::max())));
        }
        // The size rises only after construction, so an exception here leaves the old size in
        // force.
        Construct(m_size, size);
        m_size = size;
    } else if (size < m_size && !growOnly) {
        Destruct(size, m_size);
        m_size = size;
    }
    if (size == 0 && !growOnly) SetCapacity(0);
}

void CElementArray::PreAllocate(int count) {
    RemoveAll();
    SetCapacity(count);
}

int CElementArray::SetGrowFactor(int growBy) { return growBy < 0 ? m_growBy : std::exchange(m_growBy, growBy); }

void CElementArray::SetAtGrow(int index, const void* element, int growBy) {
    if (index >= m_size) {
        // An element of this very array moves with the others.
        const size_t offset = reinterpret_cast<uintptr_t>(element) - reinterpret_cast<uintptr_t>(m_data.get());
        // An address before the block wraps round to a huge offset, so one comparison covers both
        // ends.
        const bool isOwn = offset < size_t(m_size) * m_elementSize;
        SetSize(index + 1, true, growBy);
        if (isOwn) element = m_data.get() + offset;
    }
    SetAt(index, element);
}

void CElementArray::InsertAt(int index, const void* element, int count) {
    if (count <= 0) return;
    const int oldSize = m_size;
    // The first copy goes in through `SetAtGrow`, which copes with an element of this array. The
    // others are made from that copy, since growth may have left the caller's pointer dangling.
    if (element) SetAtGrow(oldSize, element);
    SetSize(oldSize + count, true);
    if (element)
        for (int i = 1; i < count; ++i) SetAt(oldSize + i, Address(oldSize));
    MoveEndTo(index, oldSize);
}

void CElementArray::InsertAt(int index, const CElementArray& other) {
    const int oldSize = Append(other);
    if (oldSize >= 0) MoveEndTo(index, oldSize);
}

void CElementArray::RemoveAt(int index, int count) {
    assert(index >= 0 && count >= 0 && count <= m_size - index);
    // With six elements, removing two at index 1 destructs 1 and 2 and slides 3 to 5 down as
    // bytes. Their old places are not destructed, because the objects live on at the new ones. The
    // storage is kept.
    Destruct(index, index + count);
    std::memmove(Address(index), Address(index + count), size_t(m_size - index - count) * m_elementSize);
    m_size -= count;
}

std::unique_ptr<CElementArray> CElementArray::Duplicate(bool copyElements) const {
    // The copied reference is detached so that the new array has one of its own to take over.
    auto copy = std::make_unique<CElementArray>(CRef(m_methods).Detach());
    if (copyElements) copy->Copy(*this);
    return copy;
}

bool CElementArray::Copy(const CElementArray& other, bool growOnly) {
    if (!IsRelated(other)) return false;
    if (&other == this) return true;
    // With `growOnly`, a longer array keeps its surplus elements behind the copied ones.
    SetSize(other.m_size, growOnly, other.m_growBy);
    CopyElements(0, 0, other.m_size, other);
    return true;
}

bool CElementArray::Copy(int to, int from, const CElementArray& other) {
    if (!Has(to) || !other.Has(from) || !IsRelated(other)) return false;
    if (&other != this || to != from) CopyElements(to, from, 1, other);
    return true;
}

int CElementArray::Append(const CElementArray& other, bool growOnly) {
    if (!IsRelated(other)) return -1;
    // Both sizes are read before growing, so an array can be appended to itself.
    const int oldSize = m_size, count = other.m_size;
    SetSize(oldSize + count, growOnly);
    CopyElements(oldSize, 0, count, other);
    return oldSize;
}

bool CElementArray::Reorder(const uint32_t* order, uint32_t count, bool inverse) {
    if (count == 0 || count != uint32_t(m_size)) return false;
    // With the block taken out and the capacity at zero, `SetCapacity` allocates a second block
    // instead of resizing. The old one is freed on return, without destructors, as its elements
    // have moved.
    const auto old = std::exchange(m_data, nullptr);
    m_capacity = 0;
    SetCapacity(m_size);
    for (uint32_t i = 0; i < count; ++i) {
        assert(order[i] < count);
        // For A B C and the order 2, 0, 1 the result is C A B, or B C A when inverse.
        const uint32_t to = inverse ? order[i] : i, from = inverse ? i : order[i];
        std::memcpy(Address(int(to)), old.get() + from * m_elementSize, m_elementSize);
    }
    return true;
}

void CElementArray::Serialize(CArchiveEx& archive) {
    if (archive.IsStoring()) {
        // Count, growth step and class precede the elements; loading must read them in this same
        // order.
        archive.WriteCount(uint64_t(m_size));
        archive << m_growBy;
        archive.WriteClass(m_methods->GetRuntimeClass());
    } else {
        const uint64_t count = archive.ReadCount();
        int32_t growBy;
        archive >> growBy;
        const CRuntimeClass* runtimeClass = archive.ReadClass(RUNTIME_CLASS(CElementMethods));
        CRef methods(static_cast<CElementMethods*>(runtimeClass->CreateObject()));
        if (m_methods && methods->GetType() != m_methods->GetType()) // its users count on the kind they know
            throw CArchiveException(CArchiveException::badClass);
        if (count > uint64_t(std::numeric_limits<int>::max())) throw CArchiveException(CArchiveException::badIndex);
        archive.CheckCount(count, methods->IsObject() ? 1 : methods->GetSizeof());
        // The checks above come before this call empties the array, so a header they refuse leaves
        // the old elements intact. `SetSize` then constructs the objects that `SerializeElement`
        // fills, and the step is set last because `SetMethods` clears it.
        SetMethods(methods.Detach());
        SetSize(int(count));
        m_growBy = std::clamp(growBy, 0, 0xFFFF); // a stream may not make later growth take any memory it likes
    }
    const size_t byteCount = size_t(m_size) * m_elementSize;
    if (m_holdsObjects)
        for (int i = 0; i < m_size; ++i) m_methods->SerializeElement(archive, Address(i));
    else if (archive.IsStoring())
        archive.Write(m_data.get(), byteCount);
    else
        archive.ReadExactly(m_data.get(), byteCount);
}

bool CElementArray::IsRelated(const CElementArray& other) const {
    // Kinds are related over one step only: if B extends A and C extends B, then A and C are
    // unrelated.
    return m_methods == other.m_methods || GetTypeOfElement() == other.GetTypeOfElement() ||
           m_methods->IsKindOf(*other.m_methods) || other.m_methods->IsKindOf(*m_methods);
}

void CElementArray::SetCapacity(int capacity) {
    if (capacity == m_capacity) return;
    if (capacity == 0) {
        m_data.reset();
    } else {
        // `realloc` disposes of the old block itself, so the old pointer is released, not freed,
        // before the new one is stored. On failure the old block is still owned and the array
        // unchanged.
        void* grown = std::realloc(m_data.get(), size_t(capacity) * m_elementSize);
        if (!grown) throw std::bad_alloc();
        (void)m_data.release();
        m_data.reset(static_cast<std::byte*>(grown));
        AdviseLargePages(grown, size_t(capacity) * m_elementSize);
    }
    m_capacity = capacity;
}

void CElementArray::Construct(int first, int last) {
    if (m_holdsObjects) {
        for (int i = first; i < last; ++i) m_methods->ConstructElement(Address(i));
        return;
    }
    // New plain elements are alike: one is made, and what is there is doubled until it is enough.
    const auto construct = [this](int from, int to) {
        m_methods->ConstructElement(Address(from));
        const size_t wanted = size_t(to - from) * m_elementSize;
        // Ten elements of 4 bytes need 40: after the first, copies of 4, 8, 16 and finally 8 bytes
        // fill them.
        for (size_t done = m_elementSize; done < wanted; done *= 2)
            std::memcpy(Address(from) + done, Address(from), std::min(done, wanted - done));
    };
    constexpr int kGrain = 1 << 16;
    // From 131072 plain elements on, the work is divided. Each range constructs its own first
    // element, so none depends on another.
    if (last - first < 2 * kGrain) return construct(first, last);
    ParallelFor(size_t(last - first), kGrain,
                [&](size_t begin, size_t end) { construct(first + int(begin), first + int(end)); });
}

void CElementArray::Destruct(int first, int last) {
    if (!m_holdsObjects) return;
    for (int i = first; i < last; ++i) m_methods->DestructElement(Address(i));
}

void CElementArray::CopyElements(int to, int from, int count, const CElementArray& other) {
    if (count == 0) return; // there may be no memory at all
    const CElementMethods &mine = *m_methods, &others = *other.m_methods;
    const bool sameType = mine.GetType() == others.GetType();
    if (!m_holdsObjects) {
        if (sameType) {
            std::memmove(Address(to), other.Address(from), size_t(count) * m_elementSize);
            return;
        }
        // Between related plain kinds only the shared leading bytes are copied; the rest of a
        // larger target element keeps its value.
        const size_t common = std::min(m_elementSize, other.m_elementSize);
        for (int i = 0; i < count; ++i) std::memcpy(Address(to + i), other.Address(from + i), common);
        return;
    }
    // The extending kind does the copying, in either direction. `IsRelated` has made sure that one
    // of two different kinds extends the other.
    const CElementMethods& copier = mine.IsKindOf(others) ? mine : others;
    for (int i = 0; i < count; ++i) {
        if (sameType)
            mine.CopyElement(Address(to + i), other.Address(from + i));
        else
            copier.CopyElement(Address(to + i), mine, other.Address(from + i), others);
    }
}

void CElementArray::MoveEndTo(int index, int oldSize) {
    // With five old elements, three new ones and index 2, elements 5 to 7 land at 2 to 4 and the
    // old 2 to 4 move to 5 to 7. The index must lie between 0 and `oldSize`.
    std::rotate(Address(index), Address(oldSize), Address(m_size));
}
