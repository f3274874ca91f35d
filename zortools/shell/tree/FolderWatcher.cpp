/*
 * Reports changes in watched folders through inotify, and changes of the mount table. The first
 * folder change switches its notifier off and calls onChange; it stays off until TakeChanges() has
 * read the queue, so each such call must be answered by that one.
 */
#include "zortools/shell/tree/FolderWatcher.h"

#include <fcntl.h>
#include <sys/inotify.h>
#include <unistd.h>

// The kernel signals a changed mount table as an exceptional condition, not as readable data.
CFolderWatcher::CFolderWatcher(std::function<void()> onChange, std::function<void()> onMount)
    : m_changes(inotify_init1(IN_NONBLOCK | IN_CLOEXEC), QSocketNotifier::Read),
      m_mounts(open("/proc/self/mounts", O_RDONLY | O_CLOEXEC), QSocketNotifier::Exception) {
    QObject::connect(&m_changes, &QSocketNotifier::activated, [=, this] {
        m_changes.setEnabled(false);
        onChange();
    });
    QObject::connect(&m_mounts, &QSocketNotifier::activated, onMount);
}

CFolderWatcher::~CFolderWatcher() {
    for (QSocketNotifier* const notifier : {&m_changes, &m_mounts}) {
        // Switched off before the descriptor is closed, since its number may be given out again.
        notifier->setEnabled(false);
        close(int(notifier->socket()));
    }
}

int CFolderWatcher::Add(const CString& folder) {
    return inotify_add_watch(int(m_changes.socket()), ToUtf8(folder).c_str(),
                             IN_CREATE | IN_DELETE | IN_MOVE | IN_ONLYDIR);
}

void CFolderWatcher::Remove(int watch) { inotify_rm_watch(int(m_changes.socket()), watch); }

std::set<int> CFolderWatcher::TakeChanges() {
    constexpr int kMostReads = 64; // a folder that never rests holds nobody up
    std::set<int> watches;
    alignas(inotify_event) char buffer[16384];
    ssize_t size;
    for (int i = 0; i < kMostReads && (size = read(int(m_changes.socket()), buffer, sizeof buffer)) > 0; i++)
        for (const char* next = buffer; next < buffer + size;) {
            const auto* const event = reinterpret_cast<const inotify_event*>(next);
            // Many events of one folder count once. After an overflow of the kernel's queue the
            // set also holds -1.
            watches.insert(event->wd);
            next += sizeof *event + event->len;
        }
    // Events left by the limit on reads make the notifier fire again.
    m_changes.setEnabled(true);
    return watches;
}
