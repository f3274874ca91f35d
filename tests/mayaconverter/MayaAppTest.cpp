#include "mayaconverter/application/MayaApp.h"

#include "3dzor/scene/exchange/MayaProcess.h"
#include "3dzor/scene/settings/3DPreferences.h"
#include "tests/formats/FormatTest.h"

#include <gmock/gmock.h>

#include <csignal>
#include <future>

using namespace std::chrono_literals;

namespace {

class MayaProgram : public FormatTest {
protected:
    static int FindConverter() { return CExchangeConnection::ToClass(kMayaClientClass).GetPeerProcess(); }
    static CString GetProgram() {
        bool ok = false;
        return C3DPreferences::Get3DPreferences().GetMayaPath(ok, true);
    }

    const CString cube = folder.Write("cube.ma", R"(createNode mesh -n "m"; createNode polyCube -n "c";
        connectAttr "c.out" "m.i"; curve -n "line";)");
};

}

TEST_F(MayaProgram, OneServesAllReadsAndLeavesNothingBehind) {
    EXPECT_EQ(FindConverter(), 0);
    ASSERT_TRUE(Read(cube));
    const int first = FindConverter();
    SetTextLanguage(TextLanguage::French);
    EXPECT_FALSE(Read(folder.Write("empty.ma", "")));
    SetTextLanguage(TextLanguage::English);
    EXPECT_EQ(result, IO_BAD_FORMAT);
    EXPECT_THAT(ToUtf8(importLog.GetLogText(IoLogInfo::error)), testing::HasSubstr("aucun maillage"));
    EXPECT_EQ(FindConverter(), first);
    EXPECT_EQ(WEXITSTATUS(std::system(("'" + ToUtf8(GetProgram()) + "'").c_str())), kMayaConverterRuns);

    kill(first, SIGKILL); // its socket stays
    ASSERT_TRUE(Read(cube));
    EXPECT_THAT(ToUtf8(importLog.GetLogText(IoLogInfo::warning)), testing::HasSubstr("Curves are left out: line."));
    const int second = FindConverter();
    GetMayaWaits().quit = 60s;
    QuitOwnMayaConverters();
    EXPECT_NE(kill(second, 0), 0) << "ended and reaped";
}

TEST_F(MayaProgram, QuitsWhenIdle) {
    EXPECT_EXIT(std::_Exit(CMayaApp(20ms).Run(L"\"/no/such folder\"")), testing::ExitedWithCode(0), "");
}

TEST_F(MayaProgram, ServesWhoeverReachedItBeforeTheQuit) {
    CExchangeConnection early = StartMayaConverter(GetProgram());
    CExchangeConnection quitting = CExchangeConnection::ToClass(kMayaClientClass);
    ASSERT_TRUE(SendInfoToWnd(nullptr, &quitting, EXCHANGE_QUIT, {}));
    EXPECT_EQ(FindConverter(), 0);
    CExchangeReply reply;
    EXPECT_TRUE(SendInfoToWnd(nullptr, &early, 99, {}, &reply));
    EXPECT_EQ(reply.result, 1);
}

TEST_F(MayaProgram, IsStartedAgainWhenItWentJustAfterItWasFound) {
    CExchangeListener leaving;
    ASSERT_EQ(leaving.Start(kMayaClientClass), CExchangeListener::listening);
    auto read = std::async(std::launch::async, [&] { return Read(cube); });
    std::vector<CExchangeConnection> found;
    while (found.empty()) found = leaving.Accept();
    leaving.Stop();
    found.clear();
    EXPECT_TRUE(read.get());
}

TEST_F(MayaProgram, AStoredPathIsTriedAndAChangeOfItEndsTheConverter) {
    C3DPreferences& preferences = C3DPreferences::Get3DPreferences();
    const CString usual = GetProgram();
    GetMayaWaits().quit = GetMayaWaits().start = 60s;
    ASSERT_TRUE(Read(cube));
    preferences.SetMayaPath(usual, true, false);
    EXPECT_NE(FindConverter(), 0);
    preferences.SetMayaPath(L"/bin/false", true, false);
    EXPECT_EQ(FindConverter(), 0);
    GetMayaWaits().start = 1h; // one that ends at once is not waited for
    EXPECT_FALSE(Read(cube));
    EXPECT_EQ(result, IO_CANNOT_OPEN);
    preferences.SetMayaPath(cube, true, false); // cannot be run
    EXPECT_EQ(GetProgram(), usual);
}
