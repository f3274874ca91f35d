/*
 * Checks how worker threads are counted, asked to end and waited for. The workers loop until they
 * see the request, so a request that gets lost shows up as a test that hangs. The last test lets
 * two workers share a counter under a lock.
 */
#include "zortools/foundation/threads/CustomThread.h"

#include "zortools/foundation/threads/CriticalSection.h"
#include "zortools/foundation/threads/ThreadMarks.h"

#include <gtest/gtest.h>

namespace {

void WorkUntilAsked(const CCustomThread& thread) {
    while (!thread.MustTerminate()) std::this_thread::yield();
}

} // namespace

TEST(CustomThread, EndsWhenAsked) {
    CCustomThread::WaitEndOfThreads(); // there is none
    CCustomThread one(WorkUntilAsked), other(WorkUntilAsked);
    EXPECT_EQ(CCustomThread::GetRunningThreadCount(), 2u);
    one.StopThread();
    while (CCustomThread::GetRunningThreadCount() > 1) std::this_thread::yield();
    // StopThread asks its own thread and leaves the other one running.
    EXPECT_FALSE(other.MustTerminate());
    CCustomThread::WaitEndOfThreads();
    EXPECT_EQ(CCustomThread::GetRunningThreadCount(), 0u);
    EXPECT_FALSE(other.MustTerminate()); // later workers run normally
    // The work ends just on request, so the destructor has to ask for the end before it waits.
    CCustomThread ended(WorkUntilAsked); // by its own end
}

TEST(CustomThread, IsFoundAndAskedWithoutItsObject) {
    EXPECT_EQ(CCustomThread::GetRunningThreadID(), CCustomThread::kNoThread);
    CCustomThread cancelled([](const CCustomThread&) {
        while (!ShouldCancelThread()) std::this_thread::yield();
    });
    CCustomThread asked(WorkUntilAsked);
    SetCancelThread(true, CCustomThread::GetRunningThreadID());
    CCustomThread::AskForThreadsEnd();
    EXPECT_TRUE(asked.MustTerminate());
    // A thread started after the general request is not affected by it.
    const CCustomThread later(WorkUntilAsked);
    EXPECT_FALSE(later.MustTerminate());
}

TEST(SingleLock, HoldsTheLockForItsScope) {
    CXCriticalSection section;
    int count = 0;
    const auto add = [&](const CCustomThread&) {
        for (int i = 0; i < 10'000; ++i) {
            // The same thread takes the section twice, which would block for ever if the lock were
            // not recursive.
            CXSingleLock outer(section), inner(section);
            ++count;
        }
    };
    { CCustomThread one(add), other(add); }
    // The counter is a plain int, so the full sum needs the lock to keep the two threads apart.
    // The block above has ended both threads by now.
    EXPECT_EQ(count, 20'000);
    EXPECT_FALSE(section.IsLocked());
}
