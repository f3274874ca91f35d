#pragma once

#include "platform/core/Text.h"

#include <QSocketNotifier>

#include <functional>
#include <set>

/// Learns when entries of folders come, go or are renamed, and when volumes are mounted. Qt's own watcher can't be
/// given a name that is no UTF-8.
class CFolderWatcher {
public:
    /// `onChange` is called when there is something to take, and not again before it was taken.
    CFolderWatcher(std::function<void()> onChange, std::function<void()> onMount);
    ~CFolderWatcher();

    /// The number of the watch, the same for all paths of one folder; −1 when it can't be made.
    int Add(const CString& folder);
    void Remove(int watch);

    /// Stands for all watches, when there were more changes than the system could note.
    static constexpr int kAll = -1;
    /// The watches that saw a change since the last call.
    std::set<int> TakeChanges();

private:
    QSocketNotifier m_changes, m_mounts;
};
