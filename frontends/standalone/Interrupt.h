#pragma once

/// Turns Ctrl+C and requests to end into a wish that the work asks for, so that it can clean up behind itself.
/// Made once, by the main thread, before any other thread starts.
class CInterrupt {
public:
    CInterrupt();
    static bool IsRequested();
    /// Ends the process the way the user wanted it to end, so that the shell knows; returns when nobody did.
    static void EndAsRequested();
};
