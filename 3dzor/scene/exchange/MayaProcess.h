#pragma once

#include "3dzor/scene/exchange/ExchangeSocket.h"

#include <chrono>

// The Maya converter as a process. One serves all programs of the user, whichever of them started it.

inline constexpr wchar_t kMayaClientClass[] = L"KalmivorMayaWindow12.70", kMayaServerClass[] = L"3DZorMayaWindow";
/// The exit status of a converter that has found another one running.
inline constexpr int kMayaConverterRuns = 3;

struct CMayaWaits {
    std::chrono::milliseconds start{10'000}, poll{25}, quit{2'500};
};
CMayaWaits& GetMayaWaits();

/// Starts the program and waits until a converter listens. The connection is closed when none does in time, or the
/// program ends first.
CExchangeConnection StartMayaConverter(const CString& path);
/// Tells the running converter to quit, and waits a while for that. It first serves those who have reached it.
void QuitMayaConverter();
/// The same for converters that this process started; done at its end too.
void QuitOwnMayaConverters();
