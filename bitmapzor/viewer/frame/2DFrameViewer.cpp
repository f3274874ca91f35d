/*
 * Holds the open image, chooses the layer on view and makes the picture that the view draws. When
 * loading, replacing or emptying changes the image, control ends in ShowLayer, which settles the
 * layer index, drops the preview and has InvalidateNTBitmap build a new picture. The image is
 * owned here, while a preview bitmap is shared and merely covers the layer. Loading and emptying
 * close playback before they touch the image, and loading may first ask the user to save.
 */
#include "bitmapzor/viewer/frame/2DFrameViewer.h"

#include "bitmapzor/commands/bars/CommandMenu.h"
#include "bitmapzor/dialogs/display/NTBitmap.h"
#include "bitmapzor/dialogs/files/LayerFileList.h"
#include "bitmapzor/image/io/2DIo.h"
#include "bitmapzor/image/layers/LayerBitmap.h"
#include "bitmapzor/viewer/Texts.h"
#include "bitmapzor/viewer/commands/ViewerCommand.h"
#include "bitmapzor/viewer/editing/ImageUndo.h"
#include "bitmapzor/viewer/frame/2DView.h"
#include "platform/core/Settings.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/user/MessageBox.h"

namespace {

constexpr wchar_t kSettingsEntry[] = L"settings";
constexpr unsigned kStoredSettings = 0xFFFF;

}

C2DFrameViewer::C2DFrameViewer(QWidget* parent) : CDocumentFrameWnd(parent), m_ownCommands(CreateViewerCommands()) {
    m_fullScreenCommand = ViewerCommand::kFullScreen;
    m_fastDrawTimer.setSingleShot(true);
    m_fastDrawTimer.callOnTimeout(this, [this] {
        if (GetView()) GetView()->viewport()->update();
    });
    // Single shot, so each further frame has to be scheduled anew, which lets every frame have its
    // own duration.
    m_animationTimer.setSingleShot(true);
    m_animationTimer.setTimerType(Qt::PreciseTimer);
    m_animationTimer.callOnTimeout(this, &C2DFrameViewer::ShowNextFrame);
}

// Virtual calls made from here still reach this class's overrides, and its members still exist; in
// the base class's destructor neither would be so.
C2DFrameViewer::~C2DFrameViewer() { DestroyWindow(); }

bool C2DFrameViewer::OnCreate() {
    if (!GetViewer()) SetViewer(new C2DView);
    return CDocumentFrameWnd::OnCreate();
}

void C2DFrameViewer::AddCommands() {
    for (const auto& command : m_ownCommands) GetCommands().AddCommand(command.get());
    InitCommands("BITM"_4cc);
    GetMenu()->DeleteEmptyPopup(); // those that only plug-ins fill
}

CDocumentFileList* C2DFrameViewer::CreateDocumentList() { return new CLayerFileList; }

void C2DFrameViewer::OnFirstDisplay() {
    if (IsSettingsFlagSet(SETTINGS_AUTO_FIT))
        AutoZoom(IsSettingsFlagSet(SETTINGS_FIT_ENLARGES));
    else if (IsSettingsFlagSet(SETTINGS_ZOOM_LOCKED))
        RestoreZoom();
    CZorCommand* tool = GetLastCommand();
    // A remembered tool other than the move tool is kept. Otherwise the move tool is taken if its
    // freshly updated state says it is enabled, and the zoom tool if not.
    if (CZorCommand* move = FindCommand(ViewerCommand::kMove); !tool || tool == move) {
        GetCommands().UpdateState(move);
        tool = GetCommands().IsEnabled(move) ? move : FindCommand(ViewerCommand::kZoom);
    }
    RunCommand(tool);
    CDocumentFrameWnd::OnFirstDisplay();
}

void C2DFrameViewer::OnDestroy() {
    SetCreationFlag(FRAME_DESTROYED, true);
    CloseVideo(true);
    CDocumentFrameWnd::OnDestroy(); // ends the commands, which may need the image
    m_image.reset();
    m_preview = {};
}

unsigned C2DFrameViewer::GetDefaultSettings() {
    return unsigned(GetProfileInt(kSection, kSettingsEntry, SETTINGS_AUTO_FIT | SETTINGS_LARGE_BUTTONS)) &
           kStoredSettings;
}

void C2DFrameViewer::ModifyDefaultSettings(unsigned settings) {
    WriteProfileInt(kSection, kSettingsEntry, int(settings & kStoredSettings));
}

void C2DFrameViewer::ModifyDefaultSettings(Settings2DFrame bits, bool on) {
    ModifyDefaultSettings(on ? GetDefaultSettings() | bits : GetDefaultSettings() & ~bits);
}

