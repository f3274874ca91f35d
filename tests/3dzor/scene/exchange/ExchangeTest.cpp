/*
 * Plays both ends of a scene exchange in one process. A window that answers, TestPeer or
 * CDynExServerWindow, runs on the thread of a Pumping while the test thread sends it requests
 * through Read, Save, SendInfoToWnd or Ask. TestPeer notes its calls in a string that is compared
 * after the thread has ended. The last two tests leave the windows out and check which socket
 * folders and which users a connection accepts.
 */
#include "3dzor/scene/exchange/3DSMaxIo.h"
#include "3dzor/scene/exchange/DynExClientWindow.h"
#include "3dzor/scene/exchange/DynExServerWindow.h"
#include "tests/3dzor/scene/TinyScene.h"
#include "tests/3dzor/scene/exchange/Pumping.h"
#include "tests/formats/FormatTest.h"
#include "zortools/foundation/user/Notices.h"
#include "zortools/foundation/user/UserInterface.h"

#include <gmock/gmock.h>

#include <sys/socket.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

CRef<C3DScene> MakeSquareScene() {
    CRef<C3DScene> scene(C3DScene::Create());
    AddNode(*scene, L"Square", MakeSquare());
    return scene;
}

/// What a plug-in inside 3ds Max would be. The name of a file says what becomes of it.
struct TestPeer : CDynExClientWindow {
    TestPeer() { EXPECT_TRUE(Create(k3DSMaxClientClass, k3DSMaxServerClass)); }

    CExchangeReply OnCopyData(CExchangeConnection& sender, uint32_t kind, std::span<const std::byte> data) override {
        // The connection closes before the base class handles the request, so its reply has no way
        // back. Begin and end of a scan are other kinds and still pass.
        if (dies && (kind == EXCHANGE_READ || kind == EXCHANGE_SCENE)) sender.Close();
        return CDynExClientWindow::OnCopyData(sender, kind, data);
    }
    C3DScene* ReadScene(const CString& file, bool, bool silent) override {
        events += silent ? "read " : "ask ";
        if (file.Find(L"bad") < 0) return MakeSquareScene().Detach();
        SetReplyText(L"No luck");
        return nullptr;
    }
    IO_FILE_RESULT ReceiveScene(const CString& file, C3DScene* scene, bool, bool) override {
        // The number of points shows that the geometry came across: a square gives "write4 ".
        events += "write" + std::to_string(scene->GetPointNbr()) + ' ';
        return file.Find(L"bad") < 0 ? IO_SUCCESS : IO_DISK_FULL;
    }
    void BeginSceneScan() override { events += "begin "; }
    void EndSceneScan() override { events += "end "; }

    // The pumping thread writes this without a lock, so a test reads it after its Pumping is gone.
    std::string events;
    bool dies = false;
};

using Exchange = FormatTest;

}

TEST_F(Exchange, ThePeerReadsAndWritesAndItsFailuresComeBack) {
    TestPeer peer;
    CDynExServerWindow other; // that has the name which the read's own server wants
    ASSERT_TRUE(other.Create(k3DSMaxClientClass, k3DSMaxServerClass));
    {
        // The block ends the thread before the events are read, because std::jthread asks for a
        // stop and joins when it is destroyed.
        const Pumping pumping(peer);
        const CRef<C3DScene> scene = Read(folder.Write("a.max", ""));
        ASSERT_TRUE(scene);
        EXPECT_TRUE(Save(*scene, folder.File("b.max")));
        EXPECT_FALSE(Save(*scene, folder.File("is bad.max")));
        EXPECT_EQ(result, IO_DISK_FULL);
        EXPECT_FALSE(Read(folder.Write("is bad.max", "")));
        EXPECT_EQ(result, IO_BAD_FORMAT);
        EXPECT_GE(importLog.GetLogText(IoLogInfo::error).Find(L"No luck"), 0);
    }
    // Each read has its own begin and end, also the one that fails, while saves have none. Silent
    // requests note "read", not "ask".
    EXPECT_EQ(peer.events, "begin read end write4 write4 begin read end ");
}

