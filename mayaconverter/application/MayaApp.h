#pragma once

#include "3dzor/scene/exchange/DynExClientWindow.h"

/// Reads and writes the Maya files that other programs ask for, one request after the other.
class CMayaClientWindow : public CDynExClientWindow {
public:
    CExchangeReply OnCopyData(CExchangeConnection& sender, uint32_t kind, std::span<const std::byte> data) override;

    std::chrono::steady_clock::time_point GetLastActivity() const { return m_lastActivity; }
    /// What a report of a crash should carry: the file being read, or the scene being written as a temporary file.
    CStringArray CollectCrashFiles();

protected:
    C3DScene* ReadScene(const CString& file, bool option, bool silent) override;
    IO_FILE_RESULT ReceiveScene(const CString& file, C3DScene* scene, bool update, bool silent) override;

private:
    std::chrono::steady_clock::time_point m_lastActivity = std::chrono::steady_clock::now();
    C3DScene* m_beingWritten = nullptr;
    const CExchangeConnection* m_sender = nullptr; // of the request that is being answered
};

/// The converter program. It serves until it is told to quit or has had no request for a while.
class CMayaApp {
public:
    explicit CMayaApp(std::chrono::milliseconds idleTime = std::chrono::seconds(15)) : m_idleTime(idleTime) {}

    /// Returns the exit status. The folder is that of the application that started it, or empty.
    int Run(CString applicationFolder);

private:
    bool InitInstance(CString applicationFolder);
    void Serve();
    void ExitInstance();

    std::chrono::milliseconds m_idleTime;
    CMayaClientWindow m_window;
};
