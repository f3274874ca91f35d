#pragma once

#include "platform/core/Text.h"
#include "platform/core/Wnd.h"

#include <cstdint>
#include <vector>

// What a program and the manager of image sources say to one another, after the model of TWAIN: every request is a
// triplet of a group, a kind of data and a message, with a record of that kind.

enum class TwainGroup : uint32_t { Control = 1, Image = 2 };

enum class TwainData : uint16_t {
    Capability,       ///< `TW_CAPABILITY`
    Event,            ///< `TW_EVENT`
    Identity,         ///< `TW_IDENTITY`
    Parent,           ///< `CWnd`
    PendingTransfers, ///< `TW_PENDINGXFERS`
    Status,           ///< `TW_STATUS`
    UserInterface,    ///< `TW_USERINTERFACE`
    ImageInfo,        ///< `TW_IMAGEINFO`
    NativeTransfer,   ///< `TwainImage`
};

enum class TwainMessage : uint16_t {
    None = 0,
    Get,
    GetDefault,
    Set,
    Reset,
    OpenManager,
    CloseManager,
    UserSelect,
    OpenSource,
    CloseSource,
    EnableSource,
    DisableSource,
    ProcessEvent,
    EndTransfer,
    // From the source:
    TransferReady = 0x101,
    CloseRequest = 0x102,
};

enum class TwainResult : uint16_t {
    Success = 0,
    Failure = 1,
    CheckStatus = 2,
    Cancel = 3,
    NotSourceEvent = 5,
    TransferDone = 6
};

/// Why the last request failed.
enum class TwainCondition : uint16_t {
    Success,
    NoSource,
    OutOfSequence,
    BadRequest,
    BadCapability,
    BadValue,
    NoPaper,
    PaperJam,
    DeviceError
};

enum TwainCapability : uint16_t {
    TWAIN_TRANSFER_COUNT = 1,      ///< how many images are wanted; −1: all that the source has
    TWAIN_FEEDER_ENABLED = 0x1002, ///< pages come from the document feeder
};

struct TW_IDENTITY {
    uint32_t id = 0; ///< given by the manager
    struct {
        uint16_t major = 0, minor = 0, language = 0, country = 0;
        CString info;
    } version;
    uint16_t protocolMajor = 0, protocolMinor = 0;
    uint32_t supportedGroups = 0;
    CString manufacturer, productFamily;
    CString productName; ///< tells one source from another
};

struct TW_STATUS {
    TwainCondition condition = TwainCondition::Success;
};

/// A capability with its one value.
struct TW_CAPABILITY {
    uint16_t capability = 0;
    bool isSigned = false;
    uint32_t item = 0;
};

struct TW_USERINTERFACE {
    bool showUI = false;
    bool modalUI = false; ///< the source's answer
    CWnd* parent = nullptr;
};

struct TW_EVENT {
    TwainMessage message = TwainMessage::None;
};

struct TW_PENDINGXFERS {
    int count = 0; ///< −1: some, but nobody knows how many
};

struct TW_IMAGEINFO {
    float xResolution = 0, yResolution = 0; ///< dots per inch
    int width = 0, height = 0;
    int samplesPerPixel = 0, bitsPerPixel = 0;
};

/// A packed DIB: header, colour table and rows.
using TwainImage = std::vector<std::byte>;

using TwainEntry = TwainResult (*)(TW_IDENTITY* origin, TW_IDENTITY* destination, TwainGroup group, TwainData kind,
                                   TwainMessage message, void* data);

/// The options dialog in which the manager has a source chosen: one of the texts `kNames`, by its index `kChoice`.
namespace SourceDialog {
constexpr unsigned kId = 7147;
constexpr uint32_t kNames = 1, kChoice = 2;
}
