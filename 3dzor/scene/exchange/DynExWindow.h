#pragma once

#include "3dzor/scene/exchange/ExchangeSocket.h"
#include "platform/core/Numbers.h"

#include <chrono>
#include <functional>

class CArchiveEx;
class CMemFile;

enum EXCHANGE_KIND : uint32_t {
    EXCHANGE_REPLY = 0,      ///< closes every other message: its result as 32 bits, then a text in UTF-8
    EXCHANGE_READ = 1,       ///< a raw record that names a file
    EXCHANGE_BEGIN_SCAN = 2, ///< a series of requests begins
    EXCHANGE_END_SCAN = 3,
    EXCHANGE_ANSWER = 4, ///< the cookie of a read request, and the scene
    EXCHANGE_SCENE = 5,  ///< to a client a record and the scene to write; from a server the scene alone
    EXCHANGE_BITMAP = 6, ///< a record, the length of the image block, and the block
    EXCHANGE_QUIT = 7,
};

/// Keys of the records.
enum EXCHANGE_KEY : uint32_t {
    EXCHANGE_PATH = "PATH"_4cc,
    EXCHANGE_FILLED = "FILL"_4cc,       ///< takes the bytes of a scene to write; the sender puts it in its place
    EXCHANGE_FLAGS = "IOFG"_4cc,        ///< of the import or export
    EXCHANGE_PARSER_FLAGS = "PRFG"_4cc, ///< of the `CFileIo`
    EXCHANGE_COOKIE = "3DPR"_4cc,
    EXCHANGE_LANGUAGE = "LANG"_4cc, ///< the `TextLanguage` in which the reply's text is wanted
    EXCHANGE_AS_BITMAP = "ASBM"_4cc,
    EXCHANGE_BITMAP_SIZE = "BMSZ"_4cc,
    EXCHANGE_VIEW_SETTINGS = "VWST"_4cc,
};

struct CExchangeReply {
    int32_t result = 0; ///< 1 handled, 0 not; for a scene to write, an `IO_FILE_RESULT`
    CString text{};     ///< why it failed, or warnings, one a line
};

/// What receives messages between programs. It is no window on the screen, and works on the thread that calls it.
class CDynExWindow {
public:
    virtual ~CDynExWindow() = default;

    /// Nobody new can reach it afterwards; those who did are still served.
    void DestroyWindow();
    bool IsListening() const { return m_listener.GetDescriptor() >= 0; }
    bool HasConnections() const { return !m_connections.empty(); }

    /// Handles all messages that wait.
    void PumpMessages();
    /// Waits for messages and handles them; false when the time has passed with nothing happening.
    bool WaitForMessages(std::chrono::milliseconds longest);

    /// Answers go back through `sender`.
    virtual CExchangeReply OnCopyData(CExchangeConnection& sender, uint32_t kind, std::span<const std::byte> data) = 0;
    /// Whether it takes messages from others while it waits for the reply to one of its own.
    virtual bool ServesWhileSending() const { return false; }

protected:
    CExchangeListener::Outcome Listen(const CString& ownClass) { return m_listener.Start(ownClass); }

    CString m_peerClass;

private:
    friend int SendInfoToWnd(CDynExWindow*, CExchangeConnection*, uint32_t, std::span<const std::byte>,
                             CExchangeReply*);

    /// Also returns when `awaited` can be read, which the flag then tells.
    bool Wait(std::chrono::milliseconds longest, int awaited, bool& isAwaitedReady);

    CExchangeListener m_listener;
    std::vector<CExchangeConnection> m_connections; // but for those whose message is being handled
};

/// Sends a message and waits, without a limit, until it has been handled; what the receiver sends back meanwhile goes
/// to `sender`, which may be null. Returns 1 then, and 0 when there is no receiver or the connection ends first. A
/// cancel of the thread ends the wait for a read request.
int SendInfoToWnd(CDynExWindow* sender, CExchangeConnection* receiver, uint32_t kind, std::span<const std::byte> data,
                  CExchangeReply* reply = nullptr);
/// The same for a file's bytes, 0 when it has none. Without a receiver they go to the window of the class.
int SendFileToWnd(CDynExWindow* sender, const CMemFile& file, const CString& peerClass, uint32_t kind,
                  CExchangeConnection* receiver = nullptr, CExchangeReply* reply = nullptr);

/// Run a function on an archive over a payload; false when it threw.
bool StorePayload(CMemFile& file, const std::function<void(CArchiveEx&)>& store);
bool LoadPayload(std::span<const std::byte> data, const std::function<void(CArchiveEx&)>& load);
