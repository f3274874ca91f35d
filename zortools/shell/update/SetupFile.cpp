/*
 * Fetches the setup of an update into a private folder and decides whether it may be run. A
 * download gets the small signature file first, then appends the setup to what an earlier attempt
 * left, and stores the reached byte count so that the next run can resume. The trust check reads
 * both files from the disk, so it has to come after a finished download.
 */
#include "zortools/shell/update/SetupFile.h"

#include "platform/core/UserFolder.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/application/Version.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/threads/CustomThread.h"
#include "zortools/shell/support/Services.h"
#include "zortools/shell/update/Signature.h"

#include <filesystem>
#include <fstream>
#include <sstream>
#include <sys/stat.h>

namespace {

// Used when the server tells no length; the percentage is then an estimate, and 10 MiB received
// count as 20.
constexpr uint64_t kAssumedLength = 50 << 20;

bool WriteText(const CString& path, const std::string& text) {
    return bool(std::ofstream(ToUtf8(path), std::ios::binary) << text << std::flush);
}

}

CString MakeSetupName() {
    const CString folder = GetUserFolder("XDG_CACHE_HOME", ".cache") + L"Brindlex/Updates/";
    // The mode is set on each call, so a folder that existed before with wider rights is closed to
    // others too.
    if (!fileCreateDirectory(folder, true) || chmod(ToUtf8(folder).c_str(), S_IRWXU) != 0) return {};
    return fileCreateUniqueName(folder + GetInternalProductName() + L".run");
}

TransferEnd DownloadSetup(CDownloadRecord record, std::atomic<int>& percent, const CCustomThread& thread) {
    const std::optional<std::string> signature = HttpsGetText(record.link + L".minisig", thread);
    if (!signature || !WriteText(record.GetSignatureFile(), *signature))
        return thread.MustTerminate() ? TransferEnd::stopped : TransferEnd::unanswered;

    std::ofstream file;
    // The record and the file can disagree after a crash, so the smaller count is taken: 5000
    // bytes recorded and 4096 on the disk resume at 4096.
    uint64_t count = fileExists(record.file) ? std::min<uint64_t>(record.byteCount, fileGetSize(record.file)) : 0;
    uint64_t length = 0;
    CTransfer transfer;
    transfer.offset = count;
    transfer.begin = [&](uint64_t start, std::optional<uint64_t> told) {
        file.open(ToUtf8(record.file), std::ios::binary | std::ios::app);
        // The server may begin elsewhere than asked, at 0 for example; cutting the file there lets
        // the appended bytes land in the right place.
        std::filesystem::resize_file(ToUtf8(record.file), count = start);
        length = std::max<uint64_t>(told.value_or(kAssumedLength), 1);
    };
    transfer.receive = [&](std::string_view bytes) {
        count += bytes.size();
        percent = int(std::min<uint64_t>(100 * count / length, 100));
        // False once the count no longer fits the 32 bits of the record, or when the disk takes no
        // more.
        return count <= UINT32_MAX && file.write(bytes.data(), std::ssize(bytes)).flush();
    };
    const TransferEnd end = HttpsGet(record.link, transfer, thread);
    record.byteCount = uint32_t(count);
    record.isComplete = end == TransferEnd::whole;
    if (end == TransferEnd::broken) record.Discard();
    record.Save();
    return end;
}

bool IsSetupTrusted(const CDownloadRecord& record) {
    std::ostringstream signature;
    signature << std::ifstream(ToUtf8(record.GetSignatureFile())).rdbuf();
    const auto comment = VerifySignature(record.file, signature.str(), GetServiceSetting(kSigningKeySetting));
    constexpr std::string_view kLabel = "version ";
    const size_t at = comment ? comment->find(kLabel) : std::string::npos;
    int major, minor;
    GetProductVersionNumbers(major, minor);
    // The version comes from the signed comment and not from the record: "version 10.05" reads as
    // 1005 and passes in release 10.04, which counts 1004, but not in 10.05 itself.
    return at != std::string::npos && ReadVersion(comment->substr(at + kLabel.size())) > uint32_t(100 * major + minor);
}
