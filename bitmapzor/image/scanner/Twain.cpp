/*
 * Talks to an image source through one entry function, found at run time, and hands the pictures
 * to a derived class. Requests go through CallTwainProc, which keeps the result and, when that is
 * not Success, the status. Flags record how far the session has come and guard opening, enabling
 * and closing. After Acquire, ProcessMessage polls the source; an event that announces images
 * starts TransferImage, which fetches them one by one within that same call.
 */
#include "bitmapzor/image/scanner/Twain.h"

#include "bitmapzor/image/io/ImageModule.h"

CTwain::CTwain(CWnd* parent) {
    // During construction the virtual GetIdentity is the one of this class. An override takes
    // effect only if InitTwain is called on the finished object.
    if (parent) InitTwain(parent);
}

bool CTwain::InitTwain(CWnd* parent) {
    if (IsValidDriver()) return true;
    m_application = {};
    if (!parent) return false;
    m_parent = parent;
    m_entry = reinterpret_cast<TwainEntry>(FindInImageModule(L"sane-scanners", "CallSourceManager"));
    if (!m_entry) return false;
    // The identity is the origin of the requests that follow, so it must be filled before the
    // manager is opened.
    GetIdentity();
    m_managerOpen = CallManager(TwainData::Parent, TwainMessage::OpenManager, m_parent);
    return true;
}

void CTwain::GetIdentity() {
    m_application = TW_IDENTITY();
    m_application.version = {.major = 3, .minor = 5, .language = 13, .country = 1, .info = L"3.5"};
    m_application.protocolMajor = 1;
    m_application.protocolMinor = 8;
    m_application.supportedGroups = uint32_t(TwainGroup::Control) | uint32_t(TwainGroup::Image);
    m_application.manufacturer = L"Ombrevax";
    m_application.productFamily = L"Generic";
    m_application.productName = L"Ridav Evor";
}

void CTwain::ReleaseTwain() {
    // Closing still needs m_entry to send its requests. Once that is null, InitTwain can load the
    // manager again.
    CloseDSM();
    m_entry = nullptr;
}

void CTwain::CloseDSM() {
    if (!m_managerOpen) return;
    CloseDS();
    CallManager(TwainData::Parent, TwainMessage::CloseManager, m_parent);
    m_managerOpen = false;
}

bool CTwain::CallTwainProc(TW_IDENTITY* origin, TW_IDENTITY* destination, TwainGroup group, TwainData kind,
                           TwainMessage message, void* data) {
    m_result = m_entry ? m_entry(origin, destination, group, kind, message, data) : TwainResult::Failure;
    // The result of the status query is dropped, so m_result still tells how the request itself
    // ended. TransferDone and NotSourceEvent also pass here and return false: a caller that
    // expects them must read m_result.
    if (m_entry && m_result != TwainResult::Success)
        m_entry(origin, destination, TwainGroup::Control, TwainData::Status, TwainMessage::Get, &m_status);
    return m_result == TwainResult::Success;
}

bool CTwain::CallManager(TwainData kind, TwainMessage message, void* data) {
    return CallTwainProc(&m_application, nullptr, TwainGroup::Control, kind, message, data);
}

bool CTwain::CallSource(TwainData kind, TwainMessage message, void* data, TwainGroup group) {
    return CallTwainProc(&m_application, &m_source, group, kind, message, data);
}

bool CTwain::SelectDefaultSource() {
    // A failure also clears an earlier selection.
    return m_sourceSelected = CallManager(TwainData::Identity, TwainMessage::GetDefault, &m_source);
}

bool CTwain::SelectSource() {
    if (!m_sourceSelected) SelectDefaultSource();
    if (CallManager(TwainData::Identity, TwainMessage::UserSelect, &m_source)) m_sourceSelected = true;
    return m_sourceSelected;
}

bool CTwain::OpenSource(TW_IDENTITY* source, bool open) {
    if (source) {
        m_source = *source;
        m_sourceSelected = true;
    }
    if (!m_managerOpen) return m_sourceOpen;
    if (!m_sourceSelected) SelectDefaultSource();
    if (!open) return m_sourceOpen;
    CloseDS();
    return m_sourceOpen = CallManager(TwainData::Identity, TwainMessage::OpenSource, &m_source);
}

void CTwain::CloseDS() {
    if (!m_sourceOpen) return;
    // The answer is ignored: the source is closed and both flags are cleared even if it refuses to
    // be disabled. The selection stays, so OpenSource can open it again.
    DisableSource();
    CallManager(TwainData::Identity, TwainMessage::CloseSource, &m_source);
    m_sourceOpen = m_sourceEnabled = false;
}

