#pragma once

// For finding faults: a line for each event of the program's windows, in a new file "eventsLog<number>.txt" of the
// application's data folder. It is on disk at once, so a crash loses none, and starts over after 2000 lines. Keys are
// left out: they may spell a password. For the thread of the windows.

/// Does nothing while a log runs, or when its file cannot be made.
void LogEvents();
void UnlogEvents();
