#include "zortools/shell/crash/Reporter.h"

#include "zortools/foundation/application/Application.h"

#include <cerrno>
#include <charconv>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <fcntl.h>
#include <poll.h>
#include <sched.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <tuple>
#include <unistd.h>

namespace {

// In milliseconds. A copy that sleeps waits for a lock whose owner was not copied; one that works gets more time.
constexpr int kStep = 5, kLongestSleep = 1000, kLongestWork = 30000, kLongestReport = 60000;

bool IsSleeping(pid_t process) {
    char path[32] = "/proc/", status[256];
    std::strcpy(std::to_chars(path + 6, path + 20, process).ptr, "/stat");
    const int file = open(path, O_RDONLY | O_CLOEXEC);
    const ssize_t length = read(file, status, sizeof status);
    close(file);
    const std::string_view text(status, size_t(std::max<ssize_t>(length, 0)));
    const size_t nameEnd = text.rfind(')');
    return nameEnd != text.npos && text.substr(nameEnd).starts_with(") S");
}

void Await(pid_t process) {
    while (waitpid(process, nullptr, 0) < 0 && errno == EINTR) {
    }
}

void AwaitOrKill(pid_t process) {
    pollfd end{int(syscall(SYS_pidfd_open, process, 0)), POLLIN, 0}; // without it, each step takes its full time
    bool hasEnded = false;
    for (int waited = 0, slept = 0; !hasEnded && waited < kLongestWork && slept < kLongestSleep; waited += kStep) {
        poll(&end, 1, kStep);
        slept = IsSleeping(process) ? slept + kStep : 0;
        hasEnded = waitpid(process, nullptr, WNOHANG) != 0;
    }
    close(end.fd);
    if (hasEnded) return;
    kill(process, SIGKILL);
    Await(process);
}

/// A copy has none of the helpers of parallel loops, and with one core it asks for none.
void KeepToOneCore() {
    cpu_set_t core;
    CPU_ZERO(&core);
    CPU_SET(size_t(sched_getcpu()), &core);
    sched_setaffinity(0, sizeof core, &core);
}

/// Not inlined, since `vfork` shares the frame that calls it.
[[gnu::noinline]] pid_t Start(const char* path, int input, int output) {
    char* const arguments[] = {const_cast<char*>(path), nullptr};
#ifdef __SANITIZE_ADDRESS__
    const pid_t process = _Fork(); // the sanitizer's `vfork` does not work on a signal stack
#else
    const pid_t process = vfork();
#endif
    if (process != 0) return process;
    dup2(input, STDIN_FILENO);
    dup2(output, STDOUT_FILENO);
    execve(path, arguments, environ);
    _exit(EXIT_FAILURE);
}

bool ReadInput(CFault& fault, CCrashReport& report) {
    struct stat input {};
    if (fstat(STDIN_FILENO, &input) != 0 || input.st_size <= off_t(sizeof fault)) return false;
    std::vector<std::byte> bytes(size_t(input.st_size) - sizeof fault);
    return pread(STDIN_FILENO, &fault, sizeof fault, 0) == sizeof fault &&
           pread(STDIN_FILENO, bytes.data(), bytes.size(), sizeof fault) == ssize_t(bytes.size()) &&
           report.Unpack(bytes);
}

}

CReporterInput::CReporterInput(const CFault& fault, std::span<const std::byte> report)
    : m_file(memfd_create("report", MFD_CLOEXEC)) {
    if (pwrite(m_file, &fault, sizeof fault, 0) == sizeof fault) SetReport(report);
}

CReporterInput::~CReporterInput() { close(m_file); }

void CReporterInput::SetReport(std::span<const std::byte> report) {
    const ssize_t written = std::max<ssize_t>(pwrite(m_file, report.data(), report.size(), sizeof(CFault)), 0);
    std::ignore = ftruncate(m_file, off_t(sizeof(CFault)) + written);
}

void CReporterInput::ReviseInCopy(std::vector<std::byte> (*revise)()) {
    const pid_t copy = _Fork(); // `fork` would wait for the heap's locks
    if (copy > 0) AwaitOrKill(copy);
    if (copy != 0) return;
    prctl(PR_SET_DUMPABLE, 0);
    KeepToOneCore();
    try {
        SetReport(revise());
    } catch (...) { // the report stays as it was
    }
    _exit(EXIT_SUCCESS);
}

void CReporterInput::RunReporter(const char* path, bool untilClosed) const {
    std::byte first;
    int written[2]; // the reporter closes its standard output when it needs this process no more
    if (pread(m_file, &first, 1, sizeof(CFault)) != 1 || pipe2(written, O_CLOEXEC) != 0) return;
    prctl(PR_SET_PTRACER, getpid()); // which lets its children read its stacks
    const pid_t reporter = Start(path, m_file, written[1]);
    close(written[1]);
    pollfd end{written[0], POLLIN, 0};
    while (poll(&end, 1, kLongestReport) < 0 && errno == EINTR) {
    }
    close(written[0]);
    prctl(PR_SET_PTRACER, 0);
    if (reporter > 0 && untilClosed) Await(reporter);
}

void CReporterInput::HandOver(const char* path) const {
    if (dup2(m_file, STDIN_FILENO) >= 0) execl(path, path, nullptr);
}

bool ReceiveReport(CFault& fault, CCrashReport& report) {
    if (!ReadInput(fault, report)) {
        std::fputs("This program is started by another one that has crashed.\n", stderr);
        return false;
    }
    SetTextLanguage(report.language);
    SetInternalProductName(report.product);
    return true;
}
