/*
 * Runs the exchange by which another program reads and writes files for this one, and registers
 * the formats that work this way. C3DIo::InitParser picks the parser by file class; its Read or
 * Save then ends in RequestScene or HandOver, which connect, send one request and close the peer
 * again. A scene that was read doesn't come with the reply but through a server window, which
 * hands it to the parser while Send is waiting. A scene to be written is serialised into the
 * request itself.
 */
#include "3dzor/scene/exchange/BridgeIo.h"

#include "3dzor/scene/exchange/3DSMaxIo.h"
#include "3dzor/scene/exchange/DynExServerWindow.h"
#include "3dzor/scene/exchange/MayaIo.h"
#include "3dzor/scene/exchange/Texts.h"
#include "3dzor/scene/io/3DIo.h"
#include "3dzor/scene/io/FileGaps.h"
#include "3dzor/scene/tree/Scene.h"
#include "platform/core/SafeFile.h"
#include "platform/core/TextTable.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/threads/ThreadMarks.h"

namespace {

constexpr unsigned kMayaClass = "MAYA"_4cc, kMaxClass = "3MAX"_4cc;

/// While a read waits, its server window serves other programs. They cannot have a bridge too: its peer may be the one
/// that is waiting for this thread.
class COneReadAtATime {
public:
    // Counts itself in before IsNested is asked, so the outermost read sees 1 and one started
    // while it waits sees 2. The count is kept for each thread, so reads of other threads don't
    // matter.
    COneReadAtATime() { t_reads++; }
    ~COneReadAtATime() { t_reads--; }
    bool IsNested() const { return t_reads > 1; }

private:
    static inline thread_local int t_reads = 0;
};

}

void RegisterBridges() {
    for (const unsigned fileClass : {kMayaClass, kMaxClass}) {
        CFileExt type;
        if (!fileGetExtensionInfo(fileClass, type)) continue;
        constexpr unsigned kOffered = FILE_READABLE | FILE_WRITABLE,
                           kHidden = FILE_READABLE_HIDDEN | FILE_WRITABLE_HIDDEN;
        // The offered bits are cleared for both classes first, so that 3ds Max is left with the
        // hidden ones alone.
        type.m_properties = (type.m_properties & ~kOffered) | (fileClass == kMayaClass ? kOffered : kHidden);
        type.m_loader = type.m_saver = FILE_BY_LIBRARY;
        if (fileClass == kMayaClass) { // dialogs give new files the first extension, so it is the one that is written
            type.m_extensions = L".ma|.mb";
            type.m_description.Replace(L"MB - ", L"MA - ");
        }
        fileRegisterFile(type);
    }
}

bool IsOnlyReadByBridge(const CString& fileName) {
    CFileExt type;
    return fileGetExtension(fileName).CompareNoCase(L".mb") == 0 && fileGetExtensionInfo(kMayaClass, type) &&
           type.m_saver == FILE_BY_LIBRARY;
}

CFileParser* C3DIo::InitParser() {
    // A parser from a plug-in takes precedence over the bridges.
    if (CFileParser* ofPlugin = CFileIo::InitParser()) return ofPlugin;
    if (GetClass() == kMayaClass)
        m_parser = std::make_unique<CMayaIo>(*this);
    else if (GetClass() == kMaxClass)
        m_parser = std::make_unique<C3DSMaxIo>(*this);
    else
        return nullptr;
    SetIoError(IO_SUCCESS);
    LoadIoParameters(IsLoading(), GetCustomData(), GetClass());
    return m_parser.get();
}

bool CBridgeIo::CanAsk() { return !IsSilentThread() && !GetIoMgr().IsSilentMode(); }

CCustomData CBridgeIo::MakeRecord(const CString& fileName, unsigned flags) {
    CCustomData record;
    // The peer is another process with a current directory of its own, so a relative path would
    // mean something else there.
    record.SetString(EXCHANGE_PATH, fileIsPathRelative(fileName) ? fileGetCurrentDirectory() + fileName : fileName);
    record.SetUInt(EXCHANGE_FLAGS, flags);
    record.SetUInt(EXCHANGE_PARSER_FLAGS, GetIoMgr().GetFlags());
    record.SetUInt(EXCHANGE_LANGUAGE, unsigned(GetTextLanguage()));
    return record;
}

