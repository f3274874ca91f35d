/*
 * Routes each question through one process-wide hook, guarded by a mutex, and falls back to a log
 * line and a table of default answers.
 */
#include "platform/core/Prompt.h"

#include "platform/core/TerminalText.h"

#include <cstdio>
#include <mutex>
#include <utility>

namespace {

std::mutex hookLock;
PromptHook currentHook; // empty: the log below

int LogPrompt(const Prompt& prompt) {
    const std::string text =
        ToTerminalText((prompt.caption.IsEmpty() ? CString() : prompt.caption + L": ") + prompt.text + L"\n");
    std::fwrite(text.data(), 1, text.size(), stderr);
    return GetDefaultAnswer(prompt.type);
}

}

PromptHook SetPromptHook(PromptHook hook) {
    const std::lock_guard lock(hookLock);
    return std::exchange(currentHook, std::move(hook));
}

int ShowPrompt(const Prompt& prompt) {
    PromptHook hook;
    {
        // Only the copy is made under the lock: a hook may wait long for its user, or call back
        // into these functions, which would deadlock. So a replaced hook may still be running.
        const std::lock_guard lock(hookLock);
        hook = currentHook;
    }
    return hook ? hook(prompt) : LogPrompt(prompt);
}

int GetDefaultAnswer(unsigned type) {
    // The column is the default button; where a box lacks a third, the first stands in.
    static constexpr int answers[][3] = {
        {IDOK, IDOK, IDOK},           // OK
        {IDOK, IDCANCEL, IDOK},       // OK, Cancel
        {IDABORT, IDRETRY, IDIGNORE}, // Abort, Retry, Ignore
        {IDYES, IDNO, IDCANCEL},      // Yes, No, Cancel
        {IDYES, IDNO, IDYES},         // Yes, No
        {IDRETRY, IDCANCEL, IDRETRY}, // Retry, Cancel
    };
    const unsigned box = type & MB_TYPEMASK;
    if (box >= std::size(answers)) return IDOK;
    // For example, 0x104 gives row 4 and column 1, so IDNO; 0x300 falls back to column 0.
    const unsigned button = (type & MB_DEFMASK) == MB_DEFBUTTON2 ? 1 : (type & MB_DEFMASK) == MB_DEFBUTTON3 ? 2 : 0;
    return answers[box][button];
}