TEST_F(Exchange, APeerThatDiesFailsTheRequest) {
    TestPeer peer;
    peer.dies = true;
    const Pumping pumping(peer);
    EXPECT_FALSE(Read(folder.Write("a.max", "")));
    EXPECT_EQ(result, IO_BAD_FORMAT);
    EXPECT_FALSE(Save(*MakeSquareScene(), folder.File("a.max")));
}

TEST_F(Exchange, WithoutAPeerTheNoticeStandsInForTheReport) {
    struct User : CUserInterface {
        int ShowNotice(unsigned flags, unsigned id, const CString&, const CString&, const CString&,
                       const CString&) override {
            // The function runs when the notice has no stored answer; it notes the id and returns
            // true.
            return AnswerNotice(flags, id, [&](NoticeAnswer&) { return shown.push_back(id), true; });
        }
        std::vector<unsigned> shown;
    } user;
    SetUserInterface(&user);
    const auto read = [&] {
        C3DIo io(CFileNameSpec(folder.Write("a.max", ""), 0), FILE_PARSER_LOADING);
        EXPECT_EQ(io.Read(false, nullptr), nullptr);
        return io.GetIoError();
    };
    // The user has seen the notice, so the null scene comes without an error code.
    EXPECT_EQ(read(), IO_SUCCESS);
    // With a stored answer the notice isn't shown again, and the failure comes back as a code
    // instead. That is why the list below still has a single 2000 after two reads.
    SetNoticeAnswer(2000, NOTICE_OK);
    EXPECT_EQ(read(), IO_CANNOT_OPEN);
    EXPECT_EQ(user.shown, std::vector{2000u});
    EXPECT_FALSE(Save(*MakeSquareScene(), folder.File("a.max")));
    EXPECT_EQ(result, IO_CANNOT_OPEN);
    // The object is local to this test, so the pointer to it must go before it does.
    SetUserInterface(nullptr);
}

TEST_F(Exchange, ScansNestAndLyingFramesDoNoHarm) {
    TestPeer peer;
    {
        const Pumping pumping(peer);
        CExchangeConnection liar = CExchangeConnection::ToClass(k3DSMaxClientClass);
        CExchangeReply reply;
        // The request is delivered, hence true; that its 99 bytes are no scene is told in the
        // reply.
        EXPECT_TRUE(SendInfoToWnd(nullptr, &liar, EXCHANGE_SCENE, std::vector(99, std::byte(0xFF)), &reply));
        EXPECT_EQ(reply.result, IO_BAD_FORMAT);
        // The second word claims 4294967295 bytes, and the connection closes without sending one
        // of them.
        const uint32_t header[] = {EXCHANGE_SCENE, 0xFFFFFFFF};
        send(liar.GetDescriptor(), header, sizeof header, 0);
        liar.Close();
        // The two ends without a begin must not count. From 0 the depth then runs 1, 2, 1, 2, 1,
        // so one begin is sent and no end. If it had sunk to -2, it would never rise above 0.
        for (const char step : std::string("))(()()"))
            step == '(' ? C3DSMaxIo::BeginMultipleRead() : C3DSMaxIo::EndMultipleRead();
    }
    EXPECT_EQ(peer.events, "begin ");
}

