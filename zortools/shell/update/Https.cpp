#include "zortools/shell/update/Https.h"

#include "platform/ui/QtText.h"
#include "zortools/foundation/threads/CustomThread.h"

#include <QDeadlineTimer>
#include <QEventLoop>
#include <QNetworkReply>
#include <QRegularExpression>
#include <QTimer>

using namespace std::chrono_literals;

namespace {

constexpr auto kLongestSilence = 30s, kLongestText = 60s;
constexpr size_t kLargestText = 1 << 20;
constexpr int kOk = 200, kPartialContent = 206, kRangeNotSatisfiable = 416;

int GetStatus(const QNetworkReply& reply) { return reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt(); }

QNetworkRequest MakeRequest(const QUrl& url, uint64_t offset) {
    QNetworkRequest request(url);
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::NoLessSafeRedirectPolicy);
    request.setTransferTimeout(int(std::chrono::milliseconds(kLongestSilence).count()));
    request.setRawHeader("Accept-Encoding", "identity"); // offsets count the file's own bytes
    request.setRawHeader("Accept-Language", "*");        // the user's is none of the server's business
    if (offset) request.setRawHeader("Range", "bytes=" + QByteArray::number(qulonglong(offset)) + '-');
    return request;
}

/// Which bytes of the file an answer brings.
struct CExtent {
    uint64_t start;
    std::optional<uint64_t> length;
};

std::optional<CExtent> GetExtent(const QNetworkReply& reply, uint64_t offset) {
    if (GetStatus(reply) == kOk) {
        const QVariant length = reply.header(QNetworkRequest::ContentLengthHeader);
        return CExtent{0, length.isValid() ? std::optional<uint64_t>(length.toULongLong()) : std::nullopt};
    }
    const auto range = QRegularExpression(R"(^bytes (\d+)-\d+/(\d+)$)").match(reply.rawHeader("Content-Range"));
    if (GetStatus(reply) != kPartialContent || !range.hasMatch() || range.captured(1).toULongLong() != offset)
        return {};
    return CExtent{offset, range.captured(2).toULongLong()};
}

}

TransferEnd HttpsGet(const CString& address, const CTransfer& transfer, const CCustomThread& thread) {
    const QUrl url(ToQString(address));
    if (url.scheme() != "https") return TransferEnd::unanswered;

    QEventLoop loop;
    QNetworkAccessManager network;
    const std::unique_ptr<QNetworkReply> reply(network.get(MakeRequest(url, transfer.offset)));
    reply->setReadBufferSize(1 << 20);
    std::optional<CExtent> extent;
    uint64_t received = 0;
    bool isRefused = false;
    const auto take = [&] {
        if (!extent) {
            if (!(extent = GetExtent(*reply, transfer.offset))) return GetStatus(*reply) / 100 == 3; // being redirected
            if (transfer.begin) transfer.begin(extent->start, extent->length);
        }
        const QByteArray bytes = reply->readAll();
        received += uint64_t(bytes.size());
        return transfer.receive({bytes.constData(), size_t(bytes.size())});
    };
    QObject::connect(reply.get(), &QIODevice::readyRead, &loop, [&] {
        try {
            isRefused = isRefused || !take();
        } catch (const std::exception&) {
            isRefused = true;
        }
        if (isRefused) loop.quit();
    });
    QObject::connect(reply.get(), &QNetworkReply::finished, &loop, &QEventLoop::quit);
    QTimer watch;
    watch.callOnTimeout([&] {
        if (thread.MustTerminate()) loop.quit();
    });
    watch.start(50ms);
    loop.exec();
    reply->disconnect(&loop);

    if (!isRefused && !reply->isFinished()) return TransferEnd::stopped;
    if (!extent) {
        const bool isBadRange = GetStatus(*reply) == kRangeNotSatisfiable || GetStatus(*reply) == kPartialContent;
        return isBadRange ? TransferEnd::broken : TransferEnd::unanswered;
    }
    const bool isCut = reply->error() || (extent->length && extent->start + received != *extent->length);
    return isRefused || isCut ? TransferEnd::broken : TransferEnd::whole;
}

std::optional<std::string> HttpsGetText(const CString& address, const CCustomThread& thread) {
    std::string text;
    const QDeadlineTimer end(kLongestText);
    CTransfer transfer;
    transfer.receive = [&](std::string_view bytes) {
        return (text += bytes).size() <= kLargestText && !end.hasExpired();
    };
    return HttpsGet(address, transfer, thread) == TransferEnd::whole ? std::optional(text) : std::nullopt;
}
