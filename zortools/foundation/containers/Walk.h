#pragma once

#include <cstddef>
#include <iterator>
#include <type_traits>
#include <utility>

/// Makes a range of a function that gives one item after the other, and a false one behind the last. An item is fetched
/// when the loop comes to it, never ahead, so the loop's body may change whatever the function can go on from.
template <class Next> class CWalk {
    using Item = std::invoke_result_t<Next&>;

public:
    class CIterator {
    public:
        using value_type = Item;
        using difference_type = std::ptrdiff_t;

        explicit CIterator(CWalk* walk) : m_walk(walk) {}
        const Item& operator*() const { return m_walk->m_item; }
        const Item* operator->() const { return &m_walk->m_item; }
        CIterator& operator++() {
            m_walk->m_item = m_walk->m_next();
            return *this;
        }
        void operator++(int) { ++*this; }
        bool operator==(std::default_sentinel_t) const { return !m_walk->m_item; }

    private:
        CWalk* m_walk;
    };

    explicit CWalk(Next next) : m_next(std::move(next)), m_item(m_next()) {}

    CIterator begin() { return CIterator(this); }
    std::default_sentinel_t end() const { return {}; }

private:
    Next m_next;
    Item m_item;
};
