#pragma once

#include "bitmapzor/image/scanner/TwainProtocol.h"

/// Takes images from scanners and cameras. Derive from it to receive them, call `Acquire`, then `ProcessMessage` for as
/// long as `SourceEnabled`. One thread at a time. Functions that return bool report success; `GetStatus` tells more.
///
/// The steps are: manager loaded, manager open, source selected, open and enabled, transfers. Each closing step first
/// closes the later ones. Copies speak to the same manager and source.
class CTwain {
public:
    enum Transfer { transferImage = 0, skipImage = 1, cancelTransfers = 2 };

    /// With a window, `InitTwain`.
    explicit CTwain(CWnd* parent = nullptr);
    CTwain(const CTwain&) = default;
    CTwain& operator=(const CTwain&) = default;
    virtual ~CTwain() { ReleaseTwain(); }

    /// Loads and opens the manager. True once it is loaded, whether it opened or not; false without a window.
    bool InitTwain(CWnd* parent);
    void ReleaseTwain();
    void CloseDSM();

    bool SelectDefaultSource();
    /// Lets the user choose; true when a source is selected, be it from before.
    virtual bool SelectSource();
    /// Opens that source, or else the selected or the default one; without `open` it is only selected. Returns whether
    /// a source is open.
    virtual bool OpenSource(TW_IDENTITY* source = nullptr, bool open = true);
    void CloseDS();
    bool EnableSource(bool showUI = true);
    virtual bool DisableSource();
    /// Opens and enables the source for `count` images, −1 for all.
    bool Acquire(int count = 1, bool open = true);

    bool SetImageCount(int16_t count);
    bool GetCapability(TW_CAPABILITY& record, uint16_t capability);
    bool GetCapability(uint16_t capability, uint32_t& value);
    bool SetCapability(TW_CAPABILITY& record);
    bool SetCapability(uint16_t capability, uint16_t value, bool isSigned);

    /// Asks the source for news, which may take as long as a scan, and acts on them; false when there are none.
    bool ProcessMessage();
    void TranslateMessage(const TW_EVENT& event);
    bool GetImageInfo(TW_IMAGEINFO& info);
    /// These two return whether more images are pending.
    bool GetImage(TW_IMAGEINFO& info);
    bool EndTransfer();
    void CancelTransfer();

    bool CallTwainProc(TW_IDENTITY* origin, TW_IDENTITY* destination, TwainGroup group, TwainData kind,
                       TwainMessage message, void* data);
    TwainResult GetRC() const { return m_result; }
    TW_STATUS GetStatus() const { return m_status; }
    bool IsValidDriver() const { return m_entry != nullptr; }
    bool DSMOpen() const { return m_managerOpen; }
    bool SourceSelected() const { return m_sourceSelected; }
    bool DSOpen() const { return m_sourceOpen; }
    bool SourceEnabled() const { return m_sourceEnabled; }
    bool ModalUI() const { return m_modalUI; }

protected:
    /// Fills `m_application`.
    virtual void GetIdentity();
    virtual Transfer ShouldTransfer(TW_IMAGEINFO& /*info*/) { return transferImage; }
    virtual bool CanClose() { return true; }
    virtual void ReceiveImage(const TwainImage& image, TW_IMAGEINFO& info) = 0;
    void TransferImage();

    TW_IDENTITY m_application, m_source;
    int m_imageCount = -1;

private:
    bool CallManager(TwainData kind, TwainMessage message, void* data);
    bool CallSource(TwainData kind, TwainMessage message, void* data, TwainGroup group = TwainGroup::Control);

    TwainEntry m_entry = nullptr;
    CWnd* m_parent = nullptr;
    TW_STATUS m_status;
    TwainResult m_result = TwainResult::Success;
    bool m_managerOpen = false, m_sourceSelected = false, m_sourceOpen = false, m_sourceEnabled = false,
         m_modalUI = true;
};
