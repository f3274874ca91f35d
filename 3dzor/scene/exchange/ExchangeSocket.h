#pragma once

#include "platform/core/Text.h"

#include <cstddef>
#include <optional>
#include <span>
#include <utility>
#include <vector>

// Programs of one user reach each other through stream sockets that are named after the class of their window. These
// lie in a folder that only the user can enter: "ombrevax" in $XDG_RUNTIME_DIR, or else "ombrevax-<user id>" among the
// temporary files.

/// That folder if it cannot serve, since it is missing, others can enter it or it takes no new files; else empty.
CString FindClosedExchangeFolder();

/// Closes a file descriptor when it goes.
class CDescriptor {
public:
    CDescriptor() = default;
    explicit CDescriptor(int number) : m_number(number) {}
    CDescriptor(CDescriptor&& other) noexcept : m_number(std::exchange(other.m_number, -1)) {}
    CDescriptor& operator=(CDescriptor other) noexcept { return std::swap(m_number, other.m_number), *this; }
    ~CDescriptor();

    int Get() const { return m_number; }
    explicit operator bool() const { return m_number >= 0; }

private:
    int m_number = -1;
};

/// On the wire: the kind and the size as little-endian 32-bit numbers, then the payload.
struct CExchangeFrame {
    uint32_t kind = 0;
    std::vector<std::byte> payload;
};

/// One end of a connection to a program of the same user. Any failure closes it.
class CExchangeConnection {
public:
    CExchangeConnection() = default;
    /// Closed when the socket is, or when another user is at its other end.
    explicit CExchangeConnection(CDescriptor socket);
    /// Closed when no window of that class listens.
    static CExchangeConnection ToClass(const CString& windowClass);

    explicit operator bool() const { return bool(m_socket); }
    int GetDescriptor() const { return m_socket.Get(); }
    int GetPeerProcess() const { return m_peerProcess; }
    /// Whether nobody is at the other end any more.
    bool IsLeft() const;
    void Close() { m_socket = CDescriptor(); }

    bool Send(uint32_t kind, std::span<const std::byte> payload);
    /// Waits for a whole frame. Memory is taken as the bytes arrive, not as the size claims.
    std::optional<CExchangeFrame> Receive();

private:
    bool Write(std::span<const std::byte> bytes);
    bool Read(std::span<std::byte> bytes);

    CDescriptor m_socket;
    int m_peerProcess = 0;
};

/// Holds the name of a window class, which only one in all the user's programs can.
class CExchangeListener {
public:
    enum Outcome { listening, nameTaken, failed };

    ~CExchangeListener() { Stop(); }
    Outcome Start(const CString& windowClass);
    /// Gives the name up. Whoever had got through until then is returned, so that none is left without an answer.
    std::vector<CExchangeConnection> Stop();
    /// Those who wait to be let in.
    std::vector<CExchangeConnection> Accept();
    /// -1 unless it listens.
    int GetDescriptor() const { return m_socket.Get(); }

private:
    CDescriptor m_folder, m_lock, m_socket;
    std::string m_name;
};
