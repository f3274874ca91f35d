/*
 * Carries frames between programs of one user over Unix stream sockets in a private folder.
 * OpenFolder finds and checks the folder, and OpenSocket binds or connects a name in it, for the
 * listener and for ToClass. Both ends become a CExchangeConnection, which checks the user of the
 * peer and closes at the first failed read or write, since a stream cut inside a frame cannot be
 * taken up again. The listener owns its name through a lock file beside the socket.
 */
#include "3dzor/scene/exchange/ExchangeSocket.h"

#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <poll.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

namespace {

// The descriptor is closed when the folder failed its check; the path stays, so that the user can
// be told which one it was.
struct Folder {
    CDescriptor descriptor;
    std::string path;
};

std::string GetAbsoluteVariable(const char* name) {
    const char* const value = std::getenv(name);
    return value && *value == '/' ? value : "";
}

/// Closed unless the folder is the user's own, private, and no link.
Folder OpenFolder() {
    const std::string runtime = GetAbsoluteVariable("XDG_RUNTIME_DIR"), temporary = GetAbsoluteVariable("TMPDIR");
    std::string path = runtime + "/ombrevax";
    // A folder that exists already is fine. With neither variable set, user 1000 gets
    // "/tmp/ombrevax-1000".
    if (runtime.empty() || (mkdir(path.c_str(), S_IRWXU) != 0 && errno != EEXIST)) {
        path = (temporary.empty() ? "/tmp" : temporary) + "/ombrevax-" + std::to_string(geteuid());
        // The result can be ignored, as the open and the checks below decide.
        mkdir(path.c_str(), S_IRWXU);
    }
    CDescriptor folder(open(path.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC));
    struct stat status;
    // Asked of the open descriptor, so the answer is about the folder in use, whatever the path
    // may lead to later. The mode has to be exactly 0700; 0755 is refused.
    if (!folder || fstat(folder.Get(), &status) != 0 || status.st_uid != geteuid() ||
        (status.st_mode & ACCESSPERMS) != S_IRWXU)
        return {CDescriptor(), path};
    return {std::move(folder), path};
}

/// Calls `bind` or `connect` with a new socket.
CDescriptor OpenSocket(const Folder& folder, const std::string& name, int flags,
                       int (*operation)(int, const sockaddr*, socklen_t)) {
    sockaddr_un address{AF_UNIX, {}};
    std::string path = folder.path + '/' + name;
    // The address needs a zero at its end. With the 108 bytes of Linux a path of 107 fits, and a
    // longer one takes the short way through the open folder, which therefore has to stay open
    // during the call.
    if (path.size() >= sizeof address.sun_path)
        path = "/proc/self/fd/" + std::to_string(folder.descriptor.Get()) + '/' + name;
    if (!folder.descriptor || path.size() >= sizeof address.sun_path) return CDescriptor();
    path.copy(address.sun_path, path.size());
    CDescriptor made(socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | flags, 0));
    if (TEMP_FAILURE_RETRY(operation(made.Get(), reinterpret_cast<sockaddr*>(&address), sizeof address)) != 0)
        return CDescriptor();
    return made;
}

}

CString FindClosedExchangeFolder() {
    const Folder folder = OpenFolder();
    // The process number keeps programs that test at the same time apart. Binding creates a file,
    // which shows that the folder takes new ones.
    const std::string trial = "trial-" + std::to_string(getpid());
    const CDescriptor socket = OpenSocket(folder, trial, 0, bind);
    if (socket) unlinkat(folder.descriptor.Get(), trial.c_str(), 0);
    return socket ? CString() : FromUtf8(folder.path);
}

CDescriptor::~CDescriptor() {
    if (m_number >= 0) close(m_number);
}

CExchangeConnection::CExchangeConnection(CDescriptor socket) {
    ucred peer{};
    socklen_t size = sizeof peer;
    // On a return here the parameter closes the socket, and the connection stays empty.
    if (!socket || getsockopt(socket.Get(), SOL_SOCKET, SO_PEERCRED, &peer, &size) != 0 || peer.uid != geteuid())
        return;
    m_socket = std::move(socket);
    m_peerProcess = peer.pid;
}

CExchangeConnection CExchangeConnection::ToClass(const CString& windowClass) {
    return CExchangeConnection(OpenSocket(OpenFolder(), ToUtf8(windowClass), 0, connect));
}

