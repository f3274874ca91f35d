#pragma once

// Marks that one thread sets on itself or on another: a silent thread shows nothing to the user, a cancelled one ends
// its work at its next look. They end with their thread. Thread 0 is the calling one.

/// The calling thread's number, which no later thread of the process gets again.
unsigned long GetCurrentThreadId();

void SetSilentThread(bool on, unsigned long threadId = 0);
bool IsSilentThread(unsigned long threadId = 0);
void SetCancelThread(bool on, unsigned long threadId = 0);
/// Cheap enough to be asked in a loop.
bool ShouldCancelThread(unsigned long threadId = 0);
