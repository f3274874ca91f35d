#pragma once

#include "bitmapzor/commands/core/ZorCommand.h"
#include "platform/core/Array.h"
#include "zortools/foundation/containers/InstanciatedObject.h"

class Bitmap;
class C2DFrameViewer;
class C2DView;
class CLayerBitmap;

/// Which layers a command works on.
enum ActiveLayerMode { LAYERS_CURRENT = 0, LAYERS_ALL = 1, LAYERS_SELECTED = 2 };

/// Nothing to work on, or a failure.
inline constexpr auto COMMAND_FAILED = COMMAND_NOT_IMPLEMENTED;
/// Neither a viewer nor an input image.
inline constexpr auto COMMAND_NO_INPUT = CommandResult(8);
/// A preview is to be tried again.
inline constexpr auto COMMAND_NOT_FINISHED = CommandResult(12);
/// The command cannot tell how far it is.
inline constexpr unsigned STATE_INDETERMINATE = 0x40000;

/// A command that works on an image: the one of its input record, or else the viewer's. A subclass overrides the
/// `OnApplyCommand` and `OnOpenDialog` that take an image.
class CBitmapCommand : public CZorCommand {
public:
    /// The key of the image's pointer in the input and output records.
    static constexpr uint32_t kImageKey = "IOBM"_4cc;

    CBitmapCommand();

    CommandResult OnInitCommand(CCommandFrameWnd* frame) override;
    CommandResult OnApplyCommand() override;
    bool OnOpenDialog() override;

    /// Changes `input` in place, or leaves it alone and hands a new image over in `output`.
    virtual CommandResult OnApplyCommand(CLayerBitmap* /*input*/, CLayerBitmap*& /*output*/) { return COMMAND_FAILED; }
    virtual bool OnOpenDialog(CLayerBitmap* /*input*/) { return false; }
    /// The viewer shows another image or layer.
    virtual void OnSetCurrentLayer(CLayerBitmap* image, unsigned layer);

    /// Shows in the viewer what the values of the open dialogs would make of its layer, or ends that.
    CommandResult Preview(bool remove);
    /// Replaces `layer` by what these parameters make of it, if that succeeds. Nothing is recorded or kept.
    CommandResult ComputePreview(CRef<Bitmap>& layer, const CCustomData& parameters);
    bool IsPreviewing() const { return m_isPreviewing; }
    void SetPreviewMode(bool on) { m_isPreviewing = on; }

    /// Null outside a viewer.
    C2DFrameViewer* Get2DFrameWnd() const { return m_viewer; }
    /// Replaces `layers` by the numbers of the layers to work on, and returns how many they are.
    int GetLayers(CLayerBitmap* image, CUIntArray& layers, ActiveLayerMode mode) const;

protected:
    C2DView* GetView() const;
    // For the progress window
    void ComputeBitmap(int layer, Bitmap* layerImage);
    void SetIndeterminateProgress(bool on);

private:
    CLayerBitmap* GetInputImage() const { return static_cast<CLayerBitmap*>(m_inputData.GetPtr(kImageKey)); }
    CommandResult ApplyWithProgress(CLayerBitmap* input, CLayerBitmap*& output);

    C2DFrameViewer* m_viewer = nullptr;
    bool m_isPreviewing = false;
};

/// Runs a command on an image, without dialog or undo step. Returns `image` itself when the command works in place,
/// else a new image of the caller's; null, after a message, on failure.
CLayerBitmap* ApplyBitmapCommand(CCommandMgr* manager, uint32_t commandId, const CLayerBitmap* image,
                                 const CCustomData& parameters);
/// Lets the user edit `parameters` in the command's dialog, and applies nothing. True when the dialog was shown.
bool ShowBitmapCommandDialog(CCommandMgr* manager, uint32_t commandId, CCustomData& parameters);
