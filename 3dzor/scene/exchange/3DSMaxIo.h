#pragma once

#include "3dzor/scene/exchange/BridgeIo.h"

inline constexpr wchar_t k3DSMaxClientClass[] = L"Kalmivor3DSMaxWindow12.70",
                         k3DSMaxServerClass[] = L"3DZor3DSMaxWindow";

/// Files of 3ds Max, through a client window that a plug-in inside that program has to provide.
class C3DSMaxIo : public CBridgeIo {
public:
    explicit C3DSMaxIo(CFileIo& io) : CBridgeIo(io, k3DSMaxClientClass, k3DSMaxServerClass) {}

    C3DScene* Read(const CString& fileName, CSceneImportOptions& options) override;
    bool Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) override;

    /// Tells the user to run the plug-in; true while they have not turned that notice off.
    static bool ShowMaxInfo();
    /// Tell the client, if there is one, that a series of requests begins or ends.
    static void BeginMultipleRead();
    static void EndMultipleRead();

private:
    bool Connect(CIoOptions& options) override;
    bool Send(CDynExWindow* sender, uint32_t kind, std::span<const std::byte> data, CExchangeReply& reply) override;
};
