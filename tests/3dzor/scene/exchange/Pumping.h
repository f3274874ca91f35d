#pragma once

#include "3dzor/scene/exchange/DynExWindow.h"
#include "zortools/foundation/records/CustomData.h"

#include <thread>

/// Lets a window work on a thread of its own, as if it were in another program.
class Pumping {
public:
    explicit Pumping(CDynExWindow& window)
        : m_thread([&window](std::stop_token stop) {
              while (!stop.stop_requested()) window.WaitForMessages(std::chrono::milliseconds(5));
          }) {}

private:
    std::jthread m_thread;
};

/// Asks the window of the class "server" for a file, and returns its result.
inline int Ask(CDynExWindow& requester, CCustomData request, const CString& file) {
    request.SetString(EXCHANGE_PATH, file);
    CExchangeConnection server = CExchangeConnection::ToClass(L"server");
    CExchangeReply reply{-1};
    SendInfoToWnd(&requester, &server, EXCHANGE_READ, request.GetData(), &reply);
    return reply.result;
}