void CBridgeIo::Report(IO_FILE_RESULT result, const CString& text, CIoOptions& options) {
    if (result != IO_SUCCESS) GetIoMgr().SetIoError(result, &options);
    // Text that comes with a success is logged as warnings, one entry for each line.
    for (const CString& line : Split(text, L"\n"))
        options.AddLogInfo(result == IO_SUCCESS ? IoLogInfo::warning : IoLogInfo::error, line);
}

C3DScene* CBridgeIo::RequestScene(const CString& fileName, CSceneImportOptions& options) {
    const COneReadAtATime read;
    // Must come before Connect, so that a nested read doesn't disturb a peer that is still busy
    // with the outer one.
    if (read.IsNested()) return Fail(IO_CANNOT_OPEN, options);
    if (!Connect(options)) return nullptr;
    CDynExServerWindow server;
    if (!server.Create(m_clientClass, m_serverClass)) return Fail(IO_CANNOT_OPEN, options);

    CCustomData request = MakeRecord(fileName, options.m_flags);
    // The client writes this cookie ahead of the scene in its answer, which ties the answer to
    // this request.
    request.SetULongLong(EXCHANGE_COOKIE, server.ExpectAnswerFor(*this));
    CExchangeReply reply;
    // Emptied so that a scene found after Send can only be the one just received.
    SetScene(nullptr);
    const bool isAnswered = Send(&server, EXCHANGE_READ, request.GetData(), reply);
    CRef<C3DScene> scene(GetScene());
    SetScene(nullptr);
    // Closed before the check for cancelling, which may leave by an exception.
    m_peer.Close();
    ThrowIfCancelled();
    // An answered request may still have brought no scene: the client replies the same when its
    // reading failed. So success is judged by the scene, not by the result in the reply.
    if (!isAnswered) return Fail(IO_BAD_FORMAT, options, LoadStringW(TEXT_CONVERTER_STOPPED));
    Report(scene ? IO_SUCCESS : IO_BAD_FORMAT, reply.text, options);
    if (!scene) return nullptr;

    CStringArray companions;
    // The peer's notes travel as settings of the scene; they are moved to where they belong and
    // removed, so that they don't stay among its data.
    scene->GetCustomData().GetStringArray(kBridgeCompanionFiles, companions);
    scene->GetCustomData().RemoveCustom(kBridgeCompanionFiles);
    for (const CString& file : companions) scene->AddCompanionFile(file);
    CFileGaps gaps;
    scene->GetCustomData().GetString(kBridgeFailure, gaps.failure);
    scene->GetCustomData().RemoveCustom(kBridgeFailure);
    gaps.NoteIn(*scene);
    return scene.Detach();
}

bool CBridgeIo::HandOver(const CString& fileName, C3DScene& scene, CSceneExportOptions& options) {
    // The peer may serve several runs, and outlive this one. So this one makes the file, which the peer fills, and puts
    // it in its place.
    CSafeFile result(fileName);
    CCustomData record = MakeRecord(fileName, options.m_flags);
    // The peer writes to this file, not to the target, which stays as it is until Commit.
    record.SetString(EXCHANGE_FILLED, fileMakeAbsolutePath(fileGetCurrentDirectory(), result.GetFilledPath()));
    CMemFile file;
    CArchiveEx archive(&file, CArchive::store);
    // The record goes first, then the scene; OnScene of the client loads them in this order.
    record.Serialize(archive);
    scene.Serialize(archive);
    archive.Close();
    // All is packed before the peer is contacted, so cancelling up to here leaves it undisturbed.
    ThrowIfCancelled();
    if (!Connect(options)) return false;

    CExchangeReply reply;
    if (!Send(nullptr, EXCHANGE_SCENE, file.GetBytes(), reply))
        reply = {IO_EXCEPTION, LoadStringW(TEXT_CONVERTER_STOPPED)};
    m_peer.Close();
    // Cancelling counts only after a failure; a file that was written completely is still put in
    // its place.
    if (reply.result != IO_SUCCESS) ThrowIfCancelled();
    if (reply.result == IO_SUCCESS && result.GetLength() > 0) result.Commit(); // else the peer has written it itself
    Report(IO_FILE_RESULT(reply.result), reply.text, options);
    return reply.result == IO_SUCCESS;
}
