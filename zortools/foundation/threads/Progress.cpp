/*
 * Keeps a stack of progress callbacks for each thread, each with the last answer it gave to a
 * cancel question. Reports go to the top entry alone; without one they are dropped and count as
 * not cancelled.
 */
#include "zortools/foundation/threads/Progress.h"

#include <vector>

namespace {

struct Entry {
    ProcessProgressCallback callback;
    void* userData;
    bool isCancelled = false; // the last answer
};

thread_local std::vector<Entry> stack;

} // namespace

void progressPushCallback(ProcessProgressCallback callback, void* userData) { stack.push_back({callback, userData}); }

bool progressPopCallback() {
    // Read before the pop, because afterwards the top is the enclosing operation's entry with its
    // own answer.
    const bool isCancelled = progressUserCancel();
    if (!stack.empty()) stack.pop_back();
    return isCancelled;
}

bool progressCallCallback(uint32_t message, const ProcessProgressInfo& info) {
    if (stack.empty()) return false;
    // An index stays valid when such a push reallocates the vector, where a reference would
    // dangle.
    const size_t top = stack.size() - 1; // the callback may push others
    const bool answer = stack[top].callback(message, info, stack[top].userData);
    if (message & progressAskCancel) stack[top].isCancelled = answer;
    return answer;
}

ProcessProgressCallback progressGetCallback(void*& userData) {
    userData = stack.empty() ? nullptr : stack.back().userData;
    return stack.empty() ? nullptr : stack.back().callback;
}

bool progressUserCancel() { return !stack.empty() && stack.back().isCancelled; }
