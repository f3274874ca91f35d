#pragma once

#include <cstdlib>
#include <new>
#include <type_traits>
#include <utility>
#include <vector>

#include <sys/mman.h>

/// Gives large blocks in large pages, since the first touch of each page is what costs most in big arrays. Elements
/// made without a value are left unset if their type allows it.
template <class T> struct CLargePageAllocator {
    using value_type = T;

    CLargePageAllocator() = default;
    template <class U> CLargePageAllocator(const CLargePageAllocator<U>&) {}

    T* allocate(size_t count) {
        constexpr size_t kPage = size_t(2) << 20;
        const size_t size = count * sizeof(T);
        if (size < 2 * kPage) return std::allocator<T>().allocate(count);
        const size_t rounded = (size + kPage - 1) / kPage * kPage;
        void* const block = std::aligned_alloc(kPage, rounded);
        if (!block) throw std::bad_alloc();
        ::madvise(block, rounded, MADV_HUGEPAGE);
        return static_cast<T*>(block);
    }
    void deallocate(T* block, size_t count) {
        if (count * sizeof(T) < size_t(4) << 20)
            std::allocator<T>().deallocate(block, count);
        else
            std::free(block);
    }
    template <class U> void construct(U* place) { ::new (static_cast<void*>(place)) U; }
    template <class U, class... Arguments> void construct(U* place, Arguments&&... arguments) {
        ::new (static_cast<void*>(place)) U(std::forward<Arguments>(arguments)...);
    }
    bool operator==(const CLargePageAllocator&) const { return true; }
};

/// For arrays that may grow to many megabytes.
template <class T> using CLargeArray = std::vector<T, CLargePageAllocator<T>>;
