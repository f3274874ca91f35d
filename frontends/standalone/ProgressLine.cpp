/*
 * Keeps one line of standard error up to date by erasing and rewriting it in place. A new text or
 * a changed percentage redraws it, and Clear removes it before other output; what it says is
 * remembered, so the next change shows it whole again.
 */
#include "frontends/standalone/ProgressLine.h"

#include "platform/core/TerminalText.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/text/UserTexts.h"

#include <cstdio>
#include <unistd.h>

// Standard error is what counts, since the line is written there; standard output may be
// redirected meanwhile.
CProgressLine::CProgressLine() : m_isTerminal(isatty(STDERR_FILENO)) {}

void CProgressLine::SetText(const CString& text) {
    m_text = text;
    // The old percentage belongs to the old text. With -1 none is shown, and the next one differs
    // even if it is 0.
    m_percent = -1;
    Show();
}

void CProgressLine::SetPercent(int percent) {
    // Progress may be reported far more often than the whole percentage changes; equal values
    // cause no output.
    if (percent == m_percent) return;
    m_percent = percent;
    Show();
}

void CProgressLine::Show() {
    if (!m_isTerminal) return;
    const CString percent = m_percent < 0 ? CString() : FormatString(L" %d %%", m_percent);
    // The return and the erase sequence work on one row, so the text must not wrap. 70 characters
    // and " 100 %" make 76, which fits a terminal of 80 columns.
    std::fputs(("\r\033[K" + ToTerminalText(m_text.Left(70) + percent)).c_str(), stderr);
    m_isShown = true;
}

void CProgressLine::Clear() {
    // The flag is set only after output to a terminal, so no control sequence ends up in a log
    // file, and a second call writes nothing.
    if (m_isShown) std::fputs("\r\033[K", stderr);
    m_isShown = false;
}
