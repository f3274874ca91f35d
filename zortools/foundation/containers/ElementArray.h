#pragma once

#include "zortools/foundation/containers/ElementMethods.h"

#include <cstdlib>
#include <cstring>
#include <memory>
#include <span>
#include <type_traits>

/// A growable array of elements whose kind is known at run time: CElementMethods says what they are.
class CElementArray final : public CObjectEx {
    DECLARE_SERIAL(CElementArray)
public:
    /// Takes over the caller's reference to the methods. Without methods, the array gets them from a stream.
    explicit CElementArray(CElementMethods* methods = nullptr) { SetMethods(methods); }
    CElementArray(const CElementArray&) = delete;
    CElementArray& operator=(const CElementArray&) = delete;
    ~CElementArray() override { RemoveAll(); }

    /// Empties the array and takes over the caller's reference.
    void SetMethods(CElementMethods* methods);
    size_t GetSizeOfElement() const { return m_elementSize; }
    uint32_t GetTypeOfElement() const { return m_methods->GetType(); }
    uint32_t GetBaseTypeOfElement() const { return m_methods->GetBaseType(); }

    int GetSize() const { return m_size; }
    int GetUpperBound() const { return m_size - 1; }

    /// Constructs new elements and destructs surplus ones; with `growOnly` there are none of these. A `growBy` above 0
    /// becomes the least number of elements by which the storage grows.
    void SetSize(int size, bool growOnly = false, int growBy = -1);
    void RemoveAll() { SetSize(0); }

    /// Empties the array and takes storage for `count` elements.
    void PreAllocate(int count);
    void FreeExtra() { SetCapacity(m_size); }
    /// Returns the step before; a negative one changes nothing.
    int SetGrowFactor(int growBy);

    /// Null for an index that is not below the size, or negative.
    void* ElementAt(int index) { return Has(index) ? Address(index) : nullptr; }
    const void* ElementAt(int index) const { return Has(index) ? Address(index) : nullptr; }
    void* operator[](int index) { return ElementAt(index); }
    const void* operator[](int index) const { return ElementAt(index); }
    /// All elements, for loops. `T` is what the methods construct.
    template <class T> std::span<T> Elements() { return {reinterpret_cast<T*>(m_data.get()), size_t(m_size)}; }
    template <class T> std::span<const T> Elements() const {
        return {reinterpret_cast<const T*>(m_data.get()), size_t(m_size)};
    }

    /// Copies an element in; past the end this does nothing.
    void SetAt(int index, const void* element) {
        if (!Has(index)) return;
        if (m_holdsObjects)
            m_methods->CopyElement(Address(index), element);
        else
            std::memcpy(Address(index), element, m_elementSize);
    }
    void SetAtGrow(int index, const void* element, int growBy = -1);
    /// Returns the new element's index.
    template <class T> int Add(const T* element, int growBy = -1) {
        if constexpr (!std::is_void_v<T>) {
            if (sizeof(T) == m_elementSize && m_size < m_capacity && !m_holdsObjects) {
                std::memcpy(Address(m_size), element, sizeof(T));
                return m_size++;
            }
        }
        SetAtGrow(m_size, element, growBy);
        return m_size - 1;
    }
    /// Inserts `count` copies of an element, or new ones when it is null.
    void InsertAt(int index, const void* element, int count = 1);
    void InsertAt(int index, const CElementArray& other);
    void RemoveAt(int index, int count = 1);

    /// An array of the same kind, empty or with copies of the elements.
    std::unique_ptr<CElementArray> Duplicate(bool copyElements) const;
    /// Becomes a copy of the other array's elements; false, and unchanged, when the kinds are unrelated.
    bool Copy(const CElementArray& other, bool growOnly = false);
    /// Copies one element of another array over one of this.
    bool Copy(int to, int from, const CElementArray& other);
    /// Returns the index of the first new element, or -1 when the kinds are unrelated.
    int Append(const CElementArray& other, bool growOnly = false);

    /// Puts element `order[i]` at i or, when `inverse`, element i at `order[i]`. `order` is a permutation of all
    /// indices; false when it is not that long.
    bool Reorder(const uint32_t* order, uint32_t count, bool inverse = false);

    void Serialize(CArchiveEx& archive) override;

private:
    bool Has(int index) const { return static_cast<unsigned>(index) < static_cast<unsigned>(m_size); }
    std::byte* Address(int index) const { return m_data.get() + size_t(index) * m_elementSize; }
    bool IsRelated(const CElementArray& other) const;
    void SetCapacity(int capacity);
    void Construct(int first, int last);
    void Destruct(int first, int last);
    void CopyElements(int to, int from, int count, const CElementArray& other);
    /// Moves the elements behind the old ones in before `index`.
    void MoveEndTo(int index, int oldSize);

    struct CFree {
        void operator()(std::byte* block) const { std::free(block); }
    };
    CRef<CElementMethods> m_methods;
    std::unique_ptr<std::byte[], CFree> m_data;
    size_t m_elementSize = 0;
    bool m_holdsObjects = false;
    int m_size = 0;
    int m_capacity = 0;
    int m_growBy = 0;
};
