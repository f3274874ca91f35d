#include "zortools/shell/update/OnlineUpgrade.h"

#include "platform/ui/PostCall.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/threads/CustomThread.h"
#include "zortools/foundation/user/MessageBox.h"
#include "zortools/shell/support/Services.h"
#include "zortools/shell/update/DownloadUpgradeDlg.h"
#include "zortools/shell/update/SetupFile.h"
#include "zortools/shell/update/Texts.h"

#include <QApplication>
#include <QHostAddress>
#include <QNetworkInformation>
#include <QProcess>
#include <QUrl>

#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

constexpr int64_t kDay = 86400, kDaysBetweenChecks = 10;
constexpr int kLowestPriority = 19;

/// Belongs to the thread of the windows; the worker writes only the percentage.
struct CUpgrade : QObject {
    _ONLINE_UPGRADE state = UPGRADE_UNKNOWN;
    std::atomic<int> percent = 0;
    std::unique_ptr<CCustomThread> worker; // of the request or the download that is under way
};
std::unique_ptr<CUpgrade> g_upgrade;

CUpgrade& Upgrade() {
    if (!g_upgrade) g_upgrade = std::make_unique<CUpgrade>();
    return *g_upgrade;
}

void SetState(_ONLINE_UPGRADE state) {
    Upgrade().state = state;
    for (QWidget* widget : QApplication::allWidgets())
        if (qobject_cast<CCustomMenuBar*>(widget)) widget->update();
}

/// `finish` gets the result of `work` on this thread, unless the worker was stopped.
template <class Work, class Finish> void StartWorker(Work work, Finish finish) {
    CUpgrade* const upgrade = &Upgrade();
    upgrade->worker = std::make_unique<CCustomThread>([=](const CCustomThread& thread) {
        const auto result = work(thread);
        if (thread.MustTerminate()) return;
        PostCall(upgrade, [=] {
            upgrade->worker.reset();
            finish(result);
        });
    });
}

void StartUpgradeDownload() {
    if (Upgrade().worker) return;
    CDownloadRecord record;
    if (!record.Load()) return SetState(UPGRADE_CHECK_FAILED);
    if (!fileExists(record.file)) {
        record.Discard();
        record.file = MakeSetupName();
        if (record.file.IsEmpty()) return SetState(UPGRADE_CHECK_FAILED);
        record.Save();
    }
    SetState(record.isComplete ? UPGRADE_DOWNLOADED : UPGRADE_DOWNLOADING);
    if (record.isComplete) return;
    StartWorker(
        [record, &percent = Upgrade().percent](const CCustomThread& thread) {
            setpriority(PRIO_PROCESS, id_t(gettid()), kLowestPriority);
            return DownloadSetup(record, percent, thread);
        },
        [](TransferEnd end) { SetState(end == TransferEnd::whole ? UPGRADE_DOWNLOADED : UPGRADE_CHECK_FAILED); });
}

std::string GetUpgradeTag(const std::string& reply, const std::string& tag) {
    const size_t opening = reply.find('<' + tag + '>'), end = reply.find("</" + tag + '>');
    const size_t start = opening + tag.size() + 2;
    return opening == reply.npos || end == reply.npos || end < start ? "" : reply.substr(start, end - start);
}

void ParseUpgradeReply(std::string reply) {
    std::erase_if(reply, [](char c) { return c == '\r' || c == '\n'; });
    const uint32_t version = ReadVersion(GetUpgradeTag(reply, "version"));
    if (version == 0 && reply != "0") return SetState(UPGRADE_CHECK_FAILED);
    CCheckRecord{CTime::GetCurrentTime().GetTime(), version != 0, version}.Save();
    if (version == 0) return SetState(UPGRADE_NONE);

    const CString link = FromUtf8(GetUpgradeTag(reply, "link"));
    CDownloadRecord record;
    record.Load();
    if (record.link != link || record.version != version || (record.isComplete && !fileExists(record.file)))
        record.Discard();
    record.link = link;
    record.news = FromUtf8(GetUpgradeTag(reply, "news"));
    record.name = FromUtf8(GetUpgradeTag(reply, "name"));
    record.version = version;
    record.Save();
    record.byteCount ? StartUpgradeDownload() : SetState(UPGRADE_AVAILABLE);
}

_ONLINE_UPGRADE GetStoredState() {
    CCheckRecord check;
    check.Load();
    if (!check.lastAnswer || *check.lastAnswer <= CTime::GetCurrentTime().GetTime() - (kDaysBetweenChecks + 1) * kDay)
        return UPGRADE_CHECK_DUE;
    if (!check.isOffered) return UPGRADE_NONE;
    CDownloadRecord download; // one that was begun goes on only if the service still offers it
    return !download.Load() || download.byteCount ? UPGRADE_CHECK_DUE : UPGRADE_AVAILABLE;
}