bool CExchangeConnection::Write(std::span<const std::byte> bytes) {
    while (!bytes.empty()) {
        // May take only a part, hence the loop. Without MSG_NOSIGNAL a peer that has gone would
        // end this program with SIGPIPE.
        const ssize_t sent = TEMP_FAILURE_RETRY(send(m_socket.Get(), bytes.data(), bytes.size(), MSG_NOSIGNAL));
        if (sent <= 0) return Close(), false;
        bytes = bytes.subspan(size_t(sent));
    }
    return true;
}

bool CExchangeConnection::Read(std::span<std::byte> bytes) {
    while (!bytes.empty()) {
        const ssize_t received = TEMP_FAILURE_RETRY(recv(m_socket.Get(), bytes.data(), bytes.size(), 0));
        if (received <= 0) return Close(), false;
        bytes = bytes.subspan(size_t(received));
    }
    return true;
}

bool CExchangeConnection::Send(uint32_t kind, std::span<const std::byte> payload) {
    // The header has 32 bits for the size, so a longer payload would be announced too short.
    if (payload.size() > UINT32_MAX) return Close(), false;
    const uint32_t header[] = {kind, uint32_t(payload.size())};
    return Write(std::as_bytes(std::span(header))) && Write(payload);
}

std::optional<CExchangeFrame> CExchangeConnection::Receive() {
    constexpr size_t kFirstPart = 1 << 20;
    uint32_t header[2];
    if (!Read(std::as_writable_bytes(std::span(header)))) return std::nullopt;
    CExchangeFrame frame{header[0], {}};
    // The buffer grows to 1 MiB, then fourfold: 10 MiB come in steps to 1, 4 and 10 MiB. A size of
    // 0 skips the loop and gives an empty payload.
    for (size_t received = 0; received < header[1]; received = frame.payload.size()) {
        frame.payload.resize(std::min<size_t>(header[1], std::max(kFirstPart, 4 * received)));
        if (!Read(std::span(frame.payload).subspan(received))) return std::nullopt;
    }
    return frame;
}

bool CExchangeConnection::IsLeft() const {
    // Unread data does not count, as POLLIN is not asked for.
    pollfd watched{GetDescriptor(), POLLRDHUP, 0};
    return !m_socket || poll(&watched, 1, 0) > 0;
}

CExchangeListener::Outcome CExchangeListener::Start(const CString& windowClass) {
    Stop();
    Folder folder = OpenFolder();
    m_name = ToUtf8(windowClass);
    // With a closed folder this fails as well. The system drops the lock when its holder dies, so
    // a name is never stuck. Stop leaves the file, since after its removal two programs could lock
    // different files of one name.
    CDescriptor lock(openat(folder.descriptor.Get(), (m_name + ".lock").c_str(),
                            O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, S_IRUSR | S_IWUSR));
    if (!lock) return failed;
    if (flock(lock.Get(), LOCK_EX | LOCK_NB) != 0) return errno == EWOULDBLOCK ? nameTaken : failed;
    // Has to come after the lock, or it would take the name from a running listener; bind fails
    // where the name still exists.
    unlinkat(folder.descriptor.Get(), m_name.c_str(), 0); // left by a program that died
    // Non-blocking, so that Accept ends when nobody waits instead of hanging.
    CDescriptor socket = OpenSocket(folder, m_name, SOCK_NONBLOCK, bind);
    if (!socket || listen(socket.Get(), SOMAXCONN) != 0) return failed;
    // Set only now that all has worked, so after a failure GetDescriptor gives -1 and Stop has
    // nothing to do.
    m_folder = std::move(folder.descriptor);
    m_lock = std::move(lock);
    m_socket = std::move(socket);
    return listening;
}

std::vector<CExchangeConnection> CExchangeListener::Accept() {
    std::vector<CExchangeConnection> connections;
    while (CDescriptor socket{accept4(m_socket.Get(), nullptr, nullptr, SOCK_CLOEXEC)})
        if (CExchangeConnection connection{std::move(socket)}) connections.push_back(std::move(connection));
    return connections;
}

std::vector<CExchangeConnection> CExchangeListener::Stop() {
    if (!m_socket) return {};
    // The name has to go while the lock is held; later it could already be the socket of a
    // successor.
    unlinkat(m_folder.Get(), m_name.c_str(), 0);
    shutdown(m_socket.Get(), SHUT_RD); // refuses those who have found the name already
    std::vector<CExchangeConnection> waiting = Accept();
    for (CDescriptor* descriptor : {&m_socket, &m_lock, &m_folder}) *descriptor = CDescriptor();
    return waiting;
}
