/*
 * Serves the requests that the other end of the exchange sends to this window. OnCopyData sorts
 * them by kind, unpacks their records and passes them to the virtual methods that a derived window
 * fills in. A read is answered by a message of its own to the peer's server window, while the
 * other kinds have only their reply. Text set during a request leaves with the reply to it.
 */
#include "3dzor/scene/exchange/DynExClientWindow.h"

#include "3dzor/scene/io/SceneExportOptions.h"
#include "3dzor/scene/tree/Scene.h"
#include "zortools/foundation/io/FileIo.h"
#include "zortools/foundation/user/PictureHooks.h"

bool CDynExClientWindow::Create(const CString& clientClass, const CString& serverClass) {
    m_peerClass = serverClass;
    m_isNameTaken = Listen(clientClass) == CExchangeListener::nameTaken;
    return IsListening();
}

CExchangeReply CDynExClientWindow::OnCopyData(CExchangeConnection& sender, uint32_t kind,
                                              std::span<const std::byte> data) {
    int result = 1;
    switch (kind) {
    case EXCHANGE_READ: result = OnRead(sender, data); break;
    case EXCHANGE_BEGIN_SCAN:
        // Scans nest: for begin, begin, end, end the depth runs 1, 2, 1, 0, and only the first and
        // the last call reach the derived window. An end without a beginning is ignored.
        if (m_scanDepth++ == 0) BeginSceneScan();
        break;
    case EXCHANGE_END_SCAN:
        if (m_scanDepth > 0 && --m_scanDepth == 0) EndSceneScan();
        break;
    case EXCHANGE_SCENE: result = OnScene(data); break;
    case EXCHANGE_BITMAP: OnBitmap(data); break;
    case EXCHANGE_QUIT: DestroyWindow(); break;
    default: result = 0;
    }
    // Taking the text out keeps it from being repeated in the reply to the next request.
    return {result, std::exchange(m_replyText, {})};
}

CDynExClientWindow::Request CDynExClientWindow::Unpack(const CCustomData& record) {
    Request request;
    uint32_t parserFlags, language;
    record.GetString(EXCHANGE_PATH, request.path);
    record.GetUInt(EXCHANGE_FLAGS, request.flags);
    record.GetUInt(EXCHANGE_PARSER_FLAGS, parserFlags);
    record.GetUInt(EXCHANGE_LANGUAGE, language);
    request.isSilent = parserFlags & FILE_PARSER_SILENT;
    // Any language but French falls back to English. As this is set while unpacking, it is known
    // before ReadScene or ReceiveScene runs.
    m_peerLanguage = language == uint32_t(TextLanguage::French) ? TextLanguage::French : TextLanguage::English;
    return request;
}

int CDynExClientWindow::OnRead(CExchangeConnection& sender, std::span<const std::byte> data) {
    CCustomData record;
    if (!record.SetData(data)) return 0;
    const Request request = Unpack(record);
    uint64_t cookie;
    record.GetULongLong(EXCHANGE_COOKIE, cookie);
    CRef<C3DScene> scene(ReadScene(request.path, request.flags & IMPORT_KEEP_FOR_UPDATE, request.isSilent));
    CMemFile answer;
    const bool hasAnswer =
        scene && StorePayload(answer, [&](CArchiveEx& archive) { scene->Serialize(archive << cookie); });
    // Lets go of the scene before sending, which needs only the serialised answer.
    scene = {};
    // Without a scene no answer is sent, and the result is still 1: it says that the request was
    // understood, not that the file could be read.
    if (hasAnswer) SendFileToWnd(this, answer, m_peerClass, EXCHANGE_ANSWER, &sender);
    return 1;
}

int CDynExClientWindow::OnScene(std::span<const std::byte> data) {
    CCustomData record;
    const CRef<C3DScene> scene(C3DScene::Create());
    if (!LoadPayload(data, [&](CArchiveEx& archive) { record.Serialize(archive), scene->Serialize(archive); }))
        return IO_BAD_FORMAT;
    const Request request = Unpack(record);
    // Emptied first, so that the path of an earlier request can't be taken for one of this.
    m_filledFile.Empty();
    record.GetString(EXCHANGE_FILLED, m_filledFile);
    return ReceiveScene(request.path, scene.Get(), request.flags & EXPORT_UPDATE, request.isSilent);
}

void CDynExClientWindow::OnBitmap(std::span<const std::byte> data) {
    CPictureHooks* const pictures = GetPictureHooks();
    CCustomData record;
    std::vector<std::byte> block;
    const bool isWhole = LoadPayload(data, [&](CArchiveEx& archive) {
        uint32_t length = 0;
        record.Serialize(archive);
        (archive >> length).CheckCount(length);
        // The length comes from the message, so it goes through CheckCount before memory is set
        // aside for it.
        block.resize(length);
        if (length > 0) archive.ReadExactly(block.data(), length);
    });
    bool hasAlpha = false;
    Bitmap* const bitmap = isWhole && pictures ? pictures->FromBlock(block, hasAlpha) : nullptr;
    if (!bitmap) return;
    ReceiveBitmap(Unpack(record).path, bitmap, hasAlpha);
    pictures->Release(bitmap);
}