void C2DFrameViewer::SetSettingsFlag(unsigned bits, bool on) {
    m_settings = on ? m_settings | bits : m_settings & ~bits;
    // Saved only when every bit in the call is among the low 16: 0x400 is, 0x20000 is not. The
    // whole of this viewer's low bits is written then, not just the changed one.
    if (!(bits & ~kStoredSettings)) ModifyDefaultSettings(m_settings);
    if (bits & (SETTINGS_AUTO_FIT | SETTINGS_ZOOM_LOCKED)) RedrawZoomFactor();
}

Bitmap* C2DFrameViewer::GetCurrentLayerBitmap() const { return m_image ? m_image->GetLayer(m_layer) : nullptr; }

unsigned C2DFrameViewer::GetCurrentFrame() const { return m_image ? m_image->GetFileCurrentFrame() : 0; }

unsigned C2DFrameViewer::GetCurrentFrameNbr() const { return m_image ? m_image->GetFileFrameNbr() : 0; }

int C2DFrameViewer::GetLayers(CUIntArray& layers, ActiveLayerMode mode) const {
    layers.clear();
    for (unsigned layer = 0; m_image && layer < m_image->size(); ++layer)
        if (mode == LAYERS_ALL || layer == m_layer) layers.push_back(layer);
    return layers.GetSize();
}

void C2DFrameViewer::SetCurrentBitmap(CLayerBitmap* image, unsigned layer) {
    if (!image) return;
    if (m_image && image != m_image.get()) image->TakeFileOf(*m_image); // or Save would take one page for the file
    ReplaceImage(image, layer == kUnchanged ? m_layer : layer);
    if (GetFileBar()) GetFileBar()->InvalidateFile(GetCurrentFilePath(), image);
}

void C2DFrameViewer::ReplaceImage(CLayerBitmap* image, unsigned layer) {
    // Resetting a unique_ptr to the pointer it already holds would delete the image and leave the
    // pointer dangling. InvalidateCurrentBitmap passes the current image, so this case does occur.
    if (image != m_image.get()) m_image.reset(image);
    ShowLayer(layer);
}

void C2DFrameViewer::ShowLayer(unsigned layer) {
    // An index past the end falls back to layer 0: with layer 2 shown and only two layers left, 2
    // < 2 fails. Without an image the index is kUnchanged.
    m_layer = !m_image ? kUnchanged : layer < m_image->size() ? layer : 0;
    // Has to go before the picture is rebuilt, because InvalidateNTBitmap prefers a preview to the
    // layer.
    m_preview = {};
    InvalidateNTBitmap();
    OnCurrentLayerChanged(m_image.get(), m_layer);
}

void C2DFrameViewer::InvalidateNTBitmap() {
    // The picture made below comes from pixels held here, so a ready-made one no longer stands in
    // the view.
    SetSettingsFlag(SETTINGS_READY_PREVIEW, false);
    if (!GetView()) return;
    const Bitmap* layer = m_preview ? m_preview.Get() : GetCurrentLayerBitmap();
    const bool withAlpha = IsSettingsFlagSet(SETTINGS_SHOW_ALPHA);
    const auto shown = layer && m_image && withAlpha ? m_image->GetSeen(*layer) : CRef<const Bitmap>::Share(layer);
    GetView()->SetBitmap(shown ? new NTBitmap(shown.Get(), withAlpha) : nullptr, true);
}

bool C2DFrameViewer::LoadCurrentBitmap(CString path, unsigned layer, unsigned frame) {
    if (path.IsEmpty()) {
        CloseVideo(true);
        ReplaceImage(nullptr, kUnchanged);
        return false;
    }
    // Both tests are lambdas because their answers can change on the way: after the question about
    // saving, and after another file has been read.
    const auto isShown = [&] { return m_image && fileIsSameFile(path, GetCurrentFilePath()); };
    const auto wantsOtherFrame = [&] { return frame != kUnchanged && frame != GetCurrentFrame(); };
    if (isShown() && layer == m_layer && !wantsOtherFrame()) return true;
    // Going to another layer keeps the image and its changes; going to another frame of the same
    // file replaces the pixels, so unsaved changes would be lost.
    const bool leavesFrame = isShown() && wantsOtherFrame(), dropsChanges = leavesFrame && GetModifiedFlag();
    if ((m_isAnimating || leavesFrame) && AskForSave(true, true) != COMMAND_DONE) return false;

    const bool same = isShown(); // saving may have brought up another file
    // The reader is taken out before CloseVideo and put back after it, so that a move within one
    // animation can go on using it. For another file it is dropped.
    auto reader = same && wantsOtherFrame() ? std::move(m_frameReader) : nullptr;
    CloseVideo();
    m_frameReader = std::move(reader);
    // Recorded while the old frame and layer are still current; its redo counterpart is made after
    // the move. Opening another file records no step.
    auto undo = same && GetCommands().CanStoreUndoRedo() ? C2DFrameUndo::CreateUndoFrame(this) : nullptr;
    if (!same) {
        const auto pause = PauseThumbnails();
        const CFileNameSpec file = GetFileList()->GetFilePath(FindFile({path, 0}));
        const unsigned flags = IsFlagSet(FRAME_READ_SILENTLY) ? CLayerFileList::kReadQuietly : 0;
        CLayerBitmap* image = GetFileList()->GetFileBitmap(file, -1, -1, flags, this);
        // The old image is still in place here, so a file that cannot be read costs nothing but
        // its playback.
        if (!image) return false;
        m_image.reset(image);
        SetCurrentFilePath(file);
    }
    // A frame that cannot be reached ends the call only within the same file. A newly read file is
    // already in m_image and must still be shown, with the frame it has.
    if (wantsOtherFrame() && !GoToFrame(frame) && same) return false;

    ShowLayer(layer);
    // The current tool may not be a bitmap command, or there may be none; the cast then gives null
    // and nobody is told.
    if (auto* command = dynamic_cast<CBitmapCommand*>(GetCommands().GetCurrentTool()))
        command->OnSetCurrentLayer(m_image.get(), m_layer);
    if (!same || dropsChanges) DocumentChanged(); // the steps so far are those of pixels that are gone
    if (undo) GetCommands().AddUndoRedo(std::move(undo), C2DFrameUndo::CreateRedoFrame(this));
    if (!same && IsSettingsFlagSet(SETTINGS_AUTO_FIT | SETTINGS_FIT_IN_FORCE))
        AutoZoom(IsSettingsFlagSet(SETTINGS_FIT_ENLARGES));
    return true;
}

