#include "bitmapzor/image/formats/web/HtmlIo.h"

#include <atomic>

namespace {

std::atomic<PageRenderer> g_renderer;

}

void SetPageRenderer(PageRenderer renderer) { g_renderer = renderer; }

void HtmlIO::SetNeededBitmapSize(int width, int height) {
    if (width > 0 && height > 0) m_size = {width, height};
}

CLayerBitmap* HtmlIO::Read(const CString& path, int) {
    const PageRenderer render = g_renderer;
    auto image = std::make_unique<CLayerBitmap>();
    if (render && image->AddLayer(render(path, m_size)) >= 0) return image.release();
    GetIoMgr().SetIoError(render ? IO_CANNOT_OPEN : IO_UNKNOWN_TYPE);
    return nullptr;
}
