/*
 * Plays the TWAIN source manager on top of SANE. CallSourceManager finds the session of the
 * calling program, and CSession::Call passes the request on by its kind of data. A program opens a
 * source, sets its capabilities and enables it; the next event scans the first page. It then
 * fetches the image and ends the transfer, which scans the following page if one is wanted. Every
 * handler checks m_step, or the image held, before doing work that depends on this order.
 */
#include "bitmapzor/modules/sane/SaneDevice.h"
#include "zortools/foundation/records/CustomData.h"
#include "zortools/foundation/user/UserInterface.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <memory>
#include <utility>

// Answers the requests of `CTwain` with the devices that SANE knows.

namespace {

using enum TwainMessage;
using enum TwainCondition;

// Everything without a TWAIN counterpart here, a cancelled scan included, is reported as a device
// error.
TwainCondition ToCondition(SANE_Status status) {
    switch (status) {
    case SANE_STATUS_GOOD: return Success;
    case SANE_STATUS_NO_DOCS: return NoPaper;
    case SANE_STATUS_JAMMED: return PaperJam;
    default: return DeviceError;
    }
}

/// The one that the environment names, as for every program that scans, comes first.
std::vector<TW_IDENTITY> ListSources() {
    std::vector<TW_IDENTITY> sources;
    const SANE_Device** devices = nullptr;
    // SANE_FALSE asks for devices on the network as well as local ones. A failure leaves the list
    // empty, which OnIdentity reports as NoSource.
    if (sane_get_devices(&devices, SANE_FALSE) != SANE_STATUS_GOOD) return sources;
    for (; *devices; devices++) {
        TW_IDENTITY& source = sources.emplace_back();
        source.manufacturer = FromUtf8((*devices)->vendor);
        source.productFamily = FromUtf8((*devices)->model);
        // The name by which SANE opens the device; OnIdentity passes it back to Open, so it must
        // stay unaltered.
        source.productName = FromUtf8((*devices)->name);
    }
    // The other devices keep their order, and a name that is not in the list changes nothing.
    if (const char* preferred = std::getenv("SANE_DEFAULT_DEVICE"))
        std::ranges::stable_partition(sources,
                                      [&](const TW_IDENTITY& s) { return ToUtf8(s.productName) == preferred; });
    return sources;
}

/// What one program has opened.
class CSession {
public:
    explicit CSession(CWnd* parent) : m_parent(parent) {}

    TwainResult Call(TwainData kind, TwainMessage message, void* data);

private:
    // Capabilities can be set in open. Enabling leads to enabled, the first scan to pageReady, and
    // the last page, a reset or an error to finished. Disabling returns to open.
    enum class Step { open, enabled, pageReady, finished };

    // Keeps the condition for a later Status request, as the result itself says no more than that
    // the call failed.
    TwainResult Answer(TwainCondition condition) {
        m_condition = condition;
        return condition == Success ? TwainResult::Success : TwainResult::Failure;
    }
    TwainResult OnIdentity(TwainMessage message, TW_IDENTITY& source);
    TwainResult LetUserSelect(const std::vector<TW_IDENTITY>& sources, TW_IDENTITY& source);
    TwainResult OnCapability(TwainMessage message, TW_CAPABILITY& record);
    TwainResult OnUserInterface(TwainMessage message);
    TwainResult OnEvent(TW_EVENT& event);
    TwainResult OnPendingTransfers(TwainMessage message, TW_PENDINGXFERS& pending);
    TwainCondition ScanPage();
    void Finish();

