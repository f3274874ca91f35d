/*
 * Exchanges messages between programs on the thread that calls. Wait watches the listener and the
 * open connections and handles at most one message per call, which Answer closes with a reply
 * frame. SendInfoToWnd sends a message and stays until its reply comes, handling what arrives
 * meanwhile, so handlers can nest. A connection whose message is being handled is out of
 * m_connections for that time.
 */
#include "3dzor/scene/exchange/DynExWindow.h"

#include "platform/core/ByteReader.h"
#include "zortools/foundation/containers/ArchiveEx.h"
#include "zortools/foundation/threads/ThreadMarks.h"

#include <cerrno>
#include <poll.h>

using namespace std::chrono_literals;

namespace {

// With no window the default reply, result 0, still goes out, as the other side waits for one.
void Answer(CDynExWindow* window, CExchangeConnection& connection, const CExchangeFrame& frame) {
    const CExchangeReply reply = window ? window->OnCopyData(connection, frame.kind, frame.payload) : CExchangeReply();
    const std::string bytes = std::string(reinterpret_cast<const char*>(&reply.result), 4) + ToUtf8(reply.text);
    connection.Send(EXCHANGE_REPLY, std::as_bytes(std::span(bytes)));
}

bool RunOnArchive(CFile& file, CArchive::Mode mode, const std::function<void(CArchiveEx&)>& body) {
    try {
        CArchiveEx archive(&file, mode);
        body(archive);
        // Closing inside the try lets an error at the end of the archive count as a failure too.
        archive.Close();
        return true;
    } catch (const std::exception&) {
        return false;
    }
}

}

void CDynExWindow::DestroyWindow() { std::ranges::move(m_listener.Stop(), std::back_inserter(m_connections)); }

void CDynExWindow::PumpMessages() {
    while (WaitForMessages(0ms)) {
    }
}

bool CDynExWindow::WaitForMessages(std::chrono::milliseconds longest) {
    bool unused = false;
    return Wait(longest, -1, unused);
}

bool CDynExWindow::Wait(std::chrono::milliseconds longest, int awaited, bool& isAwaitedReady) {
    // Poll skips negative descriptors, so a missing awaited one or listener keeps its slot and the
    // connections start at index 2.
    std::vector<pollfd> watched{{awaited, POLLIN, 0}, {m_listener.GetDescriptor(), POLLIN, 0}};
    for (const CExchangeConnection& connection : m_connections)
        watched.push_back({connection.GetDescriptor(), POLLIN, 0});
    const int ready = poll(watched.data(), watched.size(), int(longest.count()));
    // A signal counts as something happening, so that callers try again; a timeout gives false.
    if (ready <= 0) return ready < 0 && errno == EINTR;
    isAwaitedReady = watched[0].revents != 0;
    // New connections go to the end, so the places found below from the older list still fit.
    if (watched[1].revents) std::ranges::move(m_listener.Accept(), std::back_inserter(m_connections));

    // One at a time, as handling a message may come here again; then it waits behind the others.
    const auto first = std::find_if(watched.begin() + 2, watched.end(), [](const pollfd& one) { return one.revents; });
    if (first == watched.end()) return true;
    // Index 3 in the watched list is connection 1. It is moved out because a nested wait can
    // change the vector, and must not read from this conversation.
    const auto place = m_connections.begin() + (first - watched.begin() - 2);
    CExchangeConnection connection = std::move(*place);
    m_connections.erase(place);
    if (const auto frame = connection.Receive(); frame && frame->kind != EXCHANGE_REPLY)
        Answer(this, connection, *frame);
    // One that failed is closed and goes here; the others go to the end, so that a busy peer does
    // not keep the rest waiting.
    if (connection) m_connections.push_back(std::move(connection));
    return true;
}

int SendInfoToWnd(CDynExWindow* sender, CExchangeConnection* receiver, uint32_t kind, std::span<const std::byte> data,
                  CExchangeReply* reply) {
    constexpr auto kLookForCancel = 100ms;
    const bool isLong = kind == EXCHANGE_READ || kind == EXCHANGE_SCENE;
    if (!receiver || !receiver->Send(kind, data)) return 0;
    while (*receiver && !(isLong && ShouldCancelThread())) {
        bool isReady = false;
        if (pollfd watched{receiver->GetDescriptor(), POLLIN, 0}; sender && sender->ServesWhileSending())
            sender->Wait(kLookForCancel, watched.fd, isReady);
        else
            isReady = poll(&watched, 1, int(kLookForCancel.count())) > 0;
        const std::optional<CExchangeFrame> frame = isReady ? receiver->Receive() : std::nullopt;
        // Either nothing came within 100 ms or the connection has closed, which the loop's
        // condition then finds.
        if (!frame) continue;
        if (frame->kind != EXCHANGE_REPLY) {
            Answer(sender, *receiver, *frame);
            continue;
        }
        CByteReader in(frame->payload);
        const int32_t result = in.I32();
        if (reply) *reply = {result, FromUtf8(in.Text(in.BytesLeft()))};
        return 1;
    }
    // After a cancel the reply may still come, and would be taken for that of the next message on
    // this connection.
    receiver->Close();
    return 0;
}

int SendFileToWnd(CDynExWindow* sender, const CMemFile& file, const CString& peerClass, uint32_t kind,
                  CExchangeConnection* receiver, CExchangeReply* reply) {
    if (file.GetBytes().empty()) return 0;
    // Without a receiver the connection is opened for this one message and closed on return.
    CExchangeConnection own = receiver ? CExchangeConnection() : CExchangeConnection::ToClass(peerClass);
    return SendInfoToWnd(sender, receiver ? receiver : &own, kind, file.GetBytes(), reply);
}

bool StorePayload(CMemFile& file, const std::function<void(CArchiveEx&)>& store) {
    return RunOnArchive(file, CArchive::store, store);
}

bool LoadPayload(std::span<const std::byte> data, const std::function<void(CArchiveEx&)>& load) {
    CMemFile file(data);
    return RunOnArchive(file, CArchive::load, load);
}
