/*
 * Measures elapsed time and looks for a running program by walking the entries of /proc.
 */
#include "zortools/foundation/application/ProcessTools.h"

#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/MessageBox.h"

#include <filesystem>

unsigned CProfileTimer::End(const CString& title) const {
    const std::chrono::duration<double> seconds = std::chrono::steady_clock::now() - m_start;
    // Fractions are cut off, so 1.2349 seconds give 1234. The time is taken before any box opens
    // and does not include it.
    const auto milliseconds = static_cast<unsigned>(seconds.count() * 1000);
    if (!title.IsEmpty())
        CMessageBox(FormatString(L"******** %s ********\n%d ms %.4f s\n", title, milliseconds, seconds.count()));
    return milliseconds;
}

bool IsProcessExists(const CString& name) {
    // Both sides are reduced to a bare name, so "/usr/bin/Tool.bin" matches "tool".
    const auto toName = [](const CString& path) { return fileRemoveExtension(path.Mid(path.ReverseFind(L'/') + 1)); };
    std::error_code failure;
    for (std::filesystem::directory_iterator process("/proc", failure), end; !failure && process != end;
         process.increment(failure)) {
        // Kept apart from failure: entries without a readable exe link are skipped and do not end
        // the search.
        std::error_code unreadable;
        const auto program = std::filesystem::read_symlink(process->path() / "exe", unreadable);
        if (!unreadable && toName(FromUtf8(program.native())).CompareNoCase(toName(name)) == 0) return true;
    }
    return false;
}
