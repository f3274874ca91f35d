/*
 * Connects dialog ids with the code that runs the dialogs, so that readers and writers can ask for
 * one by id. The dialogs of writers get their frames from a pointer in the options, and report
 * whether the user ended with OK.
 */
#include "bitmapzor/dialogs/files/ImageFileDialogs.h"

#include "bitmapzor/dialogs/files/AnimGifDlg.h"
#include "bitmapzor/dialogs/files/AviDlg.h"
#include "bitmapzor/dialogs/files/ImageOptionsDialogs.h"
#include "bitmapzor/dialogs/files/PageRenderer.h"
#include "bitmapzor/image/io/ImageOptions.h"
#include "bitmapzor/image/scanner/TwainProtocol.h"
#include "zortools/ui/ZorToolsUi.h"

namespace {

/// Null when there are none.
CFrameBitmap* GetFrames(const CCustomData& options) {
    // The pointer is stored without its type, so it must have been put there as a CFrameBitmap.
    auto* frames = static_cast<CFrameBitmap*>(options.GetPtr(OPTION_FRAMES));
    return frames && !frames->IsEmpty() ? frames : nullptr;
}

template <class Dialog> bool RunOnFrames(CCustomData& options, CWnd* parent) {
    return Dialog(GetFrames(options), &options, parent).DoModal() == IDOK;
}

}

void RegisterImageFileDialogs() {
    RegisterOptionsDialog(DIALOG_COMPRESSION, RunOnFrames<CCompressOptions>);
    RegisterOptionsDialog(DIALOG_JPEG, RunOnFrames<CJPEGOptions>);
    RegisterOptionsDialog(DIALOG_GIF, RunOnFrames<CGIFOptions>);
    RegisterOptionsDialog(DIALOG_AVI, RunOnFrames<CAviDlg>);
    RegisterOptionsDialog(DIALOG_ANIMATED_GIF, [](CCustomData& options, CWnd* parent) {
        CFrameBitmap* frames = GetFrames(options);
        // This dialog takes its frames by reference, so without frames it does not open and the
        // answer is false.
        return frames && CAnimGifDlg(*frames, &options, parent).DoModal() == IDOK;
    });
    RegisterOptionsDialog<CAviCompressorDlg>(DIALOG_AVI_COMPRESSOR);
    RegisterOptionsDialog<ZPicLoadOptions>(DIALOG_ZPIC);
    RegisterOptionsDialog<CSelectSourceDlg>(SourceDialog::kId);
    SetPageRenderer(RenderPage);
}