void LaunchOrTell() {
    if (!LaunchDowloadedUpgrade()) CMessageBox(TEXT_SETUP_NOT_STARTED, MB_ICONWARNING);
}

struct CMenuBarService : CUpgradeService {
    _ONLINE_UPGRADE GetState() override { return OnlineCheckUpgrade(false, false); }
    int GetDownloadPercent() override { return GetDownloadUpgradePercent(); }
    void ShowDownloadDialog(CWnd* parent) override { DownloadUpgradeDlg(parent); }
    void LaunchSetup() override { LaunchOrTell(); }
} g_menuBarService;

}

void InitOnlineUpgrade() { CCustomMenuBar::SetUpgradeService(&g_menuBarService); }

void CloseOnlineUpgrade() {
    CCustomMenuBar::SetUpgradeService(nullptr);
    g_upgrade.reset();
}

_ONLINE_UPGRADE OnlineCheckUpgrade(bool, bool force) {
    if (GetServiceSetting(kCheckPageSetting).IsEmpty()) return UPGRADE_NONE;
    CUpgrade& upgrade = Upgrade();
    if (upgrade.worker) return upgrade.state;
    if (force || upgrade.state == UPGRADE_UNKNOWN) upgrade.state = force ? UPGRADE_CHECK_DUE : GetStoredState();
    if (upgrade.state == UPGRADE_CHECK_DUE && CheckInternetConnection(false, false))
        StartWorker([address = BuildCheckUpgradeURL() + L"&check2=1"](
                        const CCustomThread& thread) { return HttpsGetText(address, thread).value_or(""); },
                    ParseUpgradeReply);
    return upgrade.state;
}

bool CheckInternetConnection(bool ask, bool report) {
    const auto isOffline = [] {
        const QString host = QUrl(ToQString(GetServiceSetting(kCheckPageSetting))).host();
        return host != "localhost" && !QHostAddress(host).isLoopback() && QNetworkInformation::loadDefaultBackend() &&
               QNetworkInformation::instance()->reachability() == QNetworkInformation::Reachability::Disconnected;
    };
    if (!isOffline()) return true;
    if (ask && CMessageBox(TEXT_CONNECT_QUESTION, MB_YESNO) != IDYES) return false;
    if (!isOffline()) return true;
    if (report) CMessageBox(TEXT_CANNOT_CONNECT, MB_ICONWARNING);
    return false;
}

bool DownloadUpgradeDlg(CWnd* parent) {
    CDownloadRecord record;
    if (Upgrade().state < UPGRADE_AVAILABLE || !CheckInternetConnection(false, false) || !record.Load()) return false;
    if (CDownloadUpgradeDlg(record.name, record.news, parent).DoModal() != IDOK) return false;
    StartUpgradeDownload();
    return true;
}

int GetDownloadUpgradePercent() { return Upgrade().percent; }

bool LaunchDowloadedUpgrade() {
    CDownloadRecord record;
    if (Upgrade().state < UPGRADE_DOWNLOADED || !record.Load()) return false;
    if (IsSetupTrusted(record))
        return chmod(ToUtf8(record.file).c_str(), S_IRWXU) == 0 && QProcess::startDetached(ToQString(record.file), {});
    record.Discard();
    record.Save();
    SetState(UPGRADE_AVAILABLE);
    return false;
}

void RunUpgradeCommand(CWnd* parent) {
    const auto getState = [] { return OnlineCheckUpgrade(true, false); };
    if (getState() < UPGRADE_DOWNLOADING) { // what was offered days ago may be outdated
        if (!CheckInternetConnection(false, true)) return;
        OnlineCheckUpgrade(true, true);
        if (!WaitForService(parent, [&] { return getState() != UPGRADE_CHECK_DUE; })) return;
    }
    switch (getState()) {
    case UPGRADE_AVAILABLE: DownloadUpgradeDlg(parent); break;
    case UPGRADE_DOWNLOADING: CMessageBox(TEXT_STILL_DOWNLOADING, MB_ICONINFORMATION); break;
    case UPGRADE_DOWNLOADED: LaunchOrTell(); break;
    case UPGRADE_NONE: CMessageBox(TEXT_UP_TO_DATE, MB_ICONINFORMATION); break;
    default: CMessageBox(TEXT_CHECK_FAILED, MB_ICONWARNING);
    }
}
