#pragma once

#include "3dzor/scene/exchange/DynExWindow.h"

class Bitmap;
class C3DParser;
class C3DScene;
class CCustomData;
struct _GlViewSettings;

/// The window on the side of the 3D library. It receives the answer to a parser's read request, and gives other
/// programs a 3D file as a scene, and a 3D or image file as a picture.
class CDynExServerWindow : public CDynExWindow {
public:
    /// Where another server has the name, this one works without listening. False when the exchange cannot work at all.
    bool Create(const CString& clientClass, const CString& serverClass);

    /// Returns the cookie for the request; the scene of the answer that bears it is given to the parser.
    uint64_t ExpectAnswerFor(C3DParser& parser);

    /// Without a receiver they go to the client. 0 when nothing was sent.
    int SendScene(C3DScene* scene, bool deleteAfter, CExchangeConnection* receiver = nullptr);
    int SendBitmap(CCustomData& record, Bitmap* bitmap, bool deleteAfter, CExchangeConnection* receiver = nullptr);

    CExchangeReply OnCopyData(CExchangeConnection& sender, uint32_t kind, std::span<const std::byte> data) override;
    bool ServesWhileSending() const override { return true; }

    /// Installed by the library of 3D views: a new picture of a scene, or null. The settings may be null.
    using RenderHook = Bitmap* (*)(C3DScene& scene, int width, int height, const _GlViewSettings* settings);
    static void SetRenderHook(RenderHook hook);

private:
    void OnAnswer(std::span<const std::byte> data);
    int OnRequest(CExchangeConnection& sender, const CCustomData& request);

    C3DParser* m_waiting = nullptr;
    uint64_t m_cookie = 0;
};
