#pragma once

#include "zortools/shell/crash/CrashReport.h"

#include <csignal>
#include <exception>
#include <new>

class CCrashHandler;

/// May change the handler's flags and files; 0 drops the report. After a crash it runs in a copy of the process that
/// has only the faulting thread, and is ended when it hangs.
using CrashCallback = int (*)(CCrashHandler* handler);

/// The instruction that a report blames.
struct EXCEPTION_POINTERS {
    uint32_t code = 0;
    const void* address = nullptr;
};

struct _CR_EXCEPTION_INFO {
    const EXCEPTION_POINTERS* pointers = nullptr;
    CrashType type = CR_STRUCTURED_EXCEPTION;
    uint32_t code = 0, fpeSubcode = 0;
    const wchar_t *expression = nullptr, *function = nullptr, *file = nullptr;
    uint32_t line = 0;
};

/// Has "ombrevax-reporter", which lies beside the program, write and offer a report when the process crashes. The
/// process then dies by its signal; after a failed allocation it goes on with `std::bad_alloc`. Requests to stop are no
/// crashes. A process has one handler, which its main thread makes, changes and deletes.
class CCrashHandler {
public:
    static constexpr unsigned kCrashFlags = CRASH_EXITS | +CRASH_REPORT, kFileFlags = CRASH_EXITS | +CRASH_FILE_REPORT;

    explicit CCrashHandler(CrashCallback callback = nullptr, const wchar_t* mailTo = nullptr,
                           const wchar_t* subject = nullptr, unsigned flags = kCrashFlags);
    CCrashHandler(const CCrashHandler&) = delete;
    virtual ~CCrashHandler();

    /// Makes those that exist the files of the next report, in the place of the former ones.
    void AddFiles(const CStringArray& files);
    void SetCallback(CrashCallback callback) { m_callback = callback; }
    void SetFlags(unsigned flags);
    void SetText(const wchar_t* mailTo, const wchar_t* subject);
    /// Without the mode.
    unsigned GetFlags() const { return m_report.flags & ~CRASH_MODE_MASK; }
    _HandlerCrashMode GetMode() const { return _HandlerCrashMode(m_report.flags & CRASH_MODE_MASK); }

    /// Reports from a sound process, and returns when the user is done. Flags other than 0 replace the handler's.
    void ExceptionOccurs(const _CR_EXCEPTION_INFO* info, unsigned flags);

    void SetProcessCPPExceptionHandlers();
    void UnSetProcessCPPExceptionHandlers();
    /// For the calling thread; 1 when that changed something.
    int SetThreadCPPExceptionHandlers();
    int UnSetThreadCPPExceptionHandlers();

private:
    static void OnSignal(int signal, siginfo_t* info, void* context);
    static void OnTerminate();
    static void OnOutOfMemory();
    /// Takes no memory. When `isFatal`, no other report follows.
    static void ReportFault(CFault fault, bool isFatal);
    bool WantsCallback() const { return m_callback && !(m_report.flags & CRASH_NO_CALLBACK); }
    void Prepare();

    int m_process;
    CrashCallback m_callback;
    CCrashReport m_report;
    std::vector<std::byte> m_packed; // that report, ready for a moment without a heap
    std::string m_reporter;

    std::vector<std::pair<int, struct sigaction>> m_formerActions;
    std::terminate_handler m_formerTerminate = nullptr;
    std::new_handler m_formerNew = nullptr;
};

/// Makes the handler, or changes the one there is.
void CrashInstall(CrashCallback callback, const wchar_t* mailTo, const wchar_t* subject, unsigned flags);
void CrashUninstall();
/// Null without one; then the functions below do nothing.
CCrashHandler* CrashGetHandler();

/// For threads that `InstallSignalStack` has not prepared.
void CrashThreadInstall();
void CrashThreadUninstall();

void CrashGenerateErrorReport(const EXCEPTION_POINTERS* pointers, bool noCallback);
void CrashGenerateFilesErrorReport(const CStringArray& files, const EXCEPTION_POINTERS* pointers, bool noCallback);
