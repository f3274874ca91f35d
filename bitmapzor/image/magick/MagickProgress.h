#pragma once

#include <cstdint>

/// Hears how far an operation on pictures is: `offset` runs up to `span` - 1, and `text` names the step, such as
/// "Blur/Image". False asks it to stop. A handler is only ever called on the thread that added it.
using MagickProgressHandler = bool (*)(const char* text, int64_t offset, uint64_t span, void* clientData);

/// Each thread has a stack of handlers, of which the top one hears the reports; null hides those below.
void AddMagickHandler(MagickProgressHandler handler, void* clientData = nullptr);
/// Removes the top handler, whichever is named.
void RemoveMagickHandler(MagickProgressHandler handler = nullptr);

/// Tells the calling thread's handler; false when the operation is to stop.
bool ReportMagickProgress(const char* text, int64_t offset, uint64_t span);
/// The same, before a row of a loop; about a hundred rows of any picture are told.
bool ReportMagickRow(const char* text, int row, int rows);

/// Keeps a handler on the stack for a scope.
class CMagickHandlerScope {
public:
    explicit CMagickHandlerScope(MagickProgressHandler handler, void* clientData = nullptr) {
        AddMagickHandler(handler, clientData);
    }
    CMagickHandlerScope(const CMagickHandlerScope&) = delete;
    CMagickHandlerScope& operator=(const CMagickHandlerScope&) = delete;
    ~CMagickHandlerScope() { RemoveMagickHandler(); }
};

/// Tells whether the thread's handler has asked to stop since this was made. ImageMagick does not: it may leave half a
/// picture and report nothing.
class CMagickStopWatcher {
public:
    CMagickStopWatcher();
    bool WasStopped() const;

private:
    uint64_t m_stopsBefore;
};
