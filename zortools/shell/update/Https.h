#pragma once

#include "platform/core/Text.h"

#include <functional>
#include <optional>

class CCustomThread;

// Requests of worker threads. They speak only HTTPS with a trusted certificate, also after a redirection, and end when
// the server stays silent or the thread is asked to stop.

struct CTransfer {
    /// The first byte that is wanted.
    uint64_t offset = 0;
    /// Called before the first byte: where the server begins, at the offset or at 0, and the length of the whole file
    /// if it tells that.
    std::function<void(uint64_t start, std::optional<uint64_t> length)> begin;
    /// False ends the transfer, as does an exception.
    std::function<bool(std::string_view bytes)> receive;
};

enum class TransferEnd {
    whole,
    stopped,
    unanswered, ///< nothing was begun
    broken,     ///< what there is of the file is of no use
};

TransferEnd HttpsGet(const CString& address, const CTransfer& transfer, const CCustomThread& thread);
/// A small file, within a time limit.
std::optional<std::string> HttpsGetText(const CString& address, const CCustomThread& thread);
