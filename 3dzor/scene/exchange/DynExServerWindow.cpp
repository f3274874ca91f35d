/*
 * Takes messages from other programs and answers them over the connection they came by. An answer
 * is matched by its cookie with the parser that ExpectAnswerFor noted, so that call has to come
 * before the request goes out. A read request names a file, which is loaded here and sent back as
 * a scene or a picture before the reply with the result.
 */
#include "3dzor/scene/exchange/DynExServerWindow.h"

#include "3dzor/scene/io/3DIo.h"
#include "3dzor/scene/settings/3DPreferences.h"
#include "3dzor/scene/tree/Scene.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/user/PictureHooks.h"

#include <atomic>

namespace {

std::atomic<CDynExServerWindow::RenderHook> g_render = nullptr;

// Filled by one binary copy from the request, so order and sizes are part of the format: 8 bytes
// of numbers, 64 of matrix, 144 that are not passed on, and 8 more make 224.
struct SentViewSettings { // 224 bytes
    uint32_t size, fields;
    float matrix[4][4];
    std::byte pointsAndColors[144];
    uint32_t viewMode, pointOfView;
};

Bitmap* Render(C3DScene& scene, int width, int height, const CCustomData& request) {
    // Read once, so that the pointer tested is the one called even if another thread sets the hook
    // in between.
    const CDynExServerWindow::RenderHook render = g_render;
    if (!render) return nullptr;
    SentViewSettings sent;
    if (!request.GetBinary(EXCHANGE_VIEW_SETTINGS, &sent, sizeof sent)) return render(scene, width, height, nullptr);
    _GlViewSettings settings{sent.fields, sent.viewMode, sent.pointOfView};
    std::memcpy(settings.matrix.m, sent.matrix, sizeof sent.matrix);
    return render(scene, width, height, &settings);
}

}

void CDynExServerWindow::SetRenderHook(RenderHook hook) { g_render = hook; }

bool CDynExServerWindow::Create(const CString& clientClass, const CString& serverClass) {
    m_peerClass = clientClass;
    return Listen(serverClass) != CExchangeListener::failed;
}

uint64_t CDynExServerWindow::ExpectAnswerFor(C3DParser& parser) {
    static std::atomic<uint64_t> s_lastCookie = 0;
    m_waiting = &parser;
    // The count is shared by the windows of the process and starts at 1, so the 0 of a new window
    // matches no request. A second call replaces parser and cookie, and the answer to the first is
    // then ignored.
    return m_cookie = ++s_lastCookie;
}

int CDynExServerWindow::SendScene(C3DScene* scene, bool deleteAfter, CExchangeConnection* receiver) {
    CMemFile file;
    const bool isStored = scene && StorePayload(file, [&](CArchiveEx& archive) { scene->Serialize(archive); });
    // The file holds the serialized scene by now, so the sending below no longer needs the object.
    if (deleteAfter) DeleteMe(scene);
    return isStored ? SendFileToWnd(this, file, m_peerClass, EXCHANGE_SCENE, receiver) : 0;
}

int CDynExServerWindow::SendBitmap(CCustomData& record, Bitmap* bitmap, bool deleteAfter,
                                   CExchangeConnection* receiver) {
    CPictureHooks* const pictures = GetPictureHooks();
    if (!bitmap || !pictures) return 0;
    const std::vector<std::byte> block = pictures->ToBlock(*bitmap);
    if (deleteAfter) pictures->Release(bitmap);
    CMemFile file;
    const bool isStored = !block.empty() && StorePayload(file, [&](CArchiveEx& archive) {
        record.Serialize(archive);
        (archive << uint32_t(block.size())).Write(block.data(), block.size());
    });
    return isStored ? SendFileToWnd(this, file, m_peerClass, EXCHANGE_BITMAP, receiver) : 0;
}

CExchangeReply CDynExServerWindow::OnCopyData(CExchangeConnection& sender, uint32_t kind,
                                              std::span<const std::byte> data) {
    if (kind == EXCHANGE_ANSWER) return OnAnswer(data), CExchangeReply{1};
    CCustomData request;
    return {kind == EXCHANGE_READ && request.SetData(data) ? OnRequest(sender, request) : 0};
}

void CDynExServerWindow::OnAnswer(std::span<const std::byte> data) {
    CRef<C3DScene> scene(C3DScene::Create());
    const bool isWhole = LoadPayload(data, [&](CArchiveEx& archive) {
        uint64_t cookie = 0;
        archive >> cookie;
        if (m_waiting && cookie == m_cookie) scene->Serialize(archive);
    });
    // Clearing m_waiting before the scene is handed over means that a second answer with the same
    // cookie finds nobody.
    if (isWhole && scene->GetNodeNbr() > 0) std::exchange(m_waiting, nullptr)->SetScene(scene.Detach());
}

int CDynExServerWindow::OnRequest(CExchangeConnection& sender, const CCustomData& request) {
    constexpr int kLongestSide = 8192;
    CString path;
    bool wantsPicture;
    int32_t size[2] = {};
    request.GetString(EXCHANGE_PATH, path);
    request.GetBool(EXCHANGE_AS_BITMAP, wantsPicture);
    request.GetBinary(EXCHANGE_BITMAP_SIZE, size, sizeof size);
    // Sides left at 0 by a request without a size fail here; 8192 by 1 passes, 8193 by 1 does not.
    const bool hasSize = std::ranges::all_of(size, [](int side) { return side > 0 && side <= kLongestSide; });

    Bitmap* picture = nullptr;
    if (const unsigned kind = fileGetKindOf(path); kind & FILE_3D) {
        if (wantsPicture && !hasSize) return 1;
        C3DIo io(CFileNameSpec(path, 0), FILE_PARSER_LOADING | FILE_PARSER_SILENT);
        const CRef<C3DScene> scene(io.Read(false, nullptr));
        // This goes out while the requester still waits for its reply, so it has to take messages
        // during that wait.
        if (scene && !wantsPicture) SendScene(scene.Get(), false, &sender);
        if (scene && wantsPicture && GetPictureHooks()) picture = Render(*scene, size[0], size[1], request);
    } else if (kind & FILE_IMAGE) {
        if (hasSize && GetPictureHooks()) picture = GetPictureHooks()->ReadThumbnail(path, size[0], size[1]);
    } else {
        return 0;
    }
    CCustomData record;
    record.SetString(EXCHANGE_PATH, path);
    // Without a picture, 1 says only that the kind of file is known; a failed load ends here too.
    return picture ? SendBitmap(record, picture, true, &sender) : 1;
}