bool C2DFrameViewer::OnSetEmptyFile() {
    CloseVideo(true);
    ReplaceImage(new CLayerBitmap, 0);
    return true;
}

void C2DFrameViewer::OnSetCurrentFilePath(const CFileNameSpec& file) {
    if (m_image) m_image->SetFilename(file);
}

void C2DFrameViewer::OnDropFiles(CStringArray& files) {
    unsigned flags = OPENFILE_ADD | OPENFILE_MAKE_CURRENT;
    // The exchange hands OPENFILE_MAKE_CURRENT to the first accepted file alone. If a text file is
    // dropped ahead of two images, the first image becomes current and the second is just added.
    for (const CString& file : files)
        if (fileGetKindOf(file) & kFileKinds) OpenFile({file, 0}, std::exchange(flags, OPENFILE_ADD));
}

CommandResult C2DFrameViewer::AskForSave(bool saveAs, bool withoutCancel) {
    if (!SaveEnabled() || !GetModifiedFlag()) return COMMAND_DONE;
    const int answer = CMessageBox(ViewerText::kAskSave, (withoutCancel ? MB_YESNO : MB_YESNOCANCEL) | MB_ICONQUESTION);
    if (answer == IDCANCEL) return COMMAND_CANCELLED;
    if (answer == IDYES) {
        const uint32_t command = saveAs ? ViewerCommand::kSaveAs : ViewerCommand::kSave;
        // A save that the user cancels counts as failed, so a caller that goes on only after
        // COMMAND_DONE stops here.
        return GetCommands().StackCommand(command) == COMMAND_DONE ? COMMAND_DONE : COMMAND_FAILED;
    }
    InvalidateFile(GetCurrentFilePath(), true);
    // After a No the changes count as given up, and a second call returns at once without asking.
    SetModifiedFlag(false);
    return COMMAND_DONE;
}

void C2DFrameViewer::SetPreviewBitmap(const Bitmap* image) {
    // Bitmaps are compared by address, so a command shows new pixels by passing another Bitmap
    // object.
    if (image == m_preview.Get()) return;
    m_preview = CRef<const Bitmap>::Share(image);
    InvalidateNTBitmap();
}

void C2DFrameViewer::SetPreviewNTBitmap(NTBitmap* picture, bool owned) {
    if (!picture) return InvalidateNTBitmap();
    SetSettingsFlag(SETTINGS_READY_PREVIEW, true);
    GetView()->SetBitmap(picture, owned);
}

bool C2DFrameViewer::CanShowAlphaChannel() const {
    const Bitmap* layer = GetCurrentLayerBitmap();
    return !IsSettingsFlagSet(SETTINGS_READY_PREVIEW) && layer && m_image->GetTransparencyOf(*layer);
}

bool C2DFrameViewer::IsAlphaChannelShown() const {
    const NTBitmap* picture = GetView() ? GetView()->GetBitmap() : nullptr;
    // A ready picture with alpha counts whatever the setting says; a layer's picture needs the
    // setting, and no playback.
    return picture && picture->HasAlpha() &&
           (IsSettingsFlagSet(SETTINGS_READY_PREVIEW) || (!IsPlayingVideo() && IsSettingsFlagSet(SETTINGS_SHOW_ALPHA)));
}

void C2DFrameViewer::ShowAlphaChannel(bool on) {
    if (!CanShowAlphaChannel() || on == IsSettingsFlagSet(SETTINGS_SHOW_ALPHA)) return;
    SetSettingsFlag(SETTINGS_SHOW_ALPHA, on);
    InvalidateNTBitmap();
}
