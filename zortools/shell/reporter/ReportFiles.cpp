/*
 * Puts a crash report on disk: the dump, the log and a zip of them with the extra files. The dump
 * is made first, as it also yields the modules that the log lists. Writing and packing then happen
 * under a lock on the folder and a narrow umask, and the report receives the paths for whoever
 * shows it later.
 */
#include "zortools/shell/reporter/ReportFiles.h"

#include "platform/core/Exceptions.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/Zip.h"
#include "zortools/foundation/text/UserTexts.h"

#include <fcntl.h>
#include <fstream>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// 10 MiB, or 10485760 bytes; a file of just that size is already left out.
constexpr uint64_t kTooLargeToMail = 10 << 20;

// The umask shapes only files that are newly created; an old one would keep its mode when
// overwritten.
void WriteAnew(const CString& path, const std::string& text) {
    unlink(ToUtf8(path).c_str()); // with its rights
    std::ofstream(ToUtf8(path), std::ios::binary) << text;
}

bool WriteZip(const CCrashReport& report) {
    try {
        CZip zip;
        zip.Open(report.zip, CZip::CREATE);
        for (const CReportFile& file : report.files) {
            if (fileGetSize(file.path) >= kTooLargeToMail || !fileCheckAccess(file.path, ACCESS_READ)) continue;
            const CString name = fileStripPath(file.path);
            CString free = name;
            // Files from different folders may share a name: the second gets " (2)" before its
            // extension, the next " (3)".
            for (int number = 2; zip.FindFile(free, CZip::CASE_SENSITIVE) >= 0; number++)
                free = fileStripPathAndExtension(name) + FormatString(L" (%d)", number) + fileGetExtension(name);
            zip.AddNewFile(file.path, free.GetString());
        }
        zip.Close();
    } catch (const CFileException&) {
        return false;
    }
    return fileExists(report.zip);
}

}

bool WriteReport(const CFault& fault, CCrashReport& report) {
    std::vector<CModule> modules;
    const std::string dump = MakeCrashDump(fault, modules);

    const CString folder = GetCommonApplicationDataPath(), stem = folder + GetInternalProductName();
    const int lock = open(ToUtf8(folder).c_str(), O_RDONLY | O_CLOEXEC); // other reporters use the same names
    flock(lock, LOCK_EX);
    // Takes all rights from group and others, so the streams create their files with mode 0600.
    const mode_t usualMask = umask(S_IRWXG | S_IRWXO);
    WriteAnew(stem + L".dmp", dump);
    WriteAnew(stem + L".xml", MakeCrashLog(fault, report, modules));
    for (const CString& file : report.extraFiles) report.files.push_back({file, LoadStringW(TEXT_FILE_TO_DEBUG)});
    report.files.push_back({stem + L".dmp", LoadStringW(TEXT_CRASH_DUMP)});
    report.files.push_back({stem + L".xml", LoadStringW(TEXT_CRASH_LOG)});
    report.zip = fileCreateUniqueName(folder + (report.IsFileReport() ? L"DebugFileReport.zip" : L"DebugReport.zip"));
    const bool isWritten = WriteZip(report);
    umask(usualMask);
    // Closing the descriptor also gives up the lock, by now with the zip complete.
    close(lock);
    return isWritten;
}
