#include "frontends/standalone/Interrupt.h"

#include "platform/core/SafeFile.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/threads/ThreadMarks.h"

#include <atomic>
#include <cerrno>
#include <csignal>
#include <system_error>
#include <thread>

namespace {

std::atomic<int> g_signal = 0;

sigset_t GetSignals() {
    sigset_t signals;
    sigemptyset(&signals);
    for (const int signal : {SIGINT, SIGTERM, SIGHUP}) {
        struct sigaction action;
        const bool isIgnored = sigaction(signal, nullptr, &action) == 0 && action.sa_handler == SIG_IGN; // as by nohup
        if (!isIgnored) sigaddset(&signals, signal);
    }
    return signals;
}

}

CInterrupt::CInterrupt() {
    const sigset_t signals = GetSignals();
    pthread_sigmask(SIG_BLOCK, &signals, nullptr); // for all threads to come
    std::signal(SIGPIPE, SIG_IGN);                 // a reader that went away must not cut a file short
    std::signal(SIGXFSZ, SIG_IGN);                 // a file that may not grow on is an error to tell
    try {
        std::thread([signals, worker = GetCurrentThreadId()] {
            int signal = 0;
            while (sigwait(&signals, &signal) != 0) {
            }
            g_signal = signal;
            SetCancelThread(true, worker);
            // Mostly the work ends by itself now. Where it does not, or the user signals again, it is cut off.
            constexpr timespec kPatience{0, 700'000'000};
            while (sigtimedwait(&signals, nullptr, &kPatience) < 0 && errno == EINTR) {
            }
            CSafeFile::AbandonAll();
            EndAsRequested();
        }).detach();
    } catch (const std::system_error&) { // no thread to be had: the signals end the process at once
        pthread_sigmask(SIG_UNBLOCK, &signals, nullptr);
    }
}

bool CInterrupt::IsRequested() { return g_signal != 0; }

void CInterrupt::EndAsRequested() {
    if (!IsRequested()) return;
    fileRemoveTmpFolder(); // which nothing does for a process that ends by a signal
    const sigset_t signals = GetSignals();
    std::signal(g_signal, SIG_DFL);
    std::raise(g_signal);
    pthread_sigmask(SIG_UNBLOCK, &signals, nullptr);
}
