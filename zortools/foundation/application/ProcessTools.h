#pragma once

#include "platform/core/Text.h"

#include <chrono>

/// A stopwatch that shows its time.
class CProfileTimer {
public:
    void Start() { m_start = std::chrono::steady_clock::now(); }
    /// The milliseconds since `Start`. With a title, they are shown to the user.
    unsigned End(const CString& title = {}) const;

private:
    std::chrono::steady_clock::time_point m_start = std::chrono::steady_clock::now();
};

/// Whether a program of that name runs; folder, extension and letter case don't count.
bool IsProcessExists(const CString& name);
