// Comes to the end that its first argument names. Files behind that are what its callback adds to the report.

#include "zortools/foundation/threads/CustomThread.h"
#include "zortools/foundation/threads/Parallel.h"
#include "zortools/shell/crash/CrashHandler.h"

#include <sys/mman.h>
#include <sys/resource.h>
#include <unistd.h>
#include <utility>

namespace {
CStringArray g_files;
std::string g_end;
}

// With the sanitizers on, they would report the write instead of letting it reach the null page;
// volatile keeps the compiler from dropping it.
[[gnu::no_sanitize("address", "undefined")]] void WriteToNull(volatile int* nowhere = nullptr) { *nowhere = 1; }

// Adding after the call rules out a plain tail call, and each frame holds at least 512 bytes, so
// the stack ends long before depth could overflow.
int RecurseForEver(int depth) {
    volatile char room[512] = {};
    return depth < 0 ? 0 : RecurseForEver(depth + 1) + room[1];
}

/// The C library finds the damage while it holds the heap's lock.
void DamageHeap() {
    CCustomThread([](const CCustomThread&) {}); // a process that never had a thread takes no locks
    auto* const block = static_cast<size_t*>(std::malloc(50000));
    void* const volatile neighbour = std::malloc(50000);
    // With 8-byte words this is index 6251, byte 50008: just behind what the C library sets aside
    // for 50000 bytes.
    block[50000 / sizeof(size_t) + 1] = 1; // the neighbour's size
    std::free(block);
    std::free(neighbour);
}

void ThrowUncaught() { throw std::runtime_error("nobody catches this"); }

// Mapping an empty file succeeds, but no page lies behind it, so the read raises SIGBUS and not
// SIGSEGV.
int ReadBehindFile() {
    return *static_cast<volatile char*>(mmap(nullptr, 1, PROT_READ, MAP_SHARED, memfd_create("empty", 0), 0));
}

int Callback(CCrashHandler* handler) {
    if (g_end == "twice") WriteToNull();
    // Needs the heap again, whose lock the crashed thread may still hold.
    if (g_end == "heap") std::free(std::malloc(100000));
    if (!g_files.IsEmpty()) {
        ParallelFor(1000, 1, [](size_t, size_t) {});
        handler->SetFlags(CCrashHandler::kFileFlags);
        handler->AddFiles(g_files);
    }
    return g_end != "declined";
}

int main(int count, char** arguments) {
    const rlimit noCore{};
    setrlimit(RLIMIT_CORE, &noCore);
    // An ignored SIGINT is inherited from the parent process, and raise would then do nothing.
    std::signal(SIGINT, SIG_DFL);
    // SECRET must be set: a string cannot be made from a null pointer.
    const std::string secret = getenv("SECRET");
    g_end = arguments[1];
    for (int i = 2; i < count; i++) g_files.Add(FromUtf8(arguments[i]));
    CrashInstall(Callback, nullptr, nullptr, CCrashHandler::kCrashFlags);

    if (g_end == "overflow") CCustomThread([](const CCustomThread&) { RecurseForEver(0); });
    if (g_end == "heap") DamageHeap();
    if (g_end == "exception") ThrowUncaught();
    if (g_end == "bus") ReadBehindFile();
    if (g_end == "interrupt") std::raise(SIGINT);
    if (g_end == "uninstalled") CrashUninstall();
    if (g_end == "memory") try {
            // With one argument count is 2, so this asks for 2^59 bytes, more than the address
            // space has; the exception is caught and the process ends normally.
            operator delete(operator new(size_t(count) << 58));
        } catch (const std::bad_alloc&) {
            return 0;
        }
    if (g_end == "asked") {
        // The exchange empties g_files, so the callback adds no files to the two reports that
        // follow.
        CrashGenerateFilesErrorReport(std::exchange(g_files, {}), nullptr, true);
        const EXCEPTION_POINTERS at{0xC0000005, reinterpret_cast<void*>(0x123456789A)};
        CrashGenerateErrorReport(&at, false);
        CrashGenerateErrorReport(nullptr, false);
        return 0;
    }
    // Ends not dealt with above, such as "twice" and "declined", come here, as does "uninstalled"
    // once the handler is gone.
    ParallelFor(1000, 1, [](size_t, size_t) {});
    WriteToNull();
}
