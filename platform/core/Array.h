/*
 * Puts int-based names over the vector's own operations, so both interfaces work on the same
 * elements and can be mixed.
 */
#pragma once

#include "platform/core/Text.h"

#include <vector>

/// `std::vector` with the customary member functions; positions are ints.
template <class T> class CArray : public std::vector<T> {
public:
    using std::vector<T>::vector;

    int GetSize() const { return static_cast<int>(this->size()); }
    int GetCount() const { return GetSize(); }
    int GetUpperBound() const { return GetSize() - 1; }
    bool IsEmpty() const { return this->empty(); }
    void SetSize(int count, int = -1) { this->resize(static_cast<size_t>(count)); }
    // The index must lie within the array; neither this nor SetAt checks it or grows the array.
    const T& GetAt(int i) const { return (*this)[static_cast<size_t>(i)]; }
    void SetAt(int i, T value) { (*this)[static_cast<size_t>(i)] = std::move(value); }
    // Setting position 5 in an array of 3 makes its size 6, with value-initialized elements at 3
    // and 4.
    void SetAtGrow(int i, T value) {
        if (i >= GetSize()) SetSize(i + 1);
        SetAt(i, std::move(value));
    }
    int Add(T value) {
        this->push_back(std::move(value));
        return GetUpperBound();
    }
    void InsertAt(int i, T value, int count = 1) {
        // A position behind the end first pads the array up to it, so that the insertion point
        // exists.
        if (i > GetSize()) SetSize(i);
        this->insert(this->begin() + i, static_cast<size_t>(count), value);
    }
    void RemoveAt(int i, int count = 1) { this->erase(this->begin() + i, this->begin() + i + count); }
    void RemoveAll() { this->clear(); }
    void Append(const CArray& other) { this->insert(this->end(), other.begin(), other.end()); }
    void Copy(const CArray& other) { *this = other; }
    T* GetData() { return this->data(); }
    const T* GetData() const { return this->data(); }
};

using CStringArray = CArray<CString>;
using CUIntArray = CArray<uint32_t>;
