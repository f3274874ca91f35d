#pragma once

#include "bitmapzor/image/scanner/TwainProtocol.h"

#include <sane/sane.h>

/// One open scanner or camera. SANE must be running for as long as it lives.
class CSaneDevice {
public:
    CSaneDevice() = default;
    CSaneDevice(const CSaneDevice&) = delete;
    CSaneDevice& operator=(const CSaneDevice&) = delete;
    ~CSaneDevice();

    SANE_Status Open(const CString& name) { return sane_open(ToUtf8(name).c_str(), &m_handle); }

    bool IsFeederEnabled() const;
    /// False when the device has no such choice.
    bool EnableFeeder(bool on);

    /// Scans the next page, in 8 bits of grey or 24 of colour.
    SANE_Status Scan(TwainImage& image, TW_IMAGEINFO& info);
    /// Ends a run of pages.
    void Stop() { sane_cancel(m_handle); }

private:
    /// 0 when the device has no such option.
    int FindOption(std::string_view name) const;
    float GetResolution() const;
    SANE_Status ReadFrame(std::vector<uint8_t>& bytes);

    SANE_Handle m_handle = nullptr;
};