    CWnd* m_parent;
    TwainCondition m_condition = Success;
    std::unique_ptr<CSaneDevice> m_device;
    Step m_step = Step::open;
    // A wanted count of -1 means as many pages as there are. m_scanned counts the attempts since
    // the source was enabled.
    int m_wanted = -1, m_scanned = 0;
    // Noted when the source is enabled, so that the end of each transfer need not ask the device.
    bool m_feeding = false;
    TwainImage m_image;
    TW_IMAGEINFO m_info;
};

TwainResult CSession::Call(TwainData kind, TwainMessage message, void* data) {
    if (!data) return Answer(BadValue);
    // Answered before the check for a device, so that a program can learn why opening one failed.
    // The condition is left as it was.
    if (kind == TwainData::Status) {
        static_cast<TW_STATUS*>(data)->condition = m_condition;
        return TwainResult::Success;
    }
    if (kind == TwainData::Identity) return OnIdentity(message, *static_cast<TW_IDENTITY*>(data));
    if (!m_device) return Answer(OutOfSequence);
    switch (kind) {
    case TwainData::Capability: return OnCapability(message, *static_cast<TW_CAPABILITY*>(data));
    case TwainData::UserInterface: return OnUserInterface(message);
    case TwainData::Event: return OnEvent(*static_cast<TW_EVENT*>(data));
    case TwainData::PendingTransfers: return OnPendingTransfers(message, *static_cast<TW_PENDINGXFERS*>(data));
    case TwainData::ImageInfo:
        if (m_step != Step::pageReady) return Answer(OutOfSequence);
        *static_cast<TW_IMAGEINFO*>(data) = m_info;
        return Answer(Success);
    case TwainData::NativeTransfer:
        if (m_image.empty()) return Answer(OutOfSequence);
        *static_cast<TwainImage*>(data) = std::exchange(m_image, {});
        return TwainResult::TransferDone;
    default: return Answer(BadRequest);
    }
}

TwainResult CSession::OnIdentity(TwainMessage message, TW_IDENTITY& source) {
    if (message == CloseSource) {
        // Destroying the device closes its handle. Closing without an open source succeeds too.
        m_device.reset();
        return Answer(Success);
    }
    if (message == OpenSource) {
        if (m_device) return Answer(OutOfSequence);
        // Held locally until it has opened, so that a failure leaves the session without a device.
        auto device = std::make_unique<CSaneDevice>();
        if (device->Open(source.productName) != SANE_STATUS_GOOD) return Answer(NoSource);
        m_device = std::move(device);
        m_step = Step::open;
        // A count set for an earlier source must not carry over to this one.
        m_wanted = -1;
        return Answer(Success);
    }
    if (message != GetDefault && message != UserSelect) return Answer(BadRequest);
    const std::vector<TW_IDENTITY> sources = ListSources();
    if (sources.empty()) return Answer(NoSource);
    if (message == UserSelect) return LetUserSelect(sources, source);
    source = sources.front();
    return Answer(Success);
}

TwainResult CSession::LetUserSelect(const std::vector<TW_IDENTITY>& sources, TW_IDENTITY& source) {
    CStringArray names;
    uint32_t choice = 0;
    for (const TW_IDENTITY& offered : sources) {
        // Preselects the source that the caller already has; if it is not listed, the first one
        // stays selected.
        if (offered.productName == source.productName) choice = uint32_t(names.size());
        names.Add(offered.manufacturer + L" " + offered.productFamily + L" (" + offered.productName + L")");
    }
    CCustomData options;
    options.SetStringArray(SourceDialog::kNames, names);
    options.SetUInt(SourceDialog::kChoice, choice);
    // Cancelling is no error, so the condition is set to Success before the dialog can return.
    Answer(Success);
    if (!GetUserInterface().ShowOptionsDialog(SourceDialog::kId, options, m_parent)) return TwainResult::Cancel;
    options.GetUInt(SourceDialog::kChoice, choice);
    // The index comes back from the dialog and is checked before it is used.
    if (choice >= sources.size()) return Answer(NoSource);
    source = sources[choice];
    return TwainResult::Success;
}

TwainResult CSession::OnCapability(TwainMessage message, TW_CAPABILITY& record) {
    const bool isCount = record.capability == TWAIN_TRANSFER_COUNT;
    if (!isCount && record.capability != TWAIN_FEEDER_ENABLED) return Answer(BadCapability);
    if (message == Get) {
        // Lets the reader take the item as signed, so that a count of -1 is not read as
        // 4294967295.
        record.isSigned = isCount;
        record.item = isCount ? uint32_t(m_wanted) : m_device->IsFeederEnabled();
        return Answer(Success);
    }
    if (message != Set) return Answer(BadRequest);
    if (m_step != Step::open) return Answer(OutOfSequence);
    if (!isCount) return Answer(m_device->EnableFeeder(record.item != 0) ? Success : BadValue);

    const auto count = int32_t(record.item);
    if (count == 0 || count < -1) return Answer(BadValue);
    // With the feeder off, 5 becomes 1 and CheckStatus tells the program that its value was
    // changed; -1 is kept. The feeder must therefore be switched on before a larger count is set.
    m_wanted = count > 1 && !m_device->IsFeederEnabled() ? 1 : count; // the glass holds one page
    Answer(Success);
    return m_wanted == count ? TwainResult::Success : TwainResult::CheckStatus;
}

/// A SANE device has no window of its own: it scans with the settings of its configuration.
TwainResult CSession::OnUserInterface(TwainMessage message) {
    if (message != EnableSource && message != DisableSource) return Answer(BadRequest);
    // Enabling needs the step open, and disabling needs any other step.
    if ((message == EnableSource) != (m_step == Step::open)) return Answer(OutOfSequence);
    // Has to run before the step changes, since Finish looks at it to decide whether the device
    // must be stopped.
    if (message == DisableSource) Finish();
    m_step = message == EnableSource ? Step::enabled : Step::open;
    m_feeding = m_device->IsFeederEnabled();
    m_scanned = 0;
    return Answer(Success);
}

// The first event after enabling scans a page and returns when that is done. If it fails, ScanPage
// has moved to finished, so the program gets a CloseRequest together with the failure. Later
// events repeat the message that fits the step.
TwainResult CSession::OnEvent(TW_EVENT& event) {
    if (m_step == Step::open) return TwainResult::NotSourceEvent;
    const TwainCondition condition = m_step == Step::enabled ? ScanPage() : Success;
    event.message = m_step == Step::pageReady ? TransferReady : CloseRequest;
    return Answer(condition);
}

TwainResult CSession::OnPendingTransfers(TwainMessage message, TW_PENDINGXFERS& pending) {
    if (message != EndTransfer && message != Reset) return Answer(BadRequest);
    if (m_step != Step::pageReady) return Answer(OutOfSequence);
    pending.count = 0;
    // With 2 pages wanted, the end of the first transfer scans again and the end of the second
    // finishes. A wanted count of -1 never matches, so the feeder runs until it is empty.
    if (message == Reset || !m_feeding || m_scanned == m_wanted) {
        Finish();
        return Answer(Success);
    }
    const TwainCondition condition = ScanPage(); // only trying tells whether the feeder holds another page
    // Says that more pages follow without giving their number.
    if (condition == Success) pending.count = -1;
    // An empty feeder is the normal end of a run: ScanPage has already finished it, and the
    // pending count stays 0.
    return Answer(condition == NoPaper ? Success : condition);
}

TwainCondition CSession::ScanPage() {
    const TwainCondition condition = ToCondition(m_device->Scan(m_image, m_info));
    m_step = Step::pageReady;
    m_scanned++;
    // Scan leaves the device started when it fails, so it has to be stopped here.
    if (condition != Success) Finish();
    return condition;
}

// Stops the device once per run: disabling a source that has already finished does not cancel
// again. Dropping the image makes a late transfer request out of sequence.
void CSession::Finish() {
    if (m_step != Step::finished) m_device->Stop();
    m_image = {};
    m_step = Step::finished;
}

}

extern "C" TwainResult CallSourceManager(TW_IDENTITY* origin, TW_IDENTITY*, TwainGroup, TwainData kind,
                                         TwainMessage message, void* data) {
    static std::map<uint32_t, CSession> sessions; // by the id of the program
    static uint32_t lastId = 0;
    if (!origin) return TwainResult::Failure;
    if (kind == TwainData::Parent && message == OpenManager) {
        // SANE is started for the first session and shut down after the last, so the programs
        // share it.
        if (sessions.empty() && sane_init(nullptr, nullptr) != SANE_STATUS_GOOD) return TwainResult::Failure;
        // Ids begin at 1, so an identity whose id is still 0 finds no session.
        origin->id = ++lastId;
        sessions.try_emplace(origin->id, static_cast<CWnd*>(data));
        return TwainResult::Success;
    }
    const auto session = sessions.find(origin->id);
    if (session == sessions.end()) return TwainResult::Failure;
    if (kind != TwainData::Parent || message != CloseManager) return session->second.Call(kind, message, data);
    // Erasing the session closes its device, which has to happen before sane_exit.
    sessions.erase(session);
    if (sessions.empty()) sane_exit();
    return TwainResult::Success;
}
