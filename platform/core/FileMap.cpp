#include "platform/core/FileMap.h"

#include <array>
#include <atomic>
#include <csignal>
#include <cstdint>
#include <sys/mman.h>
#include <unistd.h>

namespace {

/// Where files are mapped, for the signal handler, which may neither lock nor allocate.
struct MappedRange {
    std::atomic<uintptr_t> start, end;
    std::atomic<bool> taken;
};
std::array<MappedRange, 64> ranges;

struct sigaction formerAction;

/// Touching a page whose bytes the file has lost raises this signal. Zeros take the place of all that follows.
void OnBusError(int, siginfo_t* info, void*) {
    const auto address = reinterpret_cast<uintptr_t>(info->si_addr);
    for (const MappedRange& range : ranges) {
        if (address < range.start || address >= range.end) continue;
        const uintptr_t page = address - address % static_cast<uintptr_t>(::getpagesize());
        constexpr int kZeros = MAP_PRIVATE | MAP_ANONYMOUS | MAP_FIXED;
        if (::mmap(reinterpret_cast<void*>(page), range.end - page, PROT_READ, kZeros, -1, 0) != MAP_FAILED) return;
    }
    ::sigaction(SIGBUS, &formerAction, nullptr); // not ours: it comes again, under the former handler
}

void HandleBusErrors() {
    struct sigaction action {};
    action.sa_sigaction = OnBusError;
    action.sa_flags = SA_SIGINFO;
    ::sigaction(SIGBUS, &action, &formerAction);
}

}

bool CFileMap::Map(int descriptor, size_t length) {
    Unmap();
    [[maybe_unused]] static const bool handled = (HandleBusErrors(), true);
    for (m_slot = 0; ranges[m_slot].taken.exchange(true);)
        if (++m_slot == static_cast<int>(ranges.size())) return m_slot = -1, false;
    MappedRange& range = ranges[m_slot];
    void* start = ::mmap(nullptr, length, PROT_READ, MAP_PRIVATE | MAP_POPULATE, descriptor, 0);
    if (start == MAP_FAILED) {
        range.taken = false;
        m_slot = -1;
        return false;
    }
    m_bytes = {static_cast<const char*>(start), length};
    range.start = reinterpret_cast<uintptr_t>(start);
    range.end = range.start + length;
    return true;
}

void CFileMap::Unmap() {
    if (m_slot < 0) return;
    ranges[m_slot].end = 0;
    ::munmap(const_cast<char*>(m_bytes.data()), m_bytes.size());
    ranges[m_slot].taken = false;
    m_slot = -1;
    m_bytes = {};
}
