#pragma once

#include "3dzor/scene/exchange/DynExWindow.h"
#include "3dzor/scene/io/3DParser.h"

/// Where the peer may leave, among a scene's settings, the other files that it read.
inline constexpr uint32_t kBridgeCompanionFiles = "BRCF"_4cc;
/// Where it may say, in the same way, why a part of the file could not be read.
inline constexpr uint32_t kBridgeFailure = "BRFL"_4cc;

/// Base of the parsers that have another program read and write their files.
class CBridgeIo : public C3DParser {
protected:
    CBridgeIo(CFileIo& io, const wchar_t* clientClass, const wchar_t* serverClass)
        : C3DParser(io), m_clientClass(clientClass), m_serverClass(serverClass) {}

    /// Whether the user may be shown notices.
    bool CanAsk();

    /// Both talk to `m_peer`, and put the outcome into the result code and the log.
    C3DScene* RequestScene(const CString& fileName, CSceneImportOptions& options);
    bool HandOver(const CString& fileName, C3DScene& scene, CSceneExportOptions& options);

    /// Makes `m_peer` a connection, or says in the result and the log why there is none.
    virtual bool Connect(CIoOptions& options) = 0;
    /// Sends a request and waits for its reply; false when the peer has gone.
    virtual bool Send(CDynExWindow* sender, uint32_t kind, std::span<const std::byte> data, CExchangeReply& reply) = 0;

    CExchangeConnection m_peer;

private:
    CCustomData MakeRecord(const CString& fileName, unsigned flags);
    void Report(IO_FILE_RESULT result, const CString& text, CIoOptions& options);

    CString m_clientClass, m_serverClass;
};

/// Registers the formats of the bridges for reading and writing. That of 3ds Max is offered nowhere, as its peer is no
/// part of Ombrevax.
void RegisterBridges();
/// True for a binary Maya file, although its format is registered for writing.
bool IsOnlyReadByBridge(const CString& fileName);