TEST_F(Exchange, TheServerTakesOnlyItsOwnAnswerAndGivesScenesToOthers) {
    CDynExServerWindow server;
    ASSERT_TRUE(server.Create(L"nobody", L"server"));
    EXPECT_EQ(server.SendScene(MakeSquareScene().Detach(), true), 0);
    C3DIo io("WAVF"_4cc, 0);
    C3DParser parser(io);
    // The cookie ties an answer to this parser. The wrong cookie and the empty scene below are
    // both turned down without using it up, since the third answer still succeeds with it.
    const uint64_t cookie = server.ExpectAnswerFor(parser);
    const auto answer = [&](uint64_t given, const CRef<C3DScene>& scene) {
        CMemFile file;
        CExchangeConnection none;
        // Writing the cookie returns the archive, so the scene follows it in the same payload.
        StorePayload(file, [&](CArchiveEx& archive) { scene->Serialize(archive << given); });
        server.OnCopyData(none, EXCHANGE_ANSWER, file.GetBytes());
        return CRef(parser.GetScene());
    };
    EXPECT_FALSE(answer(cookie + 1, MakeSquareScene()));
    EXPECT_FALSE(answer(cookie, CRef(C3DScene::Create())));
    EXPECT_TRUE(answer(cookie, MakeSquareScene()));

    struct Requester : CDynExWindow {
        CExchangeReply OnCopyData(CExchangeConnection&, uint32_t kind, std::span<const std::byte> data) override {
            return {kind == EXCHANGE_SCENE &&
                    LoadPayload(data, [&](CArchiveEx& archive) { scene->Serialize(archive); })};
        }
        CRef<C3DScene> scene{C3DScene::Create()};
    } requester;
    // Starts only now, since the calls of OnCopyData above ran on the test's own thread.
    const Pumping pumping(server);
    CCustomData request;
    // Ask starts its reply at -1, so 0 means that the server did answer and refused.
    EXPECT_EQ(Ask(requester, request, folder.Write("a.txt", "")), 0);
    EXPECT_EQ(Ask(requester, request, folder.Write("a.obj", "v 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n")), 1);
    // No Pumping runs for the requester, so its scene was delivered while Ask waited.
    EXPECT_EQ(requester.scene->GetPointNbr(), 3);
}

TEST_F(Exchange, OnlyAPrivateFolderIsUsedAndANameOnlyOnce) {
    // With 150 letters in one folder name, a full socket path is longer than the 108 bytes that a
    // Unix socket address holds on Linux.
    const fs::path runtime = folder.Path() / std::string(150, 'x'), sockets = runtime / "ombrevax";
    fs::create_directory(runtime);
    setenv("XDG_RUNTIME_DIR", runtime.c_str(), 1);
    CExchangeListener first, second;
    EXPECT_EQ(first.Start(L"name"), CExchangeListener::listening);
    EXPECT_EQ(second.Start(L"name"), CExchangeListener::nameTaken);
    EXPECT_TRUE(CExchangeConnection::ToClass(L"name"));

    // One right for others is enough to refuse the folder, both for connecting and for listening.
    fs::permissions(sockets, fs::perms::others_exec, fs::perm_options::add);
    EXPECT_FALSE(CExchangeConnection::ToClass(L"name"));
    EXPECT_EQ(second.Start(L"other"), CExchangeListener::failed);
    fs::permissions(sockets, fs::perms::owner_all);
    fs::rename(sockets, runtime / "moved");
    // The folder behind the link is private again and holds the same socket, so the link alone is
    // the reason to refuse.
    fs::create_directory_symlink("moved", sockets);
    EXPECT_FALSE(CExchangeConnection::ToClass(L"name"));
}

TEST_F(Exchange, AnotherUserIsRefused) {
    constexpr uid_t kNobody = 65534;
    const uid_t own = geteuid();
    if (own == kNobody || seteuid(kNobody) != 0) GTEST_SKIP() << "needs the right to become another user";
    int ends[2] = {-1, -1};
    // Linux records the user of a socket pair when it is made, so both ends keep "nobody" as their
    // peer after the switch back. The first end is tried while the test is that user, the second
    // when it no longer is.
    EXPECT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, ends), 0);
    EXPECT_TRUE(CExchangeConnection(CDescriptor(ends[0])));
    ASSERT_EQ(seteuid(own), 0);
    EXPECT_FALSE(CExchangeConnection(CDescriptor(ends[1])));
}
