/*
 * Gives the calling thread an alternate signal stack of 1 MiB, held in a thread-local optional.
 * Removing it, or the end of the thread, puts back the stack setting that was there before.
 */
#include "zortools/foundation/threads/SignalStack.h"

#include <csignal>
#include <optional>
#include <sys/mman.h>

namespace {

class CSignalStack {
public:
    CSignalStack() {
        const stack_t stack{m_memory, 0, kSize};
        if (m_memory != MAP_FAILED) sigaltstack(&stack, &m_before);
    }
    CSignalStack(const CSignalStack&) = delete;
    ~CSignalStack() {
        // sigaltstack fails while the thread is running on this very stack; the memory then stays
        // mapped.
        if (m_memory != MAP_FAILED && sigaltstack(&m_before, nullptr) == 0) munmap(m_memory, kSize);
    }

private:
    static constexpr size_t kSize = 1 << 20; // a program may write a whole scene on it
    void* m_memory =
        mmap(nullptr, kSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE | MAP_STACK, -1, 0);
    stack_t m_before{nullptr, SS_DISABLE, 0};
};

thread_local std::optional<CSignalStack> t_stack;

}

bool InstallSignalStack() {
    if (t_stack) return false;
    t_stack.emplace();
    return true;
}

bool RemoveSignalStack() {
    if (!t_stack) return false;
    t_stack.reset();
    return true;
}
