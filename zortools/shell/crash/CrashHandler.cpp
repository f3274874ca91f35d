/*
 * Reports crashes by running a separate reporter program. Signals, terminate and failed
 * allocations lead to ReportFault, which uses the report that Prepare packed beforehand, so a
 * change to m_report must be followed by Prepare. Reports that the program asks for go through
 * ExceptionOccurs, which packs a fresh one. Both paths find the handler through g_handler and call
 * BeginReport, so that one thread reports at a time.
 */
#include "zortools/shell/crash/CrashHandler.h"

#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/threads/SignalStack.h"
#include "zortools/shell/crash/Reporter.h"

#include <atomic>
#include <poll.h>
#include <unistd.h>

namespace {

// OnSignal looks its type up here without checking for a miss, which works because its handlers
// are installed from this same table.
constexpr std::pair<int, CrashType> kSignals[] = {
    {SIGSEGV, CR_SIGSEGV}, {SIGBUS, CR_SIGBUS}, {SIGFPE, CR_SIGFPE}, {SIGILL, CR_SIGILL}, {SIGABRT, CR_SIGABRT}};

std::atomic<CCrashHandler*> g_handler = nullptr;
std::atomic<pid_t> g_reportingThread = 0;

/// One report at a time. False when the calling thread is inside one already.
bool BeginReport() {
    // A failed exchange writes the owner's thread into `other`, hence the reset to 0 before each
    // try. Another owner is waited for in steps of 10 ms; waiting for the own thread would never
    // end.
    for (pid_t other = 0; !g_reportingThread.compare_exchange_strong(other, gettid()); other = 0) {
        if (other == gettid()) return false;
        poll(nullptr, 0, 10);
    }
    return true;
}

uint64_t GetInstruction(const ucontext_t& context) {
#if defined(__x86_64__)
    return uint64_t(context.uc_mcontext.gregs[REG_RIP]);
#elif defined(__aarch64__)
    return context.uc_mcontext.pc;
#else
    return 0;
#endif
}

std::optional<CString> ToOptional(const wchar_t* text) { return text ? std::optional<CString>(text) : std::nullopt; }

void Generate(const EXCEPTION_POINTERS* pointers, unsigned mode, bool noCallback) {
    const _CR_EXCEPTION_INFO info{.pointers = pointers};
    if (CCrashHandler* handler = g_handler)
        handler->ExceptionOccurs(&info, noCallback ? mode | CRASH_NO_CALLBACK : mode);
}

}

// SetText packs the report before the handlers go in, so even the first fault finds it ready.
CCrashHandler::CCrashHandler(CrashCallback callback, const wchar_t* mailTo, const wchar_t* subject, unsigned flags)
    : m_process(getpid()), m_callback(callback), m_reporter(ToUtf8(GetApplicationPath(true)) + "ombrevax-reporter") {
    m_report.flags = flags;
    SetText(mailTo, subject);
    g_handler = this;
    SetProcessCPPExceptionHandlers();
    SetThreadCPPExceptionHandlers();
}

CCrashHandler::~CCrashHandler() {
    UnSetProcessCPPExceptionHandlers();
    UnSetThreadCPPExceptionHandlers();
    // A handler made later may have taken the place and keeps it.
    if (g_handler == this) g_handler = nullptr;
}

// Done ahead of a fault, since allocating memory is not safe in a signal handler.
void CCrashHandler::Prepare() {
    m_report.language = GetTextLanguage();
    m_report.program = GetApplicationPath(false);
    m_report.product = GetInternalProductName();
    m_packed = m_report.Pack();
}

void CCrashHandler::AddFiles(const CStringArray& files) {
    m_report.extraFiles.clear();
    for (const CString& file : files)
        if (fileExists(file)) m_report.extraFiles.Add(fileMakeAbsolutePath(fileGetCurrentDirectory(), file));
    Prepare();
}

void CCrashHandler::SetFlags(unsigned flags) {
    m_report.flags = flags;
    Prepare();
}

void CCrashHandler::SetText(const wchar_t* mailTo, const wchar_t* subject) {
    m_report.mailTo = mailTo;
    m_report.subject = subject;
    Prepare();
}

void CCrashHandler::ExceptionOccurs(const _CR_EXCEPTION_INFO* info, unsigned flags) {
    if (flags) SetFlags(flags);
    // The callback may still change the report, because it is packed after this; a false answer
    // drops it.
    if ((!WantsCallback() || m_callback(this)) && BeginReport()) {
        const EXCEPTION_POINTERS at =
            info->pointers ? *info->pointers : EXCEPTION_POINTERS{info->code, __builtin_return_address(0)};
        const CFault fault{getpid(),
                           gettid(),
                           info->type,
                           at.code,
                           info->fpeSubcode,
                           info->line,
                           reinterpret_cast<uintptr_t>(at.address),
                           info->pointers != nullptr};
        Prepare();
        CCrashReport report = m_report;
        report.expression = ToOptional(info->expression);
        report.function = ToOptional(info->function);
        report.sourceFile = ToOptional(info->file);
        CReporterInput(fault, report.Pack()).RunReporter(m_reporter.c_str(), true);
        g_reportingThread = 0;
    }
    // Outside the block, so the files are also forgotten when the callback refuses the report.
    AddFiles({}); // the user's model is no part of later reports
}

