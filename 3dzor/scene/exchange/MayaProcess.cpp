/*
 * Starts Maya converters as separate processes, finds a running one through its window class, and
 * tells converters to quit. Spawn notes a new child in g_children with a future that a detached
 * thread fulfils when the process ends; StartMayaConverter polls that future and the connection in
 * turn. Children::Quit, run by QuitOwnMayaConverters and when g_children is destroyed, tells only
 * converters of this process, while QuitMayaConverter tells whichever one answers.
 */
#include "3dzor/scene/exchange/MayaProcess.h"

#include "3dzor/scene/exchange/DynExWindow.h"
#include "zortools/foundation/application/Application.h"

#include <csignal>
#include <fcntl.h>
#include <future>
#include <spawn.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

using Clock = std::chrono::steady_clock;

struct Child {
    bool HasEnded(std::chrono::milliseconds wait = 0ms) const {
        return status.wait_for(wait) == std::future_status::ready;
    }

    pid_t id;
    std::shared_future<int> status; // -1 when it did not end by itself
};

struct Children {
    ~Children() { Quit(); }
    void Quit();

    std::mutex lock;
    std::vector<Child> list;
} g_children;

/// It may come to serve others, so it gets neither our files nor the signals of our terminal.
std::optional<Child> Spawn(const CString& path) {
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    for (int stream = 0; stream < 3; stream++) posix_spawn_file_actions_addopen(&files, stream, "/dev/null", O_RDWR, 0);
    posix_spawn_file_actions_addclosefrom_np(&files, 3);
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    sigset_t none;
    sigemptyset(&none);
    posix_spawnattr_setsigmask(&attributes, &none);
    // A signal mask is inherited, so without the empty one the child would keep whatever the
    // calling thread blocks. The new session detaches it from the terminal.
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSID);

    std::string program = ToUtf8(path), folder = ToUtf8(GetApplicationPath(true));
    char* const arguments[] = {program.data(), folder.data(), nullptr};
    pid_t id = 0;
    const int error = posix_spawn(&id, program.c_str(), &files, &attributes, arguments, environ);
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&files);
    if (error) return std::nullopt;

    std::packaged_task<int()> reap([id] {
        int status = 0;
        return TEMP_FAILURE_RETRY(waitpid(id, &status, 0)) == id && WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    });
    // The future has to be taken before the task moves into the thread.
    const Child child{id, reap.get_future()};
    std::thread(std::move(reap)).detach();
    const std::lock_guard guard(g_children.lock);
    // Drops ended children, whose process ids the system may give to others.
    std::erase_if(g_children.list, [](const Child& earlier) { return earlier.HasEnded(); });
    g_children.list.push_back(child);
    return child;
}

void Children::Quit() {
    const std::lock_guard guard(lock);
    const Clock::time_point end = Clock::now() + GetMayaWaits().quit;
    // The list is emptied first, so a second Quit finds nothing to do. One deadline holds for the
    // whole list.
    for (const Child& child : std::exchange(list, {})) {
        bool isTold = false; // it may not listen yet, and be busy for others when it does: no reply is waited for
        for (auto wait = 0ms; !child.HasEnded(wait) && Clock::now() < end; wait = GetMayaWaits().poll) {
            if (isTold) continue;
            CExchangeConnection converter = CExchangeConnection::ToClass(kMayaClientClass);
            // The converter that answers may belong to another program, hence the comparison of
            // process ids.
            isTold = converter.GetPeerProcess() == child.id && converter.Send(EXCHANGE_QUIT, {});
        }
    }
}

}

CMayaWaits& GetMayaWaits() {
    static CMayaWaits waits;
    return waits;
}

CExchangeConnection StartMayaConverter(const CString& path) {
    const Clock::time_point end = Clock::now() + GetMayaWaits().start;
    for (std::optional<Child> child = Spawn(path); child;) {
        const bool hasEnded = child->HasEnded();
        CExchangeConnection converter = CExchangeConnection::ToClass(kMayaClientClass);
        // Status 3 leads to another try, while 0, 1 or -1 ends the wait with a closed connection.
        if (converter || Clock::now() > end || (hasEnded && child->status.get() != kMayaConverterRuns))
            return converter;
        std::this_thread::sleep_for(GetMayaWaits().poll);
        if (hasEnded) child = Spawn(path); // the other one was just starting, or quitting
    }
    // Reached only when Spawn failed; a converter started elsewhere may still answer.
    return CExchangeConnection::ToClass(kMayaClientClass);
}

void QuitMayaConverter() {
    if (!CExchangeConnection::ToClass(kMayaClientClass).Send(EXCHANGE_QUIT, {})) return;
    const Clock::time_point end = Clock::now() + GetMayaWaits().quit;
    do std::this_thread::sleep_for(GetMayaWaits().poll);
    while (CExchangeConnection::ToClass(kMayaClientClass) && Clock::now() < end);
}

void QuitOwnMayaConverters() { g_children.Quit(); }
