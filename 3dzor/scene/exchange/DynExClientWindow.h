#pragma once

#include "3dzor/scene/exchange/DynExWindow.h"
#include "platform/core/TextTable.h"
#include "zortools/foundation/io/IoOptions.h"

class Bitmap;
class C3DScene;
class CCustomData;

/// The window of a program that owns foreign scene data: it answers read requests with a scene, and takes scenes to
/// write and pictures. Such a program derives its window from this one, and pumps its messages.
class CDynExClientWindow : public CDynExWindow {
public:
    /// False on failure; `IsNameTaken` then tells whether it is because such a window exists already.
    bool Create(const CString& clientClass, const CString& serverClass);
    bool IsNameTaken() const { return m_isNameTaken; }

    CExchangeReply OnCopyData(CExchangeConnection& sender, uint32_t kind, std::span<const std::byte> data) override;

protected:
    /// A new scene, or null.
    virtual C3DScene* ReadScene(const CString& /*file*/, bool /*option*/, bool /*silent*/) { return nullptr; }
    /// Returns how the writing went. The scene, like the bitmap below, is released afterwards.
    virtual IO_FILE_RESULT ReceiveScene(const CString& /*file*/, C3DScene* /*scene*/, bool /*update*/,
                                        bool /*silent*/) {
        return IO_UNKNOWN_TYPE;
    }
    /// Only in programs that have started the library of pictures.
    virtual void ReceiveBitmap(const CString& /*file*/, Bitmap* /*bitmap*/, bool /*hasAlpha*/) {}
    virtual void BeginSceneScan() {}
    virtual void EndSceneScan() {}

    /// For `ReadScene` and `ReceiveScene`: what the user at the other end is to be told, and in which language.
    void SetReplyText(const CString& text) { m_replyText = text; }
    TextLanguage GetPeerLanguage() const { return m_peerLanguage; }
    /// For `ReceiveScene`: the file of the other end that takes the bytes; empty when it has made none.
    const CString& GetFilledFile() const { return m_filledFile; }

private:
    struct Request {
        CString path;
        uint32_t flags;
        bool isSilent;
    };
    Request Unpack(const CCustomData& record);
    int OnRead(CExchangeConnection& sender, std::span<const std::byte> data);
    int OnScene(std::span<const std::byte> data);
    void OnBitmap(std::span<const std::byte> data);

    int m_scanDepth = 0;
    bool m_isNameTaken = false;
    CString m_replyText, m_filledFile;
    TextLanguage m_peerLanguage = TextLanguage::English;
};
