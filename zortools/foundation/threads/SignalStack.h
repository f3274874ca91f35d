#pragma once

// A thread whose stack has run over can only tell of its crash from another one. Every worker calls
// `InstallSignalStack` first; the stack takes no memory until it is used, and ends with its thread.

/// False when the calling thread has one already.
bool InstallSignalStack();
/// False when it has none.
bool RemoveSignalStack();
