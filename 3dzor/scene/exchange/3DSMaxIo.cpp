/*
 * Lets a client window read and write 3ds Max files for the program. Read and Save only start the
 * exchange of the base class, which calls back Connect to find the window and Send for the
 * request.
 */
#include "3dzor/scene/exchange/3DSMaxIo.h"

#include "3dzor/scene/exchange/Texts.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/threads/ThreadMarks.h"
#include "zortools/foundation/user/Notices.h"
#include "zortools/foundation/user/UserInterface.h"

namespace {

// Makes a connection of its own rather than using a parser's, so the static methods work without
// an object.
void Tell(EXCHANGE_KIND kind) {
    CExchangeConnection client = CExchangeConnection::ToClass(k3DSMaxClientClass);
    SendInfoToWnd(nullptr, &client, kind, {});
}

}

C3DScene* C3DSMaxIo::Read(const CString& fileName, CSceneImportOptions& options) {
    return RequestScene(fileName, options);
}

bool C3DSMaxIo::Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) {
    return HandOver(fileName, *scene, options);
}

bool C3DSMaxIo::ShowMaxInfo() {
    constexpr unsigned kNotice = 2000;
    if (IsSilentThread()) return false;
    GetUserInterface().ShowNotice(NOTICE_WARNING, kNotice, LoadStringW(TEXT_RUN_MAX_PLUGIN),
                                  LoadStringW(TEXT_MAX_MUST_RUN));
    return IsNoticeShown(kNotice);
}

void C3DSMaxIo::BeginMultipleRead() { Tell(EXCHANGE_BEGIN_SCAN); }

void C3DSMaxIo::EndMultipleRead() { Tell(EXCHANGE_END_SCAN); }

bool C3DSMaxIo::Connect(CIoOptions& options) {
    m_peer = CExchangeConnection::ToClass(k3DSMaxClientClass);
    if (m_peer) return true;
    // The notice comes up only if the user may be asked. When it was shown for a load, it counts
    // as the message; in all other cases, saving included, the failure gets a text of its own.
    if (!CanAsk() || !ShowMaxInfo() || !options.IsLoading())
        return Fail(IO_CANNOT_OPEN, options, LoadStringW(TEXT_NEEDS_RUNNING_MAX));
    SetFailureTold();
    return false;
}

bool C3DSMaxIo::Send(CDynExWindow* sender, uint32_t kind, std::span<const std::byte> data, CExchangeReply& reply) {
    // Each read is a series of one. Within a longer series this only nests, if the client counts
    // as CDynExClientWindow does.
    if (kind == EXCHANGE_READ) BeginMultipleRead();
    const bool isAnswered = SendInfoToWnd(sender, &m_peer, kind, data, &reply);
    if (kind == EXCHANGE_READ) EndMultipleRead();
    return isAnswered;
}