void CCrashHandler::ReportFault(CFault fault, bool isFatal) {
    const CCrashHandler* const handler = g_handler;
    // A forked child inherits the signal handlers, but its process number differs from m_process,
    // so it reports nothing.
    if (!handler || handler->m_process != getpid() || !BeginReport()) return;
    fault.process = getpid();
    fault.thread = gettid();
    CReporterInput input(fault, handler->m_packed);
    // The setters repack the report, so m_packed holds what the callback changed. Empty bytes
    // stand for its refusal.
    if (handler->WantsCallback())
        input.ReviseInCopy([] {
            CCrashHandler* const copy = g_handler;
            return copy->m_callback(copy) ? copy->m_packed : std::vector<std::byte>();
        });
    input.RunReporter(handler->m_reporter.c_str(), !isFatal);
    // After a fatal fault the turn is kept. When OnTerminate has reported and then aborts, SIGABRT
    // reaches OnSignal on the same thread, BeginReport returns false, and there is no second
    // report.
    if (!isFatal) g_reportingThread = 0;
}

void CCrashHandler::OnSignal(int signal, siginfo_t* info, void* context) {
    ReportFault({.type = std::ranges::find(kSignals, signal, &std::pair<int, CrashType>::first)->second,
                 .subcode = uint32_t(info->si_code),
                 .address = GetInstruction(*static_cast<ucontext_t*>(context)),
                 .hasPointers = signal != SIGABRT},
                true);
    // With the default action back, the raised signal ends the process with its own status instead
    // of coming here again.
    std::signal(signal, SIG_DFL);
    std::raise(signal); // arrives when this handler returns
}

void CCrashHandler::OnTerminate() {
    ReportFault({.type = CR_CPP_TERMINATE_CALL}, true);
    if (const CCrashHandler* handler = g_handler; handler && handler->m_formerTerminate)
        handler->m_formerTerminate(); // the usual one prints the exception
    std::abort();
}

void CCrashHandler::OnOutOfMemory() {
    ReportFault({.type = CR_CPP_NEW_OPERATOR_ERROR}, false);
    // A new handler that simply returned would make operator new try again, without end while
    // memory is short.
    throw std::bad_alloc();
}

void CCrashHandler::SetProcessCPPExceptionHandlers() {
    // The saved actions also tell that the handlers are in place. A second run would save OnSignal
    // as the former action, and it could then not be undone.
    if (!m_formerActions.empty()) return;
    struct sigaction action {};
    action.sa_sigaction = OnSignal;
    // SA_ONSTACK uses the thread's alternate stack, if it has installed one, so that a stack
    // overflow can be handled.
    action.sa_flags = SA_SIGINFO | SA_ONSTACK;
    for (const auto& [signal, type] : kSignals) {
        struct sigaction former {};
        sigaction(signal, &action, &former);
        m_formerActions.emplace_back(signal, former);
    }
    m_formerTerminate = std::set_terminate(OnTerminate);
    m_formerNew = std::set_new_handler(OnOutOfMemory);
}

void CCrashHandler::UnSetProcessCPPExceptionHandlers() {
    if (m_formerActions.empty()) return;
    for (const auto& [signal, former] : m_formerActions) sigaction(signal, &former, nullptr);
    m_formerActions.clear();
    std::set_terminate(m_formerTerminate);
    std::set_new_handler(m_formerNew);
}

int CCrashHandler::SetThreadCPPExceptionHandlers() { return InstallSignalStack(); }
int CCrashHandler::UnSetThreadCPPExceptionHandlers() { return RemoveSignalStack(); }

void CrashInstall(CrashCallback callback, const wchar_t* mailTo, const wchar_t* subject, unsigned flags) {
    // The constructor enters the new handler in g_handler, where CrashUninstall finds it to
    // delete. Later calls just change the settings of the present one.
    CCrashHandler* const handler = g_handler ? g_handler.load() : new CCrashHandler;
    handler->SetCallback(callback);
    handler->SetFlags(flags);
    handler->SetText(mailTo, subject);
}

void CrashUninstall() { delete g_handler.load(); }

CCrashHandler* CrashGetHandler() { return g_handler; }

void CrashThreadInstall() {
    if (CCrashHandler* handler = g_handler) handler->SetThreadCPPExceptionHandlers();
}

void CrashThreadUninstall() {
    if (CCrashHandler* handler = g_handler) handler->UnSetThreadCPPExceptionHandlers();
}

void CrashGenerateErrorReport(const EXCEPTION_POINTERS* pointers, bool noCallback) {
    Generate(pointers, CRASH_REPORT, noCallback);
}

void CrashGenerateFilesErrorReport(const CStringArray& files, const EXCEPTION_POINTERS* pointers, bool noCallback) {
    // Must come before Generate, as ExceptionOccurs packs the files and then clears them.
    if (CCrashHandler* handler = g_handler) handler->AddFiles(files);
    Generate(pointers, CRASH_FILE_REPORT, noCallback);
}
