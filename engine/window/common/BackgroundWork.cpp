/*
 * Runs one job on its own thread and brings its outcome back to the object's event loop. The
 * thread stays joinable until the posted call joins it, so IsRunning holds until just before
 * `end`, which may therefore start the next job.
 */
#include "engine/window/common/BackgroundWork.h"

#include "platform/ui/PostCall.h"
#include "zortools/foundation/text/Texts.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/threads/SignalStack.h"
#include "zortools/foundation/threads/ThreadMarks.h"

#include <QCoreApplication>

namespace {

CString Attempt(const std::function<void()>& work) {
    try {
        work();
        return {};
    } catch (const std::bad_alloc&) {
        return LoadStringW(TEXT_NO_MEMORY);
    } catch (const std::exception& error) {
        return FromUtf8(error.what());
    }
}

}

void CBackgroundWork::Start(std::function<void()> work, std::function<void(const CString&)> end) {
    Abandon();
    m_isCancelled = false;
    m_thread = std::thread([this, work = std::move(work), end = std::move(end)] {
        InstallSignalStack();
        SetSilentThread(true);
        m_threadId = GetCurrentThreadId();
        // Cancel sets the flag and then reads the id; here the id is set before the flag is read.
        // Whichever comes first, at least one side marks the thread.
        if (m_isCancelled) SetCancelThread(true);
        const CString failure = Attempt(work);
        m_threadId = 0;
        PostCall(this, [this, end, failure] {
            m_thread.join();
            end(failure);
        });
    });
}

void CBackgroundWork::Cancel() {
    m_isCancelled = true;
    if (const unsigned long thread = m_threadId) SetCancelThread(true, thread);
}

void CBackgroundWork::Abandon() {
    if (!IsRunning()) return;
    Cancel();
    m_thread.join();
    // The job may have posted its last call before the join. Left in the queue, that call would
    // join again and run `end`.
    QCoreApplication::removePostedEvents(this, QEvent::MetaCall);
}
