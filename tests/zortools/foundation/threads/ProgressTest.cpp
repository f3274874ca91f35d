/*
 * Checks the stack of progress callbacks: a call reaches the one pushed last, and its answer to a
 * cancel question is remembered until it is popped.
 */
#include "zortools/foundation/threads/Progress.h"

#include <gtest/gtest.h>

namespace {

// Counts its calls and gives a fixed answer; the pointer passed at the push comes back as the last
// argument of Show.
struct Display {
    int calls = 0;
    bool answer = false;
    static bool Show(uint32_t, const ProcessProgressInfo&, void* display) {
        ++static_cast<Display*>(display)->calls;
        return static_cast<Display*>(display)->answer;
    }
};

} // namespace

TEST(Progress, GoesToTheCallbackOnTop) {
    const ProcessProgressInfo info;
    Display outer, inner{0, true};
    EXPECT_FALSE(progressCallCallback(progressAskCancel, info)); // nobody listens
    EXPECT_FALSE(progressUserCancel());

    progressPushCallback(Display::Show, &outer);
    progressPushCallback(Display::Show, &inner);
    EXPECT_TRUE(progressCallCallback(progressPosition, info));
    EXPECT_FALSE(progressUserCancel()); // that was no question
    progressCallCallback(progressPosition | progressAskCancel, info);
    EXPECT_TRUE(progressUserCancel());
    EXPECT_TRUE(progressPopCallback());
    // The remembered cancel went away with the callback that gave it.
    EXPECT_FALSE(progressUserCancel());
    // The pop returns whether a callback is left: true with outer remaining, false now that the
    // stack is empty.
    EXPECT_FALSE(progressPopCallback());
    EXPECT_EQ(outer.calls, 0);
    EXPECT_EQ(inner.calls, 2);
    EXPECT_FALSE(progressPopCallback());
}
