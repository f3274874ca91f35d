/*
 * Serves other programs that want Maya files read or written. Run sets up the libraries, the crash
 * handler and the window, handles messages until the window closes or has been idle too long, and
 * then takes everything down. While a request is handled, ReadScene notes the file name in the
 * profile and ReceiveScene notes the scene in a member. A crash callback has no other way to learn
 * what was going on, and reaches both notes through g_window.
 */
#include "mayaconverter/application/MayaApp.h"

#include "3dzor/scene/3DZor.h"
#include "3dzor/scene/exchange/MayaProcess.h"
#include "3dzor/scene/io/3DIo.h"
#include "mayaconverter/conversion/MayaFiles.h"
#include "platform/core/Settings.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/application/ZorTools.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/io/PluginLoader.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/shell/crash/CrashHandler.h"

using namespace std::chrono_literals;

namespace {

constexpr wchar_t kSection[] = L"settings", kFileBeingRead[] = L"readfile";

CMayaClientWindow* g_window = nullptr; // while the crash handler is installed

int MayaCrashCallback(CCrashHandler* handler) {
    const CStringArray files = g_window->CollectCrashFiles();
    handler->SetFlags(files.IsEmpty() ? CCrashHandler::kCrashFlags : CCrashHandler::kFileFlags);
    handler->AddFiles(files);
    return 1;
}

/// One line for each entry.
CString GetLines(const CIoOptions& log) {
    // Plain information is left out. A line break inside an entry becomes a space, so "a\nb" stays
    // one line, "a b".
    CStringArray lines;
    for (const IoLogInfo& entry : log.GetLog())
        if (entry.level != IoLogInfo::information) lines[lines.Add(entry.text)].Replace(L'\n', L' ');
    return Join(lines, L"\n");
}

}

CExchangeReply CMayaClientWindow::OnCopyData(CExchangeConnection& sender, uint32_t kind,
                                             std::span<const std::byte> data) {
    // Set before the base class handles the request, because ReceiveScene asks the sender whether
    // it has left.
    m_sender = &sender;
    CExchangeReply reply = CDynExClientWindow::OnCopyData(sender, kind, data);
    // Taken after the work, so that the time a long request needs does not count as idle.
    m_lastActivity = std::chrono::steady_clock::now();
    // Only EXCHANGE_SCENE keeps the result of the base class.
    if (kind != EXCHANGE_SCENE) reply.result = 1;
    return reply;
}

C3DScene* CMayaClientWindow::ReadScene(const CString& file, bool, bool) {
    SetTextLanguage(GetPeerLanguage());
    CIoOptions log(true);
    // The entry is there just while the file is being read, so one that is found after a crash
    // names the file at fault or at least in use.
    WriteProfileString(kSection, kFileBeingRead, file);
    C3DScene* const scene = ReadMayaFile(file, log);
    WriteProfileString(kSection, kFileBeingRead, {});
    SetReplyText(GetLines(log));
    return scene;
}

IO_FILE_RESULT CMayaClientWindow::ReceiveScene(const CString& file, C3DScene* scene, bool, bool) {
    SetTextLanguage(GetPeerLanguage());
    CIoOptions log(false);
    // Borrowed for the time of the write, and cleared before the function returns. The callback
    // below turns false once the sender has left.
    m_beingWritten = scene;
    const IO_FILE_RESULT result =
        WriteMayaFile(file, *scene, log, GetFilledFile(), [this] { return !m_sender->IsLeft(); });
    m_beingWritten = nullptr;
    SetReplyText(GetLines(log));
    return result;
}

CStringArray CMayaClientWindow::CollectCrashFiles() {
    CStringArray files;
    if (const CString read = GetProfileString(kSection, kFileBeingRead); fileExists(read)) files.Add(read);
    // Cleared here since ReadScene did not get to do it; otherwise a later report would carry the
    // same file.
    WriteProfileString(kSection, kFileBeingRead, {});
    if (m_beingWritten) {
        const CString dump = fileCreateTmpName(L"MayaExchange.obj");
        // The scene joins the report only if it could be saved.
        if (C3DIo(CFileNameSpec(dump, 0), FILE_PARSER_SILENT).Save(false, m_beingWritten, nullptr)) files.Add(dump);
    }
    return files;
}

int CMayaApp::Run(CString applicationFolder) {
    const bool hasStarted = InitInstance(std::move(applicationFolder));
    if (hasStarted) Serve();
    ExitInstance();
    // A taken window name gets its own status, so that the caller can tell a converter that
    // already runs from a failed start. ExitInstance has run in either case.
    return hasStarted ? EXIT_SUCCESS : m_window.IsNameTaken() ? kMayaConverterRuns : EXIT_FAILURE;
}

bool CMayaApp::InitInstance(CString applicationFolder) {
    SetProfileName(L"Brindlex", GetApplicationName(true));
    InitZorTools();
    // Quotes go first, or the slash would be added behind one.
    applicationFolder.Remove(L'"');
    fileSlashTerminate(applicationFolder);
    if (fileDirectoryExists(applicationFolder)) {
        // The plugins of the calling application are preferred, but if their directory does not
        // exist, the usual one is put back.
        const CString usual = GetPluginsDirectory();
        SetPluginsDirectory(applicationFolder);
        if (!fileDirectoryExists(GetPluginsDirectory())) SetPluginsDirectory(usual);
    }
    FilterPlugins("WAVF"_4cc); // for the report of a crash
    Init3DZor(INIT_3DZOR_NO_COMMANDS);
    // Set before the handler is installed, as the callback uses the pointer unchecked.
    g_window = &m_window;
    CrashInstall(MayaCrashCallback, nullptr, nullptr, CCrashHandler::kCrashFlags);
    // Comes last, so that the libraries and the crash handler are ready when the first request
    // arrives.
    return m_window.Create(kMayaClientClass, kMayaServerClass);
}

void CMayaApp::Serve() {
    while (m_window.IsListening()) {
        // With the default of 15 seconds and 4 seconds idle, the wait is at most 11 seconds. It is
        // rounded up, since a rest of 0.4 ms cut to 0 would make the loop spin.
        const auto idle = std::chrono::steady_clock::now() - m_window.GetLastActivity();
        if (idle > m_idleTime)
            m_window.DestroyWindow();
        else
            m_window.WaitForMessages(std::chrono::ceil<std::chrono::milliseconds>(m_idleTime - idle));
    }
    // Other programs may have got through just before the end.
    constexpr auto kPatience = 2s;
    // Ends when no connection is left or a wait of up to two seconds returns false.
    while (m_window.HasConnections() && m_window.WaitForMessages(kPatience)) {
    }
}

// Undoes InitInstance in reverse. The crash handler goes first, because its callback still uses
// the libraries closed after it.
void CMayaApp::ExitInstance() {
    CrashUninstall();
    Close3DZor(INIT_3DZOR_NO_COMMANDS);
    CloseZorTools();
}
