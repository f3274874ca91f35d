/*
 * Implements an array whose element size and copying are supplied at run time by a CElementMethods
 * object. SetMethods therefore has to precede storing elements, and additions pass through
 * SetAtGrow and SetSize to SetAt.
 */
#include "zortools/foundation/ElementArray.h"

#include <algorithm>
#include <limits>
#include <new>
#include <vector>

IMPLEMENT_SERIAL(CElementArray, CObject, 1)

void CElementArray::SetMethods(CElementMethods* methods) {
    // The old elements must go while the methods and size that belong to them are still set.
    CElementArray::RemoveAll();
    m_methods = CRef(methods);
    m_elementSize = methods ? methods->GetSizeof() : 0;
    m_growBy = 0;
}

void CElementArray::SetSize(int size, bool growOnly, int growBy) {
    if (growBy > 0) m_growBy = growBy;
    if (size > m_size) {
        if (size > m_capacity) {
            // Grows by half or by m_growBy, whichever is more: capacity 100 with a step of 10
            // becomes 150. The 64-bit sum cannot overflow before it is clamped.
            const int64_t grown = int64_t(m_capacity) + std::max(m_growBy, m_capacity / 2);
            SetCapacity(int(std::clamp<int64_t>(grown, size, std::numeric_limits<int>::max())));
        }
        Construct(m_size, size);
    } else if (size < m_size && !growOnly) {
        Destruct(size, m_size);
    } else {
        return;
    }
    m_size = size;
    if (size == 0) SetCapacity(0);
}

void CElementArray::PreAllocate(int count) {
    RemoveAll();
    SetCapacity(count);
}

// A negative value only asks for the current step.
int CElementArray::SetGrowFactor(int growBy) { return growBy < 0 ? m_growBy : std::exchange(m_growBy, growBy); }

void CElementArray::SetAt(int index, const void* element) {
    if (index >= m_size) return;
    if (m_methods->IsObject())
        m_methods->CopyElement(Address(index), element);
    else
        std::memcpy(Address(index), element, m_elementSize);
}

void CElementArray::SetAtGrow(int index, const void* element, int growBy) {
    if (index >= m_size) SetSize(index + 1, true, growBy);
    SetAt(index, element);
}

int CElementArray::Add(const void* element, int growBy) {
    const int index = m_size;
    SetAtGrow(index, element, growBy);
    return index;
}
