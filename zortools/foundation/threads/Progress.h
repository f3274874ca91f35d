#pragma once

#include "platform/core/Text.h"

#include <cstdint>

/// How far a long operation is. Its producer keeps the record for as long as the operation runs.
struct ProcessProgressInfo {
    CString title;
    CString text;
    int minimum = 0;
    int maximum = 100;
    int position = 0;
};

/// What a progress call tells or asks; the bits combine.
enum ProgressMessage : uint32_t {
    progressTitle = 0x01,
    progressPosition = 0x02,
    progressRange = 0x04,
    progressText = 0x08,
    progressAskCancel = 0x10, // the callback answers true when the user wants to cancel
    progressEnd = 0x20,
};

using ProcessProgressCallback = bool (*)(uint32_t message, const ProcessProgressInfo& info, void* userData);

/// Whoever starts an operation pushes a callback; the code below it reports to the one on top, whoever shows it. The
/// stack belongs to the thread that runs the operations.
void progressPushCallback(ProcessProgressCallback callback, void* userData);
/// Whether the last question through the callback was answered with cancel.
bool progressPopCallback();
bool progressCallCallback(uint32_t message, const ProcessProgressInfo& info);
ProcessProgressCallback progressGetCallback(void*& userData);
/// The last answer to a question, without asking again.
bool progressUserCancel();

/// Leaves a callback on the stack for as long as it lives.
class CPushedProgress {
public:
    CPushedProgress(ProcessProgressCallback callback, void* userData) { progressPushCallback(callback, userData); }
    CPushedProgress(const CPushedProgress&) = delete;
    CPushedProgress& operator=(const CPushedProgress&) = delete;
    ~CPushedProgress() { progressPopCallback(); }
};

/// Counts a scope in `counter` for as long as it runs.
template <class Counter> class CPopValue {
public:
    explicit CPopValue(Counter& counter) : m_counter(counter) { ++m_counter; }
    CPopValue(const CPopValue&) = delete;
    CPopValue& operator=(const CPopValue&) = delete;
    ~CPopValue() { --m_counter; }

private:
    Counter& m_counter;
};
