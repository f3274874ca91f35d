#pragma once

#include "platform/core/Text.h"

/// One line on the terminal that tells how far the work is. Elsewhere, as in a log file, it stays silent.
class CProgressLine {
public:
    CProgressLine();
    ~CProgressLine() { Clear(); }

    void SetText(const CString& text);
    void SetPercent(int percent);
    /// Makes room for other output; the line comes back with the next change.
    void Clear();

private:
    void Show();

    bool m_isTerminal;
    bool m_isShown = false;
    CString m_text;
    int m_percent = -1;
};