bool CTwain::EnableSource(bool showUI) {
    if (!m_sourceOpen || m_sourceEnabled) return false;
    TW_USERINTERFACE request{.showUI = showUI, .parent = m_parent};
    m_sourceEnabled = CallSource(TwainData::UserInterface, TwainMessage::EnableSource, &request);
    // The interface counts as modal unless the source was enabled and answered otherwise.
    m_modalUI = !m_sourceEnabled || request.modalUI;
    return m_sourceEnabled;
}

bool CTwain::DisableSource() {
    TW_USERINTERFACE request;
    if (!m_sourceEnabled || !CallSource(TwainData::UserInterface, TwainMessage::DisableSource, &request)) return false;
    m_sourceEnabled = false;
    return true;
}

bool CTwain::Acquire(int count, bool open) {
    // The operators fix the order: the count needs an open source, and is agreed before that
    // source is enabled. Without open, this succeeds only if a source is open already.
    return (m_sourceOpen || OpenSource(nullptr, open)) && SetImageCount(int16_t(count)) && EnableSource(true);
}

bool CTwain::SetImageCount(int16_t count) {
    // Asked for 5 images, a source may answer CheckStatus and offer 1; that 1 is then set and kept
    // in m_imageCount. m_result must be tested before GetCapability, which overwrites it.
    if (!SetCapability(TWAIN_TRANSFER_COUNT, uint16_t(count), true)) {
        uint32_t offered; // by a source that can't give that many
        if (m_result != TwainResult::CheckStatus || !GetCapability(TWAIN_TRANSFER_COUNT, offered) ||
            !SetCapability(TWAIN_TRANSFER_COUNT, uint16_t(offered), false))
            return false;
        count = int16_t(offered);
    }
    m_imageCount = count;
    return true;
}

bool CTwain::GetCapability(TW_CAPABILITY& record, uint16_t capability) {
    record = {capability};
    return m_sourceOpen && CallSource(TwainData::Capability, TwainMessage::Get, &record);
}

bool CTwain::GetCapability(uint16_t capability, uint32_t& value) {
    TW_CAPABILITY record;
    if (!GetCapability(record, capability)) return false;
    value = record.item;
    return true;
}

bool CTwain::SetCapability(TW_CAPABILITY& record) {
    return m_sourceOpen && CallSource(TwainData::Capability, TwainMessage::Set, &record);
}

bool CTwain::SetCapability(uint16_t capability, uint16_t value, bool isSigned) {
    // A count of −1 arrives as 65535. Signed, it widens to 0xFFFFFFFF; unsigned, it would stay
    // 65535.
    TW_CAPABILITY record{capability, isSigned, isSigned ? uint32_t(int16_t(value)) : value};
    return SetCapability(record);
}

bool CTwain::ProcessMessage() {
    if (!m_sourceEnabled) return false;
    TW_EVENT event;
    // The event starts with the message None, so nothing is done if the source leaves it
    // untouched.
    CallSource(TwainData::Event, TwainMessage::ProcessEvent, &event);
    if (m_result == TwainResult::NotSourceEvent) return false;
    TranslateMessage(event);
    return true;
}

void CTwain::TranslateMessage(const TW_EVENT& event) {
    if (event.message == TwainMessage::TransferReady) TransferImage();
    if (event.message == TwainMessage::CloseRequest && CanClose()) CloseDS();
}

void CTwain::TransferImage() {
    TW_IMAGEINFO info;
    // With three images wanted, EndTransfer sees counts of 2, 1 and 0, and the last ends the loop.
    // A skipped image is ended without being fetched; a wish other than these two drops all that
    // are pending.
    for (bool pending = true; pending && GetImageInfo(info);) {
        const Transfer wish = ShouldTransfer(info);
        if (wish != transferImage && wish != skipImage) return CancelTransfer();
        pending = wish == transferImage ? GetImage(info) : EndTransfer();
    }
}

bool CTwain::GetImageInfo(TW_IMAGEINFO& info) {
    return m_sourceEnabled && CallSource(TwainData::ImageInfo, TwainMessage::Get, &info, TwainGroup::Image);
}

bool CTwain::GetImage(TW_IMAGEINFO& info) {
    TwainImage image;
    CallSource(TwainData::NativeTransfer, TwainMessage::Get, &image, TwainGroup::Image);
    if (m_result == TwainResult::Failure) {
        CancelTransfer();
        return false;
    }
    // Other results, such as Cancel, deliver no image, yet the transfer must still be ended before
    // the next one can begin.
    if (m_result == TwainResult::TransferDone) ReceiveImage(image, info);
    return EndTransfer();
}

bool CTwain::EndTransfer() {
    TW_PENDINGXFERS pending;
    // A count of −1 also means that more images follow.
    return CallSource(TwainData::PendingTransfers, TwainMessage::EndTransfer, &pending) && pending.count != 0;
}

void CTwain::CancelTransfer() {
    TW_PENDINGXFERS pending;
    CallSource(TwainData::PendingTransfers, TwainMessage::Reset, &pending);
}
