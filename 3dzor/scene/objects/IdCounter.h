#pragma once

#include <atomic>
#include <cstdint>

/// Hands out ids that are unique in the process, from 1 on.
class CIdCounter {
public:
    uint32_t Next() { return m_next++; }

    /// Keeps an id that came with a stream from being handed out again. One in the upper half is never reached by
    /// counting, and must not drag the counter to its end.
    void Raise(uint32_t id) {
        if (id >= 0x80000000) return;
        uint32_t next = m_next;
        while (next <= id && !m_next.compare_exchange_weak(next, id + 1)) {
        }
    }

private:
    std::atomic<uint32_t> m_next = 1;
};
