#include "bitmapzor/image/magick/MagickProgress.h"

#include <vector>

// ImageMagick reports from each of its worker threads. Those have no handlers, and go on; the thread that started the
// operation works beside them, and its answer stops them all.

namespace {

struct Handler {
    MagickProgressHandler function;
    void* clientData;
};

thread_local std::vector<Handler> handlers;
thread_local uint64_t stops = 0;

}

void AddMagickHandler(MagickProgressHandler handler, void* clientData) { handlers.push_back({handler, clientData}); }

void RemoveMagickHandler(MagickProgressHandler) {
    if (!handlers.empty()) handlers.pop_back();
}

bool ReportMagickProgress(const char* text, int64_t offset, uint64_t span) {
    if (handlers.empty() || !handlers.back().function) return true;
    const Handler handler = handlers.back();
    const uint64_t stopsBefore = stops;
    bool proceed;
    {
        const CMagickHandlerScope quiet(nullptr); // a handler that repaints windows may work on pictures itself
        proceed = handler.function(text, offset, span, handler.clientData);
    }
    stops = stopsBefore + !proceed;
    return proceed;
}

bool ReportMagickRow(const char* text, int row, int rows) {
    const bool due = rows <= 100 || row == rows - 1 || row % (rows / 100) == 0;
    return !due || ReportMagickProgress(text, row, uint64_t(rows));
}

CMagickStopWatcher::CMagickStopWatcher() : m_stopsBefore(stops) {}

bool CMagickStopWatcher::WasStopped() const { return stops != m_stopsBefore; }
