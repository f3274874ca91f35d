/*
 * Plays the server side of a download over HTTPS on 127.0.0.1. A test fills pages by path, each
 * with a body and a manner of answering, and reads the list of requests afterwards. Connections
 * and data arrive as Qt signals, so nothing is answered unless the thread that owns the server
 * runs its events. Answer chooses the page and the range, and Send then writes the bytes and
 * closes or holds the connection.
 */
#pragma once

#include "platform/ui/QtText.h"
#include "tests/TemporaryFolder.h"

#include <QSslKey>
#include <QSslServer>
#include <QSslSocket>

#include <map>
#include <utility>

/// An HTTPS server on this computer, with a certificate of its own. It works while events are processed.
class CLoopbackService {
public:
    CLoopbackService() {
        // The address stands in subjectAltName because a client compares the host of the URL with
        // it, and the URLs from GetAddress name 127.0.0.1.
        const std::string command =
            "cd " + m_folder.Path().native() +
            " && openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -keyout key -out certificate"
            " -subj /CN=loopback -addext subjectAltName=IP:127.0.0.1 2>/dev/null";
        if (std::system(command.c_str()) != 0) throw std::runtime_error("no certificate");
        QSslConfiguration own;
        own.setLocalCertificate(QSslCertificate(QByteArray::fromStdString(m_folder.Read("certificate"))));
        own.setPrivateKey(QSslKey(QByteArray::fromStdString(m_folder.Read("key")), QSsl::Ec));
        own.setPeerVerifyMode(QSslSocket::VerifyNone);
        m_server.setSslConfiguration(own);
        m_server.setHandshakeTimeout(60000);
        m_server.listen(QHostAddress::LocalHost);
        QObject::connect(&m_server, &QTcpServer::pendingConnectionAvailable, [this] {
            QTcpSocket* const client = m_server.nextPendingConnection();
            QObject::connect(client, &QIODevice::readyRead, [this, client] { Answer(*client); });
            // The request may have arrived before readyRead was connected, and its signal would
            // then be missed.
            Answer(*client);
        });
        SetTrusted(true);
    }

    void SetTrusted(bool isTrusted) {
        // Works on the default of the whole process. The flag serves as the length of the list:
        // true gives one certificate, the server's own, and false gives none.
        QSslConfiguration usual = QSslConfiguration::defaultConfiguration();
        usual.setCaCertificates(QList<QSslCertificate>(isTrusted, m_server.sslConfiguration().localCertificate()));
        QSslConfiguration::setDefaultConfiguration(usual);
    }
    void SetPaused(bool isPaused) { isPaused ? m_server.pauseAccepting() : m_server.resumeAccepting(); }
    std::string GetAddress(const std::string& path) const {
        return "https://127.0.0.1:" + std::to_string(m_server.serverPort()) + path;
    }

    // A silent page is recorded but gets no answer. The two halfway manners promise the full
    // length and send half the body, then hold or close the connection. A redirecting page has its
    // target in the body.
    enum Manner { sound, silent, stallsHalfway, cutsHalfway, ignoresRanges, redirects };
    struct CPage {
        std::string body;
        Manner manner = sound;
    };
    std::map<std::string, CPage> pages;
    std::vector<std::string> requests;

private:
    void Answer(QTcpSocket& client) {
        // Peeking leaves an unfinished request in the socket, so it is read once, when the blank
        // line after its headers is there.
        if (!client.peek(1 << 16).contains("\r\n\r\n")) return;
        const std::string request = requests.emplace_back(client.readAll().toStdString());
        // The path starts behind "GET ", at 4. In "GET /check?product=0" the question mark is at
        // 10, which gives the 6 characters "/check".
        const auto page = pages.find(request.substr(4, request.find_first_of(" ?", 4) - 4));
        // Has a well-formed version, so a client that overlooked the 404 would take it for an
        // offer.
        const CPage errorPage{"<version>99</version>"};
        const auto& [body, manner] = page == pages.end() ? errorPage : page->second;
        if (manner == silent) return;

        const size_t range = request.find("bytes=");
        const size_t start =
            range == request.npos || manner == ignoresRanges ? 0 : std::stoul(request.substr(range + 6));
        std::string head = page == pages.end()   ? "404 Not Found"
                           : manner == redirects ? "302 Found\r\nLocation: " + body
                                                 : "200 OK";
        // For a body of 1000 bytes and a start of 500 this gives "bytes 500-999/1000".
        if (start)
            head = "206 Partial\r\nContent-Range: bytes " + std::to_string(start) + '-' +
                   std::to_string(body.size() - 1) + '/' + std::to_string(body.size());
        const size_t end = manner == stallsHalfway || manner == cutsHalfway ? body.size() / 2 : body.size();
        client.write(QByteArray::fromStdString("HTTP/1.1 " + head + "\r\nConnection: close\r\nContent-Length: " +
                                               std::to_string(body.size() - start) + "\r\n\r\n"));
        Send(static_cast<QSslSocket&>(client), body.substr(start, end - start), manner != stallsHalfway);
    }

    /// Piece by piece, or the socket would hold the whole several times over.
    static void Send(QSslSocket& client, std::string bytes, bool thenClose) {
        static constexpr size_t kPiece = 1 << 18;
        // The head written before the call sets off the first signal, and each piece sets off the
        // next.
        QObject::connect(&client, &QSslSocket::encryptedBytesWritten,
                         [&client, bytes = std::move(bytes), thenClose, sent = size_t(0)]() mutable {
                             // One piece can cause several signals. The next one waits until both
                             // buffers are empty.
                             if (client.bytesToWrite() > 0 || client.encryptedBytesToWrite() > 0) return;
                             const size_t count = std::min(kPiece, bytes.size() - sent);
                             if (count > 0)
                                 client.write(bytes.data() + std::exchange(sent, sent + count), qint64(count));
                             else if (thenClose)
                                 client.disconnectFromHost();
                         });
    }

    TemporaryFolder m_folder;
    QSslServer m_server;
};
